// Record sheets, each a table: with pages or without, taller than the screen, and with a choice among thousands.

#include "galerie/galerie.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/widgets.h"
#include "ui/tiers/fiche_tiers.h"

using namespace fiche;
using galerie::base;

namespace {

// "Avancement" names no column: its widget comes from FicheProjet::creer_widget, and the content
// of the "Suivi" page from creer_page.
const FicheDef FICHE_PROJET = {
    .modele = PROJETS,
    .nouveau = "Nouveau projet",
    .champs =
        {
            onglet("Projet"),
            {"Code", "code", fige},
            {"Libellé", "libelle"},
            {"Client", "client_id", indice("Rechercher un client")},
            {"Statut", "statut", premiere},
            {"Début", "date_debut"},
            {"Fin prévue", "date_fin_prevue"},
            {"Budget", "budget_depenses", montant, sans_zero},
            {"Avancement", "", propre, sur(12)},
            {"Notes", "notes"},
            onglet("Suivi", "suivi"),
        },
};

/// A sheet with a widget and a page of its own.
class FicheProjet : public FicheDialog {
public:
    FicheProjet(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
        : FicheDialog(parent, db, FICHE_PROJET, cle, std::move(parcours)) {}

protected:
    wxWindow* creer_widget(const ChampDef&, wxWindow* parent) override {
        avancement_ = new ui::BlocTotal(parent, "Budget");
        // Each change of the budget field refreshes the total, which therefore follows the typing
        // without being stored.
        champ("budget_depenses").sur_changement([this] { compter(); });
        return avancement_;
    }
    wxWindow* creer_page(std::string_view, wxWindow* parent) override {
        return new ui::PlaceholderPanel(parent, "Suivi", "Les dépenses du projet apparaîtront ici.");
    }
    // Greys "Suivi" while the record is new, then recomputes the total, since loading another
    // record changes the budget.
    void fiche_changee() override {
        griser_page("Suivi", fiche().est_nouveau());
        compter();
    }

private:
    // Uses avancement_, which is null until creer_widget has run, so it must not be called
    // earlier.
    void compter() { avancement_->definir(milliers(champ("budget_depenses").valeur().texte()) + " FCFA"); }

    ui::BlocTotal* avancement_ = nullptr;
};

/// Every field of a client on one page, taller than any screen.
const FicheDef& fiche_haute() {
    // Built once, on the first call, from a copy, so FICHE_CLIENT keeps its tabs. Being static, it
    // outlives the sheets that refer to it.
    static const FicheDef haute = [] {
        FicheDef def = FICHE_CLIENT;
        // Removing the ONGLET entries is what puts all the fields on one page. string_view
        // compares the column name by its characters.
        std::erase_if(def.champs, [](const auto& c) {
            return c.genre == ChampDef::ONGLET || std::string_view(c.colonne) == "code_type_tarif";
        });
        def.largeur = 560;
        return def;
    }();
    return haute;
}

const galerie::Page FICHES("Fiches", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    wxSizer* g = galerie::groupe(page, "Fiches");
    wxWindow* p = g->GetContainingWindow();
    // Only used while the page is built; the actions capture page by value and call base() on each
    // click.
    const auto bouton = [&](const char* nom, ui::Action ouvrir) {
        g->Add(new ui::Button(p, nom, std::move(ouvrir)), 0, wxBOTTOM, ui::ECART);
    };
    bouton("Client", [page] { FicheClient(page, base()).montrer(); });
    bouton("Client, sur une page", [page] { ouvrir_fiche(page, base(), fiche_haute()); });
    bouton("Mode de paiement", [page] {
        // The list is created just to run its on_new; Destroy then removes it, or it would remain
        // a child of page.
        auto* liste = dynamic_cast<ListePanel*>(ecrans::onglet("Modes paiement")(page, base()));
        liste->on_new();
        liste->Destroy();
    });
    bouton("Projet", [page] { FicheProjet(page, base()).montrer(); });
    return page;
});

}  // namespace
