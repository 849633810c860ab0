#include "services/aide/aide_index.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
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

/// What lies between a topic's mark and the end of its section.
std::string_view contenu(std::string_view id) {
    const std::string marque = "<!-- ==== RUBRIQUE:" + std::string(id) + " ==== -->";
    const std::size_t debut = manuel().find(marque);
    if (debut == std::string::npos) return {};
    const std::string_view suite = std::string_view(manuel()).substr(debut + marque.size());
    return suite.substr(0, suite.find(FIN));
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

/// A topic in the form in which it is searched.
struct Entree {
    const Rubrique* rubrique;
    std::string titre, resume, texte;
    std::vector<std::string> mots_cles;
};
const std::vector<Entree>& entrees() {
    static const std::vector<Entree> ENTREES = [] {
        std::vector<Entree> liste;
        for (const Chapitre& chapitre : sommaire().chapitres)
            for (const Rubrique& r : chapitre.rubriques) {
                Entree entree{&r, plier(r.titre), plier(r.resume), plier(texte_brut(contenu(r.id))), {}};
                for (const std::string& cle : r.mots_cles) entree.mots_cles.push_back(plier(cle));
                liste.push_back(std::move(entree));
            }
        return liste;
    }();
    return ENTREES;
}

int note(const Entree& entree, const std::string& cherche) {
    int note = 0;
    if (const std::size_t ou = entree.titre.find(cherche); ou != std::string::npos)
        note += entree.titre == cherche ? 100 : ou == 0 ? 80 : 60;
    for (const std::string& cle : entree.mots_cles)
        if (cle.find(cherche) != std::string::npos) {
            note += cle == cherche ? 50 : 40;
            break;
        }
    if (entree.resume.find(cherche) != std::string::npos) note += 25;
    int fois = 0;
    for (std::size_t ou = entree.texte.find(cherche); ou != std::string::npos && fois < 5;
         ou = entree.texte.find(cherche, ou + cherche.size()))
        ++fois;
    return note + (fois ? 10 + fois : 0);
}

}  // namespace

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

std::vector<std::string> rechercher(std::string_view texte) {
    const std::string cherche(rogner(plier(texte)));
    std::vector<std::pair<int, std::string>> trouvees;
    if (nb_caracteres(cherche) >= 2)
        for (const Entree& entree : entrees())
            if (const int n = note(entree, cherche)) trouvees.emplace_back(n, entree.rubrique->id);
    std::ranges::stable_sort(trouvees, std::greater(), [](const auto& t) { return t.first; });
    std::vector<std::string> ids;
    for (auto& [n, id] : trouvees) ids.push_back(std::move(id));
    return ids;
}

/// Marks the words between tags that hold one of those searched.
static std::string surligner(const std::string& html, std::string_view cherche) {
    std::vector<std::string> cherches = decouper(plier(cherche), " ");
    std::erase_if(cherches, [](const std::string& mot) { return mot.size() < 2; });
    if (cherches.empty()) return html;
    std::string marque;
    for (std::size_t i = 0; i < html.size();) {
        const bool balise = html[i] == '<';
        const auto est_blanc = [](char c) { return c == ' ' || c == '\n'; };
        std::size_t fin = i;
        if (balise)
            fin = std::min(html.find('>', i), html.size() - 1) + 1;
        else if (est_blanc(html[i]))
            fin = i + 1;
        else
            while (fin < html.size() && html[fin] != '<' && !est_blanc(html[fin])) ++fin;
        const std::string morceau = html.substr(i, fin - i);
        const bool trouve = !balise && std::ranges::any_of(cherches, [plie = plier(morceau)](const std::string& mot) {
            return plie.find(mot) != std::string::npos;
        });
        marque += trouve ? "<font color=\"#0B2545\" bgcolor=\"#FFE08A\">" + morceau + "</font>" : morceau;
        i = fin;
    }
    return marque;
}

std::string page_html(std::string_view id, std::string_view cherche) {
    std::string corps;
    if (const auto html = contenu(id); !html.empty()) {
        corps = html;
    } else if (const std::size_t debut = manuel().find("<section id=\"" + std::string(id) + "\">"); debut != std::string::npos) {
        corps = manuel().substr(debut, manuel().find(FIN, debut) - debut);
    } else {
        corps = "<p>Rubrique introuvable.</p>";
    }
    corps = surligner(corps, cherche);
    // What a plain view knows of the manual's style.
    for (const auto& [style, simple] :
         {std::pair{"<p class=\"resume\">", "<p><font color=\"#64748B\">"},
          {"<h4>", "<p><font size=\"+1\"><b>"},
          {"</h4>", "</b></font></p>"},
          {"<div class=\"encadre\">", "<br><table width=\"100%\" cellpadding=\"10\" bgcolor=\"#DCE8F9\"><tr><td>"},
          {"</div>", "</td></tr></table>"},
          {"<table>", "<table width=\"100%\" border=\"1\" cellspacing=\"0\" cellpadding=\"6\">"}})
        corps = remplacer(corps, style, simple);
    return "<html><body text=\"#0B2545\" link=\"#1565D8\">" + corps + "</body></html>";
}

}  // namespace aide_index
