#pragma once
// "Autoriser la vente en stock négatif" is what new articles and families begin with. Those that exist follow where the user says
// so.

class DatabaseWorker;
class wxWindow;

/// As the company's settings are stored.
bool vente_negative_permise(DatabaseWorker& db);
/// Asks once the settings are saved, when they said otherwise before.
void suivre_vente_negative(wxWindow* parent, DatabaseWorker& db, bool avant);
