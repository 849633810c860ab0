/*
 * Tells who may sell on a register, from the assignments in utilisateurs_caisses, and rewrites
 * those assignments. The lists are read afresh from the database at each call, and the checks
 * search them by login or by id. Where a cashier is named, verifier goes furthest, with a password
 * if the settings want one, while de_la_vente only looks the login up. The connected user, taken
 * from rbac(), passes both without being assigned.
 */
#include "services/caisse/caissiers.h"

#include "base/textes.h"
#include "modules/droits_model.h"
#include "modules/modeles.h"
#include "services/caisse/reglages_pos.h"
#include "services/droits/acte.h"
#include "services/droits/identification.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace caissiers {

static std::vector<Utilisateur> trier(const std::vector<Row>& rows) {
    std::vector<Utilisateur> utilisateurs;
    for (const Row& u : rows) utilisateurs.push_back({u.entier("id"), u.texte("login"), droits_model::nom_complet(u)});
    // Equal names fall back on the login, so that homonyms keep the same order from one call to
    // the next.
    std::ranges::sort(utilisateurs, [](const Utilisateur& a, const Utilisateur& b) {
        const int ordre = comparer(a.nom, b.nom);
        return ordre ? ordre < 0 : a.login < b.login;
    });
    return utilisateurs;
}

std::vector<Utilisateur> affectables(DatabaseWorker& db) {
    return trier(
        db.fetch_all("SELECT id, login, prenom, nom FROM utilisateurs"
                     " WHERE COALESCE(est_actif, 1) = 1 AND COALESCE(est_bloque, 0) = 0"));
}

// Closed and blocked accounts stay in, unlike in possibles: verifier needs them there to let such
// a login reach the password check.
std::vector<Utilisateur> de_la_caisse(DatabaseWorker& db, std::int64_t caisse_id) {
    return trier(
        db.fetch_all("SELECT u.id, u.login, u.prenom, u.nom FROM utilisateurs u"
                     " JOIN utilisateurs_caisses c ON c.utilisateur_id = u.id WHERE c.caisse_id = ?",
                     {caisse_id}));
}

std::vector<Caisse> caisses(DatabaseWorker& db) {
    std::vector<Caisse> caisses;
    for (const Row& c :
         db.fetch_all("SELECT id, code, libelle, depot_code FROM caisses WHERE est_actif = 1 ORDER BY libelle, id"))
        caisses.push_back(
            {c.entier("id"), c.texte("code"), c.texte("libelle"), c.texte("depot_code"), de_la_caisse(db, c.entier("id"))});
    return caisses;
}

// An administrator gets each active register. Others keep those whose caissiers hold their id, so
// a register with no cashier assigned is left to administrators.
std::vector<Caisse> caisses_utilisables(DatabaseWorker& db) {
    auto utilisables = caisses(db);
    const std::int64_t moi = rbac().user_id();
    if (!rbac().is_admin())
        std::erase_if(utilisables, [&](const Caisse& c) {
            return std::ranges::find(c.caissiers, moi, &Utilisateur::id) == c.caissiers.end();
        });
    return utilisables;
}

std::string remede_sans_caisse() {
    return peut_affecter() ? tr("Aucune caisse ne vous est ouverte : créez une caisse, ou faites-vous affecter à l'une "
                                "d'elles (Paramètres ▸ Caisses).")
                           : tr("Aucune caisse ne vous est ouverte : demandez à un responsable de vous affecter à l'une "
                                "d'elles (Paramètres ▸ Caisses).");
}

// The cashier of the till -------------------------------------------------------------------------------------------------

std::vector<Utilisateur> possibles(DatabaseWorker& db, std::int64_t caisse_id) {
    std::vector<Utilisateur> utilisateurs;
    for (const Row& u : db.fetch_all("SELECT u.id, u.login, u.prenom, u.nom FROM utilisateurs u"
                                     " JOIN utilisateurs_caisses c ON c.utilisateur_id = u.id WHERE c.caisse_id = ?"
                                     " AND COALESCE(u.est_actif, 1) = 1 AND COALESCE(u.est_bloque, 0) = 0"
                                     " ORDER BY u.nom, u.prenom, u.login",
                                     {caisse_id}))
        utilisateurs.push_back({u.entier("id"), u.texte("login"), droits_model::nom_complet(u)});
    // The connected user is taken out, then put in front, so he appears once whether he is
    // assigned or not: rows 4, 7, 9 with user 7 connected give 7, 4, 9. With nobody connected, the
    // list stays as it was read.
    const Row moi = rbac().user();
    if (moi.empty()) return utilisateurs;
    std::erase_if(utilisateurs, [&](const Utilisateur& u) { return u.id == moi.entier("id"); });
    utilisateurs.insert(utilisateurs.begin(), {moi.entier("id"), rbac().current_login(), droits_model::nom_complet(moi)});
    return utilisateurs;
}

// An empty login or one's own needs no password; the setting is read only when somebody else is
// named.
bool mot_de_passe_requis(DatabaseWorker& db, std::string_view login) {
    login = rogner(login);
    return !login.empty() && login != rbac().current_login() && reglages_pos::lire(db).mot_de_passe_caissier;
}

static bool est_possible(DatabaseWorker& db, std::int64_t caisse_id, std::string_view login) {
    const auto utilisateurs = possibles(db, caisse_id);
    return std::ranges::find(utilisateurs, login, &Utilisateur::login) != utilisateurs.end();
}

std::string verifier(DatabaseWorker& db, std::int64_t caisse_id, std::string_view login, std::string_view mot_de_passe) {
    // Trimming comes after the choice: an empty login becomes the connected user, but one made of
    // spaces ends up empty and is refused below.
    const std::string moi = rbac().current_login(), caissier(rogner(login.empty() ? moi : login));
    if (caissier.empty()) throw ErreurMetier(tr("Aucun caissier : connectez-vous d'abord."));
    if (caissier == moi) return caissier;
    const bool requis = mot_de_passe_requis(db, caissier);
    const auto affectes = de_la_caisse(db, caisse_id);  // whose account is closed hears so with his password
    // With a password to come, being assigned is enough here, and identification::confirmer
    // decides on the account. Without one, nothing later would stop a closed or blocked account,
    // so est_possible has to leave it out now.
    if (requis ? std::ranges::find(affectes, caissier, &Utilisateur::login) == affectes.end()
               : !est_possible(db, caisse_id, caissier))
        throw ErreurMetier(
            tr("« {login} » n'est pas un caissier de cette caisse (Paramètres ▸ Point de vente).", {{"login", caissier}}));
    if (requis) try {
            identification::confirmer(db, caissier, mot_de_passe);
        } catch (const identification::Refus& e) {
            action("Point de vente : mot de passe refusé pour le caissier %s", {caissier}, {.echec = true});
            // When something was typed, a refusal without a_retaper goes on with its own message.
            // Otherwise, and so for an empty password, it becomes an input error that can be
            // corrected.
            if (!e.a_retaper && !mot_de_passe.empty()) throw;
            throw ErreurMetier::saisie(tr("Mot de passe de « {login} » incorrect.", {{"login", caissier}}));
        }
    return caissier;
}

// The login must be in possibles at this moment: a cashier who was unassigned, closed or blocked
// in the meantime is refused, unless he is the one connected.
std::string de_la_vente(DatabaseWorker& db, std::int64_t caisse_id, std::string_view login) {
    if (login.empty() || login == rbac().current_login()) return rbac().current_login();
    if (!est_possible(db, caisse_id, login))
        throw ErreurMetier(tr("« {login} » n'est pas un caissier de cette caisse.", {{"login", login}}));
    return std::string(login);
}

bool peut_affecter() {
    return rbac().can("sessions_caisse", "UPDATE");
}

void affecter(DatabaseWorker& db, std::int64_t caisse_id, const std::vector<std::int64_t>& utilisateurs) {
    const Acte acte("sessions_caisse", "UPDATE", tr("Vous n'avez pas le droit d'affecter les caissiers."));
    std::vector<std::string> logins;
    std::string code;
    db.bloc([&] {
        const auto caisse = modeles::par_cle(db, CAISSES, caisse_id);
        if (!caisse) throw ErreurMetier::introuvable(tr("Caisse introuvable."));
        code = caisse->texte("code");
        std::vector<Row> lignes;
        // The rows are gathered first and written once at the end, so an unknown id in the middle
        // of the list throws before the assignments are touched.
        for (const std::int64_t id : utilisateurs) {
            const auto utilisateur = modeles::par_cle(db, UTILISATEURS, id);
            if (!utilisateur) throw ErreurMetier::introuvable(tr("Utilisateur introuvable."));
            logins.push_back(utilisateur->texte("login"));
            lignes.push_back({{"utilisateur_id", id}});
        }
        modeles::reecrire(db, UTILISATEURS_CAISSES, {{"caisse_id", caisse_id}}, lignes);
    });
    // Reached only when the block did not throw, so a refused change is not logged as made. An
    // empty list is accepted and logged as "aucun".
    std::ranges::sort(logins);
    action("Caissiers de la caisse %s : %s", {code, logins.empty() ? "aucun" : joindre(logins, ", ")});
}

}  // namespace caissiers
