/*
 * Test fixture that fills the base through the application's models and services, then reads the
 * tables directly to judge the outcome. The constructor connects a user and creates the one client
 * and the one supplier that recu() names. A test then adds articles and calls enregistrer(), whose
 * returned number is the key for entete() and lignes(). verifier_la_base() comes last and compares
 * the tables with one another, so stock has to enter through movements and never by writing to the
 * stocks table.
 */
#pragma once
// A shop that sells from one depot: articles with their stock, lots and kits, and documents written in a few words.
//
//     article("RIZ", 1000, 10);
//     const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 3}}});
//     EXPECT_EQ(stock("RIZ"), 7);

#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/societe_model.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/documents_recus.h"
#include "services/documents/refus_document.h"
#include "services/droits/droits_de_test.h"
#include "services/stock/mouvements_service.h"

#include <gmock/gmock.h>

class PiecesDeTest : public DroitsDeTest {
protected:
    // article() and lot() put their goods here, so stock(), which adds up the depots, equals this
    // depot until a test fills another one.
    static constexpr const char* DEPOT = "DEPOT-PRINCIPAL";

    // Runs afresh for each test. The codes BINTA and GROS are the ones recu() writes as
    // tiers_code, so they must exist before a document is recorded.
    PiecesDeTest() {
        connecter("awa", {"ADMIN"});
        creer(CLIENTS, {{"code", "BINTA"}, {"raison_sociale", "Binta"}, {"mode_paiement_code", "AIRTEL"}});
        creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
    }

    // The code doubles as the designation. Selling below zero is off by default, and valeurs is
    // merged last so that a test can turn it on or add columns such as gere_lots.
    void article(const std::string& code, double prix, double quantite = 0, const Row& valeurs = {}) {
        creer(ARTICLES,
              Row{{"code", code}, {"designation", code}, {"prix_vente_ht", prix}, {"vendre_en_negatif", 0}}.mettre(valeurs));
        // Without a quantity there is no movement at all, which suits kits and articles whose
        // stock comes in by lots. The entry costs half the sale price: an article sold at 1000
        // comes in at 500.
        if (quantite > 0)
            mouvements_service::creer_entree(
                db, {.article_code = code, .depot_code = DEPOT, .quantite = quantite, .prix_unitaire = prix / 2});
    }
    // Call it after article() has created the code with gere_lots set and no quantity of its own.
    // Further calls add further lots to the same article.
    void lot(const std::string& code, const std::string& numero, double quantite, const std::string& peremption) {
        mouvements_service::creer_entree(db, {.article_code = code,
                                              .depot_code = DEPOT,
                                              .quantite = quantite,
                                              .prix_unitaire = 100,
                                              .lot_numero = numero,
                                              .date_peremption = peremption});
    }
    // The article row comes first because the composition is recorded under its code. It gets a
    // quantity of 0, so the kit has no stock entry of its own.
    void kit(const std::string& code, double prix, const std::vector<articles_composes_service::Composant>& composants) {
        article(code, prix, 0, {{"type_article", "COMPOSE"}});
        articles_composes_service::enregistrer_composition(db, code, composants);
    }
    // nom is used as a column name. The update reaches row 1 alone and would change nothing,
    // without an error, if that row were absent; options() runs before it and its result is not
    // used.
    void option(const char* nom, const Value& valeur) {
        societe_model::options(db);
        db.update("options_logiciel", {{nom, valeur}}, "id = 1");
    }

    // What is physically there, all depots together: reservations are not taken off, and a
    // transfer between depots leaves it unchanged.
    double stock(const std::string& code) { return db.table("stocks").where("article_code", "=", code).sum("quantite_reelle"); }
    double disponible(const std::string& code) {
        return db.fetch_scalar("SELECT stock_disponible FROM view_stock_articles WHERE code_article = ?", {code}).reel();
    }
    // The number must exist, since the row is taken without checking that one was found.
    Row entete(const std::string& numero) { return db.table("entetes_documents").where("numero", "=", numero).first().value(); }
    /// "article × quantité (lot)", in the order of the document.
    std::vector<std::string> lignes(const std::string& numero) {
        std::vector<std::string> textes;
        for (const Row& l :
             db.table("lignes_documents").where("document_numero", "=", numero).order_by("numero_ligne, id").get()) {
            EXPECT_EQ(l.entier("numero_ligne"), textes.size() + 1);
            textes.push_back(l.texte(l.est_vide("article_code") ? "designation" : "article_code") + " × " +
                             l.texte("quantite_commandee") +
                             (l.est_vide("lot_numero") ? "" : " (" + l.texte("lot_numero") + ")"));
        }
        return textes;
    }

    /// It comes from no other document, unless its test says so.
    documents_recus::Recu recu(const std::string& type, std::vector<Row> lignes) {
        // The third party follows from the type: FACTURE_ACHAT and BON_COMMANDE_FOU go to GROS by
        // their endings, BON_RECEPTION has to be named because its ending matches neither, and the
        // others, such as FACTURE_VENTE, go to BINTA.
        return {.type_document = type,
                .entete = {{"tiers_code",
                            type.ends_with("ACHAT") || type.ends_with("FOU") || type == "BON_RECEPTION" ? "GROS" : "BINTA"}},
                .lignes = std::move(lignes),
                .accord = {.provenances = {{"", false}}}};
    }
    // A refusal is thrown through to the caller, so a test that expects one wraps this call in
    // refus().
    std::string enregistrer(const std::string& type, std::vector<Row> lignes, bool valider = false) {
        auto piece = recu(type, std::move(lignes));
        piece.valider = valider;
        return documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    }
    /// "CODE statut : message" of what is refused; empty when it is accepted.
    template <typename Fonction>
    std::string refus(Fonction&& fonction) {
        // Handlers are tried in order, so a RefusDocument keeps its code and status while another
        // ErreurMetier gives its message alone. An exception of any other type passes through and
        // fails the test.
        try {
            fonction();
        } catch (const RefusDocument& e) {
            return std::string(e.code()) + " " + std::to_string(e.statut()) + " : " + e.what();
        } catch (const ErreurMetier& e) {
            return e.what();
        }
        return "";
    }

    /// What must hold whatever happened: amounts and stock agree on every row.
    void verifier_la_base() {
        // Each string selects the rows that break a rule, so an empty result means that it holds;
        // a failure prints the query and the next ones still run. Differences up to 0.001 are
        // tolerated. Orders are netted as reserved less awaited: a sale of 10 with 4 delivered and
        // a purchase of 10 not yet received give 6 - 10 = -4. In the last query, an order line
        // with 6 delivered by a note accepts an invoice of 6 that delivers nothing itself, 6 - 6 =
        // 0, but an invoice of 8 leaves 2 and is reported.
        for (const std::string& faux : std::initializer_list<std::string>{
                 // Paid and remaining make what coins can pay of the total, which is that of the lines, unless goods came back
                 // on an invoice: each then lowers the other. What was paid is what payments say.
                 "SELECT e.numero FROM entetes_documents e WHERE e.statut <> 'ANNULE' AND (ABS(e.montant_regle + "
                 "e.montant_restant - " +
                     Devise(db).arrondir_sql("e.total_ttc") + R"() > 0.001 AND e.document_origine_numero IS NULL
                      AND NOT EXISTS (SELECT 1 FROM entetes_documents r WHERE r.document_origine_numero = e.numero
                                      AND (r.type_document LIKE 'RETOUR_%' OR r.type_document LIKE 'AVOIR_%')) OR ABS(e.total_ttc
                      - (SELECT COALESCE(SUM(l.total_ligne_ttc), 0) FROM lignes_documents l
                         WHERE l.document_numero = e.numero)) > 0.001))",
                 R"(SELECT e.numero FROM entetes_documents e WHERE ABS(e.montant_regle
                      - (SELECT COALESCE(SUM(a.montant_affecte), 0) FROM affectations_reglements a
                         WHERE a.document_numero = e.numero)) > 0.001)",
                 R"(SELECT l.id FROM lignes_documents l WHERE ABS(l.total_taxes_ligne
                      - (SELECT COALESCE(SUM(t.montant_taxe), 0) FROM taxes_lignes_documents t
                         WHERE t.ligne_document_id = l.id)) > 0.001)",
                 // A stock is what came in less what went out; it reserves and awaits what orders still hold.
                 R"(SELECT s.article_code FROM stocks s WHERE ABS(s.quantite_reelle
                      - (SELECT COALESCE(SUM(ABS(m.stock_apres - m.stock_avant)), 0) FROM mouvements_stock m
                         WHERE m.article_code = s.article_code AND m.depot_destination_code = s.depot_code)
                      + (SELECT COALESCE(SUM(ABS(m.stock_apres - m.stock_avant)), 0) FROM mouvements_stock m
                         WHERE m.article_code = s.article_code AND m.depot_source_code = s.depot_code)) > 0.001)",
                 R"(SELECT s.article_code FROM stocks s WHERE ABS(s.quantite_reservee - s.quantite_commandee
                      - (SELECT COALESCE(SUM(CASE WHEN l.quantite_commandee > l.quantite_livree THEN
                                             (l.quantite_commandee - l.quantite_livree) * l.coefficient_stock *
                                             CASE e.sens WHEN 'VENTE' THEN 1 ELSE -1 END ELSE 0 END), 0)
                         FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero
                         WHERE e.impact_stock_reserve_ou_commande = 1
                           AND l.article_code = s.article_code AND l.depot_code = s.depot_code)) > 0.001)",
                 // An order says what others delivered and invoiced of it; no invoice bills goods that nobody has delivered.
                 R"(SELECT o.id FROM lignes_documents o JOIN entetes_documents c ON c.numero = o.document_numero
                    LEFT JOIN lignes_documents l ON l.ligne_origine_id = o.id LEFT JOIN entetes_documents e ON e.numero = l.document_numero
                    WHERE c.impact_stock_reserve_ou_commande = 1 AND c.statut <> 'ANNULE' AND o.ligne_parent_id IS NULL
                    GROUP BY o.id, o.quantite_livree, o.quantite_facturee, o.coefficient_stock
                    HAVING ABS(o.quantite_livree * o.coefficient_stock - SUM(CASE WHEN l.id IS NULL OR e.statut = 'ANNULE' THEN 0
                           ELSE l.quantite_livree * l.coefficient_stock END)) > 0.001
                        OR ABS(o.quantite_facturee * o.coefficient_stock - SUM(CASE WHEN l.id IS NULL OR e.statut = 'ANNULE'
                           OR e.type_document LIKE 'BON_%' THEN 0 ELSE l.quantite_commandee * l.coefficient_stock END)) > 0.001)",
                 R"(SELECT l.ligne_origine_id FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero
                    JOIN lignes_documents o ON o.id = l.ligne_origine_id JOIN entetes_documents c ON c.numero = o.document_numero
                    WHERE e.statut <> 'ANNULE' GROUP BY l.ligne_origine_id, c.type_document, o.quantite_livree, o.coefficient_stock
                    HAVING SUM(CASE WHEN e.type_document LIKE 'FACTURE_%' THEN (l.quantite_commandee - l.quantite_livree) * l.coefficient_stock
                                    WHEN e.type_document LIKE 'BON_%' THEN -l.quantite_livree * l.coefficient_stock ELSE 0 END)
                           > 0.001 + CASE WHEN c.type_document IN ('BON_LIVRAISON_CLI', 'BON_RECEPTION')
                                          THEN o.quantite_livree * o.coefficient_stock ELSE 0 END)",
             })
            EXPECT_THAT(db.fetch_all(faux), testing::IsEmpty()) << faux;
    }
};
