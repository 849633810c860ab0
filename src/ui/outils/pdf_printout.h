#pragma once
// Pages of a PDF sent to a printer, at their real size.

#include "impression/document_pdf.h"

#include <wx/print.h>
#include <exception>
#include <string>

class PdfPrintout : public wxPrintout {
public:
    /// Lets the user choose the printer, the pages and their number, and prints. True when a job was sent; a failure
    /// has been told to the user. The choices serve the next time.
    static bool imprimer(wxWindow* parent, const DocumentPdf& document, const std::string& titre);

    PdfPrintout(const DocumentPdf& document, const std::string& titre);

    bool HasPage(int page) override { return page >= 1 && page <= document_.nb_pages(); }
    void GetPageInfo(int* premiere, int* derniere, int* de, int* a) override;
    bool OnPrintPage(int page) override;

private:
    const DocumentPdf& document_;
};
