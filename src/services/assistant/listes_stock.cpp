/*
 * Builds the lists about stock: articles, quantities by depot, lots, movements, counts, transfers,
 * promotions and depots. As elsewhere, `lire` sets the tables and aliases, and the other members
 * are SQL fragments that rely on them. mouvements() is the base of several lists: inventaires(),
 * lots_recus() and transferts() copy it, and corrections() copies inventaires(). A copy inherits
 * everything it does not replace, so a word, filter or axis added to a base also reaches its
 * copies unless they reset it.
 */
#include "services/assistant/listes_communs.h"

#include "base/textes.h"
#include "modules/stock_model.h"

namespace assistant::listes {

namespace {

/// Somebody bought it.
const std::string VENDU =
    "(EXISTS (SELECT 1 FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero WHERE"
    " l.article_code = a.code AND l.deleted = 0 AND e.type_document = 'FACTURE_VENTE' AND " +
    reste_a_payer::comptes("e") +
    ") OR EXISTS (SELECT 1 FROM lignes_tickets_pos k JOIN tickets_pos t ON t.id = k.ticket_id WHERE k.article_code = a.code AND"
    " t.statut = 'VALIDE'))";

// Shared by the two expiry filters of lots(), which both look only among lots that have a date.
constexpr const char* SANS_PEREMPTION = a_traduire("aucune date de péremption n'est renseignée.");

/// No document, ticket or count made it.
const std::string A_LA_MAIN =
    "COALESCE(m.document_numero, '') = '' AND m.type_mouvement NOT IN ('VENTE_POS', 'RETOUR_POS', 'INVENTAIRE', 'TRANSFERT',"
    " 'MVT_TRANSFERT')";

/// Exits typed by hand, by what people write as their reason. All have one form, so that « casse et vols » are either.
Filtre du_motif(const char* mot, const std::array<const char*, 3>& dits, const char* titre) {
    // The reason is put in lower case, so the patterns must be in lower case too. They go into the
    // SQL as they are: an apostrophe would end the string, which is why « l'usage » is written
    // with `_`, the sign for any single character. The same sign accepts a letter with or without
    // its accent, as in `%p_rim%` for « périmé » and « perime ».
    std::vector<std::string> ou;
    for (const char* dit : dits) ou.push_back("LOWER(m.motif) LIKE '" + std::string(dit) + "'");
    // Brackets hold the alternatives together, so another condition joined with AND applies to all
    // of them and not just to the last.
    return {{mot}, "(" + joindre(ou, " OR ") + ")", titre};
}

}  // namespace

// The article records, with stock added up over all depots. Inactive articles are kept out by
// `compte` and not by `lire`, because the INACTIF filter needs to find them. JAMAIS_VENDU puts NOT
// in front of a fragment with its own outer brackets; without them NOT would cover invoices and
// leave till tickets out.
Liste articles() {
    const std::string &stock = documents_comptes::STOCK, &cout = documents_comptes::COUT;
    // A minimum or maximum of zero means none was set, so the fields turn it into NULL and the
    // filters require it to be above zero. With a minimum of 5, a stock of 5 is already reported
    // and 6 is not; with a maximum of 50, 50 is accepted and 51 is too much. The rate per piece
    // divides by the price: sold 1500 at a cost of 1200, it is 20 %.
    return {
        .id = "articles",
        .titre = a_traduire("Articles"),
        .droits = {"articles"},
        .lire =
            [](DatabaseWorker&, const Periode&, bool) {
                // The cost joins are always present here, whatever the last argument says, because
                // fields, measures and filters use the cost. WHERE 1 = 1 lets further conditions
                // follow with AND.
                return fiches("articles a" + documents_comptes::COUTS + FAMILLES +
                              " LEFT JOIN fournisseurs p ON p.code = a.fournisseur_principal_code LEFT JOIN unites_mesure u ON"
                              " u.code = a.unite_vente_code WHERE 1 = 1");
            },
        .compte = "a.est_actif = 1",
        .ligne = "a.designation",
        .borne = "PRIX",
        .nomme = {"ARTICLE"},
        .admis = {"HT"},
        .nomme_par = {ARTICLE},
        .noms = {{ARTICLE, "a.code"}, {FAMILLE, "a.famille_code"}},
        .dites = 0,
        .mesures = {{{"STOCK", "QUANTITE"}, "SUM(" + stock + ")", a_traduire("En stock"), QUANTITE},
                    {{"VALEUR"}, "SUM(" + stock + " * (" + cout + "))", a_traduire("Valeur du stock"), COUT}},
        .axes = {PAR_FAMILLE},
        .champs = {{{"PRIX", "CHER", "PAS_CHER"},
                    "a.prix_vente_ht",
                    a_traduire("Prix de vente HT"),
                    MONTANT,
                    "",
                    {},
                    false,
                    "",
                    a_traduire("Prix de vente TTC")},
                   {{"PRIX_ACHAT"}, "a.prix_achat_ht", a_traduire("Prix d'achat HT"), COUT},
                   {{"MARGE_PIECE"}, "a.prix_vente_ht - " + cout, a_traduire("Marge par pièce HT"), COUT},
                   {{"TAUX_PIECE"},
                    "100.0 * (a.prix_vente_ht - " + cout + ") / NULLIF(a.prix_vente_ht, 0)",
                    a_traduire("Taux de marge"),
                    MARGE},
                   {{"MINIMUM"}, "NULLIF(a.stock_mini, 0)", a_traduire("Stock minimum"), QUANTITE},
                   {{"MAXIMUM"}, "NULLIF(a.stock_maxi, 0)", a_traduire("Stock maximum"), QUANTITE},
                   {{"CODE"}, "a.code", a_traduire("Code")},
                   {{"CODE_BARRES"}, "a.code_barre", a_traduire("Code-barres")},
                   {{"FOURNISSEUR_HABITUEL"}, "p.raison_sociale", a_traduire("Fournisseur habituel")},
                   {{"EMPLACEMENT"}, "a.emplacement_defaut_code", a_traduire("Emplacement")},
                   {{"UNITE"}, "u.libelle", a_traduire("Unité de vente")},
                   {{"NOUVEAU"}, "a.date_creation", a_traduire("Créé le"), DATE, "a.date_creation <> ''"}},
        .filtres = {
            {{"EPUISE"}, "a.suivi_stock = 1 AND a.type_article <> 'SERVICE' AND " + stock + " <= 0", a_traduire("épuisés")},
            {{"NEGATIF"}, stock + " < 0", a_traduire("au stock négatif")},
            {{"SOUS_MINIMUM"},
             "a.stock_mini > 0 AND " + stock + " <= a.stock_mini",
             a_traduire("au minimum ou en dessous"),
             Filtre::PARMI,
             a_traduire("aucun stock minimum n'est renseigné."),
             "a.stock_mini > 0"},
            {{"JAMAIS_VENDU"}, "NOT " + VENDU, a_traduire("jamais vendus")},
            {{"A_PERTE"}, "a.prix_vente_ht < " + cout, a_traduire("dont le prix de vente est inférieur au coût")},
            {{"EN_TROP"},
             "a.stock_maxi > 0 AND " + stock + " > a.stock_maxi",
             a_traduire("au-dessus de leur stock maximum"),
             Filtre::PARMI,
             a_traduire("aucun stock maximum n'est renseigné."),
             "a.stock_maxi > 0"},
            {{"AVEC_MINIMUM"}, "a.stock_mini > 0", a_traduire("avec un stock minimum")},
            {{"AVEC_MAXIMUM"}, "a.stock_maxi > 0", a_traduire("avec un stock maximum")},
            {{"SANS_TAXE"}, "a.non_soumis_taxes = 1", a_traduire("vendus sans taxe")},
            {{"SANS_FOURNISSEUR"}, "COALESCE(a.fournisseur_principal_code, '') = ''", a_traduire("sans fournisseur habituel")},
            {{"SANS_CODE_BARRES"}, "(a.code_barre IS NULL OR a.code_barre = '')", a_traduire("sans code-barres")},
            {{"INACTIF"}, "a.est_actif = 0", a_traduire("retirés de la vente"), Filtre::ETAT},
            {{"SUIVI_EN_LOTS"}, "a.gere_lots = 1", a_traduire("suivis par lots")}}};
}

// One row per article and depot. Average cost is the total value divided by the total quantity, so
// depots weigh by what they hold: 10 pieces worth 1000 and 30 worth 6000 give 7000 / 40 = 175, not
// the 150 between 100 and 200.
Liste stocks() {
    // `absents` stops at `z.code_depot` with its bracket still open: whoever uses it must add the
    // comparison and close the bracket. It looks for articles present in one depot and not in
    // another. The axis by article is rebuilt from the shared one to add a condition that skips
    // empty stock.
    return {.id = "stocks",
            .titre = a_traduire("Stock"),
            .droits = {"articles"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode&, bool) {
                    // Any stock other than zero is kept, even negative or for a retired article,
                    // since it still has to be explained. A zero row is kept only for an active
                    // article whose stock is followed, where being out of stock means something.
                    return fiches("view_stock_par_depot s JOIN articles a ON a.code = s.code_article" + FAMILLES +
                                  " WHERE (s.stock_reel <> 0 OR (a.est_actif = 1 AND a.suivi_stock = 1))");
                },
            .nombre = false,
            .depot = "s.code_depot",
            .absents =
                "s.stock_reel > 0 AND s.code_article NOT IN (SELECT z.code_article FROM view_stock_par_depot z WHERE"
                " z.stock_reel > 0 AND z.code_depot",
            .nomme = {"STOCK", "PMP", "VALEUR", "VALEUR_VENTE", "NEGATIF", "RESTE", "RESERVE", "DISPONIBLE", "A_TERME",
                      "VALEUR_RESERVE", "VALEUR_DISPONIBLE"},
            .nomme_par = {ARTICLE, DEPOT},
            .nomme_si = {{"QUANTITE", "DEPOT", "REFERENCE"}, {"DEPOT", "FAMILLE", "ARTICLE", "REFERENCE"}, {FAMILLE}},
            .noms = {{ARTICLE, "a.code"}, {FAMILLE, "a.famille_code"}, {DEPOT, "s.code_depot"}},
            .dites = 2,
            .mesures =
                {{{"STOCK", "QUANTITE"}, "SUM(s.stock_reel)", a_traduire("Quantité"), QUANTITE},
                 {{"VALEUR"}, "SUM(s.valeur_stock)", a_traduire("Valeur HT"), COUT},
                 {{"PMP"}, "SUM(s.valeur_stock) / NULLIF(SUM(s.stock_reel), 0)", a_traduire("Coût moyen pondéré HT"), COUT},
                 {{"RESERVE"}, "SUM(s.quantite_reservee)", a_traduire("Réservé par des commandes"), QUANTITE},
                 {{"DISPONIBLE"}, "SUM(s.stock_disponible)", a_traduire("Disponible"), QUANTITE},
                 {{"VALEUR_RESERVE"}, "SUM(s.quantite_reservee * s.pmp)", a_traduire("Valeur de ce qui est réservé"), COUT},
                 {{"VALEUR_DISPONIBLE"}, "SUM(s.stock_disponible * s.pmp)", a_traduire("Valeur de ce qui est disponible"), COUT},
                 {{"A_TERME"}, "SUM(s.stock_a_terme)", a_traduire("À terme, avec ce qui est commandé"), QUANTITE},
                 {{"VALEUR_VENTE"}, "SUM(s.stock_reel * a.prix_vente_ht)", a_traduire("Valeur au prix de vente HT"), MONTANT}},
            .axes = {{{"DEPOT", "OU"}, "s.depot_libelle", a_traduire("Dépôt")},
                     {PAR_ARTICLE.mots, PAR_ARTICLE.sql, PAR_ARTICLE.titre, TEXTE, "s.stock_reel <> 0", ARTICLE},
                     PAR_FAMILLE},
            .filtres = {{{"NEGATIF"}, "s.stock_reel < 0", a_traduire("négatif")},
                        {{"QUE_LA"},
                         "s.stock_reel > 0 AND NOT EXISTS (SELECT 1 FROM view_stock_par_depot z WHERE z.code_article ="
                         " s.code_article AND z.code_depot <> s.code_depot AND z.stock_reel > 0)",
                         a_traduire("nulle part ailleurs")},
                        {{"JAMAIS_VENDU"}, "NOT " + VENDU, a_traduire("jamais vendu")}}};
}

// Lots with something left, all depots together. The period applies to the expiry date, so asking
// about a month gives the lots that expire in it.
Liste lots() {
    // A lot without a date has NULL days left, and the filters treat it on purpose in different
    // ways. At -1 a lot is expired; at 0 it is still good and matches both PERIMERA and
    // NON_PERIME; at NULL it matches only NON_PERIME, because COALESCE makes it 0 there while
    // PERIMERA compares NULL.
    return {.id = "lots",
            .titre = a_traduire("Lots en stock"),
            .droits = {"lots_articles", "articles"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode("view_lots_peremption v JOIN articles a ON a.code = v.article_code" + FAMILLES +
                                             " LEFT JOIN fournisseurs c ON c.code = v.fournisseur_code",
                                         "v.date_peremption", periode);
                },
            .compte = "v.quantite_en_stock > 0",
            .jour = "v.date_peremption",
            .ligne = "v.numero_lot",
            .cle = "v.numero_lot",
            .aussi = "ARTICLE",
            .nomme = {"LOT", "PERIME", "PERIMERA", "NON_PERIME"},
            .admis = {"STOCK", "ARTICLE"},
            .noms = {{ARTICLE, "v.article_code"}, {FAMILLE, "a.famille_code"}, {FOURNISSEUR, "v.fournisseur_code"}},
            .dites = 2,
            .mesures = {{{"QUANTITE", "TOTAL"}, "SUM(v.quantite_en_stock)", a_traduire("Quantité"), QUANTITE},
                        {{"VALEUR", "PERTE"}, "SUM(v.valeur_stock)", a_traduire("Valeur HT"), COUT}},
            .axes = {PAR_ARTICLE, PAR_FAMILLE, PAR_FOURNISSEUR},
            .filtres = {{{"PERIME"},
                         "COALESCE(v.jours_restants, 0) < 0",
                         a_traduire("périmés"),
                         Filtre::PARMI,
                         SANS_PEREMPTION,
                         "v.jours_restants IS NOT NULL"},
                        {{"PERIMERA"},
                         "v.jours_restants >= 0",
                         a_traduire("pas encore périmés"),
                         Filtre::PARMI,
                         SANS_PEREMPTION,
                         "v.jours_restants IS NOT NULL"},
                        {{"NON_PERIME"}, "NOT (COALESCE(v.jours_restants, 0) < 0)", a_traduire("encore bons")},
                        {{"SANS_DATE"}, "COALESCE(v.date_peremption, '') = ''", a_traduire("sans date de péremption")},
                        {{"BLOQUE"}, "v.statut <> 'ACTIF'", a_traduire("bloqués")}}};
}

// The same lots split by depot. Filters, words and names come from lots(), so the aliases `v`, `a`
// and `c` must keep their meaning in the new join.
Liste lots_des_depots() {
    Liste l = lots();
    l.id = "lots_des_depots";
    l.titre = a_traduire("Lots par dépôt");
    l.lire = [](DatabaseWorker&, const Periode& periode, bool) {
        // Lots are matched on article and number together, as two articles may use the same lot
        // number.
        return de_la_periode(
            "view_lots_peremption v JOIN view_stock_lots s ON s.article_code = v.article_code AND s.lot_numero ="
            " v.numero_lot JOIN articles a ON a.code = v.article_code" +
                FAMILLES + " LEFT JOIN fournisseurs c ON c.code = v.fournisseur_code",
            "v.date_peremption", periode);
    };
    // From here on the quantity is that of the depot, so a depot that has used up its share of a
    // lot drops out even if others still hold some.
    l.compte = "s.quantite > 0";
    l.depot = "s.depot_code";
    l.nombre = false;
    l.exige = {"DEPOT", "OU"};
    l.exige_noms = {DEPOT};
    l.noms[DEPOT] = "s.depot_code";
    // The join repeats a lot once for each of its depots, so the measures of lots() would count it
    // several times: a lot of 30 held in two depots would come out as 60. Quantity is therefore
    // read from `s`, and the value is worked out from it.
    l.mesures = {{{"QUANTITE", "TOTAL"}, "SUM(s.quantite)", a_traduire("Quantité"), QUANTITE},
                 {{"VALEUR"}, "SUM(s.quantite * v.prix_achat_ht)", a_traduire("Valeur HT"), COUT}};
    l.axes.push_back({{"DEPOT", "OU"}, "s.depot_libelle", a_traduire("Dépôt")});
    return l;
}

// Every stock movement in the period, and the base of the lists below. The depot shown is the one
// whose stock changed: the destination for an entry, the source for the rest. A movement without a
// named operator falls back on its document number, then on its reason.
Liste mouvements() {
    const std::string quantite = stock_model::QUANTITE_DE_BASE;
    // The SENS axis tests for transfers first; otherwise they would be labelled as entries or
    // exits. The doubled apostrophes are the SQL way of writing one. Theft is looked for at the
    // start of a word, by `vol%` and `% vol%`, so that « survol » is not taken for it. One
    // movement can match several reasons.
    return {.id = "mouvements",
            .titre = a_traduire("Mouvements de stock"),
            .droits = {"mouvements_stock", "articles"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode("view_mouvements_stock m LEFT JOIN articles a ON a.code = m.article_code" + FAMILLES,
                                         "m.date_mouvement", periode);
                },
            .jour = "m.date_mouvement",
            .ligne = "m.article_designation",
            .depot = "CASE WHEN m.sens = 'ENTREE' THEN m.depot_destination_code ELSE m.depot_source_code END",
            .ou_bien = "m.depot_destination_code",
            .nomme = {"MOUVEMENT", "ENTREE", "SORTIE", "PERTE", "USAGE", "ABIME", "VOL", "TRANSPORT_PERDU", "MANUTENTION"},
            .admis = {"STOCK", "ARTICLE"},
            .noms = {{ARTICLE, "m.article_code"}, {FAMILLE, "a.famille_code"}, {DEPOT, "m.depot_source_code"}},
            .textes = {"m.motif"},
            .dites = 1,
            .mesures = {{{"QUANTITE", "TOTAL"}, "SUM(" + quantite + ")", a_traduire("Quantité"), QUANTITE},
                        {{"VALEUR", "DEPENSE"}, "SUM(m.valeur_totale_ht)", a_traduire("Valeur HT"), COUT}},
            .axes = {PAR_ARTICLE,
                     PAR_FAMILLE,
                     {{"MOTIF", "PAR_MOTIF"}, "m.motif", a_traduire("Motif")},
                     {{"SENS"},
                      "CASE WHEN m.type_mouvement IN ('TRANSFERT', 'MVT_TRANSFERT') THEN 'D''un dépôt à l''autre' WHEN m.sens ="
                      " 'ENTREE' THEN 'Entrées' ELSE 'Sorties' END",
                      a_traduire("Sens")},
                     {{"DEPOT", "OU"},
                      "CASE WHEN m.sens = 'ENTREE' THEN m.depot_destination_libelle ELSE m.depot_source_libelle END",
                      a_traduire("Dépôt")},
                     {{"PAR_OPERATEUR", "QUI"},
                      "COALESCE(NULLIF(m.operateur_nom, ''), m.document_numero, m.motif)",
                      a_traduire("Opérateur ou pièce")}},
            .filtres = {
                {{"ENTREE"}, "m.sens = 'ENTREE'", a_traduire("entrées, hors transferts")},
                {{"SORTIE"},
                 "m.sens = 'SORTIE' AND m.type_mouvement NOT IN ('TRANSFERT', 'MVT_TRANSFERT')",
                 a_traduire("sorties, hors transferts")},
                {{"MANUEL"}, A_LA_MAIN, a_traduire("saisis à la main")},
                {{"PERTE"}, stock_model::PERTES, a_traduire("pertes")},
                du_motif("ABIME", {"%cass%", "%ab_m%", "%bris%"}, a_traduire("casse")),
                du_motif("USAGE", {"usage%", "%interne%", "%l_usage%"}, a_traduire("pour l'usage de la maison")),
                du_motif("VOL", {"vol%", "% vol%", "%dispar%"}, a_traduire("vols")),
                du_motif("PERIME", {"%p_rim%", "%p_remption%", "%expir%"}, a_traduire("périmés")),
                du_motif("TRANSPORT_PERDU", {"%transport%", "%trajet%", "%en route%"}, a_traduire("perdus pendant le transport")),
                du_motif("MANUTENTION", {"%manutention%", "%manipul%", "%tomb%"}, a_traduire("erreurs de manutention"))}};
}

// Stock counts, taken from the movements they produce. What matters is the difference found, so
// the measures are replaced and the filters on reasons are dropped.
Liste inventaires() {
    Liste l = mouvements();
    l.id = "inventaires";
    l.titre = a_traduire("Inventaires");
    // The inherited reader is copied into the new one before being replaced. Calling `l.lire` from
    // inside would reach for a local list that no longer exists once this function has returned.
    l.lire = [lire = l.lire](DatabaseWorker& db, const Periode& periode, bool couts) {
        Table t = lire(db, periode, couts);
        t.sql += " AND m.type_mouvement = 'INVENTAIRE'";
        return t;
    };
    l.vide = a_traduire("Inventaires : rien. Aucun n'a encore été enregistré.");
    l.nomme = {"INVENTAIRE"};
    l.nomme_si = {{"ECART"}, {"INVENTAIRE", "STOCK", "ARTICLE", "DEPOT"}, {ARTICLE, FAMILLE, DEPOT}};
    l.admis = {"STOCK", "ARTICLE", "MOUVEMENT", "ECART", "PERTE"};
    l.nombre = false;
    l.dites = 2;
    // A count that finds 8 where 10 were expected gives -2. The value compares stock at its price
    // after with stock at its price before, so it also takes in a change of average price: 8 * 110
    // - 10 * 100 = -120.
    l.mesures = {{{"ECART", "QUANTITE"}, "SUM(m.stock_apres - m.stock_avant)", a_traduire("Écart"), QUANTITE},
                 {{"VALEUR", "ARGENT"},
                  "SUM(m.stock_apres * m.prix_moyen_apres - m.stock_avant * m.prix_moyen_avant)",
                  a_traduire("Écart en valeur"),
                  COUT}};
    l.filtres.clear();
    return l;
}

// Counts and manual entries together. It starts from inventaires() for its measures of difference,
// then undoes what limits that list to counts.
Liste corrections() {
    Liste l = inventaires();
    l.id = "corrections";
    l.titre = a_traduire("Corrections de stock, comptées ou saisies à la main");
    // The reader of inventaires() keeps counts only and would drop the manual entries, so the
    // wider one is taken back.
    l.lire = mouvements().lire;
    l.vide = "";
    // The outer brackets make the exclusions apply to both kinds. Opening stock is left out
    // because it sets a starting point and corrects nothing. COALESCE is needed since NULL NOT
    // LIKE gives NULL, which would lose movements without a reason. The `_` stands for the
    // apostrophe.
    l.compte = "(m.type_mouvement = 'INVENTAIRE' OR (" + A_LA_MAIN +
               ")) AND COALESCE(m.motif, '') NOT LIKE 'Stock initial%' AND COALESCE(m.motif, '') NOT LIKE 'Stock d_ouverture%'";
    l.nomme = {"CORRECTION"};
    l.nomme_si = {};
    l.admis.emplace_back("MANUEL");
    l.nombre = true;
    l.dites = 1;
    // Relies on the difference being the first measure in inventaires(); putting another before it
    // would rename the wrong one.
    l.mesures.front().titre = a_traduire("Différence");
    return l;
}

// Counts that have been received but not yet turned into stock movements, which is why they are
// read from their own table and not from mouvements(). There is no measure, only the counts
// themselves.
Liste comptages() {
    return {.id = "comptages",
            .titre = a_traduire("Comptages de stock à valider"),
            .droits = {"mouvements_stock"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    Table t =
                        de_la_periode("inventaires_comptages i LEFT JOIN depots x ON x.code = i.depot_code", "i.debut", periode);
                    // The status is fixed in the query, so counts in any other state cannot be
                    // reached from this list.
                    t.sql += " AND i.statut = 'RECU'";
                    return t;
                },
            .jour = "i.debut",
            .ligne = "x.libelle",
            .depot = "i.depot_code",
            .nomme = {"INVENTAIRE"},
            .admis = {"EN_COURS", "BROUILLON", "STOCK"},
            .exige = {"EN_COURS", "BROUILLON"},
            .noms = {{DEPOT, "i.depot_code"}},
            .dites = 0};
}

// Entries that carry a lot number. Measures, axes and depot come from mouvements(). An empty or
// NULL number fails the `compte` test alike.
Liste lots_recus() {
    Liste l = mouvements();
    l.id = "lots_recus";
    l.titre = a_traduire("Lots entrés en stock");
    l.compte = "m.sens = 'ENTREE' AND m.lot_numero <> ''";
    l.nomme = {"RECEPTION", "LIVRAISON", "RECU", "LIVRE", "ENTREE"};
    l.admis = {"STOCK", "ARTICLE", "NUMERO"};
    l.exige = {"LOT"};
    l.champs = {{{"LOT"}, "m.lot_numero", a_traduire("Lot")}};
    // Checks the lot, not the entry: when a lot came in twice, both entries show as in stock while
    // a single piece of it remains in any depot.
    l.filtres = {{{"RESTE", "STOCK"},
                  "EXISTS (SELECT 1 FROM stocks_lots z WHERE z.article_code = m.article_code AND z.lot_numero = m.lot_numero AND"
                  " z.quantite > 0)",
                  a_traduire("encore en stock")}};
    return l;
}

// Movements between depots. In mouvements() a depot name means the source; here it is turned to
// the destination, and the source gets its own axis and its own member.
Liste transferts() {
    Liste l = mouvements();
    l.id = "transferts";
    l.titre = a_traduire("Transferts entre dépôts");
    l.compte = "m.type_mouvement IN ('TRANSFERT', 'MVT_TRANSFERT')";
    l.nomme = {"TRANSFERT"};
    l.admis = {"STOCK", "ARTICLE", "MOUVEMENT", "SORTIE", "ENTREE", "RECU", "LIVRE"};
    l.noms[DEPOT] = "m.depot_destination_code";
    l.ou_bien = "";
    // Finds the depot axis by its last word and changes its SQL in place. The result is used
    // without a test, so mouvements() must keep an axis ending in "OU", and each axis before it
    // needs at least one word.
    std::ranges::find(l.axes, "OU", [](const Colonne& axe) { return axe.mots.back(); })->sql = "m.depot_destination_libelle";
    l.axes.push_back({{"DOU"}, "m.depot_source_libelle", a_traduire("Dépôt de départ")});
    l.vers = DEPOT;
    l.depuis = "m.depot_source_code";
    // A condition that no row meets, so a question about transfers under way gets « none » as its
    // answer and not the full list.
    l.filtres = {{{"EN_COURS", "NON_TRANSFORME"}, "1 = 0", a_traduire("en cours de route")}};  // one is made in one go
    return l;
}

// Both ends are included: a promotion from the 1st to the 10th is still current on the 10th.
Liste promotions() {
    Liste l = petite("promotions", a_traduire("Promotions en cours"), "PROMOTION", "promotions");
    l.compte = "x.date_debut <= '{jour}' AND x.date_fin >= '{jour}'";
    l.admis = {"ARTICLE", "EN_COURS"};
    l.champs = {{{"PROMOTION"}, "x.date_fin", a_traduire("Jusqu'au"), DATE}};
    return l;
}

// Starts from the common form for small lists, then replaces the reader to reach the person in
// charge.
Liste depots() {
    Liste l = petite("depots", a_traduire("Dépôts"), "DEPOT", "depots");
    l.lire = [](DatabaseWorker&, const Periode&, bool) {
        // `x` must remain the depot, as the names and fields use it, and `y` is there for the name
        // of the person in charge. A depot without one is kept, an inactive depot is not.
        return fiches("depots x LEFT JOIN view_employes y ON y.code = x.responsable_code WHERE x.est_actif = 1");
    };
    l.nomme_par = {DEPOT};
    l.noms = {{DEPOT, "x.code"}};
    l.champs = {{{"RESPONSABLE"}, "y.nom_complet", a_traduire("Responsable")},
                {{"TELEPHONE", "NUMERO"}, "x.telephone", a_traduire("Téléphone")},
                {{"VILLE", "ADRESSE"}, "x.ville", a_traduire("Ville")}};
    return l;
}

}  // namespace assistant::listes
