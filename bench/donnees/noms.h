#pragma once
// Names for the companies, people and goods of a made-up company.

#include <string>

/// Pseudo-random numbers that are the same on every machine and at every run.
class Hasard {
public:
    explicit Hasard(std::uint64_t graine) : etat_(graine) {}
    /// 0 to n - 1.
    int entier(int n) { return static_cast<int>(tirer() % static_cast<std::uint64_t>(n)); }
    int entre(int min, int max) { return min + entier(max - min + 1); }
    bool sur_cent(int chances) { return entier(100) < chances; }
    /// 0 to n - 1, the small ones more often: some articles and clients come every day.
    int frequent(int n) {
        const double x = static_cast<double>(tirer() >> 11) / 9007199254740992.0;
        return static_cast<int>(x * x * n);
    }
    template <typename T, std::size_t N>
    const T& choisir(const T (&liste)[N]) {
        return liste[entier(N)];
    }

private:
    std::uint64_t tirer() {
        std::uint64_t x = (etat_ += 0x9E3779B97F4A7C15u);
        x = (x ^ (x >> 30)) * 0xBF58476D1CE4E5B9u;
        x = (x ^ (x >> 27)) * 0x94D049BB133111EBu;
        return x ^ (x >> 31);
    }
    std::uint64_t etat_;
};

namespace noms {

std::string famille(Hasard& h);  // "MOUSSAVOU"
std::string prenom(Hasard& h);
std::string societe(Hasard& h);  // "Quincaillerie Moussavou & Fils"
std::string ville(Hasard& h);
std::string rue(Hasard& h);
std::string telephone(Hasard& h);

struct Bien {
    int rayon;  // position in RAYONS
    std::string designation;
    int prix;  // a likely purchase price, in francs
};
Bien bien(Hasard& h);

inline constexpr const char* RAYONS[] = {"Épicerie",
                                         "Boissons",
                                         "Hygiène et entretien",
                                         "Quincaillerie",
                                         "Électricité",
                                         "Plomberie",
                                         "Matériaux de construction",
                                         "Papeterie",
                                         "Pièces automobiles",
                                         "Textile",
                                         "Téléphonie",
                                         "Électroménager"};

}  // namespace noms
