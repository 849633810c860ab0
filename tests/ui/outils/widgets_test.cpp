#include "ui/outils/widgets.h"
#include "aide_ui/interface.h"

using Champs = TestInterface;

TEST_F(Champs, un_clic_sur_un_nombre_le_remplace_un_second_y_place_le_curseur) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    auto* ailleurs = new ui::TextCtrl(fenetre);
    auto* montant = new ui::TextCtrl(fenetre, "", wxTE_RIGHT);
    for (wxWindow* champ : {ailleurs, montant}) sizer->Add(champ);
    fenetre->SetSizerAndFit(sizer);
    montrer(*fenetre);
    montant->mettre("0");
    ailleurs->SetFocus();
    cliquer(*montant);
    for (const char chiffre : std::string("100")) taper(chiffre);
    EXPECT_EQ(montant->valeur(), "100");
    cliquer(*montant, {12, 12});  // elsewhere: no double click
    EXPECT_EQ(en_utf8(montant->GetStringSelection()), "");
}
