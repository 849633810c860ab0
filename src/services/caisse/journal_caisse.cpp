/*
 * Rebuilds the history of one register's drawer from its stored sessions, movements and counts,
 * and gives its balance at a chosen moment. `lire` starts from `solde_avant`, lets three helpers
 * append their lines to the same vector, sorts these by date, then walks them once to set running
 * balances and totals. Both entry points take count differences from `ecarts`, so a count weighs
 * the same in a starting balance as in a line. A period runs from its first day up to, but
 * without, the day after its last.
 */
#include "services/caisse/journal_caisse.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "services/caisse/sessions_caisse.h"
#include "services/droits/salaires.h"
#include "utils/langues.h"

#include <algorithm>

namespace journal_caisse {

namespace {

/// What counting its drawer changed in a session. Each row of `ecarts_caisse` holds the whole difference, so a later one counts
/// for what it adds; the last end of the session may have found none, and leaves no row.
std::vector<Ligne> ecarts(DatabaseWorker& db, const Row& session) {
    // Differences found at an opening are left out: `ajouter_fonds` reports them, and
    // `solde_avant` starts from an opening balance that includes them. Rows of -5 then -3, and an
    // end without difference, give lines of -5, +2 and +3, which add up to 0.
    std::vector<Ligne> lignes;
    // The difference known so far. It moves on even where no line is written; a count that finds
    // the same difference again comes to 0 and adds nothing.
    double en_vigueur = 0;
    const auto constater = [&](double ecart, const std::string& date, const std::string& categorie, const std::string& login) {
        const double montant = arrondi(ecart - en_vigueur, 2);
        en_vigueur = ecart;
        if (montant != 0)
            lignes.push_back({.date = date,
                              .type = "ECART",
                              .categorie = categorie,
                              .libelle = tr("Écart de caisse (comptage)"),
                              .montant = montant,
                              .utilisateur_login = login});
    };
    // The order matters, since an amount is measured against the row before it; `id` settles rows
    // of the same date.
    for (const Row& e : db.table("ecarts_caisse")
                            .where("session_caisse_id", "=", session["id"])
                            .where("type_ecart", "<>", "OUVERTURE")  // that is in its float
                            .order_by("date_constat, id")
                            .get())
        constater(e.reel("ecart"), e.texte("date_constat"), e.texte("type_ecart"), e.texte("utilisateur_login"));
    // Without a carried balance there is no end to compare, and the rows above are the whole
    // result.
    if (session.est_null("solde_reporte")) return lignes;
    // One that was closed while it was paused keeps the figures of the pause.
    const bool a_la_cloture =
        !session.est_vide("date_cloture") &&
        (session.est_vide("date_fermeture") || session.texte("date_derniere_reouverture") >= session.texte("date_fermeture"));
    // Paused at 18:00 and closed at 20:00 without being reopened, a session gets the date,
    // category and login of the pause. An empty reopening date sorts before the pause date, which
    // leads to the same choice.
    constater(session.reel("solde_reporte") - session.reel("solde_theorique_fermeture"),
              session.texte(a_la_cloture ? "date_cloture" : "date_fermeture"), a_la_cloture ? "CLOTURE" : "FERMETURE",
              session.texte(a_la_cloture ? "cloture_par_login" : "caissier_login"));
    return lignes;
}

// Compares what a session opened with to what was left before it. With 100 carried over, 150 at
// the opening and a difference of -10, it writes an ECART of -10 and a FONDS of 60, together the
// 50 by which the drawer changed.
void ajouter_fonds(DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut, const std::string& lendemain,
                   std::vector<Ligne>& lignes) {
    const auto sessions = [&] { return db.table("sessions_caisse").where("caisse_id", "=", caisse_id); };
    // The first opening inside the period needs a balance from before it to be measured against;
    // with none, the comparison starts from 0.
    const auto precedente = sessions()
                                .where("date_ouverture", "<", debut)
                                .where_null("solde_reporte", false)
                                .order_by("date_ouverture DESC, id", "DESC")
                                .first();
    double reporte = precedente ? arrondi(precedente->reel("solde_reporte"), 2) : 0;
    for (const Row& s : sessions()
                            .where("date_ouverture", ">=", debut)
                            .where("date_ouverture", "<", lendemain)
                            .order_by("date_ouverture, id")
                            .get()) {
        const double ecart = sessions_caisse::ecart_ouverture(s), ajout = arrondi(s.reel("solde_ouverture") - reporte - ecart, 2);
        if (ecart != 0)
            lignes.push_back({.date = s.texte("date_ouverture"),
                              .type = "ECART",
                              .categorie = "OUVERTURE",
                              .libelle = tr("Écart de caisse à l'ouverture"),
                              .montant = ecart,
                              .utilisateur_login = s.texte("caissier_login")});
        if (ajout != 0)
            lignes.push_back(
                {.date = s.texte("date_ouverture"),
                 .type = "FONDS",
                 .libelle = ajout > 0 ? tr("Fonds de caisse ajouté à l'ouverture") : tr("Fonds de caisse retiré à l'ouverture"),
                 .montant = ajout,
                 .utilisateur_login = s.texte("caissier_login")});
        // A session that has not carried a balance over leaves the previous one in place for the
        // next comparison.
        if (!s.est_null("solde_reporte")) reporte = arrondi(s.reel("solde_reporte"), 2);
    }
}

// Selects movements by their own date, as their session may have opened before the period. The
// sign comes from the type: whatever is not ENTREE is counted as leaving the drawer.
void ajouter_mouvements(DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut, const std::string& lendemain,
                        std::vector<Ligne>& lignes) {
    for (const Row& m : salaires::taire(
             db, db.fetch_all("SELECT m.* FROM sessions_caisse s JOIN mouvements_caisse m ON m.session_caisse_id = s.id"
                              " WHERE s.caisse_id = ? AND m.date_mouvement >= ? AND m.date_mouvement < ?"
                              " ORDER BY m.date_mouvement, m.id",
                              {caisse_id, debut, lendemain}))) {
        const std::string type = m.texte("type_mouvement");
        const double montant = arrondi(m.reel("montant"), 2);
        lignes.push_back({.date = m.texte("date_mouvement"),
                          .type = type,
                          .categorie = m.texte("categorie"),
                          .libelle = m.texte("libelle"),
                          .beneficiaire = m.texte("beneficiaire"),
                          .mode_paiement = m.texte("mode_paiement"),
                          .montant = type == sessions_caisse::ENTREE ? montant : -montant,
                          .utilisateur_login = m.texte("utilisateur_login")});
    }
}

// Takes the sessions that were alive at some point of the period and filters their lines
// afterwards. The whole session has to be read first: with -5 on Monday and -3 on Tuesday, a
// journal of Tuesday shows +2, which cannot be known without Monday's row.
void ajouter_ecarts(DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut, const std::string& lendemain,
                    std::vector<Ligne>& lignes) {
    for (const Row& session : db.fetch_all("SELECT * FROM sessions_caisse WHERE caisse_id = ? AND date_ouverture < ?"
                                           " AND (statut <> 'CLOTUREE' OR date_cloture >= ?) ORDER BY date_ouverture, id",
                                           {caisse_id, lendemain, debut}))
        for (Ligne& ligne : ecarts(db, session))
            if (ligne.date >= debut && ligne.date < lendemain) lignes.push_back(std::move(ligne));
}

// Returns a reference, so that `lire` can add to the chosen total in place. Whatever is not FONDS,
// ECART or ENTREE lands in the outgoing total.
double& total(Journal& journal, const Ligne& ligne) {
    return ligne.type == "FONDS"                   ? journal.total_fonds
           : ligne.type == "ECART"                 ? journal.total_ecarts
           : ligne.type == sessions_caisse::ENTREE ? journal.total_entrees
                                                   : journal.total_sorties;
}

}  // namespace

// Counts what came strictly before `date`; what happens at that very moment belongs to the period
// that follows. This lets `lire` start from it without counting a line twice.
double solde_avant(DatabaseWorker& db, std::int64_t caisse_id, std::string_view date) {
    // The session that lived at this moment knows; without any, what the last one left.
    const auto vivante = db.fetch_one(
        "SELECT * FROM sessions_caisse WHERE caisse_id = ? AND date_ouverture < ?"
        " AND (statut <> 'CLOTUREE' OR date_cloture >= ?) ORDER BY date_ouverture DESC, id DESC",
        {caisse_id, date, date});
    // Between two sessions the drawer holds what the last one closed before `date` carried over,
    // or 0 where there is no such session.
    if (!vivante) {
        const auto derniere = db.fetch_one(
            "SELECT solde_reporte FROM sessions_caisse WHERE caisse_id = ? AND statut = 'CLOTUREE'"
            " AND date_cloture < ? ORDER BY date_cloture DESC, id DESC",
            {caisse_id, date});
        return derniere ? arrondi(derniere->reel("solde_reporte"), 2) : 0;
    }
    // An opening balance of 100, entries of 50, exits of 20 and a count of -5 before `date` give
    // 125.
    double solde =
        vivante->reel("solde_ouverture") + db.fetch_scalar(
                                                 "SELECT SUM(CASE type_mouvement WHEN 'ENTREE' THEN montant ELSE -montant END)"
                                                 " FROM mouvements_caisse WHERE session_caisse_id = ? AND date_mouvement < ?",
                                                 {(*vivante)["id"], date})
                                               .reel();
    for (const Ligne& ecart : ecarts(db, *vivante))
        if (ecart.date < date) solde += ecart.montant;
    return arrondi(solde, 2);
}

Journal lire(DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut, const std::string& fin) {
    // Both dates are checked before any query. The day after the last one serves as an exclusive
    // limit, so that any time on the last day still falls inside.
    const auto dernier = Date::lire(fin);
    if (!Date::lire(debut) || !dernier) throw ErreurMetier::saisie(tr("Date invalide."));
    const std::string lendemain = dernier->plus_jours(1).texte();
    Journal journal{.solde_ouverture = solde_avant(db, caisse_id, debut)};
    // The order of these three calls shows in the result, as the sort is stable: among lines with
    // the same date text, openings come before movements, and movements before counts.
    ajouter_fonds(db, caisse_id, debut, lendemain, journal.lignes);
    ajouter_mouvements(db, caisse_id, debut, lendemain, journal.lignes);
    ajouter_ecarts(db, caisse_id, debut, lendemain, journal.lignes);
    // Sorting has to come before the loop, since a line's balance builds on that of the line above
    // it.
    std::ranges::stable_sort(journal.lignes, {}, &Ligne::date);

    journal.solde_cloture = journal.solde_ouverture;
    for (Ligne& ligne : journal.lignes) {
        // Rounding at every step keeps binary fractions from piling up over a long period.
        journal.solde_cloture = ligne.solde_apres = arrondi(journal.solde_cloture + ligne.montant, 2);
        double& du_type = total(journal, ligne);
        // A SORTIE line is negative and is turned round here, so one of -30 raises `total_sorties`
        // by 30. Differences and floats keep their sign, and their totals may be negative.
        du_type = arrondi(du_type + (ligne.type == sessions_caisse::SORTIE ? -ligne.montant : ligne.montant), 2);
    }
    return journal;
}

}  // namespace journal_caisse
