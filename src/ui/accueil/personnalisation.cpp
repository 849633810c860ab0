/*
 * Lets a station choose which entries and groups its toolbar or sidebar shows, and in which order.
 * Each public function describes its bar as a Choix: the catalogue entries, those of the document
 * types, and pointers to the four preference lists concerned. One class then merges the stored
 * lists with the known entries, shows the dialog, and writes the answer back into the preferences.
 * Entries that the current user isn't offered are kept out of the dialog but stay in the working
 * lists, so saving preserves their place and their visibility.
 */
#include "ui/accueil/personnalisation.h"

#include "ui/accueil/barre_outils.h"
#include "ui/accueil/main_frame.h"
#include "ui/navigation/offre.h"
#include "ui/outils/ordre_dialog.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace catalogue_navigation;
using Liste = UserPrefs::Liste;

namespace {

/// An entry as the window lists it.
struct Entree {
    std::string id, libelle, groupe;
    // An entry with offerte false is still carried along, so that its stored place isn't lost;
    // only the dialog leaves it out.
    bool offerte, par_defaut;
};

/// One of the two choices of a station.
struct Choix {
    const char* titre;
    const char* fait;
    const std::vector<Groupe>& groupes;
    std::vector<Entree> entrees;  // in default order
    // Pointers to members, so that the same code reads and writes the toolbar's lists or the
    // sidebar's.
    Liste UserPrefs::* visibles;
    Liste UserPrefs::* ordre;
    Liste UserPrefs::* groupes_visibles;
    Liste UserPrefs::* ordre_groupes;
    bool nouvelles_visibles;  // entries that the station never placed
};

bool contient(const Liste& liste, const std::string& element) {
    return std::find(liste.begin(), liste.end(), element) != liste.end();
}

/// What is known, in the stored order; then the others.
Liste completer(const Liste& stockee, const Liste& connues) {
    // With {c, x, a} stored and {a, b, c} known, the result is {c, a, b}: x is no longer known and
    // drops out, and b, never placed, goes to the end. Each element comes out once, which ranger
    // relies on.
    Liste resultat;
    for (const auto& liste : {stockee, connues})
        for (const auto& element : liste)
            if (contient(connues, element) && !contient(resultat, element)) resultat.push_back(element);
    return resultat;
}

/// Puts the elements of `choisis` in their new order, at the places that they hold among all.
void ranger(Liste& tous, const Liste& choisis) {
    // With {a, b, c, d} in all and {d, b} chosen, the result is {a, d, c, b}: the places of b and
    // d are refilled in the new order, while a and c don't move. An element that appeared twice in
    // `tous` would push the iterator past the end of `choisis`.
    auto suivant = choisis.begin();
    for (auto& element : tous)
        if (contient(choisis, element)) element = *suivant++;
}

void cocher(Liste& visibles, const std::string& element, bool visible) {
    // Erasing first keeps the element from being listed twice. It goes to the end whatever its
    // rank, since the order is held in a list of its own.
    std::erase(visibles, element);
    if (visible) visibles.push_back(element);
}

// Works on copies of the four lists, and the preferences change only in enregistrer. It holds
// `choix` by reference, so that must outlive it, as it does in personnaliser.
class Personnalisation {
public:
    Personnalisation(MainFrame& fenetre, const Choix& choix) : fenetre_(fenetre), choix_(choix) {
        const UserPrefs& prefs = fenetre.prefs();
        Liste ids, groupes;
        for (const Entree& e : choix.entrees) ids.push_back(e.id);
        // Groups without a single entry are left out of the working order.
        for (const Groupe& g : choix.groupes)
            if (std::any_of(choix.entrees.begin(), choix.entrees.end(), [&](const Entree& e) { return e.groupe == g.cle; }))
                groupes.push_back(g.cle);
        ordre_ = completer(prefs.*choix.ordre, ids);
        ordre_groupes_ = completer(prefs.*choix.ordre_groupes, groupes);
        // An entry is ticked if the station made it visible. Where nouvelles_visibles is set, one
        // missing from the stored order is ticked too: a new document type thus shows up in the
        // sidebar by itself, but not in the toolbar.
        for (const auto& id : ordre_)
            if (contient(prefs.*choix.visibles, id) || (choix.nouvelles_visibles && !contient(prefs.*choix.ordre, id)))
                visibles_.push_back(id);
        for (const auto& cle : ordre_groupes_)
            if (contient(prefs.*choix.groupes_visibles, cle)) groupes_visibles_.push_back(cle);
        // When no known group is stored as visible, all of them count as visible.
        if (groupes_visibles_.empty()) groupes_visibles_ = ordre_groupes_;
    }

    /// True when the station has made another choice.
    bool demander() {
        Liste par_defaut, ids, groupes;
        for (const Entree& e : choix_.entrees) {
            ids.push_back(e.id);
            if (e.par_defaut) par_defaut.push_back(e.id);
        }
        for (const Groupe& g : choix_.groupes) groupes.push_back(g.cle);
        // The first list is the station's present choice. The second is the default one: catalogue
        // order, entries ticked by par_defaut, and every group visible.
        OrdreDialog dialogue(&fenetre_, choix_.titre, lister(ordre_, visibles_, ordre_groupes_, groupes_visibles_),
                             lister(ids, par_defaut, groupes, groupes),
                             [this](const Ordre& ordre) { return enregistrer(ordre); });
        return dialogue.ShowModal() == wxID_OK;
    }

private:
    Ordre lister(const Liste& ids, const Liste& visibles, const Liste& groupes, const Liste& groupes_visibles) const {
        Ordre ordre;
        for (const auto& cle : groupes) {
            GroupeOrdre groupe{cle, libelle_groupe(choix_.groupes, cle), contient(groupes_visibles, cle), {}};
            for (const auto& id : ids) {
                // The search always finds its entry: the identifiers come from choix_.entrees, or
                // from completer, which drops unknown ones.
                const auto e =
                    std::find_if(choix_.entrees.begin(), choix_.entrees.end(), [&](const Entree& x) { return x.id == id; });
                if (e->groupe == cle && e->offerte) groupe.entrees.push_back({id, e->libelle, contient(visibles, id)});
            }
            if (!groupe.entrees.empty()) ordre.push_back(std::move(groupe));
        }
        return ordre;
    }

    bool enregistrer(const Ordre& choisi) {
        // Starting from the full lists keeps what the dialog didn't show. Only the entries and
        // groups that it returns are moved or ticked below.
        Liste ordre = ordre_, visibles = visibles_, ordre_groupes = ordre_groupes_, groupes_visibles = groupes_visibles_;
        Liste groupes;
        for (const GroupeOrdre& groupe : choisi) {
            Liste ids;
            for (const EntreeOrdre& entree : groupe.entrees) {
                ids.push_back(entree.id);
                cocher(visibles, entree.id, entree.visible);
            }
            ranger(ordre, ids);
            groupes.push_back(groupe.id);
            cocher(groupes_visibles, groupe.id, groupe.visible);
        }
        ranger(ordre_groupes, groupes);

        UserPrefs& prefs = fenetre_.prefs();
        // The window shares these preferences, so a failed save puts all of them back; otherwise
        // the session would go on with a choice that the station doesn't have on disk. The false
        // returned tells the dialog that nothing was stored.
        const UserPrefs avant = prefs;
        prefs.*choix_.ordre = std::move(ordre);
        prefs.*choix_.visibles = std::move(visibles);
        prefs.*choix_.ordre_groupes = std::move(ordre_groupes);
        prefs.*choix_.groupes_visibles = std::move(groupes_visibles);
        try {
            prefs.save();
            return true;
        } catch (const std::exception&) {
            Journal("ui.accueil.personnalisation").exception(Journal::ERREUR, "Préférences du poste non enregistrées");
            prefs = avant;
            ui::messageBox("Votre choix n'a pas pu être enregistré sur ce poste. Réessayez.", choix_.titre, wxOK | wxICON_WARNING,
                           &fenetre_);
            return false;
        }
    }

    MainFrame& fenetre_;
    const Choix& choix_;
    Liste ordre_, visibles_, ordre_groupes_, groupes_visibles_;
};

void personnaliser(MainFrame& fenetre, const Choix& choix) {
    // The bars are rebuilt only once the choice has been accepted and saved.
    if (!Personnalisation(fenetre, choix).demander()) return;
    fenetre.refresh_modules();
    fenetre.flash(choix.fait);
}

}  // namespace

void personnaliser_barre(MainFrame& fenetre) {
    const Offre& offre = fenetre.offre();
    Choix choix{.titre = a_traduire("Personnaliser la barre d'outils"),
                .fait = a_traduire("Barre d'outils mise à jour."),
                .groupes = GROUPES_BARRE,
                .entrees = {},
                .visibles = &UserPrefs::toolbar_visible,
                .ordre = &UserPrefs::toolbar_order,
                .groupes_visibles = &UserPrefs::toolbar_group_visible,
                .ordre_groupes = &UserPrefs::toolbar_group_order,
                .nouvelles_visibles = false};
    const auto ajouter = [&](const EntreeBarre& e, bool par_defaut) {
        const std::string libelle = tr_libelle(e.libelle) + "  —  " + tr_libelle(e.infobulle);
        choix.entrees.push_back({e.id, libelle, e.groupe, offre.contient(e.id), par_defaut});
    };
    for (const auto& e : entrees_barre()) ajouter(e, true);
    // Document types can be added to the toolbar but aren't part of its default choice, unlike in
    // the sidebar, where every entry is.
    for (const auto& e : entrees_des_types(offre)) ajouter(e, false);
    personnaliser(fenetre, choix);
}

void personnaliser_laterale(MainFrame& fenetre) {
    const Offre& offre = fenetre.offre();
    Choix choix{.titre = a_traduire("Personnaliser la barre latérale"),
                .fait = a_traduire("Barre latérale mise à jour."),
                .groupes = GROUPES_LATERAUX,
                .entrees = {},
                .visibles = &UserPrefs::sidebar_visible,
                .ordre = &UserPrefs::sidebar_order,
                .groupes_visibles = &UserPrefs::sidebar_group_visible,
                .ordre_groupes = &UserPrefs::sidebar_group_order,
                .nouvelles_visibles = true};
    const auto ajouter = [&](const std::string& id, const std::string& libelle, const std::string& groupe) {
        // A closed group hides its entries even if each of them would be permitted by itself.
        const bool offerte = offre.contient_groupe(groupe) && offre.contient(id);
        choix.entrees.push_back({id, tr_libelle(libelle), groupe, offerte, true});
    };
    for (const auto& e : entrees_laterales()) ajouter(e.id, e.libelle, e.groupe);
    for (const auto& type : offre.types()) ajouter(type.panel_id, type.liste, type.menu_groupe);
    personnaliser(fenetre, choix);
}
