// Every figure of a small company, worked out by hand.

#include "base/dates.h"
#include "modules/dettes.h"
#include "services/documents/documents_article.h"
#include "services/rapports/activite_de_test.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/tiers/envoi_service.h"
#include "utils/affichage.h"

using namespace indicateurs;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// GoogleTest builds a new fixture object for each test, so the constructor's articles and clients
// are set up every time, while the sales exist only in tests that call vendre_de_tout.
class Indicateurs : public ActiviteDeTest {};
SUR_CHAQUE_MOTEUR(Indicateurs);

}  // namespace

// Gathers in a vector what parcourir_articles_par_mois hands over one article at a time, in the
// order received, so that tests can count the articles and index them.
static std::vector<Mensuel> ventes_articles_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    std::vector<Mensuel> liste;
    parcourir_articles_par_mois(db, filtre, [&](const Mensuel& article) { liste.push_back(article); });
    return liste;
}

// The same sales are cut by article, by family and by client, and the margins must add up to the
// same sum each time: 1600 + 2000 + 1200 + 1700 + 50 = 6550 by article, 2800 + 3750 by family and
// by client. A margin is the sale less the cost: 3600 - 4 x 500 for RIZ, 3000 - 2 x 500 for
// COFFRET, 2400 - 12 x 100 for LAIT, 2000 - 300 for LIVRAISON.
TEST_P(Indicateurs, les_ventes_par_article_famille_et_client_s_accordent) {
    vendre_de_tout();
    // 5 sold, 1 back; 5000 less 1000 and 400. The kit was sold, not the rice in it, and costs as much; the carton, twelve pieces.
    EXPECT_THAT(
        lus(ventes_par_article(db, {.periode = annee}), {"code", "famille", "qte", "ca_ht", "marge_ht", "nb_documents"}),
        ElementsAre("RIZ | Vivres | 4 | 3600 | 1600 | 1", "COFFRET | — | 1 | 3000 | 2000 | 1",
                    "LAIT | Vivres | 12 | 2400 | 1200 | 1", "LIVRAISON | — | 1 | 2000 | 1700 | 1", " | — | 1 | 50 | 50 | 1"));
    // Asking for amounts alone must change neither the order of the rows nor their quantities and
    // margins.
    EXPECT_THAT(lus(ventes_par_article(db, {.periode = annee, .montants_seuls = true}), {"code", "qte", "ca_ht", "marge_ht"}),
                ElementsAre("RIZ | 4 | 3600 | 1600", "COFFRET | 1 | 3000 | 2000", "LAIT | 12 | 2400 | 1200",
                            "LIVRAISON | 1 | 2000 | 1700", " | 1 | 50 | 50"));
    // The limit applies after sorting by sales: 3600 and 3000 stay, and LAIT at 2400 drops out.
    EXPECT_THAT(lus(ventes_par_article(db, {.periode = annee, .limite = 2, .montants_seuls = true}), {"code", "marge_ht"}),
                ElementsAre("RIZ | 1600", "COFFRET | 2000"));
    // Whatever has no family shares one row: 3000 for the kit, 2000 for the delivery and 50 for
    // the free line make 5050.
    EXPECT_THAT(lus(ventes_par_famille(db, {.periode = annee}), {"famille", "ca_ht", "marge_ht", "nb_clients"}),
                ElementsAre("Vivres | 6000 | 2800 | 1", "— | 5050 | 3750 | 1"));
    // Only the end of the sentence is compared, so its wording may change as long as it closes on
    // the total margin.
    EXPECT_THAT(marge_sur_le_vendu(db, annee), testing::EndsWith(affichage::argent(6550)));
    // The invoice under another name stays with Binta, and her return and credit note lower the
    // amount without counting as documents, hence 2. The rates are 2800 / 6000 and 3750 / 5050.
    EXPECT_THAT(lus(ventes_par_client(db, {.periode = annee}, true), {"nom", "nb_documents", "ca_ht", "marge_ht", "taux_marge"}),
                ElementsAre("Binta | 2 | 6000 | 2800 | 46.67", "Moussa | 1 | 5050 | 3750 | 74.26"));

    // Within the family, RIZ with a margin of 1600 comes before LAIT with 1200, and the limit
    // keeps the first.
    const FiltreVentes par_marge{.periode = annee, .famille = "Vivres", .tri = Tri::MARGE, .limite = 1};
    EXPECT_THAT(lus(ventes_par_article(db, par_marge), {"code"}), ElementsAre("RIZ"));
    // A search text of sixty letters that matches nobody must give no row, and not an error.
    EXPECT_THAT(lus(ventes_par_client(db, {.recherche = std::string(60, 'x')}), {"nom"}), IsEmpty());
    // A period of a single day includes that day, and the search ignores case and accepts a part
    // of the name. Only the carton of LAIT was sold to Binta on January 31.
    EXPECT_THAT(lus(ventes_par_client(db, {.periode = {"2026-01-31", "2026-01-31"}, .recherche = "bint"}), {"ca_ht"}),
                ElementsAre("2400"));

    // Binta only brought rice back in February.
    EXPECT_THAT(lus(ventes_par_article(db, {.periode = {"2026-02-01", "2026-02-28"}, .recherche = "riz"}), {"qte", "nb_clients"}),
                ElementsAre("-1 | 0"));

    // The bounds are given backwards on purpose: both months must still be found.
    const auto mois = ventes_articles_par_mois(db, {.periode = {"2026-12-31", "2026-01-01"}, .recherche = "riz"});
    ASSERT_EQ(mois.size(), 1u);
    EXPECT_EQ(mois[0].mois.at("2026-01").montant, 5000);
    // The return takes one piece back; the credit note of 400 lowers the amount but not the
    // quantity.
    EXPECT_EQ(mois[0].mois.at("2026-02").nombre, -1);
    EXPECT_EQ(mois[0].total.montant, 3600);
    // A second line without article, which the search for "divers" must leave out: merged with the
    // first, they would give 57.
    piece("FACTURE_VENTE", "MOUSSA", "2026-02-12", {{{"designation", "Transport"}, {"prix_unitaire_ht", 7}}});
    EXPECT_EQ(ventes_articles_par_mois(db, {.periode = annee, .recherche = "divers"}).at(0).total.montant, 50);
    // Binta comes first with 6000 against 5057 for Moussa. Her February holds only the return and
    // the credit note: -1000 - 400.
    EXPECT_EQ(ca_clients_par_mois(db, {.periode = annee}).at(0).mois.at("2026-02").montant, -1400);

    // The change is measured against the reference period: -1400 - 7400 = -8800, which is -118.92
    // % of 7400. Moussa bought nothing in January, so his change in percent is null and not zero
    // or infinite. His 5057 is the invoice of 5050 plus the transport of 7.
    EXPECT_THAT(lus(variation_ventes(db, Axe::CLIENT, {"2026-02-01", "2026-02-28"}, {"2026-01-01", "2026-01-31"}),
                    {"libelle", "ca", "ca_reference", "ecart", "evolution"}),
                ElementsAre("Binta | -1400 | 7400 | -8800 | -118.92", "Moussa | 5057 | 0 | 5057 | ∅"));
    // The article's own screen must find the same margin as the report above.
    EXPECT_EQ(documents_article::cumuls(db, "RIZ", "2026-02-28")[0].marge_ht, 1600);

    // Lines without article are looked for one by one.
    piece("FACTURE_VENTE", "MOUSSA", "2026-02-12", {{{"designation", "Transport"}, {"prix_unitaire_ht", 70}}});
    // Transport now adds up to 77, more than the 50 of Divers, so a search that only looked at the
    // largest line without article would miss this one.
    EXPECT_EQ(ventes_articles_par_mois(db, {.periode = annee, .recherche = "div"}).at(0).total.montant, 50);
}

// The margin of a kit rests on the cost of its contents, on invoices as on tickets. A stock row
// for the kit itself, with its own average price, must not replace that cost.
TEST_P(Indicateurs, un_coffret_coute_ce_qu_il_contient_meme_compte_autrefois) {
    vendre_de_tout();
    ouvrir(0);
    vendre({{"COFFRET", 1}});
    // Read twice through the same function, so that the comparison covers every article and not
    // only the kit.
    const auto marges = [&] { return lus(ventes_par_article(db, {}), {"code", "marge_ht"}); };
    const auto avant = marges();
    // If this 900 were taken as the unit cost, the margin of each COFFRET would go from 2000 to
    // 2100 and the two readings would differ.
    db.insert("stocks", {{"article_code", "COFFRET"}, {"depot_code", "DEPOT-PRINCIPAL"}, {"prix_moyen_pondere", 900}});
    EXPECT_EQ(marges(), avant);
}

// Sales come from both invoices and till tickets, so the monthly totals must take each ticket
// once. February sells 5050 to Moussa, gives 1400 back to Binta and adds a ticket of 400, which
// makes 4050.
TEST_P(Indicateurs, les_mois_et_les_periodes_comptent_les_tickets_sans_facture) {
    vendre_de_tout();
    ouvrir(0);
    vendre({{"LAIT", 2}});
    // The last second of the month: a period ending on February 28 must include that whole day,
    // and not stop at midnight when it begins.
    db.execute("UPDATE tickets_pos SET date_ticket = '2026-02-28 23:59:59'");
    piece("FACTURE_ACHAT", "GROS", "2026-03-02", {{{"article_code", "RIZ"}, {"quantite", 2}, {"prix_unitaire_ht", 500}}});
    piece("RETOUR_ACHAT", "GROS", "2026-03-03", {{{"article_code", "RIZ"}, {"quantite", 1}, {"prix_unitaire_ht", 500}}});
    // Only the expense in VALIDE counts, so March shows 90. The odd amounts 7 and 5 would give
    // away a cancelled or draft one slipping into the sum.
    for (const auto& [numero, montant, statut] : {std::tuple{"D1", 90, "VALIDE"}, {"D2", 7, "ANNULE"}, {"D3", 5, "BROUILLON"}})
        creer(DEPENSES, {{"numero", numero},
                         {"libelle", "Loyer"},
                         {"date_depense", "2026-03-04"},
                         {"montant_ht", montant},
                         {"montant_ttc", montant},
                         {"statut", statut}});
    tresorerie_service::apport(db, "ESP", 1'000'000);  // the owner's money is no receipt
    // Brings the payments into the year and month under test, whatever the day on which the test
    // runs.
    db.execute("UPDATE reglements SET date_reglement = '2026-02-20'");

    const std::vector<std::string> colonnes = {"mois", "ventes", "achats", "depenses", "resultat"};
    // March sells nothing, buys 1000 less 500 returned and spends 90: 0 - 500 - 90 = -590. The
    // latest month comes first.
    EXPECT_THAT(lus(resultat_par_mois(db, annee), colonnes),
                ElementsAre("2026-03 | 0 | 500 | 90 | -590", "2026-02 | 4050 | 0 | 0 | 4050", "2026-01 | 7400 | 0 | 0 | 7400"));
    const auto fevrier = totaux_periode(db, {"2026-02-01", "2026-02-28"});
    EXPECT_EQ(fevrier.ventes, 4050);
    // Only the ticket brought money in; the invoices are unpaid and the contribution is left out.
    EXPECT_EQ(fevrier.encaisse, 400);
    EXPECT_EQ(totaux_periode(db, {"2026-03-01", "2026-03-31"}).resultat(), -590);
    // One receipt, not two: the contribution of 1 000 000 is left out of the count as well as of
    // the amount.
    EXPECT_THAT(lus(recettes_par_mois(db, annee), {"mois", "encaisse", "nb_enc", "nb_dec", "solde"}),
                ElementsAre("2026-02 | 400 | 1 | 0 | 400"));
    EXPECT_THAT(lus(recettes_par_mode(db, annee), {"code", "encaisse"}), ElementsAre("ESP | 400"));
    // For one client, nb counts invoices alone, so February has an amount but a count of 0.
    EXPECT_THAT(lus(ca_par_mois(db, Sens::VENTE, annee, "binta"), {"mois", "ca_ht", "nb"}),
                ElementsAre("2026-02 | -1400 | 0", "2026-01 | 7400 | 2"));
    // Two sales count, Moussa's invoice and the ticket. What is left to receive is 4050 - 400 =
    // 3650.
    EXPECT_THAT(lus(ca_par_mois(db, Sens::VENTE, {"2026-02-01", "2026-02-28"}), {"ca_ttc", "nb", "encaisse", "restant"}),
                ElementsAre("4050 | 2 | 400 | 3650"));

    // Taxes are declared as the books take them: of what is final, and of expenses. Those of a ticket don't wait for an invoice.
    db.execute("UPDATE entetes_documents SET total_taxes = 18");
    db.execute("UPDATE tickets_pos SET total_taxes = 4");
    db.execute("UPDATE depenses SET montant_taxe = 2");
    // No invoice is final yet, so only the ticket's 4 and the validated expense's 2 appear.
    EXPECT_THAT(lus(tva_par_mois(db, annee), {"mois", "tva_coll", "tva_ded", "net"}),
                ElementsAre("2026-03 | 0 | 2 | -2", "2026-02 | 4 | 0 | 4"));
    // Cancelled documents stay out, and so does the supplier return, which would otherwise take
    // its 18 off the tax deducted in March.
    db.execute("UPDATE entetes_documents SET statut = 'VALIDE' WHERE statut <> 'ANNULE' AND type_document <> 'RETOUR_ACHAT'");
    // March deducts 18 from the purchase and 2 from the expense. February is 18 for Moussa's
    // invoice, less 18 for the return and 18 for the credit note, plus 4 for the ticket: -14. The
    // quote is now VALIDE too and still counts for nothing. January has two invoices, 36.
    EXPECT_THAT(lus(tva_par_mois(db, annee), {"mois", "tva_coll", "tva_ded", "net"}),
                ElementsAre("2026-03 | 0 | 20 | -20", "2026-02 | -14 | 0 | -14", "2026-01 | 36 | 0 | 36"));
    EXPECT_THAT(lus(depenses_par_categorie(db, annee), {"categorie_libelle", "nb", "total_ttc"}), ElementsAre("— | 1 | 90"));
    // The return lowers the amount to 500, but neither counts as a document nor moves the last
    // purchase to March 3.
    EXPECT_THAT(lus(achats_par_fournisseur(db, {.periode = annee}), {"nom", "nb_documents", "achats_ht", "derniere"}),
                ElementsAre("Le grossiste | 1 | 500 | 2026-03-02"));
}

// Each tax has its own collected and deducted amounts, and their sums must equal the monthly
// declaration. With an excise of 20 % that is neither recoverable nor applied to sales, the test
// also checks that such a tax appears on neither side.
TEST_P(Indicateurs, chaque_taxe_se_declare_a_part) {
    // Creates a tax and attaches it to RIZ. Documents recorded earlier are not touched, so the
    // order of taxer and passer matters in this test.
    const auto taxer = [&](const char* code, double taux, const Row& valeurs = {}) {
        creer(TYPES_TAXES, Row{{"code", code}, {"libelle", code}, {"taux_defaut", taux}}.mettre(valeurs));
        creer(TAXES_ARTICLES, {{"article_code", "RIZ"}, {"taxe_code", code}});
    };
    taxer("TVA", 18);
    // Records a document for RIZ at 1000 apiece and makes it final, since only final documents are
    // declared. The type is compared through a string_view, which compares the text; two plain
    // char pointers would compare addresses.
    const auto passer = [&](const char* type, double quantite) {
        db.execute("UPDATE entetes_documents SET statut = 'VALIDE' WHERE numero = ?",
                   {piece(type, type == std::string_view("FACTURE_ACHAT") ? "GROS" : "BINTA", "2026-03-02",
                          {{{"article_code", "RIZ"}, {"quantite", quantite}, {"prix_unitaire_ht", 1000}}})});
    };
    passer("FACTURE_VENTE", 1);
    // With a single tax there is nothing to tell apart, and the sentence is empty.
    EXPECT_EQ(par_taxe(db, annee), "");
    taxer("CSS", 1);
    taxer("DOUANE", 20, {{"est_recuperable", 0}, {"s_applique_vente", 0}});
    passer("FACTURE_VENTE", 5);
    passer("RETOUR_VENTE", 1);
    passer("FACTURE_ACHAT", 3);
    ouvrir(0);
    vendre({{"RIZ", 1}});
    db.execute("UPDATE tickets_pos SET date_ticket = '2026-03-02 10:00:00'");
    const std::string dit = par_taxe(db, annee);
    // TVA collected is 180 + 900 - 180 for the documents and 180 for the ticket, 1080; deducted is
    // 18 % of 3000, 540. CSS came after the first invoice: 50 - 10 + 10 = 50 collected, 30
    // deducted. The thousands are parted by a narrow no-break space, so an ordinary space would
    // fail.
    EXPECT_EQ(dit, "CSS : 50 collectés, 30 déduits · TVA : 1\u202F080 collectés, 540 déduits.");
    // Same amounts taken together: 1080 + 50 and 540 + 30.
    EXPECT_THAT(lus(tva_par_mois(db, annee), {"tva_coll", "tva_ded"}), ElementsAre("1130 | 570"));
}

// What clients owe is read by several functions: summary, open invoices, totals by client,
// reminders and balance. They must share out a credit in the same way and agree on the total.
TEST_P(Indicateurs, ce_qui_est_du_est_partout_le_meme) {
    const auto devoir = [&](const char* tiers, const char* jour, const char* echeance, double montant) {
        return piece("FACTURE_VENTE", tiers, jour, {{{"designation", "Divers"}, {"prix_unitaire_ht", montant}}},
                     {{"date_echeance", echeance}});
    };
    devoir("BINTA", "2026-01-01", "2026-01-31", 1000);
    const std::string retard = devoir("BINTA", "2026-02-01", "2026-03-01", 2000);
    devoir("BINTA", "2026-03-20", "2026-04-07", 4000);
    devoir("MOUSSA", "2026-03-01", "2026-05-30", 8000);
    // Credits go by due date and not by document date. Were this invoice paid first, it would take
    // 100 of the credit and leave 1600 on the second one instead of 1500.
    devoir("BINTA", "2025-12-01", "2026-06-30", 100);  // the oldest, and due last
    // Binta has 1500 to her credit: they pay the first invoice, and a part of the second.
    piece("AVOIR_FINANCIER", "BINTA", "2026-03-02", {{{"designation", "Geste"}, {"prix_unitaire_ht", 1500}}});
    const std::string jour = "2026-03-31";

    const auto resume = resume_echeances(db, CLIENT, {.jour = jour});
    // Not yet due are 4000 + 8000 + 100 = 12100. The second invoice keeps 2000 - 500 = 1500 and is
    // 30 days late, the last day of its bracket.
    EXPECT_THAT(resume.tranches, ElementsAre(12100, 1500, 0, 0, 0));
    EXPECT_EQ(resume.total, 13600);
    // Due on April 7, exactly seven days away: the limit is included.
    EXPECT_EQ(resume.a_venir_7, 4000);
    EXPECT_EQ(resume.nb_factures, 4);
    EXPECT_EQ(resume.nb_tiers_en_retard, 1);
    double du = 0;
    // The debts computed by another module must give the same total as the summary.
    for (const auto& [_, montant] : dettes::de_tous(db, CLIENT)) du += montant;
    EXPECT_EQ(du, resume.total);

    // The document still says 2000 remaining, while du takes off the part covered by the credit.
    const auto ouvertes = factures_ouvertes(db, CLIENT, {.jour = jour, .etat = FiltreEcheances::ECHU});
    EXPECT_THAT(lus(ouvertes, {"numero", "montant_restant", "du", "jours_retard", "tranche"}),
                ElementsAre(retard + " | 2000 | 1500 | 30 | 1_30"));
    // An invoice due on the very day is still to come, and not late, even with a horizon of zero
    // days.
    EXPECT_THAT(
        lus(factures_ouvertes(db, CLIENT, {.jour = "2026-04-07", .etat = FiltreEcheances::A_VENIR, .horizon_jours = 0}), {"du"}),
        ElementsAre("4000"));
    // Binta keeps three open invoices, 1500 + 4000 + 100 = 5600, and the date shown is the nearest
    // one due.
    EXPECT_THAT(lus(echeances_par_tiers(db, CLIENT, {.jour = jour}), {"nom", "nb", "du", "echeance"}),
                ElementsAre("Moussa | 1 | 8000 | 2026-05-30", "Binta | 3 | 5600 | 2026-03-01"));

    // A reminder is only about what is late: 1500 of Binta's 5600, and nothing for Moussa.
    EXPECT_THAT(lus(envoi_service::clients_a_relancer(db, {.aujourdhui = jour}), {"nom", "nb", "du", "echeance"}),
                ElementsAre("Binta | 1 | 1500 | 2026-03-01"));
    const FiltreBalance en_retard{.periode = {"2026-03-01", jour}, .parmi = FiltreBalance::EN_RETARD, .jour = jour};
    // The total covers the period, 4000 invoiced less the credit of 1500, while du is the whole
    // debt, including invoices from before March.
    EXPECT_THAT(lus(balance(db, CLIENT, en_retard), {"raison_sociale", "nb_fac", "total", "du", "du_echu"}),
                ElementsAre("Binta | 1 | 2500 | 5600 | 1500"));
    // Without a filter, clients who owe nothing are listed too, at zero.
    EXPECT_THAT(lus(balance(db, CLIENT, {.jour = jour}), {"code", "du"}),
                ElementsAre("MOUSSA | 8000", "BINTA | 5600", "CLI-CASH | 0", "COMPTOIR | 0"));
    EXPECT_THAT(lus(balance(db, FOURNISSEUR, {.parmi = FiltreBalance::DOIVENT}), {"code"}), IsEmpty());
}

// Checks the edges of the delays: a day too early gives nobody, the next day gives one client.
TEST_P(Indicateurs, qui_n_achete_plus_et_ce_qui_ne_se_vend_plus) {
    vendre_de_tout();
    db.execute("UPDATE articles SET date_creation = '2026-01-01 08:00:00'");
    const std::vector<std::string> client = {"code", "nb_documents", "derniere_vente", "jours_sans_achat"};
    // Binta bought for the last time on January 31: the return of February is no purchase.
    EXPECT_THAT(lus(clients_inactifs(db, {.jour = "2026-05-01"}), client), IsEmpty());
    // From January 31 to May 1 there are 90 days, not enough; on May 2 there are 91. Moussa, who
    // bought on February 10, is not listed. Those who never bought appear only on request, with no
    // date and no number of days.
    EXPECT_THAT(lus(clients_inactifs(db, {.inclure_jamais = true, .jour = "2026-05-02"}), client),
                ElementsAre("BINTA | 2 | 2026-01-31 | 91", "CLI-CASH | 0 | ∅ | ∅", "COMPTOIR | 0 | ∅ | ∅"));
    // A client is new in the month of the first sale, so Binta, who first bought in January, is
    // left out.
    EXPECT_THAT(lus(nouveaux_clients(db, {"2026-02-01", "2026-02-28"}), {"code", "premiere_vente", "ca_ttc"}),
                ElementsAre("MOUSSA | 2026-02-10 | 5050"));
    // LAIT has 120 - 12 = 108 left. RIZ is absent although its own last invoice is older than ten
    // days: two of it left in the kit of February 10.
    EXPECT_THAT(lus(articles_invendus(db, {.depuis_jours = 10, .en_stock = true, .jour = "2026-02-15"}),
                    {"code", "derniere_vente", "jours_sans_vente", "stock_reel"}),
                ElementsAre("LAIT | 2026-01-31 | 15 | 108"));
}

TEST_P(Indicateurs, le_stock_les_lots_les_caisses_et_la_paie) {
    db.execute("UPDATE articles SET stock_mini = 100 WHERE code IN ('RIZ', 'COFFRET')");
    // A stock equal to its minimum already raises an alert, without being out of stock. The kit
    // has a minimum too but no stock of its own, and raises none.
    EXPECT_THAT(lus(alertes_stock(db), {"code", "stock", "rupture"}), ElementsAre("RIZ | 100 | 0"));
    const auto etat = etat_stock(db, {.famille = "Vivres", .depot_code = DEPOT});
    EXPECT_THAT(lus(etat, {"code_article", "statut_stock"}), ElementsAre("RIZ | CRITIQUE", "LAIT | NORMAL"));
    // 100 x 500 + 120 x 100.
    EXPECT_EQ(synthese_stock(etat).valeur, 62'000);

    article("YAOURT", 100, 0, {{"gere_lots", 1}});
    lot("YAOURT", "BON", 1, "2026-04-03");
    lot("YAOURT", "VIEUX", 1, "2026-03-21");
    lot("YAOURT", "RAPPEL", 1, "2026-04-01");
    lot("YAOURT", "LOIN", 1, "2026-05-01");
    db.execute("UPDATE lots_articles SET statut = 'BLOQUE' WHERE numero_lot = 'RAPPEL'");
    // Counting from March 31, an expired lot stays listed with negative days. The blocked one is
    // left out, and so is LOIN, 31 days away when 30 are asked for.
    EXPECT_THAT(lus(lots_a_perimer(db, 30, 0, "2026-03-31"), {"numero_lot", "jours_restants"}),
                ElementsAre("VIEUX | -10", "BON | 3"));
    // All at once, and one by one as lists read them: whatever an article may have.
    article("HUILE", 1000);
    // With the 3 added in the other depot, 13 exceeds the maximum of 12. SEL below will have 4 for
    // a minimum of 5. Both need the depots added together to get their status.
    article("SUCRE", 100, 10, {{"stock_maxi", 12}, {"famille_code", "VIVRES"}});
    article("SEL", 100, 0, {{"stock_mini", 5}});
    creer(DEPOTS, {{"code", "B"}, {"libelle", "Boutique"}});
    const auto a_la_boutique = [&](const char* code, double quantite, double valeur) {
        db.insert("stocks", {{"article_code", code},
                             {"depot_code", "B"},
                             {"quantite_reelle", quantite},
                             {"quantite_reservee", 1.5},
                             {"quantite_commandee", 7},
                             {"valeur_stock", valeur},
                             {"prix_moyen_pondere", 80}});
    };
    a_la_boutique("SUCRE", 3, 100);
    a_la_boutique("SEL", 4, 0);
    a_la_boutique("YAOURT", -1, -80);
    const auto ensemble = etat_stock(db);
    const auto s = synthese_stock(ensemble);
    EXPECT_THAT((std::vector{s.nb_rupture, s.nb_critique, s.nb_surstocke}), ElementsAre(1, 2, 1));
    std::vector<std::string> stock;
    // The columns are taken from the result itself, so the comparison with the view covers each of
    // them, including any added later. It needs at least one row.
    for (std::size_t i = 0; i < ensemble.front().size(); ++i) stock.push_back(ensemble.front().nom(i));
    EXPECT_EQ(lus(ensemble, stock), lus(db.fetch_all("SELECT * FROM view_stock_articles WHERE suivi_stock = 1 AND est_actif = 1"
                                                     " ORDER BY statut_stock, valeur_stock_total DESC, code_article"),
                                        stock));

    creer(CAISSES, {{"code", "CAI-02"}, {"libelle", "Annexe"}});
    ouvrir(5000);
    // A till that was never opened is listed with an empty session and zero.
    EXPECT_THAT(lus(soldes_caisses(db), {"caisse", "session", "solde"}),
                ElementsAre("Annexe |  | 0", "Comptoir | OUVERTE | 5000"));
    // 4900 is counted where 5000 was expected: the balance shown next is what was counted.
    sessions_caisse::fermer(db, session, {.especes = 4900});
    EXPECT_THAT(lus(soldes_caisses(db, {{caisse}}), {"session", "solde"}), ElementsAre("FERMEE | 4900"));
    db.execute("UPDATE sessions_caisse SET statut = 'CLOTUREE', date_cloture = '2026-03-15 19:00:00', solde_reporte = NULL");
    EXPECT_THAT(lus(soldes_caisses(db, {{caisse}}), {"session", "solde"}), ElementsAre("CLOTUREE | ∅"));  // nobody counted it

    creer(EMPLOYES, {{"code", "E1"}, {"nom", "Diallo"}, {"prenom", "Ali"}});
    // The first and last days of March and the first of April: each payslip must fall in its own
    // month. One costs 100 + 20, so March makes 240.
    for (const char* jour : {"2026-03-01", "2026-03-31", "2026-04-01"})
        db.insert("bulletins_paie", {{"numero", std::string("B") + jour},
                                     {"employe_code", "E1"},
                                     {"periode_debut", jour},
                                     {"periode_fin", jour},
                                     {"salaire_brut", 100},
                                     {"cotisations_patronales", 20}});
    EXPECT_THAT(lus(paie_par_mois(bulletins_paie(db, {.employe = "diallo"})), {"mois", "nb", "cout_total"}),
                ElementsAre("2026-04 | 1 | 120", "2026-03 | 2 | 240"));
}

TEST(Indicateur, les_mois_les_tranches_et_les_evolutions) {
    // The dates are given backwards and span a change of year; both end months are included. A
    // missing bound gives no month at all.
    EXPECT_THAT(mois_entre("2027-02-03", "2026-11-15"), ElementsAre("2026-11", "2026-12", "2027-01", "2027-02"));
    EXPECT_THAT(mois_entre("2026-01-01", ""), IsEmpty());
    const Date jour{2026, 3, 31};
    // Both sides of the limits: 0 and 1, 30 and 31, 90 and 91 days late.
    for (const auto& [retard, attendue] : std::vector<std::pair<int, Tranche>>{
             {0, NON_ECHU}, {1, DE_1_A_30}, {30, DE_1_A_30}, {31, DE_31_A_60}, {90, DE_61_A_90}, {91, PLUS_DE_90}})
        EXPECT_EQ(tranche(jour.plus_jours(-retard).texte(), jour), attendue) << retard;
    // Without a due date, an invoice goes into the oldest bracket.
    EXPECT_EQ(tranche("", jour), PLUS_DE_90);
    // The difference of 150 is divided by the size of the reference, 100, so going up from a
    // negative figure stays a positive change.
    EXPECT_EQ(evolution(50, -100), 150);
    // In floating point this reference is not quite zero. It must count as zero, or the change
    // would be an enormous percentage.
    EXPECT_EQ(evolution(10, 0.3 - 0.2 - 0.1), std::nullopt);
}
