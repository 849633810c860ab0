/*
 * Checks what the main window offers and keeps as rights, company options, stored preferences and
 * the base change. The fixture reads menus, side bar and tool bar back as short strings, so that a
 * whole bar can be compared at once. Rights and preferences set before ouvrir() shape the window
 * as it is built; later changes are made behind its back, through the fixture's own connection or
 * a new sign-in, and show after refresh_modules(), suivre_offre() or accueillir_utilisateur().
 */
#include "ui/accueil/main_frame.h"
#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "services/droits/rbac.h"
#include "ui/accueil/barre_outils.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/nav_panel.h"
#include "ui/accueil/personnalisation.h"
#include "ui/outils/ordre_dialog.h"

#include <wx/uiaction.h>

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using Textes = std::vector<std::string>;

class MenusEtOnglets : public TestInterface {
protected:
    MainFrame& ouvrir() {
        // The window receives a second connection to the same database and owns it; base stays
        // with the test to change tables from outside. The frame is created with new because
        // wxWidgets destroys top-level windows itself.
        auto* fenetre = new MainFrame(BaseRejointe(base.ouvrir().release()), prefs);
        montrer(*fenetre);
        return *fenetre;
    }

    /// "Stock: Articles, Familles | Mouvements".
    static Textes menus(const MainFrame& fenetre) {
        Textes plans;
        for (std::size_t i = 0; i < fenetre.GetMenuBar()->GetMenuCount(); ++i)
            plans.push_back(en_utf8(fenetre.GetMenuBar()->GetMenuLabelText(i)) + ": " + plan(*fenetre.GetMenuBar()->GetMenu(i)));
        return plans;
    }
    // Articles, Familles, a separator and Mouvements give "Articles, Familles | Mouvements": an
    // item takes no comma when it comes first or right after a bar. Two separators in a row would
    // read "| |", which a test looks for. A submenu follows its item in brackets.
    static std::string plan(const wxMenu& menu) {
        std::string plan;
        for (const wxMenuItem* item : menu.GetMenuItems()) {
            if (item->IsSeparator())
                plan += " |";
            else
                plan += (plan.empty() ? "" : plan.ends_with("|") ? " " : ", ") + en_utf8(item->GetItemLabelText());
            if (item->IsSubMenu()) plan += " (" + MenusEtOnglets::plan(*item->GetSubMenu()) + ")";
        }
        return plan;
    }
    // Computed from the window's offer and the fixture's preferences, without reading a widget;
    // each group reads as its id, a colon and its entries.
    Textes laterale(const MainFrame& fenetre) const {
        Textes groupes;
        for (const auto& groupe : groupes_lateraux(fenetre.offre(), prefs)) {
            Textes entrees;
            for (const auto& entree : groupe.entrees) entrees.push_back(entree.id);
            groupes.push_back(groupe.id + ": " + joindre(entrees, " "));
        }
        return groupes;
    }
    static Textes boutons(MainFrame& fenetre) {
        Textes libelles;
        for (wxWindow* enfant : premier<BarreOutils>(fenetre)->GetChildren())
            if (dynamic_cast<ui::Button*>(enfant) && enfant->IsShown() && !ui::source(enfant).empty())
                libelles.push_back(ui::source(enfant));
        return libelles;
    }
    /// What the next message says; the test then goes on.
    std::string message(const std::function<void()>& action) {
        // The text is looked for two levels down, inside the box's children; with several texts
        // the last one is kept.
        std::string texte;
        dans_la_modale([&](wxDialog& boite) {
            for (wxWindow* enfant : boite.GetChildren())
                for (wxWindow* widget : enfant->GetChildren())
                    if (dynamic_cast<wxStaticText*>(widget)) texte = en_utf8(widget->GetLabel());
            boite.EndModal(wxID_CANCEL);
        });
        action();
        return texte;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    UserPrefs prefs;
};

}  // namespace

TEST_F(MenusEtOnglets, montre_a_chacun_ce_qu_il_peut_faire) {
    // CREATE without LIST on reglements gives the button that adds a payment, while LIST alone on
    // documents gives their lists and no button to make an invoice.
    connecter("awa", {{"clients", {"LIST"}}, {"entetes_documents", {"LIST"}}, {"reglements", {"CREATE"}}});
    MainFrame& fenetre = ouvrir();
    EXPECT_THAT(
        menus(fenetre),
        ElementsAre(AllOf(HasSubstr("Quitter"), Not(HasSubstr("Fermer")), Not(HasSubstr("Nouveau")),
                          Not(HasSubstr("Autorisations")), Not(HasSubstr("| |"))),
                    "Commercial: Avoir financier, Bon de commande client, Bon de livraison client, Devis / Proforma, Facture de "
                    "vente, Retour client | Clients",
                    "Achats: Bon de commande fournisseur, Bon de réception, Facture d'achat, Retour fournisseur",
                    HasSubstr("Fenêtre: "), HasSubstr("Affichage: "), HasSubstr("Aide: ")));
    EXPECT_THAT(
        laterale(fenetre),
        ElementsAre("PRINCIPAL: dashboard", "COMMERCIAL: clients avoirs bc_client bl_client devis factures_vente retours_vente",
                    "ACHATS: bc_fournisseur br_fournisseur factures_achat retours_achat"));
    EXPECT_THAT(boutons(fenetre),
                AllOf(Contains("Clients"), Contains("+ Paiement"), Not(Contains("+ Facture")), Not(Contains("Articles"))));

    // navigate() checks the rights itself, since an id can reach it without a menu; a refusal
    // leaves no panel behind.
    EXPECT_THAT(message([&] { fenetre.navigate("employes"); }), HasSubstr("Vous n'avez pas les droits"));
    EXPECT_THAT(message([&] { fenetre.navigate("nouvelle_facture"); }), HasSubstr("Vous n'avez pas les droits"));
    EXPECT_EQ(fenetre.notebook().get_panel("employes"), nullptr);
}

TEST_F(MenusEtOnglets, suit_les_modules_de_la_societe) {
    MainFrame& fenetre = ouvrir();
    EXPECT_THAT(menus(fenetre), Contains(HasSubstr("Comptabilité: Journaux (Ventes, Achats")));
    fenetre.navigate("mouvements");
    fenetre.navigate("clients");

    base->execute("UPDATE types_documents SET est_visible = 0 WHERE code = 'DEVIS_PROFORMA'");
    fenetre.refresh_modules();
    EXPECT_THAT(boutons(fenetre), AllOf(Contains("+ Facture"), Not(Contains("+ Devis"))));

    base->execute(
        "UPDATE options_logiciel SET module_stock_actif = 0, module_comptable_actif = 0, module_facturation_actif = 0,"
        " module_pos_actif = 1, paie_simplifiee = 1");
    // A module that is switched off takes its open panel with it, here mouvements, while the
    // clients tab stays current. Articles and families keep their Stock menu although the module
    // is off.
    fenetre.refresh_modules();
    EXPECT_EQ(fenetre.notebook().get_panel("mouvements"), nullptr);
    EXPECT_EQ(fenetre.notebook().get_current_id(), "clients");
    EXPECT_THAT(menus(fenetre), AllOf(Contains("Stock: Articles, Familles"),
                                      Contains("RH & Paie: Employés, Bulletins de paie | Départements, Postes de travail"),
                                      Contains("Point de vente: Ouvrir le point de vente..., Tickets de caisse"),
                                      Not(Contains(HasSubstr("Comptabilité: ")))));
    EXPECT_THAT(boutons(fenetre), AllOf(Contains("Point de vente"), Not(Contains("+ Facture")), Not(Contains("Rapports"))));
    EXPECT_THAT(message([&] { fenetre.navigate("mvt_entree"); }), HasSubstr("« Gestion de stock » est désactivé"));

    base->execute(
        "UPDATE options_logiciel SET module_facturation_actif = 1, module_abonnements_actif = 1, abo_activite_principale = 1");
    fenetre.refresh_modules();
    // With subscriptions as the main activity, their menu and their group come second, right after
    // the first one, hence index 1.
    EXPECT_THAT(menus(fenetre)[1], HasSubstr("Abonnements: Abonnements, Articles d'abonnement | Nouvel abonnement..."));
    EXPECT_THAT(laterale(fenetre)[1], HasSubstr("ABONNEMENTS: "));
}

TEST_F(MenusEtOnglets, suit_ce_qu_un_administrateur_ouvre_ou_ferme_ailleurs) {
    connecter("awa", {{"clients", {"LIST"}}, {"entetes_documents", {"LIST"}}});
    MainFrame& fenetre = ouvrir();
    fenetre.navigate("clients");
    fenetre.navigate("factures_vente");
    // A change of offer replaces the menu bar, so finding the same pointer afterwards means that
    // nothing was rebuilt.
    const wxMenuBar* menus = fenetre.GetMenuBar();
    fenetre.suivre_offre();
    EXPECT_EQ(fenetre.GetMenuBar(), menus) << "nothing changed";

    connecter("awa", {{"entetes_documents", {"LIST"}}, {"articles", {"LIST"}}});
    // This script waits for the refusal box that navigate("employes") opens below. The offer is
    // thus followed while a dialog is open: the clients panel, no longer allowed, has to stay
    // until suivre_offre() is called again with no dialog over it.
    dans_la_modale([&](wxDialog& boite) {
        fenetre.suivre_offre();
        EXPECT_NE(fenetre.notebook().get_panel("clients"), nullptr) << "its user is asked something over it";
        boite.EndModal(wxID_CANCEL);
    });
    fenetre.navigate("employes");
    fenetre.suivre_offre();
    EXPECT_EQ(fenetre.notebook().get_panel("clients"), nullptr);
    EXPECT_NE(fenetre.notebook().get_panel("factures_vente"), nullptr);
    EXPECT_THAT(boutons(fenetre), AllOf(Contains("Articles"), Not(Contains("Clients"))));
}

TEST_F(MenusEtOnglets, sans_base_propose_d_en_ouvrir_une) {
    rbac().clear();
    // No base is handed over and nobody is signed in: the first and last menus stay usable, the
    // two between them are greyed.
    auto* fenetre = new MainFrame(nullptr, prefs);
    montrer(*fenetre);
    const wxMenuBar& barre = *fenetre->GetMenuBar();
    EXPECT_THAT(menus(*fenetre), ElementsAre(HasSubstr("Fichier: Nouveau..., Ouvrir..."), HasSubstr("Fenêtre"),
                                             HasSubstr("Affichage"), HasSubstr("Aide")));
    EXPECT_TRUE(barre.IsEnabledTop(0) && barre.IsEnabledTop(3));
    EXPECT_FALSE(barre.IsEnabledTop(1) || barre.IsEnabledTop(2));
    Textes actives;
    for (const wxMenuItem* item : barre.GetMenu(0)->GetMenuItems())
        if (!item->IsSeparator() && item->IsEnabled()) actives.push_back(en_utf8(item->GetItemLabelText()));
    EXPECT_THAT(actives, ElementsAre("Nouveau...", "Ouvrir...", "Quitter"));
    EXPECT_FALSE(nommes(*fenetre, "Créer une société...").empty());
    EXPECT_EQ(fenetre->notebook().get_current_panel(), nullptr);
}

TEST_F(MenusEtOnglets, garde_le_tableau_de_bord_ou_qu_il_soit) {
    MainFrame& fenetre = ouvrir();
    ContentNotebook& onglets = fenetre.notebook();
    auto* bandeau = premier<ui::OngletsMobiles>(onglets);
    for (const char* id : {"clients", "stock", "clients"}) fenetre.navigate(id);
    EXPECT_EQ(onglets.get_current_title(), "Clients");

    // The dashboard is dragged to the end.
    const int y = bandeau->GetSize().y / 2;
    wxUIActionSimulator souris;
    souris.MouseMove(bandeau->ClientToScreen(wxPoint(30, y)));
    laisser_faire();
    souris.MouseDown();
    // The pointer moves in steps of 10 pixels and events are handled after each one, so that the
    // tab bar sees a drag and not a single jump.
    for (int x = 30; x < 500; x += 10) {
        souris.MouseMove(bandeau->ClientToScreen(wxPoint(x, y)));
        laisser_faire();
    }
    souris.MouseUp();
    attendre([&] { return onglets.get_current_id() == "dashboard"; });
    // Opening clients twice made one tab, so the order is now clients, stock, dashboard: one step
    // forward from the last tab wraps to the first.
    onglets.tourner(1);
    EXPECT_EQ(onglets.get_current_id(), "clients");  // it comes after the last one

    onglets.tourner(-1);
    // One step back from the first tab wrapped to the dashboard, which stays open when the current
    // tab is closed.
    onglets.close_current();
    EXPECT_EQ(onglets.get_current_id(), "dashboard");
    onglets.close_all_except_dashboard();
    EXPECT_EQ(onglets.get_current_id(), "dashboard");
    EXPECT_EQ(onglets.get_panel("clients"), nullptr);
    EXPECT_EQ(onglets.get_panel("stock"), nullptr);
}

TEST_F(MenusEtOnglets, ce_que_la_barre_laterale_cache_garde_son_menu_quand_il_n_a_pas_d_autre_porte) {
    for (const char* id : {"parametres", "mvt_entree", "dashboard", "clients"}) std::erase(prefs.sidebar_visible, id);
    MainFrame& fenetre = ouvrir();
    EXPECT_THAT(menus(fenetre), AllOf(Contains(HasSubstr("Paramètres...")), Contains(HasSubstr("Nouvelle entrée de stock...")),
                                      Contains(HasSubstr("Revenir au tableau de bord")), Not(Contains(HasSubstr("| Clients")))));
}

TEST_F(MenusEtOnglets, le_tableau_de_bord_se_relit_sous_la_carte_qui_agit) {
    MainFrame& fenetre = ouvrir();
    // A weak reference turns null when the window is destroyed, which tells the old card from the
    // one that replaces it.
    const wxWeakRef<wxWindow> carte = nommes(fenetre.notebook(), "Vos clients").at(0);
    // As after an invoice that was written from there.
    carte->Bind(wxEVT_BUTTON, [&](wxCommandEvent&) {
        // Rebuilding the dashboard from inside the card's own handler must not destroy the card at
        // once: wxWidgets is still using it to dispatch the event. It goes later, when events are
        // handled.
        fenetre.notebook().refresh_panel("dashboard");
        EXPECT_TRUE(carte);
    });
    wxCommandEvent clic(wxEVT_BUTTON, carte->GetId());
    // Sent straight to the card and handled before the call returns; the handler bound last runs
    // first and, without Skip(), ends the matter.
    carte->ProcessWindowEvent(clic);
    attendre([&] { return !carte; });
    EXPECT_EQ(nommes(fenetre.notebook(), "Vos clients").size(), 1u);
}

TEST_F(MenusEtOnglets, ne_laisse_rien_a_l_utilisateur_suivant) {
    MainFrame& fenetre = ouvrir();
    fenetre.navigate("paie");
    // Both users have a dashboard, so its id cannot show that it was rebuilt; the weak reference
    // can.
    const wxWeakRef<wxWindow> avant = fenetre.notebook().get_panel("dashboard");

    connecter("awa", {{"clients", {"LIST"}}});
    fenetre.accueillir_utilisateur();
    EXPECT_EQ(fenetre.notebook().get_panel("paie"), nullptr);
    EXPECT_FALSE(avant);
    EXPECT_THAT(laterale(fenetre), ElementsAre("PRINCIPAL: dashboard", "COMMERCIAL: clients"));
    EXPECT_EQ(en_utf8(fenetre.GetStatusBar()->GetStatusText(2)), "  awa");

    EXPECT_TRUE(fenetre.liberer_base());
    EXPECT_EQ(fenetre.db(), nullptr);
    EXPECT_EQ(fenetre.notebook().get_current_panel(), nullptr);
    EXPECT_EQ(rbac().current_login(), "");
}

TEST_F(MenusEtOnglets, un_choix_du_poste_epargne_ce_que_son_auteur_ne_voit_pas) {
    connecter("awa", {{"clients", {"LIST"}}, {"reglements", {"CREATE", "LIST"}}});
    MainFrame& fenetre = ouvrir();
    dans_la_modale([&](wxDialog& dialogue) {
        // Two entries of a group are there; between them in the stored order lie others that he may not open.
        EXPECT_TRUE(nommes(dialogue, "Promotions").empty());
        // The button is looked for in the row that holds Clients. One step down moves it past the
        // next entry this user sees, Paiements reçus, whatever lies between them in the stored
        // order.
        presser(*nommes(dialogue, "Clients").front()->GetParent(), "Descendre");
        static_cast<ui::CheckBox*>(nommes(dialogue, "Paiements reçus").front())->SetValue(false);
        presser(dialogue, "Appliquer");
    });
    personnaliser_laterale(fenetre);
    EXPECT_THAT(laterale(fenetre), ElementsAre("PRINCIPAL: dashboard", "COMMERCIAL: clients", "ACHATS: paiements"));

    // Built after the choices were applied, so it holds what was saved. Promotions, which the user
    // could not see in the dialog, keeps its visibility.
    const UserPrefs relues;
    EXPECT_FALSE(relues.is_sidebar_item_visible("encaissements"));
    EXPECT_TRUE(relues.is_sidebar_item_visible("promotions"));
    const auto place = [&](const char* id) {
        return std::find(relues.sidebar_order.begin(), relues.sidebar_order.end(), id) - relues.sidebar_order.begin();
    };
    EXPECT_LT(place("encaissements"), place("clients"));
    EXPECT_LT(place("clients"), place("promotions"));
}
