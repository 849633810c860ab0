/*
 * Types sales and purchase documents in their window with keys, scans and clicks, then reads the
 * tables to see what was stored. The fixture gives a SQLite base, a connected session, two clients
 * and three articles in stock. A modal box blocks the call that opens it, so its answer is set up
 * with dans_la_modale or repondre before the key or button that brings it. A test usually saves
 * the head first, which gives the document its number, then types an article and a quantity, and
 * Enter stores the line. The last two tests put a relay before a MySQL server to cut the link, and
 * are skipped without such a server.
 */
#include "ui/documents/piece_dialog.h"

#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "base/textes.h"
#include "db/garde.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/reste_a_payer.h"
#include "services/documents/avoirs.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_recus.h"
#include "services/documents/documents_service.h"
#include "services/postes/presence.h"
#include "services/societe/generateur_codes.h"
#include "services/stock/mouvements_service.h"
#include "ui/documents/choix_bons.h"
#include "ui/documents/demander_accord.h"
#include "ui/documents/piece_bande.h"
#include "ui/documents/piece_entete.h"
#include "ui/documents/piece_lignes.h"
#include "ui/documents/pieces_panel.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/recherche/recherche_dialog.h"

#include <wx/uiaction.h>

using testing::HasSubstr;

namespace {

// The quantities and prices set here are the base of the numbers checked in the tests: 40 RIZ at
// 18500, 200 SEL at 350 and 3 HUILE at 6200. The title of the last box answered by repondre stays
// in titre.
class SaisieDePiece : public TestInterface {
protected:
    static constexpr const char* DEPOT = "DEPOT-PRINCIPAL";

    // The session is connected before anything else, because a window that edits a document takes
    // a lock in the name of its session. HUILE has only 3 in stock, so that a test can easily ask
    // for too much.
    SaisieDePiece() {
        presence().connecter(db, {.login = "admin"});
        creer(CLIENTS, {{"code", "BINTA"}, {"raison_sociale", "Binta Traoré"}});
        creer(CLIENTS, {{"code", "KOUASSI"}, {"raison_sociale", "Établissements Kouassi & Fils"}});
        article("RIZ", "Riz parfumé 25 kg", 18500, 40);
        article("SEL", "Sel fin 1 kg", 350, 200);
        article("HUILE", "Huile de palme 5 l", 6200, 3);
    }
    // presence() lives longer than the fixture, so the session is left here. The body of a
    // destructor runs before the members go, so db can still be used.
    ~SaisieDePiece() override { presence().quitter(db); }

    // acte is kept until the end of the scope and so covers save(). A card that is refused fails
    // the test with its errors, but the rest still runs.
    void creer(const ModelDef& def, const Row& valeurs) {
        const ActeLibre acte;
        BaseModel fiche(db, def, valeurs);
        EXPECT_TRUE(fiche.save()) << en_texte(fiche.errors());
    }
    // The stock comes in through a movement, at half the selling price as cost. With
    // vendre_en_negatif at 0, a sale above the stock is refused.
    void article(const char* code, const char* designation, double prix, double quantite) {
        creer(ARTICLES, {{"code", code}, {"designation", designation}, {"prix_vente_ht", prix}, {"vendre_en_negatif", 0}});
        mouvements_service::creer_entree(
            db, {.article_code = code, .depot_code = DEPOT, .quantite = quantite, .prix_unitaire = prix / 2});
    }
    /// A document of Binta that was there before.
    std::string piece(const char* type, std::vector<Row> lignes) {
        // The document is stored without any window and its number is returned. A line given
        // without a quantity counts for one.
        return documents_recus::enregistrer(
                   db, {.type_document = type, .entete = {{"tiers_code", "BINTA"}}, .lignes = std::move(lignes)})
            .document.entete.texte("numero");
    }
    // Sends one key for each byte, so the text must be plain ASCII: an accented letter takes two
    // bytes in UTF-8. Texts with accents are set with mettre or SetValue instead.
    void ecrire(std::string_view texte) {
        for (const char c : texte) taper(c);
    }
    // Stops before the Enter that stores the line. The test can so prepare the answer to a box
    // before it presses that key.
    void saisir(std::string_view article, std::string_view quantite) {
        ecrire(article);
        taper(WXK_RETURN);
        ecrire(quantite);
    }
    /// Answers the box that comes, and notes its title.
    void repondre(const char* bouton) {
        // The function runs after repondre has returned, so the button is captured by value. The
        // title is read before the button is pressed, since that closes the box.
        dans_la_modale([this, bouton](wxDialog& boite) {
            titre = en_utf8(boite.GetTitle());
            presser(boite, bouton);
        });
    }
    /// The articles as they are stored.
    std::string quantites(const PieceDialog& piece) {
        // Read from the base and not from the list on screen, in the order of the lines, as in
        // "RIZ 2, SEL 1". Rows without an article, such as free text, are left out. A decimal
        // quantity comes with a point: 2.5.
        std::vector<std::string> textes;
        for (const Row& l : db.table("lignes_documents")
                                .where("document_numero", "=", piece.numero())
                                .where_raw("article_code IS NOT NULL")
                                .order_by("numero_ligne, id")
                                .get())
            textes.push_back(l.texte("article_code") + " " + l.texte("quantite_commandee"));
        return joindre(textes, ", ");
    }
    // Without a number the window starts a new invoice, which has no number until its head is
    // saved. It is shown without blocking, so the test goes on typing into it.
    PieceDialog& ouvrir(const std::string& numero = {}) {
        auto* dialogue = new PieceDialog(nullptr, db, "FACTURE_VENTE", numero);
        montrer(*dialogue);
        laisser_faire();
        return *dialogue;
    }

    // base comes before db, which refers to what it holds.
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    std::string titre;
};

}  // namespace

TEST_F(SaisieDePiece, une_facture_entiere_au_clavier_se_retrouve_et_se_rouvre) {
    auto& facture = ouvrir();
    ecrire("KOUA");
    taper(WXK_RETURN);  // the client that the list proposes
    taper(WXK_RETURN);  // saves the head
    ASSERT_NE(facture.numero(), "");
    // A line takes Enter twice: after the article to reach the quantity, then to store it. The
    // next article can be typed straight away.
    for (const auto& [article, quantite] : {std::pair("RIZ", "2"), {"SEL", "12"}, {"HUILE", "1"}}) {
        ecrire(article);
        taper(WXK_RETURN);
        ecrire(quantite);
        taper(WXK_RETURN);
    }
    // Control and Enter validate the whole document, where Enter alone confirms the current field
    // or line.
    taper(WXK_RETURN, wxMOD_CONTROL);

    const Row entete = db.table("entetes_documents").where("numero", "=", facture.numero()).first().value();
    EXPECT_EQ(entete.texte("statut"), "VALIDE");
    // 37000 + 4200 + 6200 = 47400.
    EXPECT_EQ(entete.reel("total_net_ht"), 2 * 18500 + 12 * 350 + 6200);
    facture.Close();

    // The search mixes a part of the client's name with the year, the first four characters of
    // today's date. Both words must lead to the one invoice.
    auto* recherche = new RechercheDialog(nullptr, db, "kouassi " + aujourdhui().substr(0, 4));
    montrer(*recherche);
    // The results do not come at once, so the test waits for the row before it opens it.
    attendre([&] { return premier<TbListCtrl>(*recherche)->GetItemCount() == 1; });
    dans_la_modale([&](wxDialog& rouverte) {
        EXPECT_THAT(en_utf8(rouverte.GetTitle()), HasSubstr(facture.numero()));
        EXPECT_EQ(premier<PieceLignes>(rouverte)->GetItemCount(), 3);
        rouverte.Close();
    });
    presser(*recherche, "Ouvrir");

    // With the rights to list and view only, the same invoice opens but has no button to pay it.
    connecter("lecteur", {{"entetes_documents", {"LIST", "VIEW"}}});
    EXPECT_TRUE(nommes(ouvrir(entete.texte("numero")), "Payer").empty());
}

TEST_F(SaisieDePiece, qui_clique_sur_la_designation_d_une_facture_neuve_y_ecrit) {
    auto& facture = ouvrir();
    ecrire("KOUA");
    taper(WXK_RETURN);
    // The second anchor of the band is the field of the designation.
    auto* designation = dynamic_cast<ui::TextCtrl*>(premier<PieceBande>(facture)->ancres()[1]);
    // Taking the focus is what saves the head of a new invoice. The focus must still be in the
    // designation afterwards, or "solde" would be typed elsewhere.
    designation->SetFocus();
    laisser_faire();
    ASSERT_NE(facture.numero(), "");
    ecrire("solde");
    EXPECT_EQ(designation->valeur(), "solde");
}

TEST_F(SaisieDePiece, une_ligne_sans_article_dit_qu_elle_n_est_pas_taxee) {
    auto& facture = ouvrir();
    ecrire("KOUA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    // The first two Enters choose the client and save the head. The third, on an empty article,
    // goes on to the designation for a line of free text.
    taper(WXK_RETURN);
    ecrire("Transport");
    taper(WXK_TAB);
    // The point separates thousands here: 5.000 is five thousand. The total with taxes is the same
    // 5000, so nothing was added.
    ecrire("5.000");
    taper(WXK_RETURN);
    const Row entete = db.table("entetes_documents").where("numero", "=", facture.numero()).first().value();
    EXPECT_EQ(entete.reel("total_ttc"), 5000);
    EXPECT_THAT(textes(facture), HasSubstr("cette ligne ne porte aucune taxe"));
}

TEST_F(SaisieDePiece, au_dela_du_plafond_on_demande_avant_que_la_marchandise_parte) {
    // Two RIZ come to 37000 before tax, above the 20000 allowed to this client.
    db.execute("UPDATE clients SET plafond_credit = 20000, delai_paiement = 30 WHERE code = 'BINTA'");
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    // An invoice is owed as soon as it is typed. What he accepted once is not asked again.
    saisir("RIZ", "2");
    // The line is typed once for both turns. After "Non" it stays in the band and nothing is
    // stored; Enter asks again, and "Oui" stores it.
    for (const auto& [reponse, attendu] : {std::pair("Non", ""), {"Oui", "RIZ 2"}}) {
        // Emptied so that the title of the turn before cannot pass for that of a box which did not
        // come.
        titre.clear();
        repondre(reponse);
        taper(WXK_RETURN);
        EXPECT_EQ(titre, "Crédit du client");
        EXPECT_EQ(quantites(facture), attendu);
    }
    // These 350 each go further above the limit. No answer is prepared for this line nor for the
    // validation, since neither may ask again.
    saisir("SEL", "2");
    taper(WXK_RETURN);
    taper(WXK_RETURN, wxMOD_CONTROL);
    EXPECT_EQ(db.fetch_scalar("SELECT statut FROM entetes_documents WHERE numero = ?", {facture.numero()}), Value("VALIDE"));
}

TEST_F(SaisieDePiece, une_ligne_suit_l_en_tete_que_l_on_voit) {
    db.execute("UPDATE clients SET plafond_credit = 20000, delai_paiement = 30 WHERE code = 'BINTA'");
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    // The status is changed on screen and the head is not saved by hand. Storing the line has to
    // take the status shown with it, as the last check reads from the table.
    ASSERT_TRUE(premier<ui::Choice>(*nommes(facture, "Statut").at(0)->GetParent())->mettre("Brouillon"));
    saisir("RIZ", "2");
    taper(WXK_RETURN);  // a draft owes nothing yet: nobody is asked
    EXPECT_EQ(quantites(facture), "RIZ 2");
    EXPECT_EQ(db.fetch_scalar("SELECT statut FROM entetes_documents WHERE numero = ?", {facture.numero()}), Value("BROUILLON"));
}

TEST_F(SaisieDePiece, une_facture_qui_a_un_avoir_se_valide_encore) {
    documents_recus::Recu recu{.type_document = "FACTURE_VENTE", .entete = {{"tiers_code", "BINTA"}}};
    // The line gives no quantity and no price, and is completed when it is stored.
    recu.lignes = {{{"article_code", "RIZ"}}};
    const std::string numero = documents_recus::enregistrer(db, recu).document.entete.texte("numero");
    // avoirs::creer returns the number of the new credit note, which is validated at once so that
    // it counts against the invoice.
    documents_service::valider(db, avoirs::creer(db, numero));
    auto& facture = ouvrir(numero);
    EXPECT_THAT(textes(facture), HasSubstr("est corrigée par"));
    taper(WXK_RETURN, wxMOD_CONTROL);
    // A credit note may leave the invoice in another final status than VALIDE, so est_final is
    // asked rather than one name compared.
    EXPECT_TRUE(
        reste_a_payer::est_final(db.fetch_scalar("SELECT statut FROM entetes_documents WHERE numero = ?", {numero}).texte()));
}

TEST_F(SaisieDePiece, un_conditionnement_se_choisit_en_le_tapant) {
    db.insert("conditionnements", {{"code", "C6"}, {"libelle", "Carton de 6"}, {"quantite_contenu", 6}});
    db.insert("conditionnements_articles", {{"article_code", "SEL"}, {"conditionnement_code", "C6"}, {"code_barre", "61306"}});
    ouvrir();
    // Control and S save the head as it stands. Without a client typed, a sale goes to "Clients
    // Divers".
    taper('S', wxMOD_CONTROL);
    saisir("SEL", "2");
    // Tab goes from the quantity to the packaging, where Enter would have stored the line.
    taper(WXK_TAB);
    ecrire("6car");  // the digits of a scanner choose nothing
    taper(WXK_RETURN);
    const auto stock = [&] { return db.table("stocks").where("article_code", "=", "SEL").first()->reel("quantite_reelle"); };
    // Two cartons of 6 take 12 from the 200 in stock.
    EXPECT_EQ(stock(), 188);
    // The bar code belongs to the packaging, so the line takes article and carton together: 188 -
    // 6 = 182.
    saisir("61306", "1");  // the carton was scanned
    taper(WXK_RETURN);
    EXPECT_EQ(stock(), 182);
}

TEST_F(SaisieDePiece, ce_qui_se_vend_au_metre_se_lit_en_metres) {
    db.execute("UPDATE articles SET unite_vente_code = 'M' WHERE code = 'SEL'");
    std::string numero;
    // Joins the cells of the first row, so that the test does not depend on the place of the unit
    // among the columns.
    const auto ligne = [&](PieceDialog& facture) {
        auto& lignes = *premier<PieceLignes>(facture);
        std::string texte;
        for (int c = 0; c < lignes.GetColumnCount(); ++c) texte += en_utf8(lignes.GetItemText(0, c)) + " ";
        return texte;
    };
    {
        auto& facture = ouvrir();
        taper('S', wxMOD_CONTROL);
        // The comma is the decimal sign in what is typed.
        saisir("SEL", "2,5");
        taper(WXK_RETURN);
        EXPECT_THAT(ligne(facture), HasSubstr("Mètre"));
        numero = facture.numero();
    }
    // The unit is seen once just after typing, then in another window that has read the line from
    // the base.
    EXPECT_THAT(ligne(ouvrir(numero)), HasSubstr("Mètre"));
}

TEST_F(SaisieDePiece, les_taxes_d_une_facture_validee_suivent_encore_la_societe) {
    db.execute("UPDATE options_logiciel SET taxe_defaut_vente = 'TVA18'");
    std::string numero;
    {
        auto& facture = ouvrir();
        taper('S', wxMOD_CONTROL);
        saisir("SEL", "10");
        taper(WXK_RETURN);
        taper(WXK_RETURN, wxMOD_CONTROL);
        numero = facture.numero();
    }
    const auto total = [&] { return db.fetch_scalar("SELECT total_ttc FROM entetes_documents WHERE numero = ?", {numero}); };
    // 10 × 350 = 3500, and 18 % of that is 630, which makes 4130.
    EXPECT_EQ(total(), Value(4130.0));
    // The company no longer has a default tax. The validated invoice keeps 4130 until "↻ Taxes" is
    // pressed and confirmed, then falls to 3500.
    db.execute("UPDATE options_logiciel SET taxe_defaut_vente = NULL");
    auto& rouverte = ouvrir(numero);
    repondre("Oui");
    presser(rouverte, "↻ Taxes");
    EXPECT_EQ(total(), Value(3500.0));
}

TEST_F(SaisieDePiece, le_carton_hors_promotion_garde_la_remise_du_client) {
    db.insert("conditionnements", {{"code", "C6"}, {"libelle", "Carton de 6"}, {"quantite_contenu", 6}});
    db.insert("conditionnements_articles", {{"article_code", "SEL"}, {"conditionnement_code", "C6"}, {"prix_vente_ht", 2000}});
    // The promotion covers a span of many years, so that it is running on whatever day the test
    // is. The carton has a price of its own, 2000, and the promotion of 10 must not reach it.
    db.insert("promotions",
              {{"code", "P"}, {"libelle", "P"}, {"valeur", 10}, {"date_debut", "2020-01-01"}, {"date_fin", "2099-12-31"}});
    db.update("clients", {{"taux_remise_global", 5}}, "code = ?", {"KOUASSI"});
    ouvrir();
    ecrire("KOUA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    saisir("SEL", "1");
    taper(WXK_TAB);
    ecrire("car");
    taper(WXK_RETURN);
    // There is one line in the base. It has the full price of the carton and the 5 of the client,
    // neither the 10 of the promotion nor a mix of both.
    const Row ligne = db.fetch_all("SELECT prix_unitaire_ht, taux_remise FROM lignes_documents").front();
    EXPECT_EQ(ligne.reel("prix_unitaire_ht"), 2000);
    EXPECT_EQ(ligne.reel("taux_remise"), 5);
}

TEST_F(SaisieDePiece, des_articles_scannes_a_la_suite_font_des_lignes) {
    db.update("articles", {{"code_barre", "6181"}}, "code = ?", {"RIZ"});
    db.update("articles", {{"code_barre", "6182"}}, "code = ?", {"SEL"});
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    // A scan that comes while a line waits for its quantity stores that line with one piece and
    // starts the next. The last scan has nothing behind it and needs the Enter below.
    for (const char* code : {"6181", "6182", "6182"}) scanner(code);
    taper(WXK_RETURN);
    // The same code scanned twice makes two lines of one, not one line of two.
    EXPECT_EQ(quantites(facture), "RIZ 1, SEL 1, SEL 1");
}

TEST_F(SaisieDePiece, un_article_scanne_hors_des_lignes_en_fait_une_et_jamais_un_client) {
    db.update("articles", {{"code_barre", "6181"}}, "code = ?", {"RIZ"});
    auto& facture = ouvrir();
    auto& tiers = *premier<SearchableComboBox>(facture);
    // The name is set in the field and no client is chosen. The scan must leave it as it is, and
    // must not save a head for somebody unknown.
    tiers.champ()->SetValue(en_wx("Awa Ba"));
    scanner("6181");
    EXPECT_EQ(tiers.valeur(), "Awa Ba");
    EXPECT_EQ(facture.numero(), "") << "she is no client yet";
    tiers.champ()->SelectAll();
    ecrire("KOUA");
    taper(WXK_RETURN);
    // The client is chosen this time, so the scan can save the head and start a line. The field of
    // the client still has his name and not the code.
    scanner("6181");
    EXPECT_EQ(tiers.valeur(), "Établissements Kouassi & Fils");
    taper(WXK_RETURN);
    // The focus is put on a button, where no text can be typed. The code must still reach the
    // lines.
    nommes(facture, "↻ Taxes").at(0)->SetFocus();
    scanner("6181");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "RIZ 1, RIZ 1");
}

TEST_F(SaisieDePiece, un_debut_de_designation_se_cherche) {
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    saisir("palme", "2");  // the only one: nothing is left to choose
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "HUILE 2");
    // Two designations now contain "palme", so a choice is needed. The window opens with the word
    // already in its search field.
    creer(ARTICLES, {{"code", "SAVON"}, {"designation", "Savon de palme"}, {"vendre_en_negatif", 1}});
    dans_la_modale([](wxDialog& choix) {
        EXPECT_EQ(premier<ui::SearchCtrl>(choix)->valeur(), "palme");
        // Nothing is moved in the list: the row selected from the start is taken, and it is HUILE.
        // With the 2 sold before, this one brings its stock of 3 to zero.
        presser(choix, "Sélectionner");
    });
    saisir("palme", "1");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "HUILE 2, HUILE 1");
}

TEST_F(SaisieDePiece, un_article_qui_manque_se_cree_sans_quitter_la_facture) {
    // The new article is given no code in this test, so codes must be proposed for it.
    generateur_codes::proposer_les_codes(db);
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    // A bar code that no article has opens the choice, and "Nouvel article" opens a second box
    // over it. The inner function is set up before the button that needs it.
    dans_la_modale([this](wxDialog& choix) {
        dans_la_modale([this](wxDialog&) {
            // Its name, then what is asked: its price, how many there are, and what they cost.
            for (const char* reponse : {"balai", "900", "12", "600"}) {
                ecrire(reponse);
                taper(WXK_RETURN);
            }
        });
        presser(choix, "Nouvel article");
    });
    scanner("6181100010026");
    taper(WXK_RETURN);
    // The new article went straight into the line being typed, and the scanned code was stored on
    // its card.
    EXPECT_EQ(db.fetch_scalar("SELECT designation FROM lignes_documents WHERE document_numero = ?", {facture.numero()}),
              Value("balai"));
    EXPECT_EQ(db.fetch_scalar("SELECT code_barre FROM articles WHERE designation = 'balai'"), Value("6181100010026"));
}

TEST_F(SaisieDePiece, ce_qui_n_est_jamais_entre_en_stock_dit_comment_y_entrer) {
    // Created without the stock entry that article() makes, and not to be sold below zero: the
    // first sale is bound to be refused.
    creer(ARTICLES, {{"code", "BALAI"}, {"designation", "Balai"}, {"prix_vente_ht", 900}, {"vendre_en_negatif", 0}});
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    saisir("BALAI", "1");
    repondre("OK");
    taper(WXK_RETURN);
    EXPECT_THAT(textes(facture), HasSubstr("Stock ▸ Nouvelle entrée de stock"));
}

TEST_F(SaisieDePiece, ce_qui_est_refuse_reste_dans_la_bande_et_se_corrige) {
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    auto& bande = *premier<PieceBande>(facture);
    auto& liste = *premier<PieceLignes>(facture);
    saisir("HUILE", "5");
    repondre("OK");  // there are three
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Enregistrement impossible");
    // A refusal stores nothing and empties nothing. The line is still in the band, ready for
    // another quantity.
    EXPECT_TRUE(bande.entamee());
    EXPECT_EQ(liste.GetItemCount(), 0);
    // What is typed takes the place of the refused quantity. A word is no number, so the line
    // stays where it is, this time without a box.
    ecrire("deux");
    taper(WXK_RETURN);
    EXPECT_EQ(liste.GetItemCount(), 0);
    // Below the 3 in stock, so the corrected line goes through without the article being typed
    // again.
    ecrire("2,5");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "HUILE 2.5");

    saisir("SEL", "-4");  // goods would come back, and money with them
    taper(WXK_RETURN);
    EXPECT_EQ(liste.GetItemCount(), 1);
    ecrire("4");
    taper(WXK_RETURN);
    liste.SetFocus();
    // Selecting a row brings that line into the band, and modifie() is no longer zero while it is
    // being changed.
    liste.selectionner(0);
    EXPECT_NE(bande.modifie(), 0);
    taper(WXK_ESCAPE);  // another line, not the end of the document
    EXPECT_EQ(bande.modifie(), 0);
    EXPECT_TRUE(facture.IsShown());
    liste.SetFocus();
    liste.selectionner(0);
    // Enter on the list moves to the band, where the quantity is typed over. The stored line is
    // changed and keeps its place before SEL.
    taper(WXK_RETURN);
    ecrire("1");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "HUILE 1, SEL 4");
    liste.SetFocus();
    liste.selectionner(0);
    taper(WXK_DELETE);
    EXPECT_EQ(quantites(facture), "SEL 4");

    // What is typed and not confirmed is not lost without a word.
    bande.demander();
    ecrire("RIZ");
    repondre("Non");
    facture.Close();
    EXPECT_TRUE(facture.IsShown());
}

TEST_F(SaisieDePiece, le_client_ne_change_pas_sans_les_taxes_de_ses_lignes) {
    // This client pays no tax. The line is first typed for "Clients Divers", with 3330 of tax on
    // 18500.
    creer(CLIENTS, {{"code", "ONG"}, {"raison_sociale", "Santé pour tous"}, {"est_exonere", 1}});
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    saisir("RIZ", "1");
    taper(WXK_RETURN);
    // Gives three things at once: the client stored, the taxes stored and the client shown. They
    // must change together or not at all.
    const auto choisir = [&] {
        ui::TextCtrl* client = premier<SearchableComboBox>(facture)->champ();
        client->SetFocus();
        client->SelectAll();
        ecrire("ONG");
        taper(WXK_RETURN);
        const Row entete = db.table("entetes_documents").where("numero", "=", facture.numero()).first().value();
        return entete.texte("tiers_nom") + " " + entete.texte("total_taxes") + " " + en_utf8(client->GetValue());
    };
    // The trigger makes the writing of the line's taxes fail, after the choice of the client has
    // begun its work. The stored client must then be the old one, and the field must show him
    // again.
    db.execute(
        "CREATE TRIGGER refus BEFORE UPDATE OF total_taxes_ligne ON lignes_documents BEGIN SELECT RAISE(ABORT, 'refus'); END");
    repondre("OK");
    EXPECT_EQ(choisir(), "Clients Divers 3330 Clients Divers");
    EXPECT_EQ(titre, "Enregistrement impossible");
    // Without the trigger the same gesture succeeds: the exempt client is stored and the taxes
    // fall to 0.
    db.execute("DROP TRIGGER refus");
    EXPECT_EQ(choisir(), "Santé pour tous 0 Santé pour tous");
}

TEST_F(SaisieDePiece, une_piece_ouverte_ailleurs_ne_se_modifie_pas) {
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    const std::string numero = facture.numero();
    // Saving the head is enough to take the lock on the document, even without a line.
    EXPECT_TRUE(verrous::possede(db, Piece::DOCUMENT, numero));
    // An invoice without lines is not closed silently: the window asks whether to keep it. Closing
    // then gives the lock back.
    repondre("Garder");
    facture.Close();
    EXPECT_FALSE(verrous::possede(db, Piece::DOCUMENT, numero));

    // A second Presence stands for another workstation on the same base, with a session of its
    // own. The lock is taken in its name before the invoice is opened again.
    Presence autre("autre-session");
    autre.connecter(db, {.login = "binta", .nom = "Binta"});
    verrous::prendre(db, Piece::DOCUMENT, numero, {}, autre.session_id());
    // "Oui" opens the document all the same, to be read: the band and the buttons that write are
    // disabled.
    repondre("Oui");
    auto& lecture = ouvrir(numero);
    EXPECT_EQ(titre, "Pièce en cours de modification");
    EXPECT_FALSE(premier<PieceBande>(lecture)->IsEnabled());
    for (const char* bouton : {"✓  Valider", "Enregistrer", "Enregistrer l'en-tête"})
        EXPECT_FALSE(nommes(lecture, bouton).front()->IsEnabled()) << bouton;
}

TEST_F(SaisieDePiece, ce_qu_un_autre_a_repris_ne_se_paie_ni_ne_se_supprime) {
    Presence autre("autre");
    autre.connecter(db, {.login = "binta", .nom = "Binta"});
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    const std::string numero = facture.numero();
    // The lock changes hands straight in the table. The window is not told and still believes that
    // it holds the document, until it tries to do something.
    db.execute("UPDATE verrous_documents SET session_id = 'autre'");
    repondre("OK");
    presser(facture, "Payer");
    EXPECT_EQ(titre, "Saisie en cours sur un autre poste");
    facture.Close();  // without a question: its lines may be there by now
    // The invoice has no line, yet it is still stored after the window has closed.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM entetes_documents WHERE numero = ?", {numero}).entier(), 1);
}

TEST_F(SaisieDePiece, la_ligne_tapee_attend_celui_qui_a_repris_la_piece_et_s_ajoute_a_son_travail) {
    Presence autre("autre");
    autre.connecter(db, {.login = "binta", .nom = "Binta"});
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    saisir("SEL", "2");
    taper(WXK_RETURN);
    // The line is typed but not stored when the lock passes to the other session. The first Enter
    // is refused and RIZ stays in the band.
    saisir("RIZ", "1");
    db.execute("UPDATE verrous_documents SET session_id = 'autre'");
    repondre("OK");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "SEL 2");
    // The other session changes the head while it holds the lock, then releases it.
    db.update("entetes_documents", {{"reference_externe", "BC-7"}}, "numero = ?", {facture.numero()});
    verrous::liberer(db, Piece::DOCUMENT, facture.numero(), autre.session_id());
    // Enter alone stores the line that waited: nothing has to be typed again.
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "SEL 2, RIZ 1");
    // Saving the head once more must neither speak of a change nor put back the old reference:
    // BC-7 is still there.
    taper('S', wxMOD_CONTROL);
    EXPECT_THAT(textes(facture), testing::Not(HasSubstr("a changé pendant la coupure"))) << "nothing has since";
    EXPECT_EQ(db.fetch_scalar("SELECT reference_externe FROM entetes_documents").texte(), "BC-7");
}

TEST_F(SaisieDePiece, ce_que_deux_postes_changent_a_la_meme_piece_y_reste) {
    Presence autre("autre");
    autre.connecter(db, {.login = "binta", .nom = "Binta"});
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    // This line waits in the band while the lock is with the other session. The refusal prepared
    // below leaves it there.
    saisir("RIZ", "5");
    db.execute("UPDATE verrous_documents SET session_id = 'autre'");
    repondre("OK");
    taper(WXK_RETURN);
    verrous::liberer(db, Piece::DOCUMENT, facture.numero(), autre.session_id());
    {
        // The work of the other session, written without a window: a reference on the head and a
        // line of one RIZ.
        const ActeLibre acte;
        DocumentEnCours piece(db, *db.fetch_one("SELECT * FROM entetes_documents"));
        piece.mettre({{"reference_externe", "BC-7"}});
        piece.poser(piece.ligne("RIZ", 1));
        piece.enregistrer();
    }
    // The fields are recognised by their hint. The reference is changed on both sides and makes a
    // conflict; the subject is changed here only and must be kept without a question.
    for (wxWindow* champ : premier<PieceEntete>(facture)->GetChildren()) {
        const std::string indication = ui::source(champ, ui::Cle::HINT);
        if (indication == "Objet du document") dynamic_cast<ui::TextCtrl&>(*champ).mettre("Chantier");
        if (indication == "Référence externe") dynamic_cast<ui::TextCtrl&>(*champ).mettre("BC-8");
    }
    repondre("Garder la sienne");
    // The first Enter settles the reference and brings in the other line, but does not store the
    // one in the band. The second Enter stores it as a line of its own, although the article is
    // the same.
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Fiche modifiée ailleurs") << "of the reference alone";
    EXPECT_EQ(quantites(facture), "RIZ 1") << "he sees it first";
    EXPECT_EQ(premier<PieceBande>(facture)->article(), "RIZ") << "his own line is another one";
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "RIZ 1, RIZ 5");
    const Row entete = *db.fetch_one("SELECT * FROM entetes_documents");
    // The reference is that of the other session, as answered, and the subject is the one typed
    // here.
    EXPECT_EQ(entete.texte("reference_externe") + " " + entete.texte("objet"), "BC-7 Chantier");
}

TEST_F(SaisieDePiece, une_facture_annulee_ailleurs_se_fige) {
    auto& facture = ouvrir();
    taper('S', wxMOD_CONTROL);
    saisir("SEL", "2");
    taper(WXK_RETURN);
    // Cancelled in the table, behind the back of the open window. The next line is refused, and
    // the band is disabled so that no other can be typed.
    db.update("entetes_documents", {{"statut", "ANNULE"}}, "numero = ?", {facture.numero()});
    saisir("RIZ", "1");
    repondre("OK");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "SEL 2");
    EXPECT_FALSE(premier<PieceBande>(facture)->IsEnabled());
}

TEST_F(SaisieDePiece, un_clic_dans_la_reference_enregistre_l_en_tete) {
    auto& facture = ouvrir();
    // The first anchor of the band is the field of the article. Clicking there leaves the head and
    // saves it, without any key.
    cliquer(*premier<PieceBande>(facture)->ancres().front());
    // A click goes through the queue of events, so the number may come a little later.
    attendre([&] { return !facture.numero().empty(); });
    saisir("SEL", "2");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "SEL 2");
}

TEST_F(SaisieDePiece, une_facture_laissee_vide_ne_reste_que_si_on_la_garde) {
    // Each button comes with the number of heads that must be left: one after "Garder", none after
    // "Supprimer".
    for (const auto& [bouton, restent] : {std::pair("Garder", 1), {"Supprimer", 0}}) {
        auto& facture = ouvrir();
        taper('S', wxMOD_CONTROL);
        const std::string numero = facture.numero();
        repondre(bouton);
        facture.Close();
        EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM entetes_documents WHERE numero = ?", {numero}), Value(restent)) << bouton;
    }
}

TEST_F(SaisieDePiece, un_devis_a_ses_sections_et_sa_remise_de_pied) {
    auto* devis = new PieceDialog(nullptr, db, "DEVIS_PROFORMA");
    montrer(*devis);
    taper('S', wxMOD_CONTROL);
    for (const char* section : {"Épicerie", "Divers"}) {
        // The title of a section is asked in a box of its own. It is set whole, since ecrire
        // cannot send the accent of "Épicerie".
        dans_la_modale([&](wxDialog& saisie) {
            premier<ui::TextCtrl>(saisie)->mettre(section);
            presser(saisie, "Enregistrer");
        });
        // With no row selected the new section goes to the end, behind what is already there.
        premier<PieceLignes>(*devis)->deselectionner();
        presser(*devis, "+ Section");
        saisir(section[0] == 'D' ? "SEL" : "RIZ", "2");
        taper(WXK_RETURN);
    }
    auto& liste = *premier<PieceLignes>(*devis);
    EXPECT_EQ(liste.GetItemCount(), 6);  // two titles, two lines, two subtotals
    // The next line goes behind the first group.
    liste.SetFocus();
    // Rows count from 0: title, RIZ, subtotal. Row 2 is the subtotal of the first section, so
    // HUILE must come after RIZ and before the second section.
    liste.selectionner(2);
    taper(WXK_RETURN);
    saisir("HUILE", "1");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(*devis), "RIZ 2, HUILE 1, SEL 2");

    nommes(*devis, "Remise accordée sur tout le document, à la place des remises de ligne.").front()->SetFocus();
    ecrire("10");
    // Leaving the field stores the discount: no button is pressed.
    taper(WXK_TAB);
    const Row entete = db.table("entetes_documents").where("numero", "=", devis->numero()).first().value();
    EXPECT_EQ(entete.reel("taux_remise_global"), 10);
    // 37000 + 700 + 6200 = 43900, and 39510 once 10 % is taken off.
    EXPECT_EQ(entete.reel("total_net_ht"), (2 * 18500 + 2 * 350 + 6200) * 0.9);
}

TEST_F(SaisieDePiece, la_liste_d_un_type_cree_et_rouvre_ses_pieces) {
    auto* fenetre = new ui::Frame(nullptr, "Devis");
    auto* devis = new PiecesPanel(fenetre, db, "DEVIS_PROFORMA");
    fenetre->SetSize(1100, 500);
    montrer(*fenetre);
    // Saves the head and closes. The document has no line, so closing it asks a question, whose
    // answer is prepared before.
    const auto enregistrer = [this](wxDialog& piece) {
        presser(piece, "Enregistrer l'en-tête");
        repondre("Garder");
        piece.Close();
    };
    dans_la_modale(enregistrer);
    devis->on_new();
    // An invoice is created in the same way. The list of quotes must still count one row after it
    // is reloaded.
    dans_la_modale(enregistrer);
    ouvrir_piece(fenetre, db, "FACTURE_VENTE");
    devis->recharger();
    auto& liste = *premier<VirtualListCtrl>(*devis);
    ASSERT_EQ(liste.GetItemCount(), 1);
    liste.selectionner(0);
    dans_la_modale([this](wxDialog& piece) {
        // repondre writes the title of its own box into titre while the window closes. The title
        // of the document is therefore kept aside and put back after Close.
        const std::string ouverte = en_utf8(piece.GetTitle());
        repondre("Garder");
        piece.Close();
        titre = ouverte;
    });
    devis->on_edit();
    EXPECT_THAT(titre, HasSubstr("PRO-"));
}

TEST_F(SaisieDePiece, un_devis_devient_une_facture_que_l_on_finit) {
    auto* devis = new PieceDialog(nullptr, db, "DEVIS_PROFORMA");
    montrer(*devis);
    taper('S', wxMOD_CONTROL);
    saisir("RIZ", "2");
    taper(WXK_RETURN);
    // Closes without a question: the quote has a line, and nothing is left in the band.
    devis->Close();

    auto* fenetre = new ui::Frame(nullptr, "Devis");
    auto* liste = new PiecesPanel(fenetre, db, "DEVIS_PROFORMA");
    fenetre->SetSize(1100, 500);
    montrer(*fenetre);
    premier<VirtualListCtrl>(*liste)->selectionner(0);
    // Two windows open in turn: the choice of what the quote becomes, then the new document. The
    // second opens while "Transformer" is being pressed in the first, so its function is set up
    // inside.
    dans_la_modale([&](wxDialog& transformation) {
        dans_la_modale([&](wxDialog& facture) {
            titre = en_utf8(facture.GetTitle());
            EXPECT_EQ(premier<PieceLignes>(facture)->GetItemCount(), 1);
            facture.Close();
        });
        presser(transformation, "Transformer");
    });
    presser(*liste, "Transformer");
    EXPECT_THAT(titre, HasSubstr("FAV-"));
    // The invoice takes 2 of the 40. The quote had left the stock alone, or there would be 36.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'RIZ'"), Value(38.0));
}

TEST_F(SaisieDePiece, un_achat_sans_prix_le_demande) {
    creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    // No purchase price is given for THE, so Enter after the quantity goes to the price and does
    // not store the line yet.
    creer(ARTICLES, {{"code", "THE"}, {"designation", "Thé"}, {"prix_vente_ht", 500}});
    auto* achat = new PieceDialog(nullptr, db, "FACTURE_ACHAT");
    montrer(*achat);
    taper('S', wxMOD_CONTROL);
    // An empty price confirmed by a second Enter counts as zero. The other line costs 10 × 300 =
    // 3000, which is the whole sum.
    for (const char* prix : {"", "300"}) {  // Enter again: given away
        saisir("THE", "10");
        taper(WXK_RETURN);
        ecrire(prix);
        taper(WXK_RETURN);
    }
    EXPECT_EQ(quantites(*achat), "THE 10, THE 10");
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(total_ligne_ht) FROM lignes_documents"), Value(3000.0));
}

TEST_F(SaisieDePiece, un_code_inconnu_n_est_ni_un_prix_ni_une_quantite) {
    creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    creer(ARTICLES, {{"code", "THE"}, {"designation", "Thé"}, {"prix_vente_ht", 500}});
    auto* achat = new PieceDialog(nullptr, db, "BON_RECEPTION");
    montrer(*achat);
    taper('S', wxMOD_CONTROL);
    // The unknown code is scanned once in the quantity and once in the price, which Enter reaches.
    // In both places it must open the search and not be read as a number.
    for (const bool prix_demande : {false, true}) {
        saisir("THE", "");
        if (prix_demande) taper(WXK_RETURN);
        dans_la_modale([](wxDialog& choix) {
            EXPECT_EQ(premier<ui::SearchCtrl>(choix)->valeur(), "3400930000028");
            choix.EndModal(wxID_CANCEL);
        });
        scanner("3400930000028");
        taper(WXK_ESCAPE);
    }
    // The scan stored the waiting line with one piece before it looked for the code. Quantity and
    // price show no trace of the digits.
    EXPECT_EQ(quantites(*achat), "THE 1, THE 1");
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(total_ligne_ht) FROM lignes_documents"), Value(0.0));
}

TEST_F(SaisieDePiece, des_achats_scannes_sans_prix_se_disent_avant_de_valider) {
    creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    creer(ARTICLES, {{"code", "THE"}, {"designation", "Thé"}, {"prix_vente_ht", 500}, {"code_barre", "6190"}});
    auto* achat = new PieceDialog(nullptr, db, "FACTURE_ACHAT");
    montrer(*achat);
    taper('S', wxMOD_CONTROL);
    // The second and third scans each store the line before them, at no price. Only two of the
    // three lines are in the base at this point.
    for (int i = 0; i < 3; ++i) scanner("6190");
    EXPECT_EQ(quantites(*achat), "THE 1, THE 1") << "one after the other";
    // The last line goes through its price, left empty, and is stored by the second Enter.
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    const auto statut = [&] { return db.fetch_scalar("SELECT statut FROM entetes_documents").texte(); };
    // "Non" leaves the invoice as it was and "Oui" validates it. The loop checks before each turn
    // that it is not valid yet, so the first answer changed nothing.
    for (const char* reponse : {"Non", "Oui"}) {
        EXPECT_NE(statut(), "VALIDE");
        repondre(reponse);
        taper(WXK_RETURN, wxMOD_CONTROL);
        EXPECT_EQ(titre, "Prix d'achat à zéro");
    }
    EXPECT_EQ(statut(), "VALIDE");
}

TEST_F(SaisieDePiece, un_lot_recu_se_revend_par_le_premier_perime) {
    creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    creer(ARTICLES,
          {{"code", "LAIT"}, {"designation", "Lait"}, {"prix_achat_ht", 400}, {"prix_vente_ht", 600}, {"gere_lots", 1}});
    auto* achat = new PieceDialog(nullptr, db, "FACTURE_ACHAT");
    montrer(*achat);
    taper('S', wxMOD_CONTROL);
    for (const char* lot : {"A", "B"}) {
        saisir("LAIT", "10");
        dans_la_modale([lot](wxDialog& recu) {
            premier<ui::TextCtrl>(recu)->mettre(lot);
            // Lot B is entered after A but expires before it. Both dates are far off, so neither
            // lot is out of date when it is sold.
            premier<ui::DatePicker>(recu)->mettre(*lot == 'A' ? "2099-06-30" : "2099-03-31");
            presser(recu, "Valider");
        });
        taper(WXK_RETURN);
    }
    achat->Close();

    auto& vente = ouvrir();
    taper('S', wxMOD_CONTROL);
    saisir("LAIT", "12");
    // Each lot holds 10, so 12 cannot come from one alone. "Valider" asks whether to spread the
    // quantity, and the answer is prepared before it is pressed.
    dans_la_modale([this](wxDialog& choix) {
        repondre("Oui");  // over two lots
        presser(choix, "Valider");
    });
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Répartition sur plusieurs lots");
    // One line was typed and two are stored, one for each lot.
    EXPECT_EQ(quantites(vente), "LAIT 10, LAIT 2");
}

TEST_F(SaisieDePiece, les_lots_d_une_commande_livree_se_demandent_avant_de_valider) {
    creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    creer(ARTICLES, {{"code", "LAIT"}, {"designation", "Lait"}, {"prix_achat_ht", 400}, {"gere_lots", 1}});
    auto* commande = new PieceDialog(nullptr, db, "BON_COMMANDE_FOU");
    montrer(*commande);
    taper('S', wxMOD_CONTROL);
    saisir("LAIT", "10");
    taper(WXK_RETURN);
    // The order was typed without a lot. The invoice made from it is not validated yet and has a
    // line whose lot is still unknown.
    const std::string facture = documents_service::transformer(db, commande->numero(), "FACTURE_ACHAT", {.statut = "SAISI"});
    commande->Close();
    montrer(*new PieceDialog(nullptr, db, "FACTURE_ACHAT", facture));
    const auto statut = [&] {
        return db.fetch_scalar("SELECT statut FROM entetes_documents WHERE numero = ?", {facture}).texte();
    };
    // Without a lot the validation stops, and the invoice keeps the status SAISI.
    dans_la_modale([](wxDialog& lot) { lot.EndModal(wxID_CANCEL); });
    taper(WXK_RETURN, wxMOD_CONTROL);
    EXPECT_EQ(statut(), "SAISI");
    dans_la_modale([](wxDialog& lot) {
        premier<ui::TextCtrl>(lot)->mettre("A1");
        presser(lot, "Valider");
    });
    taper(WXK_RETURN, wxMOD_CONTROL);
    EXPECT_EQ(statut(), "VALIDE");
    // The whole quantity of 10 went into the lot typed during the validation.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite FROM stocks_lots WHERE lot_numero = 'A1'"), Value(10.0));
}

TEST_F(SaisieDePiece, ce_qu_une_facture_validee_ajoute_a_son_bon_demande_son_lot) {
    creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    creer(ARTICLES, {{"code", "LAIT"}, {"designation", "Lait"}, {"gere_lots", 1}});
    // provenances says for each earlier document whether the goods come from it. The receipt names
    // the order in this way, and is stored without a question.
    const auto recevoir = [&](const char* type, const std::map<std::string, bool>& provenances) {
        return documents_recus::enregistrer(db, {.type_document = type,
                                                 .entete = {{"tiers_code", "GROS"}},
                                                 .lignes = {{{{"article_code", "LAIT"}, {"quantite", 5}, {"lot_numero", "A"}}}},
                                                 .accord = {.provenances = provenances}})
            .document.entete.texte("numero");
    };
    const std::string commande = recevoir("BON_COMMANDE_FOU", {});
    recevoir("BON_RECEPTION", {{commande, true}});
    // The goods came in with the receipt, in lot A, so the invoice made from the same order does
    // not receive them again.
    const std::string facture = documents_service::transformer(db, commande, "FACTURE_ACHAT", {.statut = "VALIDE"});
    auto& piece = *new PieceDialog(nullptr, db, "FACTURE_ACHAT", facture);
    montrer(piece);
    auto& liste = *premier<PieceLignes>(piece);
    liste.SetFocus();
    liste.selectionner(0);
    taper(WXK_RETURN);
    // The invoice goes from 5 to 7. The 5 of the receipt keep their line, and the 2 more become a
    // second line which needs its own lot.
    ecrire("7");
    dans_la_modale([](wxDialog& lot) {
        premier<ui::TextCtrl>(lot)->mettre("B");
        presser(lot, "Valider");
    });
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(piece), "LAIT 5, LAIT 2");
    // Only what was added is in lot B, not the whole 7.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite FROM stocks_lots WHERE lot_numero = 'B'"), Value(2.0));
}

TEST_F(SaisieDePiece, une_facture_saisie_seule_demande_quelle_commande_elle_livre) {
    const std::string commande =
        piece("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 40}}, {{"article_code", "SEL"}}});
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    saisir("RIZ", "30");
    // The first article found in the order brings the question. The answer holds for the document,
    // so SEL further down is stored without a box being prepared.
    dans_la_modale([this](wxDialog& choix) {
        titre = en_utf8(choix.GetTitle());
        presser(choix, "Continuer");
    });
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Commande en attente");
    saisir("SEL", "1");  // it is known now
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "RIZ 30, SEL 1");
    EXPECT_EQ(db.fetch_scalar("SELECT document_origine_numero FROM entetes_documents WHERE numero = ?", {facture.numero()}),
              Value(commande));
}

TEST_F(SaisieDePiece, ce_qui_vient_en_plus_d_un_bon_ne_se_demande_qu_une_fois) {
    // The delivery note has already taken 4 from the 40, so 36 are left when the invoice is typed.
    const std::string bon = piece("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 4}}});
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    saisir("RIZ", "4");
    dans_la_modale([this](wxDialog& choix) {
        titre = en_utf8(choix.GetTitle());
        // The invoice takes out 4 more, which leaves 32. The answer is remembered: the validation
        // below prepares no box and must not need one.
        presser(choix, "Non : elle vient en plus");
    });
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Déjà livré ?");
    const auto stock = [&] { return db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'RIZ'").reel(); };
    EXPECT_EQ(stock(), 32);
    presser(facture, "✓  Valider");
    EXPECT_EQ(db.fetch_scalar("SELECT statut FROM entetes_documents WHERE numero = ?", {facture.numero()}), Value("VALIDE"));

    // He thinks again.
    dans_la_modale([](wxDialog& choix) { presser(choix, "Continuer"); });
    presser(facture, "Origine…");
    // The invoice now bills the delivery note, so its own 4 go back and only those of the note are
    // out: 40 - 4 = 36.
    EXPECT_EQ(stock(), 36);
    EXPECT_EQ(db.fetch_scalar("SELECT document_origine_numero FROM entetes_documents WHERE numero = ?", {facture.numero()}),
              Value(bon));

    // And again: it came in addition after all.
    dans_la_modale([](wxDialog& choix) {
        // Once linked, the choice also offers to say that the goods do not come from that note.
        // "Continuer" takes it as proposed, and the invoice takes out its 4 again.
        EXPECT_THAT(textes(choix), HasSubstr("ne vient pas de"));
        presser(choix, "Continuer");
    });
    presser(facture, "Origine…");
    EXPECT_EQ(stock(), 32);
}

TEST_F(SaisieDePiece, entree_ne_perd_aucune_sortie) {
    const std::string facture = piece("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 10}}});
    const auto stock = [&] { return db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'RIZ'").reel(); };
    // Another quantity may be another delivery; the same one is that of the invoice.
    for (const auto& [quantite, sorti] : {std::pair("4", 4), {"10", 0}}) {
        // Read again at each turn, because the first note lowers the stock for the second.
        const double avant = stock();
        auto* bon = new PieceDialog(nullptr, db, "BON_LIVRAISON_CLI");
        montrer(*bon);
        laisser_faire();
        ecrire("BINTA");
        taper(WXK_RETURN);
        taper(WXK_RETURN);
        saisir("RIZ", quantite);
        dans_la_modale([&](wxDialog& choix) {
            EXPECT_THAT(textes(choix), testing::AllOf(HasSubstr("× 10"), HasSubstr(facture)));
            // Enter inside the box takes the answer proposed, which is the point of the test: a
            // key pressed too fast must not lose a movement.
            taper(WXK_RETURN);
        });
        taper(WXK_RETURN);
        EXPECT_EQ(stock(), avant - sorti) << quantite;
        bon->Destroy();
    }
}

TEST_F(SaisieDePiece, tous_les_bons_a_facturer_se_proposent) {
    std::vector<provenance::Source> bons;
    // 25 notes fall in December and 35 in November. With the order added after them there are 61
    // rows, of which 60 are delivery notes.
    for (int i = 1; i <= 60; ++i)
        bons.push_back({.numero = "BL-" + std::to_string(i),
                        .jour = i <= 25 ? "2026-12-01" : "2026-11-30",
                        .articles = {{"RIZ", "Riz", 1}},
                        .bon = true});
    bons.push_back({.numero = "BC-1", .jour = "2026-11-30", .articles = {{"RIZ", "Riz", 1}}});  // nobody has delivered it
    // Opens the list, makes one gesture and confirms with Enter. A choice that was cancelled would
    // give an empty set.
    const auto choisir = [&](const std::function<void(wxDialog&)>& geste) {
        dans_la_modale([&](wxDialog& choix) {
            EXPECT_EQ(premier<TbListCtrl>(choix)->GetItemCount(), 61);
            EXPECT_LE(choix.GetSize().y, wxGetDisplaySize().y) << "they scroll";
            geste(choix);
            taper(WXK_RETURN);
        });
        return choisir_bons(nullptr, {.sources = bons, .proposes = 1}).value_or(BonsChoisis()).numeros;
    };
    // proposes is 1, so the first row is ticked before anything is done.
    EXPECT_EQ(choisir([](wxDialog&) {}), std::set<std::string>{"BL-1"});
    // Down goes to the second row and the space bar ticks it. The first keeps its tick.
    EXPECT_EQ(choisir([](wxDialog&) { taper(WXK_DOWN), taper(WXK_SPACE); }), (std::set<std::string>{"BL-1", "BL-2"}));
    // The month ticks its own 35 notes and not the order of the same month. BL-1, ticked at the
    // start but from December, is no longer in the set.
    EXPECT_EQ(choisir([](wxDialog& choix) { presser(choix, "Novembre 2026"); }).size(), 35);
    // "Tout cocher" leaves the order out as well: 60 and not 61.
    EXPECT_EQ(choisir([](wxDialog& choix) { presser(choix, "Tout cocher"); }).size(), 60);
}

TEST_F(SaisieDePiece, une_facture_reprend_les_bons_coches_sans_rien_taper) {
    piece("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    piece("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}, {"quantite", 3}}, {{"article_code", "SEL"}, {"quantite", 7}}});
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    EXPECT_THAT(textes(facture), HasSubstr("Livré sans facture : 2 "));
    dans_la_modale([](wxDialog& choix) {
        presser(choix, "Tout cocher");
        presser(choix, "Continuer");
    });
    // No article has been typed. The lines of both notes are copied, and the two quantities of RIZ
    // stay apart.
    presser(facture, "Origine…");
    EXPECT_EQ(quantites(facture), "RIZ 2, RIZ 3, SEL 7");

    // One more came meanwhile.
    piece("BON_LIVRAISON_CLI", {{{"article_code", "SEL"}}});
    // The invoice has origins now, so the button first shows them, and its "Continuer" leads to
    // the notes not yet billed. The inner answer is prepared before that.
    dans_la_modale([](wxDialog& origines) {
        dans_la_modale([](wxDialog& choix) { presser(choix, "Continuer"); });
        presser(origines, "Continuer");
    });
    presser(facture, "Origine…");
    EXPECT_EQ(quantites(facture), "RIZ 2, RIZ 3, SEL 7, SEL 1");
    // 40 - 2 - 3 = 35: the notes took the goods out, and the invoice that bills them takes nothing
    // more.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'RIZ'").reel(), 35);
}

TEST_F(SaisieDePiece, changer_le_client_nomme_tous_les_bons_factures) {
    const std::string bons[] = {piece("BON_LIVRAISON_CLI", {{{"article_code", "RIZ"}}}),
                                piece("BON_LIVRAISON_CLI", {{{"article_code", "SEL"}}})};
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    // RIZ alone is typed. Ticking both notes in the question also brings in the SEL of the second
    // one.
    saisir("RIZ", "1");
    dans_la_modale([this](wxDialog& choix) {
        titre = en_utf8(choix.GetTitle());
        presser(choix, "Tout cocher");
        presser(choix, "Continuer");
    });
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Déjà livré ?");
    EXPECT_EQ(quantites(facture), "RIZ 1, SEL 1");
    const auto stock = [&] {
        return db.fetch_scalar("SELECT SUM(quantite_reelle) FROM stocks WHERE article_code <> 'HUILE'").reel();
    };
    // 40 + 200, less the one RIZ and the one SEL of the notes. The invoice has not moved anything.
    EXPECT_EQ(stock(), 238);
    dans_la_modale([&](wxDialog& question) {
        // The notes belong to the first client and cannot follow to another. The question names
        // both of them and says that the goods go out once more.
        EXPECT_THAT(textes(question), testing::AllOf(HasSubstr(bons[0] + ", " + bons[1]), HasSubstr("sort encore une fois")));
        presser(question, "Non");
    });
    premier<SearchableComboBox>(facture)->champ()->SetFocus();
    premier<SearchableComboBox>(facture)->champ()->SelectAll();
    ecrire("KOUA");
    taper(WXK_RETURN);
    // The two articles of the invoice have gone out again on top of those of the notes: 238 - 2.
    EXPECT_EQ(stock(), 236);
}

TEST_F(SaisieDePiece, qui_s_est_trompe_de_commande_en_choisit_une_autre) {
    std::string commandes[2];
    // Two orders that are alike in everything but their number, so only the choice made in the box
    // can tell them apart.
    for (std::string& commande : commandes) commande = piece("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 4}}});
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    for (const std::string& commande : commandes) {
        saisir("RIZ", "2");
        dans_la_modale([&](wxDialog& choix) {
            // The first turn takes the order proposed and the second goes down to the other one.
            if (commande == commandes[1]) taper(WXK_DOWN);
            presser(choix, "Continuer");
        });
        taper(WXK_RETURN);
        EXPECT_EQ(db.fetch_scalar("SELECT document_origine_numero FROM entetes_documents WHERE numero = ?", {facture.numero()}),
                  Value(commande));
        auto& liste = *premier<PieceLignes>(facture);
        liste.SetFocus();
        liste.selectionner(0);
        // Deleting the only line must also let go of the order chosen. Otherwise the next RIZ
        // would stay tied to the first one, and the second turn would fail.
        taper(WXK_DELETE);  // and the next line is typed at once
    }
}

TEST_F(SaisieDePiece, un_retour_prend_le_prix_de_la_facture_choisie) {
    // Sold at 300, while the card of the article says 350. The return must take the price really
    // paid.
    const std::string facture = piece("FACTURE_VENTE", {{{"article_code", "SEL"}, {"quantite", 5}, {"prix_unitaire_ht", 300}}});
    auto* retour = new PieceDialog(nullptr, db, "RETOUR_VENTE");
    montrer(*retour);
    laisser_faire();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    saisir("SEL", "2");
    repondre("Continuer");
    taper(WXK_RETURN);
    EXPECT_EQ(titre, "Quelle facture revient ?");
    // The invoice was chosen with the first line, so this one is stored without a question.
    saisir("SEL", "1");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(*retour), "SEL 2, SEL 1");
    const Row entete = db.table("entetes_documents").where("numero", "=", retour->numero()).first().value();
    // 3 × 300. At the price of the card it would be 1050.
    EXPECT_EQ(entete.reel("total_net_ht"), 900);
    EXPECT_EQ(entete.texte("document_origine_numero"), facture);
}

TEST_F(SaisieDePiece, le_retour_d_une_facture_sait_laquelle) {
    const std::string facture = piece("FACTURE_VENTE", {{{"article_code", "SEL"}, {"quantite", 5}, {"prix_unitaire_ht", 300}}});
    piece("FACTURE_VENTE", {{{"article_code", "SEL"}, {"quantite", 5}}});  // a later one
    auto* retour = new PieceDialog(nullptr, db, "RETOUR_VENTE");
    // Given before the window is shown. The client comes with the invoice, so one Enter saves the
    // head below.
    retour->proposer_facture(facture);
    montrer(*retour);
    laisser_faire();
    taper(WXK_RETURN);
    // Only 5 were sold, so 7 cannot come back. The line stays in the band and the 2 typed next
    // replaces the quantity.
    saisir("SEL", "7");
    repondre("OK");
    taper(WXK_RETURN);
    ecrire("2");
    repondre("Continuer");  // the same invoice is still proposed first
    taper(WXK_RETURN);
    const Row entete = db.table("entetes_documents").where("numero", "=", retour->numero()).first().value();
    // 2 × 300 from the proposed invoice. The later one, at the price of 350, would give 700.
    EXPECT_EQ(entete.reel("total_net_ht"), 600);
    EXPECT_EQ(entete.texte("document_origine_numero"), facture);
}

TEST_F(SaisieDePiece, deux_clics_sur_un_nombre_le_corrigent) {
    auto& facture = ouvrir();
    ecrire("BINTA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    saisir("SEL", "4");
    taper(WXK_RETURN);
    auto* lignes = premier<PieceLignes>(facture);
    const auto nombre = [&](wxWindow* champ) {  // the one below this field, on the first line
        wxRect ligne;
        lignes->GetItemRect(0, ligne);
        wxUIActionSimulator souris;
        // The columns of the list stand under the fields of the band: the middle of the field
        // gives x and the first row gives y, both on the screen.
        souris.MouseMove(champ->GetScreenRect().x + champ->GetSize().x / 2,
                         lignes->ClientToScreen(ligne.GetPosition()).y + ligne.height / 2);
        laisser_faire();
        souris.MouseDblClick();
        laisser_faire();
        // The double click must bring the line into the band and the focus to the field of that
        // column. Typing before that would go elsewhere.
        attendre([&] { return wxWindow::FindFocus() == champ; });
    };
    const auto ancres = premier<PieceBande>(facture)->ancres();
    const auto colonnes = premier<PieceBande>(facture)->colonnes();
    const auto champ = [&](ColonnePiece colonne) {
        // ancres() and colonnes() follow the same order, so the place of a column in one gives its
        // field in the other.
        return ancres[static_cast<std::size_t>(std::ranges::find(colonnes, colonne) - colonnes.begin())];
    };
    nombre(champ(ColonnePiece::QUANTITE));
    ecrire("3");
    taper(WXK_RETURN);
    nombre(champ(ColonnePiece::PU_HT));
    ecrire("300");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(facture), "SEL 3");
    // 3 × 300 after both corrections. The price of the line was changed, and the article keeps its
    // designation.
    EXPECT_EQ(db.fetch_scalar("SELECT total_net_ht FROM entetes_documents WHERE numero = ?", {facture.numero()}).reel(), 900);
    EXPECT_EQ(db.fetch_scalar("SELECT designation FROM articles WHERE code = 'SEL'").texte(), "Sel fin 1 kg");
}

TEST_F(SaisieDePiece, ce_qui_ne_revient_plus_ne_reste_pas_choisi) {
    // TIC-1 was accepted and TIC-2 refused. The action then fails because of TIC-1: the error
    // still reaches the caller, but the acceptance is taken out so that it does not fail again in
    // the same way.
    Accord accord{.provenances = {{"TIC-1", true}, {"TIC-2", false}}};
    EXPECT_THROW(demander_accord(nullptr, accord, [] { throw ErreurMetier::conflit("TIC-1 a été annulé à la caisse."); }),
                 ErreurMetier);
    EXPECT_EQ(accord.provenances, (std::map<std::string, bool>{{"TIC-2", false}})) << "he is asked again";
}

TEST_F(SaisieDePiece, le_depot_choisi_apres_coup_emmene_les_lignes) {
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    // The shop needs stock of its own: the line of 4 moves there, and RIZ cannot be sold below
    // zero. Its 5 are enough.
    mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = "BOUTIQUE", .quantite = 5, .prix_unitaire = 9000});
    auto& facture = ouvrir();
    ecrire("KOUA");
    taper(WXK_RETURN);
    taper(WXK_RETURN);
    saisir("RIZ", "4");
    taper(WXK_RETURN);
    ui::Choice* depots = nullptr;
    // Goes through the whole tree of windows and keeps the list that offers "Boutique". It calls
    // itself, which is why it is a std::function and not a plain lambda.
    const std::function<void(wxWindow&)> trouver = [&](wxWindow& fenetre) {
        for (wxWindow* enfant : fenetre.GetChildren()) {
            auto* choix = dynamic_cast<ui::Choice*>(enfant);
            if (choix && choix->FindString(en_wx("Boutique")) != wxNOT_FOUND) depots = choix;
            trouver(*enfant);
        }
    };
    trouver(facture);
    const auto choisir = [&](const char* reponse) {
        repondre(reponse);
        depots->SetStringSelection(en_wx("Boutique"));
        // SetStringSelection changes the choice without sending an event, so the one that a user
        // would cause is made by hand.
        wxCommandEvent e(wxEVT_CHOICE, depots->GetId());
        e.SetEventObject(depots);
        depots->ProcessWindowEvent(e);
    };
    const auto la_ligne = [&] { return db.fetch_scalar("SELECT depot_code FROM lignes_documents").texte(); };
    // "Non" leaves the line in its first depot, and "Oui" moves it. The lambda reads the table
    // again at each call.
    choisir("Non");
    EXPECT_EQ(la_ligne(), DEPOT);
    choisir("Oui");
    EXPECT_EQ(la_ligne(), "BOUTIQUE");
}

TEST_F(SaisieDePiece, un_transfert_se_relit_et_ne_change_plus_une_fois_valide) {
    creer(DEPOTS, {{"code", "BOUTIQUE"}, {"libelle", "Boutique"}});
    // The head is written straight into the table with both depots, the one that gives and the one
    // that receives, before the window opens on it.
    db.insert("entetes_documents", {{"numero", "TR-1"},
                                    {"type_document", "MVT_TRANSFERT"},
                                    {"sens", "ACHAT"},
                                    {"tiers_type", "FOURNISSEUR"},
                                    {"tiers_nom", ""},
                                    {"date_document", aujourdhui()},
                                    {"depot_code", DEPOT},
                                    {"depot_dest_code", "BOUTIQUE"},
                                    {"impact_stock", 1},
                                    {"statut", "SAISI"}});
    auto* transfert = new PieceDialog(nullptr, db, "MVT_TRANSFERT", "TR-1");
    montrer(*transfert);
    saisir("RIZ", "4");
    taper(WXK_RETURN);
    EXPECT_EQ(quantites(*transfert), "RIZ 4");
    // Nothing is sold in a transfer, so there is no tax between the two totals.
    EXPECT_EQ(db.fetch_scalar("SELECT total_ttc - total_net_ht FROM entetes_documents WHERE numero = 'TR-1'"), Value(0.0));
    // The 4 reach the other depot as soon as the line is stored, before the validation. After it
    // the band is disabled and the line can no longer be changed.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'RIZ' AND depot_code = 'BOUTIQUE'"),
              Value(4.0));
    taper(WXK_RETURN, wxMOD_CONTROL);
    EXPECT_FALSE(premier<PieceBande>(*transfert)->IsEnabled());
}

TEST_F(TestInterface, une_facture_entamee_se_ferme_sans_le_serveur) {
    if (BaseDeTest::serveur(Moteur::MYSQL).empty()) GTEST_SKIP();
    BaseDeTest base(Moteur::MYSQL, BaseDeTest::SOCIETE);
    base->insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}});
    base->insert("articles", {{"code", "POSE"}, {"designation", "Pose"}, {"type_article", "SERVICE"}, {"prix_vente_ht", 500}});
    // base speaks to the server directly and db goes through the relay. When the relay falls
    // silent the window is cut off, while the test can still read the tables through base.
    RelaisDeTest relais(base.params());
    DatabaseWorker db(Moteur::MYSQL, relais.params);
    PieceDialog facture(nullptr, db, "FACTURE_VENTE");
    // Set up here, but run by the ShowModal at the end, once the window is open.
    dans_la_modale([&](wxDialog&) {
        taper('S', wxMOD_CONTROL);
        EXPECT_NE(facture.numero(), "");
        for (const char touche : {'P', 'O', 'S', 'E'}) taper(touche);
        // The four Enters take the line through its remaining fields and store it. POSE is a
        // service, so no stock is needed.
        for (int i = 0; i < 4; ++i) taper(WXK_RETURN);
        EXPECT_EQ(base->fetch_scalar("SELECT COUNT(*) FROM lignes_documents"), Value(1));
        // From here on the window gets no answer. The R typed next begins a line, so closing asks
        // first, and must then succeed without the server.
        relais.muet = true;
        taper('R');
        dans_la_modale([&](wxDialog& question) { presser(question, "Oui"); });
        facture.Close();
    });
    facture.ShowModal();
    EXPECT_FALSE(facture.IsShown());
}

TEST_F(TestInterface, ce_qu_un_autre_change_pendant_une_coupure_laisse_la_ligne_saisie) {
    if (BaseDeTest::serveur(Moteur::MYSQL).empty()) GTEST_SKIP();
    BaseDeTest base(Moteur::MYSQL, BaseDeTest::SOCIETE);
    base->insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}});
    for (const char* code : {"POSE", "VOYAGE"})
        base->insert("articles", {{"code", code}, {"designation", code}, {"type_article", "SERVICE"}, {"prix_vente_ht", 500}});
    RelaisDeTest relais(base.params());
    DatabaseWorker db(Moteur::MYSQL, relais.params);
    PieceDialog facture(nullptr, db, "FACTURE_VENTE");
    // Types the text and then Enter, so that one call fills one field.
    const auto ecrire = [](const char* texte) {
        for (; *texte; ++texte) taper(*texte);
        taper(WXK_RETURN);
    };
    const auto lignes = [&] { return base->fetch_scalar("SELECT COUNT(*) FROM lignes_documents").entier(); };
    dans_la_modale([&](wxDialog&) {
        taper('S', wxMOD_CONTROL);
        ecrire("VOYAGE");
        relais.muet = true;
        // The server does not answer when the line is to be stored, and the refusal is closed.
        // VOYAGE and its quantity stay in the band.
        dans_la_modale([](wxDialog& refus) { refus.EndModal(wxID_OK); });
        ecrire("3");
        {
            const ActeLibre acte;
            // Another workstation adds a line through base, which does not pass by the relay,
            // while the window is cut off.
            DocumentEnCours autre(*base, *base->fetch_one("SELECT * FROM entetes_documents"));
            autre.poser(autre.ligne("POSE", 1));
            autre.enregistrer();
        }
        relais.muet = false;
        // A server that has failed to answer stays marked as silent for a while. Without this wait
        // the next Enter could be refused although the link is back.
        attendre([&] { return !Garde::est_muet(Moteur::MYSQL, relais.params); });
        // The first Enter shows the line added elsewhere and stores nothing: the count is still 1.
        // The second one stores VOYAGE beside it, which makes 2.
        taper(WXK_RETURN);  // he sees the other line
        EXPECT_EQ(lignes(), 1);
        EXPECT_EQ(premier<PieceBande>(facture)->article(), "VOYAGE");
        taper(WXK_RETURN);
        EXPECT_EQ(lignes(), 2);
        facture.EndModal(wxID_CANCEL);
    });
    facture.ShowModal();
}
