// The search of the manual, as people type.

#include "services/aide/aide_index.h"

#include <gmock/gmock.h>

TEST(RechercheAide, pardonne_les_fautes_et_l_ordre) {
    const std::pair<const char*, const char*> CAS[] = {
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
        {"zzz", ""},
        {"é", ""},
    };
    for (const auto& [texte, rubrique] : CAS) {
        const auto trouvees = aide_index::rechercher(texte);
        EXPECT_EQ(trouvees.empty() ? "" : trouvees.front(), rubrique) << texte;
    }
}
