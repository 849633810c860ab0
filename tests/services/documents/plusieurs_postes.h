#pragma once
// Four stations that work at random on one base at the same time; two of them are killed now and then in the middle of it.
// VERNALIS_OPERATIONS=10000 makes it long.

#include "aide/base_de_test.h"
#include "aide/processus_de_test.h"
#include "config/chemins.h"

#include <cstdlib>
#include <future>
#include <map>

/// `ordre` is what each is told to do, as the user awa: "vendre", "encaisser".
inline void travailler_ensemble(const BaseDeTest& base, const std::string& ordre) {
    std::vector<std::string> commande = {(chemins::executable().parent_path() / "poste_de_test").string(),
                                         nom_moteur(base->moteur()), "awa", "0"};
    for (const auto& [nom, valeur] : base.params()) commande.push_back(nom + "=" + valeur.texte());

    const char* demande = std::getenv("VERNALIS_OPERATIONS");
    const int chacun = (demande ? std::atoi(demande) : 200) / 4;
    std::vector<std::future<std::map<std::string, int>>> postes;
    for (int poste = 0; poste < 4; ++poste)
        postes.push_back(std::async(std::launch::async, [&, poste] {
            std::map<std::string, int> issues;
            for (int faites = 0, graine = poste; faites < chacun; graine += 4) {
                ProcessusDeTest processus(commande);  // killed as it goes
                processus.ligne();                    // its session
                processus.dire(ordre + " " + std::to_string(graine));
                for (int reste = poste < 2 ? chacun : 20 + graine % 17; reste > 0 && faites < chacun; --reste, ++faites)
                    ++issues[processus.ligne()];
            }
            return issues;
        }));
    int faites = 0;
    for (auto& poste : postes)
        for (const auto& [issue, fois] : poste.get()) {
            if (issue == "fait") faites += fois;
            EXPECT_TRUE(issue == "fait" || issue == "refusé") << fois << " × " << issue;
        }
    EXPECT_GT(faites, chacun);
}
