// What subscriptions ask of their users, and what is written to clients.

#include "services/abonnements/abonnements_suivi.h"

#include "services/abonnements/abonnements_de_test.h"

using namespace abonnements_suivi;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Follows invoices and contracts by date: reminders before an invoice is due, chasing after it,
// purchases to pay, and contracts near their end. Each list is asked for on a given day, so the
// tests move that day to find both edges of its window. What was already sent is stored as notes
// in rappels_abonnements, and these decide whether an invoice is listed again and how firm the
// next message is.
class Suivi : public AbonnementsDeTest {
protected:
    // No decimals, so amounts in messages read 1 000 and not 1 000,00.
    Suivi() { creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}}); }

    /// "jours" of each.
    static std::vector<std::int64_t> jours(const std::vector<Row>& lignes) {
        std::vector<std::int64_t> jours;
        for (const Row& l : lignes) jours.push_back(l.entier("jours"));
        return jours;
    }
    void relancer(std::int64_t id, const std::string& facture, const char* jour) {
        // The note is made first, then moved to the wanted day, since noter is given no date.
        noter(db, {.abonnement = id, .nature = RELANCE, .document = facture, .canal = "AUTRE"});
        // MAX(id) picks the note just added. The inner SELECT wrapped as r is needed by MySQL,
        // which refuses to update a table read directly in its own subquery.
        db.execute(
            "UPDATE rappels_abonnements SET date_rappel = ? WHERE id = (SELECT MAX(id) FROM (SELECT id FROM"
            " rappels_abonnements) r)",
            {std::string(jour) + " 10:00:00"});
    }
};
SUR_CHAQUE_MOTEUR(Suivi);

}  // namespace

TEST_P(Suivi, rappelee_avant_son_jour_relancee_apres) {
    const auto id = abonner();  // reminded 5 days before
    const std::string numero = facturer(id, {"2024-01-31"}, "2024-02-10").factures.front().document;
    // The invoice is due on 10 February, so the 4th is six days ahead, one too early. The window
    // runs from the 5th to the 10th, both included.
    EXPECT_THAT(a_rappeler(db, le("2024-02-04")), IsEmpty());
    EXPECT_THAT(jours(a_rappeler(db, le("2024-02-05"))), ElementsAre(5));
    EXPECT_THAT(jours(a_rappeler(db, le("2024-02-10"))), ElementsAre(0));
    EXPECT_THAT(a_rappeler(db, le("2024-02-11")), IsEmpty());
    // The period ends on 28 February because the next begins on the 29th. Amounts use a narrow
    // no-break space between thousands and a no-break space before the currency.
    EXPECT_THAT(
        message_rappel(db, numero).corps,
        HasSubstr(
            "(période du 31/01/2024 au 28/02/2024), arrive à échéance le 10/02/2024.\nReste à payer : 1\u202F000\u00A0FCFA."));
    noter(db, {.abonnement = id, .nature = RAPPEL, .document = numero});
    EXPECT_THAT(a_rappeler(db, le("2024-02-10")), IsEmpty());

    // Three levels, a week apart.
    const std::pair<const char*, const char*> niveaux[] = {{"2024-02-11", "Sauf erreur de notre part"},
                                                           {"2024-02-18", "Malgré notre précédent rappel"},
                                                           {"2024-02-25", "Dernier rappel"}};
    for (const auto& [jour, ton] : niveaux) {
        EXPECT_EQ(resume_alertes(db, le(jour)).a_relancer, 1) << jour;
        // The tone depends on the notes already made, so the message must be read before relancer
        // adds the next one.
        EXPECT_THAT(message_relance(db, id, le(jour)).corps, HasSubstr(ton));
        relancer(id, numero, jour);
        // Six days later the invoice is still listed but not to be chased again; on the seventh,
        // the next round counts it.
        EXPECT_FALSE(a_relancer(db, le(jour).plus_jours(6)).front().vrai("a_refaire"));
    }
    EXPECT_THAT(message_relance(db, id, le("2024-03-03")).corps, HasSubstr("nous serons amenés à suspendre le service."));
    // One reminder before the due date and three after it.
    EXPECT_EQ(historique(db, id).size(), 4u);
    db.update("entetes_documents", {{"statut", "REGLE"}, {"montant_restant", 0}}, "numero = ?", {numero});
    EXPECT_THAT(a_relancer(db, le("2024-03-03")), IsEmpty());
    EXPECT_EQ(refus([&] { message_relance(db, id); }), "Cet abonnement n'a aucune facture échue.");
}

TEST_P(Suivi, achats_a_payer) {
    const auto id = abonner({{"sens", "ACHAT"}, {"tiers_id", grossiste}});
    facturer(id, {"2024-01-31"}, "2024-02-10");
    // The number of days turns negative once the date has passed. A late purchase stays in the
    // list, unlike a sale, which moves on to a_relancer.
    EXPECT_THAT(jours(a_payer(db, le("2024-02-20"))), ElementsAre(-10));
    EXPECT_THAT(a_payer(db, le("2024-02-04")), IsEmpty());
    EXPECT_THAT(a_relancer(db, le("2024-02-20")), IsEmpty());
    EXPECT_THAT(refus([&] { message_fin(db, id); }), HasSubstr("se dénonce auprès du fournisseur"));
}

TEST_P(Suivi, contrats_pres_de_leur_fin) {
    const auto id =
        abonner({{"date_debut", "2024-01-01"}, {"date_fin", "2024-06-30"}, {"reconduction_tacite", 1}});  // 30 days' notice
    EXPECT_THAT(fins_proches(db, le("2024-04-30")), IsEmpty());
    const auto fin = [&](const char* jour) { return fins_proches(db, le(jour)).front(); };
    // 30 June less 30 days' notice is 31 May. The contract is listed from 1 May, 30 days before
    // that limit, until its last day.
    EXPECT_EQ(fin("2024-05-01").texte("limite_resiliation"), "2024-05-31");
    // The limit itself is still in time; the notice is missed from the next day.
    EXPECT_FALSE(fin("2024-05-31").vrai("preavis_depasse"));
    EXPECT_TRUE(fin("2024-06-01").vrai("preavis_depasse"));
    EXPECT_THAT(fins_proches(db, le("2024-07-01")), IsEmpty());
    // Clears earlier notes so that the verdict rests on a single one, dated as asked and judged on
    // 10 May.
    const auto note_du = [&](const char* instant) {
        db.delete_from("rappels_abonnements", "1 = 1");
        noter(db, {.abonnement = id, .nature = FIN_CONTRAT});
        db.update("rappels_abonnements", {{"date_rappel", instant}}, "1 = 1");
        return fin("2024-05-10").vrai("deja_note");
    };
    EXPECT_FALSE(note_du("2024-04-15 10:00:00"));  // of the term before
    EXPECT_TRUE(note_du("2024-05-02 10:00:00"));
    EXPECT_THAT(message_fin(db, id).corps, HasSubstr("avant le 31/05/2024, il sera reconduit pour 12 mois."));

    role("SUIVI", {{"abonnements", {"LIST"}}});
    connecter("issa", {"SUIVI"});
    const auto alertes = resume_alertes(db, le("2024-06-15"));
    // Monthly periods began on the 1st from January to June, which makes six by 15 June.
    EXPECT_EQ(alertes.a_facturer, 6);
    EXPECT_EQ(alertes.fins, 0);
    EXPECT_EQ(alertes.a_relancer, 0);
}

TEST_P(Suivi, ce_qui_fut_paye_pour_l_annee_finit_aussi) {
    const auto id = abonner({{"date_debut", "2024-01-01"}, {"date_fin", "2024-12-31"}, {"intervalle", 12}});
    facturer(id, {"2024-01-01"}, "2024-01-01");
    EXPECT_EQ(statut(id), "TERMINE") << "nothing is left to bill";
    // Though finished for billing, the prepaid year is announced as its end approaches: not yet on
    // 1 October, but on 15 November, and no more once it is over.
    EXPECT_THAT(fins_proches(db, le("2024-10-01")), IsEmpty());
    EXPECT_THAT(fins_proches(db, le("2024-11-15")), testing::SizeIs(1));
    EXPECT_THAT(fins_proches(db, le("2025-01-01")), IsEmpty());
}
