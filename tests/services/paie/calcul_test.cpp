// Formulas of pay items, and the payslips that come from them.

#include "aide/societe_de_test.h"
#include "base/dates.h"
#include "modules/modeles.h"
#include "services/paie/paie_service.h"

#include <gmock/gmock.h>

using namespace paie_service;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

namespace {

/// Its value, or why there is none.
std::string essai(std::string_view formule, const formule_paie::Variables& variables = {}) {
    // The result and the refusal both come back as text, so one table can hold either kind of
    // expectation. An exception of another type isn't caught here and fails the test that called.
    try {
        return Value(formule_paie::evaluer(formule, variables)).texte();
    } catch (const FormuleInvalide& e) {
        return e.what();
    }
}
// Leaving `admis` out gives an empty optional, and names then go unchecked. That differs from
// passing an empty `Noms()`, which turns the check on and admits no extra name.
std::string validation(std::string_view formule, const std::optional<formule_paie::Noms>& admis = {}) {
    try {
        formule_paie::valider(formule, admis);
        // Empty text means the formula was accepted.
        return {};
    } catch (const FormuleInvalide& e) {
        return e.what();
    }
}

}  // namespace

TEST(FormulePaie, calcule_comme_on_l_ecrit) {
    // Power binds tighter than a minus sign in front, so -2 ** 2 is -(2 ** 2), and it groups from
    // the right: 2 ** 3 ** 2 is 2 ** 9 = 512. `//` rounds down, so -3.5 gives -4, and `%` takes
    // the sign of its divisor. ARRONDI sends exact ties to the even digit: 0.125 gives 0.12 and
    // 1250 to the hundred gives 1200. 2.675 gives 2.67 because its binary value lies just below
    // the tie, and the 2.9 digits asked for count as 2.
    const std::pair<const char*, const char*> CAS[] = {
        {"-2 ** 2", "-4"},
        {"2 ** 3 ** 2", "512"},
        {"2 ** -1 * 4", "2"},
        {"(2 + 3) * 4 - 6 / 3", "18"},
        {"10 - 4 - 3", "3"},
        {"-7 // 2", "-4"},
        {"7.5 // 2", "3"},
        {"-7 % 3", "2"},
        {"7 % -3", "-2"},
        {"5.5 % 2", "1.5"},
        {"1e3 + .5 + 12.", "1012.5"},
        {"MAX(1, 2, 3,)", "3"},
        {"ABS(-4)", "4"},
        {"ARRONDI(1234.567)", "1234.57"},
        {"ARRONDI(1234.567, 0)", "1235"},
        {"ARRONDI(0.125, 2)", "0.12"},
        {"ARRONDI(2.675, 2.9)", "2.67"},
        {"ARRONDI(1250, -2)", "1200"},
        {"prime_été * 2", "10"},
    };
    // The variable is passed to each formula though a single case reads it, so an unused variable
    // must do no harm. Its accented name also shows that names aren't limited to ASCII.
    for (const auto& [formule, valeur] : CAS) EXPECT_EQ(essai(formule, {{"prime_été", 5}}), valeur) << formule;
}

TEST(FormulePaie, refuse_le_reste_avec_sa_raison) {
    // Shared by several cases below: comparisons, tuples, conditionals and indexing all end in
    // this same refusal.
    const char* admis =
        "Expression non autorisée : seuls les nombres, les variables, les opérateurs arithmétiques et les fonctions MIN, MAX, "
        "ABS, "
        "ARRONDI sont admis.";
    // The limit on exponents bears on their size whatever the sign, so -64.5 is refused like 65.
    // An operator that isn't allowed is reported before the unknown variable beside it, as
    // `inconnue << 2` shows. "A * 0,5" gets the hint about the decimal point, while "A, 0.5", also
    // split by a comma, gets the general refusal.
    const std::pair<const char*, const char*> CAS[] = {
        {"  ", "Formule vide."},
        {"2 ** 65", "Exposant trop grand (maximum 64)."},
        {"2 ** -64.5", "Exposant trop grand (maximum 64)."},
        {"A / 0", "Division par zéro."},
        {"0 ** -1", "Division par zéro."},
        {"(0 - 8) ** 0.5", "Calcul impossible : "},
        {"1e300 * 1e300", "Calcul impossible : "},
        {"MIN(5)", "Appel incorrect de MIN : "},
        {"ARRONDI(1, 2, 3)", "Appel incorrect de ARRONDI : "},
        {"MIN()", "MIN attend au moins un argument."},
        {"ARRONDI(1, n=0)", "Arguments nommés non autorisés."},
        {"min(1, 2)", "Seules les fonctions MIN, MAX, ABS, ARRONDI sont autorisées."},
        {"a", "Variable inconnue : a"},
        {"inconnue << 2", "Opérateur non autorisé."},
        {"~inconnue", "Opérateur unaire non autorisé."},
        {"'abc'", "Valeur non numérique : 'abc'"},
        {"A > 100000", admis},
        {"A, 0.5", admis},
        {"A * 0,5", "Syntaxe incorrecte : les décimales s'écrivent avec un point, 0.5"},
        {"1 if A else 2", admis},
        {"[1][0]", admis},
        {" 1", "Syntaxe incorrecte : "},
        {"1 +", "Syntaxe incorrecte : "},
        {"(1", "Syntaxe incorrecte : "},
        {"2 A", "Syntaxe incorrecte : "},
        {"system('x'); 1", "Syntaxe incorrecte : "},
    };
    // Entries are beginnings of messages: where one stops at a colon, the detail after it is left
    // free to change.
    for (const auto& [formule, refus] : CAS) EXPECT_THAT(essai(formule, {{"A", 1}}), StartsWith(refus)) << formule;
    // Nesting this deep has to end in an ordinary refusal and not exhaust the stack. The reason
    // differs from that of the short "(1", which is a plain syntax error.
    EXPECT_THAT(essai(std::string(100'000, '(')), StartsWith("Calcul impossible"));

    // SALAIRE_BASE is accepted although the set is empty, so built-in names needn't be listed by
    // the caller. The unknown ones are reported together.
    EXPECT_EQ(validation("A + B * SALAIRE_BASE", formule_paie::Noms()), "Variable(s) inconnue(s) : A, B");
    // Validation looks at names first and takes `min` for a variable, whereas evaluating the same
    // formula above complains about the function.
    EXPECT_EQ(validation("min(1, 2)", formule_paie::Noms()), "Variable(s) inconnue(s) : min");
    // Validation also computes the formula with trial values: this divisor is zero when
    // ANCIENNETE_MOIS is 1. A formula may thus be refused for a division that other values would
    // allow.
    EXPECT_EQ(validation("SALAIRE_BASE / (ANCIENNETE_MOIS - 1)"), "Division par zéro.");
    EXPECT_EQ(validation("X * 2", formule_paie::Noms{"X"}), "");
    EXPECT_THAT(validation(""), StartsWith("Syntaxe incorrecte"));
}

namespace {

// Five pay items for one employee paid 200000. SB alone is marked as contributory, so the
// contribution base is 200000 and leaves out PRIME. That gives CNSS 2.5 % = 5000, CNSS_PAT 16 % =
// 32000 and IRPP (200000 - 5000) / 10 = 19500.
class Paie : public SocieteDeTest {
protected:
    Paie() {
        // Pay items already in the test database would add lines of their own to the payslips and
        // shift the totals.
        db.delete_from("rubriques_paie", "1 = 1");
        db.insert("employes",
                  {{"code", "E1"}, {"raison_sociale", "Nze"}, {"nom", "Nze"}, {"prenom", "Marie"}, {"salaire_base", 200000}});
        rubrique("SB", "GAIN", "TAUX_SALAIRE", 100, 10, {{"est_cotisable_cnss", 1}});
        rubrique("PRIME", "GAIN", "FIXE", 30000, 20);
        rubrique("CNSS", "COTISATION", "TAUX_BASE", 2.5, 110);
        rubrique("CNSS_PAT", "COTISATION", "TAUX_BASE", 16, 120, {{"part_patronale", 1}});
        rubrique("IRPP", "RETENUE", "FORMULE", 0, 210, {{"formule", "ARRONDI((ASSIETTE_COTISABLE - 5000) / 10, 0)"}});
    }
    // `ordre` sets the place of the line and also what a formula may refer to, since it sees the
    // items that come before it. The label repeats the code, which is why the warnings expected
    // below read "CNSS — CNSS". `autres` adds columns to the common ones.
    void rubrique(const char* code, const char* type, const char* mode, double valeur, int ordre, const Row& autres = {}) {
        db.insert("rubriques_paie", Row{{"code", code},
                                        {"libelle", code},
                                        {"type_rubrique", type},
                                        {"mode_calcul", mode},
                                        {"valeur", valeur},
                                        {"ordre_affichage", ordre},
                                        {"est_actif", 1}}
                                        .mettre(autres));
    }
    /// "SB 200000", the net last.
    std::vector<std::string> bulletin() {
        // Each call replaces `avertissements`, so check the warnings before asking for another
        // payslip.
        const Bulletin b = generer_lignes(db, "E1");
        avertissements = b.avertissements;
        std::vector<std::string> montants;
        for (const Ligne& l : b.lignes) montants.push_back(l.rubrique + " " + Value(l.montant).texte());
        montants.push_back("= " + Value(calculer_totaux(db, b.lignes).net).texte());
        return montants;
    }
    std::vector<std::string> avertissements;
};
SUR_CHAQUE_MOTEUR(Paie);

}  // namespace

TEST_P(Paie, les_cotisations_suivent_une_prime_ajoutee) {
    // With a value of 0, HS yields no line at first; the test adds one by hand. Being
    // contributory, that line must then raise the contribution base.
    rubrique("HS", "GAIN", "FIXE", 0, 30, {{"est_cotisable_cnss", 1}});
    // At a base of 200000 this gives MAX(0, 0) / 10 = 0, hence no line until the base grows.
    rubrique("TAXE", "RETENUE", "FORMULE", 0, 220, {{"formule", "MAX(ASSIETTE_COTISABLE - 200000, 0) / 10"}});
    const auto montants = [](const std::vector<Ligne>& lignes) {
        std::vector<std::string> montants;
        for (const Ligne& l : lignes) montants.push_back(l.rubrique + " " + Value(l.montant).texte());
        return montants;
    };
    std::vector<Ligne> avant = generer_lignes(db, "E1").lignes;
    // 16 % would give 32000. The different amount stands for a manual correction, which
    // recalculations must leave alone.
    std::ranges::find(avant, "CNSS_PAT", &Ligne::rubrique)->montant = 30000;  // corrected by hand
    std::vector<Ligne> lignes = avant;
    // Pushed at the end, yet expected third below: recalculating puts the lines back in the order
    // of `ordre`.
    lignes.push_back({.rubrique = "HS", .libelle = "Heures", .montant = 50000, .type = "GAIN", .ordre = 30});
    // `avant` holds the lines as they were before the edit and `lignes` those after it; `lignes`
    // is rewritten in place. The base becomes 200000 + 50000 = 250000, so CNSS is 6250, IRPP 24500
    // and TAXE 50000 / 10 = 5000.
    recalculer(db, "E1", avant, lignes);
    EXPECT_THAT(montants(lignes),
                ElementsAre("SB 200000", "PRIME 30000", "HS 50000", "CNSS 6250", "CNSS_PAT 30000", "IRPP 24500", "TAXE 5000"));
    // What was taken away stays so, and the rest comes back with the bonus gone.
    avant = lignes;
    std::erase_if(lignes, [](const Ligne& l) { return l.rubrique == "IRPP"; });
    recalculer(db, "E1", avant, lignes);
    // `avant` has to be refreshed before each edit. Left with the older lines, it would still hold
    // IRPP and make its removal look like part of the next edit.
    avant = lignes;
    std::erase_if(lignes, [](const Ligne& l) { return l.rubrique == "HS"; });
    recalculer(db, "E1", avant, lignes);
    // TAXE is back to 0 and loses its line, while IRPP stays out although its formula would again
    // give 19500.
    EXPECT_THAT(montants(lignes), ElementsAre("SB 200000", "PRIME 30000", "CNSS 5000", "CNSS_PAT 30000"));
}

TEST_P(Paie, un_bulletin_suit_ses_rubriques) {
    // The net is 230000 - 5000 - 19500 = 205500. The employer's 32000 appears as a line but isn't
    // deducted.
    EXPECT_THAT(bulletin(), ElementsAre("SB 200000", "PRIME 30000", "CNSS 5000", "CNSS_PAT 32000", "IRPP 19500", "= 205500"));
    EXPECT_THAT(avertissements, ElementsAre());
    const auto lignes = generer_lignes(db, "E1").lignes;
    // The third argument fills `salaire_base`; the other totals come from the lines.
    // `total_retenues` adds the employee's contributions and the tax, 5000 + 19500, without the
    // employer's part.
    const Totaux t = calculer_totaux(db, lignes, 200000);
    EXPECT_EQ(t.colonnes(), (Row{{"salaire_base", 200000},
                                 {"total_gains", 230000},
                                 {"salaire_brut", 230000},
                                 {"cotisations_salariales", 5000},
                                 {"cotisations_patronales", 32000},
                                 {"impot_revenu", 19500},
                                 {"total_retenues", 24500},
                                 {"salaire_net", 205500}}));
    // Explanations use a decimal comma and a narrow no-break space (U+202F) between thousands. The
    // formula in the next one is quoted as typed, with its decimal points and commas untouched.
    EXPECT_EQ(expliquer(db, "E1", lignes[2], lignes), "2,5 % de l'assiette cotisable, 200\u202F000.");
    EXPECT_EQ(expliquer(db, "E1", lignes[4], lignes),
              "Formule : ARRONDI((ASSIETTE_COTISABLE - 5000) / 10, 0), avec ASSIETTE_COTISABLE = 200\u202F000.");

    // Stored and read back, its lines still know which contributions the company bears.
    db.insert("bulletins_paie",
              {{"numero", "B1"}, {"employe_code", "E1"}, {"periode_debut", "2026-09-01"}, {"periode_fin", "2026-09-30"}});
    remplacer_lignes(db, "B1", lignes);
    EXPECT_EQ(calculer_totaux(db, lignes_du_bulletin(db, "B1"), 200000).colonnes(), t.colonnes());
    EXPECT_THROW(remplacer_lignes(db, "B1", {{.rubrique = "X", .libelle = ""}}), ErreurMetier);
}

TEST_P(Paie, un_employe_a_ses_propres_rubriques) {
    const auto propre = [&](const char* code, Value valeur) {
        db.insert("employes_rubriques_paie",
                  {{"employe_code", "E1"}, {"rubrique_code", code}, {"valeur", valeur}, {"est_actif", 1}});
    };
    // A null value means he has none of his own and the item's 100 % applies. The 0 given to CNSS
    // just below is a real value and replaces the 2.5 %.
    propre("SB", nullptr);
    propre("CNSS", 0);
    propre("PRIME", 15000.5);
    // Items outside his own list, here CNSS_PAT and IRPP, don't apply to him. The PRIME line keeps
    // its half unit, but the net is a whole amount: 215000.5 gives 215000.
    EXPECT_THAT(bulletin(), ElementsAre("SB 200000", "PRIME 15000.5", "= 215000"));
    // An ASSERT, since the next lines index into the list.
    ASSERT_EQ(avertissements.size(), 2u);
    EXPECT_EQ(avertissements[0], "CNSS — CNSS : taux à 0 %, aucune cotisation ne sera calculée.");
    EXPECT_THAT(avertissements[1], StartsWith("Aucune cotisation ni retenue"));

    db.execute(
        "UPDATE rubriques_paie SET est_actif = 0 WHERE code IN ('SB', 'CNSS', 'PRIME')");  // all of his own: the others apply
    // With SB gone the contribution base is 0, so CNSS_PAT comes to 0 and has no line. The IRPP
    // formula gives (0 - 5000) / 10 = -500; the line carries 500 and is deducted, which leaves a
    // net of -500.
    EXPECT_THAT(bulletin(), ElementsAre("IRPP 500", "= -500"));
}

TEST_P(Paie, ce_qui_ne_se_calcule_pas_se_dit) {
    // CNSS, at position 110, is already computed when IRPP at 210 needs it. APRES comes at 220 and
    // is therefore still unknown.
    db.execute("UPDATE rubriques_paie SET formule = 'CNSS * APRES' WHERE code = 'IRPP'");
    rubrique("APRES", "RETENUE", "FORMULE", 0, 220);
    // Neither failure stops the payslip: both items count as 0, have no line, and the net is
    // 230000 - 5000.
    EXPECT_THAT(bulletin(), ElementsAre("SB 200000", "PRIME 30000", "CNSS 5000", "CNSS_PAT 32000", "= 225000"));
    EXPECT_THAT(avertissements, ElementsAre("IRPP — IRPP : formule invalide (Variable inconnue : APRES), montant laissé à 0.",
                                            "APRES — APRES : mode FORMULE sans formule saisie, montant laissé à 0."));
}

TEST_P(Paie, la_paie_simplifiee_tient_en_deux_montants) {
    // A salary of 0 still yields its line, while an advance left out yields none.
    EXPECT_EQ(generer_lignes_simplifiees(db, 0).size(), 1u);
    const auto lignes = generer_lignes_simplifiees(db, 150000, 20000);
    EXPECT_EQ(calculer_totaux(db, lignes).net, 130000);
    EXPECT_EQ(lignes.back().libelle, "Avance sur salaire");
}

TEST(Anciennete, ne_compte_que_les_mois_revolus) {
    // 29 February ends the month but doesn't reach day 31, so the month isn't counted.
    EXPECT_EQ(anciennete_mois("2020-01-31", "2020-02-29"), 0);
    // A time after the date is ignored.
    EXPECT_EQ(anciennete_mois("2020-01-31 00:00:00", "2020-03-31"), 2);
    // A start in the future gives 0, not a negative number of months, and the unreadable date
    // below gives 0 without throwing.
    EXPECT_EQ(anciennete_mois("2030-01-01", "2020-03-31"), 0);
    EXPECT_EQ(anciennete_mois("hier", "2020-03-31"), 0);
}
