/*
 * Makes the photos that articles name lighter, one file at a time. The names found in the articles
 * are matched with the files of the company's image folder, both read once before the work starts.
 * A lighter file takes the place of the old one when the extension is the same; otherwise it gets
 * a new name, the articles are updated and the old file is set aside. `inventaire` does the
 * matching alone and adds up the sizes on disk.
 */
#include "services/donnees/allegement_photos.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "images/photos.h"
#include "modules/articles_model.h"
#include "services/articles/fichiers_articles.h"
#include "services/donnees/fichiers_orphelins.h"
#include "services/droits/acte.h"
#include "services/societe/fichiers_societe.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <map>
#include <set>

namespace fs = std::filesystem;

namespace allegement_photos {

static const Journal LOG("services.articles.allegement_photos");

namespace {

/// Who names a photo: the first article that does gives it its next name.
struct Citation {
    // `article` and `colonne` come from the first article met and serve to build a new name.
    // `colonnes` gathers the columns where any article names the file, so that `renommer` reaches
    // them all.
    std::string article, colonne;
    std::set<std::string> colonnes;
};

/// By the name of the file.
std::map<std::string, Citation> citations(DatabaseWorker& db) {
    std::string sql = "SELECT code";
    for (const auto& piece : articles_model::IMAGES) sql += ", " + std::string(piece.colonne);
    std::map<std::string, Citation> citees;
    // The order by id settles which article is the first, whatever order the engine would return.
    db.parcourir(sql + " FROM articles ORDER BY id", {}, [&](const Row& article) {
        for (const auto& piece : articles_model::IMAGES) {
            const std::string nom(rogner(article[piece.colonne].vue()));
            if (nom.empty()) continue;
            auto& citation = citees[nom];
            // An empty set shows that `citees[nom]` has just created the entry. Later articles
            // with the same photo add their column and leave the first one's code in place.
            if (citation.colonnes.empty()) citation = {article.texte("code"), piece.colonne, {}};
            citation.colonnes.insert(piece.colonne);
        }
        return true;
    });
    return citees;
}

/// The files of the folder and their bytes. What articles name otherwise is no photo of the company.
std::map<std::string, std::uintmax_t> fichiers_presents(const fs::path& dossier) {
    std::map<std::string, std::uintmax_t> presents;
    // Subfolders are neither entered nor listed.
    for (const auto& entree : fs::directory_iterator(dossier))
        if (entree.is_regular_file()) presents.emplace(fichiers::en_texte(entree.path().filename()), entree.file_size());
    return presents;
}

int cote(const fs::path& photo) {
    const auto contenu = fichiers::lire(photo);
    const auto t = contenu ? photos::taille(*contenu) : std::nullopt;
    // The longer side, or 0 when the file can't be read or measured; `alleger_une` counts on that
    // 0.
    return t ? std::max(t->largeur, t->hauteur) : 0;
}

/// Gives articles another name for a photo. False when none names it any more.
bool renommer(DatabaseWorker& db, const Citation& citation, const std::string& ancien, const std::string& nouveau) {
    return db.bloc([&] {
        std::int64_t n = 0;
        // TRIM answers to the trimming in `citations`: a name stored with spaces around it is
        // still found. The sum covers all the columns, so a single row in one of them is enough
        // for true.
        for (const auto& colonne : citation.colonnes)
            n += db.update("articles", {{colonne, nouveau}, {"date_modification", db.maintenant_serveur()}},
                           "TRIM(" + colonne + ") = ?", {ancien});
        return n > 0;
    });
}

/// The new weight; nothing when the photo stays as it is.
std::optional<std::uintmax_t> alleger_une(DatabaseWorker& db, const fs::path& photo, const Citation& citation) {
    if (photos::est_legere(photo)) return {};
    // The random name lies in the photo's own folder, so the renames below stay on one disk and
    // don't have to copy.
    fs::path neuve = photos::alleger(
        photo, photo.parent_path() / fichiers::en_chemin("optim_" + crypto::en_hexa(crypto::octets_aleatoires(16))));
    const auto octets = fs::file_size(neuve);
    try {
        const int nouveau_cote = octets < fs::file_size(photo) ? 0 : cote(neuve);
        // A file that isn't smaller is still kept if its picture is: from 300 kB and 4000 pixels
        // to 310 kB and 1600 pixels it replaces the old one, at 4000 pixels it is dropped. A side
        // of 0, for a result that can't be measured, drops it too.
        if (octets >= fs::file_size(photo) && !(nouveau_cote > 0 && nouveau_cote < cote(photo))) {
            fs::remove(neuve);
            return {};
        }
        // With the same extension the name stays, and the articles need no change.
        if (neuve.extension() == photo.extension()) {
            fs::rename(neuve, photo);
            return octets;
        }
        const std::string nom =
            fichiers_articles::nom_unique(citation.article, citation.colonne, fichiers::en_texte(neuve.extension()));
        const fs::path place = photo.parent_path() / fichiers::en_chemin(nom);
        // The file stands under its new name before any article mentions it, so no article points
        // to a missing photo. `neuve` follows the move, or the cleanup below would look for the
        // old temporary name.
        fs::rename(neuve, place);
        neuve = place;
        // The articles may have changed since they were read. If none names the photo now, the new
        // file goes and the old one stays.
        if (!renommer(db, citation, fichiers::en_texte(photo.filename()), nom)) {
            fs::remove(neuve);
            return {};
        }
    } catch (...) {
        // The error code keeps a failed removal from replacing the exception under way.
        std::error_code ignoree;
        fs::remove(neuve, ignoree);
        throw;
    }
    // Another base that shares the folder, such as a copy of this one, may still name the old file.
    sans_echec("services.articles", [&] { fichiers_orphelins::mettre_de_cote(photo); });
    fichiers_articles::oublier_miniature(photo);
    return octets;
}

}  // namespace

Inventaire inventaire(DatabaseWorker& db) {
    const auto presents = fichiers_presents(fichiers_societe::images(db));
    Inventaire tout;
    for (const auto& [nom, citation] : citations(db)) {
        ++tout.citees;
        if (const auto fichier = presents.find(nom); fichier != presents.end()) {
            ++tout.presentes;
            tout.octets += fichier->second;
        }
    }
    return tout;
}

Bilan alleger(DatabaseWorker& db, const Progression& progression) {
    const Acte acte("articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."));
    const fs::path dossier = fichiers_societe::images(db);
    const auto presents = fichiers_presents(dossier);
    const auto citees = citations(db);
    Bilan bilan;
    std::size_t rang = 0;
    for (const auto& [nom, citation] : citees) {
        // The rank grows for absent photos too. With three photos the caller is told 0, 1 and 2 of
        // 3, not 3 of 3.
        if (progression && !progression(rang++, citees.size())) {
            bilan.interrompu = true;
            break;
        }
        const auto fichier = presents.find(nom);
        if (fichier == presents.end()) {
            ++bilan.absentes;
            continue;
        }
        std::uintmax_t octets = fichier->second;
        ++bilan.examinees;
        bilan.avant += octets;
        try {
            const auto allegee = alleger_une(db, dossier / fichiers::en_chemin(nom), citation);
            ++(allegee ? bilan.allegees : bilan.inchangees);
            // A photo left as it was, or that failed, keeps its old size, so it weighs the same in
            // both totals. One going from 500 to 200 bytes and one of 100 that fails give 600
            // before and 300 after.
            octets = allegee.value_or(octets);
        } catch (const std::exception&) {
            LOG.exception(Journal::AVERTISSEMENT, "Photo %s non optimisée", {nom});
            ++bilan.echecs;
        }
        bilan.apres += octets;
    }
    action("Optimisation des photos d'articles : %s optimisée(s) sur %s, %s → %s octets",
           {bilan.allegees, bilan.examinees, bilan.avant, bilan.apres});
    return bilan;
}

}  // namespace allegement_photos
