/*
 * Starts the shop program on a shared base and picks its first window by the rights of whoever
 * logged in: the office or the till. ouvrir_espace() takes ownership of the base, then opens one
 * of the two or explains its refusal. accompagner() attaches to that window the watch and the
 * search for updates, which both reach the base through this object. quitter() undoes it all in
 * the reverse direction, after the window closes or when none could open.
 */
#include "ui/accueil/caldor_app.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "db/acte_libre.h"
#include "db/configuration.h"
#include "modules/societe_model.h"
#include "services/caisse/catalogue_pos.h"
#include "services/donnees/planificateur.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/gestion_magasin.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/outils/cartes.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

void refuser(std::string_view message) {
    ui::messageBox(message, "Caldor", wxOK | wxICON_WARNING);
}

// Keeps references to the window and the base, so it must be destroyed before either: quitter()
// drops it ahead of the base.
class VeilleCaisse : public Veille {
public:
    VeilleCaisse(ui::Frame& fenetre, DatabaseWorker& db) : Veille(fenetre), fenetre_(fenetre), db_(db) {}

private:
    DatabaseWorker* base() const override { return &db_; }
    std::string ecran() const override { return a_traduire("Point de vente (Caldor)"); }
    void ouvrir_messages(const std::string& login) override { ouvrir_messagerie(&fenetre_, db_, login); }
    void a_lu() override {
        // The window may also be the till, for which the cast gives null and nothing is done.
        if (auto* gestion = dynamic_cast<GestionMagasin*>(&fenetre_)) gestion->suivre_droits();
    }

    ui::Frame& fenetre_;
    DatabaseWorker& db_;
};

}  // namespace

std::unique_ptr<DatabaseWorker> CaldorApp::ouvrir_base_configuree() {
    if (!std::filesystem::exists(chemin_db_config())) {
        // Without one, the start asks: the shop may have its base on another station.
        const auto chemin = user_data_path("data/caldor.db");
        // With no configuration yet, an existing local base is written down as the one to use, and
        // the inherited opening below then finds it. An existing configuration is left untouched.
        if (std::filesystem::exists(chemin)) ecrire_db_config({Moteur::SQLITE, {{"database", fichiers::en_texte(chemin)}}});
    }
    return VernalisApp::ouvrir_base_configuree();
}

bool CaldorApp::ouvrir_sans_base() {
    refuser(
        tr("Caldor vend sur une base Vernalis : aucune base n'est ouverte.\nRelancez Caldor et ouvrez, ou créez, la base du "
           "magasin."));
    return false;
}

bool CaldorApp::ouvrir_espace(BaseRejointe base) {
    // Comes first, as all the steps below work on base_.
    base_ = std::move(base);
    // The till sells here: Vernalis on the same base, and the assistant, show it too.
    sans_echec("ui.accueil.caldor_app", [&] {
        const ActeLibre acte;
        BaseModel options = societe_model::options(*base_);
        // Written only when it is off, and for this column alone. A failure here does not stop the
        // opening, thanks to sans_echec().
        if (!options["module_pos_actif"].vrai())
            std::ignore = options.mettre("module_pos_actif", 1).save_columns({"module_pos_actif"});
    });
    bool ouvert = false;
    // The order matters: a closed module stops everyone, administrators included. Then whoever may
    // see an office screen gets the office, even with the right to sell, and only the others are
    // tested for that right.
    if (const std::string motif = modules_optionnels::motif_module_ferme(*base_, Module::POS); !motif.empty())
        refuser(motif);
    else if (rbac().is_admin() || !gestion_magasin::ecrans_permis(*base_).empty())
        ouvert = ouvrir_gestion();
    else if (!rbac().can("tickets_pos", "CREATE"))
        refuser(tr("{login} n'a pas le droit de vendre au point de vente. Un administrateur peut le lui donner.",
                   {{"login", rbac().current_login()}}) +
                " " + tr("Il se connecte ici, puis « Utilisateurs et droits... »."));
    else
        ouvert = ouvrir_caisse();
    // Gives the base back when no window has opened whose closing would do it.
    if (!ouvert) quitter();
    return ouvert;
}

// Builds the office without showing it, and with no closing callback.
void CaldorApp::composer_espace(BaseRejointe base) {
    base_ = std::move(base);
    new GestionMagasin(*base_, {});
}

// Needs base_ to be set, and is called once per opened window.
void CaldorApp::accompagner(ui::Frame& fenetre) {
    veille_ = std::make_unique<VeilleCaisse>(fenetre, *base_);
    recherche_maj_ = std::make_unique<RechercheMaj>(fenetre, [this] { return base_.get(); });
    recherche_maj_->lancer_au_calme();
}

bool CaldorApp::ouvrir_gestion() {
    auto* gestion = new GestionMagasin(*base_, [this] { quitter(); });
    accompagner(*gestion);
    gestion->Show();
    SetTopWindow(gestion);
    // A new shop has nothing to sell yet: its first page says where to begin.
    if (rbac().can("tickets_pos", "CREATE") && catalogue_pos::vend(*base_))
        gestion->CallAfter([gestion] { gestion->ouvrir_caisse(); });
    action("Caldor : gestion ouverte");
    return true;
}

bool CaldorApp::ouvrir_caisse() {
    PointDeVenteFrame* caisse = nullptr;
    try {
        caisse = point_de_vente::ouvrir(nullptr, *base_, [this] { quitter(); });
    } catch (const ErreurMetier& e) {
        refuser(e.what());
    }
    // Covers both a refusal reported above and an opening that returned no window.
    if (!caisse) return false;
    SetTopWindow(caisse);
    accompagner(*caisse);
    demarrage::etape("caisse ouverte");
    action("Caldor : caisse ouverte");
    return true;
}

void CaldorApp::quitter() {
    if (!base_) return;
    action("Fermeture de Caldor");
    // The helpers and the scheduler stop before the base goes, since they may still use it.
    recherche_maj_.reset();
    veille_.reset();
    planificateur().arreter();
    base_.reset();
}
