/*
 * Opens screens by name against the rights of the logged-in user. The right to list the data opens
 * a screen, LIST_OWN is enough for projects and documents, and a stock entry opens on CREATE. The
 * set given as second argument says which names are document screens. An administrator passes even
 * for an unknown name.
 */
#include "services/droits/navigation.h"

#include "services/droits/droits_de_test.h"

namespace {

class Navigation : public DroitsDeTest {};
SUR_SQLITE(Navigation);

}  // namespace

TEST_P(Navigation, un_ecran_s_ouvre_a_qui_peut_en_lister_les_donnees) {
    role("VENDEUR", {{"entetes_documents", {"LIST"}},
                     {"mouvements_stock", {"CREATE"}},
                     {"projets", {"LIST_OWN"}},
                     {"sessions_caisse", {"LIST"}}});
    connecter("awa", {"VENDEUR"});
    const std::set<std::string> des_documents = {"factures_vente", "mvt_entree"};
    for (const char* ouvert : {"dashboard", "factures_vente", "doc_autre", "mvt_entree", "projets", "parametres", "caisse"})
        EXPECT_TRUE(peut_naviguer(ouvert, des_documents)) << ouvert;
    for (const char* ferme : {"clients", "mouvements", "nouvelle_facture", "postes_connectes", "ecran_inconnu", "paie"})
        EXPECT_FALSE(peut_naviguer(ferme, des_documents)) << ferme;
    // Without the set the name is not known as a document screen, so the right on
    // entetes_documents does not open it.
    EXPECT_FALSE(peut_naviguer("factures_vente"));

    role("AUTEUR", {{"entetes_documents", {"CREATE", "LIST_OWN"}}});
    connecter("binta", {"AUTEUR"});
    EXPECT_TRUE(peut_naviguer("factures_vente", des_documents));

    connecter("chef", {"ADMIN"});
    for (const char* panel : {"paie", "postes_connectes", "ecran_inconnu"}) EXPECT_TRUE(peut_naviguer(panel)) << panel;
}
