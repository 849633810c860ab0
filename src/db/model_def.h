#pragma once
// What a table is, written once as a constant and read by every list, record sheet and export:
//
//     const ModelDef UNITES_MESURE = {
//         .table = "unites_mesure", .libelle = "libelle", .cherche{"code", "libelle"},
//         .colonnes{
//             {"code", "Code", code(20), obligatoire, unique},
//             {"libelle", "Libellé", texte(100), obligatoire},
//             {"famille_code", "Famille", reference(FAMILLES_ARTICLES)},
//             {"est_actif", "Actif", drapeau, defaut(1)},
//         },
//     };
//
// A column is its name, what people call it, its kind, then its rules and its default in any order. The kind brings its own
// rules: a width, a number, a real day. Where a column names a row of another table, people read the label of that row.

#include "base/reserve.h"
#include "base/row.h"

#include <string>
#include <vector>

class BaseModel;
struct ModelDef;

/// Numbers and flags start at 0 and are never null, unless a column says otherwise; a required number starts empty.
enum class Sorte {
    TEXTE,
    CODE,  // a text without blanks around it
    NOMBRE,
    ENTIER,
    DRAPEAU,    // 0 or 1
    DATE,       // YYYY-MM-DD
    INSTANT,    // YYYY-MM-DD HH:MM:SS
    REFERENCE,  // the code of a row of another table
    CLE,        // its `id`
};

/// A value to choose: what is stored, and its French name when people read another text.
struct EntreeDef {
    EntreeDef(const char* code) : valeur(code), libelle(code) {}
    EntreeDef(int nombre) : valeur(nombre), libelle(std::to_string(nombre)) {}
    EntreeDef(Value valeur_, std::string libelle_) : valeur(std::move(valeur_)), libelle(std::move(libelle_)) {}
    Value valeur;
    std::string libelle;
};
using EntreesDef = std::vector<EntreeDef>;

/// A test of one column beside those of its kind. The last one that fails gives the message.
struct Regle {
    enum Genre { OBLIGATOIRE, UNIQUE, POSITIF, COURRIEL, MIN, MIN_VALEUR, MAX_VALEUR, PARMI, SUGGERE, PAS_AVANT, APRES } genre;
    std::int64_t n = 0;
    EntreesDef valeurs = {};
    std::string colonne = {};  // the other column that takes part
    std::string message = {};  // French source text, instead of the rule's own
};

struct ColonneDef {
    struct Type {
        Sorte sorte;
        std::size_t largeur = 0;
        const ModelDef* vers = nullptr;
    };
    struct Defaut {
        Value valeur;
        bool nullable;
    };
    enum class Trait { DU_JOUR, A_PART, SECRET, SEUL, COUT, PERSONNEL, CALCULEE };

    /// {"valeur", "Valeur", nombre, min_valeur(0), defaut(1)}: see the words below.
    template <typename... Mots>
    ColonneDef(const char* nom, const Mots&... mots) : nom(nom) {
        (poser(mots), ...);
        if constexpr (!(std::is_same_v<Mots, Defaut> || ...)) sans_defaut();
    }

    std::string nom;
    std::string titre = {};  // French: lists, sheets, messages and exports take it unless they say otherwise
    Sorte sorte = Sorte::TEXTE;
    std::size_t largeur = 0;         // characters of a text; 0: no limit
    const ModelDef* vers = nullptr;  // the table that a REFERENCE or a CLE names
    std::vector<Regle> regles = {};
    Value defaut = {};
    bool du_jour = false;               // starts with the day, or the moment, of its creation
    bool nullable = true;               // an empty field is stored as null, else as the default
    bool a_part = false;                // a service of its own keeps it: a save of the whole record leaves it as it is
    bool secret = false;                // never copied into the audit trail
    Reserve reserve = Reserve::AUCUNE;  // left out of whatever shows, sums or exports it, for who may not know it
    bool seul = false;                  // a flag that one row carries at most: saved at 1, it leaves the others
    bool calculee = false;              // its view works it out from other tables: lists read it after their rows

    bool est_obligatoire() const;
    /// The values that a rule offers, with the names that sheets and lists show; null when any may be typed.
    const EntreesDef* entrees() const;
    bool est_nombre() const { return sorte == Sorte::NOMBRE || sorte == Sorte::ENTIER || sorte == Sorte::DRAPEAU; }
    /// The start value of a new record.
    Value depart() const;

private:
    void poser(const char* titre_) { titre = titre_; }
    void poser(const Type& type);
    void poser(const Regle& regle);
    void poser(const Defaut& depart);
    void poser(Trait trait);
    void sans_defaut();
};

struct ModelDef {
    std::string table;
    std::string pk = "id";                    // "id" is given by the engine, any other key by the caller
    std::string code = "code";                // what people call a row by: `code`, `numero`, `login`
    std::string libelle;                      // the column that names a record
    std::vector<std::string> etiquette = {};  // the columns that do so together; `libelle` alone when empty
    std::vector<std::string> cherche = {};    // "client_id.raison_sociale" looks in the table that the column names
    std::string tri = {};                     // ORDER BY; by `libelle` when empty
    std::string vue = {};  // what lists read instead of the table, a view or a SELECT: its columns and some labels
    struct {
        std::string vue = {};      // what choice lists read instead of the table
        std::string libelle = {};  // an SQL expression, instead of the label column
        std::string filtre = {};   // an SQL condition
        std::string tri = {};      // instead of the label
    } choix = {};
    std::vector<std::string> indispensables = {};  // codes that the program itself writes into records: never deleted
    bool audit = false;
    bool une_ligne = false;  // the settings of the company: one row, under the key 1
    bool grande = false;     // it grows for years: no screen reads it whole (`db/lecture_entiere.h`)
    // What a station may remember (`db/lectures_groupees.h`). A test compares both with the triggers.
    bool reglage = false;     // changed by who sets the company up, never by a sale
    bool sans_suite = false;  // no trigger writes it, nor follows its new rows: these change nothing else
    std::vector<ColonneDef> colonnes;

    // What the table does by itself. Each refuses with `BaseModel::refuser`, or by throwing an ErreurMetier.
    void (*preparer)(BaseModel&) = nullptr;           // before the rules: puts values in order
    void (*verifier)(BaseModel&) = nullptr;           // after them: the rules that join several columns
    void (*avant_suppression)(BaseModel&) = nullptr;  // in the same block as the deletion

    const ColonneDef* colonne(std::string_view nom) const;
    /// The same for a name that reaches SQL as text: throws on one that the table doesn't declare.
    const ColonneDef& declaree(std::string_view nom) const;
    /// What not everybody may know of a column; nothing for one that isn't declared.
    Reserve reserve(std::string_view colonne) const;
    /// What people call a column, in their language; its name where it has none.
    std::string titre(std::string_view colonne) const;
    /// The column by which other tables name a row: the key where the table has no code.
    const std::string& cle_metier() const { return colonne(code) ? code : pk; }
};

/// The tables of the program, which `modules/modeles.cpp` lays down here for what lies below it.
using Tables = const std::vector<const ModelDef*>& (*)();
inline Tables tables_du_programme = nullptr;

namespace modele {  // the words of the tables: `using namespace modele;` in a model's source file

inline constexpr ColonneDef::Type texte_long{Sorte::TEXTE}, nombre{Sorte::NOMBRE}, entier{Sorte::ENTIER}, drapeau{Sorte::DRAPEAU},
    date{Sorte::DATE}, instant{Sorte::INSTANT, 30};
constexpr ColonneDef::Type texte(std::size_t largeur) {
    return {Sorte::TEXTE, largeur};
}
constexpr ColonneDef::Type code(std::size_t largeur) {
    return {Sorte::CODE, largeur};
}
constexpr ColonneDef::Type reference(const ModelDef& table) {
    return {Sorte::REFERENCE, 0, &table};
}
constexpr ColonneDef::Type cle(const ModelDef& table) {
    return {Sorte::CLE, 0, &table};
}

/// What a new record starts with, and what an empty field is stored as.
inline ColonneDef::Defaut defaut(Value valeur) {
    return {std::move(valeur), false};
}
/// What a new record starts with; an empty field is stored as null.
inline ColonneDef::Defaut propose(Value valeur) {
    return {std::move(valeur), true};
}
inline const ColonneDef::Defaut nul{Value(), true};
inline constexpr auto du_jour = ColonneDef::Trait::DU_JOUR;
inline constexpr auto a_part = ColonneDef::Trait::A_PART;
inline constexpr auto secret = ColonneDef::Trait::SECRET;
inline constexpr auto seul = ColonneDef::Trait::SEUL;
inline constexpr auto cout = ColonneDef::Trait::COUT;
inline constexpr auto personnel = ColonneDef::Trait::PERSONNEL;
inline constexpr auto calculee = ColonneDef::Trait::CALCULEE;

inline const Regle obligatoire{Regle::OBLIGATOIRE};
inline const Regle unique{Regle::UNIQUE};
/// The same of a number that a sequence gave, which has looked whether anybody has it: the table is not asked again.
inline const Regle numerote{Regle::UNIQUE, 1};
inline const Regle positif{Regle::POSITIF};
inline const Regle courriel{Regle::COURRIEL};
inline Regle min(std::int64_t caracteres) {
    return {Regle::MIN, caracteres};
}
inline Regle min_valeur(std::int64_t n, const char* message = "") {
    return {Regle::MIN_VALEUR, n, {}, {}, message};
}
inline Regle max_valeur(std::int64_t n, const char* message = "") {
    return {Regle::MAX_VALEUR, n, {}, {}, message};
}
/// One of these: {{"ESPECES", a_traduire("Espèces")}, …}, or the codes alone.
inline Regle parmi(EntreesDef valeurs) {
    return {Regle::PARMI, 0, std::move(valeurs)};
}
/// The same to choose from, but a stored row may hold another.
inline Regle suggere(EntreesDef valeurs) {
    return {Regle::SUGGERE, 0, std::move(valeurs)};
}
/// No other row holds both this value and the same value in `colonne`.
inline Regle unique_avec(const char* colonne, const char* message) {
    return {Regle::UNIQUE, 0, {}, colonne, message};
}
/// Not before, or strictly after, the date in `colonne`, when both are known.
inline Regle pas_avant(const char* colonne, const char* message) {
    return {Regle::PAS_AVANT, 0, {}, colonne, message};
}
inline Regle apres(const char* colonne, const char* message) {
    return {Regle::APRES, 0, {}, colonne, message};
}

}  // namespace modele
