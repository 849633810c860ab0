// Caldor, the point of sale on the same bases.
#include "config/produit.h"
#include "config/programme.h"
#include "migrations/schema.h"
#include "ui/accueil/demarrage.h"

[[gnu::used]] static constexpr programme::Marque MARQUE("caldor", SCHEMA_VERSION);

int main(int argc, char** argv) {
    return demarrage::executer(produit::CALDOR, argc, argv);
}
