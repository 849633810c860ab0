// The tables that this station keeps out of rights management.

#include "services/droits/ressources.h"
#include "ui/droits/onglet_acces.h"
#include "ui/outils/onglets.h"
#include "utils/langues.h"

namespace {

// Keeps the set of excluded tables in memory across groups: the list shows one group at a time,
// relever() carries its ticks into `exclues_`, and enregistrer() writes the whole set, whichever
// group is shown. `lues_` is what was last read or written, so the two sets differ as long as
// something is pending.
class OngletConfiguration : public OngletAcces {
public:
    OngletConfiguration(wxWindow* parent, AccesEnCours& en_cours)
        : OngletAcces(parent, en_cours),
          groupes_(ressources::grouper(ressources::connues())) {
        std::vector<ui::VerticalTabBar::Onglet> onglets;
        for (const auto& groupe : groupes_) onglets.push_back({groupe.libelle});
        barre_ = new ui::VerticalTabBar(this, onglets);
        // montrer() alone changes `groupe_`, so after a failed write the bar can go back to the
        // group still on screen.
        barre_->on_change([this](int i) { enregistrer() ? montrer(i) : barre_->set_active(groupe_); });
        tables_ = new ui::CheckListBox(this);
        tables_->SetMinSize(FromDIP(wxSize(200, 120)));  // it scrolls by itself
        tables_->Bind(wxEVT_CHECKLISTBOX, [this](wxCommandEvent&) { relever(); });

        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(barre_, 0, wxEXPAND);
        rangee->Add(tables_, 1, wxEXPAND | wxALL, FromDIP(ui::ECART));
        auto* boutons = new wxBoxSizer(wxHORIZONTAL);
        const auto bouton = [&](const char* libelle, ui::Action action, ui::Habit habit = ui::Habit::SECONDAIRE) {
            boutons->Add(new ui::Button(this, libelle, {.action = std::move(action), .habit = habit}), 0, wxLEFT,
                         FromDIP(ui::ECART));
        };
        bouton("Tout cocher (groupe)", [this] { cocher(true); });
        bouton("Tout décocher (groupe)", [this] { cocher(false); });
        boutons->AddStretchSpacer();
        bouton("Synchroniser les ressources", [this] { synchroniser(); });
        bouton("✓  Enregistrer", [this] { enregistrer_et_dire(); }, ui::Habit::PRIMAIRE);

        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(paragraphe("AUTH_IGNORE — Tables cochées ci-dessous sont EXCLUES du système RBAC.\n"
                             "Elles n'apparaîtront pas dans la matrice de permissions.\n"
                             "Les modifications sont enregistrées automatiquement au changement de groupe."),
                  0, wxALL, FromDIP(ui::ECART));
        pile->Add(new ui::Divider(this), 0, wxEXPAND);
        pile->Add(rangee, 1, wxEXPAND);
        pile->Add(new ui::Divider(this), 0, wxEXPAND);
        pile->Add(boutons, 0, wxEXPAND | wxTOP | wxRIGHT | wxBOTTOM, FromDIP(ui::ECART));
        SetSizer(pile);
    }

    void entrer() override {
        // Both sets start equal, so ticks left from an earlier visit are dropped unless they were
        // written before.
        exclues_ = lues_ = ressources::load_auth_ignore();
        montrer(groupe_);
    }

    bool enregistrer() override {
        // With equal sets nothing is written and the answer is true. `lues_` follows only after
        // the write has succeeded; if it throws, the sets still differ and the next call tries
        // again.
        return exclues_ == lues_ || tenter("AUTH_IGNORE n'a pas pu être enregistré :\n\n{erreur}", [this] {
                   ressources::save_auth_ignore(exclues_);
                   lues_ = exclues_;
               });
    }

private:
    const std::vector<Row>& montrees() const { return groupes_[groupe_].ressources; }

    void montrer(int i) {
        // Set first, since montrees() reads it; it must be a valid index into `groupes_`.
        groupe_ = i;
        ui::Entrees noms;
        for (const Row& table : montrees()) noms.push_back(table.texte("table_name"));
        tables_->remplir(noms);
        for (unsigned n = 0; n < noms.size(); ++n) tables_->Check(n, exclues_.contains(noms[n]));
    }

    /// The ticks on screen are those of the list.
    void relever() {
        // `n` moves on with each table because the test runs once per turn. This needs the list to
        // show the same group, in the same order, as montrees().
        for (unsigned n = 0; const Row& table : montrees())
            if (tables_->IsChecked(n++))
                exclues_.insert(table.texte("table_name"));
            else
                exclues_.erase(table.texte("table_name"));
    }

    void cocher(bool toutes) {
        for (unsigned n = 0; n < tables_->GetCount(); ++n) tables_->Check(n, toutes);
        // wxCheckListBox sends no event for ticks set in code, so `exclues_` is brought up to date
        // by hand.
        relever();
    }

    void enregistrer_et_dire() {
        // enregistrer() also returns true when nothing was pending, so this case is told apart
        // beforehand.
        if (exclues_ == lues_) return dire("Aucune modification à enregistrer.", "Configuration");
        if (enregistrer()) dire(tr("AUTH_IGNORE enregistré : {n} table(s) exclue(s).", {{"n", exclues_.size()}}));
    }

    void synchroniser() {
        // The ticks are stored first, and if that fails the synchronisation does not run.
        if (enregistrer() && tenter("{erreur}", [this] { ressources::synchroniser(db_); }))
            dire("Synchronisation terminée.\nLes nouvelles tables ont été ajoutées.");
    }

    const std::vector<ressources::Groupe> groupes_;
    int groupe_ = 0;
    std::set<std::string> exclues_, lues_;  // as ticked, and as stored
    ui::VerticalTabBar* barre_;
    ui::CheckListBox* tables_;
};

}  // namespace

OngletAcces* onglet_configuration(wxWindow* parent, AccesEnCours& en_cours) {
    return new OngletConfiguration(parent, en_cours);
}
