/*
 * Swaps the programs of a folder for those of a verified package, and back again. installer
 * unpacks beside the program, tries each new file, then hands a list of exchanges to echanger,
 * which undoes the earlier ones when one fails; revenir uses the same exchange the other way
 * round. Where the folder is closed to this user, both start the program again with more rights,
 * and en_administrateur does the work there. The trial of a new version lives in the preferences
 * file and in a_l_essai, which echoue_toujours must set before attendre, reprendre or a_demarre
 * have an effect.
 */
#include "services/maj/maj_programmes.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/ini.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "config/ressources.h"
#include "config/user_prefs.h"
#include "utils/integration_bureau.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/xz.h"

#include <algorithm>
#include <utility>

namespace fs = std::filesystem;

namespace maj {

static const Journal LOG("services.maj.programmes");

// Added to the full file name: the version set aside, the downloaded package, the version that a
// way back pushes out, and the folder where a package is unpacked.
static constexpr const char *SECTION = "maj", *ANCIEN = ".ancien", *NOUVEAU = ".nouveau", *ECARTE = ".ecarte",
                            *DEBALLE = ".installation";
/// What an update leaves is of use for so long.
static constexpr std::chrono::days GARDE(7);
/// Starts that ended without a window, one after the other.
static constexpr int MORTS_MAX = 2;

namespace {

Chemin avec_suffixe(Chemin exe, const char* suffixe) {
    return exe += suffixe;
}

/// This one and those of the suite that may lie beside it.
std::vector<Chemin> programmes(const Chemin& exe) {
    std::vector<Chemin> tous = {exe};
    for (const char* nom : {"vernalis", "caldor", "passerelle"})
        if (Chemin voisin = (exe.parent_path() / nom) += exe.extension(); voisin != exe) tous.push_back(voisin);
    return tous;
}

bool date_de(const Chemin& fichier, std::chrono::days age) {
    std::error_code absent;
    const auto ecrit = fs::last_write_time(fichier, absent);
    return !absent && fs::file_time_type::clock::now() - ecrit > age;
}

/// Makes a name free. On Windows a program that still runs from it can be moved, not deleted.
void liberer(const Chemin& nom) {
#ifdef _WIN32
    std::error_code tenu;
    fs::remove(nom, tenu);
    // Tries NAME.1, NAME.2 and so on up to 99 until one rename works. When none does, the remove
    // at the end throws and echanger stops.
    for (int i = 1; tenu && i < 100; ++i) fs::rename(nom, avec_suffixe(nom, ("." + std::to_string(i)).c_str()), tenu);
    if (!tenu) return;
#endif
    fs::remove(nom);
}

/// The version in service gets a second name; the program goes on from it.
void mettre_de_cote(const Chemin& exe, const Chemin& ancien) {
#ifdef _WIN32
    fs::rename(exe, ancien);  // a program that runs can be renamed there, but not replaced
#else
    // Its own name stays too, so that there is a program to start whatever happens now.
    std::error_code sans_liens;
    // Both names lead to the same file, so the rename that follows in echanger takes only the
    // first one from it. The second name has to be free, as neither the link nor the copy
    // overwrites.
    fs::create_hard_link(exe, ancien, sans_liens);
    if (sans_liens) fs::copy_file(exe, ancien);
#endif
}

// For an installation, neuf is the unpacked file and ecarte the .ancien name; for a way back, neuf
// is the .ancien file and ecarte the .ecarte name.
struct Echange {
    Chemin place, neuf, ecarte;  // what takes the place, and where the program that has it goes
};

/// All or none.
void echanger(const std::vector<Echange>& echanges) {
    std::size_t faits = 0;
    try {
        for (const auto& [place, neuf, ecarte] : echanges) {
            liberer(ecarte);
            mettre_de_cote(place, ecarte);
            std::error_code erreur;
            fs::rename(neuf, place, erreur);
            if (erreur) {
                std::error_code ignoree;
                // If the old program was linked or copied, its place is still filled and the spare
                // name goes; if it was moved, it has to come back.
                fs::exists(place) ? static_cast<void>(fs::remove(ecarte, ignoree)) : fs::rename(ecarte, place);
                throw fs::filesystem_error("rename", neuf, place, erreur);
            }
            ++faits;
        }
    } catch (const fs::filesystem_error& e) {
        // Backwards from the last complete exchange: with faits at 2, indexes 1 and 0 are undone.
        // The new file goes back first, to free the place for the old one. An error is passed over
        // so that the remaining exchanges still get their turn.
        while (faits-- > 0) {
            std::error_code ignoree;
            fs::rename(echanges[faits].place, echanges[faits].neuf, ignoree);
            fs::rename(echanges[faits].ecarte, echanges[faits].place, ignoree);
        }
        throw MajImpossible(tr("L'exécutable n'a pas pu être remplacé : {erreur}", {{"erreur", en_mots(e.code())}}));
    }
}

/// It opens a company of its own, in a folder of its own.
void essayer(const Chemin& neuf, const Chemin& dossier, const MiseAJour& maj) {
    // VERNALIS_DONNEES points into the unpacking folder, which installer deletes afterwards with
    // what the trial wrote there. A run that goes over three minutes fails like one that ends with
    // an error.
    const auto essai = processus::executer(
        {fichiers::en_texte(neuf), "--essai"},
        {.delai = std::chrono::minutes(3), .environnement = {"VERNALIS_DONNEES=" + fichiers::en_texte(dossier / "essai")}});
    if (essai.reussi()) return;
    LOG.erreur("%s %s ne démarre pas ici (%s) : %s", {fichiers::en_texte(neuf.filename()), maj.version,
                                                      essai.expire ? "trop long" : std::to_string(essai.code), essai.sortie});
    throw MajImpossible(
        tr("La version {version} ne démarre pas sur cet ordinateur : elle n'a pas été installée, et la version "
           "{actuelle} reste en service.",
           {{"version", maj.version}, {"actuelle", APP_VERSION}}));
}

/// This program as an administrator, with one order.
void confier(const Chemin& exe, const std::vector<std::string>& ordre, const Chemin& echec) {
    // A reason left by an earlier run would otherwise be shown for this one.
    std::error_code ignoree;
    fs::remove(echec, ignoree);
    std::vector<std::string> commande = {fichiers::en_texte(exe)};
    commande.insert(commande.end(), ordre.begin(), ordre.end());
    const auto code = processus::executer_eleve(commande);
    if (code == 0) return;
    // The raised run writes its reason here before it ends with 1. Without a reason, the failure
    // is put down to a refused consent.
    const auto raison = fichiers::lire(echec);
    throw MajImpossible(raison && !raison->empty() ? *raison : tr("L'administrateur de l'ordinateur n'a pas donné son accord."));
}

// The package, the manifest, its signature and the echec file pass through this folder from one
// run to the other.
Chemin dossier_confie() {
    return user_data_path("mise-a-jour");
}

/// What the package holds for this folder, unpacked and tried.
std::vector<Echange> preparer(const Chemin& paquet, const Chemin& dossier, const MiseAJour& maj, const Chemin& exe) {
    // filesystem_error is itself a runtime_error, so it has to be caught first; otherwise a full
    // disk would be reported as an unreadable package.
    try {
        ressources::extraire_tar(xz::lire(paquet), dossier);
    } catch (const fs::filesystem_error& e) {
        throw MajImpossible(
            tr("La mise à jour n'a pas pu être enregistrée sur ce poste : {erreur}", {{"erreur", en_mots(e.code())}}));
    } catch (const std::runtime_error& e) {
        LOG.erreur("Paquet illisible : %s", {e.what()});
        throw MajInvalide(tr("Le paquet de la mise à jour ne se lit pas."));
    }
    std::vector<Echange> echanges;
    for (const auto& fichier : fs::directory_iterator(dossier)) {
        const Chemin& neuf = fichier.path();
        // Each entry has to be a program for this system in the announced version, even one that
        // this folder doesn't use. Versions compare as numbers, so 1.2 and 1.2.0 agree.
        const auto lu = programme::lire(neuf);
        if (!lu || lu->systeme != programme::SYSTEME || version_tuple(lu->version) != version_tuple(maj.version))
            throw MajInvalide(tr("Le paquet ne contient pas la version annoncée."));
        // The running product is matched by what its file says it is, and goes to exe even if that
        // was renamed; the others are matched by file name.
        const Chemin place = lu->nom == produit::actuel().maj ? exe : exe.parent_path() / neuf.filename();
        if (fs::exists(place)) echanges.push_back({place, neuf, chemin_ancien(place)});
    }
    // Without this test, a package that lacks the running product would replace its neighbours
    // alone.
    if (std::ranges::none_of(echanges, [&](const Echange& e) { return e.place == exe; }))
        throw MajInvalide(tr("Le paquet ne contient pas la version annoncée."));
    // A second loop, since a trial may create its folder next to the files, and the listing above
    // must not come upon it. All trials end before the first exchange.
    for (const Echange& e : echanges) {
        fichiers::mettre_a_l_abri(e.neuf);
        essayer(e.neuf, dossier, maj);
#ifndef _WIN32
        fs::permissions(e.neuf, fs::status(e.place).permissions());
#endif
    }
    return echanges;
}

}  // namespace

std::optional<Chemin> executable() {
    if (!chemins::est_empaquete()) return {};
    return chemins::executable();
}

// The name paquet is fixed because en_administrateur looks for it in the folder that it is given.
Chemin chemin_nouveau(const Chemin& exe) {
    if (!fichiers::modifiable(exe.parent_path()) && processus::sait_elever()) {
        std::error_code erreur;
        fs::create_directories(dossier_confie(), erreur);
        return dossier_confie() / "paquet";
    }
    return avec_suffixe(exe, NOUVEAU);
}
Chemin chemin_ancien(const Chemin& exe) {
    return avec_suffixe(exe, ANCIEN);
}

std::string motif_non_installable(const std::optional<Chemin>& exe) {
    if (!exe) return tr("Le logiciel est lancé depuis ses sources : il n'y a pas d'exécutable à remplacer.");
    if (fichiers::modifiable(exe->parent_path()) || processus::sait_elever()) return {};
    return tr(
        "Ce compte n'a pas le droit d'écrire dans le dossier du logiciel ({dossier}). Relancez {produit} en tant "
        "qu'administrateur de l'ordinateur, ou demandez-lui d'installer la mise à jour.",
        {{"dossier", fichiers::en_texte(exe->parent_path())}, {"produit", produit::actuel().nom}});
}

bool est_en_place(const MiseAJour& maj, const Chemin& exe) {
    const auto la = programme::lire(exe);
    return la && version_tuple(la->version) >= version_tuple(maj.version);
}

Chemin installer(const Chemin& paquet, const MiseAJour& maj, const Chemin& exe) {
    if (const std::string motif = motif_non_installable(exe); !motif.empty()) throw MajImpossible(motif);
    // Checked on each call, so the raised run checks its own copy of the package again.
    verifier_paquet(paquet, maj);
    std::error_code ignoree;
    if (est_en_place(maj, exe)) {  // a second time, it would take the place of the version that one can go back to
        fs::remove(paquet, ignoree);
        return chemin_ancien(exe);
    }
    // Reached only where rights can be raised, as the motive above was empty. The manifest and
    // signature go along unchanged, because the raised run checks the signature itself.
    if (!fichiers::modifiable(exe.parent_path())) {
        const Chemin la = paquet.parent_path();
        fichiers::ecrire(la / NOM_MANIFESTE, maj.manifeste);
        fichiers::ecrire(la / NOM_SIGNATURE, maj.signature);
        confier(exe, {INSTALLER, fichiers::en_texte(la)}, la / "echec");
        fs::remove(paquet, ignoree);
        return chemin_ancien(exe);
    }
    // Beside the program, so that echanger renames within one folder tree. It is emptied first,
    // since preparer would take the leftovers of an interrupted attempt for part of the package.
    const Chemin dossier = avec_suffixe(exe, DEBALLE);
    fs::remove_all(dossier, ignoree);
    try {
        echanger(preparer(paquet, dossier, maj, exe));
    } catch (...) {
        fs::remove_all(dossier, ignoree);
        throw;
    }
    fs::remove_all(dossier, ignoree);
    fs::remove(paquet, ignoree);
    integration_bureau::annoncer_version(exe, maj.version);
    return chemin_ancien(exe);
}

// Other arguments give nothing, and the start goes on as usual. Otherwise the result is 0, or 1
// with the reason in echec, which confier reads.
std::optional<int> en_administrateur(const std::vector<std::string>& arguments) {
    const auto demande = [&](const char* ordre, std::size_t n) { return arguments.size() == n && arguments[0] == ordre; };
    if (!demande(INSTALLER, 2) && !demande(REVENIR, 2)) return {};
    const Chemin la = fichiers::en_chemin(arguments[1]), exe = executable().value_or(chemins::executable());
    try {
        // This also keeps installer and revenir on their direct path: without write access they
        // would ask for more rights again, from within this run.
        if (!fichiers::modifiable(exe.parent_path()))
            throw MajImpossible(tr("Cet utilisateur n'est pas administrateur de l'ordinateur."));
        if (arguments[0] == REVENIR) return revenir(exe), 0;
        const auto lu = [&](const char* nom) { return fichiers::lire(la / nom).value_or(""); };
        // The offer is read afresh from the signed text, and is empty unless it is newer than this
        // program.
        const auto maj = lire_manifeste(lu(NOM_MANIFESTE), lu(NOM_SIGNATURE));
        if (!maj) throw MajInvalide(tr("Le paquet ne contient pas la version annoncée."));
        // What is installed is what was verified: nobody else writes here.
        const Chemin paquet = avec_suffixe(exe, NOUVEAU);
        fs::copy_file(la / "paquet", paquet, fs::copy_options::overwrite_existing);
        installer(paquet, *maj, exe);
        return 0;
    } catch (const std::exception& e) {
        std::error_code ignoree;
        fs::remove(avec_suffixe(exe, NOUVEAU), ignoree);  // who asked for this may not
        sans_echec("services.maj.programmes", [&] { fichiers::ecrire(la / "echec", e.what()); });
        return 1;
    }
}

bool attend_relance(const std::optional<Chemin>& exe) {
    const auto la = exe ? programme::lire(*exe) : std::nullopt;
    return la && version_tuple(la->version) > version_tuple(APP_VERSION);
}

std::optional<programme::Programme> precedente(const std::optional<Chemin>& exe) {
    auto avant = exe ? programme::lire(chemin_ancien(*exe)) : std::nullopt;
    if (avant && avant->version == APP_VERSION) avant.reset();  // the installer put this one over itself
    return avant;
}

void revenir(const Chemin& exe) {
    if (const std::string motif = motif_non_installable(exe); !motif.empty()) throw MajImpossible(motif);
    if (!fichiers::modifiable(exe.parent_path())) {
        fs::create_directories(dossier_confie());
        // The raised run enters this same method, finds the folder writable and announces the
        // version itself.
        return confier(exe, {REVENIR, fichiers::en_texte(dossier_confie())}, dossier_confie() / "echec");
    }
    std::vector<Echange> echanges;
    for (const Chemin& place : programmes(exe))
        if (fs::exists(place) && fs::exists(chemin_ancien(place)))
            echanges.push_back({place, chemin_ancien(place), avec_suffixe(place, ECARTE)});
    echanger(echanges);
    if (const auto la = programme::lire(exe)) integration_bureau::annoncer_version(exe, la->version);
}

// A new version on trial ------------------------------------------------------------------------------------------

static void noter(const std::function<void(FichierIni&)>& changement) {
    sans_echec("services.maj.programmes", [&] { FichierIni::modifier(fichier_preferences(), changement); });
}

/// What the start of each product leaves, though both may keep one file: the version on trial, how often it died, and which start
/// is on its way, by the number of its program.
static std::string cle(const char* nom) {
    return nom + ("_" + produit::actuel().maj);
}
static constexpr const char *ESSAI = "essai", *DECES = "morts", *EN_ROUTE = "en_route";
// Set while an .ancien exists to go back to, and cleared by the first a_demarre; from then on
// attendre and reprendre write nothing.
static bool a_l_essai = false;

static void partir(const std::string& numero) {
    if (a_l_essai) noter([&](FichierIni& ini) { ini.mettre(SECTION, cle(EN_ROUTE), numero); });
}

bool echoue_toujours(const std::optional<Chemin>& exe) {
    std::error_code absent;
    a_l_essai = exe && fs::exists(chemin_ancien(*exe), absent);
    if (!a_l_essai) return false;
    int morts = 0;
    noter([&](FichierIni& ini) {
        // The first start of a version notes 0 deaths and its own process number. If it dies, the
        // second finds that number no longer alive and notes 1; if that one dies too, the third
        // counts 2, reaches MORTS_MAX and the answer is true. Notes about another version are
        // ignored, so the count begins again at 0.
        const bool connue = ini.texte(SECTION, cle(ESSAI)) == APP_VERSION;
        const auto avant = connue ? ini.entier(SECTION, cle(EN_ROUTE)) : std::nullopt;
        if (connue) morts = ini.entier(SECTION, cle(DECES)).value_or(0);
        // The earlier start is still running: its number stays on record, and this one neither
        // counts a death nor replaces it.
        if (avant && processus::vit(*avant)) return;  // who clicks twice has two on their way
        if (avant) ++morts;
        ini.mettre(SECTION, cle(ESSAI), APP_VERSION);
        ini.mettre(SECTION, cle(DECES), std::to_string(morts));
        ini.mettre(SECTION, cle(EN_ROUTE), std::to_string(processus::numero()));
    });
    return morts >= MORTS_MAX;
}

// Takes the number off the record, so that the next start finds none to count as dead; reprendre
// puts it back.
void attendre() {
    partir("");
}
void reprendre() {
    partir(std::to_string(processus::numero()));
}

void a_demarre() {
    if (!std::exchange(a_l_essai, false)) return;
    noter([](FichierIni& ini) {
        ini.mettre(SECTION, cle(EN_ROUTE), "");
        ini.mettre(SECTION, cle(DECES), "0");
    });
}

void abandonner(std::string_view version) {
    noter([&](FichierIni& ini) {
        ini.mettre(SECTION, "abandonnee", version);
        ini.mettre(SECTION, "a_dire", "1");
    });
}

std::string abandonnee() {
    return sans_echec("services.maj.programmes", std::string(),
                      [] { return FichierIni::lire(fichier_preferences()).texte(SECTION, "abandonnee"); });
}

std::string abandonnee_a_dire() {
    if (FichierIni::lire(fichier_preferences()).texte(SECTION, "a_dire") != "1") return {};
    // The flag goes down before the answer is given, while the version itself stays noted for
    // abandonnee.
    noter([](FichierIni& ini) { ini.mettre(SECTION, "a_dire", "0"); });
    return abandonnee();
}

void nettoyer(const std::optional<Chemin>& exe) {
    if (!exe) return;
    std::error_code ignoree;
    for (const Chemin& programme : programmes(*exe)) {
        fs::remove(avec_suffixe(programme, ECARTE), ignoree);
        // Counts up from 1 and ends at the first number that is missing or can't be deleted, such
        // as a program still running.
        for (int i = 1; fs::remove(avec_suffixe(chemin_ancien(programme), ("." + std::to_string(i)).c_str()), ignoree);) ++i;
        // The age is that of the program in place, since a renamed file keeps its old date. Once
        // the .ancien is gone, precedente finds nothing and echoue_toujours counts no more deaths.
        if (date_de(programme, GARDE)) fs::remove(chemin_ancien(programme), ignoree);
        // A younger package may be a download that can still go on.
        if (date_de(chemin_nouveau(programme), GARDE)) fs::remove(chemin_nouveau(programme), ignoree);
        if (date_de(avec_suffixe(programme, DEBALLE), GARDE)) fs::remove_all(avec_suffixe(programme, DEBALLE), ignoree);
    }
}

}  // namespace maj
