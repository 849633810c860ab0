#pragma once
// Finding the article that somebody types, scans or picks for a line.

#include "db/database_worker.h"
#include "modules/documents_model.h"

namespace recherche_articles {

/// What a line needs to know of its article.
struct Article {
    std::string code, designation;
    double prix_vente_ht = 0;           // of a base unit
    double prix_achat_ht = 0;           // the same
    std::string unite = {};             // the name of a base unit
    double coefficient_conversion = 1;  // base units in one purchase unit
    std::string unite_achat = {};       // the name of that one
    std::string conditionnement_vente_defaut = {}, conditionnement_achat_defaut = {};
    bool vendre_en_negatif = true;
    bool est_actif = true;
    double stock_disponible = 0;          // filled by the searches
    std::int64_t conditionnement_id = 0;  // whose barcode was scanned, instead of the article's
};

/// By its code, in any case of letters, in use or not.
std::optional<Article> lire(DatabaseWorker& db, std::string_view code);
/// What it asks, for `DatabaseWorker::prevoir`.
Question question(std::string_view code);

// The searches leave out the articles no longer in use.

/// The article whose code, else barcode, is this text; else the one whose packaging has it.
std::optional<Article> chercher_article(DatabaseWorker& db, std::string_view valeur, Sens sens = Sens::VENTE);
/// What it asks first.
Question question_cherche(std::string_view valeur);

/// The same for who looks in columns of his own, the first one first, among the `articles a` of a condition. Knows no stock.
std::optional<Article> designe_par(DatabaseWorker& db, std::string_view valeur, std::initializer_list<const char*> colonnes,
                                   const std::string& condition);

struct Filtre {
    std::string texte = {};       // in the code, the barcode or the designation
    std::string depot_code = {};  // the stock is that of this depot, instead of all
    std::string famille_code = {};
    std::optional<bool> abonnement = false;  // true: those of subscriptions alone; nothing: all
};
/// The first ones by code, after those whose code or designation is the text.
std::vector<Article> rechercher_articles(DatabaseWorker& db, const Filtre& filtre = {}, std::int64_t limite = 80);

}  // namespace recherche_articles
