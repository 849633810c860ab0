#pragma once
// Expenses, purchases, stock, cash registers and payroll.

#include "services/rapports/indicateurs.h"

namespace indicateurs {

struct FiltreDepenses {
    Periode periode = {};
    bool comptees = false;       // what was spent: no drafts
    std::string statut = {};     // empty: all but the cancelled ones
    std::string categorie = {};  // its code
    std::string recherche = {};  // in the label and the payee
};
/// The latest first: `id`, `numero`, `date_depense`, `libelle`, `beneficiaire`, `categorie_code`, `categorie_libelle`, `mode`,
/// `montant_ht`, `montant_ttc`, `statut`, `est_rembourse`.
std::vector<Row> depenses(DatabaseWorker& db, const FiltreDepenses& filtre);
/// The heaviest first: `categorie_code`, `categorie_libelle` ("—" without any), `nb`, `total_ht`, `total_ttc`.
std::vector<Row> depenses_par_categorie(DatabaseWorker& db, const Periode& periode);

struct FiltreAchats {
    Periode periode = {};
    std::string recherche = {};  // in the supplier's code and name
    std::int64_t fournisseur_id = 0;
    std::int64_t limite = 0;  // 0: all of them
};
/// The largest first: `tiers_id`, `code`, `nom`, `nb_documents`, `achats_ht`, `achats_ttc`, `montant_regle`, `montant_restant`,
/// `derniere`. Returns are deducted.
std::vector<Row> achats_par_fournisseur(DatabaseWorker& db, const FiltreAchats& filtre);
/// Both days are needed, in any order. By name.
std::vector<Mensuel> achats_fournisseurs_par_mois(DatabaseWorker& db, const FiltreAchats& filtre);

struct FiltreStock {
    std::string statut = {};   // "RUPTURE", "CRITIQUE", "NORMAL", "SURSTOCKE"
    std::string famille = {};  // its label
    std::string recherche = {};
    std::string depot_code = {};  // articles that this depot knows; quantities stay those of all depots
    std::int64_t limite = 0;      // at most so many rows; 0: all
};
/// Active articles that have a stock, by state: `id`, `code_article`, `designation`, `famille_code`, `famille_libelle`,
/// `stock_reel_total`, `stock_disponible`, `stock_mini`, `stock_maxi`, `quantite_commandee_fournisseur`, `prix_moyen_pondere`,
/// `prix_vente_ht`, `valeur_stock_total`, `statut_stock`.
std::vector<Row> etat_stock(DatabaseWorker& db, const FiltreStock& filtre = {});
struct SyntheseStock {
    std::int64_t nb_articles = 0, nb_rupture = 0, nb_critique = 0, nb_surstocke = 0;
    double valeur = 0;
};
SyntheseStock synthese_stock(const std::vector<Row>& etat);

/// Articles at their minimum or below, the emptiest first: `code`, `designation`, `stock`, `stock_mini`, `rupture`.
/// With `epuises`, also those without a minimum of which nothing is left.
std::vector<Row> alertes_stock(DatabaseWorker& db, std::int64_t limite = 0, bool epuises = false);
/// Whether any article has a minimum: without one, nothing is ever said to lack.
bool minimum_donne(DatabaseWorker& db);
/// In the place of what lacks, when nothing does.
std::string rien_ne_manque(bool minimum_donne);
/// Lots in stock that expire within so many days or have expired, the most urgent first: `article_code`, `article_designation`,
/// `numero_lot`, `date_peremption`, `quantite_en_stock`, `jours_restants`. Lots withdrawn from sale are not in it.
std::vector<Row> lots_a_perimer(DatabaseWorker& db, int horizon_jours = 30, std::int64_t limite = 0, std::string_view jour = {});

/// What the drawers in use hold, by name: `caisse_id`, `caisse`, `session` (state of its session, or empty), `solde`. Those of
/// `caisses` alone, when it is given.
std::vector<Row> soldes_caisses(DatabaseWorker& db, const std::optional<std::vector<std::int64_t>>& caisses = {});

struct FiltrePaie {
    Periode periode = {};      // in which the period of the payslip begins
    std::string statut = {};   // empty: all of them, cancelled ones too
    std::string employe = {};  // in the name and the code
};
/// The latest first: `id`, `numero`, `employe_code`, `employe`, `periode_debut`, `periode_fin`, `salaire_brut`,
/// `cotisations_salariales`, `cotisations_patronales`, `impot_revenu`, `total_retenues`, `salaire_net`, `statut`.
std::vector<Row> bulletins_paie(DatabaseWorker& db, const FiltrePaie& filtre);
/// `mois`, `nb`, `brut`, `net`, `cotisations_salariales`, `cotisations_patronales`, `impot_revenu`, `cout_total`, the latest
/// first.
std::vector<Row> paie_par_mois(const std::vector<Row>& bulletins);

}  // namespace indicateurs
