/*
 * Tests the rights window, AuthDialog, from the creation of an account to the permissions of a
 * role and what it loses by channel. The fixture fills the resources table, then offers helpers
 * that send events directly to the tab bars, grids and choices. Ticks are made on screen and, for
 * the most part, saved by leaving: a change of tab, group or role writes them, and the tests then
 * read the base through the models. The case where that write fails is covered too, and there the
 * window must stay where it was.
 */
#include "ui/droits/auth_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "modules/droits_model.h"
#include "services/caisse/caissiers.h"
#include "services/droits/acces.h"
#include "services/droits/identification.h"
#include "services/droits/rbac.h"
#include "services/droits/ressources.h"
#include "ui/droits/grilles_droits.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/onglets.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class Acces : public TestInterface {
protected:
    // The base is a member, so it is already built when this body runs although it is declared
    // last. The resources must be there before cle looks one up or the window lists them.
    Acces() { ressources::synchroniser(*base); }

    AuthDialog& ouvrir() {
        auto* fenetre = new AuthDialog(nullptr, *base);
        montrer(*fenetre);
        return *fenetre;
    }

    /// What a click gives the widget: real ones, when too quick after one another, are lost on the way.
    static void clic(wxWindow& widget, wxEventType type, wxPoint ou) {
        wxMouseEvent e(type);
        e.SetPosition(ou);
        widget.ProcessWindowEvent(e);
        laisser_faire();
    }
    // Tabs count from 0. The position comes from the drawn bar, so the click waits until the bar
    // gives one above 0.
    static void onglet(wxWindow& fenetre, int i) {
        auto* barre = premier<ui::TabBar>(fenetre);
        attendre([&] { return barre->milieu(i) > 0; });  // it is drawn
        clic(*barre, wxEVT_LEFT_UP, {barre->milieu(i), 10});
    }
    // Groups count from 0 in rows of 30 DIP, and 15 aims at the middle of a row: at normal scale
    // group 2 is clicked at y = 75. This bar is sent the button going down, the other one the
    // button going up.
    static void groupe(wxWindow& page, int i) {
        clic(*premier<ui::VerticalTabBar>(page), wxEVT_LEFT_DOWN, {60, page.FromDIP(30) * i + 15});
    }
    /// Clicks a box, by its labels; the n-th one of that name.
    static void cocher(wxGrid& grille, std::string_view ligne, std::string_view colonne, int n = 0) {
        for (int l = 0; l < grille.GetNumberRows(); ++l)
            for (int c = 0; c < grille.GetNumberCols(); ++c) {
                // Column titles may be broken over two lines, and callers write them with a space.
                const std::string titre = remplacer(en_utf8(grille.GetColLabelValue(c)), "\n", " ");
                // The counter drops only on a cell whose two labels match, as the tests before it
                // cut the condition short. With n = 1 the first match gives 1 > 0 and is skipped,
                // the second gives 0 > 0 and is clicked.
                if (en_utf8(grille.GetRowLabelValue(l)) != ligne || titre != colonne || n-- > 0) continue;
                wxGridEvent e(grille.GetId(), wxEVT_GRID_CELL_LEFT_CLICK, &grille, l, c);
                grille.ProcessWindowEvent(e);
                return;
            }
        // Reached when no cell matched: a mistyped label fails the test instead of silently
        // ticking nothing.
        FAIL() << ligne << " / " << colonne;
    }
    static void choisir_role(wxWindow& page, const char* libelle) {
        auto* choix = premier<ui::Choice>(page);
        // Setting the choice is not enough for the page to follow, so the event a user would cause
        // is sent next.
        ASSERT_TRUE(choix->mettre(libelle));
        wxCommandEvent choisi(wxEVT_CHOICE, choix->GetId());
        choix->ProcessWindowEvent(choisi);
    }
    static void saisir(wxWindow& fenetre, const char* libelle, const char* texte) {
        // Several widgets may bear the label, so those whose parent is not a FieldBox are passed
        // over.
        for (wxWindow* etiquette : nommes(fenetre, libelle))
            if (auto* champ = dynamic_cast<FieldBox*>(etiquette->GetParent())) premier<ui::TextCtrl>(*champ)->mettre(texte);
    }
    /// Answers the next box, and gives what it said.
    static std::string repondre(const char* bouton, const std::function<void()>& action) {
        std::string texte;
        // The box is armed, then the action is run. The returned text stays empty if no box
        // opened.
        dans_la_modale([&](wxDialog& boite) {
            texte = textes(boite);
            presser(boite, bouton);
        });
        action();
        return texte;
    }
    // Gathers static texts alone, one per line, going down through the children. What is typed in
    // the fields and written on the buttons is left out, so a match comes from a message or a
    // label.
    static std::string textes(wxWindow& fenetre) {
        std::string tout;
        for (wxWindow* enfant : fenetre.GetChildren())
            tout += (dynamic_cast<wxStaticText*>(enfant) ? en_utf8(enfant->GetLabel()) + "\n" : "") + textes(*enfant);
        return tout;
    }

    std::int64_t cle(const char* table, const char* colonne, const char* valeur) {
        // Table and column are joined into the SQL because they cannot be bound as parameters.
        // They are literals of the tests, and the value is bound.
        return base->fetch_scalar("SELECT id FROM " + std::string(table) + " WHERE " + colonne + " = ?", {valeur}).entier();
    }
    Permissions permissions(const char* role, const char* ressource) {
        return droits_model::permissions_du_role(*base, cle("roles", "code", role))[cle("ressources", "table_name", ressource)];
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
};

}  // namespace

TEST_F(Acces, une_personne_recoit_un_compte_puis_un_role_et_entre) {
    AuthDialog& fenetre = ouvrir();
    dans_la_modale([&](wxDialog& fiche) {
        // Three incomplete forms are refused in turn, for the login, the password and the
        // confirmation. The form stays open with its message, so the next field can be filled in
        // the same box.
        saisir(fiche, "Prénom", "Awa");
        presser(fiche, "✓  Enregistrer");
        EXPECT_THAT(textes(fiche), HasSubstr("Le login est obligatoire."));
        saisir(fiche, "Login *", "awa");
        presser(fiche, "✓  Enregistrer");
        EXPECT_THAT(textes(fiche), HasSubstr("Le mot de passe est obligatoire."));
        const auto* ici = dynamic_cast<wxTextCtrl*>(wxWindow::FindFocus());
        EXPECT_TRUE(ici && ici->HasFlag(wxTE_PASSWORD)) << "it would be typed for all to read";
        // The spaces are part of the password. The confirmation without them must be refused, and
        // the sign-in below uses them, so a trim anywhere on the way would show.
        saisir(fiche, "Mot de passe *", " clé ");
        saisir(fiche, "Confirmation du mot de passe *", "clé");
        presser(fiche, "✓  Enregistrer");
        EXPECT_THAT(textes(fiche), HasSubstr("Les mots de passe ne correspondent pas."));
        saisir(fiche, "Confirmation du mot de passe *", " clé ");
        // The depot rights are ticked before the account exists, and must be saved along with it
        // by the same button.
        onglet(fiche, 1);
        cocher(*premier<DepotDroitsGrid>(fiche), "Dépôt principal", "Vente");
        presser(fiche, "✓  Enregistrer");
    });
    presser(fenetre, "Nouveau");
    // Signing in with the new credentials proves that the account works, beyond the mere presence
    // of a row.
    const Row awa = identification::identifier(*base, "awa", " clé ").utilisateur;
    EXPECT_EQ(droits_model::droits_depots(*base, awa.entier("id")),
              (droits_model::DroitsDepots{{base->fetch_scalar("SELECT code FROM depots").texte(), {"VENTE"}}}));

    // She is selected, and leaving her with new ticks asks what becomes of them.
    auto* roles = premier<ui::CheckListBox>(fenetre);
    ASSERT_EQ(roles->GetCount(), 2);
    roles->Check(static_cast<unsigned>(roles->FindString(en_wx("Caissier"))));
    // A single register is created, which is why giving the cashier role leads to one more
    // question, whether to hand it over to her.
    const auto caisse = base->insert("caisses", {{"code", "C1"}, {"libelle", "Comptoir"}});
    dans_la_modale([](wxDialog& question) {
        EXPECT_THAT(textes(question), HasSubstr("« awa »"));
        dans_la_modale([](wxDialog& confier) { presser(confier, "Oui"); });  // the only register of the shop
        presser(question, "Oui");
    });
    // Leaving the tab raises the question about the unsaved ticks. After two yeses both the role
    // and the register must be stored.
    onglet(fenetre, 1);
    EXPECT_EQ(caissiers::de_la_caisse(*base, caisse.entier()).size(), 1);
    EXPECT_EQ(droits_model::roles_de(*base, awa.entier("id")), std::set{cle("roles", "code", "CAISSIER")});

    // Who has answered once is not asked at each change of her roles.
    base->execute("DELETE FROM utilisateurs_caisses");
    // The link to the register is gone but she keeps the role. Saving again must go straight to
    // the confirmation, as a question about the register would not contain the expected text.
    onglet(fenetre, 0);
    dans_la_modale([](wxDialog& fait) {
        EXPECT_THAT(textes(fait), HasSubstr("Rôles enregistrés."));
        fait.EndModal(wxOK);
    });
    presser(fenetre, "✓  Enregistrer les rôles");
}

TEST_F(Acces, ce_qui_est_coche_reste_d_un_groupe_et_d_un_role_a_l_autre) {
    AuthDialog& fenetre = ouvrir();
    onglet(fenetre, 2);
    auto* grille = premier<PermGrid>(fenetre);
    wxWindow& page = *grille->GetParent();
    EXPECT_THAT(textes(page), Not(HasSubstr("il a tous les droits"))) << "it opens where there is something to tick";
    choisir_role(page, "Administrateur");
    EXPECT_THAT(textes(page), HasSubstr("il a tous les droits"));
    // The administrator holds everything, so a click on the grid must change nothing and leave
    // nothing to save.
    cocher(*grille, "Clients", "Lister");
    EXPECT_FALSE(grille->modifie());

    choisir_role(page, "Caissier");
    cocher(*grille, "Clients", "Lister");
    // Tout ticks the whole row, then the next click takes one right back: nine are left when they
    // are counted below.
    cocher(*grille, "Tarifs", "Tout");
    cocher(*grille, "Tarifs", "Suppr. (soi)");
    // Another administrator changes a row that this one leaves alone.
    base->bloc([&] {
        droits_model::definir_permissions(*base, cle("roles", "code", "CAISSIER"), cle("ressources", "table_name", "promotions"),
                                          {"VIEW"});
    });
    // Changing group is what saves the ticks. Only the rows touched here may be written: if the
    // whole group were, the VIEW just given on promotions would be lost.
    groupe(page, 1);
    EXPECT_EQ(permissions("CAISSIER", "clients"), Permissions{"LIST"});
    EXPECT_EQ(permissions("CAISSIER", "tarifs").size(), 9);
    EXPECT_EQ(permissions("CAISSIER", "promotions"), Permissions{"VIEW"});

    // The Tout row ticks a column for the group on screen, depenses included. Going to another
    // role and back must both save it and show it again with nothing pending.
    cocher(*grille, "Tout", "Voir");
    choisir_role(page, "Administrateur");
    choisir_role(page, "Caissier");
    EXPECT_EQ(permissions("CAISSIER", "depenses"), Permissions{"VIEW"});
    EXPECT_FALSE(grille->modifie());
    cocher(*grille, "Tout", "Voir");  // shown as ticked: it unticks
    // Leaving the tab saves the removal as well, which brings the set back to empty.
    onglet(fenetre, 0);
    EXPECT_EQ(permissions("CAISSIER", "depenses"), Permissions());
}

TEST_F(Acces, qui_lit_tout_ne_purge_rien) {
    AuthDialog& fenetre = ouvrir();
    onglet(fenetre, 2);
    auto* grille = premier<PermGrid>(fenetre);
    wxWindow& page = *grille->GetParent();
    choisir_role(page, "Caissier");
    groupe(page, 11);
    // An authorisation is stored as LIST, as export_donnees shows below. Ticking Lister for the
    // whole group must therefore not reach purge_donnees, which has to be allowed by its own box.
    cocher(*grille, "Tout", "Lister");
    cocher(*grille, "Exporter des données", "Autoriser");
    onglet(fenetre, 0);
    EXPECT_EQ(permissions("CAISSIER", "purge_donnees"), Permissions());
    EXPECT_EQ(permissions("CAISSIER", "export_donnees"), Permissions{"LIST"});
}

TEST_F(Acces, ce_qui_ne_peut_pas_etre_enregistre_reste_a_l_ecran) {
    // The trigger makes SQLite abort any insert into permissions with a known text, which stands
    // for a save that fails and can be recognised in the message.
    base->execute("CREATE TRIGGER non BEFORE INSERT ON permissions BEGIN SELECT RAISE(ABORT, 'refus du test'); END");
    AuthDialog& fenetre = ouvrir();
    onglet(fenetre, 2);
    auto* grille = premier<PermGrid>(fenetre);
    choisir_role(*grille->GetParent(), "Caissier");
    cocher(*grille, "Clients", "Lister");
    // The three ways of leaving the grid are tried in turn: another tab, another group, another
    // role. As a failed save must leave all in place, the next one starts from the same pending
    // tick.
    for (const auto& partir :
         std::vector<std::function<void()>>{[&] { onglet(fenetre, 0); }, [&] { groupe(*grille->GetParent(), 2); },
                                            [&] { choisir_role(*grille->GetParent(), "Administrateur"); }}) {
        const std::string message = repondre("OK", partir);
        EXPECT_THAT(message, HasSubstr("Les permissions n'ont pas pu être enregistrées :"));
        EXPECT_THAT(message, HasSubstr("refus du test"));
        EXPECT_TRUE(grille->IsShownOnScreen() && grille->modifie());
        // The role choice had already moved to Administrateur in the last case, so it has to be
        // put back, or the pending ticks would appear under the wrong role.
        EXPECT_EQ(premier<ui::Choice>(*grille->GetParent())->valeur(), "Caissier");
    }
}

TEST_F(Acces, un_role_perd_des_droits_a_distance) {
    const auto role = cle("roles", "code", "CAISSIER");
    base->bloc([&] {
        // EDIT_OWN is enough to make the Modifier column live for this role, whereas nothing
        // allows creating, so that box is greyed.
        droits_model::definir_permissions(*base, role, cle("ressources", "table_name", "clients"), {"LIST", "EDIT_OWN"});
    });
    // Stored for a right that the role does not hold now.
    acces::definir_retraits(*base, role, {{Canal::LAN, {{"clients", {"DELETE"}}}}});
    AuthDialog& fenetre = ouvrir();
    onglet(fenetre, 3);
    auto* grille = premier<CanalGrid>(fenetre);
    wxWindow& page = *grille->GetParent();
    choisir_role(page, "Caissier");
    cocher(*grille, "Clients", "Modifier", 1);  // the second one: from outside
    EXPECT_TRUE(grille->modifie());
    cocher(*grille, "Clients", "Créer", 1);  // greyed
    // Goes to another group and back before leaving the tab, so the removal must outlive the
    // redrawing of the grid.
    groupe(page, 2);
    groupe(page, 0);
    onglet(fenetre, 0);
    const auto retraits = canaux::retraits_du_role(*base, role);
    // The box unticked from outside is stored as a removal of UPDATE, and the click on the greyed
    // one has added nothing.
    EXPECT_EQ(retraits.at(Canal::DISTANT), (canaux::Retraits{{"clients", {"UPDATE"}}}));
    // The removal of DELETE has no live box in the grid, yet saving the other channel must not
    // erase it.
    EXPECT_EQ(retraits.at(Canal::LAN), (canaux::Retraits{{"clients", {"DELETE"}}}));
}

TEST_F(Acces, un_compte_debloque_retrouve_ses_essais) {
    base->insert("utilisateurs", {{"login", "awa"}, {"nom", "Awa"}, {"est_bloque", 1}, {"tentatives_echec", 5}});
    AuthDialog& fenetre = ouvrir();
    auto* liste = premier<ui::ListCtrl>(fenetre);
    // Row 1 is the new account, the second in the list. The selection has to be handled before the
    // button is pressed, as it decides whom the button acts on.
    liste->SetItemState(1, wxLIST_STATE_SELECTED, wxLIST_STATE_SELECTED);
    laisser_faire();
    presser(fenetre, "Débloquer");
    const Row awa = *base->fetch_one("SELECT est_bloque, tentatives_echec FROM utilisateurs WHERE login = 'awa'");
    // Unblocking must also bring the failed attempts from 5 back to 0, not just clear the flag.
    EXPECT_EQ(awa, (Row{{"est_bloque", 0}, {"tentatives_echec", 0}}));
    // The button follows the state of the account, and now offers to block it.
    EXPECT_FALSE(nommes(fenetre, "Bloquer").empty());
}
