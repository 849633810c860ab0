#pragma once
// What a finger presses at the till: big controls that paint themselves, with nothing that depends on a hovering mouse. A press
// that slides off is taken back. Found with the Tab key, they answer to Space and Enter.

#include "ui/outils/widgets.h"

namespace tactile {

inline constexpr int HAUTEUR = 56;

/// The lines of a text in a place, the last one shortened when there are more than allowed.
std::vector<std::string> couper(wxGraphicsContext& gc, std::string_view texte, const wxFont& police, double largeur,
                                std::size_t lignes_max);

/// A window has just come or gone under the finger: what it presses at this moment was meant for something else.
void ignorer_l_elan();

class Controle : public ui::Traduit<wxWindow> {
public:
    /// `action` may destroy the control itself.
    Controle(wxWindow* parent, ui::Action action, wxSize taille = {-1, HAUTEUR});

    bool Enable(bool actif = true) override;
    wxString GetLabel() const override { return libelle_; }
    /// What it does when it is pressed.
    virtual void agir();

protected:
    virtual void dessiner(vn_theme::Contexte& p) = 0;
    bool enfonce() const { return enfonce_; }
    /// The ring of what the keyboard has found.
    void anneau(vn_theme::Contexte& p, bool sur_bleu = false) const;
    /// Writes a text in the middle of a place, in two lines at most.
    void inscrire(vn_theme::Contexte& p, std::string_view texte, const wxRect2DDouble& dans, wxFont police,
                  const wxColour& couleur) const;
    virtual void presser(const wxMouseEvent& e);

    // Its text is drawn as it stands, an "&" included.
    wxString lire(ui::Cle cle) const override;
    void ecrire(ui::Cle cle, const wxString& texte) override;
    bool lit_les_raccourcis() const override { return false; }

private:
    void relacher(const wxMouseEvent& e);
    void sur_touche(wxKeyEvent& e);

    ui::Action action_;
    wxString libelle_;
    bool enfonce_ = false;
};

enum class Genre { PRINCIPAL, SECONDAIRE, DANGER, SOMBRE };

class Bouton : public Controle {
public:
    struct Options {
        Genre genre = Genre::SECONDAIRE;
        wxSize taille = {-1, HAUTEUR};
        wxFont police = ui::bold(12);
        bool fond_blanc = false;  // it lies on a white surface
    };
    Bouton(wxWindow* parent, std::string_view libelle, ui::Action action, Options options);
    Bouton(wxWindow* parent, std::string_view libelle, ui::Action action)
        : Bouton(parent, libelle, std::move(action), Options{}) {}

    /// One of a few stays chosen: a mode of payment, a family.
    void choisir(bool choisi);
    bool choisi() const { return choisi_; }
    /// A composed text, already translated.
    void dire(std::string_view texte);

private:
    void dessiner(vn_theme::Contexte& p) override;

    const Options options_;
    bool choisi_ = false;
};

/// What follows the finger, along one side. A short touch is a press; a longer way moves the content.
class Glissement {
public:
    /// The length of the content and of the window on it.
    void mesurer(int contenu, int fenetre);
    int decalage() const { return decalage_; }
    int maximum() const { return std::max(0, contenu_ - fenetre_); }
    void aller(int decalage) { decalage_ = std::clamp(decalage, 0, maximum()); }
    /// Brings this part into view.
    void montrer(int debut, int fin);

    void poser(int ou) { depuis_ = ou, depart_ = decalage_, glisse_ = false; }
    /// True once it moves: the press is off.
    bool suivre(int ou);
    bool glisse() const { return glisse_; }

private:
    int contenu_ = 0, fenetre_ = 0, decalage_ = 0, depuis_ = 0, depart_ = 0;
    bool glisse_ = false;
};

}  // namespace tactile
