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
        int descente = 0;         // beside fields: the height of their labels, for a widget that has none
        bool titre = false;
    };
    void poser(wxWindow* fenetre, Place place);

    int hauteur_pour(int largeur) const;
    /// From this width on, there are two columns.
    static int largeur_double();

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
    static int finir_rangee(std::vector<Case>& cases, std::size_t debut, int colonne, int y);

    std::vector<Place> places_;
};
