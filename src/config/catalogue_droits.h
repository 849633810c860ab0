/*
 * Names what a right can be granted on and sorts it under the headings of the rights grids. The
 * headings come first as constants, then the table refers to them, so a heading is spelled once
 * and shared by its rows. The kind of a row tells the reader whether it is a set of records, a
 * plain yes or no, or something the grids leave out. Being constexpr, the table exists before code
 * runs and can be read by compile-time checks. The names are the keys that the navigation rows and
 * settings tabs quote in their Droit.
 */
#pragma once
// All that rights are given on: tables, and the screens and acts that have none. A new right is a row here: the compiler then
// knows its name, and administrators may grant it.

#include "utils/langues.h"

#include <string_view>

// Rows are filled by position, so a row that sets a later field must fill those before it:
// {"stocks", ARTICLES, nullptr, SANS_EFFET} passes nullptr for the label to reach the kind, while
// {"clients", VENTES} stops early and gets no label, FICHES and false. A field inserted in the
// middle would shift the values of existing rows; add new ones at the end with a default. The
// struct owns no text: `nom`, `groupe` and `libelle` point at storage that must outlive the table,
// which string literals do.
struct RessourceDef {
    enum Genre {
        FICHES,
        ACTE,        // allowed or not: its right is stored as "LIST", and no other permission means anything there
        SANS_EFFET,  // no screen or service asks for a right on it: no grid offers it
        EXCLUE,      // nor on this one, unless the station says otherwise
    };
    std::string_view nom;
    const char* groupe;             // where the grids show it, in this order
    const char* libelle = nullptr;  // in plain words; else made from the name
    Genre genre = FICHES;
    bool stocke = false;  // the label is stored with it: administrators may write another
};

namespace catalogue_droits {

// These headings are plain char pointers, so == between two of them compares addresses, not
// letters; rows should use the constant rather than repeat its text. `inline` makes it one
// variable across the files that include this header, and `constexpr` requires a_traduire to work
// at compile time.
inline constexpr const char* VENTES = a_traduire("Ventes & clients");
inline constexpr const char* ACHATS = a_traduire("Achats & fournisseurs");
// The right "reglements" under this heading covers both directions of payment: the entries
// "encaissements" and "paiements" ask for the same name. The cash desk entry and its settings tab
// ask for "sessions_caisse", not "caisses".
inline constexpr const char* REGLEMENTS = a_traduire("Règlements & caisse");
// "stocks" is SANS_EFFET here: the navigation entry "stock" asks for "articles", and the movement,
// journal and inventory book entries ask for "mouvements_stock".
inline constexpr const char* ARTICLES = a_traduire("Articles & stock");
// One row here can reach far: journals, ledgers and balances in the navigation share
// "ecritures_comptables", so they are granted or refused together.
inline constexpr const char* COMPTABILITE = a_traduire("Comptabilité & taxes");
// The payslip lines are SANS_EFFET, while the payslips themselves are a normal row; the navigation
// entries for payslips ask for "bulletins_paie".
inline constexpr const char* PAIE = a_traduire("Paie & RH");
inline constexpr const char* PROJETS = a_traduire("Projets");
inline constexpr const char* ABONNEMENTS = a_traduire("Abonnements");
inline constexpr const char* RAPPORTS = a_traduire("Rapports & tableau de bord");
// Both rows under this heading are of kind ACTE, so a grant on them is a yes or no stored as
// "LIST".
inline constexpr const char* MOBILE = a_traduire("Mobile");
// The settings tabs take their rights partly from here and partly from the heading of their
// subject: the tax tab asks for "types_taxes", which sits under COMPTABILITE.
inline constexpr const char* PARAMETRES = a_traduire("Paramètres");
// Two sorts of rows meet here: acts on the base, such as "creation_base", and the rows of kind
// EXCLUE, which no other heading holds. A new row for an internal table belongs with the latter,
// and must pass nullptr for its label to reach the kind.
inline constexpr const char* BASE = a_traduire("Base & administration");

using enum RessourceDef::Genre;

// clang-format off
inline constexpr RessourceDef TOUTES[] = {
    {"clients", VENTES},
    {"categories_tiers", VENTES, a_traduire("Catégories de tiers")},
    {"entetes_documents", VENTES, a_traduire("Devis, factures, bons…")},
    {"lignes_documents", VENTES, nullptr, SANS_EFFET},
    {"tarifs", VENTES, a_traduire("Tarifs")},
    {"tarifs_articles", VENTES, a_traduire("Tarifs — prix des articles")},
    {"tarifs_clients", VENTES, a_traduire("Tarifs — propres à un client")},
    {"types_tarifs", VENTES, a_traduire("Types de tarifs"), FICHES, true},
    {"promotions", VENTES},
    {"promotions_articles", VENTES, a_traduire("Promotions — articles")},
    {"promotions_familles", VENTES, a_traduire("Promotions — familles")},
    {"remise_libre", VENTES, a_traduire("Remise libre (au-delà du plafond client)"), ACTE, true},
    {"fournisseurs", ACHATS},
    {"depenses", ACHATS, a_traduire("Dépenses")},
    {"categories_depenses", ACHATS, a_traduire("Catégories de dépenses"), FICHES, true},
    {"reglements", REGLEMENTS, a_traduire("Paiements reçus et émis")},
    {"affectations_reglements", REGLEMENTS, a_traduire("Paiements — affectations")},
    {"modes_paiement", REGLEMENTS, a_traduire("Modes de paiement"), FICHES, true},
    {"conditions_reglement", REGLEMENTS, a_traduire("Conditions de règlement"), FICHES, true},
    {"sessions_caisse", REGLEMENTS, a_traduire("Caisses — gestion & sessions"), FICHES, true},
    {"caisses", REGLEMENTS, a_traduire("Caisses")},
    {"mouvements_caisse", REGLEMENTS, a_traduire("Caisses — mouvements d'argent")},
    {"ecarts_caisse", REGLEMENTS, a_traduire("Caisses — écarts de comptage")},
    {"utilisateurs_caisses", REGLEMENTS, a_traduire("Caisses — caissiers attitrés")},
    {"tickets_pos", REGLEMENTS, a_traduire("Point de vente — tickets de caisse"), FICHES, true},
    {"articles", ARTICLES},
    {"familles_articles", ARTICLES, a_traduire("Familles d'articles")},
    {"articles_composes", ARTICLES, a_traduire("Articles composés")},
    {"stocks", ARTICLES, nullptr, SANS_EFFET},
    {"mouvements_stock", ARTICLES, a_traduire("Mouvements de stock")},
    {"lots_articles", ARTICLES, a_traduire("Lots et péremption")},
    {"depots", ARTICLES, a_traduire("Dépôts")},
    {"emplacements_depot", ARTICLES, a_traduire("Emplacements des dépôts")},
    {"unites_mesure", ARTICLES, a_traduire("Unités de mesure"), FICHES, true},
    {"conditionnements", ARTICLES, a_traduire("Conditionnements"), FICHES, true},
    {"saisie_inventaire", ARTICLES, a_traduire("Saisir inventaire"), ACTE, true},
    {"impression_inventaire", ARTICLES, a_traduire("Imprimer inventaire"), ACTE, true},
    {"plan_comptable", COMPTABILITE, a_traduire("Plan comptable")},
    {"ecritures_comptables", COMPTABILITE, a_traduire("Écritures comptables (journaux, balances)"), FICHES, true},
    {"exercices_comptables", COMPTABILITE, a_traduire("Exercices comptables"), FICHES, true},
    {"categories_comptables", COMPTABILITE, a_traduire("Catégories comptables"), FICHES, true},
    {"types_taxes", COMPTABILITE, a_traduire("Types de taxes"), FICHES, true},
    {"taxes_articles", COMPTABILITE, a_traduire("Taxes des articles")},
    {"taxes_familles", COMPTABILITE, a_traduire("Taxes des familles d'articles")},
    {"taxes_lignes_documents", COMPTABILITE, a_traduire("Taxes des lignes de documents")},
    {"employes", PAIE, a_traduire("Employés")},
    {"departements", PAIE, a_traduire("Départements")},
    {"postes", PAIE, a_traduire("Postes de travail")},
    {"profils", PAIE, a_traduire("Profils métier des employés"), FICHES, true},
    {"bulletins_paie", PAIE, a_traduire("Bulletins de paie")},
    {"lignes_bulletin_paie", PAIE, nullptr, SANS_EFFET},
    {"rubriques_paie", PAIE, a_traduire("Rubriques de paie"), FICHES, true},
    {"projets", PROJETS, a_traduire("Projets"), FICHES, true},
    {"projets_affectation", PROJETS, a_traduire("Projets — rattacher / détacher des pièces"), ACTE, true},
    {"projets_rentabilite", PROJETS, a_traduire("Projets — récapitulatif financier (marge)"), FICHES, true},
    {"abonnements", ABONNEMENTS, a_traduire("Abonnements (vente et achat)"), FICHES, true},
    {"abonnements_options", ABONNEMENTS, a_traduire("Abonnements — options du module"), FICHES, true},
    {"abonnements_rupture", ABONNEMENTS, a_traduire("Abonnements — rompre un engagement"), ACTE, true},
    {"dashboard_kpis", RAPPORTS, a_traduire("Tableau de bord — indicateurs"), FICHES, true},
    {"rapports_ventes", RAPPORTS, a_traduire("Rapports sur les ventes")},
    {"rapports_achats", RAPPORTS, a_traduire("Rapports sur les achats")},
    {"rapports_finances", RAPPORTS, a_traduire("Rapports financiers")},
    {"rapports_clients", RAPPORTS, a_traduire("Rapports sur les clients")},
    {"rapports_fournisseurs", RAPPORTS, a_traduire("Rapports sur les fournisseurs")},
    {"assistant", RAPPORTS, a_traduire("Assistant virtuel (Nilo)"), FICHES, true},
    {"mobile_reseau_local", MOBILE, a_traduire("Mobile — connexion sur le réseau local"), ACTE, true},
    {"mobile_distant", MOBILE, a_traduire("Mobile — connexion à distance"), ACTE, true},
    {"parametres_societe", PARAMETRES, a_traduire("Paramètres — Société"), FICHES, true},
    {"parametres_numerotation", PARAMETRES, a_traduire("Paramètres — Numérotation"), FICHES, true},
    {"options_logiciel", PARAMETRES, nullptr, SANS_EFFET},
    {"param_commercial", PARAMETRES, a_traduire("Paramètres — onglet Commercial"), FICHES, true},
    {"param_options", PARAMETRES, a_traduire("Paramètres — onglet Options"), FICHES, true},
    {"param_sauvegarde", PARAMETRES, a_traduire("Paramètres — onglet Sauvegarde"), FICHES, true},
    {"param_traduction", PARAMETRES, a_traduire("Paramètres — onglet Traduction (Tradolis)"), FICHES, true},
    {"creation_base", BASE, a_traduire("Créer une base de données"), ACTE},
    {"ouverture_base", BASE, a_traduire("Ouvrir une autre base de données"), ACTE},
    {"sauvegarde_base", BASE, a_traduire("Sauvegarder la base"), ACTE},
    {"restauration_base", BASE, a_traduire("Restaurer une sauvegarde"), ACTE},
    {"import_donnees", BASE, a_traduire("Importer des données"), ACTE},
    {"export_donnees", BASE, a_traduire("Exporter des données"), ACTE},
    {"verification_base", BASE, a_traduire("Vérifier la base"), ACTE},
    {"conversion_base", BASE, a_traduire("Convertir une ancienne base"), ACTE},
    {"donnees_demo", BASE, a_traduire("Charger des données de démo"), ACTE, true},
    {"purge_donnees", BASE, a_traduire("Purger stocks et factures"), ACTE, true},
    {"utilisateurs", BASE, nullptr, SANS_EFFET},
    {"roles", BASE, nullptr, EXCLUE},
    {"permissions", BASE, nullptr, EXCLUE},
    {"ressources", BASE, nullptr, EXCLUE},
    {"utilisateurs_roles", BASE, nullptr, EXCLUE},
    {"sessions_utilisateurs", BASE, nullptr, EXCLUE},
    {"audit_log", BASE, nullptr, EXCLUE},
    {"statuts_documents", BASE, nullptr, EXCLUE},
    {"types_documents", BASE, nullptr, EXCLUE},
};
// clang-format on

}  // namespace catalogue_droits
