/*
 * Joins several questions into one statement and deals its rows out again. `composer` lets
 * `placer` give the columns places in one shared row, then writes each question as a WITH table
 * and links the SELECTs by UNION ALL, with the question's index in front. `separer` goes by that
 * index and by `places`, so it needs the vector that `composer` has filled, in the same order.
 */
#include "db/lectures_jointes.h"

#include "base/textes.h"

#include <algorithm>

namespace lectures_jointes {

/// Gives each column a place, and the number of places.
static std::size_t placer(std::vector<Question>& questions) {
    std::vector<int> sortes;  // of each place
    for (Question& q : questions) {
        // A place holds one kind, and at most one column of the same question. Kinds {1, 2, 1}
        // take places 0, 1 and 2; a next question with {2, 1} takes 1 and 0, so three places do
        // for both.
        std::vector<bool> prises(sortes.size());
        for (const int sorte : q.forme.sortes) {
            std::size_t place = 0;
            while (place < sortes.size() && (prises[place] || sortes[place] != sorte)) ++place;
            if (place == sortes.size()) sortes.push_back(sorte), prises.push_back(false);
            prises[place] = true;
            q.places.push_back(place);
        }
    }
    return sortes.size();
}

std::pair<std::string, Params> composer(const DatabaseWorker& db, std::vector<Question>& questions) {
    const std::size_t places = placer(questions);
    std::vector<std::string> tables, lectures;
    Params params;
    for (std::size_t i = 0; i < questions.size(); ++i) {
        const Question& q = questions[i];
        const std::string nom = "q" + std::to_string(i);
        // The branches of a UNION ALL must have equally many columns: places that this question
        // doesn't fill stay NULL.
        std::vector<std::string> siennes, voulues(places, "NULL");
        for (std::size_t c = 0; c < q.places.size(); ++c) {
            siennes.push_back("c" + std::to_string(c));
            voulues[q.places[c]] = siennes.back();
        }
        // An order is only kept together with a number of rows.
        tables.push_back(nom + " (" + joindre(siennes, ", ") + ") AS (" +
                         (q.bornee ? q.sql : db.avec_page(q.sql, {LIGNES_MAX, {}})) + ")");
        lectures.push_back("SELECT " + std::to_string(i) + ", " + joindre(voulues, ", ") + " FROM " + nom);
        params.insert(params.end(), q.params.begin(), q.params.end());
    }
    return {"WITH " + joindre(tables, ", ") + " " + joindre(lectures, " UNION ALL "), std::move(params)};
}

std::vector<std::optional<std::vector<Row>>> separer(const std::vector<Question>& questions, const std::vector<Row>& lignes) {
    std::vector<std::optional<std::vector<Row>>> reponses(questions.size(), std::vector<Row>());
    for (const Row& ligne : lignes) {
        const auto i = static_cast<std::size_t>(ligne.valeur(0).entier());
        std::vector<Value> valeurs;
        for (const std::size_t place : questions.at(i).places) valeurs.push_back(ligne.valeur(1 + place));
        reponses[i]->emplace_back(questions[i].forme.colonnes, std::move(valeurs));
    }
    // An answer of exactly `LIGNES_MAX` rows may have been cut there, so it counts as too long.
    for (std::size_t i = 0; i < questions.size(); ++i)
        if (!questions[i].bornee && std::ssize(*reponses[i]) >= LIGNES_MAX) reponses[i].reset();
    return reponses;
}

}  // namespace lectures_jointes
