/*
 * Builds the company that the gallery's list screens read, in an SQLite database held in memory.
 * The first call of base() opens it, applies the schema, fills the tables in one block and logs a
 * user in; later calls return the same object. The order counts, since the inserts need the tables
 * and the login needs a user.
 */
#include "galerie/galerie.h"
#include "migrations/schema.h"
#include "services/droits/rbac.h"

static void remplir(DatabaseWorker& db) {
    constexpr const char* NOMS[] = {"Garage", "Boulangerie", "Clinique", "Pharmacie", "Quincaillerie", "Librairie", "Pressing"};
    constexpr const char* LIEUX[] = {"du Port", "Nzeng Ayong", "El Rapha", "de la Mosquée", "des Lacs", "Moderne"};
    constexpr const char* VILLES[] = {"Libreville", "Port-Gentil", "Franceville", "Oyem", "Lambaréné"};
    // The divisors are the array sizes. Client 1 is "Boulangerie Nzeng Ayong 1" in Port-Gentil,
    // code CL100001. The month runs from 1 to 9, so one digit after the "0" is enough.
    for (int i = 1; i <= 10'000; ++i)
        db.insert("clients", {{"code", "CL" + std::to_string(100'000 + i)},
                              {"raison_sociale", std::string(NOMS[i % 7]) + " " + LIEUX[i % 6] + " " + std::to_string(i)},
                              {"ville", VILLES[i % 5]},
                              {"telephone1", "06 " + std::to_string(200'000 + i)},
                              {"plafond_credit", i % 4 * 250'000},
                              {"date_debut_relation", "2024-0" + std::to_string(1 + i % 9) + "-15"}});
    // The second client has an invoice.
    const Row client = *db.fetch_one("SELECT id, raison_sociale FROM clients WHERE code = 'CL100002'");
    db.insert("entetes_documents", {{"numero", "FAV-2026-000001"},
                                    {"type_document", "FACTURE_VENTE"},
                                    {"sens", "VENTE"},
                                    {"date_document", "2026-01-15"},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_id", client["id"]},
                                    {"tiers_nom", client["raison_sociale"]}});
}

DatabaseWorker& galerie::base() {
    static DatabaseWorker db(Moteur::SQLITE, {{"database", ":memory:"}});
    // A static initialiser runs once, so the filling does too. The user comes from the schema, as
    // remplir adds none.
    static const bool remplie = [] {
        appliquer_schema(db);
        db.bloc([] { remplir(db); });
        rbac().login(db, *db.fetch_one("SELECT * FROM utilisateurs"));
        return true;
    }();
    (void)remplie;
    return db;
}
