#pragma once
// The words of the shop: each concept ("turnover", "margin", "cash desk") is named by a list of expressions, and a question is
// read as the concepts that it holds. The file, `assistant/lexique_fr.json`, also says what people write in short, how they name
// periods, and how the help is searched.

#include "services/aide/francais.h"

#include <map>
#include <nlohmann/json.hpp>

class Lexique {
public:
    /// Says nothing of what is asked: "bonjour", "je voudrais savoir". So do its `nuances`, "beaucoup", "moi-même", as far as
    /// anybody here can tell: who is answered without them is told so.
    static constexpr const char* NEUTRE = "NEUTRE";

    /// Throws std::runtime_error for a file that makes no sense. What says nothing in the `commun` one says nothing here either,
    /// but for the expressions that this one knows itself.
    explicit Lexique(nlohmann::json fichier, const Lexique* commun = nullptr);
    /// The one of the program, read once.
    static const Lexique& actuel();
    /// What people say of lists (`services/assistant/listes.h`).
    static const Lexique& des_listes();

    /// One expression of a text. The concept is empty for a word that is in none.
    struct Terme {
        std::string concept_;
        francais::Mots mots;
        std::size_t position = 0;
        bool nuance = false;
    };
    /// All of the text, in its order: long expressions come before the short ones inside them.
    std::vector<Terme> lire(const francais::Mots& mots) const;
    /// In the order of the text, each once; turns of phrase are none.
    std::vector<std::string> concepts(std::string_view texte) const;

    /// Its expressions, as their words; none for an unknown concept.
    const std::vector<std::string>& variantes(const std::string& concept_) const;
    /// All words of all expressions.
    const std::set<std::string>& vocabulaire() const { return vocabulaire_; }
    /// It is one of them, however it agrees: « reçues ».
    bool connait(const std::string& mot) const;

    /// Whether a word, or a concept, plays this part in sentences: `roles` of the file lists them all.
    bool joue(std::string_view mot, const char* role) const;

    /// "abreviations", "reecritures", "periodes" and "aide" of the file.
    const nlohmann::json& section(const char* nom) const;

private:
    /// The concept of an expression in the singular; empty without one.
    const std::string& de(const francais::Mots& simples) const;

    nlohmann::json fichier_;
    std::map<francais::Mots, std::string> expressions_;  // in the singular
    std::map<francais::Mots, std::string> sans_accord_;  // the same, for « reçue »; empty where two of them meet
    std::set<std::string> mots_sans_accord_;
    std::set<francais::Mots> nuances_, sans_nuance_;  // the first ones in the singular, the others as they are written
    std::map<std::string, std::vector<std::string>> variantes_;
    std::set<std::string> vocabulaire_;
    std::size_t plus_longue_ = 0;
};
