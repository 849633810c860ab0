// Money outside the till: wallets, expenses, what clients owe and what suppliers are owed.

#include "modules/reste_a_payer.h"
#include "passerelle/arguments.h"
#include "passerelle/operations.h"
#include "passerelle/tranche.h"
#include "services/documents/documents_comptes.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"
#include "utils/langues.h"

#include <cmath>

namespace {

using arguments::texte;
using documents_comptes::Condition;
using documents_comptes::Periode;
using tresorerie_service::Portefeuille;

const arguments::Texte REQUIS{.requis = true};

double montant(const Json& args) {
    // The optional is dereferenced without a test, so this call must not come back empty. The fee
    // in transfert, which may be missing, goes through value_or instead.
    return *arguments::nombre(args, "montant", true);
}

Periode periode(const Json& args) {
    return {arguments::jour(args, "debut"), arguments::jour(args, "fin")};
}

// Wallets ----------------------------------------------------------------------------------------------------------------

Json en_json(const Portefeuille& p) {
    return {{"code", p.code},
            {"libelle", p.libelle},
            {"type_paiement", p.type_paiement},
            {"est_actif", p.est_actif},
            {"solde", p.solde}};
}

/// The whole history of a wallet comes as one payment, which holds its balance.
Json soldes(DatabaseWorker& db, const Contexte&, const Json&) {
    Tranche tranche(db);
    Json tous = Json::array();
    for (const Portefeuille& p : tresorerie_service::portefeuilles(db, true)) {
        tous.push_back(en_json(p));
        // Sums of decimals in floating point rarely cancel out exactly, so a balance within a
        // billionth of zero counts as zero. The wallet is still listed in tous; it just gets no
        // carried payment.
        if (std::abs(p.solde) < 1e-9) continue;
        // The sign of the balance becomes the direction and the amount stays positive: -250 gives
        // a DECAISSEMENT of 250. The date in 1900 puts the line before real movements, and the
        // code in the number keeps one line apart from that of another wallet. Nothing is applied
        // or available, so the line can't be taken for money that still has to be set against an
        // invoice.
        tranche.report("reglements", {{"numero", "REPORT-" + p.code},
                                      {"type_reglement", "AUTRE"},
                                      {"sens", p.solde > 0 ? "ENCAISSEMENT" : "DECAISSEMENT"},
                                      {"date_reglement", "1900-01-01"},
                                      {"date_creation", "1900-01-01 00:00:00"},
                                      {"mode_paiement_code", p.code},
                                      {"montant", std::abs(p.solde)},
                                      {"montant_applique", 0},
                                      {"montant_disponible", 0},
                                      {"statut", "ENCAISSE"},
                                      {"notes", "Report"}});
    }
    return tranche.json({{"portefeuilles", tous}});
}

Json mouvements(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string mode = texte(args, "mode_code");
    const Periode quand = periode(args);
    const std::int64_t n = arguments::profondeur(args);
    // One condition for each source, as each has its own date column. The depth n is also given to
    // each source separately, so a reply may hold up to n tickets, n payments and n till
    // differences.
    Condition vendus, payes, ecarts;
    vendus.et("statut = 'VALIDE'").dans("date_ticket", quand);
    payes.dans("COALESCE(date_creation, date_reglement)", quand);
    ecarts.dans("date_constat", quand);
    if (!mode.empty()) {
        // A ticket may be paid in several ways. The subquery gives it once, where a join would
        // repeat it for each of its payments. The filter leaves ecarts alone: till differences
        // come back whatever mode was asked for.
        vendus.et("id IN (SELECT ticket_id FROM paiements_tickets_pos WHERE mode_paiement_code = ?)", {mode});
        payes.et("mode_paiement_code = ?", {mode});
    }
    Tranche tranche(db);
    tranche.tickets(vendus.sql, vendus.valeurs, "date_ticket DESC, numero DESC", n);
    tranche.reglements(payes.sql, payes.valeurs, "COALESCE(date_creation, date_reglement) DESC, numero DESC", n);
    const auto constates = tranche.lignes("ecarts_caisse", ecarts.sql, ecarts.valeurs, "date_constat DESC, id DESC", n);
    // The differences refer to their till session by id, so those sessions are added to the same
    // reply. The result of the call isn't needed here, since the rows stay in tranche.
    tranche.dans("sessions_caisse", "id", Tranche::colonne(constates, "session_caisse_id"));
    return tranche.json();
}

Json apport(DatabaseWorker& db, const Contexte&, const Json& args) {
    return {{"numero", tresorerie_service::apport(db, texte(args, "mode_code", REQUIS), montant(args), texte(args, "note"))}};
}

Json retrait(DatabaseWorker& db, const Contexte&, const Json& args) {
    return {{"numero", tresorerie_service::retrait(db, texte(args, "mode_code", REQUIS), montant(args), texte(args, "note"))}};
}

Json solde_de_depart(DatabaseWorker& db, const Contexte&, const Json& args) {
    return {{"numero", tresorerie_service::solde_de_depart(db, texte(args, "mode_code", REQUIS), montant(args))}};
}

Json transfert(DatabaseWorker& db, const Contexte&, const Json& args) {
    // One transfer gives two numbers, one for the wallet that is left and one for the wallet that
    // is reached. A missing fee counts as 0.
    const auto fait = tresorerie_service::transfert(db, texte(args, "de", REQUIS), texte(args, "vers", REQUIS), montant(args),
                                                    texte(args, "note"), arguments::nombre(args, "frais").value_or(0));
    return {{"sortie", fait.sortie}, {"entree", fait.entree}};
}

Json sans_mouvement(DatabaseWorker& db, const Contexte&, const Json& args) {
    // Compares a count of movements with zero and not the balance: a wallet that received 100 and
    // gave 100 has a balance of 0 but has moved.
    return {{"sans_mouvement", tresorerie_service::nombre_mouvements(db, texte(args, "mode_code", REQUIS)) == 0}};
}

Json portefeuille(DatabaseWorker& db, const Contexte&, const Json& args) {
    // Only the action is required here, because the others depend on it: renommer uses code and
    // libelle, changer_type uses code and type, supprimer the code alone. Whatever is missing
    // reaches the service as an empty text.
    const std::string faire = texte(args, "action", REQUIS), code = texte(args, "code"), libelle = texte(args, "libelle"),
                      type = texte(args, "type");
    // The return type has to be written out, as a lambda can't deduce one from a braced list. The
    // double braces make an object with one member, not an array.
    const auto reponse = [](const Json& p) -> Json { return {{"portefeuille", p}}; };
    if (faire == "ajouter") return reponse(en_json(tresorerie_service::ajouter_portefeuille(db, libelle, type, code)));
    if (faire == "renommer") return reponse(en_json(tresorerie_service::renommer_portefeuille(db, code, libelle)));
    if (faire == "activer")
        return reponse(en_json(tresorerie_service::activer_portefeuille(db, code, arguments::booleen(args, "actif", true))));
    if (faire == "changer_type") return reponse(en_json(tresorerie_service::changer_type_portefeuille(db, code, type)));
    // What gets past this line is a deletion. A new action has to be handled above it.
    if (faire != "supprimer") throw ErreurMetier::saisie(tr("Action inconnue."), "action", "inconnue");
    tresorerie_service::supprimer_portefeuille(db, code);
    return reponse(nullptr);
}

// Expenses ---------------------------------------------------------------------------------------------------------------

Json lire_depenses(DatabaseWorker& db, const Contexte&, const Json& args) {
    Tranche tranche(db);
    // A number takes precedence over period, category and depth. If no expense has it, the reply
    // is simply without rows and no error is raised.
    if (const std::string numero = texte(args, "numero"); !numero.empty()) {
        tranche.lignes("depenses", "numero = ?", {numero});
        return tranche.json();
    }
    Condition voulues;
    voulues.dans("date_depense", periode(args));
    if (const std::string categorie = texte(args, "categorie"); !categorie.empty()) voulues.et("categorie_code = ?", {categorie});
    std::optional<std::int64_t> n = arguments::profondeur(args);
    // Totals need every expense of the period: with a depth of 100 and 130 expenses, a sum over
    // the rows sent would miss 30. Without n, the query has no limit.
    if (arguments::booleen(args, "totaux")) n.reset();
    tranche.lignes("depenses", voulues.sql, voulues.valeurs, "date_depense DESC, numero DESC", n);
    return tranche.json();
}

Json enregistrer_depense(DatabaseWorker& db, const Contexte&, const Json& args) {
    // The members are evaluated in the order written, so when several required arguments are
    // missing, the category is reported first, then the amount, then the mode. Designated
    // initialisers must also keep the order in which the struct declares its members.
    return {{"numero", depenses_service::enregistrer(db, {.categorie_code = texte(args, "categorie_code", REQUIS),
                                                          .montant = montant(args),
                                                          .mode_code = texte(args, "mode_code", REQUIS),
                                                          .libelle = texte(args, "libelle"),
                                                          .jour = arguments::jour(args, "date"),
                                                          .note = texte(args, "note"),
                                                          .justificatif = texte(args, "justificatif")})}};
}

Json annuler_depense(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = texte(args, "numero", REQUIS);
    depenses_service::annuler(db, numero, texte(args, "motif"));
    return {{"numero", numero}};
}

Json creer_categorie(DatabaseWorker& db, const Contexte&, const Json& args) {
    const auto categorie = depenses_service::creer_categorie(db, texte(args, "libelle"));
    return {{"code", categorie.code}, {"libelle", categorie.libelle}};
}

// Clients and suppliers ----------------------------------------------------------------------------------------------------

struct Cote {
    // A reference, since the flux belongs to the service. It must refer to an object with static
    // storage, or CREDIT and DETTES could not be constexpr.
    const reglements_service::Flux& flux;
    // table is pasted into the SQL text, so it has to remain a constant of the code and never come
    // from args. argument is the key under which the phone names the party, and facture the
    // document type that payer_facture accepts.
    const char *table, *argument, *facture;
};
// The two sides differ by these four values alone. The functions below take one of them as a
// template parameter, so that each instance has the plain signature that Operation::Fonction asks
// for.
constexpr Cote CREDIT{reglements_service::ENCAISSEMENT, "clients", "client_code", "FACTURE_VENTE"};
constexpr Cote DETTES{reglements_service::DECAISSEMENT, "fournisseurs", "fournisseur_code", "FACTURE_ACHAT"};

bool voit_paiements() {
    // Asks for the full right. The variant for one's own records, which a_le_droit accepts at the
    // entrance of an operation, isn't enough here, because these queries don't filter by who made
    // a record.
    return rbac().can("reglements", "LIST") || rbac().can("reglements", "CREATE");
}
bool voit_pieces() {
    // Whoever sees payments also sees documents, because payments cite them.
    return voit_paiements() || rbac().can("entetes_documents", "LIST");
}

/// Invoices that still owe something.
std::string dues() {
    // A chain of AND without outer brackets or placeholders. It can follow another condition as it
    // is, but must be put in brackets before a NOT, as ajouter_tiers does, or the NOT would apply
    // to the first term alone.
    return "type_document IN (SELECT code FROM types_documents WHERE accept_payment = 1) AND type_document NOT IN (" +
           reste_a_payer::types_qui_rendent() + ") AND " + reste_a_payer::condition();
}

// The aliases are the column names of a document, so that a sum can be sent as one more row of the
// table. The paid part is derived: a total of 1000 with 400 remaining gives a montant_regle of
// 600.
constexpr const char* SOMMES_PIECES =
    "MIN(date_document) AS date_document, SUM(total_ttc) AS total_ttc, SUM(total_ttc - montant_restant) AS montant_regle,"
    " SUM(montant_restant) AS montant_restant";

/// What was done with one party: the latest, and the sums of what came before.
void ajouter_tiers(DatabaseWorker& db, Tranche& tranche, const Cote& cote, const std::string& code, std::int64_t n) {
    const std::string type = cote.flux.tiers_type;
    const auto tiers = db.fetch_one("SELECT id, raison_sociale FROM " + std::string(cote.table) + " WHERE code = ?", {code});
    if (!tiers) throw ErreurMetier::introuvable(tr("Fiche introuvable."));
    // The id alone isn't enough, since clients and suppliers are numbered in separate tables.
    // Queries that use this text need the two values of cle first, in this order.
    const std::string lui = "tiers_type = ? AND tiers_id = ?";
    const Params cle = {type, (*tiers)["id"]};
    // Columns that are the same on every summed row of this party. Each report works on a copy of
    // them and adds its own status.
    const Row et = {{"tiers_type", type}, {"tiers_id", (*tiers)["id"]}, {"tiers_nom", (*tiers)["raison_sociale"]}};
    std::vector<Row> pieces, payes;
    if (voit_pieces()) pieces = tranche.pieces(lui, cle, "date_document DESC, id DESC", n);
    if (voit_paiements()) {
        payes = tranche.reglements(lui, cle, "date_reglement DESC, id DESC", n);
        // A payment may refer to a document older than the n latest, which would then be missing
        // from the reply. Completion goes by the numbers found and not by the references, since a
        // reference may match no document.
        const auto citees = tranche.dans("entetes_documents", "numero", Tranche::colonne(payes, "reference_paiement"));
        tranche.completer_pieces(Tranche::colonne(citees, "numero"));
    }
    // Documents that still owe something are left out, as lire_tiers reports them for the whole
    // side; summed here too, they would count twice. With invoices of 300 and 200 settled and one
    // of 100 that still owes 40, the first two belong here and the third there. What remains has
    // nothing due, hence the status REGLE. Without the right to see documents, pieces is empty and
    // the sums go out without detail.
    tranche.reporter({.table = "entetes_documents",
                      .condition = lui + " AND " + reste_a_payer::comptes() + " AND NOT (" + dues() + ")",
                      .valeurs = cle,
                      .date = "date_document",
                      .par = {"type_document", "sens"},
                      .sommes = SOMMES_PIECES,
                      .et = Row(et).mettre("statut", "REGLE")},
                     pieces);
    // Cancelled and refused payments must be left out before summing, because a sum has a single
    // status and the phone could no longer take them off. Grouping by direction and mode keeps
    // money received apart from money given back, and one wallet apart from another.
    tranche.reporter({.table = "reglements",
                      .condition = lui + " AND statut NOT IN ('ANNULE', 'REFUSE')",
                      .valeurs = cle,
                      .date = "date_reglement",
                      .par = {"type_reglement", "sens", "mode_paiement_code"},
                      .sommes = "MIN(date_reglement) AS date_reglement, SUM(montant) AS montant,"
                                " SUM(montant_applique) AS montant_applique, SUM(montant_disponible) AS montant_disponible",
                      .et = Row(et).mettre("statut", "ENCAISSE")},
                     payes);
    // Tickets are tied to a client by code and not by tiers_id, so this has a condition and values
    // of its own. It also has its own rights: somebody who sees invoices but not tickets gets the
    // reply without this part.
    if (type == "CLIENT" && (rbac().can("tickets_pos", "LIST") || rbac().can("tickets_pos", "CREATE")))
        tranche.reporter({.table = "tickets_pos",
                          .condition = "client_code = ? AND statut = 'VALIDE' AND facture_numero IS NULL",  // else in its invoice
                          .valeurs = {code},
                          .par = {"client_code"},
                          .sommes = "MAX(session_caisse_id) AS session_caisse_id, MIN(date_ticket) AS date_ticket,"
                                    " SUM(total_ttc) AS total_ttc",
                          .et = {{"statut", "VALIDE"}}},
                         tranche.tickets("client_code = ?", {code}, "id DESC", n));
}

/// What everybody of this side still owes, and the party that was asked for.
template <const Cote& COTE>
Json lire_tiers(DatabaseWorker& db, const Contexte&, const Json& args) {
    // The latest 500 unpaid documents go out as rows and older ones as sums, which bounds the
    // reply without losing any debt. With 620 unpaid, 120 are summed.
    constexpr std::int64_t DUES = 500;
    Tranche tranche(db);
    const std::string condition = "tiers_type = ? AND " + dues();
    std::vector<Row> recentes;
    if (voit_pieces())
        recentes = tranche.lignes("entetes_documents", condition, {COTE.flux.tiers_type}, "date_document DESC, id DESC", DUES);
    // Without a code, the reply holds what is owed on this side and no history of a party.
    if (const std::string code = texte(args, COTE.argument); !code.empty())
        ajouter_tiers(db, tranche, COTE, code, arguments::profondeur(args));
    // Grouped by party, so that each keeps its own balance even when its documents are all too old
    // to be sent as rows. The earliest due date is kept, so a sum that holds one late invoice
    // still shows as late.
    tranche.reporter({.table = "entetes_documents",
                      .condition = condition,
                      .valeurs = {COTE.flux.tiers_type},
                      .date = "date_document",
                      .par = {"tiers_type", "tiers_id", "type_document", "sens"},
                      .sommes = "MIN(tiers_nom) AS tiers_nom, MIN(date_echeance) AS date_echeance, " + std::string(SOMMES_PIECES),
                      .et = {{"statut", "VALIDE"}}},
                     recentes);
    return tranche.json();
}

/// What a payment has changed: itself, and the documents that it settles or, cancelled, did.
Json apres_paiement(DatabaseWorker& db, const std::string& numero, const Params& soldees = {}) {
    Tranche tranche(db);
    tranche.reglements("numero = ?", {numero});
    // Empty after a new payment. After a cancellation it holds the documents that the payment had
    // settled, whose remaining amounts have changed again.
    tranche.dans("entetes_documents", "numero", soldees);
    return tranche.json({{"numero", numero}});
}

Json regler(DatabaseWorker& db, const Cote& cote, const Json& args, const std::string& tiers, const std::string& facture) {
    // Shared by both ways to pay. An empty facture means that the payer named no invoice. The
    // party isn't checked here: it comes from the arguments in payer and from the invoice itself
    // in payer_facture.
    const std::string numero = reglements_service::regler(db, cote.flux,
                                                          {.tiers_code = tiers,
                                                           .montant = montant(args),
                                                           .mode_code = texte(args, "mode_code", REQUIS),
                                                           .facture_numero = facture,
                                                           .note = texte(args, "note"),
                                                           .reference = texte(args, "reference"),
                                                           .jour = arguments::jour(args, "date")});
    return apres_paiement(db, numero);
}

template <const Cote& COTE>
Json payer(DatabaseWorker& db, const Contexte&, const Json& args) {
    return regler(db, COTE, args, texte(args, COTE.argument, REQUIS), {});
}

template <const Cote& COTE>
Json payer_facture(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = texte(args, "numero", REQUIS);
    // The join finds the code of the party, which the service asks for, from the id in the
    // invoice. The condition on tiers_type is essential: client 7 and supplier 7 are different
    // parties, and the id alone would match either. A number of another document type is reported
    // as not found.
    const auto facture =
        db.fetch_one("SELECT e.statut, e.montant_restant, t.code FROM entetes_documents e JOIN " + std::string(COTE.table) +
                         " t ON t.id = e.tiers_id WHERE e.numero = ? AND e.type_document = ? AND e.tiers_type = ?",
                     {numero, COTE.facture, COTE.flux.tiers_type});
    if (!facture) throw ErreurMetier::introuvable(tr("Facture introuvable."));
    if (facture->texte("statut") == "ANNULE") throw ErreurMetier(tr("La facture {numero} est annulée.", {{"numero", numero}}));
    // Nothing left, or less than nothing, is refused before the service is called. The amount
    // offered isn't compared with the remainder here.
    if (facture->reel("montant_restant") <= 0)
        throw ErreurMetier(tr("La facture {numero} est déjà payée.", {{"numero", numero}}));
    // The party is read from the invoice and not from the arguments, so a payment can't be booked
    // to one client for the invoice of another.
    return regler(db, COTE, args, facture->texte("code"), numero);
}

template <const Cote& COTE>
Json annuler_paiement(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = texte(args, "numero", REQUIS);
    Params soldees;
    // Read before the cancellation, since the links between payment and documents may not outlast
    // it. A payment that settled no document leaves the list empty.
    for (const Row& a : db.fetch_all("SELECT document_numero FROM affectations_reglements WHERE reglement_numero = ?", {numero}))
        soldees.push_back(a["document_numero"]);
    reglements_service::annuler(db, numero, texte(args, "motif"), &COTE.flux);
    return apres_paiement(db, numero, soldees);
}

// These lists must stay above ARGENT: globals of one file are initialised in the order in which
// they are defined, and the table copies them. Within one list, any single right is enough, so
// VOIR is met by somebody who may list payments or till sessions.
const Operation::AuChoix VOIR = {{"reglements", "LIST"}, {"sessions_caisse", "LIST"}};
const Operation::AuChoix PAYER = {{"reglements", "CREATE"}}, REPRENDRE = {{"reglements", "UPDATE"}};
const Operation::AuChoix CLIENTS = {{"clients", "LIST"}}, FOURNISSEURS = {{"fournisseurs", "LIST"}};

}  // namespace

// Rights in the outer braces add up: {CLIENTS, PAYER} asks for the list of clients and also for
// the creation of payments. The two lire operations of clients and suppliers ask only for the list
// of parties, because lire_tiers and ajouter_tiers then decide part by part what the user sees.
// Names must be unique over all the domains, or toutes throws.
const std::vector<Operation> operations::ARGENT = {
    {"tresorerie.soldes", soldes, Operation::LIT, {VOIR}},
    {"tresorerie.mouvements", mouvements, Operation::LIT, {VOIR}},
    {"tresorerie.sans_mouvement", sans_mouvement, Operation::LIT, {VOIR}},
    {"tresorerie.apport", apport, Operation::ECRIT, {PAYER}},
    {"tresorerie.retrait", retrait, Operation::ECRIT, {PAYER}},
    {"tresorerie.solde_de_depart", solde_de_depart, Operation::ECRIT, {PAYER}},
    {"tresorerie.transfert", transfert, Operation::ECRIT, {PAYER}},
    {"tresorerie.portefeuille",
     portefeuille,
     Operation::ECRIT,
     {{{"modes_paiement", "CREATE"}, {"modes_paiement", "UPDATE"}, {"modes_paiement", "DELETE"}}}},
    {"depenses.lire", lire_depenses, Operation::LIT, {VOIR}},
    {"depenses.enregistrer", enregistrer_depense, Operation::ECRIT, {{{"depenses", "CREATE"}}}},
    {"depenses.annuler", annuler_depense, Operation::ECRIT, {{{"depenses", "UPDATE"}}}},
    {"depenses.creer_categorie",
     creer_categorie,
     Operation::ECRIT,
     {{{"categories_depenses", "CREATE"}, {"depenses", "CREATE"}}}},
    {"credit.lire", lire_tiers<CREDIT>, Operation::LIT, {CLIENTS}},
    {"credit.encaisser", payer<CREDIT>, Operation::ECRIT, {CLIENTS, PAYER}},
    {"credit.payer_vente", payer_facture<CREDIT>, Operation::ECRIT, {CLIENTS, PAYER}},
    {"credit.annuler_paiement", annuler_paiement<CREDIT>, Operation::ECRIT, {CLIENTS, REPRENDRE}},
    {"dettes.lire", lire_tiers<DETTES>, Operation::LIT, {FOURNISSEURS}},
    {"dettes.payer", payer<DETTES>, Operation::ECRIT, {FOURNISSEURS, PAYER}},
    {"dettes.payer_achat", payer_facture<DETTES>, Operation::ECRIT, {FOURNISSEURS, PAYER}},
    {"dettes.annuler_paiement", annuler_paiement<DETTES>, Operation::ECRIT, {FOURNISSEURS, REPRENDRE}},
};
