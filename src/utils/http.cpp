/*
 * Fetches content or posts JSON over HTTP through libcurl, one `Transfert` for each request. The
 * constructor sets the options, `porter` turns the request into a post and must come before
 * `mener`, which drives it to its end. Blocks reach the caller's function as they arrive. A stop
 * request, a silence longer than the delay or an error of curl ends `mener` with an exception, and
 * so does one thrown by that function.
 */
#include "utils/http.h"

#include "config/version.h"
#include "utils/curl.h"
#include "utils/langues.h"

namespace http {

namespace {

using Horloge = std::chrono::steady_clock;

// A library that can't be loaded becomes an `Echec`, like a failed transfer.
const Curl& curl() try { return Curl::charger(); } catch (const ErreurMetier& e) {
    throw Echec(e.what());
}

// One request in a multi handle of its own, because waiting on that can be cut short from another
// thread. The receiving function and the options are kept by reference and must outlive it; curl
// holds its address, so it can't be copied.
class Transfert {
public:
    Transfert(const std::string& adresse, const std::function<void(std::string_view)>& recevoir, const Options& options)
        : recevoir_(recevoir),
          options_(options) {
        regler(CURLOPT_URL, adresse.c_str());
        regler(CURLOPT_USERAGENT, (std::string("Vernalis/") + APP_VERSION).c_str());
        // A status of 400 or more is then a failure, and its page doesn't reach the receiver.
        regler(CURLOPT_FAILONERROR, 1L);
        regler(CURLOPT_FOLLOWLOCATION, 1L);
        regler(CURLOPT_MAXREDIRS, 5L);
        regler(CURLOPT_PROTOCOLS_STR, "https,http");
        regler(CURLOPT_REDIR_PROTOCOLS_STR, "https");  // nobody on the way may lead elsewhere
        regler(CURLOPT_SSL_OPTIONS, static_cast<long>(CURLSSLOPT_NATIVE_CA));
        regler(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(options.delai.count()));
        regler(CURLOPT_NOSIGNAL, 1L);
        regler(CURLOPT_QUICK_EXIT, 1L);  // a name that is still being looked up holds nobody back
        regler(CURLOPT_BUFFERSIZE, 256L * 1024);
        regler(CURLOPT_RESUME_FROM_LARGE, static_cast<curl_off_t>(options.depuis));
        regler(CURLOPT_WRITEFUNCTION, &Transfert::ecrire);
        regler(CURLOPT_WRITEDATA, this);
        c_.curl_multi_add_handle(file_, requete_);
    }
    ~Transfert() {
        // The request leaves the multi handle before either is freed, and the headers go after the
        // request that uses them.
        c_.curl_multi_remove_handle(file_, requete_);
        c_.curl_easy_cleanup(requete_);
        c_.curl_slist_free_all(entetes_);
        c_.curl_multi_cleanup(file_);
    }
    Transfert(const Transfert&) = delete;
    Transfert& operator=(const Transfert&) = delete;

    /// Sends this instead of asking for the content; an error status then comes with its answer.
    void porter(const std::string& json) {
        for (const char* entete : {"Content-Type: application/json; charset=utf-8", "Accept: application/json"})
            entetes_ = c_.curl_slist_append(entetes_, entete);
        regler(CURLOPT_HTTPHEADER, entetes_);
        regler(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(json.size()));
        // Curl keeps the pointer and makes no copy, so `json` must live until `mener` is done.
        regler(CURLOPT_POSTFIELDS, json.c_str());
        regler(CURLOPT_FAILONERROR, 0L);
        regler(CURLOPT_FOLLOWLOCATION, 0L);
    }

    void mener() {
        // Wakes the poll below when a stop is requested, so that nobody waits for the delay to run
        // out. It is gone before the handles are freed.
        const std::stop_callback reveil(options_.arret, [this] { c_.curl_multi_wakeup(file_); });
        for (int en_cours = 1; en_cours;) {
            if (options_.arret.stop_requested()) throw Annule();
            c_.curl_multi_perform(file_, &en_cours);
            // Comes before curl's own result, which would only say that writing failed.
            if (erreur_) std::rethrow_exception(erreur_);
            curl_off_t connexion = 0;
            c_.curl_easy_getinfo(requete_, CURLINFO_PRETRANSFER_TIME_T, &connexion);
            if (!connexion) dernier_bloc_ = Horloge::now();  // until then curl keeps the time
            // The delay counts from the last block, not from the start: with 30 seconds allowed
            // and a block 12 seconds ago, 18 remain.
            const auto reste =
                std::chrono::duration_cast<std::chrono::milliseconds>(dernier_bloc_ + options_.delai - Horloge::now());
            if (reste.count() <= 0) throw Echec(tr("le serveur ne répond pas"));
            if (en_cours) c_.curl_multi_poll(file_, nullptr, 0, static_cast<int>(reste.count()), nullptr);
        }
        int restants = 0;
        // There is one request, so the first message is its result.
        const CURLMsg* fin = c_.curl_multi_info_read(file_, &restants);
        // The server can't continue from `depuis`, which has its own exception.
        if (fin && fin->data.result == CURLE_RANGE_ERROR) throw SansReprise(raison(CURLE_RANGE_ERROR));
        if (!fin || fin->data.result != CURLE_OK) throw Echec(raison(fin ? fin->data.result : CURLE_RECV_ERROR));
    }

    int statut() const {
        long statut = 0;
        c_.curl_easy_getinfo(requete_, CURLINFO_RESPONSE_CODE, &statut);
        return static_cast<int>(statut);
    }

private:
    template <typename Valeur>
    void regler(CURLoption option, Valeur valeur) {
        c_.curl_easy_setopt(requete_, option, valeur);
    }

    static std::size_t ecrire(char* octets, std::size_t taille, std::size_t n, void* transfert) {
        auto& t = *static_cast<Transfert*>(transfert);
        t.dernier_bloc_ = Horloge::now();
        try {
            t.recevoir_({octets, taille * n});
            return taille * n;
        } catch (...) {  // must not cross the library
            t.erreur_ = std::current_exception();
            // Fewer bytes than were offered make curl end the transfer; `mener` then throws the
            // kept exception again.
            return 0;
        }
    }

    std::string raison(CURLcode code) const {
        switch (code) {
            case CURLE_GOT_NOTHING:
            case CURLE_PARTIAL_FILE:
            case CURLE_RECV_ERROR: return tr("la connexion a été coupée");
            case CURLE_HTTP_RETURNED_ERROR: return tr("le serveur a répondu {code}", {{"code", statut()}});
            default: return c_.raison(code);
        }
    }

    // Members are initialised in this order, and the two handles below are made through `c_`.
    const Curl& c_ = curl();
    CURLM* const file_ = c_.curl_multi_init();
    CURL* const requete_ = c_.curl_easy_init();
    curl_slist* entetes_ = nullptr;
    const std::function<void(std::string_view)>& recevoir_;
    const Options& options_;
    Horloge::time_point dernier_bloc_ = Horloge::now();
    std::exception_ptr erreur_;
};

}  // namespace

void lire(const std::string& adresse, const std::function<void(std::string_view)>& recevoir, const Options& options) {
    Transfert(adresse, recevoir, options).mener();
}

Reponse poster(const std::string& adresse, const std::string& json, const Options& options) {
    Reponse reponse;
    // Needs a name: a lambda passed directly would become a temporary, gone before `mener` uses
    // the reference.
    const std::function<void(std::string_view)> recevoir = [&](std::string_view bloc) { reponse.corps += bloc; };
    Transfert transfert(adresse, recevoir, options);
    transfert.porter(json);
    transfert.mener();
    reponse.statut = transfert.statut();
    return reponse;
}

}  // namespace http
