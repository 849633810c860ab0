#pragma once
// Invoices, quotes, delivery notes and tickets in the template that the station chose for them. Throws ErreurMetier when
// the logo can't be read or the file can't be written.

#include "impression/document_imprime.h"
#include "impression/modeles_documents.h"
#include "impression/rouleau.h"

namespace modele_document_pdf {

void generer(const std::filesystem::path& chemin, const DocumentImprime& document, const ModeleDocument& modele,
             bool avec_conditions = false);
void generer_ticket(const std::filesystem::path& chemin, const Row& societe, const ModeleDocument& modele, const Rouleau& ticket);

}  // namespace modele_document_pdf
