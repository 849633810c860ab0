/*
 * Deals the fields of a sheet out onto pages and turns references into choices. `par_six` prepares
 * the definition before the dialog is built; `choix` later fills the choices, and both rely on
 * `referee`, so a choice and its source agree. Document keys are looked up again whenever the
 * record changes.
 */
#include "ui/archives/fiche_archive.h"

#include "modules/modeles.h"
#include "ui/outils/formulaire.h"

namespace archives {

constexpr int PAR_PAGE = 6;
// Eight names of six fields each leave room for 48 fields: the 27 of a stock movement end at 26 /
// 6 = 4, "Suite 4".
constexpr const char* PAGES[] = {"Général", "Suite 1", "Suite 2", "Suite 3", "Suite 4", "Suite 5", "Suite 6", "Suite 7"};

/// The table that a column refers to. A few hold codes without being tied to it.
static const ModelDef* referee(const ColonneDef& colonne) {
    if (colonne.nom == "taxe_code") return &TYPES_TAXES;
    if (colonne.nom == "rubrique_code") return &RUBRIQUES_PAIE;
    if (colonne.nom == "emplacement_code") return &EMPLACEMENTS_DEPOT;
    return colonne.vers;
}

/// What the column of a field says of it.
static void regler(ChampDef& champ, const ColonneDef& colonne) {
    if (colonne.sorte == Sorte::DRAPEAU) champ.initial = colonne.defaut;
    // A field whose definition names its own kind keeps it.
    if (champ.genre != ChampDef::SELON_MODELE || !referee(colonne)) return;
    champ.genre = ChampDef::CHOIX;
    champ.premiere = colonne.est_obligatoire();
    if (!champ.premiere) champ.aucun = "(aucun)";
}

FicheDef par_six(FicheDef fiche) {
    int rang = 0;
    // The fields are taken out first, so that the loop can refill the same vector without
    // disturbing its own iteration.
    for (ChampDef& champ : std::exchange(fiche.champs, {})) {
        if (champ.genre != ChampDef::ONGLET) {
            if (rang % PAR_PAGE == 0) fiche.champs.push_back(fiche::onglet(PAGES[rang / PAR_PAGE]));
            ++rang;
            champ.parts = 12;
            if (const auto* colonne = fiche.modele.colonne(champ.colonne)) regler(champ, *colonne);
        }
        fiche.champs.push_back(std::move(champ));
    }
    fiche.hauteur = std::max(fiche.hauteur, 530);
    return fiche;
}

std::vector<modeles::Choix> FicheArchive::choix(const ChampDef& def) const {
    const auto& colonne = *fiche().def().colonne(def.colonne);
    // The model already knows the table of a tied column; only the codes named in `referee` need
    // their table given here.
    return colonne.vers || !referee(colonne) ? FicheDialog::choix(def) : modeles::choix_parmi(db(), *referee(colonne));
}

wxWindow* FicheArchive::creer_widget(const ChampDef& def, wxWindow* parent) {
    return cles_.emplace_back(def.colonne, new FormField(parent, def.libelle, {.desactive = true})).champ;
}

void FicheArchive::fiche_changee() {
    // One query for each key field, by the number in the record.
    for (const auto& [colonne, champ] : cles_)
        champ->mettre(db().fetch_scalar("SELECT id FROM entetes_documents WHERE numero = ?", {fiche()[colonne]}).texte());
}

}  // namespace archives
