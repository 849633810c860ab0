/*
 * Reads articles from the database and turns each into the texts of a label, prices already
 * computed and formatted. The scope becomes an SQL condition, then each row goes through its tax
 * coefficient and the tariff service. The currency and the tax resolver are built once, ahead of
 * the loop, and serve all rows.
 */
#include "impression/etiquettes_articles.h"

#include "db/database_worker.h"
#include "impression/societe_imprimee.h"
#include "modules/articles_model.h"
#include "modules/devise.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "utils/affichage.h"

std::vector<ArticleEtiquette> charger_etiquettes(DatabaseWorker& db, const PorteeEtiquettes& portee) {
    const Row societe = lire_societe(db);
    const std::string symbole = societe.est_vide("devise_symbole") ? "FCFA" : societe.texte("devise_symbole");
    const auto prix = [](double x) { return affichage::montant(x); };
    // The first two conditions hold one placeholder and go with the code as parameter; the third
    // goes with none, so a placeholder in it would stay unbound.
    const std::string condition = portee.genre == PorteeEtiquettes::ARTICLE   ? "code = ?"
                                  : portee.genre == PorteeEtiquettes::FAMILLE ? "famille_code = ?"
                                                                              : articles_model::hors_abonnement();
    const Devise devise(db);
    taxes_service::TaxeResolver taxes(db, Sens::VENTE);
    std::vector<ArticleEtiquette> articles;
    for (const Row& a : db.fetch_all("SELECT code, designation, code_barre, famille_code, prix_vente_ht, prix_vente_ht_gros,"
                                     " prix_vente_ht_demi_gros FROM articles WHERE " +
                                         condition + " ORDER BY code",
                                     portee.genre == PorteeEtiquettes::TOUS ? Params{} : Params{portee.code})) {
        const double coefficient = taxes_service::coefficient_ttc(taxes.taxes_pour(a.texte("code")));
        const auto vente = tarifs_service::prix_vente(db, a.texte("code"), {a.reel("prix_vente_ht"), coefficient});
        // Only the price with tax is rounded by the currency. The two wholesale prices come
        // straight from their columns, without the tariff service.
        articles.push_back({.code = a.texte("code"),
                            .designation = a.texte("designation"),
                            .code_barre = a.texte("code_barre"),
                            .famille = a.texte("famille_code"),
                            .prix_ht = prix(vente.ht(coefficient)),
                            .prix_ttc = prix(devise.arrondir(vente.ttc(coefficient))),
                            .prix_gros = prix(a.reel("prix_vente_ht_gros")),
                            .prix_demi_gros = prix(a.reel("prix_vente_ht_demi_gros")),
                            .symbole = symbole});
    }
    return articles;
}

// The row with the lowest id decides; an empty value gives EAN13, not the CODE128 that
// OptionsEtiquettes starts with.
std::string type_code_barres(DatabaseWorker& db) {
    const Value type = db.fetch_scalar("SELECT type_code_barres FROM options_logiciel ORDER BY id");
    return type.est_vide() ? "EAN13" : type.texte();
}
