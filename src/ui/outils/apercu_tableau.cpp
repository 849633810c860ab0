#include "ui/outils/apercu_tableau.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/rapport_pdf_generator.h"
#include "ui/outils/apercu_pdf.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/utils.h>

void apercu_tableau(wxWindow* parent, DatabaseWorker& db, const TableauImprime& tableau) {
    const fichiers::DossierTemporaire dossier("vnl_liste_");
    const auto pdf = dossier / (fichiers::en_nom(premiers_caracteres(tableau.titre, 60)) + ".pdf");
    {
        const wxBusyCursor sablier;
        const Row societe = sans_echec("ui.outils.apercu_tableau", Row(),
                                       [&] { return db.fetch_one("SELECT * FROM parametres_societe").value_or(Row()); });
        RapportPDFGenerator(pdf, tableau, societe).generate();
    }
    apercu_pdf(parent, pdf, tr("Impression — {titre}", {{"titre", tableau.titre}}));
}
