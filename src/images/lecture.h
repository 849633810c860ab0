#pragma once
// Pictures of any format that the program takes, as the toolkit draws them. For screens; what needs no window is in `photos.h`.

#include <wx/image.h>
#include <string_view>

namespace photos {

/// The picture, upright, with its transparency as alpha. Invalid when it can't be read or has too many pixels. With
/// `cote_utile`, a large JPEG is read at a fraction of its size that still has this longest side.
wxImage lire(std::string_view contenu, int cote_utile = 0);

/// The same no larger than `cote_max`; a smaller one stays as it is.
wxImage reduire(const wxImage& image, int cote_max);

}  // namespace photos
