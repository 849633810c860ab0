// The gateway alone: on the machine that holds the base, under a service manager, or on a rented server.
#include "passerelle/passerelle.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "config/version.h"
#include "db/configuration.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <atomic>
#include <csignal>
#include <iostream>
#include <thread>

namespace {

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

Arguments lire(const std::vector<std::string>& donnes) {
    Arguments a;
    for (std::size_t i = 0; i < donnes.size(); ++i) {
        const std::string& option = donnes[i];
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
    if (connexion.moteur != Moteur::SQLITE) return connexion;
    const std::string nom = connexion.params.texte("database");
    const auto base = user_data_path(nom.empty() ? "data/vernalis.db" : nom);
    if (!std::filesystem::exists(base)) throw ErreurMetier(tr("Base introuvable : {base}", {{"base", fichiers::en_texte(base)}}));
    connexion.params.mettre("database", fichiers::en_texte(base));
    return connexion;
}

}  // namespace

int main(int argc, char** argv) {
    chemins::initialiser();
    try {
        const Arguments arguments = lire(processus::arguments(argc, argv));
        const Connexion connexion = lire_connexion(arguments.config);
        journal::initialiser(APP_VERSION);
        for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { arret = true; });
        const Passerelle passerelle(connexion.moteur, connexion.params, arguments.options);
        std::cout << "Passerelle Vernalis : " << passerelle.adresse() << std::endl;
        if (!passerelle.empreinte().empty()) std::cout << "Empreinte du certificat : " << passerelle.empreinte() << std::endl;
        while (!arret) std::this_thread::sleep_for(std::chrono::milliseconds(200));
    } catch (const std::exception& e) {
        std::cerr << e.what() << std::endl;
        return 1;
    }
    journal::fermer();
    return 0;
}
