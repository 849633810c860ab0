// Documents typed line by line, with their sections.

#include "services/documents/document_en_cours.h"

#include "base/nombres.h"
#include "services/articles/conditionnements_service.h"
#include "services/documents/document_saisie_service.h"
#include "services/documents/documents_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/pieces_de_test.h"
#include "services/documents/sections_documents.h"
#include "services/stock/inventaire_service.h"

using lots_service::PartDeLot;
using sections_documents::Vers;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

namespace {

// A stored document is opened by its row: its number would begin a new one of that type.
static_assert(!std::is_constructible_v<DocumentEnCours, DatabaseWorker&, const std::string&>);

/// What the window does: a header, then each line as it is confirmed.
class Saisie : public PiecesDeTest {
protected:
    // Saves a header alone, so that the number exists before the first line. A type ending in
    // ACHAT takes the supplier GROS, any other the client BINTA. Each call replaces piece and
    // numero: what a test still needs from the earlier document must be copied before.
    void ouvrir(const std::string& type) {
        const bool achat = type.ends_with("ACHAT");
        piece = std::make_unique<DocumentEnCours>(db, DocumentEnCours::Type(type));
        piece->mettre({{"tiers_id", db.fetch_scalar(achat ? "SELECT id FROM fournisseurs WHERE code = 'GROS'"
                                                          : "SELECT id FROM clients WHERE code = 'BINTA'")},
                       {"tiers_nom", achat ? "Le grossiste" : "Binta"},
                       {"date_document", "2026-03-15"},
                       {"depot_code", DEPOT},
                       {"statut", "SAISI"}});
        piece->enregistrer();
        numero = piece->numero();
    }
    // An article code fills the line through the open document, then quantity and price are laid
    // over it; an empty code gives a free line. Of ancienne only the id is used: with it the line
    // takes the place of that one, without it the line is a new one.
    LigneDocument ligne(const std::string& article, double quantite, double pu_ht, const LigneDocument& ancienne = {}) {
        LigneDocument l;
        if (!article.empty()) l = piece->ligne(article, quantite);
        l.id = ancienne.id;
        l.quantite = quantite;
        l.pu_ht = pu_ht;
        return l;
    }
    // poser changes the lines in memory and enregistrer writes them, so after a refusal both
    // saisie() and lignes(numero) are worth checking. With no parts given, an article kept in lots
    // has them chosen for it.
    void confirmer(const LigneDocument& l, const std::vector<PartDeLot>& lots = {}) {
        piece->poser(l, lots);
        piece->enregistrer();
    }
    const std::vector<LigneDocument>& saisie() const { return piece->lignes(); }
    // The first line so named is taken, and there must be one, since the result of find is used as
    // it is.
    std::int64_t id(const std::string& designation) {
        return std::ranges::find(saisie(), designation, &LigneDocument::designation)->id;
    }
    /// The lines by their designation, and the subtotals.
    std::vector<std::string> projection() {
        std::vector<std::string> textes;
        // An index of 0 or more points at a line, section titles included; the other entries are
        // subtotals.
        for (const auto& e : sections_documents::avec_sous_totaux(saisie()))
            textes.push_back(e.index >= 0 ? saisie()[e.index].designation : e.titre + " = " + nombre_en_texte(e.montant));
        return textes;
    }

    std::string numero;
    std::unique_ptr<DocumentEnCours> piece;
};
SUR_CHAQUE_MOTEUR(Saisie);

// A niveau above 0 opens a section of that level. With niveau 0, fin closes the group of that
// level without opening another, so what follows titre(0, 2) belongs to the level 1 section again.
LigneDocument titre(int niveau, int fin = 0) {
    LigneDocument l;
    l.niveau_section = niveau;
    l.fin_section = fin;
    l.designation = "S" + std::to_string(niveau);
    return l;
}

}  // namespace

TEST_P(Saisie, un_devis_a_sections_rouvert_garde_ses_totaux) {
    article("RIZ", 1000);
    article("SEL", 333.33);
    ouvrir("DEVIS_PROFORMA");
    // Sections are written straight to the database, not through the open document: relire must
    // follow before the next line is laid.
    sections_documents::ajouter(db, numero, "Gros œuvre", 1);
    piece->relire();
    confirmer(ligne("SEL", 3, 333.33));
    sections_documents::ajouter(db, numero, "Finitions", 1);
    piece->relire();
    confirmer(ligne("RIZ", 2, 1000));
    confirmer(ligne("", 1, 500));
    EXPECT_THAT(projection(),
                ElementsAre("Gros œuvre", "SEL", "Gros œuvre = 999.99", "Finitions", "RIZ", "", "Finitions = 2500"));

    // A section moves with its lines; once first, it cannot go higher and the call returns false.
    // RIZ then trades places with the free line inside its own section.
    EXPECT_TRUE(sections_documents::deplacer(db, numero, id("Finitions"), Vers::HAUT));
    EXPECT_FALSE(sections_documents::deplacer(db, numero, id("Finitions"), Vers::HAUT));
    EXPECT_TRUE(sections_documents::deplacer(db, numero, id("RIZ"), Vers::BAS));
    piece->relire();
    piece->changer_pied(10);
    piece->enregistrer();
    const auto avant = piece->totaux();
    const std::vector<std::string> attendu = {"Finitions",          "", "RIZ", "Finitions = 2500", "Gros œuvre", "SEL",
                                              "Gros œuvre = 999.99"};
    EXPECT_EQ(projection(), attendu);

    // Opened again from its stored row, so that nothing held in memory can stand in for an order
    // or a total that was not written.
    piece = std::make_unique<DocumentEnCours>(db, entete(numero));
    EXPECT_EQ(projection(), attendu);
    EXPECT_EQ(piece->totaux().total_ttc, avant.total_ttc);
    EXPECT_EQ(entete(numero).reel("total_ttc"), avant.total_ttc);
    // 3 × 333.33 + 2 × 1000 + 500 = 3499.99, and 10 % of it, 349.999, rounds to 350.
    EXPECT_EQ(entete(numero).reel("montant_remise_global"), 350);
    verifier_la_base();
}

TEST_P(Saisie, un_kit_est_ecrit_entier_ou_pas_du_tout) {
    article("LAMPE", 500, 10);
    article("PILE", 50, 40);
    kit("COFFRET", 2000, {{.code = "LAMPE"}, {.code = "PILE", .quantite = 4}});
    ouvrir("FACTURE_VENTE");
    // Two kits take 2 LAMPE and 8 PILE, written as lines of their own behind the kit.
    confirmer(ligne("COFFRET", 2, 2000));
    confirmer(ligne("PILE", 1, 50));
    const std::vector<std::string> avant = {"COFFRET × 2", "LAMPE × 2", "PILE × 8", "PILE × 1"};
    EXPECT_EQ(lignes(numero), avant);

    // Ten kits would find their 10 LAMPE once the first two are given back, but they need 40 PILE
    // while the last line holds 1 of the 40. The whole change must fail, with no component
    // written.
    EXPECT_THAT(refus([&] { confirmer(ligne("COFFRET", 10, 2000, saisie().front())); }), HasSubstr("Stock insuffisant"));
    EXPECT_EQ(lignes(numero), avant);
    EXPECT_THAT(saisie(), SizeIs(4));
    // The refusal also takes the quantity in memory back from 10 to 2, so the document on screen
    // matches the stored one.
    EXPECT_EQ(saisie().front().quantite, 2);
    EXPECT_EQ(stock("LAMPE"), 8);

    confirmer(ligne("COFFRET", 3, 2000, saisie().front()));
    EXPECT_THAT(lignes(numero), ElementsAre("COFFRET × 3", "LAMPE × 3", "PILE × 12", "PILE × 1"));
    // 40 less 12 for the kits and 1 sold alone: the 8 of the former two kits were given back.
    EXPECT_EQ(stock("PILE"), 27);
    // Removing the kit line takes its components along. What is left is 50 plus 18 % tax, 59.
    piece->retirer(saisie().front().id);
    piece->enregistrer();
    EXPECT_THAT(lignes(numero), ElementsAre("PILE × 1"));
    EXPECT_EQ(entete(numero).reel("total_ttc"), 59);
    // Built while piece is still the invoice, so the refusal below comes from confirming the line
    // on the return, not from building it.
    const LigneDocument coffret = ligne("COFFRET", 2, 2000);
    ouvrir("RETOUR_VENTE");
    EXPECT_THAT(refus([&] { confirmer(coffret); }), HasSubstr("« COFFRET » est un article composé"));
    verifier_la_base();
}

TEST_P(Saisie, une_ligne_se_repartit_sur_ses_lots_au_centime) {
    article("LAIT", 100, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 20, "");
    lot("LAIT", "B", 10, "");
    creer(CONDITIONNEMENTS, {{"code", "CRT"}, {"libelle", "Carton"}, {"quantite_contenu", 12}});
    // The id 1 is that of the carton just created, the first of its table. One carton is sold, 12
    // pieces.
    numero = enregistrer("FACTURE_VENTE", {{{"article_code", "LAIT"}, {"conditionnement_id", 1}}});
    piece = std::make_unique<DocumentEnCours>(db, entete(numero));
    ASSERT_EQ(saisie().front().quantite_base(), 12);

    // The desk types quantities in the unit of the line: two cartons are 24.
    LigneDocument deux = saisie().front();
    deux.quantite = 2;
    deux.pu_ht = 1200.01;
    // The parts are counted in pieces while the line counts cartons, so they must add up to 20 + 4
    // = 2 × 12.
    confirmer(deux, {{"A", "", 20}, {"B", "", 4}});
    EXPECT_THAT(lignes(numero), ElementsAre("LAIT × 20 (A)", "LAIT × 4 (B)"));
    EXPECT_EQ(stock("LAIT"), 6);
    // Two lines now share the amount, and their sum must still be 2 × 1200.01, with no cent lost
    // in the split.
    EXPECT_EQ(entete(numero).reel("total_net_ht"), 2400.02);
    EXPECT_THAT(refus([&] { confirmer(ligne("LAIT", 7, 100)); }), HasSubstr("Stock insuffisant"));
    verifier_la_base();
}

TEST_P(Saisie, ce_qui_est_en_lots_ne_sort_pas_sans_lot) {
    article("LAIT", 100, 0, {{"gere_lots", 1}});
    // Received without a lot, these 3 pieces are in the depot but belong to no lot.
    enregistrer("FACTURE_ACHAT", {{{"article_code", "LAIT"}, {"quantite", 3}}});
    lot("LAIT", "VIEUX", 10, "2020-01-31");
    ouvrir("FACTURE_VENTE");
    // A part with an empty lot asks for goods without a lot, and there are 3. Left to choose, the
    // service covers the same 3 and no more: the 10 of VIEUX, dated 2020, do not count.
    EXPECT_THAT(refus([&] { confirmer(ligne("LAIT", 4, 100), {{"", "", 4}}); }), HasSubstr("le dépôt n'en a que 3 sans lot"));
    EXPECT_THAT(refus([&] { confirmer(ligne("LAIT", 4, 100)); }), HasSubstr("3 couverts sur 4"));
    confirmer(ligne("LAIT", 3, 100));
    LigneDocument moins_cher = saisie().front();
    moins_cher.pu_ht = 90;
    // The line already holds the last 3, so a new price passes only if its own goods count as
    // available to it.
    confirmer(moins_cher);
    EXPECT_THAT(lignes(numero), ElementsAre("LAIT × 3"));
    EXPECT_EQ(lots_service::quantite_sans_lot(db, "LAIT"), 0);
    verifier_la_base();
}

TEST_P(Saisie, ce_qu_un_autre_poste_a_vendu_entre_temps_est_refuse) {
    article("RIZ", 1000, 5);
    article("LAIT", 100, 0, {{"gere_lots", 1}, {"coefficient_conversion", 24}});
    lot("LAIT", "A", 30, "");
    lot("LAIT", "B", 30, "");
    ouvrir("FACTURE_VENTE");
    // Both lines are prepared while the stock still covers them; the sale that follows takes 1 of
    // each.
    const LigneDocument riz = ligne("RIZ", 5, 1000), lait = ligne("LAIT", 30, 100);
    enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}, {{"article_code", "LAIT"}}});
    EXPECT_THAT(refus([&] { confirmer(riz); }), StartsWith("REFUS_METIER 422 : Stock insuffisant pour l'article"));
    // B still has 30, but the part names A, where 29 are left: no other lot is drawn on to make up
    // the difference.
    EXPECT_THAT(refus([&] { confirmer(lait, {{"A", "", 30}}); }),
                HasSubstr("Stock des lots insuffisant pour « LAIT » : 29 couverts sur 30."));
    EXPECT_THAT(lignes(numero), IsEmpty());
    // Refused lines leave the memory too; kept there, they would be tried again with the next
    // save.
    EXPECT_THAT(saisie(), IsEmpty());

    // Its lines were changed under another window.
    DocumentEnCours ailleurs(db, entete(numero));
    // A second object on the same stored document writes a line that piece has not read, so piece
    // must be refused until it calls relire.
    ailleurs.poser(ailleurs.ligne("RIZ"));
    ailleurs.enregistrer();
    EXPECT_THAT(refus([&] { confirmer(ligne("RIZ", 1, 1000)); }), HasSubstr("vient de changer sur un autre poste"));
    piece->relire();
    confirmer(ligne("RIZ", 1, 1000));
    // The line of the other window is kept beside the new one; two lines of one article are not
    // merged.
    EXPECT_THAT(lignes(numero), ElementsAre("RIZ × 1", "RIZ × 1"));
    verifier_la_base();
}

TEST_P(Saisie, on_ne_vend_que_ce_que_le_depot_contient) {
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    article("RIZ", 1000, 10);  // all in the main depot
    ouvrir("FACTURE_VENTE");
    LigneDocument riz = ligne("RIZ", 2, 1000);
    riz.depot_code = "BOUTIQUE";
    EXPECT_THAT(refus([&] { confirmer(riz); }), HasSubstr("dans le dépôt Boutique : il en manque 2"));
    riz.quantite = -2;
    EXPECT_EQ(refus([&] { confirmer(riz); }), "SAISIE 400 : Quantité de « RIZ » : elle doit être positive.");
    riz = ligne("RIZ", 2, 1000);
    riz.designation = std::string(256, 'a');
    EXPECT_THAT(refus([&] { confirmer(riz); }), StartsWith("SAISIE 400 : La désignation est trop longue"));
    // Three refusals, for stock, quantity and designation, must leave neither a line nor a
    // movement of stock.
    EXPECT_THAT(lignes(numero), IsEmpty());
    EXPECT_EQ(stock("RIZ"), 10);

    // One that may go below zero is asked about: the goods are next door.
    article("SEL", 1000, 10, {{"vendre_en_negatif", 1}});
    LigneDocument sel = ligne("SEL", 2, 1000);
    sel.depot_code = "BOUTIQUE";
    EXPECT_THAT(refus([&] { confirmer(sel); }), AllOf(StartsWith("ALERTE_STOCK 422 : Le dépôt Boutique n'a pas assez de"),
                                                      EndsWith("Disponible ailleurs : Dépôt principal (10)")));
    // confirmer passes no agreement. The refusal having dropped the line, it is laid again and
    // saved with this one alert accepted by its code.
    piece->poser(sel);
    piece->enregistrer({.malgre = {RefusDocument::ALERTE_STOCK}});
    // 10 in the main depot and −2 in the shop.
    EXPECT_EQ(stock("SEL"), 8);
}

TEST_P(Saisie, une_piece_change_de_depot_avec_ses_lignes) {
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    // Writes the stocks that are not zero as article@depot real+ordered, the depot by its first
    // letter: "RIZ@B 0+50" is 50 RIZ on order at BOUTIQUE. A depot emptied by a move therefore
    // vanishes from the text.
    const auto stocks = [&] {
        std::string texte;
        for (const Row& s : db.fetch_all("SELECT article_code, depot_code, quantite_reelle, quantite_commandee FROM stocks"
                                         " WHERE quantite_reelle <> 0 OR quantite_commandee <> 0 ORDER BY 1, 2"))
            texte += s.texte("article_code") + "@" + s.texte("depot_code").substr(0, 1) + " " + s.texte("quantite_reelle") + "+" +
                     s.texte("quantite_commandee") + " ";
        return texte;
    };
    // A refusal leaves this lambda before its checks, so they run only for a move that was
    // accepted.
    const auto passer = [&](const char* depot) {
        piece->changer_depot(depot);
        piece->enregistrer();
        EXPECT_EQ(entete(numero).texte("depot_code"), depot);
        verifier_la_base();
    };
    article("RIZ", 1000);
    article("LAIT", 1000, 0, {{"gere_lots", 1}});
    kit("PANIER", 5000, {{.code = "RIZ", .quantite = 2}, {.code = "LAIT"}});

    ouvrir("BON_COMMANDE_FOU");
    confirmer(ligne("RIZ", 50, 600));
    passer("BOUTIQUE");
    EXPECT_EQ(stocks(), "RIZ@B 0+50 ");
    // Deleted so that its 50 on order stay out of the stocks compared below.
    documents_service::supprimer(db, numero);

    ouvrir("FACTURE_ACHAT");
    confirmer(ligne("RIZ", 50, 600));
    confirmer(ligne("LAIT", 20, 500), {{"L1", "", 20}});
    // The shop receives 50 at 1000 and lets 50 go before the purchase moves in. Counted before
    // that exit, the purchase gives (50 × 1000 + 50 × 600) / 100 = 800; added after it, the
    // average would be 600.
    mouvements_service::creer_entree(db,
                                     {.article_code = "RIZ", .depot_code = "BOUTIQUE", .quantite = 50, .prix_unitaire = 1000});
    mouvements_service::creer_sortie(db, {.article_code = "RIZ", .depot_code = "BOUTIQUE", .quantite = 50});
    passer("BOUTIQUE");
    EXPECT_EQ(stocks(), "LAIT@B 20+0 RIZ@B 50+0 ");
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", "BOUTIQUE").prix_moyen, 800);  // as if it had come there at once

    // What is sold is sold from the other one, or the document stays as it was.
    lot("LAIT", "L2", 20, "");
    // The purchase has left with its goods, so the main depot now has 5 RIZ, and LAIT only in lot
    // L2.
    mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 5, .prix_unitaire = 600});
    ouvrir("FACTURE_VENTE");
    confirmer(ligne("LAIT", 3, 1000));
    confirmer(ligne("PANIER", 2, 5000));
    // Each PANIER holds 2 RIZ and 1 LAIT, so 3 + 2 LAIT and 4 RIZ have left the main depot.
    EXPECT_EQ(stocks(), "LAIT@B 20+0 LAIT@D 15+0 RIZ@B 50+0 RIZ@D 1+0 ");
    passer("BOUTIQUE");
    // The main depot has its goods back and the shop has given the same quantities, with LAIT now
    // taken from L1, the lot that is there.
    EXPECT_EQ(stocks(), "LAIT@B 15+0 LAIT@D 20+0 RIZ@B 46+0 RIZ@D 5+0 ");
    confirmer(ligne("RIZ", 10, 1000));
    // The way back needs 4 + 10 = 14 RIZ where the main depot has 5. Header, stocks and lines must
    // all stay with the shop.
    EXPECT_THAT(refus([&] { passer(DEPOT); }), HasSubstr("dans le dépôt principal"));
    EXPECT_EQ(entete(numero).texte("depot_code"), "BOUTIQUE");
    EXPECT_EQ(stocks(), "LAIT@B 15+0 LAIT@D 20+0 RIZ@B 36+0 RIZ@D 5+0 ");
    EXPECT_THAT(lignes(numero), ElementsAre("LAIT × 3 (L1)", "PANIER × 2", "RIZ × 4", "LAIT × 2 (L1)", "RIZ × 10"));
}

TEST_P(Saisie, un_kit_part_d_un_autre_depot_comme_ce_qui_se_vend_seul) {
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    article("RIZ", 1000, 10);
    kit("PANIER", 5000, {{.code = "RIZ", .quantite = 2}});
    mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = "BOUTIQUE", .quantite = 3, .prix_unitaire = 500});
    const auto passer = [&] {
        piece->changer_depot("BOUTIQUE");
        piece->enregistrer();
    };
    ouvrir("FACTURE_VENTE");
    confirmer(ligne("PANIER", 2, 5000));
    // Two kits need 4 RIZ and the shop has 3: the components are checked against the new depot.
    EXPECT_THAT(refus(passer), HasSubstr("dans le dépôt Boutique : il en manque 1"));

    // Counted since, the shop had already seen them go.
    inventaire_service::enregistrer(db, "BOUTIQUE", {{.article_code = "RIZ", .stock_montre = 3, .quantite = 5}});
    EXPECT_EQ(refus(passer), "");
    // The sale takes its place before the count, so the 5 counted stand; taken off afterwards, it
    // would leave 1. The main depot gets its 4 back.
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", "BOUTIQUE").quantite, 5);
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", DEPOT).quantite, 10);
}

TEST_P(Saisie, un_achat_nomme_l_unite_dans_laquelle_il_compte) {
    creer(UNITES_MESURE, {{"code", "CART"}, {"libelle", "Carton"}});
    article("LAIT", 100, 0, {{"coefficient_conversion", 12}, {"unite_achat_code", "CART"}});
    ouvrir("FACTURE_ACHAT");
    // With no unit named, a purchase counts in the purchase unit of the article: 5 × 12 = 60.
    confirmer(ligne("LAIT", 5, 600));
    EXPECT_EQ(stock("LAIT"), 60);
    piece->relire();
    EXPECT_EQ(saisie().front().conditionnement, "Carton de 12");

    // Changed to pieces, then back.
    for (const auto& [unite, entrees] :
         {std::pair(conditionnements_service::UNITE_DE_BASE, 5), {conditionnements_service::UNITE_D_ACHAT, 60}}) {
        LigneDocument lait = saisie().front();
        lait.conditionnement_id = unite;
        // This 1 does not fit the carton; the 60 expected on the second turn shows that the
        // coefficient is worked out from the unit.
        lait.coefficient_stock = 1;
        confirmer(lait);
        EXPECT_EQ(stock("LAIT"), entrees);
    }
}

TEST_P(Saisie, un_achat_saisi_sous_un_autre_article_compte_comme_s_il_avait_ete_juste) {
    article("RIZ", 1000, 10);  // at 500
    article("SEL", 1000, 10);
    ouvrir("FACTURE_ACHAT");
    confirmer(ligne("SEL", 10, 300));
    // Sold between the mistake and its correction, so the place given to the corrected entry shows
    // in the average cost.
    enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 5}}});
    confirmer(ligne("RIZ", 10, 300, saisie().front()));
    const auto cout = [&](const char* code) {
        return db.fetch_scalar("SELECT prix_moyen_pondere FROM stocks WHERE article_code = ?", {code}).reel();
    };
    // (10 × 500 + 10 × 300) / 20 = 400, the entry being counted before the sale. Counted after it,
    // 5 at 500 and 10 at 300 would give 366.67. SEL returns to 500 as if nothing had come in.
    EXPECT_EQ(cout("RIZ"), 400);
    EXPECT_EQ(cout("SEL"), 500);
}

TEST_P(Saisie, personne_n_accorde_plus_qu_il_ne_peut) {
    article("RIZ", 1000, 100);
    article("SEL", 1000, 100);
    // Takes 20 % off SEL in March 2026, the month in which ouvrir dates its documents, and cannot
    // be added to the client's own discounts.
    creer(PROMOTIONS, {{"code", "MARS"},
                       {"libelle", "Mars"},
                       {"valeur", 20},
                       {"date_debut", "2026-03-01"},
                       {"date_fin", "2026-03-31"},
                       {"portee", "ARTICLES"},
                       {"cumulable_remises_client", 0}});
    db.insert("promotions_articles", {{"promotion_code", "MARS"}, {"article_code", "SEL"}});
    option("remise_libre_max", 10);
    // The role may create and update documents and nothing more, so the limit of 10 % set above
    // applies to moussa.
    role("VENDEUR", {{"entetes_documents", {"CREATE", "UPDATE"}}});
    connecter("moussa", {"VENDEUR"});
    struct Cas {
        const char* article;
        double pu_ht, remise, pied, net;
    };
    for (const Cas& c : {
             Cas{"RIZ", 1000, 90, 0, 900},  // a discount
             {"RIZ", 500, 0, 0, 900},       // a price typed lower
             {"RIZ", 900, 10, 0, 900},      // both
             {"RIZ", 900, 0, 10, 900},      // and one at the foot
             {"RIZ", 1000, 0, 90, 900},
             {"SEL", 700, 0, 0, 800},  // a promotion that leaves room for nothing else
             {"SEL", 800, 10, 0, 800},
             {"RIZ", 1000, 5, 0, 950},
         }) {
        ouvrir("FACTURE_VENTE");
        LigneDocument l = ligne(c.article, 1, c.pu_ht);
        l.remise_pct = c.remise;
        confirmer(l);
        // The foot is saved after the line: 900 less another 10 % would make 810, and the total
        // must still stop at 900.
        piece->changer_pied(c.pied);
        piece->enregistrer();
        EXPECT_NEAR(entete(numero).reel("total_net_ht"), c.net, 0.01) << c.article << " " << c.pu_ht << " " << c.pied;
        // Only the 5 % case is within the limit, so it alone must pass without a warning.
        EXPECT_EQ(piece->avertissements().empty(), c.remise == 5);
    }
    verifier_la_base();
}

TEST_P(Saisie, un_autre_client_change_les_taxes_et_les_remises) {
    article("RIZ", 1000, 100);
    creer(CLIENTS, {{"code", "ONG"}, {"raison_sociale", "Une ONG"}, {"est_exonere", 1}, {"taux_remise_global", 5}});
    db.execute("UPDATE clients SET taux_remise_global = 20 WHERE code = 'BINTA'");
    role("VENDEUR", {{"entetes_documents", {"CREATE", "UPDATE"}}});
    connecter("moussa", {"VENDEUR"});
    ouvrir("FACTURE_VENTE");
    confirmer(piece->ligne("RIZ"));
    // 1000 less 20 % is 800, and 18 % tax makes 944.
    EXPECT_EQ(entete(numero).reel("total_ttc"), 944);
    // Only the header changes, yet the stored line must be reckoned again: 5 % off and no tax make
    // 950.
    piece->mettre({{"tiers_id", db.fetch_scalar("SELECT id FROM clients WHERE code = 'ONG'")}, {"tiers_nom", "Une ONG"}});
    piece->enregistrer();
    EXPECT_EQ(entete(numero).reel("total_ttc"), 950);
    verifier_la_base();
}

TEST_P(Saisie, une_piece_payee_ou_tenue_ailleurs_ne_recoit_plus_de_ligne) {
    article("RIZ", 1000, 10);
    ouvrir("FACTURE_VENTE");
    confirmer(ligne("RIZ", 1, 1000));
    // With this option, validation also records the payment, the state from which the refusals
    // below start.
    option("generation_auto_paiement_vente", 1);
    documents_service::valider(db, numero);
    EXPECT_THAT(refus([&] { confirmer(ligne("RIZ", 1, 1000)); }), StartsWith("PIECE_FIGEE 409"));
    EXPECT_THAT(refus([&] {
                    piece->changer_pied(50);
                    piece->enregistrer();
                }),
                StartsWith("PIECE_FIGEE 409"));
    // Refusals from the sections are plain text, without the code and status that open the others.
    EXPECT_EQ(refus([&] { sections_documents::ajouter(db, numero, "Trop tard", 1); }),
              "Ce document est verrouillé : ses lignes ne peuvent plus être modifiées.");

    ouvrir("FACTURE_VENTE");
    confirmer(ligne("RIZ", 4, 1000));
    EXPECT_EQ(stock("RIZ"), 5);
    // A change of impact_stock is passed over: the call succeeds and the flag stays true, whereas
    // a statut is refused outright below.
    ecriture_documents::modifier_entete(db, entete(numero).entier("id"), {{"impact_stock", 0}});
    EXPECT_TRUE(entete(numero).vrai("impact_stock"));
    // Neither passes the ban on credit sales, nor leaves goods behind.
    for (const char* statut : {"VALIDE", "ANNULE"})
        EXPECT_EQ(refus([&] {
                      ecriture_documents::modifier_entete(db, entete(numero).entier("id"), {{"statut", statut}, {"numero", "X"}});
                  }),
                  "SAISIE 400 : Une pièce se valide et s'annule par ses propres commandes.");
    EXPECT_EQ(stock("RIZ"), 5);
}

TEST_P(Saisie, une_piece_ne_se_fait_pas_pour_un_client_supprime_entre_temps) {
    const Value parti = db.insert("clients", {{"code", "PARTI"}, {"raison_sociale", "Parti"}});
    // The id stays in the header after the client's row is gone, so it is the save that must
    // notice. This is checked on a new document, then on one already stored.
    DocumentEnCours facture(db, "FACTURE_VENTE");
    facture.mettre({{"tiers_id", parti}, {"tiers_nom", "Parti"}});
    db.delete_from("clients", "code = 'PARTI'");
    EXPECT_THROW(facture.enregistrer(), RefusDocument);
    ouvrir("FACTURE_VENTE");
    piece->mettre({{"tiers_id", parti}, {"tiers_nom", "Parti"}});
    EXPECT_THROW(piece->enregistrer(), RefusDocument);
}

TEST_P(Saisie, une_piece_nouvelle_entre_dans_son_projet_tant_qu_il_est_ouvert) {
    db.insert("projets", {{"code", "P1"}, {"libelle", "Ouvert"}});
    db.insert("projets", {{"code", "P2"}, {"libelle", "Clos"}, {"cloture", 1}});
    ouvrir("DEVIS_PROFORMA");
    const Value client = piece->entete()["tiers_id"];
    for (const char* projet : {"P1", "P2"}) {
        DocumentEnCours devis(db, "DEVIS_PROFORMA");
        const auto enregistrer = [&] {
            devis.mettre({{"tiers_id", client}, {"tiers_nom", "Binta"}, {"projet_code", projet}});
            devis.enregistrer();
        };
        EXPECT_EQ(refus(enregistrer).empty(), projet == std::string("P1"));
        // Refused for the closed project, the quote must still count as new, since nothing was
        // stored.
        EXPECT_EQ(devis.est_nouveau(), projet == std::string("P2"));
    }
}

TEST_P(Saisie, choix_de_l_entete) {
    using namespace document_saisie_service;
    // What a header offers depends on the type and the side: an invoice takes a payment, a goods
    // receipt does not, and the purchase side lists no commerciaux.
    const Choix vente = charger_choix(db, "FACTURE_VENTE", Sens::VENTE);
    EXPECT_THAT(vente.statuts, SizeIs(2));
    EXPECT_EQ(vente.depot_defaut, DEPOT);
    EXPECT_EQ(tiers_habituel(db, Sens::VENTE)->code, "CLI-CASH");
    EXPECT_TRUE(vente.accepte_reglement);
    EXPECT_THAT(vente.depots_de_vente, SizeIs(1));
    const Choix achat = charger_choix(db, "BON_RECEPTION", Sens::ACHAT);
    EXPECT_FALSE(achat.accepte_reglement);
    EXPECT_THAT(achat.commerciaux, IsEmpty());
}

TEST_P(Saisie, sections) {
    ouvrir("DEVIS_PROFORMA");
    const auto libre = [&](const char* nom) {
        LigneDocument l = ligne("", 1, 100);
        l.designation = nom;
        confirmer(l);
    };
    // avant is the id of the line in front of which the title goes; 0 puts it at the end.
    const auto section = [&](const char* nom, int niveau, std::int64_t avant = 0) {
        const auto nouvelle = sections_documents::ajouter(db, numero, nom, niveau, avant);
        piece->relire();
        return nouvelle;
    };
    libre("a");
    EXPECT_EQ(refus([&] { section("S1.1", 2); }), "Ajoutez une section avant une sous-section.");
    EXPECT_EQ(refus([&] { section("une\nautre", 1); }), "Le titre doit contenir de 1 à 200 caractères sur une ligne.");
    // S1 goes in front of the line already there and so takes it in; only then can S1.1 be added.
    const auto s1 = section("S1", 1, id("a"));
    const auto s11 = section("S1.1", 2);
    libre("b");
    section("S2", 1);
    libre("c");
    EXPECT_THAT(projection(), ElementsAre("S1", "a", "S1.1", "b", "S1.1 = 100", "S1 = 200", "S2", "c", "S2 = 100"));
    // S1.1 is the only subsection of S1, and it does not cross into S2.
    EXPECT_FALSE(sections_documents::deplacer(db, numero, s11, Vers::BAS));

    // A line put behind a group closes it first; the next one follows.
    libre("d");
    libre("e");
    // Typed at the end, d and e sit in S2. They move to S1, outside S1.1, which stays at 100 while
    // S1 rises to 400. The value returned for d is what e is placed behind.
    const auto d = sections_documents::placer_apres_groupe(db, numero, {id("d")}, s11);
    sections_documents::placer_apres_groupe(db, numero, {id("e")}, s11, d);
    piece->relire();
    EXPECT_THAT(projection(), ElementsAre("S1", "a", "S1.1", "b", "S1.1 = 100", "d", "e", "S1 = 400", "S2", "c", "S2 = 100"));

    // Without S1, its subsection would stand first with no section above it, so S1.1 has to be
    // deleted before S1.
    EXPECT_EQ(refus([&] { sections_documents::supprimer(db, numero, s1); }), "Ajoutez une section avant une sous-section.");
    sections_documents::renommer(db, numero, s11, "Détail");
    sections_documents::supprimer(db, numero, s11);
    sections_documents::supprimer(db, numero, s1);
    piece->relire();
    // Deleting a section removes its title and subtotal but keeps its lines.
    EXPECT_THAT(projection(), ElementsAre("a", "b", "d", "e", "S2", "c", "S2 = 100"));
}

TEST(SousTotaux, sont_exacts_au_centime) {
    const std::vector<LigneDocument> lignes = {titre(1),        LigneDocument(), titre(2),
                                               LigneDocument(), titre(0, 2),     LigneDocument()};
    // Lines are given 0.125, which binary holds exactly, so the half cent is a real one. Titles
    // add nothing to the sums, whatever the function would answer for them.
    const auto entrees = sections_documents::avec_sous_totaux(lignes, [](const LigneDocument&) { return 0.125; });
    ASSERT_THAT(entrees, SizeIs(7));
    // The closing line, at index 4, gives way to the subtotal of S2: a single 0.125, rounded to
    // 0.13.
    EXPECT_EQ(entrees[4].montant, 0.13);
    EXPECT_EQ(entrees[4].titre_parent, "S1");
    EXPECT_EQ(entrees[4].index_fin, 4);
    // S1 adds the exact amounts, 3 × 0.125 = 0.375, and rounds once to 0.38; adding rounded ones
    // would give 0.39.
    EXPECT_EQ(entrees[6].montant, 0.38);
}
