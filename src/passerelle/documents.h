#pragma once
// Documents as phones send and receive them. The rules are those of `services/documents`.

#include "passerelle/json.h"
#include "services/documents/documents_recus.h"

namespace documents {

/// What "lignes" and the fields of the header say; what else the body holds is dropped.
documents_recus::Recu lire(const Json& corps);
Json en_json(const documents_service::Document& document);
Json en_json(const documents_recus::Enregistre& enregistre);
Json en_json(const documents_service::PageDocuments& page);

}  // namespace documents
