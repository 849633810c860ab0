/*
 * Settles with the user which lots a document line takes from stock or brings in, before anything
 * is written. Incoming goods get one lot for the whole quantity; outgoing goods start from a
 * chosen lot and may be spread over several. An empty vector means that there is nothing to
 * choose, while an empty optional means that the user gave up or that stock is short, so callers
 * have to tell them apart.
 */
#include "ui/documents/piece_stock.h"

#include "modules/types_documents.h"
#include "services/stock/effet_stock.h"
#include "ui/outils/widgets.h"
#include "ui/stock/choix_lot.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

using lots_service::PartDeLot;
using Parts = std::optional<std::vector<PartDeLot>>;

namespace {

// Below this a remainder counts as zero. In doubles, 0.8 - 0.7 - 0.1 leaves about 8e-17, which
// would otherwise look like a quantity still to be found.
constexpr double INFIME = 1e-9;

bool accepter_repartition(wxWindow* fenetre, const LigneDocument& ligne, const std::vector<PartDeLot>& parts) {
    return ui::messageBox(
               tr("La quantité demandée ({quantite}) dépasse le stock d'un seul lot.\n\nElle sera répartie sur {n} lignes, en "
                  "épuisant d'abord le lot dont la péremption est la plus proche :\n\n{detail}\nConfirmer cette répartition ?",
                  {{"quantite", affichage::quantite(ligne.quantite_base())},
                   {"n", parts.size()},
                   {"detail", lots_service::liste(parts) + "\n"}}),
               "Répartition sur plusieurs lots", wxYES_NO | wxICON_INFORMATION, fenetre) == wxYES;
}

/// The lot that the user chose, and others where it doesn't suffice. What the line took of it already stays there.
Parts completer(wxWindow* fenetre, DatabaseWorker& db, const LigneDocument& ligne, const DemandeLot& demande,
                const LotChoisi& choisi) {
    // Say 10 are needed and the line already held 4 of the chosen lot: these 4 come first, and 6
    // are left to find.
    double besoin = demande.quantite;
    std::vector<PartDeLot> parts;
    for (const PartDeLot& rendue : demande.rendues)
        if (rendue.lot_numero == choisi.numero) {
            parts.push_back({choisi.numero, choisi.peremption, std::min(besoin, rendue.quantite)});
            besoin -= parts.back().quantite;
        }
    if (besoin > INFIME) {
        // A sale may go on to other lots; any other exit has to find the rest in the chosen lot.
        const auto [autres, reste] =
            demande.vente ? lots_service::repartir_fefo(db, ligne.article_code, besoin, ligne.depot_code, choisi.numero)
                          : lots_service::prendre_lot(db, ligne.article_code, choisi.numero, besoin, ligne.depot_code);
        if (reste > INFIME) {
            ui::messageBox(lots_service::message_lots_insuffisants(ligne.article_code, demande.quantite, reste),
                           "Stock des lots insuffisant", wxOK | wxICON_WARNING, fenetre);
            return {};
        }
        // The chosen lot may come back here after what was already held of it, so equal numbers
        // are merged. With 4 of A held, and 2 of A and 4 of B found, the parts are 6 of A and 4 of
        // B.
        for (const PartDeLot& part : autres)
            if (const auto connue = std::ranges::find(parts, part.lot_numero, &PartDeLot::lot_numero); connue != parts.end())
                connue->quantite += part.quantite;
            else
                parts.push_back(part);
    }
    // A single lot needs no confirmation; refusing a split gives up the whole choice.
    return parts.size() > 1 && !accepter_repartition(fenetre, ligne, parts) ? std::nullopt : Parts(parts);
}

}  // namespace

Parts choisir_les_lots(wxWindow* fenetre, DatabaseWorker& db, DocumentEnCours& piece, const LigneDocument& ligne) {
    const std::string type = piece.entete().texte("type_document");
    const bool suivi = piece.entete().vrai("impact_stock");
    // When goods go out, the entry test below is skipped. The lot lookup comes last, once the
    // article code is known not to be empty.
    const bool sort = lots_service::document_sort_du_stock(db, type, suivi);
    if ((!sort && !effet_stock::du_type(db, type, suivi).entre()) || ligne.article_code.empty() || ligne.deja_livree ||
        !lots_service::gere_lots(db, ligne.article_code))
        return std::vector<PartDeLot>();
    DemandeLot demande{.article_code = ligne.article_code,
                       .depot_code = ligne.depot_code,
                       .quantite = ligne.quantite_base(),
                       .actuel = {ligne.lot_numero, ligne.date_expiration},
                       .vente = types_documents::est_vente(type)};
    if (!sort) {
        const auto recu = saisir_lot_recu(fenetre, db, demande);
        return recu ? Parts({{recu->numero, recu->peremption, demande.quantite}}) : std::nullopt;
    }
    // A stored line that is being changed gives back what it took, provided that article and depot
    // are still the same. A new line, with id 0, gives back nothing.
    for (const LigneDocument& l : piece.lignes_a_montrer()) {
        if (!l.id || l.id != ligne.id || l.article_code != ligne.article_code || l.depot_code != ligne.depot_code) continue;
        if (l.lot_numero.empty())
            demande.rendue_sans_lot += l.quantite_base();
        else
            demande.rendues.push_back({l.lot_numero, l.date_expiration, l.quantite_base()});
    }
    const auto choisi = choisir_lot_sorti(fenetre, db, demande);
    // Here `{}` is the empty optional, the user's refusal, and not an empty list of parts.
    if (!choisi) return {};
    // An empty number is a choice too: the whole quantity goes out as one part without a lot, and
    // no lot stock is searched.
    if (choisi->numero.empty()) return Parts({{"", choisi->peremption, demande.quantite}});
    return completer(fenetre, db, ligne, demande, *choisi);
}
