/*
 * Loads libcurl while the program runs, finds its functions by name and words its errors for the
 * user. `charger` tries the platform's file names in turn and keeps the first that works for all
 * later calls.
 */
#include "utils/curl.h"

#include "base/bibliotheque.h"
#include "base/erreurs.h"
#include "config/chemins.h"
#include "utils/langues.h"

#if defined(_WIN32)
static constexpr const char* BIBLIOTHEQUES[] = {"libcurl.dll"};
#elif defined(__APPLE__)
static constexpr const char* BIBLIOTHEQUES[] = {"/usr/lib/libcurl.4.dylib"};
#else
static constexpr const char* BIBLIOTHEQUES[] = {"libcurl.so.4", "libcurl-gnutls.so.4"};
#endif

Curl::Curl(const Bibliotheque& bibliotheque) {
#define TROUVER(nom) bibliotheque.trouver(nom, #nom);
    // Fills one member for each name in the list. The `curl_global_init` called next is such a
    // member, so it must come after this.
    FONCTIONS_CURL(TROUVER)
    curl_global_init(CURL_GLOBAL_DEFAULT);
}

const Curl& Curl::charger() {
    // Built once, even when several threads ask together. If it throws, nothing is kept and the
    // next call tries again.
    static const Curl unique = [] {
        std::string erreur;
        for (const char* nom : BIBLIOTHEQUES) try {
                return Curl(Bibliotheque(chemins::bibliotheque(nom)));
            } catch (const std::runtime_error& e) {
                erreur += std::string("\n") + e.what();
            }
        throw ErreurMetier(
            tr("La bibliothèque de transfert (libcurl) ne peut pas être chargée sur ce poste :{erreur}", {{"erreur", erreur}}));
    }();
    return unique;
}

std::string Curl::raison(CURLcode code) const {
    switch (code) {
        case CURLE_COULDNT_RESOLVE_HOST: return tr("serveur introuvable");
        case CURLE_COULDNT_CONNECT: return tr("serveur injoignable");
        case CURLE_OPERATION_TIMEDOUT: return tr("le serveur ne répond pas");
        case CURLE_PEER_FAILED_VERIFICATION: return tr("le certificat du serveur n'est pas valable");
        case CURLE_USE_SSL_FAILED: return tr("le serveur n'offre pas de connexion sécurisée");
        default: return curl_easy_strerror(code);
    }
}
