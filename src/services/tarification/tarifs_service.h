#pragma once
// Which price category prices an article for a client, and at what price.
//
// Each level may have a default category: the client, the article, its family and the families above, the company.
// The most precise one that has a price wins; without any, the price of the article's own record serves.

#include "db/base_model.h"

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

struct PrixVente {
    double prix = 0;                  // with taxes when the category says so
    std::optional<Tarif> tarif = {};  // nothing: the price of the article's record, without taxes
};
/// A category with taxes applies even without a price, which is then 0: the price with taxes remains to be typed.
PrixVente prix_vente(DatabaseWorker& db, std::string_view article_code, double prix_fiche, std::string_view client_code = {});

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
/// Lists a client under his own category and no other, after his record changed.
void ranger_client(DatabaseWorker& db, std::string_view client);

}  // namespace tarifs_service
