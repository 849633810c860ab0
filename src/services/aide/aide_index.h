#pragma once
// The manual as the program reads it: `help/toc.json` lists its chapters and topics, `help/aide.html` holds a section for each.
// Here are its contents, its search, and the passages from which the assistant answers. A manual that is missing gives nothing,
// and no error.

#include <filesystem>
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
    std::vector<Chapitre> chapitres;
};

std::filesystem::path fichier(std::string_view nom);
bool disponible();
const Sommaire& sommaire();
/// Null for what is no topic: chapters and the first page are none.
const Rubrique* rubrique(std::string_view id);
/// Of a topic or a chapter; empty for another page.
std::string titre(std::string_view id);

/// The topics that hold a text, whatever its case and accents, the best first; none for less than two letters.
std::vector<std::string> rechercher(std::string_view texte);

/// What a topic says under one of its sub-titles, or before the first, as plain text: a line for each paragraph, item or row.
struct Passage {
    const Rubrique* rubrique;
    std::string sous_titre, texte;
};
/// In the order of the manual.
const std::vector<Passage>& passages();

/// One topic or page by itself. Words that hold one of `cherche` stand out, whatever their case and accents.
std::string page_html(std::string_view id, std::string_view cherche = {});

}  // namespace aide_index
