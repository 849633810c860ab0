// What new records start with.

#include "services/articles/nouvelles_fiches.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"

namespace {
class NouvellesFiches : public SocieteDeTest {};
SUR_SQLITE(NouvellesFiches);
}  // namespace

TEST_P(NouvellesFiches, sont_du_pays_de_la_societe) {
    const auto pays = [&](const Row& connue) {
        // The known fields are laid over a minimal supplier before completing it: a country
        // already given wins over the company's, and a company without one leaves the field empty.
        return nouvelles_fiches::completer(db, "fournisseurs", Row{{"code", "F"}}.mettre(connue)).texte("pays");
    };
    creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Teranga"}, {"pays", "Sénégal"}});
    EXPECT_EQ(pays({}), "Sénégal");
    EXPECT_EQ(pays({{"pays", "Mali"}}), "Mali");
    db.execute("UPDATE parametres_societe SET pays = NULL");
    EXPECT_EQ(pays({}), "");
}
