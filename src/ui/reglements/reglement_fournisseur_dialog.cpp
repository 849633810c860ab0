#include "ui/reglements/reglement_fournisseur_dialog.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "services/reglements/reglements_service.h"
#include "ui/documents/demander_accord.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/reglements/liste_factures.h"
#include "ui/reglements/saisie_reglement.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

using namespace affectation_service;
using ui::C;

ReglementFournisseurDialog::ReglementFournisseurDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, "Nouveau règlement fournisseur"),
      db_(db),
      fournisseurs_(db.table("fournisseurs")
                        .select("id, code, raison_sociale")
                        .where("est_actif", "=", 1)
                        .order_by(db.ordre_expr("fournisseurs", "raison_sociale"))
                        .get()) {
    aide_ = "paiements-emis";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* choix = new FieldBox(corps, "Fournisseur", true);
    choix->poser(fournisseur_ = new SearchableComboBox(choix, "Nom ou code du fournisseur", [this] { changer_fournisseur(); }));
    ui::Entrees libelles;
    for (const Row& f : fournisseurs_) libelles.push_back(f.texte("code") + " — " + f.texte("raison_sociale"));
    fournisseur_->set_items(std::move(libelles));

    std::vector<ui::Indicateur> figures;
    for (const char* libelle : {"Total dû", "Factures impayées", "Solde sélectionné", "Différence"})
        figures.push_back({.libelle = libelle, .valeur = "0"});
    // The amount, which is typed, comes into sight before what is read.
    const bool bas = ecran::zone_pour(this).height < ui::a_l_echelle(this, 800);
    wxWindow* cartes = bande_de_cartes(corps, figures, &cartes_, bas ? 48 : 92);
    information_ = new ui::StaticText(corps, "", ui::font(10), C::TEXT2);
    factures_ = new ListeFactures(corps, [this] { suivre_coches(); });
    factures_->SetMinSize(FromDIP(wxSize(-1, bas ? 96 : 150)));
    saisie_ = new SaisieReglement(corps, db, [this] { montrer_figures(); });
    etat_ = new ui::StaticText(corps, "", ui::font(10), C::RED);

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(choix, 0, wxEXPAND);
    pile->Add(cartes, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(information_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(factures_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(etat_, 0, wxEXPAND);  // above the amount: a small screen hides what follows
    pile->Add(saisie_, 0, wxEXPAND);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, "Nouveau règlement fournisseur", tr("Paiement fournisseur")), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "✓  Valider le règlement", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
    ecran::dimensionner(this, FromDIP(wxSize(920, 760)), {700, 460});
    saisie_->proposer_mode({.type = "ACHAT", .tiers_type = "FOURNISSEUR"});
    changer_fournisseur();
    fournisseur_->champ()->SetFocus();
}

void ReglementFournisseurDialog::changer_fournisseur() {
    const int choisi = fournisseur_->choisie();
    std::vector<Facture> factures;
    double a_rendre = 0;
    if (choisi >= 0) {
        const std::int64_t id = fournisseurs_[static_cast<std::size_t>(choisi)].entier("id");
        factures = factures_non_soldees(db_, "FOURNISSEUR", id);
        a_rendre = ListeFactures::du(factures_non_soldees(db_, "FOURNISSEUR", id, true));
        saisie_->proposer_mode({.type = "ACHAT", .tiers_type = "FOURNISSEUR", .tiers_id = id});
    }
    const bool vide = factures.empty();
    factures_->mettre(std::move(factures));
    information_->Show(vide || a_rendre > 0);
    information_->SetLabelText(
        !vide && a_rendre > 0
            ? tr("Il vous doit {montant} sur des retours : déduisez-les d'abord de ses factures (clic droit sur le retour).",
                 {{"montant", affichage::argent(a_rendre)}})
        : choisi < 0 ? tr("Sélectionnez un fournisseur pour afficher ses factures non réglées.")
                     : tr("Ce fournisseur n'a aucune facture non réglée — le montant saisi sera enregistré comme acompte."));
    montrer_figures();
    Layout();
    factures_->GetParent()->Layout();
}

void ReglementFournisseurDialog::suivre_coches() {
    saisie_->mettre_montant(ListeFactures::du(factures_->cochees()));
    montrer_figures();
}

void ReglementFournisseurDialog::montrer_figures() {
    const double solde = ListeFactures::du(factures_->cochees()), ecart = arrondi(saisie_->montant() - solde, 2);
    const std::string valeurs[] = {affichage::argent(ListeFactures::du(factures_->factures())),
                                   std::to_string(factures_->factures().size()), affichage::argent(solde),
                                   (ecart > 0   ? "+"
                                    : ecart < 0 ? "-"
                                                : "") +
                                       affichage::argent(std::abs(ecart))};
    for (std::size_t i = 0; i < cartes_.size(); ++i) {
        ui::Indicateur indicateur = cartes_[i]->indicateur();
        indicateur.valeur = valeurs[i];
        cartes_[i]->mettre(std::move(indicateur));
    }
}

std::optional<ReglementFournisseurDialog::Repartition> ReglementFournisseurDialog::repartir() {
    const double montant = saisie_->montant();
    const auto cochees = factures_->cochees();
    Plan soldees;
    for (const Facture& f : cochees) soldees.push_back({f, f.montant_restant});
    const double solde = ListeFactures::du(cochees);
    if (cochees.empty()) return Repartition{montant, {}};
    if (Devise(db_).egal(montant, solde)) return Repartition{montant, soldees};
    if (montant < solde) return Repartition{montant, repartir_fifo(montant, cochees)};
    return repartir_exces(montant, soldees, solde);
}

/// More than what the ticked invoices owe: the user says what becomes of the rest.
std::optional<ReglementFournisseurDialog::Repartition> ReglementFournisseurDialog::repartir_exces(double montant,
                                                                                                  const Plan& soldees,
                                                                                                  double solde) {
    const double exces = arrondi(montant - solde, 2);
    if (soldees.size() > 1) {
        switch (
            demander_choix(this, "Montant supérieur au cumul des soldes",
                           tr("Le montant saisi ({montant}) dépasse le cumul des soldes des factures cochées ({total}).\n\n"
                              "Excédent : {exces}.\n\nComment souhaitez-vous procéder ?",
                              {{"montant", affichage::argent(montant)},
                               {"total", affichage::argent(solde)},
                               {"exces", affichage::argent(exces)}}),
                           {"Enregistrer l'excédent comme acompte", "Arrondir le montant saisi au cumul des soldes factures"})) {
            case 0: return Repartition{montant, soldees};
            case 1: return Repartition{solde, soldees};
            default: return {};
        }
    }
    std::vector<Facture> autres;
    std::vector<std::string> libelles, reponses;
    for (const Facture& f : factures_->factures())
        if (f.numero != soldees.front().facture.numero) {
            autres.push_back(f);
            libelles.push_back(
                tr("{numero} — solde {solde}", {{"numero", f.numero}, {"solde", affichage::argent(f.montant_restant)}}));
        }
    if (!autres.empty()) reponses.emplace_back("Reporter la différence en avance sur une autre facture non soldée");
    reponses.emplace_back("Enregistrer la différence comme acompte (paiement sans facture)");
    reponses.emplace_back("Arrondir le montant saisi au solde de la facture");
    int reponse = demander_choix(this, "Montant supérieur au solde",
                                 tr("Le montant saisi ({montant}) dépasse le solde de la facture {numero} ({solde}).\n\n"
                                    "Différence : {ecart}.\n\nComment souhaitez-vous procéder ?",
                                    {{"montant", affichage::argent(montant)},
                                     {"numero", soldees.front().facture.numero},
                                     {"solde", affichage::argent(solde)},
                                     {"ecart", affichage::argent(exces)}}),
                                 reponses);
    if (reponse < 0) return {};
    if (autres.empty()) ++reponse;
    if (reponse == 1) return Repartition{montant, soldees};
    if (reponse == 2) return Repartition{solde, soldees};
    const int cible = demander_choix(this, "Facture cible", "Sur quelle facture reporter la différence ?", libelles);
    if (cible < 0) return {};
    Plan plan = soldees;
    const Facture& choisie = autres[static_cast<std::size_t>(cible)];
    plan.push_back({choisie, std::min(exces, choisie.montant_restant)});
    return Repartition{montant, plan};
}

void ReglementFournisseurDialog::valider() {
    const int choisi = fournisseur_->choisie();
    if (choisi < 0) {
        etat_->SetLabelText("⚠ Sélectionnez un fournisseur.");
        return fournisseur_->champ()->SetFocus();
    }
    const std::string refus = saisie_->refus();
    etat_->SetLabelText(refus);
    if (!refus.empty()) return;
    const auto repartition = repartir();
    if (!repartition) return;
    const Row& fournisseur = fournisseurs_[static_cast<std::size_t>(choisi)];
    Row reglement = saisie_->valeurs();
    reglement.mettre({{"montant", repartition->montant},
                      {"type_reglement", reglements_service::DECAISSEMENT.type},
                      {"tiers_type", "FOURNISSEUR"},
                      {"tiers_id", fournisseur["id"]},
                      {"tiers_nom", fournisseur["raison_sociale"]}});
    try {
        Accord accord;
        if (demander_accord(this, accord,
                            [&] { numero_ = reglements_service::enregistrer(db_, reglement, repartition->plan, accord); }))
            EndModal(wxID_OK);
    } catch (const std::exception&) {
        refus::dire(this, *etat_);
    }
}
