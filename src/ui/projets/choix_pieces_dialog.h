#pragma once
// The pieces that may still join a project, to be ticked.

#include "services/projets/pieces_projet.h"

class wxWindow;

/// Their ids; none when the user gives up.
std::vector<std::int64_t> choisir_pieces(wxWindow* parent, DatabaseWorker& db, pieces_projet::Categorie categorie,
                                         std::string_view titre, const std::string& projet);
