/*
 * Turns a `Connexion` into the text of `db.config` and back, while the password of a server takes
 * another way, through `trousseau`. Writing hands the password over under `Connexion::cle`, then
 * composes the whole file from the connection. Reading fills engine and parameters from the
 * `[database]` section, and only then asks `trousseau` for a password that the file lacks. Both
 * directions must compute the same key, or the stored password isn't found again.
 */
#include "db/configuration.h"

#include "base/fichiers.h"
#include "base/ini.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/trousseau.h"
#include "db/firebird_client.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

std::string ou(std::string texte, const char* defaut) {
    return texte.empty() ? defaut : texte;
}

/// The lines of `db.config`. A block that is not in force is written as comments, ready to be uncommented.
class Texte {
public:
    void titre(const char* texte, int traits) { ligne("; ─── " + std::string(texte) + " " + repeter("─", traits)); }
    void ligne(std::string_view texte) { texte_.append(texte).append(FIN); }
    // Pads the name to 8 characters so that the "=" signs line up: "host" gets four spaces, then "
    // =". An empty value leaves nothing after the sign.
    void cle(std::string_view nom, std::string_view valeur, bool active) {
        std::string texte(active ? "" : "; ");
        texte.append(nom).append(nom.size() < 8 ? 8 - nom.size() : 0, ' ').append(" =");
        if (!valeur.empty()) texte.append(" ").append(valeur);
        ligne(texte);
    }
    const std::string& texte() const { return texte_; }

private:
    // The motif is a string, not a char, because "─" takes several bytes in UTF-8. Zero or less
    // gives an empty text.
    static std::string repeter(std::string_view motif, int n) {
        std::string texte;
        while (n-- > 0) texte += motif;
        return texte;
    }
#ifdef _WIN32
    static constexpr const char* FIN = "\r\n";
#else
    static constexpr const char* FIN = "\n";
#endif
    std::string texte_;
};

// All three blocks are written each time, but only that of the current engine is active. The
// others get sample values, so settings of an engine used before don't survive a change of engine.
std::string composer(const Connexion& c) {
    const auto valeur = [&](const char* nom, const char* defaut = "") {
        return ou(std::string(rogner(c.params.texte(nom))), defaut);
    };
    const bool sqlite = c.moteur == Moteur::SQLITE, mysql = c.moteur == Moteur::MYSQL, firebird = c.moteur == Moteur::FIREBIRD;
    const bool serveur = c.est_serveur();
    Texte t;

    t.ligne("[database]");
    t.titre("SQLite (développement / standalone)", 38);
    t.cle("engine", "SQLITE", sqlite);
    t.cle("database", sqlite ? valeur("database") : "data/vernalis.db", sqlite);
    t.ligne(" ");

    t.titre("MySQL (production)", 56);
    t.ligne("; Commenter le bloc actif ci-dessus et décommenter celui-ci.");
    t.ligne(";");
    t.cle("engine", "MYSQL", mysql);
    t.cle("host", mysql ? valeur("host", "localhost") : "localhost", mysql);
    // Without a port no line is written, and `cle` counts it as 3306.
    if (mysql && !valeur("port").empty()) t.cle("port", valeur("port"), true);
    t.cle("user", mysql ? valeur("user") : "vernalis_user", mysql);
    // Stays empty and commented out even when the connection holds a password: the secret never
    // reaches the file.
    t.cle("password", "", false);
    t.cle("database", mysql ? valeur("database") : "vernalis", mysql);
    t.ligne(" ");

    t.titre("Firebird", 66);
    t.ligne("; mode = EMBARQUE : moteur chargé par l'application, base sur ce poste,");
    t.ligne(";                   aucun serveur ni mot de passe (défaut) ;");
    t.ligne("; mode = SERVEUR  : serveur Firebird installé, host/port/password requis.");
    t.cle("engine", "FIREBIRD", firebird);
    t.cle("mode", firebird && serveur ? "SERVEUR" : "EMBARQUE", firebird);
    t.cle("database", firebird ? valeur("database") : "data/vernalis.fdb", firebird);
    t.cle("user", firebird ? valeur("user", "SYSDBA") : "SYSDBA", firebird);
    t.cle("password", "", false);
    // An embedded Firebird keeps these two lines as comments, though the rest of its block is
    // active.
    t.cle("host", firebird && serveur ? valeur("host", "localhost") : "localhost", firebird && serveur);
    t.cle("port", firebird && serveur ? valeur("port", "3050") : "3050", firebird && serveur);
    const std::string role = firebird ? valeur("role") : "";
    t.cle("role", role, !role.empty());
    return t.texte();
}

}  // namespace

bool Connexion::est_serveur() const {
    return moteur == Moteur::MYSQL || (moteur == Moteur::FIREBIRD && !firebird_client::est_embarque(params));
}

// Names the connection for `trousseau`. Blanks, the case of host and user, and omitted defaults
// make no difference: for MySQL, host " DB1", no port, database "ventes" and user "admin" give
// "db1|3306|ventes|ADMIN" after the engine's name. The database keeps its case. Another format or
// default would orphan the passwords already stored.
std::string Connexion::cle() const {
    const auto champ = [&](const char* nom) { return std::string(rogner(params.texte(nom))); };
    const char* port = moteur == Moteur::FIREBIRD ? "3050" : moteur == Moteur::MYSQL ? "3306" : "";
    const char* user = moteur == Moteur::FIREBIRD ? "SYSDBA" : "";
    const std::string cle = joindre({nom_moteur(moteur), ou(minuscules(champ("host")), "localhost"), ou(champ("port"), port),
                                     champ("database"), ou(majuscules(champ("user")), user)},
                                    "|");
    return remplacer(remplacer(cle, "]", ")"), "\n", " ");  // it also serves as the title of an INI section
}

std::filesystem::path chemin_db_config() {
    return user_data_path("config/db.config");
}

// Throws ErreurMetier, with a message ready to show, when the file is missing, can't be parsed or
// has no `[database]` section.
Connexion load_db_config(const std::filesystem::path& chemin) {
    const ChampsTr ici = {{"path", fichiers::en_texte(chemin)}};
    if (!std::filesystem::exists(chemin)) throw ErreurMetier(tr("Fichier de config introuvable : {path}", ici));
    FichierIni ini;
    try {
        ini = FichierIni::lire(chemin);
    } catch (const IniIllisible& e) {
        throw ErreurMetier(
            tr("Le fichier de configuration « {path} » ne peut pas être suivi à partir de la ligne {numero} :\n{ligne}\n\nIl "
               "doit nommer "
               "un seul moteur. Mettez un point-virgule devant chaque ligne des blocs qui ne servent pas.",
               {{"path", fichiers::en_texte(chemin)}, {"numero", e.numero}, {"ligne", e.ligne}}));
    }
    if (!ini.contient("database"))
        throw ErreurMetier(
            tr("Section [database] manquante dans '{path}'.\nVérifiez la syntaxe du fichier de configuration.", ici));

    Connexion connexion;
    for (const auto& cle : ini.cles("database")) {
        if (cle == "engine")
            connexion.moteur = lire_moteur(ini.brut("database", cle));
        else
            connexion.params.mettre(cle, ini.brut("database", cle));
    }
    // Comes after the loop because the key needs host, port, database and user. A password written
    // in the file wins; when neither place has one, the connection is returned without it.
    if (connexion.est_serveur() && connexion.params.est_vide("password"))
        if (std::string secret = trousseau::lire(connexion.cle()); !secret.empty())
            connexion.params.mettre("password", std::move(secret));
    return connexion;
}

// Falls back to SQLITE when loading fails, so the caller can't tell a missing file from a
// configured SQLite.
Moteur moteur_configure() {
    return sans_echec("db.configuration", Moteur::SQLITE, [] { return load_db_config().moteur; });
}

// The password goes first: should storing it throw, the file is still untouched. An empty one
// isn't stored.
void ecrire_db_config(const Connexion& connexion) {
    if (connexion.est_serveur() && !connexion.params.est_vide("password"))
        trousseau::retenir(connexion.cle(), connexion.params.texte("password"));
    fichiers::ecrire(chemin_db_config(), composer(connexion));
}
