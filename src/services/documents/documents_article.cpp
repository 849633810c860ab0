/*
 * Lists and totals the document lines of one article, and works out what it was sold and bought
 * for over three periods. `lignes` and `totaux` both start from `choisies`, so the totals cover
 * the very rows from which pages are cut. `cumuls` follows the rules of `documents_comptes`
 * instead, which bring in the tickets of the till and give returns their sign, so its figures need
 * not agree with those of `totaux`.
 */
#include "services/documents/documents_article.h"

#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "services/documents/documents_comptes.h"
#include "utils/langues.h"

namespace documents_article {

// `choisies` compares the types of a filter with `e.type_document`, so these must be spelled as
// they are stored.
const std::vector<Domaine> DOMAINES = {
    {a_traduire("Ventes"),
     {"FACTURE_VENTE", "DEVIS_PROFORMA", "BON_LIVRAISON_CLI", "BON_COMMANDE_CLI", "RETOUR_VENTE", "AVOIR_FINANCIER"}},
    {a_traduire("Achats"), {"FACTURE_ACHAT", "BON_RECEPTION", "BON_COMMANDE_FOU", "RETOUR_ACHAT"}},
    {a_traduire("Stock"), {"MVT_ENTREE", "MVT_SORTIE", "MVT_TRANSFERT"}},
};

// A line is left out when either it or its document is deleted. Select, order and page are added
// by the callers, on the aliases `l` and `e`.
static QueryBuilder choisies(DatabaseWorker& db, const Filtre& filtre) {
    QueryBuilder lignes = db.table("lignes_documents l");
    lignes.join("entetes_documents e", "e.numero = l.document_numero", "INNER")
        .where("l.article_code", "=", filtre.article)
        .where("l.deleted", "=", 0)
        .where("e.deleted", "=", 0)
        .where_in("e.type_document", Params(filtre.types.begin(), filtre.types.end()));
    return lignes;
}

/// In base units, the only ones that add up: a line may be by the crate.
static std::string en_base(const std::string& quantite) {
    // A coefficient of null or 0 counts as 1: 3 crates of 12 give 36, and 3 with no coefficient
    // stay 3.
    return "l." + quantite + " * COALESCE(NULLIF(l.coefficient_stock, 0), 1)";
}

std::vector<Row> lignes(DatabaseWorker& db, const Filtre& filtre, const Page& page) {
    QueryBuilder lues = choisies(db, filtre);
    std::string quantites;
    for (const char* q : {"quantite_commandee", "quantite_livree", "quantite_facturee"})
        quantites += en_base(q) + " AS " + q + ", ";
    // The price is divided by what multiplies the quantity, so their product holds: 3 crates of 12
    // at 24 become 36 units at 2, and the line total of 72 needs no conversion. The ids at the end
    // of the sort keep lines of the same day in a fixed order from page to page.
    lues.select("l.id, e.type_document, e.numero, e.date_document, e.statut, e.tiers_id, e.tiers_nom, " + quantites +
                "l.prix_unitaire_ht / COALESCE(NULLIF(l.coefficient_stock, 0), 1) AS prix_unitaire_ht, l.total_ligne_ht")
        .order_by("e.date_document DESC, e.id DESC, l.id");
    if (page.limit) lues.limit(*page.limit);
    if (page.offset) lues.offset(*page.offset);
    return lues.get();
}

/// A cancelled document or a draft is listed, and counts for nothing.
static std::string somme(const std::string& colonne) {
    // Only columns whose name begins with `quantite` are converted; an amount is already that of
    // the whole line.
    const std::string valeur = colonne.starts_with("quantite") ? en_base(colonne) : "l." + colonne;
    return "SUM(CASE WHEN " + reste_a_payer::comptes("e") + " THEN " + valeur + " ELSE 0 END) AS " + colonne;
}

Row totaux(DatabaseWorker& db, const Filtre& filtre) {
    return choisies(db, filtre)
        .select("COUNT(*) AS nombre, " + somme("quantite_commandee") + ", " + somme("quantite_livree") + ", " +
                somme("quantite_facturee") + ", " + somme("total_ligne_ht"))
        .first()
        .value_or(Row());
}

std::array<Cumuls, 3> cumuls(DatabaseWorker& db, std::string_view article, const std::string& jour) {
    // A day that can't be read becomes today.
    const Date reference = Date::lire(jour).value_or(Date::aujourdhui());
    // For 2024-05-17 the periods start at "", "2024-01-01" and "2024-05-01". Days written year
    // first sort as text in the order of time, and every text is >= "".
    const std::string debuts[] = {"", Date{reference.annee}.texte(), Date{reference.annee, reference.mois}.texte()};
    using namespace documents_comptes;
    // The article is given twice, first for the stock subquery of `couts`, then for the article
    // itself.
    const double cout =
        db.fetch_scalar("SELECT " + COUT + " FROM articles a" + couts(" = ?") + " WHERE a.code = ?", {article, article}).reel();
    std::array<Cumuls, 3> cumuls;
    // Day by day: the three periods are one reading.
    const auto additionner = [&](double Cumuls::* montant, double Cumuls::* quantite, const std::string& lignes,
                                 const Params& valeurs) {
        db.parcourir("SELECT jour, SUM(ht) AS ht, SUM(qte) AS qte FROM " + lignes + " GROUP BY jour", valeurs, [&](const Row& r) {
            // A day adds to each period it falls in: with the starts above, 2024-03-10 counts in
            // the first two, not in the month.
            for (std::size_t i = 0; i < cumuls.size(); ++i)
                if (r.texte("jour") >= debuts[i]) cumuls[i].*montant += r.reel("ht"), cumuls[i].*quantite += r.reel("qte");
            return true;
        });
    };
    // Only the end is bounded, since the first period goes back to the beginning.
    const Periode periode{.fin = reference.texte()};
    const Table ventes = lignes_vendues(db, {.periode = periode, .articles = {std::string(article)}}, {"jour", "ht", "qte"});
    additionner(&Cumuls::ventes_ht, &Cumuls::qte_vendue, ventes.sql, ventes.valeurs);
    const Condition achetees = documents(Sens::ACHAT, periode).et(LIGNE_COMPTE).et("l.article_code = ?", {article});
    additionner(&Cumuls::achats_ht, &Cumuls::qte_achetee,
                "(SELECT " + db.date_key_expr("e.date_document", "%Y-%m-%d") + " AS jour, " + montant("l.total_ligne_ht") +
                    " AS ht, " + QUANTITE + " AS qte FROM " + LIGNES + " WHERE " + achetees.sql + ") a",
                achetees.valeurs);
    // Sales of 100 for 4 units that cost 15 now leave 40. A credit note lowers the sales but not
    // the quantity, so it comes off the margin in full.
    for (Cumuls& c : cumuls) c.marge_ht = c.ventes_ht - c.qte_vendue * cout;
    return cumuls;
}

}  // namespace documents_article
