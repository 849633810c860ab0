// Caldor, the point of sale on the same bases.
#include "config/produit.h"
#include "ui/accueil/demarrage.h"

int main(int argc, char** argv) {
    return demarrage::executer(produit::CALDOR, argc, argv);
}
