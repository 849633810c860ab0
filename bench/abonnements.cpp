// What it costs to bill a thousand due periods, and to list their contracts.

#include "db/query_builder.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_service.h"
#include "services/droits/rbac.h"

#include <stdexcept>

namespace {

// Twelve monthly periods per contract run from a year ago to yesterday, so the next one starts
// today and is the one still to bill.
constexpr int CONTRATS = 1000, PERIODES = 12;
// Written to libelle on every contract, and that column is how effacer finds them again. A
// contract inserted without it would stay in the base.
constexpr const char* MARQUE = "MESURE";

/// Contracts of the last year, each with one period left to bill.
void abonner(DatabaseWorker& db) {
    // All contracts share the first client that is active and not blocked, and the first article.
    const Value client = db.fetch_scalar("SELECT id FROM clients WHERE est_actif = 1 AND est_bloque = 0 ORDER BY id");
    const Value article = db.fetch_scalar("SELECT code FROM articles ORDER BY id");
    const Date debut = Date::aujourdhui().plus_mois(-PERIODES);
    for (int i = 0; i < CONTRATS; ++i) {
        const Value id = db.insert("abonnements", {{"numero", MARQUE + std::to_string(i)},
                                                   {"libelle", MARQUE},
                                                   {"sens", "VENTE"},
                                                   {"tiers_id", client},
                                                   {"tiers_nom", MARQUE},
                                                   {"date_debut", debut.texte()}});
        // Two lines per contract, at 1000 and 2000 before tax.
        for (int l = 1; l <= 2; ++l)
            db.insert("lignes_abonnements", {{"abonnement_id", id},
                                             {"numero_ligne", l},
                                             {"article_code", article},
                                             {"designation", MARQUE},
                                             {"prix_unitaire_ht", 1000 * l}});
        // A period ends the day before the next one starts: with debut on 10 March, p = 0 runs
        // from 10 March to 9 April. IGNOREE marks these twelve as dealt with, which leaves only
        // the period after them to bill.
        for (int p = 0; p < PERIODES; ++p)
            db.insert("echeances_abonnements", {{"abonnement_id", id},
                                                {"periode_debut", debut.plus_mois(p).texte()},
                                                {"periode_fin", debut.plus_mois(p + 1).plus_jours(-1).texte()},
                                                {"statut", "IGNOREE"}});
    }
}

/// The base stays as it was found.
void effacer(DatabaseWorker& db) {
    // The order matters. Invoices are found through the periods and periods through their
    // contract, so documents go first and contracts last. Were the contracts deleted earlier, the
    // subqueries would match nothing and the rest would stay behind.
    db.bloc([&] {
        // The second fragment contains the first, so either one holds a single placeholder and
        // takes MARQUE as its only parameter.
        const std::string contrats = " IN (SELECT id FROM abonnements WHERE libelle = ?)",
                          factures =
                              " IN (SELECT document_numero FROM echeances_abonnements WHERE abonnement_id" + contrats + ")";
        db.delete_from("lignes_documents", "document_numero" + factures, {MARQUE});
        db.delete_from("entetes_documents", "numero" + factures, {MARQUE});
        for (const char* table : {"echeances_abonnements", "lignes_abonnements"})
            db.delete_from(table, "abonnement_id" + contrats, {MARQUE});
        db.delete_from("abonnements", "libelle = ?", {MARQUE});
    });
}

}  // namespace

int main() {
    using namespace abonnements_facturation;
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    // Read before the update below forces the option to 1, so that the end of the run can put the
    // old value back.
    const Value module = societe_model::options(db)["module_abonnements_actif"];
    db.update("options_logiciel", {{"module_abonnements_actif", 1}}, "1 = 1");

    // Contract numbers are the same in each run, MESURE0 to MESURE999, so leftovers would mix with
    // the new ones.
    effacer(db);  // what a run that was stopped may have left
    db.bloc([&] { abonner(db); });
    figure("lister_1000", duree([&] {
                              auto abonnements = modeles::search(db, ABONNEMENTS, {}, {});
                              abonnements_service::chiffrer(db, abonnements);
                          }) * 1000,
           "ms");
    const auto dues = echeances_a_facturer(db);
    Bilan bilan;
    // Timed as a single pass, because billing uses up the due periods it is given.
    const double passe = une_duree([&] { bilan = facturer(db, {dues.begin(), dues.end()}); });
    effacer(db);
    db.update("options_logiciel", {{"module_abonnements_actif", module}}, "1 = 1");
    // Checked only after the base has been cleaned and the option restored, so a failed run leaves
    // neither contracts nor a changed setting. No billing figure is printed in that case.
    if (bilan.factures.size() < CONTRATS) throw std::runtime_error("périodes refusées");
    figure("facturer_1000", passe, "s");
}
