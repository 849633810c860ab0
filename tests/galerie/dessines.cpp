// The drawn widgets: cards, tabs, notices, the folding head of entry windows.

#include "galerie/galerie.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/entete_repliable.h"
#include "ui/outils/onglets_mobiles.h"
#include "ui/outils/toast.h"

using namespace ui;

namespace {

const galerie::Page CARTES("Cartes", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // The first three cards are coloured by a state; the last passes {} for it and gives a colour
    // instead. Equal proportions make the four cards the same width.
    for (const Indicateur& i : {Indicateur{"Chiffre d'affaires", "2 480 000 FCFA", "+12 % sur un mois", Etat::SUCCESS},
                                {"Créances échues", "1 245 780 250 FCFA", "14 factures", Etat::DANGER},
                                {"Stock bas", "23", "À commander", Etat::WARNING},
                                {"Marge", "31,4 %", "Objectif : 30 %", {}, C::ACCENT}})
        rangee->Add(new KpiCard(page, i), 1);
    sizer->Add(rangee, 0, wxEXPAND | wxALL, ECART);

    // The content is created as a child of the section, filled, and only then handed over with
    // set_content.
    auto* section = new SectionPanel(page, "Dernières factures", "Factures →", [] {});
    auto* contenu = new Panel(section);
    auto* lignes = new wxFlexGridSizer(3, MARGE, MARGE);
    // The grid sizer has three columns and fills them from left to right, so each invoice must add
    // exactly three items, in this order, to stay on its own row.
    for (const auto& [numero, client, etat, mot] :
         {std::tuple{"FV-2026-0142", "Établissements Kouassi & Fils", Etat::SUCCESS, "Réglée"},
          {"FV-2026-0141", "Pharmacie du Plateau", Etat::WARNING, "Partiel"},
          {"FV-2026-0140", "École des Lauriers", Etat::DANGER, "Impayée"},
          {"FV-2026-0139", "Sénégal Négoce", Etat::INFO, "En attente"}}) {
        lignes->Add(new StaticText(contenu, numero, bold(10)), 0, wxALIGN_CENTER_VERTICAL);
        lignes->Add(new StaticText(contenu, client), 0, wxALIGN_CENTER_VERTICAL);
        lignes->Add(new Pilule(contenu, mot, etat), 0, wxALIGN_CENTER_VERTICAL);
    }
    contenu->SetSizer(lignes);
    section->set_content(contenu);
    sizer->Add(section, 0, wxEXPAND | wxLEFT | wxRIGHT, ECART);

    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    // The same block twice, with a short amount and one of eleven digits, to compare the widths
    // they take.
    pied->Add(new BlocTotal(page, "Total TTC", "2 480 000 FCFA"), 0, wxRIGHT, MARGE);
    pied->Add(new BlocTotal(page, "Total TTC", "12 452 480 000 FCFA"), 0, wxRIGHT, MARGE);
    // logo_produit may return null, in which case the footer holds just the two totals.
    if (auto* logo = logo_produit(page)) pied->Add(logo, 0, wxALIGN_CENTER_VERTICAL);
    sizer->Add(pied, 0, wxALL, MARGE);
    page->SetSizer(sizer);
    return page;
});

const galerie::Page ONGLETS("Onglets", [](wxWindow* classeur) -> wxWindow* {
    auto* page = new Panel(classeur);
    // Each entry is a label and the section it stands under; "Identification" has no section.
    auto* vertical = new VerticalTabBar(page, {{"Identification"},
                                               {"Société", "Général"},
                                               {"Options", "Général"},
                                               {"Taxes", "Ventes & règlements"},
                                               {"Tarifs", "Ventes & règlements"},
                                               {"Dépôts", "Stock"},
                                               {"Lots", "Stock"}});
    vertical->set_sections_repliees({"Stock"});
    // Counted from 0 in the list above, entry 4 is "Tarifs" and entry 1, made active next, is
    // "Société".
    vertical->set_grise(4);
    vertical->set_active(1);
    auto* droite = new wxBoxSizer(wxVERTICAL);
    auto* barre = new TabBar(page, {"Fiche", "Images", "Documents", "Historique"});
    barre->set_grise(2);
    auto* livre = new Simplebook(page);
    // These pages must keep the order of the labels in barre, because the index of the tab is used
    // directly as the index of the page.
    for (const char* texte : {"Fiche", "Images", "Documents", "Historique"})
        livre->AddPage(new PlaceholderPanel(livre, texte, "Rien à montrer."), L"");
    // The pointer is captured by value: the local variable is gone by the time a tab is clicked,
    // while the book lives on as a child of page. Tab 3 thus shows page 3, "Historique".
    barre->on_change([livre](int i) { livre->SetSelection(static_cast<std::size_t>(i)); });
    auto* mobiles = new OngletsMobiles(page);
    mobiles->set_items({{"Tableau de bord", false}, {"Clients"}, {"Factures de vente"}, {"Mouvements de stock"}}, 1);
    droite->Add(mobiles, 0, wxEXPAND);
    droite->Add(barre, 0, wxEXPAND);
    // The book and the notebook below both have proportion 1, so they share equally the height
    // that the two bars leave.
    droite->Add(livre, 1, wxEXPAND);
    auto* natif = new Notebook(page);
    // A notebook page has to be a child of the notebook it is added to, hence natif as the parent.
    for (const char* texte : {"Général", "Adresses", "Échéances"}) natif->AddPage(new PlaceholderPanel(natif, texte), texte);
    droite->Add(natif, 1, wxEXPAND | wxTOP, MARGE);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(vertical, 0, wxEXPAND);
    sizer->Add(droite, 1, wxEXPAND | wxALL, MARGE);
    page->SetSizer(sizer);
    return page;
});

/// A dialog of many fields, taller than a small screen.
class GrandDialogue : public Dialog {
public:
    // Builds 24 labelled fields in two columns, so 12 rows. Labels alternate between even and odd
    // positions, and only the first one is given true.
    explicit GrandDialogue(wxWindow* parent) : Dialog(parent, "Client") {
        auto* corps = new Panel(this);
        auto* grille = new wxFlexGridSizer(2, ECART, MARGE);
        // Without growable columns the grid would keep its minimum width, and wxEXPAND on the
        // fields would have nothing to fill.
        grille->AddGrowableCol(0), grille->AddGrowableCol(1);
        for (int i = 0; i < 24; ++i) {
            auto* colonne = new wxBoxSizer(wxVERTICAL);
            colonne->Add(new FieldLabel(corps, i % 2 ? "Adresse" : "Nom du client", i == 0), 0, wxBOTTOM, 3);
            colonne->Add(new TextCtrl(corps), 0, wxEXPAND);
            grille->Add(colonne, 1, wxEXPAND);
        }
        corps->SetSizer(grille);
        // wxID_CANCEL and wxID_OK are ids that wxWidgets dialogs handle themselves, so these two
        // buttons close the window without an action. "Supprimer" has neither id nor action and is
        // there for its look.
        composer(new Entete(this, "Établissements Kouassi & Fils", "CLI-0042 · Abidjan"), corps,
                 {new Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new Button(this, "Enregistrer", {.habit = Habit::PRIMAIRE, .id = wxID_OK})},
                 new Button(this, "Supprimer", {.habit = Habit::DANGER}));
    }
};

const galerie::Page FENETRES("Fenêtres", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    wxSizer* g = galerie::groupe(page, "Boîtes");
    wxWindow* p = g->GetContainingWindow();
    wxSizer* rangee = galerie::rangee(g);
    // rangee and p are captured by reference on purpose: both are reassigned further down, and the
    // same helper then fills the second group. The actions instead capture p by value, since they
    // run long after this function has returned.
    const auto bouton = [&](const char* libelle, Action action) {
        rangee->Add(new Button(p, libelle, std::move(action)), 0, wxRIGHT | wxBOTTOM, ECART);
    };
    bouton("Information", [p] { messageBox("La sauvegarde est terminée.", "Sauvegarde", wxOK | wxICON_INFORMATION, p); });
    bouton("Question", [p] {
        messageBox("Enregistrer les changements avant de fermer ?", "Facture", wxYES_NO | wxCANCEL | wxICON_QUESTION, p);
    });
    bouton("Suppression", [p] { confirm_delete(p, "Établissements Kouassi & Fils"); });
    bouton("Erreur", [p] {
        messageBox("Le fichier ne peut pas être écrit : il est ouvert dans un autre programme.\n\nFermez-le, puis réessayez.",
                   "Erreur", wxOK | wxICON_ERROR, p);
    });
    // The temporary dialog lives until the end of the full expression, so it is destroyed only
    // after ShowModal returns.
    bouton("Grand dialogue", [p] { GrandDialogue(p).ShowModal(); });
    bouton("Menu", [p] {
        // The menu can live on the stack because PopupMenu returns only once it is closed.
        Menu menu;
        menu.ajouter("&Ouvrir...\tCtrl+O", [] {});
        menu.ajouter("Enregistrer\tCtrl+S", [] {})->Enable(false);
        menu.AppendSeparator();
        menu.ajouter("Barre latérale", [] {}, "", wxITEM_CHECK)->Check();
        // Allocated with new, unlike its parent: AppendSubMenu hands it to the menu, which deletes
        // it.
        auto* exporter = new Menu;
        exporter->ajouter("Tableur", [] {}), exporter->ajouter("PDF", [] {});
        menu.AppendSubMenu(exporter, "Exporter");
        p->PopupMenu(&menu);
    });
    // Nothing here catches the exception: it leaves the click handler and shows how the program
    // deals with one that nobody handled.
    bouton("Erreur non gérée", [] { throw std::runtime_error("essai de la galerie"); });
    g = galerie::groupe(page, "Notifications");
    // From here bouton adds to this group, with p as the parent of its buttons and toasts.
    p = g->GetContainingWindow();
    rangee = galerie::rangee(g);
    bouton("Succès", [p] { show_toast(p, "Sauvegarde automatique terminée.", {.etat = Etat::SUCCESS}); });
    bouton("Alerte", [p] {
        // A long text together with an action button, to see how the two share the toast.
        show_toast(p, "3 lots arrivent à échéance cette semaine ; le premier est celui de l'article Paracétamol 500 mg.",
                   {.etat = Etat::WARNING, .action = "Voir les lots", .sur_action = [] {}});
    });
    bouton("Message", [p] { show_toast(p, "Awa : le camion est arrivé."); });
    bouton("Échec", [p] { show_toast(p, "La sauvegarde automatique a échoué.", {.etat = Etat::DANGER}); });
    return page;
});

// An entry window reduced to its layout: a head of four fields that can fold, above a grid of
// lines that takes the remaining height.
class Piece : public Panel {
public:
    explicit Piece(wxWindow* parent) : Panel(parent) {
        auto* bloc = new wxBoxSizer(wxHORIZONTAL);
        for (const char* libelle : {"Client", "Date", "Échéance", "Dépôt"}) {
            auto* colonne = new wxBoxSizer(wxVERTICAL);
            colonne->Add(new FieldLabel(this, libelle), 0, wxBOTTOM, 3);
            colonne->Add(new TextCtrl(this), 0, wxEXPAND);
            bloc->Add(colonne, 1, wxRIGHT, ECART);
        }
        // The head needs bloc, which exists only at this point, so it is built here rather than in
        // the initialiser list. The summary is a fixed list of three texts, not read from the
        // fields.
        entete_.emplace(this, bloc, EnteteRepliable::Options{.cle = "galerie", .resume = [] {
                                                                 return std::vector<std::string>{"Kouassi & Fils", "31/12/2026",
                                                                                                 "Magasin"};
                                                             }});
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        sizer->Add(filet_document(this), 0, wxEXPAND);
        sizer->Add(entete_->barre(), 0, wxEXPAND | wxALL, ECART);
        sizer->Add(bloc, 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, MARGE);
        auto* grille = new Grid(this, 12, {"Article", "Quantité", "Prix"});
        grille->SetColSize(0, FromDIP(260));
        for (const int colonne : {1, 2}) {
            // SetColAttr takes over one reference to the attribute, so each column gets its own
            // object; sharing one would need an extra IncRef.
            auto* a_droite = new wxGridCellAttr;
            a_droite->SetAlignment(wxALIGN_RIGHT, wxALIGN_CENTRE);
            grille->SetColAttr(colonne, a_droite);
            grille->SetColSize(colonne, FromDIP(110));
        }
        for (int i = 0; i < 12; ++i) {
            // Starts again at 0 on each row, so the three texts land in the columns Article,
            // Quantité and Prix. The 12 turns match the 12 rows the grid was created with.
            int colonne = 0;
            for (const wchar_t* texte : {L"Écran 24 pouces", L"3", L"85 000"}) grille->SetCellValue(i, colonne++, texte);
        }
        sizer->Add(grille, 1, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, MARGE);
        SetSizer(sizer);
        // Comes last, when the bar and bloc are both in the sizer set on this panel.
        entete_->appliquer();
    }

private:
    // Optional because it stays empty until the constructor body has made the block it folds.
    std::optional<EnteteRepliable> entete_;
};

const galerie::Page SAISIE("Saisie de pièce", [](wxWindow* classeur) -> wxWindow* { return new Piece(classeur); });

}  // namespace
