#pragma once
// Answers from the manual, to who asks how something is done.

#include "services/assistant/reponse.h"

namespace assistant::aide_reponses {

/// Nothing when the manual says too little about it. `rubrique`: the topic of the screen on display, which comes first among
/// equals. `avant`: the question that it goes on with.
std::optional<Reponse> repondre(std::string_view question, std::string_view rubrique = {}, std::string_view avant = {});
/// What a screen is for; nothing for an unknown topic.
std::optional<Reponse> presenter_rubrique(std::string_view rubrique);

}  // namespace assistant::aide_reponses
