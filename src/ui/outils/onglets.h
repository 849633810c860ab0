#pragma once
// Tabs for a `ui::Simplebook`: a row above the pages, or a column beside them with groups that fold. The owner turns
// the pages in `on_change`, and calls `set_active` when it has turned one itself.

#include "ui/outils/widgets.h"

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace ui {

/// What both bars share. Labels are French. A greyed tab shows a lock and can still be picked.
template <class Base>
class Onglets : public Base {
public:
    void on_change(std::function<void(int)> rappel) { rappels_.push_back(std::move(rappel)); }
    void set_grise(int i, bool grise = true) {
        grise ? (void)grises_.insert(i) : (void)grises_.erase(i);
        this->Refresh();
    }
    int GetSelection() const { return active_; }

protected:
    /// Drawn and pointed at from left to right; a bar that reads the other way mirrors itself.
    Onglets(wxWindow* parent, long style)
        : Base(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, style | wxWANTS_CHARS | wxBORDER_NONE),
          miroir_(parent->GetLayoutDirection() == wxLayout_RightToLeft) {
        this->SetLayoutDirection(wxLayout_LeftToRight);
        for (const auto& evenement : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
            this->Bind(evenement, [this](wxFocusEvent& e) { this->Refresh(), e.Skip(); });
    }
    void prevenir(int i) const {
        for (const auto& rappel : std::vector(rappels_)) rappel(i);
    }
    /// A tab's text, its lock when greyed, from `x` on; `largeur` is given to centre it.
    void ecrire(wxGraphicsContext& gc, int i, const std::string& libelle, const wxFont& police, const wxColour& normale,
                const wxRect2DDouble& dans, bool centre);

    const bool miroir_;

    int active_ = 0;
    int survolee_ = -1;
    std::set<int> grises_;

private:
    std::vector<std::function<void(int)>> rappels_;
};

/// Equal tabs; the Left and Right keys turn them.
class TabBar : public Onglets<wxWindow> {
public:
    TabBar(wxWindow* parent, std::vector<std::string> libelles);
    /// For a tab that tells how much it holds.
    void set_libelle(int i, const std::string& libelle);
    /// Highlights a tab without calling anyone; the nearest one for an index outside.
    void set_active(int i);
    /// The middle of a tab as it is drawn, from the left.
    int milieu(int i) const;

private:
    void peindre(vn_theme::Contexte& p);
    int sous(int x) const;
    void choisir(int i);
    void repartir(vn_theme::Contexte& p);

    std::vector<std::string> libelles_;
    std::vector<std::vector<std::string>> lignes_;  // of each text, in small letters; none where one line has room
    std::vector<double> bords_;                     // where each tab begins, from the side one reads from, and the last one ends
};

/// The Up and Down keys turn the tabs that are visible.
class VerticalTabBar : public Onglets<wxScrolledCanvas> {
public:
    struct Onglet {
        std::string libelle;
        std::string section = {};  // the heading above it; empty for none
    };
    using Sections = std::set<std::string>;

    VerticalTabBar(wxWindow* parent, std::vector<Onglet> onglets);
    void set_items(std::vector<Onglet> onglets);
    /// Highlights a tab, or none for -1, without calling anyone, opens its section and scrolls to it.
    void set_active(int i);

    /// `rappel` is told the folded sections each time the user folds or opens one.
    void on_repli(std::function<void(const Sections&)> rappel) { replis_.push_back(std::move(rappel)); }
    const Sections& sections_repliees() const { return repliees_; }
    void set_sections_repliees(const Sections& sections);

    /// Scrolls to a tab, once the bar is on the screen.
    void rendre_visible(int i);

private:
    struct Rangee {
        int page;  // -1 for a heading
        std::string texte;
        int haut, hauteur;
    };
    void construire();
    void peindre(vn_theme::Contexte& p);
    const Rangee* sous(int y) const;
    void survoler(wxPoint ou);
    void cliquer(wxPoint ou);
    void sur_touche(wxKeyEvent& e);
    void choisir(int i);

    std::vector<Onglet> onglets_;
    std::vector<Rangee> rangees_;
    std::string section_survolee_;
    Sections repliees_;
    std::vector<std::function<void(const Sections&)>> replis_;
};

}  // namespace ui
