/*
 * Lets the user search a table and pick one record in a modal window. Every change of the search
 * text runs `charger()`, which gives the list a new query and a new count; Enter, the activation
 * of a row and the button all end in `choisir_ligne()`. That one copies the selected row into
 * `choisie`, which `choisir_fiche` hands to its caller once the window has closed.
 */
#include "ui/outils/choix_fiche.h"

#include "base/textes.h"
#include "db/base_model.h"
#include "ui/outils/ecran.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "utils/langues.h"

namespace {

class ChoixFiche : public ui::Dialog {
public:
    ChoixFiche(wxWindow* parent, DatabaseWorker& db, const ModelDef& modele, std::string_view titre, const std::string& condition)
        : Dialog(parent, titre),
          db_(db),
          modele_(modele),
          condition_(condition) {
        auto* corps = new ui::Panel(this);
        recherche_ = new ui::SearchCtrl(corps, "Rechercher…");
        liste_ = new VirtualListCtrl(corps, {{{"Code", modele.code, 140}, {"Libellé", modele.libelle, 300}}});
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(recherche_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(liste_, 1, wxEXPAND);
        corps->SetSizer(pile);
        auto* choisir =
            new ui::Button(this, "Sélectionner", {.action = [this] { choisir_ligne(); }, .habit = ui::Habit::PRIMAIRE});
        composer(new ui::Entete(this, titre), corps, {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), choisir});

        recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { charger(); });
        recherche_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { choisir_ligne(); });  // Enter
        liste_->on_activate([this] { choisir_ligne(); });
        // The Down key goes from the search field to the list; once the list has the keyboard, the
        // key is passed on and moves the selection.
        Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
            if (e.GetKeyCode() == WXK_DOWN && !liste_->HasFocus())
                liste_->prendre_clavier();
            else
                e.Skip();
        });
        charger();
        ecran::dimensionner(this, FromDIP(wxSize(560, 480)), {420, 320});
    }

    std::optional<Row> choisie;

private:
    void charger() {
        const modeles::Recherche recherche{
            .texte = std::string(rogner(recherche_->valeur())), .tri = modele_.libelle, .condition = condition_};
        // The search is captured by value, because the list keeps this reader after `charger()`
        // has returned. The same search feeds the count, so rows and total agree.
        const auto lire = [&modele = modele_, recherche](DatabaseWorker& db, std::int64_t debut, std::int64_t limite) {
            return modeles::search(db, modele, recherche, {limite, debut});
        };
        liste_->set_texte_vide(recherche.texte.empty() ? tr("Cette liste est vide.")
                                                       : tr("Rien ne correspond à « {texte} ».", {{"texte", recherche.texte}}));
        liste_->set_data(db_, lire, modeles::count_search(db_, modele_, recherche));
        // The only match is the one that is meant.
        if (liste_->GetItemCount() == 1) liste_->selectionner(0);
    }

    void choisir_ligne() {
        // With no row selected, as when nothing matches, Enter leaves the window open.
        const Row* ligne = liste_->get_selected();
        if (!ligne) return;
        choisie = *ligne;
        EndModal(wxID_OK);
    }

    DatabaseWorker& db_;
    const ModelDef& modele_;
    const std::string condition_;
    ui::SearchCtrl* recherche_;
    VirtualListCtrl* liste_;
};

}  // namespace

std::optional<Row> choisir_fiche(wxWindow* parent, DatabaseWorker& db, const ModelDef& modele, std::string_view titre,
                                 const std::string& condition) {
    ChoixFiche choix(parent, db, modele, titre, condition);
    choix.ShowModal();
    // Filled by `choisir_ligne()` alone, so cancelling returns nothing without a look at the
    // result of `ShowModal()`.
    return std::move(choix.choisie);
}
