#pragma once

#include <filesystem>

class wxWindow;

/// Opens what is kept with a record in the program that the system has for it; says why it can't. Never a program itself:
/// somebody else may have typed its path.
void ouvrir_document(wxWindow* parent, const std::filesystem::path& fichier);
