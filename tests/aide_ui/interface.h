#pragma once
// Tests of windows, on the real toolkit: the application starts with the first of them.

#include "aide/dossier.h"
#include "config/permissions.h"

#include <gmock/gmock.h>
#include <wx/window.h>
#include <functional>

class DatabaseWorker;
class wxDialog;
class wxTopLevelWindow;

class TestInterface : public testing::Test {
protected:
    TestInterface();
    static void SetUpTestSuite();
    /// Ends in French, with no window left and no check of the toolkit failed.
    void TearDown() override;

    /// Who is at work: "admin", an administrator, until a test says otherwise. Somebody who is none has `droits` alone, by
    /// resource.
    static void connecter(const std::string& login);
    static void connecter(const std::string& login, const std::map<std::string, Permissions>& droits);

    /// What is paid in cash has to be there.
    static void garnir_la_caisse(DatabaseWorker& db, double montant = 1e6);

    /// Lets the interface live until `condition` holds; the test fails after two minutes.
    static void attendre(const std::function<bool()>& condition);
    /// Lets it treat all that is pending, on the screen too: keys on their way, sizes, layouts.
    static void laisser_faire();
    /// Shows a window and waits until it has the keyboard.
    static void montrer(wxTopLevelWindow& fenetre);
    /// Waits until a window on the screen has the keyboard: a box that closes may leave it elsewhere.
    static void activer(wxTopLevelWindow& fenetre);
    /// Runs `action` on the dialog that the next modal call opens, once it is on the screen.
    static void dans_la_modale(std::function<void(wxDialog&)> action);
    /// Reads the paper that the next preview shows, and closes it. `papier` outlives that preview.
    static void lire_apercu(std::string& papier);

    /// The widgets inside `fenetre` whose French label or tooltip is `texte`.
    static std::vector<wxWindow*> nommes(wxWindow& fenetre, std::string_view texte);
    /// The first widget of a class inside `fenetre`; null for none.
    template <class Widget>
    static Widget* premier(wxWindow& fenetre) {
        for (wxWindow* enfant : fenetre.GetChildren()) {
            if (auto* trouve = dynamic_cast<Widget*>(enfant)) return trouve;
            if (auto* dedans = premier<Widget>(*enfant)) return dedans;
        }
        return nullptr;
    }
    /// All the labels shown inside `fenetre`, one a line.
    static std::string textes(wxWindow& fenetre);
    /// The labels inside `fenetre` that have less room than they need, or lie beyond the edge of their parent.
    static std::vector<std::string> textes_coupes(wxWindow& fenetre);
    /// Presses the button of that name.
    static void presser(wxWindow& fenetre, std::string_view libelle);

    /// Real keys and clicks, as the user gives them.
    static void cliquer(wxWindow& fenetre, wxPoint ou = wxDefaultPosition);
    static void taper(int touche, int modificateurs = 0);
    /// A scanner types a code and Enter where the keyboard is: too fast for any hand, however slow this machine is.
    static void scanner(std::string_view code);

    /// Walks through `page` with the Tab key: every field that can be typed into is reached, in the order of its rows.
    static void parcourir_au_clavier(wxWindow& page);

    /// Translations of the station for a language, switched to at once.
    void traduire(const std::string& code, const std::vector<std::pair<std::string, std::string>>& textes);

    DossierDeTest dossier;
};
