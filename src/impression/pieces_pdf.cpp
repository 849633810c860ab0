/*
 * Loads a receipt, payslip or commercial document by its number and hands it to the generator that
 * draws it, the station's template coming before the standard drawing.
 */
#include "impression/pieces_pdf.h"

#include "base/fichiers.h"
#include "impression/bulletin_pdf_generator.h"
#include "impression/document_pdf_generator.h"
#include "impression/modele_document_pdf.h"
#include "impression/recu_pdf_generator.h"

namespace pieces_pdf {

void ecrire(DatabaseWorker& db, PiecePdf genre, const std::string& numero, const std::filesystem::path& chemin) {
    if (genre == PiecePdf::RECU) {
        const RecuImprime recu = charger_recu(db, numero);
        return RecuPaiementPDFGenerator(chemin, recu).generate();
    }
    if (genre == PiecePdf::BULLETIN) {
        const BulletinImprime bulletin = charger_bulletin(db, numero);
        return BulletinPaiePDFGenerator(chemin, bulletin).generate();
    }
    const DocumentImprime document = charger_document(db, numero);
    // A type without a template of its own falls through to the standard generator below.
    if (const auto modele = modeles_documents::reglage(document.type_document))
        return modele_document_pdf::generer(chemin, document, *modele);
    DocumentPDFGenerator(chemin, document).generate();
}

std::string nom_fichier(PiecePdf genre, std::string_view numero) {
    // Indexed by the value of PiecePdf, so the order must follow the enum: RECU is 1 and gives
    // "recu_".
    constexpr const char* DEBUTS[] = {"", "recu_", "bulletin_"};
    return fichiers::en_nom(DEBUTS[static_cast<std::size_t>(genre)] + std::string(numero)) + ".pdf";
}

}  // namespace pieces_pdf
