// The windows of stock: what is typed by hand, who sees which movements, and lots that expire.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/stock/choix_lot.h"
#include "ui/stock/fiche_lot.h"
#include "ui/stock/mouvement_saisie_dialog.h"
#include "ui/stock/propositions_commandes.h"
#include "ui/stock/regularisation_pmp_dialog.h"

using mouvements_service::Genre;

using testing::HasSubstr, testing::Not;

namespace {

// Each test runs on its own SQLite company and its own frame. The constructor adds only the second
// depot, so D1 has to exist in that company already. RIZ is a plain article, while LAIT is
// followed by lot and by expiry date, which makes the windows ask for more.
class FenetresDeStock : public TestInterface {
protected:
    static constexpr const char *D1 = "DEPOT-PRINCIPAL", *D2 = "BOUTIQUE";

    FenetresDeStock() {
        db.insert("depots", {{"code", D2}, {"libelle", "Boutique"}});
        article("RIZ");
        article("LAIT", {{"gere_lots", 1}, {"gere_peremption", 1}});
    }
    void article(const char* code, const Row& autres = {}) {
        // What a test passes in autres is laid over these defaults, so it can add columns or
        // replace one of them.
        db.insert("articles", Row{{"code", code}, {"designation", code}, {"vendre_en_negatif", 0}}.mettre(autres));
    }
    // The unit cost is fixed at 100, and later amounts come from it: 10 in are worth 1 000, 4 out
    // are worth 400. The expiry date is today plus dans days, negative for a lot already expired.
    // Without a lot number dans is ignored and the date stays empty.
    void entrer(const char* code, double quantite, const char* lot = "", int dans = 0, const char* depot = D1) {
        mouvements_service::creer_entree(
            db, {code, depot, quantite, 100, lot, *lot ? Date::aujourdhui().plus_jours(dans).texte() : ""});
    }
    double stock(const char* code, const char* depot = D1) { return mouvements_service::etat_stock(db, code, depot).quantite; }

    // The keys go to whatever holds the focus, so the caller must have brought it to the right
    // field. The text is sent byte by byte, which suits ASCII only: an accented letter in UTF-8
    // would arrive as two keys.
    static void ecrire(const char* texte) {
        for (const char* c = texte; *c; ++c) taper(*c);
        laisser_faire();
    }
    /// What a box says; a question is answered by yes.
    static void lire_boite(std::string& dit) {
        // This only prepares the answer; dit is filled when the next box opens. It must therefore
        // be called before the action that opens the box, and the string must outlive that action.
        // Text is appended, not replaced.
        dans_la_modale([&](wxDialog& boite) {
            for (wxWindow* texte : textes(boite)) dit += en_utf8(texte->GetLabel()) + "\n";
            boite.EndModal(wxYES);
        });
    }
    // A hidden window is skipped with everything inside it, so a text counts as read only if its
    // parents below the starting window are shown too. The assertions that some text is absent
    // depend on this.
    static std::vector<wxWindow*> textes(wxWindow& dans) {
        std::vector<wxWindow*> trouves;
        for (wxWindow* enfant : dans.GetChildren()) {
            if (!enfant->IsShown()) continue;
            if (dynamic_cast<wxStaticText*>(enfant)) trouves.push_back(enfant);
            for (wxWindow* t : textes(*enfant)) trouves.push_back(t);
        }
        return trouves;
    }
    static std::string tous_les_textes(wxWindow& dans) {
        std::string tout;
        for (wxWindow* t : textes(dans)) tout += en_utf8(t->GetLabel()) + "\n";
        return tout;
    }
    // The panel becomes a child of the frame, which owns it under the wxWidgets rule for parents;
    // tests keep a reference and delete nothing. An earlier panel stays usable when another is
    // opened.
    BaseCrudPanel& ouvrir(const char* ecran) {
        auto* panneau = dynamic_cast<BaseCrudPanel*>(ecrans::creer(ecran, ecran, fenetre, db));
        panneau->SetSize(fenetre->GetClientSize());
        return *panneau;
    }

    // Must stay above db, which is bound to the object held here: members are initialised in the
    // order they are declared.
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    ui::Frame* fenetre = new ui::Frame(nullptr, "Stock");
};

}  // namespace

TEST_F(FenetresDeStock, un_mouvement_se_saisit_au_clavier) {
    MouvementSaisieDialog entree(nullptr, db, Genre::ENTREE);
    // No line here sets the focus: each text lands where the last Enter or scan left it. The waits
    // look for a text that proves the window has reached the next step, otherwise keys could be
    // typed too early.
    dans_la_modale([&](wxDialog& f) {
        ecrire("riz");
        taper(WXK_RETURN);
        attendre([&] { return tous_les_textes(f).find("En stock dans ce") != std::string::npos; });
        taper(WXK_RETURN);  // without a quantity the window stays
        attendre([&] { return tous_les_textes(f).find("invalide") != std::string::npos; });
        // Scanning another article in the middle of the entry neither replaces RIZ nor ends up in
        // the quantity: the 12,5 typed next is still booked on RIZ.
        scanner("LAIT");
        attendre([&] { return tous_les_textes(f).find("scanné") != std::string::npos; });
        ecrire("12,5");
        taper(WXK_RETURN);
        // Enter on a valid quantity does not save yet, it first brings up the question of the
        // cost. The second Enter, after 40, closes the window.
        attendre([&] { return tous_les_textes(f).find("coûté") != std::string::npos; });
        ecrire("40");
        taper(WXK_RETURN);
    });
    EXPECT_EQ(entree.ShowModal(), wxID_OK);
    EXPECT_EQ(stock("RIZ"), 12.5);
    // Nothing was in stock before, so the weighted average is simply the cost of this entry.
    EXPECT_EQ(mouvements_service::etat_stock(db, "RIZ", D1).prix_moyen, 40);

    // One row carries a transfer, and takes goods that the depot has.
    MouvementSaisieDialog transfert(nullptr, db, Genre::TRANSFERT);
    std::string refus;
    dans_la_modale([&](wxDialog& f) {
        ecrire("riz");
        taper(WXK_RETURN);
        attendre([&] { return tous_les_textes(f).find("12,5") != std::string::npos; });
        ecrire("20");
        // The answer has to be prepared before Enter, because the refusal opens while that key is
        // being handled. 20 is more than the 12.5 in the depot, and the box must quote what is
        // there.
        lire_boite(refus);
        taper(WXK_RETURN);
        attendre([&] { return !refus.empty(); });
        activer(f);
        // Backspace turns the refused 20 into 2, which the stock covers: 12.5 - 2 leaves 10.5 in
        // the main depot and puts 2 in the shop.
        taper(WXK_BACK);
        taper(WXK_RETURN);
    });
    EXPECT_EQ(transfert.ShowModal(), wxID_OK);
    EXPECT_THAT(refus, HasSubstr("12"));
    EXPECT_EQ(transfert.numeros().size(), 1u);
    EXPECT_EQ(stock("RIZ"), 10.5);
    EXPECT_EQ(stock("RIZ", D2), 2);
}

TEST_F(FenetresDeStock, une_entree_suivie_par_lot_demande_son_lot) {
    MouvementSaisieDialog entree(nullptr, db, Genre::ENTREE);
    dans_la_modale([&](wxDialog& f) {
        auto* lot = nommes(f, "N° de lot *").at(0);
        // The lot field exists from the start but stays hidden until the chosen article turns out
        // to be followed by lot.
        EXPECT_FALSE(lot->IsShownOnScreen());
        ecrire("lait");
        taper(WXK_RETURN);
        attendre([&] { return lot->IsShownOnScreen(); });
        ecrire("5");
        taper(WXK_RETURN);  // without a lot the keyboard goes to its field
        ecrire("L7");
        taper(WXK_TAB);
        // A month without a day stands for its last day, so 06/2098 is stored as 2098-06-30.
        ecrire("06/2098");
        taper(WXK_RETURN);
        taper(WXK_RETURN);  // nobody knows what it cost
    });
    EXPECT_EQ(entree.ShowModal(), wxID_OK);
    const Row lot = db.fetch_all("SELECT * FROM lots_articles").at(0);
    // The number is expected in lower case although the test types L7.
    EXPECT_EQ(lot.texte("numero_lot") + " " + lot.texte("date_peremption"), "l7 2098-06-30");
}

TEST_F(FenetresDeStock, chacun_voit_les_mouvements_de_ses_depots) {
    auto& ouverte_vide = ouvrir("mouvements");
    entrer("RIZ", 10);
    // The panel was opened on an empty table, so this checks that a reload brings in the totals as
    // well as the rows. The space after 10 keeps the match from accepting 100 or 10,5.
    ouverte_vide.recharger();
    EXPECT_THAT(tous_les_textes(ouverte_vide), HasSubstr("Quantité : 10 "));
    entrer("RIZ", 7, "", 0, D2);
    mouvements_service::creer_transfert(db, {"RIZ", D2, D1, 3});
    // Two entries and one transfer make three: a transfer counts once, although it touches two
    // depots.
    EXPECT_THAT(tous_les_textes(ouvrir("mouvements")), HasSubstr("3 mouvements"));

    connecter("awa", {{"mouvements_stock", {"LIST"}}});
    // The row takes the id of the connected session, so that the depot right below applies to the
    // same user.
    db.insert("utilisateurs", {{"id", rbac().user_id()}, {"login", "awa"}});
    db.insert("droits_depots_utilisateurs",
              {{"utilisateur_id", rbac().user_id()}, {"depot_code", D1}, {"droit", "CONSULTATION"}});
    auto& limitee = ouvrir("mouvements");
    // Of the three movements awa sees two: the 10 that came into D1 and the transfer of 3 that
    // reaches it. The 7 entered in the shop stay out, and the transfer is totalled apart, so the
    // quantity remains 10. With the LIST right alone there is no value and no transfer button.
    EXPECT_THAT(tous_les_textes(limitee), testing::AllOf(HasSubstr("2 mouvements"), HasSubstr("Transferts : 3"),
                                                         HasSubstr("Quantité : 10"), testing::Not(HasSubstr("Valeur"))))
        << "nor what they cost";
    EXPECT_TRUE(nommes(limitee, "Transfert").empty());
}

TEST_F(FenetresDeStock, les_lots_perimes_se_destockent_ensemble) {
    // Two lots are out of date, one in each depot, and one is still good for 90 days. Clearing the
    // first two takes 15 down to the 5 of FRAIS.
    entrer("LAIT", 4, "VIEUX", -3);
    entrer("LAIT", 6, "ANCIEN", -1, D2);
    entrer("LAIT", 5, "FRAIS", 90);
    auto& lots = ouvrir("lots");
    EXPECT_THAT(tous_les_textes(lots), HasSubstr("2 lot(s) périmé(s)"));
    std::string question;
    lire_boite(question);
    presser(lots, "Tout déstocker");
    EXPECT_THAT(question, testing::AllOf(HasSubstr("VIEUX"), HasSubstr("ANCIEN"), Not(HasSubstr("FRAIS"))));
    EXPECT_EQ(stock("LAIT") + stock("LAIT", D2), 5);
    EXPECT_THAT(tous_les_textes(lots), testing::AllOf(HasSubstr("1 lot(s)"), Not(HasSubstr("périmé(s)"))));

    // The date was wrong: what comes in again under that number is sold again, if its user says so.
    std::string sur_la_date;
    // Two boxes follow each other, first about the status of the lot, then about its date. The
    // reader of the second is set while the first is still open, since accorder_lot does not
    // return in between.
    dans_la_modale([&](wxDialog& sur_le_statut) {
        lire_boite(sur_la_date);
        sur_le_statut.EndModal(wxYES);
    });
    accorder_lot(nullptr, db, "LAIT", {"VIEUX", Date::aujourdhui().plus_jours(60).texte()});
    EXPECT_THAT(sur_la_date, HasSubstr("La remplacer"));
    entrer("LAIT", 2, "VIEUX", 60);
    // Selling 7 needs the 5 of FRAIS and the 2 that came back under VIEUX. Two lots in the answer
    // show that VIEUX can be sold again.
    EXPECT_EQ(lots_service::repartir_vente(db, "LAIT", 7, D1).size(), 2u);
}

TEST_F(FenetresDeStock, la_fiche_d_un_lot_garde_ce_que_ses_mouvements_nomment) {
    entrer("LAIT", 4, "L1", 30);
    const Value lot = db.fetch_scalar("SELECT id FROM lots_articles WHERE numero_lot = 'L1'");
    std::string refus;
    dans_la_modale([&](wxDialog& fiche) {
        EXPECT_THAT(tous_les_textes(fiche), HasSubstr("30 jour(s)"));
        // On an existing lot the article is fixed, because its movements already refer to it.
        EXPECT_FALSE(premier<ChampArticle>(fiche)->IsEnabled());
        lire_boite(refus);
        presser(fiche, "Supprimer");
        // The refused deletion leaves the sheet open, so the test has to close it.
        fiche.EndModal(wxID_CANCEL);
    });
    FicheLot(nullptr, db, lot).montrer();
    EXPECT_THAT(refus, HasSubstr("a encore du stock"));
    EXPECT_TRUE(db.table("lots_articles").where("numero_lot", "=", "L1").exists());
}

TEST_F(FenetresDeStock, un_lot_se_cree_avant_sa_reception) {
    db.execute("UPDATE articles SET duree_conservation_jours = 90 WHERE code = 'LAIT'");
    dans_la_modale([&](wxDialog& fiche) {
        ecrire("lait");
        taper(WXK_RETURN);
        // Choosing the article is enough to apply its shelf life: the 90 days set above appear
        // before anything is typed about a date.
        attendre([&] { return tous_les_textes(fiche).find("90 jour(s)") != std::string::npos; });
        ecrire("l9");
        taper('S', wxMOD_CONTROL);
    });
    // Without an id the sheet creates a lot, and no stock movement is needed for it.
    EXPECT_EQ(FicheLot(nullptr, db).montrer(), IssueFiche::CREEE);
    const Row lot = db.table("lots_articles").first().value_or(Row());
    EXPECT_EQ(lot.texte("article_code") + " " + lot.texte("numero_lot"), "LAIT l9");
}

TEST_F(FenetresDeStock, ce_qui_manque_se_commande_et_ne_se_propose_plus) {
    db.insert("fournisseurs", {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    article("SEL", {{"stock_mini", 5}, {"stock_maxi", 20}, {"fournisseur_principal_code", "GROS"}});
    // Both articles are at zero, below their minimum of 5. THE has no supplier, so it is counted
    // among the two to reorder but not ticked, which leaves one article and one order.
    article("THE", {{"stock_mini", 5}, {"stock_maxi", 20}});  // from nobody
    std::string question, bilan;
    dans_la_modale([&](wxDialog& fenetre) {
        EXPECT_THAT(tous_les_textes(fenetre), testing::AllOf(HasSubstr("2 article(s) à recommander — 1 sans fournisseur"),
                                                             HasSubstr("1 article(s) coché(s) — 1 bon(s)")));
        dans_la_modale([&](wxDialog& boite) {
            question = tous_les_textes(boite);
            // The summary opens after the question is answered, so its reader is prepared before
            // yes is given.
            lire_boite(bilan);
            boite.EndModal(wxYES);
        });
        presser(fenetre, "Créer les bons de commande");
        laisser_faire();
        // SEL is now on order and is no longer proposed; only THE remains.
        EXPECT_THAT(tous_les_textes(fenetre), HasSubstr("1 article(s) à recommander"));
        fenetre.EndModal(wxID_CANCEL);
    });
    // The result tells whether orders were created, not how the window was closed: it is true
    // although the window ends on cancel.
    EXPECT_TRUE(proposer_commandes(nullptr, db));
    EXPECT_THAT(bilan, HasSubstr("Le grossiste : 1 ligne(s)"));
}

TEST_F(FenetresDeStock, un_stock_valorise_a_zero_retrouve_son_prix_d_achat) {
    entrer("RIZ", 10);
    db.execute("UPDATE stocks SET prix_moyen_pondere = 0, valeur_stock = 0");
    std::string bilan;
    dans_la_modale([&](wxDialog& fenetre) {
        presser(fenetre, "Analyser");
        EXPECT_THAT(tous_les_textes(fenetre), testing::AllOf(HasSubstr("Stock valorisé à 0 : 1"), HasSubstr("0 → 1\u202F000")));
        dans_la_modale([&](wxDialog& boite) {
            lire_boite(bilan);
            boite.EndModal(wxYES);
        });
        presser(fenetre, "Régulariser la sélection");
        laisser_faire();
        EXPECT_THAT(tous_les_textes(fenetre), HasSubstr("Aucune anomalie"));
        fenetre.EndModal(wxID_CANCEL);
    });
    EXPECT_TRUE(regulariser_pmp(nullptr, db));
    EXPECT_EQ(db.fetch_scalar("SELECT valeur_stock FROM stocks").reel(), 1000);
}

TEST_F(FenetresDeStock, le_journal_s_ouvre_sur_la_periode_sans_transferts) {
    entrer("RIZ", 10);
    mouvements_service::creer_transfert(db, {"RIZ", D1, D2, 3});
    mouvements_service::creer_sortie(db, {"RIZ", D1, 4});
    auto& journal = ouvrir("journal_stock");
    // The entry and the exit are listed, the transfer is not: it moves goods between depots
    // without changing what the company holds.
    EXPECT_THAT(tous_les_textes(journal), HasSubstr("2 mouvements"));
    // The totals are waited for rather than read at once. Four out at the average of 100 make 400.
    attendre([&] {
        return tous_les_textes(journal).find("Entrées : 10  /  1\u202F000      Sorties : 4  /  400") != std::string::npos;
    });
    connecter("rose", {{"mouvements_stock", {"LIST"}}});  // who keeps the goods need not know what they cost
    const std::string lu = tous_les_textes(ouvrir("journal_stock"));
    // The quantity stays readable and a dash takes the place of its value.
    EXPECT_THAT(lu, AllOf(HasSubstr("Entrées : 10  /  —"), Not(HasSubstr("1\u202F000"))));
}
