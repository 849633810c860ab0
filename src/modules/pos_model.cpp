/*
 * Defines the tables behind the cash registers, from the register and its sessions down to tickets
 * with their lines, taxes and payments, and the queries that read them. Movements, count
 * differences and tickets all hang from a session, and a session from its register. What a drawer
 * holds is worked out from the active session or, when there is none, from the last one closed for
 * good; that figure also stops a register with money in it from being disabled. Ticket lists build
 * their search with `recherche`, and the same search given to `resume` yields totals over the same
 * tickets.
 */
#include "modules/pos_model.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "utils/langues.h"

using namespace modele;

/// Money in a drawer that nobody uses would be in none of the figures that people read.
static void garder_l_argent(BaseModel& caisse) {
    // Only an existing register that is being saved as inactive needs the check: a new one has no
    // session yet, and an active one keeps its money in view.
    if (caisse.est_nouveau() || caisse["est_actif"].vrai()) return;
    // The stored row tells whether this save is what disables the register. One that was inactive
    // already can still have its label or notes changed, whatever its drawer holds.
    const auto avant = modeles::par_cle(caisse.db(), CAISSES, caisse.cle());
    if (!avant || !(*avant)["est_actif"].vrai()) return;
    // A drawer at zero or below does not block. The refusal is attached to `est_actif`, the field
    // that the user has to set back.
    if (const double contenu = pos_model::contenu(caisse.db(), caisse.cle()); contenu > 0)
        caisse.refuser("est_actif", tr("Il reste {montant} dans cette caisse : sortez cet argent avant de la désactiver.",
                                       {{"montant", milliers(nombre_en_texte(contenu))}}));
}

// `garder_l_argent` is the check of this definition, so it covers the saves made through the
// model; a direct SQL update of `est_actif` does not pass through it.
const ModelDef CAISSES = {
    .table = "caisses",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(100), obligatoire},
        {"depot_code", "Dépôt", reference(DEPOTS)},
        {"est_actif", "Caisse active", drapeau, defaut(1)},
        {"est_par_defaut", "Caisse par défaut", drapeau, seul},
        {"notes", "Notes internes", texte_long},
        {"date_creation", "Créé le", date},
    },
    .verifier = garder_l_argent,
};

// A user who may hold a register.
const ModelDef UTILISATEURS_CAISSES = {
    .table = "utilisateurs_caisses",
    .libelle = "caisse_id",
    .colonnes{
        {"utilisateur_id", "Utilisateur", cle(UTILISATEURS), obligatoire},
        {"caisse_id", "Caisse", cle(CAISSES), obligatoire},
    },
};

// A session is OUVERTE, FERMEE or CLOTUREE, and only the last is final for the queries below:
// `session_active` still returns a session that is FERMEE. The view adds the label of the register
// by a LEFT JOIN, so a session stays in the lists even if its register is not found. Sessions
// opened at the same moment are ordered by id.
const ModelDef SESSIONS_CAISSE = {
    .table = "sessions_caisse",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "caissier_login"},
    .tri = "date_ouverture DESC, id DESC",
    .vue = "(SELECT s.*, c.libelle AS caisse_libelle FROM sessions_caisse s LEFT JOIN caisses c ON c.id = s.caisse_id)",
    .sans_suite = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, unique},
        {"caisse_id", "Caisse", cle(CAISSES), obligatoire},
        {"caissier_login", "Caissier", reference(UTILISATEURS), obligatoire},
        {"statut", "Statut", texte(20), defaut("OUVERTE"),
         parmi({{"OUVERTE", a_traduire("Ouverte")}, {"FERMEE", a_traduire("Fermée")}, {"CLOTUREE", a_traduire("Clôturée")}})},
        {"solde_ouverture", "Solde ouverture", nombre, obligatoire, defaut(0)},
        {"solde_attendu", "Solde attendu à l'ouverture", nombre, nul},
        {"ecart_ouverture", "Écart à l'ouverture", nombre, nul},
        {"solde_theorique_fermeture", "Solde théorique à la fermeture", nombre, nul},
        {"solde_reel_fermeture", "Solde réel à la fermeture", nombre, nul},
        {"solde_reporte", "Solde reporté", nombre, nul},
        {"date_ouverture", "Ouverture", instant, obligatoire, du_jour},
        {"date_fermeture", "Date de fermeture", instant},
        {"date_cloture", "Date de clôture", instant},
        {"cloture_par_login", "Clôturé par", texte(50)},
        {"nb_reouvertures", "Réouvertures", entier},
        {"date_derniere_reouverture", "Dernière réouverture", instant},
        {"reouvert_par_login", "Rouvert par", texte(50)},
        {"notes_ouverture", "Notes d'ouverture", texte_long},
        {"notes_fermeture", "Notes de fermeture", texte_long},
        {"ouverture_automatique", "Ouverture automatique", drapeau},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
};

// Cash in or out of the drawer. Never changed: the opposite movement corrects it.
const ModelDef MOUVEMENTS_CAISSE = {
    .table = "mouvements_caisse",
    .libelle = "libelle",
    .cherche{"libelle", "beneficiaire"},
    .grande = true,
    .colonnes{
        {"session_caisse_id", "Session de caisse", cle(SESSIONS_CAISSE), obligatoire},
        {"type_mouvement", "Type", texte(20), obligatoire,
         parmi({{"ENTREE", a_traduire("Entrée")}, {"SORTIE", a_traduire("Sortie")}})},
        {"categorie", "Catégorie", texte(255), personnel},
        {"montant", "Montant", nombre, obligatoire, positif},
        {"libelle", "Libellé", texte(200), obligatoire},
        {"beneficiaire", "Bénéficiaire", texte(255), personnel},
        {"mode_paiement", "Mode de paiement", reference(MODES_PAIEMENT)},
        {"mouvement_corrige_id", "Mouvement corrigé", cle(MOUVEMENTS_CAISSE), personnel},
        {"a_la_main", "Saisi à la main", drapeau},
        {"reglement_numero", "N° règlement", texte(50), personnel},
        {"depense_numero", "N° dépense", texte(50)},
        {"utilisateur_login", "ID utilisateur système", texte(50), obligatoire},
        {"date_mouvement", "Date", instant, obligatoire, du_jour},
        {"date_creation", "Créé le", instant},
    },
};

// A difference found when the drawer is counted.
const ModelDef ECARTS_CAISSE = {
    .table = "ecarts_caisse",
    .libelle = "type_ecart",
    .colonnes{
        {"session_caisse_id", "Session de caisse", cle(SESSIONS_CAISSE), obligatoire},
        {"type_ecart", "Type d'écart", texte(20), obligatoire, parmi({"OUVERTURE", "FERMETURE", "CLOTURE"})},
        {"solde_theorique", "Solde théorique", nombre, obligatoire},
        {"solde_reel", "Solde réel", nombre, obligatoire},
        {"ecart", "Écart", nombre, obligatoire},
        {"utilisateur_login", "ID utilisateur système", texte(50)},
        {"date_constat", "Date du constat", instant, obligatoire, du_jour},
        {"notes", "Notes", texte_long},
    },
};

// The view brings the number and status of the session and the label of the register, so that
// lists can show and filter them without further queries. Both joins are LEFT JOINs: a ticket
// whose session or register is not found is still listed, with these columns empty.
const ModelDef TICKETS_POS = {
    .table = "tickets_pos",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "client_nom", "facture_numero"},
    .tri = "date_ticket DESC, id DESC",
    .vue =
        "(SELECT t.*, s.numero AS session_numero, s.statut AS session_statut, c.libelle AS caisse_libelle FROM tickets_pos t"
        " LEFT JOIN sessions_caisse s ON s.id = t.session_caisse_id LEFT JOIN caisses c ON c.id = s.caisse_id)",
    .grande = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, unique},
        {"session_caisse_id", "Session de caisse", cle(SESSIONS_CAISSE), obligatoire},
        {"depot_code", "Dépôt", reference(DEPOTS)},
        {"date_ticket", "Date", instant, obligatoire, du_jour},
        {"client_code", "Client", reference(CLIENTS)},
        {"client_nom", "Client", texte(255)},
        {"total_ht", "Total HT", nombre},
        {"total_remise", "Total des remises", nombre},
        {"total_taxes", "Total des taxes", nombre},
        {"total_ttc", "Total TTC", nombre},
        {"montant_recu", "Reçu", nombre},
        {"montant_rendu", "Rendu", nombre},
        {"statut", "Statut", texte(20), defaut("VALIDE"),
         suggere({{"VALIDE", a_traduire("Valide")}, {"ANNULE", a_traduire("Annulé")}})},
        {"suivi_stock", "Suivi du stock activé", drapeau},
        {"caissier_login", "Caissier", reference(UTILISATEURS)},
        {"notes", "Notes", texte_long},
        {"date_creation", "Créé le", instant},
        {"facture_numero", "Facture", reference(ENTETES_DOCUMENTS)},
        {"date_annulation", "Date d'annulation", instant},
        {"annule_par_login", "Annulé par", texte(50)},
        {"motif_annulation", "Motif d'annulation", texte(200)},
    },
};

// A line keeps its own designation, prices, discount and totals beside the article code, so that
// reading an old ticket does not depend on what the article costs today.
const ModelDef LIGNES_TICKETS_POS = {
    .table = "lignes_tickets_pos",
    .libelle = "designation",
    .colonnes{
        {"ticket_id", "Ticket", cle(TICKETS_POS), obligatoire},
        {"numero_ligne", "N° ligne", entier, obligatoire},
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"designation", "Désignation", texte(255)},
        {"quantite", "Quantité", nombre, defaut(1)},
        {"unite_code", "Unité de base", reference(UNITES_MESURE)},
        {"prix_unitaire_ht", "Prix unitaire HT", nombre},
        {"prix_unitaire_ttc", "Prix unitaire TTC", nombre},
        {"taux_remise", "Taux de remise", nombre},
        {"montant_remise", "Montant de la remise", nombre},
        {"total_ligne_ht", "Total HT", nombre},
        {"total_taxes_ligne", "Taxes de la ligne", nombre},
        {"total_ligne_ttc", "Total TTC", nombre},
        {"tarif_code", "Grille tarifaire", texte(20)},
        {"promotion_code", "Promotion", texte(20)},
        {"conditionnement_id", "Conditionnement", cle(CONDITIONNEMENTS)},
        {"coefficient_stock", "Coefficient de stock", nombre, defaut(1)},
    },
};

// Taxes have their own rows under a line, since one line can bear several; each keeps the rate and
// the base that gave its amount.
const ModelDef TAXES_LIGNES_TICKETS_POS = {
    .table = "taxes_lignes_tickets_pos",
    .libelle = "taxe_code",
    .colonnes{
        {"ligne_ticket_id", "Ligne du ticket", cle(LIGNES_TICKETS_POS), obligatoire},
        {"taxe_code", "Type de taxe", reference(TYPES_TAXES), obligatoire},
        {"taux_applique", "Taux appliqué", nombre},
        {"base_calcul", "Base de calcul", nombre},
        {"montant_taxe", "Montant de la taxe", nombre},
    },
};

// What a ticket was paid in one mode, change taken off.
const ModelDef PAIEMENTS_TICKETS_POS = {
    .table = "paiements_tickets_pos",
    .libelle = "mode_paiement_code",
    .colonnes{
        {"ticket_id", "Ticket", cle(TICKETS_POS), obligatoire},
        {"mode_paiement_code", "Mode de paiement", reference(MODES_PAIEMENT), obligatoire},
        {"montant", "Montant", nombre},
        {"reference", "Référence", texte(255)},
    },
};

namespace pos_model {

// Both OUVERTE and FERMEE sort after CLOTUREE, so the second range finds them, and the first
// catches any status that sorts before it. The two ranges stand in parentheses because AND binds
// tighter than OR: without them, sessions of other registers would match. There is no ORDER BY,
// which is sound only while a register has at most one session that is not CLOTUREE.
std::optional<Row> session_active(DatabaseWorker& db, const Value& caisse_id) {
    // Two ranges of an index: by "<>", engines read all the sessions that the register ever had.
    return db.table("sessions_caisse")
        .where("caisse_id", "=", caisse_id)
        .where_raw("(statut < 'CLOTUREE' OR statut > 'CLOTUREE')")
        .first();
}

// Gives nothing for a register that has never had a session closed for good; `contenu` then takes
// the drawer as empty.
std::optional<Row> derniere_cloturee(DatabaseWorker& db, const Value& caisse_id) {
    // The first argument carries a whole sort key of its own, and "DESC" applies to the id after
    // it: the latest closing comes first, and the highest id decides between two closings at the
    // same moment.
    return db.table("sessions_caisse")
        .where("caisse_id", "=", caisse_id)
        .where("statut", "=", "CLOTUREE")
        .order_by("date_cloture DESC, id", "DESC")
        .first();
}

// With an active session, the content is the opening balance plus its movements, corrected by the
// last count: `solde_reporte` takes the place of `solde_theorique_fermeture`. With an opening of
// 100, 50 in and 20 out, the sum is 130; if the theoretical balance was 130 and 125 was carried
// over, the result is 130 + 125 - 130 = 125. A movement of 10 entered afterwards makes it 135,
// without any change to the count.
double contenu(DatabaseWorker& db, const Value& caisse_id) {
    const auto active = session_active(db, caisse_id);
    if (!active) {
        const auto derniere = derniere_cloturee(db, caisse_id);
        return derniere ? arrondi(derniere->reel("solde_reporte"), 2) : 0;
    }
    // Any type but ENTREE is subtracted, so amounts have to be stored positive in both directions.
    // SUM over a session without movements is NULL, and the formula relies on `reel` reading that
    // as zero. The payment mode is not looked at: each movement of the session counts.
    const double mouvements = db.fetch_scalar(
                                    "SELECT SUM(CASE type_mouvement WHEN 'ENTREE' THEN montant ELSE -montant END)"
                                    " FROM mouvements_caisse WHERE session_caisse_id = ?",
                                    {(*active)["id"]})
                                  .reel();
    // Rounding to two decimals removes the residue of floating-point sums, which would otherwise
    // let an emptied drawer look as if it held a tiny amount and block `garder_l_argent`.
    return arrondi(
        active->reel("solde_ouverture") + mouvements + active->reel("solde_reporte") - active->reel("solde_theorique_fermeture"),
        2);
}

// A session that was opened automatically is listed only if it has a ticket. A cancelled ticket is
// enough to list it, yet it adds nothing to `total_ttc`, which sums VALIDE tickets alone and is
// NULL when there are none. The LEFT JOIN keeps the sessions that have no row in `z_caisse_pos`,
// with an empty `numero_z`.
std::vector<Row> dernieres_sessions(DatabaseWorker& db, const Value& caisse_id, std::int64_t limite) {
    return db.fetch_all(
        "SELECT s.id, s.numero, s.statut, s.caissier_login, s.date_ouverture, s.date_cloture, z.numero_z,"
        " (SELECT SUM(t.total_ttc) FROM tickets_pos t WHERE t.session_caisse_id = s.id AND t.statut = 'VALIDE') AS total_ttc"
        " FROM sessions_caisse s LEFT JOIN z_caisse_pos z ON z.session_caisse_id = s.id WHERE s.caisse_id = ?"
        " AND (s.ouverture_automatique = 0 OR EXISTS (SELECT 1 FROM tickets_pos t WHERE t.session_caisse_id = s.id))"
        " ORDER BY s.id DESC",
        {caisse_id}, {limite, {}});
}

// Translates the filter into a search without running it, so the same object can serve a page of
// tickets and its totals. A `session_id` of 0 stands for no session chosen.
modeles::Recherche recherche(const FiltreTickets& filtre) {
    modeles::Recherche r{.texte = filtre.texte};
    if (!filtre.statut.empty()) r.criteres.mettre("statut", filtre.statut);
    if (filtre.session_id) r.criteres.mettre("session_caisse_id", filtre.session_id);
    if (!filtre.date_debut.empty()) r.et("date_ticket >= ?", {filtre.date_debut.substr(0, 10)});
    // `date_ticket` holds a time, so a bare day as upper bound would leave out what was sold
    // during that day. An end of "2024-03-05 14:30" is cut to "2024-03-05" and becomes "2024-03-05
    // 23:59:59", which takes in the whole day.
    if (!filtre.date_fin.empty()) r.et("date_ticket <= ?", {filtre.date_fin.substr(0, 10) + " 23:59:59"});
    return r;
}

// COUNT(facture_numero) skips NULLs and so counts the tickets that were invoiced. A ticket whose
// status is neither VALIDE nor ANNULE is in the number of tickets but in neither of the two sums.
// An aggregate without GROUP BY returns one row even when nothing matches, hence `front()`.
ResumeTickets resume(DatabaseWorker& db, const modeles::Recherche& tickets) {
    const Row r = modeles::calculer(db, TICKETS_POS, tickets,
                                    "COUNT(*) AS nombre, COUNT(facture_numero) AS factures,"
                                    " SUM(CASE WHEN statut = 'ANNULE' THEN 1 ELSE 0 END) AS annules,"
                                    " SUM(CASE WHEN statut = 'VALIDE' THEN total_ttc ELSE 0 END) AS total")
                      .front();
    // The values follow the order of the fields in ResumeTickets, where `annules` comes before
    // `factures`, unlike in the SELECT. Both are integers, so swapping them would compile.
    return {r.entier("nombre"), r.entier("annules"), r.entier("factures"), arrondi(r.reel("total"), 2)};
}

}  // namespace pos_model
