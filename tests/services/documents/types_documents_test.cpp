// Which documents the company works with.

#include "modules/types_documents.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"
#include "services/documents/regles_documents.h"
#include "services/documents/types_visibles.h"
#include "services/droits/rbac.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Runs each case on a database supplied by the fixture, once per engine through the parameterised
// suite. The helpers read the type lists and the stock total back from that database, so a test
// changes rows first and then checks what the modules report.
class TypesDocuments : public SocieteDeTest {
protected:
    std::vector<std::string> codes(bool visibles = true) {
        std::vector<std::string> liste;
        // Visible types come from types_visibles, the full list from types_documents; both keep
        // their order, which the exact list comparison below relies on.
        for (const auto& type : visibles ? types_visibles::offerts(db) : types_documents::tous(db)) liste.push_back(type.code);
        return liste;
    }
    types_documents::TypeDocument type(std::string_view code) {
        for (auto& type : types_documents::tous(db))
            if (type.code == code) return type;
        // An unknown code gives a default-built type, so a missing row shows up as wrong field
        // values and not as an exception.
        return {};
    }
    // Writes a sales invoice that moves stock: header first, then one line of 3 RIZ ordered and
    // delivered. The RIZ article has to be created before the call.
    void facture(const char* numero) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", "FACTURE_VENTE"},
                                        {"sens", "VENTE"},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_nom", "Awa"},
                                        {"impact_stock", 1}});
        db.insert("lignes_documents", {{"document_numero", numero},
                                       {"article_code", "RIZ"},
                                       {"depot_code", "DEPOT-PRINCIPAL"},
                                       {"quantite_commandee", 3},
                                       {"quantite_livree", 3}});
    }
    // Sums every article and depot, so it equals the RIZ quantity only while a test uses no other
    // article.
    double stock() { return db.fetch_scalar("SELECT SUM(quantite_reelle) FROM stocks").reel(); }
};
SUR_CHAQUE_MOTEUR(TypesDocuments);

}  // namespace

TEST_P(TypesDocuments, les_listes_que_les_menus_proposent) {
    EXPECT_THAT(codes(),
                ElementsAre("AVOIR_FINANCIER", "BON_COMMANDE_CLI", "BON_COMMANDE_FOU", "BON_LIVRAISON_CLI", "BON_RECEPTION",
                            "DEVIS_PROFORMA", "FACTURE_ACHAT", "FACTURE_VENTE", "RETOUR_ACHAT", "RETOUR_VENTE", "RGF"));
    db.update("types_documents", {{"est_visible", 0}}, "code = ?", {"RGF"});
    // Hiding RGF takes the visible list from 11 to 10, while the full list keeps its 11 rows.
    EXPECT_EQ(codes().size(), 10);
    EXPECT_EQ(codes(false).size(), 11);
    EXPECT_FALSE(type("RGF").est_visible);
    EXPECT_EQ(type("RGF").libelle, "Paiements");

    // With only a code and an empty label, the remaining fields are derived: the label falls back
    // to the code, and the panel id is the code in lower case.
    db.insert("types_documents", {{"code", "AVOIR_ACHAT"}, {"libelle", ""}}, "code");
    const auto ajoute = type("AVOIR_ACHAT");
    EXPECT_EQ(ajoute.libelle, "AVOIR_ACHAT");
    EXPECT_EQ(ajoute.menu_groupe, "COMMERCIAL");
    EXPECT_EQ(ajoute.panel_id, "avoir_achat");
    EXPECT_EQ(ajoute.titre, "Nouvelle pièce — AVOIR_ACHAT");

    // Switching the invoicing module off empties the visible list whatever each type's own flag
    // says; the full list still holds 11 + 1 = 12.
    db.execute("UPDATE options_logiciel SET module_facturation_actif = 0");
    EXPECT_THAT(codes(), IsEmpty());
    EXPECT_EQ(codes(false).size(), 12);
}

TEST_P(TypesDocuments, cacher_les_commandes_rend_ce_qu_elles_reservent) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}});
    facture("COMMANDE");
    // Turns the invoice into a customer order that reserves stock instead of moving it.
    db.update("entetes_documents",
              {{"type_document", "BON_COMMANDE_CLI"},
               {"statut", "SAISI"},
               {"impact_stock", 0},
               {"impact_stock_reserve_ou_commande", 1}},
              "numero = ?", {"COMMANDE"});
    // With 3 ordered and 1 delivered, 2 remain reserved.
    db.execute("UPDATE lignes_documents SET quantite_livree = 1");
    ASSERT_EQ(db.fetch_scalar("SELECT SUM(quantite_reservee) FROM stocks").reel(), 2);
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    EXPECT_EQ(types_visibles::documents_en_attente(db, "BON_COMMANDE_CLI"), 1);
    // Hiding the order type releases the reservation, from 2 to 0.
    types_visibles::definir(db, {{"BON_COMMANDE_CLI", false}});
    rbac().clear();
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(quantite_reservee) FROM stocks").reel(), 0);
}

TEST_P(TypesDocuments, cacher_un_type_garde_ce_qui_est_vendu) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}});
    for (const char* numero : {"VENDUE", "SAISIE", "BROUILLON"}) facture(numero);
    db.update("entetes_documents", {{"statut", "VALIDE"}}, "numero = ?", {"VENDUE"});
    db.update("entetes_documents", {{"statut", "SAISI"}}, "numero = ?", {"SAISIE"});
    db.update("entetes_documents", {{"statut", "BROUILLON"}}, "numero = ?", {"BROUILLON"});
    // Three invoices of 3 with no receipt leave the stock at -9, whatever their status.
    ASSERT_EQ(stock(), -9);

    // Nobody is logged in yet, so the change is refused; the same kind of call passes once admin
    // is logged in.
    EXPECT_THROW(types_visibles::definir(db, {{"RGF", false}}), DroitRefuse);
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    // Only the draft counts as pending here; the VALIDE and SAISI invoices do not.
    EXPECT_EQ(types_visibles::documents_en_attente(db, "FACTURE_VENTE"), 1);
    types_visibles::definir(db, {{"FACTURE_VENTE", false}, {"RGF", false}, {"DEVIS_PROFORMA", true}});
    rbac().clear();
    // Two of the 11 types are now hidden; DEVIS_PROFORMA was already visible, so setting it to
    // true changes nothing.
    EXPECT_EQ(codes().size(), 9);
    // Archiving the draft gives back its 3 units, -9 + 3 = -6, yet its line stays in the table.
    EXPECT_EQ(stock(), -6);
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM lignes_documents").entier(), 3);
    EXPECT_EQ(db.fetch_scalar("SELECT numero FROM entetes_documents WHERE archive = 1").texte(), "BROUILLON");
    EXPECT_EQ(types_visibles::documents_en_attente(db, "FACTURE_VENTE"), 0);
    // An archived document counts as frozen, so the rule check throws.
    EXPECT_THROW(regles_documents::exiger_non_figee(db, regles_documents::lire_entete(db, "BROUILLON")), ErreurMetier);
}
