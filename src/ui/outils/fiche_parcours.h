#pragma once
// The records that a sheet walks through with « ‹ › »: the whole result of a search, read window by window.

#include "base/row.h"

#include <algorithm>
#include <functional>

class LazyNavList {
public:
    /// Reads `limit` records after the first `offset`, in the order of the list on screen.
    using FetchPage = std::function<std::vector<Row>(std::int64_t offset, std::int64_t limit)>;

    LazyNavList() = default;
    /// `premieres` are the first records, when they were read already.
    LazyNavList(FetchPage fetch_page, std::int64_t total, std::int64_t window = 50, std::vector<Row> premieres = {});

    std::int64_t size() const { return total_; }
    /// How many there are is known later than the first ones.
    void compter(std::int64_t total) { total_ = std::max<std::int64_t>(0, total); }
    /// The record at a position, from the end when negative; null when it lies outside, or when records were
    /// deleted meanwhile and none is left there. Valid until the next call.
    const Row* trouver(std::int64_t position);
    /// The same, but throws std::out_of_range instead of null.
    const Row& at(std::int64_t position);

    /// The records read last.
    const std::vector<Row>& lues() const { return cache_; }
    bool est_lue(std::int64_t position) const { return position >= debut_ && position < debut_ + std::ssize(cache_); }
    /// Where a reading begins that is centred on this record, and pushed back from the end; and how many it takes.
    std::int64_t autour(std::int64_t position) const {
        return std::max<std::int64_t>(0, std::min(position - window_ / 2, total_ - window_));
    }
    std::int64_t fenetre() const { return window_; }
    /// Records that were read by somebody else.
    void recevoir(std::int64_t debut, std::vector<Row> lignes) {
        debut_ = debut;
        cache_ = std::move(lignes);
    }

private:
    FetchPage fetch_page_;
    std::int64_t total_ = 0, window_ = 1;
    std::int64_t debut_ = 0;  // position of the first record of `cache_`
    std::vector<Row> cache_;
};

/// What a window hands to the sheet that it opens: the records of its list, and which one it is; or what it knows already of a
/// new one.
struct Parcours {
    LazyNavList fiches = {};
    std::int64_t position = -1;
    Row debut = {};
};
