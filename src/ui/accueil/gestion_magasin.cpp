/*
 * Runs the shop's office window: a banner, a column of buttons and tabs on the left, and a
 * notebook of screens beside it. A click in the column or a request from a screen goes through
 * `navigate`, which opens a tab, the till or a dialog; the notebook then reports its change to
 * `suivre`, which moves the highlight. `ecrans_` and the bar share their indexes, so they are
 * filled together. On closing, the till is asked first, then the screens leave the base, and the
 * caller's action runs after that.
 */
#include "ui/accueil/gestion_magasin.h"

#include "config/catalogue_navigation.h"
#include "config/produit.h"
#include "config/version.h"
#include "modules/droits_model.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "ui/accueil/a_propos.h"
#include "ui/accueil/content_notebook.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/droits/auth_dialog.h"
#include "ui/outils/application.h"
#include "ui/outils/ecran.h"
#include "ui/outils/modale.h"
#include "ui/outils/onglets.h"
#include "ui/parametres/assistant_dialog.h"
#include "ui/parametres/params_dialog.h"
#include "utils/journal.h"
#include "utils/langues.h"

using ui::C;

static constexpr const char* CALDOR = "Caldor";

namespace gestion_magasin {

static constexpr Ecran ECRANS[] = {
    {"stock", a_traduire("Articles")},
    {"familles", a_traduire("Familles d'articles")},
    {"clients", a_traduire("Clients")},
    {"tickets_pos", a_traduire("Tickets de caisse")},
    {"caisse", a_traduire("Sessions de caisse")},
    {"mouvements", a_traduire("Mouvements de stock")},
    {"inventaire", a_traduire("Inventaire")},
};

// The table's order is kept, and it becomes the order of the tabs. A screen needs both an open
// module and the user's right to go there.
std::vector<Ecran> ecrans_permis(DatabaseWorker& db) {
    // When the closed modules can't be read, the set is empty: no screen is withheld for its
    // module, but the rights still filter.
    const auto fermes =
        sans_echec("ui.accueil.gestion_magasin", std::set<std::string>(), [&] { return modules_optionnels::panels_fermes(db); });
    std::vector<Ecran> permis;
    for (const Ecran& ecran : ECRANS)
        if (!fermes.contains(ecran.id) && peut_naviguer(ecran.id)) permis.push_back(ecran);
    return permis;
}

}  // namespace gestion_magasin

GestionMagasin::GestionMagasin(DatabaseWorker& db, ui::Action a_la_fermeture)
    : Frame(nullptr, produit::actuel().nom + " — " + tr("Gestion du magasin")),
      db_(db),
      a_la_fermeture_(std::move(a_la_fermeture)) {
    // Made before the column; the column in turn has to exist before `on_change` is bound below,
    // because `suivre` uses `barre_`.
    contenu_ = new ContentNotebook(this);
    auto* milieu = new wxBoxSizer(wxHORIZONTAL);
    milieu->Add(creer_colonne(), 0, wxEXPAND);
    milieu->Add(contenu_, 1, wxEXPAND);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(creer_bandeau(), 0, wxEXPAND);
    pile->Add(milieu, 1, wxEXPAND);
    SetSizer(pile);
    SetSize(FromDIP(wxSize(1180, 760)));
    Centre();
    if (!ecran::zone_pour(this).Contains(wxRect(GetSize()))) Maximize();
    // The hook sees keys before the control that has the focus, so F9 works from any screen.
    // `Skip` passes the other keys on; without it nothing could be typed.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_F9)
            ouvrir_caisse();
        else
            e.Skip();
    });
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& e) { fermer(e); });
    contenu_->on_change([this] { suivre(); });
    // The notebook gets its base before the first screen is opened on it.
    contenu_->changer_base(&db_);
    contenu_->open_panel("dashboard");
    caisse_->SetFocus();
}

// With no screen in front, or one that offers no help of its own, the cast gives null and the help
// falls back on the day at the till.
const char* GestionMagasin::help_id() const {
    const auto* ecran = dynamic_cast<const AvecAide*>(contenu_->get_current_panel());
    return ecran ? ecran->help_id() : "journee-caisse";
}

wxWindow* GestionMagasin::creer_bandeau() {
    auto* bandeau = new ui::Panel(this);
    ui::entete_charte(bandeau);
    bandeau->SetMinSize(FromDIP(wxSize(-1, 52)));
    auto* qui = new ui::StaticText(bandeau, "", ui::font(10), C::TEXT2);
    qui->SetLabelText(droits_model::nom_complet(rbac().user()));
    auto* nom = new ui::StaticText(bandeau, "", ui::black(15));
    nom->SetLabelText(produit::actuel().nom);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(nom, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::MARGE));
    rangee->Add(qui, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::MARGE));
    bandeau->SetSizer(rangee);
    return bandeau;
}

wxWindow* GestionMagasin::creer_colonne() {
    auto* colonne = new ui::Panel(this);
    colonne->SetMinSize(FromDIP(wxSize(230, -1)));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // Captures `pile` by reference and stacks in the order of the calls. The sides leave out the
    // bottom unless told otherwise, so that gaps between buttons don't add up.
    const auto poser = [&](ui::Button* bouton, int hauteur, int marge, int cotes = wxLEFT | wxRIGHT | wxTOP) {
        bouton->SetMinSize(FromDIP(wxSize(-1, hauteur)));
        pile->Add(bouton, 0, wxEXPAND | cotes, FromDIP(marge));
    };
    caisse_ =
        new ui::Button(colonne, "Ouvrir la caisse   (F9)", {.action = [this] { ouvrir_caisse(); }, .habit = ui::Habit::PRIMAIRE});
    poser(caisse_, 48, 10, wxALL);
    // The dashboard takes index 0 whatever the rights. If only "stock" and "clients" are
    // permitted, the list is dashboard, stock, clients, and tab 2 opens "clients".
    ecrans_ = {{"dashboard", a_traduire("Tableau de bord")}};
    std::ranges::copy(gestion_magasin::ecrans_permis(db_), std::back_inserter(ecrans_));
    std::vector<ui::VerticalTabBar::Onglet> onglets;
    for (const auto& ecran : ecrans_) onglets.push_back({ecran.libelle});
    barre_ = new ui::VerticalTabBar(colonne, onglets);
    // The handler reads `ecrans_` when the tab is clicked, so the list must keep the order given
    // to the bar.
    barre_->on_change([this](int i) { navigate(ecrans_[static_cast<std::size_t>(i)].id); });
    pile->Add(barre_, 1, wxEXPAND);
    // The rights are read once, when the column is built. `parametrer` tests them again, as it can
    // also be reached through `navigate`.
    if (peut_ouvrir_parametres()) poser(new ui::Button(colonne, "Paramètres...", [this] { parametrer(); }), 32, 10);
    if (rbac().is_admin())
        poser(new ui::Button(colonne, "Utilisateurs et droits...", [this] { AuthDialog(this, db_).ShowModal(); }), 32, 10);
    poser(new ui::Button(colonne, "Quitter", [this] { Close(); }), 32, 10);
    auto* version =
        new ui::Button(colonne, tr("{produit} {version}", {{"produit", produit::actuel().nom}, {"version", APP_VERSION}}),
                       {.action = [this] { montrer_a_propos(this, &db_); }, .habit = ui::Habit::DISCRET});
    poser(version, 28, 10, wxLEFT | wxRIGHT | wxBOTTOM);
    colonne->SetSizer(pile);
    return colonne;
}

// "pos" and "parametres" are accepted by name because `navigate` handles them itself. Other
// identifiers must be in the catalogue as a screen: a command there, or an unknown one, gives
// false.
bool GestionMagasin::propose(std::string_view panel_id) const {
    const auto* entree = catalogue_navigation::trouver(panel_id);
    return panel_id == "pos" || panel_id == "parametres" || (entree && entree->nature == catalogue_navigation::Nature::ECRAN);
}

// While a modal window is open nothing is closed, since it may belong to one of these screens.
// Nothing is remembered either: a later call has to do it.
void GestionMagasin::suivre_droits() {
    if (!ui::une_modale()) contenu_->fermer_panels([](std::string_view id) { return !peut_naviguer(id); });
}

/// The column shows the screen in front, or none of its own when another screen has opened that one.
void GestionMagasin::suivre() {
    // With "dashboard" in front the index is 0; an identifier absent from `ecrans_` gives -1,
    // which clears the highlight.
    const auto courant = std::ranges::find_if(ecrans_, [id = contenu_->get_current_id()](const auto& e) { return e.id == id; });
    barre_->set_active(courant == ecrans_.end() ? -1 : static_cast<int>(courant - ecrans_.begin()));
}

void GestionMagasin::navigate(std::string_view panel_id) {
    // A screen that throws while opening ends in a message, and control still reaches `suivre`.
    // "pos" and "parametres" open no tab, so there too the highlight returns to the screen in
    // front.
    try {
        if (panel_id == "pos")
            ouvrir_caisse();
        else if (panel_id == "parametres")
            parametrer();
        else if (panel_id == "assistant_config")
            AssistantDialog(this, db_).ShowModal(), rafraichir();
        else
            contenu_->open_panel(panel_id);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), CALDOR, wxOK | wxICON_WARNING, this);
    }
    suivre();  // it may have been refused
}

void GestionMagasin::ouvrir_caisse() {
    // Tested here rather than on the button, because F9 and `navigate` lead here as well.
    if (!rbac().can("tickets_pos", "CREATE")) {
        ui::messageBox("Vous n'avez pas le droit de vendre au point de vente.", CALDOR, wxOK | wxICON_WARNING, this);
        return;
    }
    try {
        // The till receives `rafraichir` as its callback, so that the screens listed in
        // `point_de_vente::ECRANS` can show what was sold. A business refusal is shown as a
        // warning, other failures as an error.
        point_de_vente::ouvrir(this, db_, [this] { rafraichir(); });
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), CALDOR, wxOK | wxICON_WARNING, this);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), CALDOR, wxOK | wxICON_ERROR, this);
    }
}

void GestionMagasin::rafraichir() {
    for (const char* ecran : point_de_vente::ECRANS) contenu_->refresh_panel(ecran);
    caisse_->SetFocus();
}

void GestionMagasin::parametrer() {
    if (!peut_ouvrir_parametres()) {
        ui::messageBox("Vous n'avez pas les droits nécessaires pour accéder aux paramètres.", "Accès refusé",
                       wxOK | wxICON_WARNING, this);
        return;
    }
    ParamsDialog(this, db_).ShowModal();
}

void GestionMagasin::fermer(wxCloseEvent& e) {
    // A till that refuses to close keeps the office open. When the close can't be vetoed, as at
    // the end of a system session, the window goes on regardless.
    if (!point_de_vente::fermer() && e.CanVeto()) {
        e.Veto();
        return;
    }
    Hide();
    // The screens let go of the base before the callback, which may then dispose of it.
    contenu_->changer_base(nullptr);
    // A failure of the callback is contained, so `Destroy` is reached in any case; the event is
    // not skipped, and nothing else would delete the window.
    if (a_la_fermeture_) sans_echec("ui.accueil.gestion_magasin", a_la_fermeture_);
    Destroy();
}
