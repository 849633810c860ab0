/*
 * Turns a question about one key into a question about many, and files the answers so that each
 * key finds its own. `demander` has the text analysed once, picks the store for the answer with
 * `reponses`, and widens the question through `demander_pour_tous` when one parameter is a known
 * key and others are known too. The `Demande` it returns carries a `ranger` that must be given the
 * rows read; it files them under `cle_de`, the name by which a single question is known.
 */
#include "db/memoire_lectures.h"

#include <algorithm>

// The letter keeps the text "12" apart from the number 12.
std::string memoire_lectures::nom_de(const Value& cle) {
    return (cle.est_texte() ? "t" : "n") + cle.texte();
}

std::string cle_de(std::string_view sql, const Params& params) {
    std::string cle(sql);
    // The zero byte parts the values and the letter gives their kind, so null, an empty text and
    // the number 1 or the text "1" don't meet under one name.
    for (const Value& v : params) cle.append(1, '\0').append(v.est_null() ? "n" : v.est_texte() ? "t" : "x").append(v.texte());
    return cle;
}

namespace memoire_lectures {

namespace {

/// The one parameter that is a key, and may be a list of them; else their number.
std::size_t place_de_la_cle(const Memoire& m, const RequeteAnalysee& q, const Params& params) {
    std::size_t place = params.size();
    if (!q.simple || q.colonnes.size() != params.size()) return place;
    for (std::size_t i = 0; i < params.size(); ++i)
        if (m.cles.contains(nom_de(params[i]))) {
            // With two keys, or a key whose column isn't known, the question can't be widened: the
            // number of parameters stands for "none".
            if (place != params.size() || q.colonnes[i].first.empty()) return params.size();
            place = i;
        }
    return place;
}

/// The same question about so many keys at a time, among them the one that is asked for; one text for each power of two.
Demande demander_pour_tous(const Memoire& m, const RequeteAnalysee& q, const std::string& sql, const Params& params,
                           std::size_t place, Reponses& connues) {
    constexpr std::size_t ENSEMBLE = 256;
    std::vector<Value> cles;
    for (const auto& [nom, cle_voisine] : m.cles)  // of the same kind
        if (cle_voisine.est_texte() == params[place].est_texte()) cles.push_back(cle_voisine);
    if (cles.size() > ENSEMBLE) {
        // Keys are cut into fixed groups, so neighbours ask for the same one. Of 600 keys, the one
        // at 300 falls into 256 to 511, the one at 520 into 512 to 599.
        const auto ici = std::ranges::find(cles, params[place]) - cles.begin();
        const auto debut = static_cast<std::ptrdiff_t>(ici / std::ptrdiff_t(ENSEMBLE) * std::ptrdiff_t(ENSEMBLE));
        cles = std::vector(cles.begin() + debut, cles.begin() + std::min<std::ptrdiff_t>(debut + ENSEMBLE, std::ssize(cles)));
    }
    // 88 keys get 128 marks, and the last key fills those left over; a repeated value in IN brings
    // no row twice.
    std::size_t nombre = 2;
    while (nombre < cles.size()) nombre *= 2;
    const auto& [colonne, egal] = q.colonnes[place];
    std::string liste = "IN (?";
    for (std::size_t i = 1; i < nombre; ++i) liste += ", ?";
    std::string texte(sql.substr(0, q.fin));
    texte.replace(egal, texte.find('?', egal) + 1 - egal, liste + ")");
    // Each row must say whose it is. This comes after the replacement, as inserting text earlier
    // in the statement would shift `egal`.
    if (!q.etoile) texte.insert(q.depuis, ", " + colonne + " AS cle_groupe ");
    Params valeurs(params.begin(), params.begin() + static_cast<std::ptrdiff_t>(place));
    for (std::size_t i = 0; i < nombre; ++i) valeurs.emplace_back(cles[std::min(i, cles.size() - 1)]);
    valeurs.insert(valeurs.end(), params.begin() + static_cast<std::ptrdiff_t>(place) + 1, params.end());

    // It runs later, so it owns copies of the text, values and keys; `connues` and `q` are
    // references and must still be there.
    const auto ranger = [&connues, &q, sql, une = params, place, cles,
                         nom_colonne = colonne](const std::vector<Row>& lues) mutable {
        // A key without rows gets an empty answer too, and so isn't asked again.
        for (const Value& une_cle : cles) {
            une[place] = une_cle;
            connues[cle_de(sql, une)].clear();
        }
        const std::string nom = q.etoile ? nom_colonne.substr(nom_colonne.rfind('.') + 1) : "cle_groupe";
        std::shared_ptr<Colonnes> voulues;
        for (const Row& ligne : lues) {
            une[place] = ligne[nom];
            auto& siennes = connues[cle_de(sql, une)];
            // The limit holds for each key, not for the joined answer.
            if (q.limite && siennes.size() >= q.limite) continue;
            if (q.etoile) {
                siennes.push_back(ligne);
                continue;
            }
            // The added `cle_groupe` comes last and is dropped, so rows look as the caller's own
            // question would give them.
            if (!voulues) {
                std::vector<std::string> noms;
                for (std::size_t i = 0; i + 1 < ligne.size(); ++i) noms.push_back(ligne.nom(i));
                voulues = std::make_shared<Colonnes>(std::move(noms));
            }
            siennes.emplace_back(voulues, std::vector<Value>(ligne.valeurs().begin(), ligne.valeurs().end() - 1));
        }
    };
    return {std::move(texte), std::move(valeurs), false, sql + "…", ranger};
}

}  // namespace

bool porte_sur_une_cle(const Memoire& m, const RequeteAnalysee& q, const Params& params) {
    return place_de_la_cle(m, q, params) < params.size();
}

bool est_gardee(const Memoire& m, const RequeteAnalysee& q, const Params& params, bool en_bloc) {
    return q.reglages || (en_bloc && q.lit) || porte_sur_une_cle(m, q, params);
}

std::string question_de_version(const Memoire& m) {
    // Firebird wants a FROM in each SELECT; RDB$DATABASE has exactly one row.
    return "SELECT " + m.db->now_expr() + ", (SELECT ecriture FROM temoins_ecriture WHERE connexion = 'reglages')" +
           (m.db->est_firebird() ? " FROM RDB$DATABASE" : "");
}

RequeteAnalysee& analysee(Memoire& m, std::string_view sql) {
    const auto connu = m.modeles.find(std::string(sql));
    return connu != m.modeles.end() ? connu->second : m.modeles.emplace(sql, analyser(sql)).first->second;
}

Reponses& reponses(Memoire& m, const Connus& connus, RequeteAnalysee& q, bool gardee) {
    // The shared store serves only when a version is known and nothing is being written; otherwise
    // the answer stays within this operation.
    if (q.durable && connus && !connus->en_ecriture && !connus->version.est_null()) return connus->lectures;
    return q.reglages ? m.reglages : gardee ? q.lectures : m.une_fois;
}

Demande demander(Memoire& m, const Connus& connus, const std::string& sql, const Params& params, bool en_bloc) {
    RequeteAnalysee& q = analysee(m, sql);
    const bool cle = porte_sur_une_cle(m, q, params);
    Reponses& connues = reponses(m, connus, q, est_gardee(m, q, params, en_bloc));
    if (cle && m.cles.size() > 1) return demander_pour_tous(m, q, sql, params, place_de_la_cle(m, q, params), connues);
    return {sql, params, q.bornee, sql,
            [&connues, la_leur = cle_de(sql, params)](const std::vector<Row>& lues) { connues[la_leur] = lues; }};
}

}  // namespace memoire_lectures
