/*
 * Checks how the program makes itself known to the desktop. On Linux it installs a launcher in a
 * test folder, with small scripts in place of the desktop's tools, and reads what was written and
 * which tools ran. The list of registry keys is checked on any platform, and the version shown
 * among installed programs on Windows alone, in the current user's registry.
 */
#include "utils/integration_bureau.h"

#include "aide/dossier.h"
#include "base/fichiers.h"

#include <gmock/gmock.h>
#include <cstdlib>

#ifdef _WIN32
#include <windows.h>
#endif

using testing::HasSubstr;

#ifdef __linux__

TEST(IntegrationBureau, le_lanceur_suit_le_programme_et_ne_s_ecrit_que_s_il_change) {
    const DossierDeTest dossier;
    // Copied into a string, because the pointer from getenv may not survive the setenv below.
    const std::string avant = std::getenv("PATH");
    // Stand-ins for the desktop's tools note each call.
    for (const char* outil : {"update-desktop-database", "update-mime-database"})
        std::filesystem::permissions(dossier.poser("bin/" + std::string(outil),
                                                   "#!/bin/sh\necho \"${0##*/}\" >> \"" + (dossier / "appels").string() + "\"\n"),
                                     std::filesystem::perms::owner_all);
    // The test folder comes first so that the scripts are found before the real tools; the old
    // value stays behind it for the commands they need.
    setenv("PATH", ((dossier / "bin").string() + ":" + avant).c_str(), 1);
    setenv("XDG_DATA_HOME", (dossier / "donnees").c_str(), 1);
    const auto icone = dossier.poser("icone.png", "image");

    // The path holds a quote, a space and a percent sign, which the launcher format treats
    // differently by key: Exec escapes the quote and doubles the percent sign, while Path takes
    // both as they are.
    const auto lanceur = integration_bureau::installer_lanceur("/opt/ve\"r 100%/vernalis", icone);
    EXPECT_EQ(lanceur, dossier / "donnees/applications/vernalis.desktop");
    EXPECT_THAT(fichiers::lire(lanceur).value(),
                testing::AllOf(HasSubstr("Exec=\"/opt/ve\\\"r 100%%/vernalis\" %f\n"), HasSubstr("Path=/opt/ve\"r 100%\n"),
                               HasSubstr("Icon=" + (dossier / "donnees/icons/Vernalis.png").string() + "\n")));
    EXPECT_EQ(dossier.lire("donnees/icons/hicolor/512x512/mimetypes/application-x-vernalis.png"), "image");
    EXPECT_EQ(dossier.lire("appels"), "update-desktop-database\nupdate-mime-database\n");

    integration_bureau::installer_lanceur("/opt/ve\"r 100%/vernalis", icone);
    EXPECT_EQ(dossier.lire("appels"), "update-desktop-database\nupdate-mime-database\n") << "nothing moved";
    integration_bureau::installer_lanceur("/ailleurs/vernalis", icone);
    // The full log is now desktop, mime, desktop: a new program path rewrites the launcher, but
    // the mime tool does not run again.
    EXPECT_THAT(dossier.lire("appels"), testing::EndsWith("update-mime-database\nupdate-desktop-database\n"));
    // The environment belongs to the whole process and would otherwise leak into later tests.
    setenv("PATH", avant.c_str(), 1);
    unsetenv("XDG_DATA_HOME");
}

#endif

TEST(IntegrationBureau, un_double_clic_ouvre_le_fichier) {
    const auto cles = integration_bureau::cles_registre("C:/Vernalis/vernalis.exe");
    // Both the program and the file are quoted, so that paths with spaces remain one argument
    // each.
    EXPECT_EQ(cles.back().second, "\"C:/Vernalis/vernalis.exe\" \"%1\"");
    EXPECT_EQ(cles.front().second, "Vernalis.Fichier");
}

#ifdef _WIN32

TEST(IntegrationBureau, la_liste_des_programmes_suit_les_mises_a_jour) {
    constexpr const wchar_t* CLE = L"Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\Vernalis";
    const DossierDeTest dossier;
    const auto poser = [&](const wchar_t* nom, const std::wstring& valeur) {
        // The registry counts in bytes and wants the final zero included, hence size() + 1.
        RegSetKeyValueW(HKEY_CURRENT_USER, CLE, nom, REG_SZ, valeur.c_str(),
                        static_cast<DWORD>((valeur.size() + 1) * sizeof(wchar_t)));
    };
    const auto version = [&] {
        // Starts empty, so a failed read compares as an empty version.
        wchar_t lue[32] = L"";
        DWORD taille = sizeof lue;
        RegGetValueW(HKEY_CURRENT_USER, CLE, L"DisplayVersion", RRF_RT_REG_SZ, nullptr, lue, &taille);
        return std::wstring(lue);
    };
    // The version may change only for a program that runs from this folder: the first call below
    // comes from elsewhere and leaves 1.0.0 in place.
    poser(L"InstallLocation", dossier.chemin().wstring());
    poser(L"DisplayVersion", L"1.0.0");
    integration_bureau::annoncer_version("C:/ailleurs/vernalis.exe", "1.1.0");
    EXPECT_EQ(version(), L"1.0.0") << "a copy beside the installed one";
    integration_bureau::annoncer_version(dossier / "vernalis.exe", "1.1.0");
    EXPECT_EQ(version(), L"1.1.0");
    RegDeleteTreeW(HKEY_CURRENT_USER, CLE);
}

#endif
