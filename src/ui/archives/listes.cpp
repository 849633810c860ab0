/*
 * Describes the archive lists as data: a table, a title, the sheet that opens on a record, and the
 * columns. Each definition passes through `telle_quelle` once, when the constant is initialised,
 * which replaces the plain text cell and leaves every other format alone. A column that names a
 * cell must also give its width, because the values are positional and the width comes before the
 * cell.
 */
#include "modules/modeles.h"
#include "ui/archives/archives.h"

namespace archives {

/// Codes stand in these lists as the base holds them.
static ListeDef telle_quelle(ListeDef liste) {
    // Cells are told apart by their text function. A column declared with `cellule::date` keeps
    // it, while one showing plain text gets `cellule::code`, so a later change to plain text cells
    // doesn't reach these lists.
    for (ColonneListe& colonne : liste.colonnes)
        if (colonne.cellule.texte == cellule::texte.texte) colonne.cellule = cellule::code;
    return liste;
}

// Only the date is formatted; the amount names no cell, so it has no currency format. The notes
// are found on the sheet alone.
const ListeDef LISTE_AFFECTATIONS_REGLEMENTS = telle_quelle({
    .modele = AFFECTATIONS_REGLEMENTS,
    .titre = "Affectations reglements",
    .fiche = ouvrir_fiche<AffectationReglementDialog>(),
    .colonnes = {{"Règlement", "reglement_numero"},
                 {"Document", "document_numero"},
                 {"Montant affecté", "montant_affecte"},
                 {"Date affectation", "date_affectation", 140, cellule::date}},
});

// The optional flag has no yes/no cell and is therefore not put into words as on the departments
// list.
const ListeDef LISTE_ARTICLES_COMPOSES = telle_quelle({
    .modele = ARTICLES_COMPOSES,
    .titre = "Articles composes",
    .fiche = ouvrir_fiche<ArticleComposeDialog>(),
    .colonnes = {{"Article composé", "article_compose_code"},
                 {"Composant", "composant_code"},
                 {"Quantité", "quantite"},
                 {"Unité", "unite_code"},
                 {"Est optionnel", "est_optionnel"},
                 {"Ordre", "ordre"}},
});

// `cellule::oui_non` survives the conversion, so the flag reads as yes or no. The description is
// left to the sheet.
const ListeDef LISTE_DEPARTEMENTS = telle_quelle({
    .modele = DEPARTEMENTS,
    .titre = "Departements",
    .fiche = ouvrir_fiche<DepartementDialog>(),
    .colonnes = {{"Code", "code"},
                 {"Libellé", "libelle"},
                 {"Responsable", "responsable_code"},
                 {"Est actif", "est_actif", 140, cellule::oui_non}},
    .help_id = "departements",
});

// Here the active flag names no cell, unlike that of the departments. It is the description that
// is missing, compared with the sheet.
const ListeDef LISTE_EMPLACEMENTS_DEPOT = telle_quelle({
    .modele = EMPLACEMENTS_DEPOT,
    .titre = "Emplacements depot",
    .fiche = ouvrir_fiche<EmplacementDepotDialog>(),
    .colonnes = {{"Dépôt", "depot_code"},
                 {"Code", "code"},
                 {"Libellé", "libelle"},
                 {"Type emplacement", "type_emplacement"},
                 {"Capacité maximale", "capacite_max"},
                 {"Est actif", "est_actif"}},
});

// The sheet behind this list is the one that also edits the document's lines. The three dates are
// formatted, the print title is given apart from the screen title, and the scope sorts by
// `numero`.
const ListeDef LISTE_ENTETES_DOCUMENTS = telle_quelle({
    .modele = ENTETES_DOCUMENTS,
    .titre = "Entetes documents",
    .fiche = ouvrir_fiche<EnteteDocumentDialog>(),
    .colonnes = {{"Numéro", "numero"},
                 {"Type document", "type_document"},
                 {"Sens", "sens"},
                 {"Statut", "statut"},
                 {"Date du document", "date_document", 140, cellule::date},
                 {"Date d'échéance", "date_echeance", 140, cellule::date},
                 {"Date de validité", "date_validite", 140, cellule::date}},
    .titre_impression = a_traduire("LISTE DES DOCUMENTS"),
    .perimetre = {.tri = "numero"},
});

// Seven of the eight fields of the sheet; `ordre` is left out, so the list doesn't show the
// position of a line within its payslip.
const ListeDef LISTE_LIGNES_BULLETIN_PAIE = telle_quelle({
    .modele = LIGNES_BULLETIN_PAIE,
    .titre = "Lignes bulletin paie",
    .fiche = ouvrir_fiche<LigneBulletinPaieDialog>(),
    .colonnes = {{"Bulletin", "bulletin_numero"},
                 {"Rubrique", "rubrique_code"},
                 {"Libellé", "libelle"},
                 {"Base", "base"},
                 {"Taux", "taux"},
                 {"Montant", "montant"},
                 {"Type rubrique", "type_rubrique"}},
});

// Each column sets its own width, 830 in all, instead of relying on the default. The quantity
// alone is formatted, as a number; the other twenty or so fields of a movement are seen on its
// sheet.
const ListeDef LISTE_MOUVEMENTS_STOCK = telle_quelle({
    .modele = MOUVEMENTS_STOCK,
    .titre = "Mouvements stock",
    .fiche = ouvrir_fiche<MouvementStockDialog>(),
    .colonnes = {{"Numéro", "numero", 160},
                 {"Article", "article_code", 130},
                 {"Type mvt", "type_mouvement", 130},
                 {"Sens", "sens", 80},
                 {"Dépôt source", "depot_source_code", 120},
                 {"Dépôt destination", "depot_destination_code", 120},
                 {"Quantité", "quantite", 90, cellule::nombre}},
});

// Both salaries are formatted as amounts, matching the kind that their sheet gives them. The help
// topic is the one of the departments list, so renaming it concerns both.
const ListeDef LISTE_POSTES = telle_quelle({
    .modele = POSTES,
    .titre = "Postes",
    .fiche = ouvrir_fiche<PosteDialog>(),
    .colonnes = {{"Code", "code"},
                 {"Libellé", "libelle"},
                 {"Département", "departement_code"},
                 {"Salaire min", "salaire_min", 140, cellule::montant},
                 {"Salaire max", "salaire_max", 140, cellule::montant},
                 {"Est actif", "est_actif", 140, cellule::oui_non}},
    .help_id = "departements",
});

// Seven of the eleven fields of the sheet: the stock value, both dates and the counted quantity
// are seen only there. Quantities and price name no cell.
const ListeDef LISTE_STOCKS = telle_quelle({
    .modele = STOCKS,
    .titre = "Stocks",
    .fiche = ouvrir_fiche<StockDialog>(),
    .colonnes = {{"Article", "article_code"},
                 {"Dépôt", "depot_code"},
                 {"Emplacement", "emplacement_code"},
                 {"Quantité réelle", "quantite_reelle"},
                 {"Quantité réservée", "quantite_reservee"},
                 {"Quantité commandée", "quantite_commandee"},
                 {"Prix moyen pondéré", "prix_moyen_pondere"}},
});

// The period is shown as dates. Whether a tariff is active or the default one isn't visible here,
// only on the sheet.
const ListeDef LISTE_TARIFS = telle_quelle({
    .modele = TARIFS,
    .titre = "Tarifs",
    .fiche = ouvrir_fiche<TarifDialog>(),
    .colonnes = {{"Code", "code"},
                 {"Libellé", "libelle"},
                 {"Type prix", "type_prix"},
                 {"Devise code", "devise_code"},
                 {"Taux remise global", "taux_remise_global"},
                 {"Date de début", "date_debut", 140, cellule::date},
                 {"Date de fin", "date_fin", 140, cellule::date}},
});

// The same four columns as the sheet; neither price names an amount cell, unlike the salaries of
// the posts.
const ListeDef LISTE_TARIFS_ARTICLES = telle_quelle({
    .modele = TARIFS_ARTICLES,
    .titre = "Tarifs articles",
    .fiche = ouvrir_fiche<TarifArticleDialog>(),
    .colonnes = {{"Tarif", "code_tarif"}, {"Article", "code_article"}, {"Prix HT", "prix_ht"}, {"Prix TTC", "prix_ttc"}},
});

// Both codes are the whole record as its sheet shows it, so a row reads without opening it.
const ListeDef LISTE_TARIFS_CLIENTS = telle_quelle({
    .modele = TARIFS_CLIENTS,
    .titre = "Tarifs clients",
    .fiche = ouvrir_fiche<TarifClientDialog>(),
    .colonnes = {{"Tarif", "code_tarif"}, {"Client", "code_client"}},
});

// None of the three flags names a yes/no cell. The columns follow the order of the sheet, and a
// change to one has to be repeated in the other by hand.
const ListeDef LISTE_TAXES_ARTICLES = telle_quelle({
    .modele = TAXES_ARTICLES,
    .titre = "Taxes articles",
    .fiche = ouvrir_fiche<TaxeArticleDialog>(),
    .colonnes = {{"Article", "article_code"},
                 {"Taxe", "taxe_code"},
                 {"Taux personnalisé", "taux_personnalise"},
                 {"S'applique aux ventes", "s_applique_vente"},
                 {"S'applique aux achats", "s_applique_achat"},
                 {"Est actif", "est_actif"}},
});

// Mirrors the list for articles with `famille_code` in front; the two are separate definitions and
// share no columns in code.
const ListeDef LISTE_TAXES_FAMILLES = telle_quelle({
    .modele = TAXES_FAMILLES,
    .titre = "Taxes familles",
    .fiche = ouvrir_fiche<TaxeFamilleDialog>(),
    .colonnes = {{"Famille", "famille_code"},
                 {"Taxe", "taxe_code"},
                 {"Taux personnalisé", "taux_personnalise"},
                 {"S'applique aux ventes", "s_applique_vente"},
                 {"S'applique aux achats", "s_applique_achat"},
                 {"Est actif", "est_actif"}},
});

// The first column is the id of a document line, so the document itself can't be read from a row.
// Rate, base and amount aren't formatted.
const ListeDef LISTE_TAXES_LIGNES_DOCUMENTS = telle_quelle({
    .modele = TAXES_LIGNES_DOCUMENTS,
    .titre = "Taxes lignes documents",
    .fiche = ouvrir_fiche<TaxeLigneDocumentDialog>(),
    .colonnes = {{"Ligne du document", "ligne_document_id"},
                 {"Taxe", "taxe_code"},
                 {"Taux appliqué", "taux_applique"},
                 {"Base calcul", "base_calcul"},
                 {"Montant taxe", "montant_taxe"}},
});

}  // namespace archives
