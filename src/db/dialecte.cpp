// What `DatabaseWorker` says in the words of its engine.

#include "db/database_worker.h"
#include "db/pilote.h"

static int longueur_cle(std::string_view format) {
    return format == "%Y" ? 4 : format == "%Y-%m-%d" ? 10 : 7;
}

std::string DatabaseWorker::avec_page(std::string_view sql, const Page& page) const {
    return pilote_ouvert().avec_page(sql, page);
}

std::string DatabaseWorker::today_expr() const {
    return pilote_ouvert().today_expr();
}

std::string DatabaseWorker::now_expr() const {
    return pilote_ouvert().now_expr();
}

std::string DatabaseWorker::date_key_expr(std::string_view colonne, std::string_view format) const {
    return "SUBSTR(" + std::string(colonne) + ", 1, " + std::to_string(longueur_cle(format)) + ")";
}

std::string DatabaseWorker::current_date_key_expr(std::string_view format) const {
    return date_key_expr(today_expr(), format);
}

std::string DatabaseWorker::days_diff_expr(std::string_view a, std::string_view b) const {
    return pilote_ouvert().days_diff_expr(a, b);
}

std::string DatabaseWorker::like_expr(std::string_view colonne, Jokers jokers) const {
    return pilote_ouvert().like_expr(colonne, jokers);
}

std::string DatabaseWorker::ordre_expr(std::string_view table, std::string_view colonne) {
    const std::lock_guard verrou(verrou_);
    const Table& colonnes = decrire(table);
    // Saying it again would keep the server from its index.
    const auto connue = colonnes.find(colonne.substr(colonne.find('.') + 1));
    return std::string(colonne) + (connue != colonnes.end() && connue->second.humaine ? "" : pilote_ouvert().ordre_humain());
}
