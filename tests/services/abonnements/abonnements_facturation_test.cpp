// One invoice a period, whoever asks for it.

#include "services/abonnements/abonnements_facturation.h"

#include "modules/perimetre_ventes.h"
#include "services/abonnements/abonnements_de_test.h"
#include "services/abonnements/abonnements_suivi.h"
#include "services/documents/documents_service.h"

#include <thread>

using namespace abonnements_facturation;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Facturation : public AbonnementsDeTest {
protected:
    /// "document", or the reason why there is none.
    static std::vector<std::string> issues(const Bilan& bilan) {
        // Invoices come first and refusals after them, whatever the order of the requests; the
        // lists expected below are written that way.
        std::vector<std::string> issues;
        for (const auto& f : bilan.factures) issues.push_back(f.debut.texte() + " facturée");
        for (const auto& r : bilan.refusees) issues.push_back(r.debut.texte() + " " + r.motif_refus);
        return issues;
    }
};
SUR_CHAQUE_MOTEUR(Facturation);

}  // namespace

TEST_P(Facturation, une_periode_devient_une_facture_ordinaire) {
    creer(TYPES_TAXES, {{"code", "T18"}, {"libelle", "T18"}, {"taux_defaut", 18}});
    option("taxe_defaut_vente", "T18");
    article("NET", 500);
    const auto id = abonner({{"delai_paiement_jours", 30}},
                            {{{"article_code", "NET"}, {"quantite", 2}, {"prix_unitaire_ht", 500}, {"taux_remise", 10}},
                             {{"designation", "Assistance"}, {"quantite", 1}, {"prix_unitaire_ht", 100}}});
    const auto dues = echeances_a_facturer(db, {.jusqu_au = le("2024-03-15")});
    ASSERT_EQ(dues.size(), 2u);
    // 2 × 500 less 10 % is 900, and 18 % of that is 162. The free line adds 100 without tax, since
    // the total is 900 + 162 + 100 = 1162.
    EXPECT_EQ(dues.front().montant_ttc, 1162);

    const auto bilan = abonnements_facturation::facturer(db, {dues.begin(), dues.end()}, le("2024-03-15"));
    EXPECT_EQ(bilan.total_ttc, 2324);
    const Row facture = entete(bilan.factures.front().document);
    // Thirty days from 15 March: 16 to the end of the month and 14 in April.
    EXPECT_EQ(facture.texte("statut") + " " + facture.texte("date_document") + " " + facture.texte("date_echeance"),
              "VALIDE 2024-03-15 2024-04-14");
    EXPECT_EQ(facture.texte("objet"), "Internet — 31/01/2024 → 28/02/2024");
    EXPECT_THAT(lignes(bilan.factures.front().document), ElementsAre("NET × 2", "Assistance × 1"));
    EXPECT_EQ(facture.reel("total_taxes"), 162);
    EXPECT_EQ(facture.reel("montant_restant"), 1162);
    // Two validated invoices of 2 NET each leave its stock at 0.
    EXPECT_EQ(stock("NET"), 0);
    verifier_la_base();

    EXPECT_THAT(echeances_a_facturer(db, {.jusqu_au = le("2024-03-15")}), IsEmpty());
    // A period that was billed is refused by name if it is asked for again; it does not give a
    // second invoice.
    EXPECT_THAT(issues(facturer(id, {"2024-01-31"}, "2024-03-15")), ElementsAre("2024-01-31 période déjà traitée"));
    // Ahead of its day, it is to be paid from that day on.
    EXPECT_EQ(facturer(id, {"2024-03-31"}, "2024-03-15").factures.front().echeance, le("2024-04-30"));
}

TEST_P(Facturation, un_refus_n_arrete_pas_les_autres) {
    const auto id = abonner({{"date_fin", "2024-12-31"}}), bloque = abonner({{"sens", "ACHAT"}, {"tiers_id", grossiste}});
    // Blocked after the contract was made, so the refusal has to come from the billing.
    db.update("fournisseurs", {{"est_bloque", 1}}, "id = ?", {grossiste});
    // One good request among bad ones: 15 February is inside a period but not its first day, 31
    // January 2025 is past the end, 29 February comes twice, the supplier is blocked and contract
    // 999 does not exist.
    auto demandes = std::vector<Demande>{{id, le("2024-02-15")}, {id, le("2025-01-31")},     {id, le("2024-02-29")},
                                         {id, le("2024-02-29")}, {bloque, le("2024-01-31")}, {999, le("2024-01-31")}};
    // Refusals come by date and not as asked: the two of 31 January stand before that of 15
    // February, which was first in the list. Of the twin requests one is billed, and the other
    // finds the period treated.
    EXPECT_THAT(issues(abonnements_facturation::facturer(db, demandes, le("2024-03-01"))),
                ElementsAre("2024-02-29 facturée", "2024-01-31 fournisseur inactif ou bloqué",
                            "2024-01-31 abonnement introuvable", "2024-02-15 période hors du contrat",
                            "2024-02-29 période déjà traitée", "2025-01-31 période hors du contrat"));
    EXPECT_EQ(db.table("entetes_documents").count(), 1);
    // A period that was refused stays in the list of what is due, with its reason.
    const auto dues = echeances_a_facturer(db, {.jusqu_au = le("2024-01-31"), .sens = Sens::ACHAT});
    ASSERT_EQ(dues.size(), 1u);
    EXPECT_EQ(dues.front().motif_refus, "fournisseur inactif ou bloqué");
}

TEST_P(Facturation, deux_postes_ne_facturent_pas_deux_fois) {
    const auto id = abonner();
    const std::vector<Demande> demandes = {{id, le("2024-01-31")}, {id, le("2024-02-29")}, {id, le("2024-03-31")}};
    std::vector<std::unique_ptr<DatabaseWorker>> postes;
    // Sized in advance, because each thread writes through a reference to its own element.
    std::vector<Bilan> bilans(3);
    {
        // The end of this block joins the threads, so the results are complete when they are read
        // below. The connections are declared outside it and outlive the threads that use them.
        std::vector<std::jthread> fils;
        for (Bilan& bilan : bilans) {
            postes.push_back(base.ouvrir());
            // The bare pointer is copied because postes may move its elements as it grows while
            // earlier threads run. rbac() is called here, in the thread of the test, and
            // SousSession then lends that session to the new one.
            fils.emplace_back([&, poste = postes.back().get(), &session = rbac()] {
                const SousSession pour(session);
                bilan = abonnements_facturation::facturer(*poste, demandes, le("2024-04-01"));
            });
        }
    }
    // Three stations ask for three periods each, nine requests in all. Whoever comes first, three
    // are billed and six refused, so the sums are checked and not the share of each station.
    std::size_t factures = 0, refusees = 0;
    for (const Bilan& b : bilans) {
        factures += b.factures.size();
        refusees += b.refusees.size();
        for (const auto& r : b.refusees) EXPECT_EQ(r.motif_refus, "période déjà traitée");
    }
    EXPECT_EQ(factures, 3u);
    EXPECT_EQ(refusees, 6u);
    EXPECT_EQ(db.table("entetes_documents").count(), 3);
    EXPECT_EQ(db.table("echeances_abonnements").count(), 3);
}

TEST_P(Facturation, la_derniere_periode_termine_le_contrat_ou_le_reconduit) {
    const auto fini = abonner({{"date_debut", "2024-01-01"}, {"date_fin", "2024-03-31"}});
    // The last period is billed while February is still open, so the contract has to stay active
    // until nothing is left.
    facturer(fini, {"2024-01-01", "2024-03-01"}, "2024-03-01");
    EXPECT_EQ(statut(fini), "ACTIF");
    facturer(fini, {"2024-02-01"}, "2024-03-01");  // a disputed one, last
    EXPECT_EQ(statut(fini), "TERMINE");

    const auto reconduit = abonner({{"date_debut", "2024-01-01"}, {"date_fin", "2024-12-31"}, {"reconduction_tacite", 1}});
    // Billing the last period does not renew the contract; billing the first one beyond its end
    // does. The end then moves by twelve months, and the renewal is counted once.
    facturer(reconduit, {"2024-12-01"}, "2025-01-01");
    EXPECT_EQ(lire(reconduit).texte("date_fin"), "2024-12-31");
    facturer(reconduit, {"2025-01-01"}, "2025-01-01");
    EXPECT_EQ(lire(reconduit).texte("date_fin") + " " + lire(reconduit).texte("nb_reconductions"), "2025-12-31 1");
}

TEST_P(Facturation, une_periode_se_libere_sans_sa_facture) {
    // The end falls inside the first period, so there is just one, and billing it ends the
    // contract.
    const auto id = abonner({{"date_debut", "2024-01-01"}, {"date_fin", "2024-01-15"}});
    const std::string numero = facturer(id, {"2024-01-01"}, "2024-01-01").factures.front().document;
    EXPECT_EQ(statut(id), "TERMINE");
    const auto echeance = db.fetch_scalar("SELECT id FROM echeances_abonnements").entier();
    // The order matters: a period cannot be released while its invoice stands, so the invoice is
    // cancelled first.
    EXPECT_EQ(refus([&] { liberer(db, echeance); }),
              "La facture " + numero + " existe toujours : annulez-la ou supprimez-la d'abord.");
    EXPECT_THAT(annonce_annulation(db, numero), testing::HasSubstr("une fois libérée"));
    documents_service::annuler(db, numero, "Erreur");
    const auto periodes = abonnements_service::echeances(db, id);
    // Cancelling does not remove the period; it stays treated, with its invoice marked as absent,
    // until it is released.
    EXPECT_TRUE(periodes.front().vrai("facture_absente"));
    // Nobody forgets it: it waits in the list of what is due, and is counted wherever that is.
    const auto attente = echeances_a_facturer(db);
    ASSERT_EQ(attente.size(), 1u);
    EXPECT_EQ(attente.front().motif_refus, "facture " + numero + " annulée : période à libérer dans la fiche");
    // The overall count, the summary of the contract and the figures of the list must all give the
    // same 1.
    EXPECT_EQ(nombre_a_facturer(db, Date::aujourdhui()), 1);
    EXPECT_EQ(abonnements_service::synthese(db, id, periodes).a_facturer, 1);
    std::vector<Row> liste = {lire(id)};
    abonnements_service::chiffrer(db, liste);
    EXPECT_EQ(liste.front().entier("a_facturer"), 1);
    // Releasing undoes what the billing did: the contract goes from TERMINE back to ACTIF and the
    // period is due again. A second release finds nothing.
    liberer(db, echeance);
    EXPECT_EQ(statut(id), "ACTIF");
    EXPECT_THAT(dues(id, "2024-02-01"), ElementsAre("2024-01-01"));
    EXPECT_EQ(refus([&] { liberer(db, echeance); }), "Période introuvable.");
}

TEST_P(Facturation, une_facture_annulee_a_raison_ne_revient_plus_dans_la_liste) {
    // Ends on the day it starts, which still leaves one period to bill.
    const auto id = abonner({{"date_fin", "2024-01-31"}});
    documents_service::annuler(db, facturer(id, {"2024-01-31"}, "2024-01-31").factures.front().document, "Absent");
    // Ignoring takes over a period whose invoice was cancelled, without a release first. The 1 is
    // the number of periods ignored.
    EXPECT_EQ(ignorer(db, {{id, le("2024-01-31")}}, "Absent"), 1);
    EXPECT_THAT(traitees(id), ElementsAre("2024-01-31 IGNOREE"));
    EXPECT_THAT(echeances_a_facturer(db), IsEmpty());
}

TEST_P(Facturation, a_relire_elle_n_est_pas_validee) {
    db.update("clients", {{"est_exonere", 1}}, "id = ?", {binta});
    // With ECHU the period that ends on 28 February can be billed on 1 March, and without
    // automatic validation the invoice stays a draft.
    const auto id = abonner({{"validation_auto", 0}, {"terme", "ECHU"}});
    const Row facture = entete(facturer(id, {"2024-01-31"}, "2024-03-01").factures.front().document);
    EXPECT_EQ(facture.texte("statut"), "BROUILLON");
    // Three months past its due date, a draft is still not chased, nor does it count in the
    // turnover of its month.
    EXPECT_THAT(abonnements_suivi::a_relancer(db, le("2024-06-01")), testing::IsEmpty());
    EXPECT_EQ(abonnements_service::indicateurs(db, le("2024-03-01"), le("2024-03-31")).ca_abonnements_ttc, 0);
    EXPECT_TRUE(facture.est_vide("date_validation"));
    // Without a delay for payment it is due on the day it is dated.
    EXPECT_EQ(facture.texte("date_echeance"), "2024-03-01");
    EXPECT_EQ(facture.reel("total_ttc"), 1000);
}
