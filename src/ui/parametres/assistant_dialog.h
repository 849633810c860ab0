#pragma once
// The setup wizard: the settings that a company needs before she works, in thirteen steps. It shows what the base already
// holds, so that it also serves to look everything over; nothing is written before its last step.

#include "ui/outils/ecran.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/onglets.h"
#include "ui/parametres/bloc_pos.h"

#include <array>

class FormField;

class AssistantDialog : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    /// The modal run ends with wxID_OK once the settings are written.
    AssistantDialog(wxWindow* parent, DatabaseWorker& db);

private:
    // The pages, in `assistant_pages.cpp`
    struct Etape {
        const char *titre, *sous_titre;
        void (AssistantDialog::*garnir)(MiseEnPage&);
    };
    static const std::array<Etape, 13> ETAPES;
    void bienvenue(MiseEnPage& page);
    void identite(MiseEnPage& page);
    void coordonnees(MiseEnPage& page);
    void dossier_bases(MiseEnPage& page);
    void devise(MiseEnPage& page);
    void mentions(MiseEnPage& page);
    void modules(MiseEnPage& page);
    void commercial(MiseEnPage& page);
    void paiements(MiseEnPage& page);
    void articles(MiseEnPage& page);
    void numerotation(MiseEnPage& page);
    void depot(MiseEnPage& page);
    void exercice(MiseEnPage& page);
    void recapitulatif(MiseEnPage& page);

    /// A record that the wizard updates, or creates: its fields, and the box that leaves it as it is.
    struct Fiche {
        BaseModel* fiche = nullptr;
        ui::CheckBox* voulue = nullptr;
        std::map<std::string, ChampFiche*> champs = {};
    };
    ChampFiche& ajouter(Fiche& fiche, wxWindow* page, const ChampDef& champ);
    void activer(const Fiche& fiche) const;
    void proposer_dates();

    bool coche(const char* colonne) const { return saisies_.valeur(colonne).vrai(); }
    void activer_modules();
    void allumer_modules();
    void activer_taxes();
    std::string regime() const;
    std::string dossier_bases_voulu() const;
    void resumer();

    // The window
    void construire();
    /// Makes the steps up to this one: each may build on what those before it hold. Where the base is out of reach the rest is
    /// left for later, and it says why.
    std::string garnir(std::size_t derniere);
    void garnir_la_suivante();
    void dire(const std::string& motif);
    void aller(int etape);
    void montrer_refus();
    void terminer();
    void abandonner();

    DatabaseWorker& db_;
    Saisies saisies_;
    Fiche depot_, exercice_;
    std::unique_ptr<BlocPos> pos_;
    std::array<ui::RadioButton*, 3> regimes_{};
    FormField* dossier_bases_ = nullptr;
    wxWindow* page_recapitulatif_ = nullptr;
    wxFlexGridSizer* resume_ = nullptr;
    ui::StaticText *eteints_ = nullptr, *manques_ = nullptr, *avis_exercice_ = nullptr;
    ui::Button* allumer_ = nullptr;

    int etape_ = 0;
    std::size_t garnies_ = 0;
    bool coupee_ = false;  // the base was out of reach: steps are made when they are opened
    ui::StaticText *titre_, *sous_titre_, *position_;
    ui::VerticalTabBar* barre_;
    ui::Simplebook* livre_;
    ui::Button *precedent_, *suivant_, *terminer_;
};
