/*
 * Fills in the containers and small pieces of screens: a sash painted like the background, page
 * switching that GTK follows, tabs with translated titles, and drawn headers. `Notebook` passes
 * its titles through the registry `titres_` when it adds, reads or retranslates them, so callers
 * handle the source text while the tabs show the translation.
 */
#include "ui/outils/widgets.h"

namespace ui {

void SplitterWindow::DrawSash(wxDC& dc) {
#ifdef __WXMSW__  // elsewhere the window itself shows there
    const wxSize taille = GetClientSize();
    const int large = GetSashSize();
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(C::BG);
    // The sash position is an x when the parts stand side by side and a y when they are stacked;
    // unsplit, nothing is painted.
    if (IsSplit() && GetSplitMode() == wxSPLIT_VERTICAL)
        dc.DrawRectangle(GetSashPosition(), 0, large, taille.y);
    else if (IsSplit())
        dc.DrawRectangle(0, GetSashPosition(), taille.x, large);
#else
    (void)dc;
#endif
}

void Simplebook::DoShowPage(wxWindow* page, bool show) {
    Traduit::DoShowPage(page, show);
#ifdef __WXGTK__
    if (show) {  // GTK may have forgotten the size that it got while it was hidden, and only hears of another one
        const wxSize taille = page->GetSize();
        // One pixel more and back, since the same size again would tell GTK nothing.
        page->SetSize(taille + wxSize(0, 1));
        page->SetSize(taille);
    }
    // GTK keeps the order of each parent, without the children that had nothing to stop at: moved, they are looked at again.
    for (wxWindow* w = page; show && w && !w->IsTopLevel(); w = w->GetParent()) w->MoveAfterInTabOrder(w);
#endif
}

Notebook::Notebook(wxWindow* parent) : Traduit(parent, wxID_ANY) {}

void Notebook::AddPage(wxWindow* page, std::string_view titre, bool choisie) {
    wxNotebook::AddPage(page, titres_.montrer(en_wx(titre)), choisie);
}

std::string Notebook::titre(int page) const {
    return en_utf8(titres_.source(GetPageText(static_cast<std::size_t>(page))));
}

void Notebook::retraduire() {
    Traduit::retraduire();
    titres_.retraduire(
        static_cast<int>(GetPageCount()), [this](int i) { return GetPageText(static_cast<std::size_t>(i)); },
        [this](int i, const wxString& texte) { SetPageText(static_cast<std::size_t>(i), texte); });
}

Divider::Divider(wxWindow* parent) : Panel(parent, wxID_ANY, wxDefaultPosition, wxSize(-1, 1)) {
    SetMinSize({-1, 1});
    SetBackgroundColour(C::BORDER);
}

SectionHeader::SectionHeader(wxWindow* parent, std::string_view titre, std::string_view lien, Action action) : Panel(parent) {
    SetBackgroundColour(C::SURFACE);
    vn_theme::a_peindre(
        this,
        [this](vn_theme::Contexte& p) {
            // One unscaled pixel, like `Divider`: `FromDIP` would thicken it on dense screens.
            vn_theme::rounded(*p.gc, 0, p.hauteur - 1, p.largeur, 1, 0, C::BORDER);
            // At the minimum height of 40 set below, the bar runs from 8 to 32 at 100 %, and the
            // title's left margin of 14 clears its 3 pixels.
            vn_theme::rounded(*p.gc, 0, FromDIP(8), FromDIP(3), p.hauteur - FromDIP(16), 1.5, C::ACCENT);
        },
        vn_theme::SURFACE);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(new StaticText(this, titre, bold(12)), 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(14));
    if (!lien.empty() && action)
        sizer->Add(new Button(this, lien, {.action = std::move(action), .habit = Habit::DISCRET}), 0, wxALIGN_CENTER_VERTICAL);
    SetSizer(sizer);
    SetMinSize({-1, FromDIP(40)});
}

}  // namespace ui
