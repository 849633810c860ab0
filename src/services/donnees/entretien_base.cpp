/*
 * Checks a base and reports on it, or brings a base file to the current schema. verifier gathers
 * its findings in a Compte: engine checks first, then tables and version, with one verdict for
 * all. convertir makes sure that the base is one of the program's, copies it, applies the schema,
 * and puts the copy back if that fails. The copy must come before the first change, as it is the
 * only way back.
 */
#include "services/donnees/entretien_base.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/version.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/fichier_vnl.h"
#include "services/donnees/firebird_admin.h"
#include "services/donnees/tables_base.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace entretien_base {
namespace {

constexpr std::size_t LIGNES_MAX = 60;  // of what an engine has to say

/// A report that grows line by line.
class Compte {
public:
    void dire(const std::string& ligne) { texte_ += ligne + "\n"; }
    // One bad line settles the verdict: later good ones can't bring conforme_ back to true. Plain
    // facts go through dire, which leaves it alone.
    void juger(bool bon, const std::string& ligne) {
        conforme_ = conforme_ && bon;
        dire((bon ? "✓ " : "✗ ") + ligne);
    }
    /// Runs one check, whose failure is an anomaly like others.
    template <typename Controle>
    void controler(const std::string& sujet, Controle&& controle) {
        // An exception becomes a failed line and goes no further, so the checks after it still
        // run.
        try {
            controle();
        } catch (const std::exception& e) {
            juger(false, tr_valeur(sujet, tr("erreur ({e})", {{"e", e.what()}})));
        }
    }
    // Moves the text out, so it must be the last call on a Compte.
    Rapport finir() {
        dire("\n" +
             tr(conforme_ ? a_traduire("RÉSULTAT : Base conforme et à jour ✓") : a_traduire("RÉSULTAT : Anomalies détectées ✗")));
        return {std::move(texte_), conforme_};
    }

private:
    std::string texte_;
    bool conforme_ = true;
};

// The two checks are run apart, so that a failure in the first still leaves an answer from the
// second.
void verifier_sqlite(DatabaseWorker& db, Compte& compte) {
    const std::string integrite = tr("Intégrité SQLite"), cles = tr("Clés étrangères");
    compte.controler(integrite, [&] {
        // SQLite answers with the single word "ok" when it finds nothing; any other text describes
        // the damage.
        const std::string etat = db.fetch_scalar("PRAGMA integrity_check").texte();
        compte.juger(etat == "ok", tr_valeur(integrite, etat == "ok" ? "OK" : abimee(etat)));
    });
    compte.controler(cles, [&] {
        const std::size_t n = db.fetch_all("PRAGMA foreign_key_check").size();
        compte.juger(n == 0, tr_valeur(cles, n ? tr("{n} violation(s) détectée(s)", {{"n", n}}) : tr("OK (aucune violation)")));
    });
}

void verifier_firebird(DatabaseWorker& db, Compte& compte, bool structure) {
    compte.dire(tr("Taille du fichier : {taille}", {{"taille", firebird_admin::fdb_size(db.conn_params())}}));
    const auto infos = firebird_admin::server_info(db.conn_params());
    for (const auto& [nom, valeur] : infos.lignes) compte.dire("• " + tr_valeur(nom, valeur));
    if (!infos.erreur.empty()) compte.juger(false, tr_valeur(tr("Connexion"), infos.erreur));
    // The validation is left out unless asked for, and the report then has no line about it.
    if (!structure) return;
    const auto validation = firebird_admin::validate(db.conn_params());
    compte.juger(validation.reussi,
                 tr_valeur(tr("Validation structurelle"), validation.reussi ? tr("aucune anomalie") : tr("anomalies ou échec")));
    auto lignes = decouper(validation.texte, "\n");
    // The minimum matters because resize also lengthens: 200 lines become 60, while 12 stay 12
    // instead of being filled up with blank ones.
    lignes.resize(std::min(lignes.size(), LIGNES_MAX));
    for (const auto& ligne : lignes) compte.dire("  " + ligne);
}

void verifier_schema(DatabaseWorker& db, Compte& compte) {
    const auto attendues = tables_base::attendues(db.moteur()), presentes = tables_base::tables(db);
    std::vector<std::string> manquantes;
    // set_difference needs both lists sorted the same way. It yields what is expected and absent;
    // tables that the base has beyond the schema are not an anomaly.
    std::ranges::set_difference(attendues, presentes, std::back_inserter(manquantes));
    if (manquantes.empty())
        compte.juger(true, tr("Tables du schéma : {n}/{n} présentes", {{"n", attendues.size()}}));
    else
        compte.juger(false,
                     tr("Tables manquantes ({n}) : {noms}", {{"n", manquantes.size()}, {"noms", joindre(manquantes, ", ")}}));
    const auto version = version_base(db);
    // A base without a version holds no value here, so it never equals SCHEMA_VERSION and falls to
    // the anomaly below.
    if (version == SCHEMA_VERSION)
        return compte.juger(true, tr("Version du schéma : {version} (à jour)", {{"version", *version}}));
    compte.juger(false, tr("Version du schéma : {version} — attendu {attendue}",
                           {{"version", version.value_or(tr("non versionnée"))}, {"attendue", SCHEMA_VERSION}}));
    compte.dire("  → " + tr("Utilisez « Convertir » pour mettre la base à jour."));
}

/// Applies the schema, and says what it changed. Throws unless the base then has the version of today.
std::string mettre_au_schema(DatabaseWorker& db) {
    // Version and table count must be read before the schema is applied, or there would be nothing
    // to compare with.
    const auto avant = version_base(db);
    const std::size_t n_avant = tables_base::tables(db).size();
    appliquer_schema(db);
    const auto apres = version_base(db);
    // Checks the result itself, in case appliquer_schema returns without reaching the version. In
    // convertir this exception is what sets off the restoring.
    if (apres != SCHEMA_VERSION)
        throw ErreurMetier(tr("La mise à niveau est restée incomplète (version {version}). Le journal du logiciel dit pourquoi.",
                              {{"version", apres.value_or(tr("aucune"))}}));
    const std::size_t n = tables_base::tables(db).size();
    // The subtraction is only made when tables were added, so the unsigned difference can't wrap:
    // from 40 to 43 gives 3.
    return joindre(
        {tr("Version schéma avant : {version}", {{"version", avant.value_or(tr("(base neuve / non versionnée)"))}}),
         tr("Version schéma après : {version}", {{"version", *apres}}), "",
         n > n_avant ? tr("Tables ajoutées : {k} ({avant} → {apres}).", {{"k", n - n_avant}, {"avant", n_avant}, {"apres", n}})
                     : tr("Aucune table manquante — la base comportait déjà les {n} tables du schéma.", {{"n", n}}),
         tr("Les vues, triggers et données de référence ont été réappliqués (opération idempotente).")},
        "\n");
}

/// The schema would be written into any base.
void exiger_une_des_notres(const Connexion& base) {
    // SQLite is checked from its file, other engines through a connection. That connection belongs
    // to its branch, so it is gone before convertir starts copying.
    std::optional<std::string> motif;
    if (base.moteur == Moteur::SQLITE) {
        motif = verifier_base_sqlite(copie_base::fichier(base));
    } else {
        DatabaseWorker db(base.moteur, base.params);
        motif = verifier_base_serveur(db);
    }
    if (motif) throw ErreurMetier(*motif);
}

}  // namespace

Rapport verifier(DatabaseWorker& db, bool structure) {
    const auto fichier = copie_base::fichier({db.moteur(), db.conn_params()});
    Compte compte;
    compte.dire(tr("Base de données : {chemin}", {{"chemin", fichier.empty() ? db.conn_params().texte("database", tr("(inconnu)"))
                                                                             : fichiers::en_texte(fichier)}}));
    compte.dire(tr("Version logicielle : {version}", {{"version", APP_VERSION}}) + "\n");
    if (db.est_sqlite())
        verifier_sqlite(db, compte);
    else if (db.est_firebird())
        verifier_firebird(db, compte, structure);
    else
        compte.dire("• " + tr("Intégrité du fichier et clés étrangères : sans objet sur ce moteur"));
    // Runs whatever the engine. An exception here is added to the report, which keeps what was
    // found before it.
    compte.controler(tr("Schéma"), [&] { verifier_schema(db, compte); });
    return compte.finir();
}

std::string convertir(const fs::path& fichier) {
    const Connexion base = fichier_vnl::lire(fichier);
    if (base.est_serveur())
        throw ErreurMetier(tr("Une base de serveur se met à jour quand on l'ouvre. Sauvegardez-la d'abord sur son serveur."));
    // Comes before the copy, so a foreign base is refused without leaving a backup beside it.
    exiger_une_des_notres(base);
    // The suffix is added to the whole name, so the copy lies in the same folder: compta.db gives
    // compta.db.backup_ followed by the instant and .db. The instant keeps successive copies
    // apart.
    const fs::path copie = copie_base::fichier(base) +=
        ".backup_" + instant_compact(maintenant()) + (base.moteur == Moteur::FIREBIRD ? ".fbk" : ".db");
    const std::string nom_copie = fichiers::en_texte(copie);
    try {
        copie_base::copier(base, copie);
    } catch (const std::exception& e) {
        // Nothing in the base has changed yet, so there is nothing to restore.
        throw ErreurMetier(tr("Impossible de créer la sauvegarde préalable :\n{e}", {{"e", e.what()}}));
    }
    try {
        // Declared inside the try so that the connection is gone when the catch begins: remettre
        // has to replace the base while it isn't open here.
        DatabaseWorker db(base.moteur, base.params);
        return joindre({tr("Fichier converti : {path}", {{"path", fichiers::en_texte(fichier)}}),
                        tr("Sauvegarde préalable : {path}", {{"path", nom_copie}}), "", mettre_au_schema(db)},
                       "\n");
    } catch (const std::exception& e) {
        const std::string echec = tr("Erreur lors de la conversion :\n{e}", {{"e", e.what()}}) + "\n\n";
        // Restoring can fail in its turn. The message then gives both errors and the path of the
        // copy, which is where the earlier state still is.
        try {
            copie_base::remettre(base, copie);
        } catch (const std::exception& suite) {
            throw ErreurMetier(echec +
                               tr("Le fichier n'a pas pu être remis dans son état d'avant ({e}). Cet état est dans :\n{copie}",
                                  {{"e", suite.what()}, {"copie", nom_copie}}));
        }
        // Thrown even after a successful restore, since the conversion itself failed. The copy
        // isn't deleted, here or after a success.
        throw ErreurMetier(
            echec + tr("Le fichier a été remis dans son état d'avant. Une copie en reste :\n{copie}", {{"copie", nom_copie}}));
    }
}

}  // namespace entretien_base
