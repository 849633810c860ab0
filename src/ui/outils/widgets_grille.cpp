// The grid of `widgets.h`.

#include "ui/outils/widgets.h"

namespace ui {

// Kept on the left and right of headings, row labels, cells and the text being typed, so that all
// of them line up.
static constexpr int MARGE_CASE = 8;

namespace {

/// Flat headings with a line under them, each on the side of its column. Those of rows read like their cells.
class EntetesPlats : public wxGridCellAttrProvider {
    struct Entete : wxGridColumnHeaderRenderer {
        // With wxALIGN_INVALID the column has no side of its own, and `DrawLabel` takes the one
        // common to the grid.
        int cote = wxALIGN_INVALID;
        void DrawBorder(const wxGrid&, wxDC& dc, wxRect& place) const override {
            // The toolkit's own border is not called, so a single line under the heading is all
            // there is. `place` is left whole: `DrawLabel` takes the margin off by itself.
            dc.SetPen(wxPen(C::BORDER));
            dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
        }
        void DrawLabel(const wxGrid& grille, wxDC& dc, const wxString& titre, const wxRect& place, int commun, int vertical,
                       int sens) const override {
            wxGridColumnHeaderRenderer::DrawLabel(grille, dc, titre, place.Deflate(MARGE_CASE, 0),
                                                  cote == wxALIGN_INVALID ? commun : cote, vertical, sens);
        }
    } entete_;
    const wxGridColumnHeaderRenderer& GetColumnHeaderRenderer(int colonne) override {
        // One renderer serves every column, so the side left by the one before is wiped first.
        // Otherwise a column without alignment, drawn after one set to the right, would go to the
        // right too.
        entete_.cote = wxALIGN_INVALID;
        // Asks for the attribute of the whole column, not of a cell. It comes with a reference of
        // its own, which the smart pointer gives back.
        if (const wxGridCellAttrPtr attribut(GetAttr(-1, colonne, wxGridCellAttr::Col)); attribut && attribut->HasAlignment()) {
            int vertical = 0;
            attribut->GetAlignment(&entete_.cote, &vertical);
        }
        return entete_;
    }

    struct Libelle : wxGridRowHeaderRenderer {
        void DrawBorder(const wxGrid&, wxDC& dc, wxRect& place) const override {
            dc.SetPen(wxPen(C::BORDER));
            dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
            dc.DrawLine(place.GetTopRight(), place.GetBottomRight());
        }
        void DrawLabel(const wxGrid& grille, wxDC& dc, const wxString& texte, const wxRect& place, int, int, int) const override {
            const wxRect dedans = place.Deflate(MARGE_CASE, 0);
            // The font and colour of labels are meant for the column headings; those of the cells
            // are set in their place, and the alignments passed in are ignored. A label that is
            // too wide ends in an ellipsis.
            dc.SetFont(grille.GetDefaultCellFont());
            dc.SetTextForeground(grille.GetDefaultCellTextColour());
            grille.DrawTextRectangle(dc, wxControl::Ellipsize(texte, dc, wxELLIPSIZE_END, dedans.width, wxELLIPSIZE_FLAGS_NONE),
                                     dedans, wxALIGN_LEFT, wxALIGN_CENTRE);
        }
    } libelle_;
    const wxGridRowHeaderRenderer& GetRowHeaderRenderer(int) override { return libelle_; }

    // Continues the line of the column headings over the row labels, without a side line.
    struct Coin : wxGridCornerHeaderRenderer {
        void DrawBorder(const wxGrid&, wxDC& dc, wxRect& place) const override {
            dc.SetPen(wxPen(C::BORDER));
            dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
        }
    } coin_;
    const wxGridCornerHeaderRenderer& GetCornerRenderer() override { return coin_; }
};

class Case : public wxGridCellStringRenderer {
public:
    void Draw(wxGrid& grille, wxGridCellAttr& attr, wxDC& dc, const wxRect& place, int ligne, int colonne,
              bool choisie) override {
        // Calls the base of all renderers, which paints only the background. The string renderer
        // would write the text as well, without the margin, and it would show twice.
        wxGridCellRenderer::Draw(grille, attr, dc, place, ligne, colonne, choisie);
        SetTextColoursAndFont(grille, attr, dc, choisie);
        // A cell 100 wide leaves 84 for its text. Passing `attr` lets the alignment and the
        // ellipsis set on the grid or the column apply.
        grille.DrawTextRectangle(dc, grille.GetCellValue(ligne, colonne), place.Deflate(MARGE_CASE, 0), attr);
    }
    wxSize GetBestSize(wxGrid& grille, wxGridCellAttr& attr, wxDC& dc, int ligne, int colonne) override {
        // Both margins are added, or a column fitted to its contents would cut the longest of
        // them.
        return wxGridCellStringRenderer::GetBestSize(grille, attr, dc, ligne, colonne) + wxSize(2 * MARGE_CASE, 0);
    }
    // The copy has to be a `Case` too, or cells drawn with it would lose their margin.
    wxGridCellRenderer* Clone() const override { return new Case(*this); }
};

/// Types where the text of the cell stands.
class SaisieCase : public wxGridCellTextEditor {
public:
    void Create(wxWindow* parent, wxWindowID id, wxEvtHandler* suite) override {
        wxGridCellTextEditor::Create(parent, id, suite);
        // Only after the base has made the native field: before that, GetWindow() has nothing to
        // indent.
        retrait(GetWindow(), MARGE_CASE);
    }
    wxGridCellEditor* Clone() const override { return new SaisieCase(*this); }
};

}  // namespace

Grid::Grid(wxWindow* parent, int lignes, const Entrees& colonnes) : Traduit(parent, wxID_ANY) {
    CreateGrid(lignes, static_cast<int>(colonnes.size()));
    // After CreateGrid, which makes the table. The table owns the provider from here on and
    // deletes it.
    GetTable()->SetAttrProvider(new EntetesPlats);
    for (int i = 0; i < GetNumberCols(); ++i) SetColLabelValue(i, colonnes[static_cast<std::size_t>(i)]);
    SetBackgroundColour(C::SURFACE);
    HideRowLabels();
    SetColLabelSize(FromDIP(30));
    SetColLabelAlignment(wxALIGN_LEFT, wxALIGN_CENTRE);
    SetLabelBackgroundColour(C::HEADER_BG);
    SetLabelTextColour(C::TEXT2);
    SetLabelFont(bold(9));

    // The grid takes over the renderer, as it does the editor below: neither is to be deleted
    // here.
    SetDefaultRenderer(new Case);
    SetDefaultRowSize(FromDIP(30));
    SetDefaultCellAlignment(wxALIGN_INVALID, wxALIGN_CENTRE);
    SetDefaultCellFitMode(wxGridFitMode::Ellipsize());
    SetDefaultCellBackgroundColour(C::SURFACE);
    SetDefaultCellTextColour(C::TEXT);
    SetDefaultCellFont(font(10));
    SetGridLineColour(C::BORDER);
    SetSelectionBackground(C::SELECTED);
    SetSelectionForeground(C::TEXT);
    SetCellHighlightColour(C::BORDER_FOCUS);
    SetDefaultEditor(new SaisieCase);
#ifdef __WXMSW__
    // From right to left, the cells that the toolkit draws apart come out as in a mirror.
    if (GetLayoutDirection() == wxLayout_RightToLeft)
        GetGridWindow()->Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
            // The event is not skipped, so the toolkit does not paint after this, and all that the
            // window shows has to be drawn here. The highlight comes last, or the grid lines would
            // run over its frame.
            wxPaintDC dc(GetGridWindow());
            dc.SetBackground(C::SURFACE);
            dc.Clear();
            PrepareDCFor(dc, m_gridWin);
            const wxRegion region = GetGridWindow()->GetUpdateRegion();
            const auto cases = CalcCellsExposed(region, m_gridWin);
            DrawGridCellArea(dc, cases);
            DrawGridSpace(dc, m_gridWin);
            DrawAllGridWindowLines(dc, region, m_gridWin);
            DrawHighlight(dc, cases);
        });
#endif
    ceder_la_molette(this, this);
}

void Grid::retraduire() {
    Traduit::retraduire();
    // Writes through `wxGrid::` so that a text already translated goes straight to the toolkit,
    // past this class's own SetColLabelValue.
    titres_.retraduire(
        GetNumberCols(), [this](int i) { return GetColLabelValue(i); },
        [this](int i, const wxString& texte) { wxGrid::SetColLabelValue(i, texte); });
}

}  // namespace ui
