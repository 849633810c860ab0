#pragma once
// The system's libcurl, for what speaks to servers: `http.h` and `smtp.h`. It is loaded at the first request: with all that
// it brings along it would slow every start.

#include <curl/curl.h>
#include <string>

class Bibliotheque;

// clang-format off
#define FONCTIONS_CURL(X) \
    X(curl_global_init) X(curl_easy_init) X(curl_easy_setopt) X(curl_easy_getinfo) X(curl_easy_strerror) X(curl_easy_cleanup) \
    X(curl_easy_perform) X(curl_slist_append) X(curl_slist_free_all) \
    X(curl_multi_init) X(curl_multi_add_handle) X(curl_multi_perform) X(curl_multi_poll) X(curl_multi_wakeup) \
    X(curl_multi_info_read) X(curl_multi_remove_handle) X(curl_multi_cleanup)
// clang-format on

struct Curl {
#define DECLARER_CURL(nom) decltype(&::nom) nom = nullptr;
    FONCTIONS_CURL(DECLARER_CURL)
#undef DECLARER_CURL

    /// Throws an ErreurMetier, ready to show, when this station has none.
    static const Curl& charger();
    /// Why a transfer failed, ready to show.
    std::string raison(CURLcode code) const;

private:
    explicit Curl(const Bibliotheque& bibliotheque);
};
