/*
 * Paints the touch controls and turns mouse, keyboard and button events into a single call,
 * agir(). A mouse press arms the control, and only a release inside it while still armed runs the
 * action; keys and wxEVT_BUTTON go to agir() directly. One deadline shared by all controls makes
 * them deaf to presses for a moment after ignorer_l_elan(). Glissement is separate arithmetic for
 * scrolling: poser() marks where the finger lands, then suivre() tells whether it still presses or
 * already drags.
 */
#include "ui/caisse/tactile.h"

#include "base/textes.h"
#include "ui/outils/application.h"
#include "ui/outils/modale.h"
#include "utils/langues.h"

#include <chrono>

using ui::C;

namespace tactile {

std::vector<std::string> couper(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, double largeur,
                                std::size_t lignes_max) {
    auto lignes = vn_theme::en_lignes(gc, texte, police, largeur);
    if (lignes.size() > lignes_max) {
        lignes.resize(lignes_max);
        // The added "…" may push the line past the width, so shortening comes after it. The pass
        // over every line also catches a single word too wide for the place.
        lignes.back() += "…";
    }
    for (auto& ligne : lignes) ligne = vn_theme::abreger(gc, ligne, police, largeur);
    return lignes;
}

// Starts at the epoch of the clock, so presses count until ignorer_l_elan() is first called.
static std::chrono::steady_clock::time_point fin_de_l_elan;

void ignorer_l_elan() {
    constexpr std::chrono::milliseconds ELAN{300};
    // A press 250 ms later is ignored, one 350 ms later counts. Only presser() looks at this
    // deadline; the keyboard does not wait.
    fin_de_l_elan = std::chrono::steady_clock::now() + ELAN;
}

// The base ---------------------------------------------------------------------------------------------------

Controle::Controle(wxWindow* parent, ui::Action action, wxSize taille)
    : Traduit(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxWANTS_CHARS | wxBORDER_NONE),
      action_(std::move(action)) {
    SetMinSize(FromDIP(taille));
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) {
        if (p.largeur > 4 && p.hauteur > 4) dessiner(p);
    });
    // The second press of two quick ones is a press like any other.
    for (const auto& evenement : {wxEVT_LEFT_DOWN, wxEVT_LEFT_DCLICK}) Bind(evenement, [this](wxMouseEvent& e) { presser(e); });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) { relacher(e); });
    // Sliding off disarms for good: coming back with the finger still down does not arm it again.
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) {
        if (std::exchange(enfonce_, false)) Refresh();
    });
    Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { agir(); });
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) { sur_touche(e); });
    for (const auto& evenement : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
        Bind(evenement, [this](wxFocusEvent& e) { Refresh(), e.Skip(); });
}

bool Controle::Enable(bool actif) {
    const bool change = Traduit::Enable(actif);
    if (change) Refresh();
    return change;
}

void Controle::presser(const wxMouseEvent&) {
    // The whole gesture is judged at its start. A press refused here leaves enfonce_ false, so its
    // release does nothing even after the deadline.
    enfonce_ = IsEnabled() && std::chrono::steady_clock::now() > fin_de_l_elan;
    Refresh();
}

void Controle::relacher(const wxMouseEvent& e) {
    // The exchange stands first so that the control is disarmed wherever the release falls.
    const bool du = std::exchange(enfonce_, false) && GetClientRect().Contains(e.GetPosition());
    Refresh();
    // Must stay last: the action may destroy this control, and no member may be touched
    // afterwards.
    if (du) agir();
}

void Controle::agir() {
    if (!IsEnabled() || !action_) return;
    const ui::Action action = action_;  // which may outlive this control
    action();
}

void Controle::sur_touche(wxKeyEvent& e) {
    switch (e.GetKeyCode()) {
        case WXK_SPACE:
        case WXK_RETURN:
        case WXK_NUMPAD_ENTER: agir(); break;
        // wxWANTS_CHARS brings Tab here as a plain key, so moving the focus has to be done by
        // hand.
        case WXK_TAB: Navigate(e.ShiftDown() ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward); break;
        default: e.Skip();
    }
}

void Controle::anneau(vn_theme::Contexte& p, bool sur_bleu) const {
    if (HasFocus() && ui::au_clavier())
        vn_theme::anneau(*p.gc, {0, 0, p.largeur, p.hauteur}, FromDIP(vn_theme::RADIUS_BUTTON), sur_bleu);
}

void Controle::inscrire(vn_theme::Contexte& p, std::string_view texte, const wxRect2DDouble& dans, wxFont police,
                        const wxColour& couleur) const {
    const double place = dans.m_width - FromDIP(12);
    // Known by its first character alone: "12,50" shrinks point by point, down to 7, while
    // "-12,50" is treated as ordinary text.
    const bool montant = !texte.empty() && texte.front() >= '0' && texte.front() <= '9';  // smaller rather than cut
    while (montant && police.GetPointSize() > 7 && vn_theme::mesurer(*p.gc, texte, police, couleur).l > place)
        police.SetPointSize(police.GetPointSize() - 1);
    const auto lignes = couper(*p.gc, texte, police, place, 2);
    const double hauteur = vn_theme::mesurer(*p.gc, "0", police, couleur).h;
    // Centres the block of lines: in a place 56 high, two lines of 16 start at 12 and 28.
    double y = dans.m_y + (dans.m_height - hauteur * static_cast<double>(lignes.size())) / 2;
    for (const auto& ligne : lignes) {
        vn_theme::centrer(*p.gc, ligne, {dans.m_x, y, dans.m_width, hauteur}, police, couleur);
        y += hauteur;
    }
}

wxString Controle::lire(ui::Cle cle) const {
    return cle == ui::Cle::LABEL ? libelle_ : Traduit::lire(cle);
}

void Controle::ecrire(ui::Cle cle, const wxString& texte) {
    if (cle != ui::Cle::LABEL) {
        Traduit::ecrire(cle, texte);
        return;
    }
    if (libelle_ == texte) return;
    libelle_ = texte;
    Refresh();
}

// Buttons ----------------------------------------------------------------------------------------------------

Bouton::Bouton(wxWindow* parent, std::string_view libelle, ui::Action action, Options options)
    : Controle(parent, std::move(action), options.taille),
      options_(std::move(options)) {
    SetLabel(libelle);
}

void Bouton::choisir(bool choisi) {
    if (std::exchange(choisi_, choisi) != choisi) Refresh();
}

void Bouton::dire(std::string_view texte) {
    oublier(ui::Cle::LABEL);
    ecrire(ui::Cle::LABEL, en_wx(texte));
}

void Bouton::dessiner(vn_theme::Contexte& p) {
    const bool presse = enfonce();
    wxColour fond = options_.fond_blanc ? C::BG : C::SURFACE, texte = C::TEXT;
    // The order decides: disabled wins over all, then a chosen button takes the accent colours
    // whatever its genre.
    if (!ui::parait_actif(this)) {
        fond = options_.genre == Genre::SOMBRE ? C::SIDEBAR_BG : C::BORDER;
        texte = options_.genre == Genre::SOMBRE ? C::SIDEBAR_ICON : C::ICON_MUTED;
    } else if (choisi_ || options_.genre == Genre::PRINCIPAL) {
        fond = presse ? C::ACCENT_HOVER : C::ACCENT, texte = C::ACCENT_TEXT;
    } else if (options_.genre == Genre::DANGER) {
        fond = C::DANGER_LIGHT, texte = C::DANGER_TEXT;
    } else if (options_.genre == Genre::SOMBRE) {
        fond = presse ? C::SIDEBAR_ACT : C::SIDEBAR_BTN, texte = C::SIDEBAR_ATXT;
    } else if (presse) {
        fond = C::BG_STRONG;
    }
    vn_theme::rounded(*p.gc, 1, 1, p.largeur - 2, p.hauteur - 2, FromDIP(vn_theme::RADIUS_BUTTON), fond);
    inscrire(p, en_utf8(lire(ui::Cle::LABEL)), {0, 0, p.largeur, p.hauteur}, options_.police, texte);
    anneau(p, choisi_ || options_.genre == Genre::PRINCIPAL);
}

// Sliding ----------------------------------------------------------------------------------------------------

void Glissement::mesurer(int contenu, int fenetre) {
    contenu_ = contenu, fenetre_ = fenetre;
    // Goes through aller() to clamp again: at offset 600, content shrunk to 500 in a window of 300
    // brings it back to 200.
    aller(decalage_);
}

void Glissement::montrer(int debut, int fin) {
    // Moves as little as needed: with a window of 300 at offset 0, the part 280 to 340 gives 40.
    if (debut < decalage_)
        aller(debut);
    else if (fin > decalage_ + fenetre_)
        aller(fin - fenetre_);
}

bool Glissement::suivre(int ou) {
    constexpr int TREMBLEMENT = 10;  // of a finger that means to press
    // Once set, it stays until the next poser(), even if the finger returns to its start. Content
    // that fits never slides, so the touch remains a press.
    if (std::abs(ou - depuis_) > TREMBLEMENT && maximum() > 0) glisse_ = true;
    // Reckoned from the start of the touch, not from the last move: landed at 200 with offset 100,
    // a finger now at 150 gives 150.
    if (glisse_) aller(depart_ + depuis_ - ou);
    return glisse_;
}

}  // namespace tactile
