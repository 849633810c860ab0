#pragma once
// A layout of printed documents as a small picture.

#include "impression/modeles_documents.h"

#include <wx/bitmap.h>

class wxWindow;

/// In the colours of a template; `document` is the word for what is printed. `fenetre` tells how sharp its screen is.
wxBitmap miniature(const wxWindow* fenetre, const modeles_documents::MiseEnPage& mise, const wxColour& primaire,
                   const wxColour& accent, const std::string& document);
