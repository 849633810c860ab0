// A day's gestures in the real main window, after five busy years: opening, searching, sorting, filtering, turning pages, opening
// records. A gesture froze when the window answered nothing for more than 50 ms. `mesure_gels clients devis` tries these screens
// alone.

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/catalogue_navigation.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "modules/modeles.h"
#include "modules/types_documents.h"
#include "services/donnees/acces_base.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/ecran.h"
#include "un_jour.h"

#include <gtk/gtk.h>
#include <wx/evtloop.h>
#include <atomic>
#include <mutex>
#include <ranges>
#include <thread>

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

// Compared strictly with Silence::compte(): a gesture of 51 ms is a freeze, one of exactly 50 ms
// is not.
constexpr double GEL = 0.050;  // seconds

/// In seconds; `calcul` is what the window worked meanwhile, whatever else the machine did.
struct Silence {
    // Both cover the same wait: with 80 ms passed and 30 ms worked, the gesture is a freeze by the
    // clock and none by the processor.
    double duree = 0, calcul = 0;
    double compte() const { return au_processeur() ? calcul : duree; }
};

/// Asks the interface for a sign of life every few milliseconds, and keeps the longest silence.
class Veille {
public:
    // Must be built on the interface thread, whose processor clock it takes through
    // pthread_self(). The clock is known before the watcher starts, since veiller() reads it at
    // once.
    Veille() {
        pthread_getcpuclockid(pthread_self(), &interface_);
        fil_ = std::jthread([this](const std::stop_token& arret) { veiller(arret); });
    }

    /// The longest since the last call.
    Silence pire() {
        const std::scoped_lock garde(verrou_);
        // Emptied as it is read, under the lock that noter() takes, so that the next gesture
        // starts from zero.
        return std::exchange(pire_, {});
    }

private:
    void veiller(const std::stop_token& arret) {
        while (!arret.stop_requested()) {
            // Raised before the callback is queued: the other way round, the interface could lower
            // it first and the watcher would wait for an answer already given.
            attendue_ = true;
            const auto demande = steady_clock::now();
            const double calcul = calcule();
            // The answer runs on the interface thread, ahead of ordinary events, so its delay
            // shows a loop held up rather than a queue of redraws. The assignment yields false,
            // which also tells GLib to drop the source after one run.
            g_idle_add_full(
                G_PRIORITY_HIGH, [](void* moi) -> gboolean { return static_cast<Veille*>(moi)->attendue_ = false; }, this,
                nullptr);
            // A wait is noted as it grows, not just at its end, so pire() also counts one still
            // going on. Testing the stop request lets the thread end even if the loop no longer
            // turns.
            while (attendue_ && !arret.stop_requested()) {
                std::this_thread::sleep_for(1ms);
                noter({std::chrono::duration<double>(steady_clock::now() - demande).count(), calcule() - calcul});
            }
            // What starts to block during this pause is counted from the next question on: 60 ms
            // may read as some 56.
            std::this_thread::sleep_for(4ms);
        }
    }
    void noter(const Silence& silence) {
        const std::scoped_lock garde(verrou_);
        if (silence.compte() > pire_.compte()) pire_ = silence;
    }
    double calcule() const {
        timespec t;
        clock_gettime(interface_, &t);
        return static_cast<double>(t.tv_sec) + static_cast<double>(t.tv_nsec) * 1e-9;
    }

    clockid_t interface_;
    std::atomic<bool> attendue_ = false;
    std::mutex verrou_;
    Silence pire_;
    // Last, so destroyed first: jthread asks for a stop and joins while the lock and the flag
    // still exist.
    std::jthread fil_;
};

// Depth first, the window itself left out: a child is tested before its own children, and these
// before its next sibling. Null when none fits.
template <class Widget>
Widget* premier(wxWindow* fenetre) {
    for (wxWindow* enfant : fenetre->GetChildren()) {
        if (auto* trouve = dynamic_cast<Widget*>(enfant)) return trouve;
        if (auto* dedans = premier<Widget>(enfant)) return dedans;
    }
    return nullptr;
}

// Plays gestures and pairs each with the longest silence that veille_ heard meanwhile. It is built
// on the interface thread, with an event loop active: veille_ takes the clock of that thread, and
// vivre() turns the active loop.
class Robot {
public:
    explicit Robot(MainFrame& fenetre) : fenetre_(fenetre) {
        // Whatever opens is closed as its user would, once it has been drawn and has read what it shows.
        ecran::a_chaque_modale([](wxDialog* dialogue) {
            auto* minuterie = new wxTimer;
            minuterie->Bind(wxEVT_TIMER, [=](wxTimerEvent&) {
                dialogue->Close();
                delete minuterie;
            });
            minuterie->StartOnce(250);
        });
    }

    void travailler(const std::vector<std::string>& choisis) {
        if (choisis == std::vector<std::string>{"manier"}) return manier();
        const auto listes = types_documents::listes();
        std::vector<std::string> ecrans(listes.begin(), listes.end());
        for (const auto& entree : catalogue_navigation::entrees())
            if (entree.nature == catalogue_navigation::Nature::ECRAN) ecrans.emplace_back(entree.id);
        // With no name given, the screens are all played and manier() follows; with names, just
        // those are.
        for (const std::string& id : choisis.empty() ? ecrans : choisis) {
            geste(id + " : ouvrir", [&] { fenetre_.navigate(id); });
            // Without its tab in front there is nothing to go through, and close_current() would
            // close another one.
            if (fenetre_.notebook().get_current_id() != id) continue;
            if (auto* liste = dynamic_cast<BaseCrudPanel*>(fenetre_.notebook().get_current_panel())) parcourir(id, *liste);
            geste(id + " : fermer", [&] { fenetre_.notebook().close_current(); });
        }
        if (choisis.empty()) manier();
    }

    void conclure() {
        // Worst first: front() is then the worst gesture, and take(60) the sixty worst at most. At
        // least one must have been played, which travailler() sees to.
        std::ranges::sort(gestes_, std::greater(), [](const auto& g) { return g.first.compte(); });
        const auto gels = std::ranges::count_if(gestes_, [](const auto& g) { return g.first.compte() > GEL; });
        figure("gestes", static_cast<double>(gestes_.size()), "gestes");
        figure("gels_50ms", static_cast<double>(gels), "gestes");
        figure("pire_geste", gestes_.front().first.compte() * 1000, "ms");
        for (const auto& [silence, nom] : gestes_ | std::views::take(60))
            std::fprintf(stderr, "%5.0f ms, %3.0f de calcul  %s\n", silence.duree * 1000, silence.calcul * 1000, nom.c_str());
    }

private:
    void geste(const std::string& nom, const std::function<void()>& agir) {
        // Leftovers of the last gesture are worked off first, and the silence they caused is
        // thrown away by the first pire().
        vivre(20ms);
        veille_.pire();
        // Queued rather than called, so that it runs from the loop as a user's action would.
        // vivre() runs it before this method returns, which the lambdas that capture by reference
        // rely on.
        fenetre_.CallAfter(agir);
        vivre(250ms);
        gestes_.emplace_back(veille_.pire(), nom);
    }
    /// Lets the window live until it has been quiet for a while.
    static void vivre(std::chrono::milliseconds calme) {
        auto* boucle = wxEventLoopBase::GetActive();
        // The end is set once, on entry: events do not put it off, but a handler that overruns it
        // is waited for. The loop is turned by hand because main() only activates it.
        for (const auto fin = steady_clock::now() + calme; steady_clock::now() < fin;) {
            while (boucle->Pending()) boucle->Dispatch();
            wxTheApp->ProcessPendingEvents();
            wxTheApp->ProcessIdle();
            std::this_thread::sleep_for(1ms);
        }
    }

    /// What opens over the main window, and what is done to it.
    void manier() {
        for (const std::string id :
             {"rechercher", "nouvelle_facture", "nouvelle_depense", "mvt_entree", "saisie_inventaire", "proposition_commandes",
              "nouvel_abonnement", "parametres", "autorisations", "modeles_documents", "etiquettes", "personnaliser_barre"})
            geste(id + " : ouvrir", [&] { fenetre_.navigate(id); });
        for (const std::string id : {"articles", "clients", "dashboard", "articles", "clients", "dashboard"})
            geste(id + " : passer à son onglet", [&] { fenetre_.navigate(id); });
        for (const wxSize taille : {wxSize(1100, 700), wxSize(1600, 900), wxSize(1366, 768)})
            geste("redimensionner", [&] { fenetre_.SetSize(taille); });
        geste("barre latérale", [&] { fenetre_.basculer_barre_laterale(); });
    }

    void parcourir(const std::string& id, BaseCrudPanel& ecran) {
        auto* liste = premier<VirtualListCtrl>(&ecran);
        const auto bouton = [&](std::string_view nom) {
            // A std::function because the lambda calls itself. With no enabled button of that
            // name, nothing is pressed and the gesture still counts.
            std::function<void(wxWindow*)> presser = [&](wxWindow* dans) {
                for (wxWindow* enfant : dans->GetChildren())
                    if (auto* b = dynamic_cast<ui::Button*>(enfant); b && ui::source(b) == nom && b->IsEnabled()) {
                        wxCommandEvent clic(wxEVT_BUTTON, b->GetId());
                        clic.SetEventObject(b);
                        b->ProcessWindowEvent(clic);
                        return;
                    } else {
                        presser(enfant);
                    }
            };
            presser(&ecran);
        };
        const auto trier = [&](int colonne) {
            wxListEvent clic(wxEVT_LIST_COL_CLICK, liste->GetId());
            clic.m_col = colonne;
            liste->ProcessWindowEvent(clic);
        };
        // Both turns send the same click: the words in the label name the order expected from the
        // first and the second.
        for (int colonne = 0; colonne < liste->GetColumnCount(); ++colonne)
            for (const char* sens : {"croissant", "décroissant"})
                geste(id + " : trier par " + std::to_string(colonne) + " " + sens, [&] { trier(colonne); });
        geste(id + " : page suivante", [&] { bouton("Page suivante"); });
        geste(id + " : ouvrir une fiche", [&] {
            liste->choisir(0);
            ecran.on_edit();
        });
        auto* recherche = premier<ui::SearchCtrl>(&ecran);
        for (const char* texte : {"a", "an", "moussavou", "0012", "zzqx", ""})
            geste(id + " : chercher « " + texte + " »", [&] {
                recherche->mettre(texte);
                wxCommandEvent entree(wxEVT_SEARCH, recherche->GetId());
                recherche->ProcessWindowEvent(entree);
            });
        geste(id + " : actualiser", [&] { ecran.recharger(); });
    }

    MainFrame& fenetre_;
    Veille veille_;
    std::vector<std::pair<Silence, std::string>> gestes_;
};

}  // namespace

int main(int argc, char** argv) {
    const std::string base = fichiers::en_texte(grande_base::chemin());
    const Connexion connexion{Moteur::SQLITE, {{"database", base}}};
    {
        DatabaseWorker db(connexion.moteur, connexion.params);
        passer_un_jour(db, base);
    }
    wxApp::SetInstance(new ui::Application);
    // wxWidgets is told of one argument, the program's name, so it does not try to read screen
    // names as options.
    if (int seul = 1; !wxEntryStart(seul, argv) || !wxTheApp->CallOnInit()) return 1;
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);

    UserPrefs prefs;
    MainFrame* fenetre = nullptr;
    // Run once: duree() would open several windows.
    figure("demarrage_1000000", une_duree([&] {
                                    auto db = acces_base::ouvrir_societe(connexion);
                                    ouverture::mettre_a_niveau(*db);
                                    const Row admin = modeles::par_code(*db, UTILISATEURS, "admin")->valeurs();
                                    fenetre = new MainFrame(ouverture::rejoindre(std::move(db), admin), prefs);
                                    fenetre->SetSize(1366, 768);
                                    fenetre->Show();
                                    wxTheApp->Yield();
                                }) * 1000,
           "ms");
    Robot robot(*fenetre);
    robot.travailler({argv + 1, argv + argc});
    robot.conclure();
    // Leaves without running destructors or exit handlers; figure() has already flushed its lines.
    std::_Exit(0);  // the base stays as it is
}
