#pragma once
// The average cost of what is in stock, checked against purchase prices and put right. A corrected cost is written as an
// inventory count of the present quantity: the journal and the inventory book keep the old cost and the new one. No quantity
// ever changes here.

#include "db/database_worker.h"

#include <array>

namespace regularisation_pmp {

enum class Source { HABITUEL, DERNIER, FICHE };  // the average of the last purchases, the last one, the article's record
enum class Anomalie { PMP_NEGATIF, PMP_NUL, PMP_BAS, PMP_ELEVE, VALEUR, STOCK_NEGATIF };
// In French, as tables of screens hold them.
const char* libelle(Anomalie anomalie);
const char* libelle(Source source);

/// Of a base unit, without taxes; 0 when it is not known.
struct PrixAchat {
    double habituel = 0, dernier = 0, fiche = 0;
    std::string date_dernier = {};
    int achats = 0;  // that the usual price is made of

    double de(Source source) const;
    /// What costs are compared with: the first that is known.
    double reference() const;
    /// The source asked for, else the first that is known; nothing without any.
    std::optional<Source> source(Source voulue) const;
};

/// What a depot, or a place in it, holds of an article.
struct LigneStock {
    std::int64_t stock_id = 0;
    std::string article_code, designation;
    bool article_actif = true;
    std::string depot_code, depot_libelle, emplacement_code;
    double quantite = 0, pmp = 0, valeur_stock = 0;
    PrixAchat prix;
    std::vector<Anomalie> anomalies;
    double pmp_propose = 0;        // the present cost when nothing is wrong with it
    std::optional<Source> source;  // of the proposal
    bool saisi = false;            // typed by the user, whatever the source

    double valeur_calculee() const;
    double valeur_proposee() const;
    std::optional<double> ecart_pct() const;  // from the reference
    int gravite() const;                      // 3 for a false cost, 0 when nothing is wrong
    bool a(Anomalie anomalie) const;
    bool cout_anormal() const;
    /// A place in a depot is put right by a count.
    bool corrigible() const { return emplacement_code.empty(); }
    /// Why it can't be, or needs a cost typed; empty when nothing stands in the way.
    std::string motif() const;
    /// Ticked at first: there is something to put right, and one knows how.
    bool proposee() const;
    /// Takes the price of this source, unless the cost is right or was typed.
    void proposer(Source voulue);
};

/// Why nobody can do it here, ready to show; empty when one can.
std::string motif_ferme(DatabaseWorker& db);

struct Criteres {
    double seuil_bas = 0.5, seuil_haut = 2;  // of the reference price
    Source source = Source::HABITUEL;
    std::string depot_code = {};  // empty: all those that the user may see
    bool saines = false;          // the rows without anomaly too
};
/// The worst first. Throws a DroitRefuse or an ErreurMetier, as `regulariser` does.
std::vector<LigneStock> analyser(DatabaseWorker& db, const Criteres& criteres = {});

struct Correction {
    std::int64_t stock_id = 0;
    double pmp = 0;
};
struct Bilan {
    std::string numero;        // of the inventory that holds the new costs; empty when none changed
    int pmp = 0, valeurs = 0;  // costs changed, and values computed anew
    std::vector<std::pair<std::string, std::string>> ignorees;  // article and reason
};
/// On the stock as it is at that moment. A depot that is being counted at another station is left alone.
Bilan regulariser(DatabaseWorker& db, const std::vector<Correction>& corrections, const std::string& operateur_code = {});

}  // namespace regularisation_pmp
