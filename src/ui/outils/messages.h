#pragma once
// Short words to the user: a box that asks or tells, and a line in the status bar.

#include <wx/defs.h>
#include <string_view>

class wxWindow;

namespace ui {

/// A modal box. `style` holds its buttons (wxOK, wxOK | wxCANCEL, wxYES_NO …), wxNO_DEFAULT, and an icon
/// (wxICON_INFORMATION, wxICON_QUESTION, wxICON_WARNING, wxICON_ERROR). Gives wxOK, wxCANCEL, wxYES or wxNO; Escape
/// is the most careful answer. Fixed texts are translated; composed ones have gone through `tr`.
int messageBox(std::string_view message, std::string_view titre, long style = wxOK | wxICON_INFORMATION,
               wxWindow* parent = nullptr);

/// "Supprimer « label » ?", with No as the default. True for Yes.
bool confirm_delete(wxWindow* parent, std::string_view libelle);

/// Writes a result into the status bar of the window that holds `parent`, when it has one.
void flash_status(wxWindow* parent, std::string_view message, bool ok = true);

}  // namespace ui
