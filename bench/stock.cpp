// What stock movements cost, and what their reports do, among three million of them.

#include "base/dates.h"
#include "base/nombres.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_recus.h"
#include "services/documents/documents_service.h"
#include "services/documents/reapprovisionnement.h"
#include "services/documents/regles_documents.h"
#include "services/droits/rbac.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/flux_stock.h"
#include "services/stock/grand_livre_stock.h"
#include "services/stock/inventaire_service.h"
#include "services/stock/liste_mouvements.h"
#include "services/stock/mouvements_service.h"
#include "services/stock/regularisation_pmp.h"

#include <atomic>
#include <thread>

using namespace mouvements_service;

namespace {

/// An article that was sold 200,000 times, in lots that are used up one after the other; made once.
std::string article_en_lots(DatabaseWorker& db) {
    // The article alone is proof that its history exists: when it is found, its movements are not
    // counted or made again.
    const std::string code = "LAIT-LOTS";
    if (!db.fetch_all("SELECT 1 FROM articles WHERE code = ?", {code}).empty()) return code;
    // Lots 0 to 199 take in 1,000 pieces each and sell them one by one. Lot 200 takes in a million
    // that the loop leaves unsold, so that later sales have stock to draw on. That makes 201
    // entries and 200,000 sales.
    constexpr int VENTES = 200'000, LOTS = 200;
    db.bloc([&] {
        BaseModel article(db, ARTICLES,
                          {{"code", code}, {"designation", "Lait en lots"}, {"prix_vente_ht", 500}, {"gere_lots", 1}});
        if (!article.save()) throw ErreurMetier(en_texte(article.errors()));
        std::vector<Params> lignes;
        int stock = 0;
        const auto ajouter = [&](const std::string& numero, bool entree, int quantite, int lot) {
            const int avant = std::exchange(stock, stock + (entree ? quantite : -quantite));
            const Value depot = "DEPOT-PRINCIPAL";
            lignes.push_back({numero, code, entree ? Value() : depot, entree ? depot : Value(),
                              entree ? "MVT_ENTREE" : "VENTE_POS", entree ? "ENTREE" : "SORTIE",
                              Date::aujourdhui().plus_jours(-LOTS + lot).texte(), quantite, 300, 300,
                              entree && avant == 0 ? 0 : 300, avant, stock, "L" + avec_zeros(std::to_string(lot), 4)});
        };
        // The order of the calls matters, since each line takes its stock from the one before: the
        // entry of a lot, then its sales, which bring the stock back to 0 before the next lot.
        for (int lot = 0; lot <= LOTS; ++lot) {
            ajouter("LOTS-E" + std::to_string(lot), true, lot == LOTS ? 1'000'000 : VENTES / LOTS, lot);
            for (int i = 0; lot < LOTS && i < VENTES / LOTS; ++i)
                ajouter("LOTS-S" + std::to_string(lot) + "-" + std::to_string(i), false, 1, lot);
        }
        // The values are bound by position: the order in ajouter must stay that of these columns,
        // where the average price after comes before the one before.
        db.execute_many(
            "INSERT INTO mouvements_stock (numero, article_code, depot_source_code, depot_destination_code,"
            " type_mouvement, sens, date_mouvement, quantite, prix_unitaire_ht, prix_moyen_apres, prix_moyen_avant, stock_avant,"
            " stock_apres, lot_numero) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
            lignes);
    });
    return code;
}

/// What the list of movements asks for: its first page and the totals of all.
void mesurer_liste(DatabaseWorker& db) {
    // Done before the clock starts, so that this preparation is in none of the figures.
    liste_mouvements::preparer(db);
    // Building the search from the filter is timed along with the search itself. The factor 1000
    // turns seconds into the milliseconds that are reported.
    const auto page = [&](const stock_model::FiltreMouvements& filtre) {
        return duree([&] { garder(modeles::search(db, MOUVEMENTS_STOCK, liste_mouvements::recherche(db, filtre), {50, 0})); }) *
               1000;
    };
    const auto totaux = [&](const stock_model::FiltreMouvements& filtre) {
        return duree([&] { garder(liste_mouvements::totaux(db, filtre)); }) * 1000;
    };
    // From no filter to narrower ones: a depot, a word, a document number. The totals below take
    // the first three again, so that page and totals can be compared filter by filter.
    figure("journal", page({}), "ms");
    figure("journal_depot", page({.depot_code = "BOUTIQUE"}), "ms");
    figure("journal_mot", page({.texte = "riz"}), "ms");
    figure("journal_numero", page({.texte = "FV-2026-01234"}), "ms");
    figure("totaux_mouvements", totaux({}), "ms");
    figure("totaux_depot", totaux({.depot_code = "BOUTIQUE"}), "ms");
    figure("totaux_mot", totaux({.texte = "riz"}), "ms");
}

/// One line more on an invoice of lots.
void mesurer_lots(DatabaseWorker& db) {
    // The lots must be there before the invoice, whose only line sells this article.
    const std::string code = article_en_lots(db);
    // The lines start as an empty vector, because the next statement reaches through them to add
    // one.
    documents_recus::Recu recu{.type_document = "FACTURE_VENTE",
                               .entete = {{"tiers_code", "CLI-000042"}},
                               .lignes = std::vector<Row>(),
                               .accord = {.provenances = {{"", false}}}};
    recu.lignes->push_back({{"article_code", code}, {"quantite", 1}});
    // Saved once so that the invoice has a number; its header is then read back by that number to
    // open the document that the timing works on.
    const std::string numero = documents_recus::enregistrer(db, recu).document.entete.texte("numero");
    DocumentEnCours piece(db, regles_documents::lire_entete(db, numero));
    // Only the added line and its saving are timed, not the making of the invoice above.
    figure("vendre_lot_200000", duree([&] {
                                    piece.poser(piece.ligne(code));
                                    piece.enregistrer();
                                }) * 1000,
           "ms");
    documents_service::supprimer(db, numero);

    // Its first purchase is corrected: all that was sold since is valued again.
    Row achat = db.fetch_one("SELECT * FROM mouvements_stock WHERE numero = 'LOTS-E0'").value();
    // The row is deleted and inserted again whole, with the price one higher, then the costs are
    // brought up to date in the same block. achat keeps its new price between runs: 300 becomes
    // 301, then 302, so that each run has a real change to carry through the later sales.
    figure("corriger_achat_200000",
           duree(
               [&] {
                   db.bloc([&] {
                       db.delete_from("mouvements_stock", "id = ?", {achat["id"]});
                       achat.mettre("prix_unitaire_ht", achat.reel("prix_unitaire_ht") + 1);
                       db.insert("mouvements_stock", achat);
                       cout_moyen::remettre_a_jour(db);
                   });
               },
               3) *
               1000,
           "ms");
    // Another station sells it all the while: the slowest sale.
    std::atomic<bool> finie = false;
    // revalorisation is a plain double shared by two threads: the watcher writes it before it sets
    // finie, and this thread reads it once the loop has seen finie. That order must stay.
    double revalorisation = 0, vente = 0;
    std::jthread veilleur([&] {
        // The thread has a worker of its own on the same engine and parameters, since db is busy
        // selling in the main thread.
        DatabaseWorker sien(db.moteur(), db.conn_params());
        revalorisation = une_duree([&] { cout_moyen::poursuivre(sien); });
        finie = true;
    });
    // Sells one piece, waits 50 ms, and keeps the longest sale. If the revaluation ends before the
    // first look at finie, nothing is sold and the figure is 0. The wait does not lengthen the
    // other figure, which is timed inside the thread.
    for (; !finie; std::this_thread::sleep_for(std::chrono::milliseconds(50)))
        vente = std::max(vente, une_duree([&] { creer_sortie(db, {code, "DEPOT-PRINCIPAL", 1}); }));
    figure("revaloriser_200000", revalorisation * 1000, "ms");
    figure("vendre_pendant_ce_temps", vente * 1000, "ms");
}

/// A depot of 5,000 articles is read for its count, then saved with all of them changed.
void mesurer_inventaire(DatabaseWorker& db) {
    // Made once, like the article in lots. Articles with lots are left out, and the first 5,000
    // others by id each get 10 pieces at their purchase price: one bought at 300 has a stock value
    // of 3,000.
    const std::string depot = "DEPOT-5000";
    if (db.fetch_all("SELECT 1 FROM depots WHERE code = ?", {depot}).empty()) {
        db.insert("depots", {{"code", depot}, {"libelle", "Dépôt à compter"}});
        db.execute(
            "INSERT INTO stocks (article_code, depot_code, quantite_reelle, prix_moyen_pondere, valeur_stock)"
            " SELECT code, ?, 10, prix_achat_ht, 10 * prix_achat_ht FROM articles WHERE gere_lots = 0 ORDER BY id LIMIT 5000",
            {depot});
    }
    // Filled by the first measure and used by the second, which therefore cannot run without it or
    // before it.
    std::vector<inventaire_service::Article> articles;
    figure("comptage_5000", duree([&] { articles = inventaire_service::lister(db, depot); }) * 1000, "ms");
    // Grows with each run, because the stock in articles was read once. A stock of 10 is counted
    // as 11, then as 12; with a fixed 11 the second run would have no change to save.
    int compte = 0;
    figure("comptage_5000_enregistrer",
           duree(
               [&] {
                   std::vector<inventaire_service::Comptage> comptages;
                   ++compte;
                   for (const auto& a : articles)
                       comptages.push_back({a.article_code, a.stock, a.cout, a.stock + compte, a.cout});
                   inventaire_service::enregistrer(db, depot, comptages);
               },
               3) *
               1000,
           "ms");
}

}  // namespace

// The schema comes first, then the login, then the measures. These write into the base that they
// measure: sales, entries and counts are added to it.
int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts

    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());
    mesurer_liste(db);
    mesurer_lots(db);
    mesurer_inventaire(db);

    int i = 0;
    // Spreads the calls over the articles rather than taking neighbours: call 1 gives 1 + 7919,
    // ART-007920, and call 2 gives ART-015839. As 7919 shares no factor with 50,000, all 50,000
    // numbers come once before one returns. The product fits an int up to call 271,181.
    const auto article = [&] { return "ART-" + avec_zeros(std::to_string(1 + ++i * 7919 % 50'000), 6); };
    figure("entree_stock", duree([&] { creer_entree(db, {article(), "BOUTIQUE", 10, 100}); }) * 1000, "ms");
    figure("sortie_stock", duree([&] { creer_sortie(db, {article(), "BOUTIQUE", 1}); }) * 1000, "ms");
    // Twenty different articles at 5 pieces each; the next run takes the twenty that follow.
    figure("controle_20_articles", duree([&] {
                                       Besoins besoins;
                                       for (int n = 0; n < 20; ++n) besoins.ajouter(article(), 5);
                                       garder(lots_service::controle_vente_negative(db, besoins));
                                   }) * 1000,
           "ms");

    const std::string fin = aujourdhui(), debut = Date::aujourdhui().plus_jours(-30).texte();
    figure("journal_du_jour", duree([&] { garder(grand_livre_stock::journal(db, {.debut = fin, .fin = fin})); }) * 1000, "ms");
    figure("journal_du_mois", duree([&] { garder(grand_livre_stock::journal(db, {.debut = debut, .fin = fin})); }) * 1000, "ms");
    figure("grand_livre_du_mois", duree([&] { garder(grand_livre_stock::comptes(db, {.debut = debut, .fin = fin})); }) * 1000,
           "ms");
    // article() is called inside the timed function, so each run asks for another article.
    figure("grand_livre_article",
           duree([&] { garder(grand_livre_stock::comptes(db, {.debut = debut, .fin = fin, .article_code = article()})); }) * 1000,
           "ms");

    // Every article is under its minimum, or has a cost to check.
    db.bloc([&] {
        // No WHERE: all articles are changed, the one in lots too. A minimum of a thousand million
        // puts them below it, and twice that as maximum still fits a 32-bit integer.
        db.execute("UPDATE articles SET stock_mini = 1000000000, stock_maxi = 2000000000");
        figure("reappro_50000", duree([&] { garder(reapprovisionnement::propositions(db)); }) * 1000, "ms");
        // The same ordinary limits for all articles, set again before the block ends.
        db.execute("UPDATE articles SET stock_mini = 5, stock_maxi = 5000");
    });
    figure("analyse_pmp", duree([&] { garder(regularisation_pmp::analyser(db, {.saines = true})); }) * 1000, "ms");
    auto journal = flux_stock::journal();
    // The condition is added to the query before par_mois groups it, so that older movements are
    // not summed.
    journal.et("date_mouvement >= ?", {Date::aujourdhui().plus_mois(-6).texte()});
    figure("journal_six_mois", duree([&] { garder(flux_stock::par_mois(db, journal)); }) * 1000, "ms");
}
