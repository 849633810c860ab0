/*
 * Sets up a wxGrid for reading only and refills it in one go. populate rebuilds the columns,
 * writes the cells and fits the widths to the contents; etirer then gives the free width to one
 * column, later through CallAfter and again after each change of size. Both rely on extensible_,
 * and on vide_, which marks a grid whose first row holds a message instead of data.
 */
#include "ui/outils/tb_grid.h"

using ui::C;

namespace {

constexpr int HAUTEUR = 28, LARGEUR_MIN = 60;

int cote(Alignement alignement) {
    return alignement == Alignement::DROITE ? wxALIGN_RIGHT : alignement == Alignement::CENTRE ? wxALIGN_CENTRE : wxALIGN_LEFT;
}

}  // namespace

TbGrid::TbGrid(wxWindow* parent) : Grid(parent, 0, {}) {
    EnableEditing(false);
    DisableDragColSize();
    DisableDragRowSize();
    DisableDragGridSize();
    HideRowLabels();
    SetColLabelSize(FromDIP(HAUTEUR));
    SetDefaultRowSize(FromDIP(HAUTEUR));
    SetSelectionMode(wxGridSelectRows);
    SetDefaultCellFont(ui::font(10));
    SetDefaultCellAlignment(wxALIGN_LEFT, wxALIGN_CENTRE);
    SetColLabelAlignment(wxALIGN_LEFT, wxALIGN_CENTRE);
    // Only the lines between rows show, and no frame around the current cell.
    EnableGridLines(true);
    SetCellHighlightPenWidth(0);
    SetCellHighlightROPenWidth(0);
    // Put off until the grid has handled the event itself, which e.Skip() allows, so that etirer
    // reads a settled client width.
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        CallAfter([this] { etirer(); });
        e.Skip();
    });
}

wxPen TbGrid::GetColGridLinePen(int) {
    return wxPen(C::SURFACE);
}

// In 800 pixels, beside columns of 90 and 110, the stretched one gets 600. If 60 DIP or less is
// left, it keeps its width. The message of an empty grid is measured afterwards, since its line
// breaks depend on the total width.
void TbGrid::etirer() {
    const int colonne = extensible_ >= 0 ? extensible_ : GetNumberCols() - 1;
    if (colonne < 0 || colonne >= GetNumberCols()) return;
    int libre = GetClientSize().x;
    for (int i = 0; i < GetNumberCols(); ++i)
        if (i != colonne) libre -= GetColSize(i);
    if (libre > FromDIP(LARGEUR_MIN)) SetColSize(colonne, libre);
    if (!vide_) return;
    int largeur = 0;
    for (int i = 0; i < GetNumberCols(); ++i) largeur += GetColSize(i);
    wxClientDC dc(this);
    const auto attribut = GetCellAttrPtr(0, 0);
    SetRowSize(0, std::max(FromDIP(HAUTEUR),
                           wxGridCellAutoWrapStringRenderer().GetBestHeight(*this, *attribut, dc, 0, 0, largeur) + FromDIP(8)));
}

void TbGrid::populate(const std::vector<ListeColonnes::Colonne>& colonnes, const std::vector<std::vector<Value>>& lignes,
                      const std::string& vide) {
    BeginBatch();
    if (GetNumberCols() > 0) DeleteCols(0, GetNumberCols());
    AppendCols(static_cast<int>(colonnes.size()));
    for (int i = 0; i < std::ssize(colonnes); ++i) {
        SetColLabelValue(i, colonnes[i].titre);
        SetColSize(i, FromDIP(colonnes[i].largeur));
        // The grid takes ownership of the attribute, so it is not released here.
        auto* attribut = new wxGridCellAttr;
        attribut->SetAlignment(cote(colonnes[i].alignement), wxALIGN_CENTRE);
        SetColAttr(i, attribut);
    }
    DeleteAllItems();
    AppendRows(static_cast<int>(lignes.size()));
    // Cells beyond the last column are ignored, and a short row leaves its last cells empty.
    for (int i = 0; i < std::ssize(lignes); ++i)
        for (int j = 0; j < std::ssize(lignes[i]) && j < GetNumberCols(); ++j) SetItem(i, j, lignes[i][j].texte());
    for (int i = 0; i < std::ssize(colonnes); ++i)
        if (i != extensible_) {
            // The widest of contents, heading and requested width wins: 120 for a text, 70 + 20
            // for its heading and 90 requested give 120.
            AutoSizeColumn(i, false);
            wxClientDC dc(this);
            dc.SetFont(GetLabelFont());
            const int titre = dc.GetTextExtent(GetColLabelValue(i)).x + FromDIP(20);
            SetColSize(i, std::max({GetColSize(i), titre, FromDIP(colonnes[i].largeur)}));
        }
    // The message goes in after the columns are sized, or a long one would widen the first column.
    vide_ = lignes.empty() && !vide.empty();
    if (vide_) {
        InsertItem(0, vide);
        SetCellRenderer(0, 0, new wxGridCellAutoWrapStringRenderer);
        SetCellSize(0, 0, 1, GetNumberCols());
        SetCellTextColour(0, 0, C::TEXT2);
    }
    EndBatch();
    CallAfter([this] { etirer(); });
}

int TbGrid::InsertItem(int, std::string_view texte) {
    AppendRows(1);
    SetItem(GetNumberRows() - 1, 0, texte);
    return GetNumberRows() - 1;
}

void TbGrid::SetItem(int ligne, int colonne, std::string_view texte) {
    SetCellValue(ligne, colonne, en_wx(texte));
}

void TbGrid::DeleteAllItems() {
    if (GetNumberRows() > 0) DeleteRows(0, GetNumberRows());
}
