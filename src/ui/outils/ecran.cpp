#include "ui/outils/ecran.h"

#include "ui/outils/apparence.h"
#include "ui/outils/defilement.h"
#include "ui/outils/textes_wx.h"
#include "utils/journal.h"

#include <wx/display.h>
#include <wx/wx.h>
#include <map>
#include <vector>

namespace ecran {
namespace {

constexpr const char* NOM = "ui.outils.ecran";
// Kept free where the system reports no bar, half on each side; and for the title bar of a window not yet decorated.
const wxSize RESERVE_BARRES{72, 60};
constexpr int HAUTEUR_TITRE = 40;
constexpr int PAS = 20;  // of scrolling

std::vector<std::function<void(wxDialog*)>> rappels;
SuiviModales suivi_modales;
// The largest size that each dialog asked for itself, and the one that the last bounding set.
struct Maximums {
    wxSize propre, impose;
};
std::map<const wxDialog*, Maximums> maximums;

/// The display that shows a window, or else its parent; the main one otherwise.
wxDisplay affichage(const wxWindow* fenetre) {
    for (const wxWindow* f = fenetre; f; f = f == fenetre ? f->GetParent() : nullptr)
        if (const int n = f ? wxDisplay::GetFromWindow(f) : wxNOT_FOUND; n != wxNOT_FOUND) return wxDisplay(n);
    for (unsigned i = 0; i < wxDisplay::GetCount(); ++i)
        if (wxDisplay(i).IsPrimary()) return wxDisplay(i);
    return wxDisplay();
}

wxSize au_plus(wxSize taille, wxSize limite) {
    taille.DecToIfSpecified(limite);
    return taille;
}

wxPoint ramener(wxRect fenetre, const wxRect& zone) {
    return {std::max(zone.x, std::min(fenetre.x, zone.GetRight() + 1 - fenetre.width)),
            std::max(zone.y, std::min(fenetre.y, zone.GetBottom() + 1 - fenetre.height))};
}

}  // namespace

void initialiser() {
    wxTheApp->Bind(wxEVT_DISPLAY_CHANGED, [](wxDisplayChangedEvent& e) {
        for (wxWindow* fenetre : wxTopLevelWindows)
            if (auto* dialogue = dynamic_cast<wxDialog*>(fenetre); dialogue && dialogue->IsShown() && maximums.contains(dialogue))
                sans_echec(NOM, [&] { borner_dialog(dialogue); });
        e.Skip();
    });
}

wxRect zone_pour(const wxWindow* fenetre) {
    return affichage(fenetre).GetClientArea();
}

wxRect zone_utile(const wxTopLevelWindow* fenetre) {
    const wxDisplay ecran = affichage(fenetre);
    const wxRect entier = ecran.GetGeometry();
    wxRect zone = ecran.GetClientArea();
    if (zone.width >= entier.width) zone.Deflate(RESERVE_BARRES.x / 2, 0);
    if (zone.height >= entier.height) zone.Deflate(0, RESERVE_BARRES.y / 2);
    if (fenetre->GetSize().y <= fenetre->GetClientSize().y) zone.height -= HAUTEUR_TITRE;
    return zone;
}

wxRect place_de(const wxWindow* fenetre) {
    wxRect place = fenetre->GetScreenRect();
    if (!fenetre->IsTopLevel()) place.x = std::min(place.x, fenetre->ClientToScreen(wxPoint(fenetre->GetClientSize().x, 0)).x);
    return place;
}

wxPoint sous_le_champ(const wxWindow* champ, wxSize taille) {
    const wxRect zone = zone_pour(champ), place = place_de(champ);
    const int ecart = ui::a_l_echelle(champ, 2), a_droite = place.GetRight() + 1 - taille.x,
              dessous = place.GetBottom() + 1 + ecart;
    const bool par_la_droite =
        champ->GetLayoutDirection() == wxLayout_RightToLeft ? a_droite >= zone.x : place.x + taille.x > zone.GetRight() + 1;
    return {par_la_droite ? a_droite : place.x,
            dessous + taille.y <= zone.GetBottom() + 1 ? dessous : place.y - ecart - taille.y};
}

void dimensionner(wxDialog* dialogue, wxSize voulue, wxSize minimum) {
    const wxRect zone = zone_utile(dialogue);
    const wxSize taille = au_plus(voulue, zone.GetSize());
    dialogue->SetMinSize(au_plus(minimum, taille));
    dialogue->SetSize(taille);
    defilement::elargir_pour_barres(dialogue, zone.width);
}

void borner_dialog(wxDialog* dialogue) {
    const wxRect zone = zone_utile(dialogue);
    if (zone.IsEmpty()) return;
    wxSize voulue = dialogue->GetSize();
    if (dialogue->GetSizer())  // it scrolls only where the screen is too small
        voulue.y = std::max(voulue.y, dialogue->GetSizer()->CalcMin().y + voulue.y - dialogue->GetClientSize().y);
    const wxSize cible = au_plus(voulue, zone.GetSize());
    if (cible.y > dialogue->GetSize().y) dialogue->SetSize(cible);
    defilement::adapter_onglets(dialogue, cible);
    if (defilement::ajouter(dialogue, cible)) dialogue->SetSize(voulue);

    // A dialog bounded by a small display gets its own maximum back on a larger one.
    const auto [it, nouveau] = maximums.try_emplace(dialogue);
    if (nouveau)
        dialogue->Bind(wxEVT_DESTROY, [dialogue](wxWindowDestroyEvent& e) {
            if (e.GetEventObject() == dialogue) maximums.erase(dialogue);
            e.Skip();
        });
    if (nouveau || dialogue->GetMaxSize() != it->second.impose) it->second.propre = dialogue->GetMaxSize();
    wxSize maximum = zone.GetSize();
    maximum.DecToIfSpecified(it->second.propre);
    // The toolkit adds the frame to the minimum once it knows it.
    dialogue->SetMinSize(au_plus(dialogue->GetMinSize(), maximum - wxSize(HAUTEUR_TITRE, HAUTEUR_TITRE)));
    dialogue->SetMaxSize(maximum);
    it->second.impose = maximum;

    wxSize taille = au_plus(dialogue->GetSize(), maximum);
    dialogue->SetSize(taille);
    taille.x = defilement::elargir_pour_barres(dialogue, maximum.x);
    for (int tour = 0; tour < 4 && defilement::manque_largeur(dialogue) > 0; ++tour) {
        defilement::replier_largeur(dialogue, dialogue->GetClientSize().x);
        defilement::ajouter(dialogue, taille);
        dialogue->SetSize(taille);
        defilement::vertical_seul(dialogue);
        dialogue->Layout();
    }
    defilement::vertical_seul(dialogue);
    dialogue->Layout();
    defilement::ajuster_colonnes(dialogue);

    if (nouveau && !dialogue->IsShown()) dialogue->CentreOnParent();
    const wxPoint place = ramener(dialogue->GetRect(), zone);
    if (place != dialogue->GetPosition()) dialogue->Move(place);
}

void borner_fenetre(wxTopLevelWindow* fenetre) {
    const wxRect zone = zone_utile(fenetre);
    if (zone.IsEmpty() || fenetre->IsMaximized() || fenetre->IsFullScreen()) return;
    fenetre->SetMinSize(au_plus(fenetre->GetMinSize(), zone.GetSize()));
    fenetre->SetSize(au_plus(fenetre->GetSize(), zone.GetSize()));
    const wxPoint place = ramener(fenetre->GetRect(), zone);
    if (place != fenetre->GetPosition()) fenetre->Move(place);
}

#ifdef __WXMSW__
static const wxPoint SANS_PLACE(-100, -100);  // it is seen as soon as it is made, and would be in a corner of the open page
#else
static const wxPoint SANS_PLACE = wxDefaultPosition;
#endif

ZoneDefilante::ZoneDefilante(wxWindow* parent)
    : AEchelle(parent, wxID_ANY, SANS_PLACE, wxDefaultSize, wxVSCROLL | wxBORDER_NONE) {
#ifndef __WXMSW__                   // it shows there what it stands on
    const wxWindow* fond = parent;  // what one sees behind it
    while (!fond->UseBackgroundColour() && !fond->IsTopLevel()) fond = fond->GetParent();
    SetBackgroundColour(fond->GetBackgroundColour());
#endif
    SetScrollRate(0, PAS);
    ShowScrollbars(wxSHOW_SB_NEVER, wxSHOW_SB_DEFAULT);
    SetMinSize({80, 80});
    m_container.DisableSelfFocus();
    Bind(wxEVT_CHILD_FOCUS, [this](wxChildFocusEvent& e) {
        montrer(e.GetWindow());
        e.Skip();
    });
}

void ZoneDefilante::montrer(const wxWindow* widget) {
    // With its label and its line of errors.
    while (widget->GetParent() != this && widget->GetParent()->GetSize().y < FromDIP(120)) widget = widget->GetParent();
    const int haut = ScreenToClient(widget->GetScreenPosition()).y;
    const int dessous = haut + widget->GetSize().y - GetClientSize().y;
    const int ecart = haut < 0 ? haut - PAS + 1 : dessous > 0 ? std::min(haut, dessous) + PAS - 1 : 0;
    Scroll(-1, GetViewStart().y + ecart / PAS);
}

ZoneDefilante* page_defilante(wxWindow* classeur) {
    auto* page = new ZoneDefilante(classeur);
    page->Hide();  // until the notebook shows it: it would lie over the open page, which Windows then draws anew
    return page;
}

ZoneDefilante* garnir_page(ZoneDefilante* page, wxWindow* contenu) {
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(contenu, 1, wxEXPAND);
    page->SetSizer(sizer);
    page->FitInside();
    return page;
}

void a_chaque_modale(std::function<void(wxDialog*)> rappel) {
    rappels.push_back(std::move(rappel));
}

void suivre_modales(SuiviModales suivi) {
    suivi_modales = std::move(suivi);
}

int modale(wxDialog* dialogue, const std::function<int()>& executer) {
    ui::oublier_la_touche();
    struct Ouverte {
        explicit Ouverte(const wxDialog* d) {
            if (suivi_modales.ouverte) sans_echec(NOM, [&] { suivi_modales.ouverte(en_utf8(d->GetTitle())); });
        }
        ~Ouverte() {
            if (suivi_modales.fermee) sans_echec(NOM, suivi_modales.fermee);
        }
    } ouverte(dialogue);
    // Deferred, so that they find the dialog modal.
    if (!rappels.empty())
        dialogue->CallAfter([dialogue] {
            for (const auto& rappel : std::vector(rappels)) sans_echec(NOM, [&] { rappel(dialogue); });
        });
    return executer();
}

}  // namespace ecran
