/*
 * Builds the welcome page: a greeting, then rows of cards that lead to the screens a user needs
 * first. `recharger` makes the page anew from a fresh `Offre`; `grille` picks the cards of each
 * row, and `disposer` spreads them whenever the width changes. A user with nothing to open gets an
 * explanation instead.
 */
#include "ui/navigation/premiers_pas.h"

#include "config/catalogue_navigation.h"
#include "config/user_prefs.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/parametres/assistant_config.h"
#include "ui/navigation/offre.h"
#include "ui/outils/application.h"
#include "ui/outils/capacites.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using ui::C;

namespace {

struct Raccourci {
    std::string_view id;
    const char* titre;
    const char* phrase;
};

constexpr std::string_view SOCIETE = "parametres";

// The order is a priority, here and below: `grille` takes the first cards that are allowed, up to
// `COLONNES`.
const std::vector<Raccourci> POUR_COMMENCER = {
    {SOCIETE, a_traduire("Votre société"), a_traduire("Le nom, le logo, la monnaie et les taxes de vos documents.")},
    {"stock", a_traduire("Vos articles"), a_traduire("Ce que vous vendez : prix, photos et quantités.")},
    {"clients", a_traduire("Vos clients"), a_traduire("Leurs coordonnées, leurs remises et ce qu'ils vous doivent.")},
    {"fournisseurs", a_traduire("Vos fournisseurs"), a_traduire("Chez qui vous achetez, et ce que vous leur devez.")},
};
// Six for four places, so the last two are a reserve. If "pos" and "depenses" are refused, the row
// shows "nouvelle_facture", "factures_achat", "encaissements" and "mvt_entree".
const std::vector<Raccourci> CHAQUE_JOUR = {
    {"nouvelle_facture", a_traduire("Nouvelle facture"), a_traduire("Vendez à un client, au comptant ou à crédit.")},
    {"pos", a_traduire("Point de vente"), a_traduire("Encaissez au comptoir et donnez un ticket.")},
    {"factures_achat", a_traduire("Achats"), a_traduire("La facture d'un fournisseur : sa marchandise entre en stock.")},
    {"depenses", a_traduire("Dépenses"), a_traduire("Loyer, carburant, téléphone : ce qui sort de la caisse.")},
    {"encaissements", a_traduire("Paiements reçus"), a_traduire("Notez ce que vos clients vous ont payé.")},
    {"mvt_entree", a_traduire("Entrée de stock"), a_traduire("Ajoutez la marchandise qui vient d'arriver.")},
};

/// The wizard is also where who sells at a counter finds the till, which is closed until then.
constexpr const char* A_CONFIGURER =
    a_traduire("Son nom, sa monnaie, ses taxes, et ce que vous utilisez : le point de vente, les projets…");

constexpr std::size_t COLONNES = 4;
constexpr int LARGEUR_CARTE = 188;

/// One row of cards where the page is wide enough: the first that the user may open.
wxGridSizer* grille(wxWindow* page, const Offre& offre, const std::vector<Raccourci>& raccourcis, std::string_view societe) {
    // One column to begin with; `disposer` sets the real number once the page has a size.
    auto* grille = new wxGridSizer(1, 0, 0);
    // Null when the window at the top is no `Navigable`: the cards are then shown without asking
    // it, and a click navigates nowhere.
    auto* fenetre = dynamic_cast<Navigable*>(wxGetTopLevelParent(page));
    // The company's card also needs the right to list its settings. When `societe` names the
    // wizard, the card keeps its place and title but changes its phrase and its target. The
    // callbacks hold views of the identifiers, which must therefore be literals, as they are here.
    for (const auto& raccourci : raccourcis)
        if (offre.contient(raccourci.id) && (raccourci.id != SOCIETE || rbac().can("parametres_societe", "LIST")) &&
            (!fenetre || fenetre->propose(raccourci.id)) && grille->GetItemCount() < COLONNES)
            grille->Add(new ui::CarteAction(page, raccourci.titre,
                                            raccourci.id == SOCIETE && societe != SOCIETE ? A_CONFIGURER : raccourci.phrase,
                                            [fenetre, id = raccourci.id == SOCIETE ? societe : raccourci.id] {
                                                // The settings open on the tab that was the last.
                                                if (id == SOCIETE)
                                                    sans_echec("ui.accueil",
                                                               [] { save_parametres_prefs({.dernier_onglet = "Société"}); });
                                                // Comes after the preference is saved, so that the
                                                // settings find it when they open.
                                                if (fenetre) fenetre->navigate(id);
                                            }),
                        0, wxEXPAND);
    return grille;
}

/// Cards as wide as the page lets them be, and high enough for what they say.
void disposer(wxGridSizer& cartes, int largeur) {
    const int etroite = ui::a_l_echelle(cartes.GetContainingWindow(), LARGEUR_CARTE);
    // At a card width of 188, a page of 800 gets 4 columns of 200, one of 500 gets 2 of 250, and
    // one of 100 still gets 1, where the division gives 0.
    const int colonnes = std::clamp(largeur / etroite, 1, int(COLONNES));
    cartes.SetCols(colonnes);
    // The height is asked for the width that a card will really have, since its text wraps
    // accordingly. The cast relies on `grille` adding nothing but `CarteAction`.
    for (wxSizerItem* item : cartes.GetChildren())
        item->SetMinSize(etroite, static_cast<ui::CarteAction*>(item->GetWindow())->hauteur(largeur / colonnes));
}

}  // namespace

// `page_` starts null so that the first `recharger` has no page to remove.
PremiersPas::PremiersPas(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db), page_(nullptr) {
    SetBackgroundColour(C::BG);
    SetSizer(new wxBoxSizer(wxVERTICAL));
    recharger();
}

void PremiersPas::recharger() {
    if (page_) ui::detruire(page_);  // one of its cards may be what called
    auto* zone = new ecran::ZoneDefilante(this);
    page_ = zone;
    // Read again at each call, so that changed rights or modules show. It may end with this
    // function: the cards keep identifiers, not the offer.
    const Offre offre(&db_);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto ecrire = [&](wxWindow* texte) {
        pile->AddSpacer(FromDIP(ui::MARGE));
        pile->Add(texte, 0, wxLEFT, FromDIP(9));  // where the cards begin, past their shadow
    };
    const std::string prenom = rbac().user().texte("prenom");
    auto* bonjour = new ui::StaticText(zone, "", ui::black(18));
    bonjour->SetLabelText(prenom.empty() ? tr("Bonjour") : tr("Bonjour {prenom}", {{"prenom", prenom}}));
    ecrire(bonjour);
    // A company that was never set up begins with the wizard.
    const bool nouvelle = peut_naviguer("assistant_config") && !assistant_config::est_configuree(db_);
    const std::string_view societe = nouvelle ? "assistant_config" : SOCIETE;
    std::vector<wxGridSizer*> grilles;
    for (const auto& [titre, raccourcis] : {std::pair{"Pour commencer", &POUR_COMMENCER}, {"Chaque jour", &CHAQUE_JOUR}}) {
        wxGridSizer* cartes = grille(zone, offre, *raccourcis, societe);
        if (cartes->IsEmpty()) {
            // No sizer owns the grid yet, so it has to be deleted by hand. The title of the row is
            // left out with it.
            delete cartes;
            continue;
        }
        ecrire(new ui::StaticText(zone, titre, ui::bold(11), C::TEXT2));
        pile->AddSpacer(FromDIP(ui::ECART));
        pile->Add(cartes, 0, wxEXPAND);
        grilles.push_back(cartes);
    }
    // Having no card doesn't mean having no screen: an entry of another sidebar group is enough to
    // drop the explanation.
    const bool ailleurs = std::ranges::any_of(catalogue_navigation::entrees_laterales(), [&](const auto& entree) {
        return entree.groupe != catalogue_navigation::GROUPE_PRINCIPAL && offre.contient(entree.id);
    });
    if (grilles.empty() && !ailleurs) {
        auto* explication = new ui::StaticText(zone,
                                               "Votre compte n'ouvre encore aucun écran.\nUn administrateur lui donne ses droits "
                                               "dans Fichier ▸ Autorisations, onglet « Permissions ».",
                                               ui::font(11), C::TEXT2);
        explication->Wrap(FromDIP(400));  // as much as a low screen leaves beside Nilo
        ecrire(explication);
    }
    zone->SetSizer(pile);
    // The grids belong to `pile`, and through it to `zone`, so the copied pointers last as long as
    // the handler needs them. `Skip` leaves the event to the scrolling area as well.
    zone->Bind(wxEVT_SIZE, [grilles](wxSizeEvent& e) {
        for (wxGridSizer* cartes : grilles) disposer(*cartes, e.GetSize().x);
        e.Skip();
    });
    // Empties the sizer without deleting windows, so that the new page stands alone in it.
    GetSizer()->Clear();
    GetSizer()->Add(zone, 1, wxEXPAND | wxALL, FromDIP(ui::ECART));
    // Gives the new page its size, and the size event that follows lays out the cards.
    Layout();
}
