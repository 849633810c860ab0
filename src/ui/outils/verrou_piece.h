#pragma once
// The lock that an entry window holds on its piece, with what the user is told when another station has it:
//
//     class PieceDialog : public ui::Dialog {
//         PieceDialog(…) { verrou_.prendre(db, Piece::DOCUMENT, numero, "La facture FV-000123"); … }
//         int ShowModal() override { return verrou_.ouverture_refusee() ? wxID_CANCEL : Dialog::ShowModal(); }
//         void enregistrer() { if (verrou_.assurer() == VerrouPiece::Etat::AILLEURS) return; … }
//         VerrouPiece verrou_{this};
//     };
//
// A database that can't tell who holds what stops nobody from working: it is logged, and the window opens.

#include "services/postes/verrous.h"

#include <functional>

class wxWindow;

class VerrouPiece {
public:
    /// What is left when another station holds the piece.
    enum class Sinon {
        LECTURE_SEULE,  // the user may open it to read
        RIEN,           // the window has no such mode
        SANS_DEMANDER,  // read-only without a question: the window made the piece itself
    };

    explicit VerrouPiece(wxWindow* fenetre) : fenetre_(fenetre) {}

    /// Empty when the piece may be modified, else who holds it, for a window that shows itself read-only. A piece
    /// without a key is not saved yet and needs no lock. The lock held before is given back once this one is taken, and
    /// kept when it is refused.
    std::string prendre(DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle,
                        Sinon sinon = Sinon::LECTURE_SEULE);
    void liberer() { verrou_.reset(); }
    /// The user was told that the piece is taken and did not want to read it.
    bool ouverture_refusee() const { return refusee_; }
    /// Whether no other station can have changed the piece. Throws when the base can't tell.
    bool tient() const { return !verrou_ || verrou_->tient(); }
    enum class Etat {
        TENU,
        REPRIS,    // lost during an outage or taken away, and taken again: somebody else may have changed the piece
        AILLEURS,  // another station has it, and the user was told to wait
    };
    /// To ask before each save: what was typed stays in the window until the piece is free again.
    Etat assurer();

private:
    wxWindow* devant() const;

    wxWindow* fenetre_;
    std::unique_ptr<verrous::Verrou> verrou_;
    std::function<std::string()> reprendre_;  // the lock that is held
    bool refusee_ = false;
};

/// For what a list does without opening the piece: true, after telling the user, when another station has it open.
bool piece_tenue_ailleurs(wxWindow* parent, DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle);
