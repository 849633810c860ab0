#pragma once
// "Export Excel", as every list and report offers it.

#include "base/tableau.h"
#include "db/base_model.h"

#include <filesystem>

class wxWindow;

/// The rows of a search as a spreadsheet shows them.
struct Feuille {
    const ModelDef& modele;
    modeles::Recherche recherche;
    std::string titre;
    std::vector<ColonneTableau> colonnes;
    /// One for each column. It runs beside the window: it captures values alone.
    std::function<std::vector<Value>(const Row&)> valeurs;
    /// Adds what no query of the rows gives, to some hundreds of them at a time; beside the window too.
    std::function<void(DatabaseWorker& db, std::vector<Row>& lignes)> completer = {};

    static constexpr std::int64_t LIGNES_MAX = 1'000'000;  // what a sheet holds
    std::int64_t lignes_max = LIGNES_MAX;

    /// Writes the file, and gives the number of rows. `avancer` hears of it now and then, and stops it with false: no file then.
    std::int64_t ecrire(DatabaseWorker& db, const std::filesystem::path& chemin,
                        const std::function<bool(std::int64_t lignes)>& avancer = {}) const;
};

/// What the user may not take home is not offered.
bool peut_exporter();

/// Asks where, and writes the file while the window lives on. The status bar tells the number of rows. `nom` is proposed,
/// without extension. A `total` says that there were more. What the disk refuses is said in a box.
void exporter_tableur(wxWindow* parent, DatabaseWorker& db, const std::string& nom, const Feuille& feuille,
                      std::int64_t total = 0);
/// A table that is there already.
void exporter_tableur(wxWindow* parent, const std::string& nom, const Tableau& tableau);
/// The same, where `ecrire` writes it and gives its number of rows.
void exporter_tableur(wxWindow* parent, const std::string& nom,
                      const std::function<std::int64_t(const std::filesystem::path& chemin)>& ecrire);
