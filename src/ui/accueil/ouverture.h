#pragma once
// What happens between an open connection and a window on it, at the start of both products and when the main window
// changes base:
//
//     ouverture::mettre_a_niveau(*db);
//     const auto utilisateur = ouverture::identifier(parent, *db);
//     if (!utilisateur) return;
//     BaseRejointe base = ouverture::rejoindre(std::move(db), *utilisateur);

#include "db/database_worker.h"

class wxWindow;

struct QuitterBase {
    void operator()(DatabaseWorker* db) const;
};
/// A base on which this station works, with its user logged in. However it ends (closed, replaced, or an error on the
/// way to a window), the station first gives back its locks and its presence, and then the connection closes.
using BaseRejointe = std::unique_ptr<DatabaseWorker, QuitterBase>;

namespace ouverture {

/// The schema, the administrator's account, the rights and the default till are brought up to date. What went wrong is shown,
/// and the next start tries again. Throws an ErreurMetier when nobody should work on the base.
void mettre_a_niveau(DatabaseWorker& db);

/// Asks who is there, and gives his row of `utilisateurs`; nothing when he gives up. Whoever was logged in still is.
std::optional<Row> identifier(wxWindow* parent, DatabaseWorker& db);

/// Opens the rights session of this user, shows the station to the others, and applies the languages of the base and of
/// the user, to open windows too. Never fails.
BaseRejointe rejoindre(std::unique_ptr<DatabaseWorker> db, const Row& utilisateur);
/// Another user takes over on the same base.
void changer_utilisateur(DatabaseWorker& db, const Row& utilisateur);

}  // namespace ouverture
