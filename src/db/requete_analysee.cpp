/*
 * Judges a SQL text by its words alone: which tables it reads, which column a `?` is compared to,
 * and whether it reads only settings. `analyser` walks the words once with flags that start true
 * and are taken away, then settles them after the loop, when the tables it met are known.
 * `table_ecrite` names the table of a writing statement, and `survit` sets such a name against the
 * tables of an analysed one. Names are put in lower case on the way, because the shared map of
 * tables is looked up exactly.
 */
#include "db/requete_analysee.h"

#include "base/textes.h"
#include "db/model_def.h"
#include "db/script_sql.h"

#include <algorithm>

using script_sql::Mot;

namespace {

constexpr const char* JOURNAL = "audit_log";  // nothing else looks into it

/// What is known of a table; an unknown one is neither.
const ModelDef& def_de(std::string_view table) {
    static const ModelDef INCONNUE, VERSION{.table = "schema_version", .reglage = true},
        TRACES{.table = JOURNAL, .sans_suite = true};
    // Filled at the first call and not again, so a table declared later stays unknown. The keys
    // are views into the definitions, which must outlive the map. `emplace` keeps what is there:
    // the two tables above win over a definition of the same name.
    static const auto par_nom = [] {
        std::unordered_map<std::string_view, const ModelDef*> noms = {{VERSION.table, &VERSION}, {TRACES.table, &TRACES}};
        if (tables_du_programme)
            for (const ModelDef* def : tables_du_programme()) noms.emplace(def->table, def);
        return noms;
    }();
    const auto connue = par_nom.find(table);
    return connue == par_nom.end() ? INCONNUE : *connue->second;
}

/// Columns of one row of settings, by one of its columns.
void reconnaitre_une_fiche(RequeteAnalysee& m, const std::vector<Mot>& tous) {
    // In "SELECT a, b FROM t WHERE c = ?", `i` goes from 1 to 3, stops on `b`, and the step after
    // the loop puts it on FROM. With "*" it gets there at once and `voulues` stays empty.
    std::size_t i = 1;
    std::vector<std::string> voulues;
    for (; tous[i].texte != "*"; i += 2) {
        if (i + 2 >= tous.size() || !tous[i].est_nom()) return;
        voulues.push_back(minuscules(tous[i].texte));
        if (tous[i + 1].texte != ",") break;
    }
    ++i;
    // `m` is left as it was unless the whole shape matches; an AND or ORDER BY after the `?`
    // refuses it.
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

}  // namespace

RequeteAnalysee analyser(std::string_view sql) {
    RequeteAnalysee m;
    m.fin = sql.size();
    const auto tous = script_sql::mots(sql);
    if (tous.size() < 4 || !tous.front().est("SELECT")) return m;
    m.reglages = m.simple = true;
    bool liste = true;  // still among what is selected
    bool verrouille = false;
    bool externe = false;  // in the condition of a join that keeps the rows without a match: its columns may come back null
    for (std::size_t i = 1; i < tous.size(); ++i) {
        const Mot& mot = tous[i];
        const bool dehors = mot.profondeur == 0;
        if (dehors && mot.est("JOIN"))
            externe = std::ranges::any_of(std::initializer_list<const char*>{"LEFT", "RIGHT", "FULL", "OUTER"},
                                          [&](const char* genre) { return tous[i - 1].est(genre); });
        else if (dehors && mot.est("WHERE"))
            externe = false;
        // At any depth, so that tables of subqueries are gathered too.
        if (mot.est("FROM") || mot.est("JOIN")) {
            if (dehors && liste) {
                m.depuis = mot.place;
                m.etoile = i == 2 && tous[1].texte == "*";
                liste = false;
            }
            if (i + 1 < tous.size() && tous[i + 1].texte != "(") m.tables.push_back(minuscules(tous[i + 1].texte));
            // Three words leave room for an alias before the comma. The empty name is no setting,
            // which takes `reglages` away at the end.
            for (std::size_t j = i + 2; j < tous.size() && j < i + 5; ++j)  // FROM a, b
                if (tous[j].texte == "," && tous[j].profondeur == mot.profondeur && mot.est("FROM"))
                    m.tables.emplace_back();  // not looked for
                else if (!tous[j].est_nom())
                    break;
        } else if (dehors && (mot.est("LIMIT") || mot.est("ROWS"))) {
            m.bornee = true;
            const bool un = i + 1 < tous.size() && tous[i + 1].texte == "1";
            // Only "LIMIT 1" or "ROWS 1 TO 1" as the last words will do: `fin` then cuts them off.
            // "LIMIT 1 OFFSET 5" is not simple.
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
            // "WHERE a = ? AND b > ?" gives `a`, then an empty name, each with the place of its
            // operator. The empty entry keeps the others in step with the parameters.
            const bool egal = !liste && dehors && !externe && tous[i - 1].texte == "=" && tous[i - 2].est_nom();
            m.colonnes.emplace_back(egal ? std::string(tous[i - 2].texte) : "", tous[i - 1].place);
        }
    }
    m.simple = m.simple && !liste;
    m.reglages = m.reglages && std::ranges::all_of(m.tables, est_reglage);
    // The moment is one for the whole operation; what counts or hands out numbers is asked each time.
    const bool horloge = lit_l_horloge(sql);
    if (liste || sql.find("RDB$DATABASE") != sql.npos) m.reglages = horloge;
    // "SELECT CURRENT_DATE FROM RDB$DATABASE" keeps `reglages` but is not durable.
    m.durable = m.reglages && !horloge;
    m.lit = !liste && !verrouille && sql.find("RDB$") == sql.npos && sql.find("information_schema") == sql.npos;
    if (m.reglages && m.simple && m.colonnes.size() == 1) reconnaitre_une_fiche(m, tous);
    return m;
}

std::string table_ecrite(std::string_view sql) {
    const auto debut = script_sql::mots(sql, 12);
    // In "UPDATE OR INSERT INTO t", UPDATE is passed over and INTO gives `t`.
    for (std::size_t i = 0; i + 1 < debut.size(); ++i)
        if (debut[i].est("INTO") || debut[i].est("FROM") || debut[i].est("TABLE") ||
            (debut[i].est("UPDATE") && !debut[i + 1].est("OR")))
            return minuscules(debut[i + 1].texte);
    return {};
}

bool est_reglage(std::string_view table) {
    return def_de(table).reglage;
}

bool est_sans_suite(std::string_view table) {
    return def_de(table).sans_suite;
}

// A write to the journal spares whatever does not read it; a write elsewhere spares only reads of
// other tables that are all `sans_suite`.
bool survit(const RequeteAnalysee& q, std::string_view table) {
    return std::ranges::all_of(q.tables, [&](const auto& t) { return t != table && (table == JOURNAL || est_sans_suite(t)); });
}
