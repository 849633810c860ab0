// The first click on a screen, on a shop's old PC that was just switched on: a mechanical disk, and nothing in memory. On stderr,
// how long the window stood still, until its rows came, and until all was read. Names of screens try these. A control group of
// the system makes the processor old too.

#include "base/fichiers.h"
#include "db/lecteurs.h"
#include "donnees/base_vieillie.h"
#include "donnees/vieux_disque.h"
#include "mesure.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/donnees/acces_base.h"
#include "services/postes/statistiques.h"
#include "services/rapports/rapports.h"
#include "services/stock/liste_mouvements.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/outils/application.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/outils/liste_colonnes.h"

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

/// In a list that one can see.
bool a_des_lignes(wxWindow* dans) {
    if (!dans->IsShown()) return false;
    if (auto* liste = dynamic_cast<ListeColonnes*>(dans)) return liste->GetItemCount() > 0;
    return std::ranges::any_of(dans->GetChildren(), a_des_lignes);
}

struct Vecu {
    double immobile = 0, lignes = -1, tout = 0;  // ms; no rows came: -1
    std::int64_t lectures = 0, pages = 0;
};

/// Lives until the disk and the processor have had nothing to do for a while.
Vecu vivre(const std::function<void()>& agir, const std::function<wxWindow*()>& ecran, steady_clock::duration au_plus = 25s) {
    constexpr auto CALME = 500ms;
    auto* boucle = wxEventLoopBase::GetActive();
    const auto debut = steady_clock::now();
    const auto avant = vieux_disque::travail();
    Vecu vecu;
    wxTheApp->CallAfter(agir);
    auto occupe = debut;
    std::clock_t calcul = std::clock();
    for (auto passe = debut, coup_d_oeil = debut; passe - occupe < CALME && passe - debut < au_plus;) {
        boucle->DispatchTimeout(10);
        wxTheApp->ProcessPendingEvents();
        wxTheApp->ProcessIdle();
        const auto maintenant = steady_clock::now();
        vecu.immobile = std::max(vecu.immobile, ms(maintenant - passe));
        passe = maintenant;
        if (vecu.lignes < 0)
            if (wxWindow* vu = ecran(); vu && a_des_lignes(vu)) vecu.lignes = ms(maintenant - debut);
        if (maintenant - coup_d_oeil < 100ms) continue;
        const std::clock_t alors = std::exchange(calcul, std::clock());
        if (static_cast<double>(calcul - alors) / CLOCKS_PER_SEC > 0.15 * ms(maintenant - coup_d_oeil) / 1000)
            occupe = maintenant;
        occupe = std::max(occupe, vieux_disque::travail().dernier);
        coup_d_oeil = maintenant;
    }
    const auto apres = vieux_disque::travail();
    vecu.tout = ms(occupe - debut);
    vecu.lectures = apres.lectures - avant.lectures;
    vecu.pages = apres.pages - avant.pages;
    return vecu;
}

void dire(const std::string& nom, const Vecu& v) {
    std::fprintf(stderr, "%-38s immobile %5.0f  lignes %6.0f  tout %6.0f ms  %5lld lectures %6lld pages\n", nom.c_str(),
                 v.immobile, v.lignes, v.tout, static_cast<long long>(v.lectures), static_cast<long long>(v.pages));
    figure((nom + ".immobile").c_str(), v.immobile, "ms");
    if (v.lignes >= 0) figure((nom + ".lignes").c_str(), v.lignes, "ms");
}

}  // namespace

int main(int argc, char** argv) {
    std::vector<std::string> choisis(argv + 1, argv + argc);
    const std::string base = fichiers::en_texte(base_vieillie::chemin());
    const Connexion connexion{Moteur::SQLITE, {{"database", base}}};
    {
        // What a station does beside its first day on such a base.
        DatabaseWorker jour(connexion.moteur, connexion.params);
        appliquer_schema(jour);
        statistiques::tenir(jour);
        liste_mouvements::preparer(jour);
        regrouper_textes(jour, [] { return true; });
    }
    wxApp::SetInstance(new ui::Application);
    if (int seul = 1; !wxEntryStart(seul, argv) || !wxTheApp->CallOnInit()) return 1;
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);

    UserPrefs prefs;
    MainFrame* fenetre = nullptr;
    std::unique_ptr<DatabaseWorker> db;
    std::jthread prechauffage;
    const auto personne = [] { return nullptr; };
    vieux_disque::installer();
    dire("ouvrir_la_base", vivre(
                               [&] {
                                   db = acces_base::ouvrir_societe(connexion, 100ms);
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

    // A module that is closed says so.
    ecran::a_chaque_modale([](wxDialog* dialogue) { dialogue->CallAfter([dialogue] { dialogue->EndModal(wxID_CANCEL); }); });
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
    if (choisis.empty()) choisis = {"clients", "stock", "factures_vente", "encaissements", "journal_ventes"};
    for (const std::string& id : choisis) {
        cliquer(id, [&] { fenetre->navigate(id); });
        if (auto* rapports = dynamic_cast<AvecRapports*>(fenetre->ecran()))
            for (const auto* rapport : rapports::pages(*fenetre->db(), id) | std::views::drop(1))
                cliquer(id + "." + rapport->id, [&] { rapports->montrer_rapport(rapport->id); });
        vivre([&] { fenetre->notebook().close_current(); }, personne, 1s);
    }
    std::_Exit(0);  // the base stays as it is
}
