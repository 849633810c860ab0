#include "ui/outils/widgets.h"

#include "base/textes.h"
#include "ui/outils/icons.h"
#include "utils/langues.h"

namespace ui {

static constexpr int HAUTEUR_LIGNE = 22;

// Texts ------------------------------------------------------------------------------------------------------

StaticText::StaticText(wxWindow* parent, std::string_view texte, const wxFont& police, const wxColour& couleur, long style)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style) {
    SetFont(police);
    SetForegroundColour(couleur);
    aerer(this);
    SetLabel(texte);
}

void StaticText::Wrap(int largeur) {
    pli_ = largeur;
    retraduire();
    if (ui::source(this).empty()) wxStaticText::Wrap(largeur);
}

void StaticText::ecrire(Cle cle, const wxString& texte) {
    Traduit::ecrire(cle, texte);
    if (cle == Cle::LABEL && pli_) wxStaticText::Wrap(pli_);
}

FieldLabel::FieldLabel(wxWindow* parent, std::string_view libelle, bool obligatoire)
    : StaticText(parent, "", font(9), obligatoire ? C::DANGER_TEXT : C::TEXT2) {
    const auto nu = rogner(libelle);
    SetLabel(obligatoire && !nu.ends_with('*') ? std::string(nu) + " *" : std::string(libelle));
}

// Buttons ----------------------------------------------------------------------------------------------------

Button::Button(wxWindow* parent, std::string_view libelle, Options options)
    : Traduit(parent, options.id, wxString(options.icone.empty() ? L" " : L""), wxDefaultPosition, wxDefaultSize,
              options.icone.empty() ? 0 : wxBU_NOTEXT | wxBU_EXACTFIT) {
    habiller(this, options.habit);
    if (options.icone.empty()) {
        SetLabel(libelle);
    } else {
        SetToolTip(libelle);
        const wxColour& teinte = options.habit == Habit::PRIMAIRE ? C::WHITE
                                 : options.habit == Habit::DANGER ? C::DANGER_TEXT
                                                                  : C::TEXT;
        SetBitmap(get_icon(options.icone, 18, teinte));
    }
    if (options.action) Bind(wxEVT_BUTTON, [action = std::move(options.action)](wxCommandEvent&) { action(); });
    if (options.habit == Habit::PRIMAIRE && dynamic_cast<wxDialog*>(wxGetTopLevelParent(parent))) SetDefault();
}

ToggleButton::ToggleButton(wxWindow* parent, std::string_view libelle, bool enfonce) : Traduit(parent, wxID_ANY, wxString()) {
    SetLabel(libelle);
    SetValue(enfonce);
}

CheckBox::CheckBox(wxWindow* parent, std::string_view libelle, bool cochee, long style)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style) {
    SetLabel(libelle);
    SetValue(cochee);
}

RadioButton::RadioButton(wxWindow* parent, std::string_view libelle, long style)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style) {
    SetLabel(libelle);
}

// Fields -----------------------------------------------------------------------------------------------------

TextCtrl::TextCtrl(wxWindow* parent, std::string_view indice, long style)
    : Saisie(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style) {
    if (!indice.empty()) SetHint(indice);
    if (style & wxTE_READONLY) marquer_fige(this, true);
    InvalidateBestSize();
}

void TextCtrl::SetEditable(bool modifiable) {
    Saisie::SetEditable(modifiable);
    marquer_fige(this, !modifiable);
}

wxSize TextCtrl::DoGetBestSize() const {
    // The toolkit adds a margin of its own to what the native field asks for.
    wxSize taille = wxTextCtrl::DoGetBestSize();
    if (!IsMultiLine()) taille.y = wxControl::DoGetBestSize().y;
    return taille;
}

SearchCtrl::SearchCtrl(wxWindow* parent, std::string_view indice) : Saisie(parent, wxID_ANY) {
    SetHint(indice);
}

SpinCtrl::SpinCtrl(wxWindow* parent, int min, int max, int valeur)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS, min, max, valeur) {}

// Choices ----------------------------------------------------------------------------------------------------

template <class Base>
void Liste<Base>::retraduire() {
    Traduit<Base>::retraduire();
    const int choisie = this->GetSelection();
    std::vector<wxString> sources;
    for (unsigned i = 0; i < this->GetCount(); ++i) sources.push_back(GetString(i));
    registre_.vider();
    for (unsigned i = 0; i < sources.size(); ++i)
        if (const wxString affiche = registre_.montrer(sources[i]); affiche != Base::GetString(i)) Base::SetString(i, affiche);
    if (choisie != wxNOT_FOUND && !std::is_base_of_v<wxCheckListBox, Base>) this->SetSelection(choisie);
    this->InvalidateBestSize();
}
template class Liste<wxChoice>;
template class Liste<wxComboBox>;
template class Liste<wxListBox>;
template class Liste<wxCheckListBox>;

Choice::Choice(wxWindow* parent, const Entrees& entrees) : Liste(parent, wxID_ANY) {
    remplir(entrees);
}

ComboBox::ComboBox(wxWindow* parent, const Entrees& entrees, std::string_view texte, long style)
    : Liste(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, 0, nullptr, style) {
    remplir(entrees);
    if (!texte.empty()) mettre(texte);
}

void ComboBox::retraduire() {
    const std::string texte = valeur();
    Liste::retraduire();
    if (GetSelection() == wxNOT_FOUND) mettre(texte);
}

ListBox::ListBox(wxWindow* parent, const Entrees& entrees, long style)
    : Liste(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, 0, nullptr, style) {
    remplir(entrees);
}

CheckListBox::CheckListBox(wxWindow* parent, const Entrees& entrees) : Liste(parent, wxID_ANY) {
    remplir(entrees);
}

// Tables and pages -------------------------------------------------------------------------------------------

#if defined(__WXMSW__)
static constexpr long TRAITS_A_NOUS = 0;
#else
static constexpr long TRAITS_A_NOUS = wxLC_HRULES;  // the toolkit's own are as dark as disabled texts
#endif

ListCtrl::ListCtrl(wxWindow* parent, long style)
    : Traduit(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, (style | wxBORDER_NONE) & ~TRAITS_A_NOUS) {
    SetBackgroundColour(C::SURFACE);
    SetFont(font(10));
    SetHeaderAttr(wxItemAttr(C::TEXT2, wxNullColour, bold(9)));
    // Rows are as high as an image of the list, were there any.
    auto* images = new wxImageList(1, FromDIP(HAUTEUR_LIGNE));
    images->Add(wxBitmap(1, FromDIP(HAUTEUR_LIGNE)));
    AssignImageList(images, wxIMAGE_LIST_SMALL);
    if (style & TRAITS_A_NOUS) tracer_les_lignes();
}

wxWindow* ListCtrl::zone_des_lignes() const {
    wxWindow* zone = nullptr;
    for (wxWindow* enfant : GetChildren())
        if (!zone || enfant->GetSize().y > zone->GetSize().y) zone = enfant;
    return zone ? zone : const_cast<ListCtrl*>(this);
}

void ListCtrl::tracer_les_lignes() {
    wxWindow* zone = zone_des_lignes();
    zone->Bind(wxEVT_PAINT, [this, zone, en_cours = false](wxPaintEvent& e) mutable {
        if (en_cours) return e.Skip();
        en_cours = true;
        zone->ProcessWindowEvent(e);  // the rows first
        en_cours = false;
        wxPaintDC dc(zone);
        dc.SetPen(wxPen(C::BORDER));
        const long fin = std::min<long>(GetItemCount(), GetTopItem() + GetCountPerPage() + 2);
        for (long i = GetTopItem(); i < fin; ++i) {
            wxRect ligne;
            GetItemRect(i, ligne);
            const int y = ligne.GetBottom() - (zone == this ? 0 : zone->GetPosition().y);
            dc.DrawLine(0, y, zone->GetClientSize().x, y);
        }
    });
}

long ListCtrl::AppendColumn(std::string_view titre, int largeur, wxListColumnFormat cote) {
    return InsertColumn(GetColumnCount(), titre, largeur, cote);
}

long ListCtrl::InsertColumn(long position, std::string_view titre, int largeur, wxListColumnFormat cote) {
    return wxListCtrl::InsertColumn(position, titres_.montrer(en_wx(titre)), cote, largeur);
}

static wxString titre_de(const wxListCtrl& liste, int colonne) {
    wxListItem item;
    item.SetMask(wxLIST_MASK_TEXT);
    liste.GetColumn(colonne, item);
    return item.GetText();
}

std::string ListCtrl::titre(int colonne) const {
    return en_utf8(titres_.source(titre_de(*this, colonne)));
}

void ListCtrl::retraduire() {
    Traduit::retraduire();
    std::vector<wxString> sources;
    for (int i = 0; i < GetColumnCount(); ++i) sources.push_back(titres_.source(titre_de(*this, i)));
    titres_.vider();
    for (int i = 0; i < GetColumnCount(); ++i) {
        wxListItem item;
        item.SetMask(wxLIST_MASK_TEXT);
        item.SetText(titres_.montrer(sources[static_cast<std::size_t>(i)]));
        SetColumn(i, item);
    }
}

Grid::Grid(wxWindow* parent, int lignes, const Entrees& colonnes) : Traduit(parent, wxID_ANY) {
    CreateGrid(lignes, static_cast<int>(colonnes.size()));
    for (int i = 0; i < GetNumberCols(); ++i) SetColLabelValue(i, colonnes[static_cast<std::size_t>(i)]);
    SetBackgroundColour(C::SURFACE);
    SetDefaultCellBackgroundColour(C::SURFACE);
    SetDefaultCellTextColour(C::TEXT);
    SetDefaultCellFont(font(9));
    SetLabelBackgroundColour(C::HEADER_BG);
    SetLabelTextColour(C::TEXT2);
    SetLabelFont(bold(9));
    SetGridLineColour(C::BORDER);
    SetSelectionBackground(C::SELECTED);
    SetSelectionForeground(C::TEXT);
    SetDefaultRowSize(FromDIP(28));
    SetColLabelSize(FromDIP(30));
    HideRowLabels();
    SetDefaultCellAlignment(wxALIGN_INVALID, wxALIGN_CENTRE);
    SetDefaultCellOverflow(false);
}

std::string Grid::tr_titre(std::string_view titre) {
    return tr_libelle(titre);
}

Notebook::Notebook(wxWindow* parent) : Traduit(parent, wxID_ANY) {}

void Notebook::AddPage(wxWindow* page, std::string_view titre, bool choisie) {
    wxNotebook::AddPage(page, titres_.montrer(en_wx(titre)), choisie);
}

std::string Notebook::titre(int page) const {
    return en_utf8(titres_.source(GetPageText(static_cast<std::size_t>(page))));
}

void Notebook::retraduire() {
    Traduit::retraduire();
    std::vector<wxString> sources;
    for (std::size_t i = 0; i < GetPageCount(); ++i) sources.push_back(titres_.source(GetPageText(i)));
    titres_.vider();
    for (std::size_t i = 0; i < GetPageCount(); ++i) SetPageText(i, titres_.montrer(sources[i]));
}

// Small pieces of screens --------------------------------------------------------------------------------------

Divider::Divider(wxWindow* parent) : wxPanel(parent, wxID_ANY, wxDefaultPosition, wxSize(-1, 1)) {
    SetMinSize({-1, 1});
    SetBackgroundColour(C::BORDER);
}

SectionHeader::SectionHeader(wxWindow* parent, std::string_view titre, std::string_view lien, Action action) : Panel(parent) {
    SetBackgroundColour(C::SURFACE);
    vn_theme::a_peindre(
        this,
        [this](vn_theme::Contexte& p) {
            vn_theme::rounded(*p.gc, 0, p.hauteur - 1, p.largeur, 1, 0, C::BORDER);
            vn_theme::rounded(*p.gc, 0, FromDIP(8), FromDIP(3), p.hauteur - FromDIP(16), 1.5, C::ACCENT);
        },
        vn_theme::SURFACE);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(new StaticText(this, titre, bold(12)), 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(14));
    if (!lien.empty() && action)
        sizer->Add(new Button(this, lien, {.action = std::move(action), .habit = Habit::DISCRET}), 0, wxALIGN_CENTER_VERTICAL);
    SetSizer(sizer);
    SetMinSize({-1, FromDIP(40)});
}

}  // namespace ui
