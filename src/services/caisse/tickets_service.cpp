/*
 * Sells at the counter, reads tickets back, cancels them and sums those without invoice. encaisser
 * runs the checks that can refuse a sale and gathers the result in a Prete, takes the numbers,
 * then hands it to ecrire, which holds the session and the stock, checks both again and writes
 * ticket, movements, cash and invoice in one block. annuler holds in the same order and undoes
 * stock and cash from what the sale recorded. verifier and manque run part of the same checks and
 * write nothing.
 */
#include "services/caisse/tickets_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/insertion.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/factures_tickets.h"
#include "services/caisse/monnaie.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/reglages_pos.h"
#include "services/documents/articles_composes_service.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/depots.h"
#include "services/stock/mouvements_service.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace tickets_service {

namespace {

constexpr const char *SORTIE_STOCK = "VENTE_POS", *RETOUR_STOCK = "RETOUR_POS";

// Keeps an absent client, depot, unit or reference as NULL in the tables instead of an empty text.
Value ou_nul(std::string_view texte) {
    return texte.empty() ? Value() : Value(texte);
}

// Stock --------------------------------------------------------------------------------------------------------------------

/// Answered for an article that has a stock.
Question question_suivi(std::string_view article_code) {
    // Built in one place because it is used twice: questions announces it to prevoir, and besoins
    // asks it through fetch_one.
    return {"SELECT a.code FROM articles a WHERE a.code = ? AND " + lots_service::a_un_stock("a"), {article_code}};
}

/// What really leaves the depot: components instead of kits, and only articles that have a stock.
Besoins besoins(DatabaseWorker& db, const std::vector<LigneCalculee>& lignes) {
    Besoins tous, suivis;
    // With the stock module closed nothing is to leave: the empty result skips the depot and stock
    // checks and marks the ticket as not followed in stock.
    if (!modules_optionnels::stock_ouvert(db)) return suivis;
    for (const LigneCalculee& ligne : lignes)
        for (const auto& besoin :
             articles_composes_service::exploser(db, ligne.article_code, ligne.quantite * ligne.coefficient_stock))
            tous.ajouter(besoin.code, besoin.quantite);
    // The filter comes after kits are exploded, so it looks at the components: a kit without stock
    // of its own still takes out those that have one. Quantities are in stock units: 2 packs with
    // a coefficient of 6 ask for 12.
    for (const auto& [article, quantite] : tous)
        if (db.fetch_one(question_suivi(article))) suivis.ajouter(article, quantite);
    return suivis;
}

// Runs twice for a sale: in a_sortir before a number is taken, and in ecrire once the articles are
// held. The result of repartir_vente is dropped, as the call serves here for what it refuses.
void exiger_stock(DatabaseWorker& db, const Besoins& besoins, const std::string& depot) {
    try {
        for (const auto& [article, quantite] : besoins) {
            mouvements_service::controle_dans_le_depot(db, article, depot, quantite);
            lots_service::repartir_vente(db, article, quantite, depot);
        }
    } catch (const ErreurMetier& e) {
        // Gives the refusal a type of its own, so that a caller can tell a lack of stock from
        // other refusals.
        throw StockInsuffisant(e);
    }
}

void exiger_depot(DatabaseWorker& db, const std::string& depot) {
    if (depot.empty())
        throw ErreurMetier(
            tr("Aucun dépôt pour cette caisse : indiquez-le dans la fiche de la caisse, ou désignez un dépôt par "
               "défaut."));
    // A closed depot is reported before the right to use it is looked at, so the seller reads the
    // reason that no right would change.
    if (const auto motif = depots::motif_ferme(db, depot); !motif.empty()) throw ErreurMetier(motif);
    if (!peut_utiliser_depot(db, depot, "VENTE"))
        throw ErreurMetier::droit(
            tr("Vous n'avez pas le droit de vendre depuis le dépôt {depot}.", {{"depot", depots::apres_depot(db, depot)}}));
}

/// What the sale takes out of the depot, which has to hold it.
Besoins a_sortir(DatabaseWorker& db, const std::vector<LigneCalculee>& lignes, const std::string& depot) {
    // The depot is looked at when something followed in stock leaves it. A cart of services alone
    // therefore sells on a register without depot, and depot_code is then NULL.
    Besoins sortis = besoins(db, lignes);
    if (!sortis.empty()) {
        exiger_depot(db, depot);
        exiger_stock(db, sortis, depot);
    }
    return sortis;
}

// Writing ------------------------------------------------------------------------------------------------------------------

/// What a sale asks about each of its articles before anything is held.
std::vector<Question> questions(const PrixTicket& prix, const std::string& article, const std::string& depot) {
    auto questions = prix.questions(article);
    std::ranges::move(mouvements_service::questions(article, depot), std::back_inserter(questions));
    questions.push_back(articles_composes_service::question_composants(article));
    questions.push_back(question_suivi(article));
    return questions;
}

/// A sale that nothing refuses any more, with its numbers.
struct Prete {
    // encaisser fills this field by field, in the order of its checks. ecrire takes it as const,
    // so what depends on the new ticket id is put into copies.
    Row session;
    std::vector<LigneCalculee> lignes = {};
    monnaie::Compte encaissement = {};
    Besoins besoins = {};
    std::string client_code = {}, client_nom = {}, depot = {}, caissier = {}, notes = {};
    std::string numero = {};
    std::optional<factures_tickets::Preparee> facture = {};

    // Comes from the money, not from the lines: 50.00 received and 12.35 given back make 37.65.
    // The invoice check and the journal use this amount.
    double total() const { return arrondi(encaissement.recu - encaissement.rendu, 2); }
};

/// Gives the ticket as it is written.
Row ecrire_ticket(DatabaseWorker& db, const Prete& vente, const std::string& instant) {
    const TotauxTicket t = totaux(vente.lignes);
    // suivi_stock records whether this sale took anything out. annuler goes by it later, and not
    // by the settings of that day, to decide whether goods go back. One instant serves as ticket
    // date and creation date.
    Row entete = {{"numero", vente.numero},
                  {"session_caisse_id", vente.session["id"]},
                  {"depot_code", ou_nul(vente.depot)},
                  {"date_ticket", instant},
                  {"client_code", ou_nul(vente.client_code)},
                  {"client_nom", ou_nul(vente.client_nom)},
                  {"total_ht", t.total_ht},
                  {"total_remise", t.total_remise},
                  {"total_taxes", t.total_taxes},
                  {"total_ttc", t.total_ttc},
                  {"montant_recu", vente.encaissement.recu},
                  {"montant_rendu", vente.encaissement.rendu},
                  {"statut", VALIDE},
                  {"suivi_stock", !vente.besoins.empty()},
                  {"caissier_login", ou_nul(vente.caissier)},
                  {"notes", ou_nul(vente.notes)},
                  {"date_creation", instant}};
    // The header goes in first, since lines and payments carry its id.
    const Value ticket = db.insert("tickets_pos", entete);
    std::vector<Row> lignes, taxes, paiements;
    // The size is read before the row is added, so numero_ligne runs 1, 2, 3 in the order of the
    // cart; lire sorts by it.
    for (const LigneCalculee& l : vente.lignes)
        lignes.push_back({{"ticket_id", ticket},
                          {"numero_ligne", std::ssize(lignes) + 1},
                          {"article_code", l.article_code},
                          {"designation", l.designation},
                          {"quantite", l.quantite},
                          {"unite_code", ou_nul(l.unite_code)},
                          {"prix_unitaire_ht", l.prix_unitaire_ht},
                          {"prix_unitaire_ttc", l.prix_unitaire_ttc},
                          {"taux_remise", l.taux_remise},
                          {"montant_remise", l.montant_remise},
                          {"total_ligne_ht", l.total_ligne_ht},
                          {"total_taxes_ligne", l.total_taxes_ligne},
                          {"total_ligne_ttc", l.total_ligne_ttc},
                          {"tarif_code", ou_nul(l.tarif_code)},
                          {"promotion_code", ou_nul(l.promotion_code)},
                          {"conditionnement_id", l.conditionnement_id ? Value(l.conditionnement_id) : Value()},
                          {"coefficient_stock", l.coefficient_stock}});
    // ids[i] must belong to the i-th line: the taxes below are attached by position. Skipping or
    // sorting lines between the two would put taxes on the wrong line.
    const auto ids = inserer_lignes(db, "lignes_tickets_pos", lignes);
    for (std::size_t i = 0; i < lignes.size(); ++i)
        for (const auto& taxe : vente.lignes[i].taxes)
            taxes.push_back({{"ligne_ticket_id", ids[i]},
                             {"taxe_code", taxe.taxe_code},
                             {"taux_applique", taxe.taux_applique},
                             {"base_calcul", taxe.base_calcul},
                             {"montant_taxe", taxe.montant_taxe}});
    inserer_lignes(db, "taxes_lignes_tickets_pos", taxes);
    for (const monnaie::Gardee& p : vente.encaissement.paiements)
        paiements.push_back({{"ticket_id", ticket},
                             {"mode_paiement_code", p.mode_code},
                             {"montant", p.montant},
                             {"reference", ou_nul(p.reference)}});
    inserer_lignes(db, "paiements_tickets_pos", paiements);
    // The caller gets the row as written, with its id, and completes it without a new read when
    // there is no invoice.
    return entete.mettre("id", ticket);
}

Row lire_entete(DatabaseWorker& db, std::int64_t ticket_id) {
    auto trouves = modeles::search(db, TICKETS_POS, {.criteres = {{"id", ticket_id}}}, {1, 0});
    // Throws instead of giving an empty row, so callers can read its fields at once.
    if (trouves.empty()) throw ErreurMetier::introuvable(tr("Ticket introuvable."));
    return std::move(trouves.front());
}

Ticket ecrire(DatabaseWorker& db, const Prete& vente) {
    return db.bloc_repris([&] {
        // The session first, then the stock: everybody holds them in this order.
        const std::int64_t session_id = vente.session.entier("id");
        sessions_caisse::retenir(db, session_id);
        lots_service::retenir(db, vente.besoins.articles());
        // Asked after both holds: what encaisser read earlier may have changed while this sale
        // waited for its turn.
        std::vector<Question> questions = {sessions_caisse::question(db, session_id)};
        for (const std::string& article : vente.besoins.articles())
            std::ranges::move(mouvements_service::questions(article, vente.depot), std::back_inserter(questions));
        db.prevoir(questions);
        const Row session = poste_de_vente::session_ouverte(db, session_id);
        // The check that counts, as the articles are now held. With 3 in stock and two sales of 2
        // at the same time, both can pass a_sortir, but the second is refused here, before
        // anything is written.
        exiger_stock(db, vente.besoins, vente.depot);

        const std::string instant = db.maintenant_serveur(),
                          libelle = tr("Vente au comptoir {numero}", {{"numero", vente.numero}});
        const mouvements_service::Ticket sortie{vente.numero, SORTIE_STOCK, instant.substr(0, 10), libelle};
        // Movements of all the articles share one numbering. The next number is passed to each
        // call: if the first article gives two rows, the second starts at 3.
        std::vector<Row> sorties;
        for (const auto& [article, quantite] : vente.besoins)
            std::ranges::move(
                mouvements_service::lignes_vente_comptoir(db, sortie, article, vente.depot, quantite, sorties.size() + 1),
                std::back_inserter(sorties));
        Row entete = ecrire_ticket(db, vente, instant);
        mouvements_service::inserer(db, sorties);
        // Cash alone is noted in the session of the register. annuler adds up the cash payments of
        // the ticket to know what to take out again.
        for (const monnaie::Gardee& p : vente.encaissement.paiements)
            if (p.especes)
                sessions_caisse::noter(db, session_id,
                                       {.montant = p.montant,
                                        .libelle = libelle,
                                        .categorie = poste_de_vente::CATEGORIE,
                                        .beneficiaire = vente.client_nom,
                                        .mode_paiement = p.mode_code,
                                        .utilisateur_login = vente.caissier});
        if (vente.facture) {
            // A copy, since the invoice was prepared before the ticket existed: its id is known
            // from here on.
            factures_tickets::Preparee facture = *vente.facture;
            facture.tickets = {entete.entier("id")};
            facture.objet = tr("Ticket de caisse {numero}", {{"numero", vente.numero}});
            factures_tickets::ecrire(db, facture);
            // Read again, because the header in memory knows nothing of the invoice just written.
            entete = lire_entete(db, entete.entier("id"));
        } else {
            // Adds by hand the session and register columns that a header from lire_entete
            // carries, so that both branches return the same kind of row. A register that is not
            // found leaves its label NULL.
            const auto caisse = modeles::par_cle(db, CAISSES, session["caisse_id"]);
            entete.mettre({{"session_numero", session["numero"]},
                           {"session_statut", session["statut"]},
                           {"caisse_libelle", caisse ? (*caisse)["libelle"] : Value()}});
        }
        // Before it is sold: a sale that stands is never told as a failure.
        Ticket ecrit{.entete = std::move(entete), .lignes = {vente.lignes.begin(), vente.lignes.end()}};
        // As in lire, a payment mode that no longer exists is shown by its code, so that a fresh
        // ticket and one read later look alike.
        for (const monnaie::Gardee& p : vente.encaissement.paiements) {
            const auto mode = modeles::par_code(db, MODES_PAIEMENT, p.mode_code);
            ecrit.paiements.push_back({.mode_code = p.mode_code,
                                       .montant = p.montant,
                                       .reference = p.reference,
                                       .libelle = mode ? mode->texte("libelle") : p.mode_code,
                                       .type_paiement = mode ? mode->texte("type_paiement") : ""});
        }
        return ecrit;
    });
}

void exiger_annulable(DatabaseWorker& db, const Row& ticket) {
    if (auto refus = motif_non_annulable(db, ticket); !refus.empty()) throw ErreurMetier(refus);
}

}  // namespace

Ticket encaisser(DatabaseWorker& db, const Vente& vente) {
    Params articles;
    for (const LignePanier& ligne : vente.lignes) articles.emplace_back(ligne.article_code);
    // Not named again below: it acts by existing, so it has to live until encaisser returns.
    const LecturesGroupees lectures(db, articles);
    db.prevoir({sessions_caisse::question(db, vente.session_id), numerotation::question(db, "TICKET_POS")});
    const Acte acte = poste_de_vente::exiger_vente(db);
    // The sale must be final when ecrire returns. Inside a transaction opened by the caller, a
    // ticket already announced as sold could still be rolled back.
    if (db.in_transaction()) throw ErreurMetier(tr("Une vente ne s'enregistre pas dans une transaction ouverte."));
    Prete prete{.session = poste_de_vente::session_ouverte(db, vente.session_id)};
    if (vente.lignes.empty()) throw ErreurMetier::saisie(tr("Le ticket est vide."));
    PrixTicket prix(db, vente.client_code);
    prete.depot = poste_de_vente::depot(db, prete.session.entier("caisse_id"));
    // front() needs at least one line, which the refusal of an empty cart above ensures.
    db.prevoir(questions(prix, vente.lignes.front().article_code, prete.depot));
    prete.lignes = prix.lignes(vente.lignes);
    // The client pays what the screen announced. The difference is rounded to two decimals, so
    // 12.504 against 12.50 passes, while 12.49 is refused. Without an announced amount nothing is
    // compared.
    if (const double total = totaux(prete.lignes).total_ttc; vente.annonce && arrondi(total - *vente.annonce, 2) != 0)
        throw ErreurMetier::conflit(tr("Un prix vient de changer : le ticket fait maintenant {total}, et non {annonce}.",
                                       {{"total", affichage::montant(total)}, {"annonce", affichage::montant(*vente.annonce)}}));
    prete.client_code = prix.client_code();
    prete.client_nom = prix.client_nom();
    prete.notes = rogner(vente.notes);
    prete.encaissement = monnaie::compter(db, vente.paiements, totaux(prete.lignes).total_ttc);
    // First look at the stock, with nothing held yet: a sale that lacks goods stops here, before
    // it uses up a number.
    prete.besoins = a_sortir(db, prete.lignes, prete.depot);
    prete.caissier = caissiers::de_la_vente(db, prete.session.entier("caisse_id"), vente.caissier_login);

    // Numbers are taken once nothing is refused any more.
    if (reglages_pos::mode_facturation(db) == reglages_pos::FACTURE) {
        // Asked before preparer, so that a client who cannot be invoiced is refused while no
        // number has been taken.
        factures_tickets::exiger(db, prete.client_code, prete.total());
        std::vector<factures_tickets::Part> parts;
        for (const monnaie::Gardee& p : prete.encaissement.paiements) parts.push_back({p.mode_code, p.montant, p.reference});
        prete.facture = factures_tickets::preparer(db, prete.client_code, parts);
    }
    // Taken before the block opens, so that the number is still known when the outcome of the
    // block is not.
    prete.numero = numerotation::suivant(db, "TICKET_POS");
    try {
        Ticket ticket = ecrire(db, prete);
        // Written after the block has ended, so the journal names sales that stand.
        action("Vente au comptoir %s : %s", {prete.numero, nombre_en_texte(prete.total(), 2)});
        return ticket;
    } catch (const ErreurBase& e) {
        // The database cannot tell whether the sale was kept. Reporting a plain failure would
        // invite a second sale of the same cart, so the error carries the number under which the
        // ticket can be looked up. Other database errors go on unchanged.
        if (e.genre == ErreurBase::INCERTAINE) throw VenteIncertaine(e, prete.numero);
        throw;
    }
}

// Lets a station learn of a refusal before it takes the money. The lines come already priced, and
// the results of the checks are dropped. Nothing is held, so encaisser repeats the checks.
void verifier(DatabaseWorker& db, std::int64_t session_id, std::string_view client_code,
              const std::vector<LigneCalculee>& lignes) {
    const Acte acte = poste_de_vente::exiger_vente(db);
    const Row session = poste_de_vente::session_ouverte(db, session_id);
    a_sortir(db, lignes, poste_de_vente::depot(db, session.entier("caisse_id")));
    if (reglages_pos::mode_facturation(db) == reglages_pos::FACTURE) factures_tickets::destinataire(db, client_code);
}

// Turns the refusal into a text, empty when the depot can serve the lines. A depot that is
// missing, closed or not allowed is told in the same way as a lack of stock.
std::string manque(DatabaseWorker& db, const std::string& depot, const std::vector<LigneCalculee>& lignes) {
    try {
        a_sortir(db, lignes, depot);
        return {};
    } catch (const ErreurMetier& e) {
        return e.what();
    }
}

Ticket lire(DatabaseWorker& db, std::int64_t ticket_id) {
    Ticket ticket{.entete = lire_entete(db, ticket_id)};
    std::unordered_map<std::int64_t, std::size_t> rangs;
    for (const Row& l : db.fetch_all("SELECT * FROM lignes_tickets_pos WHERE ticket_id = ? ORDER BY numero_ligne", {ticket_id})) {
        rangs[l.entier("id")] = ticket.lignes.size();
        ticket.lignes.push_back({.article_code = l.texte("article_code"),
                                 .designation = l.texte("designation"),
                                 .unite_code = l.texte("unite_code"),
                                 .quantite = l.reel("quantite"),
                                 .prix_unitaire_ht = l.reel("prix_unitaire_ht"),
                                 .prix_unitaire_ttc = l.reel("prix_unitaire_ttc"),
                                 .taux_remise = l.reel("taux_remise"),
                                 .montant_remise = l.reel("montant_remise"),
                                 .total_ligne_ht = l.reel("total_ligne_ht"),
                                 .total_taxes_ligne = l.reel("total_taxes_ligne"),
                                 .total_ligne_ttc = l.reel("total_ligne_ttc"),
                                 .tarif_code = l.texte("tarif_code"),
                                 .promotion_code = l.texte("promotion_code"),
                                 .conditionnement_id = l.entier("conditionnement_id"),
                                 .coefficient_stock = l.reel("coefficient_stock", 1)});
    }
    for (const Row& x :
         db.fetch_all("SELECT x.* FROM lignes_tickets_pos l JOIN taxes_lignes_tickets_pos x ON x.ligne_ticket_id = l.id"
                      " WHERE l.ticket_id = ? ORDER BY x.id",
                      {ticket_id}))
        ticket.lignes[rangs.at(x.entier("ligne_ticket_id"))].taxes.push_back(
            {x.texte("taxe_code"), x.reel("taux_applique"), x.reel("base_calcul"), x.reel("montant_taxe")});
    // The LEFT JOIN keeps payments whose mode has been removed; an inner join would drop them, and
    // the payments would no longer add up.
    for (const Row& p :
         db.fetch_all("SELECT p.*, m.libelle, m.type_paiement FROM paiements_tickets_pos p"
                      " LEFT JOIN modes_paiement m ON m.code = p.mode_paiement_code WHERE p.ticket_id = ? ORDER BY p.id",
                      {ticket_id}))
        ticket.paiements.push_back({.mode_code = p.texte("mode_paiement_code"),
                                    .montant = p.reel("montant"),
                                    .reference = p.texte("reference"),
                                    .libelle = p.texte(p.est_vide("libelle") ? "mode_paiement_code" : "libelle"),
                                    .type_paiement = p.texte("type_paiement")});
    return ticket;
}

// Cancellation ---------------------------------------------------------------------------------------------------------------

std::vector<Row> sorties(DatabaseWorker& db, const std::string& numero) {
    // Those of "T-1" are numbered "T-1/1", "T-1/2" …
    auto lignes = db.fetch_all("SELECT * FROM mouvements_stock WHERE numero BETWEEN ? AND ? AND type_mouvement = ? ORDER BY id",
                               {numero + "/", numero + "/z", SORTIE_STOCK});
    // The range follows the sorting rules of the database, which may let in neighbours. The exact
    // prefix, slash included, keeps "T-1/2" and drops "T-10/2".
    std::erase_if(lignes, [&](const Row& m) { return !m.texte("numero").starts_with(numero + "/"); });
    return lignes;
}

// An empty text means that the ticket can be cancelled. The first reason that applies is given, so
// a ticket already cancelled says so even when its session is closed too. It reads without holding
// anything: annuler asks again once the ticket is held.
std::string motif_non_annulable(DatabaseWorker& db, const Row& ticket) {
    if (ticket.texte("statut") == ANNULE) return tr("Le ticket {numero} est déjà annulé.", {{"numero", ticket["numero"]}});
    if (!ticket.est_vide("facture_numero"))
        return tr(
            "Le ticket {numero} est facturé ({facture}) : il se corrige par un avoir sur cette facture, ou par un « Retour "
            "client » si la marchandise revient.",
            {{"numero", ticket["numero"]}, {"facture", ticket["facture_numero"]}});
    // Rows of lire_entete carry the status of the session; for a row that lacks it, the status is
    // fetched.
    const std::string session =
        ticket.est_vide("session_statut")
            ? db.fetch_scalar("SELECT statut FROM sessions_caisse WHERE id = ?", {ticket["session_caisse_id"]}).texte()
            : ticket.texte("session_statut");
    if (session == sessions_caisse::CLOTUREE)
        return tr(
            "Le ticket {numero} appartient à une caisse clôturée, qui ne se consulte plus qu'en lecture seule : facturez-le, "
            "puis corrigez-le par un avoir, ou par un « Retour client » si la marchandise revient.",
            {{"numero", ticket["numero"]}});
    // The first ten characters of date_ticket are its day, without the time.
    if (!compta_model::exercice_clos(db, ticket.texte("date_ticket").substr(0, 10)).empty())
        return tr(
            "Le ticket {numero} est d'un exercice clôturé : facturez-le, puis corrigez-le par un avoir, ou par un « Retour "
            "client » si la marchandise revient.",
            {{"numero", ticket["numero"]}});
    return {};
}

Ticket annuler(DatabaseWorker& db, std::int64_t ticket_id, std::string_view motif, const Accord& accord) {
    poste_de_vente::exiger_module(db);
    const Acte acte(poste_de_vente::RESSOURCE, "DELETE", tr("Vous n'avez pas le droit d'annuler un ticket."));
    const std::string raison(rogner(motif));
    // Tested after trimming, so a reason made of spaces is refused as well.
    if (raison.empty()) throw ErreurMetier::saisie(tr("Indiquez le motif de l'annulation."));

    Ticket annule = db.bloc_repris([&] {
        // The session first, as sales do. A ticket that can be cancelled belongs to the one session that its register has.
        const std::int64_t session_id = lire_entete(db, ticket_id).entier("session_caisse_id");
        // Holding the session first matches ecrire. In the opposite order, a sale and a
        // cancellation could each wait for what the other holds.
        const Row session = sessions_caisse::tenir(db, session_id);
        // The ticket is held before it is read for good: of two stations that cancel it together,
        // the second then finds it cancelled and is refused, so goods and cash go back once.
        db.tenir("tickets_pos", "statut", "id = ?", {ticket_id});
        const Ticket ticket = lire(db, ticket_id);
        exiger_annulable(db, ticket.entete);
        double especes = 0;
        for (const auto& p : ticket.paiements)
            if (p.est_especes()) especes += p.montant;
        // The state of the session matters for cash alone: a ticket paid by other means can be
        // cancelled while the register is paused. Rounding keeps a tiny remainder of the additions
        // from counting as cash.
        if (arrondi(especes, 2) > 0 && session.texte("statut") != sessions_caisse::OUVERTE)
            throw ErreurMetier(tr("Ce ticket a été payé en espèces : ouvrez la caisse pour pouvoir rendre l'argent."));
        // Unlike the refusals above, this one is handed to accord. With 30.00 to give back and
        // 20.00 in the register, the shortage is opposed; if opposer returns, the cancellation
        // goes on.
        if (const double contenu = sessions_caisse::contenu(db, session["caisse_id"]); Devise(db).depasse(especes, contenu))
            accord.opposer(RefusDocument::SOLDE_INSUFFISANT,
                           tr("Il n'y a que {solde} dans la caisse « {libelle} ».",
                              {{"solde", affichage::montant(contenu)}, {"libelle", ticket.entete["caisse_libelle"]}}));

        const std::string instant = db.maintenant_serveur();
        const std::string libelle = tr("Annulation de la vente {numero}", {{"numero", ticket.numero()}});
        if (ticket.entete.vrai("suivi_stock")) {
            // The return is built from the movements that the sale wrote, not from the lines of
            // the ticket: a kit whose composition has changed since gives back what really left.
            const auto parties = sorties(db, ticket.numero());
            std::set<std::string> articles;
            for (const Row& sortie : parties) articles.insert(sortie.texte("article_code"));
            lots_service::retenir(db, articles);
            mouvements_service::inserer(db, mouvements_service::lignes_retour_comptoir(
                                                db, {ticket.numero(), RETOUR_STOCK, instant.substr(0, 10), libelle}, parties));
        }
        // The cash leaves in the same block as the change of status, so the register and the
        // ticket cannot disagree.
        if (arrondi(especes, 2) > 0)
            sessions_caisse::noter(db, session_id,
                                   {.type = sessions_caisse::SORTIE,
                                    .montant = especes,
                                    .libelle = libelle,
                                    .categorie = poste_de_vente::CATEGORIE,
                                    .beneficiaire = ticket.entete.texte("client_nom")});
        // The ticket stays, with its lines and payments, under another status. The reason is cut
        // to 200 characters here, while the journal below receives it whole.
        db.update("tickets_pos",
                  {{"statut", ANNULE},
                   {"date_annulation", instant},
                   {"annule_par_login", rbac().current_login()},
                   {"motif_annulation", premiers_caracteres(raison, 200)}},
                  "id = ?", {ticket_id});
        // Read after the update, so the caller sees the new status and the reason.
        return lire(db, ticket_id);
    });
    action("Annulation de la vente au comptoir %s : %s", {annule.numero(), raison});
    return annule;
}

// Sales without invoice ------------------------------------------------------------------------------------------------------

static std::map<std::string, NonFacturees> calculer_non_facturees(DatabaseWorker& db, const Periode& periode,
                                                                  const std::string& groupe) {
    // A failure gives an empty map through sans_echec, just as a closed module does: these figures
    // accompany a screen without blocking it.
    return sans_echec("services.caisse.tickets_service", std::map<std::string, NonFacturees>(), [&] {
        std::map<std::string, NonFacturees> sommes;
        if (!modules_optionnels::module_ouvert(db, Module::POS)) return sommes;
        auto tickets = pos_model::recherche({.date_debut = periode.debut, .date_fin = periode.fin, .statut = VALIDE});
        tickets.et("facture_numero IS NULL");
        if (const auto client = rogner(periode.client); !client.empty())
            tickets.et(db.like_expr("client_nom"), {"%" + std::string(client) + "%"});
        // The net amount leaves out discounts: 100.00 less 10.00 counts as 90.00. A groupe that
        // starts with a quote is a constant, so no grouping is asked for and the sums come in one
        // row under that text.
        for (const Row& r : modeles::calculer(db, TICKETS_POS, tickets,
                                              groupe + " AS groupe, COUNT(*) AS nombre, SUM(total_ht - total_remise) AS ht,"
                                                       " SUM(total_taxes) AS taxes, SUM(total_ttc) AS ttc",
                                              groupe.starts_with("'") ? "" : groupe))
            sommes[r.texte("groupe")] = {r.entier("nombre"), arrondi(r.reel("ht"), 2), arrondi(r.reel("taxes"), 2),
                                         arrondi(r.reel("ttc"), 2)};
        return sommes;
    });
}

NonFacturees non_facturees(DatabaseWorker& db, const Periode& periode) {
    // When the map is empty, [] creates the missing entry, so the caller gets a default
    // NonFacturees instead of an error.
    return calculer_non_facturees(db, periode, "'total'")["total"];
}

std::map<std::string, NonFacturees> non_facturees_par_mois(DatabaseWorker& db, const Periode& periode) {
    // Keys are year and month, with the year first, so the map lists them in order of time. A
    // month without such tickets has no entry.
    return calculer_non_facturees(db, periode, db.date_key_expr("date_ticket", "%Y-%m"));
}

}  // namespace tickets_service
