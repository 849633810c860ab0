// Documents as they are read, and their life.

#include "services/documents/documents_service.h"

#include "base/dates.h"
#include "modules/compta_model.h"
#include "modules/types_documents.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/pieces_de_test.h"
#include "services/documents/prix_document.h"
#include "services/documents/sections_documents.h"
#include "services/reglements/reglements_service.h"

using namespace documents_service;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

namespace {

// Both fixtures add nothing to PiecesDeTest. They are separate types because TEST_P takes its
// parameters from the suite named after its fixture, so a test changes parameter set by naming the
// other class, and the macro below each class does the rest.
class VieDesDocuments : public PiecesDeTest {};
SUR_CHAQUE_MOTEUR(VieDesDocuments);

class LectureDesDocuments : public PiecesDeTest {};
SUR_SQLITE(LectureDesDocuments);

}  // namespace

TEST_P(LectureDesDocuments, chacun_voit_ce_que_ses_droits_permettent) {
    article("RIZ", 1000, 10);
    // Saved before moussa connects, so this invoice is not his. With nothing but the _OWN rights
    // on viewing, listing and updating, he must be refused here and yet have full use of the quote
    // he creates himself.
    const std::string d_awa = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}});
    role("VENDEUR", {{"entetes_documents", {"CREATE", "VIEW_OWN", "LIST_OWN", "UPDATE_OWN"}}});
    connecter("moussa", {"VENDEUR"});
    const std::string a_lui = enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}, {"quantite", 3}}});

    EXPECT_EQ(refus([&] { lire(db, d_awa); }), "DROIT_REFUSE 403 : Vous n'avez pas accès à cette pièce.");
    // With false as third argument, the read that was just refused goes through, and the refusal
    // comes back in motif, worded for modifying instead of access.
    EXPECT_EQ(lire(db, d_awa, false).motif, "Vous n'avez pas le droit de modifier cette pièce.");
    const Document lu = lire(db, a_lui);
    EXPECT_TRUE(lu.modifiable());
    EXPECT_EQ(lu.tiers_code, "BINTA");
    EXPECT_EQ(lu.lignes.front().reel("quantite"), 3);
    EXPECT_TRUE(lu.lignes.front().vrai("editable"));

    const auto page = lister(db);
    // Two pieces exist by now. LIST_OWN cuts the list down without an error, whereas a role with
    // no rights at all, further down, makes lister itself throw.
    ASSERT_THAT(page.pieces, SizeIs(1));
    EXPECT_EQ(page.pieces.front().texte("numero"), a_lui);

    role("RIEN", {});
    connecter("issa", {"RIEN"});
    EXPECT_EQ(refus([&] { lister(db); }), "DROIT_REFUSE 403 : Vous n'avez pas accès aux pièces.");
    EXPECT_EQ(refus([&] { annuler(db, a_lui, "Erreur"); }), "DROIT_REFUSE 403 : Vous n'avez pas le droit d'annuler cette pièce.");
    EXPECT_EQ(refus([&] { valider(db, a_lui); }), "DROIT_REFUSE 403 : Vous n'avez pas le droit de valider cette pièce.");
}

TEST_P(LectureDesDocuments, pages) {
    for (int i = 0; i < 3; ++i) enregistrer("DEVIS_PROFORMA", {{{"designation", "Conseil"}}});
    // Squeezes a page into a short string: the last digit of each number in the order returned,
    // then "+" when another page follows. One digit is enough as long as fewer than ten pieces are
    // numbered.
    const auto numeros = [&](const Filtre& filtre) {
        std::string texte;
        const auto page = lister(db, filtre);
        for (const Row& piece : page.pieces) texte += piece.texte("numero").back();
        return texte + (page.suivant ? "+" : "");
    };
    // The three quotes end in 1, 2 and 3 and come back newest first, so pages of two give "32+"
    // and then "1".
    EXPECT_EQ(numeros({.taille = 2}), "32+");
    EXPECT_EQ(numeros({.page = 2, .taille = 2}), "1");
    // Page 0 is served like the first page. Three pieces fill a page of three exactly, and suivant
    // must stay false then.
    EXPECT_EQ(numeros({.page = 0, .taille = 3}), "321");
    EXPECT_EQ(numeros({.type_document = "DEVIS_PROFORMA", .texte = "000002"}), "2");
    EXPECT_EQ(numeros({.type_document = "FACTURE_VENTE"}), "");
    EXPECT_EQ(refus([&] { lister(db, {.type_document = "TICKET_POS"}); }), "SAISIE 400 : Type de pièce inconnu : TICKET_POS.");
    EXPECT_THAT(types_offerts(db), SizeIs(10));

    article("RIZ", 1000, 5);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 1}}});
    // The invoice has to be there before the module closes, so that the acts below meet an
    // existing piece and are refused for the module alone. Listing, which worked a few lines up,
    // is refused as well.
    option("module_facturation_actif", 0);
    EXPECT_THAT(types_offerts(db), IsEmpty());
    for (const auto& acte :
         std::vector<std::function<void()>>{[&] { valider(db, facture); }, [&] { dupliquer(db, facture, "FACTURE_VENTE"); },
                                            [&] { dupliquer(db, facture, "RETOUR_VENTE"); }})
        EXPECT_THAT(refus(acte), testing::StartsWith("MODULE_FERME"));
    EXPECT_EQ(refus([&] { lister(db); }), "MODULE_FERME 403 : Le module « Facturation » est désactivé (Paramètres ▸ Options).");
}

TEST_P(VieDesDocuments, un_autre_numero_emmene_les_lignes_et_leur_stock) {
    article("RIZ", 1000, 10);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 3}}});
    // The number changes first and suivre_numero then takes what hangs on it from the old number
    // to the new one. Both stand in one bloc, because between the two steps the head and its lines
    // do not carry the same number.
    db.bloc([&] {
        db.update("entetes_documents", {{"numero", "F/1"}}, "numero = ?", {facture});
        ecriture_documents::suivre_numero(db, facture, "F/1");
    });
    EXPECT_THAT(lignes("F/1"), ElementsAre("RIZ × 3"));
    // Lines are written straight to the table under the new number, and the stock must still
    // follow: 10 - 3 was 7, a quantity of 1 gives 9, and deleting the lines gives 10.
    db.update("lignes_documents", {{"quantite_commandee", 1}, {"quantite_livree", 1}}, "document_numero = ?", {"F/1"});
    EXPECT_EQ(stock("RIZ"), 9);
    db.delete_from("lignes_documents", "document_numero = ?", {"F/1"});
    EXPECT_EQ(stock("RIZ"), 10);
}

TEST_P(VieDesDocuments, une_commande_facturee_ne_reserve_plus) {
    article("RIZ", 1000, 5);
    const std::string commande = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}}});
    // The order takes nothing out but reserves all 5 bags, so an invoice for a single bag is
    // refused although the stock is still 5.
    EXPECT_EQ(disponible("RIZ"), 0);
    EXPECT_THAT(refus([&] { enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}}); }), StartsWith("REFUS_METIER 422"));

    const std::string facture = transformer(db, commande, "FACTURE_VENTE");
    EXPECT_EQ(stock("RIZ"), 0);
    // The 5 bags left the stock and their reservation ended in the same step. Had it stayed, the
    // available quantity would be 0 - 5 = -5.
    EXPECT_EQ(disponible("RIZ"), 0);
    EXPECT_EQ(entete(commande).texte("statut"), "TRANSFORME");
    EXPECT_TRUE(deja_transformee(db, entete(commande)));
    const Row f = entete(facture);
    EXPECT_EQ(f.texte("statut"), "BROUILLON");
    EXPECT_EQ(f.texte("document_origine_numero"), commande);
    // 5 × 1000 is 5000, and 5900 is that plus 18 %. Nothing is paid yet, so the whole amount
    // remains due.
    EXPECT_EQ(f.reel("montant_restant"), 5900);
    EXPECT_EQ(db.fetch_scalar("SELECT quantite_facturee FROM lignes_documents WHERE document_numero = ?", {facture}), Value(5));
    // Overwriting TRANSFORME shows that deja_transformee does not rest on that status alone: the
    // order still counts as transformed, and cancelling it is still refused.
    db.execute("UPDATE entetes_documents SET statut = 'LIVRE' WHERE numero = ?", {commande});  // once the client has it
    EXPECT_TRUE(deja_transformee(db, entete(commande)));
    EXPECT_THAT(refus([&] { annuler(db, commande, "Erreur"); }),
                "PIECE_FIGEE 409 : Pièce transformée : elle ne se modifie plus.");
    verifier_la_base();
}

TEST_P(VieDesDocuments, les_marchandises_bougent_une_fois) {
    article("RIZ", 1000, 10);
    kit("SAC", 1500, {{.code = "RIZ", .quantite = 2}});
    // By the note that the quote became.
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}}, {{"article_code", "SAC"}}}),
                      bon = transformer(db, devis, "BON_LIVRAISON_CLI");
    EXPECT_EQ(stock("RIZ"), 7);
    // With a target type the question is narrower: the quote has become a delivery note, but not
    // yet an invoice.
    EXPECT_FALSE(deja_transformee(db, entete(devis), "FACTURE_VENTE"));
    const Row facture = entete(transformer(db, devis, "FACTURE_VENTE"));
    // Still 7, because the invoice made from the quote finds its goods already delivered by the
    // note and must not take them out a second time.
    EXPECT_EQ(stock("RIZ"), 7);
    EXPECT_EQ(facture["total_ttc"], entete(devis)["total_ttc"]);
    EXPECT_TRUE(deja_transformee(db, entete(devis)));
    DocumentEnCours ouverte(db, facture);
    ouverte.poser(ouverte.ligne("RIZ"));
    ouverte.enregistrer();
    EXPECT_EQ(stock("RIZ"), 6) << "it was on no note";
    // Deleting the note, cancelling it or saving it with other lines would each change goods that
    // are already invoiced, so all three must name the invoice and refuse.
    for (const auto& retirer :
         {std::function([&] { supprimer(db, bon); }), std::function([&] { annuler(db, bon, "Erreur"); }),
          std::function([&] { documents_recus::enregistrer(db, {.numero = bon, .lignes = {{{{"article_code", "RIZ"}}}}}); })})
        EXPECT_THAT(refus(retirer), HasSubstr("est déjà sur la facture " + facture.texte("numero")));
    annuler(db, facture.texte("numero"), "Erreur");
    // Cancelling the invoice gives back the one bag it took out itself, 6 to 7. The 3 delivered by
    // the note return when the note is cancelled, and that is possible now that no live invoice
    // holds it.
    EXPECT_EQ(stock("RIZ"), 7);
    EXPECT_THAT(refus([&] { supprimer(db, devis); }), HasSubstr("annulez d'abord " + bon));
    annuler(db, bon, "Erreur");
    EXPECT_EQ(stock("RIZ"), 10);

    // What nobody invoiced is reserved again.
    const std::string client = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 4}}});
    // Cancelling and deleting the invoice must leave the order in the same state: stock back from
    // 6 to 10, the 4 bags reserved again, status SAISI. The second round also proves that the
    // order can be transformed again after the first.
    for (const bool supprimee : {false, true}) {
        const std::string vente = transformer(db, client, "FACTURE_VENTE");
        EXPECT_EQ(stock("RIZ"), 6);
        EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 0);
        EXPECT_EQ(entete(client).texte("statut"), "TRANSFORME");
        // Both arms of the conditional must have the same type. supprimer returns nothing while
        // annuler returns the cancelled head, hence the cast to void.
        supprimee ? supprimer(db, vente) : void(annuler(db, vente, "Erreur"));
        EXPECT_EQ(stock("RIZ"), 10);
        EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 4);
        EXPECT_EQ(entete(client).texte("statut"), "SAISI");
    }

    // One bag first: the next invoice has the others, which were reserved meanwhile. A third one is a sale of its own.
    DocumentEnCours premiere(db, entete(transformer(db, client, "FACTURE_VENTE")));
    LigneDocument ligne = premiere.lignes().front();
    ligne.quantite = 1;
    premiere.poser(ligne);
    premiere.enregistrer();
    // The invoice is cut from 4 bags to 1, so 9 are in stock and the 3 left on the order are
    // reserved again: 9 - 3 = 6 available.
    EXPECT_EQ(disponible("RIZ"), 6);
    EXPECT_THAT(lignes(transformer(db, client, "FACTURE_VENTE")), testing::ElementsAre("RIZ × 3"));
    EXPECT_EQ(stock("RIZ"), 6);
    EXPECT_TRUE(deja_transformee(db, entete(client)));
    // Nothing is left to invoice on the order, so this copy starts again from its full 4 bags and
    // takes the stock from 6 to 2.
    EXPECT_THAT(lignes(transformer(db, client, "FACTURE_VENTE")), testing::ElementsAre("RIZ × 4"));
    EXPECT_EQ(stock("RIZ"), 2);
    verifier_la_base();
}

TEST_P(VieDesDocuments, un_achat_arrive_en_plusieurs_fois) {
    article("BIERE", 500, 0, {{"coefficient_conversion", 24}});
    article("EAU", 300);
    // Sums what is still expected from suppliers, in single units: 10 cases of BIERE at 24 a case
    // count as 240.
    const auto attendu = [&](const char* article) {
        return db.table("stocks").where("article_code", "=", article).sum("quantite_commandee");
    };
    const auto commander = [&] {
        return enregistrer("BON_COMMANDE_FOU",
                           {{{"article_code", "BIERE"}, {"quantite", 10}}, {{"article_code", "EAU"}, {"quantite", 50}}});
    };
    // Makes the next invoice of an order, then replaces its lines with what really came. The
    // proposed lines are read before that, since saving overwrites them, and they are returned so
    // that a test can check what the order still offered.
    const auto facturer = [&](const std::string& commande, std::vector<Row> recues) {
        const std::string facture = transformer(db, commande, "FACTURE_ACHAT");
        const auto proposees = lignes(facture);
        documents_recus::enregistrer(db, {.numero = facture, .lignes = std::move(recues)});
        return proposees;
    };
    // On invoices: some of it is counted in bottles.
    const std::string directe = commander();
    facturer(directe, {{{"article_code", "BIERE"}, {"quantite", 6}}});
    // 6 cases of 24 came, 144 units, so 240 - 144 = 96 are still expected. EAU, left off the
    // invoice, stays expected in full.
    EXPECT_EQ(attendu("BIERE"), 96);
    EXPECT_EQ(attendu("EAU"), 50);
    // The 96 units left are offered as 4 cases. The 72 received are entered with
    // conditionnement_id 0, which counts them singly, so 24 units remain and the third invoice
    // offers 1 case.
    EXPECT_THAT(facturer(directe, {{{"article_code", "BIERE"}, {"quantite", 72}, {"conditionnement_id", 0}}}),
                testing::ElementsAre("BIERE × 4", "EAU × 50"));
    EXPECT_THAT(lignes(transformer(db, directe, "FACTURE_ACHAT")), testing::ElementsAre("BIERE × 1", "EAU × 50"));
    // 144 + 72 + 24 = 240, whether counted in cases or singly: the whole order came in and nothing
    // is expected any more.
    EXPECT_EQ(stock("BIERE"), 240);
    EXPECT_EQ(stock("EAU"), 50);
    EXPECT_EQ(attendu("BIERE") + attendu("EAU"), 0);
    const std::string remplacee = enregistrer("BON_COMMANDE_FOU", {{{"article_code", "EAU"}, {"quantite", 5}}});
    facturer(remplacee, {{{"article_code", "BIERE"}, {"quantite", 1}}});  // something else came first
    // The first invoice carried only BIERE, so the 5 EAU of this order are still open and come in
    // now, 50 to 55. The case of BIERE brought that stock to 264, on which the later totals build.
    transformer(db, remplacee, "FACTURE_ACHAT");
    EXPECT_EQ(stock("EAU"), 55);

    // With notes that say which order they deliver, or that they have nothing to do with it.
    const std::string recue = commander();
    const auto recevoir = [&](const std::string& commande, std::vector<Row> lignes) {
        auto bon = recu("BON_RECEPTION", std::move(lignes));
        // An accord names the order and says whether the note belongs to it. An empty number goes
        // with false, for goods that came without an order.
        bon.accord.provenances = {{commande, !commande.empty()}};
        return documents_recus::enregistrer(db, bon).document.entete.texte("numero");
    };
    auto sans_reponse = recu("BON_RECEPTION", {{{"article_code", "EAU"}, {"quantite", 5}}});
    sans_reponse.accord = {};
    // With an order open for the same article and no answer given, the save must be refused with a
    // message naming that order, rather than pick one silently.
    EXPECT_THAT(refus([&] { documents_recus::enregistrer(db, sans_reponse); }),
                AllOf(StartsWith("PROVENANCE 409"), HasSubstr(recue)));
    recevoir("", {{{"article_code", "EAU"}, {"quantite", 5}}});
    // The 5 EAU declared foreign to the order entered the stock but left its 50 expected. The two
    // notes that follow, 20 and 30, are what bring the expectation to zero.
    EXPECT_EQ(attendu("EAU"), 50);
    recevoir(recue, {{{"article_code", "BIERE"}, {"quantite", 10}}, {{"article_code", "EAU"}, {"quantite", 20}}});
    const std::string deux = recevoir(recue, {{{"article_code", "EAU"}, {"quantite", 30}}});
    EXPECT_EQ(attendu("BIERE") + attendu("EAU"), 0);
    EXPECT_EQ(entete(recue).texte("statut"), "SAISI") << "it is to be invoiced";
    facturer(recue, {{{"article_code", "BIERE"}, {"quantite", 10}}});
    // The two notes of 20 and 30 EAU come together in one invoice line of 50. The stocks checked
    // next are those the notes made, 264 + 240 = 504 and 55 + 5 + 50 = 110: invoicing delivered
    // goods adds nothing.
    EXPECT_THAT(lignes(transformer(db, recue, "FACTURE_ACHAT")), testing::ElementsAre("EAU × 50"));
    EXPECT_EQ(stock("BIERE"), 504);
    EXPECT_EQ(stock("EAU"), 110);
    EXPECT_THAT(refus([&] { annuler(db, deux, "Erreur"); }), HasSubstr("est déjà sur la facture"));

    // One note, the rest with its invoice: what was delivered is invoiced first.
    const std::string melee = commander();
    recevoir(melee, {{{"article_code", "BIERE"}, {"quantite", 7}}});
    // The invoice for the 7 delivered cases leaves the stock at the note's level. The next one
    // brings in the rest itself, 3 × 24 = 72 BIERE and 50 EAU.
    EXPECT_THAT(lignes(transformer(db, melee, "FACTURE_ACHAT")), testing::ElementsAre("BIERE × 7"));
    EXPECT_EQ(stock("BIERE"), 504 + 7 * 24);
    EXPECT_THAT(lignes(transformer(db, melee, "FACTURE_ACHAT")), testing::ElementsAre("BIERE × 3", "EAU × 50"));
    EXPECT_EQ(stock("BIERE"), 504 + 240);
    EXPECT_EQ(stock("EAU"), 160);
    verifier_la_base();
}

TEST_P(VieDesDocuments, une_copie_partagee_entre_des_lots_se_rouvre_au_centime_pres) {
    article("LAIT", 999.99, 0, {{"gere_lots", 1}});
    // Three lots of 1.1 hold exactly the 3.3 of the quote, so the invoice needs all of them and
    // the single quoted line becomes three.
    for (const char* numero : {"A", "B", "C"}) lot("LAIT", numero, 1.1, "");
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "LAIT"}, {"quantite", 3.3}, {"remise", 7}}});
    const std::string facture = transformer(db, devis, "FACTURE_VENTE");
    EXPECT_THAT(lignes(facture), SizeIs(3));
    PrixDocument prix(db, Sens::VENTE, {"BINTA"}, "2026-03-15");
    // Rounding three shares separately can differ from rounding the whole once. The total is
    // therefore worked out again from the saved lines, as on reopening, and must equal the quote's
    // exactly.
    EXPECT_EQ(totaux(prix.charger_lignes(facture)).total_ttc, entete(devis).reel("total_ttc"));
    verifier_la_base();
}

TEST_P(VieDesDocuments, une_copie_ne_sort_rien_d_un_depot_interdit) {
    article("RIZ", 1000, 10);
    creer(DEPOTS, {{"code", "HANGAR"}, {"libelle", "Hangar"}});
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}});
    role("MAGASINIER", {{"entetes_documents", {"CREATE", "LIST", "UPDATE"}}});
    const Row koffi = connecter("koffi", {"MAGASINIER"});
    // koffi may create and update pieces, but his depot right covers HANGAR and not the main
    // depot, where the invoiced goods came from.
    db.insert("droits_depots_utilisateurs", {{"utilisateur_id", koffi["id"]}, {"depot_code", "HANGAR"}, {"droit", "VENTE"}});
    EXPECT_EQ(refus([&] { dupliquer(db, facture, "FACTURE_VENTE"); }), "DROIT_REFUSE 403 : Dépôt principal non autorisé.");
    // The same user, with the same rights, may cancel this invoice: the depot right that stops a
    // copy from taking goods out does not stop their return.
    documents_service::annuler(db, facture, "Erreur");  // brings back
    EXPECT_EQ(stock("RIZ"), 10);
}

TEST_P(VieDesDocuments, une_copie_refusee_ne_prend_pas_de_numero) {
    article("RIZ", 1000, 5);
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}, {"quantite", 6}}});
    EXPECT_THAT(refus([&] { transformer(db, devis, "FACTURE_VENTE"); }), StartsWith("REFUS_METIER 422 : Stock insuffisant"));
    EXPECT_EQ(refus([&] { transformer(db, devis, "FACTURE_ACHAT"); }),
              "SAISIE 400 : Cette pièce ne se transforme pas en ce type de document.");
    article("LAIT", 500, 0, {{"gere_lots", 1}});
    lot("LAIT", "PERIME", 9, "2020-01-31");
    const std::string laitages = enregistrer("DEVIS_PROFORMA", {{{"article_code", "LAIT"}, {"quantite", 6}}});
    // The lot holds 9 for the 6 wanted, but its date has passed, so it does not count towards what
    // can be sold.
    EXPECT_THAT(refus([&] { transformer(db, laitages, "FACTURE_VENTE"); }), HasSubstr("Stock des lots insuffisant"));
    db.execute("UPDATE articles SET vendre_en_negatif = 1");
    db.execute("UPDATE entetes_documents SET archive = 1 WHERE numero = ?", {laitages});
    EXPECT_THAT(refus([&] { transformer(db, laitages, "FACTURE_VENTE"); }), HasSubstr("archivée"));
    // Selling below zero is now allowed, but it still needs consent. An empty accord turns the
    // shortage into an alert, while the later call that keeps the default accord goes through.
    EXPECT_THAT(refus([&] { transformer(db, devis, "FACTURE_VENTE", {.accord = {}}); }), StartsWith("ALERTE_STOCK 422"));
    article("SEL", 1000, 10, {{"vendre_en_negatif", 1}});
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    const std::string ailleurs = enregistrer("DEVIS_PROFORMA", {{{"article_code", "SEL"}, {"quantite", 2}}});
    // SEL has 10 in stock, but none in BOUTIQUE. Moving the quote's line there shows that the
    // alert looks at the depot of the line, not at the article's total.
    db.update("lignes_documents", {{"depot_code", "BOUTIQUE"}}, "document_numero = ?", {ailleurs});
    EXPECT_THAT(refus([&] { transformer(db, ailleurs, "FACTURE_VENTE", {.accord = {}}); }), HasSubstr("Le dépôt Boutique"));
    // The first invoice to succeed ends in 000001, so none of the refused attempts used up a
    // number. It sells 6 out of 5, hence the stock of -1.
    EXPECT_THAT(transformer(db, devis, "FACTURE_VENTE"), EndsWith("000001"));
    EXPECT_EQ(entete(devis).texte("statut"), "VALIDE");
    EXPECT_EQ(stock("RIZ"), -1);

    annuler(db, devis, "Trop cher");
    EXPECT_EQ(refus([&] { transformer(db, devis, "FACTURE_VENTE"); }),
              "PIECE_FIGEE 409 : La pièce " + devis + " est annulée : elle ne se transforme pas.");
    // Being cancelled blocks the transformation, not a plain copy: with liee false the quote can
    // be taken up again, at the same total.
    EXPECT_EQ(entete(dupliquer(db, devis, "DEVIS_PROFORMA", {.liee = false})).reel("total_ttc"), entete(devis).reel("total_ttc"));
}

TEST_P(VieDesDocuments, valider) {
    article("RIZ", 1000, 10);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    option("vente_credit_interdite", 1);
    // 2 × 1000 plus 18 % is 2360, written with a narrow no-break space between the thousands. The
    // refusal must also leave the status as it was.
    EXPECT_THAT(refus([&] { valider(db, facture); }), HasSubstr("Solde restant dû : 2\u202F360"));
    EXPECT_EQ(entete(facture).texte("statut"), "SAISI");

    option("generation_auto_paiement_vente", 1);
    // The sale on credit is still forbidden, but validating now records the payment as well, so no
    // balance is left to object to.
    EXPECT_EQ(valider(db, facture, "ESP").texte("statut"), "REGLE");
    EXPECT_EQ(db.table("reglements").first()->texte("mode_paiement_code"), "ESP");
    const std::string fige = "PIECE_FIGEE 409 : Pièce réglée (même en partie) : elle ne se modifie plus.";
    EXPECT_EQ(refus([&] { valider(db, facture); }), fige);
    EXPECT_EQ(refus([&] { documents_recus::enregistrer(db, {.numero = facture, .entete = {{"objet", "x"}}}); }), fige);
    EXPECT_EQ(refus([&] { annuler(db, facture, "Erreur"); }),
              "PIECE_FIGEE 409 : Une partie de la pièce " + facture + " est déjà payée : annulez d'abord ses paiements.");

    // A credit note gives money back: nothing is cashed, and credit is no matter.
    const std::string avoir = enregistrer("AVOIR_FINANCIER", {{{"designation", "Geste"}, {"prix_unitaire_ht", 500}}}, true);
    EXPECT_EQ(entete(avoir).texte("statut"), "VALIDE");
    EXPECT_EQ(entete(avoir).reel("montant_restant"), 500);
    // Still the one payment of the invoice above, although automatic payment is on for sales and
    // the note was validated on saving.
    EXPECT_EQ(db.table("reglements").count(), 1);

    option("generation_auto_paiement_achat", 1);
    const std::string achat = enregistrer("FACTURE_ACHAT", {{{"article_code", "RIZ"}, {"prix_unitaire_ht", 600}}}, true);
    EXPECT_EQ(entete(achat).texte("statut"), "REGLE");
    EXPECT_EQ(db.table("reglements").where("sens", "=", "DECAISSEMENT").first()->texte("numero").substr(0, 4), "RGF-");
    verifier_la_base();
}

TEST_P(VieDesDocuments, annuler_rend_ce_qui_etait_sorti) {
    article("RIZ", 1000, 10);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 4}}}, true);
    // A reason made of spaces counts as none. A real one is trimmed before it goes into the
    // internal notes, which is why the text ends in "Doublon" without its trailing space.
    EXPECT_EQ(refus([&] { annuler(db, facture, "  "); }), "SAISIE 400 : Indiquez le motif de l'annulation.");
    const Row annulee = annuler(db, facture, " Doublon ");
    EXPECT_EQ(annulee.texte("statut"), "ANNULE");
    EXPECT_EQ(annulee.reel("montant_restant"), 0);
    EXPECT_THAT(annulee.texte("notes_internes"), EndsWith(" par awa : Doublon"));
    EXPECT_EQ(stock("RIZ"), 10);
    EXPECT_THAT(lignes(facture), ElementsAre("RIZ × 4"));  // what had been invoiced can still be read
    // The goods come back because the stock movements are removed, while the lines stay. Anything
    // that works out stock from the lines of a piece would have to leave cancelled ones aside.
    EXPECT_EQ(db.table("mouvements_stock").where("document_numero", "=", facture).count(), 0);
    EXPECT_EQ(refus([&] { valider(db, facture); }), "PIECE_FIGEE 409 : Pièce annulée : elle ne se modifie plus.");
    verifier_la_base();
}

TEST_P(VieDesDocuments, un_exercice_cloture_garde_ses_pieces) {
    article("RIZ", 1000, 10);
    const auto piece = [&](const char* type) { return enregistrer(type, {{{"article_code", "RIZ"}, {"quantite", 1}}}, true); };
    const std::string vente = piece("FACTURE_VENTE"), achat = piece("FACTURE_ACHAT"), retour = piece("RETOUR_VENTE"),
                      commande = piece("BON_COMMANDE_CLI"),
                      saisie = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 1}}});
    // The existing years are replaced by one from 2000 to 2999, so that the pieces fall in the
    // closed year whatever day the test runs.
    db.execute("DELETE FROM exercices_comptables");
    creer(EXERCICES_COMPTABLES, {{"code", "EX"},
                                 {"libelle", "Exercice"},
                                 {"date_debut", "2000-01-01"},
                                 {"date_fin", "2999-12-31"},
                                 {"statut", "OUVERT"}});
    db.bloc([&] { compta_model::cloturer(db, "EX", "CLOTURE_PROVISOIRE"); });

    // The way out depends on the type: a credit note for a sale, a supplier return for a purchase,
    // a new invoice for a sales return. The three acts tried on each must give the same message.
    for (const auto& [numero, correction] :
         {std::pair{vente, "un avoir"}, {achat, "un retour fournisseur"}, {retour, "une nouvelle facture"}}) {
        const std::string attendu = "PIECE_FIGEE 409 : La pièce " + numero +
                                    " est dans l'exercice clôturé EX : corrigez-la par " + correction +
                                    ", à la date d'aujourd'hui.";
        EXPECT_EQ(refus([&] { annuler(db, numero, "Erreur"); }), attendu);
        EXPECT_EQ(refus([&] { supprimer(db, numero); }), attendu);
        EXPECT_EQ(refus([&] { documents_recus::enregistrer(db, {.numero = numero, .entete = {{"objet", "x"}}}); }), attendu);
    }
    // An empty string from refus means that nothing was refused. The credit note the message
    // advises must itself be possible while the year is closed.
    EXPECT_EQ(refus([&] { dupliquer(db, vente, "AVOIR_FINANCIER"); }), "");
    EXPECT_EQ(refus([&] { annuler(db, commande, "Erreur"); }), "");  // the books know neither orders nor what is not final
    EXPECT_EQ(refus([&] { annuler(db, saisie, "Erreur"); }), "");

    db.bloc([&] { compta_model::reouvrir(db, "EX"); });
    EXPECT_EQ(refus([&] { annuler(db, achat, "Erreur"); }), "");
}

TEST_P(VieDesDocuments, un_devis_facture_prend_les_termes_du_client_et_un_bon_laisse_les_titres) {
    article("RIZ", 1000, 10);
    db.execute("UPDATE clients SET delai_paiement = 45");
    db.execute("UPDATE clients SET adresse_ligne1 = 'BP 12', ville = 'Oyem', numero_contribuable = '7412K'");
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}}});
    // Days between the date of a piece and another of its dates, by default the due date.
    const auto delai = [](const Row& piece, const char* date = "date_echeance") {
        return *Date::lire(piece.texte(date)) - *Date::lire(piece.texte("date_document"));
    };
    EXPECT_EQ(delai(entete(devis), "date_validite"), 30);
    // The quote keeps 30 days although the client has 45. The client's own terms come in with the
    // invoice, whether it is made from the quote or entered directly.
    EXPECT_EQ(delai(entete(devis)), 30);
    sections_documents::ajouter(db, devis, "Épicerie", 1);
    valider(db, devis);
    EXPECT_FALSE(deja_transformee(db, entete(devis)));  // only agreed
    const Row facture = entete(transformer(db, devis, "FACTURE_VENTE"));
    EXPECT_TRUE(deja_transformee(db, entete(devis)));
    EXPECT_EQ(facture.texte("mode_paiement_code"), "AIRTEL");
    EXPECT_EQ(facture.texte("condition_reglement_code"), "NET45");
    EXPECT_EQ(delai(facture), 45);
    const Row saisie = entete(enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}}));
    EXPECT_EQ(delai(saisie), 45);
    EXPECT_EQ(saisie.texte("condition_reglement_code"), "NET45");
    for (const Row& piece : {entete(devis), facture, saisie})
        EXPECT_EQ(piece.texte("tiers_adresse") + " | " + piece.texte("tiers_nif"), "BP 12, Oyem | 7412K");
    // The section title and the article line. The delivery note made from the same quote keeps the
    // article alone and has no payment mode.
    EXPECT_THAT(lignes(facture.texte("numero")), SizeIs(2));
    const std::string bon = transformer(db, devis, "BON_LIVRAISON_CLI");
    EXPECT_THAT(lignes(bon), ElementsAre("RIZ × 1"));
    EXPECT_EQ(entete(bon).texte("mode_paiement_code"), "AUCUN");
    // Hiding a type must act in both places: it leaves the targets offered, and a direct call to
    // transformer is refused too.
    db.update("types_documents", {{"est_visible", 0}}, "code = ?", {"BON_LIVRAISON_CLI"});
    EXPECT_THAT(cibles_offertes(db, "DEVIS_PROFORMA"), ElementsAre("FACTURE_VENTE"));
    EXPECT_THAT(refus([&] { transformer(db, devis, "BON_LIVRAISON_CLI"); }), HasSubstr("masqué"));
    verifier_la_base();
}

TEST_P(VieDesDocuments, supprimer_une_facture_payee_rend_les_marchandises_et_l_argent) {
    article("RIZ", 1000, 10);
    const std::string vide = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}});
    // The line is removed directly in the table to get a piece without lines, which validation
    // must refuse.
    db.delete_from("lignes_documents", "document_numero = ?", {vide});
    EXPECT_EQ(refus([&] { valider(db, vide); }), "SAISIE 400 : La pièce n'a aucune ligne.");

    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 2}}}, true);
    const std::string reglement =
        reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                                   {.tiers_code = "BINTA", .montant = 2000, .mode_code = "ESP", .facture_numero = facture});
    role("VENDEUR", {{"entetes_documents", {"CREATE", "LIST"}}});
    connecter("moussa", {"VENDEUR"});
    EXPECT_THAT(refus([&] { supprimer(db, facture); }), StartsWith("DROIT_REFUSE 403"));
    // Who may create goes on with what he created, its head included.
    const std::string a_lui = enregistrer("DEVIS_PROFORMA", {{{"designation", "Conseil"}}});
    // The role has CREATE and LIST but no right to update, so changing this head rests on moussa
    // having created the piece.
    ecriture_documents::modifier_entete(db, entete(a_lui).entier("id"), {{"objet", "Suite"}});
    EXPECT_EQ(entete(a_lui).texte("objet"), "Suite");

    connecter("koffi", {"ADMIN"});
    supprimer(db, vide);
    // Cancelling refuses a piece that is partly paid, but deleting accepts it and detaches the
    // payment. The 2000 must survive the invoice, fully available again and waiting for another
    // use.
    supprimer(db, facture);
    EXPECT_EQ(stock("RIZ"), 10);
    const Row paiement = db.table("reglements").where("numero", "=", reglement).first().value();
    EXPECT_EQ(paiement.reel("montant_disponible"), 2000);
    EXPECT_EQ(paiement.texte("statut"), "EN_ATTENTE");
    verifier_la_base();
}
