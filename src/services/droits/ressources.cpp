#include "services/droits/ressources.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/catalogue_navigation.h"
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

namespace {

struct Connue {
    Ressource nom;
    const char* libelle = nullptr;   // stored with the resource; else made from the name
    const char* en_clair = nullptr;  // what people read instead of a made one
};
struct GroupeConnu {
    const char* libelle;
    std::vector<Connue> ressources;
    std::set<std::string_view> groupes_lateraux = {};  // what their screens need beside these stands here too
};

// clang-format off
const std::vector<GroupeConnu> DECLAREES = {
    {a_traduire("Ventes & clients"), {
        {"clients"}, {"categories_tiers", {}, a_traduire("Catégories de tiers")},
        {"entetes_documents", {}, a_traduire("Devis, factures, bons…")}, {"lignes_documents"},
        {"tarifs", {}, a_traduire("Tarifs")},
        {"tarifs_articles", {}, a_traduire("Tarifs — prix des articles")},
        {"tarifs_clients", {}, a_traduire("Tarifs — propres à un client")}, {"types_tarifs", a_traduire("Types de tarifs")},
        {"promotions"}, {"promotions_articles", {}, a_traduire("Promotions — articles")},
        {"promotions_familles", {}, a_traduire("Promotions — familles")},
        {"remise_libre", a_traduire("Remise libre (au-delà du plafond client)")}},
        {"COMMERCIAL"}},
    {a_traduire("Achats & fournisseurs"), {
        {"fournisseurs"}, {"depenses", {}, a_traduire("Dépenses")},
        {"categories_depenses", a_traduire("Catégories de dépenses")}},
        {"ACHATS", "DEPENSES"}},
    {a_traduire("Règlements & caisse"), {
        {"reglements", {}, a_traduire("Paiements reçus et émis")},
        {"affectations_reglements", {}, a_traduire("Paiements — affectations")},
        {"modes_paiement", a_traduire("Modes de paiement")},
        {"conditions_reglement", a_traduire("Conditions de règlement")},
        {"sessions_caisse", a_traduire("Caisses — gestion & sessions")},
        {"caisses", {}, a_traduire("Caisses")},
        {"mouvements_caisse", {}, a_traduire("Caisses — mouvements d'argent")},
        {"ecarts_caisse", {}, a_traduire("Caisses — écarts de comptage")},
        {"utilisateurs_caisses", {}, a_traduire("Caisses — caissiers attitrés")},
        {"tickets_pos", a_traduire("Point de vente — tickets de caisse")}},
        {"POS"}},
    {a_traduire("Articles & stock"), {
        {"articles"}, {"familles_articles", {}, a_traduire("Familles d'articles")},
        {"articles_composes", {}, a_traduire("Articles composés")}, {"stocks"},
        {"mouvements_stock", {}, a_traduire("Mouvements de stock")},
        {"lots_articles", {}, a_traduire("Lots et péremption")}, {"depots", {}, a_traduire("Dépôts")},
        {"emplacements_depot", {}, a_traduire("Emplacements des dépôts")},
        {"unites_mesure", a_traduire("Unités de mesure")}, {"conditionnements", a_traduire("Conditionnements")},
        {"saisie_inventaire", a_traduire("Saisir inventaire")},
        {"impression_inventaire", a_traduire("Imprimer inventaire")}},
        {"STOCK"}},
    {a_traduire("Comptabilité & taxes"), {
        {"plan_comptable", {}, a_traduire("Plan comptable")},
        {"ecritures_comptables", a_traduire("Écritures comptables (journaux, balances)")},
        {"exercices_comptables", a_traduire("Exercices comptables")},
        {"categories_comptables", a_traduire("Catégories comptables")}, {"types_taxes", a_traduire("Types de taxes")},
        {"taxes_articles", {}, a_traduire("Taxes des articles")},
        {"taxes_familles", {}, a_traduire("Taxes des familles d'articles")},
        {"taxes_lignes_documents", {}, a_traduire("Taxes des lignes de documents")}},
        {"COMPTABILITE"}},
    {a_traduire("Paie & RH"), {
        {"employes", {}, a_traduire("Employés")}, {"departements", {}, a_traduire("Départements")},
        {"postes", {}, a_traduire("Postes de travail")}, {"profils", a_traduire("Profils métier des employés")},
        {"bulletins_paie", {}, a_traduire("Bulletins de paie")}, {"lignes_bulletin_paie"},
        {"rubriques_paie", a_traduire("Rubriques de paie")}},
        {"RH"}},
    {a_traduire("Projets"), {
        {"projets", a_traduire("Projets")},
        {"projets_affectation", a_traduire("Projets — rattacher / détacher des pièces")},
        {"projets_rentabilite", a_traduire("Projets — récapitulatif financier (marge)")}}},
    {a_traduire("Abonnements"), {
        {"abonnements", a_traduire("Abonnements (vente et achat)")},
        {"abonnements_options", a_traduire("Abonnements — options du module")},
        {"abonnements_rupture", a_traduire("Abonnements — rompre un engagement")}},
        {"ABONNEMENTS"}},
    {a_traduire("Rapports & tableau de bord"), {
        {"dashboard_kpis", a_traduire("Tableau de bord — indicateurs")},
        {"rapports_ventes", {}, a_traduire("Rapports sur les ventes")},
        {"rapports_achats", {}, a_traduire("Rapports sur les achats")},
        {"rapports_finances", {}, a_traduire("Rapports financiers")},
        {"rapports_clients", {}, a_traduire("Rapports sur les clients")},
        {"rapports_fournisseurs", {}, a_traduire("Rapports sur les fournisseurs")},
        {"assistant", a_traduire("Assistant virtuel (Nilo)")}}},
    {a_traduire("Mobile"), {
        {"mobile_reseau_local", a_traduire("Mobile — connexion sur le réseau local")},
        {"mobile_distant", a_traduire("Mobile — connexion à distance")}}},
    {a_traduire("Paramètres"), {
        {"parametres_societe", a_traduire("Paramètres — Société")},
        {"parametres_numerotation", a_traduire("Paramètres — Numérotation")}, {"options_logiciel"},
        {"param_commercial", a_traduire("Paramètres — onglet Commercial")},
        {"param_options", a_traduire("Paramètres — onglet Options")},
        {"param_sauvegarde", a_traduire("Paramètres — onglet Sauvegarde")},
        {"param_traduction", a_traduire("Paramètres — onglet Traduction (Tradolis)")}}},
    {a_traduire("Base & administration"), {
        {"creation_base", {}, a_traduire("Créer une base de données")},
        {"ouverture_base", {}, a_traduire("Ouvrir une autre base de données")},
        {"sauvegarde_base", {}, a_traduire("Sauvegarder la base")},
        {"restauration_base", {}, a_traduire("Restaurer une sauvegarde")},
        {"import_donnees", {}, a_traduire("Importer des données")},
        {"export_donnees", {}, a_traduire("Exporter des données")},
        {"verification_base", {}, a_traduire("Vérifier la base")},
        {"conversion_base", {}, a_traduire("Convertir une ancienne base")},
        {"donnees_demo", a_traduire("Charger des données de démo")},
        {"purge_donnees", a_traduire("Purger stocks et factures")}, {"utilisateurs"}, {"roles"}, {"permissions"},
        {"ressources"}, {"utilisateurs_roles"}, {"sessions_utilisateurs"}, {"audit_log"}, {"statuts_documents"},
        {"types_documents"}}},
};
// clang-format on

/// With what the screens and commands of the program need beside them.
const std::vector<GroupeConnu>& groupes_connus() {
    static const std::vector<GroupeConnu> GROUPES = [] {
        std::vector<GroupeConnu> groupes = DECLAREES;
        std::set<std::string_view> connues;
        for (const auto& groupe : DECLAREES)
            for (const auto& ressource : groupe.ressources) connues.insert(ressource.nom);
        for (const auto& entree : catalogue_navigation::entrees()) {
            if (!entree.droit || entree.droit->ressource.empty() || !connues.insert(entree.droit->ressource).second) continue;
            if (!modeles::par_table(entree.droit->ressource))
                throw std::logic_error("Neither a table nor a declared resource: " + std::string(entree.droit->ressource));
            const auto* lateral = catalogue_navigation::groupe_de(entree);
            const auto place = std::ranges::find_if(
                groupes, [&](const GroupeConnu& g) { return lateral && g.groupes_lateraux.contains(lateral->cle); });
            (place == groupes.end() ? groupes.back() : *place).ressources.push_back({entree.droit->ressource, entree.titre});
        }
        for (const auto nom : RESSOURCES_CONNUES)
            if (!connues.contains(nom)) throw std::logic_error("No role can be given the right on " + std::string(nom));
        return groupes;
    }();
    return GROUPES;
}

/// No screen or service asks for a right on these.
const std::set<std::string> NON_APPLIQUEES = {"stocks", "utilisateurs", "lignes_documents", "options_logiciel",
                                              "lignes_bulletin_paie"};
/// Every role that exists when this one is created may use it.
constexpr const char* OUVERTE_A_TOUS = "assistant";

const std::set<std::string> AUTH_IGNORE_DEFAUT = {"audit_log",         "ressources",         "roles",
                                                  "permissions",       "utilisateurs_roles", "sessions_utilisateurs",
                                                  "statuts_documents", "types_documents"};

/// "familles_articles" gives "Familles Articles".
std::string libelle(const Connue& connue) {
    if (connue.libelle) return connue.libelle;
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
    for (const auto& groupe : groupes_connus())
        for (const auto& connue : groupe.ressources)
            toutes.push_back({{"table_name", connue.nom.nom()}, {"libelle", libelle(connue)}});
    return toutes;
}

/// False when another station, which opens the base at the same moment, was quicker with one of them.
static bool ajouter_manquantes(DatabaseWorker& db) {
    std::set<std::string> presentes = load_auth_ignore();
    for (const auto& row : db.table("ressources").select("table_name").get()) presentes.insert(row.texte("table_name"));
    auto manquantes = connues();
    std::erase_if(manquantes, [&](const Row& r) { return presentes.contains(r.texte("table_name")); });
    if (manquantes.empty()) return true;
    try {
        db.bloc([&] {
            for (Row& ressource : manquantes) {
                const std::string nom = ressource.texte("table_name");
                ressource.completer(
                    {{"code", premiers_caracteres(nom, 50)}, {"owner_field", "createur_login"}, {"est_actif", 1}});
                const Value id = db.insert("ressources", ressource);
                if (nom != OUVERTE_A_TOUS) continue;
                for (const auto& role : db.table("roles").select("id").get())
                    db.insert("permissions", {{"role_id", role["id"]}, {"ressource_id", id}, {"permission", "LIST"}});
            }
        });
    } catch (const ErreurBase& e) {
        if (e.genre != ErreurBase::DOUBLON) throw;
        return false;
    }
    return true;
}

/// The supplied role of the cashiers sells, as long as nobody has said what it may do.
static void garnir_caissier(DatabaseWorker& db) {
    const auto role = db.fetch_one(
        "SELECT id FROM roles WHERE code = 'CAISSIER' AND NOT EXISTS (SELECT 1 FROM permissions p"
        " JOIN ressources s ON s.id = p.ressource_id WHERE p.role_id = roles.id AND s.table_name <> ?)",
        {OUVERTE_A_TOUS});
    const Value vente = db.fetch_scalar("SELECT id FROM ressources WHERE table_name = 'tickets_pos'");
    if (role && !vente.est_null()) droits_model::definir_permissions(db, role->entier("id"), vente.entier(), {"LIST", "CREATE"});
}

void synchroniser(DatabaseWorker& db) {
    const ActeLibre acte;
    for (int essai = 0; essai < 5 && !ajouter_manquantes(db); ++essai)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    sans_echec("droits.ressources", [&] { garnir_caissier(db); });  // another station may do it too
}

bool est_acte(std::string_view ressource) {
    static constexpr Ressource ACTES[] = {
        "remise_libre",        "saisie_inventaire", "impression_inventaire", "projets_affectation", "abonnements_rupture",
        "creation_base",       "ouverture_base",    "sauvegarde_base",       "restauration_base",   "import_donnees",
        "export_donnees",      "verification_base", "conversion_base",       "donnees_demo",        "purge_donnees",
        "mobile_reseau_local", "mobile_distant"};
    return std::ranges::find(ACTES, ressource, &Ressource::nom) != std::end(ACTES);
}

std::vector<Groupe> a_accorder(DatabaseWorker& db) {
    auto rows = db.table("ressources").where("est_actif", "=", 1).get();
    const auto exclues = load_auth_ignore();
    std::erase_if(rows, [&](const Row& r) {
        const std::string nom = r.texte("table_name");
        return exclues.contains(nom) || NON_APPLIQUEES.contains(nom);
    });
    return grouper(rows);
}

std::vector<Groupe> grouper(const std::vector<Row>& ressources) {
    std::map<std::string, Row> restantes;  // by name
    for (const auto& r : ressources) restantes.emplace(r.texte("table_name"), r);
    std::vector<Groupe> groupes;
    for (const auto& connu : groupes_connus()) {
        Groupe groupe{connu.libelle, {}};
        for (const auto& connue : connu.ressources)
            if (auto noeud = restantes.extract(std::string(connue.nom))) {
                Row& ressource = groupe.ressources.emplace_back(std::move(noeud.mapped()));
                // A label that an administrator wrote stays.
                if (connue.en_clair && ressource.texte("libelle") == libelle(connue))
                    ressource.mettre("libelle", connue.en_clair);
            }
        if (!groupe.ressources.empty()) groupes.push_back(std::move(groupe));
    }
    if (restantes.empty()) return groupes;
    Groupe autres{a_traduire("Autres"), {}};
    for (auto& [nom, ressource] : restantes) autres.ressources.push_back(std::move(ressource));
    std::stable_sort(autres.ressources.begin(), autres.ressources.end(),
                     [](const Row& a, const Row& b) { return comparer(a.texte("libelle"), b.texte("libelle")) < 0; });
    groupes.push_back(std::move(autres));
    return groupes;
}

std::set<std::string> load_auth_ignore() {
    return sans_echec("droits.ressources", AUTH_IGNORE_DEFAUT, [] {
        const auto contenu = fichiers::lire(chemin());
        if (!contenu) return AUTH_IGNORE_DEFAUT;
        return nlohmann::json::parse(*contenu).value("auth_ignore", AUTH_IGNORE_DEFAUT);
    });
}

void save_auth_ignore(const std::set<std::string>& tables) {
    fichiers::ecrire(chemin(), nlohmann::json{{"auth_ignore", tables}}.dump(2));
}

}  // namespace ressources
