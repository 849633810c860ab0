#pragma once
// Sends the translations of this station to the server that collects them for the shipped catalogues. What leaves the station is
// a French text, its translation, the language, the version of the program and the station's anonymous identifier.

#include "services/traduction/traduction_service.h"
#include "utils/http.h"

namespace traduction_client {

inline constexpr std::size_t TAILLE_LOT = 200;  // translations of one request

/// Where they go: `ORIFLAM_TRADUCTIONS_URL`, read once, or the usual server; and the name of that one.
const std::string& url_serveur();
std::string hote_serveur();

class ErreurEnvoi : public traduction_service::TraductionError {
public:
    /// `hors_ligne`: nothing was decided, and a later try may succeed.
    explicit ErreurEnvoi(const std::string& message, std::string refus = {}, bool hors_ligne = false)
        : TraductionError(message),
          refus(std::move(refus)),
          hors_ligne(hors_ligne) {}

    std::string refus;  // the server's code
    bool hors_ligne;
    int envoyees = 0;  // by the requests that were accepted before
};

/// Sends all that waits, request by request, and gives how many were sent. `progression` hears how many are, of how many, after
/// each. Keeps its thread. The first request that fails ends it; what was accepted stays marked as sent. Throws ErreurEnvoi, or
/// http::Annule.
int envoyer(std::string_view code, const std::function<void(int faites, int total)>& progression = {},
            const http::Options& options = {.delai = std::chrono::seconds(15)}, const std::string& serveur = url_serveur());

}  // namespace traduction_client
