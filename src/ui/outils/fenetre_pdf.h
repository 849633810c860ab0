#pragma once
// The window around a PDF, however it is shown: its buttons, and saving a copy.

#include "ui/outils/ecran.h"
#include "ui/outils/widgets.h"

#include <filesystem>

class FenetrePdf : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    const std::filesystem::path& pdf() const { return pdf_; }
    /// Its paper comes out of a printer that the system doesn't know: `imprimer` sends it there.
    void imprimer_par(ui::Action imprimer) { autrement_ = std::move(imprimer); }

protected:
    FenetrePdf(wxWindow* parent, std::filesystem::path pdf, std::string_view titre);

    /// Lays the window out: a bar (or none), the pages, and the buttons.
    void disposer(wxWindow* barre, wxWindow* pages);
    virtual void imprimer() = 0;
    void sur_imprimer() { autrement_ ? autrement_() : imprimer(); }

private:
    void enregistrer();

    std::filesystem::path pdf_;
    ui::Action autrement_;
};
