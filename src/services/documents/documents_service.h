#pragma once
// Commercial documents without a window: quotes, orders, notes, invoices, returns and credit notes. The desk and phones
// read them here, and take them through their life: validated, paid, turned into the next one, cancelled.
//
// Refusals are RefusDocument. What writes reserves its numbers first: call it outside any block.

#include "db/database_worker.h"
#include "services/documents/refus_document.h"
#include "services/documents/restes.h"

#include <functional>

namespace documents_service {

// Reading ------------------------------------------------------------------------------------------------------

struct TypeOffert {
    std::string code, libelle;
    bool vente = false, accepte_reglement = false;
};
/// The types that documents can be made of: those that the company shows, none while invoicing is switched off.
std::vector<TypeOffert> types_offerts(DatabaseWorker& db);

struct Document {
    Row entete;
    std::string tiers_code;
    std::vector<Row> lignes;  // each with its `quantite`, and `editable`: neither a title nor a component
    std::string motif = {};   // why it can't be changed; empty when it can

    bool modifiable() const { return motif.empty(); }
};
/// `controler` false is for who has just written it: he reads it back whatever his rights.
Document lire(DatabaseWorker& db, std::string_view numero, bool controler = true);

struct Filtre {
    std::string type_document = {};  // all that are open, when empty
    std::string texte = {};          // in the number, the party's name, its reference or the subject
    std::int64_t page = 1, taille = 50;
};
struct PageDocuments {
    std::int64_t page = 1;
    bool suivant = false;  // there is another page
    std::vector<Row> pieces;
};
/// The latest first: all, or those that the user made when he may see no others.
PageDocuments lister(DatabaseWorker& db, const Filtre& filtre = {});

// Validation and payment ---------------------------------------------------------------------------------------

/// Makes it final and gives its header. Where the options ask for it, what remains due is paid at once, by this mode or else
/// the party's own. Refuses what the rules of `fin_document` forbid.
Row valider(DatabaseWorker& db, const std::string& numero, const std::string& mode_paiement_code = {}, const Accord& accord = {});

// The two halves of it, for who validates in a block of his own.

/// The number of the automatic payment of such a document; empty when there will be none.
std::string reserver_reglement(DatabaseWorker& db, std::string_view type_document);
/// Without a number nothing is paid.
void valider_dans_le_bloc(DatabaseWorker& db, std::string_view numero, const std::string& numero_reglement = {},
                          const std::string& mode_paiement_code = {}, const Accord& accord = {});

// Copies -------------------------------------------------------------------------------------------------------

struct Copie {
    bool liee = true;                  // names its origin
    std::string statut = "BROUILLON";  // of the copy
    Accord accord = {.malgre = {RefusDocument::ALERTE_STOCK}};
};
/// Copies a document into a new one, of the same type or of another, and gives its number. Refuses what the stock does not
/// cover.
std::string dupliquer(DatabaseWorker& db, const std::string& numero, const std::string& type_cible, const Copie& copie = {});

/// What a quote or an order turns into; empty for other types.
std::vector<std::string> cibles_transformation(std::string_view type_document);
/// Those of them that the company shows.
std::vector<std::string> cibles_offertes(DatabaseWorker& db, std::string_view type_document);
/// Nothing is left for others to take, for those of this type when one is given. The user then confirms before he transforms it
/// again.
bool deja_transformee(DatabaseWorker& db, const Row& entete, std::string_view type_cible = {});
/// The order or the quote that a note delivers: it is invoiced in its place. Empty for a note by itself, and for others.
std::string commande_livree(DatabaseWorker& db, const Row& bon);
struct Suite {
    bool garder_origine = false;       // a quote stays as it is; else it is agreed on
    std::string statut = "BROUILLON";  // of the new document
    std::string session_id = {};       // of who has the origin open; this program's own when empty
    Accord accord = {.malgre = {RefusDocument::ALERTE_STOCK}};
    std::optional<restes::Suite> prise = {};  // what it takes, for who has asked `restes::suite` already
    std::function<void(const std::string& nouveau)> ensuite = [](const auto&) {};  // in the same block
};
/// Makes the next document of it, and gives its number.
std::string transformer(DatabaseWorker& db, const std::string& numero, const std::string& type_cible, const Suite& suite = {});

// Cancellation and deletion --------------------------------------------------------------------------------------

// Both refuse goods that the document brought in and that are sold, where the stock may not go below zero. For the others the
// user confirms `reprises::alerte` first.

/// An order that ends before it was delivered whole keeps what was delivered or invoiced of it, which may have to be invoiced
/// again, and awaits nothing more. False when there is nothing of the kind, and on other documents.
bool garder_ce_qui_est_passe(DatabaseWorker& db, const Row& commande, const std::string& session_id = {});
/// Gives back what it took or reserved, and gives its header; its lines stay, to be read. An order that it was made of reserves
/// again. Refuses a document that was paid, even in part. `session_id` is the presence that asks, this program's own when empty;
/// `ensuite` belongs to the same block, and may give money back.
Row annuler(DatabaseWorker& db, const std::string& numero, std::string_view motif, const std::string& session_id = {},
            const std::function<void()>& ensuite = {});
/// Takes it away for good: its goods come back, and what was paid on it is available again on its payments.
void supprimer(DatabaseWorker& db, const std::string& numero);

}  // namespace documents_service
