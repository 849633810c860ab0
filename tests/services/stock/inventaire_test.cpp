// Physical counts, typed at the desk and sent by phones.

#include "services/stock/inventaire_service.h"

#include "db/query_builder.h"
#include "services/postes/verrous.h"
#include "services/stock/comptages_service.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/stock_de_test.h"

using namespace inventaire_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Checks physical counts, from the choice of the articles to the movements that bring the stock in
// line. A count typed at the desk goes through enregistrer or, for lots, compter_lots, with what
// the screen showed next to what was found. Counts sent by phones are stored first, then previewed
// and validated by comptages_service, which places them at the time they were made. Tests of the
// second kind use the fixture Comptages and must date their movements around that time, or what
// was sold since could not be told from what was counted.
class Inventaires : public StockDeTest {
protected:
    std::vector<std::string> codes(const Filtre& filtre = {}, const std::string& depot = D1) {
        std::vector<std::string> liste;
        for (const Article& a : lister(db, depot, filtre)) liste.push_back(a.article_code);
        return liste;
    }
    std::vector<std::string> mouvements(const std::string& numero) {
        return lignes(
            "SELECT numero, sens, depot_destination_code, depot_source_code, quantite, stock_avant, stock_apres,"
            " prix_moyen_avant, prix_moyen_apres FROM mouvements_stock WHERE document_numero = ? ORDER BY id",
            {numero});
    }
    double cout(const std::string& code) { return mouvements_service::etat_stock(db, code, D1).prix_moyen; }
};
SUR_CHAQUE_MOTEUR(Inventaires);

class Comptages : public Inventaires {
protected:
    // By default a count is made at ten and received at noon, which leaves room for movements
    // before it, and between it and its reception.
    static constexpr const char *DIX_HEURES = "2026-10-30 10:00:00", *RECU = "2026-10-30 12:00:00";

    // The session is shared beyond the fixture, so the destructor has to clear it. value() throws
    // if the admin account is missing.
    Comptages() { rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value()); }
    ~Comptages() override { rbac().clear(); }

    std::int64_t recevoir(const std::vector<Row>& comptees, const Row& autres = {}) {
        // Values in autres replace the defaults, which is how a test sends a count from another
        // depot. The counter gives each request its own id within a test.
        const Value id = db.insert(
            "inventaires_comptages",
            Row{{"id_requete", std::to_string(++requetes_)}, {"depot_code", D1}, {"recu_le", RECU}, {"fin", DIX_HEURES}}.mettre(
                autres));
        for (const Row& ligne : comptees)
            db.insert("inventaires_comptages_lignes", Row{{"comptage_id", id}, {"compte_le", DIX_HEURES}}.mettre(ligne));
        return id.entier();
    }
    /// What was recorded before the counts, and what after.
    void dater(const std::string& instant) {
        // The comparison is made on text: "2026-10-30 ..." sorts before "2026-11", so movements
        // already dated stay put and a second call moves just those recorded since. It relies on
        // new movements being stamped later than October 2026.
        db.execute("UPDATE mouvements_stock SET enregistre_le = ? WHERE enregistre_le > '2026-11'", {instant});
    }

private:
    int requetes_ = 0;
};
SUR_CHAQUE_MOTEUR(Comptages);

}  // namespace

TEST_P(Inventaires, seuls_les_articles_que_l_on_peut_compter_sont_proposes) {
    article("riz-25", {{"designation", "Riz"}, {"code_barre", "6181"}, {"famille_code", nullptr}});
    article("VIEUX", {{"est_actif", 0}});
    article("POSE", {{"suivi_stock", 0}});
    article("LIVRAISON", {{"type_article", "SERVICE"}});
    article("COFFRET", {{"type_article", "COMPOSE"}});
    article("LAIT", {{"gere_lots", 1}});
    creer(CONDITIONNEMENTS, {{"code", "SAC"}, {"libelle", "Sac"}, {"quantite_contenu", 25}, {"code_barre", "6182"}});
    article("SEL", {{"conditionnement_vente_defaut", "SAC"}});
    // 6182 is the barcode of the sack, not of the article: it leads to SEL through its default
    // packaging and tells that 25 units were scanned.
    EXPECT_EQ(inventaire_service::trouver(db, D1, "6182")->colis.contenu, 25);
    EXPECT_THAT(motif_non_inventoriable(db, "COFFRET"), HasSubstr("comptez ses composants"));
    entrer("riz-25", 10, 100);
    EXPECT_THAT(codes(), ElementsAre("riz-25"));
    // SEL has had no movement, so it appears when that condition is lifted. The inactive article,
    // the service, the kit, the untracked one and the one with lots stay out.
    EXPECT_THAT(codes({.mouvementes = false}), ElementsAre("riz-25", "SEL"));
    // Naming codes narrows the list but does not bring back LAIT, which is followed by lots.
    EXPECT_THAT(codes({.mouvementes = false, .codes = {"SEL", "LAIT"}}), ElementsAre("SEL"));
    EXPECT_THAT(codes({}, ""), IsEmpty());
    // A second row for the same depot, at a location: the article now has 10 at 100 and 30 at 200,
    // that is 40 at 7000 / 40 = 175.
    db.insert("stocks", {{"article_code", "riz-25"},
                         {"depot_code", D1},
                         {"emplacement_code", "A1"},
                         {"quantite_reelle", 30},
                         {"prix_moyen_pondere", 200}});
    // A reference may differ in case, be a barcode or have spaces around it.
    for (const char* reference : {"RIZ-25", "6181", " riz-25 "}) {
        const auto trouve = inventaire_service::trouver(db, D1, reference);
        ASSERT_TRUE(trouve) << reference;
        EXPECT_EQ(trouve->stock, 40);
        EXPECT_EQ(trouve->cout, 175);
    }
    EXPECT_EQ(inventaire_service::trouver(db, D1, "SEL")->cout, 0);
    for (const char* reference : {"", "VIEUX", "LAIT"}) EXPECT_FALSE(inventaire_service::trouver(db, D1, reference)) << reference;
    EXPECT_THAT(motif_non_inventoriable(db, "lait"), HasSubstr("suivi par lots"));
    EXPECT_EQ(motif_non_inventoriable(db, "SEL"), "");
    entrer("LAIT", 3, 50, "L1");
    const auto reste = hors_inventaire(db, D1);
    EXPECT_EQ(reste.articles, 1);
    // What the count leaves aside is still valued: 3 LAIT at 50 make 150.
    EXPECT_EQ(reste.valeur, 150);
}

TEST_P(Inventaires, les_lots_se_comptent_un_a_un) {
    article("LAIT", {{"gere_lots", 1}});
    entrer("LAIT", 10, 50, "L1", jour(30));
    entrer("LAIT", 5, 50, "L2", jour(10));
    entrer("LAIT", 2, 50, "L3");
    const auto reste = [&](const char* lot) { return lots_service::quantite_disponible(db, "LAIT", lot, D1); };
    mouvements_service::creer_sortie(db, {.article_code = "LAIT", .depot_code = D1, .quantite = 1, .lot_numero = "L1"});
    // Lots are switched off for one entry, the way to get 3 units without a lot, then on again.
    db.execute("UPDATE articles SET gere_lots = 0 WHERE code = 'LAIT'");
    entrer("LAIT", 3, 50);
    db.execute("UPDATE articles SET gere_lots = 1 WHERE code = 'LAIT'");

    // Shown as 10 before that one was sold; what had no lot was L4.
    std::vector<LotCompte> comptes = {
        {"L1", jour(30), 10, 8}, {"L2", jour(10), 5, 6}, {"L3", "", 2, 2}, {"L4", "", 0, 4}, {"", "", 3, 0}};
    // A row gives the lot, its date, the quantity shown and the quantity counted, and the
    // difference is applied to the current stock. L1 went from 10 to 8 on paper, so 2 leave the 9
    // still there and 7 remain. L3 is unchanged and writes nothing, hence 4 movements for 5 rows.
    EXPECT_EQ(compter_lots(db, D1, "LAIT", comptes).size(), 4);
    EXPECT_EQ(reste("L1"), 7);
    EXPECT_EQ(reste("L2"), 6);
    EXPECT_EQ(reste("L3"), 2);
    EXPECT_EQ(reste("L4"), 4);
    EXPECT_EQ(lots_service::quantite_sans_lot(db, "LAIT", D1), 0);
    // 7 + 6 + 2 + 4 = 19, with nothing left outside a lot.
    EXPECT_EQ(stock("LAIT"), 19);

    // Refused in part, it writes the rest when it is tried again.
    comptes = {{"L2", "", 6, 7}, {"L1", "", 100, 8}};
    // L1 would lose 92 out of 7, which throws, but the unit added to L2 stays written.
    EXPECT_THROW(compter_lots(db, D1, "LAIT", comptes), ErreurMetier);
    comptes.pop_back();
    // L2 alone is sent again and writes no further movement: it stays at 7 and does not go to 8.
    EXPECT_THAT(compter_lots(db, D1, "LAIT", comptes), IsEmpty());
    EXPECT_EQ(reste("L2"), 7);
}

TEST_P(Inventaires, ce_qui_manque_d_un_lot_manque_quoi_qu_on_en_ait_promis) {
    article("LAIT", {{"gere_lots", 1}});
    entrer("LAIT", 10, 50, "L1");
    entrer("LAIT", 10, 50, "L2");
    db.update("articles", {{"gere_peremption", 1}}, "code = 'LAIT'");  // its lots have no date
    piece("CDE-1", "BON_COMMANDE_CLI");
    // The order reserves the whole 20, so the count must be able to take goods that were promised.
    ligne("CDE-1", "LAIT", 20);
    role("MAGASIN", {{"saisie_inventaire", {"LIST"}}});
    connecter("koffi", {"MAGASIN"});
    // The user has just the right to list on the count screen and to transfer in this depot. The
    // row needs the id of the connected user, so it comes after connecter().
    db.insert("droits_depots_utilisateurs", {{"utilisateur_id", rbac().user_id()}, {"depot_code", D1}, {"droit", "TRANSFERT"}});

    std::vector<LotCompte> comptes = {{"L1", "", 10, 7}, {"L2", "", 10, 11}};
    // refus gives an empty text when nothing was thrown: neither the reservation, nor the missing
    // dates, nor the limited rights stop the count.
    EXPECT_EQ(refus([&] { compter_lots(db, D1, "LAIT", comptes); }), "");
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "L1", D1), 7);
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "L2", D1), 11);
}

TEST_P(Inventaires, seul_ce_qui_est_change_s_ecrit_sur_le_stock_du_moment) {
    for (const char* code : {"RIZ", "SEL", "CLOU", "EAU"}) article(code);
    // A cost of 0.004 is below the centime and would become 0 if it were rounded to two decimals.
    for (const char* code : {"RIZ", "SEL", "CLOU"}) entrer(code, 10, 0.004);
    db.insert("stocks", {{"article_code", "CLOU"}, {"depot_code", D1}, {"emplacement_code", "A1"}, {"quantite_reelle", 30}});
    // The till sells 3 of each while somebody counts.
    for (const char* code : {"RIZ", "SEL"})
        mouvements_service::creer_sortie(db, {.article_code = code, .depot_code = D1, .quantite = 3});

    // The cost differs by a ten-thousandth of a millionth, which counts as unchanged, and the
    // quantity is the one shown.
    EXPECT_EQ(refus([&] { enregistrer(db, D1, {{"RIZ", 10, 0.004, 10, 0.0040000001}}); }),
              "Aucune ligne modifiée : rien à enregistrer.");
    EXPECT_THAT(refus([&] { enregistrer(db, D1, {{"RIZ", 10, 0.004, -1, 0.004}}); }), HasSubstr("jamais négatifs"));
    // A row gives the quantity and cost shown, then those typed.
    const std::string numero = enregistrer(db, D1,
                                           {{"RIZ", 10, 0.004, 12, 0.004},   // counted 12
                                            {"SEL", 10, 0.004, 10, 50},      // a cost alone
                                            {"CLOU", 40, 0.004, 38, 0.004},  // 10 of them without location
                                            {"EAU", 0, 0, 5, 90}});
    // A changed quantity is what is really there: RIZ goes from 7 to 12, an entry of 5 and not of
    // 2. SEL kept the quantity shown, so its sale stands and a movement of 0 carries the new cost.
    // For CLOU, 40 becomes 38 through the row without location, hence 10 to 8 in the journal.
    EXPECT_THAT(mouvements(numero), ElementsAre(numero + "-001 | ENTREE | DEPOT-PRINCIPAL |  | 5 | 7 | 12 | 0.004 | 0.004",
                                                numero + "-002 | ENTREE | DEPOT-PRINCIPAL |  | 0 | 7 | 7 | 0.004 | 50",
                                                numero + "-003 | SORTIE |  | DEPOT-PRINCIPAL | 2 | 10 | 8 | 0.004 | 0.004",
                                                numero + "-004 | ENTREE | DEPOT-PRINCIPAL |  | 5 | 0 | 5 | 0 | 90"));
    EXPECT_EQ(stock("RIZ"), 12);
    EXPECT_EQ(cout("RIZ"), 0.004);
    EXPECT_EQ(stock("SEL"), 7);
    EXPECT_EQ(stock("CLOU"), 38);
}

TEST_P(Inventaires, un_coffret_compte_autrefois_perd_son_faux_stock) {
    for (const char* code : {"COFFRET", "SAVON", "RIZ"}) article(code);
    enregistrer(db, D1, {{"COFFRET", 0, 0, 5, 4500}, {"RIZ", 0, 0, 7, 100}});
    entrer("SAVON", 3, 200);  // it had a stock of its own before somebody changed its kind
    db.update("articles", {{"type_article", "COMPOSE"}}, "code IN ('COFFRET', 'SAVON')");
    // It runs twice to show that the second pass changes nothing more.
    for (int fois = 0; fois < 2; ++fois) inventaire_service::rattraper(db);
    // COFFRET had its stock from a count and loses it. SAVON is a kit now too, but its stock came
    // from an entry and is kept.
    EXPECT_THAT(lignes("SELECT article_code, quantite_reelle, valeur_stock FROM stocks ORDER BY article_code"),
                ElementsAre("COFFRET | 0 | 0", "RIZ | 7 | 700", "SAVON | 3 | 600"));
    // The old count stays in the journal and an opposite movement of the same value, 5 × 4500 =
    // 22500, cancels it.
    EXPECT_THAT(
        lignes("SELECT sens, quantite, valeur_totale_ht FROM mouvements_stock WHERE article_code = 'COFFRET' ORDER BY id"),
        ElementsAre("ENTREE | 5 | 22500", "SORTIE | 5 | 22500"));
}

TEST_P(Comptages, ce_qui_fut_vendu_depuis_le_comptage_reste_vendu) {
    for (const char* code : {"RIZ", "SEL", "EAU", "CLOU"}) article(code, {{"prix_achat_ht", 1500}});
    article("LAIT", {{"gere_lots", 1}});
    for (const char* code : {"RIZ", "SEL", "CLOU"}) entrer(code, 20, 100);
    dater("2026-10-30 09:00:00");
    // These movements and the desk count of SEL come after the first dater(), so the second one
    // puts them at half past ten, after the phone's count.
    mouvements_service::creer_sortie(db, {.article_code = "RIZ", .depot_code = D1, .quantite = 3});
    mouvements_service::creer_transfert(db, {.article_code = "CLOU", .depot_source = D1, .depot_destination = D2, .quantite = 5});
    enregistrer(db, D1, {{"SEL", 20, 100, 15, 100}});
    dater("2026-10-30 10:30:00");

    const auto comptage = recevoir({{{"article_code", "RIZ"}, {"quantite_comptee", 18}},
                                    {{"article_code", "CLOU"}, {"quantite_comptee", 20}},
                                    {{"article_code", "EAU"}, {"quantite_comptee", 4}},
                                    {{"article_code", "SEL"}, {"quantite_comptee", 9}},
                                    {{"article_code", "LAIT"}, {"quantite_comptee", 9}}});
    const auto apercu = comptages_service::previsualiser_ecarts(db, {comptage});
    // SEL was fixed at the desk at half past ten, and a count made at ten must not undo it.
    EXPECT_THAT(apercu.ecartes, ElementsAre(std::pair("SEL", "un inventaire plus récent a fixé ce stock"),
                                            std::pair("LAIT", "article inactif, suivi par lot ou sans suivi de stock")));
    ASSERT_EQ(apercu.lignes.size(), 3);
    // At ten there were 20 RIZ and 18 were found, so 2 are missing. Taken from the 17 left after
    // the sale, that gives 15.
    EXPECT_EQ(apercu.lignes[0].stock_theorique(), 20);
    EXPECT_EQ(apercu.lignes[0].stock_apres(), 15);
    // CLOU was complete at ten; the 5 transferred since are no discrepancy.
    EXPECT_EQ(apercu.lignes[1].ecart(), 0);

    const auto validation = comptages_service::valider_comptages(db, {comptage});
    // RIZ and EAU get a movement, CLOU needs none.
    EXPECT_EQ(validation.mouvements, 2);
    EXPECT_EQ(stock("RIZ"), 15);
    EXPECT_EQ(stock("CLOU"), 15);
    EXPECT_EQ(stock("EAU"), 4);
    // EAU had no stock and so no average cost: its purchase price is used.
    EXPECT_EQ(cout("EAU"), 1500);
    EXPECT_THAT(lignes("SELECT statut, motif FROM inventaires_comptages"), ElementsAre("VALIDE | " + validation.numero));
    EXPECT_EQ(refus([&] { comptages_service::valider_comptages(db, {comptage}); }), "Ce comptage a déjà été validé ou rejeté.");
}

TEST_P(Comptages, une_vente_saisie_avant_la_validation_se_corrige_ensuite) {
    article("RIZ");
    entrer("RIZ", 20, 100);
    piece("FV-1", "FACTURE_VENTE");
    const Value avant = ligne("FV-1", "RIZ", 1, {{"quantite_livree", 1}});
    dater("2026-10-30 09:00:00");
    const auto comptage = recevoir({{{"article_code", "RIZ"}, {"quantite_comptee", 30}}});
    const Value apres = ligne("FV-1", "RIZ", 5, {{"quantite_livree", 5}});
    dater("2026-10-30 11:00:00");
    const auto corriger = [&](const Value& id, double quantite) {
        // Both quantities change together, then the recomputation runs in its own block before the
        // stock is read.
        db.update("lignes_documents", {{"quantite_commandee", quantite}, {"quantite_livree", quantite}}, "id = ?", {id});
        db.bloc([&] { cout_moyen::remettre_a_jour(db); });
        return stock("RIZ");
    };
    comptages_service::valider_comptages(db, {comptage});
    // 19 were expected at ten and 30 were found, so 11 are added to the current 14. It is also 30
    // less the 5 sold later.
    EXPECT_EQ(stock("RIZ"), 25);
    EXPECT_EQ(corriger(apres, 3), 27);
    // With 9 sold before the count, 11 were expected and the count now brings 19. It still ends at
    // 30, and the later sale of 3 leaves 27.
    EXPECT_EQ(corriger(avant, 9), 27);  // the count has seen it
    // The count was validated after the second sale, yet it stands before it in the journal, at
    // the place where it was made.
    EXPECT_THAT(lignes("SELECT type_mouvement, stock_avant, stock_apres FROM mouvements_stock ORDER BY id"),
                ElementsAre("MVT_ENTREE | 0 | 20", "FACTURE_VENTE | 20 | 11", "INVENTAIRE | 11 | 30", "FACTURE_VENTE | 30 | 27"));
}

TEST_P(Comptages, un_article_compte_deux_fois_demande_un_choix) {
    article("RIZ");
    entrer("RIZ", 20, 100);
    dater("2026-10-30 09:00:00");
    const auto un = recevoir({{{"article_code", "RIZ"}, {"quantite_comptee", 18}}}),
               deux = recevoir({{{"article_code", "RIZ"}, {"quantite_comptee", 17}}}),
               ailleurs = recevoir({{{"article_code", "RIZ"}, {"quantite_comptee", 1}}}, {{"depot_code", D2}});
    EXPECT_THAT(refus([&] { comptages_service::previsualiser_ecarts(db, {un, ailleurs}); }), HasSubstr("le même dépôt"));
    // The duplicates are filed under the article code, with the lines among which to choose.
    const auto doublons = comptages_service::previsualiser_ecarts(db, {deux, un}).doublons;
    ASSERT_EQ(doublons.size(), 1);
    EXPECT_THAT(refus([&] { comptages_service::valider_comptages(db, {un, deux}); }),
                HasSubstr("L'article RIZ a été compté plusieurs"));
    // The third argument names the line to keep for RIZ. The preview was asked for deux first, yet
    // back() is the line of deux, as the stock of 17 shows.
    EXPECT_EQ(comptages_service::valider_comptages(db, {un, deux}, {{"RIZ", doublons.at("RIZ").back()}}).mouvements, 1);
    EXPECT_EQ(stock("RIZ"), 17);
    // The count whose line was not chosen is closed as well, so it cannot be validated later.
    EXPECT_EQ(db.table("inventaires_comptages").where("statut", "=", "VALIDE").count(), 2);
}

TEST(HeureDeComptage, suit_l_horloge_de_la_base) {
    const auto heure = [](const char* compte_le, const Row& comptage) {
        // Needs no database. The result is the time of day, with " !" added when there is a
        // warning; reception is at noon unless a case says otherwise.
        const auto h = comptages_service::heure_comptage(compte_le, Row{{"recu_le", "2026-10-30 12:00:00"}}.mettre(comptage));
        return (h.instant ? horodatage(*h.instant).substr(11) : "") + (h.alerte.empty() ? "" : " !");
    };
    // The phone's clock is 420 seconds ahead, so 10:07 becomes 10:00. The fraction of a second is
    // dropped.
    EXPECT_EQ(heure("2026-10-30T10:07:00.250+01:00", {{"decalage_horloge", 420}}), "10:00:00");
    // Without a known clock offset, the end of the count is taken and not the 10:07 of the line.
    EXPECT_EQ(heure("2026-10-30 10:07", {{"fin", "2026-10-30 11:00:00"}}), "11:00:00");
    EXPECT_EQ(heure("", {{"debut", "2026-10-30 09:00:00"}}), "09:00:00");
    // With no time at all, the reception is what remains, and the warning says so.
    EXPECT_EQ(heure("", {}), "12:00:00 !");
    // 30 seconds after the reception is brought back to it without a word; two minutes, in the
    // next case, is brought back with a warning.
    EXPECT_EQ(heure("2026-10-30 12:00:30", {}), "12:00:00");
    EXPECT_EQ(heure("2026-10-30 12:02:00", {}), "12:00:00 !");
}
