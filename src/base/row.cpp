/*
 * Keeps column names beside a hash index, and lets many rows share one such list. A lookup by name
 * gives a position, which then reads the row's own vector of values, so names and values must
 * change together. Adding or removing a column rebuilds the index.
 */
#include "base/row.h"

#include <bit>
#include <functional>

Colonnes::Colonnes(std::vector<std::string> noms) : noms_(std::move(noms)) {
    indexer();
}

void Colonnes::indexer() {
    // At least twice as many slots as names, rounded up to a power of two: 4 names ask for 10 and
    // get 16. The size less one then serves as a mask, and the slots left free end the probing
    // loops.
    cases_.assign(std::bit_ceil(noms_.size() * 2 + 2), 0);
    for (std::size_t i = 0; i < noms_.size(); ++i) {
        std::size_t h = std::hash<std::string_view>{}(noms_[i]) & (cases_.size() - 1);
        while (cases_[h] && noms_[cases_[h] - 1] != noms_[i]) h = (h + 1) & (cases_.size() - 1);
        // A name given twice keeps its first position, because the probe stops on its equal.
        if (!cases_[h]) cases_[h] = static_cast<std::uint32_t>(i + 1);
    }
}

std::size_t Colonnes::position(std::string_view nom) const {
    // Without slots the mask would wrap around and the index read out of bounds.
    if (cases_.empty()) return ABSENTE;
    std::size_t h = std::hash<std::string_view>{}(nom) & (cases_.size() - 1);
    for (; cases_[h]; h = (h + 1) & (cases_.size() - 1))
        if (noms_[cases_[h] - 1] == nom) return cases_[h] - 1;
    return ABSENTE;
}

void Colonnes::ajouter(std::string nom) {
    noms_.push_back(std::move(nom));
    indexer();
}

void Colonnes::retirer(std::size_t i) {
    noms_.erase(noms_.begin() + static_cast<std::ptrdiff_t>(i));
    indexer();
}

Row::Row(std::initializer_list<Champ> champs) {
    std::vector<std::string> noms;
    noms.reserve(champs.size());
    valeurs_.reserve(champs.size());
    for (const auto& champ : champs) {
        noms.emplace_back(champ.nom);
        valeurs_.push_back(champ.valeur);
    }
    colonnes_ = std::make_shared<Colonnes>(std::move(noms));
}

const Value& Row::operator[](std::string_view nom) const {
    // It lives as long as the program, so the reference returned for an absent column stays valid.
    static const Value NULLE;
    const std::size_t i = position(nom);
    return i == Colonnes::ABSENTE ? NULLE : valeurs_[i];
}

Colonnes& Row::colonnes_a_soi() {
    if (!colonnes_)
        colonnes_ = std::make_shared<Colonnes>();
    else if (colonnes_.use_count() > 1)
        colonnes_ = std::make_shared<Colonnes>(*colonnes_);
    return *colonnes_;
}

Row& Row::mettre(std::string_view nom, Value valeur) {
    const std::size_t i = position(nom);
    if (i != Colonnes::ABSENTE) {
        // Replacing a value leaves the shared names alone; only a new column may cost a copy of
        // the list.
        valeurs_[i] = std::move(valeur);
    } else {
        colonnes_a_soi().ajouter(std::string(nom));
        valeurs_.push_back(std::move(valeur));
    }
    return *this;
}

Row& Row::mettre(const Row& autre) {
    for (auto [nom, valeur] : autre) mettre(nom, valeur);
    return *this;
}

void Row::retirer(std::string_view nom) {
    const std::size_t i = position(nom);
    if (i == Colonnes::ABSENTE) return;
    // The position found above still holds in the copy, which keeps the order.
    colonnes_a_soi().retirer(i);
    valeurs_.erase(valeurs_.begin() + static_cast<std::ptrdiff_t>(i));
}

bool operator==(const Row& a, const Row& b) {
    if (a.size() != b.size()) return false;
    for (std::size_t i = 0; i < a.size(); ++i)
        if (a.nom(i) != b.nom(i) || !(a.valeur(i) == b.valeur(i))) return false;
    return true;
}
