/*
 * Drives PiecesPanel as a user would: rows are written straight into a temporary SQLite base, a
 * frame holding the panel is shown, and keys, selections and direct calls to its handlers follow.
 * The list is then compared with what the base should yield. The tests cover a document deleted
 * behind the panel's back, the filtering done by the tabs for three document types, and the
 * balance shown once a customer is picked. A reply to a modal box has to be armed before the
 * action that opens it, because that action does not return until the box is closed.
 */
#include "ui/documents/pieces_panel.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "services/postes/presence.h"
#include "ui/documents/piece_dialog.h"
#include "ui/outils/searchable_combo_box.h"

TEST_F(TestInterface, une_piece_supprimee_ailleurs_n_en_ouvre_pas_une_neuve) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    base->insert("entetes_documents", {{"numero", "F1"},
                                       {"type_document", "FACTURE_VENTE"},
                                       {"sens", "VENTE"},
                                       {"tiers_type", "CLIENT"},
                                       {"tiers_nom", "Garage"},
                                       {"date_document", "2026-01-05"}});
    // The frame is the parent of the panel, so wxWidgets destroys the panel with it and the test
    // holds plain pointers.
    auto* fenetre = new ui::Frame(nullptr, "Factures");
    auto* panneau = new PiecesPanel(fenetre, *base, "FACTURE_VENTE");
    montrer(*fenetre);
    auto* liste = premier<VirtualListCtrl>(*panneau);
    // An ASSERT rather than an EXPECT, since selecting row 0 below makes sense only if the row is
    // there.
    ASSERT_EQ(liste->GetItemCount(), 1);
    liste->selectionner(0);

    // Deleted through the base and not through the panel, so the list still shows F1 and keeps it
    // selected when on_edit runs.
    base->delete_from("entetes_documents", "numero = ?", {"F1"});
    dans_la_modale([](wxDialog& dit) {
        // A PieceDialog here would mean that the missing row was opened as a blank document. Some
        // other box is expected, and closing it lets on_edit return.
        EXPECT_EQ(dynamic_cast<PieceDialog*>(&dit), nullptr);
        dit.EndModal(wxID_OK);
    });
    panneau->on_edit();
    // The panel has to reload after the failed opening: the stale line goes, from 1 to 0.
    EXPECT_EQ(liste->GetItemCount(), 0);
}

TEST_F(TestInterface, les_onglets_disent_ce_qui_reste_a_faire) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    presence().connecter(*base, {.login = "admin"});
    // Dates are counted from today, so that one due date is past and the other still to come on
    // whatever day the test runs.
    const std::string hier = Date::aujourdhui().plus_jours(-1).texte(), demain = Date::aujourdhui().plus_jours(1).texte();
    // The four rows differ by status, due date and amount left, which is what separates the tabs:
    // 4 rows on the first, 2 after one step to the right, 1 after the second.
    for (const auto& [numero, statut, echeance, reste] : {std::tuple{"BROUILLON", "BROUILLON", hier, 500},
                                                          {"RETARD", "VALIDE", hier, 500},
                                                          {"DUE", "PARTIEL", demain, 200},
                                                          {"PAYEE", "REGLE", hier, 0}})
        base->insert("entetes_documents", {{"numero", numero},
                                           {"type_document", "FACTURE_VENTE"},
                                           {"sens", "VENTE"},
                                           {"tiers_type", "CLIENT"},
                                           {"tiers_nom", "Garage"},
                                           {"date_document", hier},
                                           {"date_echeance", echeance},
                                           {"statut", statut},
                                           {"total_ttc", 500},
                                           {"montant_restant", reste}});
    auto* fenetre = new ui::Frame(nullptr, "Factures");
    auto* panneau = new PiecesPanel(fenetre, *base, "FACTURE_VENTE");
    fenetre->SetSize(1100, 500);
    montrer(*fenetre);
    auto* liste = premier<VirtualListCtrl>(*panneau);
    EXPECT_EQ(liste->GetItemCount(), 4);
    // The arrow keys go to whatever has the focus, so the tab bar must have it before they are
    // typed.
    premier<ui::TabBar>(*panneau)->SetFocus();
    taper(WXK_RIGHT);
    EXPECT_EQ(liste->GetItemCount(), 2);
    taper(WXK_RIGHT);
    ASSERT_EQ(liste->GetItemCount(), 1);

    liste->selectionner(0);
    // Armed first, because on_delete waits for the answer to its question.
    dans_la_modale([](wxDialog& question) { presser(question, "Oui"); });
    panneau->on_delete();
    EXPECT_EQ(liste->GetItemCount(), 0);
    // Counted in the table as well as in the list: 4 inserted, 1 deleted, 3 left. The row must be
    // gone from the base and not just filtered out of view.
    EXPECT_EQ(base->fetch_scalar("SELECT COUNT(*) FROM entetes_documents"), Value(3));

    // PAYEE survived the deletion and is turned into a delivered customer order, the sole row of
    // that type. The second tab must leave it out (0) and the third must show it (1).
    base->execute("UPDATE entetes_documents SET type_document = 'BON_COMMANDE_CLI', statut = 'LIVRE' WHERE numero = 'PAYEE'");
    auto* autre = new ui::Frame(nullptr, "Commandes");
    auto* commandes = new PiecesPanel(autre, *base, "BON_COMMANDE_CLI");
    autre->SetSize(1100, 500);
    montrer(*autre);
    premier<ui::TabBar>(*commandes)->SetFocus();
    taper(WXK_RIGHT);
    EXPECT_EQ(premier<VirtualListCtrl>(*commandes)->GetItemCount(), 0);
    taper(WXK_RIGHT);
    EXPECT_EQ(premier<VirtualListCtrl>(*commandes)->GetItemCount(), 1);

    // The same row now becomes a delivery note already invoiced. Again the second tab shows 0 and
    // the third 1, this time with deja_facture set.
    base->execute("UPDATE entetes_documents SET type_document = 'BON_LIVRAISON_CLI', deja_facture = 1 WHERE numero = 'PAYEE'");
    auto* troisieme = new ui::Frame(nullptr, "Bons");
    auto* bons = new PiecesPanel(troisieme, *base, "BON_LIVRAISON_CLI");
    troisieme->SetSize(1100, 500);
    montrer(*troisieme);
    premier<ui::TabBar>(*bons)->SetFocus();
    taper(WXK_RIGHT);
    EXPECT_EQ(premier<VirtualListCtrl>(*bons)->GetItemCount(), 0);
    taper(WXK_RIGHT);
    EXPECT_EQ(premier<VirtualListCtrl>(*bons)->GetItemCount(), 1);
    // Pairs with connecter at the top, and comes while the base is still open, as it is destroyed
    // at the end of this scope.
    presence().quitter(*base);
}

TEST_F(TestInterface, les_factures_d_un_client_disent_ce_qu_il_a_sur_son_compte) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    // The key of the new customer is kept because both documents carry it in tiers_id, besides the
    // name.
    const Value client = base->insert("clients", {{"code", "GARAGE"}, {"raison_sociale", "Garage"}});
    // An invoice of 500 and a return of 150, both wholly unpaid: the account owes 500 - 150 = 350.
    for (const auto& [numero, type, total] : {std::tuple{"F1", "FACTURE_VENTE", 500}, {"R1", "RETOUR_VENTE", 150}})
        base->insert("entetes_documents", {{"numero", numero},
                                           {"type_document", type},
                                           {"sens", "VENTE"},
                                           {"tiers_type", "CLIENT"},
                                           {"tiers_id", client},
                                           {"tiers_nom", "Garage"},
                                           {"date_document", "2026-01-05"},
                                           {"statut", "VALIDE"},
                                           {"total_ttc", total},
                                           {"montant_restant", total}});
    auto* fenetre = new ui::Frame(nullptr, "Factures");
    auto* panneau = new PiecesPanel(fenetre, *base, "FACTURE_VENTE");
    fenetre->SetSize(1100, 500);
    montrer(*fenetre);
    // With no customer chosen there is no account to sum up, so the balance must be absent first.
    // This also proves that the text found below comes from the choice.
    EXPECT_THAT(textes(*panneau), testing::Not(testing::HasSubstr("Doit")));
    premier<SearchableComboBox>(*panneau)->champ()->SetFocus();
    laisser_faire();
    // Three letters are enough to reach Garage, and Return takes the suggestion.
    for (const char c : {'G', 'a', 'r'}) taper(c);
    taper(WXK_RETURN);
    EXPECT_THAT(textes(*panneau), testing::HasSubstr("Doit 350"));
    EXPECT_THAT(textes(*panneau), testing::HasSubstr("avoirs de 150"));
}
