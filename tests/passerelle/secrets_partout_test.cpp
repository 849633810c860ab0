// Costs, salaries and the stock of other depots, looked for in all that may be read without a window: whoever adds a report, an
// export or an operation is told here when it says too much.

#include "base/fichiers.h"
#include "base/textes.h"
#include "passerelle/copie.h"
#include "passerelle/operations.h"
#include "passerelle/telephone_de_test.h"
#include "services/donnees/transfert_tables.h"
#include "services/droits/navigation.h"
#include "services/rapports/rapports.h"
#include "services/reglements/reglements_service.h"

#include <gmock/gmock.h>

using testing::IsEmpty;

namespace {

// The constructor plants recognisable amounts in a small shop: a unit cost, two salaries and a
// stock held in a second depot. ou_se_lit then reads reports, table exports, copied pages and read
// operations under the rights of the current user, and returns the names of those whose text holds
// a given amount. The test calls it twice for each amount: first as the fixture's own user, who
// must find it, then as a user lacking a few rights, who must not.
class SecretsPartout : public TelephoneDeTest {
protected:
    // These are matched as plain substrings, so they must be digits that no other figure of the
    // shop produces by chance. ENSEMBLE is the stock of both depots after the sale: 4321 + 10 - 2
    // = 4329. Changing a quantity in the constructor means changing it too.
    static constexpr const char *COUT = "613.37", *SALAIRE = "313131", *AILLEURS = "4321",
                                *ENSEMBLE = "4329";  // with what lies in his own depot

    SecretsPartout() {
        for (const char* module : {"module_paie_rh_actif", "module_projets_actif", "module_abonnements_actif"}) option(module, 1);
        creer(DEPOTS, {{"code", "LOIN"}, {"libelle", "Loin"}});
        article("RIZ", 1000);
        for (const auto& [depot, quantite] : {std::pair{DEPOT, 10}, {"LOIN", 4321}})
            mouvements_service::creer_entree(
                db, {.article_code = "RIZ", .depot_code = depot, .quantite = double(quantite), .prix_unitaire = 613.37});
        // The float of 5,000,000 is well above the two salaries paid in cash below, 767,676
        // together.
        ouvrir(5e6);
        vendre({{"RIZ", 2}});
        // Two of them: together they are "Salaires".
        for (const auto& [code, montant] : {std::pair{"ROSE", 313131}, {"ALI", 454545}}) {
            const auto employe = creer(
                EMPLOYES,
                {{"code", code}, {"nom", code}, {"prenom", code}, {"salaire_base", montant}, {"date_embauche", "2020-01-01"}});
            db.bloc([&] {
                // The payment repeats the base salary, so 313131 can leak from the employee's
                // record and also from the movements of money.
                reglements_service::ecrire(db, {{"numero", std::string("S-") + code},
                                                {"type_reglement", "PAIEMENT_SALAIRE"},
                                                {"tiers_type", "EMPLOYE"},
                                                {"tiers_id", employe.cle()},
                                                {"tiers_nom", code},
                                                {"mode_paiement_code", "ESP"},
                                                {"montant", montant}});
            });
        }
    }

    /// Where this text is read by who is at work.
    std::vector<std::string> ou_se_lit(const std::string& secret) {
        std::vector<std::string> lieux;
        // A place is named once for each text that matches, so an operation answering both sets of
        // arguments can appear twice.
        const auto voir = [&](const std::string& lieu, const std::string& texte) {
            if (texte.find(secret) != texte.npos) lieux.push_back(lieu);
        };
        // Each value ends with a newline; otherwise the digits of two neighbouring cells could
        // join into a secret that nobody wrote.
        const auto ecrire = [](const Tableau& t) {
            std::string texte;
            const auto ajouter = [&](const Value& v) { texte += v.texte() + "\n"; };
            for (const auto& ligne : t.lignes) std::ranges::for_each(ligne.valeurs, ajouter);
            std::ranges::for_each(t.totaux, ajouter);
            for (const auto& figure : t.figures) ajouter(figure.valeur);
            return texte;
        };
        // A screen the user may not navigate to yields an empty list here, as its reports are out
        // of his reach.
        for (const char* ecran : {"rapports_ventes", "rapports_achats", "rapports_finances", "rapports_clients",
                                  "rapports_fournisseurs", "journaux", "grands_livres", "balances"})
            for (const auto* rapport :
                 peut_naviguer(ecran) ? rapports::pages(db, ecran) : std::vector<const rapports::Rapport*>())
                voir(rapport->id, ecrire(rapport->lire(db, {.periode = {"2020-01-01", "2099-12-31"}}).tableau));
        // Tables and columns are asked of the export service itself, so a table it newly offers is
        // searched without touching this test.
        for (const std::string& table : transfert_tables::tables(db)) {
            const auto fichier = base.dossier() / "export.txt";
            transfert_tables::exporter(db, table, transfert_tables::colonnes(db, table).first, fichier);
            voir("export " + table, fichiers::lire(fichier).value());
        }
        for (const char* table : {"articles", "familles", "fournisseurs"})
            voir(table, json::texte(copie::page(db, {.table = table})));
        // Operations of another kind than LIT are skipped.
        for (const std::string& nom : operations::disponibles(db)) {
            const Operation& operation = operations::trouver(db, nom);
            if (operation.genre != Operation::LIT) continue;
            // Each operation is tried bare, then with an article. A business refusal counts as
            // showing nothing; another exception escapes and fails the test.
            for (const Json& args : {Json::object(), Json{{"article_code", "RIZ"}}}) try {
                    voir(nom, json::texte(operation.fonction(db, {}, args)));
                } catch (const ErreurMetier&) {
                    // It wants to know more.
                }
        }
        return lieux;
    }
};
SUR_CHAQUE_MOTEUR(SecretsPartout);

}  // namespace

TEST_P(SecretsPartout, ne_se_lisent_nulle_part_sans_leur_droit) {
    // Each secret must first turn up in at least three places. Without this, the empty results
    // expected below could merely mean that the search finds nothing.
    for (const char* secret : {COUT, SALAIRE, AILLEURS, ENSEMBLE})
        EXPECT_THAT(ou_se_lit(secret), testing::SizeIs(testing::Gt(2))) << secret;

    std::map<std::string, Permissions> droits;
    for (const auto& r : catalogue_droits::TOUTES) droits[std::string(r.nom)] = {"LIST", "VIEW", "CREATE", "UPDATE", "DELETE"};
    for (const char* secret : {"rapports_finances", "projets_rentabilite", "bulletins_paie", "employes"}) droits.erase(secret);
    // This replaces the full set given by the loop, so it must follow it. Only UPDATE is missing:
    // he still lists and views articles, but must not read their cost.
    droits["articles"] = {"LIST", "VIEW", "CREATE", "DELETE"};
    role("PRESQUE_TOUT", droits);
    connecter("koffi", {"PRESQUE_TOUT"});
    // The row needs the id of koffi, hence its place after connecter. It names DEPOT alone, so
    // neither 4321 nor the sum 4329 may reach him.
    db.insert("droits_depots_utilisateurs",
              {{"utilisateur_id", rbac().user_id()}, {"depot_code", DEPOT}, {"droit", "CONSULTATION"}});
    for (const char* secret : {COUT, SALAIRE, AILLEURS, ENSEMBLE}) EXPECT_THAT(ou_se_lit(secret), IsEmpty()) << secret;
}
