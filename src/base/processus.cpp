/*
 * Starts other programs, with one body for Windows and one for POSIX systems, and offers what that
 * takes: quoting, a search along PATH, a look at whether a process lives. executer feeds a program
 * through one pipe, collects its output and errors together from another and kills it when its
 * time is up; lancer starts one and does not wait for its end; devenir puts one in the place of
 * this process. Windows hands a program a single command line, so the arguments go through
 * ligne_windows there. Elsewhere Commande lays out path, arguments and environment before the
 * fork.
 */
#include "base/processus.h"

#include "base/fichiers.h"
#include "base/textes.h"

#include <cstdlib>

#ifdef _WIN32
#include <windows.h>
// After windows.h, which it needs.
#include <shellapi.h>
#include <atomic>
#include <memory>
#include <thread>
#else
#include <fcntl.h>
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>
#include <cerrno>
#include <csignal>
extern char** environ;
#endif
#ifdef __linux__
#include <link.h>
#endif

namespace processus {

namespace fs = std::filesystem;

std::string variable(const char* nom) {
#ifdef _WIN32
    // The name is widened byte by byte, which is right for ASCII names only. An unset variable and
    // an empty one both give "".
    const wchar_t* valeur = _wgetenv(std::wstring(nom, nom + std::char_traits<char>::length(nom)).c_str());
    return valeur ? fichiers::en_texte(valeur) : std::string();
#else
    const char* valeur = std::getenv(nom);
    return valeur ? valeur : "";
#endif
}

std::vector<std::string> arguments(int argc, const char* const* argv) {
    std::vector<std::string> lus(argv + std::min(argc, 1), argv + argc);
#ifdef _WIN32
    int n = 0;
    const std::unique_ptr<wchar_t*, decltype(&LocalFree)> entiers(CommandLineToArgvW(GetCommandLineW(), &n), &LocalFree);
    // The wide command line keeps letters that argv may have lost to the code page. It is used
    // only when both count the same arguments; the program's own name is left out, hence the shift
    // by one.
    if (entiers && n == argc)
        for (int i = 1; i < n; ++i) lus[static_cast<std::size_t>(i) - 1] = fichiers::en_texte(entiers.get()[i]);
#endif
    return lus;
}

long numero() {
#ifdef _WIN32
    return static_cast<long>(GetCurrentProcessId());
#else
    return getpid();
#endif
}

bool vit(long numero) {
#ifdef _WIN32
    HANDLE programme = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, static_cast<DWORD>(numero));
    // A refusal still proves that the process exists.
    if (!programme) return GetLastError() == ERROR_ACCESS_DENIED;
    DWORD code = 0;
    // A process that has ended can still be opened while somebody holds a handle to it, so its
    // exit code is asked too.
    const bool vivant = GetExitCodeProcess(programme, &code) && code == STILL_ACTIVE;
    CloseHandle(programme);
    return vivant;
#else
    // Signal 0 is not delivered, it only checks the target. EPERM means that the process exists
    // but belongs to somebody else.
    return kill(static_cast<pid_t>(numero), 0) == 0 || errno == EPERM;
#endif
}

std::string ligne_windows(const std::vector<std::string>& arguments) {
    if (arguments.size() > 3 && arguments[0] == "cmd.exe" && arguments[1] == "/s" && arguments[2] == "/c") {
        // With /s it takes the outer quotes off, and leaves alone what stands between the others: "&" included.
        const std::vector<std::string> commande(arguments.begin() + 3, arguments.end());
        // "a.bat" and "x&y" give: cmd.exe /s /c ""a.bat" "x&y"".
        return "cmd.exe /s /c \"\"" + joindre(commande, "\" \"") + "\"\"";
    }
    std::string ligne;
    for (const auto& argument : arguments) {
        if (!ligne.empty()) ligne += ' ';
        // An empty argument needs its quotes, or it would vanish from the line.
        if (!argument.empty() && argument.find_first_of(" \t\n\v\"") == std::string::npos) {
            ligne += argument;
            continue;
        }
        ligne += '"';
        // Backslashes wait here until the next character tells what they mean. Before a quote, one
        // becomes three: two that read as one, and one that escapes the quote.
        std::size_t barres = 0;
        for (const char c : argument) {
            if (c == '\\') {
                ++barres;
                continue;
            }
            // Backslashes count only before a quote: there each is doubled.
            ligne.append(c == '"' ? barres * 2 + 1 : barres, '\\');
            barres = 0;
            ligne += c;
        }
        ligne.append(barres * 2, '\\');
        ligne += '"';
    }
    return ligne;
}

// Asks the kernel to bring the program and its loaded libraries into the page cache. It is only
// advice: a failure changes nothing but the speed.
void lire_d_avance() {
#ifdef __linux__
    std::vector<std::string> fichiers;
    dl_iterate_phdr(
        [](dl_phdr_info* charge, std::size_t, void* ou) {
            const std::string nom = charge->dlpi_name;
            // The loader gives the main program an empty name.
            static_cast<std::vector<std::string>*>(ou)->push_back(nom.empty() ? "/proc/self/exe" : nom);
            return 0;
        },
        &fichiers);
    for (const std::string& fichier : fichiers) {
        const int ouvert = ::open(fichier.c_str(), O_RDONLY | O_CLOEXEC);
        // Some loaded objects have no file, such as the vDSO of the kernel, and are passed over.
        if (ouvert < 0) continue;
        constexpr off_t MORCEAU = 128 << 10;  // more at once would be cut short
        for (off_t ici = 0, fin = lseek(ouvert, 0, SEEK_END); ici < fin; ici += MORCEAU)
            posix_fadvise(ouvert, ici, MORCEAU, POSIX_FADV_WILLNEED);
        ::close(ouvert);
    }
#endif
}

std::string citer_sh(std::string_view argument) {
    // Between single quotes the shell reads everything literally except the quote itself, so that
    // one closes the text, stands escaped and opens it again: it's becomes 'it'\''s'.
    return "'" + remplacer(argument, "'", "'\\''") + "'";
}

// Gives the first match in the order of PATH, or an empty path when there is none.
fs::path trouver(const std::string& nom) {
#ifdef _WIN32
    constexpr const char* SEPARATEUR = ";";
    const std::vector<std::string> suffixes = {"", ".exe"};
#else
    constexpr const char* SEPARATEUR = ":";
    const std::vector<std::string> suffixes = {""};
#endif
    const std::string chemins = variable("PATH");
    for (const auto& dossier : decouper(chemins.empty() ? "/usr/bin:/bin" : chemins, SEPARATEUR))
        for (const auto& suffixe : suffixes) {
            const fs::path chemin = fichiers::en_chemin(dossier) / fichiers::en_chemin(nom + suffixe);
            // With an error code, a folder that is missing or closed to us is skipped instead of
            // throwing.
            std::error_code erreur;
            if (!fs::is_regular_file(chemin, erreur)) continue;
#ifndef _WIN32
            // A file that may not be run must not hide a program of the same name further along.
            if (::access(chemin.c_str(), X_OK) != 0) continue;
#endif
            return chemin;
        }
    return {};
}

#ifdef _WIN32

namespace {

std::wstring large(const std::string& texte) {
    return fichiers::en_chemin(texte).wstring();
}

struct Tube {
    HANDLE lecture = nullptr, ecriture = nullptr;
    Tube() {
        SECURITY_ATTRIBUTES heritable{sizeof heritable, nullptr, TRUE};
        CreatePipe(&lecture, &ecriture, &heritable, 0);
    }
    ~Tube() { fermer(lecture), fermer(ecriture); }
    // The handle is cleared so that the destructor does not close it a second time.
    static void fermer(HANDLE& h) {
        if (h) CloseHandle(h);
        h = nullptr;
    }
};

// On failure the structure stays zeroed, and callers test hProcess. On success they own both
// handles in it.
PROCESS_INFORMATION demarrer(const std::vector<std::string>& arguments, STARTUPINFOW& info, bool heriter) {
    PROCESS_INFORMATION processus{};
    // CreateProcessW may write into the command line, so it gets a buffer of its own.
    std::wstring ligne = large(ligne_windows(arguments));
    CreateProcessW(nullptr, ligne.data(), nullptr, nullptr, heriter, CREATE_NO_WINDOW, nullptr, nullptr, &info, &processus);
    return processus;
}

}  // namespace

Resultat executer(const std::vector<std::string>& arguments, const Options& options) {
    Tube sortie, entree;
    // The pipes are created inheritable for the child's ends. Ours must not be: a program that
    // held the writing end of its own input would never see that input end.
    SetHandleInformation(sortie.lecture, HANDLE_FLAG_INHERIT, 0);
    SetHandleInformation(entree.ecriture, HANDLE_FLAG_INHERIT, 0);
    STARTUPINFOW info{};
    info.cb = sizeof info;
    info.dwFlags = STARTF_USESTDHANDLES;
    info.hStdInput = entree.lecture;
    info.hStdOutput = info.hStdError = sortie.ecriture;
    // The program inherits ours, which is then put back: a password may be among them.
    std::vector<std::string> avant;
    for (const auto& variable : options.environnement) {
        const std::string nom = variable.substr(0, variable.find('='));
        // A variable that was unset is noted as "NAME=", which _wputenv takes as a removal, so it
        // is unset again afterwards.
        avant.push_back(nom + "=" + processus::variable(nom.c_str()));
        _wputenv(large(variable).c_str());
    }
    // One that dies tells it by its code, to us alone: a box of the system would wait for somebody, and hold our pipe.
    const UINT erreurs = SetErrorMode(SEM_FAILCRITICALERRORS | SEM_NOGPFAULTERRORBOX);
    PROCESS_INFORMATION p = demarrer(arguments, info, true);
    SetErrorMode(erreurs);
    for (const auto& variable : avant) _wputenv(large(variable).c_str());
    if (!p.hProcess) return {127, {}, false};
    // The child has its own copies now. While ours stayed open, the reader would never come to the
    // end of the output.
    Tube::fermer(sortie.ecriture), Tube::fermer(entree.lecture);

    Resultat r;
    std::atomic<bool> lue = false;
    // Output is read while the input is being written. Otherwise a program that fills its output
    // pipe before it has read everything would wait for us, and we for it.
    std::thread lecteur([&] {
        char tampon[4096];
        for (DWORD n; ReadFile(sortie.lecture, tampon, sizeof tampon, &n, nullptr) && n;) r.sortie.append(tampon, n);
        lue = true;
    });
    DWORD ecrits;
    WriteFile(entree.ecriture, options.entree.data(), static_cast<DWORD>(options.entree.size()), &ecrits, nullptr);
    // Tells the program that its input is complete.
    Tube::fermer(entree.ecriture);
    if (WaitForSingleObject(p.hProcess, static_cast<DWORD>(options.delai.count())) == WAIT_TIMEOUT) {
        r.expire = true;
        TerminateProcess(p.hProcess, 1);
        // Repeated, since a cancellation that falls between two reads has no effect on the next
        // one.
        for (; !lue; Sleep(50)) CancelIoEx(sortie.lecture, nullptr);  // what it had started may still hold the other end
    }
    // The thread appends to r.sortie, so r may be returned only after this.
    lecteur.join();
    DWORD code = 0;
    GetExitCodeProcess(p.hProcess, &code);
    r.code = static_cast<int>(code);
    CloseHandle(p.hThread), CloseHandle(p.hProcess);
    return r;
}

bool lancer(const std::vector<std::string>& arguments) {
    STARTUPINFOW info{};
    info.cb = sizeof info;
    const PROCESS_INFORMATION p = demarrer(arguments, info, false);
    if (!p.hProcess) return false;
    // Closing the handles gives up our hold on the program and does not stop it.
    CloseHandle(p.hThread), CloseHandle(p.hProcess);
    return true;
}

void devenir(const std::vector<std::string>& arguments) {
    // Windows cannot replace a running process, so the new one is started beside it and this one
    // leaves, without destructors or exit handlers. It returns only when the start failed.
    if (lancer(arguments)) std::_Exit(0);
}

bool sait_elever() {
    return true;
}

std::optional<int> executer_eleve(const std::vector<std::string>& arguments) {
    // The shell wants the program apart from its parameters. An empty list throws here.
    const std::wstring programme = fichiers::en_chemin(arguments.at(0)).wstring(),
                       suite = fichiers::en_chemin(ligne_windows({arguments.begin() + 1, arguments.end()})).wstring();
    SHELLEXECUTEINFOW info{};
    info.cbSize = sizeof info;
    info.fMask = SEE_MASK_NOCLOSEPROCESS | SEE_MASK_NOASYNC;
    info.lpVerb = L"runas";
    info.lpFile = programme.c_str();
    info.lpParameters = suite.c_str();
    info.nShow = SW_SHOWNORMAL;
    // Also the way out when the user declines the prompt.
    if (!ShellExecuteExW(&info) || !info.hProcess) return {};
    WaitForSingleObject(info.hProcess, INFINITE);
    DWORD code = 1;
    GetExitCodeProcess(info.hProcess, &code);
    CloseHandle(info.hProcess);
    return static_cast<int>(code);
}

#else

namespace {

/// Everything `exec` needs, made before the fork: the child of a threaded program may not allocate.
struct Commande {
    Commande(const std::vector<std::string>& arguments, const std::vector<std::string>& environnement) {
        fs::path programme = arguments.empty() ? fs::path() : fs::path(arguments[0]);
        if (!programme.has_parent_path()) programme = trouver(programme.string());
        chemin = programme.string();
        for (const auto& a : arguments) argv.push_back(const_cast<char*>(a.c_str()));
        argv.push_back(nullptr);
        for (const auto& variable : environnement) envp.push_back(const_cast<char*>(variable.c_str()));
        for (char** e = environ; *e; ++e) {
            const std::string_view existante = *e;
            // The "=" belongs to the name compared, so that a new "PATH=" does not push out
            // "PATHEXT=".
            const auto nom = existante.substr(0, existante.find('=') + 1);
            bool remplacee = false;
            for (const auto& variable : environnement) remplacee |= variable.starts_with(nom);
            if (!remplacee) envp.push_back(*e);
        }
        envp.push_back(nullptr);
    }
    // _exit spares the child the exit handlers and the unwritten buffers that it copied from its
    // parent. 127 is what shells give for a command that was not found.
    [[noreturn]] void remplacer_processus() {
        ::execve(chemin.c_str(), argv.data(), envp.data());
        ::_exit(127);
    }
    std::string chemin;
    std::vector<char*> argv, envp;
};

struct Tube {
    int bouts[2] = {-1, -1};
    Tube() {
        // Closed on exec, so that the program keeps no stray end. The copies that dup2 makes do
        // not inherit this flag and stay open.
        if (::pipe2(bouts, O_CLOEXEC) != 0) bouts[0] = bouts[1] = -1;
    }
    ~Tube() { fermer(0), fermer(1); }
    void fermer(int i) {
        if (bouts[i] >= 0) ::close(bouts[i]);
        // -1 makes a second closing harmless, and poll passes over a negative descriptor.
        bouts[i] = -1;
    }
};

int code_de_sortie(int etat) {
    // As shells do: a program killed by SIGKILL, which is 9, gives 137.
    return WIFEXITED(etat) ? WEXITSTATUS(etat) : 128 + WTERMSIG(etat);
}

}  // namespace

Resultat executer(const std::vector<std::string>& arguments, const Options& options) {
    using Horloge = std::chrono::steady_clock;
    Commande commande(arguments, options.environnement);
    if (commande.chemin.empty()) return {127, {}, false};
    Tube entree, sortie;
    const pid_t pid = ::fork();
    if (pid < 0) return {127, {}, false};
    // The new session also makes the child the leader of a group that bears its pid, which lets
    // the timeout reach what it has started as well.
    if (pid == 0) {
        ::setsid();  // one that asks its questions at a terminal finds none, and gives up
        ::dup2(entree.bouts[0], 0), ::dup2(sortie.bouts[1], 1), ::dup2(sortie.bouts[1], 2);
        commande.remplacer_processus();
    }
    // If our copy of the writing end stayed open, the read below would never return 0.
    entree.fermer(0), sortie.fermer(1);
    ::fcntl(entree.bouts[1], F_SETFL, O_NONBLOCK);
    if (options.entree.empty()) entree.fermer(1);

    Resultat r;
    std::size_t ecrits = 0;
    const auto fin = Horloge::now() + options.delai;
    // A program that closes its input early must not end ours.
    struct sigaction ignorer{}, avant{};
    ignorer.sa_handler = SIG_IGN;
    ::sigaction(SIGPIPE, &ignorer, &avant);
    // One loop serves both pipes, so neither side can block the other. The input does not block: a
    // write takes what fits, and ecrits remembers where to go on.
    for (;;) {
        // Counted anew from a fixed end on each turn, so that signals and small outputs do not
        // lengthen the delay.
        const auto reste = std::chrono::duration_cast<std::chrono::milliseconds>(fin - Horloge::now()).count();
        pollfd attentes[2] = {{sortie.bouts[0], POLLIN, 0}, {entree.bouts[1], POLLOUT, 0}};
        const int prets = reste <= 0 ? 0 : ::poll(attentes, 2, static_cast<int>(reste));
        if (prets < 0 && errno == EINTR) continue;
        if (prets <= 0) {
            r.expire = true;
            ::kill(-pid, SIGKILL);
            break;
        }
        // Set for errors too: when the program has closed its input, the write fails with EPIPE
        // and the pipe is closed below, which is no failure of the run.
        if (attentes[1].revents) {
            const ssize_t n = ::write(entree.bouts[1], options.entree.data() + ecrits, options.entree.size() - ecrits);
            if (n > 0) ecrits += static_cast<std::size_t>(n);
            if ((n < 0 && errno != EAGAIN) || ecrits == options.entree.size()) entree.fermer(1);
        }
        if (attentes[0].revents) {
            char tampon[4096];
            const ssize_t n = ::read(sortie.bouts[0], tampon, sizeof tampon);
            // The end comes once nobody holds the writing end any more, children of the program
            // included.
            if (n == 0) break;
            if (n > 0) r.sortie.append(tampon, static_cast<std::size_t>(n));
        }
    }
    ::sigaction(SIGPIPE, &avant, nullptr);
    int etat = 0;
    // Needed after a kill as well, or the child would remain a zombie.
    while (::waitpid(pid, &etat, 0) < 0 && errno == EINTR) {
    }
    r.code = code_de_sortie(etat);
    return r;
}

bool lancer(const std::vector<std::string>& arguments) {
    Commande commande(arguments, {});
    if (commande.chemin.empty()) return false;
    // Forked twice: the program belongs to the system at once and leaves no zombie with us.
    const pid_t pid = ::fork();
    if (pid < 0) return false;
    if (pid == 0) {
        ::setsid();
        if (::fork() != 0) ::_exit(0);
        const int rien = ::open("/dev/null", O_RDWR);
        ::dup2(rien, 0), ::dup2(rien, 1), ::dup2(rien, 2);
        // Descriptors opened without the close-on-exec flag would otherwise stay with the program
        // for as long as it runs.
        for (int fd = 3; fd < 1024; ++fd) ::close(fd);
        commande.remplacer_processus();
    }
    int etat = 0;
    while (::waitpid(pid, &etat, 0) < 0 && errno == EINTR) {
    }
    // Says that the program was found and the first fork worked. A later failure of the exec is
    // not seen here.
    return true;
}

bool sait_elever() {
    return false;
}
std::optional<int> executer_eleve(const std::vector<std::string>&) {
    return {};
}

void devenir(const std::vector<std::string>& arguments) {
    const Commande commande(arguments, {});
    // On success this never returns: the program takes over the pid and the current environment.
    // Coming back means that it was not found or could not be run.
    if (!commande.chemin.empty()) ::execv(commande.chemin.c_str(), commande.argv.data());
}

#endif

}  // namespace processus
