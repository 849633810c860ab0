#pragma once
// The application log: `logs/err.log` for warnings and errors, `logs/info.log` for the rest.
// A component logs under its own name:
//
//     static const Journal LOG("ui.accueil.main_frame");
//     LOG.avertir("Catalogue illisible : %s", chemin);
//
// Templates are filled only when the line is written: %s any value, %d a whole number, %.3f decimals, %% a percent.
// Logging never fails and never throws.

#include "base/value.h"

#include <atomic>
#include <filesystem>
#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

class Journal {
public:
    enum Niveau { DEBOGAGE = 10, INFO = 20, AVERTISSEMENT = 30, ERREUR = 40, CRITIQUE = 50 };

    constexpr explicit Journal(std::string_view nom) : nom_(nom) {}

    void debogue(std::string_view modele, std::initializer_list<Value> v = {}) const { noter(DEBOGAGE, modele, v); }
    void info(std::string_view modele, std::initializer_list<Value> v = {}) const { noter(INFO, modele, v); }
    void avertir(std::string_view modele, std::initializer_list<Value> v = {}) const { noter(AVERTISSEMENT, modele, v); }
    void erreur(std::string_view modele, std::initializer_list<Value> v = {}) const { noter(ERREUR, modele, v); }
    /// Inside a `catch`: the error being handled is attached to the line.
    void exception(Niveau niveau, std::string_view modele, std::initializer_list<Value> v = {}) const;

private:
    void noter(Niveau niveau, std::string_view modele, std::span<const Value> valeurs) const;

    std::string_view nom_;
};

namespace journal {

/// Opens the two files; a second call does nothing. In a folder that refuses them the program runs without a log.
void initialiser(std::string_view version = {});
/// Writes what is pending and closes; `initialiser` may be called again.
void fermer();
/// The path of `err.log` once the log is open, else empty.
std::filesystem::path chemin();
/// The threshold that VERNALIS_LOG asks for.
int niveau_demande();

/// Who is at work on the calling thread, for `action`: set once by the rights session.
void nommer_utilisateur(std::function<std::string()> login);

/// The error being handled, as "type : text", causes included. Empty outside a `catch`.
std::string decrire_exception();

}  // namespace journal

struct OptionsAction {
    std::string utilisateur = {};  // before a session exists: the typed login
    bool echec = false;            // refused or failed: goes to err.log
};

/// Notes an important act of the user, with his login.
void action(std::string_view modele, std::initializer_list<Value> valeurs = {}, const OptionsAction& options = {});

/// Inside a `catch` whose error has no consequence: leaves a trace at debug level under the caller's name.
void ignoree(std::string_view nom);

/// For functions that never fail: runs `fonction`, and on an error leaves a trace and gives `repli`.
template <typename Fonction, typename Repli>
auto sans_echec(std::string_view nom, Repli repli, Fonction&& fonction) -> decltype(fonction()) {
    try {
        return fonction();
    } catch (...) {
        ignoree(nom);
        return repli;
    }
}
template <typename Fonction>
void sans_echec(std::string_view nom, Fonction&& fonction) {
    try {
        fonction();
    } catch (...) {
        ignoree(nom);
    }
}
