// Vernalis, the management suite.
#include "config/produit.h"
#include "config/programme.h"
#include "migrations/schema.h"
#include "ui/accueil/demarrage.h"

// Nothing here reads this constant; `gnu::used` makes the compiler keep it in the program all the
// same.
[[gnu::used]] static constexpr programme::Marque MARQUE("vernalis", SCHEMA_VERSION);

int main(int argc, char** argv) {
    return demarrage::executer(produit::VERNALIS, argc, argv);
}
