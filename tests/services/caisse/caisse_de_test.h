#pragma once
// A shop with a till: registers, and sales told in a few words.
//
//     ouvrir(50000);
//     const Ticket ticket = vendre({{"RIZ", 2}}, {{"ESP", 10000}});

#include "base/nombres.h"
#include "services/caisse/factures_tickets.h"
#include "services/caisse/journal_caisse.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/rapport_caisse.h"
#include "services/caisse/tickets_attente.h"
#include "services/caisse/tickets_service.h"
#include "services/documents/pieces_de_test.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/reglements/tresorerie_service.h"

class CaisseDeTest : public PiecesDeTest {
protected:
    CaisseDeTest() {
        creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        creer(CLIENTS, {{"code", "COMPTOIR"}, {"raison_sociale", "Client comptoir"}});
        option("module_pos_actif", 1);
        caisse = creer(CAISSES, {{"code", "CAI-01"}, {"libelle", "Comptoir"}, {"est_par_defaut", 1}}).cle().entier();
    }

    void facturer(const char* mode) {
        option("pos_mode_facturation", mode);
        option("pos_client_comptoir_code", "COMPTOIR");
    }
    std::int64_t ouvrir(std::optional<double> fond = {}) {
        return session = poste_de_vente::ouvrir(db, caisse, {.fond = fond}).entier("id");
    }
    Ticket vendre(const Panier& panier, const std::vector<tickets_service::Paiement>& paiements, const std::string& client = {}) {
        return tickets_service::encaisser(
            db, {.session_id = session, .lignes = panier, .paiements = paiements, .client_code = client});
    }
    /// What is left of the articles of a ticket, once it is paid in cash to the coin.
    Ticket vendre(const Panier& panier, const std::string& client = {}) {
        return vendre(panier, {{"ESP", totaux(PrixTicket(db, client).lignes(panier)).total_ttc}}, client);
    }
    double tiroir() { return sessions_caisse::solde(db, session); }
    double especes() { return tresorerie_service::solde(db, "ESP"); }

    /// What must hold of sales, whatever happened: tickets are whole, and drawers and stock agree with them.
    void verifier_la_caisse() {
        verifier_la_base();
        for (const char* faux : {
                 R"(SELECT t.numero FROM tickets_pos t WHERE ABS(t.total_ttc
                      - (SELECT COALESCE(SUM(l.total_ligne_ttc), 0) FROM lignes_tickets_pos l WHERE l.ticket_id = t.id)) > 0.001
                    OR ABS(t.total_ttc
                      - (SELECT COALESCE(SUM(p.montant), 0) FROM paiements_tickets_pos p WHERE p.ticket_id = t.id)) > 0.001
                    OR ABS(t.total_taxes - (SELECT COALESCE(SUM(x.montant_taxe), 0) FROM lignes_tickets_pos l
                         JOIN taxes_lignes_tickets_pos x ON x.ligne_ticket_id = l.id WHERE l.ticket_id = t.id)) > 0.001)",
                 // The cash of a session is that of its tickets; one that was cancelled gave it back.
                 R"(SELECT s.numero FROM sessions_caisse s WHERE ABS(
                      (SELECT COALESCE(SUM(CASE m.type_mouvement WHEN 'ENTREE' THEN m.montant ELSE -m.montant END), 0)
                       FROM mouvements_caisse m WHERE m.session_caisse_id = s.id AND m.categorie = 'VENTE_POS')
                    - (SELECT COALESCE(SUM(p.montant), 0) FROM tickets_pos t JOIN paiements_tickets_pos p ON p.ticket_id = t.id
                       JOIN modes_paiement o ON o.code = p.mode_paiement_code
                       WHERE t.session_caisse_id = s.id AND t.statut = 'VALIDE' AND o.type_paiement = 'ESPECES')) > 0.001)",
                 // A Z says what its session sold, and adds it to the one before.
                 R"(SELECT z.numero_z FROM z_caisse_pos z WHERE ABS(z.total_ttc
                      - (SELECT COALESCE(SUM(t.total_ttc), 0) FROM tickets_pos t
                         WHERE t.session_caisse_id = z.session_caisse_id AND t.statut = 'VALIDE')) > 0.001
                    OR ABS(z.cumul_ttc - (SELECT SUM(a.total_ttc) FROM z_caisse_pos a
                         WHERE a.caisse_id = z.caisse_id AND a.numero_z <= z.numero_z)) > 0.001)",
                 // An invoice is worth its tickets.
                 R"(SELECT e.numero FROM entetes_documents e JOIN tickets_pos t ON t.facture_numero = e.numero
                    GROUP BY e.numero, e.total_ttc HAVING ABS(e.total_ttc - SUM(t.total_ttc)) > 0.001 OR MIN(t.statut) <> 'VALIDE')",
             })
            EXPECT_THAT(db.fetch_all(faux), testing::IsEmpty()) << faux;

        // Who adds up what the manager reads finds what his wallets hold.
        double argent = 0;
        for (const auto& p : tresorerie_service::portefeuilles(db, true)) argent += p.solde;
        const auto t = indicateurs::totaux_periode(db, {});
        EXPECT_NEAR(t.encaisse - t.decaisse + indicateurs::autre_argent(db, {}).total(), argent, 0.005);
    }

    std::int64_t caisse = 0, session = 0;
};
