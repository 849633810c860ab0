/*
 * Holds the wording of eight articles, heading and body apart, as constants in the order of their
 * numbers. Delays, mileage and other limits are written out in the sentences, and nothing here
 * computes them, so changing a term means editing the French prose. None of it is marked with
 * a_traduire, unlike the titles of documents. Being inline, the table can be included from several
 * sources and still is one object.
 */
#pragma once
// The general conditions that follow an invoice when it asks for them. A contract: French whatever the print language.

struct ArticleConditions {
    // Both point to string literals, which live as long as the program: a copied article stays
    // valid and nothing has to be freed.
    const char *titre, *texte;
};

// The number is part of each heading, so adding, removing or moving an article means renumbering
// those after it. Neighbouring literals are joined without a separator: the space that ends a line
// of text keeps its last word apart from the next one, and a comma between two lines would split
// the body into one initialiser too many. Each body is a single paragraph without line breaks.
inline constexpr ArticleConditions CONDITIONS_VENTE[] = {
    {"1. OBJET ET CHAMP D'APPLICATION",
     "Les présentes conditions s'appliquent à toute vente de véhicules neufs ou d'occasion et à toute prestation "
     "d'entretien, de réparation ou de location. Passer commande vaut acceptation entière de ces conditions, qui "
     "l'emportent sur tout autre document du client, sauf accord écrit et signé des deux parties."},
    {"2. FORMATION DU CONTRAT ET COMMANDE",
     "La vente est conclue à la signature du bon de commande et au versement de l'acompte convenu. Si l'acompte "
     "n'est pas versé dans les 72 heures, le vendeur peut annuler la commande sans indemnité. Les "
     "caractéristiques, photographies et consommations des catalogues sont indicatives et n'engagent pas le "
     "vendeur à elles seules."},
    {"3. PRIX ET MODALITÉS DE PAIEMENT",
     "Les prix sont exprimés en francs CFA, toutes taxes comprises. Sauf accord écrit, le paiement se fait au "
     "comptant, à la livraison. Toute somme non payée à l'échéance porte intérêt au taux légal dès le lendemain de "
     "cette date, sans mise en demeure préalable. Un escompte pour paiement anticipé n'est accordé que s'il est "
     "indiqué sur la facture, avec son taux et la date jusqu'à laquelle il vaut."},
    {"4. LIVRAISON ET TRANSFERT DE PROPRIÉTÉ",
     "La livraison a lieu par la remise des clés et des papiers du véhicule au client ou à son représentant, qui "
     "en supporte dès lors les risques. Le vendeur reste propriétaire du véhicule jusqu'au paiement complet du "
     "prix, frais et taxes compris. Jusque-là, le client ne peut ni le revendre ni le donner en gage."},
    {"5. GARANTIE LÉGALE ET GARANTIE COMMERCIALE",
     "Les véhicules neufs bénéficient de la garantie du constructeur, aux conditions du carnet remis à la "
     "livraison. Les véhicules d'occasion sont garantis 24 mois ou 50 000 km, au premier terme atteint, pour le "
     "moteur, la boîte de vitesses et la transmission. Sont exclus les pièces d'usure, les défauts d'entretien, "
     "l'usage anormal, la surcharge, la compétition et toute réparation faite hors des ateliers agréés. Ces "
     "garanties s'ajoutent à celles que la loi accorde au client."},
    {"6. RESPONSABILITÉ ET LIMITATION",
     "Le vendeur ne répond pas des dommages indirects, tels que la perte d'exploitation, de clientèle ou de "
     "bénéfice. Sa responsabilité est en tout cas limitée au montant hors taxes de l'opération en cause."},
    {"7. DROIT DE RÉTRACTATION",
     "Le client professionnel ne dispose d'aucun droit de rétractation. Le client particulier peut renoncer à son "
     "achat dans les 7 jours ouvrables qui suivent la livraison, par lettre remise contre reçu. Le véhicule est "
     "alors rendu en parfait état, avec ses clés et ses papiers, sans avoir été mis en circulation, et le prix est "
     "remboursé."},
    {"8. LITIGES ET JURIDICTION COMPÉTENTE",
     "En cas de désaccord, les parties cherchent d'abord une solution amiable. À défaut d'accord dans les trente "
     "jours, le litige est porté devant les tribunaux du lieu où le vendeur a son siège social."},
};
