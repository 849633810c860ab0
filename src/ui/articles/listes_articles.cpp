/*
 * Describes two lists as static data, article families and units of measure, and registers them at
 * start-up through the constructors of two static objects: the families as a screen under
 * "familles", the units as a tab. Each list names the sheet it opens: the units use one described
 * here field by field, the families a dialog class of their own.
 */
#include "modules/modeles.h"
#include "ui/articles/famille_article_dialog.h"
#include "ui/navigation/ecrans.h"

using namespace fiche;

static const FicheDef FICHE_UNITE = {
    .modele = UNITES_MESURE,
    .nouveau = "Nouvelle Unité de mesure",
    .help_id = "articles",
    .champs =
        {
            {"code", fige, sur(6)},
            {"libelle_court", sur(6)},
            {"libelle", sur(12)},
            {"type_mesure", sur(6), indice("ex : Poids, Longueur")},
            {"est_actif", sur(6)},
        },
};

// Its sheet, FICHE_UNITE, stands above it because statics of one source file are initialised in
// the order they are written.
static const ListeDef LISTE_UNITES = {
    .modele = UNITES_MESURE,
    .titre = "Unités de mesure",
    .fiche = ouvrir_fiche(FICHE_UNITE),
    .colonnes =
        {{"code", 110}, {"libelle", 220}, {"libelle_court", 120}, {"type_mesure", 140}, {"est_actif", 80, cellule::oui_non}},
};

static const ListeDef LISTE_FAMILLES = {
    .modele = FAMILLES_ARTICLES,
    .titre = "Familles",
    .fiche = ouvrir_fiche<FamilleArticleDialog>(),
    .colonnes = {{"code", 120},
                 {"libelle", 240},
                 {"Famille parente", "famille_parente_code", 140},
                 {"Compte vente", "compte_vente", 120},
                 {"Compte achat", "compte_achat", 120}},
    .nouveau = "Nouvelle",
    .premier = "Nouvelle famille",
    .help_id = "familles",
    .titre_impression = "LISTE DES FAMILLES D'ARTICLES",
};

// The lists are template arguments, so they have to keep static storage: a local variable couldn't
// be given here.
static const ecrans::Ecran ECRAN("familles", fabrique<LISTE_FAMILLES>);
static const ecrans::Onglet ONGLET("Unités de mesure", fabrique<LISTE_UNITES>);
