// Money: what came in and went out, what is owed, and what the drawers hold.

#include "services/assistant/outils_communs.h"

#include "base/textes.h"
#include "modules/dettes.h"
#include "modules/reglements_model.h"
#include "modules/tiers_model.h"
#include "services/assistant/noms.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/sessions_caisse.h"
#include "services/caisse/tickets_service.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/reglements/tresorerie_service.h"
#include "services/societe/modules_optionnels.h"
#include "utils/affichage.h"
#include "utils/mois.h"

#include <climits>

namespace assistant::outils {

using affichage::argent;

namespace {

/// Months beside a figure that holds several of them, the latest first. One in which nothing happened counts 0; those to come are
/// not there.
void ajouter_mois(const Appel& a, Reponse& r, const char* titre, std::vector<std::string_view> chiffres,
                  std::vector<Row> (*lire)(DatabaseWorker&, const indicateurs::Periode&)) {
    // The answer stays as the caller built it when cumul is set, when the span holds fewer than
    // two months, or when lire returns no row. Otherwise the text may grow by some lines, and the
    // table and the chart are replaced.
    if (a.demande.cumul) return;
    // The days are compared as text, which sorts like the calendar because they are written year
    // first. A period that ends on 2024-12-31, asked about on 2024-03-15, is cut at 15 March, so
    // the months to come get no row.
    auto mois = indicateurs::mois_entre(a.periode.debut, std::min(a.periode.fin, a.jour.texte()));
    if (mois.size() < 2) return;
    const auto lus = lire(a.db, a.periode);
    if (lus.empty()) return;
    // Reversing mois before the loop fixes the order of everything that follows: rows are built in
    // that order, so the sentence, the table and the chart all have the latest month first.
    std::ranges::reverse(mois);
    std::vector<Row> rows;
    for (const std::string& m : mois) {
        // lire gives rows only for months it knows of. Each month of mois is looked up in them and
        // a month not found gets 0.0 for every figure, so rows ends with one entry per month,
        // without gaps.
        const auto lu = std::ranges::find(lus, m, [](const Row& row) { return row.texte("mois"); });
        Row& row = rows.emplace_back(Row{{"mois", m}});
        for (const auto chiffre : chiffres) row.mettre(chiffre, lu == lus.end() ? 0.0 : lu->reel(chiffre));
    }
    constexpr std::size_t LUS = 12;  // the others are in the table
    // Month lines go into the sentence only when the question asked for them by PAR_MOIS; the
    // table and the chart are set in either case. The caller writes the heading, if there is one,
    // before it calls.
    if (a.demande.dits.contains("PAR_MOIS"))
        for (std::size_t i = 0; i < std::min(rows.size(), LUS); ++i) {
            const Date m = *Date::lire(rows[i].texte("mois") + "-01");
            r.texte += "\n• " + libelle_mois(m.annee, m.mois) + " — ";
            if (chiffres.front() == "tva_coll")
                r.texte += tr("{collectee} collectés, {deductible} déductibles, solde {net}",
                              {{"collectee", argent(rows[i].reel("tva_coll"))},
                               {"deductible", argent(rows[i].reel("tva_ded"))},
                               {"net", argent(rows[i].reel("net"))}});
            else
                r.texte += argent(rows[i].reel(chiffres.back()));
        }
    // The chart takes plain C strings out of the views. That holds because the callers pass string
    // literals, which end with a zero and live as long as the program; a view on a temporary
    // string or on part of a longer one would not do.
    std::vector<const char*> series;
    for (const auto chiffre : chiffres) series.push_back(chiffre.data());
    // "mois" is added after the series were copied, so that it becomes the first column of the
    // table without turning into a curve of the chart, where it is already the axis. It also comes
    // after the month lines, which look at the first and the last figure of the list.
    chiffres.insert(chiffres.begin(), "mois");
    // Only the table is taken from this second answer; the text, the source and the period that
    // the caller put in r are kept.
    r.tableau = en_tableau(a, titre, chiffres, rows).tableau;
    r.graphique = rapports::Graphique{titre, "mois", std::move(series)};
}
// This wrapper and the four after it give the monthly readers one signature, so that ajouter_mois
// can take any of them as a plain function pointer. The direction, sale or purchase, is settled
// here and not by the caller.
std::vector<Row> resultats(DatabaseWorker& db, const indicateurs::Periode& periode) {
    return indicateurs::resultat_par_mois(db, periode);
}
std::vector<Row> hors_taxes(DatabaseWorker& db, const indicateurs::Periode& periode) {
    return indicateurs::ca_par_mois(db, Sens::VENTE, periode);
}
std::vector<Row> achats_hors_taxes(DatabaseWorker& db, const indicateurs::Periode& periode) {
    auto rows = indicateurs::ca_par_mois(db, Sens::ACHAT, periode);
    // The amount before tax is copied under total_ht, the key that the purchases table asks for.
    // The sales table reads ca_ht straight from the same reader.
    for (Row& row : rows) row.mettre("total_ht", row["ca_ht"]);
    return rows;
}
std::vector<Row> taxes(DatabaseWorker& db, const indicateurs::Periode& periode) {
    return indicateurs::tva_par_mois(db, periode);
}
std::vector<Row> recettes(DatabaseWorker& db, const indicateurs::Periode& periode) {
    return indicateurs::recettes_par_mois(db, periode);
}

// The text arrives already translated, whereas source is the untranslated key, marked by
// a_traduire where it is written and translated here. Passing a translated source would have it
// translated twice.
Reponse chiffre(const Appel& a, std::string texte, const char* source) {
    return {.texte = std::move(texte), .source = tr(source), .periode = a.bornes()};
}

}  // namespace

/// One row a day, the latest or the best first. A day without a sale isn't there.
static Reponse ventes_par_jour(const Appel& a) {
    // ca_periode sends here whatever non-empty champ no other branch took, so anything but
    // "meilleurs_jours" means the plain list, latest day first.
    const bool meilleurs = a.demande.champ == "meilleurs_jours";
    // The result is a piece of SQL to be put after FROM, its columns read through the alias v,
    // together with the values for its placeholders. The two must go to the query together, here
    // and in the other users of pieces_vendues.
    const auto vendu = documents_comptes::pieces_vendues(a.db, {.periode = a.periode}, {"jour", "ttc"});
    // The numbers in ORDER BY are column positions: 2 is the sum of sales and 1 the day. Among
    // days that sold the same, the earlier one comes first in the ranking of the best.
    const auto rows = a.db.fetch_all("SELECT v.jour AS date_document, SUM(v.ttc) AS ventes FROM " + vendu.sql +
                                         " GROUP BY v.jour ORDER BY " + (meilleurs ? "2 DESC, 1" : "1 DESC"),
                                     vendu.valeurs);
    Reponse r = en_tableau(a, a_traduire("Ventes par jour"), {"date_document", "ventes"}, rows);
    r.source = tr("Rapports — Ventes");
    r.rien = rows.empty();
    r.texte = rows.empty() ? tr("Aucune vente sur cette période.")
              : meilleurs  ? tr("Meilleurs jours {periode} :", {{"periode", a.de_periode()}})
                           : tr("Ventes {periode}, par jour :", {{"periode", a.de_periode()}});
    // At most seven days are read out; the table was built from all the rows.
    constexpr std::size_t DITS = 7;
    for (std::size_t i = 0; i < std::min(rows.size(), DITS); ++i)
        r.texte += "\n• " + fmt_date(rows[i].texte("date_document")) + " — " + argent(rows[i].reel("ventes")) + " TTC";
    if (rows.size() > 1) r.graphique = rapports::Graphique{a_traduire("Ventes par jour"), "date_document", {"ventes"}};
    // Only a ranking has one day worth referring to afterwards, the best one, which is the first
    // row. An empty result is tested before rows[0] is touched, and a date that can't be read
    // leaves the context alone.
    if (const auto premier = Date::lire(rows.empty() ? "" : rows[0].texte("date_document")); premier && meilleurs)
        r.contexte.jours_cites = periodes::Jours{*premier, *premier};
    return r;
}

static Reponse ventes_par_trimestre(const Appel& a) {
    // Keys such as "2024 T3" sort as text in the order of time, since the year comes first and the
    // quarter is one digit; std::greater puts the latest quarter first.
    std::map<std::string, double, std::greater<>> trimestres;
    // The quarter comes from an integer division, (month + 2) / 3: January gives 3 / 3 = 1, March
    // 5 / 3 = 1, April 6 / 3 = 2 and December 14 / 3 = 4. Monthly sales add up under their
    // quarter, and a month that can't be read as a date is passed over.
    for (const Row& mois : indicateurs::resultat_par_mois(a.db, a.periode))
        if (const auto debut = Date::lire(mois.texte("mois") + "-01"))
            trimestres[std::to_string(debut->annee) + " T" + std::to_string((debut->mois + 2) / 3)] += mois.reel("ventes");
    Reponse r = repondre(tr("Ventes {periode}, par trimestre :", {{"periode", a.de_periode()}}));
    for (const auto& [nom, ventes] : trimestres) r.texte += "\n• " + nom + " — " + argent(ventes) + " TTC";
    r.source = tr("Rapports — Ventes");
    r.periode = a.bornes();
    r.rien = trimestres.empty();
    return r;
}

/// Each under its Monday: the last ones first, or those that sold most.
static Reponse ventes_par_semaine(const Appel& a) {
    const auto vendu = documents_comptes::pieces_vendues(a.db, {.periode = a.periode}, {"jour", "ttc"});
    // The key is the Monday of the week, as a Date, and std::greater makes the loop below start
    // from the latest week.
    std::map<Date, double, std::greater<>> semaines;
    // Days are summed in SQL, then folded into weeks here. jour_semaine counts Monday as 1, so 1 -
    // jour_semaine goes back to Monday: a Thursday, 4, moves by -3 days and a Monday by 0. The
    // text is cut to ten characters to drop a time that may follow the day.
    for (const Row& row :
         a.db.fetch_all("SELECT v.jour AS jour, SUM(v.ttc) AS ttc FROM " + vendu.sql + " GROUP BY v.jour", vendu.valeurs))
        if (const auto jour = Date::lire(row.texte("jour").substr(0, 10)))
            semaines[jour->plus_jours(1 - jour->jour_semaine())] += row.reel("ttc");
    std::vector<Row> rows;
    for (const auto& [lundi, ventes] : semaines) rows.push_back({{"date_document", lundi.texte()}, {"ventes", ventes}});
    // The sort is stable and the rows arrive latest first, so of two weeks that sold the same the
    // more recent one is ranked higher.
    if (a.demande.champ == "meilleures_semaines")
        std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.reel("ventes"); });
    Reponse r = en_tableau(a, a_traduire("Ventes par semaine"), {"date_document", "ventes"}, rows);
    r.source = tr("Rapports — Ventes");
    r.rien = rows.empty();
    r.texte = rows.empty() ? tr("Aucune vente sur cette période.")
                           : tr("Ventes {periode}, par semaine :", {{"periode", a.de_periode()}});
    // The best week is remembered as the days a follow-up question is about, cut to the period
    // asked. For a period that starts on Wednesday 1 May 2024, the week is listed under Monday 29
    // April, but the days kept are 1 to 5 May, the only ones its sum contains.
    if (a.demande.champ == "meilleures_semaines" && !rows.empty()) {
        const Date lundi = *Date::lire(rows[0].texte("date_document"));
        r.contexte.jours_cites = periodes::Jours{std::max(lundi, *Date::lire(a.periode.debut)),
                                                 std::min(lundi.plus_jours(6), *Date::lire(a.periode.fin))};
    }
    constexpr std::size_t DITES = 13;  // a quarter
    for (std::size_t i = 0; i < std::min(rows.size(), DITES); ++i)
        r.texte += "\n• " + tr("Semaine du {date} — {montant} TTC",
                               {{"date", fmt_date(rows[i].texte("date_document"))}, {"montant", argent(rows[i].reel("ventes"))}});
    return r;
}

/// Which day of the week sells most: the mean of those days, closed ones aside.
static Reponse jours_de_la_semaine(const Appel& a) {
    // Index 0 is Monday, matching jour_semaine() - 1 below. The names stay untranslated in the
    // constant and go through tr only when the sentence is written, in the language in use at that
    // time.
    static constexpr const char* JOURS[] = {a_traduire("Lundi"),   a_traduire("Mardi"),    a_traduire("Mercredi"),
                                            a_traduire("Jeudi"),   a_traduire("Vendredi"), a_traduire("Samedi"),
                                            a_traduire("Dimanche")};
    const auto vendu = documents_comptes::pieces_vendues(a.db, {.periode = a.periode}, {"jour", "ttc", "piece"});
    // The three arrays share the index of the weekday: the amount sold, the number of sales, and
    // the number of dates that had at least one row.
    std::array<double, 7> sommes = {}, ventes = {};
    std::array<int, 7> nombres = {};
    // COUNT(v.piece) skips rows whose piece is null, which ca_periode treats as goods given back.
    // Such a row lowers the amount of its day without counting as one more sale.
    for (const Row& row : a.db.fetch_all(
             "SELECT v.jour AS jour, SUM(v.ttc) AS ttc, COUNT(v.piece) AS ventes FROM " + vendu.sql + " GROUP BY v.jour",
             vendu.valeurs))
        if (const auto jour = Date::lire(row.texte("jour").substr(0, 10))) {
            const auto i = static_cast<std::size_t>(jour->jour_semaine() - 1);
            sommes[i] += row.reel("ttc");
            ventes[i] += row.reel("ventes");
            // The query gives one row per date, so this counts the dates on which something was
            // recorded. If four Mondays fall in the period, one of them was closed and the others
            // sold 900 together, the mean is 900 / 3 = 300 and not 225.
            ++nombres[i];
        }
    std::vector<std::size_t> ordre = {0, 1, 2, 3, 4, 5, 6};
    // Weekdays without any date are removed before the sort, because both the sort and the
    // sentence divide by nombres[i]; for the ones that stay it is at least 1.
    std::erase_if(ordre, [&](std::size_t i) { return nombres[i] == 0; });
    // The rank follows the mean per open day, not the sum, so a weekday that occurs five times in
    // the period gains nothing over one that occurs four times. The sentence still shows both
    // amounts.
    std::ranges::stable_sort(ordre, std::greater(), [&](std::size_t i) { return sommes[i] / nombres[i]; });
    Reponse r = repondre(ordre.empty() ? tr("Aucune vente sur cette période.")
                                       : tr("Ventes {periode}, par jour de la semaine :", {{"periode", a.de_periode()}}));
    for (const std::size_t i : ordre)
        r.texte += "\n• " + tr("{jour} — {montant} TTC en {n} ventes, et {moyenne} en moyenne",
                               {{"jour", tr(JOURS[i])},
                                {"montant", argent(sommes[i])},
                                {"n", affichage::entier(ventes[i])},
                                {"moyenne", argent(sommes[i] / nombres[i])}});
    r.source = tr("Rapports — Ventes");
    r.periode = a.bornes();
    r.rien = ordre.empty();
    return r;
}

/// Those that earned most first, or least: then all that lost money.
static Reponse resultats_classes(const Appel& a) {
    const bool meilleurs = a.demande.champ == "meilleurs_mois";
    auto rows = indicateurs::resultat_par_mois(a.db, a.periode);
    const std::string en_cours = a.jour.texte().substr(0, 7);  // it isn't the worst because it has just begun
    if (!meilleurs) std::erase_if(rows, [&](const Row& row) { return row.texte("mois") == en_cours; });
    // Sorting is stable, so months with the same result keep the order in which resultat_par_mois
    // gave them.
    std::ranges::stable_sort(rows, [&](const Row& x, const Row& y) {
        return meilleurs ? x.reel("resultat") > y.reel("resultat") : x.reel("resultat") < y.reel("resultat");
    });
    // Counted after the running month was taken out of the ranking of the worst, so a loss in a
    // month that isn't over is neither listed nor included in the number announced there.
    const auto perdus = std::ranges::count_if(rows, [](const Row& row) { return row.reel("resultat") < 0; });
    Reponse r =
        en_tableau(a, a_traduire("Ventes et résultat par mois"), {"mois", "ventes", "achats", "depenses", "resultat"}, rows);
    r.source = tr("Rapports — Résultat");
    r.rien = rows.empty();
    const ChampsTr champs = {{"periode", a.de_periode()}, {"n", affichage::entier(double(perdus))}};
    r.texte = meilleurs ? tr("Résultat {periode}, les meilleurs mois d'abord :", champs)
                        : tr("Mois en perte {periode} : {n}. Les moins bons d'abord :", champs);
    // The type is signed because std::max needs both arguments of the type that count_if returns;
    // cmp_less then compares the unsigned index with it correctly. In the ranking of the worst,
    // five losing months are all read out, while with only one the list still shows three, as far
    // as there are rows.
    constexpr std::ptrdiff_t DITS = 3;
    for (std::size_t i = 0; i < rows.size() && std::cmp_less(i, meilleurs ? DITS : std::max(DITS, perdus)); ++i) {
        const Date mois = Date::lire(rows[i].texte("mois") + "-01").value();
        // The month in first place becomes the days a follow-up question refers to. If it is the
        // running month, its end is brought back to today.
        if (i == 0) r.contexte.jours_cites = periodes::Jours{mois, std::min(mois.fin_de_mois(), a.jour)};
        r.texte += "\n• " + libelle_mois(mois.annee, mois.mois) + " — " + argent(rows[i].reel("resultat"));
    }
    r.texte += "\n" + tr("Ventes TTC, moins achats et dépenses ; les salaires n'y sont pas.");
    return r;
}

/// The best ones first, or the worst. A month without a sale isn't there.
static Reponse mois_classes(const Appel& a) {
    if (a.demande.champ == "extremes_mois") {  // « le meilleur mois et le pire »
        // The question about both ends is answered by two calls of this same function on a copy of
        // the demand, each with a champ that doesn't lead back into this branch. The source, the
        // table and the cited days are those of the best months; only the text of the second call
        // is added.
        Demande demande = a.demande;
        demande.champ = "meilleurs_mois";
        Reponse r = mois_classes({a.db, demande, a.jour, a.periode});
        demande.champ = "moins_bons_mois";
        if (!r.rien) r.texte += "\n" + mois_classes({a.db, demande, a.jour, a.periode}).texte;
        return r;
    }
    const bool meilleurs = a.demande.champ == "meilleurs_mois";
    auto rows = indicateurs::resultat_par_mois(a.db, a.periode);
    const std::string en_cours = a.jour.texte().substr(0, 7);  // it isn't the worst because it has just begun
    std::erase_if(rows, [&](const Row& row) { return row.reel("ventes") == 0 || (!meilleurs && row.texte("mois") == en_cours); });
    std::ranges::stable_sort(rows, [&](const Row& x, const Row& y) {
        return meilleurs ? x.reel("ventes") > y.reel("ventes") : x.reel("ventes") < y.reel("ventes");
    });
    Reponse r = en_tableau(a, a_traduire("Ventes TTC par mois"), {"mois", "ventes"}, rows);
    r.source = tr("Rapports — Ventes");
    r.rien = rows.empty();
    r.texte = rows.empty() ? tr("Aucune vente sur cette période.")
              : meilleurs  ? tr("Meilleurs mois {periode} :", {{"periode", a.de_periode()}})
                           : tr("Plus petits mois {periode} :", {{"periode", a.de_periode()}});
    constexpr std::size_t DITS = 3;
    // Fewer than three months give fewer lines, and the table holds them all. As in
    // resultats_classes, the first month is kept for the next question and stops at today if it is
    // still running.
    for (std::size_t i = 0; i < std::min(rows.size(), DITS); ++i) {
        const Date mois = Date::lire(rows[i].texte("mois") + "-01").value();
        if (i == 0) r.contexte.jours_cites = periodes::Jours{mois, std::min(mois.fin_de_mois(), a.jour)};
        r.texte += "\n• " + libelle_mois(mois.annee, mois.mois) + " — " + argent(rows[i].reel("ventes")) + " TTC";
    }
    return r;
}

Reponse ca_periode(const Appel& a) {
    // The order and the endings matter. "_mois" catches the best, the worst and the extreme
    // months; "semaines" catches both the plain list and the best weeks, but not "jours_semaine",
    // which ends without an s. Any other non-empty champ is about days, and an empty one goes on
    // to the total.
    if (a.demande.champ.ends_with("_mois")) return mois_classes(a);
    if (a.demande.champ == "trimestres") return ventes_par_trimestre(a);
    if (a.demande.champ.ends_with("semaines")) return ventes_par_semaine(a);
    if (a.demande.champ == "jours_semaine") return jours_de_la_semaine(a);
    if (!a.demande.champ.empty()) return ventes_par_jour(a);
    const double ventes = indicateurs::totaux_periode(a.db, a.periode).ventes;
    Reponse r = chiffre(a, tr("Ventes {periode} : {montant} TTC.", {{"periode", a.de_periode()}, {"montant", argent(ventes)}}),
                        a_traduire("Tableau de bord — Chiffre d'affaires TTC"));
    r.texte += "\n" + (modules_optionnels::module_ouvert(a.db, Module::POS)
                           ? tr("Factures et tickets de caisse, moins les retours et les avoirs.")
                           : tr("Factures, moins les retours et les avoirs."));
    const auto pieces = documents_comptes::pieces_vendues(a.db, {.periode = a.periode}, {"piece", "ht", "ttc"});
    // A null piece marks what was given back, and its sign is turned so that both sums are
    // positive: lines of 1000 with a piece and -100 without one give vendu 1000 and rendu 100. An
    // aggregate without GROUP BY yields exactly one row, even over nothing, hence value().
    const Row total = a.db.fetch_one(
                              "SELECT SUM(v.ht) AS ht, SUM(CASE WHEN v.piece IS NULL THEN 0 ELSE v.ttc END) AS vendu,"
                              " SUM(CASE WHEN v.piece IS NULL THEN -v.ttc ELSE 0 END) AS rendu FROM " +
                                  pieces.sql,
                              pieces.valeurs)
                          .value();
    r.texte += dire_les_retours(total.reel("vendu"), total.reel("rendu"));
    r.texte += "\n" + tr("Soit {montant} HT.", {{"montant", argent(total.reel("ht"))}});
    r.rien = ventes == 0;
    // The figure handed on is the one with tax, also when the question was about amounts before
    // tax and the monthly table below shows those.
    r.montant = ventes;
    if (a.demande.dits.contains("HT"))
        ajouter_mois(a, r, a_traduire("Ventes HT par mois"), {"ca_ht"}, hors_taxes);
    else
        ajouter_mois(a, r, a_traduire("Ventes TTC par mois"), {"ventes"}, resultats);
    return r;
}

/// What the tills sold, whether it was invoiced afterwards or not.
Reponse tickets(const Appel& a) {
    const Entite* caisse = a.demande.nom(Entite::CAISSE);
    // The condition carries its SQL and its values together: each dans or et adds to both, so
    // placeholders and values stay in step. Only validated tickets are counted.
    documents_comptes::Condition c{"t.statut = ?", {tickets_service::VALIDE}};
    c.dans("t.date_ticket", a.periode);
    // A ticket knows its session and not its till, so the till is reached through the sessions
    // that were opened on it.
    if (caisse) c.et("t.session_caisse_id IN (SELECT id FROM sessions_caisse WHERE caisse_id = ?)", {caisse->id});
    const Row total =
        a.db.fetch_one("SELECT COUNT(*) AS n, SUM(t.total_ttc) AS ttc FROM tickets_pos t WHERE " + c.sql, c.valeurs).value();
    const auto n = total.entier("n");
    Reponse r = chiffre(
        a,
        tr("Ventes à la caisse {periode} : {montant} TTC, {tickets}.",
           {{"periode", a.de_periode()},
            {"montant", argent(total.reel("ttc"))},
            {"tickets", tr(selon(n, a_traduire("1 ticket"), a_traduire("{n} tickets")), {{"n", affichage::entier(double(n))}})}}),
        a_traduire("Tickets de caisse"));
    // With a single ticket the mean would repeat the total, and with none it would divide by zero;
    // both are left out by n > 1.
    if (n > 1) r.texte += "\n" + tr("Soit {montant} par ticket.", {{"montant", argent(total.reel("ttc") / double(n))}});
    if (caisse) {
        r.texte = caisse->libelle + " — " + r.texte;
        r.perimetre = caisse->libelle;
    }
    r.rien = n == 0;
    return r;
}

/// The largest first.
Reponse top_fournisseurs(const Appel& a) {
    auto rows = indicateurs::achats_par_fournisseur(a.db, {.periode = a.periode, .limite = a.demande.n.value_or(10)});
    // The rows get their name and amount a second time, under the keys that the table and the
    // chart use. The keys of the reader stay in place, and the sentence below still reads nom and
    // achats_ttc.
    for (Row& row : rows) row.mettre("tiers_nom", row["nom"]).mettre("achats", row["achats_ttc"]);
    Reponse r = en_tableau(a, a_traduire("Achats par fournisseur"), {"tiers_nom", "achats", "nb_documents"}, rows);
    r.source = tr("Rapports — Achats");
    r.rien = rows.empty();
    if (rows.empty()) {
        r.texte = tr("Aucun achat sur cette période.");
        return r;
    }
    r.texte = tr("Achats {periode}, par fournisseur :", {{"periode", a.de_periode()}});
    // Five names are read out, while the number fetched is the one asked for, or ten. Asking for
    // twenty therefore gives five lines of text and a table of twenty rows.
    constexpr std::size_t DITS = 5;
    for (std::size_t i = 0; i < std::min(rows.size(), DITS); ++i)
        r.texte +=
            "\n" + std::to_string(i + 1) + ". " + rows[i].texte("nom") + " — " + argent(rows[i].reel("achats_ttc")) + " TTC";
    r.graphique = rapports::Graphique{a_traduire("Achats par fournisseur"), "tiers_nom", {"achats"}, 12};
    citer(a, r, Entite::FOURNISSEUR, rows);
    return r;
}

/// A line for each wallet, in the sentence and in its table.
static Reponse en_lignes(const Appel& a, const char* titre, const char* montant, std::vector<Row>& rows) {
    // Every line begins with a line break, so a caller either puts a heading before the text or
    // trims it. The rows are changed on the way: each gets its translated label under
    // "portefeuille", which the table needs. Without rows the text is empty.
    std::string texte;
    for (Row& row : rows) {
        row.mettre("portefeuille", tr(row.texte("libelle")));
        texte += "\n" + tr_valeur(row.texte("portefeuille"), argent(row.reel(montant)));
    }
    Reponse r = en_tableau(a, titre, {"portefeuille", montant}, rows);
    r.texte = std::move(texte);
    return r;
}

/// Nobody notes which ones were brought to the bank, but what left their wallet for it is known.
static Reponse cheques_a_deposer(const Appel& a) {
    // This fragment is shared by both queries. It keeps only payments made by a mode of the type
    // CHEQUE and already ends with WHERE, so what is appended must begin with a condition, and r
    // must be the alias of the payments.
    const std::string par_cheque =
        " JOIN modes_paiement m ON m.code = r.mode_paiement_code AND m.type_paiement = 'CHEQUE' WHERE ";
    // An empty period sets no bound on the dates: the balance to bring to the bank only makes
    // sense over all cheques ever received.
    const auto c = indicateurs::reglements(a.db, {}).et("r.sens = ?", {reglements_model::SENS_ENTREE});
    // The cheques received are the incoming payments. Those deposited are found through the
    // treasury operations of the kind TRANSFERT, joined by number to their payment, of which only
    // the outgoing side is summed; otherwise one transfer could count on both sides. With 500
    // received and 300 transferred, 200 remain.
    const double recus = a.db.fetch_scalar("SELECT SUM(r.montant) FROM reglements r" + par_cheque + c.sql, c.valeurs).reel(),
                 deposes = a.db.fetch_scalar(
                                   "SELECT SUM(r.montant) FROM operations_tresorerie o JOIN reglements r ON r.numero ="
                                   " o.reglement_numero" +
                                       par_cheque + reglements_model::ARGENT + " AND o.nature = 'TRANSFERT' AND r.sens = ?",
                                   {reglements_model::SENS_SORTIE})
                               .reel();
    Reponse r = repondre(tr("Chèques reçus depuis le début : {recus}. Virés à la banque : {deposes}. Reste à déposer : {reste}.",
                            {{"recus", argent(recus)}, {"deposes", argent(deposes)}, {"reste", argent(recus - deposes)}}));
    r.source = tr("Portefeuilles");
    r.periode = a.situation();
    return r;
}

Reponse portefeuilles(const Appel& a) {
    if (a.demande.champ == "a_deposer") return cheques_a_deposer(a);
    std::vector<Row> rows;
    const Entite* mode = a.demande.nom(Entite::MODE);
    // Filled only when the question names a period: the wallets are then read as they stood at the
    // end of its last day, and the answer is dated accordingly. Otherwise the present situation is
    // read.
    const std::string alors = a.demande.periode ? a.periode.fin : "";
    // Two of the three kinds of money are summed. Whatever is neither mobile money nor cash counts
    // as being in the bank, and cash isn't announced by itself: it is what remains of the total
    // after the other two.
    double en_banque = 0, par_telephone = 0;
    for (const auto& p : tresorerie_service::portefeuilles(a.db, false, alors)) {
        if (mode && p.code != mode->code) continue;
        rows.push_back({{"libelle", p.libelle}, {"contenu", p.solde}});
        if (p.type_paiement == "MOBILE_MONEY")
            par_telephone += p.solde;
        else if (!p.est_especes())
            en_banque += p.solde;
    }
    Reponse r = en_lignes(a, a_traduire("Où est l'argent"), "contenu", rows);
    double tout = 0;
    for (const Row& row : rows) tout += row.reel("contenu");
    // When one wallet was asked for, its single line is the whole answer, and trimming removes the
    // line break that en_lignes put before it. A total would only repeat it, so heading and total
    // are written for the full list alone.
    r.texte = mode ? std::string(rogner(r.texte))
                   : tr("Ce que contient chaque portefeuille :") + r.texte + "\n" +
                         tr("En tout : {montant}, dont {banque} en banque et {mobile} en mobile money.",
                            {{"montant", argent(tout)}, {"banque", argent(en_banque)}, {"mobile", argent(par_telephone)}});
    r.source = tr("Portefeuilles");
    r.periode = a.situation();
    if (!alors.empty()) {
        r.periode = tr("Situation au {date}", {{"date", fmt_date(alors)}});
        r.texte = tr("Le {date} au soir :", {{"date", fmt_date(alors)}}) + "\n" + r.texte;
    }
    return r;
}

/// What the payslips of a period cost, for who may read them; 0 for others.
static double cout_des_salaires(const Appel& a) {
    double cout = 0;
    // Without the right to see wages the result is 0, just as when no payslip counts. The callers
    // rely on that: resultat_net then says that wages are left out, instead of revealing that some
    // exist. The cost of a payslip is its gross pay plus the employer's contributions, so 1000 and
    // 200 make 1200.
    if (refus(a.db, "salaires").empty())
        for (const Row& b : indicateurs::bulletins_paie(a.db, {.periode = a.periode}))
            if (const std::string statut = b.texte("statut"); statut != "BROUILLON" && statut != "ANNULE")
                cout += b.reel("salaire_brut") + b.reel("cotisations_patronales");
    return cout;
}

/// What was earned on what is sold, and what is left of it once expenses and wages are paid; empty for who may not see costs.
static std::pair<std::string, double> resultat_net(const Appel& a, double salaires) {
    const auto marge = indicateurs::marge_vendue(a.db, a.periode);
    // No margin gives an empty text, and that empty text is what resultat and resultat_moyen test
    // to fall back on figures that show no costs. The 0 beside it means nothing in that case.
    if (!marge) return {};
    documents_comptes::Condition c{indicateurs::DEPENSE_COMPTE};
    c.dans("d.date_depense", a.periode);
    // Expenses are taken before tax because the margin is; mixing in amounts with tax would make
    // the subtraction wrong. With a margin of 5000, expenses of 1200 and wages of 2000, the net is
    // 1800.
    const double depenses = a.db.fetch_scalar("SELECT SUM(d.montant_ht) FROM depenses d WHERE " + c.sql, c.valeurs).reel();
    const double net = *marge - depenses - salaires;
    const ChampsTr champs = {{"periode", a.de_periode()},
                             {"marge", argent(*marge)},
                             {"depenses", argent(depenses)},
                             {"salaires", argent(salaires)},
                             {"net", argent(net)}};
    // The wording follows the wages: when they are 0, the sentence says that the result is without
    // them, so that nobody takes it for a result after wages. The text ends with a line break,
    // ready to be put before another one; resultat_moyen trims it.
    return {(salaires > 0 ? tr("Résultat net {periode}, hors taxes : {net}. C'est la marge sur ce qui a été vendu, {marge}, moins"
                               " {depenses} de dépenses et {salaires} de salaires, charges comprises.",
                               champs)
                          : tr("Résultat net {periode}, hors taxes et sans les salaires : {net}. C'est la marge sur ce qui a été"
                               " vendu, {marge}, moins {depenses} de dépenses.",
                               champs)) +
                "\n",
            net};
}

/// Of the months that are over: the same result as of one month.
static Reponse resultat_moyen(const Appel& a) {
    const Date ce_mois{a.jour.annee, a.jour.mois};
    Appel finis = a;
    // The end is brought back to the last day of the previous month. Asked on 15 March for the
    // whole year, the mean covers January and February only, because a month that has just begun
    // would pull it down.
    finis.periode.fin = std::min(a.periode.fin, ce_mois.plus_jours(-1).texte());
    const auto mois = indicateurs::resultat_par_mois(a.db, finis.periode);
    const auto [dit, net] = resultat_net(finis, cout_des_salaires(finis));
    if (mois.empty() || dit.empty()) {  // who may not see costs knows no more than what came and went
        // Clearing champ is what ends the recursion: resultat sends "moyen" straight back here.
        // The fallback uses the period as it was asked, not the shortened one, and is also taken
        // when no month is over yet.
        Demande simple = a.demande;
        simple.champ.clear();
        return resultat({a.db, simple, a.jour, a.periode});
    }
    // The divisor is the number of months for which resultat_par_mois returned a row, not the
    // number of calendar months in the period. A net of 6000 over three such months gives 2000 a
    // month.
    const auto n = std::ssize(mois);
    const ChampsTr champs = {{"montant", argent(net / double(n))}, {"n", affichage::entier(double(n))}};
    Reponse r = chiffre(finis,
                        tr(selon(n, a_traduire("Résultat net moyen : {montant} par mois, hors taxes, sur 1 mois terminé."),
                                 a_traduire("Résultat net moyen : {montant} par mois, hors taxes, sur {n} mois terminés.")),
                           champs) +
                            "\n" + std::string(rogner(dit)),
                        a_traduire("Rapports — Résultat"));
    r.montant = net / double(n);
    return r;
}

Reponse resultat(const Appel& a) {
    // The mean and the rankings leave before the totals are computed. After that each champ has
    // its own block that returns, and the end of the function serves the plain question about the
    // result, as well as any champ that no block recognised.
    if (a.demande.champ == "moyen") return resultat_moyen(a);
    if (a.demande.champ.ends_with("_mois")) return resultats_classes(a);
    const auto t = indicateurs::totaux_periode(a.db, a.periode);
    const std::string& champ = a.demande.champ;
    // Fills the two placeholders that most of the sentences below share. The phrase comes in as a
    // key marked for translation, and the amount with the sign it is to be shown with.
    const auto dire = [&](const char* phrase, double montant) {
        return tr(phrase, {{"periode", a.de_periode()}, {"montant", argent(montant)}});
    };
    if (champ == "achats") {
        Reponse r = chiffre(a, dire(a_traduire("Achats {periode} : {montant} TTC."), t.achats), a_traduire("Rapports — Achats"));
        r.texte += "\n" + tr("Factures des fournisseurs, moins les retours ; les dépenses sont à part.");
        double ht = 0;
        // The totals of the period hold purchases with tax, so the amount before tax is added up
        // from the monthly figures.
        for (const Row& mois : indicateurs::ca_par_mois(a.db, Sens::ACHAT, a.periode)) ht += mois.reel("ca_ht");
        r.texte += "\n" + tr("Soit {montant} HT.", {{"montant", argent(ht)}});
        r.rien = t.achats == 0;
        r.montant = t.achats;
        if (a.demande.dits.contains("HT"))
            ajouter_mois(a, r, a_traduire("Achats HT par mois"), {"total_ht"}, achats_hors_taxes);
        else
            ajouter_mois(a, r, a_traduire("Achats TTC par mois"), {"achats"}, resultats);
        return r;
    }
    // The prefix covers the plain question and its variants: "tva_classee" adds the heaviest
    // month, and "tva_due" adds a remark on the month that is still running.
    if (champ.starts_with("tva")) {
        double collectee = 0, deductible = 0, depenses = 0;
        const auto par_mois = indicateurs::tva_par_mois(a.db, a.periode);
        for (const Row& mois : par_mois) {
            collectee += mois.reel("tva_coll");
            deductible += mois.reel("tva_ded");
            // The tax on expenses is already part of tva_ded. It is summed apart only to split the
            // sentence: of 300 deductible with 80 from expenses, 220 are shown for purchases.
            // Adding it to the deductible amount would count it twice.
            depenses += mois.reel("tva_depenses");
        }
        // A negative balance is a credit and is shown as a positive amount: 500 collected and 650
        // deductible give a credit of 150.
        const double due = collectee - deductible;
        Reponse r =
            chiffre(a,
                    tr("TVA {periode} : {collectee} collectés, {deductible} déductibles.",
                       {{"periode", a.de_periode()}, {"collectee", argent(collectee)}, {"deductible", argent(deductible)}}),
                    a_traduire("Rapports — Récap. TVA"));
        if (depenses != 0)
            r.texte += "\n" + tr("Déductibles : {achats} sur les achats et {depenses} sur les dépenses.",
                                 {{"achats", argent(deductible - depenses)}, {"depenses", argent(depenses)}});
        r.texte += "\n" + (due < 0 ? tr("Crédit de TVA : {montant}.", {{"montant", argent(-due)}})
                                   : tr("À payer à l'État : {montant}.", {{"montant", argent(due)}}));
        // The list must not be empty, since the result of max_element is dereferenced. When two
        // months share the highest amount, the first one in the list is named.
        if (champ == "tva_classee" && !par_mois.empty()) {
            const Row& haut = *std::ranges::max_element(par_mois, {}, [](const Row& m) { return m.reel("net"); });
            const Date mois = Date::lire(haut.texte("mois") + "-01").value();
            r.texte = tr("Le mois où il y a eu le plus de TVA à payer : {mois}, {montant}.",
                         {{"mois", libelle_mois(mois.annee, mois.mois)}, {"montant", argent(haut.reel("net"))}}) +
                      "\n" + r.texte;
        }
        const indicateurs::Periode ce_mois{Date{a.jour.annee, a.jour.mois}.texte(), a.jour.texte()};
        // a.periode holds the days that the figures cover, a.demande.periode those that were asked
        // for. If the figures themselves are of this month, they can still change. If this month
        // was asked for but the figures are of another period, what has accrued since the first of
        // the month is told apart.
        if (champ == "tva_due" && a.periode.debut == ce_mois.debut) {
            r.texte += "\n" + tr("Ce mois n'est pas fini : ce montant changera.");
        } else if (champ == "tva_due" && a.demande.periode && a.demande.periode->debut == ce_mois.debut) {
            double en_cours = 0;
            for (const Row& mois : indicateurs::tva_par_mois(a.db, ce_mois)) en_cours += mois.reel("net");
            r.texte += "\n" + tr("Depuis le {date}, à déclarer le mois prochain : {montant}.",
                                 {{"date", fmt_date(ce_mois.debut)}, {"montant", argent(en_cours)}});
        }
        if (const std::string attendu = indicateurs::ce_que_les_livres_attendent(a.db, a.periode); !attendu.empty())
            r.texte += "\n" + attendu;
        r.rien = collectee == 0 && deductible == 0;
        ajouter_mois(a, r, a_traduire("TVA par mois"), {"tva_coll", "tva_ded", "net"}, taxes);
        // When the question named no period, the one that was used is recorded in the context, so
        // that a follow-up question can refer to the same days.
        if (!a.demande.periode)
            r.contexte.jours_cites = periodes::Jours{*Date::lire(a.periode.debut), *Date::lire(a.periode.fin)};
        return r;
    }
    if (champ == "par_mode") {
        auto rows = indicateurs::recettes_par_mode(a.db, a.periode);
        if (const Entite* mode = a.demande.nom(Entite::MODE)) {  // one figure, and 0 is one
            // One mode was named, so the list is reduced to its row by code. If there is none, the
            // sentence states the amount as 0, and rien records that no payment stands behind it.
            std::erase_if(rows, [&](const Row& row) { return row.texte("code") != mode->code; });
            Reponse r = chiffre(a,
                                tr("{mode} — encaissements {periode} : {montant}.",
                                   {{"mode", tr(mode->libelle)},
                                    {"periode", a.de_periode()},
                                    {"montant", argent(rows.empty() ? 0 : rows[0].reel("encaisse"))}}),
                                a_traduire("Rapports — Recettes"));
            r.perimetre = mode->libelle;
            r.rien = rows.empty();
            return r;
        }
        Reponse r = en_lignes(a, a_traduire("Encaissements par mode de paiement"), "encaisse", rows);
        r.texte = rows.empty() ? tr("Encaissements {periode} : aucun.", {{"periode", a.de_periode()}})
                               : tr("Encaissements {periode}, par mode de paiement :", {{"periode", a.de_periode()}}) + r.texte;
        // The rows carry only the code of their mode, not its type, so the codes of the mobile
        // money modes are fetched and each row is looked up among them.
        const auto mobiles = modes_de_paiement(a.db, "MOBILE_MONEY");
        double tout = 0, par_telephone = 0;
        for (const Row& row : rows) {
            tout += row.reel("encaisse");
            if (std::ranges::count(mobiles, row.texte("code"))) par_telephone += row.reel("encaisse");
        }
        // With a single mode the total would repeat the line above it, so it is added from two
        // modes on.
        if (rows.size() > 1)
            r.texte += "\n" + tr("En tout : {montant}, dont {mobile} en mobile money.",
                                 {{"montant", argent(tout)}, {"mobile", argent(par_telephone)}});
        r.source = tr("Rapports — Recettes");
        r.rien = rows.empty();
        return r;
    }
    // The two directions come from different places: what came in is picked by code out of the
    // receipts per mode, till tickets included, while what went out is summed straight from the
    // outgoing payments whose mode is of the type ESPECES.
    if (champ == "especes") {
        const auto especes = modes_de_paiement(a.db, "ESPECES");
        double entre = 0;
        for (const Row& row : indicateurs::recettes_par_mode(a.db, a.periode))
            if (std::ranges::count(especes, row.texte("code"))) entre += row.reel("encaisse");
        const auto c = indicateurs::reglements(a.db, a.periode)
                           .et("r.sens = ?", {reglements_model::SENS_SORTIE})
                           .et("r.mode_paiement_code IN (SELECT code FROM modes_paiement WHERE type_paiement = 'ESPECES')");
        const double sorti = a.db.fetch_scalar("SELECT SUM(r.montant) FROM reglements r WHERE " + c.sql, c.valeurs).reel();
        Reponse r = chiffre(a,
                            tr("Espèces {periode} : {entre} entrés, {sorti} sortis.",
                               {{"periode", a.de_periode()}, {"entre", argent(entre)}, {"sorti", argent(sorti)}}),
                            a_traduire("Rapports — Recettes"));
        r.texte += "\n" + tr("Tickets de caisse et paiements.");
        // Money that is neither a sale nor an expense is mentioned only when there is some detail
        // to give, so that the reader can tell why the cash moved more than the activity did.
        if (const auto autre = indicateurs::autre_argent(a.db, a.periode); !autre.detail().empty())
            r.texte += "\n" + tr_valeur(tr("Hors ventes et dépenses"), autre.detail());
        r.rien = entre == 0 && sorti == 0;
        return r;
    }
    if (champ == "flux") {
        Reponse r = chiffre(a,
                            tr("Encaissements moins décaissements {periode} : {montant}.",
                               {{"periode", a.de_periode()}, {"montant", argent(t.encaisse - t.decaisse)}}),
                            a_traduire("Rapports — Recettes"));
        r.texte +=
            "\n" + tr("Encaissé {entre}, décaissé {sorti}.", {{"entre", argent(t.encaisse)}, {"sorti", argent(t.decaisse)}});
        r.texte += "\n" + tr("Sans les apports et retraits du propriétaire, ni les virements entre vos comptes.");
        r.rien = t.encaisse == 0 && t.decaisse == 0;
        r.montant = t.encaisse - t.decaisse;
        // "solde" stands last on purpose: in the month lines of the sentence ajouter_mois reads
        // out the last figure, so each month shows the difference, while the table and the chart
        // keep all three.
        ajouter_mois(a, r, a_traduire("Encaissements et décaissements par mois"), {"encaisse", "decaisse", "solde"}, recettes);
        return r;
    }
    if (champ == "encaisse" || champ == "decaisse") {
        const bool entre = champ == "encaisse";
        Reponse r = chiffre(a,
                            entre ? dire(a_traduire("Encaissements {periode} : {montant}."), t.encaisse)
                                  : dire(a_traduire("Décaissements {periode} : {montant}."), t.decaisse),
                            a_traduire("Rapports — Recettes"));
        r.texte += "\n" + tr("Sans les apports et retraits du propriétaire, ni les virements entre vos comptes.");
        // The amount must be set before rien, which is derived from it on the next line.
        r.montant = entre ? t.encaisse : t.decaisse;
        r.rien = r.montant == 0;
        ajouter_mois(a, r, entre ? a_traduire("Encaissements par mois") : a_traduire("Décaissements par mois"),
                     {entre ? "encaisse" : "decaisse"}, recettes);
        return r;
    }
    // A loss is put into words and its amount shown without the minus sign. This figure contains
    // tax and compares sales with everything bought; the net result, which is before tax and based
    // on the margin, is added further down for whoever may see it.
    Reponse r = chiffre(a,
                        t.resultat() < 0 ? dire(a_traduire("Résultat {periode} : une perte de {montant} TTC."), -t.resultat())
                                         : dire(a_traduire("Résultat {periode} : {montant} TTC."), t.resultat()),
                        a_traduire("Rapports — Résultat"));
    r.texte += "\n" + tr("Ventes {ventes}, moins achats {achats} et dépenses {depenses}.",
                         {{"ventes", argent(t.ventes)}, {"achats", argent(t.achats)}, {"depenses", argent(t.depenses)}});
    r.texte += "\n" + tr("Les salaires n'y sont pas, et la marchandise achetée compte même si elle n'est pas encore vendue.");
    const double salaires = cout_des_salaires(a);
    const auto [dit, net] = resultat_net(a, salaires);
    // This line is for somebody who may see wages but not margins: the net result isn't available,
    // so the wages are taken off the figure with tax. A result of 3000 and wages of 1000 give
    // 2000. Wages above 0 already imply the right to read them.
    if (dit.empty() && salaires > 0)
        r.texte += "\n" + tr("Avec les salaires de ces mois, {salaires} charges comprises : {montant}.",
                             {{"salaires", argent(salaires)}, {"montant", argent(t.resultat() - salaires)}});
    r.texte = dit + r.texte;  // before the goods that wait to be sold
    r.rien = t.ventes == 0 && t.achats == 0 && t.depenses == 0;
    // The figure handed on is the one that the text opens with: the net result when there is one,
    // otherwise the result with tax.
    r.montant = dit.empty() ? t.resultat() : net;
    // The heading has to be written before the call below, which appends the month lines right
    // after it.
    if (a.demande.dits.contains("PAR_MOIS")) r.texte += "\n" + tr("Ventes moins achats et dépenses, par mois :");
    ajouter_mois(a, r, a_traduire("Ventes et résultat par mois"), {"ventes", "achats", "depenses", "resultat"}, resultats);
    // The table keeps its four columns but the chart only sales and result. The test is needed
    // because ajouter_mois may have returned early without making a chart.
    if (r.graphique) r.graphique->series = {"ventes", "resultat"};
    return r;
}

Reponse payeurs(const Appel& a) {
    const auto rows = indicateurs::paye_par_client(a.db, a.periode);
    Reponse r = en_tableau(a, a_traduire("Clients qui ont payé"), {"nom", "encaisse"}, rows);
    r.source = tr("Paiements reçus");
    r.rien = rows.empty();
    if (rows.empty()) {
        r.texte = tr("Aucun client n'a payé sur cette période.");
        return r;
    }
    r.texte = tr("Paiements des clients {periode} :", {{"periode", a.de_periode()}});
    constexpr std::size_t DITS = 5;
    for (std::size_t i = 0; i < std::min(rows.size(), DITS); ++i)
        r.texte += "\n" + std::to_string(i + 1) + ". " + rows[i].texte("nom") + " — " + argent(rows[i].reel("encaisse"));
    // The sum runs over all the customers who paid, not only the five read out, and is added from
    // two customers on.
    double total = 0;
    for (const Row& row : rows) total += row.reel("encaisse");
    if (rows.size() > 1)
        r.texte += "\n" + tr("En tout : {montant}, de {n} clients.",
                             {{"montant", argent(total)}, {"n", affichage::entier(double(rows.size()))}});
    return r;
}

/// Who earns most of them.
static Reponse salaires_classes(const Appel& a) {
    std::map<std::string, Row> par_employe;  // two may bear one name
    double total = 0;
    // Drafts and cancelled payslips are left out, as in the other wage figures. Several payslips
    // of one employee add up in the row of his code, and total collects everybody's pay.
    for (const Row& b : indicateurs::bulletins_paie(a.db, {.periode = a.periode}))
        if (const std::string statut = b.texte("statut"); statut != "BROUILLON" && statut != "ANNULE") {
            Row& lui = par_employe[b.texte("employe_code")];
            lui.mettre("tiers_nom", b["employe"]).mettre("salaire_net", lui.reel("salaire_net") + b.reel("salaire_net"));
            total += b.reel("salaire_net");
        }
    std::vector<Row> rows;
    for (auto& [_, lui] : par_employe) rows.push_back(std::move(lui));
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.reel("salaire_net"); });
    // The rows are already sorted from the highest pay down, so the lowest come first by reversing
    // them. This must be done before the list is cut to the number asked for, or the cut would
    // keep the wrong end. The total in the sentence still covers everyone.
    if (a.demande.champ == "petits") std::ranges::reverse(rows);
    if (a.demande.n) rows.resize(std::min(rows.size(), static_cast<std::size_t>(*a.demande.n)));
    Reponse r = en_tableau(a, a_traduire("Salaires"), {"tiers_nom", "salaire_net"}, rows);
    r.source = tr("Livre de paie");
    r.rien = rows.empty();
    r.texte =
        tr_valeur(tr("Salaires nets {periode}", {{"periode", a.de_periode()}}), rows.empty() ? tr("aucun.") : argent(total));
    dire_les_premiers(r, rows, "tiers_nom", [](const Row& row) { return argent(row.reel("salaire_net")); });
    return r;
}

/// Who names no period asks what somebody earns: that is his last payslip. Nothing where none counts yet.
static std::optional<Reponse> dernier_salaire(const Appel& a, const Entite& lui) {
    // While the payslips are walked through, the first draft met is kept aside with its month; the
    // first payslip that counts ends the search. This relies on the reader giving the latest ones
    // first.
    std::string brouillon, son_mois;
    for (const Row& b : indicateurs::bulletins_paie(a.db, {.employe = lui.code})) {
        const std::string statut = b.texte("statut");
        const auto debut = Date::lire(b.texte("periode_debut").substr(0, 10));
        // The code is compared again on each row, so that a payslip of somebody else can never be
        // taken for his. Cancelled ones and those without a readable start are passed over as
        // well.
        if (b.texte("employe_code") != lui.code || statut == "ANNULE" || !debut) continue;
        // The period of the payslip is widened to its whole calendar month: one that starts on
        // 2024-02-10 gives 2024-02-01 to 2024-02-29. salaires can then be asked about that month
        // as if it had been named.
        const indicateurs::Periode mois{Date{debut->annee, debut->mois}.texte(), debut->fin_de_mois().texte()};
        if (statut == "BROUILLON") {
            if (!son_mois.empty()) continue;
            son_mois = mois.debut;
            brouillon = " " + tr("Bulletin {periode}, encore en brouillon : {net} nets.",
                                 {{"periode", Appel{a.db, a.demande, a.jour, mois}.de_periode()},
                                  {"net", argent(b.reel("salaire_net"))}});
            continue;
        }
        // A copy of the demand is completed with the month found. Setting periode is what keeps
        // salaires from coming back here, as it does so only without one; periode_supposee records
        // that the user didn't name it. The same copy becomes the demand that the next question
        // builds on.
        Demande dernier = a.demande;
        dernier.champ.clear();
        dernier.periode = mois;
        dernier.periode_supposee = true;
        Reponse r = salaires({a.db, dernier, a.jour, mois});
        // The draft is told at the end of the first line. Without a line break find returns npos,
        // and the min turns that into the end of the text. A draft of the same month is left out
        // here because salaires has already mentioned it.
        if (son_mois != mois.debut) r.texte.insert(std::min(r.texte.find('\n'), r.texte.size()), brouillon);
        r.periode.clear();  // it stands in the text: that of two who bear one name may be of two months
        r.contexte.derniere = std::move(dernier);
        return r;
    }
    return {};
}

/// What the payslips of a period come to, of all or of one employee. Wages are often paid in the month after: what was paid
/// meanwhile is told apart, and first when it was asked.
Reponse salaires(const Appel& a) {
    if (a.demande.champ == "classes" || a.demande.champ == "petits") return salaires_classes(a);
    // True when the question is about today: no period named, or one that isn't over. A period
    // that has ended keeps its bounds, even for unpaid wages.
    const bool a_ce_jour = !a.demande.periode || a.demande.periode->fin >= a.jour.texte();
    // What is still owed today may come from older months: asked in June, an unpaid payslip of May
    // belongs to the answer. The call is repeated with an open period, and the test on its start
    // stops it from repeating again.
    if (a.demande.champ == "dus" && a_ce_jour && !a.periode.debut.empty())  // whatever month they are of
        return salaires({a.db, a.demande, a.jour, {}});
    const Entite* lui = a.demande.nom(Entite::EMPLOYE);
    // Applies to a question about one person without a period, either plain or about what was
    // paid. If he has no payslip that counts, the optional is empty and the ordinary count below
    // goes on.
    if (lui && !a.demande.periode && (a.demande.champ.empty() || a.demande.champ == "verses"))
        if (auto dernier = dernier_salaire(a, *lui)) return std::move(*dernier);
    double net = 0, brut = 0, salariales = 0, patronales = 0, impot = 0, du = 0, verse = 0, en_brouillon = 0;
    std::int64_t n = 0, a_payer = 0, brouillons = 0;
    std::vector<Row> impayes;
    for (const Row& b : indicateurs::bulletins_paie(a.db, {.periode = a.periode})) {
        if (lui && b.texte("employe_code") != lui->code) continue;
        const std::string statut = b.texte("statut");
        if (statut == "BROUILLON") ++brouillons, en_brouillon += b.reel("salaire_net");
        // Drafts have been added up apart just above; from here on only payslips that count go
        // into the sums, and n is their number.
        if (statut == "BROUILLON" || statut == "ANNULE") continue;
        ++n;
        net += b.reel("salaire_net");
        brut += b.reel("salaire_brut");
        salariales += b.reel("cotisations_salariales");
        patronales += b.reel("cotisations_patronales");
        impot += b.reel("impot_revenu");
        // What stands above this line covers paid and unpaid payslips alike; what follows concerns
        // only those still to be paid.
        if (statut == "PAYE") continue;
        impayes.push_back({{"tiers_nom", b["employe"]}, {"salaire_net", b["salaire_net"]}});
        ++a_payer;
        du += b.reel("salaire_net");
    }
    Reponse r = chiffre(a,
                        tr(selon(n, a_traduire("Salaires {periode} : {net} nets, sur 1 bulletin."),
                                 a_traduire("Salaires {periode} : {net} nets, sur {n} bulletins.")),
                           {{"periode", a.de_periode()}, {"net", argent(net)}, {"n", affichage::entier(double(n))}}),
                        a_traduire("Livre de paie"));
    if (brouillons) {
        const std::string prevus = tr("Bulletins en brouillon, qui ne comptent pas encore : {n}, pour {net} nets.",
                                      {{"n", affichage::entier(double(brouillons))}, {"net", argent(en_brouillon)}}) +
                                   " " + tr("Avec eux : {montant}.", {{"montant", argent(net + en_brouillon)}});
        // Drafts follow the main sentence when there are payslips that count. When there are none,
        // they come first, since otherwise the answer would open with a net of 0 and hide that
        // wages are being prepared.
        r.texte = n ? r.texte + " " + prevus : prevus + "\n" + r.texte;
    }
    // Besides skipping sentences about nothing, this test protects the mean cost below, which
    // divides by n.
    if (n) {
        const std::string reste = a_payer ? tr("Bulletins encore à payer : {n}, pour {montant}.",
                                               {{"n", affichage::entier(double(a_payer))}, {"montant", argent(du)}})
                                          : tr("Tous sont payés.");
        if (a.demande.champ == "dus") {
            // For a question about what is owed, the remainder takes the first place and the
            // general sentence is set aside. The names are appended to the remainder next, and
            // only then does the general sentence come back, so the order of these steps is the
            // order of the text.
            const std::string salaires = std::exchange(r.texte, reste);
            if (!lui && a_payer) {
                r.tableau = en_tableau(a, a_traduire("Salaires"), {"tiers_nom", "salaire_net"}, impayes).tableau;
                dire_les_premiers(r, impayes, "tiers_nom", [](const Row& row) { return argent(row.reel("salaire_net")); });
            }
            r.texte += "\n" + salaires;
        } else {
            r.texte += "\n" + reste;
        }
        // The cost is gross pay plus the employer's contributions, and the mean is per payslip,
        // not per employee: 3000 gross and 600 of contributions over three payslips give 1200,
        // even if one person received two of them.
        const ChampsTr cout = {{"periode", a.de_periode()},
                               {"brut", argent(brut)},
                               {"patronales", argent(patronales)},
                               {"cout", argent(brut + patronales)},
                               {"moyen", argent((brut + patronales) / double(n))}};
        if (a.demande.champ == "cout")
            r.texte = tr("Coût du personnel {periode} : {cout}, soit {moyen} par bulletin. Ce sont les salaires bruts, {brut}, et"
                         " {patronales} de charges patronales.",
                         cout) +
                      "\n" + r.texte;
        else
            r.texte += "\n" + tr("Bruts {brut}, plus {patronales} de charges patronales : ils coûtent {cout}.", cout);
        r.texte += "\n" + tr("Retenus aux employés : {salariales} de cotisations et {impot} d'impôt.",
                             {{"salariales", argent(salariales)}, {"impot", argent(impot)}});
    }
    // Payments need a right of their own. Without it nothing is said about them and verse stays 0.
    if (rbac().can("reglements", "LIST")) {
        // These are the payments made to employees within the period, by date of payment and
        // whatever month they settle. They can differ from the net pay above, as wages of May paid
        // in June belong to June here and to May there.
        auto paiements = indicateurs::reglements(a.db, a.periode)
                             .et("r.sens = ?", {reglements_model::SENS_SORTIE})
                             .et("r.tiers_type = ?", {"EMPLOYE"});
        if (lui) paiements.et("r.tiers_id = ?", {lui->id});
        const Row payes = a.db.fetch_one(
                                  "SELECT SUM(r.montant) AS montant, COUNT(DISTINCT r.tiers_id) AS n FROM reglements r"
                                  " WHERE " +
                                      paiements.sql,
                                  paiements.valeurs)
                              .value();
        verse = payes.reel("montant");
        const ChampsTr champs = {
            {"debut", fmt_date(a.periode.debut)}, {"fin", fmt_date(a.periode.fin)}, {"montant", argent(verse)}};
        std::string dit = a.periode.debut.empty()
                              ? tr("Salaires versés depuis le début : {montant}.", champs)
                              : tr("Salaires versés du {debut} au {fin}, de quelque mois qu'ils soient : {montant}.", champs);
        // The number of people paid is added only to a question about all of them, and only when
        // something was paid.
        if (a.demande.champ == "verses" && !lui && verse != 0)
            dit += "\n" + tr_valeur(tr("Employés payés"), affichage::entier(payes.reel("n")));
        // Asked about what was paid, this sentence opens the text; in the other cases it closes
        // it.
        r.texte = a.demande.champ == "verses" ? dit + "\n" + r.texte : r.texte + "\n" + dit;
    }
    // From here on each block puts its own sentence before the text made so far, so the last one
    // that applies is read first. With 90 withheld from employees and 160 paid by the employer,
    // contributions come to 250.
    if (a.demande.dits.contains("COTISATION") && n)
        r.texte = tr("Cotisations {periode} : {montant}, dont {patronales} de part patronale et {salariales} de part salariale. "
                     "Impôt retenu : {impot}.",
                     {{"periode", a.de_periode()},
                      {"montant", argent(salariales + patronales)},
                      {"patronales", argent(patronales)},
                      {"salariales", argent(salariales)},
                      {"impot", argent(impot)}}) +
                  "\n" + r.texte;
    // The mean is net pay per payslip that counts; n is tested because it is the divisor.
    if (a.demande.champ == "moyen" && n)
        r.texte =
            tr("Salaire net moyen {periode} : {montant}.", {{"periode", a.de_periode()}, {"montant", argent(net / double(n))}}) +
            "\n" + r.texte;
    // Emptiness depends on the question: no payment for what was paid, no counting payslip for the
    // rest. One employee who has only drafts isn't an empty answer, since the draft is what there
    // is to tell about him.
    r.rien = a.demande.champ == "verses" ? verse == 0 : n == 0 && !(lui && brouillons);
    if (a.demande.champ.empty()) r.montant = net;
    if (a.demande.champ == "cout") r.montant = brut + patronales;
    if (lui) {
        r.texte = lui->libelle + " — " + r.texte;
        r.perimetre = lui->libelle;
    }
    return r;
}

/// What was written down and isn't paid, or not even approved.
static Reponse depenses_en_attente(const Appel& a) {
    // champ is the status itself and goes as it is to the reader. Only the wording distinguishes
    // two cases: drafts, and everything else, which is described as validated and still to be
    // paid.
    const bool brouillon = a.demande.champ == "BROUILLON";
    // Without a named period no date limits the search, because an old expense that was never paid
    // is still waiting. a.periode isn't used here for that reason.
    const auto rows =
        indicateurs::depenses(a.db, {.periode = a.demande.periode.value_or(indicateurs::Periode()), .statut = a.demande.champ});
    double total = 0;
    for (const Row& row : rows) total += row.reel("montant_ttc");
    std::vector<Row> lignes;
    for (const Row& row : rows)
        lignes.push_back({{"date_document", row["date_depense"]},
                          {"categorie_libelle", row["categorie_libelle"]},
                          {"total_ttc", row["montant_ttc"]}});
    Reponse r = en_tableau(a, a_traduire("Dépenses"), {"date_document", "categorie_libelle", "total_ttc"}, lignes);
    r.source = tr("Dépenses");
    if (!a.demande.periode) r.periode = a.situation();
    r.texte = tr_valeur(brouillon ? tr("Dépenses en brouillon") : tr("Dépenses validées, encore à payer"),
                        rows.empty() ? tr("aucune.")
                                     : tr("{n}, pour {montant} TTC.",
                                          {{"n", affichage::entier(double(rows.size()))}, {"montant", argent(total)}}));
    return r;
}

Reponse depenses(const Appel& a) {
    // A champ names a status, and that question is about single expenses waiting, not about totals
    // per category.
    if (!a.demande.champ.empty()) return depenses_en_attente(a);
    auto rows = indicateurs::depenses_par_categorie(a.db, a.periode);
    const Entite* categorie = a.demande.nom(Entite::CATEGORIE);
    // Filtering comes before the sum, so the total, the table and the amount handed on are all
    // those of the category named.
    if (categorie) std::erase_if(rows, [&](const Row& row) { return row.texte("categorie_code") != categorie->code; });
    double total = 0;
    for (const Row& row : rows) total += row.reel("total_ttc");
    Reponse r = en_tableau(a, a_traduire("Dépenses par catégorie"), {"categorie_libelle", "total_ht", "total_ttc"}, rows);
    r.source = tr("Rapports — Dépenses");
    r.rien = rows.empty();
    r.montant = total;
    r.texte = tr("Dépenses {periode} : {montant} TTC.", {{"periode", a.de_periode()}, {"montant", argent(total)}});
    // Validated expenses are those not paid yet; they are summed under the same category filter as
    // the total, so that the two can be subtracted. With a total of 1000 and 300 still validated,
    // 700 is shown as paid.
    double du = 0;  // « le loyer est payé ? »
    for (const Row& d : indicateurs::depenses(a.db, {.periode = a.periode, .statut = "VALIDE"}))
        if (!categorie || d.texte("categorie_code") == categorie->code) du += d.reel("montant_ttc");
    if (total > 0)
        r.texte += "\n" + (du > 0 ? tr("Déjà payé : {paye}. Reste à payer : {reste}.",
                                       {{"paye", argent(total - du)}, {"reste", argent(du)}})
                                  : tr("Tout est payé."));
    // The first row is announced as the heaviest, which relies on the reader giving the categories
    // by falling amount. With one category named there is nothing to compare.
    if (!rows.empty() && !categorie)
        r.texte +=
            "\n" + tr("La catégorie la plus lourde : {categorie}, {montant}.",
                      {{"categorie", rows.front()["categorie_libelle"]}, {"montant", argent(rows.front().reel("total_ttc"))}});
    if (rows.size() > 1) {
        r.graphique = rapports::Graphique{a_traduire("Dépenses par catégorie"), "categorie_libelle", {"total_ttc"}, 12};
    } else {
        r.tableau.reset();  // the sentence says it all
    }
    if (a.demande.dits.contains("MEILLEUR") || categorie) {  // of one day, and not of a kind
        auto unes = indicateurs::depenses(a.db, {.periode = a.periode});
        // The same expenses as in the total are meant here, so drafts and cancelled ones are
        // dropped from the full list, as are other categories when one was named.
        std::erase_if(unes, [&](const Row& d) {
            return d.texte("statut") == "BROUILLON" || d.texte("statut") == "ANNULE" ||
                   (categorie && d.texte("categorie_code") != categorie->code);
        });
        std::ranges::stable_sort(unes, std::greater(), [](const Row& d) { return d.reel("montant_ttc"); });
        // The number asked for decides, otherwise five within a category and three overall, and
        // never more than there are. Within a category each line shows the label of the expense,
        // because repeating the category would tell nothing; overall it shows the category.
        const auto dites = std::min(unes.size(), static_cast<std::size_t>(a.demande.n.value_or(categorie ? 5 : 3)));
        if (dites) r.texte += "\n" + tr("Les plus grosses dépenses :");
        for (std::size_t i = 0; i < dites; ++i)
            r.texte += "\n" + std::to_string(i + 1) + ". " + unes[i].texte(categorie ? "libelle" : "categorie_libelle") + " — " +
                       argent(unes[i].reel("montant_ttc")) + ", " + fmt_date(unes[i].texte("date_depense").substr(0, 10));
    }
    if (categorie) {
        r.texte = categorie->libelle + " — " + r.texte;
        r.perimetre = categorie->libelle;
        return r;
    }
    r.texte += "\n" + tr("Les achats de marchandises et les salaires n'y sont pas.");
    return r;
}

// What is owed -------------------------------------------------------------------------------------------------------------

namespace {

/// Who asks how much also asks who.
void dire_les_plus_gros(const Appel& a, Reponse& r, const std::vector<Row>& factures) {
    const auto dits = static_cast<std::size_t>(a.demande.n.value_or(3));
    // Who is late is so since the day when he should have paid.
    const char* depuis = a.demande.intention.ends_with("_echues") ? "echeance" : "date_document";
    // The key is the id, so two customers who bear the same name stay apart.
    std::map<std::int64_t, Row> par_tiers;
    for (const Row& f : factures) {
        // The first invoice of somebody creates his row with a debt of 0 and its own date; later
        // ones find that row. Each then adds its amount and may move the date back: 300 from 10
        // May and 200 from 2 May become 500 since 2 May.
        Row& lui =
            par_tiers
                .try_emplace(f.entier("tiers_id"),
                             Row{{"tiers_id", f["tiers_id"]}, {"tiers_nom", f["tiers_nom"]}, {"du", 0.0}, {"depuis", f[depuis]}})
                .first->second;
        lui.mettre("du", lui.reel("du") + f.reel("du"));
        if (f.texte(depuis) < lui.texte("depuis")) lui.mettre("depuis", f[depuis]);
    }
    std::vector<Row> rang;
    for (auto& [_, lui] : par_tiers) rang.push_back(std::move(lui));
    std::ranges::stable_sort(rang, std::greater(), [](const Row& lui) { return lui.reel("du"); });
    // The count is taken before the list is cut, because the sentence at the end announces how
    // many there are in all.
    const ChampsTr tous = {{"n", affichage::entier(double(rang.size()))}};
    rang.resize(std::min(rang.size(), dits));
    constexpr std::size_t LUS = 10;  // the others are in the table
    // The last payment appears only if its column was asked for and the user may list payments. It
    // costs one query per name read out, which the limit of ten keeps small.
    const bool avec_paiement = std::ranges::count(a.demande.colonnes, "dernier_paiement") > 0 && rbac().can("reglements", "LIST");
    const Sens sens = a.demande.intention.starts_with("creances") ? Sens::VENTE : Sens::ACHAT;
    // passes skips the names already given, while the numbering goes on: with 10 passed, the next
    // line is number 11. The list was cut to the number asked for before that, so the loop ends
    // early if that number is reached.
    for (std::size_t i = a.demande.passes; i < std::min(rang.size(), a.demande.passes + LUS); ++i) {
        r.texte += "\n" + std::to_string(i + 1) + ". " + rang[i].texte("tiers_nom") + " — " + argent(rang[i].reel("du")) + ", " +
                   tr("depuis le {date}", {{"date", fmt_date(rang[i].texte("depuis").substr(0, 10))}});
        if (!avec_paiement) continue;
        const auto dernier = indicateurs::dernier_paiement(a.db, sens, rang[i].entier("tiers_id"));
        r.texte += " ; " + (dernier ? tr("dernier paiement le {date}", {{"date", fmt_date(dernier->texte("jour").substr(0, 10))}})
                                    : tr("jamais rien payé"));
    }
    const bool choisis = a.demande.champ == "plus_de" || a.demande.champ == "moins_de";  // they were counted first
    // The count of all is useful only when the cut left somebody out.
    if (!choisis && std::ssize(par_tiers) > std::ssize(rang))
        r.texte += "\n" + (a.demande.intention.starts_with("creances") ? tr("Clients qui doivent, en tout : {n}.", tous)
                                                                       : tr("Fournisseurs à payer, en tout : {n}.", tous));
    // When a number was asked for, the table of invoices that the caller made gives way to one row
    // per person, so that the table has as many rows as people were requested.
    if (a.demande.n) r.tableau = en_tableau(a, a_traduire("Reste à payer"), {"tiers_nom", "depuis", "du"}, rang).tableau;
    citer(a, r, a.demande.intention.starts_with("creances") ? Entite::CLIENT : Entite::FOURNISSEUR, rang, "tiers_nom");
}

/// The due dates that a question is about, from one day to another; empty where there is no bound.
struct Delai {
    std::string depuis, jusqu_au;
    bool echu = false;  // what is late, and nothing else

    // Both bounds are included. An empty depuis needs no test, since any text is greater than or
    // equal to an empty one; an empty jusqu_au does, because no date would be less than or equal
    // to it.
    bool contient(const std::string& echeance) const { return echeance >= depuis && (jusqu_au.empty() || echeance <= jusqu_au); }
};

/// Nothing for a period that is over: what is owed is only known as it stands today.
std::optional<Delai> delai_demande(const Appel& a) {
    const Demande& d = a.demande;
    const bool a_venir = d.intention.ends_with("_a_venir");
    const std::string jour = a.jour.texte();
    Delai delai;
    // The first case that applies wins: a named period, then a number of days ahead, then what is
    // late. If none applies both bounds stay empty and everything owed is included.
    if (d.periode) {
        if (d.periode->fin < jour) return std::nullopt;
        delai.jusqu_au = d.periode->fin;
        // A period that has begun has no lower bound. On 15 June, "this month" covers all that is
        // due up to 30 June, including an invoice due in May that is still open. Only a period
        // that lies ahead starts at its first day.
        if (d.periode->debut > jour) delai.depuis = d.periode->debut;  // what is late is due in any period that has begun
    } else if (d.horizon_jours || a_venir) {
        delai.jusqu_au = a.jour.plus_jours(d.horizon_jours.value_or(30)).texte();
    } else if (d.intention.ends_with("_echues")) {
        // The extra day makes the limit strict. With no number given, the last due date is
        // yesterday, as what is due today isn't late. With 30 days asked on 31 July, the limit is
        // 30 June, which is 31 days late and so more than 30.
        delai.jusqu_au = a.jour.plus_jours(-d.depuis_jours.value_or(0) - 1).texte();
        delai.echu = true;
    }
    // What is to come can't have been due before today. An empty bound is lower than any date, so
    // the max also fills it in.
    if (a_venir) delai.depuis = std::max(delai.depuis, jour);
    return delai;
}

/// « Qui me doit plus de 5 millions »: those of whom all that they owe is more, or less.
Reponse qui_doivent(const Appel& a, bool clients, const std::vector<Row>& factures) {
    const bool plus = a.demande.champ == "plus_de";
    // In this question n is an amount of money and not a number of names; it must be present.
    const double borne = *a.demande.n;
    std::map<std::int64_t, double> dus;
    // Debts are summed per person before they are compared: with a limit of 1000, somebody with
    // two invoices of 600 is kept, though neither invoice exceeds it.
    for (const Row& f : factures) dus[f.entier("tiers_id")] += f.reel("du");
    std::vector<Row> siennes = factures;
    // The invoices are filtered while dus is still complete, since at throws for an id that isn't
    // there; dus itself is reduced only afterwards. Somebody who owes exactly the limit is in
    // neither answer.
    std::erase_if(siennes, [&](const Row& f) {
        const double du = dus.at(f.entier("tiers_id"));
        return plus ? du <= borne : du >= borne;
    });
    std::erase_if(dus, [&](const auto& lui) { return plus ? lui.second <= borne : lui.second >= borne; });
    double total = 0;
    for (const auto& [_, du] : dus) total += du;
    const ChampsTr champs = {{"montant", argent(borne)}};
    const std::string qui = clients ? plus ? tr("Clients qui doivent plus de {montant}", champs)
                                           : tr("Clients qui doivent moins de {montant}", champs)
                            : plus ? tr("Fournisseurs à qui vous devez plus de {montant}", champs)
                                    : tr("Fournisseurs à qui vous devez moins de {montant}", champs);
    Reponse r{.source = tr("Échéancier — factures"), .periode = a.situation()};
    r.texte = tr_valeur(
        qui, tr("{n}, pour {montant} TTC.", {{"n", affichage::entier(double(dus.size()))}, {"montant", argent(total)}}));
    Demande tous = a.demande;
    // n held the limit in money, and dire_les_plus_gros would read it as the number of names to
    // give. It is replaced by a number of people, which also makes that function put its table,
    // one row per person, into the answer.
    tous.n = 100;
    if (!siennes.empty()) dire_les_plus_gros({a.db, tous, a.jour, a.periode}, r, siennes);
    return r;
}

/// « Qui est à jour »: who owes nothing.
Reponse ne_doivent_rien(const Appel& a, const std::vector<Row>& factures) {
    // One open line is enough to be counted among those who owe, whatever its amount.
    std::set<std::int64_t> doivent;
    for (const Row& f : factures) doivent.insert(f.entier("tiers_id"));
    // Active customers are listed by name, except the account for passing customers, recognised by
    // its code. Those found in doivent are then taken out.
    auto clients = a.db.fetch_all(
        "SELECT id, raison_sociale AS tiers_nom FROM clients WHERE est_actif = 1 AND code <> ? ORDER BY raison_sociale",
        {tiers_model::DE_PASSAGE[tiers_model::CLIENT]});
    std::erase_if(clients, [&](const Row& c) { return doivent.contains(c.entier("id")); });
    Reponse r = en_tableau(a, a_traduire("Clients qui ne doivent rien"), {"tiers_nom"}, clients);
    r.source = tr("Échéancier — factures");
    r.periode = a.situation();
    r.texte = tr_valeur(tr("Clients qui ne doivent rien"), affichage::entier(double(clients.size())));
    constexpr std::size_t LUS = 10;
    for (std::size_t i = 0; i < std::min(clients.size(), LUS); ++i) r.texte += "\n• " + clients[i].texte("tiers_nom");
    return r;
}

// The due date is cut to ten characters, so that it compares as text with a day that has no time.
// It also serves as the projection that finds the earliest one.
std::string echeance(const Row& du) {
    return du.texte("echeance").substr(0, 10);
}

double somme(const std::vector<Row>& dus) {
    double total = 0;
    for (const Row& du : dus) total += du.reel("du");
    return total;
}

/// What is owed within a delay, in one sentence.
std::string dire_du(const Appel& a, bool clients, const Delai& delai, const std::vector<Row>& dus) {
    // With nothing owed, the most precise case is tried first: late by more than a number of days,
    // late at all, no bound, then a delay. The same order is followed below, because a delay with
    // echu set also has an end date and would otherwise be described as one to come.
    if (dus.empty()) {
        if (delai.echu && a.demande.depuis_jours)
            return tr("Aucun retard de plus de {jours} jours.", {{"jours", *a.demande.depuis_jours}});
        if (delai.echu) return clients ? tr("Aucune créance client en retard.") : tr("Aucune dette fournisseur en retard.");
        if (delai.jusqu_au.empty())
            return clients ? tr("Aucune facture de vente à encaisser.") : tr("Aucune facture d'achat à payer.");
        return clients ? tr("Aucune créance client à échoir dans ce délai.")
                       : tr("Aucune dette fournisseur à échoir dans ce délai.");
    }
    // Lines without an id are refunds in excess and not invoices. Their money is in the amount but
    // they aren't counted, so an amount may be announced on no invoice.
    const auto factures = std::ranges::count_if(dus, [](const Row& du) { return !du.est_vide("id"); });
    const std::string nombre = factures == 0   ? tr("aucune facture")
                               : factures == 1 ? tr("1 facture")
                                               : tr("{n} factures", {{"n", affichage::entier(double(factures))}});
    const ChampsTr champs = {{"quoi", clients ? tr("À encaisser") : tr("À payer")},
                             {"montant", argent(somme(dus))},
                             {"factures", nombre},
                             {"jours", a.demande.depuis_jours.value_or(0)},
                             {"debut", fmt_date(delai.depuis)},
                             {"date", fmt_date(delai.jusqu_au)}};
    if (delai.echu && a.demande.depuis_jours)
        return tr("{quoi}, en retard de plus de {jours} jours : {montant}, sur {factures}.", champs);
    if (delai.echu) return tr("{quoi}, déjà en retard : {montant}, sur {factures}.", champs);
    if (delai.jusqu_au.empty()) return tr("{quoi} : {montant}, sur {factures}.", champs);
    // This includes an empty lower bound, which sorts before any day. Only a window that starts
    // after today needs its first day named, and when both bounds are equal a single date is
    // enough.
    if (delai.depuis <= a.jour.texte()) return tr("{quoi} d'ici le {date} : {montant}, sur {factures}.", champs);
    return delai.depuis == delai.jusqu_au ? tr("{quoi} le {date} : {montant}, sur {factures}.", champs)
                                          : tr("{quoi} du {debut} au {date} : {montant}, sur {factures}.", champs);
}

}  // namespace

/// How late it is: what isn't yet, then by months.
static Reponse par_age(const Appel& a, bool clients, const std::vector<Row>& rows) {
    // Each number is the highest delay of its bracket, included, and they must stay in rising
    // order because the first match is taken. INT_MAX at the end makes sure that there always is a
    // match, which the index computed from it relies on.
    static constexpr std::pair<int, const char*> AGES[] = {{0, a_traduire("Pas encore échu")},
                                                           {30, a_traduire("En retard de 1 à 30 jours")},
                                                           {60, a_traduire("De 31 à 60 jours")},
                                                           {90, a_traduire("De 61 à 90 jours")},
                                                           {INT_MAX, a_traduire("De plus de 90 jours")}};
    std::array<double, std::size(AGES)> sommes = {};
    for (const Row& du : rows) {
        const auto jour = Date::lire(echeance(du).substr(0, 10));
        // What is due today or later gives 0 and lands in the first bracket, as does a line whose
        // date can't be read, so no amount is lost. A delay of 45 days passes over 0 and 30 and
        // stops at 60.
        const int retard = jour ? std::max(0, a.jour - *jour) : 0;
        const auto age = std::ranges::find_if(AGES, [&](const auto& tranche) { return retard <= tranche.first; });
        sommes[static_cast<std::size_t>(age - std::begin(AGES))] += du.reel("du");
    }
    Reponse r = repondre(tr_valeur(clients ? tr("À encaisser") : tr("À payer"), argent(somme(rows))));
    for (std::size_t i = 0; i < sommes.size(); ++i) r.texte += "\n• " + tr_valeur(tr(AGES[i].second), argent(sommes[i]));
    r.texte += "\n" + tr("Avances et avoirs déjà déduits.");
    r.source = tr("Échéancier — factures");
    r.periode = a.situation();
    return r;
}

std::vector<Row> dus_alors(const Appel& a, bool clients) {
    const auto& livre = clients ? rapports::GRAND_LIVRE_CLIENTS : rapports::GRAND_LIVRE_FOURNISSEURS;
    // The ledger is read from the beginning, with no start date, up to the end of the period, in
    // its view of balances: a balance at a given day needs everything before it.
    const auto comptes = livre.lire(a.db, {.periode = {"", a.periode.fin}, .choix = {{"vue", "SOLDES"}}});
    std::vector<Row> dus;
    // cibles and lignes run in parallel, one account at each index. The first value of a line is
    // the name and the last the balance, so a change in the columns of that view has to be
    // followed here.
    for (std::size_t i = 0; i < comptes.cibles.size(); ++i)
        dus.push_back({{"tiers_id", comptes.cibles[i].cle},
                       {"tiers_nom", comptes.tableau.lignes[i].valeurs.front()},
                       {"du", comptes.tableau.lignes[i].valeurs.back()}});
    return dus;
}

/// « Les créances au 31 décembre ».
static Reponse echeances_alors(const Appel& a, bool clients, const Entite* tiers) {
    auto dus = dus_alors(a, clients);
    // For one person named, his account is kept whatever its balance, even zero or in his favour.
    // In the full list only those who really owe remain, so credits of some don't lower the sum
    // owed by others.
    std::erase_if(dus, [&](const Row& du) { return tiers ? du.entier("tiers_id") != tiers->id : du.reel("du") <= 0; });
    std::ranges::stable_sort(dus, std::ranges::greater(), [](const Row& du) { return du.reel("du"); });
    Reponse r = en_tableau(a, a_traduire("Soldes"), {"tiers_nom", "du"}, dus);
    const ChampsTr champs = {{"date", fmt_date(a.periode.fin)}, {"montant", argent(somme(dus))}};
    r.texte = clients ? tr("Vos clients vous devaient {montant} le {date} au soir.", champs)
                      : tr("Vous deviez {montant} à vos fournisseurs le {date} au soir.", champs);
    // Replaces the general sentence, which speaks of all customers or suppliers, by one about the
    // person named.
    if (tiers) r.texte = tiers->libelle + " — " + tr("solde le {date} au soir : {montant}.", champs);
    if (!tiers) dire_les_premiers(r, dus, "tiers_nom", [](const Row& du) { return argent(du.reel("du")); });
    if (dus.size() < 2) r.tableau.reset();
    r.source = tr("Grand livre");
    r.periode = tr("Situation au {date}", champs);
    r.perimetre = tiers ? tiers->libelle : "";
    return r;
}

Reponse echeances(const Appel& a) {
    const bool clients = a.demande.intention.starts_with("creances");
    const Entite* tiers = a.demande.nom(clients ? Entite::CLIENT : Entite::FOURNISSEUR);
    const auto delai = delai_demande(a);
    const bool echues = a.demande.dits.contains("ECHU") || a.demande.dits.contains("A_VENIR");
    // No delay means that the period is over. A plain question is then answered from the ledger,
    // which knows past balances. One about what was late or to come, or with a champ, needs the
    // state of the invoices and is turned back with a request to rephrase.
    if (!delai && !echues && a.demande.champ.empty()) return echeances_alors(a, clients, tiers);
    if (!delai)
        return repondre(tr("L'échéancier montre la situation actuelle : une période passée n'est pas disponible. Demandez par "
                           "exemple « mes dettes échues » ou « à payer cette semaine »."),
                        Statut::CLARIFICATION);

    const auto type = clients ? indicateurs::CLIENT : indicateurs::FOURNISSEUR;
    const std::int64_t tiers_id = tiers ? tiers->id : 0;
    auto rows = indicateurs::factures_ouvertes(a.db, type, {.jour = a.jour.texte(), .tiers_id = tiers_id});
    // Refunds that exceeded what was due are added to the invoices as lines of the same shape.
    // They have no invoice number, so a label takes its place, and the empty id tells them apart
    // later on.
    for (Row& rendu : indicateurs::rendus_en_trop(a.db, type, a.jour, tiers_id))
        rows.push_back(std::move(rendu.mettre("numero", tr("Remboursé en trop"))));
    // These three answers work on everything owed today and leave before the delay is applied; it
    // has no effect on them.
    if (a.demande.champ == "rien") return ne_doivent_rien(a, rows);
    if (a.demande.champ == "plus_de" || a.demande.champ == "moins_de") return qui_doivent(a, clients, rows);
    if (a.demande.champ == "ages") return par_age(a, clients, rows);
    const double total = somme(rows);
    const auto toutes = std::ssize(rows);
    double retard = 0, rendus = 0;
    // Late means due strictly before today. This sum, the total and the number of lines are all
    // taken before the filter below, because the sentences compare what was asked about with the
    // rest.
    for (const Row& du : rows)
        if (echeance(du) < a.jour.texte()) retard += du.reel("du");
    std::erase_if(rows, [&](const Row& du) { return !delai->contient(echeance(du)); });
    for (const Row& du : rows)
        if (du.est_vide("id")) rendus += du.reel("du");  // on no invoice
    // Who asks for no date wants to know who owes most; the table shows the first ones alone.
    if (!delai->echu && delai->jusqu_au.empty())
        std::ranges::stable_sort(rows, std::ranges::greater(), [](const Row& du) { return du.reel("du"); });

    Reponse r = en_tableau(a, clients ? a_traduire("Factures de vente à encaisser") : a_traduire("Factures d'achat à payer"),
                           {"numero", "tiers_nom", "echeance", "du"}, rows);
    r.source = tr("Échéancier — factures");
    r.periode = a.situation();
    if (a.demande.periode && a.demande.intention.ends_with("_a_venir"))
        r.periode = tr("À échoir du {debut} au {fin}", {{"debut", fmt_date(delai->depuis)}, {"fin", fmt_date(delai->jusqu_au)}});
    r.texte = dire_du(a, clients, *delai, rows);
    // A lower bound means that late invoices are outside the window, so they are told first and
    // apart. Asked for delays above 30 days, with 600 shown and 900 late in all, the next case
    // adds the 900. For anything late, the full debt is added; in the remaining case the late part
    // is inside the amount shown, hence "Dont".
    if (!delai->depuis.empty() && retard > 0)  // whoever pays tomorrow pays these first
        r.texte = tr("{quoi}, déjà en retard : {montant}.",
                     {{"quoi", clients ? tr("À encaisser") : tr("À payer")}, {"montant", argent(retard)}}) +
                  "\n" + r.texte;
    else if (delai->echu && a.demande.depuis_jours && retard > somme(rows))
        r.texte += "\n" + tr("Avec les retards plus courts : {montant}.", {{"montant", argent(retard)}});
    else if (delai->echu && total > somme(rows))
        r.texte += "\n" + tr(selon(toutes, a_traduire("Avec ce qui n'est pas encore échu : {montant}, sur 1 facture."),
                                   a_traduire("Avec ce qui n'est pas encore échu : {montant}, sur {n} factures.")),
                             {{"montant", argent(total)}, {"n", affichage::entier(double(toutes))}});
    else if (!delai->echu && retard > 0)
        r.texte += "\n" + tr("Dont {montant} en retard.", {{"montant", argent(retard)}});
    // Neither a period nor a number of days was given, so the limit of 30 days came from
    // delai_demande and not from the user. If 400 falls due within it but 1000 isn't due yet in
    // all, the 1000 is told too.
    const bool sans_date = a.demande.intention.ends_with("_a_venir") && !a.demande.periode && !a.demande.horizon_jours;
    if (sans_date && total - retard > somme(rows))  // « les factures non échues » are all of them
        r.texte += "\n" + tr_valeur(tr("Pas encore échu"), argent(total - retard));
    if (rendus > 0) r.texte += "\n" + tr("Dont {montant} remboursés en trop.", {{"montant", argent(rendus)}});
    if (tiers) {
        if (delai->echu && !rows.empty()) {  // « combien de jours de retard »
            // The earliest due date among the lines kept gives the longest delay. The list was
            // tested just before, since min needs at least one element.
            const auto depuis = Date::lire(std::ranges::min(rows, {}, echeance).texte("echeance").substr(0, 10));
            if (depuis) r.texte += "\n" + tr("Le plus long retard : {jours} jours.", {{"jours", a.jour - *depuis}});
        }
        r.perimetre = tiers->libelle;
        r.texte = tiers->libelle + " — " + r.texte;
    } else {
        // Names are given only when the question covers everybody; for one person they would
        // repeat the heading.
        dire_les_plus_gros(a, r, rows);
    }
    if (!rows.empty() && !dettes::credits(a.db, type, tiers_id).empty()) r.texte += "\n" + tr("Avances et avoirs déjà déduits.");
    return r;
}

/// What each till held when it was last closed, up to that day.
static Reponse solde_caisse_alors(const Appel& a) {
    const Entite* une = a.demande.nom(Entite::CAISSE);
    Reponse r{.source = tr("Caisse — sessions"), .periode = tr("Situation au {date}", {{"date", fmt_date(a.periode.fin)}})};
    for (const auto& caisse : caissiers::caisses_utilisables(a.db)) {
        if (une && caisse.id != une->id) continue;
        // The last session opened up to that day is taken, the id deciding between two opened at
        // the same moment. The date is cut to its day, so a session opened during the last day
        // still counts. The cash counted at closing is preferred, and the computed balance stands
        // in where no count was noted.
        const auto session = a.db.fetch_one(
            "SELECT date_ouverture AS jour, COALESCE(solde_reel_fermeture, solde_theorique_fermeture) AS solde FROM"
            " sessions_caisse WHERE caisse_id = ? AND SUBSTR(date_ouverture, 1, 10) <= ? ORDER BY date_ouverture DESC, id DESC",
            {caisse.id, a.periode.fin});
        // The session is read only if one was found; the other fields stay empty and the sentence
        // chosen below doesn't use them.
        const ChampsTr champs = {{"caisse", caisse.libelle},
                                 {"date", session ? fmt_date(session->texte("jour").substr(0, 10)) : ""},
                                 {"solde", session ? argent(session->reel("solde")) : ""}};
        // Three cases are kept apart: no session yet by that day, a session with neither a counted
        // nor a computed balance, and a known balance. The second must not be shown as 0, which
        // would claim that the till was empty.
        r.texte += (r.texte.empty() ? "" : "\n") + (!session ? tr("{caisse} : pas encore ouverte ce jour-là.", champs)
                                                    : session->est_vide("solde")
                                                        ? tr("{caisse} : son argent n'a pas été compté le {date}.", champs)
                                                        : tr("{caisse} : {solde} à la fermeture du {date}.", champs));
    }
    if (une) r.perimetre = une->libelle;
    // The text is empty only when no till was left in the loop, either because the user can use
    // none or because the one named isn't among them.
    return r.texte.empty() ? repondre(tr("Aucune caisse active accessible.")) : r;
}

Reponse solde_caisse(const Appel& a) {
    if (a.demande.periode) return solde_caisse_alors(a);
    // The balances are asked for only for the tills that this user can use, so a till named
    // outside that list gives no row.
    std::vector<std::int64_t> miennes;
    for (const auto& caisse : caissiers::caisses_utilisables(a.db)) miennes.push_back(caisse.id);
    auto rows = indicateurs::soldes_caisses(a.db, miennes);
    const Entite* une = a.demande.nom(Entite::CAISSE);
    if (une) std::erase_if(rows, [&](const Row& row) { return row.entier("caisse_id") != une->id; });
    if (rows.empty() && refus(a.db, "portefeuilles").empty()) {  // without a till, cash is a wallet
        // A demand is made up for the cash wallet. The id of 0 does no harm, since portefeuilles
        // compares only the code of the mode, and without a period it reads the present balance.
        // The right to see wallets was tested just before, as this call goes round the usual way
        // in.
        Demande especes{.intention = "portefeuilles", .noms = {{Entite::MODE, 0, "ESP", ""}}};
        return portefeuilles({a.db, especes, a.jour, a.periode});
    }
    if (rows.empty()) return repondre(tr("Aucune caisse active accessible."));
    double total = 0;
    bool inconnus = false;
    std::string lignes;
    for (Row& row : rows) {
        const std::string session = row.texte("session");
        // The stored state is replaced in the row by its translated label, which both the table
        // and the lines below read. A state that isn't one of the three known ones is shown as it
        // is.
        row.mettre("session", session == sessions_caisse::OUVERTE    ? tr("Ouverte")
                              : session == sessions_caisse::FERMEE   ? tr("Fermée")
                              : session == sessions_caisse::CLOTUREE ? tr("Clôturée")
                              : session.empty()                      ? tr("Aucune session")
                                                                     : session);
        total += row.reel("solde");
        // One till without a known balance is enough to make the total unreliable; it is
        // remembered for the choice of the final sentence.
        inconnus |= row.est_null("solde");
        if (a.demande.champ == "etat")
            lignes += (lignes.empty() ? "" : "\n") + tr_valeur(row.texte("caisse"), row.texte("session"));
        else if (row.est_null("solde"))
            lignes +=
                (lignes.empty() ? "" : "\n") +
                tr("{caisse} : son argent n'a pas été compté, je ne sais pas ce qu'elle contient.", {{"caisse", row["caisse"]}});
        else
            lignes += (lignes.empty() ? "" : "\n") + tr("Solde de la caisse {caisse} : {solde}",
                                                        {{"caisse", row["caisse"]}, {"solde", argent(row.reel("solde"))}});
    }
    Reponse r = en_tableau(a, a_traduire("Solde des caisses"), {"caisse", "session", "solde"}, rows);
    r.source = tr("Caisse — sessions");
    r.periode = a.situation();
    // A single total is given only if it was asked for and every balance is known. Otherwise each
    // till has its own line, and the one that wasn't counted is named, rather than being silently
    // missing from a sum.
    r.texte = a.demande.cumul && !inconnus ? tr("Solde de vos caisses : {solde}", {{"solde", argent(total)}}) : lignes;
    // With one till the sentence already says what the table would.
    if (rows.size() == 1) r.tableau.reset();
    return r;
}

}  // namespace assistant::outils
