/*
 * Loads the manual from the help folder and serves it as contents, HTML pages, plain text and
 * passages. The French manual and its contents are read at their first use and kept until the
 * program ends, so views and pointers into them stay valid; translated pages are held apart and
 * loaded again when the language changes. Identifiers tie it together: the contents name the
 * topics, section() cuts the page of each out of the HTML, and passages() splits those pages into
 * blocks and adds their questions. est_dit() then draws its words from the passages.
 */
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

// The text after the marker, or failing that after the opening tag, up to the first closing tag;
// to the end if there is none. The result is a view into `manuel`, which must outlive it.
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
        // French leaves the pages empty, so traduction() finds nothing and its callers fall back
        // on the French manual.
        if (code == "fr") return;
        pages = lire_manuel("aide." + code + ".html");
        if (pages.empty()) return;
        // "&Fichier" and "② Stock & Dépôt" are read without the key and the number.
        const auto lire = [](const std::string& texte) {
            // A lone " & " is set aside as a line break while the key marks are removed, then put
            // back: "&Fichier" gives "Fichier", and "Stock & Dépôt" keeps its sign.
            std::string lu = remplacer(remplacer(remplacer(texte, " & ", "\n"), "&", ""), "\n", " & ");
            // A circled number takes three bytes, of which these are the first two; with the space
            // after it, four bytes go.
            return lu.starts_with("\xE2\x91") ? lu.substr(4) : lu;
        };
        // Only labels that change when read are kept here; libelle() leaves the others to
        // tr_libelle().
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
    // The lock covers both the test and the loading, so two threads cannot replace the pages at
    // once. A reader that still holds the former language keeps it alive until it lets go.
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
    // A value that is no string is given as its JSON text: the number 3 becomes "3".
    return valeur == objet.end() ? "" : valeur->is_string() ? valeur->get<std::string>() : valeur->dump();
}

Sommaire lire_sommaire() {
    // A missing file is parsed as an empty text, which throws, as does a missing key read with
    // at(). sommaire() catches it and puts an empty table of contents in its place. Chapters,
    // topics and keywords may be absent.
    const auto toc = nlohmann::json::parse(fichiers::lire(fichier("toc.json")).value_or(""));
    Sommaire sommaire{.titre = en_texte(toc, "titre"),
                      .version = en_texte(toc, "version_aide"),
                      .verbes = textes(toc.at("verbes")),
                      .gens = toc.at("gens"),
                      .abreviations = toc.at("abreviations")};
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
            // Any other tag becomes a space, so that two cells or paragraphs do not run together,
            // while "<b>Client</b>s" must stay "Clients".
            const bool dans_la_phrase =
                balise.starts_with("b>") || balise == "/b>" || balise.starts_with("a ") || balise == "/a>";
            i = std::min(html.find('>', i), html.size());
            if (!dans_la_phrase) texte += ' ';
        } else {
            texte += std::isspace(static_cast<unsigned char>(html[i])) ? ' ' : html[i];
        }
    }
    // "&amp;" comes last: "&amp;lt;" must read "&lt;", and would end as "<" if it were decoded
    // first.
    for (const auto& [entite, lettre] :
         {std::pair{"&nbsp;", " "}, {"&lt;", "<"}, {"&gt;", ">"}, {"&quot;", "\""}, {"&#39;", "'"}, {"&amp;", "&"}})
        texte = remplacer(texte, entite, lettre);
    // Splitting and dropping the empty pieces reduces each run of spaces to one and trims both
    // ends.
    std::vector<std::string> mots = decouper(texte, " ");
    std::erase(mots, "");
    return joindre(mots, " ");
}

/// What lies between the tags of that name, one after the other.
std::vector<std::string> elements(std::string_view html, const std::string& balise) {
    std::vector<std::string> trouves;
    const std::string debut = "<" + balise, fin = "</" + balise + ">";
    // Only the start of the tag is matched, so attributes are accepted. Without a closing tag the
    // element runs to the end of the text; without a ">" it is skipped.
    for (std::size_t i = html.find(debut); i != html.npos; i = html.find(debut, i + 1)) {
        const std::size_t apres = html.find('>', i), jusqu_a = std::min(html.find(fin, i), html.size());
        if (apres < jusqu_a) trouves.push_back(texte_brut(html.substr(apres + 1, jusqu_a - apres - 1)));
    }
    // Blank elements vanish, so the items of a numbered list are counted without them.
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
    // Header cells are renamed to plain ones so that a single search finds both in their order: a
    // row of "Code" and "Nom" gives "Code — Nom".
    for (const std::string& rangee : decouper(bloc, "</tr>"))
        if (std::string ligne = joindre(elements(remplacer(remplacer(rangee, "<th", "<td"), "</th>", "</td>"), "td"), " — ");
            !ligne.empty())
            lignes.push_back(std::move(ligne));
    return joindre(lignes, "\n");
}

}  // namespace

std::string_view contenu(std::string_view id) {
    return section(manuel(), id);
}

std::string traduction(std::string_view id) {
    // Held until the end, since `reste` points into its pages.
    const auto lu = traduit();
    std::string html;
    std::string_view reste = section(lu->pages, id);
    // Bold text is a path through the menus. "Stock ▸ Articles" is cut into two steps, each looked
    // up by itself, then joined again. The closing tag stays in `reste` and is copied with what
    // follows.
    for (std::size_t gras; (gras = reste.find("<b>")) != reste.npos;) {
        const std::size_t debut = gras + 3, fin = std::min(reste.find("</b>", debut), reste.size());
        html += reste.substr(0, debut);
        std::vector<std::string> pas = decouper(remplacer(reste.substr(debut, fin - debut), "&amp;", "&"), " ▸ ");
        // Labels are looked up with a plain "&", so the entity is decoded before and written again
        // after.
        for (std::string& p : pas) p = remplacer(lu->libelle(p), "&", "&amp;");
        html += joindre(pas, " ▸ ");
        reste = reste.substr(fin);
    }
    return html.append(reste);
}

std::string texte_traduit(std::string_view id) {
    return texte_brut(traduction(id));
}

std::string pour_le_navigateur(std::string_view id, std::string_view images) {
    constexpr std::string_view SECTION = "<section id=\"";
    std::string page;
    std::string_view reste = manuel();
    // The French manual gives the frame: its opening and closing tags are kept, and only what
    // stands between them is replaced, where a translation exists.
    for (std::size_t debut; (debut = reste.find(SECTION)) != reste.npos;) {
        const std::size_t nom = debut + SECTION.size(), contenu = reste.find('>', nom) + 1, fin = reste.find(FIN, contenu);
        const std::string traduite = traduction(reste.substr(nom, reste.find('"', nom) - nom));
        page += reste.substr(0, contenu);
        page += traduite.empty() ? reste.substr(contenu, fin - contenu) : traduite;
        reste = reste.substr(std::min(fin, reste.size()));
    }
    // The slash after the folder goes with the text replaced, so `images` must bring its own.
    page = remplacer(page.append(reste), "src=\"images/", "src=\"" + std::string(images));
    // This matches the script of the page to the letter. If that changes in the manual, nothing is
    // replaced and the browser opens on the page written there.
    page = remplacer(page, "|| 'accueil')", "|| '" + std::string(id) + "')");
    return remplacer(page, "<html lang=\"fr\">", "<html lang=\"" + langues::langue() + "\">");
}

std::filesystem::path fichier(std::string_view nom) {
    return resource_path("help") / fichiers::en_chemin(nom);
}

bool disponible() {
    return std::filesystem::is_regular_file(fichier("toc.json")) && std::filesystem::is_regular_file(fichier("aide.html"));
}

const Sommaire& sommaire() {
    // A failed reading is kept as well: the contents then stay without chapters until the program
    // starts again.
    static const Sommaire SOMMAIRE = sans_echec("services.aide", Sommaire{.titre = "Aide", .version = "?"}, lire_sommaire);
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
        // The heading of the translated page comes first, then the French name from the contents.
        const auto traduits = elements(section(traduit()->pages, page), "h3");
        const std::string nom = traduits.empty() ? lui.nom() : traduits.front();
        // Cuts after the first space: "3.1 Fiche client" gives "Fiche client".
        return numerote || lui.numero.empty() ? nom : nom.substr(nom.find(' ') + 1);
    };
    if (const Rubrique* r = rubrique(id)) return montrer(*r, id);
    for (const Chapitre& chapitre : sommaire().chapitres)
        if (chapitre.id == id || chapitre.page() == id) return montrer(chapitre, chapitre.page());
    return {};
}

namespace {

/// A block for each paragraph: its topic, or "topic / sub-title", then a line for each question.
std::map<std::string, std::vector<std::string>> lire_questions() {
    std::map<std::string, std::vector<std::string>> questions;
    // Points into the map, whose elements do not move when others are added.
    std::vector<std::string>* siennes = nullptr;
    for (const std::string& ligne : decouper(lire_manuel("questions.txt"), "\n")) {
        // A comment ends the block just as an empty line does, so the line after it is read as a
        // new topic. A topic named twice gathers the questions of both blocks.
        if (ligne.empty() || ligne.starts_with('#'))
            siennes = nullptr;
        else if (!siennes)
            siennes = &questions[ligne];
        else
            siennes->push_back(ligne);
    }
    return questions;
}

}  // namespace

const std::vector<Passage>& passages() {
    static const std::vector<Passage> PASSAGES = [] {
        const auto questions = lire_questions();
        static const std::regex BLOC("<(h4|p|ul|ol|table|div)(?: [^>]*)?>");
        std::vector<Passage> liste;
        for (const Chapitre& chapitre : sommaire().chapitres)
            for (const Rubrique& r : chapitre.rubriques) {
                // A string of its own, because the matches hold iterators into it during the whole
                // loop.
                const std::string html(contenu(r.id));
                Passage passage{&r, "", ""};
                const auto finir = [&] {
                    // A sub-title without text makes no passage, though it still counts in `rang`.
                    if (passage.texte.empty()) return;
                    // The key must be spelled as in the questions file: the identifier alone
                    // before the first sub-title, then "identifier / sub-title".
                    const auto siennes = questions.find(r.id + (passage.sous_titre.empty() ? "" : " / " + passage.sous_titre));
                    passage.questions = siennes == questions.end() ? std::vector<std::string>() : siennes->second;
                    liste.push_back(passage);
                    passage.texte.clear();
                };
                std::smatch bloc;
                for (auto ici = html.cbegin(); std::regex_search(ici, html.cend(), bloc, BLOC);) {
                    const std::string balise = bloc[1], ferme = "</" + balise + ">";
                    const auto debut = bloc[0].second, fin = std::search(debut, html.cend(), ferme.begin(), ferme.end());
                    const std::string texte = en_lignes(balise, {debut, fin});
                    // The search resumes at the closing tag, so blocks inside this one are not
                    // read a second time: a paragraph in a table belongs to the table.
                    ici = fin;
                    if (balise == "h4") {
                        // The passage so far is stored under its old sub-title before the new one
                        // takes its place.
                        finir();
                        passage.sous_titre = texte;
                        ++passage.rang;
                    } else {
                        passage.texte += (passage.texte.empty() ? "" : "\n") + texte;
                    }
                }
                // The last passage has no sub-title after it to close it.
                finir();
            }
        return liste;
    }();
    return PASSAGES;
}

/// « Acceptées », « accepter » and « accepte » are one word.
static std::string sans_terminaison(std::string mot) {
    // Longer endings come first and only one is removed: "acceptees" and "accepter" both give
    // "accept". Words of four letters or fewer stay whole. The endings have no accents, so the
    // word must have lost its own.
    for (const char* fin : {"ees", "ee", "es", "er", "ez", "e", "s"})
        if (mot.size() > 4 && mot.ends_with(fin)) return mot.substr(0, mot.size() - std::string_view(fin).size());
    return mot;
}

bool est_dit(std::string_view mot) {
    static const std::set<std::string> DITS = [] {
        std::set<std::string> dits;
        const auto retenir = [&](const std::string& texte) {
            // The hyphen tells a stem from a whole word: "accepter" is kept as "accepter" and
            // "accept-".
            for (const std::string& m : francais::mots(texte)) dits.insert({m, sans_terminaison(m) + "-"});
        };
        for (const Passage& p : passages()) {
            retenir(p.texte);
            for (const std::string& question : p.questions) retenir(question);
        }
        return dits;
    }();
    const std::string entier(mot), racine = sans_terminaison(entier);
    // A stem counts only when the word asked has lost an ending too. With "accepter" in the
    // manual, "acceptee" is found through "accept-", but "accept" is not.
    return DITS.contains(entier) || (racine != entier && DITS.contains(racine + "-"));
}

}  // namespace aide_index
