#pragma once
// An accounting piece: its head, its lines, and how far they are from balancing. Read-only while another station has it open, and
// once its year is closed.

#include "services/compta/ecritures_service.h"
#include "ui/outils/entete_repliable.h"
#include "ui/outils/verrou_piece.h"
#include "ui/outils/widgets.h"

#include <optional>

class FormField;
class VirtualListCtrl;

class EcritureSaisieDialog : public ui::Dialog {
public:
    /// Without a year and a number, a new piece.
    EcritureSaisieDialog(wxWindow* parent, DatabaseWorker& db, const std::string& exercice_code = {},
                         const std::string& numero = {});
    int ShowModal() override;

private:
    bool est_nouvelle() const { return piece_.numero.empty(); }
    wxSizer* construire_entete(wxWindow* parent);
    wxSizer* construire_lignes(wxWindow* parent);
    wxWindow* construire_totaux();
    void remplir();
    void suivre_la_date();
    void suivre_le_libelle();
    void rafraichir(long choisie = -1);
    std::vector<std::string> resume() const;

    void saisir_ligne(bool nouvelle);
    void retirer();
    bool enregistrer();
    void fermer();

    DatabaseWorker& db_;
    ecritures_service::Piece piece_;
    std::vector<Row> exercices_;
    VerrouPiece verrou_{this};
    std::string motif_;   // why it is only read here
    std::string commun_;  // the label that lines have from the piece
    bool touchee_ = false;

    std::optional<ui::EnteteRepliable> repliable_;
    ui::Choice *exercice_ = nullptr, *journal_ = nullptr;
    FormField *numero_ = nullptr, *libelle_ = nullptr;
    ui::DatePicker *date_ = nullptr, *date_valeur_ = nullptr;
    ui::CheckBox* validee_ = nullptr;
    VirtualListCtrl* liste_ = nullptr;
    ui::Button *ajouter_ = nullptr, *modifier_ = nullptr, *retirer_ = nullptr, *enregistrer_ = nullptr;
    ui::StaticText *totaux_ = nullptr, *ecart_ = nullptr;
};
