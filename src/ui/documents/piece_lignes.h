#pragma once
// The lines of a document as its window lists them: titles, subtotals, and the components that their article hides.

#include "services/documents/sections_documents.h"
#include "ui/documents/piece_bande.h"
#include "ui/outils/liste_colonnes.h"

#include <set>

class PieceLignes : public ListeColonnes {
public:
    PieceLignes(wxWindow* parent, std::vector<ColonnePiece> montrees);

    /// The components of the lines in `masquees` stay out of sight.
    void montrer(const std::vector<LigneDocument>& lignes, const std::set<std::int64_t>& masquees = {});

    /// What is shown at a place; null beyond the last one.
    const sections_documents::Entree* entree(long place) const;
    /// The selected line; null without one, and on a subtotal.
    const LigneDocument* choisie() const;
    void choisir(std::int64_t id);

protected:
    std::string col_text(long place, int colonne) const override;
    wxColour couleur_ligne(long place) const override;
    bool ligne_en_gras(long place) const override;
    void on_col_click(int) override {}

private:
    const std::vector<ColonnePiece> montrees_;
    std::vector<LigneDocument> lignes_;
    std::vector<sections_documents::Entree> entrees_;
};
