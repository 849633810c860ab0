/*
 * Starts the server that phones speak to and shares its requests between connections to the base.
 * Those that write go through one router on db_; the others borrow a Lecteur, with its own
 * connection and router, from a pool guarded by verrou_. The constructor prepares certificate,
 * base and pool before the server, whose callbacks use them, and announces last. The functions at
 * the end keep one gateway for the whole program.
 */
#include "passerelle/passerelle.h"

#include "config/chemins.h"
#include "config/user_prefs.h"
#include "db/lecteurs.h"
#include "passerelle/certificat.h"
#include "passerelle/copie.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <thread>

namespace {

const Journal LOG("passerelle");

constexpr std::chrono::milliseconds PAUSE{6};  // between two requests that write

Passerelle::Options completer(Passerelle::Options options) {
    if (options.http_local && !reseau::est_ce_poste(options.hote))
        throw ErreurMetier(tr("Sans HTTPS, la passerelle n'écoute que sur cette machine (127.0.0.1)."));
    if (options.dossier.empty()) options.dossier = user_data_path("config/passerelle");
    return options;
}

std::unique_ptr<DatabaseWorker> ouvrir(Moteur moteur, const Row& params) {
    std::unique_ptr<DatabaseWorker> db;
    try {
        db = std::make_unique<DatabaseWorker>(moteur, params);
    } catch (const std::exception& e) {
        throw ErreurMetier(tr("Base de données inaccessible : {erreur}", {{"erreur", e.what()}}));
    }
    // Without this table no phone could be recognised, so the start stops here with advice to the
    // user. The check runs for db_ and for each reader.
    if (!db->table_exists("api_appareils"))
        throw ErreurMetier(
            tr("La base n'est pas à jour pour la passerelle mobile : ouvrez-la une fois avec cette version de Vernalis."));
    return db;
}

}  // namespace

Passerelle::Passerelle(Moteur moteur, const Row& params, Options options)
    : options_(completer(std::move(options))),
      db_(ouvrir(moteur, params)),
      routeur_(*db_) {
    Serveur::Options s{.hote = options_.hote, .port = options_.port, .origines = options_.origines};
    try {
        // Without TLS no certificate is made and empreinte_ stays empty. Errors of the file system
        // become an ErreurMetier, the kind that callers expect.
        if (!options_.http_local) {
            const auto fichiers = certificat::assurer(options_.dossier, {reseau::adresse_locale()});
            s.certificat = fichiers.certificat;
            s.cle = fichiers.cle;
            empreinte_ = certificat::empreinte(fichiers.certificat);
        }
    } catch (const std::filesystem::filesystem_error& e) {
        throw ErreurMetier(e.what());
    }
    // Old entries do no harm to the service: a failed purge is logged and the start goes on.
    try {
        appareils::purger(*db_);
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Passerelle : purge initiale impossible");
    }
    societe_ = appareils::nom_societe(*db_);
    // As many as Serveur::LECTEURS, because lire takes one without testing whether any is left:
    // the two numbers must stay equal.
    for (std::size_t i = 0; i < Serveur::LECTEURS; ++i)
        lecteurs_.push_back(std::make_unique<Lecteur>(Lecteur{.db = ouvrir(moteur, params)}));
    serveur_ = std::make_unique<Serveur>(
        s, Serveur::Metier{.refuser_appareil = [this](const Requete& tete) { return refuser_appareil(tete); },
                           .voie = Routeur::voie,
                           .traiter = [this](const Requete& requete) { return traiter(requete); },
                           .alleger = [this](Voie voie) { alleger(voie); }});
    // Comes after the server because the announcement carries its real port, which options_ does
    // not tell when it asks for 0.
    if (options_.annoncer && !reseau::est_ce_poste(options_.hote)) annoncer();
    LOG.info("Passerelle démarrée sur %s", {adresse()});
}

Passerelle::~Passerelle() {
    // The announcement is withdrawn first, so that no phone is sent to a closing server. The
    // server goes next, while the readers and the base that its callbacks use still exist.
    annonce_.reset();
    serveur_.reset();
    LOG.info("Passerelle arrêtée");
}

// The lock covers the borrowing and the return, not the work between them, so readings run side by
// side. The deduced return type needs this definition to stand above its callers.
template <typename Fonction>
auto Passerelle::lire(Fonction&& fonction) {
    std::unique_lock tenu(verrou_);
    auto lecteur = std::move(lecteurs_.back());
    lecteurs_.pop_back();
    tenu.unlock();
    auto lu = fonction(*lecteur);
    tenu.lock();
    lecteurs_.push_back(std::move(lecteur));
    return lu;
}

Reponse Passerelle::traiter(const Requete& requete) {
    // Waits for what remains of the pause: 4 ms if the last write ended 2 ms ago, nothing after 6.
    // ecrit_ and db_ have no lock, so writes must come one at a time.
    if (Routeur::voie(requete) == Voie::ECRIT) {
        // A desk that waits for the file tries every few milliseconds: phones that write without a pause would keep it out.
        if (db_->est_sqlite()) std::this_thread::sleep_until(ecrit_ + PAUSE);
        Reponse reponse = routeur_.traiter(requete);
        ecrit_ = std::chrono::steady_clock::now();
        return reponse;
    }
    return lire([&](Lecteur& l) { return l.routeur.traiter(requete); });
}

std::optional<Reponse> Passerelle::refuser_appareil(const Requete& tete) {
    return lire([&](Lecteur& l) { return l.routeur.refuser_appareil(tete); });
}

void Passerelle::alleger(Voie voie) {
    if (voie == Voie::ECRIT) return lecteurs::alleger(*db_);
    // Readers that are lent are not in the list and are left alone; the lock keeps the others from
    // being borrowed meanwhile.
    const std::lock_guard tenu(verrou_);
    for (const auto& lecteur : lecteurs_) lecteurs::alleger(*lecteur->db);
}

void Passerelle::annoncer() {
    // Announced without colons, "AB:CD" as "ABCD", while the QR code keeps them.
    std::string sans_points = empreinte_;
    std::erase(sans_points, ':');
    try {
        annonce_ = std::make_unique<Annonce>(societe_.empty() ? "Vernalis" : societe_, reseau::adresse_locale(), serveur_->port(),
                                             Annonce::Entrees{{"api", std::to_string(copie::VERSION_API)},
                                                              {"empreinte", sans_points},
                                                              {"tls", options_.http_local ? "0" : "1"}});
        annonce_->demarrer();
    } catch (const std::exception&) {
        annonce_.reset();
        LOG.exception(Journal::AVERTISSEMENT, "Passerelle : annonce mDNS impossible");
    }
}

std::string Passerelle::adresse() const {
    // An address that means "everywhere" cannot be called, so the local one is given. IPv6 needs
    // brackets before the port: "[fe80::1]:47443".
    const bool partout = options_.hote.empty() || options_.hote == "0.0.0.0" || options_.hote == "::";
    std::string hote = partout ? reseau::adresse_locale() : options_.hote;
    if (hote.find(':') != std::string::npos) hote = "[" + hote + "]";
    return (options_.http_local ? "http://" : "https://") + hote + ":" + std::to_string(serveur_->port());
}

std::string Passerelle::contenu_qr(const appareils::Appairage& appairage) const {
    return json::texte({{"vnl", copie::VERSION_API},
                        {"adresse", adresse()},
                        {"empreinte", empreinte_},
                        {"code", appairage.code},
                        {"mode", appairage.mode},
                        {"societe", societe_}});
}

namespace passerelle {

static std::unique_ptr<Passerelle> celle_ci;

Passerelle* instance() {
    return celle_ci.get();
}

void demarrer(DatabaseWorker& db) {
    // A second call changes nothing, even with another base: arreter must come first. If the
    // constructor throws, celle_ci stays null and a new try is possible.
    if (celle_ci) return;
    Passerelle::Options options;
    if (const auto port = load_passerelle_prefs().port) options.port = static_cast<std::uint16_t>(*port);
    celle_ci = std::make_unique<Passerelle>(db.moteur(), db.conn_params(), options);
}

void demarrer_si_prevu(DatabaseWorker& db) {
    try {
        if (load_passerelle_prefs().demarrage_auto) demarrer(db);
    } catch (const ErreurMetier& e) {
        LOG.avertir("Passerelle mobile non démarrée : %s", {e.what()});
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Passerelle mobile non démarrée");
    }
}

void arreter() {
    celle_ci.reset();
}

}  // namespace passerelle
