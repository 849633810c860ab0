#pragma once
// Physical counts: which articles can be counted, and what a count writes.
//
//     for (Comptage& c : comptages) c.quantite = …;                         // beside the figures that were shown
//     const std::string seance = inventaire_service::enregistrer(db, "D1", comptages);
//
// A count sets the stock instead of adding to it: one movement INVENTAIRE an article, all under the number of the session. Only
// what was changed is written, over the stock as it is at that moment: what was sold while somebody counted stays sold.

#include "services/droits/rbac.h"

namespace inventaire_service {

inline constexpr double EPS = 1e-6;
inline constexpr Ressource RESSOURCE = "saisie_inventaire";

/// SQL: can the article `alias` be counted? Neither a service or a kit, which have no stock, nor, unless `lots`, one followed by
/// lot, whose stock is held lot by lot.
std::string inventoriable(std::string_view alias = "a", bool lots = false);

/// Counting moves goods: it takes more than the right to consult the depot.
bool peut_compter(DatabaseWorker& db, std::string_view depot_code);
std::vector<modeles::Choix> lister_depots_a_compter(DatabaseWorker& db);
std::vector<modeles::Choix> lister_familles(DatabaseWorker& db);

struct Article {
    std::string article_code, designation, famille_code, famille_libelle, unite;
    double stock = 0, cout = 0;  // in the depot, all its locations together
    double prix_achat = 0;       // of its record: what goods are worth that the depot never had
    bool gere_lots = false;      // counted by `compter_lots`
    struct Colis {
        std::string libelle = {};
        double contenu = 0;  // base units in one; 0 without a packaging
    } colis = {};            // whose barcode was scanned, instead of the article's
};
struct Filtre {
    bool mouvementes = true;              // only those that the depot has ever had
    std::string texte = {};               // in the code, the barcode or the designation
    std::string famille_code = {};        // exactly this one
    std::vector<std::string> codes = {};  // all, when empty
    std::optional<std::int64_t> limite = {};
    bool lots = false;  // those followed by lot too
};
/// By designation; none without a depot.
std::vector<Article> lister(DatabaseWorker& db, std::string_view depot_code, const Filtre& filtre = {});
/// The article of this code or barcode, in any case; else the one whose packaging has it.
std::optional<Article> trouver(DatabaseWorker& db, std::string_view depot_code, std::string_view reference);

/// Why the article of this code or barcode can't be counted, ready to show; empty when it can, or when there is none.
std::string motif_non_inventoriable(DatabaseWorker& db, std::string_view reference);

/// Goods that the depot has and that `lister` leaves out: those in lots, and of articles out of use.
struct HorsInventaire {
    std::int64_t articles = 0;
    double valeur = 0;
};
HorsInventaire hors_inventaire(DatabaseWorker& db, std::string_view depot_code, std::string_view famille_code = {});

/// What was counted of an article, beside what was shown.
struct Comptage {
    std::string article_code;
    double stock_montre = 0, cout_montre = 0;
    double quantite = 0, cout = 0;
    std::optional<double> stock_attendu = {};  // what the depot held when it was counted; what it holds now, when empty

    bool quantite_changee() const;
    bool cout_change() const;
    bool est_modifie() const { return quantite_changee() || cout_change(); }
};
/// Writes those that were modified and gives the number of the session. Refuses when none was, and a quantity or a cost below
/// zero.
std::string enregistrer(DatabaseWorker& db, const std::string& depot_code, const std::vector<Comptage>& comptages,
                        const std::string& operateur_code = {}, const std::string& motif = {});

/// What was counted of a lot, beside what was shown; without a number, of the goods that have none.
struct LotCompte {
    std::string numero, peremption = {};
    double montre = 0, quantite = 0;
};
/// What was found of a lot comes in, what is missing goes out: what was sold while somebody counted stays sold. Gives the numbers
/// of these movements. What was written is shown from then on: after a refusal, the same call writes the rest.
std::vector<std::string> compter_lots(DatabaseWorker& db, const std::string& depot_code, const std::string& article_code,
                                      std::vector<LotCompte>& lots);

/// What counts have changed, over movements that a list selects.
struct Bilan {
    std::int64_t lignes = 0, seances = 0;
    double quantite = 0, valeur = 0;
};
Bilan bilan(DatabaseWorker& db, const modeles::Recherche& comptages);

/// Whether somebody has counted the article in this depot since that moment, by the clock of the base.
bool compte_depuis(DatabaseWorker& db, std::string_view depot_code, std::string_view article_code, std::string_view instant);

// For who writes counts of his own, in his block ---------------------------------------------------------------------

struct Correction {
    std::string article_code, depot_code;
    double avant = 0, apres = 0;  // of the row of `stocks` without location
    double cout_avant = 0, cout_apres = 0;
    /// What was counted stays as it is when something before it is corrected later; the rest follows.
    bool fixe_quantite = true, fixe_cout = false;
    /// The moment that it speaks of; now, when empty. Of a year that has closed since, it is written today.
    std::string compte_le = {};
};
struct Seance {
    std::string numero, jour, operateur_code, motif;
};
void ecrire(DatabaseWorker& db, const Seance& seance, const std::vector<Correction>& corrections);

/// Kits and services could once be counted: counts back to nothing those that nothing else has ever moved, in a base that an
/// older version wrote.
void rattraper(DatabaseWorker& db);

}  // namespace inventaire_service
