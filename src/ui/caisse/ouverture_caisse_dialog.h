#pragma once
// Who sells, on which register, with how much in the drawer: asked each time the till opens.

#include "services/caisse/caissiers.h"
#include "services/societe/montants.h"
#include "ui/caisse/dialogue_tactile.h"

class OuvertureCaisseDialog : public DialogueTactile {
public:
    /// `caisses` holds one at least.
    OuvertureCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::vector<caissiers::Caisse> caisses, const Montants& montants);

    // After wxID_OK.
    const caissiers::Caisse& caisse() const { return caisses_[caisse_]; }
    const std::string& caissier() const { return caissier_; }
    /// What the drawer holds; nothing when a session is taken up again that somebody has counted.
    std::optional<double> fond() const { return fond_; }

private:
    void choisir_caisse(std::size_t i);
    void lister_caissiers();
    void choisir_caissier(std::size_t i);
    void valider() override;

    DatabaseWorker& db_;
    const std::vector<caissiers::Caisse> caisses_;
    const Montants& montants_;
    std::size_t caisse_ = 0;
    bool reprise_ = false;  // of a session whose float a cashier has told
    double reporte_ = 0;    // what the drawer should hold
    std::vector<caissiers::Utilisateur> possibles_;
    std::string choisi_, caissier_;
    std::optional<double> fond_;
    std::vector<tactile::Bouton*> boutons_caisses_, boutons_caissiers_;
    ui::StaticText *etat_, *fond_libelle_, *conseil_ = nullptr;
    ecran::ZoneDefilante* zone_;
    tactile::Bouton* ouvrir_;
};
