/*
 * Checks the list of resources on which rights are granted: how it is written to the database, how
 * it is grouped for the grid and which resources are left out of it. synchroniser adds what is
 * missing and must leave an administrator's choices alone, so it is run a second time after some
 * changes. The exclusions come from a configuration file, and they also decide how many rows
 * synchroniser creates.
 */
#include "services/droits/ressources.h"

#include "services/droits/droits_de_test.h"

using testing::Contains;
using testing::Not;
using testing::SizeIs;

namespace {

class Ressources : public DroitsDeTest {
protected:
    static std::vector<std::string> noms(const std::vector<ressources::Groupe>& groupes) {
        std::vector<std::string> noms;
        for (const auto& g : groupes) noms.push_back(g.libelle);
        return noms;
    }
};
SUR_SQLITE(Ressources);

}  // namespace

TEST_P(Ressources, ce_qui_manque_est_cree_une_fois_et_l_assistant_ouvert_a_tous) {
    const auto compter = [&] { return db.fetch_scalar("SELECT COUNT(*) FROM ressources").entier(); };
    const auto vendeur = role("VENDEUR", {});
    ressources::synchroniser(db);
    const auto creees = compter();
    // The count works only if each excluded name is also a known resource; a stray one in the
    // exclusions would make the difference too small.
    EXPECT_EQ(creees, std::ssize(ressources::connues()) - std::ssize(ressources::load_auth_ignore()));
    EXPECT_EQ(db.fetch_scalar("SELECT libelle FROM ressources WHERE table_name = 'familles_articles'"),
              Value("Familles Articles"));
    EXPECT_EQ(droits_model::permissions_du_role(db, vendeur),
              (std::map<std::int64_t, Permissions>{{ressource("assistant"), {"LIST"}}}));

    // The supplied cashier may sell, until an administrator says otherwise.
    const auto caissier = db.fetch_scalar("SELECT id FROM roles WHERE code = 'CAISSIER'").entier(),
               vente = ressource("tickets_pos");
    EXPECT_EQ(droits_model::permissions_du_role(db, caissier)[vente], (Permissions{"LIST", "CREATE"}));
    // CREATE is taken away from the cashier here, and the second synchroniser must not give it
    // back.
    droits_model::definir_permissions(db, caissier, vente, {"LIST"});

    db.update("ressources", {{"libelle", "Nos clients"}, {"est_actif", 0}}, "table_name = ?", {"clients"});
    // The deleted row is created again, which brings the count back to creees, while the renamed
    // clients row keeps its label.
    db.delete_from("ressources", "table_name = ?", {"depots"});
    ressources::synchroniser(db);
    EXPECT_EQ(compter(), creees);
    EXPECT_EQ(droits_model::permissions_du_role(db, caissier)[vente], Permissions{"LIST"});
    EXPECT_EQ(db.fetch_scalar("SELECT libelle FROM ressources WHERE table_name = 'clients'"), Value("Nos clients"));
}

TEST_P(Ressources, la_grille_montre_par_groupe_ce_qui_s_accorde) {
    ressources::synchroniser(db);
    // Names that no group knows end up in the last group, sorted by label: Autruche comes first
    // although it was added second.
    for (const char* nom : {"zebre", "Autruche"}) ressource(nom);
    db.update("ressources", {{"libelle", "Nos papiers"}}, "table_name = ?", {"entetes_documents"});
    ressources::save_auth_ignore({"clients"});
    const auto groupes = ressources::a_accorder(db);
    EXPECT_EQ(groupes.front().ressources[0].texte("libelle"), "Catégories de tiers");
    EXPECT_EQ(groupes.front().ressources[1].texte("libelle"), "Nos papiers");
    EXPECT_EQ(groupes.back().libelle, "Autres");
    EXPECT_EQ(groupes.back().ressources.front().texte("libelle"), "Autruche");
    // A resource added to connues() without a group would fall into Autres and fail here.
    EXPECT_THAT(noms(ressources::grouper(ressources::connues())), Not(Contains("Autres")));
}

TEST(RessourcesExclues, un_fichier_illisible_vaut_la_liste_d_origine) {
    const DossierDeTest dossier;
    // No file has been placed yet, so these are the eight built-in names. A missing key, a wrong
    // type and text that is not JSON must give the same eight.
    EXPECT_THAT(ressources::load_auth_ignore(), SizeIs(8));
    for (const char* contenu : {"{}", "{\"auth_ignore\": 3}", "pas du json"}) {
        dossier.poser("config/rbac_config.json", contenu);
        EXPECT_THAT(ressources::load_auth_ignore(), SizeIs(8)) << contenu;
    }
    // An empty list is a valid choice and excludes nothing; it must not be taken for a missing
    // one.
    dossier.poser("config/rbac_config.json", "{\"auth_ignore\": []}");
    EXPECT_THAT(ressources::load_auth_ignore(), SizeIs(0));
    // Given out of order on purpose: the names are saved sorted.
    ressources::save_auth_ignore({"roles", "audit_log"});
    EXPECT_EQ(dossier.lire("config/rbac_config.json"), "{\n  \"auth_ignore\": [\n    \"audit_log\",\n    \"roles\"\n  ]\n}");
}
