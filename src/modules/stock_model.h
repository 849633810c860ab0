#pragma once
// What lists of stock, movements and lots select, and the totals below them.

#include "db/base_model.h"

namespace stock_model {

/// STOCK_ARTICLES: `disponibilite` is "EN_STOCK" or a `statut_stock`; what is empty selects nothing.
struct FiltreArticles {
    std::string texte = {}, famille_code = {}, fournisseur_code = {}, disponibilite = {};
};
modeles::Recherche recherche(const FiltreArticles& filtre);

/// What there is of an article, all depots together.
double a_du_stock(DatabaseWorker& db, std::string_view article_code);

/// MOUVEMENTS_STOCK: a depot is the one that goods leave or enter; both dates are included. Among millions of rows,
/// `services/stock/liste_mouvements.h` finds a page and the totals at once.
struct FiltreMouvements {
    std::string texte = {}, article_code = {}, depot_code = {}, type_mouvement = {}, sens = {};
    std::string date_debut = {}, date_fin = {}, projet_code = {};
    std::optional<std::vector<std::string>> depots_permis = {};  // all, unless told
};
/// `ordre_des_dates` has a page read in the order of the list, whatever the depot: for depots that move every day.
modeles::Recherche recherche(const FiltreMouvements& filtre, bool ordre_des_dates = false);

struct Totaux {
    std::int64_t nombre = 0;
    double quantite = 0, valeur = 0;
};
/// What a movement moved, in base units, never negative: its `quantite` is in the unit of its document. In SQL, and of a row.
inline constexpr const char* QUANTITE_DE_BASE =
    "ABS(CASE WHEN type_mouvement = 'INVENTAIRE' OR COALESCE(document_numero, '') <> '' THEN stock_apres - stock_avant"
    " ELSE quantite END)";
double quantite_de_base(const Row& mouvement);
/// In SQL: goods that were lost. An exit typed by hand is one when its reason says so; the rest was used, or given.
extern const std::string PERTES;

struct TotauxMouvements : Totaux {
    std::map<std::string, Totaux> sens;  // "ENTREE", "SORTIE", "TRANSFERT"
};
/// Of a whole selection, and of movements already read. Where goods came in and went out, the total is what remains.
TotauxMouvements totaux(DatabaseWorker& db, const modeles::Recherche& mouvements);
TotauxMouvements totaux(const std::vector<Row>& mouvements);

/// The types that movements have, and the projects that carry some, the latest first: those of one user when
/// `createur` names him.
std::vector<std::string> types_presents(DatabaseWorker& db);
std::vector<modeles::Choix> projets_presents(DatabaseWorker& db, std::string_view createur = {});

/// Why a lot that still holds goods is not deleted.
std::string refus_lot_en_stock();

/// LOTS_ARTICLES, the lot to sell or withdraw first at the top.
struct FiltreLots {
    std::string texte = {}, article_code = {}, statut_peremption = {};
    bool en_stock = false;
};
modeles::Recherche recherche(const FiltreLots& filtre);

struct FiguresLots {
    std::int64_t total = 0, en_stock = 0;
    std::int64_t perimes = 0, alertes = 0, bloques = 0;  // of the lots in stock
    double valeur_perimee = 0;
};
FiguresLots figures_lots(DatabaseWorker& db);

/// What `view_lots_peremption` tells of a lot, in the order in which screens offer it.
extern const EntreesDef STATUTS_PEREMPTION;
/// Codes and their French labels.
using Libelles = std::vector<std::pair<const char*, const char*>>;
extern const Libelles TYPES_MOUVEMENT;
/// What people call a movement; a type without a label comes back as it is.
std::string libelle_mouvement(std::string_view type_mouvement);

}  // namespace stock_model
