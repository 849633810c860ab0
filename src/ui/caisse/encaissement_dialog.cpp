/*
 * Collects the payments of one sale until they cover its total, then shows the change in a second
 * dialog. The first dialog keeps a list of payments as its state, and what is due is recomputed
 * from that list whenever it is needed. Each payment added or removed is followed by montrer(),
 * which redraws the list and the balance, and by proposer(), which refreshes the keypad and the
 * quick cash buttons. Validating takes the amount on the keypad first if something is still due,
 * and closes only when nothing is. The second dialog reads a ticket already recorded and only
 * reports which way it was left.
 */
#include "ui/caisse/encaissement_dialog.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/devise.h"
#include "ui/caisse/liste_tactile.h"
#include "utils/langues.h"

#include <cmath>

using tactile::Bouton;
using tactile::Genre;
using ui::C;

// Margin over what is due before an amount needs confirming: with 12,300 due, the limit handed to
// the check is 112,300.
static constexpr double RENDU_ENORME = 100'000;

// Rounds what is due up to a multiple of each step and keeps the first three distinct results. For
// 4,500, the step of 500 gives 4,500 itself and is dropped, 1,000 gives 5,000, 2,000 gives 6,000,
// 5,000 gives 5,000 again and is dropped, and 10,000 gives 10,000. Nothing due gives an empty
// list.
std::vector<double> montants_rapides(double reste) {
    std::vector<double> montants;
    if (reste <= 0) return montants;
    for (const double pas : {500, 1000, 2000, 5000, 10000}) {
        const double montant = std::ceil(reste / pas) * pas;
        // An amount equal to what is due is left out, since proposer() already puts it on the
        // keypad.
        if (montant > reste && std::ranges::find(montants, montant) == montants.end()) montants.push_back(montant);
    }
    if (montants.size() > 3) montants.resize(3);
    return montants;
}

EncaissementDialog::EncaissementDialog(wxWindow* parent, DatabaseWorker& db, double total, const Montants& montants)
    : DialogueTactile(parent, "Encaissement¦ticket", tr("À payer : {total}", {{"total", montants.avec_devise(total)}})),
      total_(arrondi(total, 2)),
      montants_(montants),
      modes_(catalogue_pos::modes_paiement(db)) {
    aide_ = "deux-paiements";
    auto* colonnes = ligne(1);
    colonnes->Add(creer_modes(), 0, wxEXPAND);
    colonnes->Add(creer_pave(), 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(14));
    colonnes->Add(creer_recu(), 1, wxEXPAND);
    finir({{a_traduire("Annuler"), [this] { abandonner(); }},
           {a_traduire("Valider l'encaissement"), [this] { valider(); }, Genre::PRINCIPAL}});
    // Comes after the columns are built: choisir() reaches the keypad and the quick buttons
    // through proposer().
    choisir(0);
    montrer();
}

wxSizer* EncaissementDialog::creer_modes() {
    auto* colonne = new wxBoxSizer(wxVERTICAL);
    texte(colonne, "Mode de paiement", 10, C::TEXT2);
    // They may be many: their list scrolls, the field under it stays.
    auto* zone = new ecran::ZoneDefilante(corps());
    auto* pile = new wxBoxSizer(wxVERTICAL);
    for (std::size_t i = 0; i < modes_.size(); ++i) {
        // The button holds its index in modes_, which stays right because modes_ is const.
        boutons_modes_.push_back(
            new Bouton(zone, "", [this, i] { choisir(i); }, {.taille = {190, bas_ ? 50 : 56}, .fond_blanc = true}));
        boutons_modes_.back()->dire(tr_libelle(modes_[i].libelle));
        pile->Add(boutons_modes_.back(), 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    }
    zone->SetSizer(pile);
    zone->SetMinSize(FromDIP(wxSize(204, 200)));
    zone->FitInside();
    colonne->Add(zone, 1, wxEXPAND | wxBOTTOM, FromDIP(6));
    texte(colonne, "Référence (facultatif)", 10, C::TEXT2);
    reference_ = new ui::TextCtrl(corps());
    reference_->SetMinSize(FromDIP(wxSize(190, 34)));
    colonne->Add(reference_, 0, wxEXPAND);
    return colonne;
}

wxSizer* EncaissementDialog::creer_pave() {
    auto* colonne = new wxBoxSizer(wxVERTICAL);
    poser_pave(colonne);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    for (std::size_t i = 0; i < 3; ++i) {
        // The amount is looked up at the press, not when the button is made, because proposer()
        // replaces the list after each payment. The index is in range as only buttons that have an
        // amount are shown.
        rapides_.push_back(new Bouton(corps(), "", [this, i] { ajouter(montants_rapides_[i]); },
                                      {.taille = {90, bas_ ? 46 : 48}, .police = ui::bold(11), .fond_blanc = true}));
        // A hidden button keeps its place, so the others do not move or widen when fewer than
        // three amounts are offered.
        rangee->Add(rapides_.back(), 1, wxRESERVE_SPACE_EVEN_IF_HIDDEN | (i ? wxLEFT : 0), FromDIP(6));
    }
    colonne->Add(rangee, 0, wxEXPAND | wxTOP, FromDIP(6));
    // An empty keypad counts as 0, which ajouter() ignores.
    colonne->Add(new Bouton(corps(), "Ajouter ce montant", [this] { ajouter(pave()->valeur().value_or(0)); },
                            {.taille = {-1, bas_ ? 46 : 52}, .fond_blanc = true}),
                 0, wxEXPAND | wxTOP, FromDIP(6));
    return colonne;
}

wxSizer* EncaissementDialog::creer_recu() {
    auto* colonne = new wxBoxSizer(wxVERTICAL);
    texte(colonne, "Reçu", 10, C::TEXT2);
    recu_ = new ListeTactile(corps(), {{a_traduire("Mode")}, {a_traduire("Montant"), Alignement::DROITE, 100}}, {}, 44);
    recu_->SetMinSize(FromDIP(wxSize(300, 120)));
    colonne->Add(recu_, 1, wxEXPAND);
    retirer_ = new Bouton(corps(), "Retirer la ligne", [this] { retirer(); },
                          {.genre = Genre::DANGER, .taille = {-1, 44}, .police = ui::bold(11), .fond_blanc = true});
    colonne->Add(retirer_, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(8));
    conseil_ = texte(colonne, "Un ticket se paie tout de suite. Pour vendre à crédit, faites une facture.", 10, C::WARNING_TEXT);
    conseil_->Wrap(FromDIP(290));
    conseil_->Hide();
    solde_libelle_ = texte(colonne, "", 11, C::TEXT2);
    solde_ = new ui::StaticText(corps(), "", ui::black(22), C::TEXT, wxST_NO_AUTORESIZE);
    colonne->Add(solde_, 0, wxEXPAND);
    return colonne;
}

// Negative when the client gave more than the total: 15,000 received for 12,300 gives -2,700, the
// change to hand back. Rounding drops what adding doubles leaves behind.
double EncaissementDialog::reste() const {
    double recu = 0;
    for (const auto& p : paiements_) recu += p.montant;
    return arrondi(total_ - recu, 2);
}

// The proposals are redone as well, because quick amounts are offered for cash modes only.
void EncaissementDialog::choisir(std::size_t mode) {
    mode_ = mode;
    for (std::size_t i = 0; i < boutons_modes_.size(); ++i) boutons_modes_[i]->choisir(i == mode);
    proposer();
}

// Puts what is due on the keypad, or nothing once the total is covered, and gives the quick
// buttons their new amounts. An index beyond modes_, as when there are no modes at all, gives no
// quick amounts.
void EncaissementDialog::proposer() {
    const double du = std::max(reste(), 0.0);
    pave()->proposer(du > 0 ? std::optional(du) : std::nullopt);
    montants_rapides_ = mode_ < modes_.size() && modes_[mode_].especes ? montants_rapides(du) : std::vector<double>();
    for (std::size_t i = 0; i < rapides_.size(); ++i) {
        rapides_[i]->Show(i < montants_rapides_.size());
        if (i < montants_rapides_.size()) rapides_[i]->dire(montants_(montants_rapides_[i]));
    }
}

// True also when there was nothing to add, so that valider() goes on to check the balance; false
// only when the confirmation was refused. An amount above what is due is accepted, and the surplus
// becomes change.
bool EncaissementDialog::ajouter(double montant) {
    if (mode_ >= modes_.size() || montant <= 0) return true;
    if (!tactile::confirmer_si_enorme(this, "Encaissement¦ticket", montant, std::max(reste(), 0.0) + RENDU_ENORME)) {
        proposer();
        return false;
    }
    paiements_.push_back({modes_[mode_].code, arrondi(montant, 2), std::string(rogner(reference_->valeur()))});
    reference_->mettre("");
    montrer();
    proposer();
    return true;
}

void EncaissementDialog::retirer() {
    if (paiements_.empty()) return;
    const int choisie = recu_->choisie();
    // With no line selected, the last payment goes.
    paiements_.erase(choisie < 0 ? paiements_.end() - 1 : paiements_.begin() + choisie);
    montrer();
    proposer();
}

void EncaissementDialog::montrer() {
    std::vector<ListeTactile::Rangee> rangees;
    for (const auto& p : paiements_) {
        // The result is used without a test: ajouter() takes each code from modes_, which does not
        // change, so it is found.
        const auto mode = std::ranges::find(modes_, p.mode_code, &catalogue_pos::ModePaiement::code);
        rangees.push_back({{tr_libelle(mode->libelle), montants_(p.montant)}});
    }
    recu_->remplir(std::move(rangees));
    retirer_->Enable(!paiements_.empty());
    const double du = reste();
    // An exactly paid ticket falls on the second side and shows zero to give back.
    solde_libelle_->SetLabel(du > DEMI_CENTIME ? "Reste à payer" : "À rendre");
    solde_->SetForegroundColour(du > DEMI_CENTIME ? C::DANGER_TEXT : C::SUCCESS_TEXT);
    solde_->SetLabelText(montants_.avec_devise(std::abs(du)));
}

// With 12,300 due and that amount still on the keypad, one press adds it and closes. With 5,000
// typed, the payment is kept, 7,300 remains, and the dialog stays open with a bell and the advice.
// A refused confirmation returns before either.
void EncaissementDialog::valider() {
    if (reste() > DEMI_CENTIME && !ajouter(pave()->valeur().value_or(0))) return;
    if (reste() <= DEMI_CENTIME) return EndModal(wxID_OK);
    wxBell();
    pave()->proposer({});  // Enter again would take what the client has not given
    conseil_->Show();
    // The advice was hidden and had no room until now, so the column is laid out again.
    corps()->Layout();
}

VenteTermineeDialog::VenteTermineeDialog(wxWindow* parent, const Ticket& ticket, const Montants& montants)
    : DialogueTactile(parent, "Vente enregistrée", ticket.numero()) {
    const Row& t = ticket.entete;
    const auto dire = [&](const std::string& dit, double corps, const wxColour& couleur = C::TEXT) {
        // SetLabelText shows an ampersand as it is, where SetLabel would take it for a shortcut
        // mark.
        texte(pile(), "", corps, couleur)->SetLabelText(dit);
    };
    dire(tr("Total : {total}", {{"total", montants.avec_devise(t.reel("total_ttc"))}}), 13);
    if (!t.est_vide("facture_numero")) dire(tr("Facture {numero}", {{"numero", t["facture_numero"]}}), 11, C::TEXT2);
    pile()->AddSpacer(FromDIP(12));
    texte(pile(), "À rendre", 11, C::TEXT2);
    const double rendu = t.reel("montant_rendu");
    auto* monnaie = new ui::StaticText(corps(), "", ui::black(34), rendu != 0 ? C::SUCCESS_TEXT : C::TEXT);
    monnaie->SetLabelText(montants.avec_devise(rendu));
    pile()->Add(monnaie, 0, wxBOTTOM, FromDIP(10));
    finir({{a_traduire("Imprimer le ticket"), [this] { EndModal(wxID_YES); }, Genre::SECONDAIRE, 220},
           {a_traduire("Vente suivante"), [this] { EndModal(wxID_OK); }, Genre::PRINCIPAL, 240}});
    // Whatever ends it, the sale stands.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        // Both keys end with wxID_OK, so imprimer() returns false and no ticket is printed. Other
        // keys are skipped on, or the hook would swallow them.
        if (e.GetKeyCode() == WXK_SPACE || e.GetKeyCode() == WXK_ESCAPE)
            EndModal(wxID_OK);
        else
            e.Skip();
    });
}
