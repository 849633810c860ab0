// Whatever several sellers do together, amounts and stock agree on every row.

#include "services/documents/pieces_de_test.h"
#include "services/documents/plusieurs_postes.h"

namespace {

class PlusieursVendeurs : public PiecesDeTest {};
SUR_CHAQUE_MOTEUR(PlusieursVendeurs);

}  // namespace

TEST_P(PlusieursVendeurs, ne_faussent_ni_le_stock_ni_les_comptes) {
    creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Boutique"}, {"nb_decimales_montant", 2}});  // sums are followed to the centime
    article("RIZ", 1000, 50);
    article("SEL", 333.33, 50, {{"vendre_en_negatif", 1}});
    article("LAMPE", 500, 50);
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 30, "2999-01-31");
    kit("COFFRET", 2000, {{.code = "LAMPE"}, {.code = "SEL", .quantite = 4}});
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    option("generation_auto_paiement_vente", 1);

    travailler_ensemble(base, "vendre");
    verifier_la_base();
}
