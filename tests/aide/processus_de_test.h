#pragma once
// Another program beside the test, which speaks with it line by line.

#include "base/textes.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

class ProcessusDeTest {
public:
    explicit ProcessusDeTest(const std::vector<std::string>& arguments) {
        int vers_lui[2], vers_nous[2];
        if (pipe2(vers_lui, O_CLOEXEC) || pipe2(vers_nous, O_CLOEXEC)) throw std::runtime_error("pipe");
        posix_spawn_file_actions_t tubes;
        posix_spawn_file_actions_init(&tubes);
        posix_spawn_file_actions_adddup2(&tubes, vers_lui[0], 0);
        posix_spawn_file_actions_adddup2(&tubes, vers_nous[1], 1);
        std::vector<char*> argv;
        for (const auto& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
        argv.push_back(nullptr);
        if (posix_spawn(&pid_, argv[0], &tubes, nullptr, argv.data(), environ)) throw std::runtime_error(arguments[0]);
        posix_spawn_file_actions_destroy(&tubes);
        close(vers_lui[0]), close(vers_nous[1]);
        entree_ = vers_lui[1], sortie_ = vers_nous[0];
    }
    ~ProcessusDeTest() {
        tuer();
        close(entree_), close(sortie_);
    }
    ProcessusDeTest(const ProcessusDeTest&) = delete;
    ProcessusDeTest& operator=(const ProcessusDeTest&) = delete;

    /// Says a line.
    bool dire(const std::string& ligne) {
        const std::string texte = ligne + "\n";
        return write(entree_, texte.data(), texte.size()) >= 0;
    }
    /// Says a line and gives the one that answers.
    std::string demander(const std::string& ligne) { return dire(ligne) ? this->ligne() : "(parti)"; }
    /// The next line it prints; "(rien)" after two minutes, which a busy machine may need, "(parti)" when it has ended.
    std::string ligne() {
        while (recu_.find('\n') == std::string::npos) {
            pollfd attendu{sortie_, POLLIN, 0};
            if (poll(&attendu, 1, 120'000) <= 0) return "(rien)";
            char tampon[4096];
            const auto n = read(sortie_, tampon, sizeof tampon);
            if (n <= 0) return "(parti)";
            recu_.append(tampon, static_cast<std::size_t>(n));
        }
        const std::string premiere = recu_.substr(0, recu_.find('\n'));
        recu_.erase(0, premiere.size() + 1);
        return premiere;
    }
    /// As a power cut would.
    void tuer() {
        if (pid_ <= 0) return;
        kill(pid_, SIGKILL);
        waitpid(std::exchange(pid_, 0), nullptr, 0);
    }

private:
    pid_t pid_ = 0;
    int entree_ = -1, sortie_ = -1;
    std::string recu_;
};
