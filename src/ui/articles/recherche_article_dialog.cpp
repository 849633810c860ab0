/*
 * Drives a window where an article is looked up by text and picked. A derived class fills corps_,
 * barre_ and liste_ in its constructor, then calls presenter, which lays them out and may search
 * at once. Each search goes through the derived trouver; the chosen row's index goes to prendre,
 * and the window closes with wxID_OK.
 */
#include "ui/articles/recherche_article_dialog.h"

#include "base/textes.h"

using namespace ui;

// liste_ stays null here: the derived constructor has to create it before presenter, which uses it
// without a test.
RechercheArticleDialog::RechercheArticleDialog(wxWindow* parent)
    : Dialog(parent, "Recherche article"),
      corps_(new Panel(this)),
      barre_(new wxBoxSizer(wxHORIZONTAL)),
      liste_(nullptr),
      texte_(new SearchCtrl(corps_, "Code ou désignation…")) {
    barre_->Add(texte_, 1, wxALIGN_CENTER_VERTICAL);
}

void RechercheArticleDialog::presenter(std::string_view texte, const wxSize& taille, bool tout) {
    barre_->Add(new Button(corps_, "Chercher", [this] { chercher(); }), 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));
    liste_->set_stretch_columns({1});
    liste_->set_texte_vide(tr("Tapez un code, un code-barres ou une partie de la désignation, puis Entrée."));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre_, 0, wxEXPAND);
    pile->Add(liste_, 1, wxEXPAND | wxTOP, FromDIP(ECART));
    corps_->SetSizer(pile);
    composer(nullptr, corps_,
             {new Button(this, "Annuler", {.id = wxID_CANCEL}),
              new Button(this, "Sélectionner", {.action = [this] { choisir(); }, .habit = Habit::PRIMAIRE})});
    SetSize(FromDIP(taille));
    CentreOnParent();

    texte_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { chercher(); });
    // Enter searches, unless the trimmed text is the one just looked for in vain and creer_ is
    // set. With "vis" not found, a second Enter creates it; changed to "vis 4", Enter searches
    // again.
    texte_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_DOWN)
            liste_->prendre_clavier();
        else if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER)
            creer_ && !en_vain_.empty() && en_vain_ == rogner(texte_->valeur()) ? creer() : chercher();
        else
            e.Skip();
    });
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { choisir(); });
    texte_->mettre(texte);
    texte_->SetFocus();
    // trouver is virtual, so this can't run from the base constructor, where the derived version
    // isn't reachable yet.
    if (tout || !texte.empty()) chercher();
}

void RechercheArticleDialog::chercher() {
    const std::string texte(rogner(texte_->valeur()));
    auto lignes = trouver(texte);
    // No value means too little to search for, and the former results stay; an empty vector means
    // nothing was found.
    if (!lignes) return;
    const bool vide = lignes->empty();
    en_vain_ = vide ? texte : "";
    liste_->set_texte_vide(tr(introuvable_), creer_ ? "Nouvel article" : "", [this] { creer(); });
    liste_->repopulate_rows(std::move(*lignes));
    if (vide) return texte_->SetFocus();
    // With the first row selected and the keyboard in the list, the next Enter activates that row
    // and so picks it.
    liste_->selectionner(0);
    liste_->SetFocus();
}

void RechercheArticleDialog::creer() {
    // When creer_ returns false the window stays open, with the text still there to change.
    if (creer_(en_vain_)) EndModal(wxID_OK);
}

void RechercheArticleDialog::choisir() {
    const int i = liste_->get_selected_row();
    if (i < 0) return;
    prendre(static_cast<std::size_t>(i));
    EndModal(wxID_OK);
}
