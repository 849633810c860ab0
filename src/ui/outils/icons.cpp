#include "ui/outils/icons.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"
#include "utils/langues.h"

#include <wx/iconbndl.h>
#include <wx/image.h>
#include <wx/log.h>
#include <wx/toplevel.h>
#include <map>
#include <tuple>

namespace ui {
namespace {

/// Drawn on a grid of 24 by 24; "$" stands for the colour asked for.
const std::map<std::string_view, std::string_view> DESSINS = {
    {"new", R"(<rect x="10.6" y="4" width="2.8" height="16" rx="1.4"/><rect x="4" y="10.6" width="16" height="2.8" rx="1.4"/>)"},
    {"less", R"(<rect x="4" y="10.6" width="16" height="2.8" rx="1.4"/>)"},
    {"open", R"(<path d="M3 6.6Q3 5 4.6 5H9.2L11.4 7.4H18.4Q20 7.4 20 9V10H7.4Q6 10 5.5 11.3L3 17.6Z"/>
        <path d="M7.6 11.8H21.8L19.2 18.4Q18.8 19.4 17.8 19.4H4.6Z"/>)"},
    {"server", R"(<g fill="none" stroke="$" stroke-width="1.9"><rect x="3.5" y="4" width="17" height="7" rx="2"/>
        <rect x="3.5" y="13" width="17" height="7" rx="2"/></g><circle cx="7.4" cy="7.5" r="1.2"/><circle cx="7.4" cy="16.5" r="1.2"/>)"},
    {"edit", R"(<path d="M16.3 3.3 20.7 7.7 9 19.4 3.6 20.6 4.8 15.2Z" stroke="$" stroke-width="1" stroke-linejoin="round"/>)"},
    {"delete", R"(<rect x="9" y="2.6" width="6" height="2.2" rx="1"/><rect x="4.2" y="5.2" width="15.6" height="2.4" rx="1.1"/>
        <path d="M5.6 8.2H18.4L17.2 20.4Q17 21.6 15.8 21.6H8.2Q7 21.6 6.8 20.4Z"/>)"},
    {"print", R"(<rect x="7" y="1.6" width="10" height="4.4" rx=".5"/><rect x="2.2" y="7.4" width="19.6" height="8.6" rx="1.8"/>
        <rect x="7" y="18" width="10" height="4.4" rx=".5"/>)"},
    {"send", R"(<path d="M3 11.4 21 3.4 14.6 20.6 11 13.6Z" stroke="$" stroke-width="1.4" stroke-linejoin="round"/>)"},
    {"refresh", R"(<path d="M7.7 5.86A7.5 7.5 0 1 1 4.95 9.43" fill="none" stroke="$" stroke-width="2.6" stroke-linecap="round"/>
        <path d="M7.7 5.86 10.86.96 13.38 4.56Z"/>)"},
    {"export", R"(<rect x="10.7" y="3" width="2.6" height="9" rx="1.3"/><path d="M6.4 11.4H17.6L12 18.2Z"/>
        <rect x="4" y="19.6" width="16" height="2.2" rx="1"/>)"},
    {"calendar", R"(<rect x="4" y="5.5" width="16" height="15" rx="2.5" fill="none" stroke="$" stroke-width="1.8"/>
        <path d="M4 10H20M8.5 3V7M15.5 3V7" stroke="$" stroke-width="1.8" stroke-linecap="round"/>)"},
    {"close", R"(<path d="M6.5 6.5 17.5 17.5M17.5 6.5 6.5 17.5" stroke="$" stroke-width="2.4" stroke-linecap="round"/>)"},
    {"search", R"(<circle cx="10.2" cy="10.2" r="6.2" fill="none" stroke="$" stroke-width="2.4"/>
        <path d="M14.9 14.9 20.2 20.2" stroke="$" stroke-width="2.8" stroke-linecap="round"/>)"},
    {"info", R"(<circle cx="12" cy="12" r="9.2" fill="none" stroke="$" stroke-width="1.9"/><circle cx="12" cy="7.6" r="1.4"/>
        <path d="M12 11.2V16.8" stroke="$" stroke-width="2.4" stroke-linecap="round"/>)"},
    {"lock", R"(<rect x="5" y="10.5" width="14" height="10.5" rx="2"/>
        <path d="M8 11V7.5A4 4 0 0 1 16 7.5V11" fill="none" stroke="$" stroke-width="2.2"/>)"},
    {"detacher", R"(<g fill="none" stroke="$" stroke-width="1.9"><rect x="3.5" y="8.5" width="12" height="12" rx="2"/>
        <path d="M8.5 5.7Q8.5 3.5 10.7 3.5H18.3Q20.5 3.5 20.5 5.7V13.3Q20.5 15.5 18.3 15.5"/></g>)"},
    {"ancrer", R"(<rect x="3.5" y="4.5" width="17" height="15" rx="2" fill="none" stroke="$" stroke-width="1.9"/>
        <rect x="13" y="6.8" width="5.2" height="10.4" rx=".6"/>)"},
    {"pouce", R"(<path d="M8.4 10.2 11.6 3.4Q14.3 3.4 14.3 6.2V9H18.5Q20.7 9 20.3 11.1L19 18Q18.7 19.8 16.8 19.8H8.4Z"/>
        <rect x="3.4" y="10.2" width="3.2" height="9.6" rx="1"/>)"},
    {"pouce_bas",
     R"svg(<g transform="rotate(180 12 12)"><path d="M8.4 10.2 11.6 3.4Q14.3 3.4 14.3 6.2V9H18.5Q20.7 9 20.3 11.1L19 18
        Q18.7 19.8 16.8 19.8H8.4Z"/><rect x="3.4" y="10.2" width="3.2" height="9.6" rx="1"/></g>)svg"},
    {"previous", R"(<path d="M15 6V18L8 12Z" stroke="$" stroke-width="1.6" stroke-linejoin="round"/>)"},
    {"next", R"(<path d="M9 6V18L16 12Z" stroke="$" stroke-width="1.6" stroke-linejoin="round"/>)"},
    {"up", R"(<path d="M6 15H18L12 8Z" stroke="$" stroke-width="1.6" stroke-linejoin="round"/>)"},
    {"down", R"(<path d="M6 9H18L12 16Z" stroke="$" stroke-width="1.6" stroke-linejoin="round"/>)"},
    {"tous", R"(<path d="M3.4 9.6Q3.4 8.6 4.4 8.6H9L18.4 4.2V18.4L9 14H4.4Q3.4 14 3.4 13Z"/>
        <path d="M6 14.6H9.4L10.6 20H7.8Q7.1 20 6.9 19.3Z"/>
        <path d="M20.8 9V13.6" stroke="$" stroke-width="1.8" stroke-linecap="round"/>)"},
    // The marks of the two file sheets are strokes: an icon holds no font.
    {"pdf", R"(PDF<path d="M6.6 18.1V14.3H8Q9 14.3 9 15.3 9 16.3 8 16.3H6.6M10.4 14.3H11.4Q13 14.3 13 16.2 13 18.1 11.4 18.1H10.4Z
        M14.5 18.1V14.3H16.9M14.5 16.2H16.4"/>)"},
    {"excel",
     R"(XLS<path d="M6.3 14.3 9.1 18.1M9.1 14.3 6.3 18.1M10.6 14.3V18.1H12.8M16.9 14.5Q14.6 13.9 14.6 15.3 14.6 16.1 15.7 16.2
        17 16.4 17 17.2 17 18.5 14.5 17.9"/>)"},
};

std::string svg(std::string_view nom, const wxColour& couleur) {
    const auto it = DESSINS.find(nom);
    std::string_view dessin = it == DESSINS.end() ? "" : it->second;
    std::string corps;
    wxColour teinte = couleur;
    if (nom == "pdf" || nom == "excel") {
        // A sheet with lines or with cells: letters would be a blur. White on a coloured button.
        if (couleur != C::WHITE) teinte = nom == "pdf" ? C::DANGER : C::SUCCESS;
        corps = R"(<path d="M5 2.4H13.4L19 8V21.6H5Z" fill="none" stroke="$" stroke-width="2" stroke-linejoin="round"/>
            <path d="M12.8 2.4V8.6H19Z"/>)";
        corps += nom == "pdf"
                     ? R"(<path d="M8 12.4H16M8 15.2H16M8 18H13" fill="none" stroke="$" stroke-width="1.6"/>)"
                     : R"(<path d="M8 11.8H16V18.6H8ZM12 11.8V18.6M8 15.2H16" fill="none" stroke="$" stroke-width="1.5"/>)";
    } else {
        corps = dessin;
    }
    const std::string code = en_utf8(teinte.GetAsString(wxC2S_HTML_SYNTAX));
    return R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="24" height="24" fill=")" + code + "\">" +
           remplacer(corps, "$", code) + "</svg>";
}

/// A resource, whatever the letter case of its file name; empty when missing.
wxString ressource(const std::string& relatif) {
    const auto chemin = resource_path(relatif);
    if (std::filesystem::exists(chemin)) return en_wx(fichiers::en_texte(chemin));
    std::error_code erreur;
    for (const auto& entree : std::filesystem::directory_iterator(chemin.parent_path(), erreur))
        if (egal_sans_casse(fichiers::en_texte(entree.path().filename()), fichiers::en_texte(chemin.filename())))
            return en_wx(fichiers::en_texte(entree.path()));
    return {};
}

wxIconBundle icone_application() {
    const wxLogNull silence;
    std::string base = "assets/icones/Vernalis";
    if (produit::est_caldor() && !ressource("assets/icones/Caldor.ico").empty()) base = "assets/icones/Caldor";
    std::vector<std::string> images;
    if (!base.ends_with("Caldor"))
        for (const char* taille : {"16", "32", "48", "96", "192"})
            images.push_back(std::string("assets/logo/favicon/favicon-") + taille + ".png");
    images.push_back(base + ".png");
    std::vector<std::vector<std::string>> groupes = {images, {base + ".ico"}};
#ifdef __WXMSW__
    std::swap(groupes[0], groupes[1]);
#endif
    for (const auto& groupe : groupes) {
        wxIconBundle icones;
        for (const auto& fichier : groupe)
            if (const wxString chemin = ressource(fichier); !chemin.empty()) icones.AddIcon(chemin, wxBITMAP_TYPE_ANY);
        if (!icones.IsEmpty()) return icones;
    }
    return {};
}

/// The sizes that desktops show. Each window that opens sends all it has to the screen's server, for itself and from its parent:
/// megabytes, with the largest.
wxIconBundle reduire(const wxIconBundle& toutes) {
    wxIconBundle petites;
    for (const int cote : {16, 32, 48, 96}) {
        const wxBitmap source(toutes.GetIcon({cote, cote}, wxIconBundle::FALLBACK_NEAREST_LARGER));
        if (!source.IsOk()) continue;
        wxIcon icone;
        icone.CopyFromBitmap(wxBitmap(source.ConvertToImage().Scale(cote, cote, wxIMAGE_QUALITY_HIGH)));
        petites.AddIcon(icone);
    }
    return petites;
}

}  // namespace

wxBitmapBundle get_icon(std::string_view nom, int taille, const wxColour& couleur) {
    static std::map<std::tuple<std::string, int, wxUint32>, wxBitmapBundle> cache;
    const wxColour& teinte = couleur.IsOk() ? couleur : C::TEXT;
    if (langues::est_rtl()) nom = nom == "previous" ? "next" : nom == "next" ? "previous" : nom;
    const auto [it, nouveau] = cache.try_emplace({std::string(nom), taille, teinte.GetRGBA()});
    if (nouveau) it->second = wxBitmapBundle::FromSVG(svg(nom, teinte).c_str(), {taille, taille});
    return it->second;
}

void appliquer_icone(wxTopLevelWindow* fenetre) {
    static const wxIconBundle ICONES = reduire(icone_application());
    if (!ICONES.IsEmpty()) fenetre->SetIcons(ICONES);
}

}  // namespace ui
