#pragma once
// Looks for a newer version of the program while its user works, and offers it; and the ways to another version that somebody
// takes by himself.

#include "services/maj/maj_service.h"
#include "ui/outils/widgets.h"

#include <wx/timer.h>
#include <thread>

class DatabaseWorker;

class RechercheMaj {
public:
    /// Lives as long as its window, which is on the base that `base` gives; null for none.
    RechercheMaj(ui::Frame& fenetre, std::function<DatabaseWorker*()> base);

    /// One search at a time. A silent one speaks only when there is an update.
    void lancer(bool silencieuse);
    /// A silent one, once the first screens are there.
    void lancer_au_calme();

private:
    void annoncer(const std::optional<MiseAJour>& maj);
    void echouer(const std::string& raison);
    void ouvrir(const MiseAJour& maj);
    void dire(std::string_view message, bool ok = true);

    ui::Frame& fenetre_;
    const std::function<DatabaseWorker*()> base_;
    bool en_cours_ = false, silencieuse_ = true;
    wxTimer calme_;
    std::jthread fil_;
};

/// Installs the newest version, at the start or where no menu offers it; `db` is null while no base is open. True when the
/// program only has to start again, as that one. Throws an ErreurMetier when there is none.
bool mettre_a_jour_ce_poste(wxWindow* parent, DatabaseWorker* db = nullptr);

/// Asks, and goes back to the version before this one with the open base, which may be null. True when the program only has to
/// start again.
bool revenir_en_arriere(wxWindow* parent, DatabaseWorker* db);
