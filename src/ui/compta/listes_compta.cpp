#include "modules/modeles.h"
#include "ui/accueil/ecrans.h"

using namespace fiche;

static const FicheDef FICHE_CATEGORIE_COMPTABLE = {
    .modele = CATEGORIES_COMPTABLES,
    .nouveau = "Nouvelle Catégorie comptable",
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

static const ecrans::Onglet ONGLET("Catég. comptables", fabrique<LISTE_CATEGORIES_COMPTABLES>);
