#pragma once
// The preview on a station without PDFium: the desktop's web engine shows the file, the system's command prints it.

#include "ui/outils/fenetre_pdf.h"

class ApercuWebDialog : public FenetrePdf {
public:
    ApercuWebDialog(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre);

private:
    void imprimer() override;
};
