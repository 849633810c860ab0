// Pictures of all that a large company opens: each screen, its sheets with their tabs, the windows behind its buttons, and its
// papers. Screens are those of the navigation, so that new ones join by themselves. `outils/photographier` runs it.

#include "aide/base_de_test.h"
#include "aide_ui/capture.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "base/textes.h"
#include "config/catalogue_navigation.h"
#include "db/acte_libre.h"
#include "impression/document_pdf.h"
#include "impression/document_pdf_generator.h"
#include "services/abonnements/abonnements_service.h"
#include "services/caisse/caisse_defaut.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/tickets_service.h"
#include "services/donnees/donnees_demo.h"
#include "services/droits/ressources.h"
#include "services/parametres/langues_service.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/assistant/assistant_panel.h"
#include "ui/assistant/hote_assistant.h"
#include "ui/caisse/encaissement_dialog.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/documents/piece_dialog.h"
#include "ui/navigation/offre.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fenetre_pdf.h"
#include "ui/outils/onglets.h"
#include "ui/outils/print_columns_dialog.h"
#include "ui/outils/toast.h"
#include "ui/reglements/regler_facture_dialog.h"
#include "utils/langues.h"

#include <wx/gauge.h>
#include <wx/modalhook.h>
#include <wx/notebook.h>
#include <fstream>
#include <thread>
#include <typeinfo>
#ifdef __WXGTK__
#include <gtk/gtk.h>
#else
#include <wx/msw/wrapwin.h>
#endif

namespace {

/// What ends the work, changes the station, or has no window.
const std::set<std::string_view> SANS_IMAGE = {
    "aide_sommaire",     "aide_raccourcis",    "quitter",           "fermer_base",  "derniere_base",  "changer_session",
    "nouvelle_base",     "ouvrir_base",        "raccourci_base",    "mises_a_jour", "toggle_sidebar", "toggle_assistant",
    "imprimer",          "export_pdf",         "export_excel",      "actualiser",   "fermer_onglet",  "fermer_onglets",
    "assistant_visible", "assistant_flottant", "demander_assistant"};

/// The user gives up each choice of a file or a printer: they look as the system has them.
class SansBoitesDuSysteme : public wxModalDialogHook {
    // wxID_NONE lets a dialog of the program open as usual. Any other value is handed back by
    // ShowModal at once, without a window, so a native box cannot hold the run waiting for a
    // click.
    int Enter(wxDialog* boite) override { return dynamic_cast<ui::Dialog*>(boite) ? wxID_NONE : wxID_CANCEL; }
};

// Walks the interface like a patient user. visiter opens a screen, parcourir photographs it,
// presses its buttons and turns its tabs. A button that opens a modal window blocks in ShowModal,
// so visiter_modale runs inside that press, calls parcourir on the new window, then closes it to
// let the press return. place_ follows the way down and names the pictures. The sets of what was
// already seen, taken or pressed keep the walk finite.
class Photographies : public TestInterface {
protected:
    void SetUp() override {
        const ActeLibre acte;  // whoever looks at it, the company is there
        // PHOTOGRAPHIES must be set: it names the folder of the pictures and of coupes.txt. The
        // folder without underscore is another one, which holds the base.
        dossier_ = std::getenv("PHOTOGRAPHIES");
        choisis_ = std::getenv("ECRANS") ? std::getenv("ECRANS") : "";
        // Set before the base and the windows are made, so that whatever they take from the
        // language when created gets this one.
        if (const char* langue = std::getenv("LANGUE_ECRAN")) langues::definir(langue);
        auto db = donnees_demo::creer_societe(dossier / "societe.db");
        langues_service::proposer_impression(*db);
        langues_service::nommer_le_depart(*db);
        ressources::synchroniser(*db);  // as the program does when it opens a base
        // SQLite no longer waits for the disk, which matters with so many rows. A power cut could
        // spoil the base, but it is made anew for each test.
        db->execute("PRAGMA synchronous = OFF");
        jeu_demo::inserer(*db, jeu_demo::GRAND);
        travailler(*db);
        // In place before the main window exists, so that a modal window opened from its very
        // start is also seen and closed.
        ecran::a_chaque_modale([this](wxDialog* fenetre) { visiter_modale(*fenetre); });
        sans_boites_du_systeme_.Register();
        fermer_les_menus();
        langues_service::appliquer_impression(db.get());
        // release() gives the base away and leaves db null, so every step that uses db has to
        // stand above this line.
        accueil_ = new MainFrame(BaseRejointe(db.release()), prefs_);
        montrer(*accueil_);
    }
    MainFrame* accueil_ = nullptr;
    bool a_la_main_ = false;  // the test looks after modal windows itself

    /// One picture, and the labels and headings that have too little room in it.
    void prendre(const std::string& nom, wxWindow& fenetre) {
        // Replaces the whole way instead of adding to it: the picture is named after nom alone.
        place_ = {nom};
        photographier();
        noter_les_coupes(fenetre);
    }
    // Wx knows the list headings and cells, but the labels and fields are measured on the GTK
    // widgets, so that part exists only there.
    void noter_les_coupes(wxWindow& fenetre) {
        std::vector<std::string> coupes = titres_coupes(fenetre);
#ifdef __WXGTK__
        std::ranges::move(libelles_coupes(fenetre.m_widget), std::back_inserter(coupes));
#endif
        // Opened at the end of the file, since each window adds its lines to those before it.
        std::ofstream liste(dossier_ / "coupes.txt", std::ios::app);
        // The key is the class of the window plus the text: a label cut under five tabs of one
        // window is listed once, with the place where it was first met, but again for a window of
        // another class.
        for (const std::string& texte : coupes)
            if (notees_.insert(typeid(fenetre).name() + texte).second) liste << joindre(place_, " › ") << " : " << texte << "\n";
    }
    std::set<std::string> notees_;
    /// Of the rows on screen, the longest one that is cut.
    static std::string cellule_coupee(const wxListCtrl& liste, int affichee) {
        // Null for a list that is not a ListeColonnes: the loop then stops before its first turn
        // and the result is empty.
        const auto* colonnes = dynamic_cast<const ListeColonnes*>(&liste);
        wxString longue;
        // With 1000 rows, 40 at the top and 20 to a page, rows 40 to 59 are read. With 45 rows the
        // count wins and reading stops at 44.
        const long fin = std::min<long>(liste.GetItemCount(), liste.GetTopItem() + liste.GetCountPerPage());
        for (long ligne = liste.GetTopItem(); colonnes && ligne < fin; ++ligne)
            if (const wxString texte = colonnes->cellule_coupee(ligne, affichee); texte.length() > longue.length())
                longue = texte;
        return en_utf8(longue);
    }
    static std::vector<std::string> titres_coupes(wxWindow& dans) {
        std::vector<std::string> coupes;
        if (const auto* liste = dynamic_cast<wxListCtrl*>(&dans))
            for (int i = 0; i < liste->GetColumnCount(); ++i) {
                wxListItem titre;
                // GetColumn fills only what the mask asks for; without it the text would not be
                // fetched.
                titre.SetMask(wxLIST_MASK_TEXT);
                liste->GetColumn(i, titre);
                int largeur = 0;
                const wxFont police = ui::bold(9);
                liste->GetTextExtent(titre.GetText(), &largeur, nullptr, nullptr, nullptr, &police);
                // A heading whose text already holds "..." may fit its column, so its width alone
                // would not give it away.
                if (titre.GetText().Contains(wxS("...")) || largeur > liste->GetColumnWidth(i))
                    coupes.push_back("[titre] " + en_utf8(titre.GetText()));
                if (const std::string cellule = cellule_coupee(*liste, i); !cellule.empty())
                    coupes.push_back(en_utf8(titre.GetText()) + " = " + cellule);
            }
        // Hidden pages are measured when their tab is turned to, and child windows of top level
        // when they are visited themselves.
        for (wxWindow* enfant : dans.GetChildren())
            if (enfant->IsShown() && !enfant->IsTopLevel()) std::ranges::move(titres_coupes(*enfant), std::back_inserter(coupes));
        return coupes;
    }
#ifdef __WXGTK__
    /// What stands in a field, or its hint, is wider than it.
    static bool champ_coupe(GtkEntry* champ) {
        // Pixels taken at each side and by each icon. In a field 120 wide with one icon, a text of
        // 80 counts as 102 against the 98 left, so it is cut; a text of 76 just fits.
        constexpr int BORD = 11, IMAGE = 22;
        const char* ecrit = gtk_entry_get_text(champ);
        const char* indice = gtk_entry_get_placeholder_text(champ);
        // The typed text comes first, then the hint, which GTK gives as null when there is none,
        // hence the empty string at the end.
        PangoLayout* texte = gtk_widget_create_pango_layout(GTK_WIDGET(champ), *ecrit ? ecrit : indice ? indice : "");
        int largeur = 0;
        pango_layout_get_pixel_size(texte, &largeur, nullptr);
        // This layout was created here and must be released here, unlike that of a label in
        // libelles_coupes, which stays the label's own.
        g_object_unref(texte);
        for (const auto cote : {GTK_ENTRY_ICON_PRIMARY, GTK_ENTRY_ICON_SECONDARY})
            if (gtk_entry_get_icon_storage_type(champ, cote) != GTK_IMAGE_EMPTY) largeur += IMAGE;
        return largeur > gtk_widget_get_allocated_width(GTK_WIDGET(champ)) - 2 * BORD;
    }
    static std::vector<std::string> libelles_coupes(GtkWidget* dans) {
        std::vector<std::string> coupes;
        // An unmapped widget is not on screen, and neither is what it holds: the descent stops
        // here.
        if (!gtk_widget_get_mapped(dans)) return coupes;
        if (GTK_IS_LABEL(dans)) {
            int largeur = 0;
            PangoLayout* texte = gtk_label_get_layout(GTK_LABEL(dans));
            pango_layout_get_pixel_size(texte, &largeur, nullptr);
            // A shortened text is narrower than its label, so it has to be asked about directly.
            // The 2 pixels are slack: in a label of 100, a text of 102 passes and one of 103 is
            // noted.
            if (pango_layout_is_ellipsized(texte) || largeur > gtk_widget_get_allocated_width(dans) + 2)
                coupes.push_back(gtk_label_get_text(GTK_LABEL(dans)));
        }
        if (GTK_IS_ENTRY(dans) && champ_coupe(GTK_ENTRY(dans))) {
            const char* ecrit = gtk_entry_get_text(GTK_ENTRY(dans));
            coupes.push_back(std::string("[champ] ") + (*ecrit ? ecrit : gtk_entry_get_placeholder_text(GTK_ENTRY(dans))));
        }
        // forall also reaches the inner children that foreach leaves out. GTK wants a plain
        // function, so the lambda captures nothing and receives the list through its pointer.
        if (GTK_IS_CONTAINER(dans))
            gtk_container_forall(
                GTK_CONTAINER(dans),
                [](GtkWidget* enfant, void* tous) {
                    for (auto& texte : libelles_coupes(enfant)) static_cast<std::vector<std::string>*>(tous)->push_back(texte);
                },
                &coupes);
        return coupes;
    }
#endif

    /// What the made-up data has nothing of: a day at the till, a project and a subscription.
    static void travailler(DatabaseWorker& db) {
        // Switched on before the main window is built, because visiter gives up a screen that does
        // not open.
        for (const char* module : {"caisse", "pos", "projets", "abonnements"})
            db.execute("UPDATE options_logiciel SET module_" + std::string(module) + "_actif = 1");
        const auto article = [&](int i) {
            // One article in twenty: the tickets go from articles 0 and 20 to articles 220 and
            // 240, so the data must hold at least 241 of them for row 0 to exist.
            return db.fetch_all("SELECT code FROM articles ORDER BY id", {}, {1, 20 * i})[0].texte("code");
        };
        // Left open on purpose: de_tous_les_jours looks for an open session and cannot do without
        // it.
        const auto session = poste_de_vente::ouvrir(db, assurer_caisse_defaut(db)->cle().entier(), {.fond = 50'000}).entier("id");
        for (int i = 0; i < 12; ++i)
            tickets_service::encaisser(
                db,
                {.session_id = session, .lignes = {{article(i), 1.0 + i % 3}, {article(i + 1), 2}}, .paiements = {{"ESP", 1e8}}});
        const Value client = db.fetch_scalar("SELECT MAX(id) FROM clients");
        db.insert("projets", {{"code", "PRJ-001"},
                              {"libelle", "Agencement de la boutique du Plateau"},
                              {"client_id", client},
                              {"date_debut", aujourdhui()},
                              {"budget_depenses", 12'500'000}});
        abonnements_service::enregistrer(
            db,
            {{"libelle", "Entretien des climatiseurs"}, {"sens", "VENTE"}, {"tiers_id", client}, {"date_debut", aujourdhui()}},
            {{{"designation", "Visite mensuelle"}, {"quantite", 1}, {"prix_unitaire_ht", 85'000}}});
    }

    void visiter(const std::string& id) {
        // The added spaces make whole words match: with ECRANS set to "clients caisse", " caisse "
        // is found but " client " is not. An empty ECRANS lets all screens through.
        if (!choisis_.empty() && (" " + choisis_ + " ").find(" " + id + " ") == std::string::npos) return;
        SCOPED_TRACE(id);
        place_ = {id};
        // Null for an id that the catalogue does not have; it is then handled as a screen.
        const auto* entree = catalogue_navigation::trouver(id);
        accueil_->navigate(id);
        calmer();
        // Such an entry leaves no tab to walk through. Its modal windows were already dealt with
        // inside navigate, so only ordinary frames remain.
        if (entree && entree->nature != catalogue_navigation::Nature::ECRAN) return visiter_cadres();
        if (accueil_->notebook().get_current_id() != id) return;  // of a closed module
        parcourir(*accueil_->notebook().get_current_panel(), true);
        // Closed before the next visit, so that tabs do not pile up in the later pictures.
        accueil_->notebook().close_current();
    }

protected:
    /// A menu keeps the program until it is left: it is seen, then it goes.
    void fermer_les_menus() {
#ifdef __WXGTK__
        // The "map" signal can be looked up only once the widget class is loaded, and no menu may
        // have been made yet.
        g_type_class_ref(GTK_TYPE_MENU);
        g_signal_add_emission_hook(
            g_signal_lookup("map", GTK_TYPE_WIDGET), 0,
            [](GSignalInvocationHint*, guint, const GValue* valeurs, void* moi) -> gboolean {
                auto* menu = static_cast<GtkWidget*>(g_value_get_object(valeurs));
                // The hook hears every widget that appears, hence the test. Picture and closing
                // are put off to the event loop, as the menu is only just being shown here.
                if (GTK_IS_MENU(menu))
                    wxTheApp->CallAfter([=] {
                        static_cast<Photographies*>(moi)->photographier();
                        gtk_menu_popdown(GTK_MENU(menu));
                    });
                // TRUE keeps the hook for the next menus; FALSE would remove it after the first
                // widget.
                return TRUE;
            },
            this, nullptr);
#else
        // A Windows hook procedure takes no pointer of ours, so it finds the fixture here. The
        // assignment is apart because a static is initialised once, while each test has its own
        // fixture.
        static Photographies* moi = nullptr;
        moi = this;
        const HOOKPROC quitter = [](int ou, WPARAM, LPARAM) -> LRESULT {
            if (ou == MSGF_MENU) moi->photographier(), EndMenu();
            return 0;
        };
        SetWindowsHookExW(WH_MSGFILTER, quitter, nullptr, GetCurrentThreadId());
#endif
    }

    static void calmer() {
        // Handling one event may queue others or wait for a timer, so one round is not enough.
        // Three rounds sleep at least 45 ms in all.
        for (int tour = 0; tour < 3; ++tour) {
            laisser_faire();
            std::this_thread::sleep_for(std::chrono::milliseconds(15));
        }
    }

    /// Named after the way that leads there.
    std::filesystem::path image(const std::filesystem::path& dossier) const {
        // A way of "clients", "Nouveau", "2" is joined as "clients › Nouveau › 2", then made fit
        // for a file name.
        return dossier / (fichiers::en_nom(joindre(place_, " › ")) + ".png");
    }
    void photographier() {
        calmer();
        const auto fichier = image(dossier_);
        // Remembered so that visiter_modale can tell when a name is already taken.
        prises_.insert(fichier);
        photographier_ecran(fichier);
    }

    /// A window or a screen, with what its buttons open, then its tabs. A button is pressed once, however many tabs show it.
    void parcourir(wxWindow& fenetre, bool boutons) {
        photographier();
        noter_les_coupes(fenetre);
        std::set<const wxWindow*> presses;
        if (boutons) presser_tout(fenetre, presses);
        // The same set goes along, so a button standing outside the tabs is not pressed again
        // under each of them. Null means that nothing is pressed.
        tourner_les_onglets(fenetre, boutons ? &presses : nullptr);
    }

    void tourner_les_onglets(wxWindow& dans, std::set<const wxWindow*>* presses) {
        std::vector<wxWindow*> barres;
        lister(dans, barres);
        for (wxWindow* barre : barres) {
            // The inner call below lists the same bars again. The one being turned is marked here
            // and skipped there, so only the others turn under each of its tabs; without the mark
            // the recursion would fight over one bar.
            if (!tournees_.insert(barre).second) continue;
            if (auto* colonne = dynamic_cast<ui::VerticalTabBar*>(barre)) colonne->set_sections_repliees({});
            // Numbers start at 2 because the tab shown on arrival was photographed by the caller,
            // under the plain name.
            for (int n = 2; suivant(*barre); ++n) {
                calmer();
                place_.push_back(std::to_string(n));
                photographier();
                noter_les_coupes(dans);
                if (presses) presser_tout(dans, *presses);
                tourner_les_onglets(dans, presses);
                place_.pop_back();
            }
            // Unmarked at the end, so that the bar can turn again under the next tab of another
            // bar.
            tournees_.erase(barre);
        }
    }
    static void lister(wxWindow& dans, std::vector<wxWindow*>& barres) {
        for (wxWindow* enfant : dans.GetChildren()) {
            // A bar inside a hidden page is not listed now; the inner call of tourner_les_onglets
            // finds it once its page is shown.
            if (!enfant->IsShown() || enfant->IsTopLevel()) continue;
            if (dynamic_cast<ui::TabBar*>(enfant) || dynamic_cast<ui::VerticalTabBar*>(enfant) ||
                dynamic_cast<wxNotebook*>(enfant))
                barres.push_back(enfant);
            lister(*enfant, barres);
        }
    }
    static bool suivant(wxWindow& barre) {
        const auto choisi = [&] {
            if (const auto* b = dynamic_cast<ui::TabBar*>(&barre)) return b->GetSelection();
            if (const auto* b = dynamic_cast<ui::VerticalTabBar*>(&barre)) return b->GetSelection();
            // This cast relies on lister, which keeps only these three kinds of bar.
            return static_cast<wxNotebook&>(barre).GetSelection();
        };
        const int avant = choisi();
        if (auto* classeur = dynamic_cast<wxNotebook*>(&barre)) {
            classeur->AdvanceSelection();
            // A notebook goes from its last page back to the first, so only a rise counts: with
            // three pages, 0 to 1 and 1 to 2 are true, 2 to 0 is false and ends the loop.
            return choisi() > avant;
        }
        // The bar's own key handling moves the selection, as for a user. The end is seen when the
        // key changes nothing, so these bars must stop at their last tab: one that went round
        // would be turned for ever.
        wxKeyEvent touche(wxEVT_KEY_DOWN);
        touche.m_keyCode = dynamic_cast<ui::TabBar*>(&barre) ? WXK_RIGHT : WXK_DOWN;
        barre.ProcessWindowEvent(touche);
        return choisi() != avant;
    }

    /// The two gestures of a list, and each button.
    void presser_tout(wxWindow& dans, std::set<const wxWindow*>& presses) {
        auto* liste = liste_visible(dans);
        // The list goes into the same set as the buttons, so its gestures are made once even when
        // it stays visible under several tabs.
        if (liste && presses.insert(liste).second) {
            geste("Nouveau", [&] { liste->on_new(); });
            choisir_une_ligne(*liste);
            geste("Modifier", [&] { liste->on_edit(); });
            geste("Imprimer", [&] { liste->on_print(); });
        }
        // Chosen again, since the gestures may have lost the selection that the buttons work on.
        if (liste) choisir_une_ligne(*liste);
        std::vector<wxWindow*> boutons;
        noter_les_boutons(dans, boutons);
        for (wxWindow* bouton : boutons)
            if (presses.insert(bouton).second)
                geste(nom(*bouton), [&] {
                    // The event is handled on the spot: this call returns only after a modal
                    // window opened by the button has been closed.
                    wxCommandEvent clic(wxEVT_BUTTON, bouton->GetId());
                    bouton->ProcessWindowEvent(clic);
                });
    }
    static void choisir_une_ligne(wxWindow& liste) {
        auto* lignes = premier<VirtualListCtrl>(liste);
        if (lignes && lignes->GetItemCount()) lignes->selectionner(0), calmer();
    }
    static BaseCrudPanel* liste_visible(wxWindow& dans) {
        if (auto* liste = dynamic_cast<BaseCrudPanel*>(&dans)) return liste;
        for (wxWindow* enfant : dans.GetChildren())
            if (enfant->IsShown() && !enfant->IsTopLevel())
                if (auto* liste = liste_visible(*enfant)) return liste;
        return nullptr;
    }
    static std::string nom(wxWindow& bouton) {
        const std::string libelle = ui::source(&bouton);
        return libelle.empty() ? ui::source(&bouton, ui::Cle::TIP) : libelle;
    }
    static void noter_les_boutons(wxWindow& dans, std::vector<wxWindow*>& boutons) {
        // Not pressed: presser_tout already makes some of these gestures through the list, and
        // others save, delete or close what is being looked at. The match is exact, down to the
        // signs and double spaces.
        static const std::set<std::string> SANS_FENETRE = {"Modifier",
                                                           "Voir",
                                                           "Nouveau",
                                                           "Nouvelle",
                                                           "Supprimer",
                                                           "Annuler",
                                                           "Fermer",
                                                           "Actualiser",
                                                           "Réinitialiser",
                                                           "OK",
                                                           "Enregistrer",
                                                           "✓  Enregistrer",
                                                           "✓  Valider",
                                                           "▾ En-tête",
                                                           "▸ En-tête",
                                                           "Calendrier",
                                                           "Choisir",
                                                           "Enregistrer l'en-tête",
                                                           "Export Excel",
                                                           "Imprimer",
                                                           "Page suivante",
                                                           "Page précédente",
                                                           "Clôturer le projet"};
        for (wxWindow* enfant : dans.GetChildren()) {
            if (!enfant->IsShown() || enfant->IsTopLevel()) continue;
            // Counted in bytes: "‹" takes 3 in UTF-8 and is passed over. So is a button with
            // neither label nor tip, whose name is empty.
            const bool pas = nom(*enfant).size() < 4;  // « ‹ › »
            if (dynamic_cast<ui::Button*>(enfant) && enfant->IsEnabled() && !pas && !SANS_FENETRE.contains(nom(*enfant)))
                boutons.push_back(enfant);
            noter_les_boutons(*enfant, boutons);
        }
    }
    void geste(const std::string& nom, const std::function<void()>& agir) {
        place_.push_back(nom);
        // Kept aside because an exception may leave place_ deeper than it was; the message and the
        // restoring below both need this one.
        const auto place = place_;
        try {
            agir();
            calmer();
            visiter_cadres();
        } catch (const std::exception& e) {  // the others are still to be seen
            ADD_FAILURE() << joindre(place, " › ") << " : " << e.what();
        }
        place_ = place;
        place_.pop_back();
    }

    /// A modal window is seen once, wherever it opens again; then it closes.
    void visiter_modale(wxDialog& fenetre) {
        if (premier<wxGauge>(fenetre)) return;  // ends by itself
        // Left open as well as unseen: the test then has to end each modal window itself, or
        // ShowModal never returns.
        if (a_la_main_) return;
        const auto place = place_;
        const std::string titre = en_utf8(fenetre.GetTitle());
        // What its pages hold tells apart two boxes of one title.
        if (vues_.insert(typeid(fenetre).name() + titre + (fenetre.GetSize().y < 300 ? textes(fenetre) : "")).second) {
            // A window that never becomes active holds things up for 20 rounds of calmer only,
            // about a second.
            for (int tour = 0; tour < 20 && !fenetre.IsActive(); ++tour) calmer();
            // The first window of a gesture bears the gesture's name. For a later one that name is
            // taken, so the title is added, without what follows the dash: "Facture — 12" gives
            // "Facture".
            if (prises_.contains(image(dossier_))) place_.push_back(titre.substr(0, titre.find(" — ")));
            const auto* papier = dynamic_cast<FenetrePdf*>(&fenetre);
            // Buttons are pressed in a first modal window, not in one opened from it, which keeps
            // chains of windows short. The increment stands first so that no other test can skip
            // it, as the line below always takes it back.
            parcourir(fenetre, ++profondeur_ < 2 && !papier && !dynamic_cast<PrintColumnsDialog*>(&fenetre));
            --profondeur_;
            if (papier) photographier_papier(papier->pdf());
        }
        place_ = place;
        // Done for windows already seen too, since their opener is waiting. The choice of columns
        // is accepted so that the printing goes on to its paper. A button may have ended the
        // window already, hence the question.
        if (fenetre.IsModal()) fenetre.EndModal(dynamic_cast<PrintColumnsDialog*>(&fenetre) ? wxID_OK : wxID_CANCEL);
    }
    void photographier_papier(const std::filesystem::path& pdf) {
        const DocumentPdf document(fichiers::lire(pdf).value());
        // Two pages at most: a paper of 30 gives pages 1 and 2.
        for (int page = 0; page < std::min(2, document.nb_pages()); ++page) {
            auto rendue = document.rendre(page, 1.5);
            place_.push_back("page " + std::to_string(page + 1));
            const auto fichier = image(dossier_ / "papiers");
            place_.pop_back();
            std::filesystem::create_directories(fichier.parent_path());
            // The last argument makes the image borrow the pixels without copying or freeing them,
            // so rendue must outlive the saving.
            wxImage(rendue.largeur, rendue.hauteur, rendue.pixels.data(), true)
                .SaveFile(en_wx(fichiers::en_texte(fichier)), wxBITMAP_TYPE_PNG);
        }
    }

    /// Windows that are not modal: the till, the help.
    void visiter_cadres() {
        // Walked through a copy, because windows come and go in the toolkit's own list meanwhile.
        for (wxWindow* fenetre : std::vector(wxTopLevelWindows.begin(), wxTopLevelWindows.end())) {
            auto* cadre = dynamic_cast<wxFrame*>(fenetre);
            if (!cadre || cadre == accueil_ || !cadre->IsShown() || dynamic_cast<ui::Toast*>(cadre)) continue;
            parcourir(*cadre, false);
            // Destroy puts the deletion off until the program is idle; calmer gives it that
            // moment.
            cadre->Destroy();
            calmer();
        }
    }

    std::filesystem::path dossier_;
    std::string choisis_;
    UserPrefs prefs_;
    // The way from the screen to what is being looked at. Whoever adds a step takes it away again,
    // or the later pictures get wrong names.
    std::vector<std::string> place_;
    std::set<std::filesystem::path> prises_;
    std::set<std::string> vues_;
    // The bars being turned at this moment, not those already done.
    std::set<const wxWindow*> tournees_;
    int profondeur_ = 0;
    // Taken off by its own destructor, so the hook lasts exactly as long as the fixture.
    SansBoitesDuSysteme sans_boites_du_systeme_;
};

}  // namespace

TEST_F(Photographies, de_tout_ce_qui_s_ouvre) {
    for (const auto& type : accueil_->offre().types()) visiter(type.panel_id);
    for (const auto& entree : catalogue_navigation::entrees())
        if (entree.ouvre.empty() && !SANS_IMAGE.contains(entree.id)) visiter(std::string(entree.id));
}

TEST_F(Photographies, de_tous_les_jours) {
    a_la_main_ = true;
    DatabaseWorker& db = *accueil_->db();
    accueil_->navigate("dashboard");
    prendre("tableau de bord", *accueil_);
    accueil_->navigate("demander_assistant");
    calmer();
    premier<AssistantPanel>(*accueil_)->demander("combien de clients ?");
    // The answer comes through later events, so it gets some 900 ms before the picture.
    for (int i = 0; i < 20; ++i) calmer();
    prendre("assistant", *accueil_);
    // Hidden again so as not to take room in the pictures that follow.
    accueil_->assistant().afficher(false);
    accueil_->navigate("factures_vente");
    prendre("liste", *accueil_);

    const std::string due = db.fetch_scalar(
                                  "SELECT MAX(numero) FROM entetes_documents WHERE type_document = 'FACTURE_VENTE' AND "
                                  "statut = 'VALIDE'")
                                .texte();
    const auto voir = [&](const std::string& nom, const std::function<void()>& ouvrir) {
        // Prepared before ouvrir is called, because ShowModal does not return until this has ended
        // the window.
        dans_la_modale([&](wxDialog& fenetre) {
            prendre(nom, fenetre);
            fenetre.EndModal(wxID_CANCEL);
        });
        ouvrir();
    };
    voir("facture", [&] { PieceDialog(accueil_, db, "FACTURE_VENTE", due).ShowModal(); });
    // The pages are named after place_: "facture › page 1", then page 2 if there is one.
    place_ = {"facture"};
    const auto pdf = dossier / "facture.pdf";
    DocumentPDFGenerator(pdf, charger_document(db, due)).generate();
    photographier_papier(pdf);
    voir("paiement", [&] { regler_facture(accueil_, db, due); });
    voir("paramètres", [&] { accueil_->navigate("parametres"); });
    accueil_->navigate("clients");
    dans_la_modale([&](wxDialog& fiche) {
        // Saved with nothing filled in, so that the picture shows the refusal on the card, still
        // open.
        presser(fiche, "✓  Enregistrer");
        prendre("refus", fiche);
        fiche.EndModal(wxID_CANCEL);
    });
    liste_visible(accueil_->notebook())->on_new();

    const auto caisse = caissiers::caisses(db).front();
    const Row session = db.fetch_one("SELECT * FROM sessions_caisse WHERE statut = 'OUVERTE'").value();
    // Belongs to the main window, its parent, which destroys it: no delete is needed.
    auto* magasin = new PointDeVenteFrame(accueil_, db, {caisse, session, "admin"}, {});
    montrer(*magasin);
    for (const Row& article : db.fetch_all("SELECT code FROM articles ORDER BY id", {}, {3, 40}))
        magasin->scanner(article.texte("code"));
    prendre("caisse", *magasin);
    const Montants montants(db);
    voir("encaissement", [&] { EncaissementDialog(magasin, db, 22'900, montants).ShowModal(); });
}
