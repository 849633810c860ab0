/*
 * Turns the installer's answers into an `Installation`, then into first values for a Firebird
 * connection. One `lire` finds the file and the other parses it, setting the type first because
 * the later fields depend on it.
 */
#include "config/installation.h"

#include "base/ini.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "utils/journal.h"

Row Installation::params_firebird() const {
    if (!en_reseau()) return {};
    // A server just installed has no base yet, so a name is proposed: host "localhost", port 3050,
    // "vernalis.fdb". With EXISTANT the name stays empty for the user to give.
    const bool nouvelle = base.empty() && type == SERVEUR && serveur == INSTALLE;
    return {{"host", hote.empty() ? "localhost" : hote}, {"port", port}, {"database", nouvelle ? "vernalis.fdb" : base}};
}

std::optional<Installation> Installation::lire() {
    auto fichier = user_data_path("config/installation.ini");
    // The installer writes beside the program; the user's data may lie in his profile.
    if (!std::filesystem::exists(fichier) && chemins::donnees_dans_profil())
        fichier = chemins::executable().parent_path() / "config/installation.ini";
    return lire(fichier);
}

std::optional<Installation> Installation::lire(const std::filesystem::path& fichier) {
    return sans_echec("config.installation", std::optional<Installation>(), [&]() -> std::optional<Installation> {
        const FichierIni ini = FichierIni::lire(fichier);
        if (!ini.contient("installation")) return {};
        const auto texte = [&](std::string_view cle) { return ini.brut("installation", cle); };
        const auto vaut = [&](std::string_view cle, std::string_view valeur) { return egal_sans_casse(texte(cle), valeur); };

        Installation i;
        // On a network, whatever is not CLIENT counts as the server.
        if (vaut("type", "RESEAU")) i.type = vaut("poste", "CLIENT") ? CLIENT : SERVEUR;
        i.firebird = i.en_reseau() || vaut("moteur", "FIREBIRD");
        // Zero, 70000 or a missing number leaves the default 3050.
        if (const int port = ini.entier("installation", "port").value_or(0); port > 0 && port < 65536) i.port = port;
        i.langue = minuscules(texte("langue"));
        if (i.en_reseau()) i.base = texte("base");
        if (i.type == CLIENT) i.hote = texte("hote");
        if (i.type == SERVEUR) {
            i.dossier_bases = texte("dossier_bases");
            // An unknown word matches no row and leaves NON_PROPOSE.
            for (const auto& [issue, nom] :
                 {std::pair{INSTALLE, "INSTALLE"}, {ECHEC, "ECHEC"}, {ANNULE, "ANNULE"}, {EXISTANT, "EXISTANT"}})
                if (vaut("serveur_firebird", nom)) i.serveur = issue;
        }
        return i;
    });
}
