/*
 * Turns rows of indicators into the table of a report, and decides which reports a screen offers.
 * `mettre_en_tableau` comes before totals, because these are placed by the position of its
 * columns. For long lists, `Premieres` carries rows, sums and a count from step to step: `lire`
 * once or more, `meler` if lists are joined, `mettre_en_tableau` on its rows, then `conclure`. The
 * database computes those sums, so they also cover rows that are cut off.
 */
#include "services/rapports/mise_en_tableau.h"

#include "base/nombres.h"
#include "modules/types_documents.h"
#include "services/caisse/reglages_pos.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "utils/affichage.h"

#include <algorithm>

namespace rapports {

// A choice that was not made and one made of empty text both give "".
std::string Demande::choisi(std::string_view nom) const {
    const auto trouve = choix.find(nom);
    return trouve == choix.end() ? "" : trouve->second;
}

Reponse mettre_en_tableau(std::string titre, std::vector<ColonneTableau> colonnes, const std::vector<Row>& rows) {
    // Hidden columns go first, so that the values of a row keep the same positions as the columns
    // left.
    std::erase_if(colonnes, [](const ColonneTableau& c) { return est_cachee(c); });
    Reponse r{.tableau = {.titre = std::move(titre), .colonnes = std::move(colonnes)}};
    r.tableau.lignes.reserve(rows.size());
    for (const Row& row : rows) {
        std::vector<Value> valeurs;
        valeurs.reserve(r.tableau.colonnes.size());
        for (const auto& colonne : r.tableau.colonnes) valeurs.push_back(row[colonne.nom]);
        r.tableau.lignes.emplace_back(std::move(valeurs));
    }
    return r;
}

// A name that is not among the columns, such as a hidden one, is passed over. If the first column
// is summed, its sum replaces "TOTAL".
void totaliser(Tableau& tableau, const std::vector<std::string_view>& colonnes) {
    if (tableau.lignes.empty()) return;
    tableau.totaux.assign(tableau.colonnes.size(), {});
    tableau.totaux.front() = tr("TOTAL");
    for (std::size_t i = 0; i < tableau.colonnes.size(); ++i) {
        if (std::ranges::find(colonnes, tableau.colonnes[i].nom) == colonnes.end()) continue;
        double total = 0;
        for (const auto& ligne : tableau.lignes) total += ligne.valeurs[i].reel();
        // Rounding removes the noise of adding doubles: 0.1 + 0.2 gives 0.3, not
        // 0.30000000000000004.
        tableau.totaux[i] = arrondi(total, 6);
    }
}

double somme(const std::vector<Row>& rows, std::string_view colonne) {
    double total = 0;
    for (const Row& r : rows) total += r.reel(colonne);
    return total;
}

// `premieres` wins even for a spreadsheet or paper; without it these two get 0, all rows, and the
// screen gets 50,000.
std::int64_t montrees(const Demande& d) {
    return d.premieres ? d.premieres : d.tableur || d.papier ? 0 : MONTREES;
}

void dire_les_premieres(Tableau& tableau) {
    tableau.remarque = tr("Seules les {n} premières lignes sont montrées ; les totaux comptent toutes les autres.",
                          {{"n", affichage::entier(MONTREES)}});
}

void Premieres::lire(DatabaseWorker& db, const Demande& d, const std::string& champs, const std::string& sommes_sql,
                     const std::string& depuis, const Params& valeurs, const std::string& ordre) {
    // With `premieres` set nothing is counted, `nombre` stays 0 and `conclure` writes no totals.
    // The names given in `sommes_sql` become the keys of `sommes`, and a second call adds to them.
    if (!d.premieres) {
        const Row total = db.fetch_one("SELECT COUNT(*) AS nombre, " + sommes_sql + " FROM " + depuis, valeurs).value();
        nombre += total.entier("nombre");
        for (const auto& [nom, valeur] : total) sommes[nom] += valeur.reel();
    }
    // The limit holds for each call, so `ordre` must put the latest first: otherwise rows that
    // belong in the merged list could be cut here.
    const Page page = montrees(d) ? Page{montrees(d), {}} : Page{};
    for (Row& row : db.fetch_all("SELECT " + champs + " FROM " + depuis + " ORDER BY " + ordre, valeurs, page))
        rows.push_back(std::move(row));
}

void Premieres::meler(const Demande& d, std::string_view date) {
    // Only the day is compared, and the sort is stable: rows of one day stay in the order they
    // were read, those of the first call before those of the second.
    std::ranges::stable_sort(rows, std::greater(), [&](const Row& r) { return r.texte(date).substr(0, 10); });
    // Two calls may bring 50,000 rows each; the latest 50,000 of the 100,000 stay.
    if (montrees(d) && std::ssize(rows) > montrees(d)) rows.resize(static_cast<std::size_t>(montrees(d)));
}

// With 60,000 documents and 50,000 shown, `totaliser` first adds up the 50,000, then the sums of
// all 60,000 replace its figures. Each column asked for here and shown must therefore be named in
// the `sommes_sql` given to `lire`.
void Premieres::conclure(Tableau& tableau, const std::vector<std::string_view>& colonnes) const {
    if (!nombre) return;
    totaliser(tableau, colonnes);
    if (std::ssize(rows) == nombre) return;
    for (std::size_t i = 0; i < tableau.totaux.size(); ++i)
        if (std::ranges::find(colonnes, tableau.colonnes[i].nom) != colonnes.end())
            tableau.totaux[i] = sommes.find(tableau.colonnes[i].nom)->second;
    dire_les_premieres(tableau);
}

std::map<std::string, std::string> noms_des_types(DatabaseWorker& db) {
    std::map<std::string, std::string> noms;
    for (const auto& type : types_documents::tous(db)) noms[type.code] = tr(type.libelle);
    return noms;
}

// Targets are matched to rows by order alone, so pass the rows as they stand in the table, after
// any `meler`.
void ouvrir(Reponse& reponse, const std::vector<Row>& rows, const char* ecran, std::string_view cle) {
    for (const Row& r : rows) reponse.cibles.push_back({ecran, r[cle]});
}

std::string sans_client(DatabaseWorker& db) {
    return modules_optionnels::module_ouvert(db, Module::POS) && reglages_pos::lire(db).client_comptoir.empty()
               ? tr("Sans les ventes au comptoir à un client sans nom : le « client comptoir » les porterait (Paramètres ▸ Point "
                    "de vente).")
               : "";
}

std::vector<Entree> familles_en_stock(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    for (auto& f : indicateurs::familles_articles(db, true)) entrees.push_back({f, f});
    return entrees;
}

// Null means that there is no rate, which differs from a rate of 0: 12.34 becomes 12.3, 0 stays 0,
// null becomes the dash.
Value en_taux(const Value& taux) {
    return taux.est_null() ? Value("—") : Value(arrondi(taux.reel(), 1));
}

std::vector<const Rapport*> pages(DatabaseWorker& db, std::string_view ecran) {
    static const std::map<std::string_view, std::vector<const Rapport*>> PAGES = {
        {"rapports_ventes",
         {&CHIFFRE_D_AFFAIRES, &TVA, &BALANCE_CLIENTS, &ARTICLES, &ARTICLES_PAR_MOIS, &FAMILLES, &MEILLEURES_VENTES, &INVENDUS}},
        {"rapports_achats", {&ACHATS, &STOCK, &BALANCE_FOURNISSEURS, &FOURNISSEURS_PAR_MOIS}},
        {"rapports_finances", {&RECETTES, &TVA, &DEPENSES_DETAILLEES, &RESULTAT, &LIVRE_DE_PAIE}},
        {"rapports_clients", {&BALANCE_CLIENTS, &CHIFFRE_D_AFFAIRES, &CLIENTS_PAR_MOIS}},
        {"journaux",
         {&JOURNAL_VENTES, &JOURNAL_ACHATS, &JOURNAL_DEPENSES, &JOURNAL_CAISSE, &JOURNAL_RETOURS, &JOURNAL_ECRITURES}},
        {"journal_ventes", {&JOURNAL_VENTES}},
        {"journal_achats", {&JOURNAL_ACHATS}},
        {"journal_depenses", {&JOURNAL_DEPENSES}},
        {"journal_caisse", {&JOURNAL_CAISSE}},
        {"journal_retours", {&JOURNAL_RETOURS}},
        {"journal_ecritures", {&JOURNAL_ECRITURES}},
        {"grands_livres", {&GRAND_LIVRE_CLIENTS, &GRAND_LIVRE_FOURNISSEURS, &GRAND_LIVRE_EMPLOYES, &GRAND_LIVRE_STOCKS}},
        {"grand_livre_clients", {&GRAND_LIVRE_CLIENTS}},
        {"grand_livre_fournisseurs", {&GRAND_LIVRE_FOURNISSEURS}},
        {"grand_livre_stocks", {&GRAND_LIVRE_STOCKS}},
        {"balances", {&BALANCE_GENERALE, &BALANCE_CLIENTS, &BALANCE_FOURNISSEURS}},
        {"rapports_fournisseurs", {&BALANCE_FOURNISSEURS, &ACHATS, &STOCK}},
    };
    // A copy, since the filters below erase from it and the static map serves later calls. An
    // unknown screen throws `std::out_of_range`.
    auto toutes = PAGES.at(ecran);
    const auto ouverts = modules_optionnels::modules_ouverts(db);
    // A report stays if the user may list it and its module, if it has one, is open; the order of
    // the screen is kept.
    std::erase_if(
        toutes, [&](const Rapport* r) { return !rbac().can(r->droit, "LIST") || (r->module && !ouverts.contains(*r->module)); });
    // Where nothing is invoiced, expenses are there once somebody has typed some.
    if (ecran == "rapports_finances" && !ouverts.contains(Module::FACTURATION) &&
        db.fetch_all("SELECT id FROM depenses", {}, {1, {}}).empty())
        std::erase(toutes, &DEPENSES_DETAILLEES);
    return toutes;
}

// Covers at least six calendar months, the current one included. 15 March 2024 starts on 1 October
// 2023, five months before 1 March; 10 August 2024 starts on 1 January 2024.
Periode periode_par_defaut(const Date& jour) {
    return {(jour.mois > 6 ? Date{jour.annee, 1, 1} : Date{jour.annee, jour.mois, 1}.plus_mois(-5)).texte(), jour.texte()};
}

}  // namespace rapports
