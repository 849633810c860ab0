/*
 * Checks the lists of documents, payments, till tickets and stock movements that stand behind the
 * figures of a client or an article. A test writes rows, describes a list with a Vue (genre,
 * portee, and a periode if wanted), then reads it with lire() and compares it with compter() or
 * with the totals of tiers_model. piece() tells what a row opens, and lisible() whether the
 * connected user may see the list at all. Options, roles and the connected user change what the
 * same Vue returns, so the order of steps within a test matters.
 */
#include "services/documents/pieces_liees.h"

#include "base/dates.h"
#include "services/caisse/caisse_de_test.h"
#include "services/documents/documents_article.h"

using namespace pieces_liees;
using testing::ElementsAre;

namespace {

// Headers and lines are written one by one with chosen numbers, dates and statuses, so that a test
// can set up combinations such as a deleted invoice or a cancelled one with lines.
class PiecesLiees : public CaisseDeTest {
protected:
    // Initialised once the base fixture is built, so BINTA must already exist by then. This is the
    // key stored in tiers_id, whereas the till takes the code.
    const Value binta = modeles::par_code(db, CLIENTS, "BINTA")->cle();

    // A valid sale to Binta unless autres says otherwise; a purchase, for instance, overrides
    // sens. The total is stored as given and is not worked out from any lines.
    void piece(const char* numero, const char* type, const std::string& jour, double total, const Row& autres = {}) {
        creer(ENTETES_DOCUMENTS, Row{{"numero", numero},
                                     {"type_document", type},
                                     {"statut", "VALIDE"},
                                     {"sens", "VENTE"},
                                     {"date_document", jour},
                                     {"tiers_type", "CLIENT"},
                                     {"tiers_id", binta},
                                     {"tiers_nom", "Binta"},
                                     {"total_ttc", total}}
                                     .mettre(autres));
    }
    // The amount is 100 per unit whatever the article's price: 2 gives 200 and 3.5 gives 350. The
    // line number is 1, so a second line of the same document must override it.
    void ligne(const char* piece, double quantite, const Row& autres = {}) {
        db.insert("lignes_documents", Row{{"document_numero", piece},
                                          {"numero_ligne", 1},
                                          {"article_code", "RIZ"},
                                          {"designation", "Riz"},
                                          {"quantite_commandee", quantite},
                                          {"total_ligne_ht", quantite * 100}}
                                          .mettre(autres));
    }
    // Keeps the order of lire(), which lets ElementsAre check the sorting too. A page is a size,
    // then the number of rows to skip.
    std::vector<std::string> numeros(const Vue& vue, const Value& cible, const Page& page = {100, 0}) {
        std::vector<std::string> numeros;
        for (const Row& r : lire(db, vue, cible, page)) numeros.push_back(r.texte("numero"));
        return numeros;
    }
};
SUR_CHAQUE_MOTEUR(PiecesLiees);

}  // namespace

TEST_P(PiecesLiees, la_liste_derriere_un_chiffre_lui_est_egale) {
    // The last day of the previous year lies outside the current one on whatever day the test
    // runs.
    const std::string jour = aujourdhui(), avant = std::to_string(Date::aujourdhui().annee - 1) + "-12-31";
    piece("F1", "FACTURE_VENTE", jour, 100'000);
    piece("A1", "AVOIR_FINANCIER", jour, 50'000);
    // This document and the four after it must stay out of the year's invoices. Each is worth 7,
    // so a single one let in would move the sum away from 50,000.
    piece("VIEILLE", "FACTURE_VENTE", avant, 7);
    piece("DEVIS", "DEVIS_PROFORMA", jour, 7);
    piece("BROUILLON", "FACTURE_VENTE", jour, 7, {{"statut", "BROUILLON"}});
    piece("ANNULEE", "FACTURE_VENTE", jour, 7, {{"statut", "ANNULE"}});
    piece("EFFACEE", "FACTURE_VENTE", jour, 7, {{"deleted", 1}});

    const Vue annee{.genre = CLIENT, .portee = FACTURES, .periode = tiers_model::Periode::ANNEE};
    double somme = 0;
    // The credit note is stored as +50,000 but has to be read as negative: 100,000 - 50,000 =
    // 50,000. The page is large enough to hold every row, without which the sum could not match
    // the figure.
    for (const Row& r : lire(db, annee, binta, {100, 0})) somme += r.reel("total_ttc");
    EXPECT_EQ(somme, 50'000);
    EXPECT_EQ(tiers_model::compte(db, tiers_model::CLIENT, binta).pieces.annee, somme);
    EXPECT_EQ(compter(db, annee, binta), 2);

    const Vue payes{.genre = CLIENT, .portee = PAIEMENTS, .periode = tiers_model::Periode::ANNEE};
    // Amounts are stored positive and sens carries the direction, so lire() has to give the sign:
    // 300 - 90 = 210.
    const auto payer = [&](const char* numero, const char* sens, double montant, const Value& mode) {
        db.insert("reglements", {{"numero", numero},
                                 {"type_reglement", "ENCAISSEMENT_CLIENT"},
                                 {"sens", sens},
                                 {"montant", montant},
                                 {"mode_paiement_code", mode},
                                 {"date_reglement", jour},
                                 {"tiers_type", "CLIENT"},
                                 {"tiers_id", binta}});
    };
    payer("R1", "ENCAISSEMENT", 300, "ESP");
    payer("R2", "DECAISSEMENT", 90, "ESP");
    // The code of the credit mode is looked up by its type, so the test does not depend on how
    // that mode is named.
    payer("R3", "ENCAISSEMENT", 7, db.fetch_scalar("SELECT code FROM modes_paiement WHERE type_paiement = 'CREDIT'"));
    somme = 0;
    for (const Row& r : lire(db, payes, binta, {100, 0})) somme += r.reel("montant");
    EXPECT_EQ(somme, 210) << "what was given back is deducted, and credit is no money";
    EXPECT_EQ(tiers_model::compte(db, tiers_model::CLIENT, binta).reglements.annee, somme);

    EXPECT_THAT(numeros({.genre = CLIENT, .portee = FACTURES}, binta), ElementsAre("A1", "F1", "VIEILLE"));
    // Six documents remain once the deleted one is left out. Skipping four leaves the last of
    // today's and, after it, the one from the year before.
    EXPECT_THAT(numeros({.genre = CLIENT}, binta, {2, 4}), ElementsAre("F1", "VIEILLE"));
    // Without a portee, drafts, cancelled documents and quotes are listed too; only the deleted
    // one is missing from the seven.
    EXPECT_EQ(compter(db, {.genre = CLIENT}, binta), 6);
    for (const Row& r : lire(db, {.genre = CLIENT}, binta, {100, 0}))
        EXPECT_EQ(r.est_null("montant_restant"), r.texte("numero") == "DEVIS") << "a quote owes nothing";
    // The same key read as a supplier's finds nothing: tiers_type has to be compared as well as
    // tiers_id, since a client and a supplier may share a number.
    EXPECT_EQ(compter(db, {.genre = FOURNISSEUR}, binta), 0);
}

// Several lines of one document are merged into one row, counted in stock units. For F1 that is 2
// + 3.5 × 12 = 44 and 200 + 350 = 550, the deleted line of 9 being left out.
TEST_P(PiecesLiees, un_article_a_une_ligne_par_document) {
    article("RIZ", 1000);
    piece("F1", "FACTURE_VENTE", "2026-01-02", 0, {{"statut", "BROUILLON"}});
    piece("F2", "FACTURE_VENTE", "2026-01-03", 0, {{"statut", "ANNULE"}});
    piece("C1", "BON_COMMANDE_FOU", "2026-01-04", 0, {{"sens", "ACHAT"}});
    ligne("F1", 2);
    ligne("F1", 3.5, {{"numero_ligne", 2}, {"coefficient_stock", 12}});  // boxes
    ligne("F1", 9, {{"numero_ligne", 3}, {"deleted", 1}});
    ligne("F2", 1);
    ligne("C1", 10);

    const Vue ventes{.genre = ARTICLE, .portee = VENTES};
    // The draft F1 and the cancelled F2 both count here; C1 is a purchase. F1 comes second because
    // it is the older.
    EXPECT_EQ(compter(db, ventes, "RIZ"), 2);
    const auto lues = lire(db, ventes, "RIZ", {100, 0});
    ASSERT_EQ(lues.size(), 2u);
    EXPECT_EQ(lues[1].texte("numero"), "F1");
    EXPECT_EQ(lues[1].reel("quantite"), 44);
    // This other reading keeps one row per line, so its last row holds the boxes alone: 3.5 × 12 =
    // 42.
    EXPECT_EQ(documents_article::lignes(db, {.article = "RIZ", .types = {"FACTURE_VENTE"}}, {}).back().reel("quantite_commandee"),
              42);
    EXPECT_EQ(lues[1].reel("total_ht"), 550);
    EXPECT_EQ(lues[1].texte("type_libelle"), "Facture de vente");
    EXPECT_THAT(numeros({.genre = ARTICLE, .portee = ACHATS}, "RIZ"), ElementsAre("C1"));
}

TEST_P(PiecesLiees, ce_qui_se_vend_a_la_caisse_est_une_vente_de_l_article) {
    article("RIZ", 1000, 20);
    piece("F1", "FACTURE_VENTE", "2026-01-02", 0);
    ligne("F1", 2);
    ouvrir();
    // The first ticket stays a ticket and has two lines of the same article; the second is turned
    // into an invoice just below.
    const Ticket garde = vendre({{"RIZ", 2}, {"RIZ", 1}}), facture = vendre({{"RIZ", 4}}, "BINTA");
    const std::string sa_facture = factures_tickets::facturer(db, {facture.id()}, "BINTA").front();

    const Vue ventes{.genre = ARTICLE, .portee = VENTES};
    // The invoiced ticket is represented by its invoice only, otherwise its 4 units would appear
    // twice. The order is left open because the other two sales are of the same day.
    EXPECT_THAT(numeros(ventes, "RIZ"), testing::UnorderedElementsAre("F1", garde.numero(), sa_facture));
    EXPECT_EQ(numeros(ventes, "RIZ").back(), "F1") << "the oldest";
    EXPECT_EQ(compter(db, ventes, "RIZ"), 3);
    EXPECT_THAT(numeros({.genre = ARTICLE, .portee = ACHATS}, "RIZ"), testing::IsEmpty());
    for (const Row& r : lire(db, ventes, "RIZ", {100, 0})) {
        const auto ouverte = pieces_liees::piece(db, ventes, r);
        ASSERT_TRUE(ouverte);
        if (r.texte("numero") != garde.numero()) continue;
        EXPECT_EQ(ouverte->ecran + " " + ouverte->cle.texte(), "tickets_pos " + std::to_string(garde.id()));
        EXPECT_EQ(r.reel("quantite"), 3) << "its two lines";
    }

    // A shop without invoices sees what it sold; who may not list tickets sees documents alone.
    option("module_facturation_actif", 0);
    // With invoicing off the list stays readable thanks to the tickets. F1 and the invoice
    // disappear, and the invoiced ticket does not come back in their place.
    EXPECT_TRUE(lisible(db, ventes));
    EXPECT_THAT(numeros(ventes, "RIZ"), ElementsAre(garde.numero()));
    option("module_facturation_actif", 1);
    // This role may list documents but has no right on tickets, so F1 and the invoice remain and
    // make 2.
    role("VENDEUR", {{"entetes_documents", {"LIST"}}});
    connecter("zoe", {"VENDEUR"});
    EXPECT_EQ(compter(db, ventes, "RIZ"), 2);
}

TEST_P(PiecesLiees, un_mouvement_dit_d_ou_et_vers_ou) {
    creer(DEPOTS, {{"code", "RESERVE"}, {"libelle", "Réserve"}});
    article("RIZ", 1000, 10);
    mouvements_service::creer_sortie(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 1});
    mouvements_service::creer_transfert(
        db, {.article_code = "RIZ", .depot_source = DEPOT, .depot_destination = "RESERVE", .quantite = 2});

    const Vue stock{.genre = ARTICLE, .portee = MOUVEMENTS};
    std::vector<std::string> dits;
    for (const Row& r : lire(db, stock, "RIZ", {100, 0})) {
        dits.push_back(r.texte("sens_libelle") + " " + r.texte("depot"));
        // A movement has no document to open, so piece() returns nothing for it.
        EXPECT_FALSE(pieces_liees::piece(db, stock, r));
    }
    ASSERT_EQ(std::ssize(dits), compter(db, stock, "RIZ"));
    // A superset, because the test fixes the wording of these three movements and not how many
    // rows a transfer makes. The entry is the one article() made for its 10 units.
    EXPECT_THAT(
        dits, testing::IsSupersetOf({"Entrée Dépôt principal", "Sortie Dépôt principal", "Transfert Dépôt principal → Réserve"}));
}

// LIST on documents opens the client's documents, but LIST_OWN on payments is not enough for the
// client's payments. Turning invoicing off closes the documents even to those who hold the right.
TEST_P(PiecesLiees, ne_se_lisent_qu_avec_le_droit_et_le_module) {
    role("VENDEUR", {{"entetes_documents", {"LIST"}}, {"reglements", {"LIST_OWN"}}});
    connecter("zoe", {"VENDEUR"});
    EXPECT_TRUE(lisible(db, {.genre = CLIENT}));
    EXPECT_FALSE(lisible(db, {.genre = CLIENT, .portee = PAIEMENTS}));
    option("module_facturation_actif", 0);
    EXPECT_FALSE(lisible(db, {.genre = CLIENT}));
}
