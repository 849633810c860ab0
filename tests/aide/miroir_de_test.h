#pragma once
// A publisher of updates with a key of his own, and his mirror: a web server on the loopback. While it lives, the running
// product is one that knows both.

#include "config/produit.h"
#include "services/maj/maj_service.h"
#include "utils/crypto.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <map>
#include <mutex>
#include <nlohmann/json.hpp>
#include <thread>

class MiroirDeTest {
public:
    struct Fichier {
        std::string contenu;
        int statut = 200;
        std::size_t envoyes = std::string::npos;  // the connection is cut after so many bytes
        bool muet = false;                        // or stays open, and silent
    };

    MiroirDeTest() {
        sockaddr_in ici{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t taille = sizeof ici;
        if (bind(prise_, reinterpret_cast<sockaddr*>(&ici), taille) || listen(prise_, 8)) throw std::runtime_error("bind");
        getsockname(prise_, reinterpret_cast<sockaddr*>(&ici), &taille);
        adresse = "http://127.0.0.1:" + std::to_string(ntohs(ici.sin_port));
        produit_ = produit::VERNALIS;
        produit_.miroirs = {adresse};
        produit_.cle_maj = crypto::en_hexa(crypto::cle_publique(CLE));
        produit::choisir(produit_);
        fil_ = std::jthread([this](std::stop_token arret) {
            while (!arret.stop_requested()) {
                pollfd attendu{prise_, POLLIN, 0};
                if (poll(&attendu, 1, 10) > 0) servir(accept(prise_, nullptr, nullptr), arret);
            }
        });
    }
    ~MiroirDeTest() {
        fil_ = {};
        close(prise_);
        produit::choisir(produit::VERNALIS);
    }

    /// Publishes a version for this system, whose package has this content; `autres` replaces members of the manifest.
    void publier(const std::string& version, const std::string& paquet, const nlohmann::json& autres = {}) {
        nlohmann::json manifeste = {{"format", 1}, {"produit", "vernalis"}, {"version", version}};
        manifeste["paquets"][maj::systeme()] = {
            {"fichier", "paquet-" + version}, {"taille", paquet.size()}, {"sha256", crypto::en_hexa(crypto::sha256(paquet))}};
        if (autres.is_object()) manifeste.update(autres);
        poser(maj::NOM_MANIFESTE, {manifeste.dump()});
        poser(maj::NOM_SIGNATURE, {signer(manifeste.dump()) + "\n"});
        poser("paquet-" + version, {paquet});
    }
    static std::string signer(const std::string& manifeste) { return maj::signer_manifeste(CLE, manifeste); }

    void poser(const std::string& nom, const Fichier& fichier) {
        const std::lock_guard garde(verrou_);
        fichiers_[nom] = fichier;
    }
    /// The names that were asked for, in order.
    std::vector<std::string> demandes() const {
        const std::lock_guard garde(verrou_);
        return demandes_;
    }

    std::string adresse;

private:
    static inline const Octets CLE = Octets(32, 7);

    void servir(int client, const std::stop_token& arret) {
        std::string demande;
        char tampon[4096];
        while (demande.find("\r\n\r\n") == std::string::npos) {
            const auto n = read(client, tampon, sizeof tampon);
            if (n <= 0) break;
            demande.append(tampon, static_cast<std::size_t>(n));
        }
        const std::string nom = demande.substr(5, demande.find(' ', 5) - 5);  // GET /name
        Fichier fichier = {"absent", 404};
        {
            const std::lock_guard garde(verrou_);
            demandes_.push_back(nom);
            if (const auto connu = fichiers_.find(nom); connu != fichiers_.end()) fichier = connu->second;
        }
        std::string reponse = "HTTP/1.1 " + std::to_string(fichier.statut) +
                              " x\r\nConnection: close\r\nContent-Length: " + std::to_string(fichier.contenu.size()) +
                              "\r\n\r\n" + fichier.contenu.substr(0, fichier.envoyes);
        for (std::size_t n = 0; n < reponse.size();) {
            const auto envoyes = send(client, reponse.data() + n, reponse.size() - n, MSG_NOSIGNAL);
            if (envoyes <= 0) break;
            n += static_cast<std::size_t>(envoyes);
        }
        pollfd parti{client, POLLIN, 0};
        while (fichier.muet && !arret.stop_requested() && poll(&parti, 1, 10) == 0) {
        }
        close(client);
    }

    const int prise_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    Produit produit_;
    mutable std::mutex verrou_;
    std::map<std::string, Fichier> fichiers_;
    std::vector<std::string> demandes_;
    std::jthread fil_;
};
