#pragma once
// A table to print: what every list and report hands over to have it laid out as a PDF and shown.

#include "ui/outils/liste_colonnes.h"

class DatabaseWorker;

struct TableauImprime {
    std::string titre;
    std::string sous_titre = {};
    std::string filtres = {};  // the criteria in force
    std::vector<ListeColonnes::Colonne> colonnes;
    std::vector<std::vector<std::string>> lignes;
    std::vector<std::string> totaux = {};                           // one cell a column, or none
    std::vector<std::pair<std::string, std::string>> figures = {};  // label and value, above the table
};

/// Makes the PDF and shows it; throws when it can't be made. The program connects it to the printing layer.
using ApercuTableau = std::function<void(wxWindow* parent, DatabaseWorker& db, const TableauImprime& tableau)>;
inline ApercuTableau& apercu_tableau() {
    static ApercuTableau fonction;
    return fonction;
}
