#pragma once
// Fields with their label, and the ways to lay them out in a form or a settings tab.

#include "ui/outils/widgets.h"

#include <optional>

/// A control with its label above and its error below.
class FieldBox : public ui::Panel {
public:
    FieldBox(wxWindow* parent, std::string_view libelle, bool obligatoire = false, bool compact = false);
    /// Puts the control in, made as a child of the box.
    void poser(wxWindow* ctrl, int hauteur = HAUTEUR, bool extensible = false);

    void set_label(std::string_view libelle);
    /// That of an empty field goes as soon as it holds something.
    void set_error(std::string_view message);
    /// In the place of an error, what is no fault yet: in amber.
    void set_question(std::string_view question);
    void clear_error();
    /// What the value means, on the same line; an error comes before it.
    void set_note(std::string_view note);
    /// What it needs at this width: a long error folds.
    int hauteur_pour(int largeur) const;

    /// What stands above the control, and the line of errors under it.
    static constexpr int HAUTEUR_ETIQUETTE = 19, HAUTEUR_ERREUR = 15;
    /// Of the control: a line, several lines.
    static constexpr int HAUTEUR = 32, HAUTEUR_NOTE = 72;

private:
    void dire(std::string message);
    void montrer_ligne();
    void attendre_une_valeur(wxIdleEvent& e);
    /// In as many lines as this width asks for.
    void plier_erreur(int largeur);
    int hauteur_erreur(const wxString& pliee) const;
    /// What stands below makes room.
    void pousser();

    const bool obligatoire_, compact_;
    ui::FieldLabel* libelle_;
    wxWindow* ctrl_ = nullptr;
    ui::StaticText* erreur_ = nullptr;
    std::string message_, note_;
    bool question_ = false;  // the message is one
    std::string ligne() const { return message_.empty() ? note_ : message_; }
    struct {
        wxSize fenetre;
        int hauteur = 0;
    } demandee_;  // the room last asked for, and in which window
};

class FormField : public FieldBox {
public:
    struct Options {
        bool obligatoire = false;
        std::string indice = {};  // grey text of an empty field
        std::string defaut = {};
        bool multiligne = false;
        bool a_droite = false;  // for amounts
        bool mot_de_passe = false;
        bool desactive = false;
        bool compact = false;
    };
    FormField(wxWindow* parent, std::string_view libelle, Options options);
    FormField(wxWindow* parent, std::string_view libelle) : FormField(parent, libelle, Options{}) {}

    /// Without the blanks around it; a password as it was typed.
    std::string valeur() const;
    void mettre(std::string_view texte) { ctrl_->mettre(texte); }
    /// The field itself, to bind its events.
    ui::TextCtrl* ctrl() const { return ctrl_; }

    /// For a field whose meaning depends on another choice.
    void set_label(std::string_view libelle, std::optional<std::string_view> indice = {});
    void seteditable(bool modifiable = false) { ctrl_->SetEditable(modifiable); }
    bool Enable(bool actif = true) override { return ctrl_->Enable(actif); }

private:
    ui::TextCtrl* ctrl_;
};

// Forms ------------------------------------------------------------------------------------------------------

/// Side by side, in equal parts.
wxSizer* form_row(std::initializer_list<wxWindow*> champs, int ecart = 10);
/// The band that titles a group inside a tab.
wxWindow* sep_label(wxWindow* parent, std::string_view texte);

struct ChampChoix {
    ui::Panel* panneau;
    ui::Choice* choix;
};
/// A choice under its label, with nothing selected; "(aucun)" is the only entry when there is none. `largeur_min`
/// caps what the choice asks for; it still takes the room that it gets.
ChampChoix choice_field(wxWindow* parent, std::string_view libelle, const ui::Entrees& entrees, bool obligatoire = false,
                        int largeur_min = 0);
ui::CheckBox* check_field(wxWindow* parent, std::string_view libelle);

// Settings tabs ----------------------------------------------------------------------------------------------

inline constexpr int SETTINGS_GAP_FIELD = 4, SETTINGS_GAP_SECTION = 12, SETTINGS_GAP_COLUMN = 22;

void settings_section(wxWindow* parent, wxSizer* sizer, std::string_view titre);
/// A discreet help text. `pli` is the width of its column: a wider one would break the equal columns.
ui::StaticText* settings_caption(wxWindow* parent, wxSizer* sizer, std::string_view texte, int pli = 340,
                                 std::string_view bulle = {});
/// A row of vertical columns of equal width; `proportion` 1 stretches it to the height left.
std::vector<wxBoxSizer*> settings_columns(wxSizer* sizer, int nombre = 2, int ecart = SETTINGS_GAP_COLUMN, int proportion = 0);
/// Sets widgets out row by row.
void settings_grid(wxSizer* sizer, const std::vector<wxWindow*>& champs, int colonnes = 2, int ecart = SETTINGS_GAP_COLUMN,
                   int ecart_v = SETTINGS_GAP_FIELD);
