/*
 * Paths are built in layers: the root comes from the settings or a default, the company's folder
 * name goes below it, and photos, documents and the logo copy hang from there. The folder name is
 * worked out once and stored in parametres_societe, and from then on the stored one wins, since
 * the files already lie under it. Only the functions that hand out a place to write in, and the
 * one that copies the logo, create folders.
 */
#include "services/societe/fichiers_societe.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/acte_libre.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "utils/journal.h"

#include <algorithm>

#ifdef _WIN32
#include <windows.h>
#include <winnetwk.h>
#endif

namespace fichiers_societe {

static const Journal LOG("services.donnees.fichiers_societe");

namespace {

constexpr const char *REPERTOIRE = "data/fichiers", *SANS_NOM = "societe";

/// "Société Générale d'Équipement" gives "societe_generale_d_equipement".
std::string en_nom_de_dossier(std::string_view texte) {
    // Bytes outside ASCII that are left after folding vanish without a separator, and a run of
    // other signs gives one underscore, never a leading one: "  A & B" gives "a_b".
    std::string nom;
    for (const char c : plier(texte)) {
        if (static_cast<unsigned char>(c) >= 0x80) continue;
        if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'))
            nom += c;
        else if (!nom.empty() && nom.back() != '_')
            nom += '_';
    }
    // The cut comes before the trimming, because it can itself leave an underscore at the end. A
    // name with no usable character falls back to "societe".
    nom = nom.substr(0, 60);
    while (nom.ends_with('_')) nom.pop_back();
    return nom.empty() ? SANS_NOM : nom;
}

/// The path of another system's drive.
bool mene_nulle_part([[maybe_unused]] std::string_view chemin) {
#ifdef _WIN32
    return false;
#else
    // The setting is shared by all stations, so one that isn't Windows may read "D:\fichiers" or
    // "\\serveur\partage" there, which it can't open as such.
    return chemin.starts_with("\\\\") || chemin.starts_with("//") || (chemin.size() > 1 && chemin[1] == ':');
#endif
}

std::filesystem::path creer(std::filesystem::path dossier) {
    std::filesystem::create_directories(dossier);
    return dossier;
}

/// The folder of all companies.
std::filesystem::path commun(DatabaseWorker& db, std::optional<std::string> repertoire) {
    // Only an absent `repertoire` reads the saved setting. An empty one counts as a choice and
    // leads to the default folder.
    if (!repertoire) repertoire = db.fetch_scalar("SELECT repertoire_fichiers FROM parametres_societe ORDER BY id").texte();
    std::string choisi(rogner(*repertoire));
    if (mene_nulle_part(choisi)) choisi.clear();
    return user_data_path(choisi.empty() ? REPERTOIRE : choisi);
}

/// An article names a file that came before the company had a name.
bool a_des_fichiers_sans_nom(DatabaseWorker& db) {
    const auto dossier = commun(db, {}) / SANS_NOM;
    // With an error code, a folder that can't be reached counts as absent instead of throwing.
    std::error_code absent;
    if (!std::filesystem::exists(dossier, absent)) return false;
    std::string colonnes;
    for (const auto* pieces : {&articles_model::IMAGES, &articles_model::DOCUMENTS})
        for (const auto& piece : *pieces) colonnes += (colonnes.empty() ? "" : ", ") + std::string(piece.colonne);
    bool trouve = false;
    db.parcourir("SELECT " + colonnes + " FROM articles", {}, [&](const Row& article) {
        for (const Value& nom : article.valeurs())
            for (const char* genre : {"images", "documents"})
                trouve = trouve ||
                         (!nom.est_vide() && std::filesystem::exists(dossier / genre / fichiers::en_chemin(nom.vue()), absent));
        // The walk through the articles ends at the first file found, since one is enough to keep
        // the old folder name.
        return !trouve;
    });
    return trouve;
}

}  // namespace

std::string nom_dossier(DatabaseWorker& db) {
    const auto societe =
        db.table("parametres_societe").select("id, dossier_fichiers, raison_sociale, nom_court").order_by("id").first();
    // Without a settings row there is nowhere to store a name, so the default serves for this call
    // only.
    if (!societe) return SANS_NOM;
    if (!societe->est_vide("dossier_fichiers")) return std::string(rogner(societe->texte("dossier_fichiers")));
    // The search for older files comes first: a folder named after the company would leave them
    // behind in "societe", where nothing would look for them again.
    const std::string nom =
        a_des_fichiers_sans_nom(db)
            ? SANS_NOM
            : en_nom_de_dossier(societe->texte(societe->est_vide("raison_sociale") ? "nom_court" : "raison_sociale"));
    // Failing to store the name doesn't stop the caller, who only needs a path. The next call
    // works it out again.
    try {
        const ActeLibre acte;
        db.update("parametres_societe", {{"dossier_fichiers", nom}}, "id = ?", {(*societe)["id"]});
    } catch (const ErreurBase& e) {
        LOG.avertir("Dossier de fichiers de la société non enregistré (%s) : le segment « %s » sera recalculé à chaque accès.",
                    {e.what(), nom});
    }
    return nom;
}

std::filesystem::path racine(DatabaseWorker& db, std::optional<std::string> repertoire) {
    // The first call may write to the base, through nom_dossier, even though it creates no folder.
    return commun(db, std::move(repertoire)) / fichiers::en_chemin(nom_dossier(db));
}

std::filesystem::path images(DatabaseWorker& db) {
    return creer(racine(db) / "images");
}

std::filesystem::path documents(DatabaseWorker& db) {
    return creer(racine(db) / "documents");
}

static std::filesystem::path copie_du_logo(DatabaseWorker& db, std::string_view chemin) {
    // The ending is cut from the text itself, as a path with backslashes is not split into parts
    // on every system. "C:\photos\enseigne.png" gives "logo.png".
    const auto point = chemin.rfind('.');  // the path may be that of another system
    return racine(db) / fichiers::en_chemin("logo" + std::string(point == chemin.npos ? "" : chemin.substr(point)));
}

bool est_un_document(const std::filesystem::path& fichier) {
    // Browsers on Windows save a JPEG as .jfif.
    constexpr std::string_view FINS[] = {".jpg",  ".jpeg", ".jfif", ".png",  ".gif", ".bmp", ".webp", ".tif",
                                         ".tiff", ".heic", ".heif", ".pdf",  ".txt", ".csv", ".doc",  ".docx",
                                         ".odt",  ".rtf",  ".xls",  ".xlsx", ".ods", ".ppt", ".pptx", ".odp"};
    // Only the last ending counts, in any case: "PHOTO.JPG" passes, "facture.pdf.exe" doesn't, nor
    // does a name without an ending.
    return std::ranges::count(FINS, minuscules(fichiers::en_texte(fichier.extension()))) > 0;
}

void exiger_document(const std::filesystem::path& fichier) {
    if (!est_un_document(fichier))
        throw ErreurMetier::saisie(
            tr("« {fichier} » n'est ni une image, ni un PDF, ni un document bureautique : il ne peut pas être joint.",
               {{"fichier", fichiers::en_texte(fichier.filename())}}));
}

std::filesystem::path logo(DatabaseWorker& db, std::string_view chemin) {
    std::error_code absent;
    const auto choisi = user_data_path(chemin);
    // The copy's path is returned without a look at whether it exists, so callers must cope with a
    // missing file.
    return std::filesystem::is_regular_file(choisi, absent) ? choisi : copie_du_logo(db, chemin);
}

void partager_logo(DatabaseWorker& db, std::string_view chemin) {
    std::error_code absent;
    const auto choisi = user_data_path(chemin);
    // A station that doesn't have the picked file leaves the copy as it is.
    if (chemin.empty() || !std::filesystem::is_regular_file(choisi, absent)) return;
    const auto copie = copie_du_logo(db, chemin);
    // When the picked file is the copy itself, copying it onto itself would fail. If there is no
    // copy yet, this is false and the work goes on.
    if (std::filesystem::equivalent(choisi, copie, absent)) return;
    creer(copie.parent_path());
    // Unlike the checks above, this throws when the copy fails, so the caller learns that the
    // other stations won't have the logo.
    std::filesystem::copy_file(choisi, copie, std::filesystem::copy_options::overwrite_existing);
}

std::string forme_reseau(std::string_view dossier) {
    const std::string choisi(rogner(dossier));
#ifdef _WIN32
    if (choisi.size() >= 2 && choisi[1] == ':') {
        wchar_t distant[260];
        DWORD taille = std::size(distant);
        // Windows wants the bare drive here, "Z:", without a slash or what follows.
        const wchar_t lecteur[] = {static_cast<wchar_t>(choisi[0]), L':', 0};
        if (WNetGetConnectionW(lecteur, distant, &taille) == NO_ERROR) {
            // With Z: standing for \\serveur\partage, "Z:\photos\2024" gives
            // "\\serveur\partage\photos\2024". For "Z:\" the search finds nothing, and the minimum
            // turns that into an empty rest.
            const std::string reste = choisi.substr(std::min(choisi.size(), choisi.find_first_not_of("/\\", 2)));
            return fichiers::en_texte(std::filesystem::path(distant)) + (reste.empty() ? "" : "\\" + reste);
        }
    }
#endif
    // A local drive, a path already in network form or a failed lookup ends here, with the text
    // merely trimmed.
    return choisi;
}

}  // namespace fichiers_societe
