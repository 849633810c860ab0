/*
 * Works out payslips from the pay items in the database. Items are read into `Rubrique`, put in
 * calculation order (gains, contributions, deductions, information) and computed one at a time
 * against a `Contexte`, which gathers the amounts found so far and offers them to later rates and
 * formulas. That order has to hold, since a contribution needs the full contributory base and a
 * formula may name an earlier item. `generer_lignes` builds new lines this way, `recalculer`
 * carries an edit through existing ones, and `expliquer` replays the calculation to put a line
 * into words. `calculer_totaux` then sums the lines, whatever produced them, into the payslip
 * columns.
 */
#include "services/paie/paie_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <cmath>

namespace paie_service {

namespace {

/// Old bases hold amounts as they were typed: "350 000".
double nombre(const Value& valeur) {
    // Text that can't be read as a number counts as 0, so a bad entry lowers an amount instead of
    // stopping the payslip.
    return valeur.est_texte() ? lire_saisie(valeur.vue()).value_or(0) : valeur.reel();
}

// The calculation order, not just a display order: gains come first because contributions are
// taken on their sum. An unknown type goes last, after INFO.
int rang(std::string_view type) {
    return type == "GAIN" ? 0 : type == "COTISATION" ? 1 : type == "RETENUE" ? 2 : type == "INFO" ? 3 : 9;
}

// The code settles ties between items of the same type and order, so two runs give the same
// sequence and formulas see the same earlier amounts.
std::vector<Rubrique> dans_l_ordre(const std::vector<Row>& rows) {
    std::vector<Rubrique> rubriques;
    for (const Row& row : rows) rubriques.push_back(rubrique(row));
    std::ranges::sort(rubriques, {}, [](const Rubrique& r) { return std::tuple(rang(r.type), r.ordre, r.code); });
    return rubriques;
}

// Should two items share a trimmed code, the later one replaces the earlier.
std::map<std::string, Rubrique, std::less<>> par_code(DatabaseWorker& db) {
    std::map<std::string, Rubrique, std::less<>> toutes;
    for (Rubrique& r : rubriques(db)) toutes[r.code] = std::move(r);
    return toutes;
}

}  // namespace

// Pay items --------------------------------------------------------------------------------------------------------------

Rubrique rubrique(const Row& row) {
    // Type and mode are put in capitals here because the rest of the code compares them exactly.
    // An empty mode becomes FIXE, which takes `valeur` as the amount itself.
    const std::string mode = majuscules(row.texte("mode_calcul"));
    return {.code = std::string(rogner(row.texte("code"))),
            .libelle = row.texte("libelle"),
            .type = majuscules(row.texte("type_rubrique")),
            .mode = mode.empty() ? "FIXE" : mode,
            .valeur = nombre(row["valeur"]),
            .formule = std::string(rogner(row.texte("formule"))),
            .cotisable = row.entier("est_cotisable_cnss") == 1,
            .patronale = row.vrai("part_patronale"),
            .ordre = static_cast<int>(row.entier("ordre_affichage"))};
}

// Sorted for display by `ordre_affichage` alone, without regard to type. For a calculation the
// items must still go through the sort on `rang`.
std::vector<Rubrique> rubriques(DatabaseWorker& db, bool actives) {
    std::vector<Rubrique> toutes;
    for (const Row& row : db.table("rubriques_paie").order_by("ordre_affichage, code").get())
        if (!actives || row.vrai("est_actif")) toutes.push_back(rubrique(row));
    return toutes;
}

// The employee's own list replaces the general one entirely. With no usable entry on it, either
// because he has none or because they are all inactive, he gets every active pay item.
std::vector<Rubrique> rubriques_pour_bulletin(DatabaseWorker& db, std::string_view employe_code) {
    auto siennes = db.fetch_all(
        "SELECT r.*, e.valeur AS propre FROM employes_rubriques_paie e"
        " JOIN rubriques_paie r ON r.code = e.rubrique_code"
        " WHERE e.employe_code = ? AND e.est_actif = 1 AND r.est_actif = 1",
        {employe_code});
    // His own value takes the place of the item's under the same column, so `rubrique` reads it
    // without knowing where it came from. An empty one leaves the item's value standing.
    for (Row& row : siennes)
        if (!row.est_vide("propre")) row.mettre("valeur", row["propre"]);
    return dans_l_ordre(siennes.empty() ? db.table("rubriques_paie").where("est_actif", "=", 1).get() : siennes);
}

// Lines ------------------------------------------------------------------------------------------------------------------

std::vector<Ligne> lignes_du_bulletin(DatabaseWorker& db, std::string_view numero) {
    // `patronale` is left unset, as it is not read from the stored line; `calculer_totaux` takes
    // that as the sign to look it up.
    std::vector<Ligne> lignes;
    for (const Row& row : db.table("lignes_bulletin_paie").where("bulletin_numero", "=", numero).order_by("ordre, id").get())
        lignes.push_back({.rubrique = row.texte("rubrique_code"),
                          .libelle = row.texte("libelle"),
                          .base = nombre(row["base"]),
                          .taux = nombre(row["taux"]),
                          .montant = nombre(row["montant"]),
                          .type = majuscules(row.texte("type_rubrique")),
                          .ordre = static_cast<int>(row.entier("ordre"))});
    return lignes;
}

void remplacer_lignes(DatabaseWorker& db, std::string_view numero, const std::vector<Ligne>& lignes) {
    // Everything goes first, so no line absent from `lignes` survives; an empty vector leaves the
    // payslip without lines.
    db.delete_from("lignes_bulletin_paie", "bulletin_numero = ?", {numero});
    for (const Ligne& ligne : lignes) {
        BaseModel stockee(db, LIGNES_BULLETIN_PAIE,
                          {{"bulletin_numero", numero},
                           {"rubrique_code", ligne.rubrique},
                           {"libelle", ligne.libelle},
                           {"base", ligne.base},
                           {"taux", ligne.taux},
                           {"montant", ligne.montant},
                           {"type_rubrique", ligne.type},
                           {"ordre", ligne.ordre}});
        // Stops at the first line refused, when the old lines have been deleted and those before
        // it saved. This function undoes neither.
        if (!stockee.save())
            throw ErreurMetier::saisie(tr("Ligne « {libelle} » invalide : {erreurs}",
                                          {{"libelle", ligne.libelle}, {"erreurs", en_texte(stockee.errors())}}));
    }
}

// Same order as the calculation but without the code as tie-breaker: being stable, the sort leaves
// lines of equal type and order as they were.
void ranger(std::vector<Ligne>& lignes) {
    std::ranges::stable_sort(lignes, {}, [](const Ligne& l) { return std::pair(rang(l.type), l.ordre); });
}

// Calculation ------------------------------------------------------------------------------------------------------------

double salaire_base_employe(DatabaseWorker& db, std::string_view employe_code) {
    return nombre(db.fetch_scalar("SELECT salaire_base FROM employes WHERE code = ?", {employe_code}));
}

// Counts completed months, taking one off until the day of the month is reached. Hired on 15 March
// 2020, an employee has 12 - 1 = 11 on 14 March 2021 and 12 the day after. An unreadable date or a
// hiring still to come gives 0.
int anciennete_mois(std::string_view embauche, std::string_view jour) {
    const auto debut = Date::lire(rogner(embauche)), fin = Date::lire(jour);
    if (!debut || !fin) return 0;
    return std::max(0, (fin->annee - debut->annee) * 12 + fin->mois - debut->mois - (fin->jour < debut->jour ? 1 : 0));
}

// Starts from the employee's record, then replays `lignes` in the order given. Seniority is
// counted up to today, not up to the period of a payslip.
Contexte::Contexte(DatabaseWorker& db, std::string_view employe_code, const std::vector<Ligne>& lignes) {
    if (const auto employe = db.fetch_one("SELECT salaire_base, date_embauche FROM employes WHERE code = ?", {employe_code})) {
        salaire_base_ = nombre((*employe)["salaire_base"]);
        variables_["ANCIENNETE_MOIS"] = anciennete_mois(employe->texte("date_embauche"), aujourdhui());
    } else {
        // Set for an unknown employee too, so that a formula naming it still finds the variable.
        variables_["ANCIENNETE_MOIS"] = 0;
    }
    variables_["SALAIRE_BASE"] = salaire_base_;
    // The totals must exist as variables even before the first line is added.
    publier();
    if (lignes.empty()) return;
    // A line doesn't say whether it is contributory, so its pay item is asked. A line whose code
    // is no longer known adds to the gains but not to the contributory base.
    const auto connues = par_code(db);
    for (const Ligne& ligne : lignes) {
        const auto r = connues.find(ligne.rubrique);
        ajouter(ligne.rubrique, ligne.type, r != connues.end() && r->second.cotisable, ligne.montant);
    }
}

// Must be called in calculation order, as each call changes what the next item sees. The totals
// accumulate, while the variable of a code holds the last amount given for it. Types other than
// GAIN leave the totals alone but can still be named in formulas.
void Contexte::ajouter(std::string_view rubrique, std::string_view type, bool cotisable, double montant) {
    if (type == "GAIN") {
        gains_ += montant;
        if (cotisable) assiette_ += montant;
    }
    if (!rubrique.empty()) variables_[std::string(rubrique)] = montant;
    publier();
}

// The variables are copies of the two sums, so this has to follow each change to them; otherwise
// formulas would read stale totals.
void Contexte::publier() {
    variables_["ASSIETTE_COTISABLE"] = assiette_;
    variables_["TOTAL_GAINS"] = gains_;
}

// A rate is a percentage: 5 on a base of 300 000 gives 300 000 * 5 / 100 = 15 000. A formula that
// can't be evaluated throws `FormuleInvalide`, which callers handle in their own way.
Montant calculer_ligne(const Rubrique& r, const Contexte& contexte) {
    const auto taux_de = [&](double base) { return Montant{base, r.valeur, arrondi(base * r.valeur / 100, 2)}; };
    if (r.mode == "TAUX_SALAIRE") return taux_de(contexte.salaire_base());
    if (r.mode == "TAUX_BASE") return taux_de(contexte.assiette());
    // Amounts are kept positive and the line's type decides whether they are added or taken off,
    // so a formula written to give -15 000 yields 15 000.
    if (r.mode == "FORMULE") return {.montant = std::abs(arrondi(formule_paie::evaluer(r.formule, contexte.variables()), 2))};
    // FIXE, and any mode not recognised above.
    return {.montant = arrondi(r.valeur, 2)};
}

// One pass in calculation order. With a contributory gain of 300 000 and another of 50 000 that
// isn't, a 5 % TAUX_BASE contribution comes to 15 000, because both gains are counted before it.
// Problems become warnings beside the lines, so one faulty formula doesn't cost the whole payslip.
Bulletin generer_lignes(DatabaseWorker& db, std::string_view employe_code) {
    Bulletin bulletin;
    Contexte contexte(db, employe_code);
    // Becomes true once a contribution or deduction comes to more than 0; if none does, the user
    // is warned that net will equal gross.
    bool retenue = false;
    for (const Rubrique& r : rubriques_pour_bulletin(db, employe_code)) {
        const auto avertir = [&](const std::string& motif) {
            bulletin.avertissements.push_back(
                tr("{code} — {libelle} : {motif}", {{"code", r.code}, {"libelle", r.libelle}, {"motif", motif}}));
        };
        Montant m;
        try {
            if (r.mode == "FORMULE" && r.formule.empty())
                avertir(tr("mode FORMULE sans formule saisie, montant laissé à 0."));
            else
                m = calculer_ligne(r, contexte);
        } catch (const FormuleInvalide& e) {
            avertir(tr("formule invalide ({message}), montant laissé à 0.", {{"message", e.what()}}));
        }
        if (r.type == "COTISATION" || r.type == "RETENUE") {
            if (r.mode.starts_with("TAUX_") && r.valeur == 0)
                avertir(tr("taux à 0 %, aucune cotisation ne sera calculée."));
            else if (m.montant > 0)
                retenue = true;
        }
        // Counted even at 0, when no line is kept, so that later formulas can still name this
        // item.
        contexte.ajouter(r.code, r.type, r.cotisable, m.montant);
        // Items that come to 0 are dropped, except information and the base salary. `recalculer`
        // follows the same rule when it removes lines.
        if (m.montant != 0 || r.type == "INFO" || r.code == SALAIRE_DE_BASE)
            bulletin.lignes.push_back({.rubrique = r.code,
                                       .libelle = r.libelle,
                                       .base = m.base,
                                       .taux = m.taux,
                                       .montant = m.montant,
                                       .type = r.type,
                                       .ordre = r.ordre,
                                       .patronale = r.patronale});
    }
    if (!retenue)
        bulletin.avertissements.push_back(
            tr("Aucune cotisation ni retenue n'a de taux non nul : le net à payer sera égal au brut. Renseignez les taux en "
               "vigueur dans RH & Paie ▸ Rubriques de paie."));
    return bulletin;
}

namespace {

constexpr double ARRONDI_DU_CALCUL = 0.5;  // further away, somebody has corrected the amount

/// What a pay item comes to among these lines; nothing when it does not follow from them, or can't be computed.
std::optional<Montant> suite_du_reste(const Rubrique& r, const Contexte& contexte) {
    // A fixed amount doesn't depend on the other lines, so an edit elsewhere gives no reason to
    // touch it.
    if (r.mode == "FIXE") return {};
    try {
        return calculer_ligne(r, contexte);
    } catch (const FormuleInvalide&) {
        return {};
    }
}

/// The amount as the line itself computes it: its user may have given it another rate.
double au_taux_de(const Ligne& ligne, const Montant& calcule) {
    // With a base of 300 000 and a line rate of 4 where the item says 5, this gives 12 000, not 15
    // 000. Without a base there is no rate to apply, and the computed amount stands.
    return calcule.base != 0 ? arrondi(calcule.base * ligne.taux / 100, 2) : calcule.montant;
}

}  // namespace

// Runs the calculation twice side by side, over the lines before the edit and over the present
// ones. A line is refreshed only if this edit left it alone and its amount was what the
// calculation gave before. If a contributory gain goes from 300 000 to 350 000, a 5 % line at 15
// 000 becomes 17 500, but one set by hand to 14 000 stays.
void recalculer(DatabaseWorker& db, std::string_view employe_code, const std::vector<Ligne>& avant, std::vector<Ligne>& lignes) {
    std::vector<Rubrique> rubriques = rubriques_pour_bulletin(db, employe_code);
    for (const auto& [code, r] : par_code(db)) {  // added by hand, it is none of his
        const bool sienne = std::ranges::find(rubriques, code, &Rubrique::code) != rubriques.end();
        if (!sienne && std::ranges::find(lignes, code, &Ligne::rubrique) != lignes.end()) rubriques.push_back(r);
    }
    // Items just appended sit at the end; without a new sort, an added gain would be counted after
    // the contributions that depend on it.
    std::ranges::sort(rubriques, {}, [](const Rubrique& r) { return std::tuple(rang(r.type), r.ordre, r.code); });

    // Both start without lines and fill up during the loop, so each item is computed from those
    // ranked before it, as in `generer_lignes`.
    Contexte ancien(db, employe_code), present(db, employe_code);
    for (const Rubrique& r : rubriques) {
        const auto d_avant = std::ranges::find(avant, r.code, &Ligne::rubrique);
        const auto ligne = std::ranges::find(lignes, r.code, &Ligne::rubrique);
        // Computed before this item is itself counted. If either side has no result, the line is
        // left as it is.
        const auto donnait = suite_du_reste(r, ancien), donne = suite_du_reste(r, present);
        if (donnait && donne) {
            if (ligne == lignes.end()) {
                // Adds a line only where the item used to come to 0 and no longer does. If it
                // already came to something and had no line, or had one that is now gone, it was
                // taken out on purpose and isn't brought back.
                if (d_avant == avant.end() && donnait->montant == 0 && donne->montant != 0)
                    lignes.push_back({.rubrique = r.code,
                                      .libelle = r.libelle,
                                      .base = donne->base,
                                      .taux = donne->taux,
                                      .montant = donne->montant,
                                      .type = r.type,
                                      .ordre = r.ordre,
                                      .patronale = r.patronale});
            } else if (d_avant != avant.end() && d_avant->montant == ligne->montant && d_avant->taux == ligne->taux &&
                       std::abs(ligne->montant - au_taux_de(*ligne, *donnait)) <= ARRONDI_DU_CALCUL) {
                // The rate is the one thing not rewritten, so a rate chosen by the user carries
                // over to the new base.
                ligne->base = donne->base;
                ligne->montant = au_taux_de(*ligne, *donne);
                // Ends the use of `ligne`, which the erase invalidates; what follows searches the
                // lines afresh.
                if (ligne->montant == 0 && r.type != "INFO" && r.code != SALAIRE_DE_BASE) lignes.erase(ligne);
            }
        }
        // Counts what the lines really hold, not what was computed, so a correction by hand weighs
        // on the items after it. Lines sharing a code are summed first, as the context keeps one
        // amount per code; without a line the item counts as 0.
        const auto compter = [&](Contexte& contexte, const std::vector<Ligne>& toutes) {
            double montant = 0;
            for (const Ligne& l : toutes)
                if (l.rubrique == r.code) montant += l.montant;
            contexte.ajouter(r.code, r.type, r.cotisable, montant);
        };
        compter(ancien, avant);
        compter(present, lignes);
    }
    // New lines were appended at the end and have to be moved to their place.
    ranger(lignes);
}

bool paie_simplifiee(DatabaseWorker& db) {
    return db.fetch_scalar("SELECT paie_simplifiee FROM options_logiciel ORDER BY id").vrai();
}

// No rates or formulas here: the salary is given, and an advance is taken off it.
std::vector<Ligne> generer_lignes_simplifiees(DatabaseWorker& db, double salaire, double avance) {
    const auto connues = par_code(db);
    std::vector<Ligne> lignes;
    // The type, order and label passed in serve only when the base has no such pay item; otherwise
    // the item's own win, save for an empty label.
    const auto ajouter = [&](const char* code, const char* libelle, const char* type, int ordre, double montant) {
        const auto r = connues.find(code);
        Ligne ligne{.rubrique = code, .libelle = tr(libelle), .montant = arrondi(montant, 2), .type = type, .ordre = ordre};
        ligne.patronale = false;
        if (r != connues.end()) {
            if (!r->second.libelle.empty()) ligne.libelle = r->second.libelle;
            ligne.type = r->second.type;
            ligne.ordre = r->second.ordre;
            ligne.patronale = r->second.patronale;
        }
        lignes.push_back(std::move(ligne));
    };
    ajouter(SALAIRE_DE_BASE, a_traduire("Salaire de base"), "GAIN", 10, salaire);
    // The salary has its line even at 0, the advance only when there is one.
    if (avance != 0) ajouter(AVANCE, a_traduire("Avance sur salaire"), "RETENUE", 310, avance);
    return lignes;
}

// Employer contributions are summed apart and never lower the net. Gains of 350 000, an employee
// contribution of 17 500 and a tax of 10 000 give deductions of 27 500 and a net of 322 500 before
// currency rounding. INFO lines and unknown types enter no total.
Totaux calculer_totaux(DatabaseWorker& db, const std::vector<Ligne>& lignes, double salaire_base) {
    Totaux t;
    std::map<std::string, bool> patronales;  // by pay item, for stored lines
    const auto est_patronale = [&](const Ligne& ligne) {
        // Lines fresh from the calculation carry the answer; for the others the pay item is
        // queried, once per code.
        if (ligne.patronale) return *ligne.patronale;
        const auto [connue, nouvelle] = patronales.try_emplace(ligne.rubrique, false);
        if (nouvelle)
            connue->second = db.fetch_scalar("SELECT part_patronale FROM rubriques_paie WHERE code = ?", {ligne.rubrique}).vrai();
        return connue->second;
    };
    double retenues = 0;
    for (const Ligne& ligne : lignes) {
        if (ligne.type == "GAIN")
            t.gains += ligne.montant;
        else if (ligne.type == "COTISATION")
            (est_patronale(ligne) ? t.patronales : t.cotisations) += ligne.montant;
        else if (ligne.type == "RETENUE")
            retenues += ligne.montant;
        // Tax is already among the deductions; this only shows it separately and must not be
        // subtracted again.
        if (ligne.type == "RETENUE" && ligne.rubrique == IMPOT) t.impot += ligne.montant;
    }
    t.salaire_base = salaire_base;
    t.retenues = t.cotisations + retenues;
    t.net = t.gains - t.retenues;
    // Rounded once the sums are complete, so that the rounding of one total doesn't feed into
    // another.
    for (double* total : {&t.salaire_base, &t.gains, &t.cotisations, &t.retenues, &t.patronales, &t.impot, &t.net})
        *total = arrondi(*total, 2);
    // Because of this last step, the net can differ slightly from gains less deductions.
    t.net = Devise(db).arrondir(t.net);  // what can be paid
    return t;
}

// Gross salary is the total of the gains, stored under both names.
Row Totaux::colonnes() const {
    return {{"salaire_base", salaire_base},
            {"total_gains", gains},
            {"salaire_brut", gains},
            {"cotisations_salariales", cotisations},
            {"cotisations_patronales", patronales},
            {"impot_revenu", impot},
            {"total_retenues", retenues},
            {"salaire_net", net}};
}

// Words ------------------------------------------------------------------------------------------------------------------

std::string expliquer(DatabaseWorker& db, std::string_view employe_code, const Ligne& ligne, const std::vector<Ligne>& autres) {
    // What the line holds decides first: a base and a rate are explained as a percentage, whatever
    // the item's mode. Only then does a formula count, and the rest is called fixed. In the first
    // two cases the amount is computed again, to tell when somebody has changed it.
    const auto connues = par_code(db);
    const auto r = connues.find(ligne.rubrique);
    const auto a_la_main = [&](double calcule) {
        return " " + tr("Le montant a été corrigé à la main : le calcul donne {montant}.", {{"montant", francs(calcule)}});
    };
    std::string texte;
    if (ligne.base != 0 && ligne.taux != 0) {
        // The base is named only if the item still exists and its mode says which one it is.
        const char* base = r == connues.end()                 ? a_traduire("{taux} % de {base}.")
                           : r->second.mode == "TAUX_SALAIRE" ? a_traduire("{taux} % du salaire de base, {base}.")
                           : r->second.mode == "TAUX_BASE"    ? a_traduire("{taux} % de l'assiette cotisable, {base}.")
                                                              : a_traduire("{taux} % de {base}.");
        texte = tr(base, {{"taux", affichage::quantite(ligne.taux, 6)}, {"base", francs(ligne.base)}});
        const double calcule = arrondi(ligne.base * ligne.taux / 100, 2);
        // The same tolerance as `ARRONDI_DU_CALCUL`: a gap of up to half a unit passes for
        // rounding.
        if (std::abs(calcule - ligne.montant) > 0.5) texte += a_la_main(calcule);
    } else if (r != connues.end() && r->second.mode == "FORMULE") {
        // Rebuilds what the formula could see. For a contribution of order 120, the gains and the
        // contributions below 120 stay; the line itself, others of the same type and order, and
        // the deductions go. Keeping later lines would make the totals and variables differ from
        // those of the calculation.
        auto avant = autres;
        std::erase_if(avant, [&](const Ligne& autre) {
            return std::pair(rang(autre.type), autre.ordre) >= std::pair(rang(ligne.type), ligne.ordre);
        });
        const Contexte contexte(db, employe_code, avant);
        texte = tr("Formule : {formule}", {{"formule", r->second.formule}});
        std::vector<std::string> valeurs;
        // A name the context doesn't know is left out of the list of values.
        for (const std::string& nom : formule_paie::noms_cites(r->second.formule))
            if (const auto v = contexte.variables().find(nom); v != contexte.variables().end())
                valeurs.push_back(nom + " = " + francs(v->second));
        if (!valeurs.empty()) texte += ", " + tr("avec {valeurs}", {{"valeurs", joindre(valeurs, ", ")}});
        texte += ".";
        try {
            const double calcule = calculer_ligne(r->second, contexte).montant;
            if (std::abs(calcule - ligne.montant) > 0.5) texte += a_la_main(calcule);
        } catch (const FormuleInvalide& e) {
            // The formula may have become invalid since the line was made; the reason is then
            // shown in place of a comparison.
            texte += std::string(" ") + e.what();
        }
    } else {
        texte = tr("Montant fixe.");
    }
    if (r != connues.end() && ligne.type == "COTISATION" && r->second.patronale)
        texte += " " + tr("À la charge de l'entreprise : le net du salarié ne change pas.");
    return texte;
}

bool taux_manquants(DatabaseWorker& db) {
    // True when there are active contributions or deductions and not one has a value or a formula
    // to compute with.
    auto retenues = rubriques(db, true);
    std::erase_if(retenues, [](const Rubrique& r) { return r.type != "COTISATION" && r.type != "RETENUE"; });
    // The test for an empty list is needed because `none_of` is true on one, and a base without
    // such items would be reported as lacking rates.
    return !retenues.empty() && std::ranges::none_of(retenues, [](const Rubrique& r) {
        return r.valeur != 0 || (r.mode == "FORMULE" && !r.formule.empty());
    });
}

std::string statut_bulletin_defaut(DatabaseWorker& db) {
    // Anything but VALIDE, including an empty setting, gives a draft, so a payslip is validated by
    // default only when that is set explicitly.
    const std::string statut =
        majuscules(db.fetch_scalar("SELECT statut_defaut FROM types_documents WHERE code = 'BULLETIN_PAIE'").texte());
    return statut == "VALIDE" ? statut : "BROUILLON";
}

std::string francs(double montant) {
    return affichage::montant(montant);
}

}  // namespace paie_service
