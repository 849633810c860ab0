/*
 * Moves money between two ends, each a wallet, the owner or, as a source, a starting balance. The
 * two dropdowns list the wallets first and the special ends after them, so bout() tells from the
 * position alone what an end is, and transferer() picks the treasury operation from the pair. The
 * window opens with bare wallet names; the balances are asked for separately and montrer() adds
 * them to the labels. An error leaves the window open with its message shown.
 */
#include "ui/reglements/transfert_dialog.h"

#include "base/nombres.h"
#include "ui/outils/patienter.h"
#include "ui/reglements/liste_factures.h"
#include "ui/reglements/saisie_reglement.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

TransfertDialog::TransfertDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, "Transfert entre portefeuilles"),
      db_(db),
      portefeuilles_(tresorerie_service::sans_soldes(db)) {
    aide_ = "portefeuilles";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    ui::Entrees entrees;
    for (const auto& p : portefeuilles_) entrees.push_back(tr_libelle(p.libelle));
    entrees.push_back(tr("Le propriétaire"));
    constexpr int LARGEUR = 100;  // at least: a long label does not widen the window
    const auto vers = choice_field(corps, "Vers", entrees, true, LARGEUR);
    // Added after "Vers" has taken its entries, so a starting balance can be a source but not a
    // destination. With three wallets, the owner is entry 3 in both lists and the starting balance
    // is entry 4 of "De".
    entrees.push_back(tr("Solde de départ"));
    const auto de = choice_field(corps, "De", entrees, true, LARGEUR);
    // "Vers" was created first, for the sake of its shorter list, so the tab order has to be put
    // back to source, then destination.
    de.panneau->MoveBeforeInTabOrder(vers.panneau);
    de_ = de.choix;
    vers_ = vers.choix;
    for (ui::Choice* choix : {de_, vers_}) choix->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { adapter(); });
    montant_ = new FormField(corps, "Montant", {.obligatoire = true, .a_droite = true});
    frais_ = new FormField(corps, "Frais", {.indice = "0", .a_droite = true});
    note_ = new FormField(corps, "Note");
    etat_ = new ui::StaticText(corps, "", ui::font(10), ui::C::RED);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    for (wxWindow* bout : {de.panneau, vers.panneau}) pile->Add(bout, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(form_row({montant_, frais_}), 0, wxEXPAND);
    pile->Add(note_, 0, wxEXPAND);
    pile->Add(etat_, 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(FromDIP(wxSize(520, -1)));
    composer(new ui::Entete(this, "Transfert entre portefeuilles"), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Transférer", {.action = [this] { transferer(); }, .habit = ui::Habit::PRIMAIRE})});
    if (portefeuilles_.size() > 1) {
        de_->SetSelection(0);
        vers_->SetSelection(1);
    }
    montant_->ctrl()->SetFocus();
    // The balances are read through the worker handed to the function, not through db_. A failure
    // only puts its message in the window: the choices keep their plain names and still work.
    soldes_.demander(
        db_,
        [](DatabaseWorker& autre) {
            return Soldes{tresorerie_service::portefeuilles(autre), tresorerie_service::hors_tiroirs(autre)};
        },
        [this](const Soldes& soldes) { montrer(soldes); }, [this](const std::string& message) { etat_->SetLabelText(message); });
}

/// What each wallet holds, beside its name.
void TransfertDialog::montrer(const Soldes& soldes) {
    bool especes = false;  // the first cash wallet holds what drawers do
    for (unsigned i = 0; i < portefeuilles_.size(); ++i) {
        // Matched by code and not by position, since this is a second reading. A wallet that it
        // lacks keeps its bare name, and the entries keep the order of portefeuilles_, on which
        // code() and bout() rely.
        const auto p = std::ranges::find(soldes.portefeuilles, portefeuilles_[i].code, &tresorerie_service::Portefeuille::code);
        if (p == soldes.portefeuilles.end()) continue;
        std::string entree = tr_libelle(p->libelle) + " — " + affichage::argent(p->solde);
        // The order of the tests matters: std::exchange runs for cash wallets alone and marks the
        // first one as met, so a second cash wallet does not repeat the sum held outside the
        // drawers.
        if (p->est_especes() && !std::exchange(especes, true) && soldes.hors_tiroirs != 0)
            entree += " (" + tr("dont {montant} hors des tiroirs", {{"montant", affichage::argent(soldes.hors_tiroirs)}}) + ")";
        for (ui::Choice* choix : {de_, vers_}) choix->SetString(i, en_wx(entree));
    }
}

TransfertDialog::Bout TransfertDialog::bout(const ui::Choice* choix) const {
    // std::ssize is signed, so the difference can go below zero. With three wallets, entries 0 to
    // 2 give a negative number, 3 gives 0 for the owner and 4 gives 1 for the starting balance. No
    // selection, -1, also counts as a wallet, but code() then returns an empty code.
    const auto apres = choix->GetSelection() - std::ssize(portefeuilles_);
    return apres < 0 ? Bout::PORTEFEUILLE : apres == 0 ? Bout::PROPRIETAIRE : Bout::SOLDE_DE_DEPART;
}

bool TransfertDialog::entre() const {
    return bout(vers_) == Bout::PORTEFEUILLE;
}

bool TransfertDialog::sort() const {
    return bout(de_) == Bout::PORTEFEUILLE;
}

/// What such a movement does not have can't be typed.
void TransfertDialog::adapter() {
    const auto permettre = [](FormField* champ, bool oui) {
        // Emptied before it is disabled, so that transferer() does not pick up a fee or a note
        // typed for an earlier choice of ends.
        if (!oui) champ->mettre("");
        champ->Enable(oui);
    };
    permettre(frais_, bout(de_) == Bout::PORTEFEUILLE && bout(vers_) == Bout::PORTEFEUILLE);
    permettre(note_, bout(de_) != Bout::SOLDE_DE_DEPART);
}

void TransfertDialog::transferer() {
    using namespace tresorerie_service;
    const auto code = [this](const ui::Choice* choix) {
        const int i = choix->GetSelection();
        return i >= 0 && i < std::ssize(portefeuilles_) ? portefeuilles_[static_cast<std::size_t>(i)].code : std::string();
    };
    const double montant = affichage::lire_montant(montant_->valeur()).value_or(0);
    try {
        // One end at least must be a wallet. The tests further down count on it: once the source
        // is the owner or a starting balance, the destination is known to be a wallet. Thrown
        // inside the try, so the message lands in the window.
        if (bout(de_) != Bout::PORTEFEUILLE && bout(vers_) != Bout::PORTEFEUILLE)
            throw ErreurMetier(tr("Choisissez le portefeuille où l'argent entre."));
        // The fields are read before the wait starts, and the two ends are captured by value, so
        // the work itself touches no control.
        const std::string de = code(de_), vers = code(vers_), note = note_->valeur();
        const double frais = affichage::lire_montant(frais_->valeur()).value_or(0);
        ui::patienter(this, "Transfert entre portefeuilles", [&, d = bout(de_), v = bout(vers_)](const ui::Avancement&) {
            if (d == Bout::SOLDE_DE_DEPART)
                solde_de_depart(db_, vers, montant);
            else if (d == Bout::PROPRIETAIRE)
                apport(db_, vers, montant, note);
            else if (v == Bout::PROPRIETAIRE)
                retrait(db_, de, montant, note);
            else
                transfert(db_, de, vers, montant, note, frais);
        });
        EndModal(wxID_OK);
    } catch (const std::exception& e) {
        etat_->SetLabelText(e.what());
        etat_->Wrap(FromDIP(500));
        Fit();
    }
}
