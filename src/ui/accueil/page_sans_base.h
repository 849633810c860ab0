#pragma once
// What stands in the place of the tabs while no base is open: the last one first, for who closed it or whose server was off.

#include "ui/outils/widgets.h"

class PageSansBase : public ui::Panel {
public:
    using Ouvrir = std::function<void(std::string_view)>;

    /// `ouvrir` runs a command of the main window.
    PageSansBase(wxWindow* parent, Ouvrir ouvrir);

private:
    void composer();

    const Ouvrir ouvrir_;
    ui::Panel* voies_;
};
