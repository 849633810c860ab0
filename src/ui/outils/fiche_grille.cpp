#include "ui/outils/fiche_grille.h"

#include "ui/outils/formulaire.h"

#include <numeric>
#include <span>

using ui::MARGE;

namespace {

constexpr int PARTS = 12;
// In pixels at 100 %:
constexpr int ECART = 12;             // between two fields of a row
constexpr int ECART_RANGEES = 4;      // under the line of errors
constexpr int ECART_TITRE = 8;        // under the title of a section
constexpr int ECART_COLONNES = 32;    // between two columns of sections
constexpr int LARGEUR_ETROITE = 440;  // below: twice the parts
constexpr int LARGEUR_COLONNE = 480;  // from there: two columns
constexpr int LARGEUR_MAX = 820;      // a longer row is tiring to read

}  // namespace

int GrilleFiche::largeur_double(const wxWindow& page) {
    return page.FromDIP(2 * (MARGE + LARGEUR_COLONNE) + ECART_COLONNES);
}

void GrilleFiche::poser(wxWindow* fenetre, Place place) {
    places_.push_back(place);
    Add(fenetre);
}

/// Sets out the row that begins at `debut`, and gives the place of the next one.
int GrilleFiche::finir_rangee(std::vector<Case>& cases, std::size_t debut, int colonne, int y) const {
    const auto rangee = std::span(cases).subspan(debut);
    int libres = PARTS, extensibles = 0;
    bool avec_etiquettes = false;
    for (const auto& c : rangee) {
        libres -= c.place.parts;
        extensibles += c.place.extensible;
        avec_etiquettes |= !c.place.titre && !c.place.nu;
    }
    const int ecart = page_.FromDIP(ECART);
    int part = 0, bas = y;
    for (auto& [item, place, rect] : rangee) {
        int parts = place.parts;
        if (place.extensible) {
            parts += libres / extensibles;
            libres -= libres / extensibles--;
        }
        const int x = part * (colonne + ecart) / PARTS;
        part += parts;
        const int haut = place.nu && avec_etiquettes ? page_.FromDIP(FieldBox::HAUTEUR_ETIQUETTE) : 0;
        rect = {x, y + haut, part * (colonne + ecart) / PARTS - ecart - x, item->CalcMin().y};
        bas = std::max(bas, rect.y + rect.height + (place.nu ? page_.FromDIP(FieldBox::HAUTEUR_ERREUR) : 0));
    }
    return bas + page_.FromDIP(rangee.front().place.titre ? ECART_TITRE : ECART_RANGEES);
}

std::vector<GrilleFiche::Case> GrilleFiche::disposer(int largeur) const {
    const bool double_colonne = largeur >= largeur_double(page_);
    const int marge = page_.FromDIP(MARGE), ecart_colonnes = page_.FromDIP(ECART_COLONNES);
    largeur -= 2 * marge;
    const int colonne = std::min(page_.FromDIP(LARGEUR_MAX), double_colonne ? (largeur - ecart_colonnes) / 2 : largeur);
    const int facteur = colonne < page_.FromDIP(LARGEUR_ETROITE) ? 2 : 1;

    // Sections, each from y = 0. On a page without titles every row is one.
    const bool avec_titres = std::ranges::any_of(places_, &Place::titre);
    std::vector<Case> cases;
    std::vector<Bloc> blocs;
    std::size_t rangee = 0;
    int prises = 0;
    const auto finir = [&] {
        if (rangee < cases.size()) blocs.back().hauteur = finir_rangee(cases, rangee, colonne, blocs.back().hauteur);
        rangee = cases.size();
        prises = 0;
    };
    auto suivante = places_.begin();
    for (wxSizerItem* item : GetChildren()) {
        Place place = *suivante++;
        if (!item->IsShown()) continue;
        place.parts = std::min(PARTS, place.parts * facteur);
        // A text beside a box is never cut.
        const int voulue = place.nu ? item->CalcMin().x + page_.FromDIP(ECART) : 0;
        while (place.parts < PARTS && place.parts * (colonne + page_.FromDIP(ECART)) / PARTS < voulue) ++place.parts;
        if (prises + place.parts > PARTS) finir();
        if (place.titre || blocs.empty() || (!avec_titres && prises == 0)) blocs.push_back({cases.size()});
        cases.push_back({item, place});
        prises += place.parts;
    }
    finir();

    // One under the other; the second half beside the first where there is room.
    const int total = std::accumulate(blocs.begin(), blocs.end(), 0, [](int n, const Bloc& b) { return n + b.hauteur; });
    int x = marge, y = marge;
    for (std::size_t b = 0; b < blocs.size(); ++b) {
        if (double_colonne && x == marge && b > 0 && y - marge + blocs[b].hauteur / 2 > total / 2) {
            x += colonne + ecart_colonnes;
            y = marge;
        }
        const std::size_t fin = b + 1 < blocs.size() ? blocs[b + 1].debut : cases.size();
        for (std::size_t i = blocs[b].debut; i < fin; ++i) cases[i].rect.Offset(x, y);
        y += blocs[b].hauteur;
    }
    return cases;
}

int GrilleFiche::hauteur_pour(int largeur) const {
    int bas = 0;
    for (const auto& c : disposer(largeur)) bas = std::max(bas, c.rect.y + c.rect.height);
    return bas + page_.FromDIP(MARGE);
}

wxSize GrilleFiche::CalcMin() {
    // Fields shrink; the height depends on the width that the page has now.
    const int largeur_min = page_.FromDIP(300);
    return {largeur_min, hauteur_pour(std::max(largeur_min, page_.GetClientSize().x))};
}

void GrilleFiche::RepositionChildren(const wxSize&) {
    for (const auto& c : disposer(m_size.x)) c.item->SetDimension(m_position + c.rect.GetTopLeft(), c.rect.GetSize());
}
