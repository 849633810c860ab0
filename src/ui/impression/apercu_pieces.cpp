#include "ui/impression/apercu_pieces.h"

#include "base/fichiers.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/messages.h"
#include "utils/langues.h"

#include <wx/utils.h>

namespace {

struct Textes {
    const char *titre, *export_titre, *refus;  // of the preview, of the file dialog, of the box when there is no such piece
};
constexpr Textes TEXTES[] = {
    {a_traduire("Aperçu — {numero}"), a_traduire("Exporter en PDF"), a_traduire("Aperçu PDF")},
    {a_traduire("Reçu — {numero}"), a_traduire("Exporter le reçu en PDF"), a_traduire("Reçu de paiement")},
    {a_traduire("Bulletin de paie — {numero}"), a_traduire("Exporter le bulletin en PDF"), a_traduire("Bulletin de paie")},
};
const Textes& textes(PiecePdf genre) {
    return TEXTES[static_cast<std::size_t>(genre)];
}

/// False after a box that says what failed.
bool ecrire(wxWindow* parent, DatabaseWorker& db, PiecePdf genre, const std::string& numero, const std::filesystem::path& pdf) {
    try {
        const wxBusyCursor sablier;
        pieces_pdf::ecrire(db, genre, numero, pdf);
        return true;
    } catch (const PieceIntrouvable& e) {
        ui::messageBox(e.what(), textes(genre).refus, wxOK | wxICON_WARNING, parent);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors de la génération du PDF :\n{exc}", {{"exc", e.what()}}), "Erreur PDF", wxOK | wxICON_ERROR,
                       parent);
    }
    return false;
}

}  // namespace

void apercu_piece(wxWindow* parent, DatabaseWorker& db, PiecePdf genre, const std::string& numero) {
    const fichiers::DossierTemporaire dossier("vnl_piece_");
    const auto pdf = dossier / pieces_pdf::nom_fichier(genre, numero);
    if (ecrire(parent, db, genre, numero, pdf)) apercu_pdf(parent, pdf, tr(textes(genre).titre, {{"numero", numero}}));
}

std::optional<std::filesystem::path> exporter_piece(wxWindow* parent, DatabaseWorker& db, PiecePdf genre,
                                                    const std::string& numero) {
    const auto chemin = enregistrer_sous(parent, textes(genre).export_titre, pieces_pdf::nom_fichier(genre, numero), "PDF|*.pdf");
    return chemin && ecrire(parent, db, genre, numero, *chemin) ? chemin : std::nullopt;
}
