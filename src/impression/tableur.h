#pragma once
// Spreadsheets: an XLSX workbook of one sheet, headings in the first row. Numbers stay numbers, to the digit, dates are dates,
// and a text is always text, a name that begins with "=" too.

#include "base/tableau.h"

#include <filesystem>
#include <memory>

/// Written row by row, so that a long export keeps little in memory. The file appears whole at `enregistrer`; dropped before
/// that, nothing is left.
class Tableur {
public:
    explicit Tableur(std::vector<ColonneTableau> colonnes, std::string_view titre = "Export");
    ~Tableur();

    /// Values beyond the headings are left out.
    void ligne(const std::vector<Value>& valeurs, LigneTableau::Rang rang = LigneTableau::DETAIL);
    std::size_t nb_lignes() const;
    /// Replaces any file at `chemin`. Throws ErreurMetier when it can't be written. Ends the sheet.
    void enregistrer(const std::filesystem::path& chemin);

private:
    struct Feuille;
    std::unique_ptr<Feuille> feuille_;
};

/// A whole table at once, its totals in the last row.
void ecrire_tableur(const std::filesystem::path& chemin, const Tableau& tableau);
