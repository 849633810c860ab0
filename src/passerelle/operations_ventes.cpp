// Sales of a period, tickets and invoices together; sales on credit; and baskets set aside.

#include "modules/devise.h"
#include "modules/pos_model.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "passerelle/arguments.h"
#include "passerelle/documents.h"
#include "passerelle/operations.h"
#include "passerelle/tranche.h"
#include "passerelle/ventes.h"
#include "services/caisse/mouvement_especes.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/reglages_pos.h"
#include "services/caisse/tickets_attente.h"
#include "services/documents/credit_client.h"
#include "services/documents/documents_comptes.h"
#include "services/documents/refus_document.h"
#include "services/societe/modules_optionnels.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

using arguments::texte;
using documents_comptes::Condition;

// How many rows each of the two queries of lister may bring when a search is asked. The words of
// the search never reach the SQL, so the phone needs many rows to look through.
constexpr std::int64_t PROFONDEUR_RECHERCHE = 2000;  // the phone filters by itself
// An SQL expression, spliced into both the WHERE and the ORDER BY of invoices: creation date when
// there is one, else document date. Filter and order must keep the same one, or the rows kept by a
// limit would not be the latest of the period.
const std::string DATE_FACTURE = "COALESCE(date_creation, date_document)";

/// The sales that he may see: all, or his own.
Condition tickets_visibles() {
    Condition c;
    if (!rbac().can("tickets_pos", "LIST")) c.et("caissier_login = ?", {rbac().current_login()});
    return c;
}
/// The same of invoices, without those of tickets.
Condition factures_visibles() {
    Condition c;
    // A ticket that became an invoice stays counted as a ticket: without NOT EXISTS, lister would
    // show that sale twice and resume would add its total twice. A null in deleted counts as not
    // deleted. Drafts are no sales yet.
    c.et(
        "type_document = 'FACTURE_VENTE' AND COALESCE(deleted, 0) = 0 AND statut <> 'BROUILLON' AND NOT EXISTS"
        " (SELECT 1 FROM tickets_pos t WHERE t.facture_numero = entetes_documents.numero)");
    if (!rbac().can("entetes_documents", "LIST")) c.et("createur_login = ?", {rbac().current_login()});
    return c;
}

// One sale by its number, with whatever the caller adds in et. Both conditions keep the right to
// see, so a sale of somebody else gives the same "introuvable" as a number that does not exist.
Json tranche_vente(DatabaseWorker& db, const std::string& numero, const Json& et = Json::object()) {
    Tranche tranche(db);
    const Condition tickets = tickets_visibles().et("numero = ?", {numero}),
                    factures = factures_visibles().et("numero = ?", {numero});
    // The && stops at the first that finds something: invoices are read when no ticket has this
    // number, and the refusal comes when neither has.
    if (tranche.tickets(tickets.sql, tickets.valeurs).empty() && tranche.pieces(factures.sql, factures.valeurs).empty())
        throw ErreurMetier::introuvable(tr("Vente introuvable."));
    return tranche.json(et);
}

Json lire(DatabaseWorker& db, const Contexte&, const Json& args) {
    return tranche_vente(db, texte(args, "numero", {.requis = true}));
}

Json lister(DatabaseWorker& db, const Contexte&, const Json& args) {
    const documents_comptes::Periode quand{arguments::jour(args, "debut"), arguments::jour(args, "fin")};
    const std::string statut = texte(args, "statut");
    // The limit goes to each query apart: with n = 50, up to 50 tickets and 50 invoices come back.
    // A search changes nothing else here but this depth.
    const std::int64_t n = texte(args, "recherche").empty() ? arguments::profondeur(args) : PROFONDEUR_RECHERCHE;
    Condition tickets = tickets_visibles().dans("date_ticket", quand), factures = factures_visibles().dans(DATE_FACTURE, quand);
    if (!statut.empty()) {
        tickets.et("statut = ?", {statut});
        // A ticket's status is compared as received, but invoices know two cases here: cancelled
        // or not. Any status other than ANNULE therefore brings all the invoices that are not
        // cancelled, whatever their own status is called.
        factures.et(statut == "ANNULE" ? "statut = 'ANNULE'" : "statut <> 'ANNULE'");
    }
    Tranche tranche(db);
    tranche.tickets(tickets.sql, tickets.valeurs, "date_ticket DESC, numero DESC", n);
    tranche.pieces(factures.sql, factures.valeurs, DATE_FACTURE + " DESC, numero DESC", n);
    return tranche.json();
}

Json resume(DatabaseWorker& db, const Contexte&, const Json& args) {
    const documents_comptes::Periode quand{arguments::jour(args, "debut"), arguments::jour(args, "fin")};
    std::int64_t nombre = 0, annules = 0;
    double total = 0;
    // Runs once for each table and adds to the same three figures. Cancelled sales count in nombre
    // and annules but bring nothing to the total: sales of 10, 20 and 5 with the last cancelled
    // give 3, 1 and 30.
    const auto ajouter = [&](const std::string& table, const Condition& voulues) {
        const auto r = db.fetch_one(
            "SELECT COUNT(*) AS nombre, SUM(CASE WHEN statut = 'ANNULE' THEN 1 ELSE 0 END) AS annules,"
            " SUM(CASE WHEN statut = 'ANNULE' THEN 0 ELSE total_ttc END) AS total FROM " +
                table + " WHERE " + voulues.sql,
            voulues.valeurs);
        // An aggregate without GROUP BY gives one row even when no sale matches, which is why r is
        // used without a test.
        nombre += r->entier("nombre");
        annules += r->entier("annules");
        total += r->reel("total");
    };
    ajouter("tickets_pos", tickets_visibles().dans("date_ticket", quand));
    ajouter("entetes_documents", factures_visibles().dans(DATE_FACTURE, quand));
    return {{"nombre", nombre}, {"total_ttc", total}, {"annules", annules}};
}

Json annuler(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = texte(args, "numero", {.requis = true}), motif = texte(args, "motif", {.max = 200});
    // The number tells which service cancels: tickets go by their id, invoices by their number and
    // with the session of the phone. The invoice is looked for when no ticket has the number.
    if (const Value ticket = db.fetch_scalar("SELECT id FROM tickets_pos WHERE numero = ?", {numero}); !ticket.est_null())
        tickets_service::annuler(db, ticket.entier(), motif);
    else if (db.fetch_one("SELECT id FROM entetes_documents WHERE numero = ? AND type_document = 'FACTURE_VENTE'", {numero}))
        documents_service::annuler(db, numero, motif, contexte.presence_id());
    else
        throw ErreurMetier::introuvable(tr("Vente introuvable."));
    // Read again after the cancelling, so that the phone receives the sale as the service left it.
    Tranche tranche(db);
    if (tranche.tickets("numero = ?", {numero}).empty()) tranche.pieces("numero = ?", {numero});
    return tranche.json();
}

// On credit ------------------------------------------------------------------------------------------------------------------

Row client_nomme(DatabaseWorker& db, const std::string& code) {
    const auto client = db.fetch_one("SELECT id, code, raison_sociale, plafond_credit FROM clients WHERE code = ?", {code});
    // An unknown code and the counter's own client get the same refusal, since a debt needs
    // somebody to claim it from. The module is tested first, so the till's settings are not read
    // where there is no till.
    if (!client || (modules_optionnels::module_ouvert(db, Module::POS) && reglages_pos::lire(db).client_comptoir == code))
        throw ErreurMetier::saisie(tr("Une vente à crédit se fait à un client nommé : choisissez-le."), "client_code", "requis");
    return *client;
}

/// With this sale, already written, and what is paid on it now.
void exiger_plafond(DatabaseWorker& db, const Row& client, double recu, const Accord& accord) {
    // A ceiling of zero or less means that there is none. The check is also skipped once the phone
    // has agreed to go beyond it.
    if (client.reel("plafond_credit") <= 0 || accord.malgre.contains(RefusDocument::PLAFOND_DEPASSE)) return;
    // The debt already holds this sale but not its down payment, which finir records later, hence
    // the subtraction. Someone who owed 300 and buys for 200 with 50 down has du = 500 and is
    // judged on 450.
    const double du = db.bloc([&] { return credit_client::doit(db, client["id"]); });
    const std::string motif = credit_client::depassement(db, client, du - recu);
    if (!motif.empty()) throw documents::plafond_depasse(motif);
}

/// Where the phone's register sells from, when it has one.
std::string depot_de_vente(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    // The warehouse named by the phone wins, then that of its register. When no register can be
    // found the sale goes on with an empty code: the ErreurMetier is swallowed on purpose here,
    // while other exceptions still pass.
    if (const std::string voulu = texte(args, "depot_code"); !voulu.empty()) return voulu;
    if (!modules_optionnels::module_ouvert(db, Module::POS)) return {};
    try {
        return poste_de_vente::depot(db, ventes::caisse(db, contexte, arguments::entier(args, "caisse_id")));
    } catch (const ErreurMetier&) {
        return {};
    }
}

// Writes the invoice first, then judges it, because the discount granted, the total and the debt
// are known from the written document. The order is: client and settings, basket and prices,
// payments, drawer, document, the three last refusals, then finir, which records the down
// payments.
Json vendre_a_credit(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const Row client = client_nomme(db, texte(args, "client_code", {.requis = true}));
    if (societe_model::options(db)["vente_credit_interdite"].vrai())
        throw RefusDocument(RefusDocument::CREDIT_INTERDIT,
                            tr("La vente à crédit est interdite par les paramètres du logiciel."));
    documents_recus::Recu recu{
        .type_document = "FACTURE_VENTE",
        .entete = {{"tiers_code", client["code"]},
                   {"notes_internes", texte(args, "notes", {.max = 2000})},
                   {"depot_code", depot_de_vente(db, contexte, args)}},
        .lignes = std::vector<Row>(),
        // what he owes is looked at once his down payment is known
        .accord = {.malgre = {RefusDocument::ALERTE_STOCK, RefusDocument::PLAFOND_DEPASSE, RefusDocument::DEJA_PASSE},
                   .provenances = documents::provenances(args)},
        .session_id = contexte.presence_id()};
    if (const std::string jour = arguments::jour(args, "echeance"); !jour.empty()) recu.entete.mettre("date_echeance", jour);
    // No discount and a discount of zero are the same: the header then carries no rate at all. The
    // value is kept to be compared below with the rate that the document retained.
    const double pied = arguments::nombre(args, "remise_globale_pct").value_or(0);
    if (pied != 0) recu.entete.mettre("taux_remise_global", pied);
    const Panier panier = ventes::articles(args);
    // A document brings down what goes too far; here the client was told the price already.
    PrixTicket(db, client.texte("code")).lignes(panier);
    for (const LignePanier& l : panier) {
        // A discount or price that the phone did not give leaves no key in the line, so that it is
        // not mistaken for a zero.
        Row ligne = {{"article_code", l.article_code}, {"quantite", l.quantite}};
        if (l.remise) ligne.mettre("remise", *l.remise);
        if (l.prix_ttc) ligne.mettre("prix_unitaire_ttc", *l.prix_ttc);
        recu.lignes->push_back(std::move(ligne));
    }
    std::vector<reglements_service::Demande> acomptes;
    double verse = 0;
    for (const auto& p : ventes::paiements(args)) {
        // Dropped before it is counted, so a payment of zero or less neither lowers what remains
        // due nor becomes a down payment.
        if (p.montant <= 0) continue;
        reglements_service::mode(db, p.mode_code);
        verse += p.montant;
        acomptes.push_back(
            {.tiers_code = client.texte("code"), .montant = p.montant, .mode_code = p.mode_code, .note = p.reference});
    }
    if (!acomptes.empty()) db.bloc([&] { caisse_service::tenir_tiroir(db); });  // before the goods
    const Row facture = documents_recus::enregistrer(db, recu).document.entete;
    const std::string numero = facture.texte("numero");
    // The document lowers a rate that is too high instead of refusing it. Asked 15 and kept 10,
    // the sale is refused with both figures; asked 5 and kept 5, it goes on.
    if (const double accordee = facture.reel("taux_remise_global"); pied > accordee)
        throw ErreurMetier(tr("Remise de {taux:g} % refusée sur l'ensemble : le maximum est de {maximum:g} %.",
                              {{"taux", pied}, {"maximum", accordee}}));
    // Done this late because the invoice has its number only once written. A reference given by
    // the phone is kept behind the dash: "Acompte sur FV/12 — chèque 7".
    for (auto& acompte : acomptes)
        acompte.note = tr("Acompte sur {numero}", {{"numero", numero}}) + (acompte.note.empty() ? "" : " — " + acompte.note);
    // Something must remain due by the currency's own measure: 60 paid on 100 passes, 100 or more
    // on 100 does not.
    if (!Devise(db).depasse(facture.reel("total_ttc"), verse))
        throw ErreurMetier::saisie(tr("La vente est payée en entier : encaissez-la au comptoir."), "paiements", "complet");
    // The agreement that counts here is the one sent by the phone. The ceiling was waived in recu
    // just to let the document be written, and is waived again in finir because this call has
    // judged it.
    exiger_plafond(db, client, verse, documents::accord(args));
    documents::finir(db, numero, reglements_service::ENCAISSEMENT, acomptes,
                     {.malgre = {RefusDocument::PLAFOND_DEPASSE, RefusDocument::DEJA_PASSE}});
    return documents::tranche(db, numero, {{"numero", numero}});
}

// Baskets set aside ------------------------------------------------------------------------------------------------------------

std::int64_t registre(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    return ventes::caisse(db, contexte, arguments::entier(args, "caisse_id"));
}

// Null for an empty code, without a query: a basket may have no client.
Json nom_client(DatabaseWorker& db, const std::string& code) {
    return code.empty() ? Json() : json::valeur(db.fetch_scalar("SELECT raison_sociale FROM clients WHERE code = ?", {code}));
}

Json mettre_de_cote(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    // The basket and the texts are read before the session is opened, so that arguments which are
    // refused open nothing.
    const Panier panier = ventes::articles(args);
    const std::string client = texte(args, "client_code"), libelle = texte(args, "libelle", {.max = 100});
    const Row session = poste_de_vente::ouvrir(db, registre(db, contexte, args));
    return {{"id", tickets_attente::mettre(
                       db, {.session_id = session.entier("id"), .panier = panier, .client_code = client, .libelle = libelle})}};
}

Json paniers(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    Json tous = Json::array();
    // Asks for the session that is active and opens none, since this operation reads. Without one
    // the answer is an empty list and no error.
    if (const auto session = pos_model::session_active(db, registre(db, contexte, args)))
        for (const auto& a : tickets_attente::lister(db, session->entier("id")))
            tous.push_back({{"id", a.id},
                            {"libelle", a.libelle},
                            {"client_code", a.client_code},
                            {"client_nom", nom_client(db, a.client_code)},
                            {"nb_lignes", a.nb_lignes},
                            {"total_ttc", a.total_ttc},
                            {"date_creation", a.date_creation}});
    return {{"paniers", tous}};
}

Json reprendre(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::int64_t id = arguments::entier(args, "id");
    const Row session = poste_de_vente::ouvrir(db, registre(db, contexte, args));
    // The basket is recalled into the session of this phone's register, which is opened first
    // because its id is needed.
    const auto rappel = tickets_attente::rappeler(db, id, session.entier("id"));
    Json panier = Json::array();
    for (const LignePanier& l : rappel.panier) {
        if (l.conditionnement_id)  // a phone would sell one piece for one carton
            throw ErreurMetier(tr("Ce ticket contient un conditionnement : reprenez-le à la caisse."));
        // The discount and price are added when they are set and otherwise left out, never sent as
        // null.
        Json ligne = {{"article_code", l.article_code}, {"quantite", l.quantite}};
        if (l.remise) ligne["remise"] = *l.remise;
        if (l.prix_ttc) ligne["prix_ttc"] = *l.prix_ttc;
        panier.push_back(std::move(ligne));
    }
    return {{"panier", panier},
            {"client_code", rappel.client_code},
            {"libelle", rappel.libelle},
            {"client_nom", nom_client(db, rappel.client_code)}};
}

Json abandonner(DatabaseWorker& db, const Contexte&, const Json& args) {
    // The id is enough: neither register nor session is looked up.
    const std::int64_t id = arguments::entier(args, "id");
    tickets_attente::supprimer(db, id);
    return {{"id", id}};
}

// VOIR accepts LIST or CREATE, so a cashier without LIST still gets in, and tickets_visibles then
// narrows what he reads to his own sales.
const Operation::AuChoix VOIR = {{"tickets_pos", "LIST"}, {"tickets_pos", "CREATE"}}, VENDRE = {{"tickets_pos", "CREATE"}};
const std::vector<Module> COMPTOIR = {Module::POS};

}  // namespace

// What opens a session through poste_de_vente::ouvrir is marked ECRIT, while vente.paniers, which
// just looks for one, is LIT. Selling on credit asks for FACTURATION and not for COMPTOIR, which
// is why client_nomme and depot_de_vente test Module::POS themselves before they touch the till.
const std::vector<Operation> operations::VENTES = {
    {"vente.lire", lire, Operation::LIT, {VOIR}},
    {"vente.lister", lister, Operation::LIT, {VOIR}},
    {"vente.resume", resume, Operation::LIT, {VOIR}},
    {"vente.annuler", annuler, Operation::ECRIT, {{{"tickets_pos", "DELETE"}, {"entetes_documents", "UPDATE"}}}},
    {"vente.vendre_credit",
     vendre_a_credit,
     Operation::ECRIT,
     {VENDRE, {{"entetes_documents", "CREATE"}}, {{"reglements", "CREATE"}}},
     {Module::FACTURATION}},
    {"vente.mettre_de_cote", mettre_de_cote, Operation::ECRIT, {VENDRE}, COMPTOIR},
    {"vente.paniers", paniers, Operation::LIT, {VENDRE}, COMPTOIR},
    {"vente.reprendre", reprendre, Operation::ECRIT, {VENDRE}, COMPTOIR},
    {"vente.abandonner", abandonner, Operation::ECRIT, {VENDRE}, COMPTOIR},
};
