/*
 * Lets the cashier pick a cart, a client, a report or a period in touch windows built on
 * DialogueTactile. The list windows load their rows into a vector and show them in the same order,
 * so the chosen row number is also the index into that vector; a reload has to replace both. The
 * cart and client windows are run through demander and return a choice, while the report and
 * journal windows print from valider and stay open for the next one.
 */
#include "ui/caisse/dialogues_caisse.h"

#include "base/dates.h"
#include "modules/pos_model.h"
#include "services/droits/rbac.h"
#include "ui/caisse/impression_caisse.h"
#include "ui/caisse/liste_tactile.h"
#include "ui/navigation/ecrans.h"
#include "utils/langues.h"

using tactile::Bouton;
using tactile::Genre;
using ui::C;

// Carts set aside --------------------------------------------------------------------------------------------

TicketsAttenteDialog::TicketsAttenteDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id,
                                           const Montants& montants)
    : DialogueTactile(parent, "Tickets en attente"),
      db_(db),
      session_id_(session_id),
      montants_(montants) {
    // Choosing a row through the list's activation, the last button and Enter all end in valider,
    // so its checks hold for the three of them.
    liste_ = new ListeTactile(corps(),
                              {{a_traduire("Heure"), Alignement::GAUCHE, 60},
                               {a_traduire("Ticket")},
                               {a_traduire("Articles"), Alignement::DROITE, 70},
                               {a_traduire("Total"), Alignement::DROITE, 110}},
                              {.activation = [this] { valider(); }}, 56, 1);
    liste_->si_vide(a_traduire("Aucun ticket en attente."));
    liste_->SetMinSize(FromDIP(wxSize(612, bas_ ? 340 : 380)));
    pile()->Add(liste_, 1, wxEXPAND);
    suivre_fleches(liste_);
    finir({{a_traduire("Fermer"), [this] { abandonner(); }, Genre::SECONDAIRE, 130},
           {a_traduire("Supprimer"), [this] { supprimer(); }, Genre::DANGER, 150},
           {a_traduire("Rappeler"), [this] { valider(); }, Genre::PRINCIPAL, 200}});
    // Needs liste_, so it runs once the window is built.
    charger();
}

// Replaces tickets_ and the rows together; a row number or a reference into tickets_ taken before
// this call no longer holds after it.
void TicketsAttenteDialog::charger() {
    tickets_ = tickets_attente::lister(db_, session_id_);
    std::vector<ListeTactile::Rangee> rangees;
    // Characters 11 to 15 hold the time in a text such as YYYY-MM-DD 14:32:08, which gives 14:32.
    // A shorter text leaves the cell empty, since substr throws when it starts past the end.
    for (const auto& t : tickets_)
        rangees.push_back({{t.date_creation.size() >= 16 ? t.date_creation.substr(11, 5) : "", t.libelle,
                            std::to_string(t.nb_lignes), montants_(t.total_ttc)}});
    liste_->remplir(std::move(rangees), 0);
}

void TicketsAttenteDialog::supprimer() {
    if (liste_->choisie() < 0) return;
    // A reference into tickets_, used for the question and the deletion; it is dead once charger
    // has run.
    const auto& t = tickets_[static_cast<std::size_t>(liste_->choisie())];
    if (!tactile::demander(this, "Tickets en attente",
                           tr("Supprimer le ticket en attente « {libelle} » ({total}) ?",
                              {{"libelle", t.libelle}, {"total", montants_.avec_devise(t.total_ttc)}})))
        return;
    try {
        // A refusal by the business rules is told to the cashier; other exceptions go on to the
        // caller.
        tickets_attente::supprimer(db_, t.id);
    } catch (const ErreurMetier& e) {
        tactile::dire(this, "Tickets en attente", e.what());
    }
    // Runs after a failure too, so that the list shows what the database now holds.
    charger();
}

// Without a chosen row the window stays open, so demander can index tickets_ after wxID_OK without
// checking again.
void TicketsAttenteDialog::valider() {
    if (liste_->choisie() >= 0) EndModal(wxID_OK);
}

std::optional<std::int64_t> TicketsAttenteDialog::demander() {
    if (ShowModal() != wxID_OK) return {};
    return tickets_[static_cast<std::size_t>(liste_->choisie())].id;
}

// The client of a ticket -------------------------------------------------------------------------------------

ChoixClientDialog::ChoixClientDialog(wxWindow* parent, DatabaseWorker& db, std::string_view titre)
    : DialogueTactile(parent, titre),
      db_(db) {
    recherche_ = new ui::SearchCtrl(corps(), "Nom, code ou téléphone");
    recherche_->SetFont(ui::font(13));
    recherche_->SetMinSize(FromDIP(wxSize(-1, 44)));
    pile()->Add(recherche_, 0, wxEXPAND | wxBOTTOM, FromDIP(8));
    liste_ = new ListeTactile(corps(),
                              {{a_traduire("Client")},
                               {a_traduire("Code"), Alignement::GAUCHE, 90},
                               {a_traduire("Téléphone"), Alignement::GAUCHE, 120}},
                              {.activation = [this] { valider(); }}, 52);
    liste_->si_vide(a_traduire("Aucun client trouvé."));
    liste_->SetMinSize(FromDIP(wxSize(620, bas_ ? 290 : 350)));
    pile()->Add(liste_, 1, wxEXPAND);
    suivre_fleches(liste_);
    // Each change of the text runs the query again, and may turn the last button from choosing
    // into creating.
    recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { charger(); });
    const auto boutons = finir({{a_traduire("Annuler"), [this] { abandonner(); }, Genre::SECONDAIRE, 130},
                                {a_traduire("Vente sans client"),
                                 [this] {
                                     // An empty code with wxID_OK means a sale without a client,
                                     // which differs from giving up.
                                     code_.clear();
                                     EndModal(wxID_OK);
                                 },
                                 Genre::SECONDAIRE, 200},
                                {a_traduire("Choisir"), [this] { valider(); }, Genre::PRINCIPAL, 200}});
    // charger writes on this button, so it has to be known before the first load.
    choisir_ = boutons.back();
    charger();
    recherche_->SetFocus();
}

void ChoixClientDialog::charger() {
    clients_ = catalogue_pos::clients(db_, recherche_->valeur());
    std::vector<ListeTactile::Rangee> rangees;
    for (const auto& c : clients_) rangees.push_back({{c.nom, c.code, c.telephone}});
    liste_->remplir(std::move(rangees), 0);
    // a_creer looks at clients_, so the label is set only after the query.
    choisir_->dire(a_creer() ? tr("Créer « {texte} »", {{"texte", recherche_->valeur()}}) : tr("Choisir"));
}

/// Somebody who isn't known yet.
bool ChoixClientDialog::a_creer() const {
    // The label and valider both ask this, so the button does what it says. Without the right to
    // create, an empty result leaves the ordinary label.
    return clients_.empty() && !recherche_->valeur().empty() && rbac().can("clients", "CREATE");
}

void ChoixClientDialog::creer() {
    const std::string connu = recherche_->valeur();
    // Digits, plus signs and spaces alone are taken for a telephone number: 0612 fills telephone1,
    // while Garage 12 fills raison_sociale.
    const bool numero = connu.find_first_not_of("+0123456789 ") == connu.npos;
    const IssueFiche issue =
        (*ecrans::fiche("clients"))(this, db_, {}, {.debut = {{numero ? "telephone1" : "raison_sociale", connu}}});
    // The form was left without creating anybody: the list is read again and the window stays
    // open.
    if (issue != IssueFiche::CREEE) return charger();
    // The form gives back the key of the new row, but this window answers with a code, so the code
    // is read from the database.
    code_ = db_.fetch_scalar("SELECT code FROM clients WHERE id = ?", {issue.cle}).texte();
    EndModal(wxID_OK);
}

void ChoixClientDialog::valider() {
    // Comes first because creating is offered only when the list is empty, where there is no row
    // to choose.
    if (a_creer()) return creer();
    if (liste_->choisie() < 0) return;
    code_ = clients_[static_cast<std::size_t>(liste_->choisie())].code;
    EndModal(wxID_OK);
}

// The optional keeps two answers apart: an empty string is a sale without a client, nullopt is a
// cashier who gave up.
std::optional<std::string> ChoixClientDialog::demander() {
    return ShowModal() == wxID_OK ? std::optional(code_) : std::nullopt;
}

// X and Z ----------------------------------------------------------------------------------------------------

RapportsCaisseDialog::RapportsCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id, const Montants& montants)
    : DialogueTactile(parent, "X / Z de caisse"),
      db_(db),
      sessions_(pos_model::dernieres_sessions(db, caisse_id)) {
    liste_ = new ListeTactile(corps(),
                              {{a_traduire("Session")},
                               {a_traduire("Date"), Alignement::GAUCHE, 150},
                               {a_traduire("Caissier"), Alignement::GAUCHE, 110},
                               {a_traduire("Total"), Alignement::DROITE, 110}},
                              {.activation = [this] { valider(); }}, 56);
    liste_->SetMinSize(FromDIP(wxSize(660, bas_ ? 340 : 380)));
    pile()->Add(liste_, 1, wxEXPAND);
    suivre_fleches(liste_);
    finir({{a_traduire("Fermer"), [this] { abandonner(); }}, {a_traduire("Imprimer"), [this] { valider(); }, Genre::PRINCIPAL}});
    std::vector<ListeTactile::Rangee> rangees;
    for (const Row& s : sessions_) {
        // The closing date alone decides between X and Z, and also which of the two dates is
        // shown.
        const bool close = !s.est_vide("date_cloture");
        // An open session is an X; a closed one without numero_z is a plain Z; a closed one with
        // numero_z 12 reads Z n° 12.
        rangees.push_back({{!close                   ? tr("X de la session en cours")
                            : s.est_vide("numero_z") ? tr("Z de caisse")  // it gets its number when it is printed
                                                     : tr("Z n° {numero}", {{"numero", s["numero_z"]}}),
                            fmt_date(s.texte(close ? "date_cloture" : "date_ouverture"), true), s.texte("caissier_login"),
                            montants(s.reel("total_ttc"))},
                           s.texte("numero")});
    }
    // With no session there is no row 0 to choose, hence -1.
    liste_->remplir(std::move(rangees), sessions_.empty() ? -1 : 0);
}

// Never ends the window: several reports can be printed in a row, and a failed print can be tried
// again.
void RapportsCaisseDialog::valider() {
    if (liste_->choisie() < 0) return;
    try {
        impression_caisse::imprimer_rapport(this, db_, sessions_[static_cast<std::size_t>(liste_->choisie())].entier("id"));
    } catch (const std::exception& e) {
        tactile::dire(this, "X / Z de caisse", tr("Le rapport n'a pas pu être imprimé :") + "\n" + e.what());
    }
}

// The journal ------------------------------------------------------------------------------------------------

JournalPosDialog::JournalPosDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id, const std::string& caisse)
    : DialogueTactile(parent, "Journal de caisse", caisse.empty() ? tr("Toutes les caisses") : caisse),
      db_(db),
      caisse_id_(caisse_id) {
    texte(pile(), "Toutes les opérations du point de vente sur la période : sessions, ventes, annulations.", 10, C::TEXT2);
    auto* raccourcis = ligne();
    // avant is how many days back the period starts, jours how many days it covers, both ends
    // included.
    const struct {
        const char* libelle;
        int avant, jours;
    } PERIODES[] = {{a_traduire("Aujourd'hui"), 0, 1}, {a_traduire("Hier"), 1, 1}, {a_traduire("7 derniers jours"), 6, 7}};
    // The action copies p, because PERIODES is gone once the constructor returns. The loop
    // variable is a reference, so its address tells the last button, which gets no margin on its
    // right.
    for (const auto& p : PERIODES)
        raccourcis->Add(
            new Bouton(corps(), p.libelle, [this, p] { choisir(p.avant, p.jours); }, {.taille = {170, 56}, .fond_blanc = true}),
            1, wxRIGHT, FromDIP(&p == std::end(PERIODES) - 1 ? 0 : 8));
    pile()->AddSpacer(FromDIP(14));
    auto* dates = ligne();
    // Adds a label and its picker to the row, so the order of the two calls below is the order on
    // the screen.
    const auto date = [&](const char* libelle) {
        dates->Add(new ui::StaticText(corps(), libelle, ui::font(13)), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(8));
        auto* champ = new ui::DatePicker(corps());
        champ->SetMinSize(FromDIP(wxSize(180, 48)));
        dates->Add(champ, 1, wxRIGHT, FromDIP(14));
        return champ;
    };
    du_ = date("Du");
    au_ = date(a_traduire("au"));
    pile()->AddSpacer(FromDIP(8));
    // Writes into both pickers, so it comes after them; the journal starts on today.
    choisir(0, 1);
    finir({{a_traduire("Fermer"), [this] { abandonner(); }}, {a_traduire("Imprimer"), [this] { valider(); }, Genre::PRINCIPAL}});
}

// The first day counts as one of jours, hence the minus 1: with 6 and 7 the period runs from six
// days ago to today, and with 1 and 1 both ends are yesterday.
void JournalPosDialog::choisir(int jours_avant, int jours) {
    const Date debut = Date::aujourdhui().plus_jours(-jours_avant);
    du_->mettre(debut.texte());
    au_->mettre(debut.plus_jours(jours - 1).texte());
}

// Reads the pickers at this moment, so dates changed by hand count as much as those of a shortcut.
// The window stays open whether the print worked or not.
void JournalPosDialog::valider() {
    try {
        impression_caisse::imprimer_journal(this, db_, {du_->valeur(), au_->valeur(), caisse_id_});
    } catch (const std::exception& e) {
        tactile::dire(this, "Journal de caisse", tr("Le journal n'a pas pu être édité :") + "\n" + e.what());
    }
}
