/*
 * Keeps the files of articles on disk in step with the columns that name them. A new file is
 * written under a fresh name first, then the column is changed, and the old file is removed last,
 * so a failure on the way leaves the column naming a file that is still there. Removal is handed
 * to `Ensemble::ensuite` instead of being done on the spot. Small JPEGs of photos are drawn on
 * demand into a `miniatures` folder beside them and reused while they are no older than the photo.
 */
#include "services/articles/fichiers_articles.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/ensemble.h"
#include "images/photos.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/droits/acte.h"
#include "services/societe/fichiers_societe.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace fs = std::filesystem;

using articles_model::DOCUMENTS;
using articles_model::IMAGES;
using articles_model::Piece;

namespace fichiers_articles {

static const Journal LOG("services.articles.fichiers_articles");

namespace {

constexpr std::size_t POIDS_SANS_MINIATURE = 300 * 1024;

// Also serves as the check of a column name: one in neither list is a programming error and
// throws.
bool est_image(std::string_view colonne) {
    const auto est_elle = [&](const Piece& piece) { return piece.colonne == colonne; };
    if (std::ranges::any_of(IMAGES, est_elle)) return true;
    if (std::ranges::any_of(DOCUMENTS, est_elle)) return false;
    throw std::logic_error("No file of an article: " + std::string(colonne));
}

// Refuses blank names, the two dot names and whatever holds a slash, backslash or colon, so that a
// name joined to the folder cannot lead out of it.
bool est_nom_simple(std::string_view nom) {
    return !rogner(nom).empty() && nom != "." && nom != ".." && nom.find_first_of("/\\:") == std::string_view::npos;
}

// For `images/a.png` this is `images/miniatures/a.jpg`.
fs::path place_miniature(const fs::path& photo) {
    return photo.parent_path() / "miniatures" / photo.stem().replace_extension(".jpg");
}

/// What is no longer named anywhere may stay where it can't be deleted.
void effacer(const fs::path& fichier, bool image) {
    std::error_code ignoree;
    fs::remove(fichier, ignoree);
    if (image) oublier_miniature(fichier);
}

/// Writes the name into the column, and gives the one that it held.
std::string remplacer_nom(DatabaseWorker& db, std::string_view article_code, std::string_view colonne, const std::string& nom) {
    // The old name is read and the new one written in one bloc, so the name returned is the one
    // that was replaced. An empty new name is stored as null.
    return db.bloc([&] {
        auto article = modeles::par_code(db, ARTICLES, article_code);
        if (!article) throw ErreurMetier::introuvable(tr("Cet article n'existe plus : il a été supprimé entre-temps."));
        std::string ancien = article->texte(colonne);
        if (!article->mettre(colonne, nom.empty() ? Value() : Value(nom)).save_columns({std::string(colonne)}))
            throw article->erreur();
        return ancien;
    });
}

Acte exiger_droit() {
    return Acte("articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."));
}

/// The old file goes once nothing names it.
void oublier(DatabaseWorker& db, std::string_view colonne, const std::string& ancien) {
    // A column that was empty, or held something other than a bare name, gives no path and nothing
    // is deleted. The lambda takes copies, since it may run after this function has returned.
    if (const auto fichier = chemin(db, colonne, ancien))
        Ensemble::ensuite(db, [fichier = *fichier, image = est_image(colonne)] { effacer(fichier, image); });
}

}  // namespace

std::optional<fs::path> chemin(DatabaseWorker& db, std::string_view colonne, std::string_view nom) {
    if (!est_nom_simple(nom)) return std::nullopt;
    return fichiers_societe::racine(db) / (est_image(colonne) ? "images" : "documents") / fichiers::en_chemin(nom);
}

std::string nom_unique(std::string_view article_code, std::string_view colonne, std::string_view extension) {
    std::string code(article_code.empty() ? "article" : article_code);
    // Only ASCII characters are replaced: bytes from 0x80 up belong to longer UTF-8 characters and
    // would be broken. "AB/12" and "AB 12" both become "AB_12", which the moment and the chance
    // part then tell apart.
    for (char& c : code)
        if (static_cast<unsigned char>(c) < 0x80 && !std::isalnum(static_cast<unsigned char>(c)) && c != '-') c = '_';
    std::string moment = maintenant();
    std::erase_if(moment, [](char c) { return c < '0' || c > '9'; });
    // Four random bytes make eight hexadecimal digits.
    return fichiers::en_nom(code) + "_" + std::string(colonne) + "_" + moment + "_" +
           crypto::en_hexa(crypto::octets_aleatoires(4)) + minuscules(extension);
}

std::string joindre(DatabaseWorker& db, std::string_view article_code, std::string_view colonne, const fs::path& source) {
    const Acte acte = exiger_droit();
    fichiers_societe::exiger_document(source);
    // Asked before anything is written, so an unknown column throws without leaving a file behind.
    const bool image = est_image(colonne);
    fs::path fichier;
    if (image) {
        // The name is given without extension, and the path that `alleger` returns is the one to
        // keep: the column takes its name from there.
        fichier =
            photos::alleger(source, fichiers_societe::images(db) / fichiers::en_chemin(nom_unique(article_code, colonne, "")));
    } else {
        fichier = fichiers_societe::documents(db) /
                  fichiers::en_chemin(nom_unique(article_code, colonne, fichiers::en_texte(source.extension())));
        try {
            fs::copy_file(source, fichier);
        } catch (...) {
            effacer(fichier, false);  // half of it, on a full disk
            throw;
        }
    }
    const std::string nom = fichiers::en_texte(fichier.filename());
    std::string ancien;
    // Until the column names it, the new file belongs to nobody, so a failed save deletes it
    // again.
    try {
        ancien = remplacer_nom(db, article_code, colonne, nom);
    } catch (...) {
        effacer(fichier, image);
        throw;
    }
    oublier(db, colonne, ancien);
    // Drawn ahead for the first image column. A failure here does not undo the joining, since
    // `miniature` can draw it later.
    if (colonne == IMAGES.front().colonne)  // phones show it in their lists
        sans_echec("services.articles.fichiers_articles", [&] { miniature(db, nom); });
    return nom;
}

void retirer(DatabaseWorker& db, std::string_view article_code, std::string_view colonne) {
    const Acte acte = exiger_droit();
    // Called for its exception alone: the column must be known before the article is changed.
    est_image(colonne);
    oublier(db, colonne, remplacer_nom(db, article_code, colonne, ""));
}

void oublier_miniature(const fs::path& photo) {
    std::error_code ignoree;
    fs::remove(place_miniature(photo), ignoree);
}

std::optional<std::string> miniature(DatabaseWorker& db, std::string_view nom) {
    const auto photo = chemin(db, IMAGES.front().colonne, nom);
    return photo ? miniature(*photo) : std::nullopt;
}

std::optional<std::string> miniature(const fs::path& photo) {
    std::error_code e;
    if (!fs::is_regular_file(photo, e)) return std::nullopt;
    const fs::path cache = place_miniature(photo);
    // A missing cache sets `e` and leads to a new drawing. The second `!e` is needed because a
    // failed reading of the photo's time yields the smallest time, which any cache would pass.
    if (const auto faite = fs::last_write_time(cache, e); !e && faite >= fs::last_write_time(photo, e) && !e)
        if (auto octets = sans_echec("services.articles.fichiers_articles", std::optional<std::string>(),
                                     [&] { return fichiers::lire(cache); }))
            return octets;

    try {
        const auto contenu = fichiers::lire(photo);
        if (!contenu) return std::nullopt;
        const auto octets = photos::miniature(*contenu);
        // When no small one can be drawn, a photo of up to 307200 bytes is given whole; a heavier
        // one gives nothing.
        if (!octets) return contenu->size() <= POIDS_SANS_MINIATURE ? contenu : std::nullopt;
        // A cache that cannot be written costs only the next call a new drawing; the picture is
        // returned all the same.
        try {
            fichiers::ecrire(cache, *octets);
        } catch (const fs::filesystem_error&) {
            LOG.exception(Journal::AVERTISSEMENT, "Miniature de %s non gardée", {fichiers::en_texte(photo.filename())});
        }
        return octets;
    } catch (const fs::filesystem_error&) {
        LOG.exception(Journal::AVERTISSEMENT, "Miniature de %s non faite", {fichiers::en_texte(photo.filename())});
        return std::nullopt;
    }
}

}  // namespace fichiers_articles
