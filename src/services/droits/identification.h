#pragma once
// Who may enter a base: a login and a password against the table `utilisateurs`. Five wrong passwords in a row block an
// account until an administrator frees it; when none is left who could, his own right password does after a while. The
// rights session is opened by whoever asked.

#include "db/database_worker.h"

namespace identification {

/// Nobody comes in: the message is ready to show.
class Refus : public ErreurMetier {
public:
    enum Genre { IDENTIFIANTS, COMPTE_INACTIF, COMPTE_BLOQUE };
    Refus(Genre genre, const std::string& message, bool a_retaper = false);
    const bool a_retaper;  // the password may be wrong
};

constexpr int TENTATIVES_MAX = 5;
/// What the last administrator waits once he is blocked, and after each further wrong password.
constexpr std::chrono::minutes ATTENTE_DERNIER{5};

struct Entree {
    Row utilisateur;  // of `utilisateurs`
    /// His account is closed, and he came in because no other administrator could open it again.
    bool secours = false;
    /// Why the clock of this computer may be wrong, ready to show: sales would be filed under its day.
    std::string horloge = {};
};
/// Where a wrong password counts. A phone is closed by itself, and leaves the account to whoever works with it.
enum class Echecs { AU_COMPTE, AILLEURS };
/// Throws Refus. The password counts as typed, blanks included.
Entree identifier(DatabaseWorker& db, std::string_view login, std::string_view mot_de_passe, Echecs echecs = Echecs::AU_COMPTE);

/// The same test where somebody says who he is without entering, as a cashier on the till of a colleague: wrong passwords count,
/// and block, as at the login.
void confirmer(DatabaseWorker& db, std::string_view login, std::string_view mot_de_passe);

/// A new base has an administrator and no password, and nobody could enter: he chooses one then, and only then. Nothing
/// once any account has a password.
std::optional<Row> administrateur_sans_mot_de_passe(DatabaseWorker& db);
/// Throws Refus when another station was quicker.
void choisir_premier_mot_de_passe(DatabaseWorker& db, const Row& administrateur, std::string_view mot_de_passe);

/// The login of the only account, which nobody has to remember; empty where there are several.
std::string seul_login(DatabaseWorker& db);

/// The login that the owner of a base was given; empty once that account is closed. He is told it when he has forgotten it: the
/// window that chose his password said it once.
std::string premier_login(DatabaseWorker& db);

/// The user `admin` has the role ADMIN, and that role has all rights, whatever was done to them: a base never locks its
/// owner out.
void reparer_administrateur(DatabaseWorker& db);

}  // namespace identification
