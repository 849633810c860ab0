/*
 * Watches the application's key events ahead of their handlers and tells scans from typing by
 * their rhythm, once fast and once slow. Over a modal window, a known article is queued, the
 * window gets back what it held before, and arrivee_ is called; the till then takes codes with
 * suivant. Without a modal window the Enter goes on its way and lu_ holds what was read.
 */
#include "ui/caisse/douchette.h"

#include "ui/caisse/dialogue_tactile.h"
#include "ui/outils/clavier.h"

#include <wx/textctrl.h>

static constexpr Rafale::Rythme LENTE{.entre_touches = 400, .avant_entree = 1000, .minimum = 8};

Douchette::Douchette(std::function<bool(const std::string&)> est_article, ui::Action arrivee, Code inconnu)
    : est_article_(std::move(est_article)),
      arrivee_(std::move(arrivee)),
      inconnu_(std::move(inconnu)),
      lente_(LENTE) {
    // The filter list keeps a bare pointer, so the destructor has to take this object out again.
    wxEvtHandler::AddFilter(this);
}

Douchette::~Douchette() {
    wxEvtHandler::RemoveFilter(this);
}

std::string Douchette::suivant() {
    if (scannes_.empty()) return {};
    std::string code = std::move(scannes_.front());
    scannes_.pop_front();
    return code;
}

int Douchette::FilterEvent(wxEvent& e) {
    if (e.GetEventType() != wxEVT_CHAR_HOOK) return Event_Skip;
    auto* clavier = dynamic_cast<wxWindow*>(e.GetEventObject());
    auto* fenetre = dynamic_cast<wxDialog*>(wxGetTopLevelParent(clavier));
    const bool dessus = fenetre && fenetre->IsModal();
    const auto& touche = static_cast<wxKeyEvent&>(e);
    const int code = touche.GetKeyCode();
    const long instant = touche.GetTimestamp();
    if (code != WXK_RETURN && code != WXK_NUMPAD_ENTER) {
        const wxChar c = ui::caractere(touche);
        // frapper comes first in the condition because both bursts must follow the keys even when
        // no window is open. The filter runs before the key is handled, so the photo doesn't
        // contain it yet.
        if (c && rafale_.frapper(c, instant) && dessus) avant_.prendre(clavier);
        if (c && lente_.frapper(c, instant) && dessus) avant_lente_.prendre(clavier);
        return Event_Skip;
    }
    lu_ = rafale_.finir(instant);
    const std::string lentement = lente_.finir(instant);
    if (!dessus) {
        if (!lu_.empty() && lentement.size() > lu_.size() && !est_article_(lu_) && est_article_(lentement)) lu_ = lentement;
        return Event_Skip;
    }
    auto* dialogue = dynamic_cast<DialogueTactile*>(fenetre);
    const bool ecrit = dynamic_cast<wxTextCtrl*>(clavier), compte = dialogue && dialogue->pave();
    bool article = !lu_.empty() && est_article_(lu_);
    // A slow scan may end in a hurry, and what came fast is then but its end. Nobody means an amount as long as a barcode.
    constexpr std::size_t CODE_BARRES = 12;
    // If 4567 came fast at the end of a slow 13-character code, the longer reading wins. With
    // nothing fast, 12 characters are enough, and a shorter code must be an article.
    const bool lent = !article && dialogue && !ecrit && lentement.size() > lu_.size() &&
                      (!lu_.empty() || lentement.size() >= CODE_BARRES || est_article_(lentement));
    if (lent) article = est_article_(lu_ = lentement);
    if (lu_.empty()) return Event_Skip;
    if (!article) {
        if (ecrit)
            return compte ? Event_Processed : Event_Skip;  // the card of a client, a reference: it stays, and sells nothing
        (lent ? avant_lente_ : avant_).remettre();
        inconnu_(lu_);
        return Event_Processed;
    }
    scannes_.push_back(lu_);
    (lent ? avant_lente_ : avant_).remettre();
    // The code is queued and the fields restored before the window ends.
    if (dialogue && dialogue->cede_au_scan()) dialogue->EndModal(wxID_OK);
    arrivee_();
    return Event_Processed;
}

void Douchette::Photo::prendre(wxWindow* clavier) {
    auto* champ = dynamic_cast<wxTextCtrl*>(clavier);
    champ_ = champ;
    if (champ) texte_ = champ->GetValue();
    auto* dialogue = dynamic_cast<DialogueTactile*>(wxGetTopLevelParent(clavier));
    pave_ = dialogue ? dialogue->pave() : nullptr;
    if (pave_) saisie_ = pave_->saisie();
}

void Douchette::Photo::remettre() {
    // SetValue sends wxEVT_TEXT, so a search field also runs its query again.
    if (auto* champ = dynamic_cast<wxTextCtrl*>(champ_.get())) champ->SetValue(texte_);
    if (pave_) pave_->reprendre(saisie_);
}
