/*
 * Finds the firebird.conf of the server on this station, reads which folders its DatabaseAccess
 * line allows, and rewrites that line so that a chosen folder comes first. lire_acces and
 * texte_avec_dossier work on text alone. appliquer_dossier_bases checks the folder, writes the new
 * text and a generated script into a temporary folder, and has firebird_service run the script,
 * elevated where needed. The script's exit codes 3 to 6 come back through motif_etape as messages,
 * so both script builders and motif_etape have to agree on them. Success is judged by reading the
 * file again, not by the exit code alone.
 */
#include "services/donnees/firebird_dossier_bases.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "db/firebird_client.h"
#include "services/donnees/firebird_service.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <ctime>

namespace fs = std::filesystem;

namespace firebird_dossier_bases {
namespace {

// MARQUE starts with "#", so the engine reads it as a comment. texte_avec_dossier knows its own
// block by this prefix: with another wording, blocks written before would no longer be replaced.
constexpr std::string_view CLE = "DatabaseAccess", MARQUE = "# Vernalis — dossier des bases";

/// The value of a line that sets the access, nothing for any other line.
std::optional<std::string_view> valeur_acces(std::string_view ligne) {
    ligne = rogner(ligne);
    // A line shorter than the key is only compared whole, and one commented out fails here because
    // it begins with "#".
    if (!egal_sans_casse(ligne.substr(0, CLE.size()), CLE)) return {};
    ligne = rogner(ligne.substr(CLE.size()));
    // Requiring "=" next, blanks aside, keeps out longer keys that merely begin with the same
    // letters.
    if (!ligne.starts_with('=')) return {};
    return rogner(ligne.substr(1));
}

/// Paths that name the same folder; Windows looks neither at case nor at the kind of slash.
std::string normal(std::string_view dossier) {
    fs::path chemin = fichiers::en_chemin(dossier).lexically_normal();
    // "/srv/bases/" has an empty file name once normalized, and its parent is "/srv/bases", so
    // both spellings compare equal. A bare root has no relative path and is kept.
    if (!chemin.has_filename() && chemin.has_relative_path()) chemin = chemin.parent_path();
    const std::string texte = fichiers::en_texte(chemin.make_preferred());
#ifdef _WIN32
    return minuscules(texte);
#else
    return texte;
#endif
}

std::string maintenant() {
    const std::time_t t = std::time(nullptr);
    char texte[32];
    std::strftime(texte, sizeof texte, "%Y-%m-%d %H:%M", std::localtime(&t));
    return texte;
}

// The first folder that holds a firebird.conf wins: those of the services' programs and their
// parents, as the program may sit in a subfolder, then the installed roots, then the folders under
// /etc/firebird in reverse order. Empty when none has one.
fs::path localiser_conf_serveur() {
    std::vector<fs::path> dossiers;
    for (const auto& dossier : firebird_service::service_dirs()) {
        dossiers.push_back(dossier);
        dossiers.push_back(dossier.parent_path());
    }
    for (const auto& racine : firebird_client::racines_installees()) dossiers.push_back(racine);
    const auto versions = fichiers::sous_dossiers("/etc/firebird");
    dossiers.insert(dossiers.end(), versions.rbegin(), versions.rend());

    std::error_code ignoree;
    // A firebird.conf in dossier_vendor is passed over. Both sides are resolved, so a link that
    // leads there is recognised too; the weak form also accepts a folder that doesn't exist.
    const fs::path a_nous = fs::weakly_canonical(firebird_client::dossier_vendor(), ignoree);
    for (const auto& dossier : dossiers)
        if (const fs::path conf = dossier / "firebird.conf";
            fs::is_regular_file(conf, ignoree) && fs::canonical(conf, ignoree).parent_path() != a_nous)
            return conf;
    return {};
}

/// The service that reads a `firebird.conf`; empty when that can't be told.
std::string service_de(const fs::path& conf) {
    // Looks for the configuration's folder inside the command line of each service, since that
    // text may hold quotes and arguments. Without a match, as when the file lies under /etc or the
    // executable is unknown, a sole service is taken; among several none is picked.
    const auto services = firebird_service::list_services();
    for (const auto& service : services)
        if (service.executable.find(fichiers::en_texte(conf.parent_path())) != std::string::npos) return service.nom;
    return services.size() == 1 ? services.front().nom : std::string();
}

// Null for codes that aren't a step of the script, so that the caller keeps the message it already
// has.
const char* motif_etape(int code) {
    switch (code) {
        case 3: return a_traduire("Le dossier des bases n'a pas pu être créé.");
        case 4: return a_traduire("firebird.conf n'a pas pu être sauvegardé.");
        case 5: return a_traduire("firebird.conf n'a pas pu être réécrit.");
        case 6:
            return a_traduire("firebird.conf est réglé, mais le service Firebird n'a pas redémarré : redémarrez-le à la main.");
        default: return nullptr;
    }
}

std::string script_cmd(const Reglage& r) {
    // Between double quotes "%" alone still counts.
    const auto citer = [](std::string_view texte) { return "\"" + remplacer(texte, "%", "%%") + "\""; };
    // Each step leaves with a code of its own, and the order matters: the copy is made before the
    // file is overwritten. It is made only when absent, so a second run can't replace the original
    // with text already changed. The code page is set first because cmd reads the lines after it
    // in that encoding.
    std::vector<std::string> lignes = {
        "@echo off",
        "chcp 65001 >nul",
        "if not exist " + citer(r.dossier + "\\") + " mkdir " + citer(r.dossier) + " || exit /b 3",
        "if not exist " + citer(r.copie) + " copy /Y " + citer(r.conf) + " " + citer(r.copie) + " >nul || exit /b 4",
        "copy /Y " + citer(r.nouveau) + " " + citer(r.conf) + " >nul || exit /b 5",
    };
    if (!r.service.empty()) {
        // The result of the stop is ignored, since it also fails when the service wasn't running.
        // Only the start decides.
        lignes.push_back("net stop " + citer(r.service) + " >nul 2>nul");
        lignes.push_back("net start " + citer(r.service) + " || exit /b 6");
    }
    lignes.push_back("exit /b 0");
    return joindre(lignes, "\r\n") + "\r\n";
}

std::string script_sh(const Reglage& r, bool macos) {
    const auto citer = [](std::string_view texte) { return processus::citer_sh(texte); };
    std::string texte = "#!/bin/sh\nmkdir -p " + citer(r.dossier) + " || exit 3\n";
    // The server's own account has to write there. A folder already in use keeps its owner.
    texte += "if id firebird >/dev/null 2>&1 && [ \"$(id -u)\" = 0 ] && [ -z \"$(ls -A " + citer(r.dossier) +
             ")\" ]; then chown firebird:firebird " + citer(r.dossier) + " || exit 3; fi\n";
    // The shell takes "||" from left to right: cp runs only if the copy is absent, and exit 4 only
    // if cp fails as well.
    texte += "[ -e " + citer(r.copie) + " ] || cp -p " + citer(r.conf) + " " + citer(r.copie) + " || exit 4\n";
    // Writing through cat keeps the owner, the rights and a possible link of the existing file,
    // which putting a new file in its place would not.
    texte += "cat " + citer(r.nouveau) + " > " + citer(r.conf) + " || exit 5\n";
    // "kickstart -k" ends the running instance before it starts the job, so both branches amount
    // to a restart.
    if (!r.service.empty())
        texte += (macos ? "launchctl kickstart -k " + citer("system/" + r.service) : "systemctl restart " + citer(r.service)) +
                 " || exit 6\n";
    return texte + "exit 0\n";
}

}  // namespace

// Builds text only, so the script of one platform can be made on another. A name other than
// "windows" gets the sh form.
std::string script(const Reglage& reglage, std::string_view plateforme) {
    return plateforme == "windows" ? script_cmd(reglage) : script_sh(reglage, plateforme == "macos");
}

// "DatabaseAccess = Restrict /srv/a; /srv/b" has its first blank at 8 in the value: the mode is
// RESTRICT and the folders are /srv/a and /srv/b. Without such a line, or with an unknown word,
// the mode is FULL.
EtatServeur lire_acces(std::string_view texte) {
    EtatServeur etat;
    for (const auto& ligne : decouper(texte, "\n")) {
        const auto valeur = valeur_acces(ligne);
        if (!valeur) continue;  // the last line wins, as for the engine
        // For a lone word such as "None" no blank is found; the size stands in for npos, which
        // substr would reject by throwing.
        const std::size_t blanc = std::min(valeur->find_first_of(" \t"), valeur->size());
        const std::string mode = majuscules(valeur->substr(0, blanc));
        etat.mode = mode == "RESTRICT" ? Acces::RESTRICT : mode == "NONE" ? Acces::NONE : Acces::FULL;
        // An earlier line may have left folders, and they must not mix with those of this one.
        etat.dossiers.clear();
        if (etat.mode == Acces::RESTRICT)
            for (const auto& dossier : decouper(valeur->substr(blanc), ";"))
                if (!rogner(dossier).empty()) etat.dossiers.emplace_back(rogner(dossier));
    }
    return etat;
}

std::string texte_avec_dossier(std::string_view texte, std::string_view dossier) {
    std::vector<std::string> dossiers = {std::string(dossier)};
    for (const auto& ancien : lire_acces(texte).dossiers)  // their bases stay within reach
        if (normal(ancien) != normal(dossier)) dossiers.push_back(ancien);

    // One CRLF in the text is enough for the whole result to be written with CRLF.
    const char* fin = texte.find("\r\n") == texte.npos ? "\n" : "\r\n";
    std::vector<std::string> lignes;
    bool apres_marque = false;
    for (const auto& brute : decouper(remplacer(texte, "\r\n", "\n"), "\n")) {
        const bool marque = brute.starts_with(MARQUE), acces = valeur_acces(brute).has_value();
        // The mark and the access line right after it are dropped, so a new run replaces its own
        // block instead of adding to it. An access line from elsewhere is kept but commented out,
        // which leaves the new one as the only active setting.
        if (!marque && !(acces && apres_marque)) lignes.push_back(acces ? "#" + brute : brute);
        apres_marque = marque;
    }
    while (!lignes.empty() && rogner(lignes.back()).empty()) lignes.pop_back();
    // Trailing blank lines were removed above and a single one is put back, so repeated runs don't
    // lengthen the file. The empty last element gives the text its final line end.
    lignes.insert(lignes.end(), {"", std::string(MARQUE) + " (" + maintenant() + ")",
                                 std::string(CLE) + " = Restrict " + joindre(dossiers, ";"), ""});
    return joindre(lignes, fin);
}

std::string motif_dossier_refuse(std::string_view saisi) {
    const std::string_view dossier = rogner(saisi);
    if (dossier.empty()) return tr("Indiquez le dossier des bases.");
    if (!fichiers::en_chemin(dossier).is_absolute()) return tr("Indiquez un chemin complet (ex. D:\\Bases ou /srv/firebird).");
    // ";" separates folders in the value, "#" starts a comment and a line break would end the
    // setting, so none of them can be written as part of a path.
    if (dossier.find_first_of(";#\r\n") != dossier.npos) return tr("Le chemin du dossier ne peut contenir ni « ; » ni « # ».");
    // Fewer characters than bytes means that some character takes several bytes, as "é" does in
    // UTF-8.
    if (nb_caracteres(dossier) != dossier.size())
        return tr(
            "Choisissez un dossier dont le chemin est sans accent : firebird.conf ne les lit pas de la même façon sur tous les "
            "systèmes.");
    // A folder that doesn't exist passes, since the script creates it. With the error code, a path
    // that can't be queried doesn't throw.
    std::error_code ignoree;
    if (const fs::path chemin = fichiers::en_chemin(dossier); fs::exists(chemin, ignoree) && !fs::is_directory(chemin, ignoree))
        return tr("« {dossier} » est un fichier, pas un dossier.", {{"dossier", dossier}});
    return {};
}

// False for a null connection and for the embedded engine, which no service restart concerns. An
// empty host counts as this station.
bool base_sur_serveur_local(const DatabaseWorker* db) {
    return db && db->est_firebird() && !firebird_client::est_embarque(db->conn_params()) &&
           (db->conn_params().est_vide("host") || reseau::est_ce_poste(db->conn_params().texte("host")));
}

// The inner guard covers only the reading: when that fails, the path found is still reported, with
// the default mode. The outer one covers the search itself.
EtatServeur etat_serveur_local() {
    return sans_echec("services.donnees", EtatServeur(), [] {
        const fs::path conf = localiser_conf_serveur();
        EtatServeur etat =
            sans_echec("services.donnees", EtatServeur(), [&] { return lire_acces(fichiers::lire(conf).value_or("")); });
        etat.conf = conf;
        return etat;
    });
}

Issue appliquer_dossier_bases(std::string_view saisi, const fs::path& conf) {
    const std::string dossier(rogner(saisi));
    if (std::string motif = motif_dossier_refuse(dossier); !motif.empty()) return {false, std::move(motif)};
    if (conf.empty())
        return {false,
                tr("Aucun serveur Firebird n'a été trouvé sur ce poste.\n\nCe réglage se fait sur la machine où le serveur est "
                   "installé : ouvrez-y cette fenêtre, ou ajoutez à la main dans son firebird.conf la ligne\nDatabaseAccess = "
                   "Restrict {dossier}\npuis redémarrez le service Firebird.",
                   {{"dossier", dossier}})};
    std::string texte;
    try {
        // value() throws when there is no text, which ends the call here: going on with an empty
        // text would replace the server's settings with our line alone.
        texte = fichiers::lire(conf).value();
    } catch (const std::exception& e) {
        return {false, tr("Impossible de lire {conf} :\n{exc}", {{"conf", fichiers::en_texte(conf)}, {"exc", e.what()}})};
    }

    const std::string service = service_de(conf);
    // Has to outlive the run of the script, which reads the new text from this folder.
    const fichiers::DossierTemporaire prive("vernalis-fb-");
    const bool windows = firebird_client::plateforme() == "windows";
    const fs::path nouveau = prive / "firebird.conf", etapes = prive / (windows ? "regler.cmd" : "regler.sh");
    fichiers::ecrire(nouveau, texte_avec_dossier(texte, dossier));
    fichiers::ecrire(etapes, script({dossier, fichiers::en_texte(conf), fichiers::en_texte(conf) + ".avant-vernalis",
                                     fichiers::en_texte(nouveau), service},
                                    firebird_client::plateforme()));
    // The folder counts as well as the file, because the copy of the original is created beside
    // it. Restarting a service is taken to need the rights in any case.
    const bool eleve = !service.empty() || !fichiers::modifiable(conf) || !fichiers::modifiable(conf.parent_path());
    IssueCommande issue = firebird_service::lancer_script(etapes, eleve);

    // Without an exit code -1 is used; motif_etape doesn't know it, so the message of
    // lancer_script stays.
    const int code = issue.code.value_or(-1);
    if (const char* motif = issue.reussie ? nullptr : motif_etape(code)) issue.message = tr(motif);
    // Code 6 goes on to the check below: by then the file has been rewritten and only the restart
    // failed.
    if (!issue.reussie && code != 6) return {false, issue.message};
    if (normal(lire_acces(fichiers::lire(conf).value_or("")).dossier()) != normal(dossier))
        return {false, issue.reussie ? tr("firebird.conf n'a pas été modifié.") : issue.message};
    if (!issue.reussie) return {false, issue.message};
    const std::string suite = service.empty() ? tr("Redémarrez le serveur Firebird pour que le réglage prenne effet.")
                                              : tr("Le service « {service} » a été redémarré.", {{"service", service}});
    return {true,
            tr("Dossier des bases du serveur :\n{dossier}\n\nUne base nommée sans chemin (ex. SOCIETE2027.fdb) y sera créée, et "
               "retrouvée sous ce même nom depuis tous les postes.\n\n{suite}",
               {{"dossier", dossier}, {"suite", suite}})};
}

}  // namespace firebird_dossier_bases
