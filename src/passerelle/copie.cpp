/*
 * Builds what phones read from the base: the server's identity, the user's abilities, pages of
 * reference tables, and stock quantities. The list TABLES drives the copy: it ties the name a
 * phone uses to a table, a key, columns to hold back and the rights needed. `page` looks a table
 * up there, checks the right, reads whole or since a moment, and strips the columns; `ligne`
 * strips a single row in the same way, so both give one shape. Stock goes by its own path, with
 * checks on the module and the depot.
 */
#include "passerelle/copie.h"

#include "base/dates.h"
#include "config/version.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "passerelle/appareils.h"
#include "passerelle/fiches_mobiles.h"
#include "passerelle/operations.h"
#include "services/caisse/caissiers.h"
#include "services/documents/documents_recus.h"
#include "services/documents/lignes_recues.h"
#include "services/droits/couts.h"
#include "services/societe/modules_optionnels.h"
#include "services/tarification/tarifs_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace copie {
namespace {

constexpr const char* NOM = "passerelle.copie";
constexpr std::chrono::minutes MARGE_HORLOGES{15};  // read again rather than missed

// One table that phones may copy. The entries below are filled by position, so a field added in
// the middle would shift them.
struct TableCopiee {
    const char* nom;
    const char* table;
    const char* cle = "code";                 // sent as the list of what still exists; null for none
    std::vector<std::string_view> sans = {};  // columns that never leave
    std::vector<Ressource> ressources = {};   // LIST on the first, or CREATE on the second; free when empty
};
// A table absent from this list cannot be asked for. The two with a null key never send a list of
// codes, and the tax links go by `id` as they have no code. Somebody who may create tickets can
// read articles and clients, but suppliers need the LIST right on them.
const std::vector<TableCopiee> TABLES = {
    {"societe", "parametres_societe", nullptr, {"logo_chemin", "dossier_fichiers", "repertoire_fichiers"}},
    {"options", "options_logiciel", nullptr},
    {"depots", "depots"},
    {"familles", "familles_articles"},
    {"unites", "unites_mesure"},
    {"taxes", "types_taxes"},
    {"taxes_articles", "taxes_articles", "id"},
    {"taxes_familles", "taxes_familles", "id"},
    {"modes_paiement", "modes_paiement"},
    {"categories_depenses", "categories_depenses"},
    {"caisses", "caisses"},
    {"articles", "articles", "code", {}, {"articles", "tickets_pos"}},
    {"clients", "clients", "code", {"encours_actuel"}, {"clients", "tickets_pos"}},
    {"fournisseurs", "fournisseurs", "code", {"encours_actuel"}, {"fournisseurs"}},
};

// The resources whose rights are told to phones by `droits`. It does not decide what a phone may
// do: the checks are made again when it asks.
constexpr Ressource RESSOURCES[] = {"articles",
                                    "familles_articles",
                                    "clients",
                                    "fournisseurs",
                                    "depots",
                                    "tickets_pos",
                                    "mouvements_stock",
                                    "saisie_inventaire",
                                    "reglements",
                                    "depenses",
                                    "entetes_documents",
                                    "sessions_caisse",
                                    "remise_libre",
                                    "modes_paiement",
                                    "types_taxes",
                                    "param_options",
                                    "parametres_societe",
                                    "categories_depenses",
                                    "dashboard_kpis",
                                    "rapports_ventes"};
constexpr Permission PERMISSIONS[] = {"LIST", "VIEW", "CREATE", "UPDATE", "DELETE"};

// Searches by the phone's name, not the table's: "taxes" is found, "types_taxes" is not. The
// pointer leads into TABLES, which is constant, so it stays valid; it is null for an unknown name.
const TableCopiee* trouver(std::string_view nom) {
    const auto t = std::ranges::find(TABLES, nom, [](const TableCopiee& t) { return std::string_view(t.nom); });
    return t == TABLES.end() ? nullptr : &*t;
}

/// A seller sees what he sells, and to whom.
bool peut_lire(const std::vector<Ressource>& ressources) {
    // With a single resource, first and last are the same one. Without the test on the size, the
    // CREATE right on suppliers would be enough to read them all.
    return ressources.empty() || rbac().can(ressources.front(), "LIST") ||
           (ressources.size() > 1 && rbac().can(ressources.back(), "CREATE"));
}

// Adds the columns fixed in TABLES to those `colonnes_cachees` gives for the table. Rows sent to
// phones from the copied tables must go through this list.
std::vector<std::string_view> colonnes_tues(const TableCopiee& table) {
    std::vector<std::string_view> sans = colonnes_cachees(table.table);
    sans.insert(sans.end(), table.sans.begin(), table.sans.end());
    return sans;
}

std::string version_schema(DatabaseWorker& db) {
    return sans_echec(NOM, std::string(),
                      [&] { return db.fetch_scalar("SELECT version FROM schema_version WHERE id = 1").texte(); });
}

Json droits() {
    Json droits = Json::object();
    for (const Ressource ressource : RESSOURCES) {
        // A resource without any right still appears, with an empty list, so a phone can tell
        // "nothing allowed" from "not known here".
        Json& accordes = droits[std::string(ressource)] = Json::array();
        for (const Permission permission : PERMISSIONS)
            if (rbac().can(ressource, permission)) accordes.push_back(permission.code());
    }
    return droits;
}

Json depots(DatabaseWorker& db) {
    Json visibles = Json::array();
    // A depot whose `est_actif` is null counts as active. The filter by user comes after the
    // query, on the rows it returned.
    for (const Row& d : filtrer_depots(db, db.fetch_all("SELECT code, libelle, est_par_defaut FROM depots"
                                                        " WHERE COALESCE(est_actif, 1) = 1 ORDER BY " +
                                                        db.ordre_expr("depots", "libelle"))))
        visibles.push_back(
            {{"code", d.texte("code")}, {"libelle", d.texte("libelle")}, {"est_par_defaut", d.vrai("est_par_defaut")}});
    return visibles;
}

template <typename Liste, typename Fonction>
Json liste(const Liste& elements, Fonction&& objet) {
    // Starts as an array so that no elements give [] and not null.
    Json sortie = Json::array();
    for (const auto& element : elements) sortie.push_back(objet(element));
    return sortie;
}

}  // namespace

Json sante(DatabaseWorker& db) {
    return {
        {"version_api", VERSION_API},   {"version_protocole", VERSION_PROTOCOLE}, {"version_logiciel", APP_VERSION},
        {"schema", version_schema(db)}, {"societe", appareils::nom_societe(db)},  {"instant_serveur", db.maintenant_serveur()}};
}

// Gathers what a phone needs to shape its screens for this user: depots, tills, modules, rights,
// accepted operations and fields. The tills and document types are read through `sans_echec` with
// an empty list to fall back on, so trouble there does not cost the phone the whole answer.
Json capacites(DatabaseWorker& db, const Contexte& contexte) {
    // Kept in a variable on purpose: a temporary would end on this line, before the questions
    // about modules that follow.
    const modules_optionnels::LectureGroupee lecture(db);
    // The qualifier is needed, because the variable being declared already hides the function of
    // the same name.
    const Json depots = copie::depots(db);
    const Row options = modules_optionnels::options_base(db);
    Json modules = Json::array();
    for (const Module module : modules_optionnels::modules_ouverts(db)) modules.push_back(modules_optionnels::code(module));
    // Sorted so that the same modules give the same answer, whatever order they are found in.
    std::sort(modules.begin(), modules.end());
    Json champs = {{"entete", documents_recus::CHAMPS}, {"ligne", lignes_recues::CHAMPS}};
    // Adds the fields of each kind of record under its table name, beside "entete" and "ligne".
    for (const auto& genre : fiches_mobiles::GENRES) champs[genre.table] = genre.champs;

    return {{"peut_ecrire", true},
            {"plusieurs_depots", depots.size() > 1},
            {"depots", depots},
            {"caisses",
             sans_echec(NOM, Json::array(),
                        [&] {
                            return liste(caissiers::caisses_utilisables(db), [](const caissiers::Caisse& c) -> Json {
                                return {{"id", c.id}, {"code", c.code}, {"libelle", c.libelle}, {"depot_code", c.depot_code}};
                            });
                        })},
            {"caisse_id", json::valeur(contexte.appareil["caisse_id"])},
            {"modules", modules},
            {"est_admin", rbac().is_admin()},
            {"droits", droits()},
            {"lots", db.fetch_one("SELECT id FROM articles WHERE gere_lots = 1").has_value()},
            {"regime_taxes", options.texte("regime_taxes")},
            {"decimales_montant", societe_model::decimales_montant(db)},
            {"schema", version_schema(db)},
            {"distant", contexte.distant},
            {"canal", contexte.distant ? appareils::DISTANT : appareils::LAN},
            {"version_protocole", VERSION_PROTOCOLE},
            {"operations", operations::disponibles(db)},
            {"documents", sans_echec(NOM, Json::array(),
                                     [&] {
                                         return liste(documents_service::types_offerts(db),
                                                      [](const documents_service::TypeOffert& t) -> Json {
                                                          return {{"code", t.code},
                                                                  {"libelle", t.libelle},
                                                                  {"vente", t.vente},
                                                                  {"accepte_reglement", t.accepte_reglement}};
                                                      });
                                     })},
            {"champs", champs}};
}

// Sends one page of a table. The answer says whether another page follows, whether the copy is
// whole ("complet"), and the server's instant to give back as `modifie_depuis` next time.
Json page(DatabaseWorker& db, const Demande& demande) {
    const TableCopiee* table = trouver(demande.table);
    if (!table) throw ErreurMetier::introuvable(tr("Table inconnue : {table}.", {{"table", demande.table}}));
    if (!peut_lire(table->ressources)) throw ErreurMetier::droit(tr("Vous n'avez pas accès à ces fiches."));
    const std::int64_t numero = std::max<std::int64_t>(demande.page, 1);
    // A size of 0 means the maximum, 500. Others are brought within bounds: -3 becomes 1, and 9000
    // becomes 500.
    const std::int64_t taille = demande.taille ? std::clamp<std::int64_t>(demande.taille, 1, TAILLE_MAX) : TAILLE_MAX;
    // Taken before the rows are read. A row changed during the reading is then later than this
    // instant, and the next request finds it; an instant taken afterwards could miss it.
    const std::string maintenant = db.maintenant_serveur();

    const bool depuis = !demande.modifie_depuis.empty();
    // The moment is compared with dates as text, so its shape must be exact. "2024-05-01 10:00:00"
    // passes; the same with a T in the middle does not.
    if (depuis &&
        (demande.modifie_depuis.size() != 19 || demande.modifie_depuis[10] != ' ' || !lire_instant(demande.modifie_depuis)))
        throw ErreurMetier::saisie(tr("modifie_depuis : date attendue AAAA-MM-JJ HH:MM:SS."), "modifie_depuis", "date");
    // A table that does not date its changes cannot be filtered, so it is sent whole and the
    // answer says so in "complet".
    const bool partielle = depuis && db.column_exists(table->table, "date_modification");
    QueryBuilder lecture = db.table(table->table);
    if (partielle) {
        const char* creation = db.column_exists(table->table, "date_creation") ? "date_creation, " : "";
        // Asked for changes since 10:00:00, this looks from 09:45:00. A row never modified is
        // judged by its creation date where that column exists; without any date it becomes an
        // empty text, which sorts before every moment and is left out.
        lecture.where_raw("COALESCE(date_modification, " + std::string(creation) + "'') >= ?",
                          {sessions::decaler(demande.modifie_depuis, -MARGE_HORLOGES)});
    }
    // One row more than the page is read, to learn whether another follows without counting the
    // table. Page 3 of 500 skips 1000 rows and reads up to 501; the extra one is dropped. The
    // order by `id` keeps pages from overlapping.
    auto lignes = lecture.order_by("id").limit(taille + 1).offset((numero - 1) * taille).get();
    const bool suivant = static_cast<std::int64_t>(lignes.size()) > taille;
    if (suivant) lignes.pop_back();

    if (demande.table == "articles") {  // phones know no price category
        Params codes;
        for (const Row& article : lignes) codes.push_back(article["code"]);
        // Prepared for all the codes of the page, and alive during the loop that asks for a price
        // article by article.
        const LecturesGroupees lectures(db, codes);
        for (Row& article : lignes) article.mettre("prix_vente_ht", tarifs_service::prix_demande_ht(db, article));
    }
    const auto sans = colonnes_tues(*table);
    Json reponse = {{"table", demande.table},
                    {"page", numero},
                    {"suivant", suivant},
                    {"complet", !partielle},
                    {"instant_serveur", maintenant},
                    {"lignes", liste(lignes, [&](const Row& ligne) { return json::ligne(ligne, sans); })}};
    // Rows that were deleted cannot show up among the changes, so a partial copy also carries
    // every key still present. The first page alone has them, since they cover the whole table and
    // not just the page.
    if (partielle && numero == 1 && table->cle) {
        Json& codes = reponse["codes"] = Json::array();
        db.parcourir("SELECT " + std::string(table->cle) + " FROM " + table->table, {}, [&](const Row& ligne) {
            codes.push_back(json::valeur(ligne.valeur(0)));
            return true;
        });
    }
    return reponse;
}

// `table` must be a name listed in TABLES: the result of `trouver` is used without a test.
Json ligne(std::string_view table, const Row& fiche) {
    return json::ligne(fiche, colonnes_tues(*trouver(table)));
}

// Returns quantities by article code for one depot. Three conditions come first: the stock module
// is open, the user may read articles or create tickets, and the depot is one he may use.
Json stock(DatabaseWorker& db, const std::string& depot_code, const std::vector<std::string>& articles) {
    if (!modules_optionnels::stock_ouvert(db)) throw ErreurMetier::module_ferme(tr("La gestion de stock n'est pas ouverte."));
    if (!peut_lire(trouver("articles")->ressources)) throw ErreurMetier::droit(tr("Vous n'avez pas accès au stock."));
    if (depot_code.empty() || !peut_utiliser_depot(db, depot_code))
        throw ErreurMetier::droit(tr("Dépôt {code} non autorisé.", {{"code", depot_code}}));
    QueryBuilder lecture =
        db.table("view_stock_par_depot").select("code_article, stock_disponible").where("code_depot", "=", depot_code);
    Params codes;
    // Empty codes are skipped, and those past the first 500 are ignored without an error. When
    // none remains, no filter is added and the whole depot is returned.
    for (const std::string& code : articles)
        if (!code.empty() && static_cast<std::int64_t>(codes.size()) < TAILLE_MAX) codes.push_back(code);
    if (!codes.empty()) lecture.where_in("code_article", codes);
    // An article without a row in the view is absent from the answer, not given as zero.
    Json quantites = Json::object();
    for (const Row& l : lecture.get()) json::ajouter(quantites, l["code_article"].vue(), l.reel("stock_disponible"));
    return {{"depot_code", depot_code}, {"quantites", quantites}};
}

}  // namespace copie
