#pragma once
// An operation asks today what it asked yesterday. Between one writing and the next, the questions of last time go to the server
// with the first one, with the values of this time: each value was somewhere before, among the keys of the operation or in an
// earlier statement. What turns out not to be needed is no longer asked; nothing else depends on it.

#include "db/memoire_lectures.h"

namespace lectures_avancees {

/// Asks this question together with those that followed last time, and keeps their answers; false when it has to be asked alone.
bool demander(LecturesGroupees::Memoire& m, const std::shared_ptr<ReglagesConnus>& connus,
              const LecturesGroupees::Lecteur& lecteur, const std::string& sql, const Params& params, bool en_bloc);
/// This question was answered by what is known: it was not asked ahead for nothing.
void noter_l_usage(LecturesGroupees::Memoire& m, ReglagesConnus& connus, std::string_view sql);

}  // namespace lectures_avancees
