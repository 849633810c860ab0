// Sales at the till: the ticket, its taxes, the stock, the drawer and the change agree, and a cancellation brings all back.

#include "base/textes.h"
#include "db/ensemble.h"
#include "services/caisse/caisse_de_test.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/catalogue_pos.h"
#include "services/caisse/journal_pos.h"
#include "services/caisse/vente_en_cours.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_service.h"
#include "services/documents/plusieurs_postes.h"
#include "services/donnees/purge_service.h"
#include "services/donnees/retrait_demo.h"
#include "services/droits/ressources.h"
#include "services/reglements/reglements_service.h"

#include <barrier>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using tickets_service::annuler;

namespace {

// The tests use `db`, `session` and `caisse` from the base class, so a step may depend on what an
// earlier line of the same test left there. The members below turn stored rows into short texts,
// so that one comparison checks order, amounts and count together.
class Tickets : public CaisseDeTest {
protected:
    /// "MODE amount" of what a ticket keeps.
    static std::vector<std::string> gardes(const Ticket& ticket) {
        // The amounts read here are those the ticket stores, after the change has been taken off.
        // For a 5000 ticket paid with a 10000 note the text is "ESP 5000".
        std::vector<std::string> textes;
        for (const auto& p : ticket.paiements)
            textes.push_back(p.mode_code + " " + nombre_en_texte(p.montant) + (p.reference.empty() ? "" : " " + p.reference));
        return textes;
    }
    // Rows come in the order they were written, which makes the choice of lots visible. What
    // precedes the slash in the movement number is cut off, as it changes from one ticket to the
    // next: "/3 LAIT 2 A" is the third movement, 2 units from lot A. A movement number without a
    // slash would make substr throw.
    std::vector<std::string> mouvements(const std::string& type) {
        std::vector<std::string> textes;
        for (const Row& m : db.table("mouvements_stock").where("type_mouvement", "=", type).order_by("id").get())
            textes.push_back(m.texte("numero").substr(m.texte("numero").find('/')) + " " + m.texte("article_code") + " " +
                             nombre_en_texte(m.reel("quantite")) + (m.est_vide("lot_numero") ? "" : " " + m.texte("lot_numero")));
        return textes;
    }
    std::int64_t nombre(const char* table) { return db.table(table).count(); }
};
SUR_CHAQUE_MOTEUR(Tickets);

}  // namespace

// The basket mixes a kit, a plain article that is also in the kit, an article in lots and a
// service. The cancellation then has to undo precisely the same movements.
TEST_P(Tickets, une_vente_et_son_annulation) {
    article("LAMPE", 500, 10);
    article("SEL", 100, 10);
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 2, "2999-01-31");
    lot("LAIT", "B", 5, "2999-06-30");
    article("LIVRAISON", 1000, 0, {{"type_article", "SERVICE"}});
    kit("COFFRET", 2000, {{.code = "LAMPE", .quantite = 2}, {.code = "SEL"}});
    ouvrir(50000);

    // Before taxes: 3 × 2000 + 500 + 3 × 750 + 1000 = 9750. The customer hands over 5000 by card
    // and 10000 in cash, 15000 for 11505 due, so 3495 goes back and 6505 of the cash stays.
    const Ticket ticket =
        vendre({{"COFFRET", 3}, {"LAMPE"}, {"LAIT", 3}, {"LIVRAISON"}}, {{"CB", 5000, "X1"}, {"ESP", 10000}}, "BINTA");
    EXPECT_EQ(ticket.entete.reel("total_ttc"), 11505);  // 18 % of taxes on 9750
    EXPECT_EQ(ticket.entete.reel("montant_recu"), 15000);
    for (const auto& [colonne, valeur] : tickets_service::lire(db, ticket.id()).entete)
        EXPECT_EQ(ticket.entete.texte(colonne), valeur.texte()) << colonne << ": what is printed at once and later is the same";
    EXPECT_EQ(ticket.entete.reel("montant_rendu"), 3495);
    EXPECT_THAT(gardes(ticket), ElementsAre("CB 5000 X1", "ESP 6505"));
    // The opening float of 50000 plus the 6505 of cash kept. The card payment doesn't enter the
    // drawer.
    EXPECT_EQ(tiroir(), 56505);
    EXPECT_EQ(especes(), 56505);
    // The lamps of the kits and the one sold alone make a single movement: 3 × 2 + 1 = 7. The milk
    // takes lot A first, which expires sooner, then 1 from lot B. The service moves no stock.
    EXPECT_THAT(mouvements("VENTE_POS"), ElementsAre("/1 LAMPE 7", "/2 SEL 3", "/3 LAIT 2 A", "/4 LAIT 1 B"));
    EXPECT_EQ(stock("LAMPE"), 3);
    verifier_la_caisse();

    option("module_stock_actif", 0);  // what left comes back all the same
    // The reason starts with a space and is 250 letters long. It is stored without the space and
    // cut to 200 characters, so a long reason doesn't make the cancellation fail.
    const Ticket annule = annuler(db, ticket.id(), " " + std::string(250, 'm'));
    EXPECT_EQ(annule.entete.texte("statut") + " " + annule.entete.texte("annule_par_login"), "ANNULE awa");
    EXPECT_EQ(nb_caracteres(annule.entete.texte("motif_annulation")), 200u);
    // The returns mirror the exits line by line, lots included: the milk goes back to A and B as
    // it was taken, not to one lot.
    EXPECT_THAT(mouvements("RETOUR_POS"), ElementsAre("/R1 LAMPE 7", "/R2 SEL 3", "/R3 LAIT 2 A", "/R4 LAIT 1 B"));
    EXPECT_EQ(stock("LAMPE"), 10);
    EXPECT_EQ(tiroir(), 50000);
    EXPECT_EQ(especes(), 50000);
    // `refus` gives the text of the refusal, and an empty text when the act went through. The
    // second cancellation must change nothing, or the stock and the drawer would be given back
    // twice.
    EXPECT_EQ(refus([&] { annuler(db, ticket.id(), "Encore"); }), "Le ticket " + ticket.numero() + " est déjà annulé.");
    verifier_la_caisse();
}

// A scanned barcode gives both an article and its packaging. The sale then has to price the
// packaging while the stock moves in single units.
TEST_P(Tickets, un_carton_scanne_se_vend_en_carton) {
    // Without taxes, the expected total can be read straight from the prices.
    option("regime_taxes", "EXONERE");
    const auto conditionnement = [&](const char* code, double contenu, const char* barre) {
        // The key of the new row is returned because basket lines refer to a packaging by its id,
        // not by its code.
        return creer(CONDITIONNEMENTS, {{"code", code}, {"libelle", code}, {"quantite_contenu", contenu}, {"code_barre", barre}})
            .cle()
            .entier();
    };
    const std::int64_t carton = conditionnement("CARTON", 12, "111"), pack = conditionnement("PACK", 6, "222");
    article("COLA", 500, 100);
    article("EAU", 200, 100, {{"conditionnement_vente_defaut", "PACK"}});
    article("JUS", 300, 100);
    // The cola carton has its own price, 5500 rather than 12 × 500 = 6000, and its own barcode.
    // The water pack has neither, so its price comes from its content: 6 × 200.
    creer(CONDITIONNEMENTS_ARTICLES,
          {{"article_code", "COLA"}, {"conditionnement_code", "CARTON"}, {"prix_vente_ht", 5500}, {"code_barre", "333"}});
    // This second article in cartons makes the general barcode "111" ambiguous. The scan then
    // answers nothing rather than picking one of the two.
    creer(CONDITIONNEMENTS_ARTICLES, {{"article_code", "JUS"}, {"conditionnement_code", "CARTON"}});
    const auto scan = [&](const char* code) {
        const auto a = catalogue_pos::article_scanne(db, code);
        return a ? a->code + " " + std::to_string(a->conditionnement_id) : "";
    };
    EXPECT_EQ(scan("333"), "COLA " + std::to_string(carton));
    EXPECT_EQ(scan("222"), "EAU " + std::to_string(pack));
    EXPECT_EQ(scan("111"), "") << "two articles come in it";

    ouvrir();
    facturer("FACTURE");
    const Panier panier = {{.article_code = "COLA", .quantite = 2, .conditionnement_id = carton},
                           {.article_code = "COLA"},
                           {.article_code = "EAU", .conditionnement_id = pack}};
    // The basket is put aside and recalled before the sale, which also checks that the packaging
    // survives the trip. A lost packaging would sell 2 bottles instead of 2 cartons.
    const auto attente = tickets_attente::mettre(db, {.session_id = session, .panier = panier});
    const Ticket ticket = vendre(tickets_attente::rappeler(db, attente, session).panier, "BINTA");
    EXPECT_EQ(ticket.entete.reel("total_ttc"), 2 * 5500 + 500 + 6 * 200);
    EXPECT_EQ(tickets_service::lire(db, ticket.id()).lignes.front().designation, "COLA — CARTON");
    // 2 cartons of 12 and 1 bottle leave 100 − 25 = 75. The pack of water takes 6, which leaves
    // 94.
    EXPECT_EQ(stock("COLA"), 75);
    EXPECT_EQ(stock("EAU"), 94);
    // The invoice lines keep the quantity in packagings with a coefficient to come back to units:
    // 2 × 12 + 1 + 6 = 31, the same as what left the stock.
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(quantite_facturee * coefficient_stock) FROM lignes_documents").reel(), 31);
    verifier_la_caisse();
}

// The three codes begin with what is typed, and the names sort the other way round, Awa before
// Zoé. With a limit of 1 the exact code must still come out, so the ranking has to happen before
// the list is cut.
TEST_P(Tickets, le_client_dont_on_tape_le_code_vient_le_premier) {
    for (const auto& [code, nom] : {std::pair{"CL1", "Zoé"}, {"CL10", "Awa"}, {"CL11", "Bintou"}})
        creer(CLIENTS, {{"code", code}, {"raison_sociale", nom}});
    for (const int limite : {1, 40}) EXPECT_EQ(catalogue_pos::clients(db, "cl1", limite).front().nom, "Zoé") << limite;
}

// The depot holds 12 units, but 5 have expired and 5 are blocked. What can be sold is 2, and the
// till, the stock list and the kits must agree on it.
TEST_P(Tickets, un_lot_perime_ou_bloque_ne_se_vend_pas) {
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    lot("LAIT", "VIEUX", 5, "2020-01-31");
    lot("LAIT", "RAPPEL", 5, "2999-01-31");
    lot("LAIT", "BON", 2, "2999-06-30");
    db.execute("UPDATE lots_articles SET statut = 'BLOQUE' WHERE numero_lot = 'RAPPEL'");
    kit("COFFRET", 2000, {{.code = "LAIT"}});
    EXPECT_EQ(disponible("LAIT"), 2);
    EXPECT_EQ(catalogue_pos::stocks(db, DEPOT, {"LAIT"}).at("LAIT"), 2);
    // The kit takes one milk, so two kits can be made. Counting the whole stock would promise 12.
    EXPECT_EQ(articles_composes_service::quantite_assemblable(db, "COFFRET"), 2);
    ouvrir();
    // `manque` answers with a text when something is short and with an empty one when the basket
    // can be served. It sees through the kit: 3 boxes need 3 milks where 2 can be sold.
    EXPECT_THAT(tickets_service::manque(db, DEPOT, PrixTicket(db).lignes({{"COFFRET", 3}})), HasSubstr("2 seulement"));
    EXPECT_EQ(tickets_service::manque(db, DEPOT, PrixTicket(db).lignes({{"COFFRET", 2}})), "");
    EXPECT_THAT(refus([&] { vendre({{"LAIT", 3}}, {{"ESP", 10000}}); }), HasSubstr("2 seulement peuvent être vendus"));
    vendre({{"LAIT", 2}}, {{"ESP", 10000}});
    EXPECT_THAT(mouvements("VENTE_POS"), ElementsAre("/1 LAIT 2 BON"));
    // An exit by hand without a lot isn't held to the rule of the sales. It takes the 10 units
    // left, expired and blocked ones included, otherwise they could not leave the stock.
    mouvements_service::creer_sortie(db, {.article_code = "LAIT", .depot_code = DEPOT, .quantite = 10});  // thrown away
    EXPECT_EQ(stock("LAIT"), 0);
}

// A blocked lot leaves the stock when it is named, and just from that lot. The two good units must
// stay for sale.
TEST_P(Tickets, un_lot_rappele_sort_lui_meme) {
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    lot("LAIT", "RAPPEL", 8, "2999-01-31");
    lot("LAIT", "BON", 2, "2999-06-30");
    db.execute("UPDATE lots_articles SET statut = 'BLOQUE' WHERE numero_lot = 'RAPPEL'");
    // The lot is typed in lower case on purpose: it must find the one stored as RAPPEL.
    const auto sortir = [&](double quantite) {
        return mouvements_service::creer_sortie(
            db, {.article_code = "LAIT", .depot_code = DEPOT, .quantite = quantite, .lot_numero = "rappel"});
    };
    // The depot holds 10 units in the two lots together, yet 9 is refused because the named lot
    // has 8. The exit doesn't make up the difference from the other lot.
    EXPECT_EQ(refus([&] { sortir(9); }), "Le dépôt principal ne contient que 8 du lot « RAPPEL ».");
    EXPECT_EQ(lots_service::liste(mouvements_service::lots_sortis(db, sortir(3))), "  • RAPPEL — 3 (péremption 31/01/2999)");
    // Back to who delivered it, as a phone says it.
    const std::string retour =
        enregistrer("RETOUR_ACHAT", {{{"article_code", "LAIT"}, {"quantite", 5}, {"lot_numero", "RAPPEL"}}}, true);
    EXPECT_THAT(lignes(retour), ElementsAre("LAIT × 5 (RAPPEL)"));
    EXPECT_EQ(stock("LAIT"), 2);
    EXPECT_EQ(disponible("LAIT"), 2);
}

// A cashier needs no right to create documents for the till to make its invoice. The right to sell
// covers the invoice that comes with a sale or a closing, not one asked for directly.
TEST_P(Tickets, le_droit_de_vendre_emporte_la_facture) {
    article("RIZ", 1000, 100);
    // The role starts without permissions, so what the cashier can do below comes from the
    // synchronisation and not from rows already there.
    db.execute("DELETE FROM permissions WHERE role_id IN (SELECT id FROM roles WHERE code = 'CAISSIER')");
    ressources::synchroniser(db);  // as the program does at its start
    const Row issa = utilisateur("issa", {"CAISSIER"});
    caissiers::affecter(db, caisse, {issa.entier("id")});
    rbac().login(db, issa);
    for (const char* mode : {"TICKET", "FACTURE", "RECAP"}) {
        facturer(mode);
        ouvrir();
        const Ticket ticket = vendre({{"RIZ", 2}}, {{"ESP", 10000}});
        // Asked for directly, the invoice is refused in the three modes, even when the sale has
        // just made its own. The right is thus checked before the state of the ticket.
        EXPECT_EQ(refus([&] { factures_tickets::facturer(db, {ticket.id()}); }),
                  "Vous n'avez pas le droit de créer une facture.");
        sessions_caisse::cloturer(db, session);
        // In TICKET mode the ticket stays without an invoice, even after the closing. In the two
        // other modes it has one by then. The std::string makes this a comparison of texts and not
        // of two pointers.
        EXPECT_EQ(tickets_service::lire(db, ticket.id()).entete.est_vide("facture_numero"), mode == std::string("TICKET"))
            << mode;
    }
    EXPECT_FALSE(rbac().can("entetes_documents", "CREATE"));
    verifier_la_caisse();
}

// The depot is switched off after the till has opened, so the check has to be made at the sale
// itself and not just at the opening. An ordinary sales invoice is refused with the same sentence.
TEST_P(Tickets, un_depot_desactive_ne_vend_plus) {
    article("RIZ", 1000, 100);
    ouvrir();
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    db.execute("UPDATE depots SET est_actif = 0 WHERE code = ?", {DEPOT});
    const char* motif = "Le dépôt principal est désactivé : son stock ne se vend plus.";
    EXPECT_EQ(refus([&] { vendre({{"RIZ"}}); }), motif);
    DocumentEnCours facture(db, "FACTURE_VENTE");
    facture.mettre({{"tiers_id", db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'")}, {"depot_code", DEPOT}});
    facture.poser(facture.ligne("RIZ"));
    EXPECT_THAT(refus([&] { facture.enregistrer(); }), HasSubstr(motif));
}

TEST_P(Tickets, la_monnaie_ne_se_rend_que_sur_des_especes) {
    article("RIZ", 5000, 100);
    // With no default tax the ticket comes to 5000 exactly, which the amounts below rely on.
    option("taxe_defaut_vente", nullptr);
    ouvrir();
    // In the second case 8000 is given for 5000: the card keeps its 3000 and the change comes out
    // of the cash, which falls to 2000. In the third the two cash lines become one with the
    // reference of the first, and the negative card line is dropped. In the last the card covers
    // the total, so the cash goes back whole and leaves no line.
    const struct {
        std::vector<tickets_service::Paiement> paiements;
        std::vector<std::string> gardes;
    } cas[] = {
        {{{"ESP", 10000}}, {"ESP 5000"}},
        {{{"CB", 3000}, {"ESP", 5000}}, {"CB 3000", "ESP 2000"}},
        {{{"ESP", 2000, "A"}, {"ESP", 3000}, {"CB", -5}}, {"ESP 5000 A"}},
        {{{"CB", 5000}, {"ESP", 5000}}, {"CB 5000"}},
    };
    for (const auto& c : cas) EXPECT_EQ(gardes(vendre({{"RIZ"}}, c.paiements)), c.gardes);
    EXPECT_EQ(refus([&] { vendre({{"RIZ"}}, {{"CB", 6000}}); }),
              "Le montant reçu hors espèces dépasse le total du ticket : la monnaie ne se rend que sur des espèces.");
    // 5000 − 3749.99 leaves 1250.01, shown rounded. The thousands are parted by a narrow no-break
    // space, written as an escape because it can't be told from a plain space on screen.
    EXPECT_EQ(refus([&] { vendre({{"RIZ"}}, {{"ESP", 3749.99}}); }),
              "Il manque 1\u202F250 : un ticket est payé comptant, en totalité.");
    EXPECT_EQ(refus([&] { vendre({{"RIZ"}}, {{"CRED", 5000}}); }), "Mode de paiement « CRED » inconnu ou inactif.");
    verifier_la_caisse();
}

// The refusals come one after the other on the same session. The counts that follow would show a
// trace left by one of them.
TEST_P(Tickets, ce_qui_est_refuse_n_ecrit_rien) {
    article("RIZ", 1000, 2);
    article("LIBRE", 1000, 0, {{"vendre_en_negatif", 1}});
    ouvrir();
    EXPECT_EQ(refus([&] { vendre({}, std::string()); }), "Le ticket est vide.");
    // Either line alone could be served from a stock of 2. The two have to be added up, 2 + 1 = 3,
    // before they are compared with it.
    EXPECT_THAT(refus([&] { vendre({{"RIZ", 2}, {"RIZ", 1}}); }), HasSubstr("Stock insuffisant"));
    // `db.bloc` opens the transaction the sale must refuse. Inside one, a later rollback by the
    // caller would undo a ticket already handed to the customer.
    db.bloc([&] { EXPECT_EQ(refus([&] { vendre({{"RIZ"}}); }), "Une vente ne s'enregistre pas dans une transaction ouverte."); });
    option("pos_mode_facturation", "FACTURE");
    EXPECT_THAT(refus([&] { vendre({{"RIZ"}}); }), HasSubstr("Cette vente n'a pas de client"));
    // `verifier` runs the same checks without selling, so a missing customer is known before money
    // changes hands.
    EXPECT_THAT(refus([&] { tickets_service::verifier(db, session, "", PrixTicket(db, "").lignes({{"RIZ"}})); }),
                HasSubstr("Cette vente n'a pas de client"))
        << "before the client pays";
    EXPECT_EQ(nombre("tickets_pos") + nombre("mouvements_caisse"), 0);
    option("pos_mode_facturation", "TICKET");
    vendre({{"RIZ"}});
    // This is the second sale accepted, after several refusals, and its number is 2. The article
    // has no stock but may go below zero, so 5 can be sold.
    EXPECT_THAT(vendre({{"LIBRE", 5}}).numero(), testing::EndsWith("000002")) << "refusals spend no number";
    sessions_caisse::fermer(db, session);
    EXPECT_THAT(refus([&] { vendre({{"RIZ"}}); }), HasSubstr("n'est pas ouverte : ouvrez la caisse avant de vendre."));
    // A cancellation gives money back, so it needs an open till as much as a sale does.
    EXPECT_THAT(refus([&] { annuler(db, db.fetch_scalar("SELECT MIN(id) FROM tickets_pos").entier(), "Erreur"); }),
                HasSubstr("ouvrez la caisse pour pouvoir rendre l'argent"));
    connecter("issa");
    EXPECT_EQ(refus([&] { vendre({{"RIZ"}}); }), "Vous n'avez pas le droit de vendre au point de vente.");
}

// When the answer to a sale is lost, the till can't tell whether the ticket was written. It has to
// find it again, or the cashier would charge the customer twice.
TEST_P(Tickets, une_vente_dont_la_reponse_s_est_perdue_se_retrouve_une_fois) {
    article("SEL", 100, 10);
    ouvrir();
    vendre({{"SEL", 2}});
    // Created after a first sale and before the lost one. Three sales with the same basket
    // surround the question, so the content alone can't tell them apart and the number has to.
    VenteEnCours vente(db, *db.fetch_one("SELECT * FROM sessions_caisse WHERE id = ?", {session}));
    const Ticket perdu = vendre({{"SEL", 2}});
    vendre({{"SEL", 2}});  // by another till of this session
    const auto retrouve = vente.retrouver(db, perdu.numero());
    ASSERT_TRUE(retrouve);
    EXPECT_EQ(retrouve->texte("numero"), perdu.numero());
    EXPECT_FALSE(vente.retrouver(db, "TIC-PERDU"));
    annuler(db, perdu.id(), "Le client est revenu");
    EXPECT_FALSE(vente.retrouver(db, perdu.numero())) << "it sold nothing";

    // The cashier closes the till, and comes back.
    const Row ouverte = *db.fetch_one("SELECT * FROM sessions_caisse WHERE id = ?", {session});
    Ticket vendu;
    {
        VenteEnCours avant(db, ouverte);
        vendu = vendre({{"SEL", 3}});
        // The basket is kept with the number of the ticket that sold it. The end of this block
        // stands for the till being closed before it heard that the sale went through.
        avant.garder({{"SEL", 3}}, "", vendu.numero());
    }
    VenteEnCours apres(db, ouverte);
    // The basket isn't offered again as an unfinished sale, since its number leads to a real
    // ticket. The cashier is told of that ticket instead, one time: the second question gets no
    // answer.
    EXPECT_FALSE(apres.interrompue(db, ouverte["caisse_id"]));
    const auto dite = apres.vendue_avant_l_arret(db, ouverte["caisse_id"]);
    ASSERT_TRUE(dite);
    EXPECT_EQ(dite->texte("numero"), vendu.numero());
    EXPECT_FALSE(apres.vendue_avant_l_arret(db, ouverte["caisse_id"]));
}

TEST_P(Tickets, un_panier_mis_de_cote_se_reprend_une_fois) {
    article("RIZ", 1000, 10);
    ouvrir();
    // A fractional quantity, a discount of zero and a price set by hand: details that a careless
    // save would lose. The recalled basket is compared whole with this one.
    const Panier panier = {{.article_code = "RIZ", .quantite = 2.5}, {.article_code = "RIZ", .remise = 0, .prix_ttc = 900}};
    const auto attente = tickets_attente::mettre(db, {.session_id = session, .panier = panier, .client_code = "BINTA"});
    tickets_attente::mettre(db, {.session_id = session, .panier = panier, .libelle = std::string(150, 'x')});
    ASSERT_EQ(tickets_attente::lister(db, session).size(), 2u);
    // Without a label, the basket shows the name of its customer. The label of 150 letters is cut
    // to 100 instead of being refused.
    EXPECT_EQ(tickets_attente::lister(db, session)[0].libelle, "Binta");
    EXPECT_EQ(tickets_attente::lister(db, session)[1].libelle.size(), 100u);
    EXPECT_EQ(refus([&] { tickets_attente::mettre(db, {.session_id = session, .panier = {{"RIZ", 0}}}); }),
              "La quantité doit être supérieure à zéro.");
    const auto rappel = tickets_attente::rappeler(db, attente, session);
    EXPECT_EQ(rappel.panier, panier);
    EXPECT_EQ(rappel.client_code, "BINTA");
    // Recalling takes the basket off the list, so two tills can't both sell it.
    EXPECT_THAT(refus([&] { tickets_attente::rappeler(db, attente, session); }), HasSubstr("n'existe plus"));
    sessions_caisse::fermer(db, session);
    // The basket that was never recalled goes when the session closes.
    EXPECT_EQ(nombre("tickets_attente_pos"), 0);
}

// Goods can come back by a cancellation or by a return, and the two must not add up. The stock
// goes 100 → 90 with the three sales, 92 after the first cancellation, then 95, 97 and 100.
TEST_P(Tickets, ce_qu_un_ticket_a_vendu_ne_revient_qu_une_fois) {
    article("RIZ", 1000, 100);
    option("pos_client_comptoir_code", "COMPTOIR");
    ouvrir(50000);
    const Ticket annule = vendre({{"RIZ", 2}}), ticket = vendre({{"RIZ", 5}}), binta = vendre({{"RIZ", 3}}, "BINTA");
    // `provenances` says which ticket the goods come from. Left empty, the return is refused when
    // a ticket could be the source, and the message names it so that the user can choose.
    const auto rendre = [&](const char* client, double quantite, const std::map<std::string, bool>& provenances) {
        auto retour = recu("RETOUR_VENTE", {{{"article_code", "RIZ"}, {"quantite", quantite}}});
        retour.entete.mettre("tiers_code", client);
        retour.accord.provenances = provenances;
        return documents_recus::enregistrer(db, retour).document.entete.texte("numero");
    };
    annuler(db, annule.id(), "Erreur");
    // The ticket sold without a customer counts as one of the counter customer. The cancelled
    // ticket and the one of Binta must not be proposed.
    EXPECT_THAT(refus([&] { rendre("COMPTOIR", 5, {}); }),
                AllOf(HasSubstr(ticket.numero()), Not(HasSubstr(annule.numero())), Not(HasSubstr(binta.numero()))));
    EXPECT_THAT(refus([&] { rendre("COMPTOIR", 2, {{annule.numero(), true}}); }), HasSubstr("est annulé"));
    EXPECT_THAT(refus([&] { rendre("COMPTOIR", 2, {{binta.numero(), true}}); }), HasSubstr("ne vient pas de"));

    EXPECT_THAT(refus([&] { rendre("COMPTOIR", 9, {{ticket.numero(), true}}); }), HasSubstr("Il ne reste que 5"));
    // The refused returns above must not leave the invoice of the ticket behind them. It is made
    // in the same act as the return that succeeds.
    EXPECT_TRUE(tickets_service::lire(db, ticket.id()).entete.est_vide("facture_numero")) << "its invoice comes with its return";
    Ensemble::ecrire(db, [&] { return rendre("COMPTOIR", 3, {{ticket.numero(), true}}); });  // as a phone does
    EXPECT_EQ(stock("RIZ"), 95);
    // From the first return on, the ticket has an invoice and can't be cancelled any more.
    // Otherwise the 5 units would come back on top of the 3 already returned.
    EXPECT_THAT(refus([&] { annuler(db, ticket.id(), "Erreur"); }), HasSubstr("est facturé"));
    EXPECT_THAT(refus([&] { rendre("COMPTOIR", 3, {{ticket.numero(), true}}); }), HasSubstr("Il ne reste que 2"));
    // The number is given in lower case and still finds its ticket. With these 2 the 5 units sold
    // are back, so a further return is refused, even without naming a ticket.
    rendre("COMPTOIR", 2, {{minuscules(ticket.numero()), true}});
    EXPECT_EQ(stock("RIZ"), 97);
    EXPECT_THAT(refus([&] { rendre("COMPTOIR", 1, {}); }), HasSubstr("déjà été rendu"));

    // Here the cancellation comes first, and it is the return that must be refused.
    annuler(db, binta.id(), "Erreur");
    EXPECT_THAT(refus([&] { rendre("BINTA", 3, {}); }), HasSubstr("déjà été rendu"));
    EXPECT_EQ(stock("RIZ"), 100);
    verifier_la_caisse();
}

TEST_P(Tickets, un_kit_rend_ce_qu_il_avait_pris) {
    article("LAMPE", 500, 10);
    article("SEL", 100, 10);
    kit("COFFRET", 2000, {{.code = "LAMPE", .quantite = 2}, {.code = "SEL"}});
    ouvrir();
    const Ticket ticket = vendre({{"COFFRET", 3}, {"SEL", 1}}, "BINTA");
    // The recipe changes after the sale: 5 SEL and no lamp. Returning 2 boxes must give back what
    // they took on the day, 4 lamps and 2 SEL, so each stock goes to 8. With the new recipe 10 SEL
    // would come back and no lamp.
    articles_composes_service::enregistrer_composition(db, "COFFRET", {{.code = "SEL", .quantite = 5}});
    auto retour = recu("RETOUR_VENTE", {{{"article_code", "COFFRET"}, {"quantite", 2}}});
    retour.accord.provenances = {{ticket.numero(), true}};
    documents_recus::enregistrer(db, retour);
    EXPECT_EQ(stock("LAMPE"), 8);
    EXPECT_EQ(stock("SEL"), 8);
}

// Prices with odd cents and fractional quantities make rounding gaps likely. The invoice must
// still come to the total already paid at the till.
TEST_P(Tickets, une_facture_vaut_ses_tickets_au_dernier_centime) {
    Panier panier;
    for (int i = 0; i < 20; ++i) {
        article("A" + std::to_string(i), 83.86 + 7.77 * i, 100);
        // The remainder is taken before the product, so the quantities go round 1, 1.35 and 1.7.
        panier.push_back({"A" + std::to_string(i), 1 + i % 3 * 0.35});
    }
    ouvrir();
    const Ticket un = vendre(panier, {{"CB", totaux(PrixTicket(db, "BINTA").lignes(panier)).total_ttc}}, "BINTA"),
                 deux = vendre({{"A0", 2}, {"A0"}}, {{"CB", 100}, {"ESP", 5000}});
    // The same ticket is given twice and must be invoiced once. The total compared just below
    // would be doubled otherwise.
    const std::string facture = factures_tickets::facturer(db, {un.id(), un.id()}).front();
    EXPECT_EQ(entete(facture).reel("total_ttc"), un.entete.reel("total_ttc"));
    EXPECT_EQ(entete(facture).texte("tiers_nom") + " " + entete(facture).texte("statut"), "Binta REGLE");
    // One A0 left with the first ticket and three with the second: 100 − 4. The invoice doesn't
    // take them out a second time.
    EXPECT_EQ(stock("A0"), 96);
    // One ticket already invoiced refuses the whole request. The other one stays free, as it is
    // invoiced a few lines further on.
    EXPECT_EQ(refus([&] { factures_tickets::facturer(db, {deux.id(), un.id()}); }),
              "Le ticket " + un.numero() + " est déjà facturé (" + facture + ").");
    EXPECT_THAT(refus([&] { annuler(db, un.id(), "Erreur"); }), HasSubstr("il se corrige par un avoir"));
    EXPECT_THAT(refus([&] { documents_service::supprimer(db, facture); }), HasSubstr("elle se corrige par un avoir"));
    EXPECT_THAT(refus([&] { factures_tickets::facturer(db, {deux.id()}); }), HasSubstr("Cette vente n'a pas de client"));
    const std::string autre = factures_tickets::facturer(db, {deux.id()}, "COMPTOIR").front();
    EXPECT_THAT(lignes(autre), ElementsAre("A0 × 3"));
    // One allocation for the card and one for the cash, so the invoice keeps how the ticket was
    // paid.
    EXPECT_EQ(db.table("affectations_reglements").where("document_numero", "=", autre).count(), 2);
    EXPECT_EQ(tiroir(), deux.entete.reel("total_ttc") - 100);
    EXPECT_EQ(especes(), tiroir());
    // A free copy is a new sale and not that of the ticket, so it must not carry over the subject
    // of the invoice.
    EXPECT_TRUE(entete(documents_service::dupliquer(db, autre, "FACTURE_VENTE", {.liee = false})).est_vide("objet"));

    // It stays what was sold, even once its payment is cancelled. Cash came with the ticket, and doesn't go without it.
    const auto annuler_le_paiement = [&](const std::string& de) {
        for (const Row& paye : db.table("affectations_reglements").where("document_numero", "=", de).order_by("id", "DESC").get())
            reglements_service::annuler(db, paye.texte("reglement_numero"), "Sans provision");
    };
    EXPECT_THAT(refus([&] { annuler_le_paiement(autre); }), HasSubstr("a été reçu à la caisse"));
    // The first ticket was paid by card, so this payment can be cancelled. The invoice is then
    // unpaid, but its lines stay locked because the goods were sold at the till.
    annuler_le_paiement(facture);
    DocumentEnCours piece(db, entete(facture));
    piece.poser(piece.ligne("A0"));
    EXPECT_THAT(refus([&] { piece.enregistrer(); }), HasSubstr("elle se corrige par un avoir"));
    // Paid again, this time in cash and outside a ticket. The invoice goes back to paid, and the
    // final check has to accept both kinds of cash.
    reglements_service::regler(
        db, reglements_service::ENCAISSEMENT,
        {.tiers_code = "BINTA", .montant = un.entete.reel("total_ttc"), .mode_code = "ESP", .facture_numero = facture});
    EXPECT_EQ(entete(facture).texte("statut"), "REGLE");
    verifier_la_caisse();
}

TEST_P(Tickets, une_journee_se_facture_a_la_cloture) {
    article("RIZ", 1000, 100);
    option("taxe_defaut_vente", nullptr);
    creer(CLIENTS, {{"code", "KOFI"}, {"raison_sociale", "Kofi"}});
    option("pos_mode_facturation", "RECAP");
    ouvrir(100);
    vendre({{"RIZ"}}, "BINTA");
    vendre({{"RIZ", 2}});
    annuler(db, vendre({{"RIZ", 9}}).id(), "Erreur");
    vendre({{"RIZ", 3}}, "KOFI");
    vendre({{"RIZ", 4}}, "BINTA");
    tickets_attente::mettre(db, {.session_id = session, .panier = {{"RIZ"}}});
    // One sale without a customer blocks the whole closing. The two counts that follow show that
    // no invoice was written and that the waiting basket was kept, so the closing can be tried
    // again.
    EXPECT_THAT(refus([&] { sessions_caisse::cloturer(db, session); }), HasSubstr("Cette vente n'a pas de client"));
    EXPECT_EQ(nombre("entetes_documents"), 0);
    EXPECT_EQ(nombre("tickets_attente_pos"), 1);

    facturer("RECAP");
    // The float of 100 plus 1000 + 2000 + 3000 + 4000 of sales. The 9000 cancelled is out of the
    // drawer again, hence no gap.
    sessions_caisse::cloturer(db, session, {.especes = 10100});
    std::vector<std::string> factures;
    for (const Row& f : db.table("entetes_documents").order_by("id").get())
        factures.push_back(f.texte("tiers_nom") + " " + nombre_en_texte(f.reel("total_ttc")));
    // One invoice for each customer, in the order of their first sale of the day: the two tickets
    // of Binta, 1000 and 4000, make one of 5000.
    EXPECT_THAT(factures, ElementsAre("Binta 5000", "Client comptoir 2000", "Kofi 3000"));
    const auto z = rapport_caisse::rapport(db, session);
    EXPECT_EQ(z.numero_z, 1);
    EXPECT_EQ(z.nombre, 4);
    EXPECT_EQ(z.montant_annule, 9000);
    EXPECT_EQ(z.cumul_ttc, 10000);
    EXPECT_EQ(z.especes_ventes - z.especes_rendues, 10000);
    EXPECT_EQ(z.ecart, 0);
    EXPECT_EQ(z.factures.size(), 3u);
    verifier_la_caisse();

    ouvrir();
    vendre({{"RIZ", 5}});
    // A report on a session still open isn't a Z, yet its running total already adds the sales
    // under way: 10000 + 5000. The cash expected starts from the 10100 left in the drawer.
    const auto x = rapport_caisse::rapport(db, session);
    EXPECT_FALSE(x.est_z());
    EXPECT_EQ(x.cumul_precedent, 10000);
    EXPECT_EQ(x.cumul_ttc, 15000);
    EXPECT_EQ(x.especes_attendues, 15100);
    EXPECT_EQ(x.autres_mouvements(), 0);
    sessions_caisse::enregistrer(db, session, {.type = sessions_caisse::SORTIE, .montant = 2000, .libelle = "Eau"});
    EXPECT_EQ(rapport_caisse::resume(db, session).autres_mouvements(), -2000) << "or the drawer doesn't add up";
    const auto erreur = sessions_caisse::enregistrer(db, session, {.montant = 100000, .libelle = "Monnaie"});
    // The correction takes 90000 back by an exit and leaves the wrong entry in place. Exits
    // therefore come to 2000 + 90000, and the part due to the correction is given apart.
    sessions_caisse::corriger(db, erreur, 90000);
    const auto corrige = rapport_caisse::rapport(db, session);
    EXPECT_EQ(corrige.autres_sorties, 92000);
    EXPECT_EQ(corrige.corrige, 90000);

    // Others go on selling while the register closes.
    auto factures_du_jour = factures_tickets::preparer_session(db, session);
    vendre({{"RIZ"}});
    EXPECT_TRUE(factures_tickets::completer(db, session, factures_du_jour));
    EXPECT_EQ(factures_du_jour.front().parts.front().montant, 6000);
    vendre({{"RIZ"}}, {{"CB", 1000}});
    // The card is new to this session, so the prepared invoices hold nothing for it. The answer is
    // false, and the caller can't close with what was prepared.
    EXPECT_FALSE(factures_tickets::completer(db, session, factures_du_jour)) << "this payment has no number";
}

TEST_P(Tickets, une_vente_se_facture_au_jour_de_son_ticket) {
    article("RIZ", 1000, 100);
    option("taxe_defaut_vente", nullptr);
    facturer("RECAP");
    ouvrir();
    const Ticket saint_sylvestre = vendre({{"RIZ"}});
    // The ticket is moved to the past directly in its table, as the tests have no other way to
    // sell on another day.
    db.update("tickets_pos", {{"date_ticket", "2025-12-31 21:00:00"}}, "id = ?", {saint_sylvestre.id()});
    vendre({{"RIZ", 2}});
    // One closing, but two invoices for the same customer: the day of the ticket parts them. The
    // payment follows the same date, or the money would fall in another year than the sale.
    sessions_caisse::cloturer(db, session);  // the next morning
    std::vector<std::string> factures;
    for (const Row& f : db.fetch_all("SELECT f.date_document, f.total_ttc, r.date_reglement FROM entetes_documents f"
                                     " JOIN affectations_reglements a ON a.document_numero = f.numero"
                                     " JOIN reglements r ON r.numero = a.reglement_numero ORDER BY f.date_document"))
        factures.push_back(f.texte("date_document") + " " + f.texte("date_reglement") + " " +
                           nombre_en_texte(f.reel("total_ttc")));
    // Today is asked of the database server, whose clock may not be that of the machine running
    // the test.
    const std::string jour = db.maintenant_serveur().substr(0, 10);
    EXPECT_THAT(factures, ElementsAre("2025-12-31 2025-12-31 1000", jour + " " + jour + " 2000"));
    verifier_la_caisse();
}

TEST_P(Tickets, plusieurs_soirs_font_plusieurs_factures) {
    article("RIZ", 1000, 100);
    option("taxe_defaut_vente", nullptr);
    ouvrir();
    std::vector<std::int64_t> ids;
    // Three evenings with two sales at the counter around one to Binta. Nine tickets thus give six
    // invoices, the two counter sales of an evening being joined even though another customer came
    // between them.
    for (const char* jour : {"2025-12-30", "2025-12-31", "2026-01-02"})
        for (const char* client : {"", "BINTA", ""}) {
            ids.push_back(vendre({{"RIZ"}}, client).id());
            db.update("tickets_pos", {{"date_ticket", jour + std::string(" 21:00:00")}}, "id = ?", {ids.back()});
        }
    EXPECT_THAT(factures_tickets::facturer(db, ids, "COMPTOIR"), testing::SizeIs(6));
    std::vector<std::string> factures;
    for (const Row& f :
         db.fetch_all("SELECT date_document, tiers_nom, total_ttc FROM entetes_documents ORDER BY date_document, total_ttc"))
        factures.push_back(f.texte("date_document") + " " + f.texte("tiers_nom") + " " + nombre_en_texte(f.reel("total_ttc")));
    EXPECT_THAT(factures,
                ElementsAre("2025-12-30 Binta 1000", "2025-12-30 Client comptoir 2000", "2025-12-31 Binta 1000",
                            "2025-12-31 Client comptoir 2000", "2026-01-02 Binta 1000", "2026-01-02 Client comptoir 2000"));
    verifier_la_caisse();

    purge_service::purger(db, true);
    // Nine sales of 1000. After the purge the cash must not be counted from both the tickets and
    // the payments of their invoices.
    EXPECT_EQ(especes(), 9000) << "counted once";
    EXPECT_EQ(tiroir(), 9000);
    verifier_la_caisse();
}

TEST_P(Tickets, un_exercice_clos_garde_ses_tickets) {
    article("RIZ", 1000, 100);
    ouvrir();
    const Ticket ancien = vendre({{"RIZ"}}), present = vendre({{"RIZ"}});
    db.update("tickets_pos", {{"date_ticket", "2024-12-31 21:00:00"}}, "id = ?", {ancien.id()});
    // The closed year is created after the two sales, one of which has been moved to its last day.
    // The date of the ticket decides, not that of the cancellation.
    creer(
        EXERCICES_COMPTABLES,
        {{"code", "2024"}, {"libelle", "2024"}, {"date_debut", "2024-01-01"}, {"date_fin", "2024-12-31"}, {"statut", "CLOTURE"}});
    EXPECT_THAT(refus([&] { annuler(db, ancien.id(), "Erreur"); }), HasSubstr("est d'un exercice clôturé"));
    annuler(db, present.id(), "Erreur");
    verifier_la_caisse();
}

TEST_P(Tickets, ce_qui_fut_vendu_pour_essayer_s_en_va_en_toute_langue) {
    article("RIZ", 1000, 100);
    article("ESSAI", 1000, 100, {{"notes", "ESSAI"}});
    option("taxe_defaut_vente", nullptr);
    ouvrir();
    for (const char* langue : {"fr", "en", "zh"}) {
        // The language holds for one turn of the loop, so each pair of sales is written in another
        // one. What the removal looks for can't be a wording that changes with the language.
        const langues::Portee poste(langue);
        vendre({{"ESSAI"}});
        vendre({{"RIZ"}});
    }
    const ActeLibre acte;
    retrait_demo::retirer(db, "ESSAI");
    // The three sales of RIZ remain. The money of the trial article leaves the drawer and the cash
    // together, or the two would no longer agree.
    EXPECT_EQ(tiroir(), 3000);
    EXPECT_EQ(especes(), 3000);
}

// Two sessions close with the module off and get no Z at that time. The closing of the third must
// first number those two, otherwise it would take number 1 and its running total would lack their
// sales.
TEST_P(Tickets, les_z_suivent_l_ordre_des_clotures) {
    article("RIZ", 1000, 100);
    option("taxe_defaut_vente", nullptr);
    std::vector<std::int64_t> sessions;
    for (int i = 0; i < 3; ++i) {
        sessions.push_back(ouvrir());
        // The first session sells nothing and still takes a number. The next ones sell 1000 and
        // 2000, which gives running totals of 0, 1000 and 3000.
        if (i) vendre({{"RIZ", static_cast<double>(i)}});
        if (i < 2) option("module_pos_actif", 0);  // closed while nobody counted Z
        sessions_caisse::cloturer(db, session);
        option("module_pos_actif", 1);
    }
    EXPECT_EQ(nombre("z_caisse_pos"), 3);
    const struct {
        std::int64_t numero, tickets;
        double cumul;
    } attendus[] = {{1, 0, 0}, {2, 1, 1000}, {3, 1, 3000}};
    for (int i = 0; i < 3; ++i) {
        // Asked for again, a Z comes back with the number it already has. The count above shows
        // that the three rows were there before.
        const auto z = rapport_caisse::enregistrer_z(db, sessions[i]);
        EXPECT_EQ(z->numero, attendus[i].numero);
        EXPECT_EQ(z->nb_tickets, attendus[i].tickets);
        EXPECT_EQ(z->cumul_ttc, attendus[i].cumul);
    }
}

TEST_P(Tickets, les_anciens_z_s_ecrivent_peu_a_peu_avant_la_prochaine_cloture) {
    article("RIZ", 1000, 100);
    option("taxe_defaut_vente", nullptr);
    // With 0 the session is closed without a Z, as an old one would be. The module is switched on
    // again right after, so the next call starts from the same state.
    const auto clore = [&](int comptes) {
        ouvrir();
        vendre({{"RIZ"}});
        option("module_pos_actif", comptes);
        sessions_caisse::cloturer(db, session);
        option("module_pos_actif", 1);
    };
    for (int i = 0; i < 3; ++i) clore(0);
    const auto continuer = [&](int fois) {
        // The callback says whether to go on: it answers yes `fois` times, then no. The lambda is
        // mutable because it counts down in its own copy.
        rapport_caisse::numeroter_les_anciennes(db, [fois]() mutable { return fois-- > 0; });
        return nombre("z_caisse_pos");
    };
    EXPECT_EQ(continuer(0), 0);
    // A refusal at once writes nothing, while a single yes brings two. The next call takes up the
    // work where it stopped, and a further one finds nothing to add.
    EXPECT_EQ(continuer(1), 2);
    EXPECT_EQ(continuer(9), 3);
    EXPECT_EQ(continuer(9), 3);
    clore(1);
    // The numbering goes on after the three caught up: number 4, with 4 × 1000 as the running
    // total.
    EXPECT_EQ(rapport_caisse::enregistrer_z(db, session)->numero, 4);
    EXPECT_EQ(rapport_caisse::enregistrer_z(db, session)->cumul_ttc, 4000);
}

TEST_P(Tickets, le_journal_compte_une_annulation_a_son_jour) {
    article("RIZ", 1000, 100);
    option("taxe_defaut_vente", nullptr);
    ouvrir(500);
    const Ticket hier = vendre({{"RIZ", 2}}, {{"CB", 500}, {"ESP", 1500}}, "BINTA");
    // The last second of the day, to check that the end of the period is included. The
    // cancellation that follows keeps today's date.
    db.update("tickets_pos", {{"date_ticket", "2026-03-01 23:59:59"}}, "id = ?", {hier.id()});
    annuler(db, hier.id(), "Erreur");
    vendre({{"RIZ"}});
    sessions_caisse::fermer(db, session, {.especes = 1500});
    const auto premier = journal_pos::lire(db, {.debut = "2026-03-01"});
    ASSERT_EQ(premier.operations.size(), 1u);
    EXPECT_EQ(premier.operations[0].detail, "Carte bancaire, Espèces — Binta");
    // The day of the sale keeps its 2000 although the ticket has been cancelled since. The
    // cancellation weighs on today instead: 1000 − 2000 = −1000.
    EXPECT_EQ(premier.net, 2000);
    EXPECT_THAT(premier.par_mode, IsEmpty());
    const auto jour = journal_pos::lire(db, {.caisse_id = caisse});
    std::vector<std::string> operations;
    for (const auto& o : jour.operations)
        operations.push_back(journal_pos::libelle(o.genre) + " " + nombre_en_texte(o.montant.value_or(o.solde.value_or(0))));
    EXPECT_THAT(operations, testing::UnorderedElementsAre("Ouverture 500", "Annulation -2000", "Vente 1000", "Fermeture 1500"));
    EXPECT_EQ(jour.net, -1000);
    EXPECT_EQ(jour.par_caissier.front().montant, 1000);
    // The cancelled ticket is no longer waiting for an invoice, so its month doesn't show up
    // either.
    EXPECT_EQ(tickets_service::non_facturees(db).total_ttc, 1000);
    EXPECT_EQ(tickets_service::non_facturees_par_mois(db).size(), 1u);

    sessions_caisse::cloturer(db, session, {.especes = 1400});
    for (const auto& o : journal_pos::lire(db, {.caisse_id = caisse}).operations)
        if (o.genre == journal_pos::Genre::FERMETURE) {
            // The final count, 1400, differs from the 1500 given when the till was first closed.
            // The journal then shows no balance on that earlier line.
            EXPECT_FALSE(o.solde) << "what was counted at the close";
        }

    // The drawer was left with 1400 and is opened with 1000. The gap is noted at the opening, so
    // it falls on the night and not on the next cashier.
    ouvrir(1000);  // 400 are gone in the morning
    const auto operations_du_matin = journal_pos::lire(db, {.caisse_id = caisse}).operations;
    EXPECT_TRUE(std::ranges::any_of(operations_du_matin, [](const auto& o) { return o.detail == "Écart à l'ouverture : -400"; }));
}

// Two stations try the same act at the same moment. One must succeed and the other get the
// ordinary refusal, not a database error or a second success.
TEST_P(Tickets, de_deux_postes_un_seul_gagne) {
    article("RIZ", 1000, 1000);
    article("RARE", 1000);
    facturer("TICKET");
    const auto autre = base.ouvrir();
    const auto attente = [&] { return tickets_attente::mettre(db, {.session_id = session, .panier = {{"RIZ"}}}); };
    const auto ticket = [&] { return vendre({{"RIZ"}}).id(); };
    // `preparer` makes a fresh target for the round and gives its id, `acte` is what both stations
    // try on it, and `refus` is a piece of the message the loser must get.
    const struct {
        std::function<std::int64_t()> preparer;
        std::function<void(DatabaseWorker&, std::int64_t)> acte;
        const char* refus;
    } cas[] = {
        {ticket, [](DatabaseWorker& poste, std::int64_t id) { annuler(poste, id, "Erreur"); }, "déjà annulé"},
        {ticket, [](DatabaseWorker& poste, std::int64_t id) { factures_tickets::facturer(poste, {id}); }, "déjà facturé"},
        {attente, [&](DatabaseWorker& poste, std::int64_t id) { tickets_attente::rappeler(poste, id, session); },
         "n'existe plus"},
        {[&] {
             // One unit is added for each round and the winner takes it, so the next round starts
             // again from an empty stock.
             mouvements_service::creer_entree(db, {.article_code = "RARE", .depot_code = DEPOT, .quantite = 1});
             return session;
         },
         [](DatabaseWorker& poste, std::int64_t id) {
             tickets_service::encaisser(poste, {.session_id = id, .lignes = {{"RARE"}}, .paiements = {{"ESP", 5000}}});
         },
         "RARE"},
        {[&] { return session; }, [](DatabaseWorker& poste, std::int64_t id) { sessions_caisse::cloturer(poste, id); },
         "déjà clôturée"},
    };
    for (const auto& [preparer, acte, attendu] : cas)
        for (int fois = 0; fois < 5; ++fois) {
            // Opening is part of the round because the last case closes the session it works on.
            ouvrir();
            const std::int64_t id = preparer();
            // Both threads wait here until the other is ready. Without it the first could be done
            // before the second starts, and the race would not be tested.
            std::barrier depart(2);
            const auto faire = [&](DatabaseWorker& poste) {
                return refus([&] {
                    depart.arrive_and_wait();
                    acte(poste, id);
                });
            };
            // The session of the cashier is fetched on this thread, when the lambda is made, and
            // handed to the other one. The second station has its own connection, `autre`.
            auto second = std::async(std::launch::async, [&, &caissier = rbac()] {
                const SousSession pour(caissier);
                return faire(*autre);
            });
            // The order matters: a braced list is evaluated from left to right, so this thread
            // reaches the barrier before it waits for the other. With `get()` first, both would
            // wait for ever.
            const std::string refus[] = {faire(db), second.get()};
            // The two booleans are added up: 1 means one success and one refusal, 2 that both went
            // through, 0 that both were refused.
            EXPECT_EQ(refus[0].empty() + refus[1].empty(), 1) << attendu << " : " << refus[0] << " | " << refus[1];
            EXPECT_THAT(refus[0] + refus[1], HasSubstr(attendu));
        }
    verifier_la_caisse();
}

TEST_P(Tickets, plusieurs_postes_ne_faussent_ni_la_caisse_ni_le_stock) {
    article("RIZ", 1000, 60);
    article("LAMPE", 500, 60);
    // Each kit takes 4 SEL, so 50 are used up after 12 kits. This article may go below zero while
    // the others may not, and its price with cents puts the rounding to the test.
    article("SEL", 333.33, 50, {{"vendre_en_negatif", 1}});
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 30, "2999-01-31");
    kit("COFFRET", 2000, {{.code = "LAMPE"}, {.code = "SEL", .quantite = 4}});
    facturer("RECAP");
    travailler_ensemble(base, "encaisser");
    verifier_la_caisse();
}
