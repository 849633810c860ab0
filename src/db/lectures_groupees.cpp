/*
 * Answers the questions of one operation from memory where it can, and otherwise asks for several
 * in one journey. Objects on a thread form a chain, and the outermost one for a connection holds
 * the `Memoire` that the inner ones share. `lire` looks among the known answers, then sends what
 * `prevoir` named, then asks the question itself. Settings live longer than the rest, and
 * `verifier` checks their version once before they are used. Writings and locks must be reported
 * through `oublier` and `tenir`, or old answers would be given again.
 */
#include "db/lectures_groupees.h"

#include "base/textes.h"
#include "db/memoire_lectures.h"

#include <algorithm>
#include <utility>

using namespace memoire_lectures;

// The innermost object of this thread; the others hang behind it by `avant_`.
static thread_local LecturesGroupees* lectures_du_fil = nullptr;

// The walk goes from the innermost outwards, so the last match is the outermost. While `lit` is
// set the answer is null: a query made during a reading doesn't come back into the same memory.
LecturesGroupees::Memoire* LecturesGroupees::de(const DatabaseWorker& db) {
    Memoire* la_plus_ancienne = nullptr;
    for (const LecturesGroupees* l = lectures_du_fil; l; l = l->avant_)
        if (l->propre_ && l->propre_->db == &db) la_plus_ancienne = l->propre_.get();
    return la_plus_ancienne && !la_plus_ancienne->lit ? la_plus_ancienne : nullptr;
}

// `propre_` is set before this object joins the chain, so `de` sees only the outer ones here. Once
// it has joined, the same call finds the shared memory, and the keys go there. They remain in it
// when an inner object ends.
LecturesGroupees::LecturesGroupees(DatabaseWorker& db, const Params& cles)
    : propre_(de(db) ? nullptr : std::make_unique<Memoire>(db)),
      avant_(std::exchange(lectures_du_fil, this)) {
    for (const Value& cle : cles)
        if (!cle.est_vide()) de(db)->cles.emplace(nom_de(cle), cle);
}

// Objects must end in the reverse order of their making, as local variables do; else the chain
// would point to one that is gone.
LecturesGroupees::~LecturesGroupees() {
    lectures_du_fil = avant_;
}

void LecturesGroupees::oublier(Memoire& memoire, std::string_view sql) {
    const std::string table = table_ecrite(sql);
    const bool defait = sql.starts_with("ROLLBACK");
    if (defait || est_reglage(table)) memoire.reglages.clear();
    if (defait || sql.empty()) {
        memoire.tenues.clear();
        memoire.nommees.clear();
    }
    // Any writing drops the answers that serve once. An INSERT spares the kept answers that
    // `survit` lets stand for its table; an UPDATE, a DELETE, a ROLLBACK or the beginning of a
    // block drops them all.
    memoire.une_fois.clear();
    const bool ajoute = sql.starts_with("INSERT INTO ");
    for (auto& [texte, modele] : memoire.modeles)
        if (!ajoute || !survit(modele, table)) modele.lectures.clear();
}

bool LecturesGroupees::change_les_reglages(std::string_view sql) {
    return est_reglage(table_ecrite(sql));
}

/// "stocks article_code" with each of its values, for rows that one column names; else the whole condition.
static std::vector<std::string> noms_tenus(std::string_view table, std::string_view where, const Params& params) {
    const std::string debut = std::string(table) + " ";
    // A condition with several parts is held as one: it is recognised only by the same text with
    // the same values.
    if (where.find(" AND ") != where.npos || where.find(" OR ") != where.npos)
        return {cle_de(debut + std::string(where), params)};
    std::vector<std::string> noms;
    // "article_code IN (?, ?)" with RIZ and SEL gives two names, so a later "article_code = ?"
    // with RIZ is found to be held.
    for (const Value& valeur : params) noms.push_back(cle_de(debut + std::string(where.substr(0, where.find(' '))), {valeur}));
    return noms;
}

bool LecturesGroupees::tient(const Memoire& memoire, std::string_view table, std::string_view where, const Params& params) {
    return std::ranges::all_of(noms_tenus(table, where, params), [&](const auto& nom) { return memoire.tenues.contains(nom); });
}

void LecturesGroupees::tenir(Memoire& memoire, std::string_view table, std::string_view where, const Params& params) {
    memoire.une_fois.clear();
    memoire.nommees.clear();
    for (auto& [texte, modele] : memoire.modeles) modele.lectures.clear();
    if (est_reglage(table)) {
        memoire.reglages.clear();
        // The next question about settings goes through `verifier` again.
        memoire.verifies = nullptr;
    }
    for (std::string& nom : noms_tenus(table, where, params)) memoire.tenues.insert(std::move(nom));
}

void LecturesGroupees::ajouter(Memoire& memoire, std::string_view table, const Value& numero) {
    // The same name that `noms_tenus` builds for "numero = ?", so `tient` finds the new row.
    memoire.tenues.insert(cle_de(std::string(table) + " numero", {numero}));
}

/// Once an operation: what is known of the settings still holds, or is forgotten.
static void verifier(Memoire& m, const Connus& connus, const VoieDirecte& voie) {
    constexpr std::size_t LECTURES_MAX = 5000;
    const std::string horloge = "SELECT " + m.db->now_expr(), de = m.db->est_firebird() ? " FROM RDB$DATABASE" : "";
    // Set before the reading, so that a base without this count is asked once and not at each
    // question.
    m.verifies = connus;
    Value version;
    try {
        // The number may have come already with other questions; it is taken out, to serve once.
        const auto lues = m.version.empty() ? voie.lire(question_de_version(m), {}, false) : std::exchange(m.version, {});
        version = lues.front().valeur(1);
        // The clock came in the same row, and is kept under the text by which it is asked alone.
        m.reglages[cle_de(horloge + de, {})] = lues;
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION || voie.est_rompue()) throw;  // else a base that doesn't count them
    }
    if (connus->version == version && connus->lectures.size() < LECTURES_MAX) return;
    connus->version = version;
    connus->lectures.clear();
}

namespace {

/// The whole row serves all who ask for some of its columns.
std::string fiche_entiere(const RequeteAnalysee& q) {
    return "SELECT * FROM " + q.table + " WHERE " + q.critere + " = ?";
}

// Clears the flag when the scope ends, by an exception too; otherwise `de` would hide this memory
// for the rest of the operation.
struct EnLecture {
    bool& lit;
    ~EnLecture() { lit = false; }
};

/// Asks them together, but for those that would lose their order.
void demander_ensemble(const DatabaseWorker& db, ReglagesConnus& connus, const VoieDirecte& voie,
                       const std::vector<Demande>& demandes, bool preludes) {
    constexpr std::size_t FORMES_MAX = 2000;
    if (connus.formes.size() > FORMES_MAX) connus.formes.clear();
    std::vector<lectures_jointes::Question> questions;
    std::vector<const Demande*> jointes;
    for (const Demande& d : demandes) {
        auto forme = connus.formes.find(d.forme);
        if (forme == connus.formes.end()) forme = connus.formes.emplace(d.forme, voie.former(d.sql)).first;
        if (forme->second.eparse && d.sql.find("ORDER BY") != d.sql.npos && !d.sql.ends_with("LIMIT 1")) continue;
        questions.push_back({d.sql, d.params, d.bornee, forme->second});
        jointes.push_back(&d);
    }
    if (jointes.empty()) return;
    const auto [sql, params] = lectures_jointes::composer(db, questions);
    const auto lues = lectures_jointes::separer(questions, voie.lire(sql, params, preludes));
    for (std::size_t i = 0; i < jointes.size(); ++i)
        if (lues[i]) jointes[i]->ranger(*lues[i]);
}

/// Asks what was named and isn't known, in one journey. `posee` is what somebody asks now, if anything but the version.
void demander_les_nommees(Memoire& m, const Connus& connus, const Question& posee, bool en_bloc, const VoieDirecte& voie) {
    auto preludes = voie.preludes();
    // Taken out at once: if the journey fails, they are not sent together a second time.
    std::vector<Question> questions = std::exchange(m.nommees, {});
    if (questions.empty() && preludes.empty()) return;
    if (!posee.sql.empty()) questions.insert(questions.begin(), posee);
    std::vector<Demande> demandes;
    for (auto& [question, ranger] : preludes)
        demandes.push_back({question.sql, question.params, true, question.sql, std::move(ranger)});
    for (const auto& [nommee, params] : questions) {
        const RequeteAnalysee& n = analysee(m, nommee);
        const std::string sql = n.table.empty() ? nommee : fiche_entiere(n);
        RequeteAnalysee& q = analysee(m, sql);
        if (reponses(m, connus, q, est_gardee(m, q, params, en_bloc)).contains(cle_de(sql, params))) continue;
        Demande demande = demander(m, connus, sql, params, en_bloc);
        // Two questions for different columns of one article become the same whole row, which is
        // asked once.
        if (std::ranges::none_of(demandes, [&](const Demande& d) { return d.sql == demande.sql && d.params == demande.params; }))
            demandes.push_back(std::move(demande));
    }
    const bool verifie = m.verifies == connus || !connus->version.est_entier();
    // With a question posed and the version checked, 1 <= 1 returns and it is asked alone.
    // Unchecked, the limit is 0, and it leaves with the version. With nothing posed, something
    // must come on top of the preludes.
    if (demandes.size() <= (posee.sql.empty() ? preludes.size() : verifie)) return;  // nothing goes with it
    if (!verifie) {
        const std::string version = question_de_version(m);
        demandes.push_back({version, {}, false, version, [&m](const std::vector<Row>& lues) { m.version = lues; }});
    }
    try {
        demander_ensemble(*m.db, *connus, voie, demandes, !preludes.empty());
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION || voie.est_rompue()) throw;
        connus->formes.clear();  // a table may have changed: each is asked when its turn comes
    }
}

}  // namespace

// Nothing is sent here; they wait for the next `lire` that has to ask.
void LecturesGroupees::prevoir(Memoire& memoire, const std::vector<Question>& questions) {
    memoire.nommees.insert(memoire.nommees.end(), questions.begin(), questions.end());
}

const std::vector<Row>* LecturesGroupees::lire(Memoire& m, const Connus& connus, std::string_view sql, const Params& params,
                                               bool en_bloc, const VoieDirecte& voie) {
    RequeteAnalysee& q = analysee(m, sql);
    const bool groupe = porte_sur_une_cle(m, q, params), gardee = est_gardee(m, q, params, en_bloc);
    if (!gardee && m.une_fois.empty() && m.nommees.empty()) return nullptr;

    if (!q.table.empty() && q.voulues.empty() && q.limite)
        return LecturesGroupees::lire(m, connus, fiche_entiere(q), params, en_bloc, voie);

    if (q.reglages && connus && m.verifies != connus) {
        // The flag falls at the end of this block, before the recursive call further down. The
        // check comes before the search, since it may empty the settings that are searched.
        const EnLecture en_lecture{m.lit = true};
        if (!m.nommees.empty() && m.version.empty()) demander_les_nommees(m, connus, {}, en_bloc, voie);
        verifier(m, connus, voie);
    }
    Reponses& connues = reponses(m, connus, q, gardee);
    const std::string cle = cle_de(sql, params);
    // A kept answer stays in its store. One that serves once moves to `m.rendue`, and the pointer
    // holds until the next such answer replaces it.
    const auto connue = [&]() -> const std::vector<Row>* {
        const auto trouvee = connues.find(cle);
        if (trouvee == connues.end() || gardee) return trouvee == connues.end() ? nullptr : &trouvee->second;
        m.rendue = std::move(trouvee->second);
        connues.erase(trouvee);
        return &m.rendue;
    };
    if (const auto* lignes = connue()) return lignes;
    // Looked up now, because `demander_les_nommees` empties the list.
    const bool nommee = std::ranges::any_of(m.nommees, [&](const Question& n) { return n.sql == sql && n.params == params; });
    if (!gardee && !nommee) return nullptr;

    if (!q.table.empty() && !q.voulues.empty()) {
        // The wanted columns are cut out of the whole row and kept under their own question. Null
        // means that the whole row can't be had this way, and the question goes on as it is.
        if (const auto* fiches = LecturesGroupees::lire(m, connus, fiche_entiere(q), params, en_bloc, voie)) {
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
    if (connus) {
        demander_les_nommees(m, connus, {std::string(sql), params}, en_bloc, voie);
        // The journey may have brought it, but a question that would lose its order stayed behind.
        if (const auto* lignes = connue()) return lignes;
    }
    if (!gardee) return nullptr;
    const Demande demande = demander(m, connus, std::string(sql), params, en_bloc);
    std::vector<Row> lues;
    try {
        lues = voie.lire(demande.sql, demande.params, false);
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION || !groupe || voie.est_rompue()) throw;
        // Only a question about a key ends here: it is no longer treated as simple, and null makes
        // the caller read it unchanged. Other errors go up.
        q.simple = false;  // this engine wants it as it stands
        return nullptr;
    }
    demande.ranger(lues);
    // If `ranger` put nothing under this key, an empty answer is made here, and "no rows" is known
    // from now on too.
    return &connues[cle];
}
