#include "ui/caisse/caisses.h"

#include "config/produit.h"
#include "modules/droits_model.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/caisse/journal_caisse_dialog.h"
#include "ui/caisse/liste_caissiers.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/formulaire.h"
#include "utils/langues.h"

using namespace fiche;

static const FicheDef FICHE_CAISSE = {
    .modele = CAISSES,
    .nouveau = "Nouvelle caisse",
    .existant = "Modifier la caisse",
    .help_id = "caisse-session",
    .champs =
        {
            onglet("Caisse"),
            {"code", sur(4), indice("ex : CAI-01")},
            {"libelle", sur(8), indice("ex : Caisse principale")},
            {"depot_code", sur(12), aucun("(Aucun)")},
            {"est_actif", initial(1), sur(6)},
            {"est_par_defaut", sur(6)},
            {"notes", indice("Informations complémentaires…")},
            onglet("Caissiers", "caissiers"),
        },
    .lignes{{"Caissiers", UTILISATEURS_CAISSES, "caisse_id"}},
};

namespace {

class FicheCaisse : public FicheDialog {
public:
    FicheCaisse(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
        : FicheDialog(parent, db, FICHE_CAISSE, cle, std::move(parcours)) {}

protected:
    wxWindow* creer_page(std::string_view, wxWindow* parent) override {
        page_ = new ui::Panel(parent);
        page_->SetSizer(new wxBoxSizer(wxVERTICAL));
        fiche_changee();
        return page_;
    }

    /// The cashiers of the register that is shown.
    void fiche_changee() override {
        if (!page_) return;
        page_->GetSizer()->Clear(true);
        auto* aide = new ui::StaticText(page_,
                                        "Sont proposés les utilisateurs porteurs du rôle Caissier, et ceux déjà affectés depuis "
                                        "Paramètres ▸ Point de vente. Un administrateur peut opérer n'importe quelle caisse sans "
                                        "affectation.",
                                        ui::font(9), ui::C::TEXT2);
        aide->Wrap(FromDIP(500));
        std::vector<caissiers::Utilisateur> proposes;
        for (const Row& u : droits_model::utilisateurs_du_role(db(), "CAISSIER"))
            proposes.push_back({u.entier("id"), u.texte("login"), droits_model::nom_complet(u)});
        liste_ = new ListeCaissiers(page_, proposes, caissiers::de_la_caisse(db(), fiche().cle().entier()));
        liste_->Enable(caissiers::peut_affecter());
        page_->GetSizer()->Add(aide, 0, wxALL, FromDIP(ui::MARGE));
        page_->GetSizer()->Add(liste_, 1, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(ui::MARGE));
        if (!liste_->GetCount()) {
            auto* comment = new ui::StaticText(
                page_,
                produit::est_caldor()
                    ? "Aucun utilisateur ne porte le rôle Caissier. Attribuez ce rôle depuis Utilisateurs et droits."
                    : "Aucun utilisateur ne porte le rôle Caissier. Attribuez ce rôle depuis Fichier ▸ Autorisations.",
                ui::font(9), ui::C::TEXT2);
            comment->Wrap(FromDIP(500));
            page_->GetSizer()->Add(comment, 0, wxALL, FromDIP(ui::MARGE));
        }
        page_->Layout();
    }

    wxWindow* creer_bouton() override {
        if (!rbac().can("sessions_caisse", "VIEW")) return nullptr;
        journal_ = new ui::Button(this, "Imprimer le journal",
                                  [this] { JournalCaisseDialog(this, db(), fiche().cle().entier()).ShowModal(); });
        journal_->Show(!fiche().est_nouveau());
        return journal_;
    }

    bool parts_modifiees() const override { return liste_ && liste_->modifiee(); }
    void ecrire_parts(BaseModel& caisse) override {
        if (liste_ && (fiche().est_nouveau() || liste_->modifiee()))
            caissiers::affecter(db(), caisse.cle().entier(), liste_->coches());
    }

    bool confirmer_enregistrement(const Row& saisies) override {
        const auto actuelle = saisies.vrai("est_par_defaut") ? modeles::par_defaut(db(), CAISSES) : std::nullopt;
        if (!actuelle || actuelle->cle() == fiche().cle()) return true;
        const std::string nom = champ("libelle").valeur().texte();
        return ui::messageBox(
                   tr("« {actuelle} » est actuellement la caisse par défaut.\n\nVoulez-vous la remplacer par « {nouvelle} » ?",
                      {{"actuelle", actuelle->texte("libelle")},
                       {"nouvelle", nom.empty() ? champ("code").valeur().texte() : nom}}),
                   "Caisse par défaut", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
    }

private:
    ui::Panel* page_ = nullptr;
    ui::Button* journal_ = nullptr;
    ListeCaissiers* liste_ = nullptr;
};

}  // namespace

static const ListeDef LISTE_CAISSES = {
    .modele = CAISSES,
    .titre = "Caisses",
    .fiche = ouvrir_fiche<FicheCaisse>(),
    .colonnes = {{"code", 100},
                 {"libelle", 220},
                 {"depot_code", 160},
                 {"Active", "est_actif", 100, cellule::oui_non},
                 {"Défaut", "est_par_defaut", 90, cellule::oui_non}},
    .nouveau = "Nouvelle",
};

void gerer_les_caisses(wxWindow* parent, DatabaseWorker& db) {
    ui::Dialog dialogue(parent, "Gestion des caisses");
    dialogue.composer(new ui::Entete(&dialogue, "Gestion des caisses"), new ListePanel(&dialogue, db, LISTE_CAISSES),
                      {new ui::Button(&dialogue, "Fermer", {.id = wxID_CANCEL})});
    ecran::dimensionner(&dialogue, ui::a_l_echelle(dialogue, wxSize(760, 520)), {640, 420});
    dialogue.CentreOnParent();
    dialogue.ShowModal();
}

static const ecrans::Onglet ONGLET("Caisses", fabrique<LISTE_CAISSES>);
