/*
 * Writes the rules of the stock journal as SQL, so that the database filters and sums the
 * movements itself. `journal` gives the filter, to which a caller adds its own selection before
 * handing it to `par_mois`. That one groups by month and direction, then joins both directions
 * into one flow per month.
 */
#include "services/stock/flux_stock.h"

#include "modules/modeles.h"
#include "services/droits/rbac.h"

#include <map>

namespace flux_stock {

namespace {

// The rules of `mouvements_service`, for rows that are not read one by one.
const std::string ENTRE =
    "CASE WHEN type_mouvement = 'INVENTAIRE' AND stock_apres > stock_avant OR type_mouvement <> 'INVENTAIRE' AND sens = 'ENTREE'"
    " THEN 1 ELSE 0 END";
const std::string QUANTITE = stock_model::QUANTITE_DE_BASE;
// The first usable amount wins. A purchase entry takes its own total or, when that is 0 or null,
// quantity times unit price: 4 at 2.50 give 10. Other movements take the average cost after, then
// the one before; the unit price serves only without a document number, otherwise the value is 0.
const std::string VALEUR =
    "ABS(CASE WHEN sens = 'ENTREE' AND type_mouvement IN ('MVT_ENTREE', 'FACTURE_ACHAT', 'ACHAT', 'BON_RECEPTION',"
    " 'AUTRE_ENTREE') THEN COALESCE(NULLIF(valeur_totale_ht, 0), " +
    QUANTITE + " * prix_unitaire_ht) ELSE " + QUANTITE +
    " * COALESCE(NULLIF(prix_moyen_apres, 0), NULLIF(prix_moyen_avant, 0),"
    " CASE WHEN COALESCE(document_numero, '') = '' THEN prix_unitaire_ht ELSE 0 END) END)";

}  // namespace

// A count that found what was expected changes nothing and is left out, like the transfers.
modeles::Recherche journal() {
    return {.condition =
                "type_mouvement NOT LIKE '%TRANSFERT%' AND (type_mouvement <> 'INVENTAIRE' OR stock_apres <> stock_avant)"};
}

std::optional<std::vector<std::string>> depots_permis(DatabaseWorker& db) {
    const auto permis = depots_autorises(db);
    // An empty list must not be confused with no value: the first means no depot at all, the
    // second no restriction.
    if (!permis) return {};
    return std::vector<std::string>(permis->begin(), permis->end());
}

std::vector<Mois> par_mois(DatabaseWorker& db, const modeles::Recherche& mouvements) {
    const std::string mois = db.date_key_expr("date_mouvement");
    // Keys of the form YYYY-MM sort as text in the order of time, so the map gives the oldest
    // month first.
    std::map<std::string, grand_livre_stock::Flux> flux;
    for (const Row& r : modeles::calculer(
             db, MOUVEMENTS_STOCK, mouvements,
             mois + " AS mois, " + ENTRE + " AS entre, SUM(" + QUANTITE + ") AS quantite, SUM(" + VALEUR + ") AS valeur",
             mois + ", " + ENTRE)) {
        const double quantite = r.reel("quantite"), valeur = r.reel("valeur");
        // A month comes in up to two rows, one for each direction; adding to the same entry keeps
        // both.
        if (r.vrai("entre"))
            flux[r.texte("mois")] += {.entree = quantite, .valeur_entree = valeur};
        else
            flux[r.texte("mois")] += {.sortie = quantite, .valeur_sortie = valeur};
    }
    std::vector<Mois> liste;
    for (const auto& [nom, f] : flux) liste.push_back({nom, f});
    return liste;
}

}  // namespace flux_stock
