/*
 * Runs the payment sheet through the hooks that FicheDialog calls: it fills a new payment,
 * rebuilds the party list when the type changes, then checks and writes. For a new payment, type
 * and party drive what follows them: the mode, the amount owed and the salary row. tiers_change_
 * tells whether the party columns come from the box or from the stored row, so it is reset each
 * time a record is loaded. Saving has two steps: confirmer_enregistrement checks the input and
 * prepares corrections_, report_ and accord_, then ecrire_parts uses report_ and accord_ to write
 * what goes with the payment. Stored payments get buttons to print, share out what is left, or
 * cancel.
 */
#include "ui/reglements/fiche_paiement.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/societe_model.h"
#include "modules/tiers_model.h"
#include "services/droits/rbac.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"
#include "services/societe/numerotation.h"
#include "ui/documents/demander_accord.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/reglements/affecter_solde_dialog.h"
#include "ui/reglements/liste_factures.h"
#include "ui/reglements/saisie_reglement.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace fiche;
using namespace reglements_model;

// type_reglement has no fixed list here, because choix builds it from the direction of the money.
// The two fields marked propre get their controls from creer_widget, which knows just "tiers" and
// takes any other for the salary row.
static const FicheDef FICHE_PAIEMENT = {
    .modele = REGLEMENTS,
    .nouveau = "Création Paiement",
    .existant = "Modification Paiement",
    .champs =
        {
            section("Règlement"),
            {"type_reglement", parmi({}), sur(4)},
            {"sens", affiche, sur(4)},
            {"numero", sur(4)},
            {"Tiers", "tiers", propre, sur(12)},
            {"date_reglement", sur(4)},
            {"date_valeur", sur(4)},
            {"mode_paiement_code", sur(4)},
            {"montant", montant, sur(4), sans_zero},
            {"reference_paiement", sur(4)},
            {"banque_nom", sur(4)},
            section("Affectation & suivi"),
            {"montant_applique", montant, affiche, sur(4)},
            {"montant_disponible", montant, affiche, sur(4)},
            {"statut", sur(4)},
            {"Salaire", "salaire", propre, sur(12)},
            {"notes"},
        },
    .largeur = 900,
};

// An unknown or empty family gives "", not null, so callers can test the first character.
static const char* libelle_famille(std::string_view famille) {
    return famille == "CLIENT"        ? a_traduire("Client")
           : famille == "FOURNISSEUR" ? a_traduire("Fournisseur")
           : famille == "EMPLOYE"     ? a_traduire("Salarié")
                                      : "";
}

/// A party gave it for what it owes, or was given it for what it is owed: not a refund.
static bool peut_solder(DatabaseWorker& db, const Row& reglement) {
    // The remainder is asked of the database last, once the family and direction fit. A client who
    // is paid, or a supplier who pays in, is a refund and gives false.
    const std::string famille = reglement.texte("tiers_type");
    return compte(reglement) && !reglement.est_vide("tiers_id") &&
           ((famille == "CLIENT" && reglement.texte("sens") == SENS_ENTREE) ||
            (famille == "FOURNISSEUR" && reglement.texte("sens") == SENS_SORTIE)) &&
           affectation_service::a_affecter(db, reglement) > 0;
}

// nouveau_ must be declared before type_choisi_ and avance_ in the class, since both are
// initialised from it after the move. Without an imposed type, money coming in starts as a
// client's payment; money going out keeps an empty type, and the user has to choose.
FichePaiement::FichePaiement(wxWindow* parent, DatabaseWorker& db, Nouveau nouveau)
    : FicheDialog(parent, db, FICHE_PAIEMENT),
      nouveau_(std::move(nouveau)),
      type_choisi_(nouveau_.type.empty() && nouveau_.sens == SENS_ENTREE ? "ENCAISSEMENT_CLIENT" : nouveau_.type),
      avance_(nouveau_.avance) {}

// nouveau_ and type_choisi_ get the values of a client's receipt because the other methods read
// them whenever the record counts as new.
FichePaiement::FichePaiement(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_PAIEMENT, cle, std::move(parcours)),
      nouveau_{.sens = SENS_ENTREE},
      type_choisi_("ENCAISSEMENT_CLIENT"),
      avance_(false) {}

const char* FichePaiement::help_id() const {
    return (fiche().est_nouveau() ? nouveau_.sens : fiche().texte("sens")) == SENS_SORTIE ? "paiements-emis" : "encaissements";
}

// What follows the save is shown once the dialog has closed, so the boxes here belong to the
// parent window and not to the sheet.
IssueFiche FichePaiement::montrer() {
    const IssueFiche issue = FicheDialog::montrer();
    if (!message_.empty()) ui::messageBox(message_, "Report enregistré", wxOK | wxICON_INFORMATION, GetParent());
    if (issue == IssueFiche::CREEE) {
        const std::string numero = get_result()->texte("numero");
        // Who gives money for what he owes says which invoices it settles, or nobody knows that they are paid.
        const Row reglement = db().table("reglements").where("numero", "=", numero).first().value_or(Row());
        // The payment was read back by its number, so the test is on what was stored, not on what
        // was typed. The dialog opens only if some invoice is still unpaid, otherwise there is
        // nothing to share the money out to.
        if (peut_solder(db(), reglement) && rbac().can(REGLEMENTS.table, "UPDATE") &&
            !affectation_service::factures_non_soldees(db(), reglement.texte("tiers_type"), reglement.entier("tiers_id")).empty())
            AffecterSoldeDialog(GetParent(), db(), reglement).ShowModal();
    }
    return issue;
}

// Returns false when the right is missing, the reason is left empty, or the cancellation throws;
// in this last case the refusal has already been shown.
bool annuler_paiement(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    if (!refus::exiger_droit(parent, REGLEMENTS.table, "UPDATE")) return false;
    // Looked up before the question, so that the user knows of the second cancellation before
    // giving a reason.
    const std::string moitie = tresorerie_service::autre_moitie(db, numero);
    const std::string motif =
        demander_texte(parent, "Annuler ce paiement", "Motif (chèque sans provision, erreur de saisie…)",
                       demande_d_annulation("Annuler ce paiement",
                                            moitie.empty() ? ""
                                                           : tr("C'est la moitié d'une opération : l'autre, {numero}, sera "
                                                                "annulée avec elle.",
                                                                {{"numero", moitie}})));
    if (motif.empty()) return false;
    try {
        Accord accord;
        // The same accord goes to the question and, by reference, to the service, so what the user
        // agrees to reaches the cancellation.
        return demander_accord(parent, accord, [&] { reglements_service::annuler(db, numero, motif, nullptr, accord); });
    } catch (...) {
        refus::montrer(parent, refus::ENREGISTREMENT);
        return false;
    }
}

// The payment ----------------------------------------------------------------------------------------------------------

bool FichePaiement::est_mouvement() const {
    // Both figee and details need this answer, so the last one is kept with its number and the
    // database is asked again only when the number changes. The cache starts as an empty number
    // with false, so a record without a number is answered without a query.
    const std::string numero = fiche().texte("numero");
    if (mouvement_.first != numero) mouvement_ = {numero, tresorerie_service::est_mouvement(db(), numero)};
    return mouvement_.second;
}

// A new payment is never frozen. A stored one is, as soon as part of it is allocated, it no longer
// counts, or it is a movement; the movement comes last because it may need a query.
bool FichePaiement::figee() const {
    const Row& reglement = fiche().valeurs();
    return !fiche().est_nouveau() &&
           (etat_affectation(reglement) != Affectation::AUCUNE || !compte(reglement) || est_mouvement());
}

// A new payment takes its family from type_choisi_, which changer_type updates before it calls
// presenter. A stored one also gives its direction to find the family.
std::string FichePaiement::titre() const {
    const Row& reglement = fiche().valeurs();
    const bool nouveau = fiche().est_nouveau();
    const char* famille = libelle_famille(nouveau ? famille_tiers(type_choisi_)
                                                  : famille_tiers(reglement.texte("type_reglement"), reglement.texte("sens")));
    return *famille ? tr("{titre} {tiers}", {{"titre", FicheDialog::titre()}, {"tiers", tr(famille)}}) : FicheDialog::titre();
}

// The first reason that applies wins: a cancelled movement is described as cancelled, and a
// movement is never described by its allocation. The creation and modification dates appear only
// when nothing restricts the payment.
std::string FichePaiement::details() const {
    if (fiche().est_nouveau()) return tiroir_;
    const Row& reglement = fiche().valeurs();
    if (!compte(reglement)) return tr("Paiement annulé ou refusé — consultation seule");
    if (est_mouvement()) return tr("Mouvement de trésorerie — il ne se corrige pas, il s'annule");
    switch (etat_affectation(reglement)) {
        case Affectation::PARTIELLE: return tr("Paiement partiellement affecté — seule l'affectation du solde est possible");
        case Affectation::TOTALE: return tr("Paiement totalement affecté — consultation seule");
        default: break;
    }
    std::string audit = reglement.est_vide("date_creation")
                            ? ""
                            : tr("Créé le {date}", {{"date", fmt_date(reglement.texte("date_creation"), true)}});
    if (!reglement.est_vide("date_modification"))
        audit += " " + tr("· modifié le {date}", {{"date", fmt_date(reglement.texte("date_modification"), true)}});
    return audit;
}

std::vector<modeles::Choix> FichePaiement::choix(const ChampDef& def) const {
    const std::string_view colonne = def.colonne;
    const std::string sens = fiche().est_nouveau() ? nouveau_.sens : fiche().texte("sens");
    std::vector<modeles::Choix> entrees;
    if (colonne == "mode_paiement_code") return modeles::choix_parmi(db(), MODES_PAIEMENT, tiers_model::EST_ARGENT);
    // Only these two statuses can be set by hand, and their labels are rebuilt because the wording
    // depends on the direction.
    if (colonne == "statut") {  // the others follow from what becomes of the payment
        entrees = FicheDialog::choix(def);
        std::erase_if(entrees,
                      [](const modeles::Choix& c) { return c.valeur.vue() != "EN_ATTENTE" && c.valeur.vue() != "ENCAISSE"; });
        for (modeles::Choix& c : entrees) c.libelle = libelle_statut(Row{{"sens", sens}, {"statut", c.valeur}});
        return entrees;
    }
    if (colonne != "type_reglement") return FicheDialog::choix(def);
    // The empty entry exists only while no type is chosen; after changer_type has stored one, a
    // rebuilt list no longer offers it.
    if (fiche().est_nouveau() && type_choisi_.empty()) entrees.push_back({{}, "(à choisir)"});
    // An imposed type leaves a single entry, provided that it belongs to the list of this
    // direction.
    for (const char* type : sens == SENS_SORTIE ? TYPES_SORTIE : TYPES_ENTREE)
        if (nouveau_.type.empty() || nouveau_.type == type) entrees.push_back({type, libelle({{"type_reglement", type}})});
    return entrees;
}

void FichePaiement::initialiser(Row& valeurs) {
    const bool sortie = nouveau_.sens == SENS_SORTIE;
    // A failure to preview the number must not keep the sheet from opening: the field then stays
    // empty, and confirmer_enregistrement reserves a number for an empty field as it does for an
    // untouched one.
    apercu_ = sans_echec("ui.reglements.fiche_paiement", std::string(),
                         [&] { return numerotation::apercu(db(), sortie ? "RGF" : "RGL"); });
    // With no type chosen yet, the mode is that of an expense. It is remembered in mode_propose_
    // so that proposer_mode can tell it from a mode the user picked.
    mode_propose_ = societe_model::mode_paiement(
        db(),
        {.type = type_choisi_.empty() ? "DEPENSE" : type_paiement(type_choisi_), .repli_premier_actif = true, .a_credit = false});
    valeurs.mettre({{"sens", nouveau_.sens},
                    {"type_reglement", type_choisi_},
                    {"numero", apercu_},
                    {"date_valeur", valeurs["date_reglement"]},
                    {"mode_paiement_code", mode_propose_},
                    {"statut", "EN_ATTENTE"}});
}

std::string FichePaiement::type() {
    return champ("type_reglement").valeur().texte();
}

double FichePaiement::montant() {
    return champ("montant").valeur().reel();
}

void FichePaiement::page_garnie(std::string_view) {
    champ("mode_paiement_code").sur_changement([this] { suivre_le_mode(); });
}

void FichePaiement::fiche_changee() {
    // Must come before lire_tiers, which puts the stored name back in the box only while the party
    // is unchanged.
    tiers_change_ = false;
    lire_tiers();
    if (fiche().est_nouveau()) {
        // Focus waits for the pending events, so that it is set after the sheet has finished
        // loading. An empty type comes first, since the party list depends on it.
        CallAfter([this] {  // what is given first
            (type().empty() ? champ("type_reglement").controle() : tiers_choisi_->champ())->SetFocus();
        });
        suivre_le_mode();
        inviter();
    } else {
        const Row& reglement = fiche().valeurs();
        const auto etat = etat_affectation(reglement);
        // The remainder shown is computed afresh, by the same call that peut_solder uses to decide
        // on the button below.
        if (compte(reglement)) champ("montant_disponible").remplir(affectation_service::a_affecter(db(), reglement));
        affecter_->Show(etat != Affectation::TOTALE && peut_solder(db(), reglement));
        annuler_->Show(compte(reglement) && rbac().can(REGLEMENTS.table, "UPDATE"));
        // Showing or hiding a button does not move its neighbours by itself in wxWidgets; the row
        // has to be laid out again.
        actions_->Layout();
    }
    tiers_choisi_->Enable(!lecture_seule());
    montrer_salaire();
}

// The party ------------------------------------------------------------------------------------------------------------

wxWindow* FichePaiement::creer_widget(const ChampDef& def, wxWindow* parent) {
    if (std::string_view(def.colonne) == "tiers") {
        // The type is watched from here because its handler refills the party box created just
        // below.
        champ("type_reglement").sur_changement([this] { changer_type(); });
        boite_tiers_ = new FieldBox(parent, "Tiers");
        boite_tiers_->poser(tiers_choisi_ = new SearchableComboBox(boite_tiers_, "(aucun tiers)", [this] { changer_tiers(); }));
        return boite_tiers_;
    }
    ligne_salaire_ = new FieldBox(parent, "Bulletin à régler");
    ligne_salaire_->poser(salaire_ = new ui::Choice(ligne_salaire_, {}));
    salaire_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { choisir_bulletin(); });
    return ligne_salaire_;
}

// Only a new payment has the banner. For a stored one du_ stays null, which makes lire_du return
// at once; inviter does not test it and is called only where the banner exists.
wxWindow* FichePaiement::creer_bandeau() {
    if (!fiche().est_nouveau()) return nullptr;
    du_ = new BandeauDu(this);
    return du_;
}

void FichePaiement::changer_type() {
    // Set before lire_tiers, so that the stored name, which may belong to another family, is not
    // put back.
    tiers_change_ = true;
    type_choisi_ = type();
    // A tax waits for no invoice: once paid, it is.
    if (fiche().est_nouveau()) champ("statut").mettre(famille_tiers(type_choisi_).empty() ? "ENCAISSE" : "EN_ATTENTE");
    // type_choisi_ and the status are already up to date here, as the title depends on the first.
    // The party list is reset next, because the mode, the amount owed and the salary row all
    // depend on the party.
    presenter();
    lire_tiers();
    proposer_mode();
    lire_du();
    montrer_salaire();
}

void FichePaiement::lire_tiers() {
    const std::string famille = famille_tiers(type(), fiche().est_nouveau() ? "" : fiche().texte("sens"));
    const char* libelle = libelle_famille(famille);
    boite_tiers_->set_label(*libelle ? tr("Tiers — {famille}", {{"famille", tr(libelle)}}) : tr("Tiers"));
    // tiers_ and the entries of the box are emptied and refilled together: tiers() uses the
    // position chosen in the box as an index into tiers_.
    tiers_.clear();
    tiers_choisi_->set_items({});
    if (!tiers_change_) tiers_choisi_->mettre(fiche().texte("tiers_nom"));
    // The query captures only the family, by value, and uses the connection it is handed; the
    // controls are touched only in the second function.
    lecture_tiers_.demander(
        db(), [famille](DatabaseWorker& db) { return reglements_model::tiers(db, famille); },
        [this](std::vector<modeles::Choix> tiers) {
            // Taken when the list arrives, not when it is asked for, so that what was typed in
            // between survives the refill.
            const std::string tape = tiers_choisi_->valeur();
            tiers_ = std::move(tiers);
            ui::Entrees noms;
            for (const auto& t : tiers_) noms.push_back(t.libelle);
            tiers_choisi_->set_items(std::move(noms));
            // A stored party is found by its identifier, so a renamed one is still selected. One
            // that is no longer in the list keeps its name with a mark, and tiers() goes on
            // returning the stored columns until the user changes it.
            const auto connu = std::ranges::find(tiers_, fiche()["tiers_id"], &modeles::Choix::valeur);
            if (tiers_change_ || fiche().est_nouveau() || tape.empty())
                tiers_choisi_->mettre(tape);
            else if (connu == tiers_.end())
                tiers_choisi_->mettre(tape + " " + tr("(hors liste)"));
            else
                tiers_choisi_->choisir(static_cast<int>(connu - tiers_.begin()));
        });
}

void FichePaiement::changer_tiers() {
    tiers_change_ = true;
    proposer_mode();
    lire_du();
    montrer_salaire();
}

void FichePaiement::inviter() {
    const std::string genre = type();
    du_->vider(genre == "ENCAISSEMENT_CLIENT"    ? tr("Choisissez un client pour voir ce qu'il doit.")
               : genre == "PAIEMENT_FOURNISSEUR" ? tr("Choisissez un fournisseur pour voir ce qui lui est dû.")
                                                 : "");
}

/// Who pays is told what he owes, and pays it unless another amount is typed.
void FichePaiement::lire_du() {
    if (!du_) return;
    const std::string genre = type();
    const bool client = genre == "ENCAISSEMENT_CLIENT";
    // Only a client's payment and a supplier's payment have a debt to show; for other types the
    // identifier stays empty and the proposal goes back to zero.
    const Value id = client || genre == "PAIEMENT_FOURNISSEUR" ? tiers()["tiers_id"] : Value();
    const auto montrer = [this](bool connu, double montant) {
        // Only an amount of zero or the last one proposed is replaced. If 120 was proposed and
        // left alone, a party who owes 80 changes it to 80; if the user had typed 50, it stays 50.
        // A negative debt proposes 0.
        ChampFiche& champ = this->champ("montant");
        if (const double saisi = champ.valeur().reel(); saisi == 0 || saisi == montant_propose_)
            champ.mettre(montant_propose_ = std::max(0.0, montant));
        if (!connu) inviter();
    };
    if (id.est_vide()) return lecture_du_.oublier(), montrer(false, 0);
    const auto famille = client ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    lecture_du_.demander(
        db(), [=](DatabaseWorker& db) { return dettes::de(db, famille, id); },
        [=, this](const dettes::Du& du) {
            du_->montrer(famille, du);
            // Rounded to the currency first, because the proposal is later compared with the field
            // by exact equality.
            montrer(true, Devise(db()).arrondir(du.montant));
        });
}

/// The columns that name the party; empty ones without any.
Row FichePaiement::tiers() {
    const int choisi = tiers_choisi_->choisie();
    // An untouched stored party is returned from the record, without the list, which may not have
    // arrived or may not contain it.
    if (!tiers_change_ && !fiche().est_nouveau())
        return {{"tiers_type", fiche()["tiers_type"]}, {"tiers_id", fiche()["tiers_id"]}, {"tiers_nom", fiche()["tiers_nom"]}};
    // Explicit nulls, so that writing these columns clears a former party instead of leaving it in
    // place.
    if (choisi < 0) return {{"tiers_type", nullptr}, {"tiers_id", nullptr}, {"tiers_nom", nullptr}};
    const auto& [id, libelle] = tiers_[static_cast<std::size_t>(choisi)];
    // The name is what follows the first separator: "C01 — Durand — Lyon" gives "Durand — Lyon",
    // and a label without a separator is taken whole. The separator's length is counted in bytes,
    // as find counts.
    const auto nom = libelle.find(" — ");
    return {{"tiers_type", famille_tiers(type())},
            {"tiers_id", id},
            {"tiers_nom", nom == libelle.npos ? libelle : libelle.substr(nom + std::string_view(" — ").size())}};
}

/// A mode that the user chose stays.
void FichePaiement::proposer_mode() {
    if (!fiche().est_nouveau()) return;
    ChampFiche& mode = champ("mode_paiement_code");
    // A mode that is neither empty nor the last proposal was chosen by the user, so changing the
    // type or the party leaves it alone.
    if (!mode.valeur().est_vide() && !(mode.valeur() == mode_propose_)) return;
    const Row payeur = tiers();
    const std::string propose = societe_model::mode_paiement(db(), {.type = type_paiement(type()),
                                                                    .tiers_type = payeur.texte("tiers_type"),
                                                                    .tiers_id = payeur.entier("tiers_id"),
                                                                    .repli_premier_actif = true,
                                                                    .a_credit = false});
    if (propose.empty()) return;
    mode.mettre(propose);
    // Read back from the field, so that the next comparison is between two values in the field's
    // own form.
    mode_propose_ = mode.valeur();
    suivre_le_mode();
}

void FichePaiement::suivre_le_mode() {
    if (!fiche().est_nouveau()) return;
    tiroir_ = dire_le_tiroir(db(), champ("mode_paiement_code").valeur().texte());
    ecrire_details();
}

// Writing --------------------------------------------------------------------------------------------------------------

bool FichePaiement::confirmer_enregistrement(const Row& saisies) {
    // Leftovers of an attempt that was refused must not be written with the next one, above all a
    // report_ that would become a second payment.
    corrections_ = report_ = {};
    message_.clear();
    if (type().empty()) return true;  // refused, and the field says why
    if (montant() <= 0) {
        champ("montant").set_error(tr("La valeur doit être positive (> 0)."));
        champ("montant").controle()->SetFocus();
        return false;
    }
    const bool nouveau = fiche().est_nouveau();
    // A name that stands for nobody is a slip, and so is none where somebody is paid or pays: the money would be on no account.
    boite_tiers_->clear_error();
    const bool sans_nom = tiers_choisi_->valeur().empty();
    // An existing party is checked only if it was touched, so a stored one missing from the list
    // does not block saving. Text that matches no entry is refused for every type; an empty box is
    // refused only when the type has a family and is not a salary.
    if ((nouveau || tiers_change_ || tiers_choisi_->champ()->IsModified()) && tiers_choisi_->choisie() < 0 &&
        (!sans_nom || (!est_salaire() && !famille_tiers(type()).empty()))) {
        boite_tiers_->set_error(sans_nom ? tr("Ce champ est obligatoire.") : tr("Choisissez une valeur de la liste."));
        tiers_choisi_->champ()->SetFocus();
        return false;
    }
    if (est_salaire() && !controler_salaire()) return false;
    accord_ = {};
    const Row avant = nouveau ? Row() : fiche().valeurs();
    Row apres = Row(avant).mettre(saisies);
    // The funds must cover both payments, as the carried-over part leaves by the same mode: 1000
    // here and 200 in report_ are checked as 1200. For this reason the salary check comes before
    // this one.
    apres.mettre("montant", montant() + report_.reel("montant"));
    if (nouveau) apres.mettre("sens", nouveau_.sens);
    if (!demander_accord(this, accord_, [&] { reglements_service::exiger_fonds(db(), avant, apres, accord_); })) return false;
    // This assignment replaces the whole row, so it must come before the amount, the notes and the
    // number are added.
    if (nouveau || tiers_change_) corrections_ = tiers();
    // The salary check ran after saisies was gathered, so amount and notes are read again from the
    // fields.
    if (est_salaire()) corrections_.mettre({{"montant", montant()}, {"notes", champ("notes").valeur()}});
    if (nouveau) {
        BaseModel essai(db(), REGLEMENTS, Row(saisies).mettre(corrections_));
        const std::string numero = saisies.texte("numero");
        // A number that the user typed is kept. The proposed one is only a preview, so it is
        // replaced by a reserved one; the dash stands in for it during the trial validation.
        if (numero.empty() || numero == apercu_) {
            essai.mettre("numero", "-");
            if (!essai.validate()) return true;  // its errors are shown before a number is spent
            corrections_.mettre("numero", reglements_service::reserver(db(), nouveau_.sens));
        }
    }
    // Reserved last, after the payment's own number, when no check is left that could send the
    // user back to the sheet. It is an outgoing number, like the salary it goes with.
    if (!report_.empty()) report_.mettre("numero", reglements_service::reserver(db(), SENS_SORTIE));
    return true;
}

void FichePaiement::ecrire_parts(BaseModel& reglement) {
    if (est_salaire()) versements_service::tenir_employe(db(), employe());
    // What is owed is checked again only if the employee may receive more: lowering 1000 to 900
    // skips it, while 1100, a new payment or another party goes through it.
    const bool verse_plus =
        fiche().est_nouveau() || tiers_change_ || reglement["montant"].reel() > reglement.stocke().reel("montant");
    if (est_salaire() && verse_plus) versements_service::exiger_du(db(), employe(), reglement.valeurs());
    // A new payment is handed over with an empty former state, an existing one with the values
    // stored before this change.
    reglements_service::suivre_fiche(db(), reglement.cle(), fiche().est_nouveau() ? Row() : reglement.stocke());
    if (report_.empty()) return;
    // The second payment takes its party and mode from the first as written, so the two cannot
    // differ. It reuses the accord given for their total.
    for (const char* colonne : {"tiers_type", "tiers_id", "tiers_nom", "mode_paiement_code"})
        report_.mettre(colonne, reglement[colonne]);
    reglements_service::ecrire(db(), report_, {.accord = accord_});
}

// Acts on a stored payment -----------------------------------------------------------------------------------------------

wxWindow* FichePaiement::creer_bouton() {
    // A new payment has nothing to print or cancel, so the three pointers stay null; fiche_changee
    // uses them only for a stored one.
    if (fiche().est_nouveau()) return nullptr;
    actions_ = new ui::Panel(this);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto bouton = [&](const char* libelle, ui::Button::Options options) {
        auto* b = new ui::Button(actions_, libelle, std::move(options));
        rangee->Add(b, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
        return b;
    };
    bouton("Imprimer le reçu", {.action = [this] { apercu_piece(this, db(), PiecePdf::RECU, fiche().texte("numero")); }});
    affecter_ = bouton("Affecter le solde", {.action = [this] { affecter_solde(); }, .habit = ui::Habit::PRIMAIRE});
    annuler_ = bouton("Annuler ce paiement", {.action = [this] { annuler_paiement(); }, .habit = ui::Habit::DANGER});
    annuler_->SetToolTip("Un chèque refusé, une erreur : ce qu'il réglait est de nouveau dû.");
    actions_->SetSizer(rangee);
    return actions_;
}

void FichePaiement::affecter_solde() {
    // The sheet must agree to be left before the dialog opens, because the dialog works on the
    // record's values and a success closes the sheet.
    if (!refus::exiger_droit(this, REGLEMENTS.table, "UPDATE") || !quitter_fiche()) return;
    if (AffecterSoldeDialog(this, db(), fiche().valeurs()).ShowModal() == wxID_OK) terminer(IssueFiche::MODIFIEE);
}

void FichePaiement::annuler_paiement() {
    // The leading colons call the free function; without them the method would call itself with
    // the wrong arguments. The sheet closes only if something was cancelled.
    if (::annuler_paiement(this, db(), fiche().texte("numero"))) terminer(IssueFiche::MODIFIEE);
}
