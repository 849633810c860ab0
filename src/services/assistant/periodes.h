#pragma once
// The one period that a question names, as people say it: "ce mois", "depuis 3 semaines", "avant-hier", "noël", "depuis mars".
// How each is recognised is data of the lexicon; the day from which it is counted is that of the base.

#include "base/dates.h"
#include "base/erreurs.h"
#include "services/aide/francais.h"

namespace periodes {

struct Jours {
    Date debut, fin;  // both included
    friend bool operator==(const Jours&, const Jours&) = default;
};
struct Lue {
    std::optional<Jours> jours = {};
    /// « Depuis 60 jours » may tell since when something is owed, and « plus de 60 jours » nothing else.
    enum Age { NON, PEUT_ETRE, SEULEMENT } age = NON;
    francais::Mots reste = {};  // the other words; COUPURE stands where the period was
};
inline constexpr const char* COUPURE = "|";

/// When « depuis le début » begins, whatever the base holds.
inline constexpr Date TOUJOURS{1900, 1, 1};
/// The same of « impayées d'avant le 15 »: what is dated before, and still so today, not what was so on the 14th.
inline constexpr Date D_AVANT{1900, 1, 2};

/// Whether a period looks back, to what was done, or ahead, to what falls due: "ce mois" then ends today or on its last day,
/// "lundi" is the last one or the next one, and "janvier" asked in December the last one or the next one too.
enum Sens { PASSE, ECHEANCES };
/// From when periods are counted: today, and in a conversation the time that was just spoken of. « Et le premier trimestre » is
/// then one of its year, « et du 16 au 31 » of its month; « aujourd'hui » and « ce mois » stay those of today.
struct Repere {
    Repere(const Date& aujourdhui, std::optional<Jours> avant = {}) : jour(aujourdhui), dits(avant) {}
    Date jour;
    std::optional<Jours> dits;
};
/// Throws an ErreurMetier, ready to show, for a day that doesn't exist, or two periods at once.
Lue lire(const francais::Mots& mots, const Repere& repere, Sens sens = PASSE);
/// Two periods of one question: « ventes de mai et de mars » compares them, « de janvier 2026 à mars 2027 » runs from one to the
/// other.
struct Deux {
    std::vector<francais::Mots> chacune = {};  // the question asked of each alone; empty when there are no two
    bool intervalle = false;
};
/// `compare`: it asks what lies between them, so that « mars et avril » are two.
Deux deux(const francais::Mots& mots, const Date& aujourdhui, bool compare);
/// The ones before: as many months or days, or those of the year before.
Jours d_avant(const Jours& jours, const Date& aujourdhui, bool annee = false);
/// With what days these are compared: « par rapport à l'an dernier », of December, means the December before. Nothing where the
/// words name no period, or several.
std::optional<Jours> en_regard(const francais::Mots& mots, const Date& aujourdhui, const Jours& celle);

}  // namespace periodes
