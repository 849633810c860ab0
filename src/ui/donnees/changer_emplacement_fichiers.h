#pragma once
// The company's files follow the folder that its settings name.

#include <string>

class DatabaseWorker;
class wxWindow;

/// To be called before a record whose `repertoire_fichiers` was changed is saved: asks, moves the files and writes that
/// setting. False when the user gave up or it failed, after a message: the old folder is still the one.
bool changer_emplacement_fichiers(wxWindow* parent, DatabaseWorker& db, const std::string& repertoire);
