#pragma once
// Who owes what, and since when: clients to the company, and the company to its suppliers. Credits of a party (payments in
// advance, credit notes that name no invoice) pay what is due first, as in reminders, so that all of it adds up to
// `modules/dettes.h`.

#include "modules/tiers_model.h"
#include "services/rapports/indicateurs.h"

namespace indicateurs {

using tiers_model::CLIENT;
using tiers_model::FOURNISSEUR;

struct FiltreEcheances {
    std::string jour = {};                              // today, unless told
    PerimetreVentes perimetre = PerimetreVentes::TOUT;  // of clients alone
    enum Etat { TOUT, ECHU, A_VENIR } etat = TOUT;      // due before that day, or not yet
    std::optional<int> horizon_jours = {};              // A_VENIR: within so many days
    std::int64_t tiers_id = 0;
    std::int64_t limite = 0;  // 0: all of them
};

/// Everything at a glance.
struct ResumeEcheances {
    double total = 0, echu = 0;
    std::array<double, 5> tranches = {};   // by `Tranche`
    double a_venir_7 = 0, a_venir_30 = 0;  // due from today on, within so many days
    std::int64_t nb_factures = 0, nb_tiers = 0, nb_tiers_en_retard = 0;
};
ResumeEcheances resume_echeances(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre = {});

/// The largest amounts first: `tiers_id`, `nom`, `nb` (invoices), `du`, `echeance` (the oldest).
std::vector<Row> echeances_par_tiers(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre = {});
/// Both from one reading: the summary, and those who owe most of what is due before `avant`.
struct Echeancier {
    ResumeEcheances resume;
    std::vector<Row> tiers;
};
Echeancier echeancier(DatabaseWorker& db, tiers_model::Type type, const Date& jour, const Date& avant, std::int64_t limite);
/// The invoices still due, the oldest due date first: `id`, `numero`, `date_document`, `echeance`, `tiers_id`, `tiers_nom`,
/// `total_ttc`, `montant_regle`, `montant_restant`, `du` (less what a credit of the party pays), `jours_retard` (negative before
/// its day) and `tranche`, one of TRANCHES.
std::vector<Row> factures_ouvertes(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre = {});

/// What was refunded beyond a credit, as a cheque that came back: due from that day on, on no invoice. Rows of the same columns,
/// one a party, without `id` nor `numero`. With the invoices they make the total of `resume_echeances`.
std::vector<Row> rendus_en_trop(DatabaseWorker& db, tiers_model::Type type, const Date& jour, std::int64_t tiers_id = 0);

struct FiltreBalance {
    Periode periode = {};
    PerimetreVentes perimetre = PerimetreVentes::TOUT;  // of clients alone
    std::string recherche = {};                         // in the code or the name
    enum Parmi { TOUS, DOIVENT, EN_RETARD, SOUS_31_JOURS } parmi = TOUS;
    std::string jour = {};  // today, unless told
};
/// Every party, who owes most first: `tiers_id`, `code`, `raison_sociale`, `telephone1`, `mobile`, `email`; over the period
/// `nb_fac`, `total`, `regle`, `derniere`; and whatever the period `du`, `du_echu` and `plus_ancienne_echeance`. `du` is that of
/// `modules/dettes.h`: negative when the party is owed something.
std::vector<Row> balance(DatabaseWorker& db, tiers_model::Type type, const FiltreBalance& filtre = {});

/// One document of any type, by the columns of its header, with `type` and `depot` as people call them and its `echeance`.
/// Nothing when it is gone.
std::optional<Row> situation_document(DatabaseWorker& db, std::string_view numero);

}  // namespace indicateurs
