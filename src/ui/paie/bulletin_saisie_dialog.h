#pragma once
// The payslip of an employee for a month. Its lines come from the pay items and are corrected freely; whatever is selected, a
// sentence says how its amount comes about.

#include "services/paie/bulletins_service.h"
#include "ui/outils/entete_repliable.h"
#include "ui/outils/fiche.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/widgets.h"

class FormField;
class VirtualListCtrl;

namespace ui {
class BlocTotal;
}

class BulletinSaisieDialog : public ui::Dialog {
public:
    /// A null `cle` stands for a new payslip, for this employee when he is known already.
    BulletinSaisieDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, const std::string& employe_code = {});
    ~BulletinSaisieDialog() override;

    IssueFiche montrer();
    /// The number of the payment that followed its save; empty without one.
    const std::string& paiement_auto_genere() const { return paiement_; }

private:
    using Ligne = paie_service::Ligne;
    bool est_nouveau() const { return bulletin_.empty(); }

    // The window
    void construire();
    wxWindow* construire_titre();
    wxWindow* construire_alerte(wxWindow* parent);
    wxSizer* construire_entete(wxWindow* parent);
    wxSizer* construire_lignes(wxWindow* parent);
    wxSizer* construire_totaux(wxWindow* parent);
    void remplir(const std::string& employe_code);
    std::vector<std::string> resume() const;

    // What it shows
    std::string employe() const;
    versements_service::Periode periode() const;
    versements_service::Avances avances();
    /// The day on which he left, when that is before the end of the month; else empty.
    std::string parti();
    void proposer_mode();
    void rafraichir(long choisie = -1);
    void expliquer();
    void activer();

    // What its user does
    void changer_employe();
    void generer(bool demander);
    void saisir_ligne(bool nouvelle);
    void changer_lignes(std::vector<Ligne> lignes);
    void retirer();
    bool modifiee() const;
    bool confirmer_depart();
    bool enregistrer();
    void fermer();
    void sur_touche(wxKeyEvent& e);

    DatabaseWorker& db_;
    Row bulletin_;  // as it is stored; empty for a new one
    bool simplifiee_;
    bool disparu_ = false, verrouille_ = false, lignes_touchees_ = false;
    double regle_ = 0;  // paid for this very payslip
    std::vector<Ligne> lignes_;
    paie_service::Totaux totaux_;
    std::map<std::string, double> percues_;       // advances, by employee and month
    std::map<std::string, std::string> departs_;  // by employee
    std::string calcule_pour_, mode_propose_, paiement_;
    IssueFiche issue_ = IssueFiche::ANNULEE;

    std::optional<ui::EnteteRepliable> repliable_;
    std::unique_ptr<ChampFiche> employe_, statut_, periode_, date_, mode_;
    FormField *salaire_ = nullptr, *avance_ = nullptr;
    ui::TextCtrl* notes_ = nullptr;
    VirtualListCtrl* liste_ = nullptr;
    std::vector<wxWindow*> de_saisie_;  // of no use once it is locked
    ui::Button *modifier_ = nullptr, *retirer_ = nullptr;
    ui::StaticText* explication_ = nullptr;
    std::vector<ui::StaticText*> montants_;
    ui::BlocTotal* reste_ = nullptr;
};
