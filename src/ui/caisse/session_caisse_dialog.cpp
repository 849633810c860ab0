/*
 * Shows one cash register session in a dialog, where a user with the right permission can add or
 * correct movements, pause the session, close it for good or reopen it. `sessions_caisse` supplies
 * the balances and does the writing, while this code collects input, asks about doubtful amounts
 * and shows refusals. Two small dialogs only gather values, one for an opposite movement and one
 * for a drawer count; their caller does the write after OK. Writes go through agir, which reports
 * an exception and then calls montrer to reread the session and reset the controls. The row in
 * session_ is only as fresh as the last montrer, so compter and rouvrir call it before they decide
 * anything.
 */
#include "ui/caisse/session_caisse_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "services/caisse/tickets_attente.h"
#include "services/droits/rbac.h"
#include "services/droits/salaires.h"
#include "services/societe/modules_optionnels.h"
#include "ui/caisse/dialogue_tactile.h"
#include "ui/caisse/impression_caisse.h"
#include "ui/caisse/journal_caisse_dialog.h"
#include "ui/outils/ecran.h"
#include "ui/outils/patienter.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C;

namespace {

// The resource on which rights are checked: CREATE or UPDATE allows changes, VIEW allows the
// printed papers.
constexpr Ressource RESSOURCE = "sessions_caisse";

// Returns the label marked for translation but still untranslated, so a caller that builds a
// sentence with it must pass it through tr.
const char* libelle_type(bool entree) {
    return entree ? a_traduire("Entrée") : a_traduire("Sortie");
}

// The sign comes from the type of the movement and not from its amount: an amount of 50 reads as
// +50 for an entry and as -50 for any other type.
std::string montant_signe(const Row& mouvement, std::string_view colonne) {
    const bool entree = mouvement.texte("type_mouvement") == sessions_caisse::ENTREE;
    return (entree ? "+" : "-") + cellule::montant.texte(mouvement, colonne);
}

// The second item of each column is the field read from the row, so it must match a column that
// the query in montrer returns. The amount has its own formatter because its sign depends on
// another field of the same row.
const VirtualListCtrl::Def MOUVEMENTS = {.colonnes = {{"Date", "date_mouvement", 130, cellule::instant},
                                                      {"Type", "type_mouvement", 70},
                                                      {"Montant", "montant", 110, {montant_signe, Alignement::DROITE}},
                                                      {"Libellé", "libelle", 280},
                                                      {"Bénéficiaire", "beneficiaire", 130},
                                                      {"Catégorie", "categorie", 110},
                                                      {"Utilisateur", "utilisateur_login", 110}},
                                         .choix = {"mouvements_session", "Mouvements de la session", {"Catégorie"}},
                                         .modele = &MOUVEMENTS_CAISSE};

/// The opposite movement: how much of it, and why.
class CorrectionDialog : public ui::Dialog {
public:
    // Proposes the full original amount and a label that cites the movement's id, so accepting
    // both cancels the whole movement. The text names the original direction and the opposite one,
    // since the user chooses no direction here.
    CorrectionDialog(wxWindow* parent, const Row& mouvement, const Montants& montants) : Dialog(parent, "Corriger un mouvement") {
        aide_ = "caisse-session";
        SetBackgroundColour(C::SURFACE);
        const bool entree = mouvement.texte("type_mouvement") == sessions_caisse::ENTREE;
        auto* corps = new ui::Panel(this);
        auto* texte = new ui::StaticText(
            corps,
            tr("Mouvement d'origine : {type} {montant} — « {libelle} ».\nLa correction sera enregistrée comme une nouvelle "
               "écriture « {sens} » qui référence celle-ci ; l'original reste inchangé.",
               {{"type", tr(libelle_type(entree))},
                {"montant", montants(mouvement.reel("montant"))},
                {"libelle", mouvement["libelle"]},
                {"sens", tr(libelle_type(!entree))}}));
        texte->Wrap(FromDIP(460));
        montant_ = new FormField(corps, "Montant de la correction",
                                 {.obligatoire = true, .defaut = nombre_en_texte(mouvement.reel("montant")), .a_droite = true});
        libelle_ = new FormField(corps, "Libellé",
                                 {.obligatoire = true,
                                  .defaut = tr("Correction du mouvement #{id} : {libelle}",
                                               {{"id", mouvement["id"]}, {"libelle", mouvement["libelle"]}})});
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(texte, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::MARGE));
        pile->Add(montant_, 0, wxEXPAND);
        pile->Add(libelle_, 0, wxEXPAND);
        corps->SetSizer(pile);
        composer(new ui::Entete(this, "Corriger un mouvement"), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "✓  Enregistrer", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
        CentreOnParent();
        // With the proposed amount selected, the first digit typed replaces it: a partial
        // correction needs no erasing.
        montant_->ctrl()->SetFocus();
        montant_->ctrl()->SelectAll();
    }
    // Empty or unreadable text counts as 0, which valider refuses; after wxID_OK the amount is
    // therefore above zero.
    double montant() const { return affichage::lire_montant(montant_->valeur()).value_or(0); }
    std::string libelle() const { return libelle_->valeur(); }

private:
    // Closes the dialog only on a positive amount. Otherwise the error stays on the field and the
    // dialog remains open with what was typed.
    void valider() {
        if (montant() > 0) return EndModal(wxID_OK);
        montant_->set_error("Montant invalide.");
        montant_->ctrl()->SetFocus();
    }

    FormField *montant_, *libelle_;
};

/// Someone scans into any field that has the keyboard: as at the till, a number that nobody means is asked about.
bool est_voulu(wxWindow* parent, const char* titre, double montant) {
    // Up to and including MONTANT_ENORME the first test is true and no question appears. Above it
    // only an explicit Yes passes: No is the default button, so the Enter that a scanner sends
    // after its code can't accept the number.
    return montant <= tactile::MONTANT_ENORME ||
           ui::messageBox(tr("{valeur} : est-ce bien ce que vous voulez saisir ?", {{"valeur", affichage::quantite(montant)}}),
                          titre, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, parent) == wxYES;
}

/// What was counted in the drawer, if anybody counted.
class ComptageDialog : public ui::Dialog {
public:
    // `theorique` is both shown and handed back with the count. `avertissement` must point to a
    // string, empty for no warning, because its first character is read below. `fond` tells the
    // plausibility check that the count opens a session instead of ending one.
    ComptageDialog(wxWindow* parent, const char* titre, double theorique, const Montants& montants, const char* avertissement,
                   bool fond = false)
        : Dialog(parent, titre),
          theorique_(theorique),
          fond_(fond) {
        aide_ = "caisse-session";
        SetBackgroundColour(C::SURFACE);
        auto* corps = new ui::Panel(this);
        corps->SetMinSize(FromDIP(wxSize(440, -1)));
        compte_ = new FormField(corps, "Solde réel compté (optionnel)",
                                {.indice = "Laisser vide si identique au solde théorique", .a_droite = true});
        notes_ = new FormField(corps, "Notes", {.multiligne = true});
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(new ui::StaticText(corps, tr("Solde théorique : {montant}", {{"montant", montants.avec_devise(theorique)}}),
                                     ui::bold(12)),
                  0, wxBOTTOM, FromDIP(ui::MARGE));
        pile->Add(compte_, 0, wxEXPAND);
        pile->Add(notes_, 0, wxEXPAND);
        if (*avertissement) {
            auto* texte = new ui::StaticText(corps, avertissement, ui::font(10), C::RED);
            texte->Wrap(FromDIP(420));
            pile->Add(texte, 0, wxEXPAND);
        }
        corps->SetSizer(pile);
        composer(new ui::Entete(this, titre), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "✓  Confirmer", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
        CentreOnParent();
        compte_->ctrl()->SetFocus();
    }
    // An empty field gives no amount at all, which differs from a counted 0. `attendu` is the
    // balance that was on screen during the count, not one read again, so it still says what the
    // cashier compared the drawer with.
    sessions_caisse::Comptage comptage() const {
        return {.especes = affichage::lire_montant(compte_->valeur()), .notes = notes_->valeur(), .attendu = theorique_};
    }

private:
    // An empty field passes, since counting is optional. Text that isn't an amount is refused, and
    // a readable amount must pass the doubt check or be confirmed by the user.
    void valider() {
        const auto compte = affichage::lire_montant(compte_->valeur());
        if (!compte && !compte_->valeur().empty()) {
            compte_->set_error("Solde réel invalide.");
            return compte_->ctrl()->SetFocus();
        }
        // The check returns the question to ask, or an empty string when there is no doubt.
        // Without a count there is nothing to doubt, so the dialog closes at once.
        const std::string doute = compte ? tactile::doute_sur_comptage(*compte, theorique_, fond_) : "";
        if (doute.empty() || ui::messageBox(doute, "Solde réel", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) == wxYES)
            return EndModal(wxID_OK);
        // Reached when the user answers No to the doubt: the count is still in the field, ready to
        // be changed.
        compte_->ctrl()->SetFocus();
    }

    // Fixed for the life of the dialog, so the figure shown, the one checked against and the one
    // returned are the same.
    const double theorique_;
    const bool fond_;  // of a session that begins
    FormField *compte_, *notes_;
};

}  // namespace

// The session is read in the initialisers because the title and header already need it. The rights
// are also read once here, so a change to them while the window is open has no effect on
// modifiable_.
SessionCaisseDialog::SessionCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id)
    : Dialog(parent, "Session de caisse"),
      db_(db),
      session_id_(session_id),
      montants_(db),
      modifiable_(rbac().can(RESSOURCE, "CREATE") || rbac().can(RESSOURCE, "UPDATE")),
      session_(sessions_caisse::lire(db, session_id)) {
    aide_ = "caisse-session";
    SetBackgroundColour(C::SURFACE);
    const std::string titre = tr("Session {numero}", {{"numero", session_["numero"]}});
    const std::string caisse = db.fetch_scalar("SELECT libelle FROM caisses WHERE id = ?", {session_["caisse_id"]}).texte("—");
    SetTitle(en_wx(titre));
    rouvrir_ = new ui::Button(this, "↻  Réouvrir la session", [this] { rouvrir(); });
    pause_ = new ui::Button(this, "Fermer la session", [this] { compter(false); });
    cloture_ = new ui::Button(this, "Clôturer la session", {.action = [this] { compter(true); }, .habit = ui::Habit::DANGER});
    // C++ doesn't fix the order in which creer_corps and creer_papiers run as arguments of one
    // call, so neither may rely on widgets that the other creates.
    composer(new ui::Entete(this, titre,
                            tr("{caisse} — {caissier}, depuis le {instant}",
                               {{"caisse", caisse},
                                {"caissier", session_["caissier_login"]},
                                {"instant", fmt_date(session_.texte("date_ouverture"), true)}})),
             creer_corps(), {rouvrir_, pause_, cloture_, new ui::Button(this, "Fermer", {.id = wxID_CANCEL})}, creer_papiers());
    // Must come after composer: it fills the labels and list made by creer_corps and shows or
    // hides the three session buttons.
    montrer();
    ecran::dimensionner(this, FromDIP(wxSize(920, 660)), {820, 500});
    CentreOnParent();
    // On a session that takes no movements, or for a user without rights, the form is disabled and
    // gets no focus.
    if (formulaire_->IsEnabled()) montant_->ctrl()->SetFocus();
}

wxWindow* SessionCaisseDialog::creer_corps() {
    auto* corps = new ui::Panel(this);
    etat_ = new ui::Pilule(corps, "", ui::Etat::INFO, 10);
    solde_ = new ui::StaticText(corps, "", ui::bold(13));
    auto* figures = new wxBoxSizer(wxHORIZONTAL);
    figures->Add(etat_, 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(ui::MARGE));
    fond_ = new ui::StaticText(corps, "");
    figures->Add(fond_, 1, wxALIGN_CENTRE_VERTICAL);
    figures->Add(solde_, 0, wxALIGN_CENTRE_VERTICAL);

    mouvements_ = new VirtualListCtrl(corps, MOUVEMENTS);
    mouvements_->SetMinSize(FromDIP(wxSize(500, 120)));
    mouvements_->set_texte_vide(tr("Aucun mouvement dans cette session."));
    // Both events are needed: without the second, the correction button would stay enabled after
    // the selection is cleared.
    for (const auto& evenement : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        mouvements_->Bind(evenement, [this](wxListEvent&) { activer(); });
    corriger_ = new ui::Button(corps, "↺  Corriger la ligne sélectionnée", [this] { corriger(); });

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(figures, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(mouvements_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(corriger_, 0, wxALIGN_RIGHT | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(creer_formulaire(corps), 0, wxEXPAND);
    issues_ = new ui::StaticText(corps,
                                 "Fermer la session : pour une pause, elle pourra être rouverte. Clôturer la session : pour de "
                                 "bon. Fermer : quitte seulement cette fenêtre.",
                                 ui::font(9), C::TEXT2);
    pile->Add(issues_, 0, wxALIGN_RIGHT);
    corps->SetSizer(pile);
    return corps;
}

// Without the VIEW right the panel is still returned, only empty, so the layout gets a window in
// either case. The X / Z button also needs the POS module to be open.
wxWindow* SessionCaisseDialog::creer_papiers() {
    auto* papiers = new ui::Panel(this);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto bouton = [&](const char* libelle, ui::Action action) {
        rangee->Add(new ui::Button(papiers, libelle, std::move(action)), 0, wxRIGHT, FromDIP(ui::ECART));
    };
    if (rbac().can(RESSOURCE, "VIEW")) {
        bouton("Imprimer le journal", [this] { imprimer_journal(); });
        if (modules_optionnels::module_ouvert(db_, Module::POS))
            bouton("X / Z de caisse",
                   [this] { agir("X / Z de caisse", [this] { impression_caisse::apercu_rapport(this, db_, session_id_); }); });
    }
    papiers->SetSizer(rangee);
    return papiers;
}

// The entry label must stay first in the list of types: ajouter reads position 0 as an entry and
// any other as an exit.
wxWindow* SessionCaisseDialog::creer_formulaire(wxWindow* parent) {
    formulaire_ = new ui::Panel(parent);
    const auto type = choice_field(formulaire_, "Type", {libelle_type(true), libelle_type(false)});
    type_ = type.choix;
    type_->SetSelection(0);
    montant_ = new FormField(formulaire_, "Montant", {.obligatoire = true, .a_droite = true});
    libelle_ = new FormField(formulaire_, "Libellé", {.obligatoire = true});
    beneficiaire_ = new FormField(formulaire_, "Bénéficiaire");
    categorie_ = new FormField(formulaire_, "Catégorie");
    // One small common minimum lets the proportions below decide the widths. They add up to 12, so
    // of 1200 pixels shared by these fields, borders included, 200 go to the amount and 500 to the
    // label.
    for (FormField* champ : {montant_, libelle_, beneficiaire_, categorie_}) champ->SetMinSize(FromDIP(wxSize(100, -1)));
    auto* champs = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* champ, int part) { champs->Add(champ, part, wxRIGHT, FromDIP(ui::ECART)); };
    poser(type.panneau, 0);
    poser(montant_, 2);
    poser(libelle_, 5);
    poser(beneficiaire_, 3);
    poser(categorie_, 2);
    auto* ajouter = new ui::Button(formulaire_, "Ajouter", [this] { this->ajouter(); });
    // The space on top lowers the button by the height of a field's label, to line it up with the
    // input boxes.
    champs->Add(ajouter, 0, wxTOP, FromDIP(FieldBox::HAUTEUR_ETIQUETTE));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(sep_label(formulaire_, "Nouveau mouvement"), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART / 2));
    pile->Add(champs, 0, wxEXPAND);
    formulaire_->SetSizer(pile);
    // Enter in a field adds the movement, as the button beside it does.
    for (FormField* champ : {montant_, libelle_, beneficiaire_, categorie_})
        champ->ctrl()->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
            // This hook sees the key before the control does. Enter is consumed, so it doesn't go
            // on to the dialog's default button; other keys must be skipped, or nothing could be
            // typed in the field.
            if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER)
                this->ajouter();
            else
                e.Skip();
        });
    return formulaire_;
}

// Rebuilds the whole display from the base, so it can be called at any time after construction. It
// also replaces session_, on which the acts base their decisions.
void SessionCaisseDialog::montrer() {
    session_ = sessions_caisse::lire(db_, session_id_);
    const std::string statut = session_.texte("statut");
    const bool ouverte = statut == sessions_caisse::OUVERTE;
    const auto& statuts = *SESSIONS_CAISSE.colonne("statut")->entrees();
    // Looks up the label of the status in the model's list of values; a status that isn't listed
    // is shown as stored.
    const auto nom = std::ranges::find(statuts, Value(statut), &EntreeDef::valeur);
    // Prefers the balance carried over and falls back on the theoretical closing balance when that
    // is null. With no carried balance and a theoretical 320, a session that isn't open shows 320.
    const Value& reporte = session_[session_.est_null("solde_reporte") ? "solde_theorique_fermeture" : "solde_reporte"];
    etat_->definir(tr_libelle(nom == statuts.end() ? statut : nom->libelle), ouverte ? ui::Etat::SUCCESS
                                                                             : statut == sessions_caisse::FERMEE
                                                                                 ? ui::Etat::WARNING
                                                                                 : ui::Etat::INFO);
    // A surplus gets a plus sign added, while a shortage relies on the sign of the formatted
    // number and turns the line red. At exactly zero the difference isn't mentioned.
    const double ecart = sessions_caisse::ecart_ouverture(session_);
    fond_->SetLabelText(
        tr("Solde d'ouverture : {montant}", {{"montant", montants_.avec_devise(session_.reel("solde_ouverture"))}}) +
        (ecart != 0 ? "  ·  " + tr("Écart à l'ouverture : {montant}",
                                   {{"montant", (ecart > 0 ? "+" : "") + montants_.avec_devise(ecart)}})
                    : ""));
    fond_->SetForegroundColour(ecart < 0 ? C::DANGER_TEXT : C::TEXT);
    solde_->SetLabelText(
        ouverte ? tr("Solde actuel : {montant}", {{"montant", montants_.avec_devise(sessions_caisse::solde(db_, session_id_))}})
                : tr("Solde reporté : {montant}", {{"montant", montants_.avec_devise(reporte.reel())}}));

    // The id settles the order of movements with the same date, which keeps the newest row last;
    // the scroll below counts on that.
    mouvements_->set_data(salaires::taire(
        db_,
        db_.fetch_all("SELECT * FROM mouvements_caisse WHERE session_caisse_id = ? ORDER BY date_mouvement, id", {session_id_})));
    // The condition also guards the empty list, where n - 1 would be -1.
    if (const long n = mouvements_->GetItemCount()) mouvements_->EnsureVisible(n - 1);  // the latest
    formulaire_->Enable(ouverte && modifiable_);
    // Only a paused session can be reopened, while closing for good is offered from any status but
    // the final one, so a paused session shows both buttons.
    rouvrir_->Show(modifiable_ && statut == sessions_caisse::FERMEE);
    pause_->Show(modifiable_ && ouverte);
    // IsShown gives the button's own flag, whether or not the dialog is on screen yet, so this
    // also works during construction.
    issues_->Show(pause_->IsShown());
    cloture_->Show(modifiable_ && statut != sessions_caisse::CLOTUREE);
    // Reloading the rows and status can change whether a correction is possible, so the button is
    // set again. The layout follows because buttons may have appeared or gone.
    activer();
    Layout();
}

void SessionCaisseDialog::activer() {
    // Called on each change of selection and at the end of montrer, since the answer depends on
    // the selected row as well as on the session's status.
    corriger_->Enable(modifiable_ && session_.texte("statut") == sessions_caisse::OUVERTE && mouvements_->get_selected());
}

// Acts -----------------------------------------------------------------------------------------------------------------

void SessionCaisseDialog::agir(const char* refus, const ui::Action& acte) {
    // Only exceptions derived from std::exception thrown by the act are shown. The display is
    // reread after a refusal as well as after a success, so callers must not expect session_ or
    // the list to be unchanged afterwards.
    try {
        acte();
    } catch (const std::exception& e) {
        ui::messageBox(::refus::raison(e), ::refus::titre(e, refus), wxOK | wxICON_ERROR, this);
    }
    montrer();
}

bool SessionCaisseDialog::contient(double montant) {
    // The balance is read at the moment of the question, not taken from the label on screen. With
    // 100 in the register, taking out 150 asks first, and only Yes returns true: the limit is a
    // warning, not a ban. Callers use it only for money that goes out.
    const double solde = sessions_caisse::solde(db_, session_id_);
    if (!Devise(db_).depasse(montant, solde)) return true;
    const Value caisse = db_.fetch_scalar("SELECT libelle FROM caisses WHERE id = ?", {session_["caisse_id"]});
    return ui::messageBox(
               tr("Il n'y a que {solde} dans « {libelle} ».", {{"solde", montants_.avec_devise(solde)}, {"libelle", caisse}}) +
                   "\n\n" + tr("Continuer quand même ?"),
               "Nouveau mouvement", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
}

void SessionCaisseDialog::ajouter() {
    // Unreadable text becomes 0 and is refused by the test for a positive amount. Old errors are
    // cleared first, so that only the current reason remains visible.
    const double montant = affichage::lire_montant(montant_->valeur()).value_or(0);
    for (FormField* champ : {montant_, libelle_}) champ->clear_error();
    const auto refuser = [](FormField* champ, const char* motif) {
        champ->set_error(motif);
        champ->ctrl()->SetFocus();
    };
    if (!(montant > 0)) return refuser(montant_, "Montant invalide.");
    if (libelle_->valeur().empty()) return refuser(libelle_, "Le libellé est obligatoire.");
    const char* type = type_->GetSelection() == 0 ? sessions_caisse::ENTREE : sessions_caisse::SORTIE;
    // The order matters: a mistyped huge number is questioned before the register's balance is,
    // and the balance is checked for exits only. A No to either question writes nothing and leaves
    // the form filled.
    if (!est_voulu(this, "Nouveau mouvement", montant) || (type == sessions_caisse::SORTIE && !contient(montant)))
        return montant_->ctrl()->SetFocus();
    agir("Mouvement impossible", [&] {
        sessions_caisse::enregistrer(db_, session_id_,
                                     {.type = type,
                                      .montant = montant,
                                      .libelle = libelle_->valeur(),
                                      .categorie = categorie_->valeur(),
                                      .beneficiaire = beneficiaire_->valeur()});
        // Inside the act, after the write: if the write throws, this line is skipped and the user
        // keeps what was typed. The type isn't reset, which suits a series of movements in one
        // direction.
        for (FormField* champ : {montant_, libelle_, beneficiaire_, categorie_}) champ->mettre("");
    });
    montant_->ctrl()->SetFocus();
}

void SessionCaisseDialog::corriger() {
    const Row* choisi = mouvements_->get_selected();
    if (!choisi) return;
    // An empty reason means that the movement can be corrected; otherwise the reason itself is the
    // message.
    if (const auto motif = sessions_caisse::motif_non_corrigeable(*choisi); !motif.empty()) {
        ui::messageBox(motif, "Corriger un mouvement", wxOK | wxICON_INFORMATION, this);
        return;
    }
    const std::int64_t id = choisi->entier("id");
    // Correcting an entry takes money out. Cancelling an entry of 50 with 30 left in the register
    // therefore asks for confirmation, while correcting an exit puts money back and needs no such
    // check.
    const bool sort = choisi->texte("type_mouvement") == sessions_caisse::ENTREE;
    CorrectionDialog correction(this, *choisi, montants_);
    if (correction.ShowModal() != wxID_OK || (sort && !contient(correction.montant()))) return;
    agir("Correction impossible",
         [&] { sessions_caisse::corriger(db_, id, correction.montant(), {.libelle = correction.libelle()}); });
    montant_->ctrl()->SetFocus();  // its button is off by now
}

bool SessionCaisseDialog::abandonner_les_attentes() {
    // Only asks and deletes nothing itself. True means that the caller may go on, either because
    // no ticket waits or because the user accepted the loss.
    const auto n = tickets_attente::nombre(db_, session_id_);
    return !n || ui::messageBox(tr("{n} ticket(s) du point de vente sont en attente dans cette session.\n\nFermer ou clôturer la "
                                   "session les DÉTRUIT : ils ne pourront plus être rappelés.\n\nContinuer ?",
                                   {{"n", n}}),
                                "Tickets en attente", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
}

// Serves both the pause and the final closing. Giving up at the question about waiting tickets or
// at the count leaves the session as it was.
void SessionCaisseDialog::compter(bool definitif) {
    montrer();  // its till may have sold since this window was opened
    if (!abandonner_les_attentes()) return;
    const char* titre = definitif ? "Clôturer la session" : "Fermer la session";
    ComptageDialog comptage(
        this, titre, sessions_caisse::attendu(db_, session_), montants_,
        definitif ? "La clôture est définitive : aucune opération ne sera plus possible sur cette session." : "");
    if (comptage.ShowModal() != wxID_OK) return;
    std::vector<std::string> constat;
    // Set when the service rejects the count as out of date, and acted on only after agir has
    // returned and refreshed the window.
    bool perime = false;
    agir(definitif ? "Clôture impossible" : "Fermeture impossible", [&] {
        // This exception is caught here, before agir can present it as a failed operation: it
        // calls for a new count, not for an end.
        try {
            // The final closing runs behind a waiting window. Its count is captured when the
            // lambda is created, so the work doesn't read the input fields.
            if (definitif)
                ui::patienter(this, titre, [&, compte = comptage.comptage()](const ui::Avancement&) {
                    sessions_caisse::cloturer(db_, session_id_, compte, &constat);  // and its invoices, and old reports
                });
            else
                sessions_caisse::fermer(db_, session_id_, comptage.comptage());
        } catch (const sessions_caisse::ComptagePerime& e) {
            perime = true;
            ui::messageBox(e.what(), titre, wxOK | wxICON_WARNING, this);
        }
    });
    // Starts over from the first question, with a new dialog that shows the balance now expected.
    if (perime) return compter(definitif);
    // Filled only by the final closing; the remarks are joined into a single message once the work
    // is over.
    if (!constat.empty()) ui::messageBox(joindre(constat, "\n\n"), "Caisse clôturée", wxOK | wxICON_WARNING, this);
}

// Takes one of two paths: a session that closed automatically is counted first and yields the id
// of the session to continue with, while an ordinary paused one needs only a confirmation.
void SessionCaisseDialog::rouvrir() {
    montrer();
    if (sessions_caisse::est_automatique(session_)) {  // nobody has counted the drawer
        // The balance is read afresh, and the last argument marks the count as an opening float,
        // which changes how its plausibility is judged.
        ComptageDialog comptage(
            this, "Réouvrir la session", sessions_caisse::solde(db_, session_id_), montants_,
            a_traduire(
                "Des espèces sont entrées ou sorties pendant que la caisse était fermée : comptez ce que contient le tiroir."),
            true);
        if (comptage.ShowModal() == wxID_OK)
            agir("Réouverture impossible", [&] {
                const auto compte = comptage.comptage();
                // Assigned only if the reopening succeeds, because an exception leaves the lambda
                // before the assignment. An empty count is passed on as no float, not as 0.
                suivante_ =
                    sessions_caisse::rouvrir(db_, session_id_, {.fond = compte.especes, .notes = compte.notes}).entier("id");
            });
        // After a cancelled count or a refusal no id was set, so the window stays open on the old
        // session.
        if (suivante_) Close();
        return;
    }
    if (ui::messageBox("Réouvrir cette session ? Les opérations redeviennent possibles.", "Réouvrir", wxYES_NO | wxICON_QUESTION,
                       this) == wxYES)
        agir("Réouverture impossible", [this] { sessions_caisse::rouvrir(db_, session_id_); });
}

void SessionCaisseDialog::imprimer_journal() {
    // Keeps the first ten characters, the day in a timestamp written year first.
    const auto jour = [this](const char* colonne) { return session_.texte(colonne).substr(0, 10); };
    // Takes the final closing when there is one, then the pause, then the opening, so the period
    // always has an end.
    const char* fin = !session_.est_vide("date_cloture")     ? "date_cloture"
                      : !session_.est_vide("date_fermeture") ? "date_fermeture"
                                                             : "date_ouverture";
    // The journal is opened for the register and a range of days, not for the session id, so it
    // isn't limited to this session's movements.
    JournalCaisseDialog(this, db_, session_.entier("caisse_id"), jour("date_ouverture"), jour(fin)).ShowModal();
}
