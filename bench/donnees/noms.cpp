/*
 * Makes the names, addresses, phone numbers and goods of a made-up company by picking entries from
 * fixed tables and joining them. The functions keep no state: the caller's Hasard holds it, and
 * each pick moves it one step on. What a call gives therefore depends on the seed and on how many
 * draws came before. Changing the length of a table, or the number or order of the draws, changes
 * the data that a known seed gives. Nothing here prevents repeats, so a caller that needs unique
 * names must see to it.
 */
#include "donnees/noms.h"

#include "base/textes.h"

namespace {

constexpr const char* FAMILLES[] = {
    "Obame",     "Ndong",    "Mba",    "Essono",     "Nzé",      "Moussavou", "Biyoghé",  "Koumba",      "Mabika",  "Ondo",
    "Nguema",    "Mintsa",   "Bekale", "Boussougou", "Makaya",   "Mouélé",    "Nzamba",   "Ogandaga",    "Rénamy",  "Ovono",
    "Diallo",    "Traoré",   "Koné",   "Coulibaly",  "Diarra",   "Keïta",     "Touré",    "Cissé",       "Sangaré", "Dembélé",
    "Kouassi",   "Kouamé",   "Yao",    "Koffi",      "Konan",    "N'Guessan", "Bamba",    "Ouattara",    "Gnahoré", "Aka",
    "Ndiaye",    "Diop",     "Fall",   "Sarr",       "Gueye",    "Seck",      "Faye",     "Mbaye",       "Sy",      "Ba",
    "Eto'o",     "Mbarga",   "Fotso",  "Tchoumi",    "Kamga",    "Nkoulou",   "Abega",    "Ngo Bisseck", "Essomba", "Tchatchoua",
    "Ouédraogo", "Sawadogo", "Kaboré", "Zongo",      "Compaoré", "Adjovi",    "Houngbo",  "Agbodjan",    "Amouzou", "Lawson",
    "Mukendi",   "Kabongo",  "Ilunga", "Tshibangu",  "Makosso",  "Loemba",    "Massamba", "Nkounkou",    "Mahamat", "Ngarta"};
constexpr const char* PRENOMS[] = {
    "Awa",      "Aminata",    "Fatou",    "Mariam", "Aïcha",    "Grâce",   "Prisca",    "Chantal", "Clarisse", "Nadège",
    "Sylvie",   "Estelle",    "Adjoua",   "Akissi", "Rokhaya",  "Bintou",  "Kadiatou",  "Yvette",  "Solange",  "Mireille",
    "Paul",     "Jean-Marie", "Serge",    "Hervé",  "Ibrahim",  "Moussa",  "Oumar",     "Mamadou", "Cheikh",   "Abdoulaye",
    "Kofi",     "Kwame",      "Yannick",  "Landry", "Rodrigue", "Fabrice", "Guy-Roger", "Cyrille", "Thierry",  "Désiré",
    "Célestin", "Alassane",   "Boubacar", "Issa",   "Seydou",   "Armand",  "Wilfried",  "Ghislain"};
constexpr const char* METIERS[] = {"Quincaillerie", "Garage",    "Boutique",     "Pharmacie",  "Alimentation", "Restaurant",
                                   "Boulangerie",   "Librairie", "Imprimerie",   "Menuiserie", "Pressing",     "Transports",
                                   "Station",       "Hôtel",     "Clinique",     "École",      "Superette",    "Dépôt",
                                   "Atelier",       "Pêcherie",  "Poissonnerie", "Salon",      "Cabinet",      "Chantier"};
constexpr const char* LIEUX[] = {"du Port",      "de la Paix",   "du Marché",   "de l'Estuaire", "du Carrefour",
                                 "de la Gare",   "Saint-Michel", "Mont-Bouët",  "Nzeng-Ayong",   "Akwa",
                                 "Treichville",  "Sandaga",      "de l'Ogooué", "du Plateau",    "de l'Aéroport",
                                 "des Palmiers", "Louis",        "Glass",       "Bonapriso",     "Cocody"};
// A pick is uniform over the entries, so a repeated one weighs more: Libreville stands three times
// among 22 and comes out in about 14 draws of 100.
constexpr const char* VILLES[] = {"Libreville", "Libreville", "Libreville",   "Port-Gentil", "Franceville", "Oyem",
                                  "Lambaréné",  "Moanda",     "Mouila",       "Tchibanga",   "Douala",      "Yaoundé",
                                  "Abidjan",    "Bouaké",     "Dakar",        "Thiès",       "Bamako",      "Ouagadougou",
                                  "Lomé",       "Cotonou",    "Pointe-Noire", "Brazzaville"};

/// Goods of one kind: "Riz parfumé" "premium" "25 kg".
struct Genre {
    // rayon is a position in noms::RAYONS, whose twelve entries allow 0 to 11. prix is in francs
    // and belongs to the first size; bien() works out the others from it.
    int rayon, prix;
    const char* nom;
    // All six must be given: bien() may draw any of them, and a missing one would be a null
    // pointer, which can't be joined to a string. Their order counts too, since the position sets
    // the price.
    const char* tailles[6];
};
// Each row is as likely as another, so a department weighs as much as it has rows: 7 of the 37 are
// for position 0, but 2 for position 11.
constexpr Genre GENRES[] = {
    {0, 600, "Riz parfumé", {"1 kg", "5 kg", "10 kg", "25 kg", "50 kg", "carton de 10"}},
    {0, 900, "Huile végétale", {"50 cl", "1 L", "5 L", "10 L", "20 L", "carton de 12"}},
    {0, 650, "Sucre en poudre", {"500 g", "1 kg", "5 kg", "25 kg", "50 kg", "carton de 20"}},
    {0, 500, "Farine de blé", {"1 kg", "2 kg", "10 kg", "25 kg", "50 kg", "paquet de 6"}},
    {0, 450, "Tomate concentrée", {"70 g", "210 g", "400 g", "800 g", "2,2 kg", "carton de 24"}},
    {0, 1200, "Lait en poudre", {"sachet 22 g", "400 g", "900 g", "2,5 kg", "25 kg", "carton de 6"}},
    {0, 350, "Sardines à l'huile", {"125 g", "155 g", "lot de 3", "lot de 5", "carton de 25", "carton de 50"}},
    {1, 400, "Eau minérale", {"50 cl", "1 L", "1,5 L", "5 L", "pack de 6", "palette"}},
    {1, 500, "Jus de mangue", {"25 cl", "33 cl", "1 L", "1,5 L", "pack de 6", "carton de 12"}},
    {1, 700, "Boisson au gingembre", {"25 cl", "33 cl", "50 cl", "1 L", "pack de 6", "casier de 24"}},
    {2, 300, "Savon de ménage", {"200 g", "400 g", "lot de 3", "lot de 6", "carton de 24", "carton de 48"}},
    {2, 1500, "Lessive en poudre", {"30 g", "500 g", "1 kg", "5 kg", "15 kg", "carton de 12"}},
    {2, 800, "Eau de Javel", {"250 ml", "1 L", "2 L", "5 L", "20 L", "carton de 12"}},
    {3, 75, "Boulon acier", {"M6 x 30", "M8 x 40", "M10 x 50", "M12 x 60", "M16 x 80", "M20 x 100"}},
    {3, 900, "Pointes", {"30 mm", "50 mm", "70 mm", "90 mm", "120 mm", "150 mm"}},
    {3, 4500, "Cadenas laiton", {"30 mm", "40 mm", "50 mm", "60 mm", "70 mm", "80 mm"}},
    {3, 3500, "Machette", {"14 pouces", "16 pouces", "18 pouces", "20 pouces", "22 pouces", "24 pouces"}},
    {4, 650, "Ampoule LED", {"5 W", "7 W", "9 W", "12 W", "15 W", "20 W"}},
    {4, 350, "Câble électrique", {"1,5 mm²", "2,5 mm²", "4 mm²", "6 mm²", "10 mm²", "16 mm²"}},
    {4, 2500, "Disjoncteur", {"10 A", "16 A", "20 A", "32 A", "40 A", "63 A"}},
    {5, 1800, "Tube PVC", {"Ø 20", "Ø 32", "Ø 40", "Ø 50", "Ø 100", "Ø 125"}},
    {5, 3200, "Robinet d'arrêt", {"1/2", "3/4", "1 pouce", "1 1/4", "1 1/2", "2 pouces"}},
    {6, 4800, "Ciment", {"25 kg", "35 kg", "50 kg", "big bag 1 t", "palette 1,5 t", "palette 2 t"}},
    {6, 3900, "Fer à béton", {"Ø 6", "Ø 8", "Ø 10", "Ø 12", "Ø 14", "Ø 16"}},
    {6, 6500, "Tôle ondulée", {"2 m", "2,5 m", "3 m", "4 m", "5 m", "6 m"}},
    {7, 250, "Cahier", {"48 pages", "96 pages", "100 pages", "200 pages", "300 pages", "paquet de 10"}},
    {7, 100, "Stylo à bille", {"bleu", "noir", "rouge", "vert", "boîte de 12", "boîte de 50"}},
    {7, 2200, "Ramette de papier", {"A5", "A4 75 g", "A4 80 g", "A4 90 g", "A3 80 g", "carton de 5"}},
    {8, 3500, "Filtre à huile", {"4 cylindres", "6 cylindres", "diesel", "pick-up", "camion", "moto"}},
    {8, 18000, "Pneu", {"175/70 R13", "185/65 R14", "195/65 R15", "205/55 R16", "215/75 R16", "265/70 R17"}},
    {8, 25000, "Batterie", {"35 Ah", "45 Ah", "60 Ah", "70 Ah", "100 Ah", "150 Ah"}},
    {9, 2500, "Pagne", {"2 yards", "4 yards", "6 yards", "12 yards", "lot de 3", "lot de 6"}},
    {9, 3000, "Chemise", {"S", "M", "L", "XL", "XXL", "3XL"}},
    {10, 12000, "Téléphone", {"1 Go", "2 Go", "32 Go", "64 Go", "128 Go", "256 Go"}},
    {10, 1500, "Chargeur", {"1 A", "2 A", "rapide 18 W", "rapide 33 W", "double", "de voiture"}},
    {11, 95000, "Réfrigérateur", {"90 L", "120 L", "180 L", "250 L", "320 L", "450 L"}},
    {11, 16000, "Ventilateur", {"de table", "sur pied", "mural", "plafonnier", "rechargeable", "industriel"}},
};
constexpr const char* GAMMES[] = {"premium", "classique", "éco", "renforcé", "familial",
                                  "import",  "local",     "pro", "standard", "extra"};
constexpr const char* MARQUES[] = {"Baobab", "Okoumé",  "Kilimani", "Sahelis", "Teranga", "Mandoumé", "Nyanga",
                                   "Akoma",  "Zambézi", "Ivoria",   "Fouta",   "Wouri",   "Djembé",   "Karité",
                                   "Savana", "Bélinga", "Orisha",   "Tamarin", "Lagune",  "Moabi"};

}  // namespace

namespace noms {

// The table is in ordinary case because societe() uses it as it is; the capitals are made here.
std::string famille(Hasard& h) {
    return majuscules(h.choisir(FAMILLES));
}

std::string prenom(Hasard& h) {
    return h.choisir(PRENOMS);
}

std::string societe(Hasard& h) {
    // The trade and the family name are drawn before the shape is known, even where the shape
    // leaves one out: cases 0 and 4 don't use the family, case 2 not the trade.
    const std::string metier = h.choisir(METIERS), nom = h.choisir(FAMILLES);
    // entier(6) gives 0 to 5, so default stands for 5 alone. The shapes differ in how often they
    // repeat: case 0 has only 24 x 20 = 480 names to give.
    switch (h.entier(6)) {
        case 0: return metier + " " + h.choisir(LIEUX);
        case 1: return metier + " " + nom + " & Fils";
        case 2: return "Ets " + nom + " " + h.choisir(PRENOMS);
        case 3: return "Société " + nom + " " + metier + " SARL";
        case 4: return metier + " " + h.choisir(PRENOMS) + " " + h.choisir(LIEUX);
        default: return metier + " " + nom + " " + h.choisir(VILLES);
    }
}

std::string ville(Hasard& h) {
    return h.choisir(VILLES);
}

std::string rue(Hasard& h) {
    return "BP " + std::to_string(h.entre(100, 9999)) + ", quartier " + h.choisir(LIEUX);
}

std::string telephone(Hasard& h) {
    std::string numero = "0";
    // The draws of a braced list are made from left to right, so the pairs keep their order.
    // Adding 100 and dropping the first digit keeps a leading zero: 5 becomes 105, then "05". The
    // space is left out only before the first pair, while numero is still "0"; draws of 66, 5, 40
    // and 0 give "066 05 40 00".
    for (const int chiffres : {h.entre(60, 77), h.entier(100), h.entier(100), h.entier(100)})
        numero += (numero.size() > 1 ? " " : "") + std::to_string(100 + chiffres).substr(1);
    return numero;
}

// The tables allow 37 x 6 x 10 x 20 = 44,400 different designations, so a list of 50,000 articles
// must hold some of them more than once.
Bien bien(Hasard& h) {
    const Genre& genre = h.choisir(GENRES);
    // One draw serves both the size and the price, so that they go together: for cement at 4800,
    // position 2 gives "50 kg" and 4800 x 3 = 14,400 francs. The price follows the position, not
    // the quantity in the text.
    const int taille = h.entier(6);
    return {genre.rayon,
            std::string(genre.nom) + " " + h.choisir(GAMMES) + " " + h.choisir(MARQUES) + " " + genre.tailles[taille],
            genre.prix * (taille + 1)};
}

}  // namespace noms
