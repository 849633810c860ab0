#pragma once
// What a table is, written once as a constant and read by every model, list, record sheet and export:
//
//     const ModelDef UNITES_MESURE = {
//         .table = "unites_mesure", .libelle = "libelle", .cherche = {"code", "libelle"},
//         .colonnes = {
//             {"code", {obligatoire, max(20), unique}},
//             {"libelle", {obligatoire, max(100)}},
//             {"est_actif", {}, defaut(1)},
//             {"famille_code", {}, NUL, reference},
//         },
//     };

#include "base/row.h"

#include <memory>
#include <string>
#include <vector>

class BaseModel;
class DatabaseWorker;

/// A test of one column, run in the order in which the column lists them.
struct Regle {
    enum Genre { OBLIGATOIRE, NUMERIQUE, POSITIF, COURRIEL, DATE, MAX, MIN, MIN_VALEUR, MAX_VALEUR, PARMI, UNIQUE } genre;
    std::int64_t n = 0;
    std::vector<Value> valeurs = {};
};

/// What a new record holds in a column that its maker left out.
struct Defaut {
    enum Genre { AUCUN, VALEUR, NUL, AUJOURDHUI, MAINTENANT } genre = AUCUN;
    Value valeur = {};
};

enum class Sorte {
    SIMPLE,
    REFERENCE,  // names a row of another table: an empty text is stored as null
};

struct ColonneDef {
    std::string nom;
    std::vector<Regle> regles = {};
    Defaut defaut = {};
    Sorte sorte = Sorte::SIMPLE;
};

/// A list to choose from: pairs of value and label, ordered by label.
struct ChoixDef {
    std::string nom;  // "depots": the columns that refer to it name it so
    std::string table;
    std::string valeur;  // the column that is stored: `code`, `numero`, `login`, `id`
    std::string libelle;
    std::string filtre = {};  // SQL condition
};

struct ModelDef {
    std::string table;
    std::string pk = "id";     // "id" is given by the engine, any other key by the caller
    std::string libelle = {};  // the column that names a record
    std::vector<std::string> cherche = {};
    std::string tri = {};              // ORDER BY; by label when empty
    std::vector<ColonneDef> colonnes;  // without the generated key
    bool audit = false;
    std::vector<ChoixDef> choix = {};
    /// Makes the subclass of tables that have hooks or operations of their own.
    std::unique_ptr<BaseModel> (*creer)(DatabaseWorker& db, Row valeurs) = nullptr;

    const ColonneDef* colonne(std::string_view nom) const;
};

namespace modele {  // the words of the tables: `using namespace modele;` in a model's source file

inline const Regle obligatoire{Regle::OBLIGATOIRE};
inline const Regle numerique{Regle::NUMERIQUE};
inline const Regle positif{Regle::POSITIF};
inline const Regle courriel{Regle::COURRIEL};
inline const Regle date_valide{Regle::DATE};
inline const Regle unique{Regle::UNIQUE};
inline Regle max(std::int64_t caracteres) {
    return {Regle::MAX, caracteres};
}
inline Regle min(std::int64_t caracteres) {
    return {Regle::MIN, caracteres};
}
inline Regle min_valeur(std::int64_t n) {
    return {Regle::MIN_VALEUR, n};
}
inline Regle max_valeur(std::int64_t n) {
    return {Regle::MAX_VALEUR, n};
}
inline Regle parmi(std::vector<Value> valeurs) {
    return {Regle::PARMI, 0, std::move(valeurs)};
}

inline Defaut defaut(Value valeur) {
    return {Defaut::VALEUR, std::move(valeur)};
}
inline const Defaut NUL{Defaut::NUL};
inline const Defaut AUJOURDHUI{Defaut::AUJOURDHUI};
inline const Defaut MAINTENANT{Defaut::MAINTENANT};
inline constexpr Sorte reference = Sorte::REFERENCE;

}  // namespace modele
