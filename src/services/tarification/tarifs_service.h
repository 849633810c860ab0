#pragma once
// Which price category prices an article for a client, and at what price.
//
// Each level may have a default category: the client, the article, its family and the families above, the company.
// The most precise one that has a price wins; without any, the price of the article's own record serves.
//
// The category in force for an article, the first of those without a client, is the one whose price its sheet asks for, and
// says whether that price includes taxes. The record keeps the same price without them.

#include "db/base_model.h"
#include "modules/devise.h"

namespace tarifs_service {

enum class Origine { CLIENT, ARTICLE, FAMILLE, APPLI };
/// "client", "article", "famille", "application", translated.
std::string libelle(Origine origine);

struct Tarif {
    std::string code, libelle;
    bool est_ttc = false;  // its prices include taxes
    double prix = 0;       // of the article, in the category's own terms; 0 when it has none
    Origine origine = Origine::APPLI;
    std::string origine_code = {};  // the client, article or family whose default it is
};
/// The default categories that may price an article, the most precise first. Those no longer in use are passed over.
std::vector<Tarif> tarifs_candidats(DatabaseWorker& db, std::string_view article_code, std::string_view client_code = {});
/// The same for an article as a sheet holds it: its `code`, `famille_code` and `code_type_tarif_defaut`.
std::vector<Tarif> tarifs_candidats(DatabaseWorker& db, const Row& article, std::string_view client_code = {});

/// What the article's record asks, before taxes, and what a price with taxes is over the same without.
struct PrixFiche {
    double ht = 0;
    double coefficient_ttc = 1;
};
struct PrixVente {
    double prix = 0;                  // with taxes when the category says so
    std::optional<Tarif> tarif = {};  // nothing: without taxes, and without category
    double ht(double coefficient_ttc) const;
    double ttc(double coefficient_ttc) const;
};
/// Where a category with taxes has no price, that of the record is told with them too, in coins that exist.
PrixVente prix_vente(const std::vector<Tarif>& candidats, const PrixFiche& fiche, const Devise& devise);
PrixVente prix_vente(DatabaseWorker& db, std::string_view article_code, const PrixFiche& fiche,
                     std::string_view client_code = {});

/// What a record asks before taxes once categories are taken into account, for who knows nothing of them: a row of `articles`.
double prix_demande_ht(DatabaseWorker& db, const Row& article);

/// The category that a stored line names, in use or not.
std::optional<Tarif> tarif_par_code(DatabaseWorker& db, std::string_view code);

/// Every category, by label: those no longer in use are told as such, so that a record that names one keeps it.
std::vector<modeles::Choix> choix_tarifs(DatabaseWorker& db);
// Who may change price categories: else a DroitRefuse ----------------------------------------------------------------

/// An article of the category may have no price there yet.
void affecter_article(DatabaseWorker& db, std::string_view tarif, std::string_view article);
void retirer_article(DatabaseWorker& db, std::string_view tarif, std::string_view article);
/// Makes the category the client's own, in place of the one that he had. Taking him away leaves him none, unless another
/// has become his since.
void affecter_client(DatabaseWorker& db, std::string_view tarif, std::string_view client);
void retirer_client(DatabaseWorker& db, std::string_view tarif, std::string_view client);
/// The company's default; none for an empty code.
void definir_defaut_appli(DatabaseWorker& db, std::string_view code);

// With a record, in its block ------------------------------------------------------------------------------------------

/// What an article costs in a category, with taxes and without: as who may change articles says. Two zeros take it out.
void definir_prix(DatabaseWorker& db, std::string_view tarif, std::string_view article, double prix_ht, double prix_ttc);
/// The price of the record was changed where no category shows: the category in force, if it has one, asks the same from now on.
void suivre_fiche(DatabaseWorker& db, std::string_view article);
/// A price came into the category without a sheet, with taxes or without: the other one follows, and so does the record's where
/// the category is in force.
void suivre_prix(DatabaseWorker& db, std::string_view tarif, std::string_view article);
/// Lists a client under his own category and no other, after his record changed.
void ranger_client(DatabaseWorker& db, std::string_view client);

}  // namespace tarifs_service
