/*
 * Exports rows to an Excel file and tells the outcome in the status bar. Each exporter_tableur
 * ends in the static exporter, which checks the right, asks for a path and calls the writer it was
 * given. A Feuille is written through patienter, with progress and a way to stop; the other two
 * write at once, under a busy cursor.
 */
#include "ui/outils/export_tableur.h"

#include "base/erreurs.h"
#include "impression/tableur.h"
#include "services/droits/rbac.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/messages.h"
#include "ui/outils/patienter.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <wx/utils.h>

static constexpr std::int64_t PAS = 200;  // rows completed together, and between two signs of life

std::int64_t Feuille::ecrire(DatabaseWorker& db, const std::filesystem::path& chemin,
                             const std::function<bool(std::int64_t)>& avancer) const {
    Tableur tableur(colonnes, titre);
    std::vector<Row> lignes;
    // Empties the batch into the sheet, so that no more than PAS rows are held here at a time.
    const auto vider = [&] {
        if (completer) completer(db, lignes);
        for (const Row& ligne : lignes) tableur.ligne(valeurs(ligne));
        lignes.clear();
    };
    std::int64_t nombre = 0;
    bool entiere = true;
    modeles::parcourir(db, modele, recherche, [&](const Row& ligne) {
        lignes.push_back(ligne);
        // With 450 rows, batches leave at 200 and 400, and the call after the search writes the
        // last 50. With exactly 400 that last batch is empty, and completer is still called with
        // it.
        if (++nombre % PAS == 0) {
            vider();
            entiere = !avancer || avancer(nombre);
        }
        // Reaching lignes_max ends the search but leaves entiere true: the shortened file is
        // saved. A refusal from avancer sets it to false, and nothing is saved.
        return entiere && nombre < lignes_max;
    });
    vider();
    if (entiere) tableur.enregistrer(chemin);
    return nombre;
}

bool peut_exporter() {
    return rbac().can("export_donnees", "LIST");
}

/// Asks where; `ecrire` gives the number of rows, and nothing when the user gave up.
static void exporter(wxWindow* parent, const std::string& nom, std::int64_t total,
                     const std::function<std::optional<std::int64_t>(const std::filesystem::path&)>& ecrire) {
    if (!peut_exporter())
        return void(
            ui::messageBox("Vous n'avez pas le droit d'exporter des données.", "Accès refusé", wxOK | wxICON_WARNING, parent));
    const auto chemin = enregistrer_sous(parent, "Exporter", nom + ".xlsx", "Excel|*.xlsx");
    if (!chemin) return;
    try {
        const auto nombre = ecrire(*chemin);
        if (!nombre) return ui::flash_status(parent, "Export annulé : aucun fichier n'a été écrit.", false);
        // A total of 1500 with 1000 rows written gives "1000 lignes exportées sur 1500". A total
        // of 0, when none is known, never takes this branch.
        ui::flash_status(parent, *nombre < total ? tr("{n} lignes exportées sur {total}.", {{"n", *nombre}, {"total", total}})
                                 : *nombre == 0  ? tr("Aucune ligne exportée.")
                                 : *nombre == 1  ? tr("1 ligne exportée.")
                                                 : tr("{n} lignes exportées.", {{"n", *nombre}}));
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), "Erreur", wxOK | wxICON_ERROR, parent);
    }
}

void exporter_tableur(wxWindow* parent, DatabaseWorker& db, const std::string& nom, const Feuille& feuille, std::int64_t total) {
    exporter(parent, nom, total, [&](const std::filesystem::path& chemin) -> std::optional<std::int64_t> {
        std::int64_t nombre = 0;
        const bool fini = ui::patienter(parent, "Export Excel", db, [&](DatabaseWorker& autre, const ui::Avancement& avancer) {
            nombre = feuille.ecrire(autre, chemin, [&](std::int64_t lignes) {
                // 600 rows of 1500 show 40. The limit of 99 holds when more rows come than the
                // total said, and while the file is still to be saved. Without a total, -1 is
                // passed in place of a percentage.
                return avancer(total > 0 ? static_cast<int>(std::min<std::int64_t>(99, 100 * lignes / total)) : -1,
                               tr("{n} lignes…", {{"n", affichage::entier(lignes)}}));
            });
        });
        return fini ? std::optional(nombre) : std::nullopt;
    });
}

void exporter_tableur(wxWindow* parent, const std::string& nom, const Tableau& tableau) {
    // Goes through the overload below, so the table is written under its busy cursor and with no
    // total.
    exporter_tableur(parent, nom, [&](const std::filesystem::path& chemin) {
        ecrire_tableur(chemin, tableau);
        return std::ssize(tableau.lignes);
    });
}

void exporter_tableur(wxWindow* parent, const std::string& nom,
                      const std::function<std::int64_t(const std::filesystem::path&)>& ecrire) {
    exporter(parent, nom, 0, [&](const std::filesystem::path& chemin) -> std::optional<std::int64_t> {
        const wxBusyCursor sablier;
        return ecrire(chemin);
    });
}
