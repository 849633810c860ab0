#pragma once
// What a session sold and what its drawer should hold: an X reads it at any moment, a Z is the final report of a session closed
// for good. Z of a register are numbered 1, 2, 3 … in the order of the closings, and carry the running total of its sales.

#include "services/caisse/sessions_caisse.h"

namespace rapport_caisse {

struct ParMode {
    std::string code, libelle;
    bool especes = false;
    double montant = 0;
};
struct Resume {
    std::string numero, statut;
    double fond_de_caisse = 0;             // with what should have been there when it was opened
    double ecart_ouverture = 0;            // what was missing then, negative
    std::int64_t nombre = 0, annules = 0;  // tickets that count, and those cancelled
    double total_ttc = 0;
    std::vector<ParMode> par_mode = {};  // by label
    double especes_attendues = 0;        // what the drawer should hold now

    /// What else went into the drawer, or out of it: neither the float nor these sales.
    double autres_mouvements() const;
};
/// For who is about to close it.
Resume resume(DatabaseWorker& db, std::int64_t session_id);

struct Z {
    std::int64_t numero = 0, nb_tickets = 0;
    double total_ttc = 0;
    double cumul_ttc = 0;  // sales of the register since its first Z, this one included
    std::string date = {};
};
/// The Z of a session closed for good, written with those that are missing before it; nothing for another session.
std::optional<Z> enregistrer_z(DatabaseWorker& db, std::int64_t session_id);
/// Writes those that closings of an older version lack, a few at a time, for as long as `continuer` says: the next closing would
/// stand still for all of them.
void numeroter_les_anciennes(DatabaseWorker& db, const std::function<bool()>& continuer);
/// The last one of a register, all zero without any; never fails.
Z dernier_z(DatabaseWorker& db, std::int64_t caisse_id);

struct Taxe {
    std::string code;
    double taux = 0, base = 0, montant = 0;
};
struct Famille {
    std::string libelle;
    double quantite = 0, total_ttc = 0;
};
struct Rapport : Resume {
    std::optional<std::int64_t> numero_z = {};  // an X has none
    double cumul_precedent = 0, cumul_ttc = 0;  // sales of the register before and after this session
    bool afficher_cumul = true;                 // a setting
    std::string caisse_libelle = {};
    std::string caissier_login = {};  // who opened the session
    std::string date_ouverture = {}, date_fermeture = {}, date_cloture = {}, cloture_par_login = {};
    std::string premier_ticket = {}, dernier_ticket = {};
    double montant_annule = 0;
    std::int64_t en_attente = 0;  // parked tickets
    double total_brut_ht = 0, total_remise = 0, total_ht = 0, total_taxes = 0;
    std::vector<Taxe> taxes = {};        // by code
    std::vector<Famille> familles = {};  // by label
    std::vector<std::string> factures = {};
    double especes_ventes = 0, especes_rendues = 0;  // by sales, and by cancellations
    double autres_entrees = 0, autres_sorties = 0;
    double corrige = 0;  // so much of both: mistakes and what took them back
    std::optional<double> especes_comptees = {}, ecart = {};

    bool est_z() const { return statut == sessions_caisse::CLOTUREE; }
};
Rapport rapport(DatabaseWorker& db, std::int64_t session_id);

/// What the owner is told when the program starts, ready to show: what drawers missed or had too much since a week; and once, in
/// a base of an older version, the cash that no drawer holds.
std::vector<std::string> avis(DatabaseWorker& db);

}  // namespace rapport_caisse
