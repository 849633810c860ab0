// Plays the stories of this folder: each on a new base of its own, as it stands, on every engine.
//
//     SELECT code, prix FROM articles;
//     --= A | 100          a row that the query returns; numbers compare as numbers
//     DELETE FROM articles;
//     --! refused          the statement must fail

#include "aide/base_de_test.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "migrations/schema.h"

#include <gmock/gmock.h>

namespace {

// One statement and what must come of it. If refuse is set, attendu is not looked at. If attendu
// is empty, the statement just has to succeed, so rows returned by a query without "--=" go
// unchecked.
struct Pas {
    std::string instruction;
    std::vector<std::vector<std::string>> attendu;
    bool refuse = false;
};

// The marks "--=" and "--!" belong to the last statement read, so a story has to open with a
// statement. A statement must stand on one line, as each line of SQL becomes a step of its own.
std::vector<Pas> lire_recit(const std::string& nom) {
    std::vector<Pas> pas;
    int numero = 0;
    for (const auto& ligne : decouper(*fichiers::lire(resource_path("tests/recits/" + nom)), "\n")) {
        // Blank lines and comments count too, so the place put before a statement is its line in
        // the file, starting from 1.
        ++numero;
        if (ligne.starts_with("--= ")) {
            // "--= A | 100" becomes one row of two values, "A" and "100", without the blanks
            // around them.
            auto& valeurs = pas.back().attendu.emplace_back();
            for (const auto& valeur : decouper(std::string_view(ligne).substr(4), "|")) valeurs.emplace_back(rogner(valeur));
        } else if (ligne.starts_with("--! ")) {
            pas.back().refuse = true;
        } else if (!rogner(ligne).empty() && !ligne.starts_with("--")) {
            // With its place: its values stand in the text, which no other may resemble.
            pas.push_back({"/* " + nom + ":" + std::to_string(numero) + " */ " + ligne.substr(0, ligne.rfind(';'))});
        }
    }
    return pas;
}

bool se_lit(const Value& valeur, const std::string& attendu) {
    // A NULL is written as the word null in a story.
    if (valeur.est_null()) return attendu == "null";
    const auto nombre = lire_reel(attendu);
    // Compared as numbers when both sides read as numbers, so 100 matches 100.00; otherwise the
    // texts must be the same.
    return nombre && lire_reel(valeur.texte()) ? std::abs(valeur.reel() - *nombre) < 1e-6 : valeur.texte() == attendu;
}

std::vector<std::string> recits() {
    std::vector<std::string> noms;
    for (const auto& fichier : std::filesystem::directory_iterator(resource_path("tests/recits")))
        if (fichier.path().extension() == ".sql") noms.push_back(fichier.path().filename().string());
    // The order in which a directory is read is not specified; sorting keeps the tests in the same
    // order everywhere.
    std::sort(noms.begin(), noms.end());
    return noms;
}

class Recits : public testing::TestWithParam<std::tuple<Moteur, std::string>> {};

}  // namespace

TEST_P(Recits, se_passe_comme_il_est_ecrit) {
    const BaseDeTest base(std::get<0>(GetParam()), BaseDeTest::SOCIETE);
    for (const Pas& pas : lire_recit(std::get<1>(GetParam()))) {
        SCOPED_TRACE(pas.instruction);
        if (pas.refuse) {
            // EXPECT here, ASSERT below: a statement that wrongly passes is reported and the story
            // goes on, while one that wrongly fails stops it, since later steps build on it.
            EXPECT_THROW(base->execute(pas.instruction), ErreurBase);
        } else if (pas.attendu.empty()) {
            ASSERT_NO_THROW(base->execute(pas.instruction));
        } else {
            const auto lignes = base->fetch_all(pas.instruction);
            // The sizes are checked before the indexes are used. Rows are compared by position, so
            // a query that returns several needs an ORDER BY.
            ASSERT_EQ(lignes.size(), pas.attendu.size());
            for (std::size_t i = 0; i < lignes.size(); ++i) {
                ASSERT_EQ(lignes[i].size(), pas.attendu[i].size());
                for (std::size_t j = 0; j < lignes[i].size(); ++j)
                    EXPECT_PRED2(se_lit, lignes[i].valeur(j), pas.attendu[i][j])
                        << lignes[i].nom(j) << " = " << lignes[i].valeur(j).texte();
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Moteurs, Recits, testing::Combine(testing::ValuesIn(moteurs_presents()), testing::ValuesIn(recits())),
                         [](const auto& cas) {
                             // A test name may hold just letters, digits and underscores, so the
                             // extension is cut off: "vente.sql" gives "vente" after the name of
                             // the engine. The names of the stories must keep to this too.
                             const std::string& recit = std::get<1>(cas.param);
                             return nom_moteur(std::get<0>(cas.param)) + ("_" + recit.substr(0, recit.find('.')));
                         });
