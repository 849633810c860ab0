/*
 * Lays the widgets of a strip into a wrapping sizer and keeps the strip's minimum height in step
 * with the lines they take. The `add_` methods that make a field pass it through `poser`, which
 * joins it to a waiting label and adds the margins, then record in `retours_` how to put it back.
 * After `add_stretch`, `suite_` points to a nested sizer, so later widgets stay together at the
 * right end. Size events first shrink the search fields, then measure the height. `done` comes
 * last: it places a label still waiting and does the first layout.
 */
#include "ui/outils/page_toolbar.h"

#include "base/textes.h"
#include "ui/outils/ecran.h"

#include <wx/dateevt.h>
#include <wx/wrapsizer.h>
#include <algorithm>

using ui::C;

namespace {

constexpr int HAUTEUR = 46, BORD = 6, ENTRE_LIGNES = 2;
constexpr int FLECHE = 40;  // of a choice, and its margins
constexpr int LOUPE = 50;   // of a search, and its margins
constexpr int RECHERCHE_MIN = 130;

/// The first word found in a label gives the icon.
constexpr std::pair<std::string_view, const char*> ICONES[] = {
    {"supprim", "delete"}, {"modifi", "edit"}, {"nouve", "new"}, {"pdf", "pdf"}, {"excel", "excel"}, {"imprim", "print"},
};

// The order of the table decides when two words fit: "Imprimer le PDF" gives "pdf", which stands
// before "imprim". Without a match the result is empty and the button keeps its text.
std::string icone_de(std::string_view libelle) {
    const std::string bas = minuscules(libelle);
    for (const auto& [mot, icone] : ICONES)
        if (bas.find(mot) != std::string::npos) return icone;
    return {};
}

}  // namespace

PageToolBar::PageToolBar(wxWindow* parent)
    : ui::Panel(parent),
      rangees_(new wxWrapSizer(wxHORIZONTAL, wxREMOVE_LEADING_SPACES)),
      suite_(rangees_) {
    SetBackgroundColour(C::SURFACE);
    SetMinSize(FromDIP(wxSize(-1, HAUTEUR)));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(rangees_, 1, wxEXPAND | wxALL, FromDIP(BORD));
    SetSizer(pile);
    // The sizer above does not ask how high a second line makes the strip.
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        e.Skip();
        const int largeur = GetClientSize().x - 2 * FromDIP(BORD);
        if (largeur <= 0) return;  // the page has no size yet
        // The wrapping sizer has to know the width before `CalcMin` can tell how many lines it
        // needs.
        rangees_->InformFirstDirection(wxHORIZONTAL, largeur, -1);
        if (!mesurer_hauteur()) return;
        // The parent is laid out after this event, not within it, since the event may come from
        // the parent's own layout. If that layout has already given the new height, there is
        // nothing left to do.
        CallAfter([this] {
            if (GetSize().y != GetMinSize().y) GetParent()->Layout();
        });
    });
}

bool PageToolBar::mesurer_hauteur() {
    // At 100 % scale, lines of 68 pixels in all need 68 + 2 * 6 = 80; one line of up to 34 stays
    // at 46. The result is in real pixels, so it is not scaled again.
    const int hauteur = std::max(FromDIP(HAUTEUR), rangees_->CalcMin().y + 2 * FromDIP(BORD));
    if (hauteur == GetMinSize().y) return false;
    SetMinSize({-1, hauteur});
    return true;
}

// Before the stretch the margin follows each widget. After it the margin comes before each widget
// but the first, so that the last one touches the edge. A waiting label goes into one small sizer
// with its field, so a line break cannot part them.
template <typename T>
T* PageToolBar::poser(T* champ, int marge, int largeur) {
    if (largeur > 0) champ->SetMinSize(FromDIP(wxSize(largeur, -1)));
    const auto flags = wxSizerFlags().Align(wxALIGN_CENTRE_VERTICAL).Border(wxTOP | wxBOTTOM, FromDIP(ENTRE_LIGNES));
    const bool a_la_fin = suite_ != rangees_;  // which ends at the edge of the strip
    if (a_la_fin && !suite_->IsEmpty()) suite_->AddSpacer(FromDIP(marge));
    if (libelle_) {
        auto* ensemble = new wxBoxSizer(wxHORIZONTAL);
        ensemble->Add(std::exchange(libelle_, nullptr), 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(4));
        ensemble->Add(champ, 0, wxALIGN_CENTRE_VERTICAL);
        suite_->Add(ensemble, flags);
    } else {
        suite_->Add(champ, flags);
    }
    if (!a_la_fin) add_spacer(marge);
    return champ;
}

/// For `add_reset`.
template <typename T>
T* PageToolBar::memoriser(T* champ) {
    // The starting value is read here, so a field must have its first selection or text before it
    // is passed in.
    retours_.push_back([champ, debut = champ->valeur()] { champ->mettre(debut); });
    return champ;
}

void PageToolBar::add_reset(ui::Action action) {
    // On a small screen its name would fall onto a line of its own.
    const bool etroit = ecran::zone_pour(this).width < FromDIP(1200);
    add_button(
        "Réinitialiser",
        [this, action = std::move(action)] {
            // The list is read at the click, so fields added after this button are put back too.
            for (const auto& retour : retours_) retour();
            action();
        },
        ui::Habit::SECONDAIRE, etroit ? "close" : "");
}

ui::SearchCtrl* PageToolBar::add_search(ui::Action action, std::string_view indice, int largeur) {
    auto* champ = poser(new ui::SearchCtrl(this, indice), 8, largeur);
    const int entier = champ->GetTextExtent(champ->GetDescriptiveText()).x + FromDIP(LOUPE);
    // The hint must be readable in full, even when `largeur` is smaller. Both widths are already
    // in real pixels.
    if (champ->GetMinWidth() < entier) champ->SetMinSize({entier, -1});
    champ->Bind(wxEVT_TEXT, [action](wxCommandEvent&) { action(); });
    champ->Bind(wxEVT_SEARCH, [action](wxCommandEvent&) { action(); });
    retrecir_d_abord(champ);
    return memoriser(champ);
}

void PageToolBar::retrecir_d_abord(wxWindow* champ) {
    // Handlers bound later run first, so this one sets the width before the constructor's handler
    // measures the height. `pleine` is taken now: the field must already have its final minimum
    // width.
    Bind(wxEVT_SIZE, [this, champ, pleine = champ->GetMinSize().x](wxSizeEvent& e) {
        e.Skip();
        int en_trop = 2 * FromDIP(BORD) - GetClientSize().x;
        for (wxSizerItem* place : rangees_->GetChildren())
            if (place->IsShown()) en_trop += place->CalcMin().x;
        // Counts the field at its full width, however narrow it is at present, so it can grow
        // again. At 100 % scale, a strip of 600 with widgets of 640 is 640 + 12 - 600 = 52 too
        // wide: a field of 240 goes to 188. If it would fall below 130, it keeps its full width
        // and the strip wraps instead.
        en_trop += pleine - champ->GetMinSize().x;
        const int reste = pleine - std::max(0, en_trop);
        champ->SetMinSize({reste < FromDIP(RECHERCHE_MIN) ? pleine : reste, -1});
    });
}

SearchableComboBox* PageToolBar::add_searchable_combo(const ui::Entrees& entrees, ui::Action action, std::string_view indice,
                                                      int largeur) {
    auto* champ = poser(new SearchableComboBox(this, indice, std::move(action)), 8, largeur);
    champ->set_items(entrees);
    retrecir_d_abord(champ);
    return memoriser(champ);
}

ui::Choice* PageToolBar::add_choice(const ui::Entrees& entrees, ui::Action action, int largeur, int choisie) {
    auto* choix = poser(new ui::Choice(this, entrees), 8, largeur);
    choix->SetSelection(choisie);
    const int entiere = choix->GetTextExtent(choix->GetStringSelection()).x + FromDIP(FLECHE);
    // Widened for the entry selected at the start only; a longer one chosen later does not change
    // the width.
    if (largeur > 0 && choix->GetMinWidth() < entiere) choix->SetMinSize({entiere, -1});
    choix->Bind(wxEVT_CHOICE, [action = std::move(action)](wxCommandEvent&) { action(); });
    return memoriser(choix);
}

ui::Button* PageToolBar::add_button(std::string_view libelle, ui::Action action, ui::Habit habit,
                                    std::optional<std::string> icone) {
    // No value means "look it up"; an empty string means "no icon". With an icon the leading plus
    // is dropped: "+ Nouveau" becomes "Nouveau".
    if (!icone) icone = icone_de(libelle);
    if (!icone->empty())
        while (libelle.starts_with('+') || libelle.starts_with(' ')) libelle.remove_prefix(1);
    return poser(new ui::Button(this, libelle, {.action = std::move(action), .habit = habit, .icone = *icone}), 6);
}

ui::StaticText* PageToolBar::add_label(std::string_view texte) {
    auto* libelle = new ui::StaticText(this, texte, ui::font(9), C::TEXT2);
    libelle_ = libelle;
    return libelle;
}

ui::CheckBox* PageToolBar::add_checkbox(std::string_view libelle, bool cochee, ui::Action action) {
    auto* coche = poser(new ui::CheckBox(this, libelle, cochee), 8);
    coche->Bind(wxEVT_CHECKBOX, [action = std::move(action)](wxCommandEvent&) { action(); });
    retours_.push_back([=] { coche->SetValue(cochee); });
    return coche;
}

ui::TextCtrl* PageToolBar::add_text_ctrl(std::string_view indice, ui::Action action, int largeur) {
    auto* champ = poser(new ui::TextCtrl(this, indice), 8, largeur);
    champ->Bind(wxEVT_TEXT, [action = std::move(action)](wxCommandEvent&) { action(); });
    return memoriser(champ);
}

ui::DatePicker* PageToolBar::add_date_picker(ui::Action action) {
    auto* date = new ui::DatePicker(this, true);
    poser(date, 8);
    date->Bind(wxEVT_DATE_CHANGED, [action = std::move(action)](wxDateEvent&) { action(); });
    return memoriser(date);
}

void PageToolBar::add_field(wxWindow* champ, int largeur, ui::Action vider) {
    poser(champ, 8, largeur);
    retours_.push_back(std::move(vider));
}

void PageToolBar::add_separator() {
    auto* trait = new ui::Panel(this, wxID_ANY, wxDefaultPosition, FromDIP(wxSize(1, 24)));
    trait->SetBackgroundColour(C::BORDER);
    // Also places a waiting label, which `poser` would otherwise join to the line as if it were a
    // field.
    add_spacer(6);
    poser(trait, 12);
}

void PageToolBar::poser_libelle() {
    if (wxWindow* libelle = std::exchange(libelle_, nullptr)) poser(libelle, 4);
}

void PageToolBar::add_stretch() {
    poser_libelle();
    rangees_->AddStretchSpacer();
    // To the wrapping sizer this nested one is a single item, so its widgets change line together.
    rangees_->Add(suite_ = new wxBoxSizer(wxHORIZONTAL), wxSizerFlags().Align(wxALIGN_CENTRE_VERTICAL));
}

void PageToolBar::add_spacer(int largeur) {
    poser_libelle();
    suite_->AddSpacer(FromDIP(largeur));
}

void PageToolBar::done() {
    poser_libelle();
    mesurer_hauteur();  // of one line: the page is laid out once where that is enough
    Layout();
}

// Margins at the sides only: the strip touches the top of the page. The page takes ownership of
// the sizers.
void remplir_page(wxWindow* page, wxSizer* contenu) {
    auto* marges = new wxBoxSizer(wxVERTICAL);
    marges->Add(contenu, 1, wxEXPAND | wxLEFT | wxRIGHT, ui::a_l_echelle(page, ui::MARGE - ui::ECART));
    page->SetSizer(marges);
}
