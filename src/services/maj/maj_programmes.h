#pragma once
// The programs of this folder, and the next version in their place.
//
// A package is an `.tar.xz` with all programs of the suite. Those that the folder has are replaced together, since one that
// stayed behind could not work on a base that another one brought up to date. Before that, each new one has opened a company of
// its own on this computer: what doesn't start here is not installed.
//
// The former programs stay beside the new ones, as `NAME.ancien`, until these have worked for a week. Till then one goes back to
// them by a button; and by itself, when the new version dies each time that it starts.

#include "config/programme.h"
#include "services/maj/maj_service.h"

namespace maj {

/// The executable that updates replace; none in a development run.
std::optional<Chemin> executable();
/// Where its next version is downloaded: beside it, or among the user's files when he may not write there.
Chemin chemin_nouveau(const Chemin& exe);
/// Where its previous version waits.
Chemin chemin_ancien(const Chemin& exe);

/// Why no update can be installed here, ready to show; empty when one can.
std::string motif_non_installable(const std::optional<Chemin>& exe = executable());

/// Whether this version, or a newer one, already waits there for the next start: another program of the folder has brought it, or
/// this one.
bool est_en_place(const MiseAJour& maj, const Chemin& exe);

/// Puts what a package holds in the place of `exe` and of the other programs beside it, and gives the path of the version set
/// aside. Throws MajInvalide or MajImpossible with all old ones still in their places.
Chemin installer(const Chemin& paquet, const MiseAJour& maj, const Chemin& exe);

/// The same where only an administrator may write: Windows asks for his word, and runs this program once more as him. It believes
/// the signature of the publisher alone.
constexpr const char *INSTALLER = "--installer", *REVENIR = "--revenir";
/// That run, whole: its exit code. Nothing when the arguments ask for none.
std::optional<int> en_administrateur(const std::vector<std::string>& arguments);

/// Whether a newer version has come into the place of this program since it started: it only has to start again.
bool attend_relance(const std::optional<Chemin>& exe = executable());

/// The version that one can go back to.
std::optional<programme::Programme> precedente(const std::optional<Chemin>& exe = executable());
/// Goes back to it, with all programs of the folder. It runs from the next start. Throws MajImpossible.
void revenir(const Chemin& exe);

// A new version on trial ------------------------------------------------------------------------------------------

/// As this program starts: true when its version has died at each of the last starts, and another has to take over.
bool echoue_toujours(const std::optional<Chemin>& exe = executable());
/// It waits for its user, who may switch the computer off: until `reprendre`, no end of it counts.
void attendre();
void reprendre();
/// This program has opened its window, or ended in good order.
void a_demarre();
/// On the way back: the version that was given up.
void abandonner(std::string_view version);
std::string abandonnee();
/// The same, the first time that one asks after the way back.
std::string abandonnee_a_dire();

/// Removes what earlier updates left and nobody needs any more. Called once, at the start; never fails.
void nettoyer(const std::optional<Chemin>& exe = executable());

}  // namespace maj
