#include "modules/reste_a_payer.h"

#include "base/nombres.h"
#include "base/textes.h"

#include <algorithm>

namespace reste_a_payer {

static constexpr double SEUIL = 0.009;  // less than a cent
static const std::vector<std::string> RENDENT = {"AVOIR_FINANCIER", "RETOUR_VENTE", "RETOUR_ACHAT"};

double de(const Row& entete) {
    return net(entete.reel("montant_restant"));
}

double net(double reste) {
    return reste > SEUIL ? reste : 0;
}

std::string condition(std::string_view alias) {
    return (alias.empty() ? "" : std::string(alias) + ".") + "montant_restant > " + nombre_en_texte(SEUIL, 3);
}

bool rend_l_argent(std::string_view type_document) {
    return std::ranges::find(RENDENT, type_document) != RENDENT.end();
}

std::string types_qui_rendent() {
    return "'" + joindre(RENDENT, "', '") + "'";
}

}  // namespace reste_a_payer
