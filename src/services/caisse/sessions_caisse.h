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
/// What the drawer should hold now.
double solde(DatabaseWorker& db, std::int64_t session_id);
/// What the last session closed for good left there: the float of the next one.
double solde_reporte(DatabaseWorker& db, const Value& caisse_id);

struct Ouverture {
    std::optional<double> fond = {};  // else what the last session left
    std::string notes = {};
    std::string caissier_login = {};  // else the user at work
    bool automatique = false;         // for a movement that no cashier makes: nobody works in it
};
/// Takes a number: outside any block. The user at work must hold the register.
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
/// The company never has less cash than its drawers hold: what an entry brings in beyond that is recorded as the owner's
/// contribution, and so is the float of an opening.
std::int64_t enregistrer(DatabaseWorker& db, std::int64_t session_id, const Mouvement& mouvement);
/// A movement is never changed: the opposite one corrects it, wholly or in part. What is left out of `correction` comes from the
/// corrected one; its type has no say.
std::int64_t corriger(DatabaseWorker& db, std::int64_t mouvement_id, double montant, Mouvement correction = {});

// The end of a shift -----------------------------------------------------------------------------------------------------

struct Comptage {
    std::optional<double> especes = {};  // counted in the drawer; nothing when nobody counted
    std::string notes = {};
};
/// Pauses an open session. Its parked tickets go.
Row fermer(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage = {});
/// Somebody takes a paused session up again: it is his from here on, whoever or whatever had opened it. Of one that opened by
/// itself nobody had told the float: it is what he counts in the drawer, `reprise.fond`, less what moved since.
Row rouvrir(DatabaseWorker& db, std::int64_t session_id, const Ouverture& reprise = {});
/// Closes a session for good, open or paused: its tickets are invoiced first where the company does so by day, its parked
/// tickets go, and it gets its Z. All or nothing, but for the Z, which reports catch up. What stands against an invoice stops
/// nothing: it joins the notes, and `constat`.
Row cloturer(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage = {},
             std::vector<std::string>* constat = nullptr);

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
std::string numero_automatique(DatabaseWorker& db);
/// A new session under this number, whoever may hold the register.
Row inscrire(DatabaseWorker& db, const Value& caisse_id, const std::string& numero, const Ouverture& ouverture);
/// Opens a paused session again and leaves it to whom it belongs; and pauses an open one.
Row reprendre(DatabaseWorker& db, std::int64_t session_id);
Row suspendre(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage = {});
/// The movement of another act: a sale, a payment.
Value noter(DatabaseWorker& db, std::int64_t session_id, const Mouvement& mouvement);

}  // namespace sessions_caisse
