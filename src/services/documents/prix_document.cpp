#include "services/documents/prix_document.h"

#include "base/nombres.h"
#include "modules/devise.h"
#include "services/stock/conditionnements_service.h"
#include "services/stock/mouvements_service.h"

#include <cmath>

namespace {

constexpr double TOLERANCE_PRIX = 0.01;  // that a price loses on its way through a field with taxes

/// A stored line with its own prices; what it was priced with is not asked again.
LigneDocument lire(const Row& row) {
    LigneDocument ligne;
    ligne.id = row.entier("id");
    ligne.document_numero = row.texte("document_numero");
    ligne.numero_ligne = static_cast<int>(row.entier("numero_ligne"));
    ligne.type_ligne = row.texte("type_ligne", "ARTICLE");
    ligne.niveau_section = static_cast<int>(row.entier("niveau_section"));
    ligne.fin_section = static_cast<int>(row.entier("fin_section"));
    ligne.article_code = row.texte("article_code");
    ligne.reference = row.texte("reference_article");
    ligne.designation = row.texte("designation");
    ligne.depot_code = row.texte("depot_code");
    ligne.lot_numero = row.texte("lot_numero");
    ligne.date_expiration = row.texte("date_expiration");
    ligne.ligne_parent_id = row.entier("ligne_parent_id");
    ligne.tarif_code = row.texte("tarif_code");
    ligne.promotion_code = row.texte("promotion_code");
    ligne.cumulable = row.est_null("cumulable") || row.vrai("cumulable");
    ligne.conditionnement_id = row["conditionnement_id"];
    if (!row.est_vide("conditionnement")) ligne.conditionnement = row.texte("conditionnement");
    ligne.coefficient_stock = coefficient_stocke(row);
    if (ligne.conditionnement_id.est_null() && ligne.coefficient_stock != 1)
        ligne.conditionnement = conditionnements_service::libelle_unite_achat(row.texte("unite_achat"), ligne.coefficient_stock);
    if (row.reel("quantite_commandee") != 0) ligne.quantite = row.reel("quantite_commandee");
    ligne.pu_ht = row.reel("prix_unitaire_ht");
    ligne.remise_pct = row.reel("taux_remise");
    return ligne;
}

}  // namespace

PrixDocument::PrixDocument(DatabaseWorker& db, Sens sens, const Client& client, const std::string& date)
    : db_(db),
      sens_(sens),
      client_(client),
      taxes_(db, sens),
      remises_(db, client.code),
      promotions_(db, date) {}

void PrixDocument::changer_client(const Client& client) {
    client_ = client;
    remises_.changer_client(client.code);
}

void PrixDocument::invalidate() {
    stockees_.clear();
    taxes_.invalidate();
    remises_.invalidate();
    promotions_.invalidate();
}

// Prices -------------------------------------------------------------------------------------------------------

PrixDocument::Prix PrixDocument::prix_catalogue(const recherche_articles::Article& article, double coefficient) {
    if (sens_ == Sens::ACHAT)
        return {.pu_ht = arrondi(mouvements_service::prix_achat(db_, article.code, article.prix_achat_ht) *
                                     (coefficient > 0 ? coefficient : article.coefficient_conversion),
                                 6)};

    auto [prix, tarif] = tarifs_service::prix_vente(db_, article.code, article.prix_vente_ht, client_.code);
    // The promotion lowers the price that the client is shown, which includes taxes or not.
    const auto promotion = promotions_.resoudre(article.code, prix);
    const double diviseur = tarif && tarif->est_ttc ? coefficient_ttc(article.code) : 1;
    return {.pu_ht = arrondi(promotion.prix / diviseur * (coefficient > 0 ? coefficient : 1), 6),
            .tarif = std::move(tarif),
            .promotion_code = promotion.code,
            .cumulable = promotion.cumulable};
}

bool PrixDocument::est_cumulable(const std::string& promotion_code) {
    if (promotion_code.empty()) return true;
    const Value cumulable = db_.fetch_scalar("SELECT cumulable_remises_client FROM promotions WHERE code = ?", {promotion_code});
    return cumulable.est_null() || cumulable.vrai();
}

double PrixDocument::coefficient_stock(const std::string& article_code) {
    return conditionnements_service::coefficient_par_defaut(db_, article_code, sens_);
}

double PrixDocument::sans_taxes(const std::string& article_code, double prix_ttc) {
    return arrondi(prix_ttc / coefficient_ttc(article_code), 6);
}

// Taxes --------------------------------------------------------------------------------------------------------

const std::vector<taxes_service::Taxe>& PrixDocument::taxes_de(const std::string& article_code) {
    static const std::vector<taxes_service::Taxe> AUCUNE;
    return client_.exonere ? AUCUNE : taxes_.taxes_pour(article_code);
}

const std::vector<taxes_service::Taxe>& PrixDocument::taxes_de(const LigneDocument& ligne) {
    const auto stockee = ligne.id ? stockees_.find(ligne.id) : stockees_.end();
    if (stockee != stockees_.end() && stockee->second.article_code == ligne.article_code &&
        stockee->second.client_exonere == client_.exonere)
        return stockee->second.taxes;
    // The components of a composed article cost nothing: a fixed amount would tax them all the same.
    return taxes_de(ligne.est_titre() || ligne.est_composant() ? "" : ligne.article_code);
}

double PrixDocument::coefficient_ttc(const std::string& article_code) {
    return taxes_service::coefficient_ttc(taxes_de(article_code));
}

void PrixDocument::taxer(LigneDocument& ligne) {
    const auto& taxes = taxes_de(ligne);
    ligne.coef_ttc = taxes_service::coefficient_ttc(taxes);
    ligne.taxer(taxes);
}

// Discounts ----------------------------------------------------------------------------------------------------

double PrixDocument::remise_proposee(const std::string& article_code) {
    return sens_ == Sens::ACHAT || pied_ > 0 || article_code.empty() ? 0 : remises_.taux_pour_article(article_code);
}

double PrixDocument::plafond_remise(const std::string& article_code) {
    if (sens_ == Sens::ACHAT) return 100;
    if (pied_ > 0) return 0;
    return article_code.empty() ? remises_.plafond_pied() : remises_.plafond_pour_article(article_code);
}

double PrixDocument::plafond_pied() {
    return sens_ == Sens::ACHAT ? 0 : remises_.plafond_pied();
}

bool PrixDocument::relever_prix(LigneDocument& ligne) {
    if (sens_ == Sens::ACHAT || ligne.article_code.empty() || ligne.est_titre() || ligne.est_composant()) return false;
    const double plafond = remises_.plafond_pour_article(ligne.article_code);
    const auto article = plafond < 100 ? recherche_articles::lire(db_, ligne.article_code) : std::nullopt;
    if (!article) return false;
    const auto conditionnement =
        ligne.conditionnement_id.entier() > 0
            ? conditionnements_service::lire(db_, ligne.article_code, ligne.conditionnement_id.entier(), sens_)
            : std::nullopt;
    double trouve = conditionnement ? conditionnement->prix_impose() : 0;
    if (trouve <= 0) trouve = prix_catalogue(*article, ligne.coefficient_stock).pu_ht;
    const double minimal = trouve * (1 - plafond / 100), garde = 1 - ligne.remise_pct / 100;
    if (garde <= 0 || ligne.pu_ht * garde >= minimal - TOLERANCE_PRIX) return false;
    if (ligne.id && std::abs(db_.fetch_scalar("SELECT prix_unitaire_ht FROM lignes_documents WHERE id = ?", {ligne.id}).reel() -
                             ligne.pu_ht) < TOLERANCE_PRIX)
        return false;
    ligne.pu_ht = arrondi(minimal / garde, 6);
    return true;
}

void PrixDocument::appliquer_pied(std::vector<LigneDocument>& lignes, double taux) {
    pied_ = taux;
    for (LigneDocument& ligne : lignes) {
        if (taux > 0 && ligne.prend_le_pied()) ligne.remise_pct = 0;
        ligne.poser_pied(taux);
        taxer(ligne);
    }
}

// Stored lines -------------------------------------------------------------------------------------------------

std::vector<LigneDocument> PrixDocument::charger_lignes(std::string_view numero) {
    auto taxes = taxes_service::charger_taxes_document(db_, numero);
    std::vector<LigneDocument> lignes;
    for (const Row& row : db_.fetch_all("SELECT l.*, p.cumulable_remises_client AS cumulable, c.libelle AS conditionnement,"
                                        " (SELECT u.libelle FROM articles a JOIN unites_mesure u ON u.code = a.unite_achat_code"
                                        " WHERE a.code = l.article_code) AS unite_achat"
                                        " FROM lignes_documents l LEFT JOIN promotions p ON p.code = l.promotion_code"
                                        " LEFT JOIN conditionnements c ON c.id = l.conditionnement_id"
                                        " WHERE l.document_numero = ? ORDER BY l.numero_ligne, l.id",
                                        {numero})) {
        LigneDocument& ligne = lignes.emplace_back(lire(row));
        // It took its share of the footer discount when this comes nearer to its stored amount.
        const double montant = row.reel("total_ligne_ht");
        ligne.pied_pct = pied_;
        if (std::abs(montant - ligne.montant_ht()) >= std::abs(montant - ligne.montant_avant_pied())) ligne.pied_pct = 0;
        ligne.ecart = arrondi(montant - ligne.montant_ht(), 2);
        const auto detail = taxes.find(ligne.id);
        stockees_.erase(ligne.id);
        if (detail == taxes.end() && std::abs(row.reel("total_taxes_ligne")) >= DEMI_CENTIME) {
            taxer(ligne);
            continue;
        }
        if (detail != taxes.end()) ligne.taxes = std::move(detail->second);
        Stockee& stockee = stockees_[ligne.id] = {ligne.article_code, client_.exonere, {}};
        for (const auto& taxe : ligne.taxes) stockee.taxes.push_back(taxe.regle());
        ligne.coef_ttc = taxes_service::coefficient_ttc(stockee.taxes);
    }
    return lignes;
}

double prix_ht_saisi(double affiche, std::optional<double> exact) {
    return exact && std::abs(arrondi(*exact, 2) - affiche) < DEMI_CENTIME ? *exact : affiche;
}
