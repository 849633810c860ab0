#pragma once
// The pieces of one category on the sheet of a project: what they come to, and the acts that attach them, detach them or make new
// ones. Every act is written at once.

#include "services/projets/pieces_projet.h"
#include "ui/outils/tb_list_ctrl.h"

class SectionPieces : public ui::Panel {
public:
    using Categorie = pieces_projet::Categorie;

    /// `change` runs once something was written.
    SectionPieces(wxWindow* parent, DatabaseWorker& db, Categorie categorie, ui::Action change);

    /// Of this project; an empty row stands for one that was never saved.
    void montrer(const Row& projet);

private:
    void suivre();
    void totaliser();
    std::vector<std::int64_t> choisies() const;
    std::string projet() const { return projet_.texte("code"); }
    /// Runs an act that writes, says why it failed, and reads all again.
    void agir(const char* echec, const std::function<void()>& acte);

    void rattacher();
    void detacher();
    void ouvrir();
    void creer();
    void creer(const std::string& type);
    void changer_part();

    DatabaseWorker& db_;
    const Categorie categorie_;
    const ui::Action change_;
    Row projet_;
    std::vector<Row> pieces_;
    TbListCtrl* liste_ = nullptr;  // none while the section is closed to the user
    ui::StaticText* total_ = nullptr;
    ui::Button *creer_ = nullptr, *rattacher_ = nullptr, *detacher_ = nullptr, *part_ = nullptr, *ouvrir_ = nullptr;
};

/// How lists write the pieces of a category: those that a project has, or those that are free.
std::vector<ListeColonnes::Colonne> colonnes_pieces(pieces_projet::Categorie categorie, bool rattachees);
TbListCtrl::Ligne ligne_piece(pieces_projet::Categorie categorie, const Row& piece);
