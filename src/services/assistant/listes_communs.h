#pragma once
// The lists of `listes.h`, declared by domain: documents, money, stock, payroll, parties. `listes.cpp` puts them together.

#include "modules/reste_a_payer.h"
#include "services/assistant/listes.h"
#include "services/rapports/indicateurs_periodes.h"

namespace assistant::listes {

using documents_comptes::Table;
using indicateurs::Periode;
using enum Entite::Type;
using enum Donnee;
using M = Module;

inline Table fiches(std::string depuis) {
    return {std::move(depuis), {}};
}
/// Rows of a period, by a column of days.
inline Table de_la_periode(const std::string& depuis, const std::string& jour, const Periode& periode) {
    documents_comptes::Condition c;
    c.dans(jour, periode);
    return {depuis + " WHERE " + c.sql, c.valeurs};
}

inline const Colonne PAR_CLIENT{{"CLIENT", "QUI"}, "c.raison_sociale", a_traduire("Client"), TEXTE, "", CLIENT},
    PAR_FOURNISSEUR{{"FOURNISSEUR", "QUI"}, "c.raison_sociale", a_traduire("Fournisseur"), TEXTE, "", FOURNISSEUR},
    PAR_ARTICLE{{"ARTICLE", "QUOI"}, "a.designation", a_traduire("Article"), TEXTE, "", ARTICLE},
    PAR_FAMILLE{{"FAMILLE", "CATEGORIE"}, "f.libelle", a_traduire("Famille"), TEXTE, "", FAMILLE},
    PAR_VILLE{{"VILLE"}, "c.ville", a_traduire("Ville")};

inline const std::string FAMILLES = " LEFT JOIN familles_articles f ON f.code = a.famille_code";

// Documents, and the goods in them
/// Goods that were sold, line by line.
Liste ventes();
/// The same, where it is asked which depot they left.
Liste ventes_des_depots();
/// Goods that came from suppliers.
Liste achats();
/// Documents of one type, row by row.
Liste documents(const char* id, const char* titre, const char* type, Mots nomme);
/// Goods that orders name, line by line: what was asked for, and what is still awaited.
Liste lignes_commandees(const char* id, const char* titre, const char* type, const char* attendues);
/// The same of other documents: what came back, what was offered.
Liste lignes_de(const char* id, const char* titre, const char* type, Mots nomme);
/// Those that are paid.
Liste factures(Liste l);
/// Those that wait for what follows them: of an order, goods that have not moved yet.
Liste attendus(Liste l, const char* titre);

// Money
Liste paiements(const char* id, const char* titre, const char* sens, Mots nomme, Mots exige, Entite::Type tiers);
/// What was taken from the till or another wallet to the bank.
Liste versements();
Liste virements_internes();
Liste apports();
Liste retraits();
Liste depenses();
Liste categories();
/// What was sold at the till.
Liste tickets();
/// Each time that a till was opened: who held it, and what was missing when it was counted.
Liste sessions();
/// What came into the drawers and left them.
Liste mouvements_caisse();
/// The books, line by line: « solde du compte 521 ».
Liste ecritures();
/// The years of the books.
Liste exercices();

// Payroll
Liste bulletins();
/// What adds to a salary or is taken off it, by the name of its line: « prime de rendement », « cnamgs ».
Liste rubriques();
Liste employes();

// Clients and suppliers
/// Clients or suppliers, as their sheets know them.
Liste tiers(const char* id, const char* titre, Entite::Type type, const char* nom, std::string factures);
Liste clients();
/// Articles that nobody bought in a period, or clients who bought nothing: the column of `documents_comptes::lignes_vendues` that
/// holds their key.
Liste sans_vente(Liste l, const char* id, const char* titre, const char* cle, const char* vendu);

// Goods and where they lie
Liste articles();
/// What each depot holds.
Liste stocks();
Liste lots();
/// The same, where each depot keeps its own.
Liste lots_des_depots();
/// What came in and went out.
Liste mouvements();
/// What counts have changed.
Liste inventaires();
/// The same, with what was put right without counting all.
Liste corrections();
/// Counts that came from phones, and that nobody has accepted yet.
Liste comptages();
/// What came in, with the lot that it bears.
Liste lots_recus();
/// From one depot to another: « au dépôt Nord » is where they go, « du dépôt Nord » where they come from.
Liste transferts();
Liste promotions();
Liste depots();

// Of all domains
/// Short lists of the settings.
Liste petite(const char* id, const char* titre, const char* nom, Ressource droit);

}  // namespace assistant::listes
