/*
 * Finds prices, taxes and discounts for the lines of one document, and loads the lines already
 * stored. A price is found by `prix_trouve`, written into the line by `tarifer` and held against a
 * floor by `borner`, while `taxer` computes the taxes. The methods share the client, the footer
 * discount `pied_` and the tax rules of stored lines, `stockees_`, which `charger_lignes` fills
 * and `taxes_de` consults before the current rates. `pied_` has to be set before lines are loaded,
 * proposed or bounded, since all three read it.
 */
#include "services/documents/prix_document.h"

#include "base/nombres.h"
#include "modules/devise.h"
#include "services/articles/conditionnements_service.h"
#include "services/documents/refus_document.h"
#include "services/stock/mouvements_service.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <cmath>
#include <utility>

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
    ligne.origine_id = row.entier("ligne_origine_id");
    ligne.origine_numero = row.texte("origine_numero");
    // A line with an origin that moved no quantity itself: its goods went with another document.
    ligne.deja_livree = ligne.origine_id && row.reel("quantite_livree") == 0;
    ligne.tarif_code = row.texte("tarif_code");
    ligne.promotion_code = row.texte("promotion_code");
    // Null when the LEFT JOIN of `charger_lignes` finds no promotion; such a line may take the
    // client's discounts.
    ligne.cumulable = row.est_null("cumulable") || row.vrai("cumulable");
    ligne.conditionnement_id = row["conditionnement_id"];
    if (auto libelle = conditionnements_service::libelle_de_ligne(row); !libelle.empty())
        ligne.conditionnement = std::move(libelle);
    else if (!row.est_vide("unite"))
        ligne.conditionnement = row.texte("unite");
    ligne.coefficient_stock = coefficient_stocke(row);
    if (row.reel("quantite_commandee") != 0) ligne.quantite = row.reel("quantite_commandee");
    ligne.pu_ht = row.reel("prix_unitaire_ht");
    ligne.prix_ttc = row.vrai("prix_ttc");
    ligne.remise_pct = row.reel("taux_remise");
    for (const char* colonne : {"description", "notes", "unite_code", "emplacement_code", "numero_serie"})
        if (!row.est_vide(colonne)) ligne.precisions.mettre(colonne, row[colonne]);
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

// Taxes need no call: `taxes_de` reads `client_.exonere` each time, and passes over stored rates
// that were read under the other exemption. Lines already priced stay as they are until they are
// priced or taxed again.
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

static PrixDocument::Prix au_prix(double pu_ht) {
    return {.pu_ht = arrondi(pu_ht, 6), .hors_promotion = arrondi(pu_ht, 6)};
}

// A purchase multiplies the price of a base unit: 2.5 with a coefficient of 12 gives 30. A sale
// looks for the tariff first, then for the promotion on it, and converts the result to the line's
// unit and to a price without taxes.
PrixDocument::Prix PrixDocument::prix_catalogue(const recherche_articles::Article& article, double coefficient) {
    if (sens_ == Sens::ACHAT)
        return au_prix(mouvements_service::prix_achat(db_, article.code, article.prix_achat_ht) *
                       (coefficient > 0 ? coefficient : article.coefficient_conversion));

    const double taxes = coefficient_ttc(article.code);
    auto [prix, tarif] = tarifs_service::prix_vente(db_, article.code, {article.prix_vente_ht, taxes}, client_.code);
    // The promotion lowers the price that the client is shown, which includes taxes or not.
    const auto promotion = promotions_.resoudre(article.code, prix);
    // Has to be computed before `tarif` is moved into the result. A tariff price of 120 with
    // taxes, a tax coefficient of 1.2 and 6 base units give a factor of 5, thus 600 without taxes.
    const double facteur = (coefficient > 0 ? coefficient : 1) / (tarif && tarif->est_ttc ? taxes : 1);
    return {.pu_ht = arrondi(promotion.prix * facteur, 6),
            .hors_promotion = arrondi(std::max(prix, promotion.prix) * facteur, 6),
            .tarif = std::move(tarif),
            .promotion_code = promotion.code,
            .cumulable = promotion.cumulable};
}

// Both `tarifer` and `prix_minimal` search here, so that a line is judged by the price it would be
// given. A packaging with a price of its own wins over tariff and promotion, and no coefficient
// applies to that price.
PrixDocument::Prix PrixDocument::prix_trouve(const LigneDocument& ligne, const recherche_articles::Article& article) {
    const std::int64_t id = ligne.conditionnement_id.entier();
    const auto conditionnement = id > 0 ? conditionnements_service::lire(db_, article.code, id, sens_) : std::nullopt;
    if (conditionnement && conditionnement->prix_impose() > 0) return au_prix(conditionnement->prix_impose());
    return prix_catalogue(article, ligne.coefficient_stock);
}

// Expects the packaging and `coefficient_stock` of the line to be set, as they decide the price.
// Tariff and promotion of an earlier price are overwritten, with nothing if need be. Amounts
// aren't computed here: `taxer` has to follow.
PrixDocument::Prix PrixDocument::tarifer(LigneDocument& ligne, const recherche_articles::Article& article) {
    Prix prix = prix_trouve(ligne, article);
    ligne.pu_ht = prix.pu_ht;
    ligne.tarif_code = prix.tarif ? prix.tarif->code : "";
    ligne.prix_ttc = prix.tarif && prix.tarif->est_ttc;
    ligne.promotion_code = prix.promotion_code;
    ligne.cumulable = prix.cumulable;
    ligne.coef_ttc = coefficient_ttc(article.code);
    return prix;
}

// The order counts: the packaging sets the coefficient, `tarifer` needs it for the price, and the
// discount waits for `cumulable`, which the promotion decides.
LigneDocument PrixDocument::proposer(const recherche_articles::Article& article, double quantite) {
    LigneDocument ligne;
    ligne.article_code = ligne.reference = article.code;
    ligne.designation = article.designation;
    ligne.quantite = quantite;
    ligne.coefficient_stock = coefficient_stock(article.code);
    const std::string& usuel = sens_ == Sens::VENTE ? article.conditionnement_vente_defaut : article.conditionnement_achat_defaut;
    // A scanned packaging goes before the usual one, which has to be active. A null value leaves
    // the line in the article's default unit.
    const auto usage = article.conditionnement_id ? Value(article.conditionnement_id)
                       : usuel.empty()
                           ? Value()
                           : db_.fetch_scalar("SELECT id FROM conditionnements WHERE code = ? AND est_actif = 1", {usuel});
    if (const auto colis =
            usage.est_null() ? std::nullopt : conditionnements_service::lire(db_, article.code, usage.entier(), sens_)) {
        ligne.conditionnement_id = colis->id;
        ligne.conditionnement = colis->libelle;
        ligne.coefficient_stock = colis->contenu;
    }
    tarifer(ligne, article);
    if (ligne.cumulable) ligne.remise_pct = remise_proposee(article.code);
    return ligne;
}

std::vector<Question> PrixDocument::questions(DatabaseWorker& db, Sens sens, const std::string& client_code,
                                              const std::string& article_code) {
    auto questions = taxes_service::TaxeResolver::questions(sens, article_code);
    questions.push_back(recherche_articles::question(article_code));
    if (sens == Sens::VENTE) questions.push_back(remises_service::RemiseResolver(db, client_code).question(article_code));
    return questions;
}

bool PrixDocument::est_cumulable(const std::string& promotion_code) {
    if (promotion_code.empty()) return true;
    const Value cumulable = db_.fetch_scalar("SELECT cumulable_remises_client FROM promotions WHERE code = ?", {promotion_code});
    return cumulable.est_null() || cumulable.vrai();
}

double PrixDocument::coefficient_stock(const std::string& article_code) {
    return conditionnements_service::coefficient_par_defaut(db_, article_code, sens_);
}

// Six decimals let the way back land on the same price: 10 / 1.2 is 8.333333, and times 1.2 this
// gives 9.9999996, shown as 10.00.
double PrixDocument::sans_taxes(const std::string& article_code, double prix_ttc) {
    return arrondi(prix_ttc / coefficient_ttc(article_code), 6);
}

// Taxes --------------------------------------------------------------------------------------------------------

const std::vector<taxes_service::Taxe>& PrixDocument::taxes_de(const std::string& article_code) {
    // The result is a reference, so the empty list has to outlive the call.
    static const std::vector<taxes_service::Taxe> AUCUNE;
    return client_.exonere ? AUCUNE : taxes_.taxes_pour(article_code);
}

const std::vector<taxes_service::Taxe>& PrixDocument::taxes_de(const LigneDocument& ligne) {
    // Stored rates hold as long as the line keeps its article and the client the same exemption; a
    // change of either falls back to the current rates. New lines have no id and skip the search.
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
    // 100 sets no limit on a purchase. Under a footer discount the ceiling is 0, because the two
    // don't add up, and a line without article falls under the ceiling of the footer.
    if (sens_ == Sens::ACHAT) return 100;
    if (pied_ > 0) return 0;
    return article_code.empty() ? remises_.plafond_pied() : remises_.plafond_pour_article(article_code);
}

double PrixDocument::plafond_pied() {
    return sens_ == Sens::ACHAT ? 0 : remises_.plafond_pied();
}

/// The least that a unit may cost after all discounts: the most that one of them may be, on the price found. A promotion that
/// excludes others is the most that there is.
double PrixDocument::prix_minimal(const LigneDocument& ligne) {
    // A footer discount above the article's ceiling sets the floor in its place. A ceiling of 100,
    // or an article that can't be read, gives 0, which is no floor at all.
    const double plafond = std::max(remises_.plafond_pour_article(ligne.article_code), ligne.pied_pct);
    const auto article = plafond < 100 ? recherche_articles::lire(db_, ligne.article_code) : std::nullopt;
    if (!article) return 0;
    const Prix prix = prix_trouve(ligne, *article);
    const double remise = 1 - plafond / 100;
    // Found at 80 in promotion and 100 without, with a ceiling of 10 %: the floor is 72 if
    // discounts add to the promotion, else the lesser of 80 and 90, which is 80.
    return prix.cumulable ? prix.pu_ht * remise : std::min(prix.pu_ht, prix.hors_promotion * remise);
}

// Checks the discount first and the net price next, so that the second check sees the discount
// already lowered. With `promis`, either one throws instead of correcting. Purchases, titles and
// components pass unchecked.
std::vector<std::string> PrixDocument::borner(LigneDocument& ligne, std::optional<double> deja, bool promis) {
    constexpr double INFIME = 1e-9;
    if (sens_ == Sens::ACHAT || ligne.est_titre() || ligne.est_composant()) return {};
    std::vector<std::string> dits;
    const auto& nom = ligne.designation;
    // A promotion that excludes discounts brings the ceiling to 0. INFIME absorbs rounding, so
    // that a discount equal to its ceiling passes.
    if (const double plafond = ligne.cumulable ? plafond_remise(ligne.article_code) : 0; ligne.remise_pct > plafond + INFIME) {
        if (promis)
            throw RefusDocument(RefusDocument::REFUS_METIER,
                                tr("Remise de {taux:g} % refusée sur « {designation} » : le maximum est de {maximum:g} %.",
                                   {{"designation", nom}, {"taux", ligne.remise_pct}, {"maximum", plafond}}));
        ligne.remise_pct = plafond;
        dits.push_back(pied_ > 0 ? tr("Remise de « {designation} » ramenée à 0 % (remise de pied).", {{"designation", nom}})
                       : !ligne.cumulable
                           ? tr("Remise de « {designation} » ramenée à 0 % (promotion {promotion_code} non cumulable).",
                                {{"designation", nom}, {"promotion_code", ligne.promotion_code}})
                           : tr("Remise de « {designation} » ramenée à {plafond} % (plafond).",
                                {{"designation", nom}, {"plafond", plafond}}));
    }
    if (ligne.article_code.empty()) return dits;
    // The part of the price that is left to pay: 10 % on the line and 5 % in the footer leave 0.9
    // × 0.95 = 0.855. When nothing is left the check ends here, which also keeps the division
    // below away from zero.
    const double garde = (1 - ligne.remise_pct / 100) * (1 - ligne.pied_pct / 100);
    if (garde <= 0 || (deja && ligne.pu_ht * garde >= *deja - TOLERANCE_PRIX)) return dits;
    const double minimal = prix_minimal(ligne);
    if (ligne.pu_ht * garde >= minimal - TOLERANCE_PRIX) return dits;
    // Raises the unit price and leaves the discounts: a floor of 90 with 0.9 left to pay gives
    // 100. The price asked is kept for the comparison that follows.
    const double demande = std::exchange(ligne.pu_ht, arrondi(minimal / garde, 6));
    // What is less than a coin was lost by who showed the price.
    const double taxes = coefficient_ttc(ligne.article_code);
    if (promis && Devise(db_).depasse(ligne.pu_ht * taxes, demande * taxes))
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            tr("Prix refusé sur « {designation} » : le minimum est de {prix} TTC.",
                               {{"designation", nom}, {"prix", affichage::prix(ligne.pu_ht * taxes)}}));
    dits.push_back(tr("Le prix de « {designation} » est relevé à {prix} : une baisse de prix compte comme une remise.",
                      {{"designation", nom}, {"prix", affichage::prix(ligne.pu_ht)}}));
    return dits;
}

// Lines that don't take the footer discount keep their own. `taxer` comes last, once both
// discounts of the line are settled.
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
    for (const Row& row : db_.fetch_all(
             std::string(
                 "SELECT l.*, p.cumulable_remises_client AS cumulable, t.est_ttc AS prix_ttc, (SELECT o.document_numero FROM"
                 " lignes_documents o WHERE o.id = l.ligne_origine_id) AS origine_numero, (SELECT u.libelle FROM articles a JOIN"
                 " unites_mesure u ON u.code = a.unite_vente_code WHERE a.code = l.article_code) AS unite, ") +
                 conditionnements_service::COLONNES_LIBELLE +
                 " FROM lignes_documents l LEFT JOIN promotions p ON p.code = l.promotion_code"
                 " LEFT JOIN types_tarifs t ON t.code = l.tarif_code"
                 " WHERE l.document_numero = ? ORDER BY l.numero_ligne, l.id",
             {numero})) {
        LigneDocument& ligne = lignes.emplace_back(lire(row));
        // It took its share of the footer discount when this comes nearer to its stored amount.
        const double montant = row.reel("total_ligne_ht");
        ligne.pied_pct = pied_;
        // With 10 % in the footer and a line of 100, a stored 90 keeps the discount and a stored
        // 100 drops it. On a tie, as when there is no footer discount, it is dropped.
        if (std::abs(montant - ligne.montant_ht()) >= std::abs(montant - ligne.montant_avant_pied())) ligne.pied_pct = 0;
        ligne.ecart = arrondi(montant - ligne.montant_ht(), 2);
        const auto detail = taxes.find(ligne.id);
        // An entry from an earlier load would otherwise win in `taxes_de` when the line is taxed
        // just below.
        stockees_.erase(ligne.id);
        // The total says that there were taxes, but no detail tells which: they are computed with
        // the current rates, and the line gets no entry in `stockees_`.
        if (detail == taxes.end() && std::abs(row.reel("total_taxes_ligne")) >= DEMI_CENTIME) {
            taxer(ligne);
            continue;
        }
        if (detail != taxes.end()) ligne.taxes = std::move(detail->second);
        // Kept even when there is no tax at all, so that an untaxed line stays untaxed when it is
        // corrected.
        Stockee& stockee = stockees_[ligne.id] = {ligne.article_code, client_.exonere, {}};
        for (const auto& taxe : ligne.taxes) stockee.taxes.push_back(taxe.regle());
        ligne.coef_ttc = taxes_service::coefficient_ttc(stockee.taxes);
    }
    return lignes;
}

double prix_ht_saisi(double affiche, std::optional<double> exact) {
    return exact && std::abs(arrondi(*exact, 2) - affiche) < DEMI_CENTIME ? *exact : affiche;
}
