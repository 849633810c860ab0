// Who owes what, what each party sold or bought month by month, and the stock.

#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/rapports/pieces_rapports.h"
#include "services/stock/depots.h"
#include "utils/mois.h"

namespace rapports {

namespace {

using namespace vn_theme;
using indicateurs::FiltreBalance;
using indicateurs::Mensuel;

// This filter and the next are shared by reports further down. They are defined first because
// objects in one source file are initialised in order, and those reports copy them.
const Filtre CLIENT_CHERCHE{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Client…")};
const Filtre FOURNISSEUR_CHERCHE{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Fournisseur…")};

// Balances -------------------------------------------------------------------------------------------------------------------

Reponse balance(DatabaseWorker& db, const Demande& d, tiers_model::Type type) {
    // One function serves both sides; this flag picks the wording of title and columns and,
    // further down, which four figures are shown.
    const bool clients = type == indicateurs::CLIENT;
    const std::string parmi = d.choisi("parmi");
    // The choices of both reports are translated here: "EN_RETARD" is offered for clients,
    // "A_PAYER" for suppliers, "DOIVENT" for both. An empty or unknown value falls through to
    // everyone, so a new choice needs its own branch or it would filter nothing.
    const auto rows = indicateurs::balance(db, type,
                                           {.periode = d.periode,
                                            .perimetre = d.perimetre,
                                            .recherche = d.recherche,
                                            .parmi = parmi == "DOIVENT"     ? FiltreBalance::DOIVENT
                                                     : parmi == "EN_RETARD" ? FiltreBalance::EN_RETARD
                                                     : parmi == "A_PAYER"   ? FiltreBalance::SOUS_31_JOURS
                                                                            : FiltreBalance::TOUS});
    Reponse r =
        mettre_en_tableau(clients ? tr("BALANCE CLIENTS") : tr("BALANCE FOURNISSEURS"),
                          {{"code", a_traduire("Code"), Donnee::TEXTE, 80},
                           {"raison_sociale", clients ? a_traduire("Client") : a_traduire("Fournisseur"), Donnee::TEXTE, 200},
                           {"nb_fac", a_traduire("Nb factures"), Donnee::ENTIER, 80},
                           {"total", a_traduire("Total TTC"), Donnee::MONTANT, 130},
                           {"regle", clients ? a_traduire("Encaissé") : a_traduire("Payé"), Donnee::MONTANT, 120},
                           {"du", a_traduire("Dû à ce jour"), Donnee::MONTANT, 130},
                           {"du_echu", a_traduire("Dont échu"), Donnee::MONTANT, 120},
                           {"derniere", a_traduire("Dernière fact."), Donnee::DATE, 100, "—"}},
                          rows);
    // The total line adds up whole columns, negative balances included, so its amount due can
    // differ from the first figure, which counts positive balances alone.
    totaliser(r.tableau, {"nb_fac", "total", "regle", "du", "du_echu"});
    // The party's id becomes the link of its line and reaches the report's `pieces` function as
    // `id`.
    ouvrir(r, rows, "", "tiers_id");
    double du = 0;
    std::int64_t doivent = 0;
    // Parties with a zero or negative balance are left out of both the sum and the count. With
    // 300, -50 and 0 due, `du` is 300 and `doivent` is 1, while the column itself adds up to 250.
    for (const Row& row : rows)
        if (row.reel("du") > 0) du += row.reel("du"), ++doivent;
    const double echu = somme(rows, "du_echu");
    // Shows a dash for an exact zero. Both branches build a `Value` because the conditional needs
    // one common type for text and number.
    const auto ou_rien = [](double montant) { return montant == 0 ? Value("—") : Value(montant); };
    // The average divides by the parties that owe, not by all those listed: 300 and 100 due by two
    // clients out of ten gives 200. With nobody owing, the test avoids a division by zero and the
    // figure becomes a dash.
    r.tableau.figures =
        clients ? std::vector<FigureTableau>{{tr("Total créances"), du, Donnee::MONTANT},
                                             {tr("Dont échues"), ou_rien(echu), Donnee::MONTANT},
                                             {tr("Clients endettés"), doivent, Donnee::ENTIER},
                                             {tr("Encours moyen"), ou_rien(doivent ? du / double(doivent) : 0), Donnee::MONTANT}}
                : std::vector<FigureTableau>{{tr("Total dettes"), du, Donnee::MONTANT},
                                             {tr("Fournisseurs dus"), doivent, Donnee::ENTIER},
                                             {tr("Total achats"), somme(rows, "total"), Donnee::MONTANT},
                                             {tr("Payé total"), somme(rows, "regle"), Donnee::MONTANT}};
    // Tells the reader that the columns do not share one time span: invoices and their payments
    // follow the period chosen, the amount due is today's.
    r.tableau.remarque =
        tr("Factures de la période et ce qui les a réglées ; ce qui est dû l'est à ce jour, avances et avoirs déduits.");
    return r;
}
Reponse balance_clients(DatabaseWorker& db, const Demande& d) {
    return balance(db, d, indicateurs::CLIENT);
}
Reponse balance_fournisseurs(DatabaseWorker& db, const Demande& d) {
    return balance(db, d, indicateurs::FOURNISSEUR);
}
Reponse dues_par_le_client(DatabaseWorker& db, const Demande& d, const Value& id) {
    // With the whole perimeter the client's full account is opened; a narrower one lists what is
    // due within it, to stay in line with the balance that was filtered the same way. The boolean
    // stands for the client side. The period of the request is not passed on.
    return d.perimetre == PerimetreVentes::TOUT ? compte(db, true, id.entier()) : dues(db, true, id.entier(), d.perimetre);
}
// The request is left unnamed because nothing in it is used: the supplier balance offers no
// perimeter filter, so the whole account is opened.
Reponse dues_au_fournisseur(DatabaseWorker& db, const Demande&, const Value& id) {
    return compte(db, false, id.entier());
}

// One column a month -----------------------------------------------------------------------------------------------------------

Reponse par_mois(std::string titre, const char* tiers, const char* total, const std::vector<std::string>& mois,
                 const std::vector<Mensuel>& entrees) {
    // Starts with two fixed columns; the months and the total are added after them. The lines
    // below are filled by position, so their values must follow this same order: code, name,
    // months, total.
    Reponse r{.tableau = {.titre = std::move(titre),
                          .colonnes = {{"code", a_traduire("Code"), Donnee::TEXTE, 80}, {"nom", tiers, Donnee::TEXTE, 200}}}};
    // These are views onto the caller's strings, not copies. They are used before the function
    // returns, while `mois` is still alive.
    std::vector<std::string_view> sommes(mois.begin(), mois.end());
    // The month's own text serves as the column key and as the key into `e.mois`, so headings,
    // cells and totals agree without a separate mapping.
    for (const auto& m : mois) r.tableau.colonnes.emplace_back(m, libelle_mois_court(m, true), Donnee::MONTANT, 115, "—");
    r.tableau.colonnes.emplace_back("total", total, Donnee::MONTANT, 125);
    sommes.push_back("total");
    for (const Mensuel& e : entrees) {
        std::vector<Value> valeurs{e.code, e.libelle};
        // A month without activity still gets a value, otherwise later cells would slide to the
        // left. For three months and 500 in the second alone, the cells are 0, 500, 0.
        for (const auto& m : mois) valeurs.emplace_back(e.mois.contains(m) ? e.mois.at(m).montant : 0.0);
        // The row total comes ready made with the entry; it is not added up again from the months.
        valeurs.emplace_back(e.total.montant);
        r.tableau.lignes.emplace_back(std::move(valeurs));
        // One link per line, added together with it so that the positions match. The screen name
        // is left empty and the id goes to the report's `pieces` function.
        r.cibles.push_back({"", e.id});
    }
    totaliser(r.tableau, sommes);
    return r;
}
// Adds up one field of the row totals, chosen by pointer to member, so amounts and counts share
// the same loop. Counts come back as a double too, and it is the caller that has them shown as
// whole numbers. An empty list gives 0.
double total(const std::vector<Mensuel>& entrees, double Mensuel::Cellule::* quoi) {
    double total = 0;
    for (const Mensuel& e : entrees) total += e.total.*quoi;
    return total;
}

Reponse clients_par_mois(DatabaseWorker& db, const Demande& d) {
    const auto mois = indicateurs::mois_entre(d.periode.debut, d.periode.fin);
    // A period that yields no month has no column to fill, so an empty answer is returned before
    // any query on sales is made.
    if (mois.empty()) return {};
    const auto entrees =
        indicateurs::ca_clients_par_mois(db, {.periode = d.periode, .perimetre = d.perimetre, .recherche = d.recherche});
    Reponse r = par_mois(tr("RAPPORT CA CLIENTS PAR MOIS"), a_traduire("Client"), a_traduire("Total CA HT"), mois, entrees);
    // Active clients are the lines of the table, so a search lowers this figure. The months
    // covered are the columns, including those where nobody bought.
    r.tableau.figures = {{tr("Clients actifs"), std::ssize(entrees), Donnee::ENTIER},
                         {tr("Mois couverts"), std::ssize(mois), Donnee::ENTIER},
                         {tr("CA HT total"), total(entrees, &Mensuel::Cellule::montant), Donnee::MONTANT},
                         {tr("Nombre de ventes"), total(entrees, &Mensuel::Cellule::nombre), Donnee::ENTIER}};
    r.tableau.remarque = sans_client(db);
    return r;
}
// Same course as for clients, without a perimeter, which the supplier report does not offer, and
// without the remark on sales that have no client.
Reponse fournisseurs_par_mois(DatabaseWorker& db, const Demande& d) {
    const auto mois = indicateurs::mois_entre(d.periode.debut, d.periode.fin);
    if (mois.empty()) return {};
    const auto entrees = indicateurs::achats_fournisseurs_par_mois(db, {.periode = d.periode, .recherche = d.recherche});
    Reponse r = par_mois(tr("RAPPORT ACHATS FOURNISSEURS PAR MOIS"), a_traduire("Fournisseur"), a_traduire("Total Achats HT"),
                         mois, entrees);
    r.tableau.figures = {{tr("Fournisseurs actifs"), std::ssize(entrees), Donnee::ENTIER},
                         {tr("Mois couverts"), std::ssize(mois), Donnee::ENTIER},
                         {tr("Achats HT total"), total(entrees, &Mensuel::Cellule::montant), Donnee::MONTANT},
                         {tr("Factures reçues"), total(entrees, &Mensuel::Cellule::nombre), Donnee::ENTIER}};
    return r;
}
Reponse ventes_au_client(DatabaseWorker& db, const Demande& d, const Value& id) {
    // Passes on the same period and perimeter as the table, so the documents listed answer to the
    // row total rather than to one month. `sens` is not given and keeps its default.
    return documents(db, {.periode = d.periode, .perimetre = d.perimetre, .tiers_id = id.entier()});
}
Reponse achats_au_fournisseur(DatabaseWorker& db, const Demande& d, const Value& id) {
    // The side must be stated here; left out, it would take the default that the client version
    // relies on.
    return documents(db, {.sens = Sens::ACHAT, .periode = d.periode, .tiers_id = id.entier()});
}

// Stock -----------------------------------------------------------------------------------------------------------------------

std::vector<Entree> depots_consultables(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    // The list holds the depots proposed for consultation, not a plain reading of the depot table.
    // The value is turned into text because filter choices travel as text.
    for (const auto& depot : depots::proposes(db, "CONSULTATION")) entrees.push_back({depot.libelle, depot.valeur.texte()});
    return entrees;
}

// Reads the stock with its filters, reduces it through `ramener_aux_siens`, translates the
// statuses and builds the table. On a first page it stops there; otherwise it adds totals, links,
// figures and a remark.
Reponse stock(DatabaseWorker& db, const Demande& d) {
    // `limite` carries the size of the first page; when it is zero, the function goes on past the
    // early return and treats the rows as the full list.
    auto rows = indicateurs::etat_stock(db, {.statut = d.choisi("statut"),
                                             .famille = d.choisi("famille"),
                                             .recherche = d.recherche,
                                             .depot_code = d.choisi("depot"),
                                             .limite = d.premieres});
    // Changes the rows in place and must come before the table, the totals and the summary, which
    // are all drawn from the same rows.
    depots::ramener_aux_siens(db, rows);
    // Built once and kept between calls. It holds the untranslated texts, and `tr` is applied at
    // each use, so a change of language is followed.
    static const std::map<std::string, const char*> ETATS = {{"RUPTURE", a_traduire("Rupture")},
                                                             {"CRITIQUE", a_traduire("Critique")},
                                                             {"NORMAL", a_traduire("Normal")},
                                                             {"SURSTOCKE", a_traduire("Surstocké")}};
    for (Row& r : rows)
        if (const auto etat = ETATS.find(r.texte("statut_stock")); etat != ETATS.end())
            r.mettre("statut_stock", tr(etat->second));
    Reponse r = mettre_en_tableau(tr("SITUATION DU STOCK"),
                                  {{"code_article", a_traduire("Code"), Donnee::TEXTE, 90},
                                   {"designation", a_traduire("Désignation"), Donnee::TEXTE, 200},
                                   {"famille_libelle", a_traduire("Famille"), Donnee::TEXTE, 110, "—"},
                                   {"stock_reel_total", a_traduire("Stock réel"), Donnee::QUANTITE, 85},
                                   {"stock_disponible", a_traduire("Disponible"), Donnee::QUANTITE, 85},
                                   {"prix_moyen_pondere", a_traduire("PMP"), Donnee::COUT, 110},
                                   {"valeur_stock_total", a_traduire("Valeur stock"), Donnee::COUT, 120},
                                   {"statut_stock", a_traduire("Statut"), Donnee::TEXTE, 80}},
                                  rows);
    // Totals here are added up from the rows, unlike the journals that get them from SQL. On a
    // first page they would cover part of the articles and mislead, so the table is returned
    // without them, and without links.
    if (d.premieres) return r;
    // Value alone is totalled: quantities of different articles may be in different units, and
    // their sum would mean nothing.
    totaliser(r.tableau, {"valeur_stock_total"});
    ouvrir(r, rows, "stock", "id");
    const auto synthese = indicateurs::synthese_stock(rows);
    // The cost columns are typed `COUT`, but this figure is typed `MONTANT`, so the value goes
    // through `cout_lisible` explicitly before it is shown.
    r.tableau.figures = {{tr("Articles total"), synthese.nb_articles, Donnee::ENTIER},
                         {tr("En rupture"), synthese.nb_rupture, Donnee::ENTIER},
                         {tr("Niveau critique"), synthese.nb_critique, Donnee::ENTIER},
                         {tr("Valeur totale"), cout_lisible(synthese.valeur), Donnee::MONTANT}};
    // The two remarks exclude each other, and the one on the user's own depots comes first. The
    // second warns that choosing a depot does not narrow the amounts to it. With neither case, no
    // remark is set.
    if (depots_autorises(db))
        r.tableau.remarque = tr("Les quantités et les valeurs sont celles de vos dépôts.");
    else if (!d.choisi("depot").empty())
        r.tableau.remarque = tr("Les quantités et les valeurs sont celles de tous les dépôts.");
    return r;
}

}  // namespace

// The values under "parmi" must be codes that `balance` knows. The perimeter is offered because
// both the table and `dues_par_le_client` take it into account.
const Rapport BALANCE_CLIENTS = {.id = "balance_clients",
                                 .onglet = a_traduire("Balance clients"),
                                 .filtres = {{.genre = Filtre::CHOIX,
                                              .libelle = a_traduire("Filtre"),
                                              .nom = "parmi",
                                              .entrees = {{a_traduire("Tous clients"), ""},
                                                          {a_traduire("Créances > 0"), "DOIVENT"},
                                                          {a_traduire("Échues seulement"), "EN_RETARD"}},
                                              .largeur = 160},
                                             CLIENT_CHERCHE,
                                             PERIODE,
                                             PERIMETRE},
                                 .lire = balance_clients,
                                 .puces = {DANGER, WARNING, BLUE, BLUE_LIGHT},
                                 .pieces = dues_par_le_client};

// "À payer ce mois" sends "A_PAYER", which `balance` reads as due within 31 days, not as the
// calendar month. There is no perimeter filter, which is why the function behind `pieces` ignores
// the request.
const Rapport BALANCE_FOURNISSEURS = {.id = "balance_fournisseurs",
                                      .onglet = a_traduire("Balance fournisseurs"),
                                      .filtres = {{.genre = Filtre::CHOIX,
                                                   .libelle = a_traduire("Filtre"),
                                                   .nom = "parmi",
                                                   .entrees = {{a_traduire("Tous fournisseurs"), ""},
                                                               {a_traduire("Dettes > 0"), "DOIVENT"},
                                                               {a_traduire("À payer ce mois"), "A_PAYER"}},
                                                   .largeur = 175},
                                                  FOURNISSEUR_CHERCHE,
                                                  PERIODE},
                                      .lire = balance_fournisseurs,
                                      .puces = {DANGER, WARNING, BLUE, SUCCESS},
                                      .pieces = dues_au_fournisseur};

// The perimeter chosen here is used twice: for the monthly amounts and for the documents opened
// from a line.
const Rapport CLIENTS_PAR_MOIS = {.id = "rapport_ca_clients_mois",
                                  .onglet = a_traduire("CA-Clients/mois"),
                                  .filtres = {PERIODE, CLIENT_CHERCHE, PERIMETRE},
                                  .lire = clients_par_mois,
                                  .puces = {BLUE, BLUE_LIGHT, SUCCESS, WARNING},
                                  .pieces = ventes_au_client};

const Rapport FOURNISSEURS_PAR_MOIS = {.id = "rapport_achats_fournisseurs_mois",
                                       .onglet = a_traduire("Fournisseurs/Achats"),
                                       .filtres = {PERIODE, FOURNISSEUR_CHERCHE},
                                       .lire = fournisseurs_par_mois,
                                       .puces = {BLUE, BLUE_LIGHT, SUCCESS, WARNING},
                                       .pieces = achats_au_fournisseur};

// The status values are the codes that `stock` passes to the query, not the labels it later puts
// in the rows. `premiere_page` goes with the early return in `stock`, and families and depots are
// read from the database beside their fixed empty choice.
const Rapport STOCK = {.id = "rapport_stock",
                       .onglet = a_traduire("Situation de stock"),
                       .filtres = {{.genre = Filtre::CHOIX,
                                    .libelle = a_traduire("Statut"),
                                    .nom = "statut",
                                    .entrees = {{a_traduire("Tous statuts"), ""},
                                                {a_traduire("Rupture"), "RUPTURE"},
                                                {a_traduire("Critique"), "CRITIQUE"},
                                                {a_traduire("Normal"), "NORMAL"},
                                                {a_traduire("Surstocké"), "SURSTOCKE"}},
                                    .largeur = 130},
                                   {.genre = Filtre::CHOIX,
                                    .libelle = a_traduire("Famille"),
                                    .nom = "famille",
                                    .entrees = {{a_traduire("Toutes familles"), ""}},
                                    .lire = familles_en_stock,
                                    .largeur = 180},
                                   {.genre = Filtre::CHOIX,
                                    .libelle = a_traduire("Dépôt"),
                                    .nom = "depot",
                                    .entrees = {{a_traduire("Tous dépôts"), ""}},
                                    .lire = depots_consultables},
                                   {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Article…")}},
                       .lire = stock,
                       .puces = {BLUE, DANGER, WARNING, SUCCESS},
                       .etat = "statut_stock",
                       .premiere_page = true};

}  // namespace rapports
