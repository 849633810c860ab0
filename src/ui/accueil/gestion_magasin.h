#pragma once
// The office of a shop that sells with Caldor: the few screens that it is run with, its settings, and the till over them.

#include "db/database_worker.h"
#include "ui/outils/capacites.h"
#include "ui/outils/widgets.h"

class ContentNotebook;
namespace ui {
class VerticalTabBar;
}

namespace gestion_magasin {

struct Ecran {
    const char *id, *libelle;
};
/// Those of the open modules that the user at work may see.
std::vector<Ecran> ecrans_permis(DatabaseWorker& db);

}  // namespace gestion_magasin

class GestionMagasin : public ui::Frame, public Navigable, public AvecAide {
public:
    /// `a_la_fermeture` runs once its screens are gone.
    GestionMagasin(DatabaseWorker& db, ui::Action a_la_fermeture);

    void navigate(std::string_view panel_id) override;
    bool propose(std::string_view panel_id) const override;
    void ouvrir_caisse();
    /// Closes the screens that the user may no longer see, once no window waits for an answer.
    void suivre_droits();
    /// That of the screen in view.
    const char* help_id() const override;

private:
    wxWindow* creer_bandeau();
    wxWindow* creer_colonne();
    void suivre();
    void parametrer();
    /// The screens show what others wrote.
    void rafraichir();
    void fermer(wxCloseEvent& e);

    DatabaseWorker& db_;
    const ui::Action a_la_fermeture_;
    std::vector<gestion_magasin::Ecran> ecrans_;
    ContentNotebook* contenu_;
    ui::VerticalTabBar* barre_ = nullptr;
    ui::Button* caisse_ = nullptr;  // has the keyboard while no screen asks for it
};
