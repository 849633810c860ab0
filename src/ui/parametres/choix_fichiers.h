#pragma once
// The fields of settings that name a file or a folder, with what helps to choose it.

#include "ui/parametres/saisies.h"

/// The logo: its path, a button to choose it, and the picture itself.
void poser_logo(MiseEnPage& page, Saisies& saisies);

/// The folder of the company's files, with a button to choose it.
void poser_dossier_fichiers(MiseEnPage& page, Saisies& saisies);
/// Moves the files when another folder was typed. False, with the old one back in its field, when they stay.
bool suivre_dossier_fichiers(wxWindow* parent, DatabaseWorker& db, Saisies& saisies);
