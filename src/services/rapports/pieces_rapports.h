#pragma once
// The documents, lines, payments and tickets behind a figure, one a row, with what each adds to it.

#include "services/rapports/rapports.h"

namespace rapports {

struct FiltrePieces {
    Sens sens = Sens::VENTE;
    Periode periode = {};
    PerimetreVentes perimetre = PerimetreVentes::TOUT;
    std::string tiers = {};  // in the name that documents bear
    std::int64_t tiers_id = 0;
    std::string texte = {}, recherche = {};  // of lines without article: all that they say, and what is looked for in it
};
Reponse documents(DatabaseWorker& db, const FiltrePieces& filtre);
/// The lines of one article, or of a family by its code; an empty code is that of lines and articles without any.
Reponse lignes(DatabaseWorker& db, const FiltrePieces& filtre, const char* colonne, const std::string& code);
/// Sales and tickets: what makes the turnover.
Reponse ventes(DatabaseWorker& db, const Periode& periode);
/// The same with purchases and expenses: what makes the result.
Reponse resultat(DatabaseWorker& db, const Periode& periode);
/// What makes the taxes to declare; what is deducted is negative.
Reponse taxes(DatabaseWorker& db, const Periode& periode);
/// Payments and tickets.
Reponse recettes(DatabaseWorker& db, const Periode& periode, const std::string& tiers);
/// Invoices that clients still owe, or that suppliers are owed.
Reponse dues(DatabaseWorker& db, bool clients, std::int64_t tiers_id = 0, PerimetreVentes perimetre = PerimetreVentes::TOUT);
/// All that makes what one party owes: his credit notes, advances and refunds too.
Reponse compte(DatabaseWorker& db, bool client, std::int64_t tiers_id);

/// The part of a period that lies in a month, "2026-03".
Periode du_mois(const Periode& periode, const std::string& mois);

}  // namespace rapports
