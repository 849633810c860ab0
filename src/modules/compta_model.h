#pragma once
// Accounting pieces and fiscal years. A piece has no header: it is the lines that share a fiscal year and a piece
// number. Everything refused here is thrown as an ErreurMetier.

#include "db/base_model.h"

#include <array>

namespace compta_model {

/// The documents that have an entry, once they are final.
inline constexpr std::array<std::string_view, 5> TYPES_COMPTABILISES = {"FACTURE_VENTE", "RETOUR_VENTE", "AVOIR_FINANCIER",
                                                                        "FACTURE_ACHAT", "RETOUR_ACHAT"};

/// In the order of their entry.
std::vector<Row> lignes_de_la_piece(DatabaseWorker& db, std::string_view exercice_code, std::string_view numero_piece);
/// Rewrites a whole piece, which must be balanced and in an open year. `lignes` leave out the year and the number.
void remplacer_lignes(DatabaseWorker& db, const std::string& exercice_code, const std::string& numero_piece,
                      const std::vector<Row>& lignes);

struct Solde {
    double debit = 0, credit = 0, ecart = 0;
};
Solde solde_ecritures(DatabaseWorker& db, std::string_view exercice_code);
/// What an entry says beside its own number, which generated labels repeat: who and what.
std::string libelle_sans_numero(const Row& ecriture);
/// `numero_piece`, `debit` and `credit` of the pieces that a year may not be closed with.
std::vector<Row> pieces_desequilibrees(DatabaseWorker& db, std::string_view exercice_code);

/// In a block, before its state is read: nobody closes this year or writes in it until the end.
void tenir_exercice(DatabaseWorker& db, std::string_view exercice_code);
/// The closed year that this day is in; empty when it may still get entries, or is in no year.
std::string exercice_clos(DatabaseWorker& db, std::string_view jour);
/// The same for goods, whose quantities the year was signed with. What moves today does so whatever the books say.
std::string stock_clos(DatabaseWorker& db, std::string_view jour);
/// When money moves that was planned for this day: then, or today where that day is still to come or in a closed year.
std::string jour_de_paiement(DatabaseWorker& db, std::string_view prevu);

// A closed year stays as it was signed: what the books take up neither comes into it, nor changes there, nor leaves it.
// Commercial documents say it in words of their own: `services/documents/regles_documents.h`.

/// In SQL, the rows of `reglements`, `depenses` or `bulletins_paie` that are posted.
std::string comptabilises(std::string_view table);
/// Why such a row can't change so, ready to show; empty when it can. `avant` is empty for a new one, `apres` for one that goes.
std::string motif_exercice_clos(DatabaseWorker& db, std::string_view table, const Row& avant, const Row& apres);
/// The same, thrown as an ErreurMetier.
void exiger_exercice_ouvert(DatabaseWorker& db, std::string_view table, const Row& avant, const Row& apres);
/// For the `ModelDef` of these tables.
void verifier_exercice(BaseModel& ligne);
void garder_exercice(BaseModel& ligne);

/// A year of twelve months that begins with this month and holds this day: `code`, `libelle`, `date_debut`, `date_fin`.
Row exercice_propose(int mois, std::string_view le);
/// The one that follows the last. It is the current one where that has closed.
Row exercice_suivant(DatabaseWorker& db);

/// Anything is dated between these days, be it without an entry.
bool a_des_pieces(DatabaseWorker& db, std::string_view debut, std::string_view fin);
/// Entries name this year.
bool est_utilise(DatabaseWorker& db, std::string_view exercice_code);
/// `niveau` is "CLOTURE_PROVISOIRE" or "CLOTURE", after which the next open year is the current one.
void cloturer(DatabaseWorker& db, std::string_view exercice_code, std::string_view niveau);
void reouvrir(DatabaseWorker& db, std::string_view exercice_code);

}  // namespace compta_model
