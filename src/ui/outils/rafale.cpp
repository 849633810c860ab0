#include "ui/outils/rafale.h"

#include "ui/outils/i18n_wx.h"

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
