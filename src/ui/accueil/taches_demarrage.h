#pragma once
// What the main window tells its user once it is open: files that are missing, a company to set up, lots that expire, a newer
// version. Nothing here delays or prevents the work.

class MainFrame;

namespace taches_demarrage {

/// Runs them all, shortly after the window has appeared.
void programmer(MainFrame& fenetre);
/// The first of them alone, for a window without a base.
void verifier_installation(MainFrame& fenetre);

}  // namespace taches_demarrage
