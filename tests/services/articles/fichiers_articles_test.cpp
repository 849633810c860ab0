/*
 * Exercises the files attached to articles on a real temporary folder: joining, replacing and
 * removing them, moving the company folder, and making old photos lighter. The database holds a
 * bare file name, which is turned into a path through the company record, so the tests check the
 * column and the disk together. A change that is refused or fails half-way must leave both as they
 * were. The fixture supplies one article, a small image and a document, and most tests start by
 * joining one of them.
 */
#include "services/articles/fichiers_articles.h"

#include "aide/photos_de_test.h"
#include "services/donnees/allegement_photos.h"
#include "services/donnees/deplacement_fichiers.h"
#include "services/droits/droits_de_test.h"
#include "services/societe/fichiers_societe.h"

#include <sys/resource.h>
#include <csignal>

namespace fs = std::filesystem;
using namespace fichiers_articles;

namespace {

class FichiersArticles : public DroitsDeTest {
protected:
    // The company record is replaced so that files land under the temporary folder. Its name gives
    // the "epicerie" subfolder that the moving tests look for, and the slash in the article code
    // is there to test how file names are built.
    FichiersArticles() {
        db.execute("DELETE FROM parametres_societe");
        db.insert("parametres_societe", {{"raison_sociale", "Épicerie"}, {"repertoire_fichiers", (dossier / "ici").string()}});
        role("CHEF", {}, true);
        role("LECTEUR", {{"articles", {"LIST"}}});
        connecter("chef", {"CHEF"});
        creer(ARTICLES, {{"code", "RIZ/25"}, {"designation", "Riz"}});
        fichiers::ecrire(dossier / "photo.bmp", bmp(40, 30));
        fichiers::ecrire(dossier / "fiche.PDF", "%PDF");
    }
    // The column name is pasted into the SQL because a name cannot be a bound parameter, so pass
    // only fixed column names.
    std::string nom(const char* colonne) {
        return db.fetch_scalar("SELECT " + std::string(colonne) + " FROM articles WHERE code = 'RIZ/25'").texte();
    }
    // value() throws when the name gives no path, so this cannot be called on an empty column.
    fs::path place(const char* colonne) { return chemin(db, colonne, nom(colonne)).value(); }
    std::string stockee() { return db.fetch_scalar("SELECT repertoire_fichiers FROM parametres_societe").texte(); }

    DossierDeTest dossier;
};
SUR_SQLITE(FichiersArticles);

}  // namespace

TEST_P(FichiersArticles, se_remplacent_sans_laisser_de_trace) {
    joindre(db, "RIZ/25", "image_principale", dossier / "photo.bmp");
    const fs::path premiere = place("image_principale");
    // The slash of "RIZ/25" becomes an underscore; left as it is, it would be read as a folder.
    EXPECT_TRUE(premiere.filename().string().starts_with("RIZ_25_image_principale_")) << premiere;
    const fs::path miniature = premiere.parent_path() / "miniatures" / premiere.filename();
    EXPECT_TRUE(fs::exists(premiere) && fs::exists(miniature));

    // The very same photo is joined again, and the first file must still disappear. The new file
    // therefore needs a different name, and the thumbnail has to go along with the old one.
    joindre(db, "RIZ/25", "image_principale", dossier / "photo.bmp");
    EXPECT_FALSE(fs::exists(premiere) || fs::exists(miniature));
    joindre(db, "RIZ/25", "document1", dossier / "fiche.PDF");
    EXPECT_EQ(place("document1").extension(), ".pdf");
    // The path has to be taken before the removal: afterwards the column is empty and place would
    // throw.
    const fs::path fiche = place("document1");
    retirer(db, "RIZ/25", "document1");
    EXPECT_FALSE(fs::exists(fiche));
    EXPECT_EQ(nom("document1"), "");
}

TEST_P(FichiersArticles, d_avant_le_nom_de_la_societe_restent_trouvables) {
    // The photo is joined while there is no company record, then a named company appears. The name
    // changes where files belong, but the older photo must still be found.
    db.execute("DELETE FROM parametres_societe");
    joindre(db, "RIZ/25", "image1", dossier / "photo.bmp");
    db.insert("parametres_societe", {{"raison_sociale", "Épicerie du Port"}});
    EXPECT_TRUE(fs::exists(place("image1"))) << place("image1");
}

TEST_P(FichiersArticles, refuses_laissent_tout_en_place) {
    joindre(db, "RIZ/25", "image1", dossier / "photo.bmp");
    const fs::path ancienne = place("image1");
    // Three refusals for three reasons: an unknown article, a missing source file, and a user who
    // may only list.
    EXPECT_THROW(joindre(db, "PARTI", "image1", dossier / "photo.bmp"), ErreurMetier);
    EXPECT_THROW(joindre(db, "RIZ/25", "image1", dossier / "absente.png"), fs::filesystem_error);
    connecter("awa", {"LECTEUR"});
    EXPECT_THROW(joindre(db, "RIZ/25", "image1", dossier / "photo.bmp"), DroitRefuse);
    EXPECT_THROW(retirer(db, "RIZ/25", "image1"), DroitRefuse);
    EXPECT_EQ(place("image1"), ancienne);
    // The iterator counts subfolders as well as files, so 1 means that the first photo is alone
    // and no refused attempt left a copy behind.
    EXPECT_EQ(std::distance(fs::directory_iterator(ancienne.parent_path()), {}), 1);
}

TEST_P(FichiersArticles, ne_sont_jamais_des_programmes) {
    // The content is the same for each name, so the name alone decides. Only the last extension
    // counts, a trailing space spoils it, and ".pdf" is a hidden file without an extension.
    for (const char* nom : {"facture.pdf.exe", "facture.desktop", "facture.sh", "facture.pdf ", "facture", ".pdf"}) {
        fichiers::ecrire(dossier / nom, "%PDF");
        EXPECT_THROW(joindre(db, "RIZ/25", "document1", dossier / nom), ErreurMetier) << nom;
    }
    // The case of the extension is ignored, and an apostrophe or spaces in the name do no harm.
    for (const char* nom : {"facture.PDF", "photo d'un navigateur.jfif"}) {
        fichiers::ecrire(dossier / nom, "%PDF");
        EXPECT_NO_THROW(joindre(db, "RIZ/25", "document1", dossier / nom)) << nom;
    }
}

TEST_P(FichiersArticles, n_ont_que_des_noms_simples) {
    // A stored name must be a single file name. Backslashes and drive letters are refused too,
    // though Linux would accept them as ordinary characters.
    for (const char* faux : {"", " ", "..", "../x.png", "/etc/passwd", "a\\b", "C:x"}) {
        EXPECT_FALSE(chemin(db, "image1", faux)) << faux;
        EXPECT_FALSE(miniature(db, faux)) << faux;
    }
}

TEST_P(FichiersArticles, suivent_le_dossier_de_la_societe) {
    joindre(db, "RIZ/25", "image1", dossier / "photo.bmp");
    joindre(db, "RIZ/25", "document1", dossier / "fiche.PDF");
    const fs::path ancienne = place("image1"), images = ancienne.parent_path(), societe = images.parent_path();
    const fs::path recu = societe / "documents" / "depenses" / "D1.jpg", la = dossier / "la" / "epicerie";
    // None of these files is named in an article column, yet they belong to the company folder and
    // must move with it, nested folders included.
    for (const fs::path& fichier :
         {images / "imports_mobiles" / "photo.jpg", images / "imports_mobiles" / "7" / "A1.jpg", recu, societe / "logo.png"})
        fichiers::ecrire(fichier, "a revoir");
    // A logo already waits at the destination with other content; the one being moved must replace
    // it.
    fichiers::ecrire(la / "logo.png", "un ancien");
    db.insert("depenses", {{"numero", "D1"}, {"libelle", "Taxi"}, {"justificatif_chemin", recu.string()}});
    const auto rapport = deplacement_fichiers::changer(db, (dossier / "la").string());
    // The two joined files plus the four written above make six; the old logo at the destination
    // is not counted.
    EXPECT_EQ(rapport.deplaces, 6);
    EXPECT_EQ(fichiers::lire(la / "logo.png"), "a revoir");
    EXPECT_TRUE(fs::exists(la / "images" / "imports_mobiles" / "7" / "A1.jpg"));
    // An expense keeps the full path of its receipt, not a bare name as articles do, so the move
    // has to rewrite the column itself.
    EXPECT_TRUE(fs::exists(db.fetch_scalar("SELECT justificatif_chemin FROM depenses WHERE numero = 'D1'").texte()));
    EXPECT_TRUE(fs::exists(place("image1")) && fs::exists(place("document1")));
    EXPECT_TRUE(fs::exists(place("image1").parent_path() / "imports_mobiles" / "photo.jpg"));
    EXPECT_FALSE(fs::exists(ancienne.parent_path().parent_path()));
}

TEST_P(FichiersArticles, ne_se_perdent_pas_dans_un_dossier_a_deux_noms) {
    joindre(db, "RIZ/25", "image1", dossier / "photo.bmp");
    // Two spellings now lead to one folder. Comparing the texts would see a move and handle the
    // files as if they had somewhere to go; instead nothing moves and only the new spelling is
    // stored.
    fs::create_directory_symlink(dossier / "ici", dossier / "alias");
    const std::string alias = (dossier / "alias").string();
    EXPECT_TRUE(deplacement_fichiers::preparer(db, alias).identique);
    EXPECT_EQ(deplacement_fichiers::changer(db, alias).deplaces, 0);
    EXPECT_EQ(stockee(), alias);
    EXPECT_TRUE(fs::exists(place("image1")));
}

TEST_P(FichiersArticles, restent_ou_ils_sont_quand_le_nouveau_dossier_n_en_veut_pas) {
    joindre(db, "RIZ/25", "image1", dossier / "photo.bmp");
    joindre(db, "RIZ/25", "image2", dossier / "photo.bmp");
    // The second photo is swollen to 200,000 bytes so that it breaks the 100,000 byte limit set
    // below, which the small first photo does not reach.
    fichiers::ecrire(place("image2"), std::string(200'000, 'x'));
    const std::string avant = stockee();
    const fs::path la = dossier / "la", copie = la / "epicerie" / "images" / nom("image1");
    // After each refusal the setting and both photos must be where they were, which means that no
    // original may be deleted before all the copies have succeeded.
    const auto refus = [&] {
        EXPECT_THROW(deplacement_fichiers::changer(db, la.string()), ErreurMetier);
        EXPECT_EQ(stockee(), avant);
        EXPECT_TRUE(fs::exists(place("image1")) && fs::exists(place("image2")));
    };
    {  // a disk that is full half-way
        // Going past the file size limit raises SIGXFSZ, which ends the process by default; once
        // ignored, the write fails with an error the code can handle. The limit applies to the
        // whole process, so it is put back before anything else is written. Only the soft limit is
        // lowered, because an ordinary process could not raise the hard one again.
        const auto ancien = std::signal(SIGXFSZ, SIG_IGN);
        rlimit limite;
        getrlimit(RLIMIT_FSIZE, &limite);
        const rlimit pleine{100'000, limite.rlim_max};
        setrlimit(RLIMIT_FSIZE, &pleine);
        refus();
        setrlimit(RLIMIT_FSIZE, &limite);
        std::signal(SIGXFSZ, ancien);
    }
    EXPECT_FALSE(fs::exists(copie));
    // Unlike the logo, a photo of the same name at the destination is not overwritten: the move is
    // refused and the file found there keeps its content.
    fichiers::ecrire(copie, "une autre");
    refus();
    EXPECT_EQ(fichiers::lire(copie), "une autre");
}

TEST_P(FichiersArticles, d_avant_la_regle_s_allegent_sans_que_personne_perde_sa_photo) {
    const fs::path images = fichiers_societe::images(db);
    fichiers::ecrire(images / "vieille.bmp", bmp(1600, 1200));
    fichiers::ecrire(images / "grande.jpg", photo_de_telephone(dossier / ".", 1600, 1200, 1, true));
    fichiers::ecrire(images / "petite.jpg", photo_de_telephone(dossier / ".", 300, 200, 1));
    const auto petite = fs::last_write_time(images / "petite.jpg");
    // Four distinct names are cited over the two articles, as "vieille.bmp" serves both and counts
    // once. "partie.jpg" has no file, which leaves three present.
    creer(ARTICLES, {{"code", "SEL"}, {"designation", "Sel"}, {"image1", "vieille.bmp"}, {"image2", "partie.jpg"}});
    db.update("articles", {{"image_principale", "vieille.bmp"}, {"image1", "grande.jpg"}, {"image2", "petite.jpg"}}, "code = ?",
              {"RIZ/25"});
    const auto avant = allegement_photos::inventaire(db);
    EXPECT_EQ(std::pair(avant.citees, avant.presentes), std::pair(std::size_t{4}, std::size_t{3}));

    const auto bilan = allegement_photos::alleger(db);
    // In order: three photos examined, two made lighter (the bitmap and the large JPEG), one left
    // alone, one missing, no failure. The missing one is not among those examined.
    EXPECT_EQ((std::vector{bilan.examinees, bilan.allegees, bilan.inchangees, bilan.absentes, bilan.echecs}),
              (std::vector<std::size_t>{3, 2, 1, 1, 0}));
    EXPECT_EQ(bilan.apres, allegement_photos::inventaire(db).octets);
    // The bitmap becomes a JPEG and so changes its name. Both articles that cite it must receive
    // the new name before the old file goes, or one of them would lose its photo.
    const std::string neuve = nom("image_principale");
    EXPECT_THAT(neuve, testing::EndsWith(".jpg"));
    EXPECT_EQ(db.fetch_scalar("SELECT image1 FROM articles WHERE code = 'SEL'").texte(), neuve);
    EXPECT_FALSE(fs::exists(images / "vieille.bmp"));
    EXPECT_EQ(photos::taille(fichiers::lire(images / "grande.jpg").value()).value().largeur, 1200);
    // The same write time shows that the small photo was not even rewritten. A second run then
    // finds nothing to do, so photos do not lose quality each time.
    EXPECT_EQ(fs::last_write_time(images / "petite.jpg"), petite);
    EXPECT_EQ(allegement_photos::alleger(db).allegees, 0u);

    connecter("lecteur", {"LECTEUR"});
    EXPECT_THROW(allegement_photos::alleger(db), ErreurMetier);
}
