#pragma once
// The bar under a list read page by page: how many results, how many a page, and the pages.

#include "ui/outils/widgets.h"

class BarrePagination : public ui::Panel {
public:
    /// `charger` reads and shows the present page.
    BarrePagination(wxWindow* parent, int par_page, ui::Action charger);

    /// The page to read: its first row, and how many it takes at most.
    std::int64_t debut() const { return page_ * par_page_; }
    int par_page() const { return par_page_; }
    bool derniere_page() const { return page_ + 1 >= pages(); }

    /// For other criteria: the next load begins at the start.
    void premiere_page() { page_ = 0; }
    /// The page that was read is the one of this row.
    void suivre(std::int64_t place) { page_ = place / par_page_; }
    /// Told before the page is read: a list that has become shorter goes back to its last page. `libelle` says more
    /// than the number of results.
    void set_total(std::int64_t total, const std::string& libelle = {});
    /// While they are being counted: the rows read so far, and whether others follow.
    void set_minimum(std::int64_t lues, bool suite);

private:
    std::int64_t pages() const { return std::max<std::int64_t>(1, (total_ + par_page_ - 1) / par_page_); }
    void aller(std::int64_t page);
    void montrer(const std::string& libelle, const std::string& pages);

    std::int64_t page_ = 0, total_ = 0;
    int par_page_;
    ui::Action charger_;
    ui::StaticText *lbl_total_, *lbl_page_;
    ui::Button *btn_prev_, *btn_next_;
};
