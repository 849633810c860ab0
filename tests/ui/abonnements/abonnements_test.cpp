// The windows of subscriptions, from a new contract to its paid invoice.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_service.h"
#include "ui/abonnements/abonnement_dialog.h"
#include "ui/abonnements/editeur_durees.h"
#include "ui/abonnements/options_abonnements_dialog.h"
#include "ui/abonnements/suivi_abonnements_dialog.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/liste_a_cocher.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Makes champ and montrer_page public, so that the tests can fill a field by its name and turn the
// pages. The handlers cast the open dialog to Fiche&, which throws on a plain AbonnementDialog, so
// such a test has to open a Fiche.
class Fiche : public AbonnementDialog {
public:
    using AbonnementDialog::AbonnementDialog, AbonnementDialog::champ, AbonnementDialog::montrer_page;
};

// The windows are modal: a test first registers with dans_la_modale what is to happen inside, then
// opens the window, and checks the base once that call has returned.
class FenetresDAbonnement : public TestInterface {
protected:
    FenetresDAbonnement() {
        societe_model::options(db);
        db.update("options_logiciel", {{"module_abonnements_actif", 1}}, "1 = 1");
        binta = db.insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}}).entier();
    }
    /// Two periods of it are due.
    std::int64_t abonner() {
        // One week starts at day -10 and another at day -3; the next starts at day +4 and is not
        // due. Quantity and price carry three decimals, so a rounding in the line window would
        // show in rouvrir_une_ligne_ne_change_rien.
        return abonnements_service::enregistrer(
            db,
            {{"libelle", "Internet"},
             {"sens", "VENTE"},
             {"tiers_id", binta},
             {"date_debut", Date::aujourdhui().plus_jours(-10).texte()},
             {"unite_periode", "SEMAINE"}},
            {{{"designation", "Accès"}, {"quantite", 0.125}, {"prix_unitaire_ht", 1234567.125}}});
    }
    static void saisir(wxWindow& fenetre, const char* libelle, const char* texte) {
        // The label only serves to find the field: both must sit in the same parent window, whose
        // first text field gets the text.
        premier<ui::TextCtrl>(*nommes(fenetre, libelle).at(0)->GetParent())->SetValue(en_wx(texte));
    }
    /// Answers the boxes that come one after the other.
    void repondre(std::vector<int> reponses) {
        if (reponses.empty()) return;
        // With {wxYES, wxOK} the first box gets wxYES, and its handler registers {wxOK} for the
        // second before it closes; the empty list ends the chain. The list is captured by copy
        // because the handler runs after this call has returned.
        dans_la_modale([this, reponses](wxDialog& boite) {
            repondre({reponses.begin() + 1, reponses.end()});
            boite.EndModal(reponses.front());
        });
    }

    // Has to stay above db: members are built in the order of declaration, and db refers to what
    // base holds.
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    std::int64_t binta;
};

}  // namespace

TEST_F(FenetresDAbonnement, du_contrat_a_sa_facture) {
    dans_la_modale([&](wxDialog& dialogue) {
        auto& fiche = dynamic_cast<Fiche&>(dialogue);
        EXPECT_THAT(textes_coupes(fiche), IsEmpty());
        fiche.champ("libelle").mettre("Internet");
        taper('S', wxMOD_CONTROL);  // without a client
        // A count of zero would also be read if the keystroke were still waiting to be handled, so
        // the events run first.
        laisser_faire();
        EXPECT_EQ(db.table("abonnements").count(), 0);

        dans_la_modale([&](wxDialog& choix) {
            premier<VirtualListCtrl>(choix)->selectionner(0);
            presser(choix, "Sélectionner");
        });
        presser(fiche, "Choisir...");
        fiche.montrer_page("② Lignes facturées");
        dans_la_modale([&](wxDialog& ligne) {
            saisir(ligne, "Désignation *", "Accès");
            // Typed the French way, with a space between thousands and a decimal comma; it has to
            // reach the base as 1500.125.
            saisir(ligne, "Prix unitaire HT", "1 500,125");
            presser(ligne, "Valider");
        });
        presser(fiche, "Ligne libre...");
        presser(fiche, "✓  Enregistrer");
        laisser_faire();
        EXPECT_EQ(db.table("lignes_abonnements").sum("prix_unitaire_ht"), 1500.125);

        // The sheet is now on the periods of the contract.
        dans_la_modale([&](wxDialog& facturation) {
            EXPECT_EQ(premier<ListeACocher>(facturation)->GetItemCount(), 1);
            premier<ListeACocher>(facturation)->selectionner(0);
            // Two boxes follow the button, and both answers must be ready before it is pressed.
            repondre({wxYES, wxOK});
            presser(facturation, "Créer les factures");
            EXPECT_EQ(premier<ListeACocher>(facturation)->GetItemCount(), 0);
            facturation.EndModal(wxID_CANCEL);
        });
        presser(fiche, "Facturer les échéances dues...");
        EXPECT_FALSE(nommes(fiche, "Facturer les échéances dues...").at(0)->IsEnabled());
        fiche.montrer_page("① Contrat");
        // Once an invoice exists, the client can no longer be changed.
        EXPECT_FALSE(nommes(fiche, "Choisir...").at(0)->IsEnabled());
        fiche.Close();
    });
    EXPECT_EQ(Fiche(nullptr, db).montrer(), IssueFiche::CREEE);
    EXPECT_EQ(db.table("entetes_documents").where("type_document", "=", "FACTURE_VENTE").count(), 1);
}

TEST_F(FenetresDAbonnement, rouvrir_une_ligne_ne_change_rien) {
    const auto id = abonner();
    const auto lignes = abonnements_service::lignes(db, id);
    dans_la_modale([&](wxDialog& dialogue) {
        auto& fiche = dynamic_cast<Fiche&>(dialogue);
        fiche.montrer_page("② Lignes facturées");
        premier<VirtualListCtrl>(fiche)->selectionner(0);
        // Validated with nothing typed: the values go into the fields and come back out, and
        // neither 0.125 nor 1234567.125 may lose a decimal on the way.
        dans_la_modale([&](wxDialog& ligne) { presser(ligne, "Valider"); });
        presser(fiche, "Modifier...");
        presser(fiche, "✓  Enregistrer");
        laisser_faire();
        // Suspended, and what is typed meanwhile stays.
        repondre({wxYES});
        presser(fiche, "Suspendre");
        EXPECT_THAT(nommes(fiche, "Reprendre"), SizeIs(1));
        fiche.Close();
    });
    Fiche(nullptr, db, id).montrer();
    const Row avant = lignes.front(), apres = abonnements_service::lignes(db, id).front();
    for (const char* colonne : {"quantite", "prix_unitaire_ht", "taux_remise"})
        EXPECT_EQ(apres[colonne], avant[colonne]) << colonne;
    EXPECT_EQ(db.fetch_scalar("SELECT statut FROM abonnements").texte(), "SUSPENDU");
}

TEST_F(FenetresDAbonnement, ce_qui_est_tape_n_est_ni_perdu_ni_demande_deux_fois) {
    const auto id = abonner();
    dans_la_modale([&](wxDialog& dialogue) {
        auto& fiche = dynamic_cast<Fiche&>(dialogue);
        fiche.champ("libelle").mettre("Fibre");
        // With nothing typed, one yes was enough to suspend in the test above; the unsaved Fibre
        // brings a second box. Reprendre needs a single yes again, since Fibre has been saved by
        // then.
        repondre({wxYES, wxYES});
        presser(fiche, "Suspendre");
        repondre({wxYES});
        presser(fiche, "Reprendre");
        EXPECT_EQ(db.fetch_scalar("SELECT statut FROM abonnements").texte(), "ACTIF");

        fiche.champ("libelle").mettre("Satellite");
        // The second answer concerns the typed text: with no, Satellite is dropped and the field
        // goes back to Fibre, the last label saved.
        repondre({wxYES, wxNO});
        presser(fiche, "Suspendre");
        EXPECT_EQ(fiche.champ("libelle").valeur().texte(), "Fibre");

        fiche.champ("libelle").mettre("Câble");
        // Cancel leaves the window open with Câble unsaved, so the second Fermer asks again and
        // the yes saves it.
        repondre({wxCANCEL});
        presser(fiche, "Fermer");
        EXPECT_TRUE(fiche.IsModal());
        repondre({wxYES});
        presser(fiche, "Fermer");
    });
    Fiche(nullptr, db, id).montrer();
    EXPECT_EQ(db.fetch_scalar("SELECT libelle FROM abonnements").texte(), "Câble");
}

TEST_F(FenetresDAbonnement, resilie_apres_coup_il_nomme_ce_qui_reste_du) {
    const auto id = abonner();
    const auto dues = abonnements_facturation::echeances_a_facturer(db);
    const auto bilan = abonnements_facturation::facturer(db, {dues.begin(), dues.end()});
    ASSERT_THAT(bilan.factures, SizeIs(2));
    std::string dit;
    dans_la_modale([&](wxDialog& fiche) {
        dans_la_modale([&](wxDialog& resiliation) {
            // The end is set at the first day of the second invoiced period. The first invoice
            // covers time before it and the second time after it, so the message has to name the
            // second alone.
            premier<ui::DatePicker>(resiliation)->mettre(bilan.factures.back().debut.texte());
            dans_la_modale([&](wxDialog& boite) {
                dit = textes(boite);
                boite.EndModal(wxOK);
            });
            presser(resiliation, "Résilier");
        });
        presser(fiche, "Résilier...");
        fiche.Close();
    });
    Fiche(nullptr, db, id).montrer();
    EXPECT_THAT(dit, testing::HasSubstr(bilan.factures.back().document));
    EXPECT_THAT(dit, testing::Not(testing::HasSubstr(bilan.factures.front().document)));
}

TEST_F(FenetresDAbonnement, une_autre_periodicite_demande_ce_que_devient_le_prix) {
    const auto id = abonner();
    db.execute("UPDATE abonnements SET unite_periode = 'MOIS'");
    db.execute("UPDATE lignes_abonnements SET prix_unitaire_ht = 10000");
    const auto passer_a_l_annee = [&](int reponse) {
        dans_la_modale([&](wxDialog& fiche) {
            repondre({reponse});
            auto* periodicite = premier<ui::Choice>(*nommes(fiche, "Périodicité").at(0)->GetParent());
            periodicite->SetSelection(periodicite->FindString(en_wx("Annuelle")));
            // SetSelection sends no event in wxWidgets, so the one a user's choice would send is
            // built and processed by hand; without it the window would not be told of the change.
            wxCommandEvent choisie(wxEVT_CHOICE, periodicite->GetId());
            periodicite->ProcessWindowEvent(choisie);
            presser(fiche, "✓  Enregistrer");
            laisser_faire();
            fiche.Close();
        });
        Fiche(nullptr, db, id).montrer();
        return abonnements_service::lignes(db, id).front()["prix_unitaire_ht"];
    };
    EXPECT_EQ(passer_a_l_annee(wxNO), Value(10000));
    // The first pass has saved the yearly period but kept 10000, so only the unit goes back. With
    // yes, a monthly 10000 becomes 12 × 10000 = 120000 for the year.
    db.execute("UPDATE abonnements SET unite_periode = 'MOIS'");
    EXPECT_EQ(passer_a_l_annee(wxYES), Value(120000));
}

TEST_F(FenetresDAbonnement, un_libelle_corrige_garde_le_prix_d_un_autre_poste) {
    const auto id = abonner();
    dans_la_modale([&](wxDialog& dialogue) {
        // Written straight to the base while the sheet is already open, as another station would
        // do it. Saving the corrected label must not put the old price back.
        db.execute("UPDATE lignes_abonnements SET prix_unitaire_ht = 2000");
        dynamic_cast<Fiche&>(dialogue).champ("libelle").mettre("Fibre");
        presser(dialogue, "✓  Enregistrer");
        laisser_faire();
        dialogue.Close();
    });
    Fiche(nullptr, db, id).montrer();
    EXPECT_EQ(db.fetch_scalar("SELECT libelle FROM abonnements").texte(), "Fibre");
    EXPECT_EQ(abonnements_service::lignes(db, id).at(0).reel("prix_unitaire_ht"), 2000);
}

TEST_F(FenetresDAbonnement, les_lignes_d_un_autre_poste_ne_se_remplacent_pas_sans_demander) {
    // The contract starts with Accès and Routeur; the sheet removes Routeur while the other
    // station adds Antenne. Keeping the other's lines leaves all three; putting one's own in their
    // place leaves Accès alone, so 1.
    for (const auto& [reponse, restent] : {std::pair("Garder la sienne", 3u), {"Mettre ma saisie à la place", 1u}}) {
        db.execute("DELETE FROM abonnements");
        const auto id = abonner();
        const auto ajouter = [&](const char* nom, int rang) {
            db.insert("lignes_abonnements",
                      {{"abonnement_id", id}, {"numero_ligne", rang}, {"designation", nom}, {"quantite", 1}});
        };
        ajouter("Routeur", 2);
        // reponse is a structured binding, which a lambda cannot capture by name before C++20; the
        // init-capture makes a plain copy that the inner handler can capture in turn.
        dans_la_modale([&, reponse = reponse](wxDialog& dialogue) {
            auto& fiche = dynamic_cast<Fiche&>(dialogue);
            fiche.montrer_page("② Lignes facturées");
            premier<VirtualListCtrl>(fiche)->choisir(1);
            laisser_faire();
            presser(fiche, "Retirer");
            // Has to come after the sheet has read its lines and before the save, or there would
            // be no conflict to ask about.
            ajouter("Antenne", 3);
            dans_la_modale([reponse](wxDialog& boite) { presser(boite, reponse); });
            presser(fiche, "✓  Enregistrer");
            laisser_faire();
            fiche.Close();
        });
        Fiche(nullptr, db, id).montrer();
        EXPECT_THAT(abonnements_service::lignes(db, id), SizeIs(restent));
    }
}

TEST_F(FenetresDAbonnement, une_relance_notee_compte) {
    const auto id = abonner();
    const Date jour = Date::aujourdhui().plus_jours(-10);
    abonnements_facturation::facturer(db, {{id, jour}}, jour);
    dans_la_modale([&](wxDialog& suivi) {
        attendre([&] { return textes_coupes(suivi).empty(); });  // folded once the window has its size
        presser(suivi, "Actualiser");
        EXPECT_FALSE(nommes(suivi, "Envoyer le rappel...").at(0)->IsEnabled()) << "there is nobody to remind";
        // Records a reminder without sending one, so it works while the sending button is
        // disabled.
        presser(suivi, "Noter une relance");
        suivi.EndModal(wxID_CANCEL);
    });
    SuiviAbonnementsDialog(nullptr, db, SuiviAbonnementsDialog::A_RELANCER).ShowModal();
    EXPECT_EQ(db.table("rappels_abonnements").where("nature", "=", "RELANCE").count(), 1);
}

TEST_F(FenetresDAbonnement, options_et_grilles_s_enregistrent_telles_quelles) {
    db.insert("familles_articles", {{"code", "FORFAITS"}, {"libelle", "Forfaits"}});
    db.insert("articles", {{"code", "NET"}, {"designation", "Internet"}, {"famille_code", "FORFAITS"}, {"prix_vente_ht", 30000}});
    dans_la_modale([&](wxDialog& options) {
        auto* familles = premier<ui::CheckListBox>(options);
        familles->Check(0);
        repondre({wxYES});  // its articles leave the other lists
        presser(options, "Enregistrer");
    });
    EXPECT_EQ(OptionsAbonnementsDialog(nullptr, db).ShowModal(), wxID_OK);
    EXPECT_EQ(db.table("familles_articles").where("est_abonnement", "=", 1).count(), 1);
    EXPECT_EQ(db.table("bareme_durees_abonnements").count(), 0);  // nobody touched it
    EXPECT_EQ(abonnements_reglages::reglages(db), abonnements_reglages::valeurs_origine());

    dans_la_modale([&](wxDialog& grille) {
        presser(grille, "Proposer les prix");
        presser(grille, "Enregistrer");
    });
    EXPECT_TRUE(editer_grille(nullptr, db, "NET", "Internet"));
    // The price proposed for 12 months is twelve times the article's prix_vente_ht: 12 × 30000 =
    // 360000.
    EXPECT_EQ(abonnements_durees::prix_duree(db, "NET", {"MOIS", 12})->valeur, 360000);
}
