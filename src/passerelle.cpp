// The gateway alone: on the machine that holds the base, under a service manager, or on a rented server.
#include "passerelle/passerelle.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "config/programme.h"
#include "db/configuration.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "services/postes/commandes.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <atomic>
#include <csignal>
#include <iostream>
#include <thread>

// Nothing here refers to this constant by name; `gnu::used` keeps the compiler from dropping it
// from the program.
[[gnu::used]] static constexpr programme::Marque MARQUE("passerelle", SCHEMA_VERSION);

namespace {

using namespace std::chrono_literals;

const Journal LOG("passerelle");
// Written by the signal handler and read by the waiting loops, which is why it is atomic.
std::atomic<bool> arret = false;

constexpr const char* AIDE = R"(Passerelle mobile Vernalis

  --config FICHIER   fichier db.config (défaut : config/db.config)
  --hote ADRESSE     adresse d'écoute (défaut : 0.0.0.0)
  --port N           (défaut : 47443)
  --dossier DOSSIER  dossier du certificat (défaut : config/passerelle)
  --http-local       sans TLS, sur 127.0.0.1 seulement
  --origine ADRESSE  origine admise par CORS (application web), répétable
  --sans-annonce     pas d'annonce mDNS
)";

struct Arguments {
    std::filesystem::path config = chemin_db_config();
    Passerelle::Options options;
};

// A repeated option replaces its earlier value, except `--origine`, which adds up. An unknown
// option throws the help text, which `main` prints before it returns 1.
Arguments lire(const std::vector<std::string>& donnes) {
    Arguments a;
    for (std::size_t i = 0; i < donnes.size(); ++i) {
        const std::string& option = donnes[i];
        // Moves `i` on to the value, so that the loop doesn't take it for an option next. Each
        // branch may call it once per value.
        const auto valeur = [&]() -> std::string {
            if (++i >= donnes.size()) throw ErreurMetier(option + " : valeur attendue.\n\n" + AIDE);
            return donnes[i];
        };
        if (option == "--config") {
            a.config = fichiers::en_chemin(valeur());
        } else if (option == "--hote") {
            a.options.hote = valeur();
        } else if (option == "--port") {
            const auto port = Value(valeur()).entier(-1);
            // Tested before the cast, which would turn 65536 into 0. Port 0 is accepted.
            if (port < 0 || port > 65535) throw ErreurMetier("--port : nombre de 0 à 65535 attendu.");
            a.options.port = static_cast<std::uint16_t>(port);
        } else if (option == "--dossier") {
            a.options.dossier = fichiers::en_chemin(valeur());
        } else if (option == "--http-local") {
            a.options.http_local = true;
        } else if (option == "--origine") {
            a.options.origines.push_back(valeur());
        } else if (option == "--sans-annonce") {
            a.options.annoncer = false;
        } else {
            throw ErreurMetier(AIDE);
        }
    }
    return a;
}

Connexion lire_connexion(const std::filesystem::path& config) {
    Connexion connexion = load_db_config(config);
    // Only SQLite names a file to resolve and check; other engines keep their parameters as
    // loaded.
    if (connexion.moteur != Moteur::SQLITE) return connexion;
    const std::string nom = connexion.params.texte("database");
    const auto base = user_data_path(nom.empty() ? "data/vernalis.db" : nom);
    // SQLite by default creates a file that is missing, so a wrong path would otherwise open an
    // empty base instead of failing.
    if (!std::filesystem::exists(base)) throw ErreurMetier(tr("Base introuvable : {base}", {{"base", fichiers::en_texte(base)}}));
    connexion.params.mettre("database", fichiers::en_texte(base));
    return connexion;
}

/// A base of its own, served to nobody: this version runs on this machine.
void essayer(Passerelle::Options options) {
    // Port 0 lets the system pick a free one, so the trial doesn't collide with a gateway that is
    // already running.
    options.hote = "127.0.0.1", options.port = 0, options.http_local = true, options.annoncer = false;
    const Connexion base{Moteur::SQLITE, {{"database", fichiers::en_texte(user_data_path("essai.vnl"))}}};
    creer_base(base);
    // Built and destroyed at once: the trial succeeds when nothing throws, and `main` turns an
    // exception into exit code 1.
    const Passerelle passerelle(base.moteur, base.params, options);
}

/// What the base says of its version; empty when it doesn't answer, or is as this program knows it.
std::string autre_version(const Connexion& c) {
    return sans_echec("passerelle", std::string(), [&] {
        // The time limit keeps a silent server from holding up the loop of `servir` for long. A
        // failure gives the same empty text as agreement, so an outage doesn't stop a gateway that
        // is serving.
        DatabaseWorker db(c.moteur, Row(c.params).mettre("connect_timeout", 5));
        const std::string version = version_base(db).value_or("");
        return version == SCHEMA_VERSION ? "" : version;
    });
}

bool attendre(std::chrono::milliseconds duree) {
    // Sleeps in slices of 200 ms, so a stop request is noticed soon even in a wait of 10 s. The
    // steady clock keeps a change of the system time from stretching the wait.
    for (const auto fin = std::chrono::steady_clock::now() + duree; !arret && std::chrono::steady_clock::now() < fin;)
        std::this_thread::sleep_for(200ms);
    return !arret;
}

/// Serves the base for as long as it has the schema of this program. Another one means that the stations have another version, or
/// will have at the next start of one: phones wait for the day when all agree. True when that version lies here already.
bool servir(const Connexion& connexion, const Passerelle::Options& options) {
    constexpr auto RELECTURE = 10s;
    // `dite` outlives the turns of the loop and holds the version last announced.
    for (std::string dite; !arret;) {
        if (const std::string version = autre_version(connexion); !version.empty()) {
            // The file on disk may have been replaced while this process still runs the old code.
            // Once its schema matches the base, `main` starts it again.
            if (const auto ici = programme::lire(chemins::executable()); ici && ici->schema == version) return true;
            // `exchange` stores the new version and returns the old one, so the message comes out
            // once per version and not every 10 s.
            if (std::exchange(dite, version) != version) {
                const std::string message =
                    schema_plus_recent(version)
                        ? tr("Une version plus récente du logiciel a mis la base à niveau (schéma {base}, "
                             "cette passerelle connaît {poste}) : mettez-la à jour, elle reprendra d'elle-même.",
                             {{"base", version}, {"poste", SCHEMA_VERSION}})
                        : tr("La base attend d'être mise à niveau : ouvrez-la une fois avec Vernalis.");
                LOG.avertir("%s", {message});
                std::cerr << message << std::endl;
            }
            attendre(RELECTURE);
            continue;
        }
        // Forgotten once the base agrees again, so that a later mismatch is announced even for the
        // same version.
        dite.clear();
        // Lives until the end of this turn: it is destroyed before the loop compares versions
        // again, so nothing is served while waiting or restarting.
        const Passerelle passerelle(connexion.moteur, connexion.params, options);
        std::cout << "Passerelle Vernalis : " << passerelle.adresse() << std::endl;
        if (!passerelle.empreinte().empty()) std::cout << "Empreinte du certificat : " << passerelle.empreinte() << std::endl;
        // Ends on a stop request or when the base reports another version; the outer loop then
        // tells which.
        while (attendre(RELECTURE) && autre_version(connexion).empty()) {
        }
    }
    return false;
}

}  // namespace

int main(int argc, char** argv) {
    chemins::initialiser();
    try {
        const auto donnes = processus::arguments(argc, argv);
        // Counts only as the sole argument, and has to be tested before `lire`, which would refuse
        // it as unknown.
        if (donnes == std::vector<std::string>{"--essai"}) return essayer({}), 0;
        const Arguments arguments = lire(donnes);
        const Connexion connexion = lire_connexion(arguments.config);
        journal::initialiser(APP_VERSION);
        // The handler does nothing but set the flag; `servir` then returns by itself and the
        // journal is closed in order.
        for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { arret = true; });
        if (servir(connexion, arguments.options)) {
            // The journal is closed before the restart, which is given the arguments of this run.
            journal::fermer();
            processus::devenir(commandes::commande_relance(donnes));
        }
    } catch (const std::exception& e) {
        std::cerr << e.what() << std::endl;
        return 1;
    }
    journal::fermer();
    return 0;
}
