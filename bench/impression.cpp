// Lists on paper and their preview, on a real display.

#include "base/fichiers.h"
#include "impression/rapport_pdf_generator.h"
#include "mesure.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/application.h"
#include "ui/outils/ecran.h"
#include "ui/outils/vue_pages.h"

#include <wx/dialog.h>

namespace {

TableauImprime dix_mille_clients() {
    TableauImprime tableau{.titre = "Liste des clients",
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

/// Closes the preview as soon as a page has been drawn.
void fermer_apres_la_premiere_page(wxDialog* apercu) {
    apercu->Bind(wxEVT_IDLE, [apercu](wxIdleEvent& e) {
        for (wxWindow* enfant : apercu->GetChildren())
            if (auto* vue = dynamic_cast<VuePages*>(enfant); vue && vue->dessinee()) apercu->EndModal(wxID_CANCEL);
        e.RequestMore();
    });
}

}  // namespace

int main(int argc, char** argv) {
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    const TableauImprime tableau = dix_mille_clients();
    const fichiers::DossierTemporaire dossier("vnl_mesure_");
    const auto pdf = dossier / "liste.pdf";
    figure("rapport_10000", duree([&] { RapportPDFGenerator(pdf, tableau).generate(); }), "s");

    ecran::a_chaque_modale(fermer_apres_la_premiere_page);
    // The first one also loads what renders pages.
    figure("premiere_vue", une_duree([&] { apercu_pdf(nullptr, pdf); }) * 1000, "ms");
    figure("vue_suivante", duree([&] { apercu_pdf(nullptr, pdf); }) * 1000, "ms");
    return 0;
}
