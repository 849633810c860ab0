/*
 * Builds a column from the words of its declaration and answers questions about the finished
 * table. Each `poser` takes one kind of word and the constructor calls them in the order written,
 * so a later word can override an earlier one. `sans_defaut` runs last, and only where no default
 * was given. Look-ups by name go through `colonne`, which gives null for an unknown one.
 */
#include "db/model_def.h"

#include "base/dates.h"
#include "utils/langues.h"

Value ColonneDef::depart() const {
    if (!du_jour) return defaut;
    return sorte == Sorte::DATE ? aujourdhui() : maintenant();
}

void ColonneDef::poser(const Type& type) {
    sorte = type.sorte;
    largeur = type.largeur;
    vers = type.vers;
}

void ColonneDef::sans_defaut() {
    if (!est_nombre()) return;
    // An optional number gets 0. A required one is no longer nullable by now, so its default stays
    // null and the field starts empty.
    if (nullable) defaut = 0;
    nullable = false;
}

bool ColonneDef::est_obligatoire() const {
    return std::ranges::any_of(regles, [](const Regle& regle) { return regle.genre == Regle::OBLIGATOIRE; });
}

const EntreesDef* ColonneDef::entrees() const {
    const auto it = std::ranges::find_if(
        regles, [](const Regle& regle) { return regle.genre == Regle::PARMI || regle.genre == Regle::SUGGERE; });
    // The pointer leads into `regles` and holds only as long as that vector isn't changed.
    return it == regles.end() ? nullptr : &it->valeurs;
}

void ColonneDef::poser(const Regle& regle) {
    regles.push_back(regle);
    if (regle.genre == Regle::OBLIGATOIRE) nullable = false;
}

void ColonneDef::poser(const Defaut& depart) {
    defaut = depart.valeur;
    // This overwrites what `obligatoire` has set if the default is written after it.
    nullable = depart.nullable;
}

void ColonneDef::poser(Trait trait) {
    switch (trait) {
        case Trait::DU_JOUR: du_jour = true; break;
        case Trait::A_PART: a_part = true; break;
        case Trait::SECRET: secret = true; break;
        case Trait::SEUL: seul = true; break;
        case Trait::COUT: reserve = Reserve::COUT; break;
        case Trait::PERSONNEL: reserve = Reserve::PERSONNEL; break;
        case Trait::CALCULEE: calculee = true; break;
    }
}

Reserve ModelDef::reserve(std::string_view nom) const {
    const ColonneDef* c = colonne(nom);
    return c ? c->reserve : Reserve::AUCUNE;
}

std::string ModelDef::titre(std::string_view nom) const {
    const ColonneDef* c = colonne(nom);
    return c && !c->titre.empty() ? tr(c->titre) : std::string(nom);
}

const ColonneDef* ModelDef::colonne(std::string_view nom) const {
    for (const auto& c : colonnes)
        if (c.nom == nom) return &c;
    return nullptr;
}

const ColonneDef& ModelDef::declaree(std::string_view nom) const {
    if (const auto* declaree = colonne(nom)) return *declaree;
    // Throwing keeps an undeclared name from becoming part of an SQL text.
    throw std::invalid_argument("no column " + std::string(nom) + " in " + table);
}
