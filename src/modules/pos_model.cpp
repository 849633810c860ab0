#include "modules/pos_model.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "utils/langues.h"

using namespace modele;

const ModelDef CAISSES = {
    .table = "caisses",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .colonnes{
        {"code", code(20), obligatoire, unique},
        {"libelle", texte(100), obligatoire},
        {"depot_code", reference(DEPOTS)},
        {"est_actif", drapeau, defaut(1)},
        {"est_par_defaut", drapeau, seul},
        {"notes", texte_long},
        {"date_creation", date},
    },
};

// A user who may hold a register.
const ModelDef UTILISATEURS_CAISSES = {
    .table = "utilisateurs_caisses",
    .libelle = "caisse_id",
    .colonnes{
        {"utilisateur_id", cle(UTILISATEURS), obligatoire},
        {"caisse_id", cle(CAISSES), obligatoire},
    },
};

const ModelDef SESSIONS_CAISSE = {
    .table = "sessions_caisse",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "caissier_login"},
    .tri = "date_ouverture DESC, id DESC",
    .vue = "(SELECT s.*, c.libelle AS caisse_libelle FROM sessions_caisse s LEFT JOIN caisses c ON c.id = s.caisse_id)",
    .colonnes{
        {"numero", code(50), obligatoire, unique},
        {"caisse_id", cle(CAISSES), obligatoire},
        {"caissier_login", reference(UTILISATEURS), obligatoire},
        {"statut", texte(20), defaut("OUVERTE"),
         parmi({{"OUVERTE", a_traduire("Ouverte")}, {"FERMEE", a_traduire("Fermée")}, {"CLOTUREE", a_traduire("Clôturée")}})},
        {"solde_ouverture", nombre, obligatoire, defaut(0)},
        {"solde_theorique_fermeture", nombre, nul},
        {"solde_reel_fermeture", nombre, nul},
        {"solde_reporte", nombre, nul},
        {"date_ouverture", instant, obligatoire, du_jour},
        {"date_fermeture", instant},
        {"date_cloture", instant},
        {"cloture_par_login", texte(50)},
        {"nb_reouvertures", entier},
        {"date_derniere_reouverture", instant},
        {"reouvert_par_login", texte(50)},
        {"notes_ouverture", texte_long},
        {"notes_fermeture", texte_long},
        {"ouverture_automatique", drapeau},
        {"date_creation", instant},
        {"date_modification", instant},
    },
};

// Cash in or out of the drawer. Never changed: the opposite movement corrects it.
const ModelDef MOUVEMENTS_CAISSE = {
    .table = "mouvements_caisse",
    .libelle = "libelle",
    .cherche{"libelle", "beneficiaire"},
    .colonnes{
        {"session_caisse_id", cle(SESSIONS_CAISSE), obligatoire},
        {"type_mouvement", texte(20), obligatoire, parmi({{"ENTREE", a_traduire("Entrée")}, {"SORTIE", a_traduire("Sortie")}})},
        {"categorie", texte(255)},
        {"montant", nombre, obligatoire, positif},
        {"libelle", texte(200), obligatoire},
        {"beneficiaire", texte(255)},
        {"mode_paiement", reference(MODES_PAIEMENT)},
        {"mouvement_corrige_id", cle(MOUVEMENTS_CAISSE)},
        {"reglement_numero", texte(50)},
        {"depense_numero", texte(50)},
        {"utilisateur_login", texte(50), obligatoire},
        {"date_mouvement", instant, obligatoire, du_jour},
        {"date_creation", instant},
    },
};

// A difference found when the drawer is counted.
const ModelDef ECARTS_CAISSE = {
    .table = "ecarts_caisse",
    .libelle = "type_ecart",
    .colonnes{
        {"session_caisse_id", cle(SESSIONS_CAISSE), obligatoire},
        {"type_ecart", texte(20), obligatoire, parmi({"FERMETURE", "CLOTURE"})},
        {"solde_theorique", nombre, obligatoire},
        {"solde_reel", nombre, obligatoire},
        {"ecart", nombre, obligatoire},
        {"utilisateur_login", texte(50)},
        {"date_constat", instant, obligatoire, du_jour},
        {"notes", texte_long},
    },
};

const ModelDef TICKETS_POS = {
    .table = "tickets_pos",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "client_nom", "facture_numero"},
    .tri = "date_ticket DESC, id DESC",
    .vue =
        "(SELECT t.*, s.numero AS session_numero, s.statut AS session_statut, c.libelle AS caisse_libelle FROM tickets_pos t"
        " LEFT JOIN sessions_caisse s ON s.id = t.session_caisse_id LEFT JOIN caisses c ON c.id = s.caisse_id)",
    .colonnes{
        {"numero", code(50), obligatoire, unique},
        {"session_caisse_id", cle(SESSIONS_CAISSE), obligatoire},
        {"depot_code", reference(DEPOTS)},
        {"date_ticket", instant, obligatoire, du_jour},
        {"client_code", reference(CLIENTS)},
        {"client_nom", texte(255)},
        {"total_ht", nombre},
        {"total_remise", nombre},
        {"total_taxes", nombre},
        {"total_ttc", nombre},
        {"montant_recu", nombre},
        {"montant_rendu", nombre},
        {"statut", texte(20), defaut("VALIDE"), suggere({{"VALIDE", a_traduire("Valide")}, {"ANNULE", a_traduire("Annulé")}})},
        {"suivi_stock", drapeau},
        {"caissier_login", reference(UTILISATEURS)},
        {"notes", texte_long},
        {"date_creation", instant},
        {"facture_numero", reference(ENTETES_DOCUMENTS)},
        {"date_annulation", instant},
        {"annule_par_login", texte(50)},
        {"motif_annulation", texte(200)},
    },
};

const ModelDef LIGNES_TICKETS_POS = {
    .table = "lignes_tickets_pos",
    .libelle = "designation",
    .colonnes{
        {"ticket_id", cle(TICKETS_POS), obligatoire},
        {"numero_ligne", entier, obligatoire},
        {"article_code", reference(ARTICLES), obligatoire},
        {"designation", texte(255)},
        {"quantite", nombre, defaut(1)},
        {"unite_code", reference(UNITES_MESURE)},
        {"prix_unitaire_ht", nombre},
        {"prix_unitaire_ttc", nombre},
        {"taux_remise", nombre},
        {"montant_remise", nombre},
        {"total_ligne_ht", nombre},
        {"total_taxes_ligne", nombre},
        {"total_ligne_ttc", nombre},
        {"tarif_code", texte(20)},
        {"promotion_code", texte(20)},
        {"conditionnement_id", cle(CONDITIONNEMENTS)},
        {"coefficient_stock", nombre, defaut(1)},
    },
};

const ModelDef TAXES_LIGNES_TICKETS_POS = {
    .table = "taxes_lignes_tickets_pos",
    .libelle = "taxe_code",
    .colonnes{
        {"ligne_ticket_id", cle(LIGNES_TICKETS_POS), obligatoire},
        {"taxe_code", reference(TYPES_TAXES), obligatoire},
        {"taux_applique", nombre},
        {"base_calcul", nombre},
        {"montant_taxe", nombre},
    },
};

// What a ticket was paid in one mode, change taken off.
const ModelDef PAIEMENTS_TICKETS_POS = {
    .table = "paiements_tickets_pos",
    .libelle = "mode_paiement_code",
    .colonnes{
        {"ticket_id", cle(TICKETS_POS), obligatoire},
        {"mode_paiement_code", reference(MODES_PAIEMENT), obligatoire},
        {"montant", nombre},
        {"reference", texte(255)},
    },
};

namespace pos_model {

std::optional<Row> session_active(DatabaseWorker& db, const Value& caisse_id) {
    return db.table("sessions_caisse").where("caisse_id", "=", caisse_id).where("statut", "<>", "CLOTUREE").first();
}

std::optional<Row> derniere_cloturee(DatabaseWorker& db, const Value& caisse_id) {
    return db.table("sessions_caisse")
        .where("caisse_id", "=", caisse_id)
        .where("statut", "=", "CLOTUREE")
        .order_by("date_cloture DESC, id", "DESC")
        .first();
}

modeles::Recherche recherche(const FiltreTickets& filtre) {
    modeles::Recherche r{.texte = filtre.texte};
    if (!filtre.statut.empty()) r.criteres.mettre("statut", filtre.statut);
    if (filtre.session_id) r.criteres.mettre("session_caisse_id", filtre.session_id);
    if (!filtre.date_debut.empty()) r.et("date_ticket >= ?", {filtre.date_debut.substr(0, 10)});
    if (!filtre.date_fin.empty()) r.et("date_ticket <= ?", {filtre.date_fin.substr(0, 10) + " 23:59:59"});
    return r;
}

ResumeTickets resume(DatabaseWorker& db, const modeles::Recherche& tickets) {
    const Row r = modeles::calculer(db, TICKETS_POS, tickets,
                                    "COUNT(*) AS nombre, COUNT(facture_numero) AS factures,"
                                    " SUM(CASE WHEN statut = 'ANNULE' THEN 1 ELSE 0 END) AS annules,"
                                    " SUM(CASE WHEN statut = 'VALIDE' THEN total_ttc ELSE 0 END) AS total")
                      .front();
    return {r.entier("nombre"), r.entier("annules"), r.entier("factures"), arrondi(r.reel("total"), 2)};
}

}  // namespace pos_model
