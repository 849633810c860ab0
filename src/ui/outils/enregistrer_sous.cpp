/*
 * Shows the system's save dialog, opened on the documents folder, and settles the extension of the
 * path it returns. It writes nothing itself: the caller does that, once it has a path.
 */
#include "ui/outils/enregistrer_sous.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "ui/outils/messages.h"
#include "ui/outils/modale.h"
#include "ui/outils/textes_wx.h"
#include "utils/langues.h"

#include <wx/filedlg.h>
#include <wx/stdpaths.h>

std::optional<std::filesystem::path> enregistrer_sous(wxWindow* parent, std::string_view titre, const std::string& nom,
                                                      const std::string& filtre) {
    const ui::ClavierRendu clavier;
    wxFileDialog choix(parent, en_wx(tr(titre)), wxStandardPaths::Get().GetDocumentsDir(), en_wx(nom), en_wx(filtre),
                       wxFD_SAVE | wxFD_OVERWRITE_PROMPT);
    if (choix.ShowModal() != wxID_OK) return {};
    auto chemin = fichiers::en_chemin(en_utf8(choix.GetPath()));
    // The last dot counts: "PDF (*.pdf)|*.pdf" gives ".pdf". The filter must hold one, or substr
    // throws.
    const std::string extension = filtre.substr(filtre.rfind('.'));
    if (egal_sans_casse(fichiers::en_texte(chemin.extension()), extension)) return chemin;
    // Added after what was typed, not in its place: "bilan.v2" becomes "bilan.v2.pdf".
    chemin += extension;
    // The dialog has only asked about the name as it was typed.
    if (std::filesystem::exists(chemin) &&
        ui::messageBox(tr("Le fichier « {nom} » existe déjà. Le remplacer ?", {{"nom", fichiers::en_texte(chemin.filename())}}),
                       titre, wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES)
        return {};
    return chemin;
}
