// Vernalis, the management suite.
#include "config/produit.h"
#include "ui/accueil/demarrage.h"

int main(int argc, char** argv) {
    return demarrage::executer(produit::VERNALIS, argc, argv);
}
