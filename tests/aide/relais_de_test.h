#pragma once
// Stands between a program and a server, and fails as networks do.

#include "base/row.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <atomic>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class RelaisDeTest {
public:
    /// Takes connections for a server of this machine.
    explicit RelaisDeTest(const Row& serveur)
        : serveur_(static_cast<int>(serveur.entier("port"))),
          ecoute_(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in ici = adresse(0);
        socklen_t taille = sizeof ici;
        if (bind(ecoute_, reinterpret_cast<sockaddr*>(&ici), taille) || listen(ecoute_, 8)) throw std::runtime_error("relais");
        getsockname(ecoute_, reinterpret_cast<sockaddr*>(&ici), &taille);
        params = Row(serveur).mettre("host", "127.0.0.1").mettre("port", int{ntohs(ici.sin_port)});
        fil_ = std::thread([this] { servir(); });
    }
    ~RelaisDeTest() {
        fini_ = true;
        fil_.join();
        for (const auto& [client, serveur] : liens_) close(client), close(serveur);
        for (const int lien : oublies_) close(lien);
        close(ecoute_);
    }

    Row params;  // of the server, by this way
    /// Questions that waited for an answer.
    std::atomic<int> trajets = 0;
    /// Each way takes so long, as on a slow network.
    std::atomic<int> delai_ms = 0;
    /// Nothing is closed, and nothing passes any more.
    std::atomic<bool> muet = false;
    /// The server gets so many more requests, and the answer to the last one is lost with the connection.
    void perdre_la_reponse(int requetes) { requetes_ = requetes; }
    /// The same, but the connection stays open and is silent from then on, as after a router that forgot it.
    void oublier_la_reponse(int requetes) {
        oubliee_ = true;
        requetes_ = requetes;
    }
    /// The same for the next request that holds this text.
    void perdre_la_reponse_a(const std::string& texte) {
        const std::lock_guard verrou(verrou_);
        attendu_ = texte;
    }
    /// Whether this text came by since, as anybody on the way could read it.
    void guetter(const std::string& texte) {
        const std::lock_guard verrou(verrou_);
        guette_ = texte;
        entendu = false;
    }
    std::atomic<bool> entendu = false;

private:
    static sockaddr_in adresse(int port) {
        sockaddr_in a{};
        a.sin_family = AF_INET;
        a.sin_port = htons(static_cast<std::uint16_t>(port));
        a.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        return a;
    }

    /// Hands on what came, and gives it; nothing at the end of the connection.
    std::string passer(int de, int vers) {
        std::string octets(65536, 0);
        const ssize_t n = recv(de, octets.data(), octets.size(), 0);
        octets.resize(static_cast<std::size_t>(std::max<ssize_t>(n, 0)));
        {
            const std::lock_guard verrou(verrou_);
            if (!guette_.empty() && octets.find(guette_) != octets.npos) entendu = true;
        }
        return send(vers, octets.data(), octets.size(), MSG_NOSIGNAL) == n ? octets : "";
    }
    bool est_fatale(const std::string& requete) {
        const std::lock_guard verrou(verrou_);
        const bool attendue = !attendu_.empty() && requete.find(attendu_) != requete.npos;
        if (attendue) attendu_.clear();
        return attendue || (requetes_ > 0 && --requetes_ == 0);
    }

    void servir() {
        while (!fini_) {
            if (muet) {
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                continue;
            }
            std::vector<pollfd> attendus = {{ecoute_, POLLIN, 0}};
            for (const auto& [client, serveur] : liens_)
                attendus.insert(attendus.end(), {{client, POLLIN, 0}, {serveur, POLLIN, 0}});
            if (poll(attendus.data(), attendus.size(), 20) <= 0) continue;
            for (std::size_t i = liens_.size(); i-- > 0;) {
                const auto [client, serveur] = liens_[i];
                bool vivant = true;
                if (attendus[1 + 2 * i].revents) {
                    if (std::exchange(repondu_, false)) ++trajets;
                    if (delai_ms) std::this_thread::sleep_for(std::chrono::milliseconds(delai_ms));
                    const std::string requete = passer(client, serveur);
                    vivant = !requete.empty();
                    if (vivant && est_fatale(requete)) {
                        pollfd reponse = {serveur, POLLIN, 0};
                        poll(&reponse, 1, 5000);
                        vivant = false;
                        if (oubliee_.exchange(false)) {
                            oublies_.insert(oublies_.end(), {client, serveur});
                            liens_.erase(liens_.begin() + static_cast<std::ptrdiff_t>(i));
                            continue;
                        }
                    }
                }
                if (vivant && attendus[2 + 2 * i].revents) {
                    repondu_ = true;
                    if (delai_ms) std::this_thread::sleep_for(std::chrono::milliseconds(delai_ms));
                    vivant = !passer(serveur, client).empty();
                }
                if (vivant) continue;
                close(client);
                close(serveur);
                liens_.erase(liens_.begin() + static_cast<std::ptrdiff_t>(i));
            }
            if (attendus[0].revents) {
                const int client = accept(ecoute_, nullptr, nullptr), serveur = socket(AF_INET, SOCK_STREAM, 0);
                const sockaddr_in la = adresse(serveur_);
                if (connect(serveur, reinterpret_cast<const sockaddr*>(&la), sizeof la)) throw std::runtime_error("relais");
                // As servers and their clients do: small parts of an answer don't wait for one another.
                const int oui = 1;
                for (const int lien : {client, serveur}) setsockopt(lien, IPPROTO_TCP, TCP_NODELAY, &oui, sizeof oui);
                liens_.emplace_back(client, serveur);
            }
        }
    }

    const int serveur_, ecoute_;
    std::mutex verrou_;
    std::string attendu_, guette_;
    bool repondu_ = true;
    std::atomic<int> requetes_{0};
    std::atomic<bool> fini_{false}, oubliee_{false};
    std::vector<int> oublies_;
    std::vector<std::pair<int, int>> liens_;
    std::thread fil_;
};
