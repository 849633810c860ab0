// What a cashier waits for: the till that opens, a scan, a page of the catalogue, the sale of a full basket, the report of a
// busy day.

#include "base/fichiers.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "donnees/grande_base.h"
#include "donnees/tickets.h"
#include "fenetres.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/caisse/catalogue_pos.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/rapport_caisse.h"
#include "services/caisse/tickets_service.h"
#include "services/droits/rbac.h"
#include "services/societe/fichiers_societe.h"
#include "services/stock/mouvements_service.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/outils/application.h"

#include <wx/evtloop.h>
#include <wx/image.h>

namespace {

/// Every third article has one of a few photos.
void illustrer(DatabaseWorker& db) {
    // Thirty plain pictures that differ in their red, which reaches 232 at most and so fits a
    // byte.
    for (int i = 0; i < 30; ++i) {
        wxImage photo(1200, 900);
        photo.SetRGB(wxRect(0, 0, 1200, 900), static_cast<unsigned char>(8 * i), 120, 200);
        photo.SaveFile(en_wx((fichiers_societe::images(db) / ("mesure" + std::to_string(i) + ".jpg")).string()),
                       wxBITMAP_TYPE_JPEG);
    }
    // The file name follows from the id: article 33 gets mesure3.jpg. Articles that already have a
    // picture keep it.
    db.execute(
        "UPDATE articles SET image_principale = 'mesure' || (id % 30) || '.jpg' WHERE id % 3 = 0 AND image_principale IS NULL");
}

/// On a screen of 1024 × 600.
void mesurer_fenetre(DatabaseWorker& db, const caissiers::Caisse& caisse, const Row& session,
                     const std::vector<std::string>& codes) {
    // Shared by the three measures: the window that the last opening pass leaves is the one that
    // scans and turns pages.
    PointDeVenteFrame* fenetre = nullptr;
    // Yield handles the events that are waiting and Update repaints at once, so the time runs
    // until the result is drawn.
    const auto montrer = [&] {
        wxTheApp->Yield();
        fenetre->Update();
    };
    figure("ouvrir_caisse", duree([&] {
                                // A repeated pass first gets rid of the window of the one before.
                                if (fenetre) fenetre->Destroy();
                                fenetre = new PointDeVenteFrame(nullptr, db, {caisse, session, "admin"}, {});
                                fenetre->SetSize(1024, 600);
                                fenetre->Show();
                                montrer();
                                // The second call deals with events that the first one gave rise
                                // to.
                                montrer();
                            }) * 1000,
           "ms");
    std::size_t n = 0;
    figure("scan", duree([&] {
                       // Goes round the basket's barcodes, so that successive scans are of
                       // different articles.
                       fenetre->scanner(codes[n++ % codes.size()]);
                       montrer();
                   }) * 1000,
           "ms");
    figure("catalogue", duree([&] {
                            // The key is made by hand and given straight to the window, so the
                            // measure does not depend on who has the keyboard.
                            wxKeyEvent touche(wxEVT_CHAR_HOOK);
                            touche.m_keyCode = WXK_PAGEDOWN;
                            fenetre->ProcessWindowEvent(touche);
                            montrer();
                        }) * 1000,
           "ms");
    // The window goes before main uses the same session for its sales.
    fenetre->Destroy();
}

}  // namespace

int main(int argc, char** argv) {
    const fichiers::DossierTemporaire dossier("vnl_mesure_");  // for the photos
    // Set before the application starts and before a picture is written, so that the photos land
    // in the temporary folder and vanish with it.
    setenv("VERNALIS_DONNEES", (dossier / "").c_str(), 1);
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    wxGUIEventLoop boucle;
    // The measures of the window call Yield, which needs an active event loop.
    const wxEventLoopActivator active(&boucle);
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin(20'000).string()}});
    appliquer_schema(db);  // as the program does when it starts
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    // The result is not used. The call stands before the UPDATE, which can only change a row that
    // is already there.
    societe_model::options(db);
    db.execute("UPDATE options_logiciel SET module_pos_actif = 1");
    // Puts the busy day on yesterday, apart from the session opened below on the same till.
    const std::int64_t caisse = tickets_de_mesure::ecrire(db, 1000, 1000, Date::aujourdhui().plus_jours(-1)).entier();

    Panier panier;
    std::vector<std::string> codes_barres;
    // Twenty articles, after skipping the first thousand, that have a price and are goods.
    for (const Row& a :
         db.fetch_all("SELECT code, code_barre FROM articles WHERE prix_vente_ht > 0 AND type_article = 'BIEN' ORDER BY id", {},
                      {20, 1000})) {
        panier.push_back({a.texte("code"), 1});
        codes_barres.push_back(a.texte("code_barre"));
        // A sale takes one of each article, so a stock of 1000 lasts through all the repeated
        // sales.
        mouvements_service::creer_entree(
            db, {.article_code = a.texte("code"), .depot_code = "DEPOT-PRINCIPAL", .quantite = 1000, .prix_unitaire = 100});
    }
    std::fprintf(stderr, "%zu articles, %lld tickets\n", panier.size(), static_cast<long long>(db.table("tickets_pos").count()));
    const Row ouverte = poste_de_vente::ouvrir(db, caisse);
    const std::int64_t session = ouverte.entier("id");
    // Before the window opens, so that its catalogue has pictures to load.
    illustrer(db);
    mesurer_fenetre(db, {caisse, "MESURE", "Mesure", "DEPOT-PRINCIPAL", {}}, ouverte, codes_barres);

    std::size_t n = 0;
    figure("article_scanne",
           duree([&] {
               // A new PrixTicket for each scan, so that no pass gains from prices looked up by
               // the one before.
               PrixTicket prix(db);
               garder(prix.ligne({catalogue_pos::article_scanne(db, codes_barres[n++ % codes_barres.size()]).value().code}));
           }) * 1000,
           "ms");
    figure("catalogue_page", duree([&] {
                                 // With 48 articles a page, an offset of 480 is the eleventh page.
                                 // The count of the whole catalogue is timed with it.
                                 garder(catalogue_pos::articles(db, {}, {48, 480}));
                                 garder(catalogue_pos::nombre(db));
                             }) * 1000,
           "ms");
    // Two means of payment: 100 by CB, then an amount in ESP so large that the basket cannot cost
    // more.
    figure("encaisser",
           duree(
               [&] {
                   garder(tickets_service::encaisser(
                       db, {.session_id = session, .lignes = panier, .paiements = {{"CB", 100}, {"ESP", 1e8}}}));
               },
               20) *
               1000,
           "ms");
    const auto journee = db.fetch_scalar("SELECT id FROM sessions_caisse WHERE numero = 'S-500'").entier();
    // Recorded outside the timing, so the figure is only for reading the report of a session whose
    // Z exists.
    rapport_caisse::enregistrer_z(db, journee);
    figure("rapport_z", duree([&] { garder(rapport_caisse::rapport(db, journee)); }) * 1000, "ms");
    // Closes the session opened above, so that the base is not left with it.
    sessions_caisse::cloturer(db, session);
}
