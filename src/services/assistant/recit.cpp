/*
 * Takes a text apart into what it asks and what it merely tells. A first cut gives sentences;
 * those that ask are cut again at commas and brackets, and each part goes to the question or to
 * its story. Sentences that ask nothing are gathered and handed to every question found. The kinds
 * of words come from the current lexicon, so a change there shifts where these lines fall.
 */
#include "services/assistant/recit.h"

#include "base/textes.h"
#include "services/assistant/lexique.h"

namespace assistant::recit {
namespace {

/// Up to one of these signs; « 12,5 » and « 10.000 » are one number.
std::vector<std::string> couper(std::string_view texte, std::string_view signes, bool avec_le_signe) {
    std::vector<std::string> morceaux;
    std::string morceau;
    const auto finir = [&] {
        // Blank pieces are dropped here, so neighbouring signs leave no empty part behind when the
        // signs themselves aren't kept.
        if (const std::string entier = std::string(rogner(morceau)); !entier.empty()) morceaux.push_back(entier);
        morceau.clear();
    };
    for (std::size_t i = 0; i < texte.size(); ++i) {
        // Past the end a space stands in, so a sign that closes the text cuts like one inside it.
        const char suivant = i + 1 < texte.size() ? texte[i + 1] : ' ';
        // A sign followed by a digit or letter stays in its piece, save a line break or an opening
        // bracket, which cut whatever follows.
        const bool coupe = signes.find(texte[i]) != signes.npos && (suivant == ' ' || suivant == '\n' || texte[i] == '\n' ||
                                                                    texte[i] == '(' || signes.find(suivant) != signes.npos);
        if (!coupe || avec_le_signe) morceau += texte[i];
        if (coupe) finir();
    }
    finir();
    return morceaux;
}

bool joue(const std::string& mot, const char* role) {
    return Lexique::actuel().joue(mot, role);
}
bool contient(const francais::Mots& mots, const char* role) {
    return std::ranges::any_of(mots, [&](const std::string& mot) { return joue(mot, role); });
}

/// « Combien », « quel client », « donne-moi », « il habite où »
bool demande(const francais::Mots& mots) {
    static const std::set<std::string> A_LA_FIN = {"qui", "ou", "quand"};
    return contient(mots, "demande") || (!mots.empty() && (joue(mots.front(), "reclame") || A_LA_FIN.contains(mots.back())));
}

/// « Sa femme est là », « je vais l'appeler moi-même », « merci »: somebody does or thinks something, and nothing is asked.
bool raconte(const francais::Mots& mots) {
    if (mots.empty()) return true;
    // Must come before the tests below: a part that opens like a remark but holds a question word
    // is still asked.
    if (demande(mots) || contient(mots, "restreint")) return false;
    if (joue(mots.front(), "raconte") || std::ranges::all_of(mots, [](const auto& mot) { return joue(mot, "parole"); }))
        return true;
    if (std::ranges::count(mots, "qui")) return false;  // « mes clients qui sont des entreprises »
    const bool quelqu_un = joue(mots.front(), "possessif") || joue(mots.front(), "article");
    // Counted after the first word, which is skipped: here « dit » is the fifth word, the last one
    // within reach.
    constexpr std::size_t VERBE = 4;  // « la patronne du Nord dit »
    return quelqu_un && std::ranges::any_of(mots | std::views::drop(1) | std::views::take(VERBE),
                                            [](const auto& mot) { return joue(mot, "dit_ou_est"); });
}

/// One sentence without its remarks. « Hier c'était férié, mais on a vendu ? » is asked by its last words.
Question epurer(const std::string& phrase) {
    const auto membres = couper(phrase, ",()", false);
    std::vector<francais::Mots> mots;
    for (const std::string& membre : membres) mots.push_back(francais::mots(membre));
    // The question mark points to the last part only when no part asks by its own words; otherwise
    // a closing remark may still go to the story.
    const bool une_question = phrase.ends_with('?') && std::ranges::none_of(mots, demande);
    Question q;
    for (std::size_t i = 0; i < membres.size(); ++i) {
        const bool posee = une_question && i + 1 == membres.size();
        std::string& ou = !posee && raconte(mots[i]) ? q.recit : q.texte;
        ou += (ou.empty() ? "" : ", ") + membres[i];
    }
    return q;
}

}  // namespace

bool renvoie(std::string_view question) {
    return contient(francais::mots(question), "renvoi");
}

std::vector<Question> questions(std::string_view texte) {
    std::vector<Question> posees;
    std::string autour;
    const auto phrases = couper(texte, ".?!;\n", true);
    for (const std::string& phrase : phrases) {
        const francais::Mots mots = francais::mots(phrase);
        // A text of one sentence is never set aside here, even without a question mark.
        if (!phrase.ends_with('?') && !demande(mots) && phrases.size() > 1)
            autour += (autour.empty() ? "" : " ") + phrase;
        else
            posees.push_back(epurer(phrase));
        // A sentence that proved to be all remarks is dropped, its story with it.
        if (!posees.empty() && posees.back().texte.empty()) posees.pop_back();
    }
    // Waits for the end of the loop, so that a question also gets what is told after it.
    if (!autour.empty())
        for (Question& q : posees) q.recit += (q.recit.empty() ? "" : " ") + autour;
    // An empty result thus means either one bare question or nothing asked at all.
    const bool seule = posees.size() == 1 && posees[0].recit.empty();
    return seule ? std::vector<Question>() : posees;
}

}  // namespace assistant::recit
