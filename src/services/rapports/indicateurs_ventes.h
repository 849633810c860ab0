#pragma once
// What was sold, by article, family and client, on invoices and at the till. Returns and credit notes are deducted.

#include "services/rapports/indicateurs.h"

namespace indicateurs {

enum class Tri { CA, QTE, MARGE, TTC, NB };

/// What is left out selects nothing.
struct FiltreVentes {
    Periode periode = {};
    PerimetreVentes perimetre = PerimetreVentes::TOUT;
    std::string recherche = {};  // in codes and names
    std::string famille = {};    // its label, or SANS_FAMILLE
    std::int64_t client_id = 0;
    std::vector<std::string> articles = {};  // their codes: of who bought them, `montants_seuls`
    Tri tri = Tri::CA;
    bool croissant = false;
    std::int64_t limite = 0;      // 0: all of them
    bool montants_seuls = false;  // leaves out days, what was paid, and the numbers of clients and documents

    documents_comptes::Vendu vendu() const { return {periode, perimetre, client_id, articles}; }
};

/// A row an article: `code`, `designation`, `famille_code`, `famille`, `qte` (in base units), `ca_ht`, `ca_ttc`, `cout_unit`
/// (today's), `marge_ht`, `taux_marge`, `prix_vente_moy`, `nb_documents`, `nb_clients`, `premiere_vente`, `derniere_vente`,
/// `stock_reel`. Lines without article stand under their own text. `seulement_vendus` leaves out what came back whole.
std::vector<Row> ventes_par_article(DatabaseWorker& db, const FiltreVentes& filtre, bool seulement_vendus = false);
/// `famille_code`, `famille`, `qte`, `ca_ht`, `ca_ttc`, `marge_ht`, `taux_marge`, `nb_articles`, `nb_clients`, `nb_documents`,
/// `derniere_vente`; the largest sales first. `inclure_inactives` adds the families that sold nothing.
std::vector<Row> ventes_par_famille(DatabaseWorker& db, const FiltreVentes& filtre, bool inclure_inactives = false);
/// Its `ca_ht` alone, by `famille_code`, in half the time.
std::map<std::string, double> ca_par_famille(DatabaseWorker& db, const FiltreVentes& filtre);
/// `tiers_id`, `code`, `nom`, `nb_documents`, `ca_ht`, `ca_ttc`, `montant_regle`, `montant_restant`, `premiere_vente`,
/// `derniere_vente`, and with `avec_marge`, or when it sorts, `qte`, `marge_ht` and `taux_marge`. A client counts once, whatever
/// names his invoices bear.
std::vector<Row> ventes_par_client(DatabaseWorker& db, const FiltreVentes& filtre, bool avec_marge = false);

/// What was earned on goods that are sold, whatever waits to be. Nothing for who may not see what goods cost.
std::optional<double> marge_vendue(DatabaseWorker& db, const Periode& periode);
/// "Marge sur ce qui a été vendu : 9 543 FCFA", which stands beside each result.
std::string marge_sur_le_vendu(DatabaseWorker& db, const Periode& periode);

/// Both days are needed, in any order. By code, one after the other: years of all articles fill the memory of a small machine.
void parcourir_articles_par_mois(DatabaseWorker& db, const FiltreVentes& filtre,
                                 const std::function<void(const Mensuel&)>& recevoir);
/// The same of clients, by name.
std::vector<Mensuel> ca_clients_par_mois(DatabaseWorker& db, const FiltreVentes& filtre);

/// After so many days without a sale, an article is one that doesn't sell.
inline constexpr int JOURS_INVENDU = 90;

struct FiltreInvendus {
    std::string famille = {}, recherche = {};
    int depuis_jours = 0;
    bool jamais_vendus = false;  // those too, however new they are
    bool en_stock = false;
    std::int64_t limite = 100;
    std::string jour = {};  // today, unless told
};
/// Articles for sale, those sold the longest ago first: `code`, `designation`, `famille_code`, `famille`, `derniere_vente`,
/// `jours_sans_vente` (since it was created, when it was never sold), `stock_reel`, `valeur_stock`.
std::vector<Row> articles_invendus(DatabaseWorker& db, const FiltreInvendus& filtre = {});

struct FiltreInactifs {
    int depuis_jours = 90;
    PerimetreVentes perimetre = PerimetreVentes::TOUT;
    bool inclure_jamais = false;  // those who never bought
    std::int64_t limite = 0;
    std::string jour = {};  // today, unless told
};
/// Active clients who stopped buying, the best ones first: `tiers_id`, `code`, `nom`, `telephone1`, `mobile`, `email`,
/// `nb_documents`, `ca_ttc`, `derniere_vente`, `jours_sans_achat`.
std::vector<Row> clients_inactifs(DatabaseWorker& db, const FiltreInactifs& filtre = {});
/// Those whose first invoice ever is of this period, and what they bought in it: `tiers_id`, `code`, `nom`, `premiere_vente`,
/// `nb_documents`, `ca_ttc`.
std::vector<Row> nouveaux_clients(DatabaseWorker& db, const Periode& periode, PerimetreVentes perimetre = PerimetreVentes::TOUT);

enum class Axe { ARTICLE, FAMILLE, CLIENT };
/// What made sales change from `reference` to `periode`, the largest change first: `cle`, `libelle`, `ca`, `ca_reference`,
/// `ecart`, `evolution`, `part_ecart` and, by article, `qte` and `qte_reference`.
std::vector<Row> variation_ventes(DatabaseWorker& db, Axe axe, const Periode& periode, const Periode& reference,
                                  PerimetreVentes perimetre = PerimetreVentes::TOUT, std::int64_t limite = 0);

}  // namespace indicateurs
