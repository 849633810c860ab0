#pragma once
// SQL text read without being fooled by its quotes, comments, capitals and folds: whoever asks what a statement does asks here.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace script_sql {

/// The statements of a script, without their terminators nor the comments before them. A trigger's or procedure's
/// body is one statement: either its BEGIN … END is followed, or `SET TERM` lines set another terminator around it.
std::vector<std::string> decouper(std::string_view script);

/// A word or a mark of a statement. What stands between quotes is one word; comments are none.
struct Mot {
    std::string_view texte;
    std::size_t place;
    int profondeur;  // how many parentheses are open after it

    bool est(std::string_view autre) const;
    /// The name of a column, a table or a function, or a word of the language.
    bool est_nom() const;
};
/// All of them, or the first ones.
std::vector<Mot> mots(std::string_view sql, std::size_t combien = std::string_view::npos);

/// The end of the quoted text or comment that begins at `i`; `i` itself when none does.
std::size_t fin_protegee(std::string_view sql, std::size_t i);

/// `%s` marks become `?`.
std::string normaliser_marques(std::string_view sql);

/// SELECT, or WITH … SELECT.
bool lit_seulement(std::string_view sql);
/// INSERT, UPDATE, DELETE …: a statement that changes rows.
bool change_des_lignes(std::string_view sql);
/// CREATE, ALTER, DROP …: a statement that changes what prepared ones know of the tables.
bool change_le_schema(std::string_view sql);

}  // namespace script_sql
