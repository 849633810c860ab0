#include "ui/accueil/ecrans.h"
#include "ui/donnees/sauvegarde_auto_dialog.h"
#include "ui/outils/formulaire.h"

namespace {

/// The tab "Sauvegarde" of the parameters.
class ParametresSauvegardePanel : public ui::Panel {
public:
    ParametresSauvegardePanel(wxWindow* parent, DatabaseWorker& db) : Panel(parent) {
        auto* pile = new wxBoxSizer(wxVERTICAL);
        settings_section(this, pile, "Sauvegarde automatique");
        pile->Add(new BandeauSauvegardeAuto(this, db, 640), 0, wxEXPAND);
        SetSizer(pile);
    }
};

const ecrans::Onglet ONGLET("Sauvegarde", fabrique<ParametresSauvegardePanel>);

}  // namespace
