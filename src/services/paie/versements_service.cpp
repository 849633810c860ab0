/*
 * Works out what an employee has been paid and what is still due, from salary payments whose notes
 * alone tie them to a payslip or a month. `versements` loads the payments once and sorts each into
 * settlement or advance; `verse` adds them up for a payslip and a period, and `regle` corrects
 * that sum for advances that the payslip has taken off itself. Balances, forecasts and the refusal
 * of a double payment rest on these. The functions that write a marker into the notes and those
 * that read it back share the same constants, so both must change together.
 */
#include "services/paie/versements_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "utils/langues.h"

#include <regex>

namespace versements_service {

namespace {

// Stored inside the notes of payments: with another wording here, those already saved would no
// longer be recognised and settlements would turn into advances.
constexpr std::string_view MARQUEUR_BULLETIN = "Bulletin de paie : ", MARQUEUR_IMPUTATION = "Avance imputée sur bulletin : ";

/// Letters are bytes here: "é" is two of them, in either case. Blanks have a limit: the search calls itself for each of them.
const std::regex& periode_notee() {
    // Compiled on the first call and kept. The two groups are the first and the last day; only
    // their shape is checked, so 2026-99-99 passes as well. The accented letters and the arrows
    // are alternatives, since a bracket class would match a single byte of them.
    static const std::regex motif(
        "p(?:e|é|É)riode\\s{0,9}:?\\s{0,9}(\\d{4}-\\d{2}-\\d{2})\\s{0,9}(?:→|->|–|—|-|à|À|au)\\s{0,9}(\\d{4}-\\d{2}-\\d{2})",
        std::regex::icase);
    return motif;
}

/// The word after a marker, without the punctuation around it.
std::string numero_apres(std::string_view marqueur, std::string_view notes) {
    // "Bulletin de paie : BUL-000012, solde" gives "BUL-000012": the word ends at the first blank,
    // then loses its comma. Only the first marker in the notes is read.
    const auto debut = notes.find(marqueur);
    if (debut == notes.npos) return {};
    std::string_view mot = rogner(notes.substr(debut + marqueur.size()));
    std::size_t fin = 0;
    while (fin < mot.size() && !longueur_blanc(mot.substr(fin))) ++fin;
    mot = mot.substr(0, fin);
    // A word made of punctuation alone gives an empty number. Past this test there is a character
    // to keep, so the search from the end finds one too.
    const auto premier = mot.find_first_not_of(".,;:");
    return premier == mot.npos ? "" : std::string(mot.substr(premier, mot.find_last_not_of(".,;:") - premier + 1));
}

// Looks for a number that is already known instead of cutting one out, which lets it hold blanks.
// The number must be followed by a blank or the end, after any punctuation: otherwise BUL-1 would
// be found in "BUL-12".
bool nomme(std::string_view marqueur, std::string_view notes, std::string_view numero) {
    const auto debut = notes.find(marqueur);
    if (debut == notes.npos || numero.empty()) return false;
    std::string_view suite = rogner(notes.substr(debut + marqueur.size()));
    // When only punctuation is left the search returns `npos`; the minimum turns that into the
    // whole length, as removing more than there is would be undefined.
    const auto ponctuation = [&] { suite.remove_prefix(std::min(suite.find_first_not_of(".,;:"), suite.size())); };
    ponctuation();
    if (!suite.starts_with(numero)) return false;
    suite.remove_prefix(numero.size());
    ponctuation();
    return suite.empty() || longueur_blanc(suite);
}

// Days written YYYY-MM-DD sort as text in calendar order. Both ends are included, so a period
// ending on 2026-03-31 crosses one that starts that day. An empty period crosses nothing.
bool se_croisent(const Periode& a, const Periode& b) {
    return !a.vide() && !b.vide() && a.debut <= b.fin && a.fin >= b.debut;
}

/// That it notes, or else its day.
Periode periode_de(const Row& reglement) {
    // Without a noted month the payment covers one day: paid on 2026-03-14, it goes from the 14th
    // to the 14th and falls into whichever period holds that day.
    const Periode notee = periode_du_reglement(reglement.texte("notes"));
    const std::string jour = reglement.texte("date_reglement").substr(0, 10);
    return notee.vide() ? Periode{jour, jour} : notee;
}

std::vector<Versement> versements(DatabaseWorker& db, std::string_view employe_code, std::string_view exclure = {}) {
    std::vector<Versement> tous;
    // Cancelled payslips are loaded too: a payment that names one stays tied to it, and doesn't
    // become an advance because the payslip was cancelled.
    const auto siens = db.fetch_all(
        "SELECT numero, periode_debut, periode_fin, statut FROM bulletins_paie WHERE employe_code = ?", {employe_code});
    for (const Row& row : db.fetch_all("SELECT r.numero, r.montant, r.date_reglement, r.notes FROM employes e"
                                       " JOIN reglements r ON r.tiers_type = 'EMPLOYE' AND r.tiers_id = e.id"
                                       " WHERE e.code = ? AND r.type_reglement = 'PAIEMENT_SALAIRE' AND r.statut <> 'ANNULE'"
                                       " ORDER BY r.date_reglement, r.id",
                                       {employe_code})) {
        // A payment that is being changed must not count against itself.
        if (row.texte("numero") == exclure) continue;
        const std::string notes = row.texte("notes");
        // One that names the payslip of somebody else pays him all the same.
        const auto regle = std::ranges::find_if(siens, [&](const Row& b) { return regle_bulletin(notes, b.texte("numero")); });
        tous.push_back({row.texte("numero"), row.reel("montant"), row.texte("date_reglement").substr(0, 10), notes,
                        regle == siens.end() ? "" : regle->texte("numero"), periode_de(row)});
        // Once a payslip of a part of the month has taken an advance off, that of the rest doesn't take it off again.
        for (const Row& b : siens) {
            // An advance noted for the whole of March and marked by the payslip of the 1st to the
            // 15th shrinks to those days, so the payslip of the 16th to the 31st no longer meets
            // it. The marker is ignored when its payslip is cancelled, or when the advance has
            // since been moved to days outside it.
            const Periode prise{b.texte("periode_debut").substr(0, 10), b.texte("periode_fin").substr(0, 10)};
            if (b["statut"].vue() != "ANNULE" && nomme(MARQUEUR_IMPUTATION, notes, b.texte("numero")) &&
                se_croisent(prise, tous.back().periode))
                tous.back().periode = prise;
        }
    }
    return tous;
}

// Adds the payments that settle `bulletin` whatever their day, and the advances that cross
// `periode`. With an empty number only the advances remain, which `regle` uses to tell the two
// apart. A payment that settles another payslip of the employee never counts, even inside the
// period.
double verse(const std::vector<Versement>& versements, const Periode& periode, std::string_view bulletin) {
    double total = 0;
    for (const Versement& v : versements) {
        if (v.bulletin.empty() ? se_croisent(v.periode, periode) : v.bulletin == bulletin) total += v.montant;
    }
    return arrondi(total, 2);
}

/// What counts against the net of a payslip: not the advances that a line of it has taken off already.
double regle(DatabaseWorker& db, const Devise& devise, const std::vector<Versement>& versements, const Periode& periode,
             std::string_view bulletin) {
    // With an advance of 50 000, a payslip that takes it off to reach a net of 150 000, and a
    // settlement of 100 000, the sum is 150 000. The 50 000 already in the net come off again: 100
    // 000 count as paid, and 50 000 are still due.
    double total = verse(versements, periode, bulletin);
    const double avances = verse(versements, periode, {});
    // The minimum protects the settlements: if the line takes off 60 000 and only 50 000 were
    // received, no more than 50 000 may leave the sum. The lines are not read when there is no
    // advance to correct.
    if (!bulletin.empty() && avances > 0)
        total -= std::min(avances, ligne_avance(paie_service::lignes_du_bulletin(db, bulletin)));
    return devise.arrondir(total);
}

}  // namespace

// Notes ----------------------------------------------------------------------------------------------------------------

std::string marqueur_bulletin(std::string_view bulletin_numero) {
    return std::string(MARQUEUR_BULLETIN).append(bulletin_numero);
}

std::string bulletin_du_reglement(std::string_view notes) {
    return numero_apres(MARQUEUR_BULLETIN, notes);
}

bool regle_bulletin(std::string_view notes, std::string_view bulletin_numero) {
    return nomme(MARQUEUR_BULLETIN, notes, bulletin_numero);
}

// Each line that holds a marker goes as a whole, with whatever else stands on it. A month noted on
// another line stays.
std::string sans_bulletins(std::string_view notes) {
    auto lignes = decouper(notes, "\n");
    std::erase_if(lignes, [](std::string_view ligne) {
        return ligne.find(MARQUEUR_BULLETIN) != ligne.npos || ligne.find(MARQUEUR_IMPUTATION) != ligne.npos;
    });
    return std::string(rogner(joindre(lignes, "\n")));
}

// A payslip number in the notes rules an advance out, whoever the payslip belongs to: no employee
// is known here to compare with.
bool avance_sur(const Row& reglement, const Periode& periode) {
    return bulletin_du_reglement(reglement.texte("notes")).empty() && se_croisent(periode_de(reglement), periode);
}

std::string bulletin_imputation(std::string_view notes) {
    return numero_apres(MARQUEUR_IMPUTATION, notes);
}

std::string inscrire_imputation(std::string_view notes, std::string_view bulletin_numero) {
    const std::string marqueur = std::string(MARQUEUR_IMPUTATION).append(bulletin_numero), avant = bulletin_imputation(notes);
    std::string texte(rogner(notes));
    if (avant.empty()) return texte + (texte.empty() ? "" : "\n") + marqueur;
    // Replaces from the marker to the end of the old number and leaves the text around it, so the
    // notes keep one marker when an advance passes from BUL-000012 to BUL-000015. The search for
    // the old number starts after the marker, as the same number may stand earlier in the notes.
    const auto debut = texte.find(MARQUEUR_IMPUTATION);
    return texte.replace(debut, texte.find(avant, debut + MARQUEUR_IMPUTATION.size()) + avant.size() - debut, marqueur);
}

Periode periode_du_reglement(std::string_view notes) {
    std::match_results<std::string_view::const_iterator> trouve;
    if (!std::regex_search(notes.begin(), notes.end(), trouve, periode_notee())) return {};
    // Copies the two days, since the matches only point into `notes`.
    return {trouve[1].str(), trouve[2].str()};
}

std::string inscrire_periode(std::string_view notes, const Periode& periode, const std::string& entete) {
    // "période" is left out of translation because the pattern has to read it back; only the
    // heading below is translated.
    const std::string marqueur = "période " + periode.debut + " → " + periode.fin, texte(rogner(notes));
    // "Prime, Période : 2026-02-01 au 2026-02-28" keeps "Prime, " and gets the new days in the
    // usual form. Only the first match is replaced, the one that `periode_du_reglement` reads.
    if (!periode_du_reglement(texte).vide())
        return std::regex_replace(texte, periode_notee(), marqueur, std::regex_constants::format_first_only);
    return (entete.empty() ? tr("Avance sur salaire") : entete) + " — " + marqueur + (texte.empty() ? "" : "\n" + texte);
}

// Sums -----------------------------------------------------------------------------------------------------------------

double Bulletin::solde() const {
    return arrondi(net - deja_verse, 2);
}

double Situation::reste() const {
    return arrondi(net - deja_verse, 2);
}

double montant_deja_verse(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                          std::string_view bulletin_numero, std::string_view exclure_reglement) {
    return Devise(db).arrondir(verse(versements(db, employe_code, exclure_reglement), periode, bulletin_numero));
}

std::vector<Versement> reglements_du_bulletin(DatabaseWorker& db, std::string_view employe_code,
                                              std::string_view bulletin_numero) {
    auto siens = versements(db, employe_code);
    // The test for empty matters when `bulletin_numero` is empty itself: the comparison alone
    // would then return the advances.
    std::erase_if(siens, [&](const Versement& v) { return v.bulletin.empty() || v.bulletin != bulletin_numero; });
    return siens;
}

std::vector<Versement> avances(DatabaseWorker& db, std::string_view employe_code, const Periode& periode) {
    auto percues = versements(db, employe_code);
    std::erase_if(percues, [&](const Versement& v) { return !v.bulletin.empty() || !se_croisent(v.periode, periode); });
    return percues;
}

// With 50 000 received and 20 000 on the line, 30 000 remain to be taken off. A line that exceeds
// what was received gives 0, not a negative deduction.
double Avances::a_deduire() const {
    return arrondi(std::max(0.0, percues - deja_deduite), 2);
}

// `net` is compared with what is still to be taken off, not with all that was received. The first
// test keeps a net of 0 from passing as covered by advances when there are none.
bool Avances::couvrent(double net) const {
    return percues > DEMI_CENTIME && a_deduire() + DEMI_CENTIME >= net;
}

// A line with the code of the advance but the type GAIN or INFO takes nothing off the net and is
// left out.
double ligne_avance(const std::vector<paie_service::Ligne>& lignes) {
    double total = 0;
    for (const auto& ligne : lignes)
        if (ligne.rubrique == paie_service::AVANCE && ligne.est_retenue()) total += ligne.montant;
    return arrondi(total, 2);
}

Avances avances_du_bulletin(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                            const std::vector<paie_service::Ligne>& lignes) {
    // No payslip number is passed, so settlements stay out and `percues` holds advances only.
    return {.percues = montant_deja_verse(db, employe_code, periode), .deja_deduite = ligne_avance(lignes)};
}

void tenir_employe(DatabaseWorker& db, std::string_view employe_code) {
    // On SQLite a block holds the whole file.
    db.tenir("employes", "code", "code = ?", {employe_code});
}

// Advances pass without a check, as no payslip limits them. For a settlement the employee is held
// before the balance is read; in the other order two stations could both see the same amount due.
void exiger_du(DatabaseWorker& db, std::string_view employe_code, const Row& reglement) {
    const std::string numero = bulletin_du_reglement(reglement.texte("notes"));
    if (numero.empty()) return;
    tenir_employe(db, employe_code);
    // The payment is in the database by now, so it is left out of the balance that it is measured
    // against. If others have paid 60 000 of 100 000, then 50 000 exceed the 40 000 left and are
    // refused.
    const auto dus = bulletins_non_soldes(db, employe_code, reglement.texte("numero"));
    const auto du =
        std::ranges::find_if(dus, [&](const Bulletin& b) { return regle_bulletin(reglement.texte("notes"), b.numero); });
    // A payslip that is fully paid or cancelled is not in the list, and the message then says that
    // 0 remains.
    if (du == dus.end() || reglement.reel("montant") > du->solde() + DEMI_CENTIME)
        throw ErreurMetier::conflit(tr("Le bulletin {numero} vient d'être payé sur un autre poste : il reste {reste} à payer.",
                                       {{"numero", numero}, {"reste", paie_service::francs(du == dus.end() ? 0 : du->solde())}}));
}

int imputer_avances(DatabaseWorker& db, std::string_view employe_code, const Periode& periode, std::string_view bulletin_numero) {
    int imputees = 0;
    for (const Versement& avance : avances(db, employe_code, periode)) {
        // Skipped advances are neither written nor counted, so a second run for the same payslip
        // returns 0. One that bears the marker of another payslip has it replaced.
        if (nomme(MARQUEUR_IMPUTATION, avance.notes, bulletin_numero)) continue;
        db.update("reglements", {{"notes", inscrire_imputation(avance.notes, bulletin_numero)}}, "numero = ?", {avance.numero});
        ++imputees;
    }
    return imputees;
}

std::string bulletin_couvrant(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                              std::string_view exclure_bulletin) {
    if (periode.vide()) return {};
    // Sharing one day is enough, as in `se_croisent`. Of two half-month payslips inside the
    // period, the one that starts first is returned.
    const auto bulletin = db.table("bulletins_paie")
                              .where("employe_code", "=", employe_code)
                              .where("statut", "<>", "ANNULE")
                              .where("periode_debut", "<=", periode.fin)
                              .where("periode_fin", ">=", periode.debut)
                              .where("numero", "<>", exclure_bulletin)
                              .order_by("periode_debut, numero")
                              .first();
    return bulletin ? bulletin->texte("numero") : "";
}

/// What a month will bring that has no payslip yet. Advances were paid already: their line would take them off twice.
static double net_previsionnel(DatabaseWorker& db, std::string_view employe_code) {
    const double salaire = paie_service::salaire_base_employe(db, employe_code);
    // A simplified payslip has no contributions, so the salary is already the net.
    if (paie_service::paie_simplifiee(db)) return arrondi(salaire, 2);
    auto lignes = paie_service::generer_lignes(db, employe_code).lignes;
    std::erase_if(lignes, [](const auto& ligne) { return ligne.rubrique == paie_service::AVANCE; });
    return paie_service::calculer_totaux(db, lignes, salaire).net;
}

std::vector<Bulletin> bulletins_non_soldes(DatabaseWorker& db, std::string_view employe_code,
                                           std::string_view exclure_reglement) {
    std::vector<Bulletin> dus;
    // Loaded once for all the payslips, then summed for each.
    const auto payes = versements(db, employe_code, exclure_reglement);
    const Devise devise(db);
    for (const Row& row : db.table("bulletins_paie")
                              .where("employe_code", "=", employe_code)
                              .where("statut", "<>", "ANNULE")
                              .order_by("periode_debut, numero")
                              .get()) {
        Bulletin b{.numero = row.texte("numero"),
                   .periode = {row.texte("periode_debut").substr(0, 10), row.texte("periode_fin").substr(0, 10)},
                   .net = devise.arrondir(row.reel("salaire_net"))};
        b.deja_verse = regle(db, devise, payes, b.periode, b.numero);
        // What rounding leaves, up to half a cent, doesn't keep a payslip in the list; one that
        // was overpaid drops out too.
        if (b.solde() > DEMI_CENTIME) dus.push_back(std::move(b));
    }
    return dus;
}

Situation situation(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                    std::string_view exclure_reglement) {
    Situation s{.periode = periode, .bulletin = bulletin_couvrant(db, employe_code, periode)};
    // A payslip gives its stored net; without one the pay items give a forecast.
    s.net = s.bulletin.empty() ? net_previsionnel(db, employe_code)
                               : db.fetch_scalar("SELECT salaire_net FROM bulletins_paie WHERE numero = ?", {s.bulletin}).reel();
    const Devise devise(db);
    s.net = devise.arrondir(s.net);
    // Without a payslip the number is empty, so only advances count, and they are set against a
    // forecast that has no advance line: nothing is taken off twice.
    s.deja_verse = regle(db, devise, versements(db, employe_code, exclure_reglement), periode, s.bulletin);
    return s;
}

}  // namespace versements_service
