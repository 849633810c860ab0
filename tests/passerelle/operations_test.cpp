/*
 * Plays a phone that calls the gateway's operations, and checks both the answer and what it leaves
 * in the base. A test connects a user with just the rights it needs, calls faire for what must
 * succeed and refuser for what must not, and then reads debts, stock or cash from the base. The
 * cases build on each other inside a test, since stock, drawer and tokens carry over from one call
 * to the next. Documents that the desk would have written are made through the services, so that
 * phone and desk meet on the same piece.
 */
#include "base/dates.h"
#include "base/fichiers.h"
#include "modules/dettes.h"
#include "passerelle/telephone_de_test.h"
#include "services/caisse/tickets_attente.h"
#include "services/documents/commandes_livrees.h"
#include "services/postes/verrous.h"
#include "services/reglements/reglements_service.h"
#include "utils/crypto.h"

#include <barrier>
#include <future>

using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Each test starts with ten RIZ and ten SEL at 1000 without tax, so that an amount is the quantity
// times 1000, and with a paired phone on which nobody is connected yet.
class Operations : public TelephoneDeTest {
protected:
    Operations() {
        for (const char* code : {"RIZ", "SEL"}) article(code, 1000, 10, {{"non_soumis_taxes", 1}});
        appairer();
    }

    // Calls an operation that must succeed and returns its result, or a null Json if the answer
    // has none. A failure is noted with the body of the answer, and the test goes on.
    Json faire(const std::string& nom, const Json& args = Json::object()) {
        const Reponse r = operer(nom, args);
        EXPECT_THAT(r.statut, testing::AnyOf(200, 201)) << nom << " " << args << " " << r.corps;
        return r.corps.value("resultat", Json());
    }
    // One call that must fail. attendu is the status followed by the error code, as refus writes
    // it: "400 SAISIE".
    struct Refus {
        const char* operation;
        Json args;
        const char* attendu;
    };
    /// Each is refused so, and writes nothing.
    void refuser(const std::vector<Refus>& cas) {
        // Counts the rows of five tables, to be compared before and after each refusal. It sees
        // rows that are added, not a row that is changed, which is why tests also look at the
        // stock or a total afterwards.
        const auto tout = [&] {
            std::vector<std::int64_t> n;
            for (const char* table : {"entetes_documents", "reglements", "mouvements_stock", "depenses", "types_taxes"})
                n.push_back(db.table(table).count());
            return n;
        };
        const auto avant = tout();
        for (const auto& [operation, args, attendu] : cas) {
            const Reponse r = operer(operation, args);
            EXPECT_EQ(refus(r), attendu) << operation << " " << args << " " << r.corps;
            EXPECT_EQ(tout(), avant) << operation << " " << args;
        }
    }
    double du(const std::string& numero) { return entete(numero).reel("montant_restant"); }
    // Asks the gateway rather than the base, and gives -1 when no cash wallet is listed, which no
    // expected balance equals.
    double solde() {
        const Json soldes = faire("tresorerie.soldes");
        for (const Json& p : soldes["portefeuilles"])
            if (p["code"] == "ESP") return p["solde"];
        return -1;
    }
};
SUR_CHAQUE_MOTEUR(Operations);

// A list of one line with its price. The name of the price field is passed in because purchases
// and stock entries read prix_achat_ht, and documents read prix_unitaire_ht.
Json a_ce_prix(const char* champ_prix, double prix, double quantite = 1, const char* article = "RIZ") {
    return {{{"article_code", article}, {"quantite", quantite}, {champ_prix, prix}}};
}

}  // namespace

TEST_P(Operations, l_argent_va_ou_le_telephone_dit) {
    connecter_mobile("ines",
                     {{"reglements", {"LIST", "CREATE", "UPDATE"}}, {"depenses", {"CREATE", "UPDATE"}}, {"clients", {"LIST"}}});
    const Json apport = {{"args", {{"mode_code", "ESP"}, {"montant", 50000}}}};
    // The same request is sent twice under one id. The second gets the first answer again and the
    // balance is 50,000, not 100,000.
    const Reponse premier = poster("op/tresorerie.apport", apport, "apport-0001");
    EXPECT_EQ(poster("op/tresorerie.apport", apport, "apport-0001").corps, premier.corps);
    EXPECT_EQ(solde(), 50000);

    const Json loyer = faire("depenses.creer_categorie", {{"libelle", "Loyer du dépôt"}});
    const Json depense =
        faire("depenses.enregistrer", {{"categorie_code", loyer["code"]}, {"montant", 2000}, {"mode_code", "ESP"}});
    // 50,000 less the expense of 2000. Cancelling it brings the 2000 back.
    EXPECT_EQ(solde(), 48000);
    EXPECT_THAT(faire("depenses.lire")["tables"]["depenses"], SizeIs(1));
    faire("depenses.annuler", {{"numero", depense["numero"]}, {"motif", "Erreur"}});
    EXPECT_EQ(solde(), 50000);

    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 3}}}, true);
    const std::string d_un_autre = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 1}}}, true);
    // The second invoice goes to another client, so that two people owe money and a payment by one
    // can be seen to leave the other out of the answer.
    db.update("entetes_documents", {{"tiers_id", db.insert("clients", {{"code", "MOUSSA"}, {"raison_sociale", "Moussa"}})}},
              "numero = ?", {d_un_autre});
    EXPECT_THAT(faire("credit.lire")["tables"]["entetes_documents"], SizeIs(2));
    const Json paye = faire("credit.payer_vente", {{"numero", facture}, {"montant", 1000}, {"mode_code", "ESP"}});
    EXPECT_EQ(du(facture), 2000);
    EXPECT_THAT(paye["tables"]["entetes_documents"], SizeIs(1)) << "what others owe has not changed";
    EXPECT_EQ(paye["tables"]["entetes_documents"][0]["montant_restant"], 2000);
    faire("credit.annuler_paiement", {{"numero", paye["numero"]}, {"motif", "Faux billet"}});
    EXPECT_EQ(du(facture), 3000);
    // More than the 3000 owed is accepted, and the invoice stops at 0 instead of going below.
    faire("credit.encaisser", {{"client_code", "BINTA"}, {"montant", 5000}, {"mode_code", "ESP"}});
    EXPECT_EQ(du(facture), 0);
    EXPECT_THAT(faire("tresorerie.mouvements", {{"mode_code", "ESP"}, {"limite", 2}})["tables"]["reglements"], SizeIs(2));

    // In order: no amount, more than the wallet holds, a right that ines lacks, an invoice that is
    // already paid, a client that doesn't exist, and suppliers' debts, which she may not see.
    refuser({{"tresorerie.apport", {{"mode_code", "ESP"}}, "400 SAISIE"},
             {"tresorerie.retrait", {{"mode_code", "ESP"}, {"montant", 1e9}}, "422 REFUS_METIER"},
             {"tresorerie.portefeuille", {{"action", "vider"}}, "403 DROIT_REFUSE"},
             {"credit.payer_vente", {{"numero", facture}, {"montant", 1}, {"mode_code", "ESP"}}, "422 REFUS_METIER"},
             {"credit.lire", {{"client_code", "PERSONNE"}}, "404 INTROUVABLE"},
             {"dettes.lire", Json::object(), "403 DROIT_REFUSE"}});
}

TEST_P(Operations, une_longue_histoire_vient_en_partie_et_en_sommes) {
    connecter_mobile("ines", {{"reglements", {"LIST", "CREATE", "UPDATE"}},
                              {"clients", {"LIST"}},
                              {"tickets_pos", {"CREATE"}},
                              {"sessions_caisse", {"LIST"}}});
    std::vector<std::string> factures;
    // Four invoices of 1000, 2000, 3000 and 4000, together 10,000.
    for (int i = 1; i <= 4; ++i)
        factures.push_back(enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", i}}}, true));
    // Pays the fourth, the first and the second in full, which is 7000. The third stays, with 3000
    // owed.
    for (const int i : {3, 0, 1}) {
        const Json paye =
            faire("credit.payer_vente", {{"numero", factures[i]}, {"montant", 1000 * (i + 1)}, {"mode_code", "ESP"}});
        EXPECT_THAT(paye["tables"]["entetes_documents"], SizeIs(1)) << "what it changed, and nothing else";
        EXPECT_FALSE(paye["tables"].contains("lignes_documents"));
    }
    for (const double quantite : {1, 2})
        EXPECT_EQ(poster("ventes", {{"client_code", "BINTA"},
                                    {"lignes", {{{"article_code", "SEL"}, {"quantite", quantite}}}},
                                    {"paiements", {{{"mode", "ESP"}, {"montant", 1000 * quantite}}}}})
                      .statut,
                  201);
    const auto somme = [](const Json& lue, const char* table, const char* colonne) {
        double somme = 0;
        for (const Json& ligne : lue["tables"][table]) somme += ligne[colonne].get<double>();
        return somme;
    };
    // The limit cuts the list but not the sums. Even with a limit of 1 the rows must add up to
    // 10,000 billed, 3000 owed, 7000 paid and 3000 of tickets, so the rows left out have to come
    // back as totals.
    for (const int limite : {1, 2, 3, 100}) {
        const Json lue = faire("credit.lire", {{"client_code", "BINTA"}, {"limite", limite}});
        EXPECT_EQ(somme(lue, "entetes_documents", "total_ttc"), 10000) << limite;
        EXPECT_EQ(somme(lue, "entetes_documents", "montant_restant"), 3000) << limite;
        EXPECT_EQ(somme(lue, "reglements", "montant"), 7000) << limite;
        EXPECT_EQ(somme(lue, "tickets_pos", "total_ttc"), 3000) << limite;
    }

    // A drawer that stayed open for a month.
    const Row ticket = *db.fetch_one("SELECT * FROM tickets_pos"),
              paiement = *db.fetch_one("SELECT * FROM paiements_tickets_pos");
    const ActeLibre acte;
    db.execute("UPDATE sessions_caisse SET date_ouverture = ?", {Date::aujourdhui().plus_mois(-1).texte() + " 08:00:00"});
    for (int i = 0; i < 200; ++i) {
        // Copies a real ticket and its payment, less their ids, so that the base gives new ones.
        // The new ticket's id then ties the payment to it.
        Row autre = ticket, paye = paiement;
        autre.retirer("id");
        paye.retirer("id");
        const Value id = db.insert("tickets_pos", autre.mettre({{"numero", "T" + std::to_string(i)}, {"total_ttc", 1000}}));
        db.insert("paiements_tickets_pos", paye.mettre({{"ticket_id", id}, {"montant", 1000}}));
    }
    const Json caisse = faire("caisse.lire");
    // Of the 202 tickets in the open session fewer than 110 rows come back, yet the total must be
    // complete: 200 × 1000 + 3000.
    EXPECT_LT(caisse["tables"]["tickets_pos"].size(), 110u);
    EXPECT_EQ(somme(caisse, "tickets_pos", "total_ttc"), 203000);
    // The 203,000 of tickets and the 7000 that clients paid on their invoices.
    EXPECT_EQ(somme(caisse, "paiements_tickets_pos", "montant") + somme(caisse, "reglements", "montant"), 210000);
}

TEST_P(Operations, un_achat_paye_en_partie_est_une_dette) {
    db.update("articles", {{"coefficient_conversion", 24}}, "code = ?", {"RIZ"});  // the desk buys it by the carton
    const Permissions achats = {"LIST", "CREATE"};
    connecter_mobile("ines", {{"entetes_documents", achats}, {"mouvements_stock", achats}, {"fournisseurs", {"LIST"}}});
    const Json paye = {{"fournisseur_code", "GROS"},
                       {"lignes", a_ce_prix("prix_achat_ht", 500, 10)},
                       {"montant_paye", 2000},
                       {"mode_code", "ESP"}};
    // ines may buy but has no right on payments, and this purchase pays 2000 at once.
    refuser({{"achats.enregistrer", paye, "403 DROIT_REFUSE"}});

    connecter_mobile(
        "moussa",
        {{"entetes_documents", achats}, {"mouvements_stock", achats}, {"fournisseurs", {"LIST"}}, {"reglements", {"CREATE"}}});
    refuser({{"achats.enregistrer", paye, "422 REFUS_METIER"}});  // the drawer is empty
    // The same purchase passes once the drawer has 5000 in it.
    db.insert("sessions_caisse", {{"numero", "S1"},
                                  {"caisse_id", db.fetch_scalar("SELECT MIN(id) FROM caisses")},
                                  {"caissier_login", "admin"},
                                  {"solde_ouverture", 5000}});
    const Json achat = faire("achats.enregistrer", paye);
    // What is not paid on the spot is owed to the supplier.
    EXPECT_EQ(du(achat["numero"]), achat["total"].get<double>() - 2000);
    // 10 and 10 more. The quantity counts pieces, although the article has a conversion of 24: a
    // phone's quantity must not be multiplied by it.
    EXPECT_EQ(stock("RIZ"), 20);
    EXPECT_EQ(faire("dettes.lire")["tables"]["entetes_documents"][0]["numero"], achat["numero"]);

    // Three variants of the good purchase: paid above its total, partly paid without a supplier
    // who could be owed the rest, and with a line at price 0.
    Json trop = paye, anonyme = paye, gratuit = paye;
    trop["montant_paye"] = 1e6;
    anonyme.erase("fournisseur_code");
    gratuit["lignes"][0]["prix_achat_ht"] = 0;
    refuser({{"achats.enregistrer", trop, "422 REFUS_METIER"},
             {"achats.enregistrer", anonyme, "422 REFUS_METIER"},
             {"achats.enregistrer", gratuit, "422 REFUS_METIER"}});
    EXPECT_EQ(stock("RIZ"), 20);

    // With neither supplier nor payment the goods simply enter the stock. No document is made, so
    // the number is null, and the movement keeps the date that was given.
    const Json entree = faire("achats.enregistrer",
                              {{"depot_code", DEPOT}, {"date", "2026-05-03"}, {"lignes", a_ce_prix("prix_achat_ht", 600, 5)}});
    EXPECT_TRUE(entree["numero"].is_null());
    EXPECT_THAT(db.fetch_scalar("SELECT date_mouvement FROM mouvements_stock ORDER BY id DESC").texte(), HasSubstr("2026-05-03"));
    EXPECT_EQ(stock("RIZ"), 25);

    // Who validates on his phone what was typed at the desk can't be asked whether it is the same arrival.
    const Row recu = {{"article_code", "RIZ"}, {"quantite", 7}, {"prix_unitaire_ht", 500}};
    // The same seven pieces at the same price come once on a receipt and once on a purchase
    // invoice. Validating the invoice from the phone must still succeed.
    enregistrer("BON_RECEPTION", {recu}, true);
    connecter_mobile("koffi", {{"entetes_documents", {"LIST", "UPDATE"}}});
    faire("documents.valider", {{"numero", enregistrer("FACTURE_ACHAT", {recu})}});
}

TEST_P(Operations, le_stock_bouge_en_entier_ou_pas) {
    // A service has no stock, so a line that names it can't be moved.
    article("POSE", 1000, 0, {{"type_article", "SERVICE"}});
    connecter_mobile("ines", {{"mouvements_stock", {"LIST", "CREATE"}}});
    const auto demande = [](Json lignes) -> Json { return {{"depot_code", DEPOT}, {"motif", "Casse"}, {"lignes", lignes}}; };
    const Json riz = {{"article_code", "RIZ"}, {"quantite", 6}}, pose = {{"article_code", "POSE"}, {"quantite", 1}};
    // First a good line beside a bad one, which must not enter alone. Then two lines of 6, each
    // possible by itself but 12 together out of 10. Then a quantity in letters, an empty list, and
    // no reason given.
    refuser({{"stock.entrer", demande({riz, pose}), "422 REFUS_METIER"},
             {"stock.sortir", demande({riz, riz}), "422 REFUS_METIER"},
             {"stock.sortir", demande({{{"article_code", "RIZ"}, {"quantite", "deux"}}}), "422 REFUS_METIER"},
             {"stock.sortir", demande(Json::array()), "400 SAISIE"},
             {"stock.sortir", {{"depot_code", DEPOT}, {"lignes", {riz}}}, "400 SAISIE"}});
    // Lines are counted from 0, so the error is on the second one: the first had taken 6 of the
    // 10.
    EXPECT_TRUE(operer("stock.sortir", demande({riz, riz})).corps["champs"].contains("lignes.1.quantite"));

    // Each line makes its own movement, hence two numbers.
    EXPECT_THAT(faire("stock.sortir", demande({riz, {{"article_code", "SEL"}, {"quantite", 4}}}))["numeros"], SizeIs(2));
    EXPECT_EQ(stock("RIZ"), 4);
    faire("stock.entrer", demande(a_ce_prix("prix_achat_ht", 700)));
    EXPECT_EQ(stock("RIZ"), 5);
    // Entering goods at 700 also sets the purchase price of the article.
    EXPECT_EQ(db.fetch_scalar("SELECT prix_achat_ht FROM articles WHERE code = 'RIZ'").reel(), 700);
    // ines has rights on stock movements alone, and the price is left out of what she is sent.
    EXPECT_FALSE(faire("stock.mouvements", {{"limite", 1}})["tables"]["mouvements_stock"][0].contains("prix_unitaire_ht"));

    creer(DEPOTS, {{"code", "AILLEURS"}, {"libelle", "Ailleurs"}});
    // As long as no depot was assigned to her she saw the movements. Once she has a right on one
    // depot, those of the others are gone from her lists.
    db.insert("droits_depots_utilisateurs",
              {{"utilisateur_id", db.fetch_scalar("SELECT id FROM utilisateurs WHERE login = 'ines'")},
               {"depot_code", "AILLEURS"},
               {"droit", "CONSULTATION"}});
    EXPECT_THAT(faire("stock.mouvements")["tables"]["mouvements_stock"], IsEmpty()) << "of a depot that is not his";
    EXPECT_THAT(faire("stock.etat")["tables"]["stocks"], IsEmpty());
}

TEST_P(Operations, une_piece_ouverte_sur_le_telephone_est_tenue) {
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    const Json devis =
        faire("documents.enregistrer",
              {{"type_document", "DEVIS_PROFORMA"}, {"tiers_code", "BINTA"}, {"lignes", a_ce_prix("prix_unitaire_ht", 1000, 2)}});
    const std::string numero = devis["numero"];
    const Json ouvert = faire("documents.ouvrir", {{"numero", numero}});
    // Opening again on the same phone is not a conflict and gives the same version.
    EXPECT_EQ(faire("documents.ouvrir", {{"numero", numero}})["version"], ouvert["version"]);
    EXPECT_TRUE(verrous::detenteur(db, Piece::DOCUMENT, numero));

    // The version says which state of the piece was changed. The first save succeeds and moves the
    // version on, so sending the same change again comes too late, and so does a cancellation with
    // the old version.
    const Json change = {{"numero", numero}, {"version", ouvert["version"]}, {"objet", "Deux sacs"}};
    faire("documents.enregistrer", change);
    EXPECT_TRUE(verrous::detenteur(db, Piece::DOCUMENT, numero)) << "the phone still has it open";
    refuser({{"documents.enregistrer", change, "409 PIECE_CHANGEE"}, {"documents.annuler", change, "409 PIECE_CHANGEE"}});
    // The tokens of the first phone are put aside, as pairing and connecting replace them. From
    // here to where they are put back, the calls come from a second phone with another user.
    const std::string telephone = jeton_appareil, session = jeton_session;
    appairer();
    connecter_mobile("moussa", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    // The lock also stops the change into an invoice, not just the opening.
    refuser({{"documents.ouvrir", {{"numero", numero}}, "409 PIECE_VERROUILLEE"},
             {"pieces.transformer_en_facture", {{"numero", numero}}, "409 PIECE_VERROUILLEE"}});
    jeton_appareil = telephone, jeton_session = session;
    faire("documents.fermer", {{"numero", numero}});
    EXPECT_FALSE(verrous::detenteur(db, Piece::DOCUMENT, numero));

    // A target that is no type of document is refused as wrong input.
    refuser({{"documents.transformer", {{"numero", numero}, {"cible", "') OR 1 = 1 OR type_document IN ('"}}, "400 SAISIE"}});
    // Two at 1000: 2000 owed, and the stock goes from 10 to 8.
    const Json facture = faire("pieces.transformer_en_facture", {{"numero", numero}});
    EXPECT_EQ(du(facture["numero"]), 2000);
    EXPECT_EQ(stock("RIZ"), 8);
    // A quote gives one invoice. Either way of asking for a second is refused, though with
    // different codes.
    refuser({{"pieces.transformer_en_facture", {{"numero", numero}}, "409 PIECE_FIGEE"},
             {"documents.transformer", {{"numero", numero}, {"cible", "FACTURE_VENTE"}}, "409 DEJA_TRANSFORMEE"},
             {"documents.lire", {{"numero", "F-0"}}, "404 INTROUVABLE"}});
    // Both the quote and its invoice are for Binta, so a page of one has another after it.
    const Json page = faire("documents.lister", {{"limite", 1}, {"recherche", "binta"}});
    EXPECT_EQ(page["suivant"], true);
    faire("documents.annuler", {{"numero", facture["numero"]}, {"motif", "Erreur"}});
    EXPECT_EQ(stock("RIZ"), 10);
}

TEST_P(Operations, une_vente_a_credit_respecte_le_plafond) {
    db.update("clients", {{"plafond_credit", 5000}}, "code = ?", {"BINTA"});
    connecter_mobile("koffi", {{"tickets_pos", {"CREATE"}}, {"entetes_documents", {"CREATE"}}, {"reglements", {"CREATE"}}});
    const auto vente = [](double quantite, double verse, const char* client = "BINTA") -> Json {
        return {{"client_code", client},
                {"lignes", {{{"article_code", "RIZ"}, {"quantite", quantite}}}},
                {"paiements", {{{"mode", "ESP"}, {"montant", verse}}}}};
    };
    // The same sale with a reduction asked for in three ways: on the line, through the price, and
    // on the whole. None is allowed here.
    Json remise = vente(1, 0), prix = remise, pied = remise;
    remise["lignes"][0]["remise"] = 10;
    prix["lignes"][0]["prix_ttc"] = 900;
    pied["remise_globale_pct"] = 10;
    // The fourth case owes 7000 - 1000 = 6000, above the limit of 5000. The fifth pays its 2000 in
    // full, so there is nothing to put on credit.
    refuser({{"vente.vendre_credit", remise, "422 REFUS_METIER"},
             {"vente.vendre_credit", prix, "422 REFUS_METIER"},
             {"vente.vendre_credit", pied, "422 REFUS_METIER"},
             {"vente.vendre_credit", vente(7, 1000), "422 PLAFOND_DEPASSE"},
             {"vente.vendre_credit", vente(2, 2000), "400 SAISIE"},
             {"vente.vendre_credit", vente(2, 0, "PERSONNE"), "400 SAISIE"}});
    EXPECT_EQ(stock("RIZ"), 10);
    // 6000 less 1000 leaves exactly 5000: the limit itself may be reached.
    const Json faite = faire("vente.vendre_credit", vente(6, 1000));
    EXPECT_EQ(du(faite["numero"]), 5000);
    EXPECT_EQ(stock("RIZ"), 4);
    // The refused sales left no trace in the summary.
    EXPECT_EQ(faire("vente.resume"), Json({{"nombre", 1}, {"total_ttc", 6000}, {"annules", 0}}));
    EXPECT_EQ(faire("vente.lire", {{"numero", faite["numero"]}})["tables"]["entetes_documents"][0]["numero"], faite["numero"]);
    option("vente_credit_interdite", 1);
    refuser({{"vente.vendre_credit", vente(1, 0), "422 CREDIT_INTERDIT"}});

    const Json panier = {{"client_code", "BINTA"}, {"lignes", {{{"article_code", "SEL"}, {"quantite", 2}}}}};
    const Json cote = faire("vente.mettre_de_cote", panier);
    EXPECT_EQ(faire("vente.paniers")["paniers"][0]["client_nom"], "Binta");
    // Taking a basket up again removes it from those that wait.
    EXPECT_EQ(faire("vente.reprendre", cote)["panier"][0]["quantite"], 2);
    EXPECT_THAT(faire("vente.paniers")["paniers"], IsEmpty());

    // A phone knows no carton: it would sell one piece.
    const Value carton = creer(CONDITIONNEMENTS, {{"code", "C"}, {"libelle", "Carton"}, {"quantite_contenu", 12}}).cle();
    // A basket such as the desk would leave, with a line sold by the carton of 12. The phone is
    // refused and the basket stays where it was for the desk.
    const auto attente =
        tickets_attente::mettre(db, {.session_id = db.table("sessions_caisse").order_by("id", "DESC").first()->entier("id"),
                                     .panier = {{.article_code = "SEL", .conditionnement_id = carton.entier()}}});
    refuser({{"vente.reprendre", {{"id", attente}}, "422 REFUS_METIER"}});
    EXPECT_THAT(faire("vente.paniers")["paniers"], SizeIs(1));
}

TEST_P(Operations, la_caisse_se_clot_et_se_rouvre) {
    connecter_mobile(
        "koffi", {{"tickets_pos", {"CREATE", "DELETE"}}, {"sessions_caisse", {"LIST", "UPDATE"}}, {"dashboard_kpis", {"LIST"}}});
    const Reponse vendu = poster("ventes", {{"lignes", {{{"article_code", "RIZ"}, {"quantite", 3}}}},
                                            {"paiements", {{{"mode", "ESP"}, {"montant", 3000}}}}});
    ASSERT_EQ(vendu.statut, 201) << vendu.corps;
    // The day is the server's, which may differ from that of the machine running the test.
    const std::string jour = db.maintenant_serveur().substr(0, 10);
    // The end of the period is not part of it. Up to tomorrow the sale of 3000 counts, and in the
    // period that ends today it does not.
    EXPECT_EQ(
        faire("indicateurs.periode", {{"debut", jour}, {"fin_exclue", Date::lire(jour)->plus_jours(1).texte()}})["ventes_ttc"],
        3000);
    EXPECT_EQ(faire("indicateurs.periode", {{"debut", "2020-01-01"}, {"fin_exclue", jour}})["ventes_ttc"], 0);
    refuser({{"caisse.cloturer", {{"compte", -1}}, "400 SAISIE"}, {"caisse.cloturer", Json::object(), "400 SAISIE"}});
    refuser({{"caisse.cloturer", {{"compte", 2900}, {"theorique", 2500}}, "409 CONFLIT"}});  // sold since it was shown
    // 2900 counted for 3000 expected is a difference of -100.
    const Json close = faire("caisse.cloturer", {{"compte", 2900}, {"theorique", 3000}});
    EXPECT_EQ(close["ecart"], -100);
    // Closing opens the next session at once. It comes first and starts with what was counted, not
    // with what was expected.
    const Json sessions = close["tables"]["sessions_caisse"];
    ASSERT_THAT(sessions, SizeIs(2));
    EXPECT_EQ(sessions[0]["solde_ouverture"], 2900);
    EXPECT_EQ(sessions[1]["numero"], close["numero"]);
}

TEST_P(Operations, les_reglages_reviennent_dans_la_copie) {
    connecter_mobile("ines", {{"types_taxes", {"CREATE", "UPDATE"}}, {"parametres_societe", {"UPDATE"}}});
    const Json taxe = {{"code", "css"}, {"libelle", "Solidarité"}, {"taux_defaut", 1}};
    // The answer carries the changed setting back under copie, for the phone to keep. The code was
    // typed in small letters and comes back in capitals.
    EXPECT_EQ(faire("taxes.type", taxe)["copie"]["taxes"][0]["code"], "CSS");
    // The first case would create CSS a second time, as it doesn't say existant. Those after it
    // give a base above 100, an unknown kind of calculation, a tax with nothing but a code, a
    // default tax that doesn't exist and an unknown regime.
    refuser({{"taxes.type", taxe, "400 SAISIE"},
             {"taxes.type", {{"code", "CSS"}, {"existant", true}, {"base_assiette", 101}}, "400 SAISIE"},
             {"taxes.type", {{"code", "CSS"}, {"existant", true}, {"type_calcul", "pourcentage"}}, "400 SAISIE"},
             {"taxes.type", {{"code", "CSS"}, {"existant", true}, {"taux_defaut", 180}}, "400 SAISIE"},  // 18,0 without its comma
             {"taxes.type", {{"code", "NEUVE"}}, "400 SAISIE"},
             {"taxes.reglage", {{"regime", "EXONERE"}, {"defaut_vente", "NULLE"}}, "400 SAISIE"},
             {"taxes.reglage", {{"regime", "AUTRE"}}, "422 REFUS_METIER"}});
    EXPECT_EQ(
        faire("taxes.reglage", {{"regime", "EXONERE"}, {"defaut_vente", "CSS"}})["copie"]["options"][0]["taxe_defaut_vente"],
        "CSS");
    EXPECT_EQ(faire("commerce.vendre_sans_stock", {{"actif", true}})["copie"]["societe"][0]["autoriser_vente_negative"], 1);

    connecter_mobile("koffi", {{"param_options", {"LIST"}}});  // who may only look at them
    refuser({{"commerce.vendre_sans_stock", {{"actif", false}}, "403 DROIT_REFUSE"}});
}

TEST_P(Operations, ce_qui_se_paie_se_compte_en_pieces) {
    // Amounts are paid in whole units from here on, while prices keep their decimals.
    db.update("parametres_societe", {{"nb_decimales_montant", 0}}, "1 = 1");
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}},
                              {"mouvements_stock", {"CREATE"}},
                              {"tickets_pos", {"CREATE"}},
                              {"reglements", {"LIST", "CREATE"}}});
    const auto acheter = [](double prix, double paye) -> Json {
        return {{"lignes", a_ce_prix("prix_achat_ht", prix)}, {"montant_paye", paye}, {"mode_code", "ESP"}};
    };
    // The 0.4 can't be paid in coins and is dropped from the balance.
    faire("tresorerie.apport", {{"mode_code", "ESP"}, {"montant", 50000.4}});
    EXPECT_EQ(solde(), 50000);
    // Both totals round to 1180, and paying 1180 settles them.
    for (const double prix : {1179.99, 1180.41}) EXPECT_EQ(du(faire("achats.enregistrer", acheter(prix, 1180))["numero"]), 0);
    // 1181 is more than the 1180 due. 1179 leaves 1 owing, and there is no supplier to owe it to.
    refuser({{"achats.enregistrer", acheter(1179.99, 1181), "422 REFUS_METIER"},
             {"achats.enregistrer", acheter(1180.41, 1179), "422 REFUS_METIER"}});

    // Three at 333.4 make 1000.2, which is 1000 to pay. The 1000 given therefore pays it all, and
    // a credit sale with nothing owing is refused.
    article("MIL", 333.4, 30, {{"non_soumis_taxes", 1}});
    Json vente = {{"client_code", "BINTA"},
                  {"lignes", {{{"article_code", "MIL"}, {"quantite", 3}}}},
                  {"paiements", {{{"mode", "ESP"}, {"montant", 1000}}}}};
    refuser({{"vente.vendre_credit", vente, "400 SAISIE"}});
    vente.erase("paiements");
    const Json commande = {{"numero", faire("commandes.creer", vente)["numero"]}};
    // The advance is measured against the rounded 1000 as well: 1001 is too much, and 1000 leaves
    // an invoice with nothing due.
    Json avance = {{"numero", commande["numero"]}, {"montant", 1001}, {"mode_code", "ESP"}};
    refuser({{"commandes.recevoir_avance", avance, "400 SAISIE"}});
    avance["montant"] = 1000;
    faire("commandes.recevoir_avance", avance);
    EXPECT_EQ(du(faire("commandes.expedier", commande)["facture"]), 0);

    // At the till 20 of these are 6,660: the order isn't sold there.
    Json autre = {{"client_code", "BINTA"}, {"lignes", {{{"article_code", "MIL"}, {"quantite", 20}}}}};
    autre["numero"] = faire("commandes.creer", autre)["numero"];
    faire("commandes.recevoir_avance", {{"numero", autre["numero"]}, {"montant", 6668}, {"mode_code", "ESP"}});
    // Changing the address while sending the same 20 pieces must not price the lines again: at
    // 6660 the order would be below the 6668 already received.
    autre["adresse"] = "Marché central";
    faire("commandes.modifier", autre);
    // 19 pieces cost 6334.6, less than the advance, so the change is refused and the total stays.
    autre["lignes"][0]["quantite"] = 19;
    refuser({{"commandes.modifier", autre, "400 SAISIE"}});
    EXPECT_EQ(entete(autre["numero"]).reel("total_ttc"), 6668);
}

TEST_P(Operations, une_commande_garde_le_prix_promis_ou_est_refusee) {
    article("MIL", 333.4, 30, {{"non_soumis_taxes", 1}});
    db.execute("UPDATE options_logiciel SET remise_libre_max = 5");
    connecter_mobile("koffi", {{"entetes_documents", {"CREATE", "UPDATE"}}});
    // The fields of et are merged into the single line of the order, to add a discount or a price.
    const auto commande = [](const char* article, const Json& et) -> Json {
        Json ligne = {{"article_code", article}, {"quantite", 2}};
        ligne.update(et);
        return {{"client_code", "BINTA"}, {"lignes", {ligne}}};
    };
    const auto message = [&](const char* operation, const Json& args) {
        return operer(operation, args).corps.value("message", "");
    };
    // 10 % is above the 5 % allowed, and a price of 300 for 333.4 is a discount of about 10 % as
    // well. Neither leaves an order behind.
    EXPECT_EQ(message("commandes.creer", commande("MIL", {{"remise", 10}})),
              "Remise de 10 % refusée sur « MIL » : le maximum est de 5 %.");
    EXPECT_THAT(message("commandes.creer", commande("MIL", {{"prix_ttc", 300}})), HasSubstr("Prix refusé sur « MIL »"));
    EXPECT_EQ(db.table("entetes_documents").count(), 0);

    // A phone shows 333 for 333.4.
    db.execute("UPDATE options_logiciel SET remise_libre_max = 0");
    // No discount is allowed at all now, yet 333 is taken for the rounded price it is. The order
    // keeps the exact one: 2 × 333.4 = 666.8.
    const std::string numero = faire("commandes.creer", commande("MIL", {{"prix_ttc", 333}}))["numero"];
    EXPECT_EQ(entete(numero).reel("total_ttc"), 666.8);
    // The rule holds for a change as it does for a new order, and the refused change leaves the
    // total as it was.
    Json plus_bas = commande("MIL", {{"remise", 6}});
    plus_bas["numero"] = numero;
    refuser({{"commandes.modifier", plus_bas, "422 REFUS_METIER"}});
    EXPECT_EQ(entete(numero).reel("total_ttc"), 666.8);
}

TEST_P(Operations, une_commande_livree_en_partie_se_modifie_et_s_expedie_encore) {
    const std::string numero = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}}});
    auto bon = recu("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    // Ties the delivery note to the order, so that its two pieces count as part of the five.
    bon.accord.provenances = {{numero, true}};
    documents_recus::enregistrer(db, bon);
    const double avant = stock("RIZ");
    connecter_mobile("koffi", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    faire("commandes.modifier", {{"numero", numero}, {"lignes", {{{"article_code", "RIZ"}, {"quantite", 6}}}}});
    const std::string facture = faire("commandes.expedier", {{"numero", numero}})["facture"];
    // The order is now for 6. The invoice takes over the two that were delivered and adds the four
    // that remain, on separate lines.
    EXPECT_THAT(lignes(facture), testing::ElementsAre("RIZ × 2", "RIZ × 4"));
    EXPECT_EQ(stock("RIZ"), avant - 4) << "the note had moved two of them";
}

TEST_P(Operations, une_commande_facturee_en_deux_revient_toute) {
    const Json commande = {{"numero", enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}}})}};
    auto bon = recu("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    bon.accord.provenances = {{commande["numero"], true}};
    documents_recus::enregistrer(db, bon);
    // The order is invoiced from the desk first, and the phone's expedition follows, so its five
    // pieces are spread over two invoices.
    documents_service::transformer(db, commande["numero"], "FACTURE_VENTE", {.statut = "SAISI"});
    connecter_mobile("koffi", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    faire("commandes.expedier", commande);
    const double avant = stock("RIZ");
    // The figures are running totals: the first return brings 3 back, the second the other 2, and
    // after that nothing is left to return.
    for (const int rendus : {3, 5}) {
        faire("commandes.retourner", commande);
        EXPECT_EQ(stock("RIZ"), avant + rendus);
    }
    refuser({{"commandes.retourner", commande, "422 REFUS_METIER"}});
}

TEST_P(Operations, une_commande_par_casiers_le_reste) {
    article("BIERE", 500, 960, {{"non_soumis_taxes", 1}});
    db.insert("conditionnements", {{"code", "CASIER"}, {"libelle", "Casier"}, {"quantite_contenu", 24}});
    const std::string numero =
        enregistrer("BON_COMMANDE_CLI", {{{"article_code", "BIERE"},
                                          {"quantite", 10},
                                          {"conditionnement_id", db.fetch_scalar("SELECT id FROM conditionnements")}}});
    connecter_mobile("koffi", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    // The phone sends 12 without naming a packing. The line keeps the one it had, so these are 12
    // crates at 24 × 500 = 12,000 and not 12 bottles, and 288 bottles are reserved.
    faire("commandes.modifier",
          {{"numero", numero}, {"adresse", "Quai 3"}, {"lignes", {{{"article_code", "BIERE"}, {"quantite", 12}}}}});
    EXPECT_EQ(entete(numero).reel("total_ttc"), 12 * 12000);
    EXPECT_EQ(db.table("stocks").sum("quantite_reservee"), 12 * 24);
}

TEST_P(Operations, une_commande_au_dela_du_plafond_est_refusee_avant_d_etre_promise) {
    // The client has 30 days to pay, so an order of 2000 would become a debt above the limit of
    // 1000.
    db.update("clients", {{"plafond_credit", 1000}, {"delai_paiement", 30}}, "code = ?", {"BINTA"});
    const Json trop = {{"client_code", "BINTA"}, {"lignes", {{{"article_code", "RIZ"}, {"quantite", 2}}}}};
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    refuser({{"commandes.creer", trop, "422 PLAFOND_DEPASSE"}});
    db.update("clients", {{"delai_paiement", 0}}, "code = ?", {"BINTA"});
    EXPECT_EQ(operer("commandes.creer", trop).statut, 201) << "he pays when it comes";
    db.update("clients", {{"delai_paiement", 30}}, "code = ?", {"BINTA"});

    const Row chef = utilisateur("chef", {"ADMIN"});
    db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("secret")}}, "id = ?", {chef["id"]});
    ouvrir_session("chef");
    // An administrator is refused too, but confirmable tells the phone that the request may be
    // sent again with depasser_plafond.
    EXPECT_EQ(operer("commandes.creer", trop).corps["champs"], Json({{"confirmable", true}}));
    Json insiste = trop;
    insiste["depasser_plafond"] = true;
    Json commande = {{"numero", faire("commandes.creer", insiste)["numero"]}};
    // The consent given to the order doesn't carry over to its expedition, where it is asked for
    // again.
    refuser({{"commandes.expedier", commande, "422 PLAFOND_DEPASSE"}});
    commande["depasser_plafond"] = true;
    EXPECT_EQ(du(faire("commandes.expedier", commande)["facture"]), 2000);
}

TEST_P(Operations, un_refus_dit_quoi_au_telephone) {
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}},
                              {"articles", {"CREATE"}},
                              {"tickets_pos", {"CREATE"}},
                              {"reglements", {"CREATE"}}});
    db.update("clients", {{"plafond_credit", 1000}}, "code = ?", {"BINTA"});
    const Json riz = {{{"article_code", "RIZ"}, {"quantite", 1}}}, trop = {{{"article_code", "RIZ"}, {"quantite", 2}}};
    const Json commande = {{"numero", faire("commandes.creer", {{"client_code", "BINTA"}, {"lignes", riz}})["numero"]}};
    Json retour = commande;
    retour["lignes"] = {{"RIZ", "deux"}};
    // Each case is an operation, its arguments and the champs expected in the answer, or null
    // where there are none. The order matters: the expedition near the end has to come before the
    // return that follows it.
    const std::pair<const char*, std::pair<Json, Json>> cas[] = {
        {"vente.vendre_credit", {{{"client_code", "BINTA"}, {"lignes", trop}}, {{"provenance", commande["numero"]}}}},
        {"vente.vendre_credit", {{{"client_code", "BINTA"}, {"lignes", trop}, {"provenance", ""}}, {{"confirmable", false}}}},
        {"vente.mettre_de_cote", {{{"lignes", Json::array({"RIZ"})}}, {{"lignes", "vide"}}}},
        {"commandes.creer", {{{"client_code", "BINTA"}, {"lignes", Json::array()}}, {{"lignes", "vide"}}}},
        {"commandes.annuler", {commande, {{"motif", "requis"}}}},
        {"fiches.enregistrer",
         {{{"table", "articles"}, {"champs", {{"code", "KIT"}, {"type_article", "COMPOSE"}}}},
          {{"type_article", "BIEN ou SERVICE"}}}},
        {"commandes.expedier", {commande, Json()}},
        {"commandes.retourner", {retour, {{"quantite", "RIZ"}}}},
    };
    // The first case points to the order that the client already has. Sending an empty provenance
    // answers that question, and the sale then meets the credit limit, which ines can't override.
    for (const auto& [operation, attendu] : cas)
        EXPECT_EQ(operer(operation, attendu.first).corps.value("champs", Json()), attendu.second) << operation;
    EXPECT_EQ(poster("ventes", Json::object(), "court").corps["champs"], Json({{"id_requete", "UUID attendu"}}));
}

TEST_P(Operations, un_administrateur_emporte_la_base) {
    connecter_mobile("koffi", {});
    EXPECT_EQ(refus(operer("donnees.sauvegarde", Json::object())), "403 DROIT_REFUSE");
    const Row chef = utilisateur("chef", {"ADMIN"});
    db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("secret")}}, "id = ?", {chef["id"]});
    ASSERT_EQ(ouvrir_session("chef").statut, 201);
    // No copy is made on MySQL, and the test ends with the refusal.
    if (db.est_mysql()) {
        EXPECT_EQ(refus(operer("donnees.sauvegarde", Json::object())), "422 SAUVEGARDE_IMPOSSIBLE");
        return;
    }
    const fichiers::DossierTemporaire abandonnee("vnl_telephone_");
    // Makes the folder look two hours old, as one left behind would be. The empty name after the
    // slash stands for the folder itself.
    std::filesystem::last_write_time(abandonnee / "", std::filesystem::file_time_type::clock::now() - std::chrono::hours(2));
    const Json copie = faire("donnees.sauvegarde");
    EXPECT_FALSE(std::filesystem::exists(abandonnee / "")) << "a gateway that was killed left the whole base there";
    std::string octets;
    // Asks for one part after another, each starting at the number of bytes received so far, until
    // a part says fin. The ASSERT ends the test if a part is refused, instead of reading on from a
    // null result.
    for (Json morceau = Json::object(); !morceau.value("fin", false);) {
        morceau = faire("donnees.morceau", {{"jeton", copie["jeton"]}, {"debut", octets.size()}});
        ASSERT_TRUE(morceau.is_object());
        octets += crypto::lire_base64(morceau["octets"].get<std::string>()).value();
    }
    EXPECT_EQ(copie["taille"], octets.size());
    EXPECT_EQ(copie["sha256"], crypto::en_hexa(crypto::sha256(octets)));
    // The token is used up once the last part has been read.
    EXPECT_EQ(refus(operer("donnees.morceau", {{"jeton", copie["jeton"]}})), "410 SAUVEGARDE_EXPIREE");
}

TEST_P(Operations, une_commande_part_avec_ses_avances) {
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}, {"reglements", {"CREATE"}}});
    const auto commander = [&](double quantite) -> std::string {
        return faire("commandes.creer", {{"client_code", "BINTA"},
                                         {"lignes", {{{"article_code", "RIZ"}, {"quantite", quantite}}}},
                                         {"adresse", "Marché central"},
                                         {"livreur", "Ali"}})["numero"];
    };
    const auto avancer = [&](const std::string& numero, double montant) {
        faire("commandes.recevoir_avance", {{"numero", numero}, {"montant", montant}, {"mode_code", "ESP"}});
    };
    // Six pieces make 6000, on which 5000 are paid in two advances.
    const std::string numero = commander(6);
    avancer(numero, 2000);
    avancer(numero, 3000);
    const Json commande = {{"numero", numero}};
    // 1001 is more than the 1000 still open. An order that hasn't left can be neither delivered
    // nor returned, and one with advances can't be cancelled without saying what becomes of the
    // money.
    refuser({{"commandes.recevoir_avance", {{"numero", numero}, {"montant", 1001}, {"mode_code", "ESP"}}, "400 SAISIE"},
             {"commandes.livrer", commande, "422 REFUS_METIER"},
             {"commandes.retourner", commande, "422 REFUS_METIER"},
             {"commandes.annuler", {{"numero", numero}, {"motif", "Absent"}}, "400 SAISIE"}});
    const std::string facture = faire("commandes.expedier", commande)["facture"];
    EXPECT_EQ(du(facture), 1000);
    EXPECT_EQ(stock("RIZ"), 4);
    EXPECT_EQ(disponible("RIZ"), 4) << "the order reserves nothing any more";
    EXPECT_THAT(faire("commandes.a_encaisser")["tables"]["entetes_documents"], SizeIs(2));
    refuser({{"commandes.expedier", commande, "422 REFUS_METIER"}});
    faire("commandes.livrer", commande);
    EXPECT_EQ(entete(numero).texte("statut"), "LIVRE");

    // 2,000 come back: the invoice owed 1,000 of them.
    Json retour = {{"numero", numero}, {"lignes", {{"RIZ", 2}}}};
    // Money has to go back, so the request must say whether it is paid out or kept.
    refuser({{"commandes.retourner", retour, "400 SAISIE"}});
    retour["avoir"] = "REMBOURSER";
    const double avant = especes();
    // Two pieces come back for 2000. The 1000 still owed is taken off first, and the other 1000
    // leaves the drawer.
    EXPECT_EQ(faire("commandes.retourner", retour)["retour"]["avoir"], 1000);
    EXPECT_EQ(especes(), avant - 1000);
    EXPECT_EQ(du(facture), 0);
    EXPECT_EQ(stock("RIZ"), 6);
    // Two of the six are already back, so no more than four can follow.
    retour["lignes"]["RIZ"] = 5;
    refuser({{"commandes.retourner", retour, "400 SAISIE"}});

    const std::string autre = commander(3);
    avancer(autre, 500);
    // Six in stock less the three that the new order reserves.
    EXPECT_EQ(disponible("RIZ"), 3);
    const double caisse_pleine = especes();
    const auto dus = [&] { return dettes::de_tous(db, tiers_model::CLIENT); };
    // Works out beforehand what the debts must be after the cancellation. The advance counts as
    // 500 in the client's favour, so paying it back adds 500 to his balance. A client who comes to
    // 0 is taken out, as he must not be in the list of debts either.
    const auto avant_l_avance = [&, tous = dus()]() mutable {
        for (auto& [client, du] : tous) du += 500;  // the only one who has a debt or a credit
        std::erase_if(tous, [](const auto& du) { return du.second == 0; });
        return tous;
    }();
    faire("commandes.annuler", {{"numero", autre}, {"motif", "Absent"}, {"avance", "REMBOURSER"}});
    EXPECT_EQ(dus(), avant_l_avance) << "what was paid back is not owed again";
    EXPECT_EQ(especes(), caisse_pleine - 500);
    EXPECT_EQ(disponible("RIZ"), 6);
    refuser({{"commandes.annuler", {{"numero", autre}, {"motif", "Absent"}, {"avance", "REMBOURSER"}}, "422 REFUS_METIER"}});

    // The money never went back: he keeps his advance.
    const auto numero_de = [&](const char* type) {
        return db.table("reglements").where("type_reglement", "=", type).order_by("id", "DESC").first()->texte("numero");
    };
    const std::string avance = numero_de("AVANCE_CLIENT");
    // The advance was paid back, so it can't be cancelled while that repayment stands. The
    // repayment has to be cancelled first.
    EXPECT_THROW(reglements_service::annuler(db, avance, "Erreur"), ErreurMetier) << "the drawer would give it twice";
    reglements_service::annuler(db, numero_de("REMBOURSEMENT_CLIENT"), "Absent");
    EXPECT_EQ(especes(), caisse_pleine);
    auto avec_l_avance = avant_l_avance;
    // The client may have been taken out above at 0. The brackets then put him back at 0, and he
    // ends at -500.
    avec_l_avance[entete(autre).entier("tiers_id")] -= 500;
    std::erase_if(avec_l_avance, [](const auto& du) { return du.second == 0; });
    EXPECT_EQ(dus(), avec_l_avance);
    // With the repayment gone the advance may be cancelled, and the debts are again those without
    // it.
    reglements_service::annuler(db, avance, "Erreur");
    EXPECT_EQ(dus(), avant_l_avance);
}

TEST_P(Operations, une_avance_paie_la_facture_de_sa_commande_par_toutes_les_portes) {
    // Makes an order of 1000 with an advance of 700, has it invoiced in the way given, and returns
    // what the invoice still owes. 300 means the advance was used.
    const auto reste = [&](const std::function<std::string(const std::string&)>& facturer) {
        const std::string numero = commandes_livrees::enregistrer(db, {.client_code = "BINTA", .lignes = {{"RIZ"}}});
        commandes_livrees::recevoir_avance(db, numero, 700, "ESP");
        return du(facturer(numero));
    };
    const Value autre = creer(CLIENTS, {{"code", "AWA"}, {"raison_sociale", "Awa"}}).cle();
    // The desk's way: the order is made into an invoice and then validated, where the phone has a
    // single operation.
    const auto au_bureau = [&](const std::string& numero) {
        const std::string facture = documents_service::transformer(db, numero, "FACTURE_VENTE");
        documents_service::valider(db, facture, "ESP");
        return facture;
    };
    EXPECT_EQ(reste([&](const std::string& numero) { return commandes_livrees::expedier(db, numero, {}); }), 300);
    EXPECT_EQ(reste(au_bureau), 300);
    db.update("clients", {{"plafond_credit", 500}}, "code = ?", {"BINTA"});  // she owes 600
    // The 300 of this invoice would bring her debt to 900, above the limit of 500. Having paid an
    // advance doesn't exempt the rest from the limit.
    EXPECT_THROW(reste(au_bureau), RefusDocument) << "an advance is but a part of it";
    db.update("clients", {{"plafond_credit", 0}}, "code = ?", {"BINTA"});
    EXPECT_EQ(reste([&](const std::string& numero) {
                  const std::string facture = documents_service::transformer(db, numero, "FACTURE_VENTE");
                  // The invoice is given to another client before it is validated. The advance is
                  // not his, so all of the 1000 stays due.
                  db.update("entetes_documents", {{"tiers_id", autre}}, "numero = ?", {facture});
                  documents_service::valider(db, facture, "ESP");
                  return facture;
              }),
              1000);
    db.update("options_logiciel", {{"generation_auto_paiement_vente", 1}}, "1 = 1");
    const double avant = especes();
    // The rest is now paid by itself on validation, and it has to be the rest: 700 + 300 make 1000
    // in the drawer, not 1700.
    EXPECT_EQ(reste(au_bureau), 0);
    EXPECT_EQ(especes(), avant + 1000) << "he paid 700 on the order, and the rest";
}

TEST_P(Operations, une_commande_ne_revient_que_par_qui_change_celles_de_tous) {
    const auto commander = [&] { return commandes_livrees::enregistrer(db, {.client_code = "BINTA", .lignes = {{"RIZ"}}}); };
    const std::string en_attente = commander(), partie = commander();
    commandes_livrees::expedier(db, partie, {});
    // paul may change his own documents, and these two orders were made by someone else.
    connecter_mobile("paul", {{"entetes_documents", {"LIST", "CREATE", "UPDATE_OWN"}}});
    refuser({{"commandes.annuler", {{"numero", en_attente}, {"motif", "Absent"}}, "403 DROIT_REFUSE"},
             {"commandes.retourner", {{"numero", partie}}, "403 DROIT_REFUSE"}});
    connecter_mobile("ines", {{"tickets_pos", {"DELETE"}}, {"entetes_documents", {"CREATE"}}});
    // The right to delete tickets, with that to create documents, is enough for a return. With no
    // lines given the whole order comes back.
    EXPECT_EQ(faire("commandes.retourner", {{"numero", partie}})["retour"]["total_ttc"], 1000);
}

TEST_P(Operations, un_avoir_garde_est_de_nouveau_a_lui) {
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}, {"reglements", {"CREATE"}}});
    const Json commande = {
        {"numero", faire("commandes.creer",
                         {{"client_code", "BINTA"}, {"lignes", {{{"article_code", "RIZ"}, {"quantite", 5}}}}})["numero"]}};
    std::vector<std::string> avances;
    // Advances of 2000 and 2500 on an order of 5000, which leaves 500 unpaid.
    for (const int montant : {2000, 2500})
        avances.push_back(faire("commandes.recevoir_avance",
                                {{"numero", commande["numero"]}, {"montant", montant}, {"mode_code", "ESP"}})["reglement"]);
    const std::string facture = faire("commandes.expedier", commande)["facture"];
    // 4,000 come back of 5,000, of which 500 were not paid.
    const Json rendu =
        faire("commandes.retourner", {{"numero", commande["numero"]}, {"lignes", {{"RIZ", 4}}}, {"avoir", "garder"}})["retour"];
    // 4000 less the 500 that were still owed.
    EXPECT_EQ(rendu["avoir"], 3500);
    const auto disponible = [&](const std::string& numero) {
        return db.fetch_scalar("SELECT montant_disponible FROM reglements WHERE numero = ?", {numero}).reel();
    };
    EXPECT_EQ(disponible(avances[1]), 2500) << "the last first";
    // The 3500 go back to the advances from which they came: 2500 fill the last one, and the first
    // gets the remaining 1000.
    EXPECT_EQ(disponible(avances[0]), 1000);
    EXPECT_EQ(du(facture), 0);
    EXPECT_EQ(du(rendu["numero"]), 0) << "or a phone takes it for a debt";
    // A negative debt is money that the client has in the shop.
    EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, entete(facture)["tiers_id"]).montant, -3500);
}

TEST_P(Operations, deux_avances_a_la_fois_ne_depassent_pas_la_commande) {
    // A second connection, so that the two advances are separate transactions, as from two
    // stations.
    const auto autre = base.ouvrir();
    for (int fois = 0; fois < 5; ++fois) {
        const std::string numero = commandes_livrees::enregistrer(db, {.client_code = "BINTA", .lignes = {{"RIZ"}}});
        // Holds both threads until the other is there, so that they read the order at about the
        // same moment. Five rounds give the race more chances to show.
        std::barrier depart(2);
        const auto avancer = [&](DatabaseWorker& poste) {
            depart.arrive_and_wait();
            try {
                commandes_livrees::recevoir_avance(poste, numero, 700, "ESP");
                return 700;
            } catch (const ErreurMetier&) {
                // A refusal counts as 0. Any other exception goes through, and fails the test.
                return 0;
            }
        };
        // rbac is evaluated here, in the test's thread, and the session is then set up in the new
        // one, which starts without any.
        auto second = std::async(std::launch::async, [&, &caissier = rbac()] {
            const SousSession pour(caissier);
            return avancer(*autre);
        });
        // Two advances of 700 would make 1400, so exactly one must be taken: 1400 means that both
        // passed, 0 that both were refused.
        EXPECT_EQ(avancer(db) + second.get(), 700) << "of an order of 1000";
    }
}

TEST_P(Operations, ce_qui_revient_retrouve_son_lot_et_son_kit) {
    article("LAIT", 1000, 0, {{"non_soumis_taxes", 1}, {"gere_lots", 1}});
    lot("LAIT", "L1", 24, "2099-01-01");
    // One basket is made of two SEL, so selling it moves the stock of SEL.
    kit("PANIER", 3000, {{.code = "SEL", .quantite = 2}});
    connecter_mobile("ines", {{"entetes_documents", {"LIST", "CREATE", "UPDATE"}}});
    const Json lignes = {{{"article_code", "LAIT"}, {"quantite", 12}}, {{"article_code", "PANIER"}, {"quantite", 2}}};
    const Json commande = {{"numero", faire("commandes.creer", {{"client_code", "BINTA"}, {"lignes", lignes}})["numero"]}};
    const std::string facture = faire("commandes.expedier", commande)["facture"];
    // Two baskets took four of the ten SEL, and 12 of the 24 LAIT left lot L1.
    EXPECT_EQ(stock("SEL"), 6);
    // One basket brings back two SEL, and five LAIT return to the lot they came from: 12 + 5 = 17.
    faire("commandes.retourner", {{"numero", commande["numero"]}, {"lignes", {{"LAIT", 5}, {"PANIER", 1}}}});
    EXPECT_EQ(stock("SEL"), 8);
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "L1"), 17);
    // Once part of it has come back the invoice is frozen, or its lines would no longer match the
    // return.
    refuser({{"documents.enregistrer", {{"numero", facture}, {"objet", "Repris"}}, "409 PIECE_FIGEE"}});
    // Without lines it takes what is still out, and not the full order again: SEL ends at 10 and
    // the lot at 24, as before the sale.
    faire("commandes.retourner", commande);
    EXPECT_EQ(stock("SEL"), 10);
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "L1"), 24);
    EXPECT_EQ(du(facture), 0);
    refuser({{"commandes.retourner", commande, "422 REFUS_METIER"}});

    // What is invoiced again leaves again, and comes back.
    documents_service::transformer(db, commande["numero"], "FACTURE_VENTE", {.statut = "SAISI"});
    // Both baskets leave again, four SEL. The earlier returns must not be held against the new
    // invoice, so one basket can come back.
    EXPECT_EQ(stock("SEL"), 6);
    faire("commandes.retourner", {{"numero", commande["numero"]}, {"lignes", {{"PANIER", 1}}}});
    EXPECT_EQ(stock("SEL"), 8);
}
