#include "config/chemins.h"
#include "config/produit.h"
#include "ui/outils/application.h"
#include "ui/outils/widgets.h"
#include "utils/journal.h"
#include "utils/langues.h"

class VernalisApp : public ui::Application {
public:
    bool OnInit() override {
        journal::initialiser();
        langues::initialiser();
        if (!ui::Application::OnInit()) return false;
        auto* fenetre = new ui::Frame(nullptr, produit::actuel().nom);
        new ui::StaticText(fenetre, tr("Bienvenue dans {produit}", {{"produit", produit::actuel().nom}}));
        fenetre->Show();
        return true;
    }
};

wxIMPLEMENT_APP_NO_MAIN(VernalisApp);

int main(int argc, char** argv) {
    chemins::initialiser();
    return wxEntry(argc, argv);
}
