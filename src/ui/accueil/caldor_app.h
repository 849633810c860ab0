#pragma once
// The start of Caldor: a shop without any base gets one of its own, and the window is the till.

#include "ui/accueil/vernalis_app.h"

class CaldorApp : public VernalisApp {
public:
    using VernalisApp::VernalisApp;

private:
    void integrer_au_bureau() override {}
    std::unique_ptr<DatabaseWorker> ouvrir_base_configuree() override;
    bool ouvrir_sans_base() override;
    bool ouvrir_espace(BaseRejointe base) override;
};
