/*
 * Keeps the display choices of the station in one ini file, in two ways. `UserPrefs` holds the
 * lists of toolbar and sidebar in memory: the constructor sets the defaults, lays the file over
 * them and completes the orders, and the `get_ordered` methods join these lists with the
 * navigation catalogue. The free functions keep no state: each call goes to the file and touches
 * only its own section. Their readers take an unreadable file for an empty one, while their
 * writers let errors through.
 */
#include "config/user_prefs.h"

#include "base/ini.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "utils/journal.h"

#include <algorithm>

using namespace catalogue_navigation;
using Liste = UserPrefs::Liste;

namespace {

const Journal LOG("config.user_prefs");

bool contient(const Liste& liste, std::string_view element) {
    return std::find(liste.begin(), liste.end(), element) != liste.end();
}

// Gathers one field of each entry, named by a pointer to member, so that one function serves
// entries and groups alike.
template <typename Entrees, typename Cle>
Liste cles(const Entrees& entrees, Cle cle) {
    Liste liste;
    for (const auto& entree : entrees) liste.push_back(entree.*cle);
    return liste;
}

/// The nine lists of the file: section, key, field and default, read and written from one table.
struct CleListe {
    const char* section;
    const char* cle;
    Liste UserPrefs::* champ;
    Liste defaut;
    Liste UserPrefs::* visibles = nullptr;  // of an order: those that show
};
// Built at the first call. A new list needs only a row here to be loaded, saved and given its
// default; a row with `visibles` is also completed after loading.
const std::vector<CleListe>& listes() {
    static const std::vector<CleListe> LISTES = {
        {"toolbar", "visible_items", &UserPrefs::toolbar_visible, cles(entrees_barre(), &EntreeBarre::id)},
        {"toolbar", "order", &UserPrefs::toolbar_order, cles(entrees_barre(), &EntreeBarre::id), &UserPrefs::toolbar_visible},
        {"toolbar_groups", "order", &UserPrefs::toolbar_group_order, cles(GROUPES_BARRE, &Groupe::cle),
         &UserPrefs::toolbar_group_visible},
        {"toolbar_groups", "visible", &UserPrefs::toolbar_group_visible, cles(GROUPES_BARRE, &Groupe::cle)},
        {"sidebar", "visible_items", &UserPrefs::sidebar_visible, cles(entrees_laterales(), &EntreeLaterale::id)},
        {"sidebar", "order", &UserPrefs::sidebar_order, cles(entrees_laterales(), &EntreeLaterale::id),
         &UserPrefs::sidebar_visible},
        {"sidebar_groups", "order", &UserPrefs::sidebar_group_order, cles(GROUPES_LATERAUX, &Groupe::cle),
         &UserPrefs::sidebar_group_visible},
        {"sidebar_groups", "visible", &UserPrefs::sidebar_group_visible, cles(GROUPES_LATERAUX, &Groupe::cle)},
        {"sidebar_groups", "collapsed", &UserPrefs::sidebar_group_collapsed, {}},
    };
    return LISTES;
}

/// What a stored order does not name came after it was written: it takes its place behind the one before it, and shows.
void completer(Liste& ordre, Liste& visibles, const Liste& connues) {
    // With a, b, c, d known and d, a, c stored, b is missing: `place` stands behind a, and the
    // result is d, a, b, c. A missing entry with no known one before it goes to the front.
    auto place = ordre.begin();
    for (const auto& connue : connues) {
        if (const auto deja = std::find(ordre.begin(), ordre.end(), connue); deja != ordre.end()) {
            place = deja + 1;
            continue;
        }
        // The insertion may move the whole list in memory, so `place` is taken anew from its
        // result.
        place = ordre.insert(place, connue) + 1;
        // Only for entries that the order did not name: one that it names and `visibles` lacks was
        // hidden by choice and stays so.
        if (!contient(visibles, connue)) visibles.push_back(connue);
    }
}

/// Entries gathered by group, groups in the order in which they were first met.
template <typename Entree>
class Paniers {
public:
    void ajouter(const Entree& entree) {
        for (auto& [cle, entrees] : paniers_)
            if (cle == entree.groupe) return entrees.push_back(entree);
        // The first entry of a group opens its basket, which fixes the place of the group in
        // `reste`.
        paniers_.push_back({entree.groupe, {entree}});
    }
    /// Takes a group out; empty when it holds nothing.
    std::vector<Entree> prendre(std::string_view cle) {
        for (auto it = paniers_.begin(); it != paniers_.end(); ++it)
            if (it->first == cle) {
                // Moved out before the erasure, which destroys the basket. What was taken no
                // longer appears in `reste`, so no group comes out twice.
                auto entrees = std::move(it->second);
                paniers_.erase(it);
                return entrees;
            }
        return {};
    }
    const auto& reste() const { return paniers_; }

private:
    std::vector<std::pair<std::string, std::vector<Entree>>> paniers_;
};

template <typename Entree>
const Entree* par_id(const std::vector<Entree>& entrees, std::string_view id) {
    // Searched from the end: of several entries with the same id, the last one wins. The pointer
    // leads into the given vector and lives no longer than it.
    const auto it = std::find_if(entrees.rbegin(), entrees.rend(), [&](const Entree& e) { return e.id == id; });
    return it == entrees.rend() ? nullptr : &*it;
}

/// For readers: an unreadable file counts as an empty one.
FichierIni lire() {
    return sans_echec("config.user_prefs", FichierIni(), [] { return FichierIni::lire(fichier_preferences()); });
}

// For writers: unlike in `lire`, an error reaches the caller, who must know that nothing was kept.
void modifier(const std::function<void(FichierIni&)>& changement) {
    FichierIni::modifier(fichier_preferences(), changement);
}

const char* drapeau(bool valeur) {
    return valeur ? "true" : "false";
}

std::string section_colonnes(std::string_view login, std::string_view liste) {
    // A section name ends at its bracket and its line.
    const std::string nom = "columns:" + std::string(login.empty() ? "_" : login) + ":" + std::string(liste);
    return remplacer(remplacer(nom, "]", ")"), "\n", " ");
}

}  // namespace

std::filesystem::path fichier_preferences() {
    return user_data_path("config/user.ini");
}

UserPrefs::UserPrefs() {
    // Defaults first, so that the object is complete even when the file can't be read or written.
    for (const auto& l : listes()) this->*l.champ = l.defaut;
    try {
        load();
    } catch (...) {
        LOG.exception(Journal::AVERTISSEMENT, "Préférences du poste non enregistrées");
    }
}

void UserPrefs::load() {
    // At the first start the file is created with the values held now, which are the defaults when
    // the constructor calls.
    if (!std::filesystem::exists(fichier_preferences())) return save();
    FichierIni ini;
    try {
        ini = FichierIni::lire(fichier_preferences());
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Préférences du poste illisibles");
        // The values in memory stay, and the unreadable file is not overwritten here.
        return;
    }
    for (const auto& l : listes()) {
        const auto brute = ini.valeur(l.section, l.cle);
        // An empty value counts like a missing one and brings the default back.
        this->*l.champ = !brute || brute->empty() ? l.defaut : ini.liste(l.section, l.cle);
    }
    // "true" alone was once written whether or not anybody had opened it.
    const bool ouverte = ini.drapeau("window", "sidebar_visible", true);
    // A stored "false" is always taken as a choice, "true" only together with `sidebar_chosen`.
    // Otherwise `window_sidebar` stays as it was, which after construction means unset.
    if (!ouverte || ini.drapeau("window", "sidebar_chosen", false)) window_sidebar = ouverte;
    // A second pass, because completing an order also adds to its visible list, which must have
    // been read by then.
    for (const auto& l : listes())
        if (l.visibles) completer(this->*l.champ, this->*l.visibles, l.defaut);
}

void UserPrefs::save() {
    modifier([this](FichierIni& ini) { ecrire(ini); });
}

// For changes made in passing: a failed write is logged and the choice still holds in memory. Who
// must know of the failure calls `save`.
void UserPrefs::retenir() {
    try {
        save();
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Préférences du poste non enregistrées");
    }
}

void UserPrefs::ecrire(FichierIni& ini) const {
    // Emptied first, so that no key outlives its value: without a choice for the sidebar, both
    // keys of "window" disappear. The sections of the free functions are not in this list.
    for (const char* section : {"toolbar", "toolbar_groups", "sidebar", "sidebar_groups", "window"}) ini.vider(section);
    for (const auto& l : listes()) ini.mettre(l.section, l.cle, joindre(this->*l.champ, ","));
    if (!window_sidebar) return;
    ini.mettre("window", "sidebar_visible", drapeau(*window_sidebar));
    ini.mettre("window", "sidebar_chosen", drapeau(true));
}

bool UserPrefs::is_toolbar_item_visible(std::string_view id) const {
    return contient(toolbar_visible, id);
}

bool UserPrefs::is_sidebar_item_visible(std::string_view id) const {
    return contient(sidebar_visible, id);
}

bool UserPrefs::is_sidebar_group_collapsed(std::string_view cle) const {
    return contient(sidebar_group_collapsed, cle);
}

void UserPrefs::toggle_sidebar_group_collapsed(const std::string& cle) {
    // `std::erase` returns how many it removed: zero means that the group was open, so it is now
    // added as collapsed.
    if (std::erase(sidebar_group_collapsed, cle) == 0) sidebar_group_collapsed.push_back(cle);
    retenir();
}

std::vector<EntreeBarre> UserPrefs::get_ordered_toolbar_items(const std::vector<EntreeBarre>& en_plus) const {
    Paniers<EntreeBarre> paniers;
    for (const auto& id : toolbar_order) {
        // The extra entries come first, so one of them replaces a catalogue entry with the same
        // id. An id known to neither is passed over.
        const EntreeBarre* entree = par_id(en_plus, id);
        if (!entree) entree = par_id(entrees_barre(), id);
        if (entree && contient(toolbar_visible, id) && contient(toolbar_group_visible, entree->groupe)) paniers.ajouter(*entree);
    }
    std::vector<EntreeBarre> resultat;
    const auto verser = [&](const std::vector<EntreeBarre>& entrees) {
        resultat.insert(resultat.end(), entrees.begin(), entrees.end());
    };
    // Entries keep the order of `toolbar_order` within their group. Groups that
    // `toolbar_group_order` does not name follow at the end.
    for (const auto& cle : toolbar_group_order) verser(paniers.prendre(cle));
    for (const auto& [cle, entrees] : paniers.reste()) verser(entrees);
    return resultat;
}

std::vector<UserPrefs::GroupeLateral> UserPrefs::get_ordered_sidebar_groups(std::string_view en_tete) const {
    Paniers<EntreeLaterale> paniers;
    for (const auto& id : sidebar_order)
        if (const auto* entree = par_id(entrees_laterales(), id); entree && contient(sidebar_visible, id))
            paniers.ajouter(*entree);

    std::vector<GroupeLateral> resultat;
    const auto verser = [&](const std::string& cle, std::vector<EntreeLaterale> entrees) {
        // The main group goes out with an empty id, which the promotion below relies on.
        resultat.push_back({cle == GROUPE_PRINCIPAL ? "" : cle, libelle_groupe(GROUPES_LATERAUX, cle), std::move(entrees)});
    };
    for (const auto& cle : sidebar_group_order) {
        // Taken out before its visibility is tested: a hidden group left in the baskets would come
        // back with `reste`.
        auto entrees = paniers.prendre(cle);
        if (!entrees.empty() && contient(sidebar_group_visible, cle)) verser(cle, std::move(entrees));
    }
    for (const auto& [cle, entrees] : paniers.reste()) verser(cle, entrees);

    const auto promu =
        std::find_if(resultat.begin(), resultat.end(), [&](const auto& g) { return !en_tete.empty() && g.id == en_tete; });
    if (promu != resultat.end()) {
        // The main group keeps the first place if it has it: from main, A, B, C, promoting C gives
        // main, C, A, B. A group already in place is left alone.
        const auto place = resultat.begin() + (resultat.front().id.empty() ? 1 : 0);
        if (place < promu) std::rotate(place, promu, promu + 1);
    }
    return resultat;
}

std::optional<PrefsColonnes> load_column_prefs(std::string_view login, std::string_view liste) {
    const FichierIni ini = lire();
    const std::string section = section_colonnes(login, liste);
    PrefsColonnes prefs{ini.liste(section, "visible"), ini.liste(section, "order")};
    // Without an order there is nothing usable, even if visible columns are stored; the caller
    // then gets no preferences at all.
    return prefs.ordre.empty() ? std::nullopt : std::optional(std::move(prefs));
}

void save_column_prefs(std::string_view login, std::string_view liste, const PrefsColonnes& prefs) {
    modifier([&](FichierIni& ini) {
        const std::string section = section_colonnes(login, liste);
        ini.mettre(section, "visible", joindre(prefs.visibles, ","));
        ini.mettre(section, "order", joindre(prefs.ordre, ","));
    });
}

PrefsParametres load_parametres_prefs() {
    const FichierIni ini = lire();
    PrefsParametres prefs;
    // A missing key leaves the field unset, while a key with an empty list is a remembered state
    // of its own.
    if (ini.valeur("parametres", "groupes_ouverts")) prefs.groupes_ouverts = ini.liste("parametres", "groupes_ouverts");
    if (const auto onglet = ini.valeur("parametres", "dernier_onglet"); onglet && !onglet->empty())
        prefs.dernier_onglet = *onglet;
    return prefs;
}

void save_parametres_prefs(const PrefsParametres& prefs) {
    modifier([&](FichierIni& ini) {
        // Only the fields that are set are written, so a caller can save one and leave the other
        // as stored.
        if (prefs.groupes_ouverts) ini.mettre("parametres", "groupes_ouverts", joindre(*prefs.groupes_ouverts, ","));
        if (prefs.dernier_onglet) ini.mettre("parametres", "dernier_onglet", *prefs.dernier_onglet);
    });
}

PrefsAssistant load_assistant_prefs() {
    const FichierIni ini = lire();
    const std::string mode = ini.texte("assistant", "mode");
    return {
        .visible = ini.drapeau("assistant", "visible", false),
        .mode = mode == ASSISTANT_FLOTTANT ? ASSISTANT_FLOTTANT : ASSISTANT_ANCRE,
        .x = ini.entier("assistant", "x"),
        .y = ini.entier("assistant", "y"),
        .largeur = ini.entier("assistant", "largeur"),
        .hauteur = ini.entier("assistant", "hauteur"),
        .opacite = std::clamp(ini.entier("assistant", "opacite").value_or(100), ASSISTANT_OPACITE_MIN, ASSISTANT_OPACITE_MAX),
    };
}

void save_assistant_prefs(const PrefsAssistant& prefs) {
    modifier([&](FichierIni& ini) {
        if (prefs.visible) ini.mettre("assistant", "visible", drapeau(*prefs.visible));
        if (prefs.mode) ini.mettre("assistant", "mode", *prefs.mode);
        // Values that are not set are skipped and keep what the file holds.
        for (const auto& [cle, valeur] : {std::pair{"x", prefs.x},
                                          {"y", prefs.y},
                                          {"largeur", prefs.largeur},
                                          {"hauteur", prefs.hauteur},
                                          {"opacite", prefs.opacite}})
            if (valeur) ini.mettre("assistant", cle, std::to_string(*valeur));
    });
}

PrefsPasserelle load_passerelle_prefs() {
    const FichierIni ini = lire();
    PrefsPasserelle prefs{ini.drapeau("passerelle", "demarrage_auto", false), ini.entier("passerelle", "port")};
    // Only 1 to 65535 are ports: a stored 0 or 65536 counts as no port.
    if (prefs.port && (*prefs.port <= 0 || *prefs.port >= 65536)) prefs.port.reset();
    return prefs;
}

void save_passerelle_demarrage_auto(bool demarrage_auto) {
    // Writes this key alone, so a port set in the same section stays.
    modifier([&](FichierIni& ini) { ini.mettre("passerelle", "demarrage_auto", drapeau(demarrage_auto)); });
}

bool load_entete_replie(std::string_view fenetre) {
    return lire().drapeau("entetes_replies", fenetre, false);
}

void save_entete_replie(std::string_view fenetre, bool replie) {
    // The name of the window is itself the key, so each window has its own line in the section.
    modifier([&](FichierIni& ini) { ini.mettre("entetes_replies", fenetre, drapeau(replie)); });
}
