/*
 * Reads files whole and replaces them in one step, with the path helpers this needs. ecrire goes
 * through a new file beside the target: ouvrir_neuf creates it, vider_sur_disque pushes it to the
 * disk, and mettre_en_place moves it over the old one. That order is what keeps the former content
 * until the new one is complete. Failures to read or write become filesystem_error, while
 * questions such as modifiable and sous_dossiers answer without an error.
 */
#include "base/fichiers.h"

#include "base/processus.h"
#include "base/textes.h"

#include <utf8proc.h>
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <random>

#ifdef _WIN32
#include <io.h>
#include <process.h>
#include <windows.h>
#else
#include <fcntl.h>
#include <unistd.h>
#endif

namespace fichiers {

namespace fs = std::filesystem;

namespace {

[[noreturn]] void echouer(const char* quoi, const fs::path& chemin, int code) {
    throw fs::filesystem_error(quoi, chemin, std::error_code(code, std::generic_category()));
}

std::FILE* ouvrir_neuf(const fs::path& chemin, bool prive) {
#ifdef _WIN32
    (void)prive;
    return _wfopen(chemin.c_str(), L"wbx");
#else
    // O_EXCL, like the "x" on Windows, refuses a name that exists, so no other writer's file is
    // overwritten. The mode is set at creation, so a private file is not open to others even for a
    // moment.
    const int fd = ::open(chemin.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, prive ? 0600 : 0666);
    return fd < 0 ? nullptr : ::fdopen(fd, "wb");
#endif
}

bool vider_sur_disque(std::FILE* f) {
    // Two buffers lie on the way: fflush empties the one of C into the system, and the call below
    // sends the system's to the disk.
    if (std::fflush(f) != 0) return false;
#ifdef _WIN32
    return _commit(_fileno(f)) == 0;
#else
    return ::fsync(::fileno(f)) == 0;
#endif
}

void mettre_en_place(const fs::path& neuf, const fs::path& chemin) {
#ifdef _WIN32
    // Nobody replaces a file that somebody reads, an antivirus for instance: it lets go a moment later.
    for (int essais = 40; !MoveFileExW(neuf.c_str(), chemin.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
         --essais) {
        const DWORD code = GetLastError();
        // Other errors do not pass by waiting and are thrown at once. For these two there are
        // forty pauses of 25 ms, about a second, before giving up.
        if (essais == 0 || (code != ERROR_SHARING_VIOLATION && code != ERROR_ACCESS_DENIED))
            throw fs::filesystem_error("rename", chemin, std::error_code(static_cast<int>(code), std::system_category()));
        Sleep(25);
    }
#else
    // On POSIX systems a rename replaces the target in one step: a reader finds the old file or
    // the new one.
    fs::rename(neuf, chemin);
#endif
}

}  // namespace

std::optional<std::string> lire(const fs::path& chemin) {
    std::error_code erreur;
    const auto etat = fs::status(chemin, erreur);
    if (etat.type() == fs::file_type::not_found) return {};
    // On Linux a folder can be opened as a stream and fails only when read, so it is refused here
    // with its proper reason.
    if (etat.type() == fs::file_type::directory) echouer("read", chemin, EISDIR);
    std::ifstream flux(chemin, std::ios::binary);
    if (!flux) echouer("read", chemin, errno ? errno : EIO);
    std::string contenu{std::istreambuf_iterator<char>(flux), {}};
    if (flux.bad()) echouer("read", chemin, EIO);
    return contenu;
}

void ecrire(const fs::path& chemin, std::string_view contenu, bool prive) {
    static std::atomic<unsigned> compteur{0};
    // Through a link the file behind it is replaced, not the link.
    std::error_code ignoree;
    const fs::path cible = fs::is_symlink(chemin, ignoree) ? fs::weakly_canonical(chemin) : chemin;
    if (cible.has_parent_path()) fs::create_directories(cible.parent_path());

    fs::path neuf = cible;
#ifdef _WIN32
    const int processus = _getpid();
#else
    const int processus = ::getpid();
#endif
    // The process number and the counter keep apart two programs, or two threads, that write the
    // same file. Staying in the target's folder keeps the move within one file system, where a
    // rename works.
    neuf += "." + std::to_string(processus) + "-" + std::to_string(compteur++) + ".tmp";
    std::FILE* f = ouvrir_neuf(neuf, prive);
    if (!f) echouer("write", chemin, errno);
    const bool ecrit = std::fwrite(contenu.data(), 1, contenu.size(), f) == contenu.size() && vider_sur_disque(f);
    // Kept before fclose, which may change errno.
    const int code = errno;
    std::fclose(f);
    // The file is closed by now, as Windows needs for the move. Whatever fails from here on, the
    // new file is removed and the target stays as it was.
    try {
        if (!ecrit) echouer("write", chemin, code);
        // A private file skips this, or it would take over the wider permissions of the file it
        // replaces.
        if (const auto ancien = fs::status(cible, ignoree); fs::exists(ancien) && !prive)
            fs::permissions(neuf, ancien.permissions(), ignoree);
        mettre_en_place(neuf, cible);
    } catch (...) {
        fs::remove(neuf, ignoree);
        throw;
    }
}

// "r+b" opens for writing without emptying the file; Windows flushes only through a handle that
// may write.
void mettre_a_l_abri(const fs::path& chemin) {
#ifdef _WIN32
    std::FILE* f = _wfopen(chemin.c_str(), L"r+b");
#else
    std::FILE* f = std::fopen(chemin.c_str(), "r+b");
#endif
    const bool fait = f && vider_sur_disque(f);
    const int code = errno;
    if (f) std::fclose(f);
    if (!fait) echouer("sync", chemin, code);
}

bool modifiable(const fs::path& chemin) {
#ifdef _WIN32
    // Only opening it asks for the rights: `_waccess` looks at the mark "read-only" alone, and at nothing for a folder.
    static_assert(FILE_WRITE_DATA == FILE_ADD_FILE);
    // A folder opens only with the backup flag. The right to write into a file and the right to
    // add one to a folder have the same value, so one call serves both.
    const HANDLE ouvert = CreateFileW(chemin.c_str(), FILE_WRITE_DATA, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                                      nullptr, OPEN_EXISTING, FILE_FLAG_BACKUP_SEMANTICS, nullptr);
    // Somebody else holding the file is no lack of rights, so it counts as writable.
    if (ouvert == INVALID_HANDLE_VALUE) return GetLastError() == ERROR_SHARING_VIOLATION;
    CloseHandle(ouvert);
    return true;
#else
    std::error_code ignoree;
    // A folder needs the right to enter it too, or no file can be created there. The effective
    // user is asked about, the one that opening a file goes by.
    return ::faccessat(AT_FDCWD, chemin.c_str(), fs::is_directory(chemin, ignoree) ? W_OK | X_OK : W_OK, AT_EACCESS) == 0;
#endif
}

std::vector<fs::path> sous_dossiers(const fs::path& dossier) {
    std::vector<fs::path> trouves;
    std::error_code erreur, ignoree;
    for (fs::directory_iterator i(dossier, erreur), fin; !erreur && i != fin; i.increment(erreur))
        if (i->is_directory(ignoree)) trouves.push_back(i->path());
    std::sort(trouves.begin(), trouves.end());
    return trouves;
}

DossierTemporaire::DossierTemporaire(std::string_view prefixe) {
    std::random_device hasard;
    // create_directory answers false for a name already taken, which draws another number; any
    // other failure throws and ends the loop.
    do chemin_ = fs::temp_directory_path() / (std::string(prefixe) + std::to_string(hasard()));
    while (!fs::create_directory(chemin_));  // another program may have the name
    fs::permissions(chemin_, fs::perms::owner_all);
}

DossierTemporaire::~DossierTemporaire() {
    // A destructor must not throw, so a file that can't be removed is left behind silently.
    std::error_code ignoree;
    fs::remove_all(chemin_, ignoree);
}

std::string en_nom(std::string_view texte) {
    // Works on code points, so that "ç" counts as one letter: "Reçu n° 5/3" becomes "Reçu-n--5-3".
    std::u32string nom = en_points(texte);
    for (char32_t& c : nom) {
        const auto categorie = utf8proc_category(static_cast<utf8proc_int32_t>(c));
        const bool lettre = categorie >= UTF8PROC_CATEGORY_LU && categorie <= UTF8PROC_CATEGORY_LO;
        if (!lettre && categorie != UTF8PROC_CATEGORY_ND && c != '.' && c != '_' && c != '-') c = '-';
    }
    return en_utf8(nom);
}

std::string en_texte(const fs::path& chemin) {
    const auto texte = chemin.u8string();
    return {texte.begin(), texte.end()};
}

fs::path en_chemin(std::string_view texte) {
    // The char8_t text tells the path it is UTF-8; Windows would read plain chars in its local
    // code page.
    return fs::path(std::u8string(texte.begin(), texte.end()));
}

fs::path depuis_maison(std::string_view texte) {
#ifdef _WIN32
    const std::string maison = processus::variable("USERPROFILE");
#else
    const std::string maison = processus::variable("HOME");
#endif
    const bool abrege = texte == "~" || texte.starts_with("~/") || texte.starts_with("~\\");
    if (maison.empty() || !abrege) return en_chemin(texte);
    // Cuts "~/" whole, because joining "/docs" would drop the home folder. A lone "~" has one
    // character, hence the minimum.
    return en_chemin(maison) / en_chemin(texte.substr(std::min<std::size_t>(2, texte.size())));
}

}  // namespace fichiers
