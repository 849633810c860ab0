#pragma once
// What a subscription costs by the length of its periods: the grid of each article, and the company's scale from which the
// prices of a grid are proposed. A grid acts on sales alone.

#include "modules/abonnements_model.h"
#include "services/abonnements/abonnements_reglages.h"

namespace abonnements_durees {

using abonnements_model::Duree;

/// To sort durations and to compare commitments: a month counts 30.4375 days.
double jours(const Duree& duree);

struct Ligne {
    Duree duree;       // of a period, in its shortest form
    double valeur;     // the price of one period without taxes; on the scale, a discount in percent
    Duree engagement;  // the shortest commitment; 0 is none
    friend bool operator==(const Ligne&, const Ligne&) = default;
};
using Lignes = std::vector<Ligne>;
/// The shortest duration first.
void ranger(Lignes& lignes);

// Grids ------------------------------------------------------------------------------------------------------------

/// Empty for an article that is sold at any duration.
Lignes grille(DatabaseWorker& db, std::string_view article_code);
std::optional<Ligne> prix_duree(DatabaseWorker& db, std::string_view article_code, const Duree& periode);
/// May the user change grids?
bool peut_modifier_grille();
/// Replaces the grid of an article of a subscription family. Contracts keep their prices.
void enregistrer_grille(DatabaseWorker& db, const std::string& article_code, const Lignes& lignes);

struct Engagement {
    Duree duree;
    std::string article_code, designation;  // that asks for it
};
/// The longest commitment that these articles ask for at this period.
std::optional<Engagement> engagement_minimum(DatabaseWorker& db, const std::vector<std::string>& article_codes,
                                             const Duree& periode);

// The scale --------------------------------------------------------------------------------------------------------

/// Six durations without discount, until the company writes its own.
Lignes bareme_origine();
Lignes bareme(DatabaseWorker& db);
void enregistrer_bareme(DatabaseWorker& db, const Lignes& lignes);
/// The grid that the scale gives an article, from the price of its record. Nothing is written.
Lignes proposer(DatabaseWorker& db, std::string_view article_code);

}  // namespace abonnements_durees
