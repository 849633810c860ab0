#include "aide_ui/interface.h"

#include "base/fichiers.h"
#include "base/processus.h"
#include "db/acte_libre.h"
#include "db/lecteurs.h"
#include "migrations/schema.h"
#include "modules/droits_model.h"
#include "services/droits/rbac.h"
#include "ui/outils/application.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fenetre_pdf.h"
#include "ui/outils/lecture.h"
#include "ui/outils/widgets.h"
#include "utils/integration_bureau.h"
#include "utils/langues.h"

#include <wx/evtloop.h>
#include <wx/radiobut.h>
#include <wx/stattext.h>
#include <wx/uiaction.h>
#include <chrono>
#include <iostream>
#include <nlohmann/json.hpp>
#include <thread>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#include <poll.h>
#include <X11/Xlib.h>
#endif

namespace {

/// For what never comes, however busy the machine is.
constexpr std::chrono::minutes PATIENCE{2};

#ifdef __WXGTK__

/// Its screen's server and its window manager have done all that the interface asked of them: what they answer is here.
void rejoindre_l_ecran() {
    gdk_display_sync(gdk_display_get_default());
    static Display* ecran = XOpenDisplay(nullptr);
    static const Window racine = DefaultRootWindow(ecran), temoin = XCreateSimpleWindow(ecran, racine, 0, 0, 1, 1, 0, 0, 0);
    static const Atom bords = XInternAtom(ecran, "_NET_FRAME_EXTENTS", False);
    // A manager answers this one for any window, after all that came before.
    XEvent question{};
    question.xclient.type = ClientMessage;
    question.xclient.window = temoin;
    question.xclient.message_type = XInternAtom(ecran, "_NET_REQUEST_FRAME_EXTENTS", False);
    question.xclient.format = 32;
    XSelectInput(ecran, temoin, PropertyChangeMask);
    const auto repondu = [] {
        XEvent reponse;
        while (XCheckWindowEvent(ecran, temoin, PropertyChangeMask, &reponse))
            if (reponse.xproperty.atom == bords) return true;
        return false;
    };
    // One that is still starting has not heard it: it is asked again. What the library has read already, no poll tells.
    pollfd attendue{ConnectionNumber(ecran), POLLIN, 0};
    for (int venu = 0; !repondu(); venu = XEventsQueued(ecran, QueuedAfterReading) ? 1 : poll(&attendue, 1, 1000)) {
        if (venu == 0) XSendEvent(ecran, racine, False, SubstructureNotifyMask | SubstructureRedirectMask, &question);
        XFlush(ecran);
    }
    gdk_display_sync(gdk_display_get_default());
}

/// A window was resized, or what is in it, and not laid out yet: the toolkit does so once a frame.
bool mise_en_page_attendue() {
    static const guint mise_en_page = g_signal_lookup("layout", GDK_TYPE_FRAME_CLOCK);
    for (const wxWindow* fenetre : wxTopLevelWindows) {
        if (!fenetre->m_widget || !gtk_widget_get_mapped(fenetre->m_widget)) continue;
        GdkFrameClock* horloge = gtk_widget_get_frame_clock(fenetre->m_widget);
        constexpr auto DE_SA_FENETRE = static_cast<GSignalMatchType>(G_SIGNAL_MATCH_ID | G_SIGNAL_MATCH_DATA);
        if (horloge && g_signal_handler_find(horloge, DE_SA_FENETRE, mise_en_page, 0, nullptr, nullptr, fenetre->m_widget))
            return true;
    }
    return false;
}

/// Keys, clicks, sizes and places have all reached the windows.
bool tout_est_arrive() {
    rejoindre_l_ecran();
    return !gdk_display_has_pending(gdk_display_get_default());
}

/// Simulated keys and clicks come back through the screen's server, which `laisser_faire` joins.
void laisser_arriver() {}

#else

bool tout_est_arrive() {
    return true;
}

bool mise_en_page_attendue() {
    return false;
}

/// Nothing tells here that simulated keys and clicks have come back.
void laisser_arriver() {
    const auto fin = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
    while (std::chrono::steady_clock::now() < fin) {
        wxEventLoopBase::GetActive()->YieldFor(wxEVT_CATEGORY_ALL);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

#endif

/// Since the interface was last left to live.
int tailles_changees = 0;

class Essai : public ui::Application {
public:
    /// Windows that resize each other without end would hold the test for ever.
    int FilterEvent(wxEvent& e) override {
        if (e.GetEventType() == wxEVT_SIZE && ++tailles_changees > 100'000) {
            std::cerr << "The layout of a window never comes to rest" << std::endl;
            std::abort();
        }
        return ui::Application::FilterEvent(e);
    }
    void OnAssertFailure(const wxChar* fichier, int ligne, const wxChar*, const wxChar* condition,
                         const wxChar* message) override {
        ADD_FAILURE() << en_utf8(fichier) << ":" << ligne << " " << en_utf8(condition) << " " << en_utf8(message ? message : L"");
    }
};

}  // namespace

static int modales = 0;  // that began: one may take the place in memory of the one before
static const wxDialog* derniere_modale = nullptr;

void TestInterface::SetUpTestSuite() {
    if (wxTheApp) return;
    integration_bureau::nommer_les_bases();
    wxApp::SetInstance(new Essai);
    int argc = 0;
    wxEntryStart(argc, static_cast<char**>(nullptr));
    ASSERT_TRUE(wxTheApp->CallOnInit());
    wxTheApp->SetExitOnFrameDelete(false);
    wxEventLoopBase::SetActive(new wxGUIEventLoop);
    ecran::a_chaque_modale([](wxDialog* dialogue) { derniere_modale = dialogue, ++modales; });
}

static wxDialog* modale_ouverte() {
    wxDialog* derniere = nullptr;
    for (wxWindow* fenetre : wxTopLevelWindows)
        if (auto* dialogue = dynamic_cast<wxDialog*>(fenetre); dialogue && dialogue->IsModal()) derniere = dialogue;
    return derniere;
}

/// A box that nobody answers would hold the test for ever.
static wxTimer& veille() {
    static auto* minuterie = [] {
        auto* nouvelle = new wxTimer;
        nouvelle->Bind(wxEVT_TIMER, [](wxTimerEvent&) {
            const auto* boite = modale_ouverte();
            std::cerr << "Nobody answers " << (boite ? en_utf8(boite->GetTitle()) : "the windows") << std::endl;
            std::abort();
        });
        return nouvelle;
    }();
    return *minuterie;
}

TestInterface::TestInterface() {
    connecter("admin");
    ui::Lecture::patience = PATIENCE;  // a window then shows at once all that it reads
}

/// A base that holds users and rights alone: windows are tested on bases of their own.
static DatabaseWorker& utilisateurs() {
    static DatabaseWorker db(Moteur::SQLITE, {{"database", ":memory:"}});
    static const bool prete = [] { return appliquer_schema(db), true; }();
    static_cast<void>(prete);
    return db;
}

void TestInterface::garnir_la_caisse(DatabaseWorker& db, double montant) {
    const ActeLibre acte;
    Value caisse = db.fetch_scalar("SELECT id FROM caisses WHERE est_par_defaut = 1");
    if (caisse.est_null()) caisse = db.insert("caisses", {{"code", "C1"}, {"libelle", "Comptoir"}, {"est_par_defaut", 1}});
    db.insert("sessions_caisse", {{"numero", "FOND"},
                                  {"caisse_id", caisse},
                                  {"caissier_login", "admin"},
                                  {"statut", "CLOTUREE"},
                                  {"solde_attendu", 0},
                                  {"solde_ouverture", montant},
                                  {"solde_theorique_fermeture", montant},
                                  {"solde_reporte", montant},
                                  {"date_cloture", "2026-01-01 18:00:00"}});
}

void TestInterface::connecter(const std::string& login) {
    const Row admin = *utilisateurs().fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'");
    rbac().login(utilisateurs(), Row(admin).mettre("login", login));
}

void TestInterface::connecter(const std::string& login, const std::map<std::string, Permissions>& droits) {
    const ActeLibre acte;
    auto& db = utilisateurs();
    static int n = 0;  // tests may name the same person
    const std::string unique = login + std::to_string(++n);
    const auto id = db.insert("utilisateurs", {{"login", unique}}).entier();
    const auto role = db.insert("roles", {{"code", unique}, {"libelle", unique}}).entier();
    droits_model::definir_roles(db, id, {role});
    for (const auto& [nom, permissions] : droits) {
        const Value connue = db.fetch_scalar("SELECT id FROM ressources WHERE table_name = ?", {nom});
        const Value objet =
            connue.est_null() ? db.insert("ressources", {{"code", nom}, {"libelle", nom}, {"table_name", nom}}) : connue;
        droits_model::definir_permissions(db, role, objet.entier(), permissions);
    }
    rbac().login(db, {{"id", id}, {"login", login}});
}

void TestInterface::TearDown() {
    for (wxWindow* fenetre : std::vector(wxTopLevelWindows.begin(), wxTopLevelWindows.end())) fenetre->Destroy();
    laisser_faire();
    veille().Stop();
    lecteurs::quitter();
    langues::definir("fr");
}

void TestInterface::laisser_faire() {
    veille().StartOnce(2 * std::chrono::milliseconds(PATIENCE).count());
    tailles_changees = 0;
    const auto fin = std::chrono::steady_clock::now() + PATIENCE;
    for (int tour = 0; tour < 3 || !tout_est_arrive() || mise_en_page_attendue(); ++tour) {
        if (std::chrono::steady_clock::now() > fin) FAIL() << "the windows never come to rest";
        if (tour > 3) std::this_thread::sleep_for(std::chrono::milliseconds(1));  // until the next frame
        wxEventLoopBase::GetActive()->YieldFor(wxEVT_CATEGORY_ALL);
        wxTheApp->ProcessIdle();
    }
}

void TestInterface::attendre(const std::function<bool()>& condition) {
    const auto fin = std::chrono::steady_clock::now() + PATIENCE;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > fin) FAIL() << "rien n'est venu";
        laisser_faire();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

void TestInterface::montrer(wxTopLevelWindow& fenetre) {
    fenetre.Show();
    activer(fenetre);
}

void TestInterface::activer(wxTopLevelWindow& fenetre) {
    // Window managers may leave a new window behind the one that was just worked in.
    attendre([&, tours = 0]() mutable {
        if (++tours % 50 == 0) fenetre.Raise();
        return fenetre.IsActive();
    });
    laisser_faire();  // Windows activates it before it is drawn and filled
}

void TestInterface::dans_la_modale(std::function<void(wxDialog&)> action) {
    auto* minuterie = new wxTimer;
    // Timers come before layouts and idle moments: the next look waits for these.
    const auto regarder_encore = [=] { wxTheApp->CallAfter([=] { minuterie->StartOnce(10); }); };
    minuterie->Bind(wxEVT_TIMER, [=, deja = modale_ouverte(), avant = modales, tours = 0, calmes = 0,
                                  taille = wxSize()](wxTimerEvent&) mutable {
        auto* dialogue = modale_ouverte();
        if (!dialogue || dialogue != derniere_modale || (dialogue == deja && modales == avant)) return regarder_encore();
        // Window managers may keep the keyboard from it; its run would never end if this waited on. They also give it its
        // size a little later.
        calmes = dialogue->IsActive() && tout_est_arrive() && dialogue->GetClientSize() == taille ? calmes + 1 : 0;
        taille = dialogue->GetClientSize();
        if (calmes < 4 && ++tours < 500) {
            if (tours % 50 == 0) dialogue->Raise();
            return regarder_encore();
        }
        const auto agir = action;  // outlives the timer, which goes with the first idle moment
        wxTheApp->ScheduleForDestruction(minuterie);
        agir(*dialogue);
    });
    minuterie->StartOnce(10);
}

void TestInterface::lire_apercu(std::string& papier) {
    dans_la_modale([&papier](wxDialog& apercu) {
        const auto pdf = fichiers::en_texte(dynamic_cast<FenetrePdf&>(apercu).pdf());
        papier = processus::executer({"pdftotext", "-q", "-layout", pdf, "-"}).sortie;
        apercu.EndModal(wxID_CANCEL);
    });
}

std::vector<wxWindow*> TestInterface::nommes(wxWindow& fenetre, std::string_view texte) {
    std::vector<wxWindow*> trouves;
    for (wxWindow* enfant : fenetre.GetChildren()) {
        if (ui::source(enfant) == texte || ui::source(enfant, ui::Cle::TIP) == texte) trouves.push_back(enfant);
        const auto dedans = nommes(*enfant, texte);
        trouves.insert(trouves.end(), dedans.begin(), dedans.end());
    }
    return trouves;
}

std::vector<std::string> TestInterface::textes_coupes(wxWindow& fenetre) {
    std::vector<std::string> coupes;
    for (wxWindow* enfant : fenetre.GetChildren()) {
        if (!enfant->IsShown() || enfant->IsTopLevel()) continue;
        const bool libelle = dynamic_cast<wxAnyButton*>(enfant) || dynamic_cast<wxCheckBox*>(enfant) ||
                             (dynamic_cast<wxStaticText*>(enfant) && !enfant->HasFlag(wxST_ELLIPSIZE_END));
        const wxSize besoin = enfant->GetBestSize(), taille = enfant->GetSize();
        const bool defile = dynamic_cast<wxScrolledWindow*>(&fenetre);
        if (libelle && !enfant->GetLabel().empty() &&
            (taille.x < besoin.x || taille.y < besoin.y ||
             (!defile && !wxRect(fenetre.GetClientSize()).Contains(enfant->GetRect()))))
            coupes.push_back(en_utf8(enfant->GetLabel()));
        const auto dedans = textes_coupes(*enfant);
        coupes.insert(coupes.end(), dedans.begin(), dedans.end());
    }
    return coupes;
}

std::string TestInterface::textes(wxWindow& fenetre) {
    std::string tous;
    for (wxWindow* enfant : fenetre.GetChildren())
        if (enfant->IsShown()) tous += en_utf8(enfant->GetLabel()) + "\n" + textes(*enfant);
    return tous;
}

void TestInterface::presser(wxWindow& fenetre, std::string_view libelle) {
    const auto trouves = nommes(fenetre, libelle);
    ASSERT_FALSE(trouves.empty()) << libelle;
    wxCommandEvent clic(wxEVT_BUTTON, trouves.front()->GetId());
    trouves.front()->ProcessWindowEvent(clic);
}

void TestInterface::cliquer(wxWindow& fenetre, wxPoint ou) {
    if (ou == wxDefaultPosition) ou = {fenetre.GetSize().x / 2, fenetre.GetSize().y / 2};
    wxUIActionSimulator souris;
    souris.MouseMove(fenetre.ClientToScreen(ou));
    laisser_faire();
    souris.MouseClick();
    laisser_arriver();
    laisser_faire();
}

void TestInterface::taper(int touche, int modificateurs) {
    wxUIActionSimulator().Char(touche, modificateurs);
    laisser_arriver();
    laisser_faire();
}

void TestInterface::scanner(std::string_view code) {
#ifdef __WXGTK__
    // Each key says when it was pressed: simulated ones would bear the pace of this machine.
    const wxWindow* ici = wxWindow::FindFocus();
    ASSERT_TRUE(ici);
    GtkWidget* fenetre = wxGetTopLevelParent(const_cast<wxWindow*>(ici))->m_widget;
    GdkDisplay* ecran = gtk_widget_get_display(fenetre);
    auto instant = static_cast<guint32>(g_get_monotonic_time() / 1000);
    const auto toucher = [&](guint valeur) {
        GdkKeymapKey* touches = nullptr;
        gint combien = 0;
        ASSERT_TRUE(gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(ecran), valeur, &touches, &combien));
        for (const GdkEventType sens : {GDK_KEY_PRESS, GDK_KEY_RELEASE}) {
            GdkEvent* e = gdk_event_new(sens);
            e->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(fenetre)));
            e->key.time = instant += 3;
            e->key.keyval = valeur;
            e->key.hardware_keycode = static_cast<guint16>(touches->keycode);
            e->key.group = static_cast<guint8>(touches->group);
            e->key.state = touches->level ? GDK_SHIFT_MASK : 0;
            gdk_event_set_device(e, gdk_seat_get_keyboard(gdk_display_get_default_seat(ecran)));
            gdk_display_put_event(ecran, e);
            gdk_event_free(e);
        }
        g_free(touches);
    };
    for (const char c : code) toucher(gdk_unicode_to_keyval(static_cast<guint32>(c)));
    toucher(GDK_KEY_Return);
#else
    const std::jthread douchette([code] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        for (const char c : code) wxUIActionSimulator().Char(c);
        wxUIActionSimulator().Char(WXK_RETURN);
    });
    wxEventLoopBase::GetActive()->Dispatch();  // a quiet window, which the first key wakes
    laisser_arriver();
#endif
    laisser_faire();
}

/// What the keyboard can stop at, in the order in which it was laid out. Of a group of radio buttons, only the chosen one.
static void lister_les_arrets(wxWindow& fenetre, std::vector<wxWindow*>& arrets) {
    const std::size_t avant = arrets.size();
    for (wxWindow* enfant : fenetre.GetChildren())
        if (enfant->IsShown() && enfant->IsEnabled() && !enfant->IsTopLevel()) lister_les_arrets(*enfant, arrets);
    const auto* radio = dynamic_cast<const wxRadioButton*>(&fenetre);
    if (arrets.size() == avant && fenetre.AcceptsFocusFromKeyboard() && (!radio || radio->GetValue())) arrets.push_back(&fenetre);
}

/// As the screen has it: the toolkit knows nothing of the button inside a choice.
static bool a_le_clavier(wxWindow& fenetre) {
#ifdef __WXGTK__
    GtkWidget* ici = gtk_window_get_focus(GTK_WINDOW(wxGetTopLevelParent(&fenetre)->m_widget));
    GtkWidget* elle = fenetre.m_widget;
    return ici && (ici == elle || gtk_widget_is_ancestor(ici, elle) || gtk_widget_is_ancestor(elle, ici));
#else
    const wxWindow* ici = wxWindow::FindFocus();
    return ici && (ici->IsDescendant(&fenetre) || fenetre.IsDescendant(const_cast<wxWindow*>(ici)));
#endif
}

void TestInterface::parcourir_au_clavier(wxWindow& page) {
    std::vector<wxWindow*> arrets;
    lister_les_arrets(page, arrets);
    if (arrets.empty()) return;
    const auto nommer = [](const wxWindow& w) {
        for (const wxWindow* voisin : w.GetParent()->GetChildren())
            if (dynamic_cast<const wxStaticText*>(voisin)) return en_utf8(voisin->GetLabel());
        return en_utf8(w.GetLabel());
    };
    arrets.back()->SetFocus();  // a choice that has the keyboard already would hand it on
    arrets.front()->SetFocus();
    laisser_faire();
    for (std::size_t i = 0; i < arrets.size(); ++i) {
        if (!a_le_clavier(*arrets[i])) {
            ADD_FAILURE() << "La touche Tab n'arrive pas au champ « " << nommer(*arrets[i]) << " »";
            return;
        }
        if (i + 1 < arrets.size()) taper(WXK_TAB);
    }
}

void TestInterface::traduire(const std::string& code, const std::vector<std::pair<std::string, std::string>>& textes) {
    nlohmann::json json;
    for (const auto& [source, traduction] : textes) json["textes"][source]["traduction"] = traduction;
    dossier.poser("config/traductions/" + code + ".json", json.dump());
    langues::definir(code);
}
