/*
 * Checks how the screen language, chosen per user, and the print language, stored with the base's
 * options, are read, corrected and applied. The current languages live in langues, outside the
 * fixture, so a test changes them for whatever runs next in the process. The last test follows the
 * screen language into the names of a new company's lists.
 */
#include "services/parametres/langues_service.h"

#include "aide/societe_de_test.h"
#include "services/documents/document_saisie_service.h"
#include "utils/langues.h"

#include <gmock/gmock.h>

namespace {

class Langues : public SocieteDeTest {
protected:
    // Puts both languages back to French, or the next test would start in the one left here.
    ~Langues() override {
        langues::definir("fr");
        langues::definir_impression("fr");
    }
};
SUR_SQLITE(Langues);

}  // namespace

TEST_P(Langues, la_base_dit_dans_quelle_langue_on_imprime) {
    EXPECT_EQ(langues_service::langue_impression(nullptr), "fr");
    EXPECT_EQ(langues_service::langue_impression(&db), "fr") << "no options yet";
    db.insert("options_logiciel", {{"langue_impression", "en"}});
    // Arabic and Chinese fall back to French on paper, just like an empty or unknown code.
    for (const auto& [stockee, attendue] : {std::pair{"en", "en"}, {"", "fr"}, {"ar", "fr"}, {"zh", "fr"}, {"klingon", "fr"}}) {
        db.update("options_logiciel", {{"langue_impression", stockee}}, "1 = 1");
        EXPECT_EQ(langues_service::langue_impression(&db), attendue) << stockee;
    }
    const auto choix = langues_service::choix_impression();
    EXPECT_EQ(choix.front().libelle, "Français");
    EXPECT_EQ(choix.back().valeur, Value("pt"));
}

TEST_P(Langues, une_societe_neuve_imprime_dans_celle_de_son_ecran) {
    // The second pass meets the "es" stored by the first, so the proposal must replace an earlier
    // choice.
    for (const auto& [ecran, papiers] : {std::pair{"es", "es"}, {"ar", "fr"}}) {
        langues::definir(ecran);
        langues_service::proposer_impression(db);
        EXPECT_EQ(langues_service::langue_impression(&db), papiers);
    }
}

TEST_P(Langues, chacun_travaille_dans_la_sienne) {
    EXPECT_FALSE(langues_service::langue_utilisateur(&db, "admin"));
    EXPECT_FALSE(langues_service::appliquer_langues(&db, "admin")) << "he follows the station";
    EXPECT_FALSE(langues_service::langue_utilisateur(nullptr, "admin"));

    // The region is dropped: pt-BR is read back as pt.
    langues_service::enregistrer_langue_utilisateur(&db, "admin", "pt-BR");
    EXPECT_EQ(langues_service::langue_utilisateur(&db, "admin"), "pt");
    db.insert("options_logiciel", {{"langue_impression", "en"}});
    // True means that something changed, which is why the same call below answers false.
    EXPECT_TRUE(langues_service::appliquer_langues(&db, "admin"));
    EXPECT_EQ(langues::langue(), "pt");
    EXPECT_EQ(langues::langue_impression(), "en");
    EXPECT_FALSE(langues_service::appliquer_langues(&db, "admin")) << "already his";
    // A closed base gives false and no exception.
    db.close();
    EXPECT_FALSE(langues_service::appliquer_langues(&db, "admin"));
}

TEST_P(Langues, une_societe_neuve_nomme_ses_listes_dans_celle_de_qui_la_cree) {
    const auto nom = [&](const char* table, const char* code) {
        return db.fetch_scalar("SELECT libelle FROM " + std::string(table) + " WHERE code = ?", {code}).texte();
    };
    langues_service::nommer_le_depart(db);
    EXPECT_EQ(nom("unites_mesure", "BTE"), "Boîte");
    langues::definir("en");
    // The second run renames rows already named in French, so a list can follow a change of
    // language.
    langues_service::nommer_le_depart(db);
    EXPECT_EQ(nom("unites_mesure", "BTE") + ", " + nom("modes_paiement", "ESP") + ", " + nom("types_taxes", "TVA18"),
              "Box, Cash, VAT");
    EXPECT_EQ(document_saisie_service::tiers_habituel(db, Sens::VENTE)->nom, "Walk-in customers")
        << "still proposed on an invoice";
}
