#pragma once
// The layout of a sheet's page: fields in rows of twelve parts, under the titles of their sections. A narrow page
// gives every field twice its parts; a wide one sets the sections in two columns.

#include <wx/sizer.h>
#include <vector>

class GrilleFiche : public wxSizer {
public:
    struct Place {
        int parts = 12;
        bool extensible = false;  // takes what its row leaves free
        bool nu = false;          // no label above it and no line for errors: it stands level with the fields' own
        bool titre = false;
    };
    explicit GrilleFiche(const wxWindow* page) : page_(*page) {}
    void poser(wxWindow* fenetre, Place place);

    int hauteur_pour(int largeur) const;
    /// From this width on, there are two columns.
    static int largeur_double(const wxWindow& page);

protected:
    wxSize CalcMin() override;
    void RepositionChildren(const wxSize& minimum) override;

private:
    struct Case {
        wxSizerItem* item;
        Place place;
        wxRect rect = {};
    };
    struct Bloc {
        std::size_t debut;
        int hauteur = 0;
    };
    std::vector<Case> disposer(int largeur) const;
    int finir_rangee(std::vector<Case>& cases, std::size_t debut, int colonne, int y) const;

    const wxWindow& page_;
    std::vector<Place> places_;
};
