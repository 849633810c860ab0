/*
 * Finds the mark that a program carries in its own bytes and splits it into name, version, system
 * and schema. The file is read block by block, never held whole, and the first well-formed mark
 * ends the search.
 */
#include "config/programme.h"

#include "base/textes.h"

#include <fstream>

namespace programme {

std::optional<Programme> lire(const std::filesystem::path& fichier) {
    constexpr std::size_t BLOC = 1 << 20, MARQUE = sizeof(Marque::texte);
    std::ifstream flux(fichier, std::ios::binary);
    std::string lu;
    while (flux) {
        const std::size_t reste = lu.size();
        lu.resize(reste + BLOC);
        flux.read(lu.data() + reste, BLOC);
        lu.resize(reste + static_cast<std::size_t>(flux.gcount()));
        for (std::size_t i = 0; (i = lu.find(Marque::DEBUT, i)) != lu.npos; ++i) {
            const std::string_view suite = std::string_view(lu).substr(i + Marque::DEBUT.size(), MARQUE);
            const auto mots = decouper(suite.substr(0, suite.find('\n')), " ");  // the name of the mark stands elsewhere too
            if (suite.find('\n') != suite.npos && mots.size() == 4) return Programme{mots[0], mots[1], mots[2], mots[3]};
        }
        // Keeps the last 80 bytes: a mark cut by the end of this block is then found whole with
        // the next one.
        lu.erase(0, lu.size() - std::min(lu.size(), MARQUE));
    }
    return {};
}

}  // namespace programme
