#pragma once
// A scanner types like a keyboard, only faster than any hand. While a window is open over the till, what it reads would end up
// in that window: here it is recognised, kept, and sold as soon as the till is back. No scan is lost, and none becomes an amount.

#include "ui/caisse/pave_numerique.h"
#include "ui/outils/rafale.h"

#include <wx/eventfilter.h>
#include <wx/weakref.h>
#include <deque>

class Douchette : public wxEventFilter {
public:
    using Code = std::function<void(const std::string&)>;

    /// `est_article` tells the code of an article from all else that people scan. `arrivee` runs after each one that is kept,
    /// `inconnu` after another scan: nothing was done with it.
    Douchette(std::function<bool(const std::string&)> est_article, ui::Action arrivee, Code inconnu);
    ~Douchette() override;
    Douchette(const Douchette&) = delete;
    Douchette& operator=(const Douchette&) = delete;

    /// The next one to sell; empty for none.
    std::string suivant();
    /// What was scanned just before this Enter, where no window is open; empty for what somebody typed.
    const std::string& lu() const { return lu_; }
    void garder(std::string code) { scannes_.push_back(std::move(code)); }
    /// One that could not be sold now comes back first.
    void rendre(std::string code) { scannes_.push_front(std::move(code)); }

private:
    /// What a window held before the first key of a scan.
    class Photo {
    public:
        void prendre(wxWindow* clavier);
        void remettre();

    private:
        wxWeakRef<wxWindow> champ_;
        wxString texte_;
        wxWeakRef<PaveNumerique> pave_;
        PaveNumerique::Saisie saisie_;
    };

    int FilterEvent(wxEvent& e) override;

    const std::function<bool(const std::string&)> est_article_;
    const ui::Action arrivee_;
    const Code inconnu_;
    std::deque<std::string> scannes_;
    Rafale rafale_, lente_;  // a worn scanner, or one far from its station, types like a hand: only its code tells
    Photo avant_, avant_lente_;
    std::string lu_;
};
