/*
 * Gives stock tests a signed-in user, two depots and short helpers to set a scene and read it
 * back. Entries go through the movements service, so stock and costs come out of the same code as
 * in the program, while documents and their lines are inserted straight into their tables. An
 * article must exist before it is entered, and a document's type before the document. The last two
 * helpers turn refusals and query rows into text, which tests compare directly.
 */
#pragma once
// A company with two depots, whose articles, stocks and documents are told in a few words.
//
//     article("LAIT", {{"gere_lots", 1}});
//     entrer("LAIT", 4, 50, "L1", jour(30));
//     vendre…                                   what the test is about
//     EXPECT_EQ(stock("LAIT"), 4);

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "services/droits/droits_de_test.h"
#include "services/stock/mouvements_service.h"

#include <gmock/gmock.h>

class StockDeTest : public DroitsDeTest {
protected:
    // Only D2 is created by the constructor; D1 is used as it is, so the database must already
    // hold it.
    static constexpr const char *D1 = "DEPOT-PRINCIPAL", *D2 = "BOUTIQUE";

    StockDeTest() {
        connecter("magasinier", {"ADMIN"});
        creer(DEPOTS, {{"code", D2}, {"libelle", "Boutique"}});
    }

    // Counted from the current day, so that expiry dates do not age with the test; a negative
    // number gives a past day.
    static std::string jour(int dans) { return Date::aujourdhui().plus_jours(dans).texte(); }

    /// May not go below zero, unless told.
    void article(const std::string& code, const Row& autres = {}) {
        // What the caller passes is laid over the defaults, so a test can allow negative stock
        // again or change the designation.
        creer(ARTICLES, Row{{"code", code}, {"designation", code}, {"vendre_en_negatif", 0}}.mettre(autres));
    }
    std::string entrer(const std::string& code, double quantite, double prix, const std::string& lot = {},
                       const std::string& peremption = {}, const std::string& depot = D1) {
        // The service returns a list, of which the first element is kept; there must be at least
        // one.
        return mouvements_service::creer_entree(db, {code, depot, quantite, prix, lot, peremption}).front();
    }
    double stock(const std::string& code, const std::string& depot = D1) {
        return mouvements_service::etat_stock(db, code, depot).quantite;
    }
    /// A document without lines, with the effect on stock of its type.
    void piece(const std::string& numero, const std::string& type) {
        // The type must exist, as the result is used unchecked. A sign above zero makes a purchase
        // from a supplier; zero or below makes a sale to a client. The two impact settings are
        // copied from the type, so changing the type afterwards leaves the document as it was.
        const Row t = modeles::par_cle(db, TYPES_DOCUMENTS, type)->valeurs();
        const bool achat = t.entier("sens_impact_stock") > 0;
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", type},
                                        {"sens", achat ? "ACHAT" : "VENTE"},
                                        {"tiers_type", achat ? "FOURNISSEUR" : "CLIENT"},
                                        {"tiers_nom", "Awa"},
                                        {"depot_code", D1},
                                        {"impact_stock", t["impact_stock"]},
                                        {"impact_stock_reserve_ou_commande", t["impact_stock_reserve_ou_commande"]}});
    }
    Value ligne(const std::string& numero, const std::string& code, double quantite, const Row& autres = {}) {
        return db.insert("lignes_documents", Row{{"document_numero", numero},
                                                 {"article_code", code},
                                                 {"designation", code},
                                                 {"depot_code", D1},
                                                 {"quantite_commandee", quantite}}
                                                 .mettre(autres));
    }
    /// The message of a refusal; empty when there was none.
    template <typename Fonction>
    static std::string refus(Fonction&& fonction) {
        // Only business refusals become text; another exception goes through and fails the test.
        try {
            fonction();
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }
    /// These columns of the rows of a query, "a | b".
    std::vector<std::string> lignes(const std::string& sql, const Params& params = {}) {
        std::vector<std::string> textes;
        for (const Row& row : db.fetch_all(sql, params)) {
            std::vector<std::string> valeurs;
            // Whatever reads as a number is written anew in one form, so that expected rows do not
            // depend on how a database engine prints a decimal.
            for (const Value& v : row.valeurs()) valeurs.push_back(lire_reel(v.texte()) ? nombre_en_texte(v.reel()) : v.texte());
            textes.push_back(joindre(valeurs, " | "));
        }
        return textes;
    }
};
