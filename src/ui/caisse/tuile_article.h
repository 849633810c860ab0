#pragma once
// An article of the catalogue: its photo, its name, its price and what is left of it.

#include "services/caisse/catalogue_pos.h"
#include "ui/caisse/tactile.h"

#include <wx/bitmap.h>
#include <wx/image.h>

class TuileArticle : public tactile::Controle {
public:
    /// A read photo, shared by the tiles that show it.
    using Photo = std::shared_ptr<const wxImage>;
    struct Contenu {
        catalogue_pos::Article article = {};  // without a code: an empty place
        std::string prix = {};
        std::optional<double> stock = {};  // nothing: none is shown
        Photo photo = {};
    };

    TuileArticle(wxWindow* parent, std::function<void(const std::string& article_code)> action, wxSize taille);

    void mettre(Contenu contenu);
    /// Once it has been read.
    void mettre_photo(Photo photo);
    const Contenu& contenu() const { return contenu_; }
    const std::string& image() const { return contenu_.article.image; }

private:
    void agir() override;
    void dessiner(vn_theme::Contexte& p) override;
    /// Draws the photo above the name and gives the place where this one begins; nothing when there is no room.
    std::optional<double> dessiner_photo(vn_theme::Contexte& p, double bande);

    const std::function<void(const std::string&)> action_;
    Contenu contenu_;
    wxBitmap reduite_;  // the photo at the size of its last drawing
    wxSize place_;
};
