/*
 * Types into a date picker and checks the value, the text shown and the change events. The fixture
 * starts from 5 March 2024 with the text selected, so the first key typed replaces it. The handler
 * is bound after that date is set, so changements counts only what the test does.
 */
#include "ui/outils/calendrier.h"
#include "aide_ui/interface.h"
#include "ui/outils/toast.h"
#include "ui/outils/widgets.h"

#include <wx/dateevt.h>
#include <algorithm>

namespace {

class Dates : public TestInterface {
protected:
    void SetUp() override {
        auto* fenetre = new ui::Frame(nullptr, "Dates");
        auto* panneau = new ui::Panel(fenetre);
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        sizer->Add(date = new ui::DatePicker(panneau));
        sizer->Add(suivant = new ui::TextCtrl(panneau));
        panneau->SetSizerAndFit(sizer);
        montrer(*fenetre);
        date->mettre("2024-03-05");
        date->Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent&) { ++changements; });
        champ = premier<ui::TextCtrl>(*date);
        champ->SetFocus();
        champ->SelectAll();
    }
    void ecrire(const std::string& texte) {
        for (const char c : texte) taper(c);
    }
    ui::DatePicker* date;
    ui::TextCtrl *champ, *suivant;
    int changements = 0;
};

}  // namespace

TEST_F(Dates, se_tapent_comme_on_les_ecrit) {
    ecrire("070824");
    // Six digits are read as day, month and two-digit year; the whole entry must raise one change
    // event, not one per key.
    EXPECT_EQ(date->valeur(), "2024-08-07");
    taper(WXK_TAB);
    EXPECT_TRUE(suivant->HasFocus());
    EXPECT_EQ(champ->valeur(), "07/08/2024");
    EXPECT_EQ(changements, 1);
}

TEST_F(Dates, une_saisie_illisible_laisse_la_date) {
    ecrire("99");
    taper(WXK_TAB);
    EXPECT_EQ(champ->valeur(), "05/03/2024");
    EXPECT_EQ(changements, 0);
    EXPECT_TRUE(std::ranges::any_of(wxTopLevelWindows, [](const wxWindow* f) { return dynamic_cast<const ui::Toast*>(f); }))
        << "somebody who looks at the next field already is told";
}

TEST_F(Dates, les_fleches_et_le_calendrier_en_changent) {
    taper(WXK_UP);
    taper(WXK_PAGEDOWN);
    // Up adds a day and Page Down goes back a month: 5 March, 6 March, 6 February.
    EXPECT_EQ(date->valeur(), "2024-02-06");

    taper(WXK_F4);
    // The first row begins on Monday, the 29th of January.
    auto* mois = date->GetChildren().back();
    // The centre of the first day cell, 27 by 81 before scaling to the display's density.
    cliquer(*premier<wxPanel>(*mois), date->FromDIP(wxPoint(10 + 34 / 2, 44 + 22 + 30 / 2)));
    EXPECT_EQ(date->valeur(), "2024-01-29");
    EXPECT_FALSE(mois->IsShown());
}
