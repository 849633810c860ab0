/*
 * Derives the periods of a contract from its row, by adding a multiple of the step to the first
 * day. The constructor boils the status, the end and the termination down to a flag and a last
 * possible start. The searches then walk the ranks up from 0 and stop at the first period that
 * lies too far, which works because starts and ends both rise with the rank.
 */
#include "services/abonnements/abonnements_calendrier.h"

#include <algorithm>

namespace abonnements_calendrier {

using abonnements_model::Duree;

// Keeps the walks finite for a contract without end; at one day a period it still reaches some 273
// years.
static constexpr int MAX_RANG = 100'000;
static constexpr Date SANS_FIN{9998, 12, 30};

Date ajouter(const Date& origine, const Duree& duree) {
    const int n = static_cast<int>(duree.nombre);
    if (duree.unite == "JOUR") return origine.plus_jours(n);
    if (duree.unite == "SEMAINE") return origine.plus_jours(7 * n);
    return origine.plus_mois(duree.unite == "ANNEE" ? 12 * n : n);
}

Date fin_reconduite(const std::optional<Date>& debut, const Date& fin, int mois) {
    // From the first day where it can be: one that began on a 31st would lose days in February for ever.
    const Date lendemain = fin.plus_jours(1);
    const int ecoules = debut ? 12 * (lendemain.annee - debut->annee) + lendemain.mois - debut->mois : 0;
    // Example: begun 31 January 2024, ended 28 February, renewed for 1 month. The next day, 29
    // February, is the start plus 1 month, so the new end is 31 March less a day, the 30th.
    // Counting from 29 February would give the 28th.
    const bool suit_le_debut = debut && debut->plus_mois(ecoules) == lendemain;
    return (suit_le_debut ? debut->plus_mois(ecoules + mois) : lendemain.plus_mois(mois)).plus_jours(-1);
}

// An interval below 1 is raised to 1, as a step of 0 would give the same period at each rank.
Calendrier::Calendrier(const Row& abonnement)
    : debut_(Date::lire(abonnement.texte("date_debut"))),
      pas_{abonnement.texte("unite_periode", "MOIS"), std::max<std::int64_t>(abonnement.entier("intervalle", 1), 1)},
      a_echoir_(abonnement.texte("terme", "A_ECHOIR") == "A_ECHOIR") {
    const std::string statut = abonnement.texte("statut", "ACTIF");
    en_service_ = statut != "SUSPENDU" && statut != "TERMINE";

    if (!abonnement.vrai("reconduction_tacite")) dernier_debut_ = Date::lire(abonnement.texte("date_fin"));
    const auto resiliation = statut == "RESILIE" ? Date::lire(abonnement.texte("date_resiliation")) : std::nullopt;
    if (resiliation) {
        const Date veille = resiliation->plus_jours(-1);
        // The day of termination is itself excluded, and the earlier limit wins: terminated on 1
        // July with an end on 31 December, the last start is 30 June.
        dernier_debut_ = std::min(dernier_debut_.value_or(veille), veille);
    }

    const Duree engagement{abonnement.texte("engagement_unite", "MOIS"), abonnement.entier("engagement_nombre")};
    if (debut_ && engagement.nombre > 0) fin_engagement_ = ajouter(*debut_, engagement).plus_jours(-1);
}

// Ends the day before the next one starts, so there is neither gap nor overlap. It throws when the
// contract has no first day.
Periode Calendrier::periode(int rang) const {
    const auto premier = [&](int k) { return ajouter(debut_.value(), {pas_.unite, k * pas_.nombre}); };
    return {premier(rang), premier(rang + 1).plus_jours(-1)};
}

// Looks at neither the status nor the last possible start; the caller has to check them.
std::optional<Periode> Calendrier::qui_commence(const Date& jour) const {
    for (int rang = 0; debut_ && rang < MAX_RANG; ++rang) {
        const Periode p = periode(rang);
        if (p.debut == jour) return p;
        if (p.debut > jour) break;
    }
    return {};
}

std::vector<Periode> Calendrier::dues(const Traitees& traitees, const Date& jusqu_au, std::size_t maximum) const {
    std::vector<Periode> dues;
    if (!debut_ || !en_service_) return dues;
    for (int rang = 0; rang < MAX_RANG && dues.size() < maximum; ++rang) {
        const Periode p = periode(rang);
        if ((dernier_debut_ && p.debut > *dernier_debut_) || facturation(p) > jusqu_au) break;
        // Treated periods do not use up the maximum, so later ones still get their turn.
        if (!traitees.contains(p.debut)) dues.push_back(p);
    }
    return dues;
}

std::optional<Periode> Calendrier::prochaine(const Traitees& traitees) const {
    const auto premiere = dues(traitees, SANS_FIN, 1);
    return premiere.empty() ? std::nullopt : std::optional(premiere.front());
}

double Calendrier::mois_par_periode() const {
    return en_mois(pas_);
}

// One week gives 84 / 365.25, about 0.23 month.
double en_mois(const Duree& duree) {
    constexpr double JOURS_PAR_AN = 365.25;
    const double n = static_cast<double>(duree.nombre);
    if (duree.unite == "JOUR") return n * 12 / JOURS_PAR_AN;
    if (duree.unite == "SEMAINE") return n * 7 * 12 / JOURS_PAR_AN;
    return duree.unite == "ANNEE" ? n * 12 : n;
}

}  // namespace abonnements_calendrier
