#pragma once
// Statements that create something, read far enough to know what.

#include <string>
#include <string_view>

/// What a statement of a schema file creates, in lower case: "clients", "idx_clients_nom", "clients.email".
struct Creation {
    enum Genre { AUCUNE, TABLE, VUE, INDEX, COLONNE, REFERENCE, TRIGGER, PROCEDURE, TEXTE, ORDRE } genre = AUCUNE;
    std::string nom;
    std::string table = {};  // of what belongs to one
};
Creation lire_creation(std::string_view instruction);

/// A statement of `data/sqlite` in the words of MySQL and MariaDB, by the rules of `data/mysql/traduction.md`; empty when it has
/// no use there.
std::string en_mysql(std::string_view instruction);
