/*
 * Turns dates and moments between stored text, the small type Date and the calendar of
 * std::chrono, and reads what people type. Arithmetic goes through en_jours and en_date, a count
 * of days since 1970. Date::lire is the common gate: lire_instant, lire_date_saisie and, through
 * it, lire_peremption_saisie end with a real day or with nothing. The system clock enters through
 * heure_locale, so what comes from it is in local time. No state is kept between calls.
 */
#include "base/dates.h"

#include "base/nombres.h"
#include "base/textes.h"

#include <algorithm>
#include <cstdio>
#include <ctime>

namespace {

using std::chrono::sys_days;
using std::chrono::year_month_day;

// Needs a month from 1 to 12. The count of days it gives is what the differences, shifts and
// weekdays here are computed on.
sys_days en_jours(const Date& d) {
    return year_month_day(std::chrono::year(d.annee), std::chrono::month(static_cast<unsigned>(d.mois)),
                          std::chrono::day(static_cast<unsigned>(d.jour)));
}

Date en_date(sys_days jours) {
    const year_month_day ymd(jours);
    return {static_cast<int>(ymd.year()), static_cast<int>(static_cast<unsigned>(ymd.month())),
            static_cast<int>(static_cast<unsigned>(ymd.day()))};
}

// Both system calls fill a struct of the caller, where plain localtime shares one between threads.
// Their arguments stand in opposite order.
std::tm heure_locale(std::time_t t) {
    std::tm local{};
#ifdef _WIN32
    localtime_s(&local, &t);
#else
    localtime_r(&t, &local);
#endif
    return local;
}

}  // namespace

int jours_du_mois(int annee, int mois) {
    const std::chrono::year_month_day_last dernier(std::chrono::year(annee),
                                                   std::chrono::month_day_last(std::chrono::month(static_cast<unsigned>(mois))));
    return static_cast<int>(static_cast<unsigned>(dernier.day()));
}

Date Date::aujourdhui() {
    const std::tm t = heure_locale(std::time(nullptr));
    return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday};
}

std::optional<Date> Date::lire(std::string_view texte) {
    // Ten characters are enough and the rest is ignored, so a stored moment gives its day. The
    // size is tested first because the positions after it are read directly.
    if (texte.size() < 10 || texte[4] != '-' || texte[7] != '-') return {};
    for (const std::size_t i : {0, 1, 2, 3, 5, 6, 8, 9})
        if (texte[i] < '0' || texte[i] > '9') return {};
    // The loop above has found digits at these places, so the result is dereferenced without a
    // test.
    const auto nombre = [&](std::size_t i, std::size_t n) { return static_cast<int>(*lire_entier(texte.substr(i, n))); };
    const Date d{nombre(0, 4), nombre(5, 2), nombre(8, 2)};
    // The month is tested before jours_du_mois is asked, which needs a real one. 2023-02-29 stops
    // here, as that month has 28 days.
    if (d.mois < 1 || d.mois > 12 || d.jour < 1 || d.jour > jours_du_mois(d.annee, d.mois)) return {};
    return d;
}

std::string Date::texte() const {
    // Three numbers of at most 11 characters, two dashes and the final zero make 36, so any int
    // fits.
    char tampon[40];
    std::snprintf(tampon, sizeof tampon, "%04d-%02d-%02d", annee, mois, jour);
    return tampon;
}

Date Date::plus_jours(int n) const {
    return en_date(en_jours(*this) + std::chrono::days(n));
}

Date Date::plus_mois(int n) const {
    // Months are counted from zero so that division gives the year and the remainder the month.
    // 2024-01-31 plus 1 gives 24289, that is year 2024 and month 2, and the day 31 comes back to
    // 29.
    const int total = annee * 12 + mois - 1 + n;
    Date d{total / 12, total % 12 + 1, jour};
    d.jour = std::min(jour, jours_du_mois(d.annee, d.mois));
    return d;
}

Date Date::fin_de_mois() const {
    return {annee, mois, jours_du_mois(annee, mois)};
}

int Date::jour_semaine() const {
    // The ISO number makes Sunday 7; the C one would make it 0.
    return static_cast<int>(std::chrono::weekday(en_jours(*this)).iso_encoding());
}

int operator-(const Date& a, const Date& b) {
    return static_cast<int>((en_jours(a) - en_jours(b)).count());
}

std::string aujourdhui() {
    return Date::aujourdhui().texte();
}

std::string maintenant() {
    return horodatage(std::chrono::system_clock::now());
}

std::string horodatage(std::chrono::system_clock::time_point instant) {
    const std::tm t = heure_locale(std::chrono::system_clock::to_time_t(instant));
    char tampon[80];
    std::snprintf(tampon, sizeof tampon, "%04d-%02d-%02d %02d:%02d:%02d", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour,
                  t.tm_min, t.tm_sec);
    return tampon;
}

std::optional<std::chrono::local_seconds> lire_instant(std::string_view texte) {
    const auto jour = Date::lire(texte);
    if (!jour || texte.size() < 19 || texte[10] != ' ' || texte[13] != ':' || texte[16] != ':') return {};
    const auto h = lire_entier(texte.substr(11, 2)), m = lire_entier(texte.substr(14, 2)), s = lire_entier(texte.substr(17, 2));
    if (!h || !m || !s || *h > 23 || *m > 59 || *s > 59) return {};
    // The calendar day is taken as a local day as it stands, with no time zone. Shifting such a
    // moment by hours therefore knows no change to summer time.
    return std::chrono::local_days(en_jours(*jour).time_since_epoch()) + std::chrono::hours(*h) + std::chrono::minutes(*m) +
           std::chrono::seconds(*s);
}

std::string horodatage(std::chrono::local_seconds instant) {
    // Rounds down, also before 1970: one second before that year is day -1 and 23:59:59, where a
    // plain cast would give day 0 and a negative time.
    const auto jour = std::chrono::floor<std::chrono::days>(instant);
    const std::chrono::hh_mm_ss heure(instant - jour);
    char tampon[80];
    std::snprintf(tampon, sizeof tampon, "%s %02d:%02d:%02d", en_date(sys_days(jour.time_since_epoch())).texte().c_str(),
                  static_cast<int>(heure.hours().count()), static_cast<int>(heure.minutes().count()),
                  static_cast<int>(heure.seconds().count()));
    return tampon;
}

std::string instant_compact(std::string_view instant) {
    std::string compact;
    for (const char c : instant)
        if (c == ' ')
            compact += '_';
        else if (c >= '0' && c <= '9')
            compact += c;
    return compact;
}

std::optional<Date> lire_date_saisie(std::string_view texte, const Date& repere) {
    // Starts with one empty number, and each separator opens another. An empty text or two
    // separators in a row leave a number without digits, which the loop below refuses.
    std::vector<std::string> nombres(1);
    for (const char c : rogner(texte)) {
        if (c >= '0' && c <= '9')
            nombres.back() += c;
        else if (std::string_view("/.- ").find(c) != std::string_view::npos)
            nombres.emplace_back();
        else
            return {};
    }
    // Digits without separators are cut as day, month and year: 0503 gives 05 and 03, 050324 adds
    // 24. The copy is needed, since the third part is cut after `nombres` has been replaced.
    if (const std::string tout = nombres[0]; nombres.size() == 1 && (tout.size() == 4 || tout.size() == 6 || tout.size() == 8)) {
        nombres = {tout.substr(0, 2), tout.substr(2, 2)};
        if (tout.size() > 4) nombres.push_back(tout.substr(4));
    }
    // Four digits in front are a year, so 2024-03-05 becomes 05, 03, 2024.
    if (nombres.size() == 3 && nombres[0].size() == 4) std::swap(nombres[0], nombres[2]);
    // Must come before the loop: `parties` has three places.
    if (nombres.size() > 3) return {};

    Date d = repere;
    int* const parties[] = {&d.jour, &d.mois, &d.annee};
    for (std::size_t i = 0; i < nombres.size(); ++i) {
        const std::size_t chiffres = nombres[i].size();
        if (chiffres == 0 || (chiffres > 2 && !(i == 2 && chiffres == 4))) return {};
        *parties[i] = static_cast<int>(*lire_entier(nombres[i]));
    }
    // Two digits mean the century around `repere`.
    if (nombres.size() == 3 && nombres[2].size() <= 2) {
        // With `repere` in 2024, 24 becomes 2024 and 74 becomes 2074, but 75 passes 2074 and goes
        // back to 1975.
        d.annee += repere.annee / 100 * 100;
        if (d.annee > repere.annee + 50) d.annee -= 100;
    }
    // Goes through the text so that Date::lire refuses what is no real day, such as 31/02.
    return Date::lire(d.texte());
}

std::optional<Date> lire_peremption_saisie(std::string_view texte, const Date& repere) {
    // A text that reads as a real day is taken as it is. 06/28 is none, having no month 28, and
    // goes on as a month.
    if (const auto jour = lire_date_saisie(texte, repere)) return jour;
    std::string mois(rogner(texte));
    if (mois.find_first_not_of("0123456789") == mois.npos && (mois.size() == 4 || mois.size() == 6)) mois.insert(2, "/");
    // One separator exactly, so that "01/" in front makes three parts. 0628 has become 06/28, is
    // read as 01/06/28, and its day is then moved to the 30th.
    if (std::ranges::count_if(mois, [](char c) { return c < '0' || c > '9'; }) != 1) return {};
    auto fin = lire_date_saisie("01/" + mois, repere);
    if (fin) fin->jour = jours_du_mois(fin->annee, fin->mois);
    return fin;
}

std::string fmt_date(std::string_view texte, bool avec_heure) {
    texte = rogner(texte);
    const std::size_t blanc = texte.find(' ');
    const auto morceaux = decouper(texte.substr(0, blanc), "-");
    // Three parts with a year of four characters in front are the sign of a stored date; the
    // digits themselves are not checked.
    if (morceaux.size() != 3 || nb_caracteres(morceaux[0]) != 4) return std::string(texte);
    std::string date = morceaux[2] + "/" + morceaux[1] + "/" + morceaux[0];
    if (avec_heure && blanc != texte.npos) date += " " + std::string(texte.substr(blanc + 1, 5));
    return date;
}

std::string fmt_moment(std::string_view texte) {
    // Sixteen characters reach the end of the minutes, which makes the fixed positions below
    // valid.
    if (texte.size() < 16) return {};
    const std::string heure(texte.substr(11, 5));
    if (texte.starts_with(aujourdhui())) return heure;
    return std::string(texte.substr(8, 2)).append("/").append(texte.substr(5, 2)) + " " + heure;
}
