#pragma once
// The words of the rights: on what, what may be done with it, and what in a depot. They are stored as their codes, and the
// compiler checks those written in the program: can("clients", "UPDATE") builds, can("client", "UPDATE") does not.

#include "utils/langues.h"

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

/// All that rights are given on: tables, and the screens and acts that have none. `services/droits/ressources.cpp` groups them,
/// with their names for people.
inline constexpr std::string_view RESSOURCES_CONNUES[] = {"abonnements",
                                                          "abonnements_options",
                                                          "abonnements_rupture",
                                                          "affectations_reglements",
                                                          "articles",
                                                          "articles_composes",
                                                          "assistant",
                                                          "audit_log",
                                                          "bulletins_paie",
                                                          "caisses",
                                                          "categories_comptables",
                                                          "categories_depenses",
                                                          "categories_tiers",
                                                          "clients",
                                                          "conditionnements",
                                                          "conditions_reglement",
                                                          "conversion_base",
                                                          "creation_base",
                                                          "dashboard_kpis",
                                                          "departements",
                                                          "depenses",
                                                          "depots",
                                                          "donnees_demo",
                                                          "ecarts_caisse",
                                                          "ecritures_comptables",
                                                          "emplacements_depot",
                                                          "employes",
                                                          "entetes_documents",
                                                          "exercices_comptables",
                                                          "export_donnees",
                                                          "familles_articles",
                                                          "fournisseurs",
                                                          "import_donnees",
                                                          "impression_inventaire",
                                                          "lignes_bulletin_paie",
                                                          "lignes_documents",
                                                          "lots_articles",
                                                          "mobile_distant",
                                                          "mobile_reseau_local",
                                                          "modes_paiement",
                                                          "mouvements_caisse",
                                                          "mouvements_stock",
                                                          "options_logiciel",
                                                          "ouverture_base",
                                                          "param_commercial",
                                                          "param_options",
                                                          "param_sauvegarde",
                                                          "param_traduction",
                                                          "parametres_numerotation",
                                                          "parametres_societe",
                                                          "permissions",
                                                          "plan_comptable",
                                                          "postes",
                                                          "profils",
                                                          "projets",
                                                          "projets_affectation",
                                                          "projets_rentabilite",
                                                          "promotions",
                                                          "promotions_articles",
                                                          "promotions_familles",
                                                          "purge_donnees",
                                                          "rapports_achats",
                                                          "rapports_clients",
                                                          "rapports_finances",
                                                          "rapports_fournisseurs",
                                                          "rapports_ventes",
                                                          "reglements",
                                                          "remise_libre",
                                                          "ressources",
                                                          "restauration_base",
                                                          "roles",
                                                          "rubriques_paie",
                                                          "saisie_inventaire",
                                                          "sauvegarde_base",
                                                          "sessions_caisse",
                                                          "sessions_utilisateurs",
                                                          "statuts_documents",
                                                          "stocks",
                                                          "tarifs",
                                                          "tarifs_articles",
                                                          "tarifs_clients",
                                                          "taxes_articles",
                                                          "taxes_familles",
                                                          "taxes_lignes_documents",
                                                          "tickets_pos",
                                                          "types_documents",
                                                          "types_tarifs",
                                                          "types_taxes",
                                                          "unites_mesure",
                                                          "utilisateurs",
                                                          "utilisateurs_caisses",
                                                          "utilisateurs_roles",
                                                          "verification_base"};

/// One of them; or an empty name, which lies outside rights.
class Ressource {
public:
    consteval Ressource(const char* nom) : nom_(nom) {
        if (!nom_.empty() && std::ranges::find(RESSOURCES_CONNUES, nom_) == std::end(RESSOURCES_CONNUES))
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
