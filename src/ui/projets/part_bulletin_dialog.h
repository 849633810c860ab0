#pragma once
// How much of one payslip, or of several, a project bears: a percentage, or the time that was spent on it.

#include "services/projets/parts_bulletins.h"

class wxWindow;

/// Nothing when the user gives up. `actuelle` is the payslip as the project bears it now.
std::optional<parts_bulletins::Saisie> demander_part(wxWindow* parent, DatabaseWorker& db,
                                                     const std::vector<std::int64_t>& bulletins, const Row& actuelle = {});
