#include "db/sanitize.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"

#include <algorithm>

namespace {

bool parmi(GenresDeColonnes::Noms noms, std::string_view nom) {
    return std::find(noms.begin(), noms.end(), nom) != noms.end();
}

bool est_instant_sql(const Value& valeur) {
    return valeur.est_texte() && parmi({"current_date", "current_time", "current_timestamp", "date('now')", "datetime('now')"},
                                       minuscules(rogner(valeur.vue())));
}

Value cle(const Value& valeur) {
    const std::int64_t id = valeur.est_texte() ? lire_entier(valeur.vue()).value_or(0) : valeur.entier();
    return id ? Value(id) : Value();
}

double reel(const Value& valeur) {
    return valeur.est_texte() ? lire_saisie(valeur.vue()).value_or(0) : valeur.reel();
}

Value date(const Value& valeur) {
    const std::string texte(rogner(valeur.texte()));
    return texte.empty() ? Value() : Value(texte);
}

}  // namespace

Row sanitize_row(const Row& data, const GenresDeColonnes& genres) {
    Row propre = data;
    for (std::size_t i = 0; i < propre.size(); ++i) {
        Value& valeur = propre.valeur(i);
        const std::string& nom = propre.nom(i);
        if (parmi(genres.cles, nom))
            valeur = cle(valeur);
        else if (parmi(genres.reels, nom))
            valeur = reel(valeur);
        else if (parmi(genres.entiers, nom))
            valeur = valeur.entier();
        else if (est_instant_sql(valeur))
            valeur = maintenant();
        else if (parmi(genres.dates, nom))
            valeur = date(valeur);
    }
    return propre;
}

Row sanitize_entete_document(const Row& data) {
    Row propre =
        sanitize_row(data, {.cles = {"tiers_id"},
                            .reels = {"total_ht", "total_ttc", "total_taxes", "total_net_ht", "total_remise", "montant_regle",
                                      "montant_restant", "taux_remise_global", "montant_remise_global"},
                            .entiers = {"est_imprime", "nb_impressions"},
                            .dates = {"date_creation", "date_document", "date_echeance", "date_validite", "date_validation",
                                      "date_modification", "date_livraison_prevue", "date_livraison_reelle"}});
    for (const char* reference :
         {"depot_code", "tarif_code", "projet_code", "createur_login", "commercial_code", "depot_dest_code", "validateur_code",
          "mode_paiement_code", "document_origine_numero", "categorie_comptable_code", "condition_reglement_code"})
        if (propre[reference] == Value("")) propre.mettre(reference, nullptr);
    return propre;
}

Row sanitize_article(const Row& data) {
    return sanitize_row(data,
                        {.cles = {"famille_id", "unite_achat_id", "unite_vente_id", "depot_defaut_id", "emplacement_defaut_id",
                                  "fournisseur_principal_id", "categorie_comptable_achat_id", "categorie_comptable_vente_id"},
                         .reels = {"stock_maxi", "stock_mini", "taux_marge", "prix_revient", "prix_achat_ht", "prix_vente_ht",
                                   "stock_initial", "taux_remise_max", "coefficient_conversion"},
                         .entiers = {"est_actif", "est_vendu", "est_achete", "suivi_stock", "delai_reappro"},
                         .dates = {"date_creation", "date_modification"}});
}
