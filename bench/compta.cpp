// What the books take: invoices that are posted, and the lists of a company that has a million entries.

#include "base/fichiers.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/compta/comptabilisation.h"
#include "services/donnees/jeu_demo.h"
#include "services/droits/fiches.h"
#include "services/droits/rbac.h"
#include "services/rapports/rapports.h"

#include <stdexcept>

namespace {

// The entries are lines, two for each piece, so a million of them make 500,000 pieces.
constexpr int FACTURES = 359, ECRITURES = 1'000'000;

/// A company that has these invoices to post, and years for them.
void preparer(DatabaseWorker& db) {
    // A copy of the large demo set, changed so that it brings the invoices to post and none of the
    // documents set to zero.
    jeu_demo::Taille taille = jeu_demo::GRAND;
    taille.ventes = FACTURES;
    taille.articles = 500;
    taille.devis = taille.achats = taille.mouvements = taille.depenses = 0;
    jeu_demo::inserer(db, taille);
    // Only sales invoices are left VALIDE and all other documents become drafts. The check in main
    // counts on exactly these invoices being posted.
    db.execute(
        "UPDATE entetes_documents SET statut = CASE type_document WHEN 'FACTURE_VENTE' THEN 'VALIDE' ELSE 'BROUILLON' END");
    // The current year and the four before it. remplir dates its entries up to 1399 days back,
    // which always falls within these years.
    for (int annee = Date::aujourdhui().annee - 4; annee <= Date::aujourdhui().annee; ++annee) {
        const std::string a = std::to_string(annee);
        // Removes a year that may already exist, so that no date belongs to two of them.
        db.execute("DELETE FROM exercices_comptables WHERE date_debut LIKE ?", {a + "%"});
        db.insert("exercices_comptables",
                  {{"code", "EX" + a}, {"libelle", a}, {"date_debut", a + "-01-01"}, {"date_fin", a + "-12-31"}});
    }
}

/// Two lines a piece, over five years.
void remplir(DatabaseWorker& db) {
    db.bloc([&] {
        // Each pass writes one side of every piece. M9 has a debit of 1009 on 411000 for client 2,
        // then a credit of 1009 on 701000 without a client, so the piece balances. Clients go from
        // 1 to 8 in turn.
        for (const char* ligne : {"'411000', 1000 + i, 0, 'CLIENT', 1 + i % 8", "'701000', 0, 1000 + i, NULL, NULL"})
            db.execute(
                std::string("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?) INSERT INTO"
                            " ecritures_comptables (exercice_code, numero_piece, date_ecriture, journal_code, libelle,"
                            " compte_numero, debit, credit, tiers_type, tiers_id, est_validee) SELECT 'EX' || substr(jour, 1, 4),"
                            " 'M' || i, jour, 'VTE', 'Facture M' || i, ") +
                    ligne + ", 0 FROM (SELECT i, date('now', '-' || (i % 1400) || ' days') AS jour FROM n)",
                {ECRITURES / 2});
    });
    // Gives SQLite's planner statistics for a table that has just grown by a million rows.
    db.execute("ANALYZE");
}

/// The rows that one sees first, as the screen asks for them, and all of it.
void mesurer(DatabaseWorker& db, const std::string& ecran, rapports::Demande demande, const std::string& suffixe = "") {
    const rapports::Rapport& rapport = *rapports::pages(db, ecran).front();
    // Holds demande by reference, so the limit set between the two figures applies to the second.
    // demande itself is a copy, and the caller's request keeps no limit.
    const auto lire = [&] { garder(rapport.lire(db, demande)); };
    // No limit is set here, so the figure marked .entier is for the whole report.
    figure((ecran + suffixe + ".entier").c_str(), duree(lire) * 1000, "ms");
    demande.premieres = 100;
    figure((ecran + suffixe).c_str(), duree(lire) * 1000, "ms");
}

}  // namespace

int main() {
    {
        // Declared before the base, so it is destroyed after it: the file is closed by the time
        // its folder is removed.
        const fichiers::DossierTemporaire dossier("vernalis-mesure-");
        const auto db = creer_base({Moteur::SQLITE, {{"database", fichiers::en_texte(dossier / "societe.db")}}});
        rbac().login(*db, modeles::par_code(*db, UTILISATEURS, "admin")->valeurs());
        preparer(*db);
        // Dates wide enough to take in every invoice, and documents as the only kind to post.
        const comptabilisation::Demande tout{
            .debut = "2000-01-01", .fin = "2999-12-31", .genres = {comptabilisation::Genre::DOCUMENT}};
        comptabilisation::Bilan bilan;
        // Timed once, since an invoice that has been posted is no longer there to post. The check
        // below stops the run if the count is not 359, as the figure would then be for other work,
        // and it quotes the first refusal.
        figure("comptabiliser_359", une_duree([&] { bilan = comptabilisation::generer(*db, tout); }) * 1000, "ms");
        if (bilan.creees != FACTURES)
            throw std::runtime_error(std::to_string(bilan.creees) +
                                     " pièces : " + (bilan.refusees.empty() ? "" : bilan.refusees.front().texte));
        // The same request again, now that all is posted: what it costs to find nothing to do.
        figure("comptabiliser_359.encore", duree([&] { garder(comptabilisation::generer(*db, tout)); }) * 1000, "ms");

        // Only now, so that the million entries do not weigh on the two figures for posting.
        remplir(*db);
        figure("ecritures_1000000", duree([&] { garder(fiches::lister(*db, ECRITURES_COMPTABLES, {}, {50, 0})); }) * 1000, "ms");
        const rapports::Demande demande{.periode = rapports::periode_par_defaut()};
        mesurer(*db, "journal_ecritures", demande);
    }

    // The ledger of clients who were sold for 1,000,000 documents.
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);
    // The period is set by the latest document and not by today, so the reports still have rows
    // when the base is older.
    const Date jour = Date::lire(db.fetch_scalar("SELECT MAX(date_document) FROM entetes_documents").texte()).value();
    const rapports::Demande demande{.periode = rapports::periode_par_defaut(jour)};
    for (const char* ecran : {"grand_livre_clients", "journal_ventes", "journal_caisse"}) mesurer(db, ecran, demande);
    // The same period narrowed to one client, to compare with the full ledger above.
    mesurer(db, "grand_livre_clients", {.periode = demande.periode, .recherche = "CLI-000007"}, ".un_client");
}
