/*
 * Keeps a single panel and decides which window holds it: the main one, or a floating frame whose
 * parent is the main window or the one that covers it. placer() makes the panel at first need and
 * puts it where flottant_ says; fermer_fenetre() takes it back before the frame goes. A dialog or
 * a followed window that overlaps the frame pushes it aside through degager(), and revenir()
 * undoes that, also before the place is stored. Placing reads place, size and opacity from prefs_,
 * which may be ahead of what was saved.
 */
#include "ui/assistant/hote_assistant.h"

#include "config/user_prefs.h"
#include "ui/assistant/assistant_panel.h"
#include "ui/assistant/contexte_ecran.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/ecran.h"
#include "ui/outils/modale.h"
#include "utils/journal.h"

#include <algorithm>
#include <cmath>

static constexpr const char* NOM = "ui.assistant.hote_assistant";
// In unscaled pixels: the height of the frame when none is stored, the strip kept free at the foot
// of a window, and how far two rectangles may differ and still count as the same place.
static constexpr int HAUTEUR = 460, PIED = 72, CADRE = 40;

// The stored visible, mode and opacite must be filled, as they are read without a test; place and
// size may be empty, and situer() then chooses them.
HoteAssistant::HoteAssistant(FenetrePrincipale& fenetre, wxSizer* corps, ui::Action change)
    : principale_(fenetre),
      corps_(corps),
      change_(std::move(change)),
      prefs_(std::make_unique<PrefsAssistant>(load_assistant_prefs())),
      visible_(*prefs_->visible),
      flottant_(*prefs_->mode == ASSISTANT_FLOTTANT),
      trait_(new ui::Divider(&fenetre)) {
    trait_->SetMinSize({1, -1});
    trait_->Hide();
    // Added before the panel, which deplacer() appends later, so that the line stands between the
    // screens and the panel.
    corps_->Add(trait_, 0, wxEXPAND);
    // A dialog would stand in front of it, and on some desktops disable it.
    ecran::a_chaque_modale([hote = std::weak_ptr(vivant_)](wxDialog* dialogue) {
        // May run after the host or the dialog is gone, from an event or a queued call. So it
        // holds both weakly: vivant_ dies with the host, and lock() then gives null.
        const auto relever = [hote, dialogue = wxWeakRef(dialogue)] {
            const auto vivant = hote.lock();
            ui::Frame* flottante = vivant ? (*vivant)->fenetre_.get() : nullptr;
            if (!dialogue || !flottante || !flottante->IsShown()) return;
            flottante->Enable();
            // A sheet leaves it room; a short question would be hidden.
            const wxSize question = dialogue->GetSize(), nilo = flottante->GetSize();
            // Compares areas: over a frame of 340 x 460 (156400), a question of 400 x 200 (80000)
            // stays in front. The frame has been enabled by then, so it can still be used.
            if (question.x * question.y <= nilo.x * nilo.y || dynamic_cast<RienDessus*>(dialogue.get())) return;
            (*vivant)->degager(*dialogue);
            ui::passer_devant(flottante);
        };
        relever();
        // Destroy events of the controls in the dialog travel up to it too; only its own may send
        // the frame back.
        dialogue->Bind(wxEVT_DESTROY, [hote, dialogue](wxWindowDestroyEvent& e) {
            e.Skip();
            if (const auto vivant = hote.lock(); vivant && e.GetEventObject() == dialogue) (*vivant)->revenir();
        });
        // The desktop brings a dialog forward each time it becomes active.
        dialogue->Bind(wxEVT_ACTIVATE, [relever](wxActivateEvent& e) {
            e.Skip();
            if (e.GetActive()) wxTheApp->CallAfter(relever);
        });
    });
    if (visible_ && !flottant_) placer();
    if (!visible_ || !flottant_) return;
    // Its window stands over the main one only if it comes after it.
    principale_.Bind(wxEVT_SHOW, [this](wxShowEvent& e) {
        e.Skip();
        // Only the first showing counts: once the panel exists, later ones do nothing. visible_ is
        // read again in the queued call, as it may have changed meanwhile.
        if (e.IsShown() && !panneau_)
            principale_.CallAfter([this] {
                if (visible_) placer();
            });
    });
}

// Defined here because unique_ptr needs the full PrefsAssistant to delete it, and the header only
// declares it.
HoteAssistant::~HoteAssistant() = default;

void HoteAssistant::demander() {
    if (!visible_)
        afficher(true);
    else if (fenetre_)
        fenetre_->Raise();
    // Queued, so that the focus moves once the showing or raising is done; the weak copy covers a
    // panel destroyed in between.
    principale_.CallAfter([panneau = panneau_] {
        if (panneau) panneau->prendre_le_clavier();
    });
}

void HoteAssistant::afficher(bool visible) {
    visible_ = visible;
    if (visible) {
        placer();
    } else {
        fermer_fenetre();
        // The keyboard would stay with what is hidden.
        wxWindow* ecran = principale_.ecran();
        if (ecran && panneau_ && panneau_->IsDescendant(wxWindow::FindFocus())) ecran->SetFocus();
        if (panneau_) panneau_->Hide();
        trait_->Hide();
        principale_.Layout();
    }
    sans_echec(NOM, [&] { save_assistant_prefs({.visible = visible}); });
    change_();
}

void HoteAssistant::changer_de_place() {
    // Does nothing when docked. When floating, it stores the place and frees the panel before
    // placer() docks it.
    fermer_fenetre();
    flottant_ = !flottant_;
    sans_echec(NOM, [&] { save_assistant_prefs({.mode = flottant_ ? ASSISTANT_FLOTTANT : ASSISTANT_ANCRE}); });
    afficher(true);
    demander();
}

void HoteAssistant::servir(DatabaseWorker* db) {
    // Without a panel nothing is lost: creer() hands it the base that the main window has by then.
    if (panneau_) panneau_->servir(db);
}

void HoteAssistant::suivre(wxWindow* fenetre) {
    if (fenetre == suivie_) return;
    // The frame is a child of the window it stood over, so it is closed and made again under the
    // new one. liberer() must come before the followed window is destroyed, or frame and panel
    // would go with it.
    fermer_fenetre();
    suivie_ = fenetre;
    if (visible_ && flottant_) placer();
}

// Placing ------------------------------------------------------------------------------------------------------------------

void HoteAssistant::creer() {
    panneau_ = new AssistantPanel(&principale_, {.masquer = [this] { afficher(false); },
                                                 .changer_de_place = [this] { changer_de_place(); },
                                                 .opacite = [this](int p, bool retenue) { regler_opacite(p, retenue); },
                                                 .ecran =
                                                     [this] {
                                                         std::vector<wxWindow*> fenetres{principale_.ecran()};
                                                         // Put ahead of the main screen, since lire() expects
                                                         // the nearest window first.
                                                         if (suivie_) fenetres.insert(fenetres.begin(), suivie_);
                                                         return contexte_ecran::lire(std::move(fenetres));
                                                     },
                                                 .ouvrir = [this](const std::string& cible) { return ouvrir(cible); }});
    panneau_->servir(principale_.db());
}

bool HoteAssistant::ouvrir(const std::string& cible) {
    if (ui::une_modale() || suivie_) return false;
    // A target may name a report after '#': "etats#ventes" opens "etats", then shows "ventes".
    // Without '#', find() gives npos and substr() keeps the whole text.
    const auto rapport = cible.find('#');
    principale_.navigate(cible.substr(0, rapport));
    if (auto* classeur = dynamic_cast<AvecRapports*>(principale_.ecran()); classeur && rapport != cible.npos)
        classeur->montrer_rapport(cible.substr(rapport + 1));
    return true;
}

void HoteAssistant::deplacer(wxWindow* parent, wxSizer* dans, int part) {
    if (panneau_->GetContainingSizer() == dans) return;
    // A window may belong to one sizer at a time, so it leaves the old one before it joins the
    // new.
    if (wxSizer* avant = panneau_->GetContainingSizer()) avant->Detach(panneau_);
    panneau_->Reparent(parent);
    dans->Add(panneau_, part, wxEXPAND);
}

void HoteAssistant::placer() {
    if (!panneau_) creer();
    trait_->Show(!flottant_);
    if (flottant_) {
        if (!fenetre_) {
            // No tool window: the toolkit forgets where the first one of them was to appear.
            fenetre_ = new ui::Frame(suivie_ ? suivie_ : &principale_, NOM_ASSISTANT,
                                     wxCAPTION | wxCLOSE_BOX | wxRESIZE_BORDER | wxFRAME_FLOAT_ON_PARENT | wxFRAME_NO_TASKBAR);
            fenetre_->SetSizer(new wxBoxSizer(wxVERTICAL));
            fenetre_->SetMinSize(ui::a_l_echelle(fenetre_, wxSize(260, 300)));
            ui::repondre_toujours(fenetre_);
            fenetre_->Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& e) {
                if (!e.CanVeto()) return e.Skip();
                // Hiding does away with this very frame, so it waits until the close event is
                // over.
                e.Veto();
                principale_.CallAfter([this] { afficher(false); });
            });
        }
        deplacer(fenetre_, fenetre_->GetSizer(), 1);
    } else {
        deplacer(&principale_, corps_, 0);
    }
    panneau_->montrer_place(flottant_, *prefs_->opacite);
    panneau_->Show();
    principale_.Layout();
    if (!flottant_) return;
    // Placed and made transparent before it is shown, so that it doesn't appear elsewhere first.
    // The opacity is not saved again, as it was only read.
    situer();
    regler_opacite(*prefs_->opacite, false);
    fenetre_->Layout();
    fenetre_->Show();
}

/// The panel goes back to the main window, hidden, and its own window goes.
void HoteAssistant::fermer_fenetre() {
    if (!fenetre_) return;
    // Needs the frame still there, to read its rectangle.
    retenir();
    panneau_->Hide();
    fenetre_->GetSizer()->Detach(panneau_);
    // Children are destroyed with their parent: left in the frame, the panel would go, and the
    // conversation with it.
    panneau_->Reparent(&principale_);
    ui::detruire(fenetre_);
    fenetre_ = nullptr;
}

/// Where it was left, if that is still on a screen; else in the bottom right corner of the main window.
void HoteAssistant::situer() {
    const wxRect zone = ecran::zone_pour(&principale_);
    const wxSize taille(std::min(prefs_->largeur.value_or(ui::a_l_echelle(principale_, AssistantPanel::LARGEUR)), zone.width),
                        std::min(prefs_->hauteur.value_or(ui::a_l_echelle(principale_, HAUTEUR)), zone.height));
    wxPoint place(prefs_->x.value_or(0), prefs_->y.value_or(0));
    // The point tested lies near the title bar. On a zone 1920 wide, x = 1900 gives 1940, which is
    // outside, so the corner is used; x = 1870 gives 1910, which passes, and the clamp below
    // brings a width of 340 back to x = 1580.
    if (!prefs_->x || !prefs_->y || !zone.Contains(place + wxPoint(40, 20)))
        place = (principale_.IsMaximized() ? zone : principale_.GetRect()).GetBottomRight() - taille -
                ui::a_l_echelle(principale_, wxSize(24, 48));
    // The size was cut to the zone above, so the upper bound is never below the lower one, as
    // std::clamp requires.
    place.x = std::clamp(place.x, zone.x, zone.GetRight() + 1 - taille.x);
    place.y = std::clamp(place.y, zone.y, zone.GetBottom() + 1 - taille.y);
    fenetre_->SetSize({place, taille});
    if (suivie_) degager(*suivie_);
}

/// What one reads and presses in a window stays in view: he goes beside it, else over the part that it leaves to notices, or
/// above its foot.
void HoteAssistant::degager(const wxWindow& fenetre) {
    const wxRect elle = fenetre.GetScreenRect(), zone = ecran::zone_pour(&fenetre), avant = fenetre_->GetRect();
    const auto* avis = dynamic_cast<const AvecPlaceDesAvis*>(&fenetre);
    wxRect libre = avis ? avis->place_des_avis() : elle;
    if (!avis) libre.height -= ui::a_l_echelle(fenetre, PIED);
    // Nothing moves if the two don't overlap, or if the frame already lies within the free part.
    if (!elle.Intersects(avant) || libre.Contains(avant)) return;
    wxRect place = avant;
    // On a zone 1920 wide, with a frame of 340: a window from 300 to 1499 leaves 420 at its right,
    // so x = 1500. One from 300 to 1699 leaves 220 and 300, too little on both sides, so the frame
    // goes into the bottom right corner of the free part.
    if (zone.GetRight() - elle.GetRight() >= avant.width) {
        place.x = elle.GetRight() + 1;
    } else if (elle.x - zone.x >= avant.width) {
        place.x = elle.x - avant.width;
    } else {
        const wxSize moindre = fenetre_->GetMinSize();
        // Shrinks to fit the free part, but not below the minimum size.
        place.width = std::max(moindre.x, std::min(avant.width, libre.width));
        place.height = std::max(moindre.y, std::min(avant.height, libre.height));
        place.x = libre.GetRight() + 1 - place.width;
        place.y = std::max(zone.y, libre.GetBottom() + 1 - place.height);
    }
    // A second push keeps the first avant, which is the user's own place, and only renews where
    // the frame was put.
    if (!ecarte_) ecarte_ = {avant, place};
    ecarte_->place = place;
    fenetre_->SetSize(place);
}

/// Slow window managers tell of a place and a size that miss the frame or the title bar.
static bool au_cadre_pres(const wxRect& a, const wxRect& b, int cadre) {
    // With a margin of 40, a frame put at x = 600 and reported at 608 has not moved; at 650 the
    // user moved it. All four values must agree.
    const auto proches = [=](int i, int j) { return std::abs(i - j) <= cadre; };
    return proches(a.x, b.x) && proches(a.y, b.y) && proches(a.width, b.width) && proches(a.height, b.height);
}

/// Where the user had him, unless he moved him since.
void HoteAssistant::revenir() {
    if (fenetre_ && ecarte_ && au_cadre_pres(fenetre_->GetRect(), ecarte_->place, ui::a_l_echelle(fenetre_, CADRE)))
        fenetre_->SetSize(ecarte_->avant);
    // Forgotten in both cases, so that the next push starts from where the frame is now.
    ecarte_.reset();
}

void HoteAssistant::retenir() {
    if (!fenetre_) return;
    // Comes first, so that the user's place is stored and not the one a dialog pushed the frame
    // to.
    revenir();
    const wxRect r = fenetre_->GetRect();
    // situer() reads prefs_, so a frame made again in this session finds its place here.
    prefs_->x = r.x, prefs_->y = r.y, prefs_->largeur = r.width, prefs_->hauteur = r.height;
    sans_echec(NOM, [&] { save_assistant_prefs({.x = r.x, .y = r.y, .largeur = r.width, .hauteur = r.height}); });
}

void HoteAssistant::regler_opacite(int pourcent, bool retenue) {
    // Kept even while docked, for the next time it floats. 80 percent becomes 204 of 255.
    prefs_->opacite = std::clamp(pourcent, ASSISTANT_OPACITE_MIN, ASSISTANT_OPACITE_MAX);
    if (fenetre_ && fenetre_->CanSetTransparent())
        fenetre_->SetTransparent(static_cast<wxByte>(std::nearbyint(*prefs_->opacite * 255 / 100.0)));
    if (retenue) sans_echec(NOM, [&] { save_assistant_prefs({.opacite = prefs_->opacite}); });
}

// From the menus of the main window ----------------------------------------------------------------------------------------

static bool basculer(FenetrePrincipale& f) {
    // Whoever calls him has something to ask.
    if (f.assistant().visible())
        f.assistant().afficher(false);
    else
        f.assistant().demander();
    return false;
}

// Two ids share basculer. The comma in the others runs the method, then returns false as basculer
// does.
static const commandes_fenetre::Lancement LANCEMENTS[] = {
    {{.id = "toggle_assistant", .lancer = basculer}},
    {{.id = "assistant_visible", .lancer = basculer}},
    {{.id = "assistant_flottant", .lancer = [](FenetrePrincipale& f) { return f.assistant().changer_de_place(), false; }}},
    {{.id = "demander_assistant", .lancer = [](FenetrePrincipale& f) { return f.assistant().demander(), false; }}},
};
