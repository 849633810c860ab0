// Four stations that sell, buy, change their minds and move stock on one base at the same time; two of them are killed now
// and then in the middle of it. Whatever happens, amounts and stock agree on every row.
//
// VERNALIS_OPERATIONS=10000 makes it long.

#include "aide/processus_de_test.h"
#include "config/chemins.h"
#include "services/documents/pieces_de_test.h"

#include <cstdlib>
#include <future>
#include <map>

namespace {

class PlusieursVendeurs : public PiecesDeTest {
protected:
    std::vector<std::string> poste() const {
        std::vector<std::string> commande = {(chemins::executable().parent_path() / "poste_de_test").string(),
                                             nom_moteur(db.moteur()), "awa", "0"};
        for (const auto& [nom, valeur] : base.params()) commande.push_back(nom + "=" + valeur.texte());
        return commande;
    }
};
SUR_CHAQUE_MOTEUR(PlusieursVendeurs);

}  // namespace

TEST_P(PlusieursVendeurs, ne_faussent_ni_le_stock_ni_les_comptes) {
    article("RIZ", 1000, 50);
    article("SEL", 333.33, 50, {{"vendre_en_negatif", 1}});
    article("LAMPE", 500, 50);
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 30, "2999-01-31");
    kit("COFFRET", 2000, {{.code = "LAMPE"}, {.code = "SEL", .quantite = 4}});
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    option("generation_auto_paiement_vente", 1);

    const char* demande = std::getenv("VERNALIS_OPERATIONS");
    const int chacun = (demande ? std::atoi(demande) : 200) / 4;
    std::vector<std::future<std::map<std::string, int>>> postes;
    for (int poste = 0; poste < 4; ++poste)
        postes.push_back(std::async(std::launch::async, [&, poste] {
            std::map<std::string, int> issues;
            for (int faites = 0, graine = poste; faites < chacun; graine += 4) {
                ProcessusDeTest vendeur(this->poste());  // killed as it goes
                vendeur.ligne();                         // its session
                vendeur.dire("vendre " + std::to_string(graine));
                for (int reste = poste < 2 ? chacun : 20 + graine % 17; reste > 0 && faites < chacun; --reste, ++faites)
                    ++issues[vendeur.ligne()];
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
    verifier_la_base();
}
