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
};
Reponse documents(DatabaseWorker& db, const FiltrePieces& filtre);
/// The lines of one article, or of a family by its code; an empty code is that of lines and articles without any.
Reponse lignes(DatabaseWorker& db, const FiltrePieces& filtre, const char* colonne, const std::string& code);
/// Sales and tickets: what makes the turnover.
Reponse ventes(DatabaseWorker& db, const Periode& periode);
/// The same with purchases and expenses: what makes the result.
Reponse resultat(DatabaseWorker& db, const Periode& periode);
/// Payments and tickets.
Reponse recettes(DatabaseWorker& db, const Periode& periode, const std::string& tiers);
/// Invoices that a client still owes, or that a supplier is owed; those of all without `tiers_id`.
Reponse dues(DatabaseWorker& db, bool clients, std::int64_t tiers_id, PerimetreVentes perimetre);

/// The part of a period that lies in a month, "2026-03".
Periode du_mois(const Periode& periode, const std::string& mois);

}  // namespace rapports
