#pragma once
// The sheet of one payment, of any type: received or paid out, a salary or an advance on it. Once it settles something it is
// only read here: what is left of it can be shared out, and the whole can be cancelled.

#include "services/documents/refus_document.h"
#include "services/paie/controle_versement.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/lecture.h"
#include "ui/tiers/compte_tiers.h"

class SearchableComboBox;

class FichePaiement : public FicheDialog {
public:
    struct Nouveau {
        std::string sens = {};  // one of `reglements_model`
        std::string type = {};  // imposed; else the user chooses, of money that comes in, a client's payment unless he says so
        bool avance = false;    // a salary paid ahead of its payslip
    };
    FichePaiement(wxWindow* parent, DatabaseWorker& db, Nouveau nouveau);
    FichePaiement(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

    IssueFiche montrer();
    const char* help_id() const override;

protected:
    bool figee() const override;
    bool supprimable() const override { return false; }  // one that counts is cancelled
    std::string titre() const override;
    std::string details() const override;
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    void initialiser(Row& valeurs) override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    wxWindow* creer_bandeau() override;
    wxWindow* creer_bouton() override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;
    bool parts_modifiees() const override { return tiers_change_; }
    bool confirmer_enregistrement(const Row& saisies) override;
    Row corrections() const override { return corrections_; }
    void ecrire_parts(BaseModel& reglement) override;

private:
    /// Money went from one wallet to another, or to the owner and back.
    bool est_mouvement() const;
    void suivre_le_mode();
    std::string type();
    bool est_salaire() { return type() == "PAIEMENT_SALAIRE"; }
    double montant();
    void changer_type();
    void lire_tiers();
    void changer_tiers();
    Row tiers();
    void proposer_mode();
    void inviter();
    void lire_du();

    // A salary settles a payslip, or is an advance on a month: fiche_paiement_salaire.cpp.
    std::string employe();
    void montrer_salaire();
    const versements_service::Bulletin* bulletin() const;
    bool doit_regler_bulletin();
    void proposer_bulletin();
    void choisir_bulletin();
    bool controler_salaire();
    bool passer_en_avance();
    void etablir_bulletin();
    bool controler_bulletin(const versements_service::Bulletin& bulletin);
    bool controler_avance();
    void reporter(double exces, const versements_service::Periode& periode, const std::string& origine);

    void affecter_solde();
    void annuler_paiement();

    const Nouveau nouveau_;
    std::string type_choisi_;  // of a new one: the title follows it
    bool avance_;
    std::vector<modeles::Choix> tiers_;
    ui::Lecture lecture_tiers_;
    SearchableComboBox* tiers_choisi_ = nullptr;
    FieldBox* boite_tiers_ = nullptr;
    bool tiers_change_ = false;
    mutable std::pair<std::string, bool> mouvement_;  // the payment last looked at, and whether it is one
    std::string apercu_;                              // the number proposed
    std::string tiroir_;                              // where cash goes
    Value mode_propose_ = {};                         // until the user takes another
    double montant_propose_ = 0;                      // the same
    BandeauDu* du_ = nullptr;                         // what the party of a new payment owes
    ui::Lecture lecture_du_;

    FieldBox* ligne_salaire_ = nullptr;
    ui::Choice* salaire_ = nullptr;  // the payslip, or the month of an advance
    std::vector<versements_service::Periode> mois_ = controle_versement::mois_offerts();
    std::vector<versements_service::Bulletin> bulletins_;
    Row corrections_, report_;  // to be written beside the fields, and after the payment
    Accord accord_;             // of who pays more than the wallet holds
    std::string message_;       // once all is written

    ui::Panel* actions_ = nullptr;
    ui::Button *affecter_ = nullptr, *annuler_ = nullptr;
};

/// Asks for the reason and cancels a payment that counts; false when nothing was.
bool annuler_paiement(wxWindow* parent, DatabaseWorker& db, const std::string& numero);
