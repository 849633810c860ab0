#pragma once
// Where the assistant stands: docked at the right of the main window, or in a small window of its own that stays usable while a
// dialog is open. The panel is made once and moves from one to the other, its conversation with it. The station remembers its
// choice.

#include "ui/outils/widgets.h"

#include <wx/weakref.h>
#include <memory>
#include <optional>

class AssistantPanel;
class DatabaseWorker;
class FenetrePrincipale;
struct PrefsAssistant;

class HoteAssistant {
public:
    /// `corps` is the row of the main window at the end of which it is docked; `change` runs each time it comes, goes or moves.
    HoteAssistant(FenetrePrincipale& fenetre, wxSizer* corps, ui::Action change);
    ~HoteAssistant();

    bool visible() const { return visible_; }
    bool flottant() const { return flottant_; }
    /// Shows it if need be, ready to be asked.
    void demander();
    void afficher(bool visible);
    /// To the other place, where it is then shown.
    void changer_de_place();

    /// Who asks, or the base, changed; null without any.
    void servir(DatabaseWorker* db);
    /// A window that covers the main one takes the floating assistant with it, and gives it back before it goes.
    void suivre(wxWindow* fenetre);
    void liberer() { suivre(nullptr); }
    /// Keeps the place and size of its window.
    void retenir();

    AssistantPanel* panneau() const { return panneau_; }

private:
    void creer();
    bool ouvrir(const std::string& cible);
    void placer();
    void deplacer(wxWindow* parent, wxSizer* dans, int part);
    void fermer_fenetre();
    void situer();
    void degager(const wxWindow& fenetre);
    void revenir();
    void regler_opacite(int pourcent, bool retenue);

    FenetrePrincipale& principale_;
    wxSizer* const corps_;
    const ui::Action change_;
    std::unique_ptr<PrefsAssistant> prefs_;  // as last stored, or moved since
    bool visible_, flottant_;
    wxWindow* suivie_ = nullptr;
    struct Ecart {
        wxRect avant, place;
    };
    std::optional<Ecart> ecarte_;  // from what another window shows
    wxWindow* trait_;              // between the docked panel and the screens
    wxWeakRef<AssistantPanel> panneau_;
    wxWeakRef<ui::Frame> fenetre_;
    const std::shared_ptr<HoteAssistant*> vivant_ = std::make_shared<HoteAssistant*>(this);
};
