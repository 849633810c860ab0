/*
 * Runs work in a named background thread and catches what it throws, since an exception that
 * leaves a thread ends the whole program.
 */
#include "utils/fils.h"

#include "utils/journal.h"

#ifdef __linux__
#include <pthread.h>
#endif

std::jthread lancer_fil(std::string nom, std::function<void(std::stop_token)> travail) {
    return std::jthread([nom = std::move(nom), travail = std::move(travail)](std::stop_token arret) {
#ifdef __linux__
        // A longer name would be refused altogether, not shortened.
        pthread_setname_np(pthread_self(), nom.substr(0, 15).c_str());  // the system's limit
#endif
        try {
            travail(arret);
        } catch (...) {
            static const Journal LOG("vernalis.exception");
            LOG.exception(Journal::ERREUR, "Exception non interceptée dans le fil %s", {nom.empty() ? "?" : nom});
        }
    });
}
