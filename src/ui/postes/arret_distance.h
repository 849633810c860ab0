#pragma once
// An administrator stops the program of another station: what he says there, and what its user sees. The order itself is
// given and taken by `services/postes/commandes.h`.

#include "services/postes/commandes.h"
#include "ui/outils/widgets.h"

#include <wx/timer.h>

/// The message and the delay of an order, asked before it is given.
class CommandePosteDialog : public ui::Dialog {
public:
    CommandePosteDialog(wxWindow* parent, commandes::Action action, std::string_view poste, std::string_view utilisateur);
    std::string message() const;
    std::chrono::seconds delai() const;

private:
    ui::TextCtrl* message_;
    ui::Choice* delai_;
};

/// Counts down at the station that obeys, above all else but not modal: its user can still save his work. There is no way
/// to refuse.
class ArretDistanceDialog : public ui::Dialog {
public:
    /// `a_l_echeance` is called once: at the end of the delay, or when the user does not want to wait for it.
    ArretDistanceDialog(wxWindow* parent, const Row& commande, ui::Action a_l_echeance);

private:
    void montrer_reste();
    void finir();

    const bool redemarre_;
    std::int64_t reste_s_;
    ui::Action a_l_echeance_;
    ui::StaticText* reste_;
    wxTimer compte_;
};
