/*
 * Chooses the program's typeface and offers what custom-drawn windows share: fonts, rounded shapes
 * with shadows, pills, and text measured, shortened or wrapped. `load_fonts` sets `face_retenue`
 * and `face_listes`, which the font functions read, so it has to run before the first font is
 * made; until then they use the toolkit's face. `a_peindre` ties a window's paint event to a
 * `Contexte`, whose graphics context the drawing functions then take. Fonts and shadow images are
 * kept in static maps without a lock, so all this belongs to the thread of the interface.
 */
#include "ui/outils/vn_theme.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "ui/outils/i18n_wx.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/fontenum.h>
#include <wx/log.h>
#include <wx/window.h>
#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

namespace vn_theme {

#ifdef __WXMSW__
// Windows shows a box for a sign that a face lacks: cmake/windows/polices adds ours, under this name.
static constexpr const char* FACE_COMPLETE = "Vernalis";
#else
static constexpr const char* FACE_COMPLETE = FACE;
#endif
static wxString face_retenue;  // empty: the toolkit's own
static wxString face_listes;   // empty: that of other texts
#ifdef __WXGTK__
// The toolkit cuts the cells of a list at the height that their font says: outils/polices_des_listes.
static constexpr const char *FACE_LISTES = "VernalisListes",
                            *POLICES_LISTES[] = {"assets/polices/listes/VernalisListes-Semibold.ttf",
                                                 "assets/polices/listes/VernalisListes-Bold.ttf"};
#endif

// `opacite` goes from 0 to 1, and more would not fit the byte: the 0.009 of a shadow layer becomes
// 2 out of 255.
wxColour colour(Couleur c, double opacite) {
    return {c.r, c.v, c.b, static_cast<unsigned char>(std::nearbyint(opacite * 255))};
}

bool load_fonts() {
    // Silences the toolkit's messages until the function returns: a font that fails to load only
    // leads to another choice below.
    const wxLogNull silence;
    bool enregistree = false;
    for (const char* fichier : FICHIERS_POLICE) {
#ifdef __WXMSW__
        const auto chemin =
            chemins::bibliotheque(remplacer(std::filesystem::path(fichier).filename().string(), FACE, FACE_COMPLETE).c_str());
#else
        const auto chemin = resource_path(fichier);
#endif
        // `|=` evaluates its right side even when a font was registered already, so each file gets
        // its turn; one success is enough for the face to be retained.
        enregistree |= std::filesystem::exists(chemin) && wxFont::AddPrivateFont(en_wx(fichiers::en_texte(chemin)));
    }
#ifdef __WXGTK__
    // The list face counts only if all its files load. Otherwise `face_listes` stays empty and
    // `font_liste` falls back on `font_pt`.
    if (std::ranges::all_of(POLICES_LISTES, [](const char* fichier) {
            return wxFont::AddPrivateFont(en_wx(fichiers::en_texte(resource_path(fichier))));
        }))
        face_listes = en_wx(FACE_LISTES);
#endif
    const wxString lato = en_wx(FACE_COMPLETE), autre = en_wx(FALLBACK_FACE);
    // Our face is taken when a file was registered just now or the system has it installed, then
    // the fallback if installed, else none.
    face_retenue = enregistree || wxFontEnumerator::IsValidFacename(lato) ? lato
                   : wxFontEnumerator::IsValidFacename(autre)             ? autre
                                                                          : wxString();
    return enregistree;
}

#ifdef __WXMSW__
/// It has other alphabets in faces of its own.
static const char* face_de_l_alphabet() {
    const std::string langue = langues::langue();
    return langue == "ar" ? "Segoe UI" : langue == "zh" ? "Microsoft YaHei UI" : nullptr;
}
#endif

/// Windows asks the screen for its density at each font that is made: each is made once.
static const wxFont& faite(const wxFontInfo& info) {
    using Cle = std::tuple<double, int, int, wxFontStyle, wxString>;
    static auto& polices = *new std::map<Cle, wxFont>;  // for as long as the program runs
    // The lookup adds an invalid font for a new key, which the next line fills. Whatever
    // distinguishes two fonts must be in the key: an underline asked for in `info`, for instance,
    // would be ignored if the same font without it came first.
    wxFont& faite = polices[{info.GetFractionalPointSize(), info.GetPixelSize().y, info.GetNumericWeight(), info.GetStyle(),
                             info.GetFaceName()}];
    if (!faite.IsOk()) faite = info;
    return faite;
}

static wxFont police(wxFontInfo info, Poids poids) {
#ifdef __WXMSW__
    if (const char* face = face_de_l_alphabet()) return faite(info.FaceName(en_wx(face)).Weight(static_cast<int>(poids)));
    // Windows knows two weights of a face, and the others as faces of their own.
    if (face_retenue == en_wx(FACE_COMPLETE) && poids != Poids::BOLD) {
        // Bold is asked of the base face by its weight, further down; a weight that isn't black or
        // semibold becomes medium here.
        const char* nom = poids == Poids::BLACK ? " black" : poids == Poids::SEMIBOLD ? " semibold" : " medium";
        return faite(info.FaceName(face_retenue + en_wx(nom)));
    }
#endif
    if (!face_retenue.empty()) info.FaceName(face_retenue);
    return faite(info.Weight(static_cast<int>(poids)));
}

wxFont font_pt(double points, Poids poids, bool italique) {
    return police(wxFontInfo(points).Italic(italique), poids);
}

wxFont font_liste(double points) {
    if (face_listes.empty()) return font_pt(points);
    return wxFontInfo(points).FaceName(face_listes).Weight(static_cast<int>(Poids::SEMIBOLD));
}

// The size is a height in pixels, scaled for the window; the width of 0 leaves the letters their
// natural proportions.
wxFont font(const wxWindow& fenetre, Role role) {
    return police(wxFontInfo(wxSize(0, ui::a_l_echelle(fenetre, role.px))), role.poids);
}

// The radius stops at half the shorter side: 50 asked for a shape of 100 × 20 becomes 10. The
// early return also keeps the bounds of `clamp` in order.
void rounded(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon, const wxColour& fond) {
    if (w <= 0 || h <= 0) return;
    gc.SetPen(*wxTRANSPARENT_PEN);
    gc.SetBrush(wxBrush(fond));
    gc.DrawRoundedRectangle(x, y, w, h, std::clamp(rayon, 0.0, std::min(w, h) / 2));
}

/// Thin layers, from the shape outwards: fewer would show as steps.
static void ombrer(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon, double force) {
    // Twelve layers pile up, densest near the shape. The largest reaches 9 to the left and right
    // and 19.5 below, but nothing above, so the shadow falls downwards; DEBORD in `shadow` has to
    // hold it.
    for (double s = 18; s > 0; s -= 1.5)
        rounded(gc, x - s / 2, y + s / 12, w + s, h + s, rayon + s / 2, colour(NAVY, 0.009 * force));
}

void shadow(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon, double force) {
    // So many layers as large as a card keep the screen's server busy. A small one is drawn once: each has its corners, and
    // between them its sides made longer.
    constexpr int DEBORD = 20;
    // With a radius of 12, `coin` is 32 and the small image 65 wide: two corners and one pixel
    // between them to stretch. For a card of 300, `largeur` is 276, and 32 + 276 + 32 makes the
    // 340 of the card with 20 on each side. A shape too small for its two corners is drawn
    // directly.
    const int coin = DEBORD + static_cast<int>(std::ceil(rayon)), cote = 2 * coin + 1;
    const int largeur = static_cast<int>(w) + 2 * (DEBORD - coin), hauteur = static_cast<int>(h) + 2 * (DEBORD - coin);
    if (largeur <= 0 || hauteur <= 0) return ombrer(gc, x, y, w, h, rayon, force);

    static std::map<std::pair<double, double>, wxImage> petites;
    // The size of the card isn't in the key, since it only changes how far the sides are
    // stretched.
    wxImage& petite = petites[{rayon, force}];
    if (!petite.IsOk()) {
        petite.Create(cote, cote);
        petite.InitAlpha();
        // `InitAlpha` makes a new image opaque, so it is cleared to transparent before the layers
        // are drawn.
        std::fill_n(petite.GetAlpha(), cote * cote, 0);
        const std::unique_ptr<wxGraphicsContext> dessin(wxGraphicsContext::Create(petite));
        ombrer(*dessin, DEBORD, DEBORD, cote - 2 * DEBORD, cote - 2 * DEBORD, rayon, force);
        // The drawing reaches the image when the context is flushed or destroyed, which has to
        // happen before pieces are cut from it.
        dessin->Flush();
    }
    // `de` and `combien` cut the small image into corner, middle pixel and corner; the arrays
    // below say where each piece goes and how large it becomes.
    const int de[] = {0, coin, coin + 1}, combien[] = {coin, 1, coin};
    const int colonnes[] = {0, coin, coin + largeur}, larges[] = {coin, largeur, coin};
    const int rangees[] = {0, coin, coin + hauteur}, hautes[] = {coin, hauteur, coin};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            if (i == 1 && j == 1) continue;  // below the shape itself
            const wxImage morceau = petite.GetSubImage({de[i], de[j], combien[i], combien[j]}).Scale(larges[i], hautes[j]);
            gc.DrawBitmap(gc.CreateBitmapFromImage(morceau), x - DEBORD + colonnes[i], y - DEBORD + rangees[j], larges[i],
                          hautes[j]);
        }
}

void card(wxGraphicsContext& gc, double x, double y, double w, double h, double rayon, const wxColour& fond) {
    shadow(gc, x, y, w, h, rayon);
    rounded(gc, x, y, w, h, rayon, fond);
}

void anneau(wxGraphicsContext& gc, const wxRect2DDouble& autour, double rayon, bool sur_bleu) {
    // The pen is 2 thick and centred on its path, so a ring drawn 1 inside has its outer edge
    // exactly on the rectangle. On blue it lies further in, with a smaller radius to follow the
    // curve.
    const double retrait = sur_bleu ? 4 : 1;
    gc.SetPen(wxPen(colour(sur_bleu ? SURFACE : BLUE), 2));
    gc.SetBrush(*wxTRANSPARENT_BRUSH);
    gc.DrawRoundedRectangle(autour.m_x + retrait, autour.m_y + retrait, autour.m_width - 2 * retrait,
                            autour.m_height - 2 * retrait, sur_bleu ? rayon - 3 : rayon);
}

// Leaves `police` and `couleur` set in the context: `centrer` and `pill` draw right after it and
// rely on that.
Taille mesurer(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, const wxColour& couleur) {
    Taille t;
#ifdef __WXGTK__
    // The context would ask the screen's server for the density, which fonts do without here, and wait for it at each text.
    gc.SetFont(gc.GetRenderer()->CreateFont(police, couleur));
#else
    gc.SetFont(police, couleur);
#endif
    gc.GetTextExtent(en_wx(texte), &t.l, &t.h);
    return t;
}

std::string abreger(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, double place) {
    const auto tient = [&](const std::string& court) { return mesurer(gc, court, police, *wxBLACK).l <= place; };
    const std::size_t lettres = nb_caracteres(texte);
    if (lettres < 2 || tient(std::string(texte))) return std::string(texte);
    const auto coupe = [&](std::size_t n) { return std::string(rogner(premiers_caracteres(texte, n))) + "…"; };
    // The longest beginning that fits, one letter at least.
    std::size_t n = 1;
    // Halves the gap between `n`, which fits or is 1, and `trop`, which doesn't. If 6 letters of
    // 10 fit, it tries 5, 7 and 6, and stops with `n` at 6.
    for (std::size_t trop = lettres; trop - n > 1;) {
        const std::size_t milieu = (n + trop) / 2;
        (tient(coupe(milieu)) ? n : trop) = milieu;
    }
    return coupe(n);
}

// Cuts a word where Chinese may change lines: before and after each ideograph, but not before a
// punctuation mark, which stays with what it follows. 中文，好 gives 中, 文， and 好; a Latin word stays
// whole.
std::vector<std::string> en_morceaux(std::string_view mot) {
    const auto chinois = [](char32_t c) { return c >= 0x2E80 && c < 0xA000 && (c < 0x3000 || c > 0x303F); };
    std::vector<std::string> morceaux = {""};
    char32_t avant = 0;
    for (const char32_t c : en_points(mot)) {
        const bool signe = (c >= 0x3000 && c <= 0x303F) || c >= 0xFF00;
        if (avant && !signe && (chinois(c) || chinois(avant) || avant >= 0xFF00)) morceaux.emplace_back();
        morceaux.back() += en_utf8(std::u32string_view(&c, 1));
        avant = c;
    }
    return morceaux;
}

// Fills each line as far as it goes. `blanc` is a space before the first piece of a word and
// nothing before the next ones, so a cut word is joined again without gaps. A piece wider than
// `place` gets a line of its own and sticks out; the result has at least one line.
std::vector<std::string> en_lignes(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, double place) {
    std::vector<std::string> lignes = {""};
    for (const auto& mot : mots_de_ligne(texte))
        for (const char* blanc = " "; const auto& morceau : en_morceaux(mot)) {
            const std::string plus_longue = lignes.back().empty() ? morceau : lignes.back() + blanc + morceau;
            if (lignes.back().empty() || mesurer(gc, plus_longue, police, *wxBLACK).l <= place)
                lignes.back() = plus_longue;
            else
                lignes.push_back(morceau);
            blanc = "";
        }
    return lignes;
}

void centrer(wxGraphicsContext& gc, std::string_view texte, const wxRect2DDouble& dans, const wxFont& police,
             const wxColour& couleur) {
    const Taille t = mesurer(gc, texte, police, couleur);
    gc.DrawText(ui::a_lire(texte), dans.m_x + (dans.m_width - t.l) / 2, dans.m_y + (dans.m_height - t.h) / 2);
}

// The same measures as in `pill`, rounded up so that a window of this size holds it; the two must
// change together.
wxSize pill_size(wxGraphicsContext& gc, std::string_view texte, const wxFont& police) {
    const Taille t = mesurer(gc, texte, police, *wxBLACK);
    return {static_cast<int>(std::ceil(t.l + 1.4 * t.h)), static_cast<int>(std::ceil(1.6 * t.h))};
}

double pill(wxGraphicsContext& gc, double x, double y, std::string_view texte, Etat etat, const wxFont& police) {
    const Teinte teinte = tag(etat);
    const Taille t = mesurer(gc, texte, police, colour(teinte.texte));
    // The margins follow the height of the text, 0.7 of it on each side and 0.3 above and below: a
    // text of 40 × 15 gives a pill of 61 × 24.
    const double largeur = t.l + 1.4 * t.h, hauteur = 1.6 * t.h;
    rounded(gc, x, y, largeur, hauteur, hauteur / 2, colour(teinte.fond));
    gc.DrawText(ui::a_lire(texte), x + 0.7 * t.h, y + 0.3 * t.h);
    return largeur;
}

Contexte::Contexte(wxWindow* fenetre, const wxColour& fond)
    : dc(fenetre),
      miroir(fenetre->GetLayoutDirection() == wxLayout_RightToLeft) {
    const wxSize taille = fenetre->GetClientSize();
    largeur = taille.x, hauteur = taille.y;
    dc.SetBackground(wxBrush(fond));
    dc.Clear();
    gc.reset(wxGraphicsContext::Create(dc));
    // The toolkit mirrors the whole drawing, its letters too.
    if (miroir) gc->ConcatTransform(gc->CreateMatrix(-1, 0, 0, 1, largeur, 0));
}

// The nearest ancestor with a background of its own gives the colour, so that what surrounds a
// rounded shape blends into it.
static wxColour fond_hors(const wxWindow* fenetre) {
    for (const wxWindow* f = fenetre->GetParent(); f; f = f->GetParent())
        if (f->UseBackgroundColour()) return f->GetBackgroundColour();
    return colour(SURFACE);
}

void a_peindre(wxWindow* fenetre, std::function<void(Contexte&)> peindre, std::optional<Couleur> fond) {
    fenetre->SetBackgroundStyle(wxBG_STYLE_PAINT);
    fenetre->Bind(wxEVT_PAINT, [=, peindre = std::move(peindre)](wxPaintEvent&) {
        sans_echec("ui.outils.vn_theme", [&] {
            // The background is looked up at each paint, so a parent that changes colour is
            // followed.
            Contexte contexte(fenetre, fond ? colour(*fond) : fond_hors(fenetre));
            peindre(contexte);
        });
    });
    fenetre->Bind(wxEVT_SIZE, [fenetre](wxSizeEvent& e) {
        // The drawing depends on the whole size, so repainting only the newly uncovered part would
        // leave remains of the old one.
        fenetre->Refresh();
        e.Skip();
    });
}

}  // namespace vn_theme
