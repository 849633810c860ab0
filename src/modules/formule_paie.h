#pragma once
// The formulas of pay items, "MIN(ASSIETTE_COTISABLE, 1500000) * 0.025": text typed by a user or read from a file, of which
// nothing but arithmetic is ever computed. A name that nobody knows is refused, never taken for 0: on a payslip a wrong
// amount is worse than none.

#include "base/erreurs.h"

#include <array>
#include <map>
#include <optional>
#include <set>
#include <string_view>

/// The message is ready to show.
class FormuleInvalide : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

namespace formule_paie {

/// Beside the codes of the pay items computed so far.
inline constexpr std::array VARIABLES = {"SALAIRE_BASE", "ASSIETTE_COTISABLE", "TOTAL_GAINS", "ANCIENNETE_MOIS"};
inline constexpr std::array FONCTIONS = {"MIN", "MAX", "ABS", "ARRONDI"};

using Variables = std::map<std::string, double, std::less<>>;
using Noms = std::set<std::string, std::less<>>;

double evaluer(std::string_view formule, const Variables& variables = {});
/// Refuses a formula that names something else than the variables above and `admis`, or that can't be computed with 1 for
/// each of them. Without `admis`, any name will do.
void valider(std::string_view formule, const std::optional<Noms>& admis = {});
/// The names that it uses, functions aside; none when it can't be read.
Noms noms_cites(std::string_view formule);

}  // namespace formule_paie
