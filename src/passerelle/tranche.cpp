/*
 * Gathers rows of the base into named tables and gives them out as one JSON object for a phone.
 * Detail rows are read through `lignes`, which keeps one count for the whole slice, leaves hidden
 * columns out and holds each id once per table. `dans` follows links from rows already read to
 * others, and `pieces`, `reglements` and `tickets` chain such steps. `reporter` replaces what is
 * older with sums; it must come after the reads of its table, since it leaves out the rows already
 * there.
 */
#include "passerelle/tranche.h"

#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "passerelle/copie.h"
#include "services/droits/couts.h"
#include "services/droits/salaires.h"
#include "utils/langues.h"

#include <set>

// Values in one IN list, as databases limit how many parameters they take.
static constexpr std::size_t PAR_LOT = 500;

// Keeps empty values and repeats; `dans` sorts them out.
Params Tranche::colonne(const std::vector<Row>& lignes, std::string_view nom) {
    Params valeurs;
    for (const Row& ligne : lignes) valeurs.push_back(ligne[nom]);
    return valeurs;
}

// Creates the table at its first mention, so a read that finds nothing still leaves an entry in
// the result.
Tranche::Table& Tranche::table(const std::string& nom) {
    for (auto& [connu, table] : tables_)
        if (connu == nom) return table;
    return tables_.emplace_back(nom, Table()).second;
}

// The rows returned still hold the columns kept from the phone, so callers can follow links
// through them; only the JSON copies go without.
std::vector<Row> Tranche::lignes(const std::string& nom, const std::string& condition, const Params& valeurs,
                                 const std::string& ordre, std::optional<std::int64_t> limite) {
    QueryBuilder lecture = db_.table(nom).where_raw(condition, valeurs);
    if (!ordre.empty()) lecture.order_by(ordre, "");
    const std::int64_t reste = LIGNES_MAX - lues_;
    // Asks for one row more than may still come: with 10 left it reads at most 11, and the
    // eleventh is enough to know that it is too much. Rows read a second time count again.
    lecture.limit(std::min(limite.value_or(reste + 1), reste + 1));
    auto lues = lecture.get();
    lues_ += std::ssize(lues);
    if (lues_ > LIGNES_MAX) throw ErreurMetier(tr("C'est trop long pour un téléphone : choisissez une période plus courte."));
    // A full page may have been cut by its limit, and `salaires::taire` is told so.
    const bool coupees = limite && std::ssize(lues) >= *limite;
    if (nom == "reglements" || nom == "mouvements_caisse") lues = salaires::taire(db_, std::move(lues), coupees);
    const auto sans = colonnes_cachees(nom);
    Table& t = table(nom);
    for (const Row& ligne : lues) {
        Json objet = json::ligne(ligne, sans);
        if (ligne.est_null("id")) {
            t.lignes.push_back(std::move(objet));
            continue;
        }
        // A row reached by two paths, such as a payment that settles two documents, is replaced in
        // its place instead of appearing twice. Rows without an id are simply added.
        const auto [place, nouvelle] = t.places.try_emplace(ligne.entier("id"), t.lignes.size());
        if (nouvelle)
            t.lignes.push_back(std::move(objet));
        else
            t.lignes[place->second] = std::move(objet);
    }
    return lues;
}

// Empty values are dropped and repeats compared as text. 1200 distinct values make three reads, of
// 500, 500 and 200; none at all makes no read.
std::vector<Row> Tranche::dans(const std::string& nom, const std::string& colonne, const Params& valeurs, const std::string& et,
                               const Params& ses_valeurs) {
    Params distinctes;
    std::set<std::string> vues;
    for (const Value& v : valeurs)
        if (!v.est_vide() && vues.insert(v.texte()).second) distinctes.push_back(v);
    std::vector<Row> toutes;
    for (std::size_t i = 0; i < distinctes.size(); i += PAR_LOT) {
        Params lot(distinctes.begin() + static_cast<std::ptrdiff_t>(i),
                   distinctes.begin() + static_cast<std::ptrdiff_t>(std::min(i + PAR_LOT, distinctes.size())));
        std::string condition = colonne + " IN (" + marques(lot.size()) + ")";
        // The brackets keep an OR inside `et` from escaping the IN. Its values follow those of the
        // lot, in the order of the question marks.
        if (!et.empty()) condition += " AND (" + et + ")";
        lot.insert(lot.end(), ses_valeurs.begin(), ses_valeurs.end());
        const auto lues = lignes(nom, condition, lot);
        toutes.insert(toutes.end(), lues.begin(), lues.end());
    }
    return toutes;
}

// Without an id the line can't take the place of a real row, nor be replaced by one.
void Tranche::report(const std::string& nom, Row ligne) {
    ligne.retirer("id");
    table(nom).lignes.push_back(json::ligne(ligne));
}

// `recentes` must run from newest to oldest, by date and then id, or by id alone where `h.date` is
// empty: its last row is the border, and what lies beyond it is summed.
void Tranche::reporter(const Histoire& h, const std::vector<Row>& recentes) {
    if (recentes.empty()) return;
    const Row& derniere = recentes.back();
    std::string condition = "(" + h.condition + ")", colonnes;
    Params valeurs = h.valeurs;
    if (h.date.empty()) {
        condition += " AND id < ?";
    } else {
        condition += " AND (" + h.date + " < ? OR (" + h.date + " = ? AND id < ?))";
        valeurs.insert(valeurs.end(), {derniere[h.date], derniere[h.date]});
    }
    valeurs.push_back(derniere["id"]);
    Params la;
    // Older rows may have come in by another path and would count twice, once alone and once in
    // the sum. If 90, 80 and 70 are recent and 40 came with a document, the sum takes ids under 70
    // except 40. The recent ones are struck off because the border already excludes them.
    for (const auto& [id, place] : table(h.table).places) la.emplace_back(id);
    for (const Row& ligne : recentes) std::erase(la, ligne["id"]);
    for (std::size_t i = 0; i < la.size(); i += PAR_LOT) {
        const std::size_t n = std::min(PAR_LOT, la.size() - i);
        condition += " AND id NOT IN (" + marques(n) + ")";
        valeurs.insert(valeurs.end(), la.begin() + static_cast<std::ptrdiff_t>(i),
                       la.begin() + static_cast<std::ptrdiff_t>(i + n));
    }
    for (const std::string& colonne : h.par) colonnes += colonne + ", ";
    QueryBuilder anciennes = db_.table(h.table).select(colonnes + h.sommes).where_raw(condition, valeurs);
    if (!h.par.empty()) anciennes.group_by(joindre(h.par, ", "));
    for (Row& somme : anciennes.get()) {
        // One line for each group, told apart by its values: groups 12 and USD give
        // `REPORT-12-USD`. The number is set after `h.et`, which therefore can't overwrite it.
        std::string numero = "REPORT";
        for (const std::string& colonne : h.par) numero += "-" + somme.texte(colonne);
        report(h.table, somme.mettre(h.et).mettre("numero", numero));
    }
}

std::vector<Row> Tranche::pieces(const std::string& condition, const Params& valeurs, const std::string& ordre,
                                 std::optional<std::int64_t> limite) {
    auto entetes = lignes("entetes_documents", condition, valeurs, ordre, limite);
    completer_pieces(colonne(entetes, "numero"));
    return entetes;
}

// The inner read runs first and its rows lead to the next: documents to lines to taxes, documents
// to allocations to payments.
void Tranche::completer_pieces(const Params& numeros) {
    dans("taxes_lignes_documents", "ligne_document_id", colonne(dans("lignes_documents", "document_numero", numeros), "id"));
    dans("reglements", "numero", colonne(dans("affectations_reglements", "document_numero", numeros), "reglement_numero"));
    dans("livraisons", "document_numero", numeros);
}

// The way back from payments to documents. It brings the headers alone, without their lines.
std::vector<Row> Tranche::reglements(const std::string& condition, const Params& valeurs, const std::string& ordre,
                                     std::optional<std::int64_t> limite) {
    auto payes = lignes("reglements", condition, valeurs, ordre, limite);
    const Params numeros = colonne(payes, "numero");
    dans("entetes_documents", "numero", colonne(dans("affectations_reglements", "reglement_numero", numeros), "document_numero"));
    dans("operations_tresorerie", "reglement_numero", numeros);
    return payes;
}

std::vector<Row> Tranche::tickets(const std::string& condition, const Params& valeurs, const std::string& ordre,
                                  std::optional<std::int64_t> limite) {
    auto vendus = lignes("tickets_pos", condition, valeurs, ordre, limite);
    const Params ids = colonne(vendus, "id");
    dans("taxes_lignes_tickets_pos", "ligne_ticket_id", colonne(dans("lignes_tickets_pos", "ticket_id", ids), "id"));
    dans("paiements_tickets_pos", "ticket_id", ids);
    // Many tickets share a till session; `dans` asks for each one once.
    dans("sessions_caisse", "id", colonne(vendus, "session_caisse_id"));
    return vendus;
}

// Keys of `et` are laid over the result, so one named `tables` would replace the rows.
Json Tranche::json(const Json& et) const {
    Json tables = Json::object();
    for (const auto& [nom, table] : tables_) tables[nom] = table.lignes;
    Json sortie = {{"tables", std::move(tables)}};
    sortie.update(et);
    return sortie;
}
