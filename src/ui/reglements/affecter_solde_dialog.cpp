/*
 * Shares out the balance of a payment over the unpaid documents that the user ticks. lire() loads
 * the balance and the documents, and each change of the ticks brings montrer_plan() to show the
 * resulting plan. The plan is not kept: affecter() computes it again from the same balance and
 * ticks. If saving fails, the payment and the list are read again, the ticks are put back and the
 * window stays open with the refusal.
 */
#include "ui/reglements/affecter_solde_dialog.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/reglements_model.h"
#include "services/reglements/reglements_service.h"
#include "ui/outils/ecran.h"
#include "ui/outils/refus.h"
#include "ui/reglements/liste_factures.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace affectation_service;
using ui::C;

AffecterSoldeDialog::AffecterSoldeDialog(wxWindow* parent, DatabaseWorker& db, const Row& reglement)
    : Dialog(parent, tr("Affecter le solde — {numero}", {{"numero", reglement["numero"]}})),
      db_(db),
      reglement_(reglement) {
    aide_ = "encaissements";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    information_ = new ui::StaticText(corps, "", ui::bold(10), C::TEXT, wxST_ELLIPSIZE_MIDDLE);
    auto* conseil = new ui::StaticText(corps,
                                       "Cochez les pièces à régler. Le solde est réparti de la plus ancienne à la plus récente ; "
                                       "le reliquat éventuel reste disponible.",
                                       ui::font(9), C::TEXT2);
    conseil->Wrap(FromDIP(700));
    // The callback uses refus_ and resume_, created further down: the list must not be filled or
    // ticked before they exist.
    factures_ = new ListeFactures(corps, [this] {
        refus_->SetLabelText("");
        montrer_plan();
    });
    resume_ = new ui::StaticText(corps, "", ui::font(10), C::TEXT);
    resume_->SetMinSize(FromDIP(wxSize(-1, 40)));  // two lines
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(information_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(conseil, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(factures_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(resume_, 0, wxEXPAND);
    pile->Add(refus_ = new ui::StaticText(corps, ""), 0, wxEXPAND);
    refus_->suivre_sa_largeur();
    corps->SetSizer(pile);
    affecter_ = new ui::Button(this, "✓  Affecter", {.action = [this] { affecter(); }, .habit = ui::Habit::PRIMAIRE});
    composer(new ui::Entete(this, "Affecter le solde", reglement.texte("numero")), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), affecter_});
    ecran::dimensionner(this, FromDIP(wxSize(760, 520)), {700, 460});

    lire();
    // Sharing over all documents tells how many the balance reaches, and that many rows are ticked
    // from the top, so the list must be in the order of the plan. With a balance of 100 and
    // documents of 60, 50 and 30, the plan is 60 and 40: two rows are ticked.
    const auto plus_anciennes = std::ssize(repartir_fifo(solde_, factures_->factures()));
    for (long i = 0; i < plus_anciennes; ++i) factures_->CheckItem(i, true);
    // Needed even when no row was ticked: it gives the summary and the button their first state,
    // which decides the focus below.
    montrer_plan();
    if (affecter_->IsEnabled())
        affecter_->SetFocus();
    else
        factures_->SetFocus();
}

void AffecterSoldeDialog::lire() {
    solde_ = a_affecter(db_, reglement_);
    const std::string tiers = reglement_.est_vide("tiers_nom") ? tr("(sans tiers)") : reglement_.texte("tiers_nom");
    information_->SetLabelText(tr("{tiers}  ·  Montant {montant}  ·  Déjà affecté {affecte}  ·  Solde à affecter {solde}",
                                  {{"tiers", tiers},
                                   {"montant", affichage::argent(reglement_.reel("montant"))},
                                   {"affecte", affichage::argent(reglement_.reel("montant_applique"))},
                                   {"solde", affichage::argent(solde_)}}));
    // The documents are those of the payment's own third party, in the family that its type and
    // direction point to.
    factures_->mettre(
        factures_non_soldees(db_, reglements_model::famille_tiers(reglement_.texte("type_reglement"), reglement_.texte("sens")),
                             reglement_.entier("tiers_id")));
}

void AffecterSoldeDialog::montrer_plan() {
    const Plan plan = repartir_fifo(solde_, factures_->cochees());
    affecter_->Enable(!plan.empty());
    resume_->SetForegroundColour(C::TEXT);
    // An empty list is told apart from a list without ticks, since both give an empty plan.
    if (factures_->factures().empty())
        return resume_->SetLabelText("Aucune pièce non soldée pour ce tiers — le solde reste disponible.");
    if (plan.empty()) return resume_->SetLabelText("Cochez au moins une pièce à régler.");

    // Only the text is cut short, while the total counts the whole plan: with 6 documents, four
    // are named and "(+2)" follows.
    constexpr std::size_t DETAILLEES = 4;
    double total = 0;
    std::string detail;
    for (std::size_t i = 0; i < plan.size(); ++i) {
        total += plan[i].montant;
        if (i < DETAILLEES) detail += (i ? "  ·  " : "") + tr_valeur(plan[i].facture.numero, affichage::argent(plan[i].montant));
    }
    if (plan.size() > DETAILLEES) detail += "  ·  … (+" + std::to_string(plan.size() - DETAILLEES) + ")";
    // The remainder is rounded to 2 decimals, since subtracting doubles can leave a tiny residue.
    resume_->SetLabelText(
        tr("{n} pièce(s) — {total} affecté(s), {reste} restant disponible.",
           {{"n", plan.size()}, {"total", affichage::argent(total)}, {"reste", affichage::argent(arrondi(solde_ - total, 2))}}) +
        "\n" + detail);
}

void AffecterSoldeDialog::affecter() {
    try {
        // The first ten characters of the stored date are its day, without any time that follows.
        reglements_service::affecter(db_, reglement_.texte("numero"), repartir_fifo(solde_, factures_->cochees()),
                                     reglement_.texte("date_reglement").substr(0, 10));
        EndModal(wxID_OK);
    } catch (const std::exception&) {
        // Another station may have shared it out meanwhile: he sees what is left.
        sans_echec("ui.reglements.affecter_solde", [this] {
            // An empty row stands in if the payment is no longer there.
            reglement_.mettre(db_.table("reglements").where("numero", "=", reglement_["numero"]).first().value_or(Row()));
            // Taken before lire(), which refills the list and so loses the ticks.
            const auto cochees = factures_->cochees();
            lire();
            // Ticks are matched by number because rows may have moved: a document that has left
            // the list is dropped, and a new one stays unticked.
            for (long i = 0; const auto& f : factures_->factures())
                factures_->CheckItem(i++, std::ranges::count(cochees, f.numero, &Facture::numero));
            montrer_plan();
        });
        // Said last, since a change of ticks runs the callback that empties refus_.
        refus::dire(this, *refus_);
        refus_->GetParent()->Layout();
    }
}
