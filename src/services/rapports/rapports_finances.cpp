// Money over a period: receipts, taxes, expenses, result and payroll.

#include "base/textes.h"
#include "services/caisse/tickets_service.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/rapports/pieces_rapports.h"
#include "utils/affichage.h"

#include <cmath>

namespace rapports {

namespace {

using namespace vn_theme;

// Serves both as the choices of the filter and as the dictionary of nommer_statuts. The empty
// value comes first because a filter opens on its first entry, and it stands for no restriction.
const std::vector<Entree> STATUTS = {{a_traduire("Tous statuts"), ""},
                                     {a_traduire("Brouillon"), "BROUILLON"},
                                     {a_traduire("Validé"), "VALIDE"},
                                     {a_traduire("Payé"), "PAYE"},
                                     {a_traduire("Annulé"), "ANNULE"}};
// Shared by the reports of expenses and payroll, which read the choice back through
// choisi("statut"). It copies STATUTS, so it has to be defined after it.
const Filtre STATUT{.genre = Filtre::CHOIX, .libelle = a_traduire("Statut"), .nom = "statut", .entrees = STATUTS, .largeur = 120};

// Overwrites the code with its translated label in the row itself. Any test on a code such as
// "BROUILLON" must therefore be made before this call, or on a copy taken before it. A code that
// is not in STATUTS stays as it is.
void nommer_statuts(std::vector<Row>& rows) {
    for (Row& r : rows)
        for (const Entree& statut : STATUTS)
            if (!statut.valeur.empty() && r["statut"].vue() == statut.valeur) {
                // From here the row holds a label, which must not be compared with the codes that
                // follow.
                r.mettre("statut", tr(statut.libelle));
                break;
            }
}

// One row a month, with receipts and payments out side by side. The cards above the table are
// summed from the same rows as its total line, so the two agree.
Reponse recettes_mensuelles(DatabaseWorker& db, const Demande& d) {
    const auto rows = indicateurs::recettes_par_mois(db, d.periode, d.recherche);
    Reponse r = mettre_en_tableau(tr("RAPPORT DES RECETTES — ENCAISSEMENTS ET DÉCAISSEMENTS"),
                                  {{"mois", a_traduire("Mois"), Donnee::MOIS, 80},
                                   {"encaisse", a_traduire("Encaissements"), Donnee::MONTANT, 150},
                                   {"nb_enc", a_traduire("Nb enc."), Donnee::ENTIER, 70},
                                   {"decaisse", a_traduire("Décaissements"), Donnee::MONTANT, 150},
                                   {"nb_dec", a_traduire("Nb déc."), Donnee::ENTIER, 70},
                                   {"solde", a_traduire("Solde"), Donnee::MONTANT, 150}},
                                  rows);
    totaliser(r.tableau, {"encaisse", "nb_enc", "decaisse", "nb_dec", "solde"});
    // With no screen named, a double click asks for the pieces behind the row; the month is the
    // key that recettes_du_mois gets back.
    ouvrir(r, rows, "", "mois");
    // The last figure counts both directions: 12 receipts and 5 payments out show 17.
    r.tableau.figures = {{tr("Encaissements"), somme(rows, "encaisse"), Donnee::MONTANT},
                         {tr("Décaissements"), somme(rows, "decaisse"), Donnee::MONTANT},
                         {tr("Solde de la période"), somme(rows, "solde"), Donnee::MONTANT},
                         {tr("Règlements"), somme(rows, "nb_enc") + somme(rows, "nb_dec"), Donnee::ENTIER}};
    // As in the list of pieces, a search leaves only part of the money, and the remark about the
    // rest would no longer fit the balance.
    if (d.recherche.empty()) r.tableau.remarque = indicateurs::autre_argent(db, d.periode).remarque(somme(rows, "solde"));
    return r;
}
// Cuts the month to the period asked for, so that the pieces cover the same days as the row: in a
// report that starts on 2026-03-10, the row of March opens on the payments from the 10th on. The
// search goes along for the same reason.
Reponse recettes_du_mois(DatabaseWorker& db, const Demande& d, const Value& mois) {
    return recettes(db, du_mois(d.periode, mois.texte()), d.recherche);
}

// Shows tax collected against tax deductible by month, and says in words which way each balance
// goes. The totals are worked out first, since the cards and the total line need the net of the
// whole period.
Reponse tva(DatabaseWorker& db, const Demande& d) {
    auto rows = indicateurs::tva_par_mois(db, d.periode);
    const double collectee = somme(rows, "tva_coll"), deductible = somme(rows, "tva_ded"), nette = collectee - deductible;
    // One rule for the rows and for the total line: above zero is to be paid, below zero is a
    // credit, and exactly zero is neither.
    const auto sens = [](double net) { return net > 0 ? tr("À PAYER") : net < 0 ? tr("CRÉDIT") : tr("NUL"); };
    // Written into the rows before the table is built from them.
    for (Row& r : rows) r.mettre("sens", sens(r.reel("net")));
    Reponse r = mettre_en_tableau(tr("RÉCAPITULATIF TVA"),
                                  {{"mois", a_traduire("Mois"), Donnee::MOIS, 90},
                                   {"tva_coll", a_traduire("TVA collectée"), Donnee::MONTANT, 140},
                                   {"tva_ded", a_traduire("TVA déductible"), Donnee::MONTANT, 140},
                                   {"net", a_traduire("Solde net"), Donnee::ECART, 130},
                                   {"sens", a_traduire("Sens"), Donnee::TEXTE, 80}},
                                  rows);
    totaliser(r.tableau, {"tva_coll", "tva_ded", "net"});
    // Relies on the order of the columns: index 3 is the net and the last one is the word. Moving
    // or adding a column means changing this line. With 500 collected and 700 deductible the net
    // is -200, and the word is that of a credit. Without rows there is no total to qualify.
    if (!rows.empty()) r.tableau.totaux.back() = sens(r.tableau.totaux[3].reel());
    ouvrir(r, rows, "", "mois");
    // The net is shown on one of two cards, never as a negative number. For a net of -200 the
    // amount due is 0 and the credit 200; for a net of 200 the amount due is 200 and the credit a
    // dash.
    r.tableau.figures = {{tr("TVA collectée"), collectee, Donnee::MONTANT},
                         {tr("TVA déductible"), deductible, Donnee::MONTANT},
                         {tr("TVA nette due"), std::max(nette, 0.0), Donnee::MONTANT},
                         {tr("Solde créditeur"), nette < 0 ? Value(-nette) : Value("—"), Donnee::MONTANT}};
    r.tableau.remarque = indicateurs::ce_que_les_livres_attendent(db, d.periode);
    // With a single month the detail by tax goes in front of the remark already set. The space is
    // added only when there is something to separate.
    if (rows.size() == 1)  // the month that is declared
        if (const std::string taxes = indicateurs::par_taxe(db, d.periode); !taxes.empty())
            r.tableau.remarque = taxes + (r.tableau.remarque.empty() ? "" : " ") + r.tableau.remarque;
    return r;
}
// Goes through the same cut by du_mois as the receipts, so a month at the edge of the period lists
// only its days inside it.
Reponse taxes_du_mois(DatabaseWorker& db, const Demande& d, const Value& mois) {
    return taxes(db, du_mois(d.periode, mois.texte()));
}

// The label is what the user reads; the code is what comes back in `choix` and goes to the query.
// These entries follow the fixed one for all categories.
std::vector<Entree> categories(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    for (const Row& c : indicateurs::categories_depenses_utilisees(db)) entrees.push_back({c.texte("libelle"), c.texte("code")});
    return entrees;
}
/// For the journal, with what was spent on and how it was paid.
template <bool JOURNAL>
Reponse depenses(DatabaseWorker& db, const Demande& d) {
    // Both filters are read by the names given in DEPENSES_DETAILLEES; a name changed on one side
    // only would no longer find the choice.
    auto rows = indicateurs::depenses(
        db, {.periode = d.periode, .statut = d.choisi("statut"), .categorie = d.choisi("categorie"), .recherche = d.recherche});
    // This test and the count below read status codes, so they have to precede nommer_statuts.
    const bool brouillons = std::ranges::any_of(rows, [](const Row& r) { return r["statut"].vue() == "BROUILLON"; });
    // The journal counts the expenses that are paid, the report those that are reimbursed; the
    // label of the last card changes with it.
    const auto comptees =
        std::ranges::count_if(rows, [](const Row& r) { return JOURNAL ? r["statut"].vue() == "PAYE" : r.vrai("est_rembourse"); });
    nommer_statuts(rows);
    for (Row& r : rows) r.mettre("mode", tr(r.texte("mode")));
    std::vector<ColonneTableau> colonnes = {{"numero", a_traduire("N°"), Donnee::TEXTE, 105},
                                            {"date_depense", a_traduire("Date"), Donnee::DATE, 90},
                                            {"libelle", a_traduire("Libellé"), Donnee::TEXTE, 200},
                                            {"beneficiaire", a_traduire("Bénéficiaire"), Donnee::TEXTE, 120, "—"},
                                            {"montant_ht", a_traduire("Montant HT"), Donnee::MONTANT, 110},
                                            {"montant_ttc", a_traduire("Montant TTC"), Donnee::MONTANT, 110},
                                            {"statut", a_traduire("Statut"), Donnee::TEXTE, 80, "—"}};
    // The later position is filled first, so that both indexes refer to the list as written above.
    // The category then lands before the beneficiary and the mode after it: libelle,
    // categorie_libelle, beneficiaire, mode, montant_ht. In the other order the mode would end up
    // before the beneficiary.
    if (JOURNAL) {
        colonnes.insert(colonnes.begin() + 4, {"mode", a_traduire("Mode paiement"), Donnee::TEXTE, 110, "—"});
        colonnes.insert(colonnes.begin() + 3, {"categorie_libelle", a_traduire("Catégorie"), Donnee::TEXTE, 120, "—"});
    }
    Reponse r = mettre_en_tableau(JOURNAL ? tr("JOURNAL DES DÉPENSES") : tr("RAPPORT DES DÉPENSES"), std::move(colonnes), rows);
    totaliser(r.tableau, {"montant_ht", "montant_ttc"});
    // Each row is a record of its own, so it opens on the expense itself and the report needs no
    // list of pieces.
    ouvrir(r, rows, "depenses", "id");
    // These sums take every row listed, whatever its status, which is why the remark below
    // mentions drafts.
    r.tableau.figures = {{tr("Total HT"), somme(rows, "montant_ht"), Donnee::MONTANT},
                         {tr("Total TTC"), somme(rows, "montant_ttc"), Donnee::MONTANT},
                         {tr("Nb dépenses"), std::ssize(rows), Donnee::ENTIER},
                         {JOURNAL ? tr("Payées") : tr("Remboursées"), comptees, Donnee::ENTIER}};
    // Said only when no status is chosen: otherwise the filter already tells whether drafts are in
    // the list.
    if (brouillons && d.choisi("statut").empty())
        r.tableau.remarque = tr("Brouillons compris : le résultat ne les compte pas encore.");
    return r;
}

// One row a month, with sales, purchases, expenses and the result they leave. The result is read
// from the rows as the query gives it, not worked out again here.
Reponse resultat_mensuel(DatabaseWorker& db, const Demande& d) {
    const auto rows = indicateurs::resultat_par_mois(db, d.periode);
    Reponse r = mettre_en_tableau(tr("RAPPORT RÉSULTAT — VENTES / ACHATS / DÉPENSES"),
                                  {{"mois", a_traduire("Mois"), Donnee::MOIS, 80},
                                   {"ventes", a_traduire("Ventes TTC"), Donnee::MONTANT, 130},
                                   {"achats", a_traduire("Achats TTC"), Donnee::MONTANT, 130},
                                   {"depenses", a_traduire("Dépenses"), Donnee::MONTANT, 130},
                                   {"resultat", a_traduire("Résultat"), Donnee::MONTANT, 130}},
                                  rows);
    totaliser(r.tableau, {"ventes", "achats", "depenses", "resultat"});
    ouvrir(r, rows, "", "mois");
    r.tableau.figures = {{tr("Ventes"), somme(rows, "ventes"), Donnee::MONTANT},
                         {tr("Achats"), somme(rows, "achats"), Donnee::MONTANT},
                         {tr("Dépenses"), somme(rows, "depenses"), Donnee::MONTANT},
                         {tr("Résultat"), somme(rows, "resultat"), Donnee::MONTANT}};
    // The texts come without a full stop, so it is added here, and again after the margin.
    r.tableau.remarque = tr(indicateurs::CE_QU_EST_LE_RESULTAT) + ".";
    // An empty margin adds no sentence, nor a stray space.
    if (const std::string marge = indicateurs::marge_sur_le_vendu(db, d.periode); !marge.empty())
        r.tableau.remarque += " " + marge + ".";
    return r;
}
// Opens the month as signed pieces, where purchases and expenses are negative so that the list
// adds up to the result of the row.
Reponse resultat_du_mois(DatabaseWorker& db, const Demande& d, const Value& mois) {
    return resultat(db, du_mois(d.periode, mois.texte()));
}

// Compares the code, so it holds only for rows that nommer_statuts has not yet changed.
bool est_annule(const Row& r) {
    return r["statut"].vue() == "ANNULE";
}

/// Under the payslips listed in `r`, what those come to that count: neither drafts nor cancelled ones, which are told apart,
/// unless the user has chosen them.
void compter_bulletins(Reponse& r, const Demande& d, std::vector<Row> rows, const std::vector<std::string_view>& colonnes,
                       const std::vector<std::pair<const char*, std::string_view>>& figures) {
    // Creates the total line over all rows of the table. The columns concerned are then
    // overwritten below with sums that leave out what does not count.
    totaliser(r.tableau, colonnes);
    std::vector<std::string> ecartes;
    // When the user has chosen a status, nothing is set apart: a list of drafts is totalled as
    // drafts. Otherwise, of five payslips of 1000 gross with one draft and one cancelled, the
    // total is 3000, the count is 3, and two sentences tell of 1000 each.
    if (d.choisi("statut").empty())
        for (const auto& [statut, phrase] :
             {std::pair{"BROUILLON", a_traduire("Brouillons, qui ne comptent pas encore : {n}, pour {montant} bruts.")},
              {"ANNULE", a_traduire("Bulletins annulés, qui ne comptent pas : {n}, pour {montant} bruts.")}}) {
            // Brings the payslips that count to the front in their order and returns the range of
            // the others. The comparison is on codes, so `rows` must be the copy made before the
            // labels were put in.
            const auto autres = std::ranges::stable_partition(rows, [&](const Row& b) { return b["statut"].vue() != statut; });
            // Copied before the erase, which destroys the rows that the range points to.
            const std::vector<Row> mis_a_part(autres.begin(), autres.end());
            rows.erase(autres.begin(), autres.end());
            if (!mis_a_part.empty())
                ecartes.push_back(
                    tr(phrase, {{"n", mis_a_part.size()}, {"montant", affichage::montant(somme(mis_a_part, "salaire_brut"))}}));
        }
    // Totals stand at the index of their column, and columns are recognised by name. Those not
    // asked for keep what totaliser gave them.
    for (std::size_t i = 0; i < r.tableau.totaux.size(); ++i)
        if (std::ranges::count(colonnes, r.tableau.colonnes[i].nom)) r.tableau.totaux[i] = somme(rows, r.tableau.colonnes[i].nom);
    // A figure may sum a column that the table does not show, as long as the rows hold it.
    for (const auto& [nom, colonne] : figures) r.tableau.figures.push_back({tr(nom), somme(rows, colonne), Donnee::MONTANT});
    // Counts what remains after the drafts and cancelled ones were removed, so it can be lower
    // than the number of rows on screen.
    r.tableau.figures.push_back({tr("Nb bulletins"), std::ssize(rows), Donnee::ENTIER});
    r.tableau.remarque = joindre(ecartes, " ");
}

// Lists the payslips found but totals only those that count. Two sets of rows are needed for that:
// one with labels for the table and one with codes for compter_bulletins.
Reponse paie(DatabaseWorker& db, const Demande& d) {
    auto rows = indicateurs::bulletins_paie(db, {.periode = d.periode, .statut = d.choisi("statut"), .employe = d.recherche});
    // Taken before nommer_statuts. With labels in place of codes no draft would be recognised, and
    // all would be counted in the totals.
    const auto bulletins = rows;
    nommer_statuts(rows);
    Reponse r = mettre_en_tableau(tr("LIVRE DE PAIE"),
                                  {{"numero", a_traduire("N° Bulletin"), Donnee::TEXTE, 105},
                                   {"employe", a_traduire("Employé"), Donnee::TEXTE, 180},
                                   {"periode_debut", a_traduire("Période début"), Donnee::DATE, 95, "—"},
                                   {"salaire_brut", a_traduire("Salaire brut"), Donnee::MONTANT, 95},
                                   {"cotisations_salariales", a_traduire("Retenues sal."), Donnee::MONTANT, 95},
                                   {"impot_revenu", a_traduire("IR"), Donnee::MONTANT, 75},
                                   {"salaire_net", a_traduire("Net à payer"), Donnee::MONTANT, 95},
                                   {"statut", a_traduire("Statut"), Donnee::TEXTE, 80, "—"}},
                                  rows);
    // The rows open on the payslip itself by its id, which is not among the columns but has to be
    // in the rows.
    ouvrir(r, rows, "paie", "id");
    // The employer's contributions appear only as a card: they are summed from the rows and have
    // no column in the table.
    compter_bulletins(r, d, bulletins, {"salaire_brut", "cotisations_salariales", "impot_revenu", "salaire_net"},
                      {{a_traduire("Masse salariale brute"), "salaire_brut"},
                       {a_traduire("Salaires nets"), "salaire_net"},
                       {a_traduire("Charges patronales"), "cotisations_patronales"}});
    return r;
}

// Only active employees are offered. The payslips of the others can still appear when no employee
// is chosen, since the query does not depend on this list.
std::vector<Entree> employes(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    for (const Row& e : db.fetch_all("SELECT code, nom_complet FROM view_employes WHERE est_actif = 1 ORDER BY nom_complet"))
        entrees.push_back({e.texte("code") + " — " + e.texte("nom_complet"), e.texte("code")});
    return entrees;
}
/// The payslips whose whole period lies in that one; cancelled ones, which nobody is owed, when they are chosen.
Reponse grand_livre_employes(DatabaseWorker& db, const Demande& d) {
    auto rows = indicateurs::bulletins_paie(db, {.periode = d.periode, .statut = d.choisi("statut")});
    // The end is cut to the day, so that it compares as text with the cut end of a payslip.
    const std::string employe = d.choisi("employe"), fin = d.periode.fin.substr(0, 10);
    // Three things drop a payslip: another employee than the one chosen, a cancellation when no
    // status is chosen, and an end after that of the period. With a period that ends on
    // 2026-03-31, a payslip from 2026-03-15 to 2026-04-14 goes. An empty employee or an empty end
    // sets no limit.
    std::erase_if(rows, [&](const Row& r) {
        return (!employe.empty() && r["employe_code"].vue() != employe) || (d.choisi("statut").empty() && est_annule(r)) ||
               (!fin.empty() && r.texte("periode_fin").substr(0, 10) > fin);
    });
    // Copied after the filter, so that the totals match the list, and before the labels, so that
    // the codes can still be read.
    const auto bulletins = rows;
    nommer_statuts(rows);
    Reponse r = mettre_en_tableau(tr("GRAND LIVRE EMPLOYÉS"),
                                  {{"periode_fin", a_traduire("Date"), Donnee::DATE, 90},
                                   {"numero", a_traduire("N° Bulletin"), Donnee::TEXTE, 130},
                                   {"employe", a_traduire("Employé"), Donnee::TEXTE, 180},
                                   {"salaire_brut", a_traduire("Brut"), Donnee::MONTANT, 110},
                                   {"total_retenues", a_traduire("Retenues"), Donnee::MONTANT, 110},
                                   {"salaire_net", a_traduire("Net"), Donnee::MONTANT, 110},
                                   {"statut", a_traduire("Statut"), Donnee::TEXTE, 80, "—"}},
                                  rows);
    ouvrir(r, rows, "paie", "id");
    // Without a chosen status the cancelled payslips are already gone, so only drafts can be told
    // apart in the remark.
    compter_bulletins(r, d, bulletins, {"salaire_brut", "total_retenues", "salaire_net"},
                      {{a_traduire("Total brut"), "salaire_brut"},
                       {a_traduire("Total retenues"), "total_retenues"},
                       {a_traduire("Total net"), "salaire_net"}});
    return r;
}

}  // namespace

// The four colours follow the four figures set by recettes_mensuelles, in that order, and the
// graph names two of its columns. The pieces are payments rather than documents, so the right to
// see them is that on reglements instead of the default.
const Rapport RECETTES = {
    .id = "rapport_recettes",
    .onglet = a_traduire("Recettes"),
    .filtres = {PERIODE, {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Tiers…")}},
    .lire = recettes_mensuelles,
    .puces = {SUCCESS, WARNING, BLUE, BLUE_LIGHT},
    .graphique = Graphique{a_traduire("Encaissements et décaissements par mois"), "mois", {"encaisse", "decaisse"}},
    .pieces = recettes_du_mois,
    .droit_pieces = "reglements",
    .module = Module::FACTURATION};

// The colours go with the four cards of tva: collected, deductible, due, credit. The pieces keep
// the default right, that on documents.
const Rapport TVA = {.id = "rapport_tva",
                     .onglet = a_traduire("Récap. TVA"),
                     .filtres = {PERIODE},
                     .lire = tva,
                     .puces = {DANGER, SUCCESS, WARNING, BLUE},
                     .pieces = taxes_du_mois,
                     .module = Module::FACTURATION};

// The search has to stay the last filter, because the journal below changes its hint through
// back(). The name "categorie" is the one that depenses reads.
const Rapport DEPENSES_DETAILLEES = {
    .id = "rapport_depenses",
    .onglet = a_traduire("Dépenses"),
    .filtres = {STATUT,
                {.genre = Filtre::CHOIX,
                 .libelle = a_traduire("Catégorie"),
                 .nom = "categorie",
                 .entrees = {{a_traduire("Toutes catégories"), ""}},
                 .lire = categories,
                 .largeur = 165},
                PERIODE,
                {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Bénéficiaire/libellé…"), .largeur = 170}},
    .lire = depenses<false>,
    .puces = {BLUE, DANGER, BLUE_LIGHT, SUCCESS},
    .etat = "statut"};

// Starts from a copy and changes only the identifier, the hint of the search and the function, so
// a filter or colour changed above changes here too. It must stay below DEPENSES_DETAILLEES:
// objects of one file are initialised in the order of their definitions, and a copy made earlier
// would be empty.
const Rapport JOURNAL_DEPENSES = [] {
    Rapport journal = DEPENSES_DETAILLEES;
    journal.id = "journal_depenses";
    journal.filtres.back().libelle = a_traduire("Libellé / bénéficiaire…");
    journal.lire = depenses<true>;
    return journal;
}();

// The name given to the period is not a key to be read here: it makes the filter offer whole
// months and years. The series of the graph are columns of resultat_mensuel, without the result
// itself.
const Rapport RESULTAT = {
    .id = "rapport_resultat",
    .onglet = a_traduire("Résultat"),
    .filtres = {{.genre = Filtre::PERIODE, .nom = "au_choix"}},
    .lire = resultat_mensuel,
    .puces = {SUCCESS, WARNING, DANGER, BLUE},
    .graphique = Graphique{a_traduire("Ventes, achats et dépenses par mois (TTC)"), "mois", {"ventes", "achats", "depenses"}},
    .pieces = resultat_du_mois,
    .module = Module::FACTURATION};

// Three figures are passed by paie and compter_bulletins adds the count, which makes the four that
// the colours match. Salaries have a right of their own, so the screen that holds the report is
// not enough to see it.
const Rapport LIVRE_DE_PAIE = {
    .id = "livre_de_paie",
    .onglet = a_traduire("Livre de paie"),
    .filtres = {STATUT, {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Employé…"), .largeur = 160}, PERIODE},
    .lire = paie,
    .puces = {BLUE, SUCCESS, DANGER, BLUE_LIGHT},
    .etat = "statut",
    .droit = "bulletins_paie",
    .module = Module::PAIE_RH};

// The name "employe" is the key that grand_livre_employes reads, and the empty first entry is what
// it takes for everyone. The employees that follow are read from the base by employes.
const Rapport GRAND_LIVRE_EMPLOYES = {.id = "grand_livre_employes",
                                      .onglet = a_traduire("Grand Livre Employés"),
                                      .filtres = {{.genre = Filtre::CHOIX,
                                                   .libelle = a_traduire("Employé"),
                                                   .nom = "employe",
                                                   .entrees = {{a_traduire("Tous les employés"), ""}},
                                                   .lire = employes,
                                                   .largeur = 200},
                                                  PERIODE,
                                                  STATUT},
                                      .lire = grand_livre_employes,
                                      .puces = {BLUE, DANGER, SUCCESS, BLUE_LIGHT},
                                      .etat = "statut",
                                      .droit = "bulletins_paie",
                                      .module = Module::PAIE_RH};

}  // namespace rapports
