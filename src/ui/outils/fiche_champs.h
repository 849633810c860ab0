#pragma once
// The fields of a sheet on screen: each shows a stored value, gives back what was typed, and knows whether the user
// changed it.

#include "db/base_model.h"
#include "ui/outils/fiche_saisie.h"

#include <memory>

class FieldBox;

class ChampFiche {
public:
    /// `choix` are the entries of a choice.
    static std::unique_ptr<ChampFiche> creer(wxWindow* parent, const ChampDef& def, const std::vector<modeles::Choix>& choix);
    virtual ~ChampFiche() = default;

    const ChampDef& def() const { return def_; }
    /// What stands in the page, and the control in it.
    wxWindow* fenetre() const { return fenetre_; }
    wxWindow* controle() const { return controle_; }

    /// Shows a stored value: the field then counts as untouched.
    void remplir(const Value& valeur) {
        mettre(valeur);
        trouve_ = montre();
    }
    bool modifie() const { return montre() != trouve_; }
    /// Changes the field as the user would.
    virtual void mettre(const Value& valeur) = 0;
    virtual fiche::Lecture lire() const = 0;
    Value valeur() const { return lire().valeur; }

    virtual void lecture_seule(bool oui);
    /// False when the field has no room for a message.
    bool set_error(std::string_view message);
    void clear_error();
    /// For a field whose meaning depends on another one.
    void set_label(std::string_view libelle);
    /// What the value means, under the field.
    void set_note(std::string_view note);
    void set_question(std::string_view question);
    /// After each change that the user makes. Several may ask for it.
    void sur_changement(std::function<void()> action) { suites_.push_back(std::move(action)); }

protected:
    explicit ChampFiche(const ChampDef& def) : def_(def) {}
    /// What the user sees, as a text to compare.
    virtual std::string montre() const = 0;
    void change() const {
        for (const auto& suite : suites_) suite();
    }

    const ChampDef def_;
    FieldBox* boite_ = nullptr;  // a check box has none
    wxWindow *fenetre_ = nullptr, *controle_ = nullptr;

private:
    std::string trouve_;
    std::vector<std::function<void()>> suites_;
};
