#pragma once
// The layout of a sheet's page: fields in rows of twelve parts, under the titles of their sections. A narrow page
// gives every field twice its parts; a wide one sets the sections in two columns.

#include <wx/sizer.h>
#include <vector>

class FieldBox;

class GrilleFiche : public wxSizer {
public:
    struct Place {
        int parts = 12;
        bool extensible = false;  // takes what its row leaves free
        bool nu = false;          // no label above it and no line for errors: it stands level with the fields' own
        bool titre = false;
        bool a_cote = false;              // at the right of the page, where all rows leave it room
        wxSize taille = {0, 0};           // the least that it needs; without a height, what its window asks for
        const FieldBox* champ = nullptr;  // once it is made: a long error needs more in a narrow place
    };

    explicit GrilleFiche(const wxWindow* page) : page_(*page) {}
    void poser(wxWindow* fenetre, Place place);

    int hauteur_pour(int largeur) const { return hauteur_pour(places(), largeur, page_); }
    /// The same for windows that are still to be made.
    static int hauteur_pour(const std::vector<Place>& places, int largeur, const wxWindow& page);
    /// From this width on, there are two columns.
    static int largeur_double(const wxWindow& page);

protected:
    wxSize CalcMin() override;
    void RepositionChildren(const wxSize& minimum) override;

private:
    /// Those of the windows that are shown.
    std::vector<Place> places() const;

    const wxWindow& page_;
    std::vector<Place> places_;
};
