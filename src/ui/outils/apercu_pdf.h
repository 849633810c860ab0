#pragma once
// Any PDF on screen, with zoom, printing and a copy to keep. What a screen made for it alone lives as long as the window:
//
//     const fichiers::DossierTemporaire dossier("vnl_recu_");
//     const auto pdf = dossier / (fichiers::en_nom(numero) + ".pdf");  // the name under which a copy is proposed
//     RecuPDFGenerator(pdf, recu).generate();
//     apercu_pdf(this, pdf, tr("Reçu {numero}", {{"numero", numero}}));

#include <filesystem>
#include <functional>
#include <string_view>

class wxWindow;

/// Returns once the user has closed the window. Throws when the file can't be read as a PDF. `imprimer` replaces the printers of
/// the system.
void apercu_pdf(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre = "Aperçu du document",
                std::function<void()> imprimer = {});
