/*
 * Puts a system error into words a user can read. On Windows the error is first brought to a
 * Windows number, whose text the system supplies; without a number or a text, and on other
 * systems, the standard message serves.
 */
#include "base/erreurs_systeme.h"

#ifdef _WIN32
#include "base/fichiers.h"
#include "base/textes.h"

#include <windows.h>
#include <utility>

/// What comes by C's numbers has a number of Windows' own, which knows the words.
static DWORD numero(const std::error_code& erreur) {
    static constexpr std::pair<std::errc, DWORD> CONNUES[] = {{std::errc::no_such_file_or_directory, ERROR_FILE_NOT_FOUND},
                                                              {std::errc::permission_denied, ERROR_ACCESS_DENIED},
                                                              {std::errc::read_only_file_system, ERROR_WRITE_PROTECT},
                                                              {std::errc::no_space_on_device, ERROR_DISK_FULL},
                                                              {std::errc::file_exists, ERROR_FILE_EXISTS},
                                                              {std::errc::device_or_resource_busy, ERROR_BUSY},
                                                              {std::errc::io_error, ERROR_IO_DEVICE},
                                                              {std::errc::filename_too_long, ERROR_FILENAME_EXCED_RANGE}};
    // On Windows this category already holds the system's own numbers.
    if (erreur.category() == std::system_category()) return static_cast<DWORD>(erreur.value());
    // Comparing with std::errc goes by meaning, so an error from errno finds its row. Zero stands
    // for no match.
    for (const auto& [nom, numero] : CONNUES)
        if (erreur == nom) return numero;
    return 0;
}
#endif

std::string en_mots(const std::error_code& erreur) {
#ifdef _WIN32
    wchar_t texte[1024];
    const DWORD n = numero(erreur);
    // Some system messages have places for arguments. None are given here, so the flag must tell
    // Windows to leave those places alone.
    const DWORD taille = n ? FormatMessageW(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, n, 0, texte,
                                            static_cast<DWORD>(std::size(texte)), nullptr)
                           : 0;
    if (taille) return std::string(rogner(fichiers::en_texte(std::wstring(texte, taille))));
#endif
    return erreur.message();
}
