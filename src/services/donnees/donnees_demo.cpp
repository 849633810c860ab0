/*
 * Puts demonstration data into the open company, takes it out again, or builds a test company in a
 * new SQLite file. inserer and retirer demand the right first and work on one set, known by the
 * mark of its Taille; creer_societe works under an ActeLibre and hands the new base to its caller.
 */
#include "services/donnees/donnees_demo.h"

#include "base/fichiers.h"
#include "migrations/bases.h"
#include "modules/societe_model.h"
#include "services/donnees/retrait_demo.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace donnees_demo {

// Throws for a user without the right. Callers keep the returned Acte in a named variable, so that
// it lasts as long as their work.
static Acte exiger_droit() {
    return Acte("donnees_demo", "LIST", tr("Vous n'avez pas le droit de charger des données de démonstration."));
}

bool est_societe_demo(DatabaseWorker& db) {
    // A base whose options can't be read counts as an ordinary one.
    return sans_echec("services.donnees", false,
                      [&] { return db.fetch_scalar("SELECT base_test FROM options_logiciel ORDER BY id").vrai(); });
}

bool contient_pieces(DatabaseWorker& db) {
    constexpr const char* TABLES[] = {"entetes_documents", "reglements",     "tickets_pos",
                                      "depenses",          "bulletins_paie", "mouvements_stock"};
    // One row in one of these tables is enough, so each query asks for a single row and the search
    // stops at the first table that has one.
    return std::ranges::any_of(
        TABLES, [&](const std::string& table) { return !db.fetch_all("SELECT id FROM " + table, {}, {.limit = 1}).empty(); });
}

jeu_demo::Comptes inserer(DatabaseWorker& db, const jeu_demo::Taille& taille, const jeu_demo::Progression& progression) {
    const Acte acte = exiger_droit();
    // One article of this set is enough to refuse, before anything is written.
    if (jeu_demo::compter(db, taille).articles > 0)
        throw ErreurMetier(
            tr("Ce jeu de données est déjà présent en base.\nSupprimez-le d'abord avant d'en générer un nouveau."));
    const auto comptes = jeu_demo::inserer(db, taille, progression);
    action("Données de démonstration %s insérées", {taille.marque});
    return comptes;
}

void retirer(DatabaseWorker& db, const jeu_demo::Taille& taille, const jeu_demo::Progression& progression) {
    const Acte acte = exiger_droit();
    try {
        retrait_demo::retirer(db, taille.marque, progression);
        action("Données de démonstration %s supprimées", {taille.marque});
    } catch (const std::exception& e) {
        // The failure is logged and then passed on unchanged, so the caller still has to report
        // it.
        action("Suppression des données de démonstration %s impossible : %s", {taille.marque, e.what()}, {.echec = true});
        throw;
    }
}

std::unique_ptr<DatabaseWorker> creer_societe(const std::filesystem::path& fichier) {
    const ActeLibre acte;  // in a base of its own
    const std::string nom = fichiers::en_texte(fichier);
    if (std::filesystem::exists(fichier))
        throw ErreurMetier(tr("Le fichier « {fichier} » existe déjà : choisissez un autre nom.", {{"fichier", nom}}));
    auto db = creer_base({Moteur::SQLITE, {{"database", nom}}});
    db->bloc([&] {
        // Called ahead of the UPDATE, which can only mark a row that exists.
        societe_model::options(*db);
        db->execute("UPDATE options_logiciel SET base_test = 1");
        const Row societe{{"raison_sociale", RAISON_SOCIALE}, {"nom_court", "PROBAR"}};
        // An update that touches no row means that the company has none yet, so it is inserted.
        if (db->update("parametres_societe", societe, "1 = 1") == 0) db->insert("parametres_societe", societe);
    });
    // Calls jeu_demo directly: the inserer above would demand the right that ActeLibre stands in
    // for.
    jeu_demo::inserer(*db, jeu_demo::REDUIT);
    action("Société de test créée (%s)", {nom});
    return db;
}

}  // namespace donnees_demo
