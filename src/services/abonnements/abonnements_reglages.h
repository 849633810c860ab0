#pragma once
// The subscriptions module: whether it is open, what its users may do, and its settings.

#include "config/permissions.h"
#include "db/database_worker.h"
#include "modules/perimetre_ventes.h"
#include "services/droits/acte.h"

/// A refusal of this domain. A missing right is a DroitRefuse, as everywhere.
class AbonnementError : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

namespace abonnements_reglages {

inline constexpr Ressource RESSOURCE = "abonnements";  // the rights on contracts

/// Why the module is closed, ready to show; empty when it is open.
std::string motif_ferme(DatabaseWorker& db);
/// Refuses everybody while the module is closed, then who lacks the right.
Acte exiger(DatabaseWorker& db, Permission permission, const std::string& refus, Ressource ressource = RESSOURCE);
void exiger_consultation(DatabaseWorker& db);
Acte exiger_modification(DatabaseWorker& db);
/// May change the settings below; may end a contract before its commitment does, and set aside what grids ask for.
bool peut_regler();
bool peut_rompre();

// Settings. Their names are columns of `options_logiciel` without "abo_"; those of a contract are what a new one starts with,
// under the names of its own columns.

/// All of them, in their bounds whatever is stored.
Row reglages(DatabaseWorker& db);
Row valeurs_origine();
Row valeurs_nouvel_abonnement(DatabaseWorker& db);
/// Writes those that are given, all or none, and gives them all as they now are.
Row enregistrer(DatabaseWorker& db, const Row& valeurs);

/// The company lives on subscriptions: they come first, and its other sales are accessory.
bool activite_principale(DatabaseWorker& db);

struct Perimetre {
    PerimetreVentes perimetre;
    std::string libelle;  // translated
};
/// What a screen of sales offers; the first is where it opens. None while subscriptions are switched off: it shows them all.
std::vector<Perimetre> perimetres(DatabaseWorker& db);

}  // namespace abonnements_reglages
