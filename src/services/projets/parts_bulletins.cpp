/*
 * Shares the cost of a payslip among projects, as percentages in `projets_bulletins_paie` that
 * must not pass 100 in total. `calculer` turns what was typed, a percentage or a time, into a
 * `Part`; `rattacher` reduces it to what other projects leave, while `modifier` refuses it. Both
 * call `ailleurs` inside their block, which holds the payslip before it adds up the other shares.
 * Each change is traced once its block has ended, so a block that throws leaves no trace.
 */
#include "services/projets/parts_bulletins.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "services/droits/acte.h"
#include "services/projets/projets_service.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

namespace parts_bulletins {

// The last number is `par_jour`, the units in one working day. Zero marks the percentage, which
// needs no total time.
const std::vector<Unite> UNITES = {
    {"POURCENT", a_traduire("Pourcentage du temps"), 0}, {"JOURS", a_traduire("Jours"), 1}, {"HEURES", a_traduire("Heures"), 8}};

namespace {

// Absorbs the residue of sums of doubles, so that shares which make exactly 100 are not refused or
// reported as reduced.
constexpr double TOLERANCE = 0.000001;

const Unite& unite(std::string_view code) {
    const auto connue = std::ranges::find(UNITES, code, &Unite::code);
    if (connue == UNITES.end()) throw ErreurMetier::saisie(tr("Unité inconnue : {unite}", {{"unite", code}}));
    return *connue;
}

/// What other projects bear of it. It is held first: no other station shares it out until the end of the block.
double ailleurs(DatabaseWorker& db, const std::string& projet, std::int64_t bulletin) {
    db.tenir("bulletins_paie", "statut", "id = ?", {bulletin});
    return db.table("projets_bulletins_paie")
        .where("bulletin_id", "=", bulletin)
        .where("projet_code", "<>", projet)
        .sum("pourcentage");
}

std::optional<Row> part(DatabaseWorker& db, const std::string& projet, std::int64_t bulletin) {
    return db.table("projets_bulletins_paie").where("bulletin_id", "=", bulletin).where("projet_code", "=", projet).first();
}

// 5 days out of 15 are stored as 33.3333, with both times beside them. A plain percentage leaves
// the two times null.
Row colonnes(const Part& part, std::string_view unite) {
    const auto ou_null = [](const std::optional<double>& temps) { return temps ? Value(*temps) : Value(); };
    return {{"pourcentage", arrondi(part.pourcentage, 4)},
            {"unite_temps", unite},
            {"temps_passe", ou_null(part.temps_passe)},
            {"temps_total", ou_null(part.temps_total)}};
}

void tracer(DatabaseWorker& db, std::int64_t bulletin, const std::string& projet, std::optional<double> avant,
            std::optional<double> apres) {
    // No value gives an empty text: nothing before an attachment, nothing after a detachment.
    const auto json = [&](std::optional<double> pourcentage) {
        return pourcentage
                   ? "{\"projet_code\": \"" + projet + "\", \"pourcentage\": " + nombre_en_texte(arrondi(*pourcentage, 4)) + "}"
                   : "";
    };
    modeles::tracer(db, "UPDATE", "bulletins_paie", bulletin, json(avant), json(apres));
}

}  // namespace

// Counts the days of the period, both ends included, whose `jour_semaine` is at most 5: 22 of them
// give 22 days or 176 hours. A missing payslip, an unreadable date or an end before the start
// gives 0, which `calculer` refuses.
double total_defaut(DatabaseWorker& db, std::int64_t bulletin, std::string_view code) {
    const Row periode =
        db.fetch_one("SELECT periode_debut, periode_fin FROM bulletins_paie WHERE id = ?", {bulletin}).value_or(Row());
    const auto debut = Date::lire(periode.texte("periode_debut")), fin = Date::lire(periode.texte("periode_fin"));
    int jours = 0;
    if (debut && fin)
        for (Date jour = *debut; jour <= *fin; jour = jour.plus_jours(1)) jours += jour.jour_semaine() <= 5;
    return jours * unite(code).par_jour;
}

Part calculer(DatabaseWorker& db, std::int64_t bulletin, const Saisie& saisie) {
    const Unite& u = unite(saisie.unite);
    if (saisie.valeur <= 0) throw ErreurMetier::saisie(tr("La part doit être supérieure à zéro."));
    if (!u.par_jour) return {std::min(saisie.valeur, 100.0)};
    // A total of zero counts as not given. 40 hours in a period of 20 working days are 40 / 160,
    // so 25 %; more time than the total is capped at 100 %.
    const double total = saisie.total.value_or(0) != 0 ? *saisie.total : total_defaut(db, bulletin, saisie.unite);
    if (total <= 0) throw ErreurMetier::saisie(tr("Période du bulletin illisible : précisez le temps total."));
    return {std::min(saisie.valeur / total * 100, 100.0), saisie.valeur, total};
}

std::vector<Imputation> rattacher(DatabaseWorker& db, const std::string& projet, const std::vector<std::int64_t>& bulletins,
                                  const Saisie& saisie) {
    const auto imputations = db.bloc([&] {
        const Acte acte = projets_service::exiger_rattachement(db, projet);
        std::vector<Imputation> imputations;
        for (const std::int64_t bulletin : bulletins) {
            const double libre = arrondi(100 - ailleurs(db, projet, bulletin), 6);
            // A payslip already borne in full elsewhere, or already on this project, is skipped
            // without an error, so the result may be shorter than the list. An identifier given
            // twice is met the second time as already attached.
            if (libre <= 0 || part(db, projet, bulletin)) continue;
            Part voulue = calculer(db, bulletin, saisie);
            const bool ramenee = libre < voulue.pourcentage - TOLERANCE;
            // With 80 % elsewhere and 50 % asked, 20 % is kept. The time typed no longer matches
            // that share, so the row is written as a plain percentage.
            if (ramenee) voulue = {libre};
            db.insert("projets_bulletins_paie", colonnes(voulue, ramenee ? "POURCENT" : saisie.unite)
                                                    .mettre({{"projet_code", projet}, {"bulletin_id", bulletin}}));
            imputations.push_back({bulletin, voulue.pourcentage, ramenee});
        }
        return imputations;
    });
    for (const Imputation& i : imputations) tracer(db, i.bulletin, projet, {}, i.pourcentage);
    return imputations;
}

double modifier(DatabaseWorker& db, const std::string& projet, std::int64_t bulletin, const Saisie& saisie) {
    double avant = 0;
    const Part nouvelle = db.bloc([&] {
        const Acte acte = projets_service::exiger_rattachement(db, projet);
        const double autres = ailleurs(db, projet, bulletin);
        const Part voulue = calculer(db, bulletin, saisie);
        // With 70 % elsewhere, 30 passes and 31 throws. This project's old share is not in the
        // sum, since the new one replaces it.
        if (voulue.pourcentage + autres > 100 + TOLERANCE)
            throw ErreurMetier(
                tr("Ce bulletin est déjà imputé à {autres} % sur d'autres projets : la part de ce projet ne peut pas dépasser "
                   "{reste} %.",
                   {{"autres", affichage::quantite(autres, 1)}, {"reste", affichage::quantite(100 - autres, 1)}}));
        const auto ligne = part(db, projet, bulletin);
        if (!ligne) throw ErreurMetier(tr("Ce bulletin n'est plus rattaché à ce projet."));
        // Kept outside the block for the trace, which needs the old share after the row has
        // changed.
        avant = ligne->reel("pourcentage");
        db.update("projets_bulletins_paie", colonnes(voulue, saisie.unite).mettre("date_modification", db.maintenant_serveur()),
                  "id = ?", {(*ligne)["id"]});
        return voulue;
    });
    tracer(db, bulletin, projet, avant, nouvelle.pourcentage);
    return nouvelle.pourcentage;
}

std::int64_t detacher(DatabaseWorker& db, const std::string& projet, const std::vector<std::int64_t>& bulletins) {
    const auto retirees = db.bloc([&] {
        const Acte acte = projets_service::exiger_rattachement(db, projet);
        std::vector<Row> retirees;
        for (const std::int64_t bulletin : bulletins) {
            const auto ligne = part(db, projet, bulletin);
            // Only rows really deleted are traced and counted: one that is not attached, or is
            // listed twice, adds nothing.
            if (ligne && db.delete_from("projets_bulletins_paie", "id = ?", {(*ligne)["id"]})) retirees.push_back(*ligne);
        }
        return retirees;
    });
    for (const Row& r : retirees) tracer(db, r.entier("bulletin_id"), projet, r.reel("pourcentage"), {});
    return std::ssize(retirees);
}

}  // namespace parts_bulletins
