/*
 * Builds the SQL conditions that sort sales, and the articles sold, into subscriptions and the
 * rest, judging a sale by whether a subscription instalment was invoiced on it.
 */
#include "modules/perimetre_ventes.h"

#include "modules/articles_model.h"

namespace perimetre_ventes {

std::string clause_perimetre(PerimetreVentes perimetre, std::string_view alias) {
    if (perimetre == PerimetreVentes::TOUT) return "1 = 1";
    const auto facturee = [&](const char* colonne) {
        return "EXISTS (SELECT 1 FROM echeances_abonnements ech_abo WHERE ech_abo.document_numero = " + std::string(alias) + "." +
               colonne + " AND ech_abo.statut = 'FACTUREE')";
    };
    // EXISTS gives false, not NULL, for a document without an origin, so NOT still keeps ordinary
    // invoices among CLASSIQUES.
    return (perimetre == PerimetreVentes::CLASSIQUES ? "NOT (" : "(") + facturee("numero") + " OR " +
           facturee("document_origine_numero") + ")";
}

std::string clause_articles(PerimetreVentes perimetre, std::string_view alias) {
    switch (perimetre) {
        case PerimetreVentes::ABONNEMENTS: return "1 = 1";  // its own articles are what one looks at
        case PerimetreVentes::CLASSIQUES: return "NOT " + articles_model::filtre(true, alias);
        default: return articles_model::hors_abonnement(alias);
    }
}

}  // namespace perimetre_ventes
