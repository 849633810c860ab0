#include "ui/caisse/bande_tactile.h"

using ui::C;

BandeTactile::BandeTactile(wxWindow* parent, std::vector<std::string> choix, std::function<void(int)> action)
    : Controle(parent, {}, {-1, 52}),
      choix_(std::move(choix)),
      action_(std::move(action)) {
    Bind(wxEVT_MOTION, [this](wxMouseEvent& e) {
        if (e.LeftIsDown() && glissement_.suivre(e.GetX())) Refresh();
    });
    Bind(wxEVT_MOUSEWHEEL, [this](wxMouseEvent& e) {
        glissement_.aller(glissement_.decalage() - (e.GetWheelRotation() > 0 ? pas() : -pas()));
        Refresh();
    });
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        const int vers = choisi_ + (e.GetKeyCode() == WXK_RIGHT) - (e.GetKeyCode() == WXK_LEFT);
        if (vers == choisi_ || vers < 0 || vers >= static_cast<int>(choix_.size())) {
            e.Skip();
            return;
        }
        choisir(vers);
        action_(vers);
    });
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        glissement_.mesurer(static_cast<int>(choix_.size()) * pas() - FromDIP(ECART), GetClientSize().x);
        e.Skip();
    });
}

void BandeTactile::choisir(int i) {
    choisi_ = i;
    glissement_.montrer(i * pas(), i * pas() + FromDIP(LARGEUR));
    Refresh();
}

void BandeTactile::presser(const wxMouseEvent& e) {
    Controle::presser(e);
    glissement_.poser(e.GetX());
    vise_ = (e.GetX() + glissement_.decalage()) / pas();
}

void BandeTactile::agir() {
    if (glissement_.glisse() || vise_ < 0 || vise_ >= static_cast<int>(choix_.size())) return;
    choisir(vise_);
    action_(vise_);
}

void BandeTactile::dessiner(vn_theme::Contexte& p) {
    const double large = FromDIP(LARGEUR);
    const wxFont police = ui::bold(11);
    for (std::size_t i = 0; i < choix_.size(); ++i) {
        const double x = static_cast<double>(i) * pas() - glissement_.decalage();
        if (x + large < 0 || x > p.largeur) continue;
        const bool choisi = static_cast<int>(i) == choisi_;
        vn_theme::rounded(*p.gc, x + 1, 1, large - 2, p.hauteur - 2, FromDIP(vn_theme::RADIUS_BUTTON),
                          choisi ? C::ACCENT : C::SURFACE);
        inscrire(p, choix_[i], {x, 0, large, p.hauteur}, police, choisi ? C::ACCENT_TEXT : C::TEXT);
    }
    anneau(p);
}
