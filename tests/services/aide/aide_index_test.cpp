// The search of the manual, as people type.

#include "services/aide/aide_index.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "services/aide/page_aide.h"
#include "services/aide/recherche_aide.h"
#include "utils/langues.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>
#include <regex>

// Runs typed questions through the search and checks which section of the manual comes first, then
// checks the texts behind it. The list of questions must match the paragraphs of the manual, and
// the translated pages must keep the identifiers and structure of the French ones. Those last
// checks switch the current language, which the page functions read, and restore it at the end.
TEST(RechercheAide, comprend_les_mots_des_gens) {
    // Pairs a query with the section expected first. An empty section means that nothing may be
    // found, as for a lone letter.
    const std::pair<const char*, const char*> CAS[] = {
        {"facture", "facture-vente"},
        {"clients", "clients"},
        {"imprimente", "imprimante-tickets"},
        {"annuler facture", "facture-vente"},
        {"facture annuler", "facture-vente"},
        {"peremption", "suivi-lots"},
        {"PÉREMTION", "suivi-lots"},
        {"whatsap", "envoi"},
        {"mot passe oublie", "mot-de-passe"},
        {"le prix de gros", "tarifs"},
        {"coupur", "coupure"},
        {"rendre monnaie", "journee-caisse"},
        {"sauvegarde usb", "sauvegarde"},
        // A shopkeeper
        {"client mauvais payeur", "clients"},
        {"ecrire une facture", "facture-vente"},
        {"j'ai oublié le code", "mot-de-passe"},
        {"annuler une vente", "facture-vente"},
        {"augmenter tous les prix", "changer-les-prix"},
        {"mon ordinateur est cassé", "restauration"},
        {"facture proforma", "devis"},
        {"nouveau vendeur", "utilisateurs-droits"},
        // A cashier
        {"le tiroir ne s'ouvre pas", "imprimante-tickets"},
        {"l'imprimante marche pas", "imprimante-tickets"},
        {"j'ai trop rendu", "erreur-caisse"},
        {"ticket z", "mots"},
        {"mettre un ticket en attente", "pos-vente"},
        {"le client rapporte un article", "retour-vente"},
        // A storekeeper
        {"faire l'inventere", "inventaire"},
        {"corriger le nom d'un article", "articles"},
        {"marchandise cassée", "mouvements"},
        {"rupture de stock", "commande-fou"},
        // An accountant
        {"qui n'a pas encore payé", "rapports-clients"},
        {"cheque sans provision", "encaissements"},
        {"relevé de compte d'un client", "grands-livres"},
        {"avance sur salaire", "bulletins"},
        {"payer la cnss", "bulletins"},
        {"payer la tva", "taxes"},
        {"rapprochement bancaire", "portefeuilles"},
        {"licencier un employé", "employes"},
        {"zzz", ""},
        {"é", ""},
    };
    for (const auto& [texte, rubrique] : CAS) {
        const auto trouvees = recherche_aide::chercher(texte);
        EXPECT_EQ(trouvees.empty() ? "" : trouvees.front().passage->rubrique->id, rubrique) << texte;
    }
    // Second place matters here too: the client's record comes first, then how to write to him.
    EXPECT_EQ(recherche_aide::chercher("client mauvais payeur").at(1).passage->rubrique->id, "envoi")
        << "what he owes is asked for";
}

TEST(RechercheAide, entend_ce_qui_est_mal_ecrit) {
    // Spelling by ear, phone shorthand and missing words, all together. at(0) throws if nothing is
    // found, so the test fails instead of reading past the end.
    for (const auto& [tape, rubrique] : {std::pair{"tiket sorti pa, cmt le ressortir", "pos-tickets"},
                                         {"jfé koi si le client veu payé moitié cash moitié wave", "deux-paiements"},
                                         {"le scan lit pa letiket", "etiquettes"},
                                         {"g oublié mon mdp", "mot-de-passe"},
                                         {"la lumière est partie pendant que je faisais une facture", "coupure"}})
        EXPECT_EQ(recherche_aide::chercher(tape).at(0).passage->rubrique->id, rubrique) << tape;
    // « Pouvoir » would say nothing, and leave « demain » alone.
    EXPECT_LT(recherche_aide::paragraphes("il va pleuvoir demain").front().part, 0.5);
}

/// A sub-title that changes its name takes its questions along.
TEST(RechercheAide, chaque_question_a_son_paragraphe) {
    // Holds the headings that questions.txt may use: the section alone, or « section / sub-title
    // ».
    std::set<std::string> paragraphes;
    for (const auto& p : aide_index::passages()) {
        paragraphes.insert(p.rubrique->id + (p.sous_titre.empty() ? "" : " / " + p.sous_titre));
        // A passage that merely repeats its section's summary is exempt from the minimum of five
        // questions.
        if (p.texte != p.rubrique->resume) EXPECT_GE(p.questions.size(), 5u) << p.rubrique->id << " / " << p.sous_titre;
    }
    // Starts at false so that the opening lines of the file, up to the first empty one, are not
    // taken for a heading.
    bool debut = false;
    for (const auto& ligne : decouper(fichiers::lire(aide_index::fichier("questions.txt")).value(), "\n")) {
        // The first line after an empty one is a heading and must name a known paragraph. The
        // lines under it are questions and are not compared.
        if (debut && !ligne.empty()) EXPECT_TRUE(paragraphes.contains(ligne)) << ligne;
        debut = ligne.empty();
    }
}

/// Pages of the first days, in other languages: the same identifiers, and the words of the screens.
TEST(ManuelTraduit, se_lit_dans_la_langue_de_l_ecran) {
    // The language is shared by the whole program, so it is kept here to be put back for the tests
    // that follow.
    const std::string avant = langues::langue();
    // The last pattern recognises keys such as Ctrl+S or F5, which are written alike in all
    // languages.
    const std::regex page("<section id=\"([^\"]+)\">"), lien("href=\"#([^\"]+)\""), gras("<b>([^<]+)</b>"),
        touche(R"((Ctrl|Alt)\+.*|F\d+|\+)");
    for (const char* langue : {"en", "es", "pt"}) {
        langues::definir(langue);
        const std::string manuel = fichiers::lire(aide_index::fichier("aide." + std::string(langue) + ".html")).value();
        // Hands the first captured group of each match to the check: an identifier, a link target
        // or a bold label, depending on the pattern.
        const auto chaque = [&](const std::regex& motif, const auto& verifier) {
            for (std::sregex_iterator i(manuel.begin(), manuel.end(), motif), fin; i != fin; ++i) verifier((*i)[1].str());
        };
        // Links are checked like sections, so a translated page cannot point to an identifier that
        // the manual lacks.
        for (const std::regex& motif : {page, lien})
            chaque(motif, [&](const std::string& id) { EXPECT_NE(aide_index::contenu(id), "") << langue << " : " << id; });
        std::string toutes;
        // Counts the pieces, one more than the sub-titles. Both sides have the same extra piece,
        // so comparing them is enough.
        const auto sous_titres = [](const std::string& html) { return decouper(html, "<h4>").size(); };
        chaque(page, [&](const std::string& id) {
            const std::string traduite = aide_index::traduction(id);
            EXPECT_EQ(sous_titres(traduite), sous_titres(std::string(aide_index::contenu(id))))
                << langue << " : " << id << ", Nilo opens the French sub-title by its place";
            toutes += traduite;
        });
        const auto catalogue = nlohmann::json::parse(fichiers::lire(langues::chemin_catalogue(langue)).value()).at("textes");
        // Bold labels are in French in the translated file, and traduction must replace them with
        // the words of the screen. One found again in the assembled pages was not replaced.
        chaque(gras, [&](const std::string& francais) {
            if (std::regex_match(francais, touche)) return;
            // The catalogue holds a plain &, where the page has its HTML entity, so this is undone
            // before the lookup.
            const std::string coeur(langues::coeur(remplacer(francais, "&amp;", "&")).coeur);
            // A label whose translation is identical to the French may rightly stay and is
            // skipped. One missing from the catalogue gives an empty string, so it is still
            // checked, and fails if left in French.
            if (catalogue.value(coeur, "") != coeur) {
                EXPECT_EQ(toutes.find("<b>" + francais + "</b>"), toutes.npos) << langue << " : " << francais;
            }
        });
    }
    // Portuguese is still the current language, being the last of the loop; changing the order of
    // the languages would break this line.
    EXPECT_THAT(page_aide::html("facture-vente"), testing::HasSubstr("Fazer uma factura"));
    // A page without a translation carries a notice in the reader's language. The page uses
    // no-break spaces there, so the expected text is converted to match.
    EXPECT_THAT(page_aide::html("bulletins"),
                testing::HasSubstr(remplacer(tr("Cette page n'existe qu'en français."), " ", "\u00A0")));
    langues::definir(avant);
}
