#include "ui/aide/aide_window.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "services/aide/aide_index.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/capacites.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

#include <wx/html/htmlwin.h>
#include <wx/html/htmprint.h>
#include <wx/treectrl.h>
#include <algorithm>

namespace {

constexpr const char* ACCUEIL = "accueil";
constexpr const char* SOMMAIRE = "table-des-matieres";

AideWindow* ouverte = nullptr;

struct Noeud : wxTreeItemData {
    explicit Noeud(std::string id_) : id(std::move(id_)) {}
    const std::string id;
};

/// The topics one after the other, as the contents list them.
std::vector<std::string> dans_l_ordre() {
    std::vector<std::string> ids;
    for (const auto& chapitre : aide_index::sommaire().chapitres)
        for (const auto& rubrique : chapitre.rubriques) ids.push_back(rubrique.id);
    return ids;
}

/// Links lead to other topics, and nowhere else.
class PageAide : public ui::AEchelle<wxHtmlWindow> {
public:
    PageAide(wxWindow* parent, AideWindow& fenetre) : AEchelle(parent), fenetre_(fenetre) { SetBorders(FromDIP(20)); }

private:
    void OnLinkClicked(const wxHtmlLinkInfo& lien) override {
        const std::string cible = en_utf8(lien.GetHref());
        if (cible.starts_with('#')) fenetre_.CallAfter([&f = fenetre_, id = cible.substr(1)] { f.aller_a(id); });
    }
    AideWindow& fenetre_;
};

}  // namespace

AideWindow* AideWindow::afficher(wxWindow* parent, const std::string& rubrique) {
    const bool nouvelle = !ouverte;
    if (nouvelle) ouverte = new AideWindow(parent);
    if (!rubrique.empty() || nouvelle) ouverte->aller_a(rubrique.empty() ? ACCUEIL : rubrique);
    ouverte->Iconize(false);
    ouverte->Show();
    ouverte->Raise();
    return ouverte;
}

AideWindow::AideWindow(wxWindow* parent) : Frame(parent, "Aide de Vernalis") {
    ui::repondre_toujours(this);  // it explains the dialog that is open
    SetMinSize(FromDIP(wxSize(820, 420)));
    SetSize(FromDIP(wxSize(1080, 720)));
    CreateStatusBar();
    construire_menus();
    auto* pile = new wxBoxSizer(wxVERTICAL);
    if (!aide_index::disponible()) {
        pile->Add(construire_manque(), 1, wxEXPAND);
        SetSizer(pile);
        return;
    }
    separateur_ = new ui::SplitterWindow(this);
    separateur_->SetMinimumPaneSize(FromDIP(220));
    navigation_ = construire_navigation(separateur_);
    page_ = new PageAide(separateur_, *this);
    zoomer(0);
    separateur_->SplitVertically(navigation_, page_, FromDIP(300));
    pile->Add(separateur_, 1, wxEXPAND);
    SetSizer(pile);
    Layout();
    remplir_arbre();
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { e.GetKeyCode() == WXK_ESCAPE ? (void)Close() : e.Skip(); });
}

AideWindow::~AideWindow() {
    arbre_en_cours_ = true;
    if (ouverte == this) ouverte = nullptr;
}

void AideWindow::construire_menus() {
    const auto entree = [this](wxMenu* menu, const char* libelle, ui::Action action, wxItemKind genre = wxITEM_NORMAL) {
        auto* e = menu->Append(wxID_ANY, en_wx(tr(libelle)), wxString(), genre);
        Bind(
            wxEVT_MENU, [action = std::move(action)](wxCommandEvent&) { action(); }, e->GetId());
        return e;
    };
    auto *aide = new wxMenu, *navigation = new wxMenu, *affichage = new wxMenu;
    entree(aide, "&Accueil\tCtrl+Home", [this] { aller_a(ACCUEIL); });
    entree(aide, "&Table des matières", [this] { aller_a(SOMMAIRE); });
    aide->AppendSeparator();
    entree(aide, "&Imprimer la rubrique…\tCtrl+P", [this] { imprimer(); });
    entree(aide, "Ouvrir dans le &navigateur", [this] {
        wxLaunchDefaultBrowser(en_wx("file://" + fichiers::en_texte(aide_index::fichier("aide.html")) + "#" + rubrique_));
    });
    aide->AppendSeparator();
    entree(aide, "&Fermer\tCtrl+W", [this] { Close(); });
    entree(navigation, "&Précédent\tAlt+Left", [this] { historique(-1); });
    entree(navigation, "&Suivant\tAlt+Right", [this] { historique(1); });
    navigation->AppendSeparator();
    entree(navigation, "Rubrique pré&cédente\tCtrl+PgUp", [this] { voisine(-1); });
    entree(navigation, "Rubrique suiva&nte\tCtrl+PgDn", [this] { voisine(1); });
    entree(affichage, "&Agrandir le texte\tCtrl+=", [this] { zoomer(1); });
    entree(affichage, "&Réduire le texte\tCtrl+-", [this] { zoomer(-1); });
    entree(affichage, "Taille &normale\tCtrl+0", [this] { zoomer(10 - zoom_); });
    affichage->AppendSeparator();
    entree(
        affichage, "Afficher le &panneau de navigation\tCtrl+\\",
        [this] {
            if (!separateur_) return;
            if (separateur_->IsSplit()) return (void)separateur_->Unsplit(navigation_);
            navigation_->Show();
            separateur_->SplitVertically(navigation_, page_, FromDIP(300));
        },
        wxITEM_CHECK)
        ->Check();
    auto* barre = new wxMenuBar;
    barre->Append(aide, en_wx(tr("&Aide")));
    barre->Append(navigation, en_wx(tr("&Navigation")));
    barre->Append(affichage, en_wx(tr("A&ffichage")));
    SetMenuBar(barre);
}

wxWindow* AideWindow::construire_manque() {
    auto* panneau = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->AddStretchSpacer();
    pile->Add(new ui::StaticText(panneau, "Fichier d'aide introuvable", ui::bold(13), ui::C::DANGER_TEXT), 0,
              wxALIGN_CENTRE | wxALL, FromDIP(ui::ECART));
    std::string fichiers_attendus;
    for (const char* nom : {"toc.json", "aide.html"})
        fichiers_attendus += "\n    " + fichiers::en_texte(aide_index::fichier(nom));
    pile->Add(
        new ui::StaticText(panneau,
                           tr("Le manuel n'a pas pu être chargé. Les fichiers suivants sont attendus :") + "\n" +
                               fichiers_attendus + "\n\n" + tr("Réinstallez l'application ou restaurez le dossier « help »."),
                           ui::font(10), ui::C::TEXT2),
        0, wxALIGN_CENTRE | wxALL, FromDIP(ui::ECART));
    pile->AddStretchSpacer();
    panneau->SetSizer(pile);
    SetStatusText(en_wx(tr("Aide indisponible")));
    return panneau;
}

wxWindow* AideWindow::construire_navigation(wxWindow* parent) {
    auto* panneau = new ui::Panel(parent);
    panneau->SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    recherche_ = new ui::SearchCtrl(panneau, "Rechercher…");
    recherche_->ShowCancelButton(true);
    recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { chercher(); });
    recherche_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { ouvrir_la_meilleure(); });
    recherche_->Bind(wxEVT_SEARCH_CANCEL, [this](wxCommandEvent&) {
        recherche_->mettre("");
        chercher();
    });
    pile->Add(recherche_, 0, wxEXPAND | wxALL, FromDIP(6));
    arbre_ = new wxTreeCtrl(
        panneau, wxID_ANY, wxDefaultPosition, wxDefaultSize,
        wxTR_HIDE_ROOT | wxTR_HAS_BUTTONS | wxTR_LINES_AT_ROOT | wxTR_SINGLE | wxTR_FULL_ROW_HIGHLIGHT | wxBORDER_NONE);
    arbre_->SetFont(ui::font(10));
    arbre_->SetBackgroundColour(ui::C::SURFACE);
    arbre_->SetForegroundColour(ui::C::TEXT);
    arbre_->Bind(wxEVT_TREE_SEL_CHANGED, [this](wxTreeEvent& e) {
        if (arbre_en_cours_ || !e.GetItem().IsOk()) return;
        if (const auto* noeud = dynamic_cast<Noeud*>(arbre_->GetItemData(e.GetItem())); noeud && noeud->id != rubrique_)
            CallAfter([this, id = noeud->id] { aller_a(id); });
    });
    pile->Add(arbre_, 1, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(4));
    panneau->SetSizer(pile);
    return panneau;
}

/// Those of `gardees` alone, when it is given, under open chapters.
void AideWindow::remplir_arbre(const std::set<std::string>* gardees) {
    arbre_en_cours_ = true;
    arbre_->DeleteAllItems();
    const wxTreeItemId racine = arbre_->AddRoot(wxString());
    for (const auto& chapitre : aide_index::sommaire().chapitres) {
        if (gardees && std::ranges::none_of(chapitre.rubriques, [&](const auto& r) { return gardees->contains(r.id); })) continue;
        const auto noeud = arbre_->AppendItem(racine, en_wx(chapitre.nom()), -1, -1, new Noeud(chapitre.page()));
        arbre_->SetItemBold(noeud);
        for (const auto& r : chapitre.rubriques)
            if (!gardees || gardees->contains(r.id))
                arbre_->AppendItem(noeud, en_wx(r.numero + "  " + r.titre), -1, -1, new Noeud(r.id));
        if (gardees) arbre_->Expand(noeud);
    }
    arbre_en_cours_ = false;
    choisir_dans_l_arbre();
}

void AideWindow::choisir_dans_l_arbre() {
    arbre_en_cours_ = true;
    const auto essayer = [this](const wxTreeItemId& i) {
        const auto* noeud = dynamic_cast<Noeud*>(arbre_->GetItemData(i));
        if (!noeud || noeud->id != rubrique_) return false;
        arbre_->EnsureVisible(i);
        arbre_->SelectItem(i);
        return true;
    };
    wxTreeItemIdValue c, r;
    bool trouvee = false;
    for (auto chapitre = arbre_->GetFirstChild(arbre_->GetRootItem(), c); chapitre.IsOk() && !trouvee;
         chapitre = arbre_->GetNextChild(arbre_->GetRootItem(), c)) {
        trouvee = essayer(chapitre);
        for (auto rubrique = arbre_->GetFirstChild(chapitre, r); rubrique.IsOk() && !trouvee;
             rubrique = arbre_->GetNextChild(chapitre, r))
            trouvee = essayer(rubrique);
    }
    if (!trouvee) arbre_->UnselectAll();
    arbre_en_cours_ = false;
}

void AideWindow::aller_a(const std::string& id, bool historiser) {
    if (id.empty() || !page_) return;
    rubrique_ = id;
    if (historiser && (position_ < 0 || historique_[static_cast<std::size_t>(position_)] != id)) {
        historique_.resize(static_cast<std::size_t>(++position_));
        historique_.push_back(id);
    }
    montrer();
    choisir_dans_l_arbre();
}

void AideWindow::montrer() {
    page_->SetPage(en_wx(aide_index::page_html(rubrique_, terme_)));
    const std::string titre = aide_index::titre(rubrique_);
    SetStatusText(en_wx(!titre.empty() ? titre : rubrique_ == SOMMAIRE ? tr("Table des matières") : tr("Accueil")));
}

// Search and steps ----------------------------------------------------------------------------------------------------------

void AideWindow::chercher() {
    std::string terme(rogner(recherche_->valeur()));
    if (nb_caracteres(terme) < 2) terme.clear();
    if (terme == terme_) return;
    terme_ = std::move(terme);
    if (terme_.empty()) {
        remplir_arbre();
        return montrer();
    }
    const auto trouvees = aide_index::rechercher(terme_);
    const std::set<std::string> gardees(trouvees.begin(), trouvees.end());
    remplir_arbre(&gardees);
    montrer();
    SetStatusText(en_wx(trouvees.empty() ? tr("Aucun résultat") : tr("{n} rubrique(s) trouvée(s)", {{"n", trouvees.size()}})));
}

void AideWindow::ouvrir_la_meilleure() {
    chercher();
    if (terme_.empty()) return;
    if (const auto trouvees = aide_index::rechercher(terme_); !trouvees.empty())
        aller_a(trouvees.front());
    else
        SetStatusText(en_wx(tr("Aucun résultat")));
}

void AideWindow::historique(int pas) {
    const int cible = position_ + pas;
    if (cible < 0 || cible >= std::ssize(historique_)) return;
    position_ = cible;
    aller_a(historique_[static_cast<std::size_t>(cible)], false);
}

void AideWindow::voisine(int pas) {
    const auto ids = dans_l_ordre();
    if (ids.empty()) return;
    const auto ici = std::ranges::find(ids, rubrique_);
    if (ici == ids.end()) return aller_a(pas > 0 ? ids.front() : ids.back());
    const auto cible = ici - ids.begin() + pas;
    if (cible < 0 || cible >= std::ssize(ids)) return SetStatusText(en_wx(pas > 0 ? tr("Fin de l'aide") : tr("Début de l'aide")));
    aller_a(ids[static_cast<std::size_t>(cible)]);
}

void AideWindow::zoomer(int dixiemes) {
    if (!page_) return;
    zoom_ = std::clamp(zoom_ + dixiemes, 7, 18);
    page_->SetStandardFonts(zoom_, ui::font(10).GetFaceName());
    if (dixiemes) SetStatusText(en_wx(tr("Zoom {n} %", {{"n", zoom_ * 10}})));
}

void AideWindow::imprimer() {
    static wxHtmlEasyPrinting impression(en_wx("Aide de Vernalis"));
    impression.SetParentWindow(this);
    impression.PrintText(en_wx(aide_index::page_html(rubrique_)));
}

// From the menus of the main window -----------------------------------------------------------------------------------------

static const commandes_fenetre::Lancement LANCEMENTS[] = {
    {{.id = "aide",
      .lancer =
          [](FenetrePrincipale& f) {
              const auto* ecran = dynamic_cast<AvecAide*>(f.ecran());
              AideWindow::afficher(&f, ecran && aide_index::rubrique(ecran->help_id()) ? ecran->help_id() : ACCUEIL);
              return false;
          }}},
    {{.id = "aide_sommaire", .lancer = [](FenetrePrincipale& f) { return AideWindow::afficher(&f, ACCUEIL), false; }}},
    {{.id = "aide_raccourcis", .lancer = [](FenetrePrincipale& f) { return AideWindow::afficher(&f, "raccourcis"), false; }}},
};
