#pragma once
// Accounting pieces written and deleted by hand, whole, and the years that close over them. Everything refused is thrown as an
// ErreurMetier.

#include "db/database_worker.h"

#include <optional>
#include <set>

namespace ecritures_service {

struct Journal {
    const char *code, *libelle;
};
/// Those that a piece may be typed in.
extern const std::vector<Journal> JOURNAUX;

/// What its lines share. An empty number is that of a new piece, which takes the next one.
struct Piece {
    std::string exercice_code, numero, journal, date, date_valeur;
    bool validee = true;
    std::vector<Row> lignes = {};  // rows of `ecritures_comptables`: what the windows don't show stays as it was read
    /// The ids of the lines that these replace; without them, whatever is there.
    std::optional<std::set<std::int64_t>> lues = {};
};
std::set<std::int64_t> ids(const std::vector<Row>& lignes);
/// The piece has other lines than those that were read: another station wrote it, or it was posted again from its source.
struct PieceChangee : ErreurMetier {
    PieceChangee(const std::string& numero, std::set<std::int64_t> presentes);
    std::set<std::int64_t> presentes;
};
/// Gives the number it was saved under. Outside any block.
std::string enregistrer(DatabaseWorker& db, const Piece& piece);
void supprimer(DatabaseWorker& db, const std::string& exercice_code, const std::string& numero);

// Years ---------------------------------------------------------------------------------------------------------------------

/// Provisionally or for good; refused while a piece is not balanced.
void cloturer(DatabaseWorker& db, const std::string& exercice_code, bool definitivement);
void reouvrir(DatabaseWorker& db, const std::string& exercice_code);
/// Open years, the current one first, then the latest: `code`, `libelle`, `date_debut`, `date_fin`.
std::vector<Row> exercices_ouverts(DatabaseWorker& db);
bool exercice_ouvert(DatabaseWorker& db, std::string_view exercice_code);

}  // namespace ecritures_service
