#pragma once
// The station's preferences, `config/user.ini`. Several features keep sections there; every writer reads the
// file again and replaces it in one step, so none undoes another.

#include "config/catalogue_navigation.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class FichierIni;

/// What the main window shows: toolbar, sidebar, and whether the sidebar is open. Created once at start-up.
class UserPrefs {
public:
    using Liste = std::vector<std::string>;

    /// Never fails: an unreadable file, or a folder that takes none, leaves the defaults for this run.
    UserPrefs();

    Liste toolbar_visible, toolbar_order;
    Liste toolbar_group_order, toolbar_group_visible;
    Liste sidebar_visible, sidebar_order;
    Liste sidebar_group_order, sidebar_group_visible, sidebar_group_collapsed;
    std::optional<bool> window_sidebar;  // as the user left it; absent until he opens or closes it

    void load();
    /// Throws when the file cannot be written; the fields keep their values.
    void save();
    /// The same for what is changed in passing: when the station can't keep it, it holds until the program ends.
    void retenir();

    bool is_toolbar_item_visible(std::string_view id) const;
    bool is_sidebar_item_visible(std::string_view id) const;
    bool is_sidebar_group_collapsed(std::string_view cle) const;
    void toggle_sidebar_group_collapsed(const std::string& cle);

    using EntreeBarre = catalogue_navigation::EntreeBarre;
    using EntreeLaterale = catalogue_navigation::EntreeLaterale;
    struct GroupeLateral {
        std::string id;  // empty for the group of the dashboard
        std::string libelle;
        std::vector<EntreeLaterale> entrees;
    };
    /// The toolbar's entries to show, in order; `en_plus` are entries made at run time (document types).
    std::vector<EntreeBarre> get_ordered_toolbar_items(const std::vector<EntreeBarre>& en_plus = {}) const;
    /// The sidebar's groups to show, in order; `en_tete` names one to bring up right after the dashboard.
    std::vector<GroupeLateral> get_ordered_sidebar_groups(std::string_view en_tete = {}) const;

private:
    void ecrire(FichierIni& ini) const;
};

// Other sections, read and written at each call ---------------------------------------------------------------

struct PrefsColonnes {
    std::vector<std::string> visibles;  // French labels, in display order
    std::vector<std::string> ordre;     // all columns
};
/// The columns a user chose for a list; nothing when he never did.
std::optional<PrefsColonnes> load_column_prefs(std::string_view login, std::string_view liste);
void save_column_prefs(std::string_view login, std::string_view liste, const PrefsColonnes& prefs);

struct PrefsParametres {
    std::optional<std::vector<std::string>> groupes_ouverts;
    std::optional<std::string> dernier_onglet;
};
PrefsParametres load_parametres_prefs();
/// Writes what is given, leaves the rest as stored.
void save_parametres_prefs(const PrefsParametres& prefs);

inline constexpr const char* ASSISTANT_ANCRE = "ancre";
inline constexpr const char* ASSISTANT_FLOTTANT = "flottant";
inline constexpr int ASSISTANT_OPACITE_MIN = 30;
inline constexpr int ASSISTANT_OPACITE_MAX = 100;

struct PrefsAssistant {
    std::optional<bool> visible;
    std::optional<std::string> mode;
    std::optional<int> x, y, largeur, hauteur;
    std::optional<int> opacite;
};
/// `visible`, `mode` and `opacite` always hold a value.
PrefsAssistant load_assistant_prefs();
void save_assistant_prefs(const PrefsAssistant& prefs);

struct PrefsPasserelle {
    bool demarrage_auto = false;
    std::optional<int> port;  // absent: the gateway's default
};
PrefsPasserelle load_passerelle_prefs();
void save_passerelle_demarrage_auto(bool demarrage_auto);

/// Whether the folding header of a window was left folded.
bool load_entete_replie(std::string_view fenetre);
void save_entete_replie(std::string_view fenetre, bool replie);

/// For features with a section of their own (`courriel`, `ticket`, `sauvegarde` …), through FichierIni.
std::filesystem::path fichier_preferences();
