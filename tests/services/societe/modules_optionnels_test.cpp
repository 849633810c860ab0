/*
 * Checks how the option row of a company opens and closes modules, and what follows for panels,
 * document types and stock. Each test changes that row through regler, then asks the services
 * again, so the order of changes and questions matters. The tests cover the text given for a
 * closed panel, the answer when the options can't be read, and the grouped reading that holds an
 * answer for a while. The last one shows that a document keeps the stock effect it was saved with,
 * whatever the option becomes.
 */
#include "services/societe/modules_optionnels.h"

#include "aide/societe_de_test.h"
#include "config/produit.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/stock/effet_stock.h"

using namespace modules_optionnels;
using testing::Contains;
using testing::Not;

namespace {

class ModulesOptionnels : public SocieteDeTest {
protected:
    // Changes only the given options, so successive calls in a test add up. The fatal assertion
    // needs a void function, and it leaves this helper only, not the calling test.
    void regler(const Row& options) {
        auto fiche = societe_model::options(db);
        ASSERT_TRUE(fiche.mettre(options).save());
    }
};
SUR_SQLITE(ModulesOptionnels);

}  // namespace

TEST_P(ModulesOptionnels, une_societe_neuve_a_les_modules_courants) {
    EXPECT_EQ(modules_ouverts(db),
              (std::set{Module::STOCK, Module::FACTURATION, Module::COMPTABILITE, Module::PAIE_RH, Module::CAISSE}));
    produit::choisir(produit::CALDOR);
    EXPECT_TRUE(module_ouvert(db, Module::POS));
    // The product is chosen without naming a database, so it is put back before the remaining
    // checks.
    produit::choisir(produit::VERNALIS);

    db.execute("DROP TABLE options_logiciel");
    // Without the options table, a yes or no about stock would be a guess, so the question throws.
    // The text for a closed module reports the failed reading instead.
    EXPECT_THROW(options_base(db), ErreurBase);
    EXPECT_THROW(stock_ouvert(db), ErreurBase) << "what is sold would leave no stock";
    EXPECT_THAT(motif_module_ferme(db, Module::POS), testing::HasSubstr("ne répond pas")) << "nobody has switched it off";
    EXPECT_EQ(motif_panel_ferme(db, "quitter"), "") << "the program ends without its server";
}

TEST_P(ModulesOptionnels, sans_facturation_ce_qui_en_depend_est_ferme_et_dit_pourquoi) {
    // Accounting is switched off as well because the expenses panel needs just one of four
    // modules. The till then falls with invoicing and projects are not open by default, so all
    // four are closed.
    regler({{"module_facturation_actif", 0}, {"module_comptable_actif", 0}});

    for (const char* panel : {"factures_vente", "paiements", "nouvelle_facture", "doc_autre"})
        EXPECT_EQ(motif_panel_ferme(db, panel), "Le module « Facturation » est désactivé (Paramètres ▸ Options).") << panel;
    // The till's own option is still on; the text therefore names the missing module and doesn't
    // claim that the till was switched off.
    EXPECT_EQ(motif_panel_ferme(db, "caisse"), "Le module « Caisse » demande le module « Facturation », qui n'est pas ouvert.");
    EXPECT_EQ(motif_panel_ferme(db, "depenses"),
              "Cet écran demande l'un des modules « Comptabilité », « Facturation », « Caisse » ou « Gestion de projets » : aucun"
              " n'est ouvert (Paramètres ▸ Options).");
    EXPECT_EQ(motif_panel_ferme(db, "clients"), "");
    EXPECT_THAT(panels_fermes(db),
                testing::IsSupersetOf({"factures_vente", "paiements", "nouvelle_facture", "caisse", "depenses"}));
    EXPECT_THAT(panels_fermes(db), Not(Contains("inventaire")));
    EXPECT_TRUE(type_document_ouvert(db, "TICKET_POS"));
    EXPECT_FALSE(type_document_ouvert(db, "FACTURE_VENTE"));

    regler({{"module_paie_rh_actif", 0}});
    for (const char* panel : {"employes", "paie", "journal_ventes", "projets"})
        EXPECT_NE(motif_panel_ferme(db, panel), "") << panel;

    // One open module among the four is enough to bring the expenses panel back.
    regler({{"module_projets_actif", 1}});
    EXPECT_EQ(motif_panel_ferme(db, "depenses"), "");
}

TEST_P(ModulesOptionnels, une_lecture_groupee_garde_sa_reponse_jusqu_a_sa_fin) {
    {
        const LectureGroupee lecture(db);
        EXPECT_TRUE(stock_ouvert(db));
        // The option is saved as 0 while the grouped reading is alive, yet the answer read before
        // must hold until the outer scope ends.
        regler({{"module_stock_actif", 0}});
        {
            // The end of a nested reading must not drop the answer held by the outer one.
            const LectureGroupee interieure(db);
        }
        EXPECT_TRUE(stock_ouvert(db));
    }
    EXPECT_FALSE(stock_ouvert(db));
}

TEST_P(ModulesOptionnels, une_piece_garde_son_effet_sur_le_stock) {
    // Stores the effect in force at the moment of saving in the document row, which is what the
    // later checks depend on.
    const auto piece = [&](const char* numero, const char* type) {
        const auto effet = effet_stock::du_type(db, type);
        creer(ENTETES_DOCUMENTS, {{"numero", numero},
                                  {"type_document", type},
                                  {"sens", "VENTE"},
                                  {"tiers_type", "CLIENT"},
                                  {"tiers_nom", "Divers"},
                                  {"impact_stock", effet.impact_stock},
                                  {"impact_stock_reserve_ou_commande", effet.impact_stock_reserve_ou_commande}});
    };
    EXPECT_EQ(effet_stock::du_type(db, "FACTURE_VENTE"), (EffetStock{true, false, -1}));
    EXPECT_EQ(effet_stock::du_type(db, "INCONNU"), EffetStock());
    piece("F1", "FACTURE_VENTE");
    regler({{"module_stock_actif", 0}});
    EXPECT_EQ(effet_stock::du_type(db, "FACTURE_VENTE"), EffetStock());
    // With the third argument true, the effect of the type is given even though the stock module
    // is closed.
    EXPECT_EQ(effet_stock::du_type(db, "FACTURE_VENTE", true), (EffetStock{true, false, -1}));
    piece("F2", "FACTURE_VENTE");
    piece("D1", "DEVIS_PROFORMA");
    regler({{"module_stock_actif", 1}});

    // F1 was saved with the module open and F2 with it closed; reopening it changes neither. D1
    // was saved alongside F2 but is a quote, so the type matters too. F3 doesn't exist, which is
    // nullopt and not false.
    EXPECT_EQ(effet_stock::piece_suit_le_stock(db, "F1"), true);
    EXPECT_EQ(effet_stock::piece_suit_le_stock(db, "F2"), false);
    EXPECT_EQ(effet_stock::piece_suit_le_stock(db, "D1"), true);
    EXPECT_EQ(effet_stock::piece_suit_le_stock(db, "F3"), std::nullopt);
}
