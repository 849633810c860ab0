/*
 * Drives the general search window on a base where the word "garage" matches one customer and one
 * supplier. A first window finds both, then loses one when the suppliers' box is unticked; a
 * second window, opened on the same base, must start with that narrower choice.
 */
#include "ui/recherche/recherche_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/outils/widgets.h"

TEST_F(TestInterface, la_recherche_generale_trouve_en_tapant_et_retient_ou_l_on_cherche) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    for (const char* table : {"clients", "fournisseurs"})
        base->insert(table, {{"code", "GAR"}, {"raison_sociale", "Garage du Port"}, {"type_tiers", "CLIENT"}});
    const auto trouves = [](RechercheDialog& dialogue) { return premier<TbListCtrl>(dialogue)->GetItemCount(); };

    auto* dialogue = new RechercheDialog(nullptr, *base, "garage");
    montrer(*dialogue);
    attendre([&] { return trouves(*dialogue) == 2; });
    auto* fournisseurs = dynamic_cast<ui::CheckBox*>(nommes(*dialogue, "Fournisseurs").front());
    fournisseurs->SetValue(false);
    // SetValue raises no event in wxWidgets, so the click is sent by hand for the window to search
    // again.
    wxCommandEvent clic(wxEVT_CHECKBOX, fournisseurs->GetId());
    fournisseurs->ProcessWindowEvent(clic);
    attendre([&] { return trouves(*dialogue) == 1; });

    auto* suivante = new RechercheDialog(nullptr, *base, "garage");
    montrer(*suivante);
    attendre([&] { return trouves(*suivante) == 1; });
    EXPECT_FALSE(dynamic_cast<ui::CheckBox*>(nommes(*suivante, "Tout").front())->GetValue());
}
