/*
 * Builds a dialog with a painted panel on one side and a column of widgets on the other. The
 * constructor places the title and the sentence under it; a derived class then adds its own with
 * poser and champ, and calls finir once, last. That call adds the buttons and sets the picture
 * beside the column. A message can be shown with dire only after finir, and only if champ was
 * called before it.
 */
#include "ui/outils/fenetre_accueil.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "config/version.h"
#include "utils/langues.h"

using ui::C;

static constexpr int LARGEUR_VOLET = 232;

/// The morning of the product, along the side where reading starts.
static wxWindow* volet(wxWindow* parent) {
    auto* volet = new ui::Panel(parent);
    volet->SetMinSize(ui::a_l_echelle(parent, wxSize(LARGEUR_VOLET, -1)));
    // A picture that can't be loaded is no matter for a log window: the painting checks IsOk and
    // leaves the plain background.
    const wxLogNull silence;
    const auto chemin = en_wx(fichiers::en_texte(resource_path("assets/interface/accueil.svg")));
    const auto paysage = wxBitmapBundle::FromSVGFile(chemin, {LARGEUR_VOLET, LARGEUR_VOLET * 9 / 7});
    vn_theme::a_peindre(
        volet,
        [volet, paysage](vn_theme::Contexte& p) {
            if (paysage.IsOk()) {
                const double hauteur = p.largeur * 9 / 7;
                // The picture keeps its 9 to 7 shape and stands on the bottom edge: at 232 wide it
                // is about 298 high, so in a panel of 500 it starts near 202. In a lower panel its
                // top is cut off.
                p.gc->DrawBitmap(paysage.GetBitmapFor(volet), 0, p.hauteur - hauteur, p.largeur, hauteur);
            }
            const double marge = ui::a_l_echelle(volet, 24);
            const auto ecrire = [&](const std::string& texte, const wxFont& police, const wxColour& couleur, double y) {
                auto t = vn_theme::mesurer(*p.gc, texte, police, couleur);
                // A margin and a half is kept free. At normal scale that leaves 232 - 36 = 196, so
                // a text 245 wide is measured again with its font at 0.8.
                if (const double place = p.largeur - 1.5 * marge; t.l > place)
                    t = vn_theme::mesurer(*p.gc, texte, police.Scaled(static_cast<float>(place / t.l)), couleur);
                p.gc->DrawText(ui::a_lire(texte), p.x(marge, t.l), y);
                // The bottom of the text, from which the next line is placed.
                return y + t.h;
            };
            const double y = ecrire(produit::actuel().nom, ui::black(20), C::WHITE, marge);
            ecrire(tr_libelle(produit::est_caldor() ? "Point de vente" : "Gestion Commerciale & Comptable"), ui::font(9),
                   C::SELECTED, y + ui::a_l_echelle(volet, 2));
            // Who calls for help is asked for it, and may not come further than here.
            ecrire(APP_VERSION, ui::font(8), C::SELECTED, p.hauteur - ui::a_l_echelle(volet, 26));
        },
        vn_theme::BLUE);
    return volet;
}

FenetreAccueil::FenetreAccueil(wxWindow* parent, std::string_view titre_fenetre, std::string_view titre,
                               std::string_view sous_titre, int largeur)
    : Dialog(parent, titre_fenetre),
      corps_(new ui::Panel(this)) {
    SetBackgroundColour(C::SURFACE);
    corps_->SetSizer(new wxBoxSizer(wxVERTICAL));
    // Both side margins that poser adds are counted in, which leaves the widgets the full largeur.
    corps_->SetMinSize(FromDIP(wxSize(largeur + 2 * ui::ECART, -1)));

    poser(new ui::StaticText(corps_, titre, ui::black(20)), ui::ECART);
    auto* phrase = new ui::StaticText(corps_, sous_titre, ui::font(10), C::TEXT2);
    phrase->Wrap(FromDIP(largeur));
    poser(phrase, 4);
}

void FenetreAccueil::poser(wxWindow* widget, int ecart_dessus) {
    auto* seul = new wxBoxSizer(wxVERTICAL);
    seul->Add(widget, 0, wxEXPAND);
    poser(seul, ecart_dessus);
}

void FenetreAccueil::poser(wxSizer* widgets, int ecart_dessus) {
    corps_->GetSizer()->AddSpacer(FromDIP(ecart_dessus));
    corps_->GetSizer()->Add(widgets, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
}

ui::TextCtrl* FenetreAccueil::champ(std::string_view libelle, long style) {
    poser(new ui::FieldLabel(corps_, libelle), 18);
    auto* champ = new ui::TextCtrl(corps_, {}, style);
    champ->SetFont(ui::font(11));
    champ->SetMinSize(FromDIP(wxSize(-1, 38)));
    poser(champ, 6);
    avec_champs_ = true;
    return champ;
}

void FenetreAccueil::finir(const std::vector<wxWindow*>& boutons, wxWindow* a_gauche) {
    if (avec_champs_) {
        message_ = new ui::StaticText(corps_, "", ui::font(10), C::DANGER_TEXT);
        // The height is reserved while the line is empty, so a short message doesn't move the
        // buttons.
        message_->SetMinSize(FromDIP(wxSize(-1, 20)));
        poser(message_, 12);
    }
    composer(nullptr, corps_, boutons, a_gauche)->AddSpacer(FromDIP(ui::ECART));  // they end where the fields do
    auto* racine = new wxBoxSizer(wxHORIZONTAL);
    wxSizer* droite = GetSizer();
    // With false the old sizer is detached but not deleted, since it goes into the new one just
    // below. The default would destroy what droite points to.
    SetSizer(nullptr, false);
    racine->Add(volet(this), 0, wxEXPAND);
    racine->Add(droite, 1, wxEXPAND);
    SetSizerAndFit(racine);
    Centre();
}

void FenetreAccueil::dire(std::string_view message) {
    message_->SetLabelText(message);
    message_->Wrap(corps_->GetClientSize().x - 2 * FromDIP(ui::ECART));
    // Measured after Wrap, which may have added lines. A shorter message later brings the height
    // back, down to 20.
    message_->SetMinSize({-1, std::max(FromDIP(20), message_->GetBestSize().y)});
    // A long message makes the window grow rather than push the buttons out of it.
    GetSizer()->SetSizeHints(this);
}
