/*
 * Builds the lists about sales, purchases and the documents behind them, each one a `Liste` made
 * of words, titles and SQL fragments. `lire` gives the tables and the WHERE clause with their
 * bound values; measures, axes, fields and filters are fragments that use the aliases set there,
 * so a join and its fragments have to change together. Some functions build a list from nothing,
 * others copy or receive one and change it. factures() and attendus() expect a list whose rows are
 * document headers under the alias `e`. The mark '{jour}' stays in the text and is not filled in
 * here.
 */
#include "services/assistant/listes_communs.h"

#include "base/textes.h"
#include "modules/types_documents.h"

namespace assistant::listes {

namespace {

/// Who bought what, and from whom.
std::string des_ventes(bool couts) {
    // Meant to be appended to a source aliased `v`, hence the leading space. A seller may be an
    // employee code or a user login, so both tables are tried on the same column. LEFT JOIN keeps
    // a sale whose client, article or seller is not found. It ends in a WHERE, so a further join
    // has to come before this text, not after it.
    return " LEFT JOIN articles a ON a.code = v.article_code" + (couts ? documents_comptes::COUTS : "") + FAMILLES +
           " LEFT JOIN clients c ON c.id = v.client LEFT JOIN employes w ON w.code = v.vendeur"
           " LEFT JOIN utilisateurs u ON u.login = v.vendeur WHERE 1 = 1";
}

// The condition leaves out rows without a date, whether the column is empty or NULL, since NULL <>
// '' is not true in SQL.
Colonne livraison_prevue() {
    return {{"PREVU"}, "e.date_livraison_prevue", a_traduire("Livraison prévue"), DATE, "e.date_livraison_prevue <> ''", {},
            true};
}
/// Those that should have come already, among `attend`.
Filtre livraison_passee(const std::string& attend) {
    // Dates are compared as text on their first ten characters, so a time of day has no effect:
    // '2024-03-05 14:00' is late on 2024-03-06 but not on 2024-03-05. `attend` is joined with AND
    // and gets no brackets here, so a caller whose condition has an OR must add its own. The last
    // fragment is the same condition with only a date required, which is what the text about
    // missing dates refers to.
    return {{"ECHU"},
            attend + " AND SUBSTR(e.date_livraison_prevue, 1, 10) < '{jour}'",
            a_traduire("dont la livraison prévue est passée"),
            Filtre::PARMI,
            a_traduire("aucune date de livraison prévue n'est renseignée."),
            attend + " AND e.date_livraison_prevue <> ''"};
}

}  // namespace

// One row is one line sold, on an invoice or a till ticket. `v.piece` tells them apart: it is
// negative at the till, as the EN_CAISSE filter reads it. Because a piece has several lines,
// pieces are counted with DISTINCT: an invoice of five lines counts once.
Liste ventes() {
    // Cost is taken per piece and multiplied by the quantity of each line before summing. A line
    // of 4 pieces sold 1000 before tax at a cost of 200 leaves 1000 - 4 * 200 = 200, and the rate
    // below makes that 20 %.
    const std::string marge = "SUM(v.ht - v.qte * (" + documents_comptes::COUT + "))";
    // Designated initialisers must keep the order in which `Liste` declares its members. Divisions
    // go through NULLIF, so a zero total gives NULL and not an error, and the margin rate is left
    // NULL when sales are not above zero. A_PERTE compares absolute values so that a negative line
    // is judged like a positive one: -2 pieces for -100 at a cost of 60 is a loss, as 100 < 120.
    return {
        .id = "ventes",
        .titre = a_traduire("Ventes"),
        .droits = {"rapports_ventes", "articles", "clients"},
        .module = M::FACTURATION,
        .lire =
            [](DatabaseWorker& db, const Periode& periode, bool couts) {
                // Each `v.` column used by the joins, measures and filters of this list has to be
                // named here.
                Table t = documents_comptes::lignes_vendues(
                    db, {.periode = periode}, {"client", "jour", "piece", "vendeur", "article_code", "qte", "ht", "ttc"});
                t.sql += des_ventes(couts);
                return t;
            },
        .jour = "v.jour",
        .ligne = "a.designation",
        .une = "v.piece IS NOT NULL",
        .cle = "(SELECT x.numero FROM entetes_documents x WHERE x.id = v.piece)",
        .aussi = "CLIENT",
        .nombre = false,
        .unite = "COUNT(DISTINCT v.piece)",
        .en_moyenne = a_traduire("en moyenne par facture ou ticket"),
        .nomme = {"VENTE", "NOUS_ACHETE", "MARGE", "TAUX_MARGE", "COUT_VENDU", "A_PERTE"},
        .admis = {"SORTIE", "VALEUR"},
        .nomme_si = {{"ACHAT", "VENIR", "DEPENSE", "TVA"}, {"CLIENT", "VILLE"}, {CLIENT}},
        .noms = {{CLIENT, "c.code"}, {ARTICLE, "v.article_code"}, {FAMILLE, "a.famille_code"}, {EMPLOYE, "w.code"}},
        .textes = {"c.ville"},
        .dites = 3,
        .mesures =
            {{{"TTC", "TOTAL"}, "SUM(v.ttc)", a_traduire("Montant TTC"), MONTANT},
             {{"HT"}, "SUM(v.ht)", a_traduire("Montant HT"), MONTANT},
             {{"QUANTITE"}, "SUM(v.qte)", a_traduire("Quantité"), QUANTITE},
             {{"TVA"}, "SUM(v.ttc - v.ht)", a_traduire("Taxes"), MONTANT},
             {{"FACTURE", "SOUVENT", "FOIS"}, "COUNT(DISTINCT v.piece)", a_traduire("Factures et tickets"), ENTIER},
             {{"PRIX", "CHER", "PAS_CHER", "A_COMBIEN"},
              "SUM(v.ht) / NULLIF(SUM(v.qte), 0)",
              a_traduire("Prix moyen HT"),
              MONTANT},
             {{"MARGE"}, marge, a_traduire("Marge HT"), COUT},
             {{"COUT_VENDU"}, "SUM(v.qte * (" + documents_comptes::COUT + "))", a_traduire("Coût de ce qui est vendu"), COUT},
             {{"TAUX_MARGE"},
              "CASE WHEN SUM(v.ht) > 0 THEN 100.0 * " + marge + " / NULLIF(SUM(v.ht), 0) END",
              a_traduire("Taux de marge"),
              Donnee::MARGE}},
        .axes = {PAR_CLIENT,
                 PAR_ARTICLE,
                 PAR_FAMILLE,
                 PAR_VILLE,
                 {{"PAR_VENDEUR"}, "COALESCE(w.raison_sociale, u.nom, v.vendeur)", a_traduire("Vendeur"), TEXTE, "", EMPLOYE}},
        .filtres = {{{"EXONERE"}, "v.ttc = v.ht", a_traduire("sans taxe")},
                    {{"EN_CAISSE"}, "v.piece < 0", a_traduire("à la caisse")},
                    {{"A_PERTE"}, "ABS(v.ht) < ABS(v.qte) * (" + documents_comptes::COUT + ")", a_traduire("à perte")}}};
}

// Same words, measures and filters as ventes(), with the depot of each line added. A change made
// in ventes() therefore shows here too, except in `lire`, which is written again.
Liste ventes_des_depots() {
    Liste l = ventes();
    l.id = "ventes_des_depots";
    // The reader cannot be reused from ventes(), because `depot` has to be among the columns asked
    // for.
    l.lire = [](DatabaseWorker& db, const Periode& periode, bool couts) {
        Table t = documents_comptes::lignes_vendues(
            db, {.periode = periode}, {"client", "jour", "piece", "vendeur", "article_code", "depot", "qte", "ht", "ttc"});
        // The depot join goes in front of des_ventes(), whose text already ends with the WHERE
        // clause.
        t.sql += " LEFT JOIN depots d ON d.code = v.depot" + des_ventes(couts);
        return t;
    };
    l.exige = {"DEPOT", "OU"};
    l.exige_noms = {DEPOT};
    l.noms[DEPOT] = "v.depot";
    l.axes.push_back({{"DEPOT", "OU"}, "d.libelle", a_traduire("Dépôt")});
    return l;
}

// Purchases, one row per document line, with `l` for the line, `e` for its header and `c` for the
// supplier. Taxes are the difference between the two line totals: 1180 with tax and 1000 without
// give 180. The average price divides summed amounts by summed quantities, so large purchases
// weigh more than small ones.
Liste achats() {
    return {
        .id = "achats",
        .titre = a_traduire("Achats"),
        .droits = {"rapports_fournisseurs", "articles", "fournisseurs", "entetes_documents"},
        .module = M::FACTURATION,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                // The line condition is added before `sql` and `valeurs` are read, and both come
                // from the same object, so placeholders and values stay in step.
                auto c = documents_comptes::documents(Sens::ACHAT, periode).et(documents_comptes::LIGNE_COMPTE);
                return Table{documents_comptes::LIGNES + " LEFT JOIN articles a ON a.code = l.article_code" + FAMILLES +
                                 " LEFT JOIN fournisseurs c ON c.id = e.tiers_id WHERE " + c.sql,
                             c.valeurs};
            },
        .jour = "e.date_document",
        .ligne = "a.designation",
        .aussi = "FOURNISSEUR",
        .nombre = false,
        .unite = "COUNT(DISTINCT e.id)",
        .en_moyenne = a_traduire("en moyenne par facture"),
        .nomme = {"ACHAT", "RECU", "LIVRE", "NOUS_LIVRE", "RECEPTION"},
        .admis = {"ENTREE", "VALEUR"},
        .nomme_si = {{"VENTE", "VENIR", "DEPENSE", "TVA", "CHER", "PAS_CHER", "LIVRAISON"}, {"FOURNISSEUR"}, {FOURNISSEUR}},
        .noms = {{FOURNISSEUR, "c.code"}, {ARTICLE, "l.article_code"}, {FAMILLE, "a.famille_code"}},
        .textes = {"c.ville"},
        .dites = 3,
        .mesures = {{{"TTC", "TOTAL"},
                     "SUM(" + documents_comptes::montant("l.total_ligne_ttc") + ")",
                     a_traduire("Montant TTC"),
                     MONTANT},
                    {{"HT"}, "SUM(" + documents_comptes::montant("l.total_ligne_ht") + ")", a_traduire("Montant HT"), MONTANT},
                    {{"QUANTITE"}, "SUM(" + documents_comptes::QUANTITE + ")", a_traduire("Quantité"), QUANTITE},
                    {{"TVA"},
                     "SUM(" + documents_comptes::montant("(l.total_ligne_ttc - l.total_ligne_ht)") + ")",
                     a_traduire("Taxes"),
                     MONTANT},
                    {{"FACTURE", "LIVRAISON", "SOUVENT", "FOIS"}, "COUNT(DISTINCT e.id)", a_traduire("Factures"), ENTIER},
                    {{"PRIX", "PRIX_ACHAT", "CHER", "PAS_CHER", "A_COMBIEN"},
                     "SUM(" + documents_comptes::montant("l.total_ligne_ht") + ") / NULLIF(SUM(" + documents_comptes::QUANTITE +
                         "), 0)",
                     a_traduire("Prix moyen HT"),
                     MONTANT}},
        .axes = {PAR_FOURNISSEUR, PAR_ARTICLE, PAR_FAMILLE}};
}

// Document headers of one type, one row each. `type` is kept by the reader as a bare pointer, so
// the text it points to must live as long as the list; a string literal does.
Liste documents(const char* id, const char* titre, const char* type, Mots nomme) {
    // Decides between supplier and client once, for the rights, the joined table, the admitted
    // word, the names and the first axis, which must all agree.
    const bool achat = types_documents::est_achat(type);
    // Only deleted headers are dropped by `lire`. Drafts and cancelled documents stay in its rows
    // because the BROUILLON and ANNULE filters could otherwise never match; `compte` holds the
    // rule on what counts.
    return {.id = id,
            .titre = titre,
            .droits = {"entetes_documents", achat ? Ressource("fournisseurs") : Ressource("clients")},
            .module = M::FACTURATION,
            .lire =
                [type, achat](DatabaseWorker&, const Periode& periode, bool) {
                    documents_comptes::Condition c{"e.type_document = ? AND e.deleted = 0", {type}};
                    c.dans("e.date_document", periode);
                    // `tiers_id` points to one table or the other depending on the document type,
                    // so joining the wrong one would show another party under the same id. Both
                    // take the alias `c`, which lets the code and town fragments serve either
                    // case.
                    return Table{std::string("entetes_documents e LEFT JOIN ") + (achat ? "fournisseurs" : "clients") +
                                     " c ON c.id = e.tiers_id WHERE " + c.sql,
                                 c.valeurs};
                },
            .compte = reste_a_payer::comptes("e"),
            .jour = "e.date_document",
            .ligne = "e.numero",
            .cle = "e.numero",
            .aussi = "QUI",
            .nomme = std::move(nomme),
            .admis = {achat ? "ACHAT" : "VENTE"},
            .noms = {{achat ? FOURNISSEUR : CLIENT, "c.code"}},
            .textes = {"c.ville"},
            .dites = 1,
            .mesures = {{{"TTC", "TOTAL", "VALEUR"}, "SUM(e.total_ttc)", a_traduire("Montant TTC"), MONTANT},
                        {{"HT"}, "SUM(e.total_net_ht)", a_traduire("Montant HT"), MONTANT},
                        {{"TVA"}, "SUM(e.total_taxes)", a_traduire("Taxes"), MONTANT},
                        {{"REMISE"}, "SUM(e.total_remise)", a_traduire("Remises"), MONTANT}},
            .axes = {achat ? PAR_FOURNISSEUR : PAR_CLIENT, PAR_VILLE},
            .champs = {{{"NUMERO", "CODE"}, "e.numero", a_traduire("Numéro")},
                       {{"NOUVEAU"}, "e.date_creation", a_traduire("Saisie le"), DATE, "e.date_creation <> ''"},
                       {{"PAR_OPERATEUR"}, "e.createur_login", a_traduire("Saisi par")}},
            .filtres = {{{"AVEC_REMISE"}, "e.total_remise > 0", a_traduire("avec une remise")},
                        {{"BROUILLON"}, "e.statut = 'BROUILLON'", a_traduire("en brouillon"), Filtre::ETAT},
                        {{"ANNULE"}, "e.statut = 'ANNULE'", a_traduire("annulées"), Filtre::ETAT},
                        {{"EXONERE"}, "e.total_taxes = 0", a_traduire("sans taxe")}}};
}

// Order lines, for sales or purchases. `attendues` is the title of both the quantity still to come
// and the filter on it. An order of 10 with 4 delivered has 6 to come; one of 10 with 12 delivered
// counts as 0, so an excess on one line does not hide what another still lacks.
Liste lignes_commandees(const char* id, const char* titre, const char* type, const char* attendues) {
    const bool achat = types_documents::est_achat(type);
    // Shared by the measure, the filter and the late-delivery filter, so that all three agree on
    // which lines are still open.
    const std::string reste = "l.quantite_commandee > l.quantite_livree";
    return {.id = id,
            .titre = titre,
            .droits = {"entetes_documents", "articles", achat ? Ressource("fournisseurs") : Ressource("clients")},
            .module = M::FACTURATION,
            .lire =
                [type, achat](DatabaseWorker&, const Periode& periode, bool) {
                    // Header and line each have their own deleted mark and both are checked. The
                    // inner join on lines means an order without lines gives no row, while a line
                    // whose article is not found is kept.
                    documents_comptes::Condition c{"e.type_document = ? AND e.deleted = 0 AND l.deleted = 0", {type}};
                    c.dans("e.date_document", periode).et(documents_comptes::LIGNE_COMPTE);
                    return Table{
                        "entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero LEFT JOIN articles a"
                        " ON a.code = l.article_code" +
                            FAMILLES + " LEFT JOIN " + (achat ? "fournisseurs" : "clients") + " c ON c.id = e.tiers_id WHERE " +
                            c.sql,
                        c.valeurs};
                },
            .compte = "e.statut NOT IN ('ANNULE', 'BROUILLON')",
            .jour = "e.date_document",
            .ligne = "a.designation",
            .cle = "e.numero",
            .aussi = "QUI",
            .nombre = false,
            .unite = "COUNT(DISTINCT e.id)",
            .nomme = {"COMMANDE"},
            .admis = {"ARTICLE", achat ? "FOURNISSEUR" : "CLIENT", achat ? "ACHAT" : "VENTE"},
            .d_articles = true,
            .noms = {{achat ? FOURNISSEUR : CLIENT, "c.code"}, {ARTICLE, "l.article_code"}, {FAMILLE, "a.famille_code"}},
            .textes = {"c.ville"},
            .dites = 1,
            .mesures = {{{"QUANTITE", "TOTAL"}, "SUM(l.quantite_commandee)", a_traduire("Quantité commandée"), QUANTITE},
                        {{"NON_TRANSFORME"},
                         "SUM(CASE WHEN " + reste + " THEN l.quantite_commandee - l.quantite_livree ELSE 0 END)",
                         attendues,
                         QUANTITE}},
            .axes = {achat ? PAR_FOURNISSEUR : PAR_CLIENT, PAR_ARTICLE, PAR_FAMILLE, PAR_VILLE},
            .champs = {livraison_prevue()},
            .filtres = {{{"NON_TRANSFORME"}, reste, attendues}, livraison_passee(reste)}};
}

// Lines of another document type, built on the order lines. The reader, names and axes are kept;
// what only makes sense for an order is replaced or emptied below.
Liste lignes_de(const char* id, const char* titre, const char* type, Mots nomme) {
    // The title can be empty because the measure and filter that carry it are both removed further
    // down.
    Liste l = lignes_commandees(id, titre, type, "");
    l.nomme = std::move(nomme);
    l.admis.insert(l.admis.end(), {"RECU", "LIVRE", "ENTREE"});
    // Takes the first quantity that is neither NULL nor zero, in the order invoiced, delivered,
    // ordered. With 0 invoiced, 3 delivered and 5 ordered the line counts 3; once 2 are invoiced
    // it counts 2.
    l.mesures = {{{"QUANTITE"},
                  "SUM(COALESCE(NULLIF(l.quantite_facturee, 0), NULLIF(l.quantite_livree, 0), l.quantite_commandee))",
                  a_traduire("Quantité"),
                  QUANTITE},
                 {{"TTC", "TOTAL"}, "SUM(l.total_ligne_ttc)", a_traduire("Montant TTC"), MONTANT}};
    l.dites = 2;
    l.champs.clear();
    l.filtres.clear();
    return l;
}

// Adds payment to a list of headers: what is left, what was paid, when and how. Words and measures
// are appended to those received, but `nomme_si` is replaced.
Liste factures(Liste l) {
    const std::string due = reste_a_payer::condition("e");
    l.mesures.push_back({{"IMPAYE", "PARTIEL", "ECHU", "NON_ECHU", "RESTE", "PAYE", "A_PAYE"},
                         "SUM(e.montant_restant)",
                         a_traduire("Reste à payer"),
                         MONTANT});
    l.mesures.push_back({{"ENCAISSE"}, "SUM(e.montant_regle)", a_traduire("Déjà réglé"), MONTANT});
    // Sums come before the division, so large invoices weigh more: 100 paid out of 100 and 0 out
    // of 900 give 10 %, not 50 %.
    l.mesures.push_back({{"PART_PAYEE"},
                         "100.0 * SUM(e.montant_regle) / NULLIF(SUM(e.total_ttc), 0)",
                         a_traduire("Part déjà réglée"),
                         Donnee::TAUX});
    l.nomme.push_back("IMPAYE");
    l.nomme.push_back("PARTIEL");
    l.nomme.push_back("CREDIT");
    l.nomme.push_back("REMISE");
    l.nomme.push_back("AVEC_REMISE");
    l.nomme.push_back("PART_PAYEE");
    l.admis.push_back("STOCK");  // « il reste des factures à payer »
    l.admis.push_back("PAIEMENT");
    l.admis.push_back("A_PAYE");
    l.admis.push_back("FOIS");  // « combien de ventes de plus de 5 millions »
    l.du_montant = true;
    l.nomme_si = {{"VENTE"}, {"ANNULE", "BROUILLON"}, {}};
    l.nomme.push_back("RESTE");
    l.du_le = "e.date_echeance";
    l.champs.push_back({{"ECHEANCE"}, "e.date_echeance", a_traduire("Échéance"), DATE, due, {}, true});
    // A model for two fields, with {quoi} replaced by the wanted column. An invoice can have
    // several payments, and MAX brings them down to one value: the latest for a date, the last in
    // sort order for a label. Cancelled and refused payments are left out, and with none remaining
    // the result is NULL.
    const std::string paiement =
        "(SELECT MAX({quoi}) FROM affectations_reglements p JOIN reglements r ON r.numero ="
        " p.reglement_numero LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE"
        " p.document_numero = e.numero AND r.statut NOT IN ('ANNULE', 'REFUSE'))";
    l.champs.push_back({.mots = {"PAR_MODE"},
                        .sql = remplacer(paiement, "{quoi}", "m.libelle"),
                        .titre = a_traduire("Mode de paiement"),
                        .vide = a_traduire("aucun paiement")});
    l.champs.push_back({.mots = {"PAYE_LE"},
                        .sql = remplacer(paiement, "{quoi}", "r.date_reglement"),
                        .titre = a_traduire("Dernier paiement"),
                        .donnee = DATE,
                        .vide = a_traduire("aucun paiement")});
    // Payments made after the day. Without COALESCE an invoice with none would give NULL, and the
    // sums below would become NULL too.
    const std::string paye_depuis =
        "COALESCE((SELECT SUM(p.montant_affecte) FROM affectations_reglements p JOIN reglements r ON r.numero ="
        " p.reglement_numero WHERE p.document_numero = e.numero AND r.statut NOT IN ('ANNULE', 'REFUSE') AND"
        " SUBSTR(r.date_reglement, 1, 10) > '{jour}'), 0)";
    // Turns today's balance into that of a past day. With 40 left and 60 paid today, of which 25
    // came after the day, it gives 65 left and 35 paid; the total stays 100. The brackets let each
    // expression stand inside a larger one.
    l.alors = {{"e.montant_restant", "(e.montant_restant + " + paye_depuis + ")"},
               {"e.montant_regle", "(e.montant_regle - " + paye_depuis + ")"}};
    // All start from the same unpaid condition, and PAYE is its exact negation, in brackets so
    // that NOT covers the whole of it. An invoice due on the day itself is not yet late: the test
    // for ECHU is strict and NON_ECHU takes the equal case.
    l.filtres.insert(l.filtres.end(),
                     {{{"IMPAYE", "CREDIT", "RESTE"}, due, a_traduire("non réglées")},
                      {{"PAS_UN_FRANC"}, due + " AND e.montant_regle = 0", a_traduire("sans aucun paiement")},
                      {{"PARTIEL"}, due + " AND e.montant_regle > 0", a_traduire("réglées en partie")},
                      {{"PAYE"}, "NOT (" + due + ")", a_traduire("entièrement réglées")},
                      {{"ECHU"}, due + " AND SUBSTR(e.date_echeance, 1, 10) < '{jour}'", a_traduire("en retard")},
                      {{"NON_ECHU"}, due + " AND SUBSTR(e.date_echeance, 1, 10) >= '{jour}'", a_traduire("pas encore échues")}});
    return l;
}

// Adds to a list of headers the filter on those still waiting for their next step, plus its
// counterpart for those that have had it. `titre` names the waiting ones.
Liste attendus(Liste l, const char* titre) {
    // The kind is read from the list's id, so renaming an id changes which conditions apply here.
    // Orders match on the beginning, notes on the whole id.
    const bool commande = std::string_view(l.id).starts_with("commandes"),
               bon = std::string_view(l.id) == "livraisons" || std::string_view(l.id) == "receptions";
    l.du_le = l.jour;  // « de plus d'un mois »
    // A delivery or reception note waits until it is invoiced. An order waits while its status is
    // open and at least one line is not fully delivered: lines at 10 of 10 and 2 of 5 keep it
    // waiting. Other documents go by status alone. Each branch closes the bracket of the status
    // list itself.
    const std::string attend =
        bon ? "e.deja_facture = 0 AND e.statut NOT IN ('ANNULE', 'BROUILLON')"
            : std::string("e.statut NOT IN ('TRANSFORME', 'LIVRE', 'REGLE'") +
                  (commande ? ", 'ANNULE', 'BROUILLON') AND EXISTS (SELECT 1 FROM lignes_documents l WHERE"
                              " l.document_numero = e.numero AND l.deleted = 0 AND l.quantite_commandee > l.quantite_livree)"
                            : ")");
    l.filtres.push_back({{"NON_TRANSFORME", "EN_COURS", "BLOQUE"}, attend, titre});
    if (commande) {
        l.champs.push_back(livraison_prevue());
        l.filtres.push_back(livraison_passee(attend));
        // Still waiting, yet something has come: one line with a delivered quantity is enough.
        l.filtres.push_back({{"PARTIEL"},
                             attend + " AND EXISTS (SELECT 1 FROM lignes_documents l WHERE l.document_numero = e.numero AND"
                                      " l.deleted = 0 AND l.quantite_livree > 0)",
                             a_traduire("livrées en partie")});
    }
    Filtre suivis{commande ? Mots{"TRANSFORME", "RECU", "LIVRE"} : Mots{"TRANSFORME"}, "e.statut IN ('TRANSFORME', 'LIVRE')",
                  commande ? a_traduire("déjà livrées") : a_traduire("transformés")};
    // For notes the invoiced flag decides, not the status, to mirror the waiting condition above.
    if (bon) suivis = {{"TRANSFORME", "FACTURE"}, "e.deja_facture = 1", a_traduire("déjà facturés")};
    l.filtres.push_back(suivis);
    return l;
}

}  // namespace assistant::listes
