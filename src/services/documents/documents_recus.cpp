#include "services/documents/documents_recus.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "services/documents/document_saisie_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/lignes_recues.h"
#include "services/documents/numerotation.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/saisie.h"
#include "services/documents/types_documents.h"
#include "services/droits/rbac.h"
#include "services/stock/articles_composes_service.h"
#include "services/stock/effet_stock.h"
#include "services/stock/reprises.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace documents_recus {

using namespace regles_documents;
using articles_composes_service::Effet;

namespace {

constexpr double INFIME = 1e-9;

[[noreturn]] void refuser(RefusDocument::Genre genre, const std::string& message, const std::string& champ = {},
                          const std::string& raison = {}) {
    throw RefusDocument(genre, message, champ.empty() ? RefusDocument::Champs() : RefusDocument::Champs{{champ, raison}});
}

bool est_ordinaire(const Row& ligne) {
    return ligne.est_vide("ligne_parent_id") && !ligne.vrai("niveau_section") && !ligne.vrai("fin_section");
}

class Enregistrement {
public:
    Enregistrement(DatabaseWorker& db, const Recu& recu, const Row& entete)
        : db_(db),
          recu_(recu),
          entete_(entete),
          nouveau_(entete.empty()),
          type_(entete.empty() ? recu.type_document : entete.texte("type_document")),
          reglages_(db.table("types_documents").where("code", "=", type_).first().value_or(Row())),
          sens_(types_documents::est_vente(type_) ? Sens::VENTE : Sens::ACHAT),
          suivi_(entete.empty() ? std::nullopt : effet_stock::piece_suit_le_stock(db, entete.texte("numero"))),
          sort_(lots_service::document_sort_du_stock(db, type_, suivi_)),
          entre_(effet_stock::du_type(db, type_, suivi_).entre()),
          effet_(articles_composes_service::effet_stock(db, type_, suivi_)) {}

    Enregistre faire(const std::function<bool()>& tient) {
        choisir_tiers();
        choisir_depot();
        lire_champs();
        const bool vente = sens_ == Sens::VENTE;
        PrixDocument prix(db_, sens_, {vente ? tiers_.texte("code") : "", vente && tiers_.vrai("est_exonere")}, jour());
        fixer_pied(prix);
        planifier(prix);
        controler_stock();

        // Numbers are reserved outside the block, once nothing is left to refuse.
        const std::string numero = nouveau_ ? numerotation::suivant(db_, type_) : entete_.texte("numero");
        const std::string reglement = recu_.valider ? documents_service::reserver_reglement(db_, type_) : "";
        auto document = db_.bloc([&] {
            ecrire_entete(numero);
            // A station that was cut off for long may have lost the document, and its lines may have changed.
            if (!tient()) refuser(RefusDocument::PIECE_VERROUILLEE, tr("La pièce a été reprise par un autre poste."));
            if (!intacte_) ecrire_lignes(prix);
            if (recu_.valider) documents_service::valider_dans_le_bloc(db_, numero, reglement);
            return documents_service::lire(db_, numero, false);  // here: once it is saved, nothing may fail any more
        });
        action("Pièce %s %s%s", {numero, nouveau_ ? "créée" : "modifiée", recu_.valider ? " et validée" : ""});
        return {std::move(document), std::move(avertissements_)};
    }

private:
    /// A line to write, and the stored one that it changes.
    struct Ecriture {
        enum Action { AJOUTER, REMPLACER, MODIFIER } action;
        LigneDocument ligne;
        Row stockee;
    };

    // The header -----------------------------------------------------------------------------------------------

    void choisir_tiers() {
        const std::string table = sens_ == Sens::VENTE ? "clients" : "fournisseurs";
        const std::string code = saisie::texte(recu_.entete["tiers_code"]);
        if (!nouveau_) {
            tiers_ = db_.table(table).where("id", "=", entete_["tiers_id"]).first().value_or(Row());
            exiger_inchange("tiers_code", code, tiers_.texte("code"));
            return;
        }
        if (code.empty())
            refuser(RefusDocument::SAISIE, sens_ == Sens::VENTE ? tr("Choisissez le client.") : tr("Choisissez le fournisseur."),
                    "tiers_code", "requis");
        const auto tiers = db_.table(table).where("code", "=", code).first();
        if (!tiers || !tiers->vrai("est_actif"))
            refuser(RefusDocument::INTROUVABLE,
                    sens_ == Sens::VENTE ? tr("Client {code} introuvable ou inactif.", {{"code", code}})
                                         : tr("Fournisseur {code} introuvable ou inactif.", {{"code", code}}),
                    "tiers_code", code);
        tiers_ = *tiers;
    }

    void choisir_depot() {
        const std::string code = saisie::texte(recu_.entete["depot_code"]);
        if (!nouveau_) {
            depot_ = entete_.texte("depot_code");
            exiger_inchange("depot_code", code, depot_);
            return;
        }
        if (code.empty()) {
            const auto depots = filtrer_depots(
                db_, db_.table("depots").where("est_actif", "=", 1).order_by("est_par_defaut DESC, libelle").get(), "VENTE");
            if (!depots.empty()) depot_ = depots.front().texte("code");
            if (depots.empty() && effet_ != Effet::AUCUN)  // goods would leave from nowhere
                refuser(RefusDocument::DROIT_REFUSE, tr("Vous n'avez accès à aucun dépôt de vente."));
            return;
        }
        if (!db_.table("depots").where("code", "=", code).exists())
            refuser(RefusDocument::INTROUVABLE, tr("Dépôt {depot} introuvable.", {{"depot", code}}), "depot_code", code);
        if (!peut_utiliser_depot(db_, code, "VENTE"))
            refuser(RefusDocument::DROIT_REFUSE, tr("Dépôt {depot} non autorisé.", {{"depot", code}}));
        depot_ = code;
    }

    static void exiger_inchange(const std::string& champ, const std::string& envoye, const std::string& stocke) {
        if (!envoye.empty() && envoye != stocke)
            refuser(RefusDocument::SAISIE, tr("{champ} ne se change plus sur une pièce enregistrée.", {{"champ", champ}}), champ,
                    "non modifiable");
    }

    void lire_champs() {
        for (const char* champ : {"date_document", "date_echeance"})
            if (recu_.entete.contient(champ)) changes_.mettre(champ, saisie::date(recu_.entete[champ], champ));
        for (const char* champ : {"reference_externe", "objet"})
            if (recu_.entete.contient(champ)) changes_.mettre(champ, saisie::texte(recu_.entete[champ]));
        if (recu_.entete.contient("notes_internes"))
            changes_.mettre("notes_internes", saisie::texte(recu_.entete["notes_internes"], 4000));
        if (changes_.est_vide("date_document")) {  // a document always has one
            changes_.retirer("date_document");
            if (nouveau_) changes_.mettre("date_document", db_.maintenant_serveur().substr(0, 10));
        }
        if (reglages_.vrai("accept_payment") && (nouveau_ || recu_.entete.contient("mode_paiement_code")))
            changes_.mettre("mode_paiement_code", mode_paiement());
    }

    std::string mode_paiement() {
        const std::string code = saisie::texte(recu_.entete["mode_paiement_code"]);
        if (code.empty())
            return societe_model::mode_paiement(db_, {.type = nom_sens(sens_),
                                                      .tiers_type = sens_ == Sens::VENTE ? "CLIENT" : "FOURNISSEUR",
                                                      .tiers_id = tiers_.entier("id")});
        if (!db_.table("modes_paiement").where("code", "=", code).where("est_actif", "=", 1).exists())
            refuser(RefusDocument::SAISIE, tr("Mode de paiement {code} inconnu.", {{"code", code}}), "mode_paiement_code", code);
        return code;
    }

    std::string jour() const {
        return (changes_.contient("date_document") ? changes_ : entete_).texte("date_document").substr(0, 10);
    }

    /// The footer discount, and whether anything is left to compute.
    void fixer_pied(PrixDocument& prix) {
        const bool envoye = recu_.entete.contient("taux_remise_global");
        const double stocke = entete_.reel("taux_remise_global");
        intacte_ = !nouveau_ && !recu_.lignes;
        // A discount that stays as it was agreed is not judged again, unless lines take their share of it anew.
        if (sens_ == Sens::ACHAT || (intacte_ && !envoye)) return;
        const double demande = envoye ? std::clamp(saisie::reel(recu_.entete["taux_remise_global"]), 0.0, 100.0) : stocke;
        pied_ = std::min(demande, prix.plafond_pied());
        if (demande > *pied_ + INFIME)
            avertissements_.push_back(tr("Remise de pied ramenée à {plafond} % pour ce client.", {{"plafond", *pied_}}));
        prix.definir_pied(*pied_);
        intacte_ = intacte_ && std::abs(*pied_ - stocke) <= INFIME;
    }

    void ecrire_entete(const std::string& numero) {
        if (pied_) changes_.mettre("taux_remise_global", *pied_);
        if (nouveau_) {
            entete_ =
                ecriture_documents::creer_entete(db_, type_,
                                                 Row(changes_).completer({{"statut", reglages_.texte("statut_defaut", "SAISI")},
                                                                          {"tiers_id", tiers_["id"]},
                                                                          {"tiers_nom", nom_du_tiers()},
                                                                          {"depot_code", depot_}}),
                                                 numero);
        } else {
            ecriture_documents::modifier_entete(db_, entete_.entier("id"), changes_);
        }
    }
    Value nom_du_tiers() const { return tiers_[tiers_.est_vide("raison_sociale") ? "code" : "raison_sociale"]; }

    // The lines ------------------------------------------------------------------------------------------------

    void planifier(PrixDocument& prix) {
        if (intacte_) return;
        if (!nouveau_)
            stockees_ =
                db_.table("lignes_documents").where("document_numero", "=", entete_["numero"]).order_by("numero_ligne, id").get();
        std::vector<Row> recues;
        if (recu_.lignes)
            recues = *recu_.lignes;
        else
            for (const Row& ligne : stockees_)
                if (est_ordinaire(ligne)) recues.push_back({{"id", ligne["id"]}});
        if (recues.empty() && nouveau_) refuser(RefusDocument::SAISIE, tr("La pièce n'a aucune ligne."), "lignes", "requis");

        std::set<std::int64_t> vues;
        for (std::size_t rang = 0; rang < recues.size(); ++rang) {
            const Row stockee = trouver(recues[rang]["id"], rang);
            if (!stockee.empty() && !vues.insert(stockee.entier("id")).second)
                refuser(RefusDocument::SAISIE, tr("Une ligne est envoyée deux fois."));
            LigneDocument ligne =
                lignes_recues::planifier(db_, prix, rang, recues[rang], stockee, avertissements_, recu_.prix_promis);
            if (effet_ == Effet::ENTREE && articles_composes_service::est_compose(db_, ligne.article_code))
                refuser(RefusDocument::REFUS_METIER, articles_composes_service::message_refus_entree(ligne.article_code));
            const auto choix = stockee.empty() ? Ecriture::AJOUTER : choisir_action(ligne, stockee);
            if (choix == Ecriture::MODIFIER || !stockee.est_vide("depot_code"))
                ligne.depot_code = stockee.texte("depot_code");
            else if (!ligne.article_code.empty())
                ligne.depot_code = depot_;
            plan_.push_back({choix, std::move(ligne), stockee});
        }
        for (const Row& ligne : stockees_) {
            const std::int64_t id = ligne.entier("id");
            if (!est_ordinaire(ligne) || vues.contains(id)) continue;
            retirees_.push_back(id);
            if (const std::string comptee = reprises::annonce_ligne(db_, entete_.texte("numero"), id); !comptee.empty())
                avertissements_.push_back(ligne.texte("designation") + " — " + comptee);
        }
    }

    Row trouver(const Value& id, std::size_t rang) const {
        if (id.est_vide()) return {};
        for (const Row& ligne : stockees_)
            if (est_ordinaire(ligne) && ligne.texte("id") == id.texte()) return ligne;
        refuser(RefusDocument::SAISIE, tr("Ligne {id} inconnue sur cette pièce.", {{"id", id}}),
                "lignes[" + std::to_string(rang) + "].id", "inconnue");
    }

    /// Lots and components are chosen again when what they serve changes.
    Ecriture::Action choisir_action(const LigneDocument& ligne, const Row& stockee) const {
        if (entre_ && ligne.article_code == stockee.texte("article_code")) return Ecriture::MODIFIER;
        const bool autre = ligne.article_code != stockee.texte("article_code") ||
                           ligne.lot_numero != stockee.texte("lot_numero") ||
                           std::abs(ligne.coefficient_stock - coefficient_stocke(stockee)) > INFIME;
        const bool autre_quantite = std::abs(ligne.quantite - stockee.reel("quantite_commandee")) > INFIME;
        return autre || (autre_quantite && (sort_par_lots(ligne) || se_deploie(ligne))) ? Ecriture::REMPLACER
                                                                                        : Ecriture::MODIFIER;
    }
    bool sort_par_lots(const LigneDocument& ligne) const {
        return sort_ && !ligne.article_code.empty() && lots_service::gere_lots(db_, ligne.article_code);
    }
    bool se_deploie(const LigneDocument& ligne) const {
        return effet_ == Effet::SORTIE && !ligne.article_code.empty() &&
               articles_composes_service::est_compose(db_, ligne.article_code);
    }

    // The stock ------------------------------------------------------------------------------------------------

    void controler_stock() {
        if ((!sort_ && !entre_) || intacte_) return;
        const Besoins besoins = sorties();
        if (entre_) {  // what it brought in, less what it still does
            Besoins repris;
            for (const auto& [article, quantite] : besoins) repris.ajouter(article, -quantite);
            const auto alerte = recu_.confirmer_stock ? "" : reprises::alerte(db_, entete_.texte("numero"), repris);
            if (!alerte.empty()) refuser(RefusDocument::ALERTE_STOCK, alerte);
            return;
        }
        exiger_couverts(besoins);
        if (recu_.confirmer_stock) return;
        if (const auto alerte = lots_service::alerte_stock_insuffisant(db_, besoins); !alerte.empty())
            refuser(RefusDocument::ALERTE_STOCK, alerte);
    }
    /// Others may have sold since. Until the end of the block nobody else moves these articles.
    void retenir_stock() {
        if (sort_)
            exiger_couverts(sorties());
        else if (effet_ != Effet::AUCUN)
            lots_service::retenir(db_, sorties().articles());
    }
    void exiger_couverts(const Besoins& besoins) {
        if (const auto refus = lots_service::controle_vente_negative(db_, besoins); !refus.empty())
            refuser(RefusDocument::REFUS_METIER, refus);
    }

    /// What the lines ask for, beyond what the document has already taken out.
    Besoins sorties() const {
        Besoins besoins;
        for (const Ecriture& e : plan_) {
            const std::int64_t id = e.action == Ecriture::MODIFIER ? e.ligne.id : 0;
            const auto est_son_composant = [&](const Row& l) { return id && l.entier("ligne_parent_id") == id; };
            if (std::ranges::any_of(stockees_, est_son_composant)) {
                for (const Row& l : stockees_)
                    if (est_son_composant(l))
                        besoins.ajouter(l.texte("article_code"), l.reel("quantite_commandee") * coefficient_stocke(l));
            } else if (se_deploie(e.ligne)) {
                for (const auto& c :
                     articles_composes_service::lignes_composants(db_, e.ligne.article_code, e.ligne.quantite_base()))
                    besoins.ajouter(c.code, c.quantite);
            } else {
                besoins.ajouter(e.ligne.article_code, e.ligne.quantite_base());
            }
        }
        for (const Row& l : stockees_)
            if (!l.est_vide("depot_code"))
                besoins.ajouter(l.texte("article_code"), -l.reel("quantite_livree") * coefficient_stocke(l));
        return besoins;
    }

    // Writing --------------------------------------------------------------------------------------------------

    void ecrire_lignes(PrixDocument& prix) {
        const Besoins besoins = sorties();
        retenir_stock();
        const reprises::Apports apports(db_, entete_.texte("numero"));
        for (const std::int64_t id : retirees_) ecriture_documents::supprimer_ligne(db_, entete_, id);
        for (const Ecriture& e : plan_)
            if (e.action == Ecriture::REMPLACER) ecriture_documents::supprimer_ligne(db_, entete_, e.ligne.id);

        int fin = stockees_.empty() ? 0 : static_cast<int>(stockees_.back().entier("numero_ligne"));
        std::vector<LigneDocument> nouvelles;
        for (Ecriture& e : plan_) {
            e.ligne.numero_ligne = e.action == Ecriture::AJOUTER ? ++fin : static_cast<int>(e.stockee.entier("numero_ligne"));
            if (e.action == Ecriture::MODIFIER) {
                ecriture_documents::ecrire_ligne(db_, entete_, e.ligne);
            } else {
                e.ligne.id = 0;
                // What takes from lots sees what the lines before it took.
                if (se_deploie(e.ligne) || (sort_par_lots(e.ligne) &&
                                            std::ranges::count(nouvelles, e.ligne.article_code, &LigneDocument::article_code))) {
                    ecriture_documents::ajouter_lignes(db_, entete_, nouvelles);
                    nouvelles.clear();
                }
                auto complete = completer(prix, e.ligne);
                if (articles_composes_service::est_compose(db_, e.ligne.article_code))
                    ecriture_documents::ecrire_complete(db_, entete_, complete, e.ligne.numero_ligne);
                else
                    for (LigneDocument& part : complete.parts) {
                        part.numero_ligne = e.ligne.numero_ligne;
                        nouvelles.push_back(std::move(part));
                    }
            }
        }
        ecriture_documents::ajouter_lignes(db_, entete_, nouvelles);
        if (sort_) ecriture_documents::exiger_depots(db_, entete_, besoins);
        apports.conclure();
        renumeroter();
        ecriture_documents::recalculer_totaux(db_, entete_, pied_);
    }

    /// The line over its lots, or with its components over theirs.
    ecriture_documents::LigneComplete completer(PrixDocument& prix, const LigneDocument& ligne) {
        if (!se_deploie(ligne)) return {en_lots(prix, ligne)};
        ecriture_documents::LigneComplete complete{{ligne}};
        for (const LigneDocument& composant : document_saisie_service::composants(db_, ligne))
            std::ranges::move(en_lots(prix, composant), std::back_inserter(complete.composants));
        if (complete.composants.empty())
            avertissements_.push_back(
                tr("« {code} » est un article composé sans composant obligatoire : la ligne est enregistrée "
                   "sans mouvement de stock.",
                   {{"code", ligne.article_code}}));
        return complete;
    }

    std::vector<LigneDocument> en_lots(PrixDocument& prix, const LigneDocument& ligne) {
        if (!sort_par_lots(ligne)) return {ligne};
        const double quantite = ligne.quantite_base();
        const auto [lots, reste] =
            lots_service::repartir_fefo(db_, ligne.article_code, quantite, ligne.depot_code, ligne.lot_numero);
        if (reste > 0)
            refuser(RefusDocument::REFUS_METIER, lots_service::message_lots_insuffisants(ligne.article_code, quantite, reste));
        return document_saisie_service::lignes_sur_lots(prix, ligne, lots);
    }

    /// Components follow the line of their article.
    void renumeroter() {
        const auto lignes = ecriture_documents::lignes_stockees(db_, entete_["numero"]);
        std::vector<Row> ordre;
        for (const Row& ligne : lignes) {
            if (!ligne.est_vide("ligne_parent_id")) continue;
            ordre.push_back(ligne);
            std::ranges::copy_if(lignes, std::back_inserter(ordre),
                                 [&](const Row& l) { return l.entier("ligne_parent_id") == ligne.entier("id"); });
        }
        ecriture_documents::numeroter(db_, ordre);
    }

    DatabaseWorker& db_;
    const Recu& recu_;
    Row entete_;  // empty until a new document is written
    const bool nouveau_;
    const std::string type_;
    const Row reglages_;  // of the type
    const Sens sens_;
    const std::optional<bool> suivi_;
    const bool sort_;    // goods leave the stock
    const bool entre_;   // or come in
    const Effet effet_;  // on composed articles, orders included

    Row tiers_, changes_;
    std::string depot_;
    std::optional<double> pied_;  // of a sale
    bool intacte_ = false;        // the lines stay as they are
    std::vector<Row> stockees_;
    std::vector<Ecriture> plan_;
    std::vector<std::int64_t> retirees_;
    std::vector<std::string> avertissements_;
};

}  // namespace

Enregistre enregistrer(DatabaseWorker& db, const Recu& recu) {
    Params articles;
    if (recu.lignes)
        for (const Row& ligne : *recu.lignes) articles.push_back(ligne["article_code"]);
    const LecturesGroupees lectures(db, articles);
    if (recu.numero.empty()) {
        exiger_type(db, recu.type_document);
        exiger_visible(db, recu.type_document);
        exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
        return Enregistrement(db, recu, {}).faire([] { return true; });
    }
    const Row lue = lire_piece(db, recu.numero);
    exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), lue);
    exiger_non_figee(db, lue);
    const auto verrou = verrouiller(db, lue, recu.session_id);
    return Enregistrement(db, recu, lire_entete(db, recu.numero)).faire([&] { return verrou.tient(); });
}

}  // namespace documents_recus
