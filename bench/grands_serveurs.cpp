// What screens ask of a server that holds five busy years: the general search, what clients owe, the dashboard.
// `mesure_grands_serveurs 1000000` fills them with a million documents instead, which takes its time.

#include "aide/base_de_test.h"
#include "base/dates.h"
#include "base/textes.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "modules/dettes.h"
#include "modules/modeles.h"
#include "services/documents/filtres_documents.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/recherche/recherche_service.h"

#include <cstdlib>

namespace {

/// The rows of a table as they are in the file, but those that the company was born with.
void copier(DatabaseWorker& fichier, DatabaseWorker& serveur, const std::string& table) {
    // Rows go over with their ids, so what the server already holds is told by its highest one:
    // with 1 to 3 there, copying starts after 3.
    const std::int64_t deja = serveur.fetch_scalar("SELECT MAX(id) FROM " + table).entier();
    std::string sql;
    std::vector<Params> lignes;
    const auto ecrire = [&] {
        serveur.execute_many(sql, lignes);
        lignes.clear();
    };
    fichier.parcourir("SELECT * FROM " + table + " WHERE id > ?", {deja}, [&](const Row& r) {
        // Built from the first row read and kept for the rest, which come from the same SELECT and
        // so have the same columns.
        if (sql.empty()) {
            std::vector<std::string> noms;
            for (std::size_t i = 0; i < r.size(); ++i) noms.push_back(r.nom(i));
            sql = "INSERT INTO " + table + " (" + joindre(noms, ", ") + ") VALUES (" +
                  joindre(std::vector<std::string>(noms.size(), "?"), ", ") + ")";
        }
        lignes.push_back(r.valeurs());
        // Sent in batches so that a table is not held whole in memory: 12,000 rows leave as 5,000,
        // 5,000 and, by the call after the loop, 2,000.
        if (lignes.size() == 5000) ecrire();
        return true;
    });
    ecrire();
}

// Fills a test base on one server from the SQLite file, then times on it what the screens ask.
// Each figure carries the server's name, so that those of several servers can stand side by side
// in one output.
void mesurer(Moteur moteur, int documents) {
    DatabaseWorker fichier(Moteur::SQLITE, {{"database", grande_base::chemin(documents).string()}});
    const BaseDeTest base(moteur, BaseDeTest::SOCIETE);
    DatabaseWorker& db = *base;
    for (const char* table : {"depots", "employes", "familles_articles", "articles", "clients", "fournisseurs", "stocks",
                              "reglements", "entetes_documents"})
        copier(fichier, db, table);
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());

    const std::string suffixe = "_" + minuscules(nom_moteur(moteur));
    const auto noter = [&](const std::string& nom, const auto& lire) {
        // The median of at least three runs; garder() keeps the compiler from dropping a result
        // that is not used otherwise.
        figure((nom + suffixe).c_str(), duree([&] { garder(lire()); }, 3) * 1000, "ms");
    };
    // The latest sales invoice, so that the number searched for is one that exists. front() needs
    // at least one.
    const Row facture =
        db.fetch_all("SELECT numero FROM entetes_documents WHERE type_document = 'FACTURE_VENTE' ORDER BY id DESC", {}, {1, 1000})
            .front();
    const auto rechercher = [&](const std::string& texte) { return recherche_service::rechercher(db, texte); };
    const auto lister = [&](const std::string& texte) {
        // The scope is that of sales invoices, and the text narrows it further; the empty text
        // below times the plain list.
        modeles::Recherche recherche = filtres_documents::perimetre("FACTURE_VENTE");
        recherche.texte = texte;
        return modeles::search(db, ENTETES_DOCUMENTS, recherche, {50, {}});
    };
    // Names taken from the data, so that these searches have something to find, unlike `zzqx`
    // further down.
    const std::string client = db.fetch_scalar("SELECT raison_sociale FROM clients WHERE id = 5000").texte(),
                      article = db.fetch_scalar("SELECT designation FROM articles WHERE id = 5000").texte();
    noter("recherche_numero", [&] { return rechercher(facture.texte("numero")); });
    noter("recherche_mot", [&] { return rechercher("moussavou"); });
    noter("recherche_client", [&] { return rechercher(client); });
    noter("recherche_article", [&] { return rechercher(article); });
    noter("recherche_premiers", [&] {  // what the window shows until the rest comes
        return recherche_service::premiers(db, client, {"CLIENT", "FOURNISSEUR", "ARTICLE", "DOC:FACTURE_VENTE"});
    });
    noter("recherche_vaine", [&] { return rechercher("zzqx"); });
    noter("liste_factures", [&] { return lister(""); });
    noter("liste_factures_numero", [&] { return lister(facture.texte("numero")); });
    noter("liste_factures_mot", [&] { return lister("moussavou"); });
    noter("liste_factures_vaine", [&] { return lister("zzqx"); });
    // Validated and not saved, so that each run meets the same base.
    noter("nouvel_article",
          [&] { return BaseModel(db, ARTICLES, {{"code", "Neuf-1"}, {"designation", "Article neuf"}}).validate(); });
    noter("clients_et_leur_du", [&] { return dettes::de_tous(db, tiers_model::CLIENT); });

    using namespace indicateurs;
    const Date jour = Date::aujourdhui();
    const Periode mois{Date{jour.annee, jour.mois}.texte(), jour.texte()}, annee{jour.plus_mois(-12).texte(), jour.texte()};
    double total = 0;
    const auto partie = [&](const char* nom, const auto& lire) {
        // Parts are timed one by one, and the dashboard's figure is the sum of their medians, not
        // a run of its own: 10 ms and 25 ms would make 35.
        const double passe = duree([&] { garder(lire()); }, 3) * 1000;
        figure(("tableau_de_bord." + (nom + suffixe)).c_str(), passe, "ms");
        total += passe;
    };
    partie("totaux", [&] { return totaux_periode(db, mois); });
    partie("creances", [&] { return echeancier(db, CLIENT, jour, jour, 8); });
    partie("dettes", [&] { return echeancier(db, FOURNISSEUR, jour, jour.plus_jours(8), 8); });
    partie("activite", [&] { return resultat_par_mois(db, annee); });
    partie("tresorerie", [&] { return recettes_par_mois(db, annee); });
    partie("meilleurs_clients",
           [&] { return ventes_par_client(db, {.periode = annee, .tri = Tri::TTC, .limite = 5, .montants_seuls = true}); });
    partie("stock", [&] { return alertes_stock(db, 8); });
    figure(("tableau_de_bord" + suffixe).c_str(), total, "ms");
}

}  // namespace

int main(int argc, char** argv) {
    // atoi gives 0 for what is no number.
    const int documents = argc > 1 ? std::atoi(argv[1]) : 100'000;
    // SQLite is left out, being the file that the rows are copied from. With no server present,
    // nothing is printed.
    for (const Moteur moteur : moteurs_presents())
        if (moteur != Moteur::SQLITE) mesurer(moteur, documents);
}
