#pragma once
// What clients, suppliers and employees receive on paper, as PDF files made of what the base holds.
//
//     const fichiers::DossierTemporaire dossier("vnl_envoi_");
//     const auto pdf = dossier / pieces_pdf::nom_fichier(PiecePdf::DOCUMENT, numero);
//     pieces_pdf::ecrire(db, PiecePdf::DOCUMENT, numero, pdf);
//
// `ui/impression/apercu_pieces.h` shows them.

#include "base/erreurs.h"

#include <filesystem>
#include <string>
#include <string_view>

class DatabaseWorker;

enum class PiecePdf {
    DOCUMENT,  // an invoice, a quote, an order …
    RECU,      // of a payment
    BULLETIN,  // a payslip
};

/// The base holds nothing under this number.
class PieceIntrouvable : public ErreurMetier {
public:
    explicit PieceIntrouvable(const std::string& message) : ErreurMetier(introuvable(message)) {}
};

namespace pieces_pdf {

/// Replaces any file at `chemin`. Throws PieceIntrouvable, or what kept it from being read, drawn or written: no file is
/// left half done.
void ecrire(DatabaseWorker& db, PiecePdf genre, const std::string& numero, const std::filesystem::path& chemin);

/// The name under which a copy is kept: "FAV-2026-000001.pdf", "recu_RGL-2026-000001.pdf".
std::string nom_fichier(PiecePdf genre, std::string_view numero);

}  // namespace pieces_pdf
