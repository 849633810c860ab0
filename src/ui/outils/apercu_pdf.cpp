#include "ui/outils/apercu_pdf.h"

#include "impression/document_pdf.h"
#include "ui/outils/apercu_pdf_dialog.h"
#include "ui/outils/apercu_web_dialog.h"

void apercu_pdf(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre) {
    if (DocumentPdf::disponible())
        ApercuPdfDialog(parent, pdf, titre).ShowModal();
    else
        ApercuWebDialog(parent, pdf, titre).ShowModal();
}
