#pragma once
// Subscription contracts without a window: what the company bills its clients, or its suppliers bill it, once a period. The
// invoices are written by `abonnements_facturation`, what is unpaid is followed by `abonnements_suivi`.
//
//     const std::int64_t id = enregistrer(db, {{"libelle", "Internet"}, {"tiers_id", 12}, …}, {{{"article_code", "NET"}, …}});
//     suspendre(db, id);

#include "base/dates.h"
#include "db/base_model.h"
#include "modules/abonnements_model.h"
#include "modules/documents_model.h"
#include "services/abonnements/abonnements_reglages.h"

namespace abonnements_service {

Sens sens(const Row& abonnement);
/// In service, for figures: its last period may wait to be billed for long after its end.
bool est_actif(const Row& abonnement, const Date& jour = Date::aujourdhui());

// Reading ------------------------------------------------------------------------------------------------------------

/// What a contract bills every period: rows of `lignes_abonnements`.
std::vector<Row> lignes(DatabaseWorker& db, std::int64_t abonnement);
/// Of one of them, without taxes.
double montant_ligne(const Row& ligne);

/// Gives rows of `abonnements` what their lists show beside their columns: `montant_ht` of a period, `mensuel_ht`, `prochaine`
/// billing day, `a_facturer` periods, `fin_engagement`, and the `restant_ttc` and `retard_ttc` of their invoices.
void chiffrer(DatabaseWorker& db, std::vector<Row>& abonnements, const Date& aujourdhui = Date::aujourdhui());

/// The treated periods of a contract with their invoices, the latest first. `facture_absente`: it was deleted or cancelled since;
/// `en_retard`: it is unpaid after its day.
std::vector<Row> echeances(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui = Date::aujourdhui());
struct Synthese {
    std::int64_t nb_factures = 0, a_facturer = 0;
    double facture_ttc = 0, regle_ttc = 0, restant_ttc = 0, retard_ttc = 0;
    std::optional<Date> prochaine = {};  // billing day
};
/// The figures of these periods.
Synthese synthese(DatabaseWorker& db, std::int64_t abonnement, const std::vector<Row>& echeances,
                  const Date& aujourdhui = Date::aujourdhui());

/// The price that a new line is proposed: that of the article's grid for this period, else what the party pays.
double prix_article(DatabaseWorker& db, Sens sens, const std::string& article_code, std::int64_t tiers_id,
                    const abonnements_model::Duree& periode);

/// For the cards of the first page: contracts and their turnover from `debut` to `fin`.
struct Indicateurs {
    double mrr_ht = 0, charges_mensuelles_ht = 0;  // a month of the contracts in service, sold and bought
    std::int64_t actifs = 0, nouveaux = 0, resilies = 0;
    double ca_abonnements_ttc = 0, ca_abonnements_ht = 0, ca_classiques_ttc = 0, ca_classiques_ht = 0;
    std::optional<double> part_abonnements = {};  // of both turnovers, from 0 to 1
    double restant_ttc = 0, retard_ttc = 0;       // whatever their date
};
Indicateurs indicateurs(DatabaseWorker& db, const Date& debut, const Date& fin, const Date& aujourdhui = Date::aujourdhui());

// The life of a contract -----------------------------------------------------------------------------------------------

/// Creates a contract, or changes the one whose key is given, with all its lines; gives its key. Once a period was treated, its
/// side, its party and its calendar no longer change. Its end ends it, or puts it back into service.
std::int64_t enregistrer(DatabaseWorker& db, const Row& donnees, const std::vector<Row>& lignes, std::int64_t abonnement = 0);

/// Nothing is billed until it is resumed, nor ever for the periods that begin meanwhile: `reprendre` gives their number.
void suspendre(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui = Date::aujourdhui());
int reprendre(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui = Date::aujourdhui());
/// What began before this day is still billed. `rompre` ends a commitment, for who may.
void resilier(DatabaseWorker& db, std::int64_t abonnement, const std::optional<Date>& effet, std::string_view motif = {},
              bool rompre = false);
/// Puts a contract that was terminated back into service, and one that has ended once its end is further away. The periods that
/// began after its termination are not billed: gives their number.
int reactiver(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui = Date::aujourdhui());

}  // namespace abonnements_service
