/*
 * Prints the papers of the till or shows them as PDF, along two paths. Tickets and drawer openings
 * go through envoyer() to a single queue with its own thread, so the caller returns at once;
 * failures come back to the interface thread through CallAfter and wait in en_panne for another
 * try. Reports and journals are sent directly while a waiting box is shown, and their errors reach
 * the caller. On both paths the document is first composed into a roll, which is either turned
 * into printer bytes or written to a temporary PDF for the preview.
 */
#include "ui/caisse/impression_caisse.h"

#include "base/fichiers.h"
#include "impression/imprimante_tickets.h"
#include "impression/modele_document_pdf.h"
#include "impression/rouleau_pdf.h"
#include "impression/rouleaux_caisse.h"
#include "impression/societe_imprimee.h"
#include "services/droits/rbac.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/caisse/ticket_thermique.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/patienter.h"
#include "ui/outils/toast.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/app.h>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>

static const Journal LOG("ui.caisse.impression_caisse");

namespace impression_caisse {

namespace {

/// Sends one job after the other, in the order of the sales. What is left when the program ends is still sent.
class File {
public:
    // The thread starts with the first job, under the same lock that guards the queue, so two
    // callers cannot start two.
    void confier(std::function<void()> travail) {
        const std::lock_guard garde(verrou_);
        travaux_.push_back(std::move(travail));
        if (!fil_.joinable())
            fil_ = lancer_fil("impression-tickets", [this, &session = rbac()](const std::stop_token& arret) {
                // The session was taken on the thread of the caller who gave the first job; it is
                // set up here for the worker, which runs later jobs under it too.
                const SousSession pour(session);
                travailler(arret);
            });
        arrivee_.notify_one();
    }

private:
    void travailler(const std::stop_token& arret) {
        std::unique_lock garde(verrou_);
        // The wait returns whether a job is there, even after a stop request. The loop therefore
        // ends only when a stop was asked for and the queue is empty.
        while (arrivee_.wait(garde, arret, [this] { return !travaux_.empty(); }) || !travaux_.empty()) {
            const auto travail = std::move(travaux_.front());
            travaux_.pop_front();
            // The lock is released while the job runs, so a slow printer does not hold up
            // confier().
            garde.unlock();
            travail();
            garde.lock();
        }
    }

    std::mutex verrou_;
    std::condition_variable_any arrivee_;
    std::deque<std::function<void()>> travaux_;
    // Declared last so that it is destroyed first: its destructor asks for the stop and joins
    // while the lock and the queue still exist.
    std::jthread fil_;
};

void envoyer(const char* echec, const std::function<void()>& envoi);

/// What failed last of each kind, until the printer answers again. On the interface thread.
std::map<const char*, std::function<void()>> en_panne;

// An empty action takes the button away; otherwise the button resends what is kept.
void montrer_panne() {
    if (auto* caisse = point_de_vente::fenetre())
        caisse->montrer_panne(en_panne.empty() ? ui::Action() : [] {
            // The map is emptied before anything is resent, as a job that fails again comes back
            // through annoncer(). The button goes meanwhile.
            for (const auto& [echec, envoi] : std::exchange(en_panne, {})) envoyer(echec, envoi);
            montrer_panne();
        });
}

/// Said once while the printer is off: notices after each sale would cover what is to be sold. The till keeps a button for it.
void annoncer(const char* echec, const std::string& raison, const std::function<void()>& envoi) {
    // Read before the new failure is stored, which would make it true every time. Without a till
    // window there is no button to rely on, so each failure is announced.
    const bool deja = !en_panne.empty() && point_de_vente::fenetre();
    en_panne[echec] = envoi;
    montrer_panne();
    if (!deja)
        ui::show_toast(point_de_vente::fenetre(), tr(echec) + "\n" + raison,
                       {.etat = vn_theme::Etat::DANGER, .duree_ms = 8000, .action = a_traduire("Réessayer"), .sur_action = [=] {
                            envoyer(echec, envoi);
                        }});
}

/// `echec` introduces the reason, in French.
void envoyer(const char* echec, const std::function<void()>& envoi) {
    // One queue serves all callers, which keeps a drawer and a ticket in the order they were
    // given.
    static File file;
    file.confier([=] {
        try {
            envoi();
            // Jobs left at the end of the program may run when the application object is gone;
            // there is then no interface to tell.
            if (wxTheApp)
                wxTheApp->CallAfter([] {
                    // One success clears the failures of every kind, and the button is redrawn
                    // only if there were some.
                    if (!std::exchange(en_panne, {}).empty()) montrer_panne();
                });
        } catch (const std::exception& e) {
            LOG.avertir("%s %s", {echec, e.what()});
            // The reason is copied because the exception no longer exists when the interface
            // thread gets to it.
            if (wxTheApp) wxTheApp->CallAfter([=, raison = std::string(e.what())] { annoncer(echec, raison, envoi); });
        }
    });
}

/// Sends a roll, which is composed at once, from any thread.
std::function<void()> vers_l_imprimante(const Rouleau& rouleau, const imprimante_tickets::Reglages& reglages,
                                        const std::string& titre) {
    // The closure owns the bytes and the settings, so a retry sends the same ticket to the same
    // printer even if the station has been set up differently since.
    return [=, octets = ticket_thermique::composer(rouleau, reglages.papier)] {
        imprimante_tickets::envoyer(octets, reglages, titre);
    };
}

/// With a ticket printer of the till's own, a roll is printed there from its preview too: the system may not know it.
void apercu(wxWindow* parent, const std::string& titre, const std::string& nom, const Rouleau* rouleau,
            const std::function<void(const std::filesystem::path&)>& ecrire) {
    // The folder lasts as long as this call, so the PDF is there while apercu_pdf runs.
    const fichiers::DossierTemporaire dossier("vnl_caisse_");
    const auto pdf = dossier / (fichiers::en_nom(nom) + ".pdf");
    ecrire(pdf);
    const auto reglages = imprimante_tickets::lire();
    // Stays empty without direct printing or without a roll, and the preview then gets no printing
    // action from here.
    std::function<void()> imprimer;
    if (reglages.direct && rouleau)
        imprimer = [=, copie = *rouleau] {
            envoyer(a_traduire("Le ticket n'a pas pu être imprimé :"), vers_l_imprimante(copie, reglages, titre));
        };
    apercu_pdf(parent, pdf, titre, imprimer);
}

void apercu(wxWindow* parent, DatabaseWorker& db, const Ticket& ticket) {
    const Row societe = lire_societe(db);
    const Rouleau rouleau = rouleaux_caisse::composer(ticket, societe);
    const std::string titre = rouleaux_caisse::titre(ticket);
    const auto modele = modeles_documents::reglage("TICKET");
    // With a template the roll is withheld: printing it would give another layout than the one on
    // screen.
    apercu(parent, titre, "ticket_" + ticket.numero(), modele ? nullptr : &rouleau, [&](const auto& pdf) {
        if (modele)
            modele_document_pdf::generer_ticket(pdf, societe, *modele, rouleau);
        else
            rouleau_pdf::ecrire(pdf, rouleau, titre);
    });
}

/// Reports and journals never have a template.
template <typename Document>
void apercu_controle(wxWindow* parent, DatabaseWorker& db, const Document& document, const std::string& nom) {
    const std::string titre = rouleaux_caisse::titre(document);
    const Rouleau rouleau = rouleaux_caisse::composer(document, lire_societe(db));
    apercu(parent, titre, nom, &rouleau, [&](const auto& pdf) { rouleau_pdf::ecrire(pdf, rouleau, titre); });
}

// Without direct printing this falls back to the preview. Otherwise the roll is sent outside the
// queue, so a failure is not kept in en_panne and offers no retry.
template <typename Document>
void imprimer_controle(wxWindow* parent, DatabaseWorker& db, const Document& document, const std::string& nom) {
    const auto reglages = imprimante_tickets::lire();
    if (!reglages.direct) {
        apercu_controle(parent, db, document, nom);
        return;
    }
    const std::string titre = rouleaux_caisse::titre(document);
    const auto envoi = vers_l_imprimante(rouleaux_caisse::composer(document, lire_societe(db)), reglages, titre);
    ui::patienter(parent, titre, [&](const ui::Avancement&) { envoi(); });
}

std::string nom_fichier(const rapport_caisse::Rapport& r) {
    // The letter is made a string first, since adding a literal to a char would be pointer
    // arithmetic. A Z report gives "Z_caisse_" followed by its number.
    return std::string(1, r.est_z() ? 'Z' : 'X') + "_caisse_" + r.numero;
}
std::string nom_fichier(const journal_pos::Journal& j) {
    return "journal_pos_" + j.debut + "_" + j.fin;
}

}  // namespace

void ouvrir_tiroir_pour(const Ticket& ticket) {
    const auto reglages = imprimante_tickets::lire();
    // One cash payment among several is enough to open the drawer.
    if (reglages.direct && reglages.tiroir && std::ranges::any_of(ticket.paiements, &Ticket::Paiement::est_especes))
        envoyer(a_traduire("Le tiroir-caisse n'a pas pu être ouvert :"), [=] { imprimante_tickets::ouvrir_tiroir(reglages); });
}

void imprimer_ticket(wxWindow* fenetre, DatabaseWorker& db, const Ticket& ticket) {
    const auto reglages = imprimante_tickets::lire();
    if (!reglages.direct || modeles_documents::reglage("TICKET")) {
        apercu(fenetre, db, ticket);
        return;
    }
    // The database is read and the roll composed here, on the calling thread; the queue only
    // receives finished bytes.
    envoyer(a_traduire("Le ticket n'a pas pu être imprimé :"),
            vers_l_imprimante(rouleaux_caisse::composer(ticket, lire_societe(db)), reglages, rouleaux_caisse::titre(ticket)));
}

void imprimer_rapport(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id) {
    // Read once, so the paper and its file name come from the same report.
    const auto rapport = rapport_caisse::rapport(db, session_id);
    imprimer_controle(parent, db, rapport, nom_fichier(rapport));
}

void imprimer_journal(wxWindow* parent, DatabaseWorker& db, const journal_pos::Periode& periode) {
    const auto journal = journal_pos::lire(db, periode);
    imprimer_controle(parent, db, journal, nom_fichier(journal));
}

void apercu_ticket(wxWindow* parent, DatabaseWorker& db, std::int64_t ticket_id) {
    apercu(parent, db, tickets_service::lire(db, ticket_id));
}

void apercu_rapport(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id) {
    const auto rapport = rapport_caisse::rapport(db, session_id);
    apercu_controle(parent, db, rapport, nom_fichier(rapport));
}

}  // namespace impression_caisse
