// What `base_model.h` says of searches: the words that people type become conditions, and pages of rows.

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/base_model.h"
#include "db/lecteurs.h"
#include "db/query_builder.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace modeles {

namespace {

/// Rows that are chosen: " WHERE …" after the name of their table, and what may stand before it.
struct Requete {
    std::string sql;
    Params params;
    std::string avant = {};

    std::string depuis(const std::string& table) const { return " FROM " + avant + table + sql; }
    /// Only those whose `id` these SELECT give are looked at, whatever an engine believes of the conditions.
    void parmi(const DatabaseWorker& db, const std::string& cles, const Params& valeurs) {
        avant = "(" + cles + ") parmi " + (db.est_mysql() ? "STRAIGHT_JOIN " : "LEFT JOIN ");
        sql.insert(0, " ON id = cle_parmi");
        params.insert(params.begin(), valeurs.begin(), valeurs.end());
    }
};

bool est_montant(const ModelDef& def, const std::string& nom) {
    const auto* colonne = def.colonne(nom);
    return colonne && colonne->sorte == Sorte::NOMBRE;
}

/// The searched columns of texts, those of the table itself first, then by the column that names another table.
std::vector<std::pair<const ColonneDef*, std::vector<std::string>>> cherchees(const ModelDef& def) {
    std::vector<std::pair<const ColonneDef*, std::vector<std::string>>> groupes;
    for (const std::string& cherche : def.cherche) {
        if (est_montant(def, cherche)) continue;
        const auto point = cherche.find('.');
        const ColonneDef* reference = point == cherche.npos ? nullptr : &def.declaree(cherche.substr(0, point));
        auto groupe = std::find_if(groupes.begin(), groupes.end(), [&](const auto& g) { return g.first == reference; });
        if (groupe == groupes.end()) groupe = groupes.insert(reference ? groupes.end() : groupes.begin(), {reference, {}});
        groupe->second.push_back(reference ? cherche.substr(point + 1) : cherche);
    }
    return groupes;
}

/// "12 500" is one: an amount as people write it.
std::vector<std::string> en_mots(std::string_view texte) {
    const auto chiffre = [&](std::size_t i) { return i < texte.size() && texte[i] >= '0' && texte[i] <= '9'; };
    const auto milliers_apres = [&](std::size_t i) {
        return i > 0 && chiffre(i - 1) && chiffre(i + 1) && chiffre(i + 2) && chiffre(i + 3) && !chiffre(i + 4);
    };
    std::vector<std::string> mots;
    for (texte = rogner(texte); !texte.empty(); texte = rogner(texte)) {
        std::size_t fin = 0;
        while (fin < texte.size() && (!longueur_blanc(texte.substr(fin)) || milliers_apres(fin))) ++fin;
        mots.emplace_back(texte.substr(0, fin));
        texte.remove_prefix(fin);
    }
    return mots;
}

/// What is searched: the words of a text as it was typed, or some that are given.
struct Termes {
    std::vector<std::string> mots;
    Jokers jokers;

    explicit Termes(const Recherche& r)
        : mots(r.texte.empty() ? r.mots : en_mots(r.texte)),
          jokers(r.texte.empty() ? Jokers::ECHAPPES : Jokers::ACTIFS) {}
};

/// The values that people read under a name that holds the word, in the searched columns of the table itself.
std::vector<std::pair<std::string, Value>> nommees(const ModelDef& def, const std::string& mot) {
    std::vector<std::pair<std::string, Value>> nommees;
    for (const auto& nom : def.cherche)
        if (const auto* colonne = def.colonne(nom); colonne && colonne->entrees())
            for (const auto& [valeur, libelle] : *colonne->entrees())
                if (plier(tr_libelle(libelle)).find(plier(mot)) != std::string::npos) nommees.emplace_back(nom, valeur);
    return nommees;
}

/// The amounts that the word writes: "12 500" finds those that are shown so, whatever their cents. Numbers of documents
/// begin with zeros.
std::vector<std::string> montants(const ModelDef& def, const std::string& mot, Params& params) {
    std::vector<std::string> ou;
    const auto cherche = mot.starts_with('0') ? std::nullopt : lire_saisie(mot);
    if (!cherche || *cherche <= 0) return ou;
    const bool entier = *cherche == std::floor(*cherche);
    for (const auto& nom : def.cherche) {
        if (!est_montant(def, nom)) continue;
        ou.push_back("(" + nom + " >= ? AND " + nom + " < ?)");
        params.emplace_back(*cherche - (entier ? 0.5 : 0.005));
        params.emplace_back(*cherche + (entier ? 1 : 0.005));
    }
    return ou;
}

/// The column of another table that a reference holds.
std::string cle_de(const ColonneDef& reference) {
    return reference.sorte == Sorte::CLE ? "id" : reference.vers->cle_metier();
}

/// The rows whose searched columns hold the word.
std::string contient(DatabaseWorker& db, const ModelDef& def, const std::string& mot, Jokers jokers, Params& params,
                     bool par_index) {
    std::vector<std::string> ou;
    for (const auto& [reference, colonnes] : cherchees(def)) {
        if (reference) {
            // "+": no index of the column.
            ou.push_back((par_index ? "" : "+") + reference->nom + " IN (SELECT " + cle_de(*reference) + " FROM " +
                         reference->vers->table + " WHERE " +
                         db.contient_expr(reference->vers->table, colonnes, {mot}, params, {}, jokers) + ")");
        } else if (par_index) {
            ou.push_back(db.contient_expr(def.table, colonnes, {mot}, params, {}, jokers));
        } else {
            for (const auto& colonne : colonnes) ou.push_back(db.mot_expr(colonne, mot, params, jokers));
        }
    }
    for (auto& [nom, valeur] : nommees(def, mot)) {
        ou.push_back(nom + " = ?");
        params.push_back(std::move(valeur));
    }
    if (const auto egaux = montants(def, mot, params); !egaux.empty()) {
        const std::string egal = joindre(egaux, " OR ");
        // In the list of keys that the index of texts gives: beside it, every row would be read.
        if (const std::string trouvees = db.cles_par_index(def.table); par_index && ou == std::vector{"id IN (" + trouvees + ")"})
            ou.front() = "id IN (" + trouvees + " UNION ALL SELECT id FROM " + def.table + " WHERE " + egal + ")";
        else
            ou.push_back(egal);
    }
    return "(" + joindre(ou, " OR ") + ")";
}

/// The rows that hold them all. Without `par_index`, each row is read in the order of the list.
std::string contient(DatabaseWorker& db, const ModelDef& def, const Termes& termes, Params& params, bool par_index) {
    const auto groupes = cherchees(def);
    const bool simples = std::ranges::all_of(termes.mots, [&](const auto& mot) {
        Params perdus;
        return nommees(def, mot).empty() && montants(def, mot, perdus).empty();
    });
    if (par_index && simples && groupes.size() == 1 && !groupes.front().first)
        return db.contient_expr(def.table, groupes.front().second, termes.mots, params, {}, termes.jokers);
    // Several words that one article holds together mean that article, not the lines of a document whose number has one of them.
    if (termes.mots.size() > 1)
        for (const auto& [reference, colonnes] : groupes) {
            if (!reference || colonnes.size() < 2) continue;
            Params siens;
            const std::string nommes = " FROM " + reference->vers->table + " WHERE " +
                                       db.contient_expr(reference->vers->table, colonnes, termes.mots, siens, {}, termes.jokers);
            if (!db.fetch_one("SELECT 1" + nommes, siens)) continue;
            params.insert(params.end(), siens.begin(), siens.end());
            return (par_index ? "" : "+") + reference->nom + " IN (SELECT " + cle_de(*reference) + nommes + ")";
        }
    std::vector<std::string> et;
    for (const auto& mot : termes.mots) et.push_back(contient(db, def, mot, termes.jokers, params, par_index));
    return joindre(et, " AND ");
}

Requete selection(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, bool par_index = true);

/// The document whose whole number is looked for, if the search has it, or what is numbered likewise. A server would read every
/// other to find who else bears that number somewhere.
std::optional<Requete> par_numero(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const Termes& termes) {
    constexpr std::size_t ENTIER = 6;  // shorter ones begin others
    if (db.est_sqlite() || def.code != "numero" || termes.mots.size() != 1 || termes.mots.front().size() < ENTIER ||
        !std::ranges::count(def.cherche, def.code))
        return {};
    Recherche numero = recherche;
    numero.texte.clear();
    numero.mots.clear();
    numero.et("numero IN (?, ?)", {termes.mots.front(), majuscules(termes.mots.front())});
    auto choisies = selection(db, def, numero);
    if (!db.fetch_one("SELECT 1" + choisies.depuis(def.table), choisies.params)) return {};
    return choisies;
}

/// On a server: words are looked for in the table that holds the texts of this one, and the few rows that may have them are read.
void passer_par_les_textes(DatabaseWorker& db, const ModelDef& def, const Termes& termes, Requete& choisies) {
    const std::string textes = db.textes_reunis(def.table);
    if (textes.empty()) return;
    std::vector<std::string> mots;
    Params params, montant;
    for (const auto& mot : termes.mots) {
        if (!nommees(def, mot).empty()) return;
        if (montants(def, mot, montant).empty()) mots.push_back(mot);
    }
    // A number may be an amount instead. Beside words it is left to the rows that have these.
    std::string ou_montant;
    montant.clear();
    if (mots.empty()) {
        mots.push_back(termes.mots.front());
        ou_montant = " UNION SELECT id FROM " + def.table + " WHERE " + joindre(montants(def, mots.front(), montant), " OR ");
    }
    const auto contiennent = db.contient_expr(textes, {"textes"}, mots, params, {}, termes.jokers);
    params.insert(params.end(), montant.begin(), montant.end());
    choisies.parmi(db, "SELECT id AS cle_parmi FROM " + textes + " WHERE " + contiennent + ou_montant, params);
}

/// " WHERE …", empty when every row is chosen. On a server `par_index` finds words among the texts of the table first.
Requete selection(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, bool par_index) {
    std::vector<std::string> conditions;
    Params params;
    const Termes termes(recherche);
    if (auto choisie = par_numero(db, def, recherche, termes)) return *choisie;
    if (!termes.mots.empty() && !def.cherche.empty()) conditions.push_back(contient(db, def, termes, params, par_index));
    for (auto [nom, valeur] : recherche.criteres) {
        const auto& colonne = nom == def.pk ? def.pk : def.declaree(nom).nom;
        conditions.push_back(colonne + (valeur.est_null() ? " IS NULL" : " = ?"));
        if (!valeur.est_null()) params.push_back(valeur);
    }
    if (!recherche.condition.empty()) {
        conditions.push_back("(" + recherche.condition + ")");
        params.insert(params.end(), recherche.valeurs.begin(), recherche.valeurs.end());
    }
    Requete choisies{conditions.empty() ? "" : " WHERE " + joindre(conditions, " AND "), std::move(params)};
    if (par_index && !termes.mots.empty()) passer_par_les_textes(db, def, termes, choisies);
    return choisies;
}

/// Names are sorted as people do; codes, states and dates, which are short, as they are stored.
std::string a_trier(DatabaseWorker& db, const ModelDef& def, const std::string& nom) {
    const auto* colonne = def.colonne(nom);
    const bool est_nom = colonne && colonne->sorte == Sorte::TEXTE && !colonne->entrees() &&
                         (nom == def.libelle || !colonne->largeur || colonne->largeur > 60);
    return est_nom ? db.ordre_expr(def.table, nom) : nom;
}

/// Whether an index gives the rows of a search in its order: nothing stands in it before that column but what all of them share.
/// For SQLite.
bool se_lit_dans_l_ordre(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    Params valeurs = {def.table, recherche.tri, a_trier(db, def, recherche.tri) == recherche.tri ? "BINARY" : "humain"};
    std::string communes = "''";
    for (const auto& [nom, _] : recherche.criteres) {
        communes += ", ?";
        valeurs.emplace_back(nom);
    }
    return !db.fetch_scalar(
                  "SELECT 1 FROM pragma_index_list(?) i JOIN pragma_index_xinfo(i.name) c"
                  " WHERE i.partial = 0 AND c.name = ? AND c.coll = ? AND NOT EXISTS"
                  " (SELECT 1 FROM pragma_index_xinfo(i.name) a WHERE a.seqno < c.seqno AND a.name NOT IN (" +
                      communes + "))",
                  valeurs)
                .est_null();
}

struct Cles {
    std::int64_t nombre = 0;
    std::string liste;  // "[3,17]", for `json_each`
};
/// The first keys that this SELECT of `cle` gives. The engine writes them down: a row each would cost as much as finding them.
Cles lire_cles(DatabaseWorker& db, const std::string& cle, const std::string& choisies, const Params& params,
               std::int64_t limite) {
    const auto lues = db.fetch_one("SELECT COUNT(*) AS nombre, json_group_array(" + cle + ") AS liste FROM (" + choisies +
                                       " LIMIT " + std::to_string(limite) + ")",
                                   params);
    return {lues->entier("nombre"), lues->texte("liste")};
}

/// The same for one page. Few rows are sorted once an index of texts has found them; many are met soon in the order of
/// the list, whose index, if there is one, then serves instead.
Requete selection_de_page(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    auto choisies = selection(db, def, recherche);
    if (def.pk != "id" || !db.passe_par_un_index(choisies.sql)) return choisies;
    const std::string des_cles = db.cles_par_index(def.table), debut = " WHERE id IN (";
    bool courant = false;
    // Where that index alone decides, it is asked once.
    const bool seul = choisies.sql.starts_with(debut + des_cles + ")");
    if (seul) {
        auto trouvees = lire_cles(db, "rowid", des_cles, {choisies.params.front()}, 5 * db.BEAUCOUP);
        courant = trouvees.nombre == 5 * db.BEAUCOUP;
        if (!courant) {
            choisies.sql.replace(debut.size(), des_cles.size(), "SELECT value FROM json_each(?)");
            choisies.params.front() = std::move(trouvees.liste);
        }
    } else if (const auto propres = cherchees(def).front(); !propres.first) {
        const Termes termes(recherche);
        courant = db.est_courant(def.table, propres.second, termes.mots, termes.jokers);
    }
    if (!courant) {
        auto trouvees = lire_cles(db, "id", "SELECT id FROM " + def.table + choisies.sql, choisies.params, db.BEAUCOUP);
        if (trouvees.nombre < db.BEAUCOUP) return {debut + "SELECT value FROM json_each(?))", {std::move(trouvees.liste)}};
    }
    if (!recherche.tri.empty() && !se_lit_dans_l_ordre(db, def, recherche)) return choisies;
    if (courant || !seul) return selection(db, def, recherche, false);
    // "+": read in the order of the list, each row is looked for among those found.
    choisies.sql.insert(debut.find("id"), "+");
    return choisies;
}

/// No two rows are equal in the order of this column: nothing need decide after it. Firebird reads an index for no more.
bool est_unique(DatabaseWorker& db, const ModelDef& def, const std::string& nom) {
    const auto* colonne = def.colonne(nom);
    return nom == def.pk ||
           (colonne && a_trier(db, def, nom) == nom && std::ranges::any_of(colonne->regles, [](const Regle& regle) {
                return regle.genre == Regle::UNIQUE && regle.colonne.empty();
            }));
}

std::string ordre(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    if (recherche.tri.empty() && !def.tri.empty()) {
        auto colonnes = decouper(def.tri, ", ");
        const bool decide = est_unique(db, def, decouper(colonnes.back(), " ").front());
        for (auto& colonne : colonnes) colonne = a_trier(db, def, colonne);
        return " ORDER BY " + joindre(colonnes, ", ") +
               (decide ? "" : ", " + def.pk + (def.tri.ends_with(" DESC") ? " DESC" : ""));
    }
    const auto& nom = recherche.tri.empty() ? def.libelle : recherche.tri;
    const std::string sens = recherche.decroissant ? " DESC" : "";
    if (nom.empty() || nom == def.pk) return " ORDER BY " + def.pk + sens;
    return " ORDER BY " + a_trier(db, def, def.declaree(nom).nom) + sens + (est_unique(db, def, nom) ? "" : ", " + def.pk + sens);
}

/// What lists read: the table, dressed with its labels where it has a view.
const std::string& source(const ModelDef& def) {
    return def.vue.empty() ? def.table : def.vue;
}

}  // namespace

Recherche& Recherche::et(std::string_view autre, const Params& ses_valeurs) {
    condition = (condition.empty() ? "(" : "(" + condition + ") AND (") + std::string(autre) + ")";
    valeurs.insert(valeurs.end(), ses_valeurs.begin(), ses_valeurs.end());
    return *this;
}

/// The columns that lists read of `t`: all of them, or what the table itself holds.
static std::string colonnes_lues(const ModelDef& def, const Recherche& recherche) {
    if (!recherche.sans_calculees || std::ranges::none_of(def.colonnes, &ColonneDef::calculee)) return "t.*";
    std::string lues = "t.id";  // of the record behind the row
    for (const ColonneDef& c : def.colonnes)
        if (!c.calculee && c.nom != "id") lues += ", t." + c.nom;
    return lues;
}

static std::vector<Row> lire_page(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const Requete& choisies,
                                  const std::string& tri, const Page& page) {
    // The keys of the page first: sorting and skipping a million rows then carries none of them.
    const auto cles = db.avec_page("SELECT " + def.pk + " AS cle_page" + choisies.depuis(def.table) + tri, page);
    // Firebird would else compute the whole view, and look for the keys in it; SQLite does so with LEFT.
    return db.fetch_all("SELECT " + colonnes_lues(def, recherche) + " FROM (" + cles + ") p " +
                            (db.est_firebird() ? "LEFT " : "") + "JOIN " + source(def) + " t ON t." + def.pk + " = p.cle_page" +
                            tri,
                        choisies.params);
}

/// The page of a search whose words many rows hold, on a server that need not look for them all: the latest rows fill it, or, in
/// another order than that of the days, the first ones of the list soon do. Nothing when they don't.
static std::optional<std::vector<Row>> lire_page_courante(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche,
                                                          const Requete& toutes, const std::string& tri, const Page& page) {
    auto choisies = selection(db, def, recherche, false);
    const std::string premiere = decouper(tri.substr(std::string_view(" ORDER BY ").size()), ",").front();
    if (!premiere.starts_with("date_") || !premiere.ends_with(" DESC")) {
        if (db.fetch_all("SELECT 1" + toutes.depuis(def.table), toutes.params, {1, db.BEAUCOUP}).empty()) return {};
        return lire_page(db, def, recherche, choisies, tri, page);
    }
    const std::string jour = premiere.substr(0, premiere.find(' '));
    Recherche liste{.criteres = recherche.criteres};
    const auto toute_la_liste = selection(db, def, liste);
    const auto borne = db.fetch_all("SELECT " + jour + toute_la_liste.depuis(def.table) + tri, toute_la_liste.params,
                                    {1, std::min<std::int64_t>(200 * *page.limit, 20'000)});
    if (borne.empty()) return lire_page(db, def, recherche, choisies, tri, page);  // it is short
    const std::string depuis_ce_jour = jour + " >= ?";
    const Params ce_jour = {borne.front().valeur(0)};
    if (db.est_firebird()) {
        choisies = selection(db, def, Recherche(recherche).et(depuis_ce_jour, ce_jour), false);
    } else {  // in the order of the list, MySQL would not stop at that day
        const auto dernieres = selection(db, def, liste.et(depuis_ce_jour, ce_jour));
        choisies.parmi(db, "SELECT id AS cle_parmi" + dernieres.depuis(def.table), dernieres.params);
    }
    auto lignes = lire_page(db, def, recherche, choisies, tri, page);
    return std::ssize(lignes) == page.limit ? std::optional(std::move(lignes)) : std::nullopt;
}

std::vector<Row> search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const Page& page) {
    const auto choisies = selection_de_page(db, def, recherche);
    const auto tri = ordre(db, def, recherche);
    if (!choisies.avant.empty() && page.limit)
        if (auto lignes = lire_page_courante(db, def, recherche, choisies, tri, page)) return std::move(*lignes);
    return lire_page(db, def, recherche, choisies, tri, page);
}

void calculer_colonnes(DatabaseWorker& db, const ModelDef& def, std::vector<Row>& lignes) {
    std::string lues = def.pk;
    Params cles;
    for (const ColonneDef& c : def.colonnes)
        if (c.calculee) lues += ", " + c.nom;
    if (lues == def.pk) return;
    std::map<std::string, Row*> par_cle;
    for (Row& ligne : lignes)
        if (par_cle.emplace(ligne.texte(def.pk), &ligne).second) cles.push_back(ligne[def.pk]);
    if (cles.empty()) return;
    for (const Row& calculee : db.table(def.table).select(lues).where_in(def.pk, cles).get())
        if (const auto ligne = par_cle.find(calculee.texte(def.pk)); ligne != par_cle.end()) ligne->second->mettre(calculee);
}

std::optional<std::int64_t> place(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const std::string& colonne,
                                  const Value& valeur) {
    auto choisies = selection_de_page(db, def, recherche);
    choisies.params.push_back(valeur);
    const Value rang =
        db.fetch_scalar("SELECT rang FROM (SELECT " + colonne + " AS cle_rang, ROW_NUMBER() OVER (" + ordre(db, def, recherche) +
                            ") AS rang" + choisies.depuis(def.table) + ") r WHERE cle_rang = ?",
                        choisies.params);
    return rang.est_null() ? std::nullopt : std::optional(rang.entier() - 1);
}

/// All rows of a large list, each of which has its day, cut by these: where an index has them behind what the rows share.
static std::vector<Recherche> en_tranches(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    constexpr int PARTS = 6;
    constexpr std::int64_t LONGUE = 50'000;
    std::vector<Recherche> tranches = {recherche};
    Recherche par_jour = recherche;
    par_jour.tri = decouper(def.tri, " ").front();
    const std::string& jour = par_jour.tri;
    if (!db.est_sqlite() || !def.grande || !jour.starts_with("date_") || !recherche.condition.empty() ||
        !Termes(recherche).mots.empty() || db.table(def.table).count() < LONGUE || !se_lit_dans_l_ordre(db, def, par_jour))
        return tranches;
    const auto borne = [&](const std::string& laquelle) {
        return Date::lire(calculer(db, def, recherche, laquelle + "(" + jour + ") AS jour").front().texte("jour"));
    };
    const auto debut = borne("MIN"), fin = borne("MAX");
    if (!debut || !fin) return tranches;
    for (int i = 1; i < PARTS; ++i) {
        const std::string limite = debut->plus_jours((*fin - *debut) * i / PARTS).texte();
        tranches.back().et(jour + " < ?", {limite});
        tranches.push_back(recherche);
        tranches.back().et(jour + " >= ?", {limite});
    }
    return tranches;
}

std::int64_t count_search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    const auto tranches = en_tranches(db, def, recherche);
    std::vector<std::int64_t> nombres(tranches.size());
    std::vector<std::function<void(DatabaseWorker&)>> parts;
    for (std::size_t i = 0; i < tranches.size(); ++i)
        parts.emplace_back([&, i](DatabaseWorker& autre) {
            nombres[i] = calculer(autre, def, tranches[i], "COUNT(*) AS nombre").front().entier("nombre");
        });
    lecteurs::repartir(db, parts);
    return std::accumulate(nombres.begin(), nombres.end(), std::int64_t{0});
}

void parcourir(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche,
               const std::function<bool(const Row&)>& fonction) {
    const auto choisies = selection(db, def, recherche);
    // Under the name of the table, by which conditions may call its columns.
    db.parcourir("SELECT " + def.table + ".*" + choisies.depuis(source(def) + " " + def.table) + ordre(db, def, recherche),
                 choisies.params, fonction);
}

std::vector<Row> calculer(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, std::string_view champs,
                          std::string_view groupe) {
    const auto choisies = selection(db, def, recherche);
    return db.fetch_all(
        "SELECT " + std::string(champs) + choisies.depuis(def.table) + (groupe.empty() ? "" : " GROUP BY " + std::string(groupe)),
        choisies.params);
}

}  // namespace modeles
