/*
 * Draws one article of the catalogue as a touch tile and passes its code to action_ when it is
 * pressed. mettre sets the whole content, and mettre_photo may bring the photo later; both ask for
 * a repaint, and dessiner then shares the height between photo, name and price. The scaled photo
 * is kept in reduite_ with its size in place_, and is dropped when the photo changes.
 */
#include "ui/caisse/tuile_article.h"

#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C;
using vn_theme::mesurer;

static constexpr int MARGE = 10, PHOTO_MINI = 28;

TuileArticle::TuileArticle(wxWindow* parent, std::function<void(const std::string&)> action, wxSize taille)
    : Controle(parent, {}, taille),
      action_(std::move(action)) {}

void TuileArticle::mettre(Contenu contenu) {
    // Compares pointers, not pixels: a new price or stock with the same shared photo keeps the
    // scaled bitmap.
    const Photo avant = contenu_.photo;
    contenu_ = std::move(contenu);
    if (contenu_.photo != avant) reduite_ = wxBitmap();
    SetLabelText(contenu_.article.designation);
    Refresh();
}

void TuileArticle::mettre_photo(Photo photo) {
    if (contenu_.photo == photo) return;
    contenu_.photo = std::move(photo);
    reduite_ = wxBitmap();
    Refresh();
}

void TuileArticle::agir() {
    if (IsEnabled() && !contenu_.article.code.empty()) action_(std::string(contenu_.article.code));
}

std::optional<double> TuileArticle::dessiner_photo(vn_theme::Contexte& p, double bande) {
    const double marge = FromDIP(MARGE), large = p.largeur - 2 * marge;
    // The smaller ratio keeps the proportions and fits both ways: 400 x 300 in a room of 200 x 90
    // gives min(0.5, 0.3), so 120 x 90, centred below.
    const double echelle = std::min(large / contenu_.photo->GetWidth(), bande / contenu_.photo->GetHeight());
    const double l = contenu_.photo->GetWidth() * echelle, h = contenu_.photo->GetHeight() * echelle;
    // Scaling at high quality is slow, so it is done again only without a bitmap or at another
    // size. A side that rounds down to 0 cannot be scaled, and the caller then draws the name
    // alone.
    if (const wxSize place(static_cast<int>(l), static_cast<int>(h)); !reduite_.IsOk() || place != place_) {
        if (place.x < 1 || place.y < 1) return {};
        reduite_ = wxBitmap(contenu_.photo->Scale(place.x, place.y, wxIMAGE_QUALITY_HIGH));
        place_ = place;
    }
    p.gc->DrawBitmap(reduite_, marge + (large - l) / 2, marge + (bande - h) / 2, l, h);
    return marge + bande + FromDIP(4);
}

void TuileArticle::dessiner(vn_theme::Contexte& p) {
    const auto& article = contenu_.article;
    if (article.code.empty()) return;
    auto& gc = *p.gc;
    const double marge = FromDIP(MARGE), large = p.largeur - 2 * marge;
    vn_theme::rounded(gc, 2, 2, p.largeur - 4, p.hauteur - 4, FromDIP(vn_theme::RADIUS_CARD),
                      enfonce() ? C::BG_STRONG : C::SURFACE);

    const wxFont nom = ui::bold(11), prix = ui::black(13);
    const double ligne = mesurer(gc, "0", nom, C::TEXT).h;
    const double haut_prix = mesurer(gc, "0", prix, C::ACCENT_HOVER).h;
    double y = marge;
    const double place = p.hauteur - 2 * marge - haut_prix - FromDIP(4);
    // Between one and three lines, as height allows: 50 over lines of 18 gives 2.
    auto lignes =
        tactile::couper(gc, article.designation, nom, large, static_cast<std::size_t>(std::clamp(place / ligne, 1.0, 3.0)));
    // Tries the name on two lines, then on one, and keeps the first that leaves the photo its
    // minimum height. At 100 % with a place of 60 and lines of 18, two lines leave 16, too little,
    // and one leaves 34. If neither does, the name cut above stays.
    if (contenu_.photo)
        for (const std::size_t maximum : {2, 1}) {
            const auto essai = tactile::couper(gc, article.designation, nom, large, maximum);
            const double bande = place - FromDIP(8) - ligne * static_cast<double>(essai.size());
            if (bande < FromDIP(PHOTO_MINI)) continue;
            if (const auto dessous = dessiner_photo(p, bande)) {
                y = *dessous;
                lignes = essai;
            }
            break;
        }
    mesurer(gc, "0", nom, C::TEXT);
    for (const auto& texte : lignes) {
        gc.DrawText(ui::a_lire(texte), p.x(marge, mesurer(gc, texte, nom, C::TEXT).l), y);
        y += ligne;
    }
    const auto t = mesurer(gc, contenu_.prix, prix, C::ACCENT_HOVER);
    const double bas = p.hauteur - marge;
    gc.DrawText(ui::a_lire(contenu_.prix), p.x(marge, t.l), bas - t.h);
    if (contenu_.stock) {
        const bool rupture = *contenu_.stock <= 0;
        const std::string quantite = affichage::quantite(*contenu_.stock);
        const wxFont petit = ui::font(9);
        const wxColour& couleur = rupture ? C::WARNING_TEXT : C::TEXT2;
        std::string texte = rupture ? tr("Rupture") : tr("Stock {quantite}", {{"quantite", quantite}});
        auto s = mesurer(gc, texte, petit, couleur);
        // Falls back to the bare quantity when the full wording would run into the price on the
        // same line.
        if (!rupture && s.l > large - t.l - FromDIP(6)) s = mesurer(gc, texte = quantite, petit, couleur);
        gc.DrawText(ui::a_lire(texte), p.x(p.largeur - marge - s.l, s.l), bas - s.h - FromDIP(1));
    }
    anneau(p);
}
