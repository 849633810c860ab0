// A physical count at the keyboard.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/tableau.h"
#include "services/postes/presence.h"
#include "services/postes/verrous.h"
#include "services/stock/mouvements_service.h"
#include "ui/stock/inventaire_impression.h"
#include "ui/stock/inventaire_lignes.h"
#include "ui/stock/saisie_inventaire.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Each test starts with 10 RIZ and 10 SEL in one depot. The unit cost, 0.004, is too small for two
// decimals, so a cost read back from the screen would come out as 0 and be noticed.
class SaisieInventaire : public TestInterface {
protected:
    static constexpr const char* D1 = "DEPOT-PRINCIPAL";

    SaisieInventaire() {
        for (const char* code : {"RIZ", "SEL"}) {
            db.insert("articles", {{"code", code}, {"designation", code}});
            mouvements_service::creer_entree(db, {code, D1, 10, 0.004});
        }
    }
    // Types into whatever has the focus and doesn't press Enter: the caller decides how the entry
    // is confirmed.
    static void ecrire(const char* texte) {
        for (const char* c = texte; *c; ++c) taper(*c);
        laisser_faire();
    }
    // Joins the static texts placed directly in the window, one to a line. Those nested in panels
    // are left out.
    static std::string etat(wxDialog& f) {
        std::string tout;
        for (wxWindow* enfant : f.GetChildren())
            if (dynamic_cast<wxStaticText*>(enfant)) tout += en_utf8(enfant->GetLabel()) + "\n";
        return tout;
    }
    static void attendre_lignes(wxDialog& f, int n) {
        attendre([&] { return etat(f).find(std::to_string(n) + " ligne(s)") != std::string::npos; });
    }
    /// Says yes to the question, and gives it.
    static std::string enregistrer(wxDialog& f) {
        // Three steps follow one another during the press: the question, its Yes, then the box
        // that says it is done. Each is prepared before the one that leads to it is closed, and
        // the press returns after them, so the text is complete when it is given back.
        std::string question;
        dans_la_modale([&](wxDialog& boite) {
            question = textes(boite);
            dans_la_modale([&](wxDialog& fait) { fait.EndModal(wxID_OK); });
            boite.EndModal(wxYES);
        });
        presser(f, "✓  Enregistrer");
        return question;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

// RIZ is counted 12 500, then 3 are sold before the count is saved, which must give 12 497: the
// sale is taken off the count, not forgotten. The one sold before Enter is not taken off, since
// the count is later than it. SEL was not counted, so it just goes from 10 to 7 and isn't named in
// the question.
TEST_F(SaisieInventaire, reference_entree_quantite_entree) {
    SaisieInventaireDialog saisie(nullptr, db, D1);
    std::string question;
    dans_la_modale([&](wxDialog& f) {
        ecrire("riz");
        taper(WXK_RETURN);
        ecrire("x");
        taper(WXK_RETURN);  // no number: nothing is counted 0
        attendre([&] { return etat(f).find("pas un nombre") != std::string::npos; });
        mouvements_service::creer_sortie(db, {.article_code = "RIZ", .depot_code = D1, .quantite = 1});  // before it, or after?
        ecrire("12 500");
        taper(WXK_RETURN);
        attendre_lignes(f, 1);
        // Sold once they were counted.
        for (const char* code : {"SEL", "RIZ"})
            mouvements_service::creer_sortie(db, {.article_code = code, .depot_code = D1, .quantite = 3});
        question = enregistrer(f);
    });
    EXPECT_EQ(saisie.ShowModal(), wxID_OK);
    EXPECT_THAT(question, HasSubstr("1 article(s) ont été vendus ou reçus pendant ce comptage : RIZ."));
    const auto riz = mouvements_service::etat_stock(db, "RIZ", D1);
    EXPECT_EQ(riz.quantite, 12'497);
    EXPECT_EQ(riz.prix_moyen, 0.004);  // shown as 0.00
    EXPECT_EQ(mouvements_service::etat_stock(db, "SEL", D1).quantite, 7);
}

TEST_F(SaisieInventaire, un_article_suivi_par_lot_se_compte_lot_par_lot) {
    db.insert("articles", {{"code", "LAIT"}, {"designation", "Lait"}, {"gere_lots", 1}});
    for (const char* lot : {"L1", "L2"})
        mouvements_service::creer_entree(db, {.article_code = "LAIT", .depot_code = D1, .quantite = 10, .lot_numero = lot});
    SaisieInventaireDialog saisie(nullptr, db, D1);
    dans_la_modale([&](wxDialog& f) {
        // The lots are counted in a window of their own, which opens when the article is confirmed
        // below, so what to do there is given first.
        dans_la_modale([&](wxDialog&) {
            ecrire("8");
            // Escape would lose the 8 already typed, hence a question. No keeps the window and its
            // entry: Enter then confirms 8 for L1, and 11 goes to L2.
            dans_la_modale([&](wxDialog& perdre) { perdre.EndModal(wxID_NO); });
            taper(WXK_ESCAPE);
            taper(WXK_RETURN);
            ecrire("11");
            taper(WXK_RETURN);
        });
        ecrire("lait");
        taper(WXK_RETURN);
        attendre([&] { return etat(f).find("Lots comptés : Lait") != std::string::npos; });
        // Cancelling the main window doesn't undo the lots, which are recorded by then. The window
        // therefore still returns wxID_OK.
        presser(f, "Annuler");
    });
    EXPECT_EQ(saisie.ShowModal(), wxID_OK) << "the lists show the stock again";
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "L1", D1), 8);
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "L2", D1), 11);
}

// Awa counts RIZ and SEL, loses the depot to Binta, and must keep her entries until she can save
// them. Binta has recorded SEL in the meantime, so the second attempt warns about SEL and not
// about RIZ.
TEST_F(SaisieInventaire, ce_qui_est_compte_attend_celui_qui_a_repris_le_depot) {
    presence().connecter(db, {.login = "awa"});
    Presence autre("autre");
    autre.connecter(db, {.login = "binta", .nom = "Binta"});
    SaisieInventaireDialog saisie(nullptr, db, D1);
    std::string dit;
    dans_la_modale([&](wxDialog& f) {
        ecrire("riz");
        taper(WXK_RETURN);
        ecrire("8");
        taper(WXK_RETURN);
        ecrire("sel");
        taper(WXK_RETURN);
        ecrire("7");
        taper(WXK_RETURN);
        attendre_lignes(f, 2);
        // The server was out of reach for so long that somebody else began.
        db.delete_from("verrous_documents", "piece_cle = ?", {D1});
        // Binta's session now holds the depot, so the first save is refused with her name and the
        // two lines stay in the window.
        verrous::prendre(db, Piece::INVENTAIRE, D1, {}, autre.session_id());
        dans_la_modale([&](wxDialog& boite) { dit = textes(boite), boite.EndModal(wxID_OK); });
        presser(f, "✓  Enregistrer");
        // Binta finds the same 7 SEL and records them, then frees the depot. Taking Awa's
        // difference of 3 off again would leave 4 instead of 7.
        inventaire_service::enregistrer(
            db, D1, {{.article_code = "SEL", .stock_montre = 10, .cout_montre = 0.004, .quantite = 7, .cout = 0.004}});
        verrous::liberer(db, Piece::INVENTAIRE, D1, autre.session_id());
        // Three boxes this time: the warning about SEL, the usual question, then the end. The
        // warning is added to the first refusal in dit, which is checked as a whole.
        dans_la_modale([&](wxDialog& boite) {
            dit += textes(boite);
            dans_la_modale([&](wxDialog& question) {
                dans_la_modale([&](wxDialog& fait) { fait.EndModal(wxID_OK); });
                question.EndModal(wxYES);
            });
            boite.EndModal(wxID_OK);
        });
        presser(f, "✓  Enregistrer");
    });
    EXPECT_EQ(saisie.ShowModal(), wxID_OK);
    EXPECT_THAT(dit, AllOf(HasSubstr("par Binta"), HasSubstr("SEL"), Not(HasSubstr("RIZ"))));
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", D1).quantite, 8);
    EXPECT_EQ(mouvements_service::etat_stock(db, "SEL", D1).quantite, 7) << "counted by two, missing once";
    // presence() was connected to the base of this test, so it must leave before that base goes.
    presence().quitter(db);
}

TEST_F(SaisieInventaire, on_compte_sans_connaitre_les_couts) {
    // This user may enter a count but not see costs. They must appear neither in the window nor in
    // the question, and the 0.004 must come through the save unchanged all the same.
    connecter("rose", {{"saisie_inventaire", {"LIST"}}});
    SaisieInventaireDialog saisie(nullptr, db, D1);
    std::string question;
    dans_la_modale([&](wxDialog& f) {
        EXPECT_THAT(textes(f), Not(HasSubstr("Coût total")));
        ecrire("riz");
        taper(WXK_RETURN);
        ecrire("12");
        taper(WXK_RETURN);
        attendre_lignes(f, 1);
        question = enregistrer(f);
    });
    EXPECT_EQ(saisie.ShowModal(), wxID_OK);
    EXPECT_THAT(question, AllOf(HasSubstr("RIZ : 10 → 12"), Not(HasSubstr("coût"))));
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", D1).prix_moyen, 0.004);
}

TEST_F(SaisieInventaire, des_colis_scannes_a_la_suite_s_ajoutent) {
    // One scan of 6182 means a sack of 5 RIZ, so three scans make 15. The scan of SEL then closes
    // the line of RIZ, and SEL keeps its 10, not being counted as 1.
    db.insert("conditionnements", {{"code", "SAC"}, {"libelle", "Sac"}, {"quantite_contenu", 5}, {"code_barre", "6182"}});
    db.update("articles", {{"conditionnement_vente_defaut", "SAC"}}, "code = ?", {"RIZ"});
    db.update("articles", {{"code_barre", "6183"}}, "code = ?", {"SEL"});
    SaisieInventaireDialog saisie(nullptr, db, D1);
    dans_la_modale([&](wxDialog& f) {
        for (const char* code : {"6182", "6182", "6182", "6183"}) scanner(code);  // the second one makes up the stock of now
        attendre_lignes(f, 1);
        enregistrer(f);
    });
    EXPECT_EQ(saisie.ShowModal(), wxID_OK);
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", D1).quantite, 15);
    EXPECT_EQ(mouvements_service::etat_stock(db, "SEL", D1).quantite, 10);
}

// Three articles without any stock and bought at 4200. The cost of CIMENT is not typed and becomes
// 4200; for DON a 0 is typed and must stay 0, not be taken for a missing cost.
TEST_F(SaisieInventaire, ce_que_le_depot_n_a_jamais_eu_vaut_son_prix_d_achat) {
    for (const char* code : {"CIMENT", "CLOU", "DON"})
        db.insert("articles", {{"code", code}, {"designation", code}, {"prix_achat_ht", 4200}});
    SaisieInventaireDialog saisie(nullptr, db, D1);
    dans_la_modale([&](wxDialog& f) {
        // Stops before confirming the quantity, so that the caller can either press Enter or move
        // on to the cost with Tab.
        const auto compter = [](const char* code, const char* quantite) {
            ecrire(code);
            taper(WXK_RETURN);
            ecrire(quantite);
        };
        compter("ciment", "300");
        taper(WXK_RETURN);
        // An empty quantity on an article without stock makes no line: two are awaited below, not
        // three.
        compter("clou", "");  // none was found
        taper(WXK_RETURN);
        compter("don", "5");
        taper(WXK_TAB);
        ecrire("0");
        taper(WXK_RETURN);
        attendre_lignes(f, 2);
        enregistrer(f);
    });
    EXPECT_EQ(saisie.ShowModal(), wxID_OK);
    EXPECT_EQ(mouvements_service::etat_stock(db, "CIMENT", D1).prix_moyen, 4200);
    EXPECT_EQ(mouvements_service::etat_stock(db, "DON", D1).prix_moyen, 0);
}

TEST_F(SaisieInventaire, une_ligne_cliquee_se_compte_aussitot) {
    SaisieInventaireDialog saisie(nullptr, db, D1);
    dans_la_modale([&](wxDialog& f) {
        auto* liste = premier<InventaireLignes>(f);
        for (const long ligne : {0, 1}) {  // the first quantity is not confirmed by Enter
            wxRect place;
            liste->GetItemRect(ligne, place);
            // Clicks 40 pixels into the row, at mid-height. The click on the second row is what
            // confirms the 7 typed in the first.
            cliquer(*liste, {place.x + 40, place.y + place.height / 2});
            ecrire("7");
        }
        // One line so far, as the second quantity is still being typed. Pressing the button
        // confirms that one too, and the question speaks of 2.
        attendre_lignes(f, 1);
        dans_la_modale([&](wxDialog& boite) {
            EXPECT_THAT(textes(boite), HasSubstr("2 ligne(s)"));
            boite.EndModal(wxNO);
        });
        presser(f, "✓  Enregistrer");
        f.EndModal(wxID_CANCEL);
    });
    saisie.ShowModal();
}

TEST_F(SaisieInventaire, une_feuille_de_comptage_ne_dit_rien_du_stock) {
    const auto articles = inventaire_service::lister(db, D1);
    // With false the counter sees no stock figure, just an empty cell to write in; with true a
    // fourth value gives the 10 expected.
    EXPECT_THAT(tableau_inventaire(ModeInventaire::COMPTAGE, articles, false).lignes.front().valeurs,
                ElementsAre("RIZ", "RIZ", ""));
    EXPECT_EQ(tableau_inventaire(ModeInventaire::COMPTAGE, articles, true).lignes.front().valeurs[3], 10.0);
    const auto valorise =
        tableau_inventaire(ModeInventaire::VALORISE, {{.article_code = "A", .stock = 3, .cout = 411522.5}}, false);
    EXPECT_THAT(valorise.lignes.front().valeurs, ElementsAre("A", "", "—", 3.0, 411522.5, 1234567.5));
    EXPECT_THAT(valorise.totaux, ElementsAre("TOTAL", "1 article(s)", "", 3.0, "", 1234567.5));
}
