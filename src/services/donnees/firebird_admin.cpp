#include "services/donnees/firebird_admin.h"

#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/processus.h"
#include "base/textes.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/diagnostic_firebird.h"
#include "services/donnees/firebird_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <regex>

namespace fs = std::filesystem;
using std::chrono::seconds;

namespace firebird_admin {
namespace {

constexpr seconds DELAI_GBAK{3600}, DELAI_GFIX{900};

std::vector<fs::path> dossiers_outils() {
    std::vector<fs::path> dossiers;
    const auto racine = [&](const fs::path& r) {
        if (!r.empty()) dossiers.insert(dossiers.end(), {r / "bin", r});
    };
    racine(firebird_client::racine_distribution());
    const auto services = firebird_service::service_dirs();
    dossiers.insert(dossiers.end(), services.begin(), services.end());
    for (const auto& installee : firebird_client::racines_installees()) racine(installee);
    return dossiers;
}

/// The arguments that say who connects. The password goes through the environment, which only this user can read.
std::vector<std::string> qui(const Row& params) {
    const Row identifiants = firebird_client::identifiants(params);
    std::vector<std::string> arguments = {"-user", identifiants.texte("user")};
    if (!identifiants.est_null("role")) arguments.insert(arguments.end(), {"-role", identifiants.texte("role")});
    return arguments;
}

Rapport lancer_outil(const std::string& nom, std::vector<std::string> arguments, const Row& params, seconds delai) {
    firebird_client::ensure_configured();  // tools read the same settings as the program
    const fs::path outil = find_tool(nom);
    if (outil.empty())
        return {false,
                tr("{outil} est introuvable.\nInstallez Firebird sur ce poste ou déposez le kit Firebird dans {dossier} (voir "
                   "vendor/firebird/README.md).",
                   {{"outil", firebird_client::nom_executable(nom)},
                    {"dossier", fichiers::en_texte(firebird_client::dossier_vendor())}})};
    arguments.insert(arguments.begin(), fichiers::en_texte(outil));
    const std::string secret = firebird_client::identifiants(params).texte("password");
    const auto r = processus::executer(arguments, {.delai = delai, .environnement = {"ISC_PASSWORD=" + secret}});
    if (r.expire) return {false, tr("Délai dépassé ({timeout}s) — opération interrompue.", {{"timeout", delai.count()}})};
    if (r.code == 127 && r.sortie.empty())
        return {false, tr("Impossible d'exécuter {outil}.", {{"outil", fichiers::en_texte(outil.filename())}})};
    return {r.code == 0, std::string(rogner(r.sortie))};
}

template <typename... Listes>
std::vector<std::string> ensemble(const Listes&... listes) {
    std::vector<std::string> tous;
    (tous.insert(tous.end(), listes.begin(), listes.end()), ...);
    return tous;
}
using Arguments = std::vector<std::string>;

/// The name under which a backup is restored first: the old base stays until the new one is complete.
std::string nom_provisoire(const std::string& base) {
    return base + ".restauree-" + std::to_string(std::chrono::system_clock::now().time_since_epoch() / seconds(1));
}

/// Adds where the restored base lies when it could not take its place and the old one is gone.
Rapport perdue_de_vue(Rapport rapport, const std::string& neuve) {
    rapport.texte += "\n\n" + tr("La base restaurée est complète, sous le nom :\n{fichier}", {{"fichier", neuve}});
    return rapport;
}

/// Whether a base restored on trial may take the place of a company; else why not.
Rapport examiner(const Row& neuve) {
    DatabaseWorker db(Moteur::FIREBIRD, neuve);
    const auto motif = verifier_copie_firebird(db);
    return {!motif, motif.value_or("")};
}

/// Takes the place of a base of this station, unless it is open.
void remplacer_base(const fs::path& neuve, const Row& ancienne) {
    const fs::path place = fichiers::en_chemin(firebird_client::dsn(ancienne));
    if (fs::exists(place)) {
        try {
            DatabaseWorker::supprimer_base(Moteur::FIREBIRD, ancienne);
        } catch (const ErreurBase& e) {
            // One too damaged to be opened is in nobody's hands.
            using diagnostic_firebird::Echec;
            const Echec echec = diagnostic_firebird::nature(e);
            if (echec == Echec::BASE_OCCUPEE || echec == Echec::ACCES_FICHIER) throw;
        }
    }
    fs::rename(neuve, place);
}

Rapport restaurer_ici(const Row& cible, const std::string& depuis, bool remplacer) {
    if (!remplacer) return firebird_services::restaurer(depuis, cible);
    const std::string place = firebird_client::dsn(cible), neuve = nom_provisoire(place);
    const Row essai = Row(cible).mettre("database", neuve);
    Rapport rapport = firebird_services::restaurer(depuis, essai);
    if (rapport.reussi) {
        try {
            if (fs::exists(fichiers::en_chemin(place))) rapport = examiner(essai);
            if (!rapport.reussi) throw ErreurMetier(rapport.texte);
            remplacer_base(fichiers::en_chemin(neuve), cible);
        } catch (const ErreurMetier& e) {
            rapport = {false, e.what()};
        } catch (const std::exception& e) {
            rapport = {false, diagnostic_firebird::expliquer(e, cible)};
            if (!fs::exists(fichiers::en_chemin(place))) return perdue_de_vue(std::move(rapport), neuve);
        }
    }
    std::error_code ignoree;
    fs::remove(fichiers::en_chemin(neuve), ignoree);
    return rapport;
}

/// A base of a server that opens, and was not left half restored.
bool est_complete(const Row& base) {
    return sans_echec("services.donnees", false, [&] {
        return DatabaseWorker(Moteur::FIREBIRD, base).fetch_scalar("SELECT MON$SHUTDOWN_MODE FROM MON$DATABASE") == Value(0);
    });
}

/// The path of a base on its server, where an alias leads too; nothing when the server has no such base.
std::optional<std::string> fichier_au_serveur(const Row& base) {
    try {
        return DatabaseWorker(Moteur::FIREBIRD, base).fetch_scalar("SELECT TRIM(MON$DATABASE_NAME) FROM MON$DATABASE").texte();
    } catch (const std::exception& e) {
        if (diagnostic_firebird::nature(e) == diagnostic_firebird::Echec::FICHIER_ABSENT) return {};
        return base.texte("database");
    }
}

/// `gbak` drops the base that it replaces before it reads the backup, and no base of a server can be renamed: the backup
/// first proves whole in a base of its own, which is kept if the old one is lost all the same.
Rapport restaurer_au_serveur(const Row& cible, const std::string& depuis, bool remplacer) {
    const auto gbak = [&](const char* acte, const Row& vers) {
        return lancer_outil("gbak", ensemble(Arguments{acte, "-v"}, qui(vers), Arguments{depuis, firebird_client::dsn(vers)}),
                            vers, DELAI_GBAK);
    };
    const auto creer = [&](const Row& neuve) {
        Rapport rapport = gbak("-c", neuve);
        if (rapport.reussi && !est_complete(neuve)) rapport = {false, tr("la sauvegarde est incomplète")};
        return rapport;
    };
    const auto supprimer = [](const Row& base) {
        sans_echec("services.donnees", [&] { DatabaseWorker::supprimer_base(Moteur::FIREBIRD, base); });
    };
    const auto place = fichier_au_serveur(cible);
    if (place && !remplacer) return gbak("-c", cible);  // which says that the name is taken
    const Row neuve = place ? Row(cible).mettre("database", nom_provisoire(*place)) : cible;
    Rapport rapport = creer(neuve);
    if (place && rapport.reussi) rapport = examiner(neuve);
    if (place && rapport.reussi) {
        rapport = gbak("-rep", cible);
        if (!rapport.reussi && !est_complete(cible)) return perdue_de_vue(std::move(rapport), neuve.texte("database"));
    }
    if (place || (!rapport.reussi && !est_complete(neuve))) supprimer(neuve);
    return rapport;
}

/// The end of a long report is where the error stands.
Rapport noter(Rapport rapport, const std::string& modele, const std::string& de, const std::string& vers) {
    if (rapport.reussi)
        action(modele, {de, vers});
    else
        action(modele + " — échec : %s",
               {de, vers, rapport.texte.substr(rapport.texte.size() - std::min<std::size_t>(rapport.texte.size(), 300))},
               {.echec = true});
    return rapport;
}

bool signale_une_erreur(const std::string& rapport) {
    static const std::regex AUCUNE("\\b0 errors?\\b");
    const auto lignes = decouper(minuscules(rapport), "\n");
    return std::any_of(lignes.begin(), lignes.end(), [](const std::string& ligne) {
        return ligne.find("error") != ligne.npos && !std::regex_search(ligne, AUCUNE);
    });
}

}  // namespace

Rapport backup(const Row& params, const fs::path& vers, bool structure_seule) {
    const fs::path provisoire = copie_base::provisoire(vers);
    const std::string fichier = fichiers::en_texte(provisoire);
    Rapport rapport =
        firebird_client::est_embarque(params)
            ? firebird_services::sauvegarder(params, fichier, structure_seule)
            : lancer_outil("gbak",
                           ensemble(Arguments{"-b", "-v"}, qui(params), structure_seule ? Arguments{"-m"} : Arguments{},
                                    Arguments{firebird_client::dsn(params), fichier}),
                           params, DELAI_GBAK);
    if (rapport.reussi) {
        try {
            fichiers::mettre_a_l_abri(provisoire);
            if (fs::is_empty(provisoire)) throw std::runtime_error(tr("la sauvegarde est incomplète"));
            fs::rename(provisoire, vers);
        } catch (const std::exception& e) {
            rapport = {false, e.what()};
        }
    }
    std::error_code ignoree;
    fs::remove(provisoire, ignoree);
    return noter(std::move(rapport), "Sauvegarde Firebird de %s vers %s", params.texte("database"), fichiers::en_texte(vers));
}

Rapport restore(const Row& params, const fs::path& depuis, const std::string& vers, bool remplacer) {
    const Row cible = Row(params).mettre("database", vers);
    const std::string fichier = fichiers::en_texte(depuis);
    Rapport rapport = firebird_client::est_embarque(params) ? restaurer_ici(cible, fichier, remplacer)
                                                            : restaurer_au_serveur(cible, fichier, remplacer);
    return noter(std::move(rapport), "Restauration Firebird de %s vers %s", fichier, vers);
}

Rapport essayer(const Row& params, const fs::path& depuis, const std::function<void(DatabaseWorker&)>& regarder) {
    const std::string base = firebird_client::est_embarque(params)
                                 ? firebird_client::dsn(params)
                                 : fichier_au_serveur(params).value_or(params.texte("database"));
    const Row neuve = Row(params).mettre("database", nom_provisoire(base));
    Rapport rapport = restore(neuve, depuis, neuve.texte("database"), false);
    if (!rapport.reussi) return rapport;
    const auto supprimer = [&] {
        sans_echec("services.donnees", [&] { DatabaseWorker::supprimer_base(Moteur::FIREBIRD, neuve); });
    };
    try {
        DatabaseWorker db(Moteur::FIREBIRD, neuve);
        regarder(db);
    } catch (...) {
        supprimer();
        throw;
    }
    supprimer();
    return rapport;
}

Rapport validate(const Row& params) {
    Rapport rapport;
    if (firebird_client::est_embarque(params)) {
        rapport = firebird_services::valider(params);
        if (signale_une_erreur(rapport.texte)) rapport.reussi = false;
    } else {
        rapport = lancer_outil("gfix", ensemble(Arguments{"-v", "-full"}, qui(params), Arguments{firebird_client::dsn(params)}),
                               params, DELAI_GFIX);
    }
    if (rapport.texte.empty()) rapport.texte = tr("Aucune anomalie signalée.");
    return rapport;
}

std::string libelle_mode(const Row& params) {
    return firebird_client::est_embarque(params) ? tr("Embarqué (moteur intégré à l'application)") : tr("Serveur");
}

Informations server_info(const Row& params) {
    Informations infos{{{tr("Mode¦connexion"), libelle_mode(params)}}, {}};
    try {
        DatabaseWorker db(Moteur::FIREBIRD, params);
        const Row base = db.fetch_one(
                               "SELECT TRIM(MON$DATABASE_NAME) AS fichier, RDB$GET_CONTEXT('SYSTEM', 'ENGINE_VERSION') AS moteur,"
                               " MON$ODS_MAJOR || '.' || MON$ODS_MINOR AS ods, MON$PAGE_SIZE AS page, MON$PAGES AS pages,"
                               " MON$SQL_DIALECT AS dialecte FROM MON$DATABASE")
                             .value();
        infos.lignes.insert(infos.lignes.end(), {{firebird_client::est_embarque(params) ? tr("Fichier physique")
                                                                                        : tr("Fichier physique (sur le serveur)"),
                                                  base.texte("fichier")},
                                                 {tr("Version moteur"), base.texte("moteur")},
                                                 {"ODS", base.texte("ods")},
                                                 {tr("Taille de page"), tr("{n} octets", {{"n", base["page"]}})},
                                                 {tr("Pages allouées"), base.texte("pages")},
                                                 {tr("Dialecte SQL"), base.texte("dialecte")}});
        const fs::path racine = firebird_client::racine_distribution();
        infos.lignes.emplace_back(tr("Distribution Firebird"),
                                  fichiers::en_texte(racine.empty() ? firebird_client::ensure_configured() : racine));
    } catch (const std::exception& e) {
        infos.erreur = diagnostic_firebird::expliquer(e, params);
    }
    return infos;
}

std::string fdb_size(const Row& params) {
    std::error_code erreur;
    const std::string fichier = firebird_client::est_embarque(params) ? firebird_client::dsn(params) : params.texte("database");
    const std::uintmax_t octets = fs::file_size(fichiers::en_chemin(fichier), erreur);
    if (erreur) return tr("(fichier non accessible depuis ce poste)");
    if (octets < 1024) return tr("{n} o", {{"n", static_cast<std::int64_t>(octets)}});
    double taille = static_cast<double>(octets) / 1024;
    const char* const unites[] = {a_traduire("{n} Ko"), a_traduire("{n} Mo"), a_traduire("{n} Go")};
    std::size_t i = 0;
    for (; taille >= 1024 && i < 2; ++i) taille /= 1024;
    return tr(unites[i], {{"n", nombre_en_texte(taille, 1)}});
}

fs::path find_tool(std::string_view nom) {
    if (egal_sans_casse(nom.substr(nom.size() - std::min<std::size_t>(nom.size(), 4)), ".exe")) nom.remove_suffix(4);
    const std::string fichier = firebird_client::nom_executable(nom);
    std::error_code ignoree;
    for (const auto& dossier : dossiers_outils())
        if (const fs::path outil = dossier / fichier; fs::is_regular_file(outil, ignoree)) {
            // Unpacked from the resources of the program, it may have lost its right to run.
            fs::permissions(outil, fs::perms::owner_exec | fs::perms::group_exec, fs::perm_options::add, ignoree);
            return outil;
        }
    return processus::trouver(fichier);
}

}  // namespace firebird_admin
