/*
 * Builds the SQL conditions that narrow documents and articles to a scope of sales, and the list
 * of scopes a screen offers. The conditions are plain text for the caller's own query, where the
 * alias must name the table they filter. The wording and order of the choices follow the settings
 * of subscriptions.
 */
#include "services/abonnements/perimetre_ventes.h"

#include "modules/articles_model.h"
#include "services/abonnements/abonnements_reglages.h"
#include "utils/langues.h"

#include <algorithm>

namespace perimetre_ventes {

std::string clause_perimetre(PerimetreVentes perimetre, std::string_view alias) {
    if (perimetre == PerimetreVentes::TOUT) return "1 = 1";
    const auto facturee = [&](const char* colonne) {
        return "EXISTS (SELECT 1 FROM echeances_abonnements ech_abo WHERE ech_abo.document_numero = " + std::string(alias) + "." +
               colonne + " AND ech_abo.statut = 'FACTUREE')";
    };
    // EXISTS gives true or false and never NULL, so NOT keeps a classic sale even when it comes
    // from no other document.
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

std::string libelle_ventes_classiques(DatabaseWorker& db) {
    return abonnements_reglages::activite_principale(db) ? tr("Ventes accessoires") : tr("Ventes hors abonnements");
}

std::vector<Choix> choix(DatabaseWorker& db) {
    if (!abonnements_reglages::motif_ferme(db).empty()) return {};
    std::vector<Choix> choix = {{PerimetreVentes::ABONNEMENTS, tr("Abonnements")},
                                {PerimetreVentes::CLASSIQUES, libelle_ventes_classiques(db)},
                                {PerimetreVentes::TOUT, tr("Toutes les ventes")}};
    const bool separees = abonnements_reglages::activite_principale(db) &&
                          abonnements_reglages::reglages(db).texte("ventes_classiques") == "SEPAREES";
    // The last choice moves to the front: all sales, then subscriptions, then the others. The
    // order above stands only where subscriptions are the main activity and classic sales are kept
    // apart.
    if (!separees) std::ranges::rotate(choix, choix.end() - 1);
    return choix;
}

}  // namespace perimetre_ventes
