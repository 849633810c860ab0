#include "modules/documents_model.h"

#include "modules/modeles.h"

using namespace modele;

namespace {

/// The stock triggers of a line read its header.
void supprimer_lignes(BaseModel& entete) {
    entete.db().delete_from("lignes_documents", "document_numero = ?", {entete.stocke()["numero"]});
}

/// A sequence restarts when its last number is of an earlier period. Whoever types a last value means the present one; any
/// other correction leaves the day of the last number as it is.
void dater_derniere_valeur(BaseModel& sequence) {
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
    .colonnes{
        {"code", code(20), obligatoire},
        {"libelle", texte(255), obligatoire},
        {"accept_payment", drapeau},
        {"impact_stock", drapeau},
        {"impact_stock_reserve_ou_commande", drapeau},
        {"sens_impact_stock", entier},
        {"statut_defaut", reference(STATUTS_DOCUMENTS)},
        {"est_visible", drapeau, defaut(1)},
    },
};

const ModelDef STATUTS_DOCUMENTS = {
    .table = "statuts_documents",
    .pk = "code",
    .libelle = "libelle",
    .cherche{"libelle"},
    .colonnes{
        {"code", code(20), obligatoire},
        {"libelle", texte(255), obligatoire},
    },
};

// A numbering sequence.
const ModelDef PARAMETRES_NUMEROTATION = {
    .table = "parametres_numerotation",
    .code = "code_type",
    .libelle = "libelle",
    .cherche{"libelle", "prefixe", "suffixe"},
    .colonnes{
        {"code_type", reference(TYPES_DOCUMENTS), obligatoire, unique},
        {"libelle", texte(255), obligatoire},
        {"prefixe", texte(20)},
        {"suffixe", texte(10)},
        {"longueur_sequence", entier, defaut(6), min_valeur(0)},
        {"derniere_valeur", entier, min_valeur(0)},
        {"reinitialiser_annee", drapeau, defaut(1)},
        {"reinitialiser_mois", drapeau},
        {"date_modification", instant, a_part},
    },
    .verifier = dater_derniere_valeur,
};

const ModelDef ENTETES_DOCUMENTS = {
    .table = "entetes_documents",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "tiers_nom", "reference_externe", "objet", "total_ttc"},
    .tri = "date_document DESC",
    .audit = true,
    .colonnes{
        {"numero", code(50), obligatoire, unique},
        {"type_document", reference(TYPES_DOCUMENTS), obligatoire},
        {"statut", texte(20), defaut("BROUILLON")},
        {"sens", texte(20), obligatoire},
        {"date_document", date, obligatoire, du_jour},
        {"date_echeance", date},
        {"date_validite", date},
        {"date_livraison_prevue", date},
        {"date_livraison_reelle", date},
        {"tiers_type", texte(20), obligatoire},
        {"tiers_id", entier, nul},
        {"tiers_nom", texte(255), obligatoire},
        {"tiers_adresse", texte(255)},
        {"tiers_nif", texte(255)},
        {"adresse_livraison", texte(255)},
        {"tarif_code", reference(TARIFS)},
        {"categorie_comptable_code", reference(CATEGORIES_COMPTABLES)},
        {"depot_code", reference(DEPOTS)},
        {"depot_dest_code", reference(DEPOTS)},
        {"mode_paiement_code", reference(MODES_PAIEMENT)},
        {"condition_reglement_code", reference(CONDITIONS_REGLEMENT)},
        {"total_ht", nombre},
        {"total_remise", nombre},
        {"total_net_ht", nombre},
        {"total_taxes", nombre},
        {"total_ttc", nombre},
        {"montant_regle", nombre},
        {"montant_restant", nombre},
        {"taux_remise_global", nombre},
        {"montant_remise_global", nombre},
        {"document_origine_numero", texte(50)},
        {"commercial_code", reference(EMPLOYES)},
        {"reference_externe", texte(255)},
        {"objet", texte(255)},
        {"mentions_legales", texte(255)},
        {"notes_internes", texte_long},
        {"notes_impression", texte_long},
        {"est_imprime", drapeau},
        {"nb_impressions", entier},
        {"createur_login", reference(UTILISATEURS)},
        {"date_creation", instant},
        {"date_validation", instant},
        {"validateur_code", reference(EMPLOYES)},
        {"date_modification", instant},
        {"impact_stock", drapeau},
        {"impact_stock_reserve_ou_commande", drapeau},
        {"deleted", drapeau},
        {"archive", drapeau},
        {"projet_code", reference(PROJETS)},
    },
    .avant_suppression = supprimer_lignes,
};

const ModelDef LIGNES_DOCUMENTS = {
    .table = "lignes_documents",
    .libelle = "designation",
    .cherche{"document_numero.numero", "article_code.code", "article_code.designation"},
    .tri = "document_numero, numero_ligne",
    .colonnes{
        {"document_numero", reference(ENTETES_DOCUMENTS), obligatoire},
        {"numero_ligne", entier},
        {"type_ligne", texte(20), defaut("ARTICLE")},
        {"niveau_section", entier},
        {"fin_section", entier},
        {"article_code", reference(ARTICLES)},
        {"reference_article", texte(255)},
        {"designation", texte(255)},
        {"description", texte_long},
        {"conditionnement_id", cle(CONDITIONNEMENTS)},
        {"depot_code", reference(DEPOTS)},
        {"emplacement_code", reference(EMPLACEMENTS_DEPOT)},
        {"quantite_commandee", nombre},
        {"quantite_livree", nombre},
        {"quantite_facturee", nombre},
        {"quantite_restante", nombre},
        {"unite_code", reference(UNITES_MESURE)},
        {"prix_unitaire_ht", nombre},
        {"taux_remise", nombre},
        {"montant_remise", nombre},
        {"promotion_code", reference(PROMOTIONS)},
        {"prix_net_ht", nombre},
        {"total_ligne_ht", nombre},
        {"total_taxes_ligne", nombre},
        {"total_ligne_ttc", nombre},
        {"lot_numero", texte(50)},
        {"numero_serie", texte(255)},
        {"date_expiration", date},
        {"notes", texte_long},
        {"deleted", drapeau},
        {"ligne_parent_id", cle(LIGNES_DOCUMENTS)},
        {"tarif_code", texte(20)},
        {"coefficient_stock", nombre, defaut(1)},
    },
};

const ModelDef TAXES_LIGNES_DOCUMENTS = {
    .table = "taxes_lignes_documents",
    .libelle = "taxe_code",
    .colonnes{
        {"ligne_document_id", cle(LIGNES_DOCUMENTS), obligatoire},
        {"taxe_code", reference(TYPES_TAXES), obligatoire},
        {"taux_applique", nombre},
        {"base_calcul", nombre},
        {"montant_taxe", nombre},
    },
};
