#include "ui/outils/fiche_parcours.h"

#include <stdexcept>

LazyNavList::LazyNavList(FetchPage fetch_page, std::int64_t total, std::int64_t window, std::vector<Row> premieres)
    : fetch_page_(std::move(fetch_page)),
      total_(std::max<std::int64_t>(0, total)),
      window_(std::max<std::int64_t>(1, window)),
      cache_(std::move(premieres)) {}

const Row* LazyNavList::trouver(std::int64_t position) {
    if (position < 0) position += total_;
    if (position < 0 || position >= total_) return nullptr;
    if (!est_lue(position)) {
        debut_ = autour(position);
        cache_ = fetch_page_(debut_, window_);
    }
    return est_lue(position) ? &cache_[position - debut_] : nullptr;
}

const Row& LazyNavList::at(std::int64_t position) {
    if (const Row* row = trouver(position)) return *row;
    throw std::out_of_range("LazyNavList");
}
