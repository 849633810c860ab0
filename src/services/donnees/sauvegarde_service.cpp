/*
 * Writes dated copies of a base into a folder, finds them again by name alone, and erases the
 * surplus. A name holds the base, a fixed mark, a compact date and, for automatic copies, a mark
 * of the company, so the folder is the only register. An automatic run identifies the company,
 * makes room, copies, then purges; without a known company it erases nothing. Copies made before a
 * restoration or an upgrade take a shorter path, with their own marks and counts. Settings live in
 * the preferences file, and a backup is due by comparing calendar days with the last dated copy.
 */
#include "services/donnees/sauvegarde_service.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/ini.h"
#include "base/textes.h"
#include "config/user_prefs.h"
#include "services/droits/rbac.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <charconv>

namespace fs = std::filesystem;

namespace sauvegarde_service {

static const Journal LOG("services.donnees.sauvegarde");

namespace {

// The marks are written into file names and searched for later: with another text here, the copies
// already on disk would no longer be found, counted or purged.
constexpr const char *SECTION = "sauvegarde", *MARQUE = "_auto_", *MARQUE_AVANT = "_avant_restauration_";

/// "20250314_093000" as a moment; nothing when it is none.
std::optional<Instant> lire_tampon(std::string_view t) {
    // Eight digits, "_" and six digits make 15 signs. With the shape checked first, none of the
    // cuts below can run past the end.
    if (t.size() != 15 || t[8] != '_') return {};
    for (std::size_t i = 0; i < t.size(); ++i)
        if (i != 8 && (t[i] < '0' || t[i] > '9')) return {};
    const std::string s(t);
    // "20250314_093000" becomes "2025-03-14 09:30:00". Only digits were checked so far; whether
    // they make a real date is left to `lire_instant`.
    return lire_instant(s.substr(0, 4) + "-" + s.substr(4, 2) + "-" + s.substr(6, 2) + " " + s.substr(9, 2) + ":" +
                        s.substr(11, 2) + ":" + s.substr(13, 2));
}

/// The files of a folder whose name begins so; none when it can't be read.
std::vector<fs::path> fichiers_de(const fs::path& dossier, const std::string& debut) {
    std::vector<fs::path> trouves;
    // `erreur` ends the walk, and what was found before it is still returned. A failure on a
    // single entry goes to `ignoree` and only leaves that entry out.
    std::error_code erreur, ignoree;
    for (fs::directory_iterator i(dossier, erreur), fin; !erreur && i != fin; i.increment(erreur))
        if (fichiers::en_texte(i->path().filename()).starts_with(debut) && i->is_regular_file(ignoree))
            trouves.push_back(i->path());
    return trouves;
}

/// Those among them that bear a date after it, the oldest first.
std::vector<Sauvegarde> datees(const fs::path& dossier, const std::string& debut) {
    std::vector<Sauvegarde> trouvees;
    for (const auto& chemin : fichiers_de(dossier, debut)) {
        const std::string fichier = fichiers::en_texte(chemin.filename());
        // A copy still being written ends with ".partiel", so it is not taken for a backup here.
        if (!fichier.ends_with(".db") && !fichier.ends_with(".fbk")) continue;
        // The search starts past the "_" inside the date, to stop at the sign that follows the
        // time. In "base_auto_20250314_093000_Nzamba.db" the date starts at 10, the search at 19,
        // and "_" is found at 25: 15 signs are read. The minimum covers a name too short to hold a
        // date.
        const std::size_t fin =
            std::min(fichier.find_first_of("._", debut.size() + std::string_view("20250314_").size()), fichier.size());
        if (const auto date = lire_tampon(std::string_view(fichier).substr(debut.size(), fin - debut.size())))
            trouvees.push_back({*date, chemin});
    }
    // The path settles equal dates, so the order doesn't depend on how the disk lists its files.
    // The purges rely on the oldest being first.
    std::ranges::sort(trouvees, {}, [](const Sauvegarde& s) { return std::pair(s.date, s.chemin); });
    return trouvees;
}

// Compares the name sign by sign with what `fichiers::en_nom` makes of it, which must therefore
// have as many code points. If both signs of "//" are changed in "A//B", the first gives "_" and
// the second nothing: "A_B".
std::string en_nom_de_fichier(const std::string& nom) {
    // Each run of signs that a file name would not bear becomes one "_".
    const std::u32string voulus = en_points(nom), permis = en_points(fichiers::en_nom(nom));
    std::u32string points;
    for (std::size_t i = 0; i < voulus.size(); ++i)
        if (voulus[i] == permis[i])
            points += voulus[i];
        else if (i == 0 || voulus[i - 1] == permis[i - 1])
            points += '_';
    const std::string propre = en_utf8(points);
    // "_" and "." are trimmed at both ends, as they part the pieces of a copy's name. A name made
    // only of them comes out empty, and callers have a case for that.
    const auto debut = propre.find_first_not_of("_.");
    return debut == propre.npos ? "" : propre.substr(debut, propre.find_last_not_of("_.") - debut + 1);
}

/// As file names bear it; empty while it has none.
std::string nom_de_societe(const std::string& raison_sociale) {
    // The cut comes before the cleaning, so a "_" or "." left at the end by the cut is trimmed
    // too.
    constexpr std::size_t LONGUEUR_MAX = 60;
    return en_nom_de_fichier(std::string(premiers_caracteres(raison_sociale, LONGUEUR_MAX)));
}

// Whose copy it is ---------------------------------------------------------------------------------------------------

/// What an older copy ends with: "_Librairie_Nzamba", or nothing.
std::string ancienne_marque(const identite_base::Societe& societe) {
    const std::string nom = nom_de_societe(societe.nom);
    return nom.empty() ? "" : "_" + nom;
}

/// "_Librairie_Nzamba_t0fk2a": its name, and the moment when its base was set up.
std::string marque(const identite_base::Societe& societe) {
    const std::string nom = ancienne_marque(societe);
    // Without a readable moment the mark falls back to its older form, the name alone; without a
    // name it is empty.
    const auto creee = lire_instant(societe.creee_le);
    if (nom.empty() || !creee) return nom;
    // Sixteen signs are enough for a 64-bit count in base 36, which takes 13 digits and a sign, so
    // the conversion can't run out of room. A count of 1754244946 gives "t0fk2a".
    char moment[16];
    const auto fin = std::to_chars(std::begin(moment), std::end(moment), creee->time_since_epoch().count(), 36).ptr;
    return nom + "_" + std::string(moment, fin);
}

/// What follows the date in the name of a copy, without its extensions.
std::string marque_de(const fs::path& copie, const std::string& debut) {
    std::string nom = fichiers::en_texte(copie.filename());
    // Read before the name is cut. In an unfinished copy the extension stands before ".partiel",
    // so it is looked for anywhere and all that follows goes too; in a finished one only an
    // extension at the very end counts, as a company's name may hold ".db" itself.
    const bool provisoire = nom.ends_with(".partiel");
    for (const std::string_view extension : {".db", ".fbk"})
        if (const auto fin = nom.rfind(extension); fin != nom.npos && (provisoire || fin + extension.size() == nom.size()))
            nom.resize(fin);
    const std::size_t date = debut.size() + std::string_view("20250314_093000").size();
    return nom.size() > date ? nom.substr(date) : "";
}

/// An older copy doesn't tell two companies of one name apart, or bears no name: it is looked into, where that can be done.
bool est_a(const identite_base::Societe& societe, const fs::path& copie, const std::string& debut) {
    // Goes from the cheapest proof to the dearest. The full mark is enough without opening the
    // file, and a mark that is neither the full nor the older one belongs to another company. Only
    // the older mark, or none, leads to reading the copy.
    const std::string lue = marque_de(copie, debut), ancienne = ancienne_marque(societe);
    if (lue == marque(societe)) return true;
    if (!lue.empty() && lue != ancienne) return false;
    try {
        // A copy in use is not opened: its name alone decides, as for one that can't be read. One
        // with the older mark is then accepted, one without a mark refused.
        if (copie_base::est_au_travail(copie)) return lue == ancienne;
        const auto autre = identite_base::lire_societe(copie);
        // The moment of creation must match, and the name too, unless the copy dates from before
        // the company had one.
        return autre.creee_le == societe.creee_le && (autre.nom.empty() || autre.nom == societe.nom);
    } catch (const std::exception&) {
        return lue == ancienne;
    }
}

// A failure is logged and not thrown, so the other copies still get their turn and the backup just
// made doesn't count as failed.
void effacer(const Sauvegarde& ancienne) {
    std::error_code erreur;
    if (!fs::remove(ancienne.chemin, erreur))
        LOG.avertir("Ancienne sauvegarde non effacée : %s", {fichiers::en_texte(ancienne.chemin)});
}

/// The backups that may go: not one that somebody works in.
std::vector<Sauvegarde> effacables(std::vector<Sauvegarde> anciennes) {
    std::erase_if(anciennes, [](const Sauvegarde& s) {
        // `true` is the answer when the check itself fails: in doubt, a copy counts as in use and
        // stays.
        return sans_echec("services.donnees.sauvegarde", true, [&] { return copie_base::est_au_travail(s.chemin); });
    });
    return anciennes;
}

/// On a disk that is full, the oldest ones give their room to the next.
void faire_place(const fs::path& dossier, const Cible& cible, Instant quand) {
    // To be called only with a known company: otherwise the list would also hold other companies'
    // copies under the same name. The order matters, since erasing starts from the front.
    auto anciennes = effacables(sauvegardes(dossier, cible));
    // Those of a clock that ran ahead are not the last ones.
    std::ranges::stable_partition(anciennes, [&](const Sauvegarde& s) { return s.date > quand + std::chrono::days(1); });
    std::error_code erreur;
    // A size that can't be read counts as 0, so erasing that file is expected to free nothing.
    const auto taille_de = [&](const fs::path& fichier) {
        const auto taille = fs::file_size(fichier, erreur);
        return erreur ? 0 : taille;
    };
    std::vector<std::uintmax_t> tailles;
    for (const Sauvegarde& s : anciennes) tailles.push_back(taille_de(s.chemin));
    // Empty for a base without a file of its own. The last copy then serves as the measure, with a
    // tenth more: 200 MB counts as 220.
    const fs::path base = copie_base::fichier(cible.base);
    // That of a base on a server will be about as large as the last one.
    const std::uintmax_t taille = !base.empty() ? taille_de(base) : tailles.empty() ? 0 : tailles.back() + tailles.back() / 10;
    // This call sets `erreur` anew, so the test below speaks of the disk only, not of a size that
    // failed earlier. With no size to go by, nothing is erased.
    const fs::space_info disque = fs::space(dossier, erreur);
    if (erreur || taille == 0) return;
    for (std::size_t i = 0, n = en_trop(tailles, taille, disque); i < n; ++i) effacer(anciennes[i]);
}

/// `ecrite` stays, whatever a wrong clock once wrote beside it; so does `utile`.
void purger(std::vector<Sauvegarde> copies, int conserver, const fs::path& ecrite, const fs::path& utile = {}) {
    // Copies in use leave the list before the count, so they neither go nor take the place of
    // another; more than `conserver` may then remain.
    auto anciennes = effacables(std::move(copies));
    // `ecrite` was built from the same folder and compares as text. `utile` may be spelled another
    // way, hence the question to the disk; when it is empty, that question fails and answers no.
    std::erase_if(anciennes, [&](const Sauvegarde& s) {
        std::error_code absente;
        return s.chemin == ecrite || fs::equivalent(s.chemin, utile, absente);
    });
    // `ecrite` is one of the copies to keep, hence the minus one. With `conserver` at 7 and nine
    // others, six stay and the three oldest go. Zero or less counts as 1.
    const std::size_t gardees = static_cast<std::size_t>(std::max(conserver, 1) - 1);
    for (std::size_t i = 0; i + gardees < anciennes.size(); ++i) effacer(anciennes[i]);
}

/// What interrupted backups left, of files whose name ends so. One that another program may be writing stays: the disk itself
/// tells how long nobody did, by the clock that dated `ecrite`.
void effacer_restes(const fs::path& dossier, const std::string& debut, const std::string& marque, const fs::path& ecrite) {
    constexpr std::chrono::hours EN_COURS{1};
    std::error_code erreur, ignoree;
    // With `ecrite` dated 10:00, a remnant last written at 08:59 goes and one of 09:00 stays.
    const auto limite = fs::last_write_time(ecrite, erreur) - EN_COURS;
    if (erreur) return;
    for (const auto& reste : fichiers_de(dossier, debut)) {
        // The mark must be the very same, so that the remnants of another company with the same
        // start of name are left alone.
        if (reste.extension() != ".partiel" || marque_de(reste, debut) != marque) continue;
        if (const auto date = fs::last_write_time(reste, erreur); !erreur && date < limite) fs::remove(reste, ignoree);
    }
}

}  // namespace

Instant maintenant() {
    // The "::" matters: without it, the function would name itself. An unreadable text makes
    // `value()` throw.
    return lire_instant(::maintenant()).value();
}

// Doesn't let a reading error out: a missing section or a failure gives the default settings. The
// values are mended rather than refused: an unknown period leaves the default, and a count out of
// range is brought back to its nearest bound.
Reglages lire_reglages() {
    Reglages reglages;
    try {
        const FichierIni ini = FichierIni::lire(fichier_preferences());
        if (!ini.contient(SECTION)) return reglages;
        reglages.active = ini.texte(SECTION, "active") == "1";
        reglages.dossier = ini.texte(SECTION, "dossier");
        if (majuscules(ini.texte(SECTION, "periode")) == SEMAINE) reglages.periode = SEMAINE;
        reglages.conserver = std::clamp(ini.entier(SECTION, "conserver").value_or(CONSERVER_DEFAUT), 1, CONSERVER_MAX);
        return reglages;
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Réglages de sauvegarde illisibles");
        // A fresh object, so that settings read halfway are not mixed with defaults.
        return {};
    }
}

void verifier_reglages(const Reglages& r) {
    if (r.periode != JOUR && r.periode != SEMAINE) throw ErreurMetier(tr("Fréquence de sauvegarde inconnue."));
    if (r.conserver < 1 || r.conserver > CONSERVER_MAX)
        throw ErreurMetier(tr("Le nombre de sauvegardes à conserver va de 1 à {maxi}.", {{"maxi", CONSERVER_MAX}}));
    // The period and the count are checked even when backups are off, since they are saved all the
    // same. The folder matters only when they are on, so they can be switched off while its disk
    // is away.
    if (!r.active) return;
    if (r.dossier.empty()) throw ErreurMetier(tr("Indiquez le dossier des sauvegardes."));
    std::error_code absent;
    if (!fs::is_directory(fichiers::en_chemin(r.dossier), absent))
        throw ErreurMetier(tr("Le dossier « {dossier} » n'existe pas.", {{"dossier", r.dossier}}));
    if (!fichiers::modifiable(fichiers::en_chemin(r.dossier)))
        throw ErreurMetier(tr("Le dossier « {dossier} » n'est pas inscriptible.", {{"dossier", r.dossier}}));
}

// The right and the values are checked before the file is touched: a refusal leaves the old
// settings as they were.
void enregistrer_reglages(const Reglages& r) {
    if (!copie_base::peut_copier()) throw DroitRefuse(tr("Vous n'avez pas le droit de changer où la base se sauvegarde."));
    verifier_reglages(r);
    FichierIni::modifier(fichier_preferences(), [&](FichierIni& ini) {
        ini.mettre(SECTION, "active", r.active ? "1" : "0");
        ini.mettre(SECTION, "dossier", r.dossier);
        ini.mettre(SECTION, "periode", r.periode);
        ini.mettre(SECTION, "conserver", std::to_string(r.conserver));
    });
    action("Sauvegarde automatique %s (dossier %s, %s, %s conservées)",
           {r.active ? "activée" : "désactivée", r.dossier.empty() ? "—" : r.dossier, r.periode, r.conserver});
}

std::string nom_de_base(const std::string& base) {
    // Both separators are taken, whatever the system. Without one, `find_last_of` gives `npos`,
    // and adding 1 makes it 0: the whole text is the name.
    std::string nom = base.substr(base.find_last_of("/\\") + 1);
    // Only the last extension goes: "librairie.2024.db" gives "librairie.2024". A dot in first
    // place doesn't start an extension.
    if (const auto point = nom.rfind('.'); point != nom.npos && point > 0) nom.resize(point);
    nom = en_nom_de_fichier(nom);
    return nom.empty() ? "base" : nom;
}

/// Of its company, or of its file while it has none.
static std::string nom_des_copies(const std::string& raison_sociale, const Row& params) {
    const std::string societe = nom_de_societe(raison_sociale);
    return societe.empty() ? nom_de_base(params.texte("database")) : societe;
}

std::string nom_de_copie(DatabaseWorker& db, Instant quand) {
    return nom_des_copies(identite_base::lire_nom(db), db.conn_params()) + "_" + instant_compact(horodatage(quand));
}

Cible cible(const DatabaseWorker* db) {
    if (const std::string motif = copie_base::motif_refus(db); !motif.empty()) throw ErreurMetier(motif);
    // The company is not read here and stays empty until `identifier` fills it.
    return {{db->moteur(), db->conn_params()}, nom_de_base(db->conn_params().texte("database"))};
}

// A company already known is kept, so `executer` and then `sauvegarder` don't read it twice. If
// the reading fails it stays empty, and the backup is still made, without a mark.
Cible identifier(Cible cible) {
    if (!cible.societe)
        cible.societe = sans_echec("services.donnees.sauvegarde", std::optional<identite_base::Societe>(),
                                   [&] { return std::optional(identite_base::lire_societe(cible.base)); });
    return cible;
}

std::vector<Sauvegarde> sauvegardes(const fs::path& dossier, const Cible& cible) {
    const std::string debut = cible.nom + MARQUE;
    auto copies = datees(dossier, debut);
    // Without a known company nothing is sorted out: the list holds every dated copy with this
    // start of name, whoever owns it.
    if (cible.societe) std::erase_if(copies, [&](const Sauvegarde& s) { return !est_a(*cible.societe, s.chemin, debut); });
    return copies;
}

// Gives how many copies to erase from the front of the list; it erases nothing itself. Both passes
// go on from the same `libre` and `effacees`.
std::size_t en_trop(const std::vector<std::uintmax_t>& anciennes, std::uintmax_t taille, const fs::space_info& disque) {
    constexpr std::uintmax_t MARGE = 1'048'576;
    std::uintmax_t libre = disque.available;
    std::size_t effacees = 0;
    const auto liberer = [&](std::uintmax_t reste, std::size_t gardees) {
        while (libre < taille + reste && effacees + gardees < anciennes.size()) libre += anciennes[effacees++];
    };
    // First the next copy must fit with 1 MiB to spare, with at least one old copy kept. With 40
    // MiB free, a copy of 50 and old ones of 30, one goes and 70 are free.
    liberer(MARGE, 1);
    // If even that is not enough, erasing would cost copies and gain nothing.
    if (libre < taille + MARGE) return 0;
    // Then a tenth of the disk should stay free, as long as six old copies remain. On the same
    // disk, of 1000 MiB, 150 are wanted: with ten copies, four go in all and 160 are free; with
    // eight, it stops at two.
    liberer(disque.capacity / 10, 6);  // a week with the next one
    return effacees;
}

// The list is in order of date, so the last one accepted wins. A copy dated more than a day ahead
// is passed over: otherwise a clock once wrong would hold back backups until that date.
std::optional<Instant> derniere(const fs::path& dossier, const Cible& cible, Instant quand) {
    std::optional<Instant> date;
    for (const auto& s : sauvegardes(dossier, cible))
        if (s.date <= quand + std::chrono::days(1)) date = s.date;
    return date;
}

bool est_due(const Reglages& reglages, const Cible& cible, Instant quand) {
    if (!reglages.active || reglages.dossier.empty()) return false;
    const auto date = derniere(fichiers::en_chemin(reglages.dossier), cible, quand);
    // A folder that can't be read gives no copy either, so the backup is due, and `sauvegarder`
    // then reports the folder.
    if (!date) return true;
    using std::chrono::days, std::chrono::floor;
    // Calendar days are counted, not hours: after a copy at 23:50, a daily one is due at 08:00 the
    // next morning.
    return floor<days>(quand) - floor<days>(*date) >= days(reglages.periode == JOUR ? 1 : 7);
}

static const char* extension(const Connexion& base) {
    return base.moteur == Moteur::FIREBIRD ? ".fbk" : ".db";
}

fs::path sauvegarder(const Cible& cible, const fs::path& dossier, Instant quand, const std::stop_token& arret) {
    std::error_code absent;
    // The folder is not created here: on an unplugged disk, that could put the copies in another
    // place than the one chosen.
    if (!fs::is_directory(dossier, absent))
        throw ErreurMetier(tr("Le dossier des sauvegardes « {dossier} » est introuvable (disque ou clé non branché ?).",
                              {{"dossier", fichiers::en_texte(dossier)}}));
    const auto societe = identifier(cible).societe;
    fs::path vers = dossier / fichiers::en_chemin(cible.nom + MARQUE + instant_compact(horodatage(quand)) +
                                                  (societe ? marque(*societe) : "") + extension(cible.base));
    copie_base::copier(cible.base, vers, arret);
    return vers;
}

// Room is made before the copy, but the purge waits until it is written: a failed backup doesn't
// set off the purge by count. The failure is logged, then thrown on to the caller.
fs::path executer(const Cible& demandee, const Reglages& reglages, Instant quand, const std::stop_token& arret) {
    const Cible cible = identifier(demandee);
    const fs::path dossier = fichiers::en_chemin(reglages.dossier);
    fs::path ecrite;
    try {
        if (cible.societe) faire_place(dossier, cible, quand);
        ecrite = sauvegarder(cible, dossier, quand, arret);
    } catch (const std::exception& e) {
        action("Sauvegarde automatique de %s vers %s impossible : %s", {cible.nom, reglages.dossier, e.what()}, {.echec = true});
        throw;
    }
    action("Sauvegarde automatique de %s vers %s", {cible.nom, fichiers::en_texte(ecrite)});
    // Without a known company, other companies' copies can't be told from its own, so none is
    // erased.
    if (cible.societe) {
        purger(sauvegardes(dossier, cible), reglages.conserver, ecrite);
        effacer_restes(dossier, cible.nom + MARQUE, marque(*cible.societe), ecrite);
    }
    return ecrite;
}

/// `ecrire` makes the copy of a name that begins so; the last ones stay, and `utile`.
static fs::path garder(const Connexion& base, const fs::path& dossier, Instant quand, const char* marque, int conservees,
                       const fs::path& utile, void (*ecrire)(const Connexion&, const fs::path&)) {
    // Unlike in `sauvegarder`, a company that can't be read stops everything here: the exception
    // goes up before any copy is made.
    const std::string debut = nom_des_copies(identite_base::lire_societe(base).nom, base.params) + marque;
    fs::create_directories(dossier);
    const fs::path vers = dossier / fichiers::en_chemin(debut + instant_compact(horodatage(quand)) + extension(base));
    ecrire(base, vers);
    // These names bear no company mark, so all copies with the same start are counted together,
    // and remnants are looked for with an empty mark.
    purger(datees(dossier, debut), conservees, vers, utile);
    effacer_restes(dossier, debut, "", vers);
    return vers;
}

// The copy chosen for restoring may be one of those kept here, so it is passed as `utile`: the
// purge must not erase it before it is used. Five stay, the new one included.
fs::path garder_avant_restauration(const Connexion& base, const fs::path& choisie, const fs::path& dossier, Instant quand) {
    return garder(base, dossier, quand, MARQUE_AVANT, 5, choisie,
                  [](const Connexion& b, const fs::path& vers) { copie_base::copier(b, vers); });
}

std::optional<fs::path> garder_avant_mise_a_niveau(const Connexion& base, const fs::path& dossier, Instant quand) {
    const std::string nom = base.params.texte("database");
    // Returns nothing, without an error, where no copy is made: the caller must not take an empty
    // result for a failure.
    if (base.moteur == Moteur::MYSQL || nom.empty() || nom == ":memory:") return {};
    // With a mark of its own, this purge doesn't count the copies made before a restoration, nor
    // the other way round. Two stay, the new one included.
    return garder(base, dossier, quand, "_avant_mise_a_niveau_", 2, {}, copie_base::copier_avant_mise_a_niveau);
}

}  // namespace sauvegarde_service
