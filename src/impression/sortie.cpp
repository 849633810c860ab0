/*
 * Passes the content to fichiers::ecrire and turns a file system error into the ErreurMetier shown
 * to users, path first and reason under it; other exceptions go through unchanged.
 */
#include "impression/sortie.h"

#include "base/erreurs.h"
#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "utils/langues.h"

void ecrire_sortie(const std::filesystem::path& chemin, std::string_view contenu) {
    try {
        fichiers::ecrire(chemin, contenu);
    } catch (const std::filesystem::filesystem_error& e) {
        refuser_sortie(fichiers::en_texte(chemin) + "\n" + en_mots(e.code()));
    }
}

void refuser_sortie(std::string_view raison) {
    throw ErreurMetier(tr("Le fichier ne peut pas être écrit : {exc}", {{"exc", raison}}));
}
