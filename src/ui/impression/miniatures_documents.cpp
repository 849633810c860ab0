/*
 * Draws the layout of a document as a small page. Each zone, given in fractions of the page,
 * becomes a rectangle in fixed coordinates; the articles get a grid, the others a word and a line
 * standing for text. The two colours mark the words and the important frames, so a change of
 * colour needs a new picture.
 */
#include "ui/impression/miniatures_documents.h"

#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"

#include <wx/dcmemory.h>

using modeles_documents::Bloc;

wxBitmap miniature(const wxWindow* fenetre, const modeles_documents::MiseEnPage& mise, const wxColour& primaire,
                   const wxColour& accent, const std::string& document) {
    constexpr int LARGEUR = 112, HAUTEUR = 154;
    const wxColour &TRAIT = ui::C::BORDER, &FOND = ui::C::BG, &TEXTE = ui::C::ICON_MUTED;
    wxBitmap image;
    image.CreateWithDIPSize(wxSize(LARGEUR, HAUTEUR), fenetre->GetDPIScaleFactor());
    wxMemoryDC dc(image);
    dc.SetPen(wxPen(TRAIT));
    dc.SetBrush(*wxWHITE_BRUSH);
    dc.DrawRectangle(0, 0, LARGEUR, HAUTEUR);

    // Looked up by the value of `Bloc`, so the order is that of the enum. The articles leave the
    // loop before the lookup.
    const std::string libelles[] = {tr("Société"), document, tr("Client"), "", tr("Notes"), tr("Total"), tr("Mentions")};
    for (const auto& zone : modeles_documents::zones_miniature(mise)) {
        const auto px = [](double part, int total) { return static_cast<int>(part * total); };
        // A margin of 2 on each side separates neighbours: a zone from 0.5 to the right edge
        // starts at 56 + 2 = 58 and is 56 - 4 = 52 wide. The minimum of 5 keeps a thin zone
        // visible.
        const wxRect r(px(zone.x, LARGEUR) + 2, px(zone.y, HAUTEUR) + 2, std::max(5, px(zone.largeur, LARGEUR) - 4),
                       std::max(5, px(zone.hauteur, HAUTEUR) - 4));
        const bool fort = zone.bloc == Bloc::TOTAUX || zone.bloc == Bloc::DOCUMENT;
        dc.SetPen(wxPen(fort ? accent : TRAIT));
        dc.SetBrush(zone.bloc == Bloc::TOTAUX || zone.bloc == Bloc::CLIENT ? wxBrush(FOND) : *wxWHITE_BRUSH);
        dc.DrawRectangle(r);
        if (zone.bloc == Bloc::ARTICLES) {
            dc.SetPen(wxPen(TRAIT));
            // Multiplies before dividing, so rounding does not add up: a height of 52 gives lines
            // at 10, 20, 31 and 41.
            for (int i = 1; i < 5; ++i) dc.DrawLine(r.x, r.y + r.height * i / 5, r.GetRight(), r.y + r.height * i / 5);
            for (const double part : {0.65, 0.82})
                dc.DrawLine(r.x + px(part, r.width), r.y, r.x + px(part, r.width), r.GetBottom());
            dc.SetPen(wxPen(accent));
            dc.DrawLine(r.x, r.y + 5, r.GetRight() + 1, r.y + 5);
            continue;
        }
        if (r.height < 9) continue;  // too low for a word
        const wxDCClipper bords(dc, r);
        const wxString mot = en_wx(libelles[static_cast<std::size_t>(zone.bloc)]);
        // Stops at the first size that fits the width. If none does, 3.5 remains and the clipper
        // cuts off the end of the word.
        for (const double points : {5.0, 4.5, 4.0, 3.5}) {
            dc.SetFont(ui::font(points, fort ? ui::Poids::BOLD : ui::Poids::SEMIBOLD));
            if (dc.GetTextExtent(mot).x <= r.width - 3) break;
        }
        dc.SetTextForeground(primaire);
        dc.DrawText(mot, r.x + 2, r.y + 1);
        if (r.height > 14) {
            dc.SetPen(wxPen(TEXTE));
            dc.DrawLine(r.x + 3, r.GetBottom() - 4, r.x + std::max(4, px(0.72, r.width)), r.GetBottom() - 4);
        }
    }
    return image;
}
