#include "services/donnees/transfert_tables.h"

#include "base/textes.h"
#include "services/droits/droits_de_test.h"

#include <gmock/gmock.h>

using namespace transfert_tables;
using testing::HasSubstr;

namespace {

class Transfert : public DroitsDeTest {
protected:
    Transfert() { connecter("awa", {"ADMIN"}); }

    std::filesystem::path ecrire(const std::string& texte) const {
        std::ofstream(fichier, std::ios::binary) << texte;
        return fichier;
    }
    std::string refus(const std::string& texte) {
        try {
            analyser(db, ecrire(texte));
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }

    DossierDeTest dossier;
    const std::filesystem::path fichier = dossier / "table.txt";
};
SUR_CHAQUE_MOTEUR(Transfert);

}  // namespace

TEST_P(Transfert, rend_les_memes_lignes_dans_une_autre_base) {
    const std::vector<Row> depart = {
        {{"id", 1001}, {"code", "ÉCROU"}, {"designation", "Écrou\tde 8\nzingué"}, {"prix_vente_ht", 100000.0}},
        {{"id", 1002}, {"code", "VIS"}, {"designation", "\"Vis\""}, {"prix_vente_ht", 0.1}}};
    for (const Row& article : depart) db.insert("articles", article);
    const auto noms = colonnes(db, "articles").first;
    EXPECT_EQ(exporter(db, "articles", noms, fichier), 2);
    EXPECT_THAT(fichiers::lire(fichier).value(), testing::AllOf(HasSubstr("Écrou␉de 8␊zingué"), HasSubstr("\t100000.0\t")));
    const auto avant = db.fetch_all("SELECT " + joindre(noms, ", ") + " FROM articles ORDER BY id");
    EXPECT_EQ(analyser(db, fichier).nb_connues(), 2u);

    db.execute("DELETE FROM articles");
    const auto bilan = importer(db, analyser(db, fichier), false);
    EXPECT_EQ(bilan.inserees, 2u);
    const auto apres = db.fetch_all("SELECT " + joindre(noms, ", ") + " FROM articles ORDER BY id");
    ASSERT_EQ(apres.size(), avant.size());
    for (std::size_t i = 0; i < avant.size(); ++i)
        for (const auto& [nom, valeur] : avant[i]) EXPECT_EQ(apres[i][nom], valeur) << nom;
    EXPECT_GT(db.insert("articles", {{"code", "ÉCROU2"}, {"designation", "Suivant"}}).entier(), 1002);
}

TEST_P(Transfert, lit_ce_qu_un_tableur_a_enregistre) {
    const auto a = analyser(db, ecrire("unites_mesure|libelle=M\xE8tre\r\ncode\tlibelle\t\r\nM\xE8\t\x80\r\n\r\nX\r\n"));
    EXPECT_EQ(a.filtre_valeur, "Mètre");
    ASSERT_EQ(a.lignes.size(), 2u);
    EXPECT_EQ(a.lignes[0], (std::vector<std::string>{"Mè", "€"}));
    EXPECT_EQ(a.lignes[1], (std::vector<std::string>{"X", ""}));
    EXPECT_EQ(analyser(db, ecrire("\xEF\xBB\xBFunites_mesure\ncode\tlibelle\nÉ\tÉ\n")).lignes[0][0], "É");

    const std::string entete = "articles\ncode\tdesignation\tprix_vente_ht\test_vendu\n";
    importer(db, analyser(db, ecrire(entete + "T\t\"Tube 2\"\" x 3, noir\"\t1 500,50\t\n")), false);
    EXPECT_EQ(db.fetch_one("SELECT designation, prix_vente_ht, est_vendu FROM articles WHERE code = 'T'"),
              (Row{{"designation", "Tube 2\" x 3, noir"}, {"prix_vente_ht", 1500.5}, {"est_vendu", 1}}));
    EXPECT_THROW(importer(db, analyser(db, ecrire(entete + "U\tU\tcher\t\n")), false), ErreurMetier);
}

TEST_P(Transfert, le_stock_de_depart_d_articles_tapes_entre_en_stock) {
    const auto bilan = importer(db,
                                analyser(db, ecrire("articles\nid\tcode\tdesignation\tprix_achat_ht\tstock_initial\tgere_lots\n"
                                                    "\tCIMENT\tCiment\t4 200\t300\t0\n\tSIROP\tSirop\t900\t20\t1\n"
                                                    "\tCLOU\tClous\t650\t\t0\n77\tVIS\tVis\t10\t50\t0\n")),
                                false);
    EXPECT_EQ(bilan.inserees, 4u);
    EXPECT_EQ(bilan.stocks, 1u);
    EXPECT_THAT(bilan.sans_stock, testing::ElementsAre(HasSubstr("SIROP : suivi par lots")));
    const auto stocks = db.fetch_all("SELECT article_code, quantite_reelle, prix_moyen_pondere FROM stocks");
    ASSERT_EQ(stocks.size(), 1u) << "another base has the movements of what it exported";
    EXPECT_EQ(stocks[0].reel("quantite_reelle") * stocks[0].reel("prix_moyen_pondere"), 300 * 4200);
}

TEST_P(Transfert, chaque_ligne_suit_les_regles_de_sa_table) {
    const auto a = analyser(db, ecrire("employes\ncode\traison_sociale\tnom\tprenom\tadresse_ligne1\tdate_embauche\n"
                                       "E1\tNze\tNze\tMarie\t\"BP 12\nLibreville\"\t15/03/2026\n"
                                       "E2\tObiang\t\tPaul\t\"La Sablière\t\n"
                                       "E3\tObiang\tObiang\tPaul\t\tdemain\n"));
    ASSERT_EQ(a.lignes.size(), 3u);
    EXPECT_THROW(importer(db, a, false), ErreurMetier);
    const auto bilan = importer(db, a, true);
    EXPECT_EQ(db.fetch_one("SELECT adresse_ligne1, date_embauche FROM employes WHERE code = 'E1'"),
              (Row{{"adresse_ligne1", "BP 12\nLibreville"}, {"date_embauche", "2026-03-15"}}));
    EXPECT_THAT(bilan.erreurs, testing::ElementsAre(testing::AllOf(HasSubstr("Ligne 5"), HasSubstr("obligatoire")),
                                                    testing::AllOf(HasSubstr("Ligne 6"), HasSubstr("date"))));
}

TEST_P(Transfert, refuse_un_fichier_qui_ne_convient_pas) {
    const std::pair<const char*, const char*> cas[] = {
        {"unites_mesure\n", "au moins 2 lignes"},          {"inconnue\ncode\nA\n", "« inconnue » non reconnue"},
        {"unites_mesure\n\t\nA\n", "Ligne 2 vide"},        {"unites_mesure\ncode\t\tlibelle\nA\tB\tC\n", "manque entre deux"},
        {"unites_mesure|absente=1\ncode\nA\n", "absente"}, {"unites_mesure\ncode\n\n", "Aucune donnée"}};
    for (const auto& [texte, motif] : cas) EXPECT_THAT(refus(texte), HasSubstr(motif));
}

TEST_P(Transfert, une_ligne_refusee_arrete_tout_ou_est_sautee) {
    const auto a = analyser(db, ecrire("unites_mesure\ncode\tlibelle\nU1\tUn\nU1\tDouble\nU2\tDeux\n"));
    const auto presentes = [&] { return db.fetch_scalar("SELECT COUNT(*) FROM unites_mesure WHERE code IN ('U1', 'U2')"); };
    EXPECT_THROW(importer(db, a, false), ErreurMetier);
    EXPECT_EQ(presentes(), Value(0));
    const auto bilan = importer(db, a, true);
    EXPECT_EQ(bilan.inserees, 2u);
    ASSERT_EQ(bilan.erreurs.size(), 1u);
    EXPECT_THAT(bilan.erreurs[0], HasSubstr("Ligne 4"));  // as a spreadsheet numbers it
    EXPECT_EQ(presentes(), Value(2));
}

TEST_P(Transfert, laisse_les_comptes_aux_administrateurs) {
    const auto a = analyser(db, ecrire("utilisateurs_roles\nutilisateur_id\trole_id\n2\t1\n"));
    rbac().clear();
    EXPECT_THAT(refus("utilisateurs_roles\nutilisateur_id\trole_id\n2\t1\n"), HasSubstr("non reconnue"));
    EXPECT_THROW(importer(db, a, false), ErreurMetier);
    EXPECT_THROW(exporter(db, "utilisateurs", {"login"}, fichier), ErreurMetier);
}
