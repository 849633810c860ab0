#pragma once
// The mechanical disk of an old PC, under SQLite: reads that the memory of the machine doesn't hold wait for its arm, one after
// the other, and so does what has to be written at once. Its processor too, where the system has control groups and lets us.

#include <chrono>
#include <cstdint>

namespace vieux_disque {

/// For the bases that are opened from now on.
void installer();
/// The PC was just switched on: nothing is in its memory.
void oublier();

struct Travail {
    std::int64_t lectures = 0, pages = 0;  // that waited for the arm; of 4 KiB
    std::chrono::steady_clock::time_point dernier = {};
};
/// Since it was installed.
Travail travail();

/// From now on the thread of the windows, which calls it, has a quarter of a core, and all others together another one; where the
/// system has one group for a whole program, they share it. Says whether they do.
bool ralentir_le_processeur();

}  // namespace vieux_disque
