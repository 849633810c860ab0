// What is done to whole bases: copying one while it works, filling one with test data and clearing it, importing a table.

#include "base/fichiers.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/retrait_jeu.h"
#include "services/donnees/transfert_tables.h"
#include "services/droits/rbac.h"

#include <atomic>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;

namespace {

/// Copies a base while another connection writes 50 rows a second, and notes the longest of its waits.
double copier_en_travaillant(const Connexion& base, const fs::path& vers, double& attente) {
    std::atomic<bool> fini = false;
    std::thread vendeur([&] {
        DatabaseWorker db(base.moteur, base.params);
        while (!fini) {
            attente = std::max(attente, une_duree([&] {
                                   db.insert("audit_log", {{"action", "UPDATE"}, {"donnees_apres", "x"}});
                               }));
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    });
    const double duree = une_duree([&] { copie_base::copier(base, vers); });
    fini = true;
    vendeur.join();
    return duree;
}

void gonfler(DatabaseWorker& db, const fs::path& fichier, std::uintmax_t octets) {
    const std::string texte(900, 'x');
    while (fs::file_size(fichier) < octets) {
        std::vector<Params> lignes(20'000, {texte});
        db.execute_many("INSERT INTO audit_log (action, donnees_apres) VALUES ('INSERT', ?)", lignes);
        db.execute("PRAGMA wal_checkpoint(PASSIVE)");
    }
}

}  // namespace

int main() {
    const fichiers::DossierTemporaire dossier("vernalis-mesure-");
    const fs::path fichier = dossier / "base.db";
    const Connexion base{Moteur::SQLITE, {{"database", fichiers::en_texte(fichier)}}};
    DatabaseWorker db(base.moteur, base.params);
    appliquer_schema(db);
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());

    figure("grand_jeu", une_duree([&] { jeu_test::inserer(db, jeu_test::GRAND); }), "s");
    figure("grand_jeu_retrait", une_duree([&] { retrait_jeu::retirer(db, jeu_test::GRAND.marque); }), "s");

    const fs::path table = dossier / "articles.txt";
    {
        std::ofstream f(table);
        f << "articles\ncode\tdesignation\tprix_vente_ht\n";
        for (int i = 0; i < 100'000; ++i) f << "A" << i << "\tArticle importé " << i << "\t" << i << ".0\n";
    }
    figure("import_100000", une_duree([&] { transfert_tables::importer(db, transfert_tables::analyser(db, table), false); }),
           "s");

    gonfler(db, fichier, 500'000'000);
    double attente = 0;
    figure("copie_500_mo", copier_en_travaillant(base, dossier / "copie.db", attente), "s");
    figure("copie_500_mo_attente", attente, "s");
}
