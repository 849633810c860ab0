/*
 * Gathers what happened at the tills over some days into one list of operations, with totals by
 * payment mode and by cashier. `lire` checks the right, settles the period and hands a `Journal`
 * to `Lecture`, whose three passes read sessions, sales and cancellations into it. They share
 * `parcourir`, which puts the same period and register conditions on their queries, so `debut` and
 * `fin` must be set before the first pass. Sales and cancellations are summed apart; `lire` then
 * rounds them, derives the net and sorts the operations.
 */
#include "services/caisse/journal_pos.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "services/caisse/poste_de_vente.h"
#include "services/droits/rbac.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

namespace journal_pos {

namespace {

struct Description {
    const char* libelle;
    int rang;  // among operations of the same second
};
// The table is indexed by the value of the enumerator, so its rows must stay in the order of
// `Genre`, and a new one needs its row here.
const Description& decrire(Genre genre) {
    static constexpr Description GENRES[] = {{a_traduire("Ouverture"), 0}, {a_traduire("Réouverture"), 0},
                                             {a_traduire("Vente"), 1},     {a_traduire("Annulation"), 2},
                                             {a_traduire("Fermeture"), 3}, {a_traduire("Clôture"), 4}};
    return GENRES[static_cast<int>(genre)];
}

// One moment in the life of a session, told by the columns of `sessions_caisse` that hold it.
// `date` also becomes part of the SQL text. A step without `solde` shows no balance.
struct Etape {
    Genre genre;
    const char *date, *caissier;
    const char *solde = nullptr, *mention = nullptr;
};
// Pause and closing read the same `solde_reel_fermeture` column, so `sessions` has to choose which
// of them shows it.
constexpr Etape ETAPES[] = {
    {Genre::OUVERTURE, "date_ouverture", "caissier_login", "solde_ouverture", a_traduire("Fond de caisse")},
    {Genre::REOUVERTURE, "date_derniere_reouverture", "reouvert_par_login"},
    {Genre::FERMETURE, "date_fermeture", "caissier_login", "solde_reel_fermeture", a_traduire("Espèces comptées")},
    {Genre::CLOTURE, "date_cloture", "cloture_par_login", "solde_reel_fermeture", a_traduire("Espèces comptées")},
};

/// Reads one journal: its period and its register are parameters of every query.
class Lecture {
public:
    // Keeps references to the database and the journal, which must outlive it.
    Lecture(DatabaseWorker& db, Journal& journal, std::int64_t caisse_id) : db_(db), journal_(journal), caisse_id_(caisse_id) {}

    // Runs one query a step: a session opened, paused and closed within the period gives three
    // operations, and one opened earlier still shows its closing. A null date fails the
    // comparisons, so a step not reached gives nothing.
    void sessions() {
        for (const Etape& etape : ETAPES)
            parcourir("SELECT s.*, c.libelle AS caisse FROM sessions_caisse s JOIN caisses c ON c.id = s.caisse_id WHERE ",
                      std::string("s.") + etape.date, "", [&](const Row& s) {
                          Operation o{.date = s.texte(etape.date), .genre = etape.genre, .reference = s.texte("numero")};
                          if (!caisse_id_) o.detail = s.texte("caisse");
                          if (const double ecart = sessions_caisse::ecart_ouverture(s);
                              ecart != 0 && etape.genre == Genre::OUVERTURE)
                              o.detail += (o.detail.empty() ? "" : " — ") +
                                          tr("Écart à l'ouverture : {montant}", {{"montant", affichage::montant(ecart)}});
                          // Falls back on the cashier of the session where the step names nobody.
                          o.caissier = s.texte(s.est_vide(etape.caissier) ? "caissier_login" : etape.caissier);
                          // What was counted at the close has taken the place of what the pause had found.
                          const bool remplace = etape.genre == Genre::FERMETURE && !s.est_vide("date_cloture");
                          // With 300 counted at the pause and 280 at the close, the column holds
                          // 280, which then appears on the closing line alone.
                          if (etape.solde && !remplace && !s.est_null(etape.solde)) {
                              o.mention = tr(etape.mention);
                              o.solde = arrondi(s.reel(etape.solde), 2);
                          }
                          ajouter(std::move(o));
                      });
    }

    // Reads payments first, because the pass over tickets takes the mode names from `modes`. A
    // ticket paid in two modes comes back as two payment rows, so tickets are counted and added up
    // in the second query, where each has one row.
    void ventes() {
        std::unordered_map<std::int64_t, std::vector<std::string>> modes;
        std::map<std::string, double> par_mode;
        parcourir(
            "SELECT t.id, t.statut, p.mode_paiement_code, p.montant, m.libelle FROM tickets_pos t"
            " JOIN sessions_caisse s ON s.id = t.session_caisse_id JOIN paiements_tickets_pos p ON p.ticket_id = t.id"
            " LEFT JOIN modes_paiement m ON m.code = p.mode_paiement_code WHERE ",
            "t.date_ticket", " ORDER BY p.id", [&](const Row& p) {
                // The LEFT JOIN keeps payments whose mode has no label; they appear under their
                // code.
                const std::string mode = p.texte(p.est_vide("libelle") ? "mode_paiement_code" : "libelle");
                auto& du_ticket = modes[p.entier("id")];
                // Two payments in the same mode name it once on the ticket, while both amounts
                // count below.
                if (!std::ranges::count(du_ticket, mode)) du_ticket.push_back(mode);
                if (p.texte("statut") == "VALIDE") par_mode[mode] += p.reel("montant");
            });
        for (const auto& [mode, montant] : par_mode) journal_.par_mode.push_back({mode, arrondi(montant, 2)});
        std::ranges::sort(journal_.par_mode,
                          [](const ParMode& a, const ParMode& b) { return comparer(a.libelle, b.libelle) < 0; });

        std::map<std::string, ParCaissier> caissiers;
        parcourir("SELECT t.* FROM tickets_pos t JOIN sessions_caisse s ON s.id = t.session_caisse_id WHERE ", "t.date_ticket",
                  "", [&](const Row& t) {
                      std::vector<std::string> details = {joindre(modes[t.entier("id")], ", "), t.texte("client_nom")};
                      if (!t.est_vide("facture_numero"))
                          details.push_back(tr("facture {numero}", {{"numero", t["facture_numero"]}}));
                      // Empty parts go before the joining, so that a ticket without a client
                      // leaves no dangling separator.
                      std::erase(details, "");
                      const double montant = t.reel("total_ttc");
                      ajouter({.date = t.texte("date_ticket"),
                               .genre = Genre::VENTE,
                               .reference = t.texte("numero"),
                               .detail = joindre(details, " — "),
                               .caissier = t.texte("caissier_login"),
                               .montant = arrondi(montant, 2)});
                      // Counts a ticket even if it was cancelled since, as `annulations` takes it
                      // off on its own day. A sale of 100 cancelled the next day leaves 100 in the
                      // first day's total and -100 in the next day's net.
                      ++journal_.nombre;
                      journal_.total_ventes += montant;
                      // By cashier, as by mode, only valid tickets count, so these sums can differ
                      // from `net`.
                      if (t.texte("statut") != "VALIDE") return;
                      ParCaissier& du_caissier = caissiers[t.texte("caissier_login")];
                      ++du_caissier.nombre;
                      du_caissier.montant += montant;
                  });
        for (const auto& [login, total] : caissiers)
            journal_.par_caissier.push_back({login, total.nombre, arrondi(total.montant, 2)});
    }

    // Selects by the day of cancellation, whatever the day of the sale. The operation gets the
    // opposite sign, while `total_annule` adds up the amounts as sold, for `lire` to subtract.
    void annulations() {
        parcourir(
            "SELECT t.* FROM tickets_pos t JOIN sessions_caisse s ON s.id = t.session_caisse_id WHERE t.statut = 'ANNULE' AND ",
            "t.date_annulation", "", [&](const Row& t) {
                ajouter({.date = t.texte("date_annulation"),
                         .genre = Genre::ANNULATION,
                         .reference = t.texte("numero"),
                         .detail = t.texte("motif_annulation"),
                         .caissier = t.texte("annule_par_login"),
                         .montant = arrondi(-t.reel("total_ttc"), 2)});
                ++journal_.annules;
                journal_.total_annule += t.reel("total_ttc");
            });
    }

private:
    // `debut` has to end in WHERE or AND, as a condition follows directly, and must name
    // `sessions_caisse` as `s`; `suite` comes last, for an ORDER BY. Values are bound in the order
    // of their question marks: start, end, then the register if one is chosen.
    void parcourir(const std::string& debut, const std::string& date, const std::string& suite,
                   const std::function<void(const Row&)>& fonction) {
        // The end is a bare day: without a time, a sale at 10:00 on that day would fall outside.
        Params valeurs{journal_.debut, journal_.fin + " 23:59:59"};
        if (caisse_id_) valeurs.emplace_back(caisse_id_);
        db_.parcourir(debut + date + " >= ? AND " + date + " <= ?" + (caisse_id_ ? " AND s.caisse_id = ?" : "") + suite, valeurs,
                      [&](const Row& row) {
                          fonction(row);
                          return true;
                      });
    }
    // Cuts to `YYYY-MM-DD HH:MM:SS`, as fractions of a second would otherwise decide the order
    // before the rank is looked at.
    void ajouter(Operation operation) {
        operation.date = operation.date.substr(0, 19);
        journal_.operations.push_back(std::move(operation));
    }

    DatabaseWorker& db_;
    Journal& journal_;
    const std::int64_t caisse_id_;
};

}  // namespace

std::string libelle(Genre genre) {
    return tr(decrire(genre).libelle);
}

Journal lire(DatabaseWorker& db, const Periode& periode) {
    rbac().exiger(poste_de_vente::RESSOURCE, "LIST", tr("Vous n'avez pas le droit de consulter les tickets."));
    Journal journal{.debut = periode.debut.empty() ? db.maintenant_serveur().substr(0, 10) : periode.debut.substr(0, 10)};
    journal.fin = periode.fin.empty() ? journal.debut : periode.fin.substr(0, 10);
    // Reversed limits are exchanged, not refused: without a start and with an end last week, the
    // period runs from that day to today.
    if (journal.fin < journal.debut) std::swap(journal.debut, journal.fin);
    if (periode.caisse_id)
        journal.caisse_libelle = db.fetch_scalar("SELECT libelle FROM caisses WHERE id = ?", {periode.caisse_id}).texte();

    Lecture lecture(db, journal, periode.caisse_id);
    lecture.sessions();
    lecture.ventes();
    lecture.annulations();
    // The passes add up unrounded amounts; rounding comes once, before the net is taken.
    for (double* total : {&journal.total_ventes, &journal.total_annule}) *total = arrondi(*total, 2);
    journal.net = arrondi(journal.total_ventes - journal.total_annule, 2);
    // Operations arrive grouped by pass, so the order of time is made here. Within one second the
    // rank decides, then the reference.
    std::ranges::stable_sort(journal.operations, {},
                             [](const Operation& o) { return std::tuple(o.date, decrire(o.genre).rang, o.reference); });
    return journal;
}

}  // namespace journal_pos
