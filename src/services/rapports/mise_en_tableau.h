#pragma once
// What all reports write alike: rows of indicators under their columns, totals and captions.

#include "services/rapports/rapports.h"

namespace rapports {

/// Each column takes the value of its name.
Reponse mettre_en_tableau(std::string titre, std::vector<ColonneTableau> colonnes, const std::vector<Row>& rows);
/// Sums of these columns under the others; "TOTAL" stands first. Nothing without rows.
void totaliser(Tableau& tableau, const std::vector<std::string_view>& colonnes);
double somme(const std::vector<Row>& rows, std::string_view colonne);

/// How many rows of a long list are shown; their sums are those of all of it. A spreadsheet gets every one.
inline constexpr std::int64_t MONTREES = 50'000;
/// So many, or 0 for all.
std::int64_t montrees(const Demande& d);
void dire_les_premieres(Tableau& tableau);
struct Premieres {
    std::vector<Row> rows = {};
    std::map<std::string, double, std::less<>> sommes = {};
    std::int64_t nombre = 0;

    /// `depuis` follows FROM, with its conditions. A second call adds to the first.
    void lire(DatabaseWorker& db, const Demande& d, const std::string& champs, const std::string& sommes_sql,
              const std::string& depuis, const Params& valeurs, const std::string& ordre);
    /// Puts the rows of several calls together, the latest first.
    void meler(const Demande& d, std::string_view date);
    /// Sums under these columns, and whether rows are missing above them.
    void conclure(Tableau& tableau, const std::vector<std::string_view>& colonnes) const;
};

/// "Facture de vente" by its code, translated.
std::map<std::string, std::string> noms_des_types(DatabaseWorker& db);
/// What opens each row, by the value that it has there.
void ouvrir(Reponse& reponse, const std::vector<Row>& rows, const char* ecran, std::string_view cle);
/// Where nobody was said to be the client of the counter, who buys without a name is in no list of clients; else nothing.
std::string sans_client(DatabaseWorker& db);
/// The families whose articles may be in stock, for a filter: by their names.
std::vector<Entree> familles_en_stock(DatabaseWorker& db);
/// A rate with one decimal, or "—".
Value en_taux(const Value& taux);

inline const Filtre PERIODE{Filtre::PERIODE};
inline const Filtre PERIMETRE{Filtre::PERIMETRE};

// The reports themselves, by what they are about: `pages` puts them into their screens.

extern const Rapport CHIFFRE_D_AFFAIRES, ACHATS, ARTICLES, ARTICLES_PAR_MOIS, FAMILLES, MEILLEURES_VENTES, INVENDUS;  // sales
extern const Rapport BALANCE_CLIENTS, BALANCE_FOURNISSEURS, CLIENTS_PAR_MOIS, FOURNISSEURS_PAR_MOIS, STOCK;           // parties
extern const Rapport JOURNAL_VENTES, JOURNAL_ACHATS, JOURNAL_RETOURS, JOURNAL_CAISSE, JOURNAL_ECRITURES,
    BALANCE_GENERALE;  // books
extern const Rapport JOURNAL_DEPENSES, GRAND_LIVRE_CLIENTS, GRAND_LIVRE_FOURNISSEURS, GRAND_LIVRE_EMPLOYES, GRAND_LIVRE_STOCKS;
extern const Rapport RECETTES, TVA, DEPENSES_DETAILLEES, RESULTAT, LIVRE_DE_PAIE;  // money

}  // namespace rapports
