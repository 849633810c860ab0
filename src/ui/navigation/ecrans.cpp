/*
 * Keeps what makes each screen and each parameters tab, and builds a screen on request. Static
 * `Ecran` and `Onglet` objects fill the maps while the program loads, checked against the
 * catalogue; `creer`, `fiche` and `onglet` read them afterwards.
 */
#include "ui/navigation/ecrans.h"

#include "config/catalogue_navigation.h"
#include "ui/outils/cartes.h"

namespace ecrans {

// Local to a function, like the two maps below, so that it is ready for static objects of other
// files in whatever order they are built.
static std::map<std::string_view, Fabrique>& fabriques() {
    static std::map<std::string_view, Fabrique> fabriques;
    return fabriques;
}

static std::map<std::string_view, OuvrirFiche>& fiches() {
    static std::map<std::string_view, OuvrirFiche> fiches;
    return fiches;
}

Ecran::Ecran(std::string_view id, Fabrique creer, OuvrirFiche fiche) {
    const auto* entree = catalogue_navigation::trouver(id);
    // `emplace` refuses an identifier that is already there, which is how a second screen of the
    // same name is found.
    if (!entree || entree->nature != catalogue_navigation::Nature::ECRAN || !fabriques().emplace(id, creer).second)
        throw std::logic_error("No row of a screen, or two screens, in catalogue_navigation: " + std::string(id));
    if (fiche) fiches().emplace(id, std::move(fiche));
}

const OuvrirFiche* fiche(std::string_view id) {
    const auto it = fiches().find(id);
    // The pointer stays good: a `std::map` doesn't move its elements when others are added.
    return it == fiches().end() ? nullptr : &it->second;
}

static std::map<std::string_view, Fabrique>& onglets() {
    static std::map<std::string_view, Fabrique> onglets;
    return onglets;
}

Onglet::Onglet(std::string_view titre, Fabrique creer) {
    const bool connu =
        std::ranges::any_of(catalogue_navigation::onglets_parametres(), [&](const auto& o) { return o.titre == titre; });
    if (!connu || !onglets().emplace(titre, creer).second)
        throw std::logic_error("No row of a tab, or two tabs, in catalogue_navigation: " + std::string(titre));
}

Fabrique onglet(std::string_view titre) {
    const auto it = onglets().find(titre);
    return it == onglets().end() ? nullptr : it->second;
}

std::map<std::string_view, Fabrique> toutes() {
    auto toutes = fabriques();
    // Should a title equal an identifier, `insert` keeps the screen.
    toutes.insert(onglets().begin(), onglets().end());
    return toutes;
}

wxWindow* creer(std::string_view id, const std::string& titre, wxWindow* parent, DatabaseWorker& db) {
    // Checked once, at the first screen, when every static object has registered.
    [[maybe_unused]] static const bool complet =
        (catalogue_navigation::exiger_suite(true, [](auto ecran) { return fabriques().contains(ecran); }), true);
    const auto fabrique = fabriques().find(id);
    if (fabrique != fabriques().end()) return fabrique->second(parent, db);
    return new ui::PlaceholderPanel(parent, titre, "Cet écran arrive dans une prochaine version.");
}

}  // namespace ecrans
