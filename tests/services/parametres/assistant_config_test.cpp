/*
 * Exercises the setup assistant's service on a test base, along with three pure helpers that need
 * none: the proposed financial year, the currency of a country and its number of decimals. The
 * fixture logs the admin in and holds two records not yet saved, a company and a year. Tests point
 * to such records from a list of entries and pass the list to enregistrer. A refusal comes back as
 * false, with an error filed under the field's name in that same list, so each test reads saisie
 * after the call and may correct it and submit it again.
 */
#include "services/parametres/assistant_config.h"

#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/droits/droits_de_test.h"

using namespace assistant_config;

namespace {

class Assistant : public DroitsDeTest {
protected:
    Assistant() { rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs()); }

    // value() throws when the code is absent, so a missing row stops the test instead of comparing
    // blanks.
    BaseModel ligne(const ModelDef& table, std::string_view code) { return modeles::par_code(db, table, code).value(); }
    std::int64_t nombre(const char* table) { return db.fetch_scalar("SELECT COUNT(*) FROM " + std::string(table)).entier(); }

    // The company starts without values. The year is prefilled for a first month of January around
    // 15 March 2026, so it is EX2026, from 2026-01-01 to 2026-12-31.
    BaseModel societe{db, PARAMETRES_SOCIETE},
        exercice{db, EXERCICES_COMPTABLES, compta_model::exercice_propose(1, "2026-03-15")};
};

}  // namespace

// The year opens on the first of the given month and must contain the given day. With April and 15
// March 2026, April 2026 would open too late, so it starts on 2025-04-01, and the code takes the
// year of the start: EX2025. The last case crosses a leap February and ends on the 28th of the
// next one.
TEST(ExercicePropose, tient_le_jour_dans_douze_mois) {
    struct {
        int mois;
        const char *jour, *code, *debut, *fin;
    } cas[] = {{1, "2026-03-15", "EX2026", "2026-01-01", "2026-12-31"},
               {4, "2026-03-15", "EX2025", "2025-04-01", "2026-03-31"},
               {7, "2026-06-30", "EX2025", "2025-07-01", "2026-06-30"},
               {3, "2024-03-01", "EX2024", "2024-03-01", "2025-02-28"}};
    for (const auto& c : cas) {
        const Row annee = compta_model::exercice_propose(c.mois, c.jour);
        EXPECT_EQ(annee.texte("code"), c.code);
        EXPECT_EQ(annee.texte("date_debut") + annee.texte("date_fin"), std::string(c.debut) + c.fin);
    }
}

// XAF and XOF are exchanged to suit the country, and surrounding blanks in its name don't matter.
// A currency outside that pair stays, as does one whose country gives no reason to change: Ghana,
// or a city typed as a country.
TEST(Devise, suit_le_franc_du_pays) {
    const struct {
        const char *devise, *pays, *attendue;
    } cas[] = {{"XAF", "Togo", "XOF"},  {"XAF", " Côte d'Ivoire", "XOF"}, {"XAF", "Gabon", "XAF"}, {"XOF", "Cameroun", "XAF"},
               {"XAF", "Ghana", "XAF"}, {"GNF", "Mali", "GNF"},           {"XAF", "Lomé", "XAF"}};
    for (const auto& c : cas) EXPECT_EQ(devise_du_pays(c.devise, c.pays), c.attendue) << c.pays;
}

TEST(Devise, a_des_centimes_hors_des_francs) {
    // The lower-case code shows that case is ignored.
    for (const char* franc : {"XAF", "XOF", "GNF", "cdf"}) EXPECT_EQ(decimales_de(franc), 0) << franc;
    for (const char* autre : {"GHS", "MAD", "EUR"}) EXPECT_EQ(decimales_de(autre), 2) << autre;
}

TEST_P(Assistant, se_propose_jusqu_a_ce_que_la_societe_soit_prete) {
    EXPECT_TRUE(doit_proposer(db));
    // Cancelling alone does not silence the assistant; ne_plus_proposer does.
    marquer(db, ANNULE);
    EXPECT_TRUE(doit_proposer(db));
    EXPECT_TRUE(ne_plus_proposer(db));
    EXPECT_FALSE(doit_proposer(db));
    // Lifts the mask again, so that the last check of this test depends on the company and not on
    // this choice.
    db.update("options_logiciel", {{"assistant_config_masque", 0}}, "id = 1");

    // A name made of blanks counts as empty. The year beside it is valid, yet must not be saved
    // either.
    std::vector<reglages_service::Ecriture> saisie = {{&societe, {{"raison_sociale", "  "}}}, {&exercice, {{"est_courant", 1}}}};
    EXPECT_FALSE(enregistrer(db, saisie));
    EXPECT_EQ(saisie[0].erreurs.count("raison_sociale"), 1u);
    EXPECT_EQ(nombre("exercices_comptables"), 0);  // nothing is written by halves

    saisie[0].valeurs.mettre("raison_sociale", "Quincaillerie du Port");
    ASSERT_TRUE(enregistrer(db, saisie));
    // Nobody typed a currency, so this one was filled in while saving.
    EXPECT_EQ(societe_model::parametres(db).texte("devise_code"), "XAF");
    EXPECT_EQ(modeles::par_defaut(db, EXERCICES_COMPTABLES)->texte("code"), "EX2026");
    marquer(db, ANNULE);  // of a later run: the company is set up all the same
    EXPECT_TRUE(etat(db).execute);
    EXPECT_FALSE(doit_proposer(db));
}

TEST_P(Assistant, refuse_un_prefixe_pris_et_des_annees_qui_se_chevauchent) {
    BaseModel factures = ligne(PARAMETRES_NUMEROTATION, "FACTURE_VENTE"),
              devis = ligne(PARAMETRES_NUMEROTATION, "DEVIS_PROFORMA");
    // The quote prefix is PRO-, so this clash is found without regard to case.
    std::vector<reglages_service::Ecriture> saisie = {{&factures, {{"prefixe", "pro-"}}}};
    EXPECT_FALSE(enregistrer(db, saisie));
    EXPECT_EQ(saisie[0].erreurs.count("prefixe"), 1u);
    EXPECT_EQ(ligne(PARAMETRES_NUMEROTATION, "FACTURE_VENTE").texte("prefixe"), "FAV-");
    // Prefixes are compared as they will stand once the whole list is saved. Checked one by one
    // against the stored rows, each would collide with the other's old value.
    saisie = {{&factures, {{"prefixe", "PRO-"}}}, {&devis, {{"prefixe", "FAV-"}}}};  // exchanged
    EXPECT_TRUE(enregistrer(db, saisie));

    saisie = {{&exercice, {{"est_courant", 1}}}};
    ASSERT_TRUE(enregistrer(db, saisie));
    db.insert("plan_comptable", {{"numero", "571"}, {"libelle", "Caisse"}, {"type_compte", "ACTIF"}});
    db.insert("ecritures_comptables", {{"exercice_code", "EX2026"},
                                       {"numero_piece", "1"},
                                       {"date_ecriture", "2026-11-02"},
                                       {"journal_code", "CA"},
                                       {"libelle", "Vente"},
                                       {"compte_numero", "571"}});
    // The entry of 2 November would fall outside a year that ends on 31 October.
    saisie = {{&exercice, {{"date_fin", "2026-10-31"}}}};
    EXPECT_FALSE(enregistrer(db, saisie));
    EXPECT_EQ(saisie[0].erreurs.count("date_fin"), 1u);
    // The proposal for April is also coded EX2026, hence the new code below: the refusal must come
    // from the dates. The year runs from 2026-04-01 and overlaps the saved one until December.
    BaseModel suivant(db, EXERCICES_COMPTABLES, compta_model::exercice_propose(4, "2026-05-01"));
    suivant.mettre("code", "EX2026B");
    saisie = {{&suivant, {{"est_courant", 1}, {"date_debut", "2026-04-01"}}}};
    EXPECT_FALSE(enregistrer(db, saisie));
    EXPECT_EQ(nombre("exercices_comptables"), 1);
}

TEST_P(Assistant, une_annee_qui_a_des_pieces_ne_devient_pas_la_suivante) {
    std::vector<reglages_service::Ecriture> saisie = {{&exercice, {{"est_courant", 1}}}};
    ASSERT_TRUE(enregistrer(db, saisie));
    // Replaces saisie, which is captured by reference, so the errors of the latest call can be
    // read after it.
    const auto dater = [&](const char* debut, const char* fin) {
        saisie = {{&exercice, {{"date_debut", debut}, {"date_fin", fin}}}};
        return enregistrer(db, saisie);
    };
    EXPECT_TRUE(dater("2027-01-01", "2027-12-31")) << "nothing lies in it yet";
    EXPECT_TRUE(dater("2026-01-01", "2026-12-31"));
    // Dated on the very last day of the year, so the closing day counts as part of it.
    db.insert("depenses", {{"numero", "DEP-1"}, {"libelle", "Eau"}, {"date_depense", "2026-12-31"}});
    EXPECT_FALSE(dater("2027-01-01", "2027-12-31"));
    EXPECT_EQ(saisie[0].erreurs.count("date_debut"), 1u);
    // Allowed because 2026-12-31 still lies between the new dates.
    EXPECT_TRUE(dater("2026-07-01", "2027-06-30")) << "dates may be corrected";
}

SUR_CHAQUE_MOTEUR(Assistant);
