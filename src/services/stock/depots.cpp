#include "services/stock/depots.h"

#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "utils/langues.h"

#include <algorithm>

namespace depots {

std::string habituel(DatabaseWorker& db) {
    const std::string sien =
        db.fetch_scalar("SELECT depot_defaut_code FROM utilisateurs WHERE login = ?", {rbac().current_login()}).texte();
    if (!sien.empty()) return sien;
    const auto defaut = modeles::par_defaut(db, DEPOTS);
    return defaut ? defaut->texte("code") : "";
}

std::vector<modeles::Choix> proposes(DatabaseWorker& db, DroitDepot droit) {
    auto choix = filtrer_depots(db, modeles::choix_parmi(db, DEPOTS, "est_actif = 1"), droit);
    std::ranges::stable_partition(choix, [code = habituel(db)](const auto& d) { return d.valeur.texte() == code; });
    return choix;
}

std::string nom(DatabaseWorker& db, std::string_view code) {
    const std::string libelle = db.fetch_scalar("SELECT libelle FROM depots WHERE code = ?", {code}).texte();
    return libelle.empty() ? std::string(code) : libelle;
}

std::string apres_depot(DatabaseWorker& db, std::string_view code) {
    const std::string libelle = nom(db, code);
    constexpr std::string_view MOT = "Dépôt ";
    return langues::langue() == "fr" && libelle.size() > MOT.size() && libelle.starts_with(MOT) ? libelle.substr(MOT.size()) : libelle;
}

std::string motif_ferme(DatabaseWorker& db, std::string_view code) {
    return db.fetch_one("SELECT id FROM depots WHERE code = ? AND est_actif = 0", {code})
               ? tr("Le dépôt {depot} est désactivé : son stock ne se vend plus.", {{"depot", apres_depot(db, code)}})
               : "";
}

}  // namespace depots
