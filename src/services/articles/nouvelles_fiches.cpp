/*
 * Builds the first values of a new record from the company's options, the generators of codes and,
 * for an article, its family. `debut` gives what can be proposed before anything is typed, while
 * `completer` lays the known values over it and insists on a code for the tables that it handles
 * by name. Articles take their own path, through `completer` alone: `debut` gives them an empty
 * row.
 */
#include "services/articles/nouvelles_fiches.h"

#include "modules/societe_model.h"
#include "services/articles/familles_service.h"
#include "services/societe/generateur_codes.h"
#include "utils/langues.h"

#include <algorithm>

namespace nouvelles_fiches {

namespace {

using generateur_codes::Entite;

// Ties each table to its code generator and to the message for a missing code; `debut` and
// `completer` both look here, so a table added to it gets both treatments.
constexpr struct {
    std::string_view table;
    Entite entite;
    const char* sans_code;
} TIERS[] = {{"clients", Entite::CLIENT, a_traduire("Saisissez le code du client.")},
             {"fournisseurs", Entite::FOURNISSEUR, a_traduire("Saisissez le code du fournisseur.")},
             {"employes", Entite::EMPLOYE, a_traduire("Saisissez le matricule de l'employé.")}};

/// Sold below zero or not, as the company says: what a family begins with, and an article without family.
Row comme_la_societe(DatabaseWorker& db) {
    return {{"vendre_en_negatif", societe_model::parametres(db)["autoriser_vente_negative"].vrai()}};
}

Row debut_article(DatabaseWorker& db, const Row& connue) {
    const std::string famille = connue.texte("famille_code");
    // With a family, the family's own flag is taken and the company's setting is not read.
    Row debut = famille.empty() ? comme_la_societe(db) : familles_service::heritage(db, famille);
    const BaseModel options = societe_model::options(db);
    if (connue.est_vide("code")) {
        // Without a known code, the option decides between generating one and refusing the record;
        // a missing barcode, below, is simply left out when its option is off.
        if (!options["generation_auto_ref_article"].vrai())
            throw ErreurMetier::saisie(tr("Saisissez le code de l'article."), "code", "requis");
        debut.mettre("code", generateur_codes::generer_reference_article(db, famille));
    }
    if (connue.est_vide("code_barre") && options["generation_auto_code_barres"].vrai())
        debut.mettre("code_barre", generateur_codes::generer_code_barre(db, famille));
    return debut.mettre("type_article", "BIEN");
}

}  // namespace

Row debut(DatabaseWorker& db, std::string_view table, const Row& connue) {
    if (table == "familles_articles") return comme_la_societe(db);
    const auto tiers = std::ranges::find(TIERS, table, [](const auto& t) { return t.table; });
    Row debut;
    if (tiers == std::end(TIERS)) return debut;
    // Explicitly none where the company says none: an older base has a country of its own to put there.
    debut.mettre("pays", db.fetch_scalar("SELECT pays FROM parametres_societe ORDER BY id"));
    if (connue.est_vide("code") && generateur_codes::generation_auto_active(db, tiers->entite))
        debut.mettre("code", generateur_codes::generer_code_tiers(db, tiers->entite));
    // Employees get no payment delay, and a delay already known is kept.
    if (tiers->entite != Entite::EMPLOYE && connue.est_vide("delai_paiement"))
        debut.mettre("delai_paiement", societe_model::options(db)["nb_jours_echeance_factures"]);
    return debut;
}

Row completer(DatabaseWorker& db, std::string_view table, const Row& connue) {
    Row fiche = table == "articles" ? debut_article(db, connue) : debut(db, table, connue);
    // Known values win over the proposed ones, but a null counts as unknown: a null `pays` leaves
    // the company's country in place.
    for (const auto& [colonne, valeur] : connue)
        if (!valeur.est_null()) fiche.mettre(colonne, valeur);
    // Articles need no check here, as `debut_article` has already generated a code or thrown.
    for (const auto& tiers : TIERS)
        if (tiers.table == table && fiche.est_vide("code")) throw ErreurMetier::saisie(tr(tiers.sans_code), "code", "requis");
    return fiche;
}

}  // namespace nouvelles_fiches
