#pragma once
// The gateway that phones speak to: its server, its certificate, its own connection to the base, and its announcement on the
// network. It runs inside Vernalis, one a program, or alone (`src/passerelle.cpp`).
//
//     passerelle::demarrer(db);                       // at the desk, on the base that is open there
//     passerelle::instance()->contenu_qr(appairage);  // what the phone scans

#include "passerelle/annonce.h"
#include "passerelle/appareils.h"
#include "passerelle/routeur.h"
#include "passerelle/serveur.h"

#include <filesystem>
#include <mutex>

class Passerelle {
public:
    static constexpr std::uint16_t PORT = 47443;

    struct Options {
        std::string hote = "0.0.0.0";
        std::uint16_t port = PORT;               // 0: any that is free
        std::filesystem::path dossier = {};      // of the certificate; the station's own when empty
        bool http_local = false;                 // without TLS, for this machine alone
        std::vector<std::string> origines = {};  // of web pages that may ask
        bool annoncer = true;
    };
    /// Runs when it returns. Throws an ErreurMetier that says why not.
    Passerelle(Moteur moteur, const Row& params, Options options);
    /// Ends the request at work, then closes the base.
    ~Passerelle();

    /// "https://192.168.1.20:47443", as a phone types it.
    std::string adresse() const;
    std::uint16_t port() const { return serveur_->port(); }
    /// Of the certificate; empty without TLS.
    const std::string& empreinte() const { return empreinte_; }
    std::string contenu_qr(const appareils::Appairage& appairage) const;

private:
    /// For one request at a time, with a connection of its own.
    struct Lecteur {
        std::unique_ptr<DatabaseWorker> db;
        Routeur routeur{*db};
    };
    Reponse traiter(const Requete& requete);
    std::optional<Reponse> refuser_appareil(const Requete& tete);
    void alleger(Voie voie);
    template <typename Fonction>
    auto lire(Fonction&& fonction);
    void annoncer();

    const Options options_;
    std::string empreinte_, societe_;
    const std::unique_ptr<DatabaseWorker> db_;
    Routeur routeur_;                              // of who writes
    std::chrono::steady_clock::time_point ecrit_;  // last
    std::mutex verrou_;
    std::vector<std::unique_ptr<Lecteur>> lecteurs_;  // those at rest
    std::unique_ptr<Serveur> serveur_;
    std::unique_ptr<Annonce> annonce_;
};

/// The one of this program.
namespace passerelle {

/// Null while it does not run.
Passerelle* instance();
/// On the base that the desk has open, with the port of the station's settings. Throws an ErreurMetier.
void demarrer(DatabaseWorker& db);
/// When the station asks for it. Never fails: nobody is kept from his work.
void demarrer_si_prevu(DatabaseWorker& db);
/// Before the desk leaves its base.
void arreter();

}  // namespace passerelle
