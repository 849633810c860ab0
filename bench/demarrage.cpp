// The start of Vernalis as its user lives it, on a large company: the program itself on a real display, with real keys.

#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/session_retenue.h"
#include "db/configuration.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/droits/mots_de_passe.h"
#include "services/droits/rbac.h"
#include "services/recherche/recherche_service.h"

#include <unistd.h>
#include <cstdlib>
#include <fstream>
#include <thread>

using namespace std::chrono_literals;

namespace {

// Each argument stays a separate string behind the command's name, so a text with spaces needs no
// quoting.
std::vector<std::string> touches(const std::vector<std::string>& arguments) {
    std::vector<std::string> commande = {"xdotool"};
    commande.insert(commande.end(), arguments.begin(), arguments.end());
    return commande;
}

/// By the clock of the room: another program does the work.
template <typename Travail>
double attente(Travail&& travail) {
    // A steady clock does not jump when the system's time is set.
    const auto debut = std::chrono::steady_clock::now();
    travail();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - debut).count();
}

// Owns the data folder that the started program works in, and plays the user in front of it. The
// folder carries the process id, is emptied at the start and is removed with the object. The
// sessions of one Poste share its settings, and only the logs are cleared between them.
class Poste {
public:
    explicit Poste(const std::filesystem::path& base) {
        std::filesystem::remove_all(dossier_);
        // Comes before the configuration is written, and the program started later inherits it.
        // Both must use this folder, because attendre reads the program's log there.
        setenv("VERNALIS_DONNEES", dossier_.c_str(), 1);
        const Connexion connexion{Moteur::SQLITE, {{"database", fichiers::en_texte(base)}}};
        ecrire_db_config(connexion);
        // The login is remembered, so vivre has only the password to type.
        retenir_session(connexion.cle(), {.login = "admin"});
        DatabaseWorker db(connexion.moteur, connexion.params);
        // The password must be the text that vivre types. The account is also unblocked, or the
        // login would be refused.
        db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("mesure")}, {"est_bloque", 0}}, "login = 'admin'");
    }
    ~Poste() { std::filesystem::remove_all(dossier_); }

    /// One session, from the command to the closed window.
    void vivre(std::vector<double>& connexion, std::vector<double>& fenetre, bool mesurer_repos) {
        // attendre looks for a sentence anywhere in the log. A line left by the session before
        // would end the wait at once.
        std::filesystem::remove_all(dossier_ / "logs");
        // Two levels up from this executable: build/bench/x leads to build/vernalis.
        const std::string programme = (chemins::executable().parent_path().parent_path() / "vernalis").string();
        connexion.push_back(attente([&] {
            processus::lancer({programme});
            attendre("connexion utilisateur prête");
        }));
        // Also makes sure that a window has the keyboard before keys are sent, as they go to
        // whichever window is active.
        const std::string pid = programme_au_clavier();
        // Typed outside the timing, which starts with the Return key.
        processus::executer(touches({"type", "mesure"}));
        fenetre.push_back(attente([&] {
            processus::executer(touches({"key", "Return"}));
            attendre("fenêtre principale prête");
        }));
        if (mesurer_repos) mesurer(pid);
        // The main window has taken the place of the login window, so the keyboard is waited for
        // again before ctrl+q.
        programme_au_clavier();
        processus::executer(touches({"key", "ctrl+q"}));
        // Waits up to about 20 seconds for the process to go, so that the next session does not
        // start beside it.
        for (int i = 0; i < 4000 && std::filesystem::exists("/proc/" + pid); ++i) std::this_thread::sleep_for(5ms);
    }

private:
    void attendre(const std::string& etape) const {
        using std::chrono::steady_clock;
        // Reads the log again every millisecond, for 30 seconds at most. A log that does not exist
        // yet counts as empty. The pause and the reading are part of the measured time, so it is
        // right to a few milliseconds and not better.
        for (const auto debut = steady_clock::now(); steady_clock::now() - debut < 30s; std::this_thread::sleep_for(1ms))
            if (fichiers::lire(dossier_ / "logs/info.log").value_or("").find(etape) != std::string::npos) return;
        std::fprintf(stderr, "« %s » n'arrive pas\n", etape.c_str());
        std::exit(1);
    }

    /// The window manager gives the keyboard in its own time.
    static std::string programme_au_clavier() {
        // The answer is a number only when a window is active and its process is known. Otherwise
        // it asks again, up to 1000 times with 10 ms between tries.
        for (int essai = 0; essai < 1000; ++essai) {
            const auto reponse = processus::executer(touches({"getactivewindow", "getwindowpid"})).sortie;
            if (const auto pid = lire_entier(rogner(reponse))) return std::to_string(*pid);
            std::this_thread::sleep_for(10ms);
        }
        std::fprintf(stderr, "Le programme n'a pas le clavier\n");
        std::exit(1);
    }
    static void mesurer(const std::string& pid) {
        // The first page comes after its window, and readers of a file stay for some seconds.
        const auto debut = std::chrono::steady_clock::now();
        double avant = processeur(pid);
        // Calm means three seconds in a row with less than 0.015 s of processor each, or 1.5% of
        // one core. One busy second starts the count again, and after about 20 seconds the measure
        // goes on regardless.
        for (int calmes = 0; calmes < 3 && std::chrono::steady_clock::now() - debut < 20s;) {
            std::this_thread::sleep_for(1s);
            const double present = processeur(pid);
            calmes = present - avant < 0.015 ? calmes + 1 : 0;
            avant = present;
        }
        std::this_thread::sleep_for(10s);
        // avant is the last sample before the ten seconds, so 0.05 s used since then gives 0.5%.
        figure("processeur_au_repos", (processeur(pid) - avant) / 10 * 100, "%");
        std::string ligne;
        // The six characters of the label are skipped, and atof passes over the blanks after it.
        // The value is in kB: 204800 gives 200 Mo.
        for (std::ifstream etat("/proc/" + pid + "/status"); std::getline(etat, ligne);)
            if (ligne.starts_with("VmRSS:")) figure("memoire", std::atof(ligne.c_str() + 6) / 1024, "Mo");
    }
    /// Seconds that the program has used so far.
    static double processeur(const std::string& pid) {
        // Counted from zero, fields 13 and 14 are the user and system time in clock ticks. At 100
        // ticks a second, 150 and 50 make 2 seconds. Cutting at blanks works as long as the
        // program's name, the second field, has none. If the process has ended the text is empty
        // and at() throws.
        const auto champs = decouper(fichiers::lire("/proc/" + pid + "/stat").value_or(""), " ");
        return (std::stod(champs.at(13)) + std::stod(champs.at(14))) / static_cast<double>(sysconf(_SC_CLK_TCK));
    }

    const std::filesystem::path dossier_ =
        std::filesystem::temp_directory_path() / ("mesure_demarrage_" + std::to_string(getpid()));
};

/// The slowest of what people type into the general search.
double recherche_generale(const std::filesystem::path& base) {
    DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(base)}});
    appliquer_schema(db);
    rbac().login(db, *db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'"));
    // The latest document that is not deleted supplies texts that are sure to exist in the base.
    const Row facture =
        *db.fetch_one("SELECT numero, tiers_nom, date_document FROM entetes_documents WHERE deleted = 0 ORDER BY id DESC");
    double pire = 0;
    // Nine texts: a whole number, a name, the start of a number, a name with a year, two ordinary
    // words, a long run of one letter and two texts of two letters. Only the slowest counts.
    for (const auto& texte :
         {facture.texte("numero"), facture.texte("tiers_nom"), facture.texte("numero").substr(0, 8),
          facture.texte("tiers_nom") + " " + facture.texte("date_document").substr(0, 4), std::string("moussavou"),
          std::string("ciment"), std::string(40, 'x'), std::string("qz"), std::string("an")})
        pire = std::max(pire, duree([&] { garder(recherche_service::rechercher(db, texte)); }));
    return pire;
}

}  // namespace

int main() {
    Poste poste(grande_base::chemin());
    std::vector<double> connexion, fenetre;
    // Five whole sessions. The idle measure takes at least 13 seconds, so only the last one makes
    // it.
    for (int i = 0; i < 5; ++i) poste.vivre(connexion, fenetre, i == 4);
    // The median keeps one unusually slow start from changing the figure.
    figure("commande_connexion", mediane(connexion) * 1000, "ms");
    figure("connexion_fenetre", mediane(fenetre) * 1000, "ms");
    figure("recherche_generale", recherche_generale(grande_base::chemin()) * 1000, "ms");
}
