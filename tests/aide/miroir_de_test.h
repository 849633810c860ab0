#pragma once
// A publisher of updates with a key of his own, and his mirror: a web server on the loopback. While it lives, the running
// product is one that knows both.

#include "aide/serveur_http_de_test.h"
#include "config/produit.h"
#include "services/maj/maj_service.h"
#include "utils/crypto.h"

#include <map>
#include <mutex>
#include <nlohmann/json.hpp>

class MiroirDeTest {
public:
    using Fichier = ServeurHttpDeTest::Reponse;

    MiroirDeTest() {
        produit_ = produit::VERNALIS;
        produit_.miroirs = {adresse};
        produit_.cles_maj = {"", crypto::en_hexa(crypto::cle_publique(CLE))};
        produit::choisir(produit_);
    }
    ~MiroirDeTest() { produit::choisir(produit::VERNALIS); }

    /// Publishes a version for this system, whose package has this content; `autres` replaces members of the manifest.
    void publier(const std::string& version, const std::string& paquet, const nlohmann::json& autres = {}) {
        nlohmann::json manifeste = {{"format", 1}, {"produit", "vernalis"}, {"version", version}};
        manifeste["paquets"][programme::SYSTEME] = {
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

private:
    static inline const Octets CLE = Octets(32, 7);

    Fichier servir(const std::string& nom) {
        const std::lock_guard garde(verrou_);
        demandes_.push_back(nom);
        const auto connu = fichiers_.find(nom);
        return connu == fichiers_.end() ? Fichier{"absent", 404} : connu->second;
    }

    Produit produit_;
    mutable std::mutex verrou_;
    std::map<std::string, Fichier> fichiers_;
    std::vector<std::string> demandes_;
    ServeurHttpDeTest serveur_{[this](const std::string& nom, const std::string&) { return servir(nom); }};

public:
    const std::string adresse = serveur_.adresse;
};
