/*
 * Joins a text field to a popup list of the entries that match it. A change of the text drops the
 * held entry, searches folded copies of the entries and hands the positions found to the popup,
 * which is made the first time there is something to show. A pick comes back through retenir,
 * which puts the label in the field, remembers the position and runs the action. The held entry,
 * the folded copies and the popup all go by positions in entrees_, so new entries mean renewing or
 * dropping them.
 */
#include "ui/outils/searchable_combo_box.h"

#include "base/rang_nomme.h"
#include "base/textes.h"
#include "ui/outils/clavier.h"
#include "ui/outils/ecran.h"
#include "ui/outils/icons.h"
#include "utils/langues.h"

#include <wx/popupwin.h>
#include <wx/vlbox.h>
#include <numeric>
#include <ranges>

using ui::C;

/// In the place of an entry, what makes a new one.
static constexpr int CREATION = -2;
/// Between the code of an entry and its name.
static constexpr std::string_view SEPARATEUR = " — ";

/// The entries under the field, which keeps the keyboard.
class PopupPropositions : public ui::AEchelle<wxPopupTransientWindow> {
public:
    PopupPropositions(SearchableComboBox* champ, const ui::Entrees& entrees, std::function<void(int)> choisir)
        : AEchelle(champ, wxBORDER_NONE),
          champ_(champ),
          entrees_(entrees),
          choisir_(std::move(choisir)) {
        SetBackgroundColour(C::TEXT3);  // seen as a line around the list
        liste_ = new Liste(*this);
        liste_->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) { prendre(liste_->VirtualHitTest(e.GetY())); });
        // Hovering moves the selection, so that the mouse and the arrow keys act on the same
        // entry.
        liste_->Bind(wxEVT_MOTION, [this](wxMouseEvent& e) {
            if (const int i = liste_->VirtualHitTest(e.GetY()); i != wxNOT_FOUND) liste_->SetSelection(i);
        });
    }

    // Expects at least one entry: proposer closes the list rather than pass none. Nine rows at
    // most show at once and the others scroll. Three entries make 3 × 28 = 84 DIP, plus 2 pixels
    // that leave the background visible as a line around the list. The selection starts on the
    // held entry, or on the first one where that is not among those found.
    void montrer(std::vector<int> trouvees, int choisie) {
        trouvees_ = std::move(trouvees);
        const int n = static_cast<int>(trouvees_.size());
        const wxSize taille(largeur(), FromDIP(std::min(n, 9) * Liste::HAUTEUR) + 2);
        SetClientSize(taille);
        liste_->SetSize(1, 1, taille.x - 2, taille.y - 2);
        liste_->SetItemCount(static_cast<std::size_t>(n));
        const auto ici = std::ranges::find(trouvees_, choisie);
        liste_->SetSelection(ici == trouvees_.end() ? 0 : static_cast<int>(ici - trouvees_.begin()));
        liste_->Refresh();
        Move(ecran::sous_le_champ(champ_, taille), wxSIZE_NO_ADJUSTMENTS);
        if (!IsShown()) Popup();
    }
    // Stops at both ends. std::clamp needs n to be at least 1, which holds while the list is
    // shown.
    void deplacer(int pas) {
        const int n = static_cast<int>(trouvees_.size());
        liste_->SetSelection(std::clamp(liste_->GetSelection() + pas, 0, n - 1));
    }
    void prendre() { prendre(liste_->GetSelection()); }

private:
    class Liste : public ui::AEchelle<wxVListBox> {
    public:
        static constexpr int HAUTEUR = 28;
        // With the border that it has by itself, its last entry would need a scroll bar.
        explicit Liste(PopupPropositions& popup)
            : AEchelle(&popup, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE),
              popup_(popup) {
            SetBackgroundColour(C::SURFACE);
            SetFont(ui::font(10));
        }
        // The focus must stay in the field, which closes the list when it loses it.
        bool AcceptsFocus() const override { return false; }

    private:
        void OnDrawBackground(wxDC& dc, const wxRect& ou, std::size_t i) const override {
            if (!IsSelected(i)) return;
            dc.SetPen(*wxTRANSPARENT_PEN);
            dc.SetBrush(wxBrush(C::SELECTED));
            dc.DrawRectangle(ou);
        }
        wxCoord OnMeasureItem(std::size_t) const override { return FromDIP(HAUTEUR); }
        void OnDrawItem(wxDC& dc, const wxRect& ou, std::size_t i) const override {
            // A row of the list is no position in the entries: trouvees_ translates it, possibly
            // into CREATION.
            const int entree = popup_.trouvees_[i];
            dc.SetTextForeground(entree == CREATION ? C::ACCENT : C::TEXT);
            dc.SetFont(GetFont());
            const wxRect dedans = wxRect(ou).Deflate(FromDIP(10), 0);
            const wxString texte = en_wx(popup_.texte(entree));
            dc.DrawLabel(wxControl::Ellipsize(texte, dc, wxELLIPSIZE_END, dedans.width, wxELLIPSIZE_FLAGS_NONE), dedans,
                         wxALIGN_CENTER_VERTICAL);
        }
        PopupPropositions& popup_;
    };

    std::string texte(int entree) const {
        return entree == CREATION ? tr("Créer « {texte} »", {{"texte", champ_->valeur()}})
                                  : entrees_[static_cast<std::size_t>(entree)];
    }

    /// Wider than a narrow field, so that long names are told apart.
    int largeur() const {
        int voulue = champ_->GetSize().x;
        // Only the first 50 texts are measured, since there may be thousands. None can ask for
        // more than 420 DIP, but a field wider than that keeps its own width.
        for (const int i : trouvees_ | std::views::take(50))
            voulue = std::max(voulue, std::min(liste_->GetTextExtent(en_wx(texte(i))).x + FromDIP(40), FromDIP(420)));
        return voulue;
    }

    void prendre(int place) {
        if (place == wxNOT_FOUND) return;
        // Read before the list closes. When the callback runs the popup is already hidden, so the
        // proposer({}) inside choisir has nothing left to dismiss.
        const int i = trouvees_[static_cast<std::size_t>(place)];
        DismissAndNotify();
        choisir_(i);
    }

    SearchableComboBox* champ_;
    // The field's own vector, so new entries are seen at once. The positions in trouvees_ do not
    // follow: montrer must be called again after a change.
    const ui::Entrees& entrees_;
    std::function<void(int)> choisir_;
    Liste* liste_;
    std::vector<int> trouvees_;
};

SearchableComboBox::SearchableComboBox(wxWindow* parent, std::string_view indice, ui::Action action)
    : Traduit(parent),
      action_(std::move(action)) {
    champ_ = new ui::TextCtrl(this, indice);
    bouton_ = new ui::Button(this, "Choisir",
                             {.action =
                                  [this] {
                                      // The field handles the keys of the list, so it needs the
                                      // focus. An empty search then finds all the entries,
                                      // whatever was typed.
                                      champ_->SetFocus();
                                      proposer(trouver(""));
                                  },
                              .icone = "down"});
    bouton_->SetBitmap(ui::get_icon("down", 18, C::TEXT2));
    bouton_->DisableFocusFromKeyboard();
    ui::accoler(champ_, bouton_);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(champ_, 1, wxEXPAND);
    sizer->Add(bouton_, 0, wxEXPAND);
    SetSizerAndFit(sizer);

    champ_->Bind(wxEVT_TEXT, [this](wxCommandEvent& e) {
        // Must go first: while it is set, choisie() returns the picked entry without looking at
        // the text.
        choisie_ = -1;
        const std::string texte = valeur();
        proposer(propositions(texte));
        if (texte.empty() && action_) action_();
        e.Skip();
    });
    champ_->Bind(wxEVT_KILL_FOCUS, [this](wxFocusEvent& e) {
        proposer({});
        e.Skip();
    });
    // choisie() may deduce an entry from the text while choisie_ still says that none was picked.
    // That one goes through retenir, so its label is completed and the action runs as for a pick.
    // An entry already held is left alone, or the action would run again at each exit.
    ui::en_quittant(champ_, [this] {
        // Who has typed enough to be understood needs not pick.
        if (const int i = choisie(); i >= 0 && choisie_ < 0) retenir(i);
        champ_->SetInsertionPoint(0);  // a long name shows its beginning
    });
    // The hook comes before the ordinary handling of keys, so Enter and Escape can serve the open
    // list before a dialog takes them.
    champ_->Bind(wxEVT_CHAR_HOOK, &SearchableComboBox::sur_touche, this);
}

/// What stays of an entry in the field.
std::string SearchableComboBox::libelle(int i) const {
    const std::string& entree = entrees_[static_cast<std::size_t>(i)];
    // "411 — Clients" gives "Clients"; an entry without the separator stays whole. The position
    // must be a real one, neither -1 nor CREATION.
    const auto separateur = avec_code_ ? std::string::npos : entree.find(SEPARATEUR);
    return separateur == std::string::npos ? entree : entree.substr(separateur + SEPARATEUR.size());
}

void SearchableComboBox::set_items(ui::Entrees entrees) {
    entrees_ = std::move(entrees);
    // trouver makes the folded copies only when there are none, so they have to go whenever the
    // entries change.
    plies_.clear();
    mettre("");
}

// The held entry is looked up again by its whole text, as its position may have moved: with one
// entry added above it, 3 becomes 4. If it is gone, choisie_ falls back to -1 and the text stays.
void SearchableComboBox::changer_entrees(ui::Entrees entrees) {
    const std::string tenue = choisie_ < 0 ? std::string() : entrees_[static_cast<std::size_t>(choisie_)];
    entrees_ = std::move(entrees);
    plies_.clear();
    const auto ici = std::ranges::find(entrees_, tenue);
    choisie_ = choisie_ < 0 || ici == entrees_.end() ? -1 : static_cast<int>(ici - entrees_.begin());
    // A search under way is run again on the new entries. Otherwise a list that is open is filled
    // with all of them, for it still shows positions among the old ones.
    const bool cherche = choisie_ < 0 && champ_->HasFocus() && !valeur().empty();
    if (cherche || (popup_ && popup_->IsShown())) proposer(cherche ? propositions(valeur()) : trouver(""));
}

void SearchableComboBox::mettre(std::string_view texte) {
    choisie_ = -1;
    champ_->mettre(texte);
}

void SearchableComboBox::choisir(int i) {
    proposer({});
    mettre(i < 0 ? "" : libelle(i));
    // Set last, because mettre has just put it back to -1.
    choisie_ = i;
}

int SearchableComboBox::choisie() const {
    const std::string texte = valeur();
    if (choisie_ >= 0 || texte.empty()) return choisie_;
    // Without a pick, the text counts as an entry if it matches a single one, or if the best match
    // ranks below 2. Looking at the first match is enough, since trouver puts the lowest rank in
    // front.
    const auto trouvees = trouver(texte);
    const bool dite = !trouvees.empty() && (trouvees.size() == 1 || rang(plier(rogner(texte)), trouvees.front()) < 2);
    return dite ? trouvees.front() : -1;
}

/// How a folded text names an entry: see `rang_nomme`.
int SearchableComboBox::rang(std::string_view cherche, int i) const {
    // Needs the folded copies, so trouver must have run before. An entry without the separator is
    // ranked as a name with an empty code.
    const std::string_view entree = plies_[static_cast<std::size_t>(i)];
    const auto separateur = entree.find(SEPARATEUR);
    if (separateur == entree.npos) return rang_nomme(cherche, {}, entree);
    return rang_nomme(cherche, entree.substr(0, separateur), entree.substr(separateur + SEPARATEUR.size()));
}

std::vector<int> SearchableComboBox::trouver(std::string_view texte) const {
    // Folding thousands of entries is put off until the first search, then kept; that is why a
    // const method may write here.
    if (plies_.empty()) std::ranges::transform(entrees_, std::back_inserter(plies_), [](const auto& e) { return plier(e); });
    const std::string cherche = plier(rogner(texte));
    std::vector<int> trouvees;
    for (std::size_t i = 0; i < plies_.size(); ++i)
        if (plies_[i].find(cherche) != std::string::npos) trouvees.push_back(static_cast<int>(i));
    // Equal ranks keep the order of the entries. An empty text matches everything and is not
    // ranked, so the full list stays in the order given.
    if (!cherche.empty()) std::ranges::stable_sort(trouvees, {}, [&](int i) { return rang(cherche, i); });
    return trouvees;
}

/// What the list offers for a text that was typed.
std::vector<int> SearchableComboBox::propositions(const std::string& texte) const {
    const std::string nom(rogner(texte));
    if (nom.empty()) return {};
    std::vector<int> trouvees = trouver(texte);
    // Searching the matches is enough, as an entry with this very label contains the text. With
    // "411 — Clients", typing "Clients" offers no creation, while "Client" offers the entry and
    // then the creation. Standing last, it is selected at first only when nothing matches.
    if (creer_ && std::ranges::none_of(trouvees, [&](int i) { return plier(libelle(i)) == plier(nom); }))
        trouvees.push_back(CREATION);
    return trouvees;
}

void SearchableComboBox::demander() {
    champ_->SetFocus();
    champ_->SelectAll();
    // An empty field yields no proposals, so nothing opens.
    if (choisie() < 0) proposer(propositions(valeur()));
}

/// Shows these entries under the field; none closes the list.
void SearchableComboBox::proposer(std::vector<int> trouvees) {
    if (trouvees.empty()) {
        if (popup_ && popup_->IsShown()) popup_->Dismiss();
        return;
    }
    if (!popup_) {
        popup_ = new PopupPropositions(this, entrees_, [this](int i) { retenir(i); });
        ui::garder_clavier(popup_, champ_);
    }
    popup_->montrer(std::move(trouvees), choisie_);
}

void SearchableComboBox::retenir(int i) {
    // Has to come before choisir, which would empty the field for a negative position and lose the
    // text that creer_ is to receive.
    if (i == CREATION) return CallAfter([this] { creer_(std::string(rogner(valeur()))); });  // once the list is gone
    choisir(i);
    champ_->SetInsertionPointEnd();
    if (action_) action_();
}

void SearchableComboBox::sur_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    const bool ouvert = popup_ && popup_->IsShown();
    // With the list closed, these keys open it on all the entries and not just on those that match
    // the text.
    if (!ouvert && (touche == WXK_DOWN || touche == WXK_F4)) return proposer(trouver(""));
    // A key used here is not skipped, so it goes no further: Escape closes the list alone. A page
    // moves by 8 where 9 rows show.
    if (ouvert) switch (touche) {
            case WXK_DOWN: return popup_->deplacer(1);
            case WXK_UP: return popup_->deplacer(-1);
            case WXK_PAGEDOWN: return popup_->deplacer(8);
            case WXK_PAGEUP: return popup_->deplacer(-8);
            case WXK_RETURN:
            case WXK_NUMPAD_ENTER: return popup_->prendre();
            case WXK_ESCAPE: return proposer({});
            default: break;
        }
    e.Skip();
}
