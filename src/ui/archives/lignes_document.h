#pragma once
// The lines of one document, as its sheet edits them: a list, and the fields of the line chosen there. Nothing derives from
// anything else: what is typed is what is stored. Lines live here until the sheet is saved; only a stored one that is taken
// out leaves the base at once.

#include "ui/outils/fiche_champs.h"
#include "ui/outils/widgets.h"

class VirtualListCtrl;

namespace archives {

class LigneDocumentInlineGrid : public ui::Panel {
public:
    LigneDocumentInlineGrid(wxWindow* parent, DatabaseWorker& db, std::string lien = "document_numero");

    /// Shows the lines of a document; none for an empty number.
    void load(const Value& parent);
    bool modifiees() const;

    struct Refus {
        int ligne;
        std::string raison;
    };
    /// Writes the new lines and the changed ones, for the block that the document is written in, and says which ones are
    /// refused. They stay as they are here until `load`: the block may still fail.
    std::vector<Refus> save_all(const Value& parent);
    void choisir(int ligne) {
        if (ligne != choisie_) montrer(ligne);
    }
    void lecture_seule(bool oui);

private:
    struct Ligne {
        Row valeurs;  // without a key while it is new
        Row saisies;  // what was changed of a stored one

        bool a_ecrire() const { return valeurs.est_vide("id") || !saisies.empty(); }
    };

    wxWindow* creer_formulaire();
    /// The lines as they stand, with one of them chosen, or none for -1.
    void montrer(int choisie);
    void suivre(int choisie);
    void changer(int choisie);
    void ajouter();
    void retirer();
    /// Gives the chosen line what was typed of it; false when some of it can't be read.
    bool appliquer();
    /// The same without showing it. True when there was something to give.
    bool retenir();

    DatabaseWorker& db_;
    const std::string lien_;
    std::vector<Ligne> lignes_;
    int choisie_ = -1;
    bool lecture_seule_ = false;
    bool remplit_ = false;  // the list is being filled: nobody chooses

    VirtualListCtrl* liste_;
    ui::Button *ajouter_, *retirer_, *appliquer_;
    std::vector<std::unique_ptr<ChampFiche>> champs_;
};

}  // namespace archives
