/*
 * Shows, on tabbed pages, the subscription invoices and contracts that wait for someone to act,
 * with buttons that work on the selected row. A table in Page::toutes() gives each page its title,
 * query, columns, row colour and buttons; construire() turns an entry into widgets and charger()
 * runs the queries. One index runs through the tabs, the book, listes_, boutons_ and that table,
 * so their orders must agree. An action takes its row from choisie(), works through a service or
 * another dialog and, once done, calls charger(), which refills all the pages and not just the one
 * in view.
 */
#include "ui/abonnements/suivi_abonnements_dialog.h"

#include "modules/modeles.h"
#include "services/abonnements/abonnements_service.h"
#include "services/abonnements/abonnements_suivi.h"
#include "ui/abonnements/abonnement_dialog.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/ecran.h"
#include "ui/outils/page_toolbar.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/regler_facture_dialog.h"
#include "utils/langues.h"

using namespace affichage_abonnements;
using namespace abonnements_suivi;

namespace {

constexpr const char* TITRE = a_traduire("Rappels et relances des abonnements");

// Expects the days late as a positive number: DELAI flips the sign before it calls, RELANCES
// passes its value as it is.
std::string retard(std::int64_t jours) {
    return tr("{n} j de retard", {{"n", jours}});
}

// Here "jours" counts down to the due date and goes negative once it has passed: -3 gives "3 j de
// retard", 0 gives "échéance aujourd'hui", 5 gives "dans 5 jour(s)".
const Cellule DELAI = {[](const Row& f, std::string_view) {
    const auto jours = f.entier("jours");
    return jours < 0 ? retard(-jours) : jours == 0 ? tr("échéance aujourd'hui") : tr("dans {n} jour(s)", {{"n", jours}});
}};
// On this page "jours" already counts the days late, so there is no sign to flip: 12 days and 2
// reminders give "12 j de retard — 2 relance(s)", and with no reminder the second part is left
// out.
const Cellule RELANCES = {[](const Row& f, std::string_view) {
    const auto faites = f.entier("nb_relances");
    return retard(f.entier("jours")) + (faites ? " — " + tr("{n} relance(s)", {{"n", faites}}) : "");
}};
// The tacit renewal is tested first, since a missed notice date only matters for a contract that
// renews by itself; without renewal the cell tells the days left.
const Cellule SUITE = {[](const Row& a, std::string_view) {
    return !a.vrai("reconduction_tacite") ? tr("prend fin dans {n} jour(s)", {{"n", a["jours"]}})
           : a.vrai("preavis_depasse")    ? tr("reconduit (préavis dépassé)")
                                          : tr("reconduit sauf dénonciation");
}};
const Cellule NOTE = {[](const Row& a, std::string_view) { return a.vrai("deja_note") ? tr("noté") : ""; }};

// The columns shared by the invoice pages; only the last one differs, with the cell that the page
// passes in to word its "jours".
std::vector<ColonneListe> factures(const Cellule& suivi) {
    return {{"Facture", "numero", 130},
            {"Tiers", "tiers_nom", 180},
            {"Abonnement", "libelle", 210, CONTRAT},
            {"Période", "periode_debut", 175, cellule::periode},
            {"Échéance", "echeance", 95, JOUR},
            {"Reste dû", "montant_restant", 105, MONTANT},
            {"Suivi", "jours", 170, suivi}};
}

}  // namespace

// One entry of the table that describes the dialog. Being nested, it may name the private members
// of the dialog, which is what lets the actions in toutes() call noter() or regler().
struct SuiviAbonnementsDialog::Page {
    const char *titre, *explication;
    std::vector<Row> (*lire)(DatabaseWorker& db, const Date& aujourdhui);
    std::vector<ColonneListe> colonnes;
    // May be null, as on the first page, where no row is coloured; a function that returns an
    // empty wxColour() gives that row no colour of its own.
    wxColour (*couleur)(const Row& ligne);
    struct Bouton {
        const char* libelle;
        // A plain function pointer, so an action can capture nothing: the dialog comes in as the
        // argument, and the table can be shared by all its instances.
        void (*action)(SuiviAbonnementsDialog& d);
    };
    std::vector<Bouton> boutons;

    static const std::vector<Page>& toutes();
};

// Built at the first call and kept for the life of the program. The entries must stand in the
// order of the enum Onglet, whose values serve directly as indices here, in the constructor and in
// construire().
const std::vector<SuiviAbonnementsDialog::Page>& SuiviAbonnementsDialog::Page::toutes() {
    using D = SuiviAbonnementsDialog;
    static const Bouton REGLER = {"Régler...", [](D& d) { d.regler(); }};
    static const std::vector<Page> pages = {
        {a_traduire("À rappeler"),
         "Factures de vente d'abonnements qui arrivent à échéance : un rappel courtois, la facture jointe.",
         a_rappeler,
         factures(DELAI),
         nullptr,
         {{"Envoyer le rappel...",
           [](D& d) {
               // Checked here because envoyer() uses the selected row without testing it again.
               const Row* f = d.choisie();
               if (!f) return;
               const std::string numero = f->texte("numero");
               // The message is composed by a callback so that it runs inside the try block of
               // envoyer(), where a business error is shown to the user. It is called before
               // envoyer() returns, so capturing the locals by reference holds.
               d.envoyer(tr("Rappel d'échéance — {numero}", {{"numero", numero}}), RAPPEL,
                         [&] { return message_rappel(d.db_, numero); });
           }},
          {"Noter comme fait", [](D& d) { d.noter(RAPPEL); }},
          REGLER}},
        {a_traduire("À relancer"),
         "Factures de vente d'abonnements échues. Le ton du message suit le nombre de relances déjà faites ; à la troisième, il "
         "annonce "
         "la suspension du service.",
         a_relancer,
         factures(RELANCES),
         [](const Row&) { return ui::C::DANGER_TEXT; },
         {{"Relancer le client...",
           [](D& d) {
               const Row* f = d.choisie();
               if (!f) return;
               // The message is asked for the whole subscription, not for the selected invoice
               // alone; envoyer() then notes each invoice that the message says it covers.
               const auto abonnement = f->entier("abonnement_id");
               d.envoyer(tr("Relancer {client}", {{"client", (*f)["tiers_nom"]}}), RELANCE,
                         [&] { return message_relance(d.db_, abonnement); });
           }},
          {"Noter une relance", [](D& d) { d.noter(RELANCE); }},
          REGLER,
          {"Suspendre l'abonnement...", [](D& d) { d.suspendre(); }}}},
        {a_traduire("À payer"),
         "Factures d'achat d'abonnements échues ou proches de leur échéance.",
         a_payer,
         factures(DELAI),
         [](const Row& f) { return f.entier("jours") < 0 ? ui::C::DANGER_TEXT : wxColour(); },
         {REGLER}},
        {a_traduire("Contrats à échéance"),
         "Abonnements qui approchent de leur terme. Un contrat à reconduction tacite se dénonce avant sa date limite : passé ce "
         "jour, il "
         "est reconduit.",
         fins_proches,
         {{"Abonnement", "libelle", 240, CONTRAT},
          {"Tiers", "tiers_nom", 190},
          {"Nature", "sens", 80},
          {"Fin du contrat", "fin", 110, JOUR},
          {"À dénoncer avant le", "limite_resiliation", 140, JOUR},
          {"Suite", "jours", 210, SUITE},
          {"Suivi", "deja_note", 80, NOTE}},
         [](const Row& a) { return a.vrai("preavis_depasse") ? ui::C::DANGER_TEXT : wxColour(); },
         {{"Écrire au client...",
           [](D& d) {
               const Row* a = d.choisie();
               if (!a) return;
               // Rows of this page are contracts, so their own "id" is the subscription, where
               // invoice rows carry "abonnement_id".
               const auto id = a->entier("id");
               d.envoyer(tr("Fin de contrat — {numero}", {{"numero", (*a)["numero"]}}), FIN_CONTRAT,
                         [&] { return message_fin(d.db_, id); });
           }},
          {"Noter comme suivi", [](D& d) { d.noter(FIN_CONTRAT); }},
          {"Ouvrir l'abonnement...", [](D& d) { d.ouvrir(); }}}},
    };
    return pages;
}

SuiviAbonnementsDialog::SuiviAbonnementsDialog(wxWindow* parent, DatabaseWorker& db, Onglet onglet)
    : Dialog(parent, TITRE),
      db_(db) {
    aide_ = "abonnements";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    std::vector<std::string> titres;
    for (const Page& page : Page::toutes()) titres.emplace_back(page.titre);
    onglets_ = new ui::TabBar(corps, titres);
    livre_ = new ui::Simplebook(corps, wxID_ANY);
    // Pages are added in the order of the titles, and construire() appends to listes_ and boutons_
    // as it goes, so that index i means the same page in all of them.
    for (int i = 0; i < static_cast<int>(titres.size()); ++i) livre_->AddPage(construire(i), wxString());
    onglets_->on_change([this](int i) { montrer(i); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(onglets_, 0, wxEXPAND);
    pile->Add(livre_, 1, wxEXPAND);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, TITRE), corps,
             {new ui::Button(this, "Actualiser", [this] { charger(); }), new ui::Button(this, "Fermer", {.id = wxID_CANCEL})});
    ecran::dimensionner(this, FromDIP(wxSize(1120, 640)), {760, 440});
    // Needs the lists and buttons of all the pages to exist, hence after the loop that builds
    // them; the requested tab is then put in front.
    charger();
    onglets_->set_active(onglet);
    montrer(onglet);
}

wxWindow* SuiviAbonnementsDialog::construire(int i) {
    const Page& def = Page::toutes()[static_cast<std::size_t>(i)];
    auto* page = new ui::Panel(livre_);
    auto* note = new ui::StaticText(page, def.explication, ui::font(9), ui::C::TEXT2);
    note->Wrap(FromDIP(900));
    auto* barre = new PageToolBar(page);
    // This reference stays good while the page is built, as boutons_ grows again only at the next
    // page. The button callbacks copy their action and do not keep it.
    auto& boutons = boutons_.emplace_back();
    for (const Page::Bouton& b : def.boutons)
        boutons.push_back(barre->add_button(
            b.libelle, [this, action = b.action] { action(*this); },
            boutons.empty() ? ui::Habit::PRIMAIRE : ui::Habit::SECONDAIRE, ""));
    barre->done();
    auto* liste = new VirtualListCtrl(page, {.colonnes = def.colonnes, .couleur = def.couleur, .modele = &ABONNEMENTS});
    liste->set_texte_vide(tr("Rien ne vous attend ici."));
    // Activating a row runs one of the page's own buttons: the first one, except for contracts,
    // where index 2 is "Ouvrir l'abonnement...". Reordering the buttons in the table changes what
    // this does.
    liste->on_activate([this, action = def.boutons[i == FINS ? 2 : 0].action] { action(*this); });
    listes_.push_back(liste);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(liste, 1, wxEXPAND);
    page->SetSizer(pile);
    return page;
}

// The indices come from the tab bar or from Onglet. The keyboard goes to the list, so that the
// arrows work at once.
void SuiviAbonnementsDialog::montrer(int i) {
    livre_->ChangeSelection(static_cast<std::size_t>(i));
    listes_[static_cast<std::size_t>(i)]->prendre_clavier();
}

void SuiviAbonnementsDialog::charger() {
    for (std::size_t i = 0; i < listes_.size(); ++i) {
        const Page& page = Page::toutes()[i];
        std::vector<Row> lignes;
        // Each page has its own try block, so one refused query does not keep the others from
        // loading. The refused page then shows a count of 0 and disabled buttons.
        try {
            lignes = page.lire(db_, Date::aujourdhui());
        } catch (const ErreurMetier&) {  // what he may not see leaves its list empty
        }
        // The number of rows is read here, before the list takes them over by move below.
        onglets_->set_libelle(static_cast<int>(i), tr("{titre} ({n})", {{"titre", tr(page.titre)}, {"n", lignes.size()}}));
        for (ui::Button* bouton : boutons_[i]) bouton->Enable(!lignes.empty());
        listes_[i]->set_data(std::move(lignes));
    }
    listes_[static_cast<std::size_t>(livre_->GetSelection())]->prendre_clavier();
}

// The row belongs to the list in view. Callers take what they need from it before charger() gives
// the list new rows.
const Row* SuiviAbonnementsDialog::choisie() {
    const Row* ligne = listes_[static_cast<std::size_t>(livre_->GetSelection())]->get_selected();
    if (!ligne) ui::messageBox("Sélectionnez d'abord une ligne dans la liste.", TITRE, wxOK | wxICON_INFORMATION, this);
    return ligne;
}

// Acts -----------------------------------------------------------------------------------------------------------------

/// What was sent is noted of every invoice that it was about.
void SuiviAbonnementsDialog::envoyer(const std::string& titre, const char* nature,
                                     const std::function<envoi_service::Message()>& ecrire) {
    const Row* ligne = choisie();
    // Tells the two kinds of rows apart by their columns: an invoice names its subscription in
    // "abonnement_id", a contract is the subscription itself.
    const auto abonnement = ligne->entier(ligne->contient("abonnement_id") ? "abonnement_id" : "id");
    try {
        const envoi_service::Message message = ecrire();
        EnvoiDialog dialogue(this, db_, message, titre);
        // Leaving the dialog without sending notes nothing, and the lists need no reload.
        if (dialogue.ShowModal() != wxID_OK) return;
        Note note{.abonnement = abonnement,
                  .nature = nature,
                  .canal = dialogue.canal_choisi() == CanalEnvoi::COURRIEL ? "COURRIEL" : "WHATSAPP",
                  .destinataire = dialogue.destinataire()};
        // The same note is saved once for each invoice, with only its document number changed: a
        // message about three invoices leaves three notes.
        for (const Row& facture : message.factures) {
            note.document = facture.texte("numero");
            abonnements_suivi::noter(db_, note);
        }
        // A message that lists no invoice still leaves one trace, attached to the subscription
        // with an empty document.
        if (message.factures.empty()) abonnements_suivi::noter(db_, note);
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
        return;
    }
    charger();
}

// Records an act done outside the program, hence the channel "AUTRE". It sends nothing, and the
// invoice number is filled in only when the row is an invoice.
void SuiviAbonnementsDialog::noter(const char* nature) {
    const Row* ligne = choisie();
    if (!ligne) return;
    const bool facture = ligne->contient("abonnement_id");
    try {
        abonnements_suivi::noter(db_, {.abonnement = ligne->entier(facture ? "abonnement_id" : "id"),
                                       .nature = nature,
                                       .document = facture ? ligne->texte("numero") : "",
                                       .canal = "AUTRE"});
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    }
    // Reloads after a refusal too, so that the list shows the present state of the base.
    charger();
}

void SuiviAbonnementsDialog::regler() {
    const Row* facture = choisie();
    if (!facture) return;
    regler_facture(this, db_, facture->texte("numero"));
    charger();
}

void SuiviAbonnementsDialog::suspendre() {
    const Row* facture = choisie();
    // "No" is the default answer, so pressing Enter by reflex suspends nothing.
    if (!facture ||
        ui::messageBox(
            tr("Suspendre l'abonnement {numero} de {client} ?\n\nPlus rien ne lui sera facturé jusqu'à sa reprise. Les "
               "factures déjà émises restent dues.",
               {{"numero", (*facture)["abonnement_numero"]}, {"client", (*facture)["tiers_nom"]}}),
            TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    try {
        abonnements_service::suspendre(db_, facture->entier("abonnement_id"));
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    }
    charger();
}

void SuiviAbonnementsDialog::ouvrir() {
    const Row* abonnement = choisie();
    if (!abonnement) return;
    AbonnementDialog(this, db_, (*abonnement)["id"]).montrer();
    charger();
}
