// The gallery: every widget of the toolkit in every state.
//
//     galerie [--langue en] [--impression en] [--page Boutons] [--images FOLDER]
//
// --images draws each page into a picture and ends.

#include "galerie/galerie.h"

#include "aide_ui/capture.h"
#include "config/chemins.h"
#include "ui/outils/application.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/widgets.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/cmdline.h>
#include <wx/wrapsizer.h>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace {

// Pages register from constructors that run during static initialisation, whose order across
// source files is not fixed. A local static is built on its first use, so the vector exists
// whichever page comes first; a plain global might not yet. It holds bare pointers, so a Page must
// outlive the window.
std::vector<const galerie::Page*>& pages() {
    static std::vector<const galerie::Page*> toutes;
    return toutes;
}

class Fenetre : public ui::Frame {
public:
    // Registration order depends on the link, hence the sort. It must come before the loop,
    // because list rows, book pages and pages() share one index from then on. Titles compare byte
    // by byte, so an accented capital follows the plain ones: "Écran de liste" comes after "Listes
    // d'états".
    Fenetre() : Frame(nullptr, "Galerie") {
        std::sort(pages().begin(), pages().end(), [](const auto* a, const auto* b) { return a->titre < b->titre; });
        liste_ = new ui::ListBox(this);
        classeur_ = new ui::Simplebook(this);
        for (const auto* page : pages()) {
            liste_->ajouter(page->titre);
            classeur_->AddPage(page->creer(classeur_), en_wx(page->titre));
        }
        liste_->Bind(wxEVT_LISTBOX, [this](wxCommandEvent&) { ouvrir(liste_->GetSelection()); });

        auto* langues_ = new ui::Choice(this);
        for (const auto& langue : langues::toutes()) langues_->ajouter(langue.nom_natif);
        // The pointer is captured by value since the lambda outlives this constructor. The choices
        // were added in the order of langues::toutes(), so the selected index finds the code. The
        // language is set before retraduire(), which would otherwise work with the old one.
        langues_->Bind(wxEVT_CHOICE, [langues_](wxCommandEvent&) {
            langues::definir(langues::toutes()[static_cast<std::size_t>(langues_->GetSelection())].code);
            ui::retraduire();
        });
        langues_->mettre(langues::langue_courante().nom_natif);

        auto* gauche = new wxBoxSizer(wxVERTICAL);
        gauche->Add(liste_, 1, wxEXPAND);
        gauche->Add(langues_, 0, wxEXPAND | wxTOP, ui::ECART);
        auto* sizer = new wxBoxSizer(wxHORIZONTAL);
        sizer->Add(gauche, 0, wxEXPAND | wxALL, ui::MARGE);
        sizer->Add(classeur_, 1, wxEXPAND);
        liste_->SetMinSize({180, -1});
        SetSizer(sizer);
        CreateStatusBar();
        SetSize(1100, 720);
        ouvrir(0);
    }

    // `page` must be a valid row: the cast to an unsigned type turns wxNOT_FOUND (-1) into a huge
    // index. The constructor's ouvrir(0) therefore needs at least one registered page.
    void ouvrir(int page) {
        classeur_->SetSelection(static_cast<std::size_t>(page));
        liste_->SetSelection(page);
    }
    // When mettre() returns false for a title, the current page stays open.
    void ouvrir(const std::string& titre) {
        if (liste_->mettre(titre)) ouvrir(liste_->GetSelection());
    }
    // The title becomes the file name, so it must hold nothing that a path would split on, such as
    // a slash.
    void dessiner(const std::filesystem::path& dossier) {
        for (std::size_t i = 0; i < pages().size(); ++i) {
            ouvrir(static_cast<int>(i));
            // A page just opened is laid out and painted by events still waiting in the queue.
            // Twenty rounds of 10 ms let them run, about 200 ms a page; a capture taken at once
            // could miss them.
            for (int tour = 0; tour < 20; ++tour) wxTheApp->Yield(), wxMilliSleep(10);
            capturer(*this, dossier / (pages()[i]->titre + ".png"));
        }
    }

private:
    ui::ListBox* liste_;
    ui::Simplebook* classeur_;
};

class Galerie : public ui::Application {
public:
    bool OnInit() override {
        journal::initialiser();
        langues::initialiser();
        // The base OnInit parses the command line, which fills the four strings through the hooks
        // below, so they mean something from here on. The languages are set before the window is
        // made because its constructor reads the current one for the chooser.
        if (!ui::Application::OnInit()) return false;
        if (!langue_.empty()) langues::definir(langue_);
        if (!impression_.empty()) langues::definir_impression(impression_);
        auto* fenetre = new Fenetre;
        fenetre->Show();
        if (!page_.empty()) fenetre->ouvrir(page_);
        // Drawing waits until the event loop runs, after OnInit has returned. Closing the only
        // frame then ends the program.
        if (!images_.empty())
            CallAfter([=, this] {
                fenetre->dessiner(images_);
                fenetre->Close();
            });
        return true;
    }

private:
    // An empty short name leaves the long form alone, as in --page. The wxWidgets version is not
    // called, so its standard options are not added.
    void OnInitCmdLine(wxCmdLineParser& ligne) override {
        for (const wchar_t* option : {L"langue", L"impression", L"page", L"images"}) ligne.AddOption(wxString(), option);
    }
    bool OnCmdLineParsed(wxCmdLineParser& ligne) override {
        // An option that is absent leaves its string empty, which OnInit takes as not asked for.
        const auto lire = [&](const wchar_t* nom, std::string& valeur) {
            wxString trouvee;
            if (ligne.Found(nom, &trouvee)) valeur = en_utf8(trouvee);
        };
        lire(L"langue", langue_), lire(L"impression", impression_), lire(L"page", page_), lire(L"images", images_);
        return true;
    }
    std::string langue_, impression_, page_, images_;
};

}  // namespace

namespace galerie {

// Registers its own address, so a Page has to be an object that stays in place, such as a static;
// a temporary would leave a dangling pointer in the list.
Page::Page(std::string titre_, std::function<wxWindow*(wxWindow*)> creer_) : titre(std::move(titre_)), creer(std::move(creer_)) {
    pages().push_back(this);
}

// The first card gives the page its vertical sizer and later ones stack below. The returned sizer
// belongs to the inner panel, which is how par_allure finds the parent for its widgets.
wxSizer* groupe(wxWindow* page, const std::string& titre) {
    if (!page->GetSizer()) page->SetSizer(new wxBoxSizer(wxVERTICAL));
    auto* section = new ui::SectionPanel(page, titre);
    auto* contenu = new ui::Panel(section);
    contenu->SetSizer(new wxBoxSizer(wxVERTICAL));
    section->set_content(contenu);
    page->GetSizer()->Add(section, 0, wxEXPAND | wxTOP, ui::ECART);
    return contenu->GetSizer();
}

wxSizer* rangee(wxSizer* groupe) {
    // The 0 replaces the default flags, which would stretch the last widget of each line.
    auto* sizer = new wxWrapSizer(wxHORIZONTAL, 0);
    groupe->Add(sizer, 0, wxEXPAND);
    return sizer;
}

#ifdef __WXGTK__
// Has the signature of a GTK callback so that it can pass itself down the tree; forall also
// reaches the internal children of composite widgets. FALSE adds the flags to those already set
// instead of replacing them.
static void poser_etat(GtkWidget* widget, void* etat) {
    gtk_widget_set_state_flags(widget, *static_cast<GtkStateFlags*>(etat), FALSE);
    if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), poser_etat, etat);
}

static void figer(wxWindow* fenetre, Allure allure) {
    // INACTIF falls into the normal case here, since par_allure disables the widget itself.
    GtkStateFlags etat = allure == Allure::SURVOL  ? GTK_STATE_FLAG_PRELIGHT
                         : allure == Allure::APPUI ? GTK_STATE_FLAG_ACTIVE
                         : allure == Allure::FOCUS ? GTK_STATE_FLAG_FOCUSED
                                                   : GTK_STATE_FLAG_NORMAL;
    poser_etat(static_cast<GtkWidget*>(fenetre->GetHandle()), &etat);
}
#else
static void figer(wxWindow*, Allure) {}
#endif

// `groupe` must already be set on a window, as the sizer from groupe() is. `remplir` runs once a
// state, and each time has to add at least one item, and windows alone: the code below takes the
// last item and calls GetWindow() on each.
void par_allure(wxSizer* groupe, const std::function<void(wxWindow*, wxSizer*)>& remplir) {
    wxWindow* parent = groupe->GetContainingWindow();
    for (const auto& [allure, nom] : {std::pair{Allure::NORMAL, "Normal"},
                                      {Allure::SURVOL, "Survolé"},
                                      {Allure::APPUI, "Appuyé"},
                                      {Allure::FOCUS, "Au clavier"},
                                      {Allure::INACTIF, "Désactivé"}}) {
        auto* ligne = new wxBoxSizer(wxHORIZONTAL);
        auto* etiquette = new ui::StaticText(parent, nom, ui::font(9), ui::C::TEXT2);
        etiquette->SetMinSize({parent->FromDIP(76), -1});
        ligne->Add(etiquette, 0, wxALIGN_CENTER_VERTICAL | wxBOTTOM, ui::ECART);
        groupe->Add(ligne, 0, wxEXPAND);
        auto* widgets = new wxBoxSizer(wxHORIZONTAL);
        ligne->Add(widgets, 1);
        remplir(parent, widgets);
        wxSizerItem* dernier = widgets->GetChildren().back();
        dernier->SetFlag(dernier->GetFlag() & ~wxRIGHT);
        for (wxSizerItem* item : widgets->GetChildren()) {
            item->GetWindow()->Enable(allure != Allure::INACTIF);
            figer(item->GetWindow(), allure);
        }
    }
}

}  // namespace galerie

int main(int argc, char** argv) {
    chemins::initialiser();
    // wxEntry takes the application set here instead of creating one, and deletes it at the end.
    wxApp::SetInstance(new Galerie);
    return wxEntry(argc, argv);
}
