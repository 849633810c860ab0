#include "ui/caisse/ticket_thermique.h"

#include "base/textes.h"
#include "ui/outils/textes_wx.h"
#include "utils/sens_lecture.h"

#include <wx/dcmemory.h>
#include <wx/fontenum.h>
#include <wx/image.h>

namespace {

constexpr int COLONNE = 12;  // the dots of a letter

/// What stands one after the other from left to right. A text that begins in Arabic is read from its right, but for the codes and
/// amounts in it; systems differ in how they order these.
std::vector<wxString> ordonner(const std::string& texte) {
    if (sens_lecture::sens(texte) != sens_lecture::DE_DROITE) return {en_wx(texte)};
    const std::u32string lu = en_points(texte);
    std::vector<wxString> morceaux;
    for (std::size_t i = 0, fin; i < lu.size(); i = fin) {
        fin = sens_lecture::fin_de_gauche(lu, i);
        if (fin == i) fin = lu[i] == ' ' ? i + 1 : std::min(lu.find(U' ', i), lu.size());
        morceaux.insert(morceaux.begin(), en_wx(en_utf8(std::u32string_view(lu).substr(i, fin - i))));
    }
    return morceaux;
}

/// As wide as the letters of the printer, so that amounts stand under one another.
wxFont lettres(wxDC& dc, [[maybe_unused]] const std::string& texte, bool gras) {
    wxFontInfo info(wxSize(0, 2 * COLONNE));
    info.Family(wxFONTFAMILY_TELETYPE).Bold(gras);
#ifdef __WXMSW__
    // Windows looks up Chinese letters nowhere else.
    static const wxString CHINOISE = wxFontEnumerator::IsValidFacename(L"Microsoft YaHei") ? L"Microsoft YaHei" : L"SimSun";
    if (std::ranges::any_of(en_points(texte), [](char32_t c) { return c >= 0x2E80 && c < 0xFE00; })) info.FaceName(CHINOISE);
#endif
    const wxFont police(info);
    dc.SetFont(police);
    return police.Scaled(static_cast<float>(10 * COLONNE) / static_cast<float>(dc.GetTextExtent(L"0000000000").x));
}

std::string dessiner(const escpos::Dessin& dessin) {
    const int largeur = static_cast<int>(dessin.largeur), hauteur = static_cast<int>(dessin.hauteur);
    wxBitmap image(largeur, hauteur, 24);
    wxMemoryDC dc(image);
    dc.SetBackground(*wxWHITE_BRUSH);
    dc.Clear();
    dc.SetTextForeground(*wxBLACK);
    const wxFont police = lettres(dc, dessin.gauche + dessin.droite, dessin.gras);
    /// Gives how wide the text is; what is too wide is written smaller.
    const auto ecrire = [&](const std::string& texte, int debut, int place, double part) {
        const auto morceaux = ordonner(texte);
        const auto mesurer = [&] {
            int prise = 0;
            for (const wxString& m : morceaux) prise += dc.GetTextExtent(m).x;
            return prise;
        };
        dc.SetFont(police);
        if (const int prise = mesurer(); prise > place)
            dc.SetFont(police.Scaled(static_cast<float>(place) / static_cast<float>(prise)));
        const int prise = mesurer();
        int x = debut + static_cast<int>((place - prise) * part);
        for (const wxString& m : morceaux) {
            const wxSize taille = dc.GetTextExtent(m);
            dc.DrawText(m, x, (hauteur - taille.y) / 2);
            x += taille.x;
        }
        return prise;
    };
    const int retrait = static_cast<int>(dessin.retrait);
    const int valeur = dessin.droite.empty() ? 0 : ecrire(dessin.droite, 0, largeur, 1) + COLONNE;
    ecrire(dessin.gauche, retrait, largeur - valeur - retrait, dessin.centre ? 0.5 : 0);
    dc.SelectObject(wxNullBitmap);

    constexpr int ENCRE = 160;  // thin strokes stay whole
    const wxImage points = image.ConvertToImage();
    std::string octets(dessin.octets * dessin.hauteur, '\0');
    for (int y = 0; y < hauteur; ++y)
        for (int x = 0; x < largeur; ++x)
            if (points.GetGreen(x, y) < ENCRE)
                octets[static_cast<std::size_t>(y) * dessin.octets + static_cast<std::size_t>(x / 8)] |=
                    static_cast<char>(0x80 >> x % 8);
    return octets;
}

}  // namespace

std::string ticket_thermique::composer(const Rouleau& rouleau, const escpos::Papier& papier) {
    return escpos::rendre(rouleau, papier, dessiner);
}
