#include "modules/modeles.h"
#include "ui/accueil/ecrans.h"
#include "ui/reglements/fiche_depense.h"

using namespace fiche;

static const FicheDef FICHE_MODE_PAIEMENT = {
    .modele = MODES_PAIEMENT,
    .nouveau = "Nouveau Mode de paiement",
    .champs =
        {
            {"Code", "code", fige, sur(6)},
            {"Actif", "est_actif", sur(6)},
            {"Libellé", "libelle", fige, sur(12)},
            {"Type de paiement", "type_paiement"},
            {"Délai encaissement (jours)", "delai_encaissement", sur(6)},
            {"Compte banque", "compte_banque", sur(6)},
            {"Nom banque", "banque_nom", sur(6)},
            {"Frais (%)", "frais_pourcentage", sur(6)},
            {"Frais fixe", "frais_fixe", montant, sur(6)},
        },
};

static const ListeDef LISTE_MODES_PAIEMENT = {
    .modele = MODES_PAIEMENT,
    .titre = "Modes de paiement",
    .fiche = ouvrir_fiche(FICHE_MODE_PAIEMENT),
    .colonnes = {{"Code", "code", 90},
                 {"Libellé", "libelle", 180},
                 {"Type de paiement", "type_paiement", 140},
                 {"Délai (jours)", "delai_encaissement", 100, cellule::nombre},
                 {"Compte banque", "compte_banque", 120},
                 {"Nom banque", "banque_nom", 140},
                 {"Frais (%)", "frais_pourcentage", 90, cellule::nombre}},
};

static const FicheDef FICHE_CONDITION_REGLEMENT = {
    .modele = CONDITIONS_REGLEMENT,
    .nouveau = "Nouvelle Condition de règlement",
    .champs =
        {
            {"Code", "code", fige, sur(12)},
            {"Libellé", "libelle", sur(12)},
            {"Délai (jours)", "delai_jours", sans_zero},
            {"Taux escompte (%)", "taux_escompte", sans_zero},
            {"Actif", "est_actif"},
        },
};

static const ListeDef LISTE_CONDITIONS_REGLEMENT = {
    .modele = CONDITIONS_REGLEMENT,
    .titre = "Conditions de règlement",
    .fiche = ouvrir_fiche(FICHE_CONDITION_REGLEMENT),
    .colonnes = {{"Code", "code", 120},
                 {"Libellé", "libelle", 240},
                 {"Délai (jours)", "delai_jours", 120, cellule::nombre},
                 {"Taux escompte (%)", "taux_escompte", 140, cellule::nombre},
                 {"Actif", "est_actif", 80, cellule::oui_non}},
};

static const FicheDef FICHE_CATEGORIE_DEPENSE = {
    .modele = CATEGORIES_DEPENSES,
    .nouveau = "Nouvelle Catégorie de dépense",
    .champs =
        {
            {"Code", "code", fige, sur(12)},
            {"Libellé", "libelle", sur(12)},
            {"Description", "description"},
            {"Compte comptable", "compte_comptable", sur(6)},
            {"Actif", "est_actif", sur(6)},
        },
};

static const ListeDef LISTE_CATEGORIES_DEPENSES = {
    .modele = CATEGORIES_DEPENSES,
    .titre = "Catégories de dépenses",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_DEPENSE),
    .colonnes = {{"Code", "code", 140},
                 {"Libellé", "libelle", 260},
                 {"Compte comptable", "compte_comptable", 150},
                 {"Actif", "est_actif", 80, cellule::oui_non}},
};

static const ListeDef LISTE_DEPENSES = {
    .modele = DEPENSES,
    .titre = "Dépenses",
    .fiche = ouvrir_fiche<FicheDepense>(),
    .colonnes = {{"N° Dépense", "numero", 130},
                 {"Date", "date_depense", 100, cellule::date},
                 {"Libellé", "libelle", 200},
                 {"Bénéficiaire", "beneficiaire", 140},
                 {"Catégorie", "categorie_code", 110},
                 {"Montant HT", "montant_ht", 110, cellule::entier},
                 {"Statut", "statut", 90}},
    .nouveau = "Nouvelle",
    .help_id = "depenses",
};

static const ecrans::Ecran ECRAN("depenses", fabrique<LISTE_DEPENSES>, LISTE_DEPENSES.fiche);
static const ecrans::Onglet ONGLETS[] = {
    {"Modes paiement", fabrique<LISTE_MODES_PAIEMENT>},
    {"Cond. règlement", fabrique<LISTE_CONDITIONS_REGLEMENT>},
    {"Catég. dépenses", fabrique<LISTE_CATEGORIES_DEPENSES>},
};
