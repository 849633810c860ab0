/*
 * Shows a PDF, read whole into memory, under a bar that turns pages and changes the zoom. Buttons
 * and keys act on the view alone; maj_barre, the callback given to the view, then rewrites the bar
 * from the view's own page and zoom, so neither is kept twice. Printing takes the same document
 * from memory.
 */
#include "ui/outils/apercu_pdf_dialog.h"

#include "base/fichiers.h"
#include "ui/outils/pdf_printout.h"
#include "utils/langues.h"

using ui::ECART, ui::MARGE;

// A file that can't be read becomes an empty text, so DocumentPdf gets to judge it like any other
// content.
ApercuPdfDialog::ApercuPdfDialog(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre)
    : FenetrePdf(parent, pdf, titre),
      titre_(titre),
      document_(fichiers::lire(pdf).value_or("")) {
    // The bar comes before the view, because maj_barre writes into the labels and buttons made
    // here.
    wxWindow* barre = creer_barre();
    vue_ = new VuePages(this, document_, [this] { maj_barre(); });
    disposer(barre, vue_);
    Bind(wxEVT_CHAR_HOOK, &ApercuPdfDialog::on_touche, this);
    // Fitting to the width needs the final size of the view, hence the wait. The first zoom never
    // exceeds 1: a fit of 1.4 gives 100 %, one of 0.7 gives 70 %. Queued on the view itself, the
    // call is dropped if the view goes first.
    vue_->CallAfter([vue = vue_] { vue->definir_zoom(std::min(1.0, vue->zoom_largeur())); });
}

wxWindow* ApercuPdfDialog::creer_barre() {
    auto* barre = new ui::Panel(this);
    barre->SetBackgroundColour(ui::C::SURFACE);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](auto* element, int ecart) {
        rangee->Add(element, 0, wxALIGN_CENTRE_VERTICAL);
        rangee->AddSpacer(FromDIP(ecart));
        return element;
    };
    const auto icone = [&](const char* bulle, const char* nom, ui::Action action) {
        return new ui::Button(barre, bulle, {.action = std::move(action), .icone = nom});
    };
    const auto bouton = [&](const char* libelle, const char* bulle, ui::Action action) {
        auto* b = new ui::Button(barre, libelle, std::move(action));
        b->SetToolTip(bulle);
        return b;
    };
    precedente_ = poser(icone("Page précédente", "previous", [this] { tourner(-1); }), ECART);
    page_ = poser(new ui::StaticText(barre, "", ui::font(9)), ECART);
    suivante_ = poser(icone("Page suivante", "next", [this] { tourner(1); }), 3 * ECART);
    poser(icone("Réduire", "less", [this] { vue_->definir_zoom(vue_->zoom() / VuePages::ZOOM_PAS); }), ECART / 2);
    zoom_ = poser(new ui::StaticText(barre, "100 %", ui::font(9), ui::C::TEXT, wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE),
                  ECART / 2);
    // A fixed width keeps the buttons after it in place when "90 %" becomes "100 %".
    zoom_->SetMinSize(FromDIP(wxSize(56, -1)));
    poser(icone("Agrandir", "new", [this] { vue_->definir_zoom(vue_->zoom() * VuePages::ZOOM_PAS); }), ECART);
    poser(bouton("Pleine largeur", "Ajuster la page à la largeur de la fenêtre",
                 [this] { vue_->definir_zoom(vue_->zoom_largeur()); }),
          ECART / 2);
    poser(bouton("100 %", "Taille réelle", [this] { vue_->definir_zoom(1); }), 0);

    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(rangee, 0, wxALL, FromDIP(ECART));
    sizer->Add(new ui::Divider(barre), 0, wxEXPAND);
    barre->SetSizer(sizer);
    return barre;
}

void ApercuPdfDialog::tourner(int pages) {
    vue_->aller_page(vue_->page_courante() + pages);
}

// Pages count from 0 in the view and from 1 on screen: page 0 of 3 reads "Page 1 / 3" with
// "previous" disabled, and page 2 disables "next".
void ApercuPdfDialog::maj_barre() {
    const int page = vue_->page_courante(), total = document_.nb_pages();
    page_->SetLabelText(tr("Page {page} / {total}", {{"page", page + 1}, {"total", total}}));
    zoom_->SetLabelText(std::to_string(std::lround(vue_->zoom() * 100)) + " %");
    precedente_->Enable(page > 0);
    suivante_->Enable(page < total - 1);
    page_->GetParent()->Layout();
    page_->GetParent()->Refresh();  // what has moved may have kept a piece of its neighbour
}

// Comes before the focused widget sees the key. A page key scrolls from here only when the view
// lacks the focus; otherwise Skip lets the view handle it. In Scroll, -1 leaves a direction alone,
// so the upper bound is held at 0 and not below.
void ApercuPdfDialog::on_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    const int pas = touche == WXK_PAGEDOWN || touche == WXK_NUMPAD_PAGEDOWN ? 1
                    : touche == WXK_PAGEUP || touche == WXK_NUMPAD_PAGEUP   ? -1
                                                                            : 0;
    if (e.ControlDown() && touche == 'P')
        sur_imprimer();
    else if (e.ControlDown() && pas)
        tourner(pas);
    else if (pas && !vue_->HasFocus())
        vue_->Scroll(-1, std::max(0, vue_->GetViewStart().y + pas * vue_->GetScrollPageSize(wxVERTICAL)));
    else
        e.Skip();
}

void ApercuPdfDialog::imprimer() {
    PdfPrintout::imprimer(this, document_, titre_);
}
