/*
 * Opens, renews, checks and ends the sessions of paired phones, and makes a write that a phone
 * repeats happen once. A login passes the phone's limits, then the password, then the account's
 * rights, before a row of `api_sessions` is written. Later requests find that row by the digest of
 * their token and have the rights checked anew. The `presence_id` in the row ties the session to
 * its line in `postes_connectes` and to the documents it holds, so ending a session needs it.
 * Moments are texts on the base's clock that sort by time, which is why they are compared as
 * strings.
 */
#include "passerelle/sessions.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/ensemble.h"
#include "db/sans_attendre.h"
#include "modules/droits_model.h"
#include "services/droits/acte.h"
#include "services/droits/identification.h"
#include "services/postes/presence.h"
#include "services/postes/verrous.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace sessions {
namespace {

// Passed to `sans_echec` for the steps here whose failure must not stop the caller.
constexpr const char* NOM = "passerelle.sessions";
// The one status this code writes. `une_fois` answers again only for rows that carry it, and
// refuses a repeat of a row with another status.
constexpr const char* FAIT = "FAIT";

// A user who is no longer in the table comes back as an empty row, not as an error:
// `exiger_compte` turns that into a 401.
Row utilisateur_de(DatabaseWorker& db, const Row& session) {
    return db.fetch_one("SELECT * FROM utilisateurs WHERE id = ?", {session["utilisateur_id"]}).value_or(Row());
}

/// Reads his rights for this way in, and refuses who may not come by it.
void exiger_compte(DatabaseWorker& db, const Row& utilisateur, bool distant, RbacSession& droits) {
    // Goes first because the tests below would read columns that an empty row doesn't have. It
    // answers 401, so that the phone logs in again, where the other refusals concern the account
    // itself.
    if (utilisateur.empty()) throw ErreurMetier(tr("Session inconnue."), "SESSION_INCONNUE", 401);
    if (!utilisateur.vrai("est_actif")) throw ErreurMetier(tr("Ce compte est désactivé."), "COMPTE_INACTIF", 403);
    if (utilisateur.vrai("est_bloque"))
        throw ErreurMetier(tr("Ce compte est bloqué. Contactez un administrateur."), "COMPTE_BLOQUE", 403);
    // The channel goes in with the login, so the same user can have different rights on the local
    // network and from afar. `droits` stays filled for the caller.
    droits.login(db, utilisateur, distant ? Canal::DISTANT : Canal::LAN);
    const Ressource entree = distant ? Ressource("mobile_distant") : Ressource("mobile_reseau_local");
    // A "no" is believed only after a second reading, since the first may come from rights that
    // weren't loaded. If `revoir` succeeds and the answer is still no, it is a real refusal.
    if (!droits.can(entree, "LIST")) std::ignore = droits.revoir(db);  // throws when they couldn't be read: that is no refusal
    if (!droits.can(entree, "LIST"))
        throw ErreurMetier::droit(
            distant ? tr("Votre compte n'a pas le droit de se connecter depuis un mobile à distance.")
                    : tr("Votre compte n'a pas le droit de se connecter depuis un mobile sur le réseau local."));
}

/// Shows the phone among the stations at work. A session opens even where that can't be written.
void inscrire_presence(DatabaseWorker& db, const std::string& presence_id, const Row& appareil, const Row& utilisateur,
                       std::string_view ip) {
    // The identifier must be the one stored in `api_sessions`: `noter_contact` looks for this line
    // by it, and `fermer` deletes it by it.
    sans_echec(NOM, [&] {
        Presence presence(presence_id);
        presence.connecter(db, {.login = utilisateur.texte("login"),
                                .nom = droits_model::nom_complet(utilisateur),
                                .version = std::string(rogner("mobile " + appareil.texte("plateforme"))),
                                .poste = appareil.texte("nom", "Téléphone"),
                                .adresse = std::string(ip)});
        presence.noter_ecran("Vernalis Mobile");
        presence.battre(db);
    });
}

/// As often as a station says that it is there. The next request tries again what can't be written now.
void noter_contact(DatabaseWorker& db, const Contexte& c, std::string_view ip, const std::string& maintenant) {
    // Nothing is written while the last contact is less than 30 seconds old. With `vu_le` at
    // 10:00:00, a request at 10:00:20 compares it with 09:59:50 and returns; one at 10:00:30
    // compares equal and writes.
    if (c.session.texte("vu_le") > decaler(maintenant, -RYTHME_CONTACTS)) return;
    sans_echec(NOM, [&] {
        const ActeLibre acte;
        const SansAttendre sans_attendre(db);
        db.bloc([&] {
            const Row contact = {{"vu_le", maintenant}, {"adresse_ip", ip.substr(0, 45)}};
            db.update("api_sessions", contact, "id = ?", {c.session["id"]});
            db.update("api_appareils", contact, "id = ?", {c.appareil["id"]});
        });
        // The session and the phone are noted by now. Without a presence there is no station to
        // keep alive.
        if (c.presence_id().empty()) return;
        const Row la = {{"derniere_presence", maintenant}, {"adresse_ip", ip.substr(0, 45)}};
        // An update that reports no row is not yet proof that the line is gone, as a database may
        // count only rows whose values changed. The line is looked up before a new one is written,
        // or the station could appear twice.
        if (!db.update("postes_connectes", la, "session_id = ?", {c.presence_id()}) &&
            !db.fetch_one("SELECT id FROM postes_connectes WHERE session_id = ?", {c.presence_id()}))
            inscrire_presence(db, c.presence_id(), c.appareil, c.utilisateur, ip);  // taken away after a long silence
    });
}

/// Refuses the phone on which passwords are being guessed, and the one that logs in without end.
void exiger_ouvert(DatabaseWorker& db, const Row& appareil, const std::string& maintenant) {
    // Always throws, so what follows a call to it is reached only by a phone that wasn't refused.
    const auto refuser = [](const std::string& message) { throw ErreurMetier(message, "TROP_DE_TENTATIVES", 429); };
    // Failures count for the phone under whatever login they were typed, so changing the name
    // doesn't start a new count. An aggregate without GROUP BY gives one row even when nothing
    // matches, hence no test before `echecs` is read. The upper bound leaves out rows dated later
    // than the base's present time.
    const auto echecs = db.fetch_one(
        "SELECT COUNT(*) AS nombre, MAX(echec_le) AS dernier FROM api_echecs"
        " WHERE appareil_id = ? AND echec_le > ? AND echec_le <= ?",
        {appareil["id"], decaler(maintenant, -std::chrono::days(1)), maintenant});
    // The fifth failure gives `de_trop` = 0 and closes the phone for 10 minutes after the latest
    // one, the sixth for 20, the seventh for 40. The exponent stops at 7, which makes 1280
    // minutes, or 21 h 20: shorter than the day over which failures are counted, so the wait ends
    // before they drop out of the count.
    if (const std::int64_t de_trop = echecs->entier("nombre") - ECHECS_PERMIS; de_trop >= 0) {
        const std::string fin = decaler(echecs->texte("dernier"), PREMIERE_ATTENTE * (1 << std::min<std::int64_t>(de_trop, 7)));
        // Shown in hours and minutes, rounded up so that the user doesn't come back too early: an
        // end at 14:32:05 becomes 14:33:04 and reads 14:33, while 14:32:00 becomes 14:32:59 and
        // still reads 14:32.
        if (fin > maintenant)
            refuser(tr("Trop de mots de passe incorrects sur ce téléphone : réessayez à {heure}.",
                       {{"heure", decaler(fin, std::chrono::seconds(59)).substr(11, 5)}}));
    }
    // The same constant serves as count and as minutes: the twenty-first login within 20 minutes
    // is refused. Ended sessions count too, because `fermer` keeps their rows. A renewal doesn't
    // count, since it leaves `ouverte_le` as it was.
    if (db.fetch_scalar("SELECT COUNT(*) FROM api_sessions WHERE appareil_id = ? AND ouverte_le > ? AND ouverte_le <= ?",
                        {appareil["id"], decaler(maintenant, -std::chrono::minutes(CONNEXIONS_PERMISES)), maintenant})
            .entier() >= CONNEXIONS_PERMISES)
        refuser(tr("Trop de tentatives : patientez quelques minutes."));
}

/// Who he says he is. What is mistyped counts on the phone until he has typed it right there.
Row identifier(DatabaseWorker& db, const Row& appareil, std::string_view login, std::string_view mot_de_passe,
               const std::string& maintenant) {
    // Trimmed and cut once, then used both to store and to delete failures. If the two differed, a
    // right password would leave the old failures standing.
    const std::string_view essaye = premiers_caracteres(rogner(login), 50);
    try {
        Row utilisateur = identification::identifier(db, login, mot_de_passe, identification::Echecs::AILLEURS).utilisateur;
        // Clears the failures of this login on this phone only; those of other logins still count.
        // It happens before the account's rights are checked, so a right password clears them even
        // if the account may not come in this way.
        db.delete_from("api_echecs", "appareil_id = ? AND login = ?", {appareil["id"], essaye});
        return utilisateur;
    } catch (const identification::Refus& e) {
        // Refusals that typing again wouldn't cure don't count against the phone. Whatever the
        // kind, the refusal goes on to the caller.
        if (e.a_retaper) {
            db.insert("api_echecs", {{"appareil_id", appareil["id"]}, {"login", essaye}, {"echec_le", maintenant}});
            action("Passerelle : mot de passe incorrect sur l'appareil %s", {appareil["id"]},
                   {.utilisateur = std::string(essaye), .echec = true});
        }
        throw;
    }
}

/// The tokens that a phone is given, and the columns that keep them.
struct Jetons {
    // Both tokens start from the same moment: opened at 14:00, the session token ends at 15:00 and
    // the refresh token 30 days later. `colonnes` receives their digests, never the tokens
    // themselves.
    explicit Jetons(const std::string& maintenant)
        : session(nouveau_jeton()),
          rafraichissement(nouveau_jeton()),
          expire_le(decaler(maintenant, DUREE)),
          colonnes({{"jeton_hash", condense(session)},
                    {"rafraich_hash", condense(rafraichissement)},
                    {"expire_le", expire_le},
                    {"rafraich_expire_le", decaler(maintenant, DUREE_RAFRAICHISSEMENT)},
                    {"vu_le", maintenant}}) {}

    // The only place where the tokens leave in clear. They can't be read back from the base
    // afterwards.
    Json reponse() const {
        return {{"jeton_session", session}, {"jeton_rafraichissement", rafraichissement}, {"expire_le", expire_le}};
    }

    // Members are initialized in the order of their declaration, and `colonnes` is computed from
    // these three: it has to stay below them.
    const std::string session, rafraichissement, expire_le;
    Row colonnes;
};

}  // namespace

// 32 random bytes make 44 characters of base64, of which the last is padding, so a token has 43.
// With `+` and `/` replaced, it can travel in a URL or a header without being escaped.
std::string nouveau_jeton() {
    const Octets octets = crypto::octets_aleatoires(32);
    std::string jeton = crypto::en_base64(std::string(octets.begin(), octets.end()));
    std::erase(jeton, '=');
    std::ranges::replace(jeton, '+', '-');
    std::ranges::replace(jeton, '/', '_');
    return jeton;
}

// The same token always gives the same 64 hexadecimal characters, so a session can be found by
// equality. No salt is needed for that, as tokens are long and random, unlike passwords.
std::string condense(std::string_view texte) {
    return crypto::en_hexa(crypto::sha256(texte));
}

// A negative duration goes back in time. A text that can't be read as a moment gives an empty
// string, which sorts before every moment.
std::string decaler(std::string_view instant, std::chrono::seconds duree) {
    const auto lu = lire_instant(instant);
    return lu ? horodatage(*lu + duree) : std::string();
}

Json ouvrir(DatabaseWorker& db, const Row& appareil, std::string_view login, std::string_view mot_de_passe, std::string_view ip,
            bool distant) {
    const ActeLibre acte;
    const std::string maintenant = db.maintenant_serveur();
    // Before the password is looked at: while the phone is closed, even the right one is refused,
    // and nobody learns whether it was right.
    exiger_ouvert(db, appareil, maintenant);
    const Row utilisateur = identifier(db, appareil, login, mot_de_passe, maintenant);
    RbacSession droits;
    // Still before the former session is touched, so that a login refused for its rights leaves
    // the session in progress as it was.
    exiger_compte(db, utilisateur, distant, droits);

    // Whoever opened them: a phone has one user at a time. Ending them first frees their documents
    // before the new session starts.
    for (const Row& ancienne :
         db.fetch_all("SELECT * FROM api_sessions WHERE appareil_id = ? AND est_active = 1", {appareil["id"]}))
        fermer(db, ancienne);
    // New for each session, so what the former one held doesn't pass to this one.
    const std::string presence_id = crypto::identifiant();
    const Jetons jetons(maintenant);
    db.insert("api_sessions", Row(jetons.colonnes)
                                  .mettre({{"appareil_id", appareil["id"]},
                                           {"utilisateur_id", utilisateur["id"]},
                                           {"presence_id", presence_id},
                                           {"distant", distant},
                                           {"ouverte_le", maintenant},
                                           {"adresse_ip", ip.substr(0, 45)},
                                           {"est_active", 1}}));
    inscrire_presence(db, presence_id, appareil, utilisateur, ip);
    action("Passerelle : connexion depuis l'appareil %s%s", {appareil["id"], distant ? " (à distance)" : ""},
           {.utilisateur = utilisateur.texte("login")});
    Json reponse = jetons.reponse();
    reponse["utilisateur"] = {
        {"id", utilisateur.entier("id")}, {"login", utilisateur.texte("login")}, {"nom", droits_model::nom_complet(utilisateur)}};
    return reponse;
}

// The session keeps its row and its `presence_id`, so the phone keeps the documents it has open.
// Overwriting both digests makes the old session token and the old refresh token useless at once.
// Each renewal moves the 30 days forward, so a phone in regular use needn't ask for the password
// again.
Json rafraichir(DatabaseWorker& db, const Row& appareil, std::string_view jeton, std::string_view ip, bool distant) {
    const ActeLibre acte;
    // The search is bound to the phone: a token carried to another device finds nothing. An empty
    // token isn't even looked up.
    const auto session = jeton.empty() ? std::nullopt
                                       : db.fetch_one("SELECT * FROM api_sessions WHERE rafraich_hash = ? AND appareil_id = ?",
                                                      {condense(jeton), appareil["id"]});
    if (!session || !session->vrai("est_active")) throw ErreurMetier(tr("Connectez-vous."), "SESSION_INCONNUE", 401);
    const std::string maintenant = db.maintenant_serveur();
    // Nothing can revive the session from here, so it is closed and its documents are released
    // before the refusal.
    if (session->texte("rafraich_expire_le") <= maintenant) {
        fermer(db, *session);
        throw ErreurMetier(tr("Connectez-vous à nouveau."), "SESSION_EXPIREE", 401);
    }
    RbacSession droits;
    // Checked before the tokens change: a refusal leaves the old refresh token in force, and it
    // works again once the right is given back.
    exiger_compte(db, utilisateur_de(db, *session), distant, droits);
    const Jetons jetons(maintenant);
    db.update("api_sessions", Row(jetons.colonnes).mettre("distant", distant).mettre("adresse_ip", ip.substr(0, 45)), "id = ?",
              {(*session)["id"]});
    return jetons.reponse();
}

// The row stays, with `est_active` at 0, and still counts among the recent logins. It is marked
// before the rest, so its tokens are refused even if a later step fails.
void fermer(DatabaseWorker& db, const Row& session) {
    const ActeLibre acte;
    db.update("api_sessions", {{"est_active", 0}}, "id = ?", {session["id"]});
    const std::string presence_id = session.texte("presence_id");
    if (presence_id.empty()) return;
    // A failure to release the documents doesn't keep the station from being taken off the list.
    sans_echec(NOM, [&] { verrous::liberer_session(db, presence_id); });
    db.delete_from("postes_connectes", "session_id = ?", {presence_id});
}

Contexte authentifier(DatabaseWorker& db, const Row& appareil, std::string_view jeton, std::string_view ip, bool distant,
                      RbacSession& droits) {
    const auto session = jeton.empty() ? std::nullopt
                                       : db.fetch_one("SELECT * FROM api_sessions WHERE jeton_hash = ? AND appareil_id = ?",
                                                      {condense(jeton), appareil["id"]});
    if (!session || !session->vrai("est_active")) throw ErreurMetier(tr("Connectez-vous."), "SESSION_INCONNUE", 401);
    const std::string maintenant = db.maintenant_serveur();
    // Unlike an expired refresh token, this doesn't close the session: the phone can still renew
    // it with `rafraichir` and keep its documents.
    if (session->texte("expire_le") <= maintenant) throw ErreurMetier(tr("Session expirée."), "SESSION_EXPIREE", 401);
    Contexte contexte{appareil, *session, utilisateur_de(db, *session), distant};
    exiger_compte(db, contexte.utilisateur, distant, droits);
    // Last, so that only an accepted request counts as a sign of life.
    noter_contact(db, contexte, ip, maintenant);
    return contexte;
}

Json une_fois(DatabaseWorker& db, const Contexte& contexte, const Json& id_requete, std::string_view route,
              const std::function<Json()>& travail) {
    // Anything but a JSON string becomes empty text, and is refused below for its length.
    const std::string id(rogner(id_requete.is_string() ? id_requete.get<std::string>() : ""));
    if (id.size() < 8 || id.size() > 36 ||
        !std::ranges::all_of(id, [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '-'; }))
        throw ErreurMetier::saisie(tr("id_requete manquant ou invalide."), "id_requete", "UUID attendu");

    // Gives the stored answer, or nothing if the request is unknown. It runs twice: before the
    // work, and after a duplicate.
    const auto faite = [&]() -> std::optional<Json> {
        // A phone that got no answer may have been paired again before it sends its sale once more. Short names are its own.
        constexpr std::size_t UUID = 36;
        // A full UUID is searched among all phones, because a phone paired again has another row
        // in `api_appareils`. A shorter one such as `vente-0001` could be chosen by two phones, so
        // it is searched for this one alone.
        const auto connue =
            id.size() == UUID ? db.fetch_one(  // from the few phones to their requests: CROSS keeps SQLite to that order
                                    "SELECT r.statut, r.reponse FROM api_appareils a CROSS JOIN api_requetes r"
                                    " WHERE r.appareil_id = a.id AND r.id_requete = ?",
                                    {id})
                              : db.fetch_one("SELECT statut, reponse FROM api_requetes WHERE appareil_id = ? AND id_requete = ?",
                                             {contexte.appareil["id"], id});
        if (!connue) return {};
        if (connue->texte("statut") != FAIT)  // left by a version that wrote the answer after the work
            throw ErreurMetier(tr("Cette opération a déjà été reçue et n'a pas abouti : vérifiez au bureau avant de la refaire."),
                               "REQUETE_EN_COURS", 409);
        // A stored answer that can't be parsed becomes an empty object: the work was done, and
        // must not be done again for want of its answer.
        Json reponse = Json::parse(connue->texte("reponse", "{}"), nullptr, false);
        return reponse.is_discarded() ? Json::object() : reponse;
    };
    if (auto reponse = faite()) return *reponse;
    try {
        return Ensemble::ecrire(db, [&] {
            // Written first: the same request at another gateway waits for what becomes of this one.
            std::optional<ActeLibre> acte(std::in_place);
            // Marked as done before the work has begun. That holds because the row and the work
            // are written together: if `travail` throws, the row goes with it, and the identifier
            // can serve again.
            const Value requete = db.insert("api_requetes", {{"appareil_id", contexte.appareil["id"]},
                                                             {"id_requete", id},
                                                             {"route", premiers_caracteres(route, 100)},
                                                             {"recu_le", db.maintenant_serveur()},
                                                             {"statut", FAIT},
                                                             {"code_http", 201}});
            acte.reset();  // the work asks for its own rights
            Json reponse = travail();
            // Only the gateway's own writes go without the user's rights, so the exemption is
            // taken up again just to store the answer.
            acte.emplace();
            db.update("api_requetes", {{"reponse", json::texte(reponse)}}, "id = ?", {requete});
            return reponse;
        });
    } catch (const ErreurBase& e) {
        // Either the same request was written elsewhere between the first look and the insert, and
        // its answer is now found, or the duplicate arose inside `travail`. In that case `faite`
        // finds nothing, and the error goes on to the caller.
        if (e.genre != ErreurBase::DOUBLON) throw;
        if (auto reponse = faite()) return *reponse;
        throw;
    }
}

}  // namespace sessions
