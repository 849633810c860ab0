#include "ui/outils/toast.h"

#include "base/textes.h"
#include "ui/outils/application.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"

#include <algorithm>

namespace ui {
namespace {

constexpr int LARGEUR = 380, SIGNE = 38, RETRAIT = 12, BORD = 20, ECART_PILE = 10;
constexpr int CROIX = 38;   // with its margins
constexpr int PIED = 64;    // where windows have their buttons
constexpr int BOITE = 260;  // a window of this height is a message, which one reads whole
constexpr int OPACITE = 235, PAS_FONDU = 25, FONDU_MS = 15, COMPTE_MS = 200, DUREE_MIN_MS = 1500;

std::vector<Toast*> actifs;  // on screen and not closing, oldest first

const char* glyphe(vn_theme::Etat etat) {
    switch (etat) {
        case vn_theme::Etat::SUCCESS: return "✓";
        case vn_theme::Etat::INFO: return "i";
        default: return "!";
    }
}

/// Without the menus and the status bar.
wxRect interieur(const wxWindow& fenetre) {
    const wxSize taille = fenetre.GetClientSize();
    const wxPoint debut = fenetre.ClientToScreen(wxPoint(0, 0)), fin = fenetre.ClientToScreen(wxPoint(taille.x, 0));
    return {wxPoint(std::min(debut.x, fin.x), debut.y), taille};  // it begins at the right in some languages
}

/// Where the notices of a window stand. The last one that is open over it and has a place for them receives them all.
wxRect place_dans(const wxWindow& fenetre) {
    const auto* place = dynamic_cast<const AvecPlaceDesAvis*>(&fenetre);
    for (const wxWindow* ouverte : wxTopLevelWindows)
        if (const auto* la_sienne =
                ouverte->IsShown() && ouverte->GetParent() ? dynamic_cast<const AvecPlaceDesAvis*>(ouverte) : nullptr)
            place = la_sienne;
    return place ? place->place_des_avis() : interieur(fenetre);
}

/// The lowest place for a notice in this column of the screen: above the foot of whatever window stands there.
int au_dessus_des_pieds(wxRect place) {
    for (bool libre = false; !libre;) {
        libre = true;
        for (const wxWindow* fenetre : wxTopLevelWindows) {
            if (!fenetre->IsShown() || dynamic_cast<const Toast*>(fenetre)) continue;
            wxRect pied = interieur(*fenetre);
            if (pied.height <= ui::a_l_echelle(fenetre, BOITE)) {
                pied = fenetre->GetScreenRect();
            } else {
                pied.y = pied.GetBottom() + 1 - ui::a_l_echelle(fenetre, PIED);
                pied.height = ui::a_l_echelle(fenetre, PIED);
            }
            if (!pied.Intersects(place)) continue;
            place.y = pied.y - ui::a_l_echelle(fenetre, ECART_PILE) - place.height;
            libre = false;
        }
    }
    return place.y;
}

}  // namespace

Toast::Toast(wxWindow* parent, std::string_view message, OptionsToast options)
    : Frame(parent, "", wxFRAME_NO_TASKBAR | wxSTAY_ON_TOP | wxBORDER_NONE | (parent ? wxFRAME_FLOAT_ON_PARENT : 0)),
      urgent_(options.urgent),
      sujet_(options.sujet),
      reste_ms_(std::max(options.duree_ms, DUREE_MIN_MS)) {
    const vn_theme::Teinte teinte = vn_theme::tag(options.etat);
    const wxColour accent = vn_theme::colour(teinte.texte);
    SetBackgroundColour(C::TEXT3);  // shows as a frame of one pixel
    // It belongs to its parent by now. As such a window hides, the toolkit would bring that one forward on Windows, and the
    // dialog in front would no longer hear the keyboard.
    m_windowStyle &= ~wxFRAME_FLOAT_ON_PARENT;

    auto* bande = new Panel(this);
    bande->SetBackgroundColour(vn_theme::colour(teinte.fond));
    auto* signe = new wxBoxSizer(wxVERTICAL);
    signe->AddStretchSpacer();
    signe->Add(new StaticText(bande, glyphe(options.etat), black(13), accent), 0, wxALIGN_CENTER_HORIZONTAL);
    signe->AddStretchSpacer();
    bande->SetSizer(signe);
    bande->SetMinSize({FromDIP(SIGNE), -1});

    auto* corps = corps_ = new Panel(this);
    corps->SetBackgroundColour(C::SURFACE);
    auto* texte = new StaticText(corps, "");
    texte->SetLabelText(tr_libelle(message));  // may hold names with an "&"
    auto* croix = new Button(corps, "Fermer", {.action = [this] { close(); }, .habit = Habit::DISCRET, .icone = "close"});
    // What its neighbours leave: the toolkit would break the lines again, and cut those that it has no height for.
    wxWindow* suite = options.action.empty() ? nullptr : lien(options.action, std::move(options.sur_action));
    texte->Wrap(FromDIP(LARGEUR - SIGNE - RETRAIT - 2 * 4) - 2 - croix->GetBestSize().x - (suite ? suite->GetBestSize().x : 0));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(texte, 1, wxALIGN_CENTER_VERTICAL | wxTOP | wxLEFT | wxBOTTOM, FromDIP(RETRAIT));
    if (suite) rangee->Add(suite, 0, wxALIGN_CENTER_VERTICAL);
    rangee->Add(croix, 0, wxALL, FromDIP(4));
    lignes_ = new wxBoxSizer(wxVERTICAL);
    lignes_->Add(rangee, 1, wxEXPAND);
    corps->SetSizer(lignes_);

    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(bande, 0, wxEXPAND | wxLEFT | wxTOP | wxBOTTOM, 1);
    sizer->Add(corps, 1, wxEXPAND | wxRIGHT | wxTOP | wxBOTTOM, 1);
    SetSizer(sizer);
    SetClientSize(FromDIP(LARGEUR), sizer->CalcMin().y);

    repondre_toujours(this);
    compte_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { compter(); });
    fondu_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { fondre(); });
}

Button* Toast::lien(const std::string& action, Action sur_action) {
    auto* bouton = new Button(corps_, action, {.habit = Habit::DISCRET});
    ++liens_;
    bouton->Bind(wxEVT_BUTTON, [this, bouton, agir = std::move(sur_action)](wxCommandEvent&) {
        bouton->Disable();
        if (--liens_ == 0) close();
        // Not from here: this button goes with the notice, while the action may have a dialog open.
        wxEvtHandler* suite = GetParent();
        if (agir) (suite ? suite : wxTheApp)->CallAfter(agir);
    });
    return bouton;
}

void Toast::ajouter(std::string_view message, const std::string& action, Action sur_action) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    auto* texte = new StaticText(corps_, "");
    texte->SetLabelText(tr_libelle(message));
    wxWindow* suite = action.empty() ? nullptr : lien(action, std::move(sur_action));
    texte->Wrap(FromDIP(LARGEUR - SIGNE - 2 * RETRAIT - CROIX) - (suite ? suite->GetBestSize().x : 0));
    rangee->Add(texte, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(RETRAIT));
    if (suite) rangee->Add(suite, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(CROIX));  // in one column
    lignes_->Add(new Divider(corps_), 0, wxEXPAND);
    lignes_->Add(rangee, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(4));
    corps_->InvalidateBestSize();
    SetClientSize(FromDIP(LARGEUR), GetSizer()->CalcMin().y);
    Layout();
    empiler();
}

Toast::~Toast() {
    std::erase(actifs, this);
}

void Toast::empiler() {
    if (actifs.empty()) return;
    std::map<wxWindow*, int> bas;
    for (auto it = actifs.rbegin(); it != actifs.rend(); ++it) {
        Toast* toast = *it;
        const wxRect zone = toast->GetParent() ? place_dans(*wxGetTopLevelParent(toast->GetParent())) : ecran::zone_pour();
        int& y = bas.try_emplace(toast->GetParent(), zone.GetBottom() + 1 - ui::a_l_echelle(toast, BORD)).first->second;
        const wxPoint place(zone.GetRight() + 1 - toast->GetSize().x - ui::a_l_echelle(toast, BORD), y - toast->GetSize().y);
        y = au_dessus_des_pieds({place, toast->GetSize()});
        if (toast->GetPosition() != wxPoint(place.x, y)) toast->Move(place.x, y);
        y -= ui::a_l_echelle(toast, ECART_PILE);
    }
}

bool Toast::attend() const {
    return std::ranges::any_of(wxTopLevelWindows, [this](const wxWindow* fenetre) {
        const auto* dialogue = dynamic_cast<const wxDialog*>(fenetre);
        return fenetre->IsShown() && (dynamic_cast<const SansAvis*>(fenetre) || (!urgent_ && dialogue && dialogue->IsModal()));
    });
}

void Toast::compter() {
    if (attend()) return void(Hide());
    if (!IsShown()) ShowWithoutActivating();
    if (this == actifs.front()) empiler();  // a window may have opened under them
    if (GetScreenRect().Contains(wxGetMousePosition())) return;
    reste_ms_ -= COMPTE_MS;
    if (reste_ms_ <= 0) close();
}

void Toast::close() {
    if (ferme_) return;
    ferme_ = true;
    compte_.Stop();
    std::erase(actifs, this);
    empiler();
    fondu_.Start(FONDU_MS);
}

void Toast::montrer_opacite() {
    // Without a compositor it would only turn grey.
    if (CanSetTransparent()) SetTransparent(static_cast<wxByte>(opacite_));
}

void Toast::fondre() {
    opacite_ = ferme_ ? std::max(0, opacite_ - PAS_FONDU) : std::min(OPACITE, opacite_ + PAS_FONDU);
    montrer_opacite();
    if (opacite_ != (ferme_ ? 0 : OPACITE)) return;
    fondu_.Stop();
    if (ferme_) detruire(this);
}

Toast* show_toast(wxWindow* parent, std::string_view message, OptionsToast options) {
    const auto meme = std::ranges::find_if(
        actifs, [&](const Toast* t) { return !options.sujet.empty() && t->sujet_ == options.sujet && t->GetParent() == parent; });
    if (meme != actifs.end()) {
        (*meme)->ajouter(message, options.action, std::move(options.sur_action));
        return *meme;
    }
    auto* toast = new Toast(parent, message, std::move(options));
    actifs.push_back(toast);
    Toast::empiler();
    toast->montrer_opacite();
    if (!toast->attend()) toast->ShowWithoutActivating();
    Toast::empiler();
    toast->compte_.Start(COMPTE_MS);
    toast->fondu_.Start(FONDU_MS);
    return toast;
}

void close_all() {
    for (Toast* toast : std::vector(actifs)) toast->close();
}

}  // namespace ui
