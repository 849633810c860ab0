#include "services/donnees/fichier_vnl.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/ini.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "utils/langues.h"

#include <array>

namespace fs = std::filesystem;

namespace fichier_vnl {
namespace {

constexpr const char* SECTION = "vernalis";
constexpr int FORMAT = 1;
constexpr std::string_view ENTETE_SQLITE{"SQLite format 3\0", 16};
constexpr std::size_t PAGE_FIREBIRD = 1024;  // the smallest one
constexpr std::array CLES = {"mode", "host", "port", "database", "user", "role"};

enum class Nature { AUCUNE, SQLITE, FIREBIRD, RACCOURCI };

Nature nature(const fs::path& chemin) {
    std::string debut;
    try {
        debut = lire_debut(chemin, 4096);
    } catch (const std::system_error& e) {
        throw ErreurMetier(tr("Le fichier « {chemin} » ne peut pas être lu :\n{exc}",
                              {{"chemin", fichiers::en_texte(chemin)}, {"exc", en_mots(e.code())}}));
    }
    if (debut.starts_with(ENTETE_SQLITE)) return Nature::SQLITE;
    if (debut.find('\0') == debut.npos && minuscules(debut).find("[vernalis]") != debut.npos) return Nature::RACCOURCI;
    if (debut.size() >= PAGE_FIREBIRD && debut[0] == 1) return Nature::FIREBIRD;  // the first page is a header
    return Nature::AUCUNE;
}

Connexion lire_raccourci(const fs::path& chemin) {
    const Value ici = fichiers::en_texte(chemin);
    FichierIni ini;
    try {
        ini = FichierIni::lire(chemin);
    } catch (const std::exception& e) {
        throw ErreurMetier(tr("Le raccourci « {chemin} » est illisible :\n{exc}", {{"chemin", ici}, {"exc", e.what()}}));
    }
    const auto sections = ini.sections();
    const auto section =
        std::find_if(sections.begin(), sections.end(), [](const auto& s) { return egal_sans_casse(s, SECTION); });
    const auto texte = [&](std::string_view cle) { return section == sections.end() ? "" : ini.brut(*section, cle); };

    if (const std::string format = texte("format"); !format.empty() && lire_entier(format) != FORMAT)
        throw ErreurMetier(
            tr("Le raccourci « {chemin} » a été écrit par une version plus récente de Vernalis : mettez le logiciel à "
               "jour pour l'ouvrir.",
               {{"chemin", ici}}));
    Connexion connexion;
    try {
        connexion.moteur = lire_moteur(texte("engine"));
    } catch (const ErreurMetier&) {
        throw ErreurMetier(tr("Le raccourci « {chemin} » désigne un moteur inconnu : « {engine} ».",
                              {{"chemin", ici}, {"engine", texte("engine")}}));
    }
    for (const char* cle : CLES)
        if (std::string valeur = texte(cle); !valeur.empty()) connexion.params.mettre(cle, std::move(valeur));
    if (connexion.params.est_vide("database"))
        throw ErreurMetier(tr("Le raccourci « {chemin} » ne dit pas quelle base ouvrir.", {{"chemin", ici}}));
    if (!connexion.est_serveur()) {
        const fs::path base = chemin.parent_path() / fichiers::depuis_maison(connexion.params.texte("database"));
        connexion.params.mettre("database", fichiers::en_texte(fs::weakly_canonical(base)));
    }
    return connexion;
}

fs::path base_locale(const Connexion& connexion) {
    const fs::path base = fichiers::depuis_maison(connexion.params.texte("database"));
    return fs::weakly_canonical(user_data_path(fichiers::en_texte(base)));
}

std::string contenu_raccourci(const Connexion& connexion) {
    if (connexion.params.est_vide("database")) throw ErreurMetier(tr("Aucune base à désigner."));
    Row valeurs;
    if (connexion.moteur == Moteur::FIREBIRD) valeurs.mettre("mode", firebird_client::mode_connexion(connexion.params));
    if (connexion.est_serveur()) {
        for (const char* cle : CLES)
            if (std::string_view(cle) != "mode") valeurs.mettre(cle, rogner(connexion.params.texte(cle)));
    } else {
        valeurs.mettre("database", fichiers::en_texte(base_locale(connexion)));
    }

    std::string texte =
        "; Fichier Vernalis — raccourci vers une base de données.\n"
        "; Double-cliquez dessus pour l'ouvrir avec Vernalis.\n"
        "; Il ne contient aucun mot de passe.\n"
        "[vernalis]\n"
        "format   = 1\n";
    const auto ligne = [&](std::string cle, std::string_view valeur) {
        cle.resize(8, ' ');
        texte.append(cle).append(" = ").append(valeur).append("\n");
    };
    ligne("engine", nom_moteur(connexion.moteur));
    for (const char* cle : CLES)
        if (!valeurs.est_vide(cle)) ligne(cle, valeurs.texte(cle));
    return texte;
}

}  // namespace

Connexion lire(const fs::path& donne) {
    const fs::path chemin = fichiers::depuis_maison(fichiers::en_texte(donne));
    const Value ici = fichiers::en_texte(chemin);
    if (!fs::exists(chemin)) throw ErreurMetier(tr("Le fichier « {chemin} » est introuvable.", {{"chemin", ici}}));
    if (fs::is_directory(chemin))
        throw ErreurMetier(tr("« {chemin} » est un dossier, pas un fichier Vernalis.", {{"chemin", ici}}));
    const fs::path absolu = fs::canonical(chemin);
    switch (nature(absolu)) {
        case Nature::SQLITE: return {Moteur::SQLITE, {{"database", fichiers::en_texte(absolu)}}};
        case Nature::FIREBIRD:
            return {Moteur::FIREBIRD, {{"mode", firebird_client::MODE_EMBARQUE}, {"database", fichiers::en_texte(absolu)}}};
        case Nature::RACCOURCI: return lire_raccourci(absolu);
        case Nature::AUCUNE: break;
    }
    throw ErreurMetier(tr("« {chemin} » n'est pas un fichier Vernalis.", {{"chemin", ici}}));
}

fs::path ecrire_raccourci(fs::path chemin, const Connexion& connexion) {
    if (!egal_sans_casse(fichiers::en_texte(chemin.extension()), EXTENSION)) chemin += EXTENSION;
    const std::string texte = contenu_raccourci(connexion);
    if (fs::exists(chemin)) {
        const ChampsTr ici = {{"chemin", fichiers::en_texte(chemin)}};
        std::error_code ignoree;
        if (!connexion.est_serveur() && fs::equivalent(chemin, base_locale(connexion), ignoree))
            throw ErreurMetier(tr("« {chemin} » est la base elle-même : choisissez un autre nom pour son raccourci.", ici));
        if (const Nature dessous = nature(chemin); dessous == Nature::SQLITE || dessous == Nature::FIREBIRD)
            throw ErreurMetier(tr("« {chemin} » est une base de données : choisissez un autre nom pour le raccourci.", ici));
    }
    fichiers::ecrire(chemin, texte);
    return chemin;
}

}  // namespace fichier_vnl
