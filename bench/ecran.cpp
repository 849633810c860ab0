// Screens, on a real display: `outils/ecran` gives one.

#include "ui/outils/ecran.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "ui/outils/application.h"
#include "ui/outils/fiche.h"

#include <wx/dialog.h>

namespace {

/// Sixty columns of an article as fields of every kind, over some pages.
FicheDef fiche_article(std::size_t pages) {
    FicheDef def{.modele = ARTICLES, .nouveau = "Nouvel article"};
    for (std::size_t i = 0; i < 60; ++i) {
        if (i % (60 / pages) == 0) def.champs.push_back(fiche::onglet("Page"));
        const char* colonne = ARTICLES.colonnes[i].nom.c_str();
        def.champs.emplace_back(colonne, colonne);
    }
    return def;
}

void mesurer(DatabaseWorker& db) {
    // Open is when it has been drawn.
    ecran::a_chaque_modale([](wxDialog* fiche) {
        wxWindow* entete = fiche->GetChildren().front();
        entete->Bind(wxEVT_PAINT, [fiche](wxPaintEvent& e) {
            fiche->CallAfter([fiche] { fiche->EndModal(wxID_CANCEL); });
            e.Skip();
        });
        entete->Refresh();
    });
    for (const auto& [nom, pages] : {std::pair{"fiche_60_champs", 5}, {"fiche_60_champs_une_page", 1}}) {
        const FicheDef article = fiche_article(static_cast<std::size_t>(pages));
        figure(nom, duree([&] { ouvrir_fiche(nullptr, db, article); }) * 1000, "ms");
    }
}

}  // namespace

int main(int argc, char** argv) {
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    DatabaseWorker db(Moteur::SQLITE, {{"database", ":memory:"}});
    appliquer_schema(db);
    mesurer(db);
    return 0;
}
