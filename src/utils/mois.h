#pragma once
// Months, as the periods of payroll and of the monthly screens.

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct Mois {
    int annee;
    int mois;  // 1 to 12

    friend bool operator==(const Mois&, const Mois&) = default;
};

/// In French; a text to show goes through `libelle_mois`.
extern const std::array<const char*, 12> MOIS_FR;

/// "Août 2026", in the interface language.
std::string libelle_mois(int annee, int mois);
/// "Mar 26" for the month "2026-03", under the bars of a chart; "Mar 2026" above a column.
std::string libelle_mois_court(std::string_view mois, bool annee_entiere = false);
/// The first and last day, as `YYYY-MM-DD`.
std::pair<std::string, std::string> bornes_mois(int annee, int mois);
/// The months that the monthly screens offer: from three before this one to eight after, oldest first.
std::vector<Mois> fenetre_mois();
