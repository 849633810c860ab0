#pragma once
// GIF pictures. The reader of the toolkit writes beyond its memory when a file is damaged; this one stays within what the file
// and its picture hold.

#include <wx/image.h>
#include <string_view>

namespace gif {

bool est_gif(std::string_view contenu);
/// The first picture; an invalid one when it is damaged.
wxImage lire(std::string_view contenu);
/// Whether more than one follow each other.
bool est_animee(std::string_view contenu);

}  // namespace gif
