#pragma once
// Everything that happened at the till in a period, in the order of time: openings, sales, cancellations, pauses and closings.
// A sale counts on its own day, and its cancellation on the day it is made.

#include "db/database_worker.h"

namespace journal_pos {

enum class Genre { OUVERTURE, REOUVERTURE, VENTE, ANNULATION, FERMETURE, CLOTURE };
/// "Ouverture", translated.
std::string libelle(Genre genre);

struct Operation {
    std::string date;
    Genre genre = Genre::VENTE;
    std::string reference;  // number of the ticket or of the session
    std::string detail = {}, caissier = {};
    std::optional<double> montant = {};  // negative for a cancellation
    std::string mention = {};            // what `solde` is: "Fond de caisse"
    std::optional<double> solde = {};
};
struct ParMode {
    std::string libelle;
    double montant = 0;
};
struct ParCaissier {
    std::string login;
    std::int64_t nombre = 0;
    double montant = 0;
};
struct Journal {
    std::string debut, fin, caisse_libelle;  // no label for all registers
    std::vector<Operation> operations = {};
    std::int64_t nombre = 0, annules = 0;
    double total_ventes = 0, total_annule = 0, net = 0;
    std::vector<ParMode> par_mode = {};          // of sales that still count
    std::vector<ParCaissier> par_caissier = {};  // the same
};
struct Periode {
    std::string debut = {}, fin = {};  // both included: today, and the same day, when empty
    std::int64_t caisse_id = 0;        // 0: all registers
};
Journal lire(DatabaseWorker& db, const Periode& periode = {});

}  // namespace journal_pos
