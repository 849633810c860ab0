#pragma once
// A read-only table that looks like the lists, for screens that colour single cells. It fills as `TbListCtrl` does.

#include "base/value.h"
#include "ui/outils/liste_colonnes.h"

class TbGrid : public ui::Grid {
public:
    explicit TbGrid(wxWindow* parent);

    /// This column takes the free width; the last one, until it is told.
    void set_stretch_column(int colonne) { extensible_ = colonne; }
    /// Columns widen to hold their texts whole, but for the one that stretches. Without any row it says `vide`, translated.
    void populate(const std::vector<ListeColonnes::Colonne>& colonnes, const std::vector<std::vector<Value>>& lignes,
                  const std::string& vide = {});

    /// Adds a row at the end, whatever the position, and gives its own.
    int InsertItem(int position, std::string_view texte);
    void SetItem(int ligne, int colonne, std::string_view texte);
    void DeleteAllItems();

protected:
    wxPen GetColGridLinePen(int colonne) override;

private:
    void etirer();

    int extensible_ = -1;
    bool vide_ = false;  // its one row says why, on as many lines as it takes
};
