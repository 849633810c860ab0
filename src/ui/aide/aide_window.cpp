/*
 * Shows the manual in one window that the whole program shares: the contents and a search field at
 * the left, an HTML page at the right. aller_a() and chercher() set rubrique_, then montrer()
 * renders it and choisir_au_sommaire() marks its row. listees_ holds the ids behind the rows of
 * the contents, in the same order; historique_ and position_ hold the topics visited. Without the
 * manual's index, the page and the navigation aren't built, and their pointers stay null. A filter
 * for F1 and three launch entries at the end lead to AideWindow::afficher().
 */
#include "ui/aide/aide_window.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "services/aide/aide_index.h"
#include "services/aide/page_aide.h"
#include "services/aide/recherche_aide.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/application.h"
#include "ui/outils/capacites.h"
#include "ui/outils/onglets.h"
#include "ui/outils/widgets.h"
#include "utils/fils.h"
#include "utils/langues.h"

#include <wx/filename.h>
#include <wx/filesys.h>
#include <wx/html/htmlwin.h>
#include <wx/html/htmprint.h>
#include <algorithm>

namespace {

constexpr const char* ACCUEIL = "accueil";
constexpr const char* SOMMAIRE = "table-des-matieres";
// It is handed to page_aide::html() when a search finds nothing. It doesn't become rubrique_, so
// it stays out of the history and the contents.
constexpr const char* RIEN = "aucune-page";

// Null while no manual is open. afficher() sets it, and the window's destructor clears it.
AideWindow* ouverte = nullptr;

// Sizes before scaling: each one goes through FromDIP() where it is used.
constexpr int LARGEUR_SOMMAIRE = 290, LARGEUR_TEXTE = 720, BORD = 24;

/// The topics one after the other, as the contents list them.
std::vector<std::string> dans_l_ordre() {
    std::vector<std::string> ids;
    for (const auto& chapitre : aide_index::sommaire().chapitres)
        for (const auto& rubrique : chapitre.rubriques) ids.push_back(rubrique.id);
    return ids;
}

// A URL, since the page and the printer resolve relative addresses, such as those of pictures,
// against it. DirName() makes the last part of the path count as a folder, not as a file name.
wxString dossier_du_manuel() {
    return wxFileSystem::FileNameToURL(wxFileName::DirName(en_wx(fichiers::en_texte(aide_index::fichier("")))));
}

}  // namespace

// The page is written among the user's data, away from the pictures, so it gets their folder as a
// full URL. There is one file for each language, and each call overwrites it.
std::filesystem::path page_du_navigateur(const std::string& rubrique) {
    const wxString images =
        wxFileSystem::FileNameToURL(wxFileName::DirName(en_wx(fichiers::en_texte(aide_index::fichier("images")))));
    const auto page = user_data_path("config/aide." + langues::langue() + ".html");
    fichiers::ecrire(page, aide_index::pour_le_navigateur(rubrique, en_utf8(images)));
    return page;
}

/// The toolkit sets lines close: with each word goes a blank that is taller.
struct Interligne : wxHtmlCell {
    // A word 18 high with a descent of 4 gets a blank 18 * 4 / 3 = 24 high with a descent of 4 +
    // 18 / 6 = 7. The 6 pixels gained lie half above the word and half below it.
    explicit Interligne(const wxHtmlCell& mot) {
        m_Height = mot.GetHeight() * 4 / 3;
        m_Descent = mot.GetDescent() + mot.GetHeight() / 6;
    }
    // The blank has to stay on the line of its word, or it would make another line taller.
    bool IsLinebreakAllowed() const override { return false; }

    // Goes down into nested containers too. Run it once on a freshly parsed page, before the
    // layout: a second pass would give each word another blank.
    static void mettre(wxHtmlContainerCell& dans) {
        dans.SetAlignHor(dans.GetAlignHor());  // it forgets the places that it gave
        for (wxHtmlCell* cellule = dans.GetFirstChild(); cellule; cellule = cellule->GetNext()) {
            if (auto* boite = dynamic_cast<wxHtmlContainerCell*>(cellule)) mettre(*boite);
            if (!dynamic_cast<wxHtmlWordCell*>(cellule)) continue;
            // The container owns its cells and deletes the blank with them.
            auto* blanc = new Interligne(*cellule);
            // Between two cells the links are set by hand, as InsertCell() can only append. At the
            // end InsertCell() is needed: it also moves the container's pointer to its last cell,
            // which would otherwise stay on the word.
            if (wxHtmlCell* suivante = cellule->GetNext()) {
                blanc->SetParent(&dans);
                blanc->SetNext(suivante);
                cellule->SetNext(blanc);
            } else {
                dans.InsertCell(blanc);
            }
            cellule = blanc;
        }
    }
};

/// Lines stay short enough to be read on a wide screen. Links lead to other topics, and nowhere else.
class PageAide : public ui::AEchelle<wxHtmlWindow> {
public:
    PageAide(wxWindow* parent, AideWindow& fenetre)
        : AEchelle(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxHW_DEFAULT_STYLE | wxBORDER_NONE),
          fenetre_(fenetre) {
        SetLayoutDirection(wxLayout_LeftToRight);  // the manual is in French
        SetBorders(FromDIP(BORD));
        // The page comes as text and has no address of its own, so the folder for its relative
        // addresses is set here. "true" says that the path is a folder.
        m_FS->ChangePathTo(dossier_du_manuel(), true);
        // This runs before the toolkit's own handler, which Skip() lets lay the page out again:
        // the new margin must be set by then. The scroll waits for CallAfter(), when the cells
        // have their new places. If the view has left place_, the reader has scrolled, and the
        // page isn't moved under him.
        Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            borner();
            if (GetViewStart().y == place_) CallAfter([this] { montrer_le_trouve(); });  // nobody has read on
            e.Skip();
        });
    }
    // The order matters. SetPage() makes new cells, the blanks and the margin change what the
    // layout has to place, and montrer_le_trouve() needs the positions that CreateLayout() gives.
    void montrer(const std::string& page) {
        SetPage(ui::joindre_les_signes(en_wx(page)));
        Interligne::mettre(*GetInternalRepresentation());
        borner();
        CreateLayout();
        montrer_le_trouve();
        Refresh();
    }

private:
    /// What was looked for may stand below: the page opens there.
    void montrer_le_trouve() {
        const wxString ancre = en_wx(page_aide::PREMIER_TROUVE);
        const wxHtmlCell* ici = GetInternalRepresentation()->Find(wxHTML_COND_ISANCHOR, &ancre);
        // In a view 600 high, at normal scale, the margin is 96. An anchor at 400 is in sight, so
        // nothing moves; one at 700 is past 504, so the page scrolls by 604 pixels, counted in
        // whole scroll steps, and leaves some text above it. Without an anchor y is 0.
        const int marge = FromDIP(4 * BORD), y = ici ? ici->GetAbsPos().y : 0;
        if (y > GetClientSize().y - marge) Scroll(-1, (y - marge) / wxHTML_SCROLL_STEP);
        place_ = GetViewStart().y;
    }
    // The right margin takes up what the text may not use. In a width of 1000, it is 1000 - 744 =
    // 256, which leaves 720 for the text after the left border of 24. In a width of 600 the
    // difference is negative, and the plain border of 24 stays.
    void borner() {
        const int libre = GetClientSize().x - FromDIP(BORD + LARGEUR_TEXTE);
        if (auto* texte = GetInternalRepresentation()) texte->SetIndent(std::max(FromDIP(BORD), libre), wxHTML_INDENT_RIGHT);
    }
    void OnLinkClicked(const wxHtmlLinkInfo& lien) override {
        const std::string cible = en_utf8(lien.GetHref());
        // "#facture-vente" leads to the topic "facture-vente"; an address without the sign does
        // nothing. The call is put off because aller_a() replaces the page whose cell is still
        // handling the click.
        if (cible.starts_with('#')) fenetre_.CallAfter([&f = fenetre_, id = cible.substr(1)] { f.aller_a(id); });
    }
    AideWindow& fenetre_;
    int place_ = 0;  // how far down it was opened
};

AideWindow* AideWindow::afficher(wxWindow* parent, const std::string& rubrique, int sous_titre) {
    // It stands over the window at work, and outlives a dialog.
    if (parent) parent = wxGetTopLevelParent(parent);
    while (dynamic_cast<wxDialog*>(parent) && parent->GetParent()) parent = wxGetTopLevelParent(parent->GetParent());
    // A window under another parent is replaced, and its history and search go with it. The
    // pointer is cleared before the old window is destroyed, so a new one is made just below.
    if (ouverte && ouverte->GetParent() != parent) ui::detruire(std::exchange(ouverte, nullptr));
    const bool nouvelle = !ouverte;
    if (nouvelle) ouverte = new AideWindow(parent);
    // The search goes first, so that the contents list all topics again and can mark the one asked
    // for.
    if (!rubrique.empty()) ouverte->oublier_la_recherche();
    // Without a topic, a window that is already open keeps its page; a new one starts at the home
    // page.
    if (!rubrique.empty() || nouvelle) ouverte->aller_a(rubrique.empty() ? ACCUEIL : rubrique, true, sous_titre);
    ouverte->Enable();  // a modal dialog that opened after it has disabled it
    ouverte->Iconize(false);
    ouverte->Show();
    ouverte->Raise();
    return ouverte;
}

// A dialog without a window under it, as the login, would stay above.
AideWindow::AideWindow(wxWindow* parent)
    : Frame(parent, "Aide de Vernalis", wxDEFAULT_FRAME_STYLE | (dynamic_cast<wxDialog*>(parent) ? wxFRAME_FLOAT_ON_PARENT : 0)) {
    ui::repondre_toujours(this);                            // it explains the dialog that is open
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // what is typed here is no key of the till under it
    SetMinSize(FromDIP(wxSize(820, 420)));
    SetSize(FromDIP(wxSize(1080, 720)));
    CreateStatusBar();
    construire_menus();
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // From here on page_, recherche_, sommaire_ and separateur_ stay null. The menus exist all the
    // same, so what they call has to allow for that.
    if (!aide_index::disponible()) {
        pile->Add(construire_manque(), 1, wxEXPAND);
        SetSizer(pile);
        return;
    }
    separateur_ = new ui::SplitterWindow(this);
    separateur_->SetMinimumPaneSize(FromDIP(220));
    navigation_ = construire_navigation(separateur_);
    page_ = new PageAide(separateur_, *this);
    // A step of 0 sets the fonts without announcing a zoom. It needs page_, so it can't come
    // earlier.
    zoomer(0);
    separateur_->SplitVertically(navigation_, page_, FromDIP(LARGEUR_SOMMAIRE));
    pile->Add(separateur_, 1, wxEXPAND);
    SetSizer(pile);
    Layout();
    // listees_ has to be filled before the first aller_a(), which looks up its row there.
    remplir_sommaire();
    CallAfter([this] {  // once the page stands
        // The task ignores its stop token, and a jthread joins when it is destroyed: a window
        // destroyed early waits until the preparation ends.
        preparation_ = lancer_fil("aide", [](const std::stop_token&) { recherche_aide::preparer(); });
    });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { e.GetKeyCode() == WXK_ESCAPE ? (void)Close() : e.Skip(); });
}

AideWindow::~AideWindow() {
    // A window that was replaced may go when its successor is already noted here; that one must
    // stay.
    if (ouverte == this) ouverte = nullptr;
}

void AideWindow::construire_menus() {
    // wxID_ANY gives each entry an id of its own, and the action is bound to that id on this
    // window. What follows the tab in a label is its shortcut.
    const auto entree = [this](wxMenu* menu, const char* libelle, ui::Action action, wxItemKind genre = wxITEM_NORMAL) {
        auto* e = menu->Append(wxID_ANY, en_wx(tr_menu(libelle)), wxString(), genre);
        Bind(wxEVT_MENU, [action = std::move(action)](wxCommandEvent&) { action(); }, e->GetId());
        return e;
    };
    auto *aide = new wxMenu, *navigation = new wxMenu, *affichage = new wxMenu;
    entree(aide, "&Accueil\tCtrl+Home", [this] { aller_a(ACCUEIL); });
    entree(aide, "&Table des matières", [this] { aller_a(SOMMAIRE); });
    aide->AppendSeparator();
    entree(aide, "&Imprimer la rubrique…\tCtrl+P", [this] { imprimer(); });
    entree(aide, "Ouvrir dans le &navigateur", [this] {
        wxLaunchDefaultBrowser(wxFileSystem::FileNameToURL(wxFileName(en_wx(fichiers::en_texte(page_du_navigateur(rubrique_))))));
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
    // The step that leads back to 10: from 14 it is -4. At 10 it is 0, and no message appears.
    entree(affichage, "Taille &normale\tCtrl+0", [this] { zoomer(10 - zoom_); });
    affichage->AppendSeparator();
    entree(
        affichage, "Afficher le &panneau de navigation\tCtrl+\\",
        [this] {
            if (!separateur_) return;
            // Unsplit() hides the pane and doesn't destroy it, so the contents and the search keep
            // their state. That is why it has to be shown again before the next split, which puts
            // the sash back at its first width.
            if (separateur_->IsSplit()) return (void)separateur_->Unsplit(navigation_);
            navigation_->Show();
            separateur_->SplitVertically(navigation_, page_, FromDIP(LARGEUR_SOMMAIRE));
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
    // Both files are named with the paths where the index looks for them, whichever of them is
    // missing.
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
    // The status bar must exist by now: the constructor creates it before it calls this method.
    SetStatusText(en_wx(tr("Aide indisponible")));
    return panneau;
}

wxWindow* AideWindow::construire_navigation(wxWindow* parent) {
    auto* panneau = new ui::Panel(parent);
    panneau->SetBackgroundColour(ui::C::BG);
    auto* tete = new wxBoxSizer(wxHORIZONTAL);
    recherche_ = new ui::SearchCtrl(panneau, "Rechercher…");
    recherche_->ShowCancelButton(true);
    recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { chercher(); });
    recherche_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { ouvrir_la_meilleure(); });
    // chercher() is called outright, so this doesn't depend on a text event from mettre(). Should
    // one come as well, the second call finds the same term and returns.
    recherche_->Bind(wxEVT_SEARCH_CANCEL, [this](wxCommandEvent&) {
        recherche_->mettre("");
        chercher();
    });
    tete->Add(recherche_, 1, wxALIGN_CENTER_VERTICAL);
    const auto pas = [&](const char* libelle, const char* icone, int sens) {
        tete->Add(new ui::Button(panneau, libelle,
                                 {.action = [this, sens] { historique(sens); }, .habit = ui::Habit::DISCRET, .icone = icone}),
                  0, wxALIGN_CENTER_VERTICAL);
    };
    pas("Page précédente", "previous", -1);
    pas("Page suivante", "next", 1);

    sommaire_ = new ui::VerticalTabBar(panneau, {});
    // The two buttons were created between the field and the list. This lets Tab go from the field
    // straight to the list.
    sommaire_->MoveAfterInTabOrder(recherche_);
    recherche_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {  // down into the list, where the best one is chosen
        e.GetKeyCode() == WXK_DOWN && !e.HasAnyModifiers() ? sommaire_->SetFocus() : e.Skip();
    });
    // During a search the topic in view may be shown without having been visited. Return visits
    // it, which puts it in the history.
    sommaire_->Bind(wxEVT_KEY_DOWN,
                    [this](wxKeyEvent& e) { e.GetKeyCode() == WXK_RETURN ? aller_a(std::string(rubrique_)) : e.Skip(); });
    // The id is copied at once, since a new search could refill listees_ before the deferred call
    // runs.
    sommaire_->on_change([this](int i) { CallAfter([this, id = listees_[static_cast<std::size_t>(i)]] { aller_a(id); }); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(tete, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    pile->Add(sommaire_, 1, wxEXPAND);
    panneau->SetSizer(pile);
    return panneau;
}

/// Every topic under its chapter; or those found, the best first.
void AideWindow::remplir_sommaire() {
    std::vector<ui::VerticalTabBar::Onglet> lignes;
    ui::VerticalTabBar::Sections chapitres;
    // listees_[i] must stay the id of row i, because on_change() and choisir_au_sommaire() go from
    // one to the other. So each entry added here has its line in lignes.
    listees_.clear();
    if (terme_.empty()) {
        listees_.push_back(ACCUEIL);
        lignes.push_back({"Accueil"});
        for (const auto& chapitre : aide_index::sommaire().chapitres)
            for (const auto& r : chapitre.rubriques) {
                listees_.push_back(r.id);
                const std::string titre = aide_index::titre(chapitre.id, false);
                lignes.push_back({aide_index::titre(r.id, false), titre});
                chapitres.insert(titre);
            }
    } else {
        for (const auto& trouvee : recherche_aide::chercher(terme_)) {
            listees_.push_back(trouvee.passage->rubrique->id);
            lignes.push_back({aide_index::titre(listees_.back(), false)});
        }
    }
    sommaire_->set_items(std::move(lignes));
    // Without a search these are the titles of all the chapters listed, so the contents start
    // folded. With one the set is empty, and the results have no sections.
    sommaire_->set_sections_repliees(chapitres);
    sommaire_->Scroll(0, 0);
}

void AideWindow::choisir_au_sommaire() {
    const auto ici = std::ranges::find(listees_, rubrique_);
    // -1 marks no row: the table of contents has none, nor has a topic reached by a link that the
    // current search didn't find.
    sommaire_->set_active(ici == listees_.end() ? -1 : static_cast<int>(ici - listees_.begin()));
}

// Does nothing for an empty id or when the manual is missing. rubrique_ is set first, because
// montrer() and choisir_au_sommaire() read it.
void AideWindow::aller_a(const std::string& id, bool historiser, int sous_titre) {
    if (id.empty() || !page_) return;
    rubrique_ = id;
    // The topic already at position_ isn't noted twice. A new visit drops what lay ahead: with A,
    // B, C and position_ at 0, going to D makes position_ 1, cuts the list to A and adds D, so
    // that "next" no longer leads to B.
    if (historiser && (position_ < 0 || historique_[static_cast<std::size_t>(position_)] != id)) {
        historique_.resize(static_cast<std::size_t>(++position_));
        historique_.push_back(id);
    }
    montrer(sous_titre);
    choisir_au_sommaire();
}

void AideWindow::montrer(int sous_titre) {
    // While a search finds nothing, its page stands in for the topic, and rubrique_ keeps its
    // value.
    const bool rien = !terme_.empty() && listees_.empty();
    // A subtitle asked for by number goes before the search: the page is then built without the
    // term.
    page_->montrer(page_aide::html(rien ? RIEN : rubrique_, sous_titre ? "" : terme_, sous_titre));
    const std::string titre = aide_index::titre(rubrique_);
    SetStatusText(en_wx(!titre.empty() ? titre : rubrique_ == SOMMAIRE ? tr("Table des matières") : tr("Accueil")));
}

// Search and steps ----------------------------------------------------------------------------------------------------------

void AideWindow::chercher() {
    std::string terme(rogner(recherche_->valeur()));
    if (recherche_aide::debuts(terme).empty()) terme.clear();  // « comment » says nothing yet
    // Return in the field, or a second event, must not refill the list and throw the page back to
    // its start.
    if (terme == terme_) return;
    terme_ = std::move(terme);
    remplir_sommaire();
    // The best one shows while one types. It isn't visited yet: who empties the field is back where he was.
    if (!terme_.empty() && !listees_.empty())
        rubrique_ = listees_.front();
    else if (position_ >= 0)
        rubrique_ = historique_[static_cast<std::size_t>(position_)];
    choisir_au_sommaire();
    montrer();
    if (terme_.empty()) return;
    // This comes after montrer(), which has just written the topic's title in the status bar.
    SetStatusText(en_wx(listees_.empty() ? tr("Aucun résultat") : tr("{n} rubrique(s) trouvée(s)", {{"n", listees_.size()}})));
}

/// It would go on hiding the topics that it doesn't find.
void AideWindow::oublier_la_recherche() {
    // The field is null when the manual is missing. Otherwise chercher() sees it empty and lists
    // all topics again.
    if (!recherche_ || terme_.empty()) return;
    recherche_->mettre("");
    chercher();
}

// Return searches first, in case the last text hasn't been taken up. Then it visits the best
// topic, which typing had only shown, and so enters it in the history.
void AideWindow::ouvrir_la_meilleure() {
    chercher();
    if (terme_.empty()) return;
    if (!listees_.empty())
        aller_a(std::string(listees_.front()));
    else
        SetStatusText(en_wx(tr("Aucun résultat")));
}

void AideWindow::historique(int pas) {
    const int cible = position_ + pas;
    // With three topics visited and position_ at 2, a step of 1 gives 3, which is past the end,
    // and nothing happens. An empty history stops here too.
    if (cible < 0 || cible >= std::ssize(historique_)) return;
    position_ = cible;
    // "false" keeps the topics ahead, so one can go forward again. It also protects the argument,
    // a reference into historique_, which a visit that is noted could cut away.
    aller_a(historique_[static_cast<std::size_t>(cible)], false);
}

void AideWindow::voisine(int pas) {
    const auto ids = dans_l_ordre();
    if (ids.empty()) return;
    const auto ici = std::ranges::find(ids, rubrique_);
    // A page outside the contents has no neighbours: forward leads to the first topic of the
    // manual, back to the last.
    if (ici == ids.end()) return aller_a(pas > 0 ? ids.front() : ids.back());
    const auto cible = ici - ids.begin() + pas;
    if (cible < 0 || cible >= std::ssize(ids)) return SetStatusText(en_wx(pas > 0 ? tr("Fin de l'aide") : tr("Début de l'aide")));
    aller_a(ids[static_cast<std::size_t>(cible)]);
}

void AideWindow::zoomer(int dixiemes) {
    if (!page_) return;
    // Tenths of the normal size, from 70 % to 180 %. The message shows the value after the limits
    // have been applied.
    zoom_ = std::clamp(zoom_ + dixiemes, 7, 18);
    page_->SetStandardFonts(zoom_ + 1, ui::font(10).GetFaceName());
    if (dixiemes) SetStatusText(en_wx(tr("Zoom {n} %", {{"n", zoom_ * 10}})));
}

void AideWindow::imprimer() {
    // Made at the first printing and kept, so the print settings last as long as the program. The
    // parent is set each time, because the manual's window may have been replaced since.
    static wxHtmlEasyPrinting impression(en_wx("Aide de Vernalis"));
    impression.SetParentWindow(this);
    impression.PrintText(en_wx(page_aide::html(rubrique_)), dossier_du_manuel());
}

// F1, and the menus of the main window --------------------------------------------------------------------------------------

/// The topic of what the user is doing: that of the nearest window that has one.
static std::string rubrique_de(wxWindow* fenetre) {
    for (; fenetre; fenetre = fenetre->GetParent()) {
        const auto* principale = dynamic_cast<FenetrePrincipale*>(fenetre);
        // For the main window, the screen that it shows is asked. An id that the index doesn't
        // know is passed over, and the search goes on with the parent; with none left, the home
        // page is the answer.
        const auto* avec = dynamic_cast<AvecAide*>(principale ? principale->ecran() : fenetre);
        if (avec && aide_index::rubrique(avec->help_id())) return avec->help_id();
    }
    return ACCUEIL;
}

namespace {

/// Dialogs and the till have no menu to answer this key.
class ToucheF1 : public wxEventFilter {
public:
    // The constant below enters the filter when the program starts. The toolkit keeps a plain
    // pointer to it, so the destructor has to take it out again.
    ToucheF1() { wxEvtHandler::AddFilter(this); }
    ~ToucheF1() override { wxEvtHandler::RemoveFilter(this); }

private:
    // It sees the program's events before their handlers do. The type is tested first, both to let
    // the others through quickly and because the cast to a key event is valid only after it.
    int FilterEvent(wxEvent& e) override {
        if (e.GetEventType() != wxEVT_CHAR_HOOK) return Event_Skip;
        const auto& touche = static_cast<wxKeyEvent&>(e);
        auto* fenetre = dynamic_cast<wxWindow*>(e.GetEventObject());
        if (touche.GetKeyCode() != WXK_F1 || touche.HasAnyModifiers() || !fenetre) return Event_Skip;
        wxWindow* dessus = wxGetTopLevelParent(fenetre);
        // In the manual itself F1 changes nothing, but it is still taken as handled.
        if (dessus != ouverte) AideWindow::afficher(dessus, rubrique_de(fenetre));
        return Event_Processed;
    }
} const TOUCHE_F1;

}  // namespace

static const commandes_fenetre::Lancement LANCEMENTS[] = {
    {{.id = "aide",
      .lancer =
          [](FenetrePrincipale& f) {
              wxWindow* ici = wxWindow::FindFocus();
              // The focus may be nowhere or in another window. The main window then stands in, and
              // its current screen gives the topic.
              AideWindow::afficher(&f, rubrique_de(f.IsDescendant(ici) ? ici : &f));
              return false;
          }}},
    {{.id = "aide_sommaire", .lancer = [](FenetrePrincipale& f) { return AideWindow::afficher(&f, ACCUEIL), false; }}},
    {{.id = "aide_raccourcis", .lancer = [](FenetrePrincipale& f) { return AideWindow::afficher(&f, "raccourcis"), false; }}},
};
