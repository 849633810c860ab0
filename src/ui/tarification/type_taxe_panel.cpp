/*
 * Lists the types of taxes and opens a sheet to add or change one, both described by static tables
 * over the same model. A reload first settles whether the list is frozen, from the company's tax
 * regime, then lets the base panel reload and tells whoever set apres_chargement. The panel is
 * registered under the key "taxes".
 */
#include "ui/tarification/type_taxe_panel.h"

#include "modules/modeles.h"
#include "services/tarification/taxes_service.h"
#include "ui/navigation/ecrans.h"

using namespace fiche;

static const FicheDef FICHE_TYPE_TAXE = {
    .modele = TYPES_TAXES,
    .nouveau = "Nouveau type de taxe",
    .help_id = "taxes",
    .champs =
        {
            onglet("Définition"),
            {"code", fige, sur(6)},
            {"taux_defaut", sur(6), aide("En pourcentage, ou le montant par ligne d'une taxe à montant fixe")},
            {"libelle", sur(12)},
            {"description", note},
            {"type_calcul"},
            {"base_calcul"},
            onglet("Application"),
            {"s_applique_vente", sur(6)},
            {"s_applique_achat", sur(6)},
            {"compte_collecte", sur(6)},
            {"compte_deductible", sur(6)},
            {"est_actif", sur(6)},
            {"est_recuperable", sur(6)},
        },
};

static const ListeDef LISTE_TYPES_TAXES = {
    .modele = TYPES_TAXES,
    .titre = "Taxes & Impôts",
    .fiche = ouvrir_fiche(FICHE_TYPE_TAXE),
    .colonnes = {{"code", 100},
                 {"libelle", 200},
                 {"taux_defaut", 120, cellule::nombre},
                 {"type_calcul", 120},
                 {"base_calcul", 120},
                 {"Récupérable", "est_recuperable", 110, cellule::oui_non},
                 {"À l'achat", "s_applique_achat", 100, cellule::oui_non}},
    .help_id = "taxes",
};

TypeTaxePanel::TypeTaxePanel(wxWindow* parent, DatabaseWorker& db, bool avec_bandeau)
    : BaseCrudPanel(parent, db, LISTE_TYPES_TAXES),
      avec_bandeau_(avec_bandeau) {
    construire();
}

void TypeTaxePanel::recharger() {
    // Asked again at each reload, so a company that stops being exempt gets its list unfrozen by
    // the next one. The reason stays empty unless the company is exempt and avec_bandeau_ is set.
    const bool exonere = taxes_service::regime_taxes(db_).regime == taxes_service::EXONERE;
    figer(exonere, exonere && avec_bandeau_ ? taxes_service::motif_taxes_grisees(db_) : "");
    BaseCrudPanel::recharger();
    // The default is an empty lambda, so no test is needed here; an empty std::function put in its
    // place would throw.
    apres_chargement();
}

static const ecrans::Ecran ECRAN("taxes", fabrique<TypeTaxePanel>);
