#include "ui/outils/widgets.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "ui/outils/icons.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <wx/textwrapper.h>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

#ifdef __WXMSW__
static constexpr int HAUTEUR_LIGNE = 29;
#else
static constexpr int HAUTEUR_LIGNE = 22;  // to which the toolkit adds a margin
#endif
static constexpr int MARGE_CASE = 8;

/// The size of a widget until it is laid out. Without one the toolkit would measure it as it is made, and again once it has its
/// font, its text and its entries.
static const wxSize SANS_MESURE(1, 1);

void SplitterWindow::DrawSash(wxDC& dc) {
#ifdef __WXMSW__  // elsewhere the window itself shows there
    const wxSize taille = GetClientSize();
    const int large = GetSashSize();
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(C::BG);
    if (IsSplit() && GetSplitMode() == wxSPLIT_VERTICAL)
        dc.DrawRectangle(GetSashPosition(), 0, large, taille.y);
    else if (IsSplit())
        dc.DrawRectangle(0, GetSashPosition(), taille.x, large);
#else
    (void)dc;
#endif
}

// Texts ------------------------------------------------------------------------------------------------------

StaticText::StaticText(wxWindow* parent, std::string_view texte, const wxFont& police, const wxColour& couleur, long style) {
    // Before the native widget exists: it is dressed once.
    wxWindow::SetFont(police);
    wxWindow::SetForegroundColour(couleur);
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    aerer(this);
    SetLabel(texte);
}

/// Without what stands wider than `largeur`: the path of a file is a single word.
static wxString couper_les_longs(const wxWindow& texte, const wxString& lignes, int largeur) {
    wxString coupees;
    for (wxString ligne : wxSplit(lignes, '\n', '\0')) {
        while (ligne.length() > 1 && texte.GetTextExtent(ligne).x > largeur) {
            std::size_t n = ligne.length() - 1;
            while (n > 1 && texte.GetTextExtent(ligne.Left(n)).x > largeur) --n;
            const std::size_t signe = ligne.Left(n).find_last_of(L" /\\_-.");
            if (signe != wxString::npos && signe > n / 2) n = signe + 1;
            coupees += ligne.Left(n) + '\n';
            ligne = ligne.Mid(n).Trim(false);
        }
        coupees += ligne + '\n';
    }
    return coupees.RemoveLast();
}

wxString joindre_les_signes(wxString texte, wxUniChar blanc) {
    texte.Replace(L"« ", wxString(L"«") + blanc);
    for (const wchar_t signe : {L'»', L':', L';', L'!', L'?', L'%'})
        texte.Replace(wxString(L" ") + signe, wxString(blanc) + signe);
    return texte;
}

wxString en_lignes(const wxWindow& fenetre, const wxString& texte, int largeur) {
    struct Lignes : wxTextWrapper {
        wxString toutes;
        void OnOutputLine(const wxString& ligne) override { toutes += ligne; }
        void OnNewLine() override { toutes += '\n'; }
    } pliees;
    const wxUniChar insecable = L'\u2007';  // the toolkit breaks at the usual one
    pliees.Wrap(const_cast<wxWindow*>(&fenetre), joindre_les_signes(texte, insecable), largeur > 0 ? largeur : -1);
    pliees.toutes.Replace(insecable, L" ");
    // A line goes the way of its text, not of its own first word: this mark stands in texts that are read both ways.
    const wxString vers_la_gauche = L"\u200F";
    if (texte.Contains(vers_la_gauche)) pliees.toutes.Replace(L"\n", L"\n" + vers_la_gauche);
    return largeur > 0 ? couper_les_longs(fenetre, pliees.toutes, largeur) : pliees.toutes;
}

void StaticText::Wrap(int largeur) {
    pli_ = largeur;
    retraduire();
    if (ui::source(this).empty()) wxStaticText::SetLabel(en_lignes(*this, GetLabel(), pli_));
}

void StaticText::ecrire(Cle cle, const wxString& texte) {
    Traduit::ecrire(cle, cle == Cle::LABEL && pli_ ? en_lignes(*this, texte, pli_) : texte);
}

std::string qui_tiennent(const wxWindow& label, std::vector<std::string> parties, std::string_view separateur) {
    while (parties.size() > 1 && label.GetTextExtent(en_wx(joindre(parties, separateur))).x > label.GetSize().x)
        parties.pop_back();
    return joindre(parties, separateur);
}

FieldLabel::FieldLabel(wxWindow* parent, std::string_view libelle, bool obligatoire)
    : StaticText(parent, "", font(9), obligatoire ? C::DANGER_TEXT : C::TEXT2, wxST_NO_AUTORESIZE | wxST_ELLIPSIZE_END) {
    const auto nu = rogner(libelle);
    SetLabel(obligatoire && !nu.ends_with('*') ? std::string(nu) + " *" : std::string(libelle));
    // French ones have room in the usual size.
    if (langues::est_traduite() || texte_a_l_etroit()) Bind(wxEVT_SIZE, [this](wxSizeEvent& e) { tenir(), e.Skip(); });
}

/// Written smaller before it is cut.
void FieldLabel::tenir() {
    static constexpr int PETIT = 7;
    for (int corps = 9;; --corps) {
        const wxFont police = font(corps);
        int largeur = 0;
        GetTextExtent(GetLabelText(), &largeur, nullptr, nullptr, nullptr, &police);
        if (largeur > GetSize().x && corps > PETIT) continue;
        if (police == GetFont()) return;
        SetMinSize({GetMinSize().x, GetSize().y});  // what stands below stays in line with its neighbours
        SetFont(police);
        return;
    }
}

// Buttons ----------------------------------------------------------------------------------------------------

#ifdef __WXGTK__
/// For some words the toolkit takes those of the desktop, which may speak another language than the user.
static void garder_nos_mots(GtkButton* natif, GParamSpec*, void* bouton) {
    if (!gtk_button_get_use_stock(natif)) return;
    gtk_button_set_use_stock(natif, false);
    gtk_button_set_label(natif, en_utf8(static_cast<Button*>(bouton)->GetLabelText()).c_str());
}
#endif

Button::Button(wxWindow* parent, std::string_view libelle, Options options) {
#ifdef __WXGTK__
    // Without text at first: GTK would make a label, only to make another.
    Create(parent, options.id, wxString(), wxDefaultPosition, SANS_MESURE, wxBU_NOTEXT | wxBU_EXACTFIT);
    if (options.icone.empty()) SetWindowStyleFlag(GetWindowStyleFlag() & ~(wxBU_NOTEXT | wxBU_EXACTFIT));
#else
    Create(parent, options.id, wxString(options.icone.empty() ? L" " : L""), wxDefaultPosition, SANS_MESURE,
           options.icone.empty() ? 0 : wxBU_NOTEXT | wxBU_EXACTFIT);
#endif
    SetMinSize(wxDefaultSize);
    habiller(this, options.habit);
#ifdef __WXGTK__
    g_signal_connect(GetHandle(), "notify::use-stock", G_CALLBACK(garder_nos_mots), this);
#endif
    if (options.icone.empty()) {
        SetLabel(libelle);
    } else {
        SetToolTip(libelle);
        const wxColour& teinte = options.habit == Habit::PRIMAIRE  ? C::WHITE
                                 : options.habit == Habit::DANGER  ? C::DANGER_TEXT
                                 : options.habit == Habit::DISCRET ? C::TEXT2
                                                                   : C::TEXT;
        SetBitmap(get_icon(options.icone, 18, teinte));
        SetBitmapDisabled(get_icon(options.icone, 18, C::ICON_MUTED));
    }
    if (options.action) Bind(wxEVT_BUTTON, [action = std::move(options.action)](wxCommandEvent&) { action(); });
    if (options.habit == Habit::PRIMAIRE && dynamic_cast<wxDialog*>(wxGetTopLevelParent(parent))) SetDefault();
}

ToggleButton::ToggleButton(wxWindow* parent, std::string_view libelle, bool enfonce) : Traduit(parent, wxID_ANY, wxString()) {
    habiller(this, Habit::SECONDAIRE);
    SetLabel(libelle);
    SetValue(enfonce);
}

CheckBox::CheckBox(wxWindow* parent, std::string_view libelle, bool cochee, long style) {
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    SetLabel(libelle);
    SetValue(cochee);
    orienter(this);
}

RadioButton::RadioButton(wxWindow* parent, std::string_view libelle, long style) {
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    SetLabel(libelle);
    orienter(this);
}

// Fields -----------------------------------------------------------------------------------------------------

/// A click that brings the keyboard to a number selects it, as Tab does: what is typed next would join its digits, and 10 000
/// before a 0 is 100 000.
static void choisir_au_clic(wxTextCtrl* champ) {
    const auto arrive = std::make_shared<bool>(false);
    champ->Bind(wxEVT_LEFT_DOWN, [=](wxMouseEvent& e) {
        *arrive = !champ->HasFocus();
        e.Skip();
    });
    champ->Bind(wxEVT_LEFT_UP, [=](wxMouseEvent& e) {
        if (std::exchange(*arrive, false) && champ->GetStringSelection().empty()) champ->CallAfter([=] { champ->SelectAll(); });
        e.Skip();
    });
}

/// What the keyboard comes to is selected whole; a name too long for its field is read from its beginning all the same.
static void montrer_le_debut(wxTextCtrl* champ) {
    champ->Bind(wxEVT_SET_FOCUS, [=](wxFocusEvent& e) {
        e.Skip();
        champ->CallAfter([=] {
            if (!champ->HasFocus() || champ->GetStringSelection() != champ->GetValue()) return;
            const long fin = champ->GetLastPosition();
#ifdef __WXGTK__
            champ->SetSelection(0, fin);  // the caret stands at the first of the two
#else
            champ->SetSelection(fin, 0);
#endif
        });
    });
}

/// On several lines the toolkit writes the hint itself, in a grey that is hard to read.
static void foncer_l_indice(wxTextCtrl* champ) {
    const auto foncer = [champ] {
        if (champ->GetForegroundColour() == *wxLIGHT_GREY) champ->SetStyle(0, champ->GetLastPosition(), wxTextAttr(C::TEXT2));
    };
    foncer();
    champ->Bind(wxEVT_KILL_FOCUS, [=](wxFocusEvent& e) {
        e.Skip();
        champ->CallAfter(foncer);
    });
}

TextCtrl::TextCtrl(wxWindow* parent, std::string_view indice, long style) {
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    encadrer(this);
    if (!indice.empty()) SetHint(indice);
    if (!indice.empty() && style & wxTE_MULTILINE) foncer_l_indice(this);
    if (style & wxTE_READONLY) marquer_fige(this, true);
    if (style & wxTE_RIGHT) choisir_au_clic(this);
    if (!(style & (wxTE_RIGHT | wxTE_MULTILINE))) montrer_le_debut(this);
}

/// On several lines, a text that takes the place of the hint would keep its grey.
void TextCtrl::mettre(std::string_view texte) {
    Saisie::mettre(texte);
    if (IsMultiLine() && !GetHint().empty()) SetStyle(0, GetLastPosition(), wxTextAttr(C::TEXT));
}

void TextCtrl::SetEditable(bool modifiable) {
    Saisie::SetEditable(modifiable);
    marquer_fige(this, !modifiable);
}

wxSize TextCtrl::DoGetBestSize() const {
    wxSize taille = wxTextCtrl::DoGetBestSize();
#ifdef __WXGTK__
    // The toolkit adds a margin of its own to what the native field asks for.
    if (!IsMultiLine()) taille.y = wxControl::DoGetBestSize().y;
#else
    if (!IsMultiLine()) taille = avec_cadre(this, taille);
#endif
    return taille;
}

SearchCtrl::SearchCtrl(wxWindow* parent, std::string_view indice) : Saisie(parent, wxID_ANY) {
    encadrer(this);
    InvalidateBestSize();  // measured without its frame, as it was made
    SetMaxLength(255);     // a whole document pasted by mistake would be looked for, word by word
    SetHint(indice);
}

SpinCtrl::SpinCtrl(wxWindow* parent, int min, int max, int valeur)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS, min, max, valeur) {
    encadrer(this);
}

#ifdef __WXGTK__
// The native field knows the point alone: "2,5" would be read as 25.
static gint lire_nombre(GtkSpinButton* champ, double* valeur, void*) {
    const auto lu = lire_saisie(gtk_entry_get_text(GTK_ENTRY(champ)));
    if (!lu) return GTK_INPUT_ERROR;
    *valeur = *lu;
    return TRUE;
}
static gboolean ecrire_nombre(GtkSpinButton* champ, void*) {
    const std::string texte = affichage::montant(gtk_adjustment_get_value(gtk_spin_button_get_adjustment(champ)),
                                                 static_cast<int>(gtk_spin_button_get_digits(champ)));
    if (texte != gtk_entry_get_text(GTK_ENTRY(champ))) gtk_entry_set_text(GTK_ENTRY(champ), texte.c_str());
    return TRUE;
}
#else
bool SpinCtrlDouble::DoTextToValue(const wxString& texte, double* valeur) {
    const auto lu = lire_saisie(en_utf8(texte));
    if (lu) *valeur = *lu;
    return lu.has_value();
}
wxString SpinCtrlDouble::DoValueToText(double valeur) {
    return en_wx(affichage::montant(valeur, static_cast<int>(GetDigits())));
}
#endif

SpinCtrlDouble::SpinCtrlDouble(wxWindow* parent, double min, double max, double valeur)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS, min, max, valeur) {
    SetDigits(1);
#ifdef __WXGTK__
    gtk_spin_button_set_numeric(GTK_SPIN_BUTTON(GetHandle()), FALSE);
    g_signal_connect(GetHandle(), "input", G_CALLBACK(lire_nombre), nullptr);
    g_signal_connect(GetHandle(), "output", G_CALLBACK(ecrire_nombre), nullptr);
#else
    encadrer(m_textCtrl);
    SetMinSize({-1, avec_cadre(m_textCtrl, {}).y});
    m_textCtrl->SetValidator(wxDefaultValidator);
    m_textCtrl->ChangeValue(DoValueToText(valeur));
    // Who answers Enter reads what is typed, and the field would tell it only once it has lost the keyboard.
    m_textCtrl->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER) SyncSpinToText(SendEvent_None);
        e.Skip();
    });
#endif
    SetValue(valeur);
}

// Choices ----------------------------------------------------------------------------------------------------

template <class Base>
void Liste<Base>::retraduire() {
    Traduit<Base>::retraduire();
    const int choisie = this->GetSelection();
    registre_.retraduire(
        static_cast<int>(this->GetCount()), [this](int i) { return Base::GetString(static_cast<unsigned>(i)); },
        [this](int i, const wxString& texte) { Base::SetString(static_cast<unsigned>(i), texte); });
    if (choisie != wxNOT_FOUND && !std::is_base_of_v<wxCheckListBox, Base>) this->SetSelection(choisie);
    this->InvalidateBestSize();
}
template class Liste<wxChoice>;
template class Liste<wxComboBox>;
template class Liste<wxListBox>;
template class Liste<wxCheckListBox>;

/// The first entry that begins with this folded text, else the first that has a word beginning so.
static int chercher_entree(const wxChoice& choix, const std::string& debut) {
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
        if (e.GetTimestamp() - quand > 1000) tape.clear();
        if (e.HasModifiers() || signe < WXK_SPACE || signe == WXK_DELETE || (tape.empty() && !wxIsalpha(signe))) return e.Skip();
        quand = e.GetTimestamp();
        tape += plier(en_utf8(wxString(signe)));
        const int trouvee = chercher_entree(*this, tape);
        if (trouvee == wxNOT_FOUND || trouvee == GetSelection()) return;
        SetSelection(trouvee);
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
    if (!SetHeaderAttr(wxItemAttr(C::TEXT2, wxNullColour, bold(9))))
        for (wxWindow* enfant : GetChildren())
            if (enfant != zone_des_lignes()) enfant->SetFont(bold(9)), enfant->SetForegroundColour(C::TEXT2);
    // Rows are as high as an image of the list, were there any.
    auto* images = new wxImageList(1, FromDIP(HAUTEUR_LIGNE));
    wxBitmap vide(1, FromDIP(HAUTEUR_LIGNE));
    wxMemoryDC(vide).Clear();
    images->Add(vide, *wxWHITE);  // Windows shows it beside each row: it is clear
    AssignImageList(images, wxIMAGE_LIST_SMALL);
    aerer(this);
    if (style & TRAITS_A_NOUS) tracer_les_lignes();
}

wxWindow* ListCtrl::zone_des_lignes() const {
#ifdef __WXMSW__
    return const_cast<ListCtrl*>(this);  // its children are what we lay over it
#endif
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
    titres_.retraduire(
        GetColumnCount(), [this](int i) { return titre_de(*this, i); },
        [this](int i, const wxString& texte) {
            wxListItem item;
            item.SetMask(wxLIST_MASK_TEXT | wxLIST_MASK_FORMAT);
            GetColumn(i, item);
            item.SetText(texte);
            SetColumn(i, item);
        });
}

namespace {

/// Flat headings with a line under them, each on the side of its column. Those of rows read like their cells.
class EntetesPlats : public wxGridCellAttrProvider {
    struct Entete : wxGridColumnHeaderRenderer {
        int cote = wxALIGN_INVALID;
        void DrawBorder(const wxGrid&, wxDC& dc, wxRect& place) const override {
            dc.SetPen(wxPen(C::BORDER));
            dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
        }
        void DrawLabel(const wxGrid& grille, wxDC& dc, const wxString& titre, const wxRect& place, int commun, int vertical,
                       int sens) const override {
            wxGridColumnHeaderRenderer::DrawLabel(grille, dc, titre, place.Deflate(MARGE_CASE, 0),
                                                  cote == wxALIGN_INVALID ? commun : cote, vertical, sens);
        }
    } entete_;
    const wxGridColumnHeaderRenderer& GetColumnHeaderRenderer(int colonne) override {
        entete_.cote = wxALIGN_INVALID;
        if (const wxGridCellAttrPtr attribut(GetAttr(-1, colonne, wxGridCellAttr::Col)); attribut && attribut->HasAlignment()) {
            int vertical = 0;
            attribut->GetAlignment(&entete_.cote, &vertical);
        }
        return entete_;
    }

    struct Libelle : wxGridRowHeaderRenderer {
        void DrawBorder(const wxGrid&, wxDC& dc, wxRect& place) const override {
            dc.SetPen(wxPen(C::BORDER));
            dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
            dc.DrawLine(place.GetTopRight(), place.GetBottomRight());
        }
        void DrawLabel(const wxGrid& grille, wxDC& dc, const wxString& texte, const wxRect& place, int, int, int) const override {
            const wxRect dedans = place.Deflate(MARGE_CASE, 0);
            dc.SetFont(grille.GetDefaultCellFont());
            dc.SetTextForeground(grille.GetDefaultCellTextColour());
            grille.DrawTextRectangle(dc, wxControl::Ellipsize(texte, dc, wxELLIPSIZE_END, dedans.width, wxELLIPSIZE_FLAGS_NONE),
                                     dedans, wxALIGN_LEFT, wxALIGN_CENTRE);
        }
    } libelle_;
    const wxGridRowHeaderRenderer& GetRowHeaderRenderer(int) override { return libelle_; }

    struct Coin : wxGridCornerHeaderRenderer {
        void DrawBorder(const wxGrid&, wxDC& dc, wxRect& place) const override {
            dc.SetPen(wxPen(C::BORDER));
            dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
        }
    } coin_;
    const wxGridCornerHeaderRenderer& GetCornerRenderer() override { return coin_; }
};

class Case : public wxGridCellStringRenderer {
public:
    void Draw(wxGrid& grille, wxGridCellAttr& attr, wxDC& dc, const wxRect& place, int ligne, int colonne,
              bool choisie) override {
        wxGridCellRenderer::Draw(grille, attr, dc, place, ligne, colonne, choisie);
        SetTextColoursAndFont(grille, attr, dc, choisie);
        grille.DrawTextRectangle(dc, grille.GetCellValue(ligne, colonne), place.Deflate(MARGE_CASE, 0), attr);
    }
    wxSize GetBestSize(wxGrid& grille, wxGridCellAttr& attr, wxDC& dc, int ligne, int colonne) override {
        return wxGridCellStringRenderer::GetBestSize(grille, attr, dc, ligne, colonne) + wxSize(2 * MARGE_CASE, 0);
    }
    wxGridCellRenderer* Clone() const override { return new Case(*this); }
};

/// Types where the text of the cell stands.
class SaisieCase : public wxGridCellTextEditor {
public:
    void Create(wxWindow* parent, wxWindowID id, wxEvtHandler* suite) override {
        wxGridCellTextEditor::Create(parent, id, suite);
        retrait(GetWindow(), MARGE_CASE);
    }
    wxGridCellEditor* Clone() const override { return new SaisieCase(*this); }
};

}  // namespace

Grid::Grid(wxWindow* parent, int lignes, const Entrees& colonnes) : Traduit(parent, wxID_ANY) {
    CreateGrid(lignes, static_cast<int>(colonnes.size()));
    GetTable()->SetAttrProvider(new EntetesPlats);
    for (int i = 0; i < GetNumberCols(); ++i) SetColLabelValue(i, colonnes[static_cast<std::size_t>(i)]);
    SetBackgroundColour(C::SURFACE);
    HideRowLabels();
    SetColLabelSize(FromDIP(30));
    SetColLabelAlignment(wxALIGN_LEFT, wxALIGN_CENTRE);
    SetLabelBackgroundColour(C::HEADER_BG);
    SetLabelTextColour(C::TEXT2);
    SetLabelFont(bold(9));

    SetDefaultRenderer(new Case);
    SetDefaultRowSize(FromDIP(30));
    SetDefaultCellAlignment(wxALIGN_INVALID, wxALIGN_CENTRE);
    SetDefaultCellFitMode(wxGridFitMode::Ellipsize());
    SetDefaultCellBackgroundColour(C::SURFACE);
    SetDefaultCellTextColour(C::TEXT);
    SetDefaultCellFont(font(10));
    SetGridLineColour(C::BORDER);
    SetSelectionBackground(C::SELECTED);
    SetSelectionForeground(C::TEXT);
    SetCellHighlightColour(C::BORDER_FOCUS);
    SetDefaultEditor(new SaisieCase);
#ifdef __WXMSW__
    // From right to left, the cells that the toolkit draws apart come out as in a mirror.
    if (GetLayoutDirection() == wxLayout_RightToLeft)
        GetGridWindow()->Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
            wxPaintDC dc(GetGridWindow());
            dc.SetBackground(C::SURFACE);
            dc.Clear();
            PrepareDCFor(dc, m_gridWin);
            const wxRegion region = GetGridWindow()->GetUpdateRegion();
            const auto cases = CalcCellsExposed(region, m_gridWin);
            DrawGridCellArea(dc, cases);
            DrawGridSpace(dc, m_gridWin);
            DrawAllGridWindowLines(dc, region, m_gridWin);
            DrawHighlight(dc, cases);
        });
#endif
    // Without rows of its own to turn, the wheel turns the page that the grid stands on.
    Bind(wxEVT_MOUSEWHEEL, [this](wxMouseEvent& e) {
        if (GetScrollThumb(wxVERTICAL) < GetScrollRange(wxVERTICAL)) return e.Skip();
        for (wxWindow* w = GetParent(); w && !w->IsTopLevel(); w = w->GetParent())
            if (auto* page = dynamic_cast<wxScrolledWindow*>(w)) {
                const int lignes = e.GetLinesPerAction() * e.GetWheelRotation() / e.GetWheelDelta();
                return page->Scroll(-1, std::max(0, page->GetViewStart().y - lignes));
            }
    });
}

void Grid::retraduire() {
    Traduit::retraduire();
    titres_.retraduire(
        GetNumberCols(), [this](int i) { return GetColLabelValue(i); },
        [this](int i, const wxString& texte) { wxGrid::SetColLabelValue(i, texte); });
}

void Simplebook::DoShowPage(wxWindow* page, bool show) {
    Traduit::DoShowPage(page, show);
    if (show) {  // GTK may have forgotten the size that it got while it was hidden, and only hears of another one
        const wxSize taille = page->GetSize();
        page->SetSize(taille + wxSize(0, 1));
        page->SetSize(taille);
    }
    // GTK keeps the order of each parent, without the children that had nothing to stop at: moved, they are looked at again.
    for (wxWindow* w = page; show && w && !w->IsTopLevel(); w = w->GetParent()) w->MoveAfterInTabOrder(w);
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
    titres_.retraduire(
        static_cast<int>(GetPageCount()), [this](int i) { return GetPageText(static_cast<std::size_t>(i)); },
        [this](int i, const wxString& texte) { SetPageText(static_cast<std::size_t>(i), texte); });
}

// Small pieces of screens --------------------------------------------------------------------------------------

Divider::Divider(wxWindow* parent) : Panel(parent, wxID_ANY, wxDefaultPosition, wxSize(-1, 1)) {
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
