#pragma once
// Painting with the charter (`config/vn_theme.h`): its fonts, and the shapes of which every drawn widget is made.
//
//     vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) {
//         vn_theme::card(*p.gc, 0, 0, p.largeur, p.hauteur);
//     });

#include "config/vn_theme.h"

#include <wx/colour.h>
#include <wx/dcbuffer.h>
#include <wx/font.h>
#include <wx/graphics.h>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vn_theme {

/// The opacity goes from 0 to 1.
wxColour colour(Couleur couleur, double opacite = 1);

// Fonts --------------------------------------------------------------------------------------------------

enum class Poids { MEDIUM = 500, SEMIBOLD = 600, BOLD = 700, BLACK = 900 };

/// Registers the font files for this process and chooses the face. Called once, after the application exists and
/// before its first window. False when no file could be registered.
bool load_fonts();

/// A font in points, whatever the resolution of the screen.
wxFont font_pt(double points, Poids poids = Poids::SEMIBOLD, bool italique = false);

/// The same for the cells of a list, with room for the accents of capitals.
wxFont font_liste(double points);

/// A font for drawn widgets, in pixels at 100 %.
struct Role {
    int px;
    Poids poids;
};
inline constexpr Role SCREEN_TITLE{25, Poids::BLACK};
inline constexpr Role BIG_NUMBER{29, Poids::BLACK};
inline constexpr Role CARD_TITLE{17, Poids::BOLD};
inline constexpr Role BODY{14, Poids::SEMIBOLD};
inline constexpr Role AMOUNT{14, Poids::BOLD};
inline constexpr Role LABEL{13, Poids::SEMIBOLD};
inline constexpr Role TAG{12, Poids::BOLD};
wxFont font(const wxWindow& fenetre, Role role);

// Shapes -------------------------------------------------------------------------------------------------

/// A filled rounded rectangle without outline.
void rounded(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon, const wxColour& fond);
/// The soft navy shadow under a shape. It overhangs by 9 at the sides and 20 below.
void shadow(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon, double force = 1);
/// A white card without border, detached from the background by its shadow.
void card(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon = RADIUS_CARD,
          const wxColour& fond = colour(SURFACE));

/// The ring of what has the keyboard, inside its edge: white within what is blue itself.
void anneau(wxGraphicsContext& gc, const wxRect2DDouble& autour, double rayon = 6, bool sur_bleu = false);

struct Taille {
    double l = 0, h = 0;
};
/// Measures a text; the font and colour serve what is drawn next.
Taille mesurer(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, const wxColour& couleur);
/// The text, ended with "…" where it is wider than its place.
std::string abreger(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, double place);
/// A word cut where a line may end. Chinese has no blanks: it does so after each of its letters, but not before a sign.
std::vector<std::string> en_morceaux(std::string_view mot);
/// The lines of a text in a place of this width.
std::vector<std::string> en_lignes(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, double place);
/// Writes a text in the middle of a place.
void centrer(wxGraphicsContext& gc, std::string_view texte, const wxRect2DDouble& dans, const wxFont& police,
             const wxColour& couleur);

/// A state tag: its size for a text, and drawing it, which gives its width.
wxSize pill_size(wxGraphicsContext& gc, std::string_view texte, const wxFont& police);
double pill(wxGraphicsContext& gc, double x, double y, std::string_view texte, Etat etat, const wxFont& police);

// Painting a widget --------------------------------------------------------------------------------------

/// A buffered drawing over the background of the nearest coloured ancestor, from left to right even in a window
/// that is laid out right to left.
struct Contexte {
    Contexte(wxWindow* fenetre, const wxColour& fond);

    wxAutoBufferedPaintDC dc;
    std::unique_ptr<wxGraphicsContext> gc;
    double largeur, hauteur;

    /// Where a piece begins that stands `depuis_le_bord` from the side where reading starts.
    double x(double depuis_le_bord, double largeur_piece = 0) const {
        return miroir ? largeur - depuis_le_bord - largeur_piece : depuis_le_bord;
    }
    bool miroir;
};

/// Makes `peindre` draw the whole of `fenetre`, again at each change of its size. An error in it is logged.
void a_peindre(wxWindow* fenetre, std::function<void(Contexte&)> peindre, std::optional<Couleur> fond = {});

}  // namespace vn_theme
