#include "ui/outils/formulaire.h"

#include "base/textes.h"
#include "ui/outils/icons.h"
#include "utils/langues.h"

#include <algorithm>

using ui::C;

// Fields -----------------------------------------------------------------------------------------------------

FieldBox::FieldBox(wxWindow* parent, std::string_view libelle, bool obligatoire, bool compact)
    : Panel(parent, wxID_ANY, wxDefaultPosition, ui::a_l_echelle(parent, wxSize(160, 68))),  // room until it is laid out
      obligatoire_(obligatoire),
      compact_(compact),
      libelle_(new ui::FieldLabel(this, libelle, obligatoire)) {
    libelle_->SetMinSize({-1, std::max(FromDIP(HAUTEUR_ETIQUETTE - 3), libelle_->GetBestSize().y)});
}

void FieldBox::poser(wxWindow* ctrl, int hauteur, bool extensible) {
    ctrl_ = ctrl;
    ctrl_->SetMinSize(FromDIP(wxSize(-1, hauteur)));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(libelle_, 0, wxEXPAND | wxBOTTOM, FromDIP(compact_ ? 2 : 3));
    pile->Add(ctrl_, extensible, wxEXPAND | wxBOTTOM, FromDIP(compact_ ? 1 : 2));
    pile->AddSpacer(FromDIP(HAUTEUR_ERREUR));
    SetSizer(pile);
    SetMinSize({GetMinSize().x, -1});  // as high as the control asks for
}

void FieldBox::set_label(std::string_view libelle) {
    const std::string net{rogner(libelle)};
    libelle_->SetLabel(obligatoire_ && !net.ends_with('*') ? net + " *" : std::string(libelle));
    Layout();
}

/// It may be made of several widgets. The first entry of a choice stands for none.
static bool est_vide(const wxWindow& champ) {
    if (const auto* texte = dynamic_cast<const wxTextEntry*>(&champ)) return texte->IsEmpty();
    if (const auto* choix = dynamic_cast<const wxChoice*>(&champ)) return choix->GetSelection() <= 0;
    return std::ranges::all_of(champ.GetChildren(), [](const wxWindow* partie) { return est_vide(*partie); });
}

void FieldBox::set_error(std::string_view message) {
    question_ = false;
    ui::marquer_erreur(ctrl_, !message.empty());
    dire(message.empty() ? "" : "⚠  " + tr_libelle(message));
}

void FieldBox::set_question(std::string_view question) {
    question_ = true;
    ui::marquer_erreur(ctrl_, false);
    dire(tr_libelle(question));
}

void FieldBox::dire(std::string message) {
    message_ = std::move(message);
    Unbind(wxEVT_IDLE, &FieldBox::attendre_une_valeur, this);
    // Typed, picked from a list or filled in by the program: each tells it in another way, and some not at all.
    if (!message_.empty() && est_vide(*ctrl_)) Bind(wxEVT_IDLE, &FieldBox::attendre_une_valeur, this);
    montrer_ligne();
}

void FieldBox::attendre_une_valeur(wxIdleEvent& e) {
    e.Skip();
    if (!est_vide(*ctrl_)) clear_error();
}

void FieldBox::set_note(std::string_view note) {
    if (note_ == note) return;
    note_ = note;
    montrer_ligne();
}

void FieldBox::montrer_ligne() {
    if (!erreur_) {  // most fields never show one
        erreur_ = new ui::StaticText(this, "", ui::font(8), C::DANGER_TEXT, wxST_NO_AUTORESIZE);
        GetSizer()->Remove(2);
        GetSizer()->Add(erreur_, 0, wxEXPAND);
        Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            e.Skip();
            plier_erreur(GetClientSize().x);
            // Each time for more than the last, in a window of one size: fields that answered each other's heights would never
            // rest.
            const wxSize fenetre = wxGetTopLevelParent(this)->GetSize();
            if (fenetre != demandee_.fenetre) demandee_ = {fenetre, 0};
            const int besoin = GetSizer()->CalcMin().y;
            if (besoin <= std::max(demandee_.hauteur, GetClientSize().y)) return;
            demandee_.hauteur = besoin;
            CallAfter([this] { pousser(), Layout(); });
        });
    }
    const int avant = GetSizer()->CalcMin().y;
    erreur_->SetForegroundColour(message_.empty() ? C::TEXT2 : question_ ? C::WARNING_TEXT : C::DANGER_TEXT);
    plier_erreur(GetClientSize().x);
    if (GetSizer()->CalcMin().y != avant) pousser();
    Layout();
}

void FieldBox::clear_error() {
    if (!message_.empty()) set_error("");
}

void FieldBox::plier_erreur(int largeur) {
    const wxString pliee = ui::en_lignes(*erreur_, ui::a_lire(ligne()), largeur);
    if (pliee == erreur_->GetLabelText()) return;
    erreur_->SetLabelText(en_utf8(pliee));
    erreur_->InvalidateBestSize();                    // the toolkit does so only for texts that size themselves
    erreur_->SetMinSize({1, hauteur_erreur(pliee)});  // it takes the width that its field has, and asks for none
}

int FieldBox::hauteur_erreur(const wxString& pliee) const {
    const auto lignes = [](const wxString& texte) { return texte.Freq('\n') + 1; };
    const int montrees = lignes(erreur_->GetLabel()), hauteur = erreur_->GetBestSize().y;
    const int besoin = (lignes(pliee) * hauteur + montrees - 1) / montrees;
    // A single line keeps its room; below more of them the next field stands a little off.
    return std::max(FromDIP(HAUTEUR_ERREUR), besoin + (lignes(pliee) > 1 ? FromDIP(6) : 0));
}

int FieldBox::hauteur_pour(int largeur) const {
    const int montree = GetSizer()->CalcMin().y;
    if (ligne().empty()) return montree;
    return montree - erreur_->GetMinSize().y + hauteur_erreur(ui::en_lignes(*erreur_, en_wx(ligne()), largeur));
}

void FieldBox::pousser() {
    InvalidateBestSize();
    for (wxWindow* page = GetParent(); page && !page->IsTopLevel(); page = page->GetParent()) {
        page->InvalidateBestSize();
        page->Layout();
        if (auto* zone = dynamic_cast<wxScrolledWindow*>(page)) return zone->FitInside();
    }
}

FormField::FormField(wxWindow* parent, std::string_view libelle, Options o)
    : FieldBox(parent, libelle, o.obligatoire, o.compact) {
    ctrl_ = new ui::TextCtrl(this, o.indice,
                             (o.multiligne ? wxTE_MULTILINE | wxTE_BESTWRAP : 0) | (o.mot_de_passe ? wxTE_PASSWORD : 0) |
                                 (o.a_droite ? wxTE_RIGHT : 0));
    poser(ctrl_, o.multiligne ? (o.compact ? 60 : HAUTEUR_NOTE) : (o.compact ? 27 : HAUTEUR), o.multiligne);
    if (!o.defaut.empty()) ctrl_->mettre(o.defaut);
    if (o.desactive) ctrl_->Disable();
}

std::string FormField::valeur() const {
    const std::string tape = ctrl_->valeur();
    return ctrl_->HasFlag(wxTE_PASSWORD) ? tape : std::string(rogner(tape));
}

void FormField::set_label(std::string_view libelle, std::optional<std::string_view> indice) {
    FieldBox::set_label(libelle);
    if (indice) ctrl_->SetHint(*indice);
}

// Forms ------------------------------------------------------------------------------------------------------

wxSizer* form_row(std::initializer_list<wxWindow*> champs, int ecart) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* champ : champs) {
        if (!rangee->IsEmpty()) rangee->AddSpacer(ui::a_l_echelle(champ, ecart));
        rangee->Add(champ, 1, wxEXPAND);
    }
    return rangee;
}

wxWindow* sep_label(wxWindow* parent, std::string_view texte) {
    const wxWindow* dessous = parent;
    while (!dessous->UseBgCol() && dessous->GetParent()) dessous = dessous->GetParent();
    auto* bande = new ui::Panel(parent);
    bande->SetBackgroundColour(dessous->GetBackgroundColour() == C::BG ? C::BG_STRONG : C::SURFACE_ALT);  // seen on both
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(new ui::StaticText(bande, texte, ui::bold(9), C::TEXT2), 0, wxALIGN_CENTER_VERTICAL | wxLEFT,
               ui::a_l_echelle(parent, 10));
    bande->SetSizer(sizer);
    bande->SetMinSize(ui::a_l_echelle(parent, wxSize(-1, 24)));
    return bande;
}

ChampChoix choice_field(wxWindow* parent, std::string_view libelle, const ui::Entrees& entrees, bool obligatoire,
                        int largeur_min) {
    auto* panneau = new ui::Panel(parent);
    panneau->SetBackgroundColour(C::SURFACE);
    auto* choix = new ui::Choice(panneau, entrees.empty() ? ui::Entrees{a_traduire("(aucun)")} : entrees);
    if (largeur_min) choix->SetMinSize(ui::a_l_echelle(parent, wxSize(largeur_min, -1)));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::FieldLabel(panneau, libelle, obligatoire), 0, wxBOTTOM, ui::a_l_echelle(parent, 3));
    pile->Add(choix, 0, wxEXPAND);
    panneau->SetSizer(pile);
    return {panneau, choix};
}

ui::CheckBox* check_field(wxWindow* parent, std::string_view libelle) {
    return new ui::CheckBox(parent, libelle);
}

// Settings tabs ----------------------------------------------------------------------------------------------

void settings_section(wxWindow* parent, wxSizer* sizer, std::string_view titre) {
    auto* texte = new ui::StaticText(parent, titre, ui::bold(10), C::TEXT);
    texte->suivre_sa_largeur();  // a long title folds in a narrow column
    sizer->Add(texte, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(parent, 2));
    sizer->Add(new ui::Divider(parent), 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(parent, 6));
}

ui::StaticText* settings_caption(wxWindow* parent, wxSizer* sizer, std::string_view texte, int pli, std::string_view bulle) {
    auto* legende = new ui::StaticText(parent, texte, ui::font(9), C::TEXT2);
    legende->Wrap(ui::a_l_echelle(parent, pli));
    if (bulle.empty()) {
        sizer->Add(legende, 0, wxBOTTOM, ui::a_l_echelle(parent, 6));
        return legende;
    }
    legende->SetToolTip(bulle);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    auto* signe = new wxStaticBitmap(parent, wxID_ANY, ui::get_icon("info", 14, C::ACCENT));
    signe->SetToolTip(legende->GetToolTipText());
    rangee->Add(legende);
    rangee->Add(signe, 0, wxALIGN_BOTTOM | wxLEFT, ui::a_l_echelle(parent, 5));
    sizer->Add(rangee, 0, wxBOTTOM, ui::a_l_echelle(parent, 6));
    return legende;
}

std::vector<wxBoxSizer*> settings_columns(wxSizer* sizer, int nombre, int ecart, int proportion) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    std::vector<wxBoxSizer*> colonnes;
    for (int i = 0; i < nombre; ++i) {
        colonnes.push_back(new wxBoxSizer(wxVERTICAL));
        // Equal widths whatever they hold.
        colonnes.back()->SetMinSize(1, -1);
        if (i) rangee->AddSpacer(ecart);
        rangee->Add(colonnes.back(), 1, wxEXPAND);
    }
    sizer->Add(rangee, proportion, wxEXPAND);
    return colonnes;
}

void settings_grid(wxSizer* sizer, const std::vector<wxWindow*>& champs, int colonnes, int ecart, int ecart_v) {
    for (std::size_t i = 0; i < champs.size(); i += colonnes) {
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        for (int j = 0; j < colonnes; ++j) {
            const int droite = j + 1 < colonnes ? wxRIGHT : 0;
            if (i + j < champs.size())
                rangee->Add(champs[i + j], 1, wxEXPAND | droite, ecart);
            else
                rangee->Add(0, 0, 1, wxEXPAND | droite, ecart);
        }
        sizer->Add(rangee, 0, wxEXPAND | wxBOTTOM, ecart_v);
    }
}
