/*
 * Describes the account form as a table of fields and adds what the table can't express: two
 * password inputs and a grid of rights per depot. The base dialog calls the overrides:
 * creer_widget() builds these special parts, and parts_modifiees() tells whether they were
 * touched. confirmer_enregistrement() then checks the passwords and leaves the hash in hash_,
 * where ecrire_parts() picks it up once the record has a key. That order matters, since the rights
 * are stored under the key of the account.
 */
#include "ui/droits/user_edit_dlg.h"

#include "modules/modeles.h"
#include "services/droits/mots_de_passe.h"
#include "services/droits/rbac.h"
#include "ui/droits/grilles_droits.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/formulaire.h"

using namespace fiche;

// Entries marked propre get their widget from creer_widget(), which recognises them by name. A
// name changed here has to be changed there too, and the page title "Utilisateur" is repeated in
// confirmer_enregistrement().
static const FicheDef FICHE_UTILISATEUR = {
    .modele = UTILISATEURS,
    .nouveau = "Nouvel utilisateur",
    .existant = "Modifier l'utilisateur",
    .help_id = "utilisateurs-droits",
    .champs =
        {
            onglet("Utilisateur"),
            section("Identité"),
            {"prenom", sur(6)},
            {"nom", sur(6)},
            section("Connexion"),
            {"login", sur(6)},
            {"email", sur(6)},
            {"Mot de passe", "mot_de_passe", propre, sur(6)},
            {"Confirmation du mot de passe", "confirmation", propre, sur(6)},
            section("Accès"),
            {"est_actif", initial(1)},
            {"est_bloque"},
            onglet("Droits"),
            {"depot_defaut_code", aucun("(aucun)")},
            {"Dépôt utilisé pour toutes les opérations de cet utilisateur, sauf choix contraire au moment de la saisie.",
             "conseil", propre},
            section("Droits par dépôt"),
            {"Sans aucune coche, il travaille dans tous les dépôts. Dès la première, il n'a plus que ce qui est coché.", "depots",
             propre},
        },
    .lignes{{"Droits par dépôt", DROITS_DEPOTS_UTILISATEURS, "utilisateur_id"}},
    .largeur = 720,
};

UserEditDlg::UserEditDlg(wxWindow* parent, DatabaseWorker& db, const Value& cle)
    : FicheDialog(parent, db, FICHE_UTILISATEUR, cle) {}

wxWindow* UserEditDlg::creer_widget(const ChampDef& def, wxWindow* parent) {
    const std::string_view nom = def.colonne;
    if (nom == "mot_de_passe" || nom == "confirmation") {
        // A password is required only at creation; for an existing account, leaving it blank keeps
        // the present one.
        const bool nouveau = fiche().est_nouveau();
        auto* champ = new FormField(parent, def.libelle,
                                    {.obligatoire = nouveau,
                                     .indice = nouveau ? "" : a_traduire("Laisser vide pour conserver le mot de passe actuel"),
                                     .mot_de_passe = true});
        // The condition picks the member to fill, and the assignment also gives the widget to
        // return.
        return (nom == "confirmation" ? confirmation_ : mot_de_passe_) = champ;
    }
    // What remains is "conseil" and "depots": both show their text, and only the second gets a
    // grid below it.
    auto* panneau = new ui::Panel(parent);
    panneau->SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::StaticText(panneau, def.libelle, ui::font(9), ui::C::TEXT2));
    if (nom == "depots") {
        depots_ = new DepotDroitsGrid(panneau, db());
        depots_->load(db(), fiche().cle().entier());
        pile->Add(depots_, 1, wxEXPAND | wxTOP, FromDIP(ui::ECART));
    }
    panneau->SetSizer(pile);
    return panneau;
}

// These inputs are not columns of the record, so their changes are reported here. The three
// widgets must have been built before the call.
bool UserEditDlg::parts_modifiees() const {
    return !mot_de_passe_->valeur().empty() || !confirmation_->valeur().empty() || depots_->modifie();
}

bool UserEditDlg::confirmer_enregistrement(const Row&) {
    if (champ("login").valeur().est_vide()) return true;  // the record itself asks for it first
    const std::string mot_de_passe = mot_de_passe_->valeur();
    for (FormField* champ : {mot_de_passe_, confirmation_}) champ->clear_error();
    // On an existing account two empty inputs are equal and pass. A password typed in just one of
    // them fails the comparison below, whichever it is.
    const bool manque = fiche().est_nouveau() && mot_de_passe.empty();
    if (!manque && mot_de_passe == confirmation_->valeur()) {
        // Set at each successful check, even to empty, so that a hash from an earlier attempt
        // isn't written after the user has cleared the fields.
        hash_ = mot_de_passe.empty() ? "" : hash_password(mot_de_passe);
        return true;
    }
    // The user may be on the rights page, where the focus and the message would be out of sight.
    montrer_page("Utilisateur");
    if (manque)
        mot_de_passe_->set_error(tr("Le mot de passe est obligatoire."));
    else if (!confirmation_->valeur().empty())  // else Enter goes on to it
        confirmation_->set_error(tr("Les mots de passe ne correspondent pas."));
    (manque ? mot_de_passe_ : confirmation_)->ctrl()->SetFocus();
    return false;
}

void UserEditDlg::ecrire_parts(BaseModel& utilisateur) {
    // Writes the hash column alone, and a refusal is thrown so that the caller learns of it.
    if (!hash_.empty() && !utilisateur.mettre("mot_de_passe_hash", hash_).save_columns({"mot_de_passe_hash"}))
        throw utilisateur.erreur();
    // When the user changes his own password, the running session has to take the new hash as
    // well.
    if (!hash_.empty() && utilisateur.cle() == Value(rbac().user_id())) rbac().changer_mot_de_passe(hash_);
    // A new account has its rights saved even if the grid was left alone; an existing one only if
    // it was changed.
    if (fiche().est_nouveau() || depots_->modifie()) depots_->save(db(), utilisateur.cle().entier());
    // Comes after the writes above, so that the session's rights are brought up to date with them.
    rbac().suivre(db());
}

bool UserEditDlg::confirmer_suppression() {
    return confirmer_suppression_utilisateur(this, fiche().valeurs());
}

// Shared by the dialog and the list of accounts, so both ask the same question. "No" is the
// default button, and Enter pressed in haste deletes nothing.
bool confirmer_suppression_utilisateur(wxWindow* parent, const Row& utilisateur) {
    return ui::messageBox(tr("Supprimer l'utilisateur « {label} » ?\n\nIrréversible.", {{"label", utilisateur["login"]}}),
                          "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) == wxYES;
}
