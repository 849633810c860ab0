#pragma once
// The faces that a document takes from the system for the letters that those of the charter lack: names in Arabic and Chinese.

#include <hpdf.h>
#include <map>
#include <string_view>

class AutresFontes {
public:
    explicit AutresFontes(HPDF_Doc pdf) : pdf_(pdf) {}

    /// Null for a letter that is not theirs, and where the system has no such face.
    HPDF_Font pour(char32_t lettre);
    /// Puts the shapes of a text into the document, which is then written with `HPDF_Page_ShowText`.
    static void embarquer(HPDF_Font fonte, std::u32string_view texte);

private:
    HPDF_Doc pdf_;
    std::map<const void*, HPDF_Font> fontes_;  // by alphabet, once one was needed
};
