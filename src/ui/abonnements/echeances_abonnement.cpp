/*
 * Runs two pages of the sheet of a contract: the periods with their invoices, and the reminders
 * noted for it. On the first, montrer receives the contract, reads its periods, sums them up in
 * one line and fills the list; suivre then enables the buttons according to the selected row, the
 * rights and what remains to be billed. Billing, paying, opening and releasing end by calling
 * `change_`, which tells the owner that the contract may have to be read again. The second page
 * has no commands and merely shows the history.
 */
#include "ui/abonnements/echeances_abonnement.h"

#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_service.h"
#include "services/abonnements/abonnements_suivi.h"
#include "services/droits/rbac.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/abonnements/facturation_abonnements_dialog.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_dialog.h"
#include "ui/outils/page_toolbar.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/regler_facture_dialog.h"
#include "utils/langues.h"

using namespace affichage_abonnements;

namespace {

constexpr const char* TITRE = a_traduire("Abonnement");

// A period can still be marked FACTUREE after its invoice has disappeared. The cells, the colours
// and the buttons all go through this test, so such a period is never treated as having an
// invoice.
bool a_sa_facture(const Row& periode) {
    return periode.texte("statut") == "FACTUREE" && !periode.vrai("facture_absente");
}

/// What only an invoice that still exists has.
template <const Cellule& CELLULE>
std::string de_la_facture(const Row& periode, std::string_view colonne) {
    // The cell is a template argument, so each instance is a plain function without captures,
    // which can be used directly in a Cellule. Without an invoice the text is empty rather than
    // "—" or an amount of 0.
    return a_sa_facture(periode) ? CELLULE.texte(periode, colonne) : "";
}

const Cellule ETAT = {[](const Row& p, std::string_view) -> std::string {
    // The order matters: a skipped period and a vanished invoice have no document state to show,
    // and a delay hides that state, so a late invoice reads "En retard" whatever its status.
    if (p.texte("statut") == "IGNOREE") return tr("Non facturée");
    if (p.vrai("facture_absente")) return tr("Facture supprimée");
    if (p.vrai("en_retard")) return tr("En retard");
    return cellule::statut_piece.texte(p, "statut_document");
}};
// Without an invoice number, the column gives the reason noted for the period instead.
const Cellule FACTURE = {
    [](const Row& p, std::string_view) { return p.texte(p.est_vide("document_numero") ? "motif" : "document_numero"); }};
const Cellule ECHEANCE = {de_la_facture<JOUR>}, SOMME = {de_la_facture<MONTANT>, Alignement::DROITE};

const Cellule NATURE_RAPPEL = {[](const Row& r, std::string_view) -> std::string {
    const std::string nature = r.texte("nature");
    // An unknown nature falls through to its raw code.
    return nature == abonnements_suivi::RAPPEL        ? tr("Rappel d'échéance")
           : nature == abonnements_suivi::RELANCE     ? tr("Relance d'impayé")
           : nature == abonnements_suivi::FIN_CONTRAT ? tr("Fin de contrat")
                                                      : nature;
}};
const Cellule CANAL = {[](const Row& r, std::string_view) -> std::string {
    const std::string canal = r.texte("canal");
    return canal == "COURRIEL" ? tr("E-mail") : canal == "WHATSAPP" ? "WhatsApp" : canal == "AUTRE" ? tr("Autre") : canal;
}};

}  // namespace

// `enregistree` is asked before billing, and false cancels it. `change` is called after an act,
// whether or not it changed anything.
EcheancesAbonnement::EcheancesAbonnement(wxWindow* parent, DatabaseWorker& db, std::function<bool()> enregistree,
                                         ui::Action change)
    : Panel(parent),
      db_(db),
      enregistree_(std::move(enregistree)),
      change_(std::move(change)) {
    resume_ = new ui::StaticText(this, "", ui::bold(10));
    auto* barre = new PageToolBar(this);
    const auto bouton = [&](const char* libelle, ui::Action action, ui::Habit habit = ui::Habit::SECONDAIRE) {
        return barre->add_button(libelle, std::move(action), habit, "");
    };
    facturer_ = bouton("Facturer les échéances dues...", [this] { facturer(); }, ui::Habit::PRIMAIRE);
    regler_ = bouton("Régler...", [this] {
        // The invoice is looked up again at the click rather than trusting the state of the
        // button, and `change_` is called even if the payment was given up.
        if (const Row* f = facture()) regler_facture(this, db_, f->texte("document_numero")), change_();
    });
    ouvrir_ = bouton("Ouvrir la facture", [this] { ouvrir(); });
    envoyer_ = bouton("Envoyer...", [this] {
        // Sending does not call `change_`, unlike the other commands.
        if (const Row* f = facture()) envoyer_document(this, db_, f->texte("document_numero"));
    });
    liberer_ = bouton("Libérer la période", [this] { liberer(); });
    barre->done();
    liste_ = new VirtualListCtrl(
        this, {.colonnes = {{"Période", "periode_debut", 175, cellule::periode},
                            {"État", "statut", 120, ETAT},
                            {"Facture", "document_numero", 125, FACTURE},
                            {"Échéance", "echeance", 90, ECHEANCE},
                            {"TTC", "total_ttc", 95, SOMME},
                            {"Réglé", "montant_regle", 95, SOMME},
                            {"Reste dû", "montant_restant", 95, SOMME}},
               .couleur = [](const Row& p) {
                   return p.vrai("en_retard") ? ui::C::DANGER_TEXT : a_sa_facture(p) ? wxColour() : ui::C::TEXT2;
               }});
    liste_->set_texte_vide(tr("Aucune période facturée."));
    liste_->on_activate([this] { ouvrir(); });
    // Deselection is followed too, otherwise the buttons would stay enabled for a row that is no
    // longer selected. Skip lets the list go on handling the event.
    for (const auto& type : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        liste_->Bind(type, [this](wxListEvent& e) { suivre(), e.Skip(); });

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(resume_, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(liste_, 1, wxEXPAND);
    remplir_page(this, pile);
    liste_->SetMinSize(FromDIP(wxSize(-1, 160)));
}

// Has to be called again after each change of the contract: the page keeps a copy of the row.
// `modifiable` governs the release of a period and nothing else here.
void EcheancesAbonnement::montrer(const Row& abonnement, bool modifiable) {
    abonnement_ = abonnement;
    modifiable_ = modifiable;
    // Reset first, so that an unsaved contract or a failed reading leaves the billing button
    // disabled.
    a_facturer_ = 0;
    std::string resume = tr("Enregistrez l'abonnement pour facturer ses échéances.");
    std::vector<Row> periodes;
    // An id of 0 is a contract not yet saved: the invitation to save stays and the list is empty.
    if (const auto id = abonnement.entier("id")) {
        try {
            periodes = abonnements_service::echeances(db_, id);
            // Works from the periods just read, so the summary and the list agree. If it fails,
            // the periods already read are still displayed.
            const auto s = abonnements_service::synthese(db_, id, periodes);
            resume = tr("{n} facture(s) — facturé {facture} — réglé {regle} — reste dû {restant}",
                        {{"n", s.nb_factures},
                         {"facture", montant(s.facture_ttc)},
                         {"regle", montant(s.regle_ttc)},
                         {"restant", montant(s.restant_ttc)}});
            if (s.retard_ttc != 0) resume += " " + tr("dont {retard} en retard", {{"retard", montant(s.retard_ttc)}});
            // What is already due hides the date of the next invoice: with 2 periods to bill, the
            // line ends on that number and gives no date.
            if (s.a_facturer)
                resume += " — " + tr("{n} échéance(s) à facturer", {{"n", s.a_facturer}});
            else if (s.prochaine)
                resume += " — " + tr("prochaine facture le {date}", {{"date", fmt_date(s.prochaine->texte())}});
            a_facturer_ = s.a_facturer;
        } catch (const ErreurMetier& e) {
            // The error takes the place of the summary, without a message box, as this runs each
            // time the page is shown.
            resume = e.what();
        }
    }
    resume_->SetLabelText(resume);
    liste_->set_data(std::move(periodes));
    // Comes after set_data, because the buttons depend on the selection in the new rows.
    suivre();
    Layout();
}

// The selected period if it has an invoice, otherwise null. The pointer refers to the data of the
// list and must not be kept beyond the next montrer.
const Row* EcheancesAbonnement::facture() const {
    const Row* periode = liste_->get_selected();
    return periode && a_sa_facture(*periode) ? periode : nullptr;
}

void EcheancesAbonnement::suivre() {
    const Row *periode = liste_->get_selected(), *f = facture();
    facturer_->Enable(a_facturer_ > 0 && rbac().can("entetes_documents", "CREATE"));
    regler_->Enable(f && f->vrai("est_due") && rbac().can("reglements", "CREATE"));
    ouvrir_->Enable(f && rbac().can("entetes_documents", "VIEW"));
    envoyer_->Enable(f != nullptr);
    // Releasing is the reverse of the other commands: it needs a period without an existing
    // invoice, that is one skipped or whose invoice was deleted.
    liberer_->Enable(periode && !f && modifiable_);
}

void EcheancesAbonnement::facturer() {
    if (!enregistree_()) return;
    // The id is read after `enregistree_`, since saving may have led to a new call of montrer.
    FacturationAbonnementsDialog(this, db_, abonnement_.entier("id")).ShowModal();
    change_();
}

void EcheancesAbonnement::ouvrir() {
    const Row* f = facture();
    // The right is tested again because activating a row of the list comes here without passing
    // through the button.
    if (!f || !rbac().can("entetes_documents", "VIEW")) return;
    // The kind of document comes from the contract, not from the period: anything other than ACHAT
    // opens as a sales invoice.
    ouvrir_piece(this, db_, abonnement_.texte("sens") == "ACHAT" ? "FACTURE_ACHAT" : "FACTURE_VENTE",
                 f->texte("document_numero"));
    change_();
}

void EcheancesAbonnement::liberer() {
    const Row* periode = liste_->get_selected();
    // "No" is the default answer, so a stray Enter does not release the period.
    if (!periode || ui::messageBox(tr("Rendre la période {periode} de nouveau facturable ?",
                                      {{"periode", cellule::periode.texte(*periode, "")}}),
                                   TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    try {
        abonnements_facturation::liberer(db_, periode->entier("id"));
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    }
    // Called after a refusal too, so that the page can show the real state of the period.
    change_();
}

RappelsAbonnement::RappelsAbonnement(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db) {
    auto* note =
        new ui::StaticText(this, "Rappels d'échéance, relances d'impayés et suivis de fin de contrat notés pour cet abonnement.",
                           ui::font(9), ui::C::TEXT2);
    liste_ = new VirtualListCtrl(this, {{{"Date", "date_rappel", 130, cellule::instant},
                                         {"Nature", "nature", 150, NATURE_RAPPEL},
                                         {"Facture", "document_numero", 125},
                                         {"Canal", "canal", 90, CANAL},
                                         {"Destinataire", "destinataire", 190},
                                         {"Par", "auteur_login", 100}}});
    liste_->set_texte_vide(tr("Aucun rappel."));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    pile->Add(liste_, 1, wxEXPAND);
    remplir_page(this, pile);
    liste_->SetMinSize(FromDIP(wxSize(-1, 160)));
}

void RappelsAbonnement::montrer(const Row& abonnement) {
    const auto id = abonnement.entier("id");
    // A contract not yet saved has no id: the list is emptied without querying the history.
    liste_->set_data(id ? abonnements_suivi::historique(db_, id) : std::vector<Row>());
}
