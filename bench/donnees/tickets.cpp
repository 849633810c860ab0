/*
 * Fills the till tables with a register, its sessions, tickets, lines, taxes and payments, using a
 * few INSERT ... SELECT statements instead of one statement per row. Each step reads rows written
 * by an earlier one, so their order matters. The amounts are constants that must agree from one
 * table to the next.
 */
#include "donnees/tickets.h"

#include <cstdio>

Value tickets_de_mesure::ecrire(DatabaseWorker& db, int jours, int par_jour, const Date& dernier) {
    Value caisse = db.fetch_scalar("SELECT id FROM caisses WHERE code = 'MESURE'");
    if (caisse.est_null())
        caisse = db.insert("caisses", {{"code", "MESURE"}, {"libelle", "Mesure"}, {"depot_code", "DEPOT-PRINCIPAL"}});
    // Tickets count here whatever their register; when there are enough, nothing more is written.
    if (db.fetch_scalar("SELECT COUNT(*) FROM tickets_pos").entier() >= jours * par_jour) return caisse;
    std::fprintf(stderr, "Création de %d tickets…\n", jours * par_jour);
    // This is the day before the first session, because i starts at 1: session number jours then
    // falls on dernier. With 500 tickets a day, one comes every 38,000 / 500 = 76 seconds, the
    // latest at 18:32:04, before the 19:00 closing.
    const std::string debut = dernier.plus_jours(-jours).texte(), par_session = std::to_string(par_jour),
                      secondes = std::to_string(38'000 / par_jour);
    const auto suite = [](int n) {
        return "WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " + std::to_string(n) + ") ";
    };
    db.bloc([&] {
        db.execute("INSERT INTO sessions_caisse (numero, caisse_id, caissier_login, statut, date_ouverture, date_cloture) " +
                       suite(jours) +
                       "SELECT 'S-' || i, ?, 'admin', 'CLOTUREE', date(?, i || ' days') || ' 08:00:00',"
                       " date(?, i || ' days') || ' 19:00:00' FROM n",
                   {caisse, debut, debut});
        // Integer division shares the tickets out: at 500 a day, tickets 1 to 500 join S-1 and 501
        // joins S-2.
        db.execute(
            "INSERT INTO tickets_pos (numero, session_caisse_id, date_ticket, client_code, total_ht, total_taxes, total_ttc,"
            " montant_recu, caissier_login) " +
            suite(jours * par_jour) + "SELECT 'T-' || i, s.id, substr(s.date_ouverture, 1, 11) || time('08:00', ((i % " +
            par_session + ") * " + secondes +
            ") || ' seconds'), (SELECT c.code FROM clients c WHERE i % 10 = 0 AND c.id = 1 + i % 1000), 3000, 540, 3540, 3540,"
            " 'admin' FROM n JOIN sessions_caisse s ON s.numero = 'S-' || (1 + (i - 1) / " +
            par_session + ")");
        // Three lines of 1180 make the 3540 of the ticket. The article id falls in 1 to 50,000,
        // and the JOIN drops a line whose article doesn't exist.
        for (const int l : {1, 2, 3})
            db.execute(
                "INSERT INTO lignes_tickets_pos (ticket_id, numero_ligne, article_code, designation, prix_unitaire_ht,"
                " prix_unitaire_ttc, total_ligne_ht, total_taxes_ligne, total_ligne_ttc) SELECT t.id, ?, a.code, a.designation,"
                " 1000, 1180, 1000, 180, 1180 FROM tickets_pos t JOIN articles a ON a.id = 1 + (t.id * 7919 + ? * 104729) % "
                "50000",
                {l, l});
        db.execute(
            "INSERT INTO taxes_lignes_tickets_pos (ligne_ticket_id, taxe_code, taux_applique, base_calcul, montant_taxe)"
            " SELECT id, 'TVA18', 18, 1000, 180 FROM lignes_tickets_pos");
        db.execute(
            "INSERT INTO paiements_tickets_pos (ticket_id, mode_paiement_code, montant)"
            " SELECT id, CASE id % 4 WHEN 0 THEN 'AIRTEL' ELSE 'ESP' END, 3540 FROM tickets_pos");
    });
    return caisse;
}
