// The screens of reports, journals and ledgers: a row of tabs, a report each. One is read when its tab is first shown.

#include "ui/navigation/ecrans.h"
#include "ui/outils/onglets.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/rapports/rapport_panel.h"
#include "utils/langues.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

// Tabs, pages of the book, `pages_` and `ouvertes_` share one index. Printing, exporting,
// reloading and the choice of columns are passed on to the panel of the selected page, found by
// actif().
class ClasseurRapports : public ui::Panel,
                         public Rechargeable,
                         public Imprimable,
                         public ExportPdf,
                         public ExportTableur,
                         public AvecColonnes,
                         public AvecRapports,
                         public AvecAide {
public:
    ClasseurRapports(wxWindow* parent, DatabaseWorker& db, const char* ecran, const char* aide)
        : Panel(parent),
          db_(db),
          aide_(aide),
          pages_(rapports::pages(db, ecran)),
          ouvertes_(pages_.size()) {
        SetBackgroundColour(ui::C::BG);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        // Without any report there is neither bar nor book: `livre_` stays null, actif() then
        // gives null, and the commands fall back on their messages or do nothing.
        if (pages_.empty()) {
            auto* texte = new ui::StaticText(
                this,
                tr("Aucune dépense enregistrée.") + "\n\n" +
                    tr("Le module Facturation n'étant pas ouvert, le rapport Finances ne porte que sur les dépenses — et sur la "
                       "paie, quand le module Paie / RH est ouvert."),
                ui::font(11), ui::C::TEXT2);
            texte->Wrap(FromDIP(600));
            pile->Add(texte, 1, wxEXPAND | wxALL, FromDIP(24));
        } else {
            std::vector<std::string> titres;
            for (const auto* rapport : pages_) titres.emplace_back(rapport->onglet);
            barre_ = new ui::TabBar(this, titres);
            barre_->on_change([this](int i) { tourner(i); });
            livre_ = new ui::Simplebook(this);
            // Every page exists from the start, still empty, so that the book accepts any index of
            // a tab; tourner() puts the report in later.
            for (std::size_t i = 0; i < pages_.size(); ++i) {
                auto* page = new ui::Panel(livre_);
                page->SetSizer(new wxBoxSizer(wxVERTICAL));
                livre_->AddPage(page, wxString());
            }
            // The bar of a lone report is hidden, not left out, because montrer_rapport() goes
            // through it.
            barre_->Show(pages_.size() > 1);
            pile->Add(barre_, 0, wxEXPAND);
            pile->Add(livre_, 1, wxEXPAND);
            tourner(0);
        }
        SetSizer(pile);
    }

    void recharger() override {
        if (auto* rapport = actif()) rapport->recharger();
    }
    void montrer_rapport(std::string_view id) override {
        // An unknown id is ignored. This also covers the screen without reports, where the search
        // finds nothing and the null `barre_` is never reached.
        const auto page = std::ranges::find(pages_, id, &rapports::Rapport::id);
        if (page == pages_.end()) return;
        barre_->set_active(static_cast<int>(page - pages_.begin()));
        // Turns to the page that the bar says is selected, so that both agree after the call.
        tourner(barre_->GetSelection());
    }
    bool peut_imprimer() const override { return actif(); }
    void on_print() override { on_export_pdf(); }
    void on_export_pdf() override {
        if (auto* rapport = actif()) return rapport->on_export_pdf();
        ui::messageBox("Aucun export PDF disponible pour cet onglet.", "Export PDF", wxOK | wxICON_INFORMATION, this);
    }
    void on_export() override {
        if (auto* rapport = actif()) return rapport->on_export();
        ui::messageBox("Aucun export Excel disponible pour cet onglet.", "Export Excel", wxOK | wxICON_INFORMATION, this);
    }
    ListeColonnes* get_customizable_list() override { return actif() ? actif()->get_customizable_list() : nullptr; }
    const char* help_id() const override { return aide_; }

private:
    RapportPanel* actif() const { return livre_ ? ouvertes_[static_cast<std::size_t>(livre_->GetSelection())] : nullptr; }
    void tourner(int i) {
        // ChangeSelection sends no page event, unlike SetSelection.
        livre_->ChangeSelection(static_cast<std::size_t>(i));
        // A reference to the slot, not a copy of the pointer: the assignment below is what marks
        // the tab as opened.
        auto*& rapport = ouvertes_[static_cast<std::size_t>(i)];
        if (rapport) return rapport->recharger();  // others may have written meanwhile
        wxWindow* page = livre_->GetPage(static_cast<std::size_t>(i));
        // The page owns the panel as its wx parent and destroys it; `ouvertes_` merely points to
        // it. The constructor of the panel starts its own reading, so no recharger() is needed
        // here.
        rapport = new RapportPanel(page, db_, *pages_[static_cast<std::size_t>(i)]);
        page->GetSizer()->Add(rapport, 1, wxEXPAND);
        // The page may have its size already, and a child added afterwards gets no place until the
        // sizer runs again.
        page->Layout();
    }

    DatabaseWorker& db_;
    const char* const aide_;
    const std::vector<const rapports::Rapport*> pages_;
    std::vector<RapportPanel*> ouvertes_;
    ui::TabBar* barre_ = nullptr;
    ui::Simplebook* livre_ = nullptr;
};

struct Classeur {
    const char *ecran, *aide;
};
// The screen key selects the reports and the second text names the help page, which several
// screens may share: journal_ventes and journal_caisse both open "journaux".
constexpr Classeur CLASSEURS[] = {
    {"rapports_ventes", "rapports-ventes"},
    {"rapports_achats", "rapports-achats"},
    {"rapports_finances", "rapports-finances"},
    {"rapports_clients", "rapports-clients"},
    {"rapports_fournisseurs", "rapports-fournisseurs"},
    {"journaux", "journaux"},
    {"journal_ventes", "journaux"},
    {"journal_achats", "journaux"},
    {"journal_depenses", "journaux"},
    {"journal_caisse", "journaux"},
    {"journal_retours", "journaux"},
    {"journal_ecritures", "journaux"},
    {"grands_livres", "grands-livres"},
    {"grand_livre_clients", "grands-livres"},
    {"grand_livre_fournisseurs", "grands-livres"},
    {"grand_livre_stocks", "grand-livre-stocks"},
    {"balances", "balances"},
};

// The row is a template argument, so every screen gets a function of the same signature without
// captured state: creer<0> opens rapports_ventes, creer<5> opens journaux.
template <std::size_t I>
wxWindow* creer(wxWindow* parent, DatabaseWorker& db) {
    return new ClasseurRapports(parent, db, CLASSEURS[I].ecran, CLASSEURS[I].aide);
}
template <std::size_t... I>
std::array<ecrans::Ecran, sizeof...(I)> joindre_ecrans(std::index_sequence<I...>) {
    return {ecrans::Ecran(CLASSEURS[I].ecran, creer<I>)...};
}
// Built during static initialisation. Its length follows CLASSEURS, so a new row gets its Ecran
// with no change here.
const auto ECRANS = joindre_ecrans(std::make_index_sequence<std::size(CLASSEURS)>());

}  // namespace
