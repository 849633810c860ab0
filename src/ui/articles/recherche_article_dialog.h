#pragma once
// What the windows share where one looks an article up by a few letters and picks it, without the mouse: letters, Enter, Enter.

#include "ui/outils/tb_list_ctrl.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

class RechercheArticleDialog : public ui::Dialog {
protected:
    explicit RechercheArticleDialog(wxWindow* parent);
    /// At the end of the constructor: lays the window out, and looks for the text when there is one or `tout` is wanted.
    void presenter(std::string_view texte, const wxSize& taille, bool tout = false);

    void chercher();
    /// What stands in the list, in its order; nothing when there is too little to look for.
    virtual std::optional<std::vector<TbListCtrl::Ligne>> trouver(const std::string& texte) = 0;
    virtual void prendre(std::size_t place) = 0;
    /// Makes the article that was looked for in vain, and takes it; null where it can't be made.
    std::function<bool(const std::string& texte)> creer_;

    ui::Panel* corps_;
    wxBoxSizer* barre_;  // the text; filters follow it
    TbListCtrl* liste_;
    const char* introuvable_ = a_traduire("Aucun article ne correspond.");

private:
    void choisir();
    void creer();

    ui::SearchCtrl* texte_;
    std::string en_vain_;  // what the last search didn't find: Enter makes it then
};
