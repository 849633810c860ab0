#pragma once
// After a crash an SQLite base is a file and the journal beside it ("-wal"). Whoever then puts a backup in the place of the
// file leaves the journal there, and the engine would play it into the backup. So the station remembers which journal came
// with which file.

#include <filesystem>

namespace journal_sqlite {

/// Before a base is opened: a journal that was written for the file that lay there before is set aside, as "…-wal.ancien".
void ecarter_celui_d_un_autre(const std::filesystem::path& base);
/// Once it is open.
void retenir(const std::filesystem::path& base);
/// Whether this station has worked in that very file, not in another of its name.
bool est_connue(const std::filesystem::path& base);

}  // namespace journal_sqlite
