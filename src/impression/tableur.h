#pragma once
// Spreadsheets: an XLSX workbook of one sheet, headings in the first row. Numbers stay numbers, and a text is
// always text, a name that begins with "=" too.

#include "base/value.h"

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Written row by row, so that a long export keeps nothing in memory. The file appears whole at `enregistrer`;
/// dropped before that, nothing is left.
class Tableur {
public:
    /// Throws ErreurMetier when the disk refuses.
    explicit Tableur(const std::vector<std::string>& entetes, std::string_view titre = "Export");
    ~Tableur();

    /// Values beyond the headings are left out.
    void ligne(const std::vector<Value>& valeurs);
    std::size_t nb_lignes() const;
    /// Replaces any file at `chemin`. Throws ErreurMetier when it can't be written. Ends the sheet.
    void enregistrer(const std::filesystem::path& chemin);

private:
    struct Feuille;
    std::unique_ptr<Feuille> feuille_;
};

/// A whole table at once.
void write_excel_file(const std::filesystem::path& chemin, const std::vector<std::string>& entetes,
                      const std::vector<std::vector<Value>>& lignes, std::string_view titre = "Export");
