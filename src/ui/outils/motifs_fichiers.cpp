/*
 * Writes each extension in both cases and joins the patterns with semicolons: "png", "jpg" give
 * "*.png;*.PNG;*.jpg;*.JPG".
 */
#include "ui/outils/motifs_fichiers.h"

#include "base/textes.h"

#include <vector>

std::string motifs_fichiers(std::initializer_list<std::string_view> extensions) {
    std::vector<std::string> motifs;
    for (const auto extension : extensions)
        for (const std::string& ecrite : {minuscules(extension), majuscules(extension)}) motifs.push_back("*." + ecrite);
    return joindre(motifs, ";");
}
