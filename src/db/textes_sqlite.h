#pragma once
// What SQLite lacks for texts that people read: a search and an order without case or accents. The indexes of the schema
// are made with them, so that every connection to one of our bases needs them, even to look at it.

struct sqlite3;

namespace textes_sqlite {

/// False when the engine refuses; its error is then the connection's.
bool installer(sqlite3* base);

}  // namespace textes_sqlite
