#pragma once
// What a benchmark needs: time a piece of work, print a figure on one plain line.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <vector>

/// Keeps the compiler from dropping a result that nobody reads.
template <typename T>
void garder(const T& valeur) {
    asm volatile("" : : "r"(&valeur) : "memory");
}

/// With VERNALIS_PROCESSEUR, figures are of what the program works, not of the time that passes: for a machine that has other
/// work.
inline bool au_processeur() {
    static const bool oui = std::getenv("VERNALIS_PROCESSEUR");
    return oui;
}

/// What durations are measured with. Whoever waits does so by the clock of the room.
struct Horloge {
    using duration = std::chrono::nanoseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<Horloge>;
    static constexpr bool is_steady = true;

    static time_point now() {
        timespec t;
        clock_gettime(au_processeur() ? CLOCK_PROCESS_CPUTIME_ID : CLOCK_MONOTONIC, &t);
        return time_point(std::chrono::seconds(t.tv_sec) + std::chrono::nanoseconds(t.tv_nsec));
    }
};

/// The duration of one run, in seconds.
template <typename Travail>
double une_duree(Travail&& travail) {
    const auto t = Horloge::now();
    travail();
    return std::chrono::duration<double>(Horloge::now() - t).count();
}

inline double mediane(std::vector<double>& valeurs) {
    std::nth_element(valeurs.begin(), valeurs.begin() + static_cast<std::ptrdiff_t>(valeurs.size() / 2), valeurs.end());
    return valeurs[valeurs.size() / 2];
}

/// The median duration of one run, in seconds: at least `tours` runs and half a second of them.
template <typename Travail>
double duree(Travail&& travail, int tours = 5) {
    std::vector<double> passees;
    const auto debut = Horloge::now();
    while (static_cast<int>(passees.size()) < tours || Horloge::now() - debut < std::chrono::milliseconds(500))
        passees.push_back(une_duree(travail));
    return mediane(passees);
}

/// The median durations of two pieces of work run in turn, so that what else the machine does weighs on both.
template <typename Un, typename Autre>
std::pair<double, double> durees(Un&& un, Autre&& autre, int tours = 7) {
    std::vector<double> a, b;
    for (int i = 0; i < tours; ++i) {
        a.push_back(une_duree(un));
        b.push_back(une_duree(autre));
    }
    return {mediane(a), mediane(b)};
}

/// `nom valeur unité`, and the ratio to what the figure is compared with.
inline void figure(const char* nom, double valeur, const char* unite, double rapport = 0) {
    std::printf(rapport > 0 ? "%s %.3g %s %.2f\n" : "%s %.3g %s\n", nom, valeur, unite, rapport);
    std::fflush(stdout);
}

/// For what takes less than the clock can tell.
template <typename Travail>
void nanosecondes(const char* nom, Travail&& travail) {
    constexpr int FOIS = 100'000;
    const double total = duree([&] {
        for (int i = 0; i < FOIS; ++i) travail();
    });
    figure(nom, total / FOIS * 1e9, "ns");
}
