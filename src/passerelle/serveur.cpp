/*
 * Accepts TCP connections, with TLS when a certificate is given, and serves HTTP on them in
 * coroutines that share one thread. That thread reads and writes; parsing bodies and the work of
 * `metier` go to `Guichet` objects, and the coroutine waits for them in `demander`. For each
 * request `servir` judges the headers, reads the body, lets `repondre` fill the answer and writes
 * it. `Connexions` knows whom each connection speaks for and closes some when there are too many.
 * On destruction accepting stops first, then the work in hand is waited for, and the loop is
 * stopped last.
 */
#include "passerelle/serveur.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "passerelle/guichet.h"
#include "services/droits/canaux.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/awaitable.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/ssl/ssl_stream.hpp>
#include <list>

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
using asio::use_awaitable;
using asio::ip::tcp;
using namespace std::chrono_literals;

namespace {

const Journal LOG("passerelle.serveur");

constexpr auto POUR_COMMENCER = 15s;  // the handshake, then the headers of a request
constexpr auto EN_SILENCE = 60s;      // between two requests, and between two pieces of a body
constexpr auto POUR_UN_CORPS = 10min;
constexpr auto AVANT_D_ALLEGER = 2s;
constexpr std::size_t GRAND = 1 << 20;  // what leaves holes in memory
// 16 << 10 is 16384 bytes. Longer headers make `async_read_header` fail, which ends the connection
// without an answer.
constexpr std::uint32_t ENTETES_MAX = 16 << 10;
// In small letters, as `lire_tete` stores the names of all headers.
constexpr const char* APPAREIL = "x-vnl-appareil";

using Reponse_ = http::response<http::string_body>;
using Analyse = http::request_parser<http::string_body>;

// Makes a copy: Beast's view may be another type than the standard one, and it points into the
// parser's memory.
std::string texte_de(beast::string_view texte) {
    return {texte.data(), texte.size()};
}

// `/x?a=1&b=&c` gives the path `/x` and the single parameter `a`: a name without a value is
// dropped, and of a repeated name the last value stays. The path is left encoded, since the router
// splits it before it decodes the pieces.
void lire_adresse(std::string_view cible, Requete& requete) {
    const std::size_t ou = cible.find('?');
    requete.chemin = cible.substr(0, ou);
    if (ou == std::string_view::npos) return;
    for (const std::string& piece : decouper(cible.substr(ou + 1), "&")) {
        const std::size_t egal = piece.find('=');
        if (egal != std::string::npos && egal + 1 < piece.size())
            requete.params[decoder_url(piece.substr(0, egal), true)] = decoder_url(piece.substr(egal + 1), true);
    }
}

}  // namespace

/// Counts an answer until it is written.
struct EnCours {
    explicit EnCours(std::atomic<int>& compte) : compte(compte) { ++compte; }
    // Runs as well when the coroutine ends with an exception, so a broken connection doesn't hold
    // up the end of the server.
    ~EnCours() { --compte; }
    std::atomic<int>& compte;
};

/// The open connections, from the oldest on. On their thread alone.
class Connexions {
public:
    struct Connexion {
        std::string ip;
        // Null before its stream is open and once it has been closed; `nombre` and `fermer` pass
        // over such an entry.
        beast::tcp_stream* flux = nullptr;
        std::string appareil = {};  // the token of the paired phone that it has shown
        bool attend = false;        // between two requests

        bool connue() const { return !appareil.empty(); }
        /// Whom it speaks for.
        const std::string& qui() const { return connue() ? appareil : ip; }
        // Two paired connections belong together by token, wherever they come from, and two others
        // by address. A paired one and a stranger never do, even behind the same address.
        bool de(const Connexion& autre) const { return connue() == autre.connue() && qui() == autre.qui(); }
    };
    using Place = std::list<Connexion>::iterator;

    /// Makes room for one more, by closing another where there are too many; false when none may be closed. Strangers go first,
    /// of those who have most.
    bool faire_place() {
        // Closed connections whose coroutine hasn't ended yet are counted too, and closing one
        // already makes room, so the list may exceed the maximum for a moment.
        if (ouvertes_.size() < Serveur::CONNEXIONS_MAX) return true;
        constexpr std::size_t EN_FAMILLE = 4;  // phones behind one address, that have just come
        // The lowest values that the two maxima can take. If no address has more than 4 strangers,
        // `inconnues` stays 4 and `trop` holds for each of them, so the oldest goes; if one
        // address has 7, only its own qualify. `connues` starts at 2, so a phone with a single
        // connection isn't closed for having too many.
        std::size_t inconnues = EN_FAMILLE, connues = 2;
        for (const Connexion& c : ouvertes_) {
            std::size_t& le_plus = c.connue() ? connues : inconnues;
            le_plus = std::max(le_plus, nombre(c));
        }
        const auto trop = [&](const Connexion& c) { return std::max(nombre(c), EN_FAMILLE) == inconnues; };
        // The order is the preference: a stranger, then whoever waits between two requests, then a
        // connection of the phone that has most. If all are paired, busy and alone, nothing is
        // closed and the newcomer is turned away.
        return fermer([&](const Connexion& c) { return !c.connue() && trop(c); }) ||
               fermer([](const Connexion& c) { return c.attend; }) ||
               fermer([&](const Connexion& c) { return nombre(c) == connues; });
    }
    Place ajouter(const std::string& ip) {
        // Added at the end, which keeps the list in order of age; `fermer` relies on it to find
        // the oldest.
        const Place place = ouvertes_.insert(ouvertes_.end(), {.ip = ip});
        limiter(*place);
        return place;
    }
    /// It has shown this phone.
    void reconnaitre(Connexion& connexion, const std::string& appareil) {
        // From here on it counts for the phone and no longer for its address, so the limit is
        // checked again under the new name.
        connexion.appareil = appareil;
        limiter(connexion);
    }
    void retirer(Place place) { ouvertes_.erase(place); }

private:
    std::size_t nombre(const Connexion& connexion) const {
        return static_cast<std::size_t>(
            std::ranges::count_if(ouvertes_, [&](const Connexion& c) { return c.flux && c.de(connexion); }));
    }
    /// Of one phone, and of one address without, the newest stay.
    void limiter(const Connexion& connexion) {
        // `nombre` includes the connection itself only once its stream is open. In `ajouter` it
        // isn't, so A_CHACUN others are already too many; in `reconnaitre` it is, hence one more.
        // Either way the oldest of the others goes, and the one at hand stays.
        if (nombre(connexion) >= Serveur::A_CHACUN + (connexion.flux ? 1 : 0))
            fermer([&](const Connexion& c) { return &c != &connexion && c.de(connexion); });
    }
    /// The oldest of these. It stays in the list until its own function has ended.
    template <typename Condition>
    bool fermer(const Condition& condition) {
        const auto choisie = std::ranges::find_if(ouvertes_, [&](const Connexion& c) { return c.flux && condition(c); });
        if (choisie == ouvertes_.end()) return false;
        // The pointer is cleared first, so the entry is neither counted nor chosen again. The
        // close makes the pending read or write of its coroutine fail; that ends `recevoir`, and
        // then `retirer` erases the entry.
        std::exchange(choisie->flux, nullptr)->close();
        return true;
    }

    // A list, because `recevoir` keeps a reference to its entry and the end of the coroutine an
    // iterator; both stay valid while others come and go.
    std::list<Connexion> ouvertes_;
};

/// While one lives, its connection may be closed to make room.
class Ouverte {
public:
    Ouverte(Connexions::Connexion& connexion, beast::tcp_stream& flux) : connexion_(connexion) { connexion.flux = &flux; }
    ~Ouverte() { connexion_.flux = nullptr; }
    Ouverte(const Ouverte&) = delete;
    Ouverte& operator=(const Ouverte&) = delete;

private:
    Connexions::Connexion& connexion_;
};

struct Serveur::Interne {
    Interne(Options o, Metier m) : options(std::move(o)), metier(std::move(m)) {
        // Certificate and port are tried on the caller's thread before `fil` starts, so a failure
        // reaches whoever builds the server as an ErreurMetier.
        if (!options.certificat.empty()) chiffrer();
        try {
            ecouter();
        } catch (const boost::system::system_error& e) {
            const std::string raison = e.code() == asio::error::address_in_use
                                           ? tr("un autre programme de ce poste s'en sert déjà, ou Vernalis ouvert une "
                                                "deuxième fois. Fermez-le, puis réessayez.")
                                           : en_mots(e.code());
            throw ErreurMetier(
                tr("Le port {port} n'est pas disponible : {erreur}", {{"port", options.port}, {"erreur", raison}}));
        }
        // Spawned before the thread runs the loop: `run` returns at once when it has nothing to
        // do.
        asio::co_spawn(contexte, accueillir(), asio::detached);
        fil = lancer_fil("passerelle", [this](std::stop_token) { contexte.run(); });
    }

    void chiffrer() {
        tls.emplace(asio::ssl::context::tls_server);
        // Leaves TLS 1.2 and newer.
        tls->set_options(asio::ssl::context::no_tlsv1 | asio::ssl::context::no_tlsv1_1 | asio::ssl::context::no_sslv3);
        try {
            tls->use_certificate_chain_file(fichiers::en_texte(options.certificat));
            tls->use_private_key_file(fichiers::en_texte(options.cle), asio::ssl::context::pem);
        } catch (const boost::system::system_error& e) {
            throw ErreurMetier(
                tr("Le certificat de la passerelle et sa clé ne servent pas : {erreur}\n\n{dossier}",
                   {{"erreur", en_mots(e.code())}, {"dossier", fichiers::en_texte(options.certificat.parent_path())}}));
        }
    }

    void ecouter() {
        // `make_address` reads numeric addresses and resolves no names, hence the replacement; any
        // other host name ends as an error of the port.
        const tcp::endpoint ici(asio::ip::make_address(options.hote == "localhost" ? "127.0.0.1" : options.hote), options.port);
        accueil.open(ici.protocol());
#ifdef _WIN32
        // On Windows, reusing an address would let a second program bind the same port; with this
        // option its bind fails.
        accueil.set_option(asio::detail::socket_option::boolean<SOL_SOCKET, SO_EXCLUSIVEADDRUSE>(true));
#else
        accueil.set_option(asio::socket_base::reuse_address(true));  // the port is free again as soon as a program ends
#endif
        accueil.bind(ici);
        accueil.listen();
        // Read back from the socket, since with port 0 the system chooses one.
        port = accueil.local_endpoint().port();
    }

    ~Interne() {
        // Posted, because `arret` and the acceptor belong to the thread of the connections. The
        // close wakes the pending accept, and `accueillir` then sees `arret` and returns.
        asio::post(contexte, [this] {
            arret = true;
            boost::system::error_code ignoree;
            accueil.close(ignoree);
        });
        for (const Guichet* g : {&lecture, &mots_de_passe, &ecriture}) attendre_la_fin(*g);  // what was asked is done to its end
        // Long work is asked to stop only after the short work is done; the token reaches it
        // through `suite`, and the next line waits until it has obeyed.
        fin.request_stop();
        attendre_la_fin(longs);
        // At most 100 times 10 ms, so one second for the last answers to be written. A phone that
        // reads slowly can't hold up the end any longer.
        for (int i = 0; i < 100 && reponses > 0; ++i) std::this_thread::sleep_for(10ms);
        for (Guichet* g : {&lecture, &mots_de_passe, &ecriture, &longs}) g->fermer();
        contexte.stop();
    }

    static void attendre_la_fin(const Guichet& guichet) {
        while (guichet.occupe()) std::this_thread::sleep_for(5ms);
    }

    asio::awaitable<void> accueillir() {
        while (!arret) {
            // With `as_tuple` an error is a value, not an exception that would end the accepting
            // loop.
            auto [erreur, prise] = co_await accueil.async_accept(asio::as_tuple(use_awaitable));
            // Checked again after the wait, as the destructor closes the acceptor while this
            // coroutine is suspended.
            if (arret) co_return;
            if (erreur) {  // no descriptor left, or the peer gone already
                // Without the pause a lasting error would keep the thread of all connections busy
                // in a loop.
                asio::steady_timer pause(contexte, 100ms);
                co_await pause.async_wait(use_awaitable);
                continue;
            }
            boost::system::error_code partie;
            const std::string ip = prise.remote_endpoint(partie).address().to_string();
            if (partie || !connexions.faire_place()) continue;  // closed as it goes out of scope
            const auto place = connexions.ajouter(ip);
            // The entry is erased in the completion handler, so after the coroutine has ended, and
            // the reference given to `recevoir` holds until then. The exception is dropped there.
            asio::co_spawn(contexte, recevoir(std::move(prise), *place),
                           [this, place](std::exception_ptr) { connexions.retirer(place); });
        }
    }

    asio::awaitable<void> recevoir(tcp::socket prise, Connexions::Connexion& connexion) {
        try {
            if (tls) {
                beast::ssl_stream<beast::tcp_stream> flux(beast::tcp_stream(std::move(prise)), *tls);
                // Declared after `flux` and so destroyed before it: the entry doesn't point to a
                // stream that is gone.
                const Ouverte ouverte(connexion, beast::get_lowest_layer(flux));
                beast::get_lowest_layer(flux).expires_after(POUR_COMMENCER);
                co_await flux.async_handshake(asio::ssl::stream_base::server, use_awaitable);
                co_await servir(flux, connexion);
                // A new limit for the closing exchange of TLS, as the peer may not answer it.
                beast::get_lowest_layer(flux).expires_after(POUR_COMMENCER);
                co_await flux.async_shutdown(use_awaitable);
            } else {
                beast::tcp_stream flux(std::move(prise));
                const Ouverte ouverte(connexion, flux);
                co_await servir(flux, connexion);
            }
        } catch (const std::exception& e) {
            // The usual end of a connection too: a time limit, a peer that leaves and a close by
            // `fermer` all arrive here as exceptions, hence the low level in the journal.
            LOG.debogue("Passerelle : connexion %s interrompue (%s)", {connexion.ip, e.what()});
        }
    }

    template <typename Flux>
    asio::awaitable<void> servir(Flux& flux, Connexions::Connexion& connexion) {
        auto& delai = beast::get_lowest_layer(flux);
        beast::flat_buffer tampon;
        bool rester = true, premiere = true;
        while (rester && !arret) {
            // A first request has to start within POUR_COMMENCER, without the longer wait. Bytes
            // already in the buffer belong to the next request, so there is nothing to wait for
            // either. `attend` is set only during this read and lets `faire_place` prefer an idle
            // connection.
            if (!tampon.size() && !premiere) {  // waits for the next request to begin
                connexion.attend = true;
                delai.expires_after(EN_SILENCE);
                tampon.commit(co_await flux.async_read_some(tampon.prepare(4096), use_awaitable));
                connexion.attend = false;
            }
            premiere = false;
            Analyse analyse;
            analyse.header_limit(ENTETES_MAX);
            analyse.body_limit(boost::none);  // its own answer is given below
            delai.expires_after(POUR_COMMENCER);
            co_await http::async_read_header(flux, tampon, analyse, use_awaitable);
            const auto& tete = analyse.get();
            rester = tete.keep_alive();

            const EnCours en_cours(reponses);
            Reponse_ reponse;
            // Used before the body is read, so the connection can't serve another request: what
            // follows on it is still this body.
            const auto refuser = [&](int statut, const char* code, const std::string& message) {
                rester = false;
                remplir(reponse, {statut, corps_refus(code, message)});
            };
            // A request without a length counts as 0, which is right for one without a body.
            const std::uint64_t taille = analyse.content_length().value_or(0);
            // A body sent in chunks doesn't say its size beforehand, and the checks below depend
            // on it.
            if (tete.count(http::field::transfer_encoding)) {
                refuser(411, "LONGUEUR_REQUISE", tr("Longueur du corps attendue."));
            } else if (taille > CORPS_MAX) {
                refuser(413, "TROP_GROS", tr("Requête trop volumineuse."));
            } else {
                Requete requete = lire_tete(tete, connexion.ip);
                const std::string appareil = requete.entete(APPAREIL);
                std::optional<Reponse> refus;
                // The token is checked before a large body, and whenever it differs from the one
                // already accepted here. Small requests that repeat the same token skip this step;
                // the router still checks it for the routes that need it.
                if (taille > CORPS_INCONNU_MAX || (!appareil.empty() && appareil != connexion.appareil)) {
                    refus = co_await demander(lecture, delai, connexion, [&] { return metier.refuser_appareil(requete); });
                    if (!refus) connexions.reconnaitre(connexion, appareil);
                }
                // With a small body the request goes on in spite of the refusal, since some routes
                // need no token; the router gives the answer, and the connection remains a
                // stranger's.
                if (refus && taille > CORPS_INCONNU_MAX) {
                    rester = false;
                    remplir(reponse, *refus);
                } else {
                    // Such a client holds its body back until told to go on. It is told after the
                    // checks, so a body that is refused need not be sent.
                    if (beast::iequals(tete[http::field::expect], "100-continue")) {
                        http::response<http::empty_body> continuer(http::status::continue_, 11);
                        co_await http::async_write(flux, continuer, use_awaitable);
                    }
                    const auto debut = std::chrono::steady_clock::now();
                    const auto fin = debut + (connexion.connue() ? POUR_UN_CORPS : POUR_COMMENCER);
                    while (!analyse.is_done()) {
                        // Two limits at once, the nearer one counts: 60 seconds for each piece,
                        // and the end of the whole body. For a stranger the whole is 15 seconds,
                        // so the limit per piece has no effect; a paired phone has ten minutes.
                        delai.expires_at(std::min(std::chrono::steady_clock::now() + EN_SILENCE, fin));
                        co_await http::async_read_some(flux, tampon, analyse, use_awaitable);
                    }
                    // Only the body is moved out of the parser; `tete` refers to the same message
                    // and its headers are still read below.
                    co_await repondre(tete, std::move(requete), std::move(analyse.get().body()), reponse, delai, connexion);
                }
            }
            // Done for refusals too, or a page in a browser couldn't read why it was refused.
            ouvrir_aux_origines(tete, reponse);
            reponse.version(tete.version());
            reponse.set(http::field::server, "VernalisPasserelle");
            reponse.set(http::field::cache_control, "no-store");
            reponse.keep_alive(rester);
            reponse.content_length(reponse.body().size());
            delai.expires_after(EN_SILENCE);
            co_await http::async_write(flux, reponse, use_awaitable);
            // Something remains only after a refusal that came before the body was read. An answer
            // 403 gets the longer limit as well, though the phone isn't known.
            if (const std::uint64_t reste = analyse.is_done() ? 0 : analyse.content_length_remaining().value_or(0))
                co_await laisser_finir(flux, tampon, reste, connexion.connue() || reponse.result() == http::status::forbidden);
            if (taille > GRAND || reponse.body().size() > GRAND) alleger();
            tampon.max_size(std::numeric_limits<std::size_t>::max());
            if (!tampon.size()) tampon.shrink_to_fit();  // a photo doesn't keep its memory until the phone leaves
        }
    }

    /// Who sends all of his request before he reads the answer would be cut off from it.
    template <typename Flux>
    static asio::awaitable<void> laisser_finir(Flux& flux, beast::flat_buffer& tampon, std::uint64_t reste, bool connu) {
        // Closing a socket that still holds unread data makes TCP send a reset, which can destroy
        // the answer on its way. So the rest is read and thrown away first.
        const auto fin = std::chrono::steady_clock::now() + (connu ? POUR_UN_CORPS : POUR_COMMENCER);
        // With 150000 bytes left and 20000 in the buffer, 130000 remain; a read of 65536 leaves
        // 64464, and the loop ends once these are in the buffer. They may stay there, since no
        // further request is read after a refusal.
        while (reste > tampon.size()) {
            reste -= tampon.size();
            tampon.clear();
            beast::get_lowest_layer(flux).expires_at(std::min(std::chrono::steady_clock::now() + EN_SILENCE, fin));
            tampon.commit(co_await flux.async_read_some(tampon.prepare(1 << 16), use_awaitable));
        }
    }

    /// Once nothing large has come or gone for a while.
    void alleger() {
        // Setting the time again cancels the wait before, whose handler gets an error and does
        // nothing. Large answers at 0 and at 1.5 seconds thus lead to one call, at 3.5 seconds.
        calme.expires_after(AVANT_D_ALLEGER);
        calme.async_wait([this](const boost::system::error_code& repousse) {
            if (repousse) return;
            lecture.confier([this] { metier.alleger(Voie::LIT); });
            ecriture.confier([this] { metier.alleger(Voie::ECRIT); });
        });
    }

    static void remplir(Reponse_& reponse, const Reponse& r) {
        reponse.result(static_cast<unsigned>(r.statut));
        reponse.set(http::field::content_type, "application/json; charset=utf-8");
        reponse.body() = json::texte(r.corps);
    }

    void ouvrir_aux_origines(const Analyse::value_type& requete, Reponse_& reponse) const {
        const std::string origine = texte_de(requete[http::field::origin]);
        // The origin is repeated only when the options list it. The answer then depends on who
        // asks, and `Vary` tells caches so.
        if (origine.empty() || std::ranges::find(options.origines, origine) == options.origines.end()) return;
        reponse.set(http::field::access_control_allow_origin, origine);
        reponse.set(http::field::vary, "Origin");
        reponse.set(http::field::access_control_allow_headers, "Authorization, Content-Type, X-Vnl-Appareil");
        reponse.set(http::field::access_control_allow_methods, "GET, POST, PUT, DELETE, OPTIONS");
    }

    /// Has a function worked off on another thread. Ends the connection of who has left before his turn came.
    template <typename Fonction>
    static asio::awaitable<std::invoke_result_t<Fonction>> demander(Guichet& guichet, beast::tcp_stream& flux,
                                                                    const Connexions::Connexion& connexion, Fonction fonction) {
        const auto est_la = [&] { return flux.socket().is_open() && reseau::est_reliee(flux.socket().native_handle()); };
        auto fait = co_await guichet.faire(connexion.qui(), est_la, std::move(fonction));
        // No value means that the function didn't run. Thrown as an end of stream, it ends the
        // connection in the same way as a peer that left.
        if (!fait) throw boost::system::system_error(asio::error::eof);
        co_return std::move(*fait);
    }

    static Requete lire_tete(const Analyse::value_type& recue, const std::string& ip) {
        Requete requete;
        requete.methode = texte_de(recue.method_string());
        lire_adresse(texte_de(recue.target()), requete);
        // Names are lowered because HTTP ignores their case and the lookups use small letters. Of
        // a repeated header the last value stays.
        for (const auto& champ : recue) requete.entetes[minuscules(texte_de(champ.name_string()))] = texte_de(champ.value());
        requete.ip = ip;
        // Judged by the address of the socket, not by what a header claims.
        requete.distant = canaux::est_distant(ip);
        return requete;
    }

    asio::awaitable<void> repondre(const Analyse::value_type& tete, Requete requete, std::string corps, Reponse_& reponse,
                                   beast::tcp_stream& flux, const Connexions::Connexion& connexion) {
        switch (tete.method()) {
            // The question that a browser asks before the real request: answered without the
            // router, with the headers that `servir` adds afterwards.
            case http::verb::options: reponse.result(http::status::no_content); co_return;
            case http::verb::get:
            case http::verb::post:
            case http::verb::put:
            case http::verb::delete_: break;
            default: reponse.result(http::status::not_implemented); co_return;
        }
        LOG.debogue("%s %s %s", {requete.ip, requete.methode, requete.chemin});
        if (!corps.empty()) {
            // Parsed on the reading side, as a large body would hold up the other connections
            // here.
            const bool lisible = co_await demander(lecture, flux, connexion, [&] {
                auto lu = json::lire(std::exchange(corps, {}));
                // Only text that can't be read gives a 400. Valid JSON that is no object is
                // dropped, and the request goes on with the body it had by default.
                if (lu && lu->is_object()) requete.corps = std::move(*lu);
                return lu.has_value();
            });
            if (!lisible) {
                remplir(reponse, {400, corps_refus("JSON_INVALIDE", "Corps JSON illisible.")});
                co_return;
            }
        }
        const Voie voie = metier.voie(requete);
        // Writes and sign-ins each have a guichet apart from the reads, so neither has to wait
        // behind the readers.
        Guichet& guichet = voie == Voie::ECRIT ? ecriture : voie == Voie::CONNECTE ? mots_de_passe : lecture;
        // Written as a text there too, and forgotten: a large answer would hold up all connections here.
        const auto suite = co_await demander(guichet, flux, connexion, [&] {
            Reponse faite = metier.traiter(std::exchange(requete, {}));
            if (!faite.suite) remplir(reponse, faite);
            return std::move(faite.suite);
        });
        // The first guichet is free again before the long part starts. `fin` supplies the token
        // with which the destructor stops it; the `true` is there only because `demander` has to
        // return a value.
        if (suite)
            co_await demander(longs, flux, connexion, [&] {
                remplir(reponse, suite(fin.get_token()));
                return true;
            });
    }

    const Options options;
    const Metier metier;
    std::optional<asio::ssl::context> tls;
    Connexions connexions;                            // before `contexte`, which ends them, as the next ones
    Guichet mots_de_passe{1}, lecture{LECTEURS - 1};  // what a phone sends may take long to read too
    Guichet ecriture{1}, longs{1};
    // One thread runs the loop, which is why `connexions` and `arret` need no lock.
    asio::io_context contexte{1};
    tcp::acceptor accueil{contexte};
    asio::steady_timer calme{contexte};
    std::stop_source fin;  // of what takes long
    std::uint16_t port = 0;
    bool arret = false;             // on the thread of the connections alone
    // Atomic, since the destructor reads it from another thread than the one that counts.
    std::atomic<int> reponses = 0;  // being worked on, or not written yet
    // Last, so destroyed first: it joins, and the loop has returned before the members above go.
    std::jthread fil;
};

Serveur::Serveur(Options options, Metier metier) : interne_(std::make_unique<Interne>(std::move(options), std::move(metier))) {}

// Defined here because `Interne` is complete only in this source, and the pointer needs that to
// delete it.
Serveur::~Serveur() = default;

std::uint16_t Serveur::port() const {
    // Set before the constructor returns and not changed afterwards.
    return interne_->port;
}
