/*
 * Checks the sheet of a price list at two levels: what it shows while it is open, and what the
 * database holds after a save or an assignment. Each test opens an existing list by its code and
 * acts from inside the modal window. The default flag is written by saving the sheet, whereas
 * articles are assigned and removed at once, which is why their count is read while the sheet is
 * still open.
 */
#include "ui/tarification/type_tarif_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/virtual_list_ctrl.h"

namespace {

class Tarif : public TypeTarifDialog {
public:
    using TypeTarifDialog::TypeTarifDialog, TypeTarifDialog::champ, TypeTarifDialog::montrer_page;
};

class Tarifs : public TestInterface {
protected:
    Tarifs() {
        for (const char* code : {"DETAIL", "GROS"}) db.insert("types_tarifs", {{"code", code}, {"libelle", code}});
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}});
        db.insert("articles", {{"code", "HUILE"}, {"designation", "Huile"}});
    }
    // The actions receive the sheet itself rather than the plain dialog, so they can reach the
    // fields that the subclass makes public. They must close the window, by saving or by EndModal,
    // or montrer would not return.
    void ouvrir(const char* code, const std::function<void(Tarif&)>& agir) {
        Tarif fiche(nullptr, db, db.fetch_scalar("SELECT id FROM types_tarifs WHERE code = ?", {code}));
        dans_la_modale([&](wxDialog&) { agir(fiche); });
        fiche.montrer();
    }
    // The codes are joined without a separator, so two defaults at once would show up as one
    // longer string and none gives an empty one.
    std::string defauts() {
        std::string codes;
        for (const Row& t : db.fetch_all("SELECT code FROM types_tarifs WHERE est_defaut = 1")) codes += t.texte("code");
        return codes;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

TEST_F(Tarifs, un_seul_est_celui_de_l_application_et_il_est_actif) {
    // DETAIL is made the default first, then GROS: the second save has to take the flag away from
    // the first.
    for (const char* code : {"DETAIL", "GROS"})
        ouvrir(code, [](Tarif& fiche) {
            fiche.champ("est_defaut").mettre(1);
            taper('S', wxMOD_CONTROL);
        });
    EXPECT_EQ(defauts(), "GROS");
    ouvrir("GROS", [](Tarif& fiche) {
        auto* actif = dynamic_cast<wxCheckBox*>(fiche.champ("actif").controle());
        actif->SetFocus();
        // The space bar unticks the box as a user does, so the sheet reacts to the event. The
        // default box must then be both unticked and disabled, since an inactive list cannot be
        // the default.
        taper(WXK_SPACE);
        EXPECT_FALSE(fiche.champ("est_defaut").valeur().vrai() || fiche.champ("est_defaut").controle()->IsEnabled());
        taper('S', wxMOD_CONTROL);
    });
    // No other list takes over when the default one is deactivated.
    EXPECT_EQ(defauts(), "");
}

TEST_F(Tarifs, ne_dit_pas_qu_il_n_y_en_a_pas_par_defaut_a_qui_le_devient) {
    ouvrir("GROS", [](Tarif& fiche) {
        EXPECT_THAT(textes(fiche), testing::HasSubstr("Aucun tarif par défaut"));
        fiche.champ("est_defaut").controle()->SetFocus();
        taper(WXK_SPACE);
        // The notice goes as soon as the box is ticked, before anything is saved.
        EXPECT_THAT(textes(fiche), testing::Not(testing::HasSubstr("Aucun tarif par défaut")));
        taper('S', wxMOD_CONTROL);
    });
}

TEST_F(Tarifs, un_article_n_y_est_affecte_qu_une_fois) {
    // The answer to the article picker is prepared before the button is pressed, because the
    // picker opens while the press is being handled.
    const auto affecter = [](Tarif& fiche) {
        dans_la_modale([](wxDialog& choix) {
            premier<ui::SearchCtrl>(choix)->SetValue(en_wx("riz"));
            presser(choix, "Sélectionner");
        });
        presser(fiche, "Affecter article");
    };
    const auto nombre = [&] {
        return db.fetch_scalar("SELECT COUNT(*) FROM tarifs_articles WHERE code_tarif = 'GROS'").entier();
    };
    ouvrir("GROS", [&](Tarif& fiche) {
        fiche.montrer_page("② Articles");
        affecter(fiche);
        EXPECT_EQ(premier<VirtualListCtrl>(fiche)->GetItemCount(), 1);
        std::string titre;
        dans_la_modale([&](wxDialog& choix) {
            premier<ui::SearchCtrl>(choix)->SetValue(en_wx("riz"));
            // The box about the duplicate opens on top of the picker, so its answer is set from
            // inside the picker. The count stays at 1.
            dans_la_modale([&](wxDialog& deja) {
                titre = ui::source(&deja);
                deja.EndModal(wxID_OK);
            });
            presser(choix, "Sélectionner");
        });
        presser(fiche, "Affecter article");
        EXPECT_EQ(titre, "Doublon");
        EXPECT_EQ(nombre(), 1);

        // Removal works on the selected row, so the list needs a selection first.
        premier<VirtualListCtrl>(fiche)->selectionner(0);
        laisser_faire();
        dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
        presser(fiche, "Retirer");
        EXPECT_EQ(nombre(), 0);

        db.execute("UPDATE articles SET code_barre = '3017620422003' WHERE code = 'HUILE'");
        // This article carries the same digits in its name only. The scan must still assign a
        // single article instead of hesitating between two.
        db.insert("articles", {{"code", "LOT"}, {"designation", "Lot de 3 × 3017620422003"}});
        activer(fiche);
        // A scan has to work wherever the focus is, even on the close button or in the list. The
        // table is emptied in each round, so a count of 1 can only come from the scan just made.
        for (wxWindow* clavier : {nommes(fiche, "Affecter article").front(), nommes(fiche, "Fermer").front(),
                                  static_cast<wxWindow*>(premier<VirtualListCtrl>(fiche))}) {
            db.execute("DELETE FROM tarifs_articles");
            clavier->SetFocus();
            scanner("3017620422003");
            EXPECT_EQ(nombre(), 1) << ui::source(clavier);
        }
        fiche.EndModal(wxID_CANCEL);
    });
}
