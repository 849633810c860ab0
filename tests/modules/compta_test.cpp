/*
 * Checks the rules that guard accounting entries and fiscal years, by asking the models to save,
 * replace, close or delete and reading back the refusal. The fixture opens two neighbouring years;
 * tests then send whole vouchers through one helper, which turns a business error into its
 * message, so an empty string means accepted. States that the model would refuse, such as
 * one-sided vouchers or overlapping years, are written straight to the tables. Several tests
 * depend on the order of their steps, since accepted changes stay in the database for the next
 * check.
 */
#include "modules/compta_model.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class Compta : public SocieteDeTest {
protected:
    // Two adjoining years are needed: 2026 receives the entries, while 2025 serves as the
    // neighbour to overlap, the open year an entry tries to move to, and the rival for the
    // current-year flag.
    Compta() {
        for (const char* annee : {"2025", "2026"})
            creer(EXERCICES_COMPTABLES, {{"code", annee},
                                         {"libelle", annee},
                                         {"date_debut", std::string(annee) + "-01-01"},
                                         {"date_fin", std::string(annee) + "-12-31"}});
    }
    // The row carries neither year nor voucher number, which go to remplacer_lignes separately.
    // Its date is the last day of 2026, so ending the year one day earlier leaves it outside.
    static Row ligne(const char* compte, double debit, double credit) {
        return {{"compte_numero", compte},       {"debit", debit},       {"credit", credit},
                {"date_ecriture", "2026-12-31"}, {"journal_code", "OD"}, {"libelle", compte}};
    }
    /// The message of what is refused, empty when it passes.
    template <typename Fonction>
    static std::string refus_de(Fonction&& fonction) {
        // Only ErreurMetier becomes text; an exception of an unrelated type escapes and fails the
        // test.
        try {
            fonction();
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }
    std::string ecrire(const std::vector<Row>& lignes, const char* annee = "2026", const char* piece = "P1") {
        return refus_de([&] { compta_model::remplacer_lignes(db, annee, piece, lignes); });
    }
};
SUR_CHAQUE_MOTEUR(Compta);

}  // namespace

TEST_P(Compta, une_ligne_porte_un_debit_ou_un_credit_sur_un_compte_ouvert) {
    // The account exists but is closed to entry, so its case must fail for that reason and not as
    // an unknown account.
    db.update("plan_comptable", {{"est_saisissable", 0}}, "numero = ?", {"101000"});
    const std::tuple<Row, Row, const char*> cas[] = {
        {ligne("571000", 100, 0), {}, ""},
        {ligne("571000", 0, 0), {}, "Débit : Une ligne doit porter soit un débit"},
        {ligne("571000", 50, 50), {}, "Débit : Une ligne doit porter soit un débit"},
        {ligne("571000", -5, 0), {}, "Débit : Le débit et le crédit doivent être positifs ou nuls."},
        {ligne("999", 1, 0), {}, "Compte : Compte comptable inconnu."},
        {ligne("101000", 1, 0), {}, "Compte : Ce compte du plan comptable n'est pas saisissable."},
        {ligne("571000", 1, 0), {{"date_ecriture", "2027-01-01"}}, "Date d'écriture : La date de l'écriture doit être comprise"},
        {ligne("571000", 1, 0), {{"exercice_code", "1999"}}, "Exercice : Exercice « 1999 » introuvable."},
    };
    for (const auto& [base, changees, attendu] : cas) {
        // The changes are applied last, so a case can override the default year 2026, as the one
        // with 1999 does.
        const Row valeurs = Row(base).mettre({{"exercice_code", "2026"}, {"numero_piece", "P"}}).mettre(changees);
        const std::string motif = refus(ECRITURES_COMPTABLES, valeurs);
        // Only the start of the message is compared. With an empty expectation this check passes
        // whatever the message, so the next one is what proves acceptance.
        EXPECT_EQ(motif.substr(0, std::string_view(attendu).size()), attendu);
        EXPECT_EQ(motif.empty(), !*attendu) << motif;
    }
}

TEST_P(Compta, une_piece_se_reecrit_entiere_ou_pas_du_tout) {
    EXPECT_EQ(ecrire({ligne("571000", 100, 0), ligne("701000", 0, 100)}), "");
    // Debits of 100 + 50 against 150.004 pass despite the 0.004 gap, and the three lines replace
    // the previous two under the same voucher.
    EXPECT_EQ(ecrire({ligne("571000", 100, 0), ligne("571000", 50, 0), ligne("701000", 0, 150.004)}), "");
    ASSERT_EQ(compta_model::lignes_de_la_piece(db, "2026", "P1").size(), 3u);

    EXPECT_THAT(ecrire({ligne("571000", 150, 0)}), HasSubstr("au moins deux lignes"));
    EXPECT_THAT(ecrire({ligne("571000", 150, 0), ligne("701000", 0, 149.99)}), HasSubstr("(débit 150,00, crédit 149,99)"));
    EXPECT_THAT(ecrire({ligne("571000", 1, 0), ligne("999", 0, 1)}), HasSubstr("Ligne « 999 » invalide : Compte : Compte"));
    // After three refusals the earlier lines are intact: still three, with debits of 100 + 50 =
    // 150.
    EXPECT_EQ(compta_model::lignes_de_la_piece(db, "2026", "P1").size(), 3u);
    EXPECT_EQ(compta_model::solde_ecritures(db, "2026").debit, 150);
}

TEST_P(Compta, un_exercice_clos_ne_bouge_plus) {
    ASSERT_EQ(ecrire({ligne("571000", 100, 0), ligne("701000", 0, 100)}), "");
    // Twelve vouchers, D10 to D21, each have a debit of 0.02 and no credit. Two-digit numbers keep
    // text order equal to numeric order, so the message can be predicted: it names ten, up to D19,
    // but counts all twelve.
    for (int i = 10; i < 22; ++i)
        db.insert("ecritures_comptables", {{"exercice_code", "2026"},
                                           {"numero_piece", "D" + std::to_string(i)},
                                           {"date_ecriture", "2026-01-01"},
                                           {"journal_code", "OD"},
                                           {"libelle", "x"},
                                           {"compte_numero", "571000"},
                                           {"debit", 0.02}});
    const auto cloturer = [&] { return refus_de([&] { compta_model::cloturer(db, "2026", "CLOTURE"); }); };
    EXPECT_THAT(cloturer(), HasSubstr("12 pièce(s) déséquilibrée(s) : D10, D11"));
    EXPECT_THAT(cloturer(), HasSubstr("D19…. Corrigez"));
    db.update("ecritures_comptables", {{"debit", 0.01}}, "debit < 1 AND debit > 0");  // within the tolerance
    EXPECT_EQ(cloturer(), "");

    EXPECT_THAT(ecrire({ligne("571000", 1, 0), ligne("701000", 0, 1)}), HasSubstr("L'exercice « 2026 » est clôturé"));
    auto premiere = BaseModel(db, ECRITURES_COMPTABLES, compta_model::lignes_de_la_piece(db, "2026", "P1").front());
    EXPECT_THAT(refus_de([&] { std::ignore = premiere.delete_(); }), HasSubstr("Impossible de supprimer"));
    // The target year is open and the new date fits it, yet the save fails because the stored
    // entry still belongs to closed 2026. The same object, changes included, saves once that year
    // is reopened.
    premiere.mettre({{"exercice_code", "2025"}, {"date_ecriture", "2025-06-01"}});
    EXPECT_FALSE(premiere.save());

    compta_model::reouvrir(db, "2026");
    EXPECT_TRUE(premiere.save());
}

TEST_P(Compta, les_annees_se_suivent_et_gardent_leurs_ecritures) {
    ASSERT_EQ(ecrire({ligne("571000", 100, 0), ligne("701000", 0, 100)}), "");  // on the last day of 2026
    const auto refus_des_dates = [&](const Row& dates) {
        // The year is reloaded on each call, so refused dates do not carry over into the next
        // check.
        auto annee = *modeles::par_code(db, EXERCICES_COMPTABLES, "2026");
        return annee.mettre(dates).save() ? "" : en_texte(annee.errors());
    };
    EXPECT_THAT(refus_des_dates({{"date_debut", "2025-12-31"}}), HasSubstr("empiètent sur « 2025 »"));
    EXPECT_THAT(refus_des_dates({{"date_fin", "2026-12-30"}}), HasSubstr("2 écriture(s)"));
    EXPECT_EQ(refus_des_dates({{"date_fin", "2027-03-31"}}), "");
    // An older version let them overlap: the rest of the record may still change.
    db.update("exercices_comptables", {{"date_debut", "2025-07-01"}}, "code = ?", {"2026"});
    EXPECT_EQ(refus_des_dates({{"notes", "Quinze mois"}}), "");
}

TEST_P(Compta, une_seule_annee_est_courante) {
    // 2025 is flagged first, so saving 2026 has to clear that flag or the count below would be 2.
    for (const char* annee : {"2025", "2026"})
        EXPECT_TRUE(modeles::par_code(db, EXERCICES_COMPTABLES, annee)->mettre("est_courant", 1).save());
    EXPECT_EQ(modeles::par_defaut(db, EXERCICES_COMPTABLES)->texte("code"), "2026");
    EXPECT_EQ(modeles::count_search(db, EXERCICES_COMPTABLES, {.criteres = {{"est_courant", 1}}}), 1);
}
