#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/reglements/fiche_depense.h"

using namespace fiche;

static const FicheDef FICHE_MODE_PAIEMENT = {
    .modele = MODES_PAIEMENT,
    .nouveau = "Nouveau Mode de paiement",
    .champs =
        {
            {"code", fige, sur(6)},
            {"est_actif", sur(6)},
            {"libelle", fige, sur(12)},
            {"type_paiement"},
            {"delai_encaissement", sur(6)},
            {"compte_banque", sur(6)},
            {"banque_nom", sur(6)},
            {"frais_pourcentage", sur(6)},
            {"frais_fixe", montant, sur(6)},
        },
};

static const ListeDef LISTE_MODES_PAIEMENT = {
    .modele = MODES_PAIEMENT,
    .titre = "Modes de paiement",
    .fiche = ouvrir_fiche(FICHE_MODE_PAIEMENT),
    .colonnes = {{"code", 90},
                 {"libelle", 180},
                 {"type_paiement", 140},
                 {"Délai (jours)", "delai_encaissement", 100, cellule::nombre},
                 {"compte_banque", 120},
                 {"banque_nom", 140},
                 {"frais_pourcentage", 90, cellule::nombre}},
};

static const FicheDef FICHE_CONDITION_REGLEMENT = {
    .modele = CONDITIONS_REGLEMENT,
    .nouveau = "Nouvelle Condition de règlement",
    .champs =
        {
            {"code", fige, sur(12)},
            {"libelle", sur(12)},
            {"delai_jours", sans_zero},
            {"taux_escompte", sans_zero},
            {"est_actif"},
        },
};

static const ListeDef LISTE_CONDITIONS_REGLEMENT = {
    .modele = CONDITIONS_REGLEMENT,
    .titre = "Conditions de règlement",
    .fiche = ouvrir_fiche(FICHE_CONDITION_REGLEMENT),
    .colonnes = {{"code", 120},
                 {"libelle", 240},
                 {"delai_jours", 120, cellule::nombre},
                 {"taux_escompte", 140, cellule::nombre},
                 {"est_actif", 80, cellule::oui_non}},
};

static const FicheDef FICHE_CATEGORIE_DEPENSE = {
    .modele = CATEGORIES_DEPENSES,
    .nouveau = "Nouvelle Catégorie de dépense",
    .champs =
        {
            {"code", fige, sur(12)},
            {"libelle", sur(12)},
            {"description"},
            {"compte_comptable", sur(6)},
            {"est_actif", sur(6)},
        },
};

static const ListeDef LISTE_CATEGORIES_DEPENSES = {
    .modele = CATEGORIES_DEPENSES,
    .titre = "Catégories de dépenses",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_DEPENSE),
    .colonnes = {{"code", 140}, {"libelle", 260}, {"compte_comptable", 150}, {"est_actif", 80, cellule::oui_non}},
};

static const ListeDef LISTE_DEPENSES = {
    .modele = DEPENSES,
    .titre = "Dépenses",
    .fiche = ouvrir_fiche<FicheDepense>(),
    .colonnes = {{"N° Dépense", "numero", 130},
                 {"Date", "date_depense", 100, cellule::date},
                 {"libelle", 200},
                 {"beneficiaire", 140},
                 {"Catégorie", "categorie_libelle", 150},
                 {"montant_ht", 110, cellule::entier},
                 {"statut", 90}},
    .nouveau = "Nouvelle",
    .premier = "Nouvelle dépense",
    .help_id = "depenses",
};

static const ecrans::Ecran ECRAN("depenses", fabrique<LISTE_DEPENSES>, LISTE_DEPENSES.fiche);
static const ecrans::Onglet ONGLETS[] = {
    {"Modes paiement", fabrique<LISTE_MODES_PAIEMENT>},
    {"Cond. règlement", fabrique<LISTE_CONDITIONS_REGLEMENT>},
    {"Catég. dépenses", fabrique<LISTE_CATEGORIES_DEPENSES>},
};
