/*
 * Checks the translation layer, from reading catalogues to filling named fields. Two languages are
 * in play: that of the windows, set by definir, and that of printed documents, set by
 * definir_impression. A text with no usable translation falls back to its French source. Both
 * settings are global, so the fixture resets them after each test. Another test goes through the
 * shipped catalogues, where a translation must keep the fields, line breaks and bars of its
 * source.
 */
#include "utils/langues.h"
#include "aide/dossier.h"

#include <gmock/gmock.h>
#include <algorithm>
#include <map>
#include <set>
#include <thread>

using testing::ElementsAre;

namespace {

/// English as the station's own translations give it: they lie over the shipped catalogue.
class LanguesTest : public testing::Test {
protected:
    // Holds the awkward cases: two sources sharing one translation, a field renamed by mistake, a
    // blank translation, and one source with a second sense after ¦. English is not active until a
    // test calls definir.
    void SetUp() override {
        poser("en", R"({"textes": {
            "Enregistrer test": {"traduction": "Save it"}, "Tous test": {"traduction": "All t"}, "Toutes test": {"traduction": "All t"},
            "Reste {n} pièces": {"traduction": "{n:g} left"}, "Faux {n}": {"traduction": "Wrong {m}"},
            "Bon test": {"traduction": "Good"}, "Bon test¦document": {"traduction": "Note"}, "Vide test": {"traduction": "  "}, "A & B test": {"traduction": "B & A"}}})");
    }
    void TearDown() override {
        langues::definir_impression("fr");
        langues::definir("fr");
    }
    void poser(const std::string& code, const char* json) { dossier.poser("config/traductions/" + code + ".json", json); }
    DossierDeTest dossier;
};

/// The names between braces.
std::set<std::string> champs(const std::string& texte) {
    std::set<std::string> noms;
    // The name ends at a colon or a closing brace, so the format is dropped: in "{n:g} left" the
    // brace is at 0 and the colon at 2, which gives "n". Being a set, the result ignores order and
    // repeats.
    for (std::size_t i = texte.find('{'); i != texte.npos; i = texte.find('{', i + 1))
        noms.insert(texte.substr(i + 1, texte.find_first_of(":}", i) - i - 1));
    return noms;
}

}  // namespace

// A translation that loses any of this shows nothing, or something else than what the French says.
TEST(CataloguesTest, les_traductions_gardent_champs_lignes_et_barres) {
    for (const auto& langue : langues::toutes()) {
        const auto textes = langues::charger_livre(langue.code);
        const std::map<std::string, std::string> traductions(textes.begin(), textes.end());
        for (const auto& [source, traduction] : textes) {
            SCOPED_TRACE(langue.code + " : " + source + " → " + traduction);
            EXPECT_EQ(champs(traduction), champs(source));
            // A lost line break or bar would change how many parts the text splits into.
            for (const char c : {'\n', '|'}) EXPECT_EQ(std::ranges::count(traduction, c), std::ranges::count(source, c));
            // A label already translated may pass through the catalogue again.
            const auto encore = traductions.find(traduction);
            // If a translation is itself a source in the same catalogue, it must translate to
            // itself, or a second pass would change the label.
            EXPECT_TRUE(traduction == source || encore == traductions.end() || encore->second == traduction) << encore->second;
        }
    }
}

TEST_F(LanguesTest, normalise_les_codes) {
    // Case and region are ignored, CN stands for zh, and an empty or unknown code gives French.
    for (auto [code, attendu] :
         {std::pair{"EN_us", "en"}, {"pt-BR", "pt"}, {"CN", "zh"}, {"zh_CN", "zh"}, {"", "fr"}, {"de", "fr"}})
        EXPECT_EQ(langues::normaliser(code), attendu);
}

TEST_F(LanguesTest, traduit_le_coeur_et_garde_la_decoration) {
    EXPECT_EQ(langues::definir("en"), "en");
    EXPECT_EQ(tr("Enregistrer test"), "Save it");
    // Marks around the text are set aside for the lookup and put back, so one entry serves the
    // decorated forms too.
    EXPECT_EQ(tr("✓ Enregistrer test *") + tr("③ Enregistrer test"), "✓ Save it *③ Save it");
    // In a label && stands for a literal ampersand; the catalogue holds it single, and it is
    // doubled again on the way out.
    EXPECT_EQ(tr("A && B test"), "B && A");
    EXPECT_EQ(tr_menu("Enregistrer test\tCtrl+S"), "Save it\tCtrl+S");
    // Comes back unchanged: empty, made of marks alone, translated by blanks, or absent from the
    // catalogue.
    for (const char* tel_quel : {"", "...", "— —", "Vide test", "Inconnu au catalogue"}) EXPECT_EQ(tr(tel_quel), tel_quel);
}

TEST_F(LanguesTest, les_fleches_vont_dans_le_sens_de_la_lecture) {
    poser("ar", R"({"textes": {"Suite test": {"traduction": "التالي"}}})");
    langues::definir("ar");
    EXPECT_EQ(tr("▶ Suite test"), "◀ التالي");
    // A lone arrow turns round, but an unknown text stays French and keeps its quotation marks as
    // they are.
    EXPECT_EQ(tr("→") + tr("« Inconnu au catalogue »"), "←« Inconnu au catalogue »");
    EXPECT_EQ(tr("«"), "\u200E»\u200E");
}

TEST_F(LanguesTest, un_mot_dit_lequel_de_ses_sens_il_a) {
    // In French the part after ¦ is dropped, since it serves just to pick a sense.
    EXPECT_EQ(tr("Bon test¦document") + ", " + tr("Bon test¦document *"), "Bon test, Bon test *");
    langues::definir("en");
    // "document" has an entry of its own and gives Note; "qualité" has none and falls back to the
    // plain "Bon test".
    EXPECT_EQ(tr("Bon test") + ", " + tr("Bon test¦document") + ", " + tr("Bon test¦qualité") + ", " + tr("Bon test¦document *"),
              "Good, Note, Good, Note *");
}

TEST_F(LanguesTest, champs_nommes) {
    // Decimals take the French comma, and doubled braces come out single.
    EXPECT_EQ(tr("{n} {x:.2f} {x:g} {{a}}", {{"n", "é"}, {"x", 2.5}}), "é 2,50 2,5 {a}");
    EXPECT_EQ(tr("{n:g}", {{"n", 5000000.0}}), "5\u202F000\u202F000");
    // One missing value leaves the whole text unfilled, even the {n} that was given.
    EXPECT_EQ(tr("{manque} {n}", {{"n", 1}}), "{manque} {n}");
    EXPECT_EQ(tr("{n} sans champ"), "{n} sans champ");
    langues::definir("en");
    EXPECT_EQ(tr("Reste {n} pièces", {{"n", 3}}), "3 left");
    EXPECT_EQ(tr("Faux {n}", {{"n", 3}}), "Faux 3");  // a wrong translation falls back to French
}

TEST_F(LanguesTest, les_documents_ont_leur_langue) {
    langues::definir("en");
    EXPECT_EQ(tr_impression("Enregistrer test"), "Enregistrer test");
    // Starts from a label already translated for the windows, finds its French source, then gives
    // it in the document language.
    EXPECT_EQ(tr_libelle_impression("Save it"), "Enregistrer test");
    // Two sources share this translation, and "Tous test" is the one returned.
    EXPECT_EQ(tr_libelle_impression("All t"), "Tous test");
    {
        // While this object lives, tr on this thread speaks the document language; tr_libelle
        // keeps to that of the windows.
        const langues::PourImpression portee;
        EXPECT_EQ(tr("Enregistrer test"), "Enregistrer test");
        EXPECT_EQ(tr_libelle("Enregistrer test"), "Save it");
        // The temporary thread is joined at the end of the statement, so its check runs while
        // portee is still alive.
        std::jthread([] { EXPECT_EQ(tr("Enregistrer test"), "Save it"); });  // the others go on speaking theirs
    }
    EXPECT_EQ(tr("Enregistrer test"), "Save it");
    // Arabic is not accepted for documents: the call returns French, the language actually in
    // force.
    EXPECT_EQ(langues::definir_impression("ar"), "fr");
    EXPECT_EQ(langues::definir_impression("en"), "en");
    EXPECT_EQ(tr_impression("Enregistrer test"), "Save it");
}

TEST_F(LanguesTest, la_langue_du_poste) {
    EXPECT_EQ(langues::langue_enregistree(), "fr");
    dossier.poser("config/installation.ini", "[installation]\nlangue = en\n");
    EXPECT_EQ(langues::langue_enregistree(), "en");
    langues::enregistrer("pt-BR");
    EXPECT_EQ(langues::langue_enregistree(), "pt");
    // An empty code in user.ini gives French and does not fall through to the "en" of
    // installation.ini.
    dossier.poser("config/user.ini", "[langue]\ncode =\n");
    EXPECT_EQ(langues::langue_enregistree(), "fr");
}

TEST_F(LanguesTest, un_catalogue_abime_laisse_le_francais) {
    poser("ar", "{abîmé");
    langues::definir("ar");
    EXPECT_EQ(tr("Enregistrer test"), "Enregistrer test");
}

TEST_F(LanguesTest, les_abonnes_sont_prevenus_malgre_l_echec_de_l_un) {
    std::vector<std::string> recus;
    // Subscribed first, so its exception comes before the second subscriber is called.
    const int a = langues::abonner([](const std::string&) { throw std::runtime_error("x"); });
    const int b = langues::abonner([&](const std::string& code) { recus.push_back(code); });
    langues::definir("en");
    // Done before the return to French, so recus holds "en" alone; it also ends the use of recus
    // by reference.
    langues::desabonner(a), langues::desabonner(b);
    langues::definir("fr");
    EXPECT_THAT(recus, ElementsAre("en"));
}
