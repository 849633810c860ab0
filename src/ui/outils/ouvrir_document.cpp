/*
 * Checks the kind of file first, then its presence on disk, and only then hands the path to the
 * system's default application; each refusal ends in a message box over `parent`.
 */
#include "ui/outils/ouvrir_document.h"

#include "base/fichiers.h"
#include "services/societe/fichiers_societe.h"
#include "ui/outils/messages.h"
#include "ui/outils/textes_wx.h"
#include "utils/langues.h"

#include <wx/utils.h>

void ouvrir_document(wxWindow* parent, const std::filesystem::path& fichier) {
    const ChampsTr ici = {{"chemin", fichiers::en_texte(fichier)}};
    // With an error_code, `exists` gives false instead of throwing on a path it cannot reach.
    std::error_code absent;
    if (!fichiers_societe::est_un_document(fichier))
        ui::messageBox(
            tr("Ce fichier n'est ni une image, ni un PDF, ni un document bureautique : il ne s'ouvre pas d'ici.\n{chemin}", ici),
            "Ouvrir", wxOK | wxICON_WARNING, parent);
    else if (!std::filesystem::exists(fichier, absent) || !wxLaunchDefaultApplication(en_wx(fichiers::en_texte(fichier))))
        ui::messageBox(tr("Ce fichier ne peut pas être ouvert sur ce poste :\n{chemin}", ici), "Ouvrir",
                       wxOK | wxICON_INFORMATION, parent);
}
