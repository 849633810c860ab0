/*
 * Decides whether goods may leave the stock and from which lots they are taken. The quantities of
 * one operation are gathered in `Besoins`; `manques` compares them with what is available, and its
 * shortages are sorted into refusals and warnings by the two functions that call it. Exits by lot
 * start from `lots_disponibles`, which sets the order of expiry and the filters; `repartir_fefo`
 * consumes that list, and `repartir_vente` turns an uncovered rest into an error. Inside a
 * transaction, the stock rows are held through `retenir` before any quantity is read, so what is
 * computed stays true until the movements are written. The last part lists the expired lots and
 * takes them out.
 */
#include "services/stock/lots_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/droits/acte.h"
#include "services/stock/effet_stock.h"
#include "services/stock/mouvements_service.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

// Goes through `ajouter`, so that an article written twice in the list becomes one need and an
// empty code is dropped.
Besoins::Besoins(std::initializer_list<Besoin> besoins) {
    for (const Besoin& b : besoins) ajouter(b.article_code, b.quantite);
}

// A linear search keeps the articles in the order of their first line, which decides the one a
// refusal names. Adding 5 of A, 1 of B, then -2 of A leaves A at 3, still before B. An article
// that comes down to zero keeps its entry.
void Besoins::ajouter(std::string_view article_code, double quantite) {
    if (article_code.empty()) return;
    const auto connu = std::ranges::find(besoins_, article_code, &Besoin::article_code);
    if (connu == besoins_.end())
        besoins_.push_back({std::string(article_code), quantite});
    else
        connu->quantite += quantite;
}

// Zero for an unknown article, and unlike the `[]` of a map it adds no entry: `manques` can read
// `reservees` for any code.
double Besoins::operator[](std::string_view article_code) const {
    const auto connu = std::ranges::find(besoins_, article_code, &Besoin::article_code);
    return connu == besoins_.end() ? 0 : connu->quantite;
}

// The set sorts the codes, and `retenir` takes its batches in that order.
std::set<std::string> Besoins::articles() const {
    std::set<std::string> codes;
    for (const Besoin& b : besoins_) codes.insert(b.article_code);
    return codes;
}

namespace lots_service {

namespace {

std::string en_texte(double quantite) {
    return affichage::quantite(quantite);
}

// One shortage, ready for a message: `article` is the label made by `libelle_article`, not the
// code, and `disponible` is the figure this user may be told, which can differ from the one that
// was compared.
struct Manque {
    std::string article;
    bool autorise = false;  // it may go below zero
    double disponible = 0, quantite = 0;
};

/// What a message may say that there is: who sees some depots alone is told of those.
double a_dire(DatabaseWorker& db, const std::string& article, double partout) {
    // Changes the figure in the message alone: the shortage has been established on the stock of
    // all depots before this is asked.
    const auto siens = depots_autorises(db);
    if (!siens) return partout;
    return db.table("view_stock_par_depot")
        .where("code_article", "=", article)
        .where_in("code_depot", Params(siens->begin(), siens->end()))
        .sum("stock_reel - quantite_reservee");
}

/// The articles whose available stock does not cover their need.
std::vector<Manque> manques(DatabaseWorker& db, const Besoins& besoins, const Besoins& reservees) {
    // Held before the first read: otherwise another station could take the goods between the check
    // and the exit. Outside a transaction nothing can be held, and the answer is only worth the
    // moment it was read.
    if (db.in_transaction()) retenir(db, besoins.articles());
    std::vector<Manque> liste;
    for (const auto& [code, quantite] : besoins) {
        // A need brought back to zero or below takes nothing out. Rounding removes what floating
        // point leaves behind: 0.1 + 0.2 - 0.3 is not quite 0, and would otherwise count as a
        // need.
        if (arrondi(quantite, 6) <= 0) continue;
        // Blocked goods leave too, where one names their lot.
        const auto article = db.fetch_one(question_disponible(code));
        // No row means an unknown article, or one without a stock of its own according to
        // `a_un_stock`: neither can run short.
        if (!article) continue;
        // The view takes off every reservation, including those of the very customer being served,
        // so these are added back. With 10 in stock, of which 4 are reserved for him, the view
        // says 6 and he may take 10.
        const double disponible = article->reel("disponible") + reservees[code];
        // A gap of 0.00004 rounds to 0 and passes; one of 0.0001 is a shortage.
        if (arrondi(quantite - disponible, 4) > 0)  // a third of a crate, counted in bottles
            liste.push_back({libelle_article(code, article->texte("designation")), article->vrai("autorise"),
                             a_dire(db, code, disponible), quantite});
    }
    return liste;
}

}  // namespace

// Negative stock ----------------------------------------------------------------------------------------------

std::string a_un_stock(std::string_view alias) {
    // The alias is pasted into the SQL as it stands, so it must be a name written in the code. The
    // outer parentheses let a caller combine the condition with others.
    const std::string a(alias);
    return "(" + a + ".suivi_stock = 1 AND " + a + ".type_article NOT IN ('SERVICE', 'COMPOSE'))";
}

// No stock effect, an effect on reserved or ordered quantities only, or a positive direction: the
// answer is no, whatever the type. A negative direction is a yes. Only a direction of zero is
// settled by the name of the type, for the three listed below.
bool document_sort_du_stock(DatabaseWorker& db, std::string_view type_document, std::optional<bool> suivi) {
    const EffetStock effet = effet_stock::du_type(db, type_document, suivi);
    if (!effet.impact_stock || effet.impact_stock_reserve_ou_commande || effet.sens_impact_stock > 0) return false;
    return effet.sens_impact_stock < 0 || type_document == "BON_LIVRAISON_CLI" || type_document == "MVT_SORTIE" ||
           type_document == "MVT_TRANSFERT";
}

// The available stock is a subquery rather than a join, so that an article missing from the view
// still gives its row, with its designation and its permission.
Question question_disponible(std::string_view article_code) {
    return {"SELECT a.designation, " + articles_model::expr_vente_negative("a") +
                " AS autorise, (SELECT v.stock_reel_total - v.quantite_reservee_total FROM view_stock_articles v"
                " WHERE v.code_article = a.code) AS disponible FROM articles a WHERE a.code = ? AND " +
                a_un_stock("a"),
            {article_code}};
}

// Shortages of articles that may go below zero are passed over here; `alerte_stock_insuffisant`
// reports them. Only the first refusal is shown, so a second article may be refused once the first
// is put right.
std::string controle_vente_negative(DatabaseWorker& db, const Besoins& besoins, const Besoins& reservees) {
    for (const Manque& m : manques(db, besoins, reservees))
        if (!m.autorise)
            return tr(
                "Stock insuffisant pour l'article {article}.\n\n  Stock disponible  : {stock}\n  Quantité demandée : "
                "{quantite}\n\n"
                "Le stock négatif n'est pas autorisé pour cet article.",
                {{"article", m.article}, {"stock", en_texte(m.disponible)}, {"quantite", en_texte(m.quantite)}});
    return {};
}

// Keeps the shortages that `controle_vente_negative` passes over, and says nothing of those it
// refuses: called alone, it would give an empty text for an exit that is forbidden.
std::string alerte_stock_insuffisant(DatabaseWorker& db, const Besoins& besoins, const Besoins& reservees) {
    std::vector<std::string> lignes;
    for (const Manque& m : manques(db, besoins, reservees))
        if (m.autorise)
            lignes.push_back(tr("  {article} : stock disponible {stock}, quantité demandée {quantite}",
                                {{"article", m.article}, {"stock", en_texte(m.disponible)}, {"quantite", en_texte(m.quantite)}}));
    if (lignes.empty()) return {};
    return tr("Stock nul, négatif ou insuffisant pour :") + "\n\n" + joindre(lignes, "\n") + "\n\n" +
           tr("Le stock de ces articles deviendra négatif.");
}

void retenir(DatabaseWorker& db, const std::set<std::string>& articles) {
    constexpr std::size_t EN_UNE_FOIS = 500;  // Firebird takes no longer list than 1500
    // The inner loop moves `debut` forward, which is why this one has no step of its own: 1200
    // articles go in batches of 500, 500 and 200. An empty set asks nothing.
    for (auto debut = articles.begin(); debut != articles.end();) {
        Params codes;
        std::string marques;
        // One mark for each code, added together: the number of `?` has to equal that of the
        // parameters.
        for (; debut != articles.end() && codes.size() < EN_UNE_FOIS; ++debut) {
            codes.emplace_back(*debut);
            marques += marques.empty() ? "?" : ", ?";
        }
        // By one way for all: InnoDB locks the index by which it finds a row, then the row.
        db.tenir(db.est_mysql() ? "stocks FORCE INDEX (uq_stocks_article_depot_emplacement)" : "stocks", "valeur_stock",
                 "article_code IN (" + marques + ")", codes);
    }
}

std::string question_quantite(double quantite) {
    return tr(
        "La quantité {quantite} est inhabituelle : un code-barres a peut-être été lu dans ce champ.\n\nEst-ce bien la quantité ?",
        {{"quantite", affichage::quantite(quantite)}});
}

std::string libelle_article(std::string_view code, std::string_view designation) {
    designation = rogner(designation);
    // A designation that is blank, or the same as the code, would only repeat it, so the code
    // stands alone. The non-breaking spaces keep the quotation marks on the same line as the name.
    if (designation.empty() || designation == code) return "«\u00a0" + std::string(code) + "\u00a0»";
    return "«\u00a0" + std::string(designation) + "\u00a0» (" + std::string(code) + ")";
}

// Lots --------------------------------------------------------------------------------------------------------

SuiviArticle infos_article(DatabaseWorker& db, std::string_view article_code) {
    const auto article = db.table("articles").where("code", "=", article_code).first();
    // The default values say that neither lots nor expiry are followed, so callers need no
    // separate case for an unknown article.
    if (!article) return {};
    const int delai = static_cast<int>(article->entier("delai_alerte_peremption_jours"));
    // A delay of 0 counts as not filled in and becomes the default of the structure, 30 days; 10
    // stays 10. The shelf life is passed on as it is, and `date_peremption_proposee` sets aside
    // zero or less.
    return {.designation = article->texte("designation"),
            .gere_lots = article->vrai("gere_lots"),
            .gere_peremption = article->vrai("gere_peremption"),
            .duree_conservation_jours = static_cast<int>(article->entier("duree_conservation_jours")),
            .delai_alerte_peremption_jours = delai ? delai : SuiviArticle().delai_alerte_peremption_jours};
}

bool gere_lots(DatabaseWorker& db, std::string_view article_code) {
    return db.fetch_scalar("SELECT gere_lots FROM articles WHERE code = ?", {article_code}).vrai();
}

// The exact number wins over one that differs by its case, so two records `l-12` and `L-12` remain
// distinct. If only `l-12` exists, typing `L-12` gives `l-12`, and the goods join the lot already
// there. The number comes back trimmed in each case.
std::string numero_connu(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot) {
    const std::string numero(rogner(numero_lot));
    if (numero.empty() ||
        db.table("lots_articles").where("article_code", "=", article_code).where("numero_lot", "=", numero).exists())
        return numero;
    // Several records may differ only by their case: the order by id makes the choice the same
    // each time.
    const Value connu = db.fetch_scalar(
        "SELECT numero_lot FROM lots_articles WHERE article_code = ? AND UPPER(numero_lot) = UPPER(?) ORDER BY id",
        {article_code, numero});
    return connu.est_vide() ? numero : connu.texte();
}

// Two different absences: no value when the lot has no record, an empty text when the record has
// no date. `peut_corriger_peremption` depends on the difference.
std::optional<std::string> peremption(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot) {
    const auto lot = db.fetch_one("SELECT date_peremption FROM lots_articles WHERE article_code = ? AND numero_lot = ?",
                                  {article_code, numero_lot});
    return lot ? std::optional(lot->texte("date_peremption")) : std::nullopt;
}

bool peut_corriger_peremption(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot) {
    if (rbac().can("lots_articles", "UPDATE")) return true;
    const auto connue = peremption(db, article_code, numero_lot);
    // The record must exist and have no date. Once the date is filled in, the same user can no
    // longer change it without the right to update lots.
    return connue && connue->empty() && (rbac().can("mouvements_stock", "CREATE") || rbac().can("entetes_documents", "CREATE"));
}

void corriger_peremption(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot,
                         const std::string& date) {
    // The right is evaluated before the write because it depends on the date still recorded: after
    // the update, somebody who may only complete a missing date would no longer qualify. An empty
    // `date` is stored as an empty `Value`, not as an empty text.
    const Acte acte(peut_corriger_peremption(db, article_code, numero_lot), tr("Vous n'avez pas le droit de corriger un lot."));
    // A record that somebody has changed outlives the correction of its purchase, which brings in the first date again.
    db.update("lots_articles",
              {{"date_peremption", date.empty() ? Value() : Value(date)}, {"date_modification", db.maintenant_serveur()}},
              "article_code = ? AND numero_lot = ?", {article_code, numero_lot});
    action("Lot %s de %s : péremption %s", {numero_lot, article_code, date});
}

// Anything other than `ACTIF` counts as held. A lot without a record, or whose status is null, is
// not held, since `<>` matches no null.
bool est_retenu(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot) {
    return db.table("lots_articles")
        .where("article_code", "=", article_code)
        .where("numero_lot", "=", numero_lot)
        .where("statut", "<>", "ACTIF")
        .exists();
}

// Changes the status and leaves the expiry date alone: a lot past its date stays out of
// `lots_disponibles` unless the filter asks for expired ones.
void remettre_en_vente(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot) {
    const Acte acte("lots_articles", "UPDATE", tr("Vous n'avez pas le droit de corriger un lot."));
    db.update("lots_articles", {{"statut", "ACTIF"}, {"date_modification", db.maintenant_serveur()}},
              "article_code = ? AND numero_lot = ?", {article_code, numero_lot});
    action("Lot %s de %s : remis en vente", {numero_lot, article_code});
}

std::string date_peremption_proposee(DatabaseWorker& db, std::string_view article_code, std::string_view reception) {
    const SuiviArticle article = infos_article(db, article_code);
    if (!article.gere_peremption || article.duree_conservation_jours <= 0) return {};
    // A reception date that is missing or can't be read is replaced by today. Goods received on 10
    // January and kept 30 days give 9 February.
    return Date::lire(reception).value_or(Date::aujourdhui()).plus_jours(article.duree_conservation_jours).texte();
}

std::vector<Lot> lots_disponibles(DatabaseWorker& db, std::string_view article_code, const FiltreLots& filtre) {
    // One row for each lot and depot: a lot lying in two depots comes twice. Rows at zero or below
    // are left out.
    auto lignes = db.table("view_stock_lots").where("article_code", "=", article_code).where("quantite", ">", 0);
    if (!filtre.depot_code.empty()) lignes.where("depot_code", "=", filtre.depot_code);
    // Without the `COALESCE`, a lot with no status would disappear too, as `NOT IN` is not true of
    // a null.
    if (!filtre.inclure_bloques) lignes.where_raw("COALESCE(statut_lot, 'ACTIF') NOT IN ('BLOQUE', 'RETIRE')");
    // The `CASE` sends lots without a date to the end, wherever the database sorts empty values.
    // Lot number and depot then settle equal dates, so two calls share out the goods alike.
    lignes.order_by("CASE WHEN COALESCE(date_peremption, '') = '' THEN 1 ELSE 0 END, date_peremption, lot_numero, depot_code");

    // Read once, so that all the lots are compared with the same day even around midnight.
    const Date jour = Date::aujourdhui();
    std::vector<Lot> lots;
    for (const Row& l : lignes.get()) {
        Lot lot{.article_code = l.texte("article_code"),
                .article_designation = l.texte("article_designation"),
                .unite_code = l.texte("unite_code"),
                .depot_code = l.texte("depot_code"),
                .depot_libelle = l.texte("depot_libelle"),
                .lot_numero = l.texte("lot_numero"),
                .date_peremption = l.texte("date_peremption"),
                .statut = l.texte("statut_lot", "ACTIF"),
                .quantite = l.reel("quantite")};
        // A date that is missing or can't be read leaves `jours_restants` empty, and such a lot is
        // never taken for expired. A lot that expires today has 0 and still passes; yesterday's
        // has -1.
        if (const auto peremption = Date::lire(lot.date_peremption)) lot.jours_restants = *peremption - jour;
        if (filtre.inclure_perimes || !lot.est_perime()) lots.push_back(std::move(lot));
    }
    return lots;
}

// Reads `stocks_lots` directly, with no filter on status or expiry, which lets `prendre_lot` take
// out a lot that `lots_disponibles` would hide.
double quantite_disponible(DatabaseWorker& db, std::string_view article_code, std::string_view lot_numero,
                           std::string_view depot_code) {
    auto lignes = db.table("stocks_lots").where("article_code", "=", article_code).where("lot_numero", "=", lot_numero);
    if (!depot_code.empty()) lignes.where("depot_code", "=", depot_code);
    return lignes.sum("quantite");
}

double quantite_sans_lot(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code) {
    auto stocks = db.table("stocks").where("article_code", "=", article_code);
    auto lots = db.table("stocks_lots").where("article_code", "=", article_code);
    // Both sums need the same depot, or the difference would set the stock of one depot against
    // the lots of all.
    if (!depot_code.empty()) {
        stocks.where("depot_code", "=", depot_code);
        lots.where("depot_code", "=", depot_code);
    }
    // With 12 in stock and lots of 5 and 4, 3 came in without a number.
    return arrondi(stocks.sum("quantite_reelle") - lots.sum("quantite"), 6);
}

Repartition repartir_fefo(DatabaseWorker& db, std::string_view article_code, double quantite, std::string_view depot_code,
                          std::string_view lot_prioritaire) {
    // A zero or negative quantity gives no parts and no rest, without touching the database.
    Repartition r{.reste = std::max(0.0, arrondi(quantite, 6))};
    if (r.reste == 0) return r;
    if (db.in_transaction()) retenir(db, {std::string(article_code)});
    // The default filter leaves out expired and blocked lots, so `lot_prioritaire` has no effect
    // when it is one of them.
    auto lots = lots_disponibles(db, article_code, {.depot_code = std::string(depot_code)});
    // The partition has to be stable: the named lot comes to the front, and the others keep their
    // order of expiry.
    std::ranges::stable_partition(lots, [&](const Lot& lot) { return lot.lot_numero == lot_prioritaire; });
    for (const Lot& lot : lots) {
        if (r.reste <= 0) break;
        // For 10 wanted from lots of 6 and 8, the first gives 6 and the second 4, and the rest
        // falls to 0.
        const double pris = std::min(r.reste, lot.quantite);
        // A part does not keep its depot: when all depots are searched, a lot lying in two of them
        // can give two parts with the same number.
        r.parts.push_back({lot.lot_numero, lot.date_peremption, pris});
        r.reste = arrondi(r.reste - pris, 6);
    }
    // `quantite_sans_lot` takes off every lot, expired and blocked ones included, so those goods
    // can't leave here as if they had no number. When it is negative, `pris` is not above zero and
    // nothing is added.
    if (r.reste > 0)
        if (const double pris = std::min(r.reste, quantite_sans_lot(db, article_code, depot_code)); pris > 0) {
            r.parts.push_back({.quantite = pris});
            r.reste = arrondi(r.reste - pris, 6);
        }
    return r;
}

Repartition prendre_lot(DatabaseWorker& db, std::string_view article_code, std::string_view lot_numero, double quantite,
                        std::string_view depot_code) {
    if (db.in_transaction()) retenir(db, {std::string(article_code)});
    // The bounds require a `quantite` of zero or more, since `std::clamp` is undefined when the
    // upper one is below the lower. Asking 5 of a lot that holds 3 takes 3 and leaves 2; a lot
    // below zero gives nothing.
    const double pris = std::clamp(quantite_disponible(db, article_code, lot_numero, depot_code), 0.0, quantite);
    Repartition r{.reste = arrondi(quantite - pris, 6)};
    // A lot that has stock but no record gives a part with an empty date.
    if (pris > 0) r.parts.push_back({std::string(lot_numero), peremption(db, article_code, lot_numero).value_or(""), pris});
    return r;
}

std::string liste(const std::vector<PartDeLot>& parts) {
    std::vector<std::string> lignes;
    for (const PartDeLot& part : parts)
        lignes.push_back(
            "  • " + (part.lot_numero.empty() ? tr("Sans lot") : part.lot_numero) + " — " + affichage::quantite(part.quantite) +
            (part.date_peremption.empty() ? "" : " " + tr("(péremption {date})", {{"date", fmt_date(part.date_peremption)}})));
    return joindre(lignes, "\n");
}

std::vector<PartDeLot> repartir_vente(DatabaseWorker& db, const std::string& article_code, double quantite,
                                      std::string_view depot_code) {
    const SuiviArticle article = infos_article(db, article_code);
    // One part without a number for the whole quantity: the stock is not compared here, which is
    // the work of `controle_vente_negative`.
    if (!article.gere_lots) return {{.quantite = quantite}};
    auto [parts, reste] = repartir_fefo(db, article_code, quantite, depot_code);
    // The error prevents a partial split from being returned. For 10 asked and a rest of 3, the
    // message says 7.
    if (reste > 0)
        throw ErreurMetier(
            tr("{article} : {n} seulement peuvent être vendus. Le reste du stock est périmé ou bloqué.",
               {{"article", libelle_article(article_code, article.designation)}, {"n", en_texte(arrondi(quantite - reste, 6))}}));
    return parts;
}

std::string message_lots_insuffisants(std::string_view article_code, double quantite, double reste) {
    return tr(
        "Stock des lots insuffisant pour « {code} » : {couverts} couverts sur {quantite}. Le stock négatif est interdit sur un "
        "article suivi par lots.",
        {{"code", article_code},
         {"couverts", affichage::quantite(quantite - reste, 6)},
         {"quantite", affichage::quantite(quantite, 6)}});
}

// Expiry ------------------------------------------------------------------------------------------------------

void ramener_aux_siens(DatabaseWorker& db, std::vector<Row>& lots) {
    const auto permis = depots_autorises(db);
    // No value means that all depots are allowed, and the rows stay as they are. An empty set is
    // another case: no depot at all, so the query is skipped and the quantities below become 0.
    if (!permis || lots.empty()) return;
    std::map<std::pair<std::string, std::string>, double> siens;
    if (!permis->empty()) {
        std::set<std::string> articles;
        // The set asks for each article once, however many of its lots are listed.
        for (const Row& lot : lots) articles.insert(lot.texte("article_code"));
        // This brings back all the lots of these articles, in all depots: the depot is filtered
        // here, and the lookup by article and number below picks the lots that are wanted.
        for (const Row& s : db.find_in("stocks_lots", "article_code", Params(articles.begin(), articles.end())))
            if (permis->contains(s.texte("depot_code")))
                siens[{s.texte("article_code"), s.texte("lot_numero")}] += s.reel("quantite");
    }
    for (Row& lot : lots) {
        const auto la = siens.find({lot.texte("article_code"), lot.texte("numero_lot")});
        const double quantite = la == siens.end() ? 0 : arrondi(la->second, 6);
        // The value follows the reduced quantity, or it would reveal what the other depots hold: 5
        // of his own out of 20, bought at 2.50, are worth 12.50. A lot he has none of stays in the
        // list at 0.
        lot.mettre("quantite_en_stock", quantite).mettre("valeur_stock", quantite * lot.reel("prix_achat_ht"));
    }
}

std::vector<Row> lots_perimes(DatabaseWorker& db, std::int64_t limite) {
    auto lots = modeles::search(db, LOTS_ARTICLES, stock_model::recherche({.statut_peremption = "PERIME", .en_stock = true}),
                                {limite, {}});
    ramener_aux_siens(db, lots);
    // Comes after the quantities have been reduced to his depots, since that is what brings some
    // of them to 0.
    std::erase_if(lots, [](const Row& lot) { return lot.reel("quantite_en_stock") <= 0; });
    return lots;
}

stock_model::FiguresLots resume_alertes(DatabaseWorker& db) {
    // A failure while counting gives the default `FiguresLots` passed here instead of an
    // exception.
    return sans_echec("services.stock.lots", stock_model::FiguresLots(), [&] { return stock_model::figures_lots(db); });
}

std::vector<Destockage> destocker_lot(DatabaseWorker& db, const std::string& article_code, const std::string& lot_numero,
                                      const std::string& depot_code, const std::string& motif,
                                      const std::string& operateur_code) {
    const Acte acte("mouvements_stock", "CREATE", tr("Vous n'avez pas le droit d'enregistrer un mouvement de stock."));
    // Read once, so that all the movements of the operation share their date and the stem of their
    // number.
    const std::string instant = maintenant();
    std::string horodate;
    std::ranges::copy_if(instant, std::back_inserter(horodate), [](char c) { return c >= '0' && c <= '9'; });
    // Shared by all the calls of `numero`: the second depot goes on from the rank of the first.
    int rang = 0;
    // The number says the lot, the moment and the rank; a long lot is cut, never what tells two numbers apart.
    const auto numero = [&] {
        // Tries the next rank until the number is free, for instance when the same lot was already
        // taken out within the same moment.
        for (;;) {
            const std::string fin = "-" + horodate + "-" + std::to_string(++rang);
            // 50 is the whole length, and 8 that of `MVT-PER-`. With 14 digits of time and rank 1,
            // `fin` takes 17, which leaves 25 for the lot.
            const std::string n = "MVT-PER-" + std::string(premiers_caracteres(lot_numero, 50 - 8 - fin.size())) + fin;
            if (!db.table("mouvements_stock").where("numero", "=", n).exists()) return n;
        }
    };
    return db.bloc([&] {
        // Comes before the lots are read: the quantities taken out below are those read here, and
        // must not change in between.
        retenir(db, {article_code});
        std::vector<Destockage> sorties;
        std::string refuse;  // a depot that keeps its goods
        // Both flags let in expired and blocked lots, which the default filter would hide although
        // they are the ones to remove.
        for (const Lot& lot : lots_disponibles(db, article_code, {depot_code, true, true})) {
            // The comparison is exact, so the number must be written as recorded; `numero_connu`
            // gives that form.
            if (lot.lot_numero != lot_numero) continue;
            // A forbidden depot does not stop the others: it is remembered and passed over. With
            // several, the message names the last.
            if (!peut_utiliser_depot(db, lot.depot_code, "VENTE")) {
                refuse = lot.depot_code;
                continue;
            }
            const Row sortie = {
                {"article_code", article_code},
                {"depot_source_code", lot.depot_code},
                {"type_mouvement", "MVT_SORTIE"},
                {"date_mouvement", instant.substr(0, 10)},
                {"operateur_code", operateur_code},
                {"motif", motif},
                {"notes", tr("Déstockage automatique du lot {lot} (péremption {date})",
                             {{"lot", lot_numero}, {"date", lot.date_peremption.empty() ? "—" : lot.date_peremption}})}};
            // The lot is given as a single part holding all that the depot has of it, and `numero`
            // is called for each number requested, whatever the index.
            const auto lignes = mouvements_service::lignes_sortie(db, sortie, {{lot_numero, lot.date_peremption, lot.quantite}},
                                                                  [&](std::size_t) { return numero(); });
            mouvements_service::inserer(db, lignes);
            sorties.push_back({lot.depot_code, lignes.front().texte("numero"), lot.quantite});
        }
        // Only when nothing could leave because of rights. Without any stock of the lot, `refuse`
        // is empty too and the caller gets an empty list.
        if (sorties.empty() && !refuse.empty())
            throw DroitRefuse(tr("Vous n'avez pas le droit d'utiliser le dépôt {code} pour ce mouvement.", {{"code", refuse}}));
        // If one depot of two was refused, its goods are still there, so the lot keeps its status.
        if (!sorties.empty() && refuse.empty())
            db.update("lots_articles", {{"statut", "RETIRE"}}, "article_code = ? AND numero_lot = ?", {article_code, lot_numero});
        return sorties;
    });
}

}  // namespace lots_service
