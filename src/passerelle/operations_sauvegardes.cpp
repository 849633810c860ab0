// A backup of the whole base, for an administrator's phone, which fetches it piece by piece.

#include "base/fichiers.h"
#include "db/interruption.h"
#include "passerelle/arguments.h"
#include "passerelle/operations.h"
#include "services/donnees/sauvegarde_service.h"
#include "utils/crypto.h"
#include "utils/langues.h"

#include <fstream>
#include <map>
#include <mutex>

namespace {

// Counted before base64, which adds a third: a full piece of 2,097,152 bytes travels as 2,796,204
// characters.
constexpr std::int64_t TAILLE_MORCEAU = 2'097'152;
constexpr std::chrono::hours DUREE_VIE{1};
constexpr const char* PREFIXE = "vnl_telephone_";

// Owning the folder ties the file's life to this entry: erasing it from the map deletes the copy
// from the disk. The hour runs from before the backup is written, and fetching a piece does not
// renew it.
struct Preparee {
    std::unique_ptr<fichiers::DossierTemporaire> dossier;  // gone with it
    std::filesystem::path fichier;
    std::chrono::steady_clock::time_point depuis = std::chrono::steady_clock::now();
};
// Guards preparees. morceau holds it through its whole read, so that a purge by another request
// cannot delete the file meanwhile.
std::mutex verrou;
std::map<std::string, Preparee> preparees;  // by token

// The caller must hold verrou, as both operations do.
void purger() {
    std::erase_if(preparees, [](const auto& p) { return p.second.depuis + DUREE_VIE < std::chrono::steady_clock::now(); });
}

/// A gateway that was killed left its copies behind, and they hold everything.
void oublier_les_abandonnees() {
    namespace fs = std::filesystem;
    std::error_code e;
    // The age test spares a folder that another gateway may still be filling or serving. The error
    // code lets an entry whose time cannot be read be passed over.
    for (const auto& trouve : fs::directory_iterator(fs::temp_directory_path(), e))
        if (fichiers::en_texte(trouve.path().filename()).starts_with(PREFIXE))
            if (const auto ecrite = trouve.last_write_time(e); !e && ecrite < fs::file_time_type::clock::now() - DUREE_VIE)
                fs::remove_all(trouve.path(), e);
}

Json sauvegarde(DatabaseWorker& db, const Contexte&, const Json&) {
    oublier_les_abandonnees();
    Preparee copie{.dossier = std::make_unique<fichiers::DossierTemporaire>(PREFIXE)};
    // If the backup fails, copie goes out of scope and takes its folder with it, whatever the
    // exception.
    try {
        copie.fichier = sauvegarde_service::sauvegarder(sauvegarde_service::cible(&db), *copie.dossier / "",
                                                        sauvegarde_service::maintenant(), Interruption::du_fil());
    } catch (const ErreurMetier& e) {
        throw ErreurMetier(e.what(), "SAUVEGARDE_IMPOSSIBLE", 422);
    }
    const std::string jeton = sessions::nouveau_jeton();
    // Built before copie is moved into the map, and before the lock, so that hashing a large file
    // does not hold up the pieces of other backups.
    const Json reponse = {{"jeton", jeton},
                          {"nom", fichiers::en_texte(copie.fichier.filename())},
                          {"taille", std::filesystem::file_size(copie.fichier)},
                          {"sha256", crypto::en_hexa(crypto::sha256_fichier(copie.fichier))},
                          {"moteur", nom_moteur(db.moteur())},
                          {"morceau", TAILLE_MORCEAU}};
    const std::lock_guard garde(verrou);
    purger();
    preparees.emplace(jeton, std::move(copie));
    return reponse;
}

Json morceau(DatabaseWorker&, const Contexte&, const Json& args) {
    const std::string jeton = arguments::texte(args, "jeton", {.requis = true});
    const std::int64_t debut = arguments::entier(args, "debut", 0, 0);
    const std::lock_guard garde(verrou);
    purger();
    const auto copie = preparees.find(jeton);
    // An unknown, an expired and an already finished token all end here.
    if (copie == preparees.end())
        throw ErreurMetier(tr("Cette sauvegarde n'est plus disponible : recommencez."), "SAUVEGARDE_EXPIREE", 410);
    const auto taille = static_cast<std::int64_t>(std::filesystem::file_size(copie->second.fichier));
    // For a file of 5,000,000 bytes, the piece at 4,194,304 has 805,696 bytes. A start at or past
    // the end gives an empty piece, not a negative size.
    std::string octets(static_cast<std::size_t>(std::clamp<std::int64_t>(taille - debut, 0, TAILLE_MORCEAU)), '\0');
    if (!octets.empty()) {
        std::ifstream lecture(copie->second.fichier, std::ios::binary);
        lecture.seekg(debut);
        if (!lecture.read(octets.data(), static_cast<std::streamsize>(octets.size())))
            throw std::runtime_error("Sauvegarde illisible : " + fichiers::en_texte(copie->second.fichier));
    }
    const bool fin = debut + static_cast<std::int64_t>(octets.size()) >= taille;
    // The token ends with the last piece, which cannot be asked for again. This comes after the
    // reading stream has closed, since some systems refuse to delete an open file.
    if (fin) preparees.erase(copie);
    return {{"debut", debut}, {"octets", crypto::en_base64(octets)}, {"fin", fin}};
}

}  // namespace

// Fetching a piece asks for an administrator too: the token alone is not enough.
const std::vector<Operation> operations::SAUVEGARDES = {
    {.nom = "donnees.sauvegarde", .fonction = sauvegarde, .genre = Operation::LONGUE, .admin = true},
    {.nom = "donnees.morceau", .fonction = morceau, .admin = true},
};
