#pragma once
// A page of the gallery, the development program that shows every widget in every state. A source file of this folder
// adds its own:
//
//     static const galerie::Page BOUTONS("Boutons", [](wxWindow* parent) -> wxWindow* { … });

#include <functional>
#include <string>
#include <vector>

class DatabaseWorker;
class wxSizer;
class wxWindow;

namespace galerie {

struct Page {
    Page(std::string titre, std::function<wxWindow*(wxWindow*)> creer);
    std::string titre;
    std::function<wxWindow*(wxWindow*)> creer;
};

/// A company with 10,000 clients, in memory.
DatabaseWorker& base();

/// A card titled `titre` on a page, for one kind of widget; what it holds goes into the returned sizer.
wxSizer* groupe(wxWindow* page, const std::string& titre);

/// A row of a card, which goes on below where the page ends.
wxSizer* rangee(wxSizer* groupe);

/// The states that a native widget has, held without mouse or keyboard.
enum class Allure { NORMAL, SURVOL, APPUI, FOCUS, INACTIF };
/// One row a state, each with its name: `remplir` makes the widgets on the parent and adds them to the row.
void par_allure(wxSizer* groupe, const std::function<void(wxWindow* parent, wxSizer* rangee)>& remplir);

}  // namespace galerie
