/*
 * Keeps one row of `verrous_documents` for each piece being modified, and decides who holds it.
 * `prendre` inserts the row and lets the unique key settle a race; on a duplicate it reads the
 * holder, then shares its own lock, refuses a living holder or removes a dead one and tries again.
 * Whether a holder lives is asked of the presence sessions, not of the lock itself. `prises()`
 * counts in memory what this program took, so that `liberer` deletes the row at the last release.
 * `Verrou` ties the two calls to a scope.
 */
#include "services/postes/verrous.h"

#include "base/textes.h"
#include "services/droits/acte.h"
#include "services/postes/presence.h"
#include "utils/journal.h"
#include "utils/reseau.h"

static const Journal LOG("postes.verrous");

static const char* code(Piece piece) {
    return piece == Piece::DOCUMENT ? "DOCUMENT" : piece == Piece::ECRITURE ? "ECRITURE" : "INVENTAIRE";
}

// VerrouPris ---------------------------------------------------------------------------------------------------

std::string VerrouPris::qui(const Row& verrou) {
    for (const char* colonne : {"utilisateur_nom", "utilisateur_login"})
        if (!verrou.est_vide(colonne)) return verrou.texte(colonne);
    return tr("un autre utilisateur");
}

static std::string decrire(const Row& verrou) {
    std::string texte = tr("en cours de modification par {qui}", {{"qui", VerrouPris::qui(verrou)}});
    if (!verrou.est_vide("poste")) texte += tr(" sur le poste {poste}", {{"poste", verrou["poste"]}});
    const std::string date = verrou.texte("date_verrou");
    // From "2025-03-04 09:05:00" it takes "09" at 11 and "05" at 14; a text under 16 characters
    // has no full minutes and is left out.
    if (date.size() >= 16) texte += tr(" depuis {h} h {min}", {{"h", date.substr(11, 2)}, {"min", date.substr(14, 2)}});
    return texte;
}

// The base class is built first, so `decrire` reads the row before it is moved into the member.
VerrouPris::VerrouPris(Row verrou) : ErreurMetier(conflit(decrire(verrou))), verrou(std::move(verrou)) {}

// Locks --------------------------------------------------------------------------------------------------------

namespace verrous {

namespace {

/// One lock as the table names it.
struct Cle {
    const char* type;
    std::string cle;
    std::string session;
    bool du_programme;

    // The key is cut to 80 characters here, so that writing, searching and counting use the same
    // one; two keys that differ only further on are one lock. `du_programme` reads `session`,
    // which must stay declared before it.
    Cle(Piece piece, std::string_view cle, std::string session_id)
        : type(code(piece)),
          cle(premiers_caracteres(cle, 80)),
          session(session_id.empty() ? presence().session_id() : std::move(session_id)),
          du_programme(session == presence().session_id()) {}

    std::optional<Row> lire(DatabaseWorker& db) const { return db.fetch_one(question()); }
    Question question() const { return {"SELECT * FROM verrous_documents WHERE type_piece = ? AND piece_cle = ?", {type, cle}}; }
};

/// How often this program took each of its locks: a window and the save that it starts both do.
std::map<std::pair<std::string, std::string>, int>& prises() {
    static std::map<std::pair<std::string, std::string>, int> comptes;
    return comptes;
}

/// The new row, in the words of the holder's presence.
Row decrire(DatabaseWorker& db, const Cle& cle, std::string_view libelle) {
    // A session without a presence row still gets its lock, under this machine's name and with no
    // user: others then read "un autre utilisateur".
    const Row porteur =
        db.fetch_one("SELECT poste, utilisateur_login, utilisateur_nom FROM postes_connectes WHERE session_id = ?", {cle.session})
            .value_or(Row{{"poste", premiers_caracteres(reseau::nom_machine(), 100)}});
    return Row(porteur).mettre({{"type_piece", cle.type},
                                {"piece_cle", cle.cle},
                                {"libelle", premiers_caracteres(libelle, 150)},
                                {"session_id", cle.session},
                                {"date_verrou", db.maintenant_serveur()}});
}

}  // namespace

void prendre(DatabaseWorker& db, Piece piece, std::string_view la_cle, std::string_view libelle, std::string session_id) {
    const ActeLibre acte;
    if (db.in_transaction()) throw std::logic_error("Verrou demandé dans une transaction ouverte.");
    const Cle cle(piece, la_cle, std::move(session_id));
    // Three tries at most: the row may vanish or change hands between the failed insert and the
    // reading. A duplicate on the third goes up as the base's error, not as VerrouPris.
    for (int essai = 1;; ++essai) {
        try {
            db.insert("verrous_documents", decrire(db, cle, libelle));
            break;
        } catch (const ErreurBase& e) {
            // The unique key decides between two stations that ask at the same moment.
            if (e.genre != ErreurBase::DOUBLON || essai == 3) throw;
        }
        const auto tenu = cle.lire(db);
        if (!tenu) continue;  // just released
        // Already held by this session: the row stays as it is, with its first label and date, and
        // only the count grows.
        if (tenu->texte("session_id") == cle.session) break;
        if (postes::sessions_vivantes(db).contains(tenu->texte("session_id"))) throw VerrouPris(*tenu);
        // The session is part of the condition, so that a row which has since passed to somebody
        // else is not deleted. The next turn inserts again and may still lose to a faster station.
        db.delete_from("verrous_documents", "id = ? AND session_id = ?", {(*tenu)["id"], (*tenu)["session_id"]});
        LOG.info("Verrou mort repris : %s %s (tenu par %s)", {cle.type, cle.cle, (*tenu)["poste"]});
    }
    if (cle.du_programme) ++prises()[{cle.type, cle.cle}];
}

void liberer(DatabaseWorker& db, Piece piece, std::string_view la_cle, std::string session_id) {
    const ActeLibre acte;
    const Cle cle(piece, la_cle, std::move(session_id));
    if (cle.du_programme) {
        const auto prise = prises().find({cle.type, cle.cle});
        // Taken twice, the count goes from 2 to 1 and the row stays; the next release brings it to
        // 0 and deletes it. A lock that was never counted goes straight to the deletion.
        if (prise != prises().end() && --prise->second > 0) return;
        if (prise != prises().end()) prises().erase(prise);
    }
    // Limited to the session: a late release does not remove the lock of a station that took the
    // piece over.
    db.delete_from("verrous_documents", "type_piece = ? AND piece_cle = ? AND session_id = ?", {cle.type, cle.cle, cle.session});
}

// Asks the base and not `prises()`, which would still count a lock that another station has taken
// over.
bool possede(DatabaseWorker& db, Piece piece, std::string_view la_cle, std::string session_id) {
    const Cle cle(piece, la_cle, std::move(session_id));
    const auto tenu = cle.lire(db);
    return tenu && tenu->texte("session_id") == cle.session;
}

Question question(Piece piece, std::string_view la_cle) {
    return Cle(piece, la_cle, {}).question();
}

// Nothing for a free piece, for one's own lock and for that of a dead session, whose row is left
// in place.
std::optional<Row> detenteur(DatabaseWorker& db, Piece piece, std::string_view la_cle, std::string session_id) {
    const Cle cle(piece, la_cle, std::move(session_id));
    auto tenu = cle.lire(db);
    if (!tenu || tenu->texte("session_id") == cle.session) return {};
    if (!postes::sessions_vivantes(db).contains(tenu->texte("session_id"))) return {};
    return tenu;
}

Verrou::Verrou(DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle, std::string session_id)
    : db_(db),
      piece_(piece),
      cle_(cle),
      session_id_(std::move(session_id)) {
    prendre(db_, piece_, cle_, libelle, session_id_);
}

Verrou::~Verrou() {
    // A base that does not answer lets the lock die with the presence.
    sans_echec("postes.verrous", [&] { liberer(db_, piece_, cle_, session_id_); });
}

void liberer_session(DatabaseWorker& db, std::string session_id) {
    const ActeLibre acte;
    if (session_id.empty()) session_id = presence().session_id();
    // The counts go with the rows. A 1 left behind would become 2 at the next `prendre`, and the
    // matching `liberer` would leave the row in the table.
    if (session_id == presence().session_id()) prises().clear();
    db.delete_from("verrous_documents", "session_id = ?", {session_id});
}

std::int64_t purger(DatabaseWorker& db) {
    return postes::purger(db, "verrous_documents");
}

std::vector<Row> tous(DatabaseWorker& db) {
    const auto vivantes = postes::sessions_vivantes(db);
    auto rows = db.fetch_all("SELECT * FROM verrous_documents ORDER BY date_verrou, id");
    // Locks of dead sessions are hidden, not deleted.
    std::erase_if(rows, [&](const Row& row) { return !vivantes.contains(row.texte("session_id")); });
    for (Row& row : rows) row.mettre("moi", row.texte("session_id") == presence().session_id());
    return rows;
}

// The holder is not told: its `possede` turns false, and its own release then finds no row.
void forcer(DatabaseWorker& db, std::int64_t id) {
    const Acte acte = Acte::d_administrateur();
    action("Verrou de pièce %s retiré d'office", {id});
    db.delete_from("verrous_documents", "id = ?", {id});
}

// "2025" and "AC-12" give "2025/AC-12", so the same number in two years makes two locks.
std::string cle_ecriture(std::string_view exercice_code, std::string_view numero_piece) {
    return std::string(exercice_code).append("/").append(numero_piece);
}

}  // namespace verrous
