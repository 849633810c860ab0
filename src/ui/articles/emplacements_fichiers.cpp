/*
 * Shows a file path as a framed thumbnail or as a labelled row, and passes the user's wishes on
 * through callbacks. Each constructor ends with montrer({}), once the widgets that it touches
 * exist. From then on montrer alone changes what is shown: it keeps the path, looks at the disk
 * and picks between no path, a path whose file is gone and a file that is there. A click works on
 * the path kept by the last montrer.
 */
#include "ui/articles/emplacements_fichiers.h"

#include "base/fichiers.h"
#include "ui/outils/ouvrir_document.h"
#include "ui/outils/visionneuse_image.h"
#include "utils/langues.h"

#include <wx/utils.h>

namespace {

// The error_code overload makes an unreachable path count as absent instead of throwing. An empty
// Fichier and a folder give false too.
bool existe(const Fichier& fichier) {
    std::error_code ignoree;
    return fichier && std::filesystem::is_regular_file(*fichier, ignoree);
}

}  // namespace

// Photos -------------------------------------------------------------------------------------------------------

EmplacementImage::EmplacementImage(wxWindow* parent, std::string_view libelle, int cote, Actions actions)
    : ui::Panel(parent),
      actions_(std::move(actions)),
      cote_(FromDIP(cote)) {
    SetBackgroundColour(ui::C::SURFACE);
    cadre_ = new ui::Panel(this);
    cadre_->SetBackgroundColour(ui::C::BG);
    // Reads lisible_, image_ and vide_ at each paint, so montrer only has to set them and call
    // Refresh.
    cadre_->Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
        wxPaintDC dc(cadre_);
        const wxRect place = cadre_->GetClientRect();
        dc.SetPen(ui::C::BORDER);
        dc.SetBrush(*wxTRANSPARENT_BRUSH);
        dc.DrawRectangle(place);
        if (lisible_)
            return dc.DrawBitmap(image_, (place.width - image_.GetWidth()) / 2, (place.height - image_.GetHeight()) / 2);
        dc.SetFont(ui::font(9));
        dc.SetTextForeground(ui::C::TEXT2);
        dc.DrawLabel(en_wx(tr(vide_)), place, wxALIGN_CENTER);
    });
    cadre_->SetMinSize({cote_, cote_});
    // The click may open a modal window; CallAfter lets the mouse handler return first.
    cadre_->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) { CallAfter([this] { cliquer(); }); });

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(cadre_, 0, wxALIGN_CENTER_HORIZONTAL);
    pile->Add(new ui::StaticText(this, libelle, ui::font(9), ui::C::TEXT2), 0, wxALIGN_CENTER_HORIZONTAL | wxTOP, FromDIP(4));
    // Without choisir, retirer_ stays null, which is why montrer tests it.
    if (actions_.choisir) {
        auto* boutons = new wxBoxSizer(wxHORIZONTAL);
        boutons->Add(new ui::Button(this, "Choisir…", actions_.choisir), 0, wxRIGHT, FromDIP(4));
        boutons->Add(retirer_ = new ui::Button(this, "Retirer",
                                               {.action = actions_.retirer, .habit = ui::Habit::DANGER, .icone = "delete"}));
        pile->Add(boutons, 0, wxALIGN_CENTER_HORIZONTAL | wxTOP, FromDIP(4));
    }
    SetSizer(pile);
    montrer({});
}

void EmplacementImage::montrer(const Fichier& fichier) {
    fichier_ = fichier;
    const bool present = existe(fichier);
    wxImage image = present ? lire_image(*fichier, cote_) : wxImage();
    lisible_ = image.IsOk();
    if (lisible_) {
        // Fits the picture into the square less 6 pixels on each side, keeping its proportions:
        // with cote_ 200, a 376 x 94 picture gets min(0.5, 2) = 0.5 and becomes 188 x 47. The
        // floor of 1 keeps a very long, thin picture from being scaled to a height of 0.
        const double echelle = std::min(1.0 * (cote_ - 12) / image.GetWidth(), 1.0 * (cote_ - 12) / image.GetHeight());
        image_ = wxBitmap(image.Scale(std::max(1, static_cast<int>(image.GetWidth() * echelle)),
                                      std::max(1, static_cast<int>(image.GetHeight() * echelle)), wxIMAGE_QUALITY_HIGH));
    }
    vide_ = !fichier ? a_traduire("Aucune image") : present ? a_traduire("Image illisible") : a_traduire("Image introuvable");
    // The hand and the tooltip go together, and show only where a click leads somewhere: on a
    // readable picture, or where si_vide is set and has an indice.
    const char* bulle = lisible_ ? "Cliquer pour agrandir" : actions_.si_vide ? actions_.indice : "";
    cadre_->SetCursor(*bulle ? wxCURSOR_HAND : wxCURSOR_ARROW);
    cadre_->SetToolTip(en_wx(*bulle ? tr(bulle) : ""));
    if (retirer_) retirer_->Enable(fichier.has_value());
    cadre_->Refresh();
}

// Tests the disk again, as the file may have gone since montrer; the click then counts as one on
// an empty place.
void EmplacementImage::cliquer() {
    if (lisible_ && existe(fichier_))
        VisionneuseImage(wxGetTopLevelParent(this), *fichier_).ShowModal();
    else if (actions_.si_vide)
        actions_.si_vide();
}

// Documents ----------------------------------------------------------------------------------------------------

EmplacementDocument::EmplacementDocument(wxWindow* parent, std::string_view libelle, ui::Action choisir, ui::Action retirer)
    : ui::Panel(parent) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    auto* titre = new ui::StaticText(this, libelle);
    titre->SetMinSize(FromDIP(wxSize(150, -1)));
    rangee->Add(titre, 0, wxALIGN_CENTER_VERTICAL);
    // Cutting in the middle keeps the extension in sight when a name is too long.
    nom_ = new ui::StaticText(this, "", ui::font(10), ui::C::TEXT, wxST_ELLIPSIZE_MIDDLE | wxST_NO_AUTORESIZE);
    rangee->Add(nom_, 1, wxALIGN_CENTER_VERTICAL);
    const auto poser = [&](ui::Button* bouton) {
        rangee->Add(bouton, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART));
        return bouton;
    };
    poser(new ui::Button(this, "Choisir…", std::move(choisir)));
    ouvrir_ = poser(new ui::Button(this, "Ouvrir", [this] { ouvrir(); }));
    retirer_ =
        poser(new ui::Button(this, "Retirer", {.action = std::move(retirer), .habit = ui::Habit::DANGER, .icone = "delete"}));
    SetSizer(rangee);
    montrer({});
}

void EmplacementDocument::montrer(const Fichier& fichier) {
    fichier_ = fichier;
    const bool present = existe(fichier);
    const std::string nom = fichier ? fichiers::en_texte(fichier->filename()) : "";
    nom_->SetLabelText(!fichier ? tr("Aucun document") : present ? nom : tr("{nom}  (fichier introuvable)", {{"nom", nom}}));
    nom_->SetForegroundColour(!fichier ? ui::C::TEXT2 : present ? ui::C::TEXT : ui::C::DANGER_TEXT);
    // Ouvrir needs the file, and this state is what ensures that ouvrir finds a path in fichier_.
    // Retirer needs only a path, so a record can be freed of a file that has disappeared.
    ouvrir_->Enable(present);
    retirer_->Enable(fichier.has_value());
    Layout();
}

void EmplacementDocument::ouvrir() {
    ouvrir_document(this, *fichier_);
}
