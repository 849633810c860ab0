#include "config/chemins.h"
#include "config/produit.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/wx.h>

class VernalisApp : public wxApp {
public:
    bool OnInit() override {
        journal::initialiser();
        langues::initialiser();
        auto* fenetre = new wxFrame(nullptr, wxID_ANY, wxString::FromUTF8(produit::actuel().nom));
        new wxStaticText(fenetre, wxID_ANY,
                         wxString::FromUTF8(tr("Bienvenue dans {produit}", {{"produit", produit::actuel().nom}})));
        fenetre->Show();
        return true;
    }
};

wxIMPLEMENT_APP_NO_MAIN(VernalisApp);

int main(int argc, char** argv) {
    chemins::initialiser();
    return wxEntry(argc, argv);
}
