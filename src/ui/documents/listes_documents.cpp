/*
 * Describes the numbering settings as data: one table for the fields of the sheet, one for the
 * columns of the list, and a static ONGLET that gives the list its tab. The list opens
 * FicheNumerotation, which adds to the general sheet a check on the prefix.
 */
#include "modules/modeles.h"
#include "services/societe/numerotation.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"

using namespace fiche;

static const FicheDef FICHE_NUMEROTATION = {
    .modele = PARAMETRES_NUMEROTATION,
    .nouveau = "Nouvelle Numérotation",
    .help_id = "parametres",
    .champs =
        {
            {"code_type", fige, sur(12)},
            {"libelle", fige, sur(12)},
            {"prefixe", sur(6)},
            {"suffixe", sur(6)},
            {"longueur_sequence", exact, sur(6), initial(6), si_vide(6)},
            {"derniere_valeur", exact, sur(6),
             aide("Le prochain numéro suit cette valeur. Ne la changez que pour continuer une autre numérotation.")},
            {"reinitialiser_annee", sur(6)},
            {"reinitialiser_mois", sur(6)},
        },
};

class FicheNumerotation : public FicheDialog {
public:
    FicheNumerotation(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
        : FicheDialog(parent, db, FICHE_NUMEROTATION, cle, std::move(parcours)) {}

private:
    // prefixe_pris answers with a reason, and an empty one means that the prefix may be kept. The
    // same text is therefore both verdict and message: it is set on the field, and false is
    // returned. Entries without a prefix have nothing to check and pass.
    bool confirmer_enregistrement(const Row& saisies) override {
        if (!saisies.contient("prefixe")) return true;
        const std::string motif = numerotation::prefixe_pris(db(), fiche().cle(), saisies.texte("prefixe"));
        if (!motif.empty()) champ("prefixe").set_error(motif);
        return motif.empty();
    }
};

// An entry with two texts gives its own heading first and then the column it reads, as "Longueur"
// for `longueur_sequence`; the others name the column alone.
static const ListeDef LISTE_NUMEROTATION = {
    .modele = PARAMETRES_NUMEROTATION,
    .titre = "Numérotation",
    .fiche = ouvrir_fiche<FicheNumerotation>(),
    .colonnes = {{"code_type", 160, cellule::code},
                 {"libelle", 200},
                 {"prefixe", 90},
                 {"suffixe", 90},
                 {"Longueur", "longueur_sequence", 90, cellule::nombre},
                 {"derniere_valeur", 130, cellule::nombre},
                 {"Par année", "reinitialiser_annee", 100, cellule::oui_non}},
};

// The list is passed as a template argument, so it needs static storage and has to be defined
// above this line.
static const ecrans::Onglet ONGLET("Numérotation", fabrique<LISTE_NUMEROTATION>);
