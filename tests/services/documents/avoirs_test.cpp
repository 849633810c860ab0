// Nobody gives the same thing back twice.

#include "services/documents/avoirs.h"
#include "base/nombres.h"
#include "services/documents/documents_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/pieces_de_test.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Makes credit notes from invoices and checks that each offers only what the earlier ones have
// left. garder() trims a note as a user would, so that a second one can be asked for the rest. The
// tests that add up amounts first remove the default sales tax, so that totals with and without
// tax are equal and can be worked out by hand.
class Avoirs : public PiecesDeTest {
protected:
    // Sends back a single line of the note, known by its id, with a new quantity. The lines that
    // are not sent are dropped: after garder() on RIZ, Transport is to be given back again.
    void garder(const std::string& avoir, const char* quoi, double quantite) {
        auto piece =
            recu("", {{{"id", db.fetch_scalar("SELECT id FROM lignes_documents WHERE document_numero = ? AND designation = ?",
                                              {avoir, quoi})},
                       {"quantite", quantite}}});
        piece.numero = avoir;
        // Empties the header recu() has filled in, so that only the lines of the note are changed.
        piece.entete = {};
        documents_recus::enregistrer(db, piece);
    }
};
SUR_CHAQUE_MOTEUR(Avoirs);

}  // namespace

TEST_P(Avoirs, proposent_ce_qui_n_est_pas_encore_rendu) {
    article("RIZ", 1000, 20);
    option("taxe_defaut_vente", nullptr);
    const std::string facture = enregistrer(
        "FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 10}}, {{"designation", "Transport"}, {"prix_unitaire_ht", 500}}},
        true);
    const std::string premier = avoirs::creer(db, facture);
    EXPECT_THAT(lignes(premier), ElementsAre("RIZ × 10", "Transport × 1"));
    // 10 x 1000 + 500 = 10500.
    EXPECT_EQ(entete(premier).reel("total_ttc"), 10500);
    // The first note is not validated yet but already counts: it covers the whole invoice, so the
    // refusal names it.
    EXPECT_THAT(refus([&] { avoirs::creer(db, facture); }), HasSubstr("rien à rendre sur " + facture + " : voyez " + premier));

    garder(premier, "RIZ", 4);
    const std::string second = avoirs::creer(db, facture);
    EXPECT_THAT(lignes(second), ElementsAre("RIZ × 6", "Transport × 1"));
    // 6 RIZ are left of 10, and the transport is back whole: 6 x 1000 + 500 = 6500.
    EXPECT_EQ(entete(second).reel("total_ttc"), 6500);
    // 20 less the 10 sold. Neither note has put goods back.
    EXPECT_EQ(stock("RIZ"), 10) << "money alone comes back";

    // A discount given back without its goods.
    documents_service::supprimer(db, second);
    documents_service::supprimer(db, premier);
    auto geste = recu("AVOIR_FINANCIER", {{{"designation", "Geste"}, {"prix_unitaire_ht", 2100}}});
    const std::string remise = documents_recus::enregistrer(db, geste).document.entete.texte("numero");
    // Ties the discount to the invoice directly in the table, as no line of it comes from there.
    db.update("entetes_documents", {{"document_origine_numero", facture}}, "numero = ?", {remise});
    // 10500 - 2100 = 8400: the discount is taken off although it names no article of the invoice.
    EXPECT_EQ(entete(avoirs::creer(db, facture)).reel("total_ttc"), 8400);

    // A return already gives back what it lists, so no credit note can be made from it.
    const std::string retour = enregistrer("RETOUR_VENTE", {{{"article_code", "RIZ"}, {"quantite", 1}}}, true);
    EXPECT_THAT(refus([&] { avoirs::creer(db, retour); }), HasSubstr("le rendrait deux fois"));

    const std::string annulee = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}}, true);
    documents_service::annuler(db, annulee, "Erreur");
    EXPECT_THAT(refus([&] { avoirs::creer(db, annulee); }), HasSubstr("est annulée"));
}

TEST_P(Avoirs, ne_rendent_plus_que_la_facture_que_si_on_insiste) {
    option("taxe_defaut_vente", nullptr);
    const std::string facture =
        enregistrer("FACTURE_VENTE", {{{"designation", "Divers"}, {"quantite", 10}, {"prix_unitaire_ht", 1000}}}, true);
    const std::string premier = avoirs::creer(db, facture);
    garder(premier, "Divers", 4);
    documents_service::valider(db, premier);
    const std::string second = avoirs::creer(db, facture);
    // 4 of 10 were given back, so 6 are left. With 7 the two notes reach 11, which is let through
    // while the note is a draft and refused when it is validated.
    garder(second, "Divers", 7);
    EXPECT_THAT(refus([&] { documents_service::valider(db, second); }), HasSubstr("seraient rendus sur " + facture));
    EXPECT_EQ(entete(second).texte("statut"), "BROUILLON");
    // The caller names the very refusal to pass over.
    documents_service::valider(db, second, {}, {.malgre = {RefusDocument::RENDU_DE_TROP}});
    // The invoice has 10000 - 4000 = 6000 left to pay. The second note is worth 7000, so 1000 of
    // it finds nothing to settle.
    EXPECT_EQ(entete(second).reel("montant_restant"), 1000);
}

TEST_P(Avoirs, une_facture_saisie_qui_en_a_un_se_valide_encore) {
    option("taxe_defaut_vente", nullptr);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"designation", "Divers"}, {"prix_unitaire_ht", 1000}}});
    const std::string avoir = avoirs::creer(db, facture);
    // The note comes into force before its invoice does. When the invoice is validated in turn,
    // nothing remains to be paid and it goes straight to REGLE.
    documents_service::valider(db, avoir);
    documents_service::valider(db, facture);
    EXPECT_EQ(entete(facture).texte("statut"), "REGLE");
    // Even a harmless field of the header is locked once a valid note corrects the invoice.
    EXPECT_THAT(refus([&] { ecriture_documents::modifier_entete(db, entete(facture).entier("id"), {{"objet", "Autre"}}); }),
                HasSubstr("est corrigée par " + avoir));
}
