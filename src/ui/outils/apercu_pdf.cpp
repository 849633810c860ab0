/*
 * Opens the preview drawn by PDFium where that library is present, else the one that leans on the
 * desktop's web engine; both run modally.
 */
#include "ui/outils/apercu_pdf.h"

#include "impression/document_pdf.h"
#include "ui/outils/apercu_pdf_dialog.h"
#include "ui/outils/apercu_web_dialog.h"

void apercu_pdf(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre, std::function<void()> imprimer) {
    // The print function must be handed over before ShowModal, which blocks until the window
    // closes.
    const auto montrer = [&](FenetrePdf&& fenetre) {
        fenetre.imprimer_par(std::move(imprimer));
        fenetre.ShowModal();
    };
    if (DocumentPdf::disponible())
        montrer(ApercuPdfDialog(parent, pdf, titre));
    else
        montrer(ApercuWebDialog(parent, pdf, titre));
}
