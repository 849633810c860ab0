/*
 * Builds the payment fields that a payment window embeds, and reads them back. The modes are
 * loaded once, and a mode's place in that list is its place in the dropdown, so a selection leads
 * straight to its code. When the mode changes, by hand or through proposer_mode, the note about
 * the cash drawer is worked out again. valeurs() checks nothing itself: refus() has to come back
 * empty before its columns are fit to save.
 */
#include "ui/reglements/saisie_reglement.h"

#include "modules/devise.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "services/caisse/mouvement_especes.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/fenetres.h"
#include "utils/langues.h"

#include <algorithm>

// The drawer is looked up for a cash mode alone. Another mode, or cash without a drawer, gives an
// empty text, and suivre_le_mode then hides the line.
std::string dire_le_tiroir(DatabaseWorker& db, const std::string& mode) {
    const auto caisse = tiers_model::est_especes(db, mode) ? caisse_service::tiroir(db) : std::nullopt;
    return caisse ? tr("Les espèces sont comptées dans le tiroir de « {caisse} ».", {{"caisse", (*caisse)["libelle"]}}) : "";
}

SaisieReglement::SaisieReglement(wxWindow* parent, DatabaseWorker& db, ui::Action change, const Voisin& a_cote)
    : Panel(parent),
      db_(db),
      modes_(modeles::choix_parmi(db, MODES_PAIEMENT, std::string("est_actif = 1 AND ") + tiers_model::EST_ARGENT)) {
    auto* date = new FieldBox(this, "Date règlement", true);
    date->poser(date_ = new ui::DatePicker(date));
    ui::Entrees libelles;
    for (const auto& mode : modes_) libelles.push_back(mode.libelle);
    const auto mode = choice_field(this, "Mode de paiement", libelles, true);
    mode_ = mode.choix;
    montant_ = new FormField(this, "Montant", {.obligatoire = true, .indice = "0", .a_droite = true});
    montant_->ctrl()->SetFont(ui::bold(12));
    montant_->ctrl()->Bind(wxEVT_TEXT, [change](wxCommandEvent& e) { e.Skip(), change(); });
    reference_ = new FormField(this, "Référence", {.indice = "N° chèque, référence virement…"});
    banque_ = new FormField(this, "Banque", {.indice = "Nom de la banque"});
    notes_ = new FormField(this, "Notes", {.multiligne = true});

    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto rangee = [&](std::initializer_list<wxWindow*> champs) { pile->Add(form_row(champs), 0, wxEXPAND); };
    rangee({date, mode.panneau, montant_});
    pile->Add(tiroir_ = new ui::StaticText(this, "", ui::font(9), ui::C::TEXT2), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    mode_->Bind(wxEVT_CHOICE, [this](wxCommandEvent& e) { e.Skip(), suivre_le_mode(); });
    if (a_cote)
        rangee({reference_, banque_, a_cote(this)});
    else
        rangee({reference_, banque_});
    pile->Add(notes_, 1, wxEXPAND);
    SetSizer(pile);
    // The day comes from the server, not from the workstation; ten characters keep the date of a
    // timestamp, so "2024-05-17 09:30:00" becomes "2024-05-17".
    date_->mettre(db.maintenant_serveur().substr(0, 10));
    if (!modes_.empty()) mode_->SetSelection(0);
    // SetSelection sends no wxEVT_CHOICE, so the drawer note has to be refreshed by hand, here as
    // in proposer_mode.
    suivre_le_mode();
}

void SaisieReglement::suivre_le_mode() {
    tiroir_->SetLabelText(dire_le_tiroir(db_, valeurs().texte("mode_paiement_code")));
    tiroir_->Show(!tiroir_->GetLabelText().empty());
    Layout();
}

double SaisieReglement::montant() const {
    // An amount that can't be read counts as 0, which refus() turns down.
    return affichage::lire_montant(montant_->valeur()).value_or(0);
}

void SaisieReglement::mettre_montant(double montant) {
    montant_->mettre(affichage::prix(Devise(db_).arrondir(montant)));  // no coin pays the rest
}

void SaisieReglement::proposer_mode(societe_model::Paiement paiement, const Value& convenu) {
    paiement.repli_premier_actif = true;
    paiement.a_credit = false;
    // The invoice's own mode comes first, then the one from the options, then the head of the list
    // when neither is among the modes loaded. The distance from the start is the place in the
    // dropdown: the third mode gives 2.
    auto propose = std::ranges::find(modes_, convenu, &modeles::Choix::valeur);
    if (propose == modes_.end())
        propose = std::ranges::find(modes_, Value(societe_model::mode_paiement(db_, paiement)), &modeles::Choix::valeur);
    if (!modes_.empty()) mode_->SetSelection(propose == modes_.end() ? 0 : static_cast<int>(propose - modes_.begin()));
    suivre_le_mode();
}

Row SaisieReglement::valeurs() const {
    // Without a selection this is -1, and the mode goes out as an empty Value instead of being
    // read outside modes_.
    const int mode = mode_->GetSelection();
    return {{"date_reglement", date_->valeur()},
            {"mode_paiement_code", mode >= 0 && mode < std::ssize(modes_) ? modes_[mode].valeur : Value()},
            {"montant", montant()},
            {"reference_paiement", reference_->valeur()},
            {"banque_nom", banque_->valeur()},
            {"notes", notes_->valeur()}};
}

std::string SaisieReglement::refus() {
    if (montant() <= 0) {
        montant_->ctrl()->SetFocus();
        return tr("⚠ Le montant doit être supérieur à 0.");
    }
    return modes_.empty() ? tr("⚠ Aucun mode de paiement disponible.") : "";
}
