#pragma once
// The reports: each says what may be asked, and gives the table that answers. One panel shows, prints and exports them all
// (`ui/rapports/rapport_panel.h`); who has no window calls `lire` just as well. Their figures are those of `indicateurs.h`.
//
//     for (const rapports::Rapport* r : rapports::pages(db, "rapports_ventes")) … r->lire(db, {.periode = periode_par_defaut()});

#include "base/tableau.h"
#include "config/modules.h"
#include "config/permissions.h"
#include "config/vn_theme.h"
#include "services/rapports/indicateurs.h"

#include <map>

namespace rapports {

using indicateurs::Periode;

struct Demande {
    Periode periode = {};
    PerimetreVentes perimetre = PerimetreVentes::TOUT;
    std::string recherche = {};
    std::map<std::string, std::string, std::less<>> choix = {};  // by the name of the filter; empty for all
    std::int64_t premieres = 0;  // only so many rows, without totals, of a report that has a first page
    bool papier = false;         // to be printed: of a ledger, each account apart
    bool tableur = false;        // for a spreadsheet: every row of a long one, and one number a cell where several are shown

    std::string choisi(std::string_view nom) const;
    friend bool operator==(const Demande&, const Demande&) = default;
};

struct Entree {
    std::string libelle;  // French
    std::string valeur;
};
/// What a user may ask; `nom` is where his choice stands in `Demande::choix`. A period that has one offers whole months and
/// years.
struct Filtre {
    enum Genre { PERIODE, PERIMETRE, RECHERCHE, CHOIX, CASE } genre;
    const char* libelle = "";  // the hint of a search, what a box says, what a choice is about
    const char* nom = "";
    std::vector<Entree> entrees = {};                   // the first one is where it opens
    std::vector<Entree> (*lire)(DatabaseWorker&) = {};  // those that follow, as the base has them now
    int largeur = 150;
};

/// What a row stands for, opened by a double click: a record, under the screen that lists its like (the type, for a document),
/// or, without screen, the pieces behind it.
struct Cible {
    std::string ecran = {};
    Value cle = {};
};
/// Without columns when a day that the report needs is missing: what was shown before stays.
struct Reponse {
    Tableau tableau;
    std::vector<Cible> cibles = {};  // one a row, or none
};

/// Drawn from the table itself: its rows, the oldest first when they are months.
struct Graphique {
    const char* titre;
    const char* libelles;  // columns, by name
    std::vector<const char*> series;
    int premiers = 0;  // the largest of the first series; 0: all rows
};

struct Rapport {
    std::string id;      // of its list and of the file of an export: "rapport_ca"
    const char* onglet;  // French
    std::vector<Filtre> filtres;
    Reponse (*lire)(DatabaseWorker& db, const Demande& demande);
    std::vector<vn_theme::Couleur> puces = {};  // of its figures
    const char* etat = "";                      // the column whose word colours the row
    bool premiere_page = false;                 // it may be long: its first rows can be had at once
    bool autre_tableur = false;                 // spreadsheets ask for a table of their own
    bool autre_papier = false;                  // paper too
    std::optional<Graphique> graphique = {};
    /// The pieces behind a row: they add up to it.
    Reponse (*pieces)(DatabaseWorker& db, const Demande& demande, const Value& cle) = {};
    Ressource droit_pieces = "entetes_documents";  // who may list these sees them
    Ressource droit = "";                          // who may list these sees the report; all who open its screen when empty
    std::optional<Module> module = {};             // without which it has nothing to say
};

/// What a screen of reports holds on this base, by its identifier: "rapports_ventes", "rapports_achats", "rapports_finances",
/// "rapports_clients", "rapports_fournisseurs".
std::vector<const Rapport*> pages(DatabaseWorker& db, std::string_view ecran);

/// Whole months up to this day: this year from July on, else the last six.
Periode periode_par_defaut(const Date& jour = Date::aujourdhui());

}  // namespace rapports
