/*
 * Learns which questions follow one another in an operation and, when the first of a series comes
 * again, sends the others with it in one request. `demander` records each question in
 * `connus->habitudes`, then rebuilds the later ones from their last wording and the places where
 * their values were found. The answers go into the `Memoire`, where the ordinary reading finds
 * them. A question sent ahead counts as vain until `noter_l_usage` is told that it served.
 */
#include "db/lectures_avancees.h"

#include <algorithm>
#include <utility>

using namespace memoire_lectures;

namespace lectures_avancees {

namespace {

/// What follows this question, as last time, with the values of this time.
std::vector<Demande> demander_la_suite(Memoire& m, const Connus& connus, std::string_view sql, bool en_bloc) {
    constexpr int VAINES_MAX = 3;
    constexpr std::size_t ENSEMBLE = 16;
    std::vector<Demande> demandes;
    auto& suites = connus->habitudes.series[m.serie].questions;
    std::erase_if(suites, [](const QuestionSuivante& s) { return s.vaines >= VAINES_MAX; });
    for (QuestionSuivante& suite : suites) {
        if (suite.sql == sql || demandes.size() == ENSEMBLE) continue;
        Params params = suite.params;
        std::size_t cle = params.size();
        for (std::size_t i = 0; i < params.size(); ++i) {
            // Without a source left, a value stays what it was last time; with several, the first
            // one decides.
            if (suite.sources[i].empty()) continue;
            const auto& [texte, place] = suite.sources[i].front();
            if (texte == CLE) cle = i;
            const auto dite = m.dites.find(texte);
            if (dite == m.dites.end()) continue;
            const Params& valeurs = m.valeurs[dite->second].second;
            if (place < valeurs.size()) params[i] = valeurs[place];
        }
        RequeteAnalysee& q = analysee(m, suite.sql);
        const auto est_connue = [&] {
            return reponses(m, connus, q, en_bloc || porte_sur_une_cle(m, q, params)).contains(cle_de(suite.sql, params));
        };
        // Of the keys, one whose answer is missing.
        bool connue = cle < params.size() || est_connue();
        // If RIZ comes first and is answered already, SEL is tried next, and the search stops at
        // the first key whose answer is missing. When none is missing, `connue` stays true and the
        // question is dropped. Text keys never stand in for numbers, nor the reverse.
        for (auto une = m.cles.begin(); cle < params.size() && connue && une != m.cles.end(); ++une) {
            if (une->second.est_texte() != suite.params[cle].est_texte()) continue;
            params[cle] = une->second;
            connue = est_connue();
        }
        if (connue) continue;
        demandes.push_back(memoire_lectures::demander(m, connus, suite.sql, params, en_bloc));
        // Vain until it proves useful: at three the question leaves its series. The series is
        // noted with it because `m.serie` may have moved on when the answer is used.
        ++suite.vaines;
        m.avancees[suite.sql] = m.serie;
    }
    return demandes;
}

// A key of the operation is the sole source of its value. Otherwise every equal value in another
// statement is kept, since a single match may be chance; empty values would match too much and get
// none.
std::vector<QuestionSuivante::Source> sources_de(const Memoire& m, std::string_view sql, const Value& valeur) {
    if (m.cles.contains(nom_de(valeur))) return {{CLE, 0}};
    std::vector<QuestionSuivante::Source> sources;
    for (const auto& [texte, valeurs] : m.valeurs)
        for (std::size_t i = 0; i < valeurs.size() && texte != sql && !valeur.est_vide(); ++i)
            if (valeurs[i] == valeur) sources.emplace_back(texte, i);
    return sources;
}

/// This question had to be asked: next time, together with the first one of its series. Whether it is the first one itself.
bool retenir_la_suite(Memoire& m, ReglagesConnus& connus, std::string_view sql, const Params& params) {
    constexpr std::size_t SERIES_MAX = 500, SUITES_MAX = 60;
    // Something written since then touches what this question reads, so it can't travel with those
    // asked before the writing: it opens a new series.
    if (std::ranges::any_of(m.ecrites, [&](const auto& t) { return !survit(analysee(m, sql), t); })) m.commencer_une_serie(sql);
    QuestionSuivante suite{std::string(sql), params};
    for (const Value& valeur : params) suite.sources.push_back(sources_de(m, sql, valeur));
    auto& series = connus.habitudes.series;
    if (series.size() > SERIES_MAX) series.clear();
    auto& suites = series[m.serie].questions;
    // Only sources that held both times survive: A and B last time, B and C now, leave B.
    if (const auto connue = std::ranges::find(suites, sql, &QuestionSuivante::sql); connue != suites.end()) {
        // What was the same by chance isn't any more.
        for (std::size_t i = 0; i < params.size(); ++i)
            std::erase_if(suite.sources[i], [&](const auto& s) { return std::ranges::count(connue->sources[i], s) == 0; });
        *connue = std::move(suite);
    } else if (suites.size() < SUITES_MAX) {
        // Beyond 60 questions a series takes in no new ones, but still refreshes those that it
        // has.
        suites.push_back(std::move(suite));
    }
    return !std::exchange(m.ouverte, true);
}

/// Asks them together, but for those that would lose their order. Whether the first one is answered then; nothing when this
/// engine doesn't take them so.
std::optional<bool> demander_ensemble(const Memoire& m, ReglagesConnus& connus, const LecturesGroupees::Lecteur& lecteur,
                                      const std::vector<Demande>& demandes) {
    constexpr std::size_t FORMES_MAX = 2000;
    if (connus.habitudes.formes.size() > FORMES_MAX) connus.habitudes.formes.clear();
    try {
        std::vector<lectures_jointes::Question> questions;
        std::vector<const Demande*> jointes;
        for (const Demande& d : demandes) {
            auto forme = connus.habitudes.formes.find(d.forme);
            if (forme == connus.habitudes.formes.end())
                forme = connus.habitudes.formes.emplace(d.forme, lecteur.former(d.sql)).first;
            // A single row has no order to lose, so `LIMIT 1` may go along.
            if (forme->second.eparse && d.sql.find("ORDER BY") != d.sql.npos && !d.sql.ends_with("LIMIT 1")) continue;
            questions.push_back({d.sql, d.params, d.bornee, forme->second});
            jointes.push_back(&d);
        }
        if (jointes.empty()) return false;
        const auto [sql, params] = lectures_jointes::composer(*m.db, questions);
        const auto lues = lectures_jointes::separer(questions, lecteur.lire(sql, params));
        for (std::size_t i = 0; i < jointes.size(); ++i)
            if (lues[i]) jointes[i]->ranger(*lues[i]);
        // The first question was left out for its order. The answers of the others are kept, but
        // the caller has to ask it alone; that is no refusal.
        if (jointes.front() != &demandes.front()) return false;
        return lues.front() ? std::optional(true) : std::nullopt;
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION) throw;
        connus.habitudes.formes.clear();  // a table may have changed
        return {};
    }
}

}  // namespace

bool demander(Memoire& m, const Connus& connus, const LecturesGroupees::Lecteur& lecteur, const std::string& sql,
              const Params& params, bool en_bloc) {
    constexpr int REFUS_MAX = 2;
    // Every question is recorded, but only the first of a series goes further.
    if (!retenir_la_suite(m, *connus, sql, params)) return false;
    int& refus = connus->habitudes.series[m.serie].refus;
    if (refus >= REFUS_MAX) return false;
    auto demandes = demander_la_suite(m, connus, sql, en_bloc);
    if (demandes.empty()) return false;
    // It must stand in front: `demander_ensemble` takes the first request for the one that is
    // waited for.
    demandes.insert(demandes.begin(), memoire_lectures::demander(m, connus, sql, params, en_bloc));
    if (m.verifies != connus && connus->version.est_entier()) {
        const std::string version = question_de_version(m);
        demandes.push_back({version, {}, false, version, [&m](const std::vector<Row>& lues) { m.version = lues; }});
    }
    const auto repondue = demander_ensemble(m, *connus, lecteur, demandes);
    // This tests whether there is a result, not what it says: `false` sets the count back to 0 as
    // well. Two empty results in a row stop the sending ahead for this series.
    refus = repondue ? 0 : refus + 1;
    return repondue.value_or(false);
}

void noter_l_usage(Memoire& m, ReglagesConnus& connus, std::string_view sql) {
    const auto avancee = m.avancees.find(std::string(sql));
    if (avancee == m.avancees.end()) return;
    for (QuestionSuivante& suite : connus.habitudes.series[avancee->second].questions)
        if (suite.sql == sql) suite.vaines = 0;
    m.avancees.erase(avancee);
}

}  // namespace lectures_avancees
