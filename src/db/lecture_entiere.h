#pragma once
// A screen reads the rows that it shows, never a whole table that grows for years: on the thread of the windows, a debug build
// fails on such a query. Lists page (`modeles::search`), figures are summed by the base, exports walk with
// `DatabaseWorker::parcourir`.

#include <string_view>

namespace lecture_entiere {

/// The calling thread shows windows.
void surveiller();
/// While one lives, it may read whole tables.
class Permise {
public:
    Permise();
    ~Permise();
    Permise(const Permise&) = delete;
    Permise& operator=(const Permise&) = delete;

private:
    const bool avant_;
};
/// For the worker, before it reads all rows of a query.
void refuser(std::string_view sql);

}  // namespace lecture_entiere
