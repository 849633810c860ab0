/*
 * Gathers the parts of one SELECT as text, keeps the values for its placeholders apart, and asks
 * the worker once a result is wanted. Joins and conditions add up, while the other parts replace
 * what was set before. Names, operators and raw conditions enter the SQL as given; values are
 * bound in the order of the question marks. Counting, summing and testing for a row use only the
 * table, joins and conditions, not grouping, order or page.
 */
#include "db/query_builder.h"

namespace {

/// Engines bound the length of a list of values.
constexpr std::size_t VALEURS_PAR_LISTE = 500;

void ajouter(std::string& texte, std::string_view separateur, std::string_view suite) {
    if (!texte.empty()) texte += separateur;
    texte += suite;
}

void ajouter(Params& params, const Params& suite) {
    params.insert(params.end(), suite.begin(), suite.end());
}

}  // namespace

QueryBuilder& QueryBuilder::select(std::string_view champs) {
    champs_ = champs;
    return *this;
}

QueryBuilder& QueryBuilder::join(std::string_view table, std::string_view sur, std::string_view genre) {
    jointures_.append(" ").append(genre).append(" JOIN ").append(table).append(" ON ").append(sur);
    return *this;
}

QueryBuilder& QueryBuilder::where(std::string_view colonne, std::string_view operateur, Value valeur) {
    // The text and its value are added together, which keeps the n-th question mark on the n-th
    // value.
    ajouter(conditions_, " AND ", colonne);
    conditions_.append(" ").append(operateur).append(" ?");
    params_.push_back(std::move(valeur));
    return *this;
}

QueryBuilder& QueryBuilder::where_dict(const Row& criteres) {
    // A null value matches no row, as "= NULL" is never true in SQL; `where_null` asks for those.
    for (auto [colonne, valeur] : criteres) where(colonne, "=", valeur);
    return *this;
}

QueryBuilder& QueryBuilder::where_raw(std::string_view condition, const Params& params) {
    // `condition` must hold as many question marks as `params` has values, or all later ones
    // shift.
    ajouter(conditions_, " AND ", condition);
    ajouter(params_, params);
    return *this;
}

QueryBuilder& QueryBuilder::where_in(std::string_view colonne, const Params& valeurs) {
    std::string listes;
    for (std::size_t i = 0; i < valeurs.size(); ++i) {
        // Each 500th value closes the list and opens another: 1200 values give lists of 500, 500
        // and 200, joined with OR.
        if (i % VALEURS_PAR_LISTE == 0)
            listes.append(i ? ") OR " : "").append(colonne).append(" IN (?");
        else
            listes += ", ?";
    }
    // The outer parentheses hold the ORs together, since AND binds tighter.
    return where_raw(valeurs.empty() ? "1=0" : "(" + listes + "))", valeurs);
}

QueryBuilder& QueryBuilder::where_null(std::string_view colonne, bool est_null) {
    return where_raw(std::string(colonne) + (est_null ? " IS NULL" : " IS NOT NULL"));
}

QueryBuilder& QueryBuilder::group_by(std::string_view champs) {
    groupe_ = champs;
    return *this;
}

QueryBuilder& QueryBuilder::having(std::string_view condition, const Params& params) {
    having_ = condition;
    params_having_ = params;
    return *this;
}

QueryBuilder& QueryBuilder::order_by(std::string_view champs, std::string_view sens) {
    // `sens` lands behind the last column only: "a, b" with DESC sorts a upwards and b downwards.
    ordre_.assign(champs).append(" ").append(sens);
    return *this;
}

QueryBuilder& QueryBuilder::limit(std::int64_t n) {
    page_.limit = n;
    return *this;
}

QueryBuilder& QueryBuilder::offset(std::int64_t n) {
    page_.offset = n;
    return *this;
}

std::string QueryBuilder::depuis() const {
    std::string sql = " FROM " + table_ + jointures_;
    if (!conditions_.empty()) sql.append(" WHERE ").append(conditions_);
    return sql;
}

Question QueryBuilder::question() const {
    std::string sql = "SELECT " + champs_ + depuis();
    if (!groupe_.empty()) sql.append(" GROUP BY ").append(groupe_);
    if (!having_.empty()) sql.append(" HAVING ").append(having_);
    if (!ordre_.empty()) sql.append(" ORDER BY ").append(ordre_);
    Params params = params_;
    // HAVING stands after WHERE in the text, so its values come last, whichever call was made
    // first.
    ajouter(params, params_having_);
    return {page_.limit || page_.offset ? db_.avec_page(sql, page_) : std::move(sql), std::move(params)};
}

std::vector<Row> QueryBuilder::get() {
    return db_.fetch_all(question());
}

std::optional<Row> QueryBuilder::first() {
    // The limit of 1 replaces any earlier one and stays on the builder.
    auto lignes = limit(1).get();
    if (lignes.empty()) return {};
    return std::move(lignes.front());
}

std::int64_t QueryBuilder::count() {
    return db_.fetch_scalar("SELECT COUNT(*)" + depuis(), params_).entier();
}

double QueryBuilder::sum(std::string_view colonne) {
    return db_.fetch_scalar("SELECT SUM(" + std::string(colonne) + ")" + depuis(), params_).reel();
}

bool QueryBuilder::exists() {
    // The page of one row lets the engine stop at the first match.
    return !db_.fetch_all("SELECT 1" + depuis(), params_, {1, {}}).empty();
}
