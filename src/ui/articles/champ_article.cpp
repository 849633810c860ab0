/*
 * Keeps a code and a designation apart from the text on the screen, and treats that text as an
 * entry only when it differs from what texte() makes of them. An article found by typing or picked
 * in the window goes through prendre(); text that names none ends in mettre(""). The action runs
 * from prendre() and lire() but not from mettre(), so the owner can fill the field without being
 * called back.
 */
#include "ui/articles/champ_article.h"

#include "base/textes.h"
#include "ui/articles/choix_article.h"
#include "ui/outils/clavier.h"

ChampArticle::ChampArticle(wxWindow* parent, DatabaseWorker& db, std::string_view indice, ui::Action action)
    : Traduit(parent),
      db_(db),
      champ_(new ui::TextCtrl(this, indice)),
      action_(std::move(action)) {
    auto* bouton = new ui::Button(this, "Choisir un article", {.action = [this] { chercher(); }, .icone = "search"});
    bouton->DisableFocusFromKeyboard();
    ui::accoler(champ_, bouton);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(champ_, 1, wxEXPAND);
    sizer->Add(bouton, 0, wxEXPAND);
    SetSizerAndFit(sizer);

    ui::en_quittant(champ_, [this] { lire(false); });
    champ_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        const int touche = e.GetKeyCode();
        const bool entree = touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER;
        if (touche == WXK_F4)
            chercher();
        else if (entree && champ_->valeur() != texte())
            lire(true);
        else
            e.Skip();
    });
}

std::string ChampArticle::texte() const {
    return designation_.empty() || designation_ == code_ ? code_ : code_ + " — " + designation_;
}

void ChampArticle::mettre(const std::string& code, const std::string& designation) {
    code_ = code;
    designation_ = designation;
    colis_ = {};
    champ_->mettre(texte());
}

void ChampArticle::prendre(const recherche_articles::Article& article) {
    // Compared before mettre(), which overwrites the code and clears the packaging. The same
    // article scanned by another carton counts as a change.
    const bool autre = article.code != code_ || article.conditionnement_id != colis_.id;
    mettre(article.code, article.designation);
    for (const Sens sens : {Sens::ACHAT, Sens::VENTE})
        if (article.conditionnement_id && !colis_.id)
            colis_ = conditionnements_service::lire(db_, article.code, article.conditionnement_id, sens)
                         .value_or(conditionnements_service::Conditionnement());
    champ_->SelectAll();  // the next one is typed over it
    if (autre) action_();
}

void ChampArticle::chercher(std::string_view texte) {
    if (const auto choisi = choisir_article(this, db_, texte, false, true)) prendre(*choisi);
}

// With `insister`, on Enter, unknown text opens the window; if the user closes it without
// choosing, text and article stay as they are until the field is left. Then lire(false) empties
// both.
void ChampArticle::lire(bool insister) {
    const std::string tape(rogner(champ_->valeur()));
    if (tape == texte()) return;
    if (!tape.empty()) {
        for (const Sens sens : {Sens::ACHAT, Sens::VENTE})  // a carton may be known to one side alone
            if (const auto article = recherche_articles::chercher_article(db_, tape, sens)) return prendre(*article);
        if (insister) return chercher(tape);
    }
    mettre("");  // never the article before: what follows would be done to it
    action_();
}
