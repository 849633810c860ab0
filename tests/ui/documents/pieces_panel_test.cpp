#include "ui/documents/pieces_panel.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "ui/documents/piece_dialog.h"

TEST_F(TestInterface, une_piece_supprimee_ailleurs_n_en_ouvre_pas_une_neuve) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    base->insert("entetes_documents", {{"numero", "F1"},
                                       {"type_document", "FACTURE_VENTE"},
                                       {"sens", "VENTE"},
                                       {"tiers_type", "CLIENT"},
                                       {"tiers_nom", "Garage"},
                                       {"date_document", "2026-01-05"}});
    auto* fenetre = new ui::Frame(nullptr, "Factures");
    auto* panneau = new PiecesPanel(fenetre, *base, "FACTURE_VENTE");
    montrer(*fenetre);
    auto* liste = premier<VirtualListCtrl>(*panneau);
    ASSERT_EQ(liste->GetItemCount(), 1);
    liste->selectionner(0);

    base->delete_from("entetes_documents", "numero = 'F1'");
    dans_la_modale([](wxDialog& dit) {
        EXPECT_EQ(dynamic_cast<PieceDialog*>(&dit), nullptr);
        dit.EndModal(wxID_OK);
    });
    panneau->on_edit();
    EXPECT_EQ(liste->GetItemCount(), 0);
}
