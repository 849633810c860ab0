/*
 * Decodes a whole `.xz` file in memory with liblzma, growing the result as it comes.
 */
#include "utils/xz.h"

#include "base/fichiers.h"

#include <lzma.h>
#include <stdexcept>

namespace xz {

std::string lire(const std::filesystem::path& fichier) {
    const std::string comprime = fichiers::lire(fichier).value_or("");
    lzma_stream flux = LZMA_STREAM_INIT;
    // No memory limit is set for the decoder.
    lzma_ret etat = lzma_stream_decoder(&flux, UINT64_MAX, 0);
    flux.next_in = reinterpret_cast<const std::uint8_t*>(comprime.data());
    flux.avail_in = comprime.size();
    std::string contenu;
    while (etat == LZMA_OK) {
        const std::size_t recu = contenu.size();
        // Adds room for 16 MiB, then cuts what stayed unused: 20 MiB take a turn of 16 and one of
        // 4.
        contenu.resize(recu + (std::size_t(16) << 20));
        flux.next_out = reinterpret_cast<std::uint8_t*>(contenu.data()) + recu;
        flux.avail_out = contenu.size() - recu;
        etat = lzma_code(&flux, LZMA_FINISH);
        contenu.resize(contenu.size() - flux.avail_out);
    }
    lzma_end(&flux);
    // A missing file was read as empty and a truncated one never reaches its end mark, so both
    // throw here.
    if (etat != LZMA_STREAM_END) throw std::runtime_error("xz: " + std::to_string(etat));
    return contenu;
}

}  // namespace xz
