#pragma once
// The manual beside the screens: its contents and a search at the left, one topic at the right. One window for the whole program;
// it outlives the screen that opened it.
//
//     AideWindow::afficher(this, "facture-vente");

#include "ui/outils/fenetres.h"

#include <set>
#include <string>
#include <vector>

class wxHtmlWindow;
class wxTreeCtrl;

namespace ui {
class SearchCtrl;
class SplitterWindow;
}  // namespace ui

class AideWindow : public ui::Frame {
public:
    /// Opens the manual, or brings it forward, on a topic or one of its pages: "accueil", "table-des-matieres", "chap-ventes".
    static AideWindow* afficher(wxWindow* parent, const std::string& rubrique = {});

    void aller_a(const std::string& id, bool historiser = true);
    /// The topic in view.
    const std::string& rubrique() const { return rubrique_; }

private:
    explicit AideWindow(wxWindow* parent);
    ~AideWindow() override;
    void construire_menus();
    wxWindow* construire_manque();
    wxWindow* construire_navigation(wxWindow* parent);
    void remplir_arbre(const std::set<std::string>* gardees = nullptr);
    void choisir_dans_l_arbre();
    void montrer();

    void chercher();
    void ouvrir_la_meilleure();
    void historique(int pas);
    void voisine(int pas);
    void zoomer(int dixiemes);
    void imprimer();

    std::string rubrique_, terme_;
    std::vector<std::string> historique_;
    int position_ = -1;
    int zoom_ = 10;
    bool arbre_en_cours_ = false;  // it is being filled: nobody chose anything

    ui::SplitterWindow* separateur_ = nullptr;
    wxWindow* navigation_ = nullptr;
    ui::SearchCtrl* recherche_ = nullptr;
    wxTreeCtrl* arbre_ = nullptr;
    wxHtmlWindow* page_ = nullptr;
};
