/*
 * Adds up stock movements over long periods and puts right the stock figures of a list read by
 * date. Older days are summed into `cumuls_mouvements` by type, direction and depots, with a
 * marker row for each day done; `totaux` has `preparer` fill in the missing days, then joins these
 * sums to a direct reading of the latest ones. Both sides take their boundary from `JOURS_VIFS`,
 * so no day is counted twice. `suivre_les_dates` stands apart and changes only rows in memory.
 */
#include "services/stock/liste_mouvements.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "utils/journal.h"

#include <algorithm>
#include <map>
#include <set>

namespace liste_mouvements {

using stock_model::FiltreMouvements;

namespace {

/// The last days are added up each time: a movement that another station is about to write would be missing for ever.
constexpr int JOURS_VIFS = 7;

/// Beside the day itself, in the row that says it was added up: in base units.
constexpr const char* FAIT = "EN_BASE";

// Serves as selected columns, grouping and insert list in `cumuler`, whose values are lined up by
// hand in this order: a column added here needs its value and its placeholder there.
constexpr const char* PAR_GENRE = "type_mouvement, sens, depot_source_code, depot_destination_code";

/// The movements of the filter that no day of `cumuls_mouvements` needs more than these columns for.
bool se_lit_par_jour(const FiltreMouvements& f) {
    // Text, article and project are not kept in the daily sums, so a filter on one of them has to
    // read the movements themselves. Depots, types and dates can be answered from the sums.
    return f.texte.empty() && f.article_code.empty() && f.projet_code.empty();
}

// `jours` must not be empty and must be in ascending order, since its first and last days bound
// the reading.
void cumuler(DatabaseWorker& db, const std::vector<std::string>& jours) {
    const ActeLibre acte;
    db.bloc([&] {
        std::vector<Params> marques;
        for (const auto& jour : jours) marques.push_back({jour});
        // Deleting first, in the same block as the inserts, means that a day added up twice is
        // replaced and not doubled.
        db.execute_many("DELETE FROM cumuls_mouvements WHERE jour = ?", marques);
        // The marker is written even for a day without movements; otherwise `preparer` would take
        // that day up again at each call.
        db.execute_many(std::string("INSERT INTO cumuls_mouvements (jour, sens) VALUES (?, '") + FAIT + "')", marques);
        // An old movement may carry its hour: "~" sorts after any.
        const std::string jour = "SUBSTR(date_mouvement, 1, 10)";
        // The range may span days that were not asked for: with the 3rd and the 5th wanted, the
        // 4th is read too, and its rows are dropped here because its sums are already stored.
        const std::set<std::string> voulus(jours.begin(), jours.end());
        std::vector<Params> lignes;
        for (const Row& l : db.fetch_all("SELECT " + jour + " AS jour, " + PAR_GENRE + ", COUNT(*) AS nombre, SUM(" +
                                             stock_model::QUANTITE_DE_BASE +
                                             ") AS quantite, SUM(valeur_totale_ht) AS valeur FROM mouvements_stock WHERE "
                                             "date_mouvement >= ? AND date_mouvement <= ? GROUP BY " +
                                             jour + ", " + PAR_GENRE,
                                         {jours.front(), jours.back() + "~"}))
            if (voulus.contains(l.texte("jour")))
                lignes.push_back({l["jour"], l["type_mouvement"], l["sens"], l["depot_source_code"], l["depot_destination_code"],
                                  l["nombre"], l["quantite"], l["valeur"]});
        db.execute_many("INSERT INTO cumuls_mouvements (jour, " + std::string(PAR_GENRE) +
                            ", nombre, quantite, valeur) VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
                        lignes);
    });
}

}  // namespace

// Adds up the missing days in batches that end with a month. Each batch is a block of its own with
// its markers, so when `continuer` says stop, what was done stays and the next call resumes from
// there.
void preparer(DatabaseWorker& db, const std::function<bool()>& continuer) {
    std::set<std::string> connus;
    for (const Row& l : db.fetch_all("SELECT jour FROM cumuls_mouvements WHERE type_mouvement = '' AND sens = ?", {FAIT}))
        connus.insert(l.texte("jour"));
    // Only a movement of a yet older day can come before the first that is known.
    std::string debut = db.fetch_scalar("SELECT MIN(date_mouvement) FROM mouvements_stock WHERE date_mouvement < ?",
                                        {connus.empty() ? "~" : *connus.begin()})
                            .texte();
    // With no movement older than the first known day, the walk starts at that day and fills the
    // gaps after it. If nothing is known and there are no movements, `debut` stays empty and the
    // function returns below.
    if (debut.empty() && !connus.empty()) debut = *connus.begin();
    const auto premier = Date::lire(debut);
    if (!premier) return;
    // Must remain the eve of `vif` in `totaux`: on the 20th, the sums run to the 13th and the
    // direct reading starts on the 14th.
    const Date fin = Date::aujourdhui().plus_jours(-JOURS_VIFS);
    std::vector<std::string> jours;
    for (Date jour = *premier; jour <= fin; jour = jour.plus_jours(1)) {
        const std::string texte = jour.texte();
        if (!connus.contains(texte)) jours.push_back(texte);
        const bool mois_fini = jour.plus_jours(1).mois != jour.mois;
        // A batch goes out on the last day of a month or on the last day of all, and only if it
        // has something in it, as `cumuler` requires.
        if (jours.empty() || (!mois_fini && jour != fin)) continue;
        cumuler(db, jours);
        jours.clear();
        if (!continuer()) return;
    }
}

// A depot chosen in the filter takes precedence over the list of permitted ones. The choice is
// made by sampling the 2000 latest movements: from 100 that touch these depots, one in twenty,
// `stock_model::recherche` gets true. A transfer between two of them counts once.
modeles::Recherche recherche(DatabaseWorker& db, const FiltreMouvements& filtre) {
    std::set<std::string> depots;
    if (!filtre.depot_code.empty())
        depots.insert(filtre.depot_code);
    else if (filtre.depots_permis)
        depots.insert(filtre.depots_permis->begin(), filtre.depots_permis->end());
    if (depots.empty()) return stock_model::recherche(filtre);
    // A depot that moves every day soon fills a page in the order of the list; one that rarely does has few movements to sort.
    constexpr int DERNIERS = 2000, ASSEZ = 100;
    int siens = 0;
    for (const Row& m : db.fetch_all("SELECT depot_source_code, depot_destination_code FROM mouvements_stock"
                                     " ORDER BY date_mouvement DESC, id DESC",
                                     {}, {DERNIERS, 0}))
        siens += depots.contains(m.texte("depot_source_code")) || depots.contains(m.texte("depot_destination_code"));
    return stock_model::recherche(filtre, siens >= ASSEZ);
}

stock_model::TotauxMouvements totaux(DatabaseWorker& db, const FiltreMouvements& filtre) {
    if (!se_lit_par_jour(filtre)) return stock_model::totaux(db, stock_model::recherche(filtre));
    // Has to come before the sums are read, or days not yet added up would be missing from the
    // total.
    preparer(db);
    // The days that were added up, then those that are read as they stand.
    const std::string vif = Date::aujourdhui().plus_jours(1 - JOURS_VIFS).texte();
    FiltreMouvements recent = filtre;
    // Days written as text compare in date order. With `vif` on the 14th, a filter from the 1st is
    // raised to the 14th, so older days are not read twice, while one from the 17th stays as it
    // is.
    recent.date_debut = std::max(filtre.date_debut.substr(0, 10), vif);
    modeles::Recherche passe = stock_model::recherche(filtre);
    // The markers have an empty type, and this leaves them out.
    std::string conditions = "type_mouvement <> '' AND jour < ?";
    Params valeurs = {vif};
    for (const auto& [colonne, valeur] : passe.criteres) {
        conditions += " AND " + colonne + " = ?";
        valeurs.push_back(valeur);
    }
    // The condition was written for the movements, whose day column has another name in the sums.
    // Its values follow those of the criteria, in the order of the placeholders.
    if (!passe.condition.empty()) {
        conditions += " AND (" + remplacer(passe.condition, "date_mouvement", "jour") + ")";
        valeurs.insert(valeurs.end(), passe.valeurs.begin(), passe.valeurs.end());
    }
    auto lignes = db.fetch_all(
        "SELECT sens, type_mouvement, SUM(nombre) AS nombre, SUM(quantite) AS quantite, SUM(valeur) AS valeur"
        " FROM cumuls_mouvements WHERE " +
            conditions + " GROUP BY sens, type_mouvement",
        valeurs);
    const auto vives = modeles::calculer(db, MOUVEMENTS_STOCK, stock_model::recherche(recent, true),
                                         std::string("sens, type_mouvement, COUNT(*) AS nombre, SUM(") +
                                             stock_model::QUANTITE_DE_BASE + ") AS quantite, SUM(valeur_totale_ht) AS valeur",
                                         "sens, type_mouvement");
    // Both queries name their columns alike, so the rows can be put together; a type found on both
    // sides appears twice, and its rows are passed on as they are.
    lignes.insert(lignes.end(), vives.begin(), vives.end());
    return stock_model::totaux(lignes);
}

namespace {

/// What a movement adds to this depot.
double effet(const Row& m, const std::string& depot_code) {
    // The difference of the two flags gives the sign: a transfer of 5 from A to B is -5 for A, +5
    // for B and 0 for a third depot or within one depot. A count is read from its stock before and
    // after.
    const bool entre = m["depot_destination_code"].vue() == depot_code, sort = m["depot_source_code"].vue() == depot_code;
    if (m["type_mouvement"].vue() == "INVENTAIRE") return entre || sort ? m.reel("stock_apres") - m.reel("stock_avant") : 0;
    return (entre - sort) * stock_model::quantite_de_base(m);
}

}  // namespace

// The stored figures follow the order of recording, while the list follows the dates. If a line
// shows 20 to 18 and an entry of 5, recorded later, bears an earlier day, the line becomes 25 to
// 23. In the other direction, the effect of a movement recorded before but dated after is taken
// out.
void suivre_les_dates(DatabaseWorker& db, std::vector<Row>& lignes) {
    if (lignes.empty()) return;
    struct Suivi {
        std::int64_t id;
        std::string jour, depot;
        Row* ligne;
        double ecart = 0;
    };
    std::map<std::string, std::vector<Suivi>> articles;
    std::string ancien = "~", recent;
    std::int64_t premier = lignes.front().entier("id"), dernier = premier;
    for (Row& m : lignes) {
        // A transfer is followed for its source depot; the destination is used only when there is
        // no source.
        const Suivi& s = articles[m.texte("article_code")].emplace_back(
            m.entier("id"), m.texte("date_mouvement"),
            m.texte(m.est_vide("depot_source_code") ? "depot_destination_code" : "depot_source_code"), &m);
        ancien = std::min(ancien, s.jour), recent = std::max(recent, s.jour);
        premier = std::min(premier, s.id), dernier = std::max(dernier, s.id);
    }
    Params valeurs;
    for (const auto& [code, suivis] : articles) valeurs.emplace_back(code);
    // These four bounds cover all the lines at once, in the order of the placeholders, so the
    // query returns more than is needed; the comparisons in the callback decide for each line.
    valeurs.insert(valeurs.end(), {recent, premier, ancien, dernier});
    // Those whose day and whose place among the others disagree, with some that do not.
    db.parcourir(
        "SELECT id, article_code, date_mouvement, type_mouvement, depot_source_code, depot_destination_code, quantite,"
        " stock_avant, stock_apres, document_numero FROM mouvements_stock WHERE article_code IN (" +
            marques(articles.size()) + ") AND ((date_mouvement < ? AND id > ?) OR (date_mouvement > ? AND id < ?))",
        valeurs, [&](const Row& autre) {
            const std::int64_t id = autre.entier("id");
            const std::string jour = autre.texte("date_mouvement");
            for (Suivi& s : articles[autre.texte("article_code")]) {
                // Both tests are strict: on the same day the order of recording stands, and a
                // movement never corrects itself.
                if (id > s.id && jour < s.jour) s.ecart += effet(autre, s.depot);
                if (id < s.id && jour > s.jour) s.ecart -= effet(autre, s.depot);
            }
            return true;
        });
    for (const auto& [code, suivis] : articles)
        for (const Suivi& s : suivis)
            if (s.ecart != 0)
                for (const char* stock : {"stock_avant", "stock_apres"})
                    s.ligne->mettre(stock, arrondi(s.ligne->reel(stock) + s.ecart, 6));
}

}  // namespace liste_mouvements
