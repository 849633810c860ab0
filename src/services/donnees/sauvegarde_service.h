#pragma once
// The backups that nobody has to think of: this station copies the open base into a folder of its own, every day or every
// week, for as long as the program runs. The date of the last one is read from the names of the files: a key that was
// unplugged makes the next one due again, with nothing to repair. Many companies may share a folder: each knows its own copies.

#include "services/donnees/copie_base.h"

#include <chrono>
#include <optional>

namespace sauvegarde_service {

inline constexpr const char* JOUR = "JOUR";
inline constexpr const char* SEMAINE = "SEMAINE";
inline constexpr int CONSERVER_DEFAUT = 14, CONSERVER_MAX = 365;

/// Of this station, in the section `sauvegarde` of its preferences.
struct Reglages {
    bool active = false;
    std::string dossier = {};
    std::string periode = JOUR;
    int conserver = CONSERVER_DEFAUT;  // files of one base
};
/// Never fails: those of a station that was never set up when they can't be read.
Reglages lire_reglages();
/// Throws an ErreurMetier when nothing could be saved so.
void verifier_reglages(const Reglages& reglages);
/// Checks and writes them.
void enregistrer_reglages(const Reglages& reglages);

using Instant = std::chrono::local_seconds;
Instant maintenant();

/// What a backup needs of the open base, so that it works on a thread and a connection of its own.
struct Cible {
    Connexion base;
    std::string nom;                                     // at the head of the names of its files
    std::optional<identite_base::Societe> societe = {};  // whose files they are, once somebody has read it
};
/// "Ma_Société" for "/srv/Ma Société.db".
std::string nom_de_base(const std::string& base);
/// "Librairie_Nzamba_20270314_093000" for a backup that somebody makes of this company.
std::string nom_de_copie(DatabaseWorker& db, Instant quand = maintenant());
/// Throws an ErreurMetier with the reason of `copie_base::motif_refus`.
Cible cible(const DatabaseWorker* db);
/// The same with its company, which is asked of the base; without it when the base doesn't answer.
Cible identifier(Cible cible);

struct Sauvegarde {
    Instant date;
    std::filesystem::path chemin;
};
/// Those of one company, the oldest first; none when the folder can't be read. As long as `cible` isn't identified, those of all
/// bases of its name.
std::vector<Sauvegarde> sauvegardes(const std::filesystem::path& dossier, const Cible& cible);
/// The date of the last one. Those of a clock that ran ahead by more than a day don't count.
std::optional<Instant> derniere(const std::filesystem::path& dossier, const Cible& cible, Instant quand = maintenant());
bool est_due(const Reglages& reglages, const Cible& cible, Instant quand = maintenant());

/// How many of the backups, whose sizes are given from the oldest on, have to leave the disk before the next one of `taille`
/// bytes is written: as many as it needs, then those beyond a week while a tenth of the disk isn't free for everything else. The
/// last one always stays, and so do all of them where that would not do.
std::size_t en_trop(const std::vector<std::uintmax_t>& anciennes, std::uintmax_t taille,
                    const std::filesystem::space_info& disque);

/// Writes one backup, whose name ends with what tells the company from others, and gives its path.
std::filesystem::path sauvegarder(const Cible& cible, const std::filesystem::path& dossier, Instant quand = maintenant(),
                                  const std::stop_token& arret = {});
/// The same, in the folder of the settings, where the oldest ones that are too many then go, and before it those whose room it
/// needs. A backup that somebody has opened as a base stays.
std::filesystem::path executer(const Cible& cible, const Reglages& reglages, Instant quand = maintenant(),
                               const std::stop_token& arret = {});

/// What a base holds before the backup `choisie` takes its place, as a file of `dossier`, which keeps the last five of each
/// company, and that one.
std::filesystem::path garder_avant_restauration(const Connexion& base, const std::filesystem::path& choisie,
                                                const std::filesystem::path& dossier, Instant quand = maintenant());

/// What a base holds before a newer version of the program changes it, beside those copies; the last two of each company stay.
/// Nothing for a base that can't be copied from here.
std::optional<std::filesystem::path> garder_avant_mise_a_niveau(const Connexion& base, const std::filesystem::path& dossier,
                                                                Instant quand = maintenant());

}  // namespace sauvegarde_service
