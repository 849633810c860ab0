/*
 * Keeps the chart of accounts, the fiscal years and the accounting entries, and sees that a closed
 * year no longer changes. Entries are written a whole piece at a time by remplacer_lignes, which
 * requires balance and an open year, while verifier_ecriture checks each line. Payments, expenses
 * and payslips are guarded separately: a change is compared before and after, and refused if it
 * would alter what a closed year contains. Most of these guards rest on exercice_clos, which finds
 * the closed year of a day. Closing a year first looks for unbalanced pieces, then may pass the
 * role of current year to the next.
 */
#include "modules/compta_model.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

using namespace modele;

namespace {

// Gives the whole row, or nothing for an unknown code; callers must tell an unknown year from a
// closed one.
std::optional<Row> exercice(DatabaseWorker& db, const std::string& code) {
    return db.fetch_one("SELECT * FROM exercices_comptables WHERE code = ?", {code});
}

// Any status other than OUVERT counts as closed, so a provisional closing already blocks entries
// just as a final one does.
bool est_ouvert(const Row& exercice) {
    return exercice.texte("statut") == "OUVERT";
}

// Checks the amounts, the account and the year independently, so one save can report a problem on
// each of them.
void verifier_ecriture(BaseModel& ligne) {
    const double debit = ligne["debit"].reel(), credit = ligne["credit"].reel();
    // A line is right when exactly one side is above zero. 100 and 0 passes; 0 and 0, or 100 and
    // 50, give the same answer for both sides and are refused. That second message is held back
    // when an amount already has an error, so that one mistake is not reported twice.
    if (debit < 0 || credit < 0)
        ligne.refuser("debit", tr("Le débit et le crédit doivent être positifs ou nuls."));
    else if ((debit > 0) == (credit > 0) && !ligne.errors().contains("debit") && !ligne.errors().contains("credit"))
        ligne.refuser("debit",
                      tr("Une ligne doit porter soit un débit, soit un crédit (jamais les deux, jamais aucun des deux)."));

    // An empty account is left to the obligatoire rule of the column. An account whose
    // est_saisissable is not set is treated as open to entry.
    if (const auto compte = ligne.texte("compte_numero"); !compte.empty()) {
        const auto trouve = ligne.db().fetch_one("SELECT est_saisissable FROM plan_comptable WHERE numero = ?", {compte});
        if (!trouve)
            ligne.refuser("compte_numero", tr("Compte comptable inconnu."));
        else if (!trouve->entier("est_saisissable", 1))
            ligne.refuser("compte_numero", tr("Ce compte du plan comptable n'est pas saisissable."));
    }

    // A line neither enters nor leaves a closed year.
    const auto code = ligne.texte("exercice_code"), ancien = ligne.stocke().texte("exercice_code");
    // A line that moves is checked against both years, the one it leaves and the one it enters; a
    // line that stays, against one. For a new line the old code is empty and is skipped.
    for (const auto& c : code == ancien ? std::vector{code} : std::vector{ancien, code}) {
        if (c.empty()) continue;
        const auto annee = exercice(ligne.db(), c);
        // The dates are compared only with the year the line ends up in, first and last day
        // included. The comparison is one of texts, so it relies on dates written year first.
        if (!annee)
            ligne.refuser("exercice_code", tr("Exercice « {c} » introuvable.", {{"c", c}}));
        else if (!est_ouvert(*annee))
            ligne.refuser(
                "exercice_code",
                tr("L'exercice « {c} » est clôturé : aucune écriture ne peut y être ajoutée, modifiée ou déplacée.", {{"c", c}}));
        else if (const auto jour = ligne.texte("date_ecriture");
                 c == code && !jour.empty() && (jour < annee->texte("date_debut") || jour > annee->texte("date_fin")))
            ligne.refuser("date_ecriture", tr("La date de l'écriture doit être comprise dans la période de l'exercice."));
    }
}

// Goes by the stored year, since a code changed in memory must not open the way to a deletion. If
// that year no longer exists, the line can be deleted.
void garder_exercice_clos(BaseModel& ligne) {
    const auto code = ligne.stocke().texte("exercice_code");
    if (const auto annee = exercice(ligne.db(), code); annee && !est_ouvert(*annee))
        throw ErreurMetier(tr("Impossible de supprimer : l'exercice « {code} » est clôturé.", {{"code", code}}));
}

/// Years follow one another, and hold their entries.
void verifier_dates(BaseModel& annee) {
    const Row& stocke = annee.stocke();
    const Value &debut = annee["date_debut"], &fin = annee["date_fin"];
    // Incomplete dates are left to the obligatoire rule of their columns, and unchanged ones need
    // no queries.
    if (debut.est_vide() || fin.est_vide() || (debut == stocke["date_debut"] && fin == stocke["date_fin"])) return;
    // Two periods overlap when each begins no later than the other ends. Against a year ending on
    // 2024-12-31, a start on 2024-12-31 is refused and one on 2025-01-01 is accepted. The id keeps
    // the year from overlapping itself.
    const auto autre =
        annee.db().fetch_one("SELECT libelle FROM exercices_comptables WHERE id <> ? AND date_debut <= ? AND date_fin >= ?",
                             {annee.cle().entier(), fin, debut});
    if (autre) annee.refuser("date_fin", tr("Ces dates empiètent sur « {libelle} ».", {{"libelle", (*autre)["libelle"]}}));
    // Entries are looked up under the stored code, which is the one they carry. One line outside
    // the new period is enough to refuse it.
    const auto dehors = annee.db().fetch_scalar(
        "SELECT COUNT(*) FROM ecritures_comptables WHERE exercice_code = ? AND (date_ecriture < ? OR date_ecriture > ?)",
        {stocke["code"], debut, fin});
    if (dehors.vrai())
        annee.refuser("date_fin", tr("{n} écriture(s) de cet exercice seraient hors de ces dates.", {{"n", dehors}}));
    // Dates are corrected; one year never becomes another.
    const std::string etait = stocke.texte("date_debut"), jusqu_a = stocke.texte("date_fin");
    // Concerns only a stored year whose new period has no day in common with the old one. Moving
    // 2024 to 2025 is refused if 2024 has pieces, while starting it in April 2024 instead of
    // January passes this test.
    if (!stocke.empty() && (debut.texte() > jusqu_a || fin.texte() < etait) &&
        compta_model::a_des_pieces(annee.db(), etait, jusqu_a))
        annee.refuser("date_debut",
                      tr("« {libelle} » a des pièces, qui n'auraient plus d'exercice : créez plutôt un nouvel exercice.",
                         {{"libelle", stocke["libelle"]}}));
}

/// A year that is no longer open keeps its period; its notes may change.
void garder_periode(BaseModel& annee) {
    // The status is read from the stored row, so reopening a year and changing its dates in the
    // same save does not get past the lock. A year not yet stored has an empty row and goes
    // through verifier_dates.
    const Row& stocke = annee.stocke();
    if (stocke.empty() || est_ouvert(stocke)) return verifier_dates(annee);
    for (const char* colonne : {"code", "libelle", "date_debut", "date_fin"})
        if (annee.texte(colonne) != stocke.texte(colonne))
            annee.refuser(colonne, tr("L'exercice « {code} » est clôturé.", {{"code", stocke["code"]}}));
}
// Without this, entries would be left naming a year that no longer exists, which verifier_ecriture
// refuses.
void garder_exercice_utilise(BaseModel& annee) {
    if (compta_model::est_utilise(annee.db(), annee.stocke().texte("code")))
        throw ErreurMetier(tr("Impossible de supprimer : des écritures existent sur cet exercice."));
}

}  // namespace

// The key is numero rather than a code, and entries hold that number in compte_numero. Setting
// est_saisissable to 0 keeps an account in the chart while verifier_ecriture refuses lines on it.
const ModelDef PLAN_COMPTABLE = {
    .table = "plan_comptable",
    .code = "numero",
    .libelle = "libelle",
    .etiquette{"numero"},
    .cherche{"numero", "libelle", "type_compte", "sens_normal", "notes"},
    .tri = "numero",
    .colonnes{
        {"numero", "Numéro", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"type_compte", "Type de compte", texte(255), obligatoire,
         suggere({{"CAPITAUX", a_traduire("Capitaux")},
                  {"IMMOBILISATION", a_traduire("Immobilisation")},
                  {"STOCK", a_traduire("Stock")},
                  {"TIERS", a_traduire("Tiers")},
                  {"TRESORERIE", a_traduire("Trésorerie")},
                  {"CHARGE", a_traduire("Charge")},
                  {"PRODUIT", a_traduire("Produit")}})},
        {"classe", "Classe", entier},
        {"compte_parent", "Compte parent", texte(20)},
        {"est_saisissable", "Saisissable", drapeau, defaut(1)},
        {"sens_normal", "Sens normal", texte(20), propose("DEBIT"),
         suggere({{"DEBIT", a_traduire("Débit")}, {"CREDIT", a_traduire("Crédit")}})},
        {"est_actif", "Actif", drapeau, defaut(1)},
        {"notes", "Notes", texte_long},
    },
};

// The account that a generated line takes when no closer one can be used.
const ModelDef COMPTES_DEFAUT = {
    .table = "comptes_defaut",
    .code = "role",
    .libelle = "role",
    .cherche{"role", "compte_numero"},
    .colonnes{
        {"role", "Rôle", code(20), obligatoire, unique},
        {"compte_numero", "Compte", reference(PLAN_COMPTABLE)},
    },
};

// Only OUVERT lets entries in; the other three statuses are treated alike by the guards. The rules
// attached below keep the period consistent and prevent the deletion of a year that has entries.
const ModelDef EXERCICES_COMPTABLES = {
    .table = "exercices_comptables",
    .libelle = "libelle",
    .cherche{"code", "libelle", "date_debut", "date_fin", "statut"},
    .tri = "date_debut DESC",
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"date_debut", "Date de début", date, obligatoire},
        {"date_fin", "Date de fin", date, obligatoire,
         apres("date_debut", a_traduire("La date de fin doit être postérieure à la date de début."))},
        {"statut", "Statut", texte(20), defaut("OUVERT"), parmi({"OUVERT", "CLOTURE_PROVISOIRE", "CLOTURE", "ARCHIVE"})},
        {"est_courant", "En cours", drapeau, seul},
        {"date_cloture", "Date de clôture", date},
        {"notes", "Notes", texte_long},
    },
    .verifier = garder_periode,
    .avant_suppression = garder_exercice_utilise,
};

// A line of an accounting piece: the piece is the lines that share a fiscal year and a piece number.
const ModelDef ECRITURES_COMPTABLES = {
    .table = "ecritures_comptables",
    .libelle = "libelle",
    .cherche{"numero_piece", "date_ecriture", "date_valeur", "journal_code", "libelle"},
    .tri = "date_ecriture DESC, numero_piece",
    .grande = true,
    .colonnes{
        {"exercice_code", "Exercice", reference(EXERCICES_COMPTABLES), obligatoire},
        {"numero_piece", "N° pièce", texte(50), obligatoire, personnel},
        {"date_ecriture", "Date d'écriture", date, obligatoire, du_jour},
        {"date_valeur", "Date valeur", date},
        {"journal_code", "Journal", texte(20), obligatoire},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"compte_numero", "Compte", reference(PLAN_COMPTABLE), obligatoire},
        {"tiers_type", "Type de tiers", texte(20)},
        {"tiers_id", "Tiers", entier, nul, personnel},
        {"debit", "Débit", nombre},
        {"credit", "Crédit", nombre},
        {"document_type", "Type de document", texte(50)},
        {"document_numero", "N° document", texte(50), personnel},
        {"est_lettree", "Lettrée", drapeau},
        {"code_lettrage", "Lettrage", texte(20)},
        {"est_validee", "Validée", drapeau},
        {"date_creation", "Créé le", instant},
        {"createur_code", "Créé par", texte(20), personnel},
    },
    .verifier = verifier_ecriture,
    .avant_suppression = garder_exercice_clos,
};

namespace compta_model {

// A piece number is unique only within its year, so both are needed. Sorting by id gives the lines
// in the order in which they were recorded.
std::vector<Row> lignes_de_la_piece(DatabaseWorker& db, std::string_view exercice_code, std::string_view numero_piece) {
    return db.fetch_all("SELECT * FROM ecritures_comptables WHERE exercice_code = ? AND numero_piece = ? ORDER BY id",
                        {exercice_code, numero_piece});
}

void tenir_exercice(DatabaseWorker& db, std::string_view exercice_code) {
    db.tenir("exercices_comptables", "statut", "code = ?", {exercice_code});
}

// Replaces a whole piece: the lines given become its only lines, and a number not yet used makes a
// new piece. The number of lines and the balance are checked before the database is touched.
void remplacer_lignes(DatabaseWorker& db, const std::string& exercice_code, const std::string& numero_piece,
                      const std::vector<Row>& lignes) {
    if (lignes.size() < 2) throw ErreurMetier(tr("Une écriture doit comporter au moins deux lignes."));
    double debit = 0, credit = 0;
    for (const auto& ligne : lignes) {
        debit += ligne.reel("debit");
        credit += ligne.reel("credit");
    }
    // Sums of decimals held in binary rarely meet exactly: 0.1 + 0.2 differs from 0.3 by a tiny
    // amount. Rounding to 2 decimals ignores that, while a real gap of 0.01 is still refused.
    if (arrondi(debit - credit, 2) != 0)
        throw ErreurMetier(tr("L'écriture n'est pas équilibrée (débit {total_debit:.2f}, crédit {total_credit:.2f}).",
                              {{"total_debit", debit}, {"total_credit", credit}}));
    db.bloc([&] {
        // The year is held first and its status read afterwards, in the same block as the writes.
        // Keep this order, so that the status tested is the one the new lines are written under.
        tenir_exercice(db, exercice_code);
        const auto annee = exercice(db, exercice_code);
        if (!annee)
            throw ErreurMetier::introuvable(tr("Exercice « {exercice_code} » introuvable.", {{"exercice_code", exercice_code}}));
        if (!est_ouvert(*annee))
            throw ErreurMetier(tr("L'exercice « {exercice_code} » est clôturé : aucune écriture ne peut y être saisie.",
                                  {{"exercice_code", exercice_code}}));
        // The old lines go before the new ones are saved, otherwise the piece would hold both
        // sets. A line refused afterwards throws out of the block.
        db.delete_from("ecritures_comptables", "exercice_code = ? AND numero_piece = ?", {exercice_code, numero_piece});
        for (const auto& ligne : lignes) {
            BaseModel ecriture(db, ECRITURES_COMPTABLES, ligne);
            // The year and number of the piece replace whatever the given lines carry, so a line
            // copied from another piece cannot end up there.
            ecriture.mettre({{"exercice_code", exercice_code}, {"numero_piece", numero_piece}});
            if (!ecriture.save())
                throw ErreurMetier::saisie(tr("Ligne « {libelle} » invalide : {erreurs}",
                                              {{"libelle", ligne.texte("libelle")}, {"erreurs", en_texte(ecriture.errors())}}));
        }
    });
}

// Gives the code of the closed year that contains the day, or nothing when the day is free. A day
// that belongs to no year at all is free too.
std::string exercice_clos(DatabaseWorker& db, std::string_view jour) {
    // Keeps the day and drops a time that may follow: "2024-12-31 18:30" becomes "2024-12-31",
    // which would otherwise compare as later than the last day of the year.
    jour = jour.substr(0, 10);
    std::string clos;
    for (const Row& annee :
         db.fetch_all("SELECT code, statut FROM exercices_comptables WHERE date_debut <= ? AND date_fin >= ? ORDER BY date_debut",
                      {jour, jour})) {
        // One open year is enough to free the day, even if a closed one covers it as well.
        // Otherwise the closed year that begins first is reported.
        if (est_ouvert(annee)) return {};
        if (clos.empty()) clos = annee.texte("code");
    }
    return clos;
}

// Only days before today are tested, so a stock movement of today is not held up even when its
// year is closed.
std::string stock_clos(DatabaseWorker& db, std::string_view jour) {
    return jour.substr(0, 10) < aujourdhui() ? exercice_clos(db, jour) : "";
}

// Keeps the planned day unless it is empty, in the future or in a closed year, and then takes
// today by the server's clock. If today is 2025-01-10 and 2024 is closed, 2024-12-20 becomes
// 2025-01-10, while 2025-01-05 is kept if its year is open. Today itself is returned without being
// tested.
std::string jour_de_paiement(DatabaseWorker& db, std::string_view prevu) {
    const std::string jour(prevu.substr(0, 10)), aujourdhui = db.maintenant_serveur().substr(0, 10);
    return jour.empty() || jour > aujourdhui || !exercice_clos(db, jour).empty() ? aujourdhui : jour;
}

namespace {

/// What is posted besides commercial documents: in which state, under which day, and the columns that its entry is made of.
struct Comptabilisee {
    std::string_view table;
    bool sauf;  // in any state but these
    std::vector<std::string_view> statuts;
    // Name of the column that holds the day; verifier_exercice also puts its error there.
    std::string_view date;
    // A change to one of these columns would alter the entry, so it is refused in a closed year.
    // Other columns, apart from the date and the status, may still change.
    std::vector<std::string_view> colonnes;
};
// The table must be one of the three listed, as the row found is returned directly. The list is
// static, so the reference stays valid after the call.
const Comptabilisee& comptabilisee(std::string_view table) {
    static const Comptabilisee TABLES[] = {
        {"reglements",
         true,
         {"ANNULE", "REFUSE"},
         "date_reglement",
         {"type_reglement", "sens", "tiers_type", "tiers_id", "mode_paiement_code", "montant", "taxe_code"}},
        {"depenses", false, {"VALIDE", "PAYE"}, "date_depense", {"categorie_code", "montant_ht", "montant_taxe", "montant_ttc"}},
        {"bulletins_paie",
         false,
         {"VALIDE", "PAYE"},
         "periode_fin",
         {"employe_code", "salaire_brut", "cotisations_salariales", "cotisations_patronales", "salaire_net"}},
    };
    return *std::ranges::find(TABLES, table, &Comptabilisee::table);
}

// The comparison with sauf turns the test round for an excluding list. A payment in state ANNULE
// is in the list and sauf is true, so it is not posted; an expense in state VALIDE is in its list
// and sauf is false, so it is. An empty row, as before a creation or after a deletion, is not
// posted.
bool est_comptabilisee(const Comptabilisee& c, const Row& ligne) {
    return !ligne.empty() && (std::ranges::count(c.statuts, ligne.texte("statut")) > 0) != c.sauf;
}

}  // namespace

// The rule of est_comptabilisee as SQL, taken from the same table so that both agree. For depenses
// it gives statut IN ('VALIDE', 'PAYE'), for reglements statut NOT IN ('ANNULE', 'REFUSE').
std::string comptabilises(std::string_view table) {
    const Comptabilisee& c = comptabilisee(table);
    return std::string("statut ") + (c.sauf ? "NOT IN ('" : "IN ('") + joindre({c.statuts.begin(), c.statuts.end()}, "', '") +
           "')";
}

// Treats a change as a departure from the old day and an arrival on the new one, and tests the
// year of each. An empty avant stands for a creation, an empty apres for a deletion.
std::string motif_exercice_clos(DatabaseWorker& db, std::string_view table, const Row& avant, const Row& apres) {
    const Comptabilisee& c = comptabilisee(table);
    const bool etait = est_comptabilisee(c, avant), sera = est_comptabilisee(c, apres);
    const std::string jour = avant.texte(c.date).substr(0, 10), nouveau = apres.texte(c.date).substr(0, 10);
    // Amounts are compared with a tolerance, so a rounding difference in a recomputed total is not
    // taken for a correction. As soon as one of the two values is a number, both are read as
    // numbers.
    const auto change = [&](std::string_view colonne) {
        return avant[colonne].est_nombre() || apres[colonne].est_nombre()
                   ? std::abs(avant.reel(colonne) - apres.reel(colonne)) > DEMI_CENTIME
                   : avant.texte(colonne) != apres.texte(colonne);
    };
    const bool paie = table == "bulletins_paie";  // of a month: no other day can be chosen
    // The old year is touched if the row stops being posted, moves to another day or changes an
    // amount or another listed column. An expense that goes from VALIDE to PAYE on the same day
    // does none of these and passes even in a closed year.
    if (etait && (!sera || jour != nouveau || std::ranges::any_of(c.colonnes, change)))
        if (const std::string exercice = exercice_clos(db, jour); !exercice.empty())
            return paie ? tr("Le bulletin {numero} est dans l'exercice clôturé {exercice} : il ne change plus. Corrigez-le par "
                             "une ligne du bulletin d'un mois suivant.",
                             {{"numero", avant["numero"]}, {"exercice", exercice}})
                        : tr("La pièce {numero} est dans l'exercice clôturé {exercice} : elle ne change plus. Corrigez-la par "
                             "une nouvelle pièce, à la date d'aujourd'hui.",
                             {{"numero", avant["numero"]}, {"exercice", exercice}});
    // The new year is touched only when the row becomes posted or arrives on another day. When
    // both years are closed, the test above has already answered with the old one.
    if (sera && (!etait || jour != nouveau))
        if (const std::string exercice = exercice_clos(db, nouveau); !exercice.empty())
            return paie ? tr("Le {date} est dans l'exercice clôturé {exercice}. Ajoutez ce qui reste dû, en rappel, au bulletin "
                             "d'un mois suivant ; ou rouvrez l'exercice (Comptabilité ▸ Exercices), le temps de valider ce "
                             "bulletin.",
                             {{"date", fmt_date(nouveau)}, {"exercice", exercice}})
                        : tr("Le {date} est dans l'exercice clôturé {exercice} : choisissez une autre date.",
                             {{"date", fmt_date(nouveau)}, {"exercice", exercice}});
    return {};
}

// For callers outside a form: the reason is thrown with a code and status 409 rather than attached
// to a column.
void exiger_exercice_ouvert(DatabaseWorker& db, std::string_view table, const Row& avant, const Row& apres) {
    if (const auto motif = motif_exercice_clos(db, table, avant, apres); !motif.empty())
        throw ErreurMetier(motif, "EXERCICE_CLOS", 409);
}

// The same rule as a check on a model, with the reason shown on the date column of the table
// concerned.
void verifier_exercice(BaseModel& ligne) {
    const std::string_view table = ligne.def().table;
    if (const auto motif = motif_exercice_clos(ligne.db(), table, ligne.stocke(), ligne.valeurs()); !motif.empty())
        ligne.refuser(comptabilisee(table).date, motif);
}

// Passes an empty row as the state after. A posted row then counts as leaving its year, so it
// cannot be deleted once that year is closed, while one that was never posted can be.
void garder_exercice(BaseModel& ligne) {
    exiger_exercice_ouvert(ligne.db(), ligne.def().table, ligne.stocke(), {});
}

// Proposes the year of twelve months that begins in the month mois and contains the day le. An
// unreadable day is replaced by today.
Row exercice_propose(int mois, std::string_view le) {
    const Date jour = Date::lire(le).value_or(Date::aujourdhui());
    // A day that comes before the starting month belongs to the year begun the calendar year
    // before. With mois 4 and 2024-02-15, the start is 2023-04-01, the end 2024-03-31, the code
    // EX2023 and the label "Exercice 2023/2024". With mois 1, the label has a single year.
    const Date debut{jour.annee - (jour.mois < mois ? 1 : 0), mois, 1};
    const std::string an = std::to_string(debut.annee), suivant = std::to_string(debut.annee + 1);
    return {{"code", "EX" + an},
            {"libelle", tr("Exercice {annee}", {{"annee", mois == 1 ? an : an + "/" + suivant}})},
            {"date_debut", debut.texte()},
            {"date_fin", debut.plus_mois(12).plus_jours(-1).texte()}};
}

// Continues from the day after the latest end on record, or from the current calendar year when
// there is none. After a year ending on 2024-06-30, it proposes 2024-07-01 to 2025-06-30 with the
// code EX2024.
Row exercice_suivant(DatabaseWorker& db) {
    const auto fin = Date::lire(db.fetch_scalar("SELECT MAX(date_fin) FROM exercices_comptables").texte());
    const Date debut = fin ? fin->plus_jours(1) : Date{Date::aujourdhui().annee};
    Row suivant = exercice_propose(debut.mois, debut.texte());
    // The new year is proposed as the current one only if the present current year is no longer
    // open. This covers a closing for which cloturer found no open year to hand over to.
    if (db.fetch_one("SELECT id FROM exercices_comptables WHERE est_courant = 1 AND statut <> 'OUVERT'"))
        suivant.mettre("est_courant", 1);
    return suivant;
}

// Tells whether anything is dated within the period, both days included, and stops at the first
// table that has something.
bool a_des_pieces(DatabaseWorker& db, std::string_view debut, std::string_view fin) {
    static constexpr std::pair<const char*, const char*> PIECES[] = {
        {"entetes_documents", "date_document"}, {"tickets_pos", "date_ticket"},    {"reglements", "date_reglement"},
        {"depenses", "date_depense"},           {"bulletins_paie", "periode_fin"}, {"mouvements_stock", "date_mouvement"}};
    return std::ranges::any_of(PIECES, [&](const auto& p) {
        // The suffix makes the last day count up to its end. As text, "2024-12-31 23:59:59" comes
        // after "2024-12-31" but before "2024-12-31 99", so a ticket with a time is not missed.
        return db.table(p.first).where(p.second, ">=", debut).where(p.second, "<=", std::string(fin) + " 99").exists();
    });
}

// Reads at most one id, since a year may hold a great many entries and one is enough to know.
bool est_utilise(DatabaseWorker& db, std::string_view exercice_code) {
    return !db.fetch_all("SELECT id FROM ecritures_comptables WHERE exercice_code = ?", {exercice_code}, {1, {}}).empty();
}

// A sum without GROUP BY gives one row even for a year without entries, so the row can be read
// directly. The balance is debit minus credit, positive when debits are larger.
Solde solde_ecritures(DatabaseWorker& db, std::string_view exercice_code) {
    const auto row = db.fetch_one(
        "SELECT SUM(debit) AS debit, SUM(credit) AS credit FROM ecritures_comptables WHERE exercice_code = ?", {exercice_code});
    const double debit = row->reel("debit"), credit = row->reel("credit");
    return {debit, credit, arrondi(debit - credit, 2)};
}

// With the piece number F12, "Vente F12 — Divers" becomes "Vente — Divers". A label that does not
// have the number between a space and the dash is returned unchanged.
std::string libelle_sans_numero(const Row& ecriture) {
    return remplacer(ecriture.texte("libelle"), " " + ecriture.texte("numero_piece") + " — ", " — ");
}

// Slightly more lenient than remplacer_lignes, which refuses a gap of 0.01, so what it finds was
// not balanced by that route.
std::vector<Row> pieces_desequilibrees(DatabaseWorker& db, std::string_view exercice_code) {
    // Sums of decimals: a piece off by exactly 0.01 stays within the tolerance.
    return db.fetch_all(
        "SELECT numero_piece, SUM(debit) AS debit, SUM(credit) AS credit FROM ecritures_comptables WHERE exercice_code = ?"
        " GROUP BY numero_piece HAVING ABS(SUM(debit) - SUM(credit)) > 0.010001 ORDER BY numero_piece",
        {exercice_code});
}

// Accepts only the two closing levels; ARCHIVE, though a valid status of the table, is refused
// here. Unbalanced pieces stop the closing before anything is written, and up to ten of them are
// named.
void cloturer(DatabaseWorker& db, std::string_view exercice_code, std::string_view niveau) {
    if (niveau != "CLOTURE_PROVISOIRE" && niveau != "CLOTURE")
        throw ErreurMetier::saisie(tr("Niveau de clôture inconnu : {niveau}", {{"niveau", niveau}}));
    db.bloc([&] {
        const auto pieces = pieces_desequilibrees(db, exercice_code);
        if (!pieces.empty()) {
            constexpr std::size_t MONTREES = 10;
            std::vector<std::string> numeros;
            for (std::size_t i = 0; i < std::min(pieces.size(), MONTREES); ++i)
                numeros.push_back(pieces[i].texte("numero_piece"));
            throw ErreurMetier(
                tr("{n} pièce(s) déséquilibrée(s) : {numeros}. Corrigez-les avant de clôturer l'exercice.",
                   {{"n", pieces.size()}, {"numeros", joindre(numeros, ", ") + (pieces.size() > MONTREES ? "…" : "")}}));
        }
        db.update("exercices_comptables", {{"statut", niveau}, {"date_cloture", aujourdhui()}}, "code = ?", {exercice_code});
        // Runs after the update because it reads the new status. Only a final closing of the
        // current year hands over, to the open year that starts soonest after it; a provisional
        // one leaves the flag where it is.
        const auto suivant = db.fetch_one(
            "SELECT s.id FROM exercices_comptables c JOIN exercices_comptables s ON s.date_debut > c.date_fin"
            " WHERE c.code = ? AND c.statut = 'CLOTURE' AND c.est_courant = 1 AND s.statut = 'OUVERT' ORDER BY s.date_debut",
            {exercice_code});
        if (!suivant) return;
        // The flag is taken from the old year before it is given to the next, so that two years
        // are not current at once.
        db.update("exercices_comptables", {{"est_courant", 0}}, "code = ?", {exercice_code});
        db.update("exercices_comptables", {{"est_courant", 1}}, "id = ?", {(*suivant)["id"]});
    });
}

// Opens the year to entries again and clears its closing date. The est_courant flag is left alone,
// so if the closing passed it on, the later year keeps it.
void reouvrir(DatabaseWorker& db, std::string_view exercice_code) {
    db.update("exercices_comptables", {{"statut", "OUVERT"}, {"date_cloture", nullptr}}, "code = ?", {exercice_code});
}

}  // namespace compta_model
