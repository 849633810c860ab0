#pragma once
// Fills the accounting journal from what was entered elsewhere. It runs over a period as often as one likes: what is new is
// posted, what changed is posted again, what was cancelled loses its entry, and an entry that is validated or lies in a closed
// year stays and is named.

#include "services/compta/pieces_source.h"

namespace comptabilisation {

using pieces_source::Genre;

struct Remarque {
    Genre genre;
    std::string numero, texte;
};
struct Bilan {
    bool simulation = false, interrompu = false;
    std::int64_t creees = 0, mises_a_jour = 0, retirees = 0, a_jour = 0;
    std::int64_t sans_objet = 0;  // no amount, or no money that moved
    std::int64_t a_valider = 0;   // documents of the period that count as sold or bought, but wait to be validated
    std::int64_t tickets = 0;     // counter sales of the period that no invoice took up yet: nothing posts them
    double sans_piece = 0;  // typed into drawers by hand, found or missing at counts: no piece bears it, and nothing posts it
    std::vector<Remarque> refusees, avertissements;
    std::vector<Remarque> changees;  // whose entry was posted again, or taken back
    std::vector<Remarque> laissees;  // the first of those without entry: `a_valider`, and `tickets`

    std::int64_t ecrites() const { return creees + mises_a_jour + retirees; }
};

struct Demande {
    std::string debut, fin;  // both days included
    std::set<Genre> genres = {Genre::DOCUMENT, Genre::REGLEMENT, Genre::DEPENSE, Genre::BULLETIN};
    /// Told how far it is, now and then; false stops it, and what was posted stays.
    std::function<bool(Genre, std::size_t faites, std::size_t toutes)> avancer = {};
};
/// Outside any block: each piece is written in one of its own.
Bilan generer(DatabaseWorker& db, const Demande& demande);
/// The same answer, with nothing written.
Bilan analyser(DatabaseWorker& db, const Demande& demande);

/// Pieces of these days that have no entry yet, by month, "2026-03": those that wait to be validated, or for an invoice, too.
/// Once the year is closed they never get one.
std::map<std::string, std::int64_t> sans_ecriture(DatabaseWorker& db, const std::string& debut, const std::string& fin);

/// From the beginning of the current fiscal year until today.
std::pair<std::string, std::string> periode_par_defaut(DatabaseWorker& db);

}  // namespace comptabilisation
