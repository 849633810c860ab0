#pragma once
// Goods that a document brought in and takes back: a purchase cancelled, lowered, or whose line goes. What is already sold can't
// be taken back from an article that never goes below zero, nor from a lot; for the others the user is asked first.
//
//     if (const auto alerte = reprises::alerte(db, numero); !alerte.empty() && !demander(alerte)) return;
//     db.bloc([&] {
//         const reprises::Apports apports(db, numero);
//         … the document changes …
//         apports.conclure();
//     });
//
// A line that is written anew keeps the place of the old one in the journal: a count made since then has seen its goods.

#include "services/stock/lots_service.h"

namespace reprises {

/// What becomes of the goods of a document that is cancelled or deleted: they come back, unless a count has seen their depot
/// since. Empty when it has moved none.
std::string annonce(DatabaseWorker& db, std::string_view numero);
/// The same for one line that goes, with its components; empty unless its goods were counted since.
std::string annonce_ligne(DatabaseWorker& db, std::string_view numero, std::int64_t ligne_id);
/// What the user confirms before this document is cancelled or deleted; empty when nothing falls below zero, or when it will be
/// refused.
std::string alerte(DatabaseWorker& db, std::string_view numero);
/// The same for goods that some of its lines give up, by article and depot.
using ParDepot = std::map<std::pair<std::string, std::string>, double>;
std::string alerte(DatabaseWorker& db, std::string_view numero, const ParDepot& reprises);

/// Where a line that is gone stood in the journal.
struct Place {
    std::string article_code, depot_source, depot_destination;
    std::int64_t mouvement_id = 0;
    std::string enregistre_le;
};
using Places = std::vector<Place>;

class Apports {
public:
    /// Reads what the document has moved so far.
    Apports(DatabaseWorker& db, std::string numero);
    /// Once it has changed: new lines take the places of those they replace, the sales of a lot whose number was corrected follow
    /// it, the average cost is brought up to date, and goods that are gone are refused. `vacantes` are places that earlier
    /// changes have left; those that are still free are given back.
    Places conclure(Places vacantes = {}) const;

private:
    struct Cle {
        std::string article_code, depot_code, lot_numero;
        auto operator<=>(const Cle&) const = default;
    };
    std::vector<Row> lire() const;
    static std::map<Cle, double> entrees(const std::vector<Row>& mouvements);
    Places reprendre_les_places(const std::vector<Row>& apres, Places vacantes) const;
    void faire_suivre(const std::map<Cle, double>& apres) const;
    void refuser_manques(const std::map<Cle, double>& apres) const;

    DatabaseWorker& db_;
    const std::string numero_;
    const std::vector<Row> mouvements_;
    const std::map<Cle, double> avant_;
};

}  // namespace reprises
