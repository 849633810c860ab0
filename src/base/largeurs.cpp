#include "base/largeurs.h"

#include "base/textes.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

namespace largeurs {

namespace {

/// A text of so many letters at most, after its code; longer ones are cut there.
double jusqu_a(double lettres, double texte, const Colonne& c, double lettre) {
    return std::min(texte, c.code + lettres * lettre);
}

/// Of what most rows hold.
double usuel(const Colonne& c) {
    return c.courant ? c.courant : c.texte;
}

using Voeu = double (*)(const Colonne& c, double lettre);

constexpr Voeu VOEUX[] = {
    // What it can't do without: numbers are whole, and one guesses texts.
    [](const Colonne& c, double l) { return std::max({c.titre_reduit, c.valeur, jusqu_a(c.nom ? 22 : 14, c.texte, c, l)}); },
    // Names before states, towns and kinds ("Facture de vente"); then what most rows hold before rare long texts.
    [](const Colonne& c, double l) { return c.nom ? jusqu_a(28, usuel(c), c, l) : 0; },
    [](const Colonne& c, double l) { return jusqu_a(20, usuel(c), c, l); },
    [](const Colonne& c, double l) { return jusqu_a(c.nom ? 52 : 30, usuel(c), c, l); },
    [](const Colonne& c, double l) { return jusqu_a(30, c.texte, c, l); },
    // Headings, then everything.
    [](const Colonne& c, double) { return c.titre; },
    [](const Colonne& c, double) { return c.texte; },
    [](const Colonne& c, double) { return c.voulue; },
    // Names a little wider than they need are enough: beyond, figures would stand far from the name that they belong to.
    [](const Colonne& c, double) { return c.nom ? 1.4 * c.texte : 0; },
};
constexpr std::size_t VITAL = 0, LISIBLE = 3, USUEL = 4;

double largeur(const Colonne& c, std::size_t dernier, double lettre) {
    if (c.fixe) return c.fixe;
    double largeur = 0;
    for (std::size_t i = 0; i <= dernier; ++i) largeur = std::max(largeur, VOEUX[i](c, lettre));
    return largeur;
}

using Colonnes = std::span<const Colonne>;

double total(Colonnes colonnes, std::size_t dernier, double lettre) {
    double total = 0;
    for (const Colonne& c : colonnes) total += largeur(c, dernier, lettre);
    return total;
}

/// Where the last but one screen of a table is cut, so that the table, scrolled to its end in steps of `pas`, begins with a whole
/// column: after how many columns, and how far from its side. The last screen needs `besoin`.
std::pair<std::size_t, double> couper(Colonnes ecran, double debut, double besoin, double place, double lettre, double pas) {
    std::pair<std::size_t, double> coupe = {ecran.size(), place};
    double moindre = place;                               // of the texts that are cut
    const auto des_deux_cotes = [&](std::size_t voeux) {  // of each cut
        std::vector<std::pair<double, double>> besoins;
        for (std::size_t n = 0; n < ecran.size(); ++n)
            besoins.emplace_back(total(ecran.first(n), voeux, lettre), total(ecran.subspan(n), voeux, lettre));
        return besoins;
    };
    const auto vitaux = des_deux_cotes(VITAL), lisibles = des_deux_cotes(LISIBLE);
    for (double bord = std::ceil((debut + besoin) / pas) * pas - debut; bord < place; bord += pas)
        for (std::size_t n = 1; n < ecran.size(); ++n) {
            const auto manque = [&](const auto& besoins) {
                return std::max(0.0, besoins[n].first - bord) + std::max(0.0, besoins[n].second - (place - bord));
            };
            if (manque(vitaux) > 0 || manque(lisibles) >= moindre) continue;
            moindre = manque(lisibles);
            coupe = {n, bord};
        }
    return coupe;
}

}  // namespace

std::vector<double> partager(const std::vector<Colonne>& colonnes, double place, double lettre) {
    std::vector<double> largeurs;
    for (const Colonne& c : colonnes) largeurs.push_back(largeur(c, VITAL, lettre));
    double reste = std::max(0.0, place - std::accumulate(largeurs.begin(), largeurs.end(), 0.0));
    for (std::size_t voeu = VITAL + 1; voeu < std::size(VOEUX) && reste > 0; ++voeu) {
        std::vector<std::pair<double, std::size_t>> manques;
        for (std::size_t i = 0; i < colonnes.size(); ++i)
            manques.emplace_back(std::max(0.0, largeur(colonnes[i], voeu, lettre) - largeurs[i]), i);
        // Equal parts, the smallest wishes first: as many columns as may be are whole.
        std::ranges::sort(manques);
        for (auto encore = static_cast<double>(manques.size()); const auto& [manque, i] : manques) {
            const double part = std::min(manque, reste / encore--);
            largeurs[i] += part;
            reste -= part;
        }
    }
    double libres = 0;
    for (std::size_t i = 0; i < colonnes.size(); ++i) libres += colonnes[i].fixe ? 0 : largeurs[i];
    for (std::size_t i = 0; i < colonnes.size() && libres > 0; ++i)
        if (!colonnes[i].fixe) largeurs[i] += reste * largeurs[i] / libres;
    return largeurs;
}

bool tient(const std::vector<Colonne>& colonnes, double place, double lettre) {
    // Rather cut a little than scroll, and rather scroll than cut everything.
    constexpr double A_PEU_PRES = 0.95;
    return std::max(au_moins(colonnes, lettre), A_PEU_PRES * total(colonnes, LISIBLE, lettre)) <= place;
}

std::vector<double> par_ecrans(const std::vector<Colonne>& colonnes, double place, double lettre, double pas) {
    if (tient(colonnes, place, lettre)) return partager(colonnes, place, lettre);
    std::vector<double> largeurs;
    const auto montrer = [&](Colonnes ecran, double large) {
        std::ranges::copy(partager({ecran.begin(), ecran.end()}, large, lettre), std::back_inserter(largeurs));
    };
    Colonnes reste = colonnes, ecran;
    double debut = 0;  // of `ecran`
    for (double besoin = 0; !reste.empty(); besoin = 0) {
        std::size_t n = 0;
        do besoin += largeur(reste[n++], LISIBLE, lettre);
        while (n < reste.size() && besoin + largeur(reste[n], LISIBLE, lettre) <= place);
        if (n == reste.size()) {
            const auto [avant, large] = couper(ecran, debut, besoin, place, lettre, pas);
            montrer(ecran.first(avant), large);
            montrer(ecran.subspan(avant), place - large);
            montrer(reste, large);
            break;
        }
        if (!ecran.empty()) montrer(ecran, place), debut += place;
        ecran = reste.first(n);
        reste = reste.subspan(n);
    }
    return largeurs;
}

double au_moins(const std::vector<Colonne>& colonnes, double lettre) {
    return total(colonnes, VITAL, lettre);
}

double a_l_aise(const std::vector<Colonne>& colonnes, double lettre) {
    return total(colonnes, USUEL, lettre);
}

Cellule nature(std::string_view cellule, Alignement alignement) {
    constexpr std::size_t CODE_MAX = 30;
    if (cellule.empty() || cellule == "—" || cellule == "-" || cellule == "…") return Cellule::VIDE;
    if (cellule.find_first_of("0123456789") == cellule.npos) return Cellule::TEXTE;
    if (alignement == Alignement::DROITE) return Cellule::VALEUR;
    if (nb_caracteres(cellule) > CODE_MAX) return Cellule::TEXTE;
    bool lettres = false, blancs = false;
    for (std::size_t i = 0; i < cellule.size(); ++i) {
        if (const auto blanc = longueur_blanc(cellule.substr(i))) {
            blancs = true;
            i += blanc - 1;
        } else if (cellule.substr(i).starts_with("→")) {  // of a period
            i += std::string_view("→").size() - 1;
        } else {
            const char c = cellule[i];
            lettres = lettres || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c & 0x80);
        }
    }
    return lettres && blancs ? Cellule::TEXTE : Cellule::VALEUR;
}

std::string_view code_en_tete(std::string_view cellule) {
    constexpr std::string_view TIRET = " — ";
    const auto fin = cellule.find(TIRET);
    const bool code = fin != cellule.npos && nature(cellule.substr(0, fin), Alignement::GAUCHE) == Cellule::VALEUR;
    return code ? cellule.substr(0, fin + TIRET.size()) : std::string_view();
}

}  // namespace largeurs
