/*
 * Checks the export of settings to JSON and their import into a base. exporter writes the chosen
 * groups, analyser compares a file with the base and separates new rows from conflicts, and
 * appliquer writes the result, leaving a conflict alone unless ecraser is set. The tests change
 * the base between export and import to see which side wins: most settings follow the file, but a
 * number already given is never given again and what belongs to the base itself stays. They run
 * signed in as ADMIN, except where rights are the subject.
 */
#include "services/donnees/parametres_transfert.h"

#include "modules/societe_model.h"
#include "services/droits/droits_de_test.h"

#include <gmock/gmock.h>

using namespace parametres_transfert;
using testing::ElementsAre;

namespace {

class ParametresTransfert : public DroitsDeTest {
protected:
    ParametresTransfert() { connecter("awa", {"ADMIN"}); }

    // The name must be in the analysis. The result refers into it, so it lasts no longer than the
    // analysis does.
    const Table& table(const Analyse& analyse, std::string_view nom) {
        return *std::ranges::find(analyse.tables, nom, &Table::nom);
    }
    // Imports as a user would who accepts every conflict; without the loop, rows that already
    // exist would keep their values.
    std::vector<Bilan> importer(const nlohmann::json& fichier, const Cles& cles) {
        Analyse analyse = analyser(db, fichier, cles);
        for (Table& t : analyse.tables)
            for (Conflit& conflit : t.conflits) conflit.ecraser = true;
        return appliquer(db, analyse);
    }
};
SUR_CHAQUE_MOTEUR(ParametresTransfert);

}  // namespace

TEST_P(ParametresTransfert, ne_rendent_jamais_un_numero_deja_donne) {
    const std::string type = db.fetch_scalar("SELECT code_type FROM parametres_numerotation ORDER BY id").texte();
    const auto compteur = [&] {
        return db.fetch_scalar("SELECT derniere_valeur FROM parametres_numerotation WHERE code_type = ?", {type}).entier();
    };
    const auto regler = [&](int valeur, const char* prefixe) {
        db.update("parametres_numerotation", {{"derniere_valeur", valeur}, {"prefixe", prefixe}}, "code_type = ?", {type});
    };
    // The file says 40 while the base has since reached 57: the import takes the old prefix from
    // the file but keeps the counter at 57.
    regler(40, "ANC-");
    const auto fichier = exporter(db, {"numerotation"});
    regler(57, "NOU-");
    importer(fichier, {"numerotation"});
    EXPECT_EQ(compteur(), 57);
    EXPECT_EQ(db.fetch_scalar("SELECT prefixe FROM parametres_numerotation WHERE code_type = ?", {type}), Value("ANC-"));
    // The other way round, the base is behind with 12 and the file's 40 wins. The counter thus
    // ends at the greater of the two.
    regler(12, "NOU-");
    importer(fichier, {"numerotation"});
    EXPECT_EQ(compteur(), 40);
}

TEST_P(ParametresTransfert, partent_et_reviennent_tous) {
    societe_model::options(db);
    Cles toutes;
    for (const Groupe& groupe : groupes()) toutes.insert(groupe.cle);
    // Goes through text and back, as a file on disk would, so a value that JSON can't carry
    // faithfully would show.
    const auto fichier = nlohmann::json::parse(exporter(db, toutes).dump());
    const auto bilans = importer(fichier, toutes);
    EXPECT_EQ(bilans.size(), fichier["tables"].size());
    for (const Bilan& bilan : bilans) {
        EXPECT_THAT(bilan.erreurs, testing::IsEmpty()) << bilan.table;
        // The base hasn't changed since the export, yet each row of the file has to be counted as
        // modified: none is skipped, refused or inserted a second time.
        EXPECT_EQ(static_cast<std::size_t>(bilan.modifiees), fichier["tables"][bilan.table].size()) << bilan.table;
    }
}

TEST_P(ParametresTransfert, ecrits_a_la_main_suivent_les_regles_de_leur_table) {
    const auto avant = db.fetch_all("SELECT * FROM parametres_numerotation ORDER BY id");
    const std::string premier = avant[0].texte("code_type"), second = avant[1].texte("code_type");
    // Both tax rows are wrong, one for a rate that isn't a number and one for an empty label. Of
    // the sequences, the first asks for the prefix of the second and is refused, while the second
    // only gives a counter and goes through: one bad row doesn't stop the others.
    const auto bilans =
        importer({{"tables",
                   {{"types_taxes",
                     {{{"code", "FOU"}, {"libelle", "Folle"}, {"taux_defaut", "cher"}}, {{"code", "VIDE"}, {"libelle", ""}}}},
                    {"parametres_numerotation",
                     {{{"code_type", premier}, {"prefixe", avant[1]["prefixe"].texte()}},
                      {{"code_type", second}, {"derniere_valeur", 70}}}}}}},
                 {"types_taxes", "numerotation"});
    ASSERT_EQ(bilans.size(), 2u);
    EXPECT_EQ(bilans[0].erreurs.size(), 2u);
    EXPECT_EQ(bilans[1].erreurs.size(), 1u) << "two sequences would give the same numbers";
    const auto apres = db.fetch_all("SELECT * FROM parametres_numerotation ORDER BY id");
    EXPECT_EQ(apres[0]["prefixe"], avant[0]["prefixe"]);
    EXPECT_EQ(apres[1]["prefixe"], avant[1]["prefixe"]) << "what the file doesn't say stays";
    EXPECT_EQ(apres[1].entier("derniere_valeur"), 70);
}

TEST_P(ParametresTransfert, laissent_a_la_base_ce_qui_est_a_elle) {
    societe_model::options(db);
    db.execute("DELETE FROM parametres_societe");
    db.insert("parametres_societe",
              {{"raison_sociale", "Modèle"}, {"dossier_fichiers", "modele"}, {"repertoire_fichiers", "/a"}});
    // Sets the base up as the model it is exported from; the two updates after the export then
    // turn it into another company's base.
    db.execute("UPDATE options_logiciel SET base_test = 1, nb_jours_echeance_factures = 45, assistant_config_statut = 'TERMINE'");
    const auto fichier = nlohmann::json::parse(exporter(db, {"societe", "options"}).dump());
    db.execute("UPDATE parametres_societe SET raison_sociale = 'Chez Awa', dossier_fichiers = 'awa', repertoire_fichiers = '/b'");
    db.execute("UPDATE options_logiciel SET base_test = 0, nb_jours_echeance_factures = 30, assistant_config_statut = NULL");
    // The file was exported through "options" but is imported through "commercial": both groups
    // write options_logiciel, and the payment term belongs to the second.
    importer(fichier, {"societe", "commercial"});
    const Row societe = db.fetch_one("SELECT * FROM parametres_societe").value(),
              options = db.fetch_one("SELECT * FROM options_logiciel").value();
    EXPECT_EQ(societe.texte("raison_sociale"), "Modèle");
    // "awa" and "/b" are the base's own values; the file had "modele" and "/a".
    EXPECT_EQ(societe.texte("dossier_fichiers") + societe.texte("repertoire_fichiers"), "awa/b");
    EXPECT_EQ(options.entier("nb_jours_echeance_factures"), 45);
    EXPECT_EQ(options.entier("base_test"), 0);
    EXPECT_TRUE(options.est_null("assistant_config_statut"));
}

TEST_P(ParametresTransfert, distinguent_ce_qui_est_nouveau_ce_qui_change_et_ce_qui_manque) {
    // PCS is already in the base and NEUF isn't. The id is dropped without a word, whereas the
    // unknown column is reported. The missing unit gives a warning, and modes_paiement, which
    // wasn't asked for, is listed as left out.
    const auto fichier = nlohmann::json::parse(R"({"tables": {
        "unites_mesure": [{"code": "PCS", "libelle": "Autre", "id": 900, "inventee": 1}, {"code": "NEUF", "libelle": "Neuf"}],
        "conditionnements": [{"code": "C9", "libelle": "C9", "unite_code": "ABSENTE"}],
        "modes_paiement": []}})");
    Analyse analyse = analyser(db, fichier, {"unites_mesure", "conditionnements"});
    const Table& unites = table(analyse, "unites_mesure");
    EXPECT_THAT(unites.colonnes, ElementsAre("code", "libelle"));
    EXPECT_THAT(unites.inconnues, ElementsAre("inventee"));
    ASSERT_EQ(unites.nouvelles.size(), 1u);
    ASSERT_EQ(unites.conflits.size(), 1u);
    EXPECT_THAT(unites.conflits[0].differe, ElementsAre("libelle"));
    EXPECT_THAT(analyse.avertissements, ElementsAre(testing::HasSubstr("'ABSENTE' introuvable")));
    EXPECT_THAT(analyse.laissees, ElementsAre("modes_paiement"));
    // Applied without setting ecraser, so NEUF is inserted and PCS keeps its label.
    const auto bilans = appliquer(db, analyse);
    EXPECT_EQ(bilans.at(0).inserees, 1);
    EXPECT_EQ(bilans.at(0).laissees, 1);
    EXPECT_NE(db.fetch_scalar("SELECT libelle FROM unites_mesure WHERE code = 'PCS'"), Value("Autre"));
    // The wrong shape sits one level deeper each time: the whole file, the list of tables, one
    // table, one row.
    for (const char* faux :
         {"[]", R"({"tables": []})", R"({"tables": {"unites_mesure": {}}})", R"({"tables": {"unites_mesure": [1]}})"})
        EXPECT_THROW(analyser(db, nlohmann::json::parse(faux), {"unites_mesure"}), ErreurMetier) << faux;
}

TEST_P(ParametresTransfert, vont_et_viennent_par_le_droit_de_leur_onglet) {
    societe_model::options(db);
    // Exported while still signed in as ADMIN, so the file holds more than the next user may
    // import.
    const auto fichier = nlohmann::json::parse(exporter(db, {"types_taxes", "unites_mesure", "options"}).dump());
    role(
        "COPISTE",
        {{"param_sauvegarde", {"LIST", "UPDATE"}}, {"unites_mesure", {"LIST", "UPDATE"}}, {"param_options", {"LIST", "UPDATE"}}});
    connecter("koffi", {"COPISTE"});
    const auto cles = [](const std::vector<Groupe>& groupes) {
        std::vector<std::string> cles;
        for (const Groupe& g : groupes) cles.emplace_back(g.cle);
        return cles;
    };
    EXPECT_THAT(cles(groupes()), ElementsAre("unites_mesure")) << "the tab Commercial writes the same table as Options";
    EXPECT_THAT(cles(groupes(fichier)), ElementsAre("unites_mesure"));
    // Asking for groups without the right to them isn't an error: their tables are just absent
    // from the analysis.
    Analyse analyse = analyser(db, fichier, {"types_taxes", "unites_mesure", "options"});
    EXPECT_EQ(analyse.tables.size(), 1u);
    EXPECT_NO_THROW(appliquer(db, analyse));
    // Changes the analysis after it was made, to show that appliquer checks the right to each
    // table again and doesn't rely on analyser having done so.
    analyse.tables.front().nom = "types_taxes";
    EXPECT_THROW(appliquer(db, analyse), DroitRefuse);
}
