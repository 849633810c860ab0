#include "utils/mois.h"

#include "base/dates.h"
#include "utils/langues.h"

const std::array<const char*, 12> MOIS_FR = {a_traduire("Janvier"), a_traduire("Février"),  a_traduire("Mars"),
                                             a_traduire("Avril"),   a_traduire("Mai"),      a_traduire("Juin"),
                                             a_traduire("Juillet"), a_traduire("Août"),     a_traduire("Septembre"),
                                             a_traduire("Octobre"), a_traduire("Novembre"), a_traduire("Décembre")};

std::string libelle_mois(int annee, int mois) {
    return tr(MOIS_FR.at(static_cast<std::size_t>(mois - 1))) + " " + std::to_string(annee);
}

std::string libelle_mois_court(std::string_view mois, bool annee_entiere) {
    static constexpr const char* COURTS[] = {a_traduire("Jan"), a_traduire("Fév"), a_traduire("Mar"), a_traduire("Avr"),
                                             a_traduire("Mai"), a_traduire("Jun"), a_traduire("Jul"), a_traduire("Aoû"),
                                             a_traduire("Sep"), a_traduire("Oct"), a_traduire("Nov"), a_traduire("Déc")};
    const auto date = Date::lire(std::string(mois) + "-01");
    return date ? tr(COURTS[date->mois - 1]) + " " + std::string(annee_entiere ? mois.substr(0, 4) : mois.substr(2, 2))
                : std::string(mois);
}

std::pair<std::string, std::string> bornes_mois(int annee, int mois) {
    const Date premier{annee, mois, 1};
    return {premier.texte(), premier.fin_de_mois().texte()};
}

std::vector<Mois> fenetre_mois() {
    std::vector<Mois> mois;
    for (int ecart = -3; ecart <= 8; ++ecart) {
        const Date d = Date::aujourdhui().plus_mois(ecart);
        mois.push_back({d.annee, d.mois});
    }
    return mois;
}
