#pragma once
// The update mirrors: looking for a newer version, and downloading it. Both keep their thread until they are done, and pass
// to the next mirror whenever one fails or serves what `maj_service.h` refuses.

#include "config/produit.h"
#include "services/maj/maj_service.h"
#include "utils/http.h"

/// No mirror could serve. The message is ready to show.
class MajIndisponible : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

namespace maj {

/// The newer version that the first mirror in good order offers; nothing when this one is up to date. Throws
/// MajIndisponible, or http::Annule.
std::optional<MiseAJour> chercher(const http::Options& options = {},
                                  const std::vector<std::string>& miroirs = produit::actuel().miroirs);

/// Downloads the package of an update, verifies it, and gives the mirror that it came from; `progression` hears how many
/// bytes have come. Throws MajIndisponible, and the next call goes on from what has come; MajImpossible when the disk refuses, or
/// http::Annule, and leaves no file then.
std::string telecharger(const MiseAJour& maj, const Chemin& destination,
                        const std::function<void(std::int64_t recus)>& progression, const http::Options& options = {},
                        const std::vector<std::string>& miroirs = produit::actuel().miroirs);

}  // namespace maj
