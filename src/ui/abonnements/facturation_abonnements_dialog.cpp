/*
 * Lists the periods due up to a date, and turns the ticked ones into invoices or marks them as not
 * to be billed. charger() queries them into echeances_ and refills the list, then totaliser()
 * derives the totals and the state of the buttons from the ticks. Row i of the list stands for
 * echeances_[i]; colours, ticks and selections all rely on it, so the two must be refilled
 * together. A billing run that completes, and any confirmed attempt to set periods aside, ends in
 * charger() to show the database's current answer.
 */
#include "ui/abonnements/facturation_abonnements_dialog.h"

#include "services/droits/rbac.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/outils/ecran.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/liste_a_cocher.h"
#include "ui/outils/patienter.h"
#include "utils/langues.h"

#include <wx/dateevt.h>
#include <algorithm>

using namespace abonnements_facturation;
using affichage_abonnements::montant;

namespace {

constexpr const char* TITRE = a_traduire("Facturer les échéances d'abonnements");

// The pointer to member picks the amount to add, so the same loop serves the totals with and
// without tax. An empty list gives 0.
double somme(const std::vector<Echeance>& echeances, double Echeance::* montant) {
    double total = 0;
    for (const Echeance& e : echeances) total += e.*montant;
    return total;
}

/// What was done, as a user reads it.
std::string raconter(const Bilan& bilan) {
    // Keeps the message box to a readable height. With 18 invoices, 15 are detailed and an
    // ellipsis follows; with exactly 15 there is no ellipsis. Refusals stop at the same number,
    // under a heading that gives their full count.
    constexpr std::size_t DETAILLEES = 15;
    std::string texte =
        tr("{n} facture(s) créée(s) pour {ttc} TTC.", {{"n", bilan.factures.size()}, {"ttc", montant(bilan.total_ttc)}});
    for (std::size_t i = 0; i < std::min(bilan.factures.size(), DETAILLEES); ++i) {
        const auto& f = bilan.factures[i];
        texte += "\n" + tr("{numero} — {tiers} : {ttc} TTC",
                           {{"numero", f.document}, {"tiers", f.tiers_nom}, {"ttc", montant(f.montant_ttc)}});
        // Remarks stand right under the invoice they concern, so they appear only for the invoices
        // that are detailed.
        for (const std::string& constat : f.constat) texte += "\n⚠ " + constat;
    }
    if (bilan.factures.size() > DETAILLEES) texte += "\n…";
    if (bilan.refusees.empty()) return texte;
    texte += "\n\n" + tr("{n} période(s) non facturée(s) :", {{"n", bilan.refusees.size()}});
    for (std::size_t i = 0; i < std::min(bilan.refusees.size(), DETAILLEES); ++i)
        texte += "\n" + bilan.refusees[i].numero + " — " + bilan.refusees[i].motif_refus;
    return texte;
}

/// Nothing when the user gives up; a reason may be empty.
std::optional<std::string> demander_motif(wxWindow* parent, std::size_t nombre) {
    ui::Dialog dialogue(parent, TITRE);
    auto* corps = new ui::Panel(&dialogue);
    auto* note = new ui::StaticText(
        corps, tr("{n} période(s) ne seront pas facturées. Elles restent visibles dans la fiche de l'abonnement, "
                  "d'où elles peuvent être libérées.",
                  {{"n", nombre}}));
    note->Wrap(ui::a_l_echelle(dialogue, 440));
    auto* motif = new FormField(corps, "Motif");
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(dialogue, ui::MARGE));
    pile->Add(motif, 0, wxEXPAND);
    corps->SetSizer(pile);
    dialogue.composer(nullptr, corps,
                      {new ui::Button(&dialogue, "Annuler", {.id = wxID_CANCEL}),
                       new ui::Button(&dialogue, "Ne pas facturer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    motif->ctrl()->SetFocus();
    // An empty string means that the user confirmed without a reason, an empty optional that he
    // cancelled. ignorer() goes on in the first case and stops in the second.
    return dialogue.ShowModal() == wxID_OK ? std::optional(motif->valeur()) : std::nullopt;
}

}  // namespace

FacturationAbonnementsDialog::FacturationAbonnementsDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t abonnement)
    : Dialog(parent, TITRE),
      db_(db),
      abonnement_(abonnement) {
    aide_ = "abonnements";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* note = new ui::StaticText(
        corps,
        "Chaque période cochée devient une facture, datée d'aujourd'hui, au prix du contrat et aux taxes du jour. "
        "Les factures se retrouvent dans Factures de vente et Factures d'achat, où elles se règlent et s'envoient "
        "comme les autres.",
        ui::font(9), ui::C::TEXT2);
    note->Wrap(FromDIP(940));

    auto* filtres = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* champ) { filtres->Add(champ, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART)); };
    poser(new ui::StaticText(corps, "Échéances jusqu'au"));
    poser(jusqu_au_ = new ui::DatePicker(corps));
    jusqu_au_->mettre(aujourdhui());
    jusqu_au_->Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent&) { charger(); });
    jusqu_au_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {  // Enter ends the date, and bills nothing
        // The key is handled here without Skip(), so it goes no further and can't trigger the
        // dialog's default button. Moving the focus to the list makes the picker lose it, as
        // leaving the field would.
        if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER)
            liste_->SetFocus();
        else
            e.Skip();
    });
    // For a single contract there is no such choice: sens_ stays null, and charger() tests it
    // before use.
    if (!abonnement) {
        poser(sens_ = new ui::Choice(corps, {"Ventes et achats", "Vente", "Achat"}));
        sens_->SetSelection(0);
        sens_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { charger(); });
    }
    resume_ = new ui::StaticText(corps, "", ui::bold(10));
    filtres->Add(resume_, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART));

    liste_ = new ListeACocher(corps, [this](int) { totaliser(); });
    liste_->populate({{"Abonnement", 195},
                      {"Tiers", 140},
                      {"Nature", 58},
                      {"Période", 206},
                      {"À facturer le", 98},
                      {"Montant HT", 102, Alignement::DROITE},
                      {"Montant TTC", 104, Alignement::DROITE}},
                     {});
    liste_->set_stretch_columns({0});
    // Asks echeances_ by row number each time a colour is wanted, so a row must never outlive its
    // entry there.
    liste_->set_couleurs([this](int i) { return est_facturable(i) ? wxColour() : ui::C::TEXT2; });
    liste_->SetMinSize(FromDIP(wxSize(-1, 160)));

    auto* actions = new wxBoxSizer(wxHORIZONTAL);
    const auto bouton = [&](const char* libelle, ui::Action action) {
        auto* b = new ui::Button(corps, libelle, std::move(action));
        actions->Add(b, 0, wxRIGHT, FromDIP(ui::ECART));
        return b;
    };
    bouton("Tout cocher", [this] {
        // Sets each row to whether it can be billed, rather than to true: a refused period that
        // was ticked by hand loses its tick here.
        for (int i = 0; i < std::ssize(echeances_); ++i) liste_->cocher(i, est_facturable(i));
        totaliser();
    });
    bouton("Tout décocher", [this] {
        for (int i = 0; i < std::ssize(echeances_); ++i) liste_->cocher(i, false);
        totaliser();
    });
    ignorer_ = bouton("Ne pas facturer ces périodes...", [this] { ignorer(); });
    actions->AddStretchSpacer();
    actions->Add(total_ = new ui::StaticText(corps, "", ui::font(10), ui::C::TEXT2), 0, wxALIGN_CENTER_VERTICAL);

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(filtres, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(liste_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(actions, 0, wxEXPAND);
    corps->SetSizer(pile);
    facturer_ = new ui::Button(this, "Créer les factures", {.action = [this] { facturer(); }, .habit = ui::Habit::PRIMAIRE});
    composer(new ui::Entete(this, TITRE), corps, {new ui::Button(this, "Fermer", {.id = wxID_CANCEL}), facturer_});
    ecran::dimensionner(this, FromDIP(wxSize(1060, 640)), {760, 440});
    // The first load waits until everything is built, because charger() and totaliser() use the
    // list, both labels and both action buttons.
    charger();
}

void FacturationAbonnementsDialog::charger() {
    Filtre filtre{.jusqu_au = Date::lire(jusqu_au_->valeur()), .abonnement = abonnement_};
    // Follows the order of the entries in the choice: 0 leaves the filter open to both directions,
    // 1 keeps sales and 2 purchases.
    if (sens_ && sens_->GetSelection() > 0) filtre.sens = sens_->GetSelection() == 1 ? Sens::VENTE : Sens::ACHAT;
    std::string refus;
    try {
        echeances_ = echeances_a_facturer(db_, filtre);
    } catch (const ErreurMetier& e) {
        // Rows from the previous filter must not stay on screen, and billable, under a filter that
        // failed. The message takes the place of the summary, in the danger colour.
        echeances_.clear();
        refus = e.what();
    }
    std::vector<ListeACocher::Ligne> lignes;
    std::vector<bool> cochees;
    for (const Echeance& e : echeances_) {
        // A period that can't be billed is still listed, but starts without a tick, with its
        // reason in the column of the amount before tax and nothing in the last one.
        const bool facturable = e.motif_refus.empty();
        lignes.push_back({e.numero + " — " + e.libelle, e.tiers_nom, e.sens == Sens::VENTE ? tr("Vente") : tr("Achat"),
                          affichage_abonnements::periode(e.debut, e.fin), fmt_date(e.facturation.texte()),
                          facturable ? montant(e.montant_ht) : "(" + e.motif_refus + ")",
                          facturable ? montant(e.montant_ttc) : ""});
        cochees.push_back(facturable);
    }
    liste_->remplir(std::move(lignes), std::move(cochees));

    // The main count includes the refused periods. With 5 periods of which 2 are refused, the
    // summary says 5 to bill and then 2 that can't be, while 3 rows start ticked.
    const auto refusees = std::ranges::count_if(echeances_, [](const Echeance& e) { return !e.motif_refus.empty(); });
    std::string resume = !refus.empty()       ? refus
                         : echeances_.empty() ? tr("Aucune échéance à facturer à cette date.")
                                              : tr("{n} échéance(s) à facturer", {{"n", echeances_.size()}});
    if (refusees) resume += " — " + tr("{n} non facturable(s), la raison est entre parenthèses", {{"n", refusees}});
    resume_->SetForegroundColour(refus.empty() ? ui::C::TEXT : ui::C::DANGER_TEXT);
    resume_->SetLabelText(resume);
    totaliser();
    if (const wxWindow* focus = FindFocus(); !focus || !focus->IsEnabled()) liste_->SetFocus();  // its button went grey
}

// Returns copies, in list order, so the result stays valid when charger() replaces echeances_.
std::vector<Echeance> FacturationAbonnementsDialog::cochees(bool facturables) const {
    Echeances choisies;
    for (int i = 0; i < std::ssize(echeances_); ++i)
        if (liste_->est_cochee(i) && (!facturables || est_facturable(i)))
            choisies.push_back(echeances_[static_cast<std::size_t>(i)]);
    return choisies;
}

void FacturationAbonnementsDialog::totaliser() {
    // Billing and setting aside accept different rows. With 4 ticks of which 1 is on a refused
    // period, the total counts 3 invoices. If only refused periods are ticked, the total is 0 and
    // billing goes grey, but setting aside stays possible.
    const Echeances choisies = cochees(true);
    total_->SetLabelText(tr("{n} facture(s) — {ht} HT — {ttc} TTC", {{"n", choisies.size()},
                                                                     {"ht", montant(somme(choisies, &Echeance::montant_ht))},
                                                                     {"ttc", montant(somme(choisies, &Echeance::montant_ttc))}}));
    facturer_->Enable(!choisies.empty());
    ignorer_->Enable(!cochees(false).empty());
    total_->GetParent()->Layout();
}

void FacturationAbonnementsDialog::ignorer() {
    // Refused periods count here too: one that can't be billed may still be marked as not to be
    // billed.
    const Echeances choisies = cochees(false);
    const auto motif = demander_motif(this, choisies.size());
    if (!motif) return;
    try {
        // The namespace is needed: inside the class the bare name finds this method, which hides
        // the function of the service.
        abonnements_facturation::ignorer(db_, {choisies.begin(), choisies.end()}, *motif);
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    }
    // Runs after a failure as well, so the list shows what the database holds whatever the call
    // managed to do. Ticks go back to their defaults.
    charger();
}

void FacturationAbonnementsDialog::facturer() {
    const Echeances choisies = cochees(true);
    if (ui::messageBox(tr("Créer {n} facture(s) pour {ttc} TTC ?",
                          {{"n", choisies.size()}, {"ttc", montant(somme(choisies, &Echeance::montant_ttc))}}),
                       TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    // Declared outside the lambda, which fills it by reference, because the report is needed after
    // the wait is over.
    Bilan bilan;
    try {
        ui::patienter(this, TITRE, [&](const ui::Avancement& avancer) {
            bilan = abonnements_facturation::facturer(
                db_, {choisies.begin(), choisies.end()}, Date::aujourdhui(), [&](std::size_t faites) {
                    // Multiplying first keeps the integer division useful: 3 done out of 8 gives
                    // 300 / 8 = 37, where 3 / 8 would give 0. The divisor isn't zero, since
                    // totaliser() disables the button when nothing billable is ticked.
                    avancer(static_cast<int>(100 * faites / choisies.size()),
                            tr("{n} sur {total}", {{"n", faites}, {"total", choisies.size()}}));
                });
        });
    } catch (const ErreurMetier& e) {
        // A business error is shown as a warning in its own words; other exceptions get an
        // introductory sentence and the error icon. Both leave the list and its ticks as they
        // were.
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
        return;
    } catch (const std::exception& e) {
        ui::messageBox(tr("Les factures n'ont pas pu être créées :\n{exc}", {{"exc", e.what()}}), TITRE, wxOK | wxICON_ERROR,
                       this);
        return;
    }
    // Refusals can come back in a run that otherwise succeeded; a single one is enough to turn the
    // icon into a warning.
    ui::messageBox(raconter(bilan), TITRE, wxOK | (bilan.refusees.empty() ? wxICON_INFORMATION : wxICON_WARNING), this);
    charger();
}
