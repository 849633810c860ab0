// The first click on a screen, on a shop's old PC that was just switched on: a mechanical disk, and nothing in memory. On stderr,
// how long the window stood still, until its rows came (of a dialog: until it was drawn), and until all was read. Names of
// screens and commands try these; "fiche.clients" opens the first record of a list, "caisse_ouverte" the till.

#include "base/fichiers.h"
#include "db/lecteurs.h"
#include "donnees/base_vieillie.h"
#include "donnees/vieux_disque.h"
#include "mesure.h"
#include "migrations/bases.h"
#include "modules/modeles.h"
#include "services/caisse/poste_de_vente.h"
#include "services/donnees/acces_base.h"
#include "services/rapports/rapports.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/outils/application.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/parametres/params_dialog.h"
#include "un_jour.h"

#include <wx/evtloop.h>
#include <ranges>
#include <thread>

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

constexpr auto MOT_DE_PASSE = 4s, COUP_D_OEIL = 2s;

double ms(steady_clock::duration d) {
    return std::chrono::duration<double, std::milli>(d).count();
}

/// That one can see, with rows in it.
ListeColonnes* liste_remplie(wxWindow* dans) {
    if (!dans->IsShown()) return nullptr;
    if (auto* liste = dynamic_cast<ListeColonnes*>(dans)) return liste->GetItemCount() > 0 ? liste : nullptr;
    for (wxWindow* enfant : dans->GetChildren())
        if (auto* liste = liste_remplie(enfant)) return liste;
    return nullptr;
}

struct Vecu {
    double immobile = 0, quand = 0, lignes = -1, tout = 0;  // ms; no rows came: -1
    std::int64_t lectures = 0, pages = 0;
};

/// Looks at the clock whenever the windows do something, those of dialogs too.
class Montre : public wxTimer {
public:
    void commencer() {
        immobile = 0;
        dessinee = -1;
        debut = passe = steady_clock::now();
        Start(10);
    }
    void Notify() override {
        const auto maintenant = steady_clock::now();
        if (ms(maintenant - passe) > immobile) {
            immobile = ms(maintenant - passe);
            quand = ms(passe - debut);
        }
        passe = maintenant;
    }
    double immobile = 0, quand = 0, dessinee = -1;
    steady_clock::time_point debut, passe;
};
Montre* montre;

/// What opens closes after a while, as by its user.
void regarder(wxDialog* dialogue) {
    dialogue->Bind(wxEVT_IDLE, [](wxIdleEvent& e) {  // nothing is left to draw
        if (montre->dessinee < 0) montre->dessinee = ms(steady_clock::now() - montre->debut);
        e.Skip();
    });
    auto* minuterie = new wxTimer;
    minuterie->Bind(wxEVT_TIMER, [=](wxTimerEvent&) {
        // The parameters take themselves apart, page by page.
        if (dynamic_cast<ParamsDialog*>(dialogue))
            dialogue->Close();
        else if (dialogue->IsModal())
            dialogue->EndModal(wxID_CANCEL);
        delete minuterie;
    });
    minuterie->StartOnce(2500);
}

/// Lives until the disk and the processor have had nothing to do for a while.
Vecu vivre(const std::function<void()>& agir, const std::function<wxWindow*()>& ecran, steady_clock::duration au_plus = 25s) {
    constexpr auto CALME = 500ms;
    auto* boucle = wxEventLoopBase::GetActive();
    const auto avant = vieux_disque::travail();
    Vecu vecu;
    wxTheApp->CallAfter(agir);
    montre->commencer();
    const auto debut = montre->debut;
    auto occupe = debut, maintenant = debut;
    std::clock_t calcul = std::clock();
    for (auto coup_d_oeil = debut; maintenant - occupe < CALME && maintenant - debut < au_plus;) {
        boucle->DispatchTimeout(10);
        wxTheApp->ProcessPendingEvents();
        wxTheApp->ProcessIdle();
        maintenant = steady_clock::now();
        if (vecu.lignes < 0)
            if (wxWindow* vu = ecran(); vu && liste_remplie(vu)) vecu.lignes = ms(maintenant - debut);
        if (maintenant - coup_d_oeil < 100ms) continue;
        const std::clock_t alors = std::exchange(calcul, std::clock());
        if (static_cast<double>(calcul - alors) / CLOCKS_PER_SEC > 0.15 * ms(maintenant - coup_d_oeil) / 1000)
            occupe = maintenant;
        occupe = std::max(occupe, vieux_disque::travail().dernier);
        coup_d_oeil = maintenant;
    }
    montre->Stop();
    if (montre->dessinee >= 0) vecu.lignes = montre->dessinee;
    const auto apres = vieux_disque::travail();
    vecu.immobile = montre->immobile;
    vecu.quand = montre->quand;
    vecu.tout = ms(occupe - debut);
    vecu.lectures = apres.lectures - avant.lectures;
    vecu.pages = apres.pages - avant.pages;
    return vecu;
}

void dire(const std::string& nom, const Vecu& v) {
    std::fprintf(stderr, "%-38s immobile %5.0f à %5.0f  lignes %6.0f  tout %6.0f ms  %5lld lectures %6lld pages\n", nom.c_str(),
                 v.immobile, v.quand, v.lignes, v.tout, static_cast<long long>(v.lectures), static_cast<long long>(v.pages));
    figure((nom + ".immobile").c_str(), v.immobile, "ms");
    if (v.lignes >= 0) figure((nom + ".lignes").c_str(), v.lignes, "ms");
}

}  // namespace

int main(int argc, char** argv) {
    std::vector<std::string> choisis(argv + 1, argv + argc);
    const std::string base = fichiers::en_texte(base_vieillie::chemin());
    const Connexion connexion{Moteur::SQLITE, {{"database", base}}};
    {
        DatabaseWorker jour(connexion.moteur, connexion.params);
        passer_un_jour(jour, base);
        regrouper_textes(jour, [] { return true; });
    }
    wxApp::SetInstance(new ui::Application);
    if (int seul = 1; !wxEntryStart(seul, argv) || !wxTheApp->CallOnInit()) return 1;
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);
    montre = new Montre;

    UserPrefs prefs;
    MainFrame* fenetre = nullptr;
    std::unique_ptr<DatabaseWorker> db;
    std::jthread prechauffage;
    const auto personne = [] { return nullptr; };
    vieux_disque::installer();
    if (!vieux_disque::ralentir_le_processeur()) std::fputs("Le processeur reste celui de cette machine.\n", stderr);
    dire("ouvrir_la_base", vivre(
                               [&] {
                                   db = acces_base::ouvrir_societe(connexion);
                                   ouverture::mettre_a_niveau(*db);
                                   prechauffage = prechauffer_fichier(*db);
                               },
                               personne, MOT_DE_PASSE));
    dire("fenetre_principale", vivre(
                                   [&] {
                                       const Row admin = modeles::par_code(*db, UTILISATEURS, "admin")->valeurs();
                                       fenetre = new MainFrame(ouverture::rejoindre(std::move(db), admin), prefs);
                                       fenetre->SetSize(1366, 768);
                                       fenetre->Show();
                                   },
                                   personne));

    ecran::a_chaque_modale(regarder);
    const auto ici = [&] { return fenetre->ecran(); };
    const auto cliquer = [&](const std::string& nom, const std::function<void()>& agir) {
        lecteurs::quitter();
        lecteurs::alleger(*fenetre->db());
        vieux_disque::oublier();
        // As after a start: the user types his password, and sees the dashboard come.
        prechauffage = prechauffer_fichier(*fenetre->db());
        std::this_thread::sleep_for(MOT_DE_PASSE);
        vivre([&] { fenetre->notebook().refresh_panel("dashboard"); }, personne, COUP_D_OEIL);
        dire(nom, vivre(agir, ici));
    };
    if (choisis.empty())
        choisis = {"clients", "stock", "factures_vente", "encaissements", "journal_ventes", "nouvelle_facture", "caisse_ouverte"};
    for (const std::string& id : choisis) {
        if (id == "caisse_ouverte") {
            const auto caisse = fenetre->db()->fetch_scalar("SELECT MIN(id) FROM caisses WHERE est_actif = 1").entier();
            const Row session = poste_de_vente::ouvrir(*fenetre->db(), caisse);
            PointDeVenteFrame* vente = nullptr;
            cliquer(id, [&] {
                vente = new PointDeVenteFrame(fenetre, *fenetre->db(),
                                              {{caisse, "", "", "DEPOT-PRINCIPAL", {}}, session, "admin"}, {});
                vente->Show();
            });
            vente->Destroy();
            continue;
        }
        if (id.starts_with("fiche.")) {
            fenetre->navigate(id.substr(6));
            vivre([] {}, ici);
            cliquer(id, [&] {
                dynamic_cast<VirtualListCtrl&>(*liste_remplie(ici())).choisir(0);
                dynamic_cast<BaseCrudPanel&>(*fenetre->notebook().get_current_panel()).on_edit();
            });
            vivre([&] { fenetre->notebook().close_current(); }, personne, 1s);
            continue;
        }
        cliquer(id, [&] { fenetre->navigate(id); });
        if (auto* rapports = dynamic_cast<AvecRapports*>(fenetre->ecran()))
            for (const auto* rapport : rapports::pages(*fenetre->db(), id) | std::views::drop(1))
                cliquer(id + "." + rapport->id, [&] { rapports->montrer_rapport(rapport->id); });
        vivre([&] { fenetre->notebook().close_current(); }, personne, 1s);
    }
    std::_Exit(0);  // the base stays as it is
}
