#pragma once
// The window where a user ticks what he wants to see and puts it in order: the columns of a list, the buttons of the
// toolbar, the entries of the sidebar. It keeps nothing itself: `appliquer` receives the choice and stores it.

#include "ui/outils/widgets.h"

#include <cstdint>

struct EntreeOrdre {
    std::string id;
    std::string libelle;
    bool visible = true;
};
/// Entries that stay together. A group without label has no row of its own.
struct GroupeOrdre {
    std::string id = {};
    std::string libelle = {};
    bool visible = true;
    std::vector<EntreeOrdre> entrees;
};
using Ordre = std::vector<GroupeOrdre>;

class OrdreDialog : public ui::Dialog {
public:
    /// `defaut` holds the same groups and entries as `ordre`. The window stays open while `appliquer` gives false.
    OrdreDialog(wxWindow* parent, std::string_view titre, const Ordre& ordre, Ordre defaut,
                std::function<bool(const Ordre&)> appliquer);

    Ordre ordre();

private:
    class Rangee;
    class Groupe;

    void ajouter(const GroupeOrdre& groupe);
    /// Makes the groups that are still to come, or so many of them.
    void completer(std::size_t groupes = SIZE_MAX);
    void disposer(const Ordre& ordre);
    void cocher_tout(bool cochees);

    wxScrolledWindow* zone_;
    std::vector<Groupe*> groupes_;  // in order
    Ordre restent_;
    const Ordre defaut_;
};
