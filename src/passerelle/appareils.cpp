/*
 * Follows a phone through the rows of api_appareils, from a code shown at the desk to the token it
 * sends with its requests. preparer() stores the digest of a new code, appairer() trades that code
 * for a token, and par_jeton() finds the row again from the token. revoquer() and supprimer() end
 * this in two steps, and purger() removes the row of a deleted phone once no request refers to it.
 * What the desk changes runs under an administrator's Acte, while appairer() and purger() use an
 * ActeLibre. Moments come from the database server, so that phones and desks are measured by one
 * clock.
 */
#include "passerelle/appareils.h"

#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/query_builder.h"
#include "passerelle/sessions.h"
#include "services/droits/acte.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace appareils {
namespace {

constexpr std::string_view ALPHABET = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";  // nothing that is taken for something else
// afficher_code() puts its dash after the fourth character, so a new length has to be thought of
// there too.
constexpr std::size_t LONGUEUR_CODE = 8;

std::string nouveau_code() {
    // With 31 letters this is 8 * 31 = 248: bytes 248 to 255 are dropped, or the first eight
    // letters would have nine chances in 256 where the others have eight.
    constexpr std::size_t ENTIERS = 256 / ALPHABET.size() * ALPHABET.size();  // above them, some letters would come more often
    std::string code;
    // Sixteen bytes are drawn for eight letters, so one round nearly always does; another follows
    // if too many were dropped.
    while (code.size() < LONGUEUR_CODE)
        for (const unsigned char octet : crypto::octets_aleatoires(2 * LONGUEUR_CODE))
            if (octet < ENTIERS && code.size() < LONGUEUR_CODE) code += ALPHABET[octet % ALPHABET.size()];
    return code;
}

// Callers say 0 for none, and the column gets NULL.
Value ou_rien(std::int64_t id) {
    return id ? Value(id) : Value();
}

}  // namespace

// Gives the form in which codes are digested: " abcd-efgh" becomes "ABCDEFGH". nouveau_code()
// already yields that form, so preparer() can digest its code directly.
std::string normaliser_code(std::string_view code) {
    std::string net;
    while (!code.empty()) {
        const std::size_t blanc = longueur_blanc(code);
        if (!blanc && code.front() != '-') net += code.front();
        // A blank may take several bytes and goes as a whole; anything else moves on by one byte,
        // so the loop ends.
        code.remove_prefix(std::max<std::size_t>(blanc, 1));
    }
    return majuscules(net);
}

std::string afficher_code(std::string_view code) {
    const std::string net = normaliser_code(code);
    // A code of another length comes back without a dash.
    return net.size() == LONGUEUR_CODE ? net.substr(0, 4) + "-" + net.substr(4) : net;
}

// Falls back on nom_court when raison_sociale is empty, and reads the row with the lowest id.
std::string nom_societe(DatabaseWorker& db) {
    return sans_echec("passerelle.appareils", std::string(), [&] {
        const Row societe = db.fetch_one("SELECT raison_sociale, nom_court FROM parametres_societe ORDER BY id").value_or(Row());
        return societe.est_vide("raison_sociale") ? societe.texte("nom_court") : societe.texte("raison_sociale");
    });
}

Appairage preparer(DatabaseWorker& db, std::string_view mode, std::int64_t caisse_id) {
    const Acte acte = Acte::d_administrateur();
    // Refused before anything is purged or written.
    if (mode != LAN && mode != DISTANT)
        throw ErreurMetier(tr("Mode inconnu : {mode}.", {{"mode", std::string(mode)}}), "SAISIE", 400);
    purger(db);
    const std::string code = nouveau_code(), maintenant = db.maintenant_serveur();
    // Prepared at 10:00, a code ends at 10:10.
    const std::string expire_le = sessions::decaler(maintenant, DUREE_CODE);
    const std::int64_t id = db.insert("api_appareils", {{"statut", EN_ATTENTE},
                                                        {"mode_acces", mode},
                                                        {"code_hash", sessions::condense(code)},
                                                        {"code_expire_le", expire_le},
                                                        {"caisse_id", ou_rien(caisse_id)},
                                                        {"cree_par", rbac().current_login()},
                                                        {"cree_le", maintenant}})
                                .entier();
    action("Passerelle : appairage préparé (appareil %s, %s)", {id, mode});
    // The readable code leaves here and can't be shown again, since the row has just its digest.
    return {id, afficher_code(code), expire_le, std::string(mode)};
}

// A code serves once because the update takes away both things that the search asks for: the
// EN_ATTENTE status and the digest. The token is drawn beforehand, but its digest is stored just
// when the code is accepted.
Appaire appairer(DatabaseWorker& db, std::string_view code, std::string_view nom, std::string_view plateforme,
                 std::string_view ip) {
    const ActeLibre acte;
    const std::string net = normaliser_code(code), maintenant = db.maintenant_serveur(), jeton = sessions::nouveau_jeton();
    Row appareil;
    // An empty code is refused without a look at the database.
    const bool admis = !net.empty() && db.bloc([&] {
        const Params cherche = {sessions::condense(net), EN_ATTENTE};
        db.tenir("api_appareils", "statut", "code_hash = ? AND statut = ?", cherche);
        appareil = db.fetch_one("SELECT * FROM api_appareils WHERE code_hash = ? AND statut = ?", cherche).value_or(Row());
        // Moments are compared as text, so their format must sort in order of time. A code still
        // serves in the very second at which it expires.
        if (appareil.empty() || appareil.est_vide("code_expire_le") || appareil.texte("code_expire_le") < maintenant)
            return false;
        db.update("api_appareils",
                  {{"statut", ACTIF},
                   {"nom", rogner(nom).empty() ? "Téléphone" : premiers_caracteres(rogner(nom), 100)},
                   {"plateforme", premiers_caracteres(plateforme, 30)},
                   {"jeton_hash", sessions::condense(jeton)},
                   {"code_hash", nullptr},
                   {"code_expire_le", nullptr},
                   {"appaire_le", maintenant},
                   {"vu_le", maintenant},
                   {"adresse_ip", ip.substr(0, 45)}},
                  "id = ?", {appareil["id"]});
        return true;
    });
    // Unknown, used, expired and empty codes get the same refusal, so the caller doesn't learn
    // which it was.
    if (!admis) {
        action("Passerelle : code d'appairage refusé (%s)", {ip.empty() ? "?" : ip}, {.echec = true});
        throw ErreurMetier(tr("Code d'appairage inconnu ou expiré : affichez-en un nouveau au bureau."), "CODE_INVALIDE", 401);
    }
    action("Passerelle : appareil %s appairé (%s)", {appareil["id"], nom.empty() ? "?" : nom});
    // `appareil` was read before the update and still has the old status; the id and mode taken
    // from it are not among the columns that changed.
    return {appareil.entier("id"), jeton, appareil.texte("mode_acces"), nom_societe(db)};
}

Row par_jeton(DatabaseWorker& db, std::string_view jeton) {
    const auto appareil = jeton.empty()
                              ? std::nullopt
                              : db.fetch_one("SELECT * FROM api_appareils WHERE jeton_hash = ?", {sessions::condense(jeton)});
    if (!appareil) throw ErreurMetier(tr("Appareil non appairé."), "APPAREIL_INCONNU", 401);
    // A revoked phone still has its digest, so it is found and hears 403. A deleted one has lost
    // it and gets the 401 above, like a stranger.
    if (appareil->texte("statut") != ACTIF)
        throw ErreurMetier(tr("Cet appareil a été déconnecté par le bureau."), "APPAREIL_REVOQUE", 403);
    return *appareil;
}

std::vector<Row> tous(DatabaseWorker& db) {
    const std::string maintenant = db.maintenant_serveur();
    auto liste = db.fetch_all(
        "SELECT a.id, a.nom, a.plateforme, a.mode_acces, a.statut, a.caisse_id, a.cree_par, a.cree_le, a.appaire_le, a.vu_le,"
        " a.adresse_ip, a.revoque_le, a.revoque_par, a.code_expire_le, u.login AS utilisateur, s.est_active, s.expire_le"
        " FROM api_appareils a"
        " LEFT JOIN api_sessions s ON s.id = (SELECT MAX(d.id) FROM api_sessions d WHERE d.appareil_id = a.id)"
        " LEFT JOIN utilisateurs u ON u.id = s.utilisateur_id WHERE a.statut <> ? ORDER BY a.id DESC",
        {SUPPRIME});
    for (Row& a : liste) {
        // Online means an active session that hasn't expired, on a phone that is itself ACTIF. The
        // two session columns were fetched for this test alone and are taken out again.
        a.mettre("en_ligne", a.vrai("est_active") && a.texte("expire_le") > maintenant && a.texte("statut") == ACTIF);
        a.retirer("est_active");
        a.retirer("expire_le");
    }
    return liste;
}

std::string a_traiter(DatabaseWorker& db) {
    // Anybody else gets an empty text before any count is made.
    if (!rbac().is_admin()) return {};
    const std::int64_t comptages = db.table("inventaires_comptages").where("statut", "=", "RECU").count(),
                       fiches = db.table("imports_mobiles").where("statut", "=", "RECU").count();
    if (comptages && fiches)
        return tr("Les téléphones ont envoyé {comptages} comptage(s) à valider et {fiches} lot(s) de fiches à importer.",
                  {{"comptages", comptages}, {"fiches", fiches}});
    if (comptages) return tr("Les téléphones ont envoyé {n} comptage(s) à valider.", {{"n", comptages}});
    if (fiches) return tr("Les téléphones ont envoyé {n} lot(s) de fiches à importer.", {{"n", fiches}});
    return {};
}

void revoquer(DatabaseWorker& db, std::int64_t id) {
    const Acte acte = Acte::d_administrateur();
    // Sessions are closed one by one through sessions::fermer(), not by an update here, so that
    // whatever closing involves is done for each.
    for (const Row& session : db.fetch_all("SELECT * FROM api_sessions WHERE appareil_id = ? AND est_active = 1", {id}))
        sessions::fermer(db, session);
    // `jeton_hash` must stay: par_jeton() needs it to tell the phone that it was revoked.
    db.update("api_appareils",
              {{"statut", REVOQUE},
               {"revoque_le", db.maintenant_serveur()},
               {"revoque_par", rbac().current_login()},
               {"code_hash", nullptr}},
              "id = ?", {id});
    action("Passerelle : appareil %s révoqué", {id});
}

void supprimer(DatabaseWorker& db, std::int64_t id) {
    const Acte acte = Acte::d_administrateur();
    const auto appareil = db.fetch_one("SELECT statut FROM api_appareils WHERE id = ?", {id});
    // An unknown id is no error: there is nothing left to delete.
    if (!appareil) return;
    if (appareil->texte("statut") == ACTIF)
        throw ErreurMetier(tr("Révoquez l'appareil avant de le supprimer."), "APPAREIL_ACTIF", 409);
    // Paired anew, it sends the sale again that it got no answer for: what became of it is still known.
    db.bloc([&] {
        // The row itself stays, hidden from tous(), until purger() finds no request of this phone.
        db.update("api_appareils", {{"statut", SUPPRIME}, {"jeton_hash", nullptr}, {"code_hash", nullptr}}, "id = ?", {id});
        db.delete_from("api_sessions", "appareil_id = ?", {id});
    });
}

void fixer_caisse(DatabaseWorker& db, std::int64_t id, std::int64_t caisse_id) {
    const Acte acte = Acte::d_administrateur();
    db.update("api_appareils", {{"caisse_id", ou_rien(caisse_id)}}, "id = ?", {id});
}

// Runs at each preparer(). Old requests go before the deleted phones, so that a phone whose last
// request has just gone leaves in the same run.
void purger(DatabaseWorker& db) {
    const ActeLibre acte;
    const std::string maintenant = db.maintenant_serveur();
    db.delete_from("api_appareils", "statut = ? AND code_expire_le < ?", {EN_ATTENTE, maintenant});
    // The last ones stay whatever they are dated: a clock that was years behind has just been put right, and a phone that got no
    // answer sends its sale again.
    db.delete_from("api_requetes", "recu_le < ? AND id <= ?",
                   {sessions::decaler(maintenant, -sessions::CONSERVATION_REQUETES),
                    db.fetch_scalar("SELECT MAX(id) FROM api_requetes").entier() - sessions::REQUETES_GARDEES});
    // An older version left these where a request was cut; whoever sent one has looked at the desk since.
    db.delete_from("api_requetes", "statut <> 'FAIT' AND recu_le < ?", {sessions::decaler(maintenant, -std::chrono::days(1))});
    // Goes by the end of the refresh period, not by `expire_le`: a session that has expired but
    // can still be renewed stays.
    db.delete_from("api_sessions", "rafraich_expire_le < ?", {maintenant});
    db.delete_from("api_echecs", "echec_le < ?", {sessions::decaler(maintenant, -std::chrono::days(1))});
    // Needs `appareil_id` filled in for each request: with a single NULL among them, NOT IN would
    // match no phone.
    db.delete_from("api_appareils", "statut = ? AND id NOT IN (SELECT appareil_id FROM api_requetes)", {SUPPRIME});
}

}  // namespace appareils
