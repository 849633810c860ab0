/*
 * Finds which documents the lines being entered come from, and links them line by line. `demander`
 * gathers what is open for the party, groups it by document and throws a `Question` when one of
 * them fits; `Question::repondre` writes the answer into the `Accord`, and `rattacher` splits the
 * lines over what the chosen sources have left. Returns follow the same path, from invoices and,
 * for sales, from tickets of the till. `deja_passe` looks for goods that two documents have both
 * moved, and `lier` ties a stored document to an order afterwards. Quantities are compared in base
 * units.
 */
#include "services/documents/provenance.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/marques.h"
#include "db/par_index.h"
#include "db/query_builder.h"
#include "modules/tiers_model.h"
#include "modules/types_documents.h"
#include "services/caisse/reglages_pos.h"
#include "services/documents/avoirs.h"
#include "services/documents/regles_documents.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/lots_service.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace provenance {

namespace {

// Quantities are multiplied and divided by coefficients on their way, so a rest below this counts
// as nothing.
constexpr double INFIME = 1e-6;
// Limits one query, not the whole: `vendues` may join invoices, the client's tickets and those of
// nobody, with up to 50 rows of each.
constexpr int PROPOSEES = 50;  // lines of the latest invoices

bool est_retour(std::string_view type) {
    return type.starts_with("RETOUR_");
}

// A line without id and number is new; SANS_ORIGINE takes stored ones too. Components of a kit are
// left out in both cases, because they follow their parent.
bool cherche(const LigneDocument& l, Lignes lesquelles) {
    const bool nouvelle = !l.id && !l.numero_ligne;
    return (nouvelle || lesquelles == Lignes::SANS_ORIGINE) && !l.origine_id && !l.article_code.empty() && !l.est_composant();
}

/// What a note has delivered is invoiced in another quantity: the rest has to leave, or has left after all.
bool change(const LigneDocument& l, const std::vector<LigneDocument>& stockees) {
    // Only a stored line marked `deja_livree` is looked up; for the others the answer is no. When
    // such a line is corrected from 10 to 12, `Rattachement` has to share it out again.
    const auto avant = l.deja_livree && l.id ? std::ranges::find(stockees, l.id, &LigneDocument::id) : stockees.end();
    return avant != stockees.end() && std::abs(avant->quantite_base() - l.quantite_base()) > INFIME;
}

std::string enumerer(const std::vector<Source>& sources) {
    std::vector<std::string> numeros;
    for (const Source& s : sources) numeros.push_back(s.numero);
    return joindre(numeros, ", ");
}

/// What was invoiced to this party; nothing is left of what was cancelled.
std::vector<Row> facturees(DatabaseWorker& db, const Row& entete, const std::set<std::string>& articles) {
    // In the order of the question marks: party, type of the source, then the articles. The set
    // isn't empty here, since `chercher` and `demander` leave earlier in that case.
    Params valeurs = {entete["tiers_type"], entete["tiers_id"], type_source(entete.texte("type_document"))};
    valeurs.insert(valeurs.end(), articles.begin(), articles.end());
    // What came back is converted to the unit of the sale: of 5 boxes of 12, 24 single pieces
    // returned make 2 boxes, and 3 are left. Rows with nothing left are kept, as `deja_revenu`
    // needs them to tell a sale that came back from no sale at all.
    return db.fetch_all(
        "SELECT e.numero, e.date_document, l.article_code, l.designation, l.coefficient_stock, CASE WHEN e.statut = 'ANNULE' THEN"
        " 0 ELSE l.quantite_commandee - COALESCE((SELECT SUM(r.quantite_commandee * r.coefficient_stock / l.coefficient_stock)"
        " FROM lignes_documents r JOIN entetes_documents d ON d.numero = r.document_numero WHERE r.ligne_origine_id = l.id"
        " AND d.type_document IN ('RETOUR_VENTE', 'RETOUR_ACHAT') AND d.statut <> 'ANNULE' AND d.deleted = 0), 0) END AS reste"
        " FROM entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero WHERE e.tiers_type = ?"
        " AND e.tiers_id = ? AND e.type_document = ? AND e.statut <> 'BROUILLON' AND e.deleted = 0 AND e.archive = 0"
        " AND +l.ligne_parent_id IS NULL AND l.article_code IN (" +
            marques(articles.size()) + ") ORDER BY e.date_document DESC, e.id DESC",
        valeurs, {PROPOSEES, {}});
}

std::string code_client(DatabaseWorker& db, const Row& entete) {
    return db.fetch_scalar("SELECT code FROM clients WHERE id = ?", {entete["tiers_id"]}).texte();
}

/// What the till sold to this client, or to nobody in particular, and no invoice carries yet.
std::vector<Row> au_comptoir(DatabaseWorker& db, const std::string& client, const std::set<std::string>& articles) {
    // The marks of the articles stand before that of the client in the text, so the values do too.
    // An empty client adds no value, since the query then says IS NULL.
    Params valeurs(articles.begin(), articles.end());
    if (!client.empty()) valeurs.emplace_back(client);
    // Where each sale is invoiced, few tickets have no invoice; elsewhere an article is quicker to follow.
    const bool rares = !client.empty() || reglages_pos::mode_facturation(db) != reglages_pos::TICKET;
    // The `+` keeps an index from serving one of the two conditions, and `rares` chooses which:
    // that of the article when few tickets lack an invoice, else that of `facture_numero`.
    return db.fetch_all(std::string("SELECT t.numero, t.date_ticket AS date_document, l.article_code, l.designation,"
                                    " l.coefficient_stock, CASE WHEN t.statut = 'ANNULE' THEN 0 ELSE l.quantite END AS reste"
                                    " FROM lignes_tickets_pos l JOIN tickets_pos t ON t.id = l.ticket_id WHERE ") +
                            (rares ? "+" : "") + "l.article_code IN (" + marques(articles.size()) + ") AND " +
                            (rares ? "" : "+") + "t.facture_numero IS NULL AND t.client_code " +
                            (client.empty() ? "IS NULL" : "= ?") + " ORDER BY l.id DESC",
                        valeurs, {PROPOSEES, {}});
}

bool il_en_reste(const std::vector<Row>& lignes) {
    return std::ranges::any_of(lignes, [](const Row& l) { return l.reel("reste") > INFIME; });
}

// Invoices come first; tickets join them only for a sales return, with the till's module open.
// Those of nobody are added when nothing is left of all the others, or when the client is the
// till's own counter client.
std::vector<Row> vendues(DatabaseWorker& db, const Row& entete, const std::set<std::string>& articles) {
    auto lignes = facturees(db, entete, articles);
    if (entete.texte("type_document") != "RETOUR_VENTE" || !modules_optionnels::module_ouvert(db, Module::POS)) return lignes;
    const std::string client = code_client(db, entete);
    std::ranges::move(au_comptoir(db, client, articles), std::back_inserter(lignes));
    if (!il_en_reste(lignes) || client == reglages_pos::lire(db).client_comptoir)
        std::ranges::move(au_comptoir(db, {}, articles), std::back_inserter(lignes));
    return lignes;
}

/// The document of this number, or the invoice of the ticket that has it.
std::optional<Row> trouver(DatabaseWorker& db, std::string_view numero) {
    // A ticket without invoice gives nothing here; `ticket_sans_facture` is for those.
    const auto lire = [&](const Value& numero) { return db.table("entetes_documents").where("numero", "=", numero).first(); };
    if (auto piece = lire(numero)) return piece;
    const auto ticket = db.table("tickets_pos").where("numero", "=", numero).first();
    return ticket && !ticket->est_vide("facture_numero") ? lire((*ticket)["facture_numero"]) : std::nullopt;
}

/// A ticket that no invoice carries yet, of this client or of nobody in particular.
std::optional<Row> ticket_sans_facture(DatabaseWorker& db, const Row& entete, std::string_view numero) {
    if (entete.texte("type_document") != "RETOUR_VENTE") return {};
    auto ticket = db.table("tickets_pos").where("numero", "=", numero).first();
    // A ticket in the name of another client is turned down, even if its number is right.
    return ticket && ticket->est_vide("facture_numero") &&
                   (ticket->est_vide("client_code") || ticket->texte("client_code") == code_client(db, entete))
               ? std::move(ticket)
               : std::nullopt;
}

/// Why this can't come back once more, ready to show: all that was sold of it did. Empty when something is left, or nobody knows
/// of a sale.
std::string deja_revenu(const std::vector<Row>& vendues, const std::set<std::string>& articles) {
    // The first article that was sold and has nothing left gives the message, with the number of
    // its first row, thus of its latest invoice when it has one. An article without any sale is
    // passed over.
    for (const std::string& article : articles) {
        std::vector<Row> siennes = vendues;
        std::erase_if(siennes, [&](const Row& l) { return l.texte("article_code") != article; });
        if (!siennes.empty() && !il_en_reste(siennes))
            return tr("« {designation} » a déjà été rendu en entier : voyez {numero}.",
                      {{"designation", siennes.front()["designation"]}, {"numero", siennes.front()["numero"]}});
    }
    return {};
}

}  // namespace

// An order qualifies as soon as one article was delivered beyond what was invoiced.
bool Source::a_facturer() const {
    return bon || std::ranges::any_of(articles, [](const Article& a) { return a.livree > 0; });
}

// The base class is built first, so `enumerer` reads the sources before the member initialiser
// moves them away. There must be at least one source, because `vraisemblables` looks at the first.
Question::Question(const std::string& message, Quoi quoi)
    : RefusDocument(PROVENANCE, message, {{"provenance", enumerer(quoi.sources)}}),
      sources(std::move(quoi.sources)),
      offertes(std::move(quoi.offertes)),
      tapees(std::move(quoi.tapees)),
      retour(quoi.retour),
      certaine(quoi.certaine) {}

// How many sources, from the first on, are likely. For an invoice it is one if `certaine`, else
// none. Otherwise the rests are taken off what was typed until it is exactly used up: 10 typed
// against 6 and 4 gives 2. When they never match, as with 6 and 5, the first alone counts.
std::size_t Question::vraisemblables() const {
    if (sources.front().facture) return certaine;
    Quantites restent = tapees;
    for (std::size_t i = 0; i < sources.size(); ++i) {
        for (const Source::Article& a : sources[i].articles) restent[a.code] -= a.reste;
        if (std::ranges::all_of(restent, [](const auto& r) { return std::abs(r.second) < INFIME; })) return i + 1;
    }
    return 1;
}

void Question::repondre(Accord& accord, const std::set<std::string>& choisies) const {
    for (const std::string& numero : choisies) accord.provenances[numero] = true;
    // With nothing chosen this stays empty, no article counts as missing, and all that was offered
    // is refused below.
    Quantites restent = choisies.empty() ? Quantites() : tapees;
    for (const Source& s : sources)
        if (choisies.contains(s.numero))
            for (const Source::Article& a : s.articles) restent[a.code] -= a.reste;
    const auto manque = [&](const Source::Article& a) {
        const auto reste = restent.find(a.code);
        return reste != restent.end() && reste->second > INFIME;
    };
    // A document that wasn't chosen stays without answer while it holds an article still missing.
    // With 10 typed and 6 in the chosen one, another with the same article isn't refused, and
    // `demander` can come back to it.
    for (const Source& s : offertes)
        if (!choisies.contains(s.numero) && std::ranges::none_of(s.articles, manque)) accord.provenances[s.numero] = false;
}

// Invoices and notes both come from an order, returns from an invoice. Other types have no source
// and give an empty text.
std::string_view type_source(std::string_view type) {
    if (type == "FACTURE_VENTE" || type == "BON_LIVRAISON_CLI") return "BON_COMMANDE_CLI";
    if (type == "FACTURE_ACHAT" || type == "BON_RECEPTION") return "BON_COMMANDE_FOU";
    if (type == "RETOUR_VENTE") return "FACTURE_VENTE";
    if (type == "RETOUR_ACHAT") return "FACTURE_ACHAT";
    return {};
}

/// As `idx_commandes_ouvertes` has it, to the letter.
static constexpr const char* OUVERTE =
    "e.type_document IN ('BON_COMMANDE_CLI', 'BON_COMMANDE_FOU') AND e.statut NOT IN ('ANNULE', 'TRANSFORME', 'LIVRE')"
    " AND e.deleted = 0 AND e.archive = 0";

static bool est_facture(const Row& entete) {
    return types_documents::est_facture(entete.texte("type_document"));
}

// Counts from the greater of ordered and delivered. Ordered 10, delivered 12, invoiced 8: an
// invoice finds 4 left, all of them delivered, and a note finds 12 - 12 = 0. The oldest orders
// come first.
static ::Question question_commandes(const Row& entete) {
    return {std::string(
                "SELECT e.numero, e.date_document, l.article_code, l.designation, l.coefficient_stock,"
                " CASE WHEN l.quantite_livree > l.quantite_commandee THEN l.quantite_livree ELSE l.quantite_commandee END - ") +
                (est_facture(entete) ? "l.quantite_facturee AS reste, l.quantite_livree - l.quantite_facturee AS livree"
                                     : "l.quantite_livree AS reste") +
                " FROM entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero WHERE e.tiers_type = ?"
                " AND e.tiers_id = ? AND e.type_document = ? AND " +
                OUVERTE + " AND +l.ligne_parent_id IS NULL AND l.article_code IS NOT NULL ORDER BY e.date_document, e.id",
            {entete["tiers_type"], entete["tiers_id"], type_source(entete.texte("type_document"))}};
}

/// The other document that the same goods may pass with; empty for those that pass alone.
static std::string_view pendant(std::string_view type) {
    // Works both ways: an invoice leads to its kind of note and that note back to the invoice, for
    // sales and for purchases.
    return type == "FACTURE_VENTE"       ? "BON_LIVRAISON_CLI"
           : type == "BON_LIVRAISON_CLI" ? "FACTURE_VENTE"
           : type == "FACTURE_ACHAT"     ? "BON_RECEPTION"
           : type == "BON_RECEPTION"     ? "FACTURE_ACHAT"
                                         : "";
}

// `question_passees` looks six months back for notes to invoice, and one month for invoices that a
// note may go with. The search for goods moved twice uses one month too.
constexpr int UN_MOIS = 31, SIX_MOIS = 184;  // in days

/// These columns of the lines of such documents that have moved goods for the same party, so many days before this one or since,
/// the latest first. Nothing is known of who passes by.
static ::Question question_pendants(DatabaseWorker& db, const Row& entete, int jours, const std::string& colonnes,
                                    const std::string& condition, const Params& valeurs = {}) {
    // `valeurs` fills the marks of `condition`, which comes after all the others in the text.
    // `colonnes` must have no mark: it stands first and would shift every value.
    const bool vente = entete.texte("tiers_type") == "CLIENT";
    // An unreadable date falls back to today. Only the past is bounded: for a document of 31 May,
    // one month reaches back to 30 April, and later documents all count.
    const Date jour = Date::lire(entete.texte("date_document").substr(0, 10)).value_or(Date::aujourdhui());
    Params toutes = {entete["tiers_type"], entete["tiers_id"],
                     tiers_model::DE_PASSAGE[vente ? tiers_model::CLIENT : tiers_model::FOURNISSEUR],
                     jour.plus_jours(-jours).texte(), pendant(entete.texte("type_document"))};
    toutes.insert(toutes.end(), valeurs.begin(), valeurs.end());
    // For a passing party, or the counter client of the till, the inner SELECT finds no id, and a
    // comparison with null leaves no rows.
    return {"SELECT e.numero, e.date_document, l.article_code, l.designation, l.coefficient_stock, " + colonnes + " FROM " +
                par_index(db, "entetes_documents e", "idx_entetes_tiers_date") +
                " JOIN lignes_documents l ON l.document_numero = e.numero WHERE e.tiers_type = ? AND e.tiers_id = (SELECT t.id "
                "FROM " +
                (vente ? "clients" : "fournisseurs") + " t WHERE t.id = ? AND t.code <> ?" +
                (vente ? " AND t.code <> COALESCE((SELECT MAX(o.pos_client_comptoir_code) FROM options_logiciel o), '')" : "") +
                ") AND e.date_document >= ? AND e.type_document = ? AND e.impact_stock = 1 AND e.statut " +
                // An invoice that waits for its money has moved its goods.
                (est_facture(entete) ? "NOT IN ('ANNULE', 'BROUILLON')" : "<> 'ANNULE'") +
                " AND e.deleted = 0 AND e.archive = 0 AND l.quantite_livree > 0 AND " + condition +
                " ORDER BY e.date_document DESC, e.id DESC",
            toutes};
}

/// What notes have moved and no invoice bills, though it comes late; those that deliver an order are billed with it. For a note,
/// what invoices have moved lately and no note names; what came back had been on one first.
static ::Question question_passees(DatabaseWorker& db, const Row& entete) {
    // Sums in base units what lines of such types have taken from this one; the text around it
    // divides by the line's own coefficient, to compare with `quantite_livree`.
    const auto pris = [](const char* types) {
        // Firebird takes a sum that names the line outside for one of that line.
        return std::string(
                   "COALESCE((SELECT SUM(f.quantite_commandee * f.coefficient_stock) FROM lignes_documents f JOIN"
                   " entetes_documents d ON d.numero = f.document_numero WHERE f.ligne_origine_id = l.id AND d.statut <>"
                   " 'ANNULE' AND d.deleted = 0 AND d.type_document LIKE '") +
               types + "'), 0)";
    };
    // The number of the quote is read along, as its notes are billed through it in
    // `lignes_en_attente`. `ligne_origine_id` lets the same function drop the notes that deliver
    // an order.
    if (est_facture(entete))
        return question_pendants(db, entete, SIX_MOIS,
                                 "e.type_document AS passee_par, l.quantite_livree - " + pris("FACTURE_%") +
                                     " / l.coefficient_stock AS reste, l.ligne_origine_id, (SELECT d.numero FROM"
                                     " lignes_documents o JOIN entetes_documents d ON d.numero = o.document_numero WHERE o.id ="
                                     " l.ligne_origine_id AND d.type_document = 'DEVIS_PROFORMA' AND d.statut <> 'ANNULE' AND"
                                     " d.deleted = 0 AND d.archive = 0 AND d.tiers_id = e.tiers_id) AS devis",
                                 "e.deja_facture = 0 AND +l.ligne_parent_id IS NULL AND l.article_code IS NOT NULL");
    // Two rests are read, because a return may concern goods that a note has named already. Of 10
    // invoiced, 4 on a note leave 6 and 5 returned leave 5; `lignes_en_attente` keeps the smaller,
    // 5.
    return question_pendants(db, entete, UN_MOIS,
                             "e.type_document AS passee_par, l.quantite_livree - " + pris("BON_%") +
                                 " / l.coefficient_stock AS reste, l.quantite_livree - " + pris("RETOUR_%") +
                                 " / l.coefficient_stock AS gardee",
                             "+l.ligne_parent_id IS NULL AND l.article_code IS NOT NULL");
}

// The order is relied on: `lignes_en_attente` takes the first for orders and the last for what has
// passed.
std::vector<::Question> questions(DatabaseWorker& db, const Row& entete) {
    return {question_commandes(entete), question_passees(db, entete)};
}

/// Of a quote, what its notes have delivered and nobody has invoiced is billed with it.
static void ajouter_devis(DatabaseWorker& db, const Row& bon, std::vector<Row>& lignes) {
    // The date is that of one note, but the quantity is read from the quote as a whole.
    for (const restes::Ligne& l : restes::lire(db, bon["devis"]))
        if (l.livree_a_facturer() > 0 && !l.ligne.est_vide("article_code"))
            lignes.push_back({{"numero", bon["devis"]},
                              {"date_document", bon["date_document"]},
                              {"article_code", l.ligne["article_code"]},
                              {"designation", l.ligne["designation"]},
                              {"coefficient_stock", l.ligne["coefficient_stock"]},
                              {"passee_par", "DEVIS_PROFORMA"},
                              {"reste", l.livree_a_facturer()}});
}

/// The rows of them all, in one journey.
static std::vector<Row> lignes_en_attente(DatabaseWorker& db, const Row& entete, bool bons = true) {
    auto posees = questions(db, entete);
    if (!bons) posees.resize(1);
    db.prevoir(posees);
    std::vector<Row> lignes = db.fetch_all(posees.front());
    if (!bons) return lignes;
    // One note stands for its quote: `ajouter_devis` reads the whole quote, and doing so for each
    // of its notes would count the goods several times.
    std::map<std::string, Row> devis;
    for (Row& l : db.fetch_all(posees.back())) {
        const double reste = l.contient("gardee") ? std::min(l.reel("reste"), l.reel("gardee")) : l.reel("reste");
        // An invoice leaves out notes that have an origin: the order behind them already shows
        // these goods as delivered and not billed.
        if (!l.est_vide("devis"))
            devis.emplace(l.texte("devis"), l);
        else if (reste > INFIME && (!est_facture(entete) || l.est_vide("ligne_origine_id")))
            lignes.push_back(l.mettre("reste", reste));
    }
    for (const auto& [numero, bon] : devis) ajouter_devis(db, bon, lignes);
    return lignes;
}

bool rien_n_attend(DatabaseWorker& db, const Row& entete) {
    return lignes_en_attente(db, entete).empty();
}

/// By document, in their order.
static std::vector<Source> grouper(const std::vector<Row>& lignes) {
    // The rows of one document must follow each other, because a number is compared with the last
    // source alone. The flags come from its first row that has something left.
    std::vector<Source> sources;
    for (const Row& l : lignes) {
        const double reste = l.reel("reste") * coefficient_stocke(l);
        if (reste <= INFIME) continue;
        if (sources.empty() || sources.back().numero != l.texte("numero"))
            sources.push_back(
                {.numero = l.texte("numero"),
                 .jour = l.texte("date_document").substr(0, 10),
                 .bon = types_documents::est_bon(l.texte("passee_par")) || l.texte("passee_par") == "DEVIS_PROFORMA",
                 .devis = l.texte("passee_par") == "DEVIS_PROFORMA",
                 .facture = types_documents::est_facture(l.texte("passee_par"))});
        auto& les_siens = sources.back().articles;
        // An article on several lines of a document adds up to one entry: 2 boxes of 12 and 3
        // pieces make 27.
        auto connu = std::ranges::find(les_siens, l.texte("article_code"), &Source::Article::code);
        if (connu == les_siens.end())
            connu = les_siens.insert(les_siens.end(), {l.texte("article_code"), l.texte("designation")});
        connu->reste += reste;
        // A line invoiced beyond its delivery has a negative value here, which must not eat into
        // that of another line.
        connu->livree += std::max(0.0, l.reel("livree") * coefficient_stocke(l));
    }
    return sources;
}

/// Those of most of these articles come first; among them those that have moved just as much as is typed, then what notes have
/// moved and nobody has invoiced. An invoice that has moved another quantity comes last: it may be another delivery.
static std::vector<Source> grouper(std::vector<Row> lignes, const Quantites& articles) {
    // The other articles go out before the grouping, so that the size of a source counts typed
    // articles only, and `articles.at` below finds each code.
    std::erase_if(lignes, [&](const Row& l) { return !articles.contains(l.texte("article_code")); });
    auto sources = grouper(lignes);
    std::ranges::stable_sort(sources, std::greater<>(), [&](const Source& s) {
        const auto exactes = std::ranges::count_if(s.articles, [&](const Source::Article& a) {
            return std::abs((s.passee() ? a.reste : a.livree) - articles.at(a.code)) < INFIME;
        });
        // The largest pair comes first. With the same number of articles, exact matches rank from
        // 2 up, goods to bill get 1, others 0, and an invoice without an exact match -1. The sort
        // is stable, so equal ones keep the order of their rows.
        return std::pair(s.articles.size(), exactes ? 1 + exactes : s.facture ? -1 : s.a_facturer());
    });
    return sources;
}

/// The first one is the invoice of this note, as far as one can tell: the only one that has such goods, a few days old, and just
/// as much of them. Who buys the same each week has another one every time.
static bool est_la_sienne(const Row& entete, const std::vector<Source>& sources, const Quantites& articles) {
    constexpr int UNE_SEMAINE = 7;
    const Source& s = sources.front();
    const auto jour = Date::lire(entete.texte("date_document").substr(0, 10)), la_sienne = Date::lire(s.jour);
    // All typed articles have to be there in the same quantity, with no second invoice among the
    // candidates. Six days from the invoice to the note pass, seven don't; an unreadable date
    // means no.
    return s.facture && std::ranges::count_if(sources, &Source::facture) == 1 && s.articles.size() == articles.size() &&
           std::ranges::all_of(s.articles, [&](const auto& a) { return std::abs(a.reste - articles.at(a.code)) < INFIME; }) &&
           jour && la_sienne && *jour - *la_sienne < UNE_SEMAINE;
}

// Lines of the same article are added, so that the search sees the whole quantity typed: 1 box of
// 12 and 5 pieces count as 17.
static Quantites articles_de(const std::vector<LigneDocument>& lignes, Lignes lesquelles) {
    Quantites articles;
    for (const LigneDocument& l : lignes)
        if (cherche(l, lesquelles)) articles[l.article_code] += l.quantite_base();
    return articles;
}

static std::set<std::string> codes(const Quantites& articles) {
    const auto cles = std::views::keys(articles);
    return {cles.begin(), cles.end()};
}

// Lists the candidates without asking anything. Unlike `demander`, it doesn't take out what was
// answered or linked before.
std::vector<Source> chercher(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& lignes, Lignes lesquelles) {
    const auto articles = articles_de(lignes, lesquelles);
    if (articles.empty()) return {};
    return grouper(
        est_retour(entete.texte("type_document")) ? vendues(db, entete, codes(articles)) : lignes_en_attente(db, entete),
        articles);
}

// Nothing is ranked here, as no typed article is there to compare with: orders come first, then
// what has passed, then the quotes behind it.
std::vector<Source> en_attente(DatabaseWorker& db, const Row& entete) {
    return grouper(lignes_en_attente(db, entete));
}

// Prepares an invoice for each named ticket that has none, and `facturer` writes them later. The
// list is rebuilt at each call, so a ticket that is no longer named loses its prepared invoice.
// The result tells whether one is left to write.
bool Tickets::preparer(DatabaseWorker& db, const Row& entete, const std::set<std::string>& documents) {
    decltype(factures_) voulues;
    for (const std::string& numero : documents) {
        auto ticket = ticket_sans_facture(db, entete, numero);
        if (const std::string lu = majuscules(numero); !ticket && lu != numero)
            ticket = ticket_sans_facture(db, entete, lu);  // from a receipt
        if (!ticket) continue;
        const DroitQuiSuit du_retour("entetes_documents");
        const auto connue = factures_.find(numero);  // its numbers are taken already
        voulues.emplace(numero,
                        connue != factures_.end()
                            ? connue->second
                            : factures_tickets::preparer(db, std::vector{ticket->entier("id")}, code_client(db, entete)).front());
    }
    factures_ = std::move(voulues);
    return !factures_.empty();
}

void Tickets::facturer(DatabaseWorker& db) const {
    std::vector<std::string> constat;  // what was sold stays so
    for (const auto& [numero, facture] : factures_)
        if (!trouver(db, numero))  // else another station has just made it
            factures_tickets::ecrire(db, facture, {.constat = &constat});
}

// Refuses when the source has nothing more of these articles and another document took it. A
// single line with something left is enough to pass.
void exiger_un_reste(DatabaseWorker& db, const Row& entete, const std::string& numero, const std::vector<LigneDocument>& lignes,
                     Lignes lesquelles) {
    const auto articles = articles_de(lignes, lesquelles);
    const std::string lui = entete.texte("numero");
    std::string epuisee, par;
    for (restes::Ligne& l : restes::lire(db, numero)) {
        if (!articles.contains(l.ligne.texte("article_code"))) continue;
        // What this document took itself goes out first; else saving it again would find the
        // source used up by its own lines.
        std::erase_if(l.prises, [&](const restes::Prise& p) { return p.numero == lui; });
        if ((est_facture(entete) ? l.a_facturer() : l.a_livrer()) > 0) return;
        epuisee = l.ligne.texte("designation");
        for (const restes::Prise& p : l.prises)
            if (p.numero != numero) par = p.numero;
    }
    // With nothing left but no other document to name, there is no refusal here.
    if (par.empty()) return;
    throw RefusDocument(RefusDocument::REFUS_METIER,
                        tr("{numero} n'a plus rien de « {designation} » : {autre} l'a déjà pris. Rien n'a été enregistré.",
                           {{"numero", numero}, {"designation", epuisee}, {"autre", par}}),
                        {{"provenance", "epuisee"}});
}

// Returns the number to keep, which may differ from the one given: a ticket gives the number of
// its invoice, and a number in small letters is tried again in capitals. An invoice found through
// its ticket goes through the same tests of state, party and type.
std::string exiger(DatabaseWorker& db, const Row& entete, const std::string& numero) {
    const auto source = trouver(db, numero);
    if (const std::string lu = majuscules(numero); !source && lu != numero) return exiger(db, entete, lu);  // from a receipt
    if (!source || source->texte("statut") == "ANNULE" || (*source)["tiers_id"] != entete["tiers_id"] ||
        !restes::donne(source->texte("type_document"), entete.texte("type_document")))
        throw RefusDocument(RefusDocument::SAISIE, tr("Cette pièce ne vient pas de {numero}.", {{"numero", numero}}),
                            {{"provenance", "impossible"}});
    return source->texte("numero");
}

// Compares invoices, not the names given: a ticket and the invoice that carries it count as one.
// Numbers that lead to no document are compared in capitals.
void exiger_une_facture(DatabaseWorker& db, const std::set<std::string>& documents) {
    std::set<std::string> factures;
    for (const std::string& numero : documents) {
        const auto facture = trouver(db, numero);
        factures.insert(facture ? facture->texte("numero") : majuscules(numero));
    }
    if (factures.size() > 1)
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            tr("Un retour ne rend qu'une facture : faites-en un pour chacune ({pieces}).",
                               {{"pieces", joindre({factures.begin(), factures.end()}, ", ")}}));
}

// There are three ways out: true when there is nothing to ask, false when nothing at all is open
// for a document that isn't a return, and a throw when the user has to answer or the entry is
// refused.
bool demander(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& lignes, const Accord& accord,
              const std::set<std::string>& connues, Lignes lesquelles) {
    const auto articles = articles_de(lignes, lesquelles);
    if (accord.constat || articles.empty()) return true;
    const bool retour = est_retour(entete.texte("type_document"));
    // The origin in the header goes first, else the first document accepted. For a return, goods
    // that still look for an origin although an invoice is named are refused below.
    std::string nommee = entete.texte("document_origine_numero");
    for (const auto& [numero, oui] : accord.provenances)
        if (oui && nommee.empty()) nommee = numero;
    if (const auto facture = retour && !nommee.empty() ? trouver(db, nommee) : std::nullopt)
        throw RefusDocument(
            RefusDocument::REFUS_METIER,
            tr("Il ne reste rien de « {designation} » à rendre sur {numero}. Ce qui vient d'une autre facture demande "
               "un autre retour.",
               {{"designation", std::ranges::find(lignes, articles.begin()->first, &LigneDocument::article_code)->designation},
                {"numero", (*facture)["numero"]}}));
    // An empty name among the answers settles the question for all documents at once.
    if (accord.provenances.contains("")) return true;
    // With `DEJA_PASSE` in `malgre`, only orders are looked at, without the notes or invoices that
    // have moved goods.
    const auto ouvertes = retour ? vendues(db, entete, codes(articles))
                                 : lignes_en_attente(db, entete, !accord.malgre.contains(RefusDocument::DEJA_PASSE));
    auto sources = grouper(ouvertes, articles);
    std::erase_if(sources, [&](const Source& s) { return connues.contains(s.numero) || accord.provenances.contains(s.numero); });
    if (sources.empty()) {
        if (retour) accord.opposer(RefusDocument::RENDU_DE_TROP, deja_revenu(ouvertes, codes(articles)));
        return retour || !ouvertes.empty();
    }
    // The message speaks of the first article of the best source; `grouper` never makes a source
    // without an article.
    const Source::Article& premier = sources.front().articles.front();
    const ChampsTr champs = {{"designation", premier.designation},
                             {"pieces", enumerer(sources)},
                             {"numero", sources.front().numero},
                             {"date", fmt_date(sources.front().jour)},
                             {"quantite", affichage::quantite(premier.reste)}};
    const std::string autres = sources.size() > 1 ? " " + tr("Autres pièces possibles : {pieces}.",
                                                             {{"pieces", enumerer({sources.begin() + 1, sources.end()})}})
                                                  : "";
    // Grouped again without the filter by article, so that notes holding none of the typed
    // articles can be offered beside the likely ones.
    auto offertes = grouper(ouvertes);
    // The rank among the likely sources, or their number for a document that isn't one of them.
    const auto place = [&](const Source& s) { return std::ranges::find(sources, s.numero, &Source::numero) - sources.begin(); };
    const bool bons = std::ranges::any_of(sources, &Source::bon), certaine = est_la_sienne(entete, sources, articles);
    // A document outside `sources` remains only if one of these is a note, and if it is a note
    // itself that was neither answered nor linked.
    std::erase_if(offertes, [&](const Source& s) {
        return place(s) == std::ssize(sources) &&
               (!bons || !s.bon || connues.contains(s.numero) || accord.provenances.contains(s.numero));
    });
    // The likely ones come first in their order; the others share one rank and stay as the rows
    // gave them.
    std::ranges::stable_sort(offertes, {}, place);
    throw Question(retour ? tr("« {designation} » a été facturé : {pieces}. Dites quelle facture revient.", champs)
                   : sources.front().facture
                       ? tr("« {designation} » × {quantite} : déjà livré avec la facture {numero} du {date}. Dites si ce bon lui "
                            "correspond.",
                            champs) +
                             autres
                   : sources.front().bon
                       ? tr("« {designation} » est déjà livré par {pieces}, sans facture. Dites si c'est celle-ci.", champs)
                       : tr("« {designation} » est attendu sur {pieces}. Dites si cette pièce livre cette commande.", champs),
                   {std::move(sources), std::move(offertes), articles, retour, certaine});
}

// The same goods twice -----------------------------------------------------------------------------------------

namespace {

/// What a document has moved, by article.
struct Passage {
    std::string numero, jour;
    struct Marchandise {
        std::string designation;
        double quantite = 0;  // in base units
        bool liee = false;    // to an order or a quote
    };
    std::map<std::string, Marchandise> marchandises = {};

    /// What both have moved in the same quantity, unless each did it for an order of its own.
    std::vector<std::string> communes(const Passage& autre) const {
        // In base units, 2 boxes of 12 match 24 pieces. An article linked on one side alone still
        // counts as common; only a link on both sides excuses it.
        std::vector<std::string> communes;
        for (const auto& [article, m] : marchandises)
            if (const auto sienne = autre.marchandises.find(article); sienne != autre.marchandises.end() &&
                                                                      std::abs(sienne->second.quantite - m.quantite) < INFIME &&
                                                                      !(m.liee && sienne->second.liee))
                communes.push_back("« " + m.designation + " » × " + affichage::quantite(m.quantite));
        return communes;
    }
};

// As in `grouper`, the rows of one document have to follow each other. Lines of one article are
// added, and a single linked line marks the whole article as linked.
std::vector<Passage> passages(const std::vector<Row>& lignes) {
    std::vector<Passage> passages;
    for (const Row& l : lignes) {
        if (passages.empty() || passages.back().numero != l.texte("numero"))
            passages.push_back({l.texte("numero"), l.texte("date_document")});
        auto& marchandise = passages.back().marchandises[l.texte("article_code")];
        marchandise.designation = l.texte("designation");
        marchandise.quantite += l.reel("quantite_livree") * coefficient_stocke(l);
        marchandise.liee = marchandise.liee || !l.est_vide("ligne_origine_id");
    }
    return passages;
}

}  // namespace

// `deja_passe` reads the two questions by position: first the counterparts, then this document.
// The list is empty for a type without counterpart and for a document that doesn't touch the
// stock.
std::vector<::Question> questions_passage(DatabaseWorker& db, const Row& entete) {
    const std::string type = entete.texte("type_document");
    if (pendant(type).empty() || !entete.vrai("impact_stock")) return {};
    // What came back, and what an invoice bills of a note, is in no doubt.
    const std::string colonnes = "l.quantite_livree, l.ligne_origine_id",
                      seules = "EXISTS (SELECT 1 FROM articles a WHERE a.code = l.article_code AND " +
                               lots_service::a_un_stock("a") +
                               ") AND NOT EXISTS (SELECT 1 FROM lignes_documents s JOIN entetes_documents d ON d.numero ="
                               " s.document_numero WHERE s.ligne_origine_id = l.id AND d.statut <> 'ANNULE' AND d.deleted = 0)";
    // For a note, only its own articles are read from the invoices, and its number fills the mark
    // that this adds. For an invoice the notes are read without that filter, because `deja_passe`
    // weighs what is common against all these goods of the note.
    return {types_documents::est_bon(type)
                ? question_pendants(db, entete, UN_MOIS, colonnes,
                                    seules + " AND " + sans_index("l.article_code") +
                                        " IN (SELECT s.article_code FROM lignes_documents s WHERE s.document_numero = ?)",
                                    {entete["numero"]})
                : question_pendants(db, entete, UN_MOIS, colonnes, seules),
            {"SELECT l.document_numero AS numero, l.article_code, l.designation, l.coefficient_stock, " + colonnes +
                 " FROM lignes_documents l WHERE l.document_numero = ? AND l.quantite_livree > 0 AND " + seules,
             {entete["numero"]}}};
}

std::string deja_passe(DatabaseWorker& db, const Row& entete) {
    constexpr std::size_t NOMMEES = 5;
    const bool vente = entete.texte("tiers_type") == "CLIENT", bon = types_documents::est_bon(entete.texte("type_document"));
    const auto posees = questions_passage(db, entete);
    const auto possibles = posees.empty() ? std::vector<Passage>() : passages(db.fetch_all(posees.front()));
    if (possibles.empty()) return {};
    const auto lui = passages(db.fetch_all(posees.back()));
    if (lui.empty()) return {};
    // The latest counterpart that fits gives the message and ends the search.
    for (const Passage& autre : possibles) {
        auto communes = autre.communes(lui.front());
        // At least half of the note's articles must be common, whichever of the two documents is
        // the note: of 5 articles, 3 are enough (6 >= 5) and 2 are not (4 < 5).
        if (communes.empty() || 2 * communes.size() < (bon ? lui.front() : autre).marchandises.size()) continue;
        if (communes.size() > NOMMEES) communes.resize(NOMMEES), communes.emplace_back("…");
        const ChampsTr champs = {
            {"marchandises", joindre(communes, ", ")}, {"numero", autre.numero}, {"date", fmt_date(autre.jour)}};
        return (vente ? tr("{marchandises} : déjà sorti du stock par {numero}, du {date}. Les lignes de cette pièce l'ont "
                           "sorti une deuxième fois.",
                           champs)
                      : tr("{marchandises} : déjà entré en stock par {numero}, du {date}. Les lignes de cette pièce l'ont "
                           "fait entrer une deuxième fois.",
                           champs)) +
               "\n\n" +
               (bon ? tr("Si c'est la même marchandise, dites-le par « Origine… », au-dessus des lignes : ce bon ne la bouge "
                         "plus.")
                    : tr("Si c'est la même marchandise, dites-le par « Origine… », au-dessus des lignes : la facture ne la "
                         "bouge "
                         "plus."));
    }
    return {};
}

// What is typed takes what is left -----------------------------------------------------------------------------

namespace {

/// What a line has left for others than this document, in base units.
struct Libre {
    // Points into `lignes_` of `Rattachement`, which must not grow once these exist.
    const restes::Ligne* ligne;
    double reste = 0;
    double livree = 0;  // of it, by a note that nobody has invoiced, or by the invoice of this note

    std::int64_t id() const { return ligne->ligne.entier("id"); }
    // The net price of one base unit, so that different packagings compare: 24 for a box of 12 is
    // 2.
    double prix() const { return ligne->ligne.reel("prix_net_ht") / coefficient_stocke(ligne->ligne); }
};

// Shares the typed lines out over the lines of the chosen sources. It serves once: the constructor
// works out what is free and `faire` uses it up, so a second run would start from rests already
// taken.
class Rattachement {
public:
    Rattachement(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& stockees,
                 const std::set<std::string>& sources, Lignes lesquelles)
        : db_(db),
          type_(entete.texte("type_document")),
          facture_(types_documents::est_facture(type_)),
          stockees_(stockees),
          lesquelles_(lesquelles) {
        const std::string numero = entete.texte("numero");
        // All lines are gathered before the first `Libre` is made, because a growing vector would
        // move them away from its pointers.
        for (const std::string& source : sources)
            for (restes::Ligne& l : restes::lire(db, source)) {
                // Of a note that delivers an order, the order is billed.
                const bool bon = types_documents::est_bon(l.ligne.texte("passee_par"));
                if (l.ligne.est_vide("article_code") || (bon && !l.ligne.est_vide("ligne_origine_id"))) continue;
                if (!bon && !passee_avec(l)) livrees_[l.ligne.entier("id")] = l.livree();
                // The share this document took before is free again, so that it can be saved anew.
                // For goods that an invoice has moved, the loop below adds it back instead.
                if (!passee_avec(l)) std::erase_if(l.prises, [&](const restes::Prise& p) { return p.numero == numero; });
                lignes_.push_back(std::move(l));
            }
        for (const restes::Ligne& l : lignes_) {
            const double base = coefficient_stocke(l.ligne);
            if (passee_avec(l)) {  // what this note has delivered may have come back since: it was delivered all the same
                double libre = l.a_livrer();
                for (const restes::Prise& p : l.prises)
                    if (p.numero == numero) libre += p.quantite;
                libres_.push_back({&l, base * libre, base * libre});
            } else {
                // The rest depends on what is entered: to bill, to give back or to deliver. An
                // invoice also knows which part of it was delivered and waits to be billed.
                libres_.push_back({&l,
                                   base * (facture_            ? l.a_facturer()
                                           : est_retour(type_) ? l.a_rendre()
                                                               : l.a_livrer()),
                                   base * (facture_ ? l.livree_a_facturer() : 0)});
            }
        }
    }

    // Lines that keep their origin are deducted first, or new lines could take the same goods. The
    // stored components of a kit that is shared out differently are dropped, which needs the
    // parent to stand before them in the list.
    void faire(std::vector<LigneDocument>& lignes) {
        for (const LigneDocument& l : lignes)
            if (l.origine_id && !change(l, stockees_)) prendre(l);
        std::vector<LigneDocument> faites;
        std::set<std::int64_t> refaites;  // the components of a kit are found anew
        for (LigneDocument& l : lignes)
            if (cherche(l, lesquelles_) || change(l, stockees_)) {
                auto parts = partager(l);
                // Split, marked otherwise as delivered or in another quantity: each of these makes
                // the stored components unfit. An empty `parts`, as for returned goods, counts
                // too.
                if (l.id && (parts.size() != 1 || parts.front().deja_livree != l.deja_livree ||
                             parts.front().quantite_base() != l.quantite_base()))
                    refaites.insert(l.id);
                std::ranges::move(parts, std::back_inserter(faites));
            } else if (!refaites.contains(l.ligne_parent_id)) {
                faites.push_back(std::move(l));
            }
        // What comes back does so as it was sold: its price, its lots, what is in a kit.
        for (const auto& [numero, portions] : rendues_)
            if (const auto facture = db_.table("entetes_documents").where("numero", "=", numero).first())
                std::ranges::move(avoirs::lignes(db_, *facture, portions), std::back_inserter(faites));
        // Returned goods stand at the end, by invoice number, since `partager` gives no line for
        // what it found on an invoice.
        lignes = std::move(faites);
    }

private:
    /// This note comes after the invoice that has moved them.
    bool passee_avec(const restes::Ligne& l) const {
        return types_documents::est_bon(type_) && types_documents::est_facture(l.ligne.texte("passee_par"));
    }

    void prendre(const LigneDocument& l) {
        // A line whose origin isn't among the sources takes nothing here. A rest may fall below
        // zero, and `possibles` then passes over it.
        const auto libre = std::ranges::find(libres_, l.origine_id, &Libre::id);
        if (libre == libres_.end()) return;
        libre->reste -= l.quantite_base();
        if (l.deja_livree) libre->livree -= l.quantite_base();
    }

    std::vector<Libre*> possibles(const LigneDocument& l) {
        std::vector<Libre*> trouves;
        for (Libre& libre : libres_)
            if (libre.reste > INFIME && libre.ligne->ligne.texte("article_code") == l.article_code) trouves.push_back(&libre);
        const double prix = l.pu_net() / l.coefficient_stock;
        // The line's own origin comes first, then lines at the same net price per base unit to
        // within 0.01, then the others. The sort is stable, so the order of the sources holds
        // within a rank.
        std::ranges::stable_sort(trouves, {}, [&](const Libre* libre) {
            return libre->id() == l.origine_id ? 0 : std::abs(libre->prix() - prix) < 0.01 ? 1 : 2;
        });
        return trouves;
    }

    // With 10 typed and an order line that has 8 left, 5 of them delivered, the first round takes
    // 5 as passed and the second 3; the 2 beyond join the second part, which makes two lines of 5.
    std::vector<LigneDocument> partager(const LigneDocument& ligne) {
        struct Part {
            Libre* libre;  // null for what comes from nowhere
            double quantite;
            bool livree = false;
        };
        // Their sum is what was typed. An excess joins the last part or, if that one has passed,
        // forms another that hasn't, tied to the same line if this is in `livrees_` and to nothing
        // otherwise. Returns don't stretch: theirs goes to `refuser_rendu`.
        std::vector<Part> parts;
        double reste = ligne.quantite_base();
        const auto trouves = possibles(ligne);
        for (const bool passee : {true, false})  // what has passed is invoiced first, at any price
            for (Libre* libre : trouves) {
                // `reste` and `livree` are counted down together, so that the second round can't
                // give the same goods again.
                const double pris = std::min(reste, passee ? std::min(libre->livree, libre->reste) : libre->reste);
                if (pris <= INFIME) continue;
                parts.push_back({libre, pris, passee});
                libre->reste -= pris, reste -= pris;
                if (passee) libre->livree -= pris;
            }
        if (parts.empty()) {
            // With nothing to link, the line stays whole, and it can't count as delivered by
            // another document.
            LigneDocument seule = ligne;
            seule.deja_livree = false;
            return {std::move(seule)};
        }
        if (reste > INFIME && est_retour(type_)) {
            // Summed from `a_rendre()` and not from `reste`, which this line and earlier ones have
            // lowered already. Both figures are then put in the unit of the first invoice line
            // found.
            double possible = 0;  // for this document, with what it took before
            for (const Libre& libre : libres_)
                if (libre.ligne->ligne.texte("article_code") == ligne.article_code)
                    possible += libre.ligne->a_rendre() * coefficient_stocke(libre.ligne->ligne);
            const Row& vendue = parts.front().libre->ligne->ligne;
            const double unite = coefficient_stocke(vendue);
            restes::refuser_rendu(vendue, possible / unite, (possible + reste) / unite);
        }
        // What goes beyond belongs to the same order; beyond a note, it may have passed with another one.
        if (reste > INFIME)
            parts.back().livree
                ? parts.push_back({livrees_.contains(parts.back().libre->id()) ? parts.back().libre : nullptr, reste})
                : void(parts.back().quantite += reste);

        std::vector<LigneDocument> lignes;
        for (const Part& part : parts) {
            if (est_retour(type_)) {
                // No line is made yet: the portions are gathered, and `avoirs::lignes` builds the
                // lines at the end of `faire`.
                rendre(*part.libre, part.quantite);
                continue;
            }
            LigneDocument& l = lignes.emplace_back(ligne);
            // The first part keeps the id and number of the typed line; the others become new
            // lines.
            if (lignes.size() > 1) l.id = l.numero_ligne = 0;
            l.origine_id = part.libre ? part.libre->id() : 0;
            l.origine_numero = part.libre ? part.libre->ligne->ligne.texte("document_numero") : "";
            const auto livree = livrees_.find(l.origine_id);
            // Left unknown rather than 0 when the origin has no entry in `livrees_`.
            l.origine_livree = livree == livrees_.end() ? std::nullopt : std::optional(livree->second);
            l.deja_livree = part.livree;
            if (part.libre && !ligne.id && !ligne.numero_ligne) accorder_remise(l, part.libre->ligne->ligne);
            // Another document has moved these goods, so this line names no depot, lot or expiry
            // of its own.
            if (part.livree) l.depot_code = l.lot_numero = l.date_expiration = "";
            // A single part is the whole line: its quantity stays as typed, without a conversion
            // there and back.
            if (parts.size() == 1) break;
            l.reduire(part.quantite);
        }
        return lignes;
    }

    /// A discount that was agreed on there holds here, at the same price; but for what this document has in its footer.
    static void accorder_remise(LigneDocument& l, const Row& origine) {
        const double prix = origine.reel("prix_unitaire_ht") / coefficient_stocke(origine), pied = origine.reel("pied"),
                     sans_pied = origine.reel("prix_net_ht") * origine.reel("quantite_commandee"),
                     total = origine.reel("total_ligne_ht");
        double accordee = origine.reel("taux_remise");
        // The two discounts multiply: 10 % on the line and 5 % in the footer give 100 - 90 × 0.95
        // = 14.5.
        if (std::abs(total - sans_pied * (1 - pied / 100)) < std::abs(total - sans_pied))  // it took that of its footer
            accordee = 100 - (100 - accordee) * (1 - pied / 100);
        // An agreed discount never lowers the one the line has, and it needs the same price before
        // discounts, per base unit and to within 0.01.
        if (l.pied_pct > 0 || accordee <= l.remise_pct || std::abs(l.pu_ht / l.coefficient_stock - prix) >= 0.01) return;
        l.remise_pct = accordee;
        l.retaxer();
    }

    void rendre(const Libre& libre, double quantite) {
        const Row& vendue = libre.ligne->ligne;
        auto& portions = rendues_[vendue.texte("document_numero")];
        // Two typed lines, or two rounds of one, may draw on the same invoice line; they add up to
        // a single portion. 24 pieces of a line sold by 12 add 2.
        auto connue = std::ranges::find(portions, libre.id(), &avoirs::Portion::ligne_id);
        if (connue == portions.end()) connue = portions.insert(portions.end(), {libre.id()});
        connue->quantite += quantite / coefficient_stocke(vendue);
    }

    DatabaseWorker& db_;
    const std::string type_;
    const bool facture_;
    // Held by reference: the caller's list has to live as long as this object.
    const std::vector<LigneDocument>& stockees_;
    const Lignes lesquelles_;
    std::vector<restes::Ligne> lignes_;
    std::vector<Libre> libres_;
    std::map<std::int64_t, double> livrees_;                       // of each line of an order, by others
    std::map<std::string, std::vector<avoirs::Portion>> rendues_;  // by invoice
};

}  // namespace

void rattacher(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& stockees,
               std::vector<LigneDocument>& lignes, const std::set<std::string>& sources, Lignes lesquelles) {
    // Without a source, or without a line in search of one, nothing is read and the lines stay as
    // they were.
    if (!sources.empty() &&
        std::ranges::any_of(lignes, [&](const LigneDocument& l) { return cherche(l, lesquelles) || change(l, stockees); }))
        Rattachement(db, entete, stockees, sources, lesquelles).faire(lignes);
}

std::vector<Row> d_un_autre(DatabaseWorker& db, std::string_view type_document, const std::string& numero,
                            const Value& tiers_id) {
    // Follows the stored origins of the lines, to the source type and to the counterpart, as a
    // line may come from either. Several lines from one document give one row.
    return db.fetch_all(
        "SELECT DISTINCT e.numero, e.tiers_nom FROM lignes_documents l JOIN lignes_documents o ON o.id ="
        " l.ligne_origine_id JOIN entetes_documents e ON e.numero = o.document_numero WHERE l.document_numero = ?"
        " AND e.type_document IN (?, ?) AND e.tiers_id <> ? ORDER BY e.numero",
        {numero, type_source(type_document), pendant(type_document), tiers_id});
}

void lier(DatabaseWorker& db, const std::string& numero, const std::string& commande) {
    const Acte acte = regles_documents::exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."),
                                                        regles_documents::lire_piece(db, numero));
    db.bloc_repris([&] {
        restes::tenir(db, {commande});
        const Row entete = regles_documents::tenir(db, numero);
        const bool facture = est_facture(entete);
        const auto attendues = restes::lire(db, commande);
        // Counts what earlier lines of the loop took, since `attendues` is read once. Declared
        // inside the block, it starts empty each time the block runs.
        std::map<std::int64_t, double> prises;  // in base units
        for (const restes::Ligne& l : restes::lire(db, numero)) {
            if (!l.ligne.est_vide("ligne_origine_id") || l.ligne.est_vide("article_code")) continue;
            // The first line of the same article with something left takes the whole line, which
            // isn't split as in `rattacher`: with 10 left, two lines of 6 are both linked, and a
            // third isn't.
            const auto attendue = std::ranges::find_if(attendues, [&](const restes::Ligne& a) {
                const double reste = (facture ? a.a_facturer() : a.a_livrer()) * coefficient_stocke(a.ligne);
                return a.ligne["article_code"] == l.ligne["article_code"] && reste > prises[a.ligne.entier("id")] + INFIME;
            });
            if (attendue == attendues.end()) continue;
            prises[attendue->ligne.entier("id")] += l.quantite() * coefficient_stocke(l.ligne);
            // Writes the link alone; quantity, price and discount of the stored line stay.
            db.update("lignes_documents", {{"ligne_origine_id", attendue->ligne["id"]}}, "id = ?", {l.ligne["id"]});
        }
        // A document that already names an origin keeps it.
        if (entete.est_vide("document_origine_numero"))
            db.update("entetes_documents", {{"document_origine_numero", commande}}, "id = ?", {entete["id"]});
        restes::suivre(db, {commande}, numero);
    });
}

}  // namespace provenance
