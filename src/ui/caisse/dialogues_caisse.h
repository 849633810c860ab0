#pragma once
// The small windows of the till: carts set aside, the client of a ticket, the X and Z of its register, the journal of a few days.

#include "db/database_worker.h"
#include "services/caisse/catalogue_pos.h"
#include "services/caisse/tickets_attente.h"
#include "services/societe/montants.h"
#include "ui/caisse/dialogue_tactile.h"

class TicketsAttenteDialog : public DialogueTactile {
public:
    TicketsAttenteDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id, const Montants& montants);

    /// The key of the cart to take back; nothing when the cashier gives up.
    std::optional<std::int64_t> demander();

private:
    void charger();
    void supprimer();
    void valider() override;

    DatabaseWorker& db_;
    const std::int64_t session_id_;
    const Montants& montants_;
    std::vector<tickets_attente::Attente> tickets_;
    ListeTactile* liste_;
};

class ChoixClientDialog : public DialogueTactile {
public:
    ChoixClientDialog(wxWindow* parent, DatabaseWorker& db, std::string_view titre = "Client du ticket");

    /// The code of a client, empty for a sale without one; nothing when the cashier gives up.
    std::optional<std::string> demander();

private:
    void charger();
    bool a_creer() const;
    void creer();
    void valider() override;

    DatabaseWorker& db_;
    std::vector<catalogue_pos::Client> clients_;
    std::string code_;
    ui::SearchCtrl* recherche_;
    ListeTactile* liste_;
    tactile::Bouton* choisir_;
};

/// The last sessions of a register: prints the X of the one that is open, or again the Z of an earlier day.
class RapportsCaisseDialog : public DialogueTactile {
public:
    RapportsCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id, const Montants& montants);

private:
    void valider() override;

    DatabaseWorker& db_;
    const std::vector<Row> sessions_;
    ListeTactile* liste_;
};

/// Prints the journal of one register, or of all with 0, for the days that are chosen in it.
class JournalPosDialog : public DialogueTactile {
public:
    JournalPosDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id = 0, const std::string& caisse = {});

private:
    void choisir(int jours_avant, int jours);
    void valider() override;

    DatabaseWorker& db_;
    const std::int64_t caisse_id_;
    ui::DatePicker *du_, *au_;
};
