/*
 * Describes the tables behind trade documents: types, statuses, numbering sequences, headers,
 * lines and the taxes of each line. The definitions are linked by their columns: a header names
 * its type by code, a line names its header by number, and a tax row points to its line by key.
 * Two hooks add behaviour to this data: one deletes the lines before their header goes, the other
 * dates a sequence whose last value was corrected by hand. The remaining rules, such as defaults
 * and mandatory columns, stand in the column lists themselves.
 */
#include "modules/documents_model.h"

#include "modules/modeles.h"

using namespace modele;

namespace {

/// The stock triggers of a line read its header.
void supprimer_lignes(BaseModel& entete) {
    // The number is taken from the stored row, since that is the one the lines carry. If a header
    // stored as F1 had been renamed F2 in memory without being saved, the lines of F1 are still
    // the ones to go. It runs as `avant_suppression`, while the header row still exists; deleting
    // the header first would leave the triggers nothing to read.
    entete.db().delete_from("lignes_documents", "document_numero = ?", {entete.stocke()["numero"]});
}

/// A sequence restarts when its last number is of an earlier period. Whoever types a last value means the present one; any
/// other correction leaves the day of the last number as it is.
void dater_derniere_valeur(BaseModel& sequence) {
    // A new sequence passes untouched, and so does a save that changes only the prefix. When the
    // last value goes from 41 to 57, the date becomes the later of the stored one and the server's
    // time, so a clock that runs behind never moves it back into an earlier period. Both are
    // compared as text, which orders them rightly only while they share one format with the year
    // first.
    if (!sequence.est_nouveau() && !(sequence["derniere_valeur"] == sequence.stocke()["derniere_valeur"]))
        sequence.mettre("date_modification",
                        std::max(sequence.stocke().texte("date_modification"), sequence.db().maintenant_serveur()));
}

}  // namespace

// What its documents do to stock and to money.
const ModelDef TYPES_DOCUMENTS = {
    .table = "types_documents",
    .pk = "code",
    .libelle = "libelle",
    .cherche{"libelle"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"accept_payment", "Accepte un paiement", drapeau},
        {"impact_stock", "Effet sur le stock", drapeau},
        {"impact_stock_reserve_ou_commande", "Effet sur les réservations", drapeau},
        {"sens_impact_stock", "Sens de l'effet sur le stock", entier},
        {"statut_defaut", "Statut par défaut", reference(STATUTS_DOCUMENTS)},
        {"est_visible", "Visible", drapeau, defaut(1)},
    },
};

// The code is itself the primary key, so what a type holds in `statut_defaut` is readable without
// a join. The `statut` of a header is plain text and not a reference to this table: nothing in
// these definitions ties the status of a document to a row here.
const ModelDef STATUTS_DOCUMENTS = {
    .table = "statuts_documents",
    .pk = "code",
    .libelle = "libelle",
    .cherche{"libelle"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire},
        {"libelle", "Libellé", texte(255), obligatoire},
    },
};

// A numbering sequence.
const ModelDef PARAMETRES_NUMEROTATION = {
    .table = "parametres_numerotation",
    .code = "code_type",
    .libelle = "libelle",
    .cherche{"libelle", "prefixe", "suffixe"},
    .colonnes{
        {"code_type", "Code type", reference(TYPES_DOCUMENTS), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"prefixe", "Préfixe", texte(20)},
        {"suffixe", "Suffixe", texte(10)},
        {"longueur_sequence", "Longueur séquence", entier, defaut(6), min_valeur(0)},
        {"derniere_valeur", "Dernière valeur", entier, min_valeur(0)},
        {"reinitialiser_annee", "Réinitialiser chaque année", drapeau, defaut(1)},
        {"reinitialiser_mois", "Réinitialiser chaque mois", drapeau},
        {"date_modification", "Modifié le", instant, a_part},
    },
    .verifier = dater_derniere_valeur,
};

// The number serves as code and label, and lines refer to their header by it. A party's key may be
// null but his name is mandatory, so a document can be made out to somebody who has no record. His
// name, address and NIF have columns of their own here, apart from that record. The two stock
// effects likewise stand on the header as well as on its type. `sens` holds what `nom_sens` gives,
// and `document_origine_numero` is plain text, not a declared reference. A document starts as
// BROUILLON, dated today, unless told otherwise.
const ModelDef ENTETES_DOCUMENTS = {
    .table = "entetes_documents",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "tiers_nom", "reference_externe", "objet", "total_ttc"},
    .tri = "date_document DESC",
    .audit = true,
    .grande = true,
    .sans_suite = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, numerote},
        {"type_document", "Type", reference(TYPES_DOCUMENTS), obligatoire},
        {"statut", "Statut", texte(20), defaut("BROUILLON")},
        {"sens", "Sens", texte(20), obligatoire},
        {"date_document", "Date", date, obligatoire, du_jour},
        {"date_echeance", "Échéance", date},
        {"date_validite", "Fin de validité", date},
        {"date_livraison_prevue", "Livraison prévue", date},
        {"date_livraison_reelle", "Livraison réelle", date},
        {"tiers_type", "Type de tiers", texte(20), obligatoire},
        {"tiers_id", "Tiers", entier, nul},
        {"tiers_nom", "Nom du tiers", texte(255), obligatoire},
        {"tiers_adresse", "Adresse du tiers", texte(255)},
        {"tiers_nif", "NIF du tiers", texte(255)},
        {"adresse_livraison", "Adresse de livraison", texte(255)},
        {"tarif_code", "Grille tarifaire", reference(TARIFS)},
        {"categorie_comptable_code", "Catégorie comptable", reference(CATEGORIES_COMPTABLES)},
        {"depot_code", "Dépôt", reference(DEPOTS)},
        {"depot_dest_code", "Dépôt de destination", reference(DEPOTS)},
        {"mode_paiement_code", "Mode de paiement", reference(MODES_PAIEMENT)},
        {"condition_reglement_code", "Condition de règlement", reference(CONDITIONS_REGLEMENT)},
        {"total_ht", "Total HT", nombre},
        {"total_remise", "Total des remises", nombre},
        {"total_net_ht", "Net HT", nombre},
        {"total_taxes", "Total des taxes", nombre},
        {"total_ttc", "Total TTC", nombre},
        {"montant_regle", "Réglé", nombre},
        {"montant_restant", "Solde", nombre},
        {"taux_remise_global", "Remise globale (%)", nombre},
        {"montant_remise_global", "Remise de pied", nombre},
        {"document_origine_numero", "Document d'origine", texte(50)},
        {"commercial_code", "Commercial¦vendeur", reference(EMPLOYES)},
        {"reference_externe", "Référence externe", texte(255)},
        {"objet", "Objet", texte(255)},
        {"mentions_legales", "Mentions légales", texte(255)},
        {"notes_internes", "Notes internes", texte_long},
        {"notes_impression", "Notes imprimées", texte_long},
        {"est_imprime", "Imprimé", drapeau},
        {"nb_impressions", "Impressions", entier},
        {"createur_login", "Créé par", reference(UTILISATEURS)},
        {"date_creation", "Créé le", instant},
        {"date_validation", "Date de validation", instant},
        {"validateur_code", "Validé par", reference(EMPLOYES)},
        {"date_modification", "Modifié le", instant},
        {"impact_stock", "Effet sur le stock", drapeau},
        {"impact_stock_reserve_ou_commande", "Effet sur les réservations", drapeau},
        {"deleted", "Supprimé", drapeau},
        {"archive", "Archivé", drapeau},
        {"projet_code", "Projet", reference(PROJETS)},
        {"deja_facture", "Déjà facturé", drapeau},
    },
    .avant_suppression = supprimer_lignes,
};

// Searching by document goes through the reference to the header's own number. No article is
// required, so a line may carry text alone, though its type is ARTICLE by default. Two columns
// point back to this same table, one to a parent line and one to the line it came from, so the
// definition names itself while it is being built. `prix_facture_ht` may be null, which keeps "no
// invoiced price" apart from a price of zero. The stock coefficient starts at 1, the neutral
// factor. The depot stands here as well as on the header.
const ModelDef LIGNES_DOCUMENTS = {
    .table = "lignes_documents",
    .libelle = "designation",
    .cherche{"document_numero.numero", "article_code.code", "article_code.designation"},
    .tri = "document_numero, numero_ligne",
    .grande = true,
    .colonnes{
        {"document_numero", "N° document", reference(ENTETES_DOCUMENTS), obligatoire},
        {"numero_ligne", "N° ligne", entier},
        {"type_ligne", "Type de ligne", texte(20), defaut("ARTICLE")},
        {"niveau_section", "Niveau de section", entier},
        {"fin_section", "Fin de section", entier},
        {"article_code", "Article", reference(ARTICLES)},
        {"reference_article", "Référence de l'article", texte(255)},
        {"designation", "Désignation", texte(255)},
        {"description", "Description", texte_long},
        {"conditionnement_id", "Conditionnement", cle(CONDITIONNEMENTS)},
        {"depot_code", "Dépôt", reference(DEPOTS)},
        {"emplacement_code", "Emplacement", reference(EMPLACEMENTS_DEPOT)},
        {"quantite_commandee", "Quantité commandée", nombre},
        {"quantite_livree", "Quantité livrée", nombre},
        {"quantite_facturee", "Quantité facturée", nombre},
        {"quantite_restante", "Quantité restante", nombre},
        {"unite_code", "Unité de base", reference(UNITES_MESURE)},
        {"prix_unitaire_ht", "Prix unitaire HT", nombre},
        {"taux_remise", "Taux de remise", nombre},
        {"montant_remise", "Montant de la remise", nombre},
        {"promotion_code", "Promotion", reference(PROMOTIONS)},
        {"prix_net_ht", "Prix net HT", nombre},
        {"total_ligne_ht", "Total HT", nombre},
        {"total_taxes_ligne", "Taxes de la ligne", nombre},
        {"total_ligne_ttc", "Total TTC", nombre},
        {"lot_numero", "Lot", texte(50)},
        {"numero_serie", "N° série", texte(255)},
        {"date_expiration", "Date d'expiration", date},
        {"notes", "Notes", texte_long},
        {"deleted", "Supprimé", drapeau},
        {"ligne_parent_id", "Ligne parente", cle(LIGNES_DOCUMENTS)},
        {"ligne_origine_id", "Ligne d'origine", cle(LIGNES_DOCUMENTS)},
        {"prix_facture_ht", "Prix facturé HT", nombre, nul},
        {"tarif_code", "Grille tarifaire", texte(20)},
        {"coefficient_stock", "Coefficient de stock", nombre, defaut(1)},
    },
};

// A tax row hangs on the key of a line, not on a document number: getting to the document takes
// two steps, through `ligne_document_id` and then the line's `document_numero`. Rate, base and
// amount are stored together beside the tax they refer to, so the row can be read without looking
// up the type's present rate.
const ModelDef TAXES_LIGNES_DOCUMENTS = {
    .table = "taxes_lignes_documents",
    .libelle = "taxe_code",
    .colonnes{
        {"ligne_document_id", "Ligne du document", cle(LIGNES_DOCUMENTS), obligatoire},
        {"taxe_code", "Type de taxe", reference(TYPES_TAXES), obligatoire},
        {"taux_applique", "Taux appliqué", nombre},
        {"base_calcul", "Base de calcul", nombre},
        {"montant_taxe", "Montant de la taxe", nombre},
    },
};
