#pragma once
// Which screens the user at work may open, by their identifiers in the sidebar, the toolbar and the menus.

#include "config/catalogue_navigation.h"

#include <set>

/// May he open this screen, or use this shortcut to create something? `doc_type_panel_ids` names the screens of the
/// types of documents. A screen that nobody declared is for administrators.
bool peut_naviguer(std::string_view panel_id, const std::set<std::string>& doc_type_panel_ids = {});
/// What a row of the window asks for; without a right, administrators alone.
bool peut_ouvrir(const std::optional<catalogue_navigation::Droit>& droit);
/// One tab that he may open is enough.
bool peut_ouvrir_parametres();
