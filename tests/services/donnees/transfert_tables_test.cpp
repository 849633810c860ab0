/*
 * Checks that tables go out to a text file and come back in, on each database engine. The first
 * line of such a file names the table, with an optional filter such as |column=value, the second
 * names the columns, and the rows follow. analyser reads the file and refuses what does not fit;
 * importer then inserts the analysed rows, and its last argument chooses between stopping at the
 * first refused row with nothing kept, and skipping refused rows and listing them. An analysis can
 * be imported again, which several tests rely on. The later tests cover stock, defaults, prices,
 * ambiguous numbers and user rights.
 */
#include "services/donnees/transfert_tables.h"

#include "base/textes.h"
#include "services/droits/droits_de_test.h"
#include "utils/affichage.h"

#include <gmock/gmock.h>

using namespace transfert_tables;
using testing::HasSubstr;

namespace {

class Transfert : public DroitsDeTest {
protected:
    // An administrator is connected from the start, so rights do not interfere until the test that
    // connects other users.
    Transfert() { connecter("awa", {"ADMIN"}); }

    // There is one file per test, so each call replaces the text of the one before. Binary mode
    // keeps line ends and odd bytes exactly as the test wrote them.
    std::filesystem::path ecrire(const std::string& texte) const {
        std::ofstream(fichier, std::ios::binary) << texte;
        return fichier;
    }
    // Gives the message of the refusal, or an empty string when the file is accepted. Other kinds
    // of exception are not caught and fail the test.
    std::string refus(const std::string& texte) {
        try {
            analyser(db, ecrire(texte));
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }

    DossierDeTest dossier;
    // Built from dossier, so it must be declared after it.
    const std::filesystem::path fichier = dossier / "table.txt";
};
SUR_CHAQUE_MOTEUR(Transfert);

}  // namespace

TEST_P(Transfert, rend_les_memes_lignes_dans_une_autre_base) {
    // The values are chosen to be awkward in a tabbed file: a tab, a line break, quotes, accents,
    // a large round price and 0.1, which has no exact binary form.
    const std::vector<Row> depart = {
        {{"id", 1001}, {"code", "ÉCROU"}, {"designation", "Écrou\tde 8\nzingué"}, {"prix_vente_ht", 100000.0}},
        {{"id", 1002}, {"code", "VIS"}, {"designation", "\"Vis\""}, {"prix_vente_ht", 0.1}}};
    for (const Row& article : depart) db.insert("articles", article);
    const auto noms = colonnes(db, "articles").first;
    EXPECT_EQ(exporter(db, "articles", noms, fichier), 2);
    // Tabs and line breaks inside a value go out as visible symbols, so a row stays on one line
    // and its columns stay aligned.
    EXPECT_THAT(fichiers::lire(fichier).value(), testing::AllOf(HasSubstr("Écrou␉de 8␊zingué"), HasSubstr("\t100000.0\t")));
    const auto avant = db.fetch_all("SELECT " + joindre(noms, ", ") + " FROM articles ORDER BY id");
    EXPECT_EQ(analyser(db, fichier).nb_connues(), 2u);
    EXPECT_EQ(analyser(db, fichier).nb_autres, 0u);
    // The id 1001 exists but belongs to ÉCROU, so the row is counted as another article, not as a
    // known one. This call overwrites the exported file, which is why it is exported again just
    // below.
    EXPECT_EQ(analyser(db, ecrire("articles\nid\tcode\tdesignation\n1001\tCLOU\tClou\n")).nb_autres, 1u);
    exporter(db, "articles", noms, fichier);

    db.execute("DELETE FROM articles");
    const auto bilan = importer(db, analyser(db, fichier), false);
    EXPECT_EQ(bilan.inserees, 2u);
    const auto apres = db.fetch_all("SELECT " + joindre(noms, ", ") + " FROM articles ORDER BY id");
    ASSERT_EQ(apres.size(), avant.size());
    for (std::size_t i = 0; i < avant.size(); ++i)
        for (const auto& [nom, valeur] : avant[i]) EXPECT_EQ(apres[i][nom], valeur) << nom;
    // Rows came in with their own ids, so the next automatic id must lie beyond 1002 or it would
    // collide with them.
    EXPECT_GT(db.insert("articles", {{"code", "ÉCROU2"}, {"designation", "Suivant"}}).entier(), 1002);
}

TEST_P(Transfert, lit_ce_qu_un_tableur_a_enregistre) {
    // The bytes are Windows-1252, where E8 is è and 80 is €. The filter value fills libelle on
    // each row, even over the x typed in the first one. The empty column at the end of the header
    // and the blank line are ignored.
    const auto a = analyser(db, ecrire("unites_mesure|libelle=M\xE8tre\r\ncode\tlibelle\t\r\nM\xE8\x80\tx\r\n\r\nX\r\n"));
    EXPECT_EQ(a.filtre_valeur, "Mètre");
    ASSERT_EQ(a.lignes.size(), 2u);
    EXPECT_EQ(a.lignes[0], (std::vector<std::string>{"Mè€", "Mètre"}));
    EXPECT_EQ(a.lignes[1], (std::vector<std::string>{"X", "Mètre"}));
    // A UTF-8 byte order mark must not become part of the table name.
    EXPECT_EQ(analyser(db, ecrire("\xEF\xBB\xBFunites_mesure\ncode\tlibelle\nÉ\tÉ\n")).lignes[0][0], "É");

    const std::string entete = "articles\ncode\tdesignation\tprix_vente_ht\test_vendu\n";
    // Quotes around a cell are removed and doubled ones become single, the space and the comma in
    // 1 500,50 are read as a French number, and the empty est_vendu takes the value 1.
    importer(db, analyser(db, ecrire(entete + "T\t\"Tube 2\"\" x 3, noir\"\t1 500,50\t\n")), false);
    EXPECT_EQ(db.fetch_one("SELECT designation, prix_vente_ht, est_vendu FROM articles WHERE code = 'T'"),
              (Row{{"designation", "Tube 2\" x 3, noir"}, {"prix_vente_ht", 1500.5}, {"est_vendu", 1}}));
    EXPECT_THROW(importer(db, analyser(db, ecrire(entete + "U\tU\tcher\t\n")), false), ErreurMetier);
}

TEST_P(Transfert, lit_les_formes_de_texte_des_tableurs) {
    // Writes the byte order mark and then two bytes per unit, low byte first when petit is true.
    // The emoji takes two units, so it also checks that surrogate pairs are joined again.
    const auto utf16 = [](std::u16string_view texte, bool petit) {
        std::string octets = petit ? "\xFF\xFE" : "\xFE\xFF";
        for (const char16_t c : texte) {
            const char bas = static_cast<char>(c & 0xFF), haut = static_cast<char>(c >> 8);
            octets.append(1, petit ? bas : haut).append(1, petit ? haut : bas);
        }
        return octets;
    };
    constexpr std::u16string_view TEXTE =
        u"articles|famille_code=ÉPI\t\t\r\ncode\tdesignation\tprix_vente_ht\r\nR\tÉté 😀\t1 500,5\r\n";
    // The separator may be a tab, a semicolon or a comma. Within a quoted cell, separators and
    // line breaks are kept. A quote in the middle of a cell, as in Tube 2", is plain text, and so
    // is an opening quote that is never closed: "Promo must not swallow the price after it.
    const struct {
        std::string texte, designation;
    } cas[] = {
        {utf16(TEXTE, true), "Été 😀"},
        {utf16(TEXTE, false), "Été 😀"},
        {"articles|famille_code=\xC9PI;;\r\ncode;designation;prix_vente_ht\r\nR;\"Riz; \"\"bon\"\"\r\n25 kg\";1 500,5\r\n",
         "Riz; \"bon\"\r\n25 kg"},
        {"\xEF\xBB\xBF"
         "articles|famille_code=ÉPI,,\ncode,designation,prix_vente_ht\nR,Tube 2\",\"1 500,5\"\n",
         "Tube 2\""},
        {"articles|famille_code=ÉPI;;\ncode;designation;prix_vente_ht\nR;\"Promo;1 500,5", "\"Promo"},
    };
    for (const auto& c : cas) {
        const auto a = analyser(db, ecrire(c.texte));
        ASSERT_EQ(a.lignes.size(), 1u) << c.designation;
        // The fourth value is not in the row: it comes from the filter on the first line.
        EXPECT_EQ(a.lignes[0], (std::vector<std::string>{"R", c.designation, "1 500,5", "ÉPI"}));
    }
    // PK followed by bytes 3 and 4 starts a zip archive, which is what a spreadsheet workbook is,
    // so the message can speak of one.
    EXPECT_THAT(refus("PK\x03\x04…"), HasSubstr("classeur"));
    // The length is given because the text ends in a zero byte, which a plain conversion to
    // std::string would drop.
    EXPECT_THAT(refus(std::string("SQLite format 3\0", 16)), HasSubstr("n'est pas un texte"));
}

TEST_P(Transfert, lit_les_dates_et_refuse_les_codes_qu_un_tableur_a_changes) {
    // The day comes first, a two-digit year 26 means 2026, and a time after the date is dropped. A
    // bare number, a day that does not exist and a month without a day are refused instead of
    // guessed.
    const std::pair<const char*, const char*> dates[] = {{"15/03/2026", "2026-03-15"},
                                                         {"15.03.26", "2026-03-15"},
                                                         {"15-3-2026", "2026-03-15"},
                                                         {"2026-03-15", "2026-03-15"},
                                                         {"15/03/2026 08:30", "2026-03-15"},
                                                         {"46096", ""},
                                                         {"31/02/2026", ""},
                                                         {"mars 2026", ""}};
    for (const auto& [tapee, lue] : dates) {
        const auto a =
            analyser(db, ecrire("employes\ncode\tnom\tprenom\tdate_embauche\nE9\tNze\tMarie\t" + std::string(tapee) + "\n"));
        // Refused rows are skipped here, so a bad date shows as nothing inserted, and the query
        // below then yields an empty text.
        EXPECT_EQ(importer(db, a, true).inserees, *lue ? 1u : 0u) << tapee;
        EXPECT_EQ(db.fetch_scalar("SELECT date_embauche FROM employes WHERE code = 'E9'").texte().substr(0, 10), lue) << tapee;
        // Frees the code E9, which the next case uses again.
        db.execute("DELETE FROM employes WHERE code = 'E9'");
    }
    // A telephone number turned into 2,41077E+11 has lost digits, so its row is refused. The code
    // E+1 has no digit before the E and passes, as does a number written with spaces.
    const auto a =
        analyser(db, ecrire("clients\ncode\traison_sociale\ttelephone1\nA\tA\t2,41077E+11\nB\tB\t077 12 34 56\nC\tE+1\t\n"));
    EXPECT_THAT(importer(db, a, true).erreurs, testing::ElementsAre(HasSubstr("« 2,41077E+11 »")));
}

TEST_P(Transfert, des_articles_n_entrent_pas_sans_leur_stock) {
    // The trigger below is written in SQLite's own syntax, so the other engines are skipped.
    if (!db.est_sqlite()) GTEST_SKIP() << "a fault that any engine may have";
    db.execute("CREATE TRIGGER panne BEFORE INSERT ON mouvements_stock BEGIN SELECT RAISE(ABORT, 'disque'); END");
    const auto a = analyser(db, ecrire("articles\ncode\tdesignation\tstock_initial\nCLOU\tClous\t5\n"));
    // Skipping refused rows does not cover a database error: the import stops, and the article
    // whose stock movement failed is not left behind without it.
    EXPECT_THROW(importer(db, a, true), ErreurBase);
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM articles"), Value(0));
    db.execute("DROP TRIGGER panne");
    // The same analysis goes in once the trigger is gone, which shows that the failed attempt left
    // nothing in its way.
    EXPECT_EQ(importer(db, a, true).stocks, 1u);
}

TEST_P(Transfert, le_stock_de_depart_d_articles_tapes_entre_en_stock) {
    // Only CIMENT gets its stock. SIROP is followed by lots, CLOU has a negative quantity, and VIS
    // carries an id, the mark of a row exported from another base. All four articles are still
    // created, and the reasons are listed apart.
    const auto bilan = importer(db,
                                analyser(db, ecrire("articles\nid\tcode\tdesignation\tprix_achat_ht\tstock_initial\tgere_lots\n"
                                                    "\tCIMENT\tCiment\t4 200\t300\t0\n\tSIROP\tSirop\t900\t20\t1\n"
                                                    "\tCLOU\tClous\t650\t-4\t0\n77\tVIS\tVis\t10\t50\t0\n")),
                                false);
    EXPECT_EQ(bilan.inserees, 4u);
    EXPECT_EQ(bilan.stocks, 1u);
    EXPECT_THAT(bilan.sans_stock,
                testing::ElementsAre(HasSubstr("CLOU : son stock est négatif"), HasSubstr("VIS : sa colonne « id »"),
                                     HasSubstr("SIROP : suivi par lots")));
    const auto stocks = db.fetch_all("SELECT article_code, quantite_reelle, prix_moyen_pondere FROM stocks");
    ASSERT_EQ(stocks.size(), 1u) << "another base has the movements of what it exported";
    // 300 units at the purchase price of 4,200 give a stock worth 1,260,000.
    EXPECT_EQ(stocks[0].reel("quantite_reelle") * stocks[0].reel("prix_moyen_pondere"), 300 * 4200);
}

TEST_P(Transfert, chaque_ligne_suit_les_regles_de_sa_table) {
    const auto a = analyser(db, ecrire("employes\ncode\traison_sociale\tnom\tprenom\tadresse_ligne1\tdate_embauche\n"
                                       "E1\tNze\tNze\tMarie\t\"BP 12\nLibreville\"\t15/03/2026\n"
                                       "E2\tObiang\t\tPaul\t\"La Sablière\t\n"
                                       "E3\tObiang\tObiang\tPaul\t\tdemain\n"));
    ASSERT_EQ(a.lignes.size(), 3u);
    // Nothing may stay from this attempt: a leftover E1 would add a third error, for a duplicate,
    // to the import that follows.
    EXPECT_THROW(importer(db, a, false), ErreurMetier);
    const auto bilan = importer(db, a, true);
    EXPECT_EQ(db.fetch_one("SELECT adresse_ligne1, date_embauche FROM employes WHERE code = 'E1'"),
              (Row{{"adresse_ligne1", "BP 12\nLibreville"}, {"date_embauche", "2026-03-15"}}));
    EXPECT_THAT(bilan.erreurs, testing::ElementsAre(testing::AllOf(HasSubstr("Ligne 5"), HasSubstr("obligatoire")),
                                                    testing::AllOf(HasSubstr("Ligne 6"), HasSubstr("date"))));
}

TEST_P(Transfert, refuse_un_fichier_qui_ne_convient_pas) {
    // One case for each thing that can be wrong: too few lines, an unknown table, a column that
    // may not be typed in, an empty header, a gap between two columns, a filter on an unknown
    // column, or no rows. The unknown table comes twice because two parts of its message are
    // checked.
    const std::pair<const char*, const char*> cas[] = {
        {"unites_mesure\n", "au moins 2 lignes"},
        {"réf\ncode\nA\n", "« réf » non reconnue"},
        {"réf\ncode\nA\n", "Écrivez « articles » seul"},
        {"clients\ncode\tencours_actuel\nA\t100 000\n", "une facture pour chaque dette"},
        {"unites_mesure\n\t\nA\n", "Ligne 2 vide"},
        {"unites_mesure\ncode\t\tlibelle\nA\tB\tC\n", "manque entre deux"},
        {"unites_mesure|absente=1\ncode\nA\n", "absente"},
        {"unites_mesure\ncode\n\n", "Aucune donnée"}};
    for (const auto& [texte, motif] : cas) EXPECT_THAT(refus(texte), HasSubstr(motif));
}

TEST_P(Transfert, une_ligne_refusee_arrete_tout_ou_est_sautee) {
    const auto a = analyser(db, ecrire("unites_mesure\ncode\tlibelle\nU1\tUn\nU1\tDouble\nU2\tDeux\n"));
    // Asks the base anew on each call, so it can be compared before and after an import.
    const auto presentes = [&] { return db.fetch_scalar("SELECT COUNT(*) FROM unites_mesure WHERE code IN ('U1', 'U2')"); };
    EXPECT_THROW(importer(db, a, false), ErreurMetier);
    // The first U1 was valid, yet it must be gone too: with false, the import is all or nothing.
    EXPECT_EQ(presentes(), Value(0));
    const auto bilan = importer(db, a, true);
    // When rows are skipped, the first U1 and U2 go in and only the second U1 is refused.
    EXPECT_EQ(bilan.inserees, 2u);
    ASSERT_EQ(bilan.erreurs.size(), 1u);
    EXPECT_THAT(bilan.erreurs[0], HasSubstr("Ligne 4"));  // as a spreadsheet numbers it
    EXPECT_EQ(presentes(), Value(2));
}

// An imported row must end up like one typed in a form, with the values that the form would have
// derived from the family, the options or the parent.
TEST_P(Transfert, complete_ce_qu_une_fiche_complete) {
    creer(FAMILLES_ARTICLES, {{"code", "CIM"}, {"libelle", "Ciments"}, {"compte_vente", "7011"}, {"vendre_en_negatif", 0}});
    creer(FAMILLES_ARTICLES, {{"code", "ABO"}, {"libelle", "Abonnements"}, {"est_abonnement", 1}});
    creer(TYPES_TARIFS, {{"code", "GROS"}, {"libelle", "Gros"}});
    creer(OPTIONS_LOGICIEL, {{"generation_auto_ref_article", 1}, {"nb_jours_echeance_factures", 15}});
    // Already the default depot, so that importing a new default one has something to take over
    // from.
    db.insert("depots", {{"code", "ANCIEN"}, {"libelle", "Ancien"}, {"est_par_defaut", 1}});
    importer(db, analyser(db, ecrire("employes\ncode\tnom\tprenom\nE7\tNze\tMarie\n")), false);
    importer(db, analyser(db, ecrire("articles\ndesignation\tfamille_code\nCiment gris\tCIM\nCiment blanc\tCIM\n")), false);
    importer(db, analyser(db, ecrire("depots\ncode\tlibelle\test_par_defaut\nNEUF\tNeuf\t1\n")), false);
    EXPECT_EQ(db.fetch_scalar("SELECT raison_sociale FROM employes WHERE code = 'E7'"), Value("Nze Marie"));
    // The file has no code column. Counting distinct codes proves that each article was given its
    // own, and the conditions that both took the account and the ban on negative sales from their
    // family.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(DISTINCT code) FROM articles WHERE compte_vente = '7011' AND vendre_en_negatif = 0"),
              Value(2));
    // NEUF was imported as the default, so ANCIEN must have lost that mark.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM depots WHERE est_par_defaut = 1"), Value(1));

    importer(db, analyser(db, ecrire("clients\ncode\traison_sociale\tcode_type_tarif\nC1\tBinta\tGROS\n")), false);
    // The file gives no payment term, so the 15 days come from the options.
    EXPECT_EQ(db.fetch_scalar("SELECT delai_paiement FROM clients WHERE code = 'C1'"), Value(15));
    // The price list named on the client's row also has to appear in the table that links clients
    // to price lists.
    EXPECT_EQ(db.fetch_scalar("SELECT code_client FROM tarifs_clients WHERE code_tarif = 'GROS'"), Value("C1"));
    importer(db, analyser(db, ecrire("familles_articles\ncode\tlibelle\tfamille_parente_code\nNET\tInternet\tABO\n")), false);
    // The new family takes its subscription mark from its parent ABO, and its stock is not
    // followed.
    EXPECT_EQ(db.fetch_one("SELECT est_abonnement, suivi_stock, vendre_en_negatif FROM familles_articles WHERE code = 'NET'"),
              (Row{{"est_abonnement", 1}, {"suivi_stock", 0}, {"vendre_en_negatif", 0}}));
}

TEST_P(Transfert, les_prix_de_rayon_entrent_par_un_tarif_taxes_comprises) {
    creer(TYPES_TAXES, {{"code", "TVA"}, {"libelle", "TVA"}, {"taux_defaut", 18}, {"s_applique_vente", 1}});
    creer(TYPES_TARIFS, {{"code", "RAYON"}, {"libelle", "Rayon"}, {"est_ttc", 1}, {"est_defaut", 1}});
    creer(OPTIONS_LOGICIEL, {{"taxe_defaut_vente", "TVA"}});
    const auto huile = analyser(db, ecrire("articles\ncode\tdesignation\tprix_vente_ht\nHUILE\tHuile d'arachide\t100\n"));
    // The price before tax is 100, and with 18 % of tax the client pays 118; the report says so,
    // since a shelf price typed in the wrong column would be noticed there.
    EXPECT_THAT(importer(db, huile, false).prix, HasSubstr("« Huile d'arachide » : le client paie 118"));
    const auto prix = analyser(db, ecrire("tarifs_articles|code_tarif=RAYON\ncode_article\tprix_ttc\nHUILE\t590\n"));
    // The RAYON list includes tax, so 590 is what the client pays and 590 / 1.18 = 500 is what the
    // article stores as its price before tax, as checked at the end.
    EXPECT_THAT(importer(db, prix, false).prix, HasSubstr("paie 590"));
    // The price is already there, so a second import does not change it and points to a new price
    // list instead.
    EXPECT_THAT(importer(db, prix, true).erreurs, testing::ElementsAre(HasSubstr("dans un nouveau tarif")));
    EXPECT_EQ(db.fetch_scalar("SELECT prix_vente_ht FROM articles WHERE code = 'HUILE'"), Value(500.0));
}

TEST_P(Transfert, demande_une_fois_ce_que_valent_les_points) {
    // A single point followed by three digits can mean thousands or decimals, and 25.000 is then
    // 25000 or 25. Two points, a comma after the point or a leading zero settle it. An earlier
    // 12.5 does not settle 500.000, but 1500.0 does settle 1.125, as a thousand there is written
    // without a point.
    const struct {
        const char* prix;
        const char* ambigu;
        double milliers, decimal;
    } cas[] = {{"25.000", "25.000", 25000, 25},
               {"25.000 FCFA", "25.000 FCFA", 25000, 25},
               {"1.250.000", "", 1250000, 1250000},
               {"1.250,50", "", 1250.5, 1250.5},
               {"25 000", "", 25000, 25000},
               {"1 500,5 F CFA", "", 1500.5, 1500.5},
               {"1.125", "1.125", 1125, 1.125},
               {"0.125", "", 0.125, 0.125},
               {"12.5\n\tB\tB\t500.000", "500.000", 12.5, 12.5},
               {"1500.0\n\tB\tB\t1.125", "", 1500, 1500}};
    for (const auto& c : cas) {
        // The text of the case may hold a second row, as the last two do. The empty id makes
        // plafond_credit the column with index 3, which is read below.
        auto a = analyser(db, ecrire("clients\nid\tcode\traison_sociale\tplafond_credit\n\tA\tA\t" + std::string(c.prix) + "\n"));
        EXPECT_EQ(a.nombre_ambigu, c.ambigu) << c.prix;
        if (*c.ambigu) {
            EXPECT_THROW(importer(db, a, false), ErreurMetier) << "nobody has answered";
        }
        for (const bool milliers : {true, false}) {
            // Only an ambiguous file gets an answer; for the others, both turns must show the same
            // number.
            if (*c.ambigu) a.points_de_milliers = milliers;
            EXPECT_EQ(apercu(a, 0)[3], affichage::quantite(milliers ? c.milliers : c.decimal)) << c.prix;
        }
    }
    // The value of the filter is examined too, not only the cells.
    EXPECT_EQ(analyser(db, ecrire("clients|plafond_credit=500.000\ncode\traison_sociale\nC\tC\n")).nombre_ambigu, "500.000");
    auto a = analyser(db, ecrire("clients\ncode\traison_sociale\tplafond_credit\nA\tA\t500.000\nB\tB\t1.250.000\n"));
    a.points_de_milliers = true;
    importer(db, a, false);
    // 500,000 and 1,250,000 make 1,750,000: the answer applies to the first, and the second could
    // be read in one way only.
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(plafond_credit) FROM clients WHERE code IN ('A', 'B')"), Value(1750000.0));
}

TEST_P(Transfert, laisse_sortir_ce_qui_se_consulte_et_entrer_ce_qui_se_cree) {
    creer(EMPLOYES, {{"code", "E1"}, {"nom", "Nze"}, {"prenom", "Marie"}, {"salaire_base", 850000}});
    // One payment to an employee and one to a client, each numbered after its kind so that an
    // export shows which of them came out.
    for (const char* type : {"EMPLOYE", "CLIENT"})
        db.insert("reglements", {{"numero", type},
                                 {"tiers_type", type},
                                 {"type_reglement", "REGLEMENT"},
                                 {"sens", "ENCAISSEMENT"},
                                 {"mode_paiement_code", "ESP"},
                                 {"montant", 850000}});
    // For each role, a table it may export and the only one of the four tried below that it may
    // import; an empty text means none of them.
    const struct {
        const char* role;
        std::map<std::string, Permissions> droits;
        const char* exportable;
        const char* importable;
    } roles[] = {
        {"CAISSE", {{"tickets_pos", {"LIST", "CREATE"}}, {"employes", {"LIST"}}}, "tickets_pos", ""},
        {"VENTE", {{"clients", {"LIST", "CREATE"}}, {"entetes_documents", {"LIST", "CREATE"}}}, "entetes_documents", "clients"},
        {"STOCK", {{"articles", {"LIST", "CREATE"}}, {"mouvements_stock", {"LIST", "CREATE"}}}, "mouvements_stock", "articles"},
        {"ACHAT", {{"fournisseurs", {"LIST", "CREATE"}}}, "fournisseurs", "fournisseurs"},
        {"PAIEMENT", {{"reglements", {"LIST", "CREATE", "UPDATE"}}}, "reglements", ""},
        {"SECRETARIAT", {{"employes", {"LIST", "CREATE"}}, {"departements", {"LIST", "CREATE"}}}, "departements", "departements"},
    };
    // Tells whether the act went through. Only ErreurMetier counts as a refusal; a database error
    // still fails the test.
    const auto permis = [](auto&& acte) {
        try {
            acte();
            return true;
        } catch (const ErreurMetier&) {
            return false;
        }
    };
    for (const auto& r : roles) {
        auto droits = r.droits;
        // Each role may open both the export and the import, so what differs below comes from its
        // rights on the tables.
        droits["export_donnees"] = droits["import_donnees"] = {"LIST"};
        role(r.role, droits);
        connecter(r.role, {r.role});
        EXPECT_TRUE(permis([&] { exporter(db, r.exportable, {"id"}, fichier); })) << r.role;
        // These stay closed to each role, even to CAISSE and SECRETARIAT, which may list
        // employees. They must not be offered in the list of tables either.
        for (const char* table : {"employes", "employes_rubriques_paie", "bulletins_paie", "lignes_bulletin_paie", "audit_log",
                                  "messages_postes", "utilisateurs", "operations_tresorerie"}) {
            EXPECT_FALSE(permis([&] { exporter(db, table, {"id"}, fichier); })) << r.role << " " << table;
            EXPECT_EQ(std::ranges::count(tables(db), table), 0) << r.role << " " << table;
        }
        for (const std::string table : {"clients", "articles", "fournisseurs", "departements"})
            EXPECT_EQ(permis([&] { analyser(db, ecrire(table + "\ncode\nX\n")); }), table == r.importable)
                << r.role << " " << table;
    }
    connecter("caissiere", {"PAIEMENT"});
    // The right to see payments does not extend to those made to employees, so only the client's
    // row comes out.
    exporter(db, "reglements", {"numero"}, fichier);
    EXPECT_EQ(fichiers::lire(fichier).value(), "reglements\nnumero\nCLIENT\n") << "what an employee was paid";
    // The returned row is kept for its id, which is needed to limit this user to one depot.
    const Row magasinier = connecter("magasinier", {"STOCK"});
    db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}});
    for (const char* depot : {"NORD", "SUD"}) {
        db.insert("depots", {{"code", depot}, {"libelle", depot}});
        db.insert("mouvements_stock", {{"numero", depot},
                                       {"type_mouvement", "MVT_ENTREE"},
                                       {"sens", "ENTREE"},
                                       {"article_code", "RIZ"},
                                       {"depot_destination_code", depot},
                                       {"quantite", 1}});
    }
    // Only NORD is opened to this user, so the movement of SUD must be left out of the export.
    db.bloc([&] { droits_model::definir_droits_depots(db, magasinier.entier("id"), {{"NORD", {"CONSULTATION"}}}); });
    exporter(db, "mouvements_stock", {"numero"}, fichier);
    EXPECT_EQ(fichiers::lire(fichier).value(), "mouvements_stock\nnumero\nNORD\n") << "what other depots hold";

    connecter("patron", {"ADMIN"});
    // Even an administrator cannot import these: documents, payments, stock, accounts, logs and
    // rights must not be written from a file.
    for (const std::string table :
         {"entetes_documents", "reglements", "tickets_pos", "sessions_caisse", "mouvements_stock", "stocks",
          "ecritures_comptables", "audit_log", "commandes_postes", "utilisateurs_roles", "permissions"})
        EXPECT_THAT(refus(table + "\nid\n1\n"), HasSubstr("ne s'importe pas")) << table;
    // Goes through each table that is offered, so a new one is covered without being named here.
    // It may accept the file, refuse imports, or have no id column; any other message fails.
    for (const auto& table : tables(db))
        EXPECT_THAT(refus(table + "\nid\n1\n"),
                    testing::AnyOf("", HasSubstr("ne s'importe pas"), HasSubstr("Colonne(s) inconnue(s)")))
            << table;
}
