// The windows where a company is set up, on a real display.

#include "fenetres.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/outils/application.h"
#include "ui/parametres/assistant_dialog.h"
#include "ui/parametres/params_dialog.h"

#include <wx/evtloop.h>

int main(int argc, char** argv) {
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    // The base lives in memory: it starts empty, needs the schema before the login, and is gone at
    // the end.
    DatabaseWorker db(Moteur::SQLITE, {{"database", ":memory:"}});
    appliquer_schema(db);
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());

    // Must come before the windows, since ShowModal returns only when its dialog closes.
    fermer_une_fois_dessinees();
    // The dialog is a temporary, so the time includes building and destroying it.
    figure("fenetre_parametres", duree([&] { ParamsDialog(nullptr, db).ShowModal(); }) * 1000, "ms");
    figure("assistant_configuration", duree([&] { AssistantDialog(nullptr, db).ShowModal(); }) * 1000, "ms");
    return 0;
}
