#pragma once
// The discounts agreed with a client, on articles and on families. They are typed here and written with his record.

#include "db/base_model.h"
#include "ui/outils/virtual_list_ctrl.h"

#include <wx/timer.h>
#include <map>

class RemisesClient : public ui::Panel {
public:
    RemisesClient(wxWindow* parent, DatabaseWorker& db);

    /// Reads those of another client; what was typed is dropped.
    void montrer(const std::string& client);
    bool modifiees() const;
    /// In the block that saves the client, under the code that he has from now on.
    void ecrire(const std::string& client) const;

private:
    /// The discounts of one kind.
    struct Liste {
        const ModelDef& modele;                             // of the links
        const ModelDef& fiches;                             // what they name
        const char* colonne;                                // by which they name it
        std::map<std::string, double> taux = {}, lus = {};  // by code
        std::map<std::string, std::string> noms = {};
        std::vector<modeles::Choix> choix = {};  // in the order of the entries
        ui::Choice* champ = nullptr;
        ui::TextCtrl* saisie = nullptr;
        VirtualListCtrl* vue = nullptr;
    };

    wxSizer* construire(Liste& liste, const char* titre, const char* aucun, int largeur, wxSizer* filtre = nullptr);
    void filtrer();
    void ajouter(Liste& liste);
    void retirer(Liste& liste);
    static void rafraichir(Liste& liste);

    DatabaseWorker& db_;
    Liste articles_, familles_;
    ui::Choice* famille_ = nullptr;
    ui::SearchCtrl* recherche_ = nullptr;
    ui::StaticText* nombre_ = nullptr;
    wxTimer attente_;
};
