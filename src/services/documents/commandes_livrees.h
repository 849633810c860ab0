#pragma once
// Customer orders that somebody delivers: taken on a phone, shipped as an invoice, delivered, paid before or after, and what
// comes back of them. Each step is written whole or not at all; refusals are ErreurMetier.

#include "db/database_worker.h"
#include "services/caisse/prix_ticket.h"
#include "services/documents/refus_document.h"

namespace commandes_livrees {

inline constexpr const char* TYPE = "BON_COMMANDE_CLI";
inline constexpr const char* ARTICLE_LIVRAISON = "SERV-LIVRAISON";  // what bears the delivery fee

enum Etat { A_PREPARER, EN_LIVRAISON, LIVREE, ANNULEE };
struct Commande {
    Row entete;
    Row facture = {};  // empty before it is shipped
    Etat etat = A_PREPARER;

    std::string numero() const { return entete.texte("numero"); }
};
Commande lire(DatabaseWorker& db, std::string_view numero);

struct Livraison {
    std::string adresse = {}, jour = {}, livreur = {}, telephone = {}, notes = {};
    double frais = 0;
};
struct Demande {
    std::string client_code;  // of a new order; it doesn't change
    Panier lignes;
    Livraison livraison = {};
    std::string depot_code = {}, session_id = {};
    Accord accord = {};
};
/// A new order, or the one of this number while it waits. Gives its number. Refuses what its client would be refused once it is
/// shipped, for he owes too much: nothing is promised that can't leave.
std::string enregistrer(DatabaseWorker& db, const Demande& demande, const std::string& numero = {});
/// Without its lines and its fee.
void modifier_livraison(DatabaseWorker& db, const std::string& numero, Livraison livraison, const std::string& session_id);

/// Its goods leave with an invoice, which its advances pay. Gives the number of the invoice.
std::string expedier(DatabaseWorker& db, const std::string& numero, const std::string& session_id, const Accord& accord = {});
void livrer(DatabaseWorker& db, const std::string& numero, const std::string& jour = {});

struct Rendu {
    std::string choix = {};      // "REMBOURSER" or "GARDER", asked for when there is money to give back
    std::string mode_code = {};  // else the wallet that received it
};
void annuler(DatabaseWorker& db, const std::string& numero, const std::string& motif, const Rendu& rendu,
             const std::string& session_id);

// Both give the number of the payment.
std::string recevoir_avance(DatabaseWorker& db, const std::string& numero, double montant, const std::string& mode_code,
                            const std::string& note = {}, const std::string& jour = {});
std::string encaisser(DatabaseWorker& db, const std::string& numero, double montant, const std::string& mode_code,
                      const std::string& note = {});

struct Retour {
    std::string numero, facture;
    double total_ttc = 0, avoir = 0;  // `avoir`: beyond what the invoice still owed
};
/// Brings back so much of each article, in the unit in which it was sold; all that is left without any.
Retour retourner(DatabaseWorker& db, const std::string& numero, const std::vector<std::pair<std::string, double>>& articles,
                 const std::string& motif, const Rendu& rendu);

}  // namespace commandes_livrees
