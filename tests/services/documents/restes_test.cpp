// A line knows the line that it comes from.

#include "services/documents/restes.h"
#include "base/dates.h"
#include "services/documents/avoirs.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_service.h"
#include "services/documents/livrable.h"
#include "services/documents/pieces_de_test.h"
#include "services/documents/provenance.h"
#include "services/documents/types_visibles.h"

using documents_service::transformer;
using testing::ElementsAre;

namespace {

// `saisir` writes a document with the answers about where its lines come from, and `reste` reads
// what is still open on each line of a source. Most tests here build a chain of documents this way
// and check that goods, reservations and amounts move once, whatever the order in which the
// documents are typed.
class Restes : public PiecesDeTest {
protected:
    /// Of each line, by this measure.
    std::vector<double> reste(const std::string& numero, double (restes::Ligne::*mesure)() const) {
        // `mesure` is a pointer to a member function, so one helper reads what is left to deliver,
        // invoice, return or credit. The values keep the order that restes::lire gives, and the
        // tests compare them by position.
        std::vector<double> quantites;
        for (const auto& l : restes::lire(db, numero)) quantites.push_back((l.*mesure)());
        return quantites;
    }
    /// Typed by itself; `provenances` answers what is asked then.
    std::string saisir(const std::string& type, std::vector<Row> lignes, const std::map<std::string, bool>& provenances) {
        auto piece = recu(type, std::move(lignes));
        // A number mapped to true says that the lines come from that document, to false that they
        // don't. With no answers, a document that could come from another is refused with a
        // provenance::Question.
        piece.accord.provenances = provenances;
        return documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    }
};
SUR_CHAQUE_MOTEUR(Restes);

}  // namespace

// Links between lines are wiped to imitate old data, then rebuilt. A line whose source is certain
// gets its link back; a doubtful one must stay without.
TEST_P(Restes, d_anciennes_pieces_sont_rattachees_ou_c_est_certain) {
    article("RIZ", 1000, 50);
    option("taxe_defaut_vente", nullptr);
    // The same article stands twice, at two net prices, 1000 and 900, so the article alone can't
    // tell which line comes from which.
    const Row cher = {{"article_code", "RIZ"}, {"quantite", 6}},
              solde = {{"article_code", "RIZ"}, {"quantite", 4}, {"remise", 10}};
    const std::string devis = enregistrer("DEVIS_PROFORMA", {solde, cher}),
                      facture = transformer(db, devis, "FACTURE_VENTE", {.statut = "VALIDE"}), avoir = avoirs::creer(db, facture);
    // 500 is the price of neither invoice line, so nothing says which of them this credit note is
    // about.
    auto autre = recu("AVOIR_FINANCIER", {{{"article_code", "RIZ"}, {"quantite", 1}, {"prix_unitaire_ht", 500}}});
    const std::string doute = documents_recus::enregistrer(db, autre).document.entete.texte("numero");
    // The header names the invoice while no line does: this is the doubtful case that must not be
    // guessed.
    db.update("entetes_documents", {{"document_origine_numero", facture}}, "numero = ?", {doute});
    // An order whose note had said which one it delivers.
    const std::string commande = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 9}}}),
                      bon = saisir("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 2}}}, {{commande, true}});
    // The link is removed from every line, and the order forgets below what it has delivered, so
    // the quote looks as if nothing had been invoiced.
    db.execute("UPDATE lignes_documents SET ligne_origine_id = NULL");
    db.execute("UPDATE lignes_documents SET quantite_livree = 0 WHERE document_numero = ?", {commande});
    EXPECT_THAT(reste(devis, &restes::Ligne::a_facturer), ElementsAre(4, 6));

    restes::rattacher_anciennes(db);
    EXPECT_THAT(reste(devis, &restes::Ligne::a_facturer), ElementsAre(0, 0));
    // The order of 9 has found its note of 2 again, so 7 stay reserved.
    EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 7);
    // The credit note gave back money and no goods: all can still be returned, and nothing is left
    // to credit.
    EXPECT_THAT(reste(facture, &restes::Ligne::a_rendre), ElementsAre(4, 6));
    EXPECT_THAT(reste(facture, &restes::Ligne::a_crediter), ElementsAre(0, 0));
    EXPECT_TRUE(db.table("lignes_documents").where("document_numero", "=", doute).where_raw("ligne_origine_id IS NULL").exists());
}

// Two orders reserve the whole stock, 6 + 4 of 10. A note typed by itself must say which of them
// it delivers, since it can only take what is reserved for its source.
TEST_P(Restes, un_bon_saisi_seul_livre_la_commande_qu_on_lui_dit) {
    article("RIZ", 1000, 10);
    article("SEL", 200, 50);
    const std::string cher = enregistrer("BON_COMMANDE_CLI",
                                         {{{"article_code", "RIZ"}, {"quantite", 6}}, {{"article_code", "SEL"}}}),
                      autre = enregistrer("BON_COMMANDE_CLI",
                                          {{{"article_code", "RIZ"}, {"quantite", 4}, {"prix_unitaire_ht", 900}}});
    EXPECT_EQ(disponible("RIZ"), 0);
    // With no answer the save has to stop with a question. FAIL catches the case where it goes
    // through in silence.
    try {
        saisir("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 8}}}, {});
        FAIL() << "nobody said what it delivers";
    } catch (const provenance::Question& q) {
        ASSERT_EQ(q.sources.size(), 2);
        EXPECT_EQ(q.sources.front().numero, cher);
        // The question also tells how much of the article each order still waits for.
        EXPECT_EQ(q.sources.front().articles.front().reste, 6);
    }
    EXPECT_THAT(refus([&] { saisir("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}}}, {{"", false}}); }),
                testing::HasSubstr("Stock insuffisant"))
        << "all of it is promised";

    // What is reserved for him is there for him, and one note may deliver two orders.
    const std::string bon =
        saisir("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 8}}}, {{cher, true}, {autre, true}});
    // The 8 are cut into 6 for the first order and 2 for the second, so that each line has one
    // source line.
    EXPECT_THAT(lignes(bon), ElementsAre("RIZ × 6", "RIZ × 2"));
    EXPECT_EQ(stock("RIZ"), 2);
    // The 2 still in stock are the rest of the second order, 4 - 2, so nobody else can have them.
    EXPECT_EQ(disponible("RIZ"), 0);
    EXPECT_THAT(reste(autre, &restes::Ligne::a_livrer), ElementsAre(2));
    // The salt of this order has not left, so the first invoice bears only the 6 delivered.
    EXPECT_THAT(lignes(transformer(db, cher, "FACTURE_VENTE")), ElementsAre("RIZ × 6")) << "what has left first";

    // An invoice typed by itself bills what the note has delivered, and brings the rest.
    const std::string facture = saisir("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 4}}}, {{autre, true}});
    // Of the 4 invoiced, 2 had left with the note and 2 leave now. They stay apart because only
    // the second line moves the stock, from 2 to 0.
    EXPECT_THAT(lignes(facture), ElementsAre("RIZ × 2", "RIZ × 2"));
    EXPECT_EQ(stock("RIZ"), 0);
    // All 4 are now both delivered and invoiced, which closes the order.
    EXPECT_EQ(entete(autre).texte("statut"), "TRANSFORME");

    // More than the note has delivered leaves now.
    mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 5, .prix_unitaire = 500});
    DocumentEnCours ouverte(db, entete(facture));
    LigneDocument livree = ouverte.lignes().front();
    // This line bills the 2 that the note delivered. Raised to 5, it can't cover the other 3, so
    // these get a line of their own and leave: 5 - 3 = 2.
    livree.quantite = 5;
    livree.retaxer();
    ouverte.poser(livree);
    ouverte.enregistrer();
    EXPECT_THAT(lignes(facture), ElementsAre("RIZ × 2", "RIZ × 3", "RIZ × 2"));
    EXPECT_EQ(stock("RIZ"), 2);
    verifier_la_base();
}

// Goods that left with a note must not leave again with the invoice. The test follows one note
// through partial billing, correction, return and cancellation, with lots and a kit in it.
TEST_P(Restes, une_facture_saisie_seule_porte_le_bon_qu_on_lui_dit) {
    article("RIZ", 1000, 50);
    article("LAIT", 500, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 4, "2099-01-01");
    lot("LAIT", "B", 4, "2099-02-01");
    kit("SAC", 1500, {{.code = "RIZ", .quantite = 2}});
    const auto vendre = [&](const char* article, double quantite) {
        return Row{{"article_code", article}, {"quantite", quantite}};
    };
    // The first note takes 10 and 2 more in the sack, the second 5: 50 - 17 = 33. Its 6 of LAIT
    // come from two lots, 4 from A and 2 from B.
    const std::string un = saisir("BON_LIVRAISON_CLI", {vendre("RIZ", 10), vendre("LAIT", 6), vendre("SAC", 1)}, {}),
                      deux = saisir("BON_LIVRAISON_CLI", {vendre("RIZ", 5)}, {});
    ASSERT_EQ(stock("RIZ"), 33);
    try {
        saisir("FACTURE_VENTE", {vendre("RIZ", 4)}, {});
        FAIL() << "nobody said whether it has left";
    } catch (const provenance::Question& q) {
        ASSERT_EQ(q.sources.size(), 2);
        EXPECT_EQ(q.sources.front().numero, deux) << "the latest";
        EXPECT_TRUE(q.sources.front().bon);
        // 10 and not 12: the rice inside the sack belongs to the kit and can't be billed as rice.
        EXPECT_EQ(q.sources.back().articles.front().reste, 10);
    }
    // The note named has 10 and 12 are typed. The 2 beyond may come from the other note, so the
    // question is put again instead of letting them leave.
    EXPECT_THAT(refus([&] { saisir("FACTURE_VENTE", {vendre("RIZ", 12)}, {{un, true}}); }), testing::HasSubstr(deux))
        << "what goes beyond may have left with the other one";

    // In parts, and both together: what no note has taken leaves now.
    const std::string partie = saisir("FACTURE_VENTE", {vendre("RIZ", 4)}, {{un, true}});
    // The goods had left with the note, so billing 4 of them moves nothing.
    EXPECT_EQ(stock("RIZ"), 33);
    const std::string facture =
        saisir("FACTURE_VENTE", {vendre("RIZ", 12), vendre("LAIT", 6), vendre("SAC", 1)}, {{un, true}, {deux, true}});
    // The notes had 6 and 5 left to bill, 11 in all, so of the 12 typed only 1 leaves now. Milk
    // and sack had all left before.
    EXPECT_EQ(stock("RIZ"), 32);
    EXPECT_EQ(stock("LAIT"), 2);
    // Four lines, since the milk stands once for each lot; the contents of the sack have no line
    // here.
    EXPECT_THAT(reste(un, &restes::Ligne::a_facturer), ElementsAre(0, 0, 0, 0));
    DocumentEnCours suite(db,
                          entete(facture));  // as the desk does, which has forgotten its answers: nothing is left to ask about
    suite.poser(suite.ligne("RIZ", 1));
    suite.enregistrer();
    EXPECT_EQ(stock("RIZ"), 31);
    verifier_la_base();

    // The note stays as it was billed.
    const Value awa = creer(CLIENTS, {{"code", "AWA"}, {"raison_sociale", "Awa"}}).valeurs()["id"];
    // An empty row removes the first line of the note, the 10 of RIZ; otherwise its quantity is
    // changed.
    const auto corriger = [&](const Row& change) {
        DocumentEnCours ouvert(db, entete(un));
        LigneDocument ligne = ouvert.lignes().front();
        if (change.empty()) {
            ouvert.retirer(ligne.id);
        } else {
            ligne.quantite = change.reel("quantite");
            ouvert.poser(ligne);
        }
        ouvert.enregistrer();
    };
    // Two invoices cover the 10 between them, so removing, lowering, cancelling, deleting or
    // moving the note to another client would each leave an invoice without its delivery.
    for (const auto& defaire : {std::function([&] { corriger({}); }), std::function([&] { corriger({{"quantite", 9}}); }),
                                std::function([&] { documents_service::annuler(db, un, "Erreur"); }),
                                std::function([&] { documents_service::supprimer(db, un); }), std::function([&] {
                                    DocumentEnCours ouvert(db, entete(un));
                                    ouvert.mettre({{"tiers_id", awa}, {"tiers_nom", "Awa"}});
                                    ouvert.enregistrer();
                                })})
        EXPECT_THAT(refus(defaire), testing::HasSubstr("est déjà sur la facture"));
    // Raising is allowed, because what was billed is still covered. The one more leaves now: 31 -
    // 1 = 30.
    EXPECT_EQ(refus([&] { corriger({{"quantite", 11}}); }), "");
    EXPECT_EQ(stock("RIZ"), 30);

    // What comes back does so where it had left from.
    EXPECT_THAT(lignes(saisir("RETOUR_VENTE", {vendre("LAIT", 5), vendre("SAC", 1)}, {{facture, true}})),
                ElementsAre("LAIT × 4 (A)", "LAIT × 1 (B)", "SAC × 1", "RIZ × 2"));
    // The milk went back to A first and then B, as it had left, and the sack brought its 2 of
    // rice: 30 + 2.
    EXPECT_EQ(stock("RIZ"), 32);
    documents_service::annuler(db, partie, "Erreur");
    // This invoice had moved nothing itself, so cancelling it moves nothing either. Its 4 only
    // become billable again on the note, which the next question names.
    EXPECT_EQ(stock("RIZ"), 32);
    EXPECT_THAT(refus([&] { saisir("FACTURE_VENTE", {vendre("RIZ", 4)}, {}); }), testing::HasSubstr(un));

    // Nor does one have to type it again.
    EXPECT_THAT(lignes(transformer(db, un, "FACTURE_VENTE")), ElementsAre("RIZ × 5"));
    // The note holds 11 after its correction and 6 are on the other invoice, so the 5 just billed
    // were the last.
    EXPECT_TRUE(documents_service::deja_transformee(db, entete(un)));
    const std::string devis = enregistrer("DEVIS_PROFORMA", {vendre("RIZ", 2)}),
                      livre = transformer(db, devis, "BON_LIVRAISON_CLI");
    // A note made from a quote is not billed by itself: the message sends the user back to the
    // quote, where both lead.
    EXPECT_THAT(refus([&] { transformer(db, livre, "FACTURE_VENTE"); }), testing::HasSubstr("transformez " + devis));
    EXPECT_EQ(stock("RIZ"), 30);

    // Beside an order, what has left is billed first.
    const std::string commande = enregistrer("BON_COMMANDE_CLI", {vendre("RIZ", 6)}),
                      trois = saisir("BON_LIVRAISON_CLI", {vendre("RIZ", 5)}, {{"", false}});
    // The 9 are filled from the note first, 5 that have left, and then from the order, 4 that
    // leave now. The order keeps 6 - 4 = 2 to invoice.
    saisir("FACTURE_VENTE", {vendre("RIZ", 9)}, {{commande, true}, {trois, true}});
    EXPECT_EQ(stock("RIZ"), 30 - 5 - 4);
    EXPECT_THAT(reste(commande, &restes::Ligne::a_facturer), ElementsAre(2));
    verifier_la_base();
    verifier_la_base();
}

// Notes of different ages wait for their invoice. The test fixes which ones are proposed, and in
// what order, for the quantity typed.
TEST_P(Restes, des_bons_se_facturent_en_fin_de_mois_et_plus_tard) {
    article("RIZ", 1000, 100);
    // Writes a note with a date in the past, since the order of the proposals depends on the age.
    const auto livrer = [&](double quantite, int il_y_a) {
        auto bon = recu("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", quantite}}});
        bon.entete.mettre("date_document", Date::aujourdhui().plus_jours(-il_y_a).texte());
        return documents_recus::enregistrer(db, bon).document.entete.texte("numero");
    };
    // The number is not kept: this note is too old to be proposed below, although nobody invoiced
    // it.
    livrer(3, 300);
    const std::string retard = livrer(7, 100), novembre = livrer(5, 39), decembre = livrer(5, 33), noel = livrer(6, 14);
    // Bills all of this note, which therefore must not appear among the proposals either.
    saisir("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 5}}}, {{novembre, true}});
    // A note whose quantity is exactly the one typed comes first: 5 finds `decembre`, 7 finds
    // `retard`. The others follow from the latest to the oldest, and so do all three for 18, which
    // matches no single note.
    for (const auto& [quantite, attendus] : std::map<double, std::vector<std::string>>{
             {5, {decembre, noel, retard}}, {7, {retard, noel, decembre}}, {18, {noel, decembre, retard}}}) {
        std::vector<std::string> proposes;
        try {
            saisir("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", quantite}}}, {});
        } catch (const provenance::Question& q) {
            for (const auto& source : q.sources) proposes.push_back(source.numero);
        }
        // If no question was asked the list is empty, and the comparison fails with the quantity
        // as its message.
        EXPECT_EQ(proposes, attendus) << quantite;
    }
    const double avant = stock("RIZ");
    // 18 is 7 + 5 + 6, the three notes together, so nothing more leaves.
    saisir("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 18}}}, {{retard, true}, {decembre, true}, {noel, true}});
    EXPECT_EQ(stock("RIZ"), avant);
    verifier_la_base();
}

// Each case types rice on a new invoice, answers the questions as they come and compares the
// lines. Three notes wait: 5 of RIZ with 2 of SEL, 6 of RIZ, and 3 of SEL.
TEST_P(Restes, plusieurs_bons_se_facturent_en_une_question) {
    article("RIZ", 1000, 100);
    article("SEL", 200, 100);
    const auto de = [](const char* article, double quantite) { return Row{{"article_code", article}, {"quantite", quantite}}; };
    const struct {
        double riz;                              // typed
        std::vector<std::vector<int>> reponses;  // the notes chosen, question by question
        // When true, all that the chosen notes still hold is taken, not just what was typed. With
        // 4 typed on the first note, this adds its last 1 of RIZ and its 2 of SEL.
        bool en_entier;
        std::vector<std::string> lignes;
        // What the notes don't cover leaves with the invoice: 20 typed against 5 + 6 gives 9, and
        // 5 typed with no note chosen gives 5.
        double sorti;
    } cas[] = {
        {5, {{0, 1}}, true, {"RIZ × 5", "SEL × 2", "RIZ × 6"}, 0},
        {5, {{0, 1, 2}}, true, {"RIZ × 5", "SEL × 2", "RIZ × 6", "SEL × 3"}, 0},
        {4, {{0}}, true, {"RIZ × 4", "RIZ × 1", "SEL × 2"}, 0},
        {4, {{0}}, false, {"RIZ × 4"}, 0},
        {20, {{0, 1}}, false, {"RIZ × 6", "RIZ × 5", "RIZ × 9"}, 9},
        {11, {{0}, {1}}, false, {"RIZ × 5", "RIZ × 6"}, 0},
        {5, {{}}, true, {"RIZ × 5"}, 5},
    };
    for (const auto& c : cas) {
        // Each case gets its own three notes, and they are cancelled at the end so that they don't
        // turn up in the questions of the next one.
        const std::string bons[] = {enregistrer("BON_LIVRAISON_CLI", {de("RIZ", 5), de("SEL", 2)}),
                                    enregistrer("BON_LIVRAISON_CLI", {de("RIZ", 6)}),
                                    enregistrer("BON_LIVRAISON_CLI", {de("SEL", 3)})};
        // Read after the notes have left, so that the differences below are the work of the
        // invoice alone.
        const double avant = stock("RIZ"), sel = stock("SEL");
        DocumentEnCours facture(db, "FACTURE_VENTE");
        // Kept outside the loop so that the answers add up: with 11 typed, the first note covers 5
        // and a second question is needed for the other 6.
        Accord accord;
        std::size_t questions = 0;
        // The save is tried again after each question, with the answers gathered so far. Client
        // and line are put back on every attempt, yet the expected lines hold the typed rice only
        // once.
        for (bool ecrite = false; !ecrite;) try {
                facture.mettre({{"tiers_id", entete(bons[0])["tiers_id"]}, {"tiers_nom", "Binta"}});
                facture.poser(facture.ligne("RIZ", c.riz));
                facture.enregistrer(accord);
                ecrite = true;
            } catch (const provenance::Question& q) {
                // Guards the index below, and ends the test if more questions come than the case
                // foresees, where the loop would otherwise go on.
                ASSERT_LT(questions, c.reponses.size()) << c.riz;
                // The note that has only salt is offered too, though rice was typed, because an
                // invoice may take notes whole.
                if (!questions) EXPECT_THAT(q.offertes, testing::SizeIs(3)) << "one has salt alone";
                std::set<std::string> choisis;
                for (const int i : c.reponses[questions]) choisis.insert(bons[i]);
                q.repondre(accord, choisis);
                accord.en_entier = c.en_entier;
                ++questions;
            }
        EXPECT_EQ(questions, c.reponses.size()) << c.riz;
        EXPECT_THAT(lignes(facture.numero()), testing::UnorderedElementsAreArray(c.lignes)) << c.riz;
        EXPECT_EQ(stock("RIZ"), avant - c.sorti) << c.riz;
        EXPECT_EQ(stock("SEL"), sel) << c.riz;
        verifier_la_base();
        // The invoice goes first, since a note that is on an invoice can't be cancelled. Only what
        // the invoice itself had moved comes back.
        documents_service::annuler(db, facture.numero(), "Erreur");
        EXPECT_EQ(stock("RIZ"), avant) << c.riz;
        for (const std::string& bon : bons) documents_service::annuler(db, bon, "Erreur");
    }
}

// An invoice with no line of its own can take whole notes, and it keeps the discount and the price
// that each of them gave.
TEST_P(Restes, une_facture_vide_reprend_des_bons_a_leurs_prix) {
    option("taxe_defaut_vente", nullptr);
    article("RIZ", 1000, 100);
    const std::string bons[] = {
        enregistrer("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 4}, {"remise", 10}}}),
        enregistrer("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 2}, {"prix_unitaire_ht", 950}}})};
    DocumentEnCours facture(db, "FACTURE_VENTE");
    facture.mettre({{"tiers_id", entete(bons[0])["tiers_id"]}, {"tiers_nom", "Binta"}});
    // Saved while still empty, so the two notes are found for a document that already has a number
    // and a client.
    facture.enregistrer();
    EXPECT_THAT(provenance::en_attente(db, entete(facture.numero())), testing::SizeIs(2));
    facture.provenir({bons[0], bons[1]});
    // Nothing was typed, so there is no quantity to match: without `en_entier` the named notes
    // would have nothing to fill.
    facture.enregistrer({.en_entier = true});
    // 4 at 1000 less 10 %, and 2 at 950: 5500, with no tax since the default one was removed.
    EXPECT_EQ(entete(facture.numero()).reel("total_ttc"), 4 * 900 + 2 * 950);
    // 100 - 4 - 2, as the notes left it.
    EXPECT_EQ(stock("RIZ"), 94);
    EXPECT_THAT(provenance::en_attente(db, entete(facture.numero())), testing::IsEmpty());
    verifier_la_base();
}

// Two desks prepare the same follow-up of one document. Only the first to save gets it; the other
// is refused as a whole, whether the goods had left with the source or not.
TEST_P(Restes, deux_postes_ne_reprennent_pas_la_meme_piece) {
    article("RIZ", 1000, 100);
    for (const auto& [source, suite] :
         std::initializer_list<std::pair<const char*, const char*>>{{"BON_LIVRAISON_CLI", "FACTURE_VENTE"},
                                                                    {"BON_COMMANDE_CLI", "FACTURE_VENTE"},
                                                                    {"FACTURE_VENTE", "BON_LIVRAISON_CLI"}}) {
        const std::string numero = enregistrer(source, {{{"article_code", "RIZ"}, {"quantite", 5}}});
        const Row tiers = {{"tiers_id", entete(numero)["tiers_id"]}, {"tiers_nom", "Binta"}};
        DocumentEnCours ici(db, DocumentEnCours::Type(suite)), ailleurs(db, DocumentEnCours::Type(suite));
        for (DocumentEnCours* piece : {&ici, &ailleurs}) piece->mettre(tiers), piece->provenir({numero});
        // `ici` prepares first but `ailleurs` saves first. Preparing gives no right to the goods,
        // so the sources must be checked again at the time of saving.
        ici.reserver({.en_entier = true});
        ailleurs.enregistrer({.en_entier = true});
        const double avant = stock("RIZ");
        // For a note the message names the invoice that took it; in the other two cases it names
        // the source itself.
        EXPECT_THAT(refus([&] { ici.enregistrer(); }),
                    testing::HasSubstr(source == std::string("BON_LIVRAISON_CLI") ? ailleurs.numero() : numero))
            << source;
        EXPECT_EQ(stock("RIZ"), avant) << source;
        // Its lines are not written either: the refusal leaves no half of a document behind.
        EXPECT_EQ(db.table("lignes_documents").where("document_numero", "=", ici.numero()).count(), 0);
    }
    verifier_la_base();
}

// The flag `deja_facture` on a note has to follow each change of the invoices and of the note
// itself. It is true only while all that the note delivered is billed.
TEST_P(Restes, un_bon_dit_s_il_est_facture) {
    article("RIZ", 1000, 100);
    article("BIERE", 900, 0, {{"coefficient_conversion", 24}});
    const auto de = [](const char* article, double quantite) { return Row{{"article_code", article}, {"quantite", quantite}}; };
    const auto facture = [&](const std::string& bon) { return entete(bon).vrai("deja_facture"); };
    const std::string seul = enregistrer("BON_LIVRAISON_CLI", {de("RIZ", 5), de("RIZ", 2)});
    EXPECT_FALSE(facture(seul));
    saisir("FACTURE_VENTE", {de("RIZ", 5)}, {{seul, true}});
    EXPECT_FALSE(facture(seul)) << "in part";
    const std::string reste = saisir("FACTURE_VENTE", {de("RIZ", 2)}, {{seul, true}});
    EXPECT_TRUE(facture(seul));
    // Taking back the second invoice leaves 2 of the 7 unbilled, so the flag falls again.
    documents_service::annuler(db, reste, "Erreur");
    EXPECT_FALSE(facture(seul));
    transformer(db, seul, "FACTURE_VENTE");
    EXPECT_TRUE(facture(seul));
    DocumentEnCours ouvert(db, entete(seul));
    // The one added is on no invoice, which is enough to open a note that was fully billed.
    ouvert.poser(ouvert.ligne("RIZ", 1));
    ouvert.enregistrer();
    EXPECT_FALSE(facture(seul)) << "something more has left";

    // Of an order, the first that was delivered is billed first.
    const std::string commande = enregistrer("BON_COMMANDE_CLI", {de("RIZ", 9)});
    std::vector<std::string> bons;
    // Two notes deliver 4 and 3 of the same order, and the invoices below name the order and not
    // the notes.
    for (const double quantite : {4, 3}) bons.push_back(saisir("BON_LIVRAISON_CLI", {de("RIZ", quantite)}, {{commande, true}}));
    // Billed quantities fill the notes in the order of delivery: 3 don't cover the first note, 4
    // cover it, 7 cover both.
    for (const auto& [quantite, factures] :
         std::map<double, std::vector<bool>>{{3, {false, false}}, {4, {true, false}}, {7, {true, true}}}) {
        const std::string partie = saisir("FACTURE_VENTE", {de("RIZ", quantite)}, {{commande, true}});
        // The extra parentheses keep the comma inside the braces from splitting the arguments of
        // the macro.
        EXPECT_EQ((std::vector{facture(bons[0]), facture(bons[1])}), factures) << quantite;
        // Each case starts with nothing billed; the check after the loop shows that the flags fall
        // back.
        documents_service::supprimer(db, partie);
    }
    EXPECT_FALSE(facture(bons[0]));

    // A former version of the program left nothing behind.
    const Row bouteilles = {{"article_code", "BIERE"}, {"conditionnement_id", 0}, {"quantite", 48}};
    const std::string recu = enregistrer("BON_RECEPTION", {bouteilles});
    // The receipt counts 48 single bottles and the invoice 2 packs of 24. They must be compared in
    // the same unit for the note to count as billed.
    saisir("FACTURE_ACHAT", {de("BIERE", 2)}, {{recu, true}});
    EXPECT_TRUE(facture(recu));
    // Every flag is set wrong in both directions, all 0 and then all 1. The catch-up must raise
    // the one and lower the other.
    for (const int laisse : {0, 1}) {
        db.execute("UPDATE entetes_documents SET deja_facture = ?", {laisse});
        restes::rattraper_bons(db);
        EXPECT_TRUE(facture(recu)) << laisse;
        EXPECT_FALSE(facture(seul)) << laisse;
    }
    verifier_la_base();
}

// Here the invoice comes first and moves the goods, and the note typed later only tells of them.
// The same steps run for a sale and for a purchase, with `sens` as the sign of the stock movement.
TEST_P(Restes, un_bon_saisi_apres_sa_facture_ne_bouge_rien) {
    article("SEL", 200, 100);
    kit("SAC", 1500, {{.code = "SEL", .quantite = 2}});
    const auto de = [](const char* article, double quantite) { return Row{{"article_code", article}, {"quantite", quantite}}; };
    const auto facture_du = [&](const std::string& bon) { return entete(bon).vrai("deja_facture"); };
    for (const auto& [type, bon, sens] :
         {std::tuple("FACTURE_VENTE", "BON_LIVRAISON_CLI", -1), {"FACTURE_ACHAT", "BON_RECEPTION", 1}}) {
        // Each direction has its own article, so both start from 50.
        const std::string riz = sens < 0 ? "RIZ" : "MIL";
        article(riz, 1000, 50, {{"coefficient_conversion", 1}});
        // This vector hides the fixture's method of the same name, hence `this->lignes` further
        // down.
        std::vector<Row> lignes = {de(riz.c_str(), 10), de("SEL", 4)};
        // The kit is only sold: the purchase round has no line for it.
        if (sens < 0) lignes.push_back(de("SAC", 1));
        const std::string facture = enregistrer(type, lignes, true);
        const double avant = stock(riz), sel = stock("SEL");
        EXPECT_EQ(avant, 50 + sens * 10);
        EXPECT_THAT(refus([&] { saisir(bon, {de(riz.c_str(), 10)}, {}); }),
                    testing::AllOf(testing::StartsWith("PROVENANCE"), testing::HasSubstr(facture)));
        const std::string autre = saisir(bon, {de(riz.c_str(), 3)}, {{facture, false}});
        // When the user says that it is not of this invoice, the note moves its own goods like any
        // other.
        EXPECT_EQ(stock(riz), avant + sens * 3);
        documents_service::annuler(db, autre, "Erreur");

        // In two parts, and something on top.
        const std::string un = saisir(bon, {de(riz.c_str(), 6), de("SEL", 4)}, {{facture, true}});
        EXPECT_EQ(stock(riz), avant);
        EXPECT_TRUE(facture_du(un));
        // The first note took 6 of the 10, so 4 are left to tell of. The fifth is new: it moves,
        // and it is not billed.
        const std::string deux = saisir(bon, {de(riz.c_str(), 5)}, {{facture, true}});
        EXPECT_THAT(this->lignes(deux), ElementsAre(riz + " × 4", riz + " × 1"));
        EXPECT_EQ(stock(riz), avant + sens);
        EXPECT_FALSE(facture_du(deux));
        // The two notes have used up the 10 of the invoice, so not even one more can be taken from
        // it.
        EXPECT_THAT(refus([&] { saisir(bon, {de(riz.c_str(), 1)}, {{facture, true}}); }),
                    testing::HasSubstr(" n'a plus rien de"));
        EXPECT_EQ(refus([&] { documents_service::valider(db, un); }), "");
        EXPECT_THAT(refus([&] { transformer(db, un, type); }), testing::HasSubstr("déjà facturé par " + facture));
        // Only the one that came on top is billed; the other 4 already stand on the invoice that
        // the note names.
        EXPECT_THAT(this->lignes(transformer(db, deux, type)), ElementsAre(riz + " × 1"));
        EXPECT_EQ(stock(riz), avant + sens);
        verifier_la_base();

        // What the notes name stays on the invoice.
        const std::string libre = enregistrer(type, {de(riz.c_str(), 8)}),
                          suivi = saisir(bon, {de(riz.c_str(), 8)}, {{libre, true}});
        // A quantity of zero removes the line.
        const auto corriger = [&](double quantite) {
            DocumentEnCours ouverte(db, entete(libre));
            LigneDocument ligne = ouverte.lignes().front();
            ligne.quantite = quantite;
            quantite > 0 ? ouverte.poser(ligne) : ouverte.retirer(ligne.id);
            ouverte.enregistrer();
        };
        // The note tells of all 8, so going below that, or losing the invoice, would leave it with
        // goods that no document has moved. The refusal names the note to cancel first.
        for (const auto& defaire : {std::function([&] { corriger(7); }), std::function([&] { corriger(0); }),
                                    std::function([&] { documents_service::annuler(db, libre, "Erreur"); }),
                                    std::function([&] { documents_service::supprimer(db, libre); })})
            EXPECT_THAT(refus(defaire), testing::HasSubstr("annulez d'abord " + suivi));
        corriger(9);
        // Counted from `avant`: 1 that came on top of the second note, 8 of this invoice and 1
        // from its correction to 9. The note adds nothing.
        EXPECT_EQ(stock(riz), avant + sens * 10);
        // The order matters: once its note is cancelled, the invoice that was refused above can
        // go.
        documents_service::annuler(db, suivi, "Erreur");
        documents_service::annuler(db, libre, "Erreur");
        EXPECT_EQ(stock(riz), avant + sens);
        EXPECT_EQ(stock("SEL"), sel);
        verifier_la_base();
    }
}

// Each case has invoices, perhaps an order, and notes typed after them. The question must put the
// most likely source first, and the stock must move only for goods that no invoice had sent out.
TEST_P(Restes, un_bon_saisi_apres_sa_facture_se_demande_meme_en_partie) {
    article("RIZ", 1000, 500);
    const auto de = [](double quantite) { return std::vector{Row{{"article_code", "RIZ"}, {"quantite", quantite}}}; };
    const struct {
        const char* cas;
        // Zero means that the case has no order.
        double commande;
        std::vector<std::pair<double, int>> factures;  // how much, so many days ago
        std::vector<std::pair<double, int>> bons;      // how much, and which invoice comes first; -1 is the order
        // How many sources the question takes for likely. In two trips or in a weekly habit it is
        // 0: the invoice is offered first but not suggested.
        std::size_t proposes;                          // for the first note
    } cas[] = {
        {"the same goods", 0, {{10, 0}}, {{10, 0}}, 1},
        {"in two trips", 0, {{10, 0}}, {{6, 0}, {4, 0}}, 0},
        {"each week the same", 0, {{5, 7}}, {{5, 0}}, 0},
        {"each day the same", 0, {{5, 2}, {5, 1}}, {{5, 1}}, 0},
        {"a part of an order was invoiced", 10, {{4, 0}}, {{4, 0}, {6, -1}}, 1},
        {"it may be more of the order", 10, {{4, 0}}, {{3, -1}}, 1},
    };
    for (const auto& c : cas) {
        std::vector<std::string> pieces;
        const std::string commande = c.commande > 0 ? enregistrer("BON_COMMANDE_CLI", de(c.commande)) : "";
        // The invoices are stored in `pieces` in this order, and the notes of the case refer to
        // them by that index.
        for (const auto& [quantite, il_y_a] : c.factures) {
            auto facture = recu("FACTURE_VENTE", de(quantite));
            facture.entete.mettre("date_document", Date::aujourdhui().plus_jours(-il_y_a).texte());
            // With an order, the invoice is a part of it, so invoice and order are both possible
            // sources for the notes.
            if (!commande.empty()) facture.accord.provenances = {{commande, true}};
            pieces.push_back(documents_recus::enregistrer(db, facture).document.entete.texte("numero"));
        }
        // Read after the invoices, whose goods have left by then.
        const double avant = stock("RIZ");
        double sorti = 0;
        for (const auto& [quantite, attendue] : c.bons) {
            const std::string source = attendue < 0 ? commande : pieces[static_cast<std::size_t>(attendue)];
            try {
                // Typed first without an answer, to see what is asked. ADD_FAILURE lets the other
                // notes go on if nothing is.
                saisir("BON_LIVRAISON_CLI", de(quantite), {});
                ADD_FAILURE() << c.cas;
            } catch (const provenance::Question& q) {
                EXPECT_EQ(q.offertes.front().numero, source) << c.cas;
                if (quantite == c.bons.front().first) EXPECT_EQ(q.vraisemblables(), c.proposes) << c.cas;
            }
            saisir("BON_LIVRAISON_CLI", de(quantite), {{source, true}});
            // Only a note that delivers the order moves anything. In the case with an order of 10
            // and 4 invoiced, the note of 4 moves nothing and the one of 6 takes 6.
            if (attendue < 0) sorti += quantite;
        }
        EXPECT_EQ(stock("RIZ"), avant - sorti) << c.cas;
        verifier_la_base();
        db.execute("UPDATE entetes_documents SET archive = 1");  // the next case begins anew
    }
}

// Each case takes another path through quotes, orders, notes, invoices and returns, and `sorti` is
// what may have left at its end, however many documents speak of the same goods.
TEST_P(Restes, ce_qui_a_bouge_une_fois_ne_bouge_plus) {
    article("RIZ", 1000, 500);
    article("PORT", 2000, 0, {{"type_article", "SERVICE"}, {"suivi_stock", 0}});
    const auto riz = [](double quantite, double prix = 1000) {
        return Row{{"article_code", "RIZ"}, {"quantite", quantite}, {"prix_unitaire_ht", prix}};
    };
    // Checks first that the document is refused with a question that names `source`, then writes
    // it with that answer.
    const auto demande = [&](const char* type, const Row& ligne, const std::string& source) {
        EXPECT_THAT(refus([&] { saisir(type, {ligne}, {}); }),
                    testing::AllOf(testing::StartsWith("PROVENANCE"), testing::HasSubstr(source)));
        return saisir(type, {ligne}, {{source, true}});
    };
    const struct {
        const char* cas;
        std::function<void()> faire;
        double sorti;
    } cas[] = {
        {"the note of a quote is billed",
         [&] {
             // The note takes the 10 and the invoice is drawn on the quote. The goods must be
             // recognised through their common quote, and the note flagged as billed though nobody
             // named it.
             const std::string devis = enregistrer("DEVIS_PROFORMA", {riz(10)}),
                               bon = transformer(db, devis, "BON_LIVRAISON_CLI", {.statut = "SAISI"});
             demande("FACTURE_VENTE", riz(10), devis);
             EXPECT_TRUE(entete(bon).vrai("deja_facture"));
         },
         10},
        {"a note is corrected after a return",
         [&] {
             const std::string facture = enregistrer("FACTURE_VENTE", {riz(5)}, true),
                               bon = saisir("BON_LIVRAISON_CLI", {riz(5)}, {{facture, true}});
             // The 5 went out with the invoice and came back with this return. Lowering the note
             // to 4 afterwards must bring nothing back, as the note never moved them.
             saisir("RETOUR_VENTE", {riz(5)}, {{facture, true}});
             DocumentEnCours ouvert(db, entete(bon));
             LigneDocument ligne = ouvert.lignes().front();
             ligne.quantite = 4;
             ouvert.poser(ligne);
             ouvert.enregistrer({.provenances = {{"", false}}});
         },
         0},
        {"what has left was sold for less than what is ordered",
         [&] {
             // The note was written at 950, not linked to the order at 1000. The difference in
             // price must not make the invoice send out 5 more.
             const std::string commande = enregistrer("BON_COMMANDE_CLI", {riz(5)}),
                               bon = enregistrer("BON_LIVRAISON_CLI", {riz(5, 950)});
             saisir("FACTURE_VENTE", {riz(5)}, {{commande, true}, {bon, true}});
         },
         5},
        {"so was a line of one order",
         [&] {
             // The line at 900 was delivered, the one at 1000 was not. An invoice of 5 at full
             // price still bills the 5 that have left.
             const std::string commande = enregistrer("BON_COMMANDE_CLI", {riz(5, 900), riz(5)});
             saisir("BON_LIVRAISON_CLI", {riz(5, 900)}, {{commande, true}});
             saisir("FACTURE_VENTE", {riz(5)}, {{commande, true}});
         },
         5},
        {"a service was invoiced",
         [&] {
             DocumentEnCours bon(db, "BON_LIVRAISON_CLI");
             // A service has no stock to move, yet the note must still be able to take its line
             // from the invoice.
             bon.provenir({enregistrer("FACTURE_VENTE", {{{"article_code", "PORT"}, {"quantite", 1}}}, true)});
             bon.mettre({{"tiers_id", db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'")}, {"tiers_nom", "Binta"}});
             bon.enregistrer({.en_entier = true});
             EXPECT_THAT(lignes(bon.numero()), ElementsAre("PORT × 1"));
         },
         0},
        {"an invoice waits for its money",
         [&] {
             option("vente_credit_interdite", 1);
             // Credit sales are forbidden and the invoice is not paid. Whichever of the two
             // documents moves the goods, the 5 must leave once.
             demande("BON_LIVRAISON_CLI", riz(5), saisir("FACTURE_VENTE", {riz(5)}, {{"", false}}));
         },
         5},
    };
    for (const auto& c : cas) {
        const double avant = stock("RIZ");
        c.faire();
        EXPECT_EQ(stock("RIZ"), avant - c.sorti) << c.cas;
        verifier_la_base();
        db.execute("UPDATE entetes_documents SET archive = 1");
    }
}

// A source that is used up can't be named a second time, be it a note already billed or an order
// already delivered.
TEST_P(Restes, ce_qui_est_epuise_ne_passe_pas_une_seconde_fois) {
    article("RIZ", 1000, 50);
    const Row cinq = {{"article_code", "RIZ"}, {"quantite", 5}};
    for (const auto& [source, suite] : std::initializer_list<std::pair<const char*, const char*>>{
             {"BON_LIVRAISON_CLI", "FACTURE_VENTE"}, {"BON_COMMANDE_CLI", "BON_LIVRAISON_CLI"}}) {
        const std::string prise = enregistrer(source, {cinq}), ailleurs = saisir(suite, {cinq}, {{prise, true}});
        const double avant = stock("RIZ");
        // The message gives the source, the article and the document that took it, so the user
        // knows where to look.
        EXPECT_THAT(refus([&] { saisir(suite, {cinq}, {{prise, true}}); }),
                    testing::HasSubstr(prise + " n'a plus rien de « RIZ » : " + ailleurs));
        EXPECT_EQ(stock("RIZ"), avant) << source;
    }
}

// An invoice line can be cut loose from the note it was said to come from, and then it stands for
// goods of its own.
TEST_P(Restes, une_ligne_dite_d_un_bon_par_erreur_vient_en_plus) {
    article("RIZ", 1000, 50);
    article("SEL", 200, 50);
    const Row riz = {{"article_code", "RIZ"}, {"quantite", 5}}, sel = {{"article_code", "SEL"}, {"quantite", 2}};
    const std::string bon = enregistrer("BON_LIVRAISON_CLI", {riz, sel});
    DocumentEnCours facture(db, entete(saisir("FACTURE_VENTE", {riz, sel}, {{bon, true}})));
    facture.detacher({facture.lignes().front().id});
    facture.enregistrer();
    // The note had taken 5 and the line, now detached, takes 5 more: 50 - 5 - 5. The salt is still
    // the note's and stays at 48.
    EXPECT_EQ(stock("RIZ"), 40);
    EXPECT_EQ(stock("SEL"), 48);
    EXPECT_EQ(entete(facture.numero()).texte("document_origine_numero"), bon) << "of the salt";

    // Nothing comes from it any more: what is typed anew is asked about.
    facture.retirer(facture.lignes().back().id);
    facture.enregistrer();
    // The header names the note only as long as some line comes from it; the last one has just
    // gone.
    EXPECT_TRUE(entete(facture.numero()).est_vide("document_origine_numero"));
    facture.poser(facture.ligne("SEL", 2));
    // With the salt off the invoice, the note has 2 to bill again, so typing 2 raises the question
    // instead of moving them.
    EXPECT_THAT(refus([&] { facture.enregistrer(); }),
                testing::AllOf(testing::StartsWith("PROVENANCE"), testing::HasSubstr(bon)));
    verifier_la_base();
}

// The question about the source must also come when nobody types a line: when an invoice changes
// client, or when it is copied.
TEST_P(Restes, des_lignes_deja_la_disent_aussi_de_quel_bon_elles_viennent) {
    creer(CLIENTS, {{"code", "AWA"}, {"raison_sociale", "Awa"}});
    article("RIZ", 1000, 50);
    const Row cinq = {{"article_code", "RIZ"}, {"quantite", 5}};
    auto d_awa = recu("FACTURE_VENTE", {cinq});
    // The header is replaced, so the invoice is first for another client and Binta's notes don't
    // concern it.
    d_awa.entete = {{"tiers_code", "AWA"}};
    const std::string facture = documents_recus::enregistrer(db, d_awa).document.entete.texte("numero");
    const Value binta = db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'");
    const struct {
        const char* cas;
        // Takes the answers as an argument, because each case runs twice: without any, to see the
        // question, and then with the note named.
        std::function<std::string(const Accord&)> ecrire;
        // The invoice had sent out 5 for its first client. Once it bills the note, these come
        // back, so the stock rises by 5; the copy had moved nothing yet.
        double sorti;  // when it comes in addition
    } cas[] = {
        {"its client was chosen afterwards",
         [&](const Accord& accord) {
             DocumentEnCours ouverte(db, entete(facture));
             ouverte.mettre({{"tiers_id", binta}, {"tiers_nom", "Binta"}});
             ouverte.enregistrer(accord);
             return facture;
         },
         -5},
        {"it is a copy",
         [&](const Accord& accord) {
             return documents_service::dupliquer(db, facture, "FACTURE_VENTE", {.liee = false, .accord = accord});
         },
         0},
    };
    for (const auto& c : cas) {
        // A new note for each case, since the one before is billed by then.
        const std::string bon = enregistrer("BON_LIVRAISON_CLI", {cinq});
        const double avant = stock("RIZ");
        EXPECT_THAT(refus([&] { c.ecrire({}); }), testing::AllOf(testing::StartsWith("PROVENANCE"), testing::HasSubstr(bon)))
            << c.cas;
        // The refused attempt, change of client included, must leave the stock as it was.
        EXPECT_EQ(stock("RIZ"), avant) << c.cas;
        const std::string ecrite = c.ecrire({.provenances = {{bon, true}}});
        EXPECT_EQ(stock("RIZ"), avant - c.sorti) << c.cas;
        EXPECT_EQ(entete(ecrite).texte("document_origine_numero"), bon) << c.cas;
    }
    verifier_la_base();
}

// A note's discount carries over to the invoice typed on it, unless another price is typed there.
TEST_P(Restes, la_remise_accordee_sur_un_bon_vaut_sur_sa_facture) {
    option("taxe_defaut_vente", nullptr);
    article("RIZ", 1000, 50);
    const std::string bon = enregistrer("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 4}, {"remise", 10}}});
    // Copies the row, adds the article and bills it on the note. With the default tax removed, the
    // total is the net price.
    const auto facturer = [&](const Row& ligne) {
        return entete(saisir("FACTURE_VENTE", {Row(ligne).mettre("article_code", "RIZ")}, {{bon, true}})).reel("total_ttc");
    };
    // No price is typed, so the note's applies: 1000 less 10 %.
    EXPECT_EQ(facturer({{"quantite", 1}}), 900);
    EXPECT_EQ(facturer({{"quantite", 1}, {"prix_unitaire_ht", 1200}}), 1200) << "another price was agreed on since";
    DocumentEnCours ouvert(db, entete(bon));
    ouvert.poser(ouvert.ligne("RIZ", 1));
    // The line just added has no discount, and the one at 10 % still has 2 to bill.
    ouvert.changer_pied(20);
    ouvert.enregistrer();
    // 3 × 800: each of them is at 1000 less 20 %, the 2 from the discounted line included, so the
    // two discounts are not added up.
    EXPECT_EQ(facturer({{"quantite", 3}}), 2400) << "in its footer";
}

// Between preparing a document and saving it, its source may change at another desk. The save must
// notice and refuse, for orders and for quotes.
TEST_P(Restes, une_ligne_de_commande_supprimee_entre_temps_ne_se_livre_plus) {
    article("RIZ", 1000, 10);
    article("SEL", 200, 10);
    const std::string commande =
        enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 6}}, {{"article_code", "SEL"}}});
    DocumentEnCours bon(db, DocumentEnCours::Type("BON_LIVRAISON_CLI"));
    bon.mettre({{"tiers_id", entete(commande)["tiers_id"]}, {"tiers_nom", "Binta"}});
    bon.poser(bon.ligne("SEL", 1));
    bon.reserver({.provenances = {{commande, true}}});
    DocumentEnCours ailleurs(db, entete(commande));
    // Removes the salt line from the order, the very one the prepared note was to deliver.
    ailleurs.retirer(ailleurs.lignes().back().id);
    ailleurs.enregistrer();
    EXPECT_THAT(refus([&] { bon.enregistrer(); }), testing::HasSubstr(commande + " vient de changer"));
    // The refusal leaves no empty note behind.
    EXPECT_FALSE(db.table("entetes_documents").where("type_document", "=", "BON_LIVRAISON_CLI").exists());

    // Nor does what has left meanwhile leave again.
    DocumentEnCours facture(db, DocumentEnCours::Type("FACTURE_VENTE"));
    facture.mettre({{"tiers_id", entete(commande)["tiers_id"]}, {"tiers_nom", "Binta"}});
    facture.poser(facture.ligne("RIZ", 6));
    facture.reserver({.provenances = {{commande, true}}});
    // Delivers the 6 that the prepared invoice was going to send out. Without the new check 6 more
    // would be wanted and only 4 are left.
    saisir("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 6}}}, {{commande, true}});
    EXPECT_THAT(refus([&] { facture.enregistrer(); }), testing::HasSubstr(commande + " vient de changer"));
    EXPECT_EQ(stock("RIZ"), 4);

    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "SEL"}, {"quantite", 5}}});
    DocumentEnCours livraison(db, DocumentEnCours::Type("BON_LIVRAISON_CLI"));
    livraison.mettre({{"tiers_id", entete(devis)["tiers_id"]}, {"tiers_nom", "Binta"}});
    livraison.poser(livraison.ligne("SEL", 5));
    livraison.reserver({.provenances = {{devis, true}}});
    // The same for a quote, here turned into a note while another one was prepared: 10 - 5 leaves
    // 5, and the second 5 must not go.
    transformer(db, devis, "BON_LIVRAISON_CLI");
    EXPECT_THAT(refus([&] { livraison.enregistrer(); }), testing::HasSubstr(devis + " vient de changer"));
    EXPECT_EQ(stock("SEL"), 5);
}

// A source that is cancelled, or whose type is hidden, after a follow-up was prepared can give
// nothing more.
TEST_P(Restes, rien_ne_vient_d_une_piece_arretee_entre_temps) {
    article("RIZ", 1000, 10);
    const auto refuser = [&](const char* type, const std::string& source, const std::function<void()>& arreter) {
        DocumentEnCours suite(db, DocumentEnCours::Type(type));
        suite.mettre({{"tiers_id", entete(source)["tiers_id"]}, {"tiers_nom", "Binta"}});
        suite.poser(suite.ligne("RIZ", 2));
        suite.reserver({.provenances = {{source, true}}});
        arreter();
        // Read after `arreter`, because cancelling an invoice brings its own goods back.
        const double reste = stock("RIZ");
        EXPECT_THAT(refus([&] { suite.enregistrer(); }), testing::HasSubstr(source + " vient de changer"));
        EXPECT_EQ(stock("RIZ"), reste);
        // The source has stopped, so its reservation must be gone as well.
        EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 0);
    };
    const Row deux = {{"article_code", "RIZ"}, {"quantite", 2}};
    const std::string facture = enregistrer("FACTURE_VENTE", {deux}), annulee = enregistrer("BON_COMMANDE_CLI", {deux});
    refuser("BON_LIVRAISON_CLI", annulee, [&] { documents_service::annuler(db, annulee, "Erreur"); });
    refuser("RETOUR_VENTE", facture, [&] { documents_service::annuler(db, facture, "Erreur"); });
    // Who delivered it before it was cancelled sends his lines again.
    const std::string livree = enregistrer("BON_COMMANDE_CLI", {Row(deux).mettre("quantite", 5)}),
                      sa_facture = saisir("FACTURE_VENTE", {deux}, {{livree, true}});
    documents_service::annuler(db, livree, "Plus besoin du reste");
    // The invoice took its 2 before the order was cancelled. Sending the same line again must be
    // accepted, and a refusal would end the test here.
    documents_recus::enregistrer(db, {.numero = sa_facture, .lignes = {{deux}}});
    // Hiding orders as a type stops the ones that exist, in the same way as cancelling them.
    refuser("BON_LIVRAISON_CLI", enregistrer("BON_COMMANDE_CLI", {deux}),
            [&] { types_visibles::definir(db, {{"BON_COMMANDE_CLI", false}}); });
}

// Once its invoice is cancelled, the order is open again and its remaining amount has to be
// rounded to the currency: 5 × 337.5 = 1687.5, with no decimals 1688.
TEST_P(Restes, une_commande_rouverte_se_compte_en_pieces_de_monnaie) {
    creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
    article("RIZ", 1000, 10);
    option("taxe_defaut_vente", nullptr);
    const std::string commande =
        enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}, {"prix_unitaire_ht", 337.5}}});
    documents_service::annuler(db, transformer(db, commande, "FACTURE_VENTE"), "Erreur");
    EXPECT_EQ(entete(commande).reel("montant_restant"), 1688);
    verifier_la_base();
}

// A note that was written without a source can be tied to an order later. Its goods then count for
// the order and the reservation shrinks, but nothing moves.
TEST_P(Restes, un_bon_deja_ecrit_livre_sa_commande_apres_coup) {
    article("RIZ", 1000, 20);
    kit("SAC", 1500, {{.code = "RIZ", .quantite = 2}});
    const std::string bon = enregistrer("BON_LIVRAISON_CLI",
                                        {{{"article_code", "RIZ"}, {"quantite", 3}}, {{"article_code", "SAC"}}}),
                      commande = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "SAC"}, {"quantite", 2}},
                                                                  {{"article_code", "RIZ"}, {"quantite", 3}}});
    // The note took 3 and a sack of 2; the order reserves two sacks, so 4, and 3 more.
    EXPECT_EQ(disponible("RIZ"), 20 - 5 - 7);
    const auto livrer = [&](const std::string& numero, const std::string& attendue) {
        DocumentEnCours ouvert(db, entete(numero));
        // The note exists already and no line is changed: naming the source is all that is done
        // before it is saved.
        ouvert.provenir({attendue});
        ouvert.enregistrer();
    };
    livrer(bon, commande);
    // What is still reserved is the second sack, 2 of rice.
    EXPECT_EQ(disponible("RIZ"), 20 - 5 - 2);
    EXPECT_THAT(reste(commande, &restes::Ligne::a_livrer), ElementsAre(1, 0));
    // What the note delivered is billed first, so the stock stays at 15. The second invoice takes
    // the last sack and its 2.
    EXPECT_THAT(lignes(transformer(db, commande, "FACTURE_VENTE")), ElementsAre("SAC × 1", "RIZ × 3"));
    EXPECT_EQ(stock("RIZ"), 15);
    transformer(db, commande, "FACTURE_VENTE");
    EXPECT_EQ(stock("RIZ"), 13);

    // A kit that the order doesn't have stays as it left.
    const std::string autre = enregistrer("BON_LIVRAISON_CLI", {{{"article_code", "SAC"}}});
    // The order wants rice and the note holds a sack that contains some. The contents of a kit
    // must not be taken for the rice ordered, and the stock stays at 13 - 2.
    livrer(autre, enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}}}));
    EXPECT_EQ(stock("RIZ"), 11);
    verifier_la_base();
}

// Even when its payment was made at once, an invoice can still be tied to the order it delivered.
TEST_P(Restes, une_facture_payee_dit_encore_quelle_commande_elle_a_livree) {
    article("RIZ", 1000, 20);
    const std::string commande = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}}});
    option("generation_auto_paiement_vente", 1);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 3}}}, true);
    // 20 - 3 that left - 5 that are reserved: as long as the link is missing, the same 3 count
    // twice.
    EXPECT_EQ(disponible("RIZ"), 12);
    provenance::lier(db, facture, commande);
    // The reservation falls to the 2 not delivered: 17 - 2.
    EXPECT_EQ(disponible("RIZ"), 15);
    EXPECT_THAT(reste(commande, &restes::Ligne::a_facturer), ElementsAre(2));
    verifier_la_base();
}

// A return takes its lots, prices and kit contents from the invoice it names, and together with
// credit notes it can't give back more than was sold. The test also undoes returns to see the
// amounts follow.
TEST_P(Restes, un_retour_rend_ce_que_sa_facture_a_vendu) {
    article("LAIT", 1000, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 6, "2099-01-01");
    lot("LAIT", "B", 6, "2099-02-01");
    article("SEL", 200, 10);
    kit("PANIER", 600, {{.code = "SEL", .quantite = 2}});
    option("taxe_defaut_vente", nullptr);
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "LAIT"}, {"quantite", 8}, {"remise", 10}},
                                                             {{"article_code", "PANIER"}, {"quantite", 2}}});
    // The note moves the goods, 6 of lot A, 2 of lot B and 4 of salt, and the invoice moves none.
    // The lots of a return must therefore be found through the note.
    transformer(db, devis, "BON_LIVRAISON_CLI");
    const std::string facture = transformer(db, devis, "FACTURE_VENTE", {.statut = "VALIDE"});
    EXPECT_THAT(refus([&] { saisir("RETOUR_VENTE", {{{"article_code", "LAIT"}}}, {}); }), testing::HasSubstr(facture));

    const std::string retour =
        saisir("RETOUR_VENTE", {{{"article_code", "LAIT"}, {"quantite", 7}}, {{"article_code", "PANIER"}}}, {{facture, true}});
    // The 7 go back in the order in which they left: all 6 of A, then 1 of B. The basket brings
    // its 2 of salt.
    EXPECT_THAT(lignes(retour), ElementsAre("LAIT × 6 (A)", "LAIT × 1 (B)", "PANIER × 1", "SEL × 2"));
    // 900 is the price of the quote after its discount of 10 %, though the return was typed
    // without a price.
    EXPECT_EQ(entete(retour).reel("total_ttc"), 7 * 900 + 600);
    EXPECT_EQ(stock("SEL"), 8);
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "A"), 6);
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "B"), 5);
    EXPECT_THAT(refus([&] { saisir("RETOUR_VENTE", {{{"article_code", "LAIT"}, {"quantite", 2}}}, {{facture, true}}); }),
                testing::HasSubstr("Il ne reste que 1 de « LAIT »"));
    // The invoice can't go while a return still rests on it.
    EXPECT_THAT(refus([&] { documents_service::annuler(db, facture, "Erreur"); }), testing::HasSubstr(retour));
    // A copy would give back 7 again where 1 is left.
    EXPECT_THAT(refus([&] { documents_service::dupliquer(db, retour, "RETOUR_VENTE", {.liee = false}); }),
                testing::HasSubstr("à rendre sur " + facture));
    // It was another client's.
    const double du = entete(facture).reel("montant_restant");
    DocumentEnCours d_un_autre(db, entete(saisir("RETOUR_VENTE", {{{"article_code", "LAIT"}}}, {{facture, true}})));
    ASSERT_LT(entete(facture).reel("montant_restant"), du);
    // Called without ids it cuts every line loose, so the invoice is owed in full again.
    d_un_autre.detacher();
    d_un_autre.enregistrer();
    EXPECT_EQ(entete(facture).reel("montant_restant"), du);
    // Deleted so that its 1 of milk is free again for the credit note below.
    documents_service::supprimer(db, d_un_autre.numero());
    // What the first return left of the sale: 8 - 7 of milk and 2 - 1 baskets.
    EXPECT_THAT(lignes(avoirs::creer(db, facture)), ElementsAre("LAIT × 1 (B)", "PANIER × 1"));

    // Its money was given back already: the goods come all the same.
    const std::string reste =
        saisir("RETOUR_VENTE", {{{"article_code", "PANIER"}}, {{"article_code", "LAIT"}}}, {{facture, true}});
    // The credit note has already given back the money, so this return is worth nothing, but its
    // basket brings 2 of salt: 8 + 2.
    EXPECT_EQ(entete(reste).reel("total_ttc"), 0);
    EXPECT_EQ(stock("SEL"), 10);
    documents_service::supprimer(db, reste);
    DocumentEnCours ouvert(db, entete(retour));
    LigneDocument panier = *std::ranges::find(ouvert.lignes(), "PANIER", &LigneDocument::article_code);
    // The second basket was credited already, so raising the return gives back too much money. It
    // passes because RENDU_DE_TROP is agreed to, and the salt comes in.
    panier.quantite = 2;
    panier.retaxer();
    ouvert.poser(panier);
    ouvert.enregistrer({.malgre = {RefusDocument::RENDU_DE_TROP}});
    EXPECT_EQ(stock("SEL"), 10);
}

// Each invoice sold 3 and the return brings 6, so both would be needed; yet a return may rest on
// one invoice only.
TEST_P(Restes, un_retour_ne_rend_qu_une_facture) {
    article("RIZ", 1000, 20);
    const Row trois = {{"article_code", "RIZ"}, {"quantite", 3}};
    const std::string une = enregistrer("FACTURE_VENTE", {trois}), autre = enregistrer("FACTURE_VENTE", {trois});
    auto deux = recu("RETOUR_VENTE", {Row(trois).mettre("quantite", 6)});
    // Agreeing to give back too much doesn't lift this rule.
    deux.accord = {.malgre = {RefusDocument::RENDU_DE_TROP}, .provenances = {{une, true}, {autre, true}}};
    EXPECT_THAT(refus([&] { documents_recus::enregistrer(db, deux); }), testing::HasSubstr(une + ", " + autre));
    DocumentEnCours retour(db, entete(saisir("RETOUR_VENTE", {trois}, {{une, true}})));
    // The rule holds too when the second invoice is named later, on a return that is already
    // saved.
    retour.provenir({autre});
    EXPECT_THAT(refus([&] { retour.enregistrer(); }), testing::HasSubstr(une + ", " + autre));
}

// An order stops when it is cancelled or when orders are hidden. In both cases it frees what is
// not delivered but keeps account of what was, so that those goods can still be billed without
// leaving again.
TEST_P(Restes, une_commande_qui_s_arrete_garde_ce_qui_est_livre) {
    article("RIZ", 1000, 20);
    article("SEL", 200, 50);
    for (const bool cachee : {false, true}) {
        const std::string commande = enregistrer(
            "BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 6}}, {{"article_code", "SEL"}, {"quantite", 2}}});
        const Row quatre = {{"article_code", "RIZ"}, {"quantite", 4}};
        const std::string bon = saisir("BON_LIVRAISON_CLI", {quatre}, {{commande, true}});
        const double apres = stock("RIZ");
        if (cachee) {
            types_visibles::definir(db, {{"BON_COMMANDE_CLI", false}});
        } else {
            // This invoice bills the 4 that the note delivered. It is cancelled after the order,
            // so the order, though stopped, has to take the 4 back as not billed.
            const std::string fausse = transformer(db, commande, "FACTURE_VENTE", {.statut = "SAISI"});
            documents_service::annuler(db, commande, "Plus besoin du reste");
            documents_service::annuler(db, fausse, "Mauvais prix");
        }
        // 2 of RIZ and 2 of SEL were still waiting, and nothing is kept for them any more.
        EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 0);
        // The stopped order is still proposed as the source, because its 4 delivered are on no
        // valid invoice.
        EXPECT_THAT(refus([&] { saisir("FACTURE_VENTE", {quatre}, {}); }), testing::HasSubstr(commande));
        const std::string juste = saisir("FACTURE_VENTE", {quatre}, {{commande, true}});
        EXPECT_EQ(stock("RIZ"), apres) << cachee;
        verifier_la_base();
        // The invoice goes before the note, as a note that is billed can't be cancelled.
        documents_service::annuler(db, juste, "Le client rend tout");
        documents_service::annuler(db, bon, "Le client rend tout");
        // The goods are back, but an order that has stopped must not reserve them again.
        EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 0) << cachee;
        verifier_la_base();
        // It is an order still: what delivers it again is known to.
        saisir("BON_LIVRAISON_CLI", {quatre}, {{commande, true}});
        DocumentEnCours reprise(db, entete(commande));
        // The line has been delivered anew, so it can't be removed, even though the order has
        // stopped.
        EXPECT_THAT(refus([&] { reprise.retirer(reprise.lignes().front().id), reprise.enregistrer(); }),
                    testing::HasSubstr("déjà livrée"))
            << cachee;
        verifier_la_base();
    }
}

// When the stock can't fill an order, what is there is delivered and the order stays open for the
// rest.
TEST_P(Restes, ce_qui_manque_n_empeche_pas_de_livrer_le_reste) {
    article("RIZ", 1000, 60);
    creer(DEPOTS, {{"code", "HANGAR"}, {"libelle", "Hangar"}});
    mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = "HANGAR", .quantite = 7, .prix_unitaire = 500});
    article("SEL", 200, 9);
    kit("PANIER", 600, {{.code = "SEL", .quantite = 2}});
    enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}}});  // somebody else's
    const std::string commande = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 70}},
                                                                  {{"article_code", "PANIER"}, {"quantite", 3}},
                                                                  {{"article_code", "SEL"}, {"quantite", 5}}});
    // `prise` is what the invoice would take. `limiter` cuts it down in place and returns the
    // shortages, and the same `prise` is then handed to `transformer`.
    auto prise = restes::suite(db, commande, "FACTURE_VENTE");
    const auto manques = livrable::limiter(db, entete(commande), "FACTURE_VENTE", prise);
    ASSERT_EQ(manques.size(), 2);
    // 60 in the depot less the 5 reserved for the other order. The 7 in the other depot are
    // reported but not taken.
    EXPECT_EQ(manques[0].la, 55);
    EXPECT_EQ(manques[0].ailleurs, 7);
    // 9 less 3 baskets of 2 leaves 3 for the line of 5: lines share one stock and are served in
    // their order.
    EXPECT_EQ(manques[1].la, 3) << "of the salt, after the baskets";
    EXPECT_THAT(lignes(transformer(db, commande, "FACTURE_VENTE", {.prise = prise})),
                ElementsAre("RIZ × 55", "PANIER × 3", "SEL × 6", "SEL × 3"));
    EXPECT_EQ(entete(commande).texte("statut"), "SAISI");
    EXPECT_THAT(reste(commande, &restes::Ligne::a_livrer), ElementsAre(15, 0, 2));
    // 5 for the other order and the 15 that this one still waits for.
    EXPECT_EQ(db.table("stocks").where("article_code", "=", "RIZ").sum("quantite_reservee"), 20);

    // With 5 left, 25 are now there, and 5 of them are not for this order: the 15 pass without
    // being cut.
    mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 20, .prix_unitaire = 500});
    mouvements_service::creer_entree(db, {.article_code = "SEL", .depot_code = DEPOT, .quantite = 2, .prix_unitaire = 100});
    EXPECT_THAT(lignes(transformer(db, commande, "FACTURE_VENTE")), ElementsAre("RIZ × 15", "SEL × 2"));
    // Nothing is left to deliver or invoice, so the order closes.
    EXPECT_EQ(entete(commande).texte("statut"), "TRANSFORME");
    verifier_la_base();
}

// An invoice that covers more than its receipt brings in the difference itself, and only that part
// goes into the lot typed on the invoice.
TEST_P(Restes, ce_qu_une_facture_ajoute_a_son_bon_entre_dans_le_lot_qu_elle_nomme) {
    article("LAIT", 600, 0, {{"gere_lots", 1}});
    const Row lait = {{"article_code", "LAIT"}, {"conditionnement_id", 0}, {"quantite", 5}};
    const std::string commande = enregistrer("BON_COMMANDE_FOU", {Row(lait).mettre({{"quantite", 7}, {"lot_numero", "A"}})});
    saisir("BON_RECEPTION", {Row(lait).mettre("lot_numero", "A")}, {{commande, true}});
    // 5 of the 7 ordered were received, into lot A, and the invoice starts with those.
    const std::string facture = transformer(db, commande, "FACTURE_ACHAT", {.statut = "VALIDE"});
    const auto facturer = [&](double quantite) {
        // `first` finds the line drawn from the receipt, which is the one to change even after the
        // invoice has gained a second.
        const Value id = db.table("lignes_documents").where("document_numero", "=", facture).first().value()["id"];
        documents_recus::enregistrer(
            db, {.numero = facture, .lignes = {{{{"id", id}, {"quantite", quantite}, {"lot_numero", "B"}}}}});
    };
    // The 5 are already in lot A. Naming B on them moves nothing, and the line shows no lot.
    facturer(5);
    EXPECT_THAT(lignes(facture), ElementsAre("LAIT × 5"));
    facturer(8);
    // 8 - 5 = 3 are new, so they get their own line and enter lot B.
    EXPECT_THAT(lignes(facture), ElementsAre("LAIT × 5", "LAIT × 3 (B)"));
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "B"), 3);
    EXPECT_EQ(lots_service::quantite_sans_lot(db, "LAIT"), 0);
}

// Goods come in at the price of the order or the receipt, and the invoice then corrects their
// average cost, for as many as it bills.
TEST_P(Restes, une_marchandise_coute_ce_que_dit_sa_facture) {
    article("BIERE", 900, 0, {{"coefficient_conversion", 24}});
    const auto cout = [&] {
        return db.fetch_scalar("SELECT prix_moyen_pondere FROM stocks WHERE article_code = 'BIERE'").reel();
    };
    const std::string commande =
        enregistrer("BON_COMMANDE_FOU", {{{"article_code", "BIERE"}, {"quantite", 10}, {"prix_unitaire_ht", 12000}}});
    // The receipts count single bottles at 500, which is the 12000 of a pack divided by 24.
    const Row recue = {{"article_code", "BIERE"}, {"conditionnement_id", 0}, {"prix_unitaire_ht", 500}};  // bottles
    // 96 + 144 = 240 bottles, the 10 packs ordered.
    for (const int bouteilles : {96, 144})
        saisir("BON_RECEPTION", {Row(recue).mettre("quantite", bouteilles)}, {{commande, true}});
    EXPECT_EQ(cout(), 500);
    const std::string facture = transformer(db, commande, "FACTURE_ACHAT");
    const auto facturer = [&](double quantite, double prix) {
        // The line is sent without an id, so it stands for the whole content of the invoice and
        // not for a change to one line.
        documents_recus::enregistrer(
            db,
            {.numero = facture, .lignes = {{{{"article_code", "BIERE"}, {"quantite", quantite}, {"prix_unitaire_ht", prix}}}}});
    };
    facturer(10, 16800);
    // 16800 / 24 = 700 for each of the 240.
    EXPECT_EQ(cout(), 700);
    facturer(4, 16800);  // the others are not invoiced yet
    // 4 packs are 96 bottles at 700 and the other 144 stay at 500: (67200 + 72000) / 240 = 580.
    EXPECT_EQ(cout(), 580);
    enregistrer("FACTURE_VENTE", {{{"article_code", "BIERE"}, {"quantite", 240}}});
    // All 240 are sold by now. Cancelling the invoice must still put the cost back to that of the
    // receipts, with nothing in stock to average over.
    documents_service::annuler(db, facture, "Erreur");
    EXPECT_EQ(cout(), 500);
    EXPECT_EQ(stock("BIERE"), 0);

    // Nor did the price stand on a note that came without an order.
    const std::string seul = saisir("BON_RECEPTION", {Row(recue).mettre("quantite", 24)}, {{"", false}});
    saisir("FACTURE_ACHAT", {{{"article_code", "BIERE"}, {"quantite", 1}, {"prix_unitaire_ht", 19200}}}, {{seul, true}});
    // The pack invoiced is the 24 bottles of the note, so they don't come in twice.
    EXPECT_EQ(stock("BIERE"), 24);
    // 19200 / 24: the invoice replaces the 500 typed on the note.
    EXPECT_EQ(cout(), 800);
}
