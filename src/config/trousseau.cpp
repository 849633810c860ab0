#include "config/trousseau.h"

#include "base/fichiers.h"
#include "base/ini.h"
#include "config/chemins.h"
#include "utils/journal.h"

#include <cstdlib>
#include <map>
#include <optional>

#ifdef _WIN32
#include <wincred.h>
#include <windows.h>
#elif defined(__linux__)
#include <dlfcn.h>
#include <libsecret/secret.h>
#endif

namespace {

/// The credential store of the user's session.
namespace magasin {

#ifdef _WIN32

std::wstring cible(const std::string& cle) {
    return fichiers::en_chemin("Vernalis:" + cle).wstring();
}

std::optional<std::string> lire(const std::string& cle) {
    CREDENTIALW* trouve = nullptr;
    if (!CredReadW(cible(cle).c_str(), CRED_TYPE_GENERIC, 0, &trouve)) return {};
    std::string secret(reinterpret_cast<const char*>(trouve->CredentialBlob), trouve->CredentialBlobSize);
    CredFree(trouve);
    return secret;
}

bool ecrire(const std::string& cle, const std::string& secret) {
    std::wstring nom = cible(cle);
    if (secret.empty()) return CredDeleteW(nom.c_str(), CRED_TYPE_GENERIC, 0);
    std::string octets = secret;
    CREDENTIALW c{};
    c.Type = CRED_TYPE_GENERIC;
    c.TargetName = nom.data();
    c.CredentialBlob = reinterpret_cast<BYTE*>(octets.data());
    c.CredentialBlobSize = static_cast<DWORD>(octets.size());
    c.Persist = CRED_PERSIST_LOCAL_MACHINE;
    return CredWriteW(&c, 0);
}

#elif defined(__linux__)

const SecretSchema SCHEMA = {"org.vernalis.Connexion", SECRET_SCHEMA_NONE, {{"connexion", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

/// Loaded at the first password: most stations have none, and must not wait for it at their start.
struct LibSecret {
    decltype(&secret_password_lookup_sync) lire = nullptr;
    decltype(&secret_password_store_sync) ecrire = nullptr;
    decltype(&secret_password_clear_sync) oublier = nullptr;
    decltype(&secret_password_free) liberer = nullptr;

    LibSecret() {
        void* bibliotheque = dlopen("libsecret-1.so.0", RTLD_NOW);
        if (!bibliotheque) return;
        lire = reinterpret_cast<decltype(lire)>(dlsym(bibliotheque, "secret_password_lookup_sync"));
        ecrire = reinterpret_cast<decltype(ecrire)>(dlsym(bibliotheque, "secret_password_store_sync"));
        oublier = reinterpret_cast<decltype(oublier)>(dlsym(bibliotheque, "secret_password_clear_sync"));
        liberer = reinterpret_cast<decltype(liberer)>(dlsym(bibliotheque, "secret_password_free"));
    }
    bool presente() const { return lire && ecrire && oublier && liberer; }
};

const LibSecret& libsecret() {
    static const LibSecret unique;
    return unique;
}

std::optional<std::string> lire(const std::string& cle) {
    if (!libsecret().presente()) return {};
    char* trouve = libsecret().lire(&SCHEMA, nullptr, nullptr, "connexion", cle.c_str(), nullptr);
    if (!trouve) return {};
    std::string secret = trouve;
    libsecret().liberer(trouve);
    return secret;
}

bool ecrire(const std::string& cle, const std::string& secret) {
    if (!libsecret().presente()) return false;
    if (secret.empty()) return libsecret().oublier(&SCHEMA, nullptr, nullptr, "connexion", cle.c_str(), nullptr);
    return libsecret().ecrire(&SCHEMA, nullptr, ("Vernalis : " + cle).c_str(), secret.c_str(), nullptr, nullptr, "connexion",
                              cle.c_str(), nullptr);
}

#else

std::optional<std::string> lire(const std::string&) {
    return {};
}
bool ecrire(const std::string&, const std::string&) {
    return false;
}

#endif

/// A run whose files are kept apart keeps its passwords apart too: tests never touch those of the user.
bool permis() {
    const char* ailleurs = std::getenv("VERNALIS_DONNEES");
    return chemins::est_empaquete() || !ailleurs || !*ailleurs;
}

}  // namespace magasin

// The file has no "%%": values are read and written as they stand.

using Secrets = std::map<std::string, std::string>;

std::filesystem::path fichier() {
    return user_data_path("config/connexions.ini");
}

Secrets lire_fichier() {
    return sans_echec("config.trousseau", Secrets(), [] {
        Secrets secrets;
        const FichierIni ini = FichierIni::lire(fichier());
        for (const auto& cle : ini.sections())
            if (std::string secret = ini.brut(cle, "password"); !secret.empty()) secrets[cle] = std::move(secret);
        return secrets;
    });
}

void ecrire_fichier(const Secrets& secrets) {
    std::string texte = "; Mots de passe des serveurs ouverts par un fichier .vnl — propres à ce poste.\n";
    for (const auto& [cle, secret] : secrets) texte += "\n[" + cle + "]\npassword = " + secret + "\n";
    fichiers::ecrire(fichier(), texte, true);
}

}  // namespace

namespace trousseau {

std::string lire(const std::string& cle) {
    if (magasin::permis())
        if (auto secret = magasin::lire(cle)) return *secret;
    return lire_fichier()[cle];
}

void retenir(const std::string& cle, const std::string& mot_de_passe) {
    const Secrets avant = lire_fichier();
    Secrets apres = avant;
    apres[cle] = mot_de_passe;
    // The store also takes over what had to wait in the file.
    if (magasin::permis()) std::erase_if(apres, [](const auto& secret) { return magasin::ecrire(secret.first, secret.second); });
    std::erase_if(apres, [](const auto& secret) { return secret.second.empty(); });
    if (apres != avant) ecrire_fichier(apres);
}

}  // namespace trousseau
