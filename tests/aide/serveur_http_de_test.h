/*
 * Listens on a loopback port that the system picks and, on a thread of its own, takes one
 * connection at a time: it reads the request, asks the test's function for the answer, sends it
 * and closes. Ranges are cut here from the whole content. What the function uses must outlive the
 * server, whose destructor joins the thread.
 */
#pragma once
// A web server on the loopback, which answers what a test says.

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <stdexcept>
#include <string>
#include <thread>

class ServeurHttpDeTest {
public:
    struct Reponse {
        std::string contenu;
        int statut = 200;
        std::size_t envoyes = std::string::npos;  // the connection is cut after so many bytes
        bool muet = false;                        // or stays open, and silent
    };
    /// Called on the server's thread, one request after the other. The path has no "/" before it.
    using Repondre = std::function<Reponse(const std::string& chemin, const std::string& corps)>;

    explicit ServeurHttpDeTest(Repondre repondre) : repondre_(std::move(repondre)) {
        sockaddr_in ici{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t taille = sizeof ici;
        if (bind(prise_, reinterpret_cast<sockaddr*>(&ici), taille) || listen(prise_, 8)) throw std::runtime_error("bind");
        getsockname(prise_, reinterpret_cast<sockaddr*>(&ici), &taille);
        adresse = "http://127.0.0.1:" + std::to_string(ntohs(ici.sin_port));
        // Started last, once `adresse` is complete; the short poll lets it notice a stop within
        // about 10 ms when idle.
        fil_ = std::jthread([this](std::stop_token arret) {
            while (!arret.stop_requested()) {
                pollfd attendu{prise_, POLLIN, 0};
                if (poll(&attendu, 1, 10) > 0) servir(accept(prise_, nullptr, nullptr), arret);
            }
        });
    }
    ~ServeurHttpDeTest() {
        // Asks the thread to stop and joins it; closing the socket first would leave the loop
        // polling a dead descriptor.
        fil_ = {};
        close(prise_);
    }

    std::string adresse;

private:
    void servir(int client, const std::stop_token& arret) {
        std::string demande;
        // Unknown until the headers have ended: with their end at 100 and a Content-Length of 20,
        // it becomes 100 + 4 + 20 = 124. Without that header the body is empty.
        std::size_t attendus = std::string::npos;
        char tampon[4096];
        while (demande.size() < attendus) {
            const auto n = read(client, tampon, sizeof tampon);
            if (n <= 0) break;
            demande.append(tampon, static_cast<std::size_t>(n));
            const auto fin = demande.find("\r\n\r\n"), longueur = demande.find("Content-Length: ");
            if (fin != std::string::npos)
                attendus = fin + 4 + (longueur < fin ? std::strtoul(demande.c_str() + longueur + 16, nullptr, 10) : 0);
        }
        const auto chemin = demande.find('/') + 1;
        Reponse reponse = repondre_(demande.substr(chemin, demande.find(' ', chemin) - chemin),
                                    attendus == std::string::npos ? "" : demande.substr(demande.find("\r\n\r\n") + 4));
        std::string portee;
        // Only the start is read: 10 bytes asked from 4 give the last 6, status 206 and "bytes
        // 4-9/10". From 10 on nothing is left, hence 416; `min` keeps `substr` from throwing.
        if (const auto plage = demande.find("Range: bytes="); plage != std::string::npos && reponse.statut == 200) {
            const std::size_t depuis = std::strtoul(demande.c_str() + plage + 13, nullptr, 10), taille = reponse.contenu.size();
            reponse.contenu = reponse.contenu.substr(std::min(depuis, taille));
            reponse.statut = reponse.contenu.empty() ? 416 : 206;
            portee = "Content-Range: bytes " + std::to_string(depuis) + "-" + std::to_string(taille - 1) + "/" +
                     std::to_string(taille) + "\r\n";
        }
        // The announced length ignores `envoyes`, so a client can tell that the content was cut.
        const std::string texte = "HTTP/1.1 " + std::to_string(reponse.statut) + " x\r\nConnection: close\r\n" + portee +
                                  "Content-Length: " + std::to_string(reponse.contenu.size()) + "\r\n\r\n" +
                                  reponse.contenu.substr(0, reponse.envoyes);
        // `send` may take only a part; MSG_NOSIGNAL makes a departed client an error, not a fatal
        // signal.
        for (std::size_t n = 0; n < texte.size();) {
            const auto envoyes = send(client, texte.data() + n, texte.size() - n, MSG_NOSIGNAL);
            if (envoyes <= 0) break;
            n += static_cast<std::size_t>(envoyes);
        }
        // Holds up the other clients too, until this one closes or sends more, or the server
        // stops.
        pollfd parti{client, POLLIN, 0};
        while (reponse.muet && !arret.stop_requested() && poll(&parti, 1, 10) == 0) {
        }
        close(client);
    }

    const Repondre repondre_;
    const int prise_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::jthread fil_;
};
