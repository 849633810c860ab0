#pragma once
// What the user at work may do. Services and screens ask `rbac()` and need not know who answers. The interface thread
// has the session of the user at the desk. Any other has none, and no right, until it says for whom it works:
//
//     fil_ = lancer_fil("recherche", [&session = rbac()](std::stop_token) { const SousSession pour(session); … });
//
// The request of a phone logs in a session of its own, and works under it. What the program does for itself (upgrades,
// backups, timers) asks for no right.
//
//     if (rbac().can("clients", "CREATE")) …
//     rbac().exiger("reglements", "UPDATE", tr("Vous n'avez pas le droit d'annuler un règlement."));
//
// A resource is the name of a table, or of a screen or an action that has none.

#include "config/permissions.h"
#include "db/base_model.h"
#include "services/droits/canaux.h"

#include <atomic>

/// The user lacks a right. The message is ready to show.
class DroitRefuse : public ErreurMetier {
public:
    explicit DroitRefuse(const std::string& message) : ErreurMetier(droit(message)) {}
    /// In the usual words.
    explicit DroitRefuse(Permission permission);
};

/// The rights of one user, read once at his login. Any thread may ask while another logs in.
class RbacSession {
public:
    RbacSession();
    /// The same user, with the rights that he has now.
    RbacSession(const RbacSession& autre);

    /// Reads the rights of a row of `utilisateurs`, by the channel of this station unless told another. Never fails:
    /// when they can't be read, the user has none.
    void login(DatabaseWorker& db, const Row& utilisateur, std::optional<Canal> canal = {});
    void clear();
    /// Reads his account and his rights again: what was taken away at another station is gone here too. Gives the reason when he
    /// may work no more, ready to show; he has no right left then. Throws when the base can't be read, and changes nothing.
    std::string revoir(DatabaseWorker& db);
    /// His login as the base has it now, from here on that of the session too: he or somebody else may have changed it.
    std::string suivre(DatabaseWorker& db);
    /// He has chosen another password here: `revoir` puts out whoever came in with the former one, and not him.
    void changer_mot_de_passe(std::string_view hash);

    /// May he do this? `proprietaire`, the login of who made the record, lets a right on one's own records count.
    /// An empty resource lies outside rights: everybody may.
    bool can(Ressource ressource, Permission permission, std::string_view proprietaire = {}) const;
    /// Has he this permission at least on the records that he made? A list then shows him those alone.
    bool a_variante_own(Ressource ressource, Permission permission) const;
    /// Throws DroitRefuse with this message when he may not.
    void exiger(Ressource ressource, Permission permission, const std::string& refus, std::string_view proprietaire = {}) const;

    bool is_admin() const;
    void exiger_administrateur() const;
    /// The row of the user, empty when nobody is logged in; his login and his key.
    Row user() const;
    std::string current_login() const;
    std::int64_t user_id() const;
    Canal canal() const;

    /// What is said to him, in another language than the station's. Before a thread works for him.
    void parler(std::string langue) { langue_ = std::move(langue); }
    const std::string& langue() const { return langue_; }

private:
    struct Etat;
    std::atomic<std::shared_ptr<const Etat>> etat_;
    std::string langue_;
};

RbacSession& rbac();

/// While one lives, this thread works for that session: `rbac()` is it, and `tr` speaks its language. They nest.
class SousSession {
public:
    explicit SousSession(RbacSession& session);
    ~SousSession();
    SousSession(const SousSession&) = delete;
    SousSession& operator=(const SousSession&) = delete;

private:
    RbacSession* avant_;
    std::optional<langues::Portee> langue_;
};

/// While one lives, this thread may do whatever an act needs that the user was allowed to begin: the invoice of a ticket follows
/// from the right to sell. For the writing alone; nothing that he chooses happens meanwhile.
class DroitQuiSuit {
public:
    explicit DroitQuiSuit(Ressource ressource);
    ~DroitQuiSuit();
    DroitQuiSuit(const DroitQuiSuit&) = delete;
    DroitQuiSuit& operator=(const DroitQuiSuit&) = delete;

private:
    friend class RbacSession;
    const std::string_view ressource_;
    const DroitQuiSuit* const avant_;
};

/// Documents and projects have an owner; others, nobody.
bool a_un_proprietaire(std::string_view table);
/// Who made a record of `table`, for the rights on one's own.
std::string owner_login_of(std::string_view table, const Row& fiche);
/// Narrows a search in `table` to what he may list: all of it, the records that he made, or none.
modeles::Recherche limiter_aux_permis(Ressource table, modeles::Recherche recherche = {});

// Depots: read at each call. An administrator, and a user to whom no depot right was ever given, use them all -----

/// Where he holds this right; nothing when he may use all depots.
std::optional<std::set<std::string>> depots_autorises(DatabaseWorker& db, DroitDepot droit = "CONSULTATION");
/// For what a choice list did not filter: a stored value, a code typed by hand.
bool peut_utiliser_depot(DatabaseWorker& db, std::string_view depot_code, DroitDepot droit = "CONSULTATION");
/// Those he may use, in their order: choices whose value is the code of a depot, or rows with a column `code`.
std::vector<modeles::Choix> filtrer_depots(DatabaseWorker& db, std::vector<modeles::Choix> depots,
                                           DroitDepot droit = "CONSULTATION");
std::vector<Row> filtrer_depots(DatabaseWorker& db, std::vector<Row> depots, DroitDepot droit = "CONSULTATION");

// Projects: `projet` is a row of the table, or empty to ask in general --------------------------------------------

bool peut_lister_projets();
/// He sees only the projects that he made.
bool projets_limites_au_createur();
bool peut_voir_projet(const Row& projet = {});
/// Attach documents to it or take them away; never once it is closed.
bool peut_rattacher_projet(const Row& projet = {});
/// Close it, or open it again.
bool peut_cloturer_projet(const Row& projet = {});
bool peut_voir_rentabilite();
