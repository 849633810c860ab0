// Lists of entries of `widgets.h`.

#include "ui/outils/widgets.h"

#include "base/textes.h"
#include "ui/outils/sans_mesure.h"

namespace ui {

// Rewrites the entries in place in the language now in use: `registre_` reads each one through the
// first callback and writes it back through the second. `Base::` names the toolkit's own methods,
// past whatever this class puts over them.
template <class Base>
void Liste<Base>::retraduire() {
    Traduit<Base>::retraduire();
    const int choisie = this->GetSelection();
    registre_.retraduire(
        static_cast<int>(this->GetCount()), [this](int i) { return Base::GetString(static_cast<unsigned>(i)); },
        [this](int i, const wxString& texte) { Base::SetString(static_cast<unsigned>(i), texte); });
    // The index was read before the texts changed, and is put back after. Where nothing was chosen
    // nothing is restored, nor in a wxCheckListBox.
    if (choisie != wxNOT_FOUND && !std::is_base_of_v<wxCheckListBox, Base>) this->SetSelection(choisie);
    this->InvalidateBestSize();
}
// The template's body stands in this file, so each base used elsewhere has to be instantiated
// here, or the program would not link.
template class Liste<wxChoice>;
template class Liste<wxComboBox>;
template class Liste<wxListBox>;
template class Liste<wxCheckListBox>;

/// The first entry that begins with this folded text, else the first that has a word beginning so.
static int chercher_entree(const wxChoice& choix, const std::string& debut) {
    // The line break put before each entry marks its beginning. All entries are tried for the
    // first pattern before any is for the second: with "petit carton" then "carton", "car" finds
    // the second entry.
    for (const std::string& cherche : {"\n" + debut, " " + debut})
        for (unsigned i = 0; i < choix.GetCount(); ++i)
            if (("\n" + plier(en_utf8(choix.wxChoice::GetString(i)))).find(cherche) != std::string::npos)
                return static_cast<int>(i);
    return wxNOT_FOUND;
}

Choice::Choice(wxWindow* parent, const Entrees& entrees) {
    Create(parent, wxID_ANY, wxDefaultPosition, SANS_MESURE);
    SetMinSize(wxDefaultSize);
    orienter(this);
    encadrer(this);
    remplir(entrees);
    // Typing chooses: "car" the carton. A digit begins nothing, or a scanner would change the choice.
    Bind(wxEVT_CHAR_HOOK, [this, tape = std::string(), quand = 0L](wxKeyEvent& e) mutable {
        const wxChar signe = e.GetUnicodeKey();
        // Timestamps are in milliseconds: a pause of more than a second begins a new word.
        if (e.GetTimestamp() - quand > 1000) tape.clear();
        // Shortcuts, keys without a character and a first sign that is not a letter go on to the
        // toolkit. After a letter, digits and spaces count too.
        if (e.HasModifiers() || signe < WXK_SPACE || signe == WXK_DELETE || (tape.empty() && !wxIsalpha(signe))) return e.Skip();
        quand = e.GetTimestamp();
        tape += plier(en_utf8(wxString(signe)));
        const int trouvee = chercher_entree(*this, tape);
        // The key is swallowed all the same, and stays in `tape`: the next ones find nothing
        // either until the pause has emptied it.
        if (trouvee == wxNOT_FOUND || trouvee == GetSelection()) return;
        SetSelection(trouvee);
        // SetSelection sends no event, so the handlers of wxEVT_CHOICE are told by hand.
        wxCommandEvent choisie(wxEVT_CHOICE, GetId());
        choisie.SetEventObject(this);
        choisie.SetInt(trouvee);
        ProcessWindowEvent(choisie);
    });
}

ComboBox::ComboBox(wxWindow* parent, const Entrees& entrees, std::string_view texte, long style)
    : Liste(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, 0, nullptr, style) {
    orienter(this);
    un_seul_arret(this);
    encadrer(this);
    remplir(entrees);
    if (!texte.empty()) mettre(texte);
}

// A chosen entry comes back translated through its index. A text typed by hand has no index: it is
// read before the entries change and put back as it was.
void ComboBox::retraduire() {
    const std::string texte = valeur();
    Liste::retraduire();
    if (GetSelection() == wxNOT_FOUND) mettre(texte);
}

ListBox::ListBox(wxWindow* parent, const Entrees& entrees, long style)
    : Liste(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, 0, nullptr, style) {
    orienter(this);
    encadrer(this);
    remplir(entrees);
}

CheckListBox::CheckListBox(wxWindow* parent, const Entrees& entrees) : Liste(parent, wxID_ANY) {
    orienter(this);
    encadrer(this);
    aerer(this);
    remplir(entrees);
}

}  // namespace ui
