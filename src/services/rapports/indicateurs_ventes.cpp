/*
 * Adds up sold lines by article, family and month, with their margin, and finds articles that have
 * long gone unsold. The figures by article, family and month share one path: the articles that the
 * filter allows are loaded into a `Catalogue`, the lines stream through `parcourir_ventes`, and
 * each is credited to the rank of its article; a line whose article has no rank is dropped. Long
 * periods are cut into parts that are read separately, then joined. Sets of buyers have to be
 * sorted before they are joined or counted, and a rank means something only for the catalogue that
 * gave it.
 */
#include "services/rapports/indicateurs_ventes.h"

#include "base/nombres.h"
#include "db/lecteurs.h"
#include "db/marques.h"
#include "modules/articles_model.h"
#include "services/droits/couts.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>
#include <span>
#include <unordered_map>

namespace indicateurs {

using namespace documents_comptes;

namespace {

/// On the label of the family `f`.
void garder_famille(Condition& c, const std::string& famille) {
    // Needs a LEFT JOIN on the families as `f`: an article without family then has a null label,
    // which is what SANS_FAMILLE asks for. An empty name adds no condition.
    if (famille == SANS_FAMILLE)
        c.et("f.libelle IS NULL");
    else if (!famille.empty())
        c.et("f.libelle = ?", {famille});
}

/// Lines without article are looked for by their text; the others by their article, once they are added up.
void chercher_textes(DatabaseWorker& db, Condition& lignes, const FiltreVentes& filtre) {
    // Lines with an article pass here whatever the search says, since the catalogue is built with
    // the same search and drops the others later. The table of lines has to offer `v.texte`, so
    // callers that may search ask for that column even when they don't read it.
    if (filtre.recherche.empty()) return;
    Condition textes;
    textes.cherche(db, filtre.recherche, {"v.texte"});
    lignes.et("(v.article_code IS NOT NULL OR " + textes.sql + ")", textes.valeurs);
}

/// A long period as a few of whole months, to be read side by side.
std::vector<Periode> couper(const Periode& periode) {
    const auto mois = mois_entre(periode.debut, periode.fin);
    // One part for three months, at least one and at most four: 5 months stay whole, 7 make 2
    // parts, 12 or more make 4.
    const std::size_t nombre = std::clamp<std::size_t>(mois.size() / 3, 1, 4);
    std::vector<Periode> parts(nombre, periode);
    // Cuts fall on the first of a month and the part before ends on the previous day, so no day is
    // read twice or missed. With 7 months from January, the second part starts at index 1 * 7 / 2
    // = 3, in April, and the first ends on 31 March. The outer ends stay those of the period, even
    // in the middle of a month.
    for (std::size_t i = 1; i < nombre; ++i) {
        const Date debut = Date::lire(mois[i * mois.size() / nombre] + "-01").value();
        parts[i].debut = debut.texte();
        parts[i - 1].fin = debut.plus_jours(-1).texte();
    }
    return parts;
}

/// What `lire` says of each part of the period.
template <typename Lire>
auto lire_par_parts(DatabaseWorker& db, const FiltreVentes& filtre, Lire lire) {
    const auto periodes = couper(filtre.periode);
    // Sized beforehand and filled by index, so the results come back in the order of the period,
    // whatever order the parts are read in.
    std::vector<decltype(lire(db, filtre))> lus(periodes.size());
    std::vector<std::function<void(DatabaseWorker&)>> parts;
    for (std::size_t i = 0; i < periodes.size(); ++i)
        parts.push_back([&, i](DatabaseWorker& autre) {
            FiltreVentes part = filtre;
            part.periode = periodes[i];
            lus[i] = lire(autre, part);
        });
    // The tasks refer to locals of this function and `lus` is returned right after, so all of them
    // must have ended when this call returns.
    lecteurs::repartir(db, parts);
    return lus;
}

// What was sold, line by line ------------------------------------------------------------------------------------------------

/// Articles that sales are looked for of. Half a million lines look for theirs by its code: the codes lie side by side, apart
/// from the rows, under a table of their hashes.
class Catalogue {
public:
    // Twice the articles plus one, raised to a power of two: 3 articles give 8 places, none gives
    // 1. The power of two lets a mask stand for the modulo, and as more than half of the places
    // stay free, a search that finds nothing meets a free one and ends.
    explicit Catalogue(std::vector<Row> articles)
        : articles_(std::move(articles)),
          cases_(std::bit_ceil(2 * articles_.size() + 1)) {
        codes_.reserve(articles_.size());
        for (const Row& a : articles_) {
            // A copy, not a view: rows can be changed or moved out of the catalogue afterwards, as
            // `articles_invendus` does, and codes are still found.
            codes_.push_back(a.texte("code"));
            const std::uint32_t empreinte = hacher(codes_.back());
            std::size_t i = empreinte;
            while (cases_[i &= cases_.size() - 1].place) ++i;
            // The code was just added, so the size of `codes_` is its rank + 1, which keeps 0 for
            // a free place.
            cases_[i] = {empreinte, static_cast<std::uint32_t>(codes_.size())};
        }
    }
    std::size_t size() const { return articles_.size(); }
    Row& operator[](std::size_t rang) { return articles_[rang]; }
    /// Its rank; nothing for a code that is not in it.
    std::optional<std::size_t> chercher(std::string_view code) const {
        const std::uint32_t empreinte = hacher(code);
        for (std::size_t i = empreinte;; ++i) {
            const Case& une = cases_[i & (cases_.size() - 1)];
            if (!une.place) return {};
            // The texts are compared only when the hashes agree. Two codes with the same hash cost
            // one more comparison, but can't be taken for each other.
            if (une.empreinte == empreinte && codes_[une.place - 1] == code) return une.place - 1;
        }
    }

private:
    struct Case {
        std::uint32_t empreinte = 0, place = 0;  // the rank + 1, 0 when free
    };
    // Cut to 32 bits so that a place takes 8 bytes; what this adds in equal hashes is settled by
    // comparing the codes.
    static std::uint32_t hacher(std::string_view code) { return static_cast<std::uint32_t>(std::hash<std::string_view>()(code)); }

    std::vector<Row> articles_;
    std::vector<std::string> codes_;
    std::vector<Case> cases_;  // open addressing
};

/// A function of SQL and what it adds up.
struct Cumul {
    // Left out of the query on SQLite, so values asked for there alone are given with an empty
    // function.
    const char* fonction;
    std::string valeur;
};
/// `noter` receives `cles` of the lines sold, then their `cumuls`. SQLite sorts whatever it groups, which takes longer than all
/// the rest: it gives lines as they come, for `noter` to add up. Servers send the sums.
void parcourir_ventes(DatabaseWorker& db, const FiltreVentes& filtre, const std::vector<std::string_view>& colonnes,
                      const std::string& cles, const std::vector<Cumul>& cumuls, const std::function<void(const Row&)>& noter) {
    // Columns come in the same order both ways, but not as many rows: SQLite gives `v.qte` for
    // each line, a server `SUM(v.qte)` for each group. So `noter` has to add to what it holds,
    // never replace it, and must expect the same key again.
    const bool grouper = !db.est_sqlite();
    Table lignes = lignes_vendues(db, filtre.vendu(), colonnes);
    // The placeholders inside the table of lines come before those of WHERE, so its values go
    // first and those of the search are added behind them.
    Condition c{.valeurs = std::move(lignes.valeurs)};
    chercher_textes(db, c, filtre);
    std::string choix = cles;
    for (const auto& [fonction, valeur] : cumuls) choix += ", " + (grouper ? fonction + ("(" + valeur + ")") : valeur);
    db.parcourir("SELECT " + choix + " FROM " + lignes.sql + " WHERE " + c.sql + (grouper ? " GROUP BY " + cles : ""), c.valeurs,
                 [&](const Row& r) {
                     noter(r);
                     return true;
                 });
}

/// How many bought, and on how many invoices and tickets.
struct Nombres {
    std::int64_t clients = 0, pieces = 0;
};
/// Who bought, and on what, each once.
class Achats {
public:
    /// Lines of one document mostly come together.
    void noter(const Value& client, const Value& piece) {
        retenir(clients_, client);
        retenir(pieces_, piece);
    }
    /// Ends what was noted; sets can then be joined and counted.
    void ranger() {
        for (auto* vus : {&clients_, &pieces_}) {
            std::ranges::sort(*vus);
            vus->erase(std::ranges::unique(*vus).begin(), vus->end());
        }
    }
    // Both sides must have been through `ranger`: set_union wants sorted input. It then gives a
    // sorted union without repeats, so a client who bought in two parts of the period counts once.
    void ajouter(const Achats& autres) {
        joindre(clients_, autres.clients_);
        joindre(pieces_, autres.pieces_);
    }
    // Right only after `ranger`; before it, repeats would be counted too.
    Nombres nombres() const { return {std::ssize(clients_), std::ssize(pieces_)}; }

private:
    using Cles = std::vector<std::int64_t>;
    static void retenir(Cles& vues, const Value& une) {
        // Compares with the last one kept alone, which is cheap but not complete: documents 7, 7,
        // 8, 7 are held as 7, 8, 7 until `ranger`. Nulls are not noted, so a sale without client
        // adds none.
        if (!une.est_null() && (vues.empty() || vues.back() != une.entier())) vues.push_back(une.entier());
    }
    static void joindre(Cles& cles, const Cles& autres) {
        Cles toutes;
        toutes.reserve(cles.size() + autres.size());
        std::ranges::set_union(cles, autres, std::back_inserter(toutes));
        cles = std::move(toutes);
    }
    Cles clients_, pieces_;
};

/// What was sold of one article, or of the lines without article under one text.
struct Somme {
    double qte = 0, ht = 0, ttc = 0;
    std::int32_t premiere = 0, derniere = 0;  // days, 20260131: there may be a hundred thousand of these
    bool vendu = false;                       // even if all of it came back

    void ajouter(const Somme& autre) {
        vendu |= autre.vendu;
        qte += autre.qte, ht += autre.ht, ttc += autre.ttc;
        // A first day of 0 means that there is none yet. It would win as the smallest, so both
        // sides are tested for it; the last day needs no test, since 0 is below every real day.
        if (autre.premiere && (!premiere || autre.premiere < premiere)) premiere = autre.premiere;
        derniere = std::max(derniere, autre.derniere);
    }
};
// Places follow the catalogue and the `groupes` given to `lire_sommes`. Sums read with the same
// two can be added place by place; with another catalogue they would go to the wrong articles.
struct Sommes {
    struct Texte {
        Somme somme;
        Achats achats;
    };
    std::vector<Somme> articles;  // by their rank
    std::vector<Achats> achats;   // by the group of the article; servers count them
    std::unordered_map<std::string, Texte> textes = {};
};

/// `groupes` says by the rank of an article whose buyers are counted with its own: half a million lines then come to a few sets.
Sommes lire_sommes(DatabaseWorker& db, const FiltreVentes& filtre, const Catalogue& catalogue,
                   const std::vector<std::size_t>& groupes) {
    std::vector<std::string_view> colonnes = {"article_code", "texte", "qte", "ht", "ttc"};
    std::vector<Cumul> cumuls = {{"SUM", "v.qte"}, {"SUM", "v.ht"}, {"SUM", "v.ttc"}};
    // Buyers are gathered as sets on SQLite alone. A server is asked for their numbers by
    // `demander_nombres`, since distinct counts can't be added up from one group to the next.
    const bool achats = !filtre.montants_seuls && db.est_sqlite();
    if (!filtre.montants_seuls) {
        colonnes.insert(colonnes.end(), {"jour", "piece", "client"});
        if (achats)
            cumuls.insert(cumuls.end(), {{"", "v.jour"}, {"", "v.piece"}, {"", "v.client"}});
        else
            cumuls.insert(cumuls.end(), {{"MIN", JOUR_VENTE}, {"MAX", JOUR_VENTE}});
    }
    // One set for each group, numbered from 0. `groupes` is empty when no article matches, and
    // std::ranges::max must not be given an empty range.
    Sommes sommes{std::vector<Somme>(catalogue.size()),
                  std::vector<Achats>(achats && !groupes.empty() ? std::ranges::max(groupes) + 1 : 0)};
    parcourir_ventes(db, filtre, colonnes, "v.article_code, v.texte", cumuls, [&](const Row& r) {
        std::optional<std::size_t> rang;
        Sommes::Texte* texte = nullptr;
        // A line without article is held under its text. One whose article is not in the catalogue
        // is dropped: this is where the family and the search take effect on articles.
        if (r.valeur(0).est_null())
            texte = &sommes.textes[r.valeur(1).texte()];
        else if (!(rang = catalogue.chercher(r.valeur(0).vue())))
            return;
        Somme& somme = texte ? texte->somme : sommes.articles[*rang];
        // Set by any line, so that an article sold and brought back, with a quantity of 0, still
        // differs from one that never sold.
        somme.vendu = true;
        somme.qte += r.valeur(2).reel(), somme.ht += r.valeur(3).reel(), somme.ttc += r.valeur(4).reel();
        // Five columns mean that amounts alone were asked for. Position 6 is the document on
        // SQLite and the last day on a server; when it is null, days and buyers stay as they are,
        // though the amounts above have been counted.
        if (r.size() < 7 || r.valeur(6).est_null()) return;
        const std::int32_t premiere = en_jour(r.valeur(5).vue());
        if (!somme.premiere || premiere < somme.premiere) somme.premiere = premiere;
        // On SQLite a row is a single line, so its one day serves as the first and the last.
        somme.derniere = std::max(somme.derniere, achats ? premiere : en_jour(r.valeur(6).vue()));
        if (achats) (texte ? texte->achats : sommes.achats[groupes[*rang]]).noter(r.valeur(7), r.valeur(6));
    });
    // Has to come before `sommer` joins the parts and before `nombres` counts, as both rely on
    // sorted sets.
    for (Achats& a : sommes.achats) a.ranger();
    for (auto& [_, t] : sommes.textes) t.achats.ranger();
    return sommes;
}
Sommes sommer(DatabaseWorker& db, const FiltreVentes& filtre, const Catalogue& catalogue,
              const std::vector<std::size_t>& groupes) {
    // A server adds up the whole period in one query. SQLite sends line after line, so there the
    // period is read in parts.
    if (!db.est_sqlite()) return lire_sommes(db, filtre, catalogue, groupes);
    auto lues = lire_par_parts(db, filtre, [&](DatabaseWorker& autre, const FiltreVentes& part) {
        return lire_sommes(autre, part, catalogue, groupes);
    });
    // There is at least one part, so the first exists, and the others are added into it. Ranks
    // agree between them because all were read with the same catalogue and groups.
    Sommes& sommes = lues.front();
    for (auto part = lues.begin() + 1; part != lues.end(); ++part) {
        for (std::size_t i = 0; i < catalogue.size(); ++i) sommes.articles[i].ajouter(part->articles[i]);
        for (std::size_t i = 0; i < sommes.achats.size(); ++i) sommes.achats[i].ajouter(part->achats[i]);
        // A text first met in a later part gets an empty entry here, to which its sums and its
        // sorted buyers are then added.
        for (const auto& [nom, texte] : part->textes) {
            sommes.textes[nom].somme.ajouter(texte.somme);
            sommes.textes[nom].achats.ajouter(texte.achats);
        }
    }
    // `sommes` refers to an element of `lues`, so without the move all the sums and sets would be
    // copied.
    return std::move(sommes);
}

/// The same from a server, by the value of `cle` of a line and its article `a`.
std::unordered_map<std::string, Nombres> demander_nombres(DatabaseWorker& db, const FiltreVentes& filtre,
                                                          const std::string& cle) {
    std::unordered_map<std::string, Nombres> nombres;
    // An empty map sends callers back to the sets that they gathered, or to zeros when amounts
    // alone are wanted.
    if (db.est_sqlite() || filtre.montants_seuls) return nombres;
    const Table lignes = lignes_vendues(db, filtre.vendu(), {"article_code", "texte", "client", "piece"});
    // Counted anew for each key, as these numbers can't be had from one another: a client who
    // bought two articles of a family counts once for each article, but only once for the family.
    db.parcourir("SELECT " + cle + ", COUNT(DISTINCT v.client), COUNT(DISTINCT v.piece) FROM " + lignes.sql +
                     " LEFT JOIN articles a ON a.code = v.article_code WHERE v.piece IS NOT NULL GROUP BY " + cle,
                 lignes.valeurs, [&](const Row& r) {
                     nombres[r.valeur(0).texte()] = {r.valeur(1).entier(), r.valeur(2).entier()};
                     return true;
                 });
    return nombres;
}

/// The articles among which sales are looked for, on `a`, with their family on `f`.
Condition articles_choisis(DatabaseWorker& db, const FiltreVentes& filtre) {
    Condition c{perimetre_ventes::clause_articles(filtre.perimetre, "a")};
    garder_famille(c, filtre.famille);
    return c.cherche(db, filtre.recherche, {"a.code", "a.designation"});
}
/// Them with what they cost today, and more columns of theirs; `codes`: these alone.
Catalogue lire_catalogue(DatabaseWorker& db, const FiltreVentes& filtre, const std::string& colonnes = {},
                         const Params& codes = {}) {
    Condition c = articles_choisis(db, filtre);
    // The same list narrows the costs and the articles. Its placeholders stand in the joined
    // costs, before WHERE, and again at the end of WHERE: with codes A and B and family F, the
    // values are A, B, F, A, B. Empty `codes` means all that the filter allows, not none, so a
    // caller with no code to ask for must not come here.
    const std::string parmi = codes.empty() ? "" : " IN (" + marques(codes.size()) + ")";
    if (!codes.empty()) {
        c.valeurs.insert(c.valeurs.begin(), codes.begin(), codes.end());  // of the stock
        c.et("a.code" + parmi, codes);
    }
    return Catalogue(db.fetch_all("SELECT a.code, a.famille_code, f.libelle AS famille, " + COUT + " AS cout_unit" + colonnes +
                                      " FROM articles a LEFT JOIN familles_articles f ON f.code = a.famille_code" + couts(parmi) +
                                      " WHERE " + c.sql,
                                  c.valeurs));
}
/// Their names, and room for what was sold of them.
std::string colonnes_vendues(const FiltreVentes& filtre) {
    // The zeros are replaced by `ventes_par_article` once the sums are known. When amounts alone
    // are wanted, the columns of days and counts don't exist at all.
    return ", a.designation, " + STOCK +
           " AS stock_reel, 0 AS qte, 0 AS ca_ht, 0 AS ca_ttc, 0 AS marge_ht, 0 AS taux_marge, 0 AS prix_vente_moy" +
           (filtre.montants_seuls ? "" : ", 0 AS nb_documents, 0 AS nb_clients, NULL AS premiere_vente, NULL AS derniere_vente");
}
/// What tells the families of articles, and finds sales by their code: an index has it all.
Catalogue lire_codes(DatabaseWorker& db, const FiltreVentes& filtre) {
    const Condition c = articles_choisis(db, filtre);
    return Catalogue(db.fetch_all(
        "SELECT a.code, a.famille_code FROM articles a LEFT JOIN familles_articles f ON f.code = a.famille_code WHERE " + c.sql,
        c.valeurs));
}
bool avec_textes(const FiltreVentes& filtre) {
    // Lines without article have no family: they belong to the whole and to SANS_FAMILLE, never to
    // a named family.
    return filtre.famille.empty() || filtre.famille == SANS_FAMILLE;
}

/// Whether it has a row; `seulement_vendus`: unless as much came back.
bool figure(const Somme& s, bool seulement_vendus) {
    // Rounded first, because sums of fractions leave crumbs: 0.1 + 0.2 - 0.3 is slightly above 0
    // and would pass for a sale. With 3 sold and 3 brought back, the row stays unless
    // `seulement_vendus` is set.
    return s.vendu && !(seulement_vendus && arrondi(s.qte, 6) <= 0);
}
/// The order of rows beside what each is sorted by. To compare that takes less than to look it up in two rows each time.
auto ordre_des_ventes(const FiltreVentes& filtre) {
    // Equal values are told apart by code, then by name, ascending whichever way the filter sorts.
    // Cutting at the limit therefore gives the same rows each time, even when many share an
    // amount.
    return [croissant = filtre.croissant](const std::pair<double, Row*>& x, const std::pair<double, Row*>& y) {
        if (x.first != y.first) return (x.first < y.first) == croissant;
        const Row &a = *x.second, &b = *y.second;
        return a["code"] != b["code"] ? a["code"].vue() < b["code"].vue() : a["designation"].vue() < b["designation"].vue();
    };
}

/// Of a catalogue of codes, those that come first in the order of the filter, with all that is told of them.
void garder_les_premiers(DatabaseWorker& db, const FiltreVentes& filtre, bool seulement_vendus, Catalogue& catalogue,
                         Sommes& sommes) {
    std::vector<std::pair<double, Row*>> ordre;
    // Rounded like the columns on which `ventes_par_article` sorts at the end, so that both agree
    // on which articles come first.
    for (std::size_t i = 0; i < catalogue.size(); ++i)
        if (const Somme& s = sommes.articles[i]; figure(s, seulement_vendus))
            ordre.emplace_back(arrondi(filtre.tri == Tri::QTE ? s.qte : s.ht, 6), &catalogue[i]);
    // The limit may exceed what was sold. Only the first places are put in order, since the rest
    // is thrown away.
    const auto fin = ordre.begin() + std::min(std::ssize(ordre), std::ptrdiff_t(filtre.limite));
    std::ranges::partial_sort(ordre, fin, ordre_des_ventes(filtre));
    ordre.erase(fin, ordre.end());
    Params codes;
    for (const auto& [_, article] : ordre) codes.push_back((*article)["code"]);
    // Without this test an empty list would load every article instead of none.
    Catalogue premiers = codes.empty() ? Catalogue({}) : lire_catalogue(db, filtre, colonnes_vendues(filtre), codes);
    std::vector<Somme> siennes(premiers.size());
    // The database gives these articles in an order of its own, so their sums are found again by
    // code in the old catalogue. They all came from it, so the search can't fail.
    for (std::size_t i = 0; i < premiers.size(); ++i)
        siennes[i] = sommes.articles[catalogue.chercher(premiers[i]["code"].vue()).value()];
    sommes.articles = std::move(siennes);
    // Sets of buyers were placed by the old ranks, which no longer hold. `ventes_par_article`
    // takes the lack of them as nothing to count.
    sommes.achats.clear();
    // Comes last: until here the sums are looked up in the old catalogue, and `ordre` points to
    // its rows.
    catalogue = std::move(premiers);
}

}  // namespace

std::vector<Row> ventes_par_article(DatabaseWorker& db, const FiltreVentes& filtre, bool seulement_vendus) {
    // The names and costs of a few articles are read once these are known; by their margin, they aren't before.
    const bool quelques_uns = filtre.limite > 0 && filtre.limite <= 500 && filtre.montants_seuls && filtre.tri != Tri::MARGE;
    Catalogue catalogue = quelques_uns ? lire_codes(db, filtre) : lire_catalogue(db, filtre, colonnes_vendues(filtre));
    // Each article is a group by itself, so its buyers are counted apart.
    std::vector<std::size_t> chacun(catalogue.size());
    std::iota(chacun.begin(), chacun.end(), 0);
    Sommes sommes = sommer(db, filtre, catalogue, chacun);
    // Catalogue and sums share new ranks from here on. The lines without article are all kept,
    // since they still compete for the limit in the final order.
    if (quelques_uns) garder_les_premiers(db, filtre, seulement_vendus, catalogue, sommes);
    const auto nombres = demander_nombres(db, filtre, "COALESCE(v.article_code, v.texte)");
    std::vector<Row> rows;
    const auto ajouter = [&](const Somme& s, const Achats* achats, Row&& article) {
        if (!figure(s, seulement_vendus)) return;
        // The margin takes today's cost, not that of the day of sale. With 10 sold for 50 000 at a
        // cost of 3 000 each, it is 50 000 - 30 000 = 20 000, and the average price 5 000. When
        // all came back, the quantity is 0 and the price is set to 0 rather than divided.
        const double qte = arrondi(s.qte, 6), ht = arrondi(s.ht, 6), marge = arrondi(s.ht - s.qte * article.reel("cout_unit"), 6);
        if (article.est_null("famille")) article.mettre("famille", SANS_FAMILLE);
        article.mettre("qte", qte)
            .mettre("ca_ht", ht)
            .mettre("ca_ttc", arrondi(s.ttc, 6))
            .mettre("marge_ht", marge)
            .mettre("taux_marge", taux(marge, ht))
            .mettre("prix_vente_moy", qte == 0 ? 0 : ht / qte);
        if (!filtre.montants_seuls) {
            // The same key as the COALESCE given to `demander_nombres`: the code, or the text of a
            // line without article.
            const auto n = nombres.find(article.texte(article.est_vide("code") ? "designation" : "code"));
            const Nombres ceux_ci = n != nombres.end() ? n->second : achats ? achats->nombres() : Nombres();
            article.mettre("premiere_vente", en_date(s.premiere))
                .mettre("derniere_vente", en_date(s.derniere))
                .mettre("nb_clients", ceux_ci.clients)
                .mettre("nb_documents", ceux_ci.pieces);
        }
        rows.push_back(std::move(article));
    };
    // The row is only offered: `ajouter` takes it when the article has a row in the result and
    // leaves it otherwise.
    for (std::size_t i = 0; i < catalogue.size(); ++i)
        ajouter(sommes.articles[i], sommes.achats.empty() ? nullptr : &sommes.achats[i], std::move(catalogue[i]));
    // With a cost of 0, the whole amount of these lines is margin.
    if (avec_textes(filtre))
        for (const auto& [texte, t] : sommes.textes)
            ajouter(t.somme, &t.achats,
                    {{"code", ""}, {"designation", texte}, {"famille_code", {}}, {"cout_unit", 0}, {"stock_reel", 0}});

    const char* tri = filtre.tri == Tri::QTE ? "qte" : filtre.tri == Tri::MARGE ? "marge_ht" : "ca_ht";
    // Pointers to rows, so they are taken once `rows` is complete: growing it would move the rows
    // away from under them.
    std::vector<std::pair<double, Row*>> ordre;
    ordre.reserve(rows.size());
    for (Row& r : rows) ordre.emplace_back(r.reel(tri), &r);
    std::ranges::sort(ordre, ordre_des_ventes(filtre));
    // A limit of 0 or less keeps all.
    if (filtre.limite > 0 && std::ssize(ordre) > filtre.limite) ordre.resize(static_cast<std::size_t>(filtre.limite));
    std::vector<Row> rangees;
    rangees.reserve(ordre.size());
    // Rows leave their places only after the sort, whose comparison reads codes and names from
    // them.
    for (const auto& [_, row] : ordre) rangees.push_back(std::move(*row));
    return rangees;
}

std::vector<Row> ventes_par_famille(DatabaseWorker& db, const FiltreVentes& filtre, bool inclure_inactives) {
    Catalogue catalogue = lire_catalogue(db, filtre);
    std::map<std::string, std::size_t> groupes;
    std::vector<std::size_t> des_articles(catalogue.size());
    // Numbers the families from 0 as they are met: articles of families A, B, A get 0, 1, 0.
    // Articles without family share the number of the empty code.
    for (std::size_t i = 0; i < catalogue.size(); ++i)
        des_articles[i] = groupes.try_emplace(catalogue[i].texte("famille_code"), groupes.size()).first->second;
    // Buyers are gathered by family from the start, so that a client of several articles in it is
    // counted once; counts by article could not be added up for this.
    const Sommes sommes = sommer(db, filtre, catalogue, des_articles);
    const auto nombres = demander_nombres(db, filtre, "a.famille_code");

    struct Famille {
        Value libelle;
        Somme somme = {};
        Achats achats = {};
        double cout = 0;
        std::int64_t articles = 0;
    };
    std::map<std::string, Famille> familles;
    for (std::size_t i = 0; i < catalogue.size(); ++i) {
        const Somme& s = sommes.articles[i];
        // A family whose articles sold nothing gets no entry here; it can only come in further
        // down, with `inclure_inactives`.
        if (!s.vendu) continue;
        const Row& article = catalogue[i];
        Famille& f = familles.try_emplace(article.texte("famille_code"), Famille{article["famille"]}).first->second;
        f.somme.ajouter(s);
        // Costs are added article by article, since each has its own; the family's quantity times
        // one cost would be wrong.
        f.cout += s.qte * article.reel("cout_unit");
        ++f.articles;
    }
    // Has to come before lines without article and idle families are added: until then each code
    // here comes from the catalogue and has a number, so `at` can't throw.
    if (!sommes.achats.empty())
        for (auto& [code, f] : familles) f.achats = sommes.achats[groupes.at(code)];
    if (avec_textes(filtre))
        for (const auto& [_, texte] : sommes.textes) {
            // Joins the articles without family, under the same empty code, or creates that entry
            // when none was sold. Its label then stays empty and is shown as SANS_FAMILLE.
            familles[""].somme.ajouter(texte.somme);
            familles[""].achats.ajouter(texte.achats);
        }
    // `try_emplace` leaves families with sales as they are and adds the others with zeros.
    if (inclure_inactives)
        for (const Row& f : db.fetch_all("SELECT code, libelle FROM familles_articles" +
                                         (filtre.perimetre == PerimetreVentes::ABONNEMENTS
                                              ? ""
                                              : " WHERE " + articles_model::familles_hors_abonnement())))
            familles.try_emplace(f.texte("code"), Famille{f["libelle"]});

    std::vector<Row> rows;
    for (auto& [code, f] : familles) {
        const double ht = arrondi(f.somme.ht, 6), marge = arrondi(f.somme.ht - f.cout, 6);
        const auto n = nombres.find(code);
        const Nombres ceux_ci = n == nombres.end() ? f.achats.nombres() : n->second;
        rows.push_back({{"famille_code", code},
                        {"famille", f.libelle.est_vide() ? Value(SANS_FAMILLE) : f.libelle},
                        {"qte", arrondi(f.somme.qte, 6)},
                        {"ca_ht", ht},
                        {"ca_ttc", arrondi(f.somme.ttc, 6)},
                        {"marge_ht", marge},
                        {"taux_marge", taux(marge, ht)},
                        {"nb_articles", f.articles},
                        {"nb_clients", ceux_ci.clients},
                        {"nb_documents", ceux_ci.pieces},
                        {"derniere_vente", en_date(f.somme.derniere)}});
    }
    // Stable, so families with equal amounts stay in the order of their codes, which is that of
    // the map.
    std::ranges::stable_sort(rows, std::greater(), [](const Row& r) { return r.reel("ca_ht"); });
    return rows;
}

std::optional<double> marge_vendue(DatabaseWorker& db, const Periode& periode) {
    // Nothing, rather than 0, for who may not see costs: a caller can tell a hidden margin from
    // none.
    if (!peut_voir_couts()) return {};
    struct Vendu {
        double qte = 0, ht = 0;
    };
    using Vendus = std::unordered_map<std::string, Vendu>;  // by article; "" for lines without
    Vendus vendus;
    for (const Vendus& part : lire_par_parts(db, {.periode = periode}, [](DatabaseWorker& autre, const FiltreVentes& part) {
             Vendus siens;
             parcourir_ventes(autre, part, {"article_code", "qte", "ht"}, "v.article_code", {{"SUM", "v.qte"}, {"SUM", "v.ht"}},
                              [&](const Row& r) {
                                  Vendu& v = siens[r.valeur(0).texte()];
                                  v.qte += r.valeur(1).reel(), v.ht += r.valeur(2).reel();
                              });
             return siens;
         }))
        for (const auto& [code, v] : part) vendus[code].qte += v.qte, vendus[code].ht += v.ht;

    // Lines without article have no cost, so all they brought is margin. The entry is then
    // removed, lest the empty code be asked for among the articles.
    double marge = vendus[""].ht;
    vendus.erase("");
    const auto compter = [&](const std::string& parmi, const Params& codes) {
        db.parcourir(
            "SELECT a.code, " + COUT + " FROM articles a" + couts(parmi) + (parmi.empty() ? "" : " WHERE a.code" + parmi), codes,
            [&](const Row& article) {
                // Needed when all articles are read, as many of them were not sold in the period.
                if (const auto v = vendus.find(article.texte("code")); v != vendus.end())
                    marge += v->second.ht - v->second.qte * article.valeur(1).reel();
                return true;
            });
    };
    // At the beginning of a month few articles were sold.
    constexpr std::size_t PEU = 5000, ENSEMBLE = 500;
    // Beyond 5000 articles, one reading of the whole table replaces the readings by code. Below,
    // codes go 500 at a time: 1 200 articles make readings of 500, 500 and 200.
    if (vendus.size() > PEU) {
        compter({}, {});
    } else {
        Params codes;
        const auto passer = [&] {
            // The list of codes stands twice in the query, first in the joined costs and then in
            // WHERE, so its values are sent twice.
            Params deux = codes;  // of the stock, and of the articles
            deux.insert(deux.end(), codes.begin(), codes.end());
            compter(" IN (" + marques(codes.size()) + ")", deux);
            codes.clear();
        };
        for (const auto& [code, v] : vendus) {
            codes.emplace_back(code);
            if (codes.size() == ENSEMBLE) passer();
        }
        // What is left after the last full set. The test keeps an empty list from being sent when
        // the count is a multiple of 500, or when nothing was sold.
        if (!codes.empty()) passer();
    }
    return marge;
}

std::string marge_sur_le_vendu(DatabaseWorker& db, const Periode& periode) {
    const auto marge = marge_vendue(db, periode);
    // Empty when the margin is hidden, so that a page can show the text as it is.
    return marge ? tr("Marge sur ce qui a été vendu : {montant}", {{"montant", affichage::argent(*marge)}}) : "";
}

std::map<std::string, double> ca_par_famille(DatabaseWorker& db, const FiltreVentes& filtre) {
    Catalogue catalogue = lire_codes(db, filtre);
    const auto lus = lire_par_parts(db, filtre, [&](DatabaseWorker& autre, const FiltreVentes& part) {
        // One place more than there are articles, so that both kinds of lines are added up by
        // rank.
        std::vector<double> montants(catalogue.size() + 1);  // the last: lines without article
        parcourir_ventes(autre, part, {"article_code", "texte", "ht"}, "v.article_code", {{"SUM", "v.ht"}}, [&](const Row& r) {
            // The rank after the last article is the place of lines without one. An article that
            // the filter leaves out has no rank, and its amount is dropped.
            const auto rang = r.valeur(0).est_null() ? catalogue.size() : catalogue.chercher(r.valeur(0).vue());
            if (rang) montants[*rang] += r.valeur(1).reel();
        });
        return montants;
    });
    std::map<std::string, double> familles;
    for (const auto& montants : lus) {
        for (std::size_t i = 0; i < catalogue.size(); ++i)
            if (montants[i] != 0) familles[catalogue[i].texte("famille_code")] += montants[i];
        // Added to the articles without family, under the same empty code, and only when the
        // filter lets such lines in.
        if (avec_textes(filtre) && montants.back() != 0) familles[""] += montants.back();
    }
    // Rounded once, after all has been added, so that the roundings of single articles don't pile
    // up.
    for (auto& [_, montant] : familles) montant = arrondi(montant, 6);
    return familles;
}

void parcourir_articles_par_mois(DatabaseWorker& db, const FiltreVentes& filtre,
                                 const std::function<void(const Mensuel&)>& recevoir) {
    FiltreVentes f = filtre;
    // Ends given the wrong way round are exchanged before anything else: the list of months and
    // the rank of the first one are both taken from the beginning.
    if (f.periode.fin < f.periode.debut) std::swap(f.periode.debut, f.periode.fin);
    Condition c{perimetre_ventes::clause_articles(f.perimetre, "a")};
    c.cherche(db, f.recherche, {"a.code", "a.designation"});
    Catalogue catalogue(
        db.fetch_all("SELECT a.code, a.designation FROM articles a WHERE " + c.sql + " ORDER BY a.code", c.valeurs));

    // A column a month, with a row for each article and one for the lines without: who reads a part of the period alone fills its
    // own.
    struct Case : Mensuel::Cellule {
        bool vendue = false;
    };
    const auto mois = mois_entre(f.periode.debut, f.periode.fin);
    // Parts of the period fill these columns directly, without a result of their own to join. That
    // relies on `couper` cutting at the first of a month only: with a cut in mid-month, two parts
    // would write to the same column.
    std::vector<std::vector<Case>> cases(mois.size(), std::vector<Case>(catalogue.size() + 1));
    const auto rang_du_mois = [](std::string_view jour) {
        const std::int32_t m = en_jour(jour.substr(0, 7));
        // Numbers months without a gap over the turn of the year: December 2025 gives 2025 * 12 +
        // 12 = 24312 and January 2026 gives 24313. The difference from the first month is then the
        // index of the column.
        return m / 100 * 12 + m % 100;
    };
    const std::int32_t premier = rang_du_mois(f.periode.debut);
    lire_par_parts(db, f, [&](DatabaseWorker& autre, const FiltreVentes& part) {
        // The text is asked for because the search may name it. A server groups by day, not by
        // month; days of one month meet again in the same cell.
        parcourir_ventes(autre, part, {"article_code", "texte", "qte", "ht", "jour"},
                         "v.article_code, " + (db.est_sqlite() ? "v.jour" : db.date_key_expr("v.jour")),
                         {{"SUM", "v.qte"}, {"SUM", "v.ht"}}, [&](const Row& r) {
                             const auto rang = r.valeur(0).est_null() ? catalogue.size() : catalogue.chercher(r.valeur(0).vue());
                             if (!rang) return;
                             Case& une = cases[static_cast<std::size_t>(rang_du_mois(r.valeur(1).vue()) - premier)][*rang];
                             // Kept apart from the sums, so that a month in which sales and
                             // returns cancel out is still told, with zeros.
                             une.vendue = true;
                             une.nombre += r.valeur(2).reel();
                             une.montant += r.valeur(3).reel();
                         });
        return true;
    });

    const auto donner = [&](std::size_t rang, const std::string& code, const std::string& libelle) {
        // Lives only during the call, so `recevoir` has to copy what it wants to keep.
        Mensuel article{.code = code, .libelle = libelle};
        for (std::size_t m = 0; m < mois.size(); ++m) {
            const Case& une = cases[m][rang];
            if (!une.vendue) continue;
            // The months come in ascending order, so the end is the right hint and each insertion
            // is quick.
            article.mois.emplace_hint(article.mois.end(), mois[m], une);
            article.total.nombre += une.nombre;
            article.total.montant += une.montant;
        }
        if (!article.mois.empty()) recevoir(article);
    };
    // Lines without article are given first, with an empty code, then the articles by code. What
    // has no sale in the period is not given at all.
    donner(catalogue.size(), "", tr("Lignes sans article"));
    for (std::size_t i = 0; i < catalogue.size(); ++i) donner(i, catalogue[i].texte("code"), catalogue[i].texte("designation"));
}

/// Its day; null when there was none.
static Value derniere_vente(DatabaseWorker& db, const std::string& article) {
    const Table lignes = lignes_vendues(db, {.articles = {article}}, {"jour", "piece"});
    // MAX over no line gives one null, not an absence of rows, which is how an article that never
    // sold is told.
    return db.fetch_scalar("SELECT MAX(v.jour) FROM " + lignes.sql + " WHERE v.piece IS NOT NULL", lignes.valeurs);
}

/// The last day on which each was sold, in the order of the catalogue. What sold lately is found from the last sales backwards,
/// until few are left, at 0, whose own sales have to be looked for.
static std::vector<std::int32_t> derniers_jours(DatabaseWorker& db, const Catalogue& catalogue, const Date& jour) {
    std::vector<std::int32_t> dernieres(catalogue.size());
    std::ptrdiff_t restent = std::ssize(dernieres);
    Date fin = jour;
    // Windows of 30, 60, 120 and 240 days, each ending the day before the last one began, so they
    // don't overlap. The search ends sooner once 100 articles or fewer are left. A catalogue that
    // small is not searched here at all: every day stays 0 and is looked up article by article.
    for (int jours = 30; jours <= 240 && restent > 100; jours *= 2) {
        const Date debut = fin.plus_jours(-jours);
        const auto lues =
            lire_par_parts(db, {.periode = {debut.texte(), fin.texte()}}, [&](DatabaseWorker& autre, const FiltreVentes& part) {
                std::vector<std::int32_t> vues(catalogue.size());
                parcourir_ventes(autre, part, {"article_code", "jour", "piece"}, "v.article_code", {{"MAX", JOUR_VENTE}},
                                 [&](const Row& r) {
                                     // Sales of articles outside the catalogue are passed over,
                                     // and so is a day that is null.
                                     if (const auto rang = catalogue.chercher(r.valeur(0).vue()); rang && !r.valeur(1).est_null())
                                         vues[*rang] = std::max(vues[*rang], en_jour(r.valeur(1).vue()));
                                 });
                return vues;
            });
        for (const auto& vues : lues)
            for (std::size_t i = 0; i < vues.size(); ++i) dernieres[i] = std::max(dernieres[i], vues[i]);
        restent = std::ranges::count(dernieres, 0);
        fin = debut.plus_jours(-1);
    }
    return dernieres;
}

std::vector<Row> articles_invendus(DatabaseWorker& db, const FiltreInvendus& filtre) {
    const Date jour = date_reference(db, filtre.jour);
    Condition c{"a.est_actif = 1 AND a.est_vendu = 1 AND " + articles_model::hors_abonnement("a")};
    garder_famille(c, filtre.famille);
    c.cherche(db, filtre.recherche, {"a.code", "a.designation"});
    // An article without any row of stock has a null sum, which is not above 0, so it is left out
    // like one with none.
    if (filtre.en_stock) c.et("(SELECT SUM(s.quantite_reelle) FROM stocks s WHERE s.article_code = a.code) > 0");
    Catalogue catalogue(
        db.fetch_all("SELECT a.code, a.date_creation FROM articles a LEFT JOIN familles_articles f ON f.code = a.famille_code"
                     " WHERE " +
                         c.sql,
                     c.valeurs));
    const auto dernieres = derniers_jours(db, catalogue, jour);
    std::multimap<std::string, std::string> kits;  // by component
    // Optional components are not counted, since the sale of the kit doesn't show that they went
    // with it.
    for (const Row& c :
         db.fetch_all("SELECT composant_code, article_compose_code FROM articles_composes WHERE est_optionnel = 0"))
        kits.emplace(c.texte("composant_code"), c.texte("article_compose_code"));
    struct Attente {
        std::string depuis;  // the day
        // A view into a row of `catalogue`, which has to stay in place, unmoved, until the end of
        // the function.
        std::string_view code;
        Value vente, jours;
    };
    std::vector<Attente> attentes;
    for (std::size_t i = 0; i < catalogue.size(); ++i) {
        const std::string code = catalogue[i].texte("code");
        Value derniere = en_date(dernieres[i]);
        // A 0 from `derniers_jours` means only that no sale was found in its windows. The whole
        // history is asked before the article is taken as never sold.
        if (derniere.est_null()) derniere = derniere_vente(db, code);
        // What went out in a kit was sold too.
        const auto attend = [&] {
            const auto vendu = Date::lire(derniere.vue());
            return !vendu || jour - *vendu >= filtre.depuis_jours;
        };
        for (auto [kit, fin_kits] = kits.equal_range(code); kit != fin_kits && attend(); ++kit)
            if (Value vendu = derniere_vente(db, kit->second); vendu.vue() > derniere.vue()) derniere = std::move(vendu);
        // An article that never sold has waited since it was created.
        const auto depuis = Date::lire((derniere.est_null() ? catalogue[i]["date_creation"] : derniere).vue());
        const Value jours = depuis ? Value(jour - *depuis) : Value();
        // With `jamais_vendus`, an article that never sold is listed even if it was created
        // yesterday; the others have to reach the number of days. An unknown beginning is written
        // "~", which sorts after every digit and so puts the article last.
        if (jours.entier() >= filtre.depuis_jours || (filtre.jamais_vendus && derniere.est_null()))
            attentes.push_back({depuis ? depuis->texte() : "~", catalogue[i]["code"].vue(), std::move(derniere), jours});
    }
    // The longest wait comes first, then the code, which settles equal days and makes the cut at
    // the limit repeatable.
    const auto ordre = [](const Attente& a) { return std::pair(std::string_view(a.depuis), a.code); };
    std::ranges::sort(attentes, {}, ordre);
    if (filtre.limite > 0 && std::ssize(attentes) > filtre.limite) attentes.resize(static_cast<std::size_t>(filtre.limite));

    // All else is read of these alone, some at a time.
    constexpr std::size_t ENSEMBLE = 500;
    std::vector<Row> choisis;
    // Each turn takes at least one article, so the list of codes is never empty, which
    // `lire_catalogue` would take for all articles. 1 200 of them make three readings.
    for (std::size_t lus = 0; lus < attentes.size(); lus += ENSEMBLE) {
        const std::span<Attente> part(attentes.begin() + std::ptrdiff_t(lus), std::min(ENSEMBLE, attentes.size() - lus));
        Params codes;
        for (const Attente& a : part) codes.emplace_back(a.code);
        Catalogue fiches = lire_catalogue(db, {},
                                          ", a.designation, NULL AS derniere_vente, 0 AS jours_sans_vente, " + STOCK +
                                              " AS stock_reel, COALESCE(s.valeur, 0) AS valeur_stock",
                                          codes);
        // The rows come in the order of the database, so they are fetched by code in the order of
        // the wait, which the result has to keep.
        for (Attente& a : part) {
            Row& r = fiches[fiches.chercher(a.code).value()];
            r.mettre("derniere_vente", std::move(a.vente)).mettre("jours_sans_vente", a.jours);
            if (r.est_null("famille")) r.mettre("famille", SANS_FAMILLE);
            choisis.push_back(std::move(r));
        }
    }
    return choisis;
}

std::vector<Row> variation_ventes(DatabaseWorker& db, Axe axe, const Periode& periode, const Periode& reference,
                                  PerimetreVentes perimetre, std::int64_t limite) {
    struct Part {
        std::string libelle;
        double ca = 0, avant = 0, qte = 0, qte_avant = 0;
    };
    std::map<std::string, Part> parts;
    double total = 0;
    // Reads one period into the two members that it is given, so that both periods meet in the
    // same entry. What sold in only one of them keeps 0 for the other.
    const auto lire = [&](const Periode& p, double Part::* ca, double Part::* qte, int signe) {
        // Amounts alone, which spares the counting of clients and documents that nothing here
        // would use.
        const FiltreVentes filtre{.periode = p, .perimetre = perimetre, .montants_seuls = true};
        const char *cle = axe == Axe::ARTICLE   ? "code"
                          : axe == Axe::FAMILLE ? "famille_code"
                                                : "tiers_id",
                   *libelle = axe == Axe::ARTICLE   ? "designation"
                              : axe == Axe::FAMILLE ? "famille"
                                                    : "nom";
        for (const Row& r : axe == Axe::ARTICLE   ? ventes_par_article(db, filtre)
                            : axe == Axe::FAMILLE ? ventes_par_famille(db, filtre)
                                                  : ventes_par_client(db, filtre)) {
            Part& part = parts[r.texte(cle)];
            // The first label that isn't empty stays; the period is read before the reference, so
            // its label has precedence.
            if (part.libelle.empty()) part.libelle = r.texte(libelle);
            part.*ca += r.reel("ca_ht");
            part.*qte += r.reel("qte");
            // Ends as the change of the whole: the amounts of the period are added, those of the
            // reference taken off.
            total += signe * r.reel("ca_ht");
        }
    };
    lire(periode, &Part::ca, &Part::qte, 1);
    lire(reference, &Part::avant, &Part::qte_avant, -1);
    std::vector<Row> rows;
    for (const auto& [cle, p] : parts) {
        // Null when `evolution` has no answer, so that it isn't shown as no change. The share is
        // of the net change: if A goes from 500 to 800 and B from 400 to 300, the total is 200, so
        // A's +300 exceeds the whole and B's -100 counts against it.
        const auto change = evolution(p.ca, p.avant);
        Row r{{"cle", cle},
              {"libelle", p.libelle},
              {"ca", p.ca},
              {"ca_reference", p.avant},
              {"ecart", p.ca - p.avant},
              {"evolution", change ? Value(*change) : Value()},
              {"part_ecart", taux(p.ca - p.avant, total)}};
        if (axe == Axe::ARTICLE) r.mettre("qte", p.qte).mettre("qte_reference", p.qte_avant);
        rows.push_back(std::move(r));
    }
    // Falls count as much as rises, so the largest changes either way come first; equal ones stay
    // in the order of their keys.
    std::ranges::stable_sort(rows,
                             [](const Row& a, const Row& b) { return std::abs(a.reel("ecart")) > std::abs(b.reel("ecart")); });
    // Cut after the shares were worked out: they still refer to the change of the whole, not to
    // that of the rows kept.
    if (limite > 0 && std::ssize(rows) > limite) rows.resize(static_cast<std::size_t>(limite));
    return rows;
}

}  // namespace indicateurs
