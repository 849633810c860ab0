/*
 * Adds to a settings page the fields that hold a path, each with a button that fills it. The logo
 * also gets a preview, drawn again when its field changes. Choosing a folder only fills its field:
 * the files move when suivre_dossier_fichiers() compares that field with the stored value.
 */
#include "ui/parametres/choix_fichiers.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "services/societe/fichiers_societe.h"
#include "ui/donnees/changer_emplacement_fichiers.h"
#include "ui/outils/motifs_fichiers.h"
#include "ui/outils/visionneuse_image.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/dirdlg.h>
#include <wx/filedlg.h>
#include <wx/generic/statbmpg.h>
#include <wx/image.h>
#include <algorithm>

namespace {

constexpr int HAUTEUR_LOGO = 72;

/// The picture at this path, as high as its place; an empty one when it can't be read.
wxBitmap apercu(const wxWindow& fenetre, const std::string& chemin) {
    if (chemin.empty() || !std::filesystem::is_regular_file(fichiers::en_chemin(chemin))) return {};  // half a path is typed
    wxImage image = lire_image(fichiers::en_chemin(chemin));
    if (!image.IsOk()) return {};
    const wxSize place = ui::a_l_echelle(fenetre, wxSize(260, HAUTEUR_LOGO));
    // The cap of 1.0 keeps a small logo at its own size. Before display scaling, a picture of 520
    // x 72 gives min(1, 0.5, 1) = 0.5 and is drawn at 260 x 36.
    const double echelle = std::min({1.0, double(place.x) / image.GetWidth(), double(place.y) / image.GetHeight()});
    // A very flat picture could round down to a height of 0, which Rescale does not accept: 5000 x
    // 10 scales by 0.052, so 0.52 becomes 0 and is raised to 1.
    image.Rescale(std::max(1, int(image.GetWidth() * echelle)), std::max(1, int(image.GetHeight() * echelle)),
                  wxIMAGE_QUALITY_HIGH);
    return wxBitmap(image);
}

}  // namespace

void poser_logo(MiseEnPage& page, Saisies& saisies) {
    page.legende("Image imprimée en tête des documents (PNG ou JPEG).");
    page.rangee({"logo_chemin"});
    ChampFiche& champ = saisies.champ("logo_chemin");
    auto* zone = page.page();
    auto* image = new wxGenericStaticBitmap(zone, wxID_ANY, wxBitmap());
    // This lambda is kept by the button and by the field, and runs long after poser_logo() has
    // returned. It holds the field by reference, so the field must live as long as they do.
    const auto montrer = [=, &champ] {
        const wxBitmap logo =
            sans_echec("ui.parametres.choix_fichiers", wxBitmap(), [&] { return apercu(*zone, champ.valeur().texte()); });
        // An unreadable path puts an empty bundle in place, so the previous logo does not linger
        // beside a path that no longer names it.
        image->SetBitmap(logo.IsOk() ? wxBitmapBundle(logo) : wxBitmapBundle());
        image->Refresh();
    };
    auto* parcourir = new ui::Button(zone, "Parcourir…", [=, &champ] {
        wxFileDialog dialogue(
            zone, en_wx(tr("Choisir le logo de la société")), wxString(), wxString(),
            en_wx(tr("Images") + " (*.png;*.jpg;*.jpeg;*.bmp)|" + motifs_fichiers({"png", "jpg", "jpeg", "bmp"})),
            wxFD_OPEN | wxFD_FILE_MUST_EXIST);
        if (dialogue.ShowModal() != wxID_OK) return;
        champ.mettre(en_utf8(dialogue.GetPath()));
        montrer();
    });
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(parcourir, 0, wxALIGN_TOP | wxRIGHT, ui::a_l_echelle(zone, 12));
    // The height is reserved even without a picture, so the row does not jump when one appears;
    // the width of 1 lets the sizer decide.
    image->SetMinSize(ui::a_l_echelle(zone, wxSize(1, HAUTEUR_LOGO)));
    rangee->Add(image, 1);
    page.pile()->Add(rangee, 0, wxEXPAND);
    champ.sur_changement(montrer);
    montrer();
}

static constexpr const char* DOSSIER = "repertoire_fichiers";

void poser_dossier_fichiers(MiseEnPage& page, Saisies& saisies) {
    auto* zone = page.page();
    auto* parcourir = new ui::Button(zone, "Parcourir…", [zone, &saisies] {
        wxDirDialog dialogue(zone, en_wx(tr("Dossier des photos et documents")));
        if (dialogue.ShowModal() == wxID_OK)
            saisies.champ(DOSSIER).mettre(fichiers_societe::forme_reseau(en_utf8(dialogue.GetPath())));
    });
    page.rangee({DOSSIER});
    page.poser(parcourir);
}

bool suivre_dossier_fichiers(wxWindow* parent, DatabaseWorker& db, Saisies& saisies) {
    // The old folder comes from the database because the field already holds the new one. This has
    // to run before the settings are saved: afterwards both would be equal and no move would be
    // offered.
    const Value stocke = db.fetch_scalar("SELECT repertoire_fichiers FROM parametres_societe ORDER BY id");
    const std::string voulu = saisies.valeur(DOSSIER).texte();
    // Spaces around the path do not count as a change. The move is tried only when the trimmed
    // paths differ, and its failure or refusal leads to the old value below.
    if (rogner(voulu) == rogner(stocke.texte()) || changer_emplacement_fichiers(parent, db, voulu)) return true;
    saisies.champ(DOSSIER).remplir(stocke);
    return false;
}
