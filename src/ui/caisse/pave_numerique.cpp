/*
 * Builds a number pad and keeps what is typed as text, with a comma as decimal sign whatever the
 * language. Screen buttons and the physical keyboard both go through frapper(), which edits the
 * text; montrer() then redraws it and tells the owner. A proposed value is marked as untouched, so
 * the first key replaces it instead of adding to it.
 */
#include "ui/caisse/pave_numerique.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "ui/outils/clavier.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

using tactile::Genre;
using ui::C;

static constexpr int CHIFFRES_MAX = 12;

/// The decimal sign as the language writes it; what is typed holds a comma everywhere.
static std::string virgule() {
    // Takes the second character of the translated sample: a translation of "1.5" gives a point.
    return tr("1,5").substr(1, 1);
}

PaveNumerique::PaveNumerique(wxWindow* parent, Options options) : Panel(parent), options_(std::move(options)) {
    SetLayoutDirection(wxLayout_LeftToRight);  // digits stand alike in every language
    auto* cadre = new ui::Panel(this);
    cadre->SetBackgroundColour(C::BG);
    ecran_ = new ui::StaticText(cadre, "", ui::black(24), C::TEXT, wxALIGN_RIGHT | wxST_NO_AUTORESIZE);
    auto* dedans = new wxBoxSizer(wxVERTICAL);
    dedans->Add(ecran_, 0, wxEXPAND | wxALL, FromDIP(6));
    cadre->SetSizer(dedans);

    // Four keys to a row, empty strings leaving holes. The comma must stay the last real key,
    // since Enable() recognises it as touches_.back().
    constexpr const char* TOUCHES[] = {"7", "8", "9", "⌫", "4", "5", "6", "C", "1", "2", "3", "", "0", "00", ",", ""};
    auto* grille = new wxGridSizer(4, FromDIP(wxSize(6, 6)));
    for (const char* t : TOUCHES) {
        if (!*t) {
            grille->AddSpacer(0);
            continue;
        }
        const std::string_view touche = t;
        auto* bouton = new tactile::Bouton(this, touche == "," ? virgule() : touche, [this, touche] { frapper(touche); },
                                           {.genre = touche == "C" ? Genre::DANGER : Genre::SECONDAIRE,
                                            .taille = options_.touche,
                                            .police = ui::black(16),
                                            .fond_blanc = true});
        if (touche == ",") bouton->Show(options_.decimales);
        grille->Add(bouton, 1, wxEXPAND);
        touches_.push_back(bouton);
    }
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(cadre, 0, wxEXPAND | wxBOTTOM, FromDIP(8));
    pile->Add(grille, 1, wxEXPAND);
    SetSizer(pile);
    montrer();
}

void PaveNumerique::frapper(std::string_view touche) {
    if (!IsEnabled() || (touche == "," && !options_.decimales)) return;
    std::string& texte = saisie_.texte;
    // On an untouched proposal of 150, typing 2 gives 2, and the backspace key empties it all.
    if (saisie_.vierge || touche == "C") texte.clear();
    if (touche == "⌫") {
        if (!texte.empty()) texte.pop_back();
    } else if (touche == ",") {
        if (texte.find(',') == std::string::npos) texte = (texte.empty() ? "0" : texte) + ",";
    } else if (touche != "C" && std::ranges::count_if(texte, [](char c) { return c != ','; }) < CHIFFRES_MAX) {
        texte += touche;
        // Drops leading zeros, then puts one back where it is needed: "05" becomes "5", "0,5"
        // loses its zero and regains it, and "00" on an empty text ends as "0".
        texte.erase(0, std::min(texte.find_first_not_of('0'), texte.size()));
        if (texte.empty() || texte.front() == ',') texte.insert(0, "0");
    }
    saisie_.vierge = false;
    montrer();
}

// True means the key belongs to the pad, even if frapper() ignored it because the pad is disabled
// or takes no decimals.
bool PaveNumerique::frapper_touche(const wxKeyEvent& e) {
    const int code = e.GetKeyCode();
    const wxChar tape = ui::caractere(e);
    if (tape >= '0' && tape <= '9')
        frapper(std::string(1, static_cast<char>(tape)));
    else if (tape == ',' || tape == '.' || code == WXK_NUMPAD_DECIMAL || code == WXK_DECIMAL)
        frapper(",");
    else if (code == WXK_BACK)
        frapper("⌫");
    else if (code == WXK_DELETE)
        frapper("C");
    else
        return false;
    return true;
}

std::optional<double> PaveNumerique::valeur() const {
    // A text still ending in a comma is completed first, so "12," is read as "12,0".
    return lire_saisie(saisie_.texte.ends_with(',') ? saisie_.texte + "0" : saisie_.texte);
}

void PaveNumerique::proposer(std::optional<double> valeur) {
    reprendre({valeur ? remplacer(nombre_en_texte(arrondi(*valeur, 2)), ".", ",") : "", true});
}

void PaveNumerique::reprendre(Saisie saisie) {
    saisie_ = std::move(saisie);
    montrer();
}

bool PaveNumerique::Enable(bool actif) {
    const bool change = Panel::Enable(actif);
    // The comma stays disabled without decimals, even when the rest of the pad is enabled.
    for (auto* touche : touches_) touche->Enable(actif && (options_.decimales || touche != touches_.back()));
    ecran_->SetForegroundColour(actif ? C::TEXT : C::ICON_MUTED);
    if (change) montrer();
    return change;
}

void PaveNumerique::montrer() {
    // Without a comma, fin is the length of the text and the decimal part is empty. "1234,5" is
    // cut into "1234", which gets its thousands grouped, and ",5", which takes the sign of the
    // language.
    const auto fin = std::min(saisie_.texte.find(','), saisie_.texte.size());
    const std::string entier = saisie_.texte.substr(0, fin);
    const std::string vide = IsThisEnabled() ? tr(options_.vide) : "—";  // a 0 would say what the drawer holds
    ecran_->SetLabelText(
        saisie_.texte.empty() ? vide : milliers(entier, affichage::FINE) + remplacer(saisie_.texte.substr(fin), ",", virgule()));
    // Also runs from the constructor and from proposer(), so the callback must not assume that a
    // key was pressed or that its owner already holds the pad.
    if (options_.change) options_.change();
}
