/*
 * Opens the base that a connection names, with one opener per engine, and turns what the engine
 * throws into a message that a user can act on. `ouvrir` fills in a missing server password, calls
 * the opener and stores the password once the base has answered. `ouvrir_societe` wraps it with
 * checks of the base itself: before the opening for an SQLite file, after it for a server, since
 * that check needs an open connection. A MotDePasseRequis carries the connection back, so that the
 * caller can add a password and start again.
 */
#include "services/donnees/acces_base.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "config/trousseau.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "services/donnees/diagnostic_firebird.h"
#include "services/donnees/journal_sqlite.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <algorithm>
#include <array>

namespace acces_base {
namespace {

constexpr std::chrono::milliseconds UN_MOMENT{100}, LONGTEMPS{5000};

/// What a MySQL server or its client answers.
namespace mysql {
constexpr long BASE_PRISE = 1007, BASE_INTERDITE = 1044, UTILISATEUR_REFUSE = 1045, BASE_INCONNUE = 1049, SANS_CERTIFICAT = 2026;
constexpr std::array<long, 3> MUET = {2002, 2003, 2005};  // no socket, no port, no such host
}  // namespace mysql

// The keyring comes first, then the station's configuration. Empty means that neither has one; a
// configuration that fails to load counts as having none, so that the opening goes on and can ask.
std::string mot_de_passe_connu(const Connexion& connexion) {
    if (std::string secret = trousseau::lire(connexion.cle()); !secret.empty()) return secret;
    // A user may have written it for the same connection into the station's configuration.
    return sans_echec("services.donnees", std::string(), [&] {
        const Connexion configuree = load_db_config();
        // Without this comparison of keys, the password configured for one server would be tried
        // on another.
        return configuree.cle() == connexion.cle() ? configuree.params.texte("password") : std::string();
    });
}

void retenir(const Connexion& connexion) {
    const std::string secret = connexion.params.texte("password");
    // An empty password isn't stored, and one that the keyring already holds isn't written again
    // at each opening.
    if (!secret.empty() && secret != trousseau::lire(connexion.cle())) trousseau::retenir(connexion.cle(), secret);
}

ChampsTr::value_type hote(const Connexion& c) {
    // An empty host is shown as localhost, so that messages don't quote an empty name.
    return {"hote", c.params.est_vide("host") ? Value("localhost") : c.params["host"]};
}

std::unique_ptr<DatabaseWorker> ouvrir_sqlite(const Connexion& connexion) {
    const std::string fichier = fichiers::en_texte(user_data_path(connexion.params.texte("database")));
    if (!std::filesystem::exists(fichiers::en_chemin(fichier)))  // opening would create it
        throw ErreurMetier(tr("Le fichier de base de données est introuvable :\n{base}", {{"base", fichier}}));
    try {
        return std::make_unique<DatabaseWorker>(connexion.moteur, connexion.params);
    } catch (const std::exception& e) {
        throw ErreurMetier(tr("Impossible d'ouvrir la base :\n\n{exc}", {{"exc", e.what()}}));
    }
}

/// Whether others on the network can read what a station and its server tell each other; nothing within one machine.
std::string dire_la_voie(const Connexion& connexion, const ErreurBase& refus) {
    if (connexion.params.est_vide("host") || reseau::est_ce_poste(connexion.params["host"].vue())) return {};
    // The refusal stands first in the codes, but this one may stand anywhere: with 1045 then 2026,
    // the caller sees a refused user and this line goes on to the warning.
    if (std::ranges::count(refus.codes, mysql::SANS_CERTIFICAT) == 0)
        return "\n\n" + tr("La connexion avec ce serveur est chiffrée.");
    return "\n\n" +
           tr("Attention : ce serveur ne chiffre pas la connexion. Sur le même réseau, d'autres peuvent lire les données "
              "de la société ; le mot de passe, lui, n'est pas transmis.");
}

/// Nobody has typed one yet.
[[noreturn]] void demander_mot_de_passe(const Connexion& connexion, const Value& utilisateur, const std::string& voie = {}) {
    // The exception takes the connection along: the caller only has to set "password" in it and
    // call `ouvrir` again.
    throw MotDePasseRequis(tr("Le serveur « {hote} » demande le mot de passe de l'utilisateur « {utilisateur} ».",
                              {hote(connexion), {"utilisateur", utilisateur}}) +
                               voie,
                           connexion);
}

std::unique_ptr<DatabaseWorker> ouvrir_firebird(const Connexion& connexion) {
    const Row& params = connexion.params;
    if (connexion.est_serveur()) {
        // Without a password a Firebird server isn't even tried. The name shown comes from
        // `identifiants`, not straight from the parameters as for MySQL.
        if (params.est_vide("password")) demander_mot_de_passe(connexion, firebird_client::identifiants(params)["user"]);
        // The engine has one message for a wrong name, a wrong port and a stopped machine.
        if (const std::string motif = diagnostic_firebird::verifier_port(params); !motif.empty()) throw ErreurMetier(motif);
    }
    try {
        return std::make_unique<DatabaseWorker>(connexion.moteur, params);
    } catch (const std::exception& e) {
        const std::string message = diagnostic_firebird::expliquer(e, params);
        // Only a server leads to a request for a password. A file opened on this station gets the
        // plain error, even when the engine speaks of credentials.
        if (connexion.est_serveur() && diagnostic_firebird::nature(e) == diagnostic_firebird::Echec::IDENTIFIANTS)
            throw MotDePasseRequis(message, connexion);
        throw ErreurMetier(message);
    }
}

std::unique_ptr<DatabaseWorker> ouvrir_mysql(const Connexion& connexion) {
    try {
        return std::make_unique<DatabaseWorker>(connexion.moteur, connexion.params);
    } catch (const ErreurBase& e) {
        if (!e.codes.empty() && e.codes.front() == mysql::UTILISATEUR_REFUSE) {
            const std::string voie = dire_la_voie(connexion, e);
            // MySQL is tried even with an empty password, as an account may have none. After a
            // refusal, an empty one is asked for, while one that was given is said to be wrong.
            if (connexion.params.est_vide("password")) demander_mot_de_passe(connexion, connexion.params["user"], voie);
            throw MotDePasseRequis(expliquer_mysql(connexion, e) + voie, connexion);
        }
        throw ErreurMetier(tr("Connexion MySQL impossible :\n\n{exc}", {{"exc", expliquer_mysql(connexion, e)}}));
    }
}

}  // namespace

std::string expliquer_mysql(const Connexion& connexion, const std::exception& erreur) {
    const auto* refus = dynamic_cast<const ErreurBase*>(&erreur);
    // Zero stands for an error of another class or without codes. It matches no case below, so the
    // engine's own text is returned.
    const long code = refus && !refus->codes.empty() ? refus->codes.front() : 0;
    const ChampsTr champs = {hote(connexion), {"base", connexion.params["database"]}, {"utilisateur", connexion.params["user"]}};
    if (code == mysql::UTILISATEUR_REFUSE)
        return tr("Le serveur « {hote} » refuse l'utilisateur « {utilisateur} » : nom d'utilisateur ou mot de passe incorrect.",
                  champs);
    if (code == mysql::BASE_INTERDITE || code == mysql::BASE_INCONNUE)
        return tr("Le serveur « {hote} » n'a pas de base « {base} » que l'utilisateur « {utilisateur} » puisse ouvrir.", champs);
    if (code == mysql::BASE_PRISE)
        return tr("Le serveur « {hote} » a déjà une base « {base} », qui n'est pas vide : donnez un autre nom.", champs);
    // Every code that is neither named above nor a sign of silence leaves here with the raw text.
    // 2003, for instance, goes on to the advice about name, port and firewall, with the raw text
    // after it.
    if (std::ranges::count(mysql::MUET, code) == 0) return erreur.what();
    return tr("Le serveur « {hote} » ne répond pas. Vérifiez son nom et son port, qu'il est allumé et que son pare-feu laisse "
              "passer ce port.",
              champs) +
           "\n\n" + erreur.what();
}

std::unique_ptr<DatabaseWorker> ouvrir(Connexion connexion) {
    // The test is on the presence of the key, not on its content: an empty password that the
    // caller has set stays as it is and the keyring isn't asked. The connection is a copy, so the
    // caller's own doesn't receive the secret.
    if (connexion.est_serveur() && !connexion.params.contient("password"))
        connexion.params.mettre("password", mot_de_passe_connu(connexion));
    auto db = connexion.moteur == Moteur::SQLITE     ? ouvrir_sqlite(connexion)
              : connexion.moteur == Moteur::FIREBIRD ? ouvrir_firebird(connexion)
                                                     : ouvrir_mysql(connexion);
    // Reached only when the base has opened. A refused password has thrown before, and so can't
    // replace a good one in the keyring.
    if (connexion.est_serveur()) retenir(connexion);
    return db;
}

std::unique_ptr<DatabaseWorker> ouvrir_societe(const Connexion& connexion, bool choisie) {
    // Stays empty for the server engines, which turns off the SQLite steps below. A missing SQLite
    // file skips the check too, and `ouvrir_sqlite` then says that it can't be found.
    const auto fichier = connexion.moteur == Moteur::SQLITE ? user_data_path(connexion.params.texte("database")) : "";
    // Before it is opened: opening sets an SQLite file up as one of ours.
    if (!fichier.empty() && std::filesystem::exists(fichier)) {
        journal_sqlite::ecarter_celui_d_un_autre(fichier);
        // The short check needs both conditions: a known file opened without being chosen gets 100
        // ms, the same file picked by the user gets 5000 ms, and so does an unknown one.
        const bool chaque_matin = !choisie && journal_sqlite::est_connue(fichier);
        if (const auto motif = verifier_base_sqlite(fichier, chaque_matin ? UN_MOMENT : LONGTEMPS)) throw ErreurMetier(*motif);
    }
    auto db = ouvrir(connexion);
    // Noted after the opening, so that a file that was refused or failed to open isn't taken for a
    // known one next time.
    if (!fichier.empty()) journal_sqlite::retenir(fichier);
    if (connexion.moteur != Moteur::SQLITE)
        if (const auto motif = verifier_base_serveur(*db)) throw ErreurMetier(*motif);
    return db;
}

}  // namespace acces_base
