/*
 * Checks a login and a password against the accounts, and keeps the counters that block them. Both
 * identifier and confirmer pass through reconnaitre, which tests in a fixed order: the login,
 * whether the account is closed, whether it is blocked, and last the password. Success resets the
 * counters; a failure is counted by compter_echec, whose date then starts the wait that attente
 * measures. The last functions look after the first administrator, so that a base can be entered
 * at all.
 */
#include "services/droits/identification.h"

#include "base/dates.h"
#include "base/textes.h"
#include "config/version.h"
#include "db/acte_libre.h"
#include "modules/droits_model.h"
#include "services/droits/mots_de_passe.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace identification {
namespace {

/// What no password opens: whoever guesses logins waits as long for one that nobody has.
constexpr std::string_view PERSONNE =
    "pbkdf2_sha256$200000$00000000000000000000000000000000$"
    "0000000000000000000000000000000000000000000000000000000000000000";

/// Whatever the state and the dates of the role: this only tells who could put the accounts in order.
constexpr const char* ADMINISTRATEURS =
    "SELECT ur.utilisateur_id FROM utilisateurs_roles ur JOIN roles r ON r.id = ur.role_id WHERE r.est_administrateur = 1";

bool est_administrateur(DatabaseWorker& db, const Value& id) {
    return db.fetch_one("SELECT id FROM utilisateurs WHERE id = ? AND id IN (" + std::string(ADMINISTRATEURS) + ")", {id})
        .has_value();
}

/// The company would be closed for ever without him.
bool est_dernier_administrateur(DatabaseWorker& db, const Value& id) {
    // Both halves count: he holds an administrator role, and droits_model finds no administrator
    // left. Someone without such a role gets no exception even when nobody is left.
    return est_administrateur(db, id) && !droits_model::reste_un_administrateur(db);
}

/// What he is told until he has waited, by the clock of the base; then nothing.
std::string attente(DatabaseWorker& db, const Row& utilisateur) {
    // date_modification serves as the start of the wait, since compter_echec sets it with each
    // wrong password.
    const auto depuis = lire_instant(utilisateur.texte("date_modification")), maintenant = lire_instant(db.maintenant_serveur());
    // One of the future was written by a clock that was wrong.
    if (!depuis || !maintenant || *depuis > *maintenant || *maintenant >= *depuis + ATTENTE_DERNIER) return {};
    // The 59 seconds round up to the full minute, so the hour shown is never too early: blocked at
    // 10:02:30, he is free at 10:07:30; adding 59 seconds gives 10:08:29, cut to 10:08.
    return tr("Ce compte est bloqué. Comme il n'y a pas d'autre administrateur, il pourra de nouveau se connecter à {heure}.",
              {{"heure", horodatage(*depuis + ATTENTE_DERNIER + std::chrono::seconds(59)).substr(11, 5)}});
}

/// Counted by the base, so that stations that try at once don't share an attempt.
void compter_echec(DatabaseWorker& db, const Row& utilisateur, const OptionsAction& refusee) {
    const ActeLibre acte;
    // est_bloque is set before the counter: an engine that assigns from left to right would
    // otherwise add one twice, and block at the fourth failure. With 4 stored, 4 + 1 reaches
    // TENTATIVES_MAX and the account is blocked. An account blocked already stays so, and its date
    // moves on.
    db.execute(
        "UPDATE utilisateurs SET est_bloque = CASE WHEN COALESCE(tentatives_echec, 0) + 1 >= ? THEN 1 ELSE est_bloque END,"
        " tentatives_echec = COALESCE(tentatives_echec, 0) + 1, date_modification = " +
            db.now_expr() + " WHERE id = ?",
        {TENTATIVES_MAX, utilisateur["id"]});
    // Read back for the journal, as the row in hand dates from before the count and other stations
    // may have added theirs.
    const auto apres = db.fetch_one("SELECT tentatives_echec, est_bloque FROM utilisateurs WHERE id = ?", {utilisateur["id"]});
    if (apres)
        action("Connexion refusée : mot de passe incorrect (tentative %s)%s",
               {(*apres)["tentatives_echec"], apres->vrai("est_bloque") ? " — compte bloqué" : ""}, refusee);
}

}  // namespace

// The text code and the status both follow from the kind: 401 when the identity is not proved, 403
// when the account itself is closed or blocked.
Refus::Refus(Genre genre, const std::string& message, bool a_retaper)
    : ErreurMetier(message,
                   genre == IDENTIFIANTS     ? "IDENTIFIANTS"
                   : genre == COMPTE_INACTIF ? "COMPTE_INACTIF"
                                             : "COMPTE_BLOQUE",
                   genre == IDENTIFIANTS ? 401 : 403),
      a_retaper(a_retaper) {}

/// He is who he says, and his account is open.
static Entree reconnaitre(DatabaseWorker& db, std::string_view login, std::string_view mot_de_passe,
                          Echecs echecs = Echecs::AU_COMPTE) {
    // Only the login is trimmed. The password goes on untouched, since a blank may belong to it.
    login = rogner(login);
    if (login.empty()) throw Refus(Refus::IDENTIFIANTS, tr("Veuillez saisir votre login."));
    if (mot_de_passe.empty()) throw Refus(Refus::IDENTIFIANTS, tr("Veuillez saisir votre mot de passe."));

    const OptionsAction refusee{.utilisateur = std::string(login), .echec = true};
    // One refusal for an unknown login and for a wrong password, so that the answer does not tell
    // which logins exist.
    const Refus incorrect(Refus::IDENTIFIANTS, tr("Login ou mot de passe incorrect."), true);
    auto trouve = db.fetch_one("SELECT * FROM utilisateurs WHERE login = ?", {login});
    if (!trouve || trouve->texte("login") != login) {  // one engine finds them whatever the case
        // The result is dropped on purpose: the call is there for the time it takes, that of a
        // real check.
        verify_password(mot_de_passe, PERSONNE);
        action("Connexion refusée : login inconnu", {}, refusee);
        throw incorrect;
    }
    Entree entree{std::move(*trouve)};
    Row& utilisateur = entree.utilisateur;
    if (!utilisateur.vrai("est_actif")) {
        // A closed account lets its owner go on only if he is the last administrator. He must
        // still pass the block and the password below.
        entree.secours = est_dernier_administrateur(db, utilisateur["id"]);
        if (!entree.secours) {
            action("Connexion refusée : compte désactivé", {}, refusee);
            throw Refus(Refus::COMPTE_INACTIF, tr("Ce compte est désactivé."));
        }
    }
    if (utilisateur.vrai("est_bloque")) {
        // An empty reason means that the last administrator has waited long enough: he goes on to
        // the password although est_bloque is still 1.
        const std::string motif = est_dernier_administrateur(db, utilisateur["id"])
                                      ? attente(db, utilisateur)
                                      : tr("Ce compte est bloqué. Contactez un administrateur.");
        if (!motif.empty()) {
            action("Connexion refusée : compte bloqué", {}, refusee);
            throw Refus(Refus::COMPTE_BLOQUE, motif);
        }
    }
    if (!verify_password(mot_de_passe, utilisateur.texte("mot_de_passe_hash"))) {
        // A wrong password after the wait counts too: it renews the date, and with it the wait.
        // With AILLEURS the account is left untouched, and the caller keeps its own count.
        if (echecs == Echecs::AU_COMPTE) compter_echec(db, utilisateur, refusee);
        throw incorrect;
    }
    return entree;
}

void confirmer(DatabaseWorker& db, std::string_view login, std::string_view mot_de_passe) {
    const ActeLibre acte;
    const Row utilisateur = reconnaitre(db, login, mot_de_passe).utilisateur;
    // A right password ends the row of failures, though no login date is written: nobody has
    // entered.
    db.update("utilisateurs", {{"tentatives_echec", 0}, {"est_bloque", 0}}, "id = ?", {utilisateur["id"]});
}

/// Whoever came in while it was ahead is told once; a day before this program existed, or another than that of the server, each
/// time.
static std::string douter_de_l_horloge(DatabaseWorker& db, std::string_view derniere_connexion) {
    constexpr std::chrono::hours FUSEAUX{18};  // stations and their server may count in two time zones
    const Date jour = Date::aujourdhui();
    const auto derniere = Date::lire(derniere_connexion);
    const std::string au_serveur = db.maintenant_serveur();
    const auto ici = lire_instant(maintenant()), la_bas = lire_instant(au_serveur);
    // One day ahead is tolerated, as time zones can explain it. Last login on the 12th and today
    // the 10th makes 2 days, and raises the doubt; the 11th would not.
    const bool recule = derniere && *derniere - jour > 1;
    const bool decale = ici && la_bas && std::chrono::abs(*ici - *la_bas) > FUSEAUX;
    if (!recule && !decale && jour.texte() >= PREMIER_JOUR) return {};
    // The server's date is quoted before that of the last login when both disagree. If only
    // PREMIER_JOUR is at fault, there is no other day to quote.
    return tr("Cet ordinateur indique le {jour}.", {{"jour", fmt_date(jour.texte())}}) +
           (decale   ? " " + tr("Le serveur indique le {jour}.", {{"jour", fmt_date(au_serveur.substr(0, 10))}})
            : recule ? " " + tr("Vous vous êtes déjà connecté le {jour}.", {{"jour", fmt_date(derniere->texte())}})
                     : "") +
           "\n\n" + tr("Vérifiez sa date avant de continuer : vos ventes seraient rangées au mauvais jour.");
}

Entree identifier(DatabaseWorker& db, std::string_view login, std::string_view mot_de_passe, Echecs echecs) {
    const ActeLibre acte;
    Entree entree = reconnaitre(db, login, mot_de_passe, echecs);
    Row& utilisateur = entree.utilisateur;
    // Must come before the row is updated below: the new login date would hide the one that tells
    // of a clock set back.
    entree.horloge = douter_de_l_horloge(db, utilisateur.texte("date_derniere_connexion"));
    Row entre = {{"tentatives_echec", 0}, {"est_bloque", 0}, {"date_derniere_connexion", maintenant()}};
    // Only here is the password known in clear and proved right, so an old hash can be replaced
    // without asking for anything.
    if (password_needs_rehash(utilisateur.texte("mot_de_passe_hash")))
        entre.mettre("mot_de_passe_hash", hash_password(mot_de_passe));
    db.update("utilisateurs", entre, "id = ?", {utilisateur["id"]});
    // The returned row must carry the new hash as well: RbacSession::revoir compares the hash of
    // its session with the base, and would take the old one for a changed password.
    utilisateur.mettre(entre);
    action("Connexion réussie%s", {entree.secours ? " (secours : compte désactivé, aucun autre administrateur actif)" : ""},
           {.utilisateur = utilisateur.texte("login")});
    return entree;
}

std::optional<Row> administrateur_sans_mot_de_passe(DatabaseWorker& db) {
    // A NULL hash does not satisfy this comparison, so NULL and an empty text both count as no
    // password.
    if (db.fetch_one("SELECT id FROM utilisateurs WHERE mot_de_passe_hash <> ''")) return {};
    return db.fetch_one("SELECT * FROM utilisateurs WHERE est_actif = 1 AND COALESCE(est_bloque, 0) = 0 AND id IN (" +
                        std::string(ADMINISTRATEURS) + ") ORDER BY id");
}

void choisir_premier_mot_de_passe(DatabaseWorker& db, const Row& administrateur, std::string_view mot_de_passe) {
    const ActeLibre acte;
    if (mot_de_passe.empty()) throw Refus(Refus::IDENTIFIANTS, tr("Le mot de passe est obligatoire."));
    // The condition is tested again within the update: when two stations choose at once, the
    // second finds the hash filled, changes no row and is refused.
    if (!db.update("utilisateurs", {{"mot_de_passe_hash", hash_password(mot_de_passe)}},
                   "id = ? AND (mot_de_passe_hash IS NULL OR mot_de_passe_hash = '')", {administrateur["id"]}))
        throw Refus(Refus::IDENTIFIANTS, tr("Un autre poste vient de choisir ce mot de passe."));
    action("Premier mot de passe de l'administrateur choisi", {}, {.utilisateur = administrateur.texte("login")});
}

std::string seul_login(DatabaseWorker& db) {
    // An aggregate without GROUP BY gives one row even on an empty table, so value() has something
    // to return. MIN(login) is the login itself when the count is 1.
    const Row seul =
        db.fetch_one("SELECT COUNT(*) AS combien, MIN(login) AS login FROM utilisateurs WHERE est_actif = 1").value();
    return seul.entier("combien") == 1 ? seul.texte("login") : "";
}

std::string premier_login(DatabaseWorker& db) {
    return db.fetch_scalar("SELECT login FROM utilisateurs WHERE login = 'admin' AND est_actif = 1").texte();
}

void reparer_administrateur(DatabaseWorker& db) {
    // Nothing is touched while an administrator remains, so a deliberate change to the role ADMIN
    // is not undone.
    if (droits_model::reste_un_administrateur(db)) return;  // he took these rights away himself
    const ActeLibre acte;
    db.execute("UPDATE roles SET est_administrateur = 1 WHERE code = 'ADMIN' AND est_administrateur <> 1");
    const Value user = db.fetch_scalar("SELECT id FROM utilisateurs WHERE login = 'admin'");
    const Value role = db.fetch_scalar("SELECT id FROM roles WHERE code = 'ADMIN'");
    // Without the user or the role there is nothing to link, and a link that exists is not
    // inserted twice.
    if (user.est_null() || role.est_null() ||
        db.fetch_one("SELECT id FROM utilisateurs_roles WHERE utilisateur_id = ? AND role_id = ?", {user, role}))
        return;
    db.insert("utilisateurs_roles", {{"utilisateur_id", user}, {"role_id", role}, {"est_actif", 1}});
}

}  // namespace identification
