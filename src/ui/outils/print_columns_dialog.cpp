/*
 * Shows one checkbox for each column that isn't hidden, and gives back the ticked ones as
 * positions in the caller's vector. The constructor picks its words by the label of the confirming
 * button, fills the list and `offertes_` side by side, and ticks everything.
 * `get_selected_indices` then reads both by the same row number, so they must keep the same order
 * and length.
 */
#include "ui/outils/print_columns_dialog.h"

#include "services/droits/couts.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"

using ui::ECART;

namespace {

struct Mots {
    std::string_view bouton;
    const char *titre, *consigne;
};
// The entry with an empty button ends the search and serves whatever label isn't above it, so it
// must stay last.
constexpr Mots MOTS[] = {
    {"Imprimer", a_traduire("Colonnes à imprimer"), a_traduire("Cochez les colonnes à inclure dans l'impression :")},
    {"Générer Excel", a_traduire("Colonnes à exporter en Excel"),
     a_traduire("Cochez les colonnes à inclure dans l'export Excel :")},
    {"", a_traduire("Colonnes à exporter en PDF"), a_traduire("Cochez les colonnes à inclure dans le PDF :")},
};

}  // namespace

PrintColumnsDialog::PrintColumnsDialog(wxWindow* parent, const std::vector<ColonneTableau>& colonnes, std::string_view titre,
                                       std::string_view ok_label)
    : Dialog(parent, titre) {
    // "Générer le PDF" equals neither of the first two labels: the search stops at the empty one,
    // which has the words for a PDF.
    const Mots* mots = MOTS;
    while (!mots->bouton.empty() && mots->bouton != ok_label) ++mots;

    auto* corps = new ui::Panel(this);
    ui::Entrees titres;
    for (int i = 0; i < std::ssize(colonnes); ++i) {
        const ColonneTableau& colonne = colonnes[static_cast<std::size_t>(i)];
        if (est_cachee(colonne)) continue;
        // From row to column: if the second of three columns is hidden, this holds {0, 2}, and
        // ticking the second row gives 2.
        offertes_.push_back(i);
        titres.push_back(colonne.titre);
    }
    cases_ = new ui::CheckListBox(corps, titres);
    cases_->SetMinSize(FromDIP(wxSize(-1, 120)));  // it scrolls by itself
    const auto cocher = [this](bool cochees) {
        for (unsigned i = 0; i < cases_->GetCount(); ++i) cases_->Check(i, cochees);
    };
    cocher(true);

    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    boutons->Add(new ui::Button(corps, "Tout cocher", [cocher] { cocher(true); }), 0, wxRIGHT, FromDIP(ECART));
    boutons->Add(new ui::Button(corps, "Tout décocher", [cocher] { cocher(false); }));

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::StaticText(corps, mots->consigne, ui::font(9)), 0, wxBOTTOM, FromDIP(ECART));
    pile->Add(cases_, 1, wxEXPAND);
    pile->Add(boutons, 0, wxTOP, FromDIP(ECART));
    corps->SetSizer(pile);

    composer(new ui::Entete(this, mots->titre), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, ok_label, {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    ecran::dimensionner(this, {380, 560}, {320, 320});
}

std::vector<int> PrintColumnsDialog::get_selected_indices() const {
    std::vector<int> choisies;
    for (unsigned i = 0; i < cases_->GetCount(); ++i)
        if (cases_->IsChecked(i)) choisies.push_back(offertes_[i]);
    return choisies;
}
