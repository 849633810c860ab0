// The lines of all accounting pieces, typed and generated alike. What one does to a line is done to its piece.

#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "ui/compta/ecriture_saisie_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/messages.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

namespace {

/// The piece that a line belongs to.
IssueFiche ouvrir_piece_comptable(wxWindow* parent, DatabaseWorker& db, const Value& cle, const Parcours&) {
    // cle is the id of a line, not of a piece, so the year and the number that identify the piece
    // are looked up first. When no line matches, the dialog opens on a new piece.
    const auto ligne = db.fetch_one("SELECT exercice_code, numero_piece FROM ecritures_comptables WHERE id = ?", {cle});
    if (!ligne) return EcritureSaisieDialog(parent, db).ShowModal() == wxID_OK ? IssueFiche::CREEE : IssueFiche::ANNULEE;
    return EcritureSaisieDialog(parent, db, ligne->texte("exercice_code"), ligne->texte("numero_piece")).ShowModal() == wxID_OK
               ? IssueFiche::MODIFIEE
               : IssueFiche::ANNULEE;
}

const Cellule LIBELLE{[](const Row& ligne, std::string_view) { return compta_model::libelle_sans_numero(ligne); }};

// One row for each line of a piece, so a piece takes several rows and opening any of them opens
// the whole piece.
const ListeDef LISTE = {
    .modele = ECRITURES_COMPTABLES,
    .titre = "Écritures comptables",
    .fiche = ouvrir_piece_comptable,
    .colonnes = {{"Date", "date_ecriture", 110, cellule::date},
                 {"N° Pièce", "numero_piece", 150, cellule::code},
                 {"Journal", "journal_code", 90, cellule::code},
                 {"Libellé", "libelle", 260, LIBELLE},
                 {"Compte", "compte_numero", 100, cellule::code},
                 {"Débit", "debit", 120, cellule::montant},
                 {"Crédit", "credit", 120, cellule::montant}},
    .nouveau = "Nouvelle",
    .premier = "Nouvelle écriture",
    .help_id = "ecritures",
    .sommes = {"debit", "credit"},
};

// Only deletion is replaced: removing the selected line alone would leave the rest of its piece
// unbalanced, so the whole piece goes.
class EcritureComptablePanel : public BaseCrudPanel {
public:
    EcritureComptablePanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE) { construire(); }

    void on_delete() override {
        const Row* ligne = choisie();
        if (!ligne || !refus::exiger_droit(this, ECRITURES_COMPTABLES.table, "DELETE")) return;
        const std::string exercice = ligne->texte("exercice_code"), numero = ligne->texte("numero_piece");
        // Asked before the confirmation: a piece that someone else has open is not deleted under
        // them.
        if (piece_tenue_ailleurs(this, db_, Piece::ECRITURE, verrous::cle_ecriture(exercice, numero),
                                 tr("L'écriture {numero}", {{"numero", numero}})))
            return;
        // The count tells the user, who selected a single line, how many will disappear with it.
        const auto lignes = compta_model::lignes_de_la_piece(db_, exercice, numero).size();
        if (!ui::confirm_delete(this, tr("la pièce {numero} ({n} ligne(s))", {{"numero", numero}, {"n", lignes}}))) return;
        try {
            ecritures_service::supprimer(db_, exercice, numero);
            flash("Supprimé.", false);
        } catch (...) {
            refus::montrer(this, refus::SUPPRESSION, numero);
        }
        // Reloaded after a failure too, so that the list shows what the database really holds.
        recharger();
    }
};

}  // namespace

// A static object, constructed when the program starts; nothing else in these sources refers to it
// by name.
static const ecrans::Ecran ECRAN("journal", fabrique<EcritureComptablePanel>);
