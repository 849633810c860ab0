#pragma once
// A question in the middle of a story: « Le camion est là. On avait commandé combien de pneus ? » asks the second sentence, and
// « …, je trouve que ça chauffe trop » says nothing of what is asked.

#include <string>
#include <string_view>
#include <vector>

namespace assistant::recit {

struct Question {
    std::string texte;
    std::string recit = {};  // what is told beside it
};
/// What a text asks, each question by itself. Empty where it is nothing but one question.
std::vector<Question> questions(std::string_view texte);

/// It speaks of what was said before it: « lesquels », « il », « ça ».
bool renvoie(std::string_view question);

}  // namespace assistant::recit
