#pragma once
// Statements that create something, read far enough to know what.

#include <string>
#include <string_view>
#include <vector>

/// What a statement of a schema file creates, in lower case: "clients", "idx_clients_nom", "clients.email".
struct Creation {
    enum Genre { AUCUNE, TABLE, VUE, INDEX, COLONNE, REFERENCE, TRIGGER, PROCEDURE, TEXTE, ORDRE } genre = AUCUNE;
    std::string nom;
    std::string table = {};  // of what belongs to one
};
Creation lire_creation(std::string_view instruction);

/// What a CREATE TABLE of `data/sqlite` says of one column.
struct Colonne {
    std::string nom, type;
    std::string defaut = {};     // "'MOIS'", "0", "(datetime('now','localtime'))"; empty for none
    bool obligatoire = false;    // NOT NULL
    std::string reference = {};  // "CONSTRAINT fk_… REFERENCES articles (code) ON DELETE SET NULL"
    std::string definition() const;
};
std::vector<Colonne> lire_colonnes(std::string_view table);

/// A statement of `data/sqlite` in the words of MySQL and MariaDB, by the rules of `data/mysql/traduction.md`; empty when it has
/// no use there.
std::string en_mysql(std::string_view instruction);
/// The same for Firebird. Tables name one another in circles: their references come after them all.
std::string en_firebird(std::string_view instruction);
std::vector<std::string> references_firebird(std::string_view table);
