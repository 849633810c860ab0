#pragma once
// The end of a shift: what the session sold, what the drawer should hold and what was counted in it.

#include "services/caisse/rapport_caisse.h"
#include "services/societe/montants.h"
#include "ui/caisse/dialogue_tactile.h"

class ClotureCaisseDialog : public DialogueTactile {
public:
    ClotureCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id, const Montants& montants);

    // After wxID_OK.
    /// Without cash when nobody counted.
    sessions_caisse::Comptage comptage() const { return {.especes = pave()->valeur(), .attendu = attendues_}; }
    /// The session can be taken up again; else the register is closed for good.
    bool pause() const { return pause_; }

private:
    ClotureCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id, const Montants& montants,
                        const rapport_caisse::Resume& resume);
    void montrer_ecart();
    void finir_session(bool pause);

    const double attendues_;
    ui::StaticText* ecart_ = nullptr;
    bool pause_ = false;
};
