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
    const auto charge = [&] { return position >= debut_ && position < debut_ + std::ssize(cache_); };
    if (!charge()) {
        // Centred on the record asked for, and pushed back from the end.
        debut_ = std::max<std::int64_t>(0, std::min(position - window_ / 2, total_ - window_));
        cache_ = fetch_page_(debut_, window_);
    }
    return charge() ? &cache_[position - debut_] : nullptr;
}

const Row& LazyNavList::at(std::int64_t position) {
    if (const Row* row = trouver(position)) return *row;
    throw std::out_of_range("LazyNavList");
}
