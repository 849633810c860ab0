#pragma once
// The manual as the program reads it: `help/toc.json` lists its chapters and topics, `help/aide.html` holds a section for each.
// Here are its contents, its search, and the passages from which the assistant answers. A manual that is missing gives nothing,
// and no error.
//
// It is written in French. `help/aide.<code>.html` holds the pages that were translated, by the same identifiers; bold words are
// French there too, and shown as the screens have them.

#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace aide_index {

struct Rubrique {
    std::string id, numero, titre, resume;
    std::vector<std::string> mots_cles;

    /// "3.1 Fiche client".
    std::string nom() const { return numero.empty() ? titre : numero + " " + titre; }
};
struct Chapitre {
    std::string id, numero, titre;
    std::vector<Rubrique> rubriques;

    /// Its page in the manual.
    std::string page() const { return "chap-" + id; }
    std::string nom() const { return numero.empty() ? titre : numero + ". " + titre; }
};
struct Sommaire {
    std::string titre, version;
    std::vector<Chapitre> chapitres = {};
    std::vector<std::vector<std::string>> synonymes = {};  // groups of words that ask for the same: "article", "produit"
    std::vector<std::string> verbes = {};                  // of what one does with the program: "créer", "imprimer"
    std::set<std::string> gens = {};                       // names of whom a story is told: they say nothing of what it asks
    std::map<std::string, std::string> abreviations = {};  // "mdp" for "mot de passe"
};

std::filesystem::path fichier(std::string_view nom);
bool disponible();
const Sommaire& sommaire();
/// Null for what is no topic: chapters and the first page are none.
const Rubrique* rubrique(std::string_view id);
/// Of a topic or a chapter, as it is shown, "3.1 Fiche client" or without its number; empty for another page.
std::string titre(std::string_view id, bool numerote = true);

/// What the manual holds for a topic or another page, as HTML; empty for none.
std::string_view contenu(std::string_view id);
/// The same in the language of the screen; empty where nobody has translated it.
std::string traduction(std::string_view id);
/// The same as plain text.
std::string texte_traduit(std::string_view id);
/// The whole manual for a browser, which opens it on this page, in the language of the screen where it is translated. `images`:
/// the address of their folder.
std::string pour_le_navigateur(std::string_view id, std::string_view images);

/// What a topic says under one of its sub-titles, or before the first, as plain text: a line for each paragraph, item or row.
struct Passage {
    const Rubrique* rubrique;
    std::string sous_titre, texte;
    int rang = 0;                             // of its sub-title, from 1; 0 before the first
    std::vector<std::string> questions = {};  // of people who need it, from `help/questions.txt`
};
/// In the order of the manual.
const std::vector<Passage>& passages();
/// Whether the manual, or who asks it, says this word in one of its forms: then it is no slip for another.
bool est_dit(std::string_view mot);

}  // namespace aide_index
