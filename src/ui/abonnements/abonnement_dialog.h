#pragma once
// The sheet of a contract: what it says, what it bills, what became of that, and the acts that change its state. It stays open
// once it is saved, for its first invoice.

#include "modules/documents_model.h"
#include "ui/abonnements/lignes_abonnement.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/formulaire.h"

class EcheancesAbonnement;
class RappelsAbonnement;
class SaisieDuree;

class AbonnementDialog : public FicheDialog {
public:
    /// `sens` is that of a new contract.
    AbonnementDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {},
                     Sens sens = Sens::VENTE);

protected:
    void initialiser(Row& valeurs) override;
    wxWindow* creer_bandeau() override;
    wxWindow* creer_bouton() override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    void page_garnie(std::string_view titre) override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    bool confirmer_enregistrement(const Row& saisies) override;
    Row corrections() const override;
    bool ecrire(BaseModel& fiche, const std::vector<std::string>& colonnes) override;
    void relire_lignes(const ListeDeLignes& liste) override;
    bool reste_ouverte() const override { return true; }

private:
    struct Tiers {
        std::int64_t id = 0;
        std::string nom = {};
    };
    Sens sens();
    abonnements_model::Duree periode() const;
    void montrer_periode(const abonnements_model::Duree& periode);
    void remplir_parts();
    void montrer_etat();
    void montrer_pages();
    void changer_sens();
    void choisir_tiers();
    void changer_periode();
    void relever_engagement();
    void suivre_engagement();
    void suivre_reconduction();

    bool laisser_agir();
    void agir(const std::function<void()>& acte);
    void suspendre_ou_reprendre();
    void resilier_ou_reactiver();

    const Sens nouveau_sens_;
    Row propose_;                // of a new contract
    std::int64_t montree_ = -1;  // the contract whose parts are shown
    Tiers tiers_;
    std::vector<Row> lignes_, lignes_lues_;
    std::vector<abonnements_model::Periodicite> periodicites_ = abonnements_model::PERIODICITES;
    abonnements_model::Duree periode_;  // that the prices of the lines are for
    bool cree_ = false;                 // just now

    ui::StaticText *etat_ = nullptr, *note_engagement_ = nullptr;
    FieldBox* boite_tiers_ = nullptr;
    ui::TextCtrl* nom_tiers_ = nullptr;
    ui::Choice* periodicite_ = nullptr;
    SaisieDuree* engagement_ = nullptr;
    bool engagement_libre_ = false;
    ui::Button *choisir_ = nullptr, *suspendre_ = nullptr, *resilier_ = nullptr;
    ui::Panel* actions_ = nullptr;
    LignesAbonnement* page_lignes_ = nullptr;
    EcheancesAbonnement* page_echeances_ = nullptr;
    RappelsAbonnement* page_rappels_ = nullptr;
};
