/*
 * Copies a base to a file, examines such a copy and puts it back, for SQLite through its own
 * engine and for Firebird through firebird_admin. `copier` and `copier_avant_mise_a_niveau` differ
 * in the rights they ask for and share `ecrire_copie`, which refuses dangerous targets.
 * `restaurer` checks the copy, then runs `remettre` inside `garder_les_numeros`, so that document
 * numbers go on from where they were. `remettre` and `installer` ask for no right themselves:
 * their callers answer for that.
 */
#include "services/donnees/copie_base.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/fichier_sqlite.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "services/donnees/fichier_vnl.h"
#include "services/donnees/firebird_admin.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace fs = std::filesystem;

namespace copie_base {
namespace {

// += adds the characters to the file name, where /= would add a folder level: base.db becomes
// base.db-wal.
fs::path avec_suffixe(fs::path chemin, const char* suffixe) {
    return chemin += suffixe;
}

void copier_sqlite(const fs::path& base, const fs::path& vers, const std::stop_token& arret) {
    // All the work is done on this neighbour of the target. The older copy under the final name
    // isn't touched before the rename.
    const fs::path provisoire = copie_base::provisoire(vers);
    const auto nettoyer = [&] {
        std::error_code ignoree;
        // The engine may leave companion files beside the unfinished copy, so they go with it.
        // Errors are ignored, since this runs while another one is being reported.
        for (const char* suffixe : {"", "-wal", "-shm", "-journal"}) fs::remove(avec_suffixe(provisoire, suffixe), ignoree);
    };
    const auto continuer = [&](bool suite) {
        if (!suite || arret.stop_requested()) throw ErreurMetier(tr("La sauvegarde a été interrompue."));
    };
    try {
        {
            // The inner block closes both bases before the copy is flushed and renamed: a file
            // still open in the engine could have unfinished writes, and Windows may refuse to
            // move it.
            FichierSqlite source(base, FichierSqlite::LIRE), copie(provisoire, FichierSqlite::CREER);
            continuer(copie.reprendre(source, arret));
            // A single file, which also opens from a disk that can't be written.
            copie.lire("PRAGMA journal_mode = DELETE");
            const auto etat = copie.lire("PRAGMA quick_check(1)", {}, arret);
            // The stop is looked at before the result. A check cut short doesn't answer "ok", and
            // the user would be told of a damaged base when he only cancelled.
            continuer(true);
            if (etat != std::vector<std::string>{"ok"})
                throw ErreurMetier(tr("La base n'a pas été copiée.") + " " + abimee(etat.empty() ? "?" : etat.front()));
        }
        // Flushed first, renamed after: in the other order, a power cut could leave the final name
        // on an incomplete file, with the older copy already gone.
        fichiers::mettre_a_l_abri(provisoire);
        fs::rename(provisoire, vers);
    } catch (const FichierSqlite::Erreur& e) {
        nettoyer();
        throw ErreurMetier(e.disque_plein() ? tr("Le disque où écrire la sauvegarde est plein. Les sauvegardes d'avant sont "
                                                 "intactes.")
                                            : e.expliquer());
    } catch (const fs::filesystem_error& e) {
        nettoyer();
        throw ErreurMetier(en_mots(e.code()));
    } catch (...) {
        nettoyer();
        throw;
    }
}

/// What a long report says of its error; else its end, where errors stand.
std::string fin_du_rapport(const std::string& rapport) {
    std::vector<std::string> lignes, erreurs;
    for (const auto& ligne : decouper(rapport, "\n"))
        if (const auto texte = rogner(ligne); !texte.empty()) {
            lignes.emplace_back(texte);
            if (texte.find("ERROR") != texte.npos || texte.find("ERREUR") != texte.npos) erreurs.emplace_back(texte);
        }
    // Lines with an error push the others out, then the last three stay. From 40 lines of which 5
    // hold ERROR, the last 3 of those 5 are shown; without any, the last 3 lines that aren't
    // blank.
    if (!erreurs.empty()) lignes = erreurs;
    if (lignes.size() > 3) lignes.erase(lignes.begin(), lignes.end() - 3);
    return lignes.empty() ? tr("gbak a échoué.") : joindre(lignes, "\n");
}

}  // namespace

fs::path provisoire(const fs::path& copie) {
    // The random part keeps two copies towards the same name from writing into one file.
    return avec_suffixe(copie, ("." + crypto::identifiant().substr(0, 8) + ".partiel").c_str());
}

/// Their bytes 18 and 19 tell.
bool est_au_travail(const fs::path& fichier) {
    std::error_code absent;
    // A path where nothing stands yet is a free target, not an error.
    if (!fs::is_regular_file(fichier, absent)) return false;
    const std::string debut = lire_debut(fichier, 20);
    // In the SQLite header, 2 at byte 18 means a write-ahead log. `copier_sqlite` puts its copies
    // in DELETE mode, which writes 1 there, and that is how a backup is told from a working base.
    // The size is tested before the byte is read, for a file cut short.
    return debut.starts_with("SQLite format 3") && debut.size() == 20 && debut[18] == 2;
}

fs::path fichier(const Connexion& base) {
    const std::string nom = base.params.texte("database");
    if (nom.empty() || nom == ":memory:") return {};
    if (base.moteur == Moteur::SQLITE) return user_data_path(nom);
    // An embedded Firebird base has a path on this station, while that of a server means nothing
    // here and gives an empty result.
    if (base.moteur == Moteur::FIREBIRD && firebird_client::est_embarque(base.params))
        return fichiers::en_chemin(firebird_client::dsn(base.params));
    return {};
}

bool est_la_base(const Connexion& base, const fs::path& chemin) {
    std::error_code absent;
    const fs::path ouverte = fichier(base);
    // Compares the files themselves, so links and relative paths are seen through. A path that
    // doesn't exist gives false through the error code instead of throwing.
    return !ouverte.empty() && fs::equivalent(ouverte, chemin, absent);
}

static fs::path place_locale(const Row& params, const std::string& nom) {
    // Works on a copy of the parameters with the other name put in, so the path follows the same
    // rules as that of the open base.
    return fichiers::en_chemin(firebird_client::dsn(Row(params).mettre("database", nom)));
}

bool est_la_base(DatabaseWorker& db, const std::string& nom) {
    const Row params = db.conn_params();
    if (nom == params.texte("database")) return true;
    // An embedded base is compared as a file. For a server, the engine is asked for the path of
    // the base that is open, as the connection may have been made through an alias.
    if (firebird_client::est_embarque(params)) return est_la_base({db.moteur(), params}, place_locale(params, nom));
    return egal_sans_casse(nom, db.fetch_scalar("SELECT TRIM(MON$DATABASE_NAME) FROM MON$DATABASE").texte());
}

void exiger_place_firebird(const Connexion& base, const std::string& nom) {
    if (!firebird_client::est_embarque(base.params)) return;  // its server looks at its own files
    const fs::path place = place_locale(base.params, nom);
    const ChampsTr ici = {{"chemin", fichiers::en_texte(place)}};
    if (fs::is_directory(place)) throw ErreurMetier(tr("« {chemin} » est un dossier, pas un fichier Vernalis.", ici));
    // An existing Firebird base passes here: this guards files of another kind, not against
    // replacing a base. The file is read only if it exists.
    if (fs::exists(place) && fichier_vnl::lire(place).moteur != Moteur::FIREBIRD)
        throw ErreurMetier(tr("« {chemin} » n'est pas une base Firebird : choisissez un autre nom.", ici));
}

std::string motif_refus(const DatabaseWorker* base) {
    if (!base) return tr("Aucune base n'est ouverte.");
    if (base->est_mysql())
        return tr(
            "La sauvegarde automatique ne prend en charge que SQLite et Firebird : une base MySQL se sauvegarde sur son "
            "serveur.");
    const std::string nom = base->conn_params().texte("database");
    return nom.empty() || nom == ":memory:" ? tr("Impossible de déterminer la base de données active.") : "";
}

// Checks no right: each caller opens its own Acte or ActeLibre first. The refusals come before any
// writing.
static void ecrire_copie(const Connexion& base, const fs::path& vers, const std::stop_token& arret = {}) {
    if (est_la_base(base, vers)) throw ErreurMetier(tr("Ce fichier est la base ouverte elle-même : choisissez un autre nom."));
    // The test above knows only the open base. This one protects the working base of another
    // company, while an older backup under that name may be replaced.
    if (est_au_travail(vers))
        throw ErreurMetier(tr("« {chemin} » est la base d'une société, pas une sauvegarde : choisissez un autre nom.",
                              {{"chemin", fichiers::en_texte(vers)}}));
    if (base.moteur == Moteur::SQLITE) return copier_sqlite(fichier(base), vers, arret);
    if (base.moteur == Moteur::MYSQL) throw ErreurMetier(tr("Une base MySQL se sauvegarde sur son serveur."));
    if (const auto rapport = firebird_admin::backup(base.params, vers); !rapport.reussi)
        throw ErreurMetier(fin_du_rapport(rapport.texte));
}

bool peut_copier() {
    // Who restores, converts or purges a base copies it first, and who sets backups up tries one.
    constexpr Ressource ACTES[] = {"sauvegarde_base", "restauration_base", "conversion_base", "purge_donnees"};
    // One right is enough. The settings of backups need UPDATE, the four acts need LIST.
    return rbac().can("param_sauvegarde", "UPDATE") ||
           std::ranges::any_of(ACTES, [](Ressource droit) { return rbac().can(droit, "LIST"); });
}

void copier(const Connexion& base, const fs::path& vers, const std::stop_token& arret) {
    const Acte acte(peut_copier(), tr("Vous n'avez pas le droit de faire cela."));
    ecrire_copie(base, vers, arret);
}

void copier_avant_mise_a_niveau(const Connexion& base, const fs::path& vers) {
    // There is no user yet whose rights could be asked, hence the free act. The refusals of
    // `ecrire_copie` still hold.
    const ActeLibre acte;
    ecrire_copie(base, vers);
}

static void exiger_restaurable(const Connexion& base, const fs::path& copie) {
    if (est_la_base(base, copie)) throw ErreurMetier(tr("Ce fichier est la base ouverte elle-même : choisissez une sauvegarde."));
    if (base.moteur != Moteur::SQLITE) return;  // a Firebird backup proves itself in a base of its own
    if (const auto motif = verifier_copie_sqlite(copie)) throw ErreurMetier(*motif);
}

identite_base::Identite examiner(const Connexion& base, const fs::path& copie) {
    exiger_restaurable(base, copie);
    // An SQLite copy is read where it lies. A Firebird backup has to be restored first, so the
    // check and the reading happen inside the callback, on the trial base that `essayer` hands
    // over.
    if (base.moteur == Moteur::SQLITE) return identite_base::lire(copie);
    identite_base::Identite identite;
    // `identite` is filled by the callback and is returned only once the report says that the
    // trial succeeded.
    const auto rapport = firebird_admin::essayer(base.params, copie, [&](DatabaseWorker& db) {
        if (const auto motif = verifier_copie_firebird(db)) throw ErreurMetier(*motif);
        identite = identite_base::lire(db);
    });
    if (!rapport.reussi) throw ErreurMetier(fin_du_rapport(rapport.texte));
    return identite;
}

// Returned rather than thrown, so that the throw stays visible in `exiger_seul` and `remettre`,
// which share the message.
static ErreurMetier base_partagee() {
    return ErreurMetier(tr("D'autres postes travaillent sur cette base : fermez-y le logiciel, puis recommencez."));
}

void exiger_seul(const Connexion& base) {
    if (base.moteur != Moteur::SQLITE) return;
    // SQLite leaves the write-ahead log only when no other connection holds the base, so the
    // switch to DELETE serves as the test. The switch back restores the mode in which a company's
    // base is worked on.
    try {
        // Whoever has the base open keeps its journal in use.
        FichierSqlite(fichier(base)).lire("PRAGMA journal_mode = DELETE; PRAGMA journal_mode = WAL");
    } catch (const FichierSqlite::Erreur& e) {
        if (e.occupee()) throw base_partagee();  // a damaged base is what restores are for
    }
}

void restaurer(const Connexion& base, const fs::path& copie) {
    const Acte acte("restauration_base", "LIST", tr("Vous n'avez pas le droit de faire cela."));
    exiger_restaurable(base, copie);
    // `remettre` checks neither the right nor the copy, so both are settled before it is called.
    garder_les_numeros(base, [&] { remettre(base, copie); });
}

void garder_les_numeros(const Connexion& base, const std::function<void()>& restaurer) {
    constexpr const char* NOM = "services.donnees.copie_base";
    std::string societe;
    std::vector<Row> donnes;
    sans_echec(NOM, [&] {  // a damaged base is what restores are for
        // This connection closes with the lambda, before the restore: Firebird refuses to replace
        // a base that is in use, even by this program.
        DatabaseWorker avant(base.moteur, base.params);
        donnes = numerotation::lire(avant);
        societe = identite_base::lire_societe(base).creee_le;
    });
    // Not covered by `sans_echec`, unlike the steps around it: a failed restore has to reach the
    // caller, and the numbers are then left alone.
    restaurer();
    if (!donnes.empty())
        sans_echec(NOM, [&] {
            // Numbers go on only if the creation date is the same before and after. A backup that
            // stops at 100, restored when 120 has been given, goes on after 120; the backup of
            // another company keeps its own count.
            if (identite_base::lire_societe(base).creee_le != societe) return;
            DatabaseWorker reprise(base.moteur, base.params);
            numerotation::poursuivre(reprise, donnes);
        });
}

void installer(const fs::path& copie, const Connexion& base) {
    // The copy plays the part of the base here, so the new file gets the same check, flush and
    // rename as a backup.
    if (base.moteur == Moteur::SQLITE)
        return ecrire_copie({Moteur::SQLITE, {{"database", fichiers::en_texte(copie)}}}, fichier(base));
    const auto rapport = firebird_admin::restore(base.params, copie, base.params.texte("database"), false);
    if (!rapport.reussi) throw ErreurMetier(fin_du_rapport(rapport.texte));
}

void remettre(const Connexion& base, const fs::path& copie) {
    if (base.moteur == Moteur::FIREBIRD) {
        const auto rapport = firebird_admin::restore(base.params, copie, base.params.texte("database"));
        // Tested before the general failure, to tell the user to close the other stations instead
        // of showing him the tool's report.
        if (!rapport.reussi && rapport.texte.find("might be in use") != std::string::npos) throw base_partagee();
        if (!rapport.reussi) throw ErreurMetier(fin_du_rapport(rapport.texte));
        return;
    }
    const fs::path place = fichier(base), provisoire = avec_suffixe(place, ".restauration");
    const auto nettoyer = [&] {
        std::error_code ignoree;
        fs::remove(provisoire, ignoree);
    };
    try {
        // The pages are written into the existing file instead of a new one put in its place:
        // stations that have it open would otherwise go on with the old file.
        FichierSqlite active(place, FichierSqlite::ECRIRE);
        // Held by pointer because the source may be exchanged below for a converted one.
        auto source = std::make_unique<FichierSqlite>(copie, FichierSqlite::LIRE);
        // The engine only writes pages of the size that the others have open.
        if (const auto taille = active.lire("PRAGMA page_size"); taille != source->lire("PRAGMA page_size")) {
            // VACUUM INTO refuses a target that already holds something, such as what an
            // interrupted restore has left.
            nettoyer();
            // With 4096-byte pages in the base and 1024 in the copy, this writes the copy's
            // content again in pages of 4096, in a separate file. The copy itself stays unchanged.
            source->lire("PRAGMA page_size = " + taille.at(0) + "; VACUUM INTO " + citer_sqlite(fichiers::en_texte(provisoire)));
            source = std::make_unique<FichierSqlite>(provisoire, FichierSqlite::LIRE);
        }
        active.reprendre(*source);
        // Closed before the cleanup, since the source may be the temporary file and Windows may
        // not delete it while it is open.
        source.reset();
        // Brings the restored pages from the log into the main file. If another reader prevents
        // it, the restore still stands: the pages are in the log, where SQLite reads them.
        sans_echec("services.donnees", [&] { active.lire("PRAGMA wal_checkpoint(TRUNCATE)"); });
    } catch (const FichierSqlite::Erreur& e) {
        nettoyer();
        throw ErreurMetier(e.expliquer());
    }
    nettoyer();
}

}  // namespace copie_base
