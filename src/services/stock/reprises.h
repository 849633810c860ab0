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

#include "services/stock/lots_service.h"

namespace reprises {

/// What becomes of the goods of a document that is cancelled or deleted: they come back, unless a count has seen their depot
/// since. Empty when it has moved none.
std::string annonce(DatabaseWorker& db, std::string_view numero);
/// What the user confirms before this document is cancelled or deleted; empty when nothing falls below zero, or when it will be
/// refused.
std::string alerte(DatabaseWorker& db, std::string_view numero);
/// The same for goods that some of its lines give up.
std::string alerte(DatabaseWorker& db, std::string_view numero, const Besoins& reprises);

class Apports {
public:
    /// Reads what the document has brought in so far.
    Apports(DatabaseWorker& db, std::string numero);
    /// Once it has changed: the sales of a lot whose number was corrected follow it, the average cost is brought up to date, and
    /// goods that are gone are refused.
    void conclure() const;

private:
    struct Cle {
        std::string article_code, depot_code, lot_numero;
        auto operator<=>(const Cle&) const = default;
    };
    std::map<Cle, double> lire() const;
    void faire_suivre(const std::map<Cle, double>& apres) const;
    void refuser_manques(const std::map<Cle, double>& apres) const;

    DatabaseWorker& db_;
    const std::string numero_;
    std::map<Cle, double> avant_;
};

}  // namespace reprises
