/*
 * Sends the translations waiting on this station to a server, in batches. envoyer takes the list,
 * posts each batch through appeler and marks it as sent once the server has accepted it. The first
 * failure stops the run with an ErreurEnvoi that carries the number already accepted, and those
 * batches stay marked.
 */
#include "services/traduction/traduction_client.h"

#include "config/produit.h"
#include "config/version.h"
#include "services/droits/acte.h"
#include "utils/journal.h"

#include <cstdlib>
#include <nlohmann/json.hpp>

namespace traduction_client {

using Json = nlohmann::ordered_json;

static const Journal LOG("services.traduction.traduction_client");
static constexpr const char* PRODUIT = "vernalis";

const std::string& url_serveur() {
    static const std::string url = [] {
        // An empty variable counts as unset. The choice is made at the first call and kept until
        // the program ends. Final slashes are dropped because envoyer appends a path that begins
        // with one.
        const char* autre = std::getenv("ORIFLAM_TRADUCTIONS_URL");
        std::string adresse = autre && *autre ? autre : produit::SERVEUR_TRADUCTIONS;
        while (adresse.ends_with('/')) adresse.pop_back();
        return adresse;
    }();
    return url;
}

std::string hote_serveur() {
    // Takes the built-in address, whatever the environment says. The scheme is cut by its length
    // without a check, so the constant must begin with it.
    const std::string_view adresse = std::string_view(produit::SERVEUR_TRADUCTIONS).substr(std::string_view("https://").size());
    return std::string(adresse.substr(0, adresse.find('/')));
}

/// What the server's refusal means to the user.
static std::string message(const std::string& code, const std::string& du_serveur) {
    static constexpr std::pair<const char*, const char*> CONNUS[] = {
        {"TROP_DE_DEMANDES", a_traduire("Trop d'envois depuis cette connexion aujourd'hui. Réessayez demain.")},
        {"LANGUE_INCONNUE", a_traduire("Le serveur de traductions ne connaît pas cette langue.")},
        {"PRODUIT_INCONNU", a_traduire("Le serveur de traductions ne connaît pas ce logiciel.")},
    };
    // A known code gets our translated sentence; for others the server's own text is shown as it
    // came.
    for (const auto& [connu, texte] : CONNUS)
        if (code == connu) return tr(texte);
    return du_serveur.empty() ? tr("Le serveur de traductions a refusé l'envoi.") : du_serveur;
}

static std::string texte_de(const Json& reponse, const char* membre) {
    const auto it = reponse.find(membre);
    // A value that is not text is written as JSON, so a numeric code 12 reads "12" where a direct
    // conversion would throw.
    return it == reponse.end() || it->is_null() ? "" : it->is_string() ? it->get<std::string>() : it->dump();
}

/// Any value but false, null, 0 and an empty text.
static bool accepte(const Json& reponse) {
    const auto it = reponse.find("ok");
    return it != reponse.end() && !it->is_null() && *it != Json(false) && *it != Json(0) && *it != Json("");
}

/// One request. Returns when the server has accepted it.
static void appeler(const std::string& adresse, const Json& corps, const http::Options& options) {
    http::Reponse reponse;
    try {
        reponse = http::poster(adresse, corps.dump(), options);
    } catch (const http::Echec& e) {
        LOG.info("Serveur de traductions injoignable : %s", {e.what()});
        throw ErreurEnvoi(
            tr("Impossible de joindre le serveur de traductions.\nVérifiez la connexion Internet de ce poste, puis réessayez."),
            "", true);
    }
    // A refusal from 400 to 499 with a body goes on, since the body may say why.
    if (reponse.statut >= 500 || (reponse.statut >= 400 && reponse.corps.empty()))
        throw ErreurEnvoi(tr("Le serveur de traductions est momentanément indisponible (erreur {code}). Réessayez plus tard.",
                             {{"code", reponse.statut}}),
                          "", true);
    // Parsing without exceptions: an invalid body gives a discarded value, which is no object and
    // is refused with the rest.
    const Json json = Json::parse(reponse.corps, nullptr, false);
    if (!json.is_object()) throw ErreurEnvoi(tr("Réponse inattendue du serveur de traductions. Réessayez plus tard."), "", true);
    if (accepte(json)) return;
    const std::string code = texte_de(json, "code");
    throw ErreurEnvoi(message(code, texte_de(json, "message")), code);
}

int envoyer(std::string_view code, const std::function<void(int, int)>& progression, const http::Options& options,
            const std::string& serveur) {
    // The right is demanded before anything is read or sent.
    const Acte acte = traduction_service::exiger_droit();
    const langues::Textes attente = traduction_service::a_envoyer(code);
    const std::string poste = traduction_service::identifiant_poste();
    const int total = static_cast<int>(attente.size());
    int envoyees = 0;
    while (envoyees < total) {
        const auto debut = attente.begin() + envoyees;
        // The count of those accepted is also the start of the next batch: with batches of 100,
        // 250 entries leave as 100, 100 and 50.
        const langues::Textes lot(debut, debut + std::min<std::ptrdiff_t>(TAILLE_LOT, total - envoyees));
        Json corps = {
            {"produit", PRODUIT}, {"version", APP_VERSION}, {"langue", code}, {"poste", poste}, {"traductions", Json::array()}};
        for (const auto& [source, traduction] : lot)
            corps["traductions"].push_back({{"source", source}, {"traduction", traduction}});
        try {
            appeler(serveur + "/contributions", corps, options);
        } catch (ErreurEnvoi& e) {
            // Caught by reference and thrown again as it is, so the caller receives the count
            // written here.
            e.envoyees = envoyees;
            action("Envoi des traductions [%s] interrompu après %d : %s", {code, envoyees, e.what()}, {.echec = true});
            throw;
        }
        // Not before the server's acceptance: a batch marked earlier would pass for sent after a
        // failure.
        traduction_service::marquer_envoyees(code, lot);
        envoyees += static_cast<int>(lot.size());
        if (progression) progression(envoyees, total);
    }
    // With nothing waiting, no request is made, nothing is logged and the result is 0.
    if (envoyees) action("Traductions envoyées [%s] : %d", {code, envoyees});
    return envoyees;
}

}  // namespace traduction_client
