#include "services/droits/ressources.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/query_builder.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <nlohmann/json.hpp>

namespace ressources {

namespace {

struct Connue {
    std::string nom;
    const char* libelle = nullptr;   // stored with the resource; else made from the name
    const char* en_clair = nullptr;  // what people read instead of a made one
};
struct GroupeConnu {
    const char* libelle;
    std::vector<Connue> ressources;
};

// clang-format off
const std::vector<GroupeConnu> GROUPES = {
    {a_traduire("Ventes & clients"), {
        {"clients"}, {"categories_tiers", {}, "Catégories de tiers"},
        {"entetes_documents", {}, "Devis, factures, bons…"}, {"lignes_documents"}, {"tarifs"},
        {"tarifs_articles", {}, "Tarifs — prix des articles"}, {"tarifs_clients", {}, "Tarifs — propres à un client"},
        {"types_tarifs", "Types de tarifs"}, {"promotions"}, {"promotions_articles", {}, "Promotions — articles"},
        {"promotions_familles", {}, "Promotions — familles"},
        {"remise_libre", "Remise libre (au-delà du plafond client)"}}},
    {a_traduire("Achats & fournisseurs"), {
        {"fournisseurs"}, {"depenses", {}, "Dépenses"}, {"categories_depenses", "Catégories de dépenses"}}},
    {a_traduire("Règlements & caisse"), {
        {"reglements", {}, "Paiements reçus et émis"},
        {"affectations_reglements", {}, "Paiements — affectations"}, {"modes_paiement", "Modes de paiement"},
        {"conditions_reglement", "Conditions de règlement"}, {"sessions_caisse", "Caisses — gestion & sessions"},
        {"caisses"}, {"mouvements_caisse", {}, "Caisses — mouvements d'argent"},
        {"ecarts_caisse", {}, "Caisses — écarts de comptage"}, {"utilisateurs_caisses", {}, "Caisses — caissiers attitrés"},
        {"tickets_pos", "Point de vente — tickets de caisse"}}},
    {a_traduire("Articles & stock"), {
        {"articles"}, {"familles_articles", {}, "Familles d'articles"}, {"articles_composes", {}, "Articles composés"},
        {"stocks"}, {"mouvements_stock", {}, "Mouvements de stock"}, {"lots_articles", {}, "Lots et péremption"},
        {"depots", {}, "Dépôts"}, {"emplacements_depot", {}, "Emplacements des dépôts"},
        {"unites_mesure", "Unités de mesure"}, {"conditionnements", "Conditionnements"},
        {"saisie_inventaire", "Saisir inventaire"}, {"impression_inventaire", "Imprimer inventaire"}}},
    {a_traduire("Comptabilité & taxes"), {
        {"plan_comptable", {}, "Plan comptable"}, {"ecritures_comptables", "Écritures comptables (journaux, balances)"},
        {"exercices_comptables", "Exercices comptables"}, {"categories_comptables", "Catégories comptables"},
        {"types_taxes", "Types de taxes"}, {"taxes_articles", {}, "Taxes des articles"},
        {"taxes_familles", {}, "Taxes des familles d'articles"},
        {"taxes_lignes_documents", {}, "Taxes des lignes de documents"}}},
    {a_traduire("Paie & RH"), {
        {"employes", {}, "Employés"}, {"departements", {}, "Départements"}, {"postes", {}, "Postes de travail"},
        {"profils", "Profils métier des employés"}, {"bulletins_paie", {}, "Bulletins de paie"}, {"lignes_bulletin_paie"},
        {"rubriques_paie", "Rubriques de paie"}}},
    {a_traduire("Projets"), {
        {"projets", "Projets"}, {"projets_affectation", "Projets — rattacher / détacher des pièces"},
        {"projets_rentabilite", "Projets — récapitulatif financier (marge)"}}},
    {a_traduire("Abonnements"), {
        {"abonnements", "Abonnements (vente et achat)"}, {"abonnements_options", "Abonnements — options du module"},
        {"abonnements_rupture", "Abonnements — rompre un engagement"}}},
    {a_traduire("Rapports & tableau de bord"), {
        {"dashboard_kpis", "Tableau de bord — indicateurs"}, {"rapports_ventes", {}, "Rapports sur les ventes"},
        {"rapports_achats", {}, "Rapports sur les achats"}, {"rapports_finances", {}, "Rapports financiers"},
        {"rapports_clients", {}, "Rapports sur les clients"},
        {"rapports_fournisseurs", {}, "Rapports sur les fournisseurs"}, {"assistant", "Assistant virtuel (Nilo)"}}},
    {a_traduire("Mobile"), {
        {"mobile_reseau_local", "Mobile — connexion sur le réseau local"},
        {"mobile_distant", "Mobile — connexion à distance"}}},
    {a_traduire("Paramètres"), {
        {"parametres_societe", "Paramètres — Société"}, {"parametres_numerotation", "Paramètres — Numérotation"},
        {"options_logiciel"}, {"param_commercial", "Paramètres — onglet Commercial"},
        {"param_options", "Paramètres — onglet Options"}, {"param_sauvegarde", "Paramètres — onglet Sauvegarde"},
        {"param_traduction", "Paramètres — onglet Traduction (Tradolis)"}}},
    {a_traduire("Base & administration"), {
        {"creation_base", {}, "Créer une base de données"}, {"ouverture_base", {}, "Ouvrir une autre base de données"},
        {"sauvegarde_base", {}, "Sauvegarder la base"}, {"restauration_base", {}, "Restaurer une sauvegarde"},
        {"import_donnees", {}, "Importer des données"}, {"export_donnees", {}, "Exporter des données"},
        {"verification_base", {}, "Vérifier la base"}, {"conversion_base", {}, "Convertir une ancienne base"},
        {"donnees_demo", "Charger des données de démo"}, {"purge_donnees", "Purger stocks et factures"}, {"utilisateurs"},
        {"roles"}, {"permissions"}, {"ressources"}, {"utilisateurs_roles"}, {"sessions_utilisateurs"}, {"audit_log"},
        {"statuts_documents"}, {"types_documents"}}},
};
// clang-format on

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
    for (const auto& groupe : GROUPES)
        for (const auto& connue : groupe.ressources) toutes.push_back({{"table_name", connue.nom}, {"libelle", libelle(connue)}});
    return toutes;
}

void synchroniser(DatabaseWorker& db) {
    std::set<std::string> presentes = load_auth_ignore();
    for (const auto& row : db.table("ressources").select("table_name").get()) presentes.insert(row.texte("table_name"));
    auto manquantes = connues();
    std::erase_if(manquantes, [&](const Row& r) { return presentes.contains(r.texte("table_name")); });
    if (manquantes.empty()) return;
    db.bloc([&] {
        for (Row& ressource : manquantes) {
            const std::string nom = ressource.texte("table_name");
            ressource.completer({{"code", premiers_caracteres(nom, 50)}, {"owner_field", "createur_login"}, {"est_actif", 1}});
            const Value id = db.insert("ressources", ressource);
            if (nom != OUVERTE_A_TOUS) continue;
            for (const auto& role : db.table("roles").select("id").get())
                db.insert("permissions", {{"role_id", role["id"]}, {"ressource_id", id}, {"permission", "LIST"}});
        }
    });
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
    for (const auto& connu : GROUPES) {
        Groupe groupe{connu.libelle, {}};
        for (const auto& connue : connu.ressources)
            if (auto noeud = restantes.extract(connue.nom)) {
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
                     [](const Row& a, const Row& b) { return a.texte("libelle") < b.texte("libelle"); });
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
