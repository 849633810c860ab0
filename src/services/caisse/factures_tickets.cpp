/*
 * Turns tickets into paid invoices in two halves. The first checks the tickets, groups them by
 * client and day, and reserves a number for each invoice and each payment, outside any
 * transaction. The second, ecrire, holds the tickets, checks them again and writes header, lines
 * and payments in one block. The Preparee carries the numbers from one to the other. On demand,
 * facturer chains both halves; for a closing session, preparer_session does the first, and
 * completer brings its result up to date before the writing.
 */
#include "services/caisse/factures_tickets.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/reglages_pos.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/fin_document.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/droits/acte.h"
#include "services/reglements/reglements_service.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace factures_tickets {

namespace {

// Gives nothing for an unknown code; each caller decides whether that is a refusal.
std::optional<Row> client(DatabaseWorker& db, std::string_view code) {
    return db.fetch_one("SELECT id, code, raison_sociale, adresse_ligne1, numero_contribuable FROM clients WHERE code = ?",
                        {code});
}

// Called twice in the life of an invoice: before numbers are reserved, to refuse early, and in
// tenir once the ticket is held, since it may have been cancelled or invoiced in between.
void exiger_a_facturer(const Row& ticket) {
    if (ticket.texte("statut") != "VALIDE")
        throw ErreurMetier::conflit(tr("Le ticket {numero} est annulé.", {{"numero", ticket["numero"]}}));
    if (!ticket.est_vide("facture_numero"))
        throw ErreurMetier::conflit(tr("Le ticket {numero} est déjà facturé ({facture}).",
                                       {{"numero", ticket["numero"]}, {"facture", ticket["facture_numero"]}}));
}

Row lire(DatabaseWorker& db, std::int64_t ticket_id) {
    if (auto ticket = db.table("tickets_pos").where("id", "=", ticket_id).first()) return std::move(*ticket);
    throw ErreurMetier::introuvable(tr("Ticket introuvable."));
}

/// The rows of these tickets, held in the same order by everybody.
std::vector<Row> tenir(DatabaseWorker& db, std::vector<std::int64_t> ids) {
    // The ids are taken by value, so sorting them leaves the caller's list alone. With one common
    // order, two writers that share tickets cannot each wait for a ticket the other holds.
    std::ranges::sort(ids);
    std::vector<Row> tickets;
    for (const std::int64_t id : ids) {
        // Hold first, read next: the row that is checked and returned is then the one that will be
        // marked, not an earlier state of it.
        db.tenir("tickets_pos", "statut", "id = ?", {id});
        tickets.push_back(lire(db, id));
        exiger_a_facturer(tickets.back());
    }
    return tickets;
}

/// What was paid on these tickets, mode by mode.
std::vector<Part> paye(DatabaseWorker& db, const std::vector<std::int64_t>& tickets) {
    // Several payments in one mode become one part, and parts come out in the order of their mode
    // codes. References are not carried over. Rounding comes after the sum, to clear what adding
    // doubles leaves behind.
    std::map<std::string, double> modes;
    for (const std::int64_t id : tickets)
        for (const Row& p :
             db.fetch_all("SELECT mode_paiement_code, montant FROM paiements_tickets_pos WHERE ticket_id = ?", {id}))
            modes[p.texte("mode_paiement_code")] += p.reel("montant");
    std::vector<Part> parts;
    for (const auto& [mode, montant] : modes) parts.push_back({mode, arrondi(montant, 2)});
    return parts;
}

// Writing ------------------------------------------------------------------------------------------------------------------

/// A column that all rows share, else null.
Value commun(const std::vector<Row>& rows, const char* colonne) {
    // `rows` must not be empty. Two tickets from depots D1 and D1 give D1; D1 and D2 give null, as
    // does an empty first value.
    const auto autre = [&](const Row& row) { return row[colonne] != rows.front()[colonne]; };
    return rows.front().est_vide(colonne) || std::ranges::any_of(rows, autre) ? Value() : rows.front()[colonne];
}

/// A sale belongs to the day of its ticket, and its invoice too. A closed year takes none any more: it is of today.
std::string jour_des(DatabaseWorker& db, const std::vector<Row>& tickets) {
    std::string jour;
    // The first ten characters are the day, compared as text, so the latest day wins. The closed
    // year is tested on that day alone.
    for (const Row& ticket : tickets) jour = std::max(jour, ticket.texte("date_ticket").substr(0, 10));
    return compta_model::exercice_clos(db, jour).empty() ? jour : db.maintenant_serveur().substr(0, 10);
}

/// A draft until its lines and payments are there: what is paid is owed at no moment. Its goods left with the tickets.
Row entete(const Preparee& f, const std::vector<Row>& tickets, const std::string& jour) {
    // Due on its own day, since it is already paid. The payment mode is that of the first part,
    // even when there are several, and a single ticket is named as the origin, where several leave
    // it empty.
    return {{"statut", "BROUILLON"},
            {"date_document", jour},
            {"date_echeance", jour},
            {"tiers_id", f.client["id"]},
            {"tiers_nom", f.client["raison_sociale"]},
            {"depot_code", commun(tickets, "depot_code")},
            {"mode_paiement_code", f.parts.empty() ? Value() : Value(f.parts.front().mode_code)},
            {"document_origine_numero", tickets.size() == 1 ? tickets.front().texte("numero") : ""},
            {"objet", premiers_caracteres(f.objet, 200)},
            {"impact_stock", 0},
            {"impact_stock_reserve_ou_commande", 0}};
}

/// The same article at the same price, from several tickets.
struct Groupe {
    // The first line met supplies the columns that the whole group shares; the sums beside it
    // cover every line, that one included.
    Row premiere;
    double quantite = 0, ht = 0;
    std::vector<taxes_service::TaxeCalculee> taxes = {};

    void ajouter(const Row& ligne, const std::vector<Row>& ses_taxes) {
        quantite += ligne.reel("quantite");
        // Adds the line totals as the tickets have them rather than multiplying again, so that
        // their roundings are kept.
        ht += ligne.reel("total_ligne_ht");
        for (const Row& taxe : ses_taxes) {
            // Taxes are matched by code, and the rate is that of the first line that has the tax.
            // Base and amount start from zero on insertion, then grow here.
            auto connue = std::ranges::find(taxes, taxe.texte("taxe_code"), &taxes_service::TaxeCalculee::taxe_code);
            if (connue == taxes.end())
                connue = taxes.insert(taxes.end(),
                                      {.taxe_code = taxe.texte("taxe_code"), .taux_applique = taxe.reel("taux_applique")});
            connue->base_calcul += taxe.reel("base_calcul");
            connue->montant_taxe += taxe.reel("montant_taxe");
        }
    }
};

// Finds the lines through `facture_numero`, so the tickets must already be marked with the
// invoice's number; before that it returns nothing.
std::vector<Groupe> grouper(DatabaseWorker& db, const std::string& facture) {
    // All the taxes are read in one query and filed by ticket line, which spares a query for each
    // line below.
    std::unordered_map<std::int64_t, std::vector<Row>> taxes;
    for (Row& taxe : db.fetch_all("SELECT x.* FROM tickets_pos t JOIN lignes_tickets_pos l ON l.ticket_id = t.id"
                                  " JOIN taxes_lignes_tickets_pos x ON x.ligne_ticket_id = l.id WHERE t.facture_numero = ?"
                                  " ORDER BY x.id",
                                  {facture}))
        taxes[taxe.entier("ligne_ticket_id")].push_back(std::move(taxe));

    std::vector<Groupe> groupes;
    std::map<std::vector<std::string>, std::size_t> rangs;
    db.parcourir(
        "SELECT l.*, a.type_article, p.code AS promotion_connue FROM tickets_pos t"
        " JOIN lignes_tickets_pos l ON l.ticket_id = t.id LEFT JOIN articles a ON a.code = l.article_code"
        " LEFT JOIN promotions p ON p.code = l.promotion_code WHERE t.facture_numero = ? ORDER BY t.id, l.numero_ligne",
        {facture}, [&](const Row& ligne) {
            // Lines merge only when all of these agree. The price is compared as text with 6
            // decimals, so noise in a double does not split a group. The size passed on is the
            // index that a new group will get; for a known key it is ignored and the old index
            // stands.
            const auto [rang, nouveau] = rangs.try_emplace(
                {ligne.texte("article_code"), ligne.texte("designation"), nombre_en_texte(ligne.reel("prix_unitaire_ht"), 6),
                 ligne.texte("taux_remise"), ligne.texte("tarif_code"), ligne.texte("promotion_code"),
                 ligne.texte("conditionnement_id"), ligne.texte("coefficient_stock")},
                groupes.size());
            if (nouveau) groupes.push_back({.premiere = ligne});
            // A line without tax gets an empty list here.
            groupes[rang->second].ajouter(ligne, taxes[ligne.entier("id")]);
            return true;
        });
    return groupes;
}

/// As they were sold, to the cent.
void poser_lignes(DatabaseWorker& db, DocumentEnCours& facture) {
    for (Groupe& g : grouper(db, facture.numero())) {
        // Rounded once the sums are complete: rounding at each addition could pile up differences.
        for (auto& taxe : g.taxes) {
            taxe.base_calcul = arrondi(taxe.base_calcul, 4);
            taxe.montant_taxe = arrondi(taxe.montant_taxe, 2);
        }
        LigneDocument ligne;
        if (g.premiere.texte("type_article") == "SERVICE") ligne.type_ligne = "SERVICE";
        ligne.article_code = g.premiere.texte("article_code");
        ligne.designation = g.premiere.texte("designation");
        ligne.quantite = arrondi(g.quantite, 6);
        ligne.pu_ht = g.premiere.reel("prix_unitaire_ht");
        ligne.remise_pct = g.premiere.reel("taux_remise");
        ligne.tarif_code = g.premiere.texte("tarif_code");
        // Taken from the joined promotions table, so it is empty when the promotion no longer
        // exists there. Grouping still goes by the code written on the ticket line.
        ligne.promotion_code = g.premiere.texte("promotion_connue");
        ligne.conditionnement_id = g.premiere["conditionnement_id"];
        ligne.coefficient_stock = coefficient_stocke(g.premiere);
        ligne.taxes = std::move(g.taxes);
        // Makes up for the rounding of each ticket. Three tickets with one piece at 0.336 have
        // 0.34 each, 1.02 in all; three pieces on one line come to 1.008, so the gap is 0.01.
        ligne.ecart = arrondi(g.ht - ligne.montant_ht(), 2);
        if (!g.premiere.est_vide("unite_code")) ligne.precisions.mettre("unite_code", g.premiere["unite_code"]);
        facture.poser(std::move(ligne));
    }
}

// Part i takes number i, so there must be at least as many numbers as parts. Numbers in excess
// stay unused.
void ecrire_reglements(DatabaseWorker& db, const Preparee& f, const std::string& jour, bool constat) {
    for (std::size_t i = 0; i < f.parts.size(); ++i) {
        const Part& part = f.parts[i];
        reglements_service::ecrire(db,
                                   {{"numero", f.reglements[i]},
                                    {"type_reglement", "ENCAISSEMENT_CLIENT"},
                                    {"date_reglement", jour},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_id", f.client["id"]},
                                    {"tiers_nom", f.client["raison_sociale"]},
                                    {"mode_paiement_code", part.mode_code},
                                    {"reference_paiement", part.reference},
                                    {"montant", part.montant},
                                    {"montant_applique", part.montant},
                                    {"statut", "AFFECTE"},
                                    {"notes", premiers_caracteres(f.objet, 200)}},
                                   {.deja = true, .constat = constat});
        // The whole amount goes to this one invoice, in line with the status and the applied
        // amount of the payment above.
        db.insert("affectations_reglements", {{"reglement_numero", f.reglements[i]},
                                              {"document_numero", f.numero},
                                              {"montant_affecte", part.montant},
                                              {"date_affectation", jour}});
    }
}

}  // namespace

// An empty code falls back on the client of the counter. A code that matches no client is refused
// like a missing one, whether it was given or comes from the settings.
Row destinataire(DatabaseWorker& db, std::string_view client_code) {
    if (auto connu = client(db, client_code.empty() ? reglages_pos::lire(db).client_comptoir : client_code))
        return std::move(*connu);
    throw ErreurMetier(
        tr("Cette vente n'a pas de client : choisissez-en un, ou définissez le client comptoir du point de vente "
           "(Paramètres ▸ Point de vente)."));
}

// Submits a header that exists in memory only, as it would stand at the end: for a total of 50, 50
// paid and 0 left. Nothing is written and no number is taken.
void exiger(DatabaseWorker& db, std::string_view client_code, double total) {
    const Row client = destinataire(db, client_code);
    fin_document::exiger(db, {.entete = {{"type_document", "FACTURE_VENTE"},
                                         {"sens", nom_sens(Sens::VENTE)},
                                         {"date_document", db.maintenant_serveur().substr(0, 10)},
                                         {"tiers_type", "CLIENT"},
                                         {"tiers_id", client["id"]},
                                         {"total_ttc", total},
                                         {"montant_regle", total},
                                         {"montant_restant", 0}},
                              .final = true});
}

// The client is looked up while the structure is being built, ahead of the first number, so a sale
// without client costs none. Tickets and subject are left empty for the caller to fill in.
Preparee preparer(DatabaseWorker& db, std::string_view client_code, const std::vector<Part>& parts, const std::string& jour) {
    Preparee facture{.client = destinataire(db, client_code), .numero = {}, .parts = parts, .reglements = {}};
    facture.numero = numerotation::suivant(db, "FACTURE_VENTE", jour);
    for (std::size_t i = 0; i < parts.size(); ++i) facture.reglements.push_back(numerotation::suivant(db, "RGL", jour));
    return facture;
}

// The order of steps matters: hold the tickets, save the header, mark the tickets, take their
// lines, save again, write the payments, then finish. `facture` must already have its tickets and
// its subject.
void ecrire(DatabaseWorker& db, const Preparee& facture, const Accord& accord) {
    const DroitQuiSuit de_la_vente("entetes_documents");
    db.bloc_repris([&] {
        const auto tickets = tenir(db, facture.tickets);
        // Worked out from the held rows, not from the day used when the number was reserved;
        // header, payments and allocations all share it.
        const std::string jour = jour_des(db, tickets);
        DocumentEnCours document(db, "FACTURE_VENTE");
        document.convenir_des_prix();
        document.numeroter(facture.numero);
        document.mettre(entete(facture, tickets, jour));
        try {
            document.enregistrer(accord);
        } catch (const RefusDocument& e) {
            throw ErreurMetier(tr("Facture impossible : {erreurs}", {{"erreurs", e.what()}}));
        }
        // Must come before poser_lignes, which finds the lines through this number; the other way
        // round, the invoice would get no lines. It also keeps these tickets from being invoiced
        // again.
        for (const Row& ticket : tickets)
            db.update("tickets_pos", {{"facture_numero", facture.numero}}, "id = ?", {ticket["id"]});
        poser_lignes(db, document);
        document.enregistrer(accord);
        ecrire_reglements(db, facture, jour, accord.constat);
        // What is reported as paid is the total of the tickets, not the sum of the parts. The
        // header is read back from the database, since the lines were saved after it was first
        // built.
        double paye = 0;
        for (const Row& ticket : tickets) paye += ticket.reel("total_ttc");
        fin_document::suivre(db, regles_documents::lire_entete(db, facture.numero), {{"montant_regle", arrondi(paye, 2)}},
                             accord);
        fin_document::finir(db, facture.numero, accord);
    });
}

namespace {

/// What one invoice takes up: the tickets of a client and a day.
struct DuClient {
    std::string code;  // empty for the sales without client
    std::string jour;
    std::vector<std::int64_t> tickets = {};
};
// Groups stand in the order in which their first ticket is met, and tickets keep their order
// inside. Tickets 1 for A, 2 for B and 3 for A on one day give A with 1 and 3, then B with 2.
// completer relies on this order.
std::vector<DuClient> par_client_et_jour(const std::vector<Row>& tickets) {
    std::vector<DuClient> clients;
    for (const Row& ticket : tickets) {
        const std::string code = ticket.texte("client_code"), jour = ticket.texte("date_ticket").substr(0, 10);
        auto connu = std::ranges::find_if(clients, [&](const DuClient& du) { return du.code == code && du.jour == jour; });
        if (connu == clients.end()) connu = clients.insert(clients.end(), {code, jour});
        connu->tickets.push_back(ticket.entier("id"));
    }
    return clients;
}

std::vector<Preparee> preparer_tous(DatabaseWorker& db, const std::vector<DuClient>& clients) {
    for (const DuClient& du : clients) destinataire(db, du.code);  // before a number is spent
    std::vector<Preparee> factures;
    for (const DuClient& du : clients) {
        // The list holds a single row with nothing but the day, which is all that jour_des reads.
        // Numbers are thus reserved for that day, or for today when its year is closed.
        factures.push_back(preparer(db, du.code, paye(db, du.tickets), jour_des(db, {{{"date_ticket", du.jour}}})));
        factures.back().tickets = du.tickets;
    }
    return factures;
}

}  // namespace

std::vector<Preparee> preparer(DatabaseWorker& db, const std::vector<std::int64_t>& tickets, std::string_view client_code,
                               const std::string& objet) {
    poste_de_vente::exiger_module(db);
    if (auto motif = modules_optionnels::motif_module_ferme(db, Module::FACTURATION); !motif.empty())
        throw ErreurMetier::module_ferme(motif);
    const Acte acte("entetes_documents", "CREATE", tr("Vous n'avez pas le droit de créer une facture."));
    // Numbers are reserved below, and that has to happen outside any block.
    if (db.in_transaction()) throw ErreurMetier(tr("Une facture ne s'établit pas dans une transaction ouverte."));
    std::set<std::int64_t> ids;
    std::vector<Row> lus;
    // A ticket named twice is read and invoiced once.
    for (const std::int64_t id : tickets)
        if (ids.insert(id).second) lus.push_back(lire(db, id));
    if (ids.empty()) throw ErreurMetier::saisie(tr("Aucun ticket à facturer."));
    // Every ticket is checked before any number is reserved, so one bad ticket stops the whole
    // request at no cost.
    std::ranges::for_each(lus, exiger_a_facturer);
    std::ranges::sort(lus, {}, [](const Row& ticket) { return ticket.texte("date_ticket"); });  // their numbers follow their days
    if (!client_code.empty() && !client(db, client_code))
        throw ErreurMetier::introuvable(tr("Client {code} introuvable.", {{"code", client_code}}));
    // Changes the rows in memory only, not the stored tickets. With client C1 given, a ticket
    // without client joins those of C1 from the same day on one invoice. Without one the code
    // stays empty, and destinataire turns to the client of the counter.
    for (Row& ticket : lus)
        if (ticket.est_vide("client_code")) ticket.mettre("client_code", client_code);

    std::vector<Preparee> factures = preparer_tous(db, par_client_et_jour(lus));
    for (Preparee& facture : factures)
        facture.objet = !objet.empty() ? objet
                        : facture.tickets.size() == 1
                            ? tr("Ticket de caisse {numero}", {{"numero", lire(db, facture.tickets.front())["numero"]}})
                            : tr("Ventes au comptoir ({n} tickets)", {{"n", facture.tickets.size()}});
    return factures;
}

// Numbers are reserved first, then all the invoices are written in one block, so that a refusal on
// one leaves none of them behind.
std::vector<std::string> facturer(DatabaseWorker& db, const std::vector<std::int64_t>& tickets, std::string_view client_code,
                                  const std::string& objet, std::vector<std::string>* constat) {
    // preparer has an Acte too, but it ends when that returns; this one lasts through the writing.
    const Acte acte("entetes_documents", "CREATE", tr("Vous n'avez pas le droit de créer une facture."));
    const std::vector<Preparee> factures = preparer(db, tickets, client_code, objet);
    std::vector<std::string> oublie;
    // The list is emptied inside the block, so that a block run again does not report the same
    // remarks twice. It therefore also loses what the caller had put there.
    db.bloc_repris([&] {
        (constat ? *constat : oublie).clear();
        for (const Preparee& facture : factures) ecrire(db, facture, {.constat = constat ? constat : &oublie});
    });
    std::vector<std::string> numeros;
    // Logged after the block, so that no invoice is announced that was not written.
    for (const Preparee& facture : factures) {
        action("Facture %s établie pour %d ticket(s) de caisse", {facture.numero, facture.tickets.size()});
        numeros.push_back(facture.numero);
    }
    return numeros;
}

// A session that closes ----------------------------------------------------------------------------------------------------

namespace {

// Used both to prepare and to complete, so that the two compare like with like. Ordering by id
// keeps the groups in the same order from one call to the next.
std::vector<DuClient> a_facturer(DatabaseWorker& db, std::int64_t session_id) {
    if (!modules_optionnels::module_ouvert(db, Module::POS) || reglages_pos::mode_facturation(db) != reglages_pos::RECAP)
        return {};
    return par_client_et_jour(
        db.fetch_all("SELECT id, client_code, date_ticket FROM tickets_pos WHERE session_caisse_id = ?"
                     " AND statut = 'VALIDE' AND facture_numero IS NULL ORDER BY id",
                     {session_id}));
}

}  // namespace

std::vector<Preparee> preparer_session(DatabaseWorker& db, std::int64_t session_id) {
    const auto clients = a_facturer(db, session_id);
    if (clients.empty()) return {};
    const std::string objet = tr("Ventes au comptoir — session {numero}",
                                 {{"numero", db.fetch_scalar("SELECT numero FROM sessions_caisse WHERE id = ?", {session_id})}});
    // No right to create invoices is asked for here, unlike on demand.
    std::vector<Preparee> factures = preparer_tous(db, clients);
    for (Preparee& facture : factures) facture.objet = objet;
    return factures;
}

bool completer(DatabaseWorker& db, std::int64_t session_id, std::vector<Preparee>& factures) {
    const auto clients = a_facturer(db, session_id);
    // A ticket has one client and one day: the first tells whose invoice it is.
    const auto premier = [](const auto& de) { return de.tickets.front(); };
    // Compares the number of groups as well as their first tickets. With A holding 1 and 3 and B
    // holding 2, a new ticket 4 for A changes neither; for a third client it adds a group that has
    // no number, hence false.
    if (!std::ranges::equal(clients, factures, {}, premier, premier)) return false;
    for (std::size_t i = 0; i < clients.size(); ++i) {
        // The same tickets keep the parts already worked out.
        if (clients[i].tickets == factures[i].tickets) continue;
        auto parts = paye(db, clients[i].tickets);
        // With one number reserved for cash, a later card sale makes two parts, and the second has
        // no number. Fewer parts than numbers are accepted. Invoices earlier in the list may
        // already have been changed when this returns false.
        if (parts.size() > factures[i].reglements.size()) return false;
        factures[i].tickets = clients[i].tickets;
        factures[i].parts = std::move(parts);
    }
    return true;
}

}  // namespace factures_tickets
