/*
 * Writes one piece as a PDF into a temporary folder and shows it, or tells in a box why it could
 * not be written.
 */
#include "ui/impression/apercu_pieces.h"

#include "base/fichiers.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/messages.h"
#include "ui/outils/nom_societe.h"
#include "utils/langues.h"

#include <wx/utils.h>

namespace {

struct Textes {
    const char *titre, *refus;  // of the preview, and of the box when there is no such piece
};
// Indexed by the value of `PiecePdf`: the rows have to follow that enum, and each kind needs its
// own.
constexpr Textes TEXTES[] = {
    {a_traduire("Aperçu — {numero}"), a_traduire("Aperçu PDF")},
    {a_traduire("Reçu — {numero}"), a_traduire("Reçu de paiement")},
    {a_traduire("Bulletin de paie — {numero}"), a_traduire("Bulletin de paie")},
};

}  // namespace

void apercu_piece(wxWindow* parent, DatabaseWorker& db, PiecePdf genre, const std::string& numero) {
    demander_nom_societe(parent, db);
    const Textes& textes = TEXTES[static_cast<std::size_t>(genre)];
    // Stays in scope until the preview has returned, as the PDF lies in it.
    const fichiers::DossierTemporaire dossier("vnl_piece_");
    const auto pdf = dossier / pieces_pdf::nom_fichier(genre, numero);
    try {
        // Ends with the try block, so the cursor is normal again before a box or the preview
        // opens.
        const wxBusyCursor sablier;
        pieces_pdf::ecrire(db, genre, numero, pdf);
    } catch (const PieceIntrouvable& e) {
        ui::messageBox(e.what(), textes.refus, wxOK | wxICON_WARNING, parent);
        return;
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors de la génération du PDF :\n{exc}", {{"exc", e.what()}}), "Erreur PDF", wxOK | wxICON_ERROR,
                       parent);
        return;
    }
    apercu_pdf(parent, pdf, tr(textes.titre, {{"numero", numero}}));
}
