// The list of rows of `widgets.h`.

#include "ui/outils/widgets.h"

#include <wx/renderer.h>

namespace ui {

#ifdef __WXMSW__
static constexpr int HAUTEUR_LIGNE = 29;
#else
static constexpr int HAUTEUR_LIGNE = 22;  // to which the toolkit adds a margin
#endif

#if defined(__WXMSW__)
// With no bit set, the constructor takes nothing off the style and does not call
// `tracer_les_lignes`: Windows draws its own lines.
static constexpr long TRAITS_A_NOUS = 0;
#else
static constexpr long TRAITS_A_NOUS = wxLC_HRULES;  // the toolkit's own are as dark as disabled texts
#endif

// Lets the wheel move the page when the table under the mouse has nothing to scroll. `table` is
// the one whose scrollbar is read, `zone` the window that receives the wheel; the handler keeps
// `table`, which must live as long as `zone`.
void ceder_la_molette(wxWindow* table, wxWindow* zone) {
    zone->Bind(wxEVT_MOUSEWHEEL, [table](wxMouseEvent& e) {
        e.Skip();
        const int montree = table->GetScrollThumb(wxVERTICAL);  // Windows counts 0 out of 1 where nothing scrolls
        // A thumb of 10 in a range of 40 means there are rows to reach, and the table keeps the
        // wheel, even at its end. 40 of 40, or no thumb at all, passes it on.
        if (montree && montree < table->GetScrollRange(wxVERTICAL)) return;
        for (wxWindow* w = table->GetParent(); w && !w->IsTopLevel(); w = w->GetParent())
            if (auto* page = dynamic_cast<wxScrolledWindow*>(w)) {
                // The rotation is positive upwards, hence the subtraction: one notch of 120 with 3
                // lines per action takes a page at 10 to 7, and one at 2 to 0. The -1 leaves the
                // horizontal position alone, and the event stops here.
                const int lignes = e.GetLinesPerAction() * e.GetWheelRotation() / e.GetWheelDelta();
                page->Scroll(-1, std::max(0, page->GetViewStart().y - lignes));
                return e.Skip(false);
            }
    });
}

ListCtrl::ListCtrl(wxWindow* parent, long style)
    : Traduit(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, (style | wxBORDER_NONE) & ~TRAITS_A_NOUS) {
    SetBackgroundColour(C::SURFACE);
    SetFont(vn_theme::font_liste(10));
    // SetHeaderAttr answers false where the platform cannot dress the headings; the children other
    // than the rows are then dressed one by one.
    if (!SetHeaderAttr(wxItemAttr(C::TEXT2, wxNullColour, bold(9))))
        for (wxWindow* enfant : GetChildren())
            if (enfant != zone_des_lignes()) enfant->SetFont(bold(9)), enfant->SetForegroundColour(C::TEXT2);
    // Rows are as high as an image of the list, were there any.
    auto* images = new wxImageList(1, FromDIP(HAUTEUR_LIGNE));
    wxBitmap vide(1, FromDIP(HAUTEUR_LIGNE));
    wxMemoryDC(vide).Clear();
    images->Add(vide, *wxWHITE);  // Windows shows it beside each row: it is clear
    // Assign, not Set: the list owns the images and deletes them.
    AssignImageList(images, wxIMAGE_LIST_SMALL);
    aerer(this);
    ceder_la_molette(this, zone_des_lignes());
    if (style & TRAITS_A_NOUS) tracer_les_lignes();
}

/// The headings, where they are a widget of the toolkit.
static bool est_entete(const wxWindow* enfant) {
    // The name that the toolkit's generic list gives to its headings. Where no child bears it, the
    // functions that look for the headings leave them as they are.
    return enfant->GetName() == wxS("wxlistctrlcolumntitles");
}

wxWindow* ListCtrl::zone_des_lignes() const {
#ifdef __WXMSW__
    return const_cast<ListCtrl*>(this);  // its children are what we lay over it
#endif
    // The rows are the tallest child that is not the headings; without such a child, the list
    // itself.
    wxWindow* zone = nullptr;
    for (wxWindow* enfant : GetChildren())
        if (!est_entete(enfant) && (!zone || enfant->GetSize().y > zone->GetSize().y)) zone = enfant;
    return zone ? zone : const_cast<ListCtrl*>(this);
}

int ListCtrl::colonne_sous(int x) const {
    const auto* defilement = dynamic_cast<const wxScrollHelperBase*>(this);
    // From the window to the whole width of the list, which may be scrolled sideways. With columns
    // of 100 and 80 scrolled by 50, x = 60 becomes 110, then 10 once the first is taken off:
    // column 1. Past the last one the answer is -1.
    x += defilement ? defilement->CalcUnscrolledPosition({0, 0}).x : GetScrollPos(wxHORIZONTAL);
    int place = 0;
    while (place < GetColumnCount() && x >= GetColumnWidth(place)) x -= GetColumnWidth(place++);
    return place < GetColumnCount() ? place : -1;
}

void ListCtrl::expliquer_les_titres(std::function<wxString(int place)> texte) {
#ifdef __WXMSW__
    // The prefix picks the free function; without it the method would be found first.
    ui::expliquer_les_titres(this, std::move(texte));
#else
    const auto montrer = [this, texte = std::move(texte)](wxMouseEvent& e) {
        e.Skip();
        auto* titres = static_cast<wxWindow*>(e.GetEventObject());
        const int place = colonne_sous(e.GetX());
        const wxString bulle = place >= 0 ? texte(place) : wxString();
        // The mouse sends this event at each move: the tooltip is set again only when its text
        // changes from one column to the next.
        if (bulle.empty())
            titres->UnsetToolTip();
        else if (titres->GetToolTipText() != bulle)
            titres->SetToolTip(bulle);
    };
    for (wxWindow* enfant : GetChildren())
        if (est_entete(enfant)) enfant->Bind(wxEVT_MOTION, montrer);
#endif
}

void ListCtrl::titres_sur(int lignes) {
#ifdef __WXMSW__
    ui::titres_sur(this, lignes);
#else
    const auto titres = std::ranges::find_if(GetChildren(), est_entete);
    if (titres == GetChildren().end()) return;
    // The native height holds one line, and each further one adds the height of a character: 24
    // and 15 give 39 for two lines.
    const int hauteur = wxRendererNative::Get().GetHeaderButtonHeight(this) + (lignes - 1) * (*titres)->GetCharHeight();
    // No new layout when the height is already right, nor for a single line where none was ever
    // imposed.
    if ((*titres)->GetMinSize().y == hauteur || (lignes == 1 && (*titres)->GetMinSize().y < 0)) return;
    (*titres)->SetMinSize({-1, hauteur});
    Layout();
#endif
}

void ListCtrl::tracer_les_lignes() {
    wxWindow* zone = zone_des_lignes();
    zone->Bind(wxEVT_PAINT, [this, zone, en_cours = false](wxPaintEvent& e) mutable {
        // The same event is sent again just below and comes back here first. The flag lets it
        // through to the toolkit that time; without it the handler would call itself without end.
        if (en_cours) return e.Skip();
        en_cours = true;
        zone->ProcessWindowEvent(e);  // the rows first
        en_cours = false;
        wxPaintDC dc(zone);
        dc.SetPen(wxPen(C::BORDER));
        // Two more than a full page, for rows that show only in part, but not past the last item:
        // from row 10 with 20 a page, rows 10 to 31.
        const long fin = std::min<long>(GetItemCount(), GetTopItem() + GetCountPerPage() + 2);
        for (long i = GetTopItem(); i < fin; ++i) {
            wxRect ligne;
            GetItemRect(i, ligne);
            // GetItemRect counts from the top of the list, the drawing from the top of the rows: a
            // bottom at 60 is drawn at 36 if the zone begins at 24.
            const int y = ligne.GetBottom() - (zone == this ? 0 : zone->GetPosition().y);
            dc.DrawLine(0, y, zone->GetClientSize().x, y);
        }
    });
}

long ListCtrl::AppendColumn(std::string_view titre, int largeur, wxListColumnFormat cote) {
    return InsertColumn(GetColumnCount(), titre, largeur, cote);
}

long ListCtrl::InsertColumn(long position, std::string_view titre, int largeur, wxListColumnFormat cote) {
    // The toolkit takes the alignment before the width, the reverse of this class. `titres_` gets
    // the source text and gives the one to show, which `titre` turns back into its source.
    return wxListCtrl::InsertColumn(position, titres_.montrer(en_wx(titre)), cote, largeur);
}

static wxString titre_de(const wxListCtrl& liste, int colonne) {
    wxListItem item;
    item.SetMask(wxLIST_MASK_TEXT);
    liste.GetColumn(colonne, item);
    return item.GetText();
}

std::string ListCtrl::titre(int colonne) const {
    return en_utf8(titres_.source(titre_de(*this, colonne)));
}

void ListCtrl::retraduire() {
    Traduit::retraduire();
    titres_.retraduire(
        GetColumnCount(), [this](int i) { return titre_de(*this, i); },
        [this](int i, const wxString& texte) {
            wxListItem item;
            // The format is read and written back with the text so that the column keeps its side.
            // The width is not in the mask, and stays as the user left it.
            item.SetMask(wxLIST_MASK_TEXT | wxLIST_MASK_FORMAT);
            GetColumn(i, item);
            item.SetText(texte);
            SetColumn(i, item);
        });
}

}  // namespace ui
