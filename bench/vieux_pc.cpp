// The first click on a screen, on a shop's old PC that was just switched on: a mechanical disk, and nothing in memory. On stderr,
// how long the window stood still, until it was drawn, until its rows came, and until all was read. Names of screens and commands
// try these; "fiche.clients" opens the first record of a list, "caisse_ouverte" the till. After "tout", all that they open is
// tried too, button by button and tab by tab: hours for all screens, which "tout" alone means, and a base that others than
// measures should not use afterwards.

#include "base/fichiers.h"
#include "config/catalogue_navigation.h"
#include "db/lecteurs.h"
#include "donnees/base_vieillie.h"
#include "donnees/vieux_disque.h"
#include "mesure.h"
#include "migrations/bases.h"
#include "modules/modeles.h"
#include "modules/types_documents.h"
#include "services/caisse/poste_de_vente.h"
#include "services/donnees/acces_base.h"
#include "services/rapports/rapports.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/aide/aide_window.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/caisse/tactile.h"
#include "ui/outils/application.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/outils/onglets.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/parametres/params_dialog.h"
#include "un_jour.h"

#include <gtk/gtk.h>
#include <wx/evtloop.h>
#include <wx/gauge.h>
#include <wx/modalhook.h>
#include <ranges>
#include <set>
#include <thread>
#include <typeinfo>

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

// The first is the time a password takes to type: the most that opening the base may last in main,
// and the pause before each click in cliquer. The second is the most that the dashboard runs
// before that click.
constexpr auto MOT_DE_PASSE = 4s, COUP_D_OEIL = 2s;

double ms(steady_clock::duration d) {
    return std::chrono::duration<double, std::milli>(d).count();
}

/// That one can see, with rows in it.
ListeColonnes* liste_remplie(wxWindow* dans) {
    if (!dans || !dans->IsShown()) return nullptr;
    // A list settles the matter for its branch: an empty one gives nullptr, and the search goes on
    // among its neighbours.
    if (auto* liste = dynamic_cast<ListeColonnes*>(dans)) return liste->GetItemCount() > 0 ? liste : nullptr;
    // wxWidgets counts a dialog among the children of its parent. Top-level windows are skipped,
    // or the rows of a dialog would pass for those of the screen behind it.
    for (wxWindow* enfant : dans->GetChildren())
        if (!enfant->IsTopLevel())
            if (auto* liste = liste_remplie(enfant)) return liste;
    return nullptr;
}

// One visible empty list is enough, even beside a full one. No window, a hidden one or one without
// lists gives false, so that Montre::servi does not wait for rows that will not come.
bool liste_vide(wxWindow* dans) {
    if (!dans || !dans->IsShown()) return false;
    if (auto* liste = dynamic_cast<ListeColonnes*>(dans)) return liste->GetItemCount() == 0;
    return std::ranges::any_of(dans->GetChildren(), [](wxWindow* enfant) { return !enfant->IsTopLevel() && liste_vide(enfant); });
}

// Adds to trouves, without clearing it, the visible descendants of that type, a parent before its
// children. What a hidden window holds is skipped with it. dans itself is not tested, and must not
// be null.
template <class Widget>
void lister(wxWindow* dans, std::vector<Widget*>& trouves) {
    for (wxWindow* enfant : dans->GetChildren()) {
        if (!enfant->IsShown() || enfant->IsTopLevel()) continue;
        if (auto* trouve = dynamic_cast<Widget*>(enfant)) trouves.push_back(trouve);
        lister(enfant, trouves);
    }
}

// Null until the second measure of main has made it; until then devant() finds no screen.
MainFrame* fenetre = nullptr;
// Set by "tout". It shortens the waits in vivre, and lets regarder and essayer go into what has
// opened.
bool tout_essayer = false;

/// The window that the user has before him: what opened last, else the present screen.
wxWindow* devant() {
    // The list is in order of creation, so it is read from its end to meet the newest first. The
    // main window is none of the three types and is passed over; its present screen is the answer
    // when nothing else is shown.
    for (auto i = wxTopLevelWindows.rbegin(); i != wxTopLevelWindows.rend(); ++i) {
        const bool autre = dynamic_cast<wxDialog*>(*i) || dynamic_cast<PointDeVenteFrame*>(*i) || dynamic_cast<AideWindow*>(*i);
        if (autre && (*i)->IsShown()) return *i;
    }
    return fenetre ? fenetre->ecran() : nullptr;
}

/// What follows a click: it looks at the clock whenever the windows do something, those of dialogs too.
class Montre : public wxTimer {
public:
    // Notes the state before the click: the window in front, its filled list and the work of the
    // disk so far. Notify and dire then tell only what differs from it.
    void commencer(const std::string& quoi) {
        nom = clic = quoi;
        immobile = 0;
        ouverte = lignes = -1;
        avant = devant();
        liste = liste_remplie(avant);
        travail = vieux_disque::travail();
        debut = passe = steady_clock::now();
        // A tick each 10 ms, delivered by the event loop: while the program is busy in a handler
        // none comes, and the gap until the next one is how long the window stood still.
        Start(10);
    }
    void Notify() override {
        const auto maintenant = steady_clock::now();
        // Keeps the longest gap and where it began. With ticks at 100 and then 740 ms, immobile is
        // 640 and quand 100.
        if (ms(maintenant - passe) > immobile) {
            immobile = ms(maintenant - passe);
            quand = ms(passe - debut);
        }
        passe = maintenant;
        wxWindow* vue = devant();
        // Waits for the fourth tick with another window in front, so that it has had time to be
        // drawn. A return to the former window starts the count again.
        if (vue != avant && ouverte < 0 && ++tours > 3) ouverte = ms(maintenant - debut);  // drawn by now
        if (vue == avant) tours = 0;
        // The list must be another one than before the click: new rows in the same list do not
        // count, and lignes then stays at -1.
        if (lignes < 0)
            if (const auto* remplie = liste_remplie(vue); remplie && remplie != liste) lignes = ms(maintenant - debut);
    }
    /// What was clicked on is there, and nothing is left to wait for but what is read ahead.
    bool servi() const { return lignes >= 0 || (ouverte >= 0 && !liste_vide(devant())); }
    /// Once: who asks next has nothing to tell.
    void dire(double tout) {
        // A dialog runs a loop inside the click that opened it, and the vivre of regarder reports
        // that click first. When the outer vivre gets here, nom is empty and the click is not told
        // twice.
        if (nom.empty()) return;
        Stop();
        const auto apres = vieux_disque::travail();
        std::fprintf(
            stderr, "%-60s immobile %5.0f à %5.0f  ouverte %5.0f  lignes %6.0f  tout %6.0f ms  %5lld lectures %6lld pages%s\n",
            nom.c_str(), immobile, quand, ouverte, lignes, tout, static_cast<long long>(apres.lectures - travail.lectures),
            static_cast<long long>(apres.pages - travail.pages),
            immobile > 500 || ouverte > 2000 || lignes > 2000 ? "  <<<" : "");
        // Makes one word of the name: "clients › Nouveau" gives "clients_›_Nouveau.immobile". clic
        // is left as it was, since regarder builds further names from it.
        std::ranges::replace(nom, ' ', '_');
        figure((nom + ".immobile").c_str(), immobile, "ms");
        // The later of the two moments. A window without a list counts by its opening: 300 and -1
        // give 300; with rows at 900 it is 900. If neither came, there is no figure.
        if (const double vue = std::max(ouverte, lignes); vue >= 0) figure((nom + ".lignes").c_str(), vue, "ms");
        nom.clear();
    }

    std::string nom, clic;  // the latter stays
    steady_clock::time_point debut;

private:
    double immobile = 0, quand = 0, ouverte = -1, lignes = -1;  // ms; it did not come: -1
    int tours = 0;
    wxWindow *avant = nullptr, *liste = nullptr;
    vieux_disque::Travail travail;
    steady_clock::time_point passe;
};
// Made in main once wxWidgets has started, because it is a timer.
Montre* montre;

/// Lives until the disk and the processor have had nothing to do for a while, and tells of the click before it.
void vivre(steady_clock::duration au_plus = 25s) {
    // How long nothing must happen before the click counts as over. occupe holds the last moment
    // at which the processor or the disk was seen at work.
    constexpr auto CALME = 500ms;
    wxGUIEventLoop boucle;
    const auto debut = steady_clock::now();
    auto occupe = debut, coup_d_oeil = debut;
    std::clock_t calcul = std::clock();
    wxTimer regard;
    regard.Bind(wxEVT_TIMER, [&](wxTimerEvent&) {
        const auto maintenant = steady_clock::now();
        // Takes the new processor time and gets back that of the last look. It is the time of the
        // whole process, so work in background threads counts too.
        const std::clock_t alors = std::exchange(calcul, std::clock());
        // Busy means more than 15 % of the time since the last look: over 100 ms, more than 15 ms
        // of processor time. The timers' own small work stays below that.
        if (static_cast<double>(calcul - alors) / CLOCKS_PER_SEC > 0.15 * ms(maintenant - coup_d_oeil) / 1000)
            occupe = maintenant;
        occupe = std::max(occupe, vieux_disque::travail().dernier);
        coup_d_oeil = maintenant;
        // How long to wait if calm does not come. Normally au_plus; with "tout", at most 2.5 s
        // once the window is served and 8 s before, because there are so many clicks.
        const auto patience = !tout_essayer ? au_plus : std::min<steady_clock::duration>(au_plus, montre->servi() ? 2500ms : 8s);
        // What opened meanwhile has a life of its own.
        if ((maintenant - occupe > CALME || maintenant - debut > patience) && wxEventLoopBase::GetActive() == &boucle)
            boucle.Exit();
    });
    regard.Start(100);
    boucle.Run();
    // Measured to the last work, not to the end of the loop: if all falls quiet at 1,800 ms, the
    // loop ends near 2,300 but 1,800 is told.
    montre->dire(ms(occupe - montre->debut));
}

void mesurer(const std::string& nom, const std::function<void()>& agir, steady_clock::duration au_plus = 25s) {
    // Only queued here: the action runs inside the loop of vivre, when the watch is already going.
    // Called directly, it would be over before the first tick, and its stillness would not be
    // seen.
    wxTheApp->CallAfter(agir);
    montre->commencer(nom);
    vivre(au_plus);
}

// All that a window opens -----------------------------------------------------------------------------------------------------

struct Geste {
    std::string nom;
    std::function<void()> agir;
};

// Buttons that show no text are known by their tooltip.
std::string nom_de(wxWindow* bouton) {
    const std::string libelle = ui::source(bouton);
    return libelle.empty() ? ui::source(bouton, ui::Cle::TIP) : libelle;
}

/// Its buttons but those that open nothing, by their names: what one of them does may make the others anew.
std::vector<Geste> gestes(const std::function<wxWindow*()>& ou) {
    // "Nouveau", "Modifier" and "Imprimer" of a list are not lost: essayer calls them on the panel
    // itself.
    static const std::set<std::string> SANS_FENETRE = {
        "Modifier",    "Voir",           "Nouveau",         "Nouvelle",          "Supprimer",
        "Annuler",     "Fermer",         "Actualiser",      "Réinitialiser",     "OK",
        "▾ En-tête",   "▸ En-tête",      "Calendrier",      "Choisir",           "Export Excel",
        "Imprimer",    "Page suivante",  "Page précédente", "Quitter",           "Brouillon",
        "Enregistrer", "✓  Enregistrer", "✓  Valider",      "Clôturer le projet"};
    std::vector<Geste> tous;
    std::set<std::string> noms;
    // The first argument is a null pointer that only carries the type of button to look for. noms
    // is shared by both searches, so a name found on an ordinary button is not taken again from a
    // touch one.
    const auto chercher = [&]<class Bouton>(Bouton*, const auto& presser) {
        std::vector<Bouton*> boutons;
        lister(ou(), boutons);
        // The size is in bytes, so a lone "▾", which takes three in UTF-8, is dropped. The name is
        // inserted last, once the button has passed the other tests: a disabled one does not keep
        // out an enabled one of the same name.
        for (Bouton* bouton : boutons)
            if (const std::string nom = nom_de(bouton);
                bouton->IsEnabled() && nom.size() > 3 && !SANS_FENETRE.contains(nom) && noms.insert(nom).second)
                tous.push_back({nom, [=] {
                                    // Runs later, at the time of the click. ou and the way to
                                    // press were copied into the gesture, which can thus outlive
                                    // this call; a button that has gone by then is simply not
                                    // pressed.
                                    std::vector<Bouton*> presents;
                                    lister(ou(), presents);
                                    const auto present = std::ranges::find(presents, nom, nom_de);
                                    if (present != presents.end()) presser(*present);
                                }});
    };
    // The event is made by hand, with the button as its source, and goes through the button's own
    // handlers as a real click does.
    chercher(static_cast<ui::Button*>(nullptr), [](ui::Button* bouton) {
        wxCommandEvent clic(wxEVT_BUTTON, bouton->GetId());
        clic.SetEventObject(bouton);
        bouton->ProcessWindowEvent(clic);
    });
    chercher(static_cast<tactile::Bouton*>(nullptr), [](tactile::Bouton* bouton) { bouton->agir(); });
    return tous;
}

// Moves as the keyboard does, Right in a row of tabs and Down in a column, and tells whether the
// selection changed. barre must be one of these two types: the cast to a reference throws for
// another.
bool onglet_suivant(wxWindow* barre) {
    const auto choisi = [&] {
        if (const auto* b = dynamic_cast<ui::TabBar*>(barre)) return b->GetSelection();
        return dynamic_cast<ui::VerticalTabBar&>(*barre).GetSelection();
    };
    const int present = choisi();
    wxKeyEvent touche(wxEVT_KEY_DOWN);
    touche.m_keyCode = dynamic_cast<ui::TabBar*>(barre) ? WXK_RIGHT : WXK_DOWN;
    barre->ProcessWindowEvent(touche);
    return choisi() != present;
}

void tourner_les_onglets(wxWindow* dans, const std::string& nom) {
    std::vector<ui::TabBar*> barres;
    std::vector<ui::VerticalTabBar*> colonnes;
    lister(dans, barres);
    lister(dans, colonnes);
    // Collected before the first tab is turned: bars that appear on a later tab are not followed.
    std::vector<wxWindow*> toutes(barres.begin(), barres.end());
    toutes.insert(toutes.end(), colonnes.begin(), colonnes.end());
    // No section stays folded, so that the Down key can reach the tabs inside.
    for (auto* colonne : colonnes) colonne->set_sections_repliees({});
    // Counts from 2 because the first tab is already in view. The press that changes nothing is
    // measured too, and ends the row; 40 stops a bar whose selection would keep changing.
    for (wxWindow* barre : toutes)
        for (int n = 2; n < 40; ++n) {
            bool autre = false;
            mesurer(nom + " › onglet " + std::to_string(n), [&] { autre = onglet_suivant(barre); });
            if (!autre) break;
        }
}

/// What opens closes after a while, as by its user.
void regarder(wxDialog* dialogue) {
    std::vector<wxGauge*> jauges;
    lister(dialogue, jauges);
    if (!jauges.empty()) return;  // ends by itself
    // Becomes null if the dialog is destroyed while the loops below run. Hence the test of present
    // before each further use.
    const wxWeakRef<wxDialog> present(dialogue);
    // Copied, because each mesurer below puts another name into clic.
    const std::string nom = montre->clic;
    // How many dialogs are being explored one inside the other. The first has its tabs turned and
    // its buttons pressed. One opened from it raises the depth to 2: its tabs are turned, its
    // buttons are not. A third is only looked at and closed.
    static int profondeur = 0;
    vivre();
    // Kind and title together, so that a dialog reached by several ways is explored once. The
    // insertion comes last in the condition: a dialog met too deep is not marked and can still be
    // explored from elsewhere.
    static std::set<std::string> vues;
    if (present && tout_essayer && profondeur < 2 &&
        vues.insert(typeid(*dialogue).name() + en_utf8(dialogue->GetTitle())).second) {
        ++profondeur;
        tourner_les_onglets(dialogue, nom);
        // A button may end the dialog that holds it, so each gesture first checks that it is still
        // there and still modal.
        if (!dynamic_cast<ParamsDialog*>(dialogue) && profondeur < 2)
            for (const Geste& geste : gestes([=] { return present.get(); }))
                if (present && dialogue->IsModal()) mesurer(nom + " › " + geste.nom, geste.agir);
        --profondeur;
    }
    if (!present) return;
    // The parameters take themselves apart, page by page.
    if (dynamic_cast<ParamsDialog*>(dialogue))
        dialogue->Close();
    else if (dialogue->IsModal())
        dialogue->EndModal(wxID_CANCEL);
    else
        wxEventLoopBase::GetActive()->Exit();  // one of its buttons ended it, but not its loop, in which ours ran
}

/// The user gives up each choice of a file or a printer.
class SansBoitesDuSysteme : public wxModalDialogHook {
    // wxID_NONE lets the dialog open as usual; any other value becomes the answer of ShowModal at
    // once, without a window.
    int Enter(wxDialog* boite) override { return dynamic_cast<ui::Dialog*>(boite) ? wxID_NONE : wxID_CANCEL; }
};

/// A menu keeps the program until it is left.
void fermer_les_menus() {
    // GTK creates the signals of a class when the class is first loaded. This loads GtkMenu and
    // with it GtkWidget, so that the lookup of "map" below finds its signal.
    g_type_class_ref(GTK_TYPE_MENU);
    g_signal_add_emission_hook(
        g_signal_lookup("map", GTK_TYPE_WIDGET), 0,
        [](GSignalInvocationHint*, guint, const GValue* valeurs, void*) -> gboolean {
            auto* menu = static_cast<GtkWidget*>(g_value_get_object(valeurs));
            // Put off until the event loop is back, since the menu is still being shown while the
            // hook runs.
            if (GTK_IS_MENU(menu)) wxTheApp->CallAfter([=] { gtk_menu_popdown(GTK_MENU(menu)); });
            // Keeps the hook for the menus to come; FALSE would remove it after the first widget
            // shown.
            return TRUE;
        },
        nullptr, nullptr);
}

/// And what menus open, but for what leaves the base.
std::vector<std::string> tous_les_ecrans() {
    // These would close the base, the session or the tabs that the following measures need, or
    // only change the window around them.
    static const std::set<std::string_view> AILLEURS = {
        "fermer_base",      "changer_session",    "fermer_onglet",  "fermer_onglets",    "actualiser",     "toggle_sidebar",
        "toggle_assistant", "demander_assistant", "raccourci_base", "restauration_base", "conversion_base"};
    using enum catalogue_navigation::Nature;
    // The lists of documents come first, then the catalogue entries that need a base and have
    // nothing in ouvre.
    const auto listes = types_documents::listes();
    std::vector<std::string> tous(listes.begin(), listes.end());
    for (const auto& entree : catalogue_navigation::entrees())
        if (entree.nature != SANS_BASE && entree.ouvre.empty() && !AILLEURS.contains(entree.id)) tous.emplace_back(entree.id);
    // A name that the loop of main handles itself.
    tous.emplace_back("caisse_ouverte");
    return tous;
}

}  // namespace

int main(int argc, char** argv) {
    std::vector<std::string> choisis(argv + 1, argv + argc);
    const std::string base = fichiers::en_texte(base_vieillie::chemin());
    const Connexion connexion{Moteur::SQLITE, {{"database", base}}};
    {
        // In a block of its own, so that this worker is gone before the base is opened for the
        // measures. All this is done before the disk is slowed, and is in no figure.
        DatabaseWorker jour(connexion.moteur, connexion.params);
        passer_un_jour(jour, base);
        regrouper_textes(jour, [] { return true; });
    }
    wxApp::SetInstance(new ui::Application);
    // wxWidgets gets the program's name alone, with a count of 1: the names of screens are not its
    // options. It takes the count by reference, hence a variable.
    if (int seul = 1; !wxEntryStart(seul, argv) || !wxTheApp->CallOnInit()) return 1;
    montre = new Montre;

    UserPrefs prefs;
    std::unique_ptr<DatabaseWorker> db;
    std::jthread prechauffage;
    vieux_disque::installer();
    // Not fatal: the measures go on at the speed of this machine, and stderr says so.
    if (!vieux_disque::ralentir_le_processeur()) std::fputs("Le processeur reste celui de cette machine.\n", stderr);
    mesurer(
        "ouvrir_la_base",
        [&] {
            db = acces_base::ouvrir_societe(connexion);
            ouverture::mettre_a_niveau(*db);
            prechauffage = prechauffer_fichier(*db);
        },
        MOT_DE_PASSE);
    mesurer("fenetre_principale", [&] {
        // Read first, because the next statement gives db away. From there on the base is reached
        // through fenetre->db().
        const Row admin = modeles::par_code(*db, UTILISATEURS, "admin")->valeurs();
        fenetre = new MainFrame(ouverture::rejoindre(std::move(db), admin), prefs);
        fenetre->SetSize(1366, 768);
        fenetre->Show();
    });

    // From here on each modal dialog passes through regarder, which lets it live, explores it with
    // "tout", and closes it. Without this the first one would hold the run until somebody closed
    // it.
    ecran::a_chaque_modale(regarder);
    SansBoitesDuSysteme sans_boites;
    sans_boites.Register();
    fermer_les_menus();
    const auto cliquer = [&](const std::string& nom, const std::function<void()>& agir, const std::function<void()>& avant = {}) {
        // Forgets what earlier clicks left in memory, so that each click is a first one and the
        // order of the screens matters less. The vivre calls before mesurer report nothing, since
        // the last click has already been told.
        lecteurs::quitter();
        lecteurs::alleger(*fenetre->db());
        vieux_disque::oublier();
        // As after a start: the user types his password, and sees the dashboard come.
        prechauffage = prechauffer_fichier(*fenetre->db());
        std::this_thread::sleep_for(MOT_DE_PASSE);
        fenetre->notebook().refresh_panel("dashboard");
        vivre(COUP_D_OEIL);
        // The preparation, such as opening the screen whose button will be pressed, has up to 3 s
        // to settle and is not timed.
        if (avant) avant(), vivre(3s);
        mesurer(nom, agir);
    };
    /// The records of a list, and what its buttons open.
    const auto essayer = [&](const std::string& id) {
        // Asked anew each time, because every click may have changed the current panel.
        const auto liste = [&] { return dynamic_cast<BaseCrudPanel*>(fenetre->notebook().get_current_panel()); };
        std::vector<Geste> tous;
        if (liste()) {
            tous.push_back({"Nouveau", [&] { liste()->on_new(); }});
            tous.push_back({"Modifier", [&] { liste()->on_edit(); }});
            tous.push_back({"Imprimer", [&] { liste()->on_print(); }});
        }
        // Given to cliquer as the preparation of each gesture: the screen is shown again and its
        // first row chosen. With no filled list the cast gives null and nothing is chosen.
        const auto choisir = [&] {
            fenetre->navigate(id);
            if (auto* lignes = dynamic_cast<VirtualListCtrl*>(liste_remplie(fenetre->ecran()))) lignes->choisir(0);
        };
        // The screen must be there with its rows before gestes looks, as it takes only enabled
        // buttons.
        choisir();
        vivre();
        for (Geste& geste : gestes([&] { return fenetre->ecran(); })) tous.push_back(std::move(geste));
        for (const Geste& geste : tous) cliquer(id + " › " + geste.nom, geste.agir, choisir);
    };
    // "tout" may stand anywhere among the names. It is removed, so that the list left over tells
    // whether screens were named.
    if (std::erase(choisis, "tout")) tout_essayer = true;
    if (choisis.empty() && tout_essayer)
        choisis = tous_les_ecrans();
    else if (choisis.empty())
        choisis = {"clients", "stock", "factures_vente", "encaissements", "journal_ventes", "nouvelle_facture", "caisse_ouverte"};
    for (const std::string& id : choisis) {
        if (id == "caisse_ouverte") {
            const auto caisse = fenetre->db()->fetch_scalar("SELECT MIN(id) FROM caisses WHERE est_actif = 1").entier();
            // The session is opened before the click, so that the figure is that of the window
            // alone.
            const Row session = poste_de_vente::ouvrir(*fenetre->db(), caisse);
            PointDeVenteFrame* vente = nullptr;
            const auto ouvrir = [&] {
                vente = new PointDeVenteFrame(fenetre, *fenetre->db(),
                                              {{caisse, "", "", "DEPOT-PRINCIPAL", {}}, session, "admin"}, {});
                vente->Show();
            };
            cliquer(id, ouvrir);
            if (tout_essayer) {
                const auto articles = fenetre->db()->fetch_all(
                    "SELECT code FROM articles WHERE est_actif = 1 AND suivi_stock = 1 ORDER BY id", {}, {3, 40});
                // One of the buttons may close the till: this tells, where the bare pointer would
                // not.
                const wxWeakRef<wxWindow> presente(vente);
                // Fills the sale again before each button, as the one before may have emptied it.
                const auto garnir = [&] {
                    if (!presente) return;
                    for (const Row& article : articles) vente->scanner(article.texte("code"));
                };
                cliquer("caisse_ouverte › scanner", garnir);
                for (const Geste& geste : gestes([&]() -> wxWindow* { return vente; }))
                    if (presente) cliquer(id + " › " + geste.nom, geste.agir, garnir);
                // The window is already gone, so it must not be destroyed a second time.
                if (!presente) continue;
            }
            vente->Destroy();
            continue;
        }
        // "fiche." has six characters: "fiche.clients" opens the list "clients" untimed, then
        // times the choice of its first row and the opening of its record. The name must be that
        // of a list with at least one row.
        if (id.starts_with("fiche.")) {
            fenetre->navigate(id.substr(6));
            vivre();
            cliquer(id, [&] {
                dynamic_cast<VirtualListCtrl&>(*liste_remplie(fenetre->ecran())).choisir(0);
                dynamic_cast<BaseCrudPanel&>(*fenetre->notebook().get_current_panel()).on_edit();
            });
            fenetre->notebook().close_current();
            vivre(1s);
            continue;
        }
        cliquer(id, [&] { fenetre->navigate(id); });
        // The first report came with the screen itself and is dropped; each other one is a click
        // of its own.
        if (auto* rapports = dynamic_cast<AvecRapports*>(fenetre->ecran()))
            for (const auto* rapport : rapports::pages(*fenetre->db(), id) | std::views::drop(1))
                cliquer(id + "." + rapport->id, [&] { rapports->montrer_rapport(rapport->id); });
        // Some ids open a window or a dialog rather than a tab. The current tab is then another
        // one and must not be closed.
        if (fenetre->notebook().get_current_id() == id) {
            if (tout_essayer) essayer(id);
            fenetre->notebook().close_current();
        }
        vivre(1s);
    }
    std::_Exit(0);  // the base stays as it is
}
