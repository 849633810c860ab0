#include "modules/modeles.h"
#include "ui/archives/archives.h"

using namespace fiche;

namespace archives {

const FicheDef FICHE_AFFECTATION_REGLEMENT = {
    .modele = AFFECTATIONS_REGLEMENTS,
    .nouveau = "Nouveau AffectationReglement",
    .champs =
        {
            {"Reglement id (reglements)", "reglement_numero"},
            {"Document id (entetes_documents)", "document_numero"},
            {"Montant affecte", "montant_affecte"},
            {"Date affectation", "date_affectation"},
            {"Notes", "notes"},
        },
};

const FicheDef FICHE_ARTICLE_COMPOSE = {
    .modele = ARTICLES_COMPOSES,
    .nouveau = "Nouveau ArticleCompose",
    .champs =
        {
            {"Article compose id (articles)", "article_compose_code"},
            {"Composant id (articles)", "composant_code"},
            {"Quantite", "quantite"},
            {"Unite id (unites_mesure)", "unite_code"},
            {"Est optionnel", "est_optionnel"},
            {"Ordre", "ordre"},
            {"Notes", "notes"},
        },
};

const FicheDef FICHE_DEPARTEMENT = {
    .modele = DEPARTEMENTS,
    .nouveau = "Nouveau Departement",
    .champs =
        {
            {"Code", "code"},
            {"Libelle", "libelle"},
            {"Description", "description", note},
            {"Responsable id", "responsable_code"},
            {"Est actif", "est_actif"},
        },
};

const FicheDef FICHE_ECRITURE_COMPTABLE = {
    .modele = ECRITURES_COMPTABLES,
    .nouveau = "Nouvelle écriture comptable",
    .existant = "Modifier une écriture",
    .champs =
        {
            {"Exercice id (exercices_comptables)", "exercice_code"},
            {"Numero piece", "numero_piece"},
            {"Date ecriture", "date_ecriture"},
            {"Date valeur", "date_valeur"},
            {"Journal code", "journal_code"},
            {"Libelle", "libelle"},
            {"Compte numero (plan_comptable)", "compte_numero"},
            {"Tiers type", "tiers_type"},
            {"Tiers id", "tiers_id"},
            {"Debit", "debit"},
            {"Credit", "credit"},
            {"Document type", "document_type"},
            {"N° document lié", "document_numero"},
            {"Est lettrée", "est_lettree"},
            {"Code lettrage", "code_lettrage"},
            {"Validée", "est_validee"},
            {"Date création", "date_creation"},
            {"Créateur (code)", "createur_code"},
        },
};

const FicheDef FICHE_EMPLACEMENT_DEPOT = {
    .modele = EMPLACEMENTS_DEPOT,
    .nouveau = "Nouveau EmplacementDepot",
    .champs =
        {
            {"Depot id (depots)", "depot_code"},
            {"Code", "code"},
            {"Libelle", "libelle"},
            {"Description", "description", note},
            {"Type emplacement", "type_emplacement"},
            {"Capacite max", "capacite_max"},
            {"Est actif", "est_actif"},
        },
};

const FicheDef FICHE_LIGNE_BULLETIN_PAIE = {
    .modele = LIGNES_BULLETIN_PAIE,
    .nouveau = "Nouveau LigneBulletinPaie",
    .champs =
        {
            {"Bulletin id (bulletins_paie)", "bulletin_numero"},
            {"Rubrique id (rubriques_paie)", "rubrique_code"},
            {"Libelle", "libelle"},
            {"Base", "base"},
            {"Taux", "taux"},
            {"Montant", "montant"},
            {"Type rubrique", "type_rubrique"},
            {"Ordre", "ordre"},
        },
};

const FicheDef FICHE_POSTE = {
    .modele = POSTES,
    .nouveau = "Nouveau Poste",
    .champs =
        {
            {"Code", "code"},
            {"Libelle", "libelle"},
            {"Departement id (departements)", "departement_code"},
            {"Salaire min", "salaire_min", montant},
            {"Salaire max", "salaire_max", montant},
            {"Est actif", "est_actif"},
        },
};

const FicheDef FICHE_STOCK = {
    .modele = STOCKS,
    .nouveau = "Nouveau Stock",
    .champs =
        {
            {"Article id (articles)", "article_code"},
            {"Depot id (depots)", "depot_code"},
            {"Emplacement id (emplacements_depot)", "emplacement_code"},
            {"Quantite reelle", "quantite_reelle"},
            {"Quantite reservee", "quantite_reservee"},
            {"Quantite commandee", "quantite_commandee"},
            {"Prix moyen pondere", "prix_moyen_pondere"},
            {"Valeur stock", "valeur_stock"},
            {"Date dernier mouvement", "date_dernier_mouvement"},
            {"Date dernier inventaire", "date_dernier_inventaire"},
            {"Quantite inventaire", "quantite_inventaire"},
        },
};

const FicheDef FICHE_TARIF = {
    .modele = TARIFS,
    .nouveau = "Nouveau Tarif",
    .champs =
        {
            {"Code", "code"},
            {"Libelle", "libelle"},
            {"Description", "description", note},
            {"Type prix", "type_prix"},
            {"Devise code", "devise_code"},
            {"Taux remise global", "taux_remise_global"},
            {"Date debut", "date_debut"},
            {"Date fin", "date_fin"},
            {"Est defaut", "est_defaut"},
            {"Est actif", "est_actif"},
            {"Date creation", "date_creation"},
            {"Notes", "notes"},
        },
};

const FicheDef FICHE_TARIF_ARTICLE = {
    .modele = TARIFS_ARTICLES,
    .nouveau = "Nouveau TarifArticle",
    .champs =
        {
            {"Tarif id (types_tarifs)", "code_tarif"},
            {"Article id (articles)", "code_article"},
            {"Prix ht", "prix_ht"},
            {"Prix ttc", "prix_ttc"},
        },
};

const FicheDef FICHE_TARIF_CLIENT = {
    .modele = TARIFS_CLIENTS,
    .nouveau = "Nouveau TarifClient",
    .champs = {{"Tarif id (types_tarifs)", "code_tarif"}, {"Client id (clients)", "code_client"}},
};

const FicheDef FICHE_TAXE_ARTICLE = {
    .modele = TAXES_ARTICLES,
    .nouveau = "Nouveau TaxeArticle",
    .champs =
        {
            {"Article id (articles)", "article_code"},
            {"Taxe id (types_taxes)", "taxe_code"},
            {"Taux personnalise", "taux_personnalise"},
            {"S applique vente", "s_applique_vente"},
            {"S applique achat", "s_applique_achat"},
            {"Est actif", "est_actif"},
        },
};

const FicheDef FICHE_TAXE_FAMILLE = {
    .modele = TAXES_FAMILLES,
    .nouveau = "Nouveau TaxeFamille",
    .champs =
        {
            {"Famille id (familles_articles)", "famille_code"},
            {"Taxe id (types_taxes)", "taxe_code"},
            {"Taux personnalise", "taux_personnalise"},
            {"S applique vente", "s_applique_vente"},
            {"S applique achat", "s_applique_achat"},
            {"Est actif", "est_actif"},
        },
};

const FicheDef FICHE_TAXE_LIGNE_DOCUMENT = {
    .modele = TAXES_LIGNES_DOCUMENTS,
    .nouveau = "Nouveau TaxeLigneDocument",
    .champs =
        {
            {"Ligne document id (lignes_documents)", "ligne_document_id"},
            {"Taxe id (types_taxes)", "taxe_code"},
            {"Taux applique", "taux_applique"},
            {"Base calcul", "base_calcul"},
            {"Montant taxe", "montant_taxe"},
        },
};

}  // namespace archives
