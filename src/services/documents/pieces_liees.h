#pragma once
// The documents, payments and stock movements in which a client, a supplier or an article figures, the latest first. They
// are read page by page, with the columns that lists show and no more.
//
//     const Vue factures{.genre = CLIENT, .portee = FACTURES, .periode = tiers_model::Periode::ANNEE};
//     lire(db, factures, client_id, {20, 0});

#include "modules/tiers_model.h"

namespace pieces_liees {

enum Genre { CLIENT, FOURNISSEUR, ARTICLE };
enum Portee {
    TOUTES,
    FACTURES,  // of a party: the documents and the payments that make its figures, `tiers_model::compte`
    PAIEMENTS,
    ACHATS,      // of an article
    VENTES,      // with the tickets of the till
    MOUVEMENTS,  // of its stock
};
struct Vue {
    Genre genre;
    Portee portee = TOUTES;
    tiers_model::Periode periode = tiers_model::Periode::TOUJOURS;
};

/// May the user at work read them? He has the right to list them all, and their module is open.
bool lisible(DatabaseWorker& db, const Vue& vue);

/// `cible` is the key of a party or the code of an article.
std::int64_t compter(DatabaseWorker& db, const Vue& vue, const Value& cible);
/// Types come with their name, `type_libelle`; movements with `sens_libelle` and `depot` too.
std::vector<Row> lire(DatabaseWorker& db, const Vue& vue, const Value& cible, const Page& page);

/// What a row opens, for who may see it: a document, under its type and by its number, or a ticket, under "tickets_pos" and by
/// its key. Nothing for a payment, and for a movement without document.
struct Piece {
    std::string ecran;
    Value cle;
};
std::optional<Piece> piece(DatabaseWorker& db, const Vue& vue, const Row& ligne);

}  // namespace pieces_liees
