/*
 * Plays a user at the article sheet, from creation to deletion, and checks both what the sheet
 * shows and what reaches the database. Each test goes through ouvrir, which builds the sheet, arms
 * the function that acts on it and shows it until it closes; the results are then read with lire
 * or plain SQL. The tests share the families and the articles RIZ and SEL set up by the fixture,
 * and many of them rest on how those two differ. Keystrokes go to whatever has the focus, so
 * typing without choosing a field also checks where the sheet has put the cursor.
 */
#include "ui/articles/article_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/tarification/tarifs_service.h"
#include "ui/outils/fiche_champs.h"

#include <wx/simplebook.h>

namespace {

// Opens the members that the tests need and adds shortcuts to read a field as text and to change
// it with its event.
class Article : public ArticleDialog {
public:
    using ArticleDialog::ArticleDialog, ArticleDialog::champ, ArticleDialog::montrer_page;
    std::string valeur(const char* colonne) { return champ(colonne).valeur().texte(); }
    /// As the user picks or types it.
    void saisir(const char* colonne, const Value& valeur) {
        champ(colonne).mettre(valeur);
        wxWindow* controle = champ(colonne).controle();
        // Setting a value by code does not make wxWidgets send the control's event, so it is sent
        // here, or what depends on the field, such as the units that follow the family, would not
        // react. A control that is not a check box gets the choice event, text fields included.
        wxCommandEvent change(dynamic_cast<wxCheckBox*>(controle) ? wxEVT_CHECKBOX : wxEVT_CHOICE, controle->GetId());
        controle->ProcessWindowEvent(change);
    }
};

class Articles : public TestInterface {
protected:
    // Two families that differ on purpose: DIV gives little more than an account, while VIV also
    // brings a reference root, a margin of 20, the unit KG and a sales tax. RIZ belongs to VIV and
    // costs 500; SEL has no family but a margin of its own, 25. References and bar codes are
    // generated, so a new sheet starts with both proposed.
    Articles() {
        const ActeLibre acte;
        EXPECT_TRUE(
            societe_model::options(db).mettre({{"generation_auto_ref_article", 1}, {"generation_auto_code_barres", 1}}).save());
        db.insert("familles_articles", {{"code", "DIV"}, {"libelle", "Produits divers"}, {"compte_vente", "701"}});
        db.insert("familles_articles", {{"code", "VIV"},
                                        {"libelle", "Vivres"},
                                        {"racine_reference", "VIV-"},
                                        {"taux_marge_defaut", 20},
                                        {"unite_vente_defaut_code", "KG"},
                                        {"compte_vente", "7011"}});
        db.insert("taxes_familles", {{"famille_code", "VIV"}, {"taxe_code", "TVA18"}, {"s_applique_achat", 0}});
        db.insert("types_tarifs", {{"code", "TTC"}, {"libelle", "Boutique"}, {"est_ttc", 1}});
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}, {"famille_code", "VIV"}, {"prix_achat_ht", 500}});
        db.insert("articles", {{"code", "SEL"}, {"designation", "Sel"}, {"taux_marge", 25}});
    }
    Value cle(const char* code) { return db.fetch_scalar("SELECT id FROM articles WHERE code = ?", {code}); }
    // An article that does not exist reads as empty text, which the tests use to show that a
    // refused save wrote nothing. The column name is joined into the SQL and must be a name
    // written in the test; the code is bound as a parameter.
    std::string lire(const char* colonne, const char* code) {
        return db.fetch_scalar("SELECT " + std::string(colonne) + " FROM articles WHERE code = ?", {code}).texte();
    }
    // An empty key opens a new article, and parcours gives the neighbours to browse or the values
    // to start from. The handler holds fiche and agir by reference, which is sound because montrer
    // returns before either goes away. The action must close the sheet, by a save that succeeds,
    // Escape or EndModal.
    IssueFiche ouvrir(const Value& cle, const std::function<void(Article&)>& agir, Parcours parcours = {}) {
        Article fiche(nullptr, db, cle, std::move(parcours));
        dans_la_modale([&](wxDialog&) { agir(fiche); });
        return fiche.montrer();
    }
    static void enregistrer() { taper('S', wxMOD_CONTROL); }

    // Must stay above db, which refers into it; the constructor body inserts through db.
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

// A new article takes what its family defines, and takes it again when another family is picked:
// DIV first with PCS, then VIV with its reference root and KG. Margin, account and tax are checked
// after the save.
TEST_F(Articles, naissent_de_leur_famille) {
    std::string code;
    ouvrir({}, [&](Article& fiche) {
        EXPECT_EQ(fiche.valeur("famille_code"), "DIV");
        EXPECT_EQ(fiche.valeur("unite_vente_code"), "PCS");
        fiche.saisir("famille_code", "VIV");
        // Kept outside the sheet, because the generated code is the only way to find the article
        // once the sheet has closed.
        code = fiche.valeur("code");
        EXPECT_TRUE(code.starts_with("VIV-")) << code;
        EXPECT_EQ(fiche.valeur("unite_vente_code"), "KG");
        fiche.champ("designation").mettre("Mil");
        fiche.montrer_page("③ Prix & Remises");
        ui::TextCtrl* ttc = nullptr;  // the only price to type in the grid
        // The labels and the price fields share a parent, so the editable text control among its
        // children is the one to type in.
        for (wxWindow* champ : nommes(fiche, "Prix TTC (FCFA)").at(0)->GetParent()->GetChildren())
            if (auto* texte = dynamic_cast<ui::TextCtrl*>(champ); texte && texte->IsEditable()) ttc = texte;
        ttc->SetValue(en_wx("1 180"));
        enregistrer();
    });
    EXPECT_EQ(lire("taux_marge", code.c_str()), "20");
    EXPECT_EQ(lire("compte_vente", code.c_str()), "7011");
    // The bar code was not typed, so a value here comes from the automatic numbering.
    EXPECT_NE(lire("code_barre", code.c_str()), "");
    EXPECT_EQ(db.fetch_scalar("SELECT prix_ttc FROM tarifs_articles WHERE code_article = ?", {code}), Value(1180));
    // The article gets its own copy of the family's tax, with the flags kept: it applies to sales
    // and not to purchases.
    const auto taxe = db.fetch_one("SELECT * FROM taxes_articles WHERE article_code = ?", {code});
    ASSERT_TRUE(taxe);
    EXPECT_TRUE(taxe->vrai("s_applique_vente") && !taxe->vrai("s_applique_achat"));
}

// The purchase unit follows the sale unit, whether the family or the user changes it. The second
// half checks that this still holds after browsing from an article whose two units differ.
TEST_F(Articles, s_achetent_dans_l_unite_ou_ils_se_vendent) {
    ouvrir({}, [&](Article& fiche) {
        fiche.saisir("famille_code", "VIV");
        EXPECT_EQ(fiche.valeur("unite_achat_code"), "KG") << "by its family";
        fiche.saisir("unite_vente_code", "M");
        EXPECT_EQ(fiche.valeur("unite_achat_code"), "M") << "by hand";
        fiche.EndModal(wxID_CANCEL);
    });
    // RIZ is bought by the carton of 12 and sold by the piece, so its units are independent. SEL
    // has the same unit on both sides, so its units should move together.
    db.execute(
        "UPDATE articles SET unite_vente_code = 'PCS', unite_achat_code = 'CRT', coefficient_conversion = 12 WHERE code = 'RIZ'");
    db.execute("UPDATE articles SET unite_vente_code = 'KG', unite_achat_code = 'KG' WHERE code = 'SEL'");
    ouvrir(cle("RIZ"),
           [&](Article& fiche) {
               fiche.montrer_page("② Stock & Dépôt");
               EXPECT_THAT(textes(fiche), testing::HasSubstr("1 Carton = 12 Pièce"));
               // By code, RIZ is at position 0 and SEL comes next. The carton text of RIZ must go,
               // and so must its separate units: changing the sale unit of SEL to M has to take
               // the purchase unit along.
               taper(WXK_RIGHT, wxMOD_ALT);
               EXPECT_EQ(fiche.valeur("code"), "SEL");
               EXPECT_THAT(textes(fiche), testing::Not(testing::HasSubstr("1 Carton")));
               fiche.saisir("unite_vente_code", "M");
               EXPECT_EQ(fiche.valeur("unite_achat_code"), "M");
               fiche.EndModal(wxID_CANCEL);
           },
           {.fiches = {[&](auto, auto) { return db.fetch_all("SELECT * FROM articles ORDER BY code"); }, 2}, .position = 0});
}

// A missing price stops the first save with a warning, but does not forbid it: a second save with
// the price still empty creates the article.
TEST_F(Articles, sans_prix_le_disent_avant_de_se_vendre_zero) {
    const auto issue = ouvrir({}, [&](Article& fiche) {
        fiche.champ("code").mettre("SAVON");
        fiche.champ("designation").mettre("Savon");
        fiche.saisir("famille_code", "VIV");
        enregistrer();
        EXPECT_EQ(lire("code", "SAVON"), "");
        EXPECT_EQ(wxWindow::FindFocus(), fiche.champ("prix_vente_ht").controle());
        EXPECT_THAT(textes(fiche), testing::HasSubstr("se vendra 0"));
        // Typed without choosing a field, so the digits land in the price only because the refusal
        // moved the focus there. With the 18 % tax, 350 × 1.18 = 413.
        for (const char chiffre : std::string("350")) taper(chiffre);
        EXPECT_THAT(textes(fiche), testing::HasSubstr("Le client paie 413"));
        fiche.champ("prix_vente_ht").mettre({});
        enregistrer();
    });
    EXPECT_EQ(issue, IssueFiche::CREEE);
    EXPECT_EQ(lire("code", "SAVON"), "SAVON");
}

// When the default tariff includes taxes, the price field holds what the customer pays. The sheet
// must then keep the article's price without tax and the tariff row in step.
TEST_F(Articles, se_vendent_au_prix_que_l_on_tape) {
    db.execute("UPDATE types_tarifs SET est_defaut = 1");  // with taxes
    // Gives the price the customer is asked, after checking that the article's own price leads to
    // the same one: 1271.19 × 1.18 = 1500.0042, rounded to 1500.
    const auto demande = [&](const char* code) {
        const double ht = db.fetch_scalar("SELECT prix_vente_ht FROM articles WHERE code = ?", {code}).reel();
        const auto prix = tarifs_service::prix_vente(db, code, {.ht = ht, .coefficient_ttc = 1.18});
        EXPECT_EQ(arrondi(ht * 1.18, 2), prix.ttc(1.18));
        return prix.ttc(1.18);
    };
    ouvrir({}, [&](Article& fiche) {
        fiche.champ("code").mettre("SAVON");
        fiche.champ("designation").mettre("Savon");
        fiche.champ("prix_vente_ht").mettre(1500);
        // The typed price already includes the tax, so there is no second figure to announce.
        EXPECT_THAT(textes(fiche), testing::Not(testing::HasSubstr("Le client paie")));
        enregistrer();
    });
    EXPECT_EQ(demande("SAVON"), 1500);
    // 1500 / 1.18 = 1271.186, kept to two decimals.
    EXPECT_EQ(db.fetch_scalar("SELECT prix_ht FROM tarifs_articles WHERE code_article = 'SAVON'"), Value(1271.19));

    // Two ways to reach the same 1600 in the field. For SEL it is worked out from the article:
    // 1356 × 1.18 = 1600.08, shown as 1600. For SAVON it is read from the tariff row, although the
    // article itself still holds 1271.19.
    db.execute("UPDATE articles SET prix_vente_ht = 1356 WHERE code = 'SEL'");
    db.execute("UPDATE tarifs_articles SET prix_ttc = 1600 WHERE code_article = 'SAVON'");
    for (const char* code : {"SEL", "SAVON"}) {
        ouvrir(cle(code), [&](Article& fiche) {
            EXPECT_EQ(fiche.champ("prix_vente_ht").valeur(), Value(1600)) << code;
            fiche.champ("prix_vente_ht").mettre(1500);
            enregistrer();
        });
        EXPECT_EQ(demande(code), 1500) << code;
    }
    ouvrir(cle("SEL"), [&](Article& fiche) {  // typed, and thought better of
        auto& prix = dynamic_cast<wxTextCtrl&>(*fiche.champ("prix_vente_ht").controle());
        const wxString avant = prix.GetValue();
        // The text ends as it began, so the price must not be worked out again from what is shown;
        // only the name changes.
        prix.SetValue(en_wx("900"));
        prix.SetValue(avant);
        fiche.champ("designation").mettre("Sel fin");
        enregistrer();
    });
    EXPECT_EQ(demande("SEL"), 1500);
}

// The tax shown depends on the article: the family of RIZ sets its own rate of 10, so 1000 becomes
// 1100, while SEL has no family and falls back on 18 %, so 1180. Browsing from one to the other
// must change the rate.
TEST_F(Articles, disent_la_taxe_de_leur_famille) {
    db.execute("UPDATE taxes_familles SET taux_personnalise = 10");
    db.execute("UPDATE articles SET prix_vente_ht = 1000");
    const auto lignes = db.fetch_all("SELECT id FROM articles ORDER BY code");  // RIZ, SEL
    // Gives up to n rows from debut, as the browser asks for them. The end is held to the number
    // of rows: with two rows, debut 1 and n 5 give min(6, 2) = 2, so one row. debut itself must
    // not go past the end.
    const auto page = [&](std::int64_t debut, std::int64_t n) {
        return std::vector<Row>(lignes.begin() + debut, lignes.begin() + std::min(debut + n, std::ssize(lignes)));
    };
    ouvrir(cle("RIZ"),
           [&](Article& fiche) {
               fiche.montrer_page("③ Prix & Remises");
               // The thousands are grouped with a narrow no-break space, so an ordinary space
               // would not match.
               EXPECT_THAT(textes(fiche), testing::HasSubstr("Le client paie 1\u202F100"));
               taper(WXK_RIGHT, wxMOD_ALT);
               EXPECT_THAT(textes(fiche), testing::HasSubstr("Le client paie 1\u202F180"));
               fiche.montrer_page("⑤ Taxes");
               EXPECT_THAT(textes(fiche), testing::HasSubstr("En attendant, TVA 18"));
               taper(WXK_ESCAPE);
           },
           {{page, std::ssize(lignes)}, 0});
}

// An article that may not be sold below zero asks for its opening stock on creation, unless a
// purchase explains where the stock will come from.
TEST_F(Articles, demandent_leur_stock_tant_qu_aucun_achat_ne_l_apporte) {
    db.execute("UPDATE familles_articles SET vendre_en_negatif = 0");
    // Creates an article the way a hurried user would, saving again and again and typing where the
    // cursor lands. The first save stops on the missing price; when demande is true, the second
    // stops on the stock and the third on the purchase price. When it is false, the second save
    // already creates the article.
    const auto creer = [&](const char* code, bool demande, const Row& debut = {}) {
        ouvrir({},
               [&](Article& fiche) {
                   fiche.champ("code").mettre(code);
                   fiche.champ("designation").mettre(code);
                   enregistrer();
                   for (const char chiffre : std::string("350")) taper(chiffre);
                   enregistrer();
                   if (!demande) return;
                   // Stopping on the stock must not have written the article.
                   EXPECT_EQ(lire("code", code), "");
                   EXPECT_EQ(wxWindow::FindFocus(), fiche.champ("stock_initial").controle());
                   for (const char chiffre : std::string("12")) taper(chiffre);
                   enregistrer();
                   EXPECT_EQ(wxWindow::FindFocus(), fiche.champ("prix_achat_ht").controle()) << "else all of it is margin";
                   for (const char chiffre : std::string("200")) taper(chiffre);
                   enregistrer();
               },
               {.debut = debut});
        // Checks that the chain of saves really ended in a creation, with or without the
        // questions.
        EXPECT_EQ(lire("code", code), code);
    };
    creer("SAVON", true);
    // The 12 typed in the sheet has become real stock.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'SAVON'"), Value(12));
    const auto acheter = [&](const char* numero, const std::string& date) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", "FACTURE_ACHAT"},
                                        {"sens", "ACHAT"},
                                        {"tiers_type", "FOURNISSEUR"},
                                        {"tiers_id", 1},
                                        {"tiers_nom", "Grossiste"},
                                        {"date_document", date}});
    };
    // A purchase dated today does not silence the question by itself; for MIEL it is the opening
    // stock of 0 handed to the sheet that does.
    acheter("FAC-2", aujourdhui());
    creer("HUILE", true);                          // on the shelf before that
    creer("MIEL", false, {{"stock_initial", 0}});  // made on the purchase that brings it
    // With a purchase from an earlier day on record, a new article is no longer asked for its
    // stock.
    acheter("FAC-1", "2026-01-05");
    creer("THE", false);
}

// Wherever the cursor is, a scan must go to the bar code and not into the field under it. It
// replaces a code that was merely proposed, but not one that came with the sheet or is already
// recorded.
TEST_F(Articles, un_scan_va_au_code_barre_et_garde_le_nom) {
    const auto scanner_sur = [&](const char* colonne, Article& fiche) {
        fiche.champ(colonne).controle()->SetFocus();
        // Everything is selected first, so that a scan leaking into the field would wipe its
        // content and be noticed.
        dynamic_cast<wxTextCtrl&>(*fiche.champ(colonne).controle()).SelectAll();
        scanner("3017620422003");
    };
    ouvrir({}, [&](Article& fiche) {
        EXPECT_NE(fiche.champ("code_barre").valeur().texte(), "") << "one is proposed, for what has none";
        scanner_sur("designation", fiche);
        EXPECT_EQ(fiche.champ("code_barre").valeur(), Value("3017620422003"));
        EXPECT_EQ(fiche.champ("designation").valeur().texte(), "");
        EXPECT_EQ(wxWindow::FindFocus(), fiche.champ("designation").controle());
        // Emptied, and the focus put on a choice instead of a text field: the scan must still find
        // the bar code.
        fiche.champ("code_barre").mettre("");
        fiche.champ("famille_code").controle()->SetFocus();
        scanner("3017620422010");
        EXPECT_EQ(fiche.champ("code_barre").valeur(), Value("3017620422010")) << "and nothing is saved";
        fiche.montrer_page("③ Prix & Remises");
        fiche.champ("prix_vente_ht").mettre("");
        scanner_sur("prix_vente_ht", fiche);
        EXPECT_EQ(fiche.champ("prix_vente_ht").valeur().reel(), 0) << "never a price of billions";
        EXPECT_NE(textes(fiche).find("Un article vient d'être scanné ici"), std::string::npos) << "and the field says why";
        fiche.EndModal(wxID_CANCEL);
    });
    // The sheet opens with the code ending in 010 as a starting value. Scanning the one ending in
    // 003 leaves it alone, unlike the proposed code above, and asks to save first.
    ouvrir({},
           [&](Article& fiche) {  // scanned in the list, which found nothing
               scanner_sur("designation", fiche);
               EXPECT_EQ(fiche.champ("code_barre").valeur(), Value("3017620422010")) << "the next article never takes its place";
               EXPECT_NE(textes(fiche).find("Enregistrez cette fiche"), std::string::npos);
               fiche.EndModal(wxID_CANCEL);
           },
           {.debut = {{"code_barre", "3017620422010"}}});
    // On a recorded article the scan changes neither the name nor the code 6181.
    db.execute("UPDATE articles SET code_barre = '6181' WHERE code = 'RIZ'");
    ouvrir(cle("RIZ"), [&](Article& fiche) {
        const std::string nom = fiche.champ("designation").valeur().texte();
        scanner_sur("designation", fiche);
        EXPECT_EQ(fiche.champ("designation").valeur(), Value(nom));
        EXPECT_EQ(fiche.champ("code_barre").valeur(), Value("6181"));
        taper(WXK_ESCAPE);
    });
}

// A slow scan, key by key in the bar code field, must not save a half-filled sheet: Return moves
// on to the name. The article is then saved with its stock, and having stock changes what the
// sheet allows afterwards.
TEST_F(Articles, se_scannent_avant_d_etre_complets_et_entrent_en_stock) {
    ouvrir({}, [&](Article& fiche) {
        auto* code_barre = fiche.champ("code_barre").controle();
        code_barre->SetFocus();
        // The digits are added after the proposed code instead of replacing it, which is why the
        // check below looks only at the end.
        dynamic_cast<wxTextCtrl&>(*code_barre).SetInsertionPointEnd();
        for (const char touche : std::string("6181100")) taper(touche);
        taper(WXK_RETURN);
        for (const char touche : std::string("le mil")) taper(touche);
        EXPECT_EQ(fiche.champ("designation").valeur(), Value("le mil"));
        // Lower case on purpose: riz has to be refused as the same code as RIZ.
        fiche.champ("code").mettre("riz");
        fiche.champ("prix_achat_ht").mettre(250);
        fiche.champ("prix_vente_ht").mettre(300);
        fiche.champ("stock_initial").mettre(40);
        dans_la_modale([](wxDialog& erreurs) { erreurs.EndModal(wxID_OK); });  // RIZ is taken
        enregistrer();
        // The error box took the keyboard; the sheet needs it back before the second save.
        activer(fiche);
        fiche.champ("code").mettre("MIL");
        enregistrer();
    });
    EXPECT_TRUE(lire("code_barre", "MIL").ends_with("6181100"));
    // Without a stock row, an empty Row makes the checks below fail instead of reading through an
    // empty optional.
    const auto stock = db.fetch_one("SELECT * FROM stocks WHERE article_code = 'MIL'").value_or(Row());
    EXPECT_EQ(stock.reel("quantite_reelle"), 40);
    // The first entry is valued at the purchase price, so the average is 250.
    EXPECT_EQ(stock.reel("prix_moyen_pondere"), 250);
    ouvrir(cle("MIL"), [&](Article& fiche) {
        EXPECT_NE(wxWindow::FindFocus(), fiche.champ("code_barre").controle());
        // The opening stock can be typed only at creation; afterwards the field is read-only.
        EXPECT_FALSE(dynamic_cast<wxTextCtrl&>(*fiche.champ("stock_initial").controle()).IsEditable());
        // What has moved stays: the box that puts it aside comes forward.
        dans_la_modale([](wxDialog& question) {
            // The refusal comes after the answer, so its handler is armed before wxYES is given.
            dans_la_modale([](wxDialog& refus) { refus.EndModal(wxID_OK); });
            question.EndModal(wxYES);
        });
        presser(fiche, "Supprimer");
        activer(fiche);
        EXPECT_EQ(wxWindow::FindFocus(), fiche.champ("est_actif").controle());
        taper(WXK_ESCAPE);
    });
}

// A new family fills what is empty and leaves the rest: SEL keeps its margin of 25 against the
// family's 20, and its code despite the VIV- root, but gains the account 7011 it did not have.
TEST_F(Articles, qui_changent_de_famille_gardent_ce_qu_ils_ont) {
    ouvrir(cle("SEL"), [&](Article& fiche) {
        fiche.saisir("famille_code", "VIV");
        enregistrer();
    });
    EXPECT_EQ(lire("taux_marge", "SEL"), "25");
    EXPECT_EQ(lire("compte_vente", "SEL"), "7011");
    EXPECT_EQ(lire("code", "SEL"), "SEL");
}

// Moving to the next article must clear what the previous one showed. RIZ has a family and a
// purchase price of 500, SEL has neither, so a leftover would be seen at once.
TEST_F(Articles, se_parcourent_sans_rien_emporter) {
    const auto lignes = db.fetch_all("SELECT id FROM articles ORDER BY code");
    const auto page = [&](std::int64_t debut, std::int64_t n) {
        return std::vector<Row>(lignes.begin() + debut, lignes.begin() + std::min(debut + n, std::ssize(lignes)));
    };
    ouvrir(cle("RIZ"),
           [&](Article& fiche) {
               // These pages are opened first so that the move to the next article also has to
               // cope with pages already on display.
               for (const char* onglet : {"⑥ Stock actuel", "⑦ Fichiers", "⑧ Composition", "⑨ Compte", "⑩ Documents"})
                   fiche.montrer_page(onglet);
               taper(WXK_RIGHT, wxMOD_ALT);
               EXPECT_EQ(fiche.valeur("famille_code"), "");
               EXPECT_EQ(fiche.valeur("prix_achat_ht"), "0");
               taper(WXK_LEFT, wxMOD_ALT);
               EXPECT_EQ(fiche.valeur("famille_code"), "VIV");
               taper(WXK_ESCAPE);  // nothing was typed: no question
           },
           {{page, std::ssize(lignes)}, 0});
}

// A composed article can be given components until it has been sold; after that its type and its
// composition are locked.
TEST_F(Articles, composes_ont_leurs_composants_jusqu_a_la_premiere_vente) {
    ouvrir(cle("SEL"), [&](Article& fiche) {
        fiche.saisir("type_article", "COMPOSE");
        fiche.montrer_page("⑧ Composition");
        // The search and quantity controls are looked up in the current page, so that controls of
        // the same kind on another page are not picked.
        wxWindow& page = *premier<wxSimplebook>(fiche)->GetCurrentPage();
        premier<ui::SearchCtrl>(page)->SetValue(en_wx("riz"));
        auto* quantite = premier<ui::SpinCtrlDouble>(page);
        quantite->SetFocus();
        // Selects the whole number, so that the keys replace it instead of being added to it.
        quantite->SetSelection(-1, -1);
        for (const char touche : {'2', ',', '5'}) taper(touche);
        taper(WXK_RETURN);  // adds it, and saves nothing yet
        enregistrer();
    });
    // 2,5 typed with a comma is stored as 2.5, and only by the save that follows Return.
    EXPECT_EQ(
        db.fetch_scalar("SELECT quantite FROM articles_composes WHERE article_compose_code = 'SEL' AND composant_code = 'RIZ'"),
        Value(2.5));

    // One line of a sale is enough to lock the composition.
    db.insert("entetes_documents", {{"numero", "F1"},
                                    {"type_document", "FACTURE_VENTE"},
                                    {"sens", "VENTE"},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_nom", "Awa"},
                                    {"impact_stock", 1}});
    db.insert("lignes_documents", {{"document_numero", "F1"}, {"article_code", "SEL"}});
    ouvrir(cle("SEL"), [&](Article& fiche) {
        EXPECT_FALSE(nommes(fiche, "✓ Article composé").at(0)->IsEnabled());
        // Armed before the change, since the refusal shows up inside the call to saisir. The field
        // must then be back on COMPOSE.
        dans_la_modale([](wxDialog& motif) { motif.EndModal(wxOK); });
        fiche.saisir("type_article", "BIEN");
        EXPECT_EQ(fiche.valeur("type_article"), "COMPOSE");
        activer(fiche);  // the box had the keyboard
        taper(WXK_ESCAPE);
    });
}

// The article is deleted by someone else while its sheet is open. Creating it again must bring
// back its components, tax and price as well as the fields. The composition page is not opened
// here, yet its component of 3 RIZ has to return.
TEST_F(Articles, supprimes_ailleurs_se_recreent_avec_leurs_prix_taxes_et_composants) {
    db.update("articles", {{"type_article", "COMPOSE"}}, "code = ?", {"SEL"});
    db.insert("articles_composes", {{"article_compose_code", "SEL"}, {"composant_code", "RIZ"}, {"quantite", 3}});
    db.insert("taxes_articles", {{"article_code", "SEL"}, {"taxe_code", "TVA18"}, {"s_applique_vente", 1}});
    tarifs_service::definir_prix(db, "TTC", "SEL", 100, 118);
    ouvrir(cle("SEL"), [&](Article& fiche) {
        fiche.montrer_page("③ Prix & Remises");
        fiche.montrer_page("⑤ Taxes");
        fiche.saisir("designation", "Sel fin");
        // Each entry is completed with = 'SEL' to make a DELETE. The rows that depend on the
        // article go first and the article last.
        for (const char* table : {"articles_composes WHERE article_compose_code", "taxes_articles WHERE article_code",
                                  "tarifs_articles WHERE code_article", "articles WHERE code"})
            db.execute("DELETE FROM " + std::string(table) + " = 'SEL'");
        dans_la_modale([](wxDialog& boite) { presser(boite, "La créer de nouveau"); });
        enregistrer();
    });
    EXPECT_EQ(lire("designation", "SEL"), "Sel fin");
    EXPECT_EQ(db.fetch_scalar("SELECT quantite FROM articles_composes WHERE article_compose_code = 'SEL'"), Value(3));
    EXPECT_EQ(db.fetch_scalar("SELECT s_applique_vente FROM taxes_articles WHERE article_code = 'SEL'"), Value(1));
    EXPECT_EQ(db.fetch_scalar("SELECT prix_ttc FROM tarifs_articles WHERE code_article = 'SEL'"), Value(118));
}

// Another station changes the price both on the article and in the tariff while this sheet holds
// 590 unsaved. For the user it is one price, so one question is asked, and the answer settles
// both.
TEST_F(Articles, un_prix_que_deux_postes_changent_se_demande_une_fois) {
    db.update("articles", {{"code_type_tarif_defaut", "TTC"}, {"prix_vente_ht", 100}}, "code = ?", {"SEL"});
    tarifs_service::definir_prix(db, "TTC", "SEL", 100, 118);
    int questions = 0;
    ouvrir(cle("SEL"), [&](Article& fiche) {
        fiche.montrer_page("③ Prix & Remises");
        fiche.champ("prix_vente_ht").mettre(590);
        // Plays the other station: 200 without tax and 236 with it, written after the sheet has
        // loaded 100 and 118.
        db.update("articles", {{"prix_vente_ht", 200}}, "code = ?", {"SEL"});
        tarifs_service::definir_prix(db, "TTC", "SEL", 200, 236);
        dans_la_modale([&](wxDialog& boite) {
            ++questions;
            presser(boite, "Mettre ma saisie à la place");
        });
        enregistrer();
    });
    EXPECT_EQ(questions, 1);
    // The field holds the price with taxes, so the tariff gets 590 as typed, not 590 with tax
    // added.
    EXPECT_EQ(db.fetch_scalar("SELECT prix_ttc FROM tarifs_articles WHERE code_article = 'SEL'"), Value(590));
}

// With 7.5 in stock, lot tracking cannot be switched off: the box refuses and the field returns to
// 1. Selling below zero is closed to an article tracked this way, so that field is disabled.
TEST_F(Articles, gardent_les_lots_tant_qu_il_y_a_du_stock) {
    db.insert("articles", {{"code", "LAIT"}, {"designation", "Lait"}, {"gere_lots", 1}, {"gere_peremption", 1}});
    db.insert("stocks", {{"article_code", "LAIT"}, {"depot_code", "DEPOT-PRINCIPAL"}, {"quantite_reelle", 7.5}});
    ouvrir(cle("LAIT"), [&](Article& fiche) {
        fiche.montrer_page("② Stock & Dépôt");
        EXPECT_FALSE(fiche.champ("vendre_en_negatif").controle()->IsEnabled());
        // The refusal is raised by the change itself, so its handler has to be in place
        // beforehand.
        dans_la_modale([](wxDialog& refus) { refus.EndModal(wxOK); });
        fiche.saisir("gere_lots", 0);
        EXPECT_EQ(fiche.valeur("gere_lots"), "1");
        activer(fiche);  // the box had the keyboard
        taper(WXK_ESCAPE);
    });
}
