// Lists on paper and their preview, on a real display.

#include "base/fichiers.h"
#include "impression/document_pdf_generator.h"
#include "impression/etiquettes_pdf.h"
#include "impression/modele_document_pdf.h"
#include "impression/rapport_pdf_generator.h"
#include "mesure.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/application.h"
#include "ui/outils/ecran.h"
#include "ui/outils/vue_pages.h"

#include <wx/dialog.h>

namespace {

// Each row has six cells, in the order of the six columns: row 7 starts with `CL7` and ends with
// `7 000`.
Tableau dix_mille_clients() {
    Tableau tableau{.titre = "Liste des clients",
                    .colonnes = {{"Code", 100},
                                 {"Raison sociale", 240},
                                 {"Ville", 120},
                                 {"Téléphone", 120},
                                 {"Client depuis", 110},
                                 {"Plafond", 110, Alignement::DROITE}}};
    for (int i = 1; i <= 10'000; ++i) {
        const std::string n = std::to_string(i);
        tableau.lignes.push_back({"CL" + n, "Société Générale de Distribution Alimentaire " + n, "Port-Gentil", "06 20 " + n,
                                  "15/02/2024", n + " 000"});
    }
    return tableau;
}

DocumentImprime facture_de_24_lignes() {
    DocumentImprime facture{.titre = "FACTURE DE VENTE", .numero = "FAV-2026-000001", .tiers_nom = "Établissements Binta"};
    for (int i = 1; i <= 24; ++i) {
        // The reference is used up before the next emplace_back, which may move the lines and
        // leave it dangling.
        LigneImprimee& ligne = facture.lignes.emplace_back();
        ligne.reference = "ART-" + std::to_string(i);
        ligne.designation = "Ramette de papier A4 80 g " + std::to_string(i);
        ligne.pu_ht = 3500;
    }
    return facture;
}

/// Closes the preview as soon as a page has been drawn.
void fermer_apres_la_premiere_page(wxDialog* apercu) {
    apercu->Bind(wxEVT_IDLE, [apercu](wxIdleEvent& e) {
        for (wxWindow* enfant : apercu->GetChildren())
            if (auto* vue = dynamic_cast<VuePages*>(enfant); vue && vue->dessinee()) apercu->EndModal(wxID_CANCEL);
        // Asks for another idle event: without it, a window left alone might get no more of them,
        // and the test above would not run again once the page is drawn.
        e.RequestMore();
    });
}

}  // namespace

int main(int argc, char** argv) {
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    const Tableau tableau = dix_mille_clients();
    const fichiers::DossierTemporaire dossier("vnl_mesure_");
    // One path for all: each generator writes over the last, and the previews at the end show the
    // labels.
    const auto pdf = dossier / "liste.pdf";
    figure("rapport_10000", duree([&] { RapportPDFGenerator(pdf, tableau).generate(); }), "s");

    const DocumentImprime facture = facture_de_24_lignes();
    double pire = duree([&] { DocumentPDFGenerator(pdf, facture).generate(); });
    // Starts from the generator above and keeps the largest median: 20, 35 and 30 ms would print
    // 35.
    for (const auto& mise : modeles_documents::mises_en_page())
        pire = std::max(pire, duree([&] { modele_document_pdf::generer(pdf, facture, {.mise_en_page = mise.cle}); }));
    figure("facture_24_lignes", pire * 1000, "ms");  // in the slowest layout
    // One article asked for in a thousand copies, so a single entry makes the whole run of labels.
    const ArticleEtiquette article{.code = "A1", .designation = "Ramette", .code_barre = "2000000000015", .copies = 1000};
    const OptionsEtiquettes completes{
        .type_code_barres = "EAN13", .complete = true, .entete = {.zones = {{{}, {OptionsEtiquettes::LIBELLE}, {}}}}};
    figure("etiquettes_1000", duree([&] { generer_pdf_etiquettes(pdf, {article}, completes); }), "s");

    // Set before the first preview: without it, a modal window would wait for a user to close it,
    // and the measure with it.
    ecran::a_chaque_modale(fermer_apres_la_premiere_page);
    // The first one also loads what renders pages.
    figure("premiere_vue", une_duree([&] { apercu_pdf(nullptr, pdf); }) * 1000, "ms");
    figure("vue_suivante", duree([&] { apercu_pdf(nullptr, pdf); }) * 1000, "ms");
    return 0;
}
