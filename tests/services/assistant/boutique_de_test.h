/*
 * Fills the database that the assistant's tests question, and turns what was understood into a
 * short line of text they can compare. The records are made in the constructor, before the body of
 * a test; the owner's role and login come last. The codes given here are what dire() prints after
 * « @ », so changing one breaks expectations in the tests and in questions.txt.
 */
#pragma once
// A shop with the names that the questions of `questions.txt` hold. Its owner is at work.

#include "services/assistant/reponse.h"
#include "services/droits/droits_de_test.h"

class BoutiqueDeTest : public DroitsDeTest {
protected:
    BoutiqueDeTest() {
        // The first pair is spelled out so that the type of the list can be deduced from it. Two
        // clients are called Traoré on purpose, to make that name ambiguous.
        for (const auto& [code, nom] : {std::pair{"KOMBELO", "Kombelo SARL"},
                                        {"C2", "Boutique Soleil"},
                                        {"C3", "Awa Traoré"},
                                        {"C4", "Moussa Traoré"},
                                        {"C5", "Hôtel du Fleuve"}})
            creer(CLIENTS, {{"code", code}, {"raison_sociale", nom}});
        for (const auto& [code, nom] :
             {std::pair{"F1", "Brasserie Djoliba"}, {"F2", "Savonnerie du Sud"}, {"F3", "Global Import"}})
            creer(FOURNISSEURS, {{"code", code}, {"raison_sociale", nom}});
        for (const auto& [code, nom] : {std::pair{"BOIS", "Boissons"}, {"HYG", "Hygiène"}})
            creer(FAMILLES_ARTICLES, {{"code", code}, {"libelle", nom}});
        for (const auto& [code, nom] : {std::pair{"A1", "Savon de ménage 200 g"},
                                        {"A2", "Riz parfumé 25 kg"},
                                        {"A3", "Huile végétale 1 L"},
                                        {"A4", "Ciment 50 kg"},
                                        {"A5", "Lait en poudre"}})
            creer(ARTICLES, {{"code", code}, {"designation", nom}});
        for (const auto& [code, nom] : {std::pair{"DC", "Dépôt central"}, {"MG", "Magasin du marché"}})
            creer(DEPOTS, {{"code", code}, {"libelle", nom}});
        // The client is given by name only; a test that needs the link through tiers_id sets it
        // itself.
        creer(ENTETES_DOCUMENTS, {{"numero", "FAC-2024-0012"},
                                  {"type_document", "FACTURE_VENTE"},
                                  {"sens", "VENTE"},
                                  {"tiers_type", "CLIENT"},
                                  {"tiers_nom", "Kombelo SARL"}});
        role("PATRON", {}, true);
        connecter("patron", {"PATRON"});
    }
};

/// As the questions are answered in `questions.txt`.
inline std::string dire(const assistant::Demande& d) {
    // Parts come in a fixed order, so expected strings must follow it, for example «
    // factures:dues_plus 2024-04-01/2024-04-30 n=2000000 ».
    std::string dit = d.intention + (d.champ.empty() ? "" : ":" + d.champ);
    const auto ajouter = [&](bool si, const std::string& texte) { dit += si ? " " + texte : ""; };
    if (d.periode) ajouter(true, d.periode->debut + "/" + d.periode->fin);
    // Names keep the order they have in the request: « @DC @A1 » and « @A1 @DC » are different
    // strings.
    for (const auto& nom : d.noms) ajouter(true, "@" + nom.code);
    ajouter(!d.numero.empty(), "#" + d.numero);
    // The text is built before ajouter looks at the condition, so value_or(0) is needed even when
    // there is no number. That 0 is never printed.
    ajouter(d.n.has_value(), "n=" + std::to_string(d.n.value_or(0)));
    ajouter(d.depuis_jours.has_value(), std::to_string(d.depuis_jours.value_or(0)) + "j");
    ajouter(d.horizon_jours.has_value(), std::to_string(d.horizon_jours.value_or(0)) + "h");
    ajouter(d.mesure == indicateurs::Tri::MARGE, "MARGE");
    ajouter(d.mesure == indicateurs::Tri::QTE, "QTE");
    ajouter(d.en_stock, "en_stock");
    ajouter(d.cumul, "cumul");
    for (const auto& colonne : d.colonnes) ajouter(true, "+" + colonne);
    return dit;
}
