/*
 * Holds who is at work and what he may do, and answers the questions of rights that the services
 * ask. Each session points to an immutable state that is replaced whole, so other threads read
 * either the old one or the new. rbac() picks the session of the current thread; login and revoir
 * fill it from the active roles, and can() decides from it. The functions after the session turn
 * those answers into search conditions, allowed depots and rules for projects.
 */
#include "services/droits/rbac.h"

#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/droits_model.h"
#include "services/droits/salaires.h"
#include "utils/journal.h"

#include <thread>

namespace {

const Journal LOG("droits.rbac");

// Heads of two stacks, one pair for each thread: the guards SousSession and DroitQuiSuit push on
// construction and put the former head back on destruction.
thread_local RbacSession* designee = nullptr;
thread_local const DroitQuiSuit* suites = nullptr;

/// The program starts on it.
const std::thread::id FIL_DE_L_INTERFACE = std::this_thread::get_id();

// Shared by the threads that were given no session. login() refuses to fill it, since one user's
// rights would then serve all of them.
RbacSession& de_personne() {
    static RbacSession session;
    return session;
}

}  // namespace

DroitRefuse::DroitRefuse(Permission permission)
    : DroitRefuse(permission == "CREATE"   ? tr("Vous n'avez pas les droits nécessaires pour créer cet enregistrement.")
                  : permission == "VIEW"   ? tr("Vous n'avez pas les droits nécessaires pour voir cet enregistrement.")
                  : permission == "DELETE" ? tr("Vous n'avez pas les droits nécessaires pour supprimer cet enregistrement.")
                  : permission == "LIST"   ? tr("Vous n'avez pas le droit de consulter cette liste.")
                                           : tr("Vous n'avez pas les droits nécessaires pour modifier cet enregistrement.")) {}

// Built aside, then published as const. A change is made on a copy, never in place, because other
// threads may be reading.
struct RbacSession::Etat {
    Row user;
    std::string login;
    Canal canal = Canal::POSTE;
    bool admin = false;
    std::map<std::string, Permissions, std::less<>> permissions;  // by resource

    void lire_droits(DatabaseWorker& db) {
        std::set<std::int64_t> roles;
        for (const auto& row :
             db.fetch_all("SELECT r.id, r.est_administrateur, ur.date_fin FROM utilisateurs_roles ur JOIN roles r"
                          " ON r.id = ur.role_id WHERE ur.utilisateur_id = ? AND ur.est_actif = 1"
                          " AND r.est_actif = 1",
                          {user.entier("id")})) {
            // The last day is included: with an end on 2024-05-31 the role still counts on the
            // 31st and lapses on 1 June. ISO dates compare rightly as text.
            if (!row.est_vide("date_fin") && row.texte("date_fin").substr(0, 10) < aujourdhui()) continue;
            admin = admin || row.vrai("est_administrateur");
            roles.insert(row.entier("id"));
        }
        // An administrator needs no list, as can() lets him through before looking at it. Without
        // roles there is nothing to search for.
        if (admin || roles.empty()) return;
        const auto retraits = canaux::retraits_des_roles(db, roles, canal);
        for (const auto& row : db.table("permissions p")
                                   .select("p.role_id, p.permission, r.table_name")
                                   .join("ressources r", "r.id = p.ressource_id", "INNER")
                                   .where_in("p.role_id", Params(roles.begin(), roles.end()))
                                   .get()) {
            // A permission that this program cannot read, or one without a resource, grants
            // nothing.
            const auto permission = Permission::lire(row.texte("permission"));
            const std::string ressource = row.texte("table_name");
            if (!permission || ressource.empty()) continue;
            // A withdrawal only takes what the role that carries it had given.
            if (const auto du_role = retraits.find(row.entier("role_id")); du_role != retraits.end())
                if (const auto retires = du_role->second.find(ressource); retires != du_role->second.end())
                    if (retires->second.contains(*permission) || retires->second.contains(permission->de_base())) continue;
            // Rights of several roles add up: if the channel takes VIEW from one role and another
            // role gives it untouched, the user keeps it. Withdrawing a base permission also takes
            // the variants derived from it.
            permissions[ressource].insert(*permission);
        }
    }
};

RbacSession::RbacSession() : etat_(std::make_shared<const Etat>()) {
    // The log and the audit trail lie below the rights, and ask who is at work.
    static std::once_flag nomme;
    // Once for the whole program, however many sessions are made. The functions call rbac() when
    // they are asked, so they name the user of the thread that is writing.
    std::call_once(nomme, [] {
        journal::nommer_utilisateur([] { return rbac().current_login(); });
        // An id of 0 means nobody, and becomes a null value instead of a user numbered 0.
        modeles::nommer_utilisateur([] { return rbac().user_id() ? Value(rbac().user_id()) : Value(); });
    });
}

// The copy shares the state until either session replaces its own; the other does not follow.
RbacSession::RbacSession(const RbacSession& autre) : etat_(autre.etat_.load()), langue_(autre.langue_) {}

void RbacSession::login(DatabaseWorker& db, const Row& utilisateur, std::optional<Canal> canal) {
    if (this == &de_personne()) throw std::logic_error("This thread has no session of its own: see SousSession");
    Etat etat;
    etat.user = utilisateur;
    etat.login = utilisateur.texte("login");
    // When the channel cannot be read, the session is taken for a remote one.
    etat.canal = canal ? *canal : sans_echec("droits.rbac", Canal::DISTANT, [&] { return canaux::du_poste(db); });
    try {
        etat.lire_droits(db);
    } catch (const std::exception&) {
        LOG.exception(Journal::ERREUR, "Droits illisibles : %s n'en a aucun", {etat.login});
        // The failure may come halfway, with some rights already read: they are all dropped,
        // administrator included, and the user comes in with none.
        etat.admin = false;
        etat.permissions.clear();
    }
    etat_ = std::make_shared<const Etat>(std::move(etat));
}

std::string RbacSession::revoir(DatabaseWorker& db) {
    std::shared_ptr<const Etat> etat = etat_.load();
    if (etat->user.est_vide("id")) return {};
    // The account is read afresh, so that a deletion, a closure or a new password reaches sessions
    // that are already open.
    const auto lui = db.fetch_one("SELECT * FROM utilisateurs WHERE id = ?", {etat->user["id"]});
    // The last administrator comes in although his account is closed (`identification.h`), and stays.
    const bool ferme = lui && (!lui->vrai("est_actif") || lui->vrai("est_bloque")) && droits_model::reste_un_administrateur(db);
    const char* secret = "mot_de_passe_hash";
    // Compared only if the session's row holds a hash; a row given without it proves no change.
    const bool autre_secret = lui && etat->user.contient(secret) && etat->user.texte(secret) != lui->texte(secret);
    const std::string dehors = !lui                      ? tr("Votre compte a été supprimé.")
                               : autre_secret            ? tr("Votre mot de passe a changé : connectez-vous avec le nouveau.")
                               : !ferme                  ? ""
                               : !lui->vrai("est_actif") ? tr("Ce compte est désactivé.")
                                                         : tr("Ce compte est bloqué. Contactez un administrateur.");
    // The new state is published even when he must leave. Its rights are then not read, so it
    // allows nothing that needs a permission, whatever the caller does with the message.
    Etat nouveau;
    nouveau.user = lui ? *lui : etat->user;
    nouveau.login = nouveau.user.texte("login");
    nouveau.canal = etat->canal;
    if (dehors.empty()) nouveau.lire_droits(db);
    etat_.compare_exchange_strong(etat, std::make_shared<const Etat>(std::move(nouveau)));  // who logged in meanwhile stays
    return dehors;
}

// Follows a login that was renamed during the session. Ownership is compared by login, so a record
// signed with the old name would not be recognised as his. fiches calls it before it writes
// createur_login.
std::string RbacSession::suivre(DatabaseWorker& db) {
    std::shared_ptr<const Etat> etat = etat_.load();
    if (etat->user.est_vide("id")) return etat->login;
    const std::string login = db.fetch_scalar("SELECT login FROM utilisateurs WHERE id = ?", {etat->user["id"]}).texte();
    // An account that is gone leaves the known login in place; it is for revoir to end the
    // session.
    if (login.empty() || login == etat->login) return etat->login;
    // The rights are copied as they are: only the name changes, and the roles are not read again.
    Etat nouveau = *etat;
    nouveau.login = login;
    nouveau.user.mettre("login", login);
    // Who logged in meanwhile stays.
    etat_.compare_exchange_strong(etat, std::make_shared<const Etat>(std::move(nouveau)));
    return login;
}

// For the session in which the password is changed: without the new hash, the next revoir would
// see another secret and send its user out.
void RbacSession::changer_mot_de_passe(std::string_view hash) {
    std::shared_ptr<const Etat> etat = etat_.load();
    Etat nouveau = *etat;
    nouveau.user.mettre("mot_de_passe_hash", hash);
    etat_.compare_exchange_strong(etat, std::make_shared<const Etat>(std::move(nouveau)));
}

void RbacSession::clear() {
    etat_ = std::make_shared<const Etat>();
}

/// The registers and who holds them go with their sessions, and a view with its table.
static std::string_view gouvernee_par(std::string_view ressource) {
    // These tables hold no permissions of their own in the session; can() looks them up under the
    // name returned here.
    if (ressource == "caisses" || ressource == "utilisateurs_caisses") return "sessions_caisse";
    return ressource == "view_stock_articles" ? "articles" : ressource;
}

/// Who could write these would give himself everything: administrators alone, whatever a role holds.
static bool est_aux_administrateurs(std::string_view ressource) {
    static constexpr std::string_view TABLES[] = {"utilisateurs", "roles",      "utilisateurs_roles",
                                                  "permissions",  "ressources", "droits_depots_utilisateurs"};
    return std::ranges::find(TABLES, ressource) != std::end(TABLES);
}

// Goes from the widest grant to the narrowest: administrator, right that follows from an act in
// progress, permission held, and last the variant limited to one's own records. `proprietaire` is
// the login of the record's owner; left empty, only full permissions count.
bool RbacSession::can(Ressource ressource, Permission permission, std::string_view proprietaire) const {
    const auto etat = etat_.load();
    if (etat->admin || ressource.empty()) return true;
    // A service that was allowed an act may touch the tables that go with it. This comes before
    // the tables kept for administrators, so such an act reaches them too.
    for (const auto* droit = suites; droit; droit = droit->avant_)
        if (droit->ressource_ == std::string_view(ressource)) return true;
    if (est_aux_administrateurs(ressource)) return false;
    const auto tenues = etat->permissions.find(gouvernee_par(ressource));
    if (tenues == etat->permissions.end()) return false;
    if (tenues->second.contains(permission)) return true;
    // An empty owner never matches, so a session without a login does not own the records that
    // lack a creator.
    return !proprietaire.empty() && proprietaire == etat->login && a_variante_own(ressource, permission);
}

// Tells whether a variant of the permission is held, without saying whose record it is: the caller
// must compare the owner or limit the search.
bool RbacSession::a_variante_own(Ressource ressource, Permission permission) const {
    const auto etat = etat_.load();
    if (etat->admin) return true;
    const auto tenues = etat->permissions.find(gouvernee_par(ressource));
    return tenues != etat->permissions.end() && std::any_of(tenues->second.begin(), tenues->second.end(), [&](Permission tenue) {
               // The plain permission is left out, so that holding it in full does not pass for a
               // variant.
               return tenue != permission && tenue.de_base() == permission;
           });
}

void RbacSession::exiger(Ressource ressource, Permission permission, const std::string& refus,
                         std::string_view proprietaire) const {
    if (!can(ressource, permission, proprietaire)) throw DroitRefuse(refus);
}

bool RbacSession::is_admin() const {
    return etat_.load()->admin;
}

void RbacSession::exiger_administrateur() const {
    if (!is_admin()) throw DroitRefuse(tr("Réservé à un administrateur."));
}

Row RbacSession::user() const {
    // Returned by value: the state may be replaced by another thread, and a reference into it
    // would then dangle.
    return etat_.load()->user;
}

std::string RbacSession::current_login() const {
    return etat_.load()->login;
}

std::int64_t RbacSession::user_id() const {
    return etat_.load()->user.entier("id");
}

Canal RbacSession::canal() const {
    return etat_.load()->canal;
}

RbacSession& rbac() {
    static RbacSession du_bureau;
    // A session named for this thread wins, even on the interface thread. Otherwise that thread
    // has the session of the desktop, and the others have that of nobody.
    if (designee) return *designee;
    return std::this_thread::get_id() == FIL_DE_L_INTERFACE ? du_bureau : de_personne();
}

// The session is kept by address, so it must outlive this guard. Guards nest, and must end on the
// thread that made them, in reverse order.
SousSession::SousSession(RbacSession& session) : avant_(std::exchange(designee, &session)) {
    if (!session.langue().empty()) langue_.emplace(session.langue());
}

SousSession::~SousSession() {
    designee = avant_;
}

// Links itself in front of the rights already following, and can() walks the whole chain. It must
// end in reverse order too, as the head points to this very object.
DroitQuiSuit::DroitQuiSuit(Ressource ressource) : ressource_(ressource), avant_(std::exchange(suites, this)) {}

DroitQuiSuit::~DroitQuiSuit() {
    suites = avant_;
}

bool a_un_proprietaire(std::string_view table) {
    return table == "entetes_documents" || table == "projets";
}

std::string owner_login_of(std::string_view table, const Row& fiche) {
    // Other tables give an empty owner, which can() never matches, even if they have a column of
    // that name.
    return a_un_proprietaire(table) ? fiche.texte("createur_login") : "";
}

// Adds to a search what the user may not see. The salary conditions come first and hold even for
// whoever lists the whole table; the owner's condition follows for those who may list only their
// own.
modeles::Recherche limiter_aux_permis(Ressource table, modeles::Recherche recherche) {
    if (table == "reglements") recherche.et(salaires::lisibles());
    if (table == "ecritures_comptables" && !salaires::sont_visibles()) recherche.et(salaires::ecritures_lisibles());
    // A cash movement tells of a salary through its payment or its category. COALESCE is needed:
    // NULL NOT IN (...) is not true, and movements without a payment would vanish from the list.
    if (table == "mouvements_caisse" && !salaires::sont_visibles())
        recherche.et("COALESCE(reglement_numero, '') NOT IN (SELECT r.numero FROM reglements r WHERE r.tiers_type = 'EMPLOYE')")
            .et("COALESCE(categorie, '') <> ?", {salaires::CATEGORIE});
    if (table == "audit_log" && !salaires::sont_visibles()) recherche.et("table_cible NOT IN ('reglements', 'bulletins_paie')");
    if (rbac().can(table, "LIST")) return recherche;
    const bool aux_siens = a_un_proprietaire(table) && rbac().a_variante_own(table, "LIST");
    // Without any right, a condition that is never true gives an empty result where a caller did
    // not refuse beforehand.
    return aux_siens ? recherche.et("createur_login = ?", {rbac().current_login()}) : recherche.et("1 = 0");
}

// Depots -------------------------------------------------------------------------------------------------------

std::optional<std::set<std::string>> depots_autorises(DatabaseWorker& db, DroitDepot droit) {
    // No value means that every depot is open, an empty set that none is. The two must not be
    // confused by callers.
    const auto& session = rbac();
    if (session.is_admin()) return {};
    std::set<std::string> autorises;
    if (!session.user_id()) return autorises;
    try {
        const auto droits = droits_model::droits_depots(db, session.user_id());
        // A user without a single line is not limited. One line is enough to limit him: if he has
        // only D1, and without the right asked for, the set is empty and D1 is closed too.
        if (droits.empty()) return {};
        for (const auto& [depot, tenus] : droits)
            if (tenus.contains(droit)) autorises.insert(depot);
    } catch (const std::exception&) {
        // An old base has no such table, and limits nobody. Any other trouble must not open every depot.
        const auto absente = [&] { return !db.table_exists("droits_depots_utilisateurs"); };
        // If even the search for the table fails, the answer is false, and the depots stay closed.
        if (sans_echec("droits.rbac", false, absente)) return {};
        LOG.exception(Journal::ERREUR, "Droits sur les dépôts illisibles : %s n'en a aucun", {session.current_login()});
    }
    return autorises;
}

bool peut_utiliser_depot(DatabaseWorker& db, std::string_view depot_code, DroitDepot droit) {
    const auto autorises = depots_autorises(db, droit);
    return !autorises || autorises->contains(std::string(depot_code));
}

template <typename Depots, typename Code>
static Depots garder_autorises(DatabaseWorker& db, Depots depots, DroitDepot droit, Code&& code) {
    // Without a limit the list goes back whole. The caller's function says where a depot keeps its
    // code, so choices and rows share this filter.
    if (const auto autorises = depots_autorises(db, droit))
        std::erase_if(depots, [&](const auto& depot) { return !autorises->contains(code(depot)); });
    return depots;
}

std::vector<modeles::Choix> filtrer_depots(DatabaseWorker& db, std::vector<modeles::Choix> depots, DroitDepot droit) {
    return garder_autorises(db, std::move(depots), droit, [](const modeles::Choix& depot) { return depot.valeur.texte(); });
}

std::vector<Row> filtrer_depots(DatabaseWorker& db, std::vector<Row> depots, DroitDepot droit) {
    return garder_autorises(db, std::move(depots), droit, [](const Row& depot) { return depot.texte("code"); });
}

// Projects -----------------------------------------------------------------------------------------------------

bool peut_lister_projets() {
    return rbac().can("projets", "LIST") || rbac().a_variante_own("projets", "LIST");
}

bool projets_limites_au_createur() {
    // Also true for whoever may list no project at all, so it does not replace
    // peut_lister_projets.
    return !rbac().can("projets", "LIST");
}

bool peut_voir_projet(const Row& projet) {
    const auto createur = owner_login_of("projets", projet);
    // Being allowed to list a project is enough to see it, and the owner's variants count for both
    // permissions.
    return rbac().can("projets", "VIEW", createur) || rbac().can("projets", "LIST", createur);
}

bool peut_rattacher_projet(const Row& projet) {
    // An empty row stands for no project in particular: the right to assign then decides alone,
    // without asking whether he may see it.
    return !projet.vrai("cloture") && rbac().can("projets_affectation", "LIST") && (projet.empty() || peut_voir_projet(projet));
}

bool peut_cloturer_projet(const Row& projet) {
    // Closing is a change like another: UPDATE is asked, in full or for his own project.
    return rbac().can("projets", "UPDATE", owner_login_of("projets", projet));
}

bool peut_voir_rentabilite() {
    return rbac().can("projets_rentabilite", "LIST");
}
