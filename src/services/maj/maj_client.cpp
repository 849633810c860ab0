/*
 * Finds an update on a list of mirrors and fetches its package. `chercher` notes the mirror that
 * answered in `maj.miroir`, and `telecharger` tries that one first. Each attempt runs through
 * `recevoir`, which appends to one destination file and verifies it at the end. The size of that
 * file is the sole record of progress, so one mirror goes on where another stopped. Bad content
 * and network failures lead to another try or mirror, while a cancelled download or a failed write
 * ends the work.
 */
#include "services/maj/maj_client.h"

#include "base/fichiers.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <cerrno>
#include <fstream>
#include <utility>

namespace maj {

static const Journal LOG("services.maj.maj_client");

static std::string sans_barre(std::string adresse) {
    while (adresse.ends_with('/')) adresse.pop_back();
    return adresse;
}

static std::string lire_petit(const std::string& adresse, std::size_t limite, const http::Options& options) {
    std::string contenu;
    http::lire(
        adresse,
        [&](std::string_view bloc) {
            if (contenu.size() + bloc.size() > limite) throw MajInvalide(tr("Réponse trop volumineuse."));
            contenu += bloc;
        },
        options);
    return contenu;
}

std::optional<MiseAJour> chercher(const http::Options& options, const std::vector<std::string>& miroirs) {
    for (const std::string& adresse : miroirs) {
        const std::string base = sans_barre(adresse);
        try {
            const std::string manifeste = lire_petit(base + "/" + NOM_MANIFESTE, TAILLE_MAX_MANIFESTE, options);
            auto maj = lire_manifeste(manifeste, lire_petit(base + "/" + NOM_SIGNATURE, 1024, options));
            if (maj) maj->miroir = base;
            // An empty answer is returned as well: the first mirror whose manifest can be read
            // settles it, and the others aren't asked.
            return maj;
        } catch (const MajInvalide& e) {
            LOG.avertir("Miroir de mise à jour écarté (%s) : %s", {base, e.what()});
        } catch (const http::Echec& e) {
            LOG.info("Miroir de mise à jour injoignable (%s) : %s", {base, e.what()});
        }
    }
    throw MajIndisponible(
        tr("Aucun serveur de mise à jour n'a pu être joint.\nVérifiez la connexion Internet de ce poste, puis réessayez."));
}

static std::int64_t deja_recu(const Chemin& destination) {
    std::error_code absent;
    const auto taille = std::filesystem::file_size(destination, absent);
    return absent ? 0 : static_cast<std::int64_t>(taille);
}

/// From one mirror, to the disk and verified; what came before, from whichever one, is not asked for again.
static void recevoir(const std::string& adresse, const MiseAJour& maj, const Chemin& destination,
                     const std::function<void(std::int64_t)>& progression, http::Options options) {
    const auto exiger = [](const std::ofstream& ecrit) {
        if (!ecrit)
            throw MajImpossible(tr("La mise à jour n'a pas pu être enregistrée sur ce poste : {erreur}",
                                   {{"erreur", std::generic_category().message(errno)}}));
    };
    // With 40 bytes on disk out of 100, the request starts at 40 and `recus` counts on from there;
    // a missing file counts as 0.
    std::int64_t recus = options.depuis = deja_recu(destination);
    std::ofstream fichier(destination, std::ios::binary | std::ios::app);
    exiger(fichier);
    // A complete file is verified without another request.
    if (recus != maj.taille)
        http::lire(
            adresse,
            [&](std::string_view bloc) {
                recus += static_cast<std::int64_t>(bloc.size());
                // Counted before writing: the block that goes too far never reaches the file.
                if (recus > maj.taille) throw MajInvalide(tr("Paquet plus gros qu'annoncé."));
                fichier.write(bloc.data(), static_cast<std::streamsize>(bloc.size()));
                exiger(fichier);
                progression(recus);
            },
            options);
    // Closing flushes the last bytes, and a full disk may show only then: hence the second check.
    fichier.close();
    exiger(fichier);
    fichiers::mettre_a_l_abri(destination);
    verifier_paquet(destination, maj);
}

std::string telecharger(const MiseAJour& maj, const Chemin& destination, const std::function<void(std::int64_t)>& progression,
                        const http::Options& options, const std::vector<std::string>& miroirs) {
    std::vector<std::string> bases;
    if (!maj.miroir.empty()) bases.push_back(sans_barre(maj.miroir));
    for (const std::string& miroir : miroirs)
        if (const std::string base = sans_barre(miroir); base != maj.miroir) bases.push_back(base);

    const auto effacer = [&] {
        std::error_code ignoree;
        std::filesystem::remove(destination, ignoree);
    };
    if (deja_recu(destination) > maj.taille) effacer();  // of another version
    std::string raison;
    // True to allow the first round. Each round clears it, and another follows only if some mirror
    // added bytes before its connection failed.
    bool avance = true;
    const auto livre = [&](const std::string& base) {
        while (true) {
            const std::int64_t avant = deja_recu(destination);
            try {
                recevoir(base + "/" + maj.fichier, maj, destination, progression, options);
                return true;
            } catch (const MajInvalide& e) {
                LOG.avertir("Paquet refusé depuis %s : %s", {base, e.what()});
                raison = e.what();
            } catch (const http::SansReprise&) {
            } catch (const http::Echec& e) {
                LOG.info("Téléchargement impossible depuis %s : %s", {base, e.what()});
                raison = e.what();
                // The stream in `recevoir` was closed as the exception left it, so the size on
                // disk counts the last bytes written.
                avance |= deja_recu(destination) > avant;
                return false;
            } catch (...) {
                effacer();
                throw;  // cancelled, or this station can't write: another mirror would not help
            }
            // Reached after a refused package or a server that can't resume. If 40 bytes were
            // there before this try, they may be the bad ones: the same mirror is asked again from
            // 0, and a second refusal finds `avant` at 0 and gives it up.
            effacer();
            if (avant == 0) return false;  // else its beginning came from elsewhere
        }
    };
    // Where the network comes and goes, each round brings a little more.
    while (std::exchange(avance, false))
        for (const std::string& base : bases)
            if (livre(base)) return base;
    // Opening creates an empty file, which goes; a partial one stays, for the next call to resume.
    if (deja_recu(destination) == 0) effacer();
    throw MajIndisponible(raison.empty() ? tr("La mise à jour n'a pas pu être téléchargée.")
                                         : tr("La mise à jour n'a pas pu être téléchargée ({raison}).", {{"raison", raison}}));
}

}  // namespace maj
