#pragma once
// The start of Caldor: a manager finds the office of the shop, a cashier the till.

#include "ui/accueil/recherche_maj.h"
#include "ui/accueil/veille.h"
#include "ui/accueil/vernalis_app.h"

class CaldorApp : public VernalisApp {
public:
    using VernalisApp::VernalisApp;

private:
    void integrer_au_bureau() override {}
    std::unique_ptr<DatabaseWorker> ouvrir_base_configuree() override;
    bool ouvrir_sans_base() override;
    bool ouvrir_espace(BaseRejointe base) override;
    void composer_espace(BaseRejointe base) override;
    /// What it does for the whole time that it is open.
    void accompagner(ui::Frame& fenetre);
    bool ouvrir_gestion();
    bool ouvrir_caisse();
    /// Once its last window closes; a second call does nothing.
    void quitter();

    BaseRejointe base_;
    std::unique_ptr<Veille> veille_;
    std::unique_ptr<RechercheMaj> recherche_maj_;
};
