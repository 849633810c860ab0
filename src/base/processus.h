#pragma once
// This program among others: what it was started with, and running others from an argument list, never through a shell.

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace processus {

/// A variable of our environment; empty when it is missing.
std::string variable(const char* nom);
/// Asks for the whole program and its libraries at once. A disk that turns would otherwise look for each piece when it is needed,
/// for seconds. Windows remembers by itself what a program needs.
void lire_d_avance();
/// What followed the name of this program. Windows gives `main` its arguments, and `getenv` its variables, with the letters of
/// one country alone: here they are whole.
std::vector<std::string> arguments(int argc, const char* const* argv);

struct Resultat {
    int code = 0;         // exit code; 127 when the program was not found or could not start
    std::string sortie;   // what it wrote, standard output and errors together
    bool expire = false;  // ended by us after the time-out

    bool reussi() const { return code == 0 && !expire; }
};

struct Options {
    std::chrono::milliseconds delai = std::chrono::seconds(60);
    std::string entree;                      // given on its standard input
    std::vector<std::string> environnement;  // "NAME=value", added to ours
};

/// Runs a program to its end. The first argument is its path or a name looked up on PATH.
Resultat executer(const std::vector<std::string>& arguments, const Options& options = {});

/// Starts a program that lives on without us. False when it could not start.
bool lancer(const std::vector<std::string>& arguments);

/// Whether this system lets a user ask for an administrator's rights for one program.
bool sait_elever();
/// Runs a program with them to its end, and gives its exit code; nothing when the user, or the administrator, said no.
std::optional<int> executer_eleve(const std::vector<std::string>& arguments);

/// Another program goes on in the place of this one, which has ended its work. Returns when it could not start.
void devenir(const std::vector<std::string>& arguments);

/// The number of this program, and whether the one that has a number still runs on this machine.
long numero();
bool vit(long numero);

/// The command line from which Windows reads exactly these arguments. What follows {"cmd.exe", "/s", "/c"} is a command of
/// cmd, which reads quotes in its own way.
std::string ligne_windows(const std::vector<std::string>& arguments);
/// An argument inside a script for `sh`.
std::string citer_sh(std::string_view argument);

/// The full path of a program on PATH, empty when there is none.
std::filesystem::path trouver(const std::string& nom);

}  // namespace processus
