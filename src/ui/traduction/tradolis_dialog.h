#pragma once
// Tradolis: the texts of the program, read and translated one by one by people of the station. The language is chosen first.
//
//     tradolis::ouvrir(this);

#include "services/traduction/traduction_service.h"
#include "ui/outils/widgets.h"

#include <thread>

class TbListCtrl;
class VirtualListCtrl;

namespace tradolis {

/// Language after language, until the user closes it. Needs the right to translate.
void ouvrir(wxWindow* parent);

/// How much of each language is translated. Its modal run gives wxID_OK, and `code` is then the one to work on.
class ChoixLangueDialog : public ui::Dialog {
public:
    /// `code` is selected, when there is such a language.
    ChoixLangueDialog(wxWindow* parent, std::string_view code);
    const std::string& code() const { return code_; }

private:
    void choisir();

    std::string code_;
    TbListCtrl* liste_;
};

/// The texts of one language. What is saved here shows at once where texts are made, and in the windows already open when this
/// one closes. Its modal run gives wxID_CLOSE, or ID_CHANGER_LANGUE.
class TradolisDialog : public ui::Dialog {
public:
    static const int ID_CHANGER_LANGUE;

    TradolisDialog(wxWindow* parent, std::string code);

private:
    using Entree = traduction_service::Entree;

    void construire(wxWindow* corps);
    wxWindow* creer_entete();
    wxWindow* creer_envoi();

    void charger();
    void filtrer(const std::string& a_garder);
    void lister(long rang);
    void choisir(long rang);
    void montrer(long rang);
    std::string note() const;
    void maj_boutons();
    void maj_bilan();
    /// Null when no row is chosen.
    const Entree* courante() const;

    bool tenter(const std::function<Entree()>& action);
    void enregistrer();
    void retablir();
    void avancer();
    void chercher_non_traduit();
    bool sur_entree(const wxKeyEvent& e);

    void envoyer();
    void finir_envoi(int envoyees, const std::string& echec);
    void terminer(int issue);

    const std::string code_;
    std::vector<Entree> toutes_;
    std::vector<std::string> plies_;     // both texts of each, for the search
    std::vector<std::size_t> visibles_;  // the rows on screen: places in `toutes_`
    long courante_ = -1;
    bool modifie_ = false, envoi_ = false;
    int a_envoyer_ = 0;

    ui::StaticText *bilan_, *note_, *statut_;
    ui::SearchCtrl* recherche_;
    ui::Choice* filtre_;
    VirtualListCtrl* liste_;
    ui::TextCtrl *source_, *traduction_;
    ui::Button *enregistrer_, *confirmer_, *annuler_, *suivant_, *envoyer_, *changer_, *fermer_;
    std::jthread fil_;  // the last member: it ends before what it uses
};

}  // namespace tradolis
