/*
 * Decides which documents count and what they still owe, as tests on a loaded row and as text to
 * paste into a query. `comptes` and `condition` rebuild in SQL what `compte` and `de` test in C++,
 * so a change to one side must be made on the other. The two lists of codes feed their C++ tests
 * and their SQL alike.
 */
#include "modules/reste_a_payer.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/devise.h"

#include <algorithm>

namespace reste_a_payer {

namespace {

// These codes also get the minus sign in `signe`. They are pasted between quotes into SQL, so none
// may hold an apostrophe.
const std::vector<std::string> RENDENT = {"AVOIR_FINANCIER", "RETOUR_VENTE", "RETOUR_ACHAT"};
// Older versions also issued documents, `EMIS`.
const std::vector<std::string> FINAUX = {"VALIDE", "PARTIEL", "REGLE", "EMIS"};

std::string point(std::string_view alias) {
    return alias.empty() ? "" : std::string(alias) + ".";
}

}  // namespace

bool compte(const Row& entete) {
    const std::string statut = entete.texte("statut");
    return statut != "BROUILLON" && statut != "ANNULE" && !entete.vrai("deleted");
}

std::string comptes(std::string_view alias) {
    return point(alias) + "statut NOT IN ('BROUILLON', 'ANNULE') AND " + point(alias) + "deleted = 0";
}

bool est_final(std::string_view statut) {
    return std::ranges::find(FINAUX, statut) != FINAUX.end();
}

std::string finaux(std::string_view alias) {
    return point(alias) + "statut IN ('" + joindre(FINAUX, "', '") + "') AND " + point(alias) + "deleted = 0";
}

double de(const Row& entete) {
    const double reste = entete.reel("montant_restant");
    return reste > DEMI_CENTIME ? reste : 0;
}

std::string condition(std::string_view alias) {
    return comptes(alias) + " AND " + point(alias) + "montant_restant > " + nombre_en_texte(DEMI_CENTIME, 3);
}

bool rend_l_argent(std::string_view type_document) {
    return std::ranges::find(RENDENT, type_document) != RENDENT.end();
}

std::string types_qui_rendent() {
    return "'" + joindre(RENDENT, "', '") + "'";
}

// By default an 'AVOIR_FINANCIER' of 100 counts as -100. The minus goes straight before `montant`,
// so a sum such as a + b must come in its own parentheses, or only a changes sign.
std::string signe(std::string_view montant, std::string_view type_document) {
    // One comparison after the other, the commonest first: a list of three would be searched as a table, at each of a million
    // rows.
    std::string cas = "CASE " + std::string(type_document) + " WHEN 'FACTURE_VENTE' THEN " + std::string(montant);
    for (const auto& type : RENDENT) cas.append(" WHEN '" + type + "' THEN -").append(montant);
    return cas.append(" ELSE ").append(montant) + " END";
}

}  // namespace reste_a_payer
