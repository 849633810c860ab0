#pragma once
// A record sheet is a table of fields, read by one window that creates, shows, changes and deletes a record and
// walks to its neighbours:
//
//     const FicheDef FICHE_UNITE = {
//         .modele = UNITES_MESURE, .nouveau = "Nouvelle Unité de mesure",
//         .champs = {
//             {"code", fige}, {"libelle"},
//             {"Genre de mesure", "type_mesure", sur(8)}, {"est_actif"},
//         },
//     };
//
//     ouvrir_fiche(parent, db, FICHE_UNITE, cle);
//
// The table reads like the window, from top to bottom. The model says what a column is called, unless the sheet calls it
// otherwise, and how it is typed: a text, a number, a
// date, a check box, a choice among the rows of another table, searched where they are many; what is required, and
// how long. Only what is special to the sheet is said here, by the words below, in any order. Fields share rows of
// twelve parts. A sheet with widgets, pages or rules of its own is a class (`fiche_dialog.h`).

#include "db/lignes_lues.h"
#include "ui/outils/fiche_parcours.h"

#include <functional>
#include <string>
#include <vector>

class DatabaseWorker;
class wxWindow;

struct ChampDef {
    enum Genre {
        SELON_MODELE,
        TEXTE,
        NOTE,
        ENTIER,
        NOMBRE,
        MONTANT,
        DATE,
        INSTANT,
        COCHE,
        CHOIX,
        FICHIER,
        PROPRE,
        SECTION,
        ONGLET
    };

    /// {"Plafond de crédit", "plafond_credit", montant, sur(4), indice("ex : 5 000 000")}
    template <typename... Mots>
    ChampDef(const char* libelle, const char* colonne, const Mots&... mots) : libelle(libelle),
                                                                              colonne(colonne) {
        (mots(*this), ...);
    }
    /// {"plafond_credit", montant, sur(4)}: under the name that its table gives it.
    template <typename... Mots>
        requires(!(std::is_convertible_v<const Mots&, const char*> || ...))
    ChampDef(const char* colonne, const Mots&... mots) : ChampDef("", colonne, mots...) {}

    const char* libelle;
    const char* colonne;
    Genre genre = SELON_MODELE;
    int parts = 0;            // 0: what suits the column
    bool extensible = false;  // takes what its row leaves free
    const char *indice = "", *bulle = "";
    bool obligatoire = false;  // as the model says
    bool fige = false, affiche = false, sans_zero = false, exact = false, premiere = false, a_cote = false;
    bool de_suivi = false;  // a page
    Value initial = {}, si_vide = {};
    const char* aucun = nullptr;
    EntreesDef entrees = {};
};

struct FicheDef {
    const ModelDef& modele;
    const char* nouveau;                // title while the record is new
    const char* existant = "Modifier";  // beside the name of a stored one
    const char* help_id = "";           // the topic of F1
    std::vector<ChampDef> champs;
    std::vector<ListeDeLignes> lignes = {};  // that are written with the record
    int largeur = 560;                       // at 100 %
    int hauteur = 0;                         // more than its fields need, for pages of its own
    bool onglets_a_gauche = false;           // for sheets of many pages
    bool resume_erreurs = false;             // a refused save also sums its errors up in a box
};

namespace fiche {  // the words of the tables: `using namespace fiche;` in a screen's source file

/// The field takes `parts` of the twelve of its row, instead of what suits its column.
inline auto sur(int parts) {
    return [=](ChampDef& c) { c.parts = parts; };
}
/// Grey text of the empty field, and tooltip.
inline auto indice(const char* texte) {
    return [=](ChampDef& c) { c.indice = texte; };
}
inline auto aide(const char* texte) {
    return [=](ChampDef& c) { c.bulle = texte; };
}
/// Read-only once the record exists; and always.
inline void fige(ChampDef& c) {
    c.fige = true;
}
inline void affiche(ChampDef& c) {
    c.affiche = true;
}
/// What a new record starts with. Without it fields are empty, boxes unticked and choices without selection,
/// whatever the model's default.
inline auto initial(Value valeur) {
    return [valeur = std::move(valeur)](ChampDef& c) { c.initial = valeur; };
}

// Texts
inline void note(ChampDef& c) {  // several lines
    c.genre = ChampDef::NOTE;
}

// Numbers: an empty one is stored as 0, or as null where the column takes it.
inline void montant(ChampDef& c) {  // thousands are set apart
    c.genre = ChampDef::MONTANT;
}
inline auto si_vide(Value valeur) {
    return [valeur = std::move(valeur)](ChampDef& c) { c.si_vide = valeur; };
}
inline void sans_zero(ChampDef& c) {  // a stored 0 shows as an empty field
    c.sans_zero = true;
}
inline void exact(ChampDef& c) {  // 12,5 is refused in a whole number, rather than cut to 12
    c.exact = true;
}

// Choices: among the rows that a reference may name, or the values that a rule allows, unless entries are given.
inline auto parmi(EntreesDef entrees) {
    return [entrees = std::move(entrees)](ChampDef& c) {
        c.genre = ChampDef::CHOIX;
        c.entrees = entrees;
    };
}
inline auto aucun(const char* texte) {  // begins with an entry that stands for null
    return [=](ChampDef& c) { c.aucun = texte; };
}
inline void premiere(ChampDef& c) {  // a new record starts on the first entry
    c.premiere = true;
}

/// The path of a picture or a document: it is chosen, and a picture is shown.
inline void fichier(ChampDef& c) {
    c.genre = ChampDef::FICHIER;
}

/// A widget that the dialog makes itself: FicheDialog::creer_widget.
inline void propre(ChampDef& c) {
    c.genre = ChampDef::PROPRE;
}
/// Such a widget stands at the right of its page, beside the first rows.
inline void a_cote(ChampDef& c) {
    c.a_cote = true;
}
/// A title between fields.
inline ChampDef section(const char* titre) {
    return {titre, "", [](ChampDef& c) { c.genre = ChampDef::SECTION; }};
}
/// Begins a page. With a key, the dialog fills it itself when it is first shown: FicheDialog::creer_page.
inline ChampDef onglet(const char* titre, const char* cle = "") {
    return {titre, cle, [](ChampDef& c) { c.genre = ChampDef::ONGLET; }};
}
/// One that can hold nothing before the record exists: a new sheet has none.
inline ChampDef onglet_de_suivi(const char* titre, const char* cle) {
    ChampDef page = onglet(titre, cle);
    page.de_suivi = true;
    return page;
}

}  // namespace fiche

/// What became of a sheet, and the record that it leaves when it tells.
struct IssueFiche {
    enum Quoi { ANNULEE, CREEE, MODIFIEE, SUPPRIMEE };
    // Read as what it was: `issue == IssueFiche::CREEE`.
    IssueFiche(Quoi quoi_, Value cle_ = {}, std::string nom_ = {}) : quoi(quoi_), cle(std::move(cle_)), nom(std::move(nom_)) {}
    operator Quoi() const { return quoi; }

    Quoi quoi;
    Value cle;
    std::string nom;
};

/// Opens the sheet of the record `cle`, or of a new one when it is null, and says what became of it. The sheet walks
/// through the records of `parcours`.
IssueFiche ouvrir_fiche(wxWindow* parent, DatabaseWorker& db, const FicheDef& def, const Value& cle = {}, Parcours parcours = {});

/// The same as a value, for the description of a list.
using OuvrirFiche = std::function<IssueFiche(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)>;
OuvrirFiche ouvrir_fiche(const FicheDef& def);
