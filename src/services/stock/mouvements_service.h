#pragma once
// Stock movements: those made by hand, those of the till, and what a row says, whatever wrote it.
//
// A change of stock is a row of `mouvements_stock`; triggers bring it to `stocks`. It is never changed afterwards: the
// opposite movement corrects it. Refusals are ErreurMetier, thrown before anything is written.
//
//     mouvements_service::creer_entree(db, {.article_code = "RIZ", .depot_code = "D1", .quantite = 10, .prix_unitaire = 100});

#include "services/stock/lots_service.h"

#include <functional>

namespace mouvements_service {

// By hand: outside any block, since each movement takes a number -----------------------------------------------

enum class Genre { ENTREE, SORTIE, TRANSFERT };
const char* code(Genre genre);  // of its movements and of their numbers: "MVT_ENTREE" …
std::string libelle(Genre genre);

struct Entree {
    std::string article_code, depot_code;
    double quantite = 0;
    std::optional<double> prix_unitaire = {};  // else the depot's average cost, else the purchase price of the article
    std::string lot_numero = {}, date_peremption = {};
};
struct Sortie {
    std::string article_code, depot_code;
    double quantite = 0;
    std::string projet_code = {};
    std::optional<double> prix_unitaire = {};  // charged to the project, instead of the average cost
    std::string lot_numero = {};               // that one alone, be it blocked or expired; else those that expire first
    bool sans_lot = false;                     // what came in without a lot alone
};
struct Transfert {
    std::string article_code, depot_source, depot_destination;
    double quantite = 0;
    std::string lot_numero = {};  // as of an exit
};
struct Precisions {
    std::string jour = {};  // today unless told; never later, nor in a closed year
    std::string motif = {}, operateur_code = {};
    /// Somebody who may count the depot found these goods there, or missing: neither reservations, nor a date that their lot
    /// lacks, nor his rights on what comes and goes stand against it.
    bool compte = false;
};
// Each gives the numbers it wrote: an exit is split over lots, one movement a lot.
std::vector<std::string> creer_entree(DatabaseWorker& db, const Entree& entree, const Precisions& precisions = {});
std::vector<std::string> creer_sortie(DatabaseWorker& db, const Sortie& sortie, const Precisions& precisions = {});
std::vector<std::string> creer_transfert(DatabaseWorker& db, const Transfert& transfert, const Precisions& precisions = {});
// Several articles together: all of them, or none. `prix_des_fiches`: the price that is given becomes the purchase price of the
// article's record.
std::vector<std::string> creer_entrees(DatabaseWorker& db, const std::vector<Entree>& entrees, const Precisions& precisions = {},
                                       bool prix_des_fiches = false);
std::vector<std::string> creer_sorties(DatabaseWorker& db, const std::vector<Sortie>& sorties, const Precisions& precisions = {});

/// What these movements took of which lots; none for an article without lots.
std::vector<lots_service::PartDeLot> lots_sortis(DatabaseWorker& db, const std::vector<std::string>& numeros);

/// What any of them refuses, for callers that check several lines before they write the first: the module, the depots and
/// the user's rights there, the article. Gives the row of the article.
Row exiger(DatabaseWorker& db, Genre genre, std::string_view article_code, std::string_view depot_code,
           std::string_view depot_destination = {});
/// Throws when the depot, or the company, has too little of an article that may not go below zero.
void controle_dans_le_depot(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code, double quantite);
/// What it asks, for `DatabaseWorker::prevoir`.
std::vector<Question> questions(std::string_view article_code, std::string_view depot_code);

/// What a base unit of the article is bought at: the price of its record, else that of the last purchase; 0 without any.
double prix_achat(DatabaseWorker& db, std::string_view article_code, double fiche);

/// For a sale that lacks goods which stand on the shelf: where one enters them, or who does.
std::string conseil_entree();

struct Etat {
    double quantite = 0, prix_moyen = 0;
};
Etat etat_stock(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code);

// Rows of `mouvements_stock` for the block of somebody else ----------------------------------------------------

/// The rows of an exit, one a lot, at the average cost of the depot unless `sortie` has a `prix_unitaire_ht`. `sortie` holds
/// what they share: article, depots, type, date …
std::vector<Row> lignes_sortie(DatabaseWorker& db, const Row& sortie, const std::vector<lots_service::PartDeLot>& parts,
                               const std::function<std::string(std::size_t)>& numero);

/// What the rows of a ticket share.
struct Ticket {
    std::string numero;
    std::string type_mouvement;  // "VENTE_POS", "RETOUR_POS"
    std::string jour, motif;
};
/// The exits of one article, numbered "ticket/rang" onwards; insert them before the next ones are asked for. Rights and stock
/// were checked for the whole ticket.
std::vector<Row> lignes_vente_comptoir(DatabaseWorker& db, const Ticket& ticket, const std::string& article_code,
                                       const std::string& depot_code, double quantite, std::size_t rang);
/// Brings the exits of a ticket back where they were taken, lot by lot: "ticket/R1" …
std::vector<Row> lignes_retour_comptoir(DatabaseWorker& db, const Ticket& ticket, const std::vector<Row>& sorties);

void inserer(DatabaseWorker& db, const std::vector<Row>& lignes);

// What a row of `mouvements_stock` says, whatever wrote it -------------------------------------------------------

bool est_transfert(const Row& mouvement);
/// In base units, never negative.
double quantite_stock(const Row& mouvement);
/// 1 for what comes in, -1 for what goes out, 0 for a transfer and for a count that changed nothing.
int signe(const Row& mouvement);
/// Never negative: a purchase at its price, everything else at the average cost.
double valeur(const Row& mouvement);

}  // namespace mouvements_service
