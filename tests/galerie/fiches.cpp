// Record sheets, each a table: with pages or without, taller than the screen, and with a choice among thousands.

#include "galerie/galerie.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/widgets.h"

using namespace fiche;
using galerie::base;

const FicheDef galerie::FICHE_CLIENT = {
    .modele = CLIENTS,
    .nouveau = "Nouveau client",
    .champs =
        {
            onglet("Identification"),
            section("Identification"),
            {"Code client", "code", indice("ex : CLI-001")},
            {"Raison sociale / Nom", "raison_sociale", indice("Nom complet de la société ou du particulier")},
            {"Nom court / Alias", "nom_court", sur(6), indice("Abréviation affichée dans les listes")},
            {"Forme juridique", "forme_juridique", sur(6), indice("SARL, SA, GIE…")},
            {"Civilité", "civilite", sur(4), indice("M., Mme, Dr.")},
            {"Prénom", "prenom", sur(8), indice("Pour les personnes physiques")},
            section("Identification légale"),
            {"N° Contribuable / NIF", "numero_contribuable", sur(6), indice("Numéro fiscal")},
            {"N° RCCM", "numero_rccm", sur(6), indice("Registre du commerce")},
            {"N° CNSS", "numero_cnss", sur(6), indice("Sécurité sociale")},
            {"Date début relation", "date_debut_relation", sur(6)},
            section("Statut du compte"),
            {"Personne morale (société)", "est_personne_morale", sur(5), initial(1)},
            {"Compte actif", "est_actif", sur(3), initial(1)},
            {"Compte bloqué", "est_bloque"},
            {"Motif de blocage", "motif_blocage", indice("Laisser vide si non bloqué")},
            onglet("Contact"),
            section("Adresse postale"),
            {"Adresse ligne 1", "adresse_ligne1", sur(12), indice("Rue, avenue, boulevard…")},
            {"Adresse ligne 2", "adresse_ligne2", sur(12), indice("Complément d'adresse")},
            {"Quartier", "quartier", sur(6), indice("ex : Akanda")},
            {"Ville", "ville", sur(6), indice("ex : Libreville")},
            {"Code postal", "code_postal", sur(4), indice("0000")},
            {"Pays", "pays", sur(4), initial("Gabon")},
            {"Boîte postale", "boite_postale", sur(4), indice("B.P. …")},
            section("Téléphones & Email"),
            {"Téléphone principal", "telephone1", sur(6), indice("+241 …")},
            {"Téléphone secondaire", "telephone2", sur(6), indice("+241 …")},
            {"Email principal", "email", sur(6)},
            {"Site web", "site_web", sur(6)},
            onglet("Commercial"),
            section("Conditions commerciales"),
            {"Grille tarifaire", "tarif_code", aucun("(aucune)")},
            {"Remise globale (%)", "taux_remise_global", sur(3), sans_zero, indice("ex : 5")},
            {"Plafond de crédit (FCFA)", "plafond_credit", sur(3), montant, sans_zero, indice("ex : 5 000 000")},
            section("Modalités de paiement"),
            {"Mode de paiement habituel", "mode_paiement_code", aucun("(aucun)")},
            {"Délai paiement (jours)", "delai_paiement", sur(3), sans_zero, indice("ex : 30")},
            {"Encours actuel (FCFA)", "encours_actuel", sur(3), montant, affiche},
            section("Divers"),
            {"Notes internes", "notes", indice("Informations complémentaires, observations…")},
        },
    .largeur = 930,
    .onglets_a_gauche = true,
};

namespace {

const FicheDef FICHE_MODE = {
    .modele = MODES_PAIEMENT,
    .nouveau = "Nouveau Mode de paiement",
    .champs =
        {
            {"Code", "code", fige},
            {"Actif", "est_actif", initial(1)},
            {"Libellé", "libelle", fige},
            {"Type de paiement", "type_paiement"},
            {"Délai encaissement (jours)", "delai_encaissement"},
            {"Compte banque", "compte_banque"},
            {"Nom banque", "banque_nom"},
            {"Frais (%)", "frais_pourcentage", sur(3)},
            {"Frais fixe", "frais_fixe", montant, sur(3)},
        },
};

const FicheDef FICHE_PROJET = {
    .modele = PROJETS,
    .nouveau = "Nouveau projet",
    .champs =
        {
            onglet("Projet"),
            {"Code", "code", fige},
            {"Libellé", "libelle"},
            {"Client", "client_id", indice("Rechercher un client")},
            {"Statut", "statut", premiere},
            {"Début", "date_debut"},
            {"Fin prévue", "date_fin_prevue"},
            {"Budget", "budget_depenses", montant, sans_zero},
            {"Avancement", "", propre, sur(12)},
            {"Notes", "notes"},
            onglet("Suivi", "suivi"),
        },
};

/// A sheet with a widget and a page of its own.
class FicheProjet : public FicheDialog {
public:
    FicheProjet(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
        : FicheDialog(parent, db, FICHE_PROJET, cle, std::move(parcours)) {}

protected:
    wxWindow* creer_widget(const ChampDef&, wxWindow* parent) override {
        avancement_ = new ui::BlocTotal(parent, "Budget");
        champ("budget_depenses").sur_changement([this] { compter(); });
        return avancement_;
    }
    wxWindow* creer_page(std::string_view, wxWindow* parent) override {
        return new ui::PlaceholderPanel(parent, "Suivi", "Les dépenses du projet apparaîtront ici.");
    }
    void fiche_changee() override {
        griser_page("Suivi", fiche().est_nouveau());
        compter();
    }

private:
    void compter() { avancement_->definir(milliers(champ("budget_depenses").valeur().texte()) + " FCFA"); }

    ui::BlocTotal* avancement_ = nullptr;
};

/// Every field of a client on one page, taller than any screen.
const FicheDef& fiche_haute() {
    static const FicheDef haute = [] {
        FicheDef def = galerie::FICHE_CLIENT;
        std::erase_if(def.champs, [](const auto& c) { return c.genre == ChampDef::ONGLET; });
        def.largeur = 560;
        return def;
    }();
    return haute;
}

const galerie::Page FICHES("Fiches", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    wxSizer* g = galerie::groupe(page, "Fiches");
    wxWindow* p = g->GetContainingWindow();
    const auto bouton = [&](const char* nom, const FicheDef& def) {
        g->Add(new ui::Button(p, nom, [&def, page] { ouvrir_fiche(page, base(), def); }), 0, wxBOTTOM, ui::ECART);
    };
    bouton("Client", galerie::FICHE_CLIENT);
    bouton("Client, sur une page", fiche_haute());
    bouton("Mode de paiement", FICHE_MODE);
    g->Add(new ui::Button(p, "Projet", [page] { FicheProjet(page, base()).montrer(); }));
    return page;
});

}  // namespace
