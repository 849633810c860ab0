#pragma once
// Who may change a document, and until when: what the engine, the entry window and phones have in common. Each refusal is
// a RefusDocument.

#include "config/permissions.h"
#include "db/database_worker.h"
#include "services/droits/acte.h"
#include "services/postes/verrous.h"

namespace regles_documents {

/// The resource that carries the rights on every document, whatever its type.
inline constexpr Ressource RESSOURCE = "entetes_documents";

/// Refuses what is no commercial document, and all of them while invoicing is switched off.
void exiger_type(DatabaseWorker& db, std::string_view type_document);
/// Refuses to make a document of a type that the company hides: nobody would find it again.
void exiger_visible(DatabaseWorker& db, std::string_view type_document);
/// Refuses, with this message, the user who may not. `entete` is the document, for a right on one's own.
Acte exiger_droit(Permission permission, const std::string& refus, const Row& entete = {});
/// He made this document, and may create others: he goes on with it.
bool est_a_lui(const Row& entete);
/// The same for changes: whoever may create documents goes on with his own until it is final.
Acte exiger_ecriture(const std::string& refus, const Row& entete);

/// Anything paid on it, even in part.
bool a_un_reglement(DatabaseWorker& db, const Row& entete);
/// The credit note or the return that corrects it, ready to show; empty without any.
std::string motif_corrigee(DatabaseWorker& db, std::string_view numero);
/// It carries sales of the till, whose goods and money went their own way: what corrects it, ready to show; empty for others.
std::string motif_tickets(DatabaseWorker& db, const Row& entete);
/// Its day is in a year whose books are closed: it can't become final there. Ready to show; empty where it can.
std::string motif_date_close(DatabaseWorker& db, const Row& entete);
/// The same for its goods, which can't move on that day any more, be it a draft.
std::string motif_stock_clos(DatabaseWorker& db, const Row& entete);
/// The books of its year are closed: what corrects it instead, ready to show; empty while it may change.
std::string motif_exercice_clos(DatabaseWorker& db, const Row& entete);
/// Its project is closed, and what it earned no longer changes; ready to show, empty otherwise.
std::string motif_projet_clos(DatabaseWorker& db, const Row& entete);
/// Why the document no longer changes, ready to show; empty while it does.
std::string motif_fige(DatabaseWorker& db, const Row& entete);
void exiger_non_figee(DatabaseWorker& db, const Row& entete);
/// The same for who only makes it final: a document that still waits for that was perhaps paid or corrected meanwhile.
std::string motif_non_validable(DatabaseWorker& db, const Row& entete);
void exiger_validable(DatabaseWorker& db, const Row& entete);

/// The row of a document; refuses a number that names none.
Row lire_entete(DatabaseWorker& db, std::string_view numero);
/// Whether other documents come from it, and whether it has a line.
Question question_suites(DatabaseWorker& db, const Value& numero);
Question question_contenu(DatabaseWorker& db, const Value& numero);
/// The document, and what is asked about any that changes, for `DatabaseWorker::prevoir`.
std::vector<Question> questions(DatabaseWorker& db, std::string_view numero);
/// The same for commercial documents alone, where they are open.
Row lire_piece(DatabaseWorker& db, std::string_view numero);
/// The row of any document, held: until the end of the caller's block nobody else changes, pays or cancels the document.
Row tenir(DatabaseWorker& db, std::string_view numero);
/// The same for who writes its lines one by one: refuses without the right, once it is frozen, and while another station
/// works on it.
Row tenir_pour_modifier(DatabaseWorker& db, std::string_view numero, const std::string& session_id = {});
/// No other session has it open to change it: it would write over what the caller does.
void exiger_libre(DatabaseWorker& db, std::string_view numero, const std::string& session_id = {});

/// The lock of the document, in the name of this presence, or of this program; refuses while another station holds it.
verrous::Verrou verrouiller(DatabaseWorker& db, const Row& entete, const std::string& session_id = {});

}  // namespace regles_documents
