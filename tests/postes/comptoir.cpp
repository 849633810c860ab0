/*
 * Runs a timed load of sales on one base: cash tickets, and about one time in five a desk invoice
 * that is validated and then paid. The register and the client are looked up once, before the
 * clock starts, and serve for the whole run. One seeded generator is passed down to both kinds of
 * sale and decides the work, the articles and the ticket quantities. An exception ends the sale it
 * came from but not the run: its reason is printed where the name of the work would stand.
 */
#include "db/query_builder.h"
#include "postes/vendeur.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/tickets_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_service.h"
#include "services/reglements/reglements_service.h"

#include <chrono>
#include <iostream>
#include <random>

namespace {

constexpr const char* ARTICLES[] = {"RIZ", "SEL", "LAMPE"};

void vendre(DatabaseWorker& db, std::int64_t caisse, std::mt19937& hasard) {
    Panier panier;
    // One to three lines of 1 to 3 units. The same article can be drawn twice and then stands on
    // two lines.
    for (auto n = 1 + hasard() % 3; n > 0; --n)
        panier.push_back({ARTICLES[hasard() % 3], 1.0 + static_cast<double>(hasard() % 3)});
    tickets_service::encaisser(
        db, {.session_id = poste_de_vente::ouvrir(db, caisse).entier("id"), .lignes = panier, .paiements = {{"ESP", 1e6}}});
}

/// Line by line, as at the desk; then paid in cash.
void facturer(DatabaseWorker& db, const Value& client, std::mt19937& hasard) {
    DocumentEnCours facture(db, "FACTURE_VENTE");
    facture.mettre({{"tiers_id", client}, {"tiers_nom", "Binta"}, {"depot_code", "DEPOT-PRINCIPAL"}});
    // Saved after each line, so the invoice goes through two saves before it is validated.
    for (int n = 0; n < 2; ++n) {
        facture.poser(facture.ligne(ARTICLES[hasard() % 3], 1));
        facture.enregistrer();
    }
    documents_service::valider(db, facture.numero());
    reglements_service::regler(
        db, reglements_service::ENCAISSEMENT,
        {.tiers_code = "BINTA", .montant = facture.totaux().total_ttc, .mode_code = "ESP", .facture_numero = facture.numero()});
}

}  // namespace

void servir(DatabaseWorker& db, unsigned graine, int secondes) {
    using Horloge = std::chrono::steady_clock;
    std::mt19937 hasard(graine);
    const std::int64_t caisse = db.fetch_scalar("SELECT MIN(id) FROM caisses").entier();
    const Value client = db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'");
    // The time is looked at between sales, so the last one may run past the end.
    for (const auto fin = Horloge::now() + std::chrono::seconds(secondes); Horloge::now() < fin;) {
        const bool au_bureau = hasard() % 5 == 0;
        const auto debut = Horloge::now();
        try {
            au_bureau ? facturer(db, client, hasard) : vendre(db, caisse, hasard);
            std::cout << (au_bureau ? "facture" : "ticket");
        } catch (const std::exception& e) {
            std::string motif = e.what();
            // A reason of several lines would break the rule of one line of output per sale.
            std::ranges::replace(motif, '\n', ' ');
            std::cout << "refus " << (au_bureau ? "facture : " : "ticket : ") << motif;
        }
        std::cout << " " << std::chrono::duration_cast<std::chrono::milliseconds>(Horloge::now() - debut).count() << std::endl;
    }
}
