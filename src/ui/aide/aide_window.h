#pragma once
// The manual beside the screens: its contents and a search at the left, one topic at the right. One window for the whole program;
// it outlives the screen that opened it.
//
//     AideWindow::afficher(this, "facture-vente");
//
// F1 opens it in every window, on what the user is doing there: the topic of the nearest window that is `AvecAide`.

#include "ui/outils/fenetres.h"

#include <filesystem>
#include <string>
#include <thread>
#include <vector>

class PageAide;

namespace ui {
class SearchCtrl;
class SplitterWindow;
class VerticalTabBar;
}  // namespace ui

/// A file that a browser opens on the same page, in the same language. Not every system hands the end of an address on.
std::filesystem::path page_du_navigateur(const std::string& rubrique);

class AideWindow : public ui::Frame {
public:
    /// Opens the manual, or brings it forward, on a topic or one of its pages: "accueil", "table-des-matieres", "chap-ventes".
    /// `sous_titre`: at this one of the topic, from 1.
    static AideWindow* afficher(wxWindow* parent, const std::string& rubrique = {}, int sous_titre = 0);

    void aller_a(const std::string& id, bool historiser = true, int sous_titre = 0);
    /// The topic in view.
    const std::string& rubrique() const { return rubrique_; }

private:
    explicit AideWindow(wxWindow* parent);
    ~AideWindow() override;
    void construire_menus();
    wxWindow* construire_manque();
    wxWindow* construire_navigation(wxWindow* parent);
    void remplir_sommaire();
    void choisir_au_sommaire();
    void montrer(int sous_titre = 0);

    void chercher();
    void oublier_la_recherche();
    void ouvrir_la_meilleure();
    void historique(int pas);
    void voisine(int pas);
    void zoomer(int dixiemes);
    void imprimer();

    std::string rubrique_, terme_;
    std::vector<std::string> historique_;
    int position_ = -1;
    int zoom_ = 10;
    std::vector<std::string> listees_;  // what the contents show at the moment

    ui::SplitterWindow* separateur_ = nullptr;
    wxWindow* navigation_ = nullptr;
    ui::SearchCtrl* recherche_ = nullptr;
    ui::VerticalTabBar* sommaire_ = nullptr;
    PageAide* page_ = nullptr;
    std::jthread preparation_;  // of the search, while one begins to read
};
