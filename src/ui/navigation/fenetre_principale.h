#pragma once
// What screens and commands may ask of the main window, which is made of all of them (`ui/accueil/main_frame.h`).

#include "ui/outils/capacites.h"
#include "ui/outils/fenetres.h"

#include <functional>
#include <vector>

class DatabaseWorker;
class HoteAssistant;
struct Connexion;

class FenetrePrincipale : public ui::Frame, public Navigable {
public:
    /// Null while no base is open.
    virtual DatabaseWorker* db() const = 0;
    virtual HoteAssistant& assistant() const = 0;
    /// The screen in front; null while no tab is open.
    virtual wxWindow* ecran() const = 0;
    /// After something was written: these screens, if they are open, and the one in front read their data again.
    virtual void relire(const std::vector<std::string_view>& ecrans) = 0;
    /// A short message in the status bar, after an action.
    virtual void flash(std::string_view message, bool ok = true) = 0;
    /// Menus, sidebar, toolbar and tabs follow the optional modules and the rights: after either changed.
    virtual void refresh_modules() = 0;

    /// Leaves the open base while `remplacer` puts another in its place, and `rouvrir_base` opens one: see
    /// `ui/accueil/changement_base.h`.
    virtual bool remplacer_base(const std::function<void()>& remplacer) = 0;
    virtual void rouvrir_base(const Connexion& connexion) = 0;

protected:
    using Frame::Frame;
};
