#pragma once
// A tab of the rights window. It reads the base when it comes into sight, and writes what is pending before it goes.

#include "db/database_worker.h"
#include "ui/outils/widgets.h"

/// What the tabs share: the role in hand too, so that whoever has just made one finds it in the next tab.
struct AccesEnCours {
    DatabaseWorker& db;
    std::int64_t role = 0;
};

class OngletAcces : public ui::Panel {
public:
    virtual void entrer() = 0;
    /// False when something could not be written: the user was told why, and it is still there.
    virtual bool enregistrer() { return true; }

protected:
    OngletAcces(wxWindow* parent, AccesEnCours& en_cours);

    /// Runs a write. When it fails, says so with `echec`, where {erreur} stands for the reason.
    bool tenter(const char* echec, const std::function<void()>& ecriture);
    /// A text that follows the width of the tab.
    ui::StaticText* paragraphe(std::string_view texte);
    void dire(std::string_view message, std::string_view titre = "OK");
    /// Whether to save what was changed and left.
    bool proposer_d_enregistrer(std::string_view question);

    AccesEnCours& en_cours_;
    DatabaseWorker& db_;
};

OngletAcces* onglet_utilisateurs(wxWindow* parent, AccesEnCours& en_cours);
OngletAcces* onglet_roles(wxWindow* parent, AccesEnCours& en_cours);
OngletAcces* onglet_permissions(wxWindow* parent, AccesEnCours& en_cours);
OngletAcces* onglet_reseau(wxWindow* parent, AccesEnCours& en_cours);
OngletAcces* onglet_configuration(wxWindow* parent, AccesEnCours& en_cours);
