/*
 * Ties an SQLite base to its "-wal" journal by file identity rather than by name. Once a base is
 * open, the identities of both files are written to an ini file under the base's path; before a
 * later opening they are compared with what lies on disk. All three public functions run inside
 * `sans_echec`.
 */
#include "services/donnees/journal_sqlite.h"

#include "base/fichiers.h"
#include "base/ini.h"
#include "config/chemins.h"
#include "utils/journal.h"

#ifdef _WIN32
#include <windows.h>
#elif defined(__linux__)
#include <fcntl.h>
#include <sys/stat.h>
#endif

namespace fs = std::filesystem;

namespace journal_sqlite {
namespace {

const Journal LOG("services.donnees");

fs::path a_cote(fs::path base, const char* suffixe) {
    return base += suffixe;
}

/// What a file keeps when it is written, and its copies don't have; empty where the system can't tell.
std::string identite([[maybe_unused]] const fs::path& fichier) {
#ifdef _WIN32
    const HANDLE ouvert = CreateFileW(fichier.c_str(), FILE_READ_ATTRIBUTES,
                                      FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr, OPEN_EXISTING, 0, nullptr);
    if (ouvert == INVALID_HANDLE_VALUE) return {};
    BY_HANDLE_FILE_INFORMATION etat{};
    const bool lu = GetFileInformationByHandle(ouvert, &etat);
    CloseHandle(ouvert);
    // An index of zero in both halves counts as no identity.
    if (lu && (etat.nFileIndexHigh || etat.nFileIndexLow))
        return std::to_string(etat.dwVolumeSerialNumber) + "." + std::to_string(etat.nFileIndexHigh) + "." +
               std::to_string(etat.nFileIndexLow);
#elif defined(__linux__)
    struct statx etat{};
    // Inode numbers are reused after a deletion, so the birth time is joined to them.
    if (statx(AT_FDCWD, fichier.c_str(), 0, STATX_INO | STATX_BTIME, &etat) == 0)
        return std::to_string(etat.stx_ino) + "." + std::to_string(etat.stx_btime.tv_sec) + "." +
               std::to_string(etat.stx_btime.tv_nsec);
#endif
    return {};
}

fs::path memoire() {
    return user_data_path("config/journaux.ini");
}

}  // namespace

// If base A and journal J were remembered and B now lies in A's place beside J, the journal
// matches and the base doesn't: only then is J moved away.
void ecarter_celui_d_un_autre(const fs::path& base) {
    sans_echec("services.donnees.journal", [&] {
        const fs::path journal = a_cote(base, "-wal");
        std::error_code absent;
        const auto taille = fs::file_size(journal, absent);
        // A missing or empty journal holds nothing to replay.
        if (absent || taille == 0) return;
        const FichierIni ini = FichierIni::lire(memoire());
        const std::string nom = fichiers::en_texte(base);
        // A journal that was copied together with its file is another one too, and stays.
        if (ini.texte(nom, "journal") != identite(journal) || ini.texte(nom, "base") == identite(base)) return;
        LOG.avertir("%s a été remplacé : le journal de l'ancien fichier est mis de côté", {nom});
        fs::rename(journal, a_cote(base, "-wal.ancien"));
        // The "-shm" file is only SQLite's index of the journal, rebuilt when needed, so it is
        // removed rather than kept.
        fs::remove(a_cote(base, "-shm"));
    });
}

void retenir(const fs::path& base) {
    sans_echec("services.donnees.journal", [&] {
        const std::string nom = fichiers::en_texte(base);
        FichierIni::modifier(memoire(), [&](FichierIni& ini) {
            ini.mettre(nom, "base", identite(base));
            ini.mettre(nom, "journal", identite(a_cote(base, "-wal")));
        });
    });
}

bool est_connue(const fs::path& base) {
    return sans_echec("services.donnees.journal", false, [&] {
        const std::string elle = identite(base);
        // An empty identity is refused first, so that it can't match an empty remembered value.
        return !elle.empty() && FichierIni::lire(memoire()).texte(fichiers::en_texte(base), "base") == elle;
    });
}

}  // namespace journal_sqlite
