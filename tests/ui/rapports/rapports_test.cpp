// The screens of reports and the dashboard, as people use them.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/types_documents.h"
#include "services/documents/documents_recus.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/capacites.h"
#include "ui/outils/onglets.h"
#include "ui/outils/tb_grid.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/rapports/rapport_panel.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// Holds one base and one frame for each test. The screens that ouvrir creates become children of
// that frame, so a test can keep an older screen and reload it after the data or the user's rights
// have changed.
class EcransDeRapports : public TestInterface {
protected:
    EcransDeRapports() {
        // Without active taxes an invoice comes to the very amount passed to facturer.
        db.execute("UPDATE types_taxes SET est_actif = 0");
        db.insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}});
        fenetre->SetSize(1200, 760);
        montrer(*fenetre);
        // A minimum of 5 and nothing in stock: this is the article the stock alerts are expected
        // to name.
        db.insert("articles", {{"code", "SEL"}, {"designation", "Sel fin"}, {"stock_mini", 5}});
    }
    // The invoice falls due on its own date, so one dated 40 days back is also 40 days late.
    void facturer(double montant, const Date& jour) {
        documents_recus::enregistrer(
            db, {.type_document = "FACTURE_VENTE",
                 .entete = {{"tiers_code", "BINTA"}, {"date_document", jour.texte()}, {"date_echeance", jour.texte()}},
                 .lignes = {{{{"designation", "Divers"}, {"prix_unitaire_ht", montant}}}}});
    }
    wxWindow& ouvrir(const char* ecran) {
        wxWindow* page = ecrans::creer(ecran, ecran, fenetre, db);
        page->SetSize(fenetre->GetClientSize());
        laisser_faire();
        return *page;
    }
    /// What its paper says.
    static std::string imprimer(wxWindow& ecran) {
        std::string imprime;
        // Two windows follow each other: the first asks what to print, and the preview opens from
        // its button. The reader of the preview is therefore armed inside the first handler,
        // before the press, and the text is complete when on_print returns.
        dans_la_modale([&](wxDialog& choix) {
            lire_apercu(imprime);
            presser(choix, "Générer le PDF");
        });
        premier<RapportPanel>(ecran)->on_print();
        return imprime;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    ui::Frame* fenetre = new ui::Frame(nullptr, "Rapports");
};

}  // namespace

TEST_F(EcransDeRapports, un_double_clic_ouvre_les_pieces_derriere_une_ligne) {
    facturer(1000, Date::aujourdhui());
    facturer(500, Date::aujourdhui());
    wxWindow& ventes = ouvrir("rapports_ventes");
    EXPECT_EQ(premier<TbListCtrl>(ventes)->GetItemCount(), 2);                         // a month and its total
    premier<ui::DatePicker>(ventes)->mettre(Date::aujourdhui().plus_mois(1).texte());  // a period typed backwards
    dynamic_cast<Rechargeable&>(ventes).recharger();
    laisser_faire();
    // A start after the end does not empty the report: the same two lines come back.
    EXPECT_EQ(premier<TbListCtrl>(ventes)->GetItemCount(), 2);
    // Goes through the tabs by keyboard up to index 7, waiting after each key until the selection
    // has moved by one, so that no tab is skipped and no key is sent too early.
    for (ui::TabBar* barre = premier<ui::TabBar>(ventes); barre->GetSelection() < 7;) {
        const int avant = barre->GetSelection();
        barre->SetFocus();
        taper(WXK_RIGHT);
        attendre([&] { return barre->GetSelection() == avant + 1; });
    }

    wxWindow& clients = ouvrir("rapports_clients");
    auto* balance = premier<TbListCtrl>(clients);
    // No line is selected at first; without this check the next one could pass on a selection that
    // was already there.
    ASSERT_EQ(balance->get_selected_text(), std::nullopt);
    balance->selectionner(0);
    EXPECT_EQ(balance->get_selected_text(), "BINTA");
    std::string titre;
    int lignes = 0;
    dans_la_modale([&](wxDialog& pieces) {
        // Copied out while the window is open, because the checks come after it has closed.
        titre = en_utf8(pieces.GetTitle());
        lignes = premier<TbListCtrl>(pieces)->GetItemCount();
        pieces.EndModal(wxID_CANCEL);
    });
    // A double click on a wxListCtrl line arrives as this event, so sending it takes the same path
    // without moving a mouse.
    wxListEvent activer(wxEVT_LIST_ITEM_ACTIVATED, balance->GetId());
    balance->ProcessWindowEvent(activer);
    EXPECT_EQ(titre, "BINTA — Binta");
    EXPECT_EQ(lignes, 3);
}

TEST_F(EcransDeRapports, s_impriment_dans_la_langue_du_papier) {
    facturer(1000, Date::aujourdhui());
    // The interface turns to English with wording easy to recognise. Paper has its own language,
    // so "till" showing up in print would mean that the screen's language had leaked into it.
    traduire("en", {{"RAPPORT CHIFFRE D'AFFAIRES — VENTES", "SALES AT LARGE"}, {"Du {debut} au {fin}", "{debut} till {fin}"}});
    wxWindow& ventes = ouvrir("rapports_ventes");
    const std::string imprime = imprimer(ventes);
    EXPECT_THAT(imprime, AllOf(HasSubstr("RAPPORT CHIFFRE D'AFFAIRES"), HasSubstr(" au "), Not(HasSubstr("till"))));
}

TEST_F(EcransDeRapports, ce_qui_s_imprime_pendant_la_lecture_est_de_la_periode_demandee) {
    facturer(41'000, Date::aujourdhui());
    facturer(52'000, Date::aujourdhui().plus_mois(-24));
    wxWindow& ventes = ouvrir("rapports_ventes");
    // With no patience left, the reload gives back control before its reading is over, which is
    // the moment the test wants to print in. The old value is kept because this setting is shared
    // by the screens and must be restored for the tests that follow.
    const auto patience = std::exchange(ui::Lecture::patience, std::chrono::milliseconds(0));
    // Starting 25 months back takes in the invoice of 24 months ago, whose 52 000 tells the
    // requested period from the one shown before.
    premier<ui::DatePicker>(ventes)->mettre(Date::aujourdhui().plus_mois(-25).texte());
    dynamic_cast<Rechargeable&>(ventes).recharger();
    const std::string imprime = imprimer(ventes);
    ui::Lecture::patience = patience;
    EXPECT_THAT(imprime, HasSubstr("52 000"));
}

TEST_F(EcransDeRapports, ce_que_nomme_une_ligne_s_ouvre) {
    facturer(1000, Date::aujourdhui());
    // These rows give the reports an expense and a payslip to point to, besides the invoice.
    db.insert("depenses", {{"numero", "D1"}, {"libelle", "Loyer"}, {"date_depense", aujourdhui()}, {"statut", "VALIDE"}});
    db.insert("employes", {{"code", "E1"}, {"raison_sociale", "Diallo"}, {"prenom", "Ali"}, {"nom", "Diallo"}});
    db.insert("bulletins_paie",
              {{"numero", "B1"}, {"employe_code", "E1"}, {"periode_debut", aujourdhui()}, {"periode_fin", aujourdhui()}});
    // Remembers the screens already met, so that each target is checked once, at its first
    // appearance.
    std::set<std::string> vus;
    const lecture_entiere::Permise permise;  // screens read them on another thread
    for (const char* ecran : {"rapports_ventes", "rapports_achats", "rapports_finances", "journaux", "grands_livres"})
        for (const auto* rapport : rapports::pages(db, ecran))
            for (const auto& cible : rapport->lire(db, {.periode = rapports::periode_par_defaut()}).cibles)
                if (!cible.ecran.empty() && vus.insert(cible.ecran).second) {
                    EXPECT_TRUE(types_documents::est_commercial(cible.ecran) || ecrans::fiche(cible.ecran))
                        << rapport->id << " : " << cible.ecran;
                }
    // The loop would also succeed if the reports named nothing at all, so the targets that must
    // turn up are listed here.
    EXPECT_THAT(vus, testing::IsSupersetOf({"stock", "depenses", "paie", "FACTURE_VENTE"}));
}

TEST_F(EcransDeRapports, le_tableau_de_bord_suit_la_societe_et_les_droits) {
    wxWindow& accueil = ouvrir("dashboard");
    EXPECT_THAT(textes(accueil), HasSubstr("Pour commencer"));
    // Forty days old, so it needs a reminder and adds nothing to today's figure; the long amount
    // puts the width of its column to the test.
    facturer(1'234'567'890, Date::aujourdhui().plus_jours(-40));
    dynamic_cast<Rechargeable&>(accueil).recharger();
    laisser_faire();
    EXPECT_THAT(textes(accueil),
                AllOf(HasSubstr("Clients à relancer"), HasSubstr("Aujourd'hui : 0"), Not(HasSubstr("Pour commencer"))));
    auto* relances = premier<TbGrid>(accueil);
    ASSERT_EQ(relances->GetNumberRows(), 1);
    EXPECT_EQ(en_utf8(relances->GetCellValue(0, 0)) + " " + en_utf8(relances->GetCellValue(0, 3)), "Binta +40 j");
    const int montant = relances->GetTextExtent(relances->GetCellValue(0, 2)).x;
    EXPECT_GT(relances->GetColSize(2), montant);  // never cut
    // The wheel over a short list turns the page.
    auto* page = premier<wxScrolledWindow>(accueil);
    wxMouseEvent molette(wxEVT_MOUSEWHEEL);
    // One notch downwards: -120 over a delta of 120 gives -1. The event goes to the grid's inner
    // window, where wxGrid receives the mouse, and has to be passed on to the page.
    molette.m_wheelRotation = -120;
    molette.m_wheelDelta = 120;
    molette.m_linesPerAction = 3;
    relances->GetGridWindow()->ProcessWindowEvent(molette);
    EXPECT_GT(page->GetViewStart().y, 0);

    // Closing the billing module removes the reminders and opening it brings them back. Ending on
    // 1 matters: what is missing further down then comes from the rights and not from a closed
    // module.
    for (const int ouverte : {0, 1}) {
        db.execute("UPDATE options_logiciel SET module_facturation_actif = ?", {ouverte});
        dynamic_cast<Rechargeable&>(accueil).recharger();
        EXPECT_EQ(textes(accueil).find("Clients à relancer") != std::string::npos, ouverte == 1);
    }

    // Rights on articles alone leave the stock alerts, without reminders or a period to choose.
    connecter("magasinier", {{"articles", {"LIST"}}});
    db.execute("UPDATE options_logiciel SET module_stock_actif = 1");
    wxWindow& du_magasin = ouvrir("dashboard");
    EXPECT_THAT(textes(du_magasin),
                AllOf(HasSubstr("Alertes stock"), Not(HasSubstr("Clients à relancer")), Not(HasSubstr("Période"))));
    EXPECT_EQ(en_utf8(premier<TbGrid>(du_magasin)->GetCellValue(0, 3)), "RUPTURE");
    connecter("nouveau", {{"clients", {"LIST"}}});
    // This user's single right feeds none of the blocks, so the page falls back to its starting
    // advice.
    EXPECT_THAT(textes(ouvrir("dashboard")), HasSubstr("Pour commencer"));
    // This screen was built for the previous user; reloading it must apply the rights of the one
    // connected now.
    dynamic_cast<Rechargeable&>(du_magasin).recharger();
    EXPECT_THAT(textes(du_magasin), Not(HasSubstr("Alertes stock"))) << "what was taken away while it stood there";
}
