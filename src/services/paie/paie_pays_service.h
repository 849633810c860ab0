#pragma once
// The pay items of a country, settled at once from a file: rates, ceilings and formulas change by decree, and the program holds
// none itself. A set proves itself: each of its worked examples is computed anew, and one that contradicts its formulas is
// refused whole.
//
//     const Jeu jeu = lire(jeux_livres().front().chemin);
//     for (const Ecart& e : comparer(db, jeu)) …
//     appliquer(db, jeu, {"CNSS_SAL"});

#include "db/database_worker.h"
#include "modules/formule_paie.h"

#include <filesystem>

namespace paie_pays_service {

/// Why a set is refused, ready to show.
class JeuInvalide : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

struct Exemple {
    std::string titre;
    formule_paie::Variables variables;
    std::vector<std::pair<std::string, double>> attendu;  // pay item and amount
};
struct Jeu {
    std::string pays, libelle, mis_a_jour = {}, avertissement = {};
    std::vector<std::string> sources = {}, non_fournis = {};
    std::vector<Row> rubriques = {};  // `code` and what its calculation takes, as columns of `rubriques_paie`
    std::vector<Exemple> exemples = {};
};

struct JeuLivre {
    std::string pays, libelle, mis_a_jour;
    std::filesystem::path chemin;
};
/// Those that came with the program, by name. One that can't be used is left out, and the log says so.
std::vector<JeuLivre> jeux_livres();

Jeu lire(const std::filesystem::path& chemin);
/// The same from the text of a file.
Jeu lire_texte(std::string_view json);
void ecrire(const Jeu& jeu, const std::filesystem::path& chemin);

/// How a pay item is computed, in a few words.
std::string decrire(const Row& rubrique);

struct Ecart {
    enum Etat { NOUVELLE, MODIFIEE, IDENTIQUE } etat;
    std::string code, libelle, avant, apres;
};
/// What the set would change, pay item by pay item.
std::vector<Ecart> comparer(DatabaseWorker& db, const Jeu& jeu);

struct Bilan {
    int creees = 0, modifiees = 0, inchangees = 0;
};
/// Only for these codes. Accounts, and whether a pay item is in use, stay as they are; so do payslips already made.
Bilan appliquer(DatabaseWorker& db, const Jeu& jeu, const std::vector<std::string>& codes);

/// An employee who has a list of pay items of his own, without some of these contributions: his payslips go on without them.
struct SansCotisation {
    std::string employe_code, nom;
    std::vector<std::string> codes;
    bool cotise_ailleurs = false;  // he has contributions, and none is of this set: those of another country
};
std::vector<SansCotisation> employes_sans(DatabaseWorker& db, const Jeu& jeu, const std::vector<std::string>& codes);
/// Puts them on their lists.
void completer_listes(DatabaseWorker& db, const std::vector<SansCotisation>& employes);

/// The pay items in use, as a set.
Jeu exporter(DatabaseWorker& db, const std::string& pays, const std::string& libelle);

}  // namespace paie_pays_service
