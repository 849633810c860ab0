/*
 * Keeps the rows of `ressources` in step with the catalogue `TOUTES`, and arranges them for
 * whoever grants rights. `synchroniser` inserts the names that the table lacks, then gives the
 * cashiers' role its first permissions. `a_accorder` goes the other way: it reads the active rows,
 * drops the excluded ones and has `grouper` lay them out in the catalogue's order. Both consult
 * `load_auth_ignore`, which reads a file of this station, so two stations on one base may create
 * and offer different resources.
 */
#include "services/droits/ressources.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/acte_libre.h"
#include "db/query_builder.h"
#include "modules/droits_model.h"
#include "modules/modeles.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <thread>

namespace ressources {

using namespace catalogue_droits;

namespace {

/// Every role that exists when this one is created may use it.
constexpr const char* OUVERTE_A_TOUS = "assistant";

const std::set<std::string>& exclues_par_defaut() {
    static const std::set<std::string> EXCLUES = [] {
        std::set<std::string> noms;
        for (const RessourceDef& r : TOUTES)
            if (r.genre == EXCLUE) noms.emplace(r.nom);
        return noms;
    }();
    return EXCLUES;
}

bool est(RessourceDef::Genre genre, std::string_view ressource) {
    const auto r = std::ranges::find(TOUTES, ressource, &RessourceDef::nom);
    return r != std::end(TOUTES) && r->genre == genre;
}

/// As it is stored: "familles_articles" gives "Familles Articles".
std::string libelle(const RessourceDef& connue) {
    // `grouper` calls this again to recognise a label that nobody has touched. Deriving it
    // otherwise would make the labels already stored look hand-written.
    if (connue.stocke) return connue.libelle;
    auto mots = decouper(connue.nom, "_");
    for (auto& mot : mots) mot = majuscules(mot.substr(0, 1)) + mot.substr(1);
    return joindre(mots, " ");
}

std::filesystem::path chemin() {
    return user_data_path("config/rbac_config.json");
}

}  // namespace

std::vector<Row> connues() {
    std::vector<Row> toutes;
    for (const RessourceDef& r : TOUTES) toutes.push_back({{"table_name", r.nom}, {"libelle", libelle(r)}});
    return toutes;
}

/// False when another station, which opens the base at the same moment, was quicker with one of them.
static bool ajouter_manquantes(DatabaseWorker& db) {
    // Ignored names count as present: no row is made for them.
    std::set<std::string> presentes = load_auth_ignore();
    for (const auto& row : db.table("ressources").select("table_name").get()) presentes.insert(row.texte("table_name"));
    auto manquantes = connues();
    std::erase_if(manquantes, [&](const Row& r) { return presentes.contains(r.texte("table_name")); });
    if (manquantes.empty()) return true;
    try {
        db.bloc([&] {
            for (Row& ressource : manquantes) {
                const std::string nom = ressource.texte("table_name");
                ressource.mettre({{"code", premiers_caracteres(nom, 50)}, {"owner_field", "createur_login"}, {"est_actif", 1}});
                const Value id = db.insert("ressources", ressource);
                if (nom != OUVERTE_A_TOUS) continue;
                for (const auto& role : db.table("roles").select("id").get())
                    db.insert("permissions", {{"role_id", role["id"]}, {"ressource_id", id}, {"permission", "LIST"}});
            }
        });
    } catch (const ErreurBase& e) {
        // A duplicate means that the names read above are out of date; the caller starts again
        // from a fresh reading. Other errors go up.
        if (e.genre != ErreurBase::DOUBLON) throw;
        return false;
    }
    return true;
}

/// The supplied role of the cashiers sells, as long as nobody has said what it may do.
static void garnir_caissier(DatabaseWorker& db) {
    // The right on `OUVERTE_A_TOUS` is left out of the test because `ajouter_manquantes` hands it
    // to the roles by itself; counted, it would make an untouched role look configured.
    const auto role = db.fetch_one(
        "SELECT id FROM roles WHERE code = 'CAISSIER' AND NOT EXISTS (SELECT 1 FROM permissions p"
        " JOIN ressources s ON s.id = p.ressource_id WHERE p.role_id = roles.id AND s.table_name <> ?)",
        {OUVERTE_A_TOUS});
    const Value vente = db.fetch_scalar("SELECT id FROM ressources WHERE table_name = 'tickets_pos'");
    if (role && !vente.est_null()) droits_model::definir_permissions(db, role->entier("id"), vente.entier(), {"LIST", "CREATE"});
}

void synchroniser(DatabaseWorker& db) {
    const ActeLibre acte;
    // Five tries at most, each followed by 100 ms when it fails, so half a second of waiting in
    // the worst case.
    for (int essai = 0; essai < 5 && !ajouter_manquantes(db); ++essai)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    sans_echec("droits.ressources", [&] { garnir_caissier(db); });  // another station may do it too
}

bool est_acte(std::string_view ressource) {
    return est(ACTE, ressource);
}

std::vector<Groupe> a_accorder(DatabaseWorker& db) {
    auto rows = db.table("ressources").where("est_actif", "=", 1).get();
    const auto exclues = load_auth_ignore();
    std::erase_if(rows, [&](const Row& r) {
        const std::string nom = r.texte("table_name");
        return exclues.contains(nom) || est(SANS_EFFET, nom);
    });
    return grouper(rows);
}

std::vector<Groupe> grouper(const std::vector<Row>& ressources) {
    std::map<std::string, Row> restantes;  // by name
    for (const auto& r : ressources) restantes.emplace(r.texte("table_name"), r);
    std::vector<Groupe> groupes;
    for (const RessourceDef& connue : TOUTES)
        if (auto noeud = restantes.extract(std::string(connue.nom))) {
            // Compared with the last group alone, so the catalogue must keep the entries of a
            // group together: A, A, B gives two groups, but A, B, A would give three. A group none
            // of whose resources was passed in doesn't appear.
            if (groupes.empty() || groupes.back().libelle != connue.groupe) groupes.push_back({connue.groupe, {}});
            Row& ressource = groupes.back().ressources.emplace_back(std::move(noeud.mapped()));
            // A label that an administrator wrote stays.
            if (connue.libelle && ressource.texte("libelle") == libelle(connue)) ressource.mettre("libelle", connue.libelle);
        }
    if (restantes.empty()) return groupes;
    Groupe autres{a_traduire("Autres"), {}};
    for (auto& [nom, ressource] : restantes) autres.ressources.push_back(std::move(ressource));
    std::stable_sort(autres.ressources.begin(), autres.ressources.end(),
                     [](const Row& a, const Row& b) { return comparer(a.texte("libelle"), b.texte("libelle")) < 0; });
    groupes.push_back(std::move(autres));
    return groupes;
}

// The file's list replaces the default one and isn't added to it: an empty list excludes nothing.
// The default serves when the file is missing, can't be parsed or lacks the key.
std::set<std::string> load_auth_ignore() {
    return sans_echec("droits.ressources", exclues_par_defaut(), [] {
        const auto contenu = fichiers::lire(chemin());
        if (!contenu) return exclues_par_defaut();
        return nlohmann::json::parse(*contenu).value("auth_ignore", exclues_par_defaut());
    });
}

void save_auth_ignore(const std::set<std::string>& tables) {
    fichiers::ecrire(chemin(), nlohmann::json{{"auth_ignore", tables}}.dump(2));
}

}  // namespace ressources
