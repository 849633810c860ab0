#include "ui/outils/export_tableur.h"

#include "base/erreurs.h"
#include "base/fichiers.h"
#include "ui/outils/messages.h"
#include "ui/outils/textes_wx.h"
#include "utils/langues.h"

#include <wx/filedlg.h>
#include <wx/stdpaths.h>
#include <wx/utils.h>

void exporter_tableur(wxWindow* parent, const std::string& nom,
                      const std::function<std::int64_t(const std::filesystem::path&)>& ecrire, std::int64_t total) {
    wxFileDialog choix(parent, en_wx(tr("Exporter")), wxStandardPaths::Get().GetDocumentsDir(), en_wx(nom + ".xlsx"),
                       wxS("Excel|*.xlsx"), wxFD_SAVE | wxFD_OVERWRITE_PROMPT);
    if (choix.ShowModal() != wxID_OK) return;
    auto chemin = fichiers::en_chemin(en_utf8(choix.GetPath()));
    if (!chemin.has_extension()) chemin += ".xlsx";
    try {
        const wxBusyCursor sablier;
        const auto nombre = ecrire(chemin);
        ui::flash_status(parent, nombre < total ? tr("{n} lignes exportées sur {total}.", {{"n", nombre}, {"total", total}})
                                                : tr("{n} lignes exportées.", {{"n", nombre}}));
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), "Erreur", wxOK | wxICON_ERROR, parent);
    }
}
