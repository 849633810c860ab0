/*
 * Shows a picture file in a dialog, on a canvas that scrolls and zooms. The picture is decoded
 * once and kept at full size; what is on screen is derived from `image_`, `zoom_` and the scroll
 * position at each paint. Buttons, keys, wheel and double click all end in `appliquer`, the one
 * place that changes `zoom_`, which limits it, moves the view and reports the result to the
 * dialog's label. `ajustee_` decides what a resize does: fit the picture again, or keep the zoom
 * chosen by hand.
 */
#include "ui/outils/visionneuse_image.h"

#include "base/fichiers.h"
#include "images/lecture.h"

#include <wx/dcbuffer.h>
#include <cmath>

namespace {

int arrondie(double x) {
    return static_cast<int>(std::nearbyint(x));
}

}  // namespace

// An empty result from `fichiers::lire` and a `filesystem_error` both end as an invalid image, so
// callers test `IsOk()`; other exceptions pass through.
wxImage lire_image(const std::filesystem::path& fichier, int cote_utile) {
    try {
        const auto contenu = fichiers::lire(fichier);
        return contenu ? photos::lire(*contenu, cote_utile) : wxImage();
    } catch (const std::filesystem::filesystem_error&) {
        return {};
    }
}

ToileImage::ToileImage(wxWindow* parent, wxImage image, std::function<void(double)> sur_zoom)
    : wxScrolledCanvas(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxHSCROLL | wxVSCROLL | wxWANTS_CHARS | wxBORDER_NONE),
      image_(std::move(image)),
      sur_zoom_(std::move(sur_zoom)) {
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetCursor(wxCURSOR_HAND);
    // One scroll unit is one pixel, so `GetViewStart()` can be added to mouse positions and
    // margins without conversion. Another rate would break `appliquer`, `peindre` and the
    // dragging.
    SetScrollRate(1, 1);
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) { peindre(); });
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        // Even at a fixed zoom the margins depend on the window's size, so the whole canvas is
        // drawn again.
        ajustee_ ? ajuster() : Refresh();
        e.Skip();
    });
    for (const auto& evenement : {wxEVT_LEFT_DOWN, wxEVT_LEFT_UP, wxEVT_MOTION, wxEVT_LEFT_DCLICK, wxEVT_MOUSEWHEEL})
        Bind(evenement, &ToileImage::sur_souris, this);
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { SetCursor(wxCURSOR_HAND); });
}

// May round to 0: a side of 9 pixels at zoom 0.05 gives 0.45. `peindre` therefore asks for at
// least 1 when it scales.
wxSize ToileImage::taille() const {
    return {arrondie(image_.GetWidth() * zoom_), arrondie(image_.GetHeight() * zoom_)};
}

wxPoint ToileImage::marge() const {
    const wxSize vue = GetClientSize(), image = taille();
    return {std::max(0, (vue.x - image.x) / 2), std::max(0, (vue.y - image.y) / 2)};
}

// A window of 800 × 600 and a picture of 1600 × 900 give 0.5 and 0.67; the smaller lets both sides
// fit. A window that has no size yet gives 1.
double ToileImage::zoom_ajuste() const {
    const wxSize vue = GetClientSize();
    if (vue.x <= 0 || vue.y <= 0) return 1;
    return std::max(ZOOM_MIN, std::min(1.0 * vue.x / image_.GetWidth(), 1.0 * vue.y / image_.GetHeight()));
}

void ToileImage::ajuster() {
    ajustee_ = true;
    appliquer(std::min(1.0, zoom_ajuste()), wxDefaultPosition);
}

void ToileImage::definir_zoom(double zoom, wxPoint autour) {
    ajustee_ = false;
    appliquer(zoom, autour);
}

// The point under `autour` is found in picture pixels with the old zoom, so this comes before
// `zoom_` changes; the new margin comes after, since `marge` reads it. With no margin, a view at
// 100 and a pointer at 50 show pixel 150; at zoom 2 it lies at 300, so the view moves to 250. The
// virtual size is set before `Scroll`, which can't go beyond it.
void ToileImage::appliquer(double zoom, wxPoint autour) {
    zoom = std::clamp(zoom, ZOOM_MIN, ZOOM_MAX);
    if (autour == wxDefaultPosition) autour = wxPoint(GetClientSize().x / 2, GetClientSize().y / 2);
    const wxPoint dans_l_image = GetViewStart() + autour - marge();
    const double x = dans_l_image.x / zoom_, y = dans_l_image.y / zoom_;
    zoom_ = zoom;
    SetVirtualSize(taille());
    const wxPoint bord = marge();
    Scroll(std::max(0, arrondie(x * zoom_ + bord.x - autour.x)), std::max(0, arrondie(y * zoom_ + bord.y - autour.y)));
    Refresh();
    sur_zoom_(zoom_);
}

/// An enlarged picture is drawn no further than one sees it.
void ToileImage::peindre() {
    wxAutoBufferedPaintDC dc(this);
    dc.SetBackground(ui::C::BG);
    dc.Clear();
    const wxPoint origine = marge() - GetViewStart();
    if (zoom_ <= 1) {
        // `zoom_reduite_` starts at 0, below ZOOM_MIN, so the first paint makes the bitmap.
        // `image_` never changes, hence the zoom alone tells whether it is still good.
        if (zoom_reduite_ != zoom_) {
            const wxSize t(std::max(1, taille().x), std::max(1, taille().y));
            reduite_ = wxBitmap(zoom_ == 1 ? image_ : image_.Scale(t.x, t.y, wxIMAGE_QUALITY_HIGH));
            zoom_reduite_ = zoom_;
        }
        dc.DrawBitmap(reduite_, origine, true);
        return;
    }
    const wxSize vue = GetClientSize();
    // `de` gives the first picture pixel in sight and `a` the one after the last, with 2 more for
    // the fractions cut off. At zoom 4, with the origin at -100 and a window of 800, they give 25
    // and 227. The rectangle takes its last corner as included, hence the -1.
    const auto de = [&](int bord) { return std::max(0, static_cast<int>(-bord / zoom_)); };
    const auto a = [&](int bord, int longueur, int cote) {
        return std::min(cote, static_cast<int>((longueur - bord) / zoom_) + 2);
    };
    const wxRect visible(wxPoint(de(origine.x), de(origine.y)),
                         wxPoint(a(origine.x, vue.x, image_.GetWidth()) - 1, a(origine.y, vue.y, image_.GetHeight()) - 1));
    if (visible.width <= 0 || visible.height <= 0) return;
    const wxImage partie = image_.GetSubImage(visible).Scale(arrondie(visible.width * zoom_), arrondie(visible.height * zoom_),
                                                             wxIMAGE_QUALITY_NORMAL);
    dc.DrawBitmap(wxBitmap(partie), origine + wxPoint(arrondie(visible.x * zoom_), arrondie(visible.y * zoom_)), true);
}

void ToileImage::sur_souris(wxMouseEvent& e) {
    if (e.GetEventType() == wxEVT_MOUSEWHEEL) {
        const int cran = e.GetWheelDelta() ? e.GetWheelDelta() : 120;
        // The factor follows the rotation: a full notch gives 1.25, and four quarter notches
        // multiply to the same.
        if (e.GetWheelRotation()) zoomer(std::pow(PAS, 1.0 * e.GetWheelRotation() / cran), e.GetPosition());
    } else if (e.LeftDClick()) {
        if (std::abs(zoom_ - 1) < 1e-6)
            ajuster();
        else
            definir_zoom(1, e.GetPosition());
    } else if (e.LeftDown()) {
        SetFocus();
        // Both positions are those of the press, and each move is counted from them, so a pointer
        // that went past the edge and comes back finds the picture where it held it.
        saisie_ = {e.GetPosition(), GetViewStart()};
        // With the capture, moves and the release arrive even outside the canvas. The release
        // after a double click finds no capture and is ignored.
        if (!HasCapture()) CaptureMouse();
        SetCursor(wxCURSOR_SIZING);
    } else if (e.LeftUp() && HasCapture()) {
        ReleaseMouse();
        SetCursor(wxCURSOR_HAND);
    } else if (e.Dragging() && HasCapture()) {
        const wxPoint vue = saisie_.vue - (e.GetPosition() - saisie_.souris);
        Scroll(std::max(0, vue.x), std::max(0, vue.y));
        Refresh();
    }
}

VisionneuseImage::VisionneuseImage(wxWindow* parent, const std::filesystem::path& fichier, std::string_view titre)
    : Dialog(parent, "", wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX) {
    SetLabelText(titre.empty() ? fichiers::en_texte(fichier.filename()) : std::string(titre));
    SetBackgroundColour(ui::C::SURFACE);
    wxImage image = lire_image(fichier);
    // One pixel stands for a picture that can't be read, so that `zoom_ajuste` never divides by
    // zero and there is a bitmap to draw.
    if (!image.IsOk()) image = wxImage(1, 1);
    const wxSize taille = image.GetSize();

    auto* barre = new ui::Panel(this);
    ui::entete_charte(barre);
    auto* zoom = new ui::StaticText(barre, "100 %", ui::font(10));
    zoom->SetMinSize(FromDIP(wxSize(60, -1)));
    // The label has to exist before the canvas, whose callback writes to it at each change of
    // zoom.
    toile_ = new ToileImage(this, image, [zoom](double z) { zoom->SetLabelText(std::to_string(arrondie(z * 100)) + " %"); });

    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* w) { rangee->Add(w, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART)); };
    const auto bouton = [&](const char* texte, const char* bulle, std::function<void()> action) {
        auto* b = new ui::Button(barre, texte, std::move(action));
        b->SetToolTip(bulle);
        poser(b);
    };
    bouton("−", "Réduire (-)", [this] { toile_->zoomer(1 / ToileImage::PAS); });
    bouton("+", "Agrandir (+)", [this] { toile_->zoomer(ToileImage::PAS); });
    bouton("Taille réelle", "Taille réelle, 100 % (0)", [this] { toile_->definir_zoom(1); });
    bouton("Ajuster", "Toute l'image dans la fenêtre (A)", [this] { toile_->ajuster(); });
    poser(zoom);
    auto* mesures = new ui::StaticText(barre, "", ui::font(9), ui::C::TEXT2);
    mesures->SetLabelText(std::to_string(taille.x) + " × " + std::to_string(taille.y) + " px");
    poser(mesures);
    rangee->AddStretchSpacer();
    rangee->Add(new ui::Button(barre, "Fermer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK}), 0,
                wxALIGN_CENTER_VERTICAL | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->AddSpacer(FromDIP(4));  // the blue line
    cadre->Add(rangee, 1, wxEXPAND);
    barre->SetSizer(cadre);
    barre->SetMinSize({-1, FromDIP(50)});

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(toile_, 1, wxEXPAND);
    SetSizer(pile);
    const wxSize voulue(std::max(FromDIP(560), taille.x + FromDIP(40)), std::max(FromDIP(360), taille.y + FromDIP(90)));
    ecran::dimensionner(this, voulue, {480, 320});
    CentreOnParent();
    toile_->SetFocus();
    // The hook sees keys before the focused control does, so the shortcuts also work when a button
    // has the focus.
    Bind(wxEVT_CHAR_HOOK, &VisionneuseImage::sur_touche, this);
}

void VisionneuseImage::sur_touche(wxKeyEvent& e) {
    // Keys that give no character are told by their key code. Those not handled are skipped, so
    // that they go on to the focused control.
    switch (e.GetUnicodeKey() == WXK_NONE ? e.GetKeyCode() : static_cast<int>(e.GetUnicodeKey())) {
        case WXK_ESCAPE: EndModal(wxID_CANCEL); break;
        case '+':
        case '=':
        case WXK_NUMPAD_ADD: toile_->zoomer(ToileImage::PAS); break;
        case '-':
        case WXK_NUMPAD_SUBTRACT: toile_->zoomer(1 / ToileImage::PAS); break;
        case '0':
        case WXK_NUMPAD0: toile_->definir_zoom(1); break;
        case 'A':
        case 'a': toile_->ajuster(); break;
        default: e.Skip();
    }
}
