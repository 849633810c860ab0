#include "modules/modeles.h"
#include "ui/accueil/ecrans.h"
#include "ui/tiers/fiche_tiers.h"

using namespace fiche;

static const std::vector<ColonneListe> COLONNES = {
    {"code", 110},      {"raison_sociale", 240},
    {"nom_court", 140}, {"Personne morale", "est_personne_morale", 120, cellule::oui_non},
    {"civilite", 90},   {"prenom", 130}};

static const ListeDef LISTE_CLIENTS = {
    .modele = CLIENTS,
    .titre = "Clients",
    .fiche = ouvrir_fiche<FicheClient>(),
    .colonnes = COLONNES,
    .help_id = "clients",
    .titre_impression = "LISTE DES CLIENTS",
};

static const ListeDef LISTE_FOURNISSEURS = {
    .modele = FOURNISSEURS,
    .titre = "Fournisseurs",
    .fiche = ouvrir_fiche<FicheFournisseur>(),
    .colonnes = COLONNES,
    .help_id = "fournisseurs",
    .titre_impression = "LISTE DES FOURNISSEURS",
};

static const FicheDef FICHE_CATEGORIE_TIERS = {
    .modele = CATEGORIES_TIERS,
    .nouveau = "Nouvelle Catégorie tiers",
    .champs = {{"code", sur(12)}, {"libelle", sur(12)}, {"type_tiers", sur(12)}, {"est_actif"}},
};

static const ListeDef LISTE_CATEGORIES_TIERS = {
    .modele = CATEGORIES_TIERS,
    .titre = "Catégories de tiers",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_TIERS),
    .colonnes = {{"code", 120}, {"libelle", 240}, {"type_tiers", 180}, {"est_actif", 80, cellule::oui_non}},
};

static const ecrans::Ecran ECRANS[] = {
    {"clients", fabrique<LISTE_CLIENTS>, LISTE_CLIENTS.fiche},
    {"fournisseurs", fabrique<LISTE_FOURNISSEURS>, LISTE_FOURNISSEURS.fiche},
    {"categories_tiers", fabrique<LISTE_CATEGORIES_TIERS>},
};
