#pragma once
// What the panels of the data window are made of: a paragraph, the fields of one task, its button, and a line that keeps its
// last result.

#include "ui/outils/widgets.h"

#include <filesystem>

class DatabaseWorker;
class FenetrePrincipale;

class PanneauDonnees : public ui::Panel {
public:
    /// What the window hands to its panels.
    struct Contexte {
        DatabaseWorker& db;
        /// Closes the window, and runs what needs the base for itself alone. Null where there is no main window.
        std::function<void(std::function<void(FenetrePrincipale&)>)> quitter;
    };

    /// The page of the panel comes forward for the first time: what takes time to read is read now.
    virtual void a_l_affichage() {}
    /// What Enter does while its page is in front; null without any.
    ui::Button* principal() const { return principal_; }

protected:
    static constexpr int PLI = 380, MARGE = 14;

    PanneauDonnees(wxWindow* parent, Contexte contexte);

    ui::StaticText* paragraphe(std::string_view texte, const wxColour& couleur = ui::C::TEXT2);
    /// "Base de données active :" and what names it.
    void base_active();
    void ajouter(wxWindow* champ, int sous = 12, int drapeaux = wxEXPAND);
    /// A field for a file that exists, with its button; `filtre` as the dialogs of the toolkit want it.
    ui::TextCtrl* choix_fichier(std::string_view libelle, std::string_view titre, const std::string& filtre);
    ui::Button* bouton(std::string_view libelle, ui::Action action, ui::Habit habit = ui::Habit::PRIMAIRE);
    void ligne_etat(int pli = PLI);

    void dire(const std::string& etat);
    int boite(std::string_view message, std::string_view titre, long style) {
        return ui::messageBox(message, titre, style, this);
    }
    /// False, and says who, while other stations work in the base: what they are typing would be lost.
    bool est_seul(std::string_view titre);
    /// The file that a field names; nothing, after a word to the user, when there is none.
    std::optional<std::filesystem::path> fichier_choisi(const ui::TextCtrl* champ, std::string_view sinon);

    Contexte contexte_;
    DatabaseWorker& db_;
    wxBoxSizer* pile_;

private:
    ui::Button* principal_ = nullptr;
    ui::StaticText* etat_ = nullptr;
    int pli_etat_ = PLI;
};

/// A long text to read, and to copy.
void montrer_rapport(wxWindow* parent, std::string_view titre, const std::string& texte);

/// "20250314_0930", for the names of files.
std::string tampon_de_fichier();
