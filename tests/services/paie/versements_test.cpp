// What an employee was paid, for which payslip or month.

#include "aide/societe_de_test.h"
#include "modules/modeles.h"
#include "services/paie/controle_versement.h"

using namespace versements_service;
using controle_versement::Controle;

namespace {

// One employee with two payslips, August and September. Payments are tied to a payslip or a period
// by the text of their notes alone, so the tests vary that text.
class Versements : public SocieteDeTest {
protected:
    Versements() {
        // The insert returns the key of the new row, which payments need as `tiers_id`; payslips
        // refer to the employee by code.
        marie =
            db.insert("employes",
                      {{"code", "E1"}, {"raison_sociale", "Nze"}, {"nom", "Nze"}, {"prenom", "Marie"}, {"salaire_base", 200000}});
        bulletin("AOUT", "2026-08-01", "2026-08-31", 200000);
        bulletin("SEPT", "2026-09-01", "2026-09-30", 205500);
    }
    void bulletin(const char* numero, const char* debut, const char* fin, double net) {
        db.insert(
            "bulletins_paie",
            {{"numero", numero}, {"employe_code", "E1"}, {"periode_debut", debut}, {"periode_fin", fin}, {"salaire_net", net}});
    }
    void verser(double montant, const char* jour, const std::string& notes, const char* statut = "AFFECTE") {
        // Payments are numbered R1, R2 and so on in the order of the calls. Tests rely on it to
        // name one of them.
        db.insert("reglements", {{"numero", "R" + std::to_string(++n)},
                                 {"type_reglement", "PAIEMENT_SALAIRE"},
                                 {"sens", "DECAISSEMENT"},
                                 {"date_reglement", jour},
                                 {"tiers_type", "EMPLOYE"},
                                 {"tiers_id", marie},
                                 {"mode_paiement_code", "ESP"},
                                 {"montant", montant},
                                 {"statut", statut},
                                 {"notes", notes}});
    }
    Value marie;
    int n = 0;
    const Periode septembre{"2026-09-01", "2026-09-30"}, octobre{"2026-10-01", "2026-10-31"};
};
SUR_CHAQUE_MOTEUR(Versements);

}  // namespace

TEST_P(Versements, chaque_paiement_compte_pour_ce_que_disent_ses_notes) {
    // Paid in August but counted for September, because the period in the notes wins over the date
    // of payment.
    verser(50000, "2026-08-20", inscrire_periode("", septembre, "Avance"));
    // The full stop stuck to the marker must not be taken as part of the payslip number.
    verser(100000, "2026-10-03", marqueur_bulletin("SEPT") + ".");
    verser(200000, "2026-09-02", marqueur_bulletin("AOUT"));
    verser(70000, "2026-09-15", "", "ANNULE");
    const Situation s = situation(db, "E1", septembre);
    EXPECT_EQ(s.bulletin, "SEPT");
    // 50000 + 100000. The 200000 paid in September belongs to AOUT, and the cancelled 70000
    // doesn't count. What remains is 205500 - 150000 = 55500.
    EXPECT_EQ(s.deja_verse, 150000);
    EXPECT_EQ(s.reste(), 55500);
    // Naming a payment leaves it out of the sum, so without R1's 50000 there remains 100000.
    EXPECT_EQ(situation(db, "E1", septembre, "R1").deja_verse, 100000);
    // October has no payslip, so the base salary stands in for the net.
    EXPECT_EQ(situation(db, "E1", octobre).net, 200000);  // what the contract says
    const auto dus = bulletins_non_soldes(db, "E1");
    // AOUT is fully paid and drops out of the list, leaving SEPT.
    ASSERT_EQ(dus.size(), 1u);
    EXPECT_EQ(dus.front().solde(), 55500);
}

TEST_P(Versements, qui_est_paye_sur_le_bulletin_d_un_autre_est_paye) {
    db.insert("employes", {{"code", "E2"}, {"raison_sociale", "Obame"}, {"nom", "Obame"}, {"prenom", "Luc"}});
    db.insert("bulletins_paie", {{"numero", "AUTRE"},
                                 {"employe_code", "E2"},
                                 {"periode_debut", septembre.debut},
                                 {"periode_fin", septembre.fin},
                                 {"salaire_net", 90000}});
    // Paid to Marie, but the notes name a payslip of E2. The payment counts for the one who
    // received it, over the period of the payslip named, so E2 is still owed 90000.
    verser(205500, "2026-09-28", marqueur_bulletin("AUTRE"));
    EXPECT_EQ(situation(db, "E1", septembre).reste(), 0);
    EXPECT_EQ(situation(db, "E2", septembre).reste(), 90000);
    // Removing the marker also takes away the line break before it.
    EXPECT_EQ(sans_bulletins("Remis en main propre\n" + marqueur_bulletin("AUTRE")), "Remis en main propre");
}

TEST_P(Versements, une_avance_se_deduit_d_une_seule_quinzaine) {
    bulletin("OCT-1", "2026-10-01", "2026-10-15", 100000);
    bulletin("OCT-2", "2026-10-16", "2026-10-31", 100000);
    // The advance covers the whole month, so either half could claim it.
    verser(20000, "2026-10-05", inscrire_periode("", octobre));
    const auto du = [&](const char* numero) {
        for (const Bulletin& b : bulletins_non_soldes(db, "E1"))
            if (b.numero == numero) return b.solde();
        // A payslip that isn't in the list, because it is settled or cancelled, owes nothing.
        return 0.0;
    };
    // Returns how many advances were attached to the payslip. The second call gives 0 because
    // OCT-1 has already taken this one; otherwise the same 20000 would be deducted twice.
    EXPECT_EQ(imputer_avances(db, "E1", {"2026-10-01", "2026-10-15"}, "OCT-1"), 1);
    EXPECT_EQ(du("OCT-1"), 80000);
    EXPECT_EQ(du("OCT-2"), 100000);
    EXPECT_EQ(imputer_avances(db, "E1", {"2026-10-16", "2026-10-31"}, "OCT-2"), 0);
    db.execute("UPDATE bulletins_paie SET statut = 'ANNULE' WHERE numero = 'OCT-1'");
    // Cancelling OCT-1 frees the advance, which then counts against OCT-2 without another call to
    // `imputer_avances`: 100000 - 20000.
    EXPECT_EQ(du("OCT-2"), 80000);
}

TEST_P(Versements, plus_que_ce_qui_est_du_va_ailleurs) {
    // Nothing has been paid yet, so both payslips are listed, the latest one last.
    const Bulletin sept = bulletins_non_soldes(db, "E1").back();
    // An excess of 0.004 is below a cent and passes as rounding.
    EXPECT_EQ(controle_versement::bulletin(db, "E1", sept, 205500.004).genre, Controle::PASSE);
    const Controle trop = controle_versement::bulletin(db, "E1", sept, 255500);
    EXPECT_EQ(trop.genre, Controle::BULLETIN_DEPASSE);
    EXPECT_EQ(trop.exces, 50000);
    // The excess of 255500 - 205500 = 50000 is first offered to a period that begins after
    // September.
    EXPECT_GT(trop.cibles.front().periode.debut, sept.periode.fin);

    EXPECT_EQ(controle_versement::avance(db, "E1", octobre, 200000).genre, Controle::PASSE);
    // Without a payslip the ceiling is the base salary: 280000 - 200000 = 80000 too much.
    EXPECT_EQ(controle_versement::avance(db, "E1", octobre, 280000).exces, 80000);
    // With empty notes, the payment counts for the month of its date. It uses up October, so even
    // 1 more is refused.
    verser(200000, "2026-10-05", "");
    EXPECT_EQ(controle_versement::avance(db, "E1", octobre, 1).genre, Controle::PERIODE_SOLDEE);
    db.execute("UPDATE employes SET salaire_base = 0");
    // With a base salary of 0 and no payslip there is no amount to compare with, so even a huge
    // advance passes.
    EXPECT_EQ(controle_versement::avance(db, "E1", {"2027-01-01", "2027-01-31"}, 1e9).genre, Controle::PASSE);
}

TEST(NotesDeSalaire, la_periode_se_corrige_sur_place) {
    const Periode septembre{"2024-09-01", "2024-09-30"};
    // A period already in the notes is replaced where it stands, whatever its spelling: capitals,
    // no accent, a colon or "au". The text before it is kept.
    EXPECT_EQ(inscrire_periode("acompte, PERIODE: 2024-08-01 au 2024-08-31", septembre),
              "acompte, période 2024-09-01 → 2024-09-30");
    // With no period to replace, a new first line is added under the default title and the old
    // notes follow, trimmed.
    EXPECT_EQ(inscrire_periode(" acompte ", septembre), "Avance sur salaire — période 2024-09-01 → 2024-09-30\nacompte");
    EXPECT_EQ(periode_du_reglement("PÉRIODE 2024-09-01 -> 2024-09-30"), septembre);
    EXPECT_EQ(bulletin_du_reglement("Bulletin de paie :  BUL-12. merci"), "BUL-12");
    EXPECT_EQ(bulletin_du_reglement("Bulletin de paie : "), "");
    // A very long run of spaces must give an empty period and not bring the search down.
    EXPECT_TRUE(periode_du_reglement("période" + std::string(60'000, ' ') + "2024-09-01 au 2024-09-30").vide());
}
