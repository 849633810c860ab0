// What sells, to whom, and what no longer does.

#include "services/assistant/outils_communs.h"

#include "base/textes.h"
#include "modules/dettes.h"
#include "services/droits/rbac.h"
#include "services/rapports/mise_en_tableau.h"
#include "utils/affichage.h"

#include <ranges>

namespace assistant::outils {

using indicateurs::Tri;

namespace {

// Links a ranking measure to the row column that holds it and to the untranslated title and
// closing sentence that go with it. The column is also handed to charts as a bare `data()`
// pointer, so it has to stay a view of a whole string literal, which ends in a null character.
struct Mesure {
    std::string_view colonne;
    const char *titre, *critere;
};
// Whatever is neither quantity nor margin falls back to turnover. The result refers to static
// objects, so callers may keep the reference or its column after the call.
const Mesure& mesure(Tri tri) {
    static constexpr Mesure CA{"ca_ht", a_traduire("CA HT"), a_traduire("Classement par chiffre d'affaires HT.")},
        QTE{"qte", a_traduire("Quantité"), a_traduire("Classement par quantité.")},
        MARGE{"marge_ht", a_traduire("Marge HT"), a_traduire("Classement par marge HT.")};
    return tri == Tri::QTE ? QTE : tri == Tri::MARGE ? MARGE : CA;
}
// Quantities are written as quantities, the two other measures as money, so a figure needs the
// same `tri` here as in `mesure`.
std::string mesurer(Tri tri, double valeur) {
    return tri == Tri::QTE ? affichage::quantite(valeur) : affichage::argent(valeur);
}

/// The measure comes first among the figures.
std::vector<std::string_view> mesure_d_abord(Tri tri, std::vector<std::string_view> noms,
                                             std::vector<std::string_view> chiffres) {
    // The rotation brings the measure to the front and leaves the others in their order: for a
    // margin ranking, qte, ca_ht, marge_ht becomes marge_ht, qte, ca_ht. A measure that the caller
    // did not list is put in, so the column that ranks is in the table even when the caller forgot
    // it.
    const auto place = std::ranges::find(chiffres, mesure(tri).colonne);
    if (place == chiffres.end())
        chiffres.insert(chiffres.begin(), mesure(tri).colonne);
    else
        std::rotate(chiffres.begin(), place, place + 1);
    // The names keep the first columns; the figures, now in order, follow them.
    noms.insert(noms.end(), chiffres.begin(), chiffres.end());
    return noms;
}

/// "18,5 %", of what was sold.
std::string taux_de_marge(double marge, double ht) {
    // A margin of 37 on 200 sold gives 18.5. When sales are zero or negative the rate is 0, which
    // avoids the division and a percentage with its sign turned round.
    return affichage::taux(ht > 0 ? 100 * marge / ht : 0, 1);
}
/// " (18,5 %)", behind a margin; nothing where more came back than was sold.
std::string et_son_taux(Tri tri, double marge, double ht) {
    return tri == Tri::MARGE && ht > 0 ? " (" + taux_de_marge(marge, ht) + ")" : "";
}

/// The first ones are in the answer itself; who wants the total alone gets it. `tous`: these are all that there are.
void classer(const Appel& a, Reponse& r, const std::string& titre, std::string_view nom, const std::vector<Row>& rows,
             bool tous) {
    // How many ranks one answer spells out; the table holds the rows beyond them.
    constexpr std::size_t DITS = 5;
    const Tri tri = a.demande.mesure;
    const std::string_view colonne = mesure(tri).colonne;
    // The total is that of the rows received, so the caller's limit decides whether it covers
    // everything or the first n.
    if (a.demande.cumul) {
        double total = 0, ht = 0;
        // Turnover is added up beside the measure because the rate must come from the sums:
        // margins of 10 on 100 and 90 on 300 make 100 on 400, or 25 %, where averaging the two
        // rates would give 20 %.
        for (const Row& row : rows) total += row.reel(colonne), ht += row.reel("ca_ht");
        // The amount is money, so a total of quantities leaves it unset.
        if (tri != Tri::QTE) r.montant = total;
        // The scope is read here, so callers have to set `perimetre` before they call. The number
        // announced is that of the rows found, not the one asked for: ten asked and four found
        // reads as the first 4.
        r.texte = (r.perimetre.empty() ? "" : r.perimetre + " — ") +
                  (a.demande.n ? tr("Les {n} premiers", {{"n", std::ssize(rows)}}) + " — " : "") +
                  tr("{mesure} {periode} : {valeur}.", {{"mesure", tr(mesure(tri).titre)},
                                                        {"periode", a.de_periode()},
                                                        {"valeur", mesurer(tri, total) + et_son_taux(tri, total, ht)}});
        if (tri == Tri::MARGE) r.texte += "\n" + tr("Sur {ht} HT de ventes.", {{"ht", affichage::argent(ht)}});
    } else {
        r.texte = tr("{titre} :", {{"titre", titre}});
        // Ranks already passed over are skipped but still counted: with 5 passed, the loop says
        // rows 5 to 9 and numbers them 6 to 10. If fewer rows exist than were passed, nothing is
        // listed.
        const std::size_t premier = a.demande.passes;
        for (std::size_t i = premier; i < std::min(rows.size(), premier + DITS); ++i) {
            const std::string qui = rows[i].texte(nom);
            // Rows without a family carry a fixed marker instead of a name; it is replaced by a
            // translated label only when it is displayed.
            r.texte += "\n" + std::to_string(i + 1) + ". " + (qui == indicateurs::SANS_FAMILLE ? tr("Sans famille") : qui) +
                       " — " + mesurer(tri, rows[i].reel(colonne)) +
                       et_son_taux(tri, rows[i].reel(colonne), rows[i].reel("ca_ht"));
            // Adds margin or quantity behind the ranked figure when the question asked for that
            // column. The measure that ranks is left out, as it has just been said.
            for (const auto& [nom_dit, autre] : {std::pair{"marge_ht", Tri::MARGE}, {"qte", Tri::QTE}})  // « avec la marge »
                if (autre != tri && std::ranges::count(a.demande.colonnes, nom_dit))
                    r.texte += ", " + tr_valeur(tr(mesure(autre).titre), mesurer(autre, rows[i].reel(nom_dit)));
        }
        // Only a complete list can tell how many others there are; after a limit, the row count
        // says nothing of what was cut off.
        if (tous) r.texte += dire_les_autres(DITS, std::ssize(rows));
        r.texte += "\n" + tr(mesure(tri).critere);
    }
    // Stands outside both branches, so a margin total carries the remark as well as a margin
    // ranking.
    if (tri == Tri::MARGE) r.texte += "\n" + tr("La marge compte les articles à leur coût actuel.");
}

/// How many rows a ranking reads: a total without a number is that of all.
std::int64_t limite(const Appel& a) {
    // Zero means no limit. A total without a number gives 0, a total of the first 3 gives 3, and a
    // ranking without a number gives 10.
    return a.demande.cumul && !a.demande.n ? 0 : a.demande.n.value_or(10);
}

}  // namespace

Reponse top_articles(const Appel& a) {
    // Either one may be null when the question names no client or no family; the filters below
    // then get 0 or an empty label.
    const Entite *client = a.demande.nom(Entite::CLIENT), *famille = a.demande.nom(Entite::FAMILLE);
    // Naming a client shows who bought what, so it takes the right to list clients as well. The
    // check comes before the sales are read.
    if (client && !rbac().can("clients", "LIST")) return refuser();
    auto rows = indicateurs::ventes_par_article(a.db,
                                                {.periode = a.periode,
                                                 .famille = famille ? famille->libelle : "",
                                                 .client_id = client ? client->id : 0,
                                                 .tri = a.demande.mesure,
                                                 .croissant = a.demande.champ == "moins",
                                                 .limite = limite(a)},
                                                limite(a) > 0);  // what came back lowers the total
    // That column counts all depots.
    if (depots_autorises(a.db))
        for (Row& row : rows) row.retirer("stock_reel");
    // The reply is built before the test for empty rows, so an answer without sales still has its
    // source and scope.
    Reponse r = en_tableau(a, client ? a_traduire("Articles achetés par le client") : a_traduire("Articles les plus vendus"),
                           mesure_d_abord(a.demande.mesure, {"code", "designation"}, {"qte", "ca_ht", "marge_ht"}), rows);
    r.source = tr(client ? a_traduire("Rapports — articles achetés par le client") : a_traduire("Rapports — Top articles"));
    // Client and family are joined when both are given. This has to come before `classer`, which
    // opens a total with the scope.
    if (client) r.perimetre = client->libelle;
    if (famille) r.perimetre = (client ? r.perimetre + " — " : "") + famille->libelle;
    const std::string quand = a.de_periode();
    if (rows.empty()) {
        r.rien = true;
        r.texte =
            client ? tr("Aucun article vendu à ce client sur cette période.") : tr("Aucun article vendu sur cette période.");
        return r;
    }
    // From here on there is at least one row: citations, chart and ranking are left out of an
    // empty answer.
    citer(a, r, Entite::ARTICLE, rows, "designation");
    r.graphique = rapports::Graphique{a_traduire("Top articles"), "designation", {mesure(a.demande.mesure).colonne.data()}, 12};
    // The last argument is false because the rows may have been cut by the limit, so the text must
    // not count the others from them.
    classer(a, r,
            client ? tr("{nom} — meilleurs achats {periode}", {{"periode", quand}, {"nom", client->libelle}})
            : a.demande.champ == "moins" && a.demande.mesure == Tri::MARGE
                ? tr("Plus petites marges {periode}", {{"periode", quand}})
            : a.demande.champ == "moins" ? tr("Plus petites ventes {periode}", {{"periode", quand}})
                                         : tr("Meilleures ventes {periode}", {{"periode", quand}}),
            "designation", rows, false);
    if (a.demande.champ == "moins") r.texte += "\n" + tr("Ce qui ne s'est pas vendu du tout est à part : « articles invendus ».");
    return r;
}

Reponse top_clients(const Appel& a) {
    const Entite* article = a.demande.nom(Entite::ARTICLE);
    // The mirror of the check in `top_articles`: the buyers of an article are shown only to those
    // who may list articles.
    if (article && !rbac().can("articles", "LIST")) return refuser();
    const Tri tri = a.demande.mesure;
    // Asks the query for the dearer figures only when they will be shown: the table of an
    // article's buyers has a quantity column, and the question may have named quantity, margin or
    // margin rate itself.
    const bool marge = article || std::ranges::any_of(a.demande.colonnes, [](const auto& c) {
                           return c == "qte" || c == "marge_ht" || c == "taux_marge";
                       });
    // An article may stand for several codes, all passed in one list. Its buyers are read without
    // a limit unless a number was asked for, which is what lets the call to `classer` below claim
    // a full list.
    const auto rows = indicateurs::ventes_par_client(a.db,
                                                     {.periode = a.periode,
                                                      .articles = article ? codes_de(*article) : std::vector<std::string>(),
                                                      .tri = tri,
                                                      .croissant = a.demande.champ == "moins",
                                                      .limite = article && !a.demande.n ? 0 : limite(a)},  // all who bought it
                                                     marge);
    // Only turnover, and quantity for an article, are listed here; `mesure_d_abord` adds the
    // measure when it is another one. Ranking all clients by margin thus shows marge_ht, then
    // ca_ht.
    Reponse r = en_tableau(
        a, article ? a_traduire("Clients qui ont acheté l'article") : a_traduire("Meilleurs clients"),
        mesure_d_abord(tri, {"code", "nom"},
                       article ? std::vector<std::string_view>{"qte", "ca_ht"} : std::vector<std::string_view>{"ca_ht"}),
        rows);
    r.source = tr("Rapports — Meilleurs clients");
    if (article) r.perimetre = article->libelle;
    if (rows.empty()) {
        r.rien = true;
        r.texte = article ? tr("{article} — aucun acheteur sur cette période.", {{"article", nommer(*article)}})
                          : tr("Aucun client n'a acheté sur cette période.");
        // Added on this path too, since a period without any named buyer can still have something
        // to report here.
        if (const std::string sans = rapports::sans_client(a.db); !sans.empty()) r.texte += "\n" + sans;
        return r;
    }
    citer(a, r, Entite::CLIENT, rows);
    r.graphique = rapports::Graphique{a_traduire("Meilleurs clients"), "nom", {mesure(tri).colonne.data()}, 12};
    const ChampsTr champs = {{"article", article ? nommer(*article) : ""}, {"periode", a.de_periode()}};
    // The last argument must match the limit given to the query: true only where that was 0
    // because an article was named without a number.
    classer(a, r,
            article                      ? tr("{article} — acheteurs {periode}", champs)
            : a.demande.champ == "moins" ? tr("Plus petits clients {periode}", champs)
                                         : tr("Meilleurs clients {periode}", champs),
            "nom", rows, article && !a.demande.n);
    if (const std::string sans = rapports::sans_client(a.db); !sans.empty()) r.texte += "\n" + sans;
    return r;
}

// Turns signed differences by name into a list of rises, then a list of falls. A difference of
// exactly 0 goes into neither, and a direction without entries gets no title.
std::string dire_les_ecarts(const std::map<std::string, double>& ecarts, const std::function<std::string(double)>& mesurer) {
    constexpr std::ptrdiff_t DITS = 3;
    std::string texte;
    for (const auto& [signe, titre] : {std::pair{1, a_traduire("En hausse :")}, {-1, a_traduire("En baisse :")}}) {
        std::vector<std::pair<double, std::string>> rang;
        for (const auto& [nom, ecart] : ecarts)
            if (ecart * signe > 0) rang.emplace_back(ecart, nom);
        // Multiplying by the sign puts the largest change first in both directions: falls of -20
        // and -80 compare as 20 and 80, so -80 leads. Equal changes keep the map's order, by name.
        std::ranges::stable_sort(rang, std::greater(), [&](const auto& lui) { return lui.first * signe; });
        if (!rang.empty()) texte += "\n" + tr(titre);
        // Only a rise gets a sign added; a fall is passed on as a negative number and leaves its
        // sign to the formatter.
        for (const auto& [ecart, nom] : rang | std::views::take(DITS))
            texte += "\n• " + nom + " — " + (signe > 0 ? "+" : "") + mesurer(ecart);
        texte += dire_les_autres(DITS, std::ssize(rang));
    }
    return texte;
}

// Subtracts the older period's sales from the recent one's, name by name. Intention, measure and
// family are taken from `recente`; `ancienne` gives only its period. Both requests must have a
// period, as the optionals are read without a test.
Reponse ecarts_des_ventes(DatabaseWorker& db, const Demande& recente, const Demande& ancienne, const Date& jour) {
    // Rights are checked for the intention being compared, and the reason found becomes the text
    // of the refusal.
    if (const std::string motif = refus(db, recente.intention); !motif.empty()) return refuser(motif);
    const Entite* famille = recente.nom(Entite::FAMILLE);
    const bool clients = recente.intention == "top_clients", familles = recente.intention == "ca_par_famille";
    const Tri tri = recente.mesure;
    // The key is the name that will be displayed, not a code, so rows with the same name are added
    // together.
    std::map<std::string, double> ecarts;
    const ChampsTr quand = {{"recente", Appel{db, recente, jour, *recente.periode}.de_periode()},
                            {"ancienne", Appel{db, ancienne, jour, *ancienne.periode}.de_periode()}};
    // The same reading runs twice, added for the recent period and subtracted for the older one:
    // 120 against 80 leaves +40. A name present only in the older period ends up negative by its
    // whole amount.
    for (const auto& [demande, signe] : {std::pair{&recente, 1}, {&ancienne, -1}}) {
        const auto& periode = *demande->periode;
        // Articles and clients are read with a limit of 0. With a cut ranking, a name that dropped
        // out of one list would pass for a rise or fall of all its sales.
        const auto rows =
            familles  ? indicateurs::ventes_par_famille(db, {.periode = periode})
            : clients ? indicateurs::ventes_par_client(db, {.periode = periode, .tri = tri, .limite = 0}, tri != Tri::CA)
                      : indicateurs::ventes_par_article(
                            db, {.periode = periode, .famille = famille ? famille->libelle : "", .tri = tri, .limite = 0});
        if (rows.empty() && signe < 0)  // all that was sold since is no rise
            return {.texte = tr("Ventes {ancienne} : aucune. Il n'y a rien à comparer.", quand),
                    .source = tr("Rapports — Ventes"),
                    .rien = true};
        for (const Row& row : rows)
            ecarts[row.texte(familles ? "famille" : clients ? "nom" : "designation")] += signe * row.reel(mesure(tri).colonne);
    }
    Reponse r = repondre(tri == Tri::QTE     ? tr("Quantités vendues {recente}, moins celles {ancienne} :", quand)
                         : tri == Tri::MARGE ? tr("Marges HT {recente}, moins celles {ancienne} :", quand)
                                             : tr("Ventes HT {recente}, moins celles {ancienne} :", quand));
    const std::string dits = dire_les_ecarts(ecarts, [&](double ecart) { return mesurer(tri, ecart); });
    r.texte += dits;
    r.rien = dits.empty();
    if (r.rien) r.texte = tr("Aucune vente sur cette période.");
    r.source = tr("Rapports — Ventes");
    if (famille) r.perimetre = famille->libelle;
    return r;
}

// Puts one row of sales into words, around the margin if that is the measure, otherwise with
// quantity and turnover together. `ca_par_famille` uses it too, with a family's name in the place
// of the article's.
std::string dire_ventes(const Appel& a, const std::string& nom, const Row& vendu) {
    const double quantite = vendu.reel("qte");
    // The margin per unit is said only for a named article and a positive quantity, which also
    // guards the division below: 60 of margin on 12 sold gives 5. Otherwise `unite` is filled with
    // 0 and the sentence that uses it is left out.
    const bool a_l_unite = a.demande.nom(Entite::ARTICLE) && quantite > 0;
    const ChampsTr champs = {{"article", nom},
                             {"periode", a.de_periode()},
                             {"quantite", affichage::quantite(quantite)},
                             {"marge", affichage::argent(vendu.reel("marge_ht"))},
                             {"unite", affichage::argent(a_l_unite ? vendu.reel("marge_ht") / quantite : 0)},
                             {"ht", affichage::argent(vendu.reel("ca_ht"))}};
    if (a.demande.mesure != Tri::MARGE) return tr("{article} — ventes {periode} : {quantite}, pour {ht} HT.", champs);
    // The rate is tested here as well, because `taux_de_marge` would give 0 without sales, and
    // that would read as a real rate.
    return tr("{article} — marge {periode} : {marge} HT, sur {ht} de ventes.", champs) +
           (a_l_unite ? "\n" + tr("Soit {unite} par unité vendue.", champs) : "") +
           (vendu.reel("ca_ht") > 0
                ? "\n" + tr("Taux de marge : {taux}.", {{"taux", taux_de_marge(vendu.reel("marge_ht"), vendu.reel("ca_ht"))}})
                : "");
}

// Answers in two ways: a named family gets a sentence with its figures, otherwise all families are
// ranked through `classer`.
Reponse ca_par_famille(const Appel& a) {
    const Tri tri = a.demande.mesure;
    const Entite* famille = a.demande.nom(Entite::FAMILLE);
    auto rows = indicateurs::ventes_par_famille(a.db, {.periode = a.periode, .famille = famille ? famille->libelle : ""});
    if (famille) {  // one figure, and 0 is one
        // An empty row takes the place of a missing one, so the same sentences serve a family that
        // sold nothing.
        const Row une = rows.empty() ? Row() : rows.front();
        // Turnover has its own sentence because it also gives the amount with tax; the other
        // measures go through `dire_ventes`.
        Reponse r = repondre(tri == Tri::CA ? tr("{famille} — ventes {periode} : {ht} HT, {ttc} TTC.",
                                                 {{"famille", famille->libelle},
                                                  {"periode", a.de_periode()},
                                                  {"ht", affichage::argent(une.reel("ca_ht"))},
                                                  {"ttc", affichage::argent(une.reel("ca_ttc"))}}) +
                                                  "\n" + tr_valeur(tr("Quantité"), affichage::quantite(une.reel("qte")))
                                            : dire_ventes(a, famille->libelle, une));
        r.source = tr("Rapports — Ventes par famille");
        r.periode = a.bornes();
        // The amount is money even when the question was about quantity, in which case turnover is
        // used.
        r.montant = une.reel(tri == Tri::MARGE ? "marge_ht" : "ca_ht");
        r.perimetre = famille->libelle;
        r.rien = rows.empty();
        return r;
    }
    // The query is given no measure to sort by, so the ranking is made here. Ties keep the order
    // in which they were read.
    std::ranges::stable_sort(rows, std::greater(), [&](const Row& r) { return r.reel(mesure(tri).colonne); });
    // The cut has to follow the sort, or the first n kept would not be the n largest.
    if (a.demande.n && rows.size() > std::size_t(*a.demande.n)) rows.resize(std::size_t(*a.demande.n));
    Reponse r =
        en_tableau(a, a_traduire("Ventes par famille"), mesure_d_abord(tri, {"famille"}, {"qte", "ca_ht", "marge_ht"}), rows);
    r.source = tr("Rapports — Ventes par famille");
    if (rows.empty()) {
        r.rien = true;
        r.texte = tr("Aucun article vendu sur cette période.");
        return r;
    }
    r.graphique = rapports::Graphique{a_traduire("Ventes par famille"), "famille", {mesure(tri).colonne.data()}, 12};
    // Without a number nothing was cut above, so the text may count the remaining families.
    classer(a, r, tr("Ventes par famille {periode}", {{"periode", a.de_periode()}}), "famille", rows, !a.demande.n);
    return r;
}

Reponse articles_invendus(const Appel& a) {
    // These figures are for the stock of all depots together, so a user limited to some of them is
    // refused before anything is read.
    if (depots_autorises(a.db))
        return refuser(tr("Cette consultation du stock global n'est pas disponible avec des dépôts restreints."));
    const bool jamais = a.demande.champ == "jamais", dits = a.demande.depuis_jours.has_value();  // else those of the report
    const int jours = a.demande.depuis_jours.value_or(indicateurs::JOURS_INVENDU);
    // Articles never sold are always asked for and sorted out below, where they are told apart by
    // their age. No limit is set, because the sentences count the rows.
    auto rows = indicateurs::articles_invendus(
        a.db,
        {.depuis_jours = jours, .jamais_vendus = true, .en_stock = a.demande.en_stock, .limite = 0, .jour = a.jour.texte()});
    const auto jamais_vendu = [](const Row& row) { return row.est_vide("derniere_vente"); };
    // Their sheets may be younger than the goods: what a company brought along was entered on one day.
    std::set<std::string> nouveaux;
    // When days were given, an article never sold and younger than that is taken off the list and
    // kept by code for a separate sentence. With 60 days asked, one at 45 moves and one at 75
    // stays; articles that have sold before stay in any case.
    std::erase_if(rows, [&](const Row& row) {
        const bool nouveau = dits && jamais_vendu(row) && row.entier("jours_sans_vente") < jours;
        if (nouveau) nouveaux.insert(row.texte("code"));
        return nouveau;
    });
    if (jamais) std::erase_if(rows, std::not_fn(jamais_vendu));
    std::vector<std::string_view> colonnes{"code", "designation"};
    // For articles never sold this column would be blank throughout.
    if (!jamais) colonnes.push_back("derniere_vente");
    if (a.demande.en_stock) colonnes.push_back("stock_reel");
    // Built after the removals, so that the table and the count in the text agree.
    Reponse r = en_tableau(a, a_traduire("Articles invendus"), colonnes, rows);
    r.source = tr("Rapports — Invendus");
    r.periode = a.situation();
    const ChampsTr champs = {{"n", affichage::entier(double(rows.size()))}, {"jours", jours}};
    if (jamais) {
        r.texte = rows.empty()         ? tr("Tous vos articles ont déjà été vendus.")
                  : a.demande.en_stock ? tr(selon(std::ssize(rows), a_traduire("1 article en stock n'a jamais été vendu."),
                                                  a_traduire("{n} articles en stock n'ont jamais été vendus.")),
                                            champs)
                                       : tr(selon(std::ssize(rows), a_traduire("1 article n'a jamais été vendu."),
                                                  a_traduire("{n} articles n'ont jamais été vendus.")),
                                            champs);
        return r;
    }
    // By what was asked: days or none, in stock or not.
    static constexpr std::pair<const char*, const char*> DITS[2][2] = {
        {{a_traduire("1 article ne se vend pas : jamais, ou plus depuis {jours} jours."),
          a_traduire("{n} articles ne se vendent pas : jamais, ou plus depuis {jours} jours.")},
         {a_traduire("1 article en stock ne se vend pas : jamais, ou plus depuis {jours} jours."),
          a_traduire("{n} articles en stock ne se vendent pas : jamais, ou plus depuis {jours} jours.")}},
        {{a_traduire("1 article n'a pas été vendu depuis {jours} jours ou plus."),
          a_traduire("{n} articles n'ont pas été vendus depuis {jours} jours ou plus.")},
         {a_traduire("1 article en stock n'a pas été vendu depuis {jours} jours ou plus."),
          a_traduire("{n} articles en stock n'ont pas été vendus depuis {jours} jours ou plus.")}}};
    // The two flags serve as indexes, false as 0 and true as 1: days given without a stock
    // condition picks row 1, column 0. `selon` then chooses between singular and plural by the
    // count.
    const auto& [un, plusieurs] = DITS[dits][a.demande.en_stock];
    r.texte = rows.empty() ? tr("Aucun article n'est resté {jours} jours sans vente.", champs)
                           : tr(selon(std::ssize(rows), un, plusieurs), champs);
    if (!nouveaux.empty()) {
        // Among the articles set aside, counts those whose first stock entry is at least `jours`
        // days old, the exact day included. Their record is recent but the goods are not. An
        // article without any entry is not counted.
        std::int64_t anciens = 0;
        for (const Row& entree :
             a.db.fetch_all("SELECT article_code, MIN(date_mouvement) AS jour FROM mouvements_stock WHERE sens ="
                            " 'ENTREE' GROUP BY article_code"))
            anciens += nouveaux.contains(entree.texte("article_code")) &&
                       entree.texte("jour").substr(0, 10) <= a.jour.plus_jours(-jours).texte();
        r.texte += "\n" + tr(selon(std::ssize(nouveaux), a_traduire("Et 1 article n'a encore jamais été vendu."),
                                   a_traduire("Et {n} articles n'ont encore jamais été vendus.")),
                             {{"n", affichage::entier(double(nouveaux.size()))}});
        if (anciens)
            r.texte += " " + tr("En stock depuis {jours} jours ou plus : {n}.",
                                {{"jours", jours}, {"n", affichage::entier(double(anciens))}});
    }
    // An article without a last sale has no date to format, so words take its place.
    dire_les_premiers(r, rows, "designation", [](const Row& row) {
        return row.est_vide("derniere_vente") ? tr("jamais vendu") : fmt_date(row.texte("derniere_vente").substr(0, 10));
    });
    return r;
}

/// Whose first invoice ever is of the period.
Reponse nouveaux_clients(const Appel& a) {
    const auto rows = indicateurs::nouveaux_clients(a.db, a.periode);
    Reponse r = en_tableau(a, a_traduire("Nouveaux clients"), {"code", "nom", "premiere_vente", "ca_ttc"}, rows);
    r.source = tr("Rapports — Clients");
    r.rien = rows.empty();
    // The count is the sentence itself; an empty result says so in words instead of showing 0.
    r.texte = tr_valeur(tr("Nouveaux clients {periode}", {{"periode", a.de_periode()}}),
                        rows.empty() ? tr("aucun.") : affichage::entier(double(rows.size())) + ".");
    dire_les_premiers(r, rows, "nom", [](const Row& row) { return fmt_date(row.texte("premiere_vente").substr(0, 10)); });
    citer(a, r, Entite::CLIENT, rows);
    return r;
}

/// Who may buy no more on credit: blocked, or over the limit of his record.
Reponse clients_limites(const Appel& a) {
    const bool bloques = a.demande.champ == "bloques";
    // What everyone owes is fetched once and looked up by client id in the loop, which saves a
    // query per client.
    const auto dus = dettes::de_tous(a.db, tiers_model::CLIENT);
    std::vector<Row> rows;
    // Inactive clients are left out. The order by name also matters later: the stable sort by debt
    // keeps it among clients who owe the same.
    for (Row& client : a.db.fetch_all("SELECT id, id AS tiers_id, code, raison_sociale AS nom, plafond_credit AS plafond,"
                                      " est_bloque FROM clients"
                                      " WHERE est_actif = 1 ORDER BY raison_sociale")) {
        const auto du = dus.find(client.entier("id"));
        // A client missing from the map owes nothing. The amount is stored in the row because the
        // test, the sort and the table all read it there.
        client.mettre("du", du == dus.end() ? 0.0 : du->second);
        const double plafond = client.reel("plafond");
        // A ceiling of 0 means none was set, so it is never exceeded. Owing exactly 1000 under a
        // ceiling of 1000 is still within it. Blocked clients are kept whatever they owe. The row
        // is moved away, so nothing may read `client` after this.
        if (bloques ? client.vrai("est_bloque") : plafond > 0 && client.reel("du") > plafond) rows.push_back(std::move(client));
    }
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.reel("du"); });
    Reponse r = en_tableau(a, bloques ? a_traduire("Clients bloqués") : a_traduire("Plafond de crédit dépassé"),
                           {"code", "nom", "du", "plafond"}, rows);
    r.source = tr("Clients");
    r.periode = a.situation();
    r.texte = tr_valeur(bloques ? tr("Clients bloqués") : tr("Clients au-dessus de leur plafond de crédit"),
                        rows.empty() ? tr("aucun.") : affichage::entier(double(rows.size())) + ".");
    dire_les_premiers(r, rows, "nom", [](const Row& row) { return affichage::argent(row.reel("du")); });
    citer(a, r, Entite::CLIENT, rows);
    return r;
}

/// Of an article, of all that bear its name, of a family or to a client; the latest month first.
Reponse ventes_par_mois(const Appel& a) {
    const Entite *article = a.demande.nom(Entite::ARTICLE), *famille = a.demande.nom(Entite::FAMILLE),
                 *client = a.demande.nom(Entite::CLIENT);
    if (client && !rbac().can("clients", "LIST")) return refuser();
    // Yields a piece of SQL with the values for its placeholders, which the query below wraps and
    // groups by day.
    const auto lignes = documents_comptes::lignes_vendues(a.db,
                                                          {.periode = a.periode,
                                                           .client = client ? client->id : 0,
                                                           .articles = article ? codes_de(*article) : std::vector<std::string>()},
                                                          {"article_code", "jour", "qte", "ht"});
    Params valeurs = lignes.valeurs;
    // Values are bound in order of appearance: the family's placeholder comes after those inside
    // `lignes.sql`, so its code must be added last.
    if (famille) valeurs.emplace_back(famille->code);
    // Keys are year then month, so their descending text order puts the latest month first.
    std::map<std::string, Row, std::greater<>> mois;
    // Each month of the period starts with a row of zeros, so a month without sales still shows.
    // This is also where the row gets its "mois" text, which the table and the lines below rely
    // on.
    for (const std::string& m : indicateurs::mois_entre(a.periode.debut, a.periode.fin))
        mois[m] = {{"mois", m}, {"qte", 0.0}, {"ca_ht", 0.0}};
    double qte = 0, ht = 0;
    for (const Row& jour : a.db.fetch_all(
             "SELECT v.jour, SUM(v.qte) AS qte, SUM(v.ht) AS ht FROM " + lignes.sql +
                 (famille ? " JOIN articles x ON x.code = v.article_code WHERE x.famille_code = ?" : "") + " GROUP BY v.jour",
             valeurs)) {
        // The first seven characters of a day are its year and month, the same form as the keys
        // prepared above.
        Row& m = mois[jour.texte("jour").substr(0, 7)];
        m.mettre("qte", m.reel("qte") + jour.reel("qte")).mettre("ca_ht", m.reel("ca_ht") + jour.reel("ht"));
        qte += jour.reel("qte"), ht += jour.reel("ht");
    }
    std::vector<Row> rows;
    for (auto& [_, m] : mois) rows.push_back(std::move(m));
    Reponse r = en_tableau(a, a_traduire("Ventes par mois"), {"mois", "qte", "ca_ht"}, rows);
    // Whatever was named, in the order article, family, client, serves both as the scope and as
    // the subject of the sentence.
    std::vector<std::string> quoi;
    for (const Entite* lui : {article, famille, client})
        if (lui) quoi.push_back(nommer(*lui));
    r.perimetre = joindre(quoi, " — ");
    r.texte = tr("{article} — ventes {periode} : {quantite}, pour {ht} HT.", {{"article", r.perimetre},
                                                                              {"periode", a.de_periode()},
                                                                              {"quantite", affichage::quantite(qte)},
                                                                              {"ht", affichage::argent(ht)}});
    // The month is stored year first and said month first: the part from position 5, a slash, then
    // the first four characters.
    for (const Row& m : rows)
        r.texte += "\n• " + m.texte("mois").substr(5) + "/" + m.texte("mois").substr(0, 4) + " — " +
                   affichage::quantite(m.reel("qte")) + ", " + affichage::argent(m.reel("ca_ht"));
    r.source = tr("Rapports — Ventes");
    r.graphique = rapports::Graphique{a_traduire("Ventes par mois"), "mois", {"ca_ht"}};
    // The prepared months keep the rows filled even without sales, so the turnover total decides
    // whether there was anything.
    r.rien = ht == 0;
    return r;
}

Reponse clients_inactifs(const Appel& a) {
    const int jours = a.demande.depuis_jours.value_or(90);
    // « Depuis 3 mois » begins with their first day; the report counts those who bought before its 90 days.
    const bool dits = a.demande.depuis_jours.has_value();
    // `dits` counts as 1 in the subtraction: 90 days asked for are passed as 89, so that more than
    // 89 means 90 or more. The default passes 90 unchanged. The two wordings below, "or more" and
    // "more than", follow the same distinction.
    const auto rows = indicateurs::clients_inactifs(a.db, {.depuis_jours = jours - dits, .jour = a.jour.texte()});
    Reponse r = en_tableau(a, a_traduire("Clients inactifs"), {"code", "nom", "derniere_vente"}, rows);
    r.source = tr("Rapports — Clients inactifs");
    r.periode = tr("Sans achat depuis {jours} jours, au {date}", {{"jours", jours}, {"date", fmt_date(a.jour.texte())}});
    const char *un = dits ? a_traduire("1 client n'a rien acheté depuis {jours} jours ou plus : {nom}.")
                          : a_traduire("1 client n'a rien acheté depuis plus de {jours} jours : {nom}."),
               *plusieurs = dits ? a_traduire(
                                       "{n} clients n'ont rien acheté depuis {jours} jours ou plus. Le meilleur d'entre "
                                       "eux : {nom}.")
                                 : a_traduire(
                                       "{n} clients n'ont rien acheté depuis plus de {jours} jours. Le meilleur d'entre "
                                       "eux : {nom}.");
    // The first row is read only in the branch where rows exist. It is presented as the best
    // client, so the sentence depends on the order in which the rows arrive.
    r.texte = rows.empty() ? tr("Aucun client inactif sur cette durée.")
                           : tr(selon(std::ssize(rows), un, plusieurs),
                                {{"n", affichage::entier(double(rows.size()))}, {"jours", jours}, {"nom", rows.front()["nom"]}});
    // A single client is already named in the sentence, so the list starts from two.
    if (rows.size() > 1)
        dire_les_premiers(r, rows, "nom", [](const Row& row) { return fmt_date(row.texte("derniere_vente").substr(0, 10)); });
    return r;
}

}  // namespace assistant::outils
