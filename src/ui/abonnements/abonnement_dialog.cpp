/*
 * Shows and edits one subscription in a sheet of four tabs, and suspends, resumes, ends or
 * reactivates it. The base sheet handles the plain fields; the customer or supplier, the period,
 * the commitment and the invoiced lines are held here, filled by remplir_parts and compared with
 * the record by corrections and parts_modifiees. Saving passes through ecrire, which hands the
 * columns and the lines to the service in one call. Actions pass through agir, which first settles
 * what was typed and reads the record again afterwards. Whenever the record changes, fiche_changee
 * decides what is refilled and what is locked.
 */
#include "ui/abonnements/abonnement_dialog.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/abonnements/abonnements_calendrier.h"
#include "services/abonnements/abonnements_durees.h"
#include "services/abonnements/abonnements_service.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/abonnements/echeances_abonnement.h"
#include "ui/abonnements/resiliation_dialog.h"
#include "ui/abonnements/saisie_duree.h"
#include "ui/outils/choix_fiche.h"
#include "ui/outils/fiche_champs.h"
#include "utils/langues.h"

#include <cmath>

using namespace fiche;
using abonnements_calendrier::Calendrier;
using abonnements_model::Duree;

namespace {

// CONTRAT and ECHEANCES also serve to find a tab by its title, in page_garnie and montrer_page, so
// the sheet and those calls must share the same constants.
constexpr const char *TITRE = a_traduire("Abonnement"), *CONTRAT = a_traduire("① Contrat"),
                     *LIGNES = a_traduire("② Lignes facturées"), *ECHEANCES = a_traduire("③ Échéances et règlements"),
                     *RAPPELS = a_traduire("④ Rappels");

// A field marked propre gets its control from creer_widget, and a tab with a key gets its page
// from creer_page. Both functions end in a default without a test, the note and the reminders, so
// a new field or tab of this kind needs its own branch there.
const FicheDef FICHE_ABONNEMENT = {
    .modele = ABONNEMENTS,
    .nouveau = "Nouvel abonnement",
    .existant = TITRE,
    .help_id = "abonnements",
    .champs =
        {
            onglet(CONTRAT),
            {"sens", sur(3)},
            {"Client", "tiers", propre, sur(9)},
            {"libelle", sur(7)},
            {"reference_externe", sur(5)},
            {"date_debut", sur(5)},
            {"date_fin", sur(7)},
            {"Périodicité", "periodicite", propre, sur(5)},
            {"terme", sur(7)},
            {"delai_paiement_jours", exact, sur(5)},
            {"mode_paiement_code", aucun("—"), sur(7)},
            {"reconduction_tacite", sur(7)},
            {"duree_reconduction_mois", exact, sur(5)},
            {"preavis_jours", exact, sur(5)},
            {"validation_auto", sur(7),
             aide("Décochée, la facture est créée en brouillon et attend d'être relue : elle n'est ni comptée ni "
                  "relancée d'ici "
                  "là.")},
            {"rappel_jours", exact, sur(6)},
            {"Engagement minimum", "engagement", propre, sur(6)},
            {"", "note_engagement", propre, sur(12)},
            {"notes", sur(12)},
            onglet(LIGNES, "lignes"),
            onglet(ECHEANCES, "echeances"),
            onglet(RAPPELS, "rappels"),
        },
    .lignes{{"Lignes facturées", LIGNES_ABONNEMENTS, "abonnement_id"}},
    .largeur = 860,
    .hauteur = 720,
};

}  // namespace

// The direction passed in counts only for a new contract, where initialiser puts it among the
// first values. An existing contract shows its own.
AbonnementDialog::AbonnementDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours, Sens sens)
    : FicheDialog(parent, db, FICHE_ABONNEMENT, cle, std::move(parcours)),
      nouveau_sens_(sens) {}

// propose_ is kept after the values are filled: for a new contract it stands in for the stored
// record, so corrections reports only what differs from these proposals.
void AbonnementDialog::initialiser(Row& valeurs) {
    propose_ = abonnements_reglages::valeurs_nouvel_abonnement(db());
    propose_.mettre({{"sens", nom_sens(nouveau_sens_)}, {"engagement_nombre", 0}, {"engagement_unite", "MOIS"}});
    valeurs.mettre(propose_);
}

// The window -------------------------------------------------------------------------------------------------------

wxWindow* AbonnementDialog::creer_bandeau() {
    auto* bande = new ui::Panel(this);
    bande->SetBackgroundColour(ui::C::SURFACE);
    // Created empty and filled by montrer_etat, which also hides the whole band through the parent
    // of this label. It must therefore stay a direct child of the band.
    etat_ = new ui::StaticText(bande, "", ui::bold(10), ui::C::TEXT, wxST_ELLIPSIZE_END);
    auto* pile = new wxBoxSizer(wxHORIZONTAL);
    pile->Add(etat_, 1, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::MARGE));
    bande->SetSizer(pile);
    return bande;
}

wxWindow* AbonnementDialog::creer_bouton() {
    // One panel holds both buttons so that montrer_etat can hide them together. Their labels
    // change with the status, and the handlers read the status again at the click instead of
    // relying on the label.
    actions_ = new ui::Panel(this);
    suspendre_ = new ui::Button(actions_, "Suspendre", [this] { suspendre_ou_reprendre(); });
    resilier_ =
        new ui::Button(actions_, "Résilier...", {.action = [this] { resilier_ou_reactiver(); }, .habit = ui::Habit::DANGER});
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(suspendre_, 0, wxRIGHT, FromDIP(ui::ECART));
    rangee->Add(resilier_);
    actions_->SetSizer(rangee);
    return actions_;
}

wxWindow* AbonnementDialog::creer_widget(const ChampDef& def, wxWindow* parent) {
    const std::string_view champ = def.colonne;
    if (champ == "tiers") {
        boite_tiers_ = new FieldBox(parent, "Client", true);
        auto* zone = new ui::Panel(boite_tiers_);
        // Read-only, because the name only goes with the id in tiers_: a typed name would have no
        // record behind it.
        nom_tiers_ = new ui::TextCtrl(zone, "", wxTE_READONLY);
        choisir_ = new ui::Button(zone, "Choisir...", [this] { choisir_tiers(); });
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(nom_tiers_, 1, wxEXPAND | wxRIGHT, FromDIP(6));
        rangee->Add(choisir_, 0, wxEXPAND);
        zone->SetSizer(rangee);
        boite_tiers_->poser(zone);
        return boite_tiers_;
    }
    if (champ == "periodicite") {
        auto* boite = new FieldBox(parent, "Périodicité");
        boite->poser(periodicite_ = new ui::Choice(boite));
        // At this point the control already holds the new choice; the previous period is found in
        // periode_.
        periodicite_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { changer_periode(); });
        return boite;
    }
    if (champ == "engagement") {
        engagement_ = new SaisieDuree(parent, "Engagement minimum", 0, [this] { suivre_engagement(); });
        engagement_->SetToolTip(
            "Durée pendant laquelle le contrat ne peut pas être résilié, comptée depuis son début. 0 : sans engagement.");
        return engagement_;
    }
    return note_engagement_ = new ui::StaticText(parent, "", ui::font(9), ui::C::TEXT2);
}

// The three fields stand on the contract tab, so the other tabs have nothing to link.
void AbonnementDialog::page_garnie(std::string_view titre) {
    if (titre != CONTRAT) return;
    champ("sens").sur_changement([this] { changer_sens(); });
    champ("date_debut").sur_changement([this] { suivre_engagement(); });
    champ("reconduction_tacite").sur_changement([this] { suivre_reconduction(); });
}

wxWindow* AbonnementDialog::creer_page(std::string_view cle, wxWindow* parent) {
    wxWindow* page = nullptr;
    // The page receives a function for the contract, not its values: direction, customer and
    // period can still change after the page is made, and it gets the current ones at each call.
    // The last function lets a change of the lines raise the commitment.
    if (cle == "lignes")
        page = page_lignes_ = new LignesAbonnement(
            parent, db(), lignes_, [this] { return LignesAbonnement::Contrat{sens(), tiers_.id, periode()}; },
            [this] { relever_engagement(); });
    else if (cle == "echeances")
        page = page_echeances_ = new EcheancesAbonnement(parent, db(), [this] { return laisser_agir(); }, [this] { relire(); });
    else
        page = page_rappels_ = new RappelsAbonnement(parent, db());
    // Pages are made one at a time, so a new one is filled at once with the current record.
    // montrer_pages skips those that do not exist yet.
    montrer_pages();
    return page;
}

// The record -------------------------------------------------------------------------------------------------------

Sens AbonnementDialog::sens() {
    // Anything other than ACHAT, an empty value included, counts as a sale.
    return champ("sens").valeur().vue() == "ACHAT" ? Sens::ACHAT : Sens::VENTE;
}

Duree AbonnementDialog::periode() const {
    // Without a selection the index is -1, which is raised to 0 and gives the first entry.
    // montrer_periode must have filled periodicites_ before the first call.
    return periodicites_[static_cast<std::size_t>(std::max(periodicite_->GetSelection(), 0))].duree;
}

void AbonnementDialog::montrer_periode(const Duree& periode) {
    // Starting again from the standard list removes a special period that was added for the record
    // shown before.
    periodicites_ = abonnements_model::PERIODICITES;
    auto choisie = std::ranges::find(periodicites_, periode, &abonnements_model::Periodicite::duree);
    ui::Entrees entrees;
    for (const auto& p : periodicites_) entrees.emplace_back(p.libelle);
    // A period outside the standard list goes to the end of both lists, so that an index of the
    // control still names the same entry in periodicites_. With 5 standard entries it would get
    // index 5. insert returns the iterator to use, since the old one may no longer be valid.
    if (choisie == periodicites_.end()) {
        entrees.push_back(abonnements_model::libelle_periodicite(periode));
        choisie = periodicites_.insert(choisie, {"", periode});
    }
    periodicite_->remplir(entrees);
    periodicite_->SetSelection(static_cast<int>(choisie - periodicites_.begin()));
    // The starting point for the price ratio that changer_periode works out at the next choice.
    periode_ = periode;
}

/// What stands in no field of the sheet.
void AbonnementDialog::remplir_parts() {
    const Row& lue = fiche().est_nouveau() ? propose_ : fiche().valeurs();
    tiers_ = {lue.entier("tiers_id"), lue.texte("tiers_nom")};
    nom_tiers_->mettre(tiers_.nom);
    // Both copies start equal; a later difference is how parts_modifiees knows that lines were
    // edited.
    lignes_ = lignes_lues_ = abonnements_service::lignes(db(), fiche().cle().entier());
    montrer_periode(affichage_abonnements::duree_periode(lue));
    engagement_->mettre({lue.texte("engagement_unite", "MOIS"), lue.entier("engagement_nombre")});
}

void AbonnementDialog::fiche_changee() {
    const auto id = fiche().cle().entier();
    const bool nouveau = fiche().est_nouveau();
    // The parts are refilled for another record, or when nothing was changed in them. If the same
    // record is merely refreshed while the user has unsaved lines or a new period, these stay.
    if (montree_ != id || !parts_modifiees()) remplir_parts();
    montree_ = id;
    boite_tiers_->set_label(sens() == Sens::VENTE ? "Client" : "Fournisseur");

    // Once a period was treated, its calendar would shift under it.
    const bool modifiable = !lecture_seule(),
               fige = !nouveau && db().table("echeances_abonnements").where("abonnement_id", "=", id).exists();
    for (const char* colonne : {"sens", "date_debut"}) champ(colonne).lecture_seule(!modifiable || fige);
    choisir_->Enable(modifiable && !fige);
    periodicite_->Enable(modifiable && !fige);
    // Whoever may break a commitment can still edit it once the calendar is fixed. The result is
    // kept in a member because relever_engagement must not change a locked field.
    engagement_libre_ = modifiable && (!fige || abonnements_reglages::peut_rompre());
    engagement_->Enable(engagement_libre_);

    suivre_reconduction();
    suivre_engagement();
    montrer_etat();
    montrer_pages();
    // exchange clears the flag while reading it, so the jump to the due dates happens once after a
    // creation and later refreshes leave the user on the current tab.
    if (std::exchange(cree_, false)) montrer_page(ECHEANCES);
}

void AbonnementDialog::montrer_pages() {
    if (page_lignes_) page_lignes_->montrer(!lecture_seule());
    if (page_echeances_) page_echeances_->montrer(fiche().valeurs(), !lecture_seule());
    if (page_rappels_) page_rappels_->montrer(fiche().valeurs());
}

void AbonnementDialog::montrer_etat() {
    const Row& a = fiche().valeurs();
    const std::string statut = a.texte("statut");
    // The cast gives the list a single element type; two different pointer types in the braces
    // would not compile.
    for (wxWindow* du_contrat : {static_cast<wxWindow*>(actions_), etat_->GetParent()}) du_contrat->Show(!fiche().est_nouveau());
    if (fiche().est_nouveau()) return;

    std::string etat = a.texte("numero") + " — " + affichage_abonnements::statut(a);
    if (statut == "SUSPENDU" && !a.est_vide("date_suspension"))
        etat += " " + tr("depuis le {date}", {{"date", fmt_date(a.texte("date_suspension"))}});
    if (statut == "RESILIE" && !a.est_vide("date_resiliation")) {
        etat += " " + tr("au {date}", {{"date", fmt_date(a.texte("date_resiliation"))}});
        if (!a.est_vide("motif_resiliation")) etat += " — " + a.texte("motif_resiliation");
    }
    if (a.entier("nb_reconductions") > 0) etat += " — " + tr("reconduit {n} fois", {{"n", a["nb_reconductions"]}});
    const auto engagement = Calendrier(a).fin_engagement();
    const bool en_service = statut == "ACTIF" || statut == "SUSPENDU";
    // The last day of the commitment is included: if it ends today, it is still shown. For a
    // contract that is no longer in service the commitment is left out.
    if (en_service && engagement && *engagement >= Date::aujourdhui())
        etat += " — " + tr("engagé jusqu'au {date}", {{"date", fmt_date(engagement->texte())}});
    etat_->SetLabelText(etat);
    etat_->SetForegroundColour(statut == "ACTIF" ? ui::C::TEXT : ui::C::DANGER_TEXT);

    suspendre_->SetLabel(std::string_view(statut == "SUSPENDU" ? "Reprendre" : "Suspendre"));
    // A suspended contract counts as in service, or the button could not resume it. Once it is
    // RESILIE or TERMINE this button is disabled and the other one offers to reactivate.
    suspendre_->Enable(!lecture_seule() && en_service);
    const bool fini = statut == "RESILIE" || statut == "TERMINE";
    resilier_->SetLabel(std::string_view(fini ? "Réactiver" : "Résilier..."));
    resilier_->Enable(!lecture_seule());
    // The new labels have other widths and the panels may just have been shown or hidden, so the
    // sizes are worked out again, first inside the button panel and then in the window.
    actions_->Layout();
    Layout();
}

// Lines are compared whole with the copy made at reading; customer, period and commitment are
// covered by corrections.
bool AbonnementDialog::parts_modifiees() const {
    return lignes_ != lignes_lues_ || !corrections().empty();
}

bool AbonnementDialog::confirmer_enregistrement(const Row&) {
    // The customer's box is made by this dialog, so its error is set and cleared here. An old
    // error goes first, and the contract tab is brought to the front before the button takes the
    // focus, as a control on a hidden page cannot.
    boite_tiers_->clear_error();
    if (tiers_.id) return true;
    boite_tiers_->set_error(sens() == Sens::VENTE ? tr("Choisissez le client.") : tr("Choisissez le fournisseur."));
    montrer_page(CONTRAT);
    choisir_->SetFocus();
    return false;
}

/// What no field holds, where it is not as it was.
Row AbonnementDialog::corrections() const {
    // this-> is needed: the local variable periode hides the method of the same name.
    const Duree periode = this->periode(), engagement = engagement_->duree();
    const Row& lue = fiche().est_nouveau() ? propose_ : fiche().valeurs();
    Row changees;
    const auto comparer = [&](const char* colonne, const Value& valeur) {
        // Values are compared as text, so that a number and the same number held as a string do
        // not count as a change.
        if (lue[colonne].texte() != valeur.texte()) changees.mettre(colonne, valeur);
    };
    // An empty customer is not reported as a correction; confirmer_enregistrement is what stops
    // the save in that case.
    if (tiers_.id) comparer("tiers_id", tiers_.id);
    comparer("unite_periode", periode.unite);
    comparer("intervalle", periode.nombre);
    comparer("engagement_nombre", engagement.nombre);
    // With a commitment of 0 the unit means nothing, so a different unit beside it is no change.
    if (engagement.nombre) comparer("engagement_unite", engagement.unite);
    return changees;
}

bool AbonnementDialog::ecrire(BaseModel& fiche, const std::vector<std::string>& colonnes) {
    const bool nouveau = fiche.est_nouveau();
    // The sheet has no field for numero, so a new record gets "0" before it is validated; the user
    // could not fill it in.
    if (!(nouveau ? fiche.mettre("numero", "0") : fiche).validate()) return false;  // marks the fields
    // A new contract hands over all its values, an existing one only the columns asked for, which
    // leaves the others in the database as they are.
    Row donnees = nouveau ? fiche.valeurs() : Row();
    for (const std::string& colonne : colonnes) donnees.mettre(colonne, fiche[colonne]);
    // Another station may have changed the prices of lines that nobody touched here.
    if (!nouveau && lignes_ == lignes_lues_) lignes_ = abonnements_service::lignes(db(), fiche.cle().entier());
    const auto id = abonnements_service::enregistrer(db(), donnees, lignes_, fiche.cle().entier());
    // The sheet goes on with the stored record, which after a creation brings its key and its
    // number. The parameter fiche hides the method of that name in this function.
    fiche = modeles::par_cle(db(), ABONNEMENTS, id).value();
    montree_ = -1;  // they are read again
    cree_ = nouveau;
    return true;
}

void AbonnementDialog::relire_lignes(const ListeDeLignes&) {
    // Both copies are replaced, so that freshly read lines do not pass for edited ones.
    lignes_ = lignes_lues_ = abonnements_service::lignes(db(), fiche().cle().entier());
    montrer_pages();
}

// What ties its fields -----------------------------------------------------------------------------------------------

void AbonnementDialog::changer_sens() {
    // An id has a meaning only in its own table: customer 12 is not supplier 12. The choice is
    // therefore emptied when the direction changes.
    tiers_ = {};
    nom_tiers_->mettre("");
    boite_tiers_->set_label(sens() == Sens::VENTE ? "Client" : "Fournisseur");
}

void AbonnementDialog::choisir_tiers() {
    const bool vente = sens() == Sens::VENTE;
    // The filter leaves out inactive records but keeps those where est_actif was never filled in.
    // Cancelling keeps the earlier choice and its error mark.
    const auto choisi =
        choisir_fiche(this, db(), vente ? CLIENTS : FOURNISSEURS, vente ? "Choisir le client" : "Choisir le fournisseur",
                      "(est_actif = 1 OR est_actif IS NULL)");
    if (!choisi) return;
    boite_tiers_->clear_error();
    tiers_ = {choisi->entier("id"), choisi->texte("raison_sociale")};
    nom_tiers_->mettre(tiers_.nom);
}

/// The grids of its articles have other prices, and what has no grid costs as long as it lasts: nothing is taken over unless the
/// user says so.
void AbonnementDialog::changer_periode() {
    // The ratio of the new length to the old one: from one month to three it is 3, so a price of
    // 20.00 would become 60.00. exchange returns the old period and stores the new one, and this
    // comes before the return for purchases so that periode_ follows the choice there too.
    const double duree =
        abonnements_calendrier::en_mois(periode()) / abonnements_calendrier::en_mois(std::exchange(periode_, periode()));
    if (sens() == Sens::ACHAT) return;
    using Prix = std::vector<std::pair<Row*, double>>;
    Prix prevus, calcules;
    // The lists built here hold pointers into lignes_, so no line may be added or removed until
    // both questions are answered.
    for (Row& ligne : lignes_) {
        const double actuel = ligne.reel("prix_unitaire_ht");
        const auto prix = abonnements_durees::prix_duree(db(), ligne.texte("article_code"), periode());
        const double nouveau = prix ? prix->valeur : arrondi(actuel * duree, 2);
        // Prices in cents differ by at least 0.01, so 0.004 absorbs the rounding of doubles
        // without hiding a real change. Lines with a planned price and lines with a calculated one
        // go to separate lists, as each gets its own question.
        if (std::abs(nouveau - actuel) > 0.004) (prix ? prevus : calcules).emplace_back(&ligne, nouveau);
    }
    // An empty list asks nothing, and any answer but yes leaves the lines of that list untouched.
    const auto proposer = [&](const Prix& lignes, const char* question) {
        if (lignes.empty() ||
            ui::messageBox(tr(question, {{"n", lignes.size()}}), TITRE, wxYES_NO | wxICON_QUESTION, this) != wxYES)
            return;
        for (const auto& [ligne, prix] : lignes) ligne->mettre("prix_unitaire_ht", prix);
        if (page_lignes_) page_lignes_->montrer(!lecture_seule());
    };
    proposer(prevus, a_traduire("{n} ligne(s) ont un prix prévu pour cette périodicité.\n\nReprendre ces prix sur le contrat ?"));
    proposer(calcules, a_traduire("{n} ligne(s) gardent le prix de l'ancienne périodicité.\n\nLe calculer pour la nouvelle ?"));
    // The minimum depends on the period as well as on the articles, so it is looked up even if
    // both price changes were declined.
    relever_engagement();
}

void AbonnementDialog::relever_engagement() {
    if (sens() == Sens::ACHAT || !engagement_libre_) return;
    std::vector<std::string> articles;
    for (const Row& ligne : lignes_) articles.push_back(ligne.texte("article_code"));
    const auto minimum = abonnements_durees::engagement_minimum(db(), articles, periode());
    // The commitment is only ever raised. Lengths are compared in days because their units can
    // differ: a minimum of 12 months replaces 6 months but leaves 24 months alone.
    if (!minimum || abonnements_durees::jours(engagement_->duree()) >= abonnements_durees::jours(minimum->duree)) return;
    engagement_->mettre(minimum->duree);
    suivre_engagement();
}

void AbonnementDialog::suivre_engagement() {
    // The commitment field stands before the note in the sheet, so its callback could run when
    // there is no note yet.
    if (!note_engagement_) return;
    const Duree engagement = engagement_->duree();
    // The calendar is built from what the fields hold now, not from the stored record, so the note
    // follows the typing before anything is saved.
    const auto fin = Calendrier({{"date_debut", champ("date_debut").valeur()},
                                 {"engagement_nombre", engagement.nombre},
                                 {"engagement_unite", engagement.unite}})
                         .fin_engagement();
    note_engagement_->SetLabelText(fin ? tr("Résiliable à partir du lendemain du {date}.", {{"date", fmt_date(fin->texte())}})
                                       : tr("Sans engagement : résiliable à tout moment."));
}

void AbonnementDialog::suivre_reconduction() {
    // The length of a renewal can be edited only while tacit renewal is ticked, and not at all
    // when the sheet is read-only.
    champ("duree_reconduction_mois").lecture_seule(lecture_seule() || !champ("reconduction_tacite").valeur().vrai());
}

// Its life -----------------------------------------------------------------------------------------------------------

/// What was typed is stored or given up first.
bool AbonnementDialog::laisser_agir() {
    if (!quitter_fiche()) return false;
    // If the user gave the changes up, lignes_ and the controls made here still hold them. They
    // are put back to the record's values, or parts_modifiees would go on reporting a change.
    remplir_parts();
    return true;
}

// The record is read again only when the act succeeded. A broken business rule is shown and leaves
// the sheet as it was; other exceptions pass through. The act runs before this returns, so callers
// may capture their local variables by reference.
void AbonnementDialog::agir(const std::function<void()>& acte) {
    if (!laisser_agir()) return;
    try {
        acte();
        relire();
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    }
}

void AbonnementDialog::suspendre_ou_reprendre() {
    // Suspending stops the invoicing, so its question has No as the default answer, while resuming
    // does not.
    const auto id = fiche().cle().entier();
    if (fiche().texte("statut") == "SUSPENDU") {
        if (ui::messageBox("Reprendre cet abonnement ?\n\nLes périodes commencées pendant la suspension ne seront pas facturées.",
                           "Reprendre", wxYES_NO | wxICON_QUESTION, this) == wxYES)
            agir([&] { abonnements_service::reprendre(db(), id); });
    } else if (ui::messageBox(
                   "Suspendre cet abonnement ?\n\nPlus rien ne sera facturé jusqu'à sa reprise. Les factures déjà émises "
                   "restent dues.",
                   "Suspendre", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) == wxYES) {
        agir([&] { abonnements_service::suspendre(db(), id); });
    }
}

void AbonnementDialog::resilier_ou_reactiver() {
    const auto id = fiche().cle().entier();
    const std::string statut = fiche().texte("statut");
    if (statut == "RESILIE" || statut == "TERMINE") {
        if (ui::messageBox(statut == "TERMINE" ? "Remettre cet abonnement en service ?"
                                               : "Remettre cet abonnement en service ?\n\nLes périodes commencées depuis sa "
                                                 "résiliation ne seront pas facturées.",
                           TITRE, wxYES_NO | wxICON_QUESTION, this) == wxYES)
            agir([&] { abonnements_service::reactiver(db(), id); });
        return;
    }
    const auto engagement = Calendrier(fiche().valeurs()).fin_engagement();
    ResiliationDialog dialogue(this, engagement);
    if (dialogue.ShowModal() != wxID_OK) return;
    bool rompre = false;
    // The date is compared with the last day included: an end on that very day still breaks the
    // commitment. The question is put only to users who may break one; for the others rompre stays
    // false and the service receives the request as it is.
    if (engagement && dialogue.effet && *dialogue.effet <= *engagement && abonnements_reglages::peut_rompre()) {
        rompre = ui::messageBox(tr("Cet abonnement est engagé jusqu'au {date}.\n\nRompre l'engagement et résilier quand même ?",
                                   {{"date", fmt_date(engagement->texte())}}),
                                TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
        if (!rompre) return;
    }
    agir([&] { abonnements_service::resilier(db(), id, dialogue.effet, dialogue.motif, rompre); });
    // agir does not say whether the act took place: the user may have stayed on unsaved changes,
    // or the service may have refused. The status of the record tells, and without RESILIE there
    // is nothing to report.
    if (fiche().texte("statut") != "RESILIE") return;
    std::vector<std::string> factures;
    // Looks for periods already invoiced that begin on the end date or later. The dates are
    // compared as text, which gives their true order only while both are written year first, as in
    // 2024-05-01.
    for (const Row& p : abonnements_service::echeances(db(), id))
        if (p.texte("statut") == "FACTUREE" && !p.vrai("facture_absente") && p.texte("periode_debut") >= dialogue.effet->texte())
            factures.push_back(p.texte("document_numero"));
    if (!factures.empty())
        ui::messageBox(tr("Des périodes qui commencent après la résiliation étaient déjà facturées : {factures}.\n\nCes factures "
                          "restent dues : si rien n'est dû, annulez-les ou faites un avoir.",
                          {{"factures", joindre(factures, ", ")}}),
                       TITRE, wxOK | wxICON_INFORMATION, this);
}
