/*
 * Works out what parties owe, or are owed, by spending each party's credit on its unpaid invoices,
 * oldest due date first, and adding up the rest by due date. The totals by party go through
 * `lire_dus`, which sets refunds apart, has `lire_factures` add up the invoices, then puts the
 * refunds back. On a server, parties without credit are summed in SQL; the others are read invoice
 * by invoice through `lire_ouvertes`. The sums before each asked day are cumulative and known by
 * their position, so whoever asks for the days and whoever reads the sums must agree on their
 * order.
 */
#include "services/rapports/indicateurs_echeances.h"

#include "base/textes.h"
#include "db/marques.h"
#include "db/par_index.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

namespace indicateurs {

using documents_comptes::Condition;

namespace {

// An invoice without a due date is due on the day it was made. The expression needs the header
// table to be named `e`.
const std::string ECHEANCE = "COALESCE(e.date_echeance, e.date_document)";

const char* table(tiers_model::Type type) {
    return type == CLIENT ? "clients" : "fournisseurs";
}

/// The invoices of one side, or of one party, on `e` that no payment settled whole.
Condition ouvertes(tiers_model::Type type, std::int64_t tiers_id, PerimetreVentes perimetre = PerimetreVentes::TOUT) {
    // Those of one party are found by their own index, not by that of all that is unpaid.
    Condition c{(tiers_id ? sans_index("e.type_document") : "e.type_document") + " = ? AND " + reste_a_payer::condition("e"),
                {type == CLIENT ? "FACTURE_VENTE" : "FACTURE_ACHAT"}};
    // The kind of party goes with the number, as clients and suppliers are numbered in separate
    // tables.
    if (tiers_id) c.et("e.tiers_type = ? AND e.tiers_id = ?", {tiers_model::nom(type), tiers_id});
    // The perimeter narrows clients alone; for suppliers it is ignored.
    if (type == CLIENT && perimetre != PerimetreVentes::TOUT) c.et(perimetre_ventes::clause_perimetre(perimetre, "e"));
    return c;
}

using Credits = std::map<std::int64_t, double>;  // by party

// `du` starts as the unpaid amount and goes down as the credit of the party is spent.
struct Ouverte {
    std::int64_t id, tiers_id;
    std::int32_t document, echeance;  // days
    double du;
};
/// The credit of a party pays what is due first. `de`: of these parties alone.
std::vector<Ouverte> lire_ouvertes(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers_id, const Credits& credits,
                                   const Params& de = {}) {
    std::vector<Ouverte> lues;
    // No perimeter is applied here: a credit pays the oldest invoice whichever perimeter it
    // belongs to. Leaving some out would spend the credit on the wrong ones, so callers filter
    // after this.
    Condition c = ouvertes(type, tiers_id);
    // "+": all have what is unpaid read once; some of them have thousands of paid invoices.
    if (!de.empty()) c.et("+e.tiers_id IN (" + marques(de.size()) + ")", de);
    const Devise devise(db);
    db.parcourir(
        "SELECT e.id, e.tiers_id, e.date_document, " + ECHEANCE + ", e.montant_restant FROM entetes_documents e WHERE " + c.sql,
        c.valeurs, [&](const Row& r) {
            lues.push_back({r.valeur(0).entier(), r.valeur(1).entier(), en_jour(r.valeur(2).vue()), en_jour(r.valeur(3).vue()),
                            devise.arrondir(r.valeur(4).reel())});
            return true;
        });
    const std::unordered_map<std::int64_t, double> par_tiers(credits.begin(), credits.end());
    // Pointers into `lues`, valid because nothing is added to it from here on. Sorting them leaves
    // the invoices themselves in the order they were read.
    std::vector<Ouverte*> payees;
    if (!credits.empty())
        for (Ouverte& o : lues)
            if (par_tiers.contains(o.tiers_id)) payees.push_back(&o);
    // The document date and then the id settle equal due dates, so the same invoice is paid by the
    // credit at each reading.
    std::ranges::sort(payees, [](const Ouverte* a, const Ouverte* b) {
        return std::tie(a->tiers_id, a->echeance, a->document, a->id) < std::tie(b->tiers_id, b->echeance, b->document, b->id);
    });
    // No party may be numbered 0, which stands for none yet.
    std::int64_t tiers = 0;
    double credit = 0;
    for (Ouverte* o : payees) {
        // The credit is taken afresh when the party changes, which works because the sort put the
        // invoices of a party together.
        if (o->tiers_id != tiers) credit = par_tiers.at(tiers = o->tiers_id);
        // A credit of 100 on invoices of 60 and 70 takes 60, then 40, and leaves 0 and 30 due. A
        // negative credit would raise what is due instead, which is why `lire_dus` removes those
        // first.
        const double pris = std::min(credit, o->du);
        o->du -= pris;
        credit -= pris;
    }
    return lues;
}

/// What is due, and on how many invoices.
struct Part {
    double du = 0;
    std::int64_t factures = 0;
};
struct DuTiers : Part {
    std::int32_t echeance = 0;       // the oldest
    // Cumulative, so an invoice may count in several. Seven places hold the six days of
    // `du_resume` and the one that `echeancier` adds; asking for more would write past the end.
    std::array<Part, 7> avant = {};  // of it, what is due before each of the days that were asked for
};
using Dus = std::map<std::int64_t, DuTiers>;  // by party
/// Which due dates: from one day on, and before another; empty for all.
struct Echeances {
    std::string de = {}, avant = {};
    std::vector<std::string> jours = {};  // of `DuTiers::avant`

    // The lower bound is included and the upper one is not, as in the tests of `lire_factures` and
    // `lire_dus`, which must stay alike.
    void poser(Condition& c) const {
        if (!de.empty()) c.et(ECHEANCE + " >= ?", {de});
        if (!avant.empty()) c.et(ECHEANCE + " < ?", {avant});
    }
};
/// What each party owes, as a server adds it up, but those in `credits`.
Dus demander_dus(DatabaseWorker& db, const Condition& c, const Echeances& voulues, const Credits& credits) {
    const std::string restant = dettes::restant(db, "e");
    std::string sommes;
    Params valeurs;
    // Each day adds two columns, the amount and the number of invoices, and each has its own
    // placeholder: hence the day is given twice.
    for (const auto& jour : voulues.jours) {
        for (const std::string& quoi : {restant, std::string("1")})
            sommes += ", SUM(CASE WHEN " + ECHEANCE + " < ? THEN " + quoi + " ELSE 0 END)";
        valeurs.insert(valeurs.end(), 2, jour);
    }
    // The conditions come after the sums in the SQL, so their values follow those of the days.
    valeurs.insert(valeurs.end(), c.valeurs.begin(), c.valeurs.end());
    Dus dus;
    db.parcourir("SELECT e.tiers_id, SUM(" + restant + "), COUNT(*), MIN(" + ECHEANCE + ")" + sommes +
                     " FROM entetes_documents e WHERE " + c.sql + " GROUP BY e.tiers_id",
                 valeurs, [&](const Row& r) {
                     // A plain sum cannot tell which invoices a credit pays, so these parties are
                     // left for `lire_ouvertes`.
                     if (credits.contains(r.valeur(0).entier())) return true;
                     DuTiers& d = dus[r.valeur(0).entier()];
                     d = {{r.valeur(1).reel(), r.valeur(2).entier()}, en_jour(r.valeur(3).vue())};
                     // The pairs start after the four fixed columns: the day at index 2 is read
                     // from columns 8 and 9.
                     for (std::size_t i = 0; i < voulues.jours.size(); ++i)
                         d.avant[i] = {r.valeur(4 + 2 * i).reel(), r.valeur(5 + 2 * i).entier()};
                     return true;
                 });
    return dus;
}
/// What each party owes. From a server it comes as one sum a party; only where a credit pays some of it, invoice by invoice. A
/// file gives its invoices in less time than it groups them.
Dus lire_factures(DatabaseWorker& db, tiers_model::Type type, PerimetreVentes perimetre, const Echeances& voulues,
                  const Credits& credits) {
    constexpr std::size_t PEU = 1000;  // Firebird takes no longer list than 1500
    Condition c = ouvertes(type, 0, perimetre);
    Dus dus;
    Params tiers;
    // With more credits than the list may hold, nothing is asked of the server as sums and all
    // invoices are read one by one, as from a file.
    if (!db.est_sqlite() && credits.size() <= PEU) {
        voulues.poser(c);
        dus = demander_dus(db, c, voulues, credits);
        // Needed, not just quicker: an empty list of parties means all of them to `lire_ouvertes`,
        // and every invoice would be read again.
        if (credits.empty()) return dus;
        for (const auto& [id, _] : credits) tiers.emplace_back(id);
    }
    // `lire_ouvertes` spends credits over all perimeters, so the invoices that belong to this one
    // are listed apart and the rest dropped once the credits are spent.
    std::unordered_set<std::int64_t> gardees;
    const bool toutes = type == FOURNISSEUR || perimetre == PerimetreVentes::TOUT;
    if (!toutes)
        db.parcourir("SELECT e.id FROM entetes_documents e WHERE " + c.sql, c.valeurs,
                     [&](const Row& r) { return gardees.insert(r.valeur(0).entier()), true; });
    std::vector<std::int32_t> jours;
    for (const auto& jour : voulues.jours) jours.push_back(en_jour(jour));
    // Days as numbers, to compare with those of `Ouverte`; an upper bound of 0 counts as none.
    const std::int32_t de = en_jour(voulues.de), avant = en_jour(voulues.avant);
    std::unordered_map<std::int64_t, DuTiers> lus;
    for (const Ouverte& o : lire_ouvertes(db, type, 0, credits, tiers)) {
        // What a credit paid whole is no longer due, and a remainder of half a cent or less counts
        // as paid.
        if (o.du <= DEMI_CENTIME || o.echeance < de || (avant && o.echeance >= avant) || (!toutes && !gardees.contains(o.id)))
            continue;
        DuTiers& d = lus[o.tiers_id];
        // The count tells whether a date was already set, since 0 in `echeance` is only its
        // starting value.
        if (!d.factures || o.echeance < d.echeance) d.echeance = o.echeance;
        const auto ajouter = [&](Part& part) { part.du += o.du, ++part.factures; };
        ajouter(d);
        for (std::size_t i = 0; i < jours.size(); ++i)
            if (o.echeance < jours[i]) ajouter(d.avant[i]);
    }
    // `insert` never replaces an entry, and none is lost: parties with a credit were skipped in
    // the sums, and on that path they are the only ones read here.
    dus.insert(lus.begin(), lus.end());
    return dus;
}
/// With what was refunded beyond a credit: it is due since that day, on no invoice.
Dus lire_dus(DatabaseWorker& db, tiers_model::Type type, PerimetreVentes perimetre, const Echeances& voulues) {
    // A negative balance without invoice is a refund beyond the credit.
    Credits credits = dettes::sans_facture(db, type), rendus;
    // The test moves as it removes: each negative entry is copied to `rendus`, and since a party
    // appears once the insertion succeeds and the entry leaves `credits`.
    std::erase_if(credits, [&](const auto& credit) { return credit.second < 0 && rendus.insert(credit).second; });
    Dus dus = lire_factures(db, type, perimetre, voulues, credits);
    // A refund is on no invoice, so it belongs to no perimeter and counts only when all of them
    // are asked for.
    if (perimetre != PerimetreVentes::TOUT) return dus;
    auto depuis = dettes::rendus_depuis(db, type, rendus);
    for (const auto& [id, rendu] : rendus) {
        const std::string& jour = depuis[id];
        // Days are compared as text here, with the same bounds as for invoices.
        if (jour < voulues.de || (!voulues.avant.empty() && jour >= voulues.avant)) continue;
        DuTiers& d = dus[id];
        if (!d.factures || en_jour(jour) < d.echeance) d.echeance = en_jour(jour);
        // `rendu` is negative, so subtracting it adds to the debt: -80 makes 80 more due. The
        // number of invoices does not change.
        d.du -= rendu;
        for (std::size_t i = 0; i < voulues.jours.size(); ++i)
            if (jour < voulues.jours[i]) d.avant[i].du -= rendu;
    }
    return dus;
}

/// Those of a state, by the day of the filter.
Echeances choisies(DatabaseWorker& db, const FiltreEcheances& filtre) {
    const Date date = date_reference(db, filtre.jour);
    // Due strictly before the day: an invoice due that very day is not late yet.
    if (filtre.etat == FiltreEcheances::ECHU) return {.avant = date.texte()};
    if (filtre.etat == FiltreEcheances::TOUT) return {};
    // One day more because the upper bound is excluded: from 1 March within 7 days gives before 9
    // March, so 8 March is included. Without a horizon there is no upper bound.
    return {.de = date.texte(), .avant = filtre.horizon_jours ? date.plus_jours(*filtre.horizon_jours + 1).texte() : ""};
}

/// More than 90 days late, 60, 30, late at all; and what is soon due.
Echeances du_resume(const Date& jour) {
    Echeances voulues;
    // `resumer` reads these by index: 0 to 2 for more than 90, 60 and 30 days late, 3 for late, 4
    // and 5 for due within 7 and 30 days, the last day included. Changing the order changes the
    // meaning of the summary.
    for (const int jours : {-90, -60, -30, 0, 8, 31}) voulues.jours.push_back(jour.plus_jours(jours).texte());
    return voulues;
}
ResumeEcheances resumer(const Dus& dus, std::int64_t tiers_id = 0) {
    ResumeEcheances r;
    for (const auto& [id, d] : dus) {
        if (tiers_id && id != tiers_id) continue;
        const double echu = d.avant[3].du;
        r.total += d.du;
        r.echu += echu;
        // Whatever is not late falls in the first slice.
        r.tranches[0] += d.du - echu;
        // Differences of cumulative sums give each slice. An invoice 45 days late is in `avant[2]`
        // and `avant[3]` but not in `avant[1]`, so it counts in slice 2 alone.
        for (std::size_t i = 1; i < 4; ++i) r.tranches[i] += d.avant[4 - i].du - d.avant[3 - i].du;
        r.tranches[4] += d.avant[0].du;
        // The late part is taken off, as the sums before a later day contain it too.
        r.a_venir_7 += d.avant[4].du - echu;
        r.a_venir_30 += d.avant[5].du - echu;
        r.nb_factures += d.factures;
        ++r.nb_tiers;
        r.nb_tiers_en_retard += echu > DEMI_CENTIME;
    }
    return r;
}

/// The rows of `echeances_par_tiers`: `part` is what counts of what a party owes.
template <typename Choisir>
std::vector<Row> nommer(DatabaseWorker& db, tiers_model::Type type, const Dus& dus, std::int64_t limite, Choisir part) {
    // Pointers into `dus`, which must outlive this list; equal amounts stay in order of party
    // number, that of the map.
    std::vector<std::pair<std::int64_t, const DuTiers*>> ordre;
    for (const auto& [id, d] : dus)
        if (part(d).du > DEMI_CENTIME) ordre.emplace_back(id, &d);
    std::ranges::stable_sort(ordre, [&](const auto& a, const auto& b) { return part(*a.second).du > part(*b.second).du; });
    // Cut before the names are read, so that only the parties shown are looked up.
    if (limite > 0 && std::ssize(ordre) > limite) ordre.resize(static_cast<std::size_t>(limite));
    Params cles;
    for (const auto& [id, _] : ordre) cles.emplace_back(id);
    std::map<std::int64_t, std::string> noms;
    for (const Row& t : db.find_in(table(type), "id", cles)) noms[t.entier("id")] = t.texte("raison_sociale");
    std::vector<Row> rows;
    // A party that was not found gets an empty name but keeps its row and amount. `echeance` is
    // its oldest due date of all that was read, not of `part` alone.
    for (const auto& [id, d] : ordre)
        rows.push_back({{"tiers_id", id},
                        {"nom", noms[id]},
                        {"nb", part(*d).factures},
                        {"du", part(*d).du},
                        {"echeance", en_date(d->echeance).texte()}});
    return rows;
}

}  // namespace

ResumeEcheances resume_echeances(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre) {
    // The state, the horizon and the limit of the filter play no part here: the slices need every
    // due date.
    return resumer(lire_dus(db, type, filtre.perimetre, du_resume(date_reference(db, filtre.jour))), filtre.tiers_id);
}

std::vector<Row> echeances_par_tiers(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre) {
    auto dus = lire_dus(db, type, filtre.perimetre, choisies(db, filtre));
    if (filtre.tiers_id) std::erase_if(dus, [&](const auto& d) { return d.first != filtre.tiers_id; });
    return nommer(db, type, dus, filtre.limite, [](const DuTiers& d) -> const Part& { return d; });
}

Echeancier echeancier(DatabaseWorker& db, tiers_model::Type type, const Date& jour, const Date& avant, std::int64_t limite) {
    Echeances voulues = du_resume(jour);
    // Lands in the seventh and last place of `DuTiers::avant`, where `avant.back()` finds it
    // below. The summary reads the six before it.
    voulues.jours.push_back(avant.texte());
    const Dus dus = lire_dus(db, type, PerimetreVentes::TOUT, voulues);
    return {resumer(dus), nommer(db, type, dus, limite, [](const DuTiers& d) -> const Part& { return d.avant.back(); })};
}

std::vector<Row> factures_ouvertes(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre) {
    const Date jour = date_reference(db, filtre.jour);
    const Echeances voulues = choisies(db, filtre);
    std::unordered_map<std::int64_t, double> dus;
    // Credits are spent first on all the open invoices, whatever the dates or the perimeter; the
    // query below then chooses which to show.
    for (const Ouverte& o : lire_ouvertes(db, type, filtre.tiers_id, dettes::credits(db, type, filtre.tiers_id)))
        if (o.du > DEMI_CENTIME) dus[o.id] = o.du;
    Condition c = ouvertes(type, filtre.tiers_id, filtre.perimetre);
    voulues.poser(c);
    std::vector<Row> rows;
    db.parcourir("SELECT e.id, e.numero, e.date_document, " + ECHEANCE +
                     " AS echeance, e.tiers_id, e.tiers_nom, e.total_ttc, e.montant_regle, " + dettes::restant(db, "e") +
                     " AS montant_restant, 0 AS du, 0 AS jours_retard, '' AS tranche FROM entetes_documents e WHERE " + c.sql +
                     " ORDER BY " + ECHEANCE + ", e.numero",
                 c.valeurs, [&](const Row& lue) {
                     Row r = lue;
                     const auto due = dus.find(r.entier("id"));
                     // Not in `dus` means that a credit paid it whole.
                     if (due == dus.end()) return true;
                     const std::string echeance = r.texte("echeance");
                     const auto due_le = Date::lire(echeance);
                     r.mettre("du", due->second)
                         .mettre("jours_retard", due_le ? jour - *due_le : 0)
                         .mettre("tranche", TRANCHES[tranche(echeance, jour)]);
                     rows.push_back(std::move(r));
                     // The limit is counted here and not in the SQL, where invoices already paid
                     // by a credit would use up places. Returning false ends the reading.
                     return filtre.limite <= 0 || std::ssize(rows) < filtre.limite;
                 });
    return rows;
}

std::vector<Row> rendus_en_trop(DatabaseWorker& db, tiers_model::Type type, const Date& jour, std::int64_t tiers_id) {
    auto rendus = dettes::sans_facture(db, type, tiers_id);
    // Positive balances are credits and not debts of the party.
    std::erase_if(rendus, [](const auto& rendu) { return rendu.second > 0; });
    Params cles;
    for (const auto& [id, _] : rendus) cles.emplace_back(id);
    auto depuis = dettes::rendus_depuis(db, type, rendus);
    std::vector<Row> rows;
    for (const Row& t : db.find_in(table(type), "id", cles)) {
        // The sign is turned, so that a refund reads as an amount due like that of an invoice.
        const double du = -rendus[t.entier("id")];
        const std::string& rendu_le = depuis[t.entier("id")];
        const auto le = Date::lire(rendu_le);
        rows.push_back({{"date_document", rendu_le},
                        {"echeance", rendu_le},
                        {"tiers_id", t["id"]},
                        {"tiers_nom", t["raison_sociale"]},
                        {"total_ttc", du},
                        {"montant_regle", 0},
                        {"montant_restant", du},
                        {"du", du},
                        {"jours_retard", le ? jour - *le : 0},
                        {"tranche", TRANCHES[tranche(rendu_le, jour)]}});
    }
    return rows;
}

std::vector<Row> balance(DatabaseWorker& db, tiers_model::Type type, const FiltreBalance& filtre) {
    const Date date = date_reference(db, filtre.jour);
    const std::string jour = date.texte();
    // This bound is included by the test below: an invoice due exactly 31 days after the day is
    // kept.
    const std::int32_t bientot = en_jour(date.plus_jours(31).texte());
    const bool tout = type == FOURNISSEUR || filtre.perimetre == PerimetreVentes::TOUT;
    // One day is asked for, so `avant[0]` is what is late. When all perimeters count, `du` is then
    // replaced by the overall balance, which may be negative; the late part and the oldest due
    // date stay as read here.
    auto dus = lire_dus(db, type, filtre.perimetre, {.jours = {jour}});
    // Whoever gave too much is owed something.
    if (tout)
        for (const auto& [id, du] : dettes::de_tous(db, type)) dus[id].du = du;

    Condition c = documents_comptes::documents(type == CLIENT ? Sens::VENTE : Sens::ACHAT, filtre.periode,
                                               type == CLIENT ? filtre.perimetre : PerimetreVentes::TOUT);
    // The values of the period come first, as the subquery stands before the search in the SQL.
    Condition gardes{.valeurs = c.valeurs};
    gardes.cherche(db, filtre.recherche, {"t.code", "t.raison_sociale"});
    // The period is tested inside the subquery, so a party without documents in it still gets a
    // row, with zeros.
    auto rows = db.fetch_all(
        "SELECT t.id AS tiers_id, t.code, t.raison_sociale, t.telephone1, t.mobile, t.email,"
        " COALESCE(v.nb_fac, 0) AS nb_fac, COALESCE(v.total, 0) AS total, COALESCE(v.regle, 0) AS regle,"
        " v.derniere, 0 AS du, 0 AS du_echu, '' AS plus_ancienne_echeance FROM " +
            std::string(table(type)) + " t LEFT JOIN (SELECT e.tiers_id, SUM(" + documents_comptes::FACTURE +
            ") AS nb_fac, SUM(" + documents_comptes::montant("e.total_ttc") + ") AS total, SUM(" +
            documents_comptes::montant("e.montant_regle") + ") AS regle, MAX(" + documents_comptes::JOUR_FACTURE +
            ") AS derniere FROM entetes_documents e WHERE " + c.sql + " GROUP BY e.tiers_id) v ON v.tiers_id = t.id WHERE " +
            gardes.sql + " ORDER BY t.code",
        gardes.valeurs);
    // The same pass fills the columns of a row and decides whether to drop it: true removes it.
    // The filling must come first, even for rows that are kept.
    std::erase_if(rows, [&](Row& r) {
        const auto trouve = dus.find(r.entier("tiers_id"));
        const DuTiers d = trouve == dus.end() ? DuTiers() : trouve->second;
        r.mettre("du", d.du).mettre("du_echu", d.avant[0].du).mettre("plus_ancienne_echeance", en_date(d.echeance));
        switch (filtre.parmi) {
            case FiltreBalance::DOIVENT: return d.du <= DEMI_CENTIME;
            case FiltreBalance::EN_RETARD: return d.avant[0].du <= DEMI_CENTIME;
            // Without any due date there is nothing soon due, so the party is dropped. Late ones
            // are kept, as their date is before the bound too.
            case FiltreBalance::SOUS_31_JOURS: return !d.echeance || d.echeance > bientot;
            default: return false;
        }
    });
    // `du` was not known to the query, hence a sort here; equal amounts stay in order of code.
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) { return a.reel("du") > b.reel("du"); });
    return rows;
}

std::optional<Row> situation_document(DatabaseWorker& db, std::string_view numero) {
    // Left joins, so that a document whose type or depot is not found is still returned, without
    // that label. `montant_restant` is that of the header: no credit is taken off.
    return db.fetch_one(
        "SELECT e.numero, e.type_document, t.libelle AS type, e.statut, e.tiers_type, e.tiers_id, e.tiers_nom,"
        " e.date_document, e.date_creation, e.createur_login, e.date_livraison_prevue, e.depot_code, d.libelle AS depot, "
        "e.total_net_ht,"
        " e.total_taxes, e.total_remise, e.total_ttc, e.montant_regle, e.montant_restant, " +
            ECHEANCE +
            " AS echeance FROM entetes_documents e LEFT JOIN types_documents t ON t.code = e.type_document"
            " LEFT JOIN depots d ON d.code = e.depot_code WHERE e.numero = ? AND e.deleted = 0",
        {numero});
}

}  // namespace indicateurs
