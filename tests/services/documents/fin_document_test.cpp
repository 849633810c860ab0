// When documents become final, and what they and their party owe: one answer, whoever asks.

#include "services/documents/fin_document.h"
#include "base/dates.h"
#include "base/nombres.h"
#include "modules/dettes.h"
#include "modules/reste_a_payer.h"
#include "services/documents/documents_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/filtres_documents.h"
#include "services/documents/pieces_de_test.h"
#include "services/documents/pieces_liees.h"
#include "services/parametres/reglages_service.h"
#include "services/reglements/reglements_service.h"
#include "services/tiers/envoi_service.h"

#include <random>

using namespace reglements_service;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Tests work on stored rows: a helper saves a document or a payment, and etat then reads back the
// status and the remaining amount that were written. Nearly every document belongs to the client
// BINTA, so binta() gives the party whose debt is compared with them.
class FinDocument : public PiecesDeTest {
protected:
    // Amounts start without decimals. A test that needs cents sets nb_decimales_montant to 2
    // itself.
    FinDocument() { creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}}); }

    /// A saved invoice of Binta that comes to this, taxes included.
    std::string facture(double ttc, const char* type = "FACTURE_VENTE") {
        // Stored line taxes go and the default sale tax is unset, so the unit price before taxes
        // is also the total of the document. Without this, 1000 would come to more than 1000.
        db.execute("DELETE FROM taxes_lignes_documents");
        option("taxe_defaut_vente", nullptr);
        return enregistrer(type, {{{"designation", "Divers"}, {"prix_unitaire_ht", ttc}}});
    }
    /// A credit note or a return of so much, which names its invoice.
    std::string avoir(const std::string& facture, double ttc, const char* type = "AVOIR_FINANCIER") {
        // The copy takes the full amount of the invoice until the update below cuts it down. A
        // second note on the same invoice would thus give back too much for a moment, which
        // RENDU_DE_TROP lets through.
        const std::string numero = documents_service::dupliquer(
            db, facture, type, {.statut = "SAISI", .accord = {.malgre = {RefusDocument::RENDU_DE_TROP}}});
        // Every line of the note gets the same amounts, which is right because facture() writes a
        // single line. With two lines the note would come to twice ttc.
        db.update("lignes_documents",
                  {{"prix_unitaire_ht", ttc},
                   {"prix_net_ht", ttc},
                   {"total_ligne_ht", ttc},
                   {"total_taxes_ligne", 0},
                   {"total_ligne_ttc", ttc}},
                  "document_numero = ?", {numero});
        // The update above goes straight to the lines, so the header still holds the totals of the
        // full copy. The header is read and recomputed in one block, which also settles what the
        // invoice has left.
        db.bloc([&] { ecriture_documents::recalculer_totaux(db, entete(numero)); });
        return numero;
    }
    // Returns the number of the payment, which tests use to cancel it or to read its row.
    std::string payer(const std::string& facture, double montant) {
        return regler(db, ENCAISSEMENT,
                      {.tiers_code = "BINTA", .montant = montant, .mode_code = "CHQ", .facture_numero = facture});
    }
    /// "STATUT remaining".
    std::string etat(const std::string& numero) {
        // Both values in one string let a test state a whole outcome at once, such as "PARTIEL
        // 500".
        const Row e = entete(numero);
        return e.texte("statut") + " " + nombre_en_texte(e.reel("montant_restant"));
    }
    std::int64_t binta() { return db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'").entier(); }
};
SUR_CHAQUE_MOTEUR(FinDocument);

}  // namespace

TEST_P(FinDocument, un_avoir_baisse_d_abord_ce_que_doit_sa_facture) {
    const std::string f = facture(1000);
    documents_service::valider(db, f);
    // Each note is spent on its invoice: 1000 - 300 - 200 leaves 500, and nothing stays on the
    // notes.
    const std::string a = avoir(f, 300), b = avoir(f, 200);
    EXPECT_EQ(etat(f), "PARTIEL 500");
    EXPECT_EQ(etat(a) + ", " + etat(b), "SAISI 0, SAISI 0");
    // A credit note lowers what remains, not what was invoiced.
    EXPECT_EQ(entete(f).reel("total_ttc"), 1000);

    const std::string paiement = payer(f, 500);
    EXPECT_EQ(etat(f), "REGLE 0");
    // The invoice has nothing left to lower after 300 + 200 of notes and 500 paid, so all 250 stay
    // on this note as money due to the client.
    const std::string c = avoir(f, 250);
    EXPECT_EQ(etat(c), "SAISI 250") << "the invoice is paid: it is to be given back";
    EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, binta()).montant, -250);
    // Without the payment the invoice is open for 500 again, and it takes the 250 that note c was
    // holding: 1000 - 300 - 200 - 250 = 250.
    annuler(db, paiement, "Sans provision");
    EXPECT_EQ(etat(f) + ", " + etat(c), "PARTIEL 250, SAISI 0");

    // An invoice cannot be cancelled while a credit note corrects it, and the message names the
    // first of them.
    EXPECT_THAT(refus([&] { documents_service::annuler(db, f, "Erreur"); }), HasSubstr("est corrigée par " + a));
    documents_service::annuler(db, a, "Erreur");
    // Deleting a note frees its amount as cancelling does: 300 and 200 come back, and only the 250
    // of c still counts.
    documents_service::supprimer(db, b);
    EXPECT_EQ(etat(f), "PARTIEL 750");
    documents_service::annuler(db, c, "Erreur");
    // With no note and no payment left, the invoice goes back to VALIDE rather than staying
    // PARTIEL.
    EXPECT_EQ(etat(f), "VALIDE 1000");
}

TEST_P(FinDocument, un_avoir_valide_sans_avoir_compte_avant_baisse_sa_facture) {
    const std::string f = facture(1000);
    payer(f, 400);
    // As "Créer un avoir" and then "Valider" do.
    const std::string a = documents_service::dupliquer(db, f, "AVOIR_FINANCIER");
    EXPECT_EQ(etat(f) + ", " + etat(a), "PARTIEL 600, BROUILLON 400");
    // Validation makes the note count: 600 closes the invoice, and the other 400 match what the
    // client had paid.
    documents_service::valider(db, a);
    EXPECT_EQ(etat(f) + ", " + etat(a), "REGLE 0, PARTIEL 400") << "what was paid, and no more, is to be given back";
}

TEST_P(FinDocument, une_base_plus_ancienne_est_rattrapee) {
    // Four situations: an invoice with its note, that note, a note that names no invoice, and an
    // amount with cents in a currency that shows none.
    const std::string f = facture(1000), a = avoir(f, 300), seul = facture(400, "AVOIR_FINANCIER"), poussiere = facture(952.26);
    documents_service::valider(db, poussiere);
    // Puts back amounts in which notes lower nothing: f is at 1000 and its note at 300. The next
    // update leaves 0.26 open on an invoice of which 952 was paid.
    db.execute("UPDATE entetes_documents SET montant_restant = total_ttc");
    db.execute("UPDATE entetes_documents SET montant_regle = 952, montant_restant = 0.26, statut = 'PARTIEL' WHERE numero = ?",
               {poussiere});
    // One pass must bring every row in line: 1000 - 300 = 700 for f, 0 for its note, 400 kept by
    // the note without an invoice, and 0.26 dropped because no coin can pay it.
    fin_document::rattraper(db);
    EXPECT_EQ(etat(f) + ", " + etat(a) + ", " + etat(seul) + ", " + etat(poussiere), "SAISI 700, SAISI 0, SAISI 400, REGLE 0");
}

TEST_P(FinDocument, la_plus_petite_piece_solde_ce_qu_elle_ne_peut_payer) {
    // Paid amounts are compared with the total as displayed. At 0 decimals 952.26 is settled by
    // 952 and 136 609.78 by 136 610, and the 0.22 too much is not left available on the payment.
    // At 2 decimals the same 0.26 stays due.
    const struct {
        int decimales;
        double total, paye;
        const char *facture, *paiement;
    } cas[] = {
        {0, 952.26, 952, "REGLE 0", "AFFECTE 0"},    {0, 136'609.78, 136'610, "REGLE 0", "AFFECTE 0"},
        {0, 952.26, 951, "PARTIEL 1", "AFFECTE 0"},  {2, 952.26, 952, "PARTIEL 0.26", "AFFECTE 0"},
        {2, 952.26, 952.26, "REGLE 0", "AFFECTE 0"},
    };
    for (const auto& c : cas) {
        db.update("parametres_societe", {{"nb_decimales_montant", c.decimales}}, "id > 0", {});
        const std::string f = facture(c.total);
        // The row is read after the payment was allocated, so montant_disponible is what no
        // invoice took.
        const Row reglement = db.table("reglements").where("numero", "=", payer(f, c.paye)).first().value();
        EXPECT_EQ(etat(f), c.facture) << c.total << " " << c.paye;
        EXPECT_EQ(reglement.texte("statut") + " " + reglement.texte("montant_disponible"), c.paiement)
            << c.total << " " << c.paye;
        // An invoice that is still open goes away, so that the next case starts without it.
        if (entete(f).reel("montant_restant") > 0) documents_service::supprimer(db, f);
    }
}

TEST_P(FinDocument, ce_qui_se_paie_en_deux_fois_revient_au_total_affiche) {
    db.update("parametres_societe", {{"nb_decimales_montant", 0}}, "id > 0", {});
    // 1032.5 lies on the half and goes to the even side, 1032. The total is rounded before the
    // payment is taken off: 1032 - 501 = 531, whereas rounding the difference, 531.5, would give
    // 532 and ask for one franc too many.
    const std::string f = facture(1032.5);  // shown as 1 032
    payer(f, 501);
    EXPECT_EQ(etat(f), "PARTIEL 531");
    payer(f, 531);
    EXPECT_EQ(etat(f), "REGLE 0");

    const std::string rendue = facture(1000), reduite = facture(1033);
    // Three notes of 333.33 come to 999.99, which counts as 1000. Rounding each one to 333 first
    // would leave 1 franc on the invoice.
    for (int n = 0; n < 3; ++n) avoir(rendue, 333.33);
    EXPECT_EQ(etat(rendue), "SAISI 0");
    avoir(reduite, 500.5);  // shown as 500
    // The note counts for 500, as shown: 1033 - 500 = 533. Rounding 532.5 afterwards would give
    // 532.
    EXPECT_EQ(etat(reduite), "SAISI 533");

    const std::string ancienne = facture(1032.5);
    payer(ancienne, 501);
    // Sets the unrounded remainder, 1032.5 - 501, which the catch-up must replace by 531.
    db.update("entetes_documents", {{"montant_restant", 531.5}}, "numero = ?", {ancienne});
    fin_document::rattraper(db);
    EXPECT_EQ(etat(ancienne), "PARTIEL 531");
}

TEST_P(FinDocument, un_franc_sans_centimes_oublie_ceux_qui_restaient) {
    db.update("parametres_societe", {{"nb_decimales_montant", 2}}, "id > 0", {});
    const std::string f = facture(952.26);
    payer(f, 952);
    // With two decimals 26 cents can still be paid, so they remain due.
    EXPECT_EQ(etat(f), "PARTIEL 0.26");
    auto societe = societe_model::parametres(db);
    // The entry holds the address of societe, which must therefore outlive the call to ecrire.
    std::vector<reglages_service::Ecriture> ecritures = {{&societe, {{"nb_decimales_montant", 0}}}};
    const ActeLibre acte;
    // The setting goes through the service here, not through a plain update as in the other tests:
    // saving it is what settles invoices whose remainder has become too small to pay.
    ASSERT_TRUE(reglages_service::ecrire(db, ecritures));
    EXPECT_EQ(etat(f), "REGLE 0");
}

TEST_P(FinDocument, un_paiement_finit_un_brouillon_sauf_a_credit_interdit) {
    const std::string f = facture(1000), comptant = facture(1000);
    // Turns both invoices back into drafts directly in the table, so that the payment alone can
    // move them on.
    db.execute("UPDATE entetes_documents SET statut = 'BROUILLON'");
    // Records a payment with an explicit list of what it pays: one invoice, for the full amount.
    // This goes to the service without passing through regler.
    const auto solder = [&](const std::string& numero, double montant) {
        reglements_service::enregistrer(db,
                                        {{"type_reglement", "ENCAISSEMENT_CLIENT"},
                                         {"tiers_type", "CLIENT"},
                                         {"tiers_id", binta()},
                                         {"mode_paiement_code", "CHQ"},
                                         {"montant", montant}},
                                        {{{.numero = numero}, montant}});
    };
    solder(f, 400);
    EXPECT_EQ(etat(f), "PARTIEL 600");
    // A draft that is partly paid counts as validated, so it must also carry its validation date.
    EXPECT_FALSE(entete(f).est_vide("date_validation"));

    option("vente_credit_interdite", 1);
    // Partial payment would mean credit, so the invoice stops at SAISI, with its 400 deducted all
    // the same.
    solder(comptant, 400);
    EXPECT_EQ(etat(comptant), "SAISI 600") << "it counts, and waits for the rest";
    // The last 600 leave no credit to forbid, and the invoice goes straight to REGLE.
    solder(comptant, 600);
    EXPECT_EQ(etat(comptant), "REGLE 0");
}

TEST_P(FinDocument, a_credit_interdit_une_facture_reste_un_brouillon_tant_que_rien_n_est_paye) {
    option("vente_credit_interdite", 1);
    const std::string f = facture(1000);
    // Saving the invoice leaves it a draft under this option, where it would otherwise be SAISI.
    EXPECT_EQ(etat(f), "BROUILLON 1000");
    const Value id = entete(f)["id"];
    // Changing the status by hand must not get round the rule: the header is refused while nothing
    // is paid.
    EXPECT_THAT(refus([&] { ecriture_documents::modifier_entete(db, id.entier(), {{"statut", "SAISI"}}); }),
                testing::HasSubstr("crédit est interdite"));
    // The draft shows 1000 remaining, but a draft is not a debt.
    EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, binta()).montant, 0);
    payer(f, 1000);
    EXPECT_EQ(etat(f), "REGLE 0");
}

TEST_P(FinDocument, un_meme_arrivage_ne_rentre_pas_deux_fois_sans_le_dire) {
    article("WAX", 2500);
    const auto achat = [&](const char* type, double quantite) {
        return enregistrer(type, {{{"article_code", "WAX"}, {"quantite", quantite}, {"prix_unitaire_ht", 1500}}});
    };
    // Gives the text of the refusal, or an empty string when the document was validated, so one
    // comparison covers both outcomes.
    const auto valider = [&](const std::string& numero, const Accord& accord = {}) {
        return refus([&] { documents_service::valider(db, numero, {}, accord); });
    };
    const std::string bon = achat("BON_RECEPTION", 10);
    EXPECT_EQ(valider(bon), "");
    // The article is the same, but 9 is not 10: goods are recognised by article and quantity
    // together.
    EXPECT_EQ(valider(achat("FACTURE_ACHAT", 9)), "");  // other goods
    article("TRANSPORT", 500, 0, {{"type_article", "SERVICE"}});
    // A service brings no goods into stock, so the same one may stand on a receipt and on an
    // invoice.
    for (const char* type : {"BON_RECEPTION", "FACTURE_ACHAT"})
        EXPECT_EQ(valider(enregistrer(type, {{{"article_code", "TRANSPORT"}, {"prix_unitaire_ht", 500}}})), "") << "none at all";
    const std::string facture = achat("FACTURE_ACHAT", 10);
    EXPECT_THAT(valider(facture), testing::AllOf(HasSubstr("DEJA_PASSE 422 : « WAX » × 10"), HasSubstr(bon)));
    // The caller may confirm that these are other goods: DEJA_PASSE in the accord lets an
    // identical invoice through.
    EXPECT_EQ(valider(achat("FACTURE_ACHAT", 10), {.malgre = {RefusDocument::DEJA_PASSE}}), "");
    // Once the receipt is cancelled the refused invoice passes, although another invoice of 10 was
    // validated in between. The clash is between a receipt and an invoice, not between two
    // invoices.
    documents_service::annuler(db, bon, "Sa facture est venue");
    EXPECT_EQ(valider(facture), "");

    // An invoice that was made of an order has brought its goods: the note that comes after it names no order any more.
    EXPECT_EQ(valider(documents_service::transformer(db, achat("BON_COMMANDE_FOU", 7), "FACTURE_ACHAT")), "");
    EXPECT_THAT(valider(achat("BON_RECEPTION", 7)), HasSubstr("DEJA_PASSE 422 : « WAX » × 7"));
}

TEST_P(FinDocument, une_meme_livraison_ne_sort_pas_deux_fois_sans_le_dire) {
    for (const char* code : {"WAX", "SEL", "RIZ"}) article(code, 2500, 1000);
    article("TRANSPORT", 500, 0, {{"type_article", "SERVICE"}});
    const Row wax = {{"article_code", "WAX"}, {"quantite", 10}}, sel = {{"article_code", "SEL"}, {"quantite", 5}},
              riz = {{"article_code", "RIZ"}}, transport = {{"article_code", "TRANSPORT"}};
    const char *bon = "BON_LIVRAISON_CLI", *facture = "FACTURE_VENTE";
    // Saves a document for a chosen client, dated some days back. Validation is left to the loop,
    // so that its refusal can be read.
    const auto vendre = [&](const char* type, const std::vector<Row>& lignes, int il_y_a = 0, const char* client = "BINTA") {
        auto piece = recu(type, lignes);
        piece.entete = {{"tiers_code", client}, {"date_document", Date::aujourdhui().plus_jours(-il_y_a).texte()}};
        return documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    };
    // Each case saves premiere, runs entre on it if given, then validates seconde. An empty
    // attendu means that seconde must pass. Line order and added services make no difference,
    // quantities of one article are summed (4 + 6 = 10), and a document 30 days old still counts
    // while one of 40 days does not. One shared RIZ without a stated quantity is not enough for a
    // clash.
    const struct {
        const char *cas, *premiere;
        std::vector<Row> sorties;
        const char* seconde;
        std::vector<Row> ressorties;
        const char* attendu = "";  // what is said to have left already
        int jours = 0;
        const char* client = "BINTA";
        std::function<void(const std::string&)> entre = {};
    } cas[] = {
        {"the note, then its invoice", bon, {wax, sel}, facture, {sel, wax, transport}, "« SEL » × 5, « WAX » × 10", 30},
        {"the invoice, then its note", facture, {wax, sel, riz}, bon, {wax}, "« WAX » × 10"},
        {"one of both was corrected", bon, {wax, sel}, facture, {wax}, "« WAX » × 10"},
        {"in two lines",
         bon,
         {wax},
         facture,
         {{{"article_code", "WAX"}, {"quantite", 4}}, {{"article_code", "WAX"}, {"quantite", 6}}},
         "« WAX » × 10"},
        {"another quantity", bon, {wax}, facture, {sel, riz}},
        {"one article like any other", bon, {wax, sel, riz}, facture, {riz}},
        {"longer ago", bon, {wax}, facture, {wax}, "", 40},
        {"no goods", bon, {transport}, facture, {transport}},
        {"who passes by", bon, {wax}, facture, {wax}, "", 0, "CLI-CASH"},
        {"cancelled",
         bon,
         {wax},
         facture,
         {wax},
         "",
         0,
         "BINTA",
         [&](const std::string& numero) { documents_service::annuler(db, numero, "Erreur"); }},
        {"given back",
         facture,
         {wax},
         bon,
         {wax},
         "",
         0,
         "BINTA",
         [&](const std::string& numero) { documents_service::dupliquer(db, numero, "RETOUR_VENTE", {.statut = "SAISI"}); }},
    };
    for (const auto& c : cas) {
        const std::string premiere = vendre(c.premiere, c.sorties, c.jours, c.client);
        // Most cases have nothing to do in between, and calling an empty std::function would
        // throw.
        if (c.entre) c.entre(premiere);
        const std::string seconde = vendre(c.seconde, c.ressorties, 0, c.client),
                          dit = refus([&] { documents_service::valider(db, seconde); });
        // The refusal must list exactly the goods that left already, in the order given, and name
        // the document that took them out.
        if (*c.attendu)
            EXPECT_THAT(dit, testing::AllOf(testing::StartsWith(std::string("DEJA_PASSE 422 : ") + c.attendu + " :"),
                                            HasSubstr(premiere)))
                << c.cas;
        else
            EXPECT_EQ(dit, "") << c.cas;
        // Hides the documents of this case. Otherwise the same articles and quantities would clash
        // in the next one.
        db.execute("UPDATE entetes_documents SET deleted = 1");
    }
}

TEST_P(FinDocument, une_dette_est_la_meme_partout) {
    // tard stays unvalidated, and is owed all the same.
    const std::string f = facture(10'000), tard = facture(3'000);
    documents_service::valider(db, f);
    payer(f, 4'000);
    avoir(f, 1'000, "RETOUR_VENTE");
    const std::string geste = facture(500, "AVOIR_FINANCIER");  // names no invoice
    regler(db, REMBOURSEMENT, {.tiers_code = "BINTA", .montant = 200, .mode_code = "CHQ"});
    regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 700, .mode_code = "CHQ"});
    // Puts every due date in the past, so that both invoices are overdue when reminders are asked
    // for.
    db.execute("UPDATE entetes_documents SET date_document = '2026-03-01', date_echeance = '2026-03-31'");

    // 10 000 + 3 000 - 4 000 - 1 000 - 500 + 200 - 700
    const double du = 7'000;
    const auto de = dettes::de(db, tiers_model::CLIENT, binta());
    EXPECT_EQ(de.montant, du);
    EXPECT_EQ(de.factures, 2);
    EXPECT_EQ(dettes::de_tous(db, tiers_model::CLIENT), (std::map<std::int64_t, double>{{binta(), du}}));
    // Asking for another client's id must leave Binta out rather than return her with zero.
    EXPECT_EQ(dettes::de_tous(db, tiers_model::CLIENT, {binta() + 1}), (std::map<std::int64_t, double>()));
    const auto compte = tiers_model::compte(db, tiers_model::CLIENT, binta());
    EXPECT_EQ(compte.solde().total, du);
    EXPECT_EQ(compte.pieces.total - compte.reglements.total, du);

    // Reminders, payments and lists begin with the invoices.
    const auto somme = [](const std::vector<Row>& factures) {
        double total = 0;
        for (const Row& f : factures) total += f.reel("montant_restant");
        return total;
    };
    // Open invoices alone: 10 000 - 4 000 - 1 000 = 5 000 on the first and 3 000 on the second.
    // The credit that names no invoice is not taken off here.
    EXPECT_EQ(somme(envoi_service::factures_echues(db, binta())), 8'000);
    EXPECT_EQ(envoi_service::clients_a_relancer(db).front().reel("du"), du) << "less his credit";
    // The letter explains the gap between 8 000 and 7 000: 500 of credit note and 700 of advance,
    // less the 200 already refunded.
    EXPECT_THAT(envoi_service::message_relance(db, binta()).corps,
                HasSubstr("Avances et avoirs à déduire : 1\u202F000\u00A0FCFA\nTotal dû : 7\u202F000\u00A0FCFA"));
    EXPECT_EQ(factures_dues(db, ENCAISSEMENT, binta()).size(), 2u);
    // The condition of the second tab is plain SQL. Summing over it shows that the list holds the
    // same 8 000 as the reminders.
    const auto non_reglees = filtres_documents::onglets(db, "FACTURE_VENTE").at(1).condition;
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(montant_restant) FROM entetes_documents WHERE type_document = 'FACTURE_VENTE' AND " +
                              non_reglees),
              Value(8'000));
}

/// Whatever is done, in any order: a party owes what it was invoiced less what it paid, and statuses say so.
TEST_P(FinDocument, quoi_qu_il_arrive_la_dette_est_ce_qui_fut_facture_moins_ce_qui_fut_paye) {
    db.update("parametres_societe", {{"nb_decimales_montant", 2}}, "id > 0", {});
    // A fixed seed repeats the same draws, so a failure at step i can be played again.
    std::mt19937 hasard(4);
    // Gives an amount with cents from 1.00 to maximum + 0.99: for 900, the draw runs from 0 to 89
    // 999, hence 1.00 to 900.99. It is never zero.
    const auto tirer = [&](int maximum) {
        return 1 + static_cast<double>(hasard() % (100u * static_cast<unsigned>(maximum))) / 100;
    };
    // Picks a row by chance. ORDER BY makes one draw mean the same row on every engine. With no
    // row it throws ErreurMetier, which the loop takes as a refused act.
    const auto un = [&](const char* table, const std::string& condition) {
        const auto rows = db.fetch_all(std::string("SELECT numero FROM ") + table + " WHERE " + condition + " ORDER BY numero");
        return rows.empty() ? throw ErreurMetier("rien") : rows[hasard() % rows.size()].texte("numero");
    };
    // Names no invoice, so where the money goes is left to the service.
    const auto verser = [&](const Flux& flux) {
        regler(db, flux, {.tiers_code = "BINTA", .montant = tirer(1000), .mode_code = "CHQ"});
    };
    // Every act draws its own amounts and targets when it runs, not when the table is built.
    // Several are bound to be refused at times, such as cancelling an invoice that has a credit
    // note.
    const std::function<void()> actes[] = {
        [&] { facture(tirer(900)); },
        [&] { documents_service::valider(db, facture(tirer(900))); },
        [&] { facture(tirer(300), "AVOIR_FINANCIER"); },
        [&] { avoir(un("entetes_documents", "type_document = 'FACTURE_VENTE' AND statut <> 'ANNULE'"), tirer(500)); },
        [&] { verser(ENCAISSEMENT); },
        [&] { verser(AVANCE); },
        [&] { verser(REMBOURSEMENT); },
        [&] { annuler(db, un("reglements", "statut <> 'ANNULE'"), "Erreur"); },
        [&] { documents_service::annuler(db, un("entetes_documents", "statut <> 'ANNULE'"), "Erreur"); },
        [&] { documents_service::supprimer(db, un("entetes_documents", "1 = 1")); },
    };
    for (int i = 0; i < 120; ++i) {
        const std::size_t acte = hasard() % std::size(actes);
        try {
            actes[acte]();
        } catch (const ErreurMetier&) {  // refused: nothing may have changed
        }
        // The expected debt is rebuilt from raw sums: documents that count, with their sign, less
        // payments that are not cancelled. It does not read montant_restant, so an error in the
        // allocation cannot hide on both sides.
        const double factures = db.fetch_scalar("SELECT SUM(" + reste_a_payer::signe() + ") FROM entetes_documents WHERE " +
                                                reste_a_payer::comptes())
                                    .reel(),
                     payes = db.fetch_scalar("SELECT SUM(montant * impact_tresorerie) FROM reglements WHERE statut <> 'ANNULE'")
                                 .reel();
        ASSERT_NEAR(dettes::de(db, tiers_model::CLIENT, binta()).montant, factures - payes, 0.01) << i << ", acte " << acte;
        // Looks for contradictions: settled with something left, open with nothing left, or past
        // validation without its date. It runs after refused acts too, so a half-done change would
        // show.
        const auto faux = db.fetch_all(
            "SELECT numero FROM entetes_documents WHERE (statut = 'REGLE' AND montant_restant > 0)"
            " OR (statut IN ('VALIDE', 'PARTIEL') AND montant_restant = 0)"
            " OR (statut IN ('VALIDE', 'PARTIEL', 'REGLE') AND date_validation IS NULL)");
        ASSERT_THAT(faux, IsEmpty()) << i << ", acte " << acte;
    }
}
