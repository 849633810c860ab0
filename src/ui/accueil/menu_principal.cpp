/*
 * Builds the menu bar of the main window from the navigation catalogue, cut down to what the offer
 * and the sidebar choices let through. The constructor fills the top-level menus through
 * remplir(), which calls itself for submenus and leaves the languages to menu_langues(). What
 * remplir() adds opens its identifier through navigate() and is kept in entrees_, where activer(),
 * cocher() and fermer_sans_base() find it again. Choosing a language saves it first, then
 * announces it in the language chosen.
 */
#include "ui/accueil/menu_principal.h"

#include "config/catalogue_navigation.h"
#include "services/droits/rbac.h"
#include "services/parametres/langues_service.h"
#include "ui/accueil/main_frame.h"
#include "ui/navigation/offre.h"
#include "ui/outils/apparence.h"
#include "ui/outils/messages.h"
#include "ui/outils/textes_wx.h"
#include "utils/journal.h"

#include <algorithm>

using catalogue_navigation::DansMenu;
using catalogue_navigation::Entree;
using catalogue_navigation::Menu;
using catalogue_navigation::Nature;

/// Entries that the system shows or places in its own way.
static constexpr std::pair<std::string_view, int> DU_SYSTEME[] = {
    {"imprimer", wxID_PRINT}, {"quitter", wxID_EXIT}, {"actualiser", wxID_REFRESH}, {"aide", wxID_HELP}, {"a_propos", wxID_ABOUT},
};

MenuPrincipal::MenuPrincipal(MainFrame& fenetre) : fenetre_(fenetre) {
    const Offre& offre = fenetre.offre();
    // Pointers into the catalogue, put in the order of the bar before anything is built. The
    // leading group goes second, right after the first menu, so it can't itself be the first of
    // the catalogue.
    std::vector<const Menu*> menus;
    for (const Menu& menu : catalogue_navigation::MENUS)
        // The subscriptions come first for a company that lives on them.
        if (menu.dans.menu.empty())
            menus.insert(!menu.avec.empty() && menu.cle == offre.groupe_en_tete() ? menus.begin() + 1 : menus.end(), &menu);
    for (const Menu* menu : menus) {
        if (!offre.contient_groupe(menu->cle) || (!menu->avec.empty() && !contient(menu->avec))) continue;
        // Held here until it is known to have entries: an empty menu is destroyed at the end of
        // the turn, a filled one passes to the bar, which then owns it.
        std::unique_ptr<wxMenu> rempli(remplir(menu->cle));
        if (rempli->GetMenuItemCount()) Append(rempli.release(), menu->libelle);
    }
}

void MenuPrincipal::fermer_sans_base() {
    if (fenetre_.db()) return;
    // The first and the last menu stay open. Of five menus, 1, 2 and 3 are greyed, 0 and 4 are
    // not; within those two, the entries are then sorted out one by one.
    for (std::size_t i = 1; i + 1 < GetMenuCount(); ++i) EnableTop(i, false);
    for (const auto& [id, item] : entrees_) item->Enable(catalogue_navigation::trouver(id)->nature == Nature::SANS_BASE);
}

bool MenuPrincipal::contient(std::string_view id) const {
    // The result of the search is used untested, so the identifier must be one of the catalogue,
    // as must the `avec` of a menu.
    const Entree& entree = *catalogue_navigation::trouver(id);
    // A screen that the station hides in the sidebar does not come back through the menus. Acts and the first page have no
    // other way in.
    const bool laterale = entree.nature == Nature::ECRAN && !entree.laterale.groupe.empty() && id != "dashboard";
    return fenetre_.offre().contient(id) && (!laterale || fenetre_.prefs().is_sidebar_item_visible(id));
}

// The caller owns what it gets, and it may be empty: whoever calls must count the entries before
// hanging it anywhere. The languages are no entries of the catalogue and do not enter entrees_, so
// activer() and cocher() don't reach them.
wxMenu* MenuPrincipal::remplir(std::string_view cle) {
    if (cle == "LANGUE") return menu_langues();
    const Offre& offre = fenetre_.offre();
    auto* menu = new ui::Menu;
    const auto ajouter = [&](std::string_view libelle, const std::string& id, const DansMenu& place) {
        // Runs at the click, long after this call has returned, hence its own copy of the
        // identifier. wxWidgets has by then flipped the tick of a checkable entry; flipping it
        // back leaves cocher() to show the real state.
        const auto ouvrir = [this, id] {
            // What an entry switches ticks it, once it has changed.
            if (wxMenuItem* item = entrees_[id]; item->IsCheck()) item->Toggle();
            fenetre_.navigate(id);
        };
        const auto systeme = std::ranges::find(DU_SYSTEME, id, [](const auto& s) { return s.first; });
        // An identifier placed in two menus keeps the later item here, the one that activer() and
        // cocher() will then act on.
        entrees_[id] = menu->ajouter(libelle, ouvrir, place.aide, place.a_cocher ? wxITEM_CHECK : wxITEM_NORMAL,
                                     systeme == std::end(DU_SYSTEME) ? wxID_ANY : systeme->second);
    };
    // Types ask the offer directly: contient() would look them up in the catalogue and apply the
    // sidebar choices, which don't count here. They stand above all the lines sorted below.
    for (const auto& type : offre.types())
        if (type.menu_groupe == cle && offre.contient(type.panel_id)) ajouter(type.libelle, type.panel_id, {});

    // One line of the menu before it is built: either `entree` or `sous_menu` is set, the other is
    // null.
    struct Ligne {
        const DansMenu* place;
        const Entree* entree;  // or
        const Menu* sous_menu;
    };
    std::vector<Ligne> lignes;
    for (const Menu& sous_menu : catalogue_navigation::MENUS)
        if (sous_menu.dans.menu == cle) lignes.push_back({&sous_menu.dans, nullptr, &sous_menu});
    for (const Entree& entree : catalogue_navigation::entrees())
        if (entree.menu.menu == cle && contient(entree.id)) lignes.push_back({&entree.menu, &entree, nullptr});
    // Stable, so that at an equal place submenus, gathered first, precede entries, and both keep
    // the order of the catalogue.
    std::ranges::stable_sort(lignes, {}, [](const Ligne& l) { return l.place->place; });

    int bloc = 0;
    for (const auto& [place, entree, sous_menu] : lignes) {
        std::unique_ptr<wxMenu> rempli(sous_menu ? remplir(sous_menu->cle) : nullptr);
        if (rempli && !rempli->GetMenuItemCount()) continue;
        // The tens of a place make the block: 3, 5, 12 and 31 give blocks 0, 0, 1 and 3, with a
        // separator before 12 and before 31. None opens a menu, and a submenu skipped above leaves
        // the block as it was, so no two separators meet.
        if (std::exchange(bloc, place->place / 10) != place->place / 10 && menu->GetMenuItemCount()) menu->AppendSeparator();
        if (rempli)
            menu->AppendSubMenu(rempli.release(), sous_menu->libelle);
        else
            ajouter(libelle(*entree), std::string(entree->id), *place);
    }
    return menu;
}

std::string_view MenuPrincipal::libelle(const Entree& entree) const {
    if (entree.id == "stock" && !fenetre_.offre().module(Module::STOCK)) return a_traduire("Articles");
    return *entree.menu.libelle ? entree.menu.libelle : entree.titre;
}

void MenuPrincipal::activer(std::string_view id, bool actif) {
    // Searched with find(), since [] would add a null item for an unknown identifier, and
    // fermer_sans_base() goes through them all.
    if (const auto it = entrees_.find(id); it != entrees_.end()) it->second->Enable(actif);
}

void MenuPrincipal::cocher(std::string_view id, bool coche) {
    if (const auto it = entrees_.find(id); it != entrees_.end()) it->second->Check(coche);
}

// The language of the interface: chosen here, in force from the next start ----------------------------------------

static std::string langue_choisie(DatabaseWorker* db) {
    // The choice saved for the user at work goes before the one saved through `langues`. It is
    // what was chosen, not what is in force: the two differ until the next start.
    const auto de_l_utilisateur = langues_service::langue_utilisateur(db, rbac().current_login());
    return de_l_utilisateur.value_or(langues::langue_enregistree());
}

/// Its title and text. Who chooses a language may read no other.
static std::pair<std::string, std::string> annonce_de_langue(const std::string& code) {
    const langues::Portee portee(code);
    std::string message =
        tr("Langue enregistrée : {langue}.\n\nEnregistrez vos saisies, puis fermez et rouvrez Vernalis pour appliquer la "
           "langue à toute l'interface.",
           {{"langue", langues::libelle(code)}});
    if (code != "fr" && langues::charger_catalogue(code).empty())
        message += "\n\n" + tr("Sa traduction n'est pas encore livrée : en attendant, les textes restent en français.");
    if (langues::langue_impression() != code)
        message += "\n\n" + tr("Les documents s'impriment dans une autre langue : {langue}.",
                               {{"langue", langues::libelle(langues::langue_impression())}});
    // The code must be one of langues::toutes(), for the result is not tested; it comes from the
    // menu, which is made from that same list.
    if (!ui::sait_ecrire(std::ranges::find(langues::toutes(), code, &langues::Langue::code)->nom_natif))
        message += "\n\n" + tr("Cet ordinateur n'a pas les lettres de cette langue : installez-en d'abord une police.");
    return {tr("Changement de langue"), message};
}

static void choisir_langue(MainFrame& fenetre, const std::string& code) {
    // A click on the language already chosen saves nothing and announces nothing.
    if (code == langue_choisie(fenetre.db())) return;
    try {
        langues_service::enregistrer_langue_utilisateur(fenetre.db(), rbac().current_login(), code);
        langues::enregistrer(code);
    } catch (const std::exception&) {
        Journal("ui.accueil.menu_principal").exception(Journal::AVERTISSEMENT, "Langue non enregistrée dans user.ini");
        ui::messageBox("La langue n'a pas pu être enregistrée. Réessayez.", "Langue", wxOK | wxICON_WARNING, &fenetre);
        // The click has already moved the mark to a language that was not saved, so the window is
        // refreshed rather than left as it is.
        return fenetre.refresh_modules();
    }
    action("Langue de l'interface : %s", {code});
    const auto [titre, message] = annonce_de_langue(code);
    ui::messageBox(message, titre, wxOK | wxICON_INFORMATION, &fenetre);
}

// Neighbouring radio items form one group in wxWidgets, so nothing else may be put between them. A
// language whose own script can't be drawn here is named in the current one, with a word on the
// font, and can still be chosen.
wxMenu* MenuPrincipal::menu_langues() {
    auto* menu = new ui::Menu;
    const std::string choisie = langue_choisie(fenetre_.db());
    for (const auto& langue : langues::toutes()) {
        std::string libelle = langues::libelle(langue.code);
        if (!ui::sait_ecrire(langue.nom_natif)) libelle = tr("{langue} — police à installer", {{"langue", tr(langue.nom)}});
        menu->ajouter(
                libelle, [&fenetre = fenetre_, code = langue.code] { choisir_langue(fenetre, code); }, {}, wxITEM_RADIO)
            ->Check(langue.code == choisie);
    }
    return menu;
}
