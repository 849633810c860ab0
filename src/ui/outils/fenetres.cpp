#include "ui/outils/fenetres.h"

#include "ui/outils/clavier.h"
#include "ui/outils/ecran.h"
#include "ui/outils/icons.h"
#include "ui/outils/rafale.h"
#include "ui/outils/widgets.h"
#include "utils/journal.h"

#include <wx/spinctrl.h>
#include <wx/weakref.h>
#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

static constexpr const char* NOM = "ui.outils.fenetres";
static constexpr int DUREE_ANNONCE = 6000;  // ms

static wxWindow* premier_au_clavier(const wxWindow* dans) {
    for (wxWindow* enfant : dans->GetChildren()) {
        if (enfant->IsTopLevel() || !enfant->IsShown() || !enfant->IsEnabled()) continue;
        if (wxWindow* dedans = premier_au_clavier(enfant)) return dedans;
        if (enfant->AcceptsFocusFromKeyboard()) return enfant;
    }
    return nullptr;
}

/// Whether keys reach nothing inside an active window. wx doesn't know what has them inside a choice, nor in an open menu.
static bool sans_clavier(const wxTopLevelWindow* fenetre) {
#ifdef __WXGTK__
    if (const GtkWidget* prise = gtk_grab_get_current(); prise && prise != fenetre->GetHandle()) return false;
    GtkWidget* tient = gtk_window_get_focus(GTK_WINDOW(fenetre->GetHandle()));
    return !tient || !gtk_widget_is_sensitive(tient) || !gtk_widget_get_mapped(tient);
#else
    wxWindow* tient = wxWindow::FindFocus();
    return !tient || (fenetre->IsDescendant(tient) && !(tient->IsEnabled() && tient->IsShownOnScreen()));
#endif
}

/// A button that its own act turned off, or hid, takes the keyboard with it, and so does a box or a list that closes at times:
/// not even Escape would close the window.
static void garder_le_clavier(wxTopLevelWindow* fenetre) {
    fenetre->Bind(wxEVT_IDLE, [fenetre, tenu = wxWeakRef<wxWindow>(), rendu = false](wxIdleEvent& e) mutable {
        e.Skip();
        if (!fenetre->IsActive() || !fenetre->IsShown()) return;
        if (!sans_clavier(fenetre)) {
            rendu = false;
            if (wxWindow* tient = wxWindow::FindFocus(); tient && fenetre->IsDescendant(tient)) tenu = tient;
        } else if (tenu && !std::exchange(rendu, true)) {  // once, whatever becomes of it
            wxWindow* suivant = tenu->IsEnabled() && tenu->IsShownOnScreen() ? tenu.get() : nullptr;
            for (const wxWindow* autour = tenu; !suivant && autour != fenetre;)  // the nearest one
                suivant = premier_au_clavier(autour = autour->GetParent());
            if (suivant) suivant->SetFocus();
        }
    });
}

/// A field forgets its selection when another window selects something. Who comes back finds it as he left it: what he types
/// takes the place of the same text.
static void garder_la_selection([[maybe_unused]] wxTopLevelWindow* fenetre) {
#ifdef __WXGTK__
    struct Selection {
        GtkWidget* champ = nullptr;
        std::string texte = {};
        int debut = 0, fin = 0;
    };
    fenetre->Bind(wxEVT_ACTIVATE, [fenetre, laissee = Selection()](wxActivateEvent& e) mutable {
        e.Skip();
        GtkWidget* champ = gtk_window_get_focus(GTK_WINDOW(fenetre->GetHandle()));
        if (!champ || !GTK_IS_ENTRY(champ)) return void(laissee = {});
        const std::string texte = gtk_entry_get_text(GTK_ENTRY(champ));
        if (!e.GetActive()) {
            laissee = {champ, texte};
            gtk_editable_get_selection_bounds(GTK_EDITABLE(champ), &laissee.debut, &laissee.fin);
        } else if (laissee.champ == champ && laissee.texte == texte && laissee.debut < laissee.fin) {
            gtk_editable_select_region(GTK_EDITABLE(champ), laissee.debut, laissee.fin);
        }
    });
#endif
}

/// Gives its number back to a field with arrows.
static Action garder_nombre(wxWindow* champ) {
    if (auto* entier = dynamic_cast<wxSpinCtrl*>(champ)) return [entier, n = entier->GetValue()] { entier->SetValue(n); };
    if (auto* reel = dynamic_cast<wxSpinCtrlDouble*>(champ)) return [reel, x = reel->GetValue()] { reel->SetValue(x); };
    return {};
}

/// What is scanned where nobody waits for it presses no button, answers no question, and is no amount. Windows that sell, count
/// or look for what is scanned have taken it before.
static void ecarter_les_scans(wxTopLevelWindow* fenetre) {
    struct Scans {
        bool dialogue;  // elsewhere each text knows what its Enter does
        Rafale rafale = {};
        ScanEgare dans_un_texte = {};
        Action rendre = {};
    };
    fenetre->Bind(wxEVT_CHAR_HOOK, [s = Scans{dynamic_cast<wxDialog*>(fenetre) != nullptr}](wxKeyEvent& e) mutable {
        wxWindow* ici = wxWindow::FindFocus();
        if (cherche(ici)) return e.Skip();
        auto* texte = dynamic_cast<wxTextCtrl*>(ici);
        if (e.GetKeyCode() != WXK_RETURN && e.GetKeyCode() != WXK_NUMPAD_ENTER) {
            const wxChar c = caractere(e);
            if (texte)
                s.dans_un_texte.frapper(*texte, e);
            else if (c && s.rafale.frapper(c, e.GetTimestamp()))
                s.rendre = garder_nombre(ici);
            return e.Skip();
        }
        const std::string lu = texte ? s.dans_un_texte.lu(*texte, e) : s.rafale.finir(e.GetTimestamp());
        const bool nombre = texte && texte->HasFlag(wxTE_RIGHT);  // they stand on the right everywhere
        const bool attendu = texte && (!s.dialogue || (!nombre && texte->HasFlag(wxTE_PASSWORD | wxTE_MULTILINE)));
        if (lu.size() < Rafale::CODE_BARRES || attendu) return e.Skip();
        if (nombre)
            s.dans_un_texte.effacer(*texte);
        else if (texte)
            texte->SelectAll();  // it stays until the next one takes its place
        else if (s.rendre)
            s.rendre();
    });
}

Frame::Frame(wxWindow* parent, std::string_view titre, long style)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style) {
    appliquer_direction(this);
    appliquer_icone(this);
    SetBackgroundColour(C::BG);
    habiller(this);
    SetLabel(titre);
    garder_le_clavier(this);
    garder_la_selection(this);
    ecarter_les_scans(this);
    fin_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { SetStatusText(repos_); });
}

void Frame::annoncer(const wxString& texte) {
    if (!GetStatusBar()) return;
    SetStatusText(texte);
    fin_.StartOnce(DUREE_ANNONCE);
}

void Frame::mettre_au_repos(const wxString& texte) {
    repos_ = texte;
    if (GetStatusBar() && !fin_.IsRunning()) SetStatusText(repos_);
}

bool Frame::Show(bool montrer) {
    if (montrer && !IsShown()) sans_echec(NOM, [this] { ecran::borner_fenetre(this); });
    return Traduit::Show(montrer);
}

// It belongs to the whole window of its parent: it stands in the middle of that, and outlives a page that closes.
Dialog::Dialog(wxWindow* parent, std::string_view titre, long style)
    : Traduit(parent ? wxGetTopLevelParent(parent) : nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style) {
    appliquer_direction(this);
    appliquer_icone(this);
    SetBackgroundColour(C::BG);
    habiller(this);
    SetLabel(titre);
    garder_le_clavier(this);
    garder_la_selection(this);
    ecarter_les_scans(this);
}

bool Dialog::Show(bool montrer) {
    if (montrer && !IsShown()) {
        sans_echec(NOM, [this] { ecran::borner_dialog(this); });
        // The desktop would choose by the places that widgets had before the bounding.
        wxWindow* choisi = IsDescendant(FindFocus()) ? FindFocus() : premier_au_clavier(this);
        if (choisi) choisi->SetFocus();
        // What the keyboard comes to is selected whole; Windows does so for Tab alone.
        if (auto* champ = dynamic_cast<wxTextCtrl*>(choisi); champ && !champ->IsMultiLine() && champ->GetInsertionPoint() == 0)
            champ->SelectAll();
    }
#ifdef __WXGTK__
    m_deferShow = false;  // waiting for its decorations, the first dialog would lose its place and its size
#endif
    const bool change = Traduit::Show(montrer);
    if (montrer) ecouter_deja(this);
    return change;
}

int Dialog::ShowModal() {
    return ecran::modale(this, [this] { return Traduit::ShowModal(); });
}

wxSizer* Dialog::composer(wxWindow* entete, wxWindow* corps, const std::vector<wxWindow*>& boutons, wxWindow* a_gauche) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    if (a_gauche) rangee->Add(a_gauche, 0, wxALIGN_CENTER_VERTICAL);
    rangee->AddStretchSpacer();
    for (wxWindow* bouton : boutons) rangee->Add(bouton, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));

    auto* racine = new wxBoxSizer(wxVERTICAL);
    if (entete) racine->Add(entete, 0, wxEXPAND);
    racine->Add(corps, 1, wxEXPAND | wxALL, FromDIP(MARGE));
    racine->Add(new Divider(this), 0, wxEXPAND);
    racine->AddSpacer(FromDIP(MARGE * 3 / 4));
    racine->Add(rangee, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(MARGE));
    racine->AddSpacer(FromDIP(MARGE * 3 / 4));
    SetSizerAndFit(racine);

    // The Tab key follows the eye, in whatever order these were created.
    wxWindow* avant = corps;
    const auto suit = [&avant](wxWindow* fenetre) {
        fenetre->MoveAfterInTabOrder(avant);
        avant = fenetre;
    };
    if (a_gauche) suit(a_gauche);
    for (wxWindow* bouton : boutons) suit(bouton);
    return rangee;
}

Entete::Entete(wxWindow* parent, std::string_view titre, std::string_view details) : Traduit(parent) {
    m_container.DisableSelfFocus();
    entete_charte(this);
    auto* textes = new wxBoxSizer(wxVERTICAL);
    ligne_titre_ = new wxBoxSizer(wxHORIZONTAL);
    ligne_titre_->Add(new StaticText(this, titre, black()), 0, wxALIGN_CENTER_VERTICAL);
    textes->Add(ligne_titre_, 0, wxEXPAND);
    if (!details.empty()) {
        auto* detail = new StaticText(this, "", font(10), C::TEXT2);
        detail->SetLabelText(details);
        textes->Add(detail, 0, wxTOP, FromDIP(2));
    }
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->AddSpacer(FromDIP(4));
    sizer->Add(textes, 0, wxEXPAND | wxALL, FromDIP(MARGE));
    SetSizer(sizer);
}

void Entete::accoler(wxWindow* enfant) {
    ligne_titre_->Add(enfant, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));
}

void entete_charte(wxPanel* panneau) {
    panneau->SetBackgroundColour(C::SURFACE);
    vn_theme::a_peindre(
        panneau,
        [panneau](vn_theme::Contexte& p) {
            vn_theme::rounded(*p.gc, 0, 0, p.largeur, ui::a_l_echelle(panneau, 4), 0, C::ACCENT);
            vn_theme::rounded(*p.gc, 0, p.hauteur - 1, p.largeur, 1, 0, C::BORDER);
        },
        vn_theme::SURFACE);
}

}  // namespace ui
