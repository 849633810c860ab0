/*
 * Writes log lines to two rotating files and turns exceptions into text. A call is first checked
 * against the threshold by passe; then its template is filled, ecrire adds the header and chooses
 * the file by level, and Fichier appends the line under its own mutex. One shared state holds both
 * files; its mutex guards opening, closing, the path and the source of the login, while atomics
 * let threads test the threshold without a lock. Until journal::initialiser has opened both files,
 * lines are dropped.
 */
#include "utils/journal.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/version.h"
#include "utils/arrets_brutaux.h"

#include <cxxabi.h>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <memory>
#include <mutex>
#include <typeinfo>

namespace fs = std::filesystem;

namespace {

// In bytes. With its five backups, one log normally takes up to about 6 MiB.
constexpr std::size_t TAILLE_MAX = 1'048'576;
constexpr int NB_FICHIERS = 5;

/// One log file and its backups `name.1` … `name.5`.
class Fichier {
public:
    // Takes no lock: tourner calls it while ecrire holds mutex_, which is not recursive. The size
    // comes from the disk, so that a restart goes on counting where the last run stopped.
    bool ouvrir(const fs::path& chemin) {
        chemin_ = chemin;
        std::error_code erreur;
        const auto taille = fs::file_size(chemin, erreur);
        taille_ = erreur ? 0 : taille;
        flux_.open(chemin, std::ios::binary | std::ios::app);
        return flux_.is_open();
    }
    void ecrire(std::string_view ligne) {
        const std::lock_guard verrou(mutex_);
        if (!flux_.is_open()) return;
        // An empty file never turns, or a line longer than the limit would push out the backups
        // for nothing. With 1,048,500 bytes there, a line of 76 reaches the limit and turns the
        // file first.
        if (taille_ > 0 && taille_ + ligne.size() >= TAILLE_MAX) tourner();
        // Flushed line by line, so that what was logged before a crash is in the file.
        flux_.write(ligne.data(), static_cast<std::streamsize>(ligne.size())).flush();
        // A full disk must not silence the log for good.
        if (!flux_) flux_.clear();
        taille_ += ligne.size();
    }
    void fermer() {
        const std::lock_guard verrou(mutex_);
        flux_.close();
    }

private:
    fs::path rang(int n) const {
        fs::path chemin = chemin_;
        return n ? chemin += "." + std::to_string(n) : chemin;
    }
    // Runs with mutex_ held. The full file is first set aside under a passing name, and the
    // backups move only once that has worked: a refused rename leaves them as they were.
    void tourner() {
        flux_.close();
        std::error_code tenu, ignoree;
        fs::path pleine = chemin_;
        fs::rename(chemin_, pleine += ".plein", tenu);  // on Windows not while another program of the suite writes it
        if (!tenu) {
            fs::remove(rang(NB_FICHIERS), ignoree);
            // From the oldest down, so that no backup overwrites one not yet moved: 4 becomes 5,
            // then 3 becomes 4, down to 1. Ranks that don't exist yet only give an ignored error.
            for (int n = NB_FICHIERS; n > 1; --n) fs::rename(rang(n - 1), rang(n), ignoree);
            fs::rename(pleine, rang(1), ignoree);
        }
        ouvrir(chemin_);
        // The old file goes on growing. With its true size kept, each further line would close it
        // and try the rename again.
        if (tenu) taille_ = 0;  // tried again after as much
    }

    std::mutex mutex_;
    fs::path chemin_;
    std::ofstream flux_;
    std::size_t taille_ = 0;
};

// The mutex guards the plain fields, and each Fichier has its own lock for writing. A log line
// therefore never waits for this mutex, and may be written while it is held.
struct Etat {
    std::mutex mutex;
    bool initialise = false;
    std::atomic<bool> ouvert{false};
    std::atomic<int> seuil{Journal::INFO};
    Fichier erreurs, infos;
    fs::path chemin;
    std::function<std::string()> login;
    std::terminate_handler terminer_avant = nullptr;
};

/// Never destroyed: threads and destructors log until the very end.
Etat& etat() {
    static Etat& e = *new Etat;
    return e;
}

const char* nom_niveau(int niveau) {
    return niveau >= Journal::CRITIQUE        ? "CRITICAL"
           : niveau >= Journal::ERREUR        ? "ERROR"
           : niveau >= Journal::AVERTISSEMENT ? "WARNING"
           : niveau >= Journal::INFO          ? "INFO"
                                              : "DEBUG";
}

// Width and sign are read but have no effect; only the decimals of %f count. In "%.3f" the search
// stops at the f, the point is at 1, and the "3" between them gives three decimals; without a
// point there are six. An unknown letter or a lack of values leaves the percent and what follows
// as they stand, and values left over are dropped.
std::string remplir(std::string_view modele, std::span<const Value> valeurs) {
    std::string texte;
    std::size_t suivante = 0;
    for (std::size_t i = 0; i < modele.size(); ++i) {
        if (modele[i] != '%' || i + 1 == modele.size()) {
            texte += modele[i];
            continue;
        }
        if (modele[i + 1] == '%') {
            texte += modele[++i];
            continue;
        }
        const std::size_t genre = modele.find_first_not_of("0123456789.-", i + 1);
        if (genre == modele.npos || std::string_view("sdfr").find(modele[genre]) == std::string_view::npos ||
            suivante >= valeurs.size()) {
            texte += '%';
            continue;
        }
        const Value& valeur = valeurs[suivante++];
        const std::size_t point = modele.substr(i, genre - i).find('.');
        switch (modele[genre]) {
            case 'd': texte += std::to_string(valeur.entier()); break;
            case 'f':
                texte += nombre_en_texte(
                    valeur.reel(),
                    point == modele.npos
                        ? 6
                        : static_cast<int>(lire_entier(modele.substr(i + point + 1, genre - i - point - 1)).value_or(0)));
                break;
            case 'r': texte += "'" + valeur.texte() + "'"; break;
            default: texte += valeur.texte();
        }
        // The loop's own step then passes the letter.
        i = genre;
    }
    return texte;
}

/// A typed login or a message from outside may hold line ends: one record stays one line.
std::string sur_une_ligne(std::string_view texte) {
    return remplacer(remplacer(texte, "\r", "\\r"), "\n", "\\n");
}

void ecrire(int niveau, std::string_view nom, const std::string& message, const std::string& trace) {
    using namespace std::chrono;
    const auto instant = system_clock::now();
    char entete[64];
    std::snprintf(entete, sizeof entete, "%s,%03d %-7s ", horodatage(instant).c_str(),
                  static_cast<int>(duration_cast<milliseconds>(instant.time_since_epoch()).count() % 1000), nom_niveau(niveau));
    std::string ligne = entete;
    ligne.append(nom).append(" — ");
    ligne += sur_une_ligne(message);
    ligne += '\n';
    // The trace keeps its line ends and stands below its record.
    if (!trace.empty()) ligne.append(trace).append("\n");
    (niveau >= Journal::AVERTISSEMENT ? etat().erreurs : etat().infos).ecrire(ligne);
}

bool passe(int niveau) {
    // The acquire pairs with the store in initialiser: a thread that sees the log open also sees
    // the threshold set just before.
    return etat().ouvert.load(std::memory_order_acquire) && niveau >= etat().seuil.load(std::memory_order_relaxed);
}

std::string nom_type(const std::type_info& type) {
    int code = 0;
    // The demangled name is allocated with malloc, hence std::free. When demangling fails, the raw
    // name serves.
    const std::unique_ptr<char, decltype(&std::free)> nom(abi::__cxa_demangle(type.name(), nullptr, nullptr, &code), std::free);
    return code == 0 ? nom.get() : type.name();
}

// Calls itself for each nested cause, one line for each, until an exception holds none. A cause
// that is no std::exception ends the chain without a line; uncaught here, it would lose the text
// gathered so far.
void decrire(const std::exception& e, std::string& texte) {
    texte += nom_type(typeid(e)) + " : " + e.what();
    try {
        std::rethrow_if_nested(e);
    } catch (const std::exception& cause) {
        texte += "\n  causée par ";
        decrire(cause, texte);
    } catch (...) {
    }
}

// Termination can come without an exception, for instance when a joinable thread is destroyed;
// nothing is noted then. The handler that was there before still gets its turn, and abort follows
// because a terminate handler must not return.
[[noreturn]] void a_la_fin_brutale() {
    static const Journal LOG("vernalis.exception");
    if (std::current_exception()) LOG.exception(Journal::ERREUR, "Exception non interceptée");
    if (etat().terminer_avant) etat().terminer_avant();
    std::abort();
}

}  // namespace

void Journal::noter(Niveau niveau, std::string_view modele, std::span<const Value> valeurs) const {
    if (!passe(niveau)) return;
    try {
        ecrire(niveau, nom_, remplir(modele, valeurs), {});
    } catch (...) {  // nothing below the log could note it
    }
}

void Journal::exception(Niveau niveau, std::string_view modele, std::initializer_list<Value> v) const {
    if (!passe(niveau)) return;
    try {
        ecrire(niveau, nom_, remplir(modele, v), journal::decrire_exception());
    } catch (...) {
    }
}

namespace journal {

// Case and surrounding spaces don't matter: " warn " gives 30. NOTSET gives 0, which lets every
// level through; a missing or unknown word gives INFO.
int niveau_demande() {
    const char* valeur = std::getenv("VERNALIS_LOG");
    const std::string mot = majuscules(rogner(valeur ? valeur : ""));
    if (mot == "DEBUG") return Journal::DEBOGAGE;
    if (mot == "WARNING" || mot == "WARN") return Journal::AVERTISSEMENT;
    if (mot == "ERROR") return Journal::ERREUR;
    if (mot == "CRITICAL" || mot == "FATAL") return Journal::CRITIQUE;
    return mot == "NOTSET" ? 0 : Journal::INFO;
}

void initialiser(std::string_view version) {
    Etat& e = etat();
    const std::lock_guard verrou(e.mutex);
    if (e.initialise) return;
    // Set before the files are opened: after a failure, further calls do nothing until fermer has
    // run.
    e.initialise = true;
    e.seuil = niveau_demande();
    const fs::path dossier = user_data_path("logs");
    std::error_code erreur;
    fs::create_directories(dossier, erreur);
    if (!e.erreurs.ouvrir(dossier / "err.log") || !e.infos.ouvrir(dossier / "info.log")) return;
    e.chemin = dossier / "err.log";
    e.ouvert = true;
    // Saved once only. After fermer and a second start, the handler in place is a_la_fin_brutale
    // itself; stored as the previous one, it would call itself without end.
    if (!e.terminer_avant) e.terminer_avant = std::set_terminate(a_la_fin_brutale);
    arrets_brutaux::noter_dans(e.chemin);

#if defined(_WIN32)
    constexpr const char* PLATEFORME = "win32";
#elif defined(__APPLE__)
    constexpr const char* PLATEFORME = "darwin";
#else
    constexpr const char* PLATEFORME = "linux";
#endif
    static const Journal LOG("vernalis");
    LOG.info("Démarrage %s — C++ %s, %s", {version.empty() ? APP_VERSION : version, __VERSION__, PLATEFORME});
}

void fermer() {
    Etat& e = etat();
    const std::lock_guard verrou(e.mutex);
    // First of all, so that new lines are refused. A thread already past the test either writes
    // before the file closes or finds it closed and drops its line.
    e.ouvert = false;
    e.initialise = false;
    e.erreurs.fermer();
    e.infos.fermer();
    e.chemin.clear();
}

fs::path chemin() {
    const std::lock_guard verrou(etat().mutex);
    return etat().chemin;
}

void nommer_utilisateur(std::function<std::string()> login) {
    const std::lock_guard verrou(etat().mutex);
    etat().login = std::move(login);
}

std::string decrire_exception() {
    std::string texte;
    try {
        // Rethrowing is the way to reach the object behind an exception_ptr. Without a current
        // exception nothing is thrown and the text stays empty.
        if (auto e = std::current_exception()) std::rethrow_exception(e);
    } catch (const std::exception& e) {
        decrire(e, texte);
    } catch (...) {
        // Something thrown that is no std::exception has no message, so its type alone is given.
        const std::type_info* type = abi::__cxa_current_exception_type();
        texte = type ? nom_type(*type) : "?";
    }
    return texte;
}

}  // namespace journal

void action(std::string_view modele, std::initializer_list<Value> valeurs, const OptionsAction& options) {
    static constexpr std::string_view NOM = "vernalis.action";
    const auto niveau = options.echec ? Journal::AVERTISSEMENT : Journal::INFO;
    if (!passe(niveau)) return;
    try {
        std::string login = options.utilisateur;
        if (login.empty()) {
            std::function<std::string()> fournisseur;
            {
                const std::lock_guard verrou(etat().mutex);
                // Copied under the lock but called outside it: a source that called
                // nommer_utilisateur or action would otherwise wait for its own thread. If it
                // throws, the login shows as "-".
                fournisseur = etat().login;
            }
            if (fournisseur) login = sans_echec("utils.journal", std::string(), fournisseur);
        }
        ecrire(niveau, NOM, "[" + (login.empty() ? "-" : login) + "] " + remplir(modele, valeurs), {});
    } catch (...) {
    }
}

// At the default threshold, INFO, this writes nothing; VERNALIS_LOG=DEBUG shows it.
void ignoree(std::string_view nom) {
    Journal(nom).exception(Journal::DEBOGAGE, "Exception ignorée");
}
