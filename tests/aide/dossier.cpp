/*
 * Makes a randomly named temporary folder and points VERNALIS_DONNEES to it until the object goes.
 */
#include "aide/dossier.h"

#include "base/fichiers.h"

#include <cstdlib>
#include <random>

DossierDeTest::DossierDeTest() {
    const char* avant = std::getenv("VERNALIS_DONNEES");
    // Copied, since `setenv` below may invalidate the pointer.
    avant_ = avant ? avant : "";
    chemin_ = std::filesystem::temp_directory_path() / ("vernalis-test-" + std::to_string(std::random_device{}()));
    std::filesystem::create_directories(chemin_);
    setenv("VERNALIS_DONNEES", fichiers::en_texte(chemin_).c_str(), 1);
}

DossierDeTest::~DossierDeTest() {
    setenv("VERNALIS_DONNEES", avant_.c_str(), 1);
    // With an error code, a failed removal doesn't throw out of the destructor.
    std::error_code ignoree;
    std::filesystem::remove_all(chemin_, ignoree);
}

std::filesystem::path DossierDeTest::poser(std::string_view nom, std::string_view contenu) const {
    fichiers::ecrire(chemin_ / nom, contenu);
    return chemin_ / nom;
}

std::string DossierDeTest::lire(std::string_view nom) const {
    // A missing file reads as empty.
    return fichiers::lire(chemin_ / nom).value_or("");
}
