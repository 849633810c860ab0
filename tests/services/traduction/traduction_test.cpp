/*
 * Checks the life of the translations that users type: they are verified against the French text,
 * saved in a JSON file for each language, shown at once by tr, then sent in batches to a
 * contribution server. Those that the server accepts are marked as sent, and the rest stay
 * waiting. The tests share the current language, which belongs to the whole program, and a folder
 * that holds the files. A local HTTP server plays the remote one, so that each reply can be
 * chosen.
 */
#include "aide/serveur_http_de_test.h"
#include "services/droits/droits_de_test.h"
#include "services/traduction/traduction_client.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

using namespace traduction_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::SizeIs;

namespace {

// The folder is a member, so it exists before the constructor sets the language and until the
// destructor has put French back.
class Traductions : public DroitsDeTest {
protected:
    Traductions() {
        connecter("awa", {"ADMIN"});
        langues::definir("wo");
    }
    ~Traductions() override { langues::definir("fr"); }

    /// Why a translation is refused, in French; empty when it is accepted.
    static std::string refus(std::string_view source, std::string_view traduction, std::string_view code = "wo") {
        // Messages are themselves translated, so French is set during the check; otherwise they
        // would follow the language of the fixture.
        const langues::Portee francais("fr");
        try {
            verifier(code, source, traduction);
            return "";
        } catch (const TraductionError& e) {
            return e.what();
        }
    }
    std::string fichier() { return dossier.lire("config/traductions/wo.json"); }

    DossierDeTest dossier;
};
SUR_SQLITE(Traductions);

}  // namespace

TEST_P(Traductions, se_tapent_se_voient_aussitot_et_se_reprennent) {
    // Kept to compare with what tr returns once the personal translation is withdrawn.
    const std::string livree = tr("Enregistrer");
    // Blanks and line breaks around the text are removed before it is saved.
    Entree e = enregistrer("wo", "Enregistrer", "  Denc\n");
    EXPECT_EQ(e.etat, PERSONNELLE);
    EXPECT_TRUE(e.a_envoyer());
    EXPECT_EQ(tr("Enregistrer"), "Denc");

    // Annuler has no personal translation here; naming it must do no harm.
    marquer_envoyees("wo", {{"Enregistrer", "Denc"}, {"Annuler", "Neenal"}});
    const std::string avant = fichier();
    // Saving the same text again keeps its mark as sent and leaves the file as it was, whereas
    // another text has to be sent again.
    EXPECT_FALSE(enregistrer("wo", "Enregistrer", "Denc").a_envoyer());
    EXPECT_EQ(fichier(), avant);
    EXPECT_TRUE(enregistrer("wo", "Enregistrer", "Dencal").a_envoyer());
    EXPECT_EQ(marquer_envoyees("wo", {{"Enregistrer", "Denc"}}), 0);  // it has changed since it left

    EXPECT_NE(retirer("wo", "Enregistrer").etat, PERSONNELLE);
    EXPECT_EQ(tr("Enregistrer"), livree);

    e = enregistrer("en", "Enregistrer", "Keep");
    // The entry keeps the delivered translation beside the personal one, so withdrawing the latter
    // can give it back.
    EXPECT_FALSE(e.livree.empty());
    EXPECT_EQ(retirer("en", "Enregistrer").traduction, e.livree);
}

TEST_P(Traductions, respectent_le_texte_francais) {
    // These two are needed by the last cases of the table, which look for clashes with existing
    // translations.
    enregistrer("wo", "Oui", "Waaw");
    enregistrer("wo", "Non", "Déedéet");
    // Exactly the longest text allowed: it passes, and one more character is refused.
    const std::string longue(LONGUEUR_MAX, 'a');
    // An empty reason means accepted. A field may be left out or given a format, but not invented
    // or left open: {m} and an unclosed {n are refused. Doubled braces, or a lone one, make the
    // French text one without fields, so braces in its translation are free. Line breaks and bars
    // must be as many as in the source. A translation may not be another source text translated
    // differently, nor a source text be already the translation of another, unless it is given as
    // itself.
    for (const auto& [source, traduction, motif] : std::vector<std::array<std::string, 3>>{
             {"Code", " \n", "Saisissez la traduction."},
             {"", "Kod", "Aucun texte"},
             {"Code", longue, ""},
             {"Code", longue + "é", "2000 caractères"},
             {"Il reste {n} pièces.", "Des na {n:g}.", ""},
             {"Il reste {n} pièces.", "Des na.", ""},
             {"Il reste {n} pièces.", "Des na {m}.", ": {n}"},
             {"Il reste {n} pièces.", "Des na {n.", ": {n}"},
             {"Il reste {{n}} pièces.", "Des na {m}.", ""},
             {"Une { seule", "{m}", ""},
             {"Deux\nlignes", "Benn", "retours à la ligne que le texte français (1)"},
             {"Excel|*.xlsx", "Excel", "barres « | » que le texte français (1)"},
             {"D'accord", "Oui", "traduit par « Waaw »"},
             {"Waaw", "Ok", "la traduction de « Oui »"},
             {"Waaw", "Waaw", ""},
         })
        EXPECT_THAT(refus(source, traduction),
                    motif.empty() ? testing::Matcher<std::string>("") : testing::Matcher<std::string>(HasSubstr(motif)))
            << source << " -> " << traduction;
    // French is the language of the sources, so it is refused like a language that does not exist.
    EXPECT_EQ(refus("Code", "Code", "fr"), "Langue inconnue : fr");
    EXPECT_EQ(refus("Code", "Code", "de"), "Langue inconnue : de");
}

TEST_P(Traductions, un_fichier_abime_est_mis_de_cote) {
    const std::string abime = R"({"textes": {"Oui": {"traduction": "Waaw"}, )";
    dossier.poser("config/traductions/wo.json", abime);
    // Reading a damaged file gives no personal translation and does not throw.
    EXPECT_NE(entree("wo", "Oui").etat, PERSONNELLE);
    enregistrer("wo", "Non", "Déedéet");
    // Saving starts a new file, but the damaged one is kept word for word under another name, so
    // that its contents can still be recovered.
    EXPECT_EQ(dossier.lire("config/traductions/wo.json.illisible"), abime);

    // Records of nothing go; what else others hold stays.
    dossier.poser("config/traductions/wo.json",
                  R"({"textes": {"Oui": {"traduction": "Waaw", "par": "Awa"}, "Vide": {"traduction": " "}, "Faux": 3}})");
    enregistrer("wo", "Non", "Déedéet");
    const auto json = nlohmann::json::parse(fichier());
    // Oui and Non remain. The blank translation and the record that is not an object are gone,
    // while the unknown field of Oui is written back.
    EXPECT_THAT(json["textes"], SizeIs(2));
    EXPECT_EQ(json["textes"]["Oui"]["par"], "Awa");
}

TEST_P(Traductions, se_listent_avec_leur_etat) {
    // A text that the program no longer has must still be listed and counted as one to send.
    enregistrer("en", "Un texte que le logiciel n'a plus", "A text that is gone");
    const auto entrees = traduction_service::entrees("en");
    const Comptes comptes = compter(entrees);
    EXPECT_EQ(comptes.par_etat[PERSONNELLE], 1);
    EXPECT_EQ(comptes.a_envoyer, 1);
    EXPECT_EQ(comptes.total, std::ssize(entrees));
    EXPECT_EQ(compter_langues().front().second.total, comptes.total);
    const auto rang = [&](const char* source) { return std::ranges::find(entrees, source, &Entree::source) - entrees.begin(); };
    // As in an order by bytes, an accented capital comes after all the plain letters.
    EXPECT_LT(rang("Ville"), rang("Échéance"));
    EXPECT_LT(rang("Annuler"), rang("Enregistrer"));
}

TEST_P(Traductions, partent_par_lots_et_ce_qui_est_recu_le_reste) {
    nlohmann::json textes;
    // Written directly to the file, 450 of them, with four digits each so that the order of the
    // texts is also that of the numbers.
    for (int i = 1000; i < 1450; ++i) textes["T" + std::to_string(i)] = {{"traduction", "W" + std::to_string(i)}};
    dossier.poser("config/traductions/wo.json", nlohmann::json{{"textes", textes}}.dump());

    std::vector<std::size_t> lots;
    std::vector<std::string> postes;
    ServeurHttpDeTest serveur([&](const std::string& chemin, const std::string& corps) -> ServeurHttpDeTest::Reponse {
        EXPECT_EQ(chemin, "api/v1/contributions");
        const auto json = nlohmann::json::parse(corps);
        lots.push_back(json["traductions"].size());
        postes.push_back(json["poste"]);
        // The batch is recorded before the reply is chosen, so the second request is the one
        // refused.
        return {lots.size() == 2 ? R"({"ok": false, "code": "TROP_DE_DEMANDES"})" : R"({"ok": true})"};
    });
    std::vector<std::pair<int, int>> progres;
    const auto envoyer = [&] {
        return traduction_client::envoyer(
            "wo", [&](int faites, int total) { progres.emplace_back(faites, total); }, {}, serveur.adresse + "/api/v1");
    };
    try {
        envoyer();
        ADD_FAILURE();
    } catch (const traduction_client::ErreurEnvoi& e) {
        // The batch accepted before the refusal stays acquired, and the error tells how many left.
        // The server did answer, so this is not being offline.
        EXPECT_EQ(e.envoyees, 200);
        EXPECT_EQ(e.refus, "TROP_DE_DEMANDES");
        EXPECT_FALSE(e.hors_ligne);
    }
    EXPECT_THAT(lots, ElementsAre(200, 200));
    // The refused batch counts as not sent: 450 - 200 = 250, starting again at T1200.
    EXPECT_THAT(a_envoyer("wo"), SizeIs(250));
    EXPECT_EQ(a_envoyer("wo").front().first, "T1200");

    EXPECT_EQ(envoyer(), 250);
    // The refused batch reported no progress. The second sending counts from zero over the 250
    // that remain, in batches of 200 and 50.
    EXPECT_THAT(progres, ElementsAre(Pair(200, 450), Pair(200, 250), Pair(250, 250)));
    // With nothing left to send, no request is made, as the list of batches below confirms.
    EXPECT_EQ(envoyer(), 0);
    EXPECT_THAT(lots, ElementsAre(200, 200, 200, 50));
    EXPECT_THAT(postes, testing::Each(identifiant_poste()));
    EXPECT_THAT(identifiant_poste(), SizeIs(32));
}

TEST_P(Traductions, disent_pourquoi_elles_ne_partent_pas) {
    enregistrer("wo", "Oui", "Waaw");
    const langues::Portee francais("fr");
    ServeurHttpDeTest::Reponse reponse;
    // The reply is captured by reference, so each case below changes what the same server answers.
    ServeurHttpDeTest serveur([&](auto&, auto&) { return reponse; });
    using namespace std::chrono_literals;
    // Gives the message and whether the failure counts as offline. The short delay keeps the case
    // of the silent server from holding up the test.
    const auto raison = [&](const std::string& adresse) -> std::pair<std::string, bool> {
        try {
            traduction_client::envoyer("wo", {}, {.delai = 300ms}, adresse);
        } catch (const traduction_client::ErreurEnvoi& e) {
            return {e.what(), e.hors_ligne};
        }
        return {};
    };
    // A 503 counts as unavailable even when the body holds a known code, while the same code with
    // a 400 is a true refusal. A body that is not a JSON object is unexpected and counts as
    // offline. For an unknown code the server's own message is shown, and without any message a
    // general one. A reply cut after one byte is treated like a server that cannot be reached.
    for (const auto& [recue, motif, hors_ligne] : std::vector<std::tuple<ServeurHttpDeTest::Reponse, const char*, bool>>{
             {{R"({"ok": false, "code": "LANGUE_INCONNUE"})", 503}, "indisponible (erreur 503)", true},
             {{"", 404}, "indisponible (erreur 404)", true},
             {{R"({"ok": false, "code": "LANGUE_INCONNUE"})", 400}, "ne connaît pas cette langue", false},
             {{"<html>", 404}, "Réponse inattendue", true},
             {{"[]"}, "Réponse inattendue", true},
             {{R"({"code": "AUTRE", "message": "Fermé le dimanche."})"}, "Fermé le dimanche.", false},
             {{R"({"ok": 0})"}, "a refusé l'envoi", false},
             {{.contenu = "{}", .envoyes = 1, .muet = true}, "Impossible de joindre", true},
         }) {
        reponse = recue;
        EXPECT_THAT(raison(serveur.adresse), Pair(HasSubstr(motif), hors_ligne));
    }
    EXPECT_THAT(raison("http://127.0.0.1:1"), Pair(HasSubstr("Impossible de joindre"), true));
    // After all these failures the translation is still waiting to be sent.
    EXPECT_THAT(a_envoyer("wo"), SizeIs(1));
}
