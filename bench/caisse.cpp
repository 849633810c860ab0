// What a cashier waits for: the till that opens, a scan, a page of the catalogue, the sale of a full basket, the report of a
// busy day.

#include "base/fichiers.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "donnees/grande_base.h"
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

constexpr int SESSIONS = 1000, PAR_SESSION = 1000, LIGNES = 3;

/// A million tickets of three lines, a thousand a day, all closed and paid.
void remplir(DatabaseWorker& db, const Value& caisse) {
    if (db.fetch_scalar("SELECT COUNT(*) FROM sessions_caisse").entier() >= SESSIONS) return;
    std::fprintf(stderr, "Création d'un million de tickets…\n");
    const auto suite = [](int n) {
        return "WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " + std::to_string(n) + ") ";
    };
    const std::string par_session = std::to_string(PAR_SESSION);
    db.bloc([&] {
        db.execute("INSERT INTO sessions_caisse (numero, caisse_id, caissier_login, statut, date_ouverture, date_cloture) " +
                       suite(SESSIONS) +
                       "SELECT 'S-' || i, ?, 'admin', 'CLOTUREE', date('2023-01-01', i || ' days') || ' 08:00:00',"
                       " date('2023-01-01', i || ' days') || ' 19:00:00' FROM n",
                   {caisse});
        db.execute(
            "INSERT INTO tickets_pos (numero, session_caisse_id, date_ticket, total_ht, total_taxes, total_ttc, montant_recu,"
            " caissier_login) " +
            suite(SESSIONS * PAR_SESSION) + "SELECT 'T-' || i, s.id, substr(s.date_ouverture, 1, 11) || time('08:00', ((i % " +
            par_session +
            ") * 38) || ' seconds'), 3000, 540, 3540, 3540, 'admin' FROM n JOIN sessions_caisse s ON s.numero = 'S-' || (1 + (i "
            "- "
            "1) / " +
            par_session + ")");
        for (int l = 1; l <= LIGNES; ++l)
            db.execute(
                "INSERT INTO lignes_tickets_pos (ticket_id, numero_ligne, article_code, designation, prix_unitaire_ht,"
                " prix_unitaire_ttc, total_ligne_ht, total_taxes_ligne, total_ligne_ttc) SELECT t.id, ?, a.code, a.designation,"
                " 1000, 1180, 1000, 180, 1180 FROM tickets_pos t JOIN articles a ON a.id = 1 + (t.id * 7919 + ? * 104729) % "
                "50000",
                {l, l});
        db.execute(
            "INSERT INTO taxes_lignes_tickets_pos (ligne_ticket_id, taxe_code, taux_applique, base_calcul, montant_taxe)"
            " SELECT id, 'TVA18', 18, 1000, 180 FROM lignes_tickets_pos");
        db.execute(
            "INSERT INTO paiements_tickets_pos (ticket_id, mode_paiement_code, montant)"
            " SELECT id, CASE id % 4 WHEN 0 THEN 'AIRTEL' ELSE 'ESP' END, 3540 FROM tickets_pos");
    });
    db.execute("ANALYZE");
}

/// Every third article has one of a few photos.
void illustrer(DatabaseWorker& db) {
    for (int i = 0; i < 30; ++i) {
        wxImage photo(1200, 900);
        photo.SetRGB(wxRect(0, 0, 1200, 900), static_cast<unsigned char>(8 * i), 120, 200);
        photo.SaveFile(en_wx((fichiers_societe::images(db) / ("mesure" + std::to_string(i) + ".jpg")).string()),
                       wxBITMAP_TYPE_JPEG);
    }
    db.execute(
        "UPDATE articles SET image_principale = 'mesure' || (id % 30) || '.jpg' WHERE id % 3 = 0 AND image_principale IS NULL");
}

/// On a screen of 1024 × 600.
void mesurer_fenetre(DatabaseWorker& db, const caissiers::Caisse& caisse, const Row& session,
                     const std::vector<std::string>& codes) {
    PointDeVenteFrame* fenetre = nullptr;
    const auto montrer = [&] {
        wxTheApp->Yield();
        fenetre->Update();
    };
    figure("ouvrir_caisse", duree([&] {
                                if (fenetre) fenetre->Destroy();
                                fenetre = new PointDeVenteFrame(nullptr, db, {caisse, session, "admin"}, {});
                                fenetre->SetSize(1024, 600);
                                fenetre->Show();
                                montrer();
                                montrer();
                            }) * 1000,
           "ms");
    std::size_t n = 0;
    figure("scan", duree([&] {
                       fenetre->scanner(codes[n++ % codes.size()]);
                       montrer();
                   }) * 1000,
           "ms");
    figure("catalogue", duree([&] {
                            wxKeyEvent touche(wxEVT_CHAR_HOOK);
                            touche.m_keyCode = WXK_PAGEDOWN;
                            fenetre->ProcessWindowEvent(touche);
                            montrer();
                        }) * 1000,
           "ms");
    fenetre->Destroy();
}

}  // namespace

int main(int argc, char** argv) {
    const fichiers::DossierTemporaire dossier("vnl_mesure_");  // for the photos
    setenv("VERNALIS_DONNEES", (dossier / "").c_str(), 1);
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin(20'000).string()}});
    appliquer_schema(db);  // as the program does when it starts
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    societe_model::options(db);
    db.execute("UPDATE options_logiciel SET module_pos_actif = 1");
    auto caisse = modeles::par_code(db, CAISSES, "MESURE");
    if (!caisse) {
        caisse.emplace(db, CAISSES, Row{{"code", "MESURE"}, {"libelle", "Mesure"}, {"depot_code", "DEPOT-PRINCIPAL"}});
        if (!caisse->save()) return 1;
    }
    remplir(db, caisse->cle());

    Panier panier;
    std::vector<std::string> codes_barres;
    for (const Row& a :
         db.fetch_all("SELECT code, code_barre FROM articles WHERE prix_vente_ht > 0 AND type_article = 'BIEN' ORDER BY id", {},
                      {20, 1000})) {
        panier.push_back({a.texte("code"), 1});
        codes_barres.push_back(a.texte("code_barre"));
        mouvements_service::creer_entree(
            db, {.article_code = a.texte("code"), .depot_code = "DEPOT-PRINCIPAL", .quantite = 1000, .prix_unitaire = 100});
    }
    std::fprintf(stderr, "%zu articles, %lld tickets\n", panier.size(), static_cast<long long>(db.table("tickets_pos").count()));
    const Row ouverte = poste_de_vente::ouvrir(db, caisse->cle().entier());
    const std::int64_t session = ouverte.entier("id");
    illustrer(db);
    mesurer_fenetre(db, {caisse->cle().entier(), "MESURE", "Mesure", "DEPOT-PRINCIPAL", {}}, ouverte, codes_barres);

    std::size_t n = 0;
    figure("article_scanne",
           duree([&] {
               PrixTicket prix(db);
               garder(prix.ligne({catalogue_pos::article_scanne(db, codes_barres[n++ % codes_barres.size()]).value().code}));
           }) * 1000,
           "ms");
    figure("catalogue_page", duree([&] {
                                 garder(catalogue_pos::articles(db, {}, {48, 480}));
                                 garder(catalogue_pos::nombre(db));
                             }) * 1000,
           "ms");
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
    rapport_caisse::enregistrer_z(db, journee);
    figure("rapport_z", duree([&] { garder(rapport_caisse::rapport(db, journee)); }) * 1000, "ms");
    sessions_caisse::cloturer(db, session);
}
