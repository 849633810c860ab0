// Receipts and payslips, from the base to the page.

#include "aide/pages_pdf.h"
#include "aide/societe_de_test.h"
#include "base/dates.h"
#include "impression/bulletin_imprime.h"
#include "impression/pieces_pdf.h"
#include "impression/recu_imprime.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

// Writes rows straight into the tables, then reads them back either as a loaded structure or as
// printed pages. The tests can thus check a computed field and its place on paper from the same
// data.
class Paiements : public SocieteDeTest {
protected:
    // Goes through the same entry point for receipts and payslips, genre choosing between them. An
    // error from ecrire passes through before any page is read.
    std::vector<std::string> imprimer(PiecePdf genre, const std::string& numero) {
        pieces_pdf::ecrire(db, genre, numero, base.dossier() / "p.pdf");
        return pages_pdf(base.dossier() / "p.pdf");
    }
    // Returns the id of the new row, which a payment needs in tiers_id to belong to this employee.
    // The hiring date also serves to check the seniority.
    std::int64_t employe() {
        return db
            .insert("employes", {{"code", "E1"},
                                 {"raison_sociale", "Awa"},
                                 {"prenom", "Awa"},
                                 {"nom", "NZE"},
                                 {"civilite", "Mme"},
                                 {"situation_familiale", "MARIE"},
                                 {"date_embauche", "2023-12-15"}})
            .entier();
    }
    // Inserts an allocated customer receipt unless told otherwise: the fields in donnees replace
    // the defaults, which is how a test gets a cancelled or outgoing payment. Returns the number
    // under which it can be loaded.
    std::string reglement(const Row& donnees) {
        // Numbers run RGL/1, RGL/2 and so on within a test. The payment mode is the smallest code
        // in the table, so no particular one has to be assumed.
        const std::string numero = "RGL/" + std::to_string(++rang),
                          mode = db.fetch_scalar("SELECT MIN(code) FROM modes_paiement").texte();
        Row row = {{"numero", numero},           {"type_reglement", "ENCAISSEMENT_CLIENT"},
                   {"sens", "ENCAISSEMENT"},     {"tiers_nom", "Binta"},
                   {"mode_paiement_code", mode}, {"statut", "AFFECTE"}};
        db.insert("reglements", row.mettre(donnees));
        return numero;
    }

    int rang = 0;
};
SUR_CHAQUE_MOTEUR(Paiements);

// A type of its own lets this test be registered on other engines than Paiements while keeping its
// helpers.
class BulletinIllisible : public Paiements {};
SUR_SQLITE(BulletinIllisible);

}  // namespace

TEST_P(Paiements, un_recu_dit_ce_qui_est_affecte_et_ce_qui_reste) {
    // Of 100 000 received, 60 000 are applied, which leaves the 40 000 expected as unallocated on
    // the page.
    const std::string numero = reglement({{"montant", 100'000}, {"montant_applique", 60'000}, {"statut", "ANNULE"}});
    db.insert("entetes_documents", {{"numero", "FAV-1"},
                                    {"type_document", "FACTURE_VENTE"},
                                    {"sens", "VENTE"},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_nom", "Binta"},
                                    {"date_document", "2026-03-05"}});
    db.insert("affectations_reglements",
              {{"reglement_numero", numero}, {"document_numero", "FAV-1"}, {"montant_affecte", 60'000}});
    EXPECT_EQ(charger_recu(db, numero).filigrane, "ANNULÉ");
    EXPECT_THAT(
        imprimer(PiecePdf::RECU, numero),
        ElementsAre(AllOf(HasSubstr("REÇU DE PAIEMENT"), HasSubstr("N° RGL/1"), HasSubstr("100 000 FCFA"),
                          HasSubstr("CENT MILLE FRANCS CFA"), ContainsRegex("FAV-1 +FACTURE DE VENTE +05/03/2026 +60 000"),
                          HasSubstr("Total affecté : 60 000 FCFA"), HasSubstr("Solde non affecté : 40 000 FCFA"),
                          HasSubstr("LE PAYEUR"))));
    // A pending payment has neither watermark nor status; joining the two strings checks both at
    // once.
    const RecuImprime avance = charger_recu(db, reglement({{"montant", 500}, {"statut", "EN_ATTENTE"}}));
    EXPECT_EQ(avance.filigrane + avance.statut, "");

    // The type is only AUTRE, and the payment is still expected to be described as an expense.
    // With no allocation, the heading of the settled documents is left out as well.
    const std::string sortie = reglement({{"sens", "DECAISSEMENT"}, {"type_reglement", "AUTRE"}, {"notes", "Dépense DEP-1"}});
    const RecuImprime recu = charger_recu(db, sortie);
    EXPECT_EQ(recu.titre, "PIÈCE DE PAIEMENT");
    EXPECT_EQ(recu.nature, "Paiement dépense");
    EXPECT_THAT(imprimer(PiecePdf::RECU, sortie)[0], Not(HasSubstr("PIÈCES RÉGLÉES")));
    // Only RGL/1 to RGL/3 exist at this point.
    EXPECT_THROW(charger_recu(db, "RGL/9"), PieceIntrouvable);
}

// An advance can be known in two ways: as a salary payment made during the period, or as a line of
// the payslip itself. The test starts with the payment alone, then adds the line, and checks that
// the amount comes off the net once in both cases.
TEST_P(Paiements, un_bulletin_deduit_une_avance_une_seule_fois) {
    const auto awa = employe();
    db.insert("bulletins_paie", {{"numero", "BUL-1"},
                                 {"employe_code", "E1"},
                                 {"periode_debut", "2026-03-01"},
                                 {"periode_fin", "2026-03-31"},
                                 {"date_paiement", "2026-03-31"},
                                 {"statut", "VALIDE"},
                                 {"salaire_brut", 250'000},
                                 {"total_retenues", 50'000},
                                 {"salaire_net", 200'000}});
    // Paid within the month and absent from the payslip lines, so it is still to be deducted: 200
    // 000 less 50 000 leaves 150 000 to pay.
    reglement({{"type_reglement", "PAIEMENT_SALAIRE"},
               {"sens", "DECAISSEMENT"},
               {"tiers_type", "EMPLOYE"},
               {"tiers_id", awa},
               {"montant", 50'000},
               {"date_reglement", "2026-03-10"}});
    const auto ligne = [&](const char* rubrique, const char* type, int n) {
        db.insert("lignes_bulletin_paie", {{"bulletin_numero", "BUL-1"},
                                           {"rubrique_code", rubrique},
                                           {"libelle", "Ligne " + std::to_string(n) + "."},
                                           {"montant", 50'000},
                                           {"type_rubrique", type},
                                           {"ordre", n}});
    };
    // Eight lines still fit on one page. The code R is not in rubriques_paie yet, so the last line
    // is classed from its own type, as a deduction.
    for (int i = 1; i <= 8; ++i) ligne("R", i == 8 ? "COTISATION" : "GAIN", i);
    BulletinImprime b = charger_bulletin(db, "BUL-1");
    EXPECT_EQ(b.lignes.back().sens, BulletinImprime::Ligne::RETENUE);
    // The new rubric marks R as an employer share, and the same line changes side at the next
    // load. b was loaded before and keeps the old values for the checks below.
    db.insert("rubriques_paie",
              {{"code", "R"}, {"libelle", "R"}, {"type_rubrique", "COTISATION"}, {"mode_calcul", "FIXE"}, {"part_patronale", 1}});
    EXPECT_EQ(charger_bulletin(db, "BUL-1").lignes.back().sens, BulletinImprime::Ligne::EMPLOYEUR);  // among no deduction
    EXPECT_EQ(b.employe.nom, "Mme Awa NZE");
    EXPECT_EQ(b.employe.situation_familiale, "Marié(e)");
    // From 15 December 2023 to 31 March 2026: two years on 15 December 2025, three months on 15
    // March, and the remaining days are dropped.
    EXPECT_EQ(b.employe.anciennete, "2 ans 3 mois");
    EXPECT_EQ(b.avances, 50'000);
    EXPECT_EQ(b.net_a_verser, 150'000);
    EXPECT_EQ(b.date_paiement, "") << "it is only planned";
    // Only the status changes: the date was stored from the start and is shown once the payslip is
    // paid.
    db.execute("UPDATE bulletins_paie SET statut = 'PAYE'");
    EXPECT_EQ(charger_bulletin(db, "BUL-1").date_paiement, "31/03/2026");
    EXPECT_THAT(imprimer(PiecePdf::BULLETIN, "BUL-1"), SizeIs(1));

    // The payslip now deducts the advance itself, so its net of 200 000 already includes it and is
    // paid whole. Taking off the payment again would give 150 000.
    ligne("AVANCE", "RETENUE", 9);
    EXPECT_EQ(charger_bulletin(db, "BUL-1").net_a_verser, 200'000);
    const auto pages = imprimer(PiecePdf::BULLETIN, "BUL-1");
    // The ninth line pushes the payslip onto a second page, where the totals follow the last lines
    // instead of being split from them.
    ASSERT_THAT(pages, SizeIs(2));
    EXPECT_THAT(pages[0], AllOf(HasSubstr("Ligne 7."), Not(HasSubstr("NET À PAYER"))));
    EXPECT_THAT(pages[1], ContainsRegex("dont déjà déduites du net +50 000 FCFA"));
    EXPECT_THAT(pages[1], AllOf(HasSubstr("BUL-1 — suite"), HasSubstr("Ligne 9."), ContainsRegex("NET À VERSER +200 000 FCFA"),
                                HasSubstr("DEUX CENT MILLE FRANCS CFA")));

    // Emptied first so that the inserted row is the only one to be read.
    db.execute("DELETE FROM options_logiciel");
    db.insert("options_logiciel", {{"paie_simplifiee", 1}});
    // With simplified payroll, one of the nine lines is left out as long as the payslip records no
    // employee contributions.
    EXPECT_THAT(charger_bulletin(db, "BUL-1").lignes, SizeIs(8));
    db.execute("UPDATE bulletins_paie SET cotisations_salariales = 50000");  // from before payroll was simplified
    EXPECT_THAT(charger_bulletin(db, "BUL-1").lignes, SizeIs(9));
}

TEST_P(BulletinIllisible, ne_s_imprime_pas) {
    employe();
    db.insert("bulletins_paie",
              {{"numero", "BUL-1"}, {"employe_code", "E1"}, {"periode_debut", "2026-03-01"}, {"periode_fin", "2026-03-31"}});
    // Advances that count for nothing would be paid twice.
    db.execute("ALTER TABLE reglements RENAME TO ailleurs");
    EXPECT_THROW(imprimer(PiecePdf::BULLETIN, "BUL-1"), ErreurBase);
    // The failure must also leave no file that could be taken for a finished payslip.
    EXPECT_FALSE(std::filesystem::exists(base.dossier() / "p.pdf"));
}

// Only completed months count. The 14th of the month falls a day short: 14 February 2024 gives 0
// months, and 14 April 2026 gives 2 years and 2 months, not 3. Zero months are left out after a
// full year, and a date before hiring gives an empty text.
TEST(Anciennete, mois_revolus) {
    const Date embauche{2024, 1, 15};
    EXPECT_EQ(anciennete(embauche, {2024, 2, 14}), "0 mois");
    EXPECT_EQ(anciennete(embauche, {2025, 1, 15}), "1 an");
    EXPECT_EQ(anciennete(embauche, {2026, 4, 14}), "2 ans 2 mois");
    EXPECT_EQ(anciennete(embauche, {2024, 1, 14}), "");
}
