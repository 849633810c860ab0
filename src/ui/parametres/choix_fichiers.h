#pragma once
// The fields of settings that name a file or a folder, with what helps to choose it.

#include "ui/parametres/saisies.h"

/// The logo: its path, a button to choose it, and the picture itself.
void poser_logo(MiseEnPage& page, Saisies& saisies);
