#include "db/lectures_groupees.h"

#include "base/textes.h"
#include "db/lectures_avancees.h"

#include <algorithm>
#include <utility>

using namespace memoire_lectures;

static thread_local LecturesGroupees* lectures_du_fil = nullptr;

LecturesGroupees::Memoire* LecturesGroupees::de(const DatabaseWorker& db) {
    Memoire* la_plus_ancienne = nullptr;
    for (const LecturesGroupees* l = lectures_du_fil; l; l = l->avant_)
        if (l->propre_ && l->propre_->db == &db) la_plus_ancienne = l->propre_.get();
    return la_plus_ancienne && !la_plus_ancienne->lit ? la_plus_ancienne : nullptr;
}

LecturesGroupees::LecturesGroupees(DatabaseWorker& db, const Params& cles, std::source_location ici)
    : propre_(de(db) ? nullptr : std::make_unique<Memoire>(db)), avant_(std::exchange(lectures_du_fil, this)) {
    if (propre_) {
        propre_->operation = std::string(ici.file_name()) + ":" + std::to_string(ici.line());
        propre_->commencer_une_serie({});
    }
    for (const Value& cle : cles)
        if (!cle.est_vide()) de(db)->cles.emplace(nom_de(cle), cle);
}

LecturesGroupees::~LecturesGroupees() {
    lectures_du_fil = avant_;
}

void LecturesGroupees::oublier(Memoire& memoire, std::string_view sql, const Params& params) {
    const std::string table = table_ecrite(sql);
    const bool defait = sql.starts_with("ROLLBACK");
    if (defait || est_reglage(table)) memoire.reglages.clear();
    if (defait || sql.empty()) memoire.tenues.clear();
    const bool ajoute = sql.starts_with("INSERT INTO ");
    memoire.une_fois.clear();
    if (!sql.empty()) memoire.noter(sql, params);
    if (ajoute && est_sans_suite(table))
        memoire.ecrites.insert(table);
    else
        memoire.commencer_une_serie(sql.empty() ? "bloc" : sql);
    for (auto& [texte, modele] : memoire.modeles)
        if (!ajoute || !survit(modele, table)) modele.lectures.clear();
}

bool LecturesGroupees::change_les_reglages(std::string_view sql) {
    return est_reglage(table_ecrite(sql));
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
    memoire.noter(table, params);
    memoire.commencer_une_serie(table);
    for (auto& [texte, modele] : memoire.modeles) modele.lectures.clear();
    if (est_reglage(table)) {
        memoire.reglages.clear();
        memoire.verifies = nullptr;
    }
    for (std::string& nom : noms_tenus(table, where, params)) memoire.tenues.insert(std::move(nom));
}

void LecturesGroupees::ajouter(Memoire& memoire, std::string_view table, const Value& numero) {
    memoire.tenues.insert(cle_de(std::string(table) + " numero", {numero}));
}

/// Once an operation: what is known of the settings still holds, or is forgotten.
static void verifier(Memoire& m, const Connus& connus, const LecturesGroupees::Lecteur& lecteur) {
    constexpr std::size_t LECTURES_MAX = 5000;
    const std::string horloge = "SELECT " + m.db->now_expr(), de = m.db->est_firebird() ? " FROM RDB$DATABASE" : "";
    m.verifies = connus;
    if (m.version.empty()) lecteur.envoyer();
    Value version;
    try {
        const auto lues = m.version.empty() ? lecteur.lire(question_de_version(m), {}) : std::exchange(m.version, {});
        version = lues.front().valeur(1);
        m.reglages[cle_de(horloge + de, {})] = lues;
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION) throw;  // else a base that doesn't count them
    }
    if (connus->version == version && connus->lectures.size() < LECTURES_MAX) return;
    connus->version = version;
    connus->lectures.clear();
}

const std::vector<Row>* LecturesGroupees::lire(Memoire& m, const Connus& connus, std::string_view sql, const Params& params,
                                               bool en_bloc, const Lecteur& lecteur) {
    RequeteAnalysee& q = analysee(m, sql);
    const bool groupe = porte_sur_une_cle(m, q, params), gardee = groupe || q.reglages || (en_bloc && q.lit);
    if (!gardee && !(connus && q.lit)) return nullptr;
    if (connus) m.noter(sql, params);

    if (!q.table.empty() && q.voulues.empty() && q.limite)
        return LecturesGroupees::lire(m, connus, "SELECT * FROM " + q.table + " WHERE " + q.critere + " = ?", params, en_bloc,
                                      lecteur);

    struct EnLecture {
        bool& lit;
        ~EnLecture() { lit = false; }
    };
    if (q.reglages && connus && m.verifies != connus) {
        const EnLecture en_lecture{m.lit = true};
        verifier(m, connus, lecteur);
    }
    Reponses& connues = reponses(m, connus, q, gardee);
    const std::string cle = cle_de(sql, params);
    const auto connue = [&]() -> const std::vector<Row>* {
        const auto trouvee = connues.find(cle);
        if (trouvee == connues.end()) return nullptr;
        if (connus) lectures_avancees::noter_l_usage(m, *connus, sql);
        if (&connues != &m.une_fois) return &trouvee->second;
        m.rendue = std::move(trouvee->second);
        connues.erase(trouvee);
        return &m.rendue;
    };
    if (const auto* lignes = connue()) return lignes;

    if (!q.table.empty() && !q.voulues.empty()) {
        const std::string entiere = "SELECT * FROM " + q.table + " WHERE " + q.critere + " = ?";
        if (const auto* fiches = LecturesGroupees::lire(m, connus, entiere, params, en_bloc, lecteur)) {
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
    lecteur.envoyer();
    const std::string texte(sql);
    if (connus && q.lit && lectures_avancees::demander(m, connus, lecteur, texte, params, en_bloc)) return connue();
    if (!gardee) return nullptr;
    const Demande demande = demander(m, connus, texte, params, en_bloc);
    std::vector<Row> lues;
    try {
        lues = lecteur.lire(demande.sql, demande.params);
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::CONNEXION || !groupe) throw;
        q.simple = false;  // this engine wants it as it stands
        return nullptr;
    }
    demande.ranger(lues);
    return &connues[cle];
}
