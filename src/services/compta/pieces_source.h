#pragma once
// What becomes an accounting piece: documents, payments, expenses and payslips, each read for a period and turned into balanced
// lines. Nothing is written here: `comptabilisation.h` does.

#include "services/compta/comptes.h"

#include <functional>

namespace pieces_source {

enum class Genre { DOCUMENT, REGLEMENT, DEPENSE, BULLETIN };
inline constexpr Genre GENRES[] = {Genre::DOCUMENT, Genre::REGLEMENT, Genre::DEPENSE, Genre::BULLETIN};
const char* code(Genre genre);  // "DOCUMENT", as `ecritures_generees` keeps it

struct Piece {
    std::string numero, date;
    std::vector<Row> lignes;                       // of `ecritures_comptables`, without their year and number
    std::vector<std::string> avertissements = {};  // it is posted all the same
};
struct Source {
    std::string numero;
    /// Nothing for what calls for no entry: no amount, or no money that moved. Throws a RefusPiece.
    std::function<std::optional<Piece>()> composer;
};
/// Of these days, both included, by date and number. `comptes` and `db` outlive the answer.
std::vector<Source> lire(DatabaseWorker& db, const Comptes& comptes, Genre genre, const std::string& debut,
                         const std::string& fin);
/// Documents of these days that count everywhere but here, for want of being validated: `numero`, `tiers_nom`, `total_ttc`.
std::vector<Row> a_valider(DatabaseWorker& db, const std::string& debut, const std::string& fin);
/// How many pieces of these days have something to post, and no entry under their number, by month.
std::map<std::string, std::int64_t> sans_ecriture(DatabaseWorker& db, const std::string& debut, const std::string& fin);
/// A final document of which only the header remains: what it was posted as still holds, and can't be composed again.
bool est_archivee(DatabaseWorker& db, Genre genre, const std::string& numero);

}  // namespace pieces_source
