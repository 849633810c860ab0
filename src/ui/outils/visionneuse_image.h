#pragma once
// A picture of a file on screen, upright: whole at first, then as near as one wants, by the keyboard, the wheel or the mouse.

#include "ui/outils/ecran.h"
#include "ui/outils/widgets.h"

#include <wx/image.h>
#include <filesystem>

/// The picture of a file; invalid when it can't be read. With `cote_utile`, no more of it than this longest side needs.
wxImage lire_image(const std::filesystem::path& fichier, int cote_utile = 0);

class ToileImage : public wxScrolledCanvas, public ecran::DefilementLibre {
public:
    ToileImage(wxWindow* parent, wxImage image, std::function<void(double zoom)> sur_zoom);

    double zoom() const { return zoom_; }
    /// The whole picture, never larger than it is; it follows the size of the window until another zoom is chosen.
    void ajuster();
    /// The point of the picture under `autour` stays there: the middle of the window by default.
    void definir_zoom(double zoom, wxPoint autour = wxDefaultPosition);
    void zoomer(double facteur, wxPoint autour = wxDefaultPosition) { definir_zoom(zoom_ * facteur, autour); }

    static constexpr double PAS = 1.25, ZOOM_MIN = 0.05, ZOOM_MAX = 16;

private:
    double zoom_ajuste() const;
    void appliquer(double zoom, wxPoint autour);
    wxSize taille() const;
    wxPoint marge() const;  // around a picture smaller than the window
    void peindre();
    void sur_souris(wxMouseEvent& e);

    const wxImage image_;
    const std::function<void(double)> sur_zoom_;
    double zoom_ = 1;
    bool ajustee_ = true;
    wxBitmap reduite_;
    double zoom_reduite_ = 0;
    struct {
        wxPoint souris, vue;
    } saisie_;
};

class VisionneuseImage : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    /// Titled by the name of the file unless told.
    VisionneuseImage(wxWindow* parent, const std::filesystem::path& fichier, std::string_view titre = {});

private:
    void sur_touche(wxKeyEvent& e);

    ToileImage* toile_;
};
