#pragma once
// Which screens the user at work may open, by their identifiers in the sidebar, the toolbar and the menus.

#include <set>
#include <string>
#include <string_view>
#include <vector>

/// The tabs of the parameters window, as resources. One that he may list is enough to open it.
extern const std::vector<std::string_view> PARAMETRES_TAB_RESOURCES;

/// May he open this screen, or use this shortcut to create something? `doc_type_panel_ids` names the screens of the
/// types of documents. A screen that nobody declared is for administrators.
bool peut_naviguer(std::string_view panel_id, const std::set<std::string>& doc_type_panel_ids = {});
bool peut_ouvrir_parametres();
