/*
 * Builds a modal window of tabbed pages from a constant table, in which a page lists its tasks and
 * a task names a right and a function that makes its panel. The constructor lays out empty
 * scrolling pages; montrer has garnir fill a page the first time it is selected. A panel that must
 * act on the main window hands a function to contexte_.quitter, which keeps it in suite_ and
 * closes the dialog; ouvrir runs it once the dialog is destroyed. One page number serves PAGES,
 * the tab bar, the book, panneaux_ and vues_.
 */
#include "ui/donnees/donnees_dialog.h"

#include "services/droits/rbac.h"
#include "ui/donnees/demo_panel.h"
#include "ui/donnees/maintenance_panels.h"
#include "ui/donnees/purge_panel.h"
#include "ui/donnees/sauvegarde_panels.h"
#include "ui/donnees/serveur_panel.h"
#include "ui/donnees/transfert_panels.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"

#include <algorithm>
#include <span>
#include <utility>

using ui::C;

namespace {

// Gives panels of different classes one signature, so that the table can hold a plain function
// pointer. The wxWidgets parent owns the panel and deletes it.
template <class Panneau>
PanneauDonnees* creer(wxWindow* parent, const PanneauDonnees::Contexte& contexte) {
    return new Panneau(parent, contexte);
}

PanneauDonnees* creer_serveur(wxWindow* parent, const PanneauDonnees::Contexte& contexte) {
    return contexte.db.est_mysql() ? creer<MemoireServeurPanel>(parent, contexte) : creer<ServeurPanel>(parent, contexte);
}

struct Tache {
    Ressource droit;    // none: for everybody
    const char* titre;  // where a page has two
    PanneauDonnees* (*creer)(wxWindow*, const PanneauDonnees::Contexte&);
    // Needs a task before it on the same page: garnir adds to the column which that task opened.
    bool dessous = false;  // of the one before it, instead of beside it
};
struct Page {
    const char* titre;
    std::vector<Tache> taches;  // one, or two side by side
    const char* aide = "sauvegarde";
};

// The order gives the page numbers, and the server page has to stay last, because pages_pour drops
// it by cutting the end. The right of a task is also the name by which the constructor finds its
// page.
const Page PAGES[] = {
    {a_traduire("① Importer"), {{"import_donnees", "", creer<ImporterPanel>}}, "import-donnees"},
    {a_traduire("② Exporter"), {{"export_donnees", "", creer<ExporterPanel>}}, "import-donnees"},
    {a_traduire("③ Sauvegardes"),
     {{"sauvegarde_base", a_traduire("Sauvegarder"), creer<SauvegarderPanel>},
      {"restauration_base", a_traduire("Restaurer"), creer<RestaurerPanel>}}},
    {a_traduire("④ Démo"), {{"donnees_demo", "", creer<DemoPanel>}}},
    {a_traduire("⑤ Purge"), {{"purge_donnees", "", creer<PurgePanel>}}},
    {a_traduire("⑥ Maintenance"),
     {{"verification_base", a_traduire("Vérifier l'intégrité"), creer<VerifierPanel>},
      {"articles", a_traduire("Optimiser les photos des articles"), creer<PhotosPanel>, true},
      {"conversion_base", a_traduire("Convertir une ancienne base"), creer<ConvertirPanel>}}},
    {a_traduire("⑦ Serveur"), {{"", "", creer_serveur}}, "postes-connectes"},
};

bool permise(const Tache& tache) {
    return rbac().can(tache.droit, "LIST");
}

wxWindow* refus(wxWindow* parent) {
    auto* mot = new ui::StaticText(parent, "Cette fonction ne vous est pas ouverte. Demandez-la à votre administrateur.",
                                   ui::font(10), C::TEXT2);
    mot->Wrap(ui::a_l_echelle(parent, 360));
    return mot;
}

/// A file has no server: the last page.
std::span<const Page> pages_pour(const DatabaseWorker& db) {
    // The bool counts as 0 or 1: SQLite keeps the first six of the seven pages. The result is a
    // prefix of PAGES, so montrer and garnir can index PAGES directly.
    return std::span(PAGES).first(std::size(PAGES) - db.est_sqlite());
}

std::vector<std::string> titres(std::span<const Page> pages) {
    std::vector<std::string> titres;
    for (const Page& page : pages) titres.emplace_back(page.titre);
    return titres;
}

}  // namespace

DonneesDialog::DonneesDialog(wxWindow* parent, DatabaseWorker& db, FenetrePrincipale* fenetre, std::string_view tache)
    : Dialog(parent, db.est_firebird() ? "Gestion des données — Firebird" : "Gestion des données"),
      contexte_{db, {}} {
    // Without a main window quitter stays empty, and calling an empty std::function throws.
    if (fenetre)
        contexte_.quitter = [this](std::function<void(FenetrePrincipale&)> suite) {
            suite_ = std::move(suite);
            EndModal(wxID_OK);
        };
    SetBackgroundColour(C::CARD);
    const auto pages = pages_pour(db);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::Entete(this, db.est_firebird() ? "Gestion des données — base Firebird" : "Gestion des données"), 0,
              wxEXPAND);
    pile->Add(barre_ = new ui::TabBar(this, titres(pages)), 0, wxEXPAND);
    pile->Add(pages_ = new ui::Simplebook(this, wxID_ANY), 1, wxEXPAND);
    pages_->SetBackgroundColour(C::CARD);
    // A name that no task bears leaves the first page; "conversion_base" is found in the sixth,
    // which gives 5.
    int premiere = 0;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const auto& taches = pages[i].taches;
        pages_->AddPage(ecran::page_defilante(pages_), wxString());
        barre_->set_grise(static_cast<int>(i), std::ranges::none_of(taches, permise));
        if (std::ranges::any_of(taches, [&](const Tache& t) { return t.droit.nom() == tache; })) premiere = static_cast<int>(i);
    }
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(fermer_ = new ui::Button(this, "Fermer", {.id = wxID_CANCEL}), 0, wxALIGN_RIGHT | wxALL, FromDIP(ui::ECART));
    SetSizer(pile);
    // Has to precede montrer, which reaches the list of the page with at() and would throw on an
    // empty vector.
    panneaux_.resize(pages.size());
    barre_->on_change([this](int i) { montrer(i); });
    barre_->set_active(premiere);
    montrer(premiere);
    // Has to follow montrer, which sets the help topic of the whole page and would overwrite this
    // one.
    if (tache == "restauration_base") aide_ = "restauration";  // its page holds both
    ecran::dimensionner(this, FromDIP(wxSize(940, 680)));
    CentreOnParent();
}

void DonneesDialog::montrer(int page) {
    const bool nouvelle = vues_.insert(page).second;
    if (nouvelle) garnir(static_cast<std::size_t>(page));
    pages_->ChangeSelection(page);
    aide_ = PAGES[page].aide;
    const auto& panneaux = panneaux_.at(static_cast<std::size_t>(page));
    // Runs after the page is selected and on its first view only; coming back to a tab doesn't
    // repeat it.
    if (nouvelle)
        for (PanneauDonnees* panneau : panneaux) panneau->a_l_affichage();
    // The default button belongs to the whole window, so it is chosen again at each change of
    // page. A page without a main button, such as one that holds only refusals, gives it to
    // "Fermer".
    const auto premier = std::ranges::find_if(panneaux, [](const PanneauDonnees* p) { return p->principal() != nullptr; });
    (premier == panneaux.end() ? fermer_ : (*premier)->principal())->SetDefault();
    pages_->GetPage(static_cast<std::size_t>(page))->FitInside();  // its texts have grown
}

// Lays the tasks out in columns of equal width. On the maintenance page the check opens the first
// column, the photos go under it, and the conversion opens a second one after a thin line.
void DonneesDialog::garnir(std::size_t i) {
    auto& panneaux = panneaux_.at(i);
    auto* page = static_cast<ecran::ZoneDefilante*>(pages_->GetPage(i));
    auto* contenu = new ui::Panel(page);
    contenu->SetBackgroundColour(C::CARD);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto& taches = PAGES[i].taches;
    wxSizer* colonne = nullptr;
    for (const Tache& tache : taches) {
        if (!tache.dessous) {
            if (colonne) {
                auto* filet = new ui::Panel(contenu, wxID_ANY, wxDefaultPosition, FromDIP(wxSize(1, -1)));
                filet->SetBackgroundColour(C::BORDER);
                rangee->Add(filet, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(12));
            }
            rangee->Add(colonne = new wxBoxSizer(wxVERTICAL), 1, wxEXPAND);
        }
        if (taches.size() > 1)
            colonne->Add(new ui::StaticText(contenu, tache.titre, ui::bold(11), C::ACCENT), 0, wxLEFT | wxTOP, FromDIP(14));
        const bool ouverte = permise(tache);
        if (ouverte) panneaux.push_back(tache.creer(contenu, contexte_));
        // back() is the panel just pushed, so it is read only when the task is open. A lone task
        // has proportion 1 and fills the height; several keep their own.
        colonne->Add(ouverte ? panneaux.back() : refus(contenu), taches.size() == 1, ouverte ? wxEXPAND : wxEXPAND | wxALL,
                     FromDIP(ouverte ? 0 : 14));
    }
    contenu->SetSizer(rangee);
    ecran::garnir_page(page, contenu);
}

void DonneesDialog::ouvrir(FenetrePrincipale& fenetre, std::string_view tache) {
    std::function<void(FenetrePrincipale&)> suite;
    {
        DonneesDialog dialogue(&fenetre, *fenetre.db(), &fenetre, tache);
        dialogue.ShowModal();
        suite = std::move(dialogue.suite_);
    }
    // The dialog and its panels are gone by now, so this function can change the base without
    // leaving a window that still refers to it.
    if (suite) suite(fenetre);
}

namespace {

// A string literal can't be a template argument, but a reference to a constant pointer can. Each
// task thus gets a plain function that captures nothing.
template <const char* const& TACHE>
bool lancer(FenetrePrincipale& fenetre) {
    DonneesDialog::ouvrir(fenetre, TACHE);
    // Read after the dialog, since the function it left behind may have changed the base of the
    // window.
    return fenetre.db() != nullptr;
}

constexpr const char *IMPORT = "import_donnees", *EXPORT = "export_donnees", *SAUVEGARDE = "sauvegarde_base",
                     *RESTAURATION = "restauration_base", *DEMO = "donnees_demo", *PURGE = "purge_donnees",
                     *VERIFICATION = "verification_base", *CONVERSION = "conversion_base";
const commandes_fenetre::Lancement COMMANDES[] = {{{IMPORT, lancer<IMPORT>}},
                                                  {{EXPORT, lancer<EXPORT>}},
                                                  {{SAUVEGARDE, lancer<SAUVEGARDE>}},
                                                  {{RESTAURATION, lancer<RESTAURATION>}},
                                                  {{DEMO, lancer<DEMO>}},
                                                  {{PURGE, lancer<PURGE>}},
                                                  {{VERIFICATION, lancer<VERIFICATION>}},
                                                  {{CONVERSION, lancer<CONVERSION>}}};

}  // namespace
