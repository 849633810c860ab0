#include "services/aide/aide_index.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "services/aide/francais.h"
#include "utils/journal.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <regex>

namespace aide_index {
namespace {

constexpr std::string_view FIN = "</section>";

const std::string& manuel() {
    static const std::string TEXTE =
        sans_echec("services.aide", std::string(), [] { return fichiers::lire(fichier("aide.html")).value_or(""); });
    return TEXTE;
}

std::vector<std::string> textes(const nlohmann::json& liste) {
    std::vector<std::string> textes;
    for (const auto& texte : liste) textes.push_back(texte.get<std::string>());
    return textes;
}
std::string en_texte(const nlohmann::json& objet, const char* cle) {
    const auto valeur = objet.find(cle);
    return valeur == objet.end() ? "" : valeur->is_string() ? valeur->get<std::string>() : valeur->dump();
}

Sommaire lire_sommaire() {
    const auto toc = nlohmann::json::parse(fichiers::lire(fichier("toc.json")).value_or(""));
    Sommaire sommaire{en_texte(toc, "titre"), en_texte(toc, "version_aide"), {}};
    for (const auto& c : toc.value("chapitres", nlohmann::json::array())) {
        Chapitre chapitre{en_texte(c, "id"), en_texte(c, "numero"), en_texte(c, "titre"), {}};
        for (const auto& r : c.value("rubriques", nlohmann::json::array()))
            chapitre.rubriques.push_back({r.at("id"), en_texte(r, "numero"), en_texte(r, "titre"), en_texte(r, "resume"),
                                          textes(r.value("mots_cles", nlohmann::json::array()))});
        sommaire.chapitres.push_back(std::move(chapitre));
    }
    return sommaire;
}

/// Without tags and entities, in one line.
std::string texte_brut(std::string_view html) {
    std::string texte;
    for (std::size_t i = 0; i < html.size(); ++i) {
        if (html[i] == '<') {
            // Bold words and links stand inside their sentence.
            const std::string_view balise = html.substr(i + 1, 3);
            const bool dans_la_phrase =
                balise.starts_with("b>") || balise == "/b>" || balise.starts_with("a ") || balise == "/a>";
            i = std::min(html.find('>', i), html.size());
            if (!dans_la_phrase) texte += ' ';
        } else {
            texte += std::isspace(static_cast<unsigned char>(html[i])) ? ' ' : html[i];
        }
    }
    for (const auto& [entite, lettre] :
         {std::pair{"&nbsp;", " "}, {"&lt;", "<"}, {"&gt;", ">"}, {"&quot;", "\""}, {"&#39;", "'"}, {"&amp;", "&"}})
        texte = remplacer(texte, entite, lettre);
    std::vector<std::string> mots = decouper(texte, " ");
    std::erase(mots, "");
    return joindre(mots, " ");
}

/// What lies between the tags of that name, one after the other.
std::vector<std::string> elements(std::string_view html, const std::string& balise) {
    std::vector<std::string> trouves;
    const std::string debut = "<" + balise, fin = "</" + balise + ">";
    for (std::size_t i = html.find(debut); i != html.npos; i = html.find(debut, i + 1)) {
        const std::size_t apres = html.find('>', i), jusqu_a = std::min(html.find(fin, i), html.size());
        if (apres < jusqu_a) trouves.push_back(texte_brut(html.substr(apres + 1, jusqu_a - apres - 1)));
    }
    std::erase(trouves, "");
    return trouves;
}

std::string en_lignes(std::string_view balise, std::string_view bloc) {
    if (balise == "ul" || balise == "ol") {
        auto items = elements(bloc, "li");
        for (std::size_t i = 0; i < items.size(); ++i)
            items[i] = (balise == "ol" ? std::to_string(i + 1) + ". " : "• ") + items[i];
        return joindre(items, "\n");
    }
    if (balise != "table") return texte_brut(bloc);
    std::vector<std::string> lignes;
    for (const std::string& rangee : decouper(bloc, "</tr>"))
        if (std::string ligne = joindre(elements(remplacer(remplacer(rangee, "<th", "<td"), "</th>", "</td>"), "td"), " — ");
            !ligne.empty())
            lignes.push_back(std::move(ligne));
    return joindre(lignes, "\n");
}

/// A topic in the form in which it is searched: each text after a blank, so that words are found by their beginning.
struct Entree {
    const Rubrique* rubrique;
    std::string titre, mots_cles, sous_titres, resume, texte;
};
struct Index {
    std::vector<Entree> entrees;
    std::set<std::string> mots;  // of the whole manual: what a slip may have meant

    Index() {
        const auto plat = [this](std::string_view texte) {
            const auto lus = francais::mots(texte);
            mots.insert(lus.begin(), lus.end());
            return " " + joindre(lus, " ");
        };
        std::map<std::string_view, std::vector<std::string>> sous_titres;
        for (const Passage& p : passages()) sous_titres[p.rubrique->id].push_back(p.sous_titre);
        for (const Chapitre& chapitre : sommaire().chapitres)
            for (const Rubrique& r : chapitre.rubriques)
                entrees.push_back({&r, plat(r.titre), plat(joindre(r.mots_cles, " ")), plat(joindre(sous_titres[r.id], " ")),
                                   plat(r.resume), plat(texte_brut(contenu(r.id)))});
    }
};
const Index& index() {
    static const Index INDEX;
    return INDEX;
}

int note(const Entree& entree, const std::string& cherche) {
    const std::string debut = " " + cherche;
    const auto dit = [&](const std::string& texte, int points) { return texte.find(debut) == std::string::npos ? 0 : points; };
    return dit(entree.titre, 60) + dit(entree.mots_cles, 40) + dit(entree.sous_titres, 30) + dit(entree.resume, 25) +
           dit(entree.texte, 10);
}

}  // namespace

std::string_view contenu(std::string_view id) {
    const std::string marque = "<!-- ==== RUBRIQUE:" + std::string(id) + " ==== -->",
                      page = "<section id=\"" + std::string(id) + "\">";
    for (const std::string& debut : {marque, page})
        if (const std::size_t ou = manuel().find(debut); ou != std::string::npos) {
            const std::string_view suite = std::string_view(manuel()).substr(ou + debut.size());
            return suite.substr(0, suite.find(FIN));
        }
    return {};
}

std::filesystem::path fichier(std::string_view nom) {
    return resource_path("help") / fichiers::en_chemin(nom);
}

bool disponible() {
    return std::filesystem::is_regular_file(fichier("toc.json")) && std::filesystem::is_regular_file(fichier("aide.html"));
}

const Sommaire& sommaire() {
    static const Sommaire SOMMAIRE = sans_echec("services.aide", Sommaire{"Aide", "?", {}}, lire_sommaire);
    return SOMMAIRE;
}

const Rubrique* rubrique(std::string_view id) {
    for (const Chapitre& chapitre : sommaire().chapitres)
        for (const Rubrique& r : chapitre.rubriques)
            if (r.id == id) return &r;
    return nullptr;
}

std::string titre(std::string_view id) {
    if (const Rubrique* r = rubrique(id)) return r->nom();
    for (const Chapitre& chapitre : sommaire().chapitres)
        if (chapitre.id == id || chapitre.page() == id) return chapitre.nom();
    return {};
}

const std::vector<Passage>& passages() {
    static const std::vector<Passage> PASSAGES = [] {
        static const std::regex BLOC("<(h4|p|ul|ol|table|div)(?: [^>]*)?>");
        std::vector<Passage> liste;
        for (const Chapitre& chapitre : sommaire().chapitres)
            for (const Rubrique& r : chapitre.rubriques) {
                const std::string html(contenu(r.id));
                Passage passage{&r, "", ""};
                const auto finir = [&] {
                    if (!passage.texte.empty()) liste.push_back(passage);
                    passage.texte.clear();
                };
                std::smatch bloc;
                for (auto ici = html.cbegin(); std::regex_search(ici, html.cend(), bloc, BLOC);) {
                    const std::string balise = bloc[1], ferme = "</" + balise + ">";
                    const auto debut = bloc[0].second, fin = std::search(debut, html.cend(), ferme.begin(), ferme.end());
                    const std::string texte = en_lignes(balise, {debut, fin});
                    ici = fin;
                    if (balise == "h4") {
                        finir();
                        passage.sous_titre = texte;
                    } else {
                        passage.texte += (passage.texte.empty() ? "" : "\n") + texte;
                    }
                }
                finir();
            }
        return liste;
    }();
    return PASSAGES;
}

std::vector<std::string> lire_recherche(std::string_view texte) {
    constexpr std::size_t RACINE = 6;  // "imprimante" and "impriment"
    std::vector<std::string> mots = francais::mots(texte);
    if (!std::ranges::all_of(mots, francais::est_vide)) std::erase_if(mots, francais::est_vide);
    for (std::string& mot : mots) {
        const auto suivant = index().mots.lower_bound(mot);  // the last one may not be finished
        if (suivant == index().mots.end() || !suivant->starts_with(mot)) mot = francais::corriger(mot, index().mots);
        const std::string racine = francais::racine(mot).substr(0, RACINE);
        if (racine.size() >= 4 && mot.starts_with(racine)) mot = racine;
    }
    std::erase_if(mots, [](const std::string& mot) { return mot.size() < 2; });
    return mots;
}

std::vector<std::string> rechercher(std::string_view texte) {
    const auto cherches = lire_recherche(texte);
    std::vector<std::pair<int, std::string>> trouvees;
    std::size_t au_mieux = 1;
    for (const Entree& entree : index().entrees) {
        int points = 0;
        std::size_t tenus = 0;
        for (const std::string& cherche : cherches)
            if (const int n = note(entree, cherche)) points += n, ++tenus;
        // Those that hold most of the words, and no others.
        if (tenus < au_mieux) continue;
        if (tenus > au_mieux) trouvees.clear();
        au_mieux = tenus;
        trouvees.emplace_back(points, entree.rubrique->id);
    }
    std::ranges::stable_sort(trouvees, std::greater(), [](const auto& t) { return t.first; });
    std::vector<std::string> ids;
    for (auto& [n, id] : trouvees) ids.push_back(std::move(id));
    return ids;
}

}  // namespace aide_index
