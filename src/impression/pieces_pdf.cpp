#include "impression/pieces_pdf.h"

#include "base/fichiers.h"
#include "impression/document_pdf_generator.h"

namespace pieces_pdf {

void ecrire(DatabaseWorker& db, PiecePdf genre, const std::string& numero, const std::filesystem::path& chemin) {
    if (genre != PiecePdf::DOCUMENT) throw ErreurMetier(tr("Cette impression arrive dans une prochaine version."));
    const DocumentImprime document = charger_document(db, numero);
    DocumentPDFGenerator(chemin, document).generate();
}

std::string nom_fichier(PiecePdf genre, std::string_view numero) {
    constexpr const char* DEBUTS[] = {"", "recu_", "bulletin_"};
    return fichiers::en_nom(DEBUTS[static_cast<std::size_t>(genre)] + std::string(numero)) + ".pdf";
}

}  // namespace pieces_pdf
