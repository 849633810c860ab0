/*
 * Turns a failed Firebird connection into advice, and tries connection values before they are
 * used. nature sorts an exception into an Echec, conseil picks the text for it, and expliquer
 * fills that text in and adds the engine's message. tester goes from the cheap checks to the
 * costly one: the file on disk for the embedded engine or the port for a server, then a real
 * connection. Exceptions met on the way are turned into a failed Essai, so a form can show the
 * result as it is.
 */
#include "services/donnees/diagnostic_firebird.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

namespace fs = std::filesystem;

namespace diagnostic_firebird {
namespace {

constexpr long ERREUR_FICHIER = 335544344;  // any input or output error: its text says which

/// The engine's codes, from the general to the precise.
const std::map<long, Echec> CODES = {
    {335544472, Echec::IDENTIFIANTS}, {335544721, Echec::RESEAU},       {335544722, Echec::RESEAU},
    {335544421, Echec::RESEAU},       {335544323, Echec::PAS_UNE_BASE}, {335544379, Echec::VERSION_BASE},
    {335544791, Echec::BASE_OCCUPEE}, {335544345, Echec::BASE_OCCUPEE}, {335544510, Echec::BASE_OCCUPEE},
    {335544375, Echec::BASE_ARRETEE}, {335544528, Echec::BASE_ARRETEE}, {335544506, Echec::BASE_ARRETEE},
    {335544352, Echec::DROITS},       {335544831, Echec::EMPLACEMENT},
};

/// What the system itself says, in its own language.
std::string systeme(std::errc code) {
    return minuscules(std::make_error_condition(code).message());
}

// Searched in order by nature, and the first fragment found wins. Each one must be in lower case,
// since nature lowers the message before searching. The list is built at the first call, which is
// when the system's own messages are read.
const std::vector<std::pair<std::string, Echec>>& fragments() {
    static const std::vector<std::pair<std::string, Echec>> tous = {
        {"no such file", Echec::FICHIER_ABSENT},
        {"cannot find the file", Echec::FICHIER_ABSENT},
        {"cannot find the path", Echec::FICHIER_ABSENT},
        {"spécifié est introuvable", Echec::FICHIER_ABSENT},
        {systeme(std::errc::no_such_file_or_directory), Echec::FICHIER_ABSENT},
        {"permission denied", Echec::ACCES_FICHIER},
        {"access is denied", Echec::ACCES_FICHIER},
        {systeme(std::errc::permission_denied), Echec::ACCES_FICHIER},
        {"user name and password", Echec::IDENTIFIANTS},
        {"unable to complete network request", Echec::RESEAU},
        {"failed to establish a connection", Echec::RESEAU},
        {"connection rejected", Echec::RESEAU},
        {"is not a valid database", Echec::PAS_UNE_BASE},
        {"unsupported on-disk structure", Echec::VERSION_BASE},
        {"is in use", Echec::BASE_OCCUPEE},
        {"lock conflict", Echec::BASE_OCCUPEE},
        {"shutdown", Echec::BASE_ARRETEE},
        {"unavailable database", Echec::BASE_ARRETEE},
        {"no permission", Echec::DROITS},
        {"not allowed by server configuration", Echec::EMPLACEMENT},
    };
    return tous;
}

/// A name that the server declares, rather than a path on it.
bool est_alias(std::string_view base) {
    // "compta" counts as an alias, and so does "compta.fdb"; "C:\bases\compta.fdb" and
    // "/srv/compta.fdb" don't, nor does a blank name.
    return !rogner(base).empty() && base.find_first_of("/\\:") == base.npos;
}

// Returns the text untranslated, with its placeholders; the caller passes it to tr with the
// values. A text may use {fichier}, {hote} and {utilisateur}, which expliquer supplies. The one
// for a file missing on this machine must keep to {fichier}, the only value that tester_fichier
// gives.
const char* conseil(Echec echec, bool embarque, bool alias) {
    switch (echec) {
        case Echec::FICHIER_ABSENT:
            // Tested before the alias: a bare name given to the embedded engine is a file here,
            // and no server is there to declare it.
            if (embarque)
                return a_traduire(
                    "Le fichier « {fichier} » est introuvable sur ce poste.\n\nVérifiez le chemin, ou créez la base par Fichier "
                    "▸ "
                    "Nouveau.");
            if (alias)
                return a_traduire(
                    "Le serveur « {hote} » ne connaît pas de base « {fichier} ».\n\nCe nom n'est pas un alias déclaré dans le "
                    "databases.conf du serveur, ou l'alias désigne un fichier qui n'existe pas encore. Demandez l'alias exact à "
                    "l'administrateur du serveur.");
            return a_traduire(
                "Le serveur « {hote} » ne trouve pas le fichier « {fichier} ».\n\nLe chemin est celui du SERVEUR Firebird, pas "
                "de "
                "ce poste : vérifiez-le sur le serveur (ou utilisez un alias déclaré dans son databases.conf).");
        case Echec::ACCES_FICHIER:
            return embarque ? a_traduire(
                                  "Le fichier « {fichier} » ne peut pas être ouvert : votre compte n'a pas le droit de le lire "
                                  "et de le "
                                  "modifier.\n\nVérifiez les droits du fichier et de son dossier.")
                            : a_traduire(
                                  "Le serveur « {hote} » ne peut pas ouvrir le fichier « {fichier} ».\n\nVérifiez, sur le "
                                  "serveur, que "
                                  "le compte du service Firebird a le droit de lire et de modifier ce fichier et son dossier.");
        case Echec::IDENTIFIANTS:
            return a_traduire(
                "Le serveur « {hote} » refuse l'utilisateur « {utilisateur} » : nom d'utilisateur ou mot de passe "
                "incorrect.\n\nAttention aux majuscules du mot de passe.");
        case Echec::RESEAU:
            return a_traduire(
                "Le serveur Firebird « {hote} » ne répond pas.\n\nVérifiez le nom de l'hôte et le port, que le service Firebird "
                "est "
                "démarré sur le serveur et que son pare-feu laisse passer ce port.");
        case Echec::EMPLACEMENT:
            return a_traduire(
                "Le serveur « {hote} » refuse l'emplacement « {fichier} » : sa configuration (DatabaseAccess) n'autorise pas de "
                "base à cet endroit.\n\nUtilisez un alias déclaré dans le databases.conf du serveur, ou un chemin situé dans un "
                "dossier qu'il autorise.");
        case Echec::PAS_UNE_BASE: return a_traduire("Le fichier « {fichier} » n'est pas une base Firebird.");
        case Echec::VERSION_BASE:
            return a_traduire(
                "Le fichier « {fichier} » est une base Firebird d'une autre version que le moteur utilisé : il ne peut pas être "
                "ouvert tel quel.\n\nSauvegardez-la avec sa version d'origine (gbak) puis restaurez-la avec celle-ci.");
        case Echec::BASE_OCCUPEE:
            return a_traduire(
                "La base « {fichier} » est déjà ouverte en exclusivité par un autre programme.\n\nFermez cet autre programme (ou "
                "arrêtez le serveur Firebird qui tient le fichier), puis réessayez.");
        case Echec::BASE_ARRETEE:
            return a_traduire(
                "La base « {fichier} » est arrêtée ou indisponible (maintenance, restauration en cours).\n\nRemettez-la en ligne "
                "(gfix -online) ou attendez la fin de l'opération.");
        case Echec::DROITS:
            return a_traduire(
                "L'utilisateur « {utilisateur} » n'a pas le droit d'ouvrir la base « {fichier} ».\n\nVérifiez l'utilisateur et "
                "le "
                "rôle.");
        // Takes AUTRE, and would take a new Echec that has no case of its own.
        default: return a_traduire("La connexion à la base « {fichier} » a échoué.");
    }
}

// Serves the messages and also the port check, so the host named to the user is the one that was
// tried.
std::string hote(const Row& params) {
    return params.est_vide("host") ? "localhost" : params.texte("host");
}

/// The first folder that exists, going up from the one where a file would be.
fs::path dossier_existant(const fs::path& fichier) {
    // Climbs while the folder doesn't exist and stops at the root, which has no relative part. For
    // /srv/bases/2024/x.fdb, when only /srv exists, the answer is /srv. An ancestor that exists
    // may turn out to be a file, so the caller checks that.
    fs::path dossier = fichier.parent_path();
    while (!fs::exists(dossier) && dossier.has_relative_path()) dossier = dossier.parent_path();
    return dossier;
}

// Looks at the disk only, without starting the engine. To open a base, success here just lets
// tester go on to the connection; to create one, it is the final answer.
Essai tester_fichier(const std::string& fichier, bool creation) {
    const fs::path chemin = fichiers::en_chemin(fichier);
    if (!creation) {
        // Comes before the existence test, which a folder would pass.
        if (fs::is_directory(chemin))
            return {false, tr("« {fichier} » est un dossier, pas un fichier de base Firebird.", {{"fichier", fichier}})};
        if (!fs::exists(chemin)) return {false, tr(conseil(Echec::FICHIER_ABSENT, true, false), {{"fichier", fichier}})};
        return {true, {}};
    }
    // Whatever bears this name stands in the way of a new base, a folder as well as a file.
    if (fs::exists(chemin))
        return {false,
                tr("Le fichier « {fichier} » existe déjà.\n\nChoisissez un autre nom, ou ouvrez cette base par Fichier ▸ Ouvrir.",
                   {{"fichier", fichier}})};
    // The folders below the first existing one are still missing, so the right to write is checked
    // on that one. is_directory comes first because the climb may have ended on a file.
    if (const fs::path dossier = dossier_existant(chemin); !fs::is_directory(dossier) || !fichiers::modifiable(dossier))
        return {false,
                tr("Le dossier « {dossier} » n'est pas inscriptible : la base ne pourra pas y être créée.\n\nChoisissez un "
                   "autre emplacement.",
                   {{"dossier", fichiers::en_texte(dossier)}})};
    return {true, tr("La base peut être créée :\n{fichier}\n\nLe moteur Firebird embarqué est disponible et le dossier est "
                     "inscriptible.",
                     {{"fichier", fichier}})};
}

/// The file as the engine opened it: what an alias stands for, or where a name without a path led.
std::string fichier_physique(DatabaseWorker& db) {
    // Only adds a line to a success message, so the query has an empty string to fall back on, and
    // tester_base then leaves the line out.
    return sans_echec("services.donnees", std::string(),
                      [&] { return db.fetch_scalar("SELECT TRIM(MON$DATABASE_NAME) FROM MON$DATABASE").texte(); });
}

// Opening the connection is the test itself, and `creation` turns its meaning round: a base that
// opens is a refusal, and a base that isn't found is a success.
Essai tester_base(const Row& params, bool creation) {
    const bool embarque = firebird_client::est_embarque(params);
    try {
        DatabaseWorker db(Moteur::FIREBIRD, params);
        if (creation)
            return {false,
                    tr("Une base existe déjà à cet emplacement sur le serveur « {hote} » :\n{fichier}\n\nChoisissez un autre "
                       "nom, ou ouvrez cette base par Fichier ▸ Ouvrir.",
                       {{"hote", hote(params)}, {"fichier", params["database"]}})};
        // A connection that works isn't enough: the base must also be one of this program's, and
        // the reason why it isn't becomes the message.
        if (auto motif = verifier_base_serveur(db)) return {false, *motif};
        if (embarque) return {true, tr("Connexion réussie : c'est bien une base Vernalis.")};
        std::string message =
            tr("Connexion réussie au serveur « {hote} » : c'est bien une base Vernalis.", {{"hote", hote(params)}});
        if (const std::string fichier = fichier_physique(db); !fichier.empty())
            message += "\n\n" + tr("Fichier sur le serveur :\n{physique}", {{"physique", fichier}});
        return {true, std::move(message)};
    } catch (const std::exception& erreur) {
        // Only a missing file is good news here. Wrong credentials or a silent server still fail,
        // through expliquer, in creation as well.
        if (creation && nature(erreur) == Echec::FICHIER_ABSENT)
            return {true,
                    tr("La base peut être créée : le serveur « {hote} » répond, les identifiants sont acceptés et aucune base "
                       "ne porte ce nom.\n\nL'emplacement lui-même (alias déclaré, dossier existant et inscriptible sur le "
                       "serveur) ne sera vérifié qu'à la création.",
                       {{"hote", hote(params)}})};
        return {false, expliquer(erreur, params)};
    }
}

}  // namespace

// Goes from the surest sign to the vaguest: the engine's codes, then known words in the message,
// then the general file error.
Echec nature(const std::exception& erreur) {
    const auto* base = dynamic_cast<const ErreurBase*>(&erreur);
    // An exception that isn't an ErreurBase carries no codes and is judged by its text alone.
    const std::vector<long> codes = base ? base->codes : std::vector<long>();
    // Codes are taken in the order in which the exception holds them, and unknown ones are passed
    // over. With {335544344, 335544472} the first isn't in the table, so the second decides and
    // gives IDENTIFIANTS.
    for (const long code : codes)
        if (const auto connu = CODES.find(code); connu != CODES.end()) return connu->second;
    const std::string texte = minuscules(erreur.what());
    for (const auto& [fragment, echec] : fragments())
        if (texte.find(fragment) != texte.npos) return echec;
    // The file error is kept out of CODES because it would answer before the text is read: with
    // "no such file" in the message, the right answer is FICHIER_ABSENT. Only when no fragment
    // matches does this code mean ACCES_FICHIER.
    return std::find(codes.begin(), codes.end(), ERREUR_FICHIER) != codes.end() ? Echec::ACCES_FICHIER : Echec::AUTRE;
}

std::string expliquer(const std::exception& erreur, const Row& params) {
    if (dynamic_cast<const ErreurMetier*>(&erreur)) return erreur.what();  // the program's own words
    const std::string fichier = params.texte("database");
    // The three values are given whichever text conseil returns. The alias is judged on the name
    // as it was entered, not on what the server makes of it.
    std::string message =
        tr(conseil(nature(erreur), firebird_client::est_embarque(params), est_alias(fichier)),
           {{"fichier", fichier}, {"hote", hote(params)}, {"utilisateur", firebird_client::identifiants(params)["user"]}});
    // The engine's words go below the advice, so that a wrong classification doesn't hide the real
    // cause. A blank message adds no empty heading.
    if (const auto detail = rogner(erreur.what()); !detail.empty())
        message += "\n\n" + tr("Message de Firebird :\n{detail}", {{"detail", detail}});
    return message;
}

// Empty means that there is no objection, which isn't proof that the port answers: a port that
// isn't a number from 1 to 65535 is not tried at all.
std::string verifier_port(const Row& params, std::chrono::seconds delai) {
    // No port gives 3050 and "3051" gives 3051. Text that isn't a number gives 0, which the next
    // line turns away, as it does 70000.
    const auto port = params.est_vide("port") ? 3050 : lire_entier(rogner(params.texte("port"))).value_or(0);
    if (port < 1 || port > 65535) return {};  // the name of a service
    const std::string nom = hote(params);
    const ChampsTr champs = {{"hote", nom}, {"port", port}, {"delai", delai.count()}};
    // Resolving apart from connecting tells a misspelt host from a machine that doesn't answer.
    const auto adresses = reseau::resoudre(nom);
    if (adresses.empty())
        return tr("L'hôte « {hote} » est inconnu sur le réseau.\n\nVérifiez son nom, ou saisissez son adresse IP.", champs);
    // The cast loses nothing, since the port was checked to lie between 1 and 65535.
    const std::error_code erreur = reseau::joindre(adresses, static_cast<std::uint16_t>(port), delai);
    if (!erreur) return {};
    // Silence and refusal call for different advice: without any answer the machine or its
    // firewall is suspect, while a refusal shows that the machine is there and that nothing
    // listens on the port.
    if (erreur == std::errc::timed_out)
        return tr(
            "L'hôte « {hote} » ne répond pas sur le port {port} (aucune réponse après {delai} s).\n\nVérifiez que la machine "
            "est allumée et joignable, et que son pare-feu laisse passer ce port.",
            champs);
    if (erreur == std::errc::connection_refused)
        return tr(
            "L'hôte « {hote} » est joignable, mais rien n'y écoute sur le port {port}.\n\nVérifiez que le service Firebird "
            "est démarré sur le serveur et que le port est le bon (3050 par défaut).",
            champs);
    return tr("Impossible de joindre « {hote} » sur le port {port} :\n{exc}",
              {{"hote", nom}, {"port", port}, {"exc", en_mots(erreur)}});
}

Essai tester(const Row& params, bool creation) {
    try {
        // Inside the try, so that values which can't be prepared give a failed Essai like the
        // rest. The result is the path that the file checks use.
        const std::string cible = firebird_client::preparer_connexion(params);
        if (firebird_client::est_embarque(params)) {
            Essai fichier = tester_fichier(cible, creation);
            // In creation the answer is final either way, as there is no base to connect to yet.
            // Otherwise a file that can't do ends the test before the engine is asked.
            if (creation || !fichier.reussi) return fichier;
        } else if (std::string motif = verifier_port(params); !motif.empty()) {
            // The port comes before the connection, so a silent host is reported after the delay
            // of verifier_port, with advice more precise than a general network error.
            return {false, std::move(motif)};
        }
        return tester_base(params, creation);
    } catch (const std::exception& erreur) {
        return {false, expliquer(erreur, params)};
    }
}

}  // namespace diagnostic_firebird
