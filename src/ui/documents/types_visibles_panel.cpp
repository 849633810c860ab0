// The tab of the parameters that hides kinds of documents from everybody.

#include "base/textes.h"
#include "modules/types_documents.h"
#include "services/documents/types_visibles.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/capacites.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

// Check boxes stand in the order of `types_`: `cases_[i]` always belongs to `types_[i]`, and both
// are rebuilt together by `charger`. Ticking writes nothing; `enregistrer` reads all the boxes
// back at once.
class TypesVisiblesPanel : public ui::Panel, public AvecSaisie {
public:
    TypesVisiblesPanel(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
        SetBackgroundColour(ui::C::SURFACE);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        settings_caption(
            this, pile,
            "Décochez un type de document pour le masquer globalement (menus, barre latérale, toolbar) pour tous les "
            "utilisateurs. Ce qui est vendu ou acheté garde ses lignes, son stock et ses montants ; les brouillons et les "
            "commandes en cours seront archivés et leur effet sur le stock sera annulé.",
            700);
        settings_section(this, pile, "Visibilité des types de documents");
        pile->Add(liste_ = new wxBoxSizer(wxVERTICAL), 0, wxEXPAND);
        pile->Add(new ui::Divider(this), 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ui::ECART));
        auto* pied = new wxBoxSizer(wxHORIZONTAL);
        pied->Add(etat_ = new ui::StaticText(this, "", ui::bold(10), ui::C::SUCCESS_TEXT), 1, wxALIGN_CENTER_VERTICAL);
        pied->Add(new ui::Button(this, "✓  Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE}));
        pile->Add(pied, 0, wxEXPAND);
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
        SetSizer(marge);
        // Removes the "saved" message when the delay started by `enregistrer` has run out.
        effacer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { etat_->SetLabelText(""); });
        charger();
    }
    // Compares each box with the visibility last read, pair by pair. A box ticked and then
    // unticked again therefore counts as no change.
    bool modifie() const override {
        return !std::ranges::equal(types_, cases_, {}, &types_documents::TypeDocument::est_visible,
                                   [](const ui::CheckBox* coche) { return coche->GetValue(); });
    }
    bool enregistrer() override {
        std::map<std::string, bool> voulus;
        for (std::size_t i = 0; i < types_.size(); ++i) voulus[types_[i].code] = cases_[i]->GetValue();
        // The confirmation is inside the try because it queries the database too. The busy cursor
        // comes after it, so that it does not show over the question.
        try {
            if (!confirmer(voulus)) return false;
            const wxBusyCursor sablier;
            types_visibles::definir(db_, voulus);
        } catch (...) {
            refus::montrer(this, refus::ENREGISTREMENT);
            return false;
        }
        // Reads the types again so that `modifie` compares with what is now stored. After a
        // refusal or an error this is not reached, and the user's ticks remain.
        charger();
        etat_->SetLabelText(tr("✓ Enregistré"));
        effacer_.StartOnce(3000);
        return true;
    }

private:
    void charger() {
        // `Clear(true)` also destroys the boxes, so the pointers in `cases_` must be dropped
        // before anything reads them.
        liste_->Clear(true);
        cases_.clear();
        types_ = types_documents::tous(db_);
        for (const auto& type : types_) {
            auto* coche = new ui::CheckBox(this, "", type.est_visible);
            // Set apart from the constructor because `SetLabelText` shows an ampersand as it
            // stands instead of taking it for a shortcut.
            coche->SetLabelText(nom(type));
            liste_->Add(coche, 0, wxBOTTOM, FromDIP(6));
            cases_.push_back(coche);
        }
        Layout();
    }

    static std::string nom(const types_documents::TypeDocument& type) {
        return tr_libelle(type.libelle) + "  (" + type.code + ")";
    }

    /// Documents that would be archived are named first.
    bool confirmer(const std::map<std::string, bool>& voulus) {
        // Only a type that goes from visible to hidden is looked at, and it is named only if
        // documents are waiting. `voulus` must hold every code of `types_`, or `at` throws.
        std::vector<std::string> pieces;
        for (const auto& type : types_)
            if (type.est_visible && !voulus.at(type.code))
                if (const auto n = types_visibles::documents_en_attente(db_, type.code))
                    pieces.push_back("  • " + tr("{type} : {n} pièce(s)", {{"type", nom(type)}, {"n", n}}));
        // With nothing to archive, saving goes on without a question. Otherwise only an explicit
        // Yes lets it through, and No is the default button.
        return pieces.empty() ||
               ui::messageBox(
                   tr("Les types de documents suivants vont être masqués alors qu'ils ont des brouillons ou des commandes en "
                      "cours :\n\n"
                      "{liste}\n\nCes pièces vont être ARCHIVÉES et leur effet sur le stock sera ANNULÉ. Cette action est "
                      "irréversible.\n\nContinuer ?",
                      {{"liste", joindre(pieces, "\n")}}),
                   "Confirmation — archivage", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
    }

    DatabaseWorker& db_;
    std::vector<types_documents::TypeDocument> types_;
    std::vector<ui::CheckBox*> cases_;
    wxBoxSizer* liste_;
    ui::StaticText* etat_;
    wxTimer effacer_;
};

}  // namespace

// The class is local to this unit, so this object is what gives the rest of the program a way to
// create the panel.
static const ecrans::Onglet ONGLET("Types de documents", fabrique<TypesVisiblesPanel>);
