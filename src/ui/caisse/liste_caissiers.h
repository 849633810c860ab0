#pragma once
// The users who may hold a cash register, ticked in a list.

#include "services/caisse/caissiers.h"
#include "ui/outils/widgets.h"

class ListeCaissiers : public ui::CheckListBox {
public:
    /// `proposes`, then those who hold the register without being among them.
    ListeCaissiers(wxWindow* parent, std::vector<caissiers::Utilisateur> proposes,
                   const std::vector<caissiers::Utilisateur>& tiennent);

    std::vector<std::int64_t> coches() const;
    bool modifiee() const { return coches() != depart_; }

private:
    std::vector<caissiers::Utilisateur> utilisateurs_;
    std::vector<std::int64_t> depart_;
};

/// Asks who holds this register, and notes it. False when the user gave up.
bool choisir_caissiers(wxWindow* parent, DatabaseWorker& db, const caissiers::Caisse& caisse);
