/*
 * Hides what each employee is paid from a user who may not list payslips. Rows already read go
 * through `taire`, which melts their salary lines together day by day; queries take a condition
 * from `lisibles` or `ecritures_lisibles`, which leaves those lines out. A line is about a salary
 * when it says so itself or when its number leads to an employee's payment or payslip. The answers
 * depend on the session of the calling thread, so they hold for that user alone.
 */
#include "services/droits/salaires.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "utils/langues.h"

#include <map>
#include <set>

namespace salaires {

namespace {

constexpr const char* EMPLOYE = "EMPLOYE";
// An amount column missing here would keep, on a merged line, the figure of the first salary
// alone.
constexpr std::string_view SOMMES[] = {"montant", "montant_applique", "montant_disponible", "entree", "sortie", "debit",
                                       "credit"};

/// The payments to employees, and the payslips, that these rows name in a column.
std::set<std::string> des_employes(DatabaseWorker& db, const std::vector<Row>& lignes, std::string_view colonne) {
    std::set<std::string> numeros;
    for (const Row& ligne : lignes)
        if (!ligne.est_vide(colonne)) numeros.insert(ligne.texte(colonne));
    const Params cherches(numeros.begin(), numeros.end());
    std::set<std::string> trouves;
    for (const Row& r : db.find_in("reglements", "numero", cherches))
        if (r.texte("tiers_type") == EMPLOYE) trouves.insert(r.texte("numero"));
    if (colonne == "numero_piece")
        for (const Row& b : db.find_in("bulletins_paie", "numero", cherches)) trouves.insert(b.texte("numero"));
    return trouves;
}

}  // namespace

bool le_dit(const Row& ligne) {
    const auto type = ligne["document_type"].vue();
    return type == PIECE_BULLETIN || type == PIECE_PAIEMENT || ligne["categorie"].vue() == CATEGORIE;
}

bool sont_visibles() {
    return rbac().can("bulletins_paie", "LIST");
}

bool est_lisible(std::string_view table, const Row& fiche) {
    return table != "reglements" || fiche.texte("tiers_type") != EMPLOYE || sont_visibles();
}

std::vector<Row> taire(DatabaseWorker& db, std::vector<Row> lignes, bool coupees) {
    if (sont_visibles() || lignes.empty()) return lignes;
    const bool paiements = lignes.front().contient("tiers_type"), ecritures = lignes.front().contient("numero_piece");
    const ModelDef& table = paiements ? REGLEMENTS : ecritures ? ECRITURES_COMPTABLES : MOUVEMENTS_CAISSE;
    const char *piece = ecritures ? "numero_piece" : "reglement_numero", *date = ecritures   ? "date_ecriture"
                                                                                 : paiements ? "date_reglement"
                                                                                             : "date_mouvement";
    const auto salaires = paiements ? std::set<std::string>() : des_employes(db, lignes, piece);
    // The last row stands for the day that was cut, so the rows must come sorted by date, either
    // way round.
    const std::string dernier = coupees ? lignes.back().texte(date).substr(0, 10) : "";
    std::map<std::string, std::size_t> jours;  // the line of each day, way and wallet
    std::vector<Row> lues;
    for (Row& ligne : lignes) {
        if (paiements ? ligne.texte("tiers_type") != EMPLOYE : !le_dit(ligne) && !salaires.contains(ligne.texte(piece))) {
            lues.push_back(std::move(ligne));
            continue;
        }
        std::string jour = ligne.texte(date).substr(0, 10);
        if (coupees && jour == dernier) continue;
        // Lines melt only when these agree too: two transfers of one day become one line, while a
        // payment in cash on that day stays apart, and so do different accounts.
        for (const char* colonne :
             {"sens", "type_mouvement", "mode", "mode_paiement", "mode_paiement_code", "statut", "journal_code", "compte_numero"})
            jour += "/" + ligne.texte(colonne);
        // The place is noted as an index, since `lues` may move its rows as it grows; it is the
        // one that the `push_back` below will fill.
        const auto [place, premiere] = jours.emplace(jour, lues.size());
        if (!premiere) {
            Row& du_jour = lues[place->second];
            // Rounding keeps binary residue out of the sum: 0.1 + 0.2 gives 0.3.
            for (const auto somme : SOMMES)
                if (ligne.contient(somme)) du_jour.mettre(somme, arrondi(du_jour.reel(somme) + ligne.reel(somme), 6));
            continue;
        }
        // Even a salary alone on its day passes here. A new column that could name an employee
        // must be `Reserve::PERSONNEL` in its model, or it stays readable.
        for (const auto& colonne : table.colonnes)  // what tells them apart, or names somebody
            if (colonne.reserve == Reserve::PERSONNEL && ligne.contient(colonne.nom)) ligne.mettre(colonne.nom, Value());
        for (const char* colonne : {"libelle", "tiers_nom"})
            if (ligne.contient(colonne)) ligne.mettre(colonne, tr("Salaires"));
        lues.push_back(std::move(ligne));
    }
    return lues;
}

std::string lisibles(std::string_view alias) {
    if (sont_visibles()) return "1 = 1";
    const std::string type = (alias.empty() ? "" : std::string(alias) + ".") + "tiers_type";
    // A payment without `tiers_type` needs its own test: in SQL, NULL <> 'EMPLOYE' isn't true, and
    // the row would vanish.
    return "(" + type + " IS NULL OR " + type + " <> '" + EMPLOYE + "')";
}

std::string ecritures_lisibles(std::string_view alias) {
    if (sont_visibles()) return "1 = 1";
    const std::string table = alias.empty() ? "" : std::string(alias) + ".", numero = table + "numero_piece";
    // The SQL twin of `le_dit` and `des_employes` for accounting lines: change them together.
    // COALESCE keeps the lines whose `document_type` is NULL, which NOT IN would drop.
    return "(COALESCE(" + table + "document_type, '') NOT IN ('" + PIECE_BULLETIN + "', '" + PIECE_PAIEMENT + "') AND " + numero +
           " NOT IN (SELECT b.numero FROM bulletins_paie b) AND " + numero +
           " NOT IN (SELECT r.numero FROM reglements r WHERE r.tiers_type = '" + EMPLOYE + "'))";
}

}  // namespace salaires
