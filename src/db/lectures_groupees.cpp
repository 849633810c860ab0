#include "db/lectures_groupees.h"

#include "base/textes.h"

#include <algorithm>
#include <set>
#include <unordered_map>

namespace {

/// What changes by the hand of somebody who sets the company up, not by sales. With what their columns name: who renames a
/// category changes its clients.
const std::set<std::string, std::less<>> REGLAGES = {
    "articles",
    "articles_composes",
    "caisses",
    "categories_comptables",
    "categories_tiers",
    "clients",
    "conditionnements",
    "conditionnements_articles",
    "conditions_reglement",
    "departements",
    "depots",
    "droits_depots_utilisateurs",
    "emplacements_depot",
    "employes",
    "familles_articles",
    "fournisseurs",
    "modes_paiement",
    "options_logiciel",
    "parametres_societe",
    "postes",
    "promotions",
    "promotions_articles",
    "promotions_familles",
    "remises_clients_articles",
    "remises_clients_familles",
    "schema_version",
    "statuts_documents",
    "tarifs",
    "tarifs_articles",
    "tarifs_clients",
    "taxes_articles",
    "taxes_familles",
    "types_documents",
    "types_tarifs",
    "types_taxes",
    "unites_mesure",
    "utilisateurs",
};

/// What no trigger writes: a row that is added to another table changes nothing here.
const std::set<std::string, std::less<>> SANS_SUITE = {
    "affectations_reglements",
    "entetes_documents",
    "reglements",
    "sessions_caisse",
};

bool est_mot(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.' || c == '$';
}

/// A statement as its words and marks, with the depth of their parentheses. Texts between quotes are one word.
struct Mot {
    std::string_view texte;
    std::size_t place;
    int profondeur;

    bool est(std::string_view autre) const { return egal_sans_casse(texte, autre); }
};
std::vector<Mot> mots(std::string_view sql) {
    std::vector<Mot> mots;
    int profondeur = 0;
    for (std::size_t i = 0; i < sql.size();) {
        std::size_t fin = i + 1;
        if (sql[i] == ' ' || sql[i] == '\n') {
            ++i;
            continue;
        }
        if (sql[i] == '\'') {
            fin = std::min(sql.find('\'', i + 1), sql.size() - 1) + 1;
        } else if (est_mot(sql[i])) {
            while (fin < sql.size() && est_mot(sql[fin])) ++fin;
        } else if (sql[i] == '(') {
            ++profondeur;
        } else if (sql[i] == ')') {
            --profondeur;
        }
        mots.push_back({sql.substr(i, fin - i), i, profondeur});
        i = fin;
    }
    return mots;
}

/// A query that can be asked about several keys at once.
struct Modele {
    bool lit = false;       // and hands out no number
    bool reglages = false;  // reads nothing else
    bool durable = false;   // and means the same tomorrow
    std::vector<std::string> tables = {};
    std::size_t limite = 0;           // of its rows, 0 for none; its text then ends at `fin`
    std::size_t fin = 0, depuis = 0;  // where " FROM" stands
    bool etoile = false, simple = false;
    /// "SELECT a, b FROM t WHERE c = ?": the whole row serves such questions, whatever they ask of it.
    std::string table = {}, critere = {};
    std::vector<std::string> voulues = {};  // none for all
    /// The column that each parameter is compared with, empty where it may not be a list; and the place of its "= ?".
    std::vector<std::pair<std::string, std::size_t>> colonnes;
    /// What it was answered, by its text and values, until something is written that may change it.
    std::unordered_map<std::string, std::vector<Row>> lectures = {};
};

/// Columns of one row of settings, by one of its columns.
void reconnaitre_une_fiche(Modele& m, const std::vector<Mot>& tous) {
    std::size_t i = 1;
    std::vector<std::string> voulues;
    for (; tous[i].texte != "*"; i += 2) {
        if (i + 2 >= tous.size() || !est_mot(tous[i].texte.front()) ||
            std::isdigit(static_cast<unsigned char>(tous[i].texte.front())))
            return;
        voulues.push_back(minuscules(tous[i].texte));
        if (tous[i + 1].texte != ",") break;
    }
    ++i;
    if (tous.size() < i + 6 || !tous[i].est("FROM") || !tous[i + 2].est("WHERE") || tous[i + 4].texte != "=" ||
        tous[i + 5].texte != "?" || (tous.size() > i + 6 && !tous[i + 6].est("LIMIT") && !tous[i + 6].est("ROWS")))
        return;
    m.table = minuscules(tous[i + 1].texte);
    m.critere = minuscules(tous[i + 3].texte);
    m.voulues = std::move(voulues);
}

bool lit_l_horloge(std::string_view sql) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"LOCALTIMESTAMP", "CURRENT_DATE", "CURDATE()", "NOW()", "('now'"},
        [&](std::string_view mot) { return sql.find(mot) != sql.npos; });
}

Modele analyser(std::string_view sql) {
    Modele m;
    m.fin = sql.size();
    const auto tous = mots(sql);
    if (tous.size() < 4 || !tous.front().est("SELECT")) return m;
    m.reglages = m.simple = true;
    bool liste = true;  // still among what is selected
    bool verrouille = false;
    for (std::size_t i = 1; i < tous.size(); ++i) {
        const Mot& mot = tous[i];
        const bool dehors = mot.profondeur == 0;
        if (mot.est("FROM") || mot.est("JOIN")) {
            if (dehors && liste) {
                m.depuis = mot.place;
                m.etoile = i == 2 && tous[1].texte == "*";
                liste = false;
            }
            if (i + 1 < tous.size() && tous[i + 1].texte != "(") m.tables.push_back(minuscules(tous[i + 1].texte));
            for (std::size_t j = i + 2; j < tous.size() && j < i + 5; ++j)  // FROM a, b
                if (tous[j].texte == "," && tous[j].profondeur == mot.profondeur && mot.est("FROM"))
                    m.tables.emplace_back();  // not looked for
                else if (!est_mot(tous[j].texte.front()))
                    break;
        } else if (dehors && (mot.est("LIMIT") || mot.est("ROWS"))) {
            const bool un = i + 1 < tous.size() && tous[i + 1].texte == "1";
            const bool finit = mot.est("LIMIT") ? i + 2 == tous.size() : i + 4 == tous.size() && tous.back().texte == "1";
            if (un && finit) {
                m.limite = 1;
                m.fin = mot.place;
            } else {
                m.simple = false;
            }
            break;
        } else if (dehors &&
                   (mot.est("GROUP") || mot.est("UNION") || mot.est("OR") || mot.est("DISTINCT") || mot.est("HAVING"))) {
            m.simple = false;
        } else if (dehors && liste &&
                   (mot.est("COUNT") || mot.est("SUM") || mot.est("MAX") || mot.est("MIN") || mot.est("AVG"))) {
            m.simple = false;
        } else if (mot.est("UPDATE") || mot.est("LOCK")) {  // FOR UPDATE
            m.simple = m.reglages = false, verrouille = true;
        } else if (mot.texte == "?") {
            const bool egal = !liste && dehors && tous[i - 1].texte == "=" && est_mot(tous[i - 2].texte.front()) &&
                              !std::isdigit(static_cast<unsigned char>(tous[i - 2].texte.front()));
            m.colonnes.emplace_back(egal ? std::string(tous[i - 2].texte) : "", tous[i - 1].place);
        }
    }
    m.simple = m.simple && !liste;
    m.reglages = m.reglages && std::ranges::all_of(m.tables, [](const auto& table) { return REGLAGES.contains(table); });
    // The moment is one for the whole operation; what counts or hands out numbers is asked each time.
    const bool horloge = lit_l_horloge(sql);
    if (liste || sql.find("RDB$DATABASE") != sql.npos) m.reglages = horloge;
    m.durable = m.reglages && !horloge;
    m.lit = !liste && !verrouille && sql.find("RDB$") == sql.npos && sql.find("information_schema") == sql.npos;
    if (m.reglages && m.simple && m.colonnes.size() == 1) reconnaitre_une_fiche(m, tous);
    return m;
}

std::string nom_de(const Value& cle) {
    return (cle.est_texte() ? "t" : "n") + cle.texte();
}

std::string cle_de(std::string_view sql, const Params& params) {
    std::string cle(sql);
    for (const Value& v : params) cle.append(1, '\0').append(v.est_null() ? "n" : v.est_texte() ? "t" : "x").append(v.texte());
    return cle;
}

}  // namespace

class LecturesGroupees::Memoire {
public:
    explicit Memoire(const DatabaseWorker& db) : db(&db) {}

    const DatabaseWorker* const db;
    std::map<std::string, Value> cles;  // by their text, numbers apart
    std::unordered_map<std::string, Modele> modeles;
    std::unordered_map<std::string, std::vector<Row>> reglages;
    std::set<std::string> tenues;  // by the open block: tables, conditions and values
    bool lit = false;
    std::shared_ptr<ReglagesConnus> verifies = {};
};

static thread_local std::vector<std::unique_ptr<LecturesGroupees::Memoire>> memoires;

LecturesGroupees::Memoire* LecturesGroupees::de(const DatabaseWorker& db) {
    for (const auto& memoire : memoires)
        if (memoire->db == &db) return memoire->lit ? nullptr : memoire.get();
    return nullptr;
}

LecturesGroupees::LecturesGroupees(DatabaseWorker& db, const Params& cles)
    : propre_(de(db) ? nullptr : memoires.emplace_back(std::make_unique<Memoire>(db)).get()) {
    for (const Value& cle : cles)
        if (!cle.est_vide()) de(db)->cles.emplace(nom_de(cle), cle);
}

LecturesGroupees::~LecturesGroupees() {
    if (propre_) std::erase_if(memoires, [&](const auto& memoire) { return memoire.get() == propre_; });
}

/// The table that a statement writes.
static std::string table_ecrite(std::string_view sql) {
    const auto debut = mots(sql.substr(0, 100));
    for (std::size_t i = 0; i + 1 < debut.size(); ++i)
        if (debut[i].est("INTO") || debut[i].est("FROM") || debut[i].est("TABLE") ||
            (debut[i].est("UPDATE") && !debut[i + 1].est("OR")))
            return minuscules(debut[i + 1].texte);
    return {};
}

void LecturesGroupees::oublier(Memoire& memoire, std::string_view sql) {
    const std::string table = table_ecrite(sql);
    const bool defait = sql.starts_with("ROLLBACK");
    if (defait || REGLAGES.contains(table)) memoire.reglages.clear();
    if (defait || sql.empty()) memoire.tenues.clear();
    const bool ajoute = sql.starts_with("INSERT INTO ");
    for (auto& [texte, modele] : memoire.modeles)
        if (!ajoute || !std::ranges::all_of(modele.tables, [&](const auto& t) { return t != table && SANS_SUITE.contains(t); }))
            modele.lectures.clear();
}

bool LecturesGroupees::change_les_reglages(std::string_view sql) {
    return REGLAGES.contains(table_ecrite(sql));
}

/// "stocks article_code" with each of its values, for rows that one column names; else the whole condition.
static std::vector<std::string> noms_tenus(std::string_view table, std::string_view where, const Params& params) {
    const std::string debut = std::string(table) + " ";
    if (where.find(" AND ") != where.npos || where.find(" OR ") != where.npos)
        return {cle_de(debut + std::string(where), params)};
    std::vector<std::string> noms;
    for (const Value& valeur : params) noms.push_back(cle_de(debut + std::string(where.substr(0, where.find(' '))), {valeur}));
    return noms;
}

bool LecturesGroupees::tient(const Memoire& memoire, std::string_view table, std::string_view where, const Params& params) {
    return std::ranges::all_of(noms_tenus(table, where, params), [&](const auto& nom) { return memoire.tenues.contains(nom); });
}

void LecturesGroupees::tenir(Memoire& memoire, std::string_view table, std::string_view where, const Params& params) {
    for (auto& [texte, modele] : memoire.modeles) modele.lectures.clear();
    if (REGLAGES.contains(table)) {
        memoire.reglages.clear();
        memoire.verifies = nullptr;
    }
    for (std::string& nom : noms_tenus(table, where, params)) memoire.tenues.insert(std::move(nom));
}

void LecturesGroupees::ajouter(Memoire& memoire, std::string_view table, const Value& numero) {
    memoire.tenues.insert(cle_de(std::string(table) + " numero", {numero}));
}

/// Once an operation: what is known of the settings still holds, or is forgotten.
static void verifier(LecturesGroupees::Memoire& m, const std::shared_ptr<ReglagesConnus>& connus,
                     const LecturesGroupees::Lire& lire) {
    constexpr std::size_t LECTURES_MAX = 5000;
    const std::string horloge = "SELECT " + m.db->now_expr(), de = m.db->est_firebird() ? " FROM RDB$DATABASE" : "";
    m.verifies = connus;
    Value version;
    try {
        const auto lues = lire(horloge + ", (SELECT ecriture FROM temoins_ecriture WHERE connexion = 'reglages')" + de, {});
        version = lues.front().valeur(1);
        m.reglages[cle_de(horloge + de, {})] = lues;
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION) throw;  // else a base that doesn't count them
    }
    if (connus->version == version && connus->lectures.size() < LECTURES_MAX) return;
    connus->version = version;
    connus->lectures.clear();
}

const std::vector<Row>* LecturesGroupees::lire(Memoire& m, const std::shared_ptr<ReglagesConnus>& connus, std::string_view sql,
                                               const Params& params, bool en_bloc, const Lire& lire) {
    constexpr std::size_t ENSEMBLE = 256;
    auto modele = m.modeles.find(std::string(sql));
    if (modele == m.modeles.end()) modele = m.modeles.emplace(sql, analyser(sql)).first;
    Modele& q = modele->second;

    // The one parameter that is a key, and may be a list of them.
    std::size_t place = params.size();
    if (q.simple && q.colonnes.size() == params.size())
        for (std::size_t i = 0; i < params.size(); ++i)
            if (m.cles.contains(nom_de(params[i]))) {
                if (place != params.size() || q.colonnes[i].first.empty()) {
                    place = params.size();
                    break;
                }
                place = i;
            }
    const bool groupe = place < params.size() && m.cles.size() > 1;
    if (!groupe && !q.reglages && !(en_bloc && q.lit)) return nullptr;

    if (!q.table.empty() && q.voulues.empty() && q.limite)
        return LecturesGroupees::lire(m, connus, "SELECT * FROM " + q.table + " WHERE " + q.critere + " = ?", params, en_bloc,
                                      lire);

    struct EnLecture {
        bool& lit;
        ~EnLecture() { lit = false; }
    };
    if (q.reglages && connus && m.verifies != connus) {
        const EnLecture en_lecture{m.lit = true};
        verifier(m, connus, lire);
    }
    const bool garde = q.durable && connus && !connus->en_ecriture && !connus->version.est_null();
    auto& connues = garde ? connus->lectures : q.reglages ? m.reglages : q.lectures;
    const std::string cle = cle_de(sql, params);
    if (const auto connue = connues.find(cle); connue != connues.end()) return &connue->second;

    if (!q.table.empty() && !q.voulues.empty()) {
        const std::string entiere = "SELECT * FROM " + q.table + " WHERE " + q.critere + " = ?";
        if (const auto* fiches = LecturesGroupees::lire(m, connus, entiere, params, en_bloc, lire)) {
            std::vector<Row> choisies;
            const auto colonnes = std::make_shared<Colonnes>(q.voulues);
            for (const Row& fiche : *fiches) {
                std::vector<Value> valeurs;
                for (const auto& colonne : q.voulues) valeurs.push_back(fiche[colonne]);
                choisies.emplace_back(colonnes, std::move(valeurs));
                if (q.limite) break;
            }
            return &(connues[cle] = std::move(choisies));
        }
    }

    const EnLecture en_lecture{m.lit = true};
    if (!groupe) return &(connues[cle] = lire(std::string(sql), params));

    // So many keys at a time, among them the one that is asked for; one text for each power of two.
    std::vector<Value> cles;
    for (const auto& [nom, cle_voisine] : m.cles)  // of the same kind
        if (cle_voisine.est_texte() == params[place].est_texte()) cles.push_back(cle_voisine);
    if (cles.size() > ENSEMBLE) {
        const auto ici = std::ranges::find(cles, params[place]) - cles.begin();
        const auto debut = static_cast<std::ptrdiff_t>(ici / std::ptrdiff_t(ENSEMBLE) * std::ptrdiff_t(ENSEMBLE));
        cles = std::vector(cles.begin() + debut, cles.begin() + std::min<std::ptrdiff_t>(debut + ENSEMBLE, std::ssize(cles)));
    }
    std::size_t nombre = 2;
    while (nombre < cles.size()) nombre *= 2;
    const auto& [colonne, egal] = q.colonnes[place];
    std::string liste = "IN (?";
    for (std::size_t i = 1; i < nombre; ++i) liste += ", ?";
    std::string texte(sql.substr(0, q.fin));
    texte.replace(egal, texte.find('?', egal) + 1 - egal, liste + ")");
    if (!q.etoile) texte.insert(q.depuis, ", " + colonne + " AS cle_groupe ");
    Params valeurs(params.begin(), params.begin() + static_cast<std::ptrdiff_t>(place));
    for (std::size_t i = 0; i < nombre; ++i) valeurs.emplace_back(cles[std::min(i, cles.size() - 1)]);
    valeurs.insert(valeurs.end(), params.begin() + static_cast<std::ptrdiff_t>(place) + 1, params.end());

    std::vector<Row> lues;
    try {
        lues = lire(texte, valeurs);
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION) throw;
        q.simple = false;  // this engine wants it as it stands
        return nullptr;
    }
    Params une = params;
    for (const Value& une_cle : cles) {
        une[place] = une_cle;
        connues[cle_de(sql, une)].clear();
    }
    const std::string nom = q.etoile ? colonne.substr(colonne.rfind('.') + 1) : "cle_groupe";
    std::shared_ptr<Colonnes> voulues;
    for (const Row& ligne : lues) {
        une[place] = ligne[nom];
        auto& siennes = connues[cle_de(sql, une)];
        if (q.limite && siennes.size() >= q.limite) continue;
        if (q.etoile) {
            siennes.push_back(ligne);
            continue;
        }
        if (!voulues) {
            std::vector<std::string> noms;
            for (std::size_t i = 0; i + 1 < ligne.size(); ++i) noms.push_back(ligne.nom(i));
            voulues = std::make_shared<Colonnes>(std::move(noms));
        }
        siennes.emplace_back(voulues, std::vector<Value>(ligne.valeurs().begin(), ligne.valeurs().end() - 1));
    }
    return &connues[cle];
}
