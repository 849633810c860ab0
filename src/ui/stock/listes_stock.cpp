#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "utils/langues.h"

using namespace fiche;

static const FicheDef FICHE_DEPOT = {
    .modele = DEPOTS,
    .nouveau = "Nouveau dépôt",
    .existant = "Modifier le dépôt",
    .help_id = "depots",
    .champs =
        {
            onglet("① Identité & Statut"),
            section("Identification"),
            {"code", indice("ex : DEP-001")},
            {"libelle", indice("ex : Dépôt Principal")},
            {"type_depot", premiere},
            {"responsable_code", aucun("(Aucun)")},
            {"telephone", sur(6), indice("Avec l'indicatif du pays")},
            section("Statut"),
            {"est_actif", sur(6), initial(1)},
            {"est_par_defaut", sur(6)},
            onglet("② Adresse & Notes"),
            section("Adresse postale"),
            {"adresse_ligne1", sur(6), indice("Rue, avenue, boulevard…")},
            {"adresse_ligne2", sur(6), indice("Complément d'adresse")},
            {"ville", sur(6)},
            {"pays", sur(6)},
            section("Compléments"),
            {"description", note, indice("Rôle du dépôt, particularités…")},
            {"date_creation", sur(6), indice("Rempli automatiquement")},
            {"notes", indice("Informations complémentaires…")},
        },
    .largeur = 700,
};

namespace {

/// One depot at most is the default one: the user knows which he replaces.
class FicheDepot : public FicheDialog {
public:
    FicheDepot(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
        : FicheDialog(parent, db, FICHE_DEPOT, cle, std::move(parcours)) {}

protected:
    bool confirmer_enregistrement(const Row& saisies) override {
        if (saisies.contient("est_actif") && !saisies.vrai("est_actif") && fiche()["est_actif"].vrai() && !fermer_plein())
            return false;
        const auto actuel = saisies.vrai("est_par_defaut") ? modeles::par_defaut(db(), DEPOTS) : std::nullopt;
        if (!actuel || actuel->cle() == fiche().cle()) return true;
        const auto nom = [this](const char* colonne) { return champ(colonne).valeur().texte(); };
        return ui::messageBox(
                   tr("« {actuel} » est actuellement le dépôt par défaut.\n\nVoulez-vous le remplacer par « {nouveau} » ?",
                      {{"actuel", actuel->display_label()}, {"nouveau", nom("libelle").empty() ? nom("code") : nom("libelle")}}),
                   "Dépôt par défaut", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
    }

private:
    /// What stands in a depot out of use is sold no more.
    bool fermer_plein() {
        const auto articles = db().fetch_scalar(
            "SELECT COUNT(DISTINCT article_code) FROM stocks WHERE depot_code = ? AND quantite_reelle <> 0", {fiche()["code"]});
        return !articles.vrai() ||
               ui::messageBox(
                   tr("Ce dépôt contient encore {n} article(s).\n\nUne fois désactivé, il n'est plus proposé : leur stock "
                      "ne se vend plus. Le désactiver quand même ?",
                      {{"n", articles}}),
                   "Dépôt non vide", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
    }
};

}  // namespace

static const ListeDef LISTE_DEPOTS = {
    .modele = DEPOTS,
    .titre = "Dépôts",
    .fiche = ouvrir_fiche<FicheDepot>(),
    .colonnes = {{"code", 130},
                 {"libelle", 180},
                 {"adresse_ligne1", 160},
                 {"adresse_ligne2", 140},
                 {"ville", 110},
                 {"pays", 100},
                 {"telephone", 120}},
};

static const FicheDef FICHE_CONDITIONNEMENT = {
    .modele = CONDITIONNEMENTS,
    .nouveau = "Nouveau conditionnement",
    .existant = "Modifier le conditionnement",
    .help_id = "etiquettes",
    .champs =
        {
            section("Identification"),
            {"libelle", sur(12), indice("ex : Carton de 12, Sac 50 kg, Palette…")},
            {"code", fige, sur(6), indice("ex : CDT-CARTON12")},
            {"code_barre", sur(6), indice("EAN13, QR…"), aide("Scanner ce code vend l'article dont c'est le conditionnement")},
            section("Équivalence d'unités"),
            {"quantite_contenu", sur(6), initial(1), si_vide(1), indice("ex : 12  →  1 carton = 12 pièces"),
             aide("1 conditionnement = quantité contenue × unité de base")},
            {"unite_code", premiere},
            section("Statuts"),
            {"est_defaut", sur(6)},
            {"est_actif", sur(6), initial(1)},
            section("Dimensions & poids (optionnel)"),
            {"poids_brut", sans_zero, sur(6), indice("0.000")},
            {"poids_net", sans_zero, sur(6), indice("0.000")},
            {"longueur", sans_zero, indice("0.0")},
            {"largeur", sans_zero, indice("0.0")},
            {"hauteur", sans_zero, indice("0.0")},
        },
    .largeur = 580,
};

static const ListeDef LISTE_CONDITIONNEMENTS = {
    .modele = CONDITIONNEMENTS,
    .titre = "Conditionnements",
    .fiche = ouvrir_fiche(FICHE_CONDITIONNEMENT),
    .colonnes = {{"code", 100},
                 {"libelle", 200},
                 {"code_barre", 120},
                 {"Qté contenue", "quantite_contenu", 100, cellule::nombre},
                 {"Unité", "unite_code", 100}},
    .premier = "Nouveau conditionnement",
};

static const ecrans::Onglet ONGLETS[] = {
    {"Dépôts", fabrique<LISTE_DEPOTS>},
    {"Conditionnements", fabrique<LISTE_CONDITIONNEMENTS>},
};
