#include "ui/outils/rafale.h"

#include "ui/outils/clavier.h"
#include "ui/outils/i18n_wx.h"

#include <wx/event.h>
#include <wx/textctrl.h>
#include <utility>

// Fingers take longer, even on a key held down.
static constexpr Rafale::Rythme DOUCHETTE{.entre_touches = 45, .avant_entree = 90, .minimum = 4};

Rafale::Rafale() : Rafale(DOUCHETTE) {}

bool Rafale::frapper(wxChar caractere, long instant) {
    const bool autre = texte_.empty() || instant - dernier_ > rythme_.entre_touches;
    if (autre) texte_.clear();
    texte_ += caractere;
    dernier_ = instant;
    return autre;
}

std::string Rafale::finir(long instant) {
    const wxString texte = std::exchange(texte_, {});
    return texte.length() >= rythme_.minimum && instant - dernier_ <= rythme_.avant_entree ? en_utf8(texte) : "";
}

std::string Rafale::suivre(const wxKeyEvent& touche) {
    const int code = touche.GetKeyCode();
    if (code == WXK_RETURN || code == WXK_NUMPAD_ENTER) return finir(touche.GetTimestamp());
    if (const wxChar c = ui::caractere(touche)) frapper(c, touche.GetTimestamp());
    return {};
}

bool ScanEgare::frapper(const wxTextCtrl& champ, const wxKeyEvent& touche) {
    const wxChar c = touche.GetUnicodeKey();
    if (c < WXK_SPACE || !rafale_.frapper(c, touche.GetTimestamp())) return false;
    long fin = 0;
    champ.GetSelection(&debut_, &fin);
    avant_ = champ.GetValue();
    return true;
}

std::string ScanEgare::lu(const wxTextCtrl& champ, const wxKeyEvent& entree) {
    // The field knows what the keys meant, whatever the layout of the keyboard.
    return rafale_.finir(entree.GetTimestamp()).empty() ? "" : en_utf8(champ.GetRange(debut_, champ.GetInsertionPoint()));
}

void ScanEgare::effacer(wxTextCtrl& champ) const {
    champ.SetValue(avant_);
}
