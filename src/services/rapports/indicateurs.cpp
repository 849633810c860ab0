/*
 * Gives the reports their shared arithmetic on days, months, rates and delays, and the lists
 * behind their filters. Days are compared as ISO texts, whose order is that of the calendar, or
 * packed into integers.
 */
#include "services/rapports/indicateurs.h"

#include "modules/articles_model.h"
#include "modules/devise.h"
#include "utils/journal.h"

#include <cmath>

namespace indicateurs {

Date date_reference(DatabaseWorker& db, std::string_view valeur) {
    if (const auto jour = Date::lire(valeur)) return *jour;
    // A server that can't be asked, or whose answer is no date, gives way to the day of this
    // station.
    return sans_echec("services.rapports.indicateurs", Date::aujourdhui(),
                      [&] { return Date::lire(db.maintenant_serveur()).value_or(Date::aujourdhui()); });
}

std::vector<std::string> mois_entre(std::string_view debut, std::string_view fin) {
    auto a = Date::lire(debut), b = Date::lire(fin);
    if (!a || !b) return {};
    if (*b < *a) std::swap(a, b);
    std::vector<std::string> mois;
    // Starts from the month without its day: 2026-01-31 to 2026-03-01 gives three months.
    for (Date m{a->annee, a->mois}; m <= *b; m = m.plus_mois(1)) mois.push_back(m.texte().substr(0, 7));
    return mois;
}

std::int32_t en_jour(std::string_view date) {
    std::int32_t jour = 0;
    // Stops after ten characters, so a time may follow the day.
    for (const char c : date.substr(0, 10))
        if (c != '-') jour = 10 * jour + (c - '0');
    return jour;
}

Value en_date(std::int32_t jour) {
    return jour ? Value(Date{jour / 10'000, jour / 100 % 100, jour % 100}.texte()) : Value();
}

std::optional<double> evolution(double valeur, double reference) {
    if (std::abs(reference) <= DEMI_CENTIME) return {};
    // Dividing by the absolute value keeps the sign of the change: from -200 to -100 is +50.
    return (valeur - reference) / std::abs(reference) * 100;
}

Value taux(double part, double total) {
    return total <= DEMI_CENTIME ? Value() : Value(part / total * 100);
}

Tranche tranche(std::string_view echeance, const Date& jour) {
    // Each limit passed moves one step on in the enum. On 2026-03-31, a due date of 2026-03-01
    // passes 0 but not 30, so it is DE_1_A_30; an empty one passes all four.
    int t = NON_ECHU;
    for (const int jours : {0, 30, 60, 90}) {
        if (echeance.substr(0, 10) >= jour.plus_jours(-jours).texte()) break;
        ++t;
    }
    return static_cast<Tranche>(t);
}

static std::vector<std::string> textes(DatabaseWorker& db, const std::string& sql) {
    std::vector<std::string> textes;
    for (const Row& r : db.fetch_all(sql)) textes.push_back(r.valeur(0).texte());
    return textes;
}

std::vector<std::string> familles_articles(DatabaseWorker& db, bool sans_abonnement) {
    return textes(db, "SELECT DISTINCT libelle FROM familles_articles WHERE libelle IS NOT NULL" +
                          (sans_abonnement ? " AND " + articles_model::familles_hors_abonnement() : "") + " ORDER BY libelle");
}

std::vector<Row> categories_depenses_utilisees(DatabaseWorker& db) {
    return db.fetch_all(
        "SELECT k.code, k.libelle FROM categories_depenses k WHERE k.code IN (SELECT d.categorie_code FROM depenses d)"
        " ORDER BY k.libelle");
}

}  // namespace indicateurs
