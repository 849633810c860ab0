#pragma once
// The drawer of a register over a period, across its sessions: each movement, each difference found when it was counted and each
// change of float, with the balance after it.

#include "db/database_worker.h"

namespace journal_caisse {

struct Ligne {
    std::string date;
    std::string type;  // "ENTREE", "SORTIE", "ECART", "FONDS"
    std::string categorie = {}, libelle = {}, beneficiaire = {}, mode_paiement = {};
    double montant = 0;  // negative for what leaves the drawer
    std::string utilisateur_login = {};
    double solde_apres = 0;
};
struct Journal {
    double solde_ouverture = 0, solde_cloture = 0;
    double total_entrees = 0, total_sorties = 0;  // both positive
    double total_ecarts = 0, total_fonds = 0;
    std::vector<Ligne> lignes = {};
};

/// What the drawer held before a day or a moment.
double solde_avant(DatabaseWorker& db, std::int64_t caisse_id, std::string_view date);
/// Both days included, `YYYY-MM-DD`.
Journal lire(DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut, const std::string& fin);

}  // namespace journal_caisse
