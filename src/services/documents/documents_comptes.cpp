#include "services/documents/documents_comptes.h"

#include "base/dates.h"
#include "base/textes.h"
#include "modules/reste_a_payer.h"

namespace documents_comptes {

Condition& Condition::et(const std::string& autre, const Params& ses_valeurs) {
    sql += " AND " + autre;
    valeurs.insert(valeurs.end(), ses_valeurs.begin(), ses_valeurs.end());
    return *this;
}

Condition& Condition::dans(const std::string& colonne, const Periode& periode) {
    if (!periode.debut.empty()) et(colonne + " >= ?", {periode.debut.substr(0, 10)});
    if (const auto fin = Date::lire(periode.fin)) et(colonne + " < ?", {fin->plus_jours(1).texte()});
    return *this;
}

Condition& Condition::cherche(DatabaseWorker& db, std::string_view texte, const std::vector<std::string>& colonnes) {
    texte = rogner(texte);
    if (texte.empty()) return *this;
    std::vector<std::string> ou;
    for (const auto& colonne : colonnes) ou.push_back(db.mot_expr(colonne, texte, valeurs));
    return et("(" + joindre(ou, " OR ") + ")");
}

Condition documents(Sens sens, const Periode& periode, PerimetreVentes perimetre) {
    Condition c{std::string("e.type_document IN (") +
                (sens == Sens::VENTE ? "'FACTURE_VENTE', 'RETOUR_VENTE', 'AVOIR_FINANCIER'" : "'FACTURE_ACHAT', 'RETOUR_ACHAT'") +
                ")"};
    c.et(reste_a_payer::comptes("e")).dans("e.date_document", periode);
    if (perimetre != PerimetreVentes::TOUT) c.et(perimetre_ventes::clause_perimetre(perimetre, "e"));
    return c;
}

std::string montant(const std::string& colonne) {
    return reste_a_payer::signe(colonne, "e.type_document");
}

const std::string FACTURE = "CASE WHEN e.type_document IN ('FACTURE_VENTE', 'FACTURE_ACHAT') THEN 1 ELSE 0 END";
const std::string JOUR_FACTURE = "CASE WHEN e.type_document IN ('FACTURE_VENTE', 'FACTURE_ACHAT') THEN e.date_document END";

const std::string LIGNES = "entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero";
const std::string LIGNE_COMPTE = "l.type_ligne IN ('ARTICLE', 'SERVICE') AND l.deleted = 0";

static std::string quantite(const std::string& sauf) {
    const std::string base = "l.quantite_facturee * COALESCE(NULLIF(l.coefficient_stock, 0), 1)";
    return "CASE WHEN e.type_document = 'AVOIR_FINANCIER'" + sauf +
           " THEN 0 WHEN e.type_document IN ('RETOUR_VENTE', 'RETOUR_ACHAT') THEN -" + base + " ELSE " + base + " END";
}

const std::string QUANTITE = quantite("");
// Few articles are kits: the others look for no components. These stand in the document of their kit, where few lines are read
// whatever the engine believes of the index of parents, empty until the first kit is sold.
const std::string QUANTITE_COUTEE = quantite(
    " OR (l.article_code IN (SELECT k.code FROM articles k WHERE k.type_article = 'COMPOSE') AND EXISTS (SELECT 1 FROM"
    " lignes_documents c WHERE c.document_numero = l.document_numero AND c.ligne_parent_id = l.id AND c.deleted = 0))");

// As `view_stock_articles` does, for all articles at once.
const std::string COUTS =
    " LEFT JOIN (SELECT article_code, SUM(quantite_reelle) AS quantite, SUM(valeur_stock) AS valeur, MAX(prix_moyen_pondere) AS"
    " moyen FROM stocks GROUP BY article_code) s ON s.article_code = a.code";
const std::string COUT =
    "CASE WHEN s.quantite > 0 AND s.valeur > 0 THEN ROUND(s.valeur / s.quantite, 4) WHEN s.moyen > 0 THEN s.moyen"
    " ELSE COALESCE(a.prix_achat_ht, 0) END";
const std::string STOCK = "COALESCE(s.quantite, 0)";

}  // namespace documents_comptes
