// What is done to whole bases: copying one while it works, filling one with test data and clearing it, importing a table.

#include "base/fichiers.h"
#include "images/photos.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/donnees/allegement_photos.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/retrait_demo.h"
#include "services/donnees/transfert_tables.h"
#include "services/droits/rbac.h"
#include "services/societe/fichiers_societe.h"

#include <sys/resource.h>
#include <atomic>
#include <cmath>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;

namespace {

/// Copies a base while another connection writes 50 rows a second, and notes the longest of its waits.
double copier_en_travaillant(const Connexion& base, const fs::path& vers, double& attente) {
    // Atomic because this thread sets it while the writer reads it. attente has no such
    // protection: the writer alone changes it, and the caller reads it only after the join.
    std::atomic<bool> fini = false;
    std::thread vendeur([&] {
        DatabaseWorker db(base.moteur, base.params);
        while (!fini) {
            attente =
                std::max(attente, une_duree([&] { db.insert("audit_log", {{"action", "UPDATE"}, {"donnees_apres", "x"}}); }));
            // The pause follows the insert, so 50 rows a second is the ceiling: an insert held up
            // for 100 ms lowers the rate to about 8.
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    });
    const double duree = une_duree([&] { copie_base::copier(base, vers); });
    fini = true;
    // The thread holds references to fini and attente, so it has to end before this function
    // returns.
    vendeur.join();
    return duree;
}

/// Photos of 12 megapixels as phones take them, each on an article of its own.
void photographier(DatabaseWorker& db, int n) {
    constexpr std::uint32_t LARGEUR = 4000, HAUTEUR = 3000, ENTETE = 54;
    std::string bmp("BM");
    // Writes the low byte first, as BMP wants it: 4000 is 0x0FA0 and comes out as A0 0F 00 00.
    const auto nombre = [&](std::uint32_t x, int octets) {
        for (int i = 0; i < octets; ++i) bmp += static_cast<char>(x >> 8 * i & 255);
    };
    // File size, reserved, start of the pixels, size of the second header, width, height. A row
    // takes 4000 * 3 = 12,000 bytes, a multiple of 4, so BMP asks for no padding.
    for (const std::uint32_t x : {ENTETE + LARGEUR * HAUTEUR * 3, 0u, ENTETE, 40u, LARGEUR, HAUTEUR}) nombre(x, 4);
    nombre(1, 2), nombre(24, 2);
    // 30 bytes are written so far; the 24 added here are zeros, which in BMP also means no
    // compression.
    bmp.resize(ENTETE);
    std::uint32_t hasard = 1;
    for (std::uint32_t y = 0; y < HAUTEUR; ++y)
        for (std::uint32_t x = 0; x < LARGEUR; ++x)
            for (std::uint32_t c = 0; c < 3; ++c) {
                // Unsigned overflow simply wraps. The five top bits give a grain of 0 to 31 over
                // the smooth waves, and the fixed start makes the same picture at each run.
                hasard = hasard * 1664525 + 1013904223;
                bmp += static_cast<char>(90 + 60 * std::sin((x + 700 * c) / 310.0) * std::cos(y / 170.0) + (hasard >> 27));
            }
    const fs::path dossier = fichiers_societe::images(db);
    fichiers::ecrire(dossier / "photo.bmp", bmp);
    const fs::path photo = photos::alleger(dossier / "photo.bmp", dossier / "photo", LARGEUR, bmp.size());
    for (int i = 0; i < n; ++i) {
        const std::string code = "PHOTO-" + std::to_string(i);
        fs::copy_file(photo, dossier / (code + ".jpg"));
        db.insert("articles", {{"code", code}, {"designation", code}, {"image_principale", code + ".jpg"}});
    }
}

void gonfler(DatabaseWorker& db, const fs::path& fichier, std::uintmax_t octets) {
    const std::string texte(900, 'x');
    while (fs::file_size(fichier) < octets) {
        std::vector<Params> lignes(20'000, {texte});
        db.execute_many("INSERT INTO audit_log (action, donnees_apres) VALUES ('INSERT', ?)", lignes);
        // In WAL mode new rows wait in a file beside the base. Without this the size that the loop
        // tests would lag behind what was written.
        db.execute("PRAGMA wal_checkpoint(PASSIVE)");
    }
}

}  // namespace

int main() {
    // Declared before db, hence destroyed after it, once the connection is closed.
    const fichiers::DossierTemporaire dossier("vernalis-mesure-");
    const fs::path fichier = dossier / "base.db";
    const Connexion base{Moteur::SQLITE, {{"database", fichiers::en_texte(fichier)}}};
    DatabaseWorker db(base.moteur, base.params);
    appliquer_schema(db);
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());

    // First, while the memory is nobody else's.
    db.insert("parametres_societe",
              {{"raison_sociale", "Mesures"}, {"repertoire_fichiers", fichiers::en_texte(dossier / "fichiers")}});
    photographier(db, 200);
    figure("photos_200", une_duree([&] { allegement_photos::alleger(db); }), "s");
    // ru_maxrss is a peak that never comes down, in kilobytes on Linux. Read any later, it would
    // include the measures that follow.
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    figure("photos_200_memoire", static_cast<double>(usage.ru_maxrss) / 1024, "Mo");

    figure("grand_jeu", une_duree([&] { jeu_demo::inserer(db, jeu_demo::GRAND); }), "s");
    figure("grand_jeu_retrait", une_duree([&] { retrait_demo::retirer(db, jeu_demo::GRAND.marque); }), "s");

    const fs::path table = dossier / "articles.txt";
    {
        // The block closes the stream, so the whole table is on the disk before the import reads
        // it.
        std::ofstream f(table);
        f << "articles\ncode\tdesignation\tprix_vente_ht\n";
        for (int i = 0; i < 100'000; ++i) f << "A" << i << "\tArticle importé " << i << "\t" << i << ".0\n";
    }
    // The reading of the file by analyser is timed along with the import.
    figure("import_100000", une_duree([&] { transfert_tables::importer(db, transfert_tables::analyser(db, table), false); }),
           "s");

    gonfler(db, fichier, 500'000'000);
    double attente = 0;
    figure("copie_500_mo", copier_en_travaillant(base, dossier / "copie.db", attente), "s");
    figure("copie_500_mo_attente", attente, "s");
}
