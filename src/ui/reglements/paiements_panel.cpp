/*
 * Lists payments in one direction, received or issued, with filters, totals, printing and the acts
 * on a payment. Both panels share one class, and the direction selects the rows, the natures
 * offered and the wording. A change of filter starts a search, for which `filtrer` turns the
 * controls into criteria; `bilan` then computes the figures that the footer and the printout read
 * from the panel. Reloading also refreshes the list of parties when a new payment has arrived.
 */
#include "ui/reglements/paiements_panel.h"

#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "services/donnees/jeu_demo.h"
#include "services/droits/rbac.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/navigation/ecrans.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/reglements/fiche_paiement.h"
#include "ui/reglements/liste_factures.h"
#include "ui/reglements/reglement_fournisseur_dialog.h"
#include "ui/reglements/transfert_dialog.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace reglements_model;

namespace {

// The label is worked out from the whole row, not from the one column, so the column name is
// ignored.
const Cellule NATURE = {[](const Row& reglement, std::string_view) { return tr(libelle(reglement)); }};
/// Between which wallets money moved, what an expense was; the mark of made-up payments says nothing to people.
const Cellule NOTES = {[](const Row& reglement, std::string_view colonne) {
    return jeu_demo::est_marque(reglement[colonne].vue()) ? cellule::VIDE : cellule::texte.texte(reglement, colonne);
}};
const Cellule STATUT = {[](const Row& reglement, std::string_view) { return tr(libelle_statut(reglement)); }};

ListeDef decrire(const char* sens, const char* titre, const char* help_id, const char* fichier, const char* impression) {
    // Both directions share the model and the `list_id`; the `perimetre` at the end keeps only the
    // rows of one direction. Payments that do not count are greyed, and an empty `wxColour` leaves
    // the others in their normal colour.
    return {.modele = REGLEMENTS,
            .titre = titre,
            .fiche = ouvrir_fiche<FichePaiement>(),
            .colonnes = {{"Numéro", "numero", 160},
                         {"Nature", "type_reglement", 175, NATURE},
                         {"sens", 100},
                         {"Date règlement", "date_reglement", 135, cellule::date},
                         {"date_valeur", 135, cellule::date},
                         {"Tiers type", "tiers_type", 100},
                         {"Tiers", "tiers_nom", 180},
                         {"notes", 260, NOTES},
                         {"montant", 120, cellule::montant},
                         {"statut", 130, STATUT}},
            .premier = "Nouveau paiement",
            .help_id = help_id,
            .titre_impression = impression,
            .fichier = fichier,
            .list_id = "reglements",
            .masquees_defaut = {"Sens", "Date valeur", "Tiers type"},
            .couleur = [](const Row& reglement) { return compte(reglement) ? wxColour() : ui::C::TEXT2; },
            .perimetre = {.criteres = {{"sens", sens}}}};
}

}  // namespace

PaiementsPanel::PaiementsPanel(wxWindow* parent, DatabaseWorker& db, const ListeDef& def, const char* sens)
    : BaseCrudPanel(parent, db, def),
      sens_(sens),
      modes_(modeles::choix_parmi(db, MODES_PAIEMENT)) {
    // Filled before `construire`, because `garnir_filtres` builds the choice of natures from
    // `types_` while the panel is being built.
    for (const char* type : recus() ? TYPES_ENTREE : TYPES_SORTIE) types_.emplace_back(type);
    construire();
}

// The direction is given twice, once to `decrire` to restrict the rows and once for `sens_`, which
// picks natures and labels. The two must agree.
PaiementsRecusPanel::PaiementsRecusPanel(wxWindow* parent, DatabaseWorker& db)
    : PaiementsPanel(parent, db,
                     decrire(SENS_ENTREE, "Paiements reçus", "encaissements", "paiements_recus", a_traduire("PAIEMENTS REÇUS")),
                     SENS_ENTREE) {}

PaiementsEmisPanel::PaiementsEmisPanel(wxWindow* parent, DatabaseWorker& db)
    : PaiementsPanel(parent, db,
                     decrire(SENS_SORTIE, "Paiements émis", "paiements-emis", "paiements_emis", a_traduire("PAIEMENTS ÉMIS")),
                     SENS_SORTIE) {}

bool PaiementsPanel::recus() const {
    return sens_ == SENS_ENTREE;
}

// Filters --------------------------------------------------------------------------------------------------------------

void PaiementsPanel::garnir_barre(PageToolBar& barre) {
    recu_ = barre.add_button("Reçu¦document", [this] {
        if (const Row* reglement = choisie()) apercu_piece(this, db_, PiecePdf::RECU, reglement->texte("numero"));
    });
    recu_->SetToolTip("Reçu du paiement sélectionné");
    if (peut("CREATE"))
        barre
            .add_button("Transfert",
                        [this] {
                            TransfertDialog transfert(this, db_);
                            if (transfert.ShowModal() != wxID_OK) return;
                            recharger();
                            flash("Transfert enregistré.");
                            // What a wallet held before, or the owner brought, only comes in; what he takes only goes out.
                            const std::string_view autre = recus() ? "paiements" : "encaissements";
                            auto* fenetre = dynamic_cast<FenetrePrincipale*>(wxGetTopLevelParent(this));
                            // A transfer that concerns this direction alone needs nothing more.
                            // Otherwise its other half belongs to the other list, which is opened
                            // and read again: a deposit entered from the received payments leads
                            // to the issued ones.
                            if ((recus() ? transfert.entre() : transfert.sort()) || !fenetre) return;
                            fenetre->navigate(autre);
                            fenetre->relire({autre});
                        })
            ->SetToolTip(
                "Argent qui change de place : un dépôt en banque, un apport ou un retrait du propriétaire, un solde de départ");
}

void PaiementsPanel::garnir_filtres(PageToolBar& barre) {
    const auto filtrer = [this] { rechercher(); };
    ui::Entrees natures = {"Toutes natures"}, modes = {"Tous modes"}, statuts = {"Tous statuts"};
    // Each choice starts with an entry for no filter, so entry i stands for element i - 1 of its
    // source. `filtrer` relies on this, and the order must stay the same in both places.
    for (const std::string& type : types_) natures.push_back(libelle({{"type_reglement", type}}));
    for (const auto& mode : modes_) modes.push_back(mode.libelle);
    // The wording of a status depends on the direction, hence the small row holding both values.
    for (const EntreeDef& statut : *REGLEMENTS.colonne("statut")->entrees())
        statuts.push_back(libelle_statut(Row{{"sens", sens_}, {"statut", statut.valeur}}));
    type_ = barre.add_choice(natures, filtrer, 158);
    // Starts empty; `lire_tiers` fills it once the parties have been read.
    tiers_choisi_ = barre.add_searchable_combo({}, filtrer, "Tous tiers", 200);
    mode_ = barre.add_choice(modes, filtrer, 125);
    statut_ = barre.add_choice(statuts, filtrer, 135);
    barre.add_label("Du");
    du_ = barre.add_date_picker(filtrer);
    barre.add_label("Au");
    au_ = barre.add_date_picker(filtrer);
}

/// A new payment may bring a new party.
void PaiementsPanel::lire_tiers() {
    struct Lus {
        Value dernier;
        std::optional<std::vector<Row>> tiers = {};  // nothing when no payment came
    };
    // The first function does the reading with copies of the last id and the direction, and does
    // not touch the panel; the second puts the result on screen.
    lecture_tiers_.demander(
        db_,
        [connu = dernier_, sens = sens_](DatabaseWorker& db) {
            Lus lus{db.fetch_scalar("SELECT MAX(id) FROM reglements")};
            // The parties are read the first time and then only when the highest id has changed.
            // With 41 known, another 41 leaves the list alone, while 42 reads it again.
            if (connu.est_null() || lus.dernier != connu) lus.tiers = tiers_utilises(db, sens);
            return lus;
        },
        [this](Lus lus) {
            dernier_ = lus.dernier;
            if (!lus.tiers) return;
            // Replacing the entries may lose the selection, so the chosen name is kept and put
            // back afterwards.
            const std::string choisi = tiers_choisi_->valeur();
            tiers_ = std::move(*lus.tiers);
            // Entry 0 selects payments without a party, so the party `tiers_[i]` is entry i + 1.
            ui::Entrees noms = {tr("(Sans tiers)")};
            for (const Row& tiers : tiers_) noms.push_back(tiers.texte("tiers_nom"));
            tiers_choisi_->set_items(std::move(noms));
            if (!choisi.empty()) tiers_choisi_->mettre(choisi);
        });
}

void PaiementsPanel::recharger() {
    BaseCrudPanel::recharger();  // the rows first
    lire_tiers();
}

void PaiementsPanel::filtrer(modeles::Recherche& recherche) {
    Filtre filtre{.date_debut = du_->valeur(), .date_fin = au_->valeur()};
    // No selection (-1) is treated like entry 0, no filter. It also keeps the `i - 1` below from
    // going under zero: entry 2 of the natures gives `types_[1]`.
    const auto choisi = [](const ui::Choice* choix) { return static_cast<std::size_t>(std::max(choix->GetSelection(), 0)); };
    if (const auto i = choisi(type_)) filtre.type_reglement = types_[i - 1];
    if (const auto i = choisi(mode_)) filtre.mode_paiement_code = modes_[i - 1].valeur.texte();
    if (const auto i = choisi(statut_)) filtre.statut = (*REGLEMENTS.colonne("statut")->entrees())[i - 1].valeur.texte();
    // Here 0 is already a filter, unlike in the plain choices, and a negative index means all
    // parties. A party is matched on type and id together, since an id alone could belong to a
    // customer as well as a supplier.
    if (const int i = tiers_choisi_->choisie(); i == 0) {
        filtre.sans_tiers = true;
    } else if (i > 0) {
        const Row& tiers = tiers_[static_cast<std::size_t>(i - 1)];
        filtre.tiers_type = tiers.texte("tiers_type");
        filtre.tiers_id = tiers.entier("tiers_id");
    }
    const modeles::Recherche ajout = reglements_model::recherche(filtre);
    // Added to what the search already holds, so the text searched for and the direction of the
    // list still apply.
    recherche.criteres.mettre(ajout.criteres);
    if (!ajout.condition.empty()) recherche.et(ajout.condition, ajout.valeurs);
}

// Puts the active filters into words, leaving out those at rest. The party counts from index 0,
// which is "(Sans tiers)", while the other choices count from 1.
std::string PaiementsPanel::filters_summary() const {
    std::vector<std::string> parties;
    if (const std::string texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back("« " + texte + " »");
    if (type_->GetSelection() > 0) parties.push_back(tr(type_->valeur()));
    if (tiers_choisi_->choisie() >= 0) parties.push_back(tiers_choisi_->valeur());
    for (const ui::Choice* choix : {mode_, statut_})
        if (choix->GetSelection() > 0) parties.push_back(tr(choix->valeur()));
    const std::string debut = du_->valeur(), fin = au_->valeur();
    if (!debut.empty() && !fin.empty())
        parties.push_back(tr("du {debut} au {fin}", {{"debut", debut}, {"fin", fin}}));
    else if (!debut.empty())
        parties.push_back(tr("à partir du {debut}", {{"debut", debut}}));
    else if (!fin.empty())
        parties.push_back(tr("jusqu'au {fin}", {{"fin", fin}}));
    return joindre(parties, " · ");
}

// Figures --------------------------------------------------------------------------------------------------------------

std::function<BaseCrudPanel::Bilan(DatabaseWorker&)> PaiementsPanel::bilan(const modeles::Recherche& recherche) {
    modeles::Recherche comptes = recherche;
    // Cancelled and refused payments stay in the list and in the count but not in the sums. Of
    // three payments, one of them cancelled, the count is 3 and the cancelled amount is left out.
    // Once a status is chosen the sums follow it, so filtering on cancelled payments shows what
    // they amount to.
    if (!statut_->GetSelection()) comptes.et("statut NOT IN ('ANNULE', 'REFUSE')");
    return [=, this](DatabaseWorker& db) {
        const double montant = reglements_model::total(db, comptes), deplace = reglements_model::total_deplace(db, comptes);
        // The queries fill local values only; the function stored in the `Bilan` copies them into
        // the panel when it is called.
        return Bilan{modeles::count_search(db, REGLEMENTS, recherche), [=, this] { montant_ = montant, deplace_ = deplace; }};
    };
}

// `total` is the number of results. The money comes from `montant_` and `deplace_`, so the `Bilan`
// must have been applied first; moved money is mentioned only when there is some.
std::string PaiementsPanel::libelle_total(std::int64_t total) {
    return tr("{n} résultat(s) — {libelle} : {montant}", {{"n", affichage::entier(total)},
                                                          {"libelle", recus() ? tr("Total encaissé") : tr("Total décaissé")},
                                                          {"montant", affichage::argent(montant_)}}) +
           (deplace_ == 0
                ? ""
                : " · " + tr("apports, retraits et transferts : {montant}", {{"montant", affichage::argent(deplace_)}}));
}

void PaiementsPanel::completer_impression(Tableau& tableau, const std::vector<Row>& lignes, const std::vector<int>&) {
    // The count comes from the printed rows, the sum from the last `Bilan`, which therefore has to
    // match the same filters.
    tableau.figures = {{tr("Nombre de paiements"), lignes.size(), Donnee::ENTIER},
                       {majuscules(recus() ? tr("Total encaissé") : tr("Total décaissé")), montant_, Donnee::MONTANT}};
}

void PaiementsPanel::set_sel(const Row* choisie) {
    BaseCrudPanel::set_sel(choisie);
    recu_->Enable(choisie != nullptr);
}

// Acts -----------------------------------------------------------------------------------------------------------------

void PaiementsPanel::on_new() {
    if (!refus::exiger_droit(this, REGLEMENTS.table, "CREATE")) return;
    Value cle;
    // Opens the payment form and keeps the key for `montrer_creee`. Only a created payment counts
    // as written; closing the form in another way leaves the list as it is.
    const auto ouvrir = [&](FichePaiement::Nouveau nouveau) {
        const IssueFiche issue = FichePaiement(this, db_, std::move(nouveau)).montrer();
        cle = issue.cle;
        return issue == IssueFiche::CREEE;
    };
    bool ecrit = false;
    if (recus()) {
        ecrit = ouvrir({.sens = sens_});
    } else {
        // The cases follow the order of the answers. A supplier payment has a dialog of its own
        // and leaves `cle` empty; an advance is a salary payment with `avance` set; other expenses
        // open the form without a type. Giving no answer ends the method.
        switch (demander_choix(this, "Nouveau paiement", "Nature du paiement à enregistrer :",
                               {"Paiement fournisseur", "Paiement salaire", "Avance sur salaire", "Autres dépenses"})) {
            case 0: ecrit = ReglementFournisseurDialog(this, db_).ShowModal() == wxID_OK; break;
            case 1: ecrit = ouvrir({.sens = sens_, .type = "PAIEMENT_SALAIRE"}); break;
            case 2: ecrit = ouvrir({.sens = sens_, .type = "PAIEMENT_SALAIRE", .avance = true}); break;
            case 3: ecrit = ouvrir({.sens = sens_}); break;
            default: return;
        }
    }
    if (!ecrit) return;
    montrer_creee(cle);
    flash(recus() ? "Créé." : "Paiement enregistré.");
}

/// One that counts is never deleted: it is cancelled, and what it moved goes back.
void PaiementsPanel::on_delete() {
    const Row* reglement = choisie();
    // With nothing selected, or a payment that does not count, the base class decides what
    // happens.
    if (!reglement || !compte(*reglement)) return BaseCrudPanel::on_delete();
    // The comma keeps both calls under the condition, and the message comes after the reload.
    if (annuler_paiement(this, db_, reglement->texte("numero"))) recharger(), flash("Paiement annulé.");
}

// Both lists open `FichePaiement`, but the form is registered once, with the received payments.
static const ecrans::Ecran RECUS("encaissements", fabrique<PaiementsRecusPanel>, ouvrir_fiche<FichePaiement>());
static const ecrans::Ecran EMIS("paiements", fabrique<PaiementsEmisPanel>);
