// The tab of the point of sale: what its sales become, and who holds the registers.

#include "base/textes.h"
#include "impression/imprimante_tickets.h"
#include "modules/modeles.h"
#include "services/caisse/reglages_pos.h"
#include "services/societe/modules_optionnels.h"
#include "ui/caisse/imprimante_tickets_dialog.h"
#include "ui/caisse/liste_caissiers.h"
#include "ui/navigation/ecrans.h"
#include "ui/parametres/bloc_pos.h"
#include "ui/parametres/onglet_reglages.h"
#include "utils/langues.h"

namespace {

// Mixes two ways of saving. The fields of `BlocPos` go into `saisies_` and wait for the window's
// button, while the ticket printer and the cashiers have dialogs of their own, after which only
// the display is refreshed here. `rempli()` rebuilds the list of registers from the base, and the
// row numbers of that list are indexes into `caisses_`.
class PointDeVentePanel : public OngletReglages {
public:
    PointDeVentePanel(wxWindow* parent, DatabaseWorker& db) : OngletReglages(parent, db, "param_options") {
        MiseEnPage tout = page();
        ferme_ = new ui::StaticText(zone(),
                                    "Le module Point de vente est fermé (onglet Options) : ces réglages s'appliqueront à son "
                                    "ouverture.",
                                    ui::font(9), ui::C::WARNING_TEXT);
        tout.poser(ferme_);
        tout.section("Ventes et caisse");
        // Its fields join the tab's `saisies_`, so they are saved with it. The block is kept as a
        // member because `rempli()` switches it on or off later.
        bloc_ = std::make_unique<BlocPos>(tout, saisies_);
        tout.section("Imprimante à tickets de ce poste");
        tout.poser(imprimante_ = new ui::StaticText(zone(), "", ui::font(9), ui::C::TEXT2));
        auto* regler = new ui::Button(zone(), "Imprimante à tickets...", [this] {
            if (ImprimanteTicketsDialog(this).ShowModal() == wxID_OK) montrer_imprimante();
        });
        regler->Enable(modifiable_);
        tout.poser(regler);
        // The label has to exist by now: it was created empty and gets its first text here.
        montrer_imprimante();
        tout.section("Caisses et caissiers");
        tout.legende(
            "À l'ouverture du point de vente, le caissier se choisit parmi ceux de la caisse. Un utilisateur qui n'est pas "
            "administrateur n'ouvre que les caisses où il est affecté.",
            {}, 620);
        tout.poser(bouton_ = new ui::Button(zone(), "Caissiers...", [this] { affecter(); }));
        liste_ = new ui::ListCtrl(zone(), wxLC_REPORT | wxLC_SINGLE_SEL);
        liste_->AppendColumn("Caisse", FromDIP(200));
        liste_->AppendColumn("Dépôt", FromDIP(140));
        liste_->AppendColumn("Caissiers", FromDIP(330));
        liste_->SetMinSize(FromDIP(wxSize(-1, 160)));
        liste_->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            e.Skip();
            // 340 is the width of the first two columns, 200 + 140. The third takes the rest but
            // never less than 330: at normal scale, a list 900 wide gives it 560, and one 600 wide
            // gives 330 rather than 260.
            liste_->SetColumnWidth(2, std::max(FromDIP(330), liste_->GetClientSize().x - FromDIP(340)));
        });
        tout.pile()->Add(liste_, 1, wxEXPAND);
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { affecter(); });
        // Both events are needed: losing the selection must switch the button off just as gaining
        // one may switch it on.
        for (const auto& evenement : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
            liste_->Bind(evenement, [this](wxListEvent& e) { activer(), e.Skip(); });
        // Last, because it may only be called once the fields stand, and because `rempli()` uses
        // the notice, the block, the button and the list without testing them.
        finir();
    }

private:
    void rempli() override {
        // Taken from the base, not from the boxes of the Options tab: a module ticked there but
        // not saved still counts as closed.
        const auto ouverts = modules_optionnels::modules_ouverts(db_);
        ferme_->Show(!ouverts.contains(Module::POS));
        bloc_->activer(modifiable_, ouverts.contains(Module::FACTURATION));
        // The id has to be taken before `caisses_` is replaced, since the selected row is an index
        // into the old list. 0 stands for no selection.
        const std::int64_t id = choisie() < 0 ? 0 : caisses_[static_cast<std::size_t>(choisie())].id;
        caisses_ = caissiers::caisses(db_);
        liste_->DeleteAllItems();
        for (long i = 0; i < std::ssize(caisses_); ++i) {
            const auto& caisse = caisses_[static_cast<std::size_t>(i)];
            std::vector<std::string> noms;
            for (const auto& u : caisse.caissiers) noms.push_back(u.nom);
            liste_->InsertItem(i, en_wx(caisse.libelle + " (" + caisse.code + ")"));
            // A depot that is not found is shown by its code, so the cell still tells which one
            // the register names.
            const auto depot = modeles::par_code(db_, DEPOTS, caisse.depot_code);
            liste_->SetItem(i, 1, en_wx(depot ? depot->texte("libelle") : caisse.depot_code));
            liste_->SetItem(i, 2, en_wx(noms.empty() ? tr("(aucun — l'utilisateur connecté seulement)") : joindre(noms, ", ")));
            // The first row is selected by default, and a later match takes over because the list
            // allows one selection only. If the register kept is in row 2, row 0 is selected
            // first, then row 2 replaces it; if it is gone, row 0 stays.
            if (caisse.id == id || i == 0) liste_->SetItemState(i, wxLIST_STATE_SELECTED, wxLIST_STATE_SELECTED);
        }
        activer();
        // The notice may have appeared or vanished above, which moves all that stands below it.
        zone()->Layout();
    }

    void montrer_imprimante() {
        using namespace imprimante_tickets;
        const Reglages r = imprimante_tickets::lire();
        imprimante_->SetLabelText(r.direct ? tr("Impression directe sur {cible} ({n} caractères par ligne).",
                                                {{"cible", cible(r)}, {"n", r.papier.colonnes}})
                                           : tr("Aperçu PDF, puis l'imprimante du système."));
    }

    // Checks the mode and customer as they stand in the fields, before they are written. An empty
    // reason lets the save go on.
    bool confirmer() override {
        const std::string motif = reglages_pos::motif(db_, saisies_.valeur("pos_mode_facturation").texte(),
                                                      saisies_.valeur("pos_client_comptoir_code").texte());
        if (!motif.empty()) ui::messageBox(motif, "Point de vente", wxOK | wxICON_WARNING, this);
        return motif.empty();
    }

    // -1 when no row is selected, which callers must test before using it as an index. It fits
    // `caisses_` as long as the rows are inserted in its order and the list is not sorted.
    long choisie() const { return liste_->GetNextItem(-1, wxLIST_NEXT_ALL, wxLIST_STATE_SELECTED); }
    void activer() { bouton_->Enable(caissiers::peut_affecter() && choisie() >= 0); }
    void affecter() {
        const long i = choisie();
        // A double click on a row comes here without going through the button, so the right is
        // tested again. The list is read anew only when the dialog reports a change.
        if (i >= 0 && caissiers::peut_affecter() && choisir_caissiers(this, db_, caisses_[static_cast<std::size_t>(i)])) rempli();
    }

    ui::StaticText *ferme_, *imprimante_;
    std::unique_ptr<BlocPos> bloc_;
    ui::Button* bouton_;
    ui::ListCtrl* liste_;
    std::vector<caissiers::Caisse> caisses_;
};

}  // namespace

// The title is the key by which `ParamsDialog` finds this maker, so it must match the catalogue's.
static const ecrans::Onglet ONGLET("Point de vente", fabrique<PointDeVentePanel>);
