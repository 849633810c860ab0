#pragma once
// The one place where texts cross between the program (UTF-8) and the toolkit. An implicit conversion does not
// compile: it would depend on the locale of the station.

#include <wx/string.h>
#include <string>
#include <string_view>

inline wxString en_wx(std::string_view texte) {
    return wxString::FromUTF8(texte.data(), texte.size());
}

inline std::string en_utf8(const wxString& texte) {
    const auto octets = texte.utf8_str();
    return {octets.data(), octets.length()};
}
