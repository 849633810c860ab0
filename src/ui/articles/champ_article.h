#pragma once
// The field that holds one article: type its code or barcode and Enter, or a few letters of its name to choose among those
// that have them.

#include "services/articles/conditionnements_service.h"
#include "services/articles/recherche_articles.h"
#include "ui/outils/widgets.h"

class ChampArticle : public ui::Traduit<wxPanel> {
public:
    /// `action` runs when the user has given another article, or none.
    ChampArticle(wxWindow* parent, DatabaseWorker& db, std::string_view indice, ui::Action action);

    /// Empty without an article.
    const std::string& code() const { return code_; }
    const std::string& designation() const { return designation_; }
    /// The packaging whose barcode was scanned; without an id when it was the article's own.
    const conditionnements_service::Conditionnement& colis() const { return colis_; }
    /// "RIZ — Riz parfumé", empty without one.
    std::string texte() const;
    /// Silently.
    void mettre(const std::string& code, const std::string& designation = {});
    ui::TextCtrl* champ() const { return champ_; }

private:
    void prendre(const recherche_articles::Article& article);
    /// Opens the window of articles.
    void chercher(std::string_view texte = {});
    /// Takes what was typed. What names no article goes away, or is looked for.
    void lire(bool insister);

    DatabaseWorker& db_;
    ui::TextCtrl* champ_;
    ui::Action action_;
    std::string code_, designation_;
    conditionnements_service::Conditionnement colis_;
};
