#pragma once
// The pages of a PDF, one under the other, in a view that scrolls and zooms. Pages are rendered when they come into
// sight.

#include "impression/document_pdf.h"

#include <wx/bitmap.h>
#include <wx/scrolwin.h>
#include <functional>
#include <map>

class VuePages : public wxScrolledCanvas {
public:
    static constexpr double ZOOM_MIN = 0.25, ZOOM_MAX = 4, ZOOM_PAS = 1.2;

    /// `document` outlives the view. `sur_changement` is called once another page or zoom has been drawn.
    VuePages(wxWindow* parent, const DocumentPdf& document, std::function<void()> sur_changement);

    double zoom() const { return zoom_; }
    /// Within the bounds above; the current page stays.
    void definir_zoom(double zoom);
    /// The zoom at which the widest page fills the view.
    double zoom_largeur() const;

    /// From 0: the one that a command went to, else the one in the middle of the view.
    int page_courante() const;
    void aller_page(int page);
    /// Whether a page has been drawn.
    bool dessinee() const { return !images_.empty(); }

private:
    void disposer();
    void peindre(wxPaintEvent&);
    const wxBitmap& image(int page);
    /// Pixels a point.
    double echelle() const;

    const DocumentPdf& document_;
    std::function<void()> sur_changement_;
    std::pair<int, double> signale_{-1, 0};
    double zoom_ = 1;
    std::vector<wxRect> pages_;       // in scrolled pixels
    std::map<int, wxBitmap> images_;  // at the present zoom
    int visee_ = 0;                   // where a command went, while the view stays at `hauteur_visee_`
    int hauteur_visee_ = -1;
};
