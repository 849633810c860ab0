#pragma once
// Which product of the suite is running: Vernalis, or Caldor, its point of sale. The programs choose it as
// their very first act, since start-up reads names and folders from it.

#include <set>
#include <string>
#include <vector>

struct Produit {
    std::string code;
    std::string nom;                        // in window titles, and the folder of the user's data
    std::string maj;                        // update channel
    std::vector<std::string> miroirs;       // update mirrors, in the order they are tried
    std::vector<std::string> cles_maj;      // the public keys of who signs updates, in hexadecimal: any of them is believed
    std::set<std::string> modules_imposes;  // optional modules that are always open in this product
};

namespace produit {

extern const Produit VERNALIS;
extern const Produit CALDOR;
/// Who receives the translations that users send.
extern const char* const SERVEUR_TRADUCTIONS;
/// The product of a code, or null.
const Produit* par_code(const std::string& code);

void choisir(const Produit& produit);
const Produit& actuel();
bool est_caldor();

}  // namespace produit
