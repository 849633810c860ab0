#pragma once
// What an employee is paid stands on his payslips, for who may read those. Others see the money and not whose it is: what
// employees were paid in one day is one line, "Salaires", on screens, papers, spreadsheets and phones alike. Sums stay as they
// are.

#include "db/database_worker.h"

namespace salaires {

/// How lines of accounting pieces (`document_type`) and movements of a drawer (`categorie`) say by themselves that they are about
/// a salary: the payslip or the payment may be deleted before them.
inline constexpr const char *PIECE_BULLETIN = "BULLETIN_PAIE", *PIECE_PAIEMENT = "PAIEMENT_SALAIRE", *CATEGORIE = "SALAIRE";

/// Whoever may list payslips.
bool sont_visibles();
/// Whether he may open this record: who can't read payslips opens no payment to an employee.
bool est_lisible(std::string_view table, const Row& fiche);
/// Whether a line of an accounting piece, or a movement of a drawer, says by itself that it is about a salary.
bool le_dit(const Row& ligne);
/// Payments, movements of a drawer or lines of accounting pieces, as the user at work may read them. A payment has its
/// `tiers_type` with it. Rows that are
/// `coupees` may end within a day, whose salaries are left out: asked for one by one, they would tell what each was paid.
std::vector<Row> taire(DatabaseWorker& db, std::vector<Row> lignes, bool coupees = false);
/// In SQL, the payments that he may look for by a name or a word, one by one. `alias` names the table in the query.
std::string lisibles(std::string_view alias = {});
/// The same for lines of accounting pieces.
std::string ecritures_lisibles(std::string_view alias = {});

}  // namespace salaires
