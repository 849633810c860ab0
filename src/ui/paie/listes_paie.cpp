// Where people work, and what they do there.

#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/fiche_dialog.h"

using namespace fiche;

// Declares the screens for departments and job positions purely as data. Each pairs a form
// definition with a list definition whose rows open that form through ouvrir_fiche, and ECRANS
// ties a screen key to the panel that fabrique makes from the list. Forms come first, then lists,
// then ECRANS, because each step names objects declared above it.
static const FicheDef FICHE_DEPARTEMENT = {
    .modele = DEPARTEMENTS,
    .nouveau = "Nouveau département",
    .help_id = "departements",
    .champs =
        {
            {"code", sur(4)},
            {"libelle", sur(8)},
            {"responsable_code", sur(12), aucun("(aucun)")},
            {"description", note},
            {"est_actif", sur(12), initial(1)},
        },
    .largeur = 560,
};

// Positions use the same help_id as departments, in the form as in the list, so renaming that help
// entry touches four places here.
static const FicheDef FICHE_POSTE = {
    .modele = POSTES,
    .nouveau = "Nouveau poste de travail",
    .help_id = "departements",
    .champs =
        {
            {"code", sur(4)},
            {"libelle", sur(8)},
            {"departement_code", sur(12), aucun("(aucun)")},
            {"salaire_min", montant, sur(6)},
            {"salaire_max", montant, sur(6)},
            {"est_actif", sur(12), initial(1)},
        },
    .largeur = 560,
};

static const ListeDef LISTE_DEPARTEMENTS = {
    .modele = DEPARTEMENTS,
    .titre = "Départements",
    .fiche = ouvrir_fiche(FICHE_DEPARTEMENT),
    .colonnes = {{"code", 120}, {"libelle", 260}, {"responsable_code", 260}, {"est_actif", 80, cellule::oui_non}},
    .help_id = "departements",
};

static const ListeDef LISTE_POSTES = {
    .modele = POSTES,
    .titre = "Postes de travail",
    .fiche = ouvrir_fiche(FICHE_POSTE),
    .colonnes = {{"code", 120},
                 {"libelle", 260},
                 {"departement_code", 220},
                 {"salaire_min", 140, cellule::montant},
                 {"salaire_max", 140, cellule::montant},
                 {"est_actif", 80, cellule::oui_non}},
    .help_id = "departements",
};

// The lists are template arguments of fabrique, not run-time ones, so they must remain objects
// with static storage.
static const ecrans::Ecran ECRANS[] = {{"departements", fabrique<LISTE_DEPARTEMENTS>}, {"postes", fabrique<LISTE_POSTES>}};
