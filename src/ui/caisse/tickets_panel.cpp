/*
 * Shows the till's tickets in a list and offers what can be done with them: view, invoice, cancel,
 * print the X or Z. One class serves both the full screen, with session 0, and a touch window
 * limited to one session; session_id_ decides the columns, the filters and the size of the rows.
 * Choosing rows passes through set_sel, which turns the buttons on or off, and most of the acts
 * then run inside agir, which reports failures. A search takes its conditions from filtrer, and
 * its totals reach libelle_total through resume_, which bilan fills.
 */
#include "ui/caisse/tickets_panel.h"

#include "base/dates.h"
#include "base/textes.h"
#include "config/produit.h"
#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "modules/types_documents.h"
#include "services/caisse/factures_tickets.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/tickets_service.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "ui/caisse/dialogues_caisse.h"
#include "ui/caisse/impression_caisse.h"
#include "ui/documents/demander_accord.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/ecran.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

struct Periode {
    const char* libelle;
    int jours;  // 0: all
};
// The position here is also the position in the drop-down: garnir_filtres adds the entries in this
// order and filtrer reads the days back by index. Reordering changes the default, since the first
// entry also stands in when nothing is selected.
constexpr Periode PERIODES[] = {{a_traduire("Aujourd'hui"), 1},
                                {a_traduire("7 derniers jours"), 7},
                                {a_traduire("30 derniers jours"), 30},
                                {a_traduire("Toutes les dates"), 0}};

bool est_annule(const Row& ticket) {
    return ticket.texte("statut") == tickets_service::ANNULE;
}
// Shared by set_sel, which enables the button, and facturer, which sorts the selection, so that
// both agree on what can be invoiced.
bool est_a_facturer(const Row& ticket) {
    return !est_annule(ticket) && ticket.est_vide("facture_numero");
}

// The definition is complete for the full screen except for two columns added at the end; a
// session takes another way out, with its own scope, list_id and date column.
ListeDef decrire(std::int64_t session_id) {
    ListeDef liste{.modele = TICKETS_POS,
                   .titre = "Tickets de caisse",
                   .colonnes = {{"N°", "numero", 150},
                                {"date_ticket", 140, cellule::instant},
                                {"client_nom", 190},
                                {"total_ttc", 110, cellule::montant},
                                {"montant_recu", 100, cellule::montant},
                                {"montant_rendu", 90, cellule::montant},
                                {"statut", 80},
                                {"facture_numero", 140, cellule::code},
                                {"caissier_login", 110, cellule::code}},
                   .indice = "N°, client, facture",
                   .help_id = "pos-tickets",
                   .masquees_defaut = {"Reçu", "Rendu", "Caisse", "Session"},
                   .couleur = [](const Row& ticket) { return est_annule(ticket) ? ui::C::TEXT2 : wxColour(); },
                   .plusieurs = true};
    if (session_id) {  // of today, and beside a customer who waits
        liste.perimetre = pos_model::recherche({.session_id = session_id});
        liste.list_id = "tickets_session";
        // Replaces the date column by its index, so date_ticket must stay second in the list
        // above. The cell is written by fmt_moment from the raw text instead of by
        // cellule::instant.
        liste.colonnes[1] = {
            "Heure", "date_ticket", 130, {[](const Row& t, std::string_view) { return fmt_moment(t.texte("date_ticket")); }}};
        return liste;
    }
    // Added for the full screen alone: within one session they would repeat the same value on
    // every row.
    liste.colonnes.push_back({"Caisse", "caisse_libelle", 130});
    liste.colonnes.push_back({"Session", "session_numero", 140});
    return liste;
}

}  // namespace

TicketsPanel::TicketsPanel(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id)
    : BaseCrudPanel(parent, db, decrire(session_id)),
      session_id_(session_id),
      montants_(db) {
    // Has to run from this constructor and not from the base one: it leads to garnir_creation and
    // garnir_filtres, which C++ would not dispatch to this class before its base is built, and
    // which read session_id_. The buttons used below exist only after it.
    construire();
    if (!session_id_) return;
    liste_->SetFont(vn_theme::font_liste(12));
    auto* hauteur = new wxImageList(1, FromDIP(40));  // of rows that a finger finds: the toolkit takes it from its pictures
    hauteur->Add(wxBitmap(1, FromDIP(40)));
    // Assign, unlike SetImageList, gives the pictures to the list, which deletes them with itself.
    liste_->AssignImageList(hauteur, wxIMAGE_LIST_SMALL);
    for (ui::Button* bouton : {voir_, facturer_, annuler_, rapport_}) bouton->SetMinSize({-1, FromDIP(44)});
}

// The four buttons are kept as members because their state changes later: set_sel enables them by
// the selection, recharger shows two of them by the rights.
void TicketsPanel::garnir_creation(PageToolBar& barre) {
    voir_ = barre.add_button("Voir / imprimer", [this] { on_edit(); }, ui::Habit::PRIMAIRE, "");
    facturer_ = barre.add_button("Facturer...", [this] { facturer(); }, ui::Habit::SECONDAIRE, "");
    annuler_ = barre.add_button("Annuler le ticket...", [this] { annuler(); }, ui::Habit::DANGER, "");
    rapport_ = barre.add_button("X / Z de caisse", [this] { montrer_rapport(); }, ui::Habit::SECONDAIRE, "");
    if (!session_id_)
        barre.add_button("Journal de caisse", [this] { JournalPosDialog(this, db_).ShowModal(); }, ui::Habit::SECONDAIRE, "");
    barre.add_separator();
}

void TicketsPanel::garnir_filtres(PageToolBar& barre) {
    const auto filtrer = [this] { rechercher(); };
    // In a session periode_ stays null, and filtrer and filters_summary both test it before use.
    if (!session_id_) {
        ui::Entrees periodes;
        for (const Periode& periode : PERIODES) periodes.push_back(periode.libelle);
        periode_ = barre.add_choice(periodes, filtrer, 160);
    }
    statut_ = barre.add_choice({"Tous les tickets", "Valides", "Annulés"}, filtrer, 150);
}

void TicketsPanel::filtrer(modeles::Recherche& recherche) {
    pos_model::FiltreTickets filtre;
    // GetSelection gives -1 when nothing is selected; max turns it into 0, the first period, and
    // keeps the index inside the table.
    const int jours = periode_ ? PERIODES[std::max(periode_->GetSelection(), 0)].jours : 0;
    // Today counts as one of the days, hence 1 - jours: 7 days on the 10th start on the 4th, and 1
    // day starts today. With 0 no start date is set.
    if (jours) filtre.date_debut = Date::aujourdhui().plus_jours(1 - jours).texte();
    // Entry 0 means every ticket, 1 the valid ones, 2 the cancelled ones. Changing the order of
    // the choices in garnir_filtres would change what is searched.
    if (const int choisi = statut_->GetSelection(); choisi > 0)
        filtre.statut = choisi == 1 ? tickets_service::VALIDE : tickets_service::ANNULE;
    // The model turns the filter into search terms, which are added to what the search already
    // holds instead of replacing it. An empty condition is not joined.
    const modeles::Recherche ajout = pos_model::recherche(filtre);
    recherche.criteres.mettre(ajout.criteres);
    if (!ajout.condition.empty()) recherche.et(ajout.condition, ajout.valeurs);
}

// The period is named even when it is the first entry, since that one restricts the list too; the
// status is named only when it does.
std::string TicketsPanel::filters_summary() const {
    std::vector<std::string> parties;
    if (const std::string texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back("« " + texte + " »");
    if (periode_) parties.push_back(tr(periode_->valeur()));
    if (statut_->GetSelection() > 0) parties.push_back(tr(statut_->valeur()));
    return joindre(parties, " · ");
}

// Works in two steps. The outer function reads the totals with the database it is handed and
// touches no member; the inner one stores them in resume_ when the caller applies the result. Both
// capture by copy, so the search and the totals outlive this call.
std::function<BaseCrudPanel::Bilan(DatabaseWorker&)> TicketsPanel::bilan(const modeles::Recherche& recherche) {
    return [=, this](DatabaseWorker& db) {
        const auto resume = pos_model::resume(db, recherche);
        return Bilan{resume.nombre, [=, this] { resume_ = resume; }};
    };
}

// Reads resume_, so the second step of bilan must have run for the same search. Cancelled and
// invoiced tickets are mentioned only when there are some.
std::string TicketsPanel::libelle_total(std::int64_t total) {
    std::vector<std::string> parties = {tr("{n} ticket(s)", {{"n", total}}),
                                        tr("Ventes : {total}", {{"total", montants_.avec_devise(resume_.total_ttc)}})};
    if (resume_.annules) parties.push_back(tr("{n} annulé(s)", {{"n", resume_.annules}}));
    if (resume_.factures) parties.push_back(tr("{n} facturé(s)", {{"n", resume_.factures}}));
    return joindre(parties, "   ·   ");
}

/// The one that all these tickets share.
std::int64_t TicketsPanel::session_du_rapport(const std::vector<Row>& tickets) const {
    // Gives 0 when no single session can be named: rows of sessions 4 and 4 give 4, rows of 4 and
    // 5 give 0, and so does an empty selection on the full screen. A panel opened on a session
    // answers with it whatever is selected.
    if (session_id_ || tickets.empty()) return session_id_;
    const std::int64_t session = tickets.front().entier("session_caisse_id");
    const auto autre = [&](const Row& ticket) { return ticket.entier("session_caisse_id") != session; };
    return std::ranges::any_of(tickets, autre) ? 0 : session;
}

void TicketsPanel::set_sel(const Row* choisie) {
    BaseCrudPanel::set_sel(choisie);
    // Several rows may be selected, so the buttons follow the whole selection and not the one row
    // received.
    const auto tickets = liste_->get_all_selected();
    voir_->Enable(tickets.size() == 1);
    rapport_->Enable(session_du_rapport(tickets) != 0);
    // One ticket that can be invoiced is enough, because facturer leaves the others aside. The
    // tooltip explains the button only when tickets are selected and none of them qualifies.
    facturer_->Enable(std::ranges::any_of(tickets, est_a_facturer));
    facturer_->SetToolTip(tickets.empty() || facturer_->IsEnabled() ? "" : "Annulé ou déjà facturé.");
    // The reason is looked up for a single ticket only; an empty one means that it can be
    // cancelled.
    const std::string motif = tickets.size() == 1 ? tickets_service::motif_non_annulable(db_, tickets.front()) : "";
    annuler_->Enable(tickets.size() == 1 && motif.empty());
    annuler_->SetToolTip(en_wx(motif));  // what corrects it instead
}

void TicketsPanel::recharger() {
    BaseCrudPanel::recharger();
    const bool facture = modules_optionnels::facturation_ouverte(db_) && rbac().can("entetes_documents", "CREATE");
    const bool annule = rbac().can(poste_de_vente::RESSOURCE, "DELETE");
    // Show returns true only if the visibility changed. Its result is kept here, and annuler_
    // comes first in the condition below, so that the short-circuit of || skips neither call; the
    // bar is laid out again only when needed.
    const bool change = facturer_->Show(facture);
    if (annuler_->Show(annule) || change) Layout();
}

// Acts -----------------------------------------------------------------------------------------------------------------

void TicketsPanel::agir(const char* titre, const ui::Action& acte) {
    // Success reloads nothing here: annuler and facturer call recharger themselves, while the
    // previews have no need of it. A business error reloads because the rows shown may be out of
    // date; other exceptions only show their message.
    try {
        acte();
    } catch (const std::exception& e) {
        ui::messageBox(refus::raison(e), titre, wxOK | wxICON_WARNING, this);
        if (dynamic_cast<const ErreurMetier*>(&e)) recharger();  // another station may have cancelled or invoiced it
    }
    liste_->SetFocus();  // the button that was pressed may be off now, and would keep the keyboard
}

void TicketsPanel::on_edit() {
    const auto tickets = liste_->get_all_selected();
    // With several rows selected, Enter or a double click does nothing.
    if (tickets.size() == 1) agir("Ticket", [&] { impression_caisse::apercu_ticket(this, db_, tickets.front().entier("id")); });
}

void TicketsPanel::montrer_rapport() {
    if (session_id_) {  // at the till: yesterday's too
        RapportsCaisseDialog(this, db_, sessions_caisse::lire(db_, session_id_).entier("caisse_id"), montants_).ShowModal();
        return;
    }
    // With tickets of several sessions selected there is no report to show, which is also when
    // set_sel turns the button off.
    if (const auto session = session_du_rapport(liste_->get_all_selected()))
        agir("X / Z de caisse", [&] { impression_caisse::apercu_rapport(this, db_, session); });
}

void TicketsPanel::annuler() {
    const Row* ticket = choisie();
    if (!ticket) return;
    // Only the id goes into the act: once the question has been put, the row is not read again.
    const std::int64_t id = ticket->entier("id");
    // The question ends with what to do for a partial return: the return document where it is
    // available and visible, otherwise cancelling and ringing up again what the customer keeps.
    const std::string motif = demander_texte(
        this, "Annuler le ticket", "Motif de l'annulation",
        demande_d_annulation(
            "Annuler le ticket",
            tr("Annuler le ticket {numero} ({total}) ?\n\nLa marchandise retourne au stock et les espèces encaissées "
               "sortent de la caisse.",
               {{"numero", (*ticket)["numero"]}, {"total", montants_.avec_devise(ticket->reel("total_ttc"))}}) +
                "\n\n" +
                (!produit::est_caldor() && types_documents::est_visible(db_, "RETOUR_VENTE")
                     ? tr("Le client n'en rend qu'une partie ? Commercial ▸ Retour client.")
                     : tr("Le client n'en rend qu'une partie ? Annulez le ticket, puis encaissez de nouveau ce qu'il garde."))));
    // An empty reason means that the user gave up, so no ticket is cancelled without one.
    if (motif.empty()) return;
    agir("Annuler le ticket", [&] {
        // The act receives the same Accord that demander_accord handles, so an agreement given
        // there reaches the service. When it returns false, neither the reload nor the message
        // takes place.
        Accord accord;
        if (!demander_accord(this, accord, [&] { tickets_service::annuler(db_, id, motif, accord); })) return;
        recharger();
        flash("Ticket annulé.");
    });
}

void TicketsPanel::facturer() {
    auto tickets = liste_->get_all_selected();
    // Works on a copy of the selection. The number removed is kept to be told in the question, so
    // that nobody believes those tickets were invoiced.
    const auto ecartes = std::erase_if(tickets, [](const Row& ticket) { return !est_a_facturer(ticket); });
    if (tickets.empty()) return;
    std::vector<std::int64_t> ids;
    // Counts distinct pairs of client code and day, the day being the first ten characters of the
    // date. Two tickets of C1 on one day and one of C2 make 2. This count serves the question
    // alone; the closing message counts the numbers actually returned.
    std::set<std::pair<std::string, std::string>> factures;  // one a client and day
    double total = 0;
    for (const Row& ticket : tickets) {
        ids.push_back(ticket.entier("id"));
        factures.emplace(ticket.texte("client_code"), ticket.texte("date_ticket").substr(0, 10));
        total += ticket.reel("total_ttc");
    }
    std::string client;
    // Asked once for all the selected tickets that have no client code. Closing the dialog without
    // a choice stops everything before any invoice is made; when every ticket has a code, client
    // stays empty.
    if (std::ranges::any_of(tickets, [](const Row& ticket) { return ticket.est_vide("client_code"); })) {
        const auto choisi = ChoixClientDialog(this, db_, "Client de la facture").demander();
        if (!choisi) return;
        client = *choisi;
    }
    const ChampsTr champs = {{"total", montants_.avec_devise(total)}, {"n", ids.size()}, {"factures", factures.size()}};
    std::string question =
        factures.size() == 1
            ? tr("Établir une facture de vente réglée de {total} pour {n} ticket(s) ?\n\nElle ne modifie ni le stock ni la "
                 "caisse : les tickets l'ont déjà fait.",
                 champs)
            : tr("Établir {factures} factures de vente réglées, une par client et par jour, pour {n} tickets et {total} ?\n\n"
                 "Elles ne modifient ni le stock ni la caisse : les tickets l'ont déjà fait.",
                 champs);
    if (ecartes) question += "\n\n" + tr("{n} ticket(s) annulé(s) ou déjà facturé(s) restent de côté.", {{"n", ecartes}});
    if (ui::messageBox(question, "Facturer", wxYES_NO | wxICON_QUESTION, this) != wxYES) return;
    agir("Facturer", [&] {
        // The service adds its own remarks to this list; the sentence with the invoice numbers is
        // then put in front of them.
        std::vector<std::string> constat;
        const auto numeros = factures_tickets::facturer(db_, ids, client, {}, &constat);
        constat.insert(constat.begin(), numeros.size() == 1 ? tr("Facture {numero} établie.", {{"numero", numeros.front()}})
                                                            : tr("{n} factures établies : {numeros}.",
                                                                 {{"n", numeros.size()}, {"numeros", joindre(numeros, ", ")}}));
        // Before the message, so that the list behind it already shows the invoice numbers.
        recharger();
        ui::messageBox(joindre(constat, "\n\n"), "Facturer", wxOK | wxICON_INFORMATION, this);
    });
}

// Where it stands ------------------------------------------------------------------------------------------------------

void montrer_tickets(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id) {
    const std::string titre = tr("Tickets de la session {numero}", {{"numero", sessions_caisse::lire(db, session_id)["numero"]}});
    // On the stack, as ShowModal returns only once the window is closed. The controls made with
    // new belong to it and are destroyed with it.
    ui::Dialog dialogue(parent, titre);
    auto* fermer = new ui::Button(&dialogue, "Fermer", {.id = wxID_CANCEL});
    fermer->SetMinSize(ui::a_l_echelle(dialogue, wxSize(160, 56)));  // for a finger
    auto* tickets = new TicketsPanel(&dialogue, db, session_id);
    ui::StaticText* retour = nullptr;
    // Shown only to those who lack the right to cancel, for whom recharger hides that button.
    // Otherwise retour stays null.
    if (!rbac().can(poste_de_vente::RESSOURCE, "DELETE"))
        retour = new ui::StaticText(&dialogue, "Un client ramène un article ? Appelez la personne qui annule les tickets.",
                                    ui::font(10), ui::C::TEXT2);
    dialogue.composer(nullptr, tickets, {fermer}, retour);
    ecran::dimensionner(&dialogue, ui::a_l_echelle(dialogue, wxSize(1000, 640)), {700, 460});
    dialogue.CentreOnParent();
    tickets->SetFocus();  // Escape and the scanner find somebody
    dialogue.ShowModal();
}

// Opens a ticket from its key alone, without the panel. A preview saves nothing, hence ANNULEE as
// its outcome.
static IssueFiche voir(wxWindow* parent, DatabaseWorker& db, const Value& cle, const Parcours&) {
    impression_caisse::apercu_ticket(parent, db, cle.entier());
    return IssueFiche::ANNULEE;
}

static const ecrans::Ecran ECRAN("tickets_pos", fabrique<TicketsPanel>, voir);
