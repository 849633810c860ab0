#include "services/aide/aide_index.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "services/aide/francais.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json.hpp>
#include <regex>

namespace aide_index {
namespace {

constexpr std::string_view FIN = "</section>";

std::string lire_manuel(const std::string& nom) {
    return sans_echec("services.aide", std::string(), [&] { return fichiers::lire(fichier(nom)).value_or(""); });
}
const std::string& manuel() {
    static const std::string TEXTE = lire_manuel("aide.html");
    return TEXTE;
}

std::string_view section(std::string_view manuel, std::string_view id) {
    const std::string marque = "<!-- ==== RUBRIQUE:" + std::string(id) + " ==== -->",
                      page = "<section id=\"" + std::string(id) + "\">";
    for (const std::string& debut : {marque, page})
        if (const std::size_t ou = manuel.find(debut); ou != manuel.npos) {
            const std::string_view suite = manuel.substr(ou + debut.size());
            return suite.substr(0, suite.find(FIN));
        }
    return {};
}

/// The translated pages, in the language of the screen.
struct Traduit {
    std::string langue, pages;
    std::map<std::string, std::string> libelles;  // of menus and pages, as they are read

    explicit Traduit(const std::string& code) : langue(code) {
        if (code == "fr") return;
        pages = lire_manuel("aide." + code + ".html");
        if (pages.empty()) return;
        // "&Fichier" and "② Stock & Dépôt" are read without the key and the number.
        const auto lire = [](const std::string& texte) {
            std::string lu = remplacer(remplacer(remplacer(texte, " & ", "\n"), "&", ""), "\n", " & ");
            return lu.starts_with("\xE2\x91") ? lu.substr(4) : lu;
        };
        for (const auto& [francais, traduit] : langues::charger_catalogue(code))
            if (const std::string lu = lire(francais); lu != francais) libelles.emplace(lu, lire(traduit));
    }
    std::string libelle(const std::string& francais) const {
        if (const auto menu = libelles.find(francais); menu != libelles.end()) return menu->second;
        return tr_libelle(francais);
    }
};
/// Held by who reads it: another language may be chosen meanwhile.
std::shared_ptr<const Traduit> traduit() {
    static std::mutex verrou;
    static std::shared_ptr<const Traduit> lu;
    const std::lock_guard tenu(verrou);
    if (!lu || lu->langue != langues::langue()) lu = std::make_shared<const Traduit>(langues::langue());
    return lu;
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
    Sommaire sommaire{en_texte(toc, "titre"), en_texte(toc, "version_aide"), {}, {}, textes(toc.at("verbes"))};
    for (const auto& groupe : toc.at("synonymes")) sommaire.synonymes.push_back(textes(groupe));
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

/// By what a word is looked for: "imprimante" and "impriment" begin alike.
std::string debut_de_mot(const std::string& mot) {
    constexpr std::size_t RACINE = 6;
    const std::string racine = francais::racine(mot).substr(0, RACINE);
    return racine.size() >= 4 && mot.starts_with(racine) ? racine : mot;
}
/// Those that say something, unless none does. « Pas payé » is not « payé ».
francais::Mots mots_pleins(std::string_view texte) {
    const auto vide = [](const std::string& mot) { return mot != "pas" && est_vide(mot); };
    francais::Mots mots = francais::mots(texte);
    if (!std::ranges::all_of(mots, vide)) std::erase_if(mots, vide);
    return mots;
}

/// A topic in the form in which it is searched: each text after a blank, so that words are found by their beginning.
struct Entree {
    const Rubrique* rubrique;
    std::string titre, mots_cles, sous_titres, resume, texte;
    std::vector<francais::Mots> expressions;  // its title, and keywords of several words, which say more together
};
struct Index {
    std::vector<Entree> entrees;
    std::set<std::string> mots;  // of the whole manual: what a slip may have meant
    std::set<std::string> verbes;
    std::map<std::string, std::set<std::string>> synonymes;  // by the beginning of the word

    Index() {
        const auto plat = [this](std::string_view texte) {
            const auto lus = francais::mots(texte);
            mots.insert(lus.begin(), lus.end());
            return " " + joindre(lus, " ") + " ";
        };
        std::map<std::string_view, std::vector<std::string>> sous_titres;
        for (const Passage& p : passages()) sous_titres[p.rubrique->id].push_back(p.sous_titre);
        for (const Chapitre& chapitre : sommaire().chapitres)
            for (const Rubrique& r : chapitre.rubriques) {
                const std::string traduite = texte_brut(traduction(r.id));
                entrees.push_back({&r,
                                   plat(traduite.empty() ? r.titre : r.titre + " " + titre(r.id, false)),
                                   plat(joindre(r.mots_cles, " ")),
                                   plat(joindre(sous_titres[r.id], " ")),
                                   plat(r.resume),
                                   plat(texte_brut(contenu(r.id)) + " " + traduite),
                                   {}});
                auto& expressions = entrees.back().expressions;
                for (const std::string& mot_cle : r.mots_cles) expressions.push_back(mots_pleins(mot_cle));
                std::erase_if(expressions, [](const francais::Mots& expression) { return expression.size() < 2; });
                expressions.push_back(mots_pleins(r.titre));
                for (francais::Mots& expression : expressions)
                    std::ranges::transform(expression, expression.begin(), debut_de_mot);
            }
        for (const std::string& verbe : sommaire().verbes) verbes.insert(debut_de_mot(francais::normaliser(verbe)));
        for (const auto& groupe : sommaire().synonymes) {
            francais::Mots debuts = mots_pleins(joindre(groupe, " "));
            mots.insert(debuts.begin(), debuts.end());
            std::ranges::transform(debuts, debuts.begin(), debut_de_mot);
            for (const std::string& debut : debuts) synonymes[debut].insert(debuts.begin(), debuts.end());
        }
    }
};
const Index& index() {
    static const Index INDEX;
    return INDEX;
}

/// How much a topic speaks of a word, or of another that asks for the same: most where it stands in the title.
double place(const Entree& entree, const std::string& cherche) {
    constexpr double SYNONYME = 0.5;
    const auto chercher = [&](const std::string& mot) {
        const std::string debut = " " + mot + (mot.size() == 1 ? " " : "");  // the Z of a till
        const auto dit = [&](const std::string& texte, double points) {
            return texte.find(debut) == std::string::npos ? 0 : points;
        };
        return dit(entree.titre, 6) + dit(entree.mots_cles, 4) + dit(entree.sous_titres, 3) + dit(entree.resume, 2.5) +
               dit(entree.texte, 1);
    };
    double meilleure = chercher(cherche);
    if (const auto groupe = index().synonymes.find(cherche); groupe != index().synonymes.end())
        for (const std::string& autre : groupe->second) meilleure = std::max(meilleure, SYNONYME * chercher(autre));
    return meilleure;
}

}  // namespace

std::string_view contenu(std::string_view id) {
    return section(manuel(), id);
}

std::string traduction(std::string_view id) {
    const auto lu = traduit();
    std::string html;
    std::string_view reste = section(lu->pages, id);
    for (std::size_t gras; (gras = reste.find("<b>")) != reste.npos;) {
        const std::size_t debut = gras + 3, fin = std::min(reste.find("</b>", debut), reste.size());
        html += reste.substr(0, debut);
        std::vector<std::string> pas = decouper(remplacer(reste.substr(debut, fin - debut), "&amp;", "&"), " ▸ ");
        for (std::string& p : pas) p = remplacer(lu->libelle(p), "&", "&amp;");
        html += joindre(pas, " ▸ ");
        reste = reste.substr(fin);
    }
    return html.append(reste);
}

std::filesystem::path fichier(std::string_view nom) {
    return resource_path("help") / fichiers::en_chemin(nom);
}

bool disponible() {
    return std::filesystem::is_regular_file(fichier("toc.json")) && std::filesystem::is_regular_file(fichier("aide.html"));
}

const Sommaire& sommaire() {
    static const Sommaire SOMMAIRE = sans_echec("services.aide", Sommaire{"Aide", "?", {}, {}, {}}, lire_sommaire);
    return SOMMAIRE;
}

const Rubrique* rubrique(std::string_view id) {
    for (const Chapitre& chapitre : sommaire().chapitres)
        for (const Rubrique& r : chapitre.rubriques)
            if (r.id == id) return &r;
    return nullptr;
}

std::string titre(std::string_view id, bool numerote) {
    const auto montrer = [&](const auto& lui, std::string_view page) {
        const auto traduits = elements(section(traduit()->pages, page), "h3");
        const std::string nom = traduits.empty() ? lui.nom() : traduits.front();
        return numerote || lui.numero.empty() ? nom : nom.substr(nom.find(' ') + 1);
    };
    if (const Rubrique* r = rubrique(id)) return montrer(*r, id);
    for (const Chapitre& chapitre : sommaire().chapitres)
        if (chapitre.id == id || chapitre.page() == id) return montrer(chapitre, chapitre.page());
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

bool est_vide(const std::string& mot) {
    static const std::set<std::string> MOTS = {
        "comment", "pourquoi", "quoi",    "quel",     "quelle", "quels",    "quelles",  "quand",   "combien", "ou",
        "est",     "sont",     "etre",    "faire",    "fait",   "peut",     "peux",     "doit",    "dois",    "sais",
        "savoir",  "aide",     "il",      "elle",     "on",     "je",       "nous",     "vous",    "pas",     "plus",
        "arrive",  "utiliser", "utilise", "commerce", "deux",   "ensemble", "beaucoup", "tout",    "faux",    "fausse",
        "assez",   "ne",       "dans",    "sur",      "vers",   "qui",      "ai",       "suis",    "veux",    "veut",
        "deja",    "encore",   "a",       "e",        "y",      "si",       "depuis",   "dernier", "derniere"};
    return MOTS.contains(mot) || francais::est_vide(mot);
}

std::vector<std::string> lire_recherche(std::string_view texte) {
    std::vector<std::string> mots = mots_pleins(texte);
    for (std::string& mot : mots) {
        const auto suivant = index().mots.lower_bound(mot);  // the last one may not be finished
        if (suivant == index().mots.end() || !suivant->starts_with(mot)) mot = francais::corriger(mot, index().mots);
        mot = debut_de_mot(mot);
    }
    std::erase_if(mots, [](const std::string& mot) { return mot.size() < 2 && est_vide(mot); });
    return mots;
}

std::vector<std::string> rechercher(std::string_view texte) {
    constexpr double ENSEMBLE = 4;  // for an expression that is said whole
    constexpr double VERBE = 0.5;   // for one that says little beside another word
    constexpr double ASSEZ = 0.4;   // of the best one, to be shown beside it
    const auto cherches = lire_recherche(texte);
    const auto& entrees = index().entrees;
    std::vector<double> notes(entrees.size());
    std::map<std::string, double> rarete;  // few topics hold a rare word, and it says more
    for (const std::string& cherche : std::set(cherches.begin(), cherches.end())) {
        std::vector<double> places;
        for (const Entree& entree : entrees) places.push_back(place(entree, cherche));
        const auto ou = static_cast<double>(std::ranges::count_if(places, [](double n) { return n > 0; }));
        if (!ou) continue;
        rarete[cherche] = std::log(1 + static_cast<double>(entrees.size()) / ou) * (index().verbes.contains(cherche) ? VERBE : 1);
        for (std::size_t i = 0; i < notes.size(); ++i) notes[i] += places[i] * rarete[cherche];
    }
    for (std::size_t i = 0; i < notes.size(); ++i)
        for (const francais::Mots& expression : entrees[i].expressions)
            if (std::ranges::all_of(expression, [&](const std::string& mot) { return rarete.contains(mot); }))
                for (const std::string& mot : expression) notes[i] += ENSEMBLE * rarete[mot];

    std::vector<std::size_t> rangs;
    const double meilleure = notes.empty() ? 0 : std::ranges::max(notes);
    for (std::size_t i = 0; i < notes.size(); ++i)
        if (notes[i] > 0 && notes[i] >= ASSEZ * meilleure) rangs.push_back(i);
    std::ranges::stable_sort(rangs, std::greater(), [&](std::size_t i) { return notes[i]; });
    std::vector<std::string> ids;
    for (const std::size_t i : rangs) ids.push_back(entrees[i].rubrique->id);
    return ids;
}

}  // namespace aide_index
