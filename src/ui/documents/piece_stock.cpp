#include "ui/documents/piece_stock.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "services/stock/articles_composes_service.h"
#include "services/stock/effet_stock.h"
#include "services/stock/reprises.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/widgets.h"
#include "ui/stock/choix_lot.h"
#include "utils/langues.h"

#include <algorithm>

using ecriture_documents::LigneComplete;
using lots_service::PartDeLot;
using Lignes = std::vector<LigneDocument>;

namespace {

constexpr double INFIME = 1e-9;

class ReglementStock {
public:
    ReglementStock(wxWindow* fenetre, DatabaseWorker& db, PrixDocument& prix, const ContextePiece& piece,
                   const LigneDocument& ligne, const Lignes& lignes)
        : fenetre_(fenetre),
          db_(db),
          prix_(prix),
          piece_(piece),
          ligne_(ligne),
          lignes_(lignes),
          sort_(lots_service::document_sort_du_stock(db, piece.type_document, piece.suit_le_stock)) {}

    std::optional<LigneComplete> regler() {
        namespace composes = articles_composes_service;
        if (lots_service::quantite_etonnante(ligne_.quantite) &&
            !demander(lots_service::question_quantite(ligne_.quantite), "Quantité inhabituelle"))
            return {};
        if (ligne_.article_code.empty()) return LigneComplete{{ligne_}};
        if (composes::est_compose(db_, ligne_.article_code)) {
            if (composes::effet_stock(db_, piece_.type_document, piece_.suit_le_stock) != composes::Effet::SORTIE)
                return LigneComplete{{ligne_}};
            return regler_compose();
        }
        if (!sort_) return avec_lot_recu();
        if (!accepter_manque()) return {};
        Lignes remplacees;
        std::ranges::copy_if(lignes_, std::back_inserter(remplacees),
                             [this](const LigneDocument& l) { return l.id && l.id == ligne_.id; });
        if (!lots_service::gere_lots(db_, ligne_.article_code)) return LigneComplete{{ligne_}};
        DemandeLot demande = demande_lot();
        for (const LigneDocument& l : remplacees) {
            if (l.article_code != ligne_.article_code || l.depot_code != ligne_.depot_code) continue;
            if (l.lot_numero.empty())
                demande.rendue_sans_lot += l.quantite_base();
            else
                demande.rendues.push_back({l.lot_numero, l.date_expiration, l.quantite_base()});
        }
        const auto choisi = choisir_lot_sorti(fenetre_, db_, demande);
        if (!choisi) return {};
        LigneDocument ligne = ligne_;
        ligne.lot_numero = choisi->numero;
        ligne.date_expiration = choisi->peremption;
        if (choisi->numero.empty()) return LigneComplete{{ligne}};
        // What it had taken from other lots goes back.
        std::erase_if(remplacees, [&](const LigneDocument& l) { return l.lot_numero != choisi->numero; });
        auto parts = sur_lots(ligne, remplacees);
        return parts.empty() ? std::nullopt : std::optional(LigneComplete{std::move(parts)});
    }

private:
    bool dire(const std::string& message, const char* titre) {
        ui::messageBox(message, titre, wxOK | wxICON_WARNING, fenetre_);
        return false;
    }
    bool demander(const std::string& message, const char* titre, long defaut = wxNO_DEFAULT | wxICON_WARNING) {
        return ui::messageBox(message, titre, wxYES_NO | defaut, fenetre_) == wxYES;
    }

    DemandeLot demande_lot() const {
        return {.article_code = ligne_.article_code,
                .depot_code = ligne_.depot_code,
                .quantite = ligne_.quantite_base(),
                .actuel = {ligne_.lot_numero, ligne_.date_expiration}};
    }

    std::optional<LigneComplete> avec_lot_recu() {
        if (!effet_stock::du_type(db_, piece_.type_document, piece_.suit_le_stock).entre()) return LigneComplete{{ligne_}};
        if (!accepter_reprise()) return {};
        if (!lots_service::gere_lots(db_, ligne_.article_code)) return LigneComplete{{ligne_}};
        const auto choisi = saisir_lot_recu(fenetre_, db_, demande_lot());
        if (!choisi) return {};
        LigneDocument ligne = ligne_;
        ligne.lot_numero = choisi->numero;
        ligne.date_expiration = choisi->peremption;
        return LigneComplete{{ligne}};
    }

    /// Of what the line that it replaces had brought in, some may be sold.
    bool accepter_reprise() {
        Besoins repris;
        std::string piece;
        for (const LigneDocument& l : lignes_)
            if (l.id && l.id == ligne_.id) repris.ajouter(l.article_code, l.quantite_base()), piece = l.document_numero;
        repris.ajouter(ligne_.article_code, -ligne_.quantite_base());
        const std::string alerte = reprises::alerte(db_, piece, repris);
        return alerte.empty() || demander(alerte + "\n\n" + tr("Enregistrer quand même la ligne ?"), "Avertissement de stock");
    }

    bool accepter_manque() {
        const auto manque = document_saisie_service::controler_stock_saisie(db_, ligne_, lignes_);
        if (!manque) return true;
        const std::string detail =
            tr("Stock disponible : {dispo}\nDéjà saisi sur ce document : {autres}\nQuantité demandée : {qte}",
               {{"dispo", affichage::quantite(manque->disponible)},
                {"autres", affichage::quantite(manque->autres)},
                {"qte", affichage::quantite(ligne_.quantite_base())}});
        if (manque->refuse)
            return dire(tr("Stock insuffisant pour l'article « {code} ».",
                           {{"code", ligne_.designation.empty() ? ligne_.article_code : ligne_.designation}}) +
                            "\n\n" + detail + "\n\n" + tr("Le stock négatif n'est pas autorisé pour cet article."),
                        "Stock insuffisant");
        return demander(tr("Le stock de l'article « {code} » {etat}.", {{"code", ligne_.article_code}, {"etat", manque->etat}}) +
                            "\n\n" + detail + "\n" +
                            tr("Stock après cette pièce : {apres}", {{"apres", affichage::quantite(manque->apres)}}) + "\n\n" +
                            tr("Enregistrer quand même la ligne ? Le stock deviendra négatif."),
                        "Avertissement de stock");
    }

    std::optional<LigneComplete> regler_compose() {
        const std::string& code = ligne_.article_code;
        const Lignes composants = document_saisie_service::composants(db_, ligne_);
        if (composants.empty()) {
            dire(tr("« {code} » est un article composé sans aucun composant obligatoire.\n\nLa ligne est enregistrée SANS "
                    "mouvement "
                    "de stock. Complétez sa composition (fiche article, onglet ⑧ Composition).",
                    {{"code", code}}),
                 "Article composé");
            return LigneComplete{{ligne_}};
        }
        Lignes anciens;
        if (ligne_.id)
            std::ranges::copy_if(lignes_, std::back_inserter(anciens),
                                 [this](const LigneDocument& l) { return l.ligne_parent_id == ligne_.id; });
        LigneComplete confirmee{{ligne_}};
        if (!sort_) {
            confirmee.composants = composants;
            return confirmee;
        }
        const auto controle = document_saisie_service::controler_composants(db_, composants, anciens);
        const std::string debut = tr("Article composé « {code} » :", {{"code", code}}) + "\n\n";
        if (!controle.refus.empty()) return dire(debut + controle.refus, "Stock insuffisant"), std::nullopt;
        if (!controle.alerte.empty() &&
            !demander(debut + controle.alerte + "\n\n" + tr("Enregistrer quand même la ligne ?"), "Avertissement de stock"))
            return {};
        for (const LigneDocument& composant : composants) {
            const Lignes parts = sur_lots(composant, anciens);
            if (parts.empty()) return {};
            confirmee.composants.insert(confirmee.composants.end(), parts.begin(), parts.end());
        }
        return confirmee;
    }

    /// The line over the lots that serve it; empty when they don't, or when the user declines. What `remplacees` took
    /// already stays on its lots.
    Lignes sur_lots(const LigneDocument& ligne, const Lignes& remplacees) {
        if (ligne.quantite <= 0 || !lots_service::gere_lots(db_, ligne.article_code)) return {ligne};
        double besoin = ligne.quantite_base();
        std::vector<PartDeLot> parts;
        const auto prendre = [&](const std::string& lot, const std::string& peremption, double quantite) {
            const auto connue = std::ranges::find(parts, lot, &PartDeLot::lot_numero);
            if (connue != parts.end())
                connue->quantite += quantite;
            else
                parts.push_back({lot, peremption, quantite});
            besoin -= quantite;
        };
        for (const LigneDocument& l : remplacees)
            if (besoin > INFIME && l.article_code == ligne.article_code && l.depot_code == ligne.depot_code)
                prendre(l.lot_numero, l.date_expiration, std::min(besoin, l.quantite_base()));
        if (besoin > INFIME) {
            const auto [autres, reste] = lots_service::repartir_fefo(db_, ligne.article_code, besoin, ligne.depot_code,
                                                                     parts.empty() ? ligne.lot_numero : parts.front().lot_numero);
            if (reste > INFIME) {
                dire(lots_service::message_lots_insuffisants(ligne.article_code, ligne.quantite_base(), reste),
                     "Stock des lots insuffisant");
                return {};
            }
            for (const PartDeLot& part : autres) prendre(part.lot_numero, part.date_peremption, part.quantite);
        }
        if (parts.size() > 1 && !accepter_repartition(ligne, parts)) return {};
        return document_saisie_service::lignes_sur_lots(prix_, ligne, parts);
    }

    bool accepter_repartition(const LigneDocument& ligne, const std::vector<PartDeLot>& parts) {
        std::string detail;
        for (const PartDeLot& part : parts)
            detail +=
                "  • " + (part.lot_numero.empty() ? tr("Sans lot") : part.lot_numero) + " — " +
                affichage::quantite(part.quantite) +
                (part.date_peremption.empty() ? ""
                                              : " " + tr("(péremption {date})", {{"date", fmt_date(part.date_peremption)}})) +
                "\n";
        return demander(
            tr("La quantité demandée ({quantite}) dépasse le stock d'un seul lot.\n\nElle sera répartie sur {n} lignes, en "
               "épuisant d'abord le lot dont la péremption est la plus proche :\n\n{detail}\nConfirmer cette répartition ?",
               {{"quantite", affichage::quantite(ligne.quantite_base())}, {"n", parts.size()}, {"detail", detail}}),
            "Répartition sur plusieurs lots", wxICON_INFORMATION);
    }

    wxWindow* fenetre_;
    DatabaseWorker& db_;
    PrixDocument& prix_;
    const ContextePiece& piece_;
    const LigneDocument& ligne_;
    const Lignes& lignes_;
    const bool sort_;
};

}  // namespace

std::optional<LigneComplete> regler_le_stock(wxWindow* fenetre, DatabaseWorker& db, PrixDocument& prix,
                                             const ContextePiece& piece, const LigneDocument& ligne,
                                             const std::vector<LigneDocument>& lignes) {
    return ReglementStock(fenetre, db, prix, piece, ligne, lignes).regler();
}
