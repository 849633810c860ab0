#pragma once
// Cash drawers: the sessions held on a register, and the cash that goes in and out of the drawer meanwhile. They know
// nothing of accounting: a drawer should hold its float, plus entries, less exits.
//
//     const Row session = sessions_caisse::ouvrir(db, caisse_id, {.fond = 50000});
//     sessions_caisse::enregistrer(db, session.entier("id"), {.montant = 10000, .libelle = "Monnaie"});
//     sessions_caisse::fermer(db, session.entier("id"), {.especes = 59800});
//
// A register has at most one session that is not closed for good. Sessions are rows of `sessions_caisse`. Each refusal is an
// ErreurMetier. A cashier who may sell opens and ends his shifts; who manages the registers moves their money as well.

#include "db/database_worker.h"

namespace sessions_caisse {

inline constexpr const char *OUVERTE = "OUVERTE",                    // `statut`
    *FERMEE = "FERMEE",                                              // paused
        *CLOTUREE = "CLOTUREE";                                      // closed for good
inline constexpr const char *ENTREE = "ENTREE", *SORTIE = "SORTIE";  // `type_mouvement`

/// Refuses a key that names none.
Row lire(DatabaseWorker& db, std::int64_t session_id);
/// What it asks, for `DatabaseWorker::prevoir`.
Question question(DatabaseWorker& db, std::int64_t session_id);
/// What the drawer should hold now.
double solde(DatabaseWorker& db, std::int64_t session_id);
/// What whoever counts the drawer of a session should find: one that is paused or closed is compared with its own end.
double attendu(DatabaseWorker& db, const Row& session);
/// What a register's drawer was left with: the float of its next session.
double solde_reporte(DatabaseWorker& db, const Value& caisse_id);
/// What it holds now, by its last count. The cash of the company is what its drawers hold, and what is kept outside them
/// (`tresorerie_service.h`).
double contenu(DatabaseWorker& db, const Value& caisse_id);
/// A payment moved its drawer while nobody worked there, and nobody has taken it since.
bool est_automatique(const Row& session);
/// Somebody has counted its drawer since it was opened.
bool fond_compte(const Row& session);
/// What was missing when it was opened, negative, or found again of what its last count had missed; 0 when all that the last
/// session left was there.
double ecart_ouverture(const Row& session);
/// The same with what its last count found missing, or too much.
double ecart(const Row& session);

struct Ouverture {
    std::optional<double> fond = {};  // else what the last session left
    std::string notes = {};
    std::string caissier_login = {};  // else the user at work
    bool automatique = false;         // for a movement that no cashier makes: nobody works in it
};
/// Takes a number: outside any block. The user at work must hold the register. A float below what the last session left is a
/// difference, as of a count.
Row ouvrir(DatabaseWorker& db, std::int64_t caisse_id, const Ouverture& ouverture = {});

struct Mouvement {
    const char* type = ENTREE;
    double montant = 0;
    std::string libelle;
    std::string categorie = {}, beneficiaire = {}, mode_paiement = {};
    std::string reglement_numero = {}, depense_numero = {};
    std::string utilisateur_login = {};  // else the user at work
    std::int64_t corrige_id = 0;         // the movement that this one corrects
};
/// Into an open session alone; gives the key of the movement. Nothing keeps an exit from taking more than the drawer should hold.
/// The cash of the company changes with it, and with its correction.
std::int64_t enregistrer(DatabaseWorker& db, std::int64_t session_id, const Mouvement& mouvement);
/// A movement is never changed: the opposite one corrects it, wholly or in part. What is left out of `correction` comes from the
/// corrected one; its type has no say. What a ticket, a payment or an expense wrote goes with them alone.
std::int64_t corriger(DatabaseWorker& db, std::int64_t mouvement_id, double montant, Mouvement correction = {});
/// Why a movement can't be corrected, ready to show; empty when it can.
std::string motif_non_corrigeable(const Row& mouvement);

// The end of a shift -----------------------------------------------------------------------------------------------------

struct Comptage {
    std::optional<double> especes = {};  // counted in the drawer; nothing when nobody counted
    std::string notes = {};
    std::optional<double> attendu = {};  // what he was told that it should hold
    bool garder_les_attentes = false;    // the parked tickets go on to the next session
};
/// The drawer should hold something else by now than who counted it was told: he is asked again. Nothing was written.
class ComptagePerime : public ErreurMetier {
public:
    explicit ComptagePerime(const std::string& message) : ErreurMetier(message, "CONFLIT", 409) {}
};
/// Pauses an open session. Its parked tickets go.
Row fermer(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage = {});
/// Somebody takes a paused session up again. One that opened by itself ends there, and gives way to a session of his own, which
/// begins with what he counts in the drawer, `reprise.fond`.
Row rouvrir(DatabaseWorker& db, std::int64_t session_id, const Ouverture& reprise = {});
/// Closes a session for good, open or paused: its tickets are invoiced first where the company does so by day, its parked
/// tickets go, and it gets its Z. All or nothing, but for the Z, which reports catch up. What stands against an invoice stops
/// nothing: it joins the notes, and `constat`.
Row cloturer(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage = {},
             std::vector<std::string>* constat = nullptr);
/// Who takes up a session that was opened from elsewhere counts its drawer: what is missing was so before him. Nothing happens to
/// one that was counted.
Row compter_fond(DatabaseWorker& db, std::int64_t session_id, double especes);
/// After a closing from elsewhere: a session that nobody holds yet. Who takes the till up counts what is in its drawer.
Row preparer_suivante(DatabaseWorker& db, const Value& caisse_id);

// For who writes in a block of his own, and has asked for the right of the whole act -------------------------------------------

/// The row of a session, held: until the end of the block nobody else pauses it, closes it or moves its drawer.
Row tenir(DatabaseWorker& db, std::int64_t session_id);
/// The same without reading it, for who holds more than that before he reads.
void retenir(DatabaseWorker& db, std::int64_t session_id);
/// The same for the one that a register has, open or paused; nothing without any.
std::optional<Row> tenir_active(DatabaseWorker& db, const Value& caisse_id);
/// The register itself, held: nobody else opens a session there.
void tenir_caisse(DatabaseWorker& db, const Value& caisse_id);
/// The number of a session that no cashier opens, while its register is held.
std::string numero_automatique();
/// A new session under this number, whoever may hold the register.
Row inscrire(DatabaseWorker& db, const Value& caisse_id, const std::string& numero, const Ouverture& ouverture);
/// Pauses an open session, whoever may hold the register.
Row suspendre(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage = {});
/// The movement of another act: a sale, a payment.
Value noter(DatabaseWorker& db, std::int64_t session_id, const Mouvement& mouvement);
/// The same for a paused session, by its row, held: its figures follow, and what was counted or missing stays so.
void noter_en_pause(DatabaseWorker& db, const Row& session, const Mouvement& mouvement);

}  // namespace sessions_caisse
