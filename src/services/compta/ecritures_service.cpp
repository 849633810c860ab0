/*
 * Saves and deletes whole accounting pieces, and closes or reopens the years that hold them. Each
 * of these changes first builds an Acte naming the table, the permission and the message of
 * refusal, and the database work comes after it. Saving and deleting then open a block, call
 * tenir_exercice and make their checks there, so that check and write belong together. The SQL
 * that replaces lines or changes a year's status is left to compta_model.
 */
#include "services/compta/ecritures_service.h"

#include "modules/compta_model.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "utils/langues.h"

#include <algorithm>

namespace ecritures_service {

const std::vector<Journal> JOURNAUX = {{"OD", a_traduire("Opérations diverses")},
                                       {"ACH", a_traduire("Achats")},
                                       {"VTE", a_traduire("Ventes")},
                                       {"BQ", a_traduire("Banque")},
                                       {"CA", a_traduire("Caisse")}};

std::set<std::int64_t> ids(const std::vector<Row>& lignes) {
    std::set<std::int64_t> ids;
    for (const Row& l : lignes) ids.insert(l.entier("id"));
    return ids;
}

PieceChangee::PieceChangee(const std::string& numero, std::set<std::int64_t> presentes)
    : ErreurMetier(conflit(tr("L'écriture {numero} a changé entre-temps, sur un autre poste ou par la génération des écritures.",
                              {{"numero", numero}}))),
      presentes(std::move(presentes)) {}

std::string enregistrer(DatabaseWorker& db, const Piece& piece) {
    const bool nouvelle = piece.numero.empty();
    const Acte acte("ecritures_comptables", nouvelle ? Permission("CREATE") : Permission("UPDATE"),
                    tr("Vous n'avez pas le droit d'enregistrer des écritures."));
    std::vector<Row> lignes = piece.lignes;
    // The fields of the piece overwrite what each line carried, so its lines can't disagree on
    // journal, dates or validation. The old id is dropped because the lines replace the stored
    // ones instead of updating them.
    for (Row& ligne : lignes) {
        ligne.retirer("id");
        ligne.mettre("journal_code", piece.journal)
            .mettre("date_ecriture", piece.date)
            .mettre("date_valeur", piece.date_valeur)
            .mettre("est_validee", piece.validee ? 1 : 0);
    }
    const std::string numero = nouvelle ? numerotation::suivant(db, "ECRITURE_COMPTABLE") : piece.numero;
    db.bloc([&] {
        // The stored lines are read inside the block, after tenir_exercice, and not earlier: a
        // comparison with an older read could miss what another station wrote meanwhile.
        compta_model::tenir_exercice(db, piece.exercice_code);
        const std::vector<Row> stockees = compta_model::lignes_de_la_piece(db, piece.exercice_code, numero);
        if (nouvelle && !stockees.empty())
            throw ErreurMetier(tr("Le numéro {numero} est déjà pris. Enregistrez de nouveau.", {{"numero", numero}}));
        // Ids are compared as sets, whatever their order: with {4, 5} read and {4, 5, 6} stored,
        // it throws and hands over {4, 5, 6}. An empty set in `lues` still demands that nothing be
        // stored, while an absent one skips the check.
        if (auto presentes = ids(stockees); piece.lues && presentes != *piece.lues)
            throw PieceChangee(numero, std::move(presentes));
        compta_model::remplacer_lignes(db, piece.exercice_code, numero, lignes);
    });
    return numero;
}

void supprimer(DatabaseWorker& db, const std::string& exercice_code, const std::string& numero) {
    const Acte acte("ecritures_comptables", "DELETE",
                    tr("Vous n'avez pas les droits nécessaires pour supprimer cet enregistrement."));
    db.bloc([&] {
        compta_model::tenir_exercice(db, exercice_code);
        if (!exercice_ouvert(db, exercice_code))
            throw ErreurMetier(tr("Impossible de supprimer : l'exercice « {code} » est clôturé.", {{"code", exercice_code}}));
        db.delete_from("ecritures_comptables", "exercice_code = ? AND numero_piece = ?", {exercice_code, numero});
    });
}

void cloturer(DatabaseWorker& db, const std::string& exercice_code, bool definitivement) {
    const Acte acte("exercices_comptables", "UPDATE", tr("Vous n'avez pas le droit de clôturer un exercice."));
    compta_model::cloturer(db, exercice_code, definitivement ? "CLOTURE" : "CLOTURE_PROVISOIRE");
}
void reouvrir(DatabaseWorker& db, const std::string& exercice_code) {
    const Acte acte("exercices_comptables", "UPDATE", tr("Vous n'avez pas le droit de rouvrir un exercice."));
    compta_model::reouvrir(db, exercice_code);
}

std::vector<Row> exercices_ouverts(DatabaseWorker& db) {
    // The CASE sorts a null est_courant with the years that aren't current.
    return db.fetch_all(
        "SELECT code, libelle, date_debut, date_fin FROM exercices_comptables WHERE statut = 'OUVERT'"
        " ORDER BY CASE WHEN est_courant = 1 THEN 0 ELSE 1 END, date_debut DESC");
}

bool exercice_ouvert(DatabaseWorker& db, std::string_view exercice_code) {
    return db.fetch_scalar("SELECT statut FROM exercices_comptables WHERE code = ?", {exercice_code}).vue() == "OUVERT";
}

}  // namespace ecritures_service
