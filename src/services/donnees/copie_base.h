#pragma once
// The one way to copy a base while people work on it, and to put a copy back. What takes a name is whole, checked and on the
// disk: a copy that fails leaves nothing, and leaves the older one of that name. Everything is refused by an ErreurMetier,
// ready to show, and takes as long as its work.

#include "db/configuration.h"
#include "services/donnees/identite_base.h"

#include <functional>
#include <stop_token>

namespace copie_base {

/// The file of an SQLite base, or of one that Firebird keeps on this station; empty for a server's.
std::filesystem::path fichier(const Connexion& base);
/// Whether a path leads to the base itself, whatever its spelling.
bool est_la_base(const Connexion& base, const std::filesystem::path& chemin);

/// The same for the name of a Firebird base, as the user gives it: on a server, its alias or its path there.
bool est_la_base(DatabaseWorker& db, const std::string& nom);
/// Whether an SQLite file is one that a company works on: those keep a journal of their own, backups don't.
bool est_au_travail(const std::filesystem::path& fichier);
/// Throws when a Firebird base of this name would take the place of a file that is none.
void exiger_place_firebird(const Connexion& base, const std::string& nom);

/// "base.db.3f2a91c0.partiel": where a copy is written until it is whole, under a name that no other program takes.
std::filesystem::path provisoire(const std::filesystem::path& copie);

/// Why a base can't be copied from here; empty when it can. `base` is null when none is open.
std::string motif_refus(const DatabaseWorker* base);

/// Whether the user at work may take all that the company knows away with him: looking at its backups isn't enough.
bool peut_copier();
/// Saves the whole base to a file: SQLite as a base of the same kind, Firebird as a `.fbk`. A request to stop is a refusal. Who
/// copies it needs the right to, and so does who restores it.
void copier(const Connexion& base, const std::filesystem::path& vers, const std::stop_token& arret = {});

/// The same before the program itself changes the base, while nobody has logged in.
void copier_avant_mise_a_niveau(const Connexion& base, const std::filesystem::path& vers);

/// Whose data the copy holds. Throws unless it is another file than the base, and the whole base of a company, of a version
/// known here: a Firebird backup is restored beside the base to be looked at.
identite_base::Identite examiner(const Connexion& base, const std::filesystem::path& copie);
/// For who is about to restore: throws while another program has an SQLite base open. A till would go on selling in a session, or
/// in a company, that is no longer there. A Firebird server refuses by itself.
void exiger_seul(const Connexion& base);
/// Puts a copy in the place of what the base holds; what fails changes nothing. Who else works on an SQLite base then sees the
/// restored data, a Firebird one has to be in nobody's hands. Numbers go on as below.
void restaurer(const Connexion& base, const std::filesystem::path& copie);
/// For who restores in his own way: a company that comes back as it was goes on after the numbers that it has given since.
void garder_les_numeros(const Connexion& base, const std::function<void()>& restaurer);
/// Makes a base of a copy, under a name that is free. Nobody has rights there yet.
void installer(const std::filesystem::path& copie, const Connexion& base);
/// The same as `restaurer` for a copy that `copier` has just made of a base of any age, or of none of ours.
void remettre(const Connexion& base, const std::filesystem::path& copie);

}  // namespace copie_base
