/*
 * Lets the user reorder and hide groups of entries, and hands the result to a callback. Each group
 * is a panel holding its rows; the order lives in vectors of window pointers, and after each
 * change empiler stacks the windows again to match. The first groups are made at once and the
 * others wait in restent_ until the window is idle. Whatever reads or changes the whole order
 * calls completer first, so that waiting groups are not left out.
 */
#include "ui/outils/ordre_dialog.h"

#include "base/textes.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"

#include <algorithm>
#include <utility>

using ui::C, ui::ECART, ui::MARGE;

namespace {

// Enough rows to fill the window at first; whole groups are made until this count is reached.
constexpr std::size_t RANGEES_VISIBLES = 13;

template <typename T>
void deplacer(std::vector<T*>& suite, T* element, int pas) {
    // Moves by swapping with the neighbour; at either end nothing happens. The element must be in
    // the vector, as its absence is not checked.
    const auto place = std::find(suite.begin(), suite.end(), element) - suite.begin();
    if (place + pas >= 0 && place + pas < std::ssize(suite)) std::swap(suite[place], suite[place + pas]);
}

/// Sets the windows one under the other in this order, for the eye and for the Tab key.
template <typename T>
void empiler(wxWindow* parent, const std::vector<T*>& suite) {
    if (!parent->GetSizer()) parent->SetSizer(new wxBoxSizer(wxVERTICAL));
    wxSizer* pile = parent->GetSizer();
    // Clear takes the windows out of the sizer without destroying them, so the same ones can be
    // added again in the new order.
    pile->Clear();
    wxWindow* avant = nullptr;
    for (T* element : suite) {
        pile->Add(element, 0, wxEXPAND);
        // The Tab key follows the order among siblings and not the sizer, so it has to be changed
        // as well.
        if (avant) element->MoveAfterInTabOrder(avant);
        avant = element;
    }
}

// The id must belong to an element of the vector: there is no answer for an unknown one.
template <typename T>
T* par_id(const std::vector<T*>& suite, const std::string& id) {
    return *std::find_if(suite.begin(), suite.end(), [&](const T* element) { return element->id == id; });
}

}  // namespace

/// A tick box with its label and the buttons that move it.
class OrdreDialog::Rangee : public ui::Panel {
public:
    Rangee(wxWindow* parent, const std::string& id_, const std::string& libelle, bool visible, bool titre, int retrait,
           std::function<void(Rangee*, int pas)> bouger)
        : ui::Panel(parent),
          id(id_),
          coche(new ui::CheckBox(this, libelle, visible)) {
        SetBackgroundColour(titre ? C::BG : C::SURFACE);
        if (titre) coche->SetFont(ui::bold(9));
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(coche, 1, wxALIGN_CENTRE_VERTICAL | wxLEFT, FromDIP(retrait));
        // The buttons differ only by the step they pass, -1 up or 1 down; what is moved, the row
        // or its whole group, is up to the callback.
        for (const auto& [libelle_, icone, pas] : {std::tuple{"Monter", "up", -1}, {"Descendre", "down", 1}})
            rangee->Add(new ui::Button(
                            this, libelle_,
                            {.action = [this, bouger, pas] { bouger(this, pas); }, .habit = ui::Habit::DISCRET, .icone = icone}),
                        0, wxALIGN_CENTRE_VERTICAL);
        rangee->AddSpacer(FromDIP(ECART));
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(rangee, 1, wxEXPAND);
        pile->Add(new ui::Divider(this), 0, wxEXPAND);
        SetSizer(pile);
    }

    const std::string id;
    ui::CheckBox* const coche;
};

class OrdreDialog::Groupe : public ui::Panel {
public:
    Groupe(wxWindow* parent, const GroupeOrdre& groupe, std::function<void(Groupe*, int pas)> bouger)
        : ui::Panel(parent),
          id(groupe.id) {
        // The buttons of the heading move the group as a whole, so its callback drops the row and
        // passes the group. A group without a label has no heading, and so can be neither moved
        // nor hidden as one.
        if (!groupe.libelle.empty())
            tete = new Rangee(this, groupe.id, majuscules(tr_libelle(groupe.libelle)), groupe.visible, true, ECART,
                              [this, bouger](Rangee*, int pas) { bouger(this, pas); });
        const int retrait = tete ? 2 * MARGE : MARGE;  // a box below the name of its group
        for (const auto& entree : groupe.entrees)
            rangees.push_back(
                new Rangee(this, entree.id, entree.libelle, entree.visible, false, retrait, [this](Rangee* rangee, int pas) {
                    // The swap stays within rangees, so an entry cannot leave its group.
                    deplacer(rangees, rangee, pas);
                    disposer();
                    Layout();
                }));
        if (tete) tete->coche->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { griser(); });
        disposer();
    }

    void disposer() {
        // The heading goes first in a copy only: it is never part of rangees, so no entry can move
        // above it.
        auto suite = rangees;
        if (tete) suite.insert(suite.begin(), tete);
        empiler(this, suite);
        griser();
    }
    /// A hidden group hides its entries; they keep their ticks for when it comes back.
    void griser() {
        for (Rangee* rangee : rangees) rangee->coche->Enable(!tete || tete->coche->GetValue());
    }

    const std::string id;
    Rangee* tete = nullptr;
    std::vector<Rangee*> rangees;  // in order
};

OrdreDialog::OrdreDialog(wxWindow* parent, std::string_view titre, const Ordre& ordre, Ordre defaut,
                         std::function<bool(const Ordre&)> appliquer)
    : Dialog(parent, titre),
      defaut_(std::move(defaut)) {
    aide_ = "ecran-principal";
    auto* corps = new ui::Panel(this);
    auto* commandes = new wxBoxSizer(wxHORIZONTAL);
    const auto commande = [&](const char* libelle, ui::Action action) {
        commandes->Add(new ui::Button(corps, libelle, {.action = std::move(action), .habit = ui::Habit::DISCRET}), 0, wxRIGHT,
                       FromDIP(ECART));
    };
    commande("✔ Tout cocher", [this] { cocher_tout(true); });
    commande("☐ Tout décocher", [this] { cocher_tout(false); });
    commande("↺ Réinitialiser", [this] { disposer(defaut_); });

    zone_ = new ecran::ZoneDefilante(corps);
    zone_->SetBackgroundColour(C::SURFACE);
    // The window shows its first rows at once, and makes those below them while it is looked at, a group at a time.
    std::size_t rangees = 0;
    // The heading counts as one row. With groups of five entries the count goes 6, 12, 18, so
    // three groups are made at once.
    auto suivant = ordre.begin();
    for (; suivant != ordre.end() && rangees < RANGEES_VISIBLES; ++suivant) {
        ajouter(*suivant);
        rangees += suivant->entrees.size() + 1;
    }
    restent_.assign(suivant, ordre.end());
    empiler(zone_, groupes_);
    // Makes one group each time the program is idle, and asks for more idle events while some are
    // left, since otherwise the next would wait for the user to do something.
    Bind(wxEVT_IDLE, [this](wxIdleEvent& e) {
        completer(1);
        e.RequestMore(!restent_.empty());
        e.Skip();
    });

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(commandes, 0, wxBOTTOM, FromDIP(ECART));
    pile->Add(zone_, 1, wxEXPAND);
    pile->Add(new ui::StaticText(corps, "▲ ▼  Réordonner   ·   ✔  Afficher   ·   ☐  Masquer", ui::font(8), C::TEXT2), 0, wxTOP,
              FromDIP(ECART));
    corps->SetSizer(pile);

    composer(new ui::Entete(this, titre), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), new ui::Button(this, "Appliquer",
                                                                                   {.action =
                                                                                        [this, appliquer = std::move(appliquer)] {
                                                                                            // The window closes only if the callback accepts;
                                                                                            // otherwise it stays open with the choices as they
                                                                                            // are. The parameter ordre hides the method of that
                                                                                            // name, hence this->.
                                                                                            if (appliquer(this->ordre()))
                                                                                                EndModal(wxID_OK);
                                                                                        },
                                                                                    .habit = ui::Habit::PRIMAIRE})});
    ecran::dimensionner(this, {580, 600}, {420, 360});
    zone_->SetFocus();
}

void OrdreDialog::ajouter(const GroupeOrdre& groupe) {
    groupes_.push_back(new Groupe(zone_, groupe, [this](Groupe* bouge, int pas) {
        // Comes before the swap: a group still waiting has no window, and the last one made would
        // have no neighbour below to change places with.
        completer();
        deplacer(groupes_, bouge, pas);
        empiler(zone_, groupes_);
        zone_->Layout();
    }));
}

void OrdreDialog::completer(std::size_t groupes) {
    if (restent_.empty()) return;
    // The count is cut to what is left, so asking for too many is harmless. ajouter adds to
    // groupes_ and leaves restent_ alone, which keeps fin valid until the erase.
    const auto fin = restent_.begin() + static_cast<std::ptrdiff_t>(std::min(groupes, restent_.size()));
    std::for_each(restent_.begin(), fin, [this](const GroupeOrdre& groupe) { ajouter(groupe); });
    restent_.erase(restent_.begin(), fin);
    empiler(zone_, groupes_);
    // Tells the scrolled zone its new full height, without which the added rows could not be
    // reached.
    zone_->FitInside();
    zone_->Layout();
}

Ordre OrdreDialog::ordre() {
    completer();
    Ordre ordre;
    for (const Groupe* groupe : groupes_) {
        // A group without a heading always counts as visible. Entries report their own tick even
        // when their group is hidden, so that choice is not lost; labels are left empty, as only
        // ids and ticks come back.
        ordre.push_back({.id = groupe->id, .visible = !groupe->tete || groupe->tete->coche->GetValue()});
        for (const Rangee* rangee : groupe->rangees) ordre.back().entrees.push_back({rangee->id, "", rangee->coche->GetValue()});
    }
    return ordre;
}

void OrdreDialog::cocher_tout(bool cochees) {
    completer();
    for (Groupe* groupe : groupes_) {
        if (groupe->tete) groupe->tete->coche->SetValue(cochees);
        for (Rangee* rangee : groupe->rangees) rangee->coche->SetValue(cochees);
        // Called directly, so that the entries follow the new state of the heading.
        groupe->griser();
    }
}

// Applies an order to the existing windows without making any anew. It must name the same groups
// and entries as the window holds: each id is looked up among them, and one left out would drop
// from the lists.
void OrdreDialog::disposer(const Ordre& ordre) {
    completer();
    std::vector<Groupe*> groupes;
    for (const auto& voulu : ordre) {
        Groupe* groupe = par_id(groupes_, voulu.id);
        if (groupe->tete) groupe->tete->coche->SetValue(voulu.visible);
        // Built apart, since par_id still searches the old list for the entries that follow.
        std::vector<Rangee*> rangees;
        for (const auto& entree : voulu.entrees) {
            rangees.push_back(par_id(groupe->rangees, entree.id));
            rangees.back()->coche->SetValue(entree.visible);
        }
        groupe->rangees = std::move(rangees);
        // After the ticks are set, as it also greys the entries according to the heading.
        groupe->disposer();
        groupe->Layout();
        groupes.push_back(groupe);
    }
    // Replaced only once every group has been found in the old list.
    groupes_ = std::move(groupes);
    empiler(zone_, groupes_);
    zone_->Layout();
}
