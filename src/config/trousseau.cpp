/*
 * Keeps passwords in the credential store of the platform, behind one pair of functions,
 * `magasin::lire` and `magasin::ecrire`, written once for each system. What the store refuses goes
 * into a map in memory, which is asked first when reading; then come the store and last an older
 * ini file. Each write that the store accepts is also the occasion to move the passwords of that
 * file into it.
 */
#include "config/trousseau.h"

#include "base/fichiers.h"
#include "base/ini.h"
#include "config/chemins.h"
#include "utils/journal.h"

#include <cstdlib>
#include <map>
#include <mutex>
#include <optional>

#ifdef _WIN32
#include <windows.h>
// After windows.h, which it needs.
#include <wincred.h>
#elif defined(__linux__)
#include <dlfcn.h>
#include <libsecret/secret.h>
#else
#include "base/processus.h"
#include "base/textes.h"
#include "utils/crypto.h"
#endif

namespace {

/// The credential store of the user's session.
namespace magasin {

#ifdef _WIN32

std::wstring cible(const std::string& cle) {
    return fichiers::en_chemin("Vernalis:" + cle).wstring();
}

std::optional<std::string> lire(const std::string& cle) {
    // The system allocates the result, so it is copied before `CredFree`. The blob has no closing
    // NUL, hence the explicit size.
    CREDENTIALW* trouve = nullptr;
    if (!CredReadW(cible(cle).c_str(), CRED_TYPE_GENERIC, 0, &trouve)) return {};
    std::string secret(reinterpret_cast<const char*>(trouve->CredentialBlob), trouve->CredentialBlobSize);
    CredFree(trouve);
    return secret;
}

bool ecrire(const std::string& cle, const std::string& secret) {
    std::wstring nom = cible(cle);
    // An empty secret means deletion, here as on the other systems. False also comes back when
    // there was no such entry.
    if (secret.empty()) return CredDeleteW(nom.c_str(), CRED_TYPE_GENERIC, 0);
    // A copy, because the structure wants pointers to data that is not const; it must live until
    // `CredWriteW` returns.
    std::string octets = secret;
    CREDENTIALW c{};
    c.Type = CRED_TYPE_GENERIC;
    c.TargetName = nom.data();
    c.CredentialBlob = reinterpret_cast<BYTE*>(octets.data());
    c.CredentialBlobSize = static_cast<DWORD>(octets.size());
    // Outlasts the Windows session, for the same user on the same computer.
    c.Persist = CRED_PERSIST_LOCAL_MACHINE;
    return CredWriteW(&c, 0);
}

#elif defined(__linux__)

const SecretSchema SCHEMA = {"org.vernalis.Connexion", SECRET_SCHEMA_NONE, {{"connexion", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

/// Loaded at the first password: most stations have none, and must not wait for it at their start.
struct LibSecret {
    // `decltype` needs only the declarations of the header, so these pointers ask nothing of the
    // linker.
    decltype(&secret_password_lookup_sync) lire = nullptr;
    decltype(&secret_password_store_sync) ecrire = nullptr;
    decltype(&secret_password_clear_sync) oublier = nullptr;
    decltype(&secret_password_free) liberer = nullptr;

    LibSecret() {
        // The handle is never closed: the four pointers must stay valid until the program ends.
        void* bibliotheque = dlopen("libsecret-1.so.0", RTLD_NOW);
        if (!bibliotheque) return;
        lire = reinterpret_cast<decltype(lire)>(dlsym(bibliotheque, "secret_password_lookup_sync"));
        ecrire = reinterpret_cast<decltype(ecrire)>(dlsym(bibliotheque, "secret_password_store_sync"));
        oublier = reinterpret_cast<decltype(oublier)>(dlsym(bibliotheque, "secret_password_clear_sync"));
        liberer = reinterpret_cast<decltype(liberer)>(dlsym(bibliotheque, "secret_password_free"));
    }
    // All four or nothing: a library that lacks one of them counts as absent, so no caller meets a
    // null pointer.
    bool presente() const { return lire && ecrire && oublier && liberer; }
};

const LibSecret& libsecret() {
    static const LibSecret unique;
    return unique;
}

std::optional<std::string> lire(const std::string& cle) {
    if (!libsecret().presente()) return {};
    // The attributes are pairs of name and value closed by a null pointer, and must match those
    // given when storing.
    char* trouve = libsecret().lire(&SCHEMA, nullptr, nullptr, "connexion", cle.c_str(), nullptr);
    if (!trouve) return {};
    std::string secret = trouve;
    libsecret().liberer(trouve);
    return secret;
}

bool ecrire(const std::string& cle, const std::string& secret) {
    if (!libsecret().presente()) return false;
    if (secret.empty()) return libsecret().oublier(&SCHEMA, nullptr, nullptr, "connexion", cle.c_str(), nullptr);
    // The first null pointer after the schema chooses the default collection; the text after it is
    // the label that a keyring manager shows.
    return libsecret().ecrire(&SCHEMA, nullptr, ("Vernalis : " + cle).c_str(), secret.c_str(), nullptr, nullptr, "connexion",
                              cle.c_str(), nullptr);
}

#else

// In hexadecimal: the tool prints what is not ASCII in a way that can't be told from a password. What is written goes
// through its standard input, where no other user sees it.

std::optional<std::string> lire(const std::string& cle) {
    const auto r = processus::executer({"security", "find-generic-password", "-s", "Vernalis", "-a", cle, "-w"});
    const auto octets = r.reussi() ? crypto::lire_hexa(rogner(r.sortie)) : std::nullopt;
    return octets ? std::optional(std::string(octets->begin(), octets->end())) : std::nullopt;
}

bool ecrire(const std::string& cle, const std::string& secret) {
    if (secret.empty()) return processus::executer({"security", "delete-generic-password", "-s", "Vernalis", "-a", cle}).reussi();
    // Backslashes first: a"b becomes a\"b. The other way round, the backslash just added would be
    // doubled and the quote would end the name early.
    const std::string nom = remplacer(remplacer(cle, "\\", "\\\\"), "\"", "\\\"");
    processus::executer({"security", "-i"}, {.entree = "add-generic-password -U -s Vernalis -a \"" + nom + "\" -w " +
                                                       crypto::en_hexa({secret.begin(), secret.end()}) + "\n"});
    // Success is judged by reading the entry back, not by the exit status of the tool.
    return lire(cle) == secret;
}

#endif

}  // namespace magasin

/// A run whose files are kept apart keeps its passwords apart too.
std::string a_part(const std::string& cle) {
    // With `VERNALIS_DONNEES` set to /tmp/essai, the key "a" becomes "/tmp/essai|a". A packaged
    // build ignores the variable.
    const char* ailleurs = std::getenv("VERNALIS_DONNEES");
    return chemins::est_empaquete() || !ailleurs || !*ailleurs ? cle : ailleurs + ("|" + cle);
}

using Secrets = std::map<std::string, std::string>;

/// What no store took.
struct Memoire {
    // Held for each access to `secrets`, but not during calls to the store, which may take long.
    std::mutex verrou;
    Secrets secrets;
};
Memoire& memoire() {
    static Memoire unique;
    return unique;
}

std::filesystem::path ancien_fichier() {
    return user_data_path("config/connexions.ini");
}

Secrets lire_ancien_fichier() {
    return sans_echec("config.trousseau", Secrets(), [] {
        Secrets secrets;
        const FichierIni ini = FichierIni::lire(ancien_fichier());
        for (const auto& cle : ini.sections())
            if (std::string secret = ini.brut(cle, "password"); !secret.empty()) secrets[cle] = std::move(secret);
        return secrets;
    });
}

/// Hands the passwords of the file over to the store, and takes the file away once none is left in it.
void vider_ancien_fichier() {
    const Secrets secrets = lire_ancien_fichier();
    if (secrets.empty()) return;
    // What the store already holds wins over the file. At the first refusal the file stays as it
    // is, and a later call skips what has been moved by then.
    for (const auto& [cle, secret] : secrets)
        if (!magasin::lire(a_part(cle)) && !magasin::ecrire(a_part(cle), secret)) return;
    std::filesystem::remove(ancien_fichier());
}

}  // namespace

namespace trousseau {

std::string lire(const std::string& cle) {
    {
        const std::lock_guard verrou(memoire().verrou);
        // An empty entry counts as found: it hides what the store or the old file may still hold.
        if (const auto connu = memoire().secrets.find(a_part(cle)); connu != memoire().secrets.end()) return connu->second;
    }
    if (auto secret = magasin::lire(a_part(cle))) return *secret;
    // The old file uses the bare key, without the prefix of `a_part`. An unknown key gives an
    // empty text.
    return lire_ancien_fichier()[cle];
}

void retenir(const std::string& cle, const std::string& mot_de_passe) {
    const bool garde = magasin::ecrire(a_part(cle), mot_de_passe);
    {
        const std::lock_guard verrou(memoire().verrou);
        // Once the store has the password, the copy in memory must go, or it would hide later
        // changes of the store.
        if (garde)
            memoire().secrets.erase(a_part(cle));
        else
            memoire().secrets[a_part(cle)] = mot_de_passe;
    }
    // Only after a success, which shows that there is a store to move the old file into. A failure
    // here does not reach the caller.
    if (garde) sans_echec("config.trousseau", vider_ancien_fichier);
}

}  // namespace trousseau
