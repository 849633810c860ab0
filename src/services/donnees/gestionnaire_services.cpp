/*
 * Drives the service managers of Windows, Linux and macOS by running their command line tools and
 * reading the text they print. The three classes reach those tools through the functions in
 * Systeme, and Systeme::reel() ties these to the real machine. Queries run as the current user;
 * acts go through the elever of each class, which asks for administrator's rights in the system's
 * own way. States are brought to the words of Windows, such as RUNNING and STOPPED, which callers
 * compare as text.
 */
#include "services/donnees/gestionnaire_services.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "utils/langues.h"

#include <map>

#ifdef _WIN32
#include <windows.h>
// After windows.h, which it needs.
#include <shellapi.h>
#else
#include <unistd.h>
#endif

namespace fs = std::filesystem;
using Arguments = std::vector<std::string>;
using std::chrono::seconds;

namespace {

// Acts get longer than queries, since on Linux and macOS their time includes the user typing a
// password.
constexpr seconds DELAI{20}, DELAI_ACTE{120};

bool est_firebird(std::string_view texte) {
    return minuscules(texte).find("firebird") != std::string::npos;
}

// Tabs count as blanks, and the empty pieces between several blanks are removed, so columns can be
// taken by index.
std::vector<std::string> mots(std::string_view ligne) {
    std::vector<std::string> mots = decouper(remplacer(ligne, "\t", " "), " ");
    std::erase(mots, "");
    return mots;
}

// Trimming each line is what lets the callers test how it starts, as the tools indent part of
// their output.
std::vector<std::string> lignes(const std::string& sortie) {
    std::vector<std::string> lignes;
    for (const auto& ligne : decouper(sortie, "\n")) lignes.emplace_back(rogner(ligne));
    return lignes;
}

// Code 127 without output is taken as a program that couldn't be started; with output, something
// ran and has a message to show.
bool a_tourne(const processus::Resultat& r) {
    return !r.expire && !(r.code == 127 && r.sortie.empty());
}

// The exit code is left empty when nothing ran, which callers can tell from a failure with a code.
// On failure the output of the command is preferred as message, and the code is shown only if
// there was none.
IssueCommande juger(const processus::Resultat& r) {
    if (!a_tourne(r)) return {false, tr("La commande n'a pas pu être exécutée."), {}};
    if (r.code == 0) return {true, tr("Commande exécutée avec succès."), 0};
    const std::string dit(rogner(r.sortie));
    return {false, dit.empty() ? tr("Code de sortie {code}", {{"code", r.code}}) : dit, r.code};
}

// Windows ------------------------------------------------------------------------------------------------------

class Windows : public GestionnaireServices {
public:
    using GestionnaireServices::GestionnaireServices;

    // sc prints a block for each service, with its names before its state. The names are gathered
    // in s, and the STATE line closes the block: the service is kept if either name contains
    // "firebird", and only then is a second command run for its program.
    std::vector<ServiceSysteme> lister() override {
        std::vector<ServiceSysteme> trouves;
        ServiceSysteme s;
        for (const auto& ligne :
             lignes(systeme_.executer({"sc", "query", "type=", "service", "state=", "all"}, seconds(25)).sortie)) {
            if (auto nom = apres(ligne, "SERVICE_NAME"); !nom.empty()) s.nom = std::move(nom);
            if (auto libelle = apres(ligne, "DISPLAY_NAME"); !libelle.empty()) s.libelle = std::move(libelle);
            if (!ligne.starts_with("STATE")) continue;
            if (est_firebird(s.nom) || est_firebird(s.libelle)) {
                s.etat = lire_etat(ligne);
                s.executable = lire({"sc", "qc", s.nom}, "BINARY_PATH_NAME");
                if (s.etat.empty()) s.etat = "?";
                trouves.push_back(s);
            }
            // Cleared after each block, kept or not, so that a name can't pass over to the next
            // service.
            s = {};
        }
        return trouves;
    }
    // Empty when the output has no STATE line, as for a service that doesn't exist.
    std::string etat(const std::string& service) override {
        for (const auto& ligne : lignes(systeme_.executer({"sc", "query", service}, seconds(15)).sortie))
            if (ligne.starts_with("STATE")) return lire_etat(ligne);
        return {};
    }
    // sc returns once the request is made, not when the service has reached the state, so the
    // caller has to poll etat.
    IssueCommande agir(Acte acte, const std::string& service) override {
        return elever({"sc.exe", acte == Acte::DEMARRER ? "start" : "stop", service});
    }
    // delai applies only to the run without elevation; the elevated one is waited for until it
    // ends.
    IssueCommande lancer_script(const std::string& script, bool eleve, Systeme::Delai delai) override {
        const Arguments commande = {"cmd.exe", "/s", "/c", script};
        return eleve ? elever(commande) : juger(systeme_.executer(commande, delai));
    }
    const char* libelle() const override { return a_traduire("services Windows"); }
    const char* libelle_elevation() const override { return a_traduire("une confirmation Windows (UAC)"); }

private:
    static constexpr int ANNULEE = 1223;  // ERROR_CANCELLED

    /// What follows the colon of "TITRE : …".
    static std::string apres(const std::string& ligne, std::string_view titre) {
        if (!ligne.starts_with(titre)) return {};
        // Only the first colon separates, so "BINARY_PATH_NAME : C:\fb\firebird.exe" gives the
        // path with its drive intact.
        const std::size_t deux_points = ligne.find(':');
        return deux_points == ligne.npos ? std::string() : std::string(rogner(std::string_view(ligne).substr(deux_points + 1)));
    }
    /// "STATE : 4 RUNNING" gives "RUNNING".
    static std::string lire_etat(const std::string& ligne) {
        const auto m = mots(apres(ligne, "STATE"));
        return m.size() > 1 ? m[1] : std::string();
    }
    std::string lire(const Arguments& commande, std::string_view titre) {
        for (const auto& ligne : lignes(systeme_.executer(commande, seconds(15)).sortie))
            if (auto valeur = apres(ligne, titre); !valeur.empty()) return valeur;
        return {};
    }
    IssueCommande elever(const Arguments& commande) {
        // erreur concerns the launch and code the program launched. While erreur isn't 0 nothing
        // ran, so no exit code is passed on.
        const auto [erreur, code] = systeme_.elever(commande);
        if (erreur == ANNULEE) return {false, tr("Élévation refusée par l'utilisateur (invite UAC annulée)."), {}};
        if (erreur)
            return {false,
                    tr("Échec du lancement élevé de '{exe_path}' (code Windows {error_code}).",
                       {{"exe_path", commande[0]}, {"error_code", erreur}}),
                    {}};
        if (code == 0) return {true, tr("Commande exécutée avec succès."), 0};
        return {false, tr("La commande s'est terminée avec le code {value}.", {{"value", code}}), code};
    }
};

// Linux --------------------------------------------------------------------------------------------------------

class Systemd : public GestionnaireServices {
public:
    using GestionnaireServices::GestionnaireServices;

    // A station without systemctl has an empty list rather than an error.
    std::vector<ServiceSysteme> lister() override {
        std::vector<ServiceSysteme> trouves;
        if (!systeme_.possede("systemctl")) return trouves;
        for (const auto& unite : unites()) {
            const auto p = proprietes(unite);
            const auto valeur = [&](const char* nom) { return p.contains(nom) ? p.at(nom) : std::string(); };
            std::string lance = valeur("ExecStart");  // { path=/usr/sbin/firebird ; argv[]=… }
            // In the example above "path=" is at 2 and the next blank at 25, so 18 characters from
            // 7 are taken: /usr/sbin/firebird. A unit without ExecStart gets an empty program.
            const std::size_t debut = lance.find("path=");
            lance = debut == lance.npos ? "" : lance.substr(debut + 5, lance.find(' ', debut) - debut - 5);
            const std::string e = traduire(valeur("ActiveState"));
            trouves.push_back({unite, valeur("Description"), e.empty() ? "?" : e, lance});
        }
        return trouves;
    }
    std::string etat(const std::string& service) override {
        // Not const, because [] adds an empty text for a missing property, which traduire turns
        // into an unknown state.
        auto p = proprietes(service);
        return traduire(p["ActiveState"]);
    }
    IssueCommande agir(Acte acte, const std::string& service) override {
        return elever({"systemctl", acte == Acte::DEMARRER ? "start" : "stop", service}, DELAI_ACTE);
    }
    IssueCommande lancer_script(const std::string& script, bool eleve, Systeme::Delai delai) override {
        const Arguments commande = {"sh", script};
        return eleve ? elever(commande, delai) : juger(systeme_.executer(commande, delai));
    }
    const char* libelle() const override { return a_traduire("services systemd"); }
    const char* libelle_elevation() const override { return a_traduire("le mot de passe administrateur (pkexec)"); }

private:
    /// Those that run or have run, then those that were only installed.
    std::vector<std::string> unites() {
        std::vector<std::string> noms;
        // The two lists overlap, so a unit is added only the first time it is seen. The test on
        // ".service" drops lines that don't start with the name of a unit.
        for (const Arguments& commande :
             {Arguments{"systemctl", "list-units", "--all", "--type=service", "--plain", "--no-legend", "--no-pager",
                        "*firebird*"},
              Arguments{"systemctl", "list-unit-files", "--type=service", "--no-legend", "--no-pager", "*firebird*"}})
            for (const auto& ligne : lignes(systeme_.executer(commande, DELAI).sortie))
                if (const auto m = mots(ligne);
                    !m.empty() && m[0].ends_with(".service") && std::find(noms.begin(), noms.end(), m[0]) == noms.end())
                    noms.push_back(m[0]);
        return noms;
    }
    std::map<std::string, std::string> proprietes(const std::string& unite) {
        std::map<std::string, std::string> p;
        const Arguments commande = {"systemctl",   "show", unite,         "--no-pager", "-p",
                                    "ActiveState", "-p",   "Description", "-p",         "ExecStart"};
        // Cut at the first "=", because the value of ExecStart contains others.
        for (const auto& ligne : lignes(systeme_.executer(commande, DELAI).sortie))
            if (const std::size_t egal = ligne.find('='); egal != ligne.npos) p[ligne.substr(0, egal)] = ligne.substr(egal + 1);
        return p;
    }
    // "failed" counts as STOPPED, since the unit no longer runs, and "reloading" as RUNNING, since
    // it still does. A caller that waits for one of these two words would otherwise run into its
    // time limit.
    static std::string traduire(const std::string& etat) {
        if (etat == "active" || etat == "reloading") return "RUNNING";
        if (etat == "inactive" || etat == "failed") return "STOPPED";
        if (etat == "activating") return "START_PENDING";
        if (etat == "deactivating") return "STOP_PENDING";
        return {};
    }
    // As root the command runs directly. Otherwise pkexec is put in front of it, and without
    // pkexec the user is given the sudo command to type.
    IssueCommande elever(Arguments commande, Systeme::Delai delai) {
        if (systeme_.est_administrateur) return juger(systeme_.executer(commande, delai));
        if (!systeme_.possede("pkexec"))
            return {
                false, tr("pkexec est introuvable : lancez dans un terminal\n  sudo {v1}", {{"v1", joindre(commande, " ")}}), {}};
        commande.insert(commande.begin(), "pkexec");
        const processus::Resultat r = systeme_.executer(commande, delai);
        // pkexec itself leaves with 126 when its dialog is dismissed and 127 when authorisation
        // fails. This is tested before juger, so a refusal carries no exit code.
        if (!r.expire && (r.code == 126 || r.code == 127)) return {false, tr("Élévation refusée ou annulée (pkexec)."), {}};
        return juger(r);
    }
};

// macOS --------------------------------------------------------------------------------------------------------

class Launchd : public GestionnaireServices {
public:
    Launchd(Systeme systeme, std::vector<fs::path> dossiers)
        : GestionnaireServices(std::move(systeme)),
          dossiers_(std::move(dossiers)) {}

    // The path of the file serves as label, and the program stays empty because the file isn't
    // opened.
    std::vector<ServiceSysteme> lister() override {
        std::vector<ServiceSysteme> trouves;
        for (const auto& [nom, fichier] : taches()) {
            const std::string e = etat(nom);
            trouves.push_back({nom, fichier, e.empty() ? "?" : e, ""});
        }
        return trouves;
    }
    std::string etat(const std::string& service) override {
        const processus::Resultat r = systeme_.executer({"launchctl", "print", "system/" + service}, DELAI);
        if (!a_tourne(r)) return {};
        // launchctl fails for a job that isn't loaded, which ends as STOPPED. "state = running"
        // gives exactly three words; "state = not running" gives four, is skipped, and falls to
        // the STOPPED at the end.
        if (r.code == 0)
            for (const auto& ligne : lignes(r.sortie))
                if (const auto m = mots(remplacer(ligne, "=", " = ")); m.size() == 3 && m[0] == "state" && m[1] == "=")
                    return m[2] == "running" ? "RUNNING" : "STOPPED";
        return "STOPPED";
    }
    // Stopping unloads the job, so launchd can't start it again by itself. Starting therefore has
    // to load its file first. That step fails if the job is already loaded, hence ";" and not
    // "&&": kickstart alone decides the result. A name without a known file gets kickstart only.
    IssueCommande agir(Acte acte, const std::string& service) override {
        const std::string tache = processus::citer_sh("system/" + service);
        if (acte == Acte::ARRETER) return elever("launchctl bootout " + tache, DELAI_ACTE);
        const auto connues = taches();
        const auto fichier = connues.find(service);
        return elever(
            (fichier == connues.end() ? "" : "launchctl bootstrap system " + processus::citer_sh(fichier->second) + "; ") +
                "launchctl kickstart " + tache,
            DELAI_ACTE);
    }
    IssueCommande lancer_script(const std::string& script, bool eleve, Systeme::Delai delai) override {
        if (!eleve || systeme_.est_administrateur) return juger(systeme_.executer({"sh", script}, delai));
        return elever("sh " + processus::citer_sh(script), delai);
    }
    const char* libelle() const override { return a_traduire("services launchd"); }
    const char* libelle_elevation() const override { return a_traduire("le mot de passe administrateur"); }

private:
    /// The file of each, by name.
    std::map<std::string, std::string> taches() const {
        // The name is that of the file without ".plist", and the other methods use it as the job's
        // label after "system/". If two folders hold the same name, the later folder wins.
        std::map<std::string, std::string> connues;
        for (const auto& dossier : dossiers_) {
            std::error_code erreur;
            // A folder that is missing or can't be read ends its own loop through the error code,
            // and the next one is still searched.
            for (fs::directory_iterator i(dossier, erreur), fin; !erreur && i != fin; i.increment(erreur))
                if (const fs::path& p = i->path(); p.extension() == ".plist" && est_firebird(fichiers::en_texte(p.filename())))
                    connues[fichiers::en_texte(p.stem())] = fichiers::en_texte(p);
        }
        return connues;
    }
    /// The command is text for the shell inside a text of AppleScript.
    IssueCommande elever(const std::string& commande, Systeme::Delai delai) {
        // Backslashes have to be doubled before the quotes are escaped: in the other order, the
        // backslash added before each quote would be doubled too and the quote would end the
        // AppleScript text early.
        const std::string citee = remplacer(remplacer(commande, "\\", "\\\\"), "\"", "\\\"");
        const processus::Resultat r =
            systeme_.executer({"osascript", "-e", "do shell script \"" + citee + "\" with administrator privileges"}, delai);
        // -128 is the error number AppleScript gives when the user cancels.
        if (r.code != 0 && r.sortie.find("-128") != r.sortie.npos) return {false, tr("Élévation annulée par l'utilisateur."), {}};
        return juger(r);
    }

    std::vector<fs::path> dossiers_;
};

}  // namespace

// The three managers are compiled on every platform, as they depend on the machine only through
// the Systeme handed to them.
std::unique_ptr<GestionnaireServices> gestionnaire_windows(Systeme systeme) {
    return std::make_unique<Windows>(std::move(systeme));
}
std::unique_ptr<GestionnaireServices> gestionnaire_systemd(Systeme systeme) {
    return std::make_unique<Systemd>(std::move(systeme));
}
std::unique_ptr<GestionnaireServices> gestionnaire_launchd(Systeme systeme, std::vector<fs::path> dossiers) {
    return std::make_unique<Launchd>(std::move(systeme), std::move(dossiers));
}

#ifdef _WIN32
static Systeme::Elevation elever_ici(const Arguments& arguments) {
    const std::wstring programme = fichiers::en_chemin(arguments[0]).wstring();
    // ShellExecuteExW wants the program apart from its arguments, so the quoted line is cut after
    // the length of the first one. That holds as long as the program's name needs no quotes, as
    // with "sc.exe" and "cmd.exe".
    const std::wstring suite = fichiers::en_chemin(processus::ligne_windows(arguments).substr(arguments[0].size())).wstring();
    SHELLEXECUTEINFOW demande{};
    demande.cbSize = sizeof demande;
    // Asks for the handle of the process, needed to wait for it and read its code; it then has to
    // be closed here.
    demande.fMask = SEE_MASK_NOCLOSEPROCESS;
    demande.lpVerb = L"runas";
    demande.lpFile = programme.c_str();
    demande.lpParameters = suite.c_str();
    demande.nShow = SW_HIDE;
    if (!ShellExecuteExW(&demande) || !demande.hProcess) return {static_cast<int>(GetLastError()), 0};
    // Blocks the calling thread, without limit, until the elevated program ends.
    WaitForSingleObject(demande.hProcess, INFINITE);
    // Starts at 1 so that a code that can't be read counts as a failure.
    DWORD code = 1;
    GetExitCodeProcess(demande.hProcess, &code);
    CloseHandle(demande.hProcess);
    return {0, static_cast<int>(code)};
}
#endif

// Each platform sets only what its manager uses: elever is called by Windows alone, while Systemd
// and Launchd look at est_administrateur and build their own elevated commands through executer.
Systeme Systeme::reel() {
    Systeme s;
    s.executer = [](const Arguments& arguments, Delai delai) { return processus::executer(arguments, {.delai = delai}); };
    s.possede = [](const std::string& programme) { return !processus::trouver(programme).empty(); };
#ifdef _WIN32
    s.elever = elever_ici;
#else
    s.est_administrateur = ::geteuid() == 0;
#endif
    return s;
}
