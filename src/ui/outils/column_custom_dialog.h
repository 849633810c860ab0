#pragma once
// Choosing the columns of a list: the menu of its headings, and the window that it opens. Columns are named by their
// French titles.

#include <wx/gdicmn.h>
#include <functional>
#include <string>
#include <vector>

class wxWindow;

using Titres = std::vector<std::string>;

/// `titres` are all columns as the code declares them, `ordre` as they stand now. A validated choice goes to
/// `on_apply`: the columns to show, and all of them, in order.
void open_column_customizer(wxWindow* parent, const std::string& titre, const Titres& titres, const Titres& visibles,
                            const Titres& ordre,
                            const std::function<void(const Titres& visibles, const Titres& ordre)>& on_apply);

void popup_column_menu(wxWindow* liste, const wxPoint& position, std::function<void()> on_customize,
                       std::function<void()> on_reset);
