#include "ui/caisse/ticket_thermique.h"

#include "ui/outils/textes_wx.h"
#include "utils/sens_lecture.h"

#include <wx/dcmemory.h>
#include <wx/image.h>

namespace {

/// What begins in Arabic is read from right to left, with the codes and numbers that it holds.
wxString a_ecrire(const std::string& texte) {
    return en_wx(sens_lecture::sens(texte) == sens_lecture::DE_DROITE ? sens_lecture::ordonner_de_droite(texte) : texte);
}

std::string dessiner(const escpos::Dessin& dessin) {
    const int largeur = static_cast<int>(dessin.largeur), hauteur = static_cast<int>(dessin.hauteur);
    wxBitmap image(largeur, hauteur, 24);
    wxMemoryDC dc(image);
    dc.SetBackground(*wxWHITE_BRUSH);
    dc.Clear();
    dc.SetTextForeground(*wxBLACK);
    // As wide as the letters of the printer, so that amounts stand under one another.
    const wxFont lettres(wxFontInfo(wxSize(0, 24)).Family(wxFONTFAMILY_TELETYPE).Bold(dessin.gras));
    const auto ecrire = [&](const std::string& texte, int debut, int fin, auto place) {
        const wxString mots = a_ecrire(texte);
        dc.SetFont(lettres);
        if (const int prise = dc.GetTextExtent(mots).x; prise > fin - debut)
            dc.SetFont(lettres.Scaled(static_cast<float>(fin - debut) / static_cast<float>(prise)));
        const wxSize taille = dc.GetTextExtent(mots);
        dc.DrawText(mots, place(debut, fin - taille.x), (hauteur - taille.y) / 2);
        return taille.x;
    };
    const auto a_gauche = [](int debut, int) { return debut; };
    const auto a_droite = [](int, int fin) { return fin; };
    const auto au_milieu = [](int debut, int fin) { return (debut + fin) / 2; };
    const int retrait = static_cast<int>(dessin.retrait);
    if (dessin.centre) {
        ecrire(dessin.gauche, 0, largeur, au_milieu);
    } else {
        const int valeur = dessin.droite.empty() ? 0 : ecrire(dessin.droite, 0, largeur, a_droite);
        ecrire(dessin.gauche, retrait, largeur - valeur, a_gauche);
    }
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
