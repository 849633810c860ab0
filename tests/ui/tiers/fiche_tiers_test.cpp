/*
 * Runs the customer sheet against a real database and checks what it writes, what it leaves alone
 * and what it says the customer owes. Discounts are typed on a page of the sheet but reach the
 * database only when the whole sheet is saved, so several tests change the tables behind an open
 * sheet to play another workstation. The others read the figures and documents while the sheet is
 * open and then leave without saving. Customer GP is the subject throughout, and unpaid invoices
 * of 1000 each give totals that are easy to follow.
 */
#include "ui/tiers/fiche_tiers.h"

#include "aide/societe_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "modules/modeles.h"
#include "ui/documents/onglet_documents.h"
#include "ui/outils/cartes.h"
#include "ui/outils/fiche_champs.h"
#include "ui/tiers/compte_tiers.h"
#include "ui/tiers/remises_client.h"

using testing::Contains, testing::ElementsAre, testing::IsEmpty, testing::StartsWith;

namespace {

class Client : public FicheClient {
public:
    using FicheClient::champ, FicheClient::FicheClient, FicheClient::montrer_page;
};

class FichesTiers : public TestInterface {
protected:
    FichesTiers() {
        connecter("admin");
        db.insert("clients", {{"code", "GP"}, {"raison_sociale", "Garage du Port"}, {"delai_paiement", 0}});
        db.insert("familles_articles", {{"code", "EPI"}, {"libelle", "Épicerie"}});
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz parfumé"}, {"famille_code", "EPI"}});
        db.insert("articles", {{"code", "HUILE"}, {"designation", "Huile"}});
    }
    // Reads the row again at each call, so it shows the current state. It expects a customer with
    // code GP: a test that renames it must put the code back before using this or ouvrir.
    Row client() { return *db.fetch_one("SELECT * FROM clients WHERE code = 'GP'"); }
    IssueFiche ouvrir(const std::function<void(Client&)>& agir, Parcours parcours = {}) {
        Client fiche(nullptr, db, client()["id"], std::move(parcours));
        dans_la_modale([&](wxDialog&) { agir(fiche); });
        return fiche.montrer();
    }
    // The numbers start again at F0, so a second call in the same test would repeat them. Each
    // invoice is wholly unpaid, hence 45 of them make 45 000 due.
    void factures(int n, const std::string& jour) {
        for (int i = 0; i < n; ++i)
            db.insert("entetes_documents", {{"numero", "F" + std::to_string(i)},
                                            {"type_document", "FACTURE_VENTE"},
                                            {"statut", "VALIDE"},
                                            {"sens", "VENTE"},
                                            {"tiers_type", "CLIENT"},
                                            {"tiers_id", client()["id"]},
                                            {"tiers_nom", "Garage du Port"},
                                            {"date_document", jour},
                                            {"total_ttc", 1000},
                                            {"montant_restant", 1000}});
    }
    // Hides the inherited function of the same name: this one returns a list of labels, from
    // direct children only and in their order, hidden ones included. That is why front() gives the
    // first line of a banner.
    static std::vector<std::string> textes(wxWindow& fenetre) {
        std::vector<std::string> lus;
        for (wxWindow* enfant : fenetre.GetChildren()) lus.push_back(en_utf8(enfant->GetLabel()));
        return lus;
    }
    /// Article, rate.
    std::vector<std::string> remises() {
        // A line reads "GP RIZ 5": the customer code comes first, so a rename shows as well.
        // Sorting by article lets the tests compare in a fixed order.
        std::vector<std::string> lues;
        for (const Row& r : db.fetch_all("SELECT * FROM remises_clients_articles ORDER BY article_code"))
            lues.push_back(r.texte("client_code") + " " + r.texte("article_code") + " " + r.texte("taux_remise"));
        return lues;
    }
    /// Types a rate for the article that a few letters find.
    static void remiser(Client& fiche, const char* article, const char* taux) {
        fiche.montrer_page("⑤ Remises");
        auto* page = premier<RemisesClient>(fiche);
        auto* recherche = premier<ui::SearchCtrl>(*page);
        recherche->SetFocus();
        recherche->mettre(article);
        taper(WXK_RETURN);
        // Enter in the search moves the focus to the rate of the article found, so the field is
        // taken from the focus. If it is not a text field, ASSERT leaves this helper only, and the
        // calling test goes on.
        auto* saisie = dynamic_cast<ui::TextCtrl*>(wxWindow::FindFocus());
        ASSERT_TRUE(saisie);
        saisie->mettre(taux);
        // Enter hands the rate to the page; nothing is written until the sheet is saved.
        taper(WXK_RETURN);
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

TEST_F(FichesTiers, les_remises_s_ecrivent_avec_la_fiche_ou_pas_du_tout) {
    ouvrir([](Client& fiche) {
        remiser(fiche, "riz", "5");
        // The code changes in the same save as the new discount, which must be stored under GARAGE
        // and not under the old code.
        fiche.champ("code").mettre("GARAGE");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_THAT(remises(), ElementsAre("GARAGE RIZ 5"));
    // The code is put back because the helpers look the customer up as GP. The discount follows
    // the rename inside the database.
    db.execute("UPDATE clients SET code = 'GP' WHERE code = 'GARAGE'");
    EXPECT_THAT(remises(), ElementsAre("GP RIZ 5"));

    // The article goes while the sheet is open: neither the phone nor the discounts are written.
    ouvrir([&](Client& fiche) {
        // The comma makes the page open before its list is counted; the discount saved earlier
        // must be loaded there.
        EXPECT_EQ((fiche.montrer_page("⑤ Remises"), premier<VirtualListCtrl>(*premier<RemisesClient>(fiche))->GetItemCount()), 1);
        remiser(fiche, "huile", "12,5");
        fiche.champ("telephone1").mettre("077");
        // The rate typed for HUILE can no longer be written. The save fails as a whole: the phone
        // number is not kept either, and the sheet stays open with the entries.
        db.execute("DELETE FROM articles WHERE code = 'HUILE'");
        dans_la_modale([](wxDialog& refus) { refus.EndModal(wxID_OK); });
        taper('S', wxMOD_CONTROL);
        laisser_faire();
        EXPECT_TRUE(fiche.IsShown());
        fiche.EndModal(wxID_CANCEL);
    });
    EXPECT_THAT(remises(), ElementsAre("GP RIZ 5"));
    EXPECT_TRUE(client().est_vide("telephone1"));
}

TEST_F(FichesTiers, les_remises_d_un_autre_poste_restent_et_la_meme_ne_se_remplace_pas_sans_demander) {
    db.insert("articles", {{"code", "SEL"}, {"designation", "Sel"}});
    // The same conflict is played twice, once for each answer, with the rate expected for RIZ: 9
    // keeps the other workstation's, 5 puts in the one typed here.
    for (const auto& [reponse, riz] : {std::pair("Garder la sienne", "GP RIZ 9"), {"Mettre ma saisie à la place", "GP RIZ 5"}}) {
        db.execute("DELETE FROM remises_clients_articles");
        // Writes straight to the table, as another workstation would. The old row goes first so
        // that an article never has two rates.
        const auto accorder = [&](const char* article, int taux) {
            db.execute("DELETE FROM remises_clients_articles WHERE article_code = ?", {article});
            db.insert("remises_clients_articles", {{"client_code", "GP"}, {"article_code", article}, {"taux_remise", taux}});
        };
        accorder("RIZ", 3);
        accorder("SEL", 1);
        // Before C++20 a lambda cannot capture a structured binding, so the answer is copied into
        // a variable of its own.
        ouvrir([&, reponse = reponse](Client& fiche) {
            remiser(fiche, "riz", "5");
            // The sheet opened with RIZ at 3 and SEL at 1. Only RIZ was changed on both sides, so
            // only RIZ raises a question. HUILE, added elsewhere, stays, and SEL, deleted
            // elsewhere, is not brought back.
            accorder("HUILE", 7);
            accorder("RIZ", 9);
            db.execute("DELETE FROM remises_clients_articles WHERE article_code = 'SEL'");
            dans_la_modale([reponse](wxDialog& boite) {
                const std::string dit = TestInterface::textes(boite);
                EXPECT_THAT(dit, testing::HasSubstr("Article : Riz parfumé, Taux de remise : 9"));
                EXPECT_THAT(dit, testing::Not(testing::HasSubstr("Huile")));
                presser(boite, reponse);
            });
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_THAT(remises(), ElementsAre("GP HUILE 7", riz));
    }
}

TEST_F(FichesTiers, supprimes_ailleurs_se_recreent_avec_les_remises_que_personne_n_a_regardees) {
    db.insert("remises_clients_articles", {{"client_code", "GP"}, {"article_code", "RIZ"}, {"taux_remise", 5}});
    ouvrir([&](Client& fiche) {
        fiche.champ("telephone1").mettre("077");
        // The discounts go before the customer they refer to. The discount page was never opened,
        // so the rate that comes back must have been read by the sheet before this deletion.
        for (const char* table : {"remises_clients_articles", "clients"}) db.execute("DELETE FROM " + std::string(table));
        dans_la_modale([](wxDialog& boite) { presser(boite, "La créer de nouveau"); });
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(client().texte("telephone1"), "077");
    EXPECT_THAT(remises(), ElementsAre("GP RIZ 5"));
}

TEST_F(FichesTiers, la_correction_d_un_telephone_ne_touche_rien_d_autre) {
    Row attendu = client();
    factures(1, aujourdhui());
    ouvrir([](Client& fiche) {
        // Visiting the pages must not alter anything: a field that rewrote its value while loading
        // would show up in the comparison of the whole row.
        for (const char* page : {"③ Commercial", "④ Compte", "⑤ Remises", "⑥ Documents"}) fiche.montrer_page(page);
        fiche.champ("telephone1").mettre("077 12 34 56");
        taper('S', wxMOD_CONTROL);
    });
    Row lu = client();
    // The modification date is taken from the row just read, as it cannot be known beforehand. Any
    // other difference besides the phone fails the test.
    attendu.mettre("telephone1", "077 12 34 56").mettre("date_modification", lu["date_modification"]);
    EXPECT_EQ(lu, attendu);
}

TEST_F(FichesTiers, dit_d_abord_ce_que_le_client_doit_et_depuis_quand) {
    factures(45, "2026-01-05");
    ouvrir([](Client& fiche) {
        // 45 invoices of 1000 make 45 000. The expected text has a narrow space between thousands
        // and a no-break space before the currency, so ordinary spaces would not match.
        EXPECT_EQ(textes(*premier<BandeauDu>(fiche)).front(), "Doit 45\u202F000\u00A0FCFA depuis le 05/01/2026");
        fiche.montrer_page("④ Compte");
        EXPECT_EQ(premier<ui::KpiCard>(fiche)->indicateur().valeur, "45\u202F000\u00A0FCFA");
        EXPECT_THAT(textes_coupes(fiche), IsEmpty());

        fiche.montrer_page("⑥ Documents");
        auto* onglet = premier<OngletDocuments>(fiche);
        presser(*onglet, "Dernière page");
        // The last page holds what remains after the first 40 documents, numbers 41 to 45.
        EXPECT_EQ(premier<VirtualListCtrl>(*onglet)->GetItemCount(), 5);
        EXPECT_THAT(textes(*onglet), Contains(StartsWith("Documents 41 à 45 sur 45,")));
        fiche.EndModal(wxID_CANCEL);
    });
}

TEST_F(FichesTiers, le_client_suivant_montre_ses_propres_chiffres) {
    factures(2, aujourdhui());
    // Gives the sheet its neighbours: n rows from position debut. The descending order puts GP at
    // position 0, ahead of the other customer in the walk, which the fixture does not insert
    // itself.
    const auto lire = [&](std::int64_t debut, std::int64_t n) {
        return db.fetch_all("SELECT * FROM clients ORDER BY code DESC", {}, {n, debut});
    };
    ouvrir(
        [](Client& fiche) {
            auto* bandeau = premier<BandeauDu>(fiche);
            fiche.montrer_page("④ Compte");
            // Alt+Right goes to the next customer and Alt+Left comes back. The banner pointer
            // taken before the move is read after it, so the sheet has to refill its controls
            // rather than rebuild them.
            taper(WXK_RIGHT, wxMOD_ALT);
            laisser_faire();
            EXPECT_EQ(textes(*bandeau).front(), "Ne doit rien");
            EXPECT_EQ(premier<ui::KpiCard>(fiche)->indicateur().valeur, "0\u00A0FCFA");
            // With nothing due, the button to the documents is hidden.
            EXPECT_FALSE(nommes(fiche, "Voir les documents").front()->IsShown());
            taper(WXK_LEFT, wxMOD_ALT);
            laisser_faire();
            EXPECT_EQ(premier<ui::KpiCard>(fiche)->indicateur().valeur, "2\u202F000\u00A0FCFA");
            dans_la_modale([](wxDialog& documents) {
                EXPECT_EQ(premier<VirtualListCtrl>(documents)->GetItemCount(), 2);
                documents.EndModal(wxID_CANCEL);
            });
            presser(fiche, "Voir les documents");
            fiche.EndModal(wxID_CANCEL);
        },
        {{lire, 2}, 0});
}

TEST_F(FichesTiers, ses_documents_se_filtrent_par_ce_qui_reste_a_payer) {
    factures(4, aujourdhui());
    // The four invoices become four cases: F0 owes less than a cent and counts as paid, F1 is
    // partly paid, F2 is untouched and F3 is a credit note.
    db.execute("UPDATE entetes_documents SET montant_restant = 0.004 WHERE numero = 'F0'");
    db.execute("UPDATE entetes_documents SET montant_restant = 400, montant_regle = 600 WHERE numero = 'F1'");
    db.execute("UPDATE entetes_documents SET type_document = 'AVOIR_FINANCIER' WHERE numero = 'F3'");
    ouvrir([&](Client& fiche) {
        dans_la_modale([](wxDialog& documents) {
            auto* liste = premier<VirtualListCtrl>(documents);
            EXPECT_THAT(en_utf8(liste->GetItemText(0, 3)), testing::HasSubstr("-1")) << "a credit note takes its amount back";
            ui::Choice* etat = nullptr;
            // The right list is the one that accepts "Impayé". The search itself changes the
            // selection, which does no harm since the loop below chooses a value each time,
            // starting with "Tous".
            for (wxWindow* champ : premier<ui::Choice>(documents)->GetParent()->GetChildren())
                if (auto* choix = dynamic_cast<ui::Choice*>(champ); choix && choix->mettre("Impayé")) etat = choix;
            ASSERT_TRUE(etat);
            std::vector<int> nombres;
            for (const char* choisi : {"Tous", "Réglé", "Partiel", "Impayé"}) {
                etat->mettre(choisi);
                // The choice is set by code, so the event is sent by hand for the list to be
                // filtered.
                wxCommandEvent e(wxEVT_CHOICE, etat->GetId());
                etat->ProcessWindowEvent(e);
                nombres.push_back(liste->GetItemCount());
            }
            // All four, then F0 as paid, F1 as partly paid, and F2 with the credit note F3 as
            // unpaid.
            EXPECT_THAT(nombres, ElementsAre(4, 1, 1, 2));
            documents.EndModal(wxID_CANCEL);
        });
        presser(fiche, "Interroger");
        fiche.EndModal(wxID_CANCEL);
    });
}
