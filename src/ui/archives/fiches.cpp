/*
 * Describes record sheets as plain data: a table, the title for a new record, and the fields in
 * the order they are shown. `Fiche` passes each definition it is given through `par_six` when its
 * first dialog is built, so position alone decides the page: moving or inserting a field shifts
 * those after it. Column names must match the table, as kinds, defaults and choices are taken from
 * there.
 */
#include "modules/modeles.h"
#include "ui/archives/archives.h"

using namespace fiche;

namespace archives {

// Five fields fit on the one page "Général". The document is an ordinary field here, not a
// `propre` one, so it holds the number and not the key.
const FicheDef FICHE_AFFECTATION_REGLEMENT = {
    .modele = AFFECTATIONS_REGLEMENTS,
    .nouveau = "Nouveau AffectationReglement",
    .champs =
        {
            {"Règlement", "reglement_numero"},
            {"Document", "document_numero"},
            {"Montant affecté", "montant_affecte"},
            {"Date affectation", "date_affectation"},
            {"Notes", "notes"},
        },
};

// The seventh field, the notes, falls alone on "Suite 1", since 6 / 6 = 1.
const FicheDef FICHE_ARTICLE_COMPOSE = {
    .modele = ARTICLES_COMPOSES,
    .nouveau = "Nouveau ArticleCompose",
    .champs =
        {
            {"Article composé", "article_compose_code"},
            {"Composant", "composant_code"},
            {"Quantité", "quantite"},
            {"Unité", "unite_code"},
            {"Est optionnel", "est_optionnel"},
            {"Ordre", "ordre"},
            {"Notes", "notes"},
        },
};

// The description names the kind `note` itself, which keeps `regler` from turning it into anything
// else.
const FicheDef FICHE_DEPARTEMENT = {
    .modele = DEPARTEMENTS,
    .nouveau = "Nouveau Departement",
    .champs =
        {
            {"Code", "code"},
            {"Libellé", "libelle"},
            {"Description", "description", note},
            {"Responsable", "responsable_code"},
            {"Est actif", "est_actif"},
        },
};

// Eighteen fields make three full pages, breaking after "Libellé" and after "Document type"; the
// number of the linked document therefore opens the third page, apart from its type. The title of
// an existing record is given here too.
const FicheDef FICHE_ECRITURE_COMPTABLE = {
    .modele = ECRITURES_COMPTABLES,
    .nouveau = "Nouvelle écriture comptable",
    .existant = "Modifier une écriture",
    .champs =
        {
            {"Exercice", "exercice_code"},
            {"N° de pièce", "numero_piece"},
            {"Date d'écriture", "date_ecriture"},
            {"Date valeur", "date_valeur"},
            {"Journal code", "journal_code"},
            {"Libellé", "libelle"},
            {"Compte", "compte_numero"},
            {"Tiers type", "tiers_type"},
            {"Tiers", "tiers_id"},
            {"Débit", "debit"},
            {"Crédit", "credit"},
            {"Document type", "document_type"},
            {"N° document lié", "document_numero"},
            {"Est lettrée", "est_lettree"},
            {"Code lettrage", "code_lettrage"},
            {"Validée", "est_validee"},
            {"Date de création", "date_creation"},
            {"Créateur (code)", "createur_code"},
        },
};

// With seven fields, "Est actif" stands alone on the second page.
const FicheDef FICHE_EMPLACEMENT_DEPOT = {
    .modele = EMPLACEMENTS_DEPOT,
    .nouveau = "Nouveau EmplacementDepot",
    .champs =
        {
            {"Dépôt", "depot_code"},
            {"Code", "code"},
            {"Libellé", "libelle"},
            {"Description", "description", note},
            {"Type emplacement", "type_emplacement"},
            {"Capacité maximale", "capacite_max"},
            {"Est actif", "est_actif"},
        },
};

// `rubrique_code` gets its choices through `referee`, from the payroll items, even where the
// column isn't tied to them. "Type rubrique" and "Ordre" go to the second page.
const FicheDef FICHE_LIGNE_BULLETIN_PAIE = {
    .modele = LIGNES_BULLETIN_PAIE,
    .nouveau = "Nouveau LigneBulletinPaie",
    .champs =
        {
            {"Bulletin", "bulletin_numero"},
            {"Rubrique", "rubrique_code"},
            {"Libellé", "libelle"},
            {"Base", "base"},
            {"Taux", "taux"},
            {"Montant", "montant"},
            {"Type rubrique", "type_rubrique"},
            {"Ordre", "ordre"},
        },
};

// Six fields fill one page exactly: the last has rank 5, and a seventh would open "Suite 1". Both
// salaries name the kind `montant` instead of leaving it to the table.
const FicheDef FICHE_POSTE = {
    .modele = POSTES,
    .nouveau = "Nouveau Poste",
    .champs =
        {
            {"Code", "code"},
            {"Libellé", "libelle"},
            {"Département", "departement_code"},
            {"Salaire min", "salaire_min", montant},
            {"Salaire max", "salaire_max", montant},
            {"Est actif", "est_actif"},
        },
};

// The location is chosen through `referee`. The three quantities end the first page; price, value,
// dates and the counted quantity follow on the second. The definition states no formula between
// quantity, price and value.
const FicheDef FICHE_STOCK = {
    .modele = STOCKS,
    .nouveau = "Nouveau Stock",
    .champs =
        {
            {"Article", "article_code"},
            {"Dépôt", "depot_code"},
            {"Emplacement", "emplacement_code"},
            {"Quantité réelle", "quantite_reelle"},
            {"Quantité réservée", "quantite_reservee"},
            {"Quantité commandée", "quantite_commandee"},
            {"Prix moyen pondéré", "prix_moyen_pondere"},
            {"Valeur stock", "valeur_stock"},
            {"Date dernier mouvement", "date_dernier_mouvement"},
            {"Date dernier inventaire", "date_dernier_inventaire"},
            {"Quantité comptée", "quantite_inventaire"},
        },
};

// Twelve fields make two full pages: what the tariff is on the first, and its period, flags and
// notes on the second.
const FicheDef FICHE_TARIF = {
    .modele = TARIFS,
    .nouveau = "Nouveau Tarif",
    .champs =
        {
            {"Code", "code"},
            {"Libellé", "libelle"},
            {"Description", "description", note},
            {"Type prix", "type_prix"},
            {"Devise code", "devise_code"},
            {"Taux remise global", "taux_remise_global"},
            {"Date de début", "date_debut"},
            {"Date de fin", "date_fin"},
            {"Par défaut", "est_defaut"},
            {"Est actif", "est_actif"},
            {"Date de création", "date_creation"},
            {"Notes", "notes"},
        },
};

// The columns here are `code_tarif` and `code_article`, the reverse of the `article_code` used by
// other tables; the two spellings can't be exchanged.
const FicheDef FICHE_TARIF_ARTICLE = {
    .modele = TARIFS_ARTICLES,
    .nouveau = "Nouveau TarifArticle",
    .champs =
        {
            {"Tarif", "code_tarif"},
            {"Article", "code_article"},
            {"Prix HT", "prix_ht"},
            {"Prix TTC", "prix_ttc"},
        },
};

// The record is a bare link between a tariff and a client, with no value of its own.
const FicheDef FICHE_TARIF_CLIENT = {
    .modele = TARIFS_CLIENTS,
    .nouveau = "Nouveau TarifClient",
    .champs = {{"Tarif", "code_tarif"}, {"Client", "code_client"}},
};

// `taxe_code` is offered from the tax types by `referee`. A flag starts with the default of its
// column, so the two "S'applique" fields can start differently if the table says so.
const FicheDef FICHE_TAXE_ARTICLE = {
    .modele = TAXES_ARTICLES,
    .nouveau = "Nouveau TaxeArticle",
    .champs =
        {
            {"Article", "article_code"},
            {"Taxe", "taxe_code"},
            {"Taux personnalisé", "taux_personnalise"},
            {"S'applique aux ventes", "s_applique_vente"},
            {"S'applique aux achats", "s_applique_achat"},
            {"Est actif", "est_actif"},
        },
};

// The same six fields as for an article, with the family as owner; a field added to one sheet
// isn't added to the other.
const FicheDef FICHE_TAXE_FAMILLE = {
    .modele = TAXES_FAMILLES,
    .nouveau = "Nouveau TaxeFamille",
    .champs =
        {
            {"Famille", "famille_code"},
            {"Taxe", "taxe_code"},
            {"Taux personnalisé", "taux_personnalise"},
            {"S'applique aux ventes", "s_applique_vente"},
            {"S'applique aux achats", "s_applique_achat"},
            {"Est actif", "est_actif"},
        },
};

// The tax hangs on the id of a document line, not on a document number. Rate, base and amount are
// three separate fields, with no formula between them here.
const FicheDef FICHE_TAXE_LIGNE_DOCUMENT = {
    .modele = TAXES_LIGNES_DOCUMENTS,
    .nouveau = "Nouveau TaxeLigneDocument",
    .champs =
        {
            {"Ligne du document", "ligne_document_id"},
            {"Taxe", "taxe_code"},
            {"Taux appliqué", "taux_applique"},
            {"Base calcul", "base_calcul"},
            {"Montant taxe", "montant_taxe"},
        },
};

}  // namespace archives
