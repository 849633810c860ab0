#pragma once
// The preview of a PDF, rendered by PDFium: exactly what a client receives. `apercu_pdf.h` opens it.

#include "ui/outils/fenetre_pdf.h"
#include "ui/outils/vue_pages.h"

class ApercuPdfDialog : public FenetrePdf {
public:
    /// Reads the whole file. Throws when it is no PDF.
    ApercuPdfDialog(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre);

private:
    void imprimer() override;
    wxWindow* creer_barre();
    void tourner(int pages);
    void maj_barre();
    void on_touche(wxKeyEvent& e);

    std::string titre_;
    DocumentPdf document_;
    VuePages* vue_;
    ui::Button *precedente_, *suivante_;
    ui::StaticText *page_, *zoom_;
};
