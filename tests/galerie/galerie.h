#pragma once
// A page of the gallery, the development program that shows every widget in every state. A source file of this folder
// adds its own:
//
//     static const galerie::Page BOUTONS("Boutons", [](wxWindow* parent) -> wxWindow* { … });

#include <functional>
#include <string>
#include <vector>

class wxSizer;
class wxWindow;

namespace galerie {

struct Page {
    Page(std::string titre, std::function<wxWindow*(wxWindow*)> creer);
    std::string titre;
    std::function<wxWindow*(wxWindow*)> creer;
};

/// A card titled `titre` on a page, for one kind of widget; what it holds goes into the returned sizer.
wxSizer* groupe(wxWindow* page, const std::string& titre);

}  // namespace galerie
