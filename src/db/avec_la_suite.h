#pragma once
// While one lives, what is written has to last no longer than what is written after it, as a number and the document that bears
// it: an SQLite file waits for its disk once for both. A power cut in between loses both, never the first alone.

#include "db/database_worker.h"

class AvecLaSuite {
public:
    explicit AvecLaSuite(DatabaseWorker& db) : db_(db), avant_(db.durer(false)) {}
    ~AvecLaSuite() { db_.durer(avant_); }
    AvecLaSuite(const AvecLaSuite&) = delete;
    AvecLaSuite& operator=(const AvecLaSuite&) = delete;

private:
    DatabaseWorker& db_;
    const bool avant_;
};
