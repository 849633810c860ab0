// What the dashboard and the reports take among a million documents, in a company that also sells 200 times a day at its till:
// the first time on a connection, and again ("encore").

#include "services/rapports/rapports.h"
#include "base/dates.h"
#include "db/lecteurs.h"
#include "donnees/grande_base.h"
#include "donnees/tickets.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"

#include <latch>

using namespace indicateurs;

int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());
    // The periods hang on the latest document and not on today, so they hold data whatever the age
    // of the base.
    const Date jour = Date::lire(db.fetch_scalar("SELECT MAX(date_document) FROM entetes_documents").texte()).value();
    db.execute("UPDATE options_logiciel SET module_pos_actif = 1");
    tickets_de_mesure::ecrire(db, 1000, 200, jour);
    // With a latest document of 2026-03-17, the year runs from 2025-03-17 to 2026-03-17.
    const Periode mois{Date{jour.annee, jour.mois}.texte(), jour.texte()}, annee{jour.plus_mois(-12).texte(), jour.texte()};

    const auto mesurer = [](const std::string& nom, const auto& lire) {
        // The two declarations run from left to right, so the first timing really is the first
        // call of this reading and the second finds what it left ready.
        const double premiere = une_duree(lire) * 1000, suivante = duree(lire, 1) * 1000;
        figure(nom.c_str(), premiere, "ms");
        figure((nom + ".encore").c_str(), suivante, "ms");
    };
    // The parts are kept as they are measured, to be played again together for the whole page.
    std::vector<std::function<void(DatabaseWorker&)>> parties;
    const auto partie = [&](const char* nom, auto lire) {
        mesurer(std::string("tableau_de_bord.") + nom, [&] { garder(lire(db)); });
        // The reading is copied into the stored function, because the parameter is gone once this
        // call returns. It takes the connection as an argument, since the whole page runs it on
        // another one.
        parties.emplace_back([lire](DatabaseWorker& autre) { garder(lire(autre)); });
    };
    // Each reading captures its dates by value, so its stored copy depends on no local variable.
    partie("totaux", [=](auto& db) { return totaux_periode(db, mois); });
    partie("marge", [=](auto& db) { return marge_sur_le_vendu(db, mois); });
    partie("creances", [=](auto& db) { return echeancier(db, CLIENT, jour, jour, 8); });
    partie("dettes", [=](auto& db) { return echeancier(db, FOURNISSEUR, jour, jour.plus_jours(8), 8); });
    partie("activite", [=](auto& db) { return resultat_par_mois(db, annee); });
    partie("tresorerie", [=](auto& db) { return recettes_par_mois(db, annee); });
    partie("meilleurs_clients", [=](auto& db) {
        return ventes_par_client(db, {.periode = annee, .tri = Tri::TTC, .limite = 5, .montants_seuls = true});
    });
    partie("stock", [=](auto& db) { return alertes_stock(db, 8); });
    // As the window does: all parts are asked at once, and the page is there when the last has come.
    mesurer("tableau_de_bord", [&, &session = rbac()] {
        // A latch cannot be reset, so each measure makes a new one, with one count for each part.
        std::latch venues(std::ssize(parties));
        for (const auto& lire : parties)
            lecteurs::demander(
                db, {},
                [&](DatabaseWorker& autre) {
                    // The session is captured outside the callback and put in place here for as
                    // long as the part reads, so the part runs under the rights of the admin.
                    const SousSession pour(session);
                    lire(autre);
                },
                [&](const std::exception_ptr& echec) {
                    if (echec) std::rethrow_exception(echec);
                    venues.count_down();
                });
        // The callbacks refer to the latch and to the parts, so the wait also keeps these alive
        // until the last part has come.
        venues.wait();
    });

    // One report can stand on several screens. Its id is remembered so that it is measured once,
    // where it is first met.
    std::set<std::string> vus;
    for (const char* ecran :
         {"rapports_ventes", "rapports_achats", "rapports_finances", "rapports_clients", "rapports_fournisseurs"})
        for (const auto* rapport : rapports::pages(db, ecran)) {
            if (!vus.insert(rapport->id).second) continue;
            // Choice filters take their first entry, so their lists must not be empty. Filters of
            // another kind stay unset, and the period is the same year for all reports.
            rapports::Demande demande{.periode = annee};
            for (const auto& filtre : rapport->filtres)
                if (filtre.genre == rapports::Filtre::CHOIX) demande.choix[filtre.nom] = filtre.entrees.front().valeur;
            mesurer(rapport->id, [&] { garder(rapport->lire(db, demande)); });
        }
}
