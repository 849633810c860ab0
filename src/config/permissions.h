#pragma once
// The words of the rights: on what, what may be done with it, and what in a depot. They are stored as their codes, and the
// compiler checks those written in the program: can("clients", "UPDATE") builds, can("client", "UPDATE") does not.

#include "config/catalogue_droits.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

struct MotDeDroit {
    const char* code;
    const char* libelle;
    const char* de_base = nullptr;  // of a right on the records that one made: the same right on all
};

template <const auto& MOTS>
class CodeDeDroit {
public:
    consteval CodeDeDroit(const char* code) : rang_(chercher(code)) {
        if (rang_ == std::size(MOTS)) throw "unknown code";
    }
    /// A code read from the base; nothing when the list has no such word.
    static std::optional<CodeDeDroit> lire(std::string_view code) {
        const std::size_t rang = chercher(code);
        return rang < std::size(MOTS) ? std::optional(CodeDeDroit(rang)) : std::nullopt;
    }
    /// In the order of the grids.
    static std::vector<CodeDeDroit> tous() {
        std::vector<CodeDeDroit> codes;
        for (std::size_t i = 0; i < std::size(MOTS); ++i) codes.push_back(CodeDeDroit(i));
        return codes;
    }

    constexpr const char* code() const { return MOTS[rang_].code; }
    std::string libelle() const { return tr(MOTS[rang_].libelle); }
    /// UPDATE for UPDATE_OWN and EDIT_OWN; itself for a right on all records.
    constexpr CodeDeDroit de_base() const { return MOTS[rang_].de_base ? CodeDeDroit(chercher(MOTS[rang_].de_base)) : *this; }

    friend constexpr auto operator<=>(CodeDeDroit, CodeDeDroit) = default;

private:
    constexpr explicit CodeDeDroit(std::size_t rang) : rang_(rang) {}
    static constexpr std::size_t chercher(std::string_view code) {
        std::size_t rang = 0;
        while (rang < std::size(MOTS) && code != MOTS[rang].code) ++rang;
        return rang;
    }

    std::size_t rang_;
};

inline constexpr MotDeDroit MOTS_PERMISSIONS[] = {
    {"LIST", a_traduire("Lister")},
    {"VIEW", a_traduire("Voir")},
    {"CREATE", a_traduire("Créer")},
    {"UPDATE", a_traduire("Modifier")},
    {"DELETE", a_traduire("Supprimer")},
    {"LIST_OWN", a_traduire("Lister (soi)"), "LIST"},
    {"VIEW_OWN", a_traduire("Voir (soi)"), "VIEW"},
    {"UPDATE_OWN", a_traduire("Modif. (soi)"), "UPDATE"},
    {"EDIT_OWN", a_traduire("Éditer (soi)"), "UPDATE"},
    {"DELETE_OWN", a_traduire("Suppr. (soi)"), "DELETE"},
};
inline constexpr MotDeDroit MOTS_DEPOTS[] = {
    {"ACHAT", a_traduire("Achat")},
    {"VENTE", a_traduire("Vente")},
    {"TRANSFERT", a_traduire("Transfert")},
    {"CONSULTATION", a_traduire("Consultation")},
};

/// What may be done with a resource; the codes in _OWN, only with the records that the user made.
using Permission = CodeDeDroit<MOTS_PERMISSIONS>;
using Permissions = std::set<Permission>;
/// What a user may do in a depot.
using DroitDepot = CodeDeDroit<MOTS_DEPOTS>;

/// One of those in `config/catalogue_droits.h`; or an empty name, which lies outside rights.
class Ressource {
public:
    consteval Ressource(const char* nom) : nom_(nom) {
        if (!nom_.empty() &&
            std::ranges::find(catalogue_droits::TOUTES, nom_, &RessourceDef::nom) == std::end(catalogue_droits::TOUTES))
            throw "unknown resource";
    }
    /// Of a table, or one that the base names.
    constexpr Ressource(std::string_view nom) : nom_(nom) {}
    Ressource(const std::string& nom) : nom_(nom) {}

    constexpr std::string_view nom() const { return nom_; }
    constexpr operator std::string_view() const { return nom_; }
    constexpr bool empty() const { return nom_.empty(); }
    friend constexpr bool operator==(Ressource, Ressource) = default;

private:
    std::string_view nom_;
};
