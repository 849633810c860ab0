#pragma once
// The translations that people of this station give to the texts of the program. The shipped catalogues are only read; what is
// typed here goes into `config/traductions/<code>.json`, lies over them, and is shown at once.
//
//     for (const Entree& e : traduction_service::entrees("wo")) …
//     const Entree e = traduction_service::enregistrer("wo", "Enregistrer", "Denc");
//
// Nothing is kept between two calls: each reads the files again, on any thread.

#include "base/erreurs.h"
#include "services/droits/acte.h"
#include "utils/langues.h"

namespace traduction_service {

/// A rule that a translation breaks, ready to show.
class TraductionError : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

enum Etat {
    NON_TRADUIT,    // shows in French
    APPROXIMATIVE,  // shipped, written by a machine
    REVUE,          // shipped, and read by a person
    PERSONNELLE,    // typed on this station: it wins
};
/// French source texts, by state.
extern const char* const LIBELLES_ETAT[4];

/// One text of one language.
struct Entree {
    std::string source, traduction;
    Etat etat = NON_TRADUIT;
    std::string livree;    // the shipped translation, empty without one
    bool envoyee = false;  // the collection server has this very translation

    bool a_envoyer() const { return etat == PERSONNELLE && !envoyee; }
};

struct Comptes {
    int par_etat[4] = {};
    int a_envoyer = 0, total = 0;
};

inline constexpr std::size_t LONGUEUR_MAX = 2000;  // characters of a translation

bool peut_traduire();
Acte exiger_droit();  // throws DroitRefuse

/// The codes of the languages that can be translated.
std::vector<std::string> langues();
/// The French texts of the program.
std::vector<std::string> textes_source();

/// All texts of a language in the order of their French; and one of them.
std::vector<Entree> entrees(std::string_view code);
Entree entree(std::string_view code, std::string_view source);
Comptes compter(const std::vector<Entree>& entrees);
/// Of each language.
std::vector<std::pair<std::string, Comptes>> compter_langues();

/// The translation without the blanks around it; throws a TraductionError that says which rule it breaks.
std::string verifier(std::string_view code, std::string_view source, std::string_view traduction);
/// Both give the text as it then stands. Taking back returns to the shipped translation, or to French.
Entree enregistrer(std::string_view code, std::string_view source, std::string_view traduction);
Entree retirer(std::string_view code, std::string_view source);

// For the upload ---------------------------------------------------------------------------------------------

/// The station's translations that the server has not yet, by French text.
langues::Textes a_envoyer(std::string_view code);
/// What was typed anew meanwhile stays to be sent. Gives how many were marked.
int marquer_envoyees(std::string_view code, const langues::Textes& envoyees);
/// 32 hexadecimal digits, drawn once: they tell nothing of the station, of its users or of the company.
std::string identifiant_poste();

}  // namespace traduction_service
