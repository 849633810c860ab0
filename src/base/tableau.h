#pragma once
// What a list, a report or a ledger says, before anything shows it: named columns, rows of plain values, totals. Screens,
// papers, spreadsheets, phones and the assistant read the same one; how a value is written is `utils/affichage.h`.
//
//     Tableau t{.titre = tr("Recettes"),
//               .colonnes = {{"mois", a_traduire("Mois"), Donnee::TEXTE, 80},
//                            {"encaisse", a_traduire("Encaissements"), Donnee::MONTANT}}};
//     t.lignes.push_back({"2026-03", 1500000.0});
//     t.totaux = {tr("TOTAL"), 1500000.0};

#include "base/reserve.h"
#include "base/value.h"

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Of a column on screen, of a text on paper.
enum class Alignement { GAUCHE, CENTRE, DROITE };

/// What the values of a column are. A text stands as it is among numbers: "—", "12 / 40".
enum class Donnee {
    TEXTE,
    ENTIER,    // 1 234
    QUANTITE,  // 2,5
    MONTANT,   // with the decimals of the company
    COUT,      // the same, of what goods cost or bring: for who may know it
    ECART,     // an amount whose way another column tells in words: people read it without its sign
    TAUX,      // 18 is "18 %"
    MARGE,     // the same, of what is earned on goods
    DATE,      // YYYY-MM-DD
    INSTANT,   // YYYY-MM-DD HH:MM:SS
    MOIS,      // YYYY-MM
    OUI_NON,
};

/// Numbers stand on the right.
constexpr Alignement alignement(Donnee donnee) {
    return donnee >= Donnee::ENTIER && donnee <= Donnee::MARGE ? Alignement::DROITE : Alignement::GAUCHE;
}

constexpr Reserve reserve(Donnee donnee) {
    return donnee == Donnee::COUT || donnee == Donnee::MARGE ? Reserve::COUT : Reserve::AUCUNE;
}

struct ColonneTableau {
    /// A column of texts that only people read.
    ColonneTableau(std::string titre_, int largeur_ = 140, Alignement alignement_ = Alignement::GAUCHE)
        : titre(std::move(titre_)),
          largeur(largeur_),
          alignement(alignement_) {}
    ColonneTableau(std::string nom_, std::string titre_, Donnee donnee_, int largeur_ = 140, std::string vide_ = {})
        : nom(std::move(nom_)),
          titre(std::move(titre_)),
          largeur(largeur_),
          donnee(donnee_),
          alignement(::alignement(donnee_)),
          vide(std::move(vide_)),
          reserve(::reserve(donnee_)) {}

    std::string nom = {};  // for programs: "encaisse"
    std::string titre;     // the French text: it also names the column in the user's choice
    int largeur;           // on screen; paper measures its texts
    Donnee donnee = Donnee::TEXTE;
    Alignement alignement;
    std::string vide = {};  // what people read for nothing and for 0, where 0 says nothing: "—"
    Reserve reserve = Reserve::AUCUNE;
};

/// One value a column; missing ones are empty cells.
struct LigneTableau {
    /// Titles and totals among the rows stand out, and keep their place: such a table can't be sorted.
    enum Rang { DETAIL, TITRE, TOTAL };

    LigneTableau(std::initializer_list<Value> valeurs_) : valeurs(valeurs_) {}
    LigneTableau(std::vector<Value> valeurs_ = {}, Rang rang_ = DETAIL) : valeurs(std::move(valeurs_)), rang(rang_) {}

    std::vector<Value> valeurs;
    Rang rang = DETAIL;
};

/// A figure of the whole, on a card of the screen and above the table on paper.
struct FigureTableau {
    std::string libelle;  // French, or translated
    Value valeur;
    Donnee donnee = Donnee::TEXTE;
};

struct Tableau {
    std::string titre;
    std::string sous_titre = {};
    std::string filtres = {};  // the criteria in force
    std::vector<ColonneTableau> colonnes = {};
    std::vector<LigneTableau> lignes = {};
    std::vector<Value> totaux = {};           // one cell a column, or none
    std::vector<FigureTableau> figures = {};  // in the order of the cards
    std::string remarque = {};                // under it: what it does not hold
    std::int64_t total = 0;                   // rows of the whole list, where these are the first of them only

    /// These columns alone, in this order.
    Tableau garder(const std::vector<int>& choisies) const;
};
