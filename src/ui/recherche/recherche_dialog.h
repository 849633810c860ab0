#pragma once
// The general search (Ctrl+F): words, where to look for them, and what was found, opened by a double click.

#include "services/recherche/recherche_service.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/lecture.h"

#include <wx/timer.h>

class TbListCtrl;

namespace ui {
class Button;
class CheckBox;
class Choice;
class SearchCtrl;
class StaticText;
}  // namespace ui

class RechercheDialog : public ui::Dialog {
public:
    RechercheDialog(wxWindow* parent, DatabaseWorker& db, std::string_view texte = {});

private:
    using Resultat = recherche_service::Resultat;

    wxSizer* construire_barre(wxWindow* parent);
    wxSizer* construire_cases(wxWindow* parent);
    void cases_changees();
    std::set<std::string> categories_cochees() const;

    /// Looks again; `choisi` is the row to select among what is found.
    void lancer(int choisi = 0);
    /// Shows what came at once, while a server still looks through its documents.
    void faire_patienter();
    void afficher(std::vector<Resultat> resultats, int choisi = 0);
    std::string information() const;
    void ouvrir();

    DatabaseWorker& db_;
    const std::vector<recherche_service::Groupe> groupes_;
    std::vector<Resultat> resultats_, en_attendant_;
    ui::Lecture recherche_, premiers_;
    wxTimer attente_, patience_;
    bool ouvre_ = false;
    bool en_avance_ = false;  // the list shows the first results, and others will come

    ui::SearchCtrl* texte_ = nullptr;
    ui::CheckBox* tout_ = nullptr;
    std::vector<ui::CheckBox*> cases_;  // one a group
    ui::Choice* type_ = nullptr;        // null when there is no choice among the documents
    TbListCtrl* liste_ = nullptr;
    ui::StaticText* information_ = nullptr;
    ui::Button* bouton_ouvrir_ = nullptr;
};
