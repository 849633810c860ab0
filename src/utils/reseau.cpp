#include "utils/reseau.h"

#include "base/textes.h"

#include <cstring>

#ifdef _WIN32
#include <winsock2.h>
#include <ws2tcpip.h>
#else
#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <cerrno>
#endif

namespace reseau {

#ifdef _WIN32
using Descripteur = SOCKET;
using Taille = int;
constexpr int ARRET = SD_BOTH, SEULE = 0;
constexpr Descripteur AUCUN = INVALID_SOCKET;
static void fermer(Descripteur d) {
    closesocket(d);
}
static int attendre(pollfd* p, int ms) {
    return WSAPoll(p, 1, ms);
}
static int derniere_erreur() {
    return WSAGetLastError();
}
static bool sans_attendre(Descripteur d) {
    u_long oui = 1;
    return ioctlsocket(d, FIONBIO, &oui) == 0;
}
constexpr int EN_COURS = WSAEWOULDBLOCK;
static bool a_reprendre(int erreur) {
    return erreur == WSAEWOULDBLOCK;
}
/// Windows wants its network opened before the first call.
static void ouvrir_reseau() {
    static const int ouvert = [] {
        WSADATA donnees;
        return WSAStartup(MAKEWORD(2, 2), &donnees);
    }();
    static_cast<void>(ouvert);
}
#else
using Descripteur = int;
using Taille = std::size_t;
constexpr int ARRET = SHUT_RDWR;
#ifdef SOCK_CLOEXEC
constexpr int SEULE = SOCK_CLOEXEC;  // programs that we start don't keep the port
#else
constexpr int SEULE = 0;
#endif
constexpr Descripteur AUCUN = -1;
static void fermer(Descripteur d) {
    close(d);
}
static int attendre(pollfd* p, int ms) {
    return poll(p, 1, ms);
}
static int derniere_erreur() {
    return errno;
}
static bool sans_attendre(Descripteur d) {
    return fcntl(d, F_SETFL, O_NONBLOCK) == 0;
}
constexpr int EN_COURS = EINPROGRESS;
static bool a_reprendre(int erreur) {
    return erreur == EAGAIN || erreur == EINTR;
}
static void ouvrir_reseau() {}
#endif

constexpr Adresse IPV4 = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff};

static bool est_ipv4(const Adresse& adresse) {
    return std::equal(adresse.begin(), adresse.begin() + 12, IPV4.begin());
}

bool est_ce_poste(std::string_view hote) {
    const std::string nom = minuscules(rogner(hote));
    return nom == "localhost" || nom == "::1" || nom.starts_with("127.");
}

std::optional<Adresse> lire_adresse(std::string_view texte) {
    ouvrir_reseau();
    const std::string sans_zone(texte.substr(0, texte.find('%')));
    Adresse adresse{};
    if (inet_pton(AF_INET6, sans_zone.c_str(), adresse.data()) == 1) return adresse;
    adresse = IPV4;
    if (inet_pton(AF_INET, sans_zone.c_str(), adresse.data() + 12) == 1) return adresse;
    return {};
}

std::vector<Adresse> resoudre(const std::string& hote) {
    ouvrir_reseau();
    addrinfo voulu{};
    voulu.ai_socktype = SOCK_DGRAM;  // one line an address, not one a protocol
    addrinfo* trouvees = nullptr;
    if (getaddrinfo(hote.c_str(), nullptr, &voulu, &trouvees) != 0) return {};
    std::vector<Adresse> adresses;
    for (const auto* a = trouvees; a; a = a->ai_next) {
        Adresse adresse = IPV4;
        if (a->ai_family == AF_INET6)
            std::memcpy(adresse.data(), &reinterpret_cast<const sockaddr_in6*>(a->ai_addr)->sin6_addr, 16);
        else if (a->ai_family == AF_INET)
            std::memcpy(adresse.data() + 12, &reinterpret_cast<const sockaddr_in*>(a->ai_addr)->sin_addr, 4);
        else
            continue;
        adresses.push_back(adresse);
    }
    freeaddrinfo(trouvees);
    return adresses;
}

#ifdef MSG_NOSIGNAL
constexpr int SANS_SIGNAL = MSG_NOSIGNAL;
#else
constexpr int SANS_SIGNAL = 0;
#endif

using Instant = std::chrono::steady_clock::time_point;
static std::chrono::milliseconds reste(Instant fin) {
    return std::max(std::chrono::duration_cast<std::chrono::milliseconds>(fin - std::chrono::steady_clock::now()),
                    std::chrono::milliseconds(1));
}

/// Writes all of it, and closes the connection in order: what is underway still arrives.
static int ecrire(Descripteur d, std::string_view octets, std::chrono::milliseconds delai) {
    const Instant fin = std::chrono::steady_clock::now() + delai;
    while (!octets.empty()) {
        const auto n = send(d, octets.data(), static_cast<Taille>(octets.size()), SANS_SIGNAL);
        if (n > 0) {
            octets.remove_prefix(static_cast<std::size_t>(n));
            continue;
        }
        if (const int erreur = derniere_erreur(); !a_reprendre(erreur)) return erreur;
        pollfd attendu{d, POLLOUT, 0};
        if (std::chrono::steady_clock::now() >= fin || attendre(&attendu, static_cast<int>(reste(fin).count())) <= 0)
            return EN_COURS;
    }
    return 0;
}

/// Connects, and sends what there is to send.
static std::error_code joindre(const Adresse& adresse, std::uint16_t port, std::chrono::milliseconds delai,
                               std::string_view octets, bool& relie) {
    sockaddr_in6 v6{};
    v6.sin6_family = AF_INET6;
    v6.sin6_port = htons(port);
    std::copy(adresse.begin(), adresse.end(), reinterpret_cast<unsigned char*>(&v6.sin6_addr));
    sockaddr_in v4{};
    v4.sin_family = AF_INET;
    v4.sin_port = htons(port);
    std::copy(adresse.begin() + 12, adresse.end(), reinterpret_cast<unsigned char*>(&v4.sin_addr));
    const bool en_v4 = est_ipv4(adresse);

    int code = 0;
    const Descripteur d = socket(en_v4 ? AF_INET : AF_INET6, SOCK_STREAM | SEULE, 0);
    if (d == AUCUN || !sans_attendre(d) ||
        connect(d, en_v4 ? reinterpret_cast<const sockaddr*>(&v4) : reinterpret_cast<const sockaddr*>(&v6),
                en_v4 ? sizeof v4 : sizeof v6) != 0)
        code = derniere_erreur();
    if (d != AUCUN && code == EN_COURS) {
        pollfd attendu{d, POLLOUT, 0};
        socklen_t taille = sizeof code;
        if (attendre(&attendu, static_cast<int>(delai.count())) > 0)
            getsockopt(d, SOL_SOCKET, SO_ERROR, reinterpret_cast<char*>(&code), &taille);
    }
    relie = d != AUCUN && code == 0;
    if (relie) code = ecrire(d, octets, delai);
    if (d != AUCUN) fermer(d);
    return code == EN_COURS ? std::make_error_code(std::errc::timed_out) : std::error_code(code, std::system_category());
}

std::error_code envoyer(const std::vector<Adresse>& adresses, std::uint16_t port, std::string_view octets,
                        std::chrono::milliseconds delai) {
    const Instant fin = std::chrono::steady_clock::now() + delai;
    std::error_code erreur = std::make_error_code(std::errc::host_unreachable);
    bool relie = false;  // what may have come through is not sent again
    for (auto adresse = adresses.begin(); adresse != adresses.end() && !relie; ++adresse)
        erreur = joindre(*adresse, port, reste(fin), octets, relie);
    return erreur;
}

std::error_code joindre(const std::vector<Adresse>& adresses, std::uint16_t port, std::chrono::milliseconds delai) {
    return envoyer(adresses, port, {}, delai);
}

bool est_reliee(std::uintptr_t prise) {
#ifdef POLLRDHUP
    constexpr short PARTIE = POLLRDHUP;
#else
    constexpr short PARTIE = POLLHUP;
#endif
    pollfd p{static_cast<Descripteur>(prise), PARTIE, 0};
#ifdef _WIN32
    p.events = POLLRDNORM;  // it reports the rest unasked, and refuses to be asked for it
#endif
    return attendre(&p, 0) >= 0 && !(p.revents & (PARTIE | POLLHUP | POLLERR | POLLNVAL));
}

std::string nom_machine() {
    ouvrir_reseau();
    char nom[256] = "";
    return gethostname(nom, sizeof nom - 1) == 0 && *nom ? nom : "poste";
}

static sockaddr_in destination(const std::string& adresse, std::uint16_t port) {
    sockaddr_in d{};
    d.sin_family = AF_INET;
    d.sin_port = htons(port);
    inet_pton(AF_INET, adresse.c_str(), &d.sin_addr);
    return d;
}

class Prise {
public:
    Prise() : d((ouvrir_reseau(), socket(AF_INET, SOCK_DGRAM | SEULE, 0))) {
        if (d == AUCUN) echouer();
    }
    ~Prise() { fermer(d); }
    Prise(const Prise&) = delete;
    Prise& operator=(const Prise&) = delete;

    [[noreturn]] static void echouer() { throw std::system_error(derniere_erreur(), std::system_category()); }
    void permettre(int option) const {
        const int oui = 1;
        setsockopt(d, SOL_SOCKET, option, reinterpret_cast<const char*>(&oui), sizeof oui);
    }

    const Descripteur d;
};

std::string adresse_locale() {
    char texte[INET_ADDRSTRLEN] = "";
    try {
        // Connecting a UDP socket sends nothing: the system only picks the route, and with it our own address.
        const Prise prise;
        const auto loin = destination("10.255.255.255", 1);
        sockaddr_in ici{};
        socklen_t taille = sizeof ici;
        if (connect(prise.d, reinterpret_cast<const sockaddr*>(&loin), sizeof loin) == 0 &&
            getsockname(prise.d, reinterpret_cast<sockaddr*>(&ici), &taille) == 0)
            return inet_ntop(AF_INET, &ici.sin_addr, texte, sizeof texte);
    } catch (const std::system_error&) {
    }
    for (const Adresse& adresse : resoudre(nom_machine()))
        if (est_ipv4(adresse)) return inet_ntop(AF_INET, adresse.data() + 12, texte, sizeof texte);
    return {};
}

Udp::Udp() : prise_(std::make_unique<Prise>()) {
    prise_->permettre(SO_BROADCAST);
}

Udp::Udp(const std::string& adresse, std::uint16_t port) : Udp() {
    prise_->permettre(SO_REUSEADDR);
#ifdef SO_REUSEPORT
    prise_->permettre(SO_REUSEPORT);
#endif
    const auto ici = destination(adresse, port);
    if (bind(prise_->d, reinterpret_cast<const sockaddr*>(&ici), sizeof ici) != 0) Prise::echouer();
}

Udp::~Udp() = default;

bool Udp::envoyer(const std::string& adresse, std::uint16_t port, std::string_view octets) const {
    const auto la_bas = destination(adresse, port);
    return sendto(prise_->d, octets.data(), static_cast<Taille>(octets.size()), 0, reinterpret_cast<const sockaddr*>(&la_bas),
                  sizeof la_bas) == static_cast<std::ptrdiff_t>(octets.size());
}

std::optional<std::string> Udp::recevoir(std::chrono::milliseconds delai) const {
    pollfd attendu{prise_->d, POLLIN, 0};
    if (attendre(&attendu, static_cast<int>(delai.count())) <= 0) return {};
    std::string octets(2048, '\0');
    const auto n = recv(prise_->d, octets.data(), static_cast<Taille>(octets.size()), 0);
    if (n < 0) return {};
    octets.resize(static_cast<std::size_t>(n));
    return octets;
}

void Udp::interrompre() const {
    shutdown(prise_->d, ARRET);
}

}  // namespace reseau
