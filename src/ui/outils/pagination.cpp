/*
 * Keeps the page number, counted from 0 and shown from 1, within the pages that the total gives,
 * and calls `charger_` when the user changes page or page size. The owner then reads from
 * `debut()` and reports the count through `set_total` or `set_minimum`, which refresh the texts
 * and buttons. `premiere_page` and `suivre` only move the number, so the bar shows it after the
 * next report.
 */
#include "ui/outils/pagination.h"

#include "base/nombres.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C, ui::ECART, ui::MARGE;

static constexpr int TAILLES[] = {50, 100, 250, 500, 1000, 2000, 5000, 10000};

BarrePagination::BarrePagination(wxWindow* parent, int par_page, ui::Action charger)
    : ui::Panel(parent),
      par_page_(par_page),
      charger_(std::move(charger)) {
    SetBackgroundColour(C::SURFACE);
    // What it says gives way to the pages on a narrow screen.
    lbl_total_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    lbl_total_->SetMinSize(FromDIP(wxSize(40, -1)));
    lbl_page_ = new ui::StaticText(this, "", ui::bold(9));

    ui::Entrees tailles;
    for (const int taille : TAILLES) tailles.push_back(std::to_string(taille));
    auto* choix = new ui::Choice(this, tailles);
    choix->mettre(std::to_string(par_page_));
    choix->Bind(wxEVT_CHOICE, [this, choix](wxCommandEvent&) {
        // The choices were filled from `TAILLES` in the same order, so the index serves for both.
        // The old page number would mean other rows at the new size.
        par_page_ = TAILLES[choix->GetSelection()];
        page_ = 0;
        charger_();
    });
    btn_prev_ = new ui::Button(this, "Page précédente", {.action = [this] { aller(page_ - 1); }, .icone = "previous"});
    btn_next_ = new ui::Button(this, "Page suivante", {.action = [this] { aller(page_ + 1); }, .icone = "next"});

    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* element, int marge, int part = 0) {
        rangee->Add(element, part, wxALIGN_CENTRE_VERTICAL | wxTOP | wxBOTTOM, FromDIP(4));
        rangee->AddSpacer(FromDIP(marge));
    };
    rangee->AddSpacer(FromDIP(MARGE));
    poser(lbl_total_, ECART, 1);
    poser(new ui::StaticText(this, "Par page :", ui::font(9), C::TEXT2), ECART);
    poser(choix, MARGE);
    poser(btn_prev_, ECART);
    poser(lbl_page_, ECART);
    poser(btn_next_, MARGE);
    SetSizer(rangee);
    montrer({}, "1");  // nobody has counted yet
}

void BarrePagination::aller(std::int64_t page) {
    // `pages()` is at least 1, so the bounds hold for an empty list too. At either end nothing is
    // loaded again.
    page = std::clamp<std::int64_t>(page, 0, pages() - 1);
    if (page == page_) return;
    page_ = page;
    charger_();
}

void BarrePagination::set_total(std::int64_t total, const std::string& libelle) {
    total_ = total;
    // With 50 a page, a list that falls from 230 rows to 120 has 3 pages instead of 5: page index
    // 4 becomes 2.
    page_ = std::min(page_, pages() - 1);
    montrer(libelle.empty() ? tr("{n} résultat(s)", {{"n", affichage::entier(total)}}) : libelle, std::to_string(pages()));
}

void BarrePagination::set_minimum(std::int64_t lues, bool suite) {
    // Rows still to come count as one more: 100 read at 50 a page make 101, so 3 pages, and "next"
    // stays enabled on the second.
    total_ = lues + suite;
    montrer(tr("Plus de {n} résultats…", {{"n", affichage::entier(lues)}}), "…");
}

void BarrePagination::montrer(const std::string& libelle, const std::string& pages) {
    lbl_total_->SetLabelText(libelle);
    lbl_page_->SetLabelText(std::to_string(page_ + 1) + " / " + pages);
    btn_prev_->Enable(page_ > 0);
    btn_next_->Enable(!derniere_page());
    Layout();
}
