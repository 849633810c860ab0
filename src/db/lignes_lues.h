#pragma once
// The lines under a record, as its sheet read them: the components of a kit, the discounts of a client. `BaseModel::attendre`
// tells a user which of his fields another station has written meanwhile; this tells him of lines. Whoever writes them does so as
// ever:
//
//     LignesLues lues;
//     lues.lire(listes, article);                               // when the sheet opens
//     lues.proteger(article, [&] { return ecrire(article); });  // throws LignesChangees rather than undo theirs

#include "db/base_model.h"

#include <set>

struct ListeDeLignes {
    const char* titre;  // what people call these lines
    const ModelDef& modele;
    const char* parent;      // the column that names whose they are
    const char* champ = "";  // one of the record that says the same as its line here: who was asked about it isn't asked again
    /// What people write in a line: neither whose it is nor its place among the others.
    std::vector<std::string> colonnes() const;
    /// Those of them that tell it from the others; none where places do.
    std::vector<std::string> cles() const;
};

/// Saving would undo what another station has written in the same lines since they were read. Everything is as it was; the same
/// save, made again, passes.
class LignesChangees : public FicheChangee {
public:
    LignesChangees(const ListeDeLignes& liste, std::vector<Row> siennes, std::vector<Row> retirees);
    const ListeDeLignes& liste;
    const std::vector<Row> siennes, retirees;  // what it has put there, and what it has taken away
};

class LignesLues {
public:
    /// `listes` lives as long as this. A new record has no lines.
    void lire(const std::vector<ListeDeLignes>& listes, const BaseModel& fiche);
    /// Runs what writes the record with its lines, in one block. What the other station has written in lines that this one left
    /// alone stays.
    bool proteger(BaseModel& fiche, const std::function<bool()>& ecrire);
    /// The same save, made again, leaves these lines as the other station has them. False where nothing tells lines apart: then
    /// all of them are to be read again.
    bool garder(const LignesChangees& changees);
    /// Puts them under a record that is made again, for another station has deleted it with them. In the block that makes it.
    void rendre(const BaseModel& fiche) const;

private:
    struct Lue {
        const ListeDeLignes* liste;
        std::vector<Row> lignes;
        std::set<std::string> gardees = {};  // the keys of lines that stay as the other station has them
    };
    void comparer(BaseModel& fiche, Lue& lue, std::vector<Row> avant) const;

    std::vector<Lue> lues_;
};
