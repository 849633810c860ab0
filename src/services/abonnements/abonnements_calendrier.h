#pragma once
// The periods of a subscription contract. They are stored nowhere: each is computed from the first day of the contract, never
// from the one before, so that what began on a 31st comes back to the last day of every month.
//
//     const abonnements_calendrier::Calendrier calendrier(abonnement);
//     for (const Periode& due : calendrier.dues(traitees, Date::aujourdhui())) …
//
// Periods are billed whole, the first and the last as well.

#include "base/dates.h"
#include "base/row.h"
#include "modules/abonnements_model.h"

#include <set>

namespace abonnements_calendrier {

/// Both days belong to it.
struct Periode {
    Date debut, fin;
    friend bool operator==(const Periode&, const Periode&) = default;
};
/// The first days of the periods that were billed, or marked not to be.
using Traitees = std::set<Date>;

/// The most that one call gives of one contract: the oldest. The others come once these are treated.
inline constexpr std::size_t MAX_PERIODES = 240;

Date ajouter(const Date& origine, const abonnements_model::Duree& duree);

/// The end of a contract that renews itself for so many months: the last day of June is followed by that of December.
Date fin_reconduite(const std::optional<Date>& debut, const Date& fin, int mois);

class Calendrier {
public:
    /// A row of `abonnements`. Without a first day it has no period.
    explicit Calendrier(const Row& abonnement);

    /// From 0.
    Periode periode(int rang) const;
    /// The period that begins this day.
    std::optional<Periode> qui_commence(const Date& jour) const;
    /// The day from which it may be billed: its first or its last one.
    Date facturation(const Periode& periode) const { return a_echoir_ ? periode.debut : periode.fin; }
    /// The last day on which a period may still begin; nothing while the contract runs on.
    std::optional<Date> dernier_debut() const { return dernier_debut_; }
    /// The last day of the shortest commitment.
    std::optional<Date> fin_engagement() const { return fin_engagement_; }

    /// Those to be billed by this day, the oldest first. None while the contract is suspended, nor once it has ended.
    std::vector<Periode> dues(const Traitees& traitees, const Date& jusqu_au, std::size_t maximum = MAX_PERIODES) const;
    /// The first one that remains, due or to come.
    std::optional<Periode> prochaine(const Traitees& traitees) const;

    /// The length of a period in months, to compare amounts.
    double mois_par_periode() const;

private:
    std::optional<Date> debut_;
    abonnements_model::Duree pas_;
    bool a_echoir_, en_service_;
    std::optional<Date> dernier_debut_, fin_engagement_;
};

/// The same for any duration; an unknown unit counts as months.
double en_mois(const abonnements_model::Duree& duree);

}  // namespace abonnements_calendrier
