/*
 * Lets a user tick who may hold a cash register, then stores the choice. The list keeps its users
 * in the same order as its rows, so a tick turns back into an id through its index, and it
 * remembers the ticks it started with. The dialog fills the list from the assignable users and the
 * current holders, and saves through fiche_changee with the rows it read on opening.
 */
#include "ui/caisse/liste_caissiers.h"

#include "modules/modeles.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_changee.h"
#include "utils/langues.h"

#include <algorithm>

using caissiers::Utilisateur;

ListeCaissiers::ListeCaissiers(wxWindow* parent, std::vector<Utilisateur> proposes, const std::vector<Utilisateur>& tiennent)
    : CheckListBox(parent),
      utilisateurs_(std::move(proposes)) {
    const auto contient = [](const std::vector<Utilisateur>& liste, std::int64_t id) {
        return std::ranges::find(liste, id, &Utilisateur::id) != liste.end();
    };
    // A holder missing from the proposals is added at the end, otherwise his id could not come
    // back from coches(). With proposals 1 and 2 and holders 2 and 5, the rows are 1, 2, 5, and
    // the last two are ticked.
    for (const auto& u : tiennent)
        if (!contient(utilisateurs_, u.id)) utilisateurs_.push_back(u);
    ui::Entrees entrees;
    for (const auto& u : utilisateurs_) entrees.push_back(u.nom == u.login ? u.nom : u.nom + " (" + u.login + ")");
    remplir(entrees);
    for (unsigned i = 0; i < utilisateurs_.size(); ++i) Check(i, contient(tiennent, utilisateurs_[i].id));
    // Taken once the ticks are set, so modifiee() starts out false. Ids come in row order, so
    // ticking a row and unticking it gives an equal vector again.
    depart_ = coches();
}

std::vector<std::int64_t> ListeCaissiers::coches() const {
    std::vector<std::int64_t> ids;
    for (unsigned i = 0; i < utilisateurs_.size(); ++i)
        if (IsChecked(i)) ids.push_back(utilisateurs_[i].id);
    return ids;
}

namespace {

class CaissiersDialog : public ui::Dialog {
public:
    CaissiersDialog(wxWindow* parent, DatabaseWorker& db, const caissiers::Caisse& caisse)
        : Dialog(parent, "Caissiers de la caisse"),
          fiche_(db, CAISSES, {{"id", caisse.id}}) {
        auto* corps = new ui::Panel(this);
        auto* aide = new ui::StaticText(corps,
                                        "Cochez les utilisateurs qui peuvent tenir cette caisse. Le caissier dit qui vend ; les "
                                        "droits restent ceux de l'utilisateur connecté.",
                                        ui::font(9), ui::C::TEXT2);
        aide->Wrap(FromDIP(420));
        auto* liste = new ListeCaissiers(corps, caissiers::affectables(db), caissiers::de_la_caisse(db, caisse.id));
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(aide, 0, wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(liste, 1, wxEXPAND);
        corps->SetSizer(pile);
        static const std::vector<ListeDeLignes> TENUE = {{"Caissiers", UTILISATEURS_CAISSES, "caisse_id"}};
        // Read before the user can touch a tick, and handed back with fiche_ when saving.
        lus_.lire(TENUE, fiche_);
        const auto enregistrer = [this, liste, &db, id = caisse.id] {
            try {
                // The ticks are read only when the callback runs. If an exception leaves this
                // call, EndModal is not reached and the dialog stays open with its ticks.
                fiche_changee::enregistrer(this, lus_, fiche_, [&] { caissiers::affecter(db, id, liste->coches()); });
                EndModal(wxID_OK);
            } catch (const std::exception& e) {
                ui::messageBox(tr("Les caissiers n'ont pas pu être enregistrés :\n\n{e}", {{"e", e.what()}}), "Caissiers",
                               wxOK | wxICON_ERROR, this);
            }
        };
        composer(new ui::Entete(this, "Caissiers", caisse.libelle), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "✓  Enregistrer", {.action = enregistrer, .habit = ui::Habit::PRIMAIRE})});
        ecran::dimensionner(this, FromDIP(wxSize(460, 520)), {380, 320});
        CentreOnParent();
    }

private:
    BaseModel fiche_;
    LignesLues lus_;
};

}  // namespace

bool choisir_caissiers(wxWindow* parent, DatabaseWorker& db, const caissiers::Caisse& caisse) {
    return CaissiersDialog(parent, db, caisse).ShowModal() == wxID_OK;
}
