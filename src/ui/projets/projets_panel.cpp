// The list of projects, with what each one earns for who may see it.

#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "services/projets/pieces_projet.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/ecrans.h"
#include "ui/projets/projet_dialog.h"
#include "ui/reglements/liste_factures.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using pieces_projet::Montants, pieces_projet::Recapitulatif;

namespace {

// Turns the stored code into its translated label; a code missing from the column's entries is
// shown as it stands. The lock is a separate field, so a project can read as in progress and
// closed at once.
const Cellule STATUT = {[](const Row& p, std::string_view colonne) {
    std::string statut = p.texte(colonne);
    for (const EntreeDef& entree : *PROJETS.colonne("statut")->entrees())
        if (entree.valeur.vue() == statut) {
            statut = tr(entree.libelle);
            break;
        }
    return p.vrai("cloture") ? statut + " · " + tr("clôturé") : statut;
}};
// A budget of zero counts as no budget and shows the empty mark.
const Cellule BUDGET = {
    [](const Row& p, std::string_view c) { return p.reel(c) ? affichage::montant(p.reel(c)) : std::string(cellule::VIDE); },
    Alignement::DROITE};
// Here only null shows the empty mark. A rate of zero is a real result and is printed.
const Cellule TAUX = {[](const Row& p, std::string_view c) {
                          return p.est_null(c) ? std::string(cellule::VIDE) : affichage::quantite(p.reel(c), 1);
                      },
                      Alignement::DROITE};

// Asks for all the projects in one call instead of one per line. The list and the cards both use
// it, so their figures are worked out alike.
std::map<std::string, Recapitulatif> recapituler(DatabaseWorker& db, const std::vector<Row>& projets) {
    std::vector<std::string> codes;
    for (const Row& p : projets) codes.push_back(p.texte("code"));
    return pieces_projet::recapitulatifs(db, codes);
}

// Adds to each row the columns that decrire() shows to those who have the right. They are not read
// with the project but computed from its pieces.
void lire_rentabilite(DatabaseWorker& db, std::vector<Row>& projets) {
    auto tous = recapituler(db, projets);
    for (Row& p : projets) {
        // A project absent from the result gets an empty summary here instead of an error. A
        // missing rate is stored as null, which TAUX relies on.
        const Recapitulatif& r = tous[p.texte("code")];
        const auto taux = r.taux_marge();
        p.mettre({{"produits", r.produits().ht},
                  {"charges", r.charges().ht},
                  {"marge", r.marge().ht},
                  {"taux", taux ? Value(*taux) : Value()}});
    }
}

// The right changes the list in three ways that go together: the money columns, the function that
// fills them, and the colour that reads the margin. Without it, nothing financial is computed for
// the rows.
ListeDef decrire(bool rentabilite) {
    ListeDef def = {
        .modele = PROJETS,
        .titre = "Projets",
        .fiche = ouvrir_fiche<ProjetDialog>(),
        .colonnes = {{"code", 120},
                     {"libelle", 220},
                     {"Client", "client_nom", 160},
                     {"statut", 110, STATUT},
                     {"Début", "date_debut", 90, cellule::date},
                     {"date_fin_prevue", 90, cellule::date}},
        .indice = "Code, libellé, client…",
        .premier = "Nouveau projet",
        .help_id = "projets-fiche",
        .titre_impression = "LISTE DES PROJETS",
    };
    if (rentabilite) {  // what a low screen shows: the margin, before the dates
        // Two from the end is just before the two dates, so this position depends on them being
        // last at this moment. The next insertion goes after them, and must therefore come second.
        def.colonnes.insert(def.colonnes.end() - 2, {{"Marge HT", "marge", 110, cellule::francs}, {"Marge %", "taux", 70, TAUX}});
        def.colonnes.insert(def.colonnes.end(), {{"Budget", "budget_depenses", 110, BUDGET},
                                                 {"Produits HT", "produits", 120, cellule::francs},
                                                 {"Charges HT", "charges", 120, cellule::francs}});
    }
    if (rentabilite) def.completer = lire_rentabilite;
    // A loss colours the row; a default wxColour is invalid and stands for no colour of its own.
    if (rentabilite) def.couleur = [](const Row& p) { return p.reel("marge") < 0 ? ui::C::DANGER_TEXT : wxColour(); };
    return def;
}

class ProjetsPanel : public BaseCrudPanel {
public:
    // The right is read before the base class is built because decrire() needs it for the columns.
    // It travels as an argument, since rentabilite_ is not initialised until the base is.
    ProjetsPanel(wxWindow* parent, DatabaseWorker& db) : ProjetsPanel(parent, db, peut_voir_rentabilite()) {}

protected:
    void garnir_filtres(PageToolBar& barre) override {
        // This first entry stands for no filter, so every status sits one place further than in
        // the column's entries. filtrer() takes that one off again.
        ui::Entrees entrees = {"Tous les statuts"};
        for (const EntreeDef& e : *PROJETS.colonne("statut")->entrees()) entrees.push_back(e.libelle);
        statut_ = barre.add_choice(entrees, [this] { rechercher(); }, 170);
    }

    std::string filters_summary() const override {
        std::vector<std::string> parties;
        if (auto texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back(std::move(texte));
        if (statut_->GetSelection() > 0) parties.push_back(tr(statut_->valeur()));
        return joindre(parties, " · ");
    }

    bool confirmer_suppression(const BaseModel& projet) override { return confirmer_suppression_projet(this, projet); }

    wxWindow* creer_bandeau() override {
        // Without cards cartes_ stays empty, and montrer_figures() leaves at once.
        if (!rentabilite_) return nullptr;
        wxWindow* bande = bande_de_cartes(
            this, {{.libelle = "Projets"}, {.libelle = "Produits HT"}, {.libelle = "Charges HT"}, {.libelle = "Marge HT"}},
            &cartes_, 108);
        reserver_aux_grands_ecrans(bande);
        return bande;
    }

    void filtrer(modeles::Recherche& recherche) override {
        // Selection 2 is the second status, entry 1 of the column. Selection 0, or none, adds no
        // criterion.
        if (const int i = statut_->GetSelection(); i > 0)
            recherche.criteres.mettre("statut", (*PROJETS.colonne("statut")->entrees())[static_cast<std::size_t>(i - 1)].valeur);
    }

    void completer_impression(Tableau& tableau, const std::vector<Row>& projets, const std::vector<int>&) override {
        if (!rentabilite_) return;
        // Adds up the columns that lire_rentabilite() put in the rows, so the totals are those of
        // the printed lines. The margin is the difference of the two sums.
        const double produits = somme(projets, "produits"), charges = somme(projets, "charges");
        tableau.figures = {{tr("Projets"), projets.size(), Donnee::ENTIER},
                           {tr("Produits HT"), produits, Donnee::MONTANT},
                           {tr("Charges HT"), charges, Donnee::MONTANT},
                           {tr("Marge HT"), produits - charges, Donnee::MONTANT}};
    }

    void montrer_figures() override {
        if (cartes_.empty()) return;
        struct Figures {
            std::int64_t projets = 0, en_cours = 0;
            Montants produits = {}, charges = {};
        };
        // The first function works from a copy of the search and the database it is handed, and
        // touches no member of the panel. Only the second one, which receives the result, reaches
        // the cards.
        figures_.demander(
            db_,
            [recherche = recherche()](DatabaseWorker& db) {
                // Searches afresh with the criteria of the list, so that the cards cover what the
                // filters let through.
                const auto projets = modeles::search(db, PROJETS, recherche, {});
                Figures f{std::ssize(projets),
                          std::ranges::count_if(projets, [](const Row& p) { return p.texte("statut") == "EN_COURS"; })};
                for (const auto& [code, r] : recapituler(db, projets))
                    f.produits = f.produits + r.produits(), f.charges = f.charges + r.charges();
                return f;
            },
            [this](const Figures& f) { montrer_cartes(f.projets, f.en_cours, f.produits, f.charges); });
    }
    void montrer_cartes(std::int64_t projets, std::int64_t en_cours, const Montants& produits, const Montants& charges) {
        const Montants marge = produits - charges;
        cartes_[0]->mettre(
            {.libelle = "Projets", .valeur = std::to_string(projets), .detail = tr("{n} en cours", {{"n", en_cours}})});
        cartes_[1]->mettre({.libelle = "Produits HT", .valeur = affichage::montant(produits.ht), .puce = ui::C::SUCCESS});
        cartes_[2]->mettre({.libelle = "Charges HT", .valeur = affichage::montant(charges.ht), .puce = ui::C::WARNING});
        // The rate is recomputed from the totals, not averaged over the projects: 200 of products
        // and 150 of charges give 25 %. Without products there is no rate, which also avoids
        // dividing by zero.
        cartes_[3]->mettre(
            {.libelle = "Marge HT",
             .valeur = affichage::montant(marge.ht),
             .detail =
                 produits.ht ? tr("{taux} % des produits", {{"taux", affichage::quantite(marge.ht / produits.ht * 100, 1)}}) : "",
             .puce = marge.ht < 0 ? ui::C::DANGER : ui::C::SUCCESS});
    }

private:
    ProjetsPanel(wxWindow* parent, DatabaseWorker& db, bool rentabilite)
        : BaseCrudPanel(parent, db, decrire(rentabilite)),
          rentabilite_(rentabilite) {
        // Called here and not by the base constructor: until that one has finished, virtual calls
        // do not reach the overrides of this class, and rentabilite_ has no value.
        construire();
    }

    static double somme(const std::vector<Row>& projets, std::string_view colonne) {
        double total = 0;
        for (const Row& p : projets) total += p.reel(colonne);
        return total;
    }

    const bool rentabilite_;
    ui::Choice* statut_ = nullptr;
    std::vector<ui::KpiCard*> cartes_;
};

// Built during static initialisation. It ties the key "projets" to the factory of the list and to
// the opener of a single project's sheet.
const ecrans::Ecran ECRAN("projets", fabrique<ProjetsPanel>, ouvrir_fiche<ProjetDialog>());

}  // namespace
