/*
 * Assembles the main window and keeps its menus, toolbar, sidebar, notebook, assistant and status
 * bar in agreement with the open base and the user's rights. A base enters through `adopter_base`
 * and leaves through `quitter_base`. In between, `refresh_modules` rereads the offer and passes it
 * to the parts, while `montrer_ecran` adjusts the commands to the tab in front. Requests for
 * screens pass through `navigate`. The parts share one `Parties` object, whose menus are missing
 * until the first `refresh_modules`.
 */
#include "ui/accueil/main_frame.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "modules/droits_model.h"
#include "modules/societe_model.h"
#include "services/droits/rbac.h"
#include "ui/accueil/barre_outils.h"
#include "ui/accueil/changement_base.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/menu_principal.h"
#include "ui/accueil/nav_panel.h"
#include "ui/accueil/page_sans_base.h"
#include "ui/accueil/recherche_maj.h"
#include "ui/accueil/veille.h"
#include "ui/assistant/hote_assistant.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/outils/application.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/outils/lecture.h"
#include "ui/outils/modale.h"
#include "ui/outils/toast.h"
#include "utils/journal.h"

#include <wx/dcbuffer.h>

using ui::C;

namespace {

constexpr const char* NOM = "ui.accueil.main_frame";
constexpr int LARGEUR_AVEC_NAV = 1100;  // on a narrower screen the sidebar begins closed

/// Its texts begin at one place in their field and stand on one line, whatever other font a sign in them comes from.
class BarreEtat : public ui::AEchelle<wxStatusBar> {
public:
    explicit BarreEtat(wxWindow* parent) : AEchelle(parent, wxID_ANY, wxSTB_ELLIPSIZE_END) {
        // Negative widths are shares of what the fixed field leaves: with 600 pixels over, the
        // first three get 300, 200 and 100.
        const int largeurs[] = {-3, -2, -1, FromDIP(90)}, plats[] = {wxSB_FLAT, wxSB_FLAT, wxSB_FLAT, wxSB_FLAT};
        SetFieldsCount(4, largeurs);
        SetStatusStyles(4, plats);
        SetBackgroundColour(C::STATUS_BG);
        SetForegroundColour(C::STATUS_TEXT);
        SetFont(ui::font(10));
        SetMinHeight(FromDIP(22));
#ifdef __WXMSW__  // whose own has one colour for all texts
        // `wxAutoBufferedPaintDC` requires this style, and the handler then has to paint the
        // background itself.
        SetBackgroundStyle(wxBG_STYLE_PAINT);
        Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
            wxAutoBufferedPaintDC dc(this);
            dc.SetBackground(C::STATUS_BG);
            dc.Clear();
            dc.SetFont(GetFont());
            dc.SetTextForeground(C::STATUS_TEXT);
            for (int i = 0; i < GetFieldsCount(); ++i)
                if (wxRect champ; GetFieldRect(i, champ)) ecrire(dc, champ, i);
        });
#endif
    }

private:
#ifdef __WXGTK__
    // The same drawing as in the Windows handler, reached here through the bar's own hook for each
    // field.
    void DrawFieldText(wxDC& dc, const wxRect& champ, int i, int) override { ecrire(dc, champ, i); }
#endif
    void ecrire(wxDC& dc, const wxRect& champ, int i) const {
        const int marge = FromDIP(ui::ECART);
        // Texts are set with leading spaces; they are cut off here and `marge` indents instead.
        // The ellipsis is computed on the width that remains.
        const wxString texte =
            wxControl::Ellipsize(GetStatusText(i).Trim(false), dc, wxELLIPSIZE_END, champ.width - marge, wxELLIPSIZE_FLAGS_NONE);
        // Distance from the top of the text to its baseline. If "X" gives 12 and a text with a
        // sign from another font gives 15, that text is drawn 3 pixels higher and both stand on
        // one line.
        const auto base = [&](const wxString& t) {
            int l = 0, h = 0, sous = 0;
            dc.GetTextExtent(t, &l, &h, &sous);
            return h - sous;
        };
        dc.DrawText(texte, champ.x + marge, champ.y + (champ.height - dc.GetCharHeight()) / 2 + base(L"X") - base(texte));
    }
};

}  // namespace

// The widgets are plain pointers, since their parent windows delete them. `prefs` is a reference,
// so the caller's object has to outlive the window.
struct MainFrame::Parties {
    BaseRejointe db;
    UserPrefs& prefs;
    Offre offre;
    MenuPrincipal* menus = nullptr;
    BarreOutils* barre = nullptr;
    ui::SplitterWindow* separation = nullptr;
    NavPanel* nav = nullptr;
    ContentNotebook* notebook = nullptr;
    // In pixels: the sash position when the sidebar was last closed, used to reopen it at the same
    // width.
    int largeur_nav = 0;
    ui::Lecture relecture = {};  // of the offer
    std::unique_ptr<Veille> veille = {};
    std::unique_ptr<RechercheMaj> recherche_maj = {};
    std::unique_ptr<HoteAssistant> assistant = {};
};

// The base received is set aside and adopted only at the end, because `adopter_base` works on the
// parts built here. The parameter hides the method `db()`, which is why that one is called through
// `this`.
MainFrame::MainFrame(BaseRejointe db, UserPrefs& prefs)
    : FenetrePrincipale(nullptr, "Vernalis — Gestion Commerciale & Comptable"),
      parties_(new Parties{.db = nullptr, .prefs = prefs, .offre = Offre(nullptr)}) {
    Parties& p = *parties_;
    const auto ouvrir = [this](std::string_view id) { navigate(id); };
    p.barre = new BarreOutils(this, ouvrir);
    p.separation = new ui::SplitterWindow(this);
    p.separation->SetBackgroundColour(C::BG);
    p.separation->SetMinimumPaneSize(FromDIP(NavPanel::LARGEUR));
    p.nav = new NavPanel(p.separation, prefs, ouvrir);
    p.notebook = new ContentNotebook(p.separation);
    p.notebook->set_fond([ici = p.notebook, ouvrir] { return new PageSansBase(ici, ouvrir); });
    p.notebook->on_change([this] { montrer_ecran(); });
    p.largeur_nav = FromDIP(NavPanel::LARGEUR);
    const wxSize place = ecran::zone_pour(this).GetSize();
    // A saved choice wins over the width of the screen. Without one, at normal scale, 1024 pixels
    // start with the sidebar closed and 1920 with it open.
    if (prefs.window_sidebar.value_or(place.x >= FromDIP(LARGEUR_AVEC_NAV))) {
        p.separation->SplitVertically(p.nav, p.notebook, p.largeur_nav);
    } else {
        p.nav->Hide();
        p.separation->Initialize(p.notebook);
    }

    auto* corps = new wxBoxSizer(wxHORIZONTAL);
    corps->Add(p.separation, 1, wxEXPAND);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(p.barre, 0, wxEXPAND);
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(corps, 1, wxEXPAND);
    SetSizer(pile);

    // Takes the sizer it will share with the splitter, and must exist before the base is adopted,
    // as `refresh_modules` calls `servir` on it.
    p.assistant = std::make_unique<HoteAssistant>(*this, corps, [this] { renommer_bascules(); });

    SetStatusBar(new BarreEtat(this));
    mettre_au_repos(en_wx("  ● " + tr("Prêt")));

    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& e) {
        // Once the till agrees, or the close can't be vetoed, the assistant's state is kept before
        // `quitter_base` takes its base away.
        if (!point_de_vente::fermer() && e.CanVeto()) {
            e.Veto();
            return;
        }
        action("Fermeture du logiciel");
        parties_->assistant->retenir();
        Hide();  // a silent server is waited for
        quitter_base();
        Destroy();
    });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        // Ctrl+Tab goes one tab forward, Ctrl+Shift+Tab one back. Other keys are skipped so that
        // they reach the control with the focus.
        if (e.GetKeyCode() == WXK_TAB && e.GetModifiers() & wxMOD_CONTROL)
            parties_->notebook->tourner(e.ShiftDown() ? -1 : 1);
        else
            e.Skip();
    });
    wxSize minimum = FromDIP(wxSize(900, 520));
    // Cuts the minimum down to the work area: on one 800 pixels wide the window may shrink to 800
    // instead of 900.
    minimum.DecTo(place);
    SetMinSize(minimum);
    // The size that the window takes when it is restored, since it opens maximised.
    SetSize(FromDIP(wxSize(1024, 640)));
    Centre();
    Maximize();
    if (db) {
        adopter_base(std::move(db));
    } else {
        p.notebook->changer_base(nullptr);
        refresh_modules();
        flash("Aucune base ouverte — Fichier ▸ Nouveau ou Ouvrir", false);
    }
    p.veille = std::make_unique<VeilleAccueil>(*this);
    // Receives a function rather than a pointer, because the base can be replaced or closed while
    // the search object lives on.
    p.recherche_maj = std::make_unique<RechercheMaj>(*this, [this] { return this->db(); });
}

MainFrame::~MainFrame() {
    // Covers a window destroyed without a close event. After one, this is a second pass over a
    // base already gone, so `quitter_base` has to bear being repeated.
    quitter_base();
}

DatabaseWorker* MainFrame::db() const {
    return parties_->db.get();
}
ContentNotebook& MainFrame::notebook() const {
    return *parties_->notebook;
}
wxRect MainFrame::place_des_avis() const {
    return notebook().GetScreenRect();
}

HoteAssistant& MainFrame::assistant() const {
    return *parties_->assistant;
}
wxWindow* MainFrame::ecran() const {
    return parties_->notebook->get_current_panel();
}
void MainFrame::relire(const std::vector<std::string_view>& ecrans) {
    // The set removes duplicates: asked for "clients" and "stock" with "clients" in front, it
    // refreshes two screens, not three.
    std::set<std::string> tous(ecrans.begin(), ecrans.end());
    tous.insert(parties_->notebook->get_current_id());
    for (const auto& id : tous) parties_->notebook->refresh_panel(id);
}
UserPrefs& MainFrame::prefs() const {
    return parties_->prefs;
}
const Offre& MainFrame::offre() const {
    return parties_->offre;
}

bool MainFrame::remplacer_base(const std::function<void()>& remplacer) {
    return changement_base::remplacer(*this, remplacer);
}
void MainFrame::rouvrir_base(const Connexion& connexion) {
    changement_base::rouvrir(*this, connexion);
}

void MainFrame::navigate(std::string_view panel_id) {
    const auto* entree = catalogue_navigation::trouver(panel_id);
    // The entry stands for another one: that one is opened first, then its list is asked to
    // propose a creation if the entry is of the CREATION group.
    if (entree && !entree->ouvre.empty()) {
        navigate(entree->ouvre);
        auto* liste = dynamic_cast<AvecCreation*>(ecran());
        if (liste && entree->barre.groupe == "CREATION") liste->proposer_creation();
        return;
    }
    // "doc_" followed by a type's code leads to that type's own screen. Types come from the offer,
    // so one missing from it falls through to the tests below.
    for (const auto& type : parties_->offre.types())
        if (panel_id == "doc_" + type.code) return navigate(std::string(type.panel_id));
    // Commands are executed; screens, and identifiers unknown to the catalogue, go to the
    // notebook.
    if (entree && entree->nature != catalogue_navigation::Nature::ECRAN)
        commandes_fenetre::executer(*this, *entree);
    else
        parties_->notebook->open_panel(panel_id);
}

void MainFrame::navigate_lots(std::string_view statut_peremption) {
    navigate("lots");
    // If the screen was refused there is no panel, the cast gives null and the filter is dropped.
    if (auto* lots = dynamic_cast<AvecFiltre*>(parties_->notebook->get_panel("lots")))
        lots->set_filtre_initial(statut_peremption);
}

/// What goes with the screen in front.
void MainFrame::montrer_ecran() {
    Parties& p = *parties_;
    wxWindow* ecran = p.notebook->get_current_panel();
    const auto* imprimable = dynamic_cast<Imprimable*>(ecran);
    // A screen that throws when asked counts as not printable, so the rest of the bar is still
    // brought up to date.
    const bool imprime = imprimable && sans_echec(NOM, false, [&] { return imprimable->peut_imprimer(); });
    auto* colonnes = dynamic_cast<AvecColonnes*>(ecran);
    // The toolbar and the menu change together. The notebook can report a change before the first
    // menus are made, hence the test.
    const auto activer = [&](std::string_view id, bool actif) {
        p.barre->activer(id, actif);
        if (p.menus) p.menus->activer(id, actif);
    };
    activer("imprimer", imprime);
    activer("personnaliser_colonnes", colonnes && colonnes->get_customizable_list());
    activer("fermer_onglet", p.notebook->peut_fermer());
    p.nav->set_active(p.notebook->get_current_id());
    // Field 1 shows the title of the screen, or the current year when no tab is open. Field 2
    // belongs to the user's name.
    SetStatusText(en_wx("  " + (ecran ? tr_libelle(p.notebook->get_current_title())
                                      : tr("Exercice {annee}", {{"annee", Date::aujourdhui().annee}}))),
                  1);
}

/// An entry without a word of help leaves the status bar as it is.
void MainFrame::DoGiveHelp(const wxString& aide, bool montrer) {
    Frame::DoGiveHelp(aide, montrer && !aide.empty());
}

void MainFrame::flash(std::string_view message, bool ok) {
    ui::flash_status(this, message, ok);
}

void MainFrame::refaire_menus() {
    // The new menus take the place of the old before those are destroyed, so `parties_->menus`
    // never points to a deleted bar.
    auto* anciens = std::exchange(parties_->menus, new MenuPrincipal(*this));
    SetMenuBar(parties_->menus);
    ui::orienter(parties_->menus);
    ui::tenir_dans_l_ecran(parties_->menus);
    parties_->menus->fermer_sans_base();
    if (anciens) ui::detruire(anciens);  // one of its entries may be what called
}

void MainFrame::retraduire() {
    Frame::retraduire();
    // Before the first `refresh_modules` there is nothing to rebuild, and the menus will be
    // created in the language then in force.
    if (!parties_->menus) return;
    refaire_menus();
    renommer_bascules();
    montrer_ecran();
}

void MainFrame::refresh_modules() {
    Parties& p = *parties_;
    p.offre = Offre(p.db.get());
    std::set<std::string> fermes = p.offre.fermes();
    // The financial reports depend on invoicing, so they are closed with that module even if the
    // offer doesn't list them as closed.
    if (!p.offre.module(Module::FACTURATION)) fermes.insert("rapports_finances");
    // An offer that could not be read closes nothing: its emptiness would otherwise take away
    // every tab over a passing failure.
    if (p.offre.lue())
        p.notebook->fermer_panels([&](std::string_view id) { return fermes.contains(std::string(id)) || !p.offre.contient(id); });

    // New menus begin without ticks or disabled entries, so `renommer_bascules` and
    // `montrer_ecran` have to run after this.
    refaire_menus();
    ui::remesurer(this);
    p.nav->montrer(p.offre);
    p.barre->montrer(p.offre, p.prefs);
    renommer_bascules();
    SetStatusText(en_wx("  " + droits_model::nom_complet(rbac().user())), 2);
    // No base, a failed read and an empty company name all give an empty string, and the bar then
    // says "Prêt".
    const std::string societe = sans_echec(
        NOM, std::string(), [&] { return p.db ? societe_model::parametres(*p.db).texte("raison_sociale") : std::string(); });
    mettre_au_repos(en_wx("  " + (societe.empty() ? "● " + tr("Prêt") : societe)));
    p.nav->Enable(db());
    p.barre->Enable(db());
    p.barre->Refresh();  // on Windows a button doesn't hear that it is on again with its bar
    p.assistant->servir(p.db.get());
    p.notebook->refresh_panel("dashboard");
    montrer_ecran();
}

void MainFrame::suivre_offre() {
    Parties& p = *parties_;
    // One function builds an offer from the base and the other judges it. The base is
    // dereferenced, so one must be open.
    p.relecture.demander(
        *p.db, [](DatabaseWorker& db) { return Offre(&db); },
        [this, &p](const Offre& offre) {
            // A result is dropped if it was not read, changes nothing or arrives during a modal
            // window. `p.offre` is left alone, so the next call finds the same difference again.
            if (!offre.lue() || offre.contenu() == p.offre.contenu() || ui::une_modale()) return;
            refresh_modules();
            flash("Vos accès ont changé.");
        });
}

void MainFrame::basculer_barre_laterale() {
    Parties& p = *parties_;
    if (p.separation->IsSplit()) {
        // Read before `Unsplit`, as there is no sash afterwards.
        p.largeur_nav = p.separation->GetSashPosition();
        p.separation->Unsplit(p.nav);
    } else {
        // `Unsplit` hid the sidebar, and so did the constructor if it began closed.
        p.nav->Show();
        p.separation->SplitVertically(p.nav, p.notebook, p.largeur_nav);
        p.separation->Refresh();  // on Windows the screen that makes room takes along what was drawn over it
    }
    renommer_bascules();
    p.prefs.window_sidebar = p.separation->IsSplit();
    p.prefs.retenir();
}

void MainFrame::rechercher_maj(bool silencieuse) {
    parties_->recherche_maj->lancer(silencieuse);
}
void MainFrame::rechercher_maj_au_calme() {
    parties_->recherche_maj->lancer_au_calme();
}

void MainFrame::renommer_bascules() {
    const Parties& p = *parties_;
    const bool visible = p.assistant->visible(), flottant = p.assistant->flottant();
    p.barre->renommer("toggle_sidebar", p.separation->IsSplit() ? "◀ Nav" : "▶ Nav");
    // The arrow points right only for a docked assistant that can be folded away; a floating one
    // reads like a hidden one here, and the two ticks in the menu tell them apart.
    p.barre->renommer("toggle_assistant", visible && !flottant ? "Assistant ▶" : "◀ Assistant");
    if (!p.menus) return;
    p.menus->cocher("assistant_visible", visible);
    p.menus->cocher("assistant_flottant", flottant);
}

/// The screens go before the base that they read, and the notices with them.
void MainFrame::quitter_base() {
    // An offer still being read is forgotten first, so that its answer doesn't arrive for a base
    // that is gone.
    parties_->relecture.oublier();
    ui::close_all();
    parties_->assistant->servir(nullptr);
    parties_->notebook->changer_base(nullptr);
    parties_->db.reset();
}

bool MainFrame::liberer_base() {
    // A refusal by the till leaves everything as it was, and the caller must not touch the base.
    if (!point_de_vente::fermer()) return false;
    quitter_base();
    // The user goes before the refresh, which reads `rbac()` for the name in the status bar.
    rbac().clear();
    refresh_modules();
    return true;
}

// Needs a base that is not null, as its parameters are read below. The former one is released
// before the new one takes its place.
void MainFrame::adopter_base(BaseRejointe db) {
    quitter_base();
    parties_->db = std::move(db);
    accueillir_utilisateur();
    const std::string base = parties_->db->conn_params().texte("database");
    // A path such as "/data/shop.db" is announced as "shop.db", and a plain name stays as it is.
    // With an empty one the message is general and the log gets "?".
    const std::string nom = fichiers::en_texte(fichiers::en_chemin(base).filename());
    flash(nom.empty() ? tr("Base ouverte") : tr("Base : {label}", {{"label", nom}}));
    action("Base ouverte : %s", {base.empty() ? "?" : base});
}

void MainFrame::accueillir_utilisateur() {
    Parties& p = *parties_;
    ui::close_all();  // they may quote what somebody wrote to the former one
    // The notebook changes base before `refresh_modules`, which refreshes its dashboard, and
    // `navigate` comes last because it relies on the offer just read.
    p.notebook->changer_base(p.db.get());
    refresh_modules();
    navigate("dashboard");
}
