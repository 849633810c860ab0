#pragma once
// Tests of windows, on the real toolkit: the application starts with the first of them.

#include "aide/dossier.h"

#include <gmock/gmock.h>
#include <wx/gdicmn.h>
#include <functional>

class wxDialog;
class wxWindow;

class TestInterface : public testing::Test {
protected:
    static void SetUpTestSuite();
    /// Ends in French, with no window left and no check of the toolkit failed.
    void TearDown() override;

    /// Lets the interface live until `condition` holds; the test fails after five seconds.
    static void attendre(const std::function<bool()>& condition);
    /// Lets it treat all that is pending.
    static void laisser_faire();
    /// Runs `action` on the dialog that the next modal call opens, once it is on the screen.
    static void dans_la_modale(std::function<void(wxDialog&)> action);

    /// Real keys and clicks, as the user gives them.
    static void cliquer(wxWindow& fenetre, wxPoint ou = wxDefaultPosition);
    static void taper(int touche, int modificateurs = 0);

    /// Translations of the station for a language, switched to at once.
    void traduire(const std::string& code, const std::vector<std::pair<std::string, std::string>>& textes);

    DossierDeTest dossier;
};
