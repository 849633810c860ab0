/*
 * Keeps, in `echeances_abonnements`, which periods of each contract were treated, and moves the
 * contract's end or status to match. Billed and ignored periods are both written through `noter`;
 * reads go through `grouper`, which keeps their first days alone, so the calendar skips a period
 * whichever way it was treated. The steps that follow the end of a contract read it and its
 * periods again from the database: they must run after the periods are written.
 */
#include "services/abonnements/abonnements_periodes.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/abonnements/abonnements_reglages.h"
#include "services/droits/rbac.h"
#include "utils/langues.h"

#include <algorithm>

namespace abonnements_periodes {

namespace {

std::unordered_map<std::int64_t, Traitees> grouper(const std::vector<Row>& rows) {
    std::unordered_map<std::int64_t, Traitees> toutes;
    // A row whose first day can't be read is left out, and a contract without rows has no entry at
    // all.
    for (const Row& r : rows)
        if (const auto jour = Date::lire(r.texte("periode_debut"))) toutes[r.entier("abonnement_id")].insert(*jour);
    return toutes;
}

// A period is stored under its first day, the key by which it is found treated later. `issue`
// brings what differs between billed and ignored. The date comes from the server, not from the
// station, and an empty login is stored as null.
void noter(DatabaseWorker& db, std::int64_t abonnement, const Periode& periode, Row issue) {
    const std::string login = rbac().current_login();
    db.insert("echeances_abonnements", issue.mettre({{"abonnement_id", abonnement},
                                                     {"periode_debut", periode.debut.texte()},
                                                     {"periode_fin", periode.fin.texte()},
                                                     {"createur_login", login.empty() ? Value() : Value(login)},
                                                     {"date_creation", db.maintenant_serveur()}}));
}

}  // namespace

Question question_traitees() {
    return {"SELECT abonnement_id, periode_debut FROM echeances_abonnements"};
}

std::unordered_map<std::int64_t, Traitees> traitees(DatabaseWorker& db) {
    return grouper(db.fetch_all(question_traitees()));
}

std::unordered_map<std::int64_t, Traitees> traitees(DatabaseWorker& db, const Params& abonnements) {
    return grouper(db.find_in("echeances_abonnements", "abonnement_id", abonnements));
}

Traitees traitees(DatabaseWorker& db, std::int64_t abonnement) {
    // `[]` gives an empty set to a contract that has no treated period.
    return traitees(db, Params{abonnement})[abonnement];
}

// No list means all contracts, but an empty list means none: it becomes `IN (NULL)`, which matches
// no row. With two ids the clause reads `IN (?, ?)`, and the values follow the date in the order
// of the placeholders.
Question question_sans_facture(const Date& jusqu_au, const std::optional<Params>& abonnements) {
    Params valeurs{jusqu_au.texte()};
    std::string de_ceux_ci;
    if (abonnements) {
        for (const Value& id : *abonnements) de_ceux_ci += de_ceux_ci.empty() ? "?" : ", ?", valeurs.push_back(id);
        de_ceux_ci = " AND p.abonnement_id IN (" + (de_ceux_ci.empty() ? "NULL" : de_ceux_ci) + ")";
    }
    // An invoice counts as gone when its row is missing, flagged as deleted or cancelled.
    return {"SELECT p.* FROM echeances_abonnements p WHERE p.statut = 'FACTUREE' AND p.periode_debut <= ?" + de_ceux_ci +
                " AND NOT EXISTS (SELECT 1 FROM entetes_documents e WHERE e.numero = p.document_numero"
                " AND e.deleted = 0 AND e.statut <> 'ANNULE') ORDER BY p.periode_debut, p.id",
            valeurs};
}

Row lire(DatabaseWorker& db, std::int64_t abonnement) {
    if (auto row = db.table("abonnements").where("id", "=", abonnement).first()) return std::move(*row);
    throw AbonnementError(tr("Abonnement introuvable."));
}

Row tenir(DatabaseWorker& db, std::int64_t abonnement) {
    // A write takes the row before it is read. On SQLite a block holds the whole file.
    db.tenir("abonnements", "statut", "id = ?", {abonnement});
    return lire(db, abonnement);
}

// The model gets the whole contract with the changes laid over it, but is asked to save the
// changed columns only. Its errors become the text of the refusal.
void modifier(DatabaseWorker& db, Row abonnement, const Row& changements) {
    std::vector<std::string> colonnes;
    for (const auto& [nom, valeur] : changements) colonnes.push_back(nom);
    BaseModel fiche(db, ABONNEMENTS, abonnement.mettre(changements));
    if (!fiche.save_columns(colonnes)) throw AbonnementError(en_texte(fiche.errors()));
}

void facturer(DatabaseWorker& db, std::int64_t abonnement, const Periode& periode, const Facture& facture) {
    noter(db, abonnement, periode,
          {{"statut", "FACTUREE"}, {"document_numero", facture.numero}, {"montant_ttc", facture.total_ttc}});
}

void ignorer(DatabaseWorker& db, std::int64_t abonnement, const Periode& periode, std::string_view motif) {
    // Trimmed before it is cut, so blanks at the start don't use up the 200 characters. A reason
    // made of blanks is stored as null.
    const std::string_view court = premiers_caracteres(rogner(motif), 200);
    noter(db, abonnement, periode, {{"statut", "IGNOREE"}, {"motif", court.empty() ? Value() : Value(court)}});
}

// Stored at the head of the reason and searched for by `ignorer_resiliation`: with another word,
// the marks already stored would no longer be recognised.
static constexpr const char* SUSPENSION = "Suspension";

/// `nature` is not translated: it is stored for everybody.
static int ignorer_arret(DatabaseWorker& db, const Row& abonnement, const char* nature, const char* colonne,
                         const Date& reprise) {
    const std::int64_t id = abonnement.entier("id");
    // Without a readable day of stop the span starts at `reprise` and is empty: nothing is marked.
    const Date depuis = Date::lire(abonnement.texte(colonne)).value_or(reprise);
    const std::string motif = nature + (" du " + fmt_date(depuis.texte())) + " au " + fmt_date(reprise.texte());
    // The calendar works on a copy that passes for active and billed in advance, so that a period
    // counts from the day it begins; the contract itself is unchanged. With monthly periods from
    // the 1st, a stop on 10 March and a return on 10 May mark April and May.
    const Calendrier calendrier(Row(abonnement).mettre({{"statut", "ACTIF"}, {"terme", "A_ECHOIR"}}));
    int marquees = 0;
    for (const Periode& p : calendrier.dues(traitees(db, id), reprise.plus_jours(-1), SIZE_MAX)) {
        // A period already begun on the day of the stop stays owed, like March above.
        if (p.debut < depuis) continue;
        ignorer(db, id, p, motif);
        ++marquees;
    }
    return marquees;
}

int ignorer_suspension(DatabaseWorker& db, const Row& abonnement, const Date& reprise) {
    return ignorer_arret(db, abonnement, SUSPENSION, "date_suspension", reprise);
}

// The marks to lift are known by their reason, which starts with the word for a suspension and
// ends with the day of termination, as `ignorer_arret` wrote it. Both must format dates alike. The
// number returned counts the periods newly marked, not those made due again.
int ignorer_resiliation(DatabaseWorker& db, const Row& abonnement, const Date& reprise) {
    // Terminated while it was suspended, it owed nothing up to that day; back before, it owes what is still to come.
    for (const Row& p : db.table("echeances_abonnements")
                            .where("abonnement_id", "=", abonnement["id"])
                            .where("statut", "=", "IGNOREE")
                            .where("periode_debut", ">=", reprise.texte())
                            .get())
        if (p["motif"].vue().starts_with(SUSPENSION) &&
            p["motif"].vue().ends_with(" au " + fmt_date(abonnement.texte("date_resiliation").substr(0, 10))))
            db.delete_from("echeances_abonnements", "id = ?", {p["id"]});
    return ignorer_arret(db, abonnement, "Résiliation", "date_resiliation", reprise);
}

void suivre_terme(DatabaseWorker& db, std::int64_t id) {
    const Row abonnement = lire(db, id);
    const auto fin = Date::lire(abonnement.texte("date_fin"));
    if (!fin || abonnement.texte("statut") != "ACTIF") return;
    const Traitees deja = traitees(db, id);
    if (!abonnement.vrai("reconduction_tacite")) {
        if (!Calendrier(abonnement).prochaine(deja)) modifier(db, abonnement, {{"statut", "TERMINE"}});
        return;
    }
    // At least one month: with zero the end would never move and the loop below would not stop.
    const int duree = static_cast<int>(std::max<std::int64_t>(abonnement.entier("duree_reconduction_mois", 12), 1));
    const auto debut = Date::lire(abonnement.texte("date_debut"));
    const auto reconduit = [&](int fois) { return abonnements_calendrier::fin_reconduite(debut, *fin, fois * duree); };
    // Ends are reckoned from the stored one, not from the previous result. With an end on 31
    // December 2024, renewals of 12 months and a last treated period that begins on 1 February
    // 2026, `fois` reaches 2 and the end becomes 31 December 2026. A period that begins on the
    // very last day renews nothing.
    int fois = 0;
    while (!deja.empty() && *deja.rbegin() > reconduit(fois)) ++fois;
    if (fois)
        modifier(db, abonnement,
                 {{"date_fin", reconduit(fois).texte()}, {"nb_reconductions", abonnement.entier("nb_reconductions") + fois}});
}

// An ended contract is tried as active on a copy, and is changed only if a period is left to
// treat. This comes before `suivre_terme`, which leaves alone any contract that isn't active.
void revoir_terme(DatabaseWorker& db, std::int64_t id) {
    const Row abonnement = lire(db, id), en_service = Row(abonnement).mettre("statut", "ACTIF");
    if (abonnement.texte("statut") == "TERMINE" && Calendrier(en_service).prochaine(traitees(db, id)))
        modifier(db, abonnement, {{"statut", "ACTIF"}});
    suivre_terme(db, id);
}

}  // namespace abonnements_periodes
