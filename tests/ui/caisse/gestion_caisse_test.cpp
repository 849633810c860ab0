// The till seen from the office: sessions that a manager follows, and tickets that he invoices.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "services/caisse/caisse_defaut.h"
#include "services/caisse/mouvement_especes.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/tickets_service.h"
#include "ui/caisse/ouverture_caisse_dialog.h"
#include "ui/caisse/session_caisse_dialog.h"
#include "ui/caisse/tickets_panel.h"
#include "ui/navigation/ecrans.h"
#include "utils/affichage.h"

using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// One till with an open session holding 1000 in cash, one article at 500 and one client. Amounts
// have no decimals and sales no tax, so expected totals are plain multiples of 500.
class GestionCaisse : public TestInterface {
protected:
    GestionCaisse() {
        db.insert("parametres_societe", {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        // Called for its effect, since the result is dropped: the UPDATE that follows needs a row
        // to change.
        societe_model::options(db);
        db.execute("UPDATE options_logiciel SET module_pos_actif = 1, regime_taxes = 'EXONERE'");
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}, {"prix_vente_ht", 500}});
        db.insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}});
        session = poste_de_vente::ouvrir(db, assurer_caisse_defaut(db)->cle().entier(), {.fond = 1000}).entier("id");
    }
    // Pays a million in cash, far above any sale made here, so that the payment never falls short.
    // An empty client code makes a ticket without a client.
    void vendre(double quantite, const char* client = "BINTA") {
        tickets_service::encaisser(
            db, {.session_id = session, .lignes = {{"RIZ", quantite}}, .paiements = {{"ESP", 1e6}}, .client_code = client});
    }
    /// The labels among these that can be pressed.
    static std::vector<std::string> offerts(wxWindow& fenetre, std::initializer_list<const char*> libelles) {
        std::vector<std::string> actifs;
        for (const char* libelle : libelles)
            for (const wxWindow* bouton : nommes(fenetre, libelle))
                if (bouton->IsShown() && bouton->IsEnabled()) actifs.emplace_back(libelle);
        return actifs;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    std::int64_t session = 0;
};

}  // namespace

TEST_F(GestionCaisse, une_session_se_suit_se_corrige_et_se_clot) {
    SessionCaisseDialog fenetre(nullptr, db, session);
    montrer(fenetre);
    EXPECT_THAT(textes_coupes(fenetre), IsEmpty());
    // A field is reached through its label, whose parent is the whole FormField.
    const auto champ = [&](const char* libelle) {
        return dynamic_cast<FormField*>(nommes(fenetre, libelle).front()->GetParent());
    };
    champ("Montant *")->mettre("12,50");
    presser(fenetre, "Ajouter");
    EXPECT_EQ(db.table("mouvements_caisse").count(), 0) << "it has no label";
    champ("Libellé *")->mettre("Monnaie");
    presser(fenetre, "Ajouter");
    // The amount typed before the refusal was still in its field, since only the label was filled
    // in since: 1000 + 12.50 = 1012.50.
    EXPECT_EQ(sessions_caisse::solde(db, session), 1012.5);

    premier<VirtualListCtrl>(fenetre)->choisir(0);
    laisser_faire();
    // The answer is queued before the button is pressed, because presser does not return until the
    // dialog is over.
    dans_la_modale([](wxDialog& correction) { presser(correction, "✓  Enregistrer"); });
    presser(fenetre, "↺  Corriger la ligne sélectionnée");
    EXPECT_EQ(sessions_caisse::solde(db, session), 1000);

    premier<ui::Choice>(fenetre)->SetSelection(1);
    champ("Montant *")->mettre("1500");
    champ("Libellé *")->mettre("Loyer");
    // 1500 is asked of a drawer that holds 1000, which raises a question rather than a refusal;
    // "Non" must leave the balance as it was.
    dans_la_modale([](wxDialog& question) {
        EXPECT_THAT(textes(question), HasSubstr("Il n'y a que"));
        presser(question, "Non");
    });
    presser(fenetre, "Ajouter");
    EXPECT_EQ(sessions_caisse::solde(db, session), 1000);

    dans_la_modale([](wxDialog& comptage) { presser(comptage, "✓  Confirmer"); });
    presser(fenetre, "Fermer la session");
    // Done through the service, behind the back of the open window. The count must then announce
    // 1000 + 77 = 1077, so the balance has to be read again when the button is pressed.
    sessions_caisse::rouvrir(db, session);  // at the till, which goes on selling
    sessions_caisse::enregistrer(db, session, {.type = sessions_caisse::ENTREE, .montant = 77, .libelle = "Vente"});
    dans_la_modale([](wxDialog& comptage) {
        EXPECT_THAT(textes(comptage), HasSubstr(affichage::montant(1077)));
        // Not a number: the first confirmation has to leave the dialog open, or the second amount
        // could not be typed.
        premier<FormField>(comptage)->mettre("beaucoup");
        presser(comptage, "✓  Confirmer");
        premier<FormField>(comptage)->mettre("800");
        presser(comptage, "✓  Confirmer");
    });
    presser(fenetre, "Clôturer la session");
    const Row close = sessions_caisse::lire(db, session);
    EXPECT_EQ(close.texte("statut"), "CLOTUREE");
    // What was counted is carried over, not the 1077 that the entries add up to.
    EXPECT_EQ(close.reel("solde_reporte"), 800);
    EXPECT_THAT(offerts(fenetre, {"Ajouter", "↻  Réouvrir la session", "Fermer la session", "Clôturer la session"}), IsEmpty());
}

TEST_F(GestionCaisse, qui_revient_trouve_sa_caisse_choisie) {
    // A second till without a session, so that the right choice cannot come from there being only
    // one. The dialog is never shown: its constructor makes the choice.
    db.insert("caisses", {{"code", "C0"}, {"libelle", "Accueil"}});
    const Montants montants(db);
    const OuvertureCaisseDialog ouverture(nullptr, db, caissiers::caisses_utilisables(db), montants);
    EXPECT_EQ(ouverture.caisse().id, sessions_caisse::lire(db, session).entier("caisse_id"));
}

TEST_F(GestionCaisse, une_caisse_ouverte_ne_s_ouvre_plus) {
    wxFrame cadre(nullptr, wxID_ANY, wxString());
    auto* sessions = ecrans::creer("caisse", "Caisse", &cadre, db);
    // Opens the dialog for a new session, collects its texts and the value of its list, and
    // cancels, so that each call starts from the same state.
    const auto proposees = [&] {
        std::string dites;
        dans_la_modale([&](wxDialog& nouvelle) {
            dites = textes(nouvelle) + premier<ui::Choice>(nouvelle)->valeur();
            nouvelle.EndModal(wxID_CANCEL);
        });
        presser(*sessions, "Nouvelle session");
        return dites;
    };
    EXPECT_THAT(proposees(), HasSubstr("Toutes les caisses sont déjà ouvertes"));
    db.insert("caisses", {{"code", "C0"}, {"libelle", "Accueil"}});
    EXPECT_THAT(proposees(), HasSubstr("Accueil"));
    // He may create sessions, yet that alone does not get him a till: the dialog sends him to
    // someone in charge.
    connecter("issa", {{"sessions_caisse", {"LIST", "CREATE"}}});
    EXPECT_THAT(proposees(), HasSubstr("demandez à un responsable"));
}

TEST_F(GestionCaisse, ce_que_contient_un_tiroir_ouvert_par_un_paiement_est_son_fond) {
    sessions_caisse::cloturer(db, session, {.especes = 0});
    db.bloc(
        [&] { caisse_service::mouvement_auto_especes(db, {.montant = 300, .libelle = "Règlement", .mode_paiement = "ESP"}); });
    // With the first session closed, the cash payment opened another one; the highest id is that
    // one.
    session = db.table("sessions_caisse").order_by("id", "DESC").first()->entier("id");
    SessionCaisseDialog fenetre(nullptr, db, session);
    montrer(fenetre);
    dans_la_modale([](wxDialog& comptage) {
        EXPECT_THAT(textes_coupes(comptage), IsEmpty());
        premier<FormField>(comptage)->mettre("5300");
        presser(comptage, "✓  Confirmer");
    });
    presser(fenetre, "↻  Réouvrir la session");
    // The amount counted is the whole content of the drawer. The 300 of the payment are part of
    // it, so the new session starts at 5300 and not at 5600.
    EXPECT_EQ(sessions_caisse::solde(db, fenetre.suivante()), 5300) << "a session of his own";
}

TEST_F(GestionCaisse, qui_peut_seulement_voir_ne_change_rien) {
    connecter("issa", {{"sessions_caisse", {"LIST"}}});
    SessionCaisseDialog fenetre(nullptr, db, session);
    montrer(fenetre);
    EXPECT_THAT(offerts(fenetre, {"Ajouter", "Fermer la session", "Clôturer la session", "Imprimer le journal"}), IsEmpty());
}

TEST_F(GestionCaisse, les_tickets_d_un_client_font_une_facture) {
    // The list shows the latest first: row 0 is the sale without a client, row 1 the two bags of
    // Binta and row 2 her single one.
    vendre(1);
    vendre(2);
    vendre(3, "");
    ui::Frame cadre(nullptr, "Tickets");
    auto* liste = new TicketsPanel(&cadre, db);
    cadre.SetSize(1024, 600);
    montrer(cadre);
    auto* lignes = premier<VirtualListCtrl>(cadre);
    // Clears the selection first, then lets the events through, since the buttons are updated from
    // them.
    const auto choisir = [&](std::initializer_list<long> places) {
        lignes->deselectionner();
        for (const long place : places) lignes->SetItemState(place, wxLIST_STATE_SELECTED, wxLIST_STATE_SELECTED);
        laisser_faire();
    };
    const auto actes = {"Voir / imprimer", "Facturer...", "Annuler le ticket...", "X / Z de caisse"};
    choisir({});
    EXPECT_THAT(offerts(*liste, actes), IsEmpty());
    choisir({0});
    // A single ticket offers all four actions; with two of them, those that concern one ticket
    // alone go away.
    EXPECT_EQ(offerts(*liste, actes).size(), 4u);
    choisir({1, 2});  // Binta's, the latest first
    EXPECT_THAT(offerts(*liste, actes), testing::ElementsAre("Facturer...", "X / Z de caisse"));
    dans_la_modale([](wxDialog& question) {
        dans_la_modale([](wxDialog& faite) { faite.EndModal(wxID_OK); });
        question.EndModal(wxYES);
    });
    presser(*liste, "Facturer...");
    const auto facture = db.table("entetes_documents").first();
    ASSERT_TRUE(facture);
    // The two tickets together: (1 + 2) × 500 = 1500.
    EXPECT_EQ(facture->texte("tiers_nom") + " " + facture->texte("total_ttc"), "Binta 1500");
    choisir({1});
    // Once invoiced, a ticket can still be shown, but no longer invoiced or cancelled.
    EXPECT_THAT(offerts(*liste, actes), testing::ElementsAre("Voir / imprimer", "X / Z de caisse"));
}

TEST_F(GestionCaisse, un_ticket_deja_annule_ailleurs_se_montre_annule) {
    vendre(1);
    ui::Frame cadre(nullptr, "Tickets");
    auto* liste = new TicketsPanel(&cadre, db);
    cadre.SetSize(1024, 600);
    montrer(cadre);
    auto* lignes = premier<VirtualListCtrl>(cadre);
    lignes->SetItemState(0, wxLIST_STATE_SELECTED, wxLIST_STATE_SELECTED);
    laisser_faire();
    // Cancelled through the service while the list still shows it as valid, so its button stays
    // active and the refusal comes only after the reason is given.
    tickets_service::annuler(db, db.fetch_scalar("SELECT id FROM tickets_pos").entier(), "Erreur");
    dans_la_modale([](wxDialog& motif) {
        premier<ui::TextCtrl>(motif)->SetValue(en_wx("Erreur"));
        dans_la_modale([](wxDialog& refus) { refus.EndModal(wxID_OK); });
        motif.EndModal(wxID_OK);
    });
    presser(*liste, "Annuler le ticket...");
    // Even after a refusal the list has to read its rows again, or the ticket would go on looking
    // valid.
    attendre([&] { return lignes->lues().front().texte("statut") == "ANNULE"; });
}
