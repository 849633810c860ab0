#pragma once
// The words of a question as lists know them (`listes.h`): each is a concept of theirs, a name of the base, a period, a number,
// or a word that one of their columns may hold.

#include "services/assistant/noms.h"

namespace assistant::lecture {

/// What was read of a question, whatever list it is about.
struct Lue {
    Demande demande = {};
    std::vector<Noms::Mention> mentions = {}, exclues = {};  // « sauf le ciment »
    std::optional<periodes::Jours> passe = {}, avenir = {};
    bool suite = false;  // it goes on with what was said
    bool le = false;     // it speaks of something that it doesn't name
    bool en = false;     // it may: « y en a en route »

    bool dit(std::string_view mot) const { return std::ranges::count(demande.mots, mot) > 0; }
};

/// « Ce mois-là »: the first of those that were told.
bool dit_ce_jour_la(const francais::Mots& mots);

/// An account of the books begins so.
bool est_un_compte(DatabaseWorker& db, const std::string& numero);

/// Nothing where a word stays unexplained. `avant`: the days of the answer before. Throws an ErreurMetier for periods that make
/// no sense.
std::optional<Lue> expliquer(DatabaseWorker& db, std::string_view texte, const Date& aujourdhui,
                             const std::optional<periodes::Jours>& avant);

}  // namespace assistant::lecture
