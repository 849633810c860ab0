/*
 * Describes the accounting categories and the chart of accounts as data, with no query or window
 * code of its own. Each has a form definition and a list definition; the list opens the form
 * through ouvrir_fiche, and a static object at the end of the chain offers the list as a tab or as
 * a screen. Within each chain the form comes before the list, and the list before the object that
 * uses it.
 */
#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"

using namespace fiche;

// The widths given by `sur` add up to twelve: libelle takes 12 alone, taxe_applicable and
// compte_comptable take 6 each. Changing one means adjusting its neighbour.
static const FicheDef FICHE_CATEGORIE_COMPTABLE = {
    .modele = CATEGORIES_COMPTABLES,
    .nouveau = "Nouvelle Catégorie comptable",
    .help_id = "plan-comptable",
    .champs =
        {
            {"code", fige},
            {"type_operation", sur(4)},
            {"est_actif"},
            {"libelle", sur(12)},
            {"taxe_applicable", sur(6)},
            {"compte_comptable", sur(6)},
            {"description"},
        },
};

// description can be edited in the form but has no column here.
static const ListeDef LISTE_CATEGORIES_COMPTABLES = {
    .modele = CATEGORIES_COMPTABLES,
    .titre = "Catégories comptables",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_COMPTABLE),
    .colonnes = {{"code", 120},
                 {"libelle", 220},
                 {"type_operation", 140},
                 {"taxe_applicable", 120, cellule::oui_non},
                 {"compte_comptable", 140},
                 {"est_actif", 80, cellule::oui_non}},
};

// The list is a template argument, so it needs static storage.
static const ecrans::Onglet ONGLET("Catég. comptables", fabrique<LISTE_CATEGORIES_COMPTABLES>);

// The chart of accounts ------------------------------------------------------------------------------------------------------

static const FicheDef FICHE_COMPTE = {
    .modele = PLAN_COMPTABLE,
    .nouveau = "Nouveau compte",
    .existant = "Modifier un compte",
    .help_id = "plan-comptable",
    .champs =
        {
            {"numero", fige, sur(4)},
            {"libelle", sur(8)},
            {"type_compte", sur(6)},
            {"classe", sur(2)},
            {"sens_normal", sur(4), parmi({{"DEBIT", a_traduire("Débit")}, {"CREDIT", a_traduire("Crédit")}})},
            {"compte_parent", sur(4)},
            {"est_saisissable", initial(1), sur(4), aide("Des écritures peuvent y être passées")},
            {"est_actif", initial(1), sur(4)},
            {"notes", note},
        },
};

// est_actif and notes appear in the form alone.
static const ListeDef LISTE_COMPTES = {
    .modele = PLAN_COMPTABLE,
    .titre = "Plan comptable",
    .fiche = ouvrir_fiche(FICHE_COMPTE),
    .colonnes = {{"numero", 110, cellule::code},
                 {"libelle", 300},
                 {"type_compte", 150},
                 {"classe", 80, cellule::entier},
                 {"compte_parent", 130},
                 {"est_saisissable", 110, cellule::oui_non},
                 {"sens_normal", 120}},
    .help_id = "plan-comptable",
};

// This screen has an identifier, where the tab above is given a title.
static const ecrans::Ecran ECRAN_COMPTES("plan_comptable", fabrique<LISTE_COMPTES>);
