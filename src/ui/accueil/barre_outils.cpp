/*
 * Lays out a row of shortcut buttons and moves those that do not fit into a drop-down menu.
 * montrer() rebuilds the buttons from the offer and the preferences; disposer() measures and
 * places them, and runs again at each resize or renaming. A hidden button remains in boutons_ and
 * keeps its label and enabled state, from which ouvrir_menu() makes its entries. Button or menu
 * entry, a choice ends in the same callback with the identifier.
 */
#include "ui/accueil/barre_outils.h"

#include "ui/outils/application.h"

using ui::C;

// In pixels at normal scale, converted by FromDIP() where used. MARGE is the room on each side of
// a button's text.
static constexpr int HAUTEUR = 44, BORD = 8, MARGE = 12;

// Leaves out the types whose menu group is not offered. The identifier is "doc_" and the code of
// the type; the tooltip falls back on the label when there is no title.
std::vector<UserPrefs::EntreeBarre> entrees_des_types(const Offre& offre) {
    std::vector<UserPrefs::EntreeBarre> entrees;
    for (const auto& type : offre.types())
        if (offre.contient_groupe(type.menu_groupe))
            entrees.push_back(
                {"doc_" + type.code, type.libelle, type.titre.empty() ? type.libelle : type.titre, type.menu_groupe});
    return entrees;
}

BarreOutils::BarreOutils(wxWindow* parent, std::function<void(std::string_view)> ouvrir)
    : Panel(parent),
      ouvrir_(std::move(ouvrir)),
      suite_(new ui::Button(this, "Autres boutons",
                            {.action = [this] { ouvrir_menu(); }, .habit = ui::Habit::DISCRET, .icone = "down"})) {
    SetBackgroundColour(C::TOOLBAR_BG);
    SetMinSize({-1, FromDIP(HAUTEUR)});
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        disposer();
        e.Skip();
    });
}

// The buttons are created anew, so a state or label given earlier by activer() or renommer() is
// lost and must be given again.
void BarreOutils::montrer(const Offre& offre, const UserPrefs& prefs) {
    for (const Bouton& b : boutons_) {  // one of them may be what called
        ui::detruire(b.bouton);
        if (b.trait) b.trait->Destroy();
    }
    boutons_.clear();
    std::string groupe;
    for (const auto& entree : prefs.get_ordered_toolbar_items(entrees_des_types(offre))) {
        if (!offre.contient(entree.id)) continue;
        wxWindow* trait = nullptr;
        // A line goes before a group that differs from that of the last button shown, never before
        // the first. Entries skipped above do not count, so they leave no stray line.
        if (!boutons_.empty() && entree.groupe != groupe) {
            trait = new ui::Panel(this);
            trait->SetBackgroundColour(C::BORDER);
        }
        groupe = entree.groupe;
        auto* bouton = new ui::Button(this, entree.libelle,
                                      {.action = [this, id = entree.id] { ouvrir_(id); },
                                       .habit = entree.id == "nouvelle_facture" ? ui::Habit::PRIMAIRE : ui::Habit::BARRE});
        bouton->SetToolTip(entree.infobulle);
        boutons_.push_back({entree.id, bouton, trait});
    }
    disposer();
}

/// Side by side while there is room; the others wait in the menu.
void BarreOutils::disposer() {
    const int bord = FromDIP(BORD), ecart = FromDIP(2), largeur = GetClientSize().x, hauteur = GetClientSize().y;
    // At normal scale a text of 60 pixels makes a button of 84 and a need of 86 with the gap; a
    // separator before it adds 16, hence 102.
    const auto besoin = [&](const Bouton& b, wxSize taille) { return taille.x + ecart + (b.trait ? 2 * bord : 0); };
    const wxFont police = ui::font(10);  // the toolkit would look it up again for each text
    std::vector<wxSize> tailles;
    int total = 2 * bord;
    for (const Bouton& b : boutons_) {
        int texte = 0;
        b.bouton->GetTextExtent(b.bouton->GetLabelText(), &texte, nullptr, nullptr, nullptr, &police);
        tailles.emplace_back(texte + FromDIP(2 * MARGE), b.bouton->GetBestSize().y);
        total += besoin(b, tailles.back());
    }
    const wxSize suite = suite_->GetBestSize();
    // Room for the menu button is kept only when the whole does not fit. With two needs of 86, the
    // total is 188: a width of 188 shows both. At 187, with a menu button of 30, the limit is 149:
    // the first ends at 94 and stays, the second would reach 180 and goes to the menu.
    const int fin = largeur - bord - (total > largeur ? suite.x : 0);

    int x = bord;
    bool place = true;
    for (std::size_t i = 0; i < boutons_.size(); ++i) {
        const Bouton& b = boutons_[i];
        const wxSize taille = tailles[i];
        // Once one button fails, the following ones are hidden too, even a narrower one, so that
        // the menu continues the order of the bar.
        place = place && x + besoin(b, taille) <= fin;
        b.bouton->Show(place);
        if (b.trait) b.trait->Show(place);
        if (!place) continue;
        if (b.trait) {
            const int trait = FromDIP(22);
            b.trait->SetSize(x + bord - ecart, (hauteur - trait) / 2, 1, trait);
            x += 2 * bord;
        }
        b.bouton->SetSize(wxRect({x, (hauteur - taille.y) / 2}, taille));
        x += taille.x + ecart;
    }
    suite_->Show(!place);
    suite_->SetSize(wxRect({largeur - bord - suite.x, (hauteur - suite.y) / 2}, suite));
}

void BarreOutils::ouvrir_menu() {
    ui::Menu menu;
    for (const Bouton& b : boutons_)
        if (!b.bouton->IsShown())
            menu.ajouter(ui::source(b.bouton), [this, id = b.id] { ouvrir_(id); })->Enable(b.bouton->IsThisEnabled());
    suite_->PopupMenu(&menu, 0, suite_->GetSize().y);
}

void BarreOutils::activer(std::string_view id, bool actif) {
    for (const Bouton& b : boutons_)
        if (b.id == id) b.bouton->Enable(actif);
}

void BarreOutils::renommer(std::string_view id, std::string_view libelle) {
    for (const Bouton& b : boutons_)
        if (b.id == id) b.bouton->SetLabel(libelle);
    disposer();
}
