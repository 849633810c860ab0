// Screens, on a real display: `outils/ecran` gives one.

#include "ui/outils/ecran.h"
#include "base/dates.h"
#include "base/fichiers.h"
#include "donnees/grande_base.h"
#include "fenetres.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/documents/pieces_panel.h"
#include "ui/outils/application.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/tiers/fiche_tiers.h"

#include <wx/evtloop.h>

namespace {

/// Sixty columns of an article as fields of every kind, over some pages.
FicheDef fiche_article(std::size_t pages) {
    FicheDef def{.modele = ARTICLES, .nouveau = "Nouvel article"};
    for (std::size_t i = 0; i < 60; ++i) {
        // A new tab comes every 60 / pages fields: for 5, at fields 0, 12, 24, 36 and 48; for 1,
        // only at 0. pages must lie between 1 and 60, or one of the divisions would be by zero.
        if (i % (60 / pages) == 0) def.champs.push_back(fiche::onglet("Page"));
        const char* colonne = ARTICLES.colonnes[i].nom.c_str();
        def.champs.emplace_back(colonne, colonne);
    }
    return def;
}

void mesurer_fiches(DatabaseWorker& db) {
    fermer_une_fois_dessinees();
    for (const auto& [nom, pages] : {std::pair{"fiche_60_champs", 5}, {"fiche_60_champs_une_page", 1}}) {
        const FicheDef article = fiche_article(static_cast<std::size_t>(pages));
        figure(nom, duree([&] { ouvrir_fiche(nullptr, db, article); }) * 1000, "ms");
    }
}

/// A client who came every day for years: 39,000 invoices, each paid but the last ones.
void mesurer_client(DatabaseWorker& db) {
    const Value client = db.insert("clients", {{"code", "GROS"}, {"raison_sociale", "Supermarché Moussavou"}});
    std::vector<Params> factures, paiements;
    // Twenty invoices a day make 1950 days, a little over five years from the start of 2021.
    for (int i = 0; i < 39'000; ++i) {
        const std::string jour = Date{2021, 1, 1}.plus_jours(i / 20).texte();
        // The last hundred stay unpaid. Each still gets a row in reglements, of amount 0, so that
        // the total, the payment and the remainder agree: 1000 = 0 + 1000.
        const double reste = i < 38'900 ? 0 : 1000;
        factures.push_back({"F" + std::to_string(i), jour, client, 1000, reste});
        paiements.push_back({"R" + std::to_string(i), jour, client, 1000 - reste});
    }
    db.bloc([&] {
        // The placeholders follow the order in which factures was filled: number, date, client,
        // total, remainder. The same holds for paiements below.
        db.execute_many(
            "INSERT INTO entetes_documents (numero, date_document, tiers_id, total_ttc, montant_restant, type_document,"
            " statut, sens, tiers_type, tiers_nom) VALUES (?, ?, ?, ?, ?, 'FACTURE_VENTE', 'VALIDE', 'VENTE', 'CLIENT',"
            " 'Supermarché Moussavou')",
            factures);
        db.execute_many(
            "INSERT INTO reglements (numero, date_reglement, tiers_id, montant, type_reglement, sens, statut, tiers_type,"
            " mode_paiement_code) VALUES (?, ?, ?, ?, 'ENCAISSEMENT_CLIENT', 'ENCAISSEMENT', 'AFFECTE', 'CLIENT', 'ESP')",
            paiements);
    });
    figure("fiche_client_39000_factures", duree([&] { FicheClient(nullptr, db, client).montrer(); }) * 1000, "ms");
    figure("compte_client_39000_factures", duree([&] { tiers_model::compte(db, tiers_model::CLIENT, client); }) * 1000, "ms");
}

const ListeDef LISTE_ARTICLES = {
    .modele = ARTICLES, .titre = "Articles", .colonnes = {{"Code", "code"}, {"Désignation", "designation"}}};

// The filter holds the list to ids up to 10,000, the number that the export figure names.
class Articles : public BaseCrudPanel {
public:
    // construire() waits for this constructor: during that of the base class, a virtual call
    // wouldn't reach the filtrer() below.
    Articles(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_ARTICLES) { construire(); }
    void filtrer(modeles::Recherche& recherche) override { recherche.condition = "id <= 10000"; }
};

/// The screen of the program itself, and what its user does there.
class Factures : public PiecesPanel {
public:
    Factures(wxWindow* parent, DatabaseWorker& db) : PiecesPanel(parent, db, "FACTURE_VENTE") {}

    // Sends the list the event that a click on a column header makes, so the sort goes through the
    // panel's own handling of it.
    void trier(int colonne) {
        wxListEvent clic(wxEVT_LIST_COL_CLICK, liste_->GetId());
        clic.m_col = colonne;
        liste_->ProcessWindowEvent(clic);
    }
    void chercher(std::string_view texte) {
        search_->mettre(texte);
        rechercher();
    }
};

void mesurer_listes(DatabaseWorker& db) {
    auto* cadre = new ui::Frame(nullptr, "Mesures");
    cadre->SetClientSize(1600, 900);
    // Shown before the first measure, so that opening the window itself isn't counted.
    cadre->Show();
    wxTheApp->Yield();

    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    Factures* ecran = nullptr;
    // The action can run more than once: it removes the screen of the time before and leaves the
    // last one in ecran for the measures that follow.
    geste("liste_1000000_ouvrir", cadre, [&] {
        if (ecran) ecran->Destroy();
        ecran = new Factures(cadre, db);
        ecran->SetSize(cadre->GetClientSize());
    });
    geste("liste_1000000", cadre, [&] { ecran->recharger(); });
    geste("liste_1000000_trier_date", cadre, [&] { ecran->trier(1); });
    geste("liste_1000000_trier_tiers", cadre, [&] { ecran->trier(2); });
    geste("liste_1000000_trier_total", cadre, [&] { ecran->trier(5); });
    geste("liste_1000000_chercher_par_total", cadre, [&] { ecran->chercher("moussavou"); });
    // Back to the date column, outside the figures: the search just above ran after the sort by
    // total, the next two run after this one.
    ecran->trier(1);
    geste("liste_1000000_chercher_numero", cadre, [&] { ecran->chercher("FAV-050000"); });
    geste("liste_1000000_chercher_nom", cadre, [&] { ecran->chercher("moussavou"); });

    ecran->Destroy();
    auto* articles = new Articles(cadre, db);
    const auto classeur = std::filesystem::temp_directory_path() / "vernalis-mesure.xlsx";
    geste("export_10000", cadre, [&] { articles->feuille().ecrire(db, classeur); });
    std::filesystem::remove(classeur);
    // Destroy() on a frame puts off the deletion until events are handled, so Yield gives it the
    // chance to finish while the base is still open. The articles panel goes with it, as its
    // child.
    cadre->Destroy();
    wxTheApp->Yield();
}

}  // namespace

int main(int argc, char** argv) {
    // Set before wxEntryStart(), which would otherwise make an application object itself.
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    DatabaseWorker neuve(Moteur::SQLITE, {{"database", ":memory:"}});
    appliquer_schema(neuve);
    mesurer_fiches(neuve);
    mesurer_client(neuve);

    // This program never runs the application's main loop, so this one is made active for the
    // events that the list measures handle.
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);
    DatabaseWorker grande(Moteur::SQLITE, {{"database", fichiers::en_texte(grande_base::chemin())}});
    appliquer_schema(grande);
    ui::Lecture::patience = std::chrono::seconds(30);  // until all that the screen reads is shown
    mesurer_listes(grande);
    return 0;
}
