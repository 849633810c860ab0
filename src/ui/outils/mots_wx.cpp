/*
 * Gives wxWidgets its own few texts in the user's language without any catalog file. A table pairs
 * the English originals with French, which `tr` turns into the current language; the result is
 * laid out in memory as a gettext binary catalog, and a custom loader hands it to wx when the
 * catalog is added. The words are fixed at that moment, so a later change of language shows only
 * after another call.
 */
#include "ui/outils/mots_wx.h"

#include "ui/outils/textes_wx.h"
#include "utils/langues.h"

#include <wx/translation.h>
#include <cstdint>
#include <vector>

namespace ui {
namespace {

/// Its words, and ours. Raw literals are no texts for translators.
constexpr std::pair<const char*, const char*> MOTS[] = {
    {R"(Error)", a_traduire("Erreur")},
    {R"(Please choose an existing file.)", a_traduire("Choisissez un fichier qui existe.")},
    {R"(Printing)", a_traduire("Impression")},
    {R"(Please wait while printing...)", a_traduire("Impression en cours…")},
    {R"(Printing page %d)", a_traduire("Impression de la page %d")},
    {R"(Printing page %d of %d)", a_traduire("Impression de la page %d sur %d")},
    {R"(Could not start printing.)", a_traduire("L'impression n'a pas pu commencer.")},
    {R"(Cancel)", a_traduire("Annuler")},
};

/// The toolkit reads catalogs as gettext writes them: two tables of lengths and places, then the texts.
std::string catalogue() {
    // The entry with an empty original is the catalog's header in gettext; it declares the charset
    // of the texts.
    std::vector<std::pair<std::string, std::string>> textes = {{"", R"(Content-Type: text/plain; charset=UTF-8)"
                                                                    "\n"}};
    for (const auto& [anglais, francais] : MOTS) textes.emplace_back(anglais, tr(francais));
    const auto n = static_cast<std::uint32_t>(textes.size());
    constexpr std::uint32_t ENTETE = 28;
    std::vector<std::uint32_t> tables = {0x950412de, 0, n, ENTETE, ENTETE + 8 * n, 0, 0};
    // Seven header words take 28 bytes, and each table 8 bytes an entry. With the 8 words above
    // and the header entry, n is 9: originals at 28, translations at 100, texts from 172.
    const auto debut = ENTETE + 16 * n;
    std::string suite;
    const auto ranger = [&](const std::string& texte) {
        // The length leaves out the closing zero, though the zero is stored and moves the next
        // place on.
        tables.push_back(static_cast<std::uint32_t>(texte.size()));
        tables.push_back(debut + static_cast<std::uint32_t>(suite.size()));
        suite.append(texte).push_back('\0');
    };
    // All originals go first, then all translations in the same order: entry i of one table
    // answers entry i of the other.
    for (const auto& [anglais, _] : textes) ranger(anglais);
    for (const auto& [_, notre] : textes) ranger(notre);
    return std::string(reinterpret_cast<const char*>(tables.data()), tables.size() * sizeof tables[0]) + suite;
}

class Chargeur : public wxTranslationsLoader {
    wxMsgCatalog* LoadCatalog(const wxString& domaine, const wxString&) override {
        const std::string octets = catalogue();
        // The buffer only borrows the bytes, so `octets` must outlive this call.
        return wxMsgCatalog::CreateFromData(wxScopedCharBuffer::CreateNonOwned(octets.data(), octets.size()), domaine);
    }
    wxArrayString GetAvailableTranslations(const wxString&) const override {
        wxArrayString langues;
        langues.Add(en_wx("fr"));
        return langues;
    }
};

}  // namespace

void traduire_wx() {
    auto* traductions = new wxTranslations;
    traductions->SetLoader(new Chargeur);
    // Must match the one language that the loader offers.
    traductions->SetLanguage(en_wx("fr"));  // whatever the language is: the words come from `tr`
    // Loads at once, hence after the loader and the language are set.
    traductions->AddCatalog(en_wx("wxstd"));
    // wx owns the object from here and deletes the one it replaces.
    wxTranslations::Set(traductions);
}

}  // namespace ui
