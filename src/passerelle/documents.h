#pragma once
// Documents as phones send and receive them. The rules are those of `services/documents`.

#include "passerelle/json.h"
#include "services/documents/documents_recus.h"
#include "services/reglements/reglements_service.h"

namespace documents {

/// The order that a document delivers or the invoice that it gives back, as "provenance" answers; an empty text says: none.
std::map<std::string, bool> provenances(const Json& corps);
/// What "lignes" and the fields of the header say; what else the body holds is dropped.
documents_recus::Recu lire(const Json& corps);
Json en_json(const documents_service::Document& document);
Json en_json(const documents_recus::Enregistre& enregistre);
Json en_json(const documents_service::PageDocuments& page);

/// The rows of a document and of all that accompanies it, with what is given beside them.
Json tranche(DatabaseWorker& db, const std::string& numero, const Json& et = Json::object());

/// Makes an invoice that was just saved final, with these payments, and gives their numbers.
std::vector<std::string> finir(DatabaseWorker& db, const std::string& numero, const reglements_service::Flux& flux,
                               std::vector<reglements_service::Demande> paiements, const Accord& accord = {});

/// The desk asks about goods that have left or come in already; a phone has them before it.
inline const Accord SUR_PLACE = {.malgre = {RefusDocument::DEJA_PASSE}};
/// The same, with what an administrator insists on from his phone: a client may owe more than his limit.
Accord accord(const Json& args);
/// The refusal that tells the phone whether its user may.
ErreurMetier plafond_depasse(const std::string& motif);

}  // namespace documents
