/*
 * Turns a table into a PDF in a temporary folder, then previews it. Filling and drawing happen
 * inside patienter, on another connection; the preview opens only once that work is over.
 */
#include "ui/outils/apercu_tableau.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/rapport_pdf_generator.h"
#include "services/droits/couts.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/patienter.h"
#include "utils/journal.h"
#include "utils/langues.h"

bool apercu_tableau(wxWindow* parent, DatabaseWorker& db, const std::function<bool(DatabaseWorker&, Tableau&)>& remplir) {
    // Declared out here so that the folder outlives the preview, which reads the file until its
    // window closes.
    const fichiers::DossierTemporaire dossier("vnl_liste_");
    Tableau tableau;
    std::filesystem::path pdf;
    const bool fini = ui::patienter(parent, "Impression", db, [&](DatabaseWorker& autre, const ui::Avancement&) {
        if (!remplir(autre, tableau)) return;
        tableau = lisible(std::move(tableau));
        const auto fichier = dossier / (fichiers::en_nom(premiers_caracteres(tableau.titre, 60)) + ".pdf");
        // A company that can't be read leaves an empty row, and the table is printed all the same.
        const Row societe = sans_echec("ui.outils.apercu_tableau", Row(),
                                       [&] { return autre.fetch_one("SELECT * FROM parametres_societe").value_or(Row()); });
        RapportPDFGenerator(fichier, tableau, societe).generate();
        pdf = fichier;
    });
    // The path is set last, so it stays empty when remplir had nothing to print.
    if (!fini || pdf.empty()) return false;
    apercu_pdf(parent, pdf, tr("Impression — {titre}", {{"titre", tableau.titre}}));
    return true;
}

void apercu_tableau(wxWindow* parent, DatabaseWorker& db, const Tableau& tableau) {
    apercu_tableau(parent, db, [&](DatabaseWorker&, Tableau& imprime) {
        imprime = tableau;
        return true;
    });
}
