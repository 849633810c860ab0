#include "ui/outils/rafale.h"

#include "ui/outils/clavier.h"
#include "ui/outils/i18n_wx.h"

#include <wx/event.h>
#include <wx/textentry.h>
#include <algorithm>
#include <utility>

// Fingers take longer, even on a key held down.
static constexpr Rafale::Rythme VITE{.entre_touches = 45, .avant_entree = 90, .minimum = 4};
// Some type two keys as fast as a slow scanner, nobody a whole code: what counts is the mean of its keys.
static constexpr Rafale::Rythme LENTEMENT{.entre_touches = 60, .avant_entree = 150, .minimum = 8};

/// The mean time from one key to the next.
long Rafale::pas() const {
    return texte_.length() > 1 ? (dernier_ - premier_) / static_cast<long>(texte_.length() - 1) : LENTEMENT.entre_touches;
}

bool Rafale::frapper(wxChar caractere, long instant) {
    const long pause = instant - dernier_;
    // A scanner keeps its pace, but for a late key.
    const long attente = std::clamp(3 * pas(), VITE.entre_touches, 2 * LENTEMENT.entre_touches);
    const bool autre = texte_.empty() || pause > (rythme_ ? rythme_->entre_touches : attente);
    if (autre) {
        texte_.clear();
        premier_ = instant;
    }
    pause_ = autre ? 0 : std::max(pause_, pause);
    texte_ += caractere;
    dernier_ = instant;
    return autre;
}

std::string Rafale::finir(long instant) {
    const long moyenne = pas();
    const wxString texte = std::exchange(texte_, {});
    const auto tient = [&](const Rythme& rythme, long pause) {
        return texte.length() >= rythme.minimum && instant - dernier_ <= rythme.avant_entree && pause <= rythme.entre_touches;
    };
    return (rythme_ ? tient(*rythme_, pause_) : tient(VITE, pause_) || tient(LENTEMENT, moyenne)) ? en_utf8(texte) : "";
}

std::string Rafale::suivre(const wxKeyEvent& touche) {
    const int code = touche.GetKeyCode();
    if (code == WXK_RETURN || code == WXK_NUMPAD_ENTER) return finir(touche.GetTimestamp());
    if (const wxChar c = ui::caractere(touche)) frapper(c, touche.GetTimestamp());
    return {};
}

bool est_code_barres(std::string_view texte) {
    return texte.size() >= Rafale::CODE_BARRES && texte.find_first_not_of("0123456789") == texte.npos;
}

bool ScanEgare::frapper(const wxTextEntry& champ, const wxKeyEvent& touche) {
    const wxChar c = touche.GetUnicodeKey();
    if (c < WXK_SPACE || !rafale_.frapper(c, touche.GetTimestamp())) return false;
    long fin = 0;
    champ.GetSelection(&debut_, &fin);
    avant_ = champ.GetValue();
    return true;
}

std::string ScanEgare::lu(const wxTextEntry& champ, const wxKeyEvent& entree) {
    // The field knows what the keys meant, whatever the layout of the keyboard.
    return rafale_.finir(entree.GetTimestamp()).empty() ? "" : en_utf8(champ.GetRange(debut_, champ.GetInsertionPoint()));
}

void ScanEgare::effacer(wxTextEntry& champ) const {
    champ.SetValue(avant_);
    champ.SetInsertionPointEnd();
}
