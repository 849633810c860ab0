#pragma once
// A folder of its own for each test. While it lives, the station's files (settings, logs, bases) lie there.

#include <filesystem>
#include <string>
#include <string_view>

class DossierDeTest {
public:
    DossierDeTest();
    ~DossierDeTest();
    DossierDeTest(const DossierDeTest&) = delete;
    DossierDeTest& operator=(const DossierDeTest&) = delete;

    std::filesystem::path operator/(std::string_view nom) const { return chemin_ / nom; }
    const std::filesystem::path& chemin() const { return chemin_; }
    /// Writes a file, with its folders.
    std::filesystem::path poser(std::string_view nom, std::string_view contenu) const;
    std::string lire(std::string_view nom) const;

private:
    std::filesystem::path chemin_;
    std::string avant_;
};
