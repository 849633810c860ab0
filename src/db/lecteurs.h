#pragma once
// Readings that nobody waits for: a few threads, each with a connection of its own to the base that it is asked about. Windows
// use them through `ui/outils/lecture.h`. A connection that serves nobody closes after a minute,
// one to a file after some seconds.

#include "db/database_worker.h"

#include <algorithm>
#include <exception>
#include <stop_token>

namespace lecteurs {

/// `lire` runs on one of them as soon as one is free, and `finir` after it, with what went wrong if anything did: the base may
/// not even open. Once `arret` asks, whatever is being read ends with an error, and what had not begun is forgotten.
void demander(const DatabaseWorker& db, std::stop_token arret, std::function<void(DatabaseWorker&)> lire,
              std::function<void(std::exception_ptr)> finir);

/// A window opens: what is asked from now on is for it. Else what comes within a moment belongs to the one before.
void ouvrir_fenetre();

/// An engine that reads from a disk of this machine calls it now and then. There, four readings at once take longer than one
/// after the other: what was asked for a window waits until a later one has all that it asked for.
void laisser_passer();

/// While one lives, a file is read into the memory in its order. A long reading waits for the end of it, some seconds at most: it
/// then finds there what it would have the disk look for piece by piece, and slow both.
class Balayage {
public:
    Balayage();
    ~Balayage();
    Balayage(const Balayage&) = delete;
    Balayage& operator=(const Balayage&) = delete;
    /// Who reads calls it now and then: a window that was just opened has the disk for itself, for some seconds at most.
    void laisser_passer(const std::stop_token& arret) const;
};

/// Reads the parts of one answer side by side and returns when all have come, with the first error if there was one. Whoever asks
/// reads too, and alone when nobody is free. Another station may write between two parts: each must be a figure of its own.
void repartir(DatabaseWorker& db, const std::vector<std::function<void(DatabaseWorker&)>>& parts);

/// A part of a large table, between two values of a column.
struct Tranche {
    Value de = {}, avant = {};  // null: no bound
    /// " AND colonne >= ? AND colonne < ?"; their values join `valeurs`.
    std::string condition(std::string_view colonne, Params& valeurs) const;
};
/// A table in parts of one size, by a column that has an index, for `repartir`: as many from a file, one from a server, which is
/// asked once, and of a small table.
std::vector<Tranche> trancher(DatabaseWorker& db, std::string_view table, std::string_view colonne, int parts);

/// What was read in parts, each in the order of `avant`, in one.
template <typename T, typename Avant>
std::vector<T> fusionner(std::vector<std::vector<T>>& parts, Avant avant) {
    std::vector<std::pair<T*, T*>> tetes;  // the next one of a part, and its end
    std::size_t nombre = 0;
    for (auto& part : parts) {
        if (!part.empty()) tetes.emplace_back(part.data(), part.data() + part.size());
        nombre += part.size();
    }
    const auto apres = [&](const auto& a, const auto& b) { return avant(*b.first, *a.first); };
    std::ranges::make_heap(tetes, apres);
    std::vector<T> tous;
    tous.reserve(nombre);
    while (!tetes.empty()) {
        std::ranges::pop_heap(tetes, apres);
        tous.push_back(std::move(*tetes.back().first));
        if (++tetes.back().first == tetes.back().second)
            tetes.pop_back();
        else
            std::ranges::push_heap(tetes, apres);
    }
    return tous;
}

/// Gives back the memory in which a connection keeps what it read, before it rests.
void alleger(DatabaseWorker& db);

/// A base that lives in memory has one connection and no other.
bool peuvent_lire(const DatabaseWorker& db);

/// Ends all of it and closes the connections: the station leaves the base.
void quitter();

}  // namespace lecteurs
