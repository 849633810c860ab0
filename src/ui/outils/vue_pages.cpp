/*
 * Lays out the pages of a PDF in a scrolled column and paints those that meet the view. Nothing is
 * laid out until `definir_zoom` is first called: it sets the zoom, drops the bitmaps, has
 * `disposer` compute the rectangles and scrolls back to the page. Painting works from these
 * rectangles, gets its bitmaps through `image` and reports a new page or zoom to the owner. The
 * bitmaps hold for one zoom, so whatever changes `zoom_` has to empty `images_`.
 */
#include "ui/outils/vue_pages.h"

#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"
#include "utils/journal.h"

#include <wx/dcbuffer.h>
#include <wx/image.h>
#include <wx/settings.h>
#include <algorithm>
#include <cmath>

using ui::C;

static constexpr int MARGE = 16, PAS_DEFILEMENT = 20, PAGES_GARDEES = 3;

VuePages::VuePages(wxWindow* parent, const DocumentPdf& document, std::function<void()> sur_changement)
    : wxScrolledCanvas(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL | wxHSCROLL | wxFULL_REPAINT_ON_RESIZE),
      document_(document),
      sur_changement_(std::move(sur_changement)) {
    SetLayoutDirection(wxLayout_LeftToRight);  // a page reads alike in every interface
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetScrollRate(FromDIP(PAS_DEFILEMENT), FromDIP(PAS_DEFILEMENT));
    Bind(wxEVT_PAINT, &VuePages::peindre, this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        if (!pages_.empty()) disposer();
        e.Skip();
    });
    Bind(wxEVT_MOUSEWHEEL, [this](wxMouseEvent& e) {
        if (e.ControlDown())
            definir_zoom(e.GetWheelRotation() > 0 ? zoom_ * ZOOM_PAS : zoom_ / ZOOM_PAS);
        else
            e.Skip();
    });
}

// A PDF point is 1/72 inch, and 100 % counts 96 pixels an inch: a page 595 points wide takes 793
// pixels at zoom 1.
double VuePages::echelle() const {
    return FromDIP(96) / 72.0;
}

void VuePages::disposer() {
    const int marge = FromDIP(MARGE);
    const double s = zoom_ * echelle();
    int largeur = GetClientSize().x;
    pages_.clear();
    for (const auto& taille : document_.pages()) {
        pages_.emplace_back(0, 0, static_cast<int>(std::lround(taille.largeur * s)),
                            static_cast<int>(std::lround(taille.hauteur * s)));
        largeur = std::max(largeur, pages_.back().width + 2 * marge);
    }
    // A second pass, since centring needs the width of the widest page, known only now.
    int y = marge;
    for (wxRect& page : pages_) {
        page.SetPosition({(largeur - page.width) / 2, y});
        y += page.height + marge;
    }
    SetVirtualSize(largeur, y);
    Refresh();
}

void VuePages::definir_zoom(double zoom) {
    zoom = std::clamp(zoom, ZOOM_MIN, ZOOM_MAX);
    // Without pages the same zoom still goes through, as this makes the first layout.
    if (!pages_.empty() && std::abs(zoom - zoom_) < 0.001) return;
    const int page = page_courante();
    zoom_ = zoom;
    images_.clear();
    disposer();
    aller_page(page);
}

double VuePages::zoom_largeur() const {
    double largeur = 0;
    for (const auto& taille : document_.pages()) largeur = std::max(largeur, taille.largeur);
    if (largeur == 0) return 1;
    const int place = GetClientSize().x - 2 * FromDIP(MARGE) - wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this);
    return place / (largeur * echelle());
}

// After a command its target counts until the view moves, even if another page stands in the
// middle.
int VuePages::page_courante() const {
    const int haut = CalcUnscrolledPosition({0, 0}).y;
    if (pages_.empty() || haut == hauteur_visee_) return visee_;
    const int milieu = haut + GetClientSize().y / 2, marge = FromDIP(MARGE);
    // The gap below a page counts as part of it; past the last one, the index is brought back to
    // the last.
    const auto page = std::ranges::find_if(pages_, [&](const wxRect& p) { return milieu < p.GetBottom() + marge; });
    return static_cast<int>(std::min<std::ptrdiff_t>(page - pages_.begin(), std::ssize(pages_) - 1));
}

void VuePages::aller_page(int page) {
    if (pages_.empty()) return;
    visee_ = std::clamp(page, 0, document_.nb_pages() - 1);
    // `Scroll` counts in steps, not pixels: at 100 %, a target of 1010 gives step 50, hence 1000.
    // The position reached is read back, as the end of the document may stop it earlier.
    Scroll(-1, (pages_[static_cast<std::size_t>(visee_)].y - FromDIP(MARGE)) / FromDIP(PAS_DEFILEMENT));
    hauteur_visee_ = CalcUnscrolledPosition({0, 0}).y;
    Refresh();
}

// The entry is made before rendering: a page that fails keeps its invalid bitmap and isn't tried
// again until the entry is dropped.
const wxBitmap& VuePages::image(int page) {
    const auto [it, nouvelle] = images_.try_emplace(page);
    if (nouvelle) {
        // A page that can't be read stays white.
        sans_echec("ui.outils.vue_pages", [&, &bitmap = it->second] {
            const double densite = GetContentScaleFactor();
            auto rendue = document_.rendre(page, zoom_ * echelle() * densite);
            // `true` leaves the pixels to `rendue`, which outlives the conversion to a bitmap.
            bitmap = wxBitmap(wxImage(rendue.largeur, rendue.hauteur, rendue.pixels.data(), true), -1, densite);
        });
    }
    return it->second;
}

void VuePages::peindre(wxPaintEvent&) {
    wxAutoBufferedPaintDC dc(this);
    dc.SetBackground(C::BG);
    dc.Clear();
    DoPrepareDC(dc);
    const wxRect visible(CalcUnscrolledPosition({0, 0}), GetClientSize());
    dc.SetPen(C::BORDER);
    dc.SetBrush(C::SURFACE);
    for (int i = 0; i < static_cast<int>(pages_.size()); ++i) {
        const wxRect& page = pages_[static_cast<std::size_t>(i)];
        if (!page.Intersects(visible)) continue;
        dc.DrawRectangle(wxRect(page).Inflate(1));
        if (const wxBitmap& bitmap = image(i); bitmap.IsOk()) dc.DrawBitmap(bitmap, page.GetPosition());
    }
    if (pages_.empty()) return;
    // Turning the wheel sends no scroll event everywhere: what is drawn tells the page.
    const std::pair etat{page_courante(), zoom_};
    std::erase_if(images_, [&](const auto& i) { return std::abs(i.first - etat.first) > PAGES_GARDEES; });
    // Deferred until painting is over, since a handler that changes the zoom empties `images_`.
    if (std::exchange(signale_, etat) != etat) CallAfter(sur_changement_);
}
