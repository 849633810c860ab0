#pragma once
// INI files that several writers share. Sections keep their order, their letter case and the raw values of
// the others; keys are found without regard to case and written in lower case; comments are not kept.
// A "%" is stored as "%%".

#include <filesystem>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class IniIllisible : public std::runtime_error {
public:
    IniIllisible(int numero, std::string_view ligne)
        : runtime_error("line " + std::to_string(numero) + ": " + std::string(ligne)),
          numero(numero),
          ligne(ligne) {}
    const int numero;
    const std::string ligne;
};

class FichierIni {
public:
    /// Reads a text. Throws IniIllisible when a line is no header, key, comment or blank, or when a section or a
    /// key comes twice.
    static FichierIni analyser(std::string_view texte);
    /// Reads a file; a missing one is an empty one.
    static FichierIni lire(const std::filesystem::path& chemin);

    /// Reads the file, applies `changement` and replaces the file in one step. A file that cannot be parsed is
    /// first set aside as `<name>.illisible`: it also holds what others wrote. Throws when writing fails.
    static void modifier(const std::filesystem::path& chemin, const std::function<void(FichierIni&)>& changement);

    bool contient(std::string_view section) const { return trouver(section) != nullptr; }
    std::vector<std::string> sections() const;
    /// The keys of a section, in lower case.
    std::vector<std::string> cles(std::string_view section) const;
    /// The value with its "%%" read back as "%", trimmed; nothing when the section or key is missing.
    std::optional<std::string> valeur(std::string_view section, std::string_view cle) const;
    std::string texte(std::string_view section, std::string_view cle, std::string_view defaut = {}) const;
    /// The value as it stands in the file, for files that know no "%%"; empty when missing.
    std::string brut(std::string_view section, std::string_view cle) const;
    /// "1 yes true on" and "0 no false off"; any other text gives the default.
    bool drapeau(std::string_view section, std::string_view cle, bool defaut) const;
    /// Nothing when missing or no whole number.
    std::optional<int> entier(std::string_view section, std::string_view cle) const;
    /// Items between commas, trimmed, without the empty ones.
    std::vector<std::string> liste(std::string_view section, std::string_view cle) const;

    /// Sets a key, in a new section at the end when it is missing.
    void mettre(std::string_view section, std::string_view cle, std::string_view valeur);
    void retirer(std::string_view section, std::string_view cle);
    /// Empties a section, which keeps its place; creates it when missing.
    void vider(std::string_view section);

    std::string texte() const;

private:
    struct Section {
        std::string nom;
        std::vector<std::pair<std::string, std::string>> cles;  // lower-case key, raw value
    };
    const Section* trouver(std::string_view nom) const;
    Section& obtenir(std::string_view nom);
    const std::string* chercher(std::string_view section, std::string_view cle) const;

    std::vector<Section> sections_;
};
