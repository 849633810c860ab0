#pragma once
// The widgets of every screen. They take French texts in UTF-8 and show them in the interface language, answer in
// French, and look alike on every desktop. Screens use these, never the toolkit's own:
//
//     auto* nom = new ui::TextCtrl(this, "Nom du client");
//     auto* mode = new ui::Choice(this, {"Espèces", "Chèque"});
//     new ui::Button(this, "Enregistrer", {.action = [=] { enregistrer(nom->valeur()); }, .habit = ui::Habit::PRIMAIRE});
//
// `valeur` reads what the user gave; `mettre` sets it without telling the handlers. All else is the toolkit's: Bind,
// Enable, SetMinSize, sizers.

#include "ui/outils/apparence.h"
#include "ui/outils/calendrier.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/i18n_wx.h"
#include "ui/outils/menus.h"
#include "ui/outils/messages.h"
#include "ui/outils/rafale.h"
#include "ui/outils/theme.h"

#include <wx/checklst.h>
#include <wx/grid.h>
#include <wx/imaglist.h>
#include <wx/listctrl.h>
#include <wx/notebook.h>
#include <wx/simplebook.h>
#include <wx/spinctrl.h>
#include <wx/splitter.h>
#include <wx/srchctrl.h>
#include <wx/tglbtn.h>
#include <wx/wx.h>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace ui {

using Action = std::function<void()>;
using Entrees = std::vector<std::string>;

// Containers -------------------------------------------------------------------------------------------------

/// The Tab key stops at the widgets in it, never at the panel itself.
class Panel : public Traduit<wxPanel> {
public:
    template <typename... Reste>
    explicit Panel(wxWindow* parent, Reste&&... reste) : Traduit(parent, std::forward<Reste>(reste)...) {
        m_container.DisableSelfFocus();
    }
};
using ScrolledWindow = Traduit<wxScrolledWindow>;

/// Two parts that the mouse shares out, with nothing drawn between them.
class SplitterWindow : public ui::AEchelle<wxSplitterWindow> {
public:
    explicit SplitterWindow(wxWindow* parent)
        : AEchelle(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxSP_LIVE_UPDATE | wxBORDER_NONE) {}

private:
    void DrawSash(wxDC& dc) override;
};

// Texts ------------------------------------------------------------------------------------------------------

/// French quotes and signs, with `blanc` between them and their word, so that no line breaks there.
wxString joindre_les_signes(const wxString& texte, wxUniChar blanc = L'\u00A0');
/// `texte` in lines no wider than `largeur`, in the font of `fenetre`.
wxString en_lignes(const wxWindow& fenetre, const wxString& texte, int largeur);
/// The first of these parts that a label of one line has room for, all whole: half a date says nothing. At least one.
std::string qui_tiennent(const wxWindow& label, std::vector<std::string> parties, std::string_view separateur);

class StaticText : public Traduit<wxStaticText> {
public:
    StaticText(wxWindow* parent, std::string_view texte, const wxFont& police = font(10), const wxColour& couleur = C::TEXT,
               long style = 0);
    /// Breaks the lines at this width, those of later texts too.
    void Wrap(int largeur);
    /// Its lines follow the width that its sizer gives it (wxEXPAND), and what stands below makes way.
    void suivre_sa_largeur();

protected:
    void ecrire(Cle cle, const wxString& texte) override;

private:
    int pli_ = 0;
    wxString entier_;  // before its lines were broken
};

/// The label above a field; a required one is red and ends with "*".
class FieldLabel : public StaticText {
public:
    FieldLabel(wxWindow* parent, std::string_view libelle, bool obligatoire = false);

private:
    void tenir();
};

// Buttons ----------------------------------------------------------------------------------------------------

class Button : public Traduit<Habille<wxButton>> {
public:
    struct Options {
        Action action = {};
        Habit habit = Habit::SECONDAIRE;  // in a dialog, Enter presses the primary one
        int id = wxID_ANY;                // wxID_OK and wxID_CANCEL close a dialog; Escape presses wxID_CANCEL
        std::string icone = {};           // shown alone in a square button: the label becomes the tooltip
    };
    Button(wxWindow* parent, std::string_view libelle, Options options);
    Button(wxWindow* parent, std::string_view libelle, Action action = {})
        : Button(parent, libelle, Options{.action = std::move(action)}) {}
};
using RoundButton = Button;

class ToggleButton : public Traduit<Habille<wxToggleButton>> {
public:
    ToggleButton(wxWindow* parent, std::string_view libelle, bool enfonce = false);
};

class CheckBox : public Traduit<wxCheckBox> {
public:
    CheckBox(wxWindow* parent, std::string_view libelle, bool cochee = false, long style = 0);
};

/// The first one of a group has the style wxRB_GROUP.
class RadioButton : public Traduit<wxRadioButton> {
public:
    RadioButton(wxWindow* parent, std::string_view libelle, long style = 0);
};

// Fields -----------------------------------------------------------------------------------------------------

/// What fields of text share: their value as UTF-8, and a hint in French while they are empty.
template <class Base>
class Saisie : public Traduit<Base> {
public:
    std::string valeur() const { return en_utf8(Base::GetValue()); }
    void mettre(std::string_view texte) { Base::ChangeValue(en_wx(texte)); }
    using Base::SetHint;
    void SetHint(std::string_view francais) { this->montrer(Cle::HINT, francais); }

protected:
    using Traduit<Base>::Traduit;
    wxString lire(Cle cle) const override { return cle == Cle::HINT ? Base::GetHint() : Traduit<Base>::lire(cle); }
    void ecrire(Cle cle, const wxString& texte) override {
        if (cle == Cle::HINT)
            Base::SetHint(texte);
        else
            Traduit<Base>::ecrire(cle, texte);
    }
};

class TextCtrl : public Saisie<wxTextCtrl> {
public:
    /// wxTE_MULTILINE, wxTE_PASSWORD, wxTE_READONLY, wxTE_RIGHT …
    TextCtrl(wxWindow* parent, std::string_view indice = {}, long style = 0);
    void mettre(std::string_view texte);
    void mark_error(bool erreur) { marquer_erreur(this, erreur); }
    void SetEditable(bool modifiable) override;

protected:
    wxSize DoGetBestSize() const override;
};

class SearchCtrl : public Saisie<wxSearchCtrl> {
public:
    SearchCtrl(wxWindow* parent, std::string_view indice = "Rechercher...");

protected:
    /// What is scanned is looked for alone, whatever stood there, and what Enter looked for is selected.
    bool TryBefore(wxEvent& e) override;
    // Its text may be a widget of its own: a hint given to the whole would stand there as if it had been typed.
    wxString lire(Cle cle) const override { return cle == Cle::HINT ? GetDescriptiveText() : Saisie::lire(cle); }
    void ecrire(Cle cle, const wxString& texte) override {
        cle == Cle::HINT ? SetDescriptiveText(texte) : Saisie::ecrire(cle, texte);
    }
    wxSize DoGetBestClientSize() const override { return avec_cadre(this, Saisie::DoGetBestClientSize()); }

private:
    ScanEgare scan_;
};

class SpinCtrl : public Traduit<wxSpinCtrl> {
public:
    SpinCtrl(wxWindow* parent, int min, int max, int valeur);
};
/// The same for measures, with one decimal.
class SpinCtrlDouble : public Traduit<wxSpinCtrlDouble> {
public:
    SpinCtrlDouble(wxWindow* parent, double min, double max, double valeur);

#ifndef __WXGTK__
protected:
    bool DoTextToValue(const wxString& texte, double* valeur) override;
    wxString DoValueToText(double valeur) override;
    void ResetTextValidator() override {}  // it knows the point alone
#endif
};

// Choices ----------------------------------------------------------------------------------------------------

/// What lists of entries share: entries are given in French, shown translated, and read back in French by every
/// method and event.
template <class Base>
class Liste : public Traduit<Base> {
public:
    /// Replaces the entries; none is selected afterwards.
    void remplir(const Entrees& entrees) {
        if (this->GetCount()) Base::Clear();  // a new one would be laid out for nothing
        registre_.vider();
        wxArrayString textes;
        for (const auto& entree : entrees) textes.Add(en_wx(entree));
        if (!textes.empty()) Base::Append(textes);
    }
    /// One more. Windows lays the widget out for each: many are given to `remplir`.
    void ajouter(std::string_view entree) { Base::Append(en_wx(entree)); }
    /// The selected entry, empty without one.
    std::string valeur() const { return en_utf8(Base::GetStringSelection()); }
    /// Selects an entry. False, and nothing changes, when there is no such one.
    bool mettre(std::string_view entree) { return Base::SetStringSelection(en_wx(entree)); }

    wxString GetString(unsigned n) const override { return mesure_ ? Base::GetString(n) : registre_.source(Base::GetString(n)); }
    void SetString(unsigned n, const wxString& entree) override { Base::SetString(n, registre_.montrer(entree)); }
    int FindString(const wxString& entree, bool casse = false) const override {
        return Base::FindString(registre_.affiche(entree), casse);
    }
    void retraduire() override;

protected:
    using Traduit<Base>::Traduit;
    int DoInsertItems(const wxArrayStringsAdapter& entrees, unsigned pos, void** donnees, wxClientDataType type) override {
        wxArrayString textes;
        for (unsigned i = 0; i < entrees.GetCount(); ++i) textes.Add(registre_.montrer(entrees[i]));
        return Base::DoInsertItems(textes, pos, donnees, type);
    }
    /// The toolkit measures the entries by reading them: it has to see those shown.
    wxSize DoGetBestSize() const override {
        mesure_ = true;
        wxSize taille = Base::DoGetBestSize();
        mesure_ = false;
        if (!std::is_base_of_v<wxListBox, Base>) return avec_cadre(this, taille);
        // It counts on rows as low as their text.
        taille.y = this->FromDIP(28 * std::clamp(static_cast<int>(this->GetCount()), 3, 10) + 10);
        return taille;
    }

    Registre registre_;
    mutable bool mesure_ = false;
};

class Choice : public Liste<wxChoice> {
public:
    explicit Choice(wxWindow* parent, const Entrees& entrees = {});
};

/// A field that proposes entries, and takes any text unless its style is wxCB_READONLY.
class ComboBox : public Liste<wxComboBox> {
public:
    explicit ComboBox(wxWindow* parent, const Entrees& entrees = {}, std::string_view texte = {}, long style = 0);
    std::string valeur() const { return en_utf8(GetValue()); }
    void mettre(std::string_view texte) { ChangeValue(registre_.affiche(en_wx(texte))); }
    wxString GetValue() const override { return registre_.source(wxComboBox::GetValue()); }
    void SetValue(const wxString& texte) override { wxComboBox::SetValue(registre_.affiche(texte)); }
    void retraduire() override;
};

class ListBox : public Liste<wxListBox> {
public:
    explicit ListBox(wxWindow* parent, const Entrees& entrees = {}, long style = 0);
};

class CheckListBox : public Liste<wxCheckListBox> {
public:
    explicit CheckListBox(wxWindow* parent, const Entrees& entrees = {});
};

// Tables and pages -------------------------------------------------------------------------------------------

/// While a table has no rows of its own to turn, the wheel over them, in `zone`, turns the page that it stands on.
void ceder_la_molette(wxWindow* table, wxWindow* zone);

class ListCtrl : public Traduit<AEchelle<wxListCtrl>> {
public:
    explicit ListCtrl(wxWindow* parent, long style = wxLC_REPORT);
    using wxListCtrl::AppendColumn, wxListCtrl::InsertColumn;
    long AppendColumn(std::string_view titre, int largeur, wxListColumnFormat cote = wxLIST_FORMAT_LEFT);
    long InsertColumn(long position, std::string_view titre, int largeur, wxListColumnFormat cote = wxLIST_FORMAT_LEFT);
    /// The French heading.
    std::string titre(int colonne) const;
    void retraduire() override;

protected:
    int OnGetItemImage(long) const override { return -1; }
    int OnGetItemColumnImage(long, long) const override { return -1; }
    /// The window that shows the rows: a child of the control, or the control itself.
    wxWindow* zone_des_lignes() const;
    /// The place of the column that stands there, from the side of the rows; -1 beyond the last one.
    int colonne_sous(int x) const;
    /// What a heading says under the mouse: `texte` gives it by the heading's place on screen, empty for nothing.
    void expliquer_les_titres(std::function<wxString(int place)> texte);
    /// Gives the headings room for so many lines.
    void titres_sur(int lignes);

private:
    void tracer_les_lignes();

    Registre titres_;
};

/// A grid in the charter's look, without row numbers. Texts that are too long end with an ellipsis.
class Grid : public Traduit<wxGrid> {
public:
    Grid(wxWindow* parent, int lignes, const Entrees& colonnes);
    using wxGrid::SetColLabelValue;
    void SetColLabelValue(int colonne, std::string_view titre) {
        wxGrid::SetColLabelValue(colonne, titres_.montrer(en_wx(titre)));
    }
    void retraduire() override;

private:
    Registre titres_;
};

class Notebook : public Traduit<wxNotebook> {
public:
    explicit Notebook(wxWindow* parent);
    using wxNotebook::AddPage;
    void AddPage(wxWindow* page, std::string_view titre, bool choisie = false);
    std::string titre(int page) const;
    void retraduire() override;

private:
    Registre titres_;
};

/// Pages without tabs, for a tab bar of ours. The Tab key goes through the one that is shown, whenever its fields were made.
class Simplebook : public Traduit<wxSimplebook> {
public:
    using Traduit::Traduit;

protected:
    void DoShowPage(wxWindow* page, bool show) override;
};

// Small pieces of screens --------------------------------------------------------------------------------------

/// A line of one pixel across its sizer.
class Divider : public Panel {
public:
    explicit Divider(wxWindow* parent);
};

/// The title of a group of a screen, with an optional link on its right.
class SectionHeader : public Panel {
public:
    SectionHeader(wxWindow* parent, std::string_view titre, std::string_view lien = {}, Action action = {});
};

}  // namespace ui
