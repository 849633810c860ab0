#pragma once
// A table as a text file: a line a row, tabs between its values. Read as this program, Notepad and spreadsheets write it, a CSV
// too.

#include "base/value.h"

#include <filesystem>
#include <vector>

namespace fichier_tabule {

/// A value between two tabs, and what it was: tabs and ends of lines within it have a sign.
std::string ecrire(const Value& valeur);
std::string relire(std::string texte);

struct Ligne {
    std::string texte;  // its values, still to be cut at the tabs
    std::size_t place;  // where it begins in the file, from 1
};
/// Throws an ErreurMetier when there is no such file, or when it is a workbook.
std::vector<Ligne> lire(const std::filesystem::path& fichier);

}  // namespace fichier_tabule
