// Questions that no subject of the catalogue knows are answered by the lists of the base.

#include "services/assistant/assistant.h"

#include "base/textes.h"
#include "services/assistant/boutique_de_test.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// Three invoices, of which one is cancelled and one half paid, and an order that waits.
class ListesComptees : public BoutiqueDeTest {
protected:
    // Runs before every test of the suite, on top of the clients and articles of BoutiqueDeTest,
    // so the totals expected below follow from these rows. Changing an amount, a status or a
    // quantity here moves figures in many tests at once.
    ListesComptees() {
        // The paid amount is derived as ttc minus reste so that the three amounts agree: F-2 gets
        // 60000 - 20000 = 40000 paid. Every piece has the same date and the same client, which is
        // why the questions speak of March 2024.
        const auto piece = [&](const char* numero, const char* type, const char* statut, double ttc, double reste) {
            // The id is looked up by the code C2, since ids are given by the base. That client
            // must exist before the first piece is written.
            db.insert("entetes_documents", {{"numero", numero},
                                            {"type_document", type},
                                            {"statut", statut},
                                            {"sens", "VENTE"},
                                            {"date_document", "2024-03-05"},
                                            {"tiers_type", "CLIENT"},
                                            {"tiers_id", db.fetch_scalar("SELECT id FROM clients WHERE code = 'C2'")},
                                            {"tiers_nom", "Boutique Soleil"},
                                            {"total_ttc", ttc},
                                            {"montant_regle", ttc - reste},
                                            {"montant_restant", reste}});
        };
        // F-1 and F-2 make 210 000 in all, of which 20 000 is still owed.
        piece("F-1", "FACTURE_VENTE", "REGLE", 150000, 0);
        piece("F-2", "FACTURE_VENTE", "PARTIEL", 60000, 20000);
        // Cancelled but with its whole amount still open: if it were counted, the unpaid total
        // would be 25 000 instead of 20 000 and the number of invoices 3 instead of 2.
        piece("F-3", "FACTURE_VENTE", "ANNULE", 5000, 5000);
        // The two orders add up to 100 000 for one client while neither passes 95 000 alone. This
        // tells a limit on the client's total from a limit on a single order.
        piece("BC-1", "BON_COMMANDE_CLI", "VALIDE", 90000, 90000);
        piece("BC-2", "BON_COMMANDE_CLI", "VALIDE", 10000, 10000);
        // BC-1 keeps 5 - 2 = 3 pieces to deliver and BC-2 keeps 5 - 5 = 0, so a single order waits
        // although both have the status VALIDE. The first element spells out std::pair to give the
        // list its type; the bare braces after it convert to that type.
        for (const auto& [numero, livre] : {std::pair{"BC-1", 2}, {"BC-2", 5}})  // the second one has left whole
            creer(LIGNES_DOCUMENTS, {{"document_numero", numero},
                                     {"numero_ligne", 1},
                                     {"type_ligne", "ARTICLE"},
                                     {"article_code", "A1"},
                                     {"designation", "Savon"},
                                     {"quantite_commandee", 5},
                                     {"quantite_livree", livre}});
        // The town and the tax number are set on C2 alone, so a question about Mouila must come
        // down to this client and its pieces.
        db.execute("UPDATE clients SET ville = 'Mouila', numero_contribuable = 'NIF7' WHERE code = 'C2'");
    }

    // Asks one question as the next turn of a conversation: the context of the last answer goes in
    // and the new one is kept. Two calls in a row are therefore a question and its follow-up,
    // unless the test empties contexte in between.
    std::string demander(std::string_view question) {
        const assistant::Reponse reponse = assistant::demander(db, question, contexte);
        // Stored even when a test ignores the text, because the follow-up tests call this just to
        // set the scene.
        contexte = reponse.contexte;
        // The separator affichage::FINE becomes a plain space, so expected amounts can be typed as
        // "20 000" and compared as substrings.
        return remplacer(reponse.texte, affichage::FINE, " ");
    }
    // Starts empty for each test, as GoogleTest builds a new fixture object each time. Within a
    // test, assigning {} starts a new conversation.
    assistant::Contexte contexte;
};
SUR_CHAQUE_MOTEUR(ListesComptees);

}  // namespace

TEST_P(ListesComptees, les_bons_se_disent_factures_ou_non) {
    // Turns the three invoices into delivery notes, with F-1 marked as invoiced and F-2 and F-3
    // not. F-3 is still cancelled, so the notes left to invoice are F-2 alone, hence 1 and not 2.
    // The LIKE pattern leaves the orders BC-1 and BC-2 as they are.
    db.execute(
        "UPDATE entetes_documents SET type_document = 'BON_LIVRAISON_CLI', deja_facture = CASE numero WHEN 'F-1' THEN 1"
        " ELSE 0 END WHERE numero LIKE 'F-%'");
    // Four wordings for two states: the count of notes already invoiced, and the ones that are
    // not, told once by number and twice as a count.
    for (const auto& [question, reponse] : {
             std::pair{"combien de bons de livraison déjà facturés", "déjà facturés : 1"},
             {"quels bons de livraison restent à facturer", "à facturer : F-2"},
             {"les bons de livraison pas encore facturés", "à facturer : 1"},
             {"les bons de livraison sans facture", "à facturer : 1"},
         }) {
        // Without this the question would be read as a follow-up to the one before, and the result
        // would depend on the order of the rows.
        contexte = {};
        EXPECT_THAT(demander(question), HasSubstr(reponse)) << question;
    }
}

// Quantities are added up over the order lines of an article. To deliver: (5 - 2) + (5 - 5) = 3.
// Ordered: 5 + 5 = 10, whatever has already left.
TEST_P(ListesComptees, ce_qui_est_commande_se_dit_article_par_article) {
    for (const auto& [question, reponse] : {
             // The lines carry the short designation "Savon", yet the answer shows the full name
             // of article A1. In the last row "0 sur 3" sets the stock, which this test leaves
             // empty, against the 3 pieces still to deliver.
             std::pair{"qu'est-ce qu'on doit livrer à Boutique Soleil", "Savon de ménage 200 g — à livrer : 3"},
             {"combien de savon commandé par les clients", "Boutique Soleil — Quantité commandée : 10"},
             {"qu'est-ce qui doit arriver", "Articles commandés aux fournisseurs à recevoir : rien."},
             {"je dois préparer quoi pour les commandes clients",
              "Il manque des marchandises :\n• Savon de ménage 200 g : 0 sur 3"},
         }) {
        contexte = {};
        EXPECT_THAT(demander(question), HasSubstr(reponse)) << question;
    }
}

// A till ticket has to count as a sale for the article and as a purchase for the client, though no
// invoice exists for it.
TEST_P(ListesComptees, ce_que_la_caisse_a_vendu_s_est_vendu) {
    creer(CAISSES, {{"code", "K"}, {"libelle", "Comptoir"}});
    // Switches the till module on in the options before the till rows are written and the
    // questions asked.
    db.execute("UPDATE options_logiciel SET module_pos_actif = 1");
    // Register, session, ticket and line are built in that order because each INSERT takes its
    // parent's id with a SELECT. If the parent table were empty, the statement would insert
    // nothing and raise no error.
    db.execute("INSERT INTO sessions_caisse (numero, caisse_id, caissier_login) SELECT 'S', id, 'patron' FROM caisses");
    db.execute(
        "INSERT INTO tickets_pos (numero, session_caisse_id, date_ticket, client_code, caissier_login)"
        " SELECT 'T', id, '2024-03-05 10:00:00', 'C3', 'patron' FROM sessions_caisse");
    // The line names article A1, which takes the soap out of the articles never sold.
    db.execute(
        "INSERT INTO lignes_tickets_pos (ticket_id, numero_ligne, article_code, designation)"
        " SELECT id, 1, 'A1', 'Savon' FROM tickets_pos");
    // With only the fixture, the same question about clients gives 5, as une_question_se_compose
    // expects. The ticket of C3 brings it down to 4, since C2 already has its invoices.
    for (const auto& [question, reponse] : {
             std::pair{"combien d'articles sans code barres jamais vendus", "jamais vendus : 4"},
             {"clients qui n'ont jamais rien acheté", "Clients sans aucun achat : 4"},
         }) {
        contexte = {};
        EXPECT_THAT(demander(question), HasSubstr(reponse)) << question;
    }
}

/// Remarks are left aside, whom they name isn't; a story that changes what is asked has no answer.
TEST_P(ListesComptees, une_question_se_trouve_dans_un_recit) {
    for (const auto& [question, reponse] : {
             // The pronoun "lui" stands for the client named in the remark before it, so the
             // remark can't simply be cut away. The 3 is what is left on BC-1.
             std::pair{"Boutique Soleil est là avec son camion. On doit lui livrer combien de savon ?", "à livrer : 3"},
             {"combien de factures annulées en mars 2024, je trouve ça bizarre", "Factures annulées de mars"},
             {"Bonjour chef. Commandes clients à livrer ?", "Commandes clients à livrer : 1"},
         }) {
        contexte = {};
        EXPECT_THAT(demander(question), HasSubstr(reponse)) << question;
    }
    // Here the answer must show no amount at all. The test looks for the currency, so any wording
    // of a refusal passes as long as no sum comes with it.
    for (const char* question :
         {"Mes clients qui sont fâchés et les autres, combien de factures ?", "La caisse a été fermée ? Lesquels manquent ?"}) {
        contexte = {};
        EXPECT_THAT(demander(question), Not(HasSubstr("FCFA"))) << question;
    }
}

// One row for each way of putting a question, checked on the part of the answer that shows how it
// was understood: the list chosen, the filter, the period or the figure. Rows share no state, so a
// new wording can be added anywhere.
TEST_P(ListesComptees, une_question_se_compose) {
    // A row checks a single substring. Where an answer has two parts to verify, the same question
    // stands twice, as for returns of clients and suppliers or for lots blocked or expired.
    for (const auto& [question, reponse] : {
             // Figures come from the fixture. Unpaid by town is 20 000, F-2 alone. Clients who
             // ordered for more than 95 000 gives 90 000 + 10 000 = 100 000, since the limit is on
             // the client's sum. Invoices above 100 000 by month gives 150 000: the limit picks
             // F-1 first, then the months are added up. The newline after "de mars 2024 : 1" ends
             // the number, so 10 or 15 would not match.
             std::pair{"combien de factures annulées en mars 2024", "Factures annulées de mars"},
             {"commandes clients à livrer", "Commandes clients à livrer : 1"},
             {"combien de commandes clients sans compter Kombelo", "sauf Kombelo SARL depuis le début : 2"},
             {"combien de commandes clients hors Boutique Soleil", "sauf Boutique Soleil depuis le début : 0"},
             {"NIF de Boutique Soleil", "NIF7"},
             {"dans quelle ville est Boutique Soleil", "Mouila"},
             {"combien de clients à Mouila", "Clients — « mouila » : 1"},
             {"clients qui n'ont jamais rien acheté", "Clients sans aucun achat : 5"},
             {"combien de depots on a", "Dépôts : "},
             {"livraisons pas encore parties", "Commandes clients à livrer : 1"},
             {"quel client attend du savon", "à livrer — Savon"},
             {"combien nous doivent les clients de Mouila", "reste à payer : 20 000"},
             {"quelle part des commandes clients est pour Mouila", "Soit 100"},
             {"qui a fait le dernier inventaire", "Inventaires : rien"},
             {"corrections de stock faites à la main en mars 2024", "saisies à la main de mars 2024"},
             {"combien d'articles ont un stock minimum", "Articles avec un stock minimum : 0"},
             {"retours aux fournisseurs en mars 2024", "Retours fournisseurs de mars"},
             {"solde du compte 521 au 31 mars 2024", "aucune écriture"},
             {"clients sans numéro de téléphone", "Clients sans téléphone : 6"},
             {"commandes clients en cours", "Commandes clients à livrer : 1"},
             {"salaires versés en espèces en mars 2024", "Paiements émis aux employés"},
             {"factures non réglées au 31 mars 2024", "Factures de vente non réglées le 31/03/2024 au soir"},
             {"factures non réglées au 30 avril 2024", "Factures de vente non réglées le 30/04/2024 au soir"},
             {"commandes clients non livrées au 31 mars 2024", "C'est leur état d'aujourd'hui"},
             {"on a assez de savon pour livrer BC-1", "Reste à livrer : 3 sur 5.\nIl manque"},
             {"facture FAC-2024-0012 en litige", "Je n'ai pas tenu compte de « litige »"},
             {"quels fournisseurs doivent encore livrer", "Articles commandés aux fournisseurs à recevoir : rien"},
             {"avoirs non remboursés", "Avoirs encore à rendre : 0"},
             {"le mois avec le plus de factures", "Factures de vente : Mars 2024 — Nombre : 2"},
             {"l'article le plus retourné", "Articles rendus par les clients"},
             {"factures avec remise", "Factures de vente avec une remise : 0"},
             {"total des salaires de base", "Employés, salaire de base : 0"},
             {"facture FAC-2024-9999", "Aucun document ne porte le numéro"},
             {"qui gagne plus de 300 000", "Employés de plus de 300 000"},
             {"sorties de caisse du 5 mars 2024", "Mouvements de caisse sorties du 05/03/2024 : 0"},
             {"sorties de caisse de mars 2024", "Mouvements de caisse sorties"},
             {"journal des ventes de mars 2024", "Factures de vente de mars"},
             {"primes versées en fin d'année", "Lignes des bulletins de primes payées de décembre"},
             {"lots bloqués ou périmés", "Lots en stock bloqués : 0"},
             {"retours clients et fournisseurs de mars 2024", "Retours clients de mars"},
             {"retours clients et fournisseurs de mars 2024", "Retours fournisseurs de mars"},
             {"lots bloqués ou périmés", "aucune date de péremption"},
             {"lots périmés et encore bons", "Lots en stock encore bons"},
             {"prix moyen pondéré du savon", "coût moyen pondéré HT"},
             {"dépenses de mars 2024 saisies par qui", "Dépenses de mars"},
             {"quels clients n'ont rien acheté en mars 2024", "Clients sans achat de mars"},
             {"quels articles je vends moins cher que je les achète", "à perte : rien"},
             {"factures de plus d'1 million en mars 2024", "de plus de 1 000 000"},
             {"marchandises rendues par les clients en mars 2024", "Articles rendus par les clients de mars"},
             {"qui était à la caisse le 5 mars 2024", "Sessions de caisse du 05/03/2024 : rien"},
             {"quels clients ont commandé pour plus de 95 000 francs", "Boutique Soleil — Montant TTC : 100 000"},
             {"quel mois a eu le plus de dépenses", "Dépenses : rien"},
             {"stock des articles de plus de 100 000 francs", "(prix de vente HT), en stock : 0"},
             {"qui a eu une remise en mars 2024", "Factures de vente de mars 2024, remises : rien"},
             {"factures avec une remise en mars 2024", "avec une remise de mars 2024 : 0"},
             {"articles vendus à plus de 500 francs", "(prix moyen HT)"},
             {"panier moyen par ville en mars 2024", "en moyenne par facture"},
             {"savon à moins de 5000 francs", "(prix de vente HT)"},
             {"quel client a le plus de factures impayées", "Boutique Soleil — Nombre : 1"},
             {"la première dépense de mars 2024", "Dépenses de mars 2024 : rien"},
             {"total des dépenses payées en mars 2024", "Dépenses entièrement réglées de mars"},
             {"à qui a-t-on payé en espèces en mars 2024", "Paiements émis — Espèces"},
             {"transferts du dépôt central vers le magasin du marché", "— Dépôt central, Magasin du marché"},
             {"transferts entre le dépôt central et le magasin du marché", "— Dépôt central, Magasin du marché"},
             {"lots entrés en mars 2024", "Lots entrés en stock de mars"},
             {"transferts envoyés par le dépôt central en mars 2024", "— Dépôt central de mars"},
             {"articles de plus d'un million en stock", "Articles de plus de 1 000 000"},
             {"qui a réservé du savon", "Boutique Soleil"},
             {"combien d'articles suivis en lot", "suivis par lots : 0"},
             {"commandes clients livrées à moitié", "livrées en partie : 1"},
             {"primes versées en mars 2024", "Lignes des bulletins de primes"},
             {"articles rendus aux fournisseurs en mars 2024", "Retours fournisseurs de mars"},
             {"combien de CDD et de CDI", "Employés : rien"},
             {"Global Import nous a livré quoi la dernière fois", "Achats — Global Import"},
             {"l'argent versé à la banque en mars 2024", "Versements à la banque de mars"},
             {"quels clients attendent du savon", "Boutique Soleil"},
             {"il y a un inventaire en cours", "Comptages de stock à valider"},
             {"numéro de lot du dernier arrivage de savon", "Lots entrés en stock — Savon de ménage 200 g"},
             {"transferts en cours", "Transferts entre dépôts en cours de route : 0"},
             {"transferts partis mais pas encore reçus", "Transferts entre dépôts en cours de route : 0"},
             {"liste des lots de savon", "Lots en stock — Savon de ménage 200 g"},
             {"marchandise cassée ou perdue en mars 2024", "Mouvements de stock pertes de mars"},
             {"stock maximum fixé pour le savon", "Savon de ménage 200 g"},
             {"règlements pas rattachés à une facture", "sur aucune facture : 0"},
             {"factures payées de plus de 100 000 francs en mars 2024", "de mars 2024 : 1\n"},
             {"les plus grosses remises de mars 2024", "remises : rien"},
             {"ventes de mars 2024 par dépôt", "Ventes de mars 2024 : rien"},
             {"quels salariés n'ont pas encore reçu leur paie", "Bulletins de paie non payés"},
             {"la plus grosse dépense de mars 2024", "Dépenses de mars 2024"},
             {"commandes clients de plus de 95 000 francs", "FCFA depuis le début : 0"},  // none of them, though both are
             {"le lot le plus ancien", "Lots entrés en stock encore en stock"},
             {"écart de caisse de mars 2024", "l'argent n'a pas été compté"},
             {"avec combien la caisse a été ouverte ce matin", "fond de caisse à l'ouverture : "},
             {"impôts payés en mars 2024", "aucun n'est du type"},
             {"la caisse est bonne aujourd'hui ?", "Sessions de caisse"},
             {"on a livré combien en mars 2024", "Bons de livraison de mars"},
             {"quels clients attendent leur marchandise", "Commandes clients à livrer"},
             {"articles qui coûtent moins de 5000", "(prix de vente HT)"},
             {"lots bloqués", "Lots en stock bloqués"},
             {"liste des paiements reçus en mars 2024", "Paiements reçus de mars"},
             {"qui a dépensé le plus en mars 2024", "Dépenses de mars"},
             {"on a payer koi en mars 2024", "Paiements émis de mars 2024"},
             {"clients de Mouila", "« mouila » : Boutique Soleil"},
             {"Savonnerie du Sud nous vend quoi", "Achats — Savonnerie du Sud"},
             {"clients qui ont payé par chèque en mars 2024", "Paiements reçus des clients — Chèque"},
             {"montant des factures non échues de Boutique Soleil", "pas encore échues — Boutique Soleil"},
             {"avances sur salaire pas encore remboursées", "n'a pas encore retenue"},
             {"c'est quoi notre numéro RCCM", "Votre société"},
             {"réceptions dont la facture n'est pas encore là", "Bons de réception à facturer"},
             {"on a trop de quoi, au-dessus du stock max", "aucun stock maximum n'est renseigné"},
             {"marge moyenne du magasin", "taux de marge : "},
             {"l'article le plus cher", "par prix de vente TTC, du plus grand au plus petit"},
             {"quel client achète plus", "« quel client n'achète plus ? »"},
             {"les gens paient plus en espèces ou en mobile money", "— Mobile money"},
             {"quel fournisseur est le plus cher", "Achats : rien"},
             {"dans quelle ville j'ai le plus de clients", "Mouila — "},
             {"quelle ville me doit le plus", "Mouila — Reste à payer"},
             {"clients de Mouila qui n'achètent plus", "Clients sans achat — « mouila »"},
             {"qu'est-ce qu'on doit livrer cette semaine", "sans livraison prévue"},
             {"factures de plus de 100 000 francs par mois en 2024", "de l'année 2024 : Mars 2024 — Montant TTC : 150 000"},
             {"l'exercice 2024 est clôturé ?", "Exercices comptables de l'année 2024"},
         }) {
        // Keeps the rows independent: a short question such as "lots bloqués" would otherwise
        // inherit the town, client or month of the row above.
        contexte = {};
        // Rows about today or this morning expect only words that don't depend on the clock, while
        // rows with a fixed result name a date or rest on the fixture. The question is printed on
        // failure, as the line number is the same for the whole table.
        EXPECT_THAT(demander(question), HasSubstr(reponse)) << question;
    }
}

TEST_P(ListesComptees, se_dit_dans_la_langue_de_l_ecran) {
    // A named object, so that it lives until the end of the test; a temporary would be gone before
    // the question is asked.
    const langues::Portee espagnol("es");
    // The question stays in French and the answer comes in Spanish, with its own punctuation: no
    // space before the colon. The 2 counts F-1 and F-2 without the cancelled F-3.
    EXPECT_THAT(demander("factures par client"), AllOf(HasSubstr("inicio: Boutique Soleil"), HasSubstr("Número: 2")));
}

TEST_P(ListesComptees, une_paie_en_brouillon_se_dit_et_le_mois_d_avant_est_celui_d_avant) {
    // Built from the year and month of today, because the questions say "last month" and fixed
    // dates would go stale.
    const Date jour = *Date::lire(aujourdhui()), ce_mois{jour.annee, jour.mois};
    // Writes one payslip, mois months away from the current one: -1 is last month, -2 the month
    // before. The number joins the employee's code and the start date, so it stays distinct for
    // two employees in one month and for one employee in two months.
    const auto bulletin = [&](const std::string& employe, int mois, const char* statut, double net) {
        const std::string debut = ce_mois.plus_mois(mois).texte();
        creer(BULLETINS_PAIE, {{"numero", employe + debut},
                               {"employe_code", employe},
                               {"periode_debut", debut},
                               {"periode_fin", debut},
                               {"statut", statut},
                               {"salaire_net", net}});
    };
    creer(EMPLOYES, {{"code", "E7"}, {"prenom", "Nafi"}, {"nom", "Sarr"}});
    creer(EMPLOYES, {{"code", "E8"}, {"prenom", "Ousmane"}, {"nom", "Ba"}});
    // The only payslip of E7 is a draft, while E8 has two paid ones with different amounts. This
    // separates "not yet valid" from "not the latest".
    bulletin("E7", -1, "BROUILLON", 70000);
    bulletin("E8", -1, "PAYE", 81000);
    bulletin("E8", -2, "PAYE", 80000);
    // StartsWith, because the draft state must be told before the figure and not as a note after
    // it.
    EXPECT_THAT(demander("net à payer de Nafi Sarr le mois dernier"), StartsWith("Bulletins de paie en brouillon — Sarr Nafi"));
    // The salary question has no paid slip to rest on, so the draft is reported apart, with its
    // count and its 70 000.
    EXPECT_THAT(demander("combien gagne Nafi Sarr"), HasSubstr("en brouillon, qui ne comptent pas encore : 1, pour 70 000"));
    // Adding both slips of E8 would give 161 000.
    EXPECT_THAT(demander("net à payer de Ousmane Ba"), HasSubstr("81 000")) << "his last one, and no sum";
    contexte = {};
    EXPECT_THAT(demander("salaire le plus élevé"), HasSubstr("81 000"));
    // "The month before" is counted from the month just told, not from today. The answer above was
    // last month's slip of 81 000, so this one must reach two months back, to 80 000. Counted from
    // today it would give 81 000 again.
    EXPECT_THAT(demander("le mois d'avant"), HasSubstr("80 000"));
    contexte = {};
    EXPECT_THAT(demander("montant de la dernière paie"), HasSubstr("81 000"));
    // Same rule when the first question asked for the latest pay without naming a month: the
    // follow-up must move off that slip.
    EXPECT_THAT(demander("et le mois d'avant"), Not(HasSubstr("81 000")));
}

// Returns carry the same article, quantity and amount as a sale, so only their type keeps them out
// of the sales.
TEST_P(ListesComptees, ce_qui_revient_n_est_ni_vendu_ni_vendu_a_perte) {
    // The sale below brings 900 / 5 = 180 a piece, above this cost of 100, so nothing is sold at a
    // loss.
    db.execute("UPDATE articles SET prix_achat_ht = 100 WHERE code = 'A1'");
    // The return is dated two months after the sale. If it passed for a sale, the last sale of
    // soap would be told as 05/04 instead of 05/02.
    for (const auto& [numero, type, jour] :
         {std::tuple{"F-9", "FACTURE_VENTE", "2024-02-05"}, {"R-9", "RETOUR_VENTE", "2024-04-05"}}) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", type},
                                        {"statut", "VALIDE"},
                                        {"sens", "VENTE"},
                                        {"date_document", jour},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_id", db.fetch_scalar("SELECT id FROM clients WHERE code = 'C2'")},
                                        {"tiers_nom", "Boutique Soleil"}});
        // The invoices of the fixture have no lines, so F-9 is the one invoice on which soap
        // appears.
        creer(LIGNES_DOCUMENTS, {{"document_numero", numero},
                                 {"numero_ligne", 1},
                                 {"type_ligne", "ARTICLE"},
                                 {"article_code", "A1"},
                                 {"designation", "Savon"},
                                 {"quantite_commandee", 5},
                                 {"quantite_livree", 5},
                                 {"total_ligne_ht", 900}});
    }
    EXPECT_THAT(demander("articles vendus en dessous de leur prix d'achat"), HasSubstr("à perte : rien"));
    contexte = {};
    // The orders for soap date from 05/03, later than F-9, and must not pass for a sale either.
    EXPECT_THAT(demander("quand a-t-on vendu du savon la dernière fois"),
                AllOf(HasSubstr("05/02/2024"), Not(HasSubstr("05/04/2024"))));
}

TEST_P(ListesComptees, le_moins_souvent_commence_par_le_plus_rare) {
    // Two expenses for rent against one for electricity, all of the same amount.
    for (const auto& [numero, categorie] : {std::pair{"D1", "LOYER"}, {"D2", "LOYER"}, {"D3", "ELECTR"}})
        db.insert("depenses", {{"numero", numero},
                               {"libelle", numero},
                               {"categorie_code", categorie},
                               {"date_depense", "2024-03-05"},
                               {"montant_ttc", 1000},
                               {"statut", "VALIDE"}});
    // The colon, line break and bullet in the expected text pin the category to the top of the
    // list; its name alone would also match further down. "Least" has to turn the order around,
    // not just be understood as "frequency".
    EXPECT_THAT(demander("dépenses les moins fréquentes de mars 2024"), HasSubstr(" :\n• Électricité"));
    EXPECT_THAT(demander("dépenses les plus fréquentes de mars 2024"), HasSubstr(" :\n• Loyer"));
}

TEST_P(ListesComptees, la_suite_prend_la_place_de_ce_qui_fut_dit) {
    // A chain in which each step needs the one before. F-2 is the partly paid invoice, with 20 000
    // left.
    EXPECT_THAT(demander("factures clients de mars 2024 payées en partie"), HasSubstr("20 000"));
    // The new status replaces the old one instead of being added to it; no invoice is both partly
    // paid and cancelled. That leaves F-3 and its 5 000.
    EXPECT_THAT(demander("et annulées"), HasSubstr("5 000"));
    EXPECT_THAT(demander("de quelle ville"), HasSubstr("Mouila"));
    contexte = {};
    demander("factures clients de plus de 50 000 francs en mars 2024");
    // Here the word narrows the list and the limit stays: above 50 000 there are F-1 and F-2, and
    // of these F-2 alone is unpaid.
    EXPECT_THAT(demander("impayées seulement"), HasSubstr("20 000"));
    demander("combien nous doivent les clients de Mouila");
    EXPECT_THAT(demander("le nombre de factures"), HasSubstr("20 000"));  // of those, and not of all
}

TEST_P(ListesComptees, la_suite_reste_a_ceux_qui_furent_choisis) {
    // None of these follow-ups names the town, so it has to come from the context. The opening
    // question is asked again for each one, which keeps them from feeding on one another.
    for (const char* suite : {"combien doivent", "combien d'impayés", "leurs factures"}) {
        contexte = {};
        demander("clients de Mouila");
        EXPECT_THAT(demander(suite), HasSubstr("« mouila »")) << suite;
    }
    // Follows the last turn of the loop on purpose, with the town still in the context. Expenses
    // can't be filtered by it, so the answer opens by saying that it covers the whole company.
    EXPECT_THAT(demander("et les dépenses"), StartsWith("Toute l'entreprise")) << "nobody tells them by town";
    contexte = {};
    demander("factures de plus de 1 000 francs");
    // The limit belonged to the invoices. It is dropped for the expenses, and the answer must say
    // so.
    EXPECT_THAT(demander("et les dépenses"), HasSubstr("Je n'ai pas tenu compte de « 1 000 »"));
    contexte = {};
    demander("stock du riz");
    EXPECT_THAT(demander("dans quel dépôt il y en a le plus"), HasSubstr("Riz")) << "and not of all goods";
}

TEST_P(ListesComptees, la_suite_qui_a_son_sujet_quitte_la_liste) {
    demander("commandes clients à livrer en mars 2024");
    // The list of orders to deliver is left but the month is kept, hence sales of March.
    EXPECT_THAT(demander("et les ventes"), StartsWith("Ventes de mars"));
    demander("commandes clients de Boutique Soleil");
    // Salaries have no client, so the one named before is let go and the answer says that it
    // speaks of the whole company.
    EXPECT_THAT(demander("et les salaires"), StartsWith("Toute l'entreprise"));
}

TEST_P(ListesComptees, la_suite_ne_change_ni_de_sujet_ni_de_personne) {
    for (const auto& [avant, suite, reponse] : {
             // The largest invoice is F-1, which is paid. Asked for the largest unpaid one, the
             // assistant must search the invoices again and find F-2 rather than filter the single
             // result it gave. Likewise the largest order of March is BC-1, at 90 000 against 10
             // 000.
             std::tuple{"la plus grosse facture de mars 2024", "et la plus grosse impayée", "• F-2 —"},
             {"factures non réglées de Boutique Soleil", "et les paiements", "Paiements reçus — Boutique Soleil"},
             {"mail de Boutique Soleil", "et son téléphone", "non renseigné"},
             {"commandes des clients en mars 2024", "la plus grosse", "• BC-1 —"},
             {"commandes clients de mars 2024", "quels articles", "Articles commandés par les clients"},
             {"commande BC-1", "il reste quoi à livrer", "Reste à livrer : 3"},
             {"paiements aux fournisseurs de mars 2024", "le plus gros paiement", "Paiements émis"},
             {"numéro de Boutique Soleil", "et sa ville", "Mouila"},
             {"combien de factures impayées à Mouila en mars 2024", "et chez les fournisseurs", "Factures d'achat non réglées"},
             {"clients de Mouila", "combien ils me doivent", "« mouila »"},
             {"factures fournisseurs de mars 2024", "non payées", "Factures d'achat non réglées"},
             {"factures impayées de plus de 50 000 francs en mars 2024", "la plus ancienne", "• F-2 —"},
             {"Boutique Soleil me doit combien", "c'est quelle facture", "non réglées — Boutique Soleil\n• F-2"},
             {"commandes clients à livrer en mars 2024", "lesquelles", "C-1"},
             {"commandes fournisseurs de mars 2024", "quels articles", "Articles commandés aux fournisseurs"},
             {"pertes de savon en mars 2024 par mois", "quel est le pire mois", "Mouvements de stock pertes"},
             {"combien nous doivent les clients de Libreville", "et ceux de Mouila", "« mouila »"},
             {"combien doit Boutique Soleil", "ses 3 dernières factures", "Factures de vente — Boutique Soleil"},
             {"loyer de mars 2024", "ça fait combien par mois", "Dépenses"},
             {"meilleur mois de 2024", "on avait dépensé combien", "Dépenses de mars 2024"},
             {"commandes clients à livrer en mars 2024", "ça fait combien de sacs", "Articles commandés par les clients"},
             {"factures impayées depuis plus de deux mois", "seulement ceux qui doivent plus de 5 000", "de plus de 61 jours"},
             {"encaissements de mars 2024", "et versé", "Paiements émis de mars 2024"},
             {"la dernière facture de vente", "et celle d'avant", "Factures de vente, par date"},
             {"prix de vente et prix d'achat du savon", "en pourcentage", "Taux de marge"},
             {"combien de savon vendu ce matin", "qui a acheté", "« matin »"},
         }) {
        contexte = {};
        // The text is dropped; the call serves to fill the context.
        demander(avant);
        // A list with a single entry may be written on the same line, as " : F-2", or as a bullet
        // below. The first form is turned into the second so that one expected text fits both.
        EXPECT_THAT(remplacer(demander(suite), " : F-2", "\n• F-2"), HasSubstr(reponse)) << suite;
    }
    // Follow-ups that the list before them can't answer. No amount may appear, since it would look
    // like the reply to a question that was not understood.
    for (const auto& [avant, suite] : {std::pair{"commandes clients de mars 2024", "ça fait quel pourcentage en valeur"},
                                       {"paiements émis en mars 2024", "qui reste"},
                                       {"factures de Boutique Soleil et de Kombelo", "qui des deux a le plus de retard"},
                                       {"clients mécontents", "qui doit le plus parmi eux"},
                                       {"dépenses de mars 2024", "il reste combien"},
                                       {"dépenses de mars 2024 payées", "depuis plus de deux mois"},
                                       {"valeur du stock par dépôt", "celui qui tourne le moins vite"}}) {
        contexte = {};
        demander(avant);
        EXPECT_THAT(demander(suite), Not(HasSubstr("FCFA"))) << suite;
    }
}

// One stock, several counts: references, pieces, reserved and available. The quantities are chosen
// so that mixing up two of them gives a different result.
TEST_P(ListesComptees, ce_que_tient_un_depot_se_compte_de_plusieurs_facons) {
    const auto poser = [&](const char* article, const char* depot, double reelle, double reservee) {
        creer(STOCKS,
              {{"article_code", article}, {"depot_code", depot}, {"quantite_reelle", reelle}, {"quantite_reservee", reservee}});
    };
    // 90 on hand less 20 reserved leaves the 70 available expected below.
    poser("A1", "DC", 90, 20);
    poser("A2", "MG", 3, 0);
    poser("A3", "MG", 4, 0);
    // A row with nothing on hand: it must not count as a reference held by MG, which has 2 and not
    // 3.
    poser("A4", "MG", 0, 0);
    // DC holds far more pieces, 90 against 3 + 4 = 7, but a single article. MG comes first because
    // references are compared, not quantities.
    EXPECT_THAT(demander("quel dépôt a le plus de références"), HasSubstr("Magasin du marché — Article : 2, Quantité : 7"));
    contexte = {};
    EXPECT_THAT(demander("stock réservé au dépôt central"), HasSubstr("réservé par des commandes : 20"));
    EXPECT_THAT(demander("et disponible"), HasSubstr("70 disponibles"));
    contexte = {};
    EXPECT_THAT(demander("combien d'articles ont du stock réservé"), HasSubstr("article : 1"));
    contexte = {};
    // The limit is strict: 3 and 0 are under 4, while 4 itself is not.
    EXPECT_THAT(demander("articles dont il reste moins de 4"), AllOf(HasSubstr("Riz"), HasSubstr("Ciment")));  // and none of it
}

TEST_P(ListesComptees, une_variante_est_celle_de_la_meme_chose) {
    creer(ARTICLES, {{"code", "A6"}, {"designation", "Savon parfumé 100 g"}});
    // Names the soap for the follow-up, which gives just the word that tells the variant apart.
    // The noun has to come from this question.
    demander("prix du savon de ménage");
    EXPECT_THAT(demander("et le parfumé"), StartsWith("Savon parfumé"));  // and no rice
}

TEST_P(ListesComptees, un_autre_du_meme_prenom_n_est_pas_lui) {
    creer(CLIENTS, {{"code", "C9"}, {"raison_sociale", "Ivindo Commerce"}});
    // The name asked for shares one word with the new client and the other with an existing one,
    // but is neither. Half a match must not bring up the payments of somebody else.
    EXPECT_THAT(demander("les 3 derniers paiements de Kombelo Commerce"), testing::Not(HasSubstr("Paiements reçus")));
}

TEST_P(ListesComptees, un_nom_seul_ne_demande_que_la_suite) {
    demander("factures annulées de mars 2024");
    // A bare name keeps the subject and the status of the last question and adds the client. It
    // must not open the client's own record.
    EXPECT_THAT(demander("Boutique Soleil"), StartsWith("Factures de vente annulées — Boutique Soleil"));
    demander("transferts de mars 2024");
    // A depot alone would normally suggest its stock; after a question on transfers it must not
    // switch to that.
    EXPECT_THAT(demander("au dépôt central"), testing::Not(HasSubstr("Stock —")));
}

TEST_P(ListesComptees, un_mot_inexplique_ne_donne_aucun_chiffre) {
    // Each question holds a word or a condition that the base can't settle. The pattern " : 1"
    // catches any count beginning with 1, such as the number of invoices found once the unknown
    // word is skipped.
    for (const char* question : {"combien de factures sans tampon", "combien de clients mécontents",
                                 "commandes que le chien a mangées", "quel fournisseur livre le plus lentement",
                                 "combien de savons dans un carton", "valeur du stock à la clôture par dépôt"})
        EXPECT_THAT(demander(question), testing::Not(HasSubstr(" : 1"))) << question;
}

TEST_P(ListesComptees, un_mot_qui_change_la_question_n_est_pas_passe) {
    // 210 000 is 150 000 + 60 000, the plain total of the invoices of March without the cancelled
    // one. Seeing it would mean that the word which changes the question was passed over and the
    // general question answered instead.
    for (const char* question : {"factures du patron en mars 2024", "factures de mars 2024 autres que Boutique Soleil",
                                 "valide les factures de mars 2024", "factures de mars 2024 à un seul client",
                                 "factures de plus de 5 articles en mars 2024", "factures du 5 mars 2024 au matin"})
        EXPECT_THAT(demander(question), testing::Not(HasSubstr("210 000"))) << question;
}
