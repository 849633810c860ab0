// Country sets: read, proved by their examples, applied to some pay items, written back.

#include "aide/societe_de_test.h"
#include "config/chemins.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "services/paie/paie_pays_service.h"
#include "services/paie/paie_service.h"

#include <gmock/gmock.h>

using namespace paie_pays_service;
using testing::HasSubstr, testing::IsEmpty, testing::SizeIs, testing::StartsWith;

// Empty text means the set was accepted. JeuInvalide alone is caught, so a parsing error that
// escaped under another type would fail the test.
static std::string refus(const std::string& json) {
    try {
        lire_texte(json);
        return {};
    } catch (const JeuInvalide& e) {
        return e.what();
    }
}
/// A set of one pay item `r`, and whatever follows.
static std::string jeu(const std::string& r, const std::string& suite = "") {
    // The country is written in small letters between spaces on purpose, as a file typed by hand
    // might have it. `suite` follows the closing bracket of the array, so it has to bring its own
    // leading comma.
    return R"({"format": 1, "pays": " ga ", "libelle": "Essai", "rubriques": [)" + r + "]" + suite + "}";
}

TEST(JeuxDePaie, ceux_du_programme_tiennent_leurs_exemples) {
    // Each entry of the folder must come back as a set, so one that is left out shows as a
    // difference in count. A stray file placed there would break the test as well.
    EXPECT_THAT(jeux_livres(), SizeIs(std::distance(std::filesystem::directory_iterator(resource_path("data/paie")), {})));
}

TEST(JeuxDePaie, un_jeu_douteux_est_refuse_avec_sa_raison) {
    // The code is in small letters while the messages below say X: codes are put in capitals on
    // reading.
    const std::string f =
        R"({"code": "x", "libelle": "X", "type_rubrique": "GAIN", "mode_calcul": "FORMULE", "formule": "SALAIRE_BASE * 2"})";
    const auto exemple = [&](const std::string& e) { return jeu(f, R"(, "exemples": [)" + e + "]"); };
    // Since codes are capitalised, `x` and `X` collide as duplicates. The names under `attendu`
    // aren't, so `x` finds no item there. A missing calculation mode is filled in, but an explicit
    // null is refused. Examples tolerate a small gap: 500.002 * 2 = 1000.004 passes for 1000,
    // while 500.003 * 2 = 1000.006 is refused and shown as 1000.01.
    const std::pair<std::string, const char*> CAS[] = {
        {"{", "Fichier de paramétrage illisible : "},
        {"\xEF\xBB\xBF{}", "Fichier de paramétrage illisible : "},
        {"[]", "Ce fichier n'est pas un paramétrage de paie Vernalis."},
        {R"({"format": 2})", "Ce fichier n'est pas un paramétrage de paie Vernalis."},
        {R"({"format": 1, "pays": " "})", "Le paramétrage ne dit pas quel pays il règle."},
        {jeu(""), "Le paramétrage ne contient aucune rubrique."},
        {jeu(R"({"code": "A", "valeur": "deux"})"), "Rubrique A : « valeur » doit être un nombre."},
        {jeu(f + "," + R"({"code": "X", "libelle": "X", "type_rubrique": "GAIN"})"),
         "Code de rubrique vide, trop long ou en double : X"},
        {jeu(R"({"code": "A", "libelle": "A", "type_rubrique": "gain"})"), "Rubrique A : type ou mode de calcul inconnu."},
        {jeu(R"({"code": "A", "libelle": "A", "type_rubrique": "GAIN", "mode_calcul": null})"),
         "Rubrique A : type ou mode de calcul inconnu."},
        {jeu(R"({"code": "A", "libelle": "A", "type_rubrique": "GAIN", "mode_calcul": "FORMULE"})"),
         "Rubrique A : formule refusée — Syntaxe incorrecte"},
        {exemple(R"({"titre": "E", "variables": {}, "attendu": {"X": 1}})"),
         "Exemple « E », X : Variable inconnue : SALAIRE_BASE"},
        {exemple(R"({"titre": "E", "variables": {"SALAIRE_BASE": 500}, "attendu": {"x": 1000}})"),
         "Exemple « E » : x n'est pas une rubrique à formule de ce paramétrage."},
        {exemple(R"({"titre": "E", "variables": {"SALAIRE_BASE": 500.003}, "attendu": {"X": 1000}})"),
         "Exemple « E » : X donne 1000.01 au lieu de 1000. Le paramétrage se contredit"},
        {exemple(R"({"titre": "E", "variables": {"SALAIRE_BASE": 500.002}, "attendu": {"X": 1000}})"), ""},
        {exemple("3"), "Les exemples de ce paramétrage sont illisibles"},
    };
    for (const auto& [texte, raison] : CAS) {
        const std::string dit = refus(texte);
        EXPECT_THAT(dit, StartsWith(raison)) << texte;
        // Any text starts with an empty prefix, so the line above proves nothing for the case that
        // should be accepted. This one requires a message exactly when a reason is expected.
        EXPECT_EQ(dit.empty(), !*raison) << texte;
    }
    const Row lue =
        lire_texte(jeu(R"({"code": "a", "libelle": "A", "type_rubrique": "GAIN", "est_imposable": null})")).rubriques[0];
    // Three results read in one go: code `A` in capitals, mode `FIXE` by default, and 0 for a flag
    // given as null.
    EXPECT_EQ(lue.texte("code") + lue.texte("mode_calcul") + lue.texte("est_imposable"), "AFIXE0");
}

namespace {
// Applying a set requires rights, hence the login as admin. `rbac()` is reached from outside the
// fixture, so the destructor clears it to keep the login from leaking into the next test.
class ParametragePaie : public SocieteDeTest {
protected:
    ParametragePaie() { rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs()); }
    ~ParametragePaie() override { rbac().clear(); }
};
SUR_CHAQUE_MOTEUR(ParametragePaie);
}  // namespace

TEST_P(ParametragePaie, ne_change_que_ce_qui_est_coche) {
    const auto rubrique = [&](const char* code) {
        // A missing item gives an empty row, so the expectation fails with a readable difference
        // instead of dereferencing nothing.
        return db.table("rubriques_paie").where("code", "=", code).first().value_or(Row());
    };
    // Two choices made by the company, the item switched off and its account, which applying the
    // set must not undo.
    db.execute("UPDATE rubriques_paie SET est_actif = 0, compte_dette = '431' WHERE code = 'CNSS_SAL'");
    const Jeu gabon = lire(resource_path("data/paie/GA.json"));
    // Codes match whatever their case. CNAMGS_SAL is created, CNSS_SAL modified and SB already the
    // same; INCONNUE is skipped and enters none of the three counts.
    const Bilan bilan = appliquer(db, gabon, {"cnss_sal", "CNAMGS_SAL", "SB", "INCONNUE"});
    EXPECT_EQ(std::tuple(bilan.creees, bilan.modifiees, bilan.inchangees), std::tuple(1, 1, 1));
    EXPECT_THAT(rubrique("CNSS_SAL").texte("formule"), HasSubstr("1500000"));
    // "0" followed by "431": still inactive, with its account kept.
    EXPECT_EQ(rubrique("CNSS_SAL").texte("est_actif") + rubrique("CNSS_SAL").texte("compte_dette"), "0431");
    // CNSS_PAT wasn't ticked, so it keeps its old mode even though the set has another definition
    // for it.
    EXPECT_EQ(rubrique("CNSS_PAT").texte("mode_calcul"), "TAUX_BASE");
    // The two items left unticked still stand out, one as different and one as absent. CNSS_SAL
    // counts as identical although it is inactive, so the company's own choices aren't seen as
    // differences.
    for (const Ecart& e : comparer(db, gabon))
        EXPECT_EQ(e.etat, e.code == "CNSS_PAT"     ? Ecart::MODIFIEE
                          : e.code == "CNAMGS_PAT" ? Ecart::NOUVELLE
                                                   : Ecart::IDENTIQUE)
            << e.code;

    // What is exported comes back the same.
    const DossierDeTest dossier;
    ecrire(exporter(db, "XX", "Chez nous"), dossier / "jeu.json");
    // The layout of the file is pinned too: a whole number keeps its ".0" and an empty formula is
    // written out.
    EXPECT_THAT(dossier.lire("jeu.json"), HasSubstr("\"valeur\": 100.0,\n   \"formule\": \"\""));
    for (const Ecart& e : comparer(db, lire(dossier / "jeu.json"))) EXPECT_EQ(e.etat, Ecart::IDENTIQUE) << e.code;

    // Kept for the end because the steps above need the login. The refusal comes even for SB,
    // which would change nothing.
    rbac().clear();
    EXPECT_THROW(appliquer(db, gabon, {"SB"}), DroitRefuse);
}

TEST_P(ParametragePaie, une_cotisation_arrive_chez_qui_a_ses_propres_rubriques) {
    for (const char* code : {"MARIE", "LUC", "AWA"})
        db.insert("employes", {{"code", code}, {"raison_sociale", code}, {"nom", code}, {"prenom", "."}});
    // MARIE has a list without the contribution and LUC has one that already includes it. AWA has
    // no list at all, so the general items apply to her and she lacks nothing.
    for (const auto& [employe, rubrique] : {std::pair{"MARIE", "SB"}, {"LUC", "SB"}, {"LUC", "CNAMGS_SAL"}})
        db.insert("employes_rubriques_paie", {{"employe_code", employe}, {"rubrique_code", rubrique}});
    const Jeu gabon = lire(resource_path("data/paie/GA.json"));
    appliquer(db, gabon, {"CNAMGS_SAL"});
    const auto sans = employes_sans(db, gabon, {"cnamgs_sal"});
    // An ASSERT, because `front()` on an empty list would be undefined.
    ASSERT_THAT(sans, SizeIs(1));
    EXPECT_EQ(sans.front().employe_code, "MARIE");
    EXPECT_FALSE(sans.front().cotise_ailleurs);

    // Who pays the contributions of another country isn't asked for these too.
    appliquer(db, lire_texte(jeu(R"({"code": "IPRES", "libelle": "IPRES", "type_rubrique": "COTISATION"})")), {"IPRES"});
    db.insert("employes_rubriques_paie", {{"employe_code", "MARIE"}, {"rubrique_code", "IPRES"}});
    // IPRES is a contribution that the Gabon set doesn't contain, and having it in her list is
    // enough to raise the flag. She is still returned, as CNAMGS_SAL is still missing from it.
    EXPECT_TRUE(employes_sans(db, gabon, {"CNAMGS_SAL"}).front().cotise_ailleurs);

    // `sans` was read before IPRES was added, and completing her list must keep what has been
    // added since. She ends with SB, IPRES and CNAMGS_SAL, the three counted below.
    completer_listes(db, sans);
    EXPECT_THAT(employes_sans(db, gabon, {"cnamgs_sal"}), IsEmpty());
    EXPECT_THAT(paie_service::rubriques_pour_bulletin(db, "MARIE"), SizeIs(3));
}
