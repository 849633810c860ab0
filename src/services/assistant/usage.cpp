#include "services/assistant/usage.h"

#include "base/textes.h"
#include "services/aide/aide_index.h"
#include "services/assistant/motif.h"
#include "services/assistant/question.h"

namespace assistant::usage {
namespace {

struct Signe {
    int poids;  // above zero: how; below: how much
    Motif motif;
};

/// « Créer », « encaisser »: one of the verbs of what is done with the program.
std::string un_geste() {
    std::vector<std::string> verbes;
    for (const std::string& verbe : aide_index::sommaire().verbes) verbes.push_back(francais::normaliser(verbe));
    return "(?:" + joindre(verbes, "|") + R"()\b)";
}

const std::vector<Signe>& signes() {
    static const std::vector<Signe> SIGNES = [] {
        const std::string geste = un_geste();
        std::vector<Signe> s;
        const auto ajouter = [&](int poids, const std::string& motif) { s.push_back({poids, Motif(motif)}); };
        // « Comment », « je clique où », « où trouver ».
        ajouter(
            3,
            R"(\bcomment\b(?! (?:se (?:vend|port|repart)\w*|s est|vont?|va)\b)|(?<!est )(?<!range )(?<!etre )(?<! d )(?<!en a )\bou$|\b(?:mets?|c est|rentre|clique) ou|\b(?:tire|imprime|sors) d ou|c ou pour\b)"
            R"(|\bou (?:regarder|trouver?|dois|puis|est passee?|cela se)\b)"
            R"(|\bou (?:est ce qu\w* )?(?:je|on|j) (?!(?:en|a|ai|avons|suis|est|vends?|vend|achete|perds?|gagne)\b))");
        // What the program alone does.
        ajouter(3, R"(\b(?:re)?imprimer\b|\bexporter\b|\bsauvegarder\b)");
        // « Annuler un ticket », « et pour fermer ».
        ajouter(3, "^(?:(?:et|ou|pour|mais|si|pas|bonjour|l|la|le|les|lui) )*" + geste);
        // « Je veux changer », « on peut bloquer », « je ne veux pas qu'il voie », « un client rend sa marchandise ».
        ajouter(
            1,
            R"(\b(?:veux|veut|voudrais|souhaite|peux|peut|puis|dois|faut|moyen de|il|elle|on|je) )"
            "(?:(?:je|on|pas|encore|plus|l|le|la|les|lui|m) )*" +
                geste +
                R"(|\b(?:veu[xt]|voudrais) (?:pas |plus )?qu|\bpourquoi\b)"
                R"(|\bje (?:l |la |le |les |lui )?(?:annule|bloque|corrige|garde|mets|note|rends?)\b(?! combien)|^le (?:client|fournisseur) (?:annule|donne|demande|refuse|rend|ramene)|^une? (?:client|cliente|fournisseur|employee?|salariee?|vendeu[rs]e?) (?!veut \d|a pris))");
        ajouter(1, "(?<!que )\\b(?:je|on) peu[xt] (?!voir|savoir|compter)" + geste + "(?! \\d{4,})");
        // Something went wrong, he asks for a word, or speaks of the program.
        ajouter(
            2,
            R"(\b(?:trompee?|par erreur|(?:au|le|la|du) mauvaise? (?!payeur)|mal (?:saisi|note|tape)e?s?|j ai \w+ deux fois|au lieu d\w*|j ai (?:oublie|perdu|deux|mis|tape)|(?:fais|faire) quoi|que faire)"
            R"(|(?:est|sont) (?:faux|fausses?|differentes?|incomplete?s?)|correspond\w* pas|s est (?:eteint|bloque|coupe|ferme)\w*|mon ordinateur|(?<!pour )(?<!de )quoi faire|(?:marche|sort|lit|ouvre|imprime|bipe|trouve|arrive|apparait|affiche|repond|demarre|bouge|calcule) (?:pas|plus|rien))"
            R"(|n importe quoi|faire signer|il manque de l argent|n y est plus|en double|(?:compte|facture|paye|saisi)e?s? deux fois|dois refaire|(?:sans|pas) internet|explique\w*|procedure|etapes|marche a suivre|mode d emploi)"
            R"(|maniere|a quoi (?:cela )?ser\w+|veut dire|difference entre une?|qu est ce qu une?|quoi (?:une?|la difference))"
            R"(|c est possible|logiciel|programme|bouton|menu|(?:la|quelle|une) touche|ecran|mot de passe|sauvegarde|excel|pdf|whatsapp|courant|pas le droit)"
            R"(|imprimante)\b)");
        // Who tells a story first wants to know what to do.
        ajouter(4, R"(^on a (?:\w+ ){13,})");
        // « Combien », « lesquels », « taux de rupture », « ça s'est vendu comment ».
        ajouter(
            -4,
            R"(\bcombien\b|\ben tout\b|^(?:l[ae]s? |l )?(?:taux|valeur|nombre|solde|ecart|ca|marge|benefice|resultat|ventes?|achats?|depenses?)\b(?!.* (?:faux|fausses?|correspond\w* pas)\b)|(?<!importe )(?<!dans )(?<!de )\b(?:quel|lequel|laquelle|lesquel)(?:le)?s?\b)"
            R"((?! (?:ecran|menu|bouton|touche|est la (?:marche|procedure|difference)|page|operation|procedure))|\b(?:et|\w+[eiu]e?s?) comment (?:depuis|en|ce|ces|cette|hier|au|la|le)\b|\b(?:vendue?s?|payee?|et) comment\b)");
        // « Il y a des », « ceux qui », « ce que je dois », « le plus grand ».
        ajouter(
            -2,
            R"(\b(?:y a t il|avons nous|(?:il )?y ?a des|y en a|a t (?:il|elle|on)|ont ils|(?<!\ba )ce(?:ux|lles?|lui) qui|^qui)"
            R"(|ce qu on|ce qui est|qu\w? (?:je dois|dois je|on doit|il faut)|que (?:je dois|dois je)|(?<!y a )assez|peu[xt] \w+ \d{4,}|liste d\w*|total|montant|nombre|moyenne?|faut il|a qui|(?:vient|viennent) d ou|dans quels? depots?)"
            R"(|(?<!y a )moyen|(?:depuis|de|pour|jusqu a) quand|le point d\w*|(?:le|la|les|nos|mes) (?:\d+ )?(?:plus|moins) \w+|vrai|millions?)"
            R"(|(?:a|est|ont|sont) (?:baisse|augmente|monte)e?s?|(?<!fais )(?<!faire )(?<!est )(?<!a )(?<!dire )(?<!importe )quoi(?! faire))\b)");
        // « Est-ce que la caisse a été clôturée », « il a dépassé son plafond ».
        ajouter(
            -2,
            R"((?:\best ce qu\w*(?! (?:je|on) (?:peu|pou|doi))|^(?:et )?(?:elles?|ils?)) (?:\w+ )*?(?:est|ete|a|ont|sont|ai) (?:deja |bien )?(?!ce|perdu)\w+)"
            R"((?:e|u|i|is)e?s?\b)");
        // « Je peux encore faire crédit à Kombelo »: how much he may take.
        ajouter(-3, R"(\bpeu[xt] (?:\w+ ){0,2}(?:faire|donner|vendre|livrer) (?:\w+ ){0,2}credit a (?!une? ))");
        ajouter(-2, R"(\bvoir ce qu\w* (?!je |on |il faut|un ))");  // « je veux voir ce que Kombelo a pris »
        // « Les chantiers qui n'ont pas payé », « l'argent sorti sans justificatif »: those are counted.
        ajouter(-2,
                R"(^(?:les|mes|nos|l argent) (?:\w+ )?(?:qui (?:n |ne )?(?:ont|sont)|(?:sorti|parti|entre|recu|verse)e?s?)\b)");
        // « Les commandes à livrer »: some of them, and not what a client does.
        ajouter(
            -1,
            R"(^(?:les? |la |des |mes |nos )?(?:client|fournisseur|article|facture|commande|produit|lot|ecriture|taxe|paiement)s?\b)"
            R"((?! (?:rend|ramene|veut|a|paie|paye|refuse|dit|doit|n|est|sont|sort|en double)\b))");
        ajouter(-1,
                R"(\b(?:janvier|fevrier|mars|avril|mai|juin|juillet|aout|septembre|octobre|novembre|decembre|hier|aujourd hui)"
                R"(|semaine|ce mois|cette annee|mois dernier|annee (?:passee|derniere)|trimestre|202\d)\b)");
        return s;
    }();
    return SIGNES;
}

}  // namespace

Demande demande(std::string_view question, bool suite) {
    constexpr int SUITE = 3;
    const std::string phrase = sans_raccourcis(question);
    int balance = suite ? SUITE : 0;
    for (const Signe& signe : signes())
        if (signe.motif.chercher(phrase)) balance += signe.poids;
    return balance > 0 ? COMMENT : balance < 0 ? COMBIEN : ON_NE_SAIT;
}

}  // namespace assistant::usage
