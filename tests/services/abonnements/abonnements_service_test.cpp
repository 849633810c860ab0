// Contracts: what they accept, and what becomes of them.

#include "services/abonnements/abonnements_service.h"

#include "services/abonnements/abonnements_de_test.h"
#include "services/abonnements/abonnements_durees.h"

using namespace abonnements_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Takes contracts through creation, change, suspension, termination, return to service and
// deletion, then checks what remains due. The helpers create a contract that starts on 31 January
// 2024 and is billed monthly unless a test overrides it, so periods begin on the last day of
// shorter months. Billing or ignoring a period marks it as handled; later steps read those marks,
// which is why the order of calls within a test matters. Refusals are compared by their message,
// and a changed user or option stays in force until the end of the test.
class Abonnements : public AbonnementsDeTest {
protected:
    /// An article of a subscription family, sold by the month or the year.
    void forfait() {
        creer(FAMILLES_ARTICLES, {{"code", "FORFAITS"}, {"libelle", "Forfaits"}, {"est_abonnement", 1}});
        article("NET", 30000, 0, {{"famille_code", "FORFAITS"}});
        // The monthly price requires a commitment of 12 months, the yearly one none. The year is
        // given as 12 months and is still offered as « Année » in messages.
        abonnements_durees::enregistrer_grille(db, "NET", {{{"MOIS", 1}, 30000, {"MOIS", 12}}, {{"MOIS", 12}, 306000, {}}});
    }
    /// An invoice of no subscription.
    void enregistrer_vente(const char* jour, double total) {
        // Written straight into the table, so no billed period points to it and its total must
        // count as ordinary sales.
        db.insert("entetes_documents", {{"numero", "V1"},
                                        {"type_document", "FACTURE_VENTE"},
                                        {"sens", "VENTE"},
                                        {"statut", "VALIDE"},
                                        {"date_document", jour},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_id", binta},
                                        {"tiers_nom", "Binta"},
                                        {"total_ttc", total},
                                        {"total_net_ht", total},
                                        {"montant_restant", total}});
    }
    // Returns the refusal message, or an empty string when the contract is accepted. The default
    // line is valid, so a test can vary one field at a time.
    std::string motif(const Row& autres, std::vector<Row> lignes = {{{"designation", "Accès"}, {"quantite", 1}}}) {
        return refus([&] { abonner(autres, lignes); });
    }
};
SUR_CHAQUE_MOTEUR(Abonnements);

}  // namespace

TEST_P(Abonnements, un_contrat_refuse_n_ecrit_rien) {
    EXPECT_EQ(motif({{"tiers_id", 0}}), "Choisissez le client.");
    // The sense is read before the third party is checked, so a purchase asks for a supplier where
    // a sale asks for a client.
    EXPECT_EQ(motif({{"sens", "ACHAT"}, {"tiers_id", nullptr}}), "Choisissez le fournisseur.");
    EXPECT_EQ(motif({}, {}), "Un abonnement demande au moins une ligne à facturer.");
    EXPECT_EQ(motif({}, {{{"designation", "Accès"}, {"quantite", 0}}}), "La quantité de « Accès » doit être supérieure à zéro.");
    EXPECT_EQ(motif({}, {{{"article_code", "X"}, {"quantite", 1}}}), "Article X introuvable.");
    EXPECT_THAT(motif({{"libelle", ""}}), HasSubstr("Libellé"));
    EXPECT_THAT(motif({{"reconduction_tacite", 1}}), HasSubstr("date de fin"));
    // Twelve months from 31/01/2024 run to 30/01/2025, the last day included. An end on 30/06/2024
    // would cut that commitment short.
    EXPECT_EQ(
        motif({{"date_fin", "2024-06-30"}, {"engagement_nombre", 12}}),
        "Le contrat finit le 30/06/2024, avant la fin de son engagement (30/01/2025) : repoussez la fin du contrat ou réduisez "
        "l'engagement.");
    // Both tables are counted, since a contract refused because of its lines must not leave its
    // header behind.
    EXPECT_EQ(db.table("abonnements").count(), 0);
    EXPECT_EQ(db.table("lignes_abonnements").count(), 0);
    EXPECT_THAT(lire(abonner()).texte("numero"), testing::EndsWith("0001"));  // no number was spent

    connecter("issa");
    EXPECT_EQ(motif({}), "Vous n'avez pas le droit de créer un abonnement.");
    // The user still lacks the right to create, yet the message speaks of the module: that check
    // comes first.
    option("module_abonnements_actif", 0);
    EXPECT_EQ(motif({}), "Le module « Abonnements » est désactivé (Paramètres ▸ Options).");
}

TEST_P(Abonnements, facture_il_garde_son_calendrier) {
    const auto id = abonner();
    // Once the period of 31 January is billed, the start and the periodicity are frozen; the label
    // and the lines can still change.
    facturer(id, {"2024-01-31"}, "2024-02-01");
    // The price has three decimals on purpose: it must come back as 0.125, not rounded to the
    // cents of a currency.
    const std::vector<Row> lignes = {{{"designation", "Accès"}, {"quantite", 3}, {"prix_unitaire_ht", 0.125}}};
    // The start carries a time of day but names the same day, so it does not count as a move of
    // the calendar.
    abonnements_service::enregistrer(db, contrat({{"libelle", "Fibre"}, {"date_debut", "2024-01-31 00:00:00"}}), lignes, id);
    EXPECT_EQ(lire(id).texte("libelle"), "Fibre");
    EXPECT_EQ(abonnements_service::lignes(db, id).front().reel("prix_unitaire_ht"), 0.125);
    EXPECT_THAT(refus([&] { abonnements_service::enregistrer(db, contrat({{"date_debut", "2024-02-01"}}), lignes, id); }),
                HasSubstr("périodicité ne"));
    role("VENDEUR", {{"abonnements", {"UPDATE"}}});
    connecter("issa", {"VENDEUR"});
    // An empty unit without a number of months means no commitment, as before, so saving passes.
    // The next call adds twelve real months and is refused to the same user.
    abonnements_service::enregistrer(db, contrat({{"engagement_unite", ""}}), lignes, id);
    EXPECT_THAT(refus([&] { abonnements_service::enregistrer(db, contrat({{"engagement_nombre", 12}}), lignes, id); }),
                HasSubstr("son engagement ne"));
}

TEST_P(Abonnements, les_grilles_de_ses_articles_le_contraignent) {
    forfait();
    const std::vector<Row> net = {{{"article_code", "NET"}, {"quantite", 1}, {"prix_unitaire_ht", 30000}}};
    // Three months is missing from the grid of NET. The refusal lists the durations that can be
    // chosen instead.
    EXPECT_EQ(motif({{"intervalle", 3}}, net), "« NET » ne se vend pas à cette périodicité. Durées proposées : Mois, Année.");
    // A duration in the grid takes the grid's price. One that is missing falls back to the
    // article's own price, without multiplying it: 30000 for three months, not 90000.
    EXPECT_EQ(prix_article(db, Sens::VENTE, "NET", binta, {"MOIS", 12}), 306000);
    EXPECT_EQ(prix_article(db, Sens::VENTE, "NET", binta, {"MOIS", 3}), 30000);  // its record

    role("VENDEUR", {{"abonnements", {"CREATE"}}});
    connecter("issa", {"VENDEUR"});
    EXPECT_EQ(motif({}, net), "« NET » demande un engagement d'au moins 12 mois à cette périodicité.");
    // Commitments are compared by length, whatever their unit: 1 year satisfies the 12 months
    // asked for. The empty string means that nothing was refused.
    EXPECT_EQ(motif({{"engagement_nombre", 1}, {"engagement_unite", "ANNEE"}}, net), "");
    // With this option on, a free line without an article is refused too, although it was accepted
    // until now.
    option("abo_articles_reserves", 1);
    EXPECT_THAT(motif({}), testing::StartsWith("« Accès » n'est pas un article d'abonnement"));
}

TEST_P(Abonnements, suspendu_il_ne_doit_rien_de_ce_qui_commence) {
    const auto id = abonner();
    suspendre(db, id, le("2024-02-10"));
    // While suspended, even the period of 31 January, begun before the suspension, is held back.
    EXPECT_THAT(dues(id, "2024-04-15"), IsEmpty());
    EXPECT_EQ(refus([&] { suspendre(db, id); }), "Seul un abonnement actif se suspend.");
    // Returns the number of periods skipped: those that began between 10 February and 15 April, on
    // 29 February and 31 March. They are recorded as ignored, so later billing does not pick them
    // up.
    EXPECT_EQ(reprendre(db, id, le("2024-04-15")), 2);
    EXPECT_THAT(traitees(id), ElementsAre("2024-02-29 IGNOREE", "2024-03-31 IGNOREE"));
    // The period of 31 January began before the suspension, so it is owed again as soon as service
    // resumes.
    EXPECT_THAT(dues(id, "2024-04-30"), ElementsAre("2024-01-31", "2024-04-30"));

    // Terminated instead of resumed, it owes no more.
    suspendre(db, id, le("2024-05-01"));
    // The suspension of 1 May still holds when the contract ends, so the periods of 31 May and 30
    // June are not owed although they precede 15 July. The reason is stored without its outer
    // spaces.
    resilier(db, id, le("2024-07-15"), " Déménagement ");
    EXPECT_THAT(dues(id, "2024-12-31"), ElementsAre("2024-01-31", "2024-04-30"));
    EXPECT_EQ(lire(id).texte("motif_resiliation"), "Déménagement");
    // Back in service, it still owes nothing for the time between.
    EXPECT_EQ(reactiver(db, id, le("2024-08-20")), 1);
    // The one period counted by reactiver is 31 July, between the end on 15 July and the return on
    // 20 August. Billing starts again with 31 August.
    EXPECT_THAT(dues(id, "2024-08-31"), ElementsAre("2024-01-31", "2024-04-30", "2024-08-31"));
    EXPECT_EQ(refus([&] { reactiver(db, id); }), "Cet abonnement est déjà en service.");

    // Its client changes his mind before the day of the termination: what is still to come is due again, but what was offered.
    suspendre(db, id, le("2024-09-10"));
    // Ignored by hand, before the termination. Coming back must not undo this choice along with
    // the rest.
    abonnements_facturation::ignorer(db, {{id, le("2024-12-31")}}, "Offert");
    resilier(db, id, le("2025-03-15"));
    // Zero, because the return comes before the termination takes effect. The periods of 30
    // September and 31 October stay lost to the suspension and 31 December to the offer, which
    // leaves 30 November, 31 January and 28 February.
    EXPECT_EQ(reactiver(db, id, le("2024-11-10")), 0);
    EXPECT_THAT(dues(id, "2025-02-28"),
                ElementsAre("2024-01-31", "2024-04-30", "2024-08-31", "2024-11-30", "2025-01-31", "2025-02-28"));
}

TEST_P(Abonnements, une_reprise_apres_la_fin_le_termine) {
    const auto id = abonner({{"date_fin", "2024-04-15"}});
    facturer(id, {"2024-01-31"}, "2024-02-01");
    suspendre(db, id, le("2024-02-10"));
    // Only 29 February and 31 March are skipped: the next period would begin on 30 April, after
    // the end on 15 April. With January billed, nothing is left to invoice and the contract closes
    // instead of becoming active.
    EXPECT_EQ(reprendre(db, id, le("2024-12-01")), 2);
    EXPECT_EQ(statut(id), "TERMINE");
}

TEST_P(Abonnements, sa_date_de_fin_le_termine_ou_le_prolonge) {
    const std::vector<Row> lignes = {{{"designation", "Accès"}, {"quantite", 1}, {"prix_unitaire_ht", 500}}};
    const auto id = abonner();
    facturer(id, {"2024-01-31", "2024-02-29"}, "2024-03-01");
    // The day of reference is fixed at 10 April, so that the count depends on the end date alone.
    const auto actifs = [&] { return indicateurs(db, le("2024-01-01"), le("2024-12-31"), le("2024-04-10")).actifs; };
    EXPECT_EQ(actifs(), 1);
    // The billed period of 29 February runs to 30 March and the next one would begin on 31 March,
    // past the new end. Saving is enough to close the contract.
    abonnements_service::enregistrer(db, contrat({{"date_fin", "2024-03-15"}}), lignes, id);
    EXPECT_EQ(statut(id), "TERMINE");
    EXPECT_EQ(actifs(), 0);
    EXPECT_THAT(refus([&] { reactiver(db, id); }), HasSubstr("a pris fin le 15/03/2024"));
    EXPECT_EQ(statut(id), "TERMINE");
    // A later end reopens it, and the calendar goes on from the last billed period, without a gap
    // or a repeat.
    abonnements_service::enregistrer(db, contrat({{"date_fin", "2024-12-31"}}), lignes, id);
    EXPECT_EQ(statut(id), "ACTIF");
    EXPECT_THAT(dues(id, "2024-04-30"), ElementsAre("2024-03-31", "2024-04-30"));
    abonnements_service::enregistrer(db, contrat({{"date_fin", "2024-04-05"}}), lignes, id);
    EXPECT_EQ(statut(id), "ACTIF") << "the period of March is still to be billed";
    // Status and count differ here: the contract stays ACTIF while a period awaits its invoice,
    // but on 10 April its end of 5 April has passed.
    EXPECT_EQ(actifs(), 0);
}

TEST_P(Abonnements, un_engagement_ne_se_rompt_que_par_qui_le_peut) {
    const auto id = abonner({{"engagement_nombre", 12}});
    EXPECT_EQ(refus([&] { resilier(db, id, le("2025-01-30")); }),
              "Cet abonnement est engagé jusqu'au 30/01/2025 : sa résiliation ne peut pas prendre effet avant le 31/01/2025.");
    EXPECT_EQ(refus([&] { resilier(db, id, {}); }), "Indiquez la date d'effet de la résiliation.");
    // The last argument allows a commitment to be broken, but does not lift the lower bound: the
    // contract starts on 31 January.
    EXPECT_EQ(refus([&] { resilier(db, id, le("2024-01-30"), "", true); }),
              "La résiliation ne peut pas précéder le début du contrat.");
    role("VENDEUR", {{"abonnements", {"UPDATE"}}});
    connecter("issa", {"VENDEUR"});
    // The right to UPDATE is not enough to break a commitment. The same user can terminate from
    // 31/01/2025, the first day after it.
    EXPECT_EQ(refus([&] { resilier(db, id, le("2025-01-30"), "", true); }),
              "Vous n'avez pas le droit de résilier un abonnement avant la fin de son engagement.");
    resilier(db, id, le("2025-01-31"));
    EXPECT_EQ(statut(id), "RESILIE");
}

TEST_P(Abonnements, seul_un_contrat_sans_facture_se_supprime) {
    const auto id = abonner();
    // The same period is given twice and must be recorded once.
    abonnements_facturation::ignorer(db, {{id, le("2024-01-31")}, {id, le("2024-01-31")}}, "");
    EXPECT_THAT(traitees(id), ElementsAre("2024-01-31 IGNOREE"));
    const auto facture = abonner();
    facturer(facture, {"2024-01-31"}, "2024-02-01");
    // An ignored period does not prevent deletion; an invoice does, as the second contract shows.
    EXPECT_TRUE(db.bloc([&] { return modeles::par_cle(db, ABONNEMENTS, id)->delete_(); }));
    EXPECT_EQ(refus([&] { std::ignore = modeles::par_cle(db, ABONNEMENTS, facture)->delete_(); }),
              "Cet abonnement a des factures : résiliez-le plutôt que de le supprimer.");
    EXPECT_EQ(db.table("abonnements").count(), 1);
}

TEST_P(Abonnements, ses_chiffres) {
    // Each quarter is worth 3 × 1000 less 10 %, or 2700, which makes 900 a month.
    const auto id = abonner({{"intervalle", 3}, {"engagement_nombre", 12}},
                            {{{"designation", "Accès"}, {"quantite", 3}, {"prix_unitaire_ht", 1000}, {"taux_remise", 10}}});
    abonner({{"sens", "ACHAT"}, {"tiers_id", grossiste}});
    facturer(id, {"2024-01-31"}, "2024-02-01");
    auto ventes = modeles::search(db, ABONNEMENTS, {.criteres = {{"sens", "VENTE"}}});
    // On 1 August the periods of 30 April and 31 July await billing, hence the 2 below. January is
    // billed but unpaid, so its 2700 is late.
    chiffrer(db, ventes, le("2024-08-01"));
    ASSERT_EQ(ventes.size(), 1u);
    const Row& v = ventes.front();
    EXPECT_EQ(v.reel("montant_ht"), 2700);
    EXPECT_EQ(v.reel("mensuel_ht"), 900);
    EXPECT_EQ(v.texte("prochaine") + " " + v.texte("a_facturer"), "2024-04-30 2");
    EXPECT_EQ(v.texte("fin_engagement"), "2025-01-30");
    EXPECT_EQ(v.reel("retard_ttc"), 2700);

    enregistrer_vente("2024-02-15", 900);
    const auto i = indicateurs(db, le("2024-01-01"), le("2024-03-31"), le("2024-02-01"));
    EXPECT_EQ(i.mrr_ht, 900);
    EXPECT_EQ(i.charges_mensuelles_ht, 1000);
    // Three counts packed into one number: 110 reads as 1 active, 1 new and 0 terminated. The
    // purchase contract is therefore left out, and shows up in the monthly charges instead.
    EXPECT_EQ(i.actifs * 100 + i.nouveaux * 10 + i.resilies, 110);
    EXPECT_EQ(i.ca_abonnements_ttc, 2700);
    EXPECT_EQ(i.ca_classiques_ttc, 900);
    // 2700 out of 2700 + 900. The unpaid 900 of the ordinary invoice is likewise absent from the
    // amount remaining.
    EXPECT_EQ(i.part_abonnements, 0.75);
    EXPECT_EQ(i.restant_ttc, 2700);
    EXPECT_EQ(i.retard_ttc, 0);

    // A credit note lowers them, as it lowers all sales.
    const std::string facture =
        db.table("echeances_abonnements").where("abonnement_id", "=", id).first()->texte("document_numero");
    const std::string avoir = documents_service::dupliquer(db, facture, "AVOIR_FINANCIER", {.statut = "SAISI"});
    // The credit note is moved to 20 February to fall within the quarter asked for, where it
    // cancels the 2700 of its invoice.
    db.update("entetes_documents", {{"date_document", "2024-02-20"}}, "numero = ?", {avoir});
    EXPECT_EQ(indicateurs(db, le("2024-01-01"), le("2024-03-31")).ca_abonnements_ttc, 0);
}
