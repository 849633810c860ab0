/*
 * Sets up a small shop and its sales in a test database, with figures low enough to be worked out
 * by hand. The constructor adds clients, articles, a kit and a carton to what CaisseDeTest
 * provides; a test that wants sales then calls vendre_de_tout, which records each document through
 * piece. Tests read a report and turn its rows into text with lus to compare them with what they
 * expect. The amounts and dates here are shared, so changing one changes the expected figures of
 * several tests.
 */
#pragma once
// A small company with all that makes figures disagree: returns, credit notes, cartons, kits, services, tickets, cancelled
// pieces, a client under two names.

#include "base/textes.h"
#include "services/caisse/caisse_de_test.h"
#include "services/rapports/indicateurs.h"

/// The columns of each row, "a | b".
inline std::vector<std::string> lus(const std::vector<Row>& rows, const std::vector<std::string>& colonnes) {
    std::vector<std::string> textes;
    for (const Row& r : rows) {
        std::vector<std::string> cellules;
        // Reals are rounded to two decimals, so a rate of 46.666… reads 46.67. A null reads ∅,
        // which keeps it apart from an empty text.
        for (const auto& c : colonnes)
            cellules.push_back(r[c].est_reel() ? nombre_en_texte(arrondi(r.reel(c), 2)) : r.texte(c, "∅"));
        textes.push_back(joindre(cellules, " | "));
    }
    return textes;
}

class ActiviteDeTest : public CaisseDeTest {
protected:
    ActiviteDeTest() {
        // With the existing taxes off, amounts with and without tax agree: Moussa's invoice is
        // 5050 in both.
        db.execute("UPDATE types_taxes SET est_actif = 0");
        creer(CLIENTS, {{"code", "MOUSSA"}, {"raison_sociale", "Moussa"}});
        creer(FAMILLES_ARTICLES, {{"code", "VIVRES"}, {"libelle", "Vivres"}});
        article("RIZ", 1000, 100, {{"famille_code", "VIVRES"}});                               // costs 500
        article("LAIT", 200, 120, {{"famille_code", "VIVRES"}});                               // costs 100
        article("LIVRAISON", 2000, 0, {{"type_article", "SERVICE"}, {"prix_achat_ht", 300}});  // no stock: its purchase price
        kit("COFFRET", 3000, {{.code = "RIZ", .quantite = 2}});
        // A decoy: the kit must cost its two RIZ, 1000, and not this 1800.
        db.execute("UPDATE articles SET prix_achat_ht = 1800 WHERE code = 'COFFRET'");
        carton = creer(CONDITIONNEMENTS, {{"code", "CRT"}, {"libelle", "Carton"}, {"quantite_contenu", 12}}).cle();
    }
    std::string piece(const char* type, const char* tiers, const char* jour, std::vector<Row> lignes, const Row& entete = {}) {
        auto p = recu(type, std::move(lignes));
        // The entete given by the caller is merged last, so it can add fields such as
        // date_echeance or replace those set just before.
        p.entete.mettre("tiers_code", tiers).mettre("date_document", jour).mettre(entete);
        return documents_recus::enregistrer(db, p).document.entete.texte("numero");
    }
    void vendre_de_tout() {
        piece("FACTURE_VENTE", "BINTA", "2026-01-10", {{{"article_code", "RIZ"}, {"quantite", 5}}});
        const std::string autre_nom =
            piece("FACTURE_VENTE", "BINTA", "2026-01-31",
                  {{{"article_code", "LAIT"}, {"conditionnement_id", carton}, {"prix_unitaire_ht", 2400}}});
        // Only the name written on this invoice changes; tiers_code stays BINTA, so reports must
        // still count one client.
        db.update("entetes_documents", {{"tiers_nom", "Binta et fils"}}, "numero = ?", {autre_nom});
        piece("RETOUR_VENTE", "BINTA", "2026-02-05", {{{"article_code", "RIZ"}, {"quantite", 1}}});
        piece("AVOIR_FINANCIER", "BINTA", "2026-02-06", {{{"article_code", "RIZ"}, {"prix_unitaire_ht", 400}}});
        piece("FACTURE_VENTE", "MOUSSA", "2026-02-10",
              {{{"article_code", "COFFRET"}},
               {{"article_code", "LIVRAISON"}},
               {{"designation", "Divers"}, {"prix_unitaire_ht", 50}}});
        db.execute("UPDATE lignes_documents SET type_ligne = 'SERVICE' WHERE article_code = 'LIVRAISON'");  // as tickets do
        // Fifty pieces, cancelled here and merely quoted below, would stand out in any total that
        // wrongly took them.
        const std::string annulee = piece("FACTURE_VENTE", "MOUSSA", "2026-02-11", {{{"article_code", "RIZ"}, {"quantite", 50}}});
        documents_service::annuler(db, annulee, "Erreur");
        piece("DEVIS_PROFORMA", "MOUSSA", "2026-02-11", {{{"article_code", "RIZ"}, {"quantite", 50}}});
    }

    Value carton;
    const indicateurs::Periode annee{"2026-01-01", "2026-12-31"};
};
