#include "modules/modeles.h"
#include "ui/accueil/ecrans.h"

using namespace fiche;

static const FicheDef FICHE_CATEGORIE_COMPTABLE = {
    .modele = CATEGORIES_COMPTABLES,
    .nouveau = "Nouvelle Catégorie comptable",
    .champs =
        {
            {"Code", "code", fige},
            {"Type opération", "type_operation", sur(4)},
            {"Actif", "est_actif"},
            {"Libellé", "libelle", sur(12)},
            {"Taxe applicable", "taxe_applicable", sur(6)},
            {"Compte comptable", "compte_comptable", sur(6)},
            {"Description", "description"},
        },
};

static const ListeDef LISTE_CATEGORIES_COMPTABLES = {
    .modele = CATEGORIES_COMPTABLES,
    .titre = "Catégories comptables",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_COMPTABLE),
    .colonnes = {{"Code", "code", 120},
                 {"Libellé", "libelle", 220},
                 {"Type opération", "type_operation", 140},
                 {"Taxe applicable", "taxe_applicable", 120, cellule::oui_non},
                 {"Compte comptable", "compte_comptable", 140},
                 {"Actif", "est_actif", 80, cellule::oui_non}},
};

static const ecrans::Onglet ONGLET("Catég. comptables", fabrique<LISTE_CATEGORIES_COMPTABLES>);
