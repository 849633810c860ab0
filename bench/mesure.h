#pragma once
// What a benchmark needs: time a piece of work, print a figure on one plain line.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

/// Keeps the compiler from dropping a result that nobody reads.
template <typename T>
void garder(const T& valeur) {
    asm volatile("" : : "r"(&valeur) : "memory");
}

/// The median duration of one run, in seconds: at least `tours` runs and half a second of them.
template <typename Travail>
double duree(Travail&& travail, int tours = 5) {
    using Horloge = std::chrono::steady_clock;
    std::vector<double> durees;
    const auto debut = Horloge::now();
    while (static_cast<int>(durees.size()) < tours || Horloge::now() - debut < std::chrono::milliseconds(500)) {
        const auto t = Horloge::now();
        travail();
        durees.push_back(std::chrono::duration<double>(Horloge::now() - t).count());
    }
    std::nth_element(durees.begin(), durees.begin() + durees.size() / 2, durees.end());
    return durees[durees.size() / 2];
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
