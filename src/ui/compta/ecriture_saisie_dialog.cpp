/*
 * Edits one accounting piece as a whole. The constructor loads its lines into piece_, notes in
 * motif_ any reason to keep it read-only, builds the widgets and lets remplir copy the piece into
 * them. Lines are then added, changed or removed in memory, and every such change ends in
 * rafraichir, which recomputes the totals and enables the save button only for a balanced piece.
 * enregistrer copies the head back from the widgets and hands head and lines together to the
 * service. An empty piece number stands for a new piece, which takes no lock and follows the
 * server's day.
 */
#include "ui/compta/ecriture_saisie_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "modules/compta_model.h"
#include "services/compta/comptes.h"
#include "services/droits/rbac.h"
#include "services/societe/numerotation.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/icons.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/dateevt.h>
#include <algorithm>
#include <cmath>

namespace {

constexpr const char* NOM = "ui.compta.ecriture_saisie_dialog";

/// With its cents, without which a piece that lacks some would look balanced.
constexpr Cellule MONTANT{[](const Row& ligne, std::string_view cote) {
                              return ligne.reel(cote) == 0 ? cellule::VIDE : affichage::prix(ligne.reel(cote));
                          },
                          Alignement::DROITE};

/// An account, what the line is for, and an amount on one side.
class LigneDialog : public ui::Dialog {
public:
    // Holds the caller's row by reference and writes to it only at the end of valider, so the row
    // must outlive the dialog and a cancelled dialog leaves it as it was.
    LigneDialog(wxWindow* parent, DatabaseWorker& db, Row& ligne, bool nouvelle)
        : Dialog(parent, nouvelle ? "Ajouter une ligne" : "Modifier la ligne"),
          ligne_(ligne),
          comptes_(comptes_defaut::saisissables(db)) {
        SetBackgroundColour(ui::C::SURFACE);
        auto* corps = new ui::Panel(this);
        compte_boite_ = new FieldBox(corps, "Compte", true);
        compte_ = new SearchableComboBox(compte_boite_, "Numéro ou libellé");
        compte_->garder_le_code();
        ui::Entrees entrees;
        // The entries go in the order of comptes_, because the position chosen in the box is used
        // as an index into that vector, here and in valider. Sorting or filtering one without the
        // other would record the wrong account.
        for (const auto& [numero, libelle] : comptes_) entrees.push_back(numero + " — " + libelle);
        compte_->set_items(entrees);
        compte_boite_->poser(compte_);
        libelle_ = new FormField(corps, "Libellé", {.obligatoire = true});
        debit_ = new FormField(corps, "Débit", {.a_droite = true});
        credit_ = new FormField(corps, "Crédit", {.a_droite = true});
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(compte_boite_, 0, wxEXPAND);
        pile->Add(libelle_, 0, wxEXPAND);
        pile->Add(form_row({debit_, credit_}), 0, wxEXPAND);
        pile->Add(new ui::StaticText(corps, "Renseignez le débit OU le crédit, jamais les deux.", ui::font(9), ui::C::TEXT2));
        corps->SetSizer(pile);
        corps->SetMinSize(FromDIP(wxSize(440, -1)));
        composer(new ui::Entete(this, nouvelle ? "Ajouter une ligne" : "Modifier la ligne"), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "Valider", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});

        // An account number that is not among those offered selects nothing, and valider then asks
        // for a choice before it accepts the line.
        const auto compte =
            std::ranges::find(comptes_, ligne.texte("compte_numero"), &std::pair<std::string, std::string>::first);
        if (compte != comptes_.end()) compte_->choisir(static_cast<int>(compte - comptes_.begin()));
        libelle_->mettre(ligne.texte("libelle"));
        // A zero is left blank instead of being written out. A line with 120 on the debit opens
        // with 120 in the first field and nothing in the second, which valider reads back as 120
        // and 0.
        for (const auto& [champ, nom] : {std::pair{debit_, "debit"}, {credit_, "credit"}})
            if (const double montant = ligne.reel(nom); montant != 0) champ->mettre(affichage::prix(montant));
        compte_->champ()->SetFocus();
    }

private:
    // Stops at the first field in error, and touches ligne_ only once every check has passed, so a
    // refused entry never leaves a half-changed row.
    void valider() {
        for (FieldBox* champ :
             {compte_boite_, static_cast<FieldBox*>(libelle_), static_cast<FieldBox*>(debit_), static_cast<FieldBox*>(credit_)})
            champ->clear_error();
        const int i = compte_->choisie();
        // Tested before the missing choice: with no account at all nothing can be chosen, and the
        // user should learn the cause instead of being told to pick from an empty list.
        if (comptes_.empty())
            return compte_boite_->set_error(tr("Aucun compte saisissable n'est défini dans le plan comptable."));
        if (i < 0) return compte_boite_->set_error(tr("Choisissez un compte de la liste."));
        if (libelle_->valeur().empty()) return libelle_->set_error(tr("Le libellé est obligatoire."));
        // Index 0 is the debit and 1 the credit. A field left blank is skipped below and keeps its
        // 0.
        double montants[2] = {};
        for (int cote = 0; cote < 2; ++cote) {
            FormField* champ = cote ? credit_ : debit_;
            if (champ->valeur().empty()) continue;
            const auto lu = affichage::lire_montant(champ->valeur());
            if (!lu) return champ->set_error(tr("Valeur numérique attendue."));
            if (*lu < 0) return champ->set_error(tr("Valeur positive attendue."));
            // Rounded before the two sides are compared, so an amount under half a cent counts as
            // none: 0.004 becomes 0.
            montants[cote] = arrondi(*lu, 2);
        }
        // Equal answers mean both sides are filled or neither is. 50 and 50 gives true == true and
        // is refused, 0 and 0 gives false == false and is refused, 50 and 0 passes.
        if ((montants[0] > 0) == (montants[1] > 0))
            return debit_->set_error(tr("Renseignez le débit OU le crédit, jamais les deux ni aucun."));
        // Both sides are written, the zero included, so that moving an amount from debit to credit
        // clears the side it came from.
        ligne_.mettre("compte_numero", comptes_[static_cast<std::size_t>(i)].first)
            .mettre("libelle", libelle_->valeur())
            .mettre("debit", montants[0])
            .mettre("credit", montants[1]);
        EndModal(wxID_OK);
    }

    Row& ligne_;
    // Number first, label second. Loaded once and const, so the positions given to the box stay
    // valid as long as the dialog.
    const std::vector<std::pair<std::string, std::string>> comptes_;
    FieldBox* compte_boite_;
    SearchableComboBox* compte_;
    FormField *libelle_, *debit_, *credit_;
};

// Rounded to cents because sums of doubles drift: 0.1 + 0.2 is not exactly 0.3, and rafraichir
// compares the gap between two totals with zero.
double total(const std::vector<Row>& lignes, const char* cote) {
    double total = 0;
    for (const Row& l : lignes) total += l.reel(cote);
    return arrondi(total, 2);
}

// Adds a labelled date field to the row and returns the picker alone. ecart is the margin on its
// right.
ui::DatePicker* champ_date(wxWindow* parent, wxSizer* rangee, const char* libelle, int ecart) {
    auto* boite = new FieldBox(parent, libelle);
    auto* date = new ui::DatePicker(boite);
    boite->poser(date);
    rangee->Add(boite, 1, wxRIGHT, ecart);
    return date;
}

}  // namespace

EcritureSaisieDialog::EcritureSaisieDialog(wxWindow* parent, DatabaseWorker& db, const std::string& exercice_code,
                                           const std::string& numero)
    : Dialog(parent, ""),
      db_(db),
      piece_{
          .exercice_code = exercice_code, .numero = numero, .journal = "OD", .date = aujourdhui(), .date_valeur = aujourdhui()} {
    aide_ = "ecritures";
    // The day comes from the server, so the clock of the workstation does not date a new piece.
    // The first ten characters keep the day and drop the time. Both dates start equal, which is
    // how suivre_la_date knows that the value date still follows.
    if (est_nouvelle()) piece_.date = piece_.date_valeur = db.maintenant_serveur().substr(0, 10);
    if (!est_nouvelle()) {
        // Taken before the lines are read: lines read first could already be out of date by the
        // time the lock is held. A non-empty answer names who has the piece.
        const auto qui = verrou_.prendre(db, Piece::ECRITURE, verrous::cle_ecriture(exercice_code, numero),
                                         tr("L'écriture {numero}", {{"numero", numero}}));
        piece_.lignes = compta_model::lignes_de_la_piece(db, exercice_code, numero);
        // The ids of the lines as they were when read. They go to the service with the piece, and
        // enregistrer replaces them when the service reports that the piece has changed.
        piece_.lues = ecritures_service::ids(piece_.lignes);
        // The first reason found is the one shown: held by someone else, then a closed year, then
        // a missing right. Everywhere else in the dialog, an empty motif_ means that changes are
        // allowed.
        if (!qui.empty())
            motif_ = tr("Écriture {qui} — lecture seule", {{"qui", qui}});
        else if (!ecritures_service::exercice_ouvert(db, exercice_code))
            motif_ = tr("Exercice clôturé — écriture en lecture seule");
        else if (!rbac().can("ecritures_comptables", "UPDATE"))
            motif_ = tr("Vous pouvez consulter cette écriture, pas la modifier.");
        // The head has no record of its own here: journal, dates and validation are repeated on
        // the lines, and the first line speaks for all of them.
        if (!piece_.lignes.empty()) {
            const Row& l = piece_.lignes.front();
            piece_.journal = l.texte("journal_code");
            piece_.date = l.texte("date_ecriture");
            piece_.date_valeur = l.est_vide("date_valeur") ? piece_.date : l.texte("date_valeur");
            piece_.validee = l.vrai("est_validee");
        }
        // The year of an existing piece is read whatever its state, so a closed one still shows.
        // Its start and end dates are not fetched; suivre_la_date needs them, and it runs only for
        // new pieces.
        exercices_ = db.fetch_all("SELECT code, libelle FROM exercices_comptables WHERE code = ?", {exercice_code});
    } else {
        exercices_ = ecritures_service::exercices_ouverts(db);
    }

    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    if (!motif_.empty()) {
        auto* avis = new wxBoxSizer(wxHORIZONTAL);
        avis->Add(new wxStaticBitmap(corps, wxID_ANY, ui::get_icon("lock", 16, ui::C::WARNING_TEXT)), 0, wxRIGHT, FromDIP(6));
        avis->Add(new ui::StaticText(corps, motif_, ui::bold(10), ui::C::WARNING_TEXT));
        pile->Add(avis, 0, wxBOTTOM, FromDIP(ui::ECART));
    }
    auto* entete = construire_entete(corps);
    pile->Add(entete, 0, wxEXPAND);
    pile->Add(construire_lignes(corps), 1, wxEXPAND);
    corps->SetSizer(pile);
    enregistrer_ = new ui::Button(this, "Enregistrer",
                                  {.action =
                                       [this] {
                                           if (enregistrer()) EndModal(wxID_OK);
                                       },
                                   .habit = ui::Habit::PRIMAIRE});
    const char* titre = est_nouvelle()   ? a_traduire("Nouvelle écriture comptable")
                        : motif_.empty() ? a_traduire("Modifier une écriture")
                                         : a_traduire("Écriture comptable");
    SetLabelText(tr(titre));
    auto* tete = new ui::Entete(this, titre, numero);
    repliable_.emplace(
        corps, entete,
        ui::EnteteRepliable::Options{.cle = "ecriture_saisie", .resume = [this] { return resume(); }, .parent_barre = tete});
    tete->accoler(repliable_->barre());
    composer(tete, corps, {new ui::Button(this, "Fermer", {.action = [this] { fermer(); }}), enregistrer_}, construire_totaux());
    SetSize(FromDIP(wxSize(900, 640)));
    // Turns off the dialog's built-in Escape handling, which would end it without passing through
    // fermer and its question about changed lines. The key is caught by the hook below instead.
    SetEscapeId(wxID_NONE);
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { fermer(); });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { e.GetKeyCode() == WXK_ESCAPE ? fermer() : e.Skip(); });
    // Must come after every widget is built: it ends in rafraichir, which uses the list, the line
    // buttons, the save button and both total labels.
    remplir();
    repliable_->appliquer(est_nouvelle());
    if (est_nouvelle()) {
        // Run once by hand, so that the year holding the server's day is already selected when the
        // dialog opens, before any date event.
        suivre_la_date();
        date_->Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent& e) {
            suivre_la_date();
            e.Skip();
        });
        libelle_->ctrl()->SetFocus();
    }
}

int EcritureSaisieDialog::ShowModal() {
    // When the lock reports that opening was refused, the dialog is never shown and the caller
    // sees an ordinary cancellation.
    return verrou_.ouverture_refusee() ? wxID_CANCEL : Dialog::ShowModal();
}

wxSizer* EcritureSaisieDialog::construire_entete(wxWindow* parent) {
    auto* bloc = new wxBoxSizer(wxVERTICAL);
    const int ecart = FromDIP(ui::ECART);
    ui::Entrees exercices, journaux;
    // Both lists keep the order of their source, since the selected positions are used as indexes
    // into exercices_ and JOURNAUX when saving.
    for (const Row& e : exercices_) exercices.push_back(e.texte("code") + " — " + e.texte("libelle"));
    for (const auto& j : ecritures_service::JOURNAUX) journaux.push_back(std::string(j.code) + " — " + tr(j.libelle));
    // With no open year the box holds one explanatory entry that matches no element of exercices_.
    // Position 0 is then not a year, so code that indexes the vector must first test that it is
    // not empty.
    const auto exercice =
        choice_field(parent, "Exercice", exercices.empty() ? ui::Entrees{"(aucun exercice ouvert)"} : exercices);
    const auto journal = choice_field(parent, "Journal", journaux);
    exercice_ = exercice.choix;
    journal_ = journal.choix;
    numero_ = new FormField(parent, "N° pièce", {.desactive = true});
    bloc->Add(form_row({exercice.panneau, journal.panneau, numero_}), 0, wxEXPAND);
    auto* dates = new wxBoxSizer(wxHORIZONTAL);
    date_ = champ_date(parent, dates, "Date écriture", ecart);
    date_valeur_ = champ_date(parent, dates, "Date valeur", ecart);
    libelle_ = new FormField(parent, "Libellé de la pièce", {.obligatoire = true});
    dates->Add(libelle_, 2);
    bloc->Add(dates, 0, wxEXPAND);
    validee_ = new ui::CheckBox(parent, "Écriture validée");
    validee_->SetToolTip(en_wx(tr("La génération des écritures ne touche plus à une pièce validée.")));
    bloc->Add(validee_, 0, wxBOTTOM, ecart);
    return bloc;
}

wxSizer* EcritureSaisieDialog::construire_lignes(wxWindow* parent) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    const int ecart = FromDIP(ui::ECART);
    ajouter_ = new ui::Button(parent, "Ajouter", [this] { saisir_ligne(true); });
    modifier_ = new ui::Button(parent, "Modifier", [this] { saisir_ligne(false); });
    retirer_ = new ui::Button(parent, "Retirer", {.action = [this] { retirer(); }, .habit = ui::Habit::DANGER});
    for (auto* bouton : {ajouter_, modifier_, retirer_}) boutons->Add(bouton, 0, wxRIGHT, ecart);
    pile->Add(boutons, 0, wxBOTTOM, ecart);
    liste_ = new VirtualListCtrl(parent, {{{"Compte", "compte_numero", 100, cellule::code},
                                           {"Libellé", "libelle", 380},
                                           {"Débit", "debit", 140, MONTANT},
                                           {"Crédit", "credit", 140, MONTANT}}});
    liste_->set_texte_vide(tr("Ajoutez au moins deux lignes : ce qui est au débit égale ce qui est au crédit."));
    // Activating a line does what the edit button does, but it is not disabled in a read-only
    // piece. The test of motif_ inside saisir_ligne is what stops it there.
    liste_->on_activate([this] { saisir_ligne(false); });
    // Deselection counts as much as selection: without it both buttons would stay enabled with no
    // line to act on. The condition is the same as in rafraichir.
    for (const auto& evenement : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        liste_->Bind(evenement, [this](wxListEvent& e) {
            for (auto* bouton : {modifier_, retirer_}) bouton->Enable(motif_.empty() && liste_->selection() >= 0);
            e.Skip();
        });
    pile->Add(liste_, 1, wxEXPAND);
    return pile;
}

/// Beside the buttons, where they stay in sight on a low screen.
wxWindow* EcritureSaisieDialog::construire_totaux() {
    auto* bas = new ui::Panel(this);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(ecart_ = new ui::StaticText(bas, "", ui::bold(11)), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::MARGE));
    rangee->Add(totaux_ = new ui::StaticText(bas, "", ui::font(10), ui::C::TEXT2), 0, wxALIGN_CENTER_VERTICAL);
    bas->SetSizer(rangee);
    return bas;
}

void EcritureSaisieDialog::remplir() {
    // Nothing is selected when the year of an existing piece was not found. Otherwise position 0
    // is the piece's own year, the first open year, or the explanatory entry.
    exercice_->SetSelection(exercices_.empty() && !est_nouvelle() ? -1 : 0);
    const auto journal =
        std::ranges::find(ecritures_service::JOURNAUX, std::string_view(piece_.journal), &ecritures_service::Journal::code);
    journal_->SetSelection(
        journal == ecritures_service::JOURNAUX.end() ? 0 : static_cast<int>(journal - ecritures_service::JOURNAUX.begin()));
    // The number shown for a new piece goes into the field only. piece_.numero must stay empty,
    // because est_nouvelle relies on it.
    numero_->mettre(est_nouvelle() ? sans_echec(NOM, tr("(réservé à l'enregistrement)"),
                                                [&] { return numerotation::apercu(db_, "ECRITURE_COMPTABLE"); })
                                   : piece_.numero);
    date_->mettre(piece_.date);
    date_valeur_->mettre(piece_.date_valeur);
    validee_->SetValue(piece_.validee);
    // The first line's label becomes both the label of the piece and commun_, the value by which
    // suivre_le_libelle recognises the lines that follow it.
    if (!piece_.lignes.empty()) libelle_->mettre(commun_ = piece_.lignes.front().texte("libelle"));
    // The year can be chosen for a new piece only; an existing one stays in the year that, with
    // its number, identifies it.
    exercice_->Enable(est_nouvelle() && !exercices_.empty());
    for (wxWindow* champ : std::initializer_list<wxWindow*>{journal_, date_, date_valeur_, validee_, libelle_, ajouter_})
        champ->Enable(motif_.empty());
    rafraichir();
}

/// A piece belongs to the year that holds its day, and its value date is that day until another one is chosen.
void EcritureSaisieDialog::suivre_la_date() {
    const std::string jour = date_->valeur();
    // piece_.date still holds the previous day here, so this must run before the next assignment.
    // With both dates on 10 March, moving to the 12th moves both; a value date set to the 15th
    // stays there.
    if (date_valeur_->valeur() == piece_.date) date_valeur_->mettre(jour);
    piece_.date = jour;
    // Compared as text, which follows the calendar for days written year first. Both the first and
    // the last day belong to the year.
    const auto contient = [&](const Row& e) { return jour >= e.texte("date_debut") && jour <= e.texte("date_fin"); };
    const int choisi = exercice_->GetSelection();
    // A selected year that already holds the day is kept, even if an earlier one in the list holds
    // it too. When no year holds it, the selection does not move.
    if (exercices_.empty() || (choisi >= 0 && contient(exercices_[static_cast<std::size_t>(choisi)]))) return;
    const auto annee = std::ranges::find_if(exercices_, contient);
    if (annee != exercices_.end()) exercice_->SetSelection(static_cast<int>(annee - exercices_.begin()));
}

/// Lines that bear the label of the piece change with it; those that have their own keep it.
void EcritureSaisieDialog::suivre_le_libelle() {
    const std::string libelle = libelle_->valeur();
    // A label being empty for a moment must not spread to the lines, nor make commun_ forget what
    // they still bear.
    if (libelle.empty()) return;
    for (Row& ligne : piece_.lignes)
        if (ligne.est_vide("libelle") || ligne.texte("libelle") == commun_) ligne.mettre("libelle", libelle);
    commun_ = libelle;
}

// Called after every change to the lines. choisie is the position to select again, and -1 selects
// none.
void EcritureSaisieDialog::rafraichir(long choisie) {
    liste_->set_data(piece_.lignes);
    liste_->choisir(choisie);
    const double debit = total(piece_.lignes, "debit"), credit = total(piece_.lignes, "credit");
    const double ecart = arrondi(debit - credit, 2);
    // An empty piece has no gap either, so at least two lines are required too. That gives three
    // displays: balanced, no gap but too few lines in a neutral colour, and a gap in the danger
    // colour. 120 against 100 shows a gap of 20.
    const bool equilibree = ecart == 0 && piece_.lignes.size() > 1;
    totaux_->SetLabelText(tr("Total débit : {debit}    Total crédit : {credit}",
                             {{"debit", affichage::prix(debit)}, {"credit", affichage::prix(credit)}}));
    ecart_->SetLabelText(equilibree ? tr("Équilibrée") : tr("Écart : {ecart}", {{"ecart", affichage::prix(ecart)}}));
    ecart_->SetForegroundColour(equilibree ? ui::C::SUCCESS_TEXT : ecart == 0 ? ui::C::TEXT2 : ui::C::DANGER_TEXT);
    enregistrer_->Enable(equilibree && motif_.empty());
    // Done after the selection is set above, since it depends on it.
    for (auto* bouton : {modifier_, retirer_}) bouton->Enable(motif_.empty() && liste_->selection() >= 0);
    Layout();
}

std::vector<std::string> EcritureSaisieDialog::resume() const {
    // Read from the widgets, because the journal and the label typed there reach piece_ and its
    // lines later, when a line is entered or the piece is saved.
    return {journal_->valeur(), numero_->valeur(), fmt_date(date_->valeur()), libelle_->valeur()};
}

void EcritureSaisieDialog::saisir_ligne(bool nouvelle) {
    const long i = liste_->selection();
    if (!motif_.empty() || (!nouvelle && i < 0)) return;
    // Applied before the line is copied, so that an edited line opens with the current label of
    // the piece.
    suivre_le_libelle();
    // The dialog works on this copy, which goes back into the piece only once it is validated.
    Row ligne = nouvelle ? Row{{"libelle", libelle_->valeur()}} : piece_.lignes[static_cast<std::size_t>(i)];
    if (nouvelle) {
        // What is missing on the other side is most often what comes next.
        const double ecart = arrondi(total(piece_.lignes, "debit") - total(piece_.lignes, "credit"), 2);
        // A debit of 120 against a credit of 100 proposes 20 on the credit; the opposite gap
        // proposes it on the debit. Accepting it balances the piece.
        if (ecart != 0) ligne.mettre(ecart > 0 ? "credit" : "debit", std::abs(ecart));
    }
    if (LigneDialog(this, db_, ligne, nouvelle).ShowModal() != wxID_OK) return;
    touchee_ = true;
    // A piece without a label takes that of the line just entered, and commun_ takes it too, so
    // the line follows when the piece is renamed.
    if (libelle_->valeur().empty()) libelle_->mettre(commun_ = ligne.texte("libelle"));
    if (nouvelle)
        piece_.lignes.push_back(std::move(ligne));
    else
        piece_.lignes[static_cast<std::size_t>(i)] = std::move(ligne);
    rafraichir(nouvelle ? std::ssize(piece_.lignes) - 1 : i);
}

void EcritureSaisieDialog::retirer() {
    // No test of motif_ here: the button is the only way in, and it is disabled in a read-only
    // piece.
    const long i = liste_->selection();
    if (i < 0) return;
    const auto ligne = piece_.lignes.begin() + i;
    if (ui::messageBox(tr("Retirer « {libelle} » de l'écriture ?", {{"libelle", ligne->texte("libelle", tr("cette ligne"))}}),
                       "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    piece_.lignes.erase(ligne);
    touchee_ = true;
    rafraichir();
}

bool EcritureSaisieDialog::enregistrer() {
    if (!motif_.empty()) return false;
    if (exercices_.empty()) {
        // The head may be folded away, so it is opened before an error is shown on one of its
        // fields.
        repliable_->deplier();
        ui::messageBox("Sélectionnez un exercice ouvert.", "Exercice requis", wxOK | wxICON_WARNING, this);
        return false;
    }
    libelle_->clear_error();
    if (libelle_->valeur().empty()) {
        repliable_->deplier();
        libelle_->set_error(tr("Le libellé est obligatoire."));
        return false;
    }
    // max turns "no selection", which is -1, into the first entry. The test above guarantees that
    // there is one.
    piece_.exercice_code = exercices_[static_cast<std::size_t>(std::max(0, exercice_->GetSelection()))].texte("code");
    piece_.journal = ecritures_service::JOURNAUX[static_cast<std::size_t>(std::max(0, journal_->GetSelection()))].code;
    piece_.date = date_->valeur();
    piece_.date_valeur = date_valeur_->valeur();
    piece_.validee = validee_->GetValue();
    // Needed once more here: the label may have been changed since the last line was entered.
    suivre_le_libelle();
    // The lock is checked again just before writing, and nothing is written when another holder
    // has it. A new piece has no number yet, hence no lock.
    if (!est_nouvelle() && verrou_.assurer() == VerrouPiece::Etat::AILLEURS) return false;
    try {
        ecritures_service::enregistrer(db_, piece_);
        return true;
    } catch (const ecritures_service::PieceChangee& e) {
        // What was typed here replaces the lines of others only when the user says so.
        if (ui::messageBox(std::string(e.what()) + "\n\n" + tr("Voulez-vous enregistrer vos lignes à la place des siennes ?"),
                           "Écriture comptable", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return false;
        // Taking the ids now present as those read makes the next attempt replace them knowingly.
        // If yet another change comes in between, the service raises again and the user is asked
        // again.
        piece_.lues = e.presentes;
    } catch (...) {
        refus::montrer(this, refus::ENREGISTREMENT, piece_.numero);
        return false;
    }
    return enregistrer();  // unless it has changed again
}

void EcritureSaisieDialog::fermer() {
    if (touchee_ && motif_.empty()) {
        const int reponse = ui::messageBox("Les lignes ont changé. Voulez-vous les enregistrer ?", "Écriture comptable",
                                           wxYES_NO | wxCANCEL | wxICON_QUESTION, this);
        // Cancelling, or a save that fails, leaves the dialog open with what was typed. Refusing
        // to save ends with wxID_CANCEL, so the caller sees no change.
        if (reponse == wxCANCEL || (reponse == wxYES && !enregistrer())) return;
        return EndModal(reponse == wxYES ? wxID_OK : wxID_CANCEL);
    }
    EndModal(wxID_CANCEL);
}
