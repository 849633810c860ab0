#pragma once
// What the till offers: articles by family, by search and by scan, clients and ways to pay. All of it is read only, and paged:
// a large catalogue is never loaded.

#include "services/articles/recherche_articles.h"

#include <unordered_map>

namespace catalogue_pos {

struct Famille {
    std::string code, libelle;
};
/// Those that have something to sell, by label.
std::vector<Famille> familles(DatabaseWorker& db);

struct Article {
    std::string code, designation, designation_courte, famille_code, type_article;
    std::string image;        // `image_principale`, empty without a photo
    bool suivi_stock = true;  // else nobody counts it
};
struct Filtre {
    std::string famille_code = {};  // empty: all
    std::string texte = {};         // in the code, the designation or the barcode
};
/// By designation.
std::vector<Article> articles(DatabaseWorker& db, const Filtre& filtre = {}, const Page& page = {48, 0});
std::int64_t nombre(DatabaseWorker& db, const Filtre& filtre = {});
/// The till has something to sell.
bool vend(DatabaseWorker& db);
/// Some article has a photo: tiles leave room for it.
bool est_illustre(DatabaseWorker& db);

/// The article that has this barcode, else this code, in any case of letters; else the one whose packaging has it.
std::optional<recherche_articles::Article> article_scanne(DatabaseWorker& db, std::string_view saisie);

/// By article, what a depot has of those to sell; empty while stock is switched off.
std::unordered_map<std::string, double> stocks(DatabaseWorker& db, std::string_view depot_code,
                                               const std::vector<std::string>& articles);

struct Client {
    std::string code, nom, telephone;
};
/// Those who may buy, by name; `texte` is in the code, the name or a telephone number.
std::vector<Client> clients(DatabaseWorker& db, std::string_view texte = {}, std::int64_t limite = 40);

struct ModePaiement {
    std::string code, libelle;
    bool especes = false;
};
/// A ticket is paid on the spot: neither credit nor what amounts to it. Cash first, then by label.
std::vector<ModePaiement> modes_paiement(DatabaseWorker& db);

}  // namespace catalogue_pos
