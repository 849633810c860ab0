#include "ui/outils/export_tableur.h"

#include "base/erreurs.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/messages.h"
#include "utils/langues.h"

#include <wx/utils.h>

void exporter_tableur(wxWindow* parent, const std::string& nom,
                      const std::function<std::int64_t(const std::filesystem::path&)>& ecrire, std::int64_t total) {
    const auto chemin = enregistrer_sous(parent, "Exporter", nom + ".xlsx", "Excel|*.xlsx");
    if (!chemin) return;
    try {
        const wxBusyCursor sablier;
        const auto nombre = ecrire(*chemin);
        ui::flash_status(parent, nombre < total ? tr("{n} lignes exportées sur {total}.", {{"n", nombre}, {"total", total}})
                                                : tr("{n} lignes exportées.", {{"n", nombre}}));
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), "Erreur", wxOK | wxICON_ERROR, parent);
    }
}
