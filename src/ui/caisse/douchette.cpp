#include "ui/caisse/douchette.h"

#include "ui/caisse/dialogue_tactile.h"

#include <wx/textctrl.h>

static constexpr long ENTRE_TOUCHES = 45, AVANT_ENTREE = 90;  // fingers take longer, even on a key held down
static constexpr std::size_t MINIMUM = 4;

bool Rafale::frapper(wxChar caractere, long instant) {
    const bool autre = texte_.empty() || instant - dernier_ > ENTRE_TOUCHES;
    if (autre) texte_.clear();
    texte_ += caractere;
    dernier_ = instant;
    return autre;
}

std::string Rafale::finir(long instant) {
    const wxString texte = std::exchange(texte_, {});
    return texte.length() >= MINIMUM && instant - dernier_ <= AVANT_ENTREE ? en_utf8(texte) : "";
}

Douchette::Douchette(std::function<bool(const std::string&)> est_article, ui::Action arrivee)
    : est_article_(std::move(est_article)),
      arrivee_(std::move(arrivee)) {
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
    if (code != WXK_RETURN && code != WXK_NUMPAD_ENTER) {
        if (const wxChar c = tactile::caractere(touche); c && rafale_.frapper(c, touche.GetTimestamp()) && dessus)
            photographier(clavier);
        return Event_Skip;
    }
    lu_ = rafale_.finir(touche.GetTimestamp());
    if (!dessus || lu_.empty() || !est_article_(lu_)) return Event_Skip;
    scannes_.push_back(lu_);
    remettre();
    auto* dialogue = dynamic_cast<DialogueTactile*>(fenetre);
    if (dialogue && dialogue->cede_au_scan()) dialogue->EndModal(wxID_OK);
    arrivee_();
    return Event_Processed;
}

void Douchette::photographier(wxWindow* clavier) {
    auto* champ = dynamic_cast<wxTextCtrl*>(clavier);
    champ_ = champ;
    if (champ) texte_ = champ->GetValue();
    auto* dialogue = dynamic_cast<DialogueTactile*>(wxGetTopLevelParent(clavier));
    pave_ = dialogue ? dialogue->pave() : nullptr;
    if (pave_) saisie_ = pave_->saisie();
}

void Douchette::remettre() {
    if (auto* champ = dynamic_cast<wxTextCtrl*>(champ_.get())) champ->SetValue(texte_);
    if (pave_) pave_->reprendre(saisie_);
}
