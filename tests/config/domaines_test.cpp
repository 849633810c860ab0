// The domains of `services/` and `ui/` stand in layers: each sees those before it. Those of one line can't do without one another.

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"

#include <gtest/gtest.h>
#include <map>
#include <regex>

namespace {

// An entry may hold several names separated by spaces, and those share one rank. "documents
// reglements caisse paie" has rank 6, so a file of `caisse` may include `services/paie`, but not
// `services/rapports`, of rank 7.
const std::vector<std::string> SERVICES = {
    "droits", "societe", "tarification", "articles", "postes", "stock", "documents reglements caisse paie", "rapports", "tiers",
    "abonnements", "projets", "compta", "donnees", "parametres", "recherche", "aide", "assistant", "maj", "traduction"};
const std::vector<std::string> UI = {
    "outils", "navigation", "tarification articles stock documents reglements tiers paie impression", "rapports", "abonnements",
    "projets", "compta", "archives", "droits", "donnees", "postes", "passerelle", "maj", "aide", "traduction", "recherche",
    "assistant", "caisse", "parametres", "accueil"};

// Ranks the domains by the index of their entry, then searches the files under `src/dossier` for
// includes of that same tree. The ASSERT leaves only this function, so a stray folder in
// `services` does not keep `ui` from being checked.
void verifier(const std::string& dossier, const std::vector<std::string>& etages) {
    std::map<std::string, std::size_t> etage;
    for (std::size_t i = 0; i < etages.size(); ++i)
        for (const auto& domaine : decouper(etages[i], " ")) etage[domaine] = i;
    // Group 1 is the folder that follows `dossier`. An include of `services/` met in `ui/` does
    // not match and is not judged.
    const std::regex inclus("#include \"" + dossier + "/([a-z_]+)/[^\"]+\"");
    const auto racine = resource_path("src") / dossier;
    int vus = 0;
    for (const auto& fichier : std::filesystem::recursive_directory_iterator(racine)) {
        if (!fichier.is_regular_file()) continue;
        const auto relatif = std::filesystem::relative(fichier.path(), racine);
        const std::string domaine = relatif.begin()->string(), texte = fichiers::lire(fichier.path()).value();
        ASSERT_TRUE(etage.contains(domaine)) << dossier << "/" << domaine << " has no place among the domains";
        for (std::sregex_iterator m(texte.begin(), texte.end(), inclus), fin; m != fin; ++m, ++vus)
            EXPECT_LE(etage[(*m)[1]], etage[domaine]) << dossier << "/" << relatif.string() << ": " << m->str();
    }
    // Without a minimum, a pattern that matches nothing would pass.
    EXPECT_GT(vus, 100);
}

}  // namespace

TEST(Domaines, ne_voient_que_ceux_d_en_dessous) {
    verifier("services", SERVICES);
    verifier("ui", UI);
}
