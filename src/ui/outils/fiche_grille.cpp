#include "ui/outils/fiche_grille.h"

#include "ui/outils/formulaire.h"

#include <numeric>

using ui::MARGE;

namespace {

constexpr int PARTS = 12;
// In pixels at 100 %:
constexpr int ECART = 12;             // between two fields of a row
constexpr int ECART_RANGEES = 2;      // under the line of errors
constexpr int ECART_TITRE = 8;        // under the title of a section
constexpr int ECART_COLONNES = 32;    // between two columns of sections
constexpr int LARGEUR_ETROITE = 440;  // below: twice the parts
constexpr int LARGEUR_COLONNE = 480;  // from there: two columns
constexpr int LARGEUR_MAX = 820;      // of each of two: a longer row is tiring to read

using Place = GrilleFiche::Place;

std::vector<wxRect> disposer(std::vector<Place> places, int largeur, const wxWindow& page);

/// The same with one of them beside all the others; on a narrow page it stands above them.
std::vector<wxRect> disposer_a_cote(std::vector<Place> places, std::size_t celui, int largeur, const wxWindow& page) {
    const wxSize taille = places[celui].taille;
    const int marge = ui::a_l_echelle(page, MARGE), place = taille.x + ui::a_l_echelle(page, ECART);
    const bool etroite = largeur - place < ui::a_l_echelle(page, LARGEUR_ETROITE);
    places.erase(places.begin() + static_cast<std::ptrdiff_t>(celui));
    auto rects = disposer(places, etroite ? largeur : largeur - place, page);
    if (etroite)
        for (wxRect& rect : rects) rect.Offset(0, taille.y + ui::a_l_echelle(page, ECART));
    int droite = 0;
    for (const wxRect& rect : rects) droite = std::max(droite, rect.GetRight());
    const int x = etroite ? marge : std::min(droite + ui::a_l_echelle(page, ECART), largeur - marge - taille.x);
    rects.insert(rects.begin() + static_cast<std::ptrdiff_t>(celui), wxRect({x, marge}, taille));
    return rects;
}

/// Where each goes in a page of this width.
std::vector<wxRect> disposer(std::vector<Place> places, int largeur, const wxWindow& page) {
    if (const auto celui = std::ranges::find_if(places, &Place::a_cote); celui != places.end())
        return disposer_a_cote(places, static_cast<std::size_t>(celui - places.begin()), largeur, page);
    const auto px = [&](int a_100_pour_cent) { return ui::a_l_echelle(page, a_100_pour_cent); };
    const bool deux_colonnes = largeur >= GrilleFiche::largeur_double(page);
    largeur -= 2 * px(MARGE);
    const int colonne = deux_colonnes ? std::min(px(LARGEUR_MAX), (largeur - px(ECART_COLONNES)) / 2) : largeur;
    const auto bord = [&](int part) { return part * (colonne + px(ECART)) / PARTS; };
    for (auto& place : places) {
        place.parts = std::min(PARTS, colonne < px(LARGEUR_ETROITE) ? 2 * place.parts : place.parts);
        while (place.parts < PARTS && bord(place.parts) - px(ECART) < place.taille.x) ++place.parts;
    }

    // Sections, each from y = 0. A row under no title is one.
    struct Section {
        std::size_t debut;
        int hauteur = 0;
    };
    std::vector<Section> sections;
    std::vector<wxRect> rects(places.size());
    bool sous_titre = false;
    for (std::size_t debut = 0, fin; debut < places.size(); debut = fin) {
        sous_titre |= places[debut].titre;
        if (places[debut].titre || !sous_titre) sections.push_back({debut});
        int& y = sections.back().hauteur;
        int libres = PARTS, extensibles = 0;
        bool avec_etiquettes = false;
        for (fin = debut; fin < places.size() && places[fin].parts <= libres; ++fin) {
            libres -= places[fin].parts;
            extensibles += places[fin].extensible;
            avec_etiquettes |= !places[fin].titre && !places[fin].nu;
        }
        int part = 0, bas = y;
        for (std::size_t i = debut; i < fin; ++i) {
            const auto& place = places[i];
            const int en_plus = place.extensible ? libres / extensibles-- : 0;
            libres -= en_plus;
            const int x = bord(part);
            part += place.parts + en_plus;
            const int haut = y + (place.nu && avec_etiquettes ? px(FieldBox::HAUTEUR_ETIQUETTE) : 0);
            const int large = bord(part) - px(ECART) - x;
            const int hauteur = place.champ ? std::max(place.taille.y, place.champ->hauteur_pour(large)) : place.taille.y;
            rects[i] = {x, haut, large, hauteur};
            bas = std::max(bas, haut + hauteur + (place.nu ? px(FieldBox::HAUTEUR_ERREUR) : 0));
        }
        y = bas + px(places[debut].titre ? ECART_TITRE : ECART_RANGEES);
    }

    // One under the other; the second half beside the first where there is room.
    const int total = std::accumulate(sections.begin(), sections.end(), 0, [](int n, const auto& s) { return n + s.hauteur; });
    int x = px(MARGE), y = px(MARGE), avant = 0;
    for (std::size_t s = 0; s < sections.size(); ++s) {
        if (deux_colonnes && s > 0 && x == px(MARGE) && avant + sections[s].hauteur / 2 > total / 2) {
            x += colonne + px(ECART_COLONNES);
            y = px(MARGE);
        }
        const std::size_t fin = s + 1 < sections.size() ? sections[s + 1].debut : places.size();
        for (std::size_t i = sections[s].debut; i < fin; ++i) rects[i].Offset(x, y);
        y += sections[s].hauteur;
        avant += sections[s].hauteur;
    }
    return rects;
}

}  // namespace

int GrilleFiche::largeur_double(const wxWindow& page) {
    return ui::a_l_echelle(page, 2 * (MARGE + LARGEUR_COLONNE) + ECART_COLONNES);
}

void GrilleFiche::poser(wxWindow* fenetre, Place place) {
    // The grid gives the widths: nothing has to be measured for them.
    const auto sans_largeur = [](wxWindow* w) { w->SetMinSize({1, w->GetMinSize().y}); };
    if (place.taille.y) sans_largeur(fenetre);
    if (auto* champ = dynamic_cast<FieldBox*>(fenetre)) {
        std::ranges::for_each(champ->GetChildren(), sans_largeur);
        place.champ = champ;
    }
    places_.push_back(place);
    Add(fenetre);
}

int GrilleFiche::hauteur_pour(const std::vector<Place>& places, int largeur, const wxWindow& page) {
    int bas = 0;
    for (const auto& rect : disposer(places, largeur, page)) bas = std::max(bas, rect.y + rect.height);
    return bas + ui::a_l_echelle(page, MARGE);
}

std::vector<Place> GrilleFiche::places() const {
    std::vector<Place> visibles;
    auto place = places_.begin();
    for (wxSizerItem* item : GetChildren()) {
        if (item->IsShown()) {
            wxSize& taille = visibles.emplace_back(*place).taille;
            if (!taille.y)
                taille = item->CalcMin();
            else if (!place->champ)
                taille.y = std::max(taille.y, item->CalcMin().y);
        }
        ++place;
    }
    return visibles;
}

wxSize GrilleFiche::CalcMin() {
    // Fields shrink. The height depends on the width of the page, never on the scroll bar that it has now: one that came and
    // went with the height that it changes would never rest.
    const int largeur_min = ui::a_l_echelle(page_, 300);
    const wxSize page = page_.GetSize();
    const int sans_barre = hauteur_pour(std::max(largeur_min, page.x));
    if (sans_barre <= page.y) return {largeur_min, sans_barre};
    const int barre = wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, &page_);
    return {largeur_min, std::max(page.y + 1, hauteur_pour(std::max(largeur_min, page.x - barre)))};
}

void GrilleFiche::RepositionChildren(const wxSize&) {
    const auto rects = disposer(places(), m_size.x, page_);
    auto rect = rects.begin();
    for (wxSizerItem* item : GetChildren())
        if (item->IsShown()) {
            item->SetDimension(m_position + rect->GetTopLeft(), rect->GetSize());
            ++rect;
        }
}
