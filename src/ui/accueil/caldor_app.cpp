#include "ui/accueil/caldor_app.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "db/configuration.h"
#include "migrations/bases.h"
#include "services/droits/rbac.h"
#include "services/parametres/modules_optionnels.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/veille.h"
#include "ui/outils/cartes.h"
#include "ui/postes/messagerie_panel.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

void refuser(std::string_view message) {
    ui::messageBox(message, "Caldor", wxOK | wxICON_WARNING);
}

/// The till has no screen for messages: they are read, and answered, in a window over it.
void ouvrir_messagerie(wxWindow* parent, DatabaseWorker& db, const std::string& login) {
    ui::Dialog fenetre(parent, "Messagerie");
    fenetre.SetBackgroundColour(ui::C::SURFACE);
    auto* messagerie = new MessageriePanel(&fenetre, db);
    messagerie->SetMinSize(fenetre.FromDIP(wxSize(760, 420)));
    fenetre.composer(nullptr, messagerie, {new ui::Button(&fenetre, "Fermer", {.id = wxID_CANCEL})});
    fenetre.CentreOnParent();
    messagerie->ouvrir_conversation(login);
    fenetre.ShowModal();
}

/// Stands where the till will be. The station leaves the base with it.
class FenetreCaisse : public ui::Frame {
public:
    explicit FenetreCaisse(BaseRejointe base) : Frame(nullptr, "Caldor"), base_(std::move(base)) {
        auto* page = new ui::PlaceholderPanel(this, "Point de vente", "La caisse arrive dans une prochaine version.");
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(page, 1, wxEXPAND);
        SetSizer(pile);
        SetSize(FromDIP(wxSize(1024, 640)));
        Maximize();
    }
    ~FenetreCaisse() override { action("Fermeture de Caldor"); }

private:
    class VeilleCaisse : public Veille {
    public:
        explicit VeilleCaisse(FenetreCaisse& caisse) : Veille(caisse), caisse_(caisse) {}

    private:
        DatabaseWorker* base() const override { return caisse_.base_.get(); }
        std::string ecran() const override { return a_traduire("Point de vente (Caldor)"); }
        void ouvrir_messages(const std::string& login) override { ouvrir_messagerie(&caisse_, *caisse_.base_, login); }

        FenetreCaisse& caisse_;
    };

    BaseRejointe base_;
    VeilleCaisse veille_{*this};
};

}  // namespace

std::unique_ptr<DatabaseWorker> CaldorApp::ouvrir_base_configuree() {
    if (!std::filesystem::exists(chemin_db_config())) {
        const auto chemin = user_data_path("data/caldor.db");
        const Connexion boutique{Moteur::SQLITE, {{"database", fichiers::en_texte(chemin)}}};
        const bool nouvelle = !std::filesystem::exists(chemin);
        if (nouvelle) creer_base(boutique);
        ecrire_db_config(boutique);
        if (nouvelle) action("Caldor : base du magasin créée (%s)", {fichiers::en_texte(chemin)});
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
    if (!modules_optionnels::module_ouvert(*base, Module::POS))
        return refuser(tr("Le point de vente n'est pas ouvert sur cette base.")), false;
    if (!rbac().is_admin() && !rbac().can("tickets_pos", "CREATE"))
        return refuser(tr("{login} n'a pas le droit de vendre au point de vente (Autorisations ▸ tickets_pos).",
                          {{"login", rbac().current_login()}})),
               false;
    (new FenetreCaisse(std::move(base)))->Show();
    demarrage::etape("caisse ouverte");
    action("Caldor : caisse ouverte");
    return true;
}
