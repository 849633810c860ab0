/*
 * Prices the lines of one cart for one client and adds them up. ligne() asks prix() for the
 * article, and prix() runs resoudre() at the first request for an article and packaging, then
 * answers from connus_. On that price ligne() checks quantity, discount and typed price, then
 * works backwards from the rounded amount with taxes to the net and the taxes. totaux() reads
 * nothing from the database: it adds up lines already computed.
 */
#include "services/caisse/prix_ticket.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/devise.h"
#include "modules/societe_model.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/conditionnements_service.h"
#include "services/societe/modules_optionnels.h"
#include "services/tarification/tarifs_service.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace {

// An empty code gives an empty Row, which stands for a sale without client; resoudre() tests for
// it before it proposes a discount.
Row lire_client(DatabaseWorker& db, std::string_view code) {
    if (code.empty()) return {};
    auto client = db.fetch_one("SELECT code, raison_sociale, est_exonere, est_bloque FROM clients WHERE code = ?", {code});
    if (!client) throw ErreurMetier::introuvable(tr("Client {code} introuvable.", {{"code", code}}));
    if (client->vrai("est_bloque"))
        throw ErreurMetier(tr("Le client « {nom} » est bloqué.", {{"nom", (*client)["raison_sociale"]}}));
    return std::move(*client);
}

}  // namespace

// Rounding after the sums removes the binary residue of adding doubles. The total before discounts
// is rebuilt from the rounded net and discount, so the three always agree: 90.00 net and 10.00 of
// discount give 100.00.
TotauxTicket totaux(const std::vector<LigneCalculee>& lignes) {
    TotauxTicket t;
    for (const LigneCalculee& l : lignes) {
        t.total_remise += l.montant_remise;
        t.total_net_ht += l.total_ligne_ht;
        t.total_taxes += l.total_taxes_ligne;
        t.total_ttc += l.total_ligne_ttc;
    }
    for (double* total : {&t.total_remise, &t.total_net_ht, &t.total_taxes, &t.total_ttc}) *total = arrondi(*total, 2);
    t.total_ht = arrondi(t.total_net_ht + t.total_remise, 2);
    return t;
}

// Members are built in the order of their declaration, so client_ must stay declared before
// remises_, which reads its code. A refused client throws here, before anything is priced.
PrixTicket::PrixTicket(DatabaseWorker& db, std::string_view client_code)
    : db_(db),
      client_(lire_client(db, client_code)),
      devise_(db),
      taxes_(db, Sens::VENTE),
      remises_(db, client_.texte("code")) {
    // The day is taken once from the server, not from the station, and serves as long as the cart
    // does. Without invoicing promotions_ stays empty and resoudre() keeps the tariff's price.
    if (modules_optionnels::facturation_ouverte(db)) promotions_.emplace(db, db.maintenant_serveur().substr(0, 10));
}

std::vector<Question> PrixTicket::questions(const std::string& article_code) const {
    auto questions = taxes_service::TaxeResolver::questions(Sens::VENTE, article_code);
    questions.push_back(articles_abonnement::question_reserve(db_, article_code));
    questions.push_back(remises_.question(article_code));
    return questions;
}

// The packaging is part of the key, since one article by unit and by carton has two prices. A
// reference stays valid while others are added, as a std::map does not move its elements. When
// resoudre() throws nothing is stored, and the next call asks again.
const PrixArticle& PrixTicket::prix(const std::string& article_code, std::int64_t conditionnement_id) {
    const std::pair cle(article_code, conditionnement_id);
    const auto connu = connus_.find(cle);
    return connu != connus_.end() ? connu->second
                                  : connus_.emplace(cle, resoudre(article_code, conditionnement_id)).first->second;
}

PrixArticle PrixTicket::resoudre(const std::string& article_code, std::int64_t conditionnement_id) {
    const auto article = db_.fetch_one(
        "SELECT designation, unite_vente_code, prix_vente_ht, est_actif, est_vendu,"
        " disponible_pos FROM articles WHERE code = ?",
        {article_code});
    if (!article) throw ErreurMetier::introuvable(tr("Article {code} introuvable.", {{"code", article_code}}));
    PrixArticle p{.code = article_code,
                  .designation = article->est_vide("designation") ? article_code : article->texte("designation"),
                  .unite_code = article->texte("unite_vente_code")};
    if (!article->vrai("est_actif") || !article->vrai("est_vendu"))
        throw ErreurMetier(tr("L'article « {designation} » n'est pas en vente.", {{"designation", p.designation}}));
    if (!article->vrai("disponible_pos"))
        throw ErreurMetier(
            tr("L'article « {designation} » n'est pas disponible au point de vente.", {{"designation", p.designation}}));
    articles_abonnement::exiger_hors_abonnement(db_, article_code);

    // An exempt client leaves the list of taxes empty. The coefficient has to be known before the
    // tariff is asked, because prix_vente takes it.
    if (!client_.vrai("est_exonere")) p.taxes = taxes_.taxes_pour(article_code);
    p.coefficient = taxes_service::coefficient_ttc(p.taxes);
    double impose = 0;
    if (conditionnement_id) {
        const auto colis = conditionnements_service::lire(db_, article_code, conditionnement_id, Sens::VENTE);
        if (!colis) throw ErreurMetier::introuvable(tr("Conditionnement {cid} introuvable.", {{"cid", conditionnement_id}}));
        p.designation = premiers_caracteres(p.designation + " — " + colis->libelle, 255);
        p.conditionnement_id = conditionnement_id;
        p.coefficient_stock = colis->contenu;
        impose = colis->prix_impose();
    }
    tarifs_service::PrixVente vente;
    promotions_service::PrixPromotion prix{.prix = impose};
    // A price set on the packaging wins over tariffs and promotions and is already that of the
    // whole carton. Otherwise the price is of one base unit, and is multiplied by the contents
    // below: 2.50 with 12 in a carton makes 30.
    if (impose <= 0) {
        vente = tarifs_service::prix_vente(db_, article_code, {article->reel("prix_vente_ht"), p.coefficient}, client_code());
        if (vente.tarif) p.tarif_code = vente.tarif->code;
        prix.prix = arrondi(vente.prix, 4);
        if (promotions_) prix = promotions_->resoudre(article_code, vente.prix);
        prix.prix *= p.coefficient_stock;
    }
    p.promotion_code = prix.code;
    // A tariff with taxes is used as it is; another price, a packaging's own included, first gets
    // its taxes. With two decimals and a coefficient of 1.18, 9.99 becomes 11.7882, then 11.79.
    p.pu_ttc = devise_.arrondir(vente.tarif && vente.tarif->est_ttc ? prix.prix : prix.prix * p.coefficient);
    // Derived from the rounded price, so it may differ from the tariff: 11.79 / 1.18 is about
    // 9.9915, not 9.99.
    p.pu_ht = p.coefficient > 0 ? p.pu_ttc / p.coefficient : p.pu_ttc;
    p.prix_libre = prix.prix <= 0;
    // A promotion that does not combine leaves both rates at zero, so ligne() refuses a further
    // discount. The ceiling holds without client too, but a proposal needs one: 15 % under a
    // ceiling of 10 % is proposed as 10 %.
    if (prix.cumulable) {
        p.remise_max = remises_.plafond_pour_article(article_code);
        if (!client_.empty()) p.remise_proposee = std::min(remises_.taux_pour_article(article_code), p.remise_max);
    }
    return p;
}

LigneCalculee PrixTicket::ligne(const LignePanier& demande) {
    const PrixArticle& p = prix(demande.article_code, demande.conditionnement_id);
    const double quantite = arrondi(demande.quantite, 6);
    // Tested after rounding, so that 0.0000001 counts as zero and is refused.
    if (!std::isfinite(quantite) || quantite <= 0) throw ErreurMetier::saisie(tr("La quantité doit être supérieure à zéro."));
    const double remise = demande.remise.value_or(p.remise_proposee);
    // Written as a negation to refuse NaN as well, for which both comparisons are false. The small
    // margin lets a rate equal to the maximum pass despite binary residue.
    if (!(remise >= 0 && remise <= p.remise_max + 1e-9))
        throw ErreurMetier(tr("Remise de {taux:g} % refusée sur « {designation} » : le maximum est de {maximum:g} %.",
                              {{"taux", remise}, {"designation", p.designation}, {"maximum", p.remise_max}}));

    const double coefficient = p.coefficient > 0 ? p.coefficient : 1;
    double pu_ttc = p.pu_ttc, pu_ht = p.pu_ht;
    // A typed price within DEMI_CENTIME of the known one is no change: it needs no right and keeps
    // the unrounded pu_ht. NaN enters the block through the negation and is refused there.
    if (demande.prix_ttc && !(std::abs(*demande.prix_ttc - pu_ttc) <= DEMI_CENTIME)) {
        if (!p.prix_libre && !remises_service::peut_remise_libre())
            throw ErreurMetier(
                tr("Le prix de « {designation} » ne se modifie pas au comptoir.", {{"designation", p.designation}}));
        if (!(*demande.prix_ttc >= 0) || !std::isfinite(*demande.prix_ttc))
            throw ErreurMetier::saisie(tr("Le prix ne peut pas être négatif."));
        pu_ttc = devise_.arrondir(*demande.prix_ttc);
        pu_ht = pu_ttc / coefficient;
    }
    // Comes after the typed price, which is what gives an article without price its own. A typed
    // zero is not negative but stops here.
    if (pu_ttc <= 0)
        throw ErreurMetier(tr("« {designation} » n'a pas de prix : saisissez-le.", {{"designation", p.designation}}));

    // What the client pays is fixed first and the rest follows. For 3 at 11.80 less 10 %, with a
    // coefficient of 1.18: 31.86 to pay, 30.00 gross, 27.00 net, 3.00 of discount and 4.86 of
    // taxes.
    const double cible = devise_.arrondir(quantite * pu_ttc * (1 - remise / 100));
    const double brut = arrondi(quantite * pu_ttc / coefficient, 2), net = arrondi(cible / coefficient, 2);
    LigneCalculee l;
    l.article_code = p.code;
    l.designation = p.designation;
    l.unite_code = p.unite_code;
    l.quantite = quantite;
    l.taxes = taxes_service::calculer_taxes_ligne(net, p.taxes);
    taxes_service::amener(l.taxes, net, cible);  // coins pay the whole line
    l.prix_unitaire_ht = arrondi(pu_ht, 6);
    l.prix_unitaire_ttc = pu_ttc;
    l.taux_remise = remise;
    // Rounding to coins may lift the net above the gross when there is no discount; the floor
    // keeps that from showing as a negative one.
    l.montant_remise = arrondi(std::max(0.0, brut - net), 2);
    l.total_ligne_ht = net;
    // Summed after amener(), which may have changed the taxes, so that net and taxes add up to the
    // line's total.
    l.total_taxes_ligne = arrondi(taxes_service::total_taxes(l.taxes), 2);
    l.total_ligne_ttc = arrondi(net + l.total_taxes_ligne, 2);
    l.tarif_code = p.tarif_code;
    l.promotion_code = p.promotion_code;
    l.conditionnement_id = p.conditionnement_id;
    l.coefficient_stock = p.coefficient_stock;
    l.remise_max = p.remise_max;
    l.prix_libre = p.prix_libre;
    return l;
}

// Keeps the order of the cart. One refused line throws, and no list comes back.
std::vector<LigneCalculee> PrixTicket::lignes(const Panier& panier) {
    std::vector<LigneCalculee> lignes;
    for (const LignePanier& demande : panier) lignes.push_back(ligne(demande));
    return lignes;
}
