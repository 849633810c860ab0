// What two thousand projects earn, with twenty thousand pieces among a million others, and their list. On a real display.

#include "base/fichiers.h"
#include "db/query_builder.h"
#include "donnees/grande_base.h"
#include "fenetres.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "services/projets/pieces_projet.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/application.h"

#include <wx/evtloop.h>

namespace {

// Twenty thousand pieces over two thousand projects make ten pieces for each.
constexpr int PROJETS_MESURES = 2000, PIECES = 20'000;
// Begins the project codes and is also their label. The cleaning spells the same text in its LIKE
// pattern, so both must change together.
constexpr const char* MARQUE = "MESURE";

std::vector<std::string> creer(DatabaseWorker& db) {
    std::vector<std::string> codes;
    for (int i = 0; i < PROJETS_MESURES; ++i) {
        codes.push_back(MARQUE + std::to_string(i));
        db.insert("projets", {{"code", codes.back()}, {"libelle", MARQUE}, {"budget_depenses", 1'000'000}});
    }
    int i = 0;
    // Pieces that already have a project are left alone, which lets the cleaning put null back
    // without losing a real link. They are dealt out in turn: pieces 0 and 2000 both go to
    // MESURE0.
    for (const Row& piece : db.table("entetes_documents").select("id").where_null("projet_code").limit(PIECES).get())
        db.update("entetes_documents", {{"projet_code", codes[static_cast<std::size_t>(i++) % codes.size()]}}, "id = ?",
                  {piece["id"]});
    return codes;
}

/// The base stays as it was found.
void effacer(DatabaseWorker& db) {
    db.bloc([&] {
        // Pieces are detached before the projects go, so none keeps the code of a deleted project.
        db.update("entetes_documents", {{"projet_code", nullptr}}, "projet_code LIKE 'MESURE%'");
        db.delete_from("projets", "libelle = ?", {MARQUE});
    });
}

}  // namespace

int main(int argc, char** argv) {
    // The instance is set before wxEntryStart so that the toolkit takes this application. wxEntry
    // is not used, hence the call to CallOnInit by hand.
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(grande_base::chemin())}});
    appliquer_schema(db);  // as the program does when it starts
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    effacer(db);  // what a run that was stopped may have left
    // One block for 2,000 insertions and 20,000 updates, rather than a commit for each.
    const auto codes = db.bloc([&] { return creer(db); });
    figure("recapitulatifs", duree([&] { garder(pieces_projet::recapitulatifs(db, codes)); }) * 1000, "ms");

    // The main loop of the application is never run, so a loop is made active by hand for the
    // events that the windows need.
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);
    auto* cadre = new ui::Frame(nullptr, "Mesures");
    cadre->SetClientSize(1600, 900);
    cadre->Show();
    wxTheApp->Yield();
    wxWindow* liste = nullptr;
    // The list lives outside the gesture, so a further call first destroys the one before and
    // lists do not pile up in the frame.
    geste("liste", cadre, [&] {
        if (liste) liste->Destroy();
        liste = ecrans::creer("projets", "", cadre, db);
        liste->SetSize(cadre->GetClientSize());
    });
    // Destroying a frame is deferred by the toolkit. The Yield gives it a turn while the base is
    // still open.
    cadre->Destroy();
    wxTheApp->Yield();
    effacer(db);
    return 0;
}
