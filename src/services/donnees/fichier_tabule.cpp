#include "services/donnees/fichier_tabule.h"

#include "base/encodage.h"
#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "migrations/bases.h"
#include "utils/langues.h"

#include <algorithm>

namespace fichier_tabule {

namespace {

/// What would end a value, and the sign that stands for it.
constexpr std::pair<std::string_view, std::string_view> SIGNES[] = {{"\t", "␉"}, {"\n", "␊"}, {"\r", "␍"}};

/// Spreadsheets write "Riz, 25 kg" and "Tube 2"" x 3" between quotes.
std::string sans_guillemets(std::string texte) {
    if (texte.size() < 2 || !texte.starts_with('"') || !texte.ends_with('"')) return texte;
    std::string dedans = texte.substr(1, texte.size() - 2);
    if (remplacer(dedans, "\"\"", "").find('"') != std::string::npos) return texte;
    return remplacer(dedans, "\"\"", "\"");
}

/// Before it is read as a plain file: it may be the base that is open here, which would lose its locks, or a film.
void exiger_un_texte(const std::filesystem::path& fichier) {
    const std::string debut = lire_debut(fichier, 4096);
    if (debut.starts_with("PK\x03\x04") || debut.starts_with("\xD0\xCF\x11\xE0"))
        throw ErreurMetier(
            tr("Ce fichier est un classeur. Dans votre tableur, enregistrez-le sous forme de texte (séparateur : tabulation) ou "
               "de CSV, puis importez le fichier obtenu."));
    const bool utf16 = debut.starts_with("\xFF\xFE") || debut.starts_with("\xFE\xFF");
    if (!utf16 && debut.find('\0') != debut.npos)
        throw ErreurMetier(
            tr("Ce fichier n'est pas un texte. Une base s'ouvre par Fichier ▸ Ouvrir, et une sauvegarde se restaure dans "
               "« Sauvegardes »."));
}

/// Where a text that begins with a quote ends, after the quote that closes it. One that closes nothing stands for itself.
std::size_t fin_de_citation(std::string_view texte, std::size_t debut, std::string_view apres) {
    std::size_t fin = debut + 1;
    while ((fin = texte.find('"', fin)) != texte.npos && texte.substr(fin, 2) == "\"\"") fin += 2;
    if (fin == texte.npos) return debut;
    ++fin;
    return fin == texte.size() || apres.find(texte[fin]) != apres.npos ? fin : debut;
}

/// A CSV has semicolons or commas between its columns, as the names on its second line tell: tabs take their place.
std::string en_tabulations(std::string texte) {
    const std::size_t noms = texte.find_first_not_of("\r\n", texte.find_first_of("\r\n"));
    if (noms == texte.npos) return texte;
    const std::string_view ligne = std::string_view(texte).substr(noms, texte.find_first_of("\r\n", noms) - noms);
    const char separateur = ligne.find(';') != ligne.npos ? ';' : ',';
    if (ligne.find('\t') != ligne.npos || ligne.find(separateur) == ligne.npos) return texte;
    const std::string apres_un_texte = {separateur, '\r', '\n'};
    std::ranges::replace(texte, '\t', ' ');
    for (std::size_t i = 0; i < texte.size(); ++i) {
        if (texte[i] == '"') i = fin_de_citation(texte, i, apres_un_texte);
        i = std::min(texte.find_first_of(apres_un_texte, i), texte.size());
        if (i < texte.size() && texte[i] == separateur) texte[i] = '\t';
    }
    return texte;
}

/// Where a line ends. Spreadsheets write a text of several lines between quotes; a quote that opens a text without closing it
/// before the next column stands for itself.
std::size_t fin_de_ligne(std::string_view texte, std::size_t debut) {
    for (std::size_t i = debut;;) {
        std::size_t fin = std::min(texte.find_first_of("\t\r\n", i), texte.size());
        if (i < texte.size() && texte[i] == '"') {
            std::size_t guillemet = i + 1;
            while ((guillemet = texte.find_first_of("\t\"", guillemet)) != texte.npos && texte.substr(guillemet, 2) == "\"\"")
                guillemet += 2;
            const bool ferme = guillemet != texte.npos && texte[guillemet] == '"' &&
                               (guillemet + 1 == texte.size() ||
                                std::string_view("\t\r\n").find(texte[guillemet + 1]) != std::string_view::npos);
            if (ferme) fin = guillemet + 1;
        }
        if (fin == texte.size() || texte[fin] != '\t') return fin;
        i = fin + 1;
    }
}

}  // namespace

std::string ecrire(const Value& valeur) {
    if (valeur.est_reel()) {
        const std::string nombre = nombre_en_texte(valeur.reel());
        return nombre.find('.') == nombre.npos ? nombre + ".0" : nombre;
    }
    std::string texte = valeur.texte();
    if (texte.starts_with('"')) texte = '"' + remplacer(texte, "\"", "\"\"") + '"';
    if (texte.find_first_of("\t\n\r") == texte.npos) return texte;
    for (const auto& [signe, remplacant] : SIGNES) texte = remplacer(texte, signe, remplacant);
    return texte;
}

std::string relire(std::string texte) {
    texte = sans_guillemets(std::move(texte));
    if (texte.find("\xE2\x90") == texte.npos) return texte;
    for (const auto& [signe, remplacant] : SIGNES) texte = remplacer(texte, remplacant, signe);
    return texte;
}

std::vector<Ligne> lire(const std::filesystem::path& fichier) {
    std::string texte;
    try {
        exiger_un_texte(fichier);
        texte = fichiers::lire(fichier).value();
    } catch (const ErreurMetier&) {
        throw;
    } catch (const std::exception& e) {
        throw ErreurMetier(tr("Impossible de lire le fichier : {e}", {{"e", e.what()}}));
    }
    texte = en_tabulations(encodage::en_utf8(std::move(texte)));
    std::vector<Ligne> lignes;
    for (std::size_t i = 0, place = 1; i < texte.size();) {
        const std::size_t fin = fin_de_ligne(texte, i);
        lignes.push_back({texte.substr(i, fin - i), place});
        place += 1 + static_cast<std::size_t>(std::ranges::count(lignes.back().texte, '\n'));
        i = fin + (texte.compare(fin, 2, "\r\n") == 0 ? 2 : 1);
    }
    return lignes;
}

}  // namespace fichier_tabule
