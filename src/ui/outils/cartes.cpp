/*
 * Draws the cards, badges and totals that screens are made of, and loads the product's images.
 * Most of these widgets paint themselves: they measure text, choose a size that fits, then draw,
 * and mesurer also leaves its font set on the context, so the order of measuring and drawing
 * matters. Setters store the new values and ask for a repaint; those of the badge and the total
 * also adjust the minimum size. Cards keep room for their shadow inside their own window, which
 * each height calculation must count.
 */
#include "ui/outils/cartes.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "ui/outils/application.h"
#include "ui/outils/icons.h"
#include "utils/langues.h"

#include <wx/generic/statbmpg.h>
#include <wx/log.h>

namespace ui {

using vn_theme::mesurer, vn_theme::Taille;

namespace {

// Room that a card leaves for its shadow.
constexpr int OMBRE_COTE = 9, OMBRE_HAUT = 2, OMBRE_BAS = 20;
// Under this height a KpiCard drops its frame, its shadow and its detail line.
constexpr int HAUTEUR_BASSE = 60;
constexpr int MARGE_CARTE = 12;  // above and below the text of a card that acts
constexpr int ECART_TOTAL = 12;  // between the label and the amount of a total

/// The largest of the sizes at which the text fits, in black; the last one when none does.
Taille choisir_taille(wxGraphicsContext& gc, const std::string& texte, std::initializer_list<int> points, double place,
                      const wxColour& couleur) {
    Taille t;
    // Sizes must go from large to small. With widths of 140, 120 and 100 for a place of 110, the
    // third is taken. The size returned is also the last one measured, so its font is the one set
    // on the context and the caller can draw at once.
    for (const int p : points)
        if (t = mesurer(gc, texte, black(p), couleur); t.l <= place) break;
    return t;
}

/// "2 480 000 FCFA": the number and its unit. A text of another shape is all number.
std::pair<std::string, std::string> separer_unite(const std::string& valeur) {
    // Looks for the last blank from the end, byte by byte, as a blank may take several bytes. In
    // "2 480 000 FCFA" with plain spaces it stops at 9, leaving "2 480 000" and "FCFA".
    for (std::size_t i = valeur.size(); i-- > 0;) {
        const std::string_view reste = std::string_view(valeur).substr(i);
        const std::size_t blanc = longueur_blanc(reste);
        if (!blanc) continue;
        const std::string unite(reste.substr(blanc));
        // Text whose lower and upper case differ contains letters. "12 000" ends in "000", which
        // has none, so it stays whole.
        const bool lettres =
            !unite.empty() && minuscules(unite) != majuscules(unite) && unite.find_first_of("0123456789%") == unite.npos;
        const std::string nombre = valeur.substr(0, i);  // "Akanda Solutions 108 Ets" is a name
        // Testing i first keeps back() away from an empty string when the value begins with its
        // only blank.
        if (i && nombre.back() >= '0' && nombre.back() <= '9' && lettres && minuscules(nombre) == majuscules(nombre))
            return {nombre, unite};
        break;
    }
    return {valeur, {}};
}

/// "Informatique et bur… (22,9 %)": the figure that follows a name stays whole.
std::string abreger_nom(wxGraphicsContext& gc, const std::string& texte, const wxFont& police, double place) {
    const auto parenthese = texte.ends_with(')') ? texte.rfind(" (") : texte.npos;
    if (parenthese == texte.npos) return vn_theme::abreger(gc, texte, police, place);
    const std::string chiffre = texte.substr(parenthese);
    // Only the name is shortened, in the place left once the figure has its full width.
    return vn_theme::abreger(gc, texte.substr(0, parenthese), police, place - mesurer(gc, chiffre, police, C::TEXT).l) + chiffre;
}

void carte(vn_theme::Contexte& p, const wxWindow& fenetre) {
    const double x = ui::a_l_echelle(fenetre, OMBRE_COTE), y = ui::a_l_echelle(fenetre, OMBRE_HAUT);
    // The shadow takes its room from the window: at 100 %, 200 by 112 leaves a card of 182 by 90,
    // placed at 9, 2.
    vn_theme::card(*p.gc, x, y, p.largeur - 2 * x, p.hauteur - y - ui::a_l_echelle(fenetre, OMBRE_BAS),
                   ui::a_l_echelle(fenetre, vn_theme::RADIUS_CARD));
}

}  // namespace

// Acts as a button though it is a drawn panel: mouse, keys and a wxEVT_BUTTON sent to it all run
// the same action. wxWANTS_CHARS brings it Enter and Tab, which a dialog would otherwise keep for
// itself.
CarteAction::CarteAction(wxWindow* parent, std::string titre, std::string phrase, Action action, Options options)
    : Traduit(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxWANTS_CHARS | wxBORDER_NONE),
      titre_(std::move(titre)),
      phrase_(std::move(phrase)),
      action_(std::move(action)),
      options_(std::move(options)) {
    SetLabel(std::string_view(titre_));
    SetCursor(wxCursor(wxCURSOR_HAND));
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { composer(*p.gc, p.largeur, &p); });
    const auto survoler = [this](bool dessus) { survolee_ = dessus, Refresh(); };
    Bind(wxEVT_ENTER_WINDOW, [=](wxMouseEvent&) { survoler(true); });
    Bind(wxEVT_LEAVE_WINDOW, [=](wxMouseEvent&) { survoler(false); });
    Bind(wxEVT_LEFT_UP, [=, this](wxMouseEvent&) {
        survoler(false);  // a window that opens over it keeps the mouse's leaving to itself
        action_();
    });
    Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { action_(); });
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        switch (e.GetKeyCode()) {
            case WXK_RETURN:
            case WXK_NUMPAD_ENTER:
            case WXK_SPACE: action_(); break;
            // Having asked for Tab, the card must move the focus on by itself, or the keyboard
            // would be stuck here.
            case WXK_TAB: Navigate(e.ShiftDown() ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward); break;
            default: e.Skip();
        }
    });
    // The focus ring is part of the drawing, so gaining or losing the focus needs a repaint.
    for (const auto& evenement : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
        Bind(evenement, [this](wxFocusEvent& e) { Refresh(), e.Skip(); });
}

// Runs composer without a drawing context to wrap the phrase at this width, then adds what
// surrounds the text: at 100 %, 24 for a flat card, 46 for one with a shadow.
int CarteAction::hauteur(int largeur) {
    wxClientDC dc(this);
    const std::unique_ptr<wxGraphicsContext> gc(wxGraphicsContext::Create(dc));
    return static_cast<int>(composer(*gc, largeur, nullptr)) +
           FromDIP(2 * MARGE_CARTE + (options_.plate ? 0 : OMBRE_HAUT + OMBRE_BAS));
}

// Measures when p is null and draws otherwise, with one layout for both, so that hauteur and the
// painting can't disagree. Returns the height of the text alone, without margins or shadow.
double CarteAction::composer(wxGraphicsContext& gc, double largeur, const vn_theme::Contexte* p) const {
    const bool pleine = options_.principale, plate = options_.plate;
    const double cote = plate ? 0 : FromDIP(OMBRE_COTE), haut = plate ? 0 : FromDIP(OMBRE_HAUT),
                 bas = plate ? 0 : FromDIP(OMBRE_BAS);
    if (p) {
        const wxRect2DDouble carte(cote, haut, largeur - 2 * cote, p->hauteur - haut - bas);
        const double rayon = FromDIP(vn_theme::RADIUS_CARD);
        const wxColour& fond = pleine ? (survolee_ ? C::ACCENT_HOVER : C::ACCENT) : plate && survolee_ ? C::BG : C::SURFACE;
        if (!plate) vn_theme::shadow(gc, carte.m_x, carte.m_y, carte.m_width, carte.m_height, rayon);
        if (plate && !pleine) {
            // The border is a full shape in its colour, covered by another one pixel smaller on
            // each side.
            vn_theme::rounded(gc, carte.m_x, carte.m_y, carte.m_width, carte.m_height, rayon, survolee_ ? C::ACCENT : C::BORDER);
            vn_theme::rounded(gc, carte.m_x + 1, carte.m_y + 1, carte.m_width - 2, carte.m_height - 2, rayon - 1, fond);
        } else {
            vn_theme::rounded(gc, carte.m_x, carte.m_y, carte.m_width, carte.m_height, rayon, fond);
        }
        if (HasFocus() && au_clavier()) vn_theme::anneau(gc, carte, rayon, pleine);
    }
    double x = cote + FromDIP(MARGE);
    if (!options_.icone.empty()) {
        const double taille = FromDIP(20);
        // Centred on the card, not on the window: 100 high with 2 above and 20 below, the icon
        // starts at (100 + 2 - 20 - 20) / 2 = 31, and its middle is at 41, as is the card's.
        if (p)
            p->gc->DrawBitmap(get_icon(options_.icone, 20, pleine ? C::ACCENT_TEXT : C::ACCENT).GetBitmapFor(this),
                              p->x(x, taille), (p->hauteur + haut - bas - taille) / 2, taille, taille);
        // Also done when only measuring: the icon narrows the place for the phrase and may add
        // lines to it.
        x += taille + FromDIP(MARGE - 2);
    }
    const double debut = haut + FromDIP(MARGE_CARTE);
    double y = debut;
    // y moves on whether or not the text is drawn; the measuring pass depends on that.
    const auto ecrire = [&](const std::string& texte, const wxFont& police, const wxColour& couleur) {
        const Taille t = mesurer(gc, texte, police, couleur);
        if (p) gc.DrawText(a_lire(texte), p->x(x, t.l), y);
        y += t.h + FromDIP(2);
    };
    ecrire(tr_libelle(titre_), bold(12), pleine ? C::ACCENT_TEXT : survolee_ ? C::ACCENT : C::TEXT);
    y += FromDIP(2);
    for (const auto& ligne : vn_theme::en_lignes(gc, tr_libelle(phrase_), font(10), largeur - x - cote - FromDIP(MARGE)))
        ecrire(ligne, font(10), pleine ? C::SELECTED : C::TEXT2);
    return y - debut;
}

KpiCard::KpiCard(wxWindow* parent, Indicateur indicateur) : Panel(parent), indicateur_(std::move(indicateur)) {
    SetMinSize(FromDIP(wxSize(176, 112)));
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); });
    // What a narrow card cuts is read whole under the mouse.
    Bind(wxEVT_ENTER_WINDOW, [this](wxMouseEvent& e) {
        // coupee_ comes from the last painting, so the tooltip is decided as the mouse enters and
        // not when the figures change.
        coupee_ ? SetToolTip(en_wx(tr_libelle(indicateur_.libelle) + "\n" + tr_libelle(indicateur_.detail))) : UnsetToolTip();
        e.Skip();
    });
}

void KpiCard::mettre(Indicateur indicateur) {
    indicateur_ = std::move(indicateur);
    Refresh();
}

int KpiCard::hauteur_entiere() const {
    const auto ligne = [this](const wxFont& police) {
        int hauteur = 0;
        GetTextExtent(wxS("0"), nullptr, &hauteur, nullptr, nullptr, &police);
        return hauteur;
    };
    // The spacings repeat those of peindre: the shadow, 12 above the label, 6 below it, 6 below
    // the number, 2 before the detail and 8 at the foot. A change there must be made here too. The
    // detail counts for two lines, or three when text is cramped.
    return FromDIP(OMBRE_HAUT + OMBRE_BAS + 12 + 6 + 6 + 2 + 8) + ligne(font(9)) + ligne(black(16)) +
           (texte_a_l_etroit() ? 3 : 2) * ligne(font(8));
}

void KpiCard::peindre(vn_theme::Contexte& p) {
    const bool basse = p.hauteur < FromDIP(HAUTEUR_BASSE);
    if (!basse) carte(p, *this);
    auto& gc = *p.gc;
    // At 100 % an ordinary card 176 wide keeps 23 on each side, so 130 for its text.
    const double x = FromDIP(basse ? 4 : OMBRE_COTE + 14), place = p.largeur - 2 * x;
    double y = FromDIP(OMBRE_HAUT + 12);
    if (basse) {  // its two lines stand in the middle
        const double lignes = mesurer(gc, "0", font(9), C::TEXT2).h + mesurer(gc, "0", black(12), C::TEXT).h;
        y = std::max(0.0, (p.hauteur - lignes) / 2 - FromDIP(1));
    }

    // On a narrow card words are written smaller, nearer to its edge, then shortened; a number never is.
    const double decalage = indicateur_.puce ? FromDIP(14) : 0;
    const std::string entier = tr_libelle(indicateur_.libelle);
    const bool large = mesurer(gc, entier, font(9), C::TEXT2).l <= place - decalage;
    const wxFont police = font(large ? 9 : texte_a_l_etroit() ? 7 : 8);
    // A label that had to go down in size may run 9 further towards the edge of an ordinary card
    // before it is cut.
    const std::string libelle = vn_theme::abreger(gc, entier, police, place - decalage + FromDIP(large || basse ? 0 : 9));
    coupee_ = libelle != entier;
    const Taille l = mesurer(gc, libelle, police, C::TEXT2);
    if (indicateur_.puce) {
        const double d = FromDIP(8);
        vn_theme::rounded(gc, p.x(x, d), y + (l.h - d) / 2, d, d, d / 2, *indicateur_.puce);
    }
    gc.DrawText(a_lire(libelle), p.x(x + decalage, l.l), y);
    y += l.h + FromDIP(basse ? 2 : 6);

    auto [nombre, unite] = separer_unite(indicateur_.valeur);
    // Tried at 10, the smallest of the usual sizes, with two blanks for the gap. If the pair
    // doesn't fit even so, the unit goes and the number has the whole width.
    if (mesurer(gc, nombre + "  " + unite, black(10), C::TEXT).l > place) unite.clear();
    const Taille u = unite.empty() ? Taille{} : mesurer(gc, unite, bold(8), C::TEXT2);
    const double ecart = unite.empty() ? 0 : FromDIP(5);
    Taille n = basse ? choisir_taille(gc, nombre, {12, 11, 10}, place - ecart - u.l, C::TEXT)
                     : choisir_taille(gc, nombre, {16, 14, 12, 11, 10}, place - ecart - u.l, C::TEXT);
    // Names may be shortened, an amount never.
    const bool nom =
        n.l > place && std::any_of(nombre.begin(), nombre.end(), [](unsigned char c) { return c < 128 && std::isalpha(c); });
    // Here the number alone was too wide at 10, so the unit has already been dropped and all of
    // place is free for these last two sizes.
    if (n.l > place && !nom) n = choisir_taille(gc, nombre, {9, 8}, place, C::TEXT);
    // It reads from left to right in every language.
    const double debut = p.x(x, std::min(n.l, place) + ecart + u.l);
    if (nom) {
        // A name may take a second line only where no detail follows, since the detail would stand
        // there.
        const std::size_t tiennent = basse || !indicateur_.detail.empty() ? 1 : 2;
        wxFont police = black(10);
        auto lignes = vn_theme::en_lignes(gc, nombre, police, place);
        // Goes down from 10 to 8 only while the name takes more lines than it may.
        for (int points = 9; points >= 8 && lignes.size() > tiennent; --points)
            police = black(points), lignes = vn_theme::en_lignes(gc, nombre, police, place);
        // The whole name goes back on one line, so that abreger_nom can see a figure in
        // parentheses at its end and keep it.
        if (tiennent == 1) lignes = {nombre};
        if (lignes.size() > 2) lignes[1] += " " + lignes[2], lignes.resize(2);  // what follows leaves its "…"
        for (double haut = y; const std::string& ligne : lignes) {
            const std::string ecrite = abreger_nom(gc, ligne, police, place);
            const Taille t = mesurer(gc, ecrite, police, C::TEXT);
            gc.DrawText(a_lire(ecrite), p.x(x, t.l), haut);
            haut += t.h;
        }
    } else {
        gc.DrawText(a_lire(nombre), debut, y);
    }
    if (!unite.empty()) {
        // Measured again only to put the unit's font back on the context, which last held the
        // number's.
        mesurer(gc, unite, bold(8), C::TEXT2);
        gc.DrawText(a_lire(unite), debut + n.l + ecart, y + n.h - u.h - FromDIP(2));
    }
    // Counts one line of the number's size. A name on two lines has no detail, so nothing is
    // placed below it from this y.
    y += n.h + FromDIP(6);

    if (indicateur_.detail.empty()) return;
    if (basse) {
        // The low card has no room for the detail; marking it as cut offers it in the tooltip.
        coupee_ = true;
        return;
    }
    std::string detail = tr_libelle(indicateur_.detail);
    if (indicateur_.etat) {
        const wxFont police = bold(vn_theme::pill_size(gc, detail, bold(8)).x <= place ? 8 : 7);
        // A pill is wider than its text by a fixed edge, found here from a single "0" and taken
        // off the place before shortening.
        const double bords = vn_theme::pill_size(gc, "0", police).x - mesurer(gc, "0", police, C::TEXT).l;
        const std::string lu = vn_theme::abreger(gc, detail, police, place - bords);
        vn_theme::pill(gc, p.x(x, vn_theme::pill_size(gc, lu, police).x), y, lu, *indicateur_.etat, police);
        coupee_ = coupee_ || lu != detail;
        return;
    }
    // It may hold figures, and goes on below where the card has room for it.
    auto lignes = vn_theme::en_lignes(gc, detail, font(8), place);
    y += FromDIP(2);
    const double pas = mesurer(gc, detail, font(8), C::TEXT2).h;  // other letters stand higher than ours
    // At least one line, even on a card too short for it. With 112 high, 20 of shadow, y at 60 and
    // lines of 14, (92 - 60) / 14 gives 2.
    const auto tiennent = static_cast<std::size_t>(std::max(1.0, (p.hauteur - FromDIP(OMBRE_BAS) - y) / pas));
    // Of several things said, the last ones wait for the tooltip: half of one says nothing.
    for (std::size_t fin; lignes.size() > tiennent && (fin = detail.rfind(" · ")) != detail.npos; coupee_ = true) {
        detail.resize(fin);
        lignes = vn_theme::en_lignes(gc, detail, font(8), place);
    }
    if (lignes.size() > tiennent) {
        // The last line that fits is joined to the next one, which makes it too long, so that
        // shortening it shows that text is missing.
        lignes[tiennent - 1] = vn_theme::abreger(gc, lignes[tiennent - 1] + " " + lignes[tiennent], font(8), place);
        lignes.resize(tiennent);
        coupee_ = true;
    }
    for (const std::string& ligne : lignes) {
        const Taille d = mesurer(gc, ligne, font(8), C::TEXT2);
        gc.DrawText(a_lire(ligne), p.x(x, d.l), y);
        y += pas;
    }
}

SectionPanel::SectionPanel(wxWindow* parent, std::string_view titre, std::string_view lien, Action action) : Panel(parent) {
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { carte(p, *this); });
    SetBackgroundColour(C::SURFACE);  // what drawn widgets on it stand on
    const int cote = FromDIP(OMBRE_COTE + MARGE);
    auto* entete = new wxBoxSizer(wxHORIZONTAL);
    entete->Add(new StaticText(this, titre, bold(11), C::TEXT, wxST_ELLIPSIZE_END), 1, wxALIGN_CENTER_VERTICAL | wxLEFT, cote);
    // The text of the link ends where the content does, its margins beyond.
    if (!lien.empty() && action)
        entete->Add(new Button(this, lien, {.action = std::move(action), .habit = Habit::DISCRET}), 0,
                    wxALIGN_CENTER_VERTICAL | wxRIGHT, cote - FromDIP(9));
    // The header keeps this height with or without a link, so that sections side by side start
    // their content at the same level.
    entete->SetMinSize({-1, FromDIP(34)});

    contenu_ = new wxBoxSizer(wxVERTICAL);
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->AddSpacer(FromDIP(OMBRE_HAUT + ECART));
    sizer->Add(entete, 0, wxEXPAND | wxBOTTOM, FromDIP(ECART / 2));
    sizer->Add(contenu_, 1, wxEXPAND | wxLEFT | wxRIGHT, cote);
    sizer->AddSpacer(FromDIP(OMBRE_BAS + MARGE));
    SetSizer(sizer);
}

void SectionPanel::set_content(wxWindow* contenu) {
    // Clear only takes the former window out of the sizer: it is neither hidden nor destroyed, and
    // that remains for the caller to do.
    contenu_->Clear();
    contenu_->Add(contenu, 1, wxEXPAND);
    Layout();
}

Pilule::Pilule(wxWindow* parent, std::string_view texte, Etat etat, int points)
    : Panel(parent),
      etat_(etat),
      police_(bold(points)) {
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) {
        if (!texte_.empty()) vn_theme::pill(*p.gc, 0, 0, texte_, etat_, police_);
    });
    definir(texte);
}

void Pilule::definir(std::string_view texte, std::optional<Etat> etat) {
    texte_ = texte;
    // Without a new state the pill keeps the one it has.
    etat_ = etat.value_or(etat_);
    const std::unique_ptr<wxGraphicsContext> gc(wxGraphicsContext::Create());
    // An empty pill is sized as if it held a blank and draws nothing, so the row around it keeps
    // its height.
    SetMinSize(vn_theme::pill_size(*gc, texte_.empty() ? " " : texte_, police_));
    Refresh();
}

BlocTotal::BlocTotal(wxWindow* parent, std::string_view libelle, std::string_view montant, int points)
    : Panel(parent),
      libelle_(libelle),
      points_(points) {
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); });
    // Set before definir, which compares the need with this minimum and only ever widens it.
    SetMinSize(FromDIP(wxSize(220, 46)));
    definir(montant);
}

void BlocTotal::definir(std::string_view montant, std::optional<std::string_view> libelle) {
    montant_ = std::string(montant);
    if (libelle) libelle_ = *libelle;
    // Wider for what does not fit in the smallest letters.
    const auto largeur = [this](const std::string& texte, const wxFont& police) {
        int l = 0, h = 0;
        GetTextExtent(en_wx(texte), &l, &h, nullptr, nullptr, &police);
        return l;
    };
    // Counted with the amount at 10, the last size that peindre tries, so the block asks for more
    // width only when shrinking the letters is not enough.
    const int besoin =
        largeur(tr_libelle(libelle_), font(10)) + largeur(montant_, black(10)) + FromDIP(2 * MARGE + ECART_TOTAL) + 2;
    if (GetMinSize().x < besoin) {
        SetMinSize({besoin, GetMinSize().y});
        // A new minimum has no effect until the parent lays its children out again.
        GetParent()->Layout();
    }
    Refresh();
}

void BlocTotal::peindre(vn_theme::Contexte& p) const {
    auto& gc = *p.gc;
    vn_theme::rounded(gc, 0, 0, p.largeur, p.hauteur, FromDIP(vn_theme::RADIUS_BUTTON), C::SIDEBAR_BG);
    const double marge = FromDIP(MARGE);
    const std::string libelle = tr_libelle(libelle_);
    const Taille l = mesurer(gc, libelle, font(10), C::SIDEBAR_TEXT);
    const double place = p.largeur - l.l - 2 * marge - FromDIP(ECART_TOTAL);
    const Taille m = choisir_taille(gc, montant_, {points_, 13, 12, 11, 10}, place, C::WHITE);
    // Drawn straight after choisir_taille, while the context still holds the font that it chose.
    gc.DrawText(a_lire(montant_), p.x(p.largeur - marge - m.l, m.l), (p.hauteur - m.h) / 2);
    if (m.l > place) return;  // the amount matters more than its label
    // The amount's font is on the context by now; measuring the label again restores its own.
    mesurer(gc, libelle, font(10), C::SIDEBAR_TEXT);
    gc.DrawText(a_lire(libelle), p.x(marge, l.l), (p.hauteur - l.h) / 2);
}

PlaceholderPanel::PlaceholderPanel(wxWindow* parent, std::string_view titre, std::string_view description, Action action)
    : Panel(parent) {
    SetBackgroundColour(C::BG);
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->AddStretchSpacer();
    sizer->Add(new StaticText(this, titre, bold(16)), 0, wxALIGN_CENTER_HORIZONTAL);
    if (!description.empty())
        sizer->Add(new StaticText(this, description, font(10), C::TEXT2, wxALIGN_CENTRE_HORIZONTAL), 0,
                   wxALIGN_CENTER_HORIZONTAL | wxTOP, FromDIP(ECART));
    // Without an action there is no button, only the texts, held in the middle by the two
    // stretching spaces.
    if (action)
        sizer->Add(new Button(this, "Ouvrir le module", {.action = std::move(action), .habit = Habit::PRIMAIRE}), 0,
                   wxALIGN_CENTER_HORIZONTAL | wxTOP, FromDIP(MARGE));
    sizer->AddStretchSpacer();
    SetSizer(sizer);
}

/// A resource at this height, with a sharper version for dense screens.
static wxWindow* image_ressource(wxWindow* parent, std::initializer_list<std::string> par_densite, int hauteur) {
    // Silences the messages of wxWidgets while loading: an image that can't be read is simply
    // passed over.
    const wxLogNull silence;
    wxVector<wxBitmap> tailles;
    int facteur = 1;
    for (const auto& fichier : par_densite) {
        wxImage image;
        const auto chemin = resource_path(fichier);
        // The factor goes up even for a file that is then skipped, so each keeps its own density:
        // for a height of 40 at 100 %, the first is made 40 high and the second 80.
        const int h = ui::a_l_echelle(parent, hauteur) * facteur++;
        if (!std::filesystem::exists(chemin) || !image.LoadFile(en_wx(fichiers::en_texte(chemin)))) continue;
        // Multiplied before dividing, as these are integers: 300 by 100 brought to 40 high gives
        // 300 * 40 / 100 = 120 wide.
        tailles.push_back(wxBitmap(image.Scale(image.GetWidth() * h / image.GetHeight(), h, wxIMAGE_QUALITY_HIGH)));
    }
    // Null when no file could be loaded: callers must test it before adding it to a sizer.
    return tailles.empty() ? nullptr : new wxGenericStaticBitmap(parent, wxID_ANY, wxBitmapBundle::FromBitmaps(tailles));
}

wxWindow* logo_produit(wxWindow* parent, int hauteur, bool sombre) {
    // The file name follows the product's name in lower case, so a product without such files gets
    // a null logo.
    const std::string base = "assets/logo/logo-" + minuscules(produit::actuel().nom) + (sombre ? "-sombre" : "-clair");
    return image_ressource(parent, {base + ".png", base + "@2x.png"}, hauteur);
}

wxWindow* marque_produit(wxWindow* parent, int cote) {
    const std::string marque = produit::est_caldor() ? "assets/logo/logo-mark-caldor.png" : "assets/logo/logo-mark.png";
    // The same file serves twice, scaled once to the size asked for and once to its double.
    return image_ressource(parent, {marque, marque}, cote);
}

wxPanel* filet_document(wxWindow* parent) {
    auto* filet = new Panel(parent);
    filet->SetMinSize({-1, ui::a_l_echelle(parent, 6)});
    filet->SetBackgroundColour(C::ACCENT);
    return filet;
}

}  // namespace ui
