#pragma once
// What a PDF says, for tests: `pdftotext` reads it as a person would.

#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"

/// The text of each page, laid out as on paper. No-break spaces read as spaces.
inline std::vector<std::string> pages_pdf(const std::filesystem::path& pdf) {
    const std::string texte = processus::executer({"pdftotext", "-q", "-layout", fichiers::en_texte(pdf), "-"}).sortie;
    auto pages = decouper(remplacer(texte, "\u00A0", " "), "\f");
    pages.pop_back();
    return pages;
}
