#include "ui/reglements/regler_facture_dialog.h"

#include "base/nombres.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/regles_documents.h"
#include "services/reglements/compensation.h"
#include "services/reglements/reglements_service.h"
#include "ui/documents/demander_accord.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/refus.h"
#include "ui/reglements/liste_factures.h"
#include "ui/reglements/saisie_reglement.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

using ui::C;

namespace {

bool est_vente(const Row& facture) {
    return facture.texte("sens") == nom_sens(Sens::VENTE);
}

/// A credit note is paid by a refund.
const reglements_service::Flux& flux(const Row& facture) {
    using namespace reglements_service;
    if (reste_a_payer::rend_l_argent(facture.texte("type_document")))
        return est_vente(facture) ? REMBOURSEMENT : REMBOURSEMENT_FOU;
    return est_vente(facture) ? ENCAISSEMENT : DECAISSEMENT;
}

std::vector<ui::Indicateur> figures(const Row& facture) {
    const double restant = facture.reel("montant_restant");
    const double credite = facture.reel("total_ttc") - facture.reel("montant_regle") - restant;
    return {{.libelle = est_vente(facture) ? "Client" : "Fournisseur", .valeur = facture.texte("tiers_nom", "—")},
            {.libelle = "Total TTC", .valeur = affichage::argent(facture.reel("total_ttc"))},
            {.libelle = credite >= 1 ? "Réglé et avoirs" : "Déjà réglé",
             .valeur = affichage::argent(facture.reel("total_ttc") - restant)},
            {.libelle = "Restant dû", .valeur = affichage::argent(restant), .puce = restant > 0 ? C::DANGER : C::SUCCESS}};
}

/// What has been paid already, though not on this invoice: nobody is to pay twice.
double credit_du_tiers(DatabaseWorker& db, const Row& facture) {
    const std::int64_t tiers = facture.entier("tiers_id");
    if (tiers == 0 || reste_a_payer::rend_l_argent(facture.texte("type_document"))) return 0;
    return Devise(db).arrondir(dettes::credit(db, est_vente(facture) ? tiers_model::CLIENT : tiers_model::FOURNISSEUR, tiers));
}

/// What somebody should know before money moves; empty when there is nothing to say.
std::string avis(DatabaseWorker& db, const Row& facture) {
    if (const double credit = credit_du_tiers(db, facture); credit > 0)
        return tr("Avances et avoirs pas encore utilisés : {montant}. F1 dit comment s'en servir.",
                  {{"montant", affichage::argent(credit)}});
    double dues = 0;  // by who is about to be given money back
    for (const auto& due : compensation::factures(db, facture)) dues += due.montant_restant;
    return dues > 0 ? tr("Factures encore dues : {montant}. « Déduire d'une facture… », dans la liste, les paie sans argent.",
                         {{"montant", affichage::argent(dues)}})
                    : "";
}

}  // namespace

ReglerFactureDialog::ReglerFactureDialog(wxWindow* parent, DatabaseWorker& db, const Row& facture)
    : Dialog(parent, tr("Règlement — {numero}", {{"numero", facture["numero"]}})),
      db_(db),
      facture_(facture),
      restant_(facture.reel("montant_restant")) {
    aide_ = types_documents::est_achat(facture.texte("type_document")) ? "paiements-emis" : "encaissements";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    saisie_ = new SaisieReglement(
        corps, db, [this] { montrer_solde(); },
        [this](wxWindow* zone) {
            auto* boite = new FieldBox(zone, "Nouveau solde après règlement");
            boite->poser(solde_ = new ui::TextCtrl(boite, "", wxTE_READONLY | wxTE_RIGHT));
            return boite;
        });
    etat_ = new ui::StaticText(corps, "", ui::font(10), C::RED);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(bande_de_cartes(corps, figures(facture), &cartes_), 0, wxEXPAND);
    if (const std::string texte = avis(db, facture); !texte.empty())
        pile->Add(new ui::StaticText(corps, texte, ui::bold(10), C::WARNING_TEXT), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(etat_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));  // above the amount: a small screen hides what follows
    pile->Add(saisie_, 1, wxEXPAND);
    corps->SetSizer(pile);

    composer(new ui::Entete(this, tr("Règlement — {numero}", {{"numero", facture["numero"]}}),
                            tr(reglements_model::libelle_type(flux(facture).type))),
             corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "✓  Valider le règlement", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
    ecran::dimensionner(this, FromDIP(wxSize(760, 560)), {680, 460});

    saisie_->proposer_mode({.type = est_vente(facture) ? "VENTE" : "ACHAT",
                            .tiers_type = flux(facture).tiers_type,
                            .tiers_id = facture.entier("tiers_id")},
                           facture["mode_paiement_code"]);
    saisie_->mettre_montant(restant_);
    saisie_->SetFocus();
    montrer_solde();
}

void ReglerFactureDialog::montrer_solde() {
    const double solde = arrondi(restant_ - saisie_->montant(), 2);
    solde_->mettre(affichage::argent(solde));
    solde_->SetForegroundColour(Devise(db_).depasse(solde, 0) ? C::WARNING_TEXT : C::SUCCESS_TEXT);
}

void ReglerFactureDialog::valider() {
    etat_->SetLabelText(saisie_->refus());
    if (!etat_->GetLabelText().empty()) return;
    const double montant = saisie_->montant();
    if (Devise(db_).depasse(montant, restant_) &&
        ui::messageBox(tr("Le montant saisi ({montant}) dépasse le restant dû ({restant}).\n\nContinuer quand même ?",
                          {{"montant", affichage::montant(montant)}, {"restant", affichage::montant(restant_)}}),
                       "Montant supérieur au restant", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return;
    Row reglement = saisie_->valeurs();
    reglement.mettre({{"montant", montant},
                      {"type_reglement", flux(facture_).type},
                      {"tiers_type", flux(facture_).tiers_type},
                      {"tiers_id", facture_["tiers_id"]},
                      {"tiers_nom", facture_["tiers_nom"]}});
    try {
        // What he gives beyond that stays his, on the payment.
        Accord accord;
        if (demander_accord(this, accord, [&] {
                numero_ = reglements_service::enregistrer(
                    db_, reglement, {{{.numero = facture_.texte("numero")}, std::min(montant, restant_)}}, accord);
            }))
            EndModal(wxID_OK);
    } catch (const std::exception&) {
        refus::dire(this, *etat_);
        relire();
    }
}

/// Another station may have paid it: what is left is asked again.
void ReglerFactureDialog::relire() {
    const Row facture =
        sans_echec("ui.reglements", facture_, [&] { return regles_documents::lire_entete(db_, facture_.texte("numero")); });
    if (reste_a_payer::de(facture) == restant_) return;
    restant_ = reste_a_payer::de(facture);
    const auto a_jour = figures(facture);
    for (std::size_t i = 0; i < cartes_.size(); ++i) cartes_[i]->mettre(a_jour[i]);
    saisie_->mettre_montant(restant_);
    montrer_solde();
}

std::string regler_facture(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    try {
        const Row facture = regles_documents::lire_entete(db, numero);
        if (!refus::exiger_droit(parent, reglements_service::RESSOURCE, "CREATE")) return {};
        if (facture.reel("montant_restant") <= 0)
            throw ErreurMetier(tr("La facture {numero} ne doit plus rien.", {{"numero", numero}}));
        ReglerFactureDialog dialogue(parent, db, facture);
        dialogue.ShowModal();
        return dialogue.get_result_numero();
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), "Règlement", wxOK | wxICON_WARNING, parent);
        return {};
    }
}
