#pragma once
// While one lives, an SQLite file that another program writes to is not waited for: what can be done another time gives way at
// once.

#include "db/database_worker.h"

class SansAttendre {
public:
    explicit SansAttendre(DatabaseWorker& db) : db_(db), avant_(db.patienter(0)) {}
    ~SansAttendre() { db_.patienter(avant_); }
    SansAttendre(const SansAttendre&) = delete;
    SansAttendre& operator=(const SansAttendre&) = delete;

private:
    DatabaseWorker& db_;
    const int avant_;
};
