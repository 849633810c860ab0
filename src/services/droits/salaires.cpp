#include "services/droits/salaires.h"

#include "base/nombres.h"
#include "services/droits/rbac.h"
#include "utils/langues.h"

#include <map>
#include <set>

namespace salaires {

namespace {

constexpr const char* EMPLOYE = "EMPLOYE";
/// What tells them apart, or names somebody.
constexpr std::string_view PERSONNELLES[] = {"tiers_id",  "tiers_nom",        "reference_paiement",  "banque_nom",
                                             "notes",     "beneficiaire",     "createur_code",       "projet_code",
                                             "categorie", "reglement_numero", "mouvement_corrige_id"};
constexpr std::string_view SOMMES[] = {"montant", "montant_applique", "montant_disponible", "entree", "sortie"};

/// The payments to employees that these movements of a drawer made.
std::set<std::string> payes(DatabaseWorker& db, const std::vector<Row>& mouvements) {
    std::set<std::string> numeros;
    for (const Row& m : mouvements)
        if (!m.est_vide("reglement_numero")) numeros.insert(m.texte("reglement_numero"));
    std::set<std::string> payes;
    for (const Row& r : db.find_in("reglements", "numero", Params(numeros.begin(), numeros.end())))
        if (r.texte("tiers_type") == EMPLOYE) payes.insert(r.texte("numero"));
    return payes;
}

}  // namespace

bool sont_visibles() {
    return rbac().can("bulletins_paie", "LIST");
}

bool est_lisible(std::string_view table, const Row& fiche) {
    return table != "reglements" || fiche.texte("tiers_type") != EMPLOYE || sont_visibles();
}

std::vector<Row> taire(DatabaseWorker& db, std::vector<Row> lignes, bool coupees) {
    if (sont_visibles() || lignes.empty()) return lignes;
    const bool mouvements = !lignes.front().contient("tiers_type");
    const auto des_employes = mouvements ? payes(db, lignes) : std::set<std::string>();
    const char* date = mouvements ? "date_mouvement" : "date_reglement";
    const std::string dernier = coupees ? lignes.back().texte(date).substr(0, 10) : "";
    std::map<std::string, std::size_t> jours;  // the line of each day, way and wallet
    std::vector<Row> lues;
    for (Row& ligne : lignes) {
        if (mouvements ? !des_employes.contains(ligne.texte("reglement_numero")) : ligne.texte("tiers_type") != EMPLOYE) {
            lues.push_back(std::move(ligne));
            continue;
        }
        std::string jour = ligne.texte(date).substr(0, 10);
        if (coupees && jour == dernier) continue;
        for (const char* colonne : {"sens", "type_mouvement", "mode", "mode_paiement", "mode_paiement_code", "statut"})
            jour += "/" + ligne.texte(colonne);
        const auto [place, premiere] = jours.emplace(jour, lues.size());
        if (!premiere) {
            Row& du_jour = lues[place->second];
            for (const auto somme : SOMMES)
                if (ligne.contient(somme)) du_jour.mettre(somme, arrondi(du_jour.reel(somme) + ligne.reel(somme), 6));
            continue;
        }
        for (const auto colonne : PERSONNELLES)
            if (ligne.contient(colonne)) ligne.mettre(colonne, Value());
        for (const char* colonne : {"libelle", "tiers_nom"})
            if (ligne.contient(colonne)) ligne.mettre(colonne, tr("Salaires"));
        lues.push_back(std::move(ligne));
    }
    return lues;
}

std::string lisibles(std::string_view alias) {
    if (sont_visibles()) return "1 = 1";
    const std::string type = (alias.empty() ? "" : std::string(alias) + ".") + "tiers_type";
    return "(" + type + " IS NULL OR " + type + " <> '" + EMPLOYE + "')";
}

}  // namespace salaires
