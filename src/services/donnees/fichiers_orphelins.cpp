#include "services/donnees/fichiers_orphelins.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "modules/articles_model.h"
#include "services/droits/acte.h"
#include "services/societe/fichiers_societe.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <set>

namespace fs = std::filesystem;

namespace fichiers_orphelins {

static const Journal LOG("services.donnees.fichiers_orphelins");

/// The names that articles and the company give, without folders.
static std::set<std::string> cites(DatabaseWorker& db) {
    std::set<std::string> noms;
    const auto lire = [&](const std::string& sql) {
        db.parcourir(sql, {}, [&](const Row& ligne) {
            for (const Value& valeur : ligne.valeurs())
                if (const auto nom = rogner(valeur.vue()); !nom.empty())
                    noms.insert(fichiers::en_texte(fichiers::en_chemin(nom).filename()));
            return true;
        });
    };
    std::string colonnes = "image_chemin";
    for (const auto* pieces : {&articles_model::IMAGES, &articles_model::DOCUMENTS})
        for (const auto& piece : *pieces) colonnes += ", " + std::string(piece.colonne);
    lire("SELECT " + colonnes + " FROM articles");
    lire("SELECT logo_chemin FROM parametres_societe");
    return noms;
}

std::vector<Fichier> chercher(DatabaseWorker& db, fs::file_time_type quand) {
    const auto noms = cites(db);
    std::vector<Fichier> orphelins;
    for (const bool image : {true, false}) {
        std::vector<Fichier> trouves;
        for (const auto& entree :
             fs::directory_iterator(image ? fichiers_societe::images(db) : fichiers_societe::documents(db))) {
            if (!entree.is_regular_file() || entree.last_write_time() > quand - DELAI ||
                noms.contains(fichiers::en_texte(entree.path().filename())))
                continue;
            const auto age = std::chrono::duration_cast<std::chrono::seconds>(quand - entree.last_write_time());
            trouves.push_back(
                {entree.path(), image, entree.file_size(), horodatage(std::chrono::system_clock::now() - age).substr(0, 16)});
        }
        std::ranges::sort(trouves, {}, &Fichier::chemin);
        orphelins.insert(orphelins.end(), trouves.begin(), trouves.end());
    }
    return orphelins;
}

void mettre_de_cote(const fs::path& fichier) {
    const fs::path dossier = fichier.parent_path() / ("orphelins_" + aujourdhui());
    fs::create_directories(dossier);
    fs::rename(fichier, dossier / fichier.filename());
}

std::size_t ecarter(DatabaseWorker& db, const std::vector<Fichier>& liste) {
    const Acte acte("articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."));
    std::set<fs::path> encore;
    for (const Fichier& orphelin : chercher(db)) encore.insert(orphelin.chemin);
    std::size_t n = 0;
    for (const Fichier& fichier : liste) {
        if (!encore.contains(fichier.chemin)) continue;
        try {
            mettre_de_cote(fichier.chemin);
            ++n;
        } catch (const std::exception&) {
            LOG.exception(Journal::AVERTISSEMENT, "Fichier orphelin %s non écarté", {fichiers::en_texte(fichier.chemin)});
        }
    }
    action("Fichiers orphelins écartés : %s", {n});
    return n;
}

}  // namespace fichiers_orphelins
