#pragma once
// Dates. The base keeps them as text, `YYYY-MM-DD` and `YYYY-MM-DD HH:MM:SS` in local time; code that
// computes with them uses the small type `Date`.

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

struct Date {
    int annee = 1970;
    int mois = 1;  // 1 to 12
    int jour = 1;

    static Date aujourdhui();
    /// Reads the first ten characters `YYYY-MM-DD` of a stored date or moment; nothing when they are no real day.
    static std::optional<Date> lire(std::string_view texte);

    std::string texte() const;  // YYYY-MM-DD
    Date plus_jours(int n) const;
    /// Keeps the day, brought back to the last one of a shorter month.
    Date plus_mois(int n) const;
    Date fin_de_mois() const;
    int jour_semaine() const;  // 1 Monday … 7 Sunday

    friend auto operator<=>(const Date&, const Date&) = default;
    /// Days from b to a.
    friend int operator-(const Date& a, const Date& b);
};

int jours_du_mois(int annee, int mois);

/// Today as `YYYY-MM-DD`, now as `YYYY-MM-DD HH:MM:SS`, local time.
std::string aujourdhui();
std::string maintenant();
/// A moment as `YYYY-MM-DD HH:MM:SS`, local time.
std::string horodatage(std::chrono::system_clock::time_point instant);
/// A stored moment, to compare and to shift; nothing when the text is none. And back to text.
std::optional<std::chrono::local_seconds> lire_instant(std::string_view texte);
std::string horodatage(std::chrono::local_seconds instant);
/// A stored moment for the name of a file: "20250314_093000".
std::string instant_compact(std::string_view instant);

/// What a person types for a date: 5/3/2024, 05.03.24, 5-3, 0503, 050324, 2024-03-05. What is missing comes from `repere`;
/// nothing when it is no real day.
std::optional<Date> lire_date_saisie(std::string_view texte, const Date& repere = Date::aujourdhui());

/// The same for the end of a shelf life, which boxes say as a month: 06/2028, 06/28 and 0628 are its last day.
std::optional<Date> lire_peremption_saisie(std::string_view texte, const Date& repere = Date::aujourdhui());

/// A stored date as people read it: 05/03/2024, and 05/03/2024 14:07 with its time. Other texts stay as they are.
std::string fmt_date(std::string_view texte, bool avec_heure = false);
/// A stored moment of late: 14:07, and 05/03 14:07 on another day than today. Empty when the text holds no time.
std::string fmt_moment(std::string_view texte);
