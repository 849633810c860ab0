#pragma once
// What happens between an open connection and a window on it, at the start of both products and when the main window
// changes base:
//
//     ouverture::mettre_a_niveau(*db);
//     if (!ouverture::connecter_utilisateur(parent, *db)) return;
//     ouverture::rejoindre(*db);

#include "db/database_worker.h"

class wxWindow;

namespace ouverture {

/// The schema, the administrator's account, the rights and the default till are brought up to date. Never fails: what
/// went wrong is shown, and the next start tries again.
void mettre_a_niveau(DatabaseWorker& db);

/// Asks who is there and opens his rights session. False when he gives up: the session of before is untouched.
bool connecter_utilisateur(wxWindow* parent, DatabaseWorker& db);

/// The station is seen by the others, dead locks and orders are cleared, and the languages of the base and of the user
/// apply. True when the language of the interface changed. Never fails.
bool rejoindre(DatabaseWorker& db);

/// The reverse: the gateway stops, locks and orders end, the presence goes. Never fails, whatever the network does.
void quitter(DatabaseWorker& db);

}  // namespace ouverture
