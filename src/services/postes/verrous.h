#pragma once
// A piece of work is modified at one place at a time: a document, an accounting entry, the count of a depot. The lock
// belongs to a presence session and holds while it beats: that of a station that crashed is taken over by the first
// who asks. A station that was cut off for long may have lost its own, so a window asks `possede` before it saves.
//
//     const verrous::Verrou verrou(db, Piece::DOCUMENT, numero, "FACTURE_VENTE FV-000123");
//
// Without a session, the functions speak for this program; a phone has its own.

#include "db/database_worker.h"

enum class Piece { DOCUMENT, ECRITURE, INVENTAIRE };

/// Somebody else holds the piece: "en cours de modification par Awa sur le poste CAISSE-1 depuis 09 h 05".
class VerrouPris : public ErreurMetier {
public:
    explicit VerrouPris(Row verrou);
    /// Who, ready to show.
    static std::string qui(const Row& verrou);

    const Row verrou;  // the row of `verrous_documents`
};

namespace verrous {

/// Takes the lock or throws VerrouPris. Each success is answered by one `liberer`; a session may take a piece twice.
/// Never inside a block: no other station would see the lock before its end.
void prendre(DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle = {}, std::string session_id = {});
void liberer(DatabaseWorker& db, Piece piece, std::string_view cle, std::string session_id = {});
bool possede(DatabaseWorker& db, Piece piece, std::string_view cle, std::string session_id = {});
/// The lock that another living session has on the piece, for what changes it without opening it.
std::optional<Row> detenteur(DatabaseWorker& db, Piece piece, std::string_view cle, std::string session_id = {});
/// What it asks first, for `DatabaseWorker::prevoir`.
Question question(Piece piece, std::string_view cle);

/// The lock, for as long as this object lives.
class Verrou {
public:
    Verrou(DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle = {}, std::string session_id = {});
    ~Verrou();
    Verrou(const Verrou&) = delete;
    Verrou& operator=(const Verrou&) = delete;

    bool tient() const { return possede(db_, piece_, cle_, session_id_); }

private:
    DatabaseWorker& db_;
    const Piece piece_;
    const std::string cle_, session_id_;
};

/// When a program or a phone leaves.
void liberer_session(DatabaseWorker& db, std::string session_id = {});
/// Deletes the locks of the dead, and gives their number.
std::int64_t purger(DatabaseWorker& db);

/// Those that hold, the oldest first, each with `moi`.
std::vector<Row> tous(DatabaseWorker& db);
/// Takes a lock away from its holder. For administrators only.
void forcer(DatabaseWorker& db, std::int64_t id);

/// An accounting entry's key.
std::string cle_ecriture(std::string_view exercice_code, std::string_view numero_piece);

}  // namespace verrous
