// The numbers of documents. Two stations that take them at once are in postes/postes_test.cpp.

#include "services/societe/numerotation.h"

#include "aide/societe_de_test.h"
#include "base/dates.h"
#include "base/nombres.h"
#include "modules/modeles.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// The tests pass the instant themselves, so changes of year and late clocks can be played without
// waiting for the real one.
class Numerotation : public SocieteDeTest {
protected:
    void sequence(const char* code, const Row& valeurs) {
        db.update("parametres_numerotation", valeurs, "code_type = ?", {code});
    }
    std::string le(const std::string& instant, const char* code = "FACTURE_VENTE") {
        return numerotation::suivant(db, code, instant);
    }
    // Returns the text of the refusal. If no exception comes, the number itself is returned, and
    // the caller's match on the message fails and shows it.
    std::string refus(const char* code) {
        try {
            return numerotation::suivant(db, code);
        } catch (const NumerotationError& e) {
            return e.what();
        }
    }
};
SUR_CHAQUE_MOTEUR(Numerotation);

}  // namespace

TEST_P(Numerotation, chaque_annee_recommence_a_un) {
    // A preview takes nothing: the real call just after it gets the same number.
    EXPECT_EQ(numerotation::apercu(db, "FACTURE_VENTE", "2025-12-30 10:00:00"), "FAV-2025-000001");
    EXPECT_EQ(le("2025-12-30 10:00:00"), "FAV-2025-000001");
    EXPECT_EQ(le("2025-12-31 23:59:59"), "FAV-2025-000002");
    EXPECT_EQ(numerotation::apercu(db, "FACTURE_VENTE", "2026-01-01 00:00:00"), "FAV-2026-000001");
    EXPECT_EQ(le("2026-01-01 00:00:00"), "FAV-2026-000001");
}

TEST_P(Numerotation, une_sequence_corrigee_garde_sa_place) {
    le("2025-12-30 10:00:00");
    // This copy is read while the last value is 1, and the next line raises it to 2 in the
    // database. Saving the prefix column alone keeps the stale 1 from being written back, so 3
    // follows.
    auto sequence = *modeles::par_code(db, PARAMETRES_NUMEROTATION, "FACTURE_VENTE");
    le("2025-12-30 11:00:00");  // at another station, while the sheet is open

    // A new prefix neither gives a number back nor keeps the next year from starting at one …
    ASSERT_TRUE(sequence.mettre("prefixe", "FA-").save_columns({"prefixe"}));
    EXPECT_EQ(le("2025-12-30 12:00:00"), "FA-2025-000003");
    ASSERT_TRUE(sequence.mettre("prefixe", "F-").save_columns({"prefixe"}));
    EXPECT_EQ(le("2026-01-02 08:00:00"), "F-2026-000001");

    // … and whoever types a last value goes on from there, on whatever day.
    ASSERT_TRUE(sequence.mettre("derniere_valeur", 500).save_columns({"derniere_valeur"}));
    // The number depends on today's date, so only its end is compared: 500 + 1, with no restart at
    // one even though the last number was taken in 2026.
    EXPECT_THAT(le(maintenant()), testing::EndsWith("-000501"));
}

TEST_P(Numerotation, une_horloge_en_retard_ne_revient_pas_a_l_annee_passee) {
    le("2025-12-31 23:59:50");
    EXPECT_EQ(le("2026-01-01 00:00:04"), "FAV-2026-000001");
    // Once 2026 has begun, an instant a few seconds before midnight stays in the 2026 series and
    // takes its next number, so two stations with slightly different clocks don't switch the year
    // back and forth.
    EXPECT_EQ(le("2025-12-31 23:59:55"), "FAV-2026-000002");
    EXPECT_EQ(le("2026-01-01 00:00:10"), "FAV-2026-000003");
    EXPECT_EQ(le("2025-12-31 23:59:59"), "FAV-2026-000004");
    // A date without a time is a chosen day, not a slow clock, and is numbered in its own year. No
    // document is stored in this test, so none bears 000001 of 2025.
    EXPECT_EQ(le("2025-12-31"), "FAV-2025-000001") << "the evening before, invoiced in the morning";
}

TEST_P(Numerotation, une_horloge_qui_fut_fausse_n_entraine_pas_la_suite) {
    // Takes a number and stores a document that bears it, so the series of each year can be found
    // again in the table.
    const auto facturer = [&](const std::string& instant) {
        const std::string numero = le(instant);
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", "FACTURE_VENTE"},
                                        {"sens", "VENTE"},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_nom", "Awa"}});
        return numero;
    };
    facturer("2026-12-30 08:00:00");
    facturer("2026-12-30 09:00:00");
    EXPECT_EQ(facturer("2036-01-01 00:00:00"), "FAV-2036-000001") << "an empty battery";
    // The jump to 2036 must not hold later invoices there. Two stored documents bear 2026 numbers,
    // so the series goes on at 3.
    EXPECT_EQ(facturer("2026-12-31 08:00:00"), "FAV-2026-000003");
    EXPECT_EQ(facturer("2000-01-01 00:00:00"), "FAV-2026-000004") << "the other kind of empty battery";
}

TEST_P(Numerotation, chaque_sequence_a_sa_forme) {
    // A monthly restart puts the month into the number, 202506 then 202507, and July begins at one
    // again. The suffix comes after the digits.
    sequence("DEVIS_PROFORMA", {{"reinitialiser_mois", 1}, {"suffixe", "/L"}});
    EXPECT_EQ(le("2025-06-30 08:00:00", "DEVIS_PROFORMA"), "PRO-202506-000001/L");
    EXPECT_EQ(le("2025-07-01 08:00:00", "DEVIS_PROFORMA"), "PRO-202507-000001/L");

    // Without a yearly restart the year is left out. A length of 0 means six digits, as 000042
    // shows below, and that is a minimum: 1234567 isn't cut.
    sequence("PROJET", {{"reinitialiser_annee", 0}, {"longueur_sequence", 0}, {"derniere_valeur", 1234566}});
    EXPECT_EQ(le("2025-06-30 08:00:00", "PROJET"), "PRJ-1234567");
    sequence("PROJET", {{"derniere_valeur", 41}});
    EXPECT_EQ(le("2026-06-30 08:00:00", "PROJET"), "PRJ-000042");
}

TEST_P(Numerotation, un_numero_deja_porte_est_saute) {
    // The counter stands at 40 while payments already bear 41 to 100. Both the preview and the
    // real call must pass over all sixty and give 101; the counter then goes on from there to 102.
    sequence("RGL", {{"reinitialiser_annee", 0}, {"derniere_valeur", 40}});
    for (int n = 41; n < 101; ++n)
        db.insert("reglements", {{"numero", "RGL-" + avec_zeros(std::to_string(n), 6)},
                                 {"type_reglement", "ENCAISSEMENT_CLIENT"},
                                 {"sens", "ENCAISSEMENT"},
                                 {"tiers_nom", "Awa"},
                                 {"mode_paiement_code", "ESP"}});
    EXPECT_EQ(numerotation::apercu(db, "RGL"), "RGL-000101");
    EXPECT_EQ(numerotation::suivant(db, "RGL"), "RGL-000101");
    EXPECT_EQ(numerotation::suivant(db, "RGL"), "RGL-000102");
}

TEST_P(Numerotation, refuse_une_transaction_ouverte_et_une_sequence_inconnue) {
    // The refusal inside an open transaction must use up no number, so the next call outside still
    // gets 000001.
    EXPECT_THROW(db.bloc([&] { numerotation::suivant(db, "FACTURE_VENTE"); }), NumerotationError);
    EXPECT_EQ(le("2026-01-01 08:00:00"), "FAV-2026-000001");

    // FACTURE is only the beginning of a known code, which isn't enough. The message lists the
    // types present, or says there are none once the table is emptied.
    EXPECT_THAT(refus("FACTURE"), HasSubstr("'FACTURE'.\nTypes disponibles : ABONNEMENT, AVOIR_FINANCIER, "));
    db.execute("DELETE FROM parametres_numerotation");
    EXPECT_THAT(refus("FACTURE"), HasSubstr("Types disponibles : (aucun)"));
}
